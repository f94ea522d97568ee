// Geometry on the map's plane, in metres: polygons, rotated rectangles, buildings and the interiors drawn
// for them, and the matrices that place models. Used by the builders, the engine and the tools.

import { Euler, Matrix4, Quaternion, Vector3 } from 'three'
import { DEGREES, distanceToSegment, pointInPolygon } from '../shared/maths'
import { GROUND_KINDS } from './map-model'
import type { Bounds, CatalogEntry, CatalogModel, Point2, RotatedRect } from './types'

/** By ground kind. */
export const GROUND_COLORS: ReadonlyMap<string, string> = new Map(
  GROUND_KINDS.map(ground => [ground.id, ground.color]),
)
/** Fences and fallen trunks up to this height can be vaulted. */
export const FENCE_JUMP_MAX = 1.15
/** Fences that block the camera when they are too high to vault. */
export const CAMERA_BLOCKING_FENCES: ReadonlySet<string> = new Set(['palissade', 'muret de pierre', 'haie'])
/** Most fixed lights of a world; with more requests the light pool takes over. */
export const LIGHT_POOL_SIZE = 14
/** Largest pitch or roll of a prop that follows the terrain, radians. */
export const PROP_TILT_MAX = 0.17

/** Width of the strip that an interior map keeps around its building. */
const INTERIOR_MARGIN = 2

export { pointInPolygon }
export const insidePolygon = pointInPolygon

export function segmentDistance(x: number, y: number, a: Point2, b: Point2): number {
  return distanceToSegment(x, y, a[0], a[1], b[0], b[1])
}

export function polylineDistance(polyline: readonly Point2[], x: number, y: number): number {
  let nearest = Number.POSITIVE_INFINITY
  for (let i = 1; i < polyline.length; i++) {
    nearest = Math.min(nearest, segmentDistance(x, y, polyline[i - 1], polyline[i]))
  }
  return nearest
}

export function polygonEdgeDistance(polygon: readonly Point2[], x: number, y: number): number {
  let nearest = Number.POSITIVE_INFINITY
  for (let i = 0; i < polygon.length; i++) {
    nearest = Math.min(nearest, segmentDistance(x, y, polygon[i], polygon[(i + 1) % polygon.length]))
  }
  return nearest
}

export function polygonOverlapsRect(
  polygon: readonly Point2[],
  x0: number,
  y0: number,
  x1: number,
  y1: number,
): boolean {
  if (polygon.some(([x, y]) => x > x0 && x < x1 && y > y0 && y < y1)) return true
  if (pointInPolygon(polygon, (x0 + x1) / 2, (y0 + y1) / 2)) return true
  const corners: Point2[] = [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ]
  if (corners.some(([x, y]) => pointInPolygon(polygon, x, y))) return true
  return polygon.some((a, i) => {
    const b = polygon[(i + 1) % polygon.length]
    return corners.some((c, k) => segmentsCross(a, b, c, corners[(k + 1) % 4]))
  })
}

export function centroid(points: readonly Point2[]): Point2 {
  let x = 0
  let y = 0
  for (const point of points) {
    x += point[0]
    y += point[1]
  }
  return [x / points.length, y / points.length]
}

/** The corners of the tightest outline without a dent. */
export function convexHull(points: readonly Point2[]): Point2[] {
  const sorted = points.toSorted(([ax, ay], [bx, by]) => ax - bx || ay - by)
  const half = (list: readonly Point2[]) => {
    const side: Point2[] = []
    for (const p of list) {
      while (side.length > 1 && turn(side.at(-2)!, side.at(-1)!, p) <= 0) side.pop()
      side.push(p)
    }
    return side.slice(0, -1)
  }
  const hull = [...half(sorted), ...half(sorted.toReversed())]
  return hull.length ? hull : sorted.slice(0, 1)
}

