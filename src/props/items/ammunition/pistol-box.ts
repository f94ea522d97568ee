// An open box of fifty 9 mm rounds standing in their tray; twelve are gone from one corner.

import { DEGREES, fract } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  boxBetween,
  cardboardPaint,
  ItemAtlas,
  itemPart,
  latheAlong,
  noiseRamp,
  openBoxParts,
  small,
  straight,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter } from '../types'
import { paintPistolRounds, printed, scuff } from './paint'

const REGIONS = {
  devant: [0, 0, 128, 40],
  fond: [128, 0, 128, 40],
  cote: [0, 40, 64, 40],
  dedans: [64, 40, 32, 32],
  chantC: [96, 40, 32, 8],
  dessous: [128, 40, 64, 40],
  couvercle: [0, 80, 128, 80],
  couvercleDos: [128, 80, 128, 80],
  rabat: [192, 40, 64, 16],
  plateau: [0, 160, 128, 80],
  etui: [128, 160, 32, 16],
  balle: [160, 160, 32, 16],
} as const

const [BLUE, CREAM, RED, INK, WHITE] = ['#1e3a7a', '#e8e6dc', '#b82a1e', '#1a1a20', '#ffffff']
/**
 * Fifty cells, of which the twelve listed below stay empty, leaving 38 rounds. The pitches in
 * rounds() are the tray's size divided by these counts, 0.1028 / 10 and 0.0618 / 5, so all of them
 * must change together.
 */
const [COLUMNS, ROWS] = [10, 5]
/** Column and row, row 0 being at the front. */
// biome-ignore format: a drawing
const EMPTY_CELLS: Profile = [
  [9, 0], [9, 1], [8, 0], [8, 1], [9, 2], [7, 0], [6, 0], [8, 2], [9, 3], [7, 1], [5, 0], [7, 2],
]
// biome-ignore format: a drawing
const BULLET: Profile = [
  [0.0276, 0.00482], [0.0277, 0.00451], [0.0321, 0.0041], [0.036, 0.0025], [0.0382, 0.0004],
]

export function buildNineMmAmmoBox(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 211)
  const noise = valueNoise(211, 6)
  const parts = [
    ...openBoxParts(0.105, 0.064, 0.032, { ouvre: 106 * DEGREES }),
    itemPart(boxBetween(-0.0514, 0.0514, -0.0309, 0.0309, 0.0215, 0.0235), { R: 'plateau', side: 'chantC' }),
    ...rounds(),
  ]
  paintWalls(atlas, noise)
  paintLid(atlas, noise)
  atlas.paint('plateau', tray(noise), 3)
  paintPistolRounds(atlas)
  return assembleItem('9mm Ammo Box', [[parts, atlas]], { vue: [-52, 22, 0] })
}

/**
 * Both the geometry and the tray's paint ask this, which keeps a dark hole wherever a round is
 * left out.
 */
function isEmpty(column: number, row: number): boolean {
  return EMPTY_CELLS.some(([c, r]) => c === column && r === row)
}

/** Only what stands above the tray. */
function rounds(): ItemPart[] {
  const parts: ItemPart[] = []
  for (let column = 0; column < COLUMNS; column++) {
    for (let row = 0; row < ROWS; row++) {
      if (isEmpty(column, row)) continue
      const cell = {
        n: 6,
        axe: 'z',
        at: [-0.0514 + 0.01028 * (column + 0.5), -0.0309 + 0.01236 * (row + 0.5), 0],
      } as const
      // The case starts at 0.0231, just under the tray's top at 0.0235, so no gap shows at its
      // foot. It needs no caps: the tray hides the lower end and the bullet begins at the upper
      // one with the same radius, 0.00482.
      parts.push(
        itemPart(latheAlong(straight(0.0231, 0.0276, 0.00482), { ...cell, caps: [false, false] }), 'etui'),
      )
      parts.push(itemPart(latheAlong(BULLET, { ...cell, caps: [false, true] }), 'balle'))
    }
  }
  return parts
}

