// The two cupboards: the kitchen's oak dresser with the house's crockery on it, and a plain wardrobe.

import { CircleGeometry, type Group, type Material, type Matrix4, Vector3 } from 'three'
import type { Triple } from '../../world/types'
import { layFlat, SIDES } from '../assises/formes'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import {
  addBowl,
  addCup,
  addDrawerPull,
  addJug,
  addPlate,
  addPlateStack,
  addPorcelain,
  type Tint,
} from './faience'
import { ball, facingDisc, hoop, loftedTube } from './formes'
import { addBlock, poseMatrix, addSmoothPart as smooth } from './kit'
import { kitchenBrassMaterial, kitchenMaterial, oakMaterial, porcelainMaterial } from './matieres'

const { cos, PI, sin } = Math

/**
 * The upper face of the buffet's top board, 0.852 + 0.035. The rack and the crockery stand on it,
 * so it has to change together with that board in addBuffet.
 */
const BUFFET = 0.887
/** The undersides of the rack's shelves, and the depth at which plates lean on its back. */
const SHELVES = [1.18, 1.5, 1.82]
/**
 * Thickness of a shelf board. Added to an underside in SHELVES it gives the height at which things
 * stand.
 */
const SHELF = 0.025
/**
 * The front face of the back panel, which is centred at 0.215 and 0.02 thick.
 */
const BACK = 0.205
// biome-ignore format: tints
const CUP_TINTS: Tint[] = [[1, 1, 1], [0.6, 0.72, 1], [1, 0.82, 0.78], [0.8, 0.95, 0.8], [1, 1, 1], [0.95, 0.88, 0.7]]
/** Along x, under each shelf. */
const CUP_HOOKS = [[], [-0.48, -0.26, 0.26, 0.48], [-0.4, -0.13, 0.13, 0.4]]

// biome-ignore format: profiles
const PROFILES = {
  sugarLid: [[0.04, 0], [0.03, 0.012], [0.008, 0.016], [0.01, 0.026], [0.001, 0.028]],
  tureen: [
    [0.001, 0], [0.06, 0], [0.065, 0.012], [0.055, 0.02], [0.09, 0.06], [0.1, 0.11], [0.095, 0.14], [0.097, 0.145],
    [0.09, 0.145], [0.085, 0.12], [0.001, 0.025],
  ],
  tureenLid: [[0.098, 0], [0.095, 0.012], [0.08, 0.04], [0.04, 0.06], [0.015, 0.062], [0.012, 0.075], [0.022, 0.085], [0.001, 0.09]],
  teapot: [[0.001, 0], [0.05, 0], [0.075, 0.04], [0.075, 0.08], [0.05, 0.11], [0.04, 0.115], [0.04, 0.12]],
  teapotLid: [[0.042, 0], [0.03, 0.015], [0.008, 0.02], [0.012, 0.032], [0.001, 0.034]],
} as const

// biome-ignore format: routes
const ROUTES = {
  ladle: [[0.02, 0.22, -0.06], [0.03, 0.26, -0.1], [0.04, 0.27, -0.13]],
  spout: [[0, 0.04, -0.065], [0, 0.07, -0.1], [0, 0.11, -0.12]],
  handle: [[0, 0.1, 0.055], [0, 0.11, 0.1], [0, 0.05, 0.11], [0, 0.03, 0.07]],
  cupHook: [[0, 0, 0], [0, -0.028, 0], [0, -0.042, -0.008], [0, -0.04, -0.018], [0, -0.03, -0.022]],
} as const

/**
 * Variant 0 is the dresser, and any other value gives the wardrobe. The variant also goes into the
 * builder's seed. The dresser is finished with a top of 0.89, the height of the buffet and not of
 * the rack.
 */
export function buildCupboard(variant: number): Group {
  const b = furnitureBuilder(7900 + variant)
  if (variant) return buildWardrobe(b)
  addBuffet(b, oakMaterial())
  addRack(b, oakMaterial())
  addShelfCrockery(b)
  addHungCups(b)
  addBuffetCrockery(b)
  return finishFurniture(b, 'vaisselier', { box: [1.4, 0.55], top: 0.89 })
}

