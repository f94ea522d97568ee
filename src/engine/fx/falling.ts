// A thing that slips from a dead hand: it flies, bounces, and comes to lie. Its owner says how it lies.
import { type Object3D, Quaternion, Vector3 } from 'three'

const GRAVITY = 9.81
const _axis = new Vector3()
const _q = new Quaternion()

export interface Fall {
  /** Metres a second. */
  v: Vector3
  /** Radians a second about its own direction. */
  spin: Vector3
  rest: boolean
}

/** What a bounce leaves of each speed; slower than `still`, it lies. */
export interface Bounce {
  up: number
  along: number
  spin: number
  still: number
}

export function fly({ position, quaternion }: Object3D, { v, spin }: Fall, step: number): void {
  v.y -= GRAVITY * step
  position.addScaledVector(v, step)
  const turn = spin.length()
  if (turn < 1e-4) return
  quaternion.premultiply(_q.setFromAxisAngle(_axis.copy(spin).divideScalar(turn), turn * step))
}

/** `under`: metres that its lowest point lies in the ground; negative in the air. */
export function land({ position }: Object3D, fall: Fall, under: number, bounce: Bounce): void {
  // However it rolls over while it comes to lie, it stays on the ground.
  if (fall.rest || under > 0) position.y += under
  if (fall.rest || under <= 0) return
  const { v, spin } = fall
  if (v.y < 0) v.y *= -bounce.up
  v.x *= bounce.along
  v.z *= bounce.along
  spin.multiplyScalar(bounce.spin)
  fall.rest = v.length() < bounce.still
}

/**
 * The height by which something that falls from `y` asks for the ground. Who walks may step up a little; a chip from the
 * ceiling must not land on the floor above.
 */
export const fallingFrom = (y: number) => y - 0.4

/** Evenly between −`x` and `x`. */
export const either = (x: number) => (2 * Math.random() - 1) * x
