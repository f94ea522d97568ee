// Footfalls for the keyframe tool: a foot that bears rolls over its sole from heel to toes without slipping,
// and flies to its next place clear of the ground.
import { type Quaternion, Vector3 } from 'three'
import type { Side } from '../../src/characters/types'
import { clamp, lerp, ramp } from '../../src/shared/maths'
import { curve, hermite } from './courbe'
import { type Figure, turned } from './figure'

/** A foot on the ground. Frames may be fractions. */
export interface Step {
  side: Side
  from: number
  to: number
  /** Left and forward of where the foot rests on a standing body, cm. */
  at?: [x: number, z: number]
  /** Toes turned to the left. */
  yaw?: number
  /** Height of what it stands on, cm. */
  up?: [frame: number, height: number][]
  /** Toes up as the heel lands, and frames until the sole is down. */
  strike?: number
  flat?: number
  /** Frame at which the heel leaves the ground, and how far it is up as the toes leave. */
  rise?: number
  push?: number
  /** Stands on the ball from the start, heel up by this much. */
  tiptoe?: number
  /** Or the foot's angle, toes down, at frames of its own. */
  heel?: [frame: number, up: number][]
  /** Way to the next step: height of the arc, cm, and angle of the foot half-way. */
  lift?: number
  swing?: number
  /** Share of the way at which the arc is highest: before half of it, for the heel comes up first. */
  peak?: number
  /** Degrees that the toes go on dropping after they have left. */
  trail?: number
}

export interface Foot {
  /** The ankle. */
  at: Vector3
  q: Quaternion
}

/** Metres that a swinging sole keeps from the ground, and over how many it is eased away from there. */
const CLEARANCE = 0.028
const EASE = 0.03

/** The same step `by` frames later and `z` cm farther. */
export const shifted = (s: Step, by: number, z: number): Step => ({
  ...s,
  from: s.from + by,
  to: s.to + by,
  rise: s.rise === undefined ? undefined : s.rise + by,
  heel: s.heel?.map(([f, up]) => [f + by, up]),
  up: s.up?.map(([f, height]) => [f + by, height]),
  at: [s.at?.[0] ?? 0, (s.at?.[1] ?? 0) + z],
})

/** Where a foot stands or flies at a frame, on its way over these steps of its own. */
export function footfalls(figure: Figure, own: Step[]): (frame: number) => Foot {
  const steps = own.toSorted((a, b) => a.from - b.from)
  return f => {
    const next = steps.findIndex(s => s.to >= f)
    const step = steps.at(next)!
    return next > 0 && f < step.from ? fly(figure, steps[next - 1], step, f) : stand(figure, step, f)
  }
}

/** Height of an ankle whose sole, turned so, just touches the ground. */
export function ankleHeight(figure: Figure, q: Quaternion): number {
  return -Math.min(...figure.sole.map(p => p.clone().applyQuaternion(q).y))
}

function pitchOf(s: Step, f: number): number {
  if (s.heel) return curve(s.heel)(f)
  const { tiptoe = 0, flat = 3, rise = s.to } = s
  let pitch = tiptoe
  if (s.strike && f < s.from + flat) pitch = -s.strike * (1 - (f - s.from) / flat) ** 1.6
  if (s.push && f > rise) pitch += (s.push - tiptoe) * ((f - rise) / (s.to - rise)) ** 1.9
  return pitch
}

function stand(figure: Figure, s: Step, frame: number): Foot {
  const f = clamp(frame, s.from, s.to)
  const q = turned(pitchOf(s, f), s.yaw ?? 0, 0)
  const heights = figure.sole.map(p => p.clone().applyQuaternion(q).y)
  const pivot = figure.sole[heights.indexOf(Math.min(...heights))]
  const rest = figure.rig.J[`ankle_${s.side}`]
  const [x, z] = s.at ?? [0, 0]
  const at = new Vector3(0, 0, pivot.z).applyQuaternion(turned(0, s.yaw ?? 0, 0))
  at.add(new Vector3(rest.x + x / 100, s.up ? curve(s.up)(f) / 100 : 0, rest.z + z / 100))
  return { at: at.sub(pivot.clone().applyQuaternion(q)), q }
}

function fly(figure: Figure, a: Step, b: Step, f: number): Foot {
  const T = b.from - a.to
  const s = (f - a.to) / T
  const e = 0.25
  const p0 = stand(figure, a, a.to).at
  const p1 = stand(figure, b, b.from).at
  const way = p1.distanceTo(p0)
  const v0 = p0.clone().sub(stand(figure, a, a.to - e).at)
  const v1 = stand(figure, b, b.from + e).at.sub(p1)
  v0.multiplyScalar(T / e).clampLength(0, 1.5 * way + 0.05)
  v1.multiplyScalar(T / e).clampLength(0, way + 0.05)
  const at = new Vector3(...(['x', 'y', 'z'] as const).map(k => hermite(p0[k], v0[k], p1[k], v1[k], s)))
  const early = s ** -(1 / Math.log2(a.peak ?? 0.42))
  at.y += ((a.lift ?? 3) / 100) * 16 * early ** 2 * (1 - early) ** 2

  const out = pitchOf(a, a.to)
  const into = pitchOf(b, b.from)
  const pitch = curve([
    [-0.2, out * 0.6],
    [0, out],
    [0.16, out + (a.trail ?? 0.1 * out)],
    [0.55, a.swing ?? out * 0.25 + 6],
    [0.92, into],
  ])(s)
  const q = turned(pitch, lerp(a.yaw ?? 0, b.yaw ?? 0, ramp(s)), 0)

  const free = Math.sin(Math.PI * s) ** 0.7
  const spare = at.y - ankleHeight(figure, q) - CLEARANCE * free
  const eased = Math.max(0, EASE * free - Math.abs(spare))
  at.y += Math.max(0, -spare) + (eased && eased ** 2 / (4 * EASE * free))
  return { at, q }
}
