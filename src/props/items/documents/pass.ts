// Dada's federal pass: a laminated badge with his portrait, on a strap with a snap and a spring clip.

import type { Context2D } from '../../../shared/canvas'
import type { Generator } from '../../../shared/random'
import type { Point, Profile } from '../../../shared/shapes'
import {
  assembleItem,
  banded,
  chamferedSlab,
  ellipsePoints,
  extrudeAcross,
  extrudeOutline,
  fillBox,
  fillDisc,
  fillDot,
  ItemAtlas,
  itemPart,
  latheAlong,
  roundedRectPoints,
  rowBands,
  small,
  straight,
  strokeBox,
  strokeLine,
  tones,
} from '../kit'
import type { InventoryItemModel, Painter } from '../types'

const REGIONS = {
  carte: [0, 0, 96, 152],
  dos: [96, 0, 96, 152],
  plast: [192, 0, 32, 16],
  bouton: [224, 0, 32, 16],
  pince: [192, 16, 64, 32],
  sangle: [192, 48, 64, 32],
  pinceChant: [192, 80, 64, 16],
} as const

const [NAVY, RED, WHITE, INK, PLASTIC, GREY] = [
  '#1a2858',
  '#a8201a',
  '#ecebe4',
  '#1a1a1e',
  '#b8c4c8',
  '#4a4a52',
]
// biome-ignore format: a drawing
const SNAP: Profile = [
  [0, 0.0029], [0.0007, 0.0027], [0.0012, 0.0015], [0.00135, 0],
]
/** Depth and height. */
// biome-ignore format: a drawing
const CLIP: Profile = [
  [0.0007, 0.0615], [0.0044, 0.0745], [0.0031, 0.079], [0, 0.0807], [-0.0031, 0.079], [-0.0044, 0.0745],
  [-0.0007, 0.0615], [-0.0001, 0.0618], [-0.0037, 0.0743], [-0.0026, 0.0782], [0, 0.0797], [0.0026, 0.0782],
  [0.0037, 0.0743], [0.0001, 0.0618],
]
/**
 * The key is the text printed and the value its height on the card. Two lines with the same text
 * would collapse into one, and a text that is a plain whole number would move to the front of the
 * order.
 */
const FIELDS = { HARLAN: 0.555, DADA: 0.6, SHERIFF: 0.665, BLACK: 0.71, 'SPRUCE CO': 0.755 }

export function buildFederalPass(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 59)
  // The hole for the strap is 0.0136 wide, against 0.0124 for the strap, which leaves 0.0006 free
  // at each side.
  const slot = roundedRectPoints(-0.0068, 0.0388, 0.0068, 0.0416, 0.0013, 1)
  const card = extrudeOutline(
    roundedRectPoints(-0.029, -0.046, 0.029, 0.046, 0.004, 3),
    -0.00045,
    0.00045,
    0.0002,
    [slot],
  )
  // The strap starts inside the slot and runs up over the card's top edge. It is 0.0012 thick
  // against the card's 0.0009, so it shows on both faces. The snap is set at 0.0005, just inside
  // the strap's surface at 0.0006, so no gap opens. The pin through the clip is 0.0164 long and
  // the clip 0.015 wide.
  const parts = [
    itemPart(card, { R: 'carte', L: 'dos', side: 'plast' }),
    itemPart(chamferedSlab(-0.0062, 0.0062, 0.0394, 0.0635, -0.0006, 0.0006, 0.0002), 'sangle'),
    itemPart(latheAlong(SNAP, { n: 10, axe: 'z', at: [0, 0.0545, 0.0005] }), 'bouton'),
    itemPart(extrudeAcross(CLIP, 0.015, 0.0001), { side: 'pince', top: 'pinceChant', end: 'pinceChant' }),
    itemPart(latheAlong(straight(-0.0082, 0.0082, 0.0011), { n: 6, axe: 'x', at: [0, 0.075, 0] }), 'bouton'),
  ]
  paintFront(atlas)
  paintBack(atlas)
  paintClip(atlas)
  return assembleItem('Federal Pass', [[parts, atlas]], { vue: [-24, 0, 0] })
}

function onLaminate(col: number, row: number): boolean {
  // A border of three pixels on each side of a region of 96 by 152. Front and back share this
  // test, so both regions must keep that size.
  return col < 3 || row < 3 || col > 92 || row > 148
}

function paintFront(atlas: ItemAtlas): void {
  // The printed bands change at 0.19, 0.4 and 0.46. Light lettering depends on them: the two top
  // lines need the navy, and ZONE A at 0.43 needs the narrow red band. The modulo gives the
  // laminate diagonal streaks, seven pixels apart.
  const card: Painter = (_u, v, col, row) =>
    onLaminate(col, row)
      ? tones(PLASTIC, '#e4ecee', ((col + row) % 7) / 7, 2)
      : banded(v, [NAVY, WHITE, RED, WHITE], [0.19, 0.4, 0.46])
  atlas.paint('carte', card, 3)
  atlas.draw('carte', seal)
  atlas.lettres('carte', 'DEPT OF JUSTICE', 0.6, 0.06, small('#c8d0e8'))
  atlas.lettres('carte', 'FEDERAL', 0.6, 0.12, { couleur: '#ffffff' })
  atlas.lettres('carte', 'ACCESS PASS', 0.5, 0.25, { couleur: NAVY })
  atlas.lettres('carte', 'TEMPORARY', 0.5, 0.33, small(GREY))
  atlas.lettres('carte', 'ZONE A', 0.5, 0.43, { couleur: '#ffffff' })
  atlas.draw('carte', portrait)
  atlas.lettres('carte', 'NAME', 0.44, 0.51, small('#6a6a72', { align: 'left' }))
  for (const [text, v] of Object.entries(FIELDS))
    atlas.lettres('carte', text, 0.44, v, small(INK, { align: 'left' }))
  atlas.draw('carte', signature)
  atlas.lettres('carte', 'S/A D. REYES', 0.7, 0.895, small(GREY))
  atlas.draw('carte', g => barcode(g, atlas.r))
  atlas.lettres('carte', '0417-93', 0.24, 0.935, small(INK))
  // The stain comes last and is faint, so it tints the printing beneath without hiding it.
  atlas.tache('carte', 0.8, 0.3, 0.08, '#a89a80', { alpha: 0.18, n: 4 })
}

