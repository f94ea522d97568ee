// The shapes that the village's props share, beside timber: tubes, sheets, decals, and the frames that place them.

import {
  BufferGeometry,
  CircleGeometry,
  CylinderGeometry,
  Euler,
  Float32BufferAttribute,
  IcosahedronGeometry,
  Matrix4,
  PlaneGeometry,
  Quaternion,
  type Shape,
  ShapeGeometry,
  SphereGeometry,
  Vector3,
} from 'three'
import { saturate, TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import { extrude, outline, type Point, type Profile } from '../../../shared/shapes'
import { UP } from '../../../shared/space'
import type { Triple } from '../../../world/types'
import { QUARTER, revolveProfile, taperBetween } from '../../accessoires/formes'
import { displaceVertices } from '../../final'

/** A point, as a vector or as its three numbers. */
export type Spot = Vector3 | readonly number[]
export type Circle = readonly [x: number, y: number, radius: number]

export const X_AXIS: Readonly<Triple> = [1, 0, 0]
export const Z_AXIS: Readonly<Triple> = [0, 0, 1]

const SPINDLE = [1, 1.213, 0.925, 1.037, 1.25, 1.037, 0.925, 1.213, 1]
/** Fewer would put every vertex on a zero of the wave. */
const SEGMENTS_A_WAVE = 4
// biome-ignore format: a profile
const TYRE_PROFILE: Profile = [
  [0.22, -0.07], [0.27, -0.094], [0.33, -0.09], [0.352, -0.07], [0.36, -0.035], [0.362, 0], [0.36, 0.035],
  [0.352, 0.07], [0.33, 0.09], [0.27, 0.094], [0.22, 0.07], [0.235, 0], [0.22, -0.07],
]

/** Always a new vector. */
export function vec(spot: Spot): Vector3 {
  return spot instanceof Vector3 ? spot.clone() : new Vector3(spot[0], spot[1], spot[2])
}

export function shifted(spot: Spot, dx: number, dy: number, dz: number): Vector3 {
  return vec(spot).add(new Vector3(dx, dy, dz))
}

export function times<T>(count: number, make: (k: number) => T): T[] {
  return Array.from({ length: count }, (_, k) => make(k))
}

/** One draw, even over a range of width `span` round zero. */
export function jitter(R: Generator, span: number): number {
  return (R() - 0.5) * span
}

/** Rolls about x, tips about z, turns about y, then moves. */
export function placeMatrix(rx: number, ry: number, rz: number, x = 0, y = 0, z = 0): Matrix4 {
  return new Matrix4().makeRotationFromEuler(new Euler(rx, ry, rz, 'YZX')).setPosition(x, y, z)
}

/** A frame at `point` whose y follows `direction` and whose z keeps near `ref`. */
export function alignMatrix(point: Spot, direction: Spot, ref: Spot = Z_AXIS, roll = 0): Matrix4 {
  const y = vec(direction).normalize()
  const z = vec(ref).projectOnPlane(y).normalize().applyAxisAngle(y, roll)
  return new Matrix4().makeBasis(y.clone().cross(z), y, z).setPosition(vec(point))
}

export function rawGeometry(positions: number[], uvs: number[]): BufferGeometry {
  return new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(positions, 3))
    .setAttribute('uv', new Float32BufferAttribute(uvs, 2))
}

/** Answers a function that appends a convex face of three or more corners, as a fan from its first. */
export function quadWriter(positions: number[], uvs: number[]) {
  return (corners: readonly Spot[], texels: readonly (readonly number[])[]): void => {
    for (let k = 1; k + 1 < corners.length; k++) {
      for (const i of [0, k, k + 1]) {
        positions.push(...corners[i])
        uvs.push(...texels[i])
      }
    }
  }
}

export type FaceWriter = ReturnType<typeof quadWriter>

/** The geometry of the faces that `write` gives. */
export function facesGeometry(write: (face: FaceWriter) => void): BufferGeometry {
  const [positions, uvs]: number[][] = [[], []]
  write(quadWriter(positions, uvs))
  return rawGeometry(positions, uvs)
}

export function unindexed(geometry: BufferGeometry): BufferGeometry {
  return geometry.index ? geometry.toNonIndexed() : geometry
}

/** Replaces each pair of texture coordinates by what `of` answers for it. */
export function remapUv(geometry: BufferGeometry, of: (u: number, v: number) => Point): BufferGeometry {
  const { uv } = geometry.attributes
  for (let i = 0; i < uv.count; i++) uv.setXY(i, ...of(uv.getX(i), uv.getY(i)))
  return geometry
}

export function lowestPoint(...geometries: BufferGeometry[]): number {
  for (const geometry of geometries) geometry.computeBoundingBox()
  return Math.min(...geometries.map(geometry => geometry.boundingBox!.min.y))
}

/** The coarsest round thing: a pebble, a knot, an ember. */
export function lump(radius: number): BufferGeometry {
  return new IcosahedronGeometry(radius, 0)
}

export function sleeve(top: number, bottom: number, height: number, sides: number): BufferGeometry {
  return new CylinderGeometry(top, bottom, height, sides, 1, true)
}

/** It faces up. */
export function flatDisc(radius: number, segments: number): BufferGeometry {
  return new CircleGeometry(radius, segments).rotateX(-QUARTER)
}

/** It faces up. */
export function flatPlane(w: number, d: number, columns = 1, rows = 1): BufferGeometry {
  return new PlaneGeometry(w, d, columns, rows).rotateX(-QUARTER)
}

