// The ground of an exterior: its height at any point, its mesh, the sea, and what the handlers of areas and
// lines lay on it.
import {
  BufferAttribute,
  BufferGeometry,
  CatmullRomCurve3,
  Color,
  type ColorRepresentation,
  DoubleSide,
  Float32BufferAttribute,
  Line,
  LineBasicMaterial,
  type Material,
  Mesh,
  Vector3,
} from 'three'
import { clamp } from '../../shared/maths'
import { GROUND_COLORS, inBounds, pointInPolygon, pointsBounds } from '../geo'
import { GROUND_KINDS } from '../map-model'
import { BatchBuilder, materialForKind } from '../models/batch'
import { applyRetroSnap } from '../render/snap'
import { cellHash } from '../textures/tex'
import type { MapWorld, Point2, Terrain, WorldHit } from '../types'
import { surfaceAt } from './roads'

const DEFAULT_GROUND = '#4f6b34'
const FOREST_TINT = new Color('#2a2418')
const UNDERWATER_TINT = new Color('#1a2024')
const SKIRT_COLOR = '#2a2620'
/** Metres of ground for one repeat of a texture. */
const GROUND_REPEAT = 2.5
const WATER_REPEAT = 4
/** How far past the map's edge a ray that doesn't fall is followed. */
const RAY_MARGIN = 60
/** An unlimited ray ends here: one that is all but level, or points straight up, would go on for ever. */
const RAY_REACH = 10_000

/** The ground queries of an exterior. */
export function installGround(world: MapWorld): void {
  const terrain = world.map.terrain!
  const { step, cols, rows } = terrain
  const { height } = terrain

  // queries stay this side of the last column and row, so the four corners of a cell are always there
  const heightAt = (x: number, z: number): number => {
    const u = clamp(x / step, 0, cols - 1.0001)
    const v = clamp(z / step, 0, rows - 1.0001)
    const c = Math.floor(u)
    const r = Math.floor(v)
    const fu = u - c
    const fv = v - r
    const i = r * cols + c
    const h10 = height[i + 1] ?? 0
    const h01 = height[i + cols] ?? 0
    if (fu + fv <= 1) {
      const h00 = height[i] ?? 0
      return h00 + (h10 - h00) * fu + (h01 - h00) * fv
    }
    const h11 = height[i + cols + 1] ?? 0
    return h11 + (h01 - h11) * (1 - fu) + (h10 - h11) * (1 - fv)
  }

  world.heightAt = heightAt
  world.ground = heightAt
  world.walkAt = heightAt
  world.baseY = (item, x = item.x, z = item.y) => surfaceAt(world, x, z)
  world.normalAt = (x, z) =>
    new Vector3(
      heightAt(x - 0.5, z) - heightAt(x + 0.5, z),
      1,
      heightAt(x, z - 0.5) - heightAt(x, z + 0.5),
    ).normalize()
  world.rayGround = (origin, direction, max) => rayGround(world, origin, direction, max)
}

