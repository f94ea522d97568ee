// Where two segments of a ragdoll meet: how far the joint turns, and what the flesh around it does. A stretched
// muscle pulls back even when it is dead, so that nobody stays folded over his heels.
import { Euler, Matrix3, Matrix4, Quaternion, Vector3 } from 'three'
import { clamp, lerp } from '../../shared/maths'
import type { JointLimits } from '../types'
import { anglesOf, beyond, type Range } from './joints'
import type { RagdollBody } from './ragdoll-body'

interface Flesh {
  /** N m s: how it slows the joint. */
  drag: number
  /** N m for each radian by which the joint is bent about x beyond `slack`. */
  pull: number
  slack: Range
  /** Share of the bend of the joint above that counts too: the long muscles of the thigh span hip and knee. */
  span?: number
}
const FLESH: Record<string, Flesh> = {
  spine: { drag: 3, pull: 40, slack: [-0.15, 0.3] },
  head: { drag: 0.25, pull: 3, slack: [-0.3, 0.4] },
  upperarm: { drag: 0.25, pull: 2, slack: [-2, 0.3] },
  forearm: { drag: 0.08, pull: 1.5, slack: [-1.3, -0.15] },
  hand: { drag: 0.02, pull: 0.3, slack: [-0.2, 0.2] },
  thigh: { drag: 2, pull: 35, slack: [-0.6, 0.2] },
  shin: { drag: 2.5, pull: 34, slack: [-0.3, 0.5], span: 0.8 },
  foot: { drag: 0.3, pull: 5, slack: [0, 0.5] },
}
/** Share of its other two ranges in which a joint is slack. */
const EASY = 0.6
/** Values that each angle takes when the reach of a joint is measured. */
const SAMPLES = 7
/** Radians by which one pass turns a joint back at most: it must not leap. */
const MOST = 0.3

const _swept = new Float64Array(3 * SAMPLES ** 3)
const _q = new Quaternion()
const _angles = new Vector3()
const _axes = [new Vector3(), new Vector3(), new Vector3()]
const _parentX = new Vector3()
const _ownZ = new Vector3()
const _give = new Matrix3()
const _way = new Vector3()
const _turned = new Vector3()
const _torque = new Vector3()
const _moved = new Vector3()

export class RagdollJoint {
  private readonly flesh: Flesh
  private readonly ranges: Range[]
  /** By how much the pose that the body started from was past each range: negative below it. */
  private readonly past: number[]
  /** About x, as of this substep. */
  private bend = 0

  constructor(
    readonly parent: RagdollBody,
    readonly body: RagdollBody,
    readonly limits: JointLimits,
    private readonly above?: RagdollJoint,
  ) {
    this.flesh = FLESH[body.name.split('.')[0]]
    this.ranges = [limits.x, limits.y, limits.z]
    this.measure()
    this.past = this.ranges.map((range, k) => beyond(_angles.getComponent(k), range))
  }

  /** The nearest and the farthest that a point of the body comes to each of the parent's, all given from the joint. */
  reach(own: Vector3, others: Vector3[]): Range[] {
    const turns = sampledTurns(this.limits)
    for (let n = 0; n < SAMPLES ** 3; n++)
      for (let k = 0, i = 9 * n; k < 3; k++, i++)
        _swept[3 * n + k] = turns[i] * own.x + turns[i + 3] * own.y + turns[i + 6] * own.z
    return others.map(other => {
      const { x, y, z } = other
      let min = Infinity
      let max = -Infinity
      for (let i = 0; i < _swept.length; i += 3) {
        const along = x * _swept[i] + y * _swept[i + 1] + z * _swept[i + 2]
        if (along < min) min = along
        if (along > max) max = along
      }
      const squares = other.lengthSq() + own.lengthSq()
      return [Math.sqrt(Math.max(0, squares - 2 * max)), Math.sqrt(squares - 2 * min)]
    })
  }

