// Human bones as signed distance fields: each a recipe of eggs and rods, blended and carved in order.
// The skull looks towards −z, with the jaw in its frame; long bones stand on the origin.

import { saturate } from '../../shared/maths'
import type { DistanceField } from '../../shared/surface-nets'
import type { Triple } from '../../world/types'
import { QUARTER, times } from '../meubles/solides'

/**
 * Describes bones as functions that answer, for a point, roughly how far it is from the surface:
 * negative inside, zero on it, positive outside. The primitives at the end of the file make such
 * functions, `pair` and `arch` repeat them, and `recipe` folds them into one. BONE_SHAPES then
 * joins each finished field to the box and the cells on which it is to be sampled. The order of
 * steps matters, since a carving removes only what earlier steps have built and a later blend can
 * fill it again. Everything leaves here in one unit, which `centimetres` restores for the recipes
 * written a hundred times larger.
 */
export interface BoneShape {
  field: DistanceField
  /** The grid on which it is sampled. Long cells give a shaft few, long facets. */
  min: Triple
  /**
   * The box has to enclose the whole surface, or the mesh would be cut off. The broken tibia can
   * stop at a `y` of 0.22 because its break leaves nothing of the shaft above about 0.21.
   */
  max: Triple
  /**
   * One number gives cubic cells, three give a size for each axis. The femur's are 0.0095 across
   * and 0.026 along its shaft; a feature thinner than a cell can be lost.
   */
  cell: number | Triple
}

/** A width of blending, negative to carve, and what is blended. */
type Step = readonly [width: number, shape: DistanceField]

/**
 * Has to stand above the recipes: they are built as the module loads, and turnedEllipsoid reads it
 * then.
 */
const ORIGIN: Triple = [0, 0, 0]

// biome-ignore format: a recipe
const skull = centimetres(recipe(ellipsoid([0, 7.4, 1.8], [7, 6.9, 9.2]), [
  [1.6, ellipsoid([0, 6.2, -2.6], [6, 5.9, 6])],
  [1.6, ellipsoid([0, 4.8, 6.4], [5.4, 4.6, 4.6])],
  [0.9, capsule([-4.2, 5.1, -7.3], [4.2, 5.1, -7.3], 0.8)], // brow
  [1.4, ellipsoid([0, 1.6, -5.6], [4.3, 3.8, 3.4])],
  [0.8, pair(ellipsoid([4.6, 1.6, -5.4], [1.3, 1.4, 1.5]))],
  [1, ellipsoid([0, -1.1, -6], [3.3, 1.7, 2.7])],
  ...arch(10, (sin, cos) => [0.9, ellipsoid([3.2 * sin, -2.1, -3.2 - 5 * cos], [0.85, 0.9, 0.85])]), // gums
  [-0.35, pair(turnedEllipsoid([3.2, 3.15, -7], [2.1, 2, 4.6], 0.3, 0))], // eyes
  [-0.3, ellipsoid([0, 0.45, -8.2], [1.25, 1.85, 3.6])], // nose
  [-0.3, ellipsoid([0, 1.9, -8.6], [0.65, 1, 2.6])],
  [-0.6, pair(ellipsoid([6.9, 3, -2.8], [1.2, 2.2, 2.8]))], // temples
  [0.5, pair(capsule([5.3, 1.6, -4.6], [6.1, 1.5, -0.8], 0.55))], // cheek arches
  [0.8, pair(ellipsoid([5.2, 0.4, 3], [0.9, 1.5, 1.1]))],
  [0.5, pair(ellipsoid([1.2, -0.1, 2.4], [0.7, 0.6, 1.2]))],
  [-0.3, ellipsoid([0, -0.2, 2.9], [1.4, 1.1, 1.8])], // where the spine enters
  [-0.5, ellipsoid([0, -2.9, -4.4], [2, 1, 3])], // palate
]))

