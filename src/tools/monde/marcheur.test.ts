/*
 * Checks how the walker moves over small made-up maps, with no character loaded and no page.
 * `terrain` makes a map out of a height function, and `promener` sets a walker at its middle and
 * feeds him one steady input in fixed steps, so that a test reads where he ends and how fast he
 * goes. The last test leaves `update` out and moves the root by hand.
 */
import { describe, expect, test } from 'vitest'
import { CollisionGrid } from '../../world/scene/collision'
import type { MapWorld } from '../../world/types'
import { Walker, type WalkInput } from './marcheur'

const PAS = 1 / 30
const AVANT = { f: 1, l: 0, run: false }
const EN_BIAIS = { f: 1, l: 1, run: false }

/**
 * There is no `walkAt`, so outdoors the walker falls back on `heightAt`.
 */
function terrain(heightAt: (x: number, z: number) => number = () => 0, kind = 'exterieur'): MapWorld {
  const world = { kind, size: [40, 40], waterLevel: 0, obstacles: new CollisionGrid(), heightAt }
  return { ...world, ground: heightAt } as unknown as MapWorld
}

/** From the middle of the map; with a camera yaw of 0, forward is north (−z) and left is west. */
function promener(world: MapWorld, input: WalkInput, secondes: number, cameraYaw = 0): Walker {
  const walker = new Walker()
  walker.place(20, 0, 20, 0)
  for (let t = 0; t < secondes; t += PAS) walker.update(PAS, input, cameraYaw, world)
  return walker
}

// On the diagonal each axis gets 1.5 / √2 = 1.06, so he is no faster that way. Run without a
// direction leaves him idle.
test.each([
  [AVANT, 0, [0, -1.5], 'walk'],
  [{ f: 1, l: 0, run: true }, Math.PI / 2, [-3.4, 0], 'run'],
  [{ f: 0, l: -1, run: false }, 0, [1.5, 0], 'walk'],
  [EN_BIAIS, 0, [-1.06, -1.06], 'walk'],
  [{ f: 0, l: 0, run: true }, 0, [0, 0], 'idle'],
])('%o under a camera at %d goes at %o, facing that way', (input, cameraYaw, [vx, vz], gait) => {
  const walker = promener(terrain(), input, 2, cameraYaw)
  expect(walker.vel.x).toBeCloseTo(vx)
  expect(walker.vel.z).toBeCloseTo(vz)
  expect(walker.gait).toBe(gait)
  // The cosine accepts a heading that is off by whole turns.
  expect(Math.cos(walker.yaw - Math.atan2(vx, vz))).toBeCloseTo(1)
})

describe('what stops him', () => {
  test('he slides along a wall', () => {
    const world = terrain()
    world.obstacles.seg(0, 18, 40, 18, 0.1)
    const { x, z } = promener(world, EN_BIAIS, 6).root.position
    // 18 for the wall, 0.1 for its thickness and 0.28 for his radius.
    expect(z).toBeCloseTo(18.38)
    expect(x).toBeLessThan(14)
  })

  test('he wades, but follows the shore of deep water', () => {
    const { x, z } = promener(
      terrain((_x, z) => (z - 20) / 2),
      EN_BIAIS,
      6,
    ).root.position
    // The slope is 1.1 m under water at z = 17.8, as deep as he goes.
    expect(z).toBeGreaterThanOrEqual(17.8)
    expect(z).toBeLessThan(17.9)
    expect(x).toBeLessThan(14)
  })

  test.each([
    ['exterieur', 0.5],
    ['interieur', -1],
  ])('the edge of an %s is at %d m', (kind, bord) => {
    expect(promener(terrain(undefined, kind), AVANT, 20).root.position.z).toBe(bord)
  })
})

// Below 1.5 m a rise is eased: 18 / 30 = 0.6 of it in one frame. Above, he is there at once.
test.each([
  [1, 0.6],
  [2, 2],
])('ground %d m higher lifts him %d m in one frame', (sol, attendu) => {
  const world = terrain(() => sol)
  expect(promener(world, AVANT, PAS).root.position.y).toBeCloseTo(attendu)
})

test('he pushes cloth at his speed, but not with a leap across the map', () => {
  const walker = new Walker()
  walker.poussee(1)
  walker.root.position.x = 0.15
  expect(walker.poussee(1.1).vx).toBeCloseTo(1.5)
  expect(walker.poussee(1.1).vx).toBeCloseTo(1.5)
  walker.root.position.x = 30
  // 0.9 s have gone by since the last call, more than the 0.2 s after which his old place is
  // forgotten.
  expect(walker.poussee(2).vx).toBe(0)
})
