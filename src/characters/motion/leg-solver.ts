// Puts a foot where a clip wants it: the knee bends as a hinge, the thigh swings to point the ankle at
// the target, and the sole keeps the angle to the ground that the pose had given it.

import { type Bone, Quaternion, Vector3 } from 'three'
import { clamp } from '../../shared/maths'
import type { Side } from '../types'

/** The bones' names, so that no frame has to put them together. */
export const LEGS = {
  L: { thigh: 'thigh.L', shin: 'shin.L', foot: 'foot.L' },
  R: { thigh: 'thigh.R', shin: 'shin.R', foot: 'foot.R' },
} as const

/** The last part of the leg's reach is eased into, so that the knee doesn't pop as it straightens. */
const SOFT = 0.995

const _hip = new Vector3()
const _leg = new Vector3()
const _aim = new Vector3()
const _swing = new Quaternion()
const _hips = new Quaternion()
const _sole = new Quaternion()

/**
 * Turns the thigh and the shin of a side so that its ankle reaches `target`, given in the frame of the hips'
 * parent. The knee bends forward in the plane that the thigh's current twist gives it.
 */
export function solveLeg(bones: Record<string, Bone>, side: Side, target: Vector3): void {
  const hips = bones.hips
  const thigh = bones[LEGS[side].thigh]
  const shin = bones[LEGS[side].shin]
  const foot = bones[LEGS[side].foot]
  if (!hips || !thigh || !shin || !foot) return

  _sole.copy(hips.quaternion).multiply(thigh.quaternion).multiply(shin.quaternion).multiply(foot.quaternion)

  // Hip joint to target, in the frame of the hips.
  _hips.copy(hips.quaternion).invert()
  _aim.copy(target).sub(hips.position).applyQuaternion(_hips).sub(thigh.position)
  const wanted = _aim.length()
  if (wanted < 1e-5) return

  const bend = kneeAngle(shin.position, foot.position, wanted)
  shin.quaternion.set(Math.sin(bend / 2), 0, 0, Math.cos(bend / 2))

  _leg.copy(foot.position).applyQuaternion(shin.quaternion).add(shin.position)
  _hip.copy(_leg).applyQuaternion(thigh.quaternion).normalize()
  _swing.setFromUnitVectors(_hip, _aim.divideScalar(wanted))
  thigh.quaternion.premultiply(_swing).normalize()

  foot.quaternion
    .copy(hips.quaternion)
    .multiply(thigh.quaternion)
    .multiply(shin.quaternion)
    .invert()
    .multiply(_sole)
    .normalize()
}

/** Turn of the shin about x, at least 0 from its straightest, that brings the ankle `wanted` from the hip. */
function kneeAngle(upper: Vector3, lower: Vector3, wanted: number): number {
  // |upper + Rx(a) lower|² = base + swing cos(a - straight)
  const c = upper.y * lower.y + upper.z * lower.z
  const s = upper.z * lower.y - upper.y * lower.z
  const swing = 2 * Math.hypot(c, s)
  const straight = Math.atan2(s, c)
  const base = upper.lengthSq() + lower.lengthSq() + 2 * upper.x * lower.x
  const reach = Math.sqrt(base + swing)
  const soft = SOFT * reach
  const room = reach - soft
  const d = wanted > soft ? reach - room * Math.exp((soft - wanted) / room) : wanted
  const cos = (d * d - base) / swing
  return straight + Math.acos(clamp(cos, -1, 1))
}
