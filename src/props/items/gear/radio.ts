// The Bureau's hand-held radio, upright: knobs and antenna on top, talk keys on the left, a clip on its back.

import type { BufferGeometry } from 'three'
import { fromCentre } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  boxBetween,
  chamferedSlab,
  discBands,
  extrudeAcross,
  fillBox,
  ItemAtlas,
  itemPart,
  latheAlong,
  litCorner,
  litTop,
  METAL_PALETTES,
  ribbed,
  rowBands,
  scaleRgb,
  small,
  straight,
  tones,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Painter, Triple } from '../types'

const REGIONS = {
  front: [0, 0, 64, 128],
  back: [64, 0, 64, 128],
  sides: [128, 0, 64, 128],
  top: [192, 0, 64, 32],
  bot: [192, 32, 64, 32],
  knob: [192, 64, 32, 32],
  knobTop: [224, 64, 32, 32],
  ant: [192, 96, 32, 32],
  antTop: [224, 96, 16, 16],
  ptt: [224, 112, 32, 16],
  clip: [0, 128, 64, 64],
  orange: [240, 96, 16, 16],
  led: [64, 128, 16, 16],
  metal: [80, 128, 16, 16],
  jack: [96, 128, 32, 32],
} as const

const [BLACK, MID, EDGE, DEEP, RUBBER] = ['#1e1f23', '#2b2c31', '#50545e', '#08080a', '#151517']
const { acier } = METAL_PALETTES

/**
 * Pairs of height and radius, starting at 0.135, the top of the case.
 */
const VOLUME_KNOB: Profile = [
  [0.135, 0.0085],
  [0.147, 0.0085],
  [0.149, 0.0075],
]
const CHANNEL_KNOB: Profile = [
  [0.135, 0.0062],
  [0.144, 0.0062],
  [0.1455, 0.0052],
]
// biome-ignore format: a drawing
const ANTENNA: Profile = [
  [0.141, 0.0058], [0.15, 0.0058], [0.152, 0.0052], [0.2, 0.0042], [0.203, 0.0032],
]
/** Height and depth. */
// biome-ignore format: a drawing
const BELT_CLIP: Profile = [
  [0.06, -0.023], [0.125, -0.023], [0.128, -0.025], [0.128, -0.027], [0.124, -0.0265], [0.062, -0.0305],
  [0.056, -0.0295], [0.056, -0.0275], [0.06, -0.0265],
]

export function buildFbiRadio(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 9)
  const body = chamferedSlab(-0.03, 0.03, 0, 0.135, -0.019, 0.019, 0.004)
  // BELT_CLIP lists height before depth, while extrudeAcross is handed depth first, hence the swap
  // below. The lower slab at the back reuses the regions of the case, so whatever is painted on
  // 'back', 'sides' or 'bot' shows on it too.
  const parts = [
    itemPart(body, { R: 'front', L: 'back', side: 'sides', top: 'top', bot: 'bot' }),
    itemPart(chamferedSlab(-0.029, 0.029, 0.002, 0.058, -0.023, -0.016, 0.002), {
      side: 'back',
      top: 'sides',
      bot: 'bot',
    }),
    ...controls(),
    itemPart(
      extrudeAcross(
        BELT_CLIP.map(([y, z]) => [z, y]),
        0.026,
        0.0006,
      ),
      'clip',
    ),
  ]
  paintCase(atlas, body)
  paintControls(atlas)
  return assembleItem('FBI Radio', [[parts, atlas]], { repos: 'debout', vue: [-6, 28, 0] })
}

function controls(): ItemPart[] {
  const knob = { side: 'knob', top: 'knobTop' }
  // Shared by the hexagonal collar and the antenna, which starts at 0.141, exactly where the
  // collar stops.
  const mast: Triple = [-0.019, 0, -0.002]
  // The top is tight: along x the collar ends at -0.0118, the channel knob spans -0.0102 to 0.0022
  // and the volume knob starts at 0.0045. Widening either knob by more than about 0.0016 makes it
  // run into its neighbour. The side keys are sunk 0.001 into the case so that no gap shows.
  return [
    itemPart(latheAlong(VOLUME_KNOB, { n: 12, at: [0.013, 0, -0.002] }), knob),
    itemPart(latheAlong(CHANNEL_KNOB, { n: 10, at: [-0.004, 0, -0.002] }), knob),
    itemPart(latheAlong(straight(0.135, 0.141, 0.0072), { n: 6, flat: true, at: mast }), 'metal'),
    itemPart(latheAlong(ANTENNA, { at: mast }), { side: 'ant', top: 'antTop' }),
    itemPart(boxBetween(0.022, 0.026, 0.135, 0.1375, 0.009, 0.013), 'led'),
    itemPart(chamferedSlab(0.006, 0.016, 0.1345, 0.1385, 0.007, 0.015, 0.001), 'orange'),
    itemPart(chamferedSlab(-0.034, -0.029, 0.07, 0.108, -0.009, 0.009, 0.0015), 'ptt'),
    itemPart(chamferedSlab(-0.033, -0.029, 0.058, 0.066, -0.006, 0.006, 0.001), 'ptt'),
    itemPart(chamferedSlab(0.029, 0.033, 0.082, 0.118, -0.011, 0.011, 0.0015), 'jack'),
  ]
}

