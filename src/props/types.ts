// The records that the families of props exchange. Only types live here.
import type { BufferGeometry, Material } from 'three'
import type { Triple } from '../world/types'

/** A piece of a model, before the pieces are merged by material. */
export interface Part {
  geo: BufferGeometry
  mat: Material
}

export interface ShadeOptions {
  /** Heights between which the shade rises from `dark` to full. */
  y0?: number
  y1?: number
  dark?: number
  seed?: number
  tint?: Readonly<Triple>
  /** One factor, or one for u and one for v. */
  uvScale?: number | readonly [number, number] | null
  /** Lit alike from both sides, for leaves and cloth. */
  two?: boolean
  /** Shades by the normals that the geometry has, in place of flat ones. */
  keepNormals?: boolean
}

/** How a plant gives way to a body that walks through it. */
export type TrampleKind = 'herbe' | 'buisson'
