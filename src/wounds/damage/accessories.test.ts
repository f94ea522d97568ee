/*
 * Takes a mannequin's hat through being shot off, falling, being kicked and being launched, and
 * checks the head's motion, which hits count as on the head, and the chances of coming off. Each
 * test dresses its own body and mode, so wounds and loose pieces don't carry over. `knockOff`
 * turns worn triangles into a loose accessory, which `run` then moves on frame by frame. The
 * ground is set outside the mode, so it is put back after each test.
 */
import { Group, Raycaster, Vector3 } from 'three'
import { afterEach, describe, expect, it } from 'vitest'
import { BONE_INDEX } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { addWound } from '../blood/marks'
import { setGroundProvider } from '../blood/pools'
import { filterByUvRects } from '../cutting/cutting'
import { HoleDamage } from '../cutting/holes'
import { castAtBody, readyForRays } from '../cutting/ray'
import { makeMannequin } from '../dev/mannequin'
import type { HitReactor, ShootMode } from '../types'
import { knockOffChance, type LooseAccessory, launchAccessory } from './accessories'
import { accessories, headMotion, knockOff, onHead } from './knockoff'

type Mode = Pick<ShootMode, 'char' | 'kit' | 'damage' | 'group' | 'marks' | 'bleeds' | 'loose' | 'reactor'>
function dressed(): Mode & { char: Character; damage: HoleDamage } {
  const char = makeMannequin()
  readyForRays(char)
  const group = new Group()
  const damage = new HoleDamage(char, group)
  return { char, kit: null, damage, group, marks: [], bleeds: [], loose: [], reactor: null }
}
const hatOf = () => knockOff(dressed(), ['hat'])[0]! as LooseAccessory
/**
 * Goes in frames of 1/60 s because `update` counts at most 0.1 s of a step: a single call with 5 s
 * would move the hat by only 0.1 s.
 */
const run = (accessory: LooseAccessory, seconds: number) => {
  for (let t = 0; t < seconds; t += 1 / 60) accessory.update(1 / 60)
}

afterEach(() => setGroundProvider(null))

