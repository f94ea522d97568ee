// The joiner's and the mason's shapes that the salon's furniture shares: chamfers, mouldings, reliefs, decals, chains.

import {
  type BufferGeometry,
  ExtrudeGeometry,
  Float32BufferAttribute,
  type Material,
  type Shape,
  ShapeGeometry,
  ShapeUtils,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three'
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js'
import { fract, TAU } from '../../shared/maths'
import { outline, type Profile } from '../../shared/shapes'
import { UP } from '../../shared/space'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  furnitureLathe,
  type LatheProfile,
  type PartOptions,
  type Place,
} from '../meubles/kit'
import {
  block,
  gridIndices,
  indexedGeometry,
  moveTo,
  orientAlong,
  pane,
  QUARTER,
  times,
  toward,
  vec,
} from '../meubles/solides'
import { mapUv } from '../vegetation/formes'

export type UvRect = readonly [x0: number, y0: number, w: number, h: number]

export interface StoneOptions extends PartOptions {
  /** Chamfer, jitter, tone, and metres to a tile of the texture. */
  r?: number
  j?: number
  t?: number
  s?: number
}

export function salonHash(a: number, b: number, c: number): number {
  return fract(Math.sin(127.1 * a + 311.7 * b + 74.7 * c) * 43758.5453)
}

/** Lays the texture on each triangle along the axis that it faces most, a tile to `scale` metres. Use the answer. */
export function salonBoxUv(source: BufferGeometry, scale = 1, du = 0, dv = 0): BufferGeometry {
  const geo = source.index ? source.toNonIndexed() : source
  const { position } = geo.attributes
  const uv: number[] = []
  for (let i = 0; i < position.count; i += 3) {
    const corners = times(3, k => new Vector3().fromBufferAttribute(position, i + k))
    const [a, b, c] = corners
    const [nx, ny, nz] = b.clone().sub(a).cross(c.clone().sub(a)).toArray().map(Math.abs)
    for (const { x, y, z } of corners) {
      const [u, v] = ny >= nx && ny >= nz ? [x, z] : nx >= nz ? [z, y] : [x, y]
      uv.push(u / scale + du, v / scale + dv)
    }
  }
  return geo.setAttribute('uv', new Float32BufferAttribute(uv, 2))
}

export function planarUv(geo: BufferGeometry, [x0, y0, w, h]: UvRect): BufferGeometry {
  return mapUv(geo, ({ x, y }) => [(x - x0) / w, (y - y0) / h])
}

export function pierced(shape: Shape, hole: Shape): Shape {
  shape.holes.push(hole)
  return shape
}

/** Its first point straight up. */
export function starPoints(n: number, outer: number, inner: number): Profile {
  return times(2 * n, s => {
    const [r, angle] = [s % 2 ? inner : outer, QUARTER + (s * Math.PI) / n]
    return [r * Math.cos(angle), r * Math.sin(angle)]
  })
}

/** From z = 0 to `depth`, and a chamfer beyond on every side. */
export function chamferedPlate(
  shape: Shape,
  depth: number,
  bevel: number,
  curveSegments = 8,
): BufferGeometry {
  return new ExtrudeGeometry(shape, {
    depth,
    curveSegments,
    bevelEnabled: bevel > 0,
    bevelThickness: bevel,
    bevelSize: bevel,
    bevelSegments: 1,
  })
}

/** A relief with its back at z = 0, which reads the right way round from the room. */
export function extrudeToRoom(
  shape: Shape,
  depth: number,
  bevel = 0.004,
  uvRect: UvRect | null = null,
  curveSegments = 8,
): BufferGeometry {
  const geo = chamferedPlate(shape, depth, bevel, curveSegments)
  return (uvRect ? planarUv(geo, uvRect) : geo).rotateY(Math.PI).translate(0, 0, -bevel)
}

export function chamferedBoxGeometry(w: number, h: number, d: number, chamfer: number): BufferGeometry {
  const r = Math.max(0.0001, Math.min(chamfer, Math.min(w, h, d) / 2 - 0.0001))
  const [x, y] = [w / 2 - r, h / 2 - r]
  // biome-ignore format: four corners
  const face = outline([[-x, -y], [x, -y], [x, y], [-x, y]])
  return chamferedPlate(face, Math.max(0.0001, d - 2 * r), r).translate(0, 0, r - d / 2)
}

/** Stands on (x, y, z). `seg` rounds its edges instead; `wuv` is the metres to a tile of its texture. */
export function addChamferedBox(
  b: FurnitureBuilder,
  [w, h, d]: Place,
  r: number,
  [x, y, z]: Place,
  mat: Material,
  opts: PartOptions & { wuv?: number } = {},
): void {
  const { seg = 1, rx = 0, ry = 0, rz = 0, wuv } = opts
  const geo = seg > 1 ? new RoundedBoxGeometry(w, h, d, seg, r) : chamferedBoxGeometry(w, h, d, r)
  geo
    .rotateX(rx)
    .rotateZ(rz)
    .rotateY(ry)
    .translate(x, y + h / 2, z)
  b.add(wuv ? salonBoxUv(geo, wuv) : geo, mat, opts)
}

