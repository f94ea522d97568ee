// The meeting hall's coat pegs: one for each of the twenty families, its name on a plate below. One is scratched out.

import type { Group } from 'three'
import { SIDES } from '../assises/formes'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe,
  type LatheProfile,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'

const BOARD = { w: 2.8, h: 0.36, thick: 0.03 }
/** Heights of the pegs, and how many are in a row. */
const [ROWS, COUNT] = [[2, 1.52], 10]
const STEP = 0.27
const PLATE = { w: 0.21, h: 0.11, below: 0.2 }
/** Row and place. */
const SCRATCHED = '0 6'
const ROBES = ['1 0', '1 1', '1 9']
/** A robe hung up by its collar: radius, and height from the peg. */
const ROBE: LatheProfile = [
  [0.15, -1.02],
  [0.12, -0.7],
  [0.09, -0.3],
  [0.04, -0.06],
  [0.015, 0.02],
]
/** How deep its folds are, as a part of the radius, and how many. */
const FOLDS = { depth: 0.22, count: 5 }

export function buildPegs(): Group {
  const b = furnitureBuilder(9160, 2.4)
  for (const [row, y] of ROWS.entries()) {
    b.box(BOARD.w, BOARD.h, BOARD.thick, 0, y - 0.27, -BOARD.thick / 2, M.oak())
    for (let k = 0; k < COUNT; k++) {
      const x = (k - (COUNT - 1) / 2) * STEP
      const place = `${row} ${k}`
      b.beam([x, y, -0.03], [x, y - 0.02, -0.11], 0.013, M.iron())
      b.beam([x, y - 0.02, -0.11], [x, y + 0.05, -0.14], 0.013, M.iron())
      if (ROBES.includes(place)) robe(b, x, y)
      else plate(b, x, y - PLATE.below, place === SCRATCHED)
    }
  }
  return finishFurniture(b, 'patères', { wall: true })
}

function plate(b: FurnitureBuilder, x: number, y: number, scratched: boolean): void {
  b.box(PLATE.w, PLATE.h, 0.012, x, y, -0.036, M.bone(), { dark: 1 })
  const line = [0.11 + 0.06 * b.R(), 0.028, 0.006] as const
  if (!scratched) b.box(...line, x, y + 0.04, -0.044, M.black())
  else
    for (const side of SIDES)
      for (const dx of [-0.05, 0, 0.05])
        b.box(0.016, 0.16, 0.006, x + dx, y - 0.02, -0.046, M.black(), { rz: 0.6 * side })
}

function robe(b: FurnitureBuilder, x: number, y: number): void {
  const cloth = displaceVertices(furnitureLathe(ROBE, 20), v => {
    const fold = 1 + FOLDS.depth * Math.cos(FOLDS.count * Math.atan2(v.z, v.x) + 9 * x)
    v.set(v.x * fold, v.y, 0.5 * v.z * fold)
  })
  b.add(cloth.translate(x, y, -0.12), M.cloth('#7a1812'), { dark: 0.7 })
}
