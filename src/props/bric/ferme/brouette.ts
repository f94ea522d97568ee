// A wooden wheelbarrow, its wheel at −z: loaded with earth, or tipped over and empty.

import {
  Box3,
  type BufferGeometry,
  type Group,
  type Material,
  type Matrix4,
  TorusGeometry,
  Vector3,
} from 'three'
import { TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import type { Point, Profile } from '../../../shared/shapes'
import type { Triple } from '../../../world/types'
import { displaceVertices } from '../../final'
import {
  BOARD_SPAN,
  type BricOptions,
  boardV,
  boxAt,
  bricParts,
  dome,
  finishBricModel,
  BRIC_MATERIALS as M,
  mapUv,
  ON_GROUND,
  pickBoard,
  pin,
  placeMatrix,
  QUARTER,
  randomPlank,
  SIDES,
  type SubAssembly,
  shifted,
  slab,
  solidEarthMaterial,
  subAssembly,
  vec,
  Z_AXIS,
} from '../kit'

/**
 * The height matches the iron tyre's outer radius, 0.191 + 0.0095, so the wheel just touches the
 * ground.
 */
const WHEEL: Triple = [0, 0.2, -0.62]
/** Radians by which the tray's sides lean out, its front forward and its back backward. */
const [FLARE, FRONT_LEAN, BACK_LEAN] = [0.36, 0.8, 0.25]
const STRAP: BricOptions = { tint: [0.45, 0.4, 0.38], y1: 0.8 }

/**
 * Both return a new vector on each call, which is why callers may change the result in place.
 */
const nose = (side: number) => new Vector3(0.075 * side, 0.212, -0.69)
const grip = (side: number) => new Vector3(0.285 * side, 0.57, 0.86)
/**
 * Goes by z: the beam runs from -0.69 to 0.86, a length of 1.55. At z = -0.1 the share is about
 * 0.38 and the height about 0.348.
 */
const beamAt = (side: number, z: number) => nose(side).lerp(grip(side), (z + 0.69) / 1.55)

export function buildWheelbarrow(variant: number): Group {
  const parts = bricParts(3400 + variant)
  const barrow = subAssembly(parts)
  // Tilted by the beams' own slope, 0.358 over 1.55, and raised 0.031, half their depth of 0.062,
  // so the floor lies along their upper side.
  const tray = placeMatrix(-Math.atan2(0.358, 1.55), 0, 0, 0, beamAt(1, -0.1).y + 0.031, -0.1)
  for (const side of SIDES) addBeam(barrow, side)
  addWheel(barrow)
  addTray(barrow, tray)
  for (const side of SIDES) {
    // The leg starts just under the beam's axis and spreads outwards by 12 percent on its way to
    // the ground.
    const top = shifted(beamAt(side, 0.3), 0, -0.02, 0)
    barrow.plank(top, [1.12 * top.x, 0, 0.36], 0.045, 0.045, { up: Z_AXIS, y1: 0.7 })
  }
  barrow.plank([-0.245, 0.14, 0.34], [0.245, 0.14, 0.34], 0.04, 0.03)
  if (variant === 0) barrow.add(load().applyMatrix4(tray), solidEarthMaterial(), { dark: 0.75, uv: 2 })
  // Everything is gathered first and placed as one piece, so the tipped barrow comes to rest on
  // whatever part is lowest.
  barrow.put(variant ? placeMatrix(0, 0.5, 1.3, 0.1) : undefined, ON_GROUND)
  return finishBricModel(parts, 'brouette', { r: variant ? 0.6 : 0.5 })
}

function addBeam(barrow: SubAssembly, side: number): void {
  // The square beam ends 16 percent short of the grip while the round handle begins at 20 percent,
  // so they overlap and no gap shows.
  barrow.plank(nose(side), grip(side).lerp(nose(side), 0.16), 0.062, 0.046, { y1: 0.7 })
  const [from, to] = [
    grip(side).lerp(nose(side), 0.2),
    grip(side).sub(nose(side)).setLength(0.02).add(grip(side)),
  ]
  barrow.tube(
    [0, 0.3, 0.85, 1].map(t => vec(from).lerp(to, t)),
    [0.026, 0.021, 0.021, 0.017],
    7,
    M.handle(),
    { dark: 0.85 },
  )
}

function addWheel(barrow: SubAssembly): void {
  // The wheel's parts are shaped round the origin and moved to the hub last; turning them after
  // the move would swing them away from it.
  const add = (geometry: BufferGeometry, material: Material, options?: BricOptions) =>
    barrow.add(geometry.translate(...WHEEL), material, options)
  add(new TorusGeometry(0.191, 0.0095, 4, 22).rotateY(QUARTER), M.rust(), { tint: [0.55, 0.5, 0.48] })
  // Scaling along x after the quarter turn widens the rim without changing its radius. It ends at
  // 0.19, inside the tyre.
  add(new TorusGeometry(0.168, 0.022, 4, 18).rotateY(QUARTER).scale(1.4, 1, 1), M.cut(), {
    tint: [0.6, 0.5, 0.4],
  })
  // Each spoke spans 0.035 to 0.165 from the centre, so its ends are hidden in the hub and the
  // rim.
  for (let k = 0; k < 8; k++)
    add(
      randomPlank(barrow.R, 0.13, 0.024, 0.017, 0.004)
        .translate(0.1, 0, 0)
        .rotateZ((k * TAU) / 8 + 0.2)
        .rotateY(QUARTER),
      M.boards(),
    )
  add(pin('x', 0.042, 0.1, 0, 0, 0, 9), M.cut(), { tint: [0.55, 0.45, 0.36] })
  for (const side of SIDES) add(pin('x', 0.044, 0.012, 0.045 * side, 0, 0, 9), M.iron())
  add(pin('x', 0.011, 0.22), M.iron())
  for (const side of SIDES)
    add(boxAt(0.05, 0.035, 0.08, 0.075 * side, -0.012), M.rust(), { tint: [0.5, 0.45, 0.42] })
}

function addTray(barrow: SubAssembly, frame: Matrix4): void {
  const { R } = barrow
  // First into place within the tray, then with the tray onto the beams; the two matrices can't be
  // swapped.
  const board = (geometry: BufferGeometry, place: Matrix4) =>
    barrow.add(geometry.applyMatrix4(place).applyMatrix4(frame), M.boards(), { y1: 0.8 })
  // Boards 0.106 wide set 0.11 apart leave gaps of 0.004.
  for (let k = 0; k < 4; k++)
    board(randomPlank(R, 0.74, 0.106, 0.02), placeMatrix(-QUARTER, QUARTER, 0, -0.165 + 0.11 * k, 0.01, 0))
  // h is measured up the leaning side, so its true height is h * cos(FLARE), and the end moves out
  // by that height times the tangent of its lean. At the top, h = 0.298, the front reaches about
  // -0.67.
  const front = (h: number): Point => [-0.382 - h * Math.cos(FLARE) * Math.tan(FRONT_LEAN), h]
  const rear = (h: number): Point => [0.382 + h * Math.cos(FLARE) * Math.tan(BACK_LEAN), h]
  for (const side of SIDES) {
    for (const h of [0.002, 0.152]) {
      const wall = profileBoardGeometry([front(h), rear(h), rear(h + 0.146), front(h + 0.146)], 0.02, R)
      // The quarter turn lays the outline's x along the barrow's z; the side then leans outwards
      // from the floor's edge.
      board(wall.rotateY(-QUARTER), placeMatrix(0, 0, -side * FLARE, 0.23 * side, 0.02, 0))
    }
  }
  for (const [k, length] of [0.51, 0.63].entries())
    board(
      randomPlank(R, length, 0.15, 0.02).translate(0, 0.08 + 0.155 * k, 0),
      placeMatrix(-FRONT_LEAN, 0, 0, 0, 0.02, -0.375),
    )
  board(randomPlank(R, 0.52, 0.13, 0.02), placeMatrix(BACK_LEAN, 0, 0, 0, 0.085, 0.38))
  const sideStraps = SIDES.flatMap(side =>
    [-0.34, 0.34].map(z =>
      boxAt(0.004, 0.2, 0.05)
        .rotateZ(-FLARE * side)
        .translate(side * (0.243 + 0.1 * Math.sin(FLARE)), 0.12, z),
    ),
  )
  const bottomStraps = [-0.2, 0.15].map(z => boxAt(0.46, 0.004, 0.04, 0, -0.002, z))
  for (const strap of [...sideStraps, ...bottomStraps]) barrow.add(strap.applyMatrix4(frame), M.rust(), STRAP)
}

/** A board sawn to an outline. */
function profileBoardGeometry(points: Profile, thickness: number, R: Generator): BufferGeometry {
  const board = slab(points, thickness)
  const { min, max } = new Box3().setFromArray(board.attributes.position.array)
  const [row, u0] = pickBoard(R, 1)
  // Maps the whole height onto one board of the texture, while the length keeps its scale. The
  // outline must have some height, or this divides by zero.
  return mapUv(board, ({ x, y }) => [
    u0 + (x - min.x) / BOARD_SPAN,
    boardV(row, (y - min.y) / (max.y - min.y)),
  ])
}

function load(): BufferGeometry {
  return displaceVertices(dome(10, 5).scale(0.2, 0.14, 0.31), v => {
    // The factor stays between 0.7 and 1, so the bumps only dig into the dome and leave a base at
    // height 0 where it is. It reads x before the next line changes it.
    v.y *= 0.85 + 0.15 * Math.sin(31 * v.x + 17 * v.z)
    v.x *= 1 + 0.06 * Math.sin(23 * v.z)
  }).translate(0, 0.02, -0.03)
}
