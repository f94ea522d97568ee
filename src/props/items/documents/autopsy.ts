// Dr. Marsh's preliminary autopsy report on its clipboard, with her note in the margin and a coffee ring.

import type { Vector3 } from 'three'
import type { Context2D } from '../../../shared/canvas'
import { DEGREES } from '../../../shared/maths'
import type { Point, Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bentSheet,
  chamferedSlab,
  discBands,
  ellipsePoints,
  extrudeAcross,
  extrudeOutline,
  fillDisc,
  ItemAtlas,
  itemPart,
  latheAlong,
  litTop,
  offsetStrip,
  partMatrix,
  rgba,
  roundedRectPoints,
  rowBands,
  small,
  strokeCircle,
  thinSheet,
  tones,
  transformParts,
  valueNoise,
  woven,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter } from '../types'

const REGIONS = {
  feuille: [0, 0, 128, 160],
  feuille2: [128, 0, 64, 80],
  planche: [128, 80, 64, 96],
  dos: [192, 0, 64, 96],
  chant: [192, 96, 32, 16],
  pince: [192, 112, 64, 32],
  pinceChant: [192, 144, 64, 16],
  rivet: [224, 96, 16, 16],
  verso: [0, 160, 64, 64],
  tranche: [64, 160, 32, 16],
} as const

const [PAPER, INK, BALLPOINT] = ['#ecebe4', '#26262c', '#1a2a8a']
const BOARD = { dark: '#4a2c14', mid: '#6e4422', light: '#8e5c30' }
/**
 * Left, right, bottom and top: 0.216 by 0.279, a US letter page. Both sheets use it, and as const
 * keeps it a tuple that can be spread into thinSheet.
 */
const SHEET = [-0.108, 0.108, -0.152, 0.127] as const
/** Height and depth. */
// biome-ignore format: a drawing
const LEVER: Profile = [
  [0.116, 0.004], [0.12, 0.0064], [0.131, 0.0102], [0.146, 0.011], [0.155, 0.0088], [0.157, 0.0058],
]
// biome-ignore format: a drawing
const RIVET: Profile = [
  [0, 0.0032], [0.0006, 0.003], [0.0011, 0.0018], [0.0013, 0],
]
const FIELDS = ['CASE NO. 93-1187', 'DECEDENTS: 2 (TECH.)', 'EXAMINER: DR E. MARSH', 'DATE: 10-23-93']

export function buildAutopsyReport(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 113)
  const noise = valueNoise(113, 6)
  const board = extrudeOutline(roundedRectPoints(-0.115, -0.16, 0.115, 0.16, 0.008), 0, 0.003, 0.0008)
  const underSheet = thinSheet(...SHEET, 0.003, { R: 'feuille2', L: 'verso', side: 'tranche' })
  // The lower sheet is turned 1.8 degrees and shifted a little so that its edges show. It lies at
  // 0.003, the board's top face, and curl puts the upper one 0.0005 above it.
  const parts = [
    itemPart(board, { R: 'planche', L: 'dos', side: 'chant' }),
    ...transformParts([underSheet], partMatrix(-1.8 * DEGREES, 0.002, -0.004)),
    ...bentSheet(SHEET, [8, 10], { R: 'feuille', L: 'verso' }, curl),
    ...clip(),
  ]
  paintReport(atlas, noise)
  paintClipboard(atlas, noise)
  return assembleItem('Preliminary Autopsy Report', [[parts, atlas]], { vue: [-30, 0, 4] })
}

function curl(p: Vector3): void {
  // Lifts the lower right corner. There the bracket is 0.05, so z gains 9 * 0.0025 + 0.0035 =
  // 0.026. It falls to zero where the distances from the two edges add up to about 0.071, and
  // beyond that the sheet is flat at 0.0035. Squaring makes the bend start without a crease. The
  // point is changed in place, so a second call would lift it again.
  p.z += 9 * Math.max(0, 0.7 * (p.x - 0.108) - 0.7 * (p.y + 0.152) + 0.05) ** 2 + 0.0035
}

function clip(): ItemPart[] {
  // The profile is a bare line of height and depth; offsetStrip gives it thickness, and the swap
  // puts depth first, as extrudeAcross is fed here. The lever starts at y 0.116, so it overlaps
  // the sheets, which end near 0.127.
  const lever = offsetStrip(LEVER, 0.0009).map(([y, z]): Point => [z, y])
  return [
    itemPart(chamferedSlab(-0.05, 0.05, 0.128, 0.152, 0.0033, 0.0043, 0.0004), {
      R: 'pince',
      side: 'pinceChant',
    }),
    itemPart(extrudeAcross(lever, 0.092, 0.0002), { side: 'pince', top: 'pinceChant', end: 'pinceChant' }),
    ...[-0.036, 0.036].map(x => itemPart(latheAlong(RIVET, { axe: 'z', at: [x, 0.145, 0.0042] }), 'rivet')),
  ]
}

