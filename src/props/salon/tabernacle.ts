// The iron box over the chapel's altar, without a lock, and the aerial that somebody has led from it up the wall.

import type { Group } from 'three'
import { outline } from '../../shared/shapes'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { drum, FRONT, SIDES, times } from '../meubles/solides'
import { addChamferedBox, extrudeToRoom, starPoints } from './kit'
import { polishedBrassMaterial } from './matieres'

const BOX = { w: 0.78, h: 0.86, d: 0.34, bottom: 1.62 }
const TOP = BOX.bottom + BOX.h
/** The wire's way up the wall, from knob to knob. */
const WIRE = { x: 0.22, top: 4.9, step: 0.6 }

export function buildTabernacle(): Group {
  const b = furnitureBuilder(8870, 4)
  box(b)
  aerial(b)
  return finishFurniture(b, 'tabernacle', { wall: true })
}

function box(b: FurnitureBuilder): void {
  const { w, h, d, bottom } = BOX
  const front = -d - 0.012
  const y = bottom + h / 2
  addChamferedBox(b, [w, h, d], 0.02, [0, bottom, -d / 2], M.iron(), { dark: 0.9 })
  for (const edge of [bottom - 0.05, TOP])
    addChamferedBox(b, [w + 0.1, 0.05, d + 0.06], 0.012, [0, edge, -d / 2], M.iron(), { dark: 0.9 })
  // the door's bands and their rivets; where a lock would be, there is a star
  for (const dy of [-0.26, 0.26]) {
    b.box(w - 0.06, 0.07, 0.02, 0, y + dy - 0.035, front, M.iron())
    for (const x of times(5, k => 0.3 - 0.15 * k))
      b.add(drum(0.014, 0.02, 6, [x, y + dy, front - 0.012], FRONT), polishedBrassMaterial())
  }
  const star = extrudeToRoom(outline(starPoints(8, 0.17, 0.08)), 0.02)
  b.add(star.translate(0, y, front + 0.01), polishedBrassMaterial(), { dark: 0.9 })
  for (const s of SIDES) b.box(0.03, h - 0.1, 0.02, s * (w / 2 - 0.03), bottom + 0.05, front, M.iron())
}

function aerial(b: FurnitureBuilder): void {
  const { x, top, step } = WIRE
  b.beam([x, TOP, -0.12], [x, TOP + 0.2, -0.07], 0.026, M.black(), { dark: 1 })
  b.beam([x, TOP + 0.2, -0.07], [x, top, -0.07], 0.026, M.black(), { dark: 1 })
  for (let y = TOP + 0.2; y < top; y += step) b.add(drum(0.038, 0.06, 8, [x, y, -0.04], FRONT), M.china())
}