describe('a hat that is shot off', () => {
  it('leaves the body once, at the place where it was worn, and comes back with a whole skin', () => {
    const mode = dressed()
    const { char, damage } = mode
    const worn = (mesh = char.mesh) =>
      filterByUvRects(mesh.geometry, accessories(mode)!.rects.hat, 'uv', true).attributes.position!.count
    const vertices = worn()
    expect(vertices).toBeGreaterThan(0)
    const [hat] = knockOff(mode, ['glasses', 'hat'])
    expect(mode.loose).toEqual([hat])
    expect(worn()).toBe(0)
    expect(hat!.mesh.geometry.attributes.position!.count).toBe(vertices)
    expect(hat!.x.distanceTo(headMotion(mode).head)).toBeLessThan(0.2)
    expect(knockOff(mode, ['hat'])).toEqual([])
    damage.dispose()
    expect(worn()).toBe(vertices)
  })

  it('takes its marks along and leaves the others', () => {
    const mode = dressed()
    const { char } = mode
    const ray = new Raycaster(new Vector3(0, 1.76, 2), new Vector3(0, 0, -1))
    const [onHat] = castAtBody(ray, char)
    addWound(mode, char, onHat!.point, onHat!.face!.normal, 1, 1, BONE_INDEX.head, 'hat')
    addWound(mode, char, char.parts.torso.point(0.6, 0), new Vector3(0, 0, 1), 1, 1)
    const [hat] = knockOff(mode, ['hat'])
    expect([mode.marks.length, mode.bleeds.length, hat!.bleeds.length]).toEqual([1, 1, 1])
    // Itself, the ring and the blood.
    expect(hat!.root.children).toHaveLength(3)
  })

  it('makes room for the next: ten lie about', () => {
    const mode = dressed()
    const first = hatOf()
    mode.group.add(first.root)
    // With `first` that makes ten, so the hat knocked off next is one too many, and the oldest, at
    // the front, has to go.
    mode.loose.push(first, ...Array.from({ length: 9 }, hatOf))
    knockOff(mode, ['hat'])
    expect(mode.loose).toHaveLength(10)
    expect(mode.loose).not.toContain(first)
    expect(first.root.parent).toBeNull()
  })

  it('falls on the ground that is there, comes to rest, and flies on when it is shot', () => {
    setGroundProvider(() => 0.4)
    const hat = hatOf()
    run(hat, 5)
    expect(hat.asleep).toBe(true)
    const lowest = () => Math.min(...hat.pts.map(p => p.clone().applyQuaternion(hat.q).y + hat.x.y))
    expect(lowest()).toBeCloseTo(0.4, 2)
    // The direction is normalised, so its length of 5 doesn't count: strength 3 gives 1.4 × 3 =
    // 4.2 m/s along -z, wherever the hat is hit. The point only decides the spin, which is cut off
    // at 22.
    hat.kick(hat.x.clone().add(new Vector3(0, 0.05, 0.02)), new Vector3(0, 0, -5), 3)
    expect(hat).toMatchObject({ asleep: false, t: 0 })
    expect(hat.v.z).toBeCloseTo(-4.2)
    expect(hat.w.length()).toBeLessThanOrEqual(22.0001)
    const from = hat.x.z
    run(hat, 12)
    expect(hat.asleep).toBe(true)
    expect(hat.x.z).toBeLessThan(from - 0.3)
  })

  it('never flies through the head', () => {
    const launch = { vHead: null, k: 4, strength: 2, struck: true, lethal: true }
    const head = new Vector3(0, 1.6, 0)
    const hat = hatOf()
    hat.x.set(0, 1.7, 0.15)
    // The hat sits 15 cm towards the shooter, so a force f would drive it into the head; 1.6 f is
    // given back outwards, which leaves 0.6 f away from the head.
    launchAccessory(hat, { ...launch, head, dir: new Vector3(0, 0, -1) })
    expect(hat.v.z).toBeGreaterThan(0)
    launchAccessory(hat, { ...launch, head, dir: new Vector3(0, 0, 1) })
    // From the far side nothing is turned back: the least force, with the random factor at 0.85,
    // plus the 0.6 of a lethal shot.
    expect(hat.v.z).toBeGreaterThan(1.4 * 1.75 * 2 * 0.85 + 0.6 - 1e-6)
  })
})

it('the head moves as the body was last shown, at most at 4 m/s', () => {
  const mode = dressed()
  mode.char.root.rotation.y = Math.PI / 2
  mode.char.root.updateMatrixWorld(true)
  const bones = Array.from({ length: 24 }, () => new Vector3())
  // 5 cm in 1/60 s is 3 m/s along the body's z, which the quarter turn makes the world's x. The
  // bones all move alike, so it doesn't matter which one is read as the head.
  const shown = { P: bones.map(() => new Vector3(0, 0, 0.05)), Pp: bones, dt: 1 / 60 }
  mode.reactor = { shownPose: () => shown } as unknown as HitReactor
  expect(headMotion(mode).vHead!.x).toBeCloseTo(3)
  shown.dt = 1 / 600
  expect(headMotion(mode).vHead!.length()).toBeCloseTo(4)
  shown.dt = 0
  expect(headMotion(mode).vHead).toBeNull()
})

it.each([
  ['face', 1.66, true],
  ['neck', 1.51, false],
  ['chest', 1.3, false],
])('a hit on the %s counts as one on the head: %o', (_, height, expected) => {
  const mode = dressed()
  const [hit] = castAtBody(new Raycaster(new Vector3(0, height, 2), new Vector3(0, 0, -1)), mode.char)
  expect(onHead(hit!, mode.char.mesh.geometry, accessories(mode)!)).toBe(expected)
})

// Glasses at calibre 4 would reach 0.7 + 0.15 × 3 = 1.15 and stop at 0.95; a hat type that the
// table lacks falls back to 0.4.
it.each([
  ['glasses', 'none', 4, 0.95],
  ['hat', 'hazmat', 1, 0.15],
  ['hat', 'fedora', 2, 0.7],
  ['hat', 'constructor', 1, 0.4],
] as const)('%s (%s) at calibre %d comes off with chance %d', (kind, type, calibre, chance) => {
  const { char } = dressed()
  char.spec.outfit.hat.type = type as 'none'
  expect(knockOffChance(char, kind, calibre)).toBeCloseTo(chance)
})