// biome-ignore format: a recipe
const jaw = centimetres(recipe(() => 1e9, [
  ...arch(16, (sin, cos) => [0.7, capsule([3.6 * sin, -4.5, -0.3 - 7.6 * cos], [4.1 * sin, -7 + 0.8 * Math.abs(sin), -7.9 * cos], 0.55)]),
  [0.6, ellipsoid([0, -6.8, -8], [1.5, 0.8, 0.6])], // chin
  [0.9, pair(capsule([4.5, -5.9, 0.4], [5, 0.2, 1.3], 0.55))],
  [0.6, pair(ellipsoid([4.45, -5.9, -0.2], [0.5, 0.8, 1]))],
  [0.9, pair(capsule([4.3, -5, -2.2], [4.6, -0.4, -1.8], 0.45))],
  [0.6, pair(ellipsoid([4.65, -3.2, -0.4], [0.42, 3.3, 1.5]))],
  [0.3, pair(ellipsoid([5, 0.4, 1.3], [1, 0.5, 0.55]))], // hinge
  [-0.25, pair(ellipsoid([4.8, 0.6, -0.3], [1, 1.1, 0.75]))],
]))

/**
 * The femur samples this rod with a shifted `z`, which bows it. Halfway up, at a `y` of 0.22, the
 * sine is 1 and the axis lies at a `z` of −0.006; at 0 and at 0.44 the shift is gone, so the ends
 * stay in line with the knobs blended onto them.
 */
const shaft = capsule([0, 0.05, 0], [0, 0.39, 0], 0.0125)
// biome-ignore format: a recipe
const femur = recipe((x, y, z) => shaft(x, y, z + 0.006 * Math.sin(Math.PI * saturate(y / 0.44))), [
  [0.015, ellipsoid([-0.019, 0.026, 0.004], [0.017, 0.024, 0.026])],
  [0.015, ellipsoid([0.019, 0.026, 0.004], [0.017, 0.024, 0.026])],
  [-0.004, ellipsoid([0, 0, 0.03], [0.008, 0.03, 0.012])],
  [0.01, capsule([0, 0.385, 0], [-0.042, 0.425, 0], 0.0115)], // neck
  [0.006, sphere([-0.051, 0.432, 0], 0.0215)],
  [0.012, ellipsoid([0.013, 0.414, 0.004], [0.014, 0.028, 0.016])],
  [0.008, ellipsoid([-0.006, 0.358, 0.012], [0.007, 0.009, 0.007])],
])

// biome-ignore format: a recipe
const humerus = recipe(capsule([0, 0.04, 0], [0, 0.28, 0.004], 0.0095), [
  [0.012, ellipsoid([0.002, 0.3, 0.008], [0.023, 0.022, 0.022])],
  [0.008, ellipsoid([-0.012, 0.29, -0.012], [0.01, 0.014, 0.01])],
  [0.012, ellipsoid([0, 0.022, 0], [0.03, 0.012, 0.014])],
  [0.006, sphere([-0.012, 0.016, -0.004], 0.012)],
  [-0.004, ellipsoid([0, 0.035, 0.014], [0.012, 0.012, 0.008])],
])

// biome-ignore format: a recipe
const tibia = recipe(capsule([0, 0.04, 0], [0, 0.32, -0.004], 0.0115), [
  [0.016, ellipsoid([-0.019, 0.345, 0.002], [0.022, 0.016, 0.026])],
  [0.016, ellipsoid([0.019, 0.345, 0.002], [0.021, 0.016, 0.025])],
  [0.012, ellipsoid([0, 0.31, -0.018], [0.01, 0.02, 0.008])],
  [0.012, ellipsoid([0, 0.022, 0], [0.018, 0.016, 0.018])],
  [0.008, ellipsoid([-0.02, 0.012, 0], [0.007, 0.016, 0.008])],
])

// biome-ignore format: a recipe
const brokenTibia = recipe(tibia, [
  [-0.002, (x, y, z) => 0.19 + 0.6 * x + 0.012 * Math.sin(300 * z) - y], // the jagged break
  [-0.002, capsule([0, 0.08, 0], [0, 0.3, 0], 0.0055)], // marrow
])

