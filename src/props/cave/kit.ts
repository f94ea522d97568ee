// How a piece of the cellar is put together: as furniture is, but each part is handed back to be recoloured.

import {
  BufferAttribute,
  type BufferGeometry,
  Float32BufferAttribute,
  type Group,
  type Material,
  type Mesh,
  MeshBasicMaterial,
  Vector3,
} from 'three'
import { lerp, saturate, smoothstep } from '../../shared/maths'
import { lightByFace, toSoup } from '../../shared/soup'
import type { ModelInfo } from '../../world/types'
import { bakeVertexShade, SHADE_LIGHT_DIR } from '../final'
import { FurnitureBuilder, finishFurniture, type PartOptions } from '../meubles/kit'
import { useShadowTwins } from '../meubles/ombres'

export type Tone = readonly [number, number, number]

export interface CellarOptions extends PartOptions {
  /** Keeps its own colours and its smooth normals. */
  raw?: boolean
}

/** What lies flat on the floor lies this high. */
export const CELLAR_FLOOR_LIFT = 0.0045
export const RAW: CellarOptions = { raw: true }

const DUST: Tone = [0.13, 0.12, 0.11]
/** No living vertex strays farther from where it was built. */
const LIVING_REACH = 0.7

export class CellarBuilder extends FurnitureBuilder {
  constructor(
    private readonly shadeSeed: number,
    /** The shading of parts that ask for no other. */
    private readonly shading: PartOptions,
  ) {
    super(shadeSeed, 2)
  }

  /** Answers the geometry as it is stored. */
  override add(geo: BufferGeometry, mat: Material, opts: CellarOptions = {}): BufferGeometry {
    const seed = 7 * this.parts.length + this.shadeSeed
    const part =
      opts.raw || mat instanceof MeshBasicMaterial || mat.transparent
        ? rawGeometry(geo)
        : bakeVertexShade(geo, { ...this.shading, ...opts, seed, uvScale: opts.uv })
    this.parts.push({ geo: part, mat })
    return part
  }

  /** Keeps its smooth normals, and darkens towards `y0`. */
  addSmooth(geo: BufferGeometry, mat: Material, y0: number, y1: number, floorShade: number): BufferGeometry {
    return shadeByHeight(this.add(geo, mat, RAW), y0, y1, floorShade)
  }

  /** A liquid, whose colour `of` answers for the grey that the geometry came with. */
  addLiquid(geo: BufferGeometry, mat: Material, of: (grey: number) => Tone): void {
    recolorVertices(this.add(geo, mat, RAW), of)
  }
}

export function cellarBuilder(seed: number, height = 2): CellarBuilder {
  return new CellarBuilder(seed, { y1: height, dark: 0.55 })
}

export function finishCellarPiece(builder: CellarBuilder, name: string, info: ModelInfo): Group {
  const model = useShadowTwins(finishFurniture(builder, name, info))
  for (const mesh of model.children as Mesh<BufferGeometry, Material>[]) {
    mesh.castShadow = !mesh.material.transparent
    if (!mesh.customDepthMaterial) continue
    mesh.geometry.computeBoundingSphere()
    mesh.geometry.boundingSphere!.radius += LIVING_REACH
  }
  return model
}

/** `of` gets the red of each vertex, which is its shade while it is grey. */
export function recolorVertices(geo: BufferGeometry, of: (grey: number, i: number) => Tone): BufferGeometry {
  const { color } = geo.attributes
  for (let i = 0; i < color.count; i++) color.setXYZ(i, ...of(color.getX(i), i))
  return geo
}

/** Colours a shaded part, and greys what faces up. */
export function dustTint(geo: BufferGeometry, rgb: Tone, dust: number): BufferGeometry {
  return recolorVertices(geo, (shade, i) => {
    const settled = dust * smoothstep(0.2, 0.95, geo.attributes.normal.getY(i))
    const channel = (k: number) => shade * lerp(rgb[k], DUST[k], settled)
    return [channel(0), channel(1), channel(2)]
  })
}

/** Flat faces, each with the texture laid along the axis that it faces most. */
export function boxProjectUv(source: BufferGeometry, scale = 1): BufferGeometry {
  const geo = source.index ? toSoup(source) : source.clone()
  lightByFace(geo)
  const [p, n] = [geo.attributes.position.array, geo.attributes.normal.array]
  const uv = new Float32Array((2 * p.length) / 3)
  for (let i = 0, k = 0; i < p.length; i += 3) {
    const [nx, ny, nz] = [Math.abs(n[i]), Math.abs(n[i + 1]), Math.abs(n[i + 2])]
    const along = nx >= ny && nx >= nz
    uv[k++] = scale * p[along ? i + 2 : i]
    uv[k++] = scale * p[!along && ny >= nz ? i + 2 : i + 1]
  }
  return geo.setAttribute('uv', new BufferAttribute(uv, 2))
}

function shadeByHeight(geo: BufferGeometry, y0: number, y1: number, floorShade: number): BufferGeometry {
  const { position, normal } = geo.attributes
  const n = new Vector3()
  return recolorVertices(geo, (_, i) => {
    const lit = 0.72 + 0.38 * Math.max(0, n.fromBufferAttribute(normal, i).dot(SHADE_LIGHT_DIR))
    const grey = lit * lerp(floorShade, 1, saturate((position.getY(i) - y0) / (y1 - y0)) ** 0.8)
    return [grey, grey, grey]
  })
}

function rawGeometry(source: BufferGeometry): BufferGeometry {
  if (!source.attributes.normal) source.computeVertexNormals()
  const geo = toSoup(source)
  const { count } = geo.attributes.position
  geo.attributes.uv ??= new Float32BufferAttribute(2 * count, 2)
  geo.attributes.color ??= new Float32BufferAttribute(new Float32Array(3 * count).fill(1), 3)
  return geo
}
