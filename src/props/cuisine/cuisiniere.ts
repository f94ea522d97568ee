// The cast-iron range: oven and firebox on four legs, six plates, a warming shelf, and a pipe into the wall.

import { type Group, type Material, PlaneGeometry } from 'three'
import { TAU } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import { CORNERS, flatDisc, SIDES } from '../assises/formes'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { ovenDialTexture, rangePlateTexture } from './etiquettes'
import { ball, facingDisc, frontLathe, hoop, loftedTube, type Route } from './formes'
import { addBlock, addPosed, poseMatrix, SMOOTH } from './kit'
import {
  castIronMaterial,
  copperMaterial,
  facetedMaterial,
  kitchenBrassMaterial,
  kitchenTexturedMaterial,
  nickelMaterial,
  roundTexturedMaterial,
  teaTowelMaterial,
} from './matieres'

const { abs, cos, min, PI, sin } = Math

/** Heights of the cooktop, and of what stands on a boiling plate. */
const TOP = 0.835
/**
 * Equals TOP plus 0.013, the highest point of plateLid. Change it with either of them, or the pots
 * will float or sink.
 */
const ON_PLATE = 0.848
/** The middles of the two doors along x. */
const FIRE = -0.555
/**
 * Some trim beside the doors has its x written out, so moving a door by its constant alone leaves
 * strips, hinges and handle brackets behind.
 */
const OVEN = 0.045
const RAIL = { y: 0.765, z: -0.43 }
/**
 * The elbow's route repeats z = 0.2 as a literal and takes just x from here, so a new z must be
 * copied into ROUTES.
 */
const PIPE = { x: -0.12, z: 0.2 }
/**
 * Cylinders stand along y; a quarter turn about z lays them along x.
 */
const ALONG_X = { rz: PI / 2 }

// biome-ignore format: profiles
const PROFILES = {
  plateRing: [[0.062, 0.006], [0.064, 0.012], [0.106, 0.012], [0.112, 0.006], [0.112, 0]],
  plateLid: [[0.001, 0.013], [0.054, 0.013], [0.058, 0.007], [0.057, 0]],
  tap: [[0.022, 0], [0.018, 0.02], [0.012, 0.025], [0.01, 0.07], [0.016, 0.08]],
  window: [[0.058, 0], [0.068, 0.004], [0.066, 0.01], [0.05, 0.012]],
  bezel: [[0.045, 0], [0.05, 0.006], [0.046, 0.014], [0.038, 0.016]],
  saltBox: [[0.04, 0], [0.042, 0.1], [0.036, 0.11]],
  jar: [[0.05, 0], [0.055, 0.03], [0.05, 0.13], [0.03, 0.15], [0.03, 0.17]],
  collar: [[0.11, 0], [0.1, 0.03], [0.081, 0.05], [0.081, 0.08]],
  rosette: [[0.13, 0], [0.13, 0.01], [0.085, 0.02], [0.08, 0.03]],
  pot: [
    [0.001, 0], [0.1, 0.005], [0.12, 0.04], [0.125, 0.19], [0.13, 0.2], [0.122, 0.205], [0.116, 0.19], [0.112, 0.03],
    [0.001, 0.02],
  ],
  potLid: [[0.128, 0], [0.12, 0.015], [0.06, 0.03], [0.02, 0.035], [0.02, 0.05], [0.03, 0.055], [0.001, 0.06]],
  kettle: [[0.001, 0], [0.09, 0.004], [0.11, 0.04], [0.105, 0.1], [0.07, 0.15], [0.045, 0.16], [0.045, 0.17]],
  kettleLid: [[0.05, 0], [0.04, 0.012], [0.012, 0.018], [0.01, 0.03], [0.016, 0.04], [0.001, 0.042]],
  pan: [[0.001, 0], [0.09, 0.003], [0.11, 0.04], [0.104, 0.042], [0.085, 0.01], [0.001, 0.008]],
  fat: [[0.001, 0.009], [0.08, 0.01], [0.085, 0.014], [0.001, 0.013]],
} as const

