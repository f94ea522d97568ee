/*
 * Checks where a plane parts a limb or the head from a body, and what closes the stump. A hatless
 * mannequin and one cut halfway down its left forearm are made once and shared, so a test that
 * changed them would upset those after it. Helpers turn a geometry into numbers: signed heights
 * over the plane, triangle counts, and triangles as pale as bone. The last group dresses a
 * character to see that hair and clothes go whole to one side.
 */
import { BufferAttribute, type BufferGeometry, CylinderGeometry, Matrix4, Quaternion, Vector3 } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { describe, expect, it } from 'vitest'
import { buildCharacter } from '../../characters/index'
import { createDefaultSpec } from '../../characters/spec'
import type { AtlasKey } from '../../characters/types'
import { accessoryRects } from '../damage/accessories'
import { makeMannequin } from '../dev/mannequin'
import type { CutPlane } from '../types'
import { cutPlaneAt, freshStumpCap, oldStumpCap } from './cutplane'
import { clipByPlanes, filterByUvRects } from './cutting'

const character = makeMannequin({ hat: false })
const body = character.mesh.geometry
const forearm = cutPlaneAt(character, 'forearm.L', 0.5)

/** An open tube along the limb, this far beside its middle. */
function tube({ C, n, bi }: CutPlane, beside: number): BufferGeometry {
  const geometry = new CylinderGeometry(0.005, 0.005, 0.06, 10, 1, true)
  // Square to the limb, as long as that doesn't run along z itself: the product would then be zero
  // and `beside` would move nothing.
  const across = new Vector3(0, 0, 1).cross(n).normalize()
  const turn = new Quaternion().setFromUnitVectors(new Vector3(0, 1, 0), n)
  const place = C.clone().addScaledVector(across, beside).addScaledVector(n, 0.002)
  geometry.applyMatrix4(new Matrix4().compose(place, turn, new Vector3(1, 1, 1)))
  const { count } = geometry.attributes.position!
  // Each vertex hangs wholly on the cut's own bone, by its first slot. On a bone outside
  // `cut.bones` the section would pass the tube over.
  geometry.setAttribute('skinIndex', new BufferAttribute(new Uint16Array(count * 4).fill(bi), 4))
  const weights = Float32Array.from({ length: count * 4 }, (_, i) => (i % 4 ? 0 : 1))
  geometry.setAttribute('skinWeight', new BufferAttribute(weights, 4))
  return geometry
}
/**
 * Signed: above zero is the side that comes off, below it the side that stays.
 */
const heights = ({ attributes: { position } }: BufferGeometry, { n, d }: CutPlane) =>
  Array.from(
    { length: position!.count },
    (_, i) => new Vector3().fromBufferAttribute(position!, i).dot(n) - d,
  )
const triangles = (geometry: BufferGeometry) => (geometry.index ?? geometry.attributes.position!).count / 3
/** Bone is the brightest thing in a stump. */
const boneTriangles = ({ attributes: { color } }: BufferGeometry) =>
  Array.from({ length: color!.count }, (_, i) => color!.getX(i)).filter(red => red > 0.8).length / 3

it('closes both ends of a cut, each facing away from what keeps it', () => {
  for (const side of [1, -1] as const) {
    const cap = freshStumpCap(forearm, body, [], side)
    expect(new Vector3().fromBufferAttribute(cap.attributes.normal!, 0).dot(forearm.n)).toBeCloseTo(side)
    // Times `side`, so that lying inside the part that keeps the cap is negative for both ends.
    // The flesh lies deepest, at -0.0014; marrow is lifted by 0.0012 and still ends 0.0002 short
    // of the plane.
    const deep = heights(cap, forearm).map(h => h * side)
    expect(Math.min(...deep)).toBeCloseTo(-0.0014, 6)
    expect(Math.max(...deep)).toBeLessThan(0)
    // Without interiors the cap draws one round bone of ten segments, a triangle for each. Marrow
    // is too dark to count.
    expect(boneTriangles(cap)).toBe(10)
  }
})

it('shows every bone that the plane went through', () => {
  const apart = [tube(forearm, -0.02), tube(forearm, 0.02)]
  // A tube has ten sides of two triangles, and the plane crosses them all: 20 segments for each
  // bone, 40 for both.
  expect(boneTriangles(freshStumpCap(forearm, body, apart, 1))).toBe(40)
  const dish = Math.min(0.35 * forearm.r, 0.018)
  const old = heights(oldStumpCap(forearm, body, apart), forearm)
  // The foot of a bone's end is the lowest point: 0.004 under the dish, plus the 0.0002 by which
  // everything is sunk.
  expect(Math.min(...old)).toBeCloseTo(-(dish + 0.0042), 6)
  expect(Math.max(...old)).toBeLessThan(0)
})

