import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { buildInterior } from '../../world/interior'
import { newItem, newMap } from '../../world/map-model'
import { WorldGround } from './world-ground'

test('nothing pushes Dada through a wall, but he can be put on its other side', () => {
  const wall = newItem('wall', {
    pts: [
      [5, 0],
      [5, 10],
    ],
  })
  const world = buildInterior({ ...newMap('interieur', { id: 'mur', size: [10, 10] }), items: [wall] })
  const ground = new WorldGround(world, null)
  const dada = new Vector3(4.5, 0, 5)
  ground.followed = () => dada
  ground.collide(dada)
  // Past the wall's axis, from where the wall itself would put him out on the far side.
  expect(ground.collide(dada.setX(5.05)).x).toBe(4.5)
  expect(ground.collide(dada.setX(8)).x).toBe(8)
})
