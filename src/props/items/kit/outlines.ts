// Flat outlines, counter-clockwise, for extrusions and for drawings.

import { TAU } from '../../../shared/maths'
import { curve, type Point, type Profile } from '../../../shared/shapes'

/** `count` points of a quadratic curve, without its start. */
export function quadraticPoints(p0: Point, p1: Point, p2: Point, count = 3): Point[] {
  return curve(count, p0, p1, p2)
}

/** `count` points around a centre, each as far out as `radius` says for its angle and its place in the list. */
export function polarPoints(
  cx: number,
  cy: number,
  count: number,
  radius: (angle: number, k: number) => number,
  start = 0,
): Point[] {
  return Array.from({ length: count }, (_, k) => {
    const a = start + (k / count) * TAU
    return ringPoint([cx, cy], radius(a, k), a)
  })
}

export function ringPoint([cx, cy]: Point, radius: number, angle: number): Point {
  return [cx + radius * Math.cos(angle), cy + radius * Math.sin(angle)]
}

export function ellipsePoints(
  cx: number,
  cy: number,
  rx: number,
  count: number,
  start = 0,
  ry = rx,
): Point[] {
  return polarPoints(0, 0, count, () => 1, start).map(([x, y]) => [cx + rx * x, cy + ry * y])
}

/** Tips at the even places, notches at the odd ones. */
export function starPoints(
  cx: number,
  cy: number,
  outer: number,
  inner: number,
  n: number,
  start = Math.PI / 2,
): Point[] {
  return polarPoints(cx, cy, 2 * n, (_, k) => (k % 2 ? inner : outer), start)
}

export function rectPoints(x0: number, y0: number, x1: number, y1: number): Point[] {
  return [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ]
}

export function roundedRectPoints(
  x0: number,
  y0: number,
  x1: number,
  y1: number,
  radius: number,
  steps = 2,
): Point[] {
  const [a, b, c, d] = rectPoints(x0 + radius, y0 + radius, x1 - radius, y1 - radius)
  return [b, c, d, a].flatMap((centre, corner) =>
    Array.from({ length: steps + 1 }, (_, k) =>
      ringPoint(centre, radius, ((corner - 1 + k / steps) * Math.PI) / 2),
    ),
  )
}

/** The closed outline of a strip that lies `width` to the left of a line. */
export function offsetStrip(points: Profile, width: number): Point[] {
  const offset = points.map(([x, y], i): Point => {
    const [before, after] = [points[Math.max(0, i - 1)], points[Math.min(points.length - 1, i + 1)]]
    const [dx, dy] = [after[0] - before[0], after[1] - before[1]]
    const k = width / Math.hypot(dx, dy)
    return [x - dy * k, y + dx * k]
  })
  return [...points, ...offset.reverse()]
}
