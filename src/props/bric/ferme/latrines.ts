// The privy: upright boards on a frame, a tin roof that falls to the back, a crescent in the door.

import { type BufferGeometry, type Group, TorusGeometry } from 'three'
import type { Point } from '../../../shared/shapes'
import {
  bricParts,
  type Collector,
  corrugatedSheet,
  finishBricModel,
  flatDisc,
  BRIC_MATERIALS as M,
  pickBoard,
  placeMatrix,
  plankGeometry,
  SIDES,
  type Spot,
  type SubAssembly,
  slab,
  subAssembly,
  times,
  X_AXIS,
  Z_AXIS,
} from '../kit'

/**
 * The posts are 0.08 thick, so their outer faces are at 0.56 + 0.04 = 0.6; boards 0.022 thick
 * centred on 0.611 lie exactly against them.
 */
const [FRAME, SKIN] = [0.56, 0.611]
const BOARDS = times(9, k => -0.53 + 0.14 * k)
const HINGES = [0.3, 1.33]
/**
 * The fall of the roof over the distance between front and back posts, 2 * 0.56.
 */
const SLOPE = Math.atan2(0.25, 1.12)
const TIMBER = { y1: 2.15 }

/** The top of the walls. */
const wallTop = (z: number) => 2.15 - (0.25 * (z + 0.6)) / 1.2

export function buildLatrines(): Group {
  const parts = bricParts(4100)
  addFrame(parts)
  addWalls(parts)
  addRoof(parts)
  addInside(parts)
  addDoor(subAssembly(parts))
  for (const y of HINGES) parts.box(0.05, 0.04, 0.006, -0.34, y, -0.648, M.iron())
  // The ring is fixed to the jamb, not the door. The door's hook ends at 0.65 - 0.315 = 0.335,
  // just beside it, so the two places depend on each other.
  parts.add(new TorusGeometry(0.009, 0.0025, 3, 8).translate(0.34, 1.1, -0.652), M.iron())
  parts.box(0.02, 0.09, 0.012, 0.34, 1.3, -0.652, M.boards(), { rz: 0.4 })
  return finishBricModel(parts, 'latrines', { box: [1.3, 1.3] })
}

/**
 * The door side is -z and the higher one: posts there reach wallTop(-0.56) = 2.142, those at the
 * back 1.908. The side beams take their two ends from wallTop as well and so fall with the roof.
 */
function addFrame(parts: Collector): void {
  const sides = [-FRAME, FRAME]
  for (const x of sides)
    for (const z of sides) parts.plank([x, 0, z], [x, wallTop(z), z], 0.08, 0.08, { ...TIMBER, up: Z_AXIS })
  for (const z of sides) {
    parts.plank([-0.6, wallTop(z) - 0.04, z], [0.6, wallTop(z) - 0.04, z], 0.08, 0.08, TIMBER)
    parts.plank([-0.52, 0.12, z], [0.52, 0.12, z], 0.07, 0.05, TIMBER)
  }
  for (const x of sides) {
    parts.plank([x, wallTop(-0.52) - 0.04, -0.52], [x, wallTop(0.52) - 0.04, 0.52], 0.08, 0.08, TIMBER)
    for (const y of [0.12, 1.05]) parts.plank([x, y, -0.52], [x, y, 0.52], 0.07, 0.05, TIMBER)
  }
}

function addWalls(parts: Collector): void {
  // The first size of a plank runs along its up direction. Side walls pass z and the front and
  // back pass x, which turns the 0.134 face of each board along its wall.
  const board = (x: number, z: number, from: number, to: number, up: Spot) =>
    parts.plank([x, from, z], [x, to, z], 0.134, 0.022, { ...TIMBER, up })
  for (const side of SIDES) for (const z of BOARDS) board(SKIN * side, z, 0.02, wallTop(z) - 0.01, Z_AXIS)
  for (const x of BOARDS) board(x, SKIN, 0.02, 1.89, X_AXIS)
  // The five boards nearest the middle start at 1.87, above the doorway; the others reach down to
  // 0.02.
  for (const x of BOARDS) board(x, -SKIN, Math.abs(x) < 0.34 ? 1.87 : 0.02, 2.14, X_AXIS)
  for (const x of [-0.34, 0.34])
    parts.plank([x, 0, -0.634], [x, 1.87, -0.634], 0.06, 0.025, { ...TIMBER, up: X_AXIS })
  parts.plank([-0.37, 1.885, -0.634], [0.37, 1.885, -0.634], 0.06, 0.025, TIMBER)
}

