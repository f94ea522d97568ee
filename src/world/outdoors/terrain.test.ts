import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { newMap } from '../map-model'
import { MapWorld } from '../scene/world'
import type { MapWorld as BuiltWorld } from '../types'
import { buildSea, buildTerrainMesh, groundRibbon, installGround } from './terrain'

/** 8 × 8 m, 2 m cells; heights by vertex. */
function ground(heightOf: (c: number, r: number) => number, waterLevel = 0): BuiltWorld {
  const height = Array.from({ length: 25 }, (_, i) => heightOf(i % 5, Math.floor(i / 5)))
  const terrain = { step: 2, cols: 5, rows: 5, height, ground: [] }
  const world: BuiltWorld = new MapWorld({ ...newMap(), items: [], size: [8, 8], terrain })
  world.size = [8, 8]
  world.waterLevel = waterLevel
  installGround(world)
  buildTerrainMesh(world)
  buildSea(world)
  return world
}

test('heights lie on the very triangles of the mesh, and go on past the edge', () => {
  const world = ground((c, r) => (c === 1 && r === 1 ? 4 : 0) + (c === 4 ? 1 : 0))
  const { position } = world.terrain.geometry.attributes
  for (let i = 0; i < position.count; i += 3) {
    const [x, y, z] = [0, 1, 2].map(
      k =>
        (position.getComponent(i, k) + position.getComponent(i + 1, k) + position.getComponent(i + 2, k)) / 3,
    )
    expect(world.heightAt(x, z)).toBeCloseTo(y, 5)
  }
  expect(world.heightAt(1, 1)).toBe(0) // on the diagonal, which runs beside the peak
  expect(world.heightAt(8, 3)).toBeCloseTo(1, 3)
  expect(world.heightAt(50, 3)).toBe(world.heightAt(8, 3))
  expect(world.normalAt(3, 2).x).toBeGreaterThan(0.5)
})

test('the sea is there when the ground dips below it, but not for the last row alone', () => {
  const hasSea = (world: BuiltWorld) => world.pick.some(({ name }) => name === 'eau')
  expect(hasSea(ground(() => 0))).toBe(false)
  expect(hasSea(ground(() => 0, 0.1))).toBe(true)
  expect(hasSea(ground((_, r) => (r === 4 ? -1 : 0)))).toBe(false)
})

test.each([
  ['straight down', [3, 10, 3], [0, -1, 0], [3, 1, 3]],
  ['far and flat', [-30, 4, 4], [10, -1, 0], [0, 1, 4]],
  ['from under the ground', [3, 0, 3], [0, 1, 0], null],
  ['up and away', [3, 5, 3], [1, 0.1, 0], null],
  ['onto the ground beside the map', [-5, 5, 3], [0, -1, 0], null],
])('a ray to the ground: %s', (_name, from, to, hit) => {
  const world = ground(() => 1)
  const found = world.rayGround(new Vector3(...from), new Vector3(...to).normalize())
  if (!hit) return expect(found).toBeNull()
  expect(found!.point.distanceTo(new Vector3(...hit))).toBeLessThan(0.01)
  expect(found).toMatchObject({ terrain: true, id: null, object: world.terrain })
})

test('an unlimited ray that never comes down ends all the same', () => {
  const world = ground(() => 1)
  const look = (x: number, y: number) => world.rayGround(new Vector3(3, 5, 3), new Vector3(x, y, 0), Infinity)
  expect([look(1, -1e-17), look(0, 1)]).toEqual([null, null])
})

test('a ribbon lies face up on the ground, as wide as asked', () => {
  const world = ground(c => c)
  const { geometry, samples } = groundRibbon(
    world,
    [
      [1, 4],
      [4, 4],
      [7, 6],
    ],
    1,
    0.1,
    3,
  )
  const { position, normal } = geometry.attributes
  for (let i = 0; i < position.count; i++) {
    expect(position.getY(i)).toBeCloseTo(world.heightAt(position.getX(i), position.getZ(i)) + 0.1, 5)
    expect(normal.getY(i)).toBeGreaterThan(0)
  }
  const across = new Vector3().fromBufferAttribute(position, 0)
  expect(Math.abs(across.z - position.getZ(4))).toBeCloseTo(1, 1)
  expect(samples.at(-1)!.distanceTo(new Vector3(7, 0, 6))).toBeLessThan(0.001)
})
