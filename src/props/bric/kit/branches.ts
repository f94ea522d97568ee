// What the sect builds with: knotty branches, rope, and bones.

import type { BufferGeometry, Vector3 } from 'three'
import { lerp } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import { UP } from '../../../shared/space'
import { turnTowards } from '../../vegetation/formes'
import { jitter, lump, type Spot, sleeve, times, tubeGeometry, vec, X_AXIS } from './formes'

export interface BranchOptions {
  /** Its bow, as a part of its length. */
  bend?: number
  n?: number
  sides?: number
}

/** Only its inner points bend and swell: it ends exactly on `a` and `b`. */
export function branchGeometry(
  a: Spot,
  b: Spot,
  r0: number,
  r1: number,
  R: Generator,
  { bend = 0.05, n = 6, sides = 6 }: BranchOptions = {},
): BufferGeometry {
  const along = vec(b).sub(vec(a))
  const reach = bend * along.length()
  const u = sideAxis(along)
  const v = vec(along).normalize().cross(u)
  const [p, q] = [jitter(R, 2), jitter(R, 2)]
  const radii: number[] = []
  const points = times(n + 1, k => {
    const [s, inner] = [k / n, k > 0 && k < n]
    const bow = inner ? Math.sin(Math.PI * s) : 0
    const [j1, j2, knot] = inner ? [jitter(R, 0.4), jitter(R, 0.4), R() < 0.3 ? 0.28 : 0] : [0, 0, 0]
    radii.push(lerp(r0, r1, s) * (1 + knot + jitter(R, 0.1)))
    return vec(a)
      .addScaledVector(along, s)
      .addScaledVector(u, (p * bow + j1) * reach)
      .addScaledVector(v, (q * bow + j2) * reach)
  })
  return tubeGeometry(points, radii, sides)
}

/** Rope wound in an X round the crossing of two poles; parallel poles get one band. */
export function lashingBands(point: Spot, dirA: Spot, dirB: Spot, r: number): BufferGeometry[] {
  const [a, b] = [vec(dirA).normalize(), vec(dirB).normalize()]
  const radius = 1.45 * r + 0.004
  return [vec(a).add(b), vec(a).sub(b)]
    .filter(axis => axis.lengthSq() >= 1e-6)
    .map(axis =>
      sleeve(radius, radius, 0.026, 6)
        .applyQuaternion(turnTowards(axis))
        .translate(...vec(point).toArray()),
    )
}

/** The shaft, the knob at `a`, the knob at `b`. */
export function longBone(a: Spot, b: Spot, r: number): BufferGeometry[] {
  const side = sideAxis(vec(b).sub(vec(a)))
  const points = [0, 0.12, 0.5, 0.88, 1].map(t => vec(a).lerp(vec(b), t))
  return [
    tubeGeometry(
      points,
      [1.5, 1.05, 0.85, 1.05, 1.4].map(k => k * r),
    ),
    lump(1.75 * r).translate(
      ...vec(a)
        .addScaledVector(side, 0.5 * r)
        .toArray(),
    ),
    lump(1.55 * r).translate(
      ...vec(b)
        .addScaledVector(side, -0.5 * r)
        .toArray(),
    ),
  ]
}

function sideAxis(along: Vector3): Vector3 {
  const direction = vec(along).normalize()
  return vec(Math.abs(direction.y) >= 0.9 ? X_AXIS : UP)
    .cross(direction)
    .normalize()
}
