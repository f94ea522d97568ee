// The figure that clips are animated on: a man of average build, in metres, with the game's own skeleton.
import { type Bone, Euler, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import { applyPose } from '../../src/characters/motion/anim'
import { solveLeg } from '../../src/characters/motion/leg-solver'
import { legLength } from '../../src/characters/motion/mixamo'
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
  /** From the ankle to the points that the sole rolls over, from heel to toes. */
  sole: Vector3[]
}

/** He wears Dada's boots: the thickness of their soles, metres. */
const SHOES = 0.03
/** The foot has no toes to bend, it is a rocker: share of its length from the heel, and metres off the ground. */
const ROCKER = [
  [0.02, 0.002],
  [0.38, 0.001],
  [0.7, 0.0045],
  [0.98, 0.009],
]

export function makeFigure(): Figure {
  const sheet = { ...createDefaultSpec('male'), body: DEFAULT_BODY }
  const template = { joints: ARTICULATIONS.male, parts: {} } as unknown as BodyTemplate
  const rig = computeRig(sheet, template, SHOES)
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
  const sole = ROCKER.map(([share, up]) =>
    J.heelMid_L.clone().lerp(J.toeMid_L, share).setY(up).sub(J.ankle_L).setX(0),
  )
  return { rig, bones, L: legLength(bones), sole }
}

/** What a bone has done since the rest pose, in the frame of the hips' parent. */
export function moveOf({ bones }: Figure, name: string): Matrix4 {
  bones.root.updateMatrixWorld(true)
  const back = new Vector3()
  for (let bone: Object3D | null = bones[name]; bone; bone = bone.parent) back.sub(bone.userData.rest)
  return bones[name].matrixWorld.clone().multiply(new Matrix4().setPosition(back))
}

/** The bulk of head and trunk as balls on the standing figure: bone, centre, radius. */
const BULK: [bone: string, x: number, y: number, z: number, r: number][] = [
  ['head', 0, 1.72, 0, 0.135],
  ['spine', 0.2, 1.48, -0.04, 0.085],
  ['spine', 0.07, 1.41, -0.01, 0.135],
  ['spine', 0.04, 1.2, 0.03, 0.145],
  ['hips', 0.07, 1, -0.02, 0.125],
]

/** Height of the lowest point of head and trunk. */
export function bulkHeight(figure: Figure): number {
  return Math.min(
    ...BULK.flatMap(([bone, x, y, z, r]) => {
      const move = moveOf(figure, bone)
      return [x, -x].map(across => new Vector3(across, y, z).applyMatrix4(move).y - r)
    }),
  )
}

const _m = new Matrix4()
const _x = new Vector3()
const _y = new Vector3()
const _z = new Vector3()
const _e = new Euler()

/** Lean forward, turn to the left, tip to the right, twist to the left about its own length: degrees. */
export function turned(lean: number, yaw: number, tip: number, twist = 0): Quaternion {
  const q = new Quaternion().setFromEuler(_e.set(lean * RAD, yaw * RAD, tip * RAD, 'YXZ'))
  return q.multiply(new Quaternion().setFromEuler(_e.set(0, twist * RAD, 0)))
}

/** Orientation of a limb that hangs along −y at rest: it points along `down`, its front faces `front`. */
function limbFrame(down: Vector3, front: Vector3, out: Quaternion): Quaternion {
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
  // The last of the reach is eased into, or the elbow snaps straight.
  const over = Math.max(0, aim.length() / reach - 0.92)
  const d = aim.length() - reach * (over - 0.075 * Math.tanh(over / 0.075))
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
