// The keyframe tool: turns poses, footfalls and holds, written down by an animator, into frames of a clip.
//
// A movement is keyed in centimetres and degrees. Each channel has its own keys: a pose only names what it
// sets. Feet that bear are given as steps on the ground, and stay there; heel and toes roll by themselves.
// Chest, head and arms follow their keys with weight, each at its own pace, so that hands come late.
import { Matrix4, Quaternion, Vector3 } from 'three'
import type { Side } from '../../src/characters/types'
import { type Figure, makeFigure, placeArm, placeLeg, RAD, turned, wristOf } from './figure'

export const FPS = 30
/** The channels are computed in steps of a quarter frame. */
const SUB = 4
const SIDES: readonly Side[] = ['L', 'R']

export type Triple = [number, number, number]
/** Forward, outward, inward turn; elbow; palm turned back; wrist; fingers. */
export type Arm = number[]
/**
 * A hand on something: place in cm from where the movement began (on a loop, from where the body is), then
 * where fingers, palm and elbow point.
 */
export type Hold = { at: Triple; fingers: Triple; palm: Triple; elbow?: Triple }
/** A leg off the ground, from the hips: forward, outward, outward turn; knee; toes down. */
export type Leg = number[]

export interface Pose {
  /** Hips, from their rest: left, up, forward. */
  pelvis?: Triple
  /** Lean forward, turn left, tip right; of the body in space, not of the bone on its parent. */
  hips?: Triple
  chest?: Triple
  head?: Triple
  armL?: Arm
  armR?: Arm
  /** How much a hand keeps to its hold, 0 to 1. */
  gripL?: number
  gripR?: number
  holdL?: Hold
  holdR?: Hold
  /** How much a leg is free of its footfalls, 0 to 1. */
  freeL?: number
  freeR?: number
  legL?: Leg
  legR?: Leg
  /** Knee turned outward. */
  kneeL?: number
  kneeR?: number
}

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
}

export interface Movement {
  frames: number
  loop?: boolean
  /** m/s: the travel of a loop. */
  speed?: number
  /** Travel of a single movement: frame, left, forward, cm. Straight between the keys when `even`. */
  travel?: [frame: number, x: number, z: number][]
  even?: boolean
  keys: Record<number, Pose>
  steps?: Step[]
  takeoff?: number
  touchdown?: number
  /** Radians by which the whole body is turned to the left, for a clip that the game turns back. */
  away?: (frame: number) => number
  /** Hertz, damping and eagerness with which a channel follows its keys. */
  follow?: Partial<Record<'hips' | 'chest' | 'head' | 'arm', readonly [f: number, zeta: number, r: number]>>
  /** The second half of the loop mirrors the first. */
  mirror?: boolean
}

export interface Frame {
  /** Bone rotations in the order of `CLIP_BONES`. */
  q: Quaternion[]
  /** From rest, metres. */
  hips: Vector3
  feet: Record<Side, Vector3>
  root: [x: number, z: number]
}

export const CLIP_BONES = [
  'hips',
  'spine',
  'head',
  ...SIDES.flatMap(s => [`upperarm.${s}`, `forearm.${s}`, `hand.${s}`, `fingers.${s}`]),
  ...SIDES.flatMap(s => [`thigh.${s}`, `shin.${s}`, `foot.${s}`]),
]

const RELAXED_ARM = [2, 7, 6, 14, 24, 0, 14]
const DEFAULTS: Record<string, number[]> = {
  pelvis: [0, 0, 0],
  hips: [0, 0, 0],
  chest: [2, 0, 0],
  head: [0, 0, 0],
  arm: RELAXED_ARM,
  grip: [0],
  free: [0],
  leg: [0, 0, 0, 0, 0],
  knee: [6],
  hold: [0, 100, 30, 0, -1, 0, 0, 0, 1, 0, -0.5, -1],
}
const FOLLOW = {
  hips: [9, 1, 1],
  chest: [5.5, 0.8, 0.6],
  head: [4.2, 0.85, 0.4],
  arm: [4.2, 0.62, 0.7],
} as const

type Curve = (frame: number) => number[]