function buildWardrobe(b: FurnitureBuilder): Group {
  const wood = M.wood()
  // The four boxes are stacked, each starting where the last one ends: 0.85, then 0.89, then 2.14.
  // A change to one height moves all the starts above it.
  b.box(1.3, 0.85, 0.5, 0, 0, 0, wood)
  b.box(1.36, 0.04, 0.55, 0, 0.85, 0, wood)
  b.box(1.3, 1.25, 0.5, 0, 0.89, 0, wood)
  b.box(1.4, 0.1, 0.56, 0, 2.14, 0, wood)
  for (const s of SIDES) {
    // The doors run from 0.1 to 2.05 and so hide the joint between the lower and upper box. Each
    // is 0.6 wide about 0.32, which leaves a slit of 0.04 in the middle.
    b.box(0.6, 1.95, 0.02, 0.32 * s, 0.1, -0.26, wood, { dark: 0.6 })
    b.add(ball(0.02, 0.07 * s, 1.1, -0.28), M.brass())
  }
  return finishFurniture(b, 'garde-robe', { box: [1.4, 0.56] })
}

/**
 * The front looks towards −z, so a smaller z means further out. Neighbouring blocks overlap a
 * little, as the carcass does, starting at 0.06 inside a plinth 0.07 high, so that the rounded
 * edges leave no slit.
 */
function addBuffet(b: FurnitureBuilder, oak: Material): void {
  const [black, brass] = [M.black(), kitchenBrassMaterial()]
  addBlock(b, 1.32, 0.07, 0.5, 0.01, 0, 0, 0.005, black)
  addBlock(b, 1.3, 0.79, 0.48, 0.012, 0, 0.06, 0, oak, { uv: [3, 2] })
  addBlock(b, 1.36, 0.022, 0.53, 0.008, 0, 0.83, -0.01, oak)
  addBlock(b, 1.4, 0.035, 0.56, 0.014, 0, 0.852, -0.015, oak)
  for (const s of SIDES) {
    // Both values are mirrored by the side, which brings the knobs and keyholes of the two doors
    // together near the middle.
    const [x, lock] = [0.32 * s, 0.07 * s]
    addBlock(b, 0.6, 0.13, 0.022, 0.006, x, 0.68, -0.25, oak)
    addDrawerPull(b, x, 0.75, -0.262)
    addBlock(b, 0.6, 0.54, 0.024, 0.008, x, 0.1, -0.25, oak)
    addBlock(b, 0.46, 0.4, 0.014, 0.012, x, 0.17, -0.265, oak)
    // These thin black strips, with the upright pair on the next line, frame the raised panel
    // along its edges, at 0.17 and 0.57 in height, and read as a shadow line.
    for (const y of [0.16, 0.57]) addBlock(b, 0.48, 0.012, 0.01, 0.004, x, y, -0.264, black)
    for (const e of SIDES) addBlock(b, 0.012, 0.42, 0.01, 0.004, x + 0.235 * e, 0.16, -0.264, black)
    addBlock(b, 0.024, 0.06, 0.003, 0.002, lock, 0.36, -0.263, brass)
    // The keyhole lies half a millimetre in front of the brass plate, whose face is at −0.2645. On
    // the same plane the two would flicker.
    b.add(facingDisc(0.004, 6).translate(lock, 0.395, -0.265), black)
    b.add(ball(0.014, lock, 0.45, -0.268), brass)
  }
  // Exactly as wide as the slit between the doors, which runs from −0.02 to 0.02.
  addBlock(b, 0.04, 0.77, 0.02, 0.006, 0, 0.07, -0.252, oak)
}

