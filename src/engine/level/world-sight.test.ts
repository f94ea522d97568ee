import { BoxGeometry, Mesh, MeshBasicMaterial, Ray, Vector3 } from 'three'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { MANOR_PASSES } from '../../props/manoir'
import { buildInterior } from '../../world/interior'
import { newItem, newMap } from '../../world/map-model'
import { setRenderMode } from '../../world/models/catalog'
import { registerHooks } from '../../world/registre'
import { WorldGround } from './world-ground'
import { WorldSight } from './world-sight'

beforeAll(() => {
  registerHooks(MANOR_PASSES)
  setRenderMode('final')
})
afterAll(() => void setRenderMode('esquisse'))

it("bullets and looks meet a house's stairs and railings, the camera passes between the balusters", () => {
  const W = buildInterior({
    ...newMap('interieur', { size: [10, 10] }),
    floors: [
      { id: 'bas', name: '', elevation: 0, height: 2.6 },
      { id: 'haut', name: '', elevation: 2.8, height: 2.6 },
    ],
    items: [
      // climbs from z = 7 to z = 3
      newItem('stairs', { x: 5, y: 5, w: 2, d: 4, rot: 0, floor: 'bas', toFloor: 'haut' }),
      newItem('wall', {
        kind: 'grillage',
        floor: 'bas',
        pts: [
          [1, 9],
          [9, 9],
        ],
      }),
    ],
  })
  W.group.updateMatrixWorld(true)
  const sight = new WorldSight(W, new WorldGround(W, 'bas'))
  const shot = (x: number, y: number, z: number, way: Vector3) =>
    sight.cast(new Ray(new Vector3(x, y, z), way))
  const east = new Vector3(1, 0, 0)
  // from beside it, where the steps are 2.1 m high
  expect(shot(1, 0.6, 4, east)).toMatchObject({ distance: expect.closeTo(3, 1), surface: 'bois' })
  expect(sight.vue(new Vector3(1, 1.5, 4), new Vector3(9, 1.5, 4))).toBe(false)
  expect(sight.vue(new Vector3(1, 1.5, 8), new Vector3(9, 1.5, 8))).toBe(true)

  const south = new Vector3(0, 0, 1)
  expect(shot(5, 1, 8, south)?.distance).toBeCloseTo(0.92, 1)
  expect(sight.blockCamera(new Vector3(5, 1, 8), new Vector3(5, 1, 9.8))).toBeNull()
})

it('an open door stops looks and bullets, and not the camera', () => {
  const W = buildInterior({
    ...newMap('interieur', { size: [10, 10] }),
    floors: [{ id: 'bas', name: '', elevation: 0, height: 2.6 }],
    items: [
      newItem('wall', {
        floor: 'bas',
        pts: [
          [1, 5],
          [9, 5],
        ],
      }),
      newItem('door', { floor: 'bas', x: 5, y: 5, width: 1.2 }),
    ],
  })
  W.group.updateMatrixWorld(true)
  const sight = new WorldSight(W, new WorldGround(W, 'bas'))
  const { pivot, th0, sd } = W.battants![0].leaves[0]
  const blocked = (from: Vector3, to: Vector3) => [
    sight.blockCamera(from, to) !== null,
    !sight.voit(from, to),
    !!sight.cast(new Ray(from, to.clone().sub(from).normalize()), 2),
  ]
  expect(blocked(new Vector3(5, 1, 4), new Vector3(5, 1, 6))).toEqual([true, true, true])
  pivot.rotation.y = th0 - (sd * Math.PI) / 2
  pivot.updateMatrixWorld(true)
  const z = 5 + 0.6 * Math.sign(new Vector3(1, 0, 0).transformDirection(pivot.matrixWorld).z)
  const { x } = pivot.position
  const [before, behind] = [new Vector3(x - 0.5, 1, z), new Vector3(x + 0.5, 1, z)]
  expect(blocked(before, behind)).toEqual([false, true, true])

  // A way to nowhere meets nothing. It must not look on behind the leaf for ever either.
  let rays = 0
  pivot.traverse(mesh => {
    mesh.raycast = (...ray) => {
      if (++rays > 100) throw new Error('a ray without an end')
      Mesh.prototype.raycast.apply(mesh as Mesh, ray)
    }
  })
  const nowhere = new Vector3(NaN, NaN, NaN)
  expect(blocked(before, nowhere)).toEqual([false, false, false])
  expect(sight.cast(new Ray(before, nowhere), 2, true)).toBeNull()
})

it('what is never drawn stops the camera alone', () => {
  const W = buildInterior(newMap('interieur', { size: [10, 10] }))
  const curtain = new Mesh(
    new BoxGeometry(4, 2, 0.04),
    new MeshBasicMaterial({ visible: false, transparent: true }),
  )
  curtain.position.set(5, 1, 5)
  curtain.updateMatrixWorld()
  W.pick.push(curtain)
  const sight = new WorldSight(W, new WorldGround(W, null))
  const [from, to] = [new Vector3(5, 1, 4), new Vector3(5, 1, 6)]
  expect(sight.blockCamera(from, to)).toBeCloseTo(0.98)
  expect(sight.cast(new Ray(from, new Vector3(0, 0, 1)), 2)).toBeNull()
  expect([sight.vue(from, to), sight.voit(from, to)]).toEqual([true, true])
})
