// What the camp's props are built with: the collector that shades their parts, a few shapes of their own, and the
// frame of an item that is fitted to the terrain.

import {
  BoxGeometry,
  type BufferGeometry,
  CatmullRomCurve3,
  Float32BufferAttribute,
  type Material,
  Matrix4,
  TubeGeometry,
  Vector3,
} from 'three'
import { DEGREES, ramp, TAU } from '../../shared/maths'
import type { MapItem, MapWorld, Point2 } from '../../world/types'
import { bakeVertexShade, displaceVertices, mergeByMaterial } from '../final'
import type { Part } from '../types'
import { block, cylinder, fanGeometry, type Place, unindexed, vector } from '../vehicules/formes'
import { type Collector, type Cuboid, collector, isUnlit, type Slot } from '../vehicules/kit'

const QUAD_UV = [0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1]

type Drum = [top: number, bottom: number, length: number, sides: number, x: number, y: number, z: number]

export interface LabBuilder<K extends string = never> extends Collector<K> {
  /** Turned about x, then z, then y. */
  box(...part: [...Cuboid, slot: Slot<K>, yaw?: number, pitch?: number, roll?: number]): void
  /** Turned about x, then z, then y. */
  cyl(...part: [...Drum, slot: Slot<K>, rx?: number, rz?: number, ry?: number]): void
  quad(a: Place, b: Place, c: Place, d: Place, slot: Slot<K>): void
}

/** The builder of a model whose table of materials `make` answers. */
export type BuilderOf<F extends () => object> = LabBuilder<keyof ReturnType<F> & string>

/** Opaque, lit parts are shaded from dark at the ground to full light at `top`. */
export function labBuilder<K extends string = never>(
  seed: number,
  top = 2,
  materials = {} as Record<K, Material>,
): LabBuilder<K> {
  const base = collector(materials, (geometry, material, index) =>
    material.transparent || isUnlit(material)
      ? unindexed(geometry)
      : bakeVertexShade(geometry, { y0: 0, y1: top, dark: 0.6, seed: seed + index }),
  )
  return {
    ...base,
    box: (w, h, d, x, y, z, slot, yaw = 0, pitch = 0, roll = 0) =>
      base.put(block(w, h, d).rotateX(pitch).rotateZ(roll).rotateY(yaw), x, y, z, slot),
    cyl: (r0, r1, length, sides, x, y, z, slot, rx = 0, rz = 0, ry = 0) =>
      base.put(cylinder([r0, r1], length, sides).rotateX(rx).rotateZ(rz).rotateY(ry), x, y, z, slot),
    quad: (a, b, c, d, slot) =>
      base.add(fanGeometry([a, b, c, d]).setAttribute('uv', new Float32BufferAttribute(QUAD_UV, 2)), slot),
  }
}

// ----------------------------------------------------------------------------------------------- shapes

/** Lays its y along `direction` and its x towards `up`, at `point`. */
export function orientGeometry(
  geometry: BufferGeometry,
  point: Place,
  direction: Place,
  up: Place,
): BufferGeometry {
  const y = vector(direction).normalize()
  const x = vector(up).projectOnPlane(y).normalize()
  return geometry.applyMatrix4(new Matrix4().makeBasis(x, y, x.clone().cross(y)).setPosition(vector(point)))
}

export function tubeAlong(
  points: readonly Place[],
  radius: number,
  sides = 4,
  segments = Math.max(6, 5 * points.length),
): BufferGeometry {
  return new TubeGeometry(new CatmullRomCurve3(points.map(vector)), segments, radius, sides)
}

/** Knurls a cylinder that lies along z: every other one of `n` sectors is pulled in. */
export function notchProfile(geometry: BufferGeometry, factor = 0.92, n = 24): BufferGeometry {
  return displaceVertices(geometry, v => {
    const odd = Math.round(Math.atan2(v.y, v.x) / (TAU / n)) % 2 !== 0
    if (odd && Math.hypot(v.x, v.y) >= 1e-4) v.set(v.x * factor, v.y * factor, v.z)
  })
}

/** Each triangle takes its texture coordinates from the side of a box that it faces most. */
export function boxProjectedUv(geometry: BufferGeometry, scale = 2): BufferGeometry {
  const projected = unindexed(geometry)
  const { position } = projected.attributes
  const uv: number[] = []
  for (let i = 0; i < position.count; i += 3) {
    const [a, b, c] = [i, i + 1, i + 2].map(k => new Vector3().fromBufferAttribute(position, k))
    const [nx, ny, nz] = c.clone().sub(b).cross(a.clone().sub(b)).toArray().map(Math.abs)
    const [u, v] = nx > ny && nx > nz ? (['z', 'y'] as const) : (['x', ny > nz ? 'z' : 'y'] as const)
    for (const corner of [a, b, c]) uv.push(corner[u] * scale, corner[v] * scale)
  }
  return projected.setAttribute('uv', new Float32BufferAttribute(uv, 2))
}