/** A dressed stone standing on (x, y, z), never quite square nor of its neighbour's colour. */
export function addStoneBlock(
  b: FurnitureBuilder,
  [w, h, d]: Place,
  [x, y, z]: Place,
  mat: Material,
  opts: StoneOptions = {},
): void {
  const { r = 0.018, j = 0.006, s = 0.8, dark = 0.72, tint = [1, 1, 1], t = 0.84 + 0.26 * b.R(), y1 } = opts
  const stone = displaceVertices(chamferedBoxGeometry(w, h, d, r).translate(x, y + h / 2, z), p => {
    const shift = new Vector3(salonHash(p.x, p.y, p.z), salonHash(p.y, p.z, p.x), salonHash(p.z, p.x, p.y))
    p.addScaledVector(shift.subScalar(0.5), j)
  })
  b.add(salonBoxUv(stone, s, b.R(), b.R()), mat, {
    dark,
    y1,
    tint: [t * tint[0], t * (0.97 + 0.05 * b.R()) * tint[1], t * (0.92 + 0.08 * b.R()) * tint[2]],
  })
}

/** A board standing on (x, y, z), with a grain of its own. */
export function addPanelBox(
  b: FurnitureBuilder,
  [w, h, d]: Place,
  [x, y, z]: Place,
  mat: Material,
  scale = 0.45,
): void {
  b.add(salonBoxUv(block(w, h, d, [x, y + h / 2, z]), scale, b.R(), b.R()), mat)
}

/** Something turned on a lathe, standing on `at`. */
export function addTurned(
  b: FurnitureBuilder,
  profile: LatheProfile,
  sides: number,
  at: Place,
  mat: Material,
  opts?: PartOptions,
): void {
  b.add(moveTo(furnitureLathe(profile, sides), at), mat, opts)
}

/** The path of a moulding round the sides and the front of something that stands against a wall. */
export function roundFront(halfWidth: number, front: number, back: number): Profile {
  // biome-ignore format: a path
  return [[-halfWidth, back], [-halfWidth, front], [halfWidth, front], [halfWidth, back]]
}

/** A mitred moulding with capped ends. Its profile is (outward, up); its path (x, z). */
export function sweepProfile(profile: Profile, path: Profile, y0 = 0, uvScale = 1): BufferGeometry {
  const points = path.map(([x, z]) => new Vector3(x, y0, z))
  const legs = points.slice(1).map((point, k) => point.clone().sub(points[k]).normalize())
  const rings = points.map((point, k) => {
    const [before, after] = [legs[k - 1] ?? legs[k], legs[k] ?? legs[k - 1]].map(
      ({ x, z }) => new Vector3(z, 0, -x),
    )
    const mitre = after.add(before).normalize()
    return profile.map(([out, up]) => toward(point, mitre, out / mitre.dot(before)).setY(y0 + up))
  })
  const [along, across] = [path, profile].map(runningLengths)
  const [positions, uv]: number[][] = [[], []]
  for (const i of gridIndices(path.length, profile.length)) {
    const [k, j] = [Math.floor(i / profile.length), i % profile.length]
    positions.push(...rings[k][j])
    uv.push(along[k] / uvScale, across[j] / uvScale)
  }
  const last = legs.length - 1
  for (const { x, y, z } of [
    ...cap(profile, rings[0], legs[0].clone().negate()),
    ...cap(profile, rings[last + 1], legs[last]),
  ]) {
    positions.push(x, y, z)
    uv.push(x + z, y)
  }
  return indexedGeometry(positions, null, { uv })
}

/** Its lower edge at (x, y, z). */
export function addWallDecal(
  b: FurnitureBuilder,
  w: number,
  h: number,
  [x, y, z]: Place,
  mat: Material,
): void {
  b.add(pane(w, h, [x, y + h / 2, z]), mat)
}

/** The lower edge of its picture lies towards the wall. */
export function addFloorDecal(b: FurnitureBuilder, w: number, d: number, at: Place, mat: Material): void {
  b.add(pane(w, d, at, UP), mat)
}

export function addLinkChain(
  b: FurnitureBuilder,
  from: Place,
  to: Place,
  mat: Material,
  pitch = 0.019,
): void {
  const span = vec(to).sub(vec(from))
  const count = Math.max(2, Math.round(span.length() / pitch))
  for (let k = 0; k < count; k++) {
    const link = new TorusGeometry(0.0075, 0.0022, 3, 5).scale(1, 1.4, 1).rotateY((k % 2) * QUARTER)
    b.add(orientAlong(link, toward(from, span, (k + 0.5) / count), span), mat, { dark: 0.8 })
  }
}

function runningLengths(line: Profile): number[] {
  let sum = 0
  return line.map(([x, y], i) => (sum += i ? Math.hypot(x - line[i - 1][0], y - line[i - 1][1]) : 0))
}

function cap(profile: Profile, ring: Vector3[], outward: Vector3): Vector3[] {
  // the triangulation drops a last point that repeats the first
  return ShapeUtils.triangulateShape(
    profile.map(([x, y]) => new Vector2(x, y)),
    [],
  ).flatMap(face => {
    const [a, b, c] = face.map(j => ring[j])
    return b.clone().sub(a).cross(c.clone().sub(a)).dot(outward) < 0 ? [a, c, b] : [a, b, c]
  })
}

/** Every clock of the house stopped at 2:47. In turns of the hour hand and of the minute hand. */
export const STOPPED_AT = { hour: (2 + 47 / 60) / 12, minute: 47 / 60 }

/** A flat hand, drawn pointing up, as it is read from the room. */
export function clockHand(points: Profile, turns: number, at: Place): BufferGeometry {
  return moveTo(new ShapeGeometry(outline(points)).rotateZ(-TAU * turns).rotateY(Math.PI), at)
}