// biome-ignore format: a recipe
const pelvis = centimetres(recipe(ellipsoid([0, 5.5, 4.6], [4.6, 5.6, 1.7]), [
  [1, ellipsoid([0, 0.5, 5.6], [1.6, 2.2, 1])],
  [1.6, pair(turnedEllipsoid([8.4, 8, 0.6], [1, 6, 7], -0.6, -0.3))], // wings
  [1, pair(capsule([4.8, 11.8, 5], [9.6, 13, 1.6], 0.85))],
  [1, pair(capsule([9.6, 13, 1.6], [12.2, 10, -4.4], 0.85))],
  [1.6, pair(ellipsoid([8.6, 0.6, -1], [2.6, 2.8, 2.6]))],
  [0.9, pair(capsule([8.2, -0.6, -3], [1.6, -3, -7.4], 1.05))],
  [0.8, pair(ellipsoid([1.1, -3.8, -7.4], [1, 2.1, 1.1]))],
  [0.9, pair(capsule([1.6, -5.6, -7], [6.2, -6.8, -0.6], 0.95))],
  [1, pair(capsule([8.2, -1.6, 0.2], [6.6, -5.6, 0.6], 1.5))],
  [0.8, pair(ellipsoid([6.5, -6.2, 0.4], [1.5, 1.8, 1.8]))],
  [-0.4, pair(ellipsoid([5, -4.3, -3.4], [1.15, 1.9, 2.6]))],
  [-0.4, pair(sphere([11.3, 0.2, -1.6], 2.35))], // hip sockets
]))

// biome-ignore format: a recipe
const vertebra = recipe(roundedDrum, [
  [0.006, (x, y, z) => Math.hypot(Math.hypot(x, z - 0.033) - 0.013, y - 0.002) - 0.0045], // the ring round the cord
  [0.006, capsule([0, 0, 0.045], [0, -0.01, 0.075], 0.0055)],
  [0.005, pair(capsule([0.012, 0.004, 0.032], [0.042, 0.006, 0.036], 0.0042))],
  [0.004, pair(capsule([0.011, 0.006, 0.04], [0.012, 0.02, 0.042], 0.004))],
])

// biome-ignore format: a table
export const BONE_SHAPES = {
  crâne: { field: skull, min: [-0.08, -0.04, -0.12], max: [0.08, 0.155, 0.125], cell: 0.0105 },
  mâchoire: { field: jaw, min: [-0.064, -0.085, -0.098], max: [0.064, 0.015, 0.03], cell: 0.0072 },
  fémur: { field: femur, min: [-0.085, -0.008, -0.04], max: [0.04, 0.465, 0.04], cell: [0.0095, 0.026, 0.0095] },
  humérus: { field: humerus, min: [-0.04, -0.008, -0.03], max: [0.035, 0.33, 0.04], cell: [0.0085, 0.024, 0.0085] },
  tibia: { field: tibia, min: [-0.05, -0.008, -0.04], max: [0.05, 0.37, 0.035], cell: [0.0092, 0.026, 0.0092] },
  'tibia cassé': { field: brokenTibia, min: [-0.05, -0.008, -0.04], max: [0.05, 0.22, 0.035], cell: [0.0078, 0.016, 0.0078] },
  bassin: { field: pelvis, min: [-0.15, -0.095, -0.1], max: [0.15, 0.155, 0.085], cell: 0.0135 },
  vertèbre: { field: vertebra, min: [-0.05, -0.025, -0.028], max: [0.05, 0.03, 0.085], cell: 0.009 },
} satisfies Record<string, BoneShape>

/**
 * Nothing is computed until the field is sampled, and then every step runs for every point. A
 * start of 1e9, as the jaw has, stands for empty space: the first shape is so much nearer that it
 * is taken unchanged.
 */
function recipe(start: DistanceField, steps: Step[]): DistanceField {
  return (x, y, z) => {
    let d = start(x, y, z)
    // Carving is a union of the outside with the shape, hence the two minus signs. With `d` at −1,
    // the shape at −0.5 and a width of −0.3, the union of 1 and −0.5 is −0.5, so the answer is 0.5
    // and the point is now outside. A width must not be 0, because smoothUnion divides by it.
    for (const [k, shape] of steps)
      d = k > 0 ? smoothUnion(d, shape(x, y, z), k) : -smoothUnion(-d, shape(x, y, z), -k)
    return d
  }
}

/**
 * Where the two distances differ by `k` or more this is the plain minimum. The closer they are,
 * the more is taken off, up to a quarter of `k` where they are equal: 0.1 and 0.1 with a `k` of
 * 0.4 give 0, so the joint is filled out to that point.
 */
function smoothUnion(a: number, b: number, k: number): number {
  const h = Math.max(k - Math.abs(a - b), 0) / k
  return Math.min(a, b) - (h * h * k) / 4
}

/**
 * The point is scaled up and the answer scaled back down. Without the division the shape would be
 * the same, but its distances would be a hundred times too large for whoever samples beside the
 * surface.
 */
