/*
 * Follows rays through a mannequin to the holes they make in bind space, and checks how crossings
 * pair up into channels. The first group takes the full path: matrices are brought up to date, the
 * ray is cast, crossings are joined, and a channel becomes a hole. Some of these tests pose or cut
 * the body, so a fresh one is made before each. The tables further down need no body: one feeds
 * handwritten crossings to channelsAlong, the other tries perpendicularUnit alone.
 */
import { BufferAttribute, BufferGeometry, Group, Matrix4, Mesh, Raycaster, Vector3 } from 'three'
import { beforeEach, describe, expect, it } from 'vitest'
import { PART_COLORS } from '../../characters/atlas'
import { BONE_INDEX } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { makeMannequin } from '../dev/mannequin'
import { CHANNEL_RADIUS, perpendicularUnit } from '../measures'
import { channelsAlong } from './channels'
import { HoleDamage } from './holes'
import { skinnedRayProxy } from './posed'
import { castAtBody, holeOf, readyForRays, type SkinCrossing, toLocalDirection } from './ray'
import { boneSkinMatrix } from './skin'

let body: Character
beforeEach(() => {
  body = makeMannequin()
})

function holes(origin: Vector3, dir: Vector3, calibre = 1) {
  // This comes first, since the cast reads the world matrices of the mesh and its bones, which are
  // stale after a change of pose.
  readyForRays(body)
  const local = toLocalDirection(body, dir)
  const hits = castAtBody(new Raycaster(origin, dir), body)
  return channelsAlong(hits, local).map(channel => holeOf(body, channel, local, calibre))
}
const boneNames = (b: number[]) => b.map(i => body.skeleton.bones[i]!.name)

describe('a ray through a body', () => {
  it('makes one channel for each part it passes, with the bones at both ends', () => {
    const across = holes(new Vector3(2, 1.25, 0), new Vector3(-1, 0, 0))
    expect(across.map(h => boneNames([h.b1, h.b2]))).toEqual([
      ['upperarm.L', 'upperarm.L'],
      ['spine', 'spine'],
      ['upperarm.R', 'upperarm.R'],
    ])
    // The ray runs towards negative x, so a way in has the greater x; this would fail if the ends
    // were swapped.
    for (const h of across) expect(h.A.x).toBeGreaterThan(h.B.x)
    expect([across[0]!.r, across[0]!.rOut]).toEqual([CHANNEL_RADIUS, CHANNEL_RADIUS * 1.25])
  })

  it('goes through hat and head as one channel', () => {
    const [h, ...others] = holes(new Vector3(0.02, 1.74, 2), new Vector3(0, 0, -1), 2)
    expect(others).toEqual([])
    // A channel that ended at the hat's near side would be far shorter than this.
    expect(h!.A.distanceTo(h!.B)).toBeGreaterThan(0.15)
  })

  it('stays in the body as a blind channel 0.12 m deep when it never comes out', () => {
    readyForRays(body)
    const dir = new Vector3(0, 0, -1)
    // Only the first crossing is kept, so the channel has no way out and holeOf sets B at a fixed
    // depth along the ray. `dir` serves as world and mesh direction alike, which holds only while
    // the mesh isn't turned.
    const hits = castAtBody(new Raycaster(new Vector3(0.03, 1.3, 2), dir), body).slice(0, 1)
    const [channel] = channelsAlong(hits, dir)
    const hole = holeOf(body, channel!, dir, 1)
    expect(hole.blind).toBe(true)
    expect(hole.A.distanceTo(hole.B)).toBeCloseTo(0.12)
    expect(hole.rOut).toBe(hole.r)
  })

  it('opens where the ray met the skin, also where two bones share it', () => {
    body.bones.spine!.rotation.set(0.5, 0.7, 0)
    readyForRays(body)
    const dir = new Vector3(0, 0, -1)
    const ray = new Raycaster(body.bones.spine!.getWorldPosition(new Vector3()).setZ(2), dir)
    const [channel] = channelsAlong(castAtBody(ray, body, skinnedRayProxy(body.mesh)), dir)
    // The hole is narrowed to 4 mm, so a small error in its bind-space ends would leave skin in
    // the ray's path. The first cast went at a posed copy; the next goes at the body's own mesh,
    // and must meet nothing.
    new HoleDamage(body, new Group()).add({ ...holeOf(body, channel!, dir, 1), r: 0.004, rOut: 0.004 })
    expect(castAtBody(ray, body).map(({ distance }) => distance)).toEqual([])
  })

  it('is kept in bind space, whatever the pose and place of the body', () => {
    const from = new Vector3(0.3, 1.1, 1)
    const dir = new Vector3(0, 0, -1)
    const [rest] = holes(from, dir)
    expect(boneNames([rest!.b1])).toEqual(['forearm.L'])
    // The same ray, carried along with the forearm.
    body.bones['upperarm.L']!.rotation.set(-1, 0.2, 0.5)
    body.bones['forearm.L']!.rotation.x = -0.8
    body.root.position.set(3, 0, -2)
    body.root.rotation.y = 2
    body.root.updateMatrixWorld(true)
    // Takes bind space through the forearm's skinning into the mesh's frame and on into the world.
    // The root's matrices are renewed just before, as this reads the mesh's place directly.
    const carry = new Matrix4().multiplyMatrices(body.mesh.matrixWorld, boneSkinMatrix(body, rest!.b1))
    const [posed] = holes(from.clone().applyMatrix4(carry), dir.clone().transformDirection(carry))
    expect(posed!.A.distanceTo(rest!.A)).toBeLessThan(0.004)
    expect(posed!.B.distanceTo(rest!.B)).toBeLessThan(0.004)
  })
})