/** Lies on y = 0, tied at its +x end. */
export function sandbagGeometry(w: number, h: number, d: number): BufferGeometry {
  return displaceVertices(new BoxGeometry(w, h, d, 7, 2, 4), v => {
    const [along, up, across] = [v.x / (w / 2), v.y / (h / 2), v.z / (d / 2)]
    const tied = ramp((along - 0.7) / 0.3)
    const bulge = (1 - 0.45 * along ** 2) * (1 - 0.75 * across ** 2)
    v.z *= (1 - 0.72 * tied) * (0.92 + 0.08 * bulge)
    let y = ((up + 1) / 2) * h * bulge * (1 - 0.6 * tied)
    if (up > 0) {
      y *= 1 - 0.18 * Math.cos(2.2 * along) ** 2 * (1 - tied)
      y += 0.004 * Math.sin(37 * v.x + 23 * v.z) + 0.003 * Math.sin(13 * v.x - 41 * v.z)
    }
    v.y = Math.max(0, y)
  })
}

// --------------------------------------------------------------------------------------- on the terrain

/** An item's own frame on the map. Heights are the world's. */
/** Metres: the least drop that gets steps, and of each step; and how many there may be. */
interface StairRule {
  least: number
  rise: number
  tread: number
  most: number
}

/** `way` is the sign of z in which they lead. */
export interface Stairs {
  end: number
  way: number
  count: number
  drop: number
  run: number
}

export class Site {
  readonly yaw: number
  private readonly cos: number
  private readonly sin: number

  constructor(
    readonly world: MapWorld,
    readonly item: MapItem,
  ) {
    this.yaw = -(item.rot ?? 0) * DEGREES
    this.cos = Math.cos(this.yaw)
    this.sin = Math.sin(this.yaw)
  }

  at(lx: number, y: number, lz: number): Vector3 {
    const { item, cos, sin } = this
    return new Vector3(item.x + lx * cos + lz * sin, y, item.y - lx * sin + lz * cos)
  }

  xyz(lx: number, y: number, lz: number): [number, number, number] {
    return this.at(lx, y, lz).toArray()
  }

  ground(lx: number, lz: number): number {
    const { x, z } = this.at(lx, 0, lz)
    return this.world.heightAt(x, z)
  }

  onGround(lx: number, lift: number, lz: number): Vector3 {
    return this.at(lx, this.ground(lx, lz) + lift, lz)
  }

  highest(points: readonly Point2[]): number {
    return Math.max(...points.map(point => this.ground(...point)))
  }

  /** The frame's x of a point of the map. */
  across(x: number, z: number): number {
    return (x - this.item.x) * this.cos - (z - this.item.y) * this.sin
  }

  /** The frame's z of a point of the map. */
  along(x: number, z: number): number {
    return (x - this.item.x) * this.sin + (z - this.item.y) * this.cos
  }

  placement(y: number): Matrix4 {
    return new Matrix4().makeRotationY(this.yaw).setPosition(this.item.x, y, this.item.y)
  }

  /** Steps down along z from the edge `end` of a floor, as many as it takes to meet the ground that falls away. */
  stairs(floor: number, end: number, way: number, { least, rise, tread, most }: StairRule): Stairs {
    let count = 0
    let drop = floor - this.ground(0, end)
    while (count < most && drop > (count ? count * rise : least)) {
      count++
      drop = floor - this.ground(0, end + way * count * tread)
    }
    return { end, way, count, drop: Math.max(0, drop), run: count * tread }
  }

  /** A wall that stops walkers on every floor, and the camera unless it is low. */
  wall(x1: number, z1: number, x2: number, z2: number, half: number, low = false): void {
    const [a, b] = [this.at(x1, 0, z1), this.at(x2, 0, z2)]
    this.world.obstacles.seg(a.x, a.z, b.x, b.z, half, '*', null, !low)
  }

  /** Parts that stand in the world already, merged and credited to the item. */
  raise(parts: readonly Part[], name: string, pickable = false): void {
    for (const mesh of [...mergeByMaterial(parts, name).children]) {
      mesh.receiveShadow = true
      this.world.add(mesh, this.item, pickable)
    }
  }
}
