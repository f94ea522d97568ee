// The banquet table: laid for eight, and left in the middle of the meal.

import {
  CylinderGeometry,
  DoubleSide,
  type Group,
  IcosahedronGeometry,
  Matrix4,
  Shape,
  TetrahedronGeometry,
} from 'three'
import { TAU } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import { displaceVertices } from '../final'
import {
  addCandelabrum,
  finishFurniture,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { addCutlery, addPlate, addWineGlass } from './couvert'
import { board, filletBoxGeometry, flatDisc, halfSphere, layFlat, SIDES, splitFaces } from './formes'
import {
  addSeatingPart as add,
  addFilletBox,
  addTableFrame,
  clothDropGeometry,
  frameAt,
  inFrame,
  type SeatingBuilder,
} from './kit'
import {
  bottleGlassMaterial,
  breadCrustMaterial,
  facetedStuff,
  tintedFoodMaterial as food,
  mahoganyGrainMaterial,
  seatingVelvetMaterial,
  silverMaterial,
  tableclothMaterial,
} from './matieres'
import { addBreadLoaf, addCrumbs, addFruit, addGrapeBunch, addMeatBone, addRoastPoultry } from './mets'
import { jarLabelTexture } from './papiers'
import { tableclothTexture } from './textures'

const { abs, cos, hypot, PI, sin } = Math

/** Heights of the cloth, of the runner on it, and of a plate's well. */
const CLOTH = 0.786
const RUNNER = 0.789
/**
 * A plate stands on the cloth, so its well is 0.008 higher. What is left on the plate is placed
 * from this height, and it must change if the plate's profile does.
 */
const WELL = 0.794
const PURPLE = '#3a1636'

// biome-ignore format: profiles
const PROFILES = {
  core: [[0, 0], [0.018, 0.004], [0.022, 0.012], [0.008, 0.026], [0.006, 0.04], [0.02, 0.054], [0.016, 0.064], [0, 0.068]],
  platter: [[0, 0.004], [0.2, 0.004], [0.21, 0], [0.22, 0.002], [0.25, 0.018], [0.245, 0.02], [0.21, 0.008], [0, 0.008]],
  stand: [
    [0.06, 0], [0.062, 0.008], [0.02, 0.02], [0.015, 0.07], [0.03, 0.08], [0.13, 0.1], [0.14, 0.11], [0.135, 0.112],
    [0.125, 0.104], [0.03, 0.088], [0, 0.088],
  ],
  bottle: [
    [0.037, 0], [0.038, 0.006], [0.038, 0.2], [0.034, 0.23], [0.016, 0.26], [0.013, 0.3], [0.015, 0.305],
    [0.015, 0.318], [0, 0.318],
  ],
} as const

/** Each plate's place, and the side of the table on which its guest sat. */
const SETTINGS = [0, 1, 2, 3].flatMap(column =>
  SIDES.map(s => ({ x: -1.2 + 0.8 * column, z: 0.37 * s, s, spilt: column === 2 && s < 0 })),
)
type Setting = (typeof SETTINGS)[number]

/**
 * Builds from the table up: frame, cloth, lights, places, then the dishes. The steps share the
 * random source `b.R`, so changing their order, or the number of draws in one, alters the later
 * ones.
 */
export function buildBanquetTable(b: SeatingBuilder): Group {
  addTableFrame(b, 3, 1.1, 0.78, mahoganyGrainMaterial(), 0.045, M.brass())
  addCloth(b)
  addCandelabrum(b, -0.85, RUNNER, 0)
  addCandelabrum(b, 0.85, RUNNER, 0, 1, b.R() < 0.6)
  for (const setting of SETTINGS) addSetting(b, setting)
  // A second pass, after the places are all laid. Merging it into the loop above would keep the
  // same objects but reorder the draws, and so change the whole meal.
  for (const setting of SETTINGS) {
    addLeftover(b, setting)
    addSmearAndNapkin(b, setting)
  }
  addRoast(b)
  addFruitStand(b)
  addBreadBoard(b)
  addBottle(b, frameAt(-1.28, RUNNER, 0.06))
  // The second bottle lies on its side. The quarter turn points it along −x, the shift of 0.16
  // centres its 0.318 length on the frame, and the lift of 0.038 is its radius, so it rests on the
  // runner.
  addBottle(
    b,
    frameAt(1.2, RUNNER, -0.04, 0.6).multiply(
      new Matrix4().makeRotationZ(PI / 2).setPosition(0.16, 0.038, 0),
    ),
  )
  addSpiltWine(b, 1.36, -0.06, 0.09, 1.6)
  addCheeseBoard(b)
  return finishFurniture(b, 'table de banquet', {
    box: [3, 1.1],
    top: CLOTH,
    light: { y: 1.3, color: '#ffb868', power: 0.9, kind: 'bougie' },
  })
}

/**
 * The top sheet is 0.05 wider than the table on each side, and the four drops hang exactly at its
 * edges. They start at 0.784, inside the sheet's thickness of 0.78 to 0.786, which hides the join.
 */
function addCloth(b: SeatingBuilder): void {
  const linen = tableclothMaterial()
  add(b, filletBoxGeometry(3.1, 0.006, 1.2, 0.003).translate(0, 0.783, 0), linen, { uv: [3, 1], dark: 0.8 })
  for (const s of SIDES) {
    // The drop is turned half round for the far side, so that its front faces outwards on both.
    const side = clothDropGeometry(b, 3.1, 0.32).rotateY(s < 0 ? PI : 0)
    add(b, side.translate(0, 0.784, 0.6 * s), linen, { two: true, uv: [3, 0.3], dark: 0.7 })
    const end = clothDropGeometry(b, 1.2, 0.32).rotateY((s * PI) / 2)
    add(b, end.translate(1.55 * s, 0.784, 0), linen, { two: true, uv: [1, 0.3], dark: 0.7 })
  }
  // The box is placed by its middle: 0.7875 with a thickness of 0.003 spans 0.786 to 0.789, from
  // the cloth to the runner height used elsewhere.
  add(b, boxAt(2.5, 0.003, 0.36, 0, 0.7875, 0), seatingVelvetMaterial('#5a1414'), { dark: 0.85 })
}

/**
 * The sideways offsets are multiplied by `s`, so guests facing each other both find the fork on
 * their left and the knife and spoon on their right.
 */
function addSetting(b: SeatingBuilder, { x, z, s, spilt }: Setting): void {
  const facing = s > 0 ? PI : 0
  // Up to 0.06 either way. It is used as it is for angles in radians, and cut to a tenth for
  // positions, so cutlery shifts by at most 0.006.
  const jitter = () => (b.R() - 0.5) * 0.12
  addPlate(b, x, CLOTH, z)
  addCutlery(b, 'fourchette', x - 0.165 * s, CLOTH, z + 0.1 * jitter(), facing + jitter())
  addCutlery(b, 'couteau', x + 0.165 * s, CLOTH, z, facing + jitter())
  addCutlery(b, 'cuillère', x + 0.2 * s, CLOTH, z + 0.1 * jitter(), facing + jitter())
  // About six glasses in ten are given wine, filled from 0.3 to 0.8. The level is drawn just for
  // those, so the count of draws varies from place to place.
  addWineGlass(b, x + 0.12 * s, CLOTH, 0.19 * s, b.R() < 0.6 ? 0.3 + 0.5 * b.R() : 0, spilt ? -0.5 : 0)
  if (spilt) addSpiltWine(b, x + 0.2 * s, 0.15 * s, 0.07, 1.4)
}

function addSpiltWine(b: SeatingBuilder, x: number, z: number, radius: number, stretch: number): void {
  // The disc floats 0.001 above the cloth so that the two surfaces don't flicker.
  add(b, flatDisc(radius, 9).scale(stretch, 1, 1).translate(x, 0.787, z), food('vin', '#3a0a12', 0.15), {
    dark: 0.9,
  })
}

/** Bones, a crust, an apple core or a stripped stalk. */
function addLeftover(b: SeatingBuilder, { x, z, s }: Setting): void {
  const { R } = b
  // One draw picks the leftover: 35% bones, 20% a crust, 20% a core and 25% a stalk. A value of
  // 0.6, for instance, fails the first two tests and gives the core. The branches then use
  // different numbers of draws, which shifts the later places.
  const which = R()
  if (which < 0.35) {
    addMeatBone(b, x + 0.02, WELL, z - 0.02 * s, 3 * R())
    if (R() < 0.5) addMeatBone(b, x - 0.03, 0.796, z + 0.02, 3 * R(), 0.8)
  } else if (which < 0.55) {
    const crust = halfSphere('upper', 1, 7, 4).scale(0.03, 0.02, 0.022)
    add(b, crust.translate(x, WELL, z), breadCrustMaterial(), { smooth: 1.1 })
    addCrumbs(b, x, WELL, z, 8, 0.06, 0.05)
  } else if (which < 0.75) {
    const core = lathe(PROFILES.core, 8)
      .rotateZ(PI / 2)
      .rotateY(3 * R())
    // The core lies on its side, and its widest radius is 0.022, so 0.794 + 0.022 = 0.816 makes it
    // just touch the plate's well.
    add(b, core.translate(x, 0.816, z), food('trognon', '#d6c48a', 0.6), { smooth: 1 })
    addCrumbs(b, x, WELL, z, 4, 0.05, 0.05)
  } else addGrapeBunch(b, [x - 0.04, 0.802, z], [x + 0.04, 0.8, z + 0.02], 3, PURPLE, WELL)
}

function addSmearAndNapkin(b: SeatingBuilder, { x, z, s }: Setting): void {
  const { R } = b
  if (R() < 0.5) {
    const smear = flatDisc(0.05, 8)
      .scale(1.5, 1, 1)
      .rotateY(3 * R())
    smear.translate(x + 0.04 * (R() - 0.5), 0.7948, z + 0.04 * (R() - 0.5))
    add(b, smear, food('sauce', '#4a2c14', 0.3), { dark: 0.9 })
  }
  if (R() < 0.35) {
    // Both faces share the first ripple, so the cloth bends as one; the second is added to the
    // upper half alone and gives the top its own folds.
    const napkin = displaceVertices(filletBoxGeometry(0.16, 0.022, 0.12, 0.009, 1, [2, 1, 2]), p => {
      p.y += 0.006 * sin(60 * p.x + 40 * p.z) + (p.y > 0 ? 0.004 * cos(50 * p.z) : 0)
    })
    // Half of its 0.022 thickness below 0.797 is 0.786, the cloth. It lies beyond the fork, on the
    // same side.
    napkin.rotateY(3 * R()).translate(x - 0.26 * s, 0.797, z - 0.05 * s)
    add(b, napkin, facetedStuff('serviette', tableclothTexture(), 0.95), { dark: 0.8 })
  }
}

function addRoast(b: SeatingBuilder): void {
  const { R } = b
  add(b, lathe(PROFILES.platter, 18).scale(1, 1, 0.68).translate(0, RUNNER, 0), silverMaterial(), {
    smooth: 0.9,
  })
  // The platter's well is at 0.789 + 0.008 = 0.797; the gravy lies 0.0005 above it.
  add(b, flatDisc(0.17, 14).scale(1, 1, 0.62).translate(0, 0.7975, 0), food('jus', '#4a2a10', 0.08), {
    dark: 0.9,
  })
  addRoastPoultry(b, 0, 0.797, 0, PI / 2 + 0.2, 1.1)
  for (let i = 0; i < 9; i++) {
    // Nine potatoes stand 40 degrees apart, each shifted by up to 17 degrees, so they look
    // scattered but keep their order. Their ellipse of 0.17 by 0.105 follows the rim of the gravy.
    const a = (TAU * i) / 9 + 0.3 * R()
    const potato = new IcosahedronGeometry(0.018).scale(1.2, 0.8, 1).rotateY(3 * R())
    potato.translate(0.17 * cos(a), 0.807, 0.105 * sin(a))
    add(b, potato, food('patate', '#94682e', 0.45), {
      smooth: 1.2,
      tint: [1, 0.9 + 0.12 * R(), 0.85],
      dark: 0.8,
    })
  }
  for (let i = 0; i < 7; i++) {
    const sprig = new TetrahedronGeometry(0.008).rotateX(3 * R())
    add(b, sprig.translate((R() - 0.5) * 0.3, 0.803, (R() - 0.5) * 0.18), food('persil', '#2e4a16', 0.7))
  }
  addCutlery(b, 'couteau', 0.13, 0.801, 0.13, 2.1)
  addCutlery(b, 'fourchette', 0.2, 0.801, 0.1, 2.3)
}

function addFruitStand(b: SeatingBuilder): void {
  add(b, lathe(PROFILES.stand, 14).translate(-0.45, RUNNER, 0), silverMaterial(), { smooth: 0.9 })
  addFruit(b, 'pomme', -0.48, 0.879, 0.03)
  addFruit(b, 'pomme verte', -0.41, 0.881, -0.035)
  addFruit(b, 'poire', -0.4, 0.879, 0.045, 1, 0.3)
  addFruit(b, 'pomme', -0.495, 0.883, -0.05, 0.95, 0.2)
  // This bunch starts above the fruit and falls past the rim of the stand, so it is given the
  // runner's height as the surface below, as the stalks on the plates are given the well.
  addGrapeBunch(b, [-0.39, 0.924, 0], [-0.26, 0.824, -0.03], 50, PURPLE, RUNNER)
  addGrapeBunch(b, [-0.47, 0.939, -0.04], [-0.56, 0.909, 0.07], 22, '#8a9a3a')
  for (let i = 0; i < 5; i++) {
    // With a radius of 0.0095, a middle at 0.798 puts these loose grapes on the runner.
    const grape = new IcosahedronGeometry(0.0095).translate(-0.27 + 0.12 * b.R(), 0.798, -0.1 + 0.2 * b.R())
    add(b, grape, food('raisin', PURPLE, 0.3), { smooth: 1.3 })
  }
}

function addBreadBoard(b: SeatingBuilder): void {
  // The board's top is 0.789 + 0.022 = 0.811, the height used for the loaf, the knife and the
  // first crumbs. The second, wider scatter falls on the runner around it.
  addFilletBox(b, 0.36, 0.022, 0.26, 0.45, RUNNER, 0, M.oak(), { r: 0.008, dark: 0.75 })
  addBreadLoaf(b, 0.41, 0.811, -0.03, 0.3)
  addCutlery(b, 'couteau', 0.57, 0.811, -0.06, 0.4)
  addCrumbs(b, 0.45, 0.811, 0.02, 18, 0.15, 0.1)
  addCrumbs(b, 0.5, RUNNER, 0.06, 14, 0.25, 0.14)
}

function addBottle(b: SeatingBuilder, frame: Matrix4): void {
  // The label wraps 2.4 radians of the bottle, centred on its front, and stands 0.0005 off the
  // glass so that it shows; the foil does the same at the neck.
  const label = new CylinderGeometry(0.0385, 0.0385, 0.07, 10, 1, true, -1.2, 2.4).translate(0, 0.12, 0)
  const foil = new CylinderGeometry(0.0155, 0.0155, 0.03, 8).translate(0, 0.3, 0)
  // The parts are modelled standing at the origin, and the frame places them, so the same code
  // serves the upright bottle and the fallen one.
  inFrame(b, frame, () => {
    add(b, lathe(PROFILES.bottle, 12), bottleGlassMaterial(), { smooth: 0.9 })
    add(b, label, facetedStuff('étiquette', jarLabelTexture(), 0.9, { side: DoubleSide }), { dark: 0.85 })
    add(b, foil, food('capsule', '#5a1018', 0.4), { smooth: 0.9 })
  })
}

function addCheeseBoard(b: SeatingBuilder): void {
  addFilletBox(b, 0.22, 0.016, 0.16, 1.24, RUNNER, 0.1, M.oak(), { dark: 0.75 })
  // A slice of 0.7 radians with its point at the origin. The line ends exactly where the arc
  // begins, at −0.35.
  const sector = new Shape().lineTo(0.11 * cos(0.35), -0.11 * sin(0.35)).absarc(0, 0, 0.11, -0.35, 0.35)
  const wedge = layFlat(board(sector, 0.055, 0, 6)).translate(0, 0.0275, 0)
  // Rind is what faces sideways and lies more than 0.1 from the point, the curved outer rim. The
  // two cut sides also face sideways but run in to the point, so they go with the paste, as do the
  // top and the bottom.
  const [rind, paste] = splitFaces(wedge, (normal, { x, z }) => abs(normal.y) < 0.5 && hypot(x, z) > 0.1)
  inFrame(b, frameAt(1.28, 0.805, 0.06, 2.4), () => {
    add(b, paste, food('fromage', '#d8b04a', 0.6), { dark: 0.85 })
    add(b, rind, food('croûte', '#a8782a', 0.7), { dark: 0.85 })
  })
}
