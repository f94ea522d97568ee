/*
 * Checks the geometry, the brushes, the terrain image and the zoom without a canvas or simulated
 * events. The functions read the map, the tool and the cursor from the shared `etat`, so a test
 * writes there first, calls, then looks at the result or at what changed in the map. The map,
 * camera, brush, tool and part of the mouse are set again before each test, because the brushes
 * alter the map in place.
 */
import { beforeEach, expect, test } from 'vitest'
import { rectCorners } from '../../../world/geo'
import { newItem, newMap } from '../../../world/map-model'
import type { Point2 } from '../../../world/types'
import { etat } from '../etat'
import { paintTerrainImage } from '../toile/relief'
import { screenToWorld, zoomer } from '../toile/vue'
import { etire, hitTest, snapToWall } from './geometrie'
import { passerPinceau } from './pinceaux'

/**
 * The first point comes back at the end, which closes the outline: indices 0 and 4 are one corner.
 */
const CARRE: Point2[] = [
  [2, 2],
  [10, 2],
  [10, 10],
  [2, 10],
  [2, 2],
]

beforeEach(() => {
  etat.map = newMap('exterieur', { size: [32, 32] })
  etat.cam = { x: 0, y: 0, z: 50 }
  etat.brush = { mode: 'raise', radius: 8, strength: 1 }
  etat.tool = 'height'
  Object.assign(etat.mouse, { wx: 0, wy: 0, shift: false })
})

test('a click finds points before lines before areas, on the shown floor, past damaged items', () => {
  const [lampe, mur, piece] = [
    newItem('light', { x: 2, y: 5 }),
    newItem('wall', { pts: CARRE }),
    newItem('room', { pts: CARRE }),
  ]
  const items = [
    lampe,
    mur,
    piece,
    newItem('light', { x: 5, y: 5, floor: 'f1' }),
    newItem('room'),
    newItem('toString'),
  ]
  etat.map = { ...newMap('interieur'), items }
  // At (2, 5) the lamp stands on the wall's left side and wins; (2.1, 8) is 0.1 m from that side;
  // at (5, 5) the lamp belongs to floor f1, so the room is found.
  expect([hitTest(2, 5), hitTest(2.1, 8), hitTest(5, 5), hitTest(12, 5)]).toEqual([
    lampe,
    mur,
    piece,
    undefined,
  ])
})

// At 9.5 the wall is 0.5 m away, within the 0.8 m reach; at 9 it is 1 m away and the door stays as
// it was.
test.each([
  [9.5, { x: 10, rot: 90 }],
  [9, { x: 9, rot: 0 }],
])('a door clicked at x = %d beside a wall at 10', (x, attendu) => {
  etat.map.items = [newItem('wall', { pts: CARRE })]
  const porte = newItem('door', { x, y: 6 })
  snapToWall(porte)
  expect(porte).toMatchObject(attendu)
})

test('a dragged corner leaves the opposite one in place, and a closed wall closed', () => {
  const maison = newItem('building', { x: 10, y: 10, rot: 30 })
  const coins = rectCorners({ ...maison, ...etire(maison, { corner: 2 }, [16, 19]) })
  // The tolerance is needed because `etire` rounds the centre and the sides to centimetres.
  expect([...coins[0], ...coins[2]]).toEqual(
    [...rectCorners(maison)[0], 16, 19].map(c => expect.closeTo(c, 1)),
  )
  const { pts } = etire(newItem('wall', { pts: CARRE }), { vertex: 0 }, [1, 1])
  expect([pts![0], pts![4]]).toEqual([
    [1, 1],
    [1, 1],
  ])
})

test('the relief brush falls off to its rim, turns over with Shift, and stays within bounds', () => {
  const { height } = etat.map.terrain!
  passerPinceau(0.05)
  // Points are 2 m apart: at 2 m, q is 0.25 and 0.15 × 0.9375² gives 0.13; at 8 m, q is 1 and
  // nothing changes.
  expect(height.slice(0, 5)).toEqual([0.15, 0.13, 0.08, 0.03, 0])
  etat.mouse.shift = true
  // 300 passes of 0.15 m would go down some 45 m, well past the floor of -30.
  for (let i = 0; i < 300; i++) passerPinceau(0.05)
  expect(height[0]).toBe(-30)
})

test('smoothing a corner counts the missing neighbours as the corner itself', () => {
  const { height } = etat.map.terrain!
  height[0] = 10
  etat.brush = { mode: 'smooth', radius: 8, strength: 4 }
  passerPinceau(0.05)
  // The corner becomes (10 + 10 + 0 + 10 + 0) / 5 = 6. Its neighbour becomes 10 / 5 = 2, which
  // shows that it was averaged with the old 10 and not the new 6.
  expect(height.slice(0, 2)).toEqual([6, 2])
})

test('scattered trees keep their distance and stay on the map', () => {
  etat.tool = 'scatter'
  for (let i = 0; i < 400; i++) passerPinceau(0.05)
  const { items } = etat.map
  expect(items.length).toBeGreaterThan(2)
  for (const a of items) {
    expect(Math.min(a.x, a.y)).toBeGreaterThanOrEqual(0)
    // Slightly under the spacing of 3, since positions are rounded to 0.1 m after the distance
    // check.
    expect(items.filter(b => Math.hypot(a.x - b.x, a.y - b.y) < 2.9)).toEqual([a])
  }
})

test('the terrain image: unknown ground is grass, and a contour darkens its cell', () => {
  const terrain = { step: 2, cols: 2, rows: 2, height: [4.999, 5, 5, 5], ground: [99] }
  expect([...paintTerrainImage(terrain, 0, false)]).toEqual([0x4f, 0x6b, 0x34, 255])
  expect([...paintTerrainImage(terrain, 0, true)]).toEqual([43, 59, 29, 255])
})

test('zooming keeps the point under the cursor, and stops at its limit', () => {
  const avant = screenToWorld(10, 80)
  zoomer(10, 80, 1e5)
  expect(etat.cam.z).toBe(0.6)
  expect(screenToWorld(10, 80)).toEqual(avant.map(c => expect.closeTo(c)))
})
