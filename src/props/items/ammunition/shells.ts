// An open box of twenty-five buckshot shells, heads up, three of them raised, and two loose ones beside it.

import { DEGREES, fromCentre } from '../../../shared/maths'
import { lcg } from '../../../shared/random'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  cardboardPaint,
  ItemAtlas,
  itemPart,
  latheAlong,
  latheGeometry,
  METAL_PALETTES,
  noiseRamp,
  openBoxParts,
  orientAlong,
  paintCartridgeHead,
  ribbed,
  rowBands,
  small,
  straight,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Painter, Triple } from '../types'
import { BRASS_RAMP, printed, scuff } from './paint'

const REGIONS = {
  devant: [0, 0, 128, 64],
  fond: [128, 0, 128, 64],
  cote: [0, 64, 64, 64],
  dedans: [64, 64, 32, 32],
  chantC: [96, 64, 32, 8],
  dessous: [96, 72, 32, 24],
  couvercle: [128, 64, 128, 96],
  couvercleDos: [0, 128, 64, 64],
  rabat: [64, 96, 64, 16],
  laiton: [64, 112, 64, 16],
  culot: [128, 160, 32, 32],
  douille: [160, 160, 96, 16],
  serti: [160, 176, 32, 32],
  laitonC: [192, 176, 64, 16],
} as const

const [RED, BLACK, CREAM, GOLD] = ['#a8221a', '#16161a', '#ece6d6', '#e8c860']
const { laiton } = METAL_PALETTES
/**
 * Five cells of 0.02148 make 0.1074, the box's 0.11 less two walls of 0.0013. A change of box size
 * or wall needs a new pitch, and a new 0.0537, its half, in standingShells.
 */
const PITCH = 0.02148
/** Column, row, and how far that shell is pulled out. */
const RAISED: Triple[] = [
  [1, 3, 0.026],
  [3, 1, 0.018],
  [4, 4, 0.022],
]
/** Downward from the top of a standing shell. */
// biome-ignore format: a drawing
const RIM: Profile = [
  [-0.002, 0.0102], [-0.0017, 0.0111], [-0.0007, 0.0111], [0, 0.0104],
]
// biome-ignore format: a drawing
const HEAD: Profile = [
  [0, 0.0104], [0.0007, 0.0111], [0.0017, 0.0111], [0.002, 0.0102], [0.016, 0.0102],
]
// biome-ignore format: a drawing
const HULL: Profile = [
  [0.016, 0.0099], [0.0645, 0.0099], [0.067, 0.0093], [0.0685, 0.0072],
]

export function buildShotgunShells(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 227)
  // The box is as high as 0.068 while an unraised head tops out near 0.0702, so the heads stand
  // just proud of the rim.
  const parts = [
    ...openBoxParts(0.11, 0.11, 0.068, { ep: 0.0013, ouvre: 112 * DEGREES, rabat: 0.018 }),
    ...standingShells(),
    ...looseShell([-0.03, -0.079, 0.0105], [0.04, -0.085, 0.0105], 0.4),
    ...looseShell([0.058, -0.061, 0.0105], [0.072, 0.003, 0.0105], 1.3),
  ]
  paintBox(atlas)
  paintShells(atlas)
  return assembleItem('12-Gauge Shells', [[parts, atlas]], { vue: [-50, 20, 0] })
}

/**
 * Models just what shows above the box's rim: a head for each of the 25 cells, and a length of
 * hull under the raised ones. Profiles are measured from the shell's top, so negative offsets run
 * down into the box.
 */
function standingShells(): ItemPart[] {
  const random = lcg(229)
  const parts: ItemPart[] = []
  for (let i = 0; i < 5; i++) {
    for (let j = 0; j < 5; j++) {
      // Cells not listed in RAISED get 0, which also serves below as the test for a raised shell.
      const lift = RAISED.find(([column, row]) => column === i && row === j)?.[2] ?? 0
      // One draw per cell, raised or not, so editing RAISED leaves the other shells' heights
      // alone.
      const top = 0.0702 + lift + (random() - 0.5) * 0.0012
      // Cell centres are symmetrical about the origin: i = 0 gives -0.04296, i = 2 gives 0.
      const cell = { axe: 'z', at: [-0.0537 + PITCH * (i + 0.5), -0.0537 + PITCH * (j + 0.5), top] } as const
      // An unraised skirt reaches 0.005 down, to about 0.065, which is below the rim at 0.068 and
      // so hides its open end. A raised one shows its brass down to 0.016.
      const head = latheAlong([[lift ? -0.016 : -0.005, 0.0102], ...RIM], { ...cell, caps: [false, true] })
      parts.push(itemPart(head, { R: 'culot', side: 'laiton' }))
      // The hull runs from height 0.064, inside the box, up to the brass. For a lift of 0.026 and
      // no jitter, top is 0.0962 and the offsets are -0.0322 to -0.016. A lift under about 0.0104
      // could turn the two offsets round.
      if (lift)
        parts.push(
          itemPart(
            latheAlong(straight(0.064 - top, -0.016, 0.0099), { ...cell, caps: [false, false] }),
            'douille',
          ),
        )
    }
  }
  return parts
}

