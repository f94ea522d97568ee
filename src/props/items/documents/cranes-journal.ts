// Crane's own journal: black leather without a title, bloodied and gouged, tied with two thongs.

import {
  assembleItem,
  bandAlongCurve,
  bookParts,
  grainPainter,
  ItemAtlas,
  itemPart,
  litTop,
  mixRgb,
  paintPageBlock,
  rgba,
  ribbed,
  rimWear,
  rowBands,
  spineSheen,
  toBorder,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../types'

/**
 * x, y, width and height in a 256-pixel square; lacet serves both thongs and the loose end.
 */
const REGIONS = {
  plat: [0, 0, 96, 152],
  plat4: [96, 0, 96, 152],
  dos: [192, 0, 24, 152],
  pages: [216, 0, 24, 152],
  chant: [240, 0, 16, 16],
  pagesH: [0, 152, 96, 16],
  lacet: [96, 152, 96, 8],
  signet: [96, 160, 64, 8],
} as const

const BLACK = '#1a1818'
/**
 * One cross-section for the thongs and the loose end, so they pass for the same lace.
 */
const LACE = { width: 0.0034, thickness: 0.0011 }
// biome-ignore format: a drawing
const LACE_END: Triple[] = [
  [0.061, 0.016, 0.0268], [0.071, 0.02, 0.0156], [0.081, 0.026, 0.004], [0.095, 0.04, 0.0007],
  [0.11, 0.034, 0.0007],
]
// biome-ignore format: a drawing
const RIBBON: Triple[] = [
  [0.02, -0.099, 0.0143], [0.021, -0.107, 0.013], [0.024, -0.114, 0.0065], [0.03, -0.125, 0.0005],
  [0.038, -0.139, 0.0004], [0.034, -0.153, 0.0004],
]
/** x and z of a thong's way round the book, and how much of its slant it has gained there. */
// biome-ignore format: a drawing
const WRAP: Triple[] = [
  [0, 0.0268, 0], [0.0622, 0.0268, 0.4], [0.0662, 0.013, 0.45], [0.0622, -0.0008, 0.5], [0, -0.0008, 1],
  [-0.0638, -0.0008, 1.4], [-0.0678, 0.013, 1.5], [-0.0618, 0.0268, 1.6],
]
/** u, v and radius. */
// biome-ignore format: a drawing
const BLOOD: Triple[] = [
  [0.62, 0.42, 0.12], [0.7, 0.55, 0.07], [0.3, 0.8, 0.09], [0.82, 0.2, 0.05],
]

export function buildCranesJournal(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 141)
  const noise = valueNoise(141, 7)
  const parts = [
    ...bookParts(0.13, 0.21, 0.026, { couv: 0.0024, chasse: 0.0025, bombe: 0.55 }),
    thong(0.016, 0.03),
    thong(-0.004, -0.02),
    itemPart(bandAlongCurve(LACE_END, LACE.width, LACE.thickness, [0, 0, 1]), 'lacet'),
    itemPart(bandAlongCurve(RIBBON, 0.0055, 0.0004, [1, 0, 0], { k: 20 }), 'signet'),
  ]
  paintBoards(atlas, noise)
  atlas.paint('dos', spineSheen(BLACK, '#4a4440', noise), 4)
  atlas.paint('chant', rowBands(['#3a3634', BLACK], [3]), 3)
  paintPageBlock(atlas, '#cdbf98', noise, 0.72)
  atlas.paint('lacet', rowBands(['#6a4a30', '#3e2a1a', '#1e140c'], [2, 6]), 3)
  atlas.paint('signet', litTop(2, '#c0281c', ribbed(3, '#6a0a08', '#9a1610')), 3)
  return assembleItem("Crane's Journal", [[parts, atlas]], { vue: [-38, 0, -6] })
}

function thong(y: number, slant: number): ItemPart {
  // The slant builds up along the way round. For thong(0.016, 0.03), y is 0.028 at the first edge,
  // 0.046 behind and 0.064 at the last point, and the closed curve then slopes back to 0.016
  // across the front. The other thong slants the opposite way from a lower start, so the two
  // spread apart and do not cross.
  const path = WRAP.map(([x, z, gained]): Triple => [x, y + gained * slant, z])
  return itemPart(
    bandAlongCurve(path, LACE.width, LACE.thickness, [0, 1, 0], { k: 36, ferme: true }),
    'lacet',
  )
}

function paintBoards(atlas: ItemAtlas, noise: Noise): void {
  const wear = rimWear(0.05, 1.2, 18, (u, v) => 0.12 * noise(3 * u, 3 * v))
  // Returns a painter, so the leather is prepared once per board and not per pixel. Within 0.025
  // of the border the colour goes 60 percent to brown; elsewhere the weight of 0 leaves the
  // leather alone.
  const scuffed = (pores: number): Painter => {
    const leather = grainPainter(BLACK, noise, 1, pores, wear, atlas.r)
    return (u, v) => mixRgb(leather(u, v), '#4a3020', toBorder(u, v) < 0.025 ? 0.6 : 0)
  }
  const gouge = rgba([80, 10, 8], 0.85)
  atlas.paint('plat', scuffed(0.1), 4)
  // The margins differ in u and v to look even in pixels: 0.09 of 96 and 0.06 of 152 are both
  // about 9.
  atlas.cadre('plat', rgba([6, 6, 6], 0.9), 0.09, 0.06, 0.91, 0.94)
  // Two stains share a centre, the brighter one second and at 0.4 of the radius: 0.12 gives a core
  // of 0.048.
  for (const [u, v, radius] of BLOOD) {
    atlas.tache('plat', u, v, radius, '#3e0806', { alpha: 0.9, n: 6 })
    atlas.tache('plat', u, v, 0.4 * radius, '#6a100a', { alpha: 0.8, n: 3 })
  }
  // The gouges come after the blood, so they cut visibly across the stains.
  atlas.trait('plat', gouge, 2, [0.55, 0.36], [0.95, 0.5])
  atlas.trait('plat', gouge, 2, [0.58, 0.47], [0.9, 0.62])
  atlas.paint('plat4', scuffed(0.08), 4)
}
