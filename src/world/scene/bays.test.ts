/*
 * Feeds the points of a car's outline, with and without an open door, to the bay cutter and checks
 * which ground the resulting hulls cover.
 */
import { expect, test } from 'vitest'
import { convexHull, pointInPolygon } from '../geo'
import type { Point2 } from '../types'
import { withoutBays } from './bays'

/** Points along a line, as close as those of a model. */
const line = ([ax, az]: Point2, [bx, bz]: Point2): Point2[] =>
  Array.from({ length: 41 }, (_, k) => [ax + ((bx - ax) * k) / 40, az + ((bz - az) * k) / 40])
const CAR: Point2[] = [
  [0, 0],
  [2, 0],
  [2, 4.5],
  [0, 4.5],
]
const sides = CAR.flatMap((corner, k) => line(corner, CAR[(k + 1) % 4]))

test.each<[string, Point2[], number]>([
  ['shut, is one', [], 1],
  ['with an open door, leaves the ground behind the door free', line([2, 2], [3.1, 2.2]), 2],
])('the outline of a car, %s', (_state, door, count) => {
  const outlines = withoutBays([...sides, ...door]).map(convexHull)
  expect(outlines).toHaveLength(count)
  const covered = (x: number, z: number) => outlines.some(outline => pointInPolygon(outline, x, z))
  // One hull round car and door would reach about x = 2.86 at z = 2.7 and 2.8 at z = 1.6, so it
  // would cover both points beside the door.
  expect([covered(1, 2), covered(2.45, 2.7), covered(2.45, 1.6)]).toEqual([true, false, false])
})