/** What a ray crosses, as "<head 2.89" for a way in and ">head 3.08" for a way out; "*" marks what is worn. */
function crossings(text: string): SkinCrossing[] {
  return text.split(', ').map(word => {
    // "<hips 2.7 *" gives the bone hips, the distance 2.7 and a third word; without the star
    // `worn` is undefined.
    const [bone, distance, worn] = word.slice(1).split(' ')
    const set = (values: readonly number[]) => new BufferAttribute(Float32Array.from(values), values.length)
    // One vertex with its full weight on one bone is enough: all three corners of the face point
    // to it, so the bone of the hit is certain.
    const geometry = new BufferGeometry()
      .setAttribute('skinIndex', set([BONE_INDEX[bone!]!, 0, 0, 0]))
      .setAttribute('skinWeight', set([1, 0, 0, 0]))
      .setAttribute('color', set(PART_COLORS[worn ? 'extra' : 'torso']))
    // The rays run along negative z, so a normal of +1 faces them and counts as a way in, by the
    // sign that isWayIn tests.
    const face = { a: 0, b: 0, c: 0, normal: new Vector3(0, 0, word[0] === '<' ? 1 : -1), materialIndex: 0 }
    return {
      distance: Number(distance),
      point: new Vector3(),
      rest: new Vector3(),
      face,
      object: new Mesh(geometry),
    }
  })
}

// Each row holds a name, the crossings by distance, and the channels expected as "in-out"; nothing
// after the dash means no way out. Hair 3 mm behind the head joins its channel, while a bent arm
// with 20 mm between its parts gives two. A graze of 3 mm keeps its way in but loses its way out.
it.each([
  ['a brow set into the face', '<head 2.89, <head 2.895, >head 2.896, >head 3.08', '2.89-3.08'],
  ['hair behind the head', '<head 2.89, >head 3.099, <head 3.102 *, >head 3.103 *', '2.89-3.103'],
  ['a hat whose brim has no inside', '<head 2.88 *, <head 2.9, >head 3.1', '2.88-3.1'],
  [
    'arms that press into the chest',
    '<upperarm.L 2.74, <spine 2.78, >upperarm.L 2.85, <upperarm.R 3.15, >spine 3.22, >upperarm.R 3.26',
    '2.74-2.85 2.78-3.22 3.15-3.26',
  ],
  ['in by the shoulder, out by the chest', '<upperarm.L 2.8, >spine 3', '2.8-3'],
  [
    'two legs in one coat',
    '<hips 2.7 *, <thigh.L 2.72, >thigh.L 2.88, <thigh.R 2.95, >thigh.R 3.1, >hips 3.12 *',
    '2.7-2.88 2.95-3.12',
  ],
  ['a neck that is open inside the chest', '<spine 2.88, <head 2.97, >spine 3.16', '2.88-3.16'],
  [
    'a belly set into the pelvis',
    '<spine 2.83, <hips 2.87, >spine 3.03, >hips 3.15, >hips 3.18 *',
    '2.83-3.18',
  ],
  ['a thigh set into the pelvis', '<thigh.L 2.9, <hips 3, >thigh.L 3.11, >hips 3.12', '2.9-3.12'],
  [
    'a shoulder with a corner of the chest in it',
    '<upperarm.L 2.9, <spine 2.91, >spine 2.93, >upperarm.L 3.04',
    '2.9-3.04',
  ],
  [
    'a bent arm, twice',
    '<forearm.L 2.8, >forearm.L 2.87, <upperarm.L 2.89, >upperarm.L 2.98',
    '2.8-2.87 2.89-2.98',
  ],
  ['a hat and no head', '<head 2.9 *, >head 3.05 *', '2.9-3.05'],
  ['a graze', '<shin.L 2.985, >shin.L 2.988', '2.985-'],
  ['hair before a way out that is gone', '<head 2.87 *, >head 2.88 *, <head 2.89', '2.87-'],
  ['a way out that an older hole took', '<head 2.89', '2.89-'],
])('finds the channels through %s', (_, text, expected) => {
  const channels = channelsAlong(crossings(text), new Vector3(0, 0, -1))
  expect(channels.map(({ in: a, out }) => `${a.distance}-${out?.distance ?? ''}`).join(' ')).toBe(expected)
})

// Each row is a vector, an axis of any length and the expected unit vector. In the first, (0, 0,
// 1) less its part along (0, 0.6, 0.8) leaves (0, -0.48, 0.36), which has length 0.6 and becomes
// (0, -0.8, 0.6). In the other two the vector lies along the axis and leaves nothing, so another
// direction across it has to come back.
it.each([
  [
    [0, 0, 1],
    [0, 3, 4],
    [0, -0.8, 0.6],
  ],
  [
    [0, 2, 0],
    [0, -1, 0],
    [1, 0, 0],
  ],
  [
    [1, 0, 0],
    [2, 0, 0],
    [0, 1, 0],
  ],
])('perpendicularUnit of %j against %j', (v, axis, expected) => {
  const u = perpendicularUnit(new Vector3(...v), new Vector3(...axis))
  expect(u.distanceTo(new Vector3(...expected))).toBeLessThan(1e-9)
})
