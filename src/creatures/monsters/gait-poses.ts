// The poses that a monster's gait is mixed from: it breathes, shambles, hops, reaches, strikes and gets up.

import type { Bone } from 'three'
import { smoothstep, TAU } from '../../shared/maths'
import { type BodySide, opposite, SIDE, SIDES } from '../bones'
import type { MonsterStyle, StrikeKind } from '../types'
import { bump, GaitPose, type Keys, keyCurve } from './gait-pose'

const { sin, cos, max, PI } = Math

/** What the poses read of the gait that mixes them. */
export interface GaitClock {
  readonly style: MonsterStyle
  readonly t: number
  /** Phase of the stride in radians, and of the hop from 0 to 1. */
  readonly ph: number
  readonly hu: number
  readonly walkK: number
  readonly hopK: number
  readonly reachK: number
  /** How full the lungs are, and the shudder as they empty. */
  readonly br: { k: number; shake: number }
  /**
   * The index picks a channel, so that parts given different ones can drift apart; `rate` sets the
   * pace. Callers treat the value as signed.
   */
  noise(index: number, rate?: number): number
}

/**
 * First and last values agree, so that one hop runs into the next without a jump. Between keys the
 * curve eases: at 0.275, halfway to the second key, the thigh is at 0.
 */
const HOP_THIGH: Keys = [
  [0, -0.3],
  [0.55, 0.3],
  [0.82, -0.36],
  [1, -0.3],
]
/**
 * Must close on itself like the thigh's keys. At 0.4, halfway between 0.62 and 0.06, the knee
 * bends 0.34.
 */
const HOP_KNEE: Keys = [
  [0, 0.5],
  [0.25, 0.62],
  [0.55, 0.06],
  [0.68, 0.42],
  [0.84, 0.14],
  [1, 0.5],
]

/**
 * Scratch poses that every call of `rising` overwrites, so no result may be kept in them. It takes
 * two, because the kneeling pose is blended into the crouching one.
 */
const _crouch = new GaitPose()
const _kneel = new GaitPose()

/** Each breath hauls the whole body upright, and lets it sag again. */
export function idle(p: GaitPose, g: GaitClock): GaitPose {
  const { lean, list, sway, drop, tilt } = g.style
  const { k, shake } = g.br
  const shudder = shake * 0.025 * sin(37 * g.t)
  const weight = g.noise(1, 0.8)
  // From empty to full lungs the spine goes from 0.16 above `lean` to 0.22 below it; the head
  // follows with a wider swing.
  p.set('spine', lean + 0.16 - 0.38 * k + shudder, 0.06 * g.noise(0), list + 0.05 * sway * g.noise(1))
  p.set(
    'head',
    drop + 0.26 - 0.55 * k + 0.06 * g.noise(2) + 1.5 * shudder,
    0.3 * g.noise(3, 0.7),
    tilt * (1 - 0.35 * k) + 0.2 * g.noise(4, 0.8),
  )
  p.set('hips', -0.07 * k, 0.04 * g.noise(5), 0.035 * sway * weight)
  for (const b of SIDES) {
    const { s } = b
    const w = g.noise(s > 0 ? 6 : 7, 1.3)
    p.set(b.upperarm, 0.1 - 0.08 * k + 0.04 * w, -0.25 * s, s * (-0.02 + 0.12 * k))
    p.set(b.forearm, -0.12 - 0.14 * k)
    p.set(b.hand, 0.18)
    p.set(b.fingers, 0, 0, -s * (0.35 + 0.25 * max(0, w)))
    // `weight` has no `s` here: both thighs lean the same way, along with the hips, while the
    // terms with `s` are mirrored.
    p.set(b.thigh, -0.1, 0, 0.04 * s + 0.025 * weight)
    p.set(b.shin, 0.2)
    p.set(b.foot, -0.08)
    // The tilt of the head shares the lift out unevenly: with a tilt of 0.5 and full lungs, one
    // shoulder rises 0.0575 m and the other 0.0425.
    p.sh[b.side] = 0.05 * k * (1 + 0.3 * s * tilt)
  }
  p.hy = 0.012 * k
  return p
}

/** Standing on the good leg, the other held up. */
export function idleHop(p: GaitPose, g: GaitClock, good: BodySide): GaitPose {
  const { s } = good
  const bad = opposite(good)
  // This has to come first: it sets the bones outright, and the lines below add to what it left or
  // replace single values.
  idle(p, g)
  p.r.hips[2] = 0.07 * s + 0.02 * g.noise(1)
  p.r.spine[0] += 0.06
  p.r.spine[2] -= 0.13 * s
  p.hy += 0.008 * sin(2.6 * g.t) - 0.01
  p.set(good.thigh, -0.08, 0, -0.03 * s)
  p.set(good.shin, 0.22)
  p.set(bad.thigh, -0.35 + 0.12 * g.noise(2), 0, -0.1 * s)
  p.set(bad.shin, 0.45)
  for (const b of SIDES) p.r[b.upperarm][2] += 0.14 * b.s
  return p
}

