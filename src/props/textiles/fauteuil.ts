// The wing armchair: green velvet with the mark of a head on its back, or under a dust sheet.

import { type BufferGeometry, ExtrudeGeometry, type Group, Shape, Vector2, type Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import { fbm } from '../../world/textures/tex'
import type { Triple } from '../../world/types'
import { type FurnitureBuilder, finishFurniture, furnitureBuilder } from '../meubles/kit'
import { clothSheetMesh } from './drap'
import {
  archedPanelShape,
  polylineTube,
  roundedBlock,
  roundedRectLoop,
  seatCushion,
  tuftedPanel,
} from './formes'
import { dustSheetMaterial, textileMahogany, textileVelvet } from './matieres'
import { boxCollider, type ClothCollider, capsuleCollider, drawColliderBoxes } from './obstacles'
import { addTextilePart, type TextileOptions } from './ombrage'
import { cachedCloth } from './reserve'
import { type ArmRoll, addTufting, nailHeads, nailRow, rolledArm, SMOOTH, type Upholster } from './sieges'

const SIDES = [-1, 1]
const ROLL: ArmRoll = { radius: 0.062, length: 0.66, sides: 12, petals: 6, button: [0.012, 0.01] }
const PADDED: TextileOptions = { normals: 'smooth', crease: 0.9 }
/** The back leans by this. */
const RAKE = 0.12

/**
 * Variant 1 is the covered chair, and any other number gives the bare velvet one. Under the sheet
 * only the legs are modelled in full; plain shapes made from the colliders stand in for the
 * upholstery.
 */
export function buildArmchair(variant: number): Group {
  const b = furnitureBuilder(7550 + variant)
  if (variant === 1) {
    legs(b)
    dustSheet(b)
    return finishFurniture(b, 'fauteuil sous un drap', { box: [0.95, 0.9] })
  }
  buildArmchairBody(b)
  return finishFurniture(b, 'fauteuil', { box: [0.9, 0.85], top: 0.5 })
}

function buildArmchairBody(b: FurnitureBuilder): void {
  const velvet = { y1: 1.1, dark: 0.55, uvBox: 2.4, shade: wear() }
  // `wear` reads positions in the chair's own space, so the parts are put in place before they are
  // added.
  const add: Upholster = (geo, options) =>
    addTextilePart(b, geo, textileVelvet('#1e3a26'), { ...velvet, ...options })
  seat(add)
  back(add)
  for (const side of SIDES) {
    wing(add, side)
    add(roundedBlock(0.11, 0.24, 0.68, 0.03).translate(0.385 * side, 0.52, -0.05))
    rolledArm(add, ROLL, 0.395 * side, 0.655, -0.06)
  }
  legs(b)
  nailHeads(b, nailRow(-0.36, 0.23, -0.402, 19))
}

/** Pale on the arms and the seat's edge, dark where a head has rested. */
function wear(): (p: Vector3) => number[] {
  const N = fbm(7555, 4, 2)
  return ({ x, y, z }) => {
    const out = Math.abs(x)
    // The first region is the upper half of the arm rolls, the second the front edge of the
    // cushion. With rubbed = 0.8 and N = 0.5, t is 0.8 · 0.85 = 0.68, and the colour is multiplied
    // by about 1.34, 1.27 and 1.22: red gains most, so the green fades towards brown.
    const rubbed = Math.max(
      out > 0.33 && y > 0.66 && y < 0.74 && z < 0.2 ? 0.8 : 0,
      y > 0.4 && z < -0.33 && out < 0.3 ? 0.7 : 0,
    )
    const t = rubbed * (0.4 + 0.9 * N(0.8 * x + 0.5, 0.8 * z + 0.5 * y))
    const head = z > 0.15 && y > 0.86 && y < 1.08 && out < 0.17 ? 0.62 + 0.2 * N(x + 0.3, y) : 1
    return [0.5, 0.4, 0.32].map(paler => head * (1 + paler * t))
  }
}

function seat(add: Upholster): void {
  // The base fills y from 0.2 to 0.4 and the cushion rests on it. The piping runs at 0.5, 15 mm
  // inside the cushion's edge.
  add(roundedBlock(0.8, 0.2, 0.76, 0.035).translate(0, 0.3, -0.02))
  add(
    seatCushion(0.58, 0.11, 0.6, { r: 0.045, bulge: 0.022, sag: 0.02, front: 0.015 }).translate(
      0,
      0.455,
      -0.07,
    ),
    SMOOTH,
  )
  add(polylineTube(roundedRectLoop(0.275, 0.285, 0.04, 0, 3), 0.006, 4, true).translate(0, 0.5, -0.07))
}

function padded(outline: Shape, depth: number, bevel: number): BufferGeometry {
  // The bevel widens the outline as well as the depth: the back, drawn 0.66 wide and 0.1 deep,
  // comes out 0.73 by 0.17, which is what its collider in `frameColliders` measures.
  return new ExtrudeGeometry(outline, {
    depth,
    bevelThickness: bevel,
    bevelSize: bevel,
    bevelSegments: 3,
    curveSegments: 10,
  })
}

function back(add: Upholster): void {
  // Everything on the back is modelled upright round its own origin and passes through here, so
  // padding, tufts and piping lean together. The turn comes first, since it is about the origin;
  // it takes the top backwards, towards +z.
  const leaning = (geo: BufferGeometry) => geo.rotateX(RAKE).translate(0, 0.76, 0.26)
  add(leaning(padded(archedPanelShape(0.66, 0.7, 0.07), 0.1, 0.035)), PADDED)
  // The panel is turned to face −z and set at −0.036, 1 mm in front of the padding's face at
  // −0.035.
  addTufting(add, tuftedPanel(0.62, 0.62, 3, 5, { seed: 7560, puff: 0.034, edge: 0.07 }), geo =>
    leaning(geo.rotateY(Math.PI).translate(0, -0.03, -0.036)),
  )
  const arch = Array.from({ length: 17 }, (_, k): Triple => {
    const t = k / 8 - 1
    // t runs from −1 to 1. The line falls from 0.374 in the middle to 0.304 at the ends, the same
    // 0.07 rise as the panel's arch, and meets the uprights near x = ±0.36.
    return [1.08 * 0.33 * t, 0.374 - 0.07 * t * t, -0.018]
  })
  add(leaning(polylineTube([[-0.36, -0.33, -0.018], ...arch, [0.36, -0.33, -0.018]], 0.007)))
}

function wing(add: Upholster, side: number): void {
  const outline = new Shape()
    .moveTo(-0.02, 0)
    .lineTo(-0.02, 0.44)
    .bezierCurveTo(0.1, 0.52, 0.26, 0.47, 0.33, 0.3)
    .quadraticCurveTo(0.36, 0.15, 0.3, 0.03)
    .lineTo(0.28, 0)
    .lineTo(-0.02, 0)
  // The outline's x becomes the way forward, −z. Its thickness is centred first, so the wing turns
  // about its middle plane. The 0.1 takes the front edge outwards, about 0.033 at x = 0.33, and is
  // mirrored by `side`.
  const placed = (geo: BufferGeometry) =>
    geo
      .translate(0, 0, -0.025)
      .rotateY(Math.PI / 2 - 0.1 * side)
      .translate(0.37 * side, 0.6, 0.27)
  add(placed(padded(outline, 0.05, 0.022)), PADDED)
  add(placed(polylineTube(wingPiping(outline.getPoints(10)), 0.007)))
}

/** Along the free edge, just outside the padding. The outline runs clockwise. */
function wingPiping(outline: Vector2[]): Triple[] {
  return outline.flatMap((p, i): Triple[] => {
    // Drops the bottom and the edge against the back, except for its upper corner. This also
    // removes the first and last points, so the neighbours read below exist.
    if (p.y < 0.01 || (p.x < 0 && p.y < 0.43)) return []
    // The normal to the left of a clockwise path points outwards: going up the back edge it is −x.
    // The length 0.024 clears the 0.022 bevel by 2 mm.
    const tangent = new Vector2().subVectors(outline[i + 1], outline[i - 1]).setLength(0.024)
    return [[p.x - tangent.y, p.y + tangent.x, 0.025]]
  })
}

/**
 * The legs reach 0.21, a centimetre into the seat's base, so no gap shows.
 */
function legs(b: FurnitureBuilder): void {
  for (const s of SIDES) {
    addTextilePart(b, cabrioleLeg(0.34 * s, -0.34, 0.21), textileMahogany(), { y1: 0.5 })
    // biome-ignore format: a line
    const rear = polylineTube([[0.34 * s, 0.21, 0.31], [0.355 * s, 0.1, 0.34], [0.365 * s, 0, 0.37]], t => 0.026 - 0.008 * t)
    addTextilePart(b, rear, textileMahogany(), { y1: 0.5, normals: 'smooth', crease: 0.5 })
  }
}

/** Knee and foot curve towards −z. */
function cabrioleLeg(x: number, z: number, h: number): BufferGeometry {
  // biome-ignore format: forward, height, radius
  const joints = [
    [0, h, 0.034], [0.03, h - 0.04, 0.04], [0.035, 0.62 * h, 0.03], [0.012, 0.35 * h, 0.019],
    [-0.004, 0.14 * h, 0.017], [0.012, 0.03, 0.024], [0.022, 0.006, 0.026],
  ]
  const radius = (s: number) => {
    // Seven joints make six stretches. The cap at 5 keeps `k + 1` inside the list at s = 1. At s =
    // 0.25, 6 · s is 1.5, halfway from 0.04 to 0.03, hence 0.035. Another joint means changing
    // both numbers.
    const k = Math.min(5, Math.floor(6 * s))
    return lerp(joints[k][2], joints[k + 1][2], 6 * s - k)
  }
  return polylineTube(
    joints.map(([forward, y]): Triple => [x, y, z - forward]),
    radius,
    7,
  )
}

/** One pair of hands lays it over the back, another tucks it into the seat. */
function dustSheet(b: FurnitureBuilder): void {
  // The same colliders shape the dark forms underneath and hold up the cloth, so the two agree.
  const cols = frameColliders()
  drawColliderBoxes(b, cols, textileVelvet('#2a2e28'), 0.02, { y1: 1.1, dark: 0.35 })
  const holds = [
    { z: 0.33, y: 1.17, gather: 0.8 },
    { z: -0.36, y: 0.56, toZ: 0.13, gather: 0.75 },
  ]
  const sheet = cachedCloth('fauteuil#1', {
    nx: 38,
    nz: 32,
    s: 0.068,
    at: [-0.02, 1.3, -0.06],
    yaw: -0.06,
    cols,
    seed: 7552,
    holds,
  })
  // The grid must be the 38 by 32 used above, because the particles come as a flat array read row
  // by row. The mesh already carries its shading, so it goes straight into `parts`.
  const geo = clothSheetMesh(sheet, 38, 32, { top: 1.2, seed: 7553, dust: 0.7 })
  b.parts.push({ geo, mat: dustSheetMaterial('fauteuil', 7554) })
}

/** Seat, cushion, back and its top; then on each side arm, roll, wing, its edge, and two legs. */
function frameColliders(): ClothCollider[] {
  // Boxes take half sizes: the 0.8 by 0.2 by 0.76 base becomes 0.4, 0.1, 0.38. These numbers are
  // written out again from the functions above, so moving a part means moving its collider, or the
  // sheet will hang on the old shape. The legs are marked `hide`, as `legs` draws them already.
  return [
    boxCollider(0, 0.3, -0.02, 0.4, 0.1, 0.38, 0.035),
    boxCollider(0, 0.455, -0.07, 0.29, 0.055, 0.3, 0.045),
    boxCollider(0, 0.76, 0.31, 0.365, 0.37, 0.085, 0.05, RAKE),
    capsuleCollider([-0.22, 1.1, 0.35], [0.22, 1.1, 0.35], 0.05),
    ...SIDES.flatMap(s => [
      boxCollider(0.385 * s, 0.52, -0.05, 0.055, 0.12, 0.34, 0.03),
      capsuleCollider([0.395 * s, 0.655, -0.39], [0.395 * s, 0.655, 0.27], 0.062),
      boxCollider(0.39 * s, 0.78, 0.1, 0.045, 0.18, 0.17, 0.03, 0, -0.1 * s),
      capsuleCollider([0.385 * s, 1.06, 0.25], [0.405 * s, 0.95, -0.06], 0.045),
      { ...capsuleCollider([0.34 * s, 0, -0.34], [0.34 * s, 0.21, -0.34], 0.03), hide: true },
      { ...capsuleCollider([0.365 * s, 0, 0.37], [0.34 * s, 0.21, 0.31], 0.026), hide: true },
    ]),
  ]
}
