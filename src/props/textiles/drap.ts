// Settled particles become a sheet: a curved surface through them, dark in its folds, creased where it lay
// folded in a cupboard, and grey with dust where dust can lie.

import { type BufferGeometry, Float32BufferAttribute, PlaneGeometry, Vector3 } from 'three'
import { clamp, lerp, smoothstep } from '../../shared/maths'
import { fbm } from '../../world/textures/tex'
import { polylineTube } from './formes'
import { bakeTextileShade } from './ombrage'

export interface SheetOptions {
  /** About the top of what it covers. */
  top: number
  seed: number
  /** From 0 to 1. */
  dust: number
  /** Into how many panels it was folded, along its length; half as many across. */
  fold?: number
  /** Metres along the normal at (u, v), away from what it lies on. */
  relief?: (u: number, v: number) => number
}

/** Rows of points. */
type Grid = Vector3[][]

/** Metres: wrinkles between the particles, a cupboard crease, and the least height above the floor. */
const SURFACE = { wrinkle: 0.005, crease: 0.003, floor: 0.003 }
/** A hollow of `depth` metres under its surroundings, `reach` points away, is as dark as it gets. */
const HOLLOW = { reach: 3, depth: 0.035, darkest: 0.45, lightest: 1.12 }
const DUST = [1.3, 1.27, 1.2]
/** What the hem has picked up from the floor. */
const GRIME = { tint: [0.74, 0.68, 0.58], height: 0.12 }

/** Shaded, not indexed; uv runs from the first particle to the last. */
export function clothSheetMesh(
  positions: Float32Array,
  nx: number,
  nz: number,
  options: SheetOptions,
): BufferGeometry {
  const { top, seed, dust, fold = 0, relief } = options
  const particles = particleGrid(positions, nx, nz)
  const grid = transpose(transpose(particles.map(refine)).map(refine))
  const [columns, rows] = [grid[0].length, grid.length]
  const wrinkles = fbm(seed, 12, 2)
  const [across, along] = [creases(columns, fold / 2), creases(rows, fold)]

  const sheet = new PlaneGeometry(1, 1, columns - 1, rows - 1)
  const { position, uv } = sheet.attributes
  const ao: number[] = []
  for (let j = 0, k = 0; j < rows; j++) {
    for (let i = 0; i < columns; i++, k++) {
      const [u, v] = [i / (columns - 1), j / (rows - 1)]
      const normal = normalAt(grid, i, j)
      // only between the particles: on them, other things rest
      const loose = i % 2 || j % 2 ? 1 : 0
      const crease = loose * (across[i] || along[j])
      const raised = relief?.(u, v) ?? 0
      const lift = raised + loose * SURFACE.wrinkle * (wrinkles(u, v) - 0.4) + SURFACE.crease * crease
      const { x, y, z } = grid[j][i].clone().addScaledVector(normal, lift)
      position.setXYZ(k, x, Math.max(SURFACE.floor, y), z)
      uv.setXY(k, u, v)
      const quilting = relief ? lerp(0.7, 1.1, smoothstep(0, 0.016, raised)) : 1
      ao.push(openness(grid, i, j, normal) * (1 + 0.07 * crease) * quilting)
    }
  }
  sheet.setAttribute('ao', new Float32BufferAttribute(ao, 1)).computeVertexNormals()
  return bakeTextileShade(sheet, { y1: top, dark: 0.62, seed, shade: weathering(seed, dust) })
}

/** A rolled hem round its border. */
export function clothEdgeTube(
  positions: Float32Array,
  nx: number,
  nz: number,
  radius: number,
): BufferGeometry {
  const rows = particleGrid(positions, nx, nz)
  const columns = transpose(rows)
  const sides = [rows[0], columns[nx - 1], rows[nz - 1].toReversed(), columns[0].toReversed()]
  return polylineTube(
    sides.flatMap(side => side.slice(0, -1)),
    radius,
    5,
    true,
  )
}

/** The highest particle within `tol` of a place. */
export function clothHeightAt(positions: Float32Array, x: number, z: number, tol = 0.05): number | null {
  let height: number | null = null
  for (let k = 0; k < positions.length; k += 3) {
    const near = Math.abs(positions[k] - x) < tol && Math.abs(positions[k + 2] - z) < tol
    if (near && (height === null || positions[k + 1] > height)) height = positions[k + 1]
  }
  return height
}

function particleGrid(positions: Float32Array, nx: number, nz: number): Grid {
  return Array.from({ length: nz }, (_, j) =>
    Array.from({ length: nx }, (_, i) => new Vector3().fromArray(positions, 3 * (j * nx + i))),
  )
}

function transpose(grid: Grid): Grid {
  return grid[0].map((_, i) => grid.map(row => row[i]))
}

/** A point between each two, on the cubic through their neighbours: corners bulge instead of being cut. */
function refine(line: Vector3[]): Vector3[] {
  return line.flatMap((a, i) => {
    const b = line[i + 1]
    if (!b) return a
    const before = line[i - 1] ?? a.clone().lerp(b, -1)
    const after = line[i + 2] ?? a.clone().lerp(b, 2)
    return [a, a.clone().add(b).multiplyScalar(9).sub(before).sub(after).divideScalar(16)]
  })
}

/** For each line of points: 1 on a ridge, −1 in a valley, else 0. They alternate, as in any folded sheet. */
function creases(lines: number, panels: number): number[] {
  const marks = new Array<number>(lines).fill(0)
  for (let k = 1; k < panels; k++) marks[Math.floor((k * (lines - 1)) / panels) | 1] = k % 2 ? 1 : -1
  return marks
}

function pointAt(grid: Grid, i: number, j: number): Vector3 {
  return grid[clamp(j, 0, grid.length - 1)][clamp(i, 0, grid[0].length - 1)]
}

/** Up, where the sheet still lies as it was laid out. */
function normalAt(grid: Grid, i: number, j: number): Vector3 {
  const across = pointAt(grid, i + 1, j)
    .clone()
    .sub(pointAt(grid, i - 1, j))
  return pointAt(grid, i, j + 1)
    .clone()
    .sub(pointAt(grid, i, j - 1))
    .cross(across)
    .normalize()
}

/** Below 1 in a fold, above it on a ridge. */
function openness(grid: Grid, i: number, j: number, normal: Vector3): number {
  const { reach, depth, darkest, lightest } = HOLLOW
  const here = grid[j][i].dot(normal)
  let hollow = 0
  for (const side of [-reach, reach]) {
    hollow += (pointAt(grid, i + side, j).dot(normal) + pointAt(grid, i, j + side).dot(normal) - 2 * here) / 4
  }
  return clamp(lerp(1, darkest, hollow / depth), darkest, lightest)
}

function weathering(seed: number, dust: number): (p: Vector3, n: Vector3) => number[] {
  const drifts = fbm(seed + 1, 5, 3)
  return (p, n) => {
    const lying = dust * smoothstep(0.45, 0.95, n.y) * (0.4 + drifts(0.4 * p.x + 0.5, 0.4 * p.z + 0.5))
    const dirty = dust * smoothstep(GRIME.height, 0, p.y)
    return DUST.map((tint, k) => lerp(lerp(1, tint, lying), GRIME.tint[k], dirty))
  }
}