/** The stiff leg swings out sideways, hardly bends, and hitches its shoulder. `f` is the amplitude. */
export function walk(p: GaitPose, { style, ph }: GaitClock, f: number): GaitPose {
  const { lean, list, sway, drop, tilt } = style
  for (const b of SIDES) {
    const { s } = b
    // The two legs are half a stride apart.
    const phase = s > 0 ? ph : ph + PI
    const stiff = b.side === style.stiff ? style.stiffK : 0
    // The clamp must stay inside the power, since a negative cosine to the power 1.5 would be NaN.
    // It also keeps the knee from lifting for half of the stride.
    const lift = max(0, cos(phase + 0.3)) ** 1.5
    // The thigh goes as -sin(phase) and the arm as -sin(phase - 0.7), so each arm swings with the
    // leg of its own side, a little late, and not against it.
    const swing = phase + PI - 0.7
    const thigh = -style.step * f * (1 - 0.25 * stiff) * sin(phase) - 0.06
    const shin = 0.14 + style.knee * f * (1 - 0.8 * stiff) * lift
    p.set(b.thigh, thigh, 0, s * (0.03 + 0.15 * stiff * lift))
    p.set(b.shin, shin)
    p.set(b.foot, -0.2 * (thigh + shin) + 0.4 * stiff * lift)
    p.set(b.upperarm, 0.05 + 0.15 * f * sin(swing), -0.28 * s, s * (0.03 + 0.03 * sin(2 * ph)))
    p.set(b.forearm, -0.12 - 0.12 * max(0, sin(swing - 0.6)))
    p.set(b.hand, 0.2)
    p.set(b.fingers, 0, 0, -0.45 * s)
  }
  p.set('hips', 0, 0.1 * sin(ph), 0.07 * sway * sin(ph))
  // The nod runs at twice the phase, once for each step; the sway runs once a stride, and the
  // spine turns against the hips.
  p.set('spine', lean + 0.1 + 0.07 * sin(2 * ph + 0.4), -0.1 * sin(ph), list - 0.06 * sway * sin(ph))
  p.set('head', drop + 0.06 + 0.1 * sin(2 * ph + 1.2), 0.08 * sin(ph), tilt + 0.12 * sin(ph + 1))
  p.hy = -0.01
  // Only this shoulder is written. The other one and `air` keep what the pose held before, so it
  // matters whether it came in cleared.
  p.sh[style.stiff] = -0.025
  return p
}

/** On the good leg, arms thrown out for balance. */
export function hop(p: GaitPose, { style, hu }: GaitClock, good: BodySide, f: number): GaitPose {
  const { lean, list, drop, tilt } = style
  const { s } = good
  const bad = opposite(good)
  const turn = TAU * hu
  const thigh = keyCurve(HOP_THIGH, hu) * f
  // Unlike the thigh, the knee isn't scaled by `f`: the leg goes on bending in a small hop.
  const knee = keyCurve(HOP_KNEE, hu)
  // Two pulses, 1 at `hu` 0.92 and 0.6 at 0.1, both zero where the hop starts over, so the landing
  // carries on into the next hop without a jump.
  const landing = bump(0.84, 1, hu) + 0.6 * bump(0, 0.2, hu)
  // Peaks at `hu` 0.705, when `hy` lifts the hips by 0.05 m times `f`.
  const flight = bump(0.55, 0.86, hu) * f
  p.set(good.thigh, thigh, 0, -0.03 * s)
  p.set(good.shin, knee)
  p.set(good.foot, -0.3 * (thigh + knee) + 0.25 * flight)
  p.set(bad.thigh, -0.4 + 0.28 * sin(turn + 0.5), 0, -0.12 * s)
  p.set(bad.shin, 0.45 + 0.2 * sin(turn))
  p.set('hips', 0.05, 0.08 * sin(turn), 0.08 * s)
  p.set('spine', lean + 0.18 + 0.16 * (landing + bump(0.15, 0.4, hu)), 0.06 * sin(turn), list - 0.15 * s)
  p.set('head', drop + 0.1 + 0.2 * landing, 0, tilt + 0.15 * sin(turn + 1))
  for (const b of SIDES) {
    p.set(b.upperarm, -0.3 - 0.25 * flight, -0.2 * b.s, b.s * (0.28 + 0.3 * landing))
    p.set(b.forearm, -0.5 - 0.2 * flight)
    p.set(b.hand, 0.25)
    p.set(b.fingers, 0, 0, -0.5 * b.s)
  }
  p.air = flight
  p.hy = 0.05 * flight
  return p
}

