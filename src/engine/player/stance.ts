// Turning on the spot: the feet stay where they stand while the body turns over them, and step after it in turn.

import { type Bone, Quaternion, Vector3 } from 'three'
import { solveLeg } from '../../characters/motion/leg-solver'
import type { Side } from '../../characters/types'
import { angleDelta, clamp, ramp as ease } from '../../shared/maths'
import { UP } from '../../shared/space'
import { ankle, turnHips } from './gait'

/** Turn of the body that a foot bears before it steps, and at most. */
const TWIST = 0.35
const MOST = 0.9
/** Once he has stood still for `wait` seconds, the feet come back under him from smaller turns too. */
const EASE_UP = { twist: 0.12, wait: 0.4 }
/** Seconds of a step, its height, and how far it goes ahead of a turn of one radian a second. */
const STEP = { time: 0.2, high: 0.05, ahead: 0.16 }
/** The hips' share of the way between feet and chest. */
const HIPS = 0.5

const SIDES: readonly Side[] = ['L', 'R']

interface Foot {
  /** Heading on the ground. */
  yaw: number
  /** Since its step began; infinite while it stands. */
  t: number
  from: number
}

export class Stance {
  private readonly feet: Record<Side, Foot> = {
    L: { yaw: 0, t: Number.POSITIVE_INFINITY, from: 0 },
    R: { yaw: 0, t: Number.POSITIVE_INFINITY, from: 0 },
  }
  private yaw = 0
  private still = 0

  /** Both feet under the body: he goes, or does something else. */
  gather(yaw: number): void {
    this.yaw = yaw
    for (const side of SIDES) Object.assign(this.feet[side], { yaw, t: Number.POSITIVE_INFINITY })
  }

  /** Over a standing pose. */
  apply(bones: Record<string, Bone>, yaw: number, step: number): void {
    if (step <= 0) return
    const rate = angleDelta(this.yaw, yaw) / step
    this.yaw = yaw
    this.still = Math.abs(rate) < 0.05 ? this.still + step : 0
    const { L, R } = this.feet
    const left = this.behind(L)
    const right = this.behind(R)
    const bears = this.still > EASE_UP.wait ? EASE_UP.twist : TWIST
    if (L.t >= STEP.time && R.t >= STEP.time && Math.max(Math.abs(left), Math.abs(right)) > bears) {
      const first = Math.abs(left) > Math.abs(right) ? L : R
      first.t = 0
      first.from = first.yaw
    }
    for (const side of SIDES) this.move(this.feet[side], rate, step)
    const twist = (this.behind(L) + this.behind(R)) / 2
    if (Math.abs(this.behind(L)) + Math.abs(this.behind(R)) < 1e-3) return

    for (const side of SIDES) ankle(bones, side, _at[side])
    turnHips(bones, -twist * HIPS, true)
    for (const side of SIDES) this.place(bones, side)
  }

  /** How far the body has turned past a foot. */
  private behind(foot: Foot): number {
    return clamp(angleDelta(foot.yaw, this.yaw), -MOST, MOST)
  }

  private move(foot: Foot, rate: number, step: number): void {
    if (foot.t >= STEP.time) return
    foot.t += step
    const goal = this.yaw + rate * STEP.ahead
    foot.yaw = foot.from + angleDelta(foot.from, goal) * ease(foot.t / STEP.time)
  }

  private place(bones: Record<string, Bone>, side: Side): void {
    const foot = this.feet[side]
    const at = _at[side]
    const turn = -this.behind(foot)
    at.applyAxisAngle(UP, turn)
    if (foot.t < STEP.time) at.y += STEP.high * Math.sin((Math.PI * foot.t) / STEP.time)
    solveLeg(bones, side, at)
    // The sole lies as the hips had it: it turns on with the foot.
    const twist = (this.behind(this.feet.L) + this.behind(this.feet.R)) / 2
    const bone = bones[`foot.${side}`]
    _shin.copy(bones.hips.quaternion).multiply(bones[`thigh.${side}`].quaternion)
    _shin.multiply(bones[`shin.${side}`].quaternion)
    _sole
      .setFromAxisAngle(UP, turn + twist * HIPS)
      .multiply(_shin)
      .multiply(bone.quaternion)
    bone.quaternion.copy(_shin.invert()).multiply(_sole)
  }
}

const _at = { L: new Vector3(), R: new Vector3() }
const _shin = new Quaternion()
const _sole = new Quaternion()
