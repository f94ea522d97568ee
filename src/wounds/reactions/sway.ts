// How the trunk of a standing or crawling body gives way to a hit and comes back, while its feet stay where they
// are. The hit reactor runs it.
import { Quaternion, Vector3 } from 'three'
import type { Side } from '../../characters/types'
import { clamp } from '../../shared/maths'
import { ease } from '../measures'
import type * as T from '../types'
import type { BodyPose } from './body-pose'
import { LIMB_CHAINS, LIMB_KEYS, SETTLE_SPAN, SETTLE_START } from './chains'

/**
 * Longest slice of time, in seconds, that stepTrunk hands to the springs. A frame of 1/60 s is cut
 * into four, so that the motion depends little on the frame rate.
 */
const SUBSTEP = 1 / 240
/** Seconds after the last hit: the trunk's sway fades from the first to the second, and is over. */
const [FADE_START, TRUNK_ACTIVE] = [1.3, 1.8]

/**
 * Factors from a hit to spring speeds. `spine`, `hips` and `head` scale a lever arm crossed with
 * the hit's direction, which gives rad/s; `push` and `drop` give m/s for the hips' shift;
 * `vertical` enlarges the twist about the upright axis.
 */
const GAIN = { spine: 15, hips: 6, head: 24, vertical: 1.3, push: 0.45, drop: 0.3 }

interface Spring {
  /** Natural frequency in rad/s, damping ratio, and how far it goes each way. */
  w0: number
  zeta: number
  x: readonly [number, number]
  y: readonly [number, number]
  z: readonly [number, number]
}
const HEAD_RANGES = { x: [-0.7, 0.6], y: [-0.8, 0.8], z: [-0.5, 0.5] } as const
/**
 * The first three springs hold rotations in radians, about the axes of the bone's parent; `push`
 * holds a shift of the hips in metres. Ranges may be lopsided: `push` can sink by 0.07 but rise by
 * only 0.01.
 */
const TRUNK_SPRINGS = {
  hips: { w0: 9, zeta: 0.55, x: [-0.15, 0.15], y: [-0.3, 0.3], z: [-0.1, 0.1] },
  spine: { w0: 8, zeta: 0.42, x: [-0.45, 0.4], y: [-0.5, 0.5], z: [-0.35, 0.35] },
  head: { w0: 11, zeta: 0.4, ...HEAD_RANGES },
  push: { w0: 7, zeta: 0.7, x: [-0.08, 0.08], y: [-0.07, 0.01], z: [-0.08, 0.08] },
} satisfies Record<string, Spring>
/** Right after a hit the head swings freely. */
const LOOSE_HEAD = { w0: 3.5, zeta: 0.22 }

const TRUNK_BONES = ['hips', 'spine', 'head'] as const
const AXES = ['x', 'y', 'z'] as const

export type BoneClass = (typeof TRUNK_BONES)[number] | { chain: T.LimbKey; j: number }

/**
 * `th` is the spring's displacement and `om` its rate of change, axis by axis. Hits change only
 * `om`; the displacement then follows in stepSpring, so a blow never makes the pose jump.
 */
interface SpringState {
  def: Spring
  th: Vector3
  om: Vector3
}
const spring = (def: Spring): SpringState => ({ def, th: new Vector3(), om: new Vector3() })

const IDENTITY = new Quaternion()
const AHEAD = new Vector3(0, 0, 1)
/**
 * Scratch objects shared by the methods. legIK keeps its goal in `_a` and its knee in `_b` across
 * both calls to point, which must therefore write to none but `_c`, `_kick` and `_q`.
 */
const _a = new Vector3()
const _b = new Vector3()
const _c = new Vector3()
const _kick = new Vector3()
const _q = new Quaternion()

export function classifyBone(name: string): BoneClass {
  if (name === 'root' || name === 'hips') return 'hips'
  if (name === 'head' || name.startsWith('hair') || name.startsWith('lock')) return 'head'
  // Fingers count as the hand that carries them, so `fingers.L` is looked up as `hand.L`. A name
  // that no chain lists falls through to the spine.
  const bone = name.replace('fingers', 'hand')
  for (const chain of LIMB_KEYS) {
    const j = LIMB_CHAINS[chain].bones.indexOf(bone)
    if (j >= 0) return { chain, j }
  }
  return 'spine'
}

export class Sway {
  readonly trunk = {
    hips: spring(TRUNK_SPRINGS.hips),
    spine: spring(TRUNK_SPRINGS.spine),
    head: spring(TRUNK_SPRINGS.head),
  }
  readonly push = spring(TRUNK_SPRINGS.push)
  /** Seconds since the last hit, and since the last one on the head. */
  trunkT = Infinity
  headT = Infinity

