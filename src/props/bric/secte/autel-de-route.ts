// A wayside shrine of the sect: a skull in a niche on a post, and what passers-by have left under it.

import { type Group, PlaneGeometry, TorusGeometry, Vector3 } from 'three'
import type { Generator } from '../../../shared/random'
import {
  AMBER_GLASS,
  addCandles,
  around,
  bricColorMaterial,
  bricMatte,
  bricParts,
  type Collector,
  dryGrassMaterial,
  facingQuad,
  finishBricModel,
  flatDisc,
  GREEN_GLASS,
  jitter,
  lump,
  BRIC_MATERIALS as M,
  placeMatrix,
  placeSkullAt,
  putBottle,
  QUARTER,
  ribbonMaterial,
  ribbonShade,
  SIDES,
  scatterTufts,
  sectSignMaterial,
} from '../kit'

/**
 * The shelf board is 0.04 thick and centred at SHELF - 0.02, so this is the height of its top
 * face, where the skull and the niche candles stand.
 */
const SHELF = 1.22
/**
 * Equals the underside of the shelf board, 1.22 - 0.04. It is written as a number of its own, so
 * it must be changed along with SHELF.
 */
const RIBBON_TOP = 1.18
// biome-ignore format: x, z, y, height, radius
const CANDLES = {
  niche: [[-0.22, -0.08, SHELF, 0.16, 0.02], [0.22, -0.08, SHELF, 0.12, 0.02], [0.24, 0.08, SHELF, 0.2, 0.02]],
  ground: [[-0.3, -0.3, 0, 0.15], [0.25, -0.35, 0, 0.1], [0.05, -0.45, 0, 0.22]],
}
// biome-ignore format: x, z
const GRASS = [[0.12, 0.1], [-0.13, 0.08], [0, 0.16], [0.1, -0.12]]
const PETALS = ['#6a3a3a', '#8a7a4a', '#5a3a52']

/**
 * The ribbons, the offerings and the grass all draw from the one generator `parts.R`. Reordering
 * these calls, or adding a draw to one of them, changes the random values that the later ones get.
 */
export function buildRoadsideShrine(): Group {
  const parts = bricParts(5500)
  addNiche(parts)
  placeSkullAt(parts, 0, SHELF, 0, 1, 0.15)
  addCandles(parts, CANDLES.niche)
  addRibbons(parts)
  addOfferings(parts)
  // Each tuft grows from a small disc 4 mm above the ground. The discs sit close round the post,
  // which is 0.12 wide.
  for (const [x, z] of GRASS) {
    const tuft = scatterTufts(flatDisc(0.07, 6).translate(x, 0.004, z), 9, parts.R, {
      len: [0.08, 0.16],
      lift: [1, 1.45],
      skipDown: false,
    })
    parts.add(tuft, dryGrassMaterial(), { two: true, tint: [0.45, 0.6, 0.3] })
  }
  return finishBricModel(parts, 'autel de route', { r: 0.25 })
}

/**
 * The niche has a back board at z = 0.21 and two sides, and stays open towards −z, the front. The
 * two roof slabs lean in opposite directions and meet in a ridge over the middle.
 */
function addNiche(parts: Collector): void {
  parts.box(0.12, 1.2, 0.12, 0, 0.6, 0, M.dead(), { y1: 1.8 })
  parts.box(0.7, 0.04, 0.45, 0, SHELF - 0.02, 0, M.plank())
  parts.box(0.7, 0.6, 0.03, 0, 1.5, 0.21, M.plank())
  for (const side of SIDES) parts.box(0.03, 0.6, 0.45, 0.34 * side, 1.5, 0, M.plank())
  for (const side of SIDES) parts.box(0.5, 0.03, 0.62, 0.2 * side, 1.92, 0, M.rust(), { rz: -0.55 * side })
  // The inner face of the back board is at 0.21 - 0.015 = 0.195, so the sign hangs 5 mm in front
  // of it and the two surfaces don't flicker into each other.
  parts.add(facingQuad(0.32, 0.32).translate(0, 1.55, 0.19), sectSignMaterial())
}