const flatten = (v: unknown): number[] => {
  if (typeof v === 'number') return [v]
  if (Array.isArray(v)) return v
  const h = v as Hold
  return [...h.at, ...h.fingers, ...h.palm, ...(h.elbow ?? [0, -0.5, -1])]
}

/** A curve through keys that never swings past them, and comes to rest at each extreme. */
export function curve(keys: [frame: number, v: number[]][], frames: number, loop: boolean): Curve {
  const list = keys.slice().sort((a, b) => a[0] - b[0])
  if (loop) {
    const first = list.map(([f, v]): [number, number[]] => [f + frames, v])
    const last = list.map(([f, v]): [number, number[]] => [f - frames, v])
    list.unshift(...last)
    list.push(...first)
  }
  const n = list.length
  const size = list[0][1].length
  const slopes = list.map((_, i) =>
    Array.from({ length: size }, (_, c) => {
      if (i === 0 || i === n - 1) return 0
      const h0 = list[i][0] - list[i - 1][0]
      const h1 = list[i + 1][0] - list[i][0]
      const d0 = (list[i][1][c] - list[i - 1][1][c]) / h0
      const d1 = (list[i + 1][1][c] - list[i][1][c]) / h1
      if (d0 * d1 <= 0) return 0
      const w0 = 2 * h1 + h0
      const w1 = h1 + 2 * h0
      return (w0 + w1) / (w0 / d0 + w1 / d1)
    }),
  )
  return frame => {
    const f = Math.min(Math.max(frame, list[0][0]), list[n - 1][0])
    let i = 0
    while (i < n - 2 && f > list[i + 1][0]) i++
    if (n === 1) return list[0][1]
    const h = list[i + 1][0] - list[i][0]
    const s = (f - list[i][0]) / h
    const s2 = s * s
    const s3 = s2 * s
    return Array.from(
      { length: size },
      (_, c) =>
        list[i][1][c] * (2 * s3 - 3 * s2 + 1) +
        slopes[i][c] * h * (s3 - 2 * s2 + s) +
        list[i + 1][1][c] * (3 * s2 - 2 * s3) +
        slopes[i + 1][c] * h * (s3 - s2),
    )
  }
}

/** Heights of a body thrown up between two frames, as keys of the pelvis; `x` and `z` go along. */
export function thrown(
  [from, to]: [number, number],
  [low, high]: [number, number],
  way: (frame: number) => [x: number, z: number] = () => [0, 0],
): Record<number, Pose> {
  const keys: Record<number, Pose> = {}
  const T = (to - from) / FPS
  for (let f = from; f <= to; f++) {
    const t = (f - from) / FPS
    const [x, z] = way(f)
    keys[f] = { pelvis: [x, low + ((high - low) * t) / T + 490.5 * t * (T - t), z] }
  }
  return keys
}

/** Poses of several lists; where two name a frame, their channels come together. */
export function together(...lists: Record<number, Pose>[]): Record<number, Pose> {
  const out: Record<number, Pose> = {}
  for (const list of lists) {
    for (const [f, pose] of Object.entries(list)) out[Number(f)] = { ...out[Number(f)], ...pose }
  }
  return out
}

/** The same pose seen in a mirror. */
export function mirrored(pose: Pose): Pose {
  const swap = (t?: Triple): Triple | undefined => t && [t[0], -t[1], -t[2]]
  const flip = (t: Triple): Triple => [-t[0], t[1], t[2]]
  const hold = (h?: Hold): Hold | undefined =>
    h && { at: flip(h.at), fingers: flip(h.fingers), palm: flip(h.palm), elbow: h.elbow && flip(h.elbow) }
  const out: Pose = {
    pelvis: pose.pelvis && flip(pose.pelvis),
    hips: swap(pose.hips),
    chest: swap(pose.chest),
    head: swap(pose.head),
    armL: pose.armR,
    armR: pose.armL,
    gripL: pose.gripR,
    gripR: pose.gripL,
    holdL: hold(pose.holdR),
    holdR: hold(pose.holdL),
    freeL: pose.freeR,
    freeR: pose.freeL,
    legL: pose.legR,
    legR: pose.legL,
    kneeL: pose.kneeR,
    kneeR: pose.kneeL,
  }
  return Object.fromEntries(Object.entries(out).filter(([, v]) => v !== undefined))
}

