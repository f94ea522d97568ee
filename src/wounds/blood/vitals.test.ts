/*
 * Pins blood loss down in numbers: how long wounds take to bring a body down, and which bleeding
 * source a bullet channel or a lost limb yields. The first tests hand sources to a BloodVolume and
 * step its clock. The later ones lay holes across one shared mannequin and inspect the computed
 * source without running it. Both halves meet in the open thigh, which starts at a rate of 17 in
 * each.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { DEFAULT_BODY } from '../../characters/spec'
import { LimbAssessment } from '../damage/limbs'
import { makeMannequin } from '../dev/mannequin'
import { CHANNEL_RADIUS, EXIT_FACTOR } from '../measures'
import type { Hole } from '../types'
import { BloodVolume, holeBleedSource, installPallor, stumpBleedSource } from './vitals'

const volume = () => new BloodVolume({ body: DEFAULT_BODY })

/** The blood second at which each thing first holds. */
function timeline(blood: BloodVolume, seconds: number) {
  const first: Partial<Record<'down' | 'faint' | 'dead', number>> = {}
  // A quarter is exact in binary, so t gathers no rounding error. States are read after the step,
  // and one that never holds stays undefined.
  for (let t = 0.25; t <= seconds; t += 0.25) {
    blood.update(0.25)
    for (const key of ['down', 'faint', 'dead'] as const) if (blood[key]) first[key] ??= t
  }
  return first
}

it('holds what a man of its size holds', () => {
  const blood = volume()
  expect(blood.volume).toBeCloseTo(5300.7, 1)
  expect(blood.text).toBe('Sang : 5,3 L / 5,3 L (−0 %, classe I) — perte 0,0 mL/s')
})

it('kills over minutes through an open thigh', () => {
  const blood = volume()
  const parts = [
    { rate: 2, tau: 50 },
    { rate: 15, tau: 200, floor: 0.45, artery: true },
  ]
  const wound = blood.addSource({ kind: 'artère', parts })!
  expect(wound.out).toBe(17)
  const { down, faint, dead } = timeline(blood, 400)
  // Half a second is two steps of leeway. A state that was never reached gives NaN here, which
  // fails the comparison.
  for (const [t, expected] of [
    [down, 155.5],
    [faint, 246.25],
    [dead, 313.25],
  ] as const)
    expect(Math.abs(t! - expected)).toBeLessThanOrEqual(0.5)
  expect(blood.text).toMatch(/^Sang : 2,7 L \/ 5,3 L \(−50 %, mort\) — perte 0,0 mL\/s$/)
})

it('kills within a minute through the heart, whatever was lost', () => {
  const blood = volume()
  blood.addSource({ pump: 1 })
  const { faint, dead } = timeline(blood, 60)
  // The heart is below what the brain needs after 4·ln(1/0.35) = 4.2 s.
  expect(faint).toBeCloseTo(12.25, 0)
  // Death comes 32 s after the faint with no blood lost, so the failing pump alone brings it
  // about.
  expect(dead).toBeCloseTo(44.25, 0)
  expect(blood.lost).toBe(0)
})

it('spares the undead, and takes no wound that does nothing', () => {
  const blood = volume()
  blood.undead = true
  expect(blood.addSource({ rate: 0 })).toBeNull()
  blood.addSource({ rate: 60, floor: 1 })
  blood.update(NaN)
  blood.update(-1)
  expect(blood.t).toBe(0)
  // At its full rate the wound would drain 36,000 from a volume of about 5,300, so the undead keep
  // a remainder of 0.32 instead of running empty.
  blood.update(600)
  expect(blood.fraction).toBeCloseTo(0.32)
  expect(blood).toMatchObject({ level: 2, down: false, dead: false, isch: 0 })
  blood.stop()
  expect(blood).toMatchObject({ halt: true, dead: false, rate: 0 })
  // After stop a source is still accepted, unlike the zero rate above, but nothing flows from it.
  expect(blood.addSource({ rate: 5 })!.now).toBe(0)
})

