// The manor's three-seat sofa: worn red velvet, buttoned and nailed, or forgotten under a dust sheet.

import { BoxGeometry, CapsuleGeometry, type Group, IcosahedronGeometry, type Vector3 } from 'three'
import { smoothstep } from '../../shared/maths'
import { fbm } from '../../world/textures/tex'
import type { Triple } from '../../world/types'
import {
  FURNITURE_MATERIALS,
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe,
  furnitureMaterial,
  turnedPost,
} from '../meubles/kit'
import { clothSheetMesh } from './drap'
import { polylineTube, roundedBlock, roundedRectLoop, seatCushion, tuftedPanel } from './formes'
import { dustSheetMaterial, textileBrass, textileMahogany, textileVelvet } from './matieres'
import { boxCollider, type ClothCollider, capsuleCollider, drawColliderBoxes } from './obstacles'
import { addTextilePart } from './ombrage'
import { cachedCloth } from './reserve'
import { type ArmRoll, addTufting, nailHeads, nailRow, rolledArm, SMOOTH, type Upholster } from './sieges'

/**
 * Used for left and right, for front and back feet, and for the two columns of nails on an arm.
 */
const SIDES = [-1, 1]
const FOOTPRINT: [number, number] = [2.1, 0.9]
const ROLL: ArmRoll = { radius: 0.078, length: 0.84, sides: 14, petals: 12, button: [0.014, 0.012] }
/** Where the nails sit, just proud of the front. */
const FRONT = -0.446

/**
 * Only variant 1 is covered; any other number gives the bare velvet.
 */
export function buildSofa(variant: number): Group {
  return variant === 1 ? buildCoveredSofa() : buildVelvetSofa()
}

function buildVelvetSofa(): Group {
  const b = furnitureBuilder(7500)
  const velvet = { y1: 0.8, dark: 0.55, uvBox: 2.2, shade: wear() }
  // Options given for one part come last and so override the shared velvet ones.
  const add: Upholster = (geo, options) =>
    addTextilePart(b, geo, textileVelvet('#4c130f'), { ...velvet, ...options })

  add(roundedBlock(2.06, 0.22, 0.88, 0.035).translate(0, 0.21, 0))
  add(roundedBlock(2, 0.42, 0.2, 0.04).translate(0, 0.51, 0.34))
  // A capsule stands upright when made, so it is turned to lie along the back. Its round ends add
  // to the 1.8, for 1.92 in all.
  add(new CapsuleGeometry(0.06, 1.8, 4, 12).rotateZ(Math.PI / 2).translate(0, 0.72, 0.33))
  for (const side of SIDES) arm(b, add, side)
  // The half turn makes the buttons face the front, which is towards negative z; 0.24 is the front
  // face of the back block.
  addTufting(add, tuftedPanel(1.68, 0.3, 8, 3, { seed: 7520 }), geo =>
    geo.rotateY(Math.PI).translate(0, 0.57, 0.24),
  )
  // Cushions 0.55 wide at steps of 0.56 leave a gap of 1 cm.
  for (const x of [-0.56, 0, 0.56]) cushion(add, x)
  tear(b)
  nailHeads(b, nailRow(-1, 0.135, FRONT, 51))
  for (const sx of SIDES) for (const sz of SIDES) bunFoot(b, 0.93 * sx, 0.36 * sz)
  return finishFurniture(b, 'canapé', { box: FOOTPRINT, top: 0.5 })
}

