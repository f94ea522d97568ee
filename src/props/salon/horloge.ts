// The longcase clock. Its hands have stopped, but its pendulum swings on behind the glass.

import { type BufferGeometry, type Group, RingGeometry, Shape, SphereGeometry } from 'three'
import { TAU } from '../../shared/maths'
import { outline, type Profile } from '../../shared/shapes'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { useShadowTwins } from '../meubles/ombres'
import { BACK, ball, disc, drum, hoop, pane, QUARTER, SIDES } from '../meubles/solides'
import { pendulumMaterial } from './balancier'
import { clockDialMaterial, marquetryMaterial } from './horloge-cadran'
import {
  addChamferedBox,
  addLinkChain,
  addPanelBox,
  addTurned,
  clockHand,
  extrudeToRoom,
  pierced,
  roundFront,
  STOPPED_AT,
  salonBoxUv,
  sweepProfile,
} from './kit'
import {
  clearGlassMaterial,
  coloured,
  polishedBrassMaterial as P,
  flameMahoganyMaterial as T,
  twoSidedBrassMaterial,
} from './matieres'

/**
 * Builds the longcase clock from the floor up in metres, its front towards negative z and its back
 * to the wall. One builder passes through the sections, and what is nearer the viewer has the
 * smaller z. Heights are written out in place, so each section must start where the one below
 * ends: the base stops at 0.52, the trunk runs from 0.58 to 1.60 and the hood stands on 1.66. The
 * pendulum and weights hang in the hollow trunk, seen through its glass.
 */
const SWING = { pivot: 1.96, amplitude: 0.055 }
/**
 * Must equal the hood's floor at 1.66 plus the 0.23 at which the mask is pierced, or the dial
 * slips behind its opening.
 */
const DIAL = 1.89
/**
 * Shared by the moulding under the trunk and the throat above it, so that both follow the same
 * sides.
 */
const WAIST = roundFront(0.21, -0.11, 0.13)
// biome-ignore format: profiles
const PROFILES = {
  foot: [[0, 0], [0.016, 0], [0.016, 0.012], [0.008, 0.03], [0, 0.04]],
  waist: [[0, 0], [0.05, 0], [0.05, 0.012], [0.03, 0.03], [0.012, 0.045], [0, 0.06]],
  weight: [[0.001, 0], [0.034, 0.004], [0.037, 0.018], [0.037, 0.2], [0.03, 0.214], [0.008, 0.222]],
  throat: [[0, 0], [0.006, 0], [0.012, 0.012], [0.03, 0.03], [0.042, 0.048], [0.042, 0.06], [0, 0.06]],
  mask: [[-0.25, 0], [0.25, 0], [0.25, 0.44], [-0.25, 0.44]],
  column: [[0.024, 0], [0.024, 0.02], [0.018, 0.03], [0.02, 0.06], [0.017, 0.36], [0.022, 0.39], [0.026, 0.41], [0.026, 0.43]],
  cornice: [[0, 0], [0.008, 0], [0.02, 0.015], [0.035, 0.03], [0.045, 0.05], [0.045, 0.065], [0, 0.065]],
  finial: [[0.012, 0], [0.02, 0.008], [0.028, 0.03], [0.022, 0.05], [0.008, 0.06], [0.004, 0.1], [0.001, 0.12]],
} satisfies Record<string, Profile>

const inside = coloured('acajou-intérieur', '#2a120a', 0.6)
const blueSteelMaterial = coloured('acier-bleui', '#1a1e2c', 0.3, 0.6)

export function buildLongcaseClock(): Group {
  // The boards draw their grain from this builder's random sequence, so adding or reordering one
  // changes the grain of those after it.
  const b = furnitureBuilder(8400, 2.3)
  base(b)
  trunk(b)
  pendulum(b)
  // The weights hang at different heights, and their chains make up the difference.
  weight(b, -0.105, 1.19)
  weight(b, 0.105, 1.31)
  hood(b)
  dial(b)
  pediment(b)
  return useShadowTwins(finishFurniture(b, 'horloge', { box: [0.6, 0.36] }))
}