function addRack(b: FurnitureBuilder, oak: Material): void {
  addBlock(b, 1.28, 1.25, 0.02, 0.004, 0, BUFFET, 0.215, oak, { uv: [4, 4] })
  for (const s of SIDES) addBlock(b, 0.036, 1.25, 0.3, 0.008, 0.632 * s, BUFFET, 0.075, oak)
  for (const y of SHELVES) {
    addBlock(b, 1.23, SHELF, 0.28, 0.006, 0, y, 0.08, oak)
    // A low lip on each shelf. The feet of the leaning plates come to rest just behind it, at
    // about z = 0.14 to 0.15, so their sizes and leans have to keep to this.
    addBlock(b, 1.23, 0.012, 0.012, 0.004, 0, y + SHELF, 0.12, oak)
  }
  addBlock(b, 1.24, 0.07, 0.016, 0.006, 0, 2.06, -0.06, oak)
  // Nine lower half discs hang from the frieze as a scalloped edge. A disc is visible from one
  // side only, hence the half turn towards the front, and it sits half a millimetre before the
  // frieze.
  for (let k = 0; k < 9; k++)
    b.add(new CircleGeometry(0.045, 6, PI, PI).rotateY(PI).translate(-0.56 + 0.14 * k, 2.06, -0.0685), oak)
  addBlock(b, 1.38, 0.04, 0.32, 0.01, 0, 2.13, 0.06, oak)
  addBlock(b, 1.44, 0.05, 0.36, 0.014, 0, 2.17, 0.055, oak)
  addBlock(b, 1.4, 0.02, 0.34, 0.006, 0, 2.22, 0.06, oak)
}

function addShelfCrockery(b: FurnitureBuilder): void {
  // From undersides to standing heights: 1.205, 1.525 and 1.845.
  const [low, middle, high] = SHELVES.map(y => y + SHELF)
  for (const [k, decor] of [0, 1, 3, 5].entries()) addLeaningPlate(b, -0.5 + 0.23 * k, low, BACK, 0.11, decor)
  // Each bowl rises only 0.022 above the one below although it is 0.05 high, so they nest. Each is
  // also turned differently.
  for (let k = 0; k < 3; k++)
    addBowl(b, poseMatrix(0.42, low + 0.022 * k, 0.08, k), 0.07, 0.05, [1, 0.97, 0.9])
  addJug(b, poseMatrix(0.55, low, 0.07, 0.4), 0.045, 0.16, [0.42, 0.52, 0.85])

  addLeaningPlate(b, -0.4, middle, BACK, 0.13, 6, 0.18, 1.35)
  addLeaningPlate(b, 0.4, middle, BACK, 0.13, 4, 0.18, 1.35)
  addLeaningPlate(b, -0.1, middle, BACK, 0.1, 7, 0.22)
  addLeaningPlate(b, 0.1, middle, BACK, 0.1, 2, 0.22)

  for (const [k, decor] of [1, 5, 0, 7, 3].entries())
    addLeaningPlate(b, -0.52 + 0.18 * k, high, BACK, 0.085, decor, 0.22)
  addBowl(b, poseMatrix(0.42, high, 0.08, 0.3), 0.055, 0.06, [0.95, 0.85, 0.7])
  // The bowl under it is 0.06 high, so at 0.062 the lid rests at its rim.
  smooth(b, lathe(PROFILES.sugarLid).translate(0.42, high + 0.062, 0.08), porcelainMaterial())
  addJug(b, poseMatrix(0.56, high, 0.08, -0.6), 0.035, 0.11, [0.95, 0.95, 0.9])
}

function addLeaningPlate(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  r: number,
  decor: number,
  lean = 0.2,
  stretch = 1,
): void {
  // The centre is placed so that the lower edge clears the shelf by 0.004 and the upper edge stops
  // 0.02 before the back. For r = 0.11 and a lean of 0.2, the centre is 0.112 above the shelf and
  // 0.042 in front of the back, and the foot is at z = 0.141.
  const pose = poseMatrix(x, y + r * cos(lean) + 0.004, z - r * sin(lean) - 0.02, 0, lean - PI / 2)
  // The scale works in the plate's own axes, before the pose, so a stretched plate becomes a wide
  // oval without changing its lean or its height.
  addPlate(b, pose.scale(new Vector3(stretch, 1, 1)), r, decor, false, true)
}

function addHungCups(b: FurnitureBuilder): void {
  // The row's index is also the shelf's, which is why the lowest shelf keeps an empty row. The
  // tints start two further on for each shelf, so the upper row does not repeat the lower one cup
  // for cup.
  for (const [shelf, row] of CUP_HOOKS.entries()) {
    for (const [j, x] of row.entries())
      hangCup(
        b,
        addCupHook(b, x, SHELVES[shelf], -0.035),
        0.036,
        0.055,
        CUP_TINTS[(j + 2 * shelf) % 6],
        j % 2 ? 0.25 : -0.2,
      )
  }
}

