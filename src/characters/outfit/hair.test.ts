/*
 * Builds heads of hair on test bodies and checks the resulting mesh, joints and paint jobs against
 * each other and against the body beneath. Most cases go through one helper that builds a body,
 * runs `buildHair` and returns just the vertices the hair added; the hood and collar cases do this
 * by hand, because clothing must be in the builder first. Clearance has to be in the context
 * before the hair is built, and collision is computed afterwards from the finished vertices. A
 * last case checks the eased lookup that hairlines and falls are read with.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { rayTriangle } from '../../shared/space'
import { PART_COLORS } from '../atlas'
import { buildClearance } from '../body/clearance'
import { MeshBuilder } from '../body/mesh-builder'
import { essaiCorps } from '../dev/essai-corps'
import { BONES } from '../rig'
import { createDefaultSpec } from '../spec'
import type { BuildContext, CharacterSpec, HairStyle, PaintJob } from '../types'
import { buildCollar, buildHood } from './collar'
import { buildHair } from './hair'
import { hairCollision } from './hair-collision'
import { easedLookup, HAIR_STYLES } from './hair-styles'

/**
 * Vertex and index counts are noted just before `buildHair`, so everything from `first` and
 * `firstIndex` on is hair. Each point lists only the bones that hold a weight above zero. With
 * `degage` false the context has no clearance.
 */
function coiffer(style: HairStyle, change?: (spec: CharacterSpec) => void, degage = true) {
  const spec = createDefaultSpec('female')
  spec.id = 'KZV-TEST00'
  spec.hair.style = style
  spec.hair.locksLeft = '0'
  spec.hair.locksRight = '0'
  // Runs after the defaults above, so a case can ask for locks again, and before the body is built
  // from the spec.
  change?.(spec)
  const { gb, rig, detail, atlas, parts } = essaiCorps(spec)
  const context: BuildContext = { spec, rig, detail, atlas, parts, glass: new MeshBuilder(atlas.size) }
  if (degage) context.clearance = buildClearance(parts, gb)
  const extras: PaintJob[] = []
  const [first, firstIndex] = [gb.count, gb.idx.length]
  buildHair(gb, context, extras)
  const points = Array.from({ length: gb.count - first }, (_, i) => ({
    p: new Vector3().fromArray(gb.pos, 3 * (first + i)),
    bones: [0, 1, 2, 3]
      .filter(slot => gb.sw[4 * (first + i) + slot] > 0)
      .map(slot => BONES[gb.si[4 * (first + i) + slot]].name),
  }))
  return { gb, context, extras, first, firstIndex, points, parts }
}

