// The keyframe tool: turns poses, footfalls and holds, written down by an animator, into frames of a clip.
//
// A movement is keyed in centimetres and degrees. Each channel has its own keys: a pose only names what it
// sets. Feet that bear are given as steps on the ground, and stay there; heel and toes roll by themselves.
// Chest, head and arms follow their keys with weight, each at its own pace, so that hands come late.
import { Matrix4, Quaternion, Vector3 } from 'three'
import type { Side } from '../../src/characters/types'
import { clamp, mod, ramp } from '../../src/shared/maths'
import { curve, type Key } from './courbe'
import {
  bulkHeight,
  type Figure,
  makeFigure,
  moveOf,
  placeArm,
  placeLeg,
  RAD,
  turned,
  wristOf,
} from './figure'
import { ankleHeight, type Foot, footfalls, type Step, shifted } from './pas'

export const FPS = 30
/** The channels are computed in steps of a quarter frame. */
const SUB = 4
const SIDES: readonly Side[] = ['L', 'R']

export type Triple = [number, number, number]
/** Lean forward, turn left, tip right, twist left; of the body in space, not of the bone on its parent. */
type Turn = [lean: number, yaw: number, tip: number, twist?: number]
/** Forward, outward, inward turn; elbow; palm turned back; wrist; fingers. */
export type Arm = number[]
/**
 * A hand on something: place in cm from where the movement began (on a loop, from where the body is), then
 * where fingers, palm and elbow point.
 */
export type Hold = { at: Triple; fingers: Triple; palm: Triple; elbow?: Triple }
/** A leg off the ground, from the hips: forward, outward, outward turn; knee; toes down. */
type Leg = number[]

