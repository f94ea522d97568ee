// The camp bed of the faithful: a straw mattress on slats, a sheet, a pillow and a grey blanket.

import type { BufferGeometry, Group } from 'three'
import { fbm } from '../../world/textures/tex'
import { displaceVertices } from '../final'
import { FURNITURE_MATERIALS, type FurnitureBuilder, finishFurniture, furnitureBuilder } from '../meubles/kit'
import { clothEdgeTube, clothHeightAt, clothSheetMesh } from './drap'
import { blanketTexture, tickingTexture } from './etoffes'
import { roundedBlock } from './formes'
import { linenTex } from './lin'
import { textileMahogany, textileMaterial } from './matieres'
import { boxCollider, type ClothCollider, capsuleCollider } from './obstacles'
import { addTextilePart } from './ombrage'
import { addPillow } from './oreiller'
import { cachedCloth } from './reserve'

/** Where the side rails, the legs along them and the end rails stand. */
const RAILS = [-0.41, 0.41]
/**
 * The outer legs stand just short of the end rails, and the middle pair holds up the rails
 * halfway.
 */
const LEGS = [-0.93, 0, 0.93]
const ENDS = [-0.95, 0.95]

/**
 * The wood's colliders are made once and handed to both cloths, so that sheet and blanket hang
 * against the same frame. They are simpler than the frame and a little larger: the box is 0.44
 * wide to each side, where the rails end at 0.435.
 */
export function buildCampBed(): Group {
  const b = furnitureBuilder(8902)
  frame(b)
  strawMattress(b)
  const woodwork = [
    boxCollider(0, 0.2, 0, 0.44, 0.08, 0.98, 0.02),
    ...ENDS.map(z => boxCollider(0, 0.22, z, 0.41, 0.05, 0.02, 0.01)),
    ...RAILS.flatMap(x => LEGS.map(z => capsuleCollider([x, 0, z], [x, 0.26, z], 0.03))),
  ]
  sheetAndPillow(b, woodwork)
  blanket(b, woodwork)
  return finishFurniture(b, 'lit de camp', { box: [0.9, 2], top: 0.45 })
}

function frame(b: FurnitureBuilder): void {
  const add = (geo: BufferGeometry) => addTextilePart(b, geo, textileMahogany(), { uvBox: 3 })
  for (const x of RAILS) {
    add(roundedBlock(0.05, 0.08, 1.95, 0.012, 1).translate(x, 0.22, 0))
    for (const z of LEGS) add(roundedBlock(0.05, 0.26, 0.05, 0.01, 1).translate(x, 0.13, z))
  }
  for (const z of ENDS) add(roundedBlock(0.82, 0.1, 0.04, 0.012, 1).translate(0, 0.22, z))
  // Seven slats from z = −0.84 to 0.84, each 0.08 wide, which leaves gaps of 0.2.
  for (let k = 0; k < 7; k++) b.box(0.78, 0.02, 0.08, 0, 0.24, -0.84 + 0.28 * k, FURNITURE_MATERIALS.pine())
}

/** Lumpy, with a hollow where one lies. */
function strawMattress(b: FurnitureBuilder): void {
  // The offsets and factors below keep the sampling point between 0 and 1 over the whole mattress.
  const lumps = fbm(8921, 4, 2)
  // a finger's breadth inside its collider, or it would show through the sheet
  const mattress = displaceVertices(roundedBlock(0.775, 0.115, 1.855, 0.05, 3), p => {
    // Only the upper half moves, so the underside stays flat on the slats. The test needs the
    // block still centred on the origin, which is why it is lifted to its height afterwards.
    if (p.y > 0)
      p.y +=
        0.05 * (lumps(0.8 * p.x + 0.5, 0.4 * p.z + 0.5) - 0.5) - 0.02 * Math.exp(-((p.z - 0.1) ** 2) / 0.2)
  })
  const ticking = textileMaterial('coutil:paillasse', tickingTexture('paillasse', '#9a9078', '#6a6a70', 8922))
  addTextilePart(b, mattress.translate(0, 0.32, 0), ticking, { normals: 'smooth', uvBox: 2.5, y1: 0.6 })
}

function sheetAndPillow(b: FurnitureBuilder, woodwork: ClothCollider[]): void {
  // The mattress as the sheet meets it, in half sizes: its top is at 0.33 + 0.07 = 0.40.
  const cols = [boxCollider(0, 0.33, 0, 0.4, 0.07, 0.94, 0.06), ...woodwork]
  const sheet = cachedCloth('lit#2:drap', {
    nx: 24,
    nz: 35,
    s: 0.06,
    at: [0.04, 0.75, -0.06],
    yaw: 0.04,
    cols,
    seed: 8923,
    bend: 0.05,
  })
  // The settled cloth is a flat array without its dimensions, so 24 and 35 here must equal nx and
  // nz above.
  b.parts.push({
    geo: clothSheetMesh(sheet, 24, 35, { top: 0.5, seed: 8924, dust: 0.25, fold: 8 }),
    mat: textileMaterial(
      'drap:lit2',
      linenTex('drap-lit2', { base: '#cfc8b6', seed: 8925, rings: 3, mildew: 6 }),
    ),
  })
  // The pillow goes where the settled sheet is, sunk 0.012 into it so that no gap shows. Where the
  // sheet has no height to give, 0.42 stands in and the pillow rests at 0.408.
  const y = (clothHeightAt(sheet, 0, -0.74, 0.12) ?? 0.42) - 0.012
  addPillow(b, 0.02, y, -0.74, 0.58, 0.38, 0.13, { hex: '#d2cab6', seed: 8926, ry: 0.06 })
}

/** It falls on larger boxes than the sheet did, and so comes to lie over it. */
function blanket(b: FurnitureBuilder, woodwork: ClothCollider[]): void {
  // The first box tops out at 0.43, which is 0.03 above the sheet's. The second reaches 0.475 to
  // each side and down to 0.05, past the rails, so that the hanging sides also keep outside the
  // sheet.
  const cols = [
    boxCollider(0, 0.33, 0, 0.43, 0.1, 0.97, 0.08),
    boxCollider(0, 0.24, 0, 0.475, 0.19, 1, 0.07),
    ...woodwork,
  ]
  // Dropped from a centre at z = 0.32, away from the pillow at −0.74, which stays uncovered.
  const cloth = cachedCloth('lit#2:couverture', {
    nx: 26,
    nz: 24,
    s: 0.06,
    at: [-0.03, 0.78, 0.32],
    yaw: -0.08,
    cols,
    seed: 8927,
    bend: 0.09,
    th: 0.014,
  })
  const wool = textileMaterial('couverture', blanketTexture())
  b.parts.push({
    geo: clothSheetMesh(cloth, 26, 24, { top: 0.5, seed: 8930, dust: 0.3, fold: 6 }),
    mat: wool,
  })
  // The sheet mesh has no thickness of its own, so a thin tube along the border gives the wool a
  // visible edge. It needs the same grid, 26 by 24.
  addTextilePart(b, clothEdgeTube(cloth, 26, 24, 0.006), wool, { y1: 0.5 })
}