// biome-ignore format: routes; those that start from x = 0 are moved to their places
const ROUTES = {
  lever: [[0.6, 0.4, -0.36], [0.6, 0.39, -0.385], [0.6, 0.36, -0.39]],
  latch: [[-0.405, 0.6, -0.348], [-0.385, 0.6, -0.37], [-0.355, 0.6, -0.375]],
  bracket: [[0, 1.1, 0.3], [0, 1.2, 0.27], [0, 1.3, 0.16], [0, 1.34, 0.11]],
  elbow: [[0, 2.13, 0.2], [0, 2.21, 0.21], [0, 2.25, 0.27], [0, 2.26, 0.32], [0, 2.26, 0.36]],
  bail: [[-0.135, 1, 0], [-0.11, 1.2, -0.05], [0, 1.27, -0.08], [0.11, 1.2, -0.05], [0.135, 1, 0]],
  spout: [[0.085, 0.9, -0.04], [0.14, 0.95, -0.06], [0.17, 1.02, -0.07], [0.19, 1.05, -0.075]],
  kettleHandle: [[-0.07, 0.99, 0], [-0.06, 1.1, 0], [0, 1.14, 0], [0.06, 1.1, 0], [0.07, 0.99, 0]],
  panHandle: [[0.25, 0.875, 0.15], [0.33, 0.885, 0.15], [0.4, 0.89, 0.15]],
  poker: [[0.52, 0.825, -0.12], [0.64, 0.83, -0.1], [0.67, 0.835, -0.07]],
} as const

/**
 * The front faces -z and the wall is at +z, with y measured from the floor. The steps share
 * nothing but the builder and one iron material, and hand no results on: parts meet because their
 * coordinates agree, so a changed height or depth has to be followed through the neighbouring
 * steps.
 */
export function buildRange(): Group {
  const [b, iron] = [furnitureBuilder(7800), castIronMaterial()]
  for (const step of [
    addBody,
    addBoilingPlates,
    addTower,
    addFireDoor,
    addLatch,
    addAshDrawer,
    addOvenDoor,
    addOvenTrim,
    addTowelRail,
    addWarmingShelf,
    addStovepipe,
    addStockpot,
    addKettle,
    addPanAndPoker,
  ])
    step(b, iron)
  return finishFurniture(b, 'cuisinière', {
    box: [1.6, 0.75],
    light: { y: 0.5, z: -0.6, color: '#ff7a30', power: 0.7, kind: 'feu' },
  })
}

function addBody(b: FurnitureBuilder, iron: Material): void {
  for (const [s, sz] of CORNERS) {
    // CORNERS gives the signs. The leg's bow and flare in x are multiplied by s and so mirror left
    // to right, whereas its offsets in z are not, so all four feet lean to the front.
    const [x, z] = [0.72 * s, 0.27 * sz]
    // biome-ignore format: a route
    const leg: Route = [[x, 0.17, z], [x + 0.012 * s, 0.11, z - 0.012], [x, 0.05, z], [x + 0.018 * s, 0.012, z - 0.02]]
    b.add(
      loftedTube(leg, t => 0.032 - 0.014 * t, { n: 6 }),
      iron,
    )
    // Repeats the offsets of the leg's last point, so the foot stays under the leg. With s = 1 and
    // sz = -1 both end at x = 0.738, z = -0.29.
    b.add(ball(0.026, x + 0.018 * s, 0.01, z - 0.02, [1.2, 0.5, 1.2]), iron)
  }
  // The numbers are width, height, depth and edge radius, then x, the underside's y, and z.
  // Heights therefore stack: the base fills 0.15 to 0.19, the oven body starts 0.01 inside it and
  // ends at 0.8, and the cooktop's 0.035 brings it to TOP.
  addBlock(b, 1.58, 0.04, 0.68, 0.012, 0, 0.15, 0, iron, { uv: [3, 1] })
  addBlock(b, 1.2, 0.62, 0.64, 0.02, -0.19, 0.18, 0, iron, { uv: [3, 2] })
  addBlock(b, 0.36, 0.58, 0.6, 0.025, 0.6, 0.19, 0.01, iron, { uv: [1, 2] })
  addBlock(b, 1.24, 0.035, 0.68, 0.01, -0.19, 0.8, 0, iron, { uv: [3, 2] })
  addBlock(b, 1.24, 0.02, 0.03, 0.008, -0.19, TOP, -0.33, iron)
}

