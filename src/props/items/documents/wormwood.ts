// The Book of Wormwood: the sect's thick black book, gilt-edged, with a red star standing on its cover.

import type { BufferGeometry } from 'three'
import { fract, TAU } from '../../../shared/maths'
import type { Point } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  bookParts,
  facetedReliefAt,
  grainPainter,
  ItemAtlas,
  itemPart,
  mixRgb,
  paintPageBlock,
  rgba,
  rimWear,
  rowBands,
  small,
  spineSheen,
  starPoints,
  tones,
  tooledFrame,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise, Painter } from '../types'

const REGIONS = {
  plat: [0, 0, 112, 160],
  plat4: [112, 0, 112, 160],
  dos: [224, 0, 32, 160],
  pages: [0, 160, 48, 96],
  pagesH: [48, 160, 112, 32],
  chant: [160, 160, 32, 16],
  nerf: [192, 160, 32, 16],
  etoile: [160, 192, 64, 64],
} as const

const [BLACK, SHEEN, PAPER] = ['#161414', '#3e3a36', '#c8b47e']
const GILT = { dark: '#6a5420', mid: '#a8883a', light: '#d8b860' }
/**
 * The star's outline, its relief and the angles in lacquer are all taken from this point. A centre
 * moved in only one of them would pull the painted creases off the modelled ones.
 */
const STAR_AT: Point = [0.004, -0.012]

export function buildBookOfWormwood(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 157)
  const noise = valueNoise(157, 7)
  const star = facetedReliefAt(
    starPoints(...STAR_AT, 0.029, 0.0115, 8),
    0.0546,
    0.0036,
    k => (k % 2 ? 0.001 : 0.0004),
    STAR_AT,
  )
  const binding = { couv: 0.0034, chasse: 0.0032, bombe: 0.65, nerfs: [-0.08, -0.04, 0, 0.04, 0.08] }
  const parts = [...bookParts(0.165, 0.24, 0.055, binding), itemPart(star, 'etoile')]
  paintBinding(atlas, noise)
  paintPageBlock(atlas, PAPER, noise, 0.8, GILT)
  // The callback receives the colour paintPageBlock has left, so this has to come after it. Where
  // the noise passes 0.66 the gilt is mixed with paper; elsewhere null leaves the pixel alone. The
  // +3 in the next call shifts the sample, so the two page edges do not wear alike.
  atlas.retouche('pages', (c, u, v) => (noise(9 * u, 9 * v) > 0.66 ? mixRgb(c, PAPER, 0.6) : null))
  atlas.retouche('pagesH', (c, u, v) => (noise(9 * u + 3, 9 * v) > 0.66 ? mixRgb(c, PAPER, 0.6) : null))
  atlas.paint('etoile', lacquer(noise, star), 5)
  return assembleItem('The Book of Wormwood', [[parts, atlas]], { vue: [-38, 0, -8] })
}

function paintBinding(atlas: ItemAtlas, noise: Noise): void {
  const wear = rimWear(0.04, 0.9, 16, (u, v) => 0.1 * noise(3 * u, 3 * v))
  const leather = grainPainter(BLACK, noise, 1, 0.08, wear, atlas.r)
  const title = { couleur: GILT.light, alpha: 0.85 }
  // Leather fills the whole region, so the frames and lettering have to follow it.
  atlas.paint('plat', leather, 4)
  tooledFrame(atlas, 0.06, rgba(GILT.mid, 0.6))
  tooledFrame(atlas, 0.08, rgba(GILT.mid, 0.35))
  atlas.lettres('plat', 'THE BOOK OF', 0.53, 0.12, small(GILT.mid, { alpha: 0.85 }))
  atlas.lettres('plat', 'WORMWOOD', 0.53, 0.19, title)
  atlas.lettres('plat', 'S. CRANE', 0.53, 0.88, small(GILT.mid, { alpha: 0.7 }))
  atlas.paint('plat4', leather, 4)
  atlas.paint('dos', spineSheen(BLACK, SHEEN, noise), 4)
  // The spine is 32 wide and 160 high, so the word gets a quarter turn to run along its length.
  atlas.lettres('dos', 'WORMWOOD', 0.5, 0.38, { ...title, rot: Math.PI / 2 })
  atlas.paint('nerf', rowBands([SHEEN, BLACK], [5]), 4)
  atlas.paint('chant', rowBands(['#3a3634', BLACK], [3]), 3)
}

/** Brighter towards the ridges, and brightest in the creases between them. */
function lacquer(noise: Noise, star: BufferGeometry): Painter {
  const map = bboxMapper(star)
  return (u, v) => {
    // With x given first, the angle runs from straight up. Counted in eighths of a turn, its
    // fraction is 0 on a multiple of 45 degrees and 0.5 midway, making toTip 1 and 0 there, and
    // 0.5 at 11.25 degrees. The 8 must equal the count given to starPoints. The bright crease,
    // below 0.08, reaches 1.8 degrees either side of midway.
    const angle = Math.atan2(map.x(u) - STAR_AT[0], map.y(v) - STAR_AT[1])
    const toTip = 2 * Math.abs(fract(angle / (TAU / 8)) - 0.5)
    return toTip < 0.08
      ? '#d04030'
      : tones('#5a0c08', '#a8180e', 0.3 + 0.4 * toTip + 0.3 * noise(4 * u, 4 * v), 4)
  }
}
