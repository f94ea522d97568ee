// The grand piano, lid propped open, and its bench. Depths count from the keyboard's edge towards the tail; the
// bass and the straight side lie at +x.

import {
  type BufferGeometry,
  CatmullRomCurve3,
  CylinderGeometry,
  DoubleSide,
  type Group,
  type Material,
  Matrix4,
  Path,
  PlaneGeometry,
  Shape,
  ShapeGeometry,
  SphereGeometry,
  TubeGeometry,
  Vector2,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import type { Point2 } from '../../world/types'
import { displaceVertices } from '../final'
import {
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { clipPolylineToBand, dedupePolyline, offsetPolyline, polylineXAtHeight } from './contours'
import { makerPlateTexture, pianoStringsTexture } from './dessins'
import {
  alignToSegment,
  axle,
  board,
  CORNERS,
  cushionGeometry,
  filletBoxGeometry,
  layFlat,
  projectUv,
  SIDES,
} from './formes'
import { addSeatingPart as add, addFilletBox, addRod, frameAt, inFrame, type SeatingBuilder } from './kit'
import {
  blackLacquerMaterial,
  ebonyMaterial,
  facetedStuff,
  feltMaterial,
  ivoryMaterial,
  mahoganyGrainMaterial,
  reflecting,
  seatingVelvetMaterial,
  smoothStuff,
} from './matieres'
import { addPaperSheet, paperMaterial } from './papiers'
import { spruceSoundboardTexture } from './textures'

/**
 * Builds the piano, its bench and loose sheets of music into one builder, and hands that to
 * finishFurniture for the finished group. The whole is made inside a frame moved to KEYBOARD_EDGE,
 * so parts speak of depth from the keys and the bench stands at a negative depth. One outline,
 * traced once, shapes the case, the harp, the lid and, through its x at depth 1, the lid's prop.
 * Heights are bound from part to part by plain numbers, so moving one part can mean moving its
 * neighbours.
 */
const { cos, min, PI, sin } = Math

/** The model's z of depth 0. */
const KEYBOARD_EDGE = -0.53
const KEYS = { white: 52, span: 1.23, stuck: 31 }
/**
 * The line the lid turns about, in x and height; `open` is in radians, about 34°. addLid and
 * addLidProp both read it, so the prop follows the lid.
 */
const HINGE = { x: 0.745, y: 1, open: 0.6 }
const BENCH = -0.43
const POLISHED = { smooth: 0.6 }
const CASE = { smooth: 0.62, y0: 0.4, y1: 1.6 }
const INSIDE = { y0: 0.6, y1: 1.2 }

// biome-ignore format: tables
const PLACES = {
  /** x, depth, and their half sizes. */
  plateHoles: [
    [0.42, 0.95, 0.11, 0.24], [0.13, 0.86, 0.09, 0.18], [-0.24, 0.8, 0.11, 0.12], [0.36, 1.42, 0.1, 0.13],
    [0.15, 1.3, 0.055, 0.1],
  ],
  legs: [[0.6, 0.27], [-0.6, 0.27], [0.4, 1.52]],
  lyreArm: [[0.1, 0.59], [0.15, 0.46], [0.13, 0.32], [0.08, 0.19], [0.07, 0.12]],
  buttons: [[-0.24, -0.07], [0, -0.07], [0.24, -0.07], [-0.12, 0.07], [0.12, 0.07]] as Point2[],
}

// biome-ignore format: profiles
const PROFILES = {
  leg: [
    [0.03, 0.075], [0.036, 0.086], [0.04, 0.16], [0.05, 0.34], [0.056, 0.44], [0.05, 0.47], [0.062, 0.5],
    [0.07, 0.54], [0.062, 0.565], [0.072, 0.59], [0.072, 0.625], [0, 0.625],
  ],
  castor: [[0, 0.04], [0.022, 0.04], [0.033, 0.05], [0.033, 0.075], [0.03, 0.08], [0, 0.08]],
  benchLeg: [
    [0, 0], [0.016, 0], [0.02, 0.012], [0.017, 0.05], [0.024, 0.2], [0.02, 0.27], [0.028, 0.32], [0.028, 0.38], [0, 0.38],
  ],
} as const

export function buildGrandPiano(): Group {
  const [b, lacquer, outline] = [furnitureBuilder(7600), blackLacquerMaterial(), caseOutline()]
  inFrame(b, frameAt(0, 0, KEYBOARD_EDGE), () => {
    addCase(b, outline, lacquer)
    addKeys(b)
    addFallboard(b, lacquer)
    addMusicDesk(b, lacquer)
    addHarp(b, outline)
    addLid(b, outline, lacquer)
    addLidProp(b, polylineXAtHeight(outline, 1), lacquer)
    for (const [x, d] of PLACES.legs) addLeg(b, x, d, lacquer)
    addPedalLyre(b, lacquer)
    addBench(b, lacquer)
    addDrawer(b, lacquer)
    addLooseMusic(b)
  })
  return finishFurniture(b, 'piano à queue', { box: [1.6, 2.5], top: 1 })
}

/** Open along the keyboard; its left is its inside. */
function caseOutline(): Vector2[] {
  const path = new Path().moveTo(0.74, 0).lineTo(0.74, 1.52).bezierCurveTo(0.74, 1.68, 0.63, 1.77, 0.46, 1.77)
  path.bezierCurveTo(0.26, 1.77, 0.06, 1.66, -0.11, 1.45).bezierCurveTo(-0.31, 1.2, -0.45, 0.99, -0.57, 0.83)
  return dedupePolyline(
    path.bezierCurveTo(-0.69, 0.67, -0.74, 0.6, -0.74, 0.42).lineTo(-0.74, 0).getPoints(8),
  )
}

function slab(
  shape: Shape,
  top: number,
  thickness: number,
  bevel: number,
  bevelSegments = 2,
  curves = 6,
): BufferGeometry {
  // The bevel adds its depth on both faces, so twice that is taken off first and the slab keeps
  // its full thickness. Turning about x sends the shape's y to depth. A top of 1 and a thickness
  // of 0.38 give a case from 0.62 to 1.
  return board(shape, thickness - 2 * bevel, bevel, curves, bevelSegments)
    .rotateX(PI / 2)
    .translate(0, top - thickness / 2, 0)
}

function sheet(outline: Vector2[], height: number): BufferGeometry {
  // y is negated because laying the sheet flat sends it to −z; depth then runs the same way as in
  // the slabs.
  const flat = layFlat(new ShapeGeometry(new Shape(outline.map(({ x, y }) => new Vector2(x, -y)))))
  return projectUv(flat, ({ x, z }) => [(x + 0.74) / 1.48, (z - 0.5) / 1.3]).translate(0, height, 0)
}

function addCase(b: SeatingBuilder, outline: Vector2[], lacquer: Material): void {
  // The inner line is walked backwards to close the strip into a wall 0.045 thick, open at the
  // keyboard.
  add(
    b,
    slab(new Shape([...outline, ...offsetPolyline(outline, 0.045).reverse()]), 1, 0.38, 0.012),
    lacquer,
    CASE,
  )
  add(b, slab(new Shape(offsetPolyline(outline, 0.01)), 0.665, 0.04, 0), lacquer, { y0: 0.4, y1: 1.6 })
  // The blocks start at 0.6525 − 0.0375 = 0.615, half of KEYS.span, so they meet the outermost
  // keys.
  for (const s of SIDES)
    addFilletBox(b, 0.075, 0.13, 0.2, 0.6525 * s, 0.665, 0.1, lacquer, { ...POLISHED, r: 0.016, seg: 2 })
  addFilletBox(b, KEYS.span, 0.048, 0.17, 0, 0.665, 0.085, M.black())
  addFilletBox(b, 1.39, 0.045, 0.02, 0, 0.665, -0.01, lacquer, POLISHED)
}

/** From the lowest A. Each ivory has yellowed in its own way, and one key no longer comes up. */
function addKeys(b: SeatingBuilder): void {
  const pitch = KEYS.span / KEYS.white
  for (let k = 0; k < KEYS.white; k++) {
    const [x, age] = [KEYS.span / 2 - (k + 0.5) * pitch, b.R()]
    // The bed ends at 0.713, and a key 0.022 high centred at 0.724 stands on it; the stuck one is
    // 0.007 lower.
    const key = boxAt(pitch - 0.0013, 0.022, 0.15, x, k === KEYS.stuck ? 0.717 : 0.724, 0.087)
    add(b, key, ivoryMaterial(), { tint: [1, 0.97 - 0.06 * age, 0.9 - 0.12 * age], dark: 0.8 })
    // Black keys sit on the joint after A, C, D, F and G. The last white key, k = 51, is a C, and
    // the first test keeps it from getting a black one beyond the keyboard's end; 36 remain.
    if (k < KEYS.white - 1 && 'ACDFG'.includes('ABCDEFG'[k % 7]))
      add(b, boxAt(0.0125, 0.014, 0.092, x - pitch / 2, 0.742, 0.116), ebonyMaterial(), { dark: 0.8 })
  }
}

function addFallboard(b: SeatingBuilder, lacquer: Material): void {
  const thin = { ...POLISHED, r: 0.005 }
  const name = smoothStuff('marque', { map: makerPlateTexture(), roughness: 0.2, ...reflecting(1.5) })
  addFilletBox(b, KEYS.span, 0.09, 0.02, 0, 0.713, 0.168, lacquer, thin)
  // Turned to face the player and set 0.0005 in front of the board's face at 0.158, which keeps
  // the two from flickering through each other.
  add(b, new PlaneGeometry(0.32, 0.04).rotateY(PI).translate(0, 0.766, 0.1575), name, { dark: 0.95 })
  addFilletBox(b, KEYS.span, 0.016, 0.13, 0, 0.8, 0.235, lacquer, { ...POLISHED, r: 0.007, seg: 2 })
  addFilletBox(b, 1.33, 0.17, 0.018, 0, 0.815, 0.305, lacquer, thin)
  addFilletBox(b, 1.33, 0.02, 0.24, 0, 0.98, 0.42, lacquer, thin)
}

function addMusicDesk(b: SeatingBuilder, lacquer: Material): void {
  const desk = filletBoxGeometry(0.82, 0.3, 0.014, 0.006, 2).translate(0, 0.15, 0.007)
  add(b, desk.rotateX(0.2).translate(0, 1, 0.37), lacquer, POLISHED)
  addFilletBox(b, 0.84, 0.018, 0.05, 0, 1, 0.348, lacquer, POLISHED)
  for (const s of SIDES) {
    // The edges bend by 0.006, and the half turn sends that bend back towards the desk. The same
    // tilt of 0.2 keeps the pages parallel to it, with their foot near the ledge's top at 1.018.
    const page = displaceVertices(new PlaneGeometry(0.215, 0.285, 2, 2), p =>
      p.setZ(-0.006 * (p.x / 0.1075) ** 2),
    )
    page
      .rotateY(PI)
      .translate(0.11 * s, 0.145, 0)
      .rotateX(0.2)
      .translate(0, 1.018, 0.362)
    add(b, page, paperMaterial('partition', s > 0 ? 0 : 1), { two: true, dark: 0.9 })
  }
}

/** Soundboard, gilt plate, strings, dampers. */
function addHarp(b: SeatingBuilder, outline: Vector2[]): void {
  // The inset of 0.045 equals the wall's thickness, so soundboard and strings reach the wall. From
  // below come the board at 0.8, the plate from 0.832 to 0.85 and the strings at 0.866.
  const within = (inset: number, from: number) => clipPolylineToBand(offsetPolyline(outline, inset), from)
  const spruce = facetedStuff('table-harmonie', spruceSoundboardTexture(), 0.5)
  const strings = facetedStuff('cordes', pianoStringsTexture(), 0.3, {
    alphaTest: 0.5,
    metalness: 0.7,
    side: DoubleSide,
  })
  const plate = new Shape(within(0.075, 0.56))
  for (const [x, d, rx, rd] of PLACES.plateHoles)
    plate.holes.push(new Path().absellipse(x, d, rx, rd, 0, TAU))
  add(b, sheet(within(0.045, 0.53), 0.8), spruce, { ...INSIDE, dark: 0.7 })
  add(b, slab(plate, 0.85, 0.018, 0.004, 1, 10), M.gold(), { ...INSIDE, smooth: 0.7 })
  add(b, sheet(within(0.045, 0.54), 0.866), strings, { ...INSIDE, dark: 0.9 })
  addFilletBox(b, 1.25, 0.03, 0.035, 0, 0.868, 0.62, feltMaterial())
  addFilletBox(b, 1.25, 0.01, 0.012, 0, 0.898, 0.6, M.brass(), { r: 0.003 })
}

function addLid(b: SeatingBuilder, outline: Vector2[], lacquer: Material): void {
  // Read from right to left: the hinge moves to the origin, the lid turns, the hinge moves back.
  // makeRotationZ overwrites the whole matrix, so the position has to be set after it.
  const opened = new Matrix4()
    .makeRotationZ(-HINGE.open)
    .setPosition(HINGE.x, HINGE.y, 0)
    .multiply(frameAt(-HINGE.x, -HINGE.y, 0))
  inFrame(b, opened, () => {
    // Modelled shut, on the rim at height 1. The second slab is the front flap, folded back over
    // depths 0.5 to 0.8 and resting on the first at 1.024.
    add(b, slab(new Shape(clipPolylineToBand(outline, 0.5)), 1.024, 0.024, 0.005, 1), lacquer, CASE)
    add(b, slab(new Shape(clipPolylineToBand(outline, 0.5, 0.8)), 1.048, 0.024, 0.005, 1), lacquer, CASE)
    add(b, axle(0.004, 1.3, 5).translate(0, 1.026, 0.5), M.brass())
  })
  for (const d of [0.72, 1.1, 1.45])
    addFilletBox(b, 0.026, 0.012, 0.07, 0.746, 0.997, d, M.brass(), { r: 0.003 })
}

/** `rim` is the x of the curved side at depth 1. */
function addLidProp(b: SeatingBuilder, rim: number, lacquer: Material): void {
  // `reach` is measured along the lid from its hinge and stops 0.12 short of the curved edge. The
  // head goes through the same turn as the lid: with a rim of −0.45, reach is 1.075 and the head
  // lands near x = −0.14, y = 1.61.
  const reach = HINGE.x - rim - 0.12
  const foot = new Vector3(rim + 0.025, 1, 1)
  const head = new Vector3(HINGE.x - reach * cos(HINGE.open), HINGE.y + reach * sin(HINGE.open), 1)
  addRod(b, foot, head, 0.011, lacquer, { r1: 0.008, seg: 8, smooth: 0.8 })
  const cup = new CylinderGeometry(0.016, 0.012, 0.02, 8).translate(0, foot.distanceTo(head) - 0.01, 0)
  add(b, alignToSegment(cup, foot, head), M.brass(), { smooth: 0.8 })
  addFilletBox(b, 0.05, 0.012, 0.07, foot.x, 0.998, 1, M.black(), { r: 0.003 })
}

function addLeg(b: SeatingBuilder, x: number, d: number, lacquer: Material): void {
  // The leg's profile ends at 0.625, the underside of the case's bottom board (0.665 − 0.04).
  add(b, lathe(PROFILES.leg, 12).translate(x, 0, d), lacquer, { smooth: 0.7, y1: 1.6 })
  add(b, lathe(PROFILES.castor).translate(x, 0, d), M.brass(), { smooth: 0.8 })
  add(b, axle(0.022, 0.014, 10).translate(x, 0.022, d + 0.014), M.brass(), { smooth: 0.8 })
  addFilletBox(b, 0.03, 0.03, 0.04, x, 0.03, d + 0.008, M.brass(), { r: 0.004 })
}

function addPedalLyre(b: SeatingBuilder, lacquer: Material): void {
  const d = 0.29
  addFilletBox(b, 0.3, 0.04, 0.07, 0, 0.585, d, lacquer, { ...POLISHED, r: 0.008 })
  for (const s of SIDES) {
    const arm = new CatmullRomCurve3(PLACES.lyreArm.map(([x, y]) => new Vector3(s * x, y, d)))
    add(b, new TubeGeometry(arm, 12, 0.013, 6), lacquer, { smooth: 0.9 })
  }
  for (const x of [-0.035, 0, 0.035]) addRod(b, [x, 0.125, d], [x, 0.585, d], 0.006, lacquer)
  addFilletBox(b, 0.3, 0.055, 0.11, 0, 0.07, d, lacquer, { ...POLISHED, r: 0.014, seg: 2 })
  for (const x of [-0.055, 0, 0.055]) {
    // The rear end is brought to the origin first, so the tilt lowers the end near the player by
    // about 0.014.
    const pedal = filletBoxGeometry(0.024, 0.008, 0.1, 0.004).translate(0, 0, -0.05).rotateX(-0.14)
    add(b, pedal.translate(x, 0.095, 0.24), M.brass(), { smooth: 0.7 })
  }
  for (const s of SIDES) addRod(b, [0.09 * s, 0.1, 0.34], [0.11 * s, 0.625, 0.69], 0.006, lacquer)
}

function addBench(b: SeatingBuilder, lacquer: Material): void {
  for (const [sx, sz] of CORNERS)
    add(b, lathe(PROFILES.benchLeg).translate(0.35 * sx, 0, BENCH + 0.14 * sz), lacquer, { smooth: 0.8 })
  addFilletBox(b, 0.8, 0.08, 0.36, 0, 0.38, BENCH, lacquer, { ...POLISHED, r: 0.01, seg: 2 })
  const cushion = cushionGeometry(0.79, 0.07, 0.35, 0.034, 0.018, PLACES.buttons, [6, 1, 4])
  add(b, cushion.translate(0, 0.495, BENCH), seatingVelvetMaterial('#4a1012'), { smooth: 0.9 })
  for (const [x, z] of PLACES.buttons) {
    // Lets the buttons follow the cushion's crown: the middle one in front gets about 0.527, those
    // at x = ±0.24 about 0.522. The 0.018 is also passed to cushionGeometry, so change both
    // together.
    const y = 0.512 + 0.018 * (1 - (x / 0.4) ** 2) * (1 - (z / 0.18) ** 2)
    add(b, new SphereGeometry(0.008, 6, 4).translate(x, y, BENCH + z), seatingVelvetMaterial('#2a0808'), {
      smooth: 1,
    })
  }
}

function addDrawer(b: SeatingBuilder, lacquer: Material): void {
  const wood = mahoganyGrainMaterial()
  // A dark panel on the seat's front face at −0.61 stands for the opening, so the solid box needs
  // no hole. The drawer's box reaches from −0.48 to −0.78 and so sticks out by 0.17.
  addFilletBox(b, 0.52, 0.058, 0.004, 0, 0.39, -0.612, M.black())
  addFilletBox(b, 0.5, 0.055, 0.016, 0, 0.391, -0.788, lacquer, { ...POLISHED, r: 0.005 })
  add(b, new SphereGeometry(0.011, 8, 6).translate(0, 0.418, -0.799), M.brass(), { smooth: 1 })
  for (const s of SIDES) addFilletBox(b, 0.012, 0.045, 0.3, 0.235 * s, 0.392, -0.63, wood)
  addFilletBox(b, 0.47, 0.006, 0.3, 0, 0.392, -0.63, wood)
  addFilletBox(b, 0.47, 0.045, 0.012, 0, 0.392, -0.486, wood)
}

/** In the drawer, slipping out under it, and on the floor. */
function addLooseMusic(b: SeatingBuilder): void {
  const paper = { two: true, dark: 0.85 }
  for (let i = 0; i < 4; i++) {
    const page = layFlat(new PlaneGeometry(0.21, 0.28)).rotateY(PI + 0.12 * (b.R() - 0.5))
    // A step of 0.0015 keeps the pages from sharing a plane; the lowest lies just above the
    // drawer's bottom, whose top is at 0.398.
    add(
      b,
      page.translate(-0.1 + 0.06 * i, 0.399 + 0.0015 * i, -0.63),
      paperMaterial('partition', i % 2),
      paper,
    )
  }
  const bent = displaceVertices(new PlaneGeometry(0.2, 0.3, 1, 10), p => {
    // Bends without stretching: past y = 0.13 the sheet follows an arc of radius 0.04 for a
    // quarter turn, about 0.063 of its length, then hangs straight. The far edge, 0.28 past the
    // line, ends about 0.257 down.
    const past = 0.13 - p.y
    const a = min(past / 0.04, PI / 2)
    if (past > 0) p.set(p.x, 0.13 - 0.04 * sin(a), -0.04 * (1 - cos(a)) - (past - 0.04 * a))
  })
  add(
    b,
    layFlat(bent)
      .rotateY(PI + 0.1)
      .translate(0.12, 0.408, -0.66),
    paperMaterial('partition', 1),
    paper,
  )
  addPaperSheet(b, -0.5, 0.002, -0.6, 0.5, 'partition', 1, { curl: 0.012 })
  addPaperSheet(b, 0.48, 0.002, -0.74, -0.3, 'partition', 0, { curl: 0.012 })
}
