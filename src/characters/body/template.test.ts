/*
 * Checks the reference figures and the two functions that read their outlines. Blending and
 * reading are tested with values that can be worked out by hand, the second on a small made-up
 * profile. The measured data is then checked for what the code that reads it relies on: rings in
 * rising order, sixteen radii each and plausible sizes.
 */
import { describe, expect, it } from 'vitest'
import type { PartKind } from '../types'
import { BODY_TEMPLATES, bodyTemplate, profileAt, radiusAt } from './template'

const RINGS: Record<PartKind, number> = {
  head: 16,
  torso: 10,
  pelvis: 6,
  upperarm: 6,
  forearm: 6,
  hand: 5,
  thigh: 7,
  shin: 7,
  foot: 7,
}
const kinds = Object.keys(RINGS) as PartKind[]

describe('bodyTemplate', () => {
  it('is shared by sexes that are nearly the same, and lies between man and woman', () => {
    // Both round to the key 500, so they get the very same cached object.
    expect(bodyTemplate(0.5004)).toBe(bodyTemplate(0.4996))
    const { male, female } = BODY_TEMPLATES
    const half = bodyTemplate(0.5)
    expect(half.joints.shoulder[0]).toBeCloseTo((male.joints.shoulder[0] + female.joints.shoulder[0]) / 2)
    expect(half.parts.torso.rings[6].r[3]).toBeCloseTo(
      (male.parts.torso.rings[6].r[3] + female.parts.torso.rings[6].r[3]) / 2,
    )
    expect(bodyTemplate(0).parts.head.t1).toBe(male.parts.head.t1)
  })
})

describe('outlines', () => {
  // Radius `k` is the ring's base plus `k`, so a value read tells which index it came from.
  const ring = (t: number, r: number) => ({ t, c: [r, 0], r: Array.from({ length: 16 }, (_, k) => r + k) })
  const profile = { t0: 0, t1: 1, rings: [ring(0.2, 1), ring(0.4, 2), ring(0.8, 6)] }

  it('end rings stand for everything beyond them', () => {
    expect(profileAt(profile, -3)).toBe(profile.rings[0])
    expect(profileAt(profile, 0.8)).toBe(profile.rings[2])
    // A quarter of the way from 0.4 to 0.8: the centre is 2 + 0.25 * 4 = 3, and radius 5 goes from
    // 7 to 11, giving 8.
    const between = profileAt(profile, 0.5)
    expect(between.t).toBe(0.5)
    expect(between.c[0]).toBeCloseTo(3)
    expect(between.r[5]).toBeCloseTo(8)
  })

  it('radii are read round the ring, both ways', () => {
    const { r } = profile.rings[0]
    // One sixteenth of a turn backwards wraps to index 15; half of that forwards lies between 1
    // and 2.
    expect(radiusAt(r, -Math.PI / 8)).toBeCloseTo(r[15])
    expect(radiusAt(r, Math.PI / 16)).toBeCloseTo(1.5)
    expect(radiusAt(r, 2 * Math.PI - Math.PI / 16)).toBeCloseTo((r[15] + r[0]) / 2)
  })
})

describe('the measured figures', () => {
  it.each(['male', 'female', 'raw'] as const)('%s has every ring, in order, with a body in it', figure => {
    const { parts } = BODY_TEMPLATES[figure]
    for (const kind of kinds) {
      const { rings } = parts[kind]
      expect(rings.length, kind).toBe(RINGS[kind])
      rings.forEach((ring, i) => {
        // Equal neighbours would make `profileAt` divide by zero.
        if (i) expect(ring.t).toBeGreaterThan(rings[i - 1].t)
        expect(ring.r.length).toBe(16)
        for (let k = 0; k < 16; k++) {
          expect(ring.r[k], `${kind} ${i} ${k}`).toBeGreaterThan(0.002)
          expect(ring.r[k]).toBeLessThan(0.25)
          // Heads and trunks have no left and right.
          if (['head', 'torso', 'pelvis'].includes(kind)) {
            // Index `k` mirrors 16 - `k`, so 3 pairs with 13, while 0 and 8 pair with themselves.
            expect(ring.r[k]).toBeCloseTo(ring.r[(16 - k) % 16], 4)
          }
        }
      })
    }
  })

  it('the raw figure is the man, but for the ends of head and trunk', () => {
    const { male, raw } = BODY_TEMPLATES
    expect(raw.joints).toEqual(male.joints)
    expect(raw.parts.head.t1).toBe(1)
    // Indices of the rings that may differ; every other ring must equal the man's exactly.
    const free: Partial<Record<PartKind, number[]>> = {
      head: [0, 1, 2, 13, 14, 15],
      torso: [0, 9],
      pelvis: [0],
    }
    for (const kind of kinds) {
      raw.parts[kind].rings.forEach((ring, i) => {
        if (!free[kind]?.includes(i)) expect(ring, `${kind} ${i}`).toEqual(male.parts[kind].rings[i])
      })
    }
  })
})