/** The same movement to the other side. */
export function mirrorMovement(m: Movement): Movement {
  return {
    ...m,
    keys: Object.fromEntries(Object.entries(m.keys).map(([f, pose]) => [f, mirrored(pose)])),
    steps: m.steps?.map(mirrorStep),
    travel: m.travel?.map(([f, x, z]) => [f, -x, z]),
  }
}
const mirrorStep = (s: Step): Step => ({
  ...s,
  side: s.side === 'L' ? 'R' : 'L',
  at: s.at && [-s.at[0], s.at[1]],
  yaw: s.yaw && -s.yaw,
})

/** Frames of a movement on the reference figure. */
export function animate(given: Movement): Frame[] {
  const m = given.mirror ? unfold(given) : given
  const figure = makeFigure()
  const { frames, loop = false } = m
  const span = loop ? frames : frames - 1
  const dense = span * SUB + (loop ? 0 : 1)

  // Channels, then the weight with which they follow.
  const channel = (name: string, kind: string): number[][] => {
    const base = DEFAULTS[kind]
    const poses = Object.entries(m.keys).map(([f, pose]): [number, number[]] => {
      const value = pose[name as keyof Pose]
      return [Number(f), value === undefined ? [] : flatten(value)]
    })
    // A shorter list leaves the rest of the channel on its way between its other keys.
    const parts = base.map((rest, i) => {
      const keys = poses
        .filter(([, v]) => v[i] !== undefined)
        .map(([f, v]): [number, number[]] => [f, [v[i]]])
      return curve(keys.length ? keys : [[0, [rest]]], frames, loop)
    })
    return Array.from({ length: dense }, (_, i) => parts.map(at => at(i / SUB)[0]))
  }
  const weighted = (values: number[][], kind: keyof typeof FOLLOW) =>
    follow(values, m.follow?.[kind] ?? FOLLOW[kind], loop)

  const pelvis = channel('pelvis', 'pelvis')
  const hips = weighted(channel('hips', 'hips'), 'hips')
  const chest = weighted(channel('chest', 'chest'), 'chest')
  const head = weighted(channel('head', 'head'), 'head')
  const arms = { L: weighted(channel('armL', 'arm'), 'arm'), R: weighted(channel('armR', 'arm'), 'arm') }
  const grips = { L: channel('gripL', 'grip'), R: channel('gripR', 'grip') }
  const holds = { L: channel('holdL', 'hold'), R: channel('holdR', 'hold') }
  const frees = { L: channel('freeL', 'free'), R: channel('freeR', 'free') }
  const legs = { L: channel('legL', 'leg'), R: channel('legR', 'leg') }
  const knees = { L: channel('kneeL', 'knee'), R: channel('kneeR', 'knee') }

  const root = travelOf(m)
  const feet = { L: footfalls(m, 'L', figure), R: footfalls(m, 'R', figure) }

  const rest = figure.rig.J.hips
  const place = (i: number, drop = 0): void => {
    const [rx, rz] = root(i / SUB)
    const [x, y, z] = pelvis[i]
    const { bones } = figure
    bones.hips.position.set(rest.x + x / 100 + rx, rest.y + y / 100 - drop, rest.z + z / 100 + rz)
    const h = turned(...(hips[i] as Triple), bones.hips.quaternion)
    const c = turned(...(chest[i] as Triple))
    const w = turned(...(head[i] as Triple))
    bones.spine.quaternion.copy(h).invert().multiply(c)
    bones.head.quaternion.copy(c).invert().multiply(w)
  }

  // Hips that would tear a bearing foot off the ground come down, gently.
  const drops = Array.from({ length: dense }, (_, i) => {
    place(i)
    const f = i / SUB
    if (m.takeoff !== undefined && f > m.takeoff && f < m.touchdown!) return 0
    return Math.max(0, ...SIDES.map(side => tooHigh(figure, side, feet[side](f), frees[side][i][0])))
  })
  const eased = soften(drops, loop)

  const foot = { at: new Vector3(), q: new Quaternion() }
  const count = frames
  return Array.from({ length: count }, (_, frame) => {
    const i = Math.min(frame * SUB, dense - 1)
    place(i, eased[i])
    const [rx, rz] = root(frame)
    for (const side of SIDES) {
      const hold = holds[side][i].slice()
      if (m.speed) hold[2] += 100 * rz
      poseArm(figure, side, arms[side][i], grips[side][i][0], hold)
      const free = frees[side][i][0]
      const ground = feet[side](frame)
      freeLeg(figure, side, legs[side][i], foot)
      const knee = kneeFront(figure, side, knees[side][i][0], legs[side][i], ground.q, free)
      const at = ground.at.clone().lerp(foot.at, free)
      const q = ground.q.clone().slerp(foot.q, free)
      if (!ground.bears || free > 0) clear(figure, at, q)
      placeLeg(figure, side, at, q, knee)
    }
    if (m.away) figure.bones.hips.quaternion.premultiply(swivel(figure, m.away(frame), rx, rz))
    return read(figure, rx, rz)
  })
}

