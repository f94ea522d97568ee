// How far the joints of a body turn: asked by corpses, by limp limbs and by severed pieces.
import { Euler, Quaternion, Vector3 } from 'three'
import { clamp, TAU } from '../../shared/maths'
import type { JointLimits, LimitsOf } from '../types'

export type Range = readonly [low: number, high: number]

/** Euler XYZ ranges of a bone's local rotation, left side. */
const JOINT_LIMITS = new Map<string, JointLimits>([
  ['upperarm', { x: [-2.8, 0.9], y: [-1.3, 1.3], z: [-0.12, 2.5] }],
  ['forearm', { x: [-2.5, 0], y: [-1.2, 1.2], z: [-0.06, 0.06] }],
  ['hand', { x: [-0.45, 0.45], y: [-0.3, 0.3], z: [-1, 1] }],
  ['thigh', { x: [-1.5, 0.45], y: [-0.45, 0.45], z: [-0.2, 0.6] }],
  ['shin', { x: [0, 2.3], y: [-0.12, 0.12], z: [-0.04, 0.04] }],
  ['foot', { x: [-0.6, 0.75], y: [-0.25, 0.25], z: [-0.3, 0.3] }],
])

/** What a broken joint allows in place of that, on either side. */
const BROKEN_JOINT_LIMITS = new Map<string, Partial<JointLimits>>([
  ['forearm', { y: [-1.5, 1.5], z: [-1.5, 1.5] }],
  ['shin', { y: [-0.6, 0.6], z: [-0.8, 0.8] }],
])

export const TRUNK_LIMITS = {
  spine: { x: [-0.35, 0.9], y: [-0.45, 0.45], z: [-0.4, 0.4] },
  head: { x: [-0.7, 0.75], y: [-0.9, 0.9], z: [-0.5, 0.5] },
} as const satisfies Record<string, JointLimits>

const mirrored = ([low, high]: Range) => [-high, -low] as const

function bothSides(table: Map<string, JointLimits>): Map<string, JointLimits> {
  const sides = new Map<string, JointLimits>()
  for (const [kind, limits] of table) {
    sides.set(`${kind}.L`, limits)
    sides.set(`${kind}.R`, { x: limits.x, y: mirrored(limits.y), z: mirrored(limits.z) })
  }
  return sides
}

const WHOLE = bothSides(JOINT_LIMITS)
const BROKEN = new Map(
  [...WHOLE].map(([bone, limits]) => [bone, { ...limits, ...BROKEN_JOINT_LIMITS.get(bone.split('.')[0]) }]),
)

/** Null for a bone that belongs to no limb. */
export const jointLimits: LimitsOf = bone => WHOLE.get(bone) ?? null
export const brokenJointLimits: LimitsOf = bone => BROKEN.get(bone) ?? null

const IDENTITY = new Quaternion()
const _euler = new Euler()
const _angles = new Vector3()
const _far = new Vector3()
const _spin = new Quaternion()
const _widened = { x: [0, 0], y: [0, 0], z: [0, 0] } satisfies Record<string, [number, number]>
const AXES = ['x', 'y', 'z'] as const

/**
 * Turns `q` back into its joint's ranges, each widened to hold the angle that `reference` has there: what an
 * animation already does stays allowed. True when that changed it.
 */
export function clampEuler(q: Quaternion, limits: JointLimits, reference = IDENTITY): boolean {
  _euler.setFromQuaternion(reference, 'XYZ')
  for (const axis of AXES) {
    _widened[axis][0] = Math.min(limits[axis][0], _euler[axis])
    _widened[axis][1] = Math.max(limits[axis][1], _euler[axis])
  }
  if (anglesOf(q, _widened, _angles) < 1e-9) return false
  for (const axis of AXES) _angles[axis] = clamp(_angles[axis], _widened[axis][0], _widened[axis][1])
  q.setFromEuler(_euler.setFromVector3(_angles, 'XYZ'))
  return true
}

/**
 * The Euler XYZ angles of `q`, and by how much in all they are past the ranges. Three angles and their counterparts
 * past the pole say the same rotation: the ones nearer to the ranges are given.
 */
export function anglesOf({ x, y, z, w }: Quaternion, limits: JointLimits, out: Vector3): number {
  out.set(
    Math.atan2(2 * (w * x - y * z), 1 - 2 * (x * x + y * y)),
    Math.asin(clamp(2 * (x * z + w * y), -1, 1)),
    Math.atan2(2 * (w * z - x * y), 1 - 2 * (y * y + z * z)),
  )
  const near = unwind(out, limits)
  if (near < 0.2) return near
  const far = unwind(_far.set(out.x + Math.PI, Math.PI - out.y, out.z + Math.PI), limits)
  if (far < near) out.copy(_far)
  return Math.min(near, far)
}

/** How far an angle is past a range: negative below it. */
export const beyond = (angle: number, range: Range) => angle - clamp(angle, range[0], range[1])

/** Takes whole turns off each angle, towards its range; tells by how much in all they stay outside. */
function unwind(angles: Vector3, { x, y, z }: JointLimits): number {
  angles.set(nearest(angles.x, x), nearest(angles.y, y), nearest(angles.z, z))
  return Math.abs(beyond(angles.x, x)) + Math.abs(beyond(angles.y, y)) + Math.abs(beyond(angles.z, z))
}

const nearest = (angle: number, range: Range) =>
  angle - TAU * Math.round((angle - (range[0] + range[1]) / 2) / TAU)

/** Moves a turn on by a small one, given as its axis times its angle, or as a spin that lasts `h` seconds. */
export function turnBy(q: Quaternion, { x, y, z }: Vector3, h = 1): void {
  q.premultiply(_spin.set((x * h) / 2, (y * h) / 2, (z * h) / 2, 1)).normalize()
}
