// The Hymn of the Star: one wavy sheet of music, with a warning in red ink at its foot.

import type { Vector3 } from 'three'
import type { Context2D } from '../../../shared/canvas'
import { type Generator, lcg } from '../../../shared/random'
import { assembleItem, bentSheet, fillBox, ItemAtlas, paintOldPaper, rgba, small, valueNoise } from '../kit'
import type { InventoryItemModel } from '../types'

const REGIONS = {
  recto: [0, 0, 160, 208],
  verso: [160, 0, 96, 128],
} as const

const [INK, RED] = ['#2a2218', '#c0281c']
/** Where each of the six staves begins down the page. */
const STAVES = Array.from({ length: 6 }, (_, i) => 0.13 + 0.14 * i)

/**
 * Each side gets its paper before its ink, since the paper covers the whole region. The stain
 * comes after both inks so that it discolours them as well.
 */
export function buildHymnSheet(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 137)
  const noise = valueNoise(137, 6)
  const parts = bentSheet([-0.108, 0.108, -0.14, 0.14], [10, 12], { R: 'recto', L: 'verso' }, cockle)
  paintOldPaper(atlas, 'recto', '#e2d4a8', '#b8a274', noise, 0.04, 14)
  paintMusic(atlas)
  paintRedInk(atlas)
  atlas.tache('recto', 0.85, 0.2, 0.1, '#a08458', { alpha: 0.3, n: 4 })
  paintOldPaper(atlas, 'verso', '#d8caa0', '#b09a6c', noise, 0.04)
  paintShowThrough(atlas)
  return assembleItem('Hymn of the Star', [[parts, atlas]], { vue: [-30, 0, 6] })
}

/** Waves; the lower right corner curls up, and the top edge a little. */
function cockle(p: Vector3): void {
  // s and t run from 0 to 1 across and up the sheet. The waves move 0.004 either way around a lift
  // of 0.006, so the sheet never sinks below 0.002.
  const [s, t] = [(p.x + 0.108) / 0.216, (p.y + 0.14) / 0.28]
  p.z += 0.004 * Math.sin(5 * s + 1) * Math.sin(3 * t) + 0.006
  // Each curl starts only past its limit and grows with the square, so it leaves the sheet without
  // a crease. At s = 1, t = 0 the corner gains 0.22 × 0.38², about 0.032; the top edge gains about
  // 0.0034.
  p.z += 0.22 * Math.max(0, s - 0.6 * t - 0.62) ** 2 + 0.15 * Math.max(0, t - 0.85) ** 2
}

function paintMusic(atlas: ItemAtlas): void {
  atlas.lettres('recto', 'HYMN OF THE STAR', 0.5, 0.045, { couleur: INK })
  atlas.lettres('recto', 'FOR THE VIGIL', 0.5, 0.085, small('#4a3e2c'))
  // One seeded generator runs through all the staves, so each gets its own tune and the tunes are
  // the same at every build. An extra draw would change each note after it.
  const melody = lcg(3)
  atlas.draw('recto', (g, X, Y) => {
    for (const v of STAVES) stave(g, Math.round(X(0.08)), Math.round(X(0.93)), Math.round(Y(v)), melody)
  })
  for (const top of STAVES) {
    // The sung words sit 0.085 below the top of their stave, clear of its 13 pixels (about 0.06 of
    // the height) and above the next stave at 0.14. With v0 equal to v1, lignes has a single line
    // to write.
    const v = top + 0.085
    atlas.lignes('recto', {
      u0: 0.08,
      u1: 0.93,
      v0: v,
      v1: v,
      pas: 1,
      couleur: '#3a3226',
      alpha: 0.7,
      main: false,
    })
  }
}

function stave(g: Context2D, x0: number, x1: number, top: number, melody: Generator): void {
  for (let line = 0; line < 5; line++) fillBox(g, '#4a4034', x0, top + 3 * line, x1 - x0, 1)
  for (const x of [x0, x1]) fillBox(g, '#4a4034', x, top, 1, 13)
  fillBox(g, INK, x0 + 2, top - 2, 2, 16)
  // Twelve notes share the width, with a bar line after every fourth. Pitch is a whole step from 0
  // to 8 of 1.5 pixels, half the gap between lines: a draw of 0.5 gives step 4 and puts the note 6
  // pixels down, on the middle line.
  for (let note = 0; note < 12; note++) {
    const x = Math.round(x0 + 9 + (note * (x1 - x0 - 12)) / 12)
    const y = Math.round(top + 1.5 * Math.round(8 * melody()))
    fillBox(g, INK, x, y, 3, 2)
    fillBox(g, INK, x + 2, y - 7, 1, 8)
    if (note % 4 === 3) fillBox(g, INK, x + 6, top, 1, 13)
  }
}

function paintRedInk(atlas: ItemAtlas): void {
  const hand = { px: 10, police: 'serif', italique: true, couleur: RED, seuil: 0.5, rot: -0.04 }
  // The bracket and the underline belong to the fourth stave, which starts at 0.13 + 0.14 × 3 =
  // 0.55, and to the words beneath it. They are fixed numbers and do not follow STAVES.
  atlas.trait('recto', RED, 1.5, [0.05, 0.55], [0.03, 0.555], [0.03, 0.66], [0.05, 0.665])
  atlas.ecrire('recto', 'not before', 0.48, 0.965, hand)
  atlas.ecrire('recto', 'the children', 0.79, 0.957, hand)
  atlas.trait('recto', rgba(RED, 0.8), 1, [0.1, 0.665], [0.9, 0.655])
}

function paintShowThrough(atlas: ItemAtlas): void {
  atlas.draw('verso', (g, X, Y) => {
    // The margins are mirrored from the front, 1 - 0.93 = 0.07 and 1 - 0.08 = 0.92, as ink seen
    // through the paper would be. Lines are 2 pixels apart, not 3, because this region is 128
    // pixels high against 208.
    const [x, length] = [Math.round(X(0.07)), Math.round(X(0.92) - X(0.07))]
    for (const v of STAVES) {
      for (let line = 0; line < 5; line++)
        fillBox(g, rgba([80, 64, 48], 0.18), x, Math.round(Y(v)) + 2 * line, length, 1)
    }
  })
}
