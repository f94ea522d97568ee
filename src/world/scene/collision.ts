// Everything on a map that one can bump into, flat on the ground plane: walls and fences as capsules, trunks
// as circles, things by their outline. Whoever walks is pushed out of it at every step.
import { distanceToSegment } from '../../shared/maths'
import { pointInPolygon, pointsBounds, polygonEdgeDistance } from '../geo'
import type {
  Bounds,
  Collider,
  ColliderBox,
  ColliderCircle,
  ColliderOutline,
  ColliderSegment,
  Point2,
} from '../types'
import { FAR, WayOut } from './way-out'

const CELL = 4
const PASSES = 3
/** How far outside a solid box one lands who got into it. */
const CLEARANCE = 0.01
/** Metres by which one is put aside at most who came there on foot. Who finds no room so near walks or vaults on. */
export const ASIDE = 0.9

/** Metres by which one may be squeezed and still fits: what three passes leave between two walls. */
const SQUEEZE = 0.002

/** What marks a map: a solid box has four walls too, which enclose its inside. */
export type SolidCollider = Exclude<Collider, ColliderBox>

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
  private readonly wayOut = new WayOut(this)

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

  /** A thing by the corners of its outline, in order and without a dent; one or two make a post or a bar. */
  outline(pts: readonly Point2[], half = 0, floor = '*'): void {
    const [x0, z0, x1, z1] = pointsBounds(pts)
    const record: ColliderOutline = {
      pts,
      half,
      x: (x0 + x1) / 2,
      z: (z0 + z1) / 2,
      r: Math.hypot(x1 - x0, z1 - z0) / 2,
      floor,
    }
    this.insert(record, x0 - half, z0 - half, x1 + half, z1 + half)
  }

  /** Whether a circle of radius `r` has room there. */
  fits(x: number, z: number, r: number, floor = '*', ignored: string | null = null): boolean {
    const i1 = cellOf(x + r)
    const j0 = cellOf(z - r)
    const j1 = cellOf(z + r)
    for (let i = cellOf(x - r); i <= i1; i++) {
      for (let j = j0; j <= j1; j++) {
        const cell = this.cells.get(keyOf(i, j))
        if (!cell) continue
        for (const { record } of cell) {
          if (record.off || !onFloor(record.floor, floor)) continue
          _spot.x = x
          _spot.z = z
          if (push(_spot, r - SQUEEZE, record, ignored)) return false
        }
      }
    }
    return true
  }

  /**
   * Puts `p` where there is room, the nearest way that doesn't lead through a wall. False when there is none within
   * `far` metres.
   */
  free(
    p: { x: number; z: number },
    r: number,
    floor = '*',
    ignored: string | null = null,
    far = FAR,
  ): boolean {
    return this.wayOut.take(p, r, floor, ignored, far)
  }

  /** Whether a wall, a fence or a trunk lies between a and b. */
  parts(ax: number, az: number, bx: number, bz: number, floor: string, ignored: string | null): boolean {
    return this.crossing(ax, az, bx, bz, floor, false, ignored) < 1
  }

  /**
   * Pushes a circle of radius `r` at `p` out of the colliders of a floor, changing `p`. Whose middle is inside a thing
   * is put beside it.
   */
  resolve<P extends { x: number; z: number }>(
    p: P,
    r: number,
    floor = '*',
    ignored: string | null = null,
  ): P {
    const { x, z } = p
    _start.x = x
    _start.z = z
    let shutIn = false
    let thing: ColliderOutline | null = null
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
            if ('pts' in record && inOutline(p, record)) {
              thing = record
              shutIn ||= inOutline(_start, record)
            }
            moved = push(p, r, record, ignored) || moved
          }
        }
      }
      if (!moved) break
    }
    if (!thing) return p
    const pushed = { x: p.x, z: p.z }
    p.x = x
    p.z = z
    // a fence may have pushed him into what stands close behind it
    if (this.free(p, r, floor, ignored, shutIn ? FAR : ASIDE)) return p
    Object.assign(p, pushed)
    if (inOutline(p, thing)) leaveOutline(p, r, thing)
    return p
  }

  /** How far one sees from a to b, 0 to 1, before the first wall that blocks the camera. */
  cast(ax: number, az: number, bx: number, bz: number, floor = '*'): number {
    return this.crossing(ax, az, bx, bz, floor, true, null)
  }

  private crossing(
    ax: number,
    az: number,
    bx: number,
    bz: number,
    floor: string,
    cam: boolean,
    ignored: string | null,
  ): number {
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
          if (!('tag' in record) || record.off || !onFloor(record.floor, floor)) continue
          if (cam ? !record.cam : record.tag && record.tag === ignored) continue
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

/** Metres from a point to what a collider takes up; below 0 within it. Of a solid box only the walls count. */
export function distanceTo(collider: SolidCollider, x: number, z: number): number {
  if (!('s' in collider))
    return (pointInPolygon(collider.pts, x, z) ? 0 : polygonEdgeDistance(collider.pts, x, z)) - collider.half
  if (!collider.s) return Math.hypot(x - collider.x, z - collider.z) - collider.r
  return distanceToSegment(x, z, collider.ax, collider.az, collider.bx, collider.bz) - collider.half
}

export function colliderBounds(collider: SolidCollider): Bounds {
  if ('s' in collider && collider.s) {
    const { ax, az, bx, bz, half } = collider
    return [
      Math.min(ax, bx) - half,
      Math.min(az, bz) - half,
      Math.max(ax, bx) + half,
      Math.max(az, bz) + half,
    ]
  }
  const { x, z, r } = collider
  const reach = 's' in collider ? r : r + collider.half
  return [x - reach, z - reach, x + reach, z + reach]
}

const _spot = { x: 0, z: 0 }
const _start = { x: 0, z: 0 }

/** Out of one collider; whether that moved the point. */
function push(p: { x: number; z: number }, r: number, record: Collider, ignored: string | null): boolean {
  if ('pts' in record) return leaveOutline(p, r, record)
  if ('b' in record) return leaveBox(p, r, record)
  if (!record.s) return leaveCircle(p, r, record)
  return (!record.tag || record.tag !== ignored) && leaveSegment(p, r, record)
}

function inOutline({ x, z }: { x: number; z: number }, { pts, x: cx, z: cz, r }: ColliderOutline): boolean {
  return (x - cx) ** 2 + (z - cz) ** 2 < r * r && pointInPolygon(pts, x, z)
}

/** Across its nearest side, from within too. */
function leaveOutline(p: { x: number; z: number }, r: number, outline: ColliderOutline): boolean {
  const { pts, half } = outline
  const reach = r + half
  if ((p.x - outline.x) ** 2 + (p.z - outline.z) ** 2 >= (outline.r + reach) ** 2) return false
  let least = Number.POSITIVE_INFINITY
  let nx = 0
  let nz = 0
  for (let i = 0, k = pts.length - 1; i < pts.length; k = i++) {
    const ax = pts[k][0]
    const az = pts[k][1]
    const ux = pts[i][0] - ax
    const uz = pts[i][1] - az
    const along = ((p.x - ax) * ux + (p.z - az) * uz) / (ux * ux + uz * uz || 1e-9)
    const t = Math.min(1, Math.max(0, along))
    const x = ax + t * ux
    const z = az + t * uz
    const squared = (p.x - x) ** 2 + (p.z - z) ** 2
    if (squared >= least) continue
    least = squared
    nx = x
    nz = z
  }
  if (!inOutline(p, outline)) return pushOff(p, nx, nz, reach, 1, 0)
  const depth = Math.sqrt(least) || 1e-9
  p.x = nx + ((nx - p.x) / depth) * (reach + CLEARANCE)
  p.z = nz + ((nz - p.z) / depth) * (reach + CLEARANCE)
  return true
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
