// Blood on its way from a wound to the ground: drops that fall, pools that spread where they land. And the
// ground itself, as everything that drops off a body asks for it.

import {
  type Group,
  InstancedBufferAttribute,
  type InstancedMesh,
  Mesh,
  type MeshStandardMaterial,
  Quaternion,
  Vector3,
} from 'three'
import { saturate, TAU } from '../../shared/maths'
import { jitter } from '../../shared/random'
import { UP } from '../../shared/space'
import { liquidDisc } from '../../shared/wet'
import { smallArray } from '../cutting/buffers'
import type * as T from '../types'
import { dropMesh, type FlyingDrop, showDrops } from './blood-drops'
import { poolMaterial } from './blood-material'

// ------------------------------------------------------------------------------------------ ground

/** The height under a point; `near` is a height beside the asking thing, so that floors can be told apart. */
export type GroundProvider = (x: number, z: number, near?: number) => number | null | undefined

let _ground: GroundProvider | null = null

/** For the whole page. Without one the ground lies at height 0. */
export function setGroundProvider(provider: GroundProvider | null): void {
  _ground = typeof provider === 'function' ? provider : null
}

export const hasGroundProvider = (): boolean => _ground !== null

export function groundHeight(x: number, z: number, near?: number): number {
  const height = _ground?.(x, z, near)
  return Number.isFinite(height) ? height! : 0
}

// ------------------------------------------------------------------------------------------- pools

const POOL_LIMIT = 80
const POOL_DEPTH = 0.0025
const POOL_MAX_RADIUS = 0.75
/** m/s */
const POOL_SPREAD = 0.09

/** Metres, of a pool that holds this much. */
export function poolRadius(ml: number): number {
  return Math.min(POOL_MAX_RADIUS, Math.sqrt((ml * 1e-6) / POOL_DEPTH / Math.PI))
}

/** Metres between two pools that lie on the same floor. */
const SAME_FLOOR = 0.02
/** Blood this much higher or lower lands on another storey. */
const STOREY = 1
/** Mostly, that is: shores are uneven, and a sliver that goes missing is seen less than a rim in mid-pool. */
function liesIn(small: T.BloodPool, large: T.BloodPool): boolean {
  const reach = Math.hypot(small.x - large.x, small.z - large.z) + 0.5 * small.r
  const sameFloor = Math.abs(small.mesh.position.y - large.mesh.position.y) < SAME_FLOOR
  return small.r < 0.5 * large.r && sameFloor && reach < 0.9 * large.r
}
const poolVolume = (radius: number) => Math.PI * radius * radius * POOL_DEPTH * 1e6

/** Metres to either side at which the ground is felt, and how much it may bend in between and still be a slope. */
const SLOPE = { span: 0.15, bend: 0.01 }
const _normal = new Vector3()
const _tilt = new Quaternion()

/**
 * Which way the ground faces: what lies level on a hillside is half buried and half in the air. Beside a step it counts
 * as level. Good until the next call.
 */
export function groundNormal(x: number, z: number, ground: number): Vector3 {
  const { span, bend } = SLOPE
  const fall = (dx: number, dz: number) => {
    const ahead = groundHeight(x + dx, z + dz, ground + 0.3)
    const behind = groundHeight(x - dx, z - dz, ground + 0.3)
    return Math.abs(ahead + behind - 2 * ground) < bend ? (behind - ahead) / (2 * span) : 0
  }
  return _normal.set(fall(span, 0), 1, fall(0, span)).normalize()
}

/** Lays down along the ground what lay level. Good until the next call. */
export function slopeAt(x: number, z: number, ground: number): Quaternion {
  return hasGroundProvider() ? _tilt.setFromUnitVectors(UP, groundNormal(x, z, ground)) : _tilt.identity()
}

let _poolMaterial: MeshStandardMaterial | null = null

/** The pools of one damage model. */
export class BloodPools implements T.BloodPools {
  pools: T.BloodPool[] = []
  /** mL that were poured. */
  total = 0

  constructor(readonly group: Group) {}

