// The solids that items are made of: turned, extruded, faceted, or a sheet with two faces. In metres.

import {
  BufferGeometry,
  Float32BufferAttribute,
  Path,
  Quaternion,
  Shape,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three'
import { lerp } from '../../../shared/maths'
import { lcg } from '../../../shared/random'
import { extrude, type Point, type Profile, type Ring } from '../../../shared/shapes'
import type { Deformer, Triple } from '../types'
import { ellipsePoints } from './outlines'

export { box as boxBetween, partMap as bboxMapper, rod as rodBetween } from '../../../shared/shapes'

/** How far a sheet is probed to find its normal. */
const PROBE = 0.0001
/** Offset along the axis and radius, for a ball of radius 1. */
// biome-ignore format: a profile
const BALL: Profile = [[-1, 0.3], [-0.7, 0.72], [-0.25, 0.97], [0.25, 0.97], [0.7, 0.72], [1, 0.3]]

const _point = new Vector3()

interface Lathe {
  n?: number
  /** A side faces +y, not a corner. */
  flat?: boolean
  /** Whether the first and the last ring are closed. */
  caps?: readonly [boolean, boolean]
}

/** Turned around x. Rings by growing x face outward; listed the other way they make a bore. */
export function latheGeometry(
  rings: readonly Ring[],
  { n = 8, y = 0, z = 0, flat = true, caps = [true, true] }: Lathe & { y?: number; z?: number } = {},
): BufferGeometry {
  const positions = rings.flatMap(([x, ry, rz = ry]) =>
    ellipsePoints(y, z, ry, n, flat ? Math.PI / n : 0, rz).flatMap(point => [x, ...point]),
  )
  const index: number[] = []
  const last = (rings.length - 1) * n
  for (let ring = 0; ring < last; ring += n) {
    for (let j = 0; j < n; j++) {
      const [a, b] = [ring + j, ring + ((j + 1) % n)]
      index.push(a, b, a + n, b, b + n, a + n)
    }
  }
  for (let j = 1; j + 1 < n; j++) {
    if (caps[0]) index.push(0, j + 1, j)
    if (caps[1]) index.push(last, last + j, last + j + 1)
  }
  return geometryOf(positions).setIndex(index)
}

/** Turned around any axis through `at`. */
export function latheAlong(
  rings: readonly Ring[],
  {
    n = 8,
    axe = 'y',
    at = [0, 0, 0],
    flat = false,
    caps,
  }: Lathe & { axe?: 'x' | 'y' | 'z'; at?: Triple } = {},
): BufferGeometry {
  const geometry = latheGeometry(rings, { n, flat, caps })
  if (axe === 'y') geometry.rotateZ(Math.PI / 2)
  if (axe === 'z') geometry.rotateY(-Math.PI / 2)
  return geometry.translate(...at)
}

/** The two rings of a plain cylinder. */
export function straight(from: number, to: number, radius: number, across = radius): Ring[] {
  return [
    [from, radius, across],
    [to, radius, across],
  ]
}

export function ballAt(radius: number, at: Triple, n = 10): BufferGeometry {
  return latheAlong(
    BALL.map(([z, r]) => [z * radius, r * radius]),
    { n, axe: 'z', at },
  )
}

export function torusPart(radius: number, tube: number, around = 12, section = 4): BufferGeometry {
  return new TorusGeometry(radius, tube, section, around)
}

/** Spans exactly z0 to z1; the walls follow the outline and the faces are inset by the bevel. */
export function extrudeOutline(
  outline: Profile,
  z0: number,
  z1: number,
  bevel = 0,
  holes: Profile[] = [],
): BufferGeometry {
  const vectors = (points: Profile) => points.map(([x, y]) => new Vector2(x, y))
  const shape = new Shape(vectors(outline))
  for (const hole of holes) shape.holes.push(new Path(vectors(hole)))
  return extrudeShape(shape, z0, z1, bevel, 1)
}

function extrudeShape(shape: Shape, z0: number, z1: number, bevel = 0, curveSegments = 3): BufferGeometry {
  const pairs = (points: Vector2[]) => points.map(({ x, y }): Point => [x, y])
  const { shape: outline, holes } = shape.extractPoints(curveSegments)
  return extrude(pairs(outline), z0, z1, Math.min(bevel, (z1 - z0) / 2.01), holes.map(pairs))
}

/** A profile of points (z, y), extruded `width` across x: a bent clip. */
export function extrudeAcross(profile: Profile, width: number, bevel: number): BufferGeometry {
  return extrudeOutline(profile, -width / 2, width / 2, bevel).rotateY(-Math.PI / 2)
}

export function chamferedSlab(
  x0: number,
  x1: number,
  y0: number,
  y1: number,
  z0: number,
  z1: number,
  c: number,
): BufferGeometry {
  // biome-ignore format: an outline
  const octagon: Profile = [
    [x0 + c, y0], [x1 - c, y0], [x1, y0 + c], [x1, y1 - c], [x1 - c, y1], [x0 + c, y1], [x0, y1 - c], [x0, y0 + c],
  ]
  return extrudeOutline(octagon, z0, z1, c)
}

/** A roof of facets over an outline, open below. `lift` raises the outline's points above `z`, on walls. */
export function facetedReliefAt(
  outline: Profile,
  z: number,
  height: number,
  lift: number | ((k: number) => number) = 0,
  apex: Point = [0, 0],
): BufferGeometry {
  const rim = outline.map(([x, y], k): Triple => [x, y, z + (typeof lift === 'number' ? lift : lift(k))])
  const area = edgesOf(rim).reduce((sum, [p, q]) => sum + p[0] * q[1] - q[0] * p[1], 0)
  if (area < 0) rim.reverse()
  const corners = edgesOf(rim).flatMap(([p, q]) => {
    const raised = Math.max(p[2], q[2]) > z + 1e-6
    return [[...apex, z + height], p, q, ...(raised ? wall(p, q, z) : [])]
  })
  return geometryOf(corners.flat())
}

/** The same as a closed solid, its apex over the origin; the heights are absolute. */
export function facetedRelief(
  outline: Profile,
  apex: number,
  rim: (k: number) => number,
  base = 0,
): BufferGeometry {
  const corners = edgesOf(outline.map(([x, y], k): Triple => [x, y, rim(k)])).flatMap(([p, q]) => [
    [0, 0, apex],
    p,
    q,
    ...wall(p, q, base),
    [0, 0, base],
    [q[0], q[1], base],
    [p[0], p[1], base],
  ])
  return geometryOf(corners.flat())
}

interface Sheet {
  ep?: number
  /** Keeps the cells at whose centre it is true. */
  garde?: (x: number, y: number) => boolean
  /** Closes the outline and the holes with strips as high as the sheet is thick. */
  chants?: boolean
}

/** A grid that faces +z, with a back `ep` behind it. */
export function sheetGeometry(
  x0: number,
  x1: number,
  y0: number,
  y1: number,
  columns: number,
  rows: number,
  deformer: Deformer | null = null,
  { ep = 0.0004, garde, chants = true }: Sheet = {},
): BufferGeometry {
  const xAt = (c: number) => lerp(x0, x1, c / columns)
  const yAt = (r: number) => lerp(y0, y1, r / rows)
  const grid = Array.from({ length: columns + 1 }, (_, c) =>
    Array.from({ length: rows + 1 }, (_, r) => sheetPoint(xAt(c), yAt(r), ep, deformer)),
  )
  const filled = (c: number, r: number) =>
    c >= 0 && r >= 0 && c < columns && r < rows && (!garde || garde(xAt(c + 0.5), yAt(r + 0.5)))
  const corners: Vector3[] = []
  for (let r = 0; r < rows; r++) {
    for (let c = 0; c < columns; c++) {
      if (!filled(c, r)) continue
      const cell = [grid[c][r], grid[c + 1][r], grid[c + 1][r + 1], grid[c][r + 1]]
      corners.push(
        ...[0, 1, 2, 0, 2, 3].map(k => cell[k].front),
        ...[0, 2, 1, 0, 3, 2].map(k => cell[k].back),
      )
      if (!chants) continue
      const neighbours = [filled(c, r - 1), filled(c + 1, r), filled(c, r + 1), filled(c - 1, r)]
      edgesOf(cell).forEach(([p, q], side) => {
        if (!neighbours[side]) corners.push(p.back, q.back, q.front, p.back, q.front, p.front)
      })
    }
  }
  return new BufferGeometry().setFromPoints(corners)
}

export function deformPositions(geometry: BufferGeometry, deformer: Deformer): BufferGeometry {
  const { position } = geometry.attributes
  for (let i = 0; i < position.count; i++) {
    deformer(_point.fromBufferAttribute(position, i))
    position.setXYZ(i, _point.x, _point.y, _point.z)
  }
  position.needsUpdate = true
  return geometry
}

/** Makes a forged thing uneven. Corners that coincide move together, so no crack opens. */
export function jitterVertices(geometry: BufferGeometry, amplitude: number, seed = 1): BufferGeometry {
  const random = lcg(seed)
  const draw = () => (random() - 0.5) * 2 * amplitude
  const offsets = new Map<string, Vector3>()
  return deformPositions(geometry, p => {
    // Rounded to numbers, since the seam of a ring lies at ±0 and a text would tell the two apart.
    const place = p
      .toArray()
      .map(x => Math.round(x * 1e5))
      .join()
    if (!offsets.has(place)) offsets.set(place, new Vector3(draw(), draw(), draw()))
    p.add(offsets.get(place)!)
  })
}

/** Lays what was built along +x from the origin so that it starts at `from` and points at `to`. */
export function orientAlong(geometry: BufferGeometry, from: Triple, to: Triple, roll = 0): BufferGeometry {
  if (roll) geometry.rotateX(roll)
  const direction = new Vector3(...to).sub(new Vector3(...from)).normalize()
  if (direction.x < 0 && direction.y === 0 && direction.z === 0) geometry.rotateY(Math.PI)
  else geometry.applyQuaternion(new Quaternion().setFromUnitVectors(new Vector3(1, 0, 0), direction))
  return geometry.translate(...from)
}

function sheetPoint(x: number, y: number, thickness: number, deformer: Deformer | null) {
  const [front, right, above] = [
    new Vector3(x, y, 0),
    new Vector3(x + PROBE, y, 0),
    new Vector3(x, y + PROBE, 0),
  ]
  if (deformer) for (const p of [front, right, above]) deformer(p)
  const normal = right.sub(front).cross(above.sub(front))
  // Where the deformer presses the sheet onto a line, the probes tell no direction.
  if (normal.lengthSq() === 0) normal.set(0, 0, 1)
  return { front, back: front.clone().addScaledVector(normal.normalize(), -thickness) }
}

function edgesOf<T>(loop: readonly T[]): [T, T][] {
  return loop.map((p, i) => [p, loop[(i + 1) % loop.length]])
}

/** Two triangles from the edge down to `z`. */
function wall(p: Triple, q: Triple, z: number): Triple[] {
  const foot: Triple = [p[0], p[1], z]
  return [foot, [q[0], q[1], z], q, foot, q, p]
}

function geometryOf(positions: number[]): BufferGeometry {
  return new BufferGeometry().setAttribute('position', new Float32BufferAttribute(positions, 3))
}
