// Candles burning in the wax of those before them: fourteen on the ground, or a few close together on furniture.

import type { Group } from 'three'
import { lerp, TAU } from '../../../shared/maths'
import {
  addBricCandle,
  addWaxPool,
  around,
  bricParts,
  CANDLE_TINTS,
  type Collector,
  finishBricModel,
  jitter,
  poolGeometry,
} from '../kit'

/**
 * Taken by position, so the order of CANDLE_TINTS matters here.
 */
const [IVORY, RED, BLACK] = CANDLE_TINTS
/**
 * Each channel goes 45% of the way from ivory to red.
 */
const PINK = IVORY.map((channel, k) => lerp(channel, RED[k], 0.45))

/** `spread` is a part of the first one's: nothing may hang over the edge of a dresser. */
const CLUSTERS = [
  { spread: 1, puddles: 5, drips: 18, candles: 14 },
  { spread: 0.42, puddles: 3, drips: 0, candles: 6 },
]

/**
 * `variant` indexes CLUSTERS directly, so only 0 and 1 are valid. All the pieces draw from one
 * generator, puddles first, so a changed count also alters everything that comes after it.
 */
export function buildCandleCluster(variant: number): Group {
  const { spread, puddles, drips, candles } = CLUSTERS[variant]
  const parts = bricParts(5400)
  for (let k = 0; k < puddles; k++) addPuddle(parts, k, spread)
  for (let k = 0; k < drips; k++) addDrip(parts, k)
  for (let k = 0; k < candles; k++) addCandle(parts, k, spread)
  return finishBricModel(parts, 'bougies', {
    r: 0,
    light: { y: 0.6, z: 0, color: '#ffb060', power: 0.9, kind: 'bougie', prio: 0 },
  })
}

/** The first lies under all the others. */
function addPuddle(parts: Collector, k: number, spread: number): void {
  const { R } = parts
  // Drawn for the first puddle too, although its distance is 0 and the angle then has no effect on
  // its place.
  const angle = TAU * R()
  const [distance, brightness, rx, rz, h, n] = k
    ? [0.1 + 0.22 * R(), 0.9 + 0.1 * R(), 0.1 + 0.12 * R(), 0.08 + 0.08 * R(), 0.003 + 0.005 * R(), 14]
    : [0, 0.78, 0.38, 0.3, 0.006, 22]
  // Each puddle lies 0.6 mm above the one before, from 0.0004 up to 0.0028 for the fifth, so that
  // overlapping wax doesn't flicker.
  const [x, y, z] = around(angle, spread * distance, 0.0004 + 0.0006 * k)
  addWaxPool(
    parts,
    poolGeometry(x, z, spread * rx, spread * rz, 5410 + k, {
      y,
      h,
      lobes: 0.6,
      dark: 0.93,
      n,
      rot: TAU * R(),
    }),
    k === 2 ? PINK : IVORY,
    brightness,
  )
}

/**
 * Drips land 0.42 to 0.72 from the middle, beyond the first puddle's 0.38. They take no `spread`,
 * since only the full-size cluster has any.
 */
function addDrip(parts: Collector, k: number): void {
  const { R } = parts
  const [x, y, z] = around(TAU * R(), 0.42 + 0.3 * R(), 0.0005)
  const size = 0.007 + 0.016 * R()
  const drip = poolGeometry(x, z, size, size * (0.7 + 0.3 * R()), 5430 + k, {
    y,
    h: 0.002 + 0.003 * R(),
    n: 7,
    lobes: 0.3,
    dark: 0.95,
  })
  addWaxPool(parts, drip, R() < 0.75 ? IVORY : RED)
}

function addCandle(parts: Collector, k: number, spread: number): void {
  const { R } = parts
  // The square root spreads the candles evenly over the disc; without it they would crowd at the
  // centre.
  const [x, y, z] = around(TAU * R(), spread * 0.38 * Math.sqrt(R()), 0.008)
  const stub = R() < 0.3
  // The second tint draw happens only when the first fails, which gives about 55% ivory, 27% red
  // (0.45 × 0.6) and 18% black. `lift` grows with k so that no two candles get the same one.
  addBricCandle(parts, x, z, y, stub ? 0.025 + 0.05 * R() : 0.1 + 0.3 * R(), 0.02 + 0.022 * R(), {
    tint: R() < 0.55 ? IVORY : R() < 0.6 ? RED : BLACK,
    lit: R() > 0.15,
    pool: stub ? 2.2 : 1 + 0.6 * R(),
    tilt: [jitter(R, 0.1), jitter(R, 0.1)],
    lift: 0.004 + 0.0004 * k,
  })
}
