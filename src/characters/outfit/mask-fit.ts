// Presses a mask onto a face: bark keeps its carving, and takes its depth from the nose, brow and beard below.
// Everything here is in the mask's own frame: x to the wearer's left, y up, z to the front, in metres.
import type { Vector3 } from 'three'
import { clamp } from '../../shared/maths'

const { abs, ceil, floor, max, min, round } = Math

/** Kept between bark and face. */
export const MASK_CLEARANCE = 0.004
/** How deep behind its front a shell may reach. */
export const MASK_DEPTH_LIMIT = 0.03
/** How far around it a point of the face lifts the bark. */
export const MASK_LIFT_RADIUS = 0.03
export const FIT_CELL = 0.008
/** Half the width of the window that tells the shell's lie from its carving, in cells. */
export const FIT_SMOOTH = 4
/** Vertices this close to the front count as the front. */
const FRONT = 0.008

export type Triangle = readonly [a: number, b: number, c: number]

/** Triangles seen from the front, filed by where they lie: only z may change afterwards. */
export interface Shell {
  positions: Vector3[]
  triangles: Triangle[]
  x0: number
  y0: number
  columns: number
  cells: Map<number, number[]>
}

const FILE = 0.012

export function shellOf(positions: Vector3[], triangles: Triangle[]): Shell {
  const x0 = positions.reduce((low, p) => min(low, p.x), Infinity)
  const y0 = positions.reduce((low, p) => min(low, p.y), Infinity)
  const x1 = positions.reduce((high, p) => max(high, p.x), -Infinity)
  const columns = floor((x1 - x0) / FILE) + 3
  const cells = new Map<number, number[]>()
  for (const [i, triangle] of triangles.entries()) {
    const xs = triangle.map(v => positions[v].x - x0)
    const ys = triangle.map(v => positions[v].y - y0)
    for (let row = floor(min(...ys) / FILE); row <= floor(max(...ys) / FILE); row++) {
      for (let column = floor(min(...xs) / FILE); column <= floor(max(...xs) / FILE); column++) {
        const key = row * columns + column
        const list = cells.get(key)
        if (list) list.push(i)
        else cells.set(key, [i])
      }
    }
  }
  return { positions, triangles, x0, y0, columns, cells }
}

export interface ShellHit {
  /** −Infinity beside the shell. */
  z: number
  triangle: Triangle | null
  weights: [number, number, number]
}

/** The front of the shell at a place. */
export function shellHeightAt(shell: Shell, x: number, y: number): ShellHit {
  const hit: ShellHit = { z: -Infinity, triangle: null, weights: [0, 0, 0] }
  const { positions, triangles, x0, y0, columns, cells } = shell
  const column = floor((x - x0) / FILE)
  if (column < 0 || column >= columns) return hit
  for (const i of cells.get(floor((y - y0) / FILE) * columns + column) ?? []) {
    const triangle = triangles[i]
    const a = positions[triangle[0]]
    const b = positions[triangle[1]]
    const c = positions[triangle[2]]
    const area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)
    if (abs(area) < 1e-14) continue
    const wb = ((x - a.x) * (c.y - a.y) - (c.x - a.x) * (y - a.y)) / area
    const wc = ((b.x - a.x) * (y - a.y) - (x - a.x) * (b.y - a.y)) / area
    const wa = 1 - wb - wc
    if (wa < -1e-9 || wb < -1e-9 || wc < -1e-9) continue
    const z = wa * a.z + wb * b.z + wc * c.z
    if (z > hit.z) {
      hit.z = z
      hit.triangle = triangle
      hit.weights = [wa, wb, wc]
    }
  }
  return hit
}

/** Pulls what lies deep behind the front forward, so that no layer ends up inside the head. */
export function limitDepth(shell: Shell): void {
  const { positions } = shell
  const floors = positions.map(({ x, y }) => shellHeightAt(shell, x, y).z - MASK_DEPTH_LIMIT)
  for (const [i, p] of positions.entries()) p.z = max(p.z, floors[i])
}