/** Turns the hips' place round the middle of the ground, and returns the turn that their rotation needs. */
function swivel(figure: Figure, angle: number, rx: number, rz: number): Quaternion {
  const turn = new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), angle)
  const middle = new Vector3(rx, 0, rz)
  figure.bones.hips.position.sub(middle).applyQuaternion(turn).add(middle)
  return turn
}

/** A mirrored second half: keys and steps of the first half come again on the other side. */
function unfold(m: Movement): Movement {
  const half = m.frames / 2
  const keys: Record<number, Pose> = {}
  for (const [f, pose] of Object.entries(m.keys)) {
    keys[Number(f)] = { ...keys[Number(f)], ...pose }
    const there = (Number(f) + half) % m.frames
    keys[there] = { ...mirrored(pose), ...keys[there] }
  }
  const stride = ((m.speed ?? 0) * 100 * half) / FPS
  const steps = (m.steps ?? []).flatMap(s => [s, shifted(mirrorStep(s), half, stride)])
  return { ...m, mirror: false, keys, steps }
}

const shifted = (s: Step, by: number, z: number): Step => ({
  ...s,
  from: s.from + by,
  to: s.to + by,
  rise: s.rise === undefined ? undefined : s.rise + by,
  heel: s.heel?.map(([f, up]) => [f + by, up]),
  up: s.up?.map(([f, height]) => [f + by, height]),
  at: [s.at?.[0] ?? 0, (s.at?.[1] ?? 0) + z],
})

function travelOf(m: Movement): (frame: number) => [number, number] {
  if (m.speed) {
    const v = m.speed / FPS
    return f => [0, v * f]
  }
  const { travel } = m
  if (!travel) return () => [0, 0]
  const keys = travel.map(([f, x, z]): [number, number[]] => [f, [x / 100, z / 100]])
  const smooth = curve(keys, m.frames, false)
  return f => {
    if (!m.even) return smooth(f) as [number, number]
    let i = 0
    while (i < keys.length - 2 && f > keys[i + 1][0]) i++
    const [[f0, a], [f1, b]] = [keys[i], keys[i + 1]]
    const s = (f - f0) / (f1 - f0)
    return [a[0] + (b[0] - a[0]) * s, a[1] + (b[1] - a[1]) * s]
  }
}

/** A mass on a spring that follows its keys: it starts late, and carries on a little. */
function follow(keys: number[][], [f, zeta, r]: readonly number[], loop: boolean): number[][] {
  const h = 1 / (FPS * SUB)
  const w = 2 * Math.PI * f
  const n = keys.length
  const size = keys[0].length
  const out = keys.map(k => k.slice())
  for (let c = 0; c < size; c++) {
    let y = keys[0][c]
    let v = 0
    const rounds = loop ? 4 : 1
    for (let k = 0; k < rounds; k++) {
      for (let i = 0; i < n; i++) {
        const before = loop ? keys[(i + n - 1) % n][c] : keys[Math.max(0, i - 1)][c]
        const speed = (keys[i][c] - before) / h
        // A turn of 360° on the way round isn't a movement.
        const push = Math.abs(speed * h) > 90 ? 0 : speed
        v += h * (w * w * (keys[i][c] - y) - 2 * zeta * w * (v - r * push))
        y += h * v
        out[i][c] = y
      }
    }
  }
  return out
}