function addBoilingPlates(b: FurnitureBuilder, iron: Material): void {
  for (const x of [-0.58, -0.22, 0.14]) {
    for (const z of [-0.14, 0.15]) {
      // Lifted by 0.0005 so that it doesn't flicker against the cooktop. It shows as the dark gap
      // between the lid, which ends at 0.058, and the ring, which begins at 0.062.
      b.add(flatDisc(0.116, 14).translate(x, TOP + 0.0005, z), M.black())
      // both are drawn from the middle outward, which would turn their faces down
      for (const profile of [PROFILES.plateRing, PROFILES.plateLid])
        b.add(lathe(profile.toReversed(), 14).translate(x, TOP, z), iron)
      // An offset of 0.035 falls on the lid and 0.088 on the ring, whose top runs from 0.064 to
      // 0.106.
      for (const slot of [0.035, 0.088]) b.add(boxAt(0.024, 0.004, 0.008, x, 0.8475, z - slot), M.black())
    }
  }
}

function addTower(b: FurnitureBuilder, iron: Material): void {
  const brass = kitchenBrassMaterial()
  // Continues the firebox, whose top is 0.19 + 0.58 = 0.77. The two slabs end at 0.82, the height
  // at which the poker lies.
  addBlock(b, 0.36, 0.03, 0.6, 0.012, 0.6, 0.77, 0.01, iron)
  addBlock(b, 0.3, 0.02, 0.5, 0.01, 0.6, 0.8, 0.02, iron)
  b.add(ball(0.018, 0.6, 0.825, -0.18, [1, 0.7, 1]), brass)
  for (const x of [0.5, 0.7]) b.cyl(0.008, 0.008, 0.05, 6, x, 0.8, 0.27, iron, ALONG_X)
  addBlock(b, 0.37, 0.035, 0.012, 0.005, 0.6, 0.62, -0.295, nickelMaterial())
  b.add(frontLathe(PROFILES.tap, 8).translate(0.6, 0.4, -0.29), brass)
  b.add(loftedTube(ROUTES.lever, 0.008, { n: 4 }), brass)
  b.box(0.012, 0.04, 0.012, 0.6, 0.41, -0.36, brass, { rz: 0.4 })
}

/** The fire shows between the louvres of its window, and through the gap below. */
function addFireDoor(b: FurnitureBuilder, iron: Material): void {
  addBlock(b, 0.36, 0.25, 0.024, 0.01, FIRE, 0.47, -0.33, iron)
  for (const y of [0.7, 0.47]) addBlock(b, 0.36, 0.018, 0.012, 0.004, FIRE, y, -0.346, nickelMaterial())
  // These are FIRE - 0.171 and FIRE + 0.171 worked out by hand, just inside the edges of a door
  // 0.36 wide.
  for (const x of [-0.726, -0.384]) addBlock(b, 0.018, 0.25, 0.012, 0.004, x, 0.47, -0.346, nickelMaterial())
  // Depth does the layering: coals at -0.343, louvres at -0.347 and the brass knob at -0.352, each
  // nearer to the viewer. Bring the coals forward and they would cover the louvres.
  b.add(facingDisc(0.06, 12).translate(FIRE, 0.595, -0.343), M.coals())
  for (let k = 0; k < 8; k++) {
    // The slat is turned while still beside the origin, which swings it round like a spoke in
    // steps of 45 degrees; only then is it moved to the window. Turned after the move, it would
    // swing about the range's own origin.
    const louvre = boxAt(0.012, 0.055, 0.006, 0, 0.03, 0).rotateZ((TAU * k) / 8 - PI / 2)
    b.add(louvre.translate(FIRE, 0.595, -0.347), iron)
  }
  b.add(frontLathe(PROFILES.window, 12).translate(FIRE, 0.595, -0.343), iron)
  b.add(ball(0.014, FIRE, 0.595, -0.352), kitchenBrassMaterial())
  // The door's underside is at 0.47, so this strip of coals at 0.468 glows along its lower edge.
  b.box(0.3, 0.004, 0.004, FIRE, 0.468, -0.344, M.coals())
}

