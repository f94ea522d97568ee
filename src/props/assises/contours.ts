// Outlines in a plane: the hull on which a tipped piece rests, and the lines of the piano's case.

import { Vector2 } from 'three'
import { lerp } from '../../shared/maths'
import type { Point2 } from '../../world/types'

const { max } = Math

/** The x of the piano's flank where no line is found. */
const FLANK = -0.74

/** Counter-clockwise from the lowest x, without points that lie on an edge. */
export function convexHull2d(points: readonly Point2[]): Point2[] {
  const sorted = points.toSorted((a, b) => a[0] - b[0] || a[1] - b[1])
  return [...chain(sorted), ...chain(sorted.toReversed())]
}

export function dedupePolyline(points: readonly Vector2[]): Vector2[] {
  return points.filter((p, i) => !i || p.distanceTo(points[i - 1]) > 1e-5)
}

function leftNormal2d(a: Vector2, b: Vector2): Vector2 {
  return new Vector2(a.y - b.y, b.x - a.x).normalize()
}

/** To the left, with mitred joins that reach at most 2.5 times as far. */
export function offsetPolyline(points: readonly Vector2[], distance: number): Vector2[] {
  return points.map((p, i) => {
    const incoming = i ? leftNormal2d(points[i - 1], p) : leftNormal2d(p, points[1])
    const outgoing = i + 1 < points.length ? leftNormal2d(p, points[i + 1]) : incoming
    const direction = incoming.clone().add(outgoing).normalize()
    return p.clone().addScaledVector(direction, distance / max(0.4, direction.dot(incoming)))
  })
}

export function clipPolylineToBand(points: readonly Vector2[], low: number, high = 9): Vector2[] {
  return points.flatMap((p, i) => {
    const before = points[i - 1] ?? p
    const crossings = [low, high]
      .filter(y => (before.y - y) * (p.y - y) < 0)
      .map(y => new Vector2(xBetween(before, p, y), y))
    return p.y >= low && p.y <= high ? [...crossings, p] : crossings
  })
}

/** Where the curved side, the one left of x = 0.3, crosses that height. */
export function polylineXAtHeight(points: readonly Vector2[], y: number): number {
  for (let i = 1; i < points.length; i++) {
    const [p, q] = [points[i - 1], points[i]]
    if (p.x < 0.3 && (p.y - y) * (q.y - y) <= 0 && p.y !== q.y) return xBetween(p, q, y)
  }
  return FLANK
}

function xBetween(p: Vector2, q: Vector2, y: number): number {
  return lerp(p.x, q.x, (y - p.y) / (q.y - p.y))
}

function chain(sorted: readonly Point2[]): Point2[] {
  const kept: Point2[] = []
  for (const p of sorted) {
    while (kept.length > 1 && turn(kept[kept.length - 2], kept[kept.length - 1], p) <= 0) kept.pop()
    kept.push(p)
  }
  return kept.slice(0, -1)
}

function turn(o: Point2, a: Point2, b: Point2): number {
  return (a[0] - o[0]) * (b[1] - o[1]) - (a[1] - o[1]) * (b[0] - o[0])
}