/** Rubbed velvet is paler: the arms, the seat's edge, the middle place, the top of the back. */
function wear(): (p: Vector3) => number[] {
  // The zones overlap, so the strongest one counts instead of their sum. On an arm rubbed 0.85, a
  // noise of 0.5 gives t = 0.72, which multiplies red by 1.26 and the other two by 1.22; red gains
  // most, so the pale patches stay warm.
  const N = fbm(7505, 4, 2)
  return ({ x, y, z }) => {
    const out = Math.abs(x)
    const rubbed = Math.max(
      out > 0.86 && y > 0.72 ? 0.85 : 0,
      y > 0.42 && out < 0.84 ? 0.75 * smoothstep(-0.36, -0.44, z) : 0,
      y > 0.47 && out < 0.25 && z < 0.12 ? 0.45 : 0,
      y > 0.74 && out < 0.5 ? 0.35 : 0,
    )
    const t = rubbed * (0.4 + 0.9 * N(0.6 * x + 0.5, 0.6 * z + 0.4 * y))
    return [1 + 0.36 * t, 1 + 0.3 * t, 1 + 0.3 * t]
  }
}

function arm(b: FurnitureBuilder, add: Upholster, side: number): void {
  const x = 0.94 * side
  // The roll sits 12 mm further out than the arm below it, and the nails round it follow this
  // centre.
  const roll = x + 0.012 * side
  add(roundedBlock(0.2, 0.4, 0.88, 0.04).translate(x, 0.5, 0))
  rolledArm(add, ROLL, roll, 0.7, -0.02)
  // Turned to face the seat, on the inner face of the arm block: 0.94 less half of its 0.2. Adding
  // `side` to the seed gives the two arms different tufting.
  addTufting(add, tuftedPanel(0.62, 0.25, 3, 3, { seed: 7510 + side, puff: 0.03 }), geo =>
    geo.rotateY((-side * Math.PI) / 2).translate(0.84 * side, 0.565, -0.09),
  )
  const nails: Triple[] = []
  for (let k = 0; k < 9; k++)
    for (const column of SIDES) nails.push([x + 0.085 * column, 0.33 + 0.038 * k, FRONT])
  // Seven nails at steps of 30° go over the top of the roll, at a radius of 0.09, just outside its
  // 0.078.
  for (let k = 0; k < 7; k++) {
    nails.push([roll + 0.09 * Math.cos((k * Math.PI) / 6), 0.7 + 0.09 * Math.sin((k * Math.PI) / 6), FRONT])
  }
  nailHeads(b, nails)
}

function cushion(add: Upholster, x: number): void {
  // The middle place has been sat in most, so it sags 3 cm against 1.2 cm for the others.
  const stuffing = { r: 0.05, bulge: 0.026, sag: x === 0 ? 0.03 : 0.012, front: 0.02 }
  add(seatCushion(0.55, 0.15, 0.66, stuffing).translate(x, 0.395, -0.105), SMOOTH)
  // The piping follows the cushion slightly inside its outline and just below its top, so it must
  // move with the cushion.
  add(polylineTube(roundedRectLoop(0.262, 0.318, 0.045, 0, 3), 0.007, 4, true).translate(x, 0.458, -0.105))
}

/** Horsehair comes out of one arm. */
function tear(b: FurnitureBuilder): void {
  // The slit lies at the height of the roll's top, 0.7 + 0.078.
  addTextilePart(
    b,
    new BoxGeometry(0.008, 0.004, 0.09).translate(0.97, 0.778, -0.2),
    FURNITURE_MATERIALS.black(),
  )
  for (let k = 0; k < 5; k++) {
    // The tufts grow from 12 to 20 mm and alternate between two x positions, with their centres
    // within the length of the slit.
    const tuft = new IcosahedronGeometry(0.012 + 0.002 * k).scale(1, 0.7, 1.6)
    const horsehair = furnitureMaterial('crin', '#5a4a34', { roughness: 1 })
    addTextilePart(b, tuft.translate(0.965 + 0.008 * (k % 2), 0.782, -0.24 + 0.02 * k), horsehair)
  }
}

/**
 * Profiles are pairs of radius and height. The cup ends and the foot begins at the same pair, so
 * no gap shows between brass and wood, and the default height of 0.1 reaches the underside of the
 * sofa's base.
 */