function paintCase(atlas: ItemAtlas, body: BufferGeometry): void {
  // Converts both ways between the front's v and heights on the case, so the grille, the seam and
  // the label can be placed in the units of the model.
  const map = bboxMapper(body)
  const noise = valueNoise(91, 10)
  const shell = (u: number, v: number) => tones(BLACK, MID, noise(2 * u, 4 * v), 3)
  const front: Painter = (u, v, col, row) => {
    if (col < 2 || col > 61) return EDGE
    const y = map.y(v)
    const grille = y > 0.074 && y < 0.128 && col > 8 && col < 56
    // Each cell of four by four pixels has a dark hole of two by two, in columns 1 and 2 and rows
    // 0 and 1; the rest is slightly lighter than the shell.
    if (grille) return (col % 4 === 1 || col % 4 === 2) && row % 4 < 2 ? DEEP : scaleRgb(MID, 1.15)
    // The dark line sits at the height where the slab behind ends, 0.058. A row of the front is
    // about 0.00105 high, so the 0.002 band always shows.
    return y > 0.0565 && y < 0.0585 ? DEEP : shell(u, v)
  }
  atlas.paint('front', front, 5)
  atlas.draw('front', (g, X, Y) => {
    // v grows downwards, so the greater height, 0.068, gives the smaller pixel row and is the top.
    // All four are rounded to keep the plate's edges crisp, and the +1 on its height includes the
    // foot row. The plate fits between the seam and the grille, which starts at 0.074.
    const [left, right, top, foot] = [X(0.18), X(0.82), Y(map.v(0.068)), Y(map.v(0.06))].map(Math.round)
    fillBox(g, '#d8d6cc', left, top, right - left, foot - top + 1)
  })
  // The plate has to be filled first; both texts are centred on 0.064, halfway up it.
  atlas.lettres('front', 'FBI', 0.38, map.v(0.064), { couleur: '#101010' })
  atlas.lettres('front', '0417', 0.72, map.v(0.064), small('#3a3a3a'))
  atlas.lettres('front', 'HT-90', 0.5, map.v(0.045), small(EDGE))
  atlas.tache('front', 0.7, 0.85, 0.08, '#3c3c40', { n: 4, alpha: 0.5 })
  atlas.paint('back', (u, v, col, row) => (col < 2 ? EDGE : row % 24 === 0 ? DEEP : shell(u, v)), 5)
  atlas.lettres('back', 'FEDERAL', 0.5, 0.78, small('#9a9ca4'))
  atlas.lettres('back', 'PROPERTY', 0.5, 0.84, small('#9a9ca4'))
  atlas.paint('sides', litTop(2, EDGE, shell), 5)
  atlas.paint('top', litCorner(EDGE, shell), 4)
  // Two columns in every eight are brassy, giving eight strips across the 64 columns.
  atlas.paint('bot', (u, v, col) => (col % 8 < 2 ? '#8a7a4a' : shell(u, v)), 4)
}

function paintControls(atlas: ItemAtlas): void {
  const knobTop: Painter = (u, v) => {
    // The mark runs from the centre to one edge only, so it shows which way the knob is turned. It
    // is tested before the rim and so crosses it.
    const pointer = Math.abs(u - 0.5) < 0.06 && v < 0.5
    return pointer ? '#d8d8d0' : fromCentre(u, v) > 0.84 ? EDGE : MID
  }
  atlas.paint('knob', ribbed(3, DEEP, scaleRgb(MID, 1.2)), 4)
  atlas.paint('knobTop', knobTop, 4)
  atlas.paint('ant', rowBands(['#34353a', RUBBER], [3]), 4)
  atlas.paint('antTop', '#26262a', 3)
  // One region serves both keys on the left side, so the small one carries the same grooves as the
  // large one, a dark row in every three.
  atlas.paint('ptt', (_u, _v, _col, row) => (row % 3 === 0 ? DEEP : '#26272b'), 3)
  atlas.paint('clip', rowBands(['#6a6e78', scaleRgb(MID, 1.1)], [2]), 5)
  atlas.paint('orange', rowBands(['#ffa040', '#d06010'], [4]), 4)
  atlas.paint('led', '#c0201a')
  atlas.paint('metal', rowBands([acier.hi, acier.mid], [4]), 4)
  atlas.paint('jack', litTop(2, EDGE, discBands(0.5, 0.35, [DEEP, '#26272b'], [0.15])), 4)
}