/** The relief and the skirts that hide its edge. */
export function buildTerrainMesh(world: MapWorld): Mesh {
  const { map } = world
  const terrain = map.terrain!
  const { step, cols, rows, ground } = terrain
  const kinds = map.grounds?.length ? map.grounds : GROUND_KINDS.map(kind => kind.id)
  const bases = kinds.map(kind => new Color(GROUND_COLORS.get(kind) ?? DEFAULT_GROUND))
  const forests = world.polys.filter(poly => poly.o.type === 'forest')

  const vertices = (cols - 1) * (rows - 1) * 6
  const positions = new Float32Array(vertices * 3)
  const normals = new Float32Array(vertices * 3)
  const colors = new Float32Array(vertices * 3)
  const shades = new Float32Array(vertices * 3)
  const uvs = new Float32Array(vertices * 2)
  const color = new Color()
  let lowest = Number.POSITIVE_INFINITY
  let v = 0

  const put = (x: number, y: number, z: number): void => {
    positions[v * 3] = x
    positions[v * 3 + 1] = y
    positions[v * 3 + 2] = z
    uvs[v * 2] = x / GROUND_REPEAT
    uvs[v * 2 + 1] = z / GROUND_REPEAT
    v++
  }

  for (let r = 0; r < rows - 1; r++) {
    for (let c = 0; c < cols - 1; c++) {
      const h00 = vertexHeight(terrain, c, r)
      const h10 = vertexHeight(terrain, c + 1, r)
      const h01 = vertexHeight(terrain, c, r + 1)
      const h11 = vertexHeight(terrain, c + 1, r + 1)
      lowest = Math.min(lowest, h00)

      const base = bases[ground?.[r * (cols - 1) + c] ?? 0] ?? bases[0]
      color.copy(base)
      const x = (c + 0.5) * step
      const z = (r + 0.5) * step
      if (forests.some(({ bb, pts }) => inBounds(bb, x, z) && pointInPolygon(pts, x, z))) {
        color.lerp(FOREST_TINT, 0.42)
      }
      const mean = (h00 + h10 + h01 + h11) / 4
      if (mean < world.waterLevel) {
        color.lerp(UNDERWATER_TINT, clamp(0.3 + (world.waterLevel - mean) * 0.25, 0.3, 0.85))
      }
      const slope = Math.max(Math.abs(h10 - h00), Math.abs(h01 - h00), Math.abs(h11 - h00)) / step
      color.multiplyScalar((0.9 + 0.2 * cellHash(c, r)) * (1 - Math.min(0.3, 0.3 * slope)) * 1.2)

      const x0 = c * step
      const z0 = r * step
      const x1 = x0 + step
      const z1 = z0 + step
      const first = v * 3
      put(x0, h00, z0)
      put(x0, h01, z1)
      put(x1, h10, z0)
      put(x1, h10, z0)
      put(x0, h01, z1)
      put(x1, h11, z1)
      flatNormal(normals, first, h00 - h10, step, h00 - h01)
      flatNormal(normals, first + 9, h01 - h11, step, h10 - h11)
      for (let k = first; k < first + 18; k += 3) {
        colors[k] = color.r
        colors[k + 1] = color.g
        colors[k + 2] = color.b
        shades[k] = color.r / Math.max(0.02, base.r)
        shades[k + 1] = color.g / Math.max(0.02, base.g)
        shades[k + 2] = color.b / Math.max(0.02, base.b)
      }
    }
  }

  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(positions, 3))
  geometry.setAttribute('normal', new BufferAttribute(normals, 3))
  geometry.setAttribute('uv', new BufferAttribute(uvs, 2))
  geometry.setAttribute('color', new BufferAttribute(colors, 3))
  geometry.setAttribute('shade', new BufferAttribute(shades, 3))
  const mesh = new Mesh(geometry, materialForKind('vc'))
  mesh.name = 'relief'
  world.group.add(mesh)
  world.terrain = mesh
  world.minH = lowest
  addSkirts(world, step)
  return mesh
}

/** One sheet over the whole map, when any of the ground lies below the water. */
export function buildSea(world: MapWorld): void {
  if (!(world.minH < world.waterLevel)) return
  const [w, d] = world.size
  const y = world.waterLevel
  const geometry = new BufferGeometry()
  const corners = [0, y, 0, 0, y, d, w, y, 0, w, y, d]
  geometry.setAttribute('position', new Float32BufferAttribute(corners, 3))
  geometry.setAttribute('normal', new Float32BufferAttribute([0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0], 3))
  const uvs = [0, 0, 0, d / WATER_REPEAT, w / WATER_REPEAT, 0, w / WATER_REPEAT, d / WATER_REPEAT]
  geometry.setAttribute('uv', new Float32BufferAttribute(uvs, 2))
  geometry.setIndex([0, 1, 2, 2, 1, 3])
  const sea = new Mesh(geometry, materialForKind('water'))
  sea.name = 'eau'
  sea.renderOrder = 1
  sea.userData.water = true
  world.group.add(sea)
  world.pick.push(sea)
}

