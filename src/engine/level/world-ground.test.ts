/*
 * Moves Dada in small steps against walls and fences and checks where `collide` leaves him.
 * `followed` must return the very vector that is passed to `collide`, since `keepPlace` runs only
 * for that object. The first call records a place, and later ones compare with it.
 */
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
  // From 4.5 to 8 is more than `LONGEST_PUSH` (2), so he counts as put there and the wall isn't
  // checked.
  expect(ground.collide(dada.setX(8)).x).toBe(8)
})

test('what is too narrow for Dada holds him nowhere: he stays before it, and goes back as he came', () => {
  const world = buildInterior({ ...newMap('interieur', { id: 'coin', size: [10, 10] }), items: [] })
  // a wedge that ends at x = 8
  world.obstacles.seg(4, 3.5, 8, 5, 0.02)
  world.obstacles.seg(4, 6.5, 8, 5, 0.02)
  const ground = new WorldGround(world, null)
  const dada = new Vector3(4, 0, 5)
  ground.followed = () => dada
  const run = (way: number) => {
    for (let i = 0; i < 100; i++) ground.collide(dada.setX(dada.x + 0.1 * way))
  }
  run(1)
  expect(dada.x).toBeGreaterThan(6.5)
  expect(world.obstacles.fits(dada.x, dada.z, 0.35)).toBe(true)
  run(-1)
  // The way back is open as far as `EDGE`, half a metre from the map's border.
  expect(dada.x).toBe(0.5)
})

test('between two low fences that stand closer than he is wide nothing carries him off', () => {
  const world = buildInterior({ ...newMap('interieur', { id: 'clos', size: [20, 20] }), items: [] })
  world.obstacles.seg(0, 10, 12, 10, 0.12, '*', 'saut:a')
  world.obstacles.seg(0, 10.5, 12, 10.5, 0.12, '*', 'saut:b')
  const ground = new WorldGround(world, null)
  const dada = new Vector3(10, 0, 9.5)
  ground.followed = () => dada
  ground.collide(dada)
  // `vaulted` is the tag of the fence that he passes through in this step. Being moved a metre or
  // more would mean that he was carried off.
  const walk = (x: number, z: number, vaulted: string | null) => {
    const from = dada.clone()
    ground.collide(dada.set(dada.x + x, 0, dada.z + z), 0.35, vaulted)
    expect(dada.distanceTo(from)).toBeLessThan(1)
  }
  for (let i = 0; i < 7; i++) walk(0, 0.1, 'saut:a')
  // Without the tag the first fence holds him too, so where his last place has no room either,
  // `free` has to find him one.
  for (let i = 0; i < 5; i++) walk(0, 0, null)
  expect(dada.x).toBeCloseTo(10)
  // Along the fences he walks out.
  for (let i = 0; i < 30; i++) walk(0.1, 0, null)
  expect([dada.x > 12, world.obstacles.fits(dada.x, dada.z, 0.35)]).toEqual([true, true])
})
