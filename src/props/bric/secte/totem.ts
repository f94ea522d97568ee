// The sect's totem: a dead trunk with skulls nailed up its front, the emblem, ribbons on a crossbar, antlers.

import { ConeGeometry, type Group, PlaneGeometry, Vector3 } from 'three'
import { lerp, TAU } from '../../../shared/maths'
import { UP } from '../../../shared/space'
import { displaceVertices } from '../../final'
import {
  addCandles,
  around,
  bricParts,
  type Collector,
  finishBricModel,
  jitter,
  longBone,
  BRIC_MATERIALS as M,
  oldBoneMaterial,
  pin,
  placeBricMesh,
  placeMatrix,
  placeSkull,
  pointAlong,
  ribbonMaterial,
  ribbonShade,
  SIDES,
  sectSignMaterial,
  shifted,
  solidEarthMaterial,
  times,
  vec,
  X_AXIS,
} from '../kit'

/**
 * The foot is sunk 0.15 below the ground and the top comes to -0.15 + 4.35 = 4.2, the y1 given to
 * the trunk's tube. Each section is 0.3625 high.
 */
const [FOOT, LENGTH, SECTIONS] = [-0.15, 4.35, 12]
const CROSSBAR = 3.4
// biome-ignore format: height, heading, length
const STUBS = [[2.2, 2.3, 0.22], [3.05, -0.6, 0.18], [1, 0.9, 0.16]]
const SKULLS = [1.22, 1.398, 1.576]

/** The trunk at a height: its axis, its radius, the z of its front. */
type Trunk = (height: number) => { axis: Vector3; x: number; r: number; front: number }

/**
 * The trunk has to come first: it returns the function by which skulls, sign, crossbar and antlers
 * find its crooked surface. They all draw from parts.R, so changing the order of the calls changes
 * the random shapes.
 */
export function buildTotem(): Group {
  const parts = bricParts(4400)
  const { R } = parts
  const trunk = addTrunk(parts)
  const mound = displaceVertices(new ConeGeometry(0.55, 0.12, 12, 2), v =>
    v.setY(v.y + 0.015 * Math.sin(13 * v.x + 9 * v.z)),
  )
  parts.add(mound.translate(0, 0.05, -0.04), solidEarthMaterial(), { dark: 0.7, uv: 2 })
  addSkulls(parts, trunk)
  addSign(parts, trunk)
  addCrossbar(parts, trunk)
  const { x, front } = trunk(3.75)
  placeBricMesh(parts, 'ramure', placeMatrix(0, 0, 0, x, 3.58, front + 0.02))
  parts.add(pin('z', 0.008, 0.18, x, 3.78, front - 0.05), M.iron())
  addCandles(
    parts,
    times(9, k => [0.45 * Math.cos((TAU * k) / 9), 0.45 * Math.sin((TAU * k) / 9), 0.02, 0.1 + 0.25 * R()]),
  )
  // The second end is the first moved 0.3 in a random direction with no change of height, so the
  // bones lie level at 0.022.
  for (let k = 0; k < 6; k++) {
    const from = around(TAU * R(), 0.3 + 0.45 * R(), 0.022)
    parts.addAll(longBone(from, shifted(from, ...around(TAU * R(), 0.3, 0)), 0.012), oldBoneMaterial(), {
      dark: 0.7,
    })
  }
  return finishBricModel(parts, 'totem', { r: 0.3 })
}

/**
 * The returned function closes over the very points and radii that were drawn, jitter included, so
 * what is attached follows the actual trunk and not an ideal one.
 */