  get ml(): number {
    return this.pools.reduce((sum, pool) => sum + pool.ml, 0)
  }

  /** A splash: a pool of its own, or a little more for the one that it hits. */
  add(x: number, z: number, radius = 0.025, near = 0.01, ground?: number): void {
    const pool = this.near(x, z, ground)
    if (pool) this.spread(pool, poolVolume(2 * near))
    else this.spread(this.make(x, z, radius, ground), poolVolume(radius))
  }

  pour(x: number, z: number, ml: number, ground?: number): void {
    if (!(ml > 0)) return
    this.total += ml
    this.spread(this.near(x, z, ground) ?? this.make(x, z, 0.001, ground) ?? this.nearest(x, z), ml)
  }

  near(x: number, z: number, ground?: number): T.BloodPool | undefined {
    const onStorey = (y: number) => ground === undefined || Math.abs(y - ground) < STOREY
    return this.pools.find(
      pool =>
        Math.hypot(pool.x - x, pool.z - z) <= Math.max(0.06, 0.9 * pool.target) &&
        onStorey(pool.mesh.position.y),
    )
  }

  private nearest(x: number, z: number): T.BloodPool {
    const apart = (pool: T.BloodPool) => Math.hypot(pool.x - x, pool.z - z)
    return this.pools.reduce((best, pool) => (apart(pool) < apart(best) ? pool : best))
  }

  spread(pool: T.BloodPool | undefined, ml: number): void {
    if (!pool) return
    pool.ml += ml
    pool.target = Math.max(pool.target, poolRadius(pool.ml))
  }

  make(x: number, z: number, target: number, ground = groundHeight(x, z)): T.BloodPool | undefined {
    const { pools, group } = this
    if (pools.length >= POOL_LIMIT) return undefined
    _poolMaterial ??= poolMaterial('flaque de sang', '#4a0503')
    const mesh = new Mesh(liquidDisc(), _poolMaterial)
    mesh.receiveShadow = true
    // Each lies a hair above the last, so that two that overlap don't flicker.
    mesh.position.set(x, ground + 0.0012 + 0.00005 * pools.length, z)
    mesh.rotation.y = Math.random() * Math.PI
    mesh.applyQuaternion(slopeAt(x, z, ground))
    mesh.scale.set(0.001, 1, 0.001)
    group.add(mesh)
    const pool = { x, z, r: 0.001, target, ml: 0, mesh }
    pools.push(pool)
    return pool
  }

  update(step: number): void {
    for (const pool of this.pools) {
      if (pool.r >= pool.target) continue
      pool.r = Math.min(pool.target, pool.r + POOL_SPREAD * step)
      pool.mesh.scale.set(pool.r, 1, pool.r)
      this.swallow(pool)
    }
  }

  /** The rim of a small pool doesn't show in the large one that has run over it. */
  private swallow(grown: T.BloodPool): void {
    for (const pool of this.pools) if (liesIn(pool, grown)) pool.mesh.visible = false
    grown.mesh.visible = !this.pools.some(pool => liesIn(grown, pool))
  }

  dispose(): void {
    for (const { mesh } of this.pools) {
      mesh.removeFromParent()
      mesh.geometry.dispose()
    }
    this.pools = []
    this.total = 0
  }
}

// ------------------------------------------------------------------------------------------- drops

/** Heartbeats in a second. */
const DRIP_PULSE_HZ = 1.3
const GRAVITY = 9.81
/** A drop has landed this high above the ground. */
const LANDING = 0.002

interface Drop extends FlyingDrop {
  /** Height of the ground below. */
  g: number
  /** mL; drops of a source without a flow only splash. */
  ml: number
}

/** Drops from one bleeding point, which may move with its body. */
export class DripEmitter implements T.DripEmitter {
  /** mL that the next drops share. */
  vol = 0
  halted = false
  t = 0
  drops: Drop[] = []
  readonly mesh: InstancedMesh
  /** The part of a drop that is owed. */
  acc = 0
  readonly dir: T.DripOptions['dir']
  readonly flow: T.DripOptions['flow']
  readonly ref: number
  readonly duration: number
  readonly rate: number
  readonly pulse: number
  readonly max: number

