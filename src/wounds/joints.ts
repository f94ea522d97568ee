// How far the joints of a body turn: asked by corpses, by limp limbs and by severed pieces.
import { Euler, Quaternion, Vector3 } from 'three'
import { angleDelta, clamp } from '../shared/maths'
import type { JointLimits, LimitsOf } from './types'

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

const mirrored = ([low, high]: readonly [number, number]) => [-high, -low] as const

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

const AXES = ['x', 'y', 'z'] as const
const IDENTITY = new Quaternion()
const _euler = new Euler()
const _reference = new Euler()
const _near = new Vector3()
const _far = new Vector3()

/**
 * Turns `q` back into its joint's ranges, each widened to hold the angle that `reference` has there: what an
 * animation already does stays allowed. True when that changed it.
 */
export function clampEuler(q: Quaternion, limits: JointLimits, reference = IDENTITY): boolean {
  _euler.setFromQuaternion(q, 'XYZ')
  _reference.setFromQuaternion(reference, 'XYZ')
  // Three angles and their counterparts past the pole say the same rotation: the ones nearer to the ranges count.
  const near = clamped(_near.set(_euler.x, _euler.y, _euler.z), limits)
  const far = clamped(_far.set(_euler.x + Math.PI, Math.PI - _euler.y, _euler.z + Math.PI), limits)
  if (Math.min(near, far) < 1e-9) return false
  const { x, y, z } = near <= far ? _near : _far
  q.setFromEuler(_euler.set(x, y, z, 'XYZ'))
  return true
}

/** Clamps the angles; tells by how much in all. */
function clamped(angles: Vector3, limits: JointLimits): number {
  let past = 0
  for (const axis of AXES) {
    const low = Math.min(limits[axis][0], _reference[axis])
    const high = Math.max(limits[axis][1], _reference[axis])
    const middle = (low + high) / 2
    const angle = middle + angleDelta(middle, angles[axis])
    angles[axis] = clamp(angle, low, high)
    past += Math.abs(angle - angles[axis])
  }
  return past
}