function addLatch(b: FurnitureBuilder, iron: Material): void {
  const nickel = nickelMaterial()
  for (const y of [0.5, 0.64]) {
    // The hinges stand just past the door's left edge at -0.735, and the latch's route crosses the
    // right edge at -0.375.
    b.cyl(0.011, 0.011, 0.05, 6, -0.745, y, -0.34, iron)
    b.cyl(0.004, 0.004, 0.07, 4, -0.745, y - 0.01, -0.34, nickel)
  }
  b.add(loftedTube(ROUTES.latch, 0.007, { n: 4 }), nickel)
  // Seven rings spaced 0.006 apart, each 0.005 thick, pass for a coiled grip. The quarter turn
  // about y threads them along x.
  for (let k = 0; k < 7; k++)
    b.add(
      hoop(0.009, 0.0025)
        .rotateY(PI / 2)
        .translate(-0.355 + 0.006 * k, 0.6, -0.375),
      nickel,
    )
}

function addAshDrawer(b: FurnitureBuilder, iron: Material): void {
  addBlock(b, 0.34, 0.2, 0.022, 0.008, FIRE, 0.235, -0.33, iron)
  b.box(0.16, 0.012, 0.004, FIRE, 0.31, -0.343, M.coals())
  addBlock(b, 0.06, 0.018, 0.012, 0.004, -0.525, 0.305, -0.35, nickelMaterial())
  b.add(ball(0.012, FIRE, 0.27, -0.35), kitchenBrassMaterial())
}

function addOvenDoor(b: FurnitureBuilder, iron: Material): void {
  const nickel = nickelMaterial()
  addBlock(b, 0.64, 0.44, 0.026, 0.012, OVEN, 0.24, -0.333, iron, { uv: [2, 1.5] })
  // Each layer starts inside the last and stands out further: the door's face is at -0.346, this
  // panel's at -0.357 and the nickel strips' at -0.361. Overlapping them leaves no gap and no two
  // faces at one depth.
  addBlock(b, 0.5, 0.3, 0.014, 0.01, OVEN, 0.29, -0.35, iron)
  for (const y of [0.59, 0.285]) addBlock(b, 0.52, 0.012, 0.01, 0.004, OVEN, y, -0.356, nickel)
  for (const x of [-0.21, 0.3]) addBlock(b, 0.012, 0.3, 0.01, 0.004, x, 0.29, -0.356, nickel)
  for (const x of [-0.175, 0.265]) {
    b.cyl(0.012, 0.012, 0.06, 6, x, 0.245, -0.345, iron, ALONG_X)
    b.cyl(0.005, 0.005, 0.075, 4, x, 0.245, -0.345, nickel, ALONG_X)
  }
  for (const x of [-0.155, 0.245]) b.beam([x, 0.64, -0.35], [x, 0.64, -0.39], 0.008, nickel)
  b.cyl(0.011, 0.011, 0.44, 8, OVEN, 0.64, -0.39, kitchenBrassMaterial(), ALONG_X)
}

