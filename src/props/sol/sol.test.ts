/*
 * Checks the ground passes on small meadows that `finished` builds in full, reading the results
 * from the world: placed models, obstacles, named meshes and stats. Most groups build one world
 * and share it between their tests, which only read it. Where something must be absent from a
 * strip, a second strip nearby is often checked for the same thing, so that an empty world can't
 * pass.
 */
import type { Mesh } from 'three'
import { describe, expect, it } from 'vitest'
import { finished, meadow, placesOf, type Sketch } from '../dev/essai-dehors'
import { mapExits } from './pourtour'
import { redness } from './rougeur'
import { paintPaths } from './sentiers'
import { cellUnder } from './terrain'

/**
 * It has no scale, so its radius is the plain 2.9 m.
 */
const METEORITE: Sketch = { type: 'prop', kind: 'météorite', x: 20, y: 20 }
const PATH: Sketch = {
  type: 'path',
  kind: 'sentier',
  width: 3,
  pts: [
    [50, 51],
    [100, 51],
  ],
}

// Without a list of grounds all four slots fall back to grass. The map has no trees of its own, so
// the trees placed must equal the count for the belt.
it('runs every pass on an empty map', () => {
  const world = finished(meadow([20, 20], [], { grounds: undefined }))
  for (const anim of world.anims) anim(1, 1 / 60)
  expect(world.terrainSlots).toEqual(['herbe', 'herbe', 'herbe', 'herbe'])
  expect(world.stats).toMatchObject({
    herbe: placesOf(world, 'herbe').length,
    pourtour: placesOf(world, 'arbre').length,
  })
})

describe('a footpath that leaves the map', () => {
  const world = finished(meadow([100, 100], [PATH]))

  it('is worn into a copy of the ground, and blended into the grass', () => {
    // A fresh map, because the shared world's ground has been painted already. Its list holds
    // grass alone, so earth is appended as index 1, which the old array must not contain.
    const map = meadow([100, 100], [PATH], { grounds: ['herbe'] })
    const before = map.terrain!.ground
    paintPaths(map)
    const kindAt = (x: number, z: number) => map.grounds![map.terrain!.ground[cellUnder(map.terrain!, x, z)]]
    expect([kindAt(70, 51), kindAt(70, 56), before.includes(1)]).toEqual(['terre', 'herbe', false])
    expect(world.terrainSlots).toEqual(['herbe', 'terre', 'herbe', 'herbe'])
    // Weights in quarters show that earth fades into grass instead of switching from 0 to 1.
    expect(new Set(world.terrain.geometry.attributes.splat.array)).toEqual(new Set([0, 0.25, 0.5, 0.75, 1]))
  })

  it('makes one exit, with a track and no tree in its corridor', () => {
    // The path's other end, at x = 50, lies far from every edge and makes no exit.
    expect(mapExits(world.map)).toEqual([{ x: 100, z: 51, nrm: [1, 0], half: 1.5 }])
    const outside = placesOf(world, 'arbre').filter(({ x }) => x > 100 && x < 118)
    expect(outside.filter(({ z }) => Math.abs(z - 51) < 1.2)).toEqual([])
    // Ten metres to the side, well out of the corridor, the belt must stand as usual.
    expect(outside.filter(({ z }) => Math.abs(z - 41) < 1.2).length).toBeGreaterThan(3)
    const track = world.group.getObjectByName('sentier (pourtour)') as Mesh
    // The same material object proves that the track took the terrain's earth slot; the upward
    // normal proves the winding of its triangles.
    expect(track.material).toBe(world.terrain.material)
    expect(track.geometry.attributes.normal.getY(0)).toBeCloseTo(1)
  })

  it('is closed all the same', () => {
    // The wall's centre is at 99.6; less its half thickness of 0.4 and the walker's 0.3, that
    // leaves 98.9.
    expect(world.obstacles.resolve({ x: 99.4, z: 51 }, 0.3).x).toBeCloseTo(98.9)
  })
})

