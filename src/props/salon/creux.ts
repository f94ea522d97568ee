// What the Ashfords' two medallions fit, over the doors that they open: a round hollow under a stag's antlers, and for
// the chapel a second one under a doe's ears.

import { type Group, Shape } from 'three'
import { TAU } from '../../shared/maths'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
  type Place,
} from '../meubles/kit'
import { BACK, ball, disc, hoop, SIDES, toward } from '../meubles/solides'
import { addChamferedBox, extrudeToRoom, pierced, salonBoxUv } from './kit'
import { flameMahoganyMaterial } from './matieres'

/** Clear of the door's casing. */
const BOARD = { bottom: 2.28, height: 0.5, depth: 0.07, beside: 0.34 }
/**
 * Radius shared by the hole in the board, the black disc behind it and the gilt ring around it, so
 * the three stay aligned.
 */
const HOLLOW = 0.17
/**
 * Depth at which the ring, the ears and the antlers' roots sit: 0.01 in front of the board's face.
 */
const FRONT = -BOARD.depth - 0.01
/** From the hollow's middle, up and out. */
// biome-ignore format: a path
const BEAM: Place[] = [[0.06, 0.2, FRONT], [0.2, 0.27, -0.14], [0.36, 0.4, -0.17], [0.43, 0.58, -0.13], [0.38, 0.74, -0.1]]
// biome-ignore format: the beam's point, and the tine's way from there
const TINES: [point: number, way: Place][] = [[1, [-0.05, 0.2, -0.05]], [2, [-0.07, 0.24, -0.04]], [3, [-0.13, 0.16, -0.03]]]

export function buildHollows(variant: number): Group {
  // The order counts: the first place gets the antlers and any later one the ears. Variant 0 has a
  // single hollow in the middle.
  const places = variant ? [0.5, -0.5] : [0]
  const b = furnitureBuilder(8860 + variant, 3.2)
  const y = BOARD.bottom + BOARD.height / 2
  board(b, places, y)
  for (const [k, x] of places.entries()) {
    // Placed almost against the wall, behind a board 0.07 thick, so the hole reads as a dark
    // recess.
    b.add(disc(HOLLOW, 20, [x, y, -0.004]), M.black())
    b.add(hoop(HOLLOW + 0.012, 0.016, 5, 24, [x, y, FRONT], BACK), M.gold(), { dark: 0.9 })
    if (k) ears(b, [x, y, 0])
    else antlers(b, [x, y, 0])
  }
  return finishFurniture(b, 'creux des médaillons', { wall: true })
}

function board(b: FurnitureBuilder, places: readonly number[], y: number): void {
  // Measures from the largest x to both sides, which suits places spread evenly about 0: 0.34 for
  // one hollow, 0.5 + 0.34 = 0.84 for two.
  const half = Math.max(...places) + BOARD.beside
  const plank = new Shape()
    .moveTo(-half, -BOARD.height / 2)
    .lineTo(half, -BOARD.height / 2)
    .lineTo(half, BOARD.height / 2)
    .lineTo(-half, BOARD.height / 2)
  for (const x of places) {
    const hole = new Shape()
    hole.absarc(x, 0, HOLLOW, 0, TAU, true)
    // The returned shape is not used here: the plank itself has to receive the hole before it is
    // extruded below.
    pierced(plank, hole)
  }
  b.add(salonBoxUv(extrudeToRoom(plank, BOARD.depth).translate(0, y, 0), 0.6), flameMahoganyMaterial())
  // The strips are 0.03 high, so one ends where the board begins at 2.28 and the other starts
  // where it stops at 2.78.
  for (const edge of [BOARD.bottom - 0.03, BOARD.bottom + BOARD.height])
    addChamferedBox(b, [2 * half + 0.06, 0.03, 0.1], 0.008, [0, edge, -0.05], M.gold(), { dark: 0.9 })
}

function antlers(b: FurnitureBuilder, at: Place): void {
  for (const side of SIDES) {
    const points = BEAM.map(([x, y, z]) => toward(at, [side * x, y, z], 1))
    // Each segment ends at the radius where the next begins: 0.029 to 0.024, then 0.024 to 0.019,
    // down to 0.009 at the tip. Change both formulas together or steps appear at the joints.
    for (let k = 1; k < points.length; k++)
      b.beam(points[k - 1], points[k], 0.034 - 0.005 * k, M.bone(), { r1: 0.029 - 0.005 * k, dark: 0.9 })
    for (const [k, [x, y, z]] of TINES)
      b.beam(points[k], toward(points[k], [side * x, y, z], 1), 0.02, M.bone(), { r1: 0.006, dark: 0.9 })
  }
}

function ears(b: FurnitureBuilder, at: Place): void {
  for (const side of SIDES)
    b.add(
      ball(0.1, [0, 0, 0], 8, 6, [0.42, 1.5, 0.3])
        .rotateZ(-0.75 * side)
        .translate(...toward(at, [0.17 * side, 0.3, FRONT], 1).toArray()),
      M.bone(),
      { dark: 0.9 },
    )
}
