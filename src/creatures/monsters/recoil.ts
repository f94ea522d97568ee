// A hard hit makes a body stagger back, or slide if it crawls. The hit reactor steps the recoil; whoever walks the
// body takes the push from it every frame. Beside it: which limbs of a body still work.

import { Vector3 } from 'three'
import { legLength, loadMixamo, mixamoBlend, mixamoInfo, mixamoRoot } from '../../characters/motion/mixamo'
import type { Character } from '../../characters/types'
import { clamp, lerp, ramp } from '../../shared/maths'
import type { HitReactor, ShootMode, StaggerDriver } from '../../wounds/types'
import { SIDES } from '../bones'
import type { LimbStatuses } from '../types'

const CLIP = 'mx.hit'
const RECOIL = {
  /** The stretch of the clip that is played. */
  from: 0.36,
  to: 1.55,
  fadeIn: 0.08,
  fadeOut: 0.3,
  /** After a weak hit, and a strong one. */
  rate: [1.5, 1.2],
  weight: [0.8, 1],
  /** Metres of push: k × strength^0.75, within these bounds. */
  k: 0.25,
  min: 0.15,
  max: 0.6,
  /** The least strength in one frame that starts it. */
  force: 0.6,
  pellet: { base: 0.6, k: 1.6 },
  recover: 1.1,
  /** Share of the fade-out after which the body is its own again. */
  release: 0.5,
  lame: 0.5,
  slide: { d: 0.12, T: 0.3, rest: 0.5 },
}
const UPPER_BONES = new Set([
  'spine',
  'head',
  ...SIDES.flatMap(b => [b.upperarm, b.forearm, b.hand, b.fingers]),
])

const _push = new Vector3()
const _travel = { x: 0, z: 0 }

/** Made on first use; `k` scales it from now on. */
export function recoilOf(shooter: Pick<ShootMode, 'reactor' | 'char'> | null, k = 1): HitRecoil | null {
  const reactor = shooter?.reactor
  if (!reactor?.queue || !shooter?.char) return null
  const recoil = reactor.recul instanceof HitRecoil ? reactor.recul : new HitRecoil(shooter.char)
  reactor.recul = recoil
  recoil.k = k
  return recoil
}

export class HitRecoil implements StaggerDriver {
  k = 1
  on = false
  /** A crawler's slide. */
  low = false
  t = 0
  dur = 0
  /** Seconds since the last one started, and how long it was. */
  since = Infinity
  last = 0
  /** Its strongest hit. */
  P = 0
  /** Metres of push, and the share of them done. */
  d = 0
  u = 0
  readonly dir = new Vector3()
  private readonly pend = new Vector3()
  private legs = true
  private rate = 1
  private w = 1
  /** Where the clip's root starts, and how far back it goes. */
  private z0 = 0
  private D = 0
  private readonly blend = { from: RECOIL.from, stride: 0, turn: 0, only: null as Set<string> | null }

  constructor(private readonly c: Character) {
    loadMixamo(CLIP).catch((error: Error) => console.warn(error.message))
  }

  get busy(): boolean {
    return this.on && (this.low || this.t < this.dur - RECOIL.fadeOut * (1 - RECOIL.release))
  }

  /** The push that has not been taken yet, in the world. */
  take(out: Vector3): Vector3 {
    out.copy(this.pend)
    this.pend.set(0, 0, 0)
    return out
  }

  stop(): void {
    this.on = false
    this.pend.set(0, 0, 0)
  }

  step(reactor: HitReactor, step: number): void {
    const crawling = reactor.state === 'crawl'
    if (!crawling && reactor.state !== 'up') {
      this.stop()
      return
    }
    const strength = bulletsOf(reactor, _push)
    this.since += step
    if (strength >= RECOIL.force) this.start(reactor, strength, _push, crawling)
    if (!this.on) return
    if (crawling !== this.low) {
      this.stop()
      return
    }
    this.t += step
    if (crawling) this.advance(ramp(this.t / this.dur))
    else this.pose()
    if (this.t >= this.dur) this.on = false
  }

  private dist(strength: number, crawling: boolean, legs: boolean): number {
    return this.k * (crawling ? RECOIL.slide.d : fullPush(strength) * (legs ? 1 : RECOIL.lame))
  }

