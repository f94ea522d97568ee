// The gable roof, with its ridge along the frame's x, and its gutters.
import type { BatchBuilder } from '../../world/types'
import {
  blocks,
  drum,
  type Finish,
  gableEnds,
  SIDES,
  type Site,
  scaleHex,
  slab,
  strut,
  TRIM,
  triangle,
} from './kit'
import { frameObstacleCircle, onGround } from './terrain'

/**
 * Measured level, not along the slope, past the walls on all four sides.
 */
const OVERHANG = 0.4
const ZINC: Finish = ['#5a5a56', 'metal']

export interface GableRoof {
  /** Height of the ridge, and how far that is above the eaves. */
  yR: number
  /**
   * Half the span times the tangent of the pitch; the overhang isn't counted in it.
   */
  rise: number
  pitch: number
  ov: number
}

export function addGableRoof(
  batch: BatchBuilder,
  length: number,
  span: number,
  eaves: number,
  { pitch = 0.62, color, wallC }: { pitch?: number; color: string; wallC: string },
): GableRoof {
  const slope = Math.tan(pitch)
  const rise = (span / 2) * slope
  const yR = eaves + rise
  // With a span of 8 and the default pitch, reach is 4.4 and the slope down to the edge is 4.4 /
  // cos(0.62), about 5.41. A slab is placed by its centre, so middle is the height halfway down.
  const [reach, long] = [span / 2 + OVERHANG, length + 2 * OVERHANG]
  const [down, middle] = [reach / Math.cos(pitch), yR - (reach * slope) / 2]
  for (const side of SIDES) {
    const z = (side * reach) / 2
    slab(batch, [color, 'shingles'], [long, 0.1, down], [0, middle + 0.06, z], [side * pitch, 0, 0])
    // The slope carries on past the wall, so the edge lies below the eaves by OVERHANG * slope,
    // about 0.29 at the default pitch.
    slab(batch, TRIM, [long, 0.2, 0.05], [0, eaves - OVERHANG * slope - 0.05, side * reach])
    for (const end of SIDES)
      slab(batch, TRIM, [0.06, 0.2, down], [end * (long / 2 - 0.04), middle, z], [side * pitch, 0, 0])
  }
  blocks(batch, [scaleHex(color, 0.7), 'shingles'], [long, 0.12, 0.26, 0, yR + 0.02, 0])
  gableEnds(batch, [wallC, 'siding'], triangle(span, rise), length, eaves, 0.22)
  return { yR, rise, pitch, ov: OVERHANG }
}

export function addGutters(
  batch: BatchBuilder,
  length: number,
  span: number,
  eaves: number,
  { pitch, ov }: GableRoof,
): void {
  // Uses the same drop past the wall as the roof, so pitch and ov must come from the roof that was
  // built with this span and these eaves.
  const level = eaves - ov * Math.tan(pitch) - 0.08
  for (const side of SIDES) {
    const [gutter, pipe] = [side * (span / 2 + ov - 0.02), side * (span / 2 + 0.06)]
    blocks(batch, ZINC, [length + 2 * ov, 0.1, 0.1, 0, level - 0.1, gutter])
    for (const end of SIDES) {
      const x = end * (length / 2 + 0.1)
      // Joins the gutter, out at the roof's edge, to the pipe, which stands 0.06 off the wall.
      strut(batch, ZINC, [x, level - 0.1, gutter], [x, level - 0.4, pipe], 0.07)
      blocks(batch, ZINC, [0.07, level - 0.4, 0.07, x, 0, pipe])
    }
  }
}

/** Under a gutter's end, at the corner of the walls. */
export function addRainBarrel(batch: BatchBuilder, world: Site, length: number, span: number): void {
  const [x, z] = [length / 2 + 0.2, span / 2 + 0.45]
  onGround(batch, world, [x, z, 0.6, 0.6], () => {
    drum(batch, ['#4a3a28', 'boards'], [0.27, 0.3, 0.85], 10, [x, 0, z])
    for (const y of [0.2, 0.7]) drum(batch, ['#3a3a38', 'metal'], [0.31, 0.31, 0.04], 10, [x, y, z])
  })
  // Outside the lowered frame on purpose: onGround shifts only the height, and an obstacle keeps
  // only x and z.
  frameObstacleCircle(batch, world, x, z, 0.31)
}
