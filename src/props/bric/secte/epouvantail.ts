// The scarecrow in the sect's robe, antlers on its hat and a crow on its arm. Cloth and straw move in the wind.

import {
  type BufferGeometry,
  CircleGeometry,
  ConeGeometry,
  CylinderGeometry,
  DoubleSide,
  type Group,
  Matrix4,
  SphereGeometry,
  TorusGeometry,
  type Vector3,
} from 'three'
import { saturate, TAU } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import { UP } from '../../../shared/space'
import type { Triple } from '../../../world/types'
import { displaceVertices } from '../../final'
import {
  around,
  type BricOptions,
  bricMatte,
  bricParts,
  bricTexturedMaterial,
  type Collector,
  cutOutMaterial,
  finishBricModel,
  flatPlane,
  flatShape,
  hoop,
  lump,
  BRIC_MATERIALS as M,
  patchedBricMaterial,
  placeBricMesh,
  placeMatrix,
  QUARTER,
  robeTex,
  SIDES,
  STRAW_SHADE,
  scatterTufts,
  sleeve,
  strawCardMaterial,
  strawTuftTex,
  subAssembly,
  type TuftOptions,
  tubeGeometry,
  vec,
  windSwayPatch,
} from '../kit'
import { addCrow } from './corbeau'

/**
 * The robe and the swaying straw use the same patch, and so share this key.
 */
const WIND_KEY = 'final:bric:tissu-vent'
const DOWN = [0, -1, 0]
/**
 * The centre height and radius of the head, used both to shape the sack and to lay the face on it.
 */
const HEAD = { y: 1.87, r: 0.135 }
/** The antlers are cut off at this height of their sculpture, and shrunk. */
const ANTLERS = { cut: 0.28, scale: 0.62 }
// biome-ignore format: an outline
const RAG: Profile = [
  [-0.06, 0], [0.06, 0], [0.05, -0.07], [0.066, -0.15], [0.03, -0.23], [0.042, -0.3], [0.004, -0.255], [-0.022, -0.31],
  [-0.038, -0.22], [-0.062, -0.14], [-0.046, -0.07],
]
// biome-ignore format: where straw comes through the robe, and which way
const HOLES = [
  [[0.2, 1.32, 0], [1, 0, 0]], [[-0.2, 1.45, 0.02], [-1, 0, 0]], [[0.1, 1.25, -0.15], [0.4, 0, -1]],
  [[-0.14, 0.62, -0.25], [-0.5, 0, -1]], [[0.27, 0.7, 0.05], [1, 0, 0.1]], [[0.08, 0.52, 0.27], [0.2, 0, 1]],
]

const robe = () =>
  patchedBricMaterial(
    'final:bric:robe-vent',
    () => bricTexturedMaterial(robeTex(), { roughness: 0.95, side: DoubleSide }),
    windSwayPatch,
    WIND_KEY,
  )
const swayingStraw = () =>
  patchedBricMaterial('final:bric:brins-vent', () => cutOutMaterial(strawTuftTex()), windSwayPatch, WIND_KEY)

/**
 * Every random piece draws from the same generator, so the order of these calls is part of how the
 * model looks.
 */
export function buildScarecrow(): Group {
  const parts = bricParts(3900)
  addCross(parts)
  addMound(parts)
  addRobe(parts)
  for (const side of SIDES) addArm(parts, side)
  // The collar's straw stands up out of the neck, so it replaces the downward direction that
  // `stuff` would give it.
  stuff(parts, sleeve(0.09, 0.12, 0.05, 10).translate(0, 1.67, 0.01), 42, { along: UP, lift: [0.3, 1.3] })
  addHead(parts)
  addFace(parts)
  addHat(parts)
  addLooseStraw(parts)
  // The perch is the top of the crossbar beyond the cuff: at x = -0.68 the bar's middle is near
  // 1.603 and its radius about 0.03, which makes 1.633. If the bar moves, this point must follow.
  addCrow(parts, [-0.68, 1.633, 0.085])
  return finishBricModel(parts, 'épouvantail', { r: 0.15 })
}

/**
 * The caller's options are spread after the defaults, so `tufts` can replace the direction and
 * `shade` the darkness. All straw added through here sways.
 */
function stuff(
  parts: Collector,
  surface: BufferGeometry,
  count: number,
  tufts: TuftOptions,
  shade?: BricOptions,
): void {
  parts.add(
    scatterTufts(surface, count, parts.R, { along: DOWN, skipDown: false, ...tufts }),
    swayingStraw(),
    { two: true, dark: 0.8, ...shade },
  )
}

/**
 * The bar runs at z = 0.085 because the radii of post and bar add up to about 0.08 there: it rests
 * against the back of the post instead of passing through it.
 */