function looseShell(from: Triple, to: Triple, roll: number): ItemPart[] {
  // Both halves go through the same from, to and roll, and their profiles share the offset 0.016,
  // so brass and hull meet. The ends that face each other there are left uncapped.
  const laid = (rings: Profile, caps: [boolean, boolean]) =>
    orientAlong(latheGeometry(rings, { n: 10, flat: false, caps }), from, to, roll)
  // The head is at the from end and the crimp at the to end.
  return [
    itemPart(laid(HEAD, [true, false]), { side: 'laitonC', back: 'culot' }),
    itemPart(laid(HULL, [false, true]), { side: 'douille', front: 'serti' }),
  ]
}

function paintBox(atlas: ItemAtlas): void {
  const noise = valueNoise(227, 6)
  const card = cardboardPaint(RED, noise)
  atlas.paint('devant', printed(card, BLACK, 0.2, 0.88), 3)
  atlas.lettres('devant', '12 GAUGE', 0.5, 0.42, { couleur: CREAM, ech: 2 })
  atlas.lettres('devant', '2 3/4 IN. - 00 BUCK', 0.5, 0.7, small(CREAM))
  atlas.lettres('devant', 'FIELD LOAD', 0.5, 0.1, small(GOLD))
  // Comes after the lettering so that the wear can mark the print too.
  scuff(atlas, 'devant', '#c8bca8')
  atlas.paint('fond', printed(card, BLACK, 0.2), 3)
  atlas.lettres('fond', '25 SHELLS', 0.5, 0.5, { couleur: CREAM })
  atlas.paint('cote', printed(card, BLACK, 0.2), 3)
  atlas.lettres('cote', '12 GA', 0.5, 0.5, { couleur: CREAM })
  atlas.lettres('cote', 'LOT 2231', 0.5, 0.75, small(CREAM))
  atlas.paint('dedans', '#8a7e6a', 3)
  atlas.paint('chantC', '#c8bca8', 3)
  atlas.paint('dessous', cardboardPaint('#9a8e78', noise), 3)
  atlas.paint('couvercle', printed(card, BLACK, 0.15, 0.85), 3)
  atlas.lettres('couvercle', '00 BUCK', 0.5, 0.4, { couleur: CREAM, ech: 2 })
  atlas.lettres('couvercle', '12 GAUGE', 0.5, 0.62, { couleur: GOLD })
  atlas.paint('couvercleDos', noiseRamp('#a89c86', '#c0b49c', noise, 3, 2), 3)
  atlas.paint('rabat', printed(card, BLACK, 0.4), 3)
}

function paintShells(atlas: ItemAtlas): void {
  const crimp: Painter = (u, v) => {
    if (fromCentre(u, v) < 0.16) return '#5a0e0a'
    // The sine repeats six times round the circle, giving six dark folds. It exceeds 0.6 from
    // about 37 to 143 degrees of its cycle, so a fold is some 18 degrees wide out of 60. Along
    // angle 0 it is 0, hence light.
    return Math.sin(6 * Math.atan2(v - 0.5, u - 0.5)) > 0.6 ? '#7a1410' : '#c02a20'
  }
  // Brass for the standing heads; laitonC serves the loose ones. The bounds are pixel rows of a
  // region 16 high, one fewer than the colours.
  atlas.paint('laiton', rowBands([laiton.hi, laiton.light, laiton.mid], [3, 8]), 4)
  atlas.paint('laitonC', BRASS_RAMP, 4)
  paintCartridgeHead(atlas, 'culot', laiton, { amorce: 0.3, marques: ['12', 'GA'] })
  // Shared by the loose hulls and the raised standing ones, so a change here shows on both.
  atlas.paint('douille', ribbed(3, '#7a1410', rowBands(['#e04a3a', '#c02a20', '#8a1a14'], [3, 9])), 4)
  atlas.lettres('douille', '12 GA 00', 0.55, 0.5, small('#f0e0c0', { alpha: 0.7 }))
  atlas.paint('serti', crimp)
}
