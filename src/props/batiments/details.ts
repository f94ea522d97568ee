// Small things that hang on a building or lean against it.
import { CylinderGeometry } from 'three'
import type { Generator } from '../../shared/random'
import type { BatchBuilder } from '../../world/types'
import { blocks, every, type Finish, place, pyramid, QUARTER, SIDES, scaleHex, slab } from './kit'

export const WROUGHT_IRON: Finish = ['#1e1e1c', 'metal']

/** The sect's sign: eight rays and an eye. */
export function paintedStar(
  batch: BatchBuilder,
  x: number,
  y: number,
  size: number,
  color = '#7a1410',
  z = 0.02,
): void {
  for (let k = 0; k < 4; k++)
    slab(batch, [color, 'vc'], [size, 0.09 * size, 0.01], [x, y, z], [0, 0, (k * Math.PI) / 4])
  const disc = (radius: number, thickness: number) =>
    new CylinderGeometry(radius, radius, thickness, 10).rotateX(QUARTER)
  place(batch, ['#c8b890', 'vc'], disc(0.2 * size, 0.012), [x, y, z + 0.004], undefined, [1.5, 0.75, 1])
  place(batch, ['#141010', 'vc'], disc(0.08 * size, 0.014), [x, y, z + 0.008])
}

/** From `y0` to a little above the ridge at `y1`. */
export function addChimney(batch: BatchBuilder, x: number, y0: number, y1: number): void {
  blocks(batch, ['#7a3a2c', 'brick'], [0.62, y1 - y0 + 0.9, 0.62, x, y0, 0])
  blocks(batch, ['#5a5650', 'stone'], [0.76, 0.1, 0.76, x, y1 + 0.9, 0])
  blocks(batch, ['#2a2622', 'metal'], [0.4, 0.22, 0.4, x, y1 + 1, 0])
}

export function addFirewoodStack(
  batch: BatchBuilder,
  width: number,
  height: number,
  random: Generator,
): void {
  const log = new CylinderGeometry(0.075, 0.08, 0.45, 6).rotateX(QUARTER)
  for (const y of every(0.16, 0.1, height)) {
    for (const x of every(0.17, -width / 2 + 0.08, width / 2)) {
      const wood: Finish = [scaleHex('#6a4a30', 0.8 + 0.4 * random()), 'wood']
      place(batch, wood, log, [x + (random() - 0.5) * 0.03, y, 0.25], [0, 0, random()])
    }
  }
  for (const side of SIDES)
    blocks(batch, ['#4a3a28', 'wood'], [0.08, height + 0.1, 0.08, side * (width / 2 + 0.05), 0, 0.25])
}

/** It only glows, and asks for no light. Its body is a frame: a solid one would hide the glass. */
export function addWallLantern(batch: BatchBuilder, x: number, y: number, lit = true): void {
  blocks(
    batch,
    WROUGHT_IRON,
    [0.04, 0.04, 0.25, x, y + 0.3, 0.12],
    [0.16, 0.03, 0.16, x, y, 0.28],
    [0.16, 0.03, 0.16, x, y + 0.21, 0.28],
  )
  for (const dx of SIDES) {
    for (const dz of SIDES)
      blocks(batch, WROUGHT_IRON, [0.02, 0.18, 0.02, x + dx * 0.07, y + 0.03, 0.28 + dz * 0.07])
  }
  blocks(batch, [lit ? '#ffcc78' : '#2a2620', 'glow'], [0.12, 0.18, 0.12, x, y + 0.03, 0.28])
  pyramid(batch, WROUGHT_IRON, 0.13, 0.1, [x, y + 0.29, 0.28])
}
