// The Ashford family's journal of 1891: brown leather, raised bands, brass corners, buckled shut.

import type { Point, Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bandAlongCurve,
  bookParts,
  boxBetween,
  extrudeOutline,
  grainPainter,
  ItemAtlas,
  itemPart,
  METAL_PALETTES,
  noiseRamp,
  paintPageBlock,
  rgba,
  rimWear,
  roundedRectPoints,
  rowBands,
  scaleRgb,
  small,
  spineSheen,
  strokeCircle,
  tones,
  tooledFrame,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../types'

/**
 * x, y, width and height in a 256-pixel square. bookParts is given no region names, so the keys
 * for boards, spine and pages must stay as the kit expects them.
 */
const REGIONS = {
  plat: [0, 0, 112, 160],
  plat4: [112, 0, 112, 160],
  dos: [224, 0, 32, 160],
  pages: [0, 160, 32, 96],
  pagesH: [32, 160, 112, 16],
  chant: [144, 160, 32, 16],
  nerf: [176, 160, 32, 16],
  coin: [208, 160, 32, 32],
  sangle: [32, 176, 112, 16],
  boucle: [144, 176, 32, 16],
  coinChant: [176, 176, 32, 16],
} as const

const [LEATHER, PALE, GILT] = ['#5a3418', '#8a5a30', '#b8963c']
const { laiton } = METAL_PALETTES
/** x and z, around the book at mid-height. */
// biome-ignore format: a drawing
const STRAP: Profile = [
  [0.012, 0.0353], [0.0715, 0.0353], [0.0775, 0.031], [0.0781, 0.017], [0.0775, 0.003], [0.0715, -0.0013],
  [0, -0.0013], [-0.0705, -0.0013], [-0.0775, 0.00612], [-0.0785, 0.017], [-0.0775, 0.02788],
  [-0.0705, 0.0353], [-0.03, 0.0353],
]
/**
 * The right angle lies 0.0006 outside the board's corner at 0.075, 0.1075. The points run
 * counter-clockwise, and brassCorners relies on both outlines keeping that direction.
 */
const TOP_CORNER: Profile = [
  [0.0756, 0.1081],
  [0.051, 0.1081],
  [0.0756, 0.0835],
]

export function buildAshfordJournal(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 131)
  const noise = valueNoise(131, 7)
  // Negating y gives the bottom corner but turns the winding round, so the points are reversed
  // again. The map call has already made a new array, so TOP_CORNER is not altered. As flatMap
  // also passes an index, a second parameter on brassCorners would receive it.
  const parts = [
    ...bookParts(0.15, 0.215, 0.034, { couv: 0.003, chasse: 0.003, nerfs: [-0.065, -0.022, 0.022, 0.065] }),
    ...[TOP_CORNER, TOP_CORNER.map(([x, y]): Point => [x, -y]).reverse()].flatMap(brassCorners),
    ...buckledStrap(),
  ]
  paintBinding(atlas, noise)
  paintFittings(atlas, noise)
  return assembleItem('Ashford Family Journal (1891)', [[parts, atlas]], { vue: [-38, 0, -8] })
}

/** One on each board. */
function brassCorners(outline: Profile): ItemPart[] {
  // Plates 0.0038 thick over boards of 0.003: they span -0.0004 to 0.0034 and 0.0306 to 0.0344,
  // standing 0.0004 proud of both faces of each board.
  return [-0.0004, 0.0306].map(z =>
    itemPart(extrudeOutline(outline, z, z + 0.0038, 0.0003), { R: 'coin', L: 'coin', side: 'coinChant' }),
  )
}