function bunFoot(b: FurnitureBuilder, x: number, z: number, h = 0.1, r = 0.055): void {
  // biome-ignore format: a profile
  const cup = furnitureLathe([[0.001, 0], [0.45 * r, 0], [0.55 * r, 0.012], [0.5 * r, 0.026], [0.6 * r, 0.03]])
  // biome-ignore format: a profile
  const foot = furnitureLathe([
    [0.6 * r, 0.03], [0.95 * r, 0.45 * h], [r, 0.62 * h], [0.85 * r, 0.85 * h], [0.7 * r, 0.9 * h], [0.8 * r, h],
  ])
  addTextilePart(b, cup.translate(x, 0, z), textileBrass(), { y1: 0.8 })
  addTextilePart(b, foot.translate(x, 0, z), textileMahogany(), { y1: 0.8 })
}

function buildCoveredSofa(): Group {
  const b = furnitureBuilder(7501)
  // This comes before the sheet, which needs the full list of colliders to fall on.
  const cols = sofaFrameColliders(b)
  const holds = [{ z: 0.33, y: 1.1, gather: 0.8 }]
  const sheet = cachedCloth('canapé#1', {
    nx: 48,
    nz: 38,
    s: 0.07,
    at: [0.04, 1.18, -0.05],
    yaw: 0.07,
    cols,
    seed: 7502,
    holds,
  })
  // The 48 by 38 must match the grid of the sheet above.
  const geo = clothSheetMesh(sheet, 48, 38, { top: 1.1, seed: 7503, dust: 0.7 })
  b.parts.push({ geo, mat: dustSheetMaterial('canapé', 7504) })
  return finishFurniture(b, 'canapé sous un drap', { box: FOOTPRINT })
}

/** Also draws what shows under the sheet: the low frame and the legs. */
function sofaFrameColliders(b: FurnitureBuilder): ClothCollider[] {
  // Box sizes are halves: the frame reaches from 0.16 to 0.38 in height. With its radius, the
  // crest peaks at 1.075 in the middle.
  const colliders = [
    boxCollider(0, 0.27, 0, 1, 0.11, 0.43, 0.04),
    boxCollider(0, 0.44, -0.07, 0.84, 0.06, 0.34, 0.05),
    boxCollider(0, 0.62, 0.36, 0.9, 0.28, 0.08, 0.06),
    // the back's crest, highest in the middle
    capsuleCollider([-0.9, 0.86, 0.37], [0, 1, 0.37], 0.075),
    capsuleCollider([0, 1, 0.37], [0.9, 0.86, 0.37], 0.075),
    ...SIDES.flatMap(s => [
      boxCollider(0.95 * s, 0.47, 0, 0.08, 0.2, 0.42, 0.04),
      capsuleCollider([0.97 * s, 0.67, -0.42], [0.97 * s, 0.67, 0.36], 0.085),
    ]),
  ]
  // Drawn before the legs join the list, because they get turned posts of their own below.
  drawColliderBoxes(b, colliders, textileVelvet('#3a2a24'), 0.022, { y1: 0.9, dark: 0.35 })
  for (const x of [-0.94, 0.94]) {
    for (const z of [-0.37, 0.37]) {
      // The sheet still has to fall against the legs, so each gets a capsule. The drawn post is
      // 0.185 high and runs 2.5 cm into the frame.
      colliders.push({ ...capsuleCollider([x, 0, z], [x, 0.17, z], 0.035), hide: true })
      addTextilePart(b, turnedPost(0.185, 0.034).translate(x, 0, z), textileMahogany(), { y1: 0.5 })
      // biome-ignore format: a profile
      const cup = furnitureLathe([[0.001, 0], [0.022, 0], [0.026, 0.012], [0.03, 0.02]], 8)
      addTextilePart(b, cup.translate(x, 0, z), textileBrass(), { y1: 0.5 })
    }
  }
  return colliders
}