function addCross(parts: Collector): void {
  parts.tube(
    [
      [0, -0.05, 0],
      [0.008, 1, 0.004],
      [0.014, 1.84, 0.008],
    ],
    [0.056, 0.05, 0.044],
    7,
    M.dead(),
    { y1: 2.2 },
  )
  parts.tube(
    [
      [-0.77, 1.6, 0.085],
      [0, 1.622, 0.085],
      [0.77, 1.594, 0.085],
    ],
    [0.03, 0.036, 0.029],
    6,
    M.dead(),
    { y1: 2.2 },
  )
  for (const turn of [0.75, -0.75, 0])
    parts.add(
      new TorusGeometry(0.06, 0.006, 3, 10).rotateY(QUARTER).rotateX(turn).translate(0, 1.615, 0.065),
      M.rope(),
    )
}

function addMound(parts: Collector): void {
  const { R } = parts
  // The cone is centred on its origin, so it is raised by 0.035 to bring its base to about ground
  // level and its top to about 0.075. The ripple depends on position alone, so vertices that share
  // a place move together and no crack opens.
  const mound = displaceVertices(new ConeGeometry(0.3, 0.08, 10, 2), v =>
    v.setY(v.y + 0.035 + 0.01 * Math.sin(19 * v.x + 13 * v.z)),
  )
  parts.add(mound, M.soil(), { dark: 0.7 })
  for (let k = 0; k < 4; k++) {
    const at = around(TAU * R(), 0.18 + 0.12 * R(), 0.02)
    parts.add(
      lump(0.03 + 0.025 * R())
        .scale(1.2, 0.7, 1)
        .translate(...at),
      M.stone(),
    )
  }
}

function addRobe(parts: Collector): void {
  const chest = [1.67, 1.56, 1.4, 1.22, 1.05].map(y => [0, y, 0.01])
  // One radius for each of the five heights in `chest`; the two lists must stay the same length.
  parts.tube(chest, [0.12, 0.165, 0.178, 0.168, 0.15], 10, robe(), { flat: 1.25, y1: 2, dark: 0.75 })
  // An open cylinder from the hem at 0.47 to the waist at 1.07, with 16 columns that the tearing
  // below relies on.
  const skirt = displaceVertices(
    new CylinderGeometry(0.17, 0.33, 0.6, 16, 5, true).translate(0, 0.77, 0),
    v => {
      const a = Math.atan2(v.z, v.x)
      // The seven large folds have no depth at the waist and reach 10% of the radius at the hem.
      // The thirteen small ones keep 4% all the way, so the waist is never quite smooth.
      const fold = 1 + 0.1 * Math.max(0, (1.07 - v.y) / 0.6) * Math.sin(7 * a + 1.3) + 0.04 * Math.sin(13 * a)
      // Rounding gives all vertices of a column the same number in spite of small float
      // differences, and the last % 16 makes -π and π both column 0. Otherwise the hem could split
      // where the cylinder closes.
      const column = Math.round(((a + Math.PI) / TAU) * 16) % 16
      // Only the lowest row, at 0.47, is under 0.48; the next is at 0.59. A hash of the column
      // moves it by -0.03 to 0.10, and column 0 gets exactly -0.03.
      const torn = v.y < 0.48 ? (Math.abs(Math.sin(12.9898 * column) * 43758.5) % 1) * 0.13 - 0.03 : 0
      v.set(v.x * 1.12 * fold, v.y + torn, v.z * 0.85 * fold + 0.01)
    },
  )
  parts.add(skirt, robe(), { y1: 2, dark: 0.6, two: true })
  parts.add(atWaist(hoop(0.165, 0.011, 0, 4, 14)), M.rope())
}

/**
 * Used for both the belt and the straw beneath it, so that they follow the same oval. The belt
 * comes out about 0.201 by 0.152, just outside the skirt's top of 0.190 by 0.145 even where a fold
 * adds 4%. The geometry passed in is itself changed.
 */
function atWaist(ring: BufferGeometry): BufferGeometry {
  return ring.scale(1.22, 1, 0.92).translate(0, 1.07, 0.01)
}

