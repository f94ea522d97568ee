import { Group, Mesh, MeshBasicMaterial, PerspectiveCamera } from 'three'
import { expect, it } from 'vitest'
import type { Engine } from '../types'
import { Bystanders } from './bystanders'
import { occlusionUniforms } from './see-through'

/** The camera hangs 3 m behind Dada, who stands at the origin and looks along +z. */
function scene(
  place: [number, number, number],
  more: { behavior?: string; talks?: boolean; fpK?: number; lies?: boolean } = {},
) {
  const [hips, head] = [new Group(), new Group()]
  head.position.y = more.lies ? 0.2 : 1.6
  const root = new Group().add(new Mesh(undefined, new MeshBasicMaterial()), hips, head)
  root.position.set(...place)
  root.updateMatrixWorld()
  const c = { root, bones: { hips, head } }
  const camera = new PerspectiveCamera()
  camera.position.set(-0.42, 2.1, -3)
  const state = {
    dada: { root: new Group() },
    fpK: more.fpK ?? 0,
    talk: more.talks ? c : null,
    people: { list: [{ c, o: { behavior: more.behavior } }] },
  }
  const bystanders = new Bystanders({ state, vp: { camera } } as unknown as Engine, occlusionUniforms())
  const hidden = (seconds: number) => {
    for (let t = 0; t < seconds; t += 0.05) bystanders.update(0.05)
    return bystanders.hides(c as never)
  }
  return { root, hidden }
}

it.each<[string, boolean, Parameters<typeof scene>]>([
  ['between the two', true, [[-0.2, 0, -1.4]]],
  ['at the lens, beside the way', true, [[0.1, 0, -2.8]]],
  ['beside Dada', false, [[0.8, 0, -0.2]]],
  ['beside the way', false, [[0.8, 0, -1.4]]],
  ['behind the camera', false, [[-0.5, 0, -3.6]]],
  ['before Dada', false, [[0, 0, 1.5]]],
  ['on the next floor', false, [[-0.2, 3, -1.4]]],
  ['and talks with him', false, [[-0.2, 0, -1.4], { talks: true }]],
  ['and is no friend', false, [[-0.2, 0, -1.4], { behavior: 'hostile' }]],
  ['where a dead man lies', false, [[-0.2, 0, -1.4], { lies: true }]],
  ['while the camera is in his eyes', false, [[-0.2, 0, -1.4], { fpK: 1 }]],
])('who stands %s leaves the picture: %s', (_where, leaves, [place, more]) => {
  const { root, hidden } = scene(place, more)
  expect(hidden(0.5)).toBe(leaves)
  // He walks off.
  root.position.setX(2)
  root.updateMatrixWorld()
  expect(hidden(0.5)).toBe(false)
})
