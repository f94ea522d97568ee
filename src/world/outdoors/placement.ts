// How props stand on uneven ground: vehicles on their four wheels, crates on their lowest corner; and the outlines
// of a model where it meets the ground, and where one bumps into it.
import { type Matrix4, type Mesh, type Object3D, Vector3 } from 'three'
import { angleDelta, clamp, DEGREES, lerp, mod, TAU } from '../../shared/maths'
import { PROP_TILT_MAX, placementMatrix } from '../geo'
import type { CatalogEntry, MapWorld, ModelInfo } from '../types'
import { surfaceAt } from './roads'

/** A point of a frame turned by `yaw`, as an offset on the map. */
function turned(yaw: number, across: number, along: number): [number, number] {
  const c = Math.cos(yaw)
  const s = Math.sin(yaw)
  return [across * c + along * s, along * c - across * s]
}

export function wheeledPlacement(
  world: MapWorld,
  entry: CatalogEntry,
  x: number,
  z: number,
  yaw: number,
  scale: number,
  { front, rear, track }: NonNullable<ModelInfo['wheels']>,
): Matrix4 {
  const s = entry.scale * scale
  const under = (across: number, along: number) => {
    const [dx, dz] = turned(yaw, across * s, along * s)
    return surfaceAt(world, x + dx, z + dz)
  }
  const frontLeft = under(-track / 2, front)
  const frontRight = under(track / 2, front)
  const rearLeft = under(-track / 2, rear)
  const rearRight = under(track / 2, rear)
  const drop = (frontLeft + frontRight - rearLeft - rearRight) / 2
  const lean = (frontRight + rearRight - frontLeft - rearLeft) / 2
  const pitch = Math.asin(clamp(drop / ((rear - front) * s), -1, 1))
  const roll = Math.asin(clamp(lean / (track * s), -1, 1))
  const y = (frontLeft + frontRight + rearLeft + rearRight) / 4
  return placementMatrix(x, y, z, yaw + entry.rotY * DEGREES, s, s, s, pitch, roll)
}

const _up = new Vector3()

export function boxPlacement(
  world: MapWorld,
  entry: CatalogEntry,
  x: number,
  z: number,
  yaw: number,
  scale: number,
  [width, depth]: readonly [number, number],
): Matrix4 {
  const s = entry.scale * scale
  const u = ((width * scale) / 2) * 0.9
  const v = ((depth * scale) / 2) * 0.9
  const corners = [turned(yaw, -u, -v), turned(yaw, u, -v), turned(yaw, -u, v), turned(yaw, u, v)]
  const heights = corners.map(([dx, dz]) => surfaceAt(world, x + dx, z + dz))
  const [h0, h1, h2, h3] = heights
  const tilt = (rise: number, run: number) => clamp(Math.atan2(rise / 2, run), -PROP_TILT_MAX, PROP_TILT_MAX)
  const pitch = tilt(h0 + h1 - h2 - h3, 2 * v)
  const roll = tilt(h1 + h3 - h0 - h2, 2 * u)
  const placement = placementMatrix(x, 0, z, yaw + entry.rotY * DEGREES, s, s, s, pitch, roll)
  const up = _up.setFromMatrixColumn(placement, 1).normalize()
  // as low as the corner that would float most needs
  const y = Math.min(
    ...corners.map(([dx, dz], i) => heights[i] + (up.x * dx + up.z * dz) / Math.max(0.2, up.y)),
  )
  return placement.setPosition(x, y, z)
}

const _vertex = new Vector3()
const _whole = placementMatrix(0, 0, 0)

/** How far a placed model reaches from (cx, cz) in each sector of the compass where it meets the ground; or null. */
export function radialProfile(
  world: MapWorld,
  model: Object3D,
  placement: Matrix4,
  cx: number,
  cz: number,
  sectors = 24,
): number[] | null {
  const meshes = meshesOf(model)
  let top = Number.NEGATIVE_INFINITY
  for (const { geometry } of meshes) {
    if (!geometry.boundingBox) geometry.computeBoundingBox()
    top = Math.max(top, geometry.boundingBox!.max.y)
  }
  const tolerance = Math.max(0.08, 0.12 * top) * _vertex.setFromMatrixColumn(placement, 1).length()

  const radii: number[] = new Array(sectors).fill(0)
  let met = false
  for (const mesh of meshes) {
    _whole.multiplyMatrices(placement, mesh.matrixWorld)
    const { position } = mesh.geometry.attributes
    for (let i = 0; i < position.count; i++) {
      const { x, y, z } = _vertex.fromBufferAttribute(position, i).applyMatrix4(_whole)
      if (Math.abs(y - surfaceAt(world, x, z)) > tolerance) continue
      const sector = Math.floor(mod(Math.atan2(z - cz, x - cx) / TAU, 1) * sectors) % sectors
      radii[sector] = Math.max(radii[sector], Math.hypot(x - cx, z - cz))
      met = true
    }
  }
  if (!met) return null
  for (let pass = 0; pass < sectors; pass++) {
    for (let i = 0; i < sectors; i++) {
      if (radii[i] > 0) continue
      radii[i] = 0.98 * Math.max(radii[(i + 1) % sectors], radii[(i + sectors - 1) % sectors])
    }
  }
  return radii
}