  constructor(private readonly body: BodyPose) {}

  get active(): boolean {
    return this.trunkT < TRUNK_ACTIVE
  }

  /** As if it had never been hit. */
  forget(): void {
    this.stillTrunk()
    this.trunkT = this.headT = Infinity
  }

  /** A hit on the animated pose. */
  applyHit(kind: BoneClass, { point, dir, strength }: T.QueuedHit): void {
    const { body } = this
    const at = (name: string) => body.PA[body.idx[name]]
    const [S, H, C] = [at('spine'), at('hips'), at('head')]
    let lever = point
    let [spine, hips, push, drop, side] = [1, 0.3, 1, 0.15, 0]
    if (kind === 'hips') [spine, hips, push, drop] = [0.45, 1, 1.2, 0.3]
    else if (kind === 'head') {
      lever = C
      ;[spine, hips, push, drop] = [0.35, 0.1, 0.4, 0.1]
    } else if (typeof kind === 'object') {
      const { bones, transmit, leg, side: s } = LIMB_CHAINS[kind.chain]
      lever = at(bones[0]) ?? point
      if (leg) [spine, hips, push, drop, side] = [0.25, transmit[kind.j], 0.5, 0.45, s === 'L' ? -1 : 1]
      else [spine, hips, push, drop] = [transmit[kind.j], 0.2, 0.35, 0.1]
    }

    const { trunk } = this
    // The arm from the spine's joint to the lever, crossed with the hit's direction, is the axis
    // that the blow turns the trunk about. A lever 0.3 m above the joint, hit along +z at strength
    // 1 with a share of 1, gives 0.3 * 15 = 4.5 rad/s about x.
    _kick
      .subVectors(lever, S)
      .cross(dir)
      .multiplyScalar(GAIN.spine * strength * spine)
    _kick.y *= GAIN.vertical
    if (side) {
      _kick.x += 1.4 * strength
      _kick.z += side * 1.1 * strength
    }
    trunk.spine.om.add(_kick)
    // The head lags behind the trunk, so it gets part of the spine's kick reversed. This must come
    // before `_kick` is overwritten for the hips. A struck head gets a kick of its own below
    // instead.
    if (kind !== 'head') trunk.head.om.addScaledVector(_kick, -0.6)

    _kick
      .subVectors(lever, H)
      .cross(dir)
      .multiplyScalar(GAIN.hips * strength * hips)
    _kick.y *= GAIN.vertical
    trunk.hips.om.add(_kick)

    if (kind === 'head') {
      trunk.head.om.addScaledVector(_kick.subVectors(point, C).cross(dir), GAIN.head * strength)
      this.headT = 0
    }
    this.push.om.x += dir.x * GAIN.push * strength * push
    this.push.om.z += dir.z * GAIN.push * strength * push
    this.push.om.y -= GAIN.drop * strength * drop
    this.trunkT = 0
  }

  stepTrunk(dt: number): void {
    this.trunkT += dt
    this.headT += dt
    // The small subtraction keeps rounding from adding a slice when the step is a whole multiple
    // of SUBSTEP.
    const n = Math.max(1, Math.ceil(dt / SUBSTEP - 1e-6))
    const firm = ease((this.headT - SETTLE_START) / SETTLE_SPAN)
    const { head } = TRUNK_SPRINGS
    // Stiffness and damping go from loose to firm with the time since the head was struck. With
    // `firm` at 0.5 the frequency is 3.5 + 7.5 * 0.5 = 7.25 rad/s and the damping ratio 0.31.
    const w0 = LOOSE_HEAD.w0 + (head.w0 - LOOSE_HEAD.w0) * firm
    const zeta = LOOSE_HEAD.zeta + (head.zeta - LOOSE_HEAD.zeta) * firm
    for (let i = 0; i < n; i++) {
      stepSpring(this.trunk.hips, dt / n)
      stepSpring(this.trunk.spine, dt / n)
      stepSpring(this.trunk.head, dt / n, w0, zeta)
      stepSpring(this.push, dt / n)
    }
    if (this.trunkT >= TRUNK_ACTIVE) this.stillTrunk()
  }

  private stillTrunk(): void {
    for (const { th, om } of [...Object.values(this.trunk), this.push]) {
      th.set(0, 0, 0)
      om.set(0, 0, 0)
    }
  }

