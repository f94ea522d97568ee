// The Rite of Baptism: a scroll with its first leaf open, the rest rolled up and tied with a red cord.

import type { Vector3 } from 'three'
import { TAU } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bentSheet,
  fillDisc,
  ItemAtlas,
  itemPart,
  latheAlong,
  METAL_PALETTES,
  paintOldPaper,
  strokeSign,
  tubeAlongCurve,
  valueNoise,
  woven,
} from '../kit'
import type { InventoryItemModel, ItemPart, Triple } from '../types'

const REGIONS = {
  recto: [0, 0, 192, 160],
  verso: [0, 160, 192, 64],
  cordon: [192, 8, 32, 8],
  noeud: [192, 16, 16, 16],
} as const

const INK = '#4a2a14'
/** Where the roll begins, its outer radius, and how much narrower each turn is. */
const ROLL = { x: 0.06, radius: 0.012, pitch: 0.0009 }
/**
 * Used twice: as the sheet's thickness, and as the lift applied to it after rolling.
 */
const THICKNESS = 0.0004
/**
 * Close to the cord's loop, at the upper side of the roll that faces the open leaf. The loop and
 * both loose ends take their position from it, but the loop takes only y, so a change of x or z
 * would part the knot from the cord.
 */
const KNOT_AT: Triple = [0.05258, 0.018, 0.0219]
// biome-ignore format: a drawing
const KNOT: Profile = [
  [-0.0028, 0.0016], [-0.001, 0.0028], [0.001, 0.0028], [0.0028, 0.0016],
]

export function buildRiteScroll(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 139)
  const noise = valueNoise(139, 6)
  // The sheet is 0.4 long and everything past x = 0.06 is wound up, 0.24 in all. The 48 divisions
  // are needed for that: the roll makes nearly four turns, so each gets only about seven segments.
  const parts = [
    ...bentSheet([-0.1, 0.3, -0.08, 0.08], [48, 6], { R: 'recto', L: 'verso' }, rollUp, THICKNESS),
    ...cord(),
  ]
  paintOldPaper(atlas, 'recto', '#e2cc9a', '#a88a5a', noise, 0.02, 10)
  paintWriting(atlas)
  paintOldPaper(atlas, 'verso', '#d4bc88', '#9a7c4c', noise, 0.02, 0, 5)
  atlas.paint('cordon', woven(2, '#b82a1c', '#8a1410'), 3)
  atlas.paint('noeud', woven(3, '#5a0a08', '#9a1a12'), 3)
  return assembleItem('The Rite of Baptism', [[parts, atlas]], { vue: [-34, 0, -6] })
}

/** The written face goes inside. */
function rollUp(p: Vector3): void {
  const { x, radius, pitch } = ROLL
  if (p.x > x) {
    // Length past the start divided by the radius would be the angle on a plain cylinder. The
    // second factor winds further as the turns tighten: at the far end 20 radians become about
    // 24.8, and r shrinks from 0.012 to about 0.0085, which keeps the turns apart.
    const even = (p.x - x) / radius
    const angle = even * (1 + (even * pitch) / (TAU * radius))
    // Subtracting p.z turns the upper, written face towards the axis. At angle 0 the result equals
    // the flat position, so leaf and roll join without a step.
    const r = radius - (pitch * angle) / TAU - p.z
    p.set(x + r * Math.sin(angle), p.y, radius - r * Math.cos(angle))
  }
  p.z += THICKNESS
}

function cord(): ItemPart[] {
  const [x, y] = KNOT_AT
  // Ten points around the roll, with its centre raised by THICKNESS to 0.0124 and a radius 0.0012
  // larger than the roll's. The first point is not repeated, because ferme closes the loop. The
  // sine of 2a makes the cord waver a little along the roll.
  const loop = Array.from({ length: 10 }, (_, k): Triple => {
    const a = (TAU * k) / 10
    return [0.0605 + 0.0132 * Math.sin(a), y + 0.0012 * Math.sin(2 * a), 0.0124 - 0.0132 * Math.cos(a)]
  })
  // A loose end leaves the knot, drops beside the roll and comes to rest on the open leaf, dx and
  // dy away from the knot. It thins from full width to 0.7 of it at the tip.
  const end = (dx: number, dy: number) => {
    const path: Triple[] = [
      KNOT_AT,
      [x - 0.008, y + 0.2 * dy, 0.0159],
      [x + 0.6 * dx, y + 0.7 * dy, 0.0015],
      [x + dx, y + dy, 0.0012],
    ]
    return itemPart(tubeAlongCurve(path, 0.001, { n: 5, k: 16, effile: t => 1 - 0.3 * t }), 'cordon')
  }
  return [
    itemPart(tubeAlongCurve(loop, 0.0011, { n: 5, k: 30, ferme: true }), 'cordon'),
    itemPart(latheAlong(KNOT, { at: KNOT_AT }), 'noeud'),
    end(-0.03, 0.03),
    end(-0.045, -0.012),
  ]
}

function paintWriting(atlas: ItemAtlas): void {
  const title = { px: 14, police: 'serif', gras: true, italique: true, couleur: INK }
  // The roll starts at u = (0.06 + 0.1) / 0.4 = 0.4. The first two blocks stay left of that, on
  // the open leaf; the third, from 0.42, is writing that goes inside the roll. The second stops at
  // 0.22 to leave room for the sign.
  const hand = { pas: 0.05, couleur: INK }
  atlas.ecrire('recto', 'The Rite', 0.2, 0.09, title)
  atlas.ecrire('recto', 'of Baptism', 0.2, 0.19, title)
  atlas.lignes('recto', { ...hand, u0: 0.03, u1: 0.38, v0: 0.28, v1: 0.52 })
  atlas.lignes('recto', { ...hand, u0: 0.03, u1: 0.22, v0: 0.6, v1: 0.92 })
  atlas.lignes('recto', { ...hand, u0: 0.42, u1: 0.97, v0: 0.08, v1: 0.92 })
  atlas.draw('recto', (g, X, Y, _w, h) => {
    // The sign and its two dots scale with the region's height, so they keep their proportions:
    // 160 pixels give k = 0.62 and an outer dot of about 2.8 pixels.
    const [x, y, k] = [X(0.32), Y(0.76), h / 260]
    strokeSign(g, INK, x, y, k, 1, 1)
    fillDisc(g, '#7a1408', x, y, 4.5 * k)
    fillDisc(g, INK, x, y, 2 * k)
  })
  atlas.tache('recto', 0.12, 0.55, 0.03, METAL_PALETTES.sang, { alpha: 0.6, n: 3 })
}