function addArm(parts: Collector, side: number): void {
  parts.add(wrinkledSleeve(side), robe(), { y1: 2, dark: 0.7, two: true })
  const rag = displaceVertices(flatShape(RAG), v => v.setZ(0.015 * Math.sin(14 * v.y) + 0.3 * v.x * v.y))
  // The outline has its top edge at y = 0, so the rag hangs down from 1.49, about the underside of
  // the sleeve.
  parts.add(rag.rotateY(0.25 * side).translate(0.4 * side, 1.49, 0.095), robe(), {
    y1: 2,
    dark: 0.65,
    two: true,
  })
  // A disc closing the sleeve's mouth, turned to face outwards. It is not drawn itself and only
  // serves as the surface the straw grows from.
  const cuff = (radius: number, segments: number, stretch: number, y: number) =>
    new CircleGeometry(radius, segments)
      .rotateY(side * QUARTER)
      .scale(1, stretch, 1)
      .translate(0.6 * side, y, 0.08)
  // Two layers: ten short tufts tinted red, then the longer plain straw that points outwards and
  // slightly down.
  stuff(
    parts,
    cuff(0.07, 6, 1.25, 1.53),
    10,
    { len: [0.06, 0.12], lift: [0.9, 1.4] },
    { dark: 0.7, tint: [0.62, 0.14, 0.1] },
  )
  stuff(parts, cuff(0.06, 7, 1.2, 1.555), 32, {
    along: [side, -0.35, 0],
    len: [0.08, 0.17],
    lift: [0.4, 1.4],
  })
}

/** It sags under the bar, and is frayed at the cuff. */
function wrinkledSleeve(side: number): BufferGeometry {
  // Seven points from the shoulder at 0.13 to the cuff at 0.61. The radius list below needs one
  // entry for each.
  const axis = [1.61, 1.603, 1.596, 1.588, 1.578, 1.568, 1.56].map((y, k) => [
    side * (0.13 + 0.08 * k),
    y,
    0.08,
  ])
  const tube = tubeGeometry(axis, [0.085, 0.087, 0.088, 0.09, 0.092, 0.094, 0.097], 12, {
    flat: 1.25,
    caps: false,
  })
  return displaceVertices(tube, v => {
    // Runs from 0 at the shoulder to 1 at the cuff, since 0.13 + 0.48 = 0.61. It is clamped, so
    // vertices slightly past either end stay in range.
    const out = saturate((Math.abs(v.x) - 0.13) / 0.48)
    // A straight line standing in for the tube's axis, from 1.61 down to 1.56. It must follow any
    // change to `axis`, because wrinkles and sag are measured from it.
    const level = 1.61 - 0.05 * out
    const [up, back] = [v.y - level, v.z - 0.08]
    const b = Math.atan2(up, back)
    const wrinkle =
      1 + 0.07 * Math.sin(70 * Math.abs(v.x) + 2 * b) + 0.04 * Math.sin(5 * b + 23 * Math.abs(v.x))
    // Only the lower half sags. The test also keeps the base of the power positive, as a negative
    // one raised to 1.4 gives NaN. For a point 0.11 below the axis the drop is 0.012 at the
    // shoulder and 0.082 at the cuff.
    const sag = up < 0 ? (0.012 + 0.07 * out) * (-up / 0.11) ** 1.4 : 0
    // The limit of 0.97 takes in the last ring only. Its vertices are pulled back towards the body
    // by up to 0.05, by an amount that varies round the cuff.
    const fray =
      out > 0.97 ? Math.abs(Math.sin(7.3 * b + 1.1)) * 0.035 + Math.abs(Math.sin(13.1 * b)) * 0.015 : 0
    v.set(v.x - side * fray, level + up * wrinkle - sag, 0.08 + back * wrinkle)
  })
}

function addHead(parts: Collector): void {
  // The scaling gives half-heights of 0.135 × 1.12 = 0.151 upwards and 0.135 × 0.95 = 0.1283 in
  // depth, and `addFace` counts on both.
  const sack = displaceVertices(new SphereGeometry(HEAD.r, 10, 8).scale(1, 1.12, 0.95), v => {
    const bulge = 1 + 0.03 * Math.sin(31 * v.x + 17 * v.y) + 0.02 * Math.sin(23 * v.z)
    v.set(v.x * bulge, v.y + HEAD.y, v.z * bulge)
  })
  parts.add(sack, M.jute(), { y0: 1.6, y1: 2.1, dark: 0.75 })
  parts.cyl(0.068, 0.11, 0.1, 9, 0, 1.72, 0, M.jute(), { open: true, y0: 1.6, y1: 2.1, dark: 0.7, two: true })
  parts.add(hoop(0.07, 0.006, 1.745, 3, 10), M.rope())
}

