/*
 * Drives the footprints with two bare bones and a hand-made world instead of a full character and
 * map. The tests move the feet up and down by hand, let `update` run, and read the prints from the
 * list `P` or from the attribute that the mesh draws with.
 */
import { Bone, Group, type InstancedMesh, Scene, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { Character } from '../../characters/types'
import type { Gait, WorldRuntime } from '../types'
import { Footprints } from './footprints'

const STEP = 1 / 50
const rig = { J: {} as Record<string, Vector3> }
for (const [side, x] of [
  ['L', 0.1],
  ['R', -0.1],
] as const) {
  rig.J[`ankle_${side}`] = new Vector3(x, 0.1, -0.02)
  rig.J[`heelMid_${side}`] = new Vector3(x, 0.05, -0.1)
  rig.J[`toeMid_${side}`] = new Vector3(x, 0.05, 0.2)
}

/** Two feet over a map of 2 m cells, whose ground changes at x = 20. */
function tracks({ grounds = ['terre', 'herbe'], meteo = 'nuageux', W = {} } = {}) {
  const root = new Group()
  const bones = { 'foot.L': new Bone(), 'foot.R': new Bone() }
  root.add(...Object.values(bones))
  const world = {
    map: { terrain: { step: 2 }, meteo, meteoForce: 40 },
    W,
    ground: () => 0,
    groundName: (x: number) => grounds[x < 20 ? 0 : 1],
  } as unknown as WorldRuntime
  const scene = new Scene()
  const prints = new Footprints(scene, world, { root, bones, rig } as unknown as Character)
  // `left` and `right` are heights above the standing foot. The loop starts at half a step, so
  // rounding cannot add or drop an update: 0.2 s gives exactly 10.
  const put = (x: number, left: number, right: number, gait: Gait = 'walk', seconds = STEP) => {
    bones['foot.L'].position.set(x + 0.1, 0.1 + left, 0)
    bones['foot.R'].position.set(x - 0.1, 0.1 + right, 0)
    root.updateMatrixWorld(true)
    for (let t = STEP / 2; t < seconds; t += STEP) prints.update(STEP, gait)
  }
  /** One step of the left foot. */
  const step = (x: number, gait?: Gait) => {
    // Lifted for one update, then held down for 0.2 s, so that it counts as a new step.
    put(x, 0.1, 0)
    put(x, 0, 0, gait, 0.2)
  }
  const mesh = scene.getObjectByName('empreintes') as InstancedMesh
  const shown = () =>
    Array.from({ length: mesh.count }, (_, i) => mesh.geometry.getAttribute('aPrint').getY(i))
  return { prints, put, step, mesh, shown }
}

test('a foot prints once each time it comes down, and says how it did', () => {
  const { prints, put, step, shown } = tracks()
  // Feet that stand on the ground from the start leave no print.
  put(5, 0, 0, 'idle', 1)
  expect(shown()).toHaveLength(0)
  step(5)
  put(5, 0, 0, 'walk', 2)
  // A lift of 4 cm is too small to count as a step, so the foot prints no second time.
  put(5, 0.04, 0)
  put(5, 0, 0, 'walk', 1)
  expect(shown()).toHaveLength(1)
  step(6, 'run')
  expect(prints.P.slice(0, 2).map(({ side, fore }) => [side, fore])).toEqual([
    [1, 0],
    [1, 1],
  ])
  prints.clear()
  expect(shown()).toHaveLength(0)
})

test('only soft ground takes prints, faint ones at its edge', () => {
  const soft = (x: number, options = {}) => tracks(options).prints.soil(x, 9)
  expect(soft(15)).toEqual({ kind: 'terre', strength: 1 })
  expect(soft(20)).toBeNull()
  expect(soft(25)).toBeNull()
  // Half a metre before the border at x = 20 the print is weaker than half, though the ground
  // there is still soft.
  expect(soft(19.5)!.strength).toBeGreaterThan(0)
  expect(soft(19.5)!.strength).toBeLessThan(0.5)
  // Where both sides are soft, the border itself belongs to the second ground.
  expect(soft(20, { grounds: ['sable', 'boue'] })!.kind).toBe('boue')
  // A deck over soft earth, or a hard road on it, takes no print.
  expect(soft(15, { W: { decks: [{ at: () => 0.4 }] } })).toBeNull()
  expect(soft(15, { W: { roads: { hardAt: () => true } } })).toBeNull()
})

test('rain shortens the life of a print and fills it; later prints wear it away', () => {
  const wet = tracks({ meteo: 'pluie' })
  wet.step(5)
  const [{ life, fill, rate }] = wet.prints.P
  expect(life).toBeCloseTo(137.5, 0)
  expect(fill).toBeCloseTo(0.073, 3)
  expect(rate).toBeCloseTo(0.0049, 4)

  const { step, shown, mesh } = tracks()
  // The first print is still there after 370 steps, but worn. Another 31 make 401, one more than
  // the 400 places, so the newest print takes the place of the first and reads strong again.
  for (let i = 0; i < 370; i++) step(5)
  expect(shown()[0]).toBeGreaterThan(0)
  expect(shown()[0]).toBeLessThan(0.7)
  for (let i = 0; i < 31; i++) step(5)
  expect(mesh.count).toBe(400)
  expect(shown()[0]).toBeGreaterThan(0.8)
})
