// Church candles: a melted top, wax running down, a pool at the foot.

import { type BufferGeometry, CylinderGeometry, Vector3 } from 'three'
import { candleFlameGeometry, candleFlameMaterial } from '../../../effects/air/flammes'
import { TAU } from '../../../shared/maths'
import { type Generator, pick } from '../../../shared/random'
import type { Point } from '../../../shared/shapes'
import type { Triple } from '../../../world/types'
import { around } from '../../accessoires/formes'
import { displaceVertices } from '../../final'
import { type Collector, subAssembly } from './collecteur'
import { poolGeometry, RAW, tintColors } from './flaques'
import { jitter, lump, placeMatrix, times, tubeGeometry } from './formes'
import { BRIC_MATERIALS as M } from './matieres'

/**
 * Red, green and blue factors, not ready colours. They reach the wax as the `tint` of its shade,
 * and `addWaxPool` multiplies them again for the pool.
 */
export const CANDLE_TINTS: readonly Readonly<Triple>[] = [
  [0.86, 0.82, 0.7],
  [0.55, 0.13, 0.1],
  [0.16, 0.14, 0.13],
]
/**
 * Keeps a pool darker than the stick above it: the red of the first tint becomes 0.86 × 0.74 ≈
 * 0.64.
 */
export const WAX_POOL_SHADE = 0.74

export interface CandleOptions {
  tint?: Readonly<Triple>
  lit?: boolean
  /** How much of it has run down. */
  pool?: number
  /** About x and z. */
  tilt?: Point
  /** Of its pool, so that no two lie in one plane. */
  lift?: number
}

/**
 * The stick, the wick and the runs are built upright at the origin and tilted as one piece. The
 * pool and the flame go straight to the collector in the prop's own coordinates, so the pool lies
 * flat however far the candle leans.
 */
export function addBricCandle(
  parts: Collector,
  x: number,
  z: number,
  y: number,
  height: number,
  radius: number,
  { tint = CANDLE_TINTS[0], lit = true, pool = 1, tilt = [0, 0], lift = 0 }: CandleOptions = {},
): void {
  const { R } = parts
  const candle = subAssembly(parts)
  // A short stub melts by less: a height of 0.03 gives 0.009, and from 0.04 upwards it stays at
  // 0.012.
  const melt = Math.min(0.3 * height, 0.012)
  // Heights of the prop, not of the candle: the shade is baked only after `put` has moved the
  // pieces to `y`.
  const shade = { tint, y0: y, y1: y + 0.4 }
  candle.add(meltedStick(height, radius, melt, TAU * R()), M.wax(), { ...shade, dark: 0.8 })
  // The wick is 0.012 tall and centred 0.006 above the sunken middle of the top, so its foot just
  // touches the wax.
  candle.box(0.002, 0.012, 0.002, 0, height - melt + 0.006, 0, M.dark())
  const drips = times(1 + Math.floor(3 * R()), k => waxRun(k, height, radius, pool > 1 ? 0.95 : 0.65, R))
  candle.addAll(drips.flat(), M.wax(), { ...shade, dark: 0.85 })
  const place = placeMatrix(tilt[0], 0, tilt[1], x, y, z)
  candle.put(place)

  // With `pool` at 1 this is 1.9 to 2.3 times the radius, so a candle of 0.03 stands in a pool
  // about 0.057 to 0.069 wide from its centre.
  const spread = radius * (1.15 + 0.75 * pool + 0.4 * R())
  const puddle = poolGeometry(x, z, spread, spread * (0.75 + 0.2 * R()), 5500 + Math.floor(9999 * R()), {
    y: y + 0.0006 + lift,
    h: 0.003 + 0.004 * R(),
    n: 12,
    lobes: 0.55,
    dark: 0.95,
    rot: TAU * R(),
  })
  addWaxPool(parts, puddle, tint)
  // An unlit candle skips the flame's draw from `R`, so switching `lit` changes the random look of
  // whatever is added after it.
  if (!lit) return
  // The tip of the wick goes through the same matrix as the stick, which keeps the flame on a
  // tilted candle.
  const wick = new Vector3(0, height - melt + 0.012, 0).applyMatrix4(place)
  parts.add(
    candleFlameGeometry(wick.x, wick.y, wick.z, Math.max(0.04, 3 * radius), R()),
    candleFlameMaterial(),
  )
}

/** Each entry is x, z, y, height and radius. One in eight has gone out. */
export function addCandles(parts: Collector, list: readonly (readonly number[])[], lit = true): void {
  // The order of draws is the tint, then the chance to be out, then the two tilts. With `lit`
  // false the second draw is not made at all. The lift grows by 0.0004 per entry, so the pool of
  // the fifth candle lies 0.0016 above that of the first.
  const { R } = parts
  for (const [k, [x, z, y, height, radius = 0.03]] of list.entries()) {
    addBricCandle(parts, x, z, y, height, radius, {
      tint: pick(R, CANDLE_TINTS),
      lit: lit && R() > 0.12,
      tilt: [jitter(R, 0.08), jitter(R, 0.08)],
      lift: k * 0.0004,
    })
  }
}

/**
 * `RAW` makes the collector keep these colours. Without it the pool would be shaded a second time.
 */
export function addWaxPool(
  parts: Collector,
  puddle: BufferGeometry,
  tint: readonly number[],
  brightness = 1,
): void {
  parts.add(
    tintColors(
      puddle,
      tint.map(k => k * WAX_POOL_SHADE * brightness),
    ),
    M.wax(),
    RAW,
  )
}

function meltedStick(height: number, radius: number, melt: number, phase: number): BufferGeometry {
  return displaceVertices(
    new CylinderGeometry(radius, 1.05 * radius, height, 7, 2).translate(0, height / 2, 0),
    v => {
      // Only the top ring and the centre of the cap move. The small margin allows for rounding in
      // the stored positions.
      if (v.y < height - 1e-4) return
      const rim = Math.hypot(v.x, v.z) > radius / 2
      // The centre sinks by the full `melt`, the rim by 0 to 0.7 of it, in two waves round the
      // stick. With a melt of 0.012 the rim drops at most 0.0084, so the top stays hollow.
      v.y -= rim ? (0.5 * Math.sin(2 * Math.atan2(v.z, v.x) + phase) + 0.5) * 0.7 * melt : melt
    },
  )
}

/** The run, and the drop at its end. */
function waxRun(
  index: number,
  height: number,
  radius: number,
  reach: number,
  R: Generator,
): BufferGeometry[] {
  // The cap keeps the last point at least 0.002 above the foot. A height of 0.1 with a reach of
  // 0.95 could ask for 0.11, and gets 0.094.
  const [angle, length] = [TAU * R(), Math.min(height - 0.006, 0.015 + R() * height * reach)]
  const points = times(5, k => {
    const y = height - 0.004 - (k / 4) * length
    // Follows the taper of the stick, from 1.05 radii at the foot to 1 at the top, and stays
    // 0.0012 outside it.
    return around(
      angle + 0.08 * Math.sin(0.75 * k + index),
      radius * (1.05 - (0.05 * y) / height) + 0.0012,
      y,
    )
  })
  const [x, y, z] = points[4]
  return [
    tubeGeometry(
      points,
      times(5, k => 0.0032 + 0.0005 * k),
      4,
    ),
    lump(0.0058)
      .scale(1, 1.35, 1)
      .translate(x, y - 0.002, z),
  ]
}
