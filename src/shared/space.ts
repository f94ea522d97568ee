// Directions and rays in three dimensions.

import { Vector3 } from 'three'

/** Shared by everybody: read it, never write into it. */
export const UP = Object.freeze(new Vector3(0, 1, 0)) as Vector3

const _e1 = new Vector3()
const _e2 = new Vector3()
const _p = new Vector3()
const _q = new Vector3()
const _t = new Vector3()

/**
 * How far along a ray (unit direction) it meets a triangle, seen from either side; 0 for not at all. With `slack`
 * the triangle is that share larger, so that rounding opens no slit between two.
 */
export function rayTriangle(
  origin: Vector3,
  dir: Vector3,
  a: Vector3,
  b: Vector3,
  c: Vector3,
  slack = 0,
): number {
  _e1.subVectors(b, a)
  _e2.subVectors(c, a)
  _p.crossVectors(dir, _e2)
  const det = _e1.dot(_p)
  if (Math.abs(det) < 1e-12) return 0
  _t.subVectors(origin, a)
  const u = _t.dot(_p) / det
  if (u < -slack || u > 1 + 2 * slack) return 0
  _q.crossVectors(_t, _e1)
  const v = dir.dot(_q) / det
  if (v < -slack || u + v > 1 + slack) return 0
  return Math.max(0, _e2.dot(_q) / det)
}