/** Bends the shell to the face: its own broad shape makes way for the face's, its carving stays. */
export function fitMaskDepth(shell: Shell, face: Vector3[]): void {
  const { positions } = shell
  const x0 = positions.reduce((low, p) => min(low, p.x), Infinity)
  const y0 = positions.reduce((low, p) => min(low, p.y), Infinity)
  const x1 = positions.reduce((high, p) => max(high, p.x), -Infinity)
  const y1 = positions.reduce((high, p) => max(high, p.y), -Infinity)
  const columns = ceil((x1 - x0) / FIT_CELL) + 1
  const rows = ceil((y1 - y0) / FIT_CELL) + 1
  const cellOf = ({ x, y }: Vector3) =>
    clamp(round((y - y0) / FIT_CELL), 0, rows - 1) * columns +
    clamp(round((x - x0) / FIT_CELL), 0, columns - 1)

  const faceGrid = new Float64Array(columns * rows).fill(-Infinity)
  const shellGrid = new Float64Array(columns * rows).fill(-Infinity)
  for (const p of face) {
    if (p.x < x0 || p.x > x1 || p.y < y0 || p.y > y1) continue
    const cell = cellOf(p)
    faceGrid[cell] = max(faceGrid[cell], p.z)
  }
  for (const p of positions) {
    const cell = cellOf(p)
    shellGrid[cell] = max(shellGrid[cell], shellHeightAt(shell, p.x, p.y).z)
  }

  let offsets = new Float64Array(columns * rows).fill(NaN)
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const cell = row * columns + column
      if (faceGrid[cell] === -Infinity) continue
      let sum = 0
      let count = 0
      for (let r = max(0, row - FIT_SMOOTH); r <= min(rows - 1, row + FIT_SMOOTH); r++) {
        for (let c = max(0, column - FIT_SMOOTH); c <= min(columns - 1, column + FIT_SMOOTH); c++) {
          const z = shellGrid[r * columns + c]
          if (z === -Infinity) continue
          sum += z
          count++
        }
      }
      if (count > 0) offsets[cell] = faceGrid[cell] + MASK_CLEARANCE - sum / count
    }
  }

  // What reaches past the face goes on as the nearest of it lies.
  for (let pass = 0; pass < columns + rows; pass++) {
    const before = offsets
    offsets = before.slice()
    let open = false
    for (let cell = 0; cell < before.length; cell++) {
      if (!Number.isNaN(before[cell])) continue
      const column = cell % columns
      let sum = 0
      let count = 0
      for (const [inside, next] of [
        [column > 0, cell - 1],
        [column < columns - 1, cell + 1],
        [cell >= columns, cell - columns],
        [cell + columns < before.length, cell + columns],
      ] as const) {
        if (!inside || Number.isNaN(before[next])) continue
        sum += before[next]
        count++
      }
      if (count > 0) offsets[cell] = sum / count
      else open = true
    }
    if (!open) break
  }
  for (const p of positions) {
    const offset = offsets[cellOf(p)]
    if (!Number.isNaN(offset)) p.z += offset
  }
}

/** Lifts the bark softly around everything that still comes too close to it. */
export function liftOverFace(shell: Shell, face: Vector3[]): void {
  const { positions } = shell
  const lifts = positions.map(p => {
    if (p.z < shellHeightAt(shell, p.x, p.y).z - FRONT) return 0
    let lift = 0
    for (const f of face) {
      const need = f.z + MASK_CLEARANCE + 0.003 - p.z
      if (need <= lift) continue
      const a2 = ((f.x - p.x) ** 2 + (f.y - p.y) ** 2) / MASK_LIFT_RADIUS ** 2
      if (a2 < 1) lift = max(lift, need * (1 - a2) ** 2)
    }
    return lift
  })
  for (const [i, p] of positions.entries()) p.z += lifts[i]
}

/** Pushes out the triangles that a point of the face would still come through. */
export function pushOffFace(shell: Shell, face: Vector3[]): void {
  const { positions } = shell
  for (let pass = 0; pass < 3; pass++) {
    const pushes = new Map<number, number>()
    for (const f of face) {
      const { z, triangle, weights } = shellHeightAt(shell, f.x, f.y)
      const over = f.z + MASK_CLEARANCE - z
      if (!triangle || over <= 0) continue
      const squares = weights.reduce((sum, w) => sum + w * w, 0)
      for (const [k, v] of triangle.entries()) {
        pushes.set(v, max(pushes.get(v) ?? 0, (over * weights[k]) / squares))
      }
    }
    if (pushes.size === 0) break
    for (const [v, push] of pushes) positions[v].z += push
  }
}
