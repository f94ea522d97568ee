// Trooper Dale's field notebook: black, with a silver shield, and a pencil held under its elastic.

import type { Context2D } from '../../../shared/canvas'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bandAlongCurve,
  banded,
  bookParts,
  boxBetween,
  ellipsePoints,
  fillDot,
  fillPath,
  grainPainter,
  ItemAtlas,
  itemPart,
  paintPageBlock,
  paintPencil,
  pencilParts,
  rimWear,
  rowBands,
  small,
  toBorder,
  tones,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise, Triple } from '../types'

const REGIONS = {
  plat: [0, 0, 80, 128],
  plat4: [80, 0, 80, 128],
  dos: [160, 0, 16, 128],
  pages: [176, 0, 16, 128],
  chant: [192, 0, 32, 16],
  etiquette: [192, 16, 64, 16],
  pagesH: [0, 128, 80, 16],
  elastique: [80, 128, 96, 8],
  crayon: [80, 136, 64, 8],
  virole: [144, 136, 16, 8],
  gomme: [160, 136, 16, 8],
  bois: [176, 136, 16, 8],
  mine: [192, 136, 16, 8],
} as const

const [BLACK, SILVER] = ['#1c1c20', '#a8acb0']
/** Height and depth: around the book and over the pencil. */
// biome-ignore format: a drawing
const ELASTIC: Profile = [
  [-0.0687, 0.0075], [-0.067, 0.0155], [0.02, 0.0155], [0.0295, 0.02139], [0.0355, 0.023],
  [0.042, 0.020835], [0.052, 0.0155], [0.067, 0.0155], [0.0687, 0.0075], [0.067, -0.0005], [0, -0.0006],
  [-0.067, -0.0005],
]

export function buildTrooperNotebook(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 101)
  // The profile holds only y and z; adding x = 0.03 stands the loop upright across the book. The
  // front run at 0.0155 clears the 0.015 thickness.
  const elastic = ELASTIC.map((p): Triple => [0.03, ...p])
  // The pencil slants, and where the elastic crosses it, at x = 0.03, its centre is near y = 0.038
  // and its top at 0.0225, just below the loop's crest of 0.023. Moving the pencil or changing its
  // radius calls for a new ELASTIC. The label starts at 0.0149, slightly sunk in the cover, and
  // ends at 0.0152, so the two surfaces do not coincide.
  const parts = [
    ...bookParts(0.086, 0.136, 0.015, { couv: 0.0018, chasse: 0.0018, bombe: 0.5 }),
    itemPart(bandAlongCurve(elastic, 0.0062, 0.0009, [1, 0, 0], { k: 44, ferme: true }), 'elastique'),
    ...pencilParts([-0.049, 0.034, 0.0188], [0.051, 0.039, 0.0188], 0.0037),
    itemPart(boxBetween(-0.03, 0.016, -0.05, -0.037, 0.0149, 0.0152), 'etiquette'),
  ]
  paintBinding(atlas, valueNoise(101, 8))
  // Three bands across the 8 rows: a light edge of two, a woven middle of four whose pixels
  // alternate in a chequer, and a dark edge of two.
  atlas.paint(
    'elastique',
    (_u, _v, col, row) =>
      banded(row, ['#6a6a74', (col + row) % 2 ? '#2a2a30' : '#3c3c44', '#16161a'], [2, 6]),
    3,
  )
  paintPencil(atlas, { face: '#f0c030', edge: '#c89a18', shade: '#a87a10', eraser: '#d88a8a' }, 'HB 2')
  return assembleItem("Trooper Dale's Notebook", [[parts, atlas]], { vue: [-38, 0, -8] })
}

function paintBinding(atlas: ItemAtlas, noise: Noise): void {
  // Both covers share this wear. The noise, scaled by 0.15, keeps the worn rim from running as an
  // even border.
  const wear = rimWear(0.06, 0.9, 8, (u, v) => 0.15 * noise(3 * u, 3 * v))
  atlas.paint('plat', grainPainter(BLACK, noise, 1, 0.1, wear, atlas.r), 4)
  atlas.cadre('plat', '#0c0c0e', 0.08, 0.06, 0.92, 0.94)
  atlas.cadre('plat', '#3a3a40', 0.08, 0.06, 0.92, 0.94, 1)
  atlas.lettres('plat', 'STATE', 0.5, 0.12, small(SILVER))
  atlas.lettres('plat', 'POLICE', 0.5, 0.17, small(SILVER))
  // The shield is placed by its centre at v = 0.3 and reaches 9 pixels up and 11 down, so it fits
  // between POLICE at 0.17 and FIELD NOTES at 0.45.
  atlas.draw('plat', (g, X, Y) => badge(g, X(0.5), Y(0.3)))
  atlas.lettres('plat', 'FIELD NOTES', 0.5, 0.45, small('#8a8e94'))
  // A distance of exactly zero picks out just the outermost pixels, which gives the label a thin
  // darker edge.
  atlas.paint('etiquette', (u, v) => (toBorder(u, v) === 0 ? '#b4ae9c' : '#e6e2d4'), 3)
  atlas.lettres('etiquette', 'TPR. DALE 217', 0.5, 0.52, small('#1a2a6a'))
  atlas.paint('plat4', grainPainter(BLACK, noise, 1, 0.08, wear, atlas.r), 4)
  // The light peaks left of centre, at u = 0.4 with a mix of 0.6, and without the noise it is gone
  // by u = 0.07 and u = 0.73. Stretching v by 6 breaks the sheen up along the spine.
  atlas.paint(
    'dos',
    (u, v) => tones(BLACK, '#4a4a50', 0.6 - 1.8 * Math.abs(u - 0.4) + 0.2 * noise(u, 6 * v), 3),
    4,
  )
  atlas.paint('chant', rowBands(['#3c3c42', BLACK], [3]), 3)
  paintPageBlock(atlas, '#d8d0b8', noise)
}

function badge(g: Context2D, x: number, y: number): void {
  // The top edge lies half + 1 above the centre, the straight sides end at waist, and two curves
  // meet at point below.
  const shield = (colour: string, half: number, waist: number, point: number) => {
    g.beginPath()
    g.moveTo(x - half, y - half - 1)
    g.lineTo(x + half, y - half - 1)
    g.lineTo(x + half, y + waist)
    g.quadraticCurveTo(x + half - 2, y + half, x, y + point)
    g.quadraticCurveTo(x - half + 2, y + half, x - half, y + waist)
    fillPath(g, colour)
  }
  // The dark shield is laid over the silver one and leaves a rim: 2 pixels at the sides and top,
  // since 8 - 6 = 2, and 2.5 at the point. The order cannot be swapped.
  shield(SILVER, 8, 2, 11)
  shield('#2a2c30', 6, 1, 8.5)
  // Five dots on a circle of 4.5 pixels, the first straight up because the canvas's y axis points
  // down, surround a larger one in the middle.
  for (const tip of ellipsePoints(x, y, 4.5, 5, -Math.PI / 2)) fillDot(g, '#c8ccd0', ...tip)
  fillDot(g, '#c8ccd0', x, y, 3)
}