function turn([ax, ay]: Point2, [bx, by]: Point2, [cx, cy]: Point2): number {
  return (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
}

export function pointsBounds(points: readonly Point2[]): Bounds {
  const bounds: Bounds = [
    Number.POSITIVE_INFINITY,
    Number.POSITIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
  ]
  for (const [x, y] of points) {
    if (x < bounds[0]) bounds[0] = x
    if (y < bounds[1]) bounds[1] = y
    if (x > bounds[2]) bounds[2] = x
    if (y > bounds[3]) bounds[3] = y
  }
  return bounds
}

export function inBounds(bounds: Bounds, x: number, y: number, margin = 0): boolean {
  return (
    x >= bounds[0] - margin && y >= bounds[1] - margin && x <= bounds[2] + margin && y <= bounds[3] + margin
  )
}

/** Corners of a rectangle item, from (−w/2, −d/2) round to (−w/2, d/2) of its own frame. */
export function rectCorners(item: RotatedRect): Point2[] {
  const w = (item.w ?? 0) / 2
  const d = (item.d ?? 0) / 2
  return [
    fromBuildingLocal(item, -w, -d),
    fromBuildingLocal(item, w, -d),
    fromBuildingLocal(item, w, d),
    fromBuildingLocal(item, -w, d),
  ]
}

/** A map point in the frame of a building, or of any rectangle, centred on it. */
export function toBuildingLocal(building: RotatedRect, x: number, y: number): Point2 {
  const angle = (building.rot ?? 0) * DEGREES
  const dx = x - building.x
  const dy = y - building.y
  return [dx * Math.cos(angle) + dy * Math.sin(angle), -dx * Math.sin(angle) + dy * Math.cos(angle)]
}

export function fromBuildingLocal(building: RotatedRect, u: number, v: number): Point2 {
  const angle = (building.rot ?? 0) * DEGREES
  return [
    building.x + u * Math.cos(angle) - v * Math.sin(angle),
    building.y + u * Math.sin(angle) + v * Math.cos(angle),
  ]
}

/** A point of the interior map drawn for a building, on the exterior map that holds the building. */
export function interiorToExterior(building: RotatedRect, u: number, v: number): Point2 {
  return fromBuildingLocal(
    building,
    u - INTERIOR_MARGIN - (building.w ?? 0) / 2,
    v - INTERIOR_MARGIN - (building.d ?? 0) / 2,
  )
}

export function exteriorToInterior(building: RotatedRect, x: number, y: number): Point2 {
  const [u, v] = toBuildingLocal(building, x, y)
  return [u + INTERIOR_MARGIN + (building.w ?? 0) / 2, v + INTERIOR_MARGIN + (building.d ?? 0) / 2]
}

const _position = new Vector3()
const _turn = new Quaternion()
const _angles = new Euler()
const _scale = new Vector3()

/** A new matrix: yaw, then pitch, then roll. One scale alone is uniform. */
export function placementMatrix(
  x: number,
  y: number,
  z: number,
  yaw = 0,
  sx = 1,
  sy = sx,
  sz = sx,
  pitch = 0,
  roll = 0,
): Matrix4 {
  _turn.setFromEuler(_angles.set(pitch, yaw, roll, 'YXZ'))
  return new Matrix4().compose(_position.set(x, y, z), _turn, _scale.set(sx, sy, sz))
}

/** Stands a catalogue model at a point, with the scale, offset and turn of its entry. */
export function catalogPlacement(
  entry: Partial<CatalogEntry>,
  x: number,
  y: number,
  z: number,
  yaw: number,
  scale = 1,
): Matrix4 {
  const [ox, oy, oz] = entry.offset ?? [0, 0, 0]
  return placementMatrix(
    x + ox * Math.cos(yaw) + oz * Math.sin(yaw),
    y + oy,
    z - ox * Math.sin(yaw) + oz * Math.cos(yaw),
    yaw + (entry.rotY ?? 0) * DEGREES,
    (entry.scale ?? 1) * scale,
  )
}

/**
 * Stretches a catalogue model over a width × depth footprint turned by `yaw`. Without a height the model
 * keeps its own; `vertical` multiplies it. A model whose entry turns it by a quarter fills the same box. A flat
 * one, such as a pane, keeps the side that it lacks.
 */
export function fitModelToBox(
  model: CatalogModel,
  x: number,
  y: number,
  z: number,
  yaw: number,
  width: number,
  depth: number,
  height: number | null = null,
  vertical = 1,
): Matrix4 {
  const { size, entry } = model
  const rotY = entry.rotY ?? 0
  const quarter = Math.abs(Math.round(rotY / 90)) % 2 === 1
  const sy = height === null ? (entry.scale ?? 1) : height / (size.y || 1)
  return placementMatrix(
    x,
    y,
    z,
    yaw + rotY * DEGREES,
    (quarter ? depth : width) / (size.x || 1),
    sy * vertical,
    (quarter ? width : depth) / (size.z || 1),
  )
}

function segmentsCross(a: Point2, b: Point2, c: Point2, d: Point2): boolean {
  return side(a, b, c) !== side(a, b, d) && side(c, d, a) !== side(c, d, b)
}

/** −1, 0 or 1: on which side of a→b the point lies. */
function side(a: Point2, b: Point2, point: Point2): number {
  return Math.sign((b[0] - a[0]) * (point[1] - a[1]) - (b[1] - a[1]) * (point[0] - a[0]))
}

/** "x,y" of the map, as its items write it; metres above the ground and metres across may follow. */
export function placeOf(text: string): { x: number; z: number; high?: number; size?: number } | null {
  const [x, z, high, size] = text.split(',').map(Number.parseFloat)
  if (!Number.isFinite(x) || !Number.isFinite(z)) return null
  return { x, z, ...(Number.isFinite(high) && { high }), ...(size > 0 && { size }) }
}

/** What each page of a text shows: places between bars. An empty one keeps what is shown. */
export function shownPlaces(montre = ''): ReturnType<typeof placeOf>[] {
  return montre.split('|').map(placeOf)
}
