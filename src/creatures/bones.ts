// The two ways in which a pose is laid over another. Angles are Euler angles in the order x, y, z.
import { type Bone, Euler, Quaternion } from 'three'

export type Bones = Record<string, Bone>

/** The names of each side's bones, and the sign that mirrors an angle. */
export const LIMBS = (['L', 'R'] as const).map(side => ({
  s: side === 'L' ? 1 : -1,
  upperarm: `upperarm.${side}`,
  forearm: `forearm.${side}`,
  hand: `hand.${side}`,
  thigh: `thigh.${side}`,
  shin: `shin.${side}`,
  foot: `foot.${side}`,
}))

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
