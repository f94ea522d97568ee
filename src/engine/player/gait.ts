// Legs that go where Dada goes while his chest faces his aim: for walking, running, sneaking and running jumps.

import { type Bone, Quaternion, Vector3 } from 'three'
import { solveLeg } from '../../characters/motion/leg-solver'
import type { Side } from '../../characters/types'
import { angleDelta, clamp } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { EngineState, Heading } from '../types'
import { hold, pull } from './spring'

type Bones = Record<string, Bone>

/** Metres a second below which he stands. */
export const STILL = 0.15
/** Headings farther than this from the body's are walked backwards. */
export const BACKWARD = 1.9
/** Walking backwards ends this much nearer to the front, so that it can't flicker. */
const KEEPS_BACKWARD = 0.2
/** Largest turn of the hips after the motion. */
const HIP_TURN = 1
/** Stiffness of the spring on which hips and feet follow a new direction: half a step long. */
const FOLLOW = 14

const SIDES: readonly Side[] = ['L', 'R']
const AHEAD = new Vector3(0, 0, 1)
const REST = new Quaternion()

const ahead = (): Heading => ({
  backward: false,
  hips: { at: 0, speed: 0 },
  feet: { at: 0, speed: 0 },
  time: Number.NEGATIVE_INFINITY,
})

export function speedOf({ vel }: Pick<EngineState, 'vel'>): number {
  return Math.hypot(vel.x, vel.z)
}

/** Angle from where the body faces to where it moves. */
export function bearing({ vel, rig }: Pick<EngineState, 'vel' | 'rig'>): number {
  return angleDelta(rig?.yaw ?? 0, Math.atan2(vel.x, vel.z))
}

/** Turns hips and feet after the motion; once a frame, by whoever poses the legs. */
export function followMotion(state: EngineState, step: number): Heading {
  const heading = (state.heading ??= ahead())
  const starts = state.time - heading.time > 2 * step + 1e-6
  heading.time = state.time
  if (speedOf(state) < STILL) return heading
  let way = bearing(state)
  heading.backward = Math.abs(way) > BACKWARD - (heading.backward && !starts ? KEEPS_BACKWARD : 0)
  if (heading.backward) way = angleDelta(Math.PI, way)
  const hips = clamp(way, -HIP_TURN, HIP_TURN)
  if (starts) {
    hold(heading.hips, hips)
    hold(heading.feet, way - hips)
  } else {
    pull(heading.hips, hips, FOLLOW, step)
    pull(heading.feet, way - hips, FOLLOW, step)
  }
  return heading
}

/** Turns the hips about the vertical; the chest goes along, or holds still. */
export function turnHips({ hips, spine }: Bones, angle: number, chestStays: boolean): void {
  if (Math.abs(angle) < 1e-5) return
  _turn.setFromAxisAngle(UP, angle)
  if (chestStays) _chest.copy(hips.quaternion).multiply(spine.quaternion)
  hips.quaternion.premultiply(_turn)
  const rest: Vector3 = hips.userData.rest ?? _at.copy(hips.position)
  hips.position.sub(rest).applyQuaternion(_turn).add(rest)
  if (chestStays) spine.quaternion.copy(_turn.copy(hips.quaternion).invert()).multiply(_chest)
}

/** Bends the way that the feet make under the hips: `stride` times as long, and towards another side. */
export function steerFeet(bones: Bones, turn: number, stride: number): void {
  if (Math.abs(turn) < 1e-3 && Math.abs(stride - 1) < 1e-3) return
  const cos = Math.cos(turn) * stride
  const sin = Math.sin(turn) * stride
  for (const side of SIDES) {
    ankle(bones, side, _foot)
    _at.set(0, 0, 0)
    for (const name of ['hips', `thigh.${side}`, `shin.${side}`, `foot.${side}`]) {
      _at.add(bones[name].userData.rest ?? bones[name].position)
    }
    const x = _foot.x - _at.x
    const z = _foot.z - _at.z
    solveLeg(bones, side, _foot.set(_at.x + x * cos + z * sin, _foot.y, _at.z - x * sin + z * cos))
  }
}

/** Lowers the hips over feet that stay where they are. */
export function squat(bones: Bones, by: number): void {
  if (by < 1e-4) return
  for (const side of SIDES) ankle(bones, side, _feet[side])
  bones.hips.position.y -= by
  for (const side of SIDES) solveLeg(bones, side, _feet[side])
}

/** Brings the chest upright over bent hips, and the head with it. */
export function straighten({ hips, spine, head }: Bones, k: number): void {
  _chest.copy(hips.quaternion).multiply(spine.quaternion)
  _at.copy(AHEAD).applyQuaternion(_chest)
  _chest.slerp(_turn.setFromAxisAngle(UP, Math.atan2(_at.x, _at.z)), k)
  spine.quaternion.copy(_turn.copy(hips.quaternion).invert()).multiply(_chest)
  head.quaternion.slerp(REST, k)
}

/** Where a pose has the ankle, in the frame of the hips' parent. */
export function ankle(bones: Bones, side: Side, out: Vector3): Vector3 {
  const { hips } = bones
  const thigh = bones[`thigh.${side}`]
  const shin = bones[`shin.${side}`]
  out.copy(bones[`foot.${side}`].position).applyQuaternion(shin.quaternion).add(shin.position)
  return out
    .applyQuaternion(thigh.quaternion)
    .add(thigh.position)
    .applyQuaternion(hips.quaternion)
    .add(hips.position)
}

const _turn = new Quaternion()
const _chest = new Quaternion()
const _at = new Vector3()
const _foot = new Vector3()
const _feet = { L: new Vector3(), R: new Vector3() }