  /** Sways the bones, and finds where that puts the whole body. */
  applyTrunk(lies: boolean): void {
    const { body } = this
    const e = 1 - ease((this.trunkT - FADE_START) / (TRUNK_ACTIVE - FADE_START))
    if (e > 0) {
      const { hips } = body.idx
      // Right under a body that lies is the ground: it sways up and aside only.
      if (hips !== undefined) {
        const sway = _a.copy(this.push.th).multiplyScalar(e)
        if (lies) sway.y = Math.max(0, sway.y)
        // Starts from the animated place, not from the bone's present one, so sways never add up
        // from frame to frame. The rotations below start from `qa` for the same reason.
        body.list[hips].position.copy(body.pa[hips]).add(sway)
      }
      for (const name of TRUNK_BONES) {
        const i = body.idx[name]
        if (i === undefined) continue
        const sway = _a.copy(this.trunk[name].th).multiplyScalar(e)
        if (lies) sway.x = Math.min(0, sway.x)
        const angle = sway.length()
        if (angle < 1e-9) continue
        _q.setFromAxisAngle(sway.divideScalar(angle), angle)
        body.list[i].quaternion.copy(_q).multiply(body.qa[i])
      }
    }
    body.fkBones()
  }

  /** Keeps a foot where the animation put it while the hips sway. */
  legIK(side: Side): void {
    const { body } = this
    const [thigh, shin, foot] = LIMB_CHAINS[`leg.${side}`].bones.map(name => body.idx[name])
    if (thigh === undefined || shin === undefined || foot === undefined) return
    const hip = body.P[thigh]
    const goal = _a.subVectors(body.PA[foot], hip)
    const distance = goal.length()
    if (distance < 1e-6) return
    goal.divideScalar(distance)
    const upper = body.list[shin].position.length()
    const lower = body.list[foot].position.length()
    // Keeps the three sides a real triangle: a goal too far away leaves the leg almost straight,
    // one too near leaves it folded, and the division by `reach` below stays finite.
    const reach = clamp(distance, Math.abs(upper - lower) + 1e-4, upper + lower - 1e-4)

    const knee = _b.subVectors(body.PA[shin], body.PA[thigh])
    // Only the part of the animated knee's direction that is square to the hip-to-foot line says
    // which way to bend. A straight leg has none, so the hips' forward direction stands in.
    knee.addScaledVector(goal, -knee.dot(goal))
    if (knee.lengthSq() < 1e-10) {
      knee.copy(AHEAD).applyQuaternion(body.Q[body.idx.hips])
      knee.addScaledVector(goal, -knee.dot(goal))
    }
    knee.normalize()
    // Law of cosines: how far along the hip-to-foot line the knee lies, and then how far out from
    // it. Two bones of 0.45 m with a reach of 0.8 m give 0.4 along and about 0.21 out.
    const along = (upper * upper - lower * lower + reach * reach) / (2 * reach)
    const out = Math.sqrt(Math.max(0, upper * upper - along * along))
    knee.multiplyScalar(out).addScaledVector(goal, along)
    goal.multiplyScalar(reach)

    // The thigh goes first, since the shin's joint and carrier are worked out from the thigh's new
    // place and rotation.
    this.point(thigh, shin, knee)
    this.point(shin, foot, goal.sub(knee))
    body.list[foot].quaternion.copy(body.Q[shin]).invert().multiply(body.QA[foot])
    body.P[foot].copy(body.list[foot].position).applyQuaternion(body.Q[shin]).add(body.P[shin])
    body.Q[foot].copy(body.QA[foot])
  }

  /** Turns a bone by the shortest way so that its child lies towards `to`, given from the bone's joint. */
  private point(bone: number, child: number, to: Vector3): void {
    const { body } = this
    const parent = body.parent[bone]
    const carrier = parent < 0 ? IDENTITY : body.Q[parent]
    if (parent >= 0) body.P[bone].copy(body.list[bone].position).applyQuaternion(carrier).add(body.P[parent])
    const Q = body.Q[bone].copy(carrier).multiply(body.qa[bone])
    const now = _c.copy(body.list[child].position).applyQuaternion(Q).normalize()
    Q.premultiply(_q.setFromUnitVectors(now, _kick.copy(to).normalize()))
    body.list[bone].quaternion.copy(carrier).invert().multiply(Q)
  }
}

function stepSpring({ def, th, om }: SpringState, h: number, w0 = def.w0, zeta = def.zeta): void {
  for (const axis of AXES) {
    // The speed is updated first and the displacement then uses the new speed, which keeps the
    // oscillation from gaining energy as plain forward steps would.
    om[axis] += (-w0 * w0 * th[axis] - 2 * zeta * w0 * om[axis]) * h
    const moved = th[axis] + om[axis] * h
    const [low, high] = def[axis]
    th[axis] = clamp(moved, low, high)
    // At a limit, only speed that points further outwards is dropped. Otherwise the spring would
    // stay pressed against its limit until that speed had worn off.
    if ((moved < low && om[axis] < 0) || (moved > high && om[axis] > 0)) om[axis] = 0
  }
}