  /** Once in a substep of `h` seconds: the flesh slows the joint and draws it out of its far bends. */
  soften(h: number): void {
    const { parent, body, flesh, above } = this
    this.measure()
    const soft = 1 / (flesh.pull * h * h)
    const span = flesh.span ?? 0
    this.bend = _angles.x
    const pulled = this.resist(_axes[0], beyond(this.bend + span * (above?.bend ?? 0), flesh.slack), soft)
    for (let k = 1; k < 3; k++)
      this.resist(_axes[k], EASY * beyond(_angles.getComponent(k) / EASY, this.ranges[k]), soft)
    body.turned(_moved).sub(parent.turned(_way))
    for (let k = 0; k < 3; k++) {
      const axis = _axes[k].setFromMatrix3Column(body.frame, k)
      this.resist(axis, axis.dot(_moved) + axis.dot(_turned), 1 / (flesh.drag * h))
    }
    this.exert()
    if (!above || !span) return
    _torque.setFromMatrix3Column(above.body.frame, 0).multiplyScalar(pulled * span)
    above.exert()
  }

  /**
   * Turns both segments until the joint's angles are in their ranges: distances between the particles of thin limbs
   * can't tell a knee that bends from one that twists. `grace` is the share of its first pose that is still allowed.
   */
  hold(grace: number): void {
    this.measure()
    for (let k = 0; k < 3; k++) {
      const angle = _angles.getComponent(k) + _axes[k].dot(_turned)
      const allowed = this.past[k] * grace
      const low = this.ranges[k][0] + Math.min(0, allowed)
      const high = this.ranges[k][1] + Math.max(0, allowed)
      this.resist(_axes[k], clamp(angle - clamp(angle, low, high), -MOST, MOST), 0)
    }
    this.exert()
  }

  /** Finds the three angles, and for each the axis along which a turn of the body makes it grow. */
  private measure(): void {
    const { parent, body } = this
    anglesOf(_q.copy(parent.R).invert().multiply(body.R), this.limits, _angles)
    _parentX.setFromMatrix3Column(parent.frame, 0)
    _ownZ.setFromMatrix3Column(body.frame, 2)
    const middle = _axes[1].set(0, Math.cos(_angles.x), Math.sin(_angles.x)).applyMatrix3(parent.frame)
    const open = Math.cos(_angles.y) || 1e-6
    _axes[0].crossVectors(middle, _ownZ).divideScalar(open)
    _axes[2].crossVectors(_parentX, middle).divideScalar(open)
    for (let i = 0; i < 9; i++) _give.elements[i] = parent.give.elements[i] + body.give.elements[i]
    _turned.set(0, 0, 0)
    _torque.set(0, 0, 0)
  }

  /** Adds the torque that takes `error` radians back along `axis`, or less of it when the joint is `soft`. */
  private resist(axis: Vector3, error: number, soft: number): number {
    if (!error) return 0
    _way.copy(axis).applyMatrix3(_give)
    const amount = -error / (_way.dot(axis) + soft)
    _torque.addScaledVector(axis, amount)
    _turned.addScaledVector(_way, amount)
    return amount
  }

  private exert(): void {
    if (!_torque.lengthSq()) return
    this.body.twist(_torque)
    this.parent.twist(_torque.negate())
  }
}

const turnsOf = new WeakMap<JointLimits, Float64Array>()

/** Rotations all over what a joint allows, as matrices. */
function sampledTurns(limits: JointLimits): Float64Array {
  const known = turnsOf.get(limits)
  if (known) return known
  const turns = new Float64Array(SAMPLES ** 3 * 9)
  const at = ([low, high]: Range, i: number) => lerp(low, high, i / (SAMPLES - 1))
  const [euler, matrix, turn] = [new Euler(), new Matrix4(), new Matrix3()]
  for (let n = 0; n < SAMPLES ** 3; n++) {
    const [i, j, k] = [Math.floor(n / SAMPLES ** 2), Math.floor(n / SAMPLES) % SAMPLES, n % SAMPLES]
    matrix.makeRotationFromEuler(euler.set(at(limits.x, i), at(limits.y, j), at(limits.z, k)))
    turns.set(turn.setFromMatrix4(matrix).elements, 9 * n)
  }
  turnsOf.set(limits, turns)
  return turns
}