it('keeps the two bones of a forearm apart, however close they lie', () => {
  // One geometry, with middles 0.016 apart: less than the 0.025 within which loose segments are
  // gathered. Only chaining them into closed rings first tells the two bones apart.
  const both = mergeGeometries([tube(forearm, -0.008), tube(forearm, 0.008)])
  const { position, color } = freshStumpCap(forearm, body, [both], 1).attributes
  const pale = Array.from({ length: position!.count }, (_, i) => i).filter(i => color!.getX(i) > 0.8)
  expect(pale).toHaveLength(3 * 40)
  const fromMiddle = pale.map(i => new Vector3().fromBufferAttribute(position!, i).distanceTo(forearm.C))
  // Each ring comes no nearer to the middle than 0.003. Taken as one bone, they would share a fan
  // whose centre lies about 0.0008 from it.
  expect(Math.min(...fromMiddle)).toBeGreaterThan(0.002)
})

it('parts a body into what stays and what leaves', () => {
  const stays = clipByPlanes(body, [forearm])
  const leaves = clipByPlanes(body, [forearm], true)
  expect(Math.max(...heights(leaves, forearm))).toBeGreaterThan(0.2)
  expect(Math.min(...heights(leaves, forearm))).toBeGreaterThan(-1e-6)
  // A triangle that the plane crosses leaves a piece on either side, so the halves add up to more
  // than the whole.
  expect(triangles(stays) + triangles(leaves)).toBeGreaterThan(triangles(body))
  // The other arm hangs as low as the cut one.
  const other = clipByPlanes(body, [cutPlaneAt(character, 'forearm.R', 0.5)])
  expect(triangles(other)).toBeGreaterThan(0.9 * triangles(body))
})

it('takes the throat with the head, and leaves the shoulders', () => {
  const neck = cutPlaneAt(character, 'head', 0)
  expect([...neck.names].sort()).toEqual(['hair.1', 'hair.2', 'head', 'lock.L', 'lock.R'])
  const spine = character.skeleton.bones.findIndex(bone => bone.name === 'spine')
  const beside = (x: number) => neck.limit!([neck.C.x + x, neck.C.y, neck.C.z], spine)
  // The spine's skin is taken up to 1.35 radii from the neck's axis: one radius is within that,
  // one and a half isn't. Bones of the head have no such limit, however far the corner.
  expect([beside(neck.r), beside(1.5 * neck.r)]).toEqual([true, false])
  expect(neck.limit!([9, 9, 9], neck.bi)).toBe(true)
})

describe('somebody with long hair, in a long coat', () => {
  const spec = createDefaultSpec('male')
  spec.hair.style = 'long'
  spec.outfit.coat.type = 'long'
  const dressed = buildCharacter(spec)
  const whole = dressed.mesh.geometry
  const painted = (geometry: BufferGeometry, regions: AtlasKey[]) =>
    triangles(filterByUvRects(geometry, accessoryRects(dressed, regions), 'uv', true))

  it.each([
    ['head', -0.12, ['hair', 'hairTail'], true],
    ['head', 0.02, ['collar'], false],
    ['thigh.L', 0.4, ['tails'], false],
  ] as [string, number, AtlasKey[], boolean][])('cut at %s %f: %j leaves: %s', (bone, t, regions, leaves) => {
    const cut = cutPlaneAt(dressed, bone, t)
    // Without this, a character that lacks the garment would pass the next two checks with zero on
    // both sides.
    expect(painted(whole, regions)).toBeGreaterThan(0)
    // Equal to the triangle: a garment that the plane had split would change the count.
    expect(painted(clipByPlanes(whole, [cut], leaves), regions)).toBe(painted(whole, regions))
    expect(painted(clipByPlanes(whole, [cut], !leaves), regions)).toBe(0)
  })

  it('keeps no teeth of skin around a neck that was cut as low as can be', () => {
    // At -0.12 the plane would run through the shoulders, so `cutPlaneAt` moves it up until it
    // clears the skin that it spares, but no further than 0.04. `cut.t` is the fraction after that
    // move.
    const cut = cutPlaneAt(dressed, 'head', -0.12)
    const trunk = filterByUvRects(clipByPlanes(whole, [cut]), accessoryRects(dressed, ['torso']), 'uv', true)
    expect(Math.max(...heights(trunk, cut))).toBeLessThan(1e-5)
    expect(cut.t).toBeLessThan(0.05)
  })
})
