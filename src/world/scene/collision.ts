// Everything on a map that one can bump into, flat on the ground plane: walls and fences as capsules, trunks
// as circles, tables and vehicles as rectangles. Whoever walks is pushed out of it at every step.
import type { Collider, ColliderBox, ColliderCircle, ColliderSegment } from '../types'

const CELL = 4
const PASSES = 3
/** How far outside a solid box one lands who got into it. */
const CLEARANCE = 0.01

/** One for each collider, shared by its cells; `round` is the last query that dealt with it. */
interface Entry {
  record: Collider
  round: number
}

export class CollisionGrid {
  readonly grid = new Map<string, Collider[]>()
  count = 0
  /** The same cells for the queries of every frame. */
  private readonly cells = new Map<number, Entry[]>()
  private round = 0

  /** A capsule; the caller may keep the record and switch it `off`. */
  seg(
    ax: number,
    az: number,
    bx: number,
    bz: number,
    half = 0.1,
    floor = '*',
    tag: string | null = null,
    cam = false,
  ): ColliderSegment {
    const record: ColliderSegment = { s: true, ax, az, bx, bz, half, floor, tag, cam }
    this.insert(
      record,
      Math.min(ax, bx) - half,
      Math.min(az, bz) - half,
      Math.max(ax, bx) + half,
      Math.max(az, bz) + half,
    )
    return record
  }

  /** Four walls round a rectangle turned by `angle`; `solid` also throws out who got inside. */
  rect(
    x: number,
    z: number,
    w: number,
    d: number,
    angle: number,
    floor = '*',
    half = 0.05,
    cam = false,
    solid = false,
  ): void {
    const c = Math.cos(angle)
    const s = Math.sin(angle)
    const hw = w / 2
    const hd = d / 2
    const xs = [-hw, hw, hw, -hw].map((px, k) => x + px * c - (k < 2 ? -hd : hd) * s)
    const zs = [-hw, hw, hw, -hw].map((px, k) => z + px * s + (k < 2 ? -hd : hd) * c)
    for (let k = 0; k < 4; k++) {
      this.seg(xs[k], zs[k], xs[(k + 1) % 4], zs[(k + 1) % 4], half, floor, null, cam)
    }
    if (!solid) return
    const box: ColliderBox = { b: true, x, z, c, s, hw, hd, floor }
    this.insert(box, Math.min(...xs), Math.min(...zs), Math.max(...xs), Math.max(...zs))
  }

  circle(x: number, z: number, r: number, floor = '*'): void {
    const record: ColliderCircle = { s: false, x, z, r, floor }
    this.insert(record, x - r, z - r, x + r, z + r)
  }

  /** Pushes a circle of radius `r` at `p` out of the colliders of a floor, changing `p`. */
  resolve<P extends { x: number; z: number }>(
    p: P,
    r: number,
    floor = '*',
    ignored: string | null = null,
  ): P {
    for (let pass = 0; pass < PASSES; pass++) {
      const round = ++this.round
      let moved = false
      const i1 = cellOf(p.x + r)
      const j0 = cellOf(p.z - r)
      const j1 = cellOf(p.z + r)
      for (let i = cellOf(p.x - r); i <= i1; i++) {
        for (let j = j0; j <= j1; j++) {
          const cell = this.cells.get(keyOf(i, j))
          if (!cell) continue
          for (const entry of cell) {
            if (entry.round === round) continue
            entry.round = round
            const { record } = entry
            if (record.off || !onFloor(record.floor, floor)) continue
            if ('b' in record) moved = leaveBox(p, r, record) || moved
            else if (!record.s) moved = leaveCircle(p, r, record) || moved
            else if (!record.tag || record.tag !== ignored) moved = leaveSegment(p, r, record) || moved
          }
        }
      }
      if (!moved) break
    }
    return p
  }

