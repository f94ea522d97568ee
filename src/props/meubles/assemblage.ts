// How a piece of furniture is put together: parts are gathered and shaded in order, then merged by material.
// A piece stands on its origin and faces −z. A part's place in the list seeds its shading.

import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  Float32BufferAttribute,
  type Group,
  LatheGeometry,
  type Material,
  MeshBasicMaterial,
  Quaternion,
  Vector2,
  Vector3,
} from 'three'
import { mod } from '../../shared/maths'
import { type Generator, xorshift } from '../../shared/random'
import { toSoup } from '../../shared/soup'
import { UP } from '../../shared/space'
import type { ModelInfo } from '../../world/types'
import { bakeVertexShade, mergeByMaterial } from '../final'

export type Place = Vector3 | readonly [number, number, number]
/** Pairs of radius and height. */
export type LatheProfile = readonly (readonly [number, number])[]

export interface PartOptions {
  /** The shading rises from `dark` at `y0` to full at `y1`: 0.55, the floor and the builder's height. */
  y0?: number
  y1?: number
  dark?: number
  /** Factors on the texture coordinates. */
  uv?: readonly [number, number]
  tint?: readonly [number, number, number]
  /** Lights both faces alike. */
  two?: boolean
  /** Turns about the part's centre: x, then z, then y. A cylinder has no `ry`. */
  rx?: number
  ry?: number
  rz?: number
  /** A beam's radius at its end, and its sides. */
  r1?: number
  seg?: number
}

export class FurnitureBuilder {
  /** Parts of one material must carry the same attributes, and no index. */
  readonly parts: { geo: BufferGeometry; mat: Material }[] = []
  readonly R: Generator

  constructor(
    private readonly seed: number,
    private readonly height: number,
  ) {
    this.R = xorshift(seed)
  }

  /** Unlit and transparent parts keep their own attributes: a flame's colours are its phase and size. */
  add(geo: BufferGeometry, mat: Material, opts: PartOptions = {}): BufferGeometry {
    const { y0 = 0, y1 = this.height, dark = 0.55, uv, tint = [1, 1, 1], two = false } = opts
    const seed = this.parts.length * 11 + this.seed
    const part =
      mat instanceof MeshBasicMaterial || mat.transparent
        ? unshaded(geo, mat)
        : bakeVertexShade(geo, { y0, y1, dark, seed, uvScale: uv && [...uv], tint: [...tint], two })
    this.parts.push({ geo: part, mat })
    return geo
  }

  /** Unturned, (x, y, z) is the middle of its bottom face. */
  box(
    w: number,
    h: number,
    d: number,
    x: number,
    y: number,
    z: number,
    mat: Material,
    opts: PartOptions = {},
  ) {
    const geo = new BoxGeometry(w, h, d)
    if (opts.rx) geo.rotateX(opts.rx)
    if (opts.rz) geo.rotateZ(opts.rz)
    if (opts.ry) geo.rotateY(opts.ry)
    return this.add(geo.translate(x, y + h / 2, z), mat, opts)
  }

  /** Upright it stands on (x, y, z); tilted, that is its centre. */
  cyl(
    rBottom: number,
    rTop: number,
    h: number,
    seg: number,
    x: number,
    y: number,
    z: number,
    mat: Material,
    opts: PartOptions = {},
  ) {
    const geo = new CylinderGeometry(rTop, rBottom, h, seg)
    if (opts.rx) geo.rotateX(opts.rx)
    if (opts.rz) geo.rotateZ(opts.rz)
    return this.add(geo.translate(x, opts.rx || opts.rz ? y : y + h / 2, z), mat, opts)
  }

  beam(a: Place, b: Place, r: number, mat: Material, opts: PartOptions = {}) {
    return this.add(beamBetween(a, b, r, opts.r1, opts.seg), mat, opts)
  }
}

export function furnitureBuilder(seed: number, height = 2): FurnitureBuilder {
  return new FurnitureBuilder(seed, height)
}

export function finishFurniture(builder: FurnitureBuilder, name: string, info: ModelInfo): Group {
  const group = mergeByMaterial(builder.parts, name)
  group.userData.info = info
  return group
}

/** Which of `count` variants a map's number means: always a whole one from 0, whatever the file holds. */
export function variantOf(variant: number | undefined, count: number, absent = 0): number {
  return Number.isFinite(variant) ? mod(Math.floor(variant!), count) : absent
}

/** A capped cylinder with its foot at `a` and its head at `b`. */
export function beamBetween(a: Place, b: Place, rA: number, rB = rA, seg = 6): BufferGeometry {
  const length = vector(a).distanceTo(vector(b))
  return standBetween(new CylinderGeometry(rB, rA, length, seg), a, b)
}

/** Stretches a geometry that is centred along y until it reaches from `a` to `b`. */
export function stretchBetween<G extends BufferGeometry>(geo: G, a: Place, b: Place): G {
  const height = (geo as { parameters?: { height?: number } }).parameters?.height
  if (height) geo.scale(1, vector(a).distanceTo(vector(b)) / height, 1)
  return standBetween(geo, a, b)
}

export function furnitureLathe(points: LatheProfile, segments = 10): LatheGeometry {
  return new LatheGeometry(
    points.map(([r, y]) => new Vector2(r, y)),
    segments,
  )
}

/** A turned leg, post or baluster standing on the origin. */
export function turnedPost(h: number, r = 0.035): LatheGeometry {
  // biome-ignore format: a profile
  return furnitureLathe([
    [0.9 * r, 0], [1.1 * r, 0.03], [0.6 * r, 0.25 * h], [1.2 * r, 0.45 * h], [0.6 * r, 0.65 * h],
    [0.9 * r, 0.9 * h], [1.2 * r, h],
  ], 8)
}

function standBetween<G extends BufferGeometry>(geo: G, a: Place, b: Place): G {
  const foot = vector(a)
  const axis = vector(b).sub(foot)
  geo.translate(0, axis.length() / 2, 0)
  return geo
    .applyQuaternion(new Quaternion().setFromUnitVectors(UP, axis.normalize()))
    .translate(foot.x, foot.y, foot.z)
}

function vector([x, y, z]: Place): Vector3 {
  return new Vector3(x, y, z)
}

/** A material that reads vertex colours would draw a part without any black. */
function unshaded(geo: BufferGeometry, mat: Material): BufferGeometry {
  const part = toSoup(geo)
  if (mat.vertexColors && !part.hasAttribute('color')) {
    const white = new Float32Array(part.attributes.position.count * 3).fill(1)
    part.setAttribute('color', new Float32BufferAttribute(white, 3))
  }
  return part
}
