// The names of each side's bones, and the two ways in which a pose is laid over another.
// Angles are Euler angles in the order x, y, z.

import { type Bone, Euler, Quaternion } from 'three'
import type { Side } from '../characters/types'

export type Bones = Record<string, Bone>

const sideOf = (side: Side) =>
  ({
    side,
    /** +1 on the left. */
    s: side === 'L' ? 1 : -1,
    arm: `arm.${side}`,
    leg: `leg.${side}`,
    upperarm: `upperarm.${side}`,
    forearm: `forearm.${side}`,
    hand: `hand.${side}`,
    fingers: `fingers.${side}`,
    thigh: `thigh.${side}`,
    shin: `shin.${side}`,
    foot: `foot.${side}`,
  }) as const

/** The names of one side's limbs and bones. */
export type BodySide = ReturnType<typeof sideOf>
export const SIDE: Record<Side, BodySide> = { L: sideOf('L'), R: sideOf('R') }
export const SIDES = [SIDE.L, SIDE.R]
export const opposite = ({ side }: BodySide): BodySide => (side === 'L' ? SIDE.R : SIDE.L)

const _angles = new Euler()
const _turn = new Quaternion()

/** On top of what the bone has, in its own frame. */
export function rotateBoneByEuler(bone: Bone | undefined, x: number, y = 0, z = 0): void {
  bone?.quaternion.multiply(_turn.setFromEuler(_angles.set(x, y, z)))
}

/** The share `w` of the way to these angles. */
export function slerpBoneToEuler(bone: Bone | undefined, x: number, y: number, z: number, w: number): void {
  if (w > 0) bone?.quaternion.slerp(_turn.setFromEuler(_angles.set(x, y, z)), Math.min(1, w))
}