/** Thermometer, maker's plate, vents. */
function addOvenTrim(b: FurnitureBuilder, iron: Material): void {
  const plate = kitchenTexturedMaterial('plaque-fabricant', rangePlateTexture(), {
    roughness: 0.5,
    metalness: 0.4,
  })
  b.add(frontLathe(PROFILES.bezel, 12).translate(OVEN, 0.49, -0.356), kitchenBrassMaterial())
  // The bezel is 0.016 deep from -0.356, so the dial lies 0.0005 short of its front. Being 0.039
  // in radius against an opening of 0.038, its edge is tucked under the rim.
  b.add(
    facingDisc(0.039, 12).translate(OVEN, 0.49, -0.3715),
    roundTexturedMaterial('cadran', ovenDialTexture(), 0.2),
  )
  // A plane faces +z, so it takes a half turn to show its lettering at the front. It sits 0.0015
  // ahead of the body's face at -0.32.
  b.add(new PlaneGeometry(0.2, 0.05).rotateY(PI).translate(OVEN, 0.715, -0.3215), plate)
  addBlock(b, 0.62, 0.05, 0.02, 0.006, OVEN, 0.18, -0.33, iron)
  // Nine slots from -0.195 to 0.285, whose middle is OVEN.
  for (let k = 0; k < 9; k++) b.box(0.012, 0.03, 0.006, -0.195 + 0.06 * k, 0.19, -0.342, M.black())
}

function addTowelRail(b: FurnitureBuilder): void {
  const [brass, { y, z }, fold] = [kitchenBrassMaterial(), RAIL, 0.015]
  b.cyl(0.011, 0.011, 1.62, 8, -0.02, y, z, brass, ALONG_X)
  for (const x of [-0.82, 0.78]) {
    b.beam([x, y, z], [x, 0.79, -0.31], 0.008, brass)
    b.add(ball(0.016, x + 0.02 * Math.sign(x), y, z), brass)
  }
  const towel = displaceVertices(new PlaneGeometry(0.22, 0.46, 4, 12), p => {
    // Treats p.y as distance along the cloth. A half turn of radius 0.015 uses up about 0.024 on
    // either side of the middle; hang is what is left to drop, and is negative on the bend.
    const hang = abs(p.y) - (PI * fold) / 2
    // The last factor makes the ripple start from nothing at the rail and reach full strength
    // 0.125 below it, so the hanging part joins the bend without a step.
    const wave = 0.004 * sin(28 * p.x + 9 * hang) * min(1, 8 * hang)
    // Wraps the middle round the rail. Where hang is 0 the angle is 90 degrees and this gives y =
    // 0, z = -0.015 or 0.015, the same as the branch below, so the two meet.
    if (hang < 0) p.set(p.x, fold * cos(p.y / fold), -fold * sin(p.y / fold))
    else p.set(p.x, -hang, -Math.sign(p.y) * (fold + wave))
  })
  b.add(towel.translate(0.32, y, z), teaTowelMaterial(), { two: true })
}

function addWarmingShelf(b: FurnitureBuilder, iron: Material): void {
  addBlock(b, 1.24, 0.5, 0.025, 0.008, -0.19, TOP, 0.31, iron, { uv: [3, 1.5] })
  // Its top is 1.34 + 0.03 = 1.37, the height repeated for the front lip, the salt box and the
  // jar, which must all move with it.
  addBlock(b, 1.28, 0.03, 0.24, 0.01, -0.19, 1.34, 0.22, iron, { uv: [3, 1] })
  addBlock(b, 1.28, 0.025, 0.02, 0.006, -0.19, 1.37, 0.105, iron)
  for (const x of [-0.78, 0.4]) b.add(loftedTube(ROUTES.bracket, 0.012, { n: 6 }).translate(x, 0, 0), iron)
  b.add(lathe(PROFILES.saltBox, 8).translate(0.25, 1.37, 0.22), facetedMaterial('boîte-sel', '#5a4a3a'))
  b.add(lathe(PROFILES.jar, 8).translate(-0.62, 1.37, 0.22), facetedMaterial('grès-brun', '#4a3020', 0.45))
}

