// A roll of gauze, partly unrolled, beside a bottle of iodine: any remedy that has no model of its own.

import type { Vector3 } from 'three'
import { fromCentre } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bentSheet,
  discBands,
  ItemAtlas,
  itemPart,
  latheAlong,
  mixRgb,
  noiseRamp,
  ribbed,
  scaleRgb,
  small,
  straight,
  tones,
  valueNoise,
  woven,
} from '../kit'
import type { InventoryItemModel, Noise, Painter } from '../types'

const REGIONS = {
  gaze: [0, 0, 64, 32],
  spirale: [64, 0, 32, 32],
  bande: [0, 32, 64, 48],
  bandeDos: [64, 32, 32, 32],
  verre: [96, 0, 32, 64],
  etiquette: [0, 80, 64, 32],
  bouchon: [64, 64, 32, 16],
  bouchonH: [64, 80, 16, 16],
  fondV: [80, 80, 16, 16],
  tranche: [96, 64, 32, 8],
} as const

const [WHITE, GREY, RED] = ['#ece8dc', '#b8b2a2', '#9a2a1a']
// biome-ignore format: a drawing
const BOTTLE: Profile = [
  [0, 0.0146], [0.0012, 0.0162], [0.047, 0.0162], [0.053, 0.0128], [0.057, 0.0074], [0.063, 0.0072],
]
/**
 * Starts at 0.0615, below the bottle's rim at 0.063, and is wider than the neck, so it hides the
 * join.
 */
const CAP: Profile = [
  [0.0615, 0.0089],
  [0.077, 0.0089],
  [0.0778, 0.0082],
]

export function buildGenericHealing(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 257)
  // Bottle, label and cap share this axis. The const assertion keeps 'z' a literal and `at` a
  // fixed triple, where a plain object would widen them to string and number[].
  const upright = { n: 12, axe: 'z', at: [0.042, 0.018, 0] } as const
  const roll = latheAlong(straight(-0.025, 0.025, 0.0235), { n: 14, axe: 'x', at: [-0.03, 0.012, 0.0235] })
  // Only 0.00015 wider than the glass, enough to keep the two surfaces from flickering through
  // each other, and kept within the straight part of the bottle, which ends at 0.047.
  const label = latheAlong(straight(0.012, 0.038, 0.01635), { ...upright, caps: [false, false] })
  const parts = [
    itemPart(roll, { side: 'gaze', end: 'spirale' }),
    ...bentSheet(
      [-0.024, 0.024, -0.095, 0],
      [4, 10],
      { R: 'bande', L: 'bandeDos', side: 'tranche' },
      unroll,
      0.0005,
    ),
    itemPart(latheAlong(BOTTLE, upright), { side: 'verre', L: 'fondV' }),
    // Projected from the front as a wall, so that it reads upright and in one piece.
    itemPart(label, { side: 'etiquette', murs: true }, 'y'),
    itemPart(latheAlong(CAP, upright), { side: 'bouchon', R: 'bouchonH' }),
  ]
  paintGauze(atlas)
  paintBottle(atlas, valueNoise(257, 6))
  return assembleItem('Soin', [[parts, atlas]], { vue: [-42, 16, 0] })
}

/** From under the roll towards the viewer, in one gentle wave. */
function unroll(p: Vector3): void {
  // Changes the point in place. The shift of -0.03 centres the strip under the roll.
  p.x -= 0.03
  p.y += 0.008
  // Must be read after y has been shifted, as it is the distance out from y = 0. The wave grows
  // with it and has its full height from t = 0.05: at t = 0.034 the factor is 0.68 and z about
  // 0.0012. The strip's last 0.008, where y is positive, climbs instead and ends inside the roll,
  // which hides its edge.
  const t = -p.y
  p.z += 0.0006 + 0.0012 * Math.sin(70 * t) * Math.min(1, 20 * t) + 0.5 * Math.max(0, p.y)
}

function paintGauze(atlas: ItemAtlas): void {
  const weave = woven(2, WHITE, mixRgb(GREY, WHITE, 0.7))
  const layers: Painter = (u, v) => {
    const r = fromCentre(u, v)
    // Rings, not a true spiral, repeating about every 0.185 of r outside the dark core: r = 0.4
    // gives a sine of 0.86 and is grey, r = 0.5 gives -0.96 and is white.
    return r < 0.32 ? '#7a7468' : Math.sin(34 * r) > 0.3 ? GREY : WHITE
  }
  atlas.paint('gaze', weave, 3)
  atlas.paint('spirale', layers)
  // Along the last few rows two columns in three are darkened, which reads as a frayed end.
  atlas.paint('bande', (u, v, col, row) => scaleRgb(weave(u, v, col, row), v > 0.94 && col % 3 ? 0.8 : 1), 3)
  atlas.paint('bandeDos', woven(2, WHITE, GREY), 3)
  atlas.paint('tranche', GREY, 2)
  atlas.tache('bande', 0.6, 0.35, 0.12, '#8a2a1a', { alpha: 0.35, n: 4 })
}

function paintBottle(atlas: ItemAtlas, noise: Noise): void {
  const glass: Painter = (u, v, col) => {
    // Tested by column alone, so the highlight runs straight down the bottle, with a darker fourth
    // column to soften one side.
    if (col >= 9 && col <= 12) return col === 12 ? '#8a5426' : '#c88a4a'
    return tones('#2a1206', '#5a2a0e', 0.4 + 0.4 * noise(2 * u, 4 * v), 3)
  }
  const paper = noiseRamp('#d8ceb0', '#ece4cc', noise, 3, 2)
  atlas.paint('verre', glass, 3)
  atlas.paint('fondV', '#1a0a04', 2)
  atlas.paint('etiquette', (u, v, _col, row) => (row < 3 || row > 28 ? RED : paper(u, v)), 3)
  atlas.lettres('etiquette', 'IODINE', 0.3, 0.38, small('#1e1a14'))
  atlas.lettres('etiquette', '2%', 0.3, 0.62, small(RED))
  atlas.lettres('etiquette', 'POISON', 0.78, 0.5, small(RED))
  atlas.paint('bouchon', ribbed(2, '#26262a', '#0e0e10'), 3)
  atlas.paint('bouchonH', discBands(0.4, 0.4, ['#3a3a40', '#16161a'], [0.2]), 3)
}