  constructor(
    readonly group: Group,
    readonly pools: T.BloodPools,
    readonly source: () => Vector3 | null,
    { dir, flow, ref = 1, duration = 14, rate = 34, pulse = 1, max = 360 }: T.DripOptions = {},
  ) {
    this.dir = dir
    this.flow = flow
    this.ref = Math.max(0.1, ref)
    this.duration = duration
    this.rate = rate
    this.pulse = pulse
    this.max = max
    this.mesh = dropMesh('gouttes', 0)
    this.mesh.instanceMatrix = new InstancedBufferAttribute(smallArray(Float32Array, 16 * max), 16)
    group.add(this.mesh)
  }

  get live(): boolean {
    if (this.halted) return false
    return this.flow ? this.flow() > 0.02 : this.t < this.duration
  }
  get done(): boolean {
    return !this.live && !this.drops.length && !this.vol
  }

  /** What the wound lost since the last frame. */
  carry(ml: number): void {
    if (ml > 0) this.vol += ml
  }

  stop(): void {
    this.halted = true
  }

  update(step: number): void {
    this.t += step
    if (this.live) this.bleed(step)
    else if (this.vol > 0) this.pourRest()
    this.fall(step)
    showDrops(this.mesh, this.drops, 0.9, 3.5)
  }

  private bleed(step: number): void {
    const { flow, ref, duration, pulse, rate, dir, max } = this
    const out = flow?.() ?? 0
    const force = flow ? Math.min(1.5, out / ref) : Math.exp(-this.t / (0.3 * duration))
    const beat = pulse * Math.min(1, force) * Math.max(0, Math.sin(TAU * DRIP_PULSE_HZ * this.t)) ** 3
    const least = flow ? 4 * saturate(out / 0.5) : 4
    this.acc += step * (rate * (0.3 * force + 2.6 * beat) + least)
    if (this.acc < 1) return

    const from = this.source()
    const towards = dir?.()
    const g = from ? groundHeight(from.x, from.z, from.y) : 0
    const already = this.drops.length
    for (; this.acc >= 1; this.acc--) {
      if (!from || this.drops.length >= max) continue
      const v = new Vector3(jitter(0.35), -0.15 * Math.random(), jitter(0.35))
      if (towards) v.addScaledVector(towards, (0.3 + 3 * beat) * (0.7 + 0.6 * Math.random()))
      const spread = 0.012 + 0.01 * beat
      const p = new Vector3(jitter(spread), jitter(spread), jitter(spread)).add(from)
      this.drops.push({ p, v, s: 0.005 + Math.random() * (0.007 + 0.01 * beat), g, ml: 0 })
    }
    const fresh = this.drops.length - already
    if (!flow || !fresh) return
    for (let i = already; i < this.drops.length; i++) this.drops[i]!.ml = this.vol / fresh
    this.vol = 0
  }

  /** What had not dripped yet when the wound closed. */
  private pourRest(): void {
    const from = this.source()
    if (from) this.pools.pour(from.x, from.z, this.vol, groundHeight(from.x, from.z, from.y))
    this.vol = 0
  }

  private fall(step: number): void {
    let flying = 0
    for (const drop of this.drops) {
      const { p, v } = drop
      v.y -= GRAVITY * step
      p.addScaledVector(v, step)
      // It may have flown off the edge of what it started over.
      if (p.y <= drop.g + LANDING && hasGroundProvider()) drop.g = groundHeight(p.x, p.z, p.y + 0.3)
      if (p.y <= drop.g + LANDING) this.land(drop)
      else this.drops[flying++] = drop
    }
    this.drops.length = flying
  }

  private land({ p, v, s, g, ml }: Drop): void {
    if (this.flow) this.pools.pour(p.x, p.z, ml, g)
    else this.pools.add(p.x, p.z, 0.015 + 2 * s + Math.min(0.03, 0.008 * v.length()), 0.004 + s, g)
  }

  dispose(): void {
    this.mesh.removeFromParent()
    this.mesh.dispose()
  }
}