describe('a head of hair', () => {
  it('is only painted on when it is shaved', () => {
    // `constructor` is a key that every plain object inherits; the style table is a Map, so
    // looking it up finds nothing. `buildHair` then returns before it reaches the locks, which is
    // why the two asked for below do not appear either.
    for (const style of ['bald', 'buzz', 'constructor'] as HairStyle[]) {
      const { points, extras, context } = coiffer(style, spec => {
        spec.hair.locksLeft = '2'
      })
      expect([points.length, extras.length, context.hairJoints]).toEqual([0, 0, undefined])
    }
  })

  it('stays with the head while it is short', () => {
    const { context, points, gb, first } = coiffer('short')
    // Without a `fall` every strand has length 0, so the mean is 0 and the second joint, set half
    // a length below the first, coincides with it.
    expect(context.hairLength).toBe(0)
    expect(context.hairJoints!.hair_1).toEqual(context.hairJoints!.hair_2)
    expect(new Set(points.flatMap(({ bones }) => bones))).toEqual(new Set(['head']))
    expect(hairCollision(gb, first, context)).toBeNull()
  })

  it.each([...HAIR_STYLES.keys()] as HairStyle[])('has no face turned inside out: %s', style => {
    const { gb, firstIndex } = coiffer(style)
    const at = (i: number) => new Vector3().fromArray(gb.pos, 3 * i)
    const seen = new Set<string>()
    for (let i = firstIndex; i < gb.idx.length; i += 3) {
      const [a, b, c] = gb.idx.slice(i, i + 3)
      // The crown row is a single point repeated, so triangles there can have no area and no
      // direction to check. The cross product's length is twice the area.
      if (
        at(b)
          .sub(at(a))
          .cross(at(c).sub(at(a)))
          .length() < 1e-7
      )
        continue
      // Neighbours wound the same way run along their shared edge in opposite directions: 0 1 2
      // and 2 1 3 give "1 2" and "2 1". The same directed edge twice means that one of them is
      // flipped.
      for (const edge of [`${a} ${b}`, `${b} ${c}`, `${c} ${a}`]) {
        expect(seen.has(edge)).toBe(false)
        seen.add(edge)
      }
    }
    // `hatObstacles` recognises hair by this vertex colour.
    for (const v of gb.idx.slice(firstIndex)) expect(gb.col[3 * v]).toBeCloseTo(PART_COLORS.hair[0])
  })

  it('falls over the back without sinking in, and over the ears', () => {
    const { context, points, parts, gb, first } = coiffer('long')
    const clearance = context.clearance!
    const loose = points.filter(({ bones }) => bones.some(b => b.startsWith('hair')))
    expect(loose.length).toBeGreaterThan(60)
    for (const { p } of loose) {
      const { x, z } = p.clone().sub(clearance.axis)
      // The negative margin lets a vertex sink 2 mm into the trunk before the case fails.
      expect(Math.hypot(x, z)).toBeGreaterThan(clearance.trunk(p.y, Math.atan2(x, z), { margin: -0.002 }))
    }
    const { head } = parts
    // The head vertex furthest along x stands for the tip of one ear; some hair close to it must
    // reach further out.
    const ear = head.meshPositions!.reduce((far, p) => (p.x > far.x ? p : far))
    const beside = points.filter(({ p }) => Math.abs(p.y - ear.y) < 0.04 && p.distanceTo(ear) < 0.06)
    expect(Math.max(...beside.map(({ p }) => p.x))).toBeGreaterThan(ear.x)

    const { samples, limbs } = hairCollision(gb, first, context)!
    expect(samples.length % 7).toBe(0)
    // Samples are seven numbers each, and the fifth must not fall from one sample to the next.
    const seconds = Array.from(samples).filter((_, i) => i % 7 === 4)
    expect(seconds).toEqual([...seconds].sort((a, b) => a - b))
    expect(limbs.map(l => l.bones.at(-1))).toEqual(['upperarm.L', 'forearm.L', 'upperarm.R', 'forearm.R'])
    for (const { r } of limbs) expect(r).toBeGreaterThan(0.02)
    expect(hairCollision(gb, first, { ...context, clearance: undefined })).toBeNull()
  })

  it('ends on a hood that it is too short to get round', () => {
    const depth = (hooded: boolean) => {
      const body = essaiCorps(createDefaultSpec('male'))
      const { gb, parts, spec } = body
      spec.hair.style = 'bob'
      const context = body as unknown as BuildContext
      if (hooded) buildHood(gb, context, { mat: 'jacket' }, [])
      context.clearance = buildClearance(parts, gb)
      const first = gb.count
      buildHair(gb, context, [])
      // The back is towards negative z, so the minimum is the hair's rearmost point. With a hood
      // it may lie at most 2 cm further back than without.
      return Math.min(...Array.from({ length: gb.count - first }, (_, v) => gb.pos[3 * (first + v) + 2]))
    }
    expect(depth(true)).toBeGreaterThan(depth(false) - 0.02)
  })

  it("covers a coat's collar behind the ears", () => {
    const body = essaiCorps(createDefaultSpec('male'))
    const { gb, parts, spec } = body
    spec.hair.style = 'long'
    const context = body as unknown as BuildContext
    const collar = gb.count
    buildCollar(gb, context, { type: 'coat', mat: 'coat' }, [])
    const [first, firstIndex] = [gb.count, gb.idx.length]
    context.clearance = buildClearance(parts, gb)
    buildHair(gb, context, [])
    const at = (i: number) => new Vector3().fromArray(gb.pos, 3 * i)
    const hair = Array.from({ length: (gb.idx.length - firstIndex) / 3 }, (_, n) =>
      [...gb.idx.slice(firstIndex + 3 * n, firstIndex + 3 * n + 3)].map(at),
    )
    const { axis } = context.clearance
    for (let i = collar; i < first; i++) {
      const out = at(i).sub(axis).setY(0).normalize()
      // Skips directions less than about 101 degrees from the front, where hair need not cover the
      // collar.
      if (out.z > -0.2) continue
      // `rayTriangle` gives 0 for a miss, so a positive distance means hair lies outside this
      // collar vertex.
      const covered = hair.some(([a, b, c]) => rayTriangle(at(i), out, a, b, c) > 0)
      expect(covered, at(i).toArray().join()).toBe(true)
    }
  })

  it('lies flat under a hat', () => {
    const height = (hat: 'none' | 'cap') => {
      const { points, parts } = coiffer('afro', spec => {
        spec.outfit.hat.type = hat
      })
      return Math.max(...points.map(({ p }) => p.y)) - parts.head.axisPoint(parts.head.profile.t1).y
    }
    // At the crown, before bumps, `hairThickness` gives an afro 0.0745 at backness 0 and 0.0645 at
    // 1, well above this bound.
    expect(height('none')).toBeGreaterThan(0.04)
    expect(height('cap')).toBeLessThan(0.016)
  })
})