function addTrunk(parts: Collector): Trunk {
  const stations = times(SECTIONS + 1, k => k / SECTIONS)
  const points = stations.map(u => [
    0.16 * Math.sin(3.4 * u + 0.4) + 0.03 * Math.sin(11 * u),
    FOOT + LENGTH * u,
    0.1 * Math.cos(2.6 * u) - 0.1 + 0.03 * Math.sin(7.5 * u),
  ])
  // Tapers from 0.21 to 0.14, with stations 1, 5 and 9 swollen by 14 per cent as knots. At station
  // 1 that gives 0.204 × 1.14 = 0.233 before jitter.
  const radii = stations.map(
    (u, k) => (0.21 - 0.07 * u) * (1 + (k % 4 === 1 ? 0.14 : 0) + jitter(parts.R, 0.06)),
  )
  parts.tube(points, radii, 10, M.dead(), { y1: 4.2, uv: [2, 7] })
  // Expects heights from FOOT to the top at 4.2. For 3.4, u is 0.816 and 12u is 9.79, so the
  // radius lies 0.79 of the way from station 9 to station 10. The front is the -z side.
  const trunk: Trunk = height => {
    const u = (height - FOOT) / LENGTH
    // At the very top the floor gives 12, and k + 1 would run past the last radius. Holding k at
    // 11 makes the blend end on station 12.
    const k = Math.min(SECTIONS - 1, Math.floor(SECTIONS * u))
    const [axis, r] = [pointAlong(points, u), lerp(radii[k], radii[k + 1], SECTIONS * u - k)]
    return { axis, x: axis.x, r, front: axis.z - r }
  }
  for (const [height, heading, length] of STUBS) {
    const { axis, r } = trunk(height)
    // The stub starts at 0.6 of the radius, inside the wood, so its open end is hidden. Lengths
    // are measured along the slanting direction, which rises 0.35 for each 1 outwards.
    parts.tube(
      [0.6 * r, r + length].map(out =>
        vec(around(heading, 1, 0.35))
          .setLength(out)
          .add(axis),
      ),
      [0.05, 0.03],
      6,
      M.dead(),
    )
  }
  return trunk
}

function addSkulls(parts: Collector, trunk: Trunk): void {
  const { R } = parts
  for (const [k, y] of SKULLS.entries()) {
    const { x, front } = trunk(y + 0.09)
    // The turn about y is drawn first although placeMatrix takes the one about x first. Tidying
    // the order would hand the draws to other axes.
    const [ry, rx, rz] = [jitter(R, 0.35), jitter(R, 0.15), jitter(R, 0.12)]
    placeSkull(parts, placeMatrix(rx, ry, rz, x, y, front - 0.075), {
      open: k === 1,
      tint: [0.92, 0.88, 0.8],
    })
    parts.add(pin('z', 0.006, 0.2, x, y + 0.12, front - 0.1, 5), M.iron())
  }
}

function addSign(parts: Collector, trunk: Trunk): void {
  const y = 2.42
  const { x, front } = trunk(y)
  parts.box(0.62, 0.62, 0.04, x, y, front - 0.02, sectSignMaterial(), { rz: 0.05 })
  // Using the side with opposite signs for x and y puts the two nails in diagonally opposite
  // corners.
  for (const side of SIDES)
    parts.add(pin('z', 0.008, 0.06, x + 0.27 * side, y - 0.27 * side, front - 0.045), M.iron())
}

function addCrossbar(parts: Collector, trunk: Trunk): void {
  const [{ R }, { x, front }] = [parts, trunk(CROSSBAR)]
  const [a, b] = SIDES.map(side => new Vector3(x + 0.55 * side, CROSSBAR + 0.02 * side, front - 0.035))
  parts.branch(a, b, 0.04, 0.032, { bend: 0.03, uv: [1, 3] })
  parts.lash([x, CROSSBAR, front - 0.025], X_AXIS, UP, 0.05)
  const cloth = ribbonMaterial('final:bric:rubans-vent', CROSSBAR, 1.1)
  for (let k = 0; k < 13; k++) {
    // Knots sit in the middle of thirteen equal shares, from 0.04 to 0.96 of the bar, so none
    // hangs on an end.
    const [knot, length] = [vec(a).lerp(b, (k + 0.5) / 13), 0.3 + 0.5 * R()]
    // Moved down by half its length so that the top edge is at y = 0. The sideways sway below is
    // multiplied by y and therefore leaves the knotted edge where it is.
    const ribbon = new PlaneGeometry(0.05 + 0.04 * R(), length, 1, 5).translate(0, -length / 2, 0)
    displaceVertices(ribbon, v => v.set(v.x + v.y * jitter(R, 0.04), v.y, 0.015 * Math.sin(6 * v.y + k)))
    // Even ribbons hang 0.04 before the bar's line and odd ones 0.03 behind it, so that neighbours
    // overlap without cutting through each other.
    parts.add(
      ribbon.rotateY(jitter(R, 0.8)).translate(knot.x, knot.y - 0.03, knot.z - 0.04 + 0.07 * (k % 2)),
      cloth,
      ribbonShade(k),
    )
  }
}
