// The hen house on its legs, its wire run, and the one hen that is left.

import { ConeGeometry, CylinderGeometry, type Group, PlaneGeometry, SphereGeometry, Vector3 } from 'three'
import { lerp, TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import type { ModelInfo, Triple } from '../../../world/types'
import { displaceVertices } from '../../final'
import {
  around,
  bricCardMaterial,
  bricColorMaterial,
  bricParts,
  type Collector,
  corrugatedSheet,
  facingQuad,
  featherTex,
  finishBricModel,
  flatPlane,
  hexWireMaterial,
  jitter,
  liquidDisc,
  lump,
  BRIC_MATERIALS as M,
  placeMatrix,
  poolGeometry,
  QUARTER,
  RAW,
  remapUv,
  SIDES,
  shifted,
  times,
  vec,
  X_AXIS,
  Z_AXIS,
} from '../kit'

/**
 * Assembles one prop by passing a single collector through a chain of helpers, each of which adds
 * its planks, branches and meshes, until finishBricModel turns the result into a group. The house
 * is centred on the origin, with the pop hole and the wire run towards negative z and the nest box
 * towards positive z. The heights and half depth set here shape the walls and roof, but many
 * literal coordinates further down are fitted to them and have to be moved by hand if they change.
 */
const [FLOOR, EAVES, GABLE, HALF_DEPTH] = [0.6, 1.5, 0.36, 0.52]
/**
 * The roof's slope, about 34.7 degrees. The end walls narrow by the same ratio of GABLE to
 * HALF_DEPTH, so their boards follow the sheets.
 */
const PITCH = Math.atan2(GABLE, HALF_DEPTH)
/**
 * Centre heights of the wall boards, from 0.69 to 1.81. Boards are 0.13 high on a step of 0.14,
 * which leaves a 1 cm gap. The last centre has to stay below EAVES + GABLE, 1.86, or its half
 * length in addHouse would turn negative.
 */
const COURSES = times(9, k => 0.69 + 0.14 * k)
/** The three fenced sides; the fourth is the way in. */
// biome-ignore format: walls
const RUN: NonNullable<ModelInfo['segs']> = [[-0.8, -0.55, -0.8, -2.4], [-0.8, -2.4, 0.9, -2.4], [0.9, -2.4, 0.9, -1.4]]
const TIMBER = { y1: 2 }
/**
 * For planks that run at right angles to x and are broad along it, such as the ramp and the nest
 * box lid.
 */
const ACROSS = { ...TIMBER, up: X_AXIS }
const ALONG = { ...TIMBER, up: Z_AXIS }

const featherMaterial = () => bricCardMaterial('final:bric:plume', featherTex())

export function buildChickenCoop(): Group {
  const parts = bricParts(4200)
  addHouse(parts)
  addRoof(parts)
  addPopHole(parts)
  addNestBox(parts)
  // The same RUN is handed to finishBricModel as `segs` below, so the drawn fence and the declared
  // segments stay in step.
  for (const side of RUN) addWireFence(parts, side)
  addFurnishings(parts)
  // Draws from parts.R before the hen does, so a changed number of draws here also moves the
  // feathers around her.
  addLitter(parts)
  addDeadHen(parts, -0.3, -1.75, parts.R)
  return finishBricModel(parts, 'poulailler', { box: [1.7, 1.15], low: true, segs: RUN })
}

function addHouse(parts: Collector): void {
  for (const x of [-0.76, 0.76])
    for (const z of [-0.48, 0.48]) parts.plank([x, 0, z], [x, EAVES, z], 0.07, 0.07, ALONG)
  for (const z of times(8, k => -0.455 + 0.13 * k))
    parts.plank([-0.8, FLOOR, z], [0.8, FLOOR, z], 0.125, 0.022, ALONG)
  for (const z of [-0.531, 0.531]) {
    for (const y of COURSES.filter(y => y < EAVES)) {
      const course = (from: number, to: number) => parts.plank([from, y, z], [to, y, z], 0.13, 0.022, TIMBER)
      // Only the courses at 0.69 and 0.83 on the run side are split. They stop at x = 0.26 and
      // start again at 0.54, which leaves the opening that addPopHole frames.
      const popHole = z < 0 && y < 0.95
      course(-0.8, popHole ? 0.26 : 0.8)
      if (popHole) course(0.54, 0.8)
    }
  }
  for (const x of [-0.811, 0.811]) {
    for (const y of COURSES) {
      // Below the eaves the ratio exceeds 1 and is held at full depth. Above, it shrinks towards
      // the ridge: at y = 1.67 it is 1 - 0.17 / 0.36 = 0.53, so the half length is 0.27.
      const half = HALF_DEPTH * Math.min(1, 1 - (y - EAVES) / GABLE)
      parts.plank([x, y, -half], [x, y, half], 0.13, 0.022, TIMBER)
    }
  }
}

function addRoof(parts: Collector): void {
  // How far the slope falls over the 0.14 that the roof reaches past the wall, from z = 0.52 to
  // 0.66: about 0.097. Without it the rafters would lie flatter than the sheets.
  const drop = 0.14 * Math.tan(PITCH)
  parts.plank([-0.92, 1.88, 0], [0.92, 1.88, 0], 0.08, 0.04, TIMBER)
  // Centred 0.035 under EAVES, so that their tops are level with the tops of the corner posts.
  for (const z of [-0.48, 0.48]) parts.plank([-0.8, 1.465, z], [0.8, 1.465, z], 0.07, 0.07, TIMBER)
  for (const x of [-0.78, 0, 0.78])
    for (const side of SIDES)
      parts.plank([x, 1.88, 0], [x, EAVES - drop + 0.02, 0.66 * side], 0.06, 0.045, TIMBER)
  for (const side of SIDES) {
    const sheet = corrugatedSheet(1.9, Math.hypot(0.66, GABLE + drop) + 0.04, 16)
    // The height is the midpoint between the ridge, 1.86, and the overhanging edge, 1.5 - drop,
    // raised by 0.07 to clear the rafters.
    parts.add(sheet.rotateX(side * PITCH).translate(0, (3.36 - drop) / 2 + 0.07, 0.33 * side), M.rust(), {
      uv: [3, 2],
      y1: 2.1,
    })
  }
  // A half cylinder whose open side faces down once turned, so that it caps the joint between the
  // two sheets.
  parts.add(
    new CylinderGeometry(0.06, 0.06, 1.9, 6, 1, true, 0, Math.PI).rotateZ(QUARTER).translate(0, 1.9, 0),
    M.rust(),
    { y1: 2.1 },
  )
}

/** With its slide raised, and the ramp down into the run. */
function addPopHole(parts: Collector): void {
  for (const x of [0.26, 0.54]) parts.plank([x, FLOOR, -0.552], [x, 0.98, -0.552], 0.04, 0.02, ACROSS)
  parts.plank([0.24, 0.97, -0.552], [0.56, 0.97, -0.552], 0.04, 0.02, TIMBER)
  // Set just behind the inner face of the boards and slightly taller than the gap, so the opening
  // reads as a dark inside.
  parts.add(facingQuad(0.28, 0.33).translate(0.4, 0.78, -0.515), M.dark())
  // Hangs in front of the runners and starts at 0.99, the top of the crosspiece, which leaves the
  // hole open.
  parts.plank([0.4, 0.99, -0.572], [0.4, 1.3, -0.572], 0.26, 0.02, ACROSS)
  const [top, foot] = [new Vector3(0.4, 0.61, -0.56), new Vector3(0.4, 0.015, -1.34)]
  parts.plank(top, foot, 0.24, 0.02, ACROSS)
  // Dividing by 6 keeps the five cleats off both ends of the ramp. `lerp` changes the vector it is
  // called on, so calling it on `top` itself would carry each cleat's shift into the next.
  for (const cleat of times(5, k => vec(top).lerp(foot, (k + 1) / 6)))
    parts.plank(shifted(cleat, -0.11, 0.02, 0), shifted(cleat, 0.11, 0.02, 0), 0.018, 0.02, TIMBER)
}

function addNestBox(parts: Collector): void {
  parts.plank([-0.05, 0.78, 0.712], [0.55, 0.78, 0.712], 0.3, 0.022, ALONG)
  parts.plank([-0.05, 0.9, 0.872], [0.55, 0.9, 0.872], 0.24, 0.022, TIMBER)
  for (const x of [-0.05, 0.55]) parts.plank([x, 0.91, 0.542], [x, 0.91, 0.872], 0.26, 0.022, TIMBER)
  parts.plank([0.25, 1.11, 0.562], [0.25, 1.03, 0.902], 0.64, 0.02, ACROSS)
  for (const x of [0.05, 0.45]) parts.box(0.03, 0.004, 0.12, x, 1.115, 0.602, M.iron(), { rx: -0.2 })
}

function addWireFence(parts: Collector, [ax, az, bx, bz]: readonly number[]): void {
  const at = (t: number, y: number): Triple => [lerp(ax, bx, t), y, lerp(az, bz, t)]
  const length = Math.hypot(bx - ax, bz - az)
  // Turning about y sends the plane's x axis towards negative z for a positive angle, hence az -
  // bz and not the reverse.
  const wire = new PlaneGeometry(length, 1).rotateY(Math.atan2(az - bz, bx - ax)).translate(...at(0.5, 0.52))
  parts.add(
    remapUv(wire, (u, v) => [3.2 * length * u, 3.2 * v]),
    hexWireMaterial(),
  )
  parts.branch(at(0, 1.04), at(1, 1.04), 0.022, 0.02, { bend: 0.015, uv: [1, 2 * length] })
  parts.plank(at(0, 0.06), at(1, 0.06), 0.12, 0.02, TIMBER)
  // Posts stand about 0.9 apart, both ends included: a side of 1.85 gets two bays and three posts.
  // A side must be at least 0.45 long, or `bays` is 0 and the division below gives NaN.
  const bays = Math.round(length / 0.9)
  for (let k = 0; k <= bays; k++)
    parts.branch(at(k / bays, -0.05), at(k / bays, 1.1), 0.035, 0.03, { bend: 0.02, uv: [1, 2] })
}

/** The perch, the water dish, the feed board. */
function addFurnishings(parts: Collector): void {
  const [a, b] = [new Vector3(-0.55, 0.45, -1.3), new Vector3(0.4, 0.47, -1.9)]
  parts.branch(a, b, 0.02, 0.018, { bend: 0.03, uv: [1, 3] })
  for (const { x, z } of [a, b]) parts.branch([x, 0, z], [x, 0.5, z], 0.022, 0.02, { bend: 0.04 })
  parts.cyl(0.16, 0.14, 0.05, 12, 0.5, 0.025, -1, M.zinc(), { open: true, two: true })
  parts.add(liquidDisc(0.15, 0.035, { x: 0.5, z: -1, n: 12 }), M.water(), RAW)
  parts.plank([-0.5, 0.06, -0.85], [-0.05, 0.06, -0.85], 0.08, 0.1, TIMBER)
}

function addLitter(parts: Collector): void {
  const { R } = parts
  // Keeps x between -0.7 and 0.8 and z between -0.7 and -2.3, inside the wire. Each call takes two
  // draws, x first.
  const somewhere = (y: number): Triple => [-0.7 + 1.5 * R(), y, -0.7 - 1.6 * R()]
  for (let k = 0; k < 30; k++) {
    const at = somewhere(0.004)
    parts.add(
      lump(0.012 + 0.01 * R())
        .scale(1, 0.4, 1)
        .translate(...at),
      bricColorMaterial('fiente', '#d8d4c4'),
      { tint: R() < 0.5 ? [0.55, 0.52, 0.42] : undefined },
    )
  }
  for (let k = 0; k < 24; k++) {
    const feather = flatPlane(0.035, 0.07).applyMatrix4(
      placeMatrix(jitter(R, 0.7), TAU * R(), 0, ...somewhere(0.006)),
    )
    parts.add(feather, featherMaterial(), { two: true, tint: R() < 0.4 ? [0.7, 0.45, 0.25] : undefined })
  }
}

/** On its back, its legs in the air, its head in blood. */
function addDeadHen(parts: Collector, x: number, z: number, R: Generator): void {
  const [plumage, leg] = [
    bricColorMaterial('poule', '#d8d0c0', { roughness: 0.95 }),
    bricColorMaterial('patte', '#b8963c'),
  ]
  const at = (dx: number, y: number, dz: number): Triple => [x + dx, y, z + dz]
  // Rippled while still centred on the origin, so the pattern on the plumage doesn't depend on
  // where the hen is laid.
  const body = displaceVertices(new SphereGeometry(0.11, 8, 6).scale(1.35, 0.8, 0.9), v =>
    v.setY(v.y + 0.008 * Math.sin(30 * v.x)),
  )
  parts.add(body.translate(x, 0.08, z), plumage, { dark: 0.7 })
  parts.box(0.06, 0.012, 0.12, ...at(0.14, 0.11, 0), plumage, { rx: 0.5, dark: 0.75 })
  parts.tube(
    [at(-0.12, 0.09, 0), at(-0.2, 0.06, 0.04), at(-0.26, 0.03, 0.01)],
    [0.025, 0.02, 0.016],
    5,
    plumage,
    { dark: 0.7 },
  )
  parts.add(new SphereGeometry(0.03, 6, 4).translate(...at(-0.28, 0.03, 0.01)), plumage)
  parts.box(
    0.035,
    0.025,
    0.006,
    ...at(-0.28, 0.055, 0.01),
    bricColorMaterial('crete', '#8a1a12', { roughness: 0.6 }),
  )
  parts.add(
    new ConeGeometry(0.008, 0.025, 4).rotateZ(QUARTER).translate(...at(-0.315, 0.03, 0.01)),
    bricColorMaterial('bec', '#b89040'),
  )
  for (const side of SIDES) {
    const foot = at(0.05, 0.24, 0.05 * side)
    // Starts inside the body, whose top is near 0.17, so no gap shows at the hip.
    parts.tube([at(0.02, 0.12, 0.03 * side), foot], 0.005, 4, leg)
    for (const toe of [-0.015, 0, 0.015]) parts.tube([foot, shifted(foot, 0.02, 0.025, toe)], 0.003, 3, leg)
  }
  parts.add(
    poolGeometry(x - 0.18, z, 0.12, 0.09, 4291, { n: 14, dark: 0.35, h: 0.003, rot: 0.6 }),
    M.bloodPool(),
    RAW,
  )
  for (let k = 0; k < 14; k++) {
    // The height from `around` is dropped, since each feather takes its own between 0.006 and
    // 0.016 to keep overlapping ones from sharing a plane.
    const [dx, , dz] = around(TAU * R(), 0.1 + 0.4 * R(), 0)
    const place = placeMatrix(jitter(R, 0.6), TAU * R(), 0, ...at(dx, 0.006 + 0.01 * R(), dz))
    parts.add(flatPlane(0.04, 0.08).applyMatrix4(place), featherMaterial(), { two: true, dark: 0.85 })
  }
}