function addFace(parts: Collector): void {
  const stitch = ([w, h, d]: Triple, x: number, y: number, rz = 0, ry = 0) => {
    // Solves the head's ellipsoid for its front surface, then steps out 4 mm. At an eye, x = 0.047
    // and y = 1.895 give z = -0.122. The Math.max stops a point outside the outline from taking
    // the root of a negative number.
    const z = -0.1283 * Math.sqrt(Math.max(0, 1 - (x / HEAD.r) ** 2 - ((y - HEAD.y) / 0.151) ** 2)) - 0.004
    parts.box(w, h, d, x, y, z, M.dark(), { rz, ry })
  }
  // Each eye is two stitches crossed at ±0.8, turned a little sideways to follow the curve of the
  // head.
  for (const side of SIDES)
    for (const cross of [0.8, -0.8]) stitch([0.042, 0.006, 0.005], 0.047 * side, 1.895, cross, -0.35 * side)
  // The mouth curves up at its ends: y is 1.8025 beside the middle and 1.8125 at x = ±0.05. The
  // level stitches are shifted by 0.01 to fall between the upright ones.
  for (let k = 0; k < 6; k++) {
    const x = -0.05 + 0.02 * k
    const y = 1.8 + 0.25 * Math.abs(x)
    stitch([0.022, 0.004, 0.004], x + 0.01, y, k % 2 ? 0.15 : -0.15)
    stitch([0.004, 0.022, 0.004], x, y)
  }
}

function addHat(parts: Collector): void {
  const [hat, felt] = [subAssembly(parts), bricMatte('feutre', '#2e2620')]
  const brim = displaceVertices(new CylinderGeometry(0.235, 0.24, 0.01, 18), v => {
    const [r, a] = [Math.hypot(v.x, v.z), Math.atan2(v.z, v.x)]
    // Only vertices near the rim move, so the middle stays flat under the crown. The rim waves
    // twice round, and one stretch at the back, on the −x side, droops by a further 0.045 or so.
    if (r > 0.15) v.y += (r / 0.24) * (0.025 * Math.sin(2 * a + 0.5) - (a > 1.9 && a < 2.6 ? 0.045 : 0))
  })
  const crown = displaceVertices(new CylinderGeometry(0.1, 0.125, 0.14, 12, 2).translate(0, 0.07, 0), v => {
    // Dents the top: the centre sinks by 0.036, fading to nothing 0.06 out, so the crown's edge
    // keeps its height.
    if (v.y > 0.13) v.y -= 0.6 * Math.max(0, 0.06 - Math.hypot(v.x, v.z))
    v.x += 0.004 * Math.sin(40 * v.y)
  })
  hat.add(brim, felt, { dark: 0.8, two: true })
  hat.add(crown, felt, { dark: 0.75 })
  hat.put(placeMatrix(0.1, 0.3, -0.09, 0.005, 1.975, 0))
  const { cut, scale } = ANTLERS
  // Subtracting cut × scale brings the cut of the scaled sculpture to exactly 2.09, a little below
  // the top of the crown at about 2.115, so the antlers seem to come out of the felt.
  const place = new Matrix4().makeScale(scale, scale, scale).setPosition(0.005, 2.09 - cut * scale, 0.0572)
  // A triangle is kept only when all its corners are above the cut. Those that straddle it are
  // dropped whole, not sliced.
  placeBricMesh(parts, 'ramure', place, null, (...corners) => corners.every(({ y }) => y > cut))
}

function addLooseStraw(parts: Collector): void {
  stuff(parts, atWaist(sleeve(0.2, 0.21, 0.04, 12)), 34, { len: [0.07, 0.14], lift: [0.4, 1.2] })
  // The disc is turned while still at the origin and moved afterwards; the other way round, the
  // turn would swing it away from its hole.
  for (const [point, facing] of HOLES)
    stuff(parts, new CircleGeometry(0.035, 5).lookAt(vec(facing)).translate(...vec(point).toArray()), 12, {
      lift: [0.5, 1.3],
    })
  stuff(
    parts,
    sleeve(0.15, 0.17, 0.04, 12).translate(0, 1.95, 0),
    30,
    { len: [0.06, 0.13], lift: [0.3, 0.9] },
    { dark: 0.75 },
  )
  const fromPost = (v: Vector3) => Math.hypot(v.x, v.z)
  // Follows the cone of the mound, 0.08 high over a radius of 0.3 with its top at 0.075, but 4 mm
  // higher. At 0.2 from the post that gives 0.026, and from about 0.28 outwards it is flat.
  const heap = displaceVertices(flatPlane(1, 1, 10, 10), v =>
    v.setY(Math.max(0, 0.075 - (0.08 * fromPost(v)) / 0.3) + 0.004),
  )
  const fallen = scatterTufts(heap, 44, parts.R, {
    len: [0.06, 0.14],
    lift: [0.02, 0.25],
    skipDown: false,
    cuts: v => fromPost(v) > 0.1,
  })
  // Straw lying on the ground gets the still material, which is why it does not go through
  // `stuff`.
  parts.add(fallen, strawCardMaterial(), STRAW_SHADE)
}