/**
 * The tile of 0.45 metres is also the default of addPanelBox, so carved pieces and plain boards
 * show grain of one size.
 */
function veneered(shape: Shape, depth: number, bevel: number, curveSegments = 8): BufferGeometry {
  return salonBoxUv(extrudeToRoom(shape, depth, bevel, null, curveSegments), 0.45)
}

/** Bracket feet under an arch. */
function apron(half: number): BufferGeometry {
  // Feet 0.07 wide carry an arch 0.07 high. The half width must stay above 0.15, or the two curves
  // cross; the side aprons, at 0.155, keep a flat of just 0.01.
  const outline = new Shape()
    .moveTo(-half, 0)
    .lineTo(0.07 - half, 0)
    .quadraticCurveTo(0.08 - half, 0.06, 0.15 - half, 0.07)
    .lineTo(half - 0.15, 0.07)
    .quadraticCurveTo(half - 0.08, 0.06, half - 0.07, 0)
    .lineTo(half, 0)
    .lineTo(half, 0.1)
    .lineTo(-half, 0.1)
  return veneered(outline, 0.012, 0.004)
}

function base(b: FurnitureBuilder): void {
  b.add(apron(0.27).translate(0, 0, -0.155), T())
  for (const s of SIDES)
    b.add(
      apron(0.155)
        .rotateY(-s * QUARTER)
        .translate(0.265 * s, 0, -0.005),
      T(),
    )
  addPanelBox(b, [0.5, 0.03, 0.28], [0, 0.07, 0], inside())
  addPanelBox(b, [0.52, 0.42, 0.3], [0, 0.1, 0], T())
  b.add(sweepProfile(PROFILES.foot, roundFront(0.26, -0.15, 0.15), 0.1, 0.4), T())
  addChamferedBox(b, [0.38, 0.28, 0.016], 0.006, [0, 0.17, -0.156], T())
  // Half a millimetre in front of the raised panel, whose face is at -0.164; at the same depth the
  // two would flicker.
  b.add(pane(0.34, 0.24, [0, 0.31, -0.1645]), marquetryMaterial())
  b.add(sweepProfile(PROFILES.waist, WAIST, 0.52, 0.4), T())
}

function trunk(b: FurnitureBuilder): void {
  for (const s of SIDES) addPanelBox(b, [0.02, 1.02, 0.24], [0.2 * s, 0.58, 0.01], T())
  // Dark and unpolished, since it is seen as the back of the case through the glass.
  addPanelBox(b, [0.38, 1.02, 0.02], [0, 0.58, 0.12], inside())
  for (const s of SIDES) addPanelBox(b, [0.055, 1.02, 0.024], [0.1775 * s, 0.58, -0.1], T())
  addPanelBox(b, [0.3, 0.07, 0.024], [0, 0.58, -0.1], T())
  addPanelBox(b, [0.3, 0.09, 0.024], [0, 1.51, -0.1], T())
  // Fills the gap that the stiles and rails leave: 0.3 wide, and 1.08 plus or minus 0.43 gives
  // 0.65 to 1.51, where the rails end.
  b.add(pane(0.3, 0.86, [0, 1.08, -0.102]), clearGlassMaterial())
  for (const y of [0.645, 1.505]) b.box(0.31, 0.01, 0.012, 0, y, -0.114, T())
  for (const s of SIDES) b.box(0.01, 0.87, 0.012, 0.155 * s, 0.645, -0.114, T())
  for (const s of SIDES) {
    b.add(drum(0.022, 0.94, 10, [0.208 * s, 1.09, -0.11]), T())
    for (const y of [0.6, 1.56]) b.cyl(0.027, 0.027, 0.025, 10, 0.208 * s, y, -0.11, M.brass())
  }
  addChamferedBox(b, [0.024, 0.045, 0.005], 0.002, [0.18, 1.06, -0.113], M.brass())
  b.box(0.004, 0.012, 0.002, 0.18, 1.075, -0.116, M.black())
  for (const y of [0.75, 1.38]) b.box(0.012, 0.05, 0.006, -0.205, y, -0.112, M.brass())
}

