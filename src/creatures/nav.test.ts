/*
 * Checks the walking grid on small test worlds whose obstacles are known, so that stops, route
 * lengths and search counts can be worked out by hand. The grid reads the time from
 * `performance.now` for its door refresh, the spacing of searches and the wedged check, so a fake
 * clock stands in for it. Time passes only where a test adds milliseconds to `now`. What a walker
 * remembers between calls sits in its `NavAgent`, which starts as an empty object.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { essaiMonde } from './dev/essai-gens'
import { navGridOf } from './nav'
import type { NavAgent, PositionXZ } from './types'

let now = 0
beforeEach(() => {
  now = 1000
  vi.spyOn(performance, 'now').mockImplementation(() => now)
})
afterEach(() => void vi.restoreAllMocks())

/** A wall across the whole map at z = 25, with a shut door from x = 40 to 42. */
function walled() {
  // The wall runs a metre past both map edges, so the doorway is the only way across.
  const world = essaiMonde([], [50, 50])
  world.obstacles.seg(-1, 25, 40, 25)
  world.obstacles.seg(42, 25, 51, 25)
  const door = world.obstacles.seg(40, 25, 42, 25)
  return { world, door, nav: navGridOf(world) }
}
const START = { x: 30, z: 20 }
const GOAL = { x: 30, z: 30 }

// 50 m: sqrt(2500 / 250000) = 0.1, raised to the smallest cell of 0.2, hence 251 points. 200 m:
// sqrt(0.16) = 0.4, hence 501.
test.each([
  [50, 0.2, 251],
  [200, 0.4, 501],
])('a map of %d m has cells of %d m', (size, c, n) => {
  const world = essaiMonde([], [size, size])
  expect(navGridOf(world)).toMatchObject({ c, nx: n, nz: n })
  expect(navGridOf(world)).toBe(navGridOf(world))
})

test('a goal in sight is walked to without a search', () => {
  const { nav } = walled()
  const goal = { x: 5, z: 5 }
  expect(nav.vers({}, START, goal)).toBe(goal)
  expect(nav.stats.recherches).toBe(0)
})

test('a shut door ends the route at the wall; opened, the walker gets through without touching anything', () => {
  const { world, door, nav } = walled()
  const agent: NavAgent = {}
  const stop = nav.vers(agent, START, GOAL)
  expect(agent.partiel).toBe(true)
  expect(stop.x).toBeCloseTo(30)
  // Rows lie 0.2 m apart: 24.8 is within the 0.27 m clearance of the wall, so 24.6 is the last
  // free one.
  expect(stop.z).toBeCloseTo(24.6)
  expect(nav.vers(agent, stop, GOAL)).toBe(stop)

  door.off = true
  // A switched door leaves the collider count alone, so it shows only after the 500 ms refresh;
  // the partial route itself is kept for 2.5 s.
  now += 2600
  const at: PositionXZ = { ...START }
  let walked = 0
  for (; Math.hypot(at.x - GOAL.x, at.z - GOAL.z) > 0.1 && walked < 60; walked += 0.05) {
    const to = nav.vers(agent, at, GOAL)
    const share = 0.05 / Math.hypot(to.x - at.x, to.z - at.z)
    at.x += (to.x - at.x) * share
    at.z += (to.z - at.z) * share
    // Resolving a copy must change nothing, or the route has brushed an obstacle.
    expect(world.obstacles.resolve({ ...at }, 0.05)).toEqual(at)
    now += 40
  }
  // By the door post at x = 40 the shortest way is 2 × hypot(10, 5), about 22.4 m.
  expect(walked).toBeGreaterThan(22)
  expect(walked).toBeLessThan(26)
})

test('searches are spaced, and a route lasts until its goal has moved', () => {
  const { door, nav } = walled()
  door.off = true
  const [first, second]: NavAgent[] = [{}, {}]
  nav.vers(first, START, GOAL)
  expect(first.pts!.length).toBeLessThan(6)
  // In the same millisecond the second walker gets no search, and having no older route it heads
  // straight for the goal.
  expect(nav.vers(second, START, GOAL)).toBe(GOAL)
  now += 6
  expect(nav.vers(second, START, GOAL)).not.toBe(GOAL)
  now += 6
  // A move of 1 m is within the allowed 1.2 m; the 1.3 m below, still measured from the searched
  // goal, is not.
  nav.vers(first, START, { x: 31, z: 30 })
  expect(nav.stats.recherches).toBe(2)
  nav.vers(first, START, { x: 31.3, z: 30 })
  expect(nav.stats.recherches).toBe(3)
})

test('a search that runs out of points gives the way so far', () => {
  const world = essaiMonde()
  world.obstacles.seg(3, 50, 101, 50)
  const nav = navGridOf(world)
  // The gap at x < 3 keeps both ends in one region, so `partiel` comes from the path stopping
  // early.
  expect(nav.route(nav.grille(), 90, 40, 90, 60)).toMatchObject({ partiel: true })
  expect(nav.stats.cases).toBe(12001)
})

test('no step leads between two points that are blocked across a corner', () => {
  const nav = navGridOf(essaiMonde([], [4, 4]))
  const grid = nav.grille()
  // Blocks a diagonal up to index 17. Start and goal lie on either side of it, and a slanting step
  // between two blocked points would join them at once; the proper way goes round the far end.
  for (let i = 0; i < 18; i++) grid.occ[i * nav.nx + i] = 1
  const { pts, partiel } = nav.route(grid, 0.4, 0, 0, 0.4)!
  expect(partiel).toBe(false)
  expect(nav.stats.cases).toBeGreaterThan(30)
  expect(pts.at(-1)).toEqual({ x: 0, z: 0.4 })
})

test('each floor has its own obstacles, and takes in new ones at once', () => {
  const world = essaiMonde([], [20, 20])
  const nav = navGridOf(world)
  const free = (floor: string) => nav.libreEntre({ x: 5, z: 10 }, { x: 15, z: 10 }, floor)
  expect(free('f1')).toBe(true)
  // The new collider changes the count, which forces a sync without any time passing.
  world.obstacles.circle(10, 10, 0.5, 'f1')
  expect(['f0', 'f1', '*'].map(free)).toEqual([true, false, false])
})

test('who is wedged in an obstacle for 2 s is put beside it; who merely stands is left', () => {
  const { nav } = walled()
  const [wedged, standing]: NavAgent[] = [{}, {}]
  const ask = () => [nav.coince(wedged, { x: 10, z: 25.1 }), nav.coince(standing, START)]
  expect(ask()).toEqual([null, null])
  now += 1900
  expect(ask()).toEqual([null, null])
  now += 200
  const [freed, left] = ask()
  // z = 25.1 rounds to the blocked row at 25.2, whose nearest free neighbour is 25.4.
  expect(freed!.z).toBeCloseTo(25.4)
  expect(left).toBeNull()
})

test('the inside of a thing is no free ground', () => {
  const world = essaiMonde([], [50, 50])
  world.obstacles.outline(
    [
      [20, 20],
      [24, 20],
      [24, 24],
      [20, 24],
    ],
    0.02,
  )
  const nav = navGridOf(world)
  // `libre` takes grid indices, not metres. The centre is 2 m from each side, far beyond the
  // clearance.
  expect(nav.libre(nav.grille(), 22 / nav.c, 22 / nav.c)).toBe(false)
  expect(nav.degager({ x: 20.4, z: 22 })!.x).toBeLessThan(19.8)
})