/** Widens and rounds peaks, so that a correction comes and goes without a jerk. */
function soften(values: number[], loop: boolean): number[] {
  if (!values.some(v => v > 0)) return values
  const n = values.length
  const at = (list: number[], i: number) => list[loop ? (i + 8 * n) % n : Math.min(n - 1, Math.max(0, i))]
  const reach = 2 * SUB
  let out = values.map((_, i) => {
    let most = 0
    for (let k = -reach; k <= reach; k++) most = Math.max(most, at(values, i + k))
    return most
  })
  for (let pass = 0; pass < 2; pass++) {
    const from = out
    out = from.map((_, i) => {
      let sum = 0
      for (let k = -reach / 2; k <= reach / 2; k++) sum += at(from, i + k)
      return sum / (reach + 1)
    })
  }
  return out
}

const _v = new Vector3()
const _w = new Vector3()
const _q = new Quaternion()

interface Ground {
  at: Vector3
  q: Quaternion
  bears: boolean
}

/** How far a hip joint is above what the leg on this foot allows. */
function tooHigh(figure: Figure, side: Side, ground: Ground, free: number): number {
  if (free > 0.5) return 0
  const { hips } = figure.bones
  const thigh = figure.bones[`thigh.${side}`]
  _v.copy(thigh.position).applyQuaternion(hips.quaternion).add(hips.position)
  const reach =
    0.9965 * (figure.bones[`shin.${side}`].position.length() + figure.bones[`foot.${side}`].position.length())
  const flat = (_v.x - ground.at.x) ** 2 + (_v.z - ground.at.z) ** 2
  const high = ground.at.y + Math.sqrt(Math.max(0, reach * reach - flat))
  return Math.max(0, _v.y - high) * (1 - free)
}

/** Where a foot of this side stands or flies at a frame, on its way over the ground. */
function footfalls(m: Movement, side: Side, figure: Figure): (frame: number) => Ground {
  const own = (m.steps ?? []).filter(s => s.side === side)
  if (!own.length) own.push({ side, from: 0, to: m.frames })
  const stride = ((m.speed ?? 0) * 100 * m.frames) / FPS
  const steps = (
    m.loop ? [-1, 0, 1].flatMap(k => own.map(s => shifted(s, k * m.frames, k * stride))) : own
  ).sort((a, b) => a.from - b.from)
  const rest = figure.rig.J[`ankle_${side}`]

  const pitchOf = (s: Step, f: number): number => {
    if (s.heel)
      return curve(
        s.heel.map(([at, up]): [number, number[]] => [at, [up]]),
        m.frames,
        false,
      )(f)[0]
    const tip = s.tiptoe ?? 0
    const flat = s.flat ?? 3
    const rise = s.rise ?? s.to
    let pitch = tip
    if (s.strike && f < s.from + flat) pitch = -s.strike * (1 - (f - s.from) / flat) ** 1.6
    if (s.push && f > rise) {
      const x = (f - rise) / (s.to - rise)
      pitch += (s.push - tip) * x * x * (2 - x)
    }
    return pitch
  }
  const heightOf = (s: Step, f: number): number =>
    s.up
      ? curve(
          s.up.map(([at, up]): [number, number[]] => [at, [up]]),
          m.frames,
          false,
        )(f)[0] / 100
      : 0
  const stand = (s: Step, f: number): Ground => {
    const pitch = pitchOf(s, Math.min(Math.max(f, s.from), s.to))
    const yaw = s.yaw ?? 0
    const at = new Vector3(rest.x + (s.at?.[0] ?? 0) / 100, rest.y, rest.z + (s.at?.[1] ?? 0) / 100)
    at.y += heightOf(s, Math.min(Math.max(f, s.from), s.to))
    const q = turned(pitch, yaw, 0)
    const pivot = pitch > 0 ? figure.ball : figure.heel
    at.add(_w.copy(pivot).applyQuaternion(turned(0, yaw, 0, _q)))
    at.sub(_w.copy(pivot).applyQuaternion(q))
    return { at, q, bears: true }
  }
  const fly = (a: Step, b: Step, f: number): Ground => {
    const T = b.from - a.to
    const s = (f - a.to) / T
    const e = 0.25
    const p0 = stand(a, a.to).at
    const p1 = stand(b, b.from).at
    const v0 = p0
      .clone()
      .sub(stand(a, a.to - e).at)
      .multiplyScalar(T / e)
    const v1 = stand(b, b.from + e)
      .at.sub(p1)
      .multiplyScalar(T / e)
    const way = p1.distanceTo(p0)
    v0.clampLength(0, 1.5 * way + 0.05)
    v1.clampLength(0, way + 0.05)
    const s2 = s * s
    const s3 = s2 * s
    const at = p0.multiplyScalar(2 * s3 - 3 * s2 + 1)
    at.addScaledVector(v0, s3 - 2 * s2 + s)
      .addScaledVector(p1, 3 * s2 - 2 * s3)
      .addScaledVector(v1, s3 - s2)
    // Highest a little before half-way: the heel comes up first.
    const e2 = s ** 0.8
    at.y += ((a.lift ?? 3) / 100) * 16 * e2 ** 2 * (1 - e2) ** 2
    const out = pitchOf(a, a.to)
    const into = pitchOf(b, b.from)
    const half = a.swing ?? out * 0.25 + 6
    const pitch = curve(
      [
        [-0.15, [out * 0.85]],
        [0.06, [out]],
        [0.55, [half]],
        [0.88, [into]],
        [1.1, [into]],
      ],
      1,
      false,
    )(s)[0]
    const turn = s2 * (3 - 2 * s)
    const yaw = (a.yaw ?? 0) + ((b.yaw ?? 0) - (a.yaw ?? 0)) * turn
    return { at, q: turned(pitch, yaw, 0), bears: false }
  }
  return f => {
    const now = steps.find(s => f >= s.from - 1e-6 && f <= s.to + 1e-6)
    if (now) return stand(now, f)
    const next = steps.findIndex(s => s.from > f)
    if (next === 0) return { ...stand(steps[0], f), bears: false }
    if (next < 0) return { ...stand(steps[steps.length - 1], f), bears: false }
    return fly(steps[next - 1], steps[next], f)
  }
}

