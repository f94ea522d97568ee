// How a vehicle is put together: parts are collected in order, shaded once on the processor, and merged into one
// mesh for each material. The camp's equipment uses the same collector.

import {
  BufferAttribute,
  type BufferGeometry,
  Color,
  Euler,
  type Group,
  type Material,
  Matrix4,
  type Mesh,
  MeshBasicMaterial,
  Vector3,
} from 'three'
import { saturate } from '../../shared/maths'
import { rng } from '../../shared/random'
import type { ModelInfo } from '../../world/types'
import { mergeByMaterial, SHADE_LIGHT_DIR } from '../final'
import type { Part } from '../types'
import { block, type Place, roundedBoxShape, strutBetween, unindexed, withUv } from './formes'

/** Metres at which the baked shade reaches its full light. */
const SHADE_HEIGHT = { vehicle: 2.6, jeep: 2 }

const _normal = new Vector3()

/** Width, height, depth, and the centre's x, y, z. */
export type Cuboid = [w: number, h: number, d: number, x: number, y: number, z: number]
/** A material, or its name in the builder's own table. */
export type Slot<K extends string> = K | Material
/** Makes a placed geometry ready to be merged; `index` is its place in the list. */
export type Finish = (geometry: BufferGeometry, material: Material, index: number) => BufferGeometry

export interface Collector<K extends string> {
  parts: Part[]
  add(geometry: BufferGeometry, slot: Slot<K>): BufferGeometry
  put(geometry: BufferGeometry, x: number, y: number, z: number, slot: Slot<K>): void
  /** A chamfered box, leaning back by `lean`. */
  bevel(...part: [...Cuboid, slot: Slot<K>, inset: number, lean?: number]): void
  beam(a: Place, b: Place, radius: number, slot: Slot<K>, sides?: number): void
  /** What `build` adds is given in a frame that stands at `origin`, turned about x or about y. */
  within(origin: Place, turn: { pitch?: number; yaw?: number }, build: () => void): void
}

export interface VehicleBuilder<K extends string> extends Collector<K> {
  /** Turned about x, then y, then z. */
  box(...part: [...Cuboid, slot: Slot<K>, rx?: number, ry?: number, rz?: number]): void
}

export const isUnlit = (material: Material) => material instanceof MeshBasicMaterial

export function collector<K extends string>(materials: Record<K, Material>, finish: Finish): Collector<K> {
  const parts: Part[] = []
  const frames: Matrix4[] = []
  const add: Collector<K>['add'] = (geometry, slot) => {
    const mat = typeof slot === 'string' ? materials[slot] : slot
    for (const frame of frames) geometry.applyMatrix4(frame)
    parts.push({ geo: finish(geometry, mat, parts.length), mat })
    return geometry
  }
  return {
    parts,
    add,
    put: (geometry, x, y, z, slot) => add(geometry.translate(x, y, z), slot),
    bevel: (w, h, d, x, y, z, slot, inset, lean = 0) =>
      add(roundedBoxShape(w, h, d, inset).rotateX(lean).translate(x, y, z), slot),
    beam: (a, b, radius, slot, sides) => add(strutBetween(a, b, radius, sides), slot),
    within([x, y, z], { pitch = 0, yaw = 0 }, build) {
      frames.unshift(
        new Matrix4().makeRotationFromEuler(new Euler(pitch, yaw, 0, 'YXZ')).setPosition(x, y, z),
      )
      build()
      frames.shift()
    },
  }
}

/** Lamps and decals stay as they are; all else sinks by `drop`, and is shaded with `seed` plus its place. */
export function vehicleBuilder<K extends string>(
  seed: number,
  materials: Record<K, Material>,
  { shade = bakeVehicleShade, drop = 0 } = {},
): VehicleBuilder<K> {
  const base = collector(materials, (geometry, material, index) =>
    material.userData.decal || isUnlit(material)
      ? unindexed(geometry)
      : shade(geometry.translate(0, -drop, 0), seed + index),
  )
  return {
    ...base,
    box: (w, h, d, x, y, z, slot, rx = 0, ry = 0, rz = 0) =>
      base.put(block(w, h, d).rotateX(rx).rotateY(ry).rotateZ(rz), x, y, z, slot),
  }
}

export function bakeVehicleShade(geometry: BufferGeometry, seed: number): BufferGeometry {
  return bakeGrey(geometry, seed, SHADE_HEIGHT.vehicle)
}

export function jeepShade(geometry: BufferGeometry, seed: number): BufferGeometry {
  return bakeGrey(geometry, seed, SHADE_HEIGHT.jeep)
}

function bakeGrey(geometry: BufferGeometry, seed: number, top: number): BufferGeometry {
  const baked = withUv(unindexed(geometry))
  baked.computeVertexNormals()
  const { position, normal } = baked.attributes
  const random = rng(seed)
  const colours = new Float32Array(3 * position.count)
  for (let i = 0; i < position.count; i++) {
    const light = 0.72 + 0.38 * Math.max(0, _normal.fromBufferAttribute(normal, i).dot(SHADE_LIGHT_DIR))
    const height = 0.55 + 0.45 * saturate(position.getY(i) / top) ** 0.8
    colours.fill(light * height * (0.95 + 0.1 * random()), 3 * i, 3 * i + 3)
  }
  return baked.setAttribute('color', new BufferAttribute(colours, 3))
}

/** A lamp's lens: all lenses share one unlit material, and carry their colour in their vertices. */
export function flatColorGeometry(geometry: BufferGeometry, colour: string): BufferGeometry {
  const lens = withUv(unindexed(geometry))
  if (!lens.attributes.normal) lens.computeVertexNormals()
  const rgb = new Color(colour).toArray()
  const colours = Float32Array.from({ length: 3 * lens.attributes.position.count }, (_, i) => rgb[i % 3])
  return lens.setAttribute('color', new BufferAttribute(colours, 3))
}

/** Lamps, glass and stencils cast no shadow. */
export function vehicleMerge(parts: readonly Part[], name: string, info: ModelInfo): Group {
  return mergeModel(parts, name, info, material => !isUnlit(material) && !material.transparent)
}

/** The jeep's glass does cast one. */
export function jeepMerge(parts: readonly Part[], name: string, info: ModelInfo): Group {
  return mergeModel(parts, name, info, material => !isUnlit(material))
}

export function mergeModel(
  parts: readonly Part[],
  name: string,
  info: ModelInfo,
  castsShadow: (material: Material) => boolean = () => true,
): Group {
  const group = mergeByMaterial(parts, name)
  for (const mesh of group.children as Mesh[]) mesh.castShadow = castsShadow(mesh.material as Material)
  group.userData.info = info
  return group
}