function paintWalls(atlas: ItemAtlas, noise: Noise): void {
  const card = cardboardPaint(CREAM, noise)
  // Blue covers v below 0.34 and red covers v above 0.86. The white title at 0.17 sits in the
  // middle of the blue, and the dark lines from 0.48 to 0.74 stay on the bare card.
  atlas.paint('devant', printed(card, BLUE, 0.34, 0.86, RED), 3)
  atlas.lettres('devant', '9mm LUGER', 0.5, 0.17, { couleur: WHITE, ech: 1.4 })
  atlas.lettres('devant', '115 GR. FMJ', 0.5, 0.48, small(INK))
  atlas.lettres('devant', '50 CENTERFIRE', 0.5, 0.62, small(INK))
  atlas.lettres('devant', 'PISTOL CARTRIDGES', 0.5, 0.74, small(INK))
  // Comes after the lettering because it reworks the colours already painted, blending 60% of bare
  // card into a border 0.03 wide.
  scuff(atlas, 'devant', '#c8c0b0')
  // With no foot given the limit is 1, which v doesn't exceed, so this side gets the top band
  // alone.
  atlas.paint('fond', printed(card, BLUE, 0.34), 3)
  atlas.lignes('fond', {
    u0: 0.08,
    u1: 0.92,
    v0: 0.45,
    v1: 0.85,
    pas: 0.12,
    couleur: '#3a3a44',
    alpha: 0.7,
    main: false,
  })
  atlas.paint('cote', printed(card, BLUE, 0.34), 3)
  atlas.lettres('cote', '9mm', 0.5, 0.17, { couleur: WHITE })
  atlas.lettres('cote', 'LOT 0417', 0.5, 0.6, small(INK))
  atlas.paint('dedans', noiseRamp('#8a8478', '#a8a294', noise, 4, 2), 3)
  atlas.paint('chantC', '#c8c0ac', 3)
  atlas.paint('dessous', cardboardPaint('#b4ac98', noise), 3)
}

function paintLid(atlas: ItemAtlas, noise: Noise): void {
  const card = cardboardPaint(CREAM, noise)
  // No second ink is given, so the band below 0.7 is blue like the one above 0.3, and the large
  // title lies on the cream between them.
  atlas.paint('couvercle', printed(card, BLUE, 0.3, 0.7), 3)
  atlas.lettres('couvercle', '9mm LUGER', 0.5, 0.5, { couleur: BLUE, ech: 2 })
  atlas.lettres('couvercle', '50 CARTRIDGES', 0.5, 0.15, small(WHITE))
  atlas.paint('couvercleDos', noiseRamp('#b0a892', '#c8c0aa', noise, 3, 2), 3)
  // Upside down, so that it reads once the lid is open.
  atlas.lettres('couvercleDos', 'WARNING', 0.5, 0.75, small(RED, { rot: Math.PI }))
  // Once turned over, these lines run from 0.38 to 0.82, below the heading, whose 0.75 becomes
  // 0.25.
  atlas.lignes('couvercleDos', {
    u0: 0.12,
    u1: 0.88,
    v0: 0.18,
    v1: 0.62,
    pas: 0.09,
    couleur: '#4a4a52',
    alpha: 0.6,
    main: false,
  })
  atlas.paint('rabat', printed(card, BLUE, 0.5), 3)
}

/**
 * Paints a spot for each cell of the grid that rounds() fills, dark where the round is gone and
 * pale where one stands.
 */
function tray(noise: Noise): Painter {
  const plastic = noiseRamp('#d8d8d2', '#f0f0ea', noise, 3, 2)
  return (u, v) => {
    // v is flipped because row 0 lies at the bottom of the region. At u 0.95 and v 0.9 this gives
    // x 9.5 and y 0.5, the centre of cell (9, 0), which is empty and so dark.
    const [x, y] = [COLUMNS * u, ROWS * (1 - v)]
    // A spot reaches about 0.40 of a cell sideways and 0.44 lengthways, so neighbours don't touch.
    // At u = 1 the fraction is 0 and the offset 0.52, so plastic is returned before a column 10
    // could be looked up.
    if (Math.hypot(1.04 * (fract(x) - 0.5), 0.96 * (fract(y) - 0.5)) >= 0.42) return plastic(u, v)
    return isEmpty(Math.floor(x), Math.floor(y)) ? '#2a2a2c' : '#b8b8b4'
  }
}