/** The grid cells whose centres lie inside an outline, at ground height + lift; null when there are none. */
export function drapeCells(world: MapWorld, outline: readonly Point2[], lift: number): BufferGeometry | null {
  const { step, cols, rows } = world.map.terrain!
  const [minX, minZ, maxX, maxZ] = pointsBounds(outline)
  const positions: number[] = []
  const put = (x: number, z: number) => positions.push(x, world.heightAt(x, z) + lift, z)
  const lastColumn = Math.min(cols - 2, Math.ceil(maxX / step))
  const lastRow = Math.min(rows - 2, Math.ceil(maxZ / step))
  for (let r = Math.max(0, Math.floor(minZ / step)); r <= lastRow; r++) {
    for (let c = Math.max(0, Math.floor(minX / step)); c <= lastColumn; c++) {
      if (!pointInPolygon(outline, (c + 0.5) * step, (r + 0.5) * step)) continue
      const x0 = c * step
      const z0 = r * step
      const x1 = x0 + step
      const z1 = z0 + step
      put(x0, z0)
      put(x0, z1)
      put(x1, z0)
      put(x1, z0)
      put(x0, z1)
      put(x1, z1)
    }
  }
  if (!positions.length) return null
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new Float32BufferAttribute(positions, 3))
  return geometry
}

/** A line laid on the ground, or at a fixed height. */
export function outlineLine(
  world: MapWorld,
  points: readonly Point2[],
  lift: number,
  color: ColorRepresentation,
  closed = true,
  height: number | null = null,
): Line {
  const laid: Vector3[] = []
  const put = (x: number, z: number) => laid.push(new Vector3(x, (height ?? world.heightAt(x, z)) + lift, z))
  const path = closed ? [...points, points[0]] : points
  for (let i = 1; i < path.length; i++) {
    const [ax, az] = path[i - 1]
    const [bx, bz] = path[i]
    const pieces = Math.max(1, Math.ceil(Math.hypot(bx - ax, bz - az) / 1.5))
    for (let k = 0; k < pieces; k++) put(ax + ((bx - ax) * k) / pieces, az + ((bz - az) * k) / pieces)
  }
  const end = path[path.length - 1]
  put(end[0], end[1])
  const material = new LineBasicMaterial({ color, transparent: true, opacity: 0.7 })
  const line = new Line(new BufferGeometry().setFromPoints(laid), material)
  line.renderOrder = 2
  return line
}

/** Points of the cross-section of a ribbon, in half widths from its middle. */
const RIBBON_OFFSETS = [-1, -0.5, 0, 0.5, 1]

/** A strip laid on the ground along a path, and the points it was laid through. */
export function groundRibbon(
  world: MapWorld,
  points: readonly Point2[],
  width: number,
  lift: number,
  repeat: number,
): { geometry: BufferGeometry; samples: Vector3[] } {
  const samples = pathSamples(points)
  const positions: number[] = []
  const uvs: number[] = []
  const index: number[] = []
  const across = RIBBON_OFFSETS.length
  let travelled = 0
  samples.forEach((sample, i) => {
    const before = samples[Math.max(0, i - 1)]
    const after = samples[Math.min(samples.length - 1, i + 1)]
    const dx = after.x - before.x
    const dz = after.z - before.z
    const length = Math.hypot(dx, dz) || 1
    if (i) travelled += sample.distanceTo(before)
    RIBBON_OFFSETS.forEach((offset, j) => {
      const x = sample.x + ((dz / length) * offset * width) / 2
      const z = sample.z - ((dx / length) * offset * width) / 2
      positions.push(x, world.heightAt(x, z) + lift, z)
      uvs.push((offset + 1) / 2, travelled / repeat)
      if (!i || !j) return
      const d = i * across + j
      index.push(d - across - 1, d - 1, d - across, d - across, d - 1, d)
    })
  })
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new Float32BufferAttribute(positions, 3))
  geometry.setAttribute('uv', new Float32BufferAttribute(uvs, 2))
  geometry.setIndex(index)
  geometry.computeVertexNormals()
  return { geometry, samples }
}

