// The first aid kit: a steel case in chipped white enamel, its lid towards +z and its handle towards −y.

import type { Point } from '../../../shared/shapes'
import {
  assembleItem,
  boxBetween,
  chamferedSlab,
  fillBox,
  ItemAtlas,
  itemPart,
  latheAlong,
  litTop,
  METAL_PALETTES,
  mixRgb,
  noiseRamp,
  rectPoints,
  rowBands,
  scaleRgb,
  small,
  straight,
  toBorder,
  tones,
  tubeAlongCurve,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../types'

const REGIONS = {
  dessus: [0, 0, 128, 96],
  panneau: [128, 0, 128, 96],
  devantB: [0, 96, 128, 32],
  devantH: [0, 128, 128, 16],
  dosB: [128, 96, 128, 32],
  dosH: [128, 128, 128, 16],
  cote: [0, 144, 64, 48],
  coteH: [64, 144, 64, 16],
  dessous: [128, 144, 64, 48],
  joint: [64, 160, 64, 8],
  acier: [192, 144, 64, 16],
  poignee: [192, 160, 64, 8],
  patin: [64, 168, 16, 16],
  plaque: [80, 168, 48, 24],
} as const

const [WHITE, GREY, STEEL, RED] = ['#e6e2d6', '#b8b2a2', '#3a3c40', '#b81a14']
// biome-ignore format: a drawing
const HANDLE: Triple[] = [
  [-0.052, -0.0892, 0.07], [-0.05, -0.0905, 0.05], [-0.038, -0.0912, 0.04], [0, -0.0914, 0.039],
  [0.038, -0.0912, 0.04], [0.05, -0.0905, 0.05], [0.052, -0.0892, 0.07],
]

/**
 * Three separate fields, so that where the paint has chipped, how its tone varies and which bare
 * spots have rusted do not follow one another.
 */
type Noises = Record<'tone' | 'rust' | 'chips', Noise>

export function buildFirstAidKit(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 251)
  const noises = { tone: valueNoise(251, 7), rust: valueNoise(252, 3), chips: valueNoise(253, 5) }
  const parts = [...shells(), ...fittings()]
  paintLid(atlas, noises)
  paintWalls(atlas, noises)
  paintFittings(atlas, noises.tone)
  return assembleItem('First Aid Kit', [[parts, atlas]], { vue: [-50, 18, 0] })
}

function shells(): ItemPart[] {
  // The case lies with its thickness along z, so L and R are its underside and its lid face. The
  // faces that meet at the seam, R here and L on the lid, both take the dark joint region.
  const lower = { bot: 'devantB', top: 'dosB', end: 'cote', L: 'dessous', R: 'joint', murs: true }
  const lid = { bot: 'devantH', top: 'dosH', end: 'coteH', L: 'joint', R: 'dessus', murs: true }
  const foot = (at: Point) =>
    itemPart(latheAlong(straight(0, 0.0045, 0.0065), { axe: 'z', at: [...at, 0] }), 'patin')
  // Along z the lower shell ends at 0.058 and the lid starts at 0.0595. The joint runs from 0.057
  // to 0.0605, entering each by 0.001, and is 0.003 narrower all round, so the seam shows as a
  // dark groove and not as a gap.
  return [
    itemPart(chamferedSlab(-0.13, 0.13, -0.085, 0.085, 0.004, 0.058, 0.007), lower),
    itemPart(boxBetween(-0.127, 0.127, -0.082, 0.082, 0.057, 0.0605), 'joint'),
    itemPart(chamferedSlab(-0.13, 0.13, -0.085, 0.085, 0.0595, 0.085, 0.007), lid),
    itemPart(chamferedSlab(-0.108, 0.108, -0.065, 0.065, 0.084, 0.0866, 0.0016), {
      R: 'panneau',
      side: 'coteH',
    }),
    ...rectPoints(-0.108, -0.065, 0.108, 0.065).map(foot),
  ]
}

function fittings(): ItemPart[] {
  // Called at x = ±0.052, where HANDLE begins and ends; the block encloses both of those end
  // points, so the bar never finishes in the air.
  const mount = (x: number) =>
    itemPart(chamferedSlab(x - 0.006, x + 0.006, -0.091, -0.084, 0.062, 0.076, 0.0012), 'acier')
  // The barrel lies level with the seam and, with radius 0.0034 around y = 0.0868, is partly sunk
  // into the back wall at 0.085.
  const hinge = (x: number) =>
    itemPart(latheAlong(straight(-0.018, 0.018, 0.0034), { axe: 'x', at: [x, 0.0868, 0.0588] }), 'acier')
  // A plate on the case, a plate on the lid and a hasp from 0.039 to 0.064 that crosses the seam
  // and overlaps both, set further out so that it lies on top of them. It returns a list, hence
  // flatMap below where the others use map.
  const latch = (x: number) => [
    itemPart(chamferedSlab(x - 0.011, x + 0.011, -0.0866, -0.0845, 0.036, 0.055, 0.0008), 'acier'),
    itemPart(chamferedSlab(x - 0.008, x + 0.008, -0.0892, -0.0862, 0.039, 0.064, 0.0012), 'acier'),
    itemPart(chamferedSlab(x - 0.009, x + 0.009, -0.0866, -0.0845, 0.062, 0.071, 0.0008), 'acier'),
  ]
  return [
    ...[-0.052, 0.052].map(mount),
    itemPart(tubeAlongCurve(HANDLE, 0.0028, { n: 6, k: 28 }), 'poignee'),
    ...[-0.092, 0.092].flatMap(latch),
    ...[-0.075, 0.075].map(hinge),
    itemPart(boxBetween(-0.03, 0.03, -0.0854, -0.0845, 0.016, 0.034), {
      bot: 'plaque',
      side: 'acier',
      murs: true,
    }),
  ]
}

