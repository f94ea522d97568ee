/*
 * Checks the map geometry with small shapes whose results can be worked out by hand: point and
 * distance tests on polygons, the step between a building and its interior map, hulls, model
 * matrices and the places written in a text. Most polygon cases start from one unit square.
 * Matrices are tested by sending a point through them and comparing where it lands, rounded, so
 * that the order of turn, tilt, scale and offset shows in the result.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import {
  catalogPlacement,
  convexHull,
  exteriorToInterior,
  fitModelToBox,
  interiorToExterior,
  placementMatrix,
  pointInPolygon,
  polygonEdgeDistance,
  polygonOverlapsRect,
  segmentDistance,
  shownPlaces,
} from './geo'
import type { CatalogModel, Point2 } from './types'

const SQUARE: Point2[] = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
]
/**
 * Rounds away the tiny errors of sine and cosine. Adding 0 turns −0 into 0, which `toEqual` would
 * tell apart.
 */
const near = (v: Vector3) => v.toArray().map(x => Math.round(x * 1e6) / 1e6 + 0)

// The left edge counts as inside and the right one doesn't, so squares side by side don't both
// claim a point on their common edge.
test.each([
  [0.5, 0.5, true],
  [1.5, 0.5, false],
  [0, 0.5, true],
  [1, 0.5, false],
])('the unit square holds (%f, %f): %s', (x, y, inside) => {
  expect(pointInPolygon(SQUARE, x, y)).toBe(inside)
})

test('distances to segments without length and to a closing edge', () => {
  expect(segmentDistance(3, 4, [0, 0], [0, 0])).toBe(5)
  // The nearest edge runs from the last point back to the first, so this fails if the outline
  // isn't closed.
  expect(polygonEdgeDistance(SQUARE, -2, 0.5)).toBe(2)
})

test('a polygon overlaps a rectangle that it holds, lies in, or only crosses', () => {
  const big: Point2[] = SQUARE.map(([x, y]) => [x * 20 - 10, y * 20 - 10])
  const band: Point2[] = [
    [-5, 0.4],
    [5, 0.4],
    [5, 0.45],
    [-5, 0.45],
  ]
  const bar = (x0: number, x1: number): Point2[] => [
    [x0, -5],
    [x1, -5],
    [x1, 5],
    [x0, 5],
  ]
  expect(polygonOverlapsRect(SQUARE, -1, -1, 2, 2)).toBe(true)
  expect(polygonOverlapsRect(big, 0, 0, 1, 1)).toBe(true)
  // The band has no corner in the rectangle and holds neither its middle nor its corners; only the
  // crossing edges reveal it.
  expect(polygonOverlapsRect(band, 0, 0, 1, 1)).toBe(true)
  expect(polygonOverlapsRect(bar(0.1, 0.2), 0, 0, 1, 1)).toBe(true)
  expect(polygonOverlapsRect(bar(1.1, 1.2), 0, 0, 1, 1)).toBe(false)
})

test('a building and the interior drawn for it map onto each other', () => {
  const building = { x: 50, y: 40, w: 8, d: 6, rot: 90 }
  // (2, 2) is the building's own corner, just inside the 2 m margin: (−4, −3) from its centre. A
  // quarter turn makes that (3, −4), hence (53, 36).
  const corner = interiorToExterior(building, 2, 2)
  expect(corner[0]).toBeCloseTo(53)
  expect(corner[1]).toBeCloseTo(36)
  const back = exteriorToInterior(building, ...corner)
  expect(back[0]).toBeCloseTo(2)
  expect(back[1]).toBeCloseTo(2)
})

test('an outline goes round all points without a dent', () => {
  // Two points lie inside, one on an edge, and one is a duplicate; none may remain in the hull.
  const dented: Point2[] = [...SQUARE, [0.5, 0.9], [0.2, 0.5], [1, 0.5], [0, 0]]
  const hull = convexHull(dented)
  // Sorted on both sides, because the corner at which the hull starts doesn't matter.
  expect(hull.toSorted()).toEqual(SQUARE.toSorted())
  expect(convexHull([[2, 3]])).toEqual([[2, 3]])
})

test('models are turned about the vertical, then tilted, and moved by their turned offset', () => {
  expect(near(new Vector3(1, 0, 0).applyMatrix4(placementMatrix(0, 0, 0, Math.PI / 2)))).toEqual([0, 0, -1])
  const tilted = placementMatrix(0, 0, 0, Math.PI / 2, 1, 1, 1, Math.PI / 2)
  // The tilt acts in the model's own frame: +z goes down, and the turn leaves it there. Turned
  // first, it would lie on the tilt axis and stay level.
  expect(near(new Vector3(0, 0, 1).applyMatrix4(tilted))).toEqual([0, -1, 0])
  const entry = { offset: [1, 2, 0] as [number, number, number], rotY: 90, scale: 3 }
  const placed = catalogPlacement(entry, 10, 0, 10, Math.PI / 2)
  // The offset (1, 2, 0) is turned by the yaw to (0, 2, −1) but not scaled by 3.
  expect(near(new Vector3().applyMatrix4(placed))).toEqual([10, 2, 9])
  // Yaw and entry add up to half a turn, so the scaled x axis points to −3: 10 − 3 = 7.
  expect(near(new Vector3(1, 0, 0).applyMatrix4(placed))).toEqual([7, 2, 9])
})

test.each([0, 90, 180])('a model whose entry turns it by %i° fills the box that it is fitted to', rotY => {
  const size = new Vector3(2, 4, 1)
  const model = { size, entry: { scale: 1, rotY } } as CatalogModel
  const matrix = fitModelToBox(model, 0, 0, 0, 0, 6, 3, 8)
  // The top corner of the model. At 90° its x is stretched to the depth, 1 → 1.5, and its z to the
  // width, 0.5 → 3, before the turn swaps them. Signs depend on the turn, so they are dropped.
  const corner = new Vector3(1, 4, 0.5).applyMatrix4(matrix)
  expect(near(corner).map(Math.abs)).toEqual([3, 8, 1.5])
})

test('a text shows a place on each page, and nothing where none can be read', () => {
  // An unreadable height is left out and the place stays; an unreadable coordinate makes the whole
  // page null.
  expect(shownPlaces('1,2||5,6.5,0.7|4,3,0.1,1.2|8,9,haut|x,3')).toEqual([
    { x: 1, z: 2 },
    null,
    { x: 5, z: 6.5, high: 0.7 },
    { x: 4, z: 3, high: 0.1, size: 1.2 },
    { x: 8, z: 9 },
    null,
  ])
  expect(shownPlaces()).toEqual([null])
})