/** Answers where a handle rests in it. */
function addCupHook(b: FurnitureBuilder, x: number, y: number, z: number): Triple {
  b.add(loftedTube(ROUTES.cupHook, 0.0022, { n: 6, rad: 3 }).translate(x, y, z), kitchenBrassMaterial())
  // The lowest point of the hook's route, raised by the wire's radius to its upper surface. A hook
  // under the shelf at 1.5 answers y = 1.4602 and z = −0.043.
  return [x, y - 0.042 + 0.0022, z - 0.008]
}

/** On its side. The inside of its handle lies 0.55 of its height up, and 1.26 of its radius out. */
function hangCup(b: FurnitureBuilder, hook: Triple, r: number, h: number, tint: Tint, yaw = 0): void {
  // The inner pose rolls the cup a quarter turn, which takes the handle's point (1.26r, 0.55h) to
  // (−0.55h, 1.26r), and the shift brings that back to zero. The handle thus lies exactly on the
  // hook, and the yaw swings the cup about it.
  addCup(b, poseMatrix(...hook, yaw).multiply(poseMatrix(0.55 * h, -1.26 * r, 0, 0, 0, PI / 2)), r, h, tint)
}

function addBuffetCrockery(b: FurnitureBuilder): void {
  addTureen(b, -0.25, BUFFET, -0.02, 1, [1, 0.98, 0.94])
  addPlateStack(b, -0.56, BUFFET, -0.04, 6, 0.11, 2, 7920, 0.01)
  addJug(b, poseMatrix(0.12, BUFFET, 0.05, 0.3), 0.07, 0.24, [0.9, 0.86, 0.76])
  addTeapot(b, poseMatrix(0.4, BUFFET, -0.04, -0.7))
  for (const [x, z, yaw] of [
    [0.57, -0.1, 0.4],
    [-0.02, -0.16, -0.5],
  ]) {
    addPlate(b, poseMatrix(x, BUFFET, z, yaw), 0.06, 1)
    // The cup stands 0.012 above BUFFET, on its saucer. The height is written out, so it has to
    // follow any change of that constant.
    addCup(b, poseMatrix(x, 0.899, z, yaw), 0.034, 0.05)
  }
}

function addTureen(b: FurnitureBuilder, x: number, y: number, z: number, s: number, tint: Tint): void {
  // Body, band, handles and lid all go through this one matrix, so they stretch to the same oval
  // and stay in contact.
  const oval = poseMatrix(x, y, z).scale(new Vector3(1.3 * s, s, s))
  // At a height of 0.13 the wall is about 0.0967 from the axis, so a hoop of 0.099 stands just
  // proud of it.
  const band = layFlat(hoop(0.099, 0.003)).translate(0, 0.13, 0).applyMatrix4(oval)
  const handles = SIDES.map(e =>
    layFlat(hoop(0.022, 0.006, PI))
      .rotateY((-e * PI) / 2)
      .translate(0.1 * e, 0.11, 0),
  )
  addPorcelain(b, oval, tint, lathe(PROFILES.tureen, 12))
  smooth(b, band, kitchenMaterial('filet-bleu', '#2a3a8a', { roughness: 0.25 }))
  addPorcelain(b, oval, tint, lathe(PROFILES.tureenLid, 12).translate(0, 0.145, 0), ...handles)
  const ladle = ROUTES.ladle.map(([dx, dy, dz]) => new Vector3(x + dx, y + dy * s, z + dz * s))
  b.add(loftedTube(ladle, 0.005, { n: 4 }), M.iron())
}

function addTeapot(b: FurnitureBuilder, matrix: Matrix4, tint: Tint = [0.42, 0.26, 0.14]): void {
  // The spout narrows from 0.014 at the pot to 0.006 at its tip. It points to −z and the handle to
  // +z, both in the pot's own frame, so the yaw of the matrix turns them along with the body.
  const spout = loftedTube(ROUTES.spout, t => 0.014 - 0.008 * t, { n: 6, rad: 5 })
  const handle = loftedTube(ROUTES.handle, 0.007, { n: 8, rad: 5 })
  addPorcelain(
    b,
    matrix,
    tint,
    lathe(PROFILES.teapot, 12),
    lathe(PROFILES.teapotLid).translate(0, 0.118, 0),
    spout,
    handle,
  )
}
