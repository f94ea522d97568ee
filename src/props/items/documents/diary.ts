// A follower's diary: blue cloth, flaking gold, a bent corner, and a green pencil pushed between its pages.

import type { Vector3 } from 'three'
import {
  assembleItem,
  bookParts,
  deformParts,
  ItemAtlas,
  paintPageBlock,
  paintPencil,
  pencilParts,
  rowBands,
  scaleRgb,
  small,
  toBorder,
  tones,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise, Painter } from '../types'

/**
 * Each entry gives left, top, width and height in pixels. The rectangles abut without overlapping,
 * so one that grows must push its neighbours along. The book and pencil helpers are called without
 * region names, so these keys must stay the ones they look up.
 */
const REGIONS = {
  plat: [0, 0, 80, 120],
  plat4: [80, 0, 80, 120],
  dos: [160, 0, 16, 120],
  pages: [176, 0, 16, 120],
  chant: [192, 0, 32, 16],
  pagesH: [0, 120, 80, 16],
  crayon: [80, 120, 64, 8],
  virole: [144, 120, 16, 8],
  gomme: [160, 120, 16, 8],
  bois: [176, 120, 16, 8],
  mine: [192, 120, 16, 8],
} as const

const [CLOTH, FADED, GOLD] = ['#4a6888', '#7a90a4', '#b8a060']

export function buildFollowersDiary(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 163)
  const noise = valueNoise(163, 8)
  // Only the first part that bookParts returns is taken out and bent; the remaining parts stay
  // rigid, so this depends on the front board coming first in the list.
  const [frontBoard, ...rest] = bookParts(0.105, 0.155, 0.02, { couv: 0.0016, chasse: 0.0018, bombe: 0.45 })
  const parts = [
    ...deformParts([frontBoard], bendCorner),
    ...rest,
    ...pencilParts([0.018, 0.1055, 0.0104], [0.004, 0.0075, 0.0104], 0.0034),
  ]
  paintBinding(atlas, noise)
  paintPageBlock(atlas, '#dcd4bc', noise, 0.75)
  // Lightens one pixel in eleven near the two ends of the page edges. The factor 7 shifts the pick
  // from row to row, so the specks do not line up in columns. A null leaves the pixel as
  // paintPageBlock made it.
  atlas.retouche('pages', (_c, _u, _v, col, row) =>
    (row > 100 || row < 10) && (7 * col + row) % 11 === 0 ? '#f0ead8' : null,
  )
  paintPencil(atlas, { face: '#2a7a3a', edge: '#1a5a2a', shade: '#0e3a1a', eraser: '#c87a7a' })
  return assembleItem("A Follower's Diary", [[parts, atlas]], { vue: [-38, 0, -8] })
}

function bendCorner(p: Vector3): void {
  // The crease is a diagonal across the lower right corner, and the lift grows from zero there, so
  // the board shows no step. At x = 0.0525, y = -0.0775, beyond is 0.026 and z rises by 0.0091.
  const beyond = p.x - 0.0245 - (p.y + 0.0775) - 0.002
  if (beyond > 0 && p.y < -0.0475) p.z += 0.35 * beyond
}

function paintBinding(atlas: ItemAtlas, noise: Noise): void {
  const cloth: Painter = (u, v, col, row) => {
    const rubbed = toBorder(u, v) < 0.05 ? 0.4 : 0
    return scaleRgb(
      tones(CLOTH, FADED, 0.3 + 0.5 * noise(2 * u, 2 * v) + rubbed, 4),
      (col + row) % 2 ? 0.88 : 1,
    )
  }
  atlas.paint('plat', cloth, 4)
  atlas.lettres('plat', 'DIARY', 0.5, 0.2, { couleur: GOLD, alpha: 0.55 })
  // Flakes the gilding. The cloth has more blue than red and the gold more red than blue, so the
  // test finds the lettered pixels without a mask. It must run before the year is lettered, or
  // that would flake too.
  atlas.retouche('plat', ([red, , blue], u, v) =>
    red > blue && noise(30 * u, 30 * v) > 0.5 ? cloth(u, v, 0, 0) : null,
  )
  atlas.lettres('plat', '1993', 0.5, 0.29, small(GOLD, { alpha: 0.45 }))
  atlas.tache('plat', 0.7, 0.7, 0.08, '#3a4a5a', { alpha: 0.4, n: 4 })
  atlas.paint('plat4', cloth, 4)
  // The spine is brightest at u = 0.45, with a factor of 1.1, and falls to 0.92 at the left edge
  // and 0.88 at the right, which makes it look round.
  atlas.paint(
    'dos',
    (u, v, col, row) => scaleRgb(cloth(u, v, col, row), 0.9 + 0.2 * (1 - 2 * Math.abs(u - 0.45))),
    4,
  )
  atlas.paint('chant', rowBands([FADED, CLOTH], [3]), 3)
}
