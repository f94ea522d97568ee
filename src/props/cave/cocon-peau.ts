// The cocoon's skin: the lumpy surface on which everything is laid, sheets of it, and what presses out from within.

import { type BufferGeometry, Vector3 } from 'three'
import { clamp, fract, lerp, smoothstep, TAU } from '../../shared/maths'
import { fbm, type Noise } from '../../world/textures/tex'
import { gridIndices, indexedGeometry, QUARTER, times, toward } from '../meubles/solides'
import { COCOON_SHAPE } from './vivant-glsl'

/** Metres by which it stands out, at a place of its patch. */
type Relief = (x: number, y: number) => number

/**
 * Centre and radii come from `COCOON_SHAPE`, so the skin keeps to the same shape as the other code
 * that reads it.
 */
const [CX, CY, CZ] = COCOON_SHAPE.c
const [RX, RY, RZ] = COCOON_SHAPE.r
/** Angle from straight up, and length; the thumb first. */
// biome-ignore format: a table
const FINGERS = [[-1.05, 0.06], [-0.35, 0.085], [0, 0.09], [0.33, 0.085], [0.7, 0.07]]

/**
 * `point` defines the surface, and everything else is derived from it: `normal` by differences,
 * sheets and patches by sampling it on a grid. Two pieces made by the same instance therefore fit
 * each other, while another variant has other lumps.
 */
export class CocoonSkin {
  private readonly coarse: Noise
  private readonly fine: Noise

  constructor(variant: number) {
    this.coarse = fbm(4610 + variant, 3, 3)
    this.fine = fbm(4620 + variant, 8, 2)
  }

  /** `offset` is a share of the radii. */
  point(angle: number, y: number, offset = 0): Vector3 {
    // The height as −1 to 1. The clamp keeps the square root below real when y goes past a pole,
    // as it does in `normal`.
    const q = clamp((y - CY) / RY, -1, 1)
    // Wrapping the angle makes the lumps at 0 and at a full turn the same, so the shell closes.
    const [u, v] = [fract(angle / TAU), fract(y / 2.6)]
    const lump = 0.07 * (this.coarse(u, v) - 0.5) + 0.03 * (this.fine(u, v) - 0.5)
    // Narrows to 72% towards the top and swells by up to 8% towards the bottom.
    const profile = (1 - 0.28 * Math.max(0, q) ** 2) * (1 + 0.08 * Math.max(0, -q))
    // The offset is added after the rounding, and only sideways: 0.05 at any height moves the skin
    // out by 5% of the radii. At a pole the rest is 0, so an offset sheet ends there in a small
    // ring instead of a point.
    const a = Math.sqrt(1 - q * q) * profile * (1 + lump) + offset
    return new Vector3(CX + RX * a * Math.cos(angle), y, CZ + RZ * a * Math.sin(angle))
  }

  /** The whole shell, or a part of it; `S` columns to a full turn, `R` rows from pole to pole. */
  cocoonSheet({
    offset = 0,
    from = 0,
    to = TAU,
    y0 = CY - RY,
    y1 = CY + RY,
    U = 2,
    V = 2.4,
    S = 26,
    R = 28,
  } = {}): BufferGeometry {
    const turn = (to - from) / TAU
    // Half a turn gets 13 columns, and a narrow strip no fewer than 4.
    const m = Math.max(4, Math.round(S * turn))
    // Rows are even in latitude. Those beyond `y0` or `y1` are pressed onto that height instead of
    // dropped, so the count of rows and the texture's scale don't depend on the cut.
    const grid = times(R + 1, i =>
      times(m + 1, j => ({
        angle: lerp(from, to, j / m),
        y: clamp(CY + RY * Math.sin((Math.PI * i) / R - QUARTER), y0, y1),
        uv: [(U * turn * j) / m, (V * i) / R],
      })),
    )
    const positions = grid.flat().flatMap(({ angle, y }) => this.point(angle, y, offset).toArray())
    const geo = indexedGeometry(positions, gridIndices(R + 1, m + 1, { flip: true }), {
      uv: grid.flat().flatMap(({ uv }) => uv),
    })
    geo.computeVertexNormals()
    const { normal } = geo.attributes
    for (const [i, row] of grid.entries()) {
      const first = i * (m + 1)
      const pole = i === 0 || i === R
      // Normals come from the surface itself, so they don't vary with the grid. At a pole the
      // points round the axis coincide and give no direction, so the mesh's own normals are used
      // there.
      const normals = row.map(({ angle, y }, j) =>
        pole ? new Vector3().fromBufferAttribute(normal, first + j) : this.normal(angle, y),
      )
      // After a full turn the first and last columns are the same place; one shared normal hides
      // the seam.
      if (turn > 1 - 1e-6) normals[0] = normals[m] = mean([normals[0], normals[m]])
      if (pole) normals.fill(mean(normals))
      for (const [j, { x, y, z }] of normals.entries()) normal.setXYZ(first + j, x, y, z)
    }
    return geo
  }

