/*
 * Runs the head effects frame by frame on a mannequin and checks what can be counted: fragments,
 * blobs, the drained share and resting heights. Most tests build a fresh gore with a fixed random
 * seed, hand it prisms made by `shot`, then step `update` at 60 frames a second. Where something
 * has to run out, `lay` first brings the head down to the floor, because an upright one is too
 * high to count as resting. The ground provider is module-wide state, so it is cleared after each
 * test.
 */
import { Group, Vector3 } from 'three'
import { afterEach, expect, it } from 'vitest'
import { BONE_INDEX } from '../../characters/rig'
import { rng } from '../../shared/random'
import { setGroundProvider } from '../blood/pools'
import { cutPlaneAt } from '../cutting/cutplane'
import { holePrism } from '../cutting/prism'
import { makeMannequin } from '../dev/mannequin'
import { CHANNEL_RADIUS, EXIT_FACTOR } from '../measures'
import type { CutPlane, Hole, HolePrism } from '../types'
import { BrainGore } from './brain-gore'
import { brainMaterial } from './organ-material'
import type { BrainOrgan } from './organ-shapes'

const C = new Vector3(0, 1.68, 0)
const R = new Vector3(0.06, 0.055, 0.075)
/**
 * Only the centre, half axes and volume are filled in, hence the cast; the volume is that of the
 * ellipsoid, about 1.04 litres.
 */
const BRAIN = { C, R, vol: (4 / 3) * Math.PI * R.x * R.y * R.z } as BrainOrgan

function goreOf() {
  const character = makeMannequin()
  return { character, gore: new BrainGore(character, BRAIN, brainMaterial(), rng(3)), parent: new Group() }
}

/** From the front, straight through the middle of the head. */
function shot(calibre: number, more: Partial<Hole> = {}): HolePrism {
  // `more` is spread last in the prism, so a test can replace an end or mark the channel blind.
  const r = CHANNEL_RADIUS * calibre
  const b = BONE_INDEX.head!
  const A = C.clone().add(new Vector3(0, 0, 0.1))
  const B = C.clone().add(new Vector3(0, 0, -0.1))
  return holePrism({ A, B, r, rOut: r * EXIT_FACTOR, b1: b, b2: b, ...more })
}

/** Lays the body on its back, on a floor at this height. */
function lay({ root }: ReturnType<typeof makeMannequin>, floor = 0): void {
  root.rotation.x = -Math.PI / 2
  root.position.y = floor + 0.1
}

afterEach(() => setGroundProvider(null))

it('throws out more, the wider the channel, and one event no more than its budget', () => {
  const { gore, parent } = goreOf()
  const counts = () => [gore.chunks.length, gore.drops.length]
  const first = shot(1)
  gore.onDamage({ prisms: [first] }, parent)
  // A calibre 1 exit through the whole brain asks for (4 + 4) × 1 = 8 chunks, and two drops go
  // with each chunk.
  expect(counts()).toEqual([8, 16])
  // `first` is the same object as before and so already dealt with; the new hole is skipped as a
  // bridge.
  gore.onDamage({ prisms: [first, shot(1, { bridge: true })] }, parent)
  expect(counts()).toEqual([8, 16])
  gore.reset()
  gore.onDamage({ prisms: [shot(4), shot(4)] }, parent)
  // One calibre 4 shot wants 4 + 4 × 4 = 20 chunks, the whole budget, so the second gets nothing.
  expect(counts()).toEqual([20, 40])
  expect(gore.group.parent).toBe(parent)
})

it('leaves a channel that ends in the head by the way it came', () => {
  const { gore, parent } = goreOf()
  gore.onDamage({ prisms: [shot(2, { blind: true, B: C.clone() })] }, parent)
  // The backward cone's half angle is 0.7 rad, whose tangent is 0.84, so even its outermost
  // fragment still flies towards +z.
  expect(gore.chunks.every(({ v }) => v.z > 0)).toBe(true)
  expect(gore.opening!.N.z).toBe(1)
  // 0.2 m to the side is well beyond the brain's half width of 0.06 m, so no sample of the channel
  // hits it.
  const beside = new Vector3(0.2, 0, 0)
  const past = shot(2, { A: C.clone().add(beside), B: C.clone().add(beside).setZ(-0.1) })
  gore.reset()
  gore.onDamage({ prisms: [past] }, parent)
  expect(gore.active).toBe(false)
})

