// Crockery and cutlery, as several pieces of the kitchen carry them. Each stands on the origin of its matrix.

import { type BufferGeometry, IcosahedronGeometry, type Matrix4 } from 'three'
import { smoothstep, TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { displaceVertices } from '../final'
import { type FurnitureBuilder, type LatheProfile, furnitureLathe as lathe } from '../meubles/kit'
import {
  hoop,
  intoAtlasCell,
  lobedDisc,
  loftedTube,
  type Route,
  radialSurface,
  rippled,
  softEdgeBox,
} from './formes'
import { addBlock, poseMatrix, addSmoothPart as smooth } from './kit'
import {
  boneHandleMaterial,
  kitchenBrassMaterial,
  kitchenMaterial,
  plateMaterial,
  porcelainMaterial,
  steelMaterial,
} from './matieres'

/**
 * Makes crockery, cutlery, food remains and a drawer pull, and adds them to the caller's furniture
 * builder. Nearly all are modelled about the origin, moved by the caller's matrix and only then
 * handed over, so shading sees them in their final place. Porcelain bodies go through one common
 * helper, while a plate adds its decorated face separately, because that takes its picture from an
 * atlas. The matrix is only read, so a caller may use it again for the next piece.
 */
const { hypot, max, PI, sin } = Math

export type Tint = Readonly<Triple>
export type CutleryKind = 'couteau' | 'fourchette' | 'cuiller'

const WHITE: Tint = [1, 1, 1]
/** From one plate of a stack to the next. */
const PLATE_STEP = 0.012
// biome-ignore format: a profile
const SPOON_BOWL: LatheProfile = [[0.001, 0], [0.016, 0.004], [0.02, 0.01], [0.016, 0.01], [0.001, 0.004]]

/**
 * Each geometry is moved in place, so it must be a fresh one: passing it twice would apply the
 * matrix twice.
 */
export function addPorcelain(
  b: FurnitureBuilder,
  matrix: Matrix4,
  tint: Tint,
  ...parts: BufferGeometry[]
): void {
  for (const geo of parts) smooth(b, geo.applyMatrix4(matrix), porcelainMaterial(), { tint })
}

/** With a flat underside it has no foot ring: for where nobody sees one. */
export function addPlate(
  b: FurnitureBuilder,
  matrix: Matrix4,
  r: number,
  decor = 2,
  soup = false,
  flat = false,
): void {
  const rim = r * (soup ? 0.24 : 0.15)
  // Flat up to 0.4 of the way out, then rising to the rim. With r 0.11 the rim's rise is 0.0165,
  // so the three rings lie at 0.005, about 0.012 and 0.0215. The jitter is 0 because a ragged edge
  // would not meet the body.
  const face = radialSurface(
    0.97 * r,
    3,
    10,
    (_x, _z, out) => 0.005 + rim * smoothstep(soup ? 0.25 : 0.4, 1, out),
    1,
    0,
  )
  // Two rows of four pictures, so `decor` goes from 0 to 7.
  smooth(b, intoAtlasCell(face, decor, 2).applyMatrix4(matrix), plateMaterial())
  // biome-ignore format: a profile
  const underside: LatheProfile = flat
    ? [[0.001, 0.003], [0.55 * r, 0.003]]
    : [[0.001, 0.004], [0.5 * r, 0.004], [0.52 * r, 0], [0.58 * r, 0.006], [0.92 * r, 0.85 * rim]]
  // a quarter turn puts the body's corners under those of the face
  const body = lathe([...underside, [r, rim + 0.003], [0.97 * r, rim + 0.0055]]).rotateY(PI / 2)
  addPorcelain(b, matrix, WHITE, body)
}

/** Answers the height of its top. */
export function addPlateStack(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  count: number,
  r: number,
  decor: number,
  seed: number,
  tilt = 0,
): number {
  const g = rng(seed)
  for (let k = 0; k < count; k++) {
    const [px, pz, under] = [x + (g() - 0.5) * 0.012, z + (g() - 0.5) * 0.012, k < count - 1]
    // The draws are made even when `tilt` is 0, so switching the tilt on or off leaves the
    // positions and turns as they were.
    const pose = poseMatrix(px, y + PLATE_STEP * k, pz, TAU * g(), tilt * (g() - 0.3), tilt * (g() - 0.5))
    // Only the top plate shows its face, so it gets `decor` itself and a foot ring; those below
    // take the next pictures in turn and a flat underside. With decor 1 and four plates the
    // pictures are 1, 2, 3 and then 1.
    addPlate(b, pose, r, under ? (decor + k) % 8 : decor, false, under)
  }
  // One step for each plate, the last included, plus the rise of a flat plate's rim.
  return y + count * PLATE_STEP + 0.15 * r
}

/** Its handle is at +x. */
export function addCup(b: FurnitureBuilder, matrix: Matrix4, r = 0.04, h = 0.065, tint = WHITE): void {
  // biome-ignore format: a profile
  const body = lathe([[0.001, 0], [0.62 * r, 0], [0.95 * r, 0.5 * h], [r, h], [0.93 * r, h + 0.002], [0.85 * r, 0.5 * h], [0.001, 0.008]], 8)
  // An arc of 1.25 π starting at −0.62 π is nearly even about +x, and its opening faces the cup.
  // Both ends come back to about 0.84 r, where they meet the wall.
  const handle = hoop(0.38 * r, 0.1 * r, 1.25 * PI).rotateZ(-0.62 * PI)
  addPorcelain(b, matrix, tint, body, handle.translate(0.98 * r, 0.55 * h, 0))
}

export function addBowl(b: FurnitureBuilder, matrix: Matrix4, r = 0.075, h = 0.06, tint = WHITE): void {
  // biome-ignore format: a profile
  const body = lathe([[0.001, 0], [0.48 * r, 0], [0.9 * r, 0.6 * h], [r, h], [0.95 * r, h + 0.002], [0.85 * r, 0.6 * h], [0.001, 0.01]])
  addPorcelain(b, matrix, tint, body)
}

/** Its spout is pinched out towards −z. */
export function addJug(b: FurnitureBuilder, matrix: Matrix4, r = 0.06, h = 0.2, tint = WHITE): void {
  // biome-ignore format: a profile
  const body = lathe([
    [0.001, 0], [0.75 * r, 0], [0.8 * r, 0.008], [r, 0.3 * h], [0.95 * r, 0.55 * h], [0.7 * r, 0.8 * h],
    [0.75 * r, 0.95 * h], [0.82 * r, h], [0.74 * r, h], [0.64 * r, 0.8 * h], [0.85 * r, 0.5 * h], [0.65 * r, 0.01],
    [0.001, 0.01],
  ], 12)
  displaceVertices(body, p => {
    // Only points above 0.75 h and within about 53° of −z are moved. On the rim straight ahead the
    // pinch is 2.5 × 1 × 0.4 = 1, which pushes the lip out by 0.35 r and up by 0.08 r. The profile
    // never reaches radius 0, so the division holds.
    const pinch = 2.5 * max(0, (4 * p.y) / h - 3) * max(0, -p.z / hypot(p.x, p.z) - 0.6)
    p.z -= 0.35 * r * pinch
    p.y += 0.08 * r * pinch
  })
  // biome-ignore format: a route
  const handle: Route = [[0, 0.82 * h, 0.7 * r], [0, 0.85 * h, 1.25 * r], [0, 0.55 * h, 1.45 * r], [0, 0.3 * h, 1.05 * r]]
  addPorcelain(b, matrix, tint, body, loftedTube(handle, 0.11 * r, { n: 8, rad: 5 }))
}

/** A dried crust with three lumps in it. */
export function addLeftovers(
  b: FurnitureBuilder,
  matrix: Matrix4,
  r: number,
  seed: number,
  colour = '#3a2412',
): void {
  const g = rng(seed)
  const crust = lobedDisc(r, seed, { n: 14, rough: 0.6 }).translate(0, 0.001, 0)
  smooth(b, crust.applyMatrix4(matrix), kitchenMaterial(`restes:${colour}`, colour, { roughness: 0.35 }))
  for (let k = 0; k < 3; k++) {
    const lump = new IcosahedronGeometry(r * (0.2 + 0.25 * g()), 1).scale(1, 0.45, 1)
    // The ripple scales points about the origin, so it has to come before the lump is moved to its
    // place. Adding `k` shifts the wave and makes the three differ.
    rippled(lump, 0.15, p => sin(400 * p.x + 300 * p.z + k)).translate(
      (g() - 0.5) * r,
      0.06 * r,
      (g() - 0.5) * r,
    )
    smooth(b, lump.applyMatrix4(matrix), kitchenMaterial(`morceau:${k % 2}`, k % 2 ? '#4a3420' : '#5a4a32'))
  }
}

/** Its handle points to +z. */
export function addCutlery(b: FurnitureBuilder, matrix: Matrix4, kind: CutleryKind): void {
  const steel = [
    kind === 'couteau'
      ? boxAt(0.016, 0.002, 0.1, 0, 0.002, -0.045)
      : boxAt(0.008, 0.002, 0.05, 0, 0.002, -0.02),
  ]
  // The tines lie at −0.0075, −0.0025, 0.0025 and 0.0075, even about the middle, with gaps as wide
  // as the tines.
  if (kind === 'fourchette')
    steel.push(...[0, 1, 2, 3].map(k => boxAt(0.0025, 0.002, 0.04, -0.0075 + 0.005 * k, 0.003, -0.065)))
  // Stretched about its own centre before it is moved; the other way round, the distance would be
  // stretched too.
  if (kind === 'cuiller') steel.push(lathe(SPOON_BOWL, 8).scale(1, 1, 1.5).translate(0, 0.001, -0.065))
  b.add(
    softEdgeBox(0.016, 0.007, 0.085, 0.003, 1).translate(0, 0.004, 0.05).applyMatrix4(matrix),
    boneHandleMaterial(),
  )
  for (const geo of steel) b.add(geo.applyMatrix4(matrix), steelMaterial())
}

/** On a front that faces −z. */
export function addDrawerPull(b: FurnitureBuilder, x: number, y: number, z: number): void {
  addBlock(b, 0.07, 0.03, 0.004, 0.003, x, y - 0.015, z - 0.002, kitchenBrassMaterial())
  // The half ring starts as an arch. The tilt and the half turn make it hang down with its lowest
  // point swung out to −z by 0.022 × sin 0.5 ≈ 0.0105, clear of the plate.
  b.add(
    hoop(0.022, 0.0035, PI)
      .rotateX(-0.5)
      .rotateZ(PI)
      .translate(x, y, z - 0.008),
    kitchenBrassMaterial(),
  )
}
