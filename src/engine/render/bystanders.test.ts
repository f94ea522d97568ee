import { BoxGeometry, Group, Mesh, MeshBasicMaterial, PerspectiveCamera } from 'three'
import { expect, it } from 'vitest'
import type { Engine } from '../types'
import { Bystanders } from './bystanders'
import { occlusionUniforms } from './see-through'

interface More {
  behavior?: string
  /** Dada talks with him, or with another who stands before him. */
  talks?: 'he' | 'another'
  fpK?: number
  /** Metres from the ground to the head. */
  head?: number
  /** A text speaks of what is there. */
  shown?: { x: number; z: number; high?: number }
  /** He has a part in what is shown. */
  plays?: boolean
  /** The camera is in a wall: of what lies farther back than this, nothing is drawn. */
  wall?: number
}

/** The camera hangs 3 m behind Dada, who stands at the origin, and both look along +z. */
function scene(
  [x, y, z]: [number, number, number],
  { behavior, talks, fpK = 0, head = 1.6, shown, plays, wall }: More = {},
) {
  const bones = { hips: new Group(), head: new Group() }
  bones.head.position.y = head
  bones.hips.position.y = head / 2
  const root = new Group().add(new Mesh(new BoxGeometry(), new MeshBasicMaterial()), ...Object.values(bones))
  const c = { root, bones }
  const another = { root: new Group().translateZ(2) }
  const npc = { c, o: { behavior }, x, z }
  const camera = new PerspectiveCamera()
  camera.position.set(-0.42, 2.1, -3)
  camera.rotation.y = Math.PI
  camera.updateMatrixWorld()
  const state = {
    dada: { root: new Group() },
    fpK,
    shown: shown && { ...shown, cast: plays ? [c] : [] },
    talk: talks === 'he' ? c : talks ? another : null,
    people: { list: [npc] },
  }
  const engine = { state, vp: { camera }, ground: () => 0 }
  const uniforms = occlusionUniforms()
  uniforms.uOccB.value.y = 1.25
  if (wall) uniforms.uOccC.value.set(0, 0, 1, wall)
  const bystanders = new Bystanders(engine as unknown as Engine, uniforms)
  /** Whether he is out of the picture after so long in one place. */
  const hidden = (at: number, seconds = 0.5) => {
    npc.x = at
    root.position.set(at, y, z)
    root.updateMatrixWorld()
    for (let t = 0; t < seconds; t += 0.05) bystanders.update(0.05)
    return bystanders.hides(c as never)
  }
  return { x, hidden }
}

const AHEAD = { x: -2, z: 4 }

it.each<[string, boolean, Parameters<typeof scene>]>([
  ['between the two', true, [[-0.2, 0, -1.4]]],
  ['before his legs', true, [[-0.4, 0, -2.1]]],
  ['at the lens, beside the way', true, [[0.1, 0, -2.8]]],
  ['at the lens, and talks with him', true, [[-0.5, 0, -2.8], { talks: 'he' }]],
  ['at the edge of the picture', false, [[0.3, 0, -2.2]]],
  ['at its edge while two talk', true, [[0.3, 0, -2.2], { talks: 'another' }]],
  ['beside Dada', false, [[0.8, 0, -0.2]]],
  ['beside the way', false, [[0.8, 0, -1.4]]],
  ['behind the camera', false, [[-0.5, 0, -3.6]]],
  ['before Dada', false, [[0, 0, 1.5]]],
  ['on the next floor', false, [[-0.2, 3, -1.4]]],
  ['and talks with him', false, [[-0.2, 0, -1.4], { talks: 'he' }]],
  ['and is no friend', false, [[-0.2, 0, -1.4], { behavior: 'hostile' }]],
  ['where a dead man lies', false, [[-0.2, 0, -0.7], { head: 0.2 }]],
  ['while the camera is in his eyes', false, [[-0.2, 0, -1.4], { fpK: 1 }]],
  ['in the wall behind him', true, [[0.9, 0, -1.6], { wall: -1 }]],
  ['where a dead man lies by that wall', false, [[0.9, 0, -1.6], { wall: -1, head: 0.2 }]],
  ['before what a text speaks of', true, [[-1.3, 0, 1], { shown: AHEAD }]],
  ['before it, with a part in it', false, [[-1.3, 0, 1], { shown: AHEAD, plays: true }]],
  ['between the two, with a part in it', true, [[-0.2, 0, -1.4], { shown: AHEAD, plays: true }]],
  ['under what a text speaks of', false, [[-1.3, 0, 1], { shown: { ...AHEAD, high: 3 } }]],
  ['where a text speaks of him', false, [[-0.2, 0, -1.4], { shown: { x: -0.2, z: -1.4 } }]],
])('who stands %s leaves the picture: %s', (_where, leaves, [place, more]) => {
  const { x, hidden } = scene(place, more)
  expect(hidden(x)).toBe(leaves)
  // He walks off.
  expect(hidden(4)).toBe(false)
})

it('who stands at the edge of the way stays as he was', () => {
  const { hidden } = scene([0, 0, -1.4])
  const seen = [0.28, 0, 0.28, 0.4, 0.28].map(x => hidden(x))
  expect(seen).toEqual([false, true, true, false, false])
})