/** The upper half of a sphere of radius 1. */
export function dome(columns: number, rows: number): BufferGeometry {
  return new SphereGeometry(1, columns, rows, 0, TAU, 0, QUARTER)
}

/** It faces +z. */
export function flatShape(points: Profile): BufferGeometry {
  return new ShapeGeometry(outline(points))
}

/** An outline with a thickness, centred on z. */
export function slab(points: Profile, thickness: number, holes: Profile[] = []): BufferGeometry {
  return extrude(points, -thickness / 2, thickness / 2, 0, holes)
}

export function beamGeometry(a: Spot, b: Spot, r0: number, r1 = r0, sides = 5): BufferGeometry {
  return taperBetween(vec(a).toArray(), vec(b).toArray(), r0, r1, sides)
}

export interface TubeOptions {
  /** Its section's first axis, as a part of the other. */
  flat?: number
  caps?: boolean
}

/** Along a polyline, twisting as little as it can. */
export function tubeGeometry(
  spots: readonly Spot[],
  radii: number | readonly number[],
  sides = 6,
  { flat = 1, caps = true }: TubeOptions = {},
): BufferGeometry {
  const points = spots.map(vec)
  const last = points.length - 1
  const tangents = points.map((_, k) =>
    vec(points[Math.min(last, k + 1)])
      .sub(points[Math.max(0, k - 1)])
      .normalize(),
  )
  const side = vec(Math.abs(tangents[0].y) >= 0.9 ? X_AXIS : UP)
  const rings = points.map((point, k) => {
    const radius = typeof radii === 'number' ? radii : radii[k]
    const across = vec(tangents[k]).cross(side.projectOnPlane(tangents[k]).normalize())
    return times(sides + 1, j =>
      vec(point)
        .addScaledVector(side, Math.cos((TAU * j) / sides) * radius * flat)
        .addScaledVector(across, Math.sin((TAU * j) / sides) * radius),
    )
  })
  const run = runningLengths(points)
  const texel = (k: number, j: number) => [j / sides, run[k] / (run[last] || 1)]
  return facesGeometry(face => {
    for (let k = 0; k < last; k++) {
      for (let j = 0; j < sides; j++) {
        face(
          [rings[k][j], rings[k][j + 1], rings[k + 1][j + 1], rings[k + 1][j]],
          [texel(k, j), texel(k, j + 1), texel(k + 1, j + 1), texel(k + 1, j)],
        )
      }
    }
    for (let j = 0; caps && j < sides; j++) {
      face(
        [points[0], rings[0][j + 1], rings[0][j]],
        times(3, () => [0.5, 0]),
      )
      face(
        [points[last], rings[last][j], rings[last][j + 1]],
        times(3, () => [0.5, 1]),
      )
    }
  })
}

function runningLengths(points: readonly Vector3[]): number[] {
  let total = 0
  return points.map((point, k) => (total += k ? point.distanceTo(points[k - 1]) : 0))
}

/** At the part `t` of a polyline's length. */
export function pointAlong(spots: readonly Spot[], t: number): Vector3 {
  const points = spots.map(vec)
  if (points.length === 1) return points[0]
  const run = runningLengths(points)
  const target = saturate(t) * run.at(-1)!
  const k = Math.max(
    1,
    run.findIndex(length => length >= target),
  )
  return points[k - 1].lerp(points[k], (target - run[k - 1]) / Math.max(1e-6, run[k] - run[k - 1]))
}

/** A chair's turned spindle. */
export function knobbedRod(a: Spot, b: Spot, r: number): BufferGeometry {
  return tubeGeometry(
    times(9, k => vec(a).lerp(vec(b), k / 8)),
    SPINDLE.map(swell => r * swell),
  )
}

export function corrugatedSheet(w: number, d: number, waves = 18, amp = 0.011): BufferGeometry {
  return displaceVertices(flatPlane(w, d, SEGMENTS_A_WAVE * waves), v =>
    v.setY(amp * Math.sin((v.x / w) * waves * TAU)),
  )
}

/** Straight sides `h` high under a half circle; `base` insets it all round. */
export function archShape(w: number, h: number, base = 0): Shape {
  const i = w / 2 - base
  const arc = times(
    11,
    (k): Point => [i * Math.cos((k * Math.PI) / 10), h + i * Math.sin((k * Math.PI) / 10)],
  )
  return outline([[-i, base], [i, base], ...arc])
}

/** Lying flat; its tread goes three times round. */
export function tyreGeometry(): BufferGeometry {
  return remapUv(revolveProfile(TYRE_PROFILE, 22), (u, v) => [3 * u, v])
}

/** Two millimetres off a surface. */
export function decalQuad(point: Spot, normal: Spot, w: number, h: number, roll = 0): BufferGeometry {
  return new PlaneGeometry(w, h)
    .rotateZ(roll)
    .applyQuaternion(new Quaternion().setFromUnitVectors(vec(Z_AXIS), vec(normal).normalize()))
    .translate(...vec(point).addScaledVector(vec(normal), 0.002).toArray())
}

/** The circle of radius `r` that rests on two others, left of the way from `a` to `b`. */
export function nestCircle(a: Circle, b: Circle, r: number): Circle {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]]
  const d = Math.hypot(dx, dy)
  const [ra, rb] = [a[2] + r, b[2] + r]
  const along = (ra * ra - rb * rb + d * d) / (2 * d)
  const off = Math.sqrt(Math.max(0, ra * ra - along * along))
  return [a[0] + (along * dx - off * dy) / d, a[1] + (along * dy + off * dx) / d, r]
}