  /** How far one sees from a to b, 0 to 1, before the first wall that blocks the camera. */
  cast(ax: number, az: number, bx: number, bz: number, floor = '*'): number {
    const round = ++this.round
    const dx = bx - ax
    const dz = bz - az
    let nearest = 1
    const i1 = cellOf(Math.max(ax, bx))
    const j0 = cellOf(Math.min(az, bz))
    const j1 = cellOf(Math.max(az, bz))
    for (let i = cellOf(Math.min(ax, bx)); i <= i1; i++) {
      for (let j = j0; j <= j1; j++) {
        const cell = this.cells.get(keyOf(i, j))
        if (!cell) continue
        for (const entry of cell) {
          if (entry.round === round) continue
          entry.round = round
          const { record } = entry
          if (record.s !== true || !record.cam || record.off || !onFloor(record.floor, floor)) continue
          const ux = record.bx - record.ax
          const uz = record.bz - record.az
          const den = dx * uz - dz * ux
          if (Math.abs(den) < 1e-9) continue
          const ox = record.ax - ax
          const oz = record.az - az
          const t = (ox * uz - oz * ux) / den
          const m = (ox * dz - oz * dx) / den
          if (t >= 0 && t < nearest && m >= 0 && m <= 1) nearest = t
        }
      }
    }
    return nearest
  }

  private insert(record: Collider, x0: number, z0: number, x1: number, z1: number): void {
    this.count++
    const entry: Entry = { record, round: 0 }
    for (let i = cellOf(x0); i <= cellOf(x1); i++) {
      for (let j = cellOf(z0); j <= cellOf(z1); j++) {
        append(this.cells, keyOf(i, j), entry)
        append(this.grid, `${i},${j}`, record)
      }
    }
  }
}

function append<K, V>(lists: Map<K, V[]>, key: K, value: V): void {
  const list = lists.get(key)
  if (list) list.push(value)
  else lists.set(key, [value])
}

function cellOf(metres: number): number {
  return Math.floor(metres / CELL)
}

function keyOf(i: number, j: number): number {
  return i * 0x100000 + j
}

function onFloor(mine: string, asked: string): boolean {
  return mine === asked || mine === '*' || asked === '*'
}

/** Only when the centre itself is inside: the four walls take care of the radius. */
function leaveBox(p: { x: number; z: number }, r: number, box: ColliderBox): boolean {
  const dx = p.x - box.x
  const dz = p.z - box.z
  let lx = dx * box.c + dz * box.s
  let lz = -dx * box.s + dz * box.c
  if (Math.abs(lx) >= box.hw || Math.abs(lz) >= box.hd) return false
  if (box.hw - Math.abs(lx) < box.hd - Math.abs(lz)) lx = (lx < 0 ? -1 : 1) * (box.hw + r + CLEARANCE)
  else lz = (lz < 0 ? -1 : 1) * (box.hd + r + CLEARANCE)
  p.x = box.x + lx * box.c - lz * box.s
  p.z = box.z + lx * box.s + lz * box.c
  return true
}

function leaveCircle(p: { x: number; z: number }, r: number, circle: ColliderCircle): boolean {
  return pushOff(p, circle.x, circle.z, r + circle.r, 1, 0)
}

function leaveSegment(p: { x: number; z: number }, r: number, wall: ColliderSegment): boolean {
  const ux = wall.bx - wall.ax
  const uz = wall.bz - wall.az
  const squared = ux * ux + uz * uz
  const along = ((p.x - wall.ax) * ux + (p.z - wall.az) * uz) / (squared || 1e-9)
  const t = Math.min(1, Math.max(0, along))
  // who stands on the wall's very axis leaves it across, towards +x, or +z where the wall runs along x
  const length = Math.sqrt(squared)
  const side = uz < 0 || (uz === 0 && ux > 0) ? -1 : 1
  const nx = length > 0 ? (side * uz) / length : 1
  const nz = length > 0 ? (side * -ux) / length : 0
  return pushOff(p, wall.ax + t * ux, wall.az + t * uz, r + wall.half, nx, nz)
}

/** Away from (qx, qz) until `reach` lies between; along (nx, nz) from the point itself. */
function pushOff(
  p: { x: number; z: number },
  qx: number,
  qz: number,
  reach: number,
  nx: number,
  nz: number,
): boolean {
  const dx = p.x - qx
  const dz = p.z - qz
  const distance = Math.sqrt(dx * dx + dz * dz)
  if (distance >= reach) return false
  if (distance > 1e-6) {
    p.x = qx + (dx / distance) * reach
    p.z = qz + (dz / distance) * reach
  } else {
    p.x += nx * reach
    p.z += nz * reach
  }
  return true
}