function buckledStrap(): ItemPart[] {
  // The strap circles the book at y 0. Its last point is not a repeat of the first; ferme closes
  // the gap between x -0.03 and 0.012.
  const path = STRAP.map(([x, z]): Triple => [x, 0, z])
  const frame = roundedRectPoints(0.016, -0.0135, 0.032, 0.0135, 0.002, 1)
  // The hole is 0.022 high, so the strap, 0.02 wide, passes with 0.001 to spare on either side.
  const opening = roundedRectPoints(0.0185, -0.011, 0.0295, 0.011, 0.001, 1)
  return [
    itemPart(bandAlongCurve(path, 0.02, 0.0018, [0, 1, 0], { k: 40, ferme: true }), 'sangle'),
    itemPart(extrudeOutline(frame, 0.0353, 0.0375, 0.0004, [opening]), 'boucle'),
    itemPart(boxBetween(0.018, 0.031, -0.0008, 0.0008, 0.0359, 0.0377), 'boucle'),
  ]
}

function paintBinding(atlas: ItemAtlas, noise: Noise): void {
  const wear = rimWear(0.05, 1, 14, (u, v) => 0.2 * noise(2 * u, 2 * v))
  const shade = scaleRgb(LEATHER, 0.8)
  const alongSpine = small(GILT, { rot: Math.PI / 2, alpha: 0.7 })
  atlas.paint('plat', grainPainter(LEATHER, noise, 1, 0.06, wear, atlas.r), 4)
  tooledFrame(atlas, 0.07, rgba(GILT, 0.55))
  tooledFrame(atlas, 0.1, rgba([30, 14, 6], 0.7))
  atlas.lettres('plat', 'ASHFORD', 0.5, 0.2, { couleur: GILT, alpha: 0.75 })
  atlas.lettres('plat', '1891', 0.5, 0.28, { couleur: GILT, alpha: 0.7, ech: 1.4 })
  // Wears the gilding by finding it through its colour, so it must follow the frames and
  // lettering. 184 is the red of GILT and has to change with it. The frame at alpha 0.55 over
  // leather of red 90 comes to about 142, just inside the lower limit of 134; a frame fainter than
  // about 0.47 would escape. Returning null leaves the pixel as it is.
  atlas.retouche('plat', (c, u, v) => {
    const gilded = Math.abs(c[0] - 184) < 50 && c[2] < 120
    return gilded && noise(25 * u, 25 * v) > 0.55 ? scaleRgb(c, 0.55) : null
  })
  atlas.paint('plat4', grainPainter(LEATHER, noise, 1, 0.08, wear, atlas.r), 4)
  atlas.paint('dos', spineSheen(shade, PALE, noise, 0.7, 4), 4)
  atlas.lettres('dos', 'JOURNAL', 0.5, 0.3, alongSpine)
  atlas.lettres('dos', '1891', 0.5, 0.62, alongSpine)
  atlas.paint('nerf', rowBands([PALE, scaleRgb(LEATHER, 0.75)], [6]), 4)
  atlas.paint('chant', rowBands([PALE, shade], [4]), 4)
  // Fills the page regions, which have no paint call of their own here.
  paintPageBlock(atlas, '#c8b47e', noise, 0.7)
}

function paintFittings(atlas: ItemAtlas, noise: Noise): void {
  const dull = noiseRamp(laiton.mid, laiton.dark, noise, 4, 3)
  const strap: Painter = (u, v, col, row) => {
    // Rows count pixels in a region 16 high: two dark rows at either edge, then stitching on rows
    // 3 and 12, two pale pixels and a gap. A different height would put the pattern off centre.
    if (row < 2 || row > 13) return scaleRgb(LEATHER, 0.6)
    const stitched = row === 3 || row === 12
    if (stitched) return col % 3 ? PALE : scaleRgb(LEATHER, 0.7)
    return tones(LEATHER, PALE, noise(8 * u, v), 3)
  }
  atlas.paint('coin', (u, v) => (Math.hypot(u - 0.7, v - 0.3) < 0.25 ? laiton.light : dull(u, v)), 5)
  atlas.draw('coin', (g, X, Y) => strokeCircle(g, laiton.dark, 1, X(0.75), Y(0.25), 6))
  atlas.paint('coinChant', rowBands([laiton.hi, laiton.mid], [4]), 3)
  atlas.paint('sangle', strap, 4)
  atlas.paint('boucle', rowBands([laiton.hi, laiton.mid, laiton.dark], [4, 12]), 4)
}