describe('a channel bleeds by what it passed', () => {
  const body = makeMannequin()
  const limbs = new LimbAssessment(body)
  const r = CHANNEL_RADIUS
  // Squared radii of both openings of the standard channel, added up: the measure against which a
  // hole's area is taken.
  const unit = r * r * (1 + EXIT_FACTOR ** 2)
  // An unknown name gives -1, so the 'nothing' row makes a hole tied to no bone.
  const bone = (name: string) => body.skeleton.bones.findIndex(b => b.name === name)
  // The channel runs 0.24 along z, from the +z side to the −z side. Cloning leaves centre
  // unchanged, which the graze test needs because it uses the same point twice. Options come last
  // so that they can replace b2 or add blind.
  const across = (name: string, centre: Vector3, options: Partial<Hole> = {}): Hole => ({
    A: centre.clone().setZ(centre.z + 0.12),
    B: centre.clone().setZ(centre.z - 0.12),
    r,
    rOut: r * EXIT_FACTOR,
    b1: bone(name),
    b2: bone(name),
    ...options,
  })
  const source = (hole: Hole) => holeBleedSource(body, hole, { limbs, unit })
  const { thigh_L, hand_R, head, torso } = body.parts
  const { waist, neck } = body.rig.J
  const heart = new Vector3(0.016, waist!.y + 0.37 * (neck!.y - waist!.y) + 0.045, 0)

  it.each([
    [
      'thigh.L',
      thigh_L.center(0.5),
      { kind: 'artère', label: 'artère fémorale', vessel: 'thigh.L', art: 1 },
      17,
    ],
    ['fingers.R', hand_R.center(0.6), { kind: 'artère', region: 'hand', vessel: 'hand.R' }, 1.8],
    ['head', head.center(0.7), { kind: 'chair', label: 'visage' }, 2],
    ['head', head.center(0.04), { kind: 'artère', label: 'carotide', vessel: 'neck' }, 32],
    ['spine', heart, { kind: 'cœur', label: 'cœur', pump: 1 }, 61],
    ['spine', torso.center(0.1), { kind: 'interne', label: 'ventre', pump: 0 }, 10],
    ['nothing', new Vector3(0.1, heart.y + 0.02, 0), { kind: 'interne', label: 'poumon' }, 8],
  ])('%s at %o', (name, centre, expected, rate) => {
    const { parts, ...record } = source(across(name, centre))
    expect(record).toMatchObject(expected)
    expect(parts!.reduce((sum, part) => sum + part.rate, 0)).toBeCloseTo(rate, 5)
  })

  it('less when the bullet stayed, and when it missed the artery', () => {
    const centre = thigh_L.center(0.5)
    const blind = source(across('thigh.L', centre, { blind: true }))
    expect(blind.area).toBe(0.39)
    const graze = source(across('thigh.L', centre.clone().setX(centre.x + 0.075)))
    expect(graze).toMatchObject({ kind: 'chair', label: 'chair', vessel: null })
  })

  it('names the vessel after the limb that it entered', () => {
    // Both points lie at the thigh, but b1 names the shin, and the vessel follows b1 rather than
    // the position or b2.
    const hole = across('shin.L', thigh_L.center(0.6), { b2: bone('thigh.L') })
    expect(source(hole)).toMatchObject({ label: 'artères tibiales', vessel: 'shin.L' })
  })

  it('most where a limb is gone', () => {
    expect(stumpBleedSource('shin.R')).toEqual({
      kind: 'moignon',
      label: 'artères tibiales',
      parts: [{ rate: 8, tau: 180, floor: 0.12, ext: 1 }],
    })
    expect(stumpBleedSource('head')).toBeNull()
  })

  it('one uniform drives the pallor of one skin', () => {
    // toBe compares identity: repeated calls for one body must hand back the same object, while
    // another body gets its own.
    expect(installPallor(body)).toBe(installPallor(body))
    expect(installPallor(makeMannequin())).not.toBe(installPallor(body))
  })
})
