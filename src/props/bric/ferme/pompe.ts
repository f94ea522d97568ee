// A green cast-iron hand pump on its stone, dripping into a plank trough.

import { type Group, SphereGeometry } from 'three'
import { TAU } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import { displaceVertices } from '../../final'
import {
  around,
  bricParts,
  bricSurface,
  type Collector,
  finishBricModel,
  flatPlane,
  hoop,
  BRIC_MATERIALS as M,
  paintedIronTex,
  pin,
  placeMatrix,
  putZincBucket,
  revolveProfile,
  SIDES,
  Z_AXIS,
} from '../kit'

/** The two rings at 0.34 and 0.92 carry the flutes. */
// biome-ignore format: a profile
const COLUMN: Profile = [
  [0.15, 0.2], [0.152, 0.235], [0.112, 0.255], [0.1, 0.32], [0.1, 0.34], [0.096, 0.92], [0.096, 0.94], [0.112, 0.97],
  [0.117, 1.05], [0.1, 1.08], [0.088, 1.11], [0.05, 1.155], [0, 1.165],
]
/**
 * The column is turned with twice as many segments, so its vertices fall by turns on a crest and
 * in a hollow. With no vertex between them, that is the fewest that can show the flutes.
 */
const FLUTES = 12
// biome-ignore format: paths
const PATHS = {
  spout: [[0, 0.88, -0.06], [0, 0.9, -0.28], [0, 0.86, -0.48], [0, 0.79, -0.55]],
  handle: [[0, 1.17, -0.06], [0, 1.2, 0.1], [0, 1.31, 0.42], [0, 1.41, 0.76]],
  trickle: [[0, 0.78, -0.55], [0.002, 0.72, -0.555], [0, 0.61, -0.556]],
}
/**
 * The trough's inner face on the pump side is at -0.78 + 0.24 - 0.015 = -0.555, and the trickle
 * lands at -0.556. Moving the trough away from the spout would let the water miss it.
 */
const TROUGH_Z = -0.78
/**
 * Boards 0.145 high at these centres leave a gap of 0.005 and put the rim at 0.6575, above the
 * water at 0.61.
 */
const COURSES = [0.435, 0.585]

export function buildHandPump(): Group {
  const parts = bricParts(4700)
  parts.box(1, 0.2, 1, 0, 0.1, 0, M.stone(), { uv: 2 })
  addPump(parts)
  addTrough(parts)
  // The water stops 0.015 short of the boards all round. The ring of the drip is laid 0.002 above
  // it so that it shows.
  parts.add(flatPlane(1.54, 0.42).translate(0, 0.61, TROUGH_Z), M.water(), { dark: 0.9 })
  parts.tube(PATHS.trickle, [0.007, 0.006, 0.008], 4, M.water())
  parts.add(hoop(0.03, 0.004, 0.612, 3, 10).translate(0, 0, -0.556), M.water())
  putZincBucket(parts, { fill: 0.21, bail: 1.3 }, placeMatrix(0, 0.8, 0, 0.3, 0.2, 0.28))
  return finishBricModel(parts, 'pompe', { box: [2.2, 1.5] })
}

function addPump(parts: Collector): void {
  const iron = bricSurface('final:bric:fonte', paintedIronTex, { roughness: 0.6, metalness: 0.35 })
  const column = displaceVertices(revolveProfile(COLUMN, 2 * FLUTES), v => {
    // Only the rings at 0.34 and 0.92 lie within these limits. The neighbours at 0.32 and 0.94
    // stay round, so the flutes end cleanly against the mouldings.
    const k = v.y > 0.33 && v.y < 0.93 ? 1 + 0.07 * Math.cos(FLUTES * Math.atan2(v.z, v.x)) : 1
    v.set(v.x * k, v.y, v.z * k)
  })
  parts.add(column, iron)
  // The bolts are 0.03 high and centred on 0.25, so they stand on the flange, whose top edge is at
  // 0.235.
  for (let k = 0; k < 6; k++)
    parts.cyl(0.013, 0.013, 0.03, 6, ...around((TAU * k) / 6 + 0.3, 0.13, 0.25), M.iron())
  parts.tube(PATHS.spout, [0.042, 0.037, 0.034, 0.037], 8, iron)
  for (const side of SIDES) parts.box(0.012, 0.13, 0.05, 0.03 * side, 1.16, 0.1, iron)
  // The pin goes through both cheeks at the handle's second point, y 1.2 and z 0.1. The rod after
  // it meets the handle's first point at 1.17. Change PATHS.handle and these have to follow.
  parts.add(pin('x', 0.008, 0.1, 0, 1.2, 0.1), M.iron())
  parts.cyl(0.008, 0.008, 0.08, 6, 0, 1.13, -0.06, M.iron())
  parts.tube(PATHS.handle, [0.017, 0.02, 0.018, 0.016], 6, iron)
  parts.add(new SphereGeometry(0.03, 7, 5).scale(1, 1, 1.4).translate(0, 1.42, 0.79), iron)
}

function addTrough(parts: Collector): void {
  const [near, far] = [TROUGH_Z - 0.24, TROUGH_Z + 0.24]
  // By default the 0.145 side of a board stands upright, as the walls need. With z as up the width
  // lies across the trough for the floor, and the legs, which are vertical, get a direction that
  // is not their own.
  const [onEdge, flat] = [{ y1: 1 }, { y1: 1, up: Z_AXIS }]
  for (const z of [near, far])
    for (const y of COURSES) parts.plank([-0.8, y, z], [0.8, y, z], 0.145, 0.03, onEdge)
  for (const z of [-0.94, TROUGH_Z, -0.62]) parts.plank([-0.8, 0.36, z], [0.8, 0.36, z], 0.155, 0.03, flat)
  for (const x of [-0.8, 0.8])
    for (const y of COURSES) parts.plank([x, y, near], [x, y, far], 0.145, 0.03, onEdge)
  for (const x of [-0.55, 0.55]) {
    parts.box(0.04, 0.31, 0.52, x, 0.51, TROUGH_Z, M.rust(), { tint: [0.45, 0.4, 0.38] })
    // The legs stop at 0.345, the underside of the floor boards.
    for (const z of [TROUGH_Z - 0.2, TROUGH_Z + 0.2]) parts.plank([x, 0, z], [x, 0.345, z], 0.08, 0.08, flat)
  }
}