/**
 * Seven ribbons hang 0.1 apart, from x = -0.3 to 0.3. The 0.6 given to the material is also the
 * upper limit of a ribbon's length, 0.25 + 0.35, so keep the two in step.
 */
function addRibbons(parts: Collector): void {
  const [{ R }, cloth] = [parts, ribbonMaterial('final:bric:rubans-autel', RIBBON_TOP, 0.6)]
  for (let k = 0; k < 7; k++) {
    const length = 0.25 + 0.35 * R()
    const ribbon = new PlaneGeometry(0.045 + 0.03 * R(), length, 1, 4).rotateY(jitter(R, 0.6))
    // A plane is centred on its origin, so it is lowered by half its length to keep the upper edge
    // at RIBBON_TOP: a ribbon 0.4 long spans 1.18 down to 0.78. The z value is 1 mm beyond the
    // shelf's front edge at -0.225.
    parts.add(ribbon.translate(-0.3 + 0.1 * k, RIBBON_TOP - length / 2, -0.226), cloth, ribbonShade(k))
  }
}

function addOfferings(parts: Collector): void {
  const { R } = parts
  addCandles(parts, CANDLES.ground)
  putBottle(parts, GREEN_GLASS, placeMatrix(0, 0.4, 0, -0.12, 0, -0.28), true)
  putBottle(parts, AMBER_GLASS, placeMatrix(0, 1.1, QUARTER, 0.32, 0, -0.15), true)
  addDeadFlowers(parts, -0.05, -0.18, -2.4, R)
  const coin = bricColorMaterial('piece', '#8a7a44', { roughness: 0.4, metalness: 0.7 })
  // The first coin, 3 mm thick, rests on the ground at half its thickness. Each next one is 0.1 mm
  // higher, so that overlapping coins have no faces in the same plane.
  for (let k = 0; k < 5; k++)
    parts.cyl(0.011, 0.011, 0.003, 8, jitter(R, 0.3), 0.0015 + 0.0001 * k, -0.2 - 0.15 * R(), coin)
  parts.cyl(0.035, 0.03, 0.07, 10, 0.15, 0.035, -0.42, M.zinc(), { open: true, two: true })
}

/** A tied bunch that lies from (x, z) along `angle`. */
function addDeadFlowers(parts: Collector, x: number, z: number, angle: number, R: Generator): void {
  // The stems share one foot and fan out by a jitter on the angle. The flower number modulo 3 goes
  // into both the material's name and the choice from PETALS, so one name always stands for one
  // colour.
  for (let k = 0; k < 7; k++) {
    const [dx, dz, length] = [
      Math.cos(angle + jitter(R, 0.3)),
      Math.sin(angle + jitter(R, 0.3)),
      0.28 + 0.08 * R(),
    ]
    const tip = new Vector3(x + length * dx, 0.022 + 0.03 * R(), z + length * dz + jitter(R, 0.03))
    parts.tube([[x, 0.012, z], tip], 0.003, 3, bricMatte('tige-seche', '#5a5232'))
    parts.add(
      lump(0.018 + 0.01 * R())
        .scale(1, 0.7, 1)
        .translate(tip.x, tip.y + 0.008, tip.z),
      bricMatte(`fleur-fanee-${k % 3}`, PETALS[k % 3]),
    )
  }
  // A torus has its hole along z. Turning it by QUARTER - angle points the hole along (cos angle,
  // sin angle), so the string goes round the stems, 0.06 from their foot.
  const string = new TorusGeometry(0.014, 0.003, 3, 6).rotateY(QUARTER - angle)
  parts.add(string.translate(...around(angle, 0.06, 0.016)).translate(x, 0, z), M.rope())
}
