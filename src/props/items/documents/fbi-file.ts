// The Bureau's file on Crane: a manila folder thick with papers, stamped, his portrait clipped to the cover.

import { DEGREES } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  boxBetween,
  deformParts,
  extrudeOutline,
  fillBox,
  ItemAtlas,
  itemPart,
  paintPageBlock,
  paperClip,
  partMatrix,
  rectPoints,
  rgba,
  rowBands,
  small,
  strokeBox,
  thinSheet,
  toBorder,
  tones,
  transformParts,
  valueNoise,
} from '../kit'
import type { Colour, Deformer, InventoryItemModel, ItemPart, Noise } from '../types'

const REGIONS = {
  couv: [0, 0, 128, 160],
  couv4: [128, 0, 64, 80],
  onglet: [128, 80, 64, 16],
  feuille: [192, 0, 64, 80],
  photo: [128, 96, 48, 64],
  chant: [176, 96, 32, 8],
  trombone: [176, 104, 32, 8],
  pages: [208, 80, 16, 80],
  pagesH: [0, 160, 128, 16],
  photoDos: [176, 112, 32, 16],
} as const

const MANILA = { clair: '#d2b478', mid: '#b8975a', sombre: '#8a6a3a' }
const [INK, FADED_INK] = ['#2a2218', '#3a3226']
/**
 * In radians; negative turns anticlockwise on the canvas. The stamp's box and its word both use
 * it, so they stay parallel.
 */
const STAMP_TURN = -0.16
// biome-ignore format: a drawing
const BACK_LEAF: Profile = [
  [-0.1175, -0.1525], [0.1175, -0.1525], [0.1175, 0.1525], [0.1055, 0.1525], [0.1005, 0.1655],
  [0.0255, 0.1655], [0.0205, 0.1525], [-0.1175, 0.1525],
]

export function buildFbiFile(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 107)
  const noise = valueNoise(107, 6)
  const parts = [...folder(), ...clippedPortrait()]
  paintFolder(atlas, noise)
  atlas.paint('feuille', (u, v) => tones('#d8d6cc', '#ecebe4', noise(2 * u + 4, 2 * v), 2), 3)
  atlas.lignes('feuille', {
    u0: 0.08,
    u1: 0.95,
    v0: 0.06,
    v1: 0.95,
    pas: 0.035,
    couleur: '#3a3a40',
    alpha: 0.75,
    main: false,
  })
  atlas.paint('chant', '#e0dcd0', 3)
  paintPageBlock(atlas, '#e4e0d4', noise)
  atlas.paint('photo', photograph, 10)
  atlas.paint('photoDos', '#dcd8cc', 3)
  atlas.paint('trombone', rowBands(['#e8eaec', '#8a8e96'], [3]), 3)
  return assembleItem('FBI File: Crane (1993)', [[parts, atlas]], { vue: [-30, 0, -4] })
}

/**
 * Everything is stacked by height: the back leaf up to 0.0006, the block of papers up to 0.0098,
 * then the cover up to 0.0104. The two loose sheets lie inside the block's height, so they show
 * just where they stick out past its edges.
 */
function folder(): ItemPart[] {
  const sheet = { R: 'feuille', side: 'chant' }
  const cover = extrudeOutline(rectPoints(-0.1175, -0.1525, 0.1175, 0.1405), 0.0098, 0.0104)
  // Swells the cover by at most 0.0016, at s = 0.45 and mid-height. Both factors stay positive
  // over the whole cover, 0.0925 at the right edge and 0.5 at top and bottom, so no point is
  // pushed down into the papers.
  const bulge: Deformer = p => {
    const s = (p.x + 0.1175) / 0.235
    p.z += 0.0016 * (1 - 3 * (s - 0.45) ** 2) * (1 - 2 * (p.y / 0.305) ** 2)
  }
  return [
    itemPart(extrudeOutline(BACK_LEAF, 0, 0.0006), { R: 'onglet', L: 'couv4', side: 'chant' }),
    itemPart(boxBetween(-0.1135, 0.1115, -0.1465, 0.1365, 0.0006, 0.0098), {
      R: 'feuille',
      end: 'pages',
      side: 'pagesH',
    }),
    ...transformParts(
      [thinSheet(-0.1055, 0.1285, -0.1325, 0.1225, 0.0062, sheet)],
      partMatrix(2.2 * DEGREES, 0, 0),
    ),
    ...transformParts(
      [thinSheet(-0.1075, 0.1025, -0.1605, 0.1025, 0.0084, sheet)],
      partMatrix(-1.6 * DEGREES, 0, 0),
    ),
    ...deformParts([itemPart(cover, { R: 'couv', L: 'couv4', side: 'chant' })], bulge),
  ]
}

function clippedPortrait(): ItemPart[] {
  const print = itemPart(boxBetween(-0.031, 0.031, -0.043, 0.043, 0, 0.0004), {
    R: 'photo',
    L: 'photoDos',
    side: 'chant',
  })
  // By the bulge formula the cover's top reaches about 0.01174 under the middle of the print,
  // hence the height of 0.0118. The print is 0.0004 thick, so the clip at 0.0124 lies just above
  // it. Raising the bulge means raising both.
  return [
    ...transformParts([print], partMatrix(5 * DEGREES, -0.052, 0.062, 0.0118)),
    ...paperClip(-0.06, 0.098, 0.0124, 95 * DEGREES, 0.032, 'trombone'),
  ]
}