/** The habit of its arms; near a prey every monster raises them. */
export function armsVariant(p: GaitPose, { style, walkK, hopK, reachK, ph, br }: GaitClock): void {
  // Blends over what the pose already holds, so the base pose must be set before this is called.
  const both = style.arms === 'reach2'
  const share = both ? 0.85 : 1
  for (const b of SIDES) {
    const { s } = b
    const leads = b.side === style.side
    if (leads && style.arms === 'clutch') {
      p.blendBone(b.upperarm, 0.9, -0.35, 0, 0.12 * s)
      p.blendBone(b.forearm, 0.9, -1.15)
      p.blendBone(b.hand, 0.9, 0)
    }
    const habit = both || (leads && style.arms === 'reach1') ? walkK * (1 - 0.6 * hopK) * share : 0
    // The stronger of habit and reach wins. A `reach1` arm in full walk has 1, or 0.4 in full hop.
    // A clutching arm has no habit here, so its clutch stays until `reachK` grows, and at 1 it is
    // replaced wholly.
    const k = max(habit, reachK * (leads ? 1 : 0.8))
    const raise = style.lift * share + 0.12 * reachK
    p.blendBone(b.upperarm, k, -1.35 * raise + 0.07 * sin(2 * ph) - 0.04 * br.k, -0.1 * s, 0.1 * s)
    p.blendBone(b.forearm, k, -0.25 + 0.06 * sin(2 * ph + 1))
    p.blendBone(b.hand, k, 0.38)
    p.blendBone(b.fingers, k, 0, 0, -0.6 * s)
  }
}

/** `u` runs from 0 to 1: wind-up, blow, return. */
export function strikePose(p: GaitPose, { lean, tilt }: MonsterStyle, kind: StrikeKind, u: number): void {
  // At `u` 0.33 the wind-up is full; at 0.405 wind-up and blow are at 0.5 each; from 0.48 to 0.62
  // the blow is full; at 0.8 it is back to 0.5. At 0 and from 0.98 on both are zero and the pose
  // is left alone.
  const down = smoothstep(0.33, 0.48, u)
  const up = smoothstep(0, 0.33, u) * (1 - down)
  const blow = down * (1 - smoothstep(0.62, 0.98, u))
  if (kind === 'bite') {
    p.blendBone('spine', up, -0.12)
    p.blendBone('spine', blow, lean + 0.55)
    p.blendBone('head', up, -0.35)
    p.blendBone('head', blow, 0.3, 0, tilt)
  } else if (kind === 'both') {
    // Every wind-up is blended before its blow, so that the blow, once full, covers it completely.
    for (const b of SIDES) seize(p, b, up, blow)
    p.blendBone('spine', up, -0.06)
    p.blendBone('spine', blow, lean + 0.38)
    p.blendBone('head', up, -0.2)
    p.blendBone('head', blow, 0.2, 0, 0.5 * tilt)
  } else {
    const { s } = SIDE[kind]
    swipe(p, SIDE[kind], up, blow)
    p.blendBone('spine', up, -0.08, -0.35 * s)
    p.blendBone('spine', blow, lean + 0.42, 0.45 * s)
    p.blendBone('head', blow, 0.25, 0.2 * s, tilt)
  }
}

function swipe(
  p: GaitPose,
  { s, upperarm, forearm, hand, fingers }: BodySide,
  up: number,
  blow: number,
): void {
  p.blendBone(upperarm, up, -1.85, -0.45 * s, s)
  p.blendBone(forearm, up, -1.65)
  p.blendBone(hand, up, 0.3)
  p.blendBone(upperarm, blow, -0.85, 0.3 * s, -0.35 * s)
  p.blendBone(forearm, blow, -0.3)
  p.blendBone(hand, blow, -0.2)
  // `up` is at most 1 - `down` and `blow` at most `down`, so the sum never passes 1, and the
  // fingers stay closed from one into the other.
  p.blendBone(fingers, up + blow, 0, 0, -0.7 * s)
}

