// A monster plays no clips: its gait keeps the clocks, mixes the poses that the horde's wishes call for, and writes
// them to the bones. It tells how the body surges forward, and the frame in which a strike lands.

import { Quaternion, Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import type { Character, Side } from '../../characters/types'
import { clamp, lerp, smoothstep, TAU } from '../../shared/maths'
import { chance, type Generator, pick, rng } from '../../shared/random'
import { type BodySide, opposite, SIDE, SIDES } from '../bones'
import type * as T from '../types'
import type { GaitInput, GaitStep, LimbStatuses, MonsterStyle, StrikeKind } from '../types'
import { bump, GAIT_BONES, GaitPose } from './gait-pose'
import { armsVariant, type GaitClock, hop, idle, idleHop, rising, strikePose, walk } from './gait-poses'
import { monsterStyle } from './style'

const STRIKE_TIME = 1.2
/** Share of a strike after which it lands, and the seconds until then. */
const STRIKE_LANDS = 0.45
export const STRIKE_DELAY = STRIKE_LANDS * STRIKE_TIME
const HOP_STRIDE = 0.42
const TWO_HANDED = 0.45
const LOOK_LIMIT = 1.1
/** How far each drive may move in a second. */
const RATES = { walk: 2.2, hop: 2, look: 2.5, reach: 1.2 }

const WHOLE: Partial<LimbStatuses> = {}
const _main = new GaitPose()
const _moving = new GaitPose()
const _other = new GaitPose()
const _turn = new Quaternion()
const _offset = new Vector3()

const works = (status: string | undefined) => status === undefined || status === 'ok'
const approach = (from: number, to: number, most: number) => from + clamp(to - from, -most, most)

export class MonsterGait implements T.MonsterGait, GaitClock {
  readonly rng: Generator
  t: number
  ph: number
  hu = 0
  walkK = 0
  hopK = 0
  look = 0
  reachK = 0
  /** The last leg that was the only good one. */
  good: Side | null = null
  readonly br: { u: number; amp: number; period: number; k: number; shake: number }
  /** 0 to 1 while a strike runs; clearing it cancels the strike. */
  attackU: number | null = null
  kind: StrikeKind = 'bite'
  /** Rest offsets of thigh, shin and foot from their parents. */
  private readonly leg: Record<Side, Vector3[]>
  /** Of the hips above the ankle, at rest. */
  private readonly h0: number
  private readonly result: GaitStep = { surge: 1, lunge: 0, strike: false, hopping: false }

  constructor(
    private readonly c: Pick<Character, 'bones'>,
    readonly style: MonsterStyle = monsterStyle(1),
  ) {
    applyPose(c.bones, 'rest', 0)
    const offsets = ({ thigh, shin, foot }: BodySide) =>
      [thigh, shin, foot].map(b => c.bones[b].position.clone())
    this.leg = { L: offsets(SIDE.L), R: offsets(SIDE.R) }
    this.h0 = -this.leg.L.reduce((sum, { y }) => sum + y, 0)
    this.rng = rng(style.seed * 7 + 3)
    this.t = 10 * style.n[0].p1
    this.ph = style.n[1].p1
    this.br = { u: this.rng(), amp: style.depth, period: style.breath, k: 0, shake: 0 }
  }

  /** Slow, never the same twice, from −1 to 1. */
  noise(index: number, rate = 1): number {
    const { f1, f2, p1, p2 } = this.style.n[index % 8]
    const a = TAU * this.t * rate
    return 0.6 * Math.sin(f1 * a + p1) + 0.4 * Math.sin(f2 * a + p2)
  }

  /** A slow breath in, a hold, a shuddering breath out, a pause. */
  breathe(step: number, excite = 0): number {
    const { br, style, rng } = this
    br.u += (step / br.period) * (1 + 0.25 * this.noise(5)) * (1 + 1.3 * excite)
    if (br.u >= 1) {
      br.u %= 1
      br.period = style.breath * (0.75 + 0.5 * rng())
      br.amp = style.depth * (0.7 + 0.45 * rng()) * (chance(rng, style.gasp) ? 1.45 : 1)
    }
    br.k = br.amp * smoothstep(0, 0.5, br.u) * (1 - smoothstep(0.6, 0.82, br.u))
    br.shake = br.amp * bump(0.6, 0.85, br.u)
    return br.k
  }

  /** False while a strike runs already. */
  attack(limbs: Partial<LimbStatuses> = WHOLE): boolean {
    if (this.attackU !== null) return false
    const sound = SIDES.filter(({ arm }) => works(limbs[arm]))
    if (sound.length === 2 && chance(this.rng, this.style.grab ?? TWO_HANDED)) this.kind = 'both'
    else if (sound.length) this.kind = pick(this.rng, sound).side
    else this.kind = SIDES.find(({ arm }) => limbs[arm] === 'gone')?.side ?? 'bite'
    this.attackU = 0
    return true
  }

  /** The answer is good until the next call. */
  pose(step: number, input: GaitInput = {}): GaitStep {
    const { limbs = WHOLE, rise = null } = input
    const drive = this.advance(step, input)
    const pose = this.stance(clamp(drive, 0.4, 1.1))
    armsVariant(pose, this)
    if (rise !== null) {
      const stiff = SIDE[this.style.stiff]
      rising(pose, this, rise, works(limbs[opposite(stiff).leg]) ? opposite(stiff) : stiff)
    }
    this.strike(step, pose)
    pose.r.spine[1] += 0.45 * this.look
    pose.r.head[1] += 0.5 * this.look
    this.write(pose, limbs)
    this.result.surge = this.walkK > 0 ? this.surge() : 1
    return this.result
  }

  /** Moves the clocks and drives on, and tells how hard the legs are at work. */
  private advance(step: number, input: GaitInput): number {
    const { speed = 0, turn = 0, look = 0, reach = 0, excite = 0, limbs = WHOLE, rise = null } = input
    const { style } = this
    this.t += step
    if (rise !== null) {
      this.walkK = 0
      this.attackU = null
    }
    const left = works(limbs['leg.L'])
    const hopping = left !== works(limbs['leg.R'])
    if (hopping) this.good = left ? 'L' : 'R'
    this.result.hopping = hopping

    const turning = Math.abs(turn)
    const drive = Math.min(1, Math.max(speed / style.speed, turning * 0.6))
    this.walkK = approach(this.walkK, drive > 0.08 ? 1 : 0, RATES.walk * step)
    this.hopK = approach(this.hopK, hopping ? 1 : 0, RATES.hop * step)
    this.look = approach(this.look, clamp(look, -LOOK_LIMIT, LOOK_LIMIT), RATES.look * step)
    this.reachK = approach(this.reachK, reach, RATES.reach * step)
    this.ph += step * TAU * Math.max(speed / (style.speed * style.period), turning * 0.35)
    this.hu = (this.hu + step * Math.max(speed / (HOP_STRIDE * style.hop), turning * 0.3)) % 1
    this.breathe(step, excite)
    return drive
  }

  /** Standing or on its way, on two legs or on one. */
  private stance(amplitude: number): GaitPose {
    const { walkK, hopK } = this
    const good = SIDE[this.good ?? 'L']
    idle(_main.clear(), this)
    if (hopK > 0) _main.blendPose(idleHop(_other.clear(), this, good), hopK)
    if (walkK <= 0) return _main
    _moving.clear()
    if (hopK < 1) walk(_moving, this, amplitude)
    if (hopK > 0) _moving.blendPose(hop(_other.clear(), this, good, amplitude), hopK)
    return _main.blendPose(_moving, walkK)
  }

  private strike(step: number, pose: GaitPose): void {
    const { result, attackU: before } = this
    result.strike = false
    result.lunge = 0
    if (before === null) return
    const u = before + step / STRIKE_TIME
    result.strike = before < STRIKE_LANDS && u >= STRIKE_LANDS
    result.lunge = 0.7 * bump(0.3, 0.55, u)
    this.attackU = u < 1 ? u : null
    if (u < 1) strikePose(pose, this.style, this.kind, u)
  }

  /** A lurch in each step; on one leg a push-off, and a creep until the next. */
  private surge(): number {
    const { hu, ph, style } = this
    return lerp(
      1 + style.lurch * Math.sin(2 * ph - 0.6),
      hu < 0.55 ? 2.6 * bump(0, 0.55, hu) : 0.2,
      this.hopK,
    )
  }

  private write(pose: GaitPose, limbs: Partial<LimbStatuses>): void {
    const { bones } = this.c
    applyPose(bones, 'rest', 0)
    for (const name of GAIT_BONES) {
      const r = pose.r[name]
      bones[name]?.rotation.set(r[0], r[1], r[2], 'XYZ')
    }
    let height = 0
    for (const b of SIDES) {
      bones[b.upperarm].position.y += pose.sh[b.side]
      if (works(limbs[b.leg])) height = Math.max(height, this.hipsAboveAnkle(b))
    }
    // Bent knees let the body down onto the ground.
    const drop = height > 0 ? this.h0 - height : 0
    bones.hips.position.y -= drop * (1 - pose.air) + 0.03 * pose.air - pose.hy
  }

  private hipsAboveAnkle({ side, thigh, shin }: BodySide): number {
    const { bones } = this.c
    const offsets = this.leg[side]
    let y = _offset.copy(offsets[0]).applyQuaternion(_turn.copy(bones.hips.quaternion)).y
    y += _offset.copy(offsets[1]).applyQuaternion(_turn.multiply(bones[thigh].quaternion)).y
    y += _offset.copy(offsets[2]).applyQuaternion(_turn.multiply(bones[shin].quaternion)).y
    return -y
  }
}