function pathSamples(points: readonly Point2[]): Vector3[] {
  const flat = points.map(([x, z]) => new Vector3(x, 0, z))
  if (flat.length > 2) {
    const curve = new CatmullRomCurve3(flat, false, 'centripetal')
    return curve.getSpacedPoints(Math.max(2, Math.ceil(curve.getLength() / 0.9)))
  }
  const [a, b] = flat
  const pieces = Math.max(1, Math.ceil(a.distanceTo(b) / 0.9))
  return Array.from({ length: pieces + 1 }, (_, k) => a.clone().lerp(b, k / pieces))
}

function rayGround(world: MapWorld, origin: Vector3, direction: Vector3, max = 2000): WorldHit | null {
  const { heightAt } = world
  const [width, depth] = world.size
  const gapAt = (s: number) =>
    origin.y + direction.y * s - heightAt(origin.x + direction.x * s, origin.z + direction.z * s)
  let gap = gapAt(0)
  if (gap < 0) return null
  let s = 0
  while (s < Math.min(max, RAY_REACH)) {
    let above = s
    s += clamp(gap * 0.5, 0.25, 6)
    const x = origin.x + direction.x * s
    const z = origin.z + direction.z * s
    const outside = x < -RAY_MARGIN || z < -RAY_MARGIN || x > width + RAY_MARGIN || z > depth + RAY_MARGIN
    if (outside && direction.y >= 0) return null
    gap = gapAt(s)
    if (gap >= 0) continue
    let below = s
    for (let k = 0; k < 12; k++) {
      const middle = (above + below) / 2
      if (gapAt(middle) < 0) below = middle
      else above = middle
    }
    if (below > max) return null
    const point = origin.clone().addScaledVector(direction, below)
    if (!inBounds([0, 0, width, depth], point.x, point.z)) return null
    const normal = world.normalAt(point.x, point.z)
    return { point, normal, id: null, object: world.terrain, distance: below, terrain: true }
  }
  return null
}

function vertexHeight({ cols, rows, height }: Terrain, c: number, r: number): number {
  return height[clamp(r, 0, rows - 1) * cols + clamp(c, 0, cols - 1)] ?? 0
}

function flatNormal(normals: Float32Array, first: number, x: number, y: number, z: number): void {
  const length = Math.hypot(x, y, z)
  for (let k = first; k < first + 9; k += 3) {
    normals[k] = x / length
    normals[k + 1] = y / length
    normals[k + 2] = z / length
  }
}

/** Walls of earth from the edge of the map down, seen from both sides. */
function addSkirts(world: MapWorld, step: number): void {
  const [w, d] = world.size
  const bottom = world.minH - 6
  const batch = new BatchBuilder()
  const corners: Point2[] = [
    [0, 0],
    [w, 0],
    [w, d],
    [0, d],
  ]
  corners.forEach(([ax, az], i) => {
    const [bx, bz] = corners[(i + 1) % 4]
    const pieces = Math.ceil(Math.hypot(bx - ax, bz - az) / step)
    for (let k = 0; k < pieces; k++) {
      const x0 = ax + ((bx - ax) * k) / pieces
      const z0 = az + ((bz - az) * k) / pieces
      const x1 = ax + ((bx - ax) * (k + 1)) / pieces
      const z1 = az + ((bz - az) * (k + 1)) / pieces
      const quad = new BufferGeometry().setFromPoints([
        new Vector3(x0, world.heightAt(x0, z0), z0),
        new Vector3(x1, world.heightAt(x1, z1), z1),
        new Vector3(x0, bottom, z0),
        new Vector3(x1, bottom, z1),
      ])
      quad.setIndex([0, 1, 2, 2, 1, 3])
      batch.geo(quad, SKIRT_COLOR, 'dirt')
    }
  })
  const skirts = batch.flush('jupes')
  for (const mesh of skirts.children as Mesh[]) {
    const material = applyRetroSnap((mesh.material as Material).clone())
    material.side = DoubleSide
    mesh.material = material
  }
  world.group.add(skirts)
}
