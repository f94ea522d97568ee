// What fills a window in a wall: glass in its frame, boards, or what a stone left of the pane.
import { BoxGeometry, Shape, ShapeGeometry } from 'three'
import type { BatchBuilder, WallOpening } from '../types'

const FRAME = '#5a4636'
const GLASS = '#8fb4c8'
/** [share of the height, tilt] of the three boards over a barricaded window. */
const BOARDS = [
  [0.25, 0.15],
  [0.55, -0.1],
  [0.82, 0.2],
]

const BOX = new BoxGeometry(1, 1, 1)

/** Drawn in the frame of the wall's segment: x along it, z across. */
export function windowFill(batch: BatchBuilder, opening: WallOpening, thickness: number): void {
  const { a, b, top, sill = 0, item } = opening
  const width = b - a
  const height = top - sill
  const middle = (a + b) / 2
  const depth = thickness + 0.04
  for (const y of [sill, top - 0.06]) batch.box(width, 0.06, depth, middle, y, 0, FRAME, 'wood')
  for (const x of [a + 0.03, b - 0.03])
    batch.box(0.06, height - 0.12, depth, x, sill + 0.06, 0, FRAME, 'wood')

  if (item.kind === 'fenêtre barricadée') {
    batch.box(width, height, 0.02, middle, sill, 0, '#07090b', 'glow')
    for (const [share, tilt] of BOARDS) {
      const y = sill + share * height
      const z = thickness / 2 + 0.04
      batch.put(BOX, '#6a5038', 'boards', middle, y, z, 0, 0, tilt, width + 0.3, 0.16, 0.04)
    }
  } else if (item.kind === 'vitre brisée') {
    batch.put(brokenPane(width, height), GLASS, 'glass', middle, sill)
  } else {
    batch.box(width - 0.08, height - 0.08, 0.02, middle, sill + 0.04, 0, GLASS, 'glass')
    batch.box(0.04, height, 0.04, middle, sill, 0, FRAME, 'wood')
  }
}

function brokenPane(width: number, height: number): ShapeGeometry {
  return new ShapeGeometry(
    new Shape()
      .moveTo(-width / 2, 0)
      .lineTo(width / 2, 0)
      .lineTo(width / 2, 0.35 * height)
      .lineTo(0, 0.15 * height)
      .lineTo(-width / 2, 0.6 * height),
  )
}
