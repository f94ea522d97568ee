// The chopping block, with the axe left in it among split wood and chips.

import { type BufferGeometry, type Group, Vector3 } from 'three'
import { ramp, TAU } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import { displaceVertices } from '../../final'
import {
  around,
  bricMatte,
  type Collector,
  finishBricModel,
  flatPlane,
  flatShape,
  jitter,
  BRIC_MATERIALS as M,
  mapUv,
  ON_GROUND,
  placeMatrix,
  QUARTER,
  type SubAssembly,
  slab,
  subAssembly,
  times,
} from '../kit'

/**
 * FACES serves both the log and the bare patches, which are fitted to its flat sides.
 */
const [RADIUS, TOP, FACES] = [0.27, 0.46, 11]
/** The poll at −x, the bearded edge at +x. */
// biome-ignore format: an outline
const AXE_HEAD: Profile = [
  [-0.045, -0.03], [-0.02, -0.038], [0.025, -0.037], [0.06, -0.024], [0.1, -0.042], [0.134, -0.074], [0.147, -0.04],
  [0.152, 0], [0.149, 0.038], [0.14, 0.066], [0.1, 0.045], [0.06, 0.025], [0.025, 0.035], [-0.02, 0.035], [-0.045, 0.028],
]

export function buildChoppingBlock(parts: Collector): Group {
  const { R } = parts
  // The quarter turn stands the log upright and half of TOP lifts its foot to 0. Without slant or
  // jitter its sides stay flat and regular, as addBarePatch needs.
  subAssembly(parts)
    .log(TOP, RADIUS, { n: FACES, slant: 0, jit: 0, bark: M.bark() })
    .put(placeMatrix(0, 0, QUARTER, 0, TOP / 2, 0))
  for (let k = 0; k < 14; k++) addCut(parts)
  // The added half aims at the middle of a face: face 0 gives 0.5 / 11 of a turn, about 16
  // degrees.
  for (const face of [0, 2, 3, 6, 8]) addBarePatch(parts, ((face + 0.5) / FACES) * TAU)
  plantAxe(parts)
  for (let k = 0; k < 7; k++) {
    // Before jitter the angles go from 0.8 to about 4.74, which leaves some 2.3 radians round the
    // block without logs.
    const [x, , z] = around(0.8 + (4.6 * k) / 7 + jitter(R, 0.4), 0.48 + 0.5 * R(), 0)
    laySplitLog(parts, 0.34 + 0.08 * R(), 0.085 + 0.03 * R(), x, z, 3 * R())
  }
  for (let k = 0; k < 26; k++) {
    const at = around(TAU * R(), 0.3 + 0.8 * R(), 0.003)
    parts.box(0.04 + 0.05 * R(), 0.006, 0.015 + 0.025 * R(), ...at, M.cut(), { ry: 3 * R() })
  }
  // At most 0.22 from the centre, so these chips stay on top of the block, whose flat sides are
  // about 0.259 away.
  for (let k = 0; k < 4; k++)
    parts.box(0.035, 0.005, 0.015, ...around(TAU * R(), 0.08 + 0.14 * R(), TOP + 0.003), M.cut(), {
      ry: 3 * R(),
    })
  return finishBricModel(parts, 'billot', { r: 0.4 })
}

/** A half or a wedge, resting on a split face or on its bark. */
export function laySplitLog(
  parts: Collector,
  length: number,
  radius: number,
  x: number,
  z: number,
  ry: number,
): void {
  const { R } = parts
  const [part, a0] = [R() < 0.5 ? 0.5 : 0.3, TAU * R()]
  // The first roll brings the cut at a0 to 1.5π, level, so the log lies on that face. The second
  // brings the middle of the bark to π, straight down. With a0 = 1 and part = 0.5 the middle is at
  // 2.571, the roll is 0.571 and the sum is π.
  const roll = R() < 0.7 ? 1.5 * Math.PI - a0 : Math.PI - (a0 + part * Math.PI)
  subAssembly(parts)
    .log(length, radius, { part, a0 })
    .put(placeMatrix(roll + jitter(R, 0.08), ry, 0, x, 0, z), ON_GROUND)
}