/** Lifts a foot in the air that would go into the ground. */
function clear(figure: Figure, at: Vector3, q: Quaternion): void {
  const low = Math.min(_w.copy(figure.heel).applyQuaternion(q).y, _w.copy(figure.ball).applyQuaternion(q).y)
  at.y = Math.max(at.y, -low)
}

/** A leg that hangs from the hips by its own angles. */
function freeLeg(figure: Figure, side: Side, leg: number[], out: { at: Vector3; q: Quaternion }): void {
  const [forward, outward, turn, knee, toes] = leg
  const s = side === 'L' ? 1 : -1
  const { hips } = figure.bones
  const thigh = hips.quaternion.clone().multiply(hipTurn(s, forward, outward, turn))
  const shin = thigh.clone().multiply(_q.setFromAxisAngle(_w.set(1, 0, 0), knee * RAD))
  out.at.copy(figure.bones[`thigh.${side}`].position).applyQuaternion(hips.quaternion).add(hips.position)
  out.at.add(_w.copy(figure.bones[`shin.${side}`].position).applyQuaternion(thigh))
  out.at.add(_w.copy(figure.bones[`foot.${side}`].position).applyQuaternion(shin))
  out.q.copy(shin).multiply(_q.setFromAxisAngle(_w.set(1, 0, 0), toes * RAD))
}

function hipTurn(s: number, forward: number, outward: number, turn: number): Quaternion {
  const q = new Quaternion().setFromAxisAngle(_w.set(1, 0, 0), -forward * RAD)
  q.multiply(_q.setFromAxisAngle(_w.set(0, 0, 1), s * outward * RAD))
  return q.multiply(_q.setFromAxisAngle(_w.set(0, 1, 0), s * turn * RAD))
}

