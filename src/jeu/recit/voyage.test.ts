/*
 * Checks where `verifierArrivee` puts a man whose saved position may no longer hold, on a small
 * field made of bare collision segments. Each case builds the field anew, stores an arrival and
 * reads back what has become of it. The second test adds a cage once the navigation grid is
 * prepared, then switches its bars off to ask that grid whether he could have walked to his new
 * place.
 */
import { expect, test } from 'vitest'
import { navGridOf } from '../../creatures/nav'
import { CollisionGrid } from '../../world/scene/collision'
import type { JumpEdge, Point2 } from '../../world/types'
import { newGame } from '../etat/partie'
import type { Jeu } from '../types'
import { inTriggerBox } from './presence'
import { verifierArrivee } from './voyage'

const square = (x: number, z: number, half: number): Point2[] => [
  [x - half, z - half],
  [x + half, z - half],
  [x + half, z + half],
  [x - half, z + half],
]

const BARRIER = { id: 'b', type: 'trigger', kind: 'barrage', x: 27, y: 24, w: 2, d: 8 } as const

/** A field with a jeep, a room whose only door is locked, and a pen with a low fence. */
function field() {
  const obstacles = new CollisionGrid()
  const enclose = (corners: Point2[], tag: string | null = null) =>
    corners.map(([ax, az], k) => {
      const [bx, bz] = corners[(k + 1) % corners.length]
      return obstacles.seg(ax, az, bx, bz, 0.1, '*', tag, true)
    })
  // The jeep. From (10.6, 10) its nearest side is at x 11, and his radius of 0.35 beyond that
  // comes to about the 11.4 that the first test expects.
  obstacles.outline(
    [
      [9, 8],
      [11, 8],
      [11, 12],
      [9, 12],
    ],
    0.02,
  )
  // Side k runs from corner k to the next, so the fourth is the one at x 17. It is switched off
  // because two pieces of wall, with the lock between them from z 9 to 11, take its place.
  const [, , , west] = enclose(square(22, 10, 5))
  west.off = true
  obstacles.seg(17, 5, 17, 9, 0.1)
  obstacles.seg(17, 11, 17, 15, 0.1)
  const lock = obstacles.seg(17, 9, 17, 11, 0.08)
  enclose(square(6, 24, 1.5), 'fence')
  const world = {
    size: [30, 30],
    map: { items: [{ type: 'spawn', x: 3, y: 3 }] },
    obstacles,
    doors: [],
    stairs: [],
    jumps: [{ tag: 'fence' } as JumpEdge],
  }
  // With `floor` null and no `spawn` in the world, the check falls back to '*', the floor on which
  // `enclose` lays its segments.
  const takeUp = (x: number, z: number) => {
    const arrivee = { carte: 'essai', x, z, yaw: 1, floor: null }
    const partie = { ...newGame(), arrivee }
    const jeu = { p: partie, W: world, locked: [{ obs: lock }], triggers: [BARRIER] } as unknown as Jeu
    verifierArrivee(jeu)
    return jeu.p.arrivee
  }
  return { world, lock, enclose, takeUp }
}

test.each([
  ['on free ground', 5, 5, { x: 5, z: 5 }],
  ['beyond the edge', -1, 5, null],
  ['in a jeep that was not solid then', 10.6, 10, { x: expect.closeTo(11.4, 0), z: expect.closeTo(10, 1) }],
  ['behind a locked door', 20, 10, { x: 20, z: 10 }],
  ['behind a fence that he can vault', 6, 24, { x: 6, z: 24 }],
])('a game that was left %s is taken up where one can stand', (_where, x, z, place) => {
  const { world, lock, takeUp } = field()
  const arrivee = takeUp(x, z)
  expect(arrivee).toEqual(place && { carte: 'essai', yaw: 1, floor: null, ...place })
  if (arrivee) expect(world.obstacles.fits(arrivee.x!, arrivee.z!, 0.35)).toBe(true)
  // Taking up a game must not leave the lock open.
  expect(lock.off).toBeFalsy()
})

test.each([
  ['in the open', 14, 24, 0.7],
  ['that is as large as a house', 14, 22, 4],
  ['in the corner of a locked room', 26.1, 14.1, 0.7],
  ['before a barrier', 25, 24, 0.7],
])(
  'where a cage now stands %s, he begins beside it, and on the same side of every lock',
  (_where, x, z, half) => {
    const { world, lock, enclose, takeUp } = field()
    const nav = navGridOf(world as never)
    nav.prepare()
    const cage = enclose(square(x, z, half))
    // He leans against its east side, closest to what lies beyond the wall or the barrier.
    const { x: nx, z: nz } = takeUp(x + half - 0.46, z)!
    expect(Math.max(Math.abs(nx! - x), Math.abs(nz! - z))).toBeGreaterThan(half + 0.4)
    // Near the cage as well: a `half` of 0.7 allows 2.05 from its centre, one of 4 allows 7.
    expect(Math.hypot(nx! - x, nz! - z)).toBeLessThan(1.5 * half + 1)
    expect(world.obstacles.fits(nx!, nz!, 0.35)).toBe(true)
    expect(inTriggerBox(BARRIER, nx!, nz!)).toBe(false)
    expect(lock.off).toBeFalsy()
    // Without the cage, he could have walked there.
    for (const bars of cage) bars.off = true
    // The bars go off before the sync because the route starts at the cage's centre, which they
    // would shut in.
    const grid = nav.grille()
    nav.sync(grid)
    expect(nav.route(grid, x, z, nx!, nz!)!.partiel).toBe(false)
  },
)