function pendulum(b: FurnitureBuilder): void {
  const brass = pendulumMaterial(
    'balancier-laiton',
    '#c09a46',
    { roughness: 0.18, metalness: 0.85, envMapIntensity: 0.7 },
    SWING,
  )
  // Given the same SWING as the brass. The rod and the bob are separate parts, and would come
  // apart if the two settings differed.
  const steel = pendulumMaterial('balancier-acier', '#3a3a40', { roughness: 0.35, metalness: 0.7 }, SWING)
  const z = 0.06
  // The bracket keeps an ordinary brass and so does not swing. The steel strip below it ends
  // exactly at the pivot's height.
  b.box(0.06, 0.03, 0.04, 0, SWING.pivot, z, M.brass())
  b.box(0.008, 0.03, 0.002, 0, 1.93, z, steel)
  b.box(0.011, 0.96, 0.004, 0, 0.97, z, steel)
  b.add(ball(0.085, [0, 0.97, z], 18, 8, [1, 1, 0.22]), brass, { dark: 0.9 })
  b.add(drum(0.012, 0.02, 8, [0, 0.875, z]), brass)
  b.box(0.004, 0.03, 0.003, 0, 0.84, z, steel)
  // A fixed arc of half a radian, centred straight down, under the bob and 2 millimetres clear of
  // the back board. The half turn makes it face the room.
  b.add(
    new RingGeometry(0.08, 0.1, 10, 1, -QUARTER - 0.25, 0.5).rotateY(Math.PI).translate(0, 0.92, 0.108),
    twoSidedBrassMaterial(),
  )
}

function weight(b: FurnitureBuilder, x: number, y: number): void {
  const z = -0.03
  addTurned(b, PROFILES.weight, 12, [x, y, z], P(), { dark: 0.85 })
  b.beam([x, y + 0.22, z], [x, y + 0.25, z], 0.003, M.iron())
  // The ring's lowest point, 0.27 - 0.02 above y, is where the stem ends.
  b.add(hoop(0.02, 0.004, 4, 10, [x, y + 0.27, z], BACK), M.brass())
  // The chains end at 1.62, just inside the hood. A weight at 1.19 leaves 0.16 to fill, hence 8
  // links; one at 1.31 leaves 0.04, hence 2. A base as high as 1.35 would leave no chain.
  for (const s of SIDES) addLinkChain(b, [x + 0.02 * s, y + 0.27, z], [x + 0.02 * s, 1.62, z], M.brass())
}

function hood(b: FurnitureBuilder): void {
  b.add(sweepProfile(PROFILES.throat, WAIST, 1.6, 0.4), T())
  for (const s of SIDES) addPanelBox(b, [0.02, 0.44, 0.28], [0.24 * s, 1.66, 0], T())
  addPanelBox(b, [0.5, 0.02, 0.3], [0, 2.08, -0.005], T())
  addPanelBox(b, [0.46, 0.44, 0.02], [0, 1.66, 0.13], inside())
  const mask = pierced(outline(PROFILES.mask), new Shape().absarc(0, 0.23, 0.158, 0, TAU))
  // The finer division of 24 is for the round opening, which would show its corners at the usual
  // 8.
  b.add(veneered(mask, 0.014, 0.003, 24).translate(0, 1.66, -0.13), T())
  for (const s of SIDES) {
    addTurned(b, PROFILES.column, 10, [0.245 * s, 1.66, -0.17], T())
    for (const y of [1.665, 2.05]) b.cyl(0.026, 0.026, 0.02, 10, 0.245 * s, y, -0.17, M.brass())
    for (const y of [1.72, 2.06]) {
      b.add(drum(0.022, 0.006, 10, [0.19 * s, y, -0.153], BACK), M.gold())
      b.add(ball(0.01, [0.19 * s, y, -0.157], 6, 4), M.gold())
    }
  }
  b.add(sweepProfile(PROFILES.cornice, roundFront(0.25, -0.15, 0.15), 2.09, 0.4), T())
}

