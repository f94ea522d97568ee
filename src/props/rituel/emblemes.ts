// Where the sect has painted its star on the ground: three rings of them, and a few more in between.

import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { fillEllipse, fillStar, jitter, starPath, strokePath, tracePolyline } from '../bric/kit'
import { RITUAL_LAYOUT } from './chantier'

/**
 * Radii and sizes are for scale 1 and are multiplied in `offer`. The rings propose 30 stars, but
 * those that meet the furniture or a neighbour are dropped.
 */
const RINGS = [
  { count: 6, radius: 5.4, size: 0.8, start: 0.26 },
  { count: 10, radius: 7.6, size: 0.92, start: 0 },
  { count: 14, radius: 9.7, size: 0.8, start: 0.12 },
]
/**
 * `MOST` counts the stars of the rings too; `TRIES` ends the search when the free room runs out
 * first.
 */
const [MOST, TRIES] = [36, 60]

export const INNER_RING = RINGS[0].radius

export interface Emblem {
  /** Metres from the centre of the place. */
  x: number
  z: number
  /** The radius of its star. */
  size: number
  rot: number
  /** Its ring's radius, or 0. */
  ring: number
}

/**
 * Offers the rings first, so that the scattered stars fill what they leave. The result depends on
 * the scale and the generator's state alone. A refused star has used the draws of its offer, but
 * not the one for its rotation.
 */
export function layOutEmblems(scale: number, R: Generator): Emblem[] {
  const emblems: Emblem[] = []
  const offer = (angle: number, distance: number, radius: number, ring: number) => {
    const [d, size] = [distance * scale, radius * scale]
    const [x, z] = [d * Math.sin(angle), -d * Math.cos(angle)]
    // Keeps clear of the middle and of the disc's edge: at scale 1, distances between 3.4 and 10.3
    // pass. The margin of 1.2 does not grow with the scale.
    if (d <= 3.4 * scale || d >= RITUAL_LAYOUT.R * scale - 1.2) return
    // Folding x with `Math.abs` tests the altar in the west and the seat in the east at once.
    const underFurniture = Math.hypot(Math.abs(x) - RITUAL_LAYOUT.altar * scale, z) <= 2.4 * scale
    if (
      underFurniture ||
      emblems.some(other => Math.hypot(other.x - x, other.z - z) <= other.size + size + 0.12)
    )
      return
    // On a canvas whose y runs along z, this turns "up" towards the centre: a star due south, at x
    // = 0 and z > 0, gets 0 before jitter.
    emblems.push({ x, z, size, rot: Math.atan2(-x, z) + jitter(R, 0.12), ring })
  }
  for (const { count, radius, size, start } of RINGS)
    for (let k = 0; k < count; k++)
      offer(
        start + (TAU * k) / count + jitter(R, 0.06),
        radius + jitter(R, 0.25),
        size * (0.92 + 0.16 * R()),
        radius,
      )
  for (let k = 0; k < TRIES && emblems.length < MOST; k++)
    offer(TAU * R(), 4.2 + 6 * R(), 0.42 + 0.12 * R(), 0)
  return emblems
}

/** A red star with an eye; `r` is in pixels. */
export function sectEmblem(ctx: Context2D, x: number, y: number, r: number, angle: number): void {
  ctx.save()
  ctx.translate(x, y)
  ctx.rotate(angle)
  ctx.lineJoin = 'round'
  // The outline that follows strokes the path this leaves behind, so nothing may come between
  // them.
  fillStar(ctx, '#8e1810', 0, 0, r, 0.46 * r)
  strokePath(ctx, '#e2d6b8', 1.6)
  starPath(ctx, 0, 0, 0.62 * r, 0.3 * r)
  strokePath(ctx, '#5a0c08', 1)
  // The eye's corners are at ±0.4 r. A quadratic curve reaches half of its control point's height,
  // so the lids open to 0.22 r.
  tracePolyline(ctx, [-0.4 * r, 0])
  ctx.quadraticCurveTo(0, -0.44 * r, 0.4 * r, 0)
  ctx.quadraticCurveTo(0, 0.44 * r, -0.4 * r, 0)
  ctx.fillStyle = '#ddd0b0'
  ctx.fill()
  strokePath(ctx, '#1a0e0a', 1)
  fillEllipse(ctx, '#120a08', 0, 0, 0.13 * r)
  // Below a radius of 18 pixels the floor of 0.9 takes over, so the dot does not vanish on small
  // stars.
  fillEllipse(ctx, '#c02414', 0, 0, Math.max(0.9, 0.05 * r))
  ctx.restore()
}