// The card's region lies at the canvas's origin, so these four draw in its own pixels.

function seal(g: Context2D): void {
  // Each smaller disc covers the middle of the one before, leaving a gold ring of 2 pixels and a
  // blue one of 4. The five dots sit at radius 6, halfway across the blue.
  fillDisc(g, '#c8a440', 14, 15, 10)
  fillDisc(g, '#2a4aa8', 14, 15, 8)
  fillDisc(g, '#e8e0b0', 14, 15, 4)
  for (const star of ellipsePoints(14, 15, 6, 5, -Math.PI / 2)) fillDot(g, '#c8a440', ...star)
}

/**
 * Painted from back to front: the face overlaps the neck, and the hair then covers the top of the
 * face. The background fills columns 6 to 37 and rows 74 to 113.
 */
function portrait(g: Context2D): void {
  const [skin, hair] = ['#c89470', '#4a3020']
  fillBox(g, '#9ab4c8', 6, 74, 32, 40)
  fillBox(g, '#8a7a4a', 9, 104, 26, 10)
  fillBox(g, '#6a5a34', 21, 104, 2, 10)
  fillBox(g, skin, 19, 100, 6, 5)
  fillDisc(g, skin, 22, 91, 8, 11)
  fillBox(g, hair, 14, 79, 16, 5)
  fillBox(g, hair, 14, 82, 2, 7)
  fillBox(g, hair, 28, 82, 2, 6)
  for (const eye of [18, 24]) fillBox(g, '#2a1a10', eye, 89, 2, 2)
  fillBox(g, hair, 18, 95, 8, 2)
  fillBox(g, '#a06a50', 21, 91, 2, 3)
  // The half pixels centre the line on whole pixels, so it stays sharp and runs just outside the
  // background instead of over it.
  strokeBox(g, '#3a3a40', 1, 5.5, 73.5, 33, 41)
}

function signature(g: Context2D): void {
  // 31 points, 1.4 pixels apart. The wave is 3 pixels high for the first twelve and half that
  // afterwards, like a name trailing off, and after k = 24 the stroke climbs to end 3.6 pixels
  // higher.
  const stroke = Array.from({ length: 31 }, (_, k): Point => {
    const y = 126 + 3 * Math.sin(0.9 * k) * (k < 12 ? 1 : 0.5) - 0.6 * Math.max(0, k - 24)
    return [Math.round(44 + 1.4 * k) + 0.5, Math.round(y) + 0.5]
  })
  strokeLine(g, '#2a3c9a', 1, stroke)
  fillBox(g, GREY, 42, 130, 48, 1)
}

function barcode(g: Context2D, random: Generator): void {
  // The loop has no step of its own; the body moves x on by the bar and a gap of at least one
  // pixel, so it always ends. A bar can start no later than 37 and is at most 2 wide, so the code
  // stays left of column 40. The widths come from the atlas's generator and so depend on earlier
  // draws from it.
  for (let x = 8; x < 38; ) {
    const width = random() < 0.5 ? 1 : 2
    fillBox(g, '#16161a', x, 120, width, 14)
    x += width + 1 + Math.round(1.5 * random())
  }
}

function paintBack(atlas: ItemAtlas): void {
  atlas.paint('dos', (_u, _v, col, row) => (onLaminate(col, row) ? PLASTIC : WHITE), 3)
  atlas.lettres('dos', 'PROPERTY OF THE', 0.5, 0.1, small(INK))
  atlas.lettres('dos', 'U.S. GOVERNMENT', 0.5, 0.15, small(INK))
  atlas.lignes('dos', {
    u0: 0.12,
    u1: 0.88,
    v0: 0.24,
    v1: 0.6,
    pas: 0.04,
    couleur: '#5a5a62',
    alpha: 0.7,
    main: false,
  })
  atlas.lettres('dos', 'IF FOUND RETURN TO', 0.5, 0.7, small(INK))
  atlas.lettres('dos', 'FBI BOSTON', 0.5, 0.75, small(INK))
  atlas.paint('plast', rowBands(['#e8f0f2', PLASTIC], [4]), 3)
}

function paintClip(atlas: ItemAtlas): void {
  // The region is 64 pixels wide, so three columns at each side become the strap's darker edges,
  // and the rest gets diagonal streaks nine pixels apart.
  const strap: Painter = (_u, _v, col, row) =>
    col < 3 || col > 60 ? '#8a9aa4' : tones('#b4c4cc', '#d8e4e8', ((col + row) % 9) / 9, 2)
  // A light edge on the first four rows and a dark one from row 27 shape the metal; between them
  // every sixth column is darker, which makes the ribs.
  const spring: Painter = (_u, _v, col, row) =>
    banded(row, ['#eceef0', col % 6 ? '#a4a8b0' : '#6a6e76', '#4a4e56'], [4, 27])
  atlas.paint('sangle', strap, 3)
  atlas.paint('bouton', rowBands(['#f0f2f4', '#a8acb4', '#5a5e66'], [5, 10]), 3)
  atlas.paint('pince', spring, 3)
  atlas.paint('pinceChant', rowBands(['#e0e2e6', '#7a7e86'], [5]), 3)
}
