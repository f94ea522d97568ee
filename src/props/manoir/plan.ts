// A room on the map: what stands on its storey, and its outline. Plain arithmetic, no scene.

import { distanceToSegment, pointInPolygon } from '../../shared/maths'
import type { InteriorFloor, MapItem, MapWorld, Point2 } from '../../world/types'

/** One side of a room, from its corner of the same index to the next. */
export interface Edge {
  start: Point2
  /** Unit direction, and unit normal into the room. */
  d: Point2
  n: Point2
  /** How far inside the edge the dressing lies. */
  off: number
}

export interface WallSegment {
  wall: MapItem
  a: Point2
  b: Point2
}

/** A smaller room that is drawn inside another one. It has a dressing of its own, and takes the other's place there. */
export interface InnerRoom {
  outline: Point2[]
  /** Metres above the floor up to which it does. */
  top: number
}

/** The dressing lies this far in front of the builder's walls. */
const CLEARANCE = 0.006
/** A small room may lie inside a large one: its dressing goes in front. */
const SMALL_ROOM = { area: 40, inset: 0.004 }
const WALL_REACH = 0.2
const WALL_THICKNESS = 0.15

export function storeyOf(item: MapItem): string {
  return item.floor ?? 'f0'
}

export function itemsOn(world: MapWorld, type: string, storey: string): MapItem[] {
  return world.map.items.filter(item => item.type === type && storeyOf(item) === storey)
}

export function roomsOn(world: MapWorld, storey: string): (MapItem & { pts: Point2[] })[] {
  return itemsOn(world, 'room', storey).filter(
    (room): room is MapItem & { pts: Point2[] } => (room.pts?.length ?? 0) >= 3,
  )
}

export function roomsWithin(
  world: MapWorld,
  storey: string,
  { height: walls }: InteriorFloor,
  polygon: readonly Point2[],
): InnerRoom[] {
  const area = Math.abs(signedArea(polygon))
  return roomsOn(world, storey).flatMap(({ pts, height = 0 }) => {
    const outline = cleanPolygon(pts)
    if (outline.length < 3 || Math.abs(signedArea(outline)) >= area) return []
    // a little off its walls: those that it shares with a neighbour lie on the edge of both
    const isInside = insetCorners(roomEdges(outline, [])).every(([x, y]) => pointInPolygon(polygon, x, y))
    return isInside ? { outline, top: Math.max(height, walls) } : []
  })
}

export function wallSegments(world: MapWorld, storey: string): WallSegment[] {
  return itemsOn(world, 'wall', storey).flatMap(wall => {
    const pts = wall.pts ?? []
    return pts.slice(1).map((b, i) => ({ wall, a: pts[i], b }))
  })
}

export function signedArea(polygon: readonly Point2[]): number {
  let twice = 0
  for (const [i, [x, y]] of polygon.entries()) {
    const [nextX, nextY] = polygon[(i + 1) % polygon.length]
    twice += x * nextY - nextX * y
  }
  return twice / 2
}

/** Without repeated points, and without the first one again at its end. */
export function cleanPolygon(points: readonly Point2[]): Point2[] {
  const same = (a: Point2, b: Point2) => a[0] === b[0] && a[1] === b[1]
  const polygon = points.filter((point, i) => i === 0 || !same(point, points[i - 1]))
  if (polygon.length > 1 && same(polygon[0], polygon.at(-1)!)) polygon.pop()
  return polygon
}

export function roomEdges(polygon: readonly Point2[], walls: readonly WallSegment[]): Edge[] {
  const area = signedArea(polygon)
  const turn = area > 0 ? 1 : -1
  const extra = Math.abs(area) < SMALL_ROOM.area ? SMALL_ROOM.inset : 0
  return polygon.map((start, i) => {
    const end = polygon[(i + 1) % polygon.length]
    const length = Math.hypot(end[0] - start[0], end[1] - start[1])
    const d: Point2 = [(end[0] - start[0]) / length, (end[1] - start[1]) / length]
    const half = halfThicknessAt((start[0] + end[0]) / 2, (start[1] + end[1]) / 2, walls)
    // two rooms that no wall parts meet without a slit; a storey that has no walls yet is dressed as if it had
    const open = half === null && walls.length > 0
    const off = open ? 0 : (half ?? WALL_THICKNESS) + CLEARANCE + extra
    return { start, d, n: [-d[1] * turn, d[0] * turn], off }
  })
}

/** Where the dressed faces of neighbouring sides meet. */
export function insetCorners(edges: readonly Edge[]): Point2[] {
  return edges.map((edge, i) => {
    const before = edges.at(i - 1)!
    const p = along(before.start, before.n, before.off)
    const q = along(edge.start, edge.n, edge.off)
    const cross = before.d[0] * edge.d[1] - before.d[1] * edge.d[0]
    if (Math.abs(cross) < 1e-6) return q
    return along(p, before.d, ((q[0] - p[0]) * edge.d[1] - (q[1] - p[1]) * edge.d[0]) / cross)
  })
}

export function along(from: Point2, axis: Point2, distance: number): Point2 {
  return [from[0] + axis[0] * distance, from[1] + axis[1] * distance]
}

/** How far `to` lies from `from`, measured along an axis. */
export function measure(from: Point2, to: Point2, axis: Point2): number {
  return (to[0] - from[0]) * axis[0] + (to[1] - from[1]) * axis[1]
}

/** Null where no wall stands. */
function halfThicknessAt(x: number, y: number, walls: readonly WallSegment[]): number | null {
  let nearest = WALL_REACH
  let half: number | null = null
  for (const { wall, a, b } of walls) {
    const distance = distanceToSegment(x, y, a[0], a[1], b[0], b[1])
    if (distance >= nearest) continue
    nearest = distance
    half = (wall.thickness || WALL_THICKNESS) / 2
  }
  return half
}