describe('a big log', () => {
  const zone: Sketch = {
    id: 'z',
    type: 'zone',
    kind: 'tronc',
    pts: [
      [4, 9.4],
      [16, 9.4],
      [16, 10.6],
      [4, 10.6],
    ],
  }
  const world = finished(meadow([20, 20], [zone]))

  it('can be vaulted, and has six stubs', () => {
    const close = (value: number) => expect.closeTo(value, 5)
    expect(world.jumps).toEqual([
      { ax: 4, az: close(10), bx: 16, bz: close(10), r: close(0.6), top: close(1.056), tag: 'saut:z' },
    ])
    // The log's axis is at z = 10, so a radius of 0.6 and a walker of 0.3 push him out to about
    // 10.9. Passing the jump's tag lifts that one obstacle.
    expect(world.obstacles.resolve({ x: 10, z: 10.2 }, 0.3).z).toBeGreaterThan(10.8)
    expect(world.obstacles.resolve({ x: 10, z: 10.2 }, 0.3, undefined, 'saut:z').z).toBe(10.2)
    // Vertices aren't shared: six for each of 14 by 18 quads on the bole, three for each of 16
    // triangles on a stub.
    const [bole, stub] = [14 * 18 * 6, 16 * 3]
    expect((world.group.getObjectByName('final:bark:chêne') as Mesh).geometry.attributes.position.count).toBe(
      bole + 6 * stub,
    )
  })

  it('has no grass through it', () => {
    const along = placesOf(world, 'herbe').filter(({ x }) => x > 4 && x < 16)
    expect(along.filter(({ z }) => Math.abs(z - 10) < 0.5)).toEqual([])
    expect(along.filter(({ z }) => Math.abs(z - 12) < 0.5).length).toBeGreaterThan(5)
  })
})

describe('round a meteorite', () => {
  const map = meadow([80, 40], [METEORITE])
  // The strip has to run under the rock, since the stain spreads from the cell the meteorite lies
  // in. It is laid before the world is built.
  for (let x = 16; x < 70; x += 2) map.terrain!.ground[cellUnder(map.terrain!, x, 20)] = 2
  const world = finished(map)

  it('the stain follows the mud, not a circle', () => {
    const red = redness(world)
    // At (60, 21), on the mud but nearly 14 radii away, the stain is at its floor: 0.35 × 0.8 =
    // 0.28. The point (60, 30) is over 5 m from the mud, and (8, 21) is over 5 m from any stained
    // earth and beyond 2.4 radii.
    expect([red(20, 20), red(60, 21), red(60, 30), red(8, 21)]).toEqual([1, expect.closeTo(0.28), 0, 0])
  })

  it('one walks over a mound, and nothing grows in the crater', () => {
    const [, , , profile] = world._rims![0]
    expect(world.walkAt(20 + profile![0], 20)).toBeGreaterThan(0.4)
    expect(world.walkAt(30, 20)).toBe(0)
    expect(placesOf(world, 'herbe').filter(({ x, z }) => Math.hypot(x - 20, z - 20) < 2)).toEqual([])
    expect(
      (world.group.getObjectByName('terre retournée') as Mesh).geometry.attributes.normal.getY(30),
    ).toBeCloseTo(1)
  })

  it('tentacles writhe and stay above the ground', () => {
    const { cpu } = world.group.getObjectByName('tentacules')!.userData.essai
    // Both results are copied, so the second call can't overwrite the first.
    const [before, after] = [Float32Array.from(cpu(0)), Float32Array.from(cpu(1))]
    expect(after.filter((value, i) => Math.abs(value - before[i]) > 0.05).length).toBeGreaterThan(
      after.length / 4,
    )
    // Every third value, starting from the second, is a height.
    expect(Math.min(...after.filter((_, i) => i % 3 === 1))).toBeGreaterThan(-0.05)
  })
})
