/*
 * Marks freshly built mannequins and judges the decals by their geometry, their number and the
 * size of their pictures. A test poses the body, refreshes its world matrices and then makes a
 * mark, either directly or through `addWound`, which also cuts it by the channels already in
 * `damage` and hangs it in `group`. Order matters: channels added before a wound cut its marks at
 * once, while later ones show after `recutAttached`. The tests share no body; what they share is
 * `FRONT`, so it is cloned before it is negated.
 */
import { type Bone, type BufferGeometry, Group, Matrix4, Mesh, Raycaster, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { BONE_INDEX } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { HoleDamage } from '../cutting/holes'
import { worldSkinMatrices } from '../cutting/posed'
import { boneSkinMatrix } from '../cutting/skin'
import { makeMannequin } from '../dev/mannequin'
import { CHANNEL_RADIUS, EXIT_FACTOR } from '../measures'
import type { Calibre, ShootMode } from '../types'
import { WoundDecal } from './bleeding'
import { decalBones, recutAttached } from './decals'
import { impactRing } from './impact'
import { addWound } from './marks'

type Marked = Pick<ShootMode, 'damage' | 'group' | 'marks' | 'bleeds'>
const FRONT = new Vector3(0, 0, 1)
const body = () => {
  const character = makeMannequin()
  // Decals are placed from the bones' `matrixWorld`, which must be current before the first mark.
  character.root.updateMatrixWorld(true)
  return character
}
const chest = (character: Character, x = 0) => character.parts.torso.point(0.6, 0).setX(x)
const textureOf = (decal: WoundDecal) => [decal.cv.width, decal.cv.height]

it.each([
  [1, 1, [64, 256]],
  [1, EXIT_FACTOR, [64, 256]],
  [2, 1, [112, 408]],
  [4, EXIT_FACTOR, [204, 616]],
])('paints calibre %d at scale %d on %o pixels', (calibre, scale, size) => {
  const character = body()
  const decal = new WoundDecal(character, chest(character), FRONT, scale, undefined, calibre)
  expect(textureOf(decal)).toEqual(size)
  expect(decal.mesh).not.toBeNull()
  // The extra drops grow with the calibre: none at 1, 30 to 45 at 2, 90 to 135 at 4.
  const more = calibre - 1
  expect(decal.splash.drops.length).toBeGreaterThanOrEqual(more * 30)
  expect(decal.splash.drops.length).toBeLessThanOrEqual(more * 45)
  decal.update(15, false)
  expect(decal.done).toBe(true)
})

it('keeps thirty marks of twenty shots through the body', () => {
  const character = body()
  const group = new Group()
  const mode: Marked = { damage: new HoleDamage(character, group), group, marks: [], bleeds: [] }
  // Counted after the damage has received the group, so that the difference below holds the marks
  // alone.
  const meshes = group.children.length
  const bone = BONE_INDEX.spine!
  for (let i = 0; i < 20; i++) {
    const A = chest(character, 0.01 * (i - 10))
    const B = character.parts.torso.point(0.6, Math.PI).setX(A.x)
    mode.damage!.add({ A, B, r: CHANNEL_RADIUS, rOut: CHANNEL_RADIUS * EXIT_FACTOR, b1: bone, b2: bone })
    expect(addWound(mode, character, A, FRONT, 1, 1, bone)).toBe(true)
    expect(addWound(mode, character, B, FRONT.clone().negate(), EXIT_FACTOR, 1, bone)).toBe(true)
  }
  // Twenty shots make forty rings and forty bleeding decals; the oldest ten of each are dropped,
  // which leaves 30 + 30 = 60 meshes in the group.
  expect([mode.marks.length, mode.bleeds.length, group.children.length - meshes]).toEqual([30, 30, 60])
})

it('lies on the skin where it was hit, in whatever pose', () => {
  const character = body()
  const forearm = character.bones['forearm.L'] as Bone
  forearm.rotation.x = -1.2
  character.root.updateMatrixWorld(true)
  const bone = BONE_INDEX['forearm.L']!
  // A function, because it must read the bones anew after the pose changes: once to place the hit,
  // once to find where that same skin went.
  const carry = () =>
    new Matrix4().multiplyMatrices(character.mesh.matrixWorld, boneSkinMatrix(character, bone))
  const rest = character.parts.forearm_L.point(0.5, 0)
  const normal = character.parts.forearm_L.dir(0)
  const point = rest.clone().applyMatrix4(carry())
  const ring = impactRing(character, point, normal.clone().transformDirection(carry()), 1)!

  forearm.rotation.set(0.3, 0, -0.8)
  character.root.position.set(2, 0, 1)
  character.root.updateMatrixWorld(true)
  const expected = rest.clone().applyMatrix4(carry())
  const bones = worldSkinMatrices(ring)
  const { position, skinIndex } = ring.geometry.attributes
  let [near, far] = [Infinity, 0]
  for (let i = 0; i < position!.count; i++) {
    // Follows just the first bone of each vertex and ignores the weights, so the distances below
    // are approximate.
    const at = new Vector3().fromBufferAttribute(position!, i).applyMatrix4(bones[skinIndex!.getX(i)]!)
    near = Math.min(near, at.distanceTo(expected))
    far = Math.max(far, at.distanceTo(expected))
  }
  // Some vertex must lie within 2 cm of the moved point, and none as far as 5 cm; a decal left
  // behind in the old pose would fail both.
  expect(near).toBeLessThan(0.02)
  expect(far).toBeLessThan(0.05)
})

it('finds no skin that faces away', () => {
  const character = body()
  // The skin at the chest turns its back on this normal, so its facing falls below `MIN_FACING`.
  // The skin of the back would face it, but lies outside a box that reaches 0.03 m either way.
  expect(impactRing(character, chest(character), FRONT.clone().negate())).toBeNull()
})

// A forearm also takes in its parent, an upper arm stops short of the trunk, and the trunk reaches
// the thighs but no arm.
it.each([
  ['forearm.L', ['upperarm.L', 'forearm.L', 'hand.L', 'fingers.L']],
  ['upperarm.R', ['upperarm.R', 'forearm.R', 'hand.R', 'fingers.R']],
  ['spine', ['hips', 'spine', 'head', 'breast.L', 'breast.R', 'thigh.L', 'thigh.R']],
])('blood from %s runs over %o', (bone, covered) => {
  const character = body()
  const names = [...decalBones(character, BONE_INDEX[bone]!)].map(i => character.skeleton.bones[i]!.name)
  expect(new Set(names)).toEqual(new Set(covered))
})

it('spans no channel that was there before it', () => {
  const character = body()
  const group = new Group()
  const damage = new HoleDamage(character, group)
  const mode: Marked = { damage, group, marks: [], bleeds: [] }
  const A = character.parts.torso.point(0.35, 0)
  const bone = BONE_INDEX.spine!
  // The channel comes before the wound and lies lower on the torso, where the blood will run
  // across it.
  damage.add({ A, B: A.clone().setZ(-0.3), r: CHANNEL_RADIUS * 2, b1: bone, b2: bone })
  addWound(mode, character, chest(character), FRONT, 1, 1, bone)
  const ray = new Raycaster(A.clone().setZ(1), FRONT.clone().negate())
  const { geometry, userData } = mode.bleeds[0]!.mesh!
  const spans = (decal: BufferGeometry) => ray.intersectObject(new Mesh(decal)).length > 0
  // The uncut source must span the channel, or the second result would prove nothing: a decal too
  // short to reach it would also let the ray through.
  expect([spans(userData.src), spans(geometry)]).toEqual([true, false])
})

it('is cut by later channels', () => {
  const character = body()
  const group = new Group()
  const damage = new HoleDamage(character, group)
  const mode: Marked = { damage, group, marks: [], bleeds: [] }
  const A = chest(character)
  const hole = {
    A,
    B: A.clone().setZ(-0.3),
    r: CHANNEL_RADIUS * 4,
    b1: BONE_INDEX.spine!,
    b2: BONE_INDEX.spine!,
  }
  addWound(mode, character, A, FRONT, 1, 1 as Calibre)
  const whole = mode.marks[0]!.geometry
  damage.add(hole)
  // Adding a channel leaves existing marks alone; they change when they are recut.
  expect(mode.marks[0]!.geometry).toBe(whole)
  recutAttached(damage, mode.marks[0]!)
  // The channel is four times the usual radius and swallows the whole ring. The mesh stays in the
  // list with an empty geometry.
  expect(mode.marks[0]!.geometry.attributes.position!.count).toBe(0)
})
