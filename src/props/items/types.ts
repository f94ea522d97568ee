// The records that the item kit, the item builders and the inventory exchange.

import type { BufferGeometry, Group, Material, Matrix4, Quaternion, Vector3 } from 'three'

export type Triple = readonly [number, number, number]
/** Channels of 0 to 255; they may be fractional or out of range until they are painted. */
export type Rgb = Triple
/** Channels, or "#rrggbb". */
export type Colour = Rgb | string
export type Noise = (u: number, v: number) => number
/** A pixel's colour by its place in its region: as fractions from the top left, and in pixels. */
export type Painter = (u: number, v: number, col: number, row: number) => Colour
/** Moves one vertex in place. */
export type Deformer = (p: Vector3) => void

export interface Palette {
  dark: Colour
  mid: Colour
  light: Colour
  hi?: Colour
}

/** Where a triangle looks: +z, −z, +y, −y, +x, −x. */
export type Facing = 'R' | 'L' | 'top' | 'bot' | 'front' | 'back'

/** The atlas region for each facing. `end` stands in for `front` and `back`, `side` for all. */
export interface RegionMap extends Partial<Record<Facing | 'side' | 'end', string>> {
  /** For a box that stands along z: its walls take the depth as their pictures' height. */
  murs?: boolean
}

export interface ItemPart {
  /** A plain list of triangles, with positions and texture coordinates only. */
  geo: BufferGeometry
  reg: RegionMap
  /** The axis that all triangles are projected along; null lets each take the one it faces most. */
  proj: 'x' | 'y' | 'z' | null
  /** Applied after the texturing, in their order, so that the picture bends with the part. */
  D?: Deformer[]
  /** Applied last. */
  M?: Matrix4
}

/** Names an item's model and its icon. */
export type ItemKey = string
export type WeaponId = 'pistol' | 'shotgun' | 'rifle'

/** How a model is obtained: a gun, a builder or a file. */
export type ItemReference =
  | { cle: ItemKey; arme: WeaponId; code?: undefined; url?: undefined }
  | { cle: ItemKey; code: ItemKey; arme?: undefined; url?: undefined }
  | { cle: ItemKey; url: string; arme?: undefined; code?: undefined }

/** An item in its rest pose on y = 0. There is one for each key on the page: clone it before showing it. */
export interface InventoryItemModel extends Group {
  userData: {
    /** From the rest pose to the showcase's view. */
    vue?: Quaternion
    /** Size of its bounding box. */
    taille?: Vector3
    triangles?: number
    /** Where a red lamp burns while it lies about. */
    lampe?: Triple
    /** The glowing copy of each of its materials, shared by its pick-up markers. */
    sol?: Map<Material, Material>
  }
}
