// The infirmary's iron bed: two straps over a sheet whose blood has run down the mattress onto the floor.

import {
  BoxGeometry,
  BufferGeometry,
  CircleGeometry,
  DoubleSide,
  type Group,
  PlaneGeometry,
  SphereGeometry,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureMaterial,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { clothHeightAt, clothSheetMesh } from './drap'
import { dripsTexture, tickingTexture } from './etoffes'
import { roundedBlock } from './formes'
import { type BloodStain, linenTex } from './lin'
import { smoothMaterial, textileBrass, textileColorMaterial, textileMaterial } from './matieres'
import { boxCollider, type ClothCollider, capsuleCollider, wrapOntoCollider } from './obstacles'
import { addTextilePart } from './ombrage'
import { cachedCloth } from './reserve'

const POSTS = [-0.45, 0.45]
/**
 * The −z end is the higher one. Its bars rise from 0.55 by 0.53 to 1.08, where its upper rail
 * runs.
 */
const ENDS = [
  { z: -0.98, height: 1.1, bars: 0.53 },
  { z: 0.98, height: 0.8, bars: 0.25 },
]
/**
 * The simulation, the mesh and the stain's coordinates all use this grid; a different count in one
 * of them would move the blood off the wound.
 */
const SHEET = { nx: 26, nz: 31 }
/** A finger's breadth inside what the sheet falls on, or it would show through. */
const MATTRESS = [0.835, 0.085, 1.875] as const
/** Where on the mattress it bled, and the stain's radii in the sheet's texture. */
const WOUND = { x: 0.22, z: 0, ru: 0.16, rv: 0.12 }
/** `rest` is its height where there is no sheet, `anchor` that of its ends. */
const STRAP = { at: [-0.3, 0.5], half: 0.46, width: 0.07, rest: 0.57, anchor: 0.46 }

/**
 * The order matters from the sheet on: it has to settle before the particle over the wound can be
 * found, that particle places the stain in the texture, and its z places the spill. The straps
 * come last because they follow the sheet's height.
 */
export function buildIronBed(): Group {
  const b = furnitureBuilder(8901)
  bedstead(b)
  const ticking = textileMaterial(
    'coutil:infirmerie',
    tickingTexture('infirmerie', '#c8c2b0', '#7a8290', 8941),
  )
  addTextilePart(b, roundedBlock(...MATTRESS, 0.04, 3).translate(0, 0.5, 0), ticking, {
    uvBox: 2.5,
    y1: 0.7,
  })

  // Half sizes, each 0.0125 more than half the mattress's, which is the gap the sheet keeps.
  const mattress = boxCollider(0, 0.5, 0, 0.43, 0.055, 0.95, 0.04)
  const sheet = dropSheet(mattress)
  const wound = particleAtWound(sheet)
  // One generator serves the stain first and the floor after it. The stain takes 42 numbers, three
  // for each of 5 runs and 9 spots, so changing those counts also moves the drops.
  const g = rng(8943)
  const linen = linenTex('drap-sang', {
    base: '#d6d0c2',
    seed: 8946,
    w: 128,
    h: 160,
    rings: 2,
    mildew: 4,
    stain: stainAt(wound, g),
  })
  b.parts.push({
    geo: clothSheetMesh(sheet, SHEET.nx, SHEET.nz, { top: 0.6, seed: 8947, dust: 0.15, fold: 8 }),
    mat: textileMaterial('drap:sang', linen, { roughness: 0.9 }),
  })
  const [w, h, d] = MATTRESS
  // This collider has the mattress's true size, unlike the sheet's, so the runs lie on the side
  // one sees.
  spill(b, g, boxCollider(0, 0.5, 0, w / 2, h / 2, d / 2, 0.04), sheet[3 * wound + 2])
  for (const z of STRAP.at) addBedStrap(b, sheet, z)
  return finishFurniture(b, 'lit de fer', { box: [1, 2], top: 0.58 })
}

function bedstead(b: FurnitureBuilder): void {
  const iron = furnitureMaterial('fer-blanc-lit', '#c8c4b8', { roughness: 0.5, metalness: 0.4 })
  // Each end has two posts with brass knobs, an upper and a lower cross rail, and six bars from x
  // = −0.35 to 0.35.
  for (const { z, height, bars } of ENDS) {
    for (const x of POSTS) {
      b.cyl(0.02, 0.02, height, 6, x, 0, z, iron)
      addTextilePart(b, new SphereGeometry(0.03, 8, 6).translate(x, height + 0.02, z), textileBrass(), {
        y1: 1.2,
      })
    }
    for (const y of [height - 0.02, 0.56]) b.cyl(0.015, 0.015, 0.9, 5, 0, y, z, iron, { rz: Math.PI / 2 })
    for (let k = 0; k < 6; k++) b.cyl(0.008, 0.008, bars, 4, -0.35 + 0.14 * k, 0.55, z, iron)
  }
  for (const x of POSTS) b.cyl(0.015, 0.015, 1.96, 5, x, 0.45, 0, iron, { rx: Math.PI / 2 })
}

/** Off centre: it hangs down the −x side and leaves the other bare. */
function dropSheet(mattress: ClothCollider): Float32Array {
  // The capsules are thicker than the iron they stand for, 0.03 against 0.02 at the posts and
  // 0.018 against 0.015 at the side rails, to keep the cloth clear of it.
  const cols = [
    mattress,
    ...POSTS.map(x => capsuleCollider([x, 0.45, -0.97], [x, 0.45, 0.97], 0.018)),
    ...ENDS.flatMap(({ z }) => POSTS.map(x => capsuleCollider([x, 0, z], [x, 1.1, z], 0.03))),
  ]
  return cachedCloth('lit#1:drap', {
    ...SHEET,
    s: 0.06,
    at: [-0.27, 0.85, 0],
    yaw: 0.02,
    cols,
    seed: 8942,
    bend: 0.05,
  })
}

/**
 * Finds the index of the particle closest to the wound, seen from above. One at or below 0.5, the
 * mattress's mid-height, has 1 added to its distance, so that a hanging part cannot win over one
 * lying on top nearby. On a tie the lower index stays.
 */
function particleAtWound(sheet: Float32Array): number {
  const away = (i: number) =>
    Math.hypot(sheet[3 * i] - WOUND.x, sheet[3 * i + 2] - WOUND.z) + (sheet[3 * i + 1] <= 0.5 ? 1 : 0)
  let nearest = 0
  for (let i = 1; i < sheet.length / 3; i++) if (away(i) < away(nearest)) nearest = i
  return nearest
}

function stainAt(particle: number, g: Generator): BloodStain {
  const { ru, rv } = WOUND
  // Particles run row by row. Number 400 is in column 10 of row 15, so u = 10 / 25 = 0.4 and, as v
  // falls with the row, v = 1 − 15 / 30 = 0.5.
  const u = (particle % SHEET.nx) / (SHEET.nx - 1)
  const v = 1 - Math.floor(particle / SHEET.nx) / (SHEET.nz - 1)
  const drips = Array.from({ length: 5 }, () => ({
    v: 1.3 * (g() - 0.5),
    len: 0.6 + 0.9 * g(),
    w: 0.06 + 0.08 * g(),
  }))
  const spots = Array.from({ length: 9 }, () => {
    // From 1.15 to 1.85 radii out, around the pool's edge and beyond. Spots are stored in texture
    // coordinates, hence the factors ru and rv: 1.5 radii along u is 0.24.
    const [angle, out] = [TAU * g(), 1.15 + 0.7 * g()]
    return { u: u + Math.cos(angle) * out * ru, v: v + Math.sin(angle) * out * rv, r: 0.04 + 0.08 * g() }
  })
  return { u, v, ru, rv, drips, spots }
}

/** Drops on the floor, and the runs down the mattress's side that they came from. */
function spill(b: FurnitureBuilder, g: Generator, mattress: ClothCollider, z: number): void {
  for (let k = 0; k < 6; k++) {
    // The disc is stretched and turned in its own plane before it is laid flat; after that, the
    // turn about z would tip it out of the floor. Each drop lies 0.0002 above the last, so that
    // overlapping ones do not flicker.
    const drop = new CircleGeometry(0.008 + 0.018 * g(), 7)
      .scale(1, 0.6 + 0.5 * g(), 1)
      .rotateZ(3 * g())
      .rotateX(-Math.PI / 2)
      .translate(0.47 + 0.12 * g(), 0.002 + 0.0002 * k, z + 0.3 * (g() - 0.5))
    addTextilePart(b, drop, M.blood(), { y1: 1 })
  }
  // Turned to face +x and set just outside the mattress, then wrapped onto it. The subdivisions
  // give it vertices to bend over the rounded edge.
  const runs = new PlaneGeometry(0.5, 0.12, 10, 8).rotateY(Math.PI / 2).translate(0.47, 0.5, z)
  // The negative offset draws the runs as slightly nearer than the surface they touch, which
  // prevents flicker. The alpha test drops texels below 0.5 without any blending.
  const decal = { alphaTest: 0.5, polygonOffset: true, polygonOffsetFactor: -2 }
  const wet = smoothMaterial('coulures', { map: dripsTexture(), roughness: 0.25, ...decal })
  addTextilePart(b, wrapOntoCollider(runs, mattress), wet, { y1: 0.7 })
}

function addBedStrap(b: FurnitureBuilder, sheet: Float32Array, z: number): void {
  const { half, width, rest, anchor } = STRAP
  // The strap's centre line, as x and height, starting from the low anchor outside the mattress.
  const line = [[-half - 0.02, anchor]]
  // The tiny margin keeps rounding in the repeated 0.04 steps from losing the last point at +half.
  // Each point lies 0.008 above the sheet, or above `rest` on the side the sheet leaves bare.
  for (let x = -half; x <= half + 1e-6; x += 0.04)
    line.push([x, (clothHeightAt(sheet, x, z, 0.045) ?? rest) + 0.008])
  line.push([half + 0.02, anchor])
  const corner = (i: number, side: number) => new Vector3(line[i][0], line[i][1], z + (side * width) / 2)
  // Dropping one point leaves one entry for each gap, and i counts from 0, so i + 1 always exists.
  // Each gap becomes two triangles, both wound to face up.
  const ribbon = line
    .slice(1)
    .flatMap((_, i) => [
      corner(i, -1),
      corner(i, 1),
      corner(i + 1, -1),
      corner(i + 1, -1),
      corner(i, 1),
      corner(i + 1, 1),
    ])
  // The ribbon is a single layer, so its underside would vanish without DoubleSide, which coloured
  // materials don't have by default.
  const leather = textileColorMaterial('cuir-sangle', '#3a2414', { roughness: 0.5, side: DoubleSide })
  addTextilePart(b, new BufferGeometry().setFromPoints(ribbon), leather, {
    y1: 0.8,
    normals: 'smooth',
    two: true,
  })
  buckle(b, half + 0.026, anchor + 0.06, z)
}

function buckle(b: FurnitureBuilder, x: number, y: number, z: number): void {
  // The uprights end at ±0.03, flush with the outside of the crossbars, and the crossbars at
  // ±0.033, flush with the uprights. The fifth piece is the prong, 0.002 further out.
  const bars = [
    ...[-0.03, 0.03].map(dz => new BoxGeometry(0.006, 0.06, 0.006).translate(x, y, z + dz)),
    ...[0.027, -0.027].map(dy => new BoxGeometry(0.006, 0.006, 0.066).translate(x, y + dy, z)),
    new BoxGeometry(0.004, 0.05, 0.004).translate(x + 0.002, y, z),
  ]
  for (const bar of bars) addTextilePart(b, bar, M.iron(), { y1: 0.8 })
}