function centimetres(field: DistanceField): DistanceField {
  return (x, y, z) => field(100 * x, 100 * y, 100 * z) / 100
}

/**
 * Mirrors a shape across the plane where `x` is 0. Write the shape on the positive side: an eye
 * centred at 3.2 is then found at −3.2 too, while one written on the negative side would be met
 * only by whatever part of it crosses the middle.
 */
function pair(field: DistanceField): DistanceField {
  return (x, y, z) => field(Math.abs(x), y, z)
}

/** Round the front, from one side to the other. */
function arch(gaps: number, step: (sin: number, cos: number) => Step): Step[] {
  // `gaps` counts the intervals in a half turn, so there is one step more: 10 gives eleven steps,
  // 18 degrees apart, with one at each end.
  return times(gaps + 1, k => (k * Math.PI) / gaps - QUARTER).map(t => step(Math.sin(t), Math.cos(t)))
}

/**
 * The surface is exact, but the distance beside it is an estimate unless the radii are equal. With
 * radii [2, 1, 1] and a point 3 along `x`, k0 is 1.5 and k1 is 0.75, which gives 1.5 × 0.5 / 0.75
 * = 1.
 */
function ellipsoid([cx, cy, cz]: Triple, [rx, ry, rz]: Triple): DistanceField {
  return (x, y, z) => {
    const [a, b, c] = [(x - cx) / rx, (y - cy) / ry, (z - cz) / rz]
    const k0 = Math.sqrt(a * a + b * b + c * c)
    const k1 = Math.sqrt((a / rx) ** 2 + (b / ry) ** 2 + (c / rz) ** 2)
    // At the centre both lengths are 0 and the division would give NaN, which would spread through
    // every later step. The nearest surface is then the smallest radius away.
    return k1 > 1e-9 ? (k0 * (k0 - 1)) / k1 : -Math.min(rx, ry, rz)
  }
}

/**
 * Turns the sampled point instead of the shape, first by the yaw about `y` and then by the tilt. A
 * rotation keeps lengths, so distances stay as good as the ellipsoid's own. The sines are worked
 * out once, not per sample.
 */
function turnedEllipsoid([cx, cy, cz]: Triple, radii: Triple, yaw: number, tilt: number): DistanceField {
  const upright = ellipsoid(ORIGIN, radii)
  const [cosY, sinY, cosT, sinT] = [Math.cos(yaw), Math.sin(yaw), Math.cos(tilt), Math.sin(tilt)]
  return (x, y, z) => {
    const [u, v] = [(x - cx) * cosY - (z - cz) * sinY, y - cy]
    return upright(u * cosT + v * sinT, v * cosT - u * sinT, (x - cx) * sinY + (z - cz) * cosY)
  }
}

function sphere([cx, cy, cz]: Triple, r: number): DistanceField {
  return (x, y, z) => Math.hypot(x - cx, y - cy, z - cz) - r
}

/**
 * A rod with round ends, which reach `r` beyond both points. The points must differ, or the
 * division by the squared length is 0 / 0.
 */
function capsule([ax, ay, az]: Triple, [bx, by, bz]: Triple, r: number): DistanceField {
  const [dx, dy, dz] = [bx - ax, by - ay, bz - az]
  return (x, y, z) => {
    // The nearest place on the axis, 0 at the first point and 1 at the second. Clamping is what
    // rounds the ends; without it the rod would be endless.
    const t = saturate(((x - ax) * dx + (y - ay) * dy + (z - az) * dz) / (dx * dx + dy * dy + dz * dz))
    return Math.sqrt((x - ax - t * dx) ** 2 + (y - ay - t * dy) ** 2 + (z - az - t * dz) ** 2) - r
  }
}

/**
 * A cylinder grown by 0.003 on all sides, which rounds its rims: it reaches a radius of 0.023 and
 * a height of 0.016 either way. At [0.023, 0, 0], `q` is 0.003 and `h` is negative, so the sum is
 * 0.003 − 0.003 = 0, on the surface.
 */
function roundedDrum(x: number, y: number, z: number): number {
  const [q, h] = [Math.hypot(x, z) - 0.02, Math.abs(y) - 0.013]
  return Math.min(Math.max(q, h), 0) + Math.hypot(Math.max(q, 0), Math.max(h, 0)) - 0.003
}
