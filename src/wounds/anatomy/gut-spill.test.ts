/*
 * Runs the spill on a mannequin in three stages: how many loops an opening lets out, how channels
 * turn into an opening, and how the loops then move and rest. The first and last stub `measure`,
 * so the opening's size and place are exact and don't depend on cutting. Only the middle one sends
 * real channels through it. Each case builds its own body, since loops, zones and sleep state pile
 * up inside a `GutSpill`.
 */
import { Group, Vector3 } from 'three'
import { expect, it, vi } from 'vitest'
import { BONE_INDEX } from '../../characters/rig'
import { rng } from '../../shared/random'
import { holePrism } from '../cutting/prism'
import { makeMannequin } from '../dev/mannequin'
import { cavityMap, vertexBones } from './cavity-map'
import { type BellyOpening, GutSpill } from './gut-spill'
import type { IntestinesOrgan } from './organ-shapes'

function spillOf() {
  const character = makeMannequin()
  const { J } = character.rig
  const boneOf = vertexBones(character.mesh.geometry)
  const trunk = [BONE_INDEX.hips!, BONE_INDEX.spine!]
  const map = cavityMap(character, boneOf, trunk, J.crotch!.y, J.neck!.y + 0.03, J.waist!.z)!
  // Only the four fields that the constructor reads. They bound the belly grid: its half width is
  // 0.08 + 0.019 + 0.02 = 0.119 m, so 12 cells of 1 cm to either side of the middle.
  const organ = { yF: J.hips!.y - 0.03, yT: J.waist!.y + 0.08, xc: 0.08, Rc: 0.019 } as IntestinesOrgan
  return { character, map, spill: new GutSpill(character, map, boneOf, organ, rng(1)), parent: new Group() }
}

const RHO = 0.045
/**
 * `rho` stays at RHO whatever the area, so a case that varies the area changes only the number of
 * loops.
 */
function opening({ map }: ReturnType<typeof spillOf>, area = Math.PI * RHO ** 2): BellyOpening {
  return { area, O: new Vector3(0, 1.05, map.front(0, 1.05)), N: new Vector3(0, 0, 1), rho: RHO }
}

it.each([
  [0.0035, []],
  [0.0036, [28, 17]],
  [0.0056, [28, 17, 22]],
  [0.02, [28, 17, 22]],
])('an opening of %f m² lets out loops of %j particles', (area, particles) => {
  const body = spillOf()
  vi.spyOn(body.spill, 'measure').mockReturnValue(opening(body, area))
  body.spill.onDamage({ prisms: [] })
  // The same wound again finds its zone and enough loops, so nothing is added.
  body.spill.onDamage({ prisms: [] })
  expect(body.spill.loops.map(({ n }) => n)).toEqual(particles)
})

it('measures what channels tear open, and only in the belly', () => {
  const { spill } = spillOf()
  const shot = (x: number, y: number, r: number, bone: string) =>
    holePrism({
      A: new Vector3(x, y, 0.3),
      B: new Vector3(x, y, -0.3),
      r,
      b1: BONE_INDEX[bone]!,
      b2: BONE_INDEX[bone]!,
    })
  const one = spill.measure({ prisms: [shot(0.01, 1.04, 0.04, 'hips')] }) as BellyOpening
  // A round channel of 4 cm radius tears π · 0.04² ≈ 0.0050 m²; the margin covers whole cells and
  // the slant of the skin.
  expect(one.area).toBeGreaterThan(0.0045)
  expect(one.area).toBeLessThan(0.0062)
  expect(one.O.x).toBeCloseTo(0.01, 2)
  expect(one.O.y).toBeCloseTo(1.04, 2)
  expect(one.N.z).toBeGreaterThan(0.95)
  // Two that lie apart don't add up.
  const apart = [shot(-0.05, 1.04, 0.02, 'hips'), shot(0.05, 1.04, 0.03, 'hips')]
  expect((spill.measure({ prisms: apart }) as BellyOpening).O.x).toBeCloseTo(0.05, 2)
  expect(spill.measure({ prisms: [shot(0, 1.04, 0.04, 'head')] })).toEqual({ area: 0 })
  // The spine passes the bone filter, but this height lies above the grid, so no cell opens.
  expect(spill.measure({ prisms: [shot(0, 1.4, 0.04, 'spine')] })).toEqual({ area: 0 })
})

it('hangs from the belly without going through skin or ground, sleeps, and wakes with the body', () => {
  const body = spillOf()
  const { spill, map, character, parent } = body
  vi.spyOn(spill, 'measure').mockReturnValue(opening(body))
  spill.onDamage({ prisms: [] })
  for (let i = 0; i < 90; i++) spill.update(1 / 60, parent)
  for (const { P, n, w } of spill.loops) {
    const at = (i: number) => new Vector3().fromArray(P, 3 * i)
    expect(at(0).distanceTo(w[0])).toBe(0)
    expect(at(n - 1).distanceTo(w[1])).toBe(0)
    // A link is 0.03 m; the slack is for particles pushed apart after the last pass over the
    // links.
    for (let i = 1; i < n; i++) expect(at(i).distanceTo(at(i - 1))).toBeLessThan(0.034)
    for (let i = 1; i < n - 1; i++) {
      const p = at(i)
      const inMouth = Math.hypot(p.x, p.y - 1.05) < RHO
      expect(p.y).toBeGreaterThanOrEqual(0.01)
      if (!inMouth && p.y > map.y0 + 0.01) expect(map.room(p)).toBeLessThan(0.004)
    }
    expect(Math.min(...Array.from({ length: n }, (_, i) => at(i).y))).toBeLessThan(1)
  }

  for (let i = 0; i < 150; i++) spill.update(1 / 60, parent)
  expect(spill.asleep).toBe(true)
  character.root.position.x = 0.001
  spill.update(1 / 60, parent)
  expect(spill.asleep).toBe(true)
  // Sleep leaves the resting place as it was, so small shifts add up: 0.001 is under the 0.0015
  // that wakes them, 0.002 is over.
  character.root.position.x = 0.002
  spill.update(1 / 60, parent)
  expect(spill.asleep).toBe(false)

  spill.reset()
  expect(spill.mesh.visible).toBe(false)
  expect(spill.loops).toEqual([])
})
