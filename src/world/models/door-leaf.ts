// One leaf of a door, of any kind: planks and panels, riveted steel, or iron bars. Shared by free doors, doors in
// walls and whatever else needs a door.
import type { ColorRepresentation } from 'three'
import { Color } from 'three'
import type { BatchBuilder, MapItem } from '../types'

const HARDWARE = '#2a2826'
/** Air between the leaf and its frame. */
const GAP = 0.006
/** From the middle of the leaf to the face that fittings sit on. */
const FACE = 0.028
/** The grain of a door runs up. */
const UPRIGHT = { uv: 'turned' } as const

/** How a door item's leaves look; `inWall` tells secret doors to wear the wall's paper. */
export function leafLook(
  door: MapItem,
  inWall: boolean,
): { kind: string; locked: boolean; color: string; material: string } {
  const kind = door.kind || 'porte'
  const key = door.key?.trim().toLowerCase()
  const locked = kind === 'porte verrouillée' || (!!key && key !== 'aucune')
  const of = (color: string, material: string) => ({ kind, locked, color, material })
  if (kind === 'porte blindée') return of('#4a4a52', 'metal')
  if (kind === 'grille') return of('#2a2a2a', 'metal')
  if (kind === 'porte secrète' && inWall) return of('#b0a08a', 'wallpaper')
  return of(locked ? '#6a2a22' : '#5a3e2a', 'wood')
}

/** Hinged at the frame's origin, it runs along +x and looks both ways along z. */
export function doorLeaf(
  batch: BatchBuilder,
  kind: string,
  width: number,
  height: number,
  color: ColorRepresentation,
  material: string,
  locked: boolean,
): void {
  const end = width - GAP
  if (kind === 'grille') {
    ironBars(batch, end, height, color, material, locked)
    return
  }
  batch.box(end - GAP, height, 0.05, width / 2, 0, 0, color, material, 0, material === 'wood' ? UPRIGHT : {})
  if (kind === 'porte secrète') return
  for (const side of [-1, 1]) {
    if (kind === 'porte blindée') steelFace(batch, side, end, height, color, material)
    else panelledFace(batch, side, end, height, color, material, locked)
  }
  for (const y of [0.2, height / 2 - 0.05, height - 0.3]) {
    batch.box(0.024, 0.1, 0.064, 0.012, y, 0, HARDWARE, material)
  }
}

function ironBars(
  batch: BatchBuilder,
  end: number,
  height: number,
  color: ColorRepresentation,
  material: string,
  locked: boolean,
): void {
  for (let x = 0.066; x < end - 0.04; x += 0.12) {
    batch.box(0.024, height - 0.16, 0.024, x, 0.04, 0, color, material)
    batch.cyl(0, 0.032, 0.08, 4, x, height - 0.12, 0, color, material)
  }
  for (const y of [0.1, height / 2, height - 0.24]) {
    batch.box(end - GAP, 0.05, 0.034, (end + GAP) / 2, y, 0, color, material)
  }
  for (const x of [0.031, end - 0.025]) batch.box(0.05, height - 0.06, 0.05, x, 0.02, 0, color, material)
  if (locked) batch.box(0.12, 0.16, 0.08, end - 0.1, height / 2 - 0.06, 0, HARDWARE, material)
}

function steelFace(
  batch: BatchBuilder,
  side: number,
  end: number,
  height: number,
  color: ColorRepresentation,
  material: string,
): void {
  const dark = new Color(color).multiplyScalar(0.8)
  const rivet = (x: number, y: number) => {
    batch.box(0.022, 0.022, 0.012, x, y - 0.011, side * FACE, dark, material)
  }
  for (const y of [0.06, height / 2, height - 0.06]) {
    for (let x = 0.066; x < end - 0.03; x += 0.16) rivet(x, y)
  }
  for (const x of [0.056, end - 0.05]) {
    for (let y = 0.2; y < height - 0.1; y += 0.22) rivet(x, y)
  }
  batch.box(0.03, 0.3, 0.05, end - 0.1, 0.85, side * 0.045, '#8a8a88', material)
}

function panelledFace(
  batch: BatchBuilder,
  side: number,
  end: number,
  height: number,
  color: ColorRepresentation,
  material: string,
  locked: boolean,
): void {
  const stile = 0.11
  const columns = end - GAP > 0.75 ? 2 : 1
  const panel = (end - GAP - stile * (columns + 1)) / columns
  const rows =
    height > 2.6
      ? [
          [0.14, 0.85],
          [0.98, 0.62 * height],
          [0.62 * height + 0.12, height - 0.14],
        ]
      : [
          [0.14, 0.82],
          [0.96, height - 0.14],
        ]
  const light = new Color(color).multiplyScalar(1.12)
  for (const [from, to] of rows) {
    if (to <= from) continue
    for (let k = 0; k < columns; k++) {
      const x = GAP + stile + panel / 2 + k * (panel + stile)
      batch.box(panel, to - from, 0.012, x, from, side * (FACE + 0.004), light, material, 0, UPRIGHT)
    }
  }
  const x = end - 0.08
  batch.box(0.045, 0.045, 0.05, x, 0.96, side * 0.045, '#b08a3a', material)
  batch.box(0.035, 0.1, 0.008, x, 0.8, side * 0.03, '#9a7a34', material)
  batch.box(0.01, 0.028, 0.004, x, 0.83, side * 0.0345, '#0a0806', material)
  if (locked && side > 0) batch.box(0.15, 0.12, 0.03, end - 0.13, 0.84, 0.04, HARDWARE, material)
}