  /** `local` is the way of the shots in the body's frame. */
  private start(reactor: HitReactor, strength: number, local: Vector3, crawling: boolean): void {
    if (local.setY(0).lengthSq() < 1e-8) return
    local.normalize()
    const legs = legsIntact(reactor)
    const d = this.dist(strength, crawling, legs)
    if (this.on && this.t < this.dur / 2) {
      if (strength > this.P) {
        this.d = Math.max(this.d, d)
        this.P = strength
      }
      return
    }
    if (this.since < this.last + RECOIL.recover && strength < 2 * this.P) return

    this.on = true
    this.low = crawling
    this.t = this.u = this.since = 0
    this.P = strength
    this.d = d
    this.legs = legs
    this.dir.copy(local).applyQuaternion(this.c.root.quaternion).setY(0).normalize()
    this.blend.turn = Math.atan2(-local.x, -local.z)
    if (crawling) {
      this.dur = RECOIL.slide.T
      reactor.crawl.rest = Math.max(reactor.crawl.rest, RECOIL.slide.rest)
    } else this.fitClip(strength)
    this.last = this.dur
  }

  /** The clip's steps are made as long as the push. */
  private fitClip(strength: number): void {
    const { from, to, min, max, rate, weight } = RECOIL
    const hard = ramp((fullPush(strength) - min) / (max - min))
    this.rate = lerp(rate[0], rate[1], hard)
    this.dur = (to - from) / this.rate
    this.w = lerp(weight[0], weight[1], hard) * (0.6 + 0.4 * Math.min(1, this.k))
    const loaded = mixamoInfo(CLIP) !== null
    this.z0 = loaded ? clipZ(from) : 0
    this.D = loaded ? this.z0 - clipZ(to) : 0
    this.blend.stride = this.D > 0.001 ? this.d / (this.D * legLength(this.c.bones)) : 0
    this.blend.only = this.legs ? null : UPPER_BONES
  }

  private pose(): void {
    const { t, dur, D } = this
    const time = Math.min(RECOIL.to, RECOIL.from + t * this.rate)
    const weight = this.w * ramp(t / RECOIL.fadeIn) * ramp((dur - t) / RECOIL.fadeOut)
    mixamoBlend(this.c.bones, CLIP, time, weight, this.blend)
    this.advance(D > 0.001 ? (this.z0 - clipZ(time)) / D : ramp(t / dur))
  }

  private advance(to: number): void {
    const u = clamp(to, this.u, 1)
    this.pend.addScaledVector(this.dir, this.d * (u - this.u))
    this.u = u
  }
}

const clipZ = (time: number) => mixamoRoot(CLIP, time, _travel).z
const fullPush = (strength: number) => clamp(RECOIL.k * strength ** 0.75, RECOIL.min, RECOIL.max)

/** The strength of this frame's bullets; `way` gets their summed direction. */
function bulletsOf({ queue }: HitReactor, way: Vector3): number {
  let bullets = 0
  let pellets = 0
  way.set(0, 0, 0)
  for (const { bullet, dir, strength } of queue) {
    if (!bullet) continue
    if (bullet === 'plomb') pellets += strength
    else bullets += strength
    way.addScaledVector(dir, strength)
  }
  return bullets + (pellets > 0 ? RECOIL.pellet.base + RECOIL.pellet.k * pellets : 0)
}

function legsIntact(reactor: HitReactor): boolean {
  return SIDES.every(
    ({ leg, thigh, shin, foot }) =>
      reactor.perm[leg] === undefined && ![thigh, shin, foot].some(bone => isCut(reactor, bone)),
  )
}

// --------------------------------------------------------------------------------------------- limbs

export function isCut({ cuts }: Pick<HitReactor, 'cuts'>, bone: string): boolean {
  for (const cut of cuts) if (cut.bone === bone) return true
  return false
}

export function limbStatus(
  { shooter: { reactor } }: { shooter: { reactor: Pick<HitReactor, 'cuts' | 'perm'> | null } },
  out = {} as LimbStatuses,
): LimbStatuses {
  for (const { arm, leg, upperarm, forearm, thigh, shin, foot } of SIDES) {
    out[arm] = out[leg] = 'ok'
    if (!reactor) continue
    if (isCut(reactor, upperarm) || isCut(reactor, forearm)) out[arm] = 'gone'
    else if (reactor.perm[arm] !== undefined) out[arm] = 'limp'
    if (isCut(reactor, thigh) || isCut(reactor, shin)) out[leg] = 'gone'
    else if (isCut(reactor, foot) || reactor.perm[leg] !== undefined) out[leg] = 'limp'
  }
  return out
}