  /** `width` radians by `height` metres of finer skin. Its border sinks under the shell, which hides the seam. */
  reliefPatch(
    centre: number,
    yc: number,
    width: number,
    height: number,
    n: number,
    relief: Relief,
  ): BufferGeometry {
    const cells = times(n + 1, i =>
      times(n + 1, j => {
        const [across, up] = [(j / n - 0.5) * width, (i / n - 0.5) * height]
        const [angle, y] = [centre + across, yc + up]
        // 0 along the border, 1 in the middle of the patch.
        const inside = Math.sin((Math.PI * j) / n) * Math.sin((Math.PI * i) / n)
        const [weight, outward] = [smoothstep(0, 0.35, inside), this.normal(angle, y)]
        // The border lies 2.5 mm under the shell and the inside 1.8 mm over it. The relief only
        // reaches full strength further in, so it can't lift the edge. `across * RX` turns radians
        // into approximate metres.
        const lift = relief(across * RX, up) * weight + lerp(-0.0025, 0.0018, smoothstep(0, 0.12, inside))
        const latitude = Math.asin(clamp((y - CY) / RY, -1, 1))
        // The same mapping as `cocoonSheet` with its default `U` and `V`, so the texture runs on
        // across the border. It jumps from 2 to 0 at angle 0, so a patch should not straddle that
        // angle.
        const uv = [2 * fract(angle / TAU), 2.4 * (latitude / Math.PI + 0.5)]
        return { at: toward(this.point(angle, y), outward, lift), uv, weight, outward }
      }),
    ).flat()
    const indices = gridIndices(n + 1, n + 1, { flip: true })
    const geo = indexedGeometry(
      cells.flatMap(({ at }) => at.toArray()),
      indices,
      { uv: cells.flatMap(({ uv }) => uv) },
    )
    geo.computeVertexNormals()
    const { normal } = geo.attributes
    // Towards the border the normals turn into the shell's own, so the light shows no edge where
    // the patch sinks in.
    for (const [i, { weight, outward }] of cells.entries()) {
      const { x, y, z } = new Vector3()
        .fromBufferAttribute(normal, i)
        .lerp(outward, 1 - weight)
        .normalize()
      normal.setXYZ(i, x, y, z)
    }
    return geo
  }

  private normal(angle: number, y: number): Vector3 {
    const round = this.point(angle + 0.004, y).sub(this.point(angle - 0.004, y))
    const normal = this.point(angle, y + 0.004)
      .sub(this.point(angle, y - 0.004))
      .cross(round)
      .normalize()
    // Turned outward if it points towards the axis, whatever the order of the cross product gave.
    return normal.x * Math.cos(angle) + normal.z * Math.sin(angle) < 0 ? normal.negate() : normal
  }
}

/** Height, place and spread of the bumps: head, brow, eyes, nose, cheeks, mouth, upper lip, chin. */
// biome-ignore format: a table
const FACE = [
  [0.026, 0, 0, 0.085, 0.115], [0.01, 0, 0.045, 0.06, 0.03], [-0.009, 0.033, 0.012, 0.016, 0.012],
  [0.024, 0, -0.006, 0.012, 0.022], [0.009, 0.046, -0.005, 0.02, 0.015], [-0.013, 0, -0.05, 0.022, 0.012],
  [0.005, 0, -0.035, 0.03, 0.006], [0.013, 0, -0.085, 0.026, 0.018],
]

/**
 * Taking |x| makes both sides alike, so a single row gives both eyes or both cheeks. Offsets are
 * scaled by 1.2 and heights by 1.5: the eye row sinks 13.5 mm at 0.0396 m on either side, before
 * its neighbours are added.
 */
export const faceRelief: Relief = (x, y) =>
  1.5 *
  FACE.reduce((sum, [h, x0, y0, sx, sy]) => sum + h * bump(Math.abs(x) / 1.2 - x0, y / 1.2 - y0, sx, sy), 0)

export const handRelief: Relief = (x, y) => {
  const [X, Y] = [x / 1.15, y / 1.15]
  let height = 0.02 * bump(X, Y + 0.02, 0.04, 0.045)
  for (const [finger, [angle, length]] of FINGERS.entries()) {
    for (let k = 0; k <= 6; k++) {
      // Seven bumps in a row make a finger. The middle one, angle 0 and length 0.09, runs from Y =
      // 0.05 to 0.14; the thumb is set 0.04 lower.
      const reach = 0.035 + (length * k) / 6
      const y0 = 0.015 + Math.cos(angle) * reach - (finger ? 0 : 0.04)
      // The greatest and not the sum, or overlapping bumps would pile up into ridges at the
      // knuckles and palm.
      height = Math.max(height, 0.018 * bump(X - Math.sin(angle) * reach, Y - y0, 0.01, 0.01))
    }
  }
  return height
}

function bump(dx: number, dy: number, sx: number, sy: number): number {
  // 1 at the centre and 1/e at a distance of one spread along either axis.
  return Math.exp(-((dx / sx) ** 2) - (dy / sy) ** 2)
}

function mean(normals: Vector3[]): Vector3 {
  // Sums into a fresh vector, so the normals passed in are left as they were.
  return normals.reduce((sum, normal) => sum.add(normal), new Vector3()).normalize()
}