/** Where the knee faces: between hips and toes on the ground, by the leg's own angles in the air. */
function kneeFront(
  figure: Figure,
  side: Side,
  outward: number,
  leg: number[],
  foot: Quaternion,
  free: number,
): Vector3 {
  const s = side === 'L' ? 1 : -1
  const { hips } = figure.bones
  const own = new Vector3(0, 0, 1)
    .applyQuaternion(hipTurn(s, leg[0], leg[1], leg[2]))
    .applyQuaternion(hips.quaternion)
  const toes = new Vector3(0, 0, 1).applyQuaternion(foot)
  toes.y = 0
  const body = new Vector3(0, 0, 1).applyQuaternion(hips.quaternion)
  const bears = toes
    .normalize()
    .add(body)
    .normalize()
    .applyAxisAngle(_w.set(0, 1, 0), s * outward * RAD)
  return bears.lerp(own, free).normalize()
}

/** An arm from its angles, drawn to its hold as far as it grips. */
function poseArm(figure: Figure, side: Side, arm: number[], grip: number, hold: number[]): void {
  const s = side === 'L' ? 1 : -1
  const [forward, outward, inward, elbow, palm, wrist, fingers] = arm
  const { bones } = figure
  const upper = bones[`upperarm.${side}`].quaternion
  const fore = bones[`forearm.${side}`].quaternion
  const hand = bones[`hand.${side}`].quaternion
  upper.copy(hipTurn(s, forward, outward, -inward))
  fore.setFromAxisAngle(_w.set(1, 0, 0), -elbow * RAD)
  fore.multiply(_q.setFromAxisAngle(_w.set(0, 1, 0), -s * 0.6 * palm * RAD))
  hand.setFromAxisAngle(_w.set(0, 1, 0), -s * 0.4 * palm * RAD)
  hand.multiply(_q.setFromAxisAngle(_w.set(0, 0, 1), -s * wrist * RAD))
  bones[`fingers.${side}`].quaternion.setFromAxisAngle(_w.set(0, 0, 1), -s * fingers * RAD)
  if (grip <= 0) return

  const free = [upper.clone(), fore.clone(), hand.clone()]
  const from = wristOf(figure, side, new Vector3())
  const target = new Vector3(hold[0], hold[1], hold[2]).divideScalar(100)
  const to = new Vector3(hold[3], hold[4], hold[5]).normalize()
  const face = new Vector3(hold[6], hold[7], hold[8])
  // Fingers hang along −y; the palm faces the body: −x on the left, +x on the right.
  const q = palmFrame(to, face, s)
  const chest = bones.hips.quaternion.clone().multiply(bones.spine.quaternion)
  const held = chest.multiply(free[0]).multiply(free[1]).multiply(free[2])
  const elbowTo = new Vector3(hold[9], hold[10], hold[11])
  placeArm(figure, side, from.lerp(target, grip), held.slerp(q, grip), elbowTo)
  if (grip < 1) {
    const g = Math.min(1, grip * 1.6)
    upper.copy(free[0].slerp(upper, g))
    fore.copy(free[1].slerp(fore, g))
    hand.copy(free[2].slerp(hand, g))
  }
}

function palmFrame(fingers: Vector3, palm: Vector3, s: number): Quaternion {
  const y = fingers.clone().negate()
  const x = palm.clone().multiplyScalar(-s)
  x.addScaledVector(y, -x.dot(y)).normalize()
  const z = new Vector3().crossVectors(x, y)
  // The rotation that takes the axes x, y, z to these three.
  return new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(x, y, z))
}

function read(figure: Figure, rx: number, rz: number): Frame {
  const { bones, rig } = figure
  const ankle = (side: Side): Vector3 => {
    const thigh = bones[`thigh.${side}`]
    const shin = bones[`shin.${side}`]
    const p = bones[`foot.${side}`].position.clone().applyQuaternion(shin.quaternion).add(shin.position)
    p.applyQuaternion(thigh.quaternion).add(thigh.position)
    p.applyQuaternion(bones.hips.quaternion).add(bones.hips.position)
    p.sub(rig.J[`ankle_${side}`])
    p.x -= rx
    p.z -= rz
    return p
  }
  const hips = bones.hips.position.clone().sub(rig.J.hips)
  hips.x -= rx
  hips.z -= rz
  return {
    q: CLIP_BONES.map(name => bones[name].quaternion.clone().normalize()),
    hips,
    feet: { L: ankle('L'), R: ankle('R') },
    root: [rx, rz],
  }
}