it.each([0, 3])('runs out of a head that lies still on a floor at %i m', floor => {
  if (floor) setGroundProvider(() => floor)
  const { gore, parent, character } = goreOf()
  lay(character, floor)
  gore.onDamage({ prisms: [shot(1)] }, parent)
  const run = (seconds: number) => {
    for (let i = 0; i < seconds * 60; i++) gore.update(1 / 60, parent)
  }
  // 0.4 s is short of the half second of rest required; the next 0.4 s passes it.
  run(0.4)
  expect(gore.ooze).toBeNull()
  run(0.4)
  // 0.0193 m of exit radius over 0.085 m gives 0.227, and round(3 + 8 × 0.227) gives the 5 blobs
  // below.
  expect(gore.ooze?.F).toBeCloseTo(0.227, 3)
  run(3)
  expect(gore.blobs).toHaveLength(5)
  expect(gore.drain.value.w).toBeCloseTo(0.227, 3)
  run(6)
  // Half a radius is the lowest that a blob's centre may lie, as it is drawn flattened to that
  // height.
  for (const { p, r } of gore.blobs) expect(p.y - floor).toBeGreaterThanOrEqual(0.5 * r - 1e-6)
  for (const { p, sleep } of [...gore.chunks, ...gore.drops]) {
    expect(sleep).toBe(true)
    expect(p.y - floor).toBeLessThan(0.03)
  }
})

it('leaves on a slope what ran out there when the body gets up, and the next shot too', () => {
  const ground = (x: number) => 3 + 0.3 * x
  setGroundProvider(ground)
  const { gore, parent, character } = goreOf()
  lay(character, 3)
  const first = shot(1)
  gore.onDamage({ prisms: [first] }, parent)
  const run = (seconds: number) => {
    for (let i = 0; i < seconds * 60; i++) gore.update(1 / 60, parent)
  }
  // Long enough for the ooze to begin but not to finish, so letting go also has to cancel the
  // blobs still due.
  run(1)
  gore.letGo()
  character.root.rotation.x = 0
  character.root.position.set(2, 3.6, 0)
  run(3)
  const places = gore.blobs.map(({ p }) => p.clone())
  expect(places.length).toBeGreaterThan(0)
  for (const { p, r } of gore.blobs) {
    expect(p.y - ground(p.x)).toBeGreaterThan(0.49 * r)
    // One may lie on another.
    expect(p.y - ground(p.x)).toBeLessThan(2 * r)
  }
  const { position, quaternion } = gore.group.getObjectByName('flaque')!
  expect(position.y - ground(position.x)).toBeCloseTo(0.0015)
  const up = new Vector3(0, 1, 0).applyQuaternion(quaternion)
  // A slope rising 0.3 m per metre along x has a normal proportional to (−0.3, 1, 0).
  expect(up.x / up.y).toBeCloseTo(-0.3)
  gore.onDamage({ prisms: [first, shot(2)] }, parent)
  run(1)
  // The new shot throws fragments, but an ooze that exists is not started again, so the blobs stay
  // the same.
  expect(gore.blobs).toHaveLength(places.length)
  for (const [i, { p }] of gore.blobs.entries()) expect(p.distanceTo(places[i]!)).toBeLessThan(0.01)
})

it('keeps a brain in a head that is carried or stands', () => {
  const { gore, parent, character } = goreOf()
  gore.onDamage({ prisms: [shot(1)] }, parent)
  for (let i = 0; i < 60; i++) gore.update(1 / 60, parent)
  lay(character)
  for (let i = 0; i < 60; i++) {
    // 0.002 m a frame is 0.12 m/s, twice the speed still taken for rest, although the head is low
    // enough.
    character.root.position.x += 0.002
    gore.update(1 / 60, parent)
  }
  expect(gore.ooze).toBeNull()
})

it('lets nothing run out where the head was, once it is off', () => {
  const { gore, parent, character } = goreOf()
  const damage = { prisms: [shot(1)], cuts: [] as CutPlane[] }
  gore.onDamage(damage, parent)
  // The cut goes into the object already handed over: the gore keeps that reference and looks at
  // its cuts in each update.
  damage.cuts.push(cutPlaneAt(character, 'head', 0))
  lay(character)
  for (let i = 0; i < 180; i++) gore.update(1 / 60, parent)
  expect(gore.blobs).toEqual([])
  expect(gore.chunks.every(({ sleep }) => sleep)).toBe(true)
})