/** Metres above the ground between which a body bumps into things: over what lies flat, and up to its head. */
const BODY_BAND = { low: 0.25, high: 2.1 }

/**
 * What one bumps into: how far a placed model reaches from (cx, cz) at the height of a body, along the middle of each
 * sector of the compass. 0 where it doesn't.
 */
export function bodyOutline(
  world: MapWorld,
  model: Object3D,
  placement: Matrix4,
  cx: number,
  cz: number,
  sectors = 24,
): number[] {
  const reaches: number[] = new Array(sectors).fill(0)
  for (const mesh of meshesOf(model)) {
    _whole.multiplyMatrices(placement, mesh.matrixWorld)
    const { index, attributes } = mesh.geometry
    const { position } = attributes
    const points: BandPoint[] = []
    for (let i = 0; i < position.count; i++) {
      const { x, y, z } = _vertex.fromBufferAttribute(position, i).applyMatrix4(_whole)
      points.push([x - cx, z - cz, y - surfaceAt(world, x, z)])
    }
    const corner = (i: number) => points[index ? index.getX(i) : i]
    const count = index?.count ?? position.count
    for (let i = 0; i + 2 < count; i += 3) {
      const cut = withinBand([corner(i), corner(i + 1), corner(i + 2)])
      for (const [k, point] of cut.entries()) extend(reaches, point, cut[(k + 1) % cut.length])
    }
  }
  return reaches
}

/** x and z from the middle, and the height above the ground. */
type BandPoint = readonly [x: number, z: number, height: number]

function withinBand(triangle: BandPoint[]): BandPoint[] {
  const { low, high } = BODY_BAND
  const [a, b, c] = triangle.map(([, , height]) => height)
  if (Math.max(a, b, c) < low || Math.min(a, b, c) > high) return []
  if (Math.min(a, b, c) >= low && Math.max(a, b, c) <= high) return triangle
  return clipped(clipped(triangle, low, 1), high, -1)
}

/** The part of a polygon above a height, or with −1 below it. */
function clipped(polygon: BandPoint[], limit: number, way: number): BandPoint[] {
  return polygon.flatMap((from, k) => {
    const to = polygon[(k + 1) % polygon.length]
    const [before, after] = [way * (from[2] - limit), way * (to[2] - limit)]
    const kept = before >= 0 ? [from] : []
    if (before >= 0 === after >= 0) return kept
    const t = before / (before - after)
    return [...kept, [lerp(from[0], to[0], t), lerp(from[1], to[1], t), limit]]
  })
}

/** Where the rays through the sectors' middles meet the line from `a` to `b`. */
function extend(reaches: number[], [ax, az]: BandPoint, [bx, bz]: BandPoint): void {
  const width = TAU / reaches.length
  const from = Math.atan2(az, ax)
  const turn = angleDelta(from, Math.atan2(bz, bx))
  const [first, last] = turn < 0 ? [from + turn, from] : [from, from + turn]
  for (let k = Math.ceil(first / width - 0.5); k <= last / width - 0.5; k++) {
    const [ux, uz] = [Math.cos((k + 0.5) * width), Math.sin((k + 0.5) * width)]
    const across = ux * (bz - az) - uz * (bx - ax)
    const far = Math.abs(across) < 1e-9 ? Math.hypot(ax, az) : (ax * (bz - az) - az * (bx - ax)) / across
    const sector = mod(k, reaches.length)
    reaches[sector] = Math.max(reaches[sector], far)
  }
}

function meshesOf(model: Object3D): Mesh[] {
  const meshes: Mesh[] = []
  model.updateMatrixWorld()
  model.traverse(object => {
    if ((object as Mesh).isMesh) meshes.push(object as Mesh)
  })
  return meshes
}
