// What Jo leaves behind in the trophy room: her cap, and beside its peak a magazine of which not one round is gone.

import { TAU } from '../../../shared/maths'
import type { Point } from '../../../shared/shapes'
import {
  assembleItem,
  chamferedSlab,
  extrudeOutline,
  facetedRelief,
  ItemAtlas,
  itemPart,
  latheAlong,
  partMatrix,
  ribbed,
  rowBands,
  starPoints,
  tones,
  transformParts,
  valueNoise,
} from '../kit'
import type { InventoryItemModel } from '../types'

const REGIONS = {
  drap: [0, 0, 64, 32],
  visiere: [0, 32, 64, 32],
  insigne: [64, 0, 32, 32],
  acier: [64, 32, 32, 16],
} as const

// biome-ignore format: a drawing
const CROWN: Point[] = [[0, 0.09], [0.035, 0.094], [0.07, 0.086], [0.092, 0.062], [0.1, 0.028]]
/** The peak, seen from above. */
const PEAK = Array.from({ length: 11 }, (_, k): Point => {
  // Eleven steps from 0.04 to 0.46 of a turn, which is symmetrical about a quarter turn. The tip,
  // at k = 5, is (0, -0.16), and the ends lie at x of about ±0.083, inside the crown's radius of
  // 0.1. The outline is drawn flat in x and y; the quarter turn in buildJosCap lays it down.
  const angle = TAU * (0.04 + 0.042 * k)
  return [0.086 * Math.cos(angle), -0.045 - 0.115 * Math.sin(angle)]
})

export function buildJosCap(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 241)
  const noise = valueNoise(241, 8)
  // The magazine starts at x = 0.12, clear of the crown's widest radius, 0.1.
  const parts = [
    itemPart(latheAlong(CROWN, { n: 14 }), 'drap'),
    ...transformParts(
      [itemPart(extrudeOutline(PEAK, 0, 0.004, 0.001), 'visiere')],
      partMatrix(0, 0, 0.006, 0, -Math.PI / 2),
    ),
    ...transformParts(
      [
        itemPart(
          facetedRelief(starPoints(0, 0, 0.026, 0.012, 6), 0.007, () => 0.003),
          'insigne',
        ),
      ],
      partMatrix(0, 0, 0.046, 0.09, -0.15),
    ),
    itemPart(chamferedSlab(0.12, 0.155, 0, 0.022, -0.03, 0.098, 0.002), 'acier'),
  ]
  // The region is twice as wide as it is high, so u is scaled by 6 and v by 3 to give the noise
  // the same step per pixel both ways; equal factors would stretch the mottling sideways.
  atlas.paint('drap', (u, v) => tones('#2a352a', '#4e5f4e', 0.35 + 0.5 * noise(6 * u, 3 * v), 4), 4)
  atlas.paint('visiere', ribbed(4, '#1f2821', '#333f34'), 3)
  atlas.paint('insigne', rowBands(['#e8c870', '#b08a3a'], [14]), 4)
  atlas.paint('acier', rowBands(['#646d80', '#26282e'], [3]), 3)
  return assembleItem('Casquette et chargeur de Jo', [[parts, atlas]], { repos: 'debout', vue: [18, -28, 0] })
}