function dial(b: FurnitureBuilder): void {
  // From here the parts step towards the viewer by 3 millimetres: dial, hour hand, minute hand.
  // Closer together, they would cut into one another.
  b.add(disc(0.152, 32, [0, DIAL, -0.125]), clockDialMaterial(), { dark: 0.95 })
  b.add(
    clockHand(clockHandShape(0.085, 0.0035, 0.011), STOPPED_AT.hour, [0, DIAL, -0.128]),
    blueSteelMaterial(),
  )
  b.add(
    clockHand(clockHandShape(0.128, 0.0025, 0.007), STOPPED_AT.minute, [0, DIAL, -0.131]),
    blueSteelMaterial(),
  )
  b.add(drum(0.008, 0.012, 8, [0, DIAL, -0.13], BACK), M.brass())
  // A tube of 0.011 about a radius of 0.158 reaches in to 0.147, and so covers the edge of the
  // dial at 0.152.
  b.add(hoop(0.158, 0.011, 5, 32, [0, DIAL, -0.153], BACK), P())
  b.add(hoop(0.148, 0.004, 3, 32, [0, DIAL, -0.158], BACK), P())
  // The angle at which a sphere of radius 0.42 is 0.152 wide from its axis: about 0.37 radians.
  const opening = Math.asin(0.152 / 0.42)
  const glass = new SphereGeometry(0.42, 24, 3, 0, TAU, 0, opening).rotateX(-QUARTER)
  // Puts the rim of the cap at z = -0.157. The crown then lies at about -0.185, which leaves the
  // hands room beneath the glass.
  b.add(glass.translate(0, DIAL, 0.42 * Math.cos(opening) - 0.157), clearGlassMaterial())
}

function clockHandShape(length: number, half: number, bulge: number): Profile {
  // biome-ignore format: an outline
  const right: Profile = [[half, -0.02], [0.7 * half, 0.6 * length], [bulge, 0.7 * length], [0.6 * half, 0.82 * length], [0.25 * half, 0.95 * length]]
  // Up the right side, over the tip and down the mirrored left. The reversal matters: without it
  // the outline would cross itself. The tail at -0.02 carries the hand past its pin.
  return [...right, [0, length], ...right.map(([x, y]) => [-x, y] as const).reverse()]
}

function pediment(b: FurnitureBuilder): void {
  for (const s of SIDES) {
    // Mirroring by s reverses the direction of the outline, which three's extrusion puts right by
    // itself.
    const swanNeck = new Shape()
      .moveTo(0.25 * s, 0)
      .quadraticCurveTo(0.245 * s, 0.17, 0.075 * s, 0.175)
      .lineTo(0.075 * s, 0.125)
      .quadraticCurveTo(0.19 * s, 0.12, 0.19 * s, 0)
    b.add(veneered(swanNeck, 0.04, 0.005).translate(0, 2.155, -0.105), T())
    // Caps the end of the neck: 2.155 plus the middle of 0.125 and 0.175 is 2.305.
    b.add(drum(0.028, 0.012, 12, [0.08 * s, 2.305, -0.158], BACK), T())
    b.add(ball(0.012, [0.08 * s, 2.305, -0.166], 6, 4), M.gold())
  }
  addPanelBox(b, [0.5, 0.05, 0.22], [0, 2.15, 0.02], T())
  // the middle plinth reaches down to the cornice, or its finial would stand on air
  for (const [x, top] of [
    [0, 2.335],
    [-0.225, 2.215],
    [0.225, 2.215],
  ]) {
    // The height is what remains above the cornice's top at 2.155: 0.18 in the middle and 0.06 at
    // the sides.
    addPanelBox(b, [0.05, top - 2.155, 0.05], [x, 2.155, -0.11], T())
    addTurned(b, PROFILES.finial, 10, [x, top, -0.11], P())
  }
}
