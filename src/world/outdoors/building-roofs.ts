// The roofs of blockout buildings, whole, fallen in and burnt. Each is drawn in a frame at the middle of the walls,
// its ridge along x; `height` is the top of the walls.
import {
  BoxGeometry,
  BufferGeometry,
  type Color,
  type ColorRepresentation,
  ExtrudeGeometry,
  Float32BufferAttribute,
  Mesh,
  Shape,
  Vector2,
  Vector3,
} from 'three'
import { placementMatrix } from '../geo'
import type { BatchBuilder, Triple } from '../types'
import { WALL_THICKNESS } from './building-walls'

/**
 * Overhang measured level, not along the slope: it is added to the half depth before a pitch is
 * applied. The pitches are angles in radians from the horizontal.
 */
const EAVES = 0.35
const PITCH = 0.62
const HIP_PITCH = 0.6
const LEAN_PITCH = 0.3
const SHEET = 0.12
const TIMBER = '#4a3a2a'
const CHARRED = '#141210'

/**
 * A unit cube centred on its origin, which `put` scales to size. So `put` is given the middle of a
 * piece, while `batch.box` takes the height of its underside.
 */
const BOX = new BoxGeometry(1, 1, 1)

/** Material kinds. */
interface Materials {
  wall: string
  roof: string
}

interface Roof {
  batch: BatchBuilder
  length: number
  depth: number
  height: number
  look: Materials
  roofColor: Color
  wallColor: Color
  random: () => number
  /** What of it stands or lies in one's way, as it lies on the map. */
  inTheWay: Mesh[]
}

/** Answers the height of its top. */
export function buildingRoof(
  batch: BatchBuilder,
  type: string,
  length: number,
  depth: number,
  height: number,
  look: Materials,
  roofColor: Color,
  wallColor: Color,
  random: () => number,
  kind: string,
  ruined = false,
  inTheWay: Mesh[] = [],
): number {
  const roof: Roof = { batch, length, depth, height, look, roofColor, wallColor, random, inTheWay }
  switch (type) {
    case 'plat':
      return flat(roof, kind === 'magasin', ruined)
    case 'appentis':
      return leanTo(roof)
    case 'croupe':
      return hipped(roof)
    case 'pignon':
      return gabled(roof)
    case 'brûlé':
      return burnt(roof)
    // A ruin arrives here as 'effondré', and so does any type that has no case of its own.
    default:
      return fallenIn(roof)
  }
}

function flat(roof: Roof, shop: boolean, ruined: boolean): number {
  const { batch, length, depth, height, look, wallColor } = roof
  if (ruined) {
    // The slab lies tilted just above the floor. It goes through `block`, not `batch.box`, so that
    // one also bumps into it.
    block(roof, '#3a3836', 'concrete', [0, 0.4, 0], [0.25, 0.3, 0.12], [0.7 * length, 0.25, 0.6 * depth])
    if (shop) drawPosts(roof, [1], TIMBER)
  } else {
    batch.box(length + 0.3, 0.25, depth + 0.3, 0, height, 0, '#3a3836', 'concrete')
    for (const s of [-1, 1]) {
      batch.box(length + 0.3, 0.6, 0.2, 0, height + 0.25, s * (depth / 2 + 0.05), wallColor, look.wall)
      // Shorter by 0.1 so that it ends at depth / 2 - 0.05, the inner face of the front and back
      // parapets, without overlapping them.
      batch.box(0.2, 0.6, depth - 0.1, s * (length / 2 + 0.05), height + 0.25, 0, wallColor, look.wall)
    }
  }
  // a little wider than the slab behind it, whose edge would shine through
  if (shop) batch.box(length + 0.34, 2.4, 0.25, 0, height, depth / 2 + 0.05, wallColor, look.wall)
  // The slab's 0.25 and the parapet's 0.6 make 0.85; a shop's front board rises 2.4 from the wall
  // top.
  return height + (shop || ruined ? 2.4 : 0.85)
}

function leanTo({ batch, length, depth, height, look, roofColor, wallColor }: Roof): number {
  // The back (-z) is the high side, since a positive turn about x lowers the +z end. With depth 6
  // the rise is 6 × tan 0.3, about 1.86.
  const rise = depth * Math.tan(LEAN_PITCH)
  const run = (depth + 2 * EAVES) / Math.cos(LEAN_PITCH)
  const y = height + rise / 2 + SHEET / 2
  batch.put(BOX, roofColor, look.roof, 0, y, 0, LEAN_PITCH, 0, 0, length + 2 * EAVES, SHEET, run)
  // The outline stops at the inner face of the back wall, which is drawn separately. Its last
  // point is therefore lowered by what the slope falls over half a wall thickness.
  const side: [number, number][] = [
    [-depth / 2 + WALL_THICKNESS / 2, 0],
    [depth / 2, 0],
    [-depth / 2 + WALL_THICKNESS / 2, rise - (WALL_THICKNESS / 2) * Math.tan(LEAN_PITCH)],
  ]
  for (const s of [-1, 1]) gable(batch, s * (length / 2), height, side, wallColor, look.wall)
  batch.box(length + WALL_THICKNESS, rise, WALL_THICKNESS, 0, height, -depth / 2, wallColor, look.wall)
  return height + rise
}