function addRoof(parts: Collector): void {
  // The roof line passes through the top of the front posts and is carried on to the eaves, giving
  // 2.200 in front and 1.834 behind.
  const [front, back] = [-0.82, 0.82].map(z => wallTop(-FRAME) - (z + FRAME) * Math.tan(SLOPE))
  for (const x of [-0.54, 0, 0.54])
    parts.plank([x, front + 0.03, -0.82], [x, back + 0.03, 0.82], 0.06, 0.05, TIMBER)
  // The length is measured along the slope, with 0.08 more so that the sheet juts 0.04 past the
  // rafters at each end. It is tilted about its own middle before being raised.
  const sheet = corrugatedSheet(1.56, Math.hypot(1.64, back - front) + 0.08)
  parts.add(sheet.rotateX(SLOPE).translate(0, (front + back) / 2 + 0.072, 0), M.rust(), {
    uv: [3, 2],
    y1: 2.35,
  })
}

function addInside(parts: Collector): void {
  for (const x of BOARDS) parts.box(0.13, 0.025, 1.15, x, 0.012, 0, M.plank())
  parts.box(1.16, 0.45, 0.04, 0, 0.225, 0.1, M.plank())
  parts.box(1.16, 0.03, 0.5, 0, 0.45, 0.33, M.plank())
  // The disc lies 0.001 above the seat, whose top is at 0.465, so the two surfaces do not flicker.
  parts.add(flatDisc(0.11, 10).scale(1, 1, 1.25).translate(0, 0.466, 0.33), M.dark())
  parts.box(0.3, 0.025, 0.36, 0.38, 0.62, 0.52, M.plank(), { rx: 0.6 })
}

/** Hinged on x = 0. */
function addDoor(door: SubAssembly): void {
  door.add(crescentDoorPanel(0.62, 1.79, 0.04), M.plank())
  for (const y of HINGES)
    door.add(
      plankGeometry(0.58, 0.1, 0.022, 0.005, ...pickBoard(door.R, 0.62)).translate(0.31, y, 0.024),
      M.boards(),
    )
  // The brace climbs from the hinge side to the latch side, between the two ledges.
  door.plank([0.06, 0.36, 0.024], [0.56, 1.27, 0.024], 0.02, 0.09, { up: Z_AXIS })
  for (const y of HINGES) {
    door.box(0.36, 0.03, 0.004, 0.17, y, -0.015, M.iron())
    door.cyl(0.009, 0.009, 0.06, 6, -0.008, y, -0.015, M.iron())
  }
  door.tube(
    [
      [0.59, 1.1, -0.016],
      [0.63, 1.1, -0.02],
      [0.645, 1.08, -0.02],
      [0.65, 1.04, -0.02],
    ],
    0.003,
    6,
    M.iron(),
  )
  // The door spans 0 to 0.62 in its own space, so here it fills -0.315 to 0.305 between the jambs.
  // Because the hinge line is its x = 0, a turn about y in this matrix would swing it open. HINGES
  // serves both door and frame, so the door must stay at height 0.
  door.put(placeMatrix(0, 0, 0, -0.315, 0, -0.652))
}

function crescentDoorPanel(width: number, height: number, base = 0): BufferGeometry {
  const [top, cx, cy] = [base + height, width / 2, base + height - 0.32]
  // The angle goes from the given value to its opposite in 13 points. The outer arc runs upwards
  // and the inner one back down, which makes a single outline that does not cross itself. At mid
  // height the moon is 0.085 - (0.07 - 0.04) = 0.055 wide.
  const arc = (x: number, radius: number, from: number) =>
    times(13, k => from * (1 - k / 6)).map(
      (a): Point => [x + radius * Math.cos(a), cy + radius * Math.sin(a)],
    )
  return slab(
    [
      [0, base],
      [width, base],
      [width, top],
      [0, top],
    ],
    0.025,
    [[...arc(cx, 0.085, -1.9), ...arc(cx - 0.04, 0.07, 1.5)]],
  )
}
