/*
 * Tries the collision grid with one small layout per test: walls, circles, solid rectangles and
 * outlines. Most tests put a walker somewhere, let the grid push him out and compare where he
 * lands; the last ones ask for free room and for sight. As `resolve` changes the point it is
 * given, a fresh or copied point goes in wherever the old position still matters.
 */
import { expect, test } from 'vitest'
import type { Point2 } from '../types'
import { CollisionGrid } from './collision'

const RADIUS = 0.35

test('a walker is put exactly beside a wall, unless he vaults it or it is open', () => {
  const grid = new CollisionGrid()
  const wall = grid.seg(-2, 0, 2, 0, 0.12, 'f0', 'saut:clo:0')
  const at = (floor = 'f0', tag: string | null = null) =>
    grid.resolve({ x: 0.5, z: 0.2 }, RADIUS, floor, tag).z
  // Radius 0.35 and half thickness 0.12 make 0.47. A walker on '*' meets the walls of every floor,
  // one on 'b1' doesn't meet those of 'f0'.
  expect(at()).toBeCloseTo(0.47)
  expect(at('*')).toBeCloseTo(0.47)
  expect(at('b1')).toBe(0.2)
  expect(at('f0', 'saut:clo:0')).toBe(0.2)
  wall.off = true
  expect(at()).toBe(0.2)
})

// On the axis there is no direction to push in, so the side is fixed: +z for a wall along x,
// otherwise +x. Swapping the ends must not change it.
test.each([
  ['along x', [-2, 0, 2, 0], 0, 0.47],
  ['along −x', [2, 0, -2, 0], 0, 0.47],
  ['along z', [0, -2, 0, 2], 0.47, 0],
  ['without length', [0, 0, 0, 0], 0.47, 0],
  ['aslant', [-1, 1, 1, -1], 0.47 * Math.SQRT1_2, 0.47 * Math.SQRT1_2],
])('who stands on the axis of a wall %s leaves it across', (_, [ax, az, bx, bz], x, z) => {
  const grid = new CollisionGrid()
  grid.seg(ax, az, bx, bz, 0.12)
  const p = grid.resolve({ x: 0, z: 0 }, RADIUS)
  expect(p.x).toBeCloseTo(x)
  expect(p.z).toBeCloseTo(z)
})

test('corners, circles and capped ends hold, across cells and on negative ground', () => {
  const grid = new CollisionGrid()
  grid.seg(-8, -3.95, -4, -3.95, 0.1)
  grid.seg(-3.95, -8, -3.95, -4, 0.1)
  // Getting out of one wall must not leave him in the other, and both lie partly in cells with
  // negative numbers.
  const corner = grid.resolve({ x: -4.2, z: -4.2 }, RADIUS)
  expect(-3.95 - corner.x).toBeGreaterThanOrEqual(0.4499)
  expect(-3.95 - corner.z).toBeGreaterThanOrEqual(0.4499)
  grid.circle(20, 20, 1)
  expect(grid.resolve({ x: 20, z: 20 }, RADIUS).x).toBeCloseTo(21.35)
  expect(grid.resolve({ x: 21.35, z: 20 }, RADIUS)).toEqual({ x: 21.35, z: 20 })
  // Each collider counts once, however many cells it lies in.
  expect(grid.count).toBe(3)
})

test('a solid rectangle throws out who got inside, through its nearest side', () => {
  const grid = new CollisionGrid()
  grid.rect(10, 10, 4, 2, Math.PI / 2, '*', 0.05, false, true)
  const p = grid.resolve({ x: 10.4, z: 10 }, RADIUS)
  // Turned by a quarter, the box ends at x = 11. It throws him out to 11.36, and in the next pass
  // its wall pushes him on to 11.4.
  expect(p.x).toBeCloseTo(11 + RADIUS + 0.05)
  expect(p.z).toBeCloseTo(10)
  expect(grid.count).toBe(5)
})

const box = (x0: number, z0: number, x1: number, z1: number): Point2[] => [
  [x0, z0],
  [x1, z0],
  [x1, z1],
  [x0, z1],
]

test.each<[string, Point2[][], boolean, 'x' | 'z', number, number]>([
  ['the nearest way', [], false, 'x', 9.5, 9.64],
  ['not into another that touches it', [box(8.9, 10, 10, 11.1)], false, 'z', 9.5, 9.64],
  ['not through a wall', [], true, 'x', 10, 12],
  [
    'not into a corner that others close',
    [box(7, 9, 8.2, 12), box(8, 9, 10.2, 9.9), box(8, 11.1, 10.2, 12)],
    false,
    'x',
    10.3,
    11.5,
  ],
])('whose middle is in a thing is put beside it, %s', (_way, others, wall, axis, from, to) => {
  const grid = new CollisionGrid()
  for (const outline of [box(10, 10, 11, 11), ...others]) grid.outline(outline, 0.02)
  if (wall) grid.seg(9.95, 0, 9.95, 30)
  const p = grid.resolve({ x: 10.2, z: 10.5 }, RADIUS)
  // The place found must have room and be at rest: resolving it again moves nothing.
  expect(grid.fits(p.x, p.z, RADIUS)).toBe(true)
  expect(p[axis]).toBeGreaterThan(from)
  expect(p[axis]).toBeLessThan(to)
  expect(grid.resolve({ ...p }, RADIUS)).toEqual(p)
})

test('whom a fence pushes into what stands close to it is not carried round that', () => {
  const grid = new CollisionGrid()
  grid.outline(box(0, 5, 1.1, 15), 0.02)
  grid.seg(1.5, 0, 1.5, 20, 0.12)
  // The thing pushes him to 1.47, past the fence's axis, and the fence back to 1.03, inside the
  // thing. As he didn't start in there, the search for room goes no farther than `ASIDE`.
  const p = grid.resolve({ x: 1.42, z: 10 }, RADIUS)
  expect(Math.hypot(p.x - 1.42, p.z - 10)).toBeLessThan(1)
  expect(p.x).toBeGreaterThan(1.1)
  expect(grid.resolve({ ...p }, RADIUS)).toEqual(p)
})

test('looks for room no farther than it is told', () => {
  const grid = new CollisionGrid()
  for (const z of [10, 10.5]) grid.seg(0, z, 12, z, 0.1)
  const p = { x: 10, z: 10.25 }
  // The gap is 0.3 m wide and he needs 0.7, so room begins only past the ends at x = 12. A search
  // that fails leaves `p` where it was.
  expect([grid.free(p, RADIUS, '*', null, 1), p.x]).toEqual([false, 10])
  expect([grid.free(p, RADIUS), p.x > 12]).toEqual([true, true])
})

test('sight stops at walls that block the camera, not at others nor along them', () => {
  const grid = new CollisionGrid()
  grid.seg(0, 2, 20, 2, 0.1, 'f0', null, true)
  grid.seg(0, 1, 20, 1, 0.1, 'f0')
  // The wall at z = 2 is a quarter of the way to 8; the one at z = 1 doesn't block the camera. A
  // result of 1 means that nothing is in the way.
  expect(grid.cast(10, 0, 10, 8, 'f0')).toBeCloseTo(0.25)
  expect(grid.cast(10, 0, 10, 8, 'f1')).toBe(1)
  expect(grid.cast(2, 2, 18, 2, 'f0')).toBe(1)
  expect(new CollisionGrid().cast(0, 0, 9, 9)).toBe(1)
})
