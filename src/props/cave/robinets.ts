// Plumbing: rivets, pipes with their flanges, hand wheels and brass cocks.

import type { BufferGeometry, Material } from 'three'
import { TAU } from '../../shared/maths'
import { beamBetween, type Place } from '../meubles/kit'
import { ball, block, dome, drum, hoop, ORIGIN, orientAlong, times, toward, vec } from '../meubles/solides'
import type { CellarBuilder } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'

/** Which leg of a run, and how far along it. */
type FlangePlace = readonly [leg: number, fraction: number]

/** Its head points up. */
export function rivetGeometry(size = 1): BufferGeometry {
  return dome(0.011 * size, 5, 2).scale(1, 0.7, 1)
}

/**
 * Points make one leg fewer than their number, so with four points a flange's leg may be 0, 1 or
 * 2.
 */
export function pipeRun(
  b: CellarBuilder,
  points: readonly Place[],
  radius: number,
  material: Material,
  { flanges = [], seg = 8 }: { flanges?: readonly FlangePlace[]; seg?: number } = {},
): void {
  for (let i = 1; i < points.length; i++) b.beam(points[i - 1], points[i], radius, material, { seg })
  // Balls fill the wedge left where two straight legs meet, and are 2% wider to cover the joint.
  // The two ends get none.
  for (const elbow of points.slice(1, -1)) b.add(ball(1.02 * radius, elbow, seg, 6), material)
  for (const [leg, fraction] of flanges) {
    // Left at the leg's full length, so that a fraction of 0.5 lands halfway along it.
    const along = vec(points[leg + 1]).sub(vec(points[leg]))
    const at = toward(points[leg], along, fraction)
    b.add(drum(1.9 * radius, 0.025, 10, at, along), material)
    for (const bolt of boltCircle(1.55 * radius, 0.008, 0.045)) b.add(orientAlong(bolt, at, along), material)
  }
}

/** Six upright bolts round the origin. */
export function boltCircle(circle: number, radius: number, length: number): BufferGeometry[] {
  // They stand in the plane y = 0, 60 degrees apart; `pipeRun` then turns each to the pipe's
  // direction.
  return times(6, k => drum(radius, length, 6, around((TAU * k) / 6, circle)))
}

export function valveWheel(b: CellarBuilder, centre: Place, axis: Place, r = 0.12): void {
  // The wheel is made round the origin with y as its axle, and each part is turned and moved the
  // same way afterwards, which keeps them together.
  const spokes = times(5, k => beamBetween(ORIGIN, around((TAU * k) / 5, r), 0.06 * r, 0.05 * r, 4))
  for (const part of [hoop(r, 0.11 * r, 5, 16, ORIGIN), drum(0.18 * r, 0.25 * r, 8, ORIGIN), ...spokes])
    b.add(orientAlong(part, centre, axis), M.wheel())
}

export function tryCock(b: CellarBuilder, at: Place, direction: Place, length = 0.07): void {
  const end = toward(at, direction, length)
  b.beam(at, end, 0.012, M.brass())
  b.add(block(0.03, 0.03, 0.03, end), M.brass())
  // The handle follows the world's axes, whatever way the cock points.
  b.box(0.008, 0.06, 0.008, end.x, end.y, end.z, M.brass())
}

export function around(angle: number, distance: number): Place {
  // Angle 0 lies on +x, a quarter turn on +z.
  return [distance * Math.cos(angle), 0, distance * Math.sin(angle)]
}
