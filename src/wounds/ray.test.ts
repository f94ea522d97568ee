/*
 * Casts rays through a mannequin and checks which channels they make and how those become holes.
 * The ray tests share one body, built anew before each test because one of them poses and moves
 * it. Most go through a helper that readies the body, casts, pairs the crossings into channels and
 * measures a hole for each. Two tables need no cast: one feeds hand-made crossings to the pairing
 * step, the other checks a vector helper.
 */
import { BufferAttribute, BufferGeometry, Matrix4, Mesh, Raycaster, Vector3 } from 'three'
import { beforeEach, describe, expect, it } from 'vitest'
import { BONES } from '../characters/rig'
import type { Character } from '../characters/types'
import { makeMannequin } from './mannequin'
import { CHANNEL_RADIUS, perpendicularUnit } from './measures'
import { castAtBody, channelsAlong, holeOf, readyForRays, type SkinCrossing, toLocalDirection } from './ray'
import { boneSkinMatrix } from './skin'

let body: Character
beforeEach(() => {
  body = makeMannequin()
})

function holes(origin: Vector3, dir: Vector3, calibre = 1) {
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
    // A is the way in and B the way out: the ray flies towards negative x, so A has the larger x.
    for (const h of across) expect(h.A.x).toBeGreaterThan(h.B.x)
    expect([across[0]!.r, across[0]!.rOut]).toEqual([CHANNEL_RADIUS, CHANNEL_RADIUS * 1.25])
  })

  it('goes through hat and head as one channel', () => {
    const [h, ...others] = holes(new Vector3(0.02, 1.74, 2), new Vector3(0, 0, -1), 2)
    expect(others).toEqual([])
    expect(h!.A.distanceTo(h!.B)).toBeGreaterThan(0.15)
  })

  it('stays in the body as a blind channel 0.12 m deep when it never comes out', () => {
    readyForRays(body)
    const dir = new Vector3(0, 0, -1)
    // Keeping just the first crossing leaves a way in without a way out, which is what makes the
    // channel blind.
    const hits = castAtBody(new Raycaster(new Vector3(0.03, 1.3, 2), dir), body).slice(0, 1)
    const [channel] = channelsAlong(hits, dir)
    const hole = holeOf(body, channel!, dir, 1)
    expect(hole.blind).toBe(true)
    expect(hole.A.distanceTo(hole.B)).toBeCloseTo(0.12)
    expect(hole.rOut).toBe(hole.r)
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
    // The matrices must follow the new pose before `carry` is built from them, or the ray would be
    // carried to the old place.
    body.root.updateMatrixWorld(true)
    // Read from right to left: the forearm's skin matrix takes a bind-space point into the pose,
    // then the mesh's matrix takes it into the world.
    const carry = new Matrix4().multiplyMatrices(body.mesh.matrixWorld, boneSkinMatrix(body, rest!.b1))
    const [posed] = holes(from.clone().applyMatrix4(carry), dir.clone().transformDirection(carry))
    expect(posed!.A.distanceTo(rest!.A)).toBeLessThan(0.004)
    expect(posed!.B.distanceTo(rest!.B)).toBeLessThan(0.004)
  })
})

/** What a ray crosses, as "<head 2.89" for a way in and ">head 3.08" for a way out. */
function crossings(text: string): SkinCrossing[] {
  const { length } = BONES
  const geometry = new BufferGeometry()
  // Vertex i belongs wholly to bone i: vertex 2 gets the bones 2, 0, 0, 0 and the weights 1, 0, 0,
  // 0.
  const bones = Uint16Array.from({ length: 4 * length }, (_, i) => (i % 4 ? 0 : i / 4))
  const weights = Float32Array.from({ length: 4 * length }, (_, i) => (i % 4 ? 0 : 1))
  geometry.setAttribute('skinIndex', new BufferAttribute(bones, 4))
  geometry.setAttribute('skinWeight', new BufferAttribute(weights, 4))
  return text.split(', ').map(word => {
    const [bone, distance] = word.slice(1).split(' ')
    const a = BONES.findIndex(({ name }) => name === bone)
    // The rays of this table fly along negative z, so a normal towards positive z faces them and
    // marks a way in.
    const normal = new Vector3(0, 0, word[0] === '<' ? 1 : -1)
    const face = { a, b: a, c: a, normal, materialIndex: 0 }
    return { distance: Number(distance), point: new Vector3(), face, object: new Mesh(geometry) }
  })
}

// Expected channels read "in-out", with nothing after the dash if there is no way out. In the
// coat, 2.88 to 2.95 is a real gap between the legs and splits the channel, while the 3 mm before
// the hair does not.
it.each([
  ['a brow set into the face', '<head 2.89, <head 2.895, >head 2.896, >head 3.08', '2.89-3.08'],
  ['hair behind the head', '<head 2.89, >head 3.099, <head 3.102, >head 3.103', '2.89-3.103'],
  ['a hat whose brim has no inside', '<head 2.88, <head 2.9, >head 3.1', '2.88-3.1'],
  [
    'arms that press into the chest',
    '<upperarm.L 2.74, <spine 2.78, >upperarm.L 2.85, <upperarm.R 3.15, >spine 3.22, >upperarm.R 3.26',
    '2.74-2.85 2.78-3.22 3.15-3.26',
  ],
  ['in by the shoulder, out by the chest', '<upperarm.L 2.8, >spine 3', '2.8-3'],
  [
    'two legs in one coat',
    '<hips 2.7, <thigh.L 2.72, >thigh.L 2.88, <thigh.R 2.95, >thigh.R 3.1, >hips 3.12',
    '2.7-2.88 2.95-3.12',
  ],
  ['a way out that an older hole took', '<head 2.89', '2.89-'],
])('finds the channels through %s', (_, text, expected) => {
  const channels = channelsAlong(crossings(text), new Vector3(0, 0, -1))
  expect(channels.map(({ in: a, out }) => `${a.distance}-${out?.distance ?? ''}`).join(' ')).toBe(expected)
})

// The part of v along the axis is dropped and the rest scaled to length 1: in the first row (0,
// -0.48, 0.36) remains, which becomes (0, -0.8, 0.6). In the other rows v lies along the axis and
// nothing remains, yet a unit vector across the axis must still come back.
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
