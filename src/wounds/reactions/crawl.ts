// How a body that can't stand drags itself on its belly: each working arm reaches, plants its hand and pulls.
// The hit reactor owns one and tells it how much strength is left.

import { type Bone, Matrix4, Quaternion, Vector3 } from 'three'
import type { Character, Side } from '../../characters/types'
import { angleDelta, clamp, smoothstep, TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import type * as T from '../types'

const HIPS = 0.15
/**
 * Seconds that one beat takes, divided in pose() by the strength held within 0.2 to 1: both arms
 * at strength 0.5 need 1.6 / 0.5 = 3.2 s.
 */
const CYCLE = { both: 1.6, one: 2.2 }
const PULL = 0.24
const REACH = { ahead: 0.42, aside: 0.12, lift: 0.1 }
const HAND = 0.065
const HAND_SINK = 0.3
/** When an arm changes its beat, as the other one fails, its hand hurries to its new place at this speed. */
const HAND_SPEED = 1.5
/** Beyond this from its root's origin, the body turns back. */
const WANDER = 0.9
const VEER = 0.12
const ABLE = 0.4
const RESTLESS = 0.85
const TWITCH = { below: 0.02, chance: 0.12, length: 0.4 }
const LONGEST_STEP = 0.05

const SIDES: readonly Side[] = ['L', 'R']
const DOWN = new Vector3(0, -1, 0)
const AHEAD = new Vector3(0, 0, 1)
const ASIDE = new Vector3(1, 0, 0)
const FACE_DOWN = new Quaternion().setFromAxisAngle(ASIDE, Math.PI / 2)

/**
 * poseTrunk() leaves the trunk's placing in the first three of these and pose() hands it on to
 * arm(), so they hold good only within one call of pose().
 */
const _hips = new Vector3()
const _hipsQ = new Quaternion()
const _spineQ = new Quaternion()
const _target = new Vector3()
const _turn = new Quaternion()

/**
 * A beat has two halves: below 0.5 the hand rests at `planted`, from 0.5 on it flies from `from`
 * to its next place. `prev` is the phase at the last step that took time, from which handTarget()
 * sees the halves change.
 */
interface Hand {
  planted: Vector3
  from: Vector3
  prev: number
  stop: Vector3 | null
  /** Where it was last put. */
  now: Vector3
}

export class Crawler implements T.Crawler {
  readonly pos = new Vector3()
  yaw = 0
  phase = 0
  t = 0
  speed = 0
  vigor = 1
  rest = 0
  twitch = 0
  readonly hands: Record<Side, Hand> = { L: hand(), R: hand() }

  private readonly J: Record<string, Vector3>
  private readonly upper: Record<Side, number>
  private readonly fore: Record<Side, number>

  constructor({ rig: { J } }: Character) {
    this.J = J
    const length = (a: string, b: string) => ({
      L: J[`${a}_L`].distanceTo(J[`${b}_L`]),
      R: J[`${a}_R`].distanceTo(J[`${b}_R`]),
    })
    this.upper = length('shoulder', 'elbow')
    this.fore = length('elbow', 'wrist')
  }

  start(hips: Vector3, heading: Vector3): void {
    this.pos.set(hips.x, 0, hips.z)
    this.yaw = Math.atan2(heading.x, heading.z)
    this.phase = this.t = this.rest = 0
    for (const side of SIDES) {
      const at = this.hands[side]
      // Position and heading must be set by now, as reach() works from them. Phase 0 begins the
      // left arm's pull and finds the right one at the end of its own, so the right hand lies one
      // PULL further back: 0.42 - 0.24 = 0.18 ahead of its shoulder.
      this.reach(side, at.planted, side === 'L' ? 0 : -PULL)
      at.from.copy(at.planted)
      at.now.copy(at.planted)
      at.prev = side === 'L' ? 0 : 0.5
      at.stop = null
    }
  }

  /** Its frame's origin moved by this much. */
  shift(by: Vector3): void {
    this.pos.sub(by)
    for (const side of SIDES) {
      // `stop` is `now` itself while it is set
      const { planted, from, now } = this.hands[side]
      planted.sub(by)
      from.sub(by)
      now.sub(by)
    }
  }

  fwd(out = new Vector3()): Vector3 {
    return out.set(Math.sin(this.yaw), 0, Math.cos(this.yaw))
  }

  left(out = new Vector3()): Vector3 {
    return out.set(Math.cos(this.yaw), 0, -Math.sin(this.yaw))
  }

  hipsQ(roll: number, out = new Quaternion()): Quaternion {
    // Read from right to left: the roll about the body's own length comes first, then the tip onto
    // the belly, then the heading. As the outermost turn, the roll would change the heading
    // instead.
    return out.setFromAxisAngle(UP, this.yaw).multiply(FACE_DOWN).multiply(_turn.setFromAxisAngle(UP, roll))
  }

  shoulder(side: Side, hips: Vector3, hipsQ: Quaternion, spineQ: Quaternion, out = new Vector3()): Vector3 {
    // Follows the joints of the rest pose: hips to waist turns with the hips, waist to shoulder
    // with the spine. `out` must not be the `hips` that is passed in, because it is overwritten
    // before they are added.
    const { J } = this
    const along = _along.subVectors(J.waist, J.hips).applyQuaternion(hipsQ)
    return out.subVectors(J[`shoulder_${side}`], J.waist).applyQuaternion(spineQ).add(along).add(hips)
  }

  /** Where an arm plants its hand next. */
  reach(side: Side, out: Vector3, extra = 0): Vector3 {
    const hipsQ = this.hipsQ(0, _reachQ)
    const spineQ = _reachSpine.setFromAxisAngle(ASIDE, -0.2).premultiply(hipsQ)
    this.shoulder(side, _reachHips.set(this.pos.x, HIPS, this.pos.z), hipsQ, spineQ, out)
    out.addScaledVector(this.fwd(_along), REACH.ahead + extra)
    out.addScaledVector(this.left(_along), side === 'L' ? REACH.aside : -REACH.aside)
    return out.setY(HAND)
  }

  pose(bones: Record<string, Bone>, step: number, arms: Record<Side, boolean>): void {
    const dt = clamp(step, 0, LONGEST_STEP)
    const v = this.vigor
    const able = v > ABLE
    const both = able && arms.L && arms.R
    const one = able && arms.L !== arms.R
    const cycle = (arms.L && arms.R ? CYCLE.both : CYCLE.one) / Math.max(0.2, Math.min(1, v))

    this.t += dt
    this.rest = Math.max(0, this.rest - dt)
    this.speed = 0
    if (this.rest === 0 && (both || one)) this.advance(dt, cycle, both, arms)

    this.poseTrunk(bones, dt, both, one, arms)
    for (const side of SIDES) {
      const s = side === 'L' ? 1 : -1
      bones[`thigh.${side}`]?.rotation.set(0, 0.35 * s, 0.08 * s)
      bones[`shin.${side}`]?.rotation.set(0.1, 0, 0)
      bones[`foot.${side}`]?.rotation.set(0.7, 0, 0)
      if (arms[side]) {
        const target = this.handTarget(side, dt, this.armPhase(side, both), able)
        this.arm(bones, side, _hips, _hipsQ, _spineQ, target)
      } else
        for (const bone of ['upperarm', 'forearm', 'hand']) bones[`${bone}.${side}`]?.quaternion.identity()
    }
  }

  /** Points an arm at its hand's place: the elbow to the side and up, the palm on the ground. */
  arm(
    bones: Record<string, Bone>,
    side: Side,
    hips: Vector3,
    hipsQ: Quaternion,
    spineQ: Quaternion,
    target: Vector3,
  ): void {
    const { J } = this
    const [upper, fore] = [this.upper[side], this.fore[side]]
    const S = this.shoulder(side, hips, hipsQ, spineQ, _shoulder)
    const d = _d.subVectors(target, S)
    // Kept just inside what the two bones can span, so that the triangle of shoulder, elbow and
    // wrist exists. A target out of reach leaves the hand short of it instead of stretching the
    // arm.
    const distance = clamp(d.length(), Math.abs(upper - fore) + 1e-4, upper + fore - 1e-4)
    d.normalize()
    const pole = this.left(_pole).multiplyScalar(side === 'L' ? 1 : -1)
    pole.y += 0.8
    pole.addScaledVector(d, -pole.dot(d)).normalize()
    // Law of cosines: the elbow lies `along` the line from shoulder to hand and `out` from it. Two
    // bones of 0.3 over a distance of 0.4 would give 0.2 along and the root of 0.09 - 0.04, about
    // 0.22, out.
    const along = (upper * upper - fore * fore + distance * distance) / (2 * distance)
    const out = Math.sqrt(Math.max(0, upper * upper - along * along))
    const elbow = _elbow.copy(S).addScaledVector(d, along).addScaledVector(pole, out)
    const wrist = _wrist.copy(S).addScaledVector(d, distance)

    const lower = _lower.subVectors(wrist, elbow).normalize()
    const up = _up.subVectors(elbow, S).normalize()
    const bend = _bend.copy(lower).addScaledVector(up, -lower.dot(up))
    // A nearly straight arm has no bend to read a direction from. The elbow points towards the
    // pole and the forearm folds away from it, so the pole's opposite serves.
    if (bend.lengthSq() < 1e-10) bend.copy(pole).negate()
    const rest = _rest.subVectors(J[`elbow_${side}`], J[`shoulder_${side}`])
    const upperQ = frameRotation(rest, AHEAD, up, bend, _upperQ)

    rest.subVectors(J[`wrist_${side}`], J[`elbow_${side}`]).normalize().applyQuaternion(upperQ)
    // The shortest turn from where the upper arm alone would carry the forearm to where it must
    // point, so the forearm adds no twist of its own.
    const foreQ = _foreQ.setFromUnitVectors(rest, lower).multiply(upperQ)

    rest.subVectors(J[`handEnd_${side}`], J[`wrist_${side}`])
    const palm = _bend.copy(ASIDE).multiplyScalar(side === 'L' ? -1 : 1)
    const handQ = frameRotation(rest, palm, this.fwd(_up).addScaledVector(UP, -0.15), DOWN, _handQ)

    bones[`upperarm.${side}`]?.quaternion.copy(spineQ).invert().multiply(upperQ)
    bones[`forearm.${side}`]?.quaternion.copy(upperQ).invert().multiply(foreQ)
    bones[`hand.${side}`]?.quaternion.copy(foreQ).invert().multiply(handQ)
  }

  private armPhase(side: Side, both: boolean): number {
    // With two arms the right one is half a beat off, so one pulls while the other reaches: phase
    // 0.7 gives it 0.2. A lone arm follows the phase itself.
    return side === 'R' && both ? (this.phase + 0.5) % 1 : this.phase
  }

  private advance(dt: number, cycle: number, both: boolean, arms: Record<Side, boolean>): void {
    for (const side of SIDES) {
      const e = this.armPhase(side, both)
      // The speed rises from 0 and falls back to 0 within the pulling half of the beat, and peaks
      // at 4 * PULL / cycle in its middle: 0.6 for 0.24 over 1.6 s. Summed over that half it comes
      // to PULL, whatever the cycle.
      if (arms[side] && e < 0.5) this.speed += ((2 * PULL) / cycle) * (1 - Math.cos(2 * TAU * e))
    }
    if (this.speed > 0) {
      if (Math.hypot(this.pos.x, this.pos.z) > WANDER) {
        const home = angleDelta(this.yaw, Math.atan2(-this.pos.x, -this.pos.z))
        const most = (this.speed / 0.5) * dt
        this.yaw += clamp(home, -most, most)
      }
      if (!both) this.yaw += (arms.L ? VEER : -VEER) * this.speed * dt
      this.pos.addScaledVector(this.fwd(_along), this.speed * dt)
    }
    const before = this.phase
    const phase = before + dt / cycle
    this.phase = phase % 1
    // A weakened body pauses where one half of the beat gives way to the other. At strength 0.5
    // the base length is 0.35 * 5 = 1.75 s, and chance makes 0.7 to 1.3 times that of it, so about
    // 1.2 to 2.3 s.
    const crossed = phase >= 1 || (before < 0.5 && phase >= 0.5)
    if (crossed && this.vigor < RESTLESS)
      this.rest = (RESTLESS - this.vigor) * 5 * (0.7 + 0.6 * Math.random())
  }

  private poseTrunk(
    bones: Record<string, Bone>,
    dt: number,
    both: boolean,
    one: boolean,
    arms: Record<Side, boolean>,
  ): void {
    const { t, vigor: v } = this
    const { sin } = Math
    const idle = !both && !one
    const life = Math.min(1, v / ABLE)
    const weak = 1 - life
    const h = TAU * this.phase
    const [rate, depth] = v >= 1 ? [0.3, 0.5] : v > 0 ? [0.6, 1] : [0.25, 0.6]
    const breath = sin(TAU * rate * t) * depth

    this.twitch = Math.max(0, this.twitch - dt)
    // Multiplying by dt makes the odds 0.12 per second at any frame rate. `jerk` then runs through
    // half a sine wave, so it starts and ends at 0.
    if (v <= TWITCH.below && this.twitch === 0 && Math.random() < dt * TWITCH.chance)
      this.twitch = TWITCH.length
    const jerk = this.twitch ? 0.06 * sin((Math.PI * (TWITCH.length - this.twitch)) / TWITCH.length) : 0

    const roll = idle
      ? 0.12 * life * sin(1.7 * t) * sin(0.6 * t)
      : one
        ? (arms.L ? 0.1 : -0.1) * sin(h)
        : 0.08 * sin(h)
    const heave = idle ? 0.01 * life * sin(2.3 * t) : 0.008 * sin(2 * h)
    _hips.set(this.pos.x, HIPS - 0.015 * weak + 0.004 * breath + heave, this.pos.z)
    this.hipsQ(roll, _hipsQ)
    if (bones.hips) {
      bones.hips.position.copy(_hips)
      bones.hips.quaternion.copy(_hipsQ)
    }

    const twist = idle ? 0.15 * life * sin(1.3 * t) : 0.12 * sin(h) * (both ? 1 : 0.6)
    const arch = -0.2 * life + 0.03 * breath + (idle ? 0.08 * life * sin(0.9 * t) : 0)
    _spineQ.copy(_hipsQ)
    if (bones.spine) {
      bones.spine.rotation.set(arch, twist, 0.04 * sin(h) + 0.5 * jerk)
      _spineQ.multiply(bones.spine.quaternion)
    }
    const nod = idle ? 0.25 * life * sin(1.1 * t) : 0.06 * sin(2 * h)
    bones.head?.rotation.set(-0.75 * life + 0.12 * weak + nod, -0.6 * twist + 1.1 * weak + jerk, 0)
  }

  /** On the ground while the body slides past it, then through the air to its next place. */
  private handTarget(side: Side, dt: number, p: number, able: boolean): Vector3 {
    const at = this.hands[side]
    // A pass over 0.5 is the take-off, which keeps the old place as the start of the flight. A
    // leap back of the phase means that a beat has ended, and the hand is planted where its arm
    // reaches now.
    if (dt > 0) {
      if (at.prev < 0.5 && p >= 0.5) at.from.copy(at.planted)
      else if (at.prev > p) this.reach(side, at.planted)
      at.prev = p
    }
    at.stop = able ? null : at.now
    if (at.stop) return at.stop.setY(Math.max(HAND, at.stop.y - HAND_SINK * dt))
    _target.copy(at.planted)
    if (p >= 0.5) {
      const k = smoothstep(0.5, 1, p)
      this.reach(side, _target)
      _target.lerpVectors(at.from, _target, k)
      _target.y += REACH.lift * Math.sin(Math.PI * k)
    }
    // A change of beat can move the target far away at once; at 60 steps per second the hand
    // follows by at most 0.025 a step.
    return at.now.add(_target.sub(at.now).clampLength(0, HAND_SPEED * dt))
  }
}

const _along = new Vector3()
const _reachHips = new Vector3()
const _reachQ = new Quaternion()
const _reachSpine = new Quaternion()
const _shoulder = new Vector3()
const _elbow = new Vector3()
const _wrist = new Vector3()
const _d = new Vector3()
const _pole = new Vector3()
const _lower = new Vector3()
const _up = new Vector3()
const _bend = new Vector3()
const _rest = new Vector3()
const _upperQ = new Quaternion()
const _foreQ = new Quaternion()
const _handQ = new Quaternion()

const hand = (): Hand => ({
  planted: new Vector3(),
  from: new Vector3(),
  prev: 0,
  stop: null,
  now: new Vector3(),
})

/** Carries the frame that stands on a direction, with a second one beside it, onto another such frame. */
function frameRotation(a1: Vector3, b1: Vector3, a2: Vector3, b2: Vector3, out: Quaternion): Quaternion {
  const from = frame(a1, b1, _from)
  const to = frame(a2, b2, _to)
  return out.setFromRotationMatrix(to.multiply(from.transpose()))
}

/**
 * `a` becomes the x axis, and y is what is left of `b` at right angles to it. `b` must not run
 * along `a`, or the cross product is zero and the frame collapses.
 */
function frame(a: Vector3, b: Vector3, out: Matrix4): Matrix4 {
  _x.copy(a).normalize()
  _z.crossVectors(_x, b).normalize()
  return out.makeBasis(_x, _y.crossVectors(_z, _x), _z)
}
const _from = new Matrix4()
const _to = new Matrix4()
const _x = new Vector3()
const _y = new Vector3()
const _z = new Vector3()
