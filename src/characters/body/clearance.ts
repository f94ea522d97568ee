// How far the dressed body reaches round the neck. Whatever hangs from a head is kept outside: hair, locks,
// the cape of a helmet; and the springs that swing the hair ask here at every frame.
import { Vector3 } from 'three'
import { mod, TAU } from '../../shared/maths'
import { BONES, NECK_SPLIT } from '../rig'
import type {
  BodyParts,
  Clearance,
  ClearanceFrame,
  ClearanceTables,
  DepthQuery,
  MeshBuilder,
  RadialQuery,
} from '../types'

const { ceil, floor, max, min, sqrt } = Math

const CLEARANCE_GRID = {
  /** Height of a row and width of a side bin, metres. */
  DY: 0.01,
  DX: 0.01,
  /** Angle bins of a full turn. */
  NA: 48,
  /** Side offset of the first side bin, metres, and their number. */
  X0: -0.4,
  NX: 80,
  EMPTY: -9,
}
const { DY, DX, NA, X0, NX, EMPTY } = CLEARANCE_GRID

/** How far under the neck the tables begin, metres. */
const DEPTH = 0.8
/** Distance between two samples of a triangle, metres. */
const SAMPLING = 0.006

const TRUNK = 0
const NECK = 1
const ARMS = 2
/** Which table a bone's triangles go to; what hangs too low for hair goes to none. */
const TABLE_OF = BONES.map(({ name }) => {
  if (name === 'head') return NECK
  if (name.startsWith('upperarm')) return ARMS
  return /^(forearm|hand|fingers|thigh|shin|foot)/.test(name) ? null : TRUNK
})

/** Measures everything that the builder holds so far: the body, its clothes, skirt, collar and hood. */
export function buildClearance({ head }: BodyParts, { pos, idx, si }: MeshBuilder): Clearance {
  const axis = head.axisPoint(0)
  const frame = { axis, back: head.dir(Math.PI), side: head.dir(Math.PI / 2) }
  const top = head.axisPoint(NECK_SPLIT).y
  const Y0 = axis.y - DEPTH
  const NY = ceil((top - Y0) / DY) + 1
  const table = (columns: number) => () => new Float32Array(NY * columns).fill(EMPTY)
  const tables = { R: Array.from({ length: 3 }, table(NA)), D: Array.from({ length: 3 }, table(NX)), Y0, NY }

  for (let n = 0; n < idx.length; n += 3) {
    const kind = TABLE_OF[si[4 * idx[n]]]
    if (kind === null) continue
    const a = 3 * idx[n]
    const b = 3 * idx[n + 1]
    const c = 3 * idx[n + 2]
    const highest = max(pos[a + 1], pos[b + 1], pos[c + 1])
    const lowest = min(pos[a + 1], pos[b + 1], pos[c + 1])
    if (highest < Y0 || lowest > top || (kind !== TRUNK && highest > top)) continue

    measure(pos, a, b, c, kind, tables, frame)
  }
  return clearanceFromTables(tables, frame)
}

/** Samples one triangle into the tables of its kind; `a`, `b` and `c` are where its corners begin in `pos`. */
function measure(
  pos: Float64Array,
  a: number,
  b: number,
  c: number,
  kind: number,
  { R, D, Y0, NY }: ClearanceTables,
  { axis, back, side }: ClearanceFrame,
): void {
  const radial = R[kind]
  const depth = D[kind]
  const steps = max(1, ceil(max(edge(pos, a, b), edge(pos, b, c), edge(pos, c, a)) / SAMPLING))
  for (let i = 0; i <= steps; i++) {
    for (let j = 0; i + j <= steps; j++) {
      const u = i / steps
      const v = j / steps
      const w = 1 - u - v
      const row = floor((pos[a + 1] * w + pos[b + 1] * u + pos[c + 1] * v - Y0) / DY)
      if (row < 0 || row >= NY) continue
      const dx = pos[a] * w + pos[b] * u + pos[c] * v - axis.x
      const dz = pos[a + 2] * w + pos[b + 2] * u + pos[c + 2] * v - axis.z
      const cell = row * NA + ((floor((Math.atan2(dx, dz) / TAU) * NA) + NA) % NA)
      radial[cell] = max(radial[cell], sqrt(dx * dx + dz * dz))
      const bin = floor((dx * side.x + dz * side.z - X0) / DX)
      if (bin < 0 || bin >= NX) continue
      depth[row * NX + bin] = max(depth[row * NX + bin], dx * back.x + dz * back.z)
    }
  }
}