/**
 * Order matters here: the card and its printing come first, then the stamp, then the wear that
 * eats into the stamp, and last the stains, which lie over everything and are not worn.
 */
function paintFolder(atlas: ItemAtlas, noise: Noise): void {
  const manila = (u: number, v: number) => tones(MANILA.mid, MANILA.clair, 0.4 + 0.5 * noise(3 * u, 3 * v), 4)
  atlas.paint('couv', (u, v) => (toBorder(u, v) < 0.03 ? MANILA.sombre : manila(u, v)), 4)
  atlas.lettres('couv', 'FEDERAL BUREAU', 0.62, 0.06, small(INK))
  atlas.lettres('couv', 'OF INVESTIGATION', 0.62, 0.1, small(INK))
  atlas.filet('couv', INK, 0.3, 0.95, 0.135)
  atlas.lettres('couv', 'FILE 89A-BS-27731', 0.62, 0.17, small(INK))
  atlas.lettres('couv', 'SUBJ: CRANE, SILAS', 0.62, 0.21, small(INK))
  atlas.lettres('couv', 'CHURCH OF THE', 0.5, 0.68, small(FADED_INK))
  atlas.lettres('couv', 'MORNING STAR', 0.5, 0.72, small(FADED_INK))
  atlas.lettres('couv', 'ELK HOLLOW 1993', 0.5, 0.76, small(FADED_INK))
  stamp(atlas)
  // Lets the card show through the stamp in patches. Stamp red has far more than 1.6 times as much
  // red as green, while the card and the ink stay near 1.2, so printed lines inside this window
  // survive. The window follows the stamp's centre at 0.56, 0.5 and must move with it.
  atlas.retouche('couv', ([red, green], u, v) => {
    const stamped = Math.abs(u - 0.56) < 0.4 && Math.abs(v - 0.5) < 0.1 && red > 1.6 * green
    return stamped && noise(20 * u, 20 * v) > 0.68 ? manila(u, v) : null
  })
  atlas.tache('couv', 0.78, 0.86, 0.11, '#6a4a24', { alpha: 0.45, anneau: true })
  atlas.tache('couv', 0.2, 0.92, 0.05, '#7a5a30', { alpha: 0.25, n: 4 })
  atlas.paint('couv4', manila, 4)
  atlas.paint('onglet', manila, 4)
  // A paper label on the tab. Edges are rounded to whole pixels to stay sharp, and the width is a
  // difference of two X values, so the region's own offset cancels: 0.2 of 64 pixels is 12.8,
  // drawn as 13.
  atlas.draw('onglet', (g, X, Y) =>
    fillBox(g, '#ecebe2', Math.round(X(0.73)), Math.round(Y(0)), Math.round(X(0.93) - X(0.73)), 4),
  )
}

function stamp(atlas: ItemAtlas): void {
  // The origin is moved to the stamp's centre before turning, so the box of 92 by 18 is given from
  // -46, -9 and turns about its own middle. The word is placed at the same point with the same
  // angle.
  atlas.draw('couv', (g, X, Y) => {
    g.translate(X(0.56), Y(0.5))
    g.rotate(STAMP_TURN)
    strokeBox(g, rgba('#b01a14', 0.85), 2, -46, -9, 92, 18)
  })
  atlas.lettres('couv', 'CONFIDENTIAL', 0.56, 0.5, { couleur: '#b01a14', rot: STAMP_TURN, alpha: 0.85 })
}

/** Crane in black and white, on a mount that is wider below. */
function photograph(u: number, v: number, col: number, row: number): Colour {
  // The region is 48 by 64 pixels, so the mount takes three pixels at the left, top and right and
  // twelve at the bottom. A change of the region's size needs new limits here.
  if (col < 3 || row < 3 || col > 44 || row > 51) return '#e8e6dc'
  // Recentres on the face: a runs from -1 to 1 across, and b is 0 at v = 0.42 and grows downwards.
  const [a, b] = [2 * (u - 0.5), 2 * (v - 0.42)]
  // The head is an oval centred at b = -0.08 and is tested first, so it hides whatever lies behind
  // it. Its chin ends at b = 0.47, just above the shoulders, which start at 0.5.
  if (Math.hypot(a / 0.42, (b + 0.08) / 0.55) < 1) return head(a, b)
  const collar = Math.abs(a) < 0.12 && b < 0.65
  if (b > 0.5) return collar ? '#e8e8e0' : '#1c1c1e'
  return tones('#4a4a48', '#8a8a86', 1 - v, 3)
}

/** Hair, eyes, nose, mouth, and skin lit from the left. */
function head(a: number, b: number): Colour {
  // The distance from the middle line serves both sides at once, so one test draws two eyes, each
  // from 0.08 to 0.24 out. Skin uses the signed a instead, so its mix falls from 0.8 at a = -0.4
  // to 0.4 at a = 0.4.
  const aside = Math.abs(a)
  if (b < -0.45) return '#d8d8d2'
  if (Math.abs(b + 0.12) < 0.05 && Math.abs(aside - 0.16) < 0.08) return '#1a1a1a'
  if (aside < 0.03 && b > -0.05 && b < 0.15) return '#6a6a66'
  if (b > 0.28 && b < 0.32 && aside < 0.14) return '#2a2a28'
  return tones('#8a8a84', '#b8b8b0', 0.6 - 0.5 * a, 3)
}
