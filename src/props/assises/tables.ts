// Which table a variant means, and three of them: the reading table, the pedestal table, the overturned one.

import {
  type Group,
  IcosahedronGeometry,
  Shape,
  SphereGeometry,
  TetrahedronGeometry,
  TorusGeometry,
} from 'three'
import { TAU } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { displaceVertices } from '../final'
import {
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { buildBanquetTable } from './banquet'
import { board, flatDisc, layFlat } from './formes'
import {
  addSeatingPart as add,
  addFilletBox,
  addRod,
  addTableFrame,
  addTipped,
  frameAt,
  type SeatingBuilder,
} from './kit'
import { addGreenShadeLamp, addOilLamp } from './lampes'
import { addBookPile, addClosedBook, addInkwellAndQuill, addOpenBook, type BookSize } from './livres'
import {
  clearGlassMaterial,
  deskBlotterMaterial,
  tintedFoodMaterial as food,
  laceDoilyMaterial,
  mahoganyGrainMaterial,
} from './matieres'
import { addPaperSheet, PILED, paperMaterial } from './papiers'
import { buildKitchenTable, buildSmallKitchenTable } from './tables-de-cuisine'

const { abs, sin } = Math

/**
 * A table's place in this list is its variant number, from 0 for the banquet to 5 for the small
 * kitchen table. Adding one anywhere but at the end changes what the later numbers mean, and also
 * the seeds those tables are built with.
 */
const TABLES = [
  buildBanquetTable,
  buildReadingTable,
  buildKitchenTable,
  buildOverturnedTable,
  buildPedestalTable,
  buildSmallKitchenTable,
]

/**
 * Upper face of the blotter: its box is centred at 0.782 and 0.004 high. Whatever lies on the
 * blotter starts from here.
 */
const BLOTTER = 0.784
/**
 * The pedestal top ends at 0.69; the extra 0.001 keeps the lace from sharing its plane.
 */
const DOILY = 0.691
/**
 * Colour, width, thickness and depth. Each book is smaller than the one before it in all three
 * measures.
 */
const READING_PILE: BookSize[] = [
  ['#4a2010', 0.19, 0.05, 0.26],
  ['#1e2a3a', 0.17, 0.042, 0.24],
  ['#2a3a22', 0.16, 0.035, 0.22],
  ['#5a1a14', 0.13, 0.03, 0.19],
]
// biome-ignore format: kinds and numbers
const READING_SHEETS = [['notes', 0], ['lettre', 1], ['registre', 0], ['lettre', 1], ['notes', 0]] as const

// biome-ignore format: profiles
const PEDESTAL = {
  top: [[0, 0.655], [0.29, 0.655], [0.315, 0.664], [0.322, 0.676], [0.316, 0.69], [0, 0.69]],
  column: [
    [0, 0.12], [0.04, 0.12], [0.058, 0.16], [0.05, 0.2], [0.034, 0.3], [0.052, 0.42], [0.044, 0.5], [0.028, 0.58],
    [0.05, 0.62], [0.062, 0.655],
  ],
} as const

/**
 * A number outside the list gives a pedestal table, but still with its own seed: variant 9 builds
 * one from 7109, not from the 7104 of variant 4.
 */
export function buildTable(variant: number): Group {
  return (TABLES[variant] ?? buildPedestalTable)(furnitureBuilder(7100 + variant))
}

function buildReadingTable(b: SeatingBuilder): Group {
  const off = () => b.R() - 0.5
  addTableFrame(b, 1.6, 0.9, 0.78, mahoganyGrainMaterial(), 0.045, M.brass())
  add(b, boxAt(1.4, 0.004, 0.7, 0, 0.782, 0), deskBlotterMaterial('#1e3a26'), { dark: 0.85 })
  // The lamp hands back the height for its light, which goes to finishFurniture below. The z of
  // 0.24 is written in both places and must stay the same for the light to sit in the lamp.
  const y = addGreenShadeLamp(b, 0, BLOTTER, 0.24)
  addBookPile(b, 0.52, BLOTTER, 0.16, 0.3, READING_PILE)
  addClosedBook(b, 0.36, BLOTTER, 0.24, { ry: 1.2, col: '#3a1a2a', w: 0.15, t: 0.035, d: 0.21 })
  addOpenBook(b, 0.02, BLOTTER, -0.17, 0.06, { seed: 3 })
  // Each sheet lies 0.0012 above the last, from 0.785 to 0.7898, so that the overlapping papers
  // don't flicker. The three draws for x, z and turn happen in argument order, and keep x within
  // 0.06 of -0.45 and the turn within 0.45.
  for (const [k, [kind, n]] of READING_SHEETS.entries())
    addPaperSheet(
      b,
      -0.45 + 0.12 * off(),
      0.785 + 0.0012 * k,
      -0.08 + 0.12 * off(),
      0.9 * off(),
      kind,
      n,
      PILED,
    )
  // Scales each vertex by 0.75 to 1.1 according to its position alone. The faces of this geometry
  // don't share vertices, so copies of one corner must get the same factor or the ball would tear
  // open along its edges.
  const crumpled = displaceVertices(new IcosahedronGeometry(0.035, 1), p =>
    p.multiplyScalar(0.75 + 0.35 * abs(sin(140 * p.x + 90 * p.y + 60 * p.z))),
  )
  add(b, crumpled.translate(-0.62, 0.814, 0.2), paperMaterial('lettre', 1), { dark: 0.8 })
  addInkwellAndQuill(b, -0.3, BLOTTER, 0.22)
  addMagnifier(b)
  return finishFurniture(b, 'table de lecture', {
    box: [1.6, 0.9],
    top: BLOTTER,
    light: { y, z: 0.24, color: '#ffe0a8', power: 0.8, kind: 'lampe' },
  })
}

function addMagnifier(b: SeatingBuilder): void {
  add(b, layFlat(new TorusGeometry(0.04, 0.004, 4, 16)).translate(0.32, 0.788, -0.28), M.brass(), {
    smooth: 0.8,
  })
  // The ring's tube reaches in to a radius of 0.036, so a glass of 0.038 has its edge hidden in
  // the brass.
  add(b, flatDisc(0.038, 14).translate(0.32, 0.789, -0.28), clearGlassMaterial(), { smooth: 1 })
  addRod(b, [0.36, 0.79, -0.3], [0.46, 0.792, -0.36], 0.009, mahoganyGrainMaterial(), { r1: 0.007, seg: 8 })
}

function buildPedestalTable(b: SeatingBuilder): Group {
  const wood = mahoganyGrainMaterial()
  add(b, lathe(PEDESTAL.top, 22), wood, { smooth: 0.6 })
  add(b, lathe(PEDESTAL.column), wood, { smooth: 0.8 })
  // The leg is drawn in profile, with x running outwards and y up, and is then copied three times
  // a third of a turn apart. The foot ends at 0.315, inside the top's greatest radius of 0.322.
  const leg = new Shape().moveTo(0.03, 0.27).bezierCurveTo(0.12, 0.25, 0.17, 0.1, 0.27, 0.025)
  leg.lineTo(0.29, 0).lineTo(0.315, 0).lineTo(0.31, 0.03).bezierCurveTo(0.2, 0.09, 0.15, 0.22, 0.04, 0.34)
  for (let k = 0; k < 3; k++)
    add(b, board(leg, 0.022, 0.007, 6).rotateY((TAU * k) / 3 + 0.5), wood, { smooth: 0.6 })
  add(b, flatDisc(0.17, 24).translate(0, DOILY, 0), laceDoilyMaterial(), { two: true, dark: 0.9 })
  const y = addOilLamp(b, 0, DOILY, 0)
  addMatches(b)
  return finishFurniture(b, 'guéridon', {
    r: 0.32,
    top: 0.69,
    light: { y, color: '#ffc880', power: 0.7, kind: 'bougie' },
  })
}

function addMatches(b: SeatingBuilder): void {
  addFilletBox(b, 0.05, 0.016, 0.035, 0.17, DOILY, -0.12, food('allumettes', '#8a2a1a', 0.8), {
    ry: 0.4,
    r: 0.002,
  })
  for (const i of [0, 1]) {
    const y = DOILY + 0.002
    // One point serves as the end of the stick and the centre of its head, so the two can't drift
    // apart.
    const head: Triple = [0.16 + 0.03 * i, y, -0.03 - 0.05 * i]
    addRod(b, [0.12 + 0.03 * i, y, -0.05 - 0.02 * i], head, 0.0012, M.pine())
    add(b, new SphereGeometry(0.0025, 4, 3).translate(...head), M.black())
  }
}

/** Its top stands towards +z like a barricade. */
function buildOverturnedTable(b: SeatingBuilder): Group {
  // R is taken off the builder and called on its own, so it has to work without its receiver. It
  // still advances the same sequence as b.R().
  const [wood, { R }] = [mahoganyGrainMaterial(), b]
  // The table is built upright by the usual frame maker inside the callback, and addTipped lays
  // the whole of it over.
  addTipped(b, frameAt(0, 0, -0.35), [0, 0.55], () => addTableFrame(b, 2, 1, 0.78, wood, 0.045, M.brass()))
  addFilletBox(b, 1.4, 0.03, 0.2, 0.1, 0, -0.98, wood, { ry: 0.22, dark: 0.7 })
  for (let k = 0; k < 4; k++) {
    // Flattened to 0.3 and stretched threefold along z before the turn, so each splinter keeps its
    // long shape whichever way it points. Turning first would skew them.
    const splinter = new TetrahedronGeometry(0.02 + 0.03 * R()).scale(1, 0.3, 3).rotateY(3 * R())
    add(b, splinter.translate(-0.6 + 1.2 * R(), 0.006, -0.82 - 0.3 * R()), wood, { dark: 0.7 })
  }
  // The footprint is only 0.3 deep because the table stands on edge, and no top height is passed,
  // unlike the other tables here.
  return finishFurniture(b, 'table renversée', { box: [2, 0.3] })
}
