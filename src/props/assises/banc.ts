// The chapel's pew: a raked bench between two carved ends, with a hymnal for the row behind.

import { type BufferGeometry, type Group, type Material, Shape, Vector2 } from 'three'
import { TAU } from '../../shared/maths'
import {
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { board, filletBoxGeometry, SIDES } from './formes'
import { addSeatingPart as add, addFilletBox, type SeatingBuilder } from './kit'
import { addClosedBook } from './livres'
import { oakGrainMaterial } from './matieres'

const { abs, cos, PI, sin } = Math

/**
 * In radians, about 8 degrees. It both tilts the back boards and sets how far back they lie, so
 * the two stay in line.
 */
const RAKE = 0.14
/** On both faces of an end: depth, height, radius. */
const BOSSES = [
  [0.24, 0.97, 0.04],
  [-0.27, 0.64, 0.025],
]

export function buildChurchPew(): Group {
  const [b, oak] = [furnitureBuilder(7750), oakGrainMaterial()]
  // Depth of the leaning back at height h, measured from the top of the seat, 0.42 + 0.05 = 0.47.
  // At 0.92 it gives about 0.263.
  const depthAt = (h: number) => 0.2 + (h - 0.47) * Math.tan(RAKE)
  addFilletBox(b, 2.5, 0.05, 0.42, 0, 0.42, -0.02, oak, { r: 0.02, seg: 2, uv: [2.6, 1] })
  addFilletBox(b, 2.5, 0.09, 0.025, 0, 0.33, -0.215, oak)
  // `y` is the bottom of a board 0.2 high, so the depth is taken at its middle, y + 0.1.
  for (const y of [0.48, 0.7])
    addFilletBox(b, 2.5, 0.2, 0.028, 0, y, depthAt(y + 0.1), oak, { rx: RAKE, uv: [2.6, 1] })
  addFilletBox(b, 2.52, 0.035, 0.08, 0, 0.9, depthAt(0.92), oak, { r: 0.016, seg: 2 })
  addFilletBox(b, 2.5, 0.1, 0.03, 0, 0.1, 0.12, oak)
  addBookRest(b, oak)
  for (const side of SIDES) addPewEnd(b, 1.265 * side, side, oak)
  // The book lies on the rest, whose top is 0.78 + 0.022 = 0.802; move one and the other must
  // follow.
  addClosedBook(b, 0.55, 0.802, 0.33, { ry: PI / 2 + 0.15, w: 0.12, t: 0.032, d: 0.17, col: '#161414' })
  return finishFurniture(b, "banc d'église", { box: [2.6, 0.6] })
}

/**
 * The thin strip at the rear edge stands 0.018 above the shelf and forms a lip. The two brackets
 * end at 0.78, right under the shelf.
 */
function addBookRest(b: SeatingBuilder, oak: Material): void {
  addFilletBox(b, 2.5, 0.022, 0.12, 0, 0.78, 0.33, oak)
  addFilletBox(b, 2.5, 0.04, 0.012, 0, 0.78, 0.39, oak, { r: 0.004 })
  for (const s of SIDES) addFilletBox(b, 0.025, 0.08, 0.1, 0.6 * s, 0.7, 0.32, oak)
}

/** Its outer face, towards `side`, bears the trefoil and the ribs. */
function addPewEnd(b: SeatingBuilder, x: number, side: number, oak: Material): void {
  // Shapes are drawn with depth as x and height as y. The quarter turn lays depth along z and
  // thickness along the pew's length, so `off` moves a carving out from the panel's middle towards
  // either face.
  const carve = (geo: BufferGeometry, off: number, smooth: number) =>
    add(b, geo.rotateY(-PI / 2).translate(x + off, 0, 0), oak, { smooth })
  carve(board(endPanel(), 0.045, 0.01, 6, 2), 0, 0.5)
  const frame = arch(0)
  // The smaller arch cut out as a hole leaves a narrow moulding instead of a filled plate.
  frame.holes.push(arch(0.026))
  for (const s of SIDES) carve(board(frame, 0.006, 0.004, 4), 0.0355 * s, 0.6)
  carve(board(trefoil(), 0.006, 0.003, 1), 0.0345 * side, 0.7)
  for (const z of [-0.04, 0.02, 0.08])
    add(b, filletBoxGeometry(0.012, 0.24, 0.04, 0.006).translate(x + 0.0365 * side, 0.3, z), oak, {
      smooth: 0.7,
    })
  for (const [z, y, r] of BOSSES) {
    for (const s of SIDES) {
      // biome-ignore format: a profile
      const dome = lathe([[r, 0], [0.85 * r, 0.005], [0.5 * r, 0.011], [0, 0.012]], 8).rotateZ((-s * PI) / 2)
      // The dome is turned on a lathe about the vertical, then tipped so that its top points
      // outwards on either face.
      add(b, dome.translate(x + 0.0285 * s, y, z), oak, { smooth: 0.8 })
    }
  }
  addFilletBox(b, 0.095, 0.07, 0.68, x, 0, 0.015, oak, { r: 0.01, dark: 0.45 })
  // A small brass plate is fitted at one end of the pew.
  if (side > 0) addFilletBox(b, 0.004, 0.035, 0.07, x + 0.0355, 0.82, 0.22, M.brass(), { r: 0.002 })
}

/** Depth and height: up the back, over the shoulder, down to the scroll of the arm. */
function endPanel(): Shape {
  // Here positive x is the rear of the pew. The outline stops short of its start, and the shape
  // closes the last edge itself.
  const outline = new Shape().moveTo(-0.31, 0).lineTo(0.34, 0).lineTo(0.34, 0.95)
  outline.quadraticCurveTo(0.34, 1.07, 0.24, 1.07).quadraticCurveTo(0.12, 1.07, 0.08, 0.98)
  outline.bezierCurveTo(0.02, 0.84, -0.06, 0.74, -0.16, 0.72).lineTo(-0.24, 0.72)
  outline.quadraticCurveTo(-0.335, 0.72, -0.335, 0.64).quadraticCurveTo(-0.335, 0.57, -0.29, 0.56)
  return outline.lineTo(-0.29, 0.1).lineTo(-0.31, 0.07)
}

/**
 * `inset` draws the sides and the sill inwards and lowers the point by 1.4 times as much. With
 * 0.026 the sides stand at −0.104 and 0.144, the sill at 0.166 and the point near 0.614, so the
 * inner arch stays within the outer one.
 */
function arch(inset: number): Shape {
  const [front, back] = [-0.13 + inset, 0.17 - inset]
  const outline = new Shape()
    .moveTo(front, 0.14 + inset)
    .lineTo(back, 0.14 + inset)
    .lineTo(back, 0.47)
  return outline
    .quadraticCurveTo(back, 0.58, 0.02, 0.65 - 1.4 * inset)
    .quadraticCurveTo(front, 0.58, front, 0.47)
}

function trefoil(): Shape {
  return new Shape(
    Array.from({ length: 30 }, (_, k) => {
      const t = (TAU * k) / 30
      // The absolute cosine of 1.5 t peaks three times in a turn, which makes the three lobes. The
      // radius runs from 0.0248 in the notches to 0.04 at the tips, and 30 steps land exactly on
      // both.
      const radius = 0.04 * (0.62 + 0.38 * abs(cos(1.5 * t)))
      return new Vector2(0.02 + radius * sin(t), 0.5 + radius * cos(t))
    }),
  )
}