describe('what stands out of it', () => {
  it('is up to two locks a side, each as long as the sheet says', () => {
    // Lengths on the sheet and the metres expected: large ones stop at 0.5, small ones at 0.05,
    // while 0 gives 0.22 instead of the minimum.
    for (const [asked, metres] of [
      [100, 0.5],
      [2, 0.05],
      [0, 0.22],
    ]) {
      const { context, points } = coiffer('bun', spec => {
        spec.hair.locksLeft = '1'
        spec.hair.lockLength = asked
      })
      // Only vertices held by the lock's bone alone count; those blended with another bone are
      // left out.
      const tips = points.filter(({ bones }) => bones.join() === 'lock.L').map(({ p }) => p)
      const root = context.hairJoints!.lock_L!
      expect(context.hairJoints!.lock_R).toBeUndefined()
      const reach = Math.max(...tips.map(p => p.distanceTo(root)))
      expect(reach).toBeLessThan(metres + 0.02)
      expect(reach).toBeGreaterThan(0.7 * metres)
    }
    const count = (locks: string) =>
      coiffer('bun', spec => {
        spec.hair.locksRight = locks
      }).points.filter(({ bones }) => bones.includes('lock.R')).length
    expect(count('7')).toBe(count('2'))
    expect(count('1')).toBeLessThan(count('2'))
    expect(count('beaucoup')).toBe(0)
  })

  it('is a ponytail that comes out under the hat and swings', () => {
    const tail = (visor?: 'front' | 'back') => {
      const { context, gb, first } = coiffer('ponytail', spec => {
        if (!visor) return
        spec.outfit.hat.type = 'cap'
        spec.outfit.hat.visor = visor
      })
      expect(hairCollision(gb, first, context)).not.toBeNull()
      // `buildHair` first sets this to 0, as the style has no `fall`; a larger value shows that
      // the tail built later has replaced it.
      expect(context.hairLength).toBeGreaterThan(0.18)
      return context.hairJoints!.hair_1!.y
    }
    expect(tail('back')).toBeLessThan(tail() - 0.03)
    expect(tail('front')).toBeCloseTo(tail(), 2)
  })

  it('is the same tufts for the same person, and neither tufts nor crest under a hat', () => {
    const slept = (id: string) => coiffer('messy', spec => void (spec.id = id)).points.map(({ p }) => p.x)
    expect(slept('a')).toEqual(slept('a'))
    expect(slept('a')).not.toEqual(slept('b'))
    expect(slept('')).toEqual(slept('x'))
    const capped = (spec: CharacterSpec) => void (spec.outfit.hat.type = 'cap')
    // The one job left is the shell's own; tufts would have added another.
    expect(coiffer('messy', capped).extras.map(job => job.kind)).toEqual(['hair'])
    const { points, extras } = coiffer('mohawk', capped)
    expect([points.length, extras.length]).toEqual([0, 0])
  })

  it('keeps its own shape when nothing was measured', () => {
    const { points } = coiffer('long', undefined, false)
    // The sum is not finite as soon as one coordinate is NaN or infinite.
    expect(points.every(({ p }) => Number.isFinite(p.x + p.y + p.z))).toBe(true)
  })
})

it('eases between the knots of a cut', () => {
  const knots = [
    [0, 1],
    [0.5, 3],
    [1, 2],
  ] as const
  // Outside the knots the end values hold; 0.25 is halfway from 1 to 3, where easing and a
  // straight line agree on 2.
  expect([-1, 0, 0.25, 0.5, 1, 2].map(x => easedLookup(knots, x))).toEqual([1, 1, 2, 3, 2, 2])
  // A quarter of the way, easing gives 3 · 0.0625 − 2 · 0.015625 = 0.15625, so the value is
  // 1.3125, where a straight line would give 1.5.
  expect(easedLookup(knots, 0.125)).toBeCloseTo(1 + 2 * 0.15625)
})