function gabled(roof: Roof): number {
  const { batch, length, depth, height, look, roofColor } = roof
  const ridge = ridgeOf(roof)
  for (const s of [-1, 1]) roofPlane(roof, s, -length / 2 - EAVES, length / 2 + EAVES)
  // Cloned because `multiplyScalar` changes the colour in place, and `roofColor` is shared with
  // the rest of the building.
  const cap = roofColor.clone().multiplyScalar(0.7)
  batch.box(length + 2 * EAVES, 0.14, 0.2, 0, ridge - 0.02, 0, cap, look.roof)
  for (const s of [-1, 1]) drawGable(roof, s, ridge - height, depth)
  return ridge
}

/** Four slopes over the walls, as one shell 0.1 m thick. */
function hipped({ batch, length, depth, height, look, roofColor }: Roof): number {
  const long = Math.max(length, depth) / 2
  const short = Math.min(length, depth) / 2
  const slope = Math.tan(HIP_PITCH)
  const ridge = height + short * slope
  // The hipped ends run in as far as the long sides do, so all four slopes are equally steep. A 10
  // × 6 house gets a ridge from -2 to 2; on a square one both ridge ends meet in a point.
  const half = Math.max(0, long - short)
  const eaves = height - EAVES * slope
  const corners: [number, number, number][] = [
    [-half, ridge, 0],
    [half, ridge, 0],
    [-long - EAVES, eaves, -short - EAVES],
    [long + EAVES, eaves, -short - EAVES],
    [long + EAVES, eaves, short + EAVES],
    [-long - EAVES, eaves, short + EAVES],
  ]
  const [W, E, NW, NE, SE, SW] = [0, 1, 2, 3, 4, 5]
  const sheet = [
    [SW, SE, E],
    [SW, E, W],
    [NE, NW, W],
    [NE, W, E],
    [SE, NE, E],
    [NW, SW, W],
  ]
  const positions: number[] = []
  const corner = (k: number, lift: number) => {
    const [x, y, z] = corners[k]
    positions.push(x, y + lift, z)
  }
  for (const [a, b, c] of sheet) {
    for (const k of [a, b, c]) corner(k, 0.1)
    // The underside repeats the triangle in reverse order, so that it faces down.
    for (const k of [a, c, b]) corner(k, 0)
  }
  const rim = [NW, SW, SE, NE]
  rim.forEach((a, i) => {
    const b = rim[(i + 1) % 4]
    corner(a, 0.1)
    corner(a, 0)
    corner(b, 0)
    corner(a, 0.1)
    corner(b, 0)
    corner(b, 0.1)
  })
  const shell = new BufferGeometry().setAttribute('position', new Float32BufferAttribute(positions, 3))
  // The shell was built with its longer side along x, and `roofYaw` does not turn this type, so a
  // deeper house needs the quarter turn here.
  batch.put(shell, roofColor, look.roof, 0, 0, 0, 0, depth > length ? Math.PI / 2 : 0)
  return ridge
}

/** Half of the roof lies in the house, the other half has a hole. */
function fallenIn(roof: Roof): number {
  const { length: L, depth: D, height: H, look, roofColor } = roof
  const ridge = ridgeOf(roof)
  roofPlane(roof, -1, -L / 2 - EAVES, -0.12 * L)
  // The gap between the two sheets is 0.3 of the length: at 10 m, from -1.2 to 1.8.
  roofPlane(roof, -1, 0.18 * L, L / 2 + EAVES)
  drawGable(roof, -1, 0.8 * (ridge - H), D)
  const panel = (x: number, y: number, z: number, turn: Triple, w: number, d: number) =>
    block(roof, roofColor, look.roof, [x, y, z], turn, [w, SHEET, d])
  panel(0.12 * L, 0.45 * H, 0.2 * D, [0.9, 0.2, 0.25], 0.45 * L, 0.9 * (D / 2 + EAVES))
  panel(-0.25 * L, 0.4, 0.15 * D, [0.25, -0.3, 0.1], 0.3 * L, 0.35 * D)
  drawPosts(roof, [1, -1], TIMBER)
  drawRafters(roof, [1], TIMBER)
  return ridge
}

function burnt(roof: Roof): number {
  drawPosts(roof, [1, -1], CHARRED)
  drawRafters(roof, [1, -1], CHARRED)
  return ridgeOf(roof)
}

function ridgeOf({ depth, height }: Roof): number {
  return height + (depth / 2) * Math.tan(PITCH)
}