export interface Pose {
  /** Hips, from their rest: left, up, forward. */
  pelvis?: Triple
  hips?: Turn
  chest?: Turn
  head?: Turn
  /** How much the trunk lies on the ground, whatever the height of `pelvis`: 0 to 1. */
  lies?: number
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
  /** A hand that holds on to a part of the body: its holds are given on the standing figure, and go along. */
  on?: Partial<Record<Side, string>>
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

export const HANG: Arm = [2, 6.5, 6, 16, 20, 0, 20]
const DEFAULTS: Record<string, number[]> = {
  pelvis: [0, 0, 0],
  hips: [0, 0, 0, 0],
  chest: [2, 0, 0, 0],
  head: [0, 0, 0, 0],
  lies: [0],
  arm: HANG,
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
/** How a hand follows its forearm, and the degrees that a wrist gives. */
const HAND = { follow: [4.5, 0.7, 0], most: 16 } as const

const flatten = (v: unknown): number[] => {
  if (typeof v === 'number') return [v]
  if (Array.isArray(v)) return v
  const h = v as Hold
  return [...h.at, ...h.fingers, ...h.palm, ...(h.elbow ?? [0, -0.5, -1])]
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
function mirrored(pose: Pose): Pose {
  const swap = (t?: Turn) => t?.map((v = 0, i) => (i ? -v : v)) as Turn | undefined
  const flip = (t: Triple): Triple => [-t[0], t[1], t[2]]
  const hold = (h?: Hold): Hold | undefined =>
    h && { at: flip(h.at), fingers: flip(h.fingers), palm: flip(h.palm), elbow: h.elbow && flip(h.elbow) }
  const out: Pose = {
    lies: pose.lies,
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
      const keys = poses.filter(([, v]) => v[i] !== undefined).map(([f, v]): Key => [f, v[i]])
      return curve(keys.length ? keys : [[0, rest]], loop ? frames : 0)
    })
    return Array.from({ length: dense }, (_, i) => parts.map(at => at(i / SUB)))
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
  const feet = { L: footfalls(figure, stepsOf(m, 'L')), R: footfalls(figure, stepsOf(m, 'R')) }
  const drags = { L: dragOf(arms.L, loop), R: dragOf(arms.R, loop) }

  const rest = figure.rig.J.hips
  const place = (i: number, drop = 0): void => {
    const [rx, rz] = root(i / SUB)
    const [x, y, z] = pelvis[i]
    const { bones } = figure
    bones.hips.position.set(rest.x + x / 100 + rx, rest.y + y / 100 - drop, rest.z + z / 100 + rz)
    const h = bones.hips.quaternion.copy(turned(...(hips[i] as Turn)))
    const c = turned(...(chest[i] as Turn))
    const w = turned(...(head[i] as Turn))
    bones.spine.quaternion.copy(h).invert().multiply(c)
    bones.head.quaternion.copy(c).invert().multiply(w)
  }

  const lies = channel('lies', 'lies')
  const above = lies.map(([share], i) => {
    place(i)
    return share && share * bulkHeight(figure)
  })
  blur(above, loop).forEach((by, i) => {
    pelvis[i][1] -= 100 * by
  })

  // Hips that would tear a bearing foot off the ground come down, gently.
  const drops = Array.from({ length: dense }, (_, i) => {
    place(i)
    const f = i / SUB
    if (m.takeoff !== undefined && f > m.takeoff && f < m.touchdown!) return 0
    return Math.max(0, ...SIDES.map(side => tooHigh(figure, side, feet[side](f), frees[side][i][0])))
  })
  const eased = soften(drops, loop)

  const foot = { at: new Vector3(), q: new Quaternion() }
  return Array.from({ length: frames }, (_, frame) => {
    const i = Math.min(frame * SUB, dense - 1)
    place(i, eased[i])
    const [rx, rz] = root(frame)
    for (const side of SIDES) {
      const free = frees[side][i][0]
      const ground = feet[side](frame)
      freeLeg(figure, side, legs[side][i], foot)
      const knee = kneeFront(figure, side, knees[side][i][0], legs[side][i], ground.q, free)
      const at = ground.at.clone().lerp(foot.at, free)
      const q = ground.q.clone().slerp(foot.q, free)
      at.y = Math.max(at.y, ankleHeight(figure, q))
      placeLeg(figure, side, at, q, knee)
    }
    for (const side of SIDES) {
      const on = m.on?.[side]
      const carried = on ? moveOf(figure, on) : new Matrix4().setPosition(0, 0, m.speed ? rz : 0)
      swingArm(figure, side, arms[side][i], drags[side][i])
      holdWith(figure, side, grips[side][i][0], holds[side][i], carried)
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

/** The steps of one foot; on a loop, those of the rounds before and after too. */
function stepsOf(m: Movement, side: Side): Step[] {
  const own = (m.steps ?? []).filter(s => s.side === side)
  if (!own.length) own.push({ side, from: 0, to: m.frames })
  const stride = ((m.speed ?? 0) * 100 * m.frames) / FPS
  return m.loop ? [-1, 0, 1].flatMap(k => own.map(s => shifted(s, k * m.frames, k * stride))) : own
}

/** Degrees by which a loose hand stays behind its swinging forearm. */
function dragOf(arm: number[][], loop: boolean): number[] {
  const swing = arm.map(([forward, , , elbow]) => [forward + elbow])
  return follow(swing, HAND.follow, loop).map(
    ([late], i) => HAND.most * Math.tanh((swing[i][0] - late) / HAND.most),
  )
}

function travelOf(m: Movement): (frame: number) => [number, number] {
  if (m.speed) {
    const v = m.speed / FPS
    return f => [0, v * f]
  }
  const { travel } = m
  if (!travel) return () => [0, 0]
  const [x, z] = [1, 2].map(axis => {
    const keys = travel.map((key): Key => [key[0], key[axis] / 100])
    if (!m.even) return curve(keys)
    return (f: number) => {
      let i = 0
      while (i < keys.length - 2 && f > keys[i + 1][0]) i++
      const [[f0, a], [f1, b]] = [keys[i], keys[i + 1]]
      return a + ((b - a) * (f - f0)) / (f1 - f0)
    }
  })
  return f => [x(f), z(f)]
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
  return blur(
    values.map((_, i) => Math.max(...around(values, i, 2 * SUB, loop))),
    loop,
  )
}

/** Rounds corners over two frames to either side. */
function blur(values: number[], loop: boolean): number[] {
  const mean = (list: number[]) =>
    list.map((_, i) => around(list, i, SUB, loop).reduce((sum, v) => sum + v) / (2 * SUB + 1))
  return mean(mean(values))
}

function around(values: number[], i: number, reach: number, loop: boolean): number[] {
  const n = values.length
  return Array.from({ length: 2 * reach + 1 }, (_, k) => {
    const at = i + k - reach
    return values[loop ? mod(at, n) : clamp(at, 0, n - 1)]
  })
}

const _v = new Vector3()
const _w = new Vector3()
const _q = new Quaternion()

/** How far a hip joint is above what the leg on this foot allows. */
function tooHigh(figure: Figure, side: Side, ground: Foot, free: number): number {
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

/** A leg that hangs from the hips by its own angles. */
function freeLeg(figure: Figure, side: Side, leg: number[], out: Foot): void {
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

/** An arm from its angles. */
function swingArm(figure: Figure, side: Side, arm: number[], drag: number): void {
  const s = side === 'L' ? 1 : -1
  const [forward, outward, inward, elbow, palm, wrist, fingers] = arm
  const { bones } = figure
  const upper = bones[`upperarm.${side}`].quaternion
  const fore = bones[`forearm.${side}`].quaternion
  const hand = bones[`hand.${side}`].quaternion
  upper.copy(hipTurn(s, forward, outward, -inward))
  fore.setFromAxisAngle(_w.set(1, 0, 0), -elbow * RAD)
  fore.multiply(_q.setFromAxisAngle(_w.set(0, 1, 0), -s * 0.6 * palm * RAD))
  // The hand drags in the plane of the swing, however the palm is turned.
  _w.set(1, 0, 0).applyAxisAngle(_v.set(0, 1, 0), s * 0.6 * palm * RAD)
  hand.setFromAxisAngle(_w, drag * RAD)
  hand.multiply(_q.setFromAxisAngle(_w.set(0, 1, 0), -s * 0.4 * palm * RAD))
  hand.multiply(_q.setFromAxisAngle(_w.set(0, 0, 1), -s * wrist * RAD))
  bones[`fingers.${side}`].quaternion.setFromAxisAngle(_w.set(0, 0, 1), -s * fingers * RAD)
}

/** Draws an arm to its hold as far as it grips; `carried` is where the hold has been taken meanwhile. */
function holdWith(figure: Figure, side: Side, grip: number, hold: number[], carried: Matrix4): void {
  if (grip <= 0) return
  const { bones } = figure
  const arm = ['upperarm', 'forearm', 'hand'].map(name => bones[`${name}.${side}`].quaternion)
  const free = arm.map(q => q.clone())
  const target = new Vector3().fromArray(hold).divideScalar(100).applyMatrix4(carried)
  const [fingers, palm, elbow] = [3, 6, 9].map(o =>
    new Vector3().fromArray(hold, o).transformDirection(carried),
  )
  const upper = bones.hips.quaternion.clone().multiply(bones.spine.quaternion).multiply(free[0])
  const loose = upper.clone().multiply(free[1]).multiply(free[2])
  placeArm(
    figure,
    side,
    wristOf(figure, side, new Vector3()).lerp(target, grip),
    loose.slerp(palmFrame(fingers, palm, side === 'L' ? 1 : -1), grip),
    new Vector3(0, 0, -1).applyQuaternion(upper).lerp(elbow, grip),
  )
  const taken = ramp(grip * 1.6)
  arm.forEach((q, i) => {
    q.copy(free[i].slerp(q, taken))
  })
}

/** Fingers hang along −y; the palm faces the body: −x on the left, +x on the right. */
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
