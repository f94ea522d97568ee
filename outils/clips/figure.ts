// The figure that clips are animated on: a man of average build, in metres, with the game's own skeleton.
import { type Bone, Euler, Matrix4, Quaternion, Vector3 } from 'three'
import { applyPose } from '../../src/characters/anim'
import { solveLeg } from '../../src/characters/leg-solver'
import { legLength } from '../../src/characters/mixamo'
import { buildSkeleton, computeRig } from '../../src/characters/rig'
import { createDefaultSpec, DEFAULT_BODY } from '../../src/characters/spec'
import type { BodyTemplate, Rig, Side } from '../../src/characters/types'
import { ARTICULATIONS } from '../corps/articulations'

export const RAD = Math.PI / 180

export interface Figure {
  rig: Rig
  bones: Record<string, Bone>
  /** Leg length in metres: the unit of a clip. */
  L: number
  /**
   * From the ankle to where the sole bears. The foot has no toes of its own: it rolls over a point a little
   * ahead of its ball, and what lies before that point goes into the ground, as if it bent.
   */
  heel: Vector3
  ball: Vector3
}

export function makeFigure(height = DEFAULT_BODY.height): Figure {
  const sheet = { ...createDefaultSpec('male'), body: { ...DEFAULT_BODY, height } }
  const template = { joints: ARTICULATIONS.male, parts: {} } as unknown as BodyTemplate
  const rig = computeRig(sheet, template)
  const { J } = rig
  for (const side of ['L', 'R']) {
    J[`fingers_${side}`] = J[`wrist_${side}`].clone().lerp(J[`handEnd_${side}`], 0.5)
    J[`breast_${side}`] = J.neck.clone()
    J[`lock_${side}`] = J.headTop.clone()
  }
  J.hair_1 = J.headTop.clone()
  J.hair_2 = J.headTop.clone()
  const bones = buildSkeleton(rig).byName
  applyPose(bones, 'rest', 0)
  const ankle = J.ankle_L
  const under = (share: number) =>
    new Vector3(0, -ankle.y, J.heelMid_L.z + (J.toeMid_L.z - J.heelMid_L.z) * share - ankle.z)
  return { rig, bones, L: legLength(bones), heel: under(0.03), ball: under(0.8) }
}

const _m = new Matrix4()
const _x = new Vector3()
const _y = new Vector3()
const _z = new Vector3()
const _e = new Euler()

/** Lean forward, turn to the left, tip to the right: degrees. */
export function turned(lean: number, yaw: number, tip: number, out = new Quaternion()): Quaternion {
  return out.setFromEuler(_e.set(lean * RAD, yaw * RAD, tip * RAD, 'YXZ'))
}

/** Orientation of a limb that hangs along −y at rest: it points along `down`, its front faces `front`. */
export function limbFrame(down: Vector3, front: Vector3, out: Quaternion): Quaternion {
  _y.copy(down).normalize().negate()
  _x.crossVectors(_y, front)
  if (_x.lengthSq() < 1e-8) _x.set(1, 0, 0)
  _x.normalize()
  _z.crossVectors(_x, _y)
  return out.setFromRotationMatrix(_m.makeBasis(_x, _y, _z))
}

const _a = new Vector3()
const _q = new Quaternion()
const _w = new Quaternion()

/** Puts an ankle (in the frame of the hips' parent) in place, with the knee towards `front`. */
export function placeLeg(f: Figure, side: Side, ankle: Vector3, foot: Quaternion, front: Vector3): void {
  const { hips } = f.bones
  const thigh = f.bones[`thigh.${side}`]
  const shin = f.bones[`shin.${side}`]
  _a.copy(thigh.position).applyQuaternion(hips.quaternion).add(hips.position)
  _a.subVectors(ankle, _a)
  limbFrame(_a, front, _w)
  thigh.quaternion.copy(hips.quaternion).invert().multiply(_w)
  shin.quaternion.identity()
  solveLeg(f.bones, side, ankle)
  _q.copy(hips.quaternion).multiply(thigh.quaternion).multiply(shin.quaternion)
  f.bones[`foot.${side}`].quaternion.copy(_q).invert().multiply(foot)
}

/**
 * Puts a wrist in place with the elbow towards `elbow`. Half of the hand's twist goes into the forearm, as
 * bones do it. All in the frame of the hips' parent.
 */
export function placeArm(f: Figure, side: Side, wrist: Vector3, hand: Quaternion, elbow: Vector3): void {
  const { hips, spine } = f.bones
  const upper = f.bones[`upperarm.${side}`]
  const fore = f.bones[`forearm.${side}`]
  const palm = f.bones[`hand.${side}`]
  const chest = hips.quaternion.clone().multiply(spine.quaternion)
  const shoulder = spine.position.clone().applyQuaternion(hips.quaternion).add(hips.position)
  shoulder.add(upper.position.clone().applyQuaternion(chest))
  const aim = wrist.clone().sub(shoulder)
  const a = fore.position
  const b = palm.position
  const reach = a.length() + b.length()
  const d = Math.min(aim.length(), 0.995 * reach)
  const bend = Math.PI - Math.acos((a.lengthSq() + b.lengthSq() - d * d) / (2 * a.length() * b.length()))
  fore.quaternion.setFromAxisAngle(_x.set(1, 0, 0), -bend)
  const arm = b.clone().applyQuaternion(fore.quaternion).add(a)
  // Where the bent arm points in the frame of the upper arm, against where it must point.
  const frame = limbFrame(aim, elbow.clone().negate(), new Quaternion())
  const own = limbFrame(arm, _z.set(0, 0, 1).clone(), new Quaternion())
  const world = frame.multiply(own.invert())
  upper.quaternion.copy(chest).invert().multiply(world)

  const forearm = world.multiply(fore.quaternion)
  const local = forearm.invert().multiply(hand)
  const half = new Quaternion(0, local.y, 0, local.w).normalize().slerp(new Quaternion(), 0.5)
  fore.quaternion.multiply(half)
  palm.quaternion.copy(half.invert()).multiply(local)
}

/** Wrist of the pose that the bones have, in the frame of the hips' parent. */
export function wristOf(f: Figure, side: Side, out: Vector3): Vector3 {
  const { hips, spine } = f.bones
  out.copy(f.bones[`hand.${side}`].position).applyQuaternion(f.bones[`forearm.${side}`].quaternion)
  out.add(f.bones[`forearm.${side}`].position).applyQuaternion(f.bones[`upperarm.${side}`].quaternion)
  out.add(f.bones[`upperarm.${side}`].position).applyQuaternion(spine.quaternion)
  return out.add(spine.position).applyQuaternion(hips.quaternion).add(hips.position)
}