/** From the ridge down over the eaves, on the side of +z or −z. */
function roofPlane(roof: Roof, side: number, x0: number, x1: number): void {
  const { batch, depth, look, roofColor } = roof
  const span = depth / 2 + EAVES
  // Middle of the sheet, halfway down the slope, raised by half its thickness. With depth 6 the
  // span is 3.35, so it sits about 1.14 under the ridge, and the sheet is about 4.12 long.
  const y = ridgeOf(roof) - (span / 2) * Math.tan(PITCH) + SHEET / 2
  const z = (side * span) / 2
  const run = span / Math.cos(PITCH)
  batch.put(BOX, roofColor, look.roof, (x0 + x1) / 2, y, z, side * PITCH, 0, 0, x1 - x0, SHEET, run)
}

function drawGable(roof: Roof, side: number, rise: number, depth: number): void {
  const { batch, length, height, look, wallColor } = roof
  const outline: [number, number][] = [
    [-depth / 2, 0],
    [depth / 2, 0],
    [0, rise],
  ]
  gable(batch, (side * length) / 2, height, outline, wallColor, look.wall)
}

/** A wall of any outline (z, y) across the frame, as thick as the wall below and right above it. */
function gable(
  batch: BatchBuilder,
  x: number,
  y: number,
  outline: readonly [number, number][],
  color: ColorRepresentation,
  kind: string,
): void {
  // The quarter turn below sends the shape's x to -z, so z is negated first. Without that, the
  // lopsided sides of a lean-to would come out mirrored.
  const shape = new Shape(outline.map(([z, up]) => new Vector2(-z, up)))
  const wall = new ExtrudeGeometry(shape, { depth: WALL_THICKNESS, bevelEnabled: false })
  batch.put(wall, color, kind, x - WALL_THICKNESS / 2, y, 0, 0, Math.PI / 2)
}

function block(
  { batch, inTheWay }: Roof,
  color: ColorRepresentation,
  kind: string,
  centre: Triple,
  [rx, ry, rz]: Triple,
  size: Triple,
): void {
  batch.put(BOX, color, kind, ...centre, rx, ry, rz, ...size)
  // `batch.top` carries the block from the roof's frame onto the map. The scale stays 1 because
  // the new geometry already has its full size; baking the matrix into the shared `BOX` would
  // spoil it for every other piece.
  const lies = placementMatrix(...centre, ry, 1, 1, 1, rx, rz).premultiply(batch.top)
  inTheWay.push(new Mesh(new BoxGeometry(...size).applyMatrix4(lies)))
}

/**
 * Scratch points, overwritten for each beam, so `beam` must be done with them when it returns.
 */
const _foot = new Vector3()
const _head = new Vector3()

/** The frame inside the long walls: it still carries the roof where the wall under it is gone. */
function drawPosts(roof: Roof, sides: readonly number[], color: string): void {
  const { batch, length, depth, height } = roof
  // At least one bay, which keeps `k / bays` finite. A length of 10 gives 3 bays and 4 posts, the
  // outer ones flush with the ends at ±4.92.
  const bays = Math.max(1, Math.round(length / 3.5))
  for (const side of sides) {
    const z = (side * depth) / 2
    batch.box(length, 0.16, 0.16, 0, height - 0.16, z, color, 'wood')
    for (let k = 0; k <= bays; k++) {
      const x = (length - 0.16) * (k / bays - 0.5)
      block(roof, color, 'wood', [x, height / 2 - 0.08, z], [0, 0, 0], [0.16, height - 0.16, 0.16])
    }
  }
  // Cross beams need a long beam on both sides to rest on.
  if (sides.length < 2) return
  for (const x of [-length / 2 + 0.08, length / 2 - 0.08]) {
    batch.box(0.16, 0.16, depth - 0.16, x, height - 0.16, 0, color, 'wood')
  }
}

function drawRafters(roof: Roof, sides: readonly number[], color: string): void {
  const { batch, length, depth, height, random } = roof
  const ridge = ridgeOf(roof)
  for (let x = -length / 2 + 0.3; x < length / 2; x += 0.9) {
    // About a quarter of the rafters are missing. The numbers come from the building's seeded
    // sequence, so adding, dropping or reordering a draw changes how every later rafter looks.
    if (random() < 0.25) continue
    for (const side of sides) {
      const sag = 0.6 * random()
      _foot.set(x, height, (side * depth) / 2)
      _head.set(x + (random() - 0.5) * 0.3, ridge - sag, 0)
      batch.beam(_foot, _head, 0.1, 0.14, color, 'wood')
    }
  }
  // The ridge beam hangs askew, 0.7 lower at its +x end.
  _foot.set(-length / 2, ridge - 0.2, 0)
  _head.set(length / 2, ridge - 0.9, 0)
  batch.beam(_foot, _head, 0.16, 0.18, color, 'wood')
}