/** Chipped through to steel or rust, most of all within `bord` of the edges. */
function enamelPaint(
  { tone, rust, chips }: Noises,
  { du = 0, dv = 0, bord = 0.05, eclats = 0.7 } = {},
): Painter {
  return (u, v) => {
    const [x, y] = [u + du, v + dv]
    // Measured on the unshifted u and v, because du and dv only move the noise sample; with the
    // shifted pair the edge wear would leave the edges. It falls from 1 at the border to 0 at
    // `bord`.
    const knocks = Math.max(0, 1 - toBorder(u, v) / bord)
    const chip = 0.7 * chips(3 * x + 1, 3 * y) + 0.3 * chips(9 * x, 9 * y) + 0.3 * knocks
    // With the default threshold of 0.7, two noises of 0.7 add up to 0.7 in the middle of a face
    // and the enamel holds; at the border the same spot gains 0.3, passes 0.82 and is bare. Values
    // from 0.78 to 0.82 give the dull rim around a chip, so this higher test has to come first.
    if (chip > eclats + 0.12) return rust(4 * x, 4 * y) > 0.6 ? METAL_PALETTES.fer.rust : STEEL
    return chip > eclats + 0.08
      ? scaleRgb(GREY, 0.75)
      : tones(GREY, WHITE, 0.55 + 0.45 * tone(2 * x, 2 * y), 3)
  }
}

function paintLid(atlas: ItemAtlas, noises: Noises): void {
  atlas.paint('dessus', enamelPaint(noises), 4)
  atlas.paint('panneau', enamelPaint(noises, { eclats: 0.76 }), 4)
  atlas.draw('panneau', (g, X, Y) => {
    const [x, y] = [Math.round(X(0.5)), Math.round(Y(0.42))]
    fillBox(g, RED, x - 9, y - 24, 18, 48)
    fillBox(g, RED, x - 24, y - 9, 48, 18)
  })
  // Only the cross passes this colour test: RED is 184 in red and 26 in green, while the enamel
  // tones are far greener. The title uses the same RED and stays whole because it is lettered
  // afterwards.
  atlas.retouche('panneau', ([red, green], u, v) =>
    red > 150 && green < 60 && noises.chips(8 * u + 9, 8 * v) > 0.7 ? mixRgb(WHITE, GREY, 0.5) : null,
  )
  atlas.lettres('panneau', 'FIRST AID', 0.5, 0.86, { couleur: RED })
  atlas.rayures('dessus', 16, '#8a8478', { alpha: 0.45, long: 0.12 })
  atlas.rayures('panneau', 10, '#8a8478', { alpha: 0.4, long: 0.1 })
}

function paintWalls(atlas: ItemAtlas, noises: Noises): void {
  // Front, back and ends pass different du, and the lid adds dv, so no two of them show the same
  // chips. The lid strips have fewer rows, so they get a wider `bord` to keep a visible worn edge:
  // 0.15 of 16 rows is 2.4.
  const wall = (lower: string, lid: string, du: number) => {
    atlas.paint(lower, enamelPaint(noises, { du, bord: 0.1 }), 4)
    atlas.paint(lid, enamelPaint(noises, { du, dv: 3, bord: 0.15 }), 4)
  }
  wall('devantB', 'devantH', 0)
  wall('dosB', 'dosH', 2)
  wall('cote', 'coteH', 4)
  atlas.paint('dessous', noiseRamp(STEEL, scaleRgb(STEEL, 1.4), noises.tone, 4, 3), 4)
}

function paintFittings(atlas: ItemAtlas, noise: Noise): void {
  const chrome: Painter = (u, v, _col, row) =>
    row > 12 ? '#4a4e56' : tones('#8a8e96', '#b4b8be', noise(6 * u, 2 * v), 3)
  atlas.paint('joint', '#141416', 3)
  atlas.paint('acier', litTop(3, '#e0e2e4', chrome), 3)
  atlas.paint('poignee', rowBands(['#dcdee0', '#8a8e96', '#3a3c42'], [2, 6]), 3)
  atlas.paint('patin', '#141416', 3)
  atlas.paint('plaque', (u, v) => (toBorder(u, v) === 0 ? '#8a8e96' : '#d4d0c4'), 3)
  atlas.lettres('plaque', 'MODEL 24', 0.5, 0.35, small('#2a2a30'))
  atlas.lettres('plaque', 'UNIT KIT', 0.5, 0.7, small('#2a2a30'))
}