function addStovepipe(b: FurnitureBuilder, iron: Material): void {
  const { x, z } = PIPE
  b.add(lathe(PROFILES.collar).translate(x, TOP, z), iron)
  b.cyl(0.075, 0.075, 1.25, 10, x, 0.9, z, iron, { uv: [1, 3] })
  for (const y of [1.33, 1.72, 2.02]) b.cyl(0.081, 0.081, 0.025, 10, x, y, z, iron)
  // Longer than the pipe is wide (-0.195 to -0.045), so the rod sticks out on both sides; the
  // small grip is on its left end.
  b.beam([-0.23, 1.5, z], [-0.03, 1.5, z], 0.005, iron)
  addBlock(b, 0.06, 0.012, 0.03, 0.004, -0.25, 1.494, z, iron)
  // Same radius and ten sides as the straight pipe, so the joint matches. The ends can stay open:
  // one meets the pipe and the other runs into the rosette at the wall.
  b.add(loftedTube(ROUTES.elbow, 0.075, { n: 8, rad: 10, caps: false }).translate(x, 0, 0), iron)
  b.add(frontLathe(PROFILES.rosette, 10).translate(x, 2.26, 0.36), iron)
}

function addStockpot(b: FurnitureBuilder, iron: Material): void {
  // The pose's y is 0, so heights inside it remain heights above the floor, and ROUTES can be
  // written round x = 0. The bail ends at x = -0.135 and 0.135, y = 1, exactly where the two rings
  // are.
  addPosed(b, poseMatrix(-0.58, 0, 0.15), pot => {
    pot.put(lathe(PROFILES.pot, 14).translate(0, ON_PLATE, 0), iron)
    pot.put(lathe(PROFILES.potLid, 14).translate(0, 1.05, 0), iron)
    for (const s of SIDES)
      pot.put(
        hoop(0.02, 0.006)
          .rotateY(PI / 2)
          .translate(0.135 * s, 1, 0),
        iron,
      )
    pot.put(loftedTube(ROUTES.bail, 0.004, { n: 14, rad: 4 }), iron)
  })
}

function addKettle(b: FurnitureBuilder, iron: Material): void {
  addPosed(b, poseMatrix(-0.22, 0, -0.14), kettle => {
    kettle.put(lathe(PROFILES.kettle, 14).translate(0, ON_PLATE, 0), copperMaterial(), SMOOTH)
    // The lid rests on the kettle's mouth: ON_PLATE + 0.17 = 1.018.
    kettle.put(lathe(PROFILES.kettleLid, 12).translate(0, 1.018, 0), copperMaterial(), SMOOTH)
    kettle.put(
      loftedTube(ROUTES.spout, t => 0.022 - 0.014 * t, { n: 8 }),
      copperMaterial(),
      SMOOTH,
    )
    kettle.put(loftedTube(ROUTES.kettleHandle, 0.006, { n: 10 }), iron)
  })
}

function addPanAndPoker(b: FurnitureBuilder, iron: Material): void {
  // Unlike the pot and the kettle, the pan has no pose. Its handle's route is in the range's
  // coordinates and starts at x = 0.25, the pan's middle plus its 0.11 radius, so moving the pan
  // means rewriting that route as well.
  b.add(lathe(PROFILES.pan, 14).translate(0.14, ON_PLATE, 0.15), iron)
  b.add(loftedTube(ROUTES.panHandle, 0.009, { n: 4 }), iron)
  // Starts 0.001 above the pan's inner floor, enough to keep the two surfaces apart.
  b.add(lathe(PROFILES.fat).translate(0.14, ON_PLATE, 0.15), facetedMaterial('graisse', '#2a2010', 0.15))
  b.add(loftedTube(ROUTES.poker, 0.006, { n: 4 }), iron)
}
