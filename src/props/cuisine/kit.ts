// What the kitchen adds to the furniture kit: shading that keeps round things round, soft blocks, groups of
// parts that are placed as one, and hooks. The room lies towards −z, the wall towards +z.

import { BoxGeometry, type BufferGeometry, Euler, type Material, Matrix4, Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import { bakeVertexShade } from '../final'
import type { FurnitureBuilder, PartOptions } from '../meubles/kit'
import type { ShadeOptions } from '../types'
import { ellipseRing, loftedTube, loftRings, softEdgeBox } from './formes'

const { cos, PI, sin } = Math

export interface KitchenOptions extends PartOptions {
  /** In a group: shaded by its own normals instead of in facets. */
  smooth?: boolean
}

export interface HookOptions {
  /** The wire's radius, and how far the lower bend hangs under the rail. */
  w?: number
  drop?: number
  /** The side along z on which it hangs. */
  dir?: number
  /** The lower bend's radius, and how far past the level it goes on. */
  b?: number
  tip?: number
  point?: boolean
}

/** Where a thing hangs: the middle of the wire at its lowest, and the wire's radius. */
export interface Hook {
  low: Vector3
  w: number
}

export const SMOOTH = { smooth: true }

export function bakeKitchenShade(
  geo: BufferGeometry,
  { flat = false, y1 = 2, dark = 0.55, ...shade }: ShadeOptions & { flat?: boolean } = {},
): BufferGeometry {
  if (!flat) geo.computeVertexNormals()
  return bakeVertexShade(geo, { ...shade, y1, dark, keepNormals: !flat })
}

/** Unlike the builder's own `add`, it shades transparent parts too. */
export function addSmoothPart(
  b: FurnitureBuilder,
  geo: BufferGeometry,
  mat: Material,
  opts: PartOptions = {},
): BufferGeometry {
  b.parts.push({
    geo: bakeKitchenShade(geo, { seed: 13 * b.parts.length + 7, uvScale: opts.uv, ...opts }),
    mat,
  })
  return geo
}

/** (x, y, z) is the middle of its bottom, about which it turns. Under 5 mm of radius its edges are sharp. */
export function addBlock(
  b: FurnitureBuilder,
  w: number,
  h: number,
  d: number,
  radius: number,
  x: number,
  y: number,
  z: number,
  mat: Material,
  opts: PartOptions = {},
): void {
  const { seg = 1, rx = 0, ry = 0, rz = 0 } = opts
  const geo = radius < 0.005 ? new BoxGeometry(w, h, d) : softEdgeBox(w, h, d, radius, seg)
  geo
    .translate(0, h / 2, 0)
    .rotateX(rx)
    .rotateZ(rz)
    .rotateY(ry)
  b.add(geo.translate(x, y, z), mat, opts)
}

/** Parts that are built about one origin, and shaded once they are in place. */
export class PartGroup {
  readonly list: { geo: BufferGeometry; mat: Material; opts: KitchenOptions }[] = []

  put(geo: BufferGeometry, mat: Material, opts: KitchenOptions = {}): BufferGeometry {
    this.list.push({ geo, mat, opts })
    return geo
  }

  place(b: FurnitureBuilder, matrix: Matrix4): void {
    for (const { geo, mat, opts } of this.list) {
      geo.applyMatrix4(matrix)
      if (opts.smooth) addSmoothPart(b, geo, mat, opts)
      else b.add(geo, mat, opts)
    }
  }
}

export function partGroup(): PartGroup {
  return new PartGroup()
}

/** What `fill` puts into a new group, placed by `matrix`. */
export function addPosed(b: FurnitureBuilder, matrix: Matrix4, fill: (group: PartGroup) => void): void {
  const group = partGroup()
  fill(group)
  group.place(b, matrix)
}

/** Rolled first, then pitched, then turned. */
export function poseMatrix(x: number, y: number, z: number, yaw = 0, pitch = 0, roll = 0): Matrix4 {
  return new Matrix4().makeRotationFromEuler(new Euler(pitch, yaw, roll, 'YXZ')).setPosition(x, y, z)
}

/** A wire S over a rail that runs along x through (x, y, z). */
export function addRailHook(
  builder: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  rail: number,
  mat: Material,
  opts: HookOptions = {},
): Hook {
  const { w = 0.0035, drop = 0.045, dir = -1, tip = 0.6, b: lower = rail + w, point = false } = opts
  const upper = rail + w
  const [lowY, lowZ] = [y - drop, z + dir * (upper - lower)]
  const path = [
    ...railArc(x, y, z, upper, dir, PI + 0.6, 0, 11),
    new Vector3(x, y - drop / 2, z + dir * upper),
    ...railArc(x, lowY, lowZ, lower, dir, 0, -PI - tip, 11),
  ]
  const radius = (t: number) => {
    if (point && t > 0.82) return (w * (1 - t)) / 0.18
    return t < 0.04 || t > 0.96 ? 0.6 * w : w
  }
  builder.add(loftedTube(path, radius, { n: 18, rad: 4 }), mat)
  return { low: new Vector3(x, lowY - lower, lowZ), w }
}

/** Points round a line along x. Angle 0 lies on the side `dir`, a quarter turn above. */
export function railArc(
  x: number,
  y: number,
  z: number,
  radius: number,
  dir: number,
  from: number,
  to: number,
  count: number,
): Vector3[] {
  return Array.from({ length: count }, (_, k) => {
    const a = lerp(from, to, k / (count - 1))
    return new Vector3(x, y + radius * sin(a), z + dir * radius * cos(a))
  })
}

/** A limb through level rings of height, radius along x, radius along z and offset along z, from the lowest. */
export function addRingLoft(
  group: PartGroup,
  x: number,
  z: number,
  rings: readonly (readonly number[])[],
  mat: Material,
  opts: {
    n?: number
    f?: (angle: number) => number
    capBottom?: boolean
    capMat?: Material
  } & PartOptions = {},
): void {
  const { n = 8, f, capBottom, capMat = mat, uv = [3, 4], y0 = 0, y1 = 3 } = opts
  const level = rings.map(([y, rx, rz, off = 0]) =>
    ellipseRing([x, y, z + off], [1, 0, 0], [0, 0, 1], rx, rz, n, f),
  )
  const { side, start } = loftRings(level, { start: capBottom })
  group.put(side, mat, { ...SMOOTH, y0, y1, uv })
  if (start) group.put(start, capMat, { ...SMOOTH, y0, y1 })
}