/** A dark slit, and the fresh sliver beside it. */
function addCut(parts: Collector): void {
  const { R } = parts
  // The square root spreads the cuts evenly over the disc; without it they would crowd at the
  // centre.
  const [yaw, distance, angle, length, width] = [
    Math.PI * R(),
    0.15 * Math.sqrt(R()),
    TAU * R(),
    0.03 + 0.08 * R(),
    0.002 + 0.004 * R(),
  ]
  const place = placeMatrix(0, yaw, 0, ...around(angle, distance, TOP))
  parts.add(
    flatPlane(length, width).translate(0, 0.0015, 0).applyMatrix4(place),
    bricMatte('entaille', '#1e140c'),
  )
  // Centred 1.2 widths away and 1.4 wide, the sliver starts at 0.5 widths, just where the slit
  // ends. It also lies slightly lower, so the two never share a plane.
  parts.add(
    flatPlane(0.8 * length, 1.4 * width)
      .translate(0, 0.0012, 1.2 * width)
      .applyMatrix4(place),
    M.cut(),
    { tint: [1.15, 1.1, 1] },
  )
}

function addBarePatch(parts: Collector, angle: number): void {
  const { R } = parts
  // At most 0.12 wide, which fits on a face about 0.152 across.
  const [w, h] = [0.06 + 0.06 * R(), 0.04 + 0.07 * R()]
  // biome-ignore format: an outline
  const patch = flatShape([
    [-w / 2, 0], [w / 2, 0], [w * (0.2 + 0.3 * R()), -h], [-w * (0.1 + 0.3 * R()), -h * (0.5 + 0.5 * R())], [-w / 2, -0.2 * h],
  ])
  // The distance to the middle of a flat side is RADIUS * cos(π / 11), about 0.259; the extra
  // 0.0015 keeps the patch from flickering against the bark.
  parts.add(
    patch.translate(0, TOP, RADIUS * Math.cos(Math.PI / FACES) + 0.0015).rotateY(angle - QUARTER),
    M.cut(),
    { dark: 0.8 },
  )
}

function plantAxe(parts: Collector): void {
  const axe = subAssembly(parts)
  addAxe(axe)
  const place = placeMatrix(0, -0.5, 0.52)
  // Solves for the position that puts the middle of the edge, at y = -0.152 in the axe's own
  // frame, 0.03 below the top. It works because place is still a pure rotation here.
  place.setPosition(new Vector3(-0.04, TOP - 0.03, -0.06).sub(new Vector3(0, -0.152, 0).applyMatrix4(place)))
  axe.put(place)
  const [a, b] = [-0.058, 0.056].map(x => new Vector3(x, -0.117, 0).applyMatrix4(place).setY(TOP + 0.002))
  // Must come before the lerp below, which overwrites a. The slot reaches 0.01 past the blade at
  // each end.
  const slot = flatPlane(a.distanceTo(b) + 0.02, 0.012).rotateY(Math.atan2(a.z - b.z, b.x - a.x))
  parts.add(slot.translate(...a.lerp(b, 0.5).toArray()), M.dark())
}

/** The handle along +x, the edge down. */
function addAxe(axe: SubAssembly): void {
  axe.add(axeHeadGeometry(), M.axe(), { dark: 0.75 })
  // Runs from -0.05 to 0.72. The sine bows the handle by up to 0.012, and past 0.6 its end droops.
  const along = times(12, k => -0.05 + 0.07 * k)
  const handle = along.map(x => [
    x,
    -0.0025 + 0.012 * Math.sin((Math.PI * x) / 0.72) - 0.12 * Math.max(0, x - 0.6),
    0,
  ])
  axe.tube(
    handle,
    along.map(x => (x < 0.06 ? 0.0105 : x > 0.64 ? 0.0125 : 0.0112)),
    6,
    M.handle(),
    { flat: 1.4, dark: 0.8 },
  )
  axe.box(0.003, 0.026, 0.016, -0.0505, -0.0025, 0, M.iron())
}

function axeHeadGeometry(): BufferGeometry {
  // The slab is 1 thick, so the factor is the thickness itself: 0.042 at the poll, thinning
  // towards the edge.
  const head = displaceVertices(slab(AXE_HEAD, 1), v =>
    v.setZ(v.z * (0.042 - 0.035 * ramp((v.x - 0.03) / 0.12))),
  )
  // The uvs read the outline's own coordinates, so they come before the turn that points the edge
  // down.
  return mapUv(head, ({ x, y }) => [(x + 0.045) / 0.197, (y + 0.075) / 0.15]).rotateZ(-QUARTER)
}