function seize(
  p: GaitPose,
  { s, upperarm, forearm, hand, fingers }: BodySide,
  up: number,
  blow: number,
): void {
  p.blendBone(upperarm, up, -1.9, -0.1 * s, 0.35 * s)
  p.blendBone(forearm, up, -0.6)
  p.blendBone(hand, up, 0.3)
  p.blendBone(upperarm, blow, -1.25, 0.25 * s, -0.18 * s)
  p.blendBone(forearm, blow, -0.35)
  p.blendBone(hand, blow, 0.1)
  p.blendBone(fingers, up + blow, 0, 0, -0.7 * s)
}

/** From all fours over one knee into the pose `p`, as `u` runs from 0 to 1. */
export function rising(p: GaitPose, g: GaitClock, u: number, first: BodySide): void {
  const tremor = 0.025 * sin(29 * g.t) + 0.015 * sin(47 * g.t)
  // The first half of `u` goes from all fours to the knee, the second from the knee to `p`. At
  // 0.25 crouch and kneel are mixed evenly, at 0.5 only the kneel shows, at 0.75 it is half `p`,
  // and at 1 the blend leaves `p` as it was.
  const up = smoothstep(0.5, 1, u)
  const low = crouched(_crouch.clear(), g, tremor)
  low.blendPose(kneeling(_kneel.clear(), g, tremor, first), smoothstep(0, 0.5, u))
  p.blendPose(low, 1 - up)
  // Set after the blend, which would let through part of the `air` of a hop.
  p.air = 0
  // The head lolls until the body is nearly up.
  p.r.head[0] += 0.25 * g.noise(2, 1.6) * (1 - up) * (1 - 0.6 * up)
}

function crouched(p: GaitPose, g: GaitClock, tremor: number): GaitPose {
  p.set('hips', 0.35 + tremor, 0.05 * g.noise(5), 0.04 * g.noise(1))
  p.set('spine', 0.75 + 0.06 * g.noise(0, 1.5) + tremor, 0.08 * g.noise(6), g.style.list)
  loll(p, g, 0.5 + tremor)
  for (const b of SIDES) {
    const { s } = b
    p.set(b.thigh, -0.25, 0, 0.1 * s)
    p.set(b.shin, 1.75)
    p.set(b.foot, 0.55)
    p.set(b.upperarm, -1.25 + 0.08 * g.noise(s > 0 ? 6 : 7, 2) + tremor, -0.12 * s, 0.2 * s)
    p.set(b.forearm, -0.15)
    p.set(b.hand, -0.55)
    p.set(b.fingers, 0, 0, -0.3 * s)
  }
  return p
}

/**
 * `first` is the leg brought forward: its thigh at -1.35 and shin at 1.45 nearly cancel out, while
 * the other knee stays folded under. The hand on that side isn't set and relies on the cleared
 * pose.
 */
function kneeling(p: GaitPose, g: GaitClock, tremor: number, first: BodySide): GaitPose {
  const { s } = first
  const other = opposite(first)
  p.set('hips', 0.25 + tremor, 0.06 * s, 0.05 * g.noise(1))
  p.set('spine', 0.62 + 0.06 * g.noise(0, 1.5) + tremor, -0.1 * s, g.style.list)
  loll(p, g, 0.35 + tremor)
  p.set(first.thigh, -1.35, 0, 0.12 * s)
  p.set(first.shin, 1.45)
  p.set(first.foot, -0.05)
  p.set(other.thigh, -0.1, 0, -0.08 * s)
  p.set(other.shin, 1.5)
  p.set(other.foot, 0.5)
  p.set(first.upperarm, -0.95, -0.1 * s, 0.05 * s)
  p.set(first.forearm, -0.85)
  p.set(other.upperarm, -0.75 + tremor, 0.12 * s, -0.18 * s)
  p.set(other.forearm, -0.2)
  p.set(other.hand, -0.4)
  for (const b of SIDES) p.set(b.fingers, 0, 0, -0.4 * b.s)
  return p
}

function loll(p: GaitPose, g: GaitClock, nod: number): void {
  p.set('head', nod + 0.35 * g.noise(2, 1.6), 0.55 * g.noise(3, 1.2), g.style.tilt + 0.5 * g.noise(4, 1.4))
}

/** Laid over the bones of one that sleeps on its feet. */
export function sleepSlump(bones: Record<string, Bone>, t: number): void {
  // Each `rotateX` turns the bone further from where it stands. The bones must be posed afresh
  // before every call, or the slump would add up frame by frame.
  bones.spine.rotateX(0.32 + 0.03 * sin(0.7 * t))
  bones.head.rotateX(0.65 + 0.05 * sin(0.5 * t)).rotateZ(0.15 * sin(0.23 * t))
  for (const b of SIDES) {
    bones[b.upperarm].rotateX(0.18)
    bones[b.forearm].rotateX(0.1)
  }
}