function paintReport(atlas: ItemAtlas, noise: Noise): void {
  // Options shared by the typed lines of both sheets.
  const typed = { u0: 0.08, u1: 0.92, main: false }
  atlas.paint('feuille', (u, v) => tones('#d8d6ca', PAPER, 0.5 + 0.5 * noise(3 * u, 3 * v), 3), 3)
  atlas.lettres('feuille', 'MEDICAL EXAMINER', 0.5, 0.045, small(INK))
  atlas.lettres('feuille', 'PRELIMINARY', 0.42, 0.095, { couleur: INK })
  atlas.lettres('feuille', 'AUTOPSY REPORT', 0.42, 0.145, { couleur: INK })
  for (const v of [0.18, 0.36]) atlas.filet('feuille', INK, 0.06, 0.94, v)
  // Four fields run from v 0.215 to 0.335, between the rules at 0.18 and 0.36. A fifth would land
  // at 0.375, past the lower rule.
  for (const [k, text] of FIELDS.entries())
    atlas.lettres('feuille', text, 0.08, 0.215 + 0.04 * k, small(INK, { align: 'left' }))
  atlas.lignes('feuille', { ...typed, v0: 0.4, v1: 0.88, pas: 0.032, couleur: '#3a3a42', alpha: 0.8 })
  atlas.draw('feuille', (g, X, Y) => biohazard(g, X(0.84), Y(0.115)))
  // The note, its pointer stroke and the stains come after the typed lines so that they lie over
  // them.
  atlas.ecrire('feuille', 'filaments ?!', 0.7, 0.62, {
    px: 11,
    police: 'serif',
    italique: true,
    couleur: BALLPOINT,
    rot: -0.08,
    seuil: 0.5,
  })
  atlas.trait('feuille', BALLPOINT, 1, [0.5, 0.6], [0.56, 0.62])
  atlas.tache('feuille', 0.24, 0.84, 0.12, '#6a4a24', { alpha: 0.5, anneau: true })
  atlas.tache('feuille', 0.3, 0.8, 0.03, '#7a5a30', { alpha: 0.3, n: 3 })
  atlas.lettres('feuille', 'E. Marsh M.D.', 0.72, 0.93, small(BALLPOINT))
  // The offset of 2 samples another part of the noise, so the two sheets are not mottled alike.
  atlas.paint('feuille2', (u, v) => tones('#d4d2c6', PAPER, noise(3 * u + 2, 3 * v), 2), 3)
  atlas.lignes('feuille2', { ...typed, v0: 0.08, v1: 0.92, pas: 0.05, couleur: '#4a4a52', alpha: 0.7 })
  atlas.paint('verso', '#dcdad0', 3)
  atlas.paint('tranche', '#d0cec2', 2)
}

function biohazard(g: Context2D, x: number, y: number): void {
  const red = rgba([184, 28, 20], 0.9)
  // Starting at -PI / 2 points the first lobe up, since y grows downward on a canvas.
  const trefoil = (distance: number) => ellipsePoints(x, y, distance, 3, -Math.PI / 2)
  strokeCircle(g, red, 1.5, x, y, 12)
  // Order makes the shape: red lobes first, then paper-coloured discs that cut into them. A lobe
  // reaches from 0.5 to 8.5 pixels from the centre and its gap from 4 to 8, which leaves a thin
  // red rim outside. The whole stays within the ring of radius 12.
  for (const lobe of trefoil(4.5)) fillDisc(g, red, ...lobe, 4)
  fillDisc(g, PAPER, x, y, 2)
  for (const gap of trefoil(6)) fillDisc(g, PAPER, ...gap, 2)
}

function paintClipboard(atlas: ItemAtlas, noise: Noise): void {
  const steel: Painter = (u, v, _col, row) =>
    row > 27 ? '#4a4e56' : tones('#8a8e96', '#c4c8cc', noise(8 * u, 2 * v), 3)
  // Noise runs faster along u than along v, which draws it out into a grain along the board's
  // height.
  atlas.paint('planche', (u, v) => tones(BOARD.dark, BOARD.light, 0.4 + 0.5 * noise(9 * u, 2 * v), 4), 5)
  atlas.paint('dos', woven(4, BOARD.dark, BOARD.mid), 4)
  atlas.paint('chant', rowBands([BOARD.light, BOARD.dark], [4]), 3)
  atlas.paint('pince', litTop(4, '#e4e6e8', steel), 3)
  atlas.paint('pinceChant', rowBands(['#dcdee2', '#6a6e76'], [5]), 3)
  atlas.paint('rivet', discBands(0.4, 0.4, ['#f0f0f0', '#9a9ea6'], [0.2]), 3)
}