/** The questions that tables answer; a build from a worker brings only those. */
export function clearanceFromTables(tables: ClearanceTables, frame: ClearanceFrame): Clearance {
  const { R, D } = tables
  return Object.assign(radialQuery(tables, R), {
    backDepth: depthQuery(tables, D),
    trunk: radialQuery(tables, [R[TRUNK]]),
    trunkBack: depthQuery(tables, [D[TRUNK]]),
    neck: radialQuery(tables, [R[NECK]]),
    axis: new Vector3().copy(frame.axis),
    back: new Vector3().copy(frame.back),
    side: new Vector3().copy(frame.side),
    tables,
  })
}

function radialQuery({ Y0, NY }: ClearanceTables, radii: Float32Array[]): RadialQuery {
  const query = (y: number, angle: number, { dy = 0, da = 0, margin = 0.012 } = {}) => {
    const s = (angle / TAU) * NA
    const c = (da / TAU) * NA
    const first = floor(s - c)
    const last = min(floor(s + c), first + NA - 1)
    const top = min(NY - 1, floor((y + dy - Y0) / DY))
    let reach = EMPTY
    for (let row = max(0, floor((y - dy - Y0) / DY)); row <= top; row++) {
      for (let bin = first; bin <= last; bin++) {
        const cell = row * NA + mod(bin, NA)
        for (const table of radii) if (table[cell] > reach) reach = table[cell]
      }
    }
    return reach === EMPTY ? 0 : reach + margin
  }
  const up = (y: number, angle: number, r: number, { margin = 0, max: most = 0.06 } = {}) => {
    const bin = mod(floor((angle / TAU) * NA), NA)
    for (let row = max(0, floor((y - Y0) / DY)); row < NY && Y0 + row * DY < y + most; row++) {
      if (radii.every(table => table[row * NA + bin] + margin <= r)) return max(0, Y0 + row * DY + 0.001 - y)
    }
    return Number.POSITIVE_INFINITY
  }
  /** The widest of each row: most hair hangs farther out, and is asked about in every frame. */
  const widest = Float32Array.from({ length: NY }, (_, row) =>
    max(...radii.map(table => max(...table.subarray(row * NA, (row + 1) * NA)))),
  )
  const beyond = (y: number, r: number, margin: number) => {
    const row = floor((y - Y0) / DY)
    return row < 0 || row >= NY || widest[row] + margin <= r
  }
  return Object.assign(query, { up, beyond })
}

function depthQuery({ Y0, NY }: ClearanceTables, depths: Float32Array[]): DepthQuery {
  return (y, x, { dy = 0, dx = 0, margin = 0.01 } = {}) => {
    const first = max(0, floor((x - dx - X0) / DX))
    const last = min(NX - 1, floor((x + dx - X0) / DX))
    const top = min(NY - 1, floor((y + dy - Y0) / DY))
    let reach = EMPTY
    for (let row = max(0, floor((y - dy - Y0) / DY)); row <= top; row++) {
      for (let bin = first; bin <= last; bin++) {
        for (const table of depths) if (table[row * NX + bin] > reach) reach = table[row * NX + bin]
      }
    }
    return reach === EMPTY ? -1 : reach + margin
  }
}

function edge(pos: ArrayLike<number>, a: number, b: number): number {
  return sqrt((pos[a] - pos[b]) ** 2 + (pos[a + 1] - pos[b + 1]) ** 2 + (pos[a + 2] - pos[b + 2]) ** 2)
}
