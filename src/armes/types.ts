// What guns, and the hands that hold them, are made of. Only types live here.
//
// A gun faces +z from its grip point, +y up, its ejection port at −x. A character faces +z with its right
// side at −x. Metres and radians.
import type { Group, Object3D, Quaternion, Vector3 } from 'three'
import type { Side } from '../characters/types'

export type Triple = readonly [number, number, number]

// -------------------------------------------------------------------------------------------- models

/** Moving parts, as far as a gun has them; what is left out returns to rest. */
export interface GunPose {
  /** Pistol: metres that the slide stands back, and the hammer's angle. */
  slide?: number
  hammer?: number
  /** Shotgun: metres that the pump stands back. */
  pump?: number
  /** Rifle: the bolt's turn about the bore, and metres that it stands back. */
  lift?: number
  back?: number
}

/** Where a laser module hangs. */
export interface LaserSeat {
  /** Height of the surface that it hangs under. */
  bottom: number
  /** Forward coordinate of its front face. */
  front: number
  /** Length, height, width. */
  size: Triple
}

/** Places on a gun, in its own frame. */
export interface GunPoints {
  muzzle: Vector3
  eject: Vector3
  laser: LaserSeat | null
  /** Pistol: front of the trigger guard. */
  guard?: Vector3
  /** Long guns: middle of the butt plate. */
  butt?: Vector3
  /** Where the other hand holds: the pump, or the fore-end. */
  pump?: Vector3
  fore?: Vector3
  bolt?: Vector3
  eyepiece?: Vector3
}

/** A gun as it was built: every call of its builder makes a new one, with a texture of its own. */
export interface GunModel {
  name: string
  model: Group
  points: GunPoints
  /** Long guns. */
  length?: number
  pose(options?: GunPose): void
}

// --------------------------------------------------------------------------------------------- hands

/** Where a hand bone (the wrist) sits and how it is turned: relative to a gun's root, or in the world. */
export interface HandFrame {
  pos: Vector3
  quat: Quaternion
}

/** How a hand lies on a point of a gun. */
export interface HandHold {
  /** Out of the palm, and along the fingers, in the gun's frame. */
  palm: Triple
  fingers: Triple
  /** From the point to the wrist, against `palm` and against `fingers`. */
  depth: number
  reach: number
}

/** A gun's place in the world. */
export interface GunFrame {
  p: Vector3
  q: Quaternion
}

// What the rig and the sling need to know of a gun. The root hangs wherever the gun is carried.

export interface HeldPistol {
  root: Object3D
  muzzle: Vector3
  /** Height of the bore above the grip point. */
  bore: number
}

export interface HeldLongGun {
  root: Object3D
  muzzle: Vector3
  butt: Vector3
}

export interface SlungGun {
  root: Object3D
  muzzle: Vector3
  /** Where the other hand holds it. */
  support: Vector3
  /** Every vertex, in the root's frame. */
  hull(): Vector3[]
}

export interface LongPose extends GunFrame {
  /** Elbow poles, in the world. */
  poleR: Vector3
  poleL: Vector3
}

/** A gun on its way between back and hands. */
export interface CarriedGun extends GunFrame {
  /** How far the carrying hand has moved from where it grabbed the gun to where it holds it, 0 to 1. */
  a: number
}

export type BySide<T> = Record<Side, T>
