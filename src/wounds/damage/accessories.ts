// A hat, a mask or a pair of glasses that a shot took off a head: it flies, tumbles, slides and comes to rest,
// and may be shot again. Which triangles of a body are its own is told by their place in the texture atlas.

import {
  type BufferGeometry,
  DoubleSide,
  Group,
  type Material,
  type Matrix4,
  Mesh,
  Quaternion,
  type Texture,
  Vector3,
} from 'three'
import { atlasLayout } from '../../characters/atlas'
import type { AtlasKey, Character } from '../../characters/types'
import { characterMaterial } from '../../characters/workshop/assemble'
import { UP } from '../../shared/space'
import { keepPicture } from '../blood/bleeding'
import { throwBack } from '../blood/obstacles'
import { groundHeight } from '../blood/pools'
import { bakeSkinnedGeometry } from '../cutting/posed'
import { turnBy } from '../ragdoll/joints'
import type * as T from '../types'

/** In the order in which a shot looks for them. */
export const ACCESSORY_REGIONS: Readonly<Record<T.AccessoryKind, readonly AtlasKey[]>> = {
  mask: ['mask', 'maskStrap', 'maskHorn'],
  hat: ['hat'],
  glasses: ['glasses', 'lens'],
}
export const HAIR_REGIONS: readonly AtlasKey[] = ['hair', 'hairTail']

export function accessoryRects(
  { stats }: Pick<Character, 'stats'>,
  regions: readonly AtlasKey[],
): T.UvRect[] {
  const { size, regions: all } = atlasLayout(stats.texture || 512)
  return regions.flatMap(key => {
    if (!all[key]) return []
    const { x, y, w, h } = all[key]
    return [[x / size, y / size, (x + w) / size, (y + h) / size]]
  })
}

/** Of a hit on the head that misses it, at calibre 1. */
const KNOCK_OFF_CHANCES = new Map(
  Object.entries({ glasses: 0.7, fedora: 0.55, cap: 0.5, beret: 0.35, tuque: 0.25, mask: 0.2, hazmat: 0.15 }),
)
const OTHER_CHANCE = 0.4

export function knockOffChance(
  { spec }: Pick<Character, 'spec'>,
  kind: T.AccessoryKind,
  calibre: number,
): number {
  const chance = KNOCK_OFF_CHANCES.get(kind === 'hat' ? spec.outfit.hat.type : kind) ?? OTHER_CHANCE
  return Math.min(0.95, chance + 0.15 * (calibre - 1))
}

// ------------------------------------------------------------------------------------------- the body

const STEP = 1 / 240
const STEP_MAX = 0.1
const GRAVITY = 9.81
/** A slower fall doesn't bounce. */
const BOUNCE = { speed: 0.7, restitution: 0.35, spin: 0.5 }
const FRICTION = 0.6
/** Per second: what ground and air take of spin and of sliding. */
const DAMPING = { spin: 8, slide: 3, slow: 10, air: 0.3 }
const SLOW = { speed: 0.15, spin: 1.5 }
/** It touches the ground along this much of its height. */
const CONTACT = 0.003
/** It rests once it moved less than this, touching, for `time` seconds, or after `limit` at the latest. */
const REST = { time: 0.4, shift: 0.004, turn: 0.06, limit: 10 }
/** In which it looks for what stands out, a few in each frame of its flight; and by how many it turns each time. */
const DIRECTIONS = { all: 96, frame: 8, turn: 37 }
const GOLDEN_ANGLE = 2.39996
const KICK = { along: 1.4, up: 0.9, spin: 22 }

const _arm = new Vector3()
const _at = new Vector3()
const _u = new Vector3()
const _impulse = new Vector3()
const _cross = new Vector3()

export class LooseAccessory implements T.LooseAccessory {
  readonly root = new Group()
  readonly mesh: Mesh
  readonly mat: Material
  /** Centre of mass, turn, speed and spin, in the world. */
  readonly x: Vector3
  readonly q = new Quaternion()
  readonly v = new Vector3()
  readonly w = new Vector3()
  /** Moment of inertia for each unit of mass. */
  readonly I: number
  /** What can touch the ground, from the centre. */
  readonly pts: Vector3[] = []
  t = 0
  asleep = false
  bleeds: T.WoundDecal[] = []
  private readonly pictures: (() => void)[] = []
  private readonly c0: Vector3
  private readonly points: Float32Array
  /** Vertices that stand out, and directions looked to so far. */
  private readonly standOut = new Set<number>()
  private looked = 0
  private acc = 0
  private rest: { x: Vector3; q: Quaternion; t: number; touch: boolean } | null = null
  /** Height of the ground under it. */
  private sol = 0

  /** Made of a body's triangles, posed by a world matrix for each bone. */
  constructor(
    readonly kind: T.AccessoryKind,
    geometry: BufferGeometry,
    bones: Matrix4[],
    map: Texture,
  ) {
    const baked = bakeSkinnedGeometry(geometry, bones)
    const points = baked.attributes.position!.array as Float32Array
    const { centre, spread } = moveToOrigin(points)
    this.I = Math.max(2e-4, 0.6 * spread)
    this.points = points
    this.lookAround()
    this.x = centre
    this.c0 = centre.clone()

    const name = `accessoire ${kind}`
    this.mat = characterMaterial(map, map.userData.finishMap ?? null, { side: DoubleSide, name })
    this.mesh = new Mesh(baked, this.mat)
    this.mesh.name = name
    this.mesh.castShadow = this.mesh.receiveShadow = true
    this.root.name = name
    this.root.position.copy(centre)
    this.root.add(this.mesh)
  }

  attach(geometry: BufferGeometry, material: Material, bones: Matrix4[]): Mesh {
    const { x, y, z } = this.c0
    const mesh = new Mesh(bakeSkinnedGeometry(geometry, bones).translate(-x, -y, -z), material)
    mesh.name = material.name
    mesh.receiveShadow = true
    this.root.add(mesh)
    const letGo = keepPicture(material)
    if (letGo) this.pictures.push(letGo)
    return mesh
  }

  update(step: number): void {
    for (const blood of this.bleeds) blood.update(step)
    if (this.asleep) return
    this.lookAround()
    this.sol = groundHeight(this.x.x, this.x.z, this.x.y)
    throwBack(this.x, this.v, [this.v], step)
    this.acc += Math.min(step, STEP_MAX)
    for (; this.acc >= STEP && !this.asleep; this.acc -= STEP) this.step(STEP)
    this.root.position.copy(this.x)
    this.root.quaternion.copy(this.q)
  }

  /** Finds the vertices that stand out furthest, each way. */
  private lookAround(): void {
    const { points, standOut, pts } = this
    const { all, frame, turn } = DIRECTIONS
    for (let n = 0; n < frame && this.looked < all && points.length; n++) {
      const way = (this.looked++ * turn) % all
      const y = 1 - (2 * (way + 0.5)) / all
      const ring = Math.sqrt(1 - y * y)
      const i = farthest(points, Math.cos(way * GOLDEN_ANGLE) * ring, y, Math.sin(way * GOLDEN_ANGLE) * ring)
      if (standOut.has(i)) continue
      standOut.add(i)
      pts.push(new Vector3().fromArray(points, i))
    }
  }

  step(h: number): void {
    const { x, q, v, w, pts } = this
    v.y -= GRAVITY * h
    x.addScaledVector(v, h)
    turnBy(q, w, h)

    const clearance = x.y - this.sol
    let lowest = Infinity
    for (const p of pts) lowest = Math.min(lowest, clearance + _at.copy(p).applyQuaternion(q).y)
    const touching = lowest < 0
    if (touching) {
      _arm.set(0, 0, 0)
      let n = 0
      for (const p of pts) {
        _at.copy(p).applyQuaternion(q)
        if (clearance + _at.y > lowest + CONTACT) continue
        _arm.add(_at)
        n++
      }
      this.bounce(_arm.divideScalar(n))
      x.y -= lowest
      const slow = v.length() < SLOW.speed && w.length() < SLOW.spin
      w.multiplyScalar(Math.exp(-(slow ? DAMPING.slow : DAMPING.spin) * h))
      const slide = Math.exp(-(slow ? DAMPING.slow : DAMPING.slide) * h)
      v.x *= slide
      v.z *= slide
    } else w.multiplyScalar(Math.exp(-DAMPING.air * h))
    this.settle(h, touching)
  }

  private settle(h: number, touching: boolean): void {
    const { x, q } = this
    this.t += h
    this.rest ??= { x: x.clone(), q: q.clone(), t: 0, touch: true }
    const { rest } = this
    rest.t += h
    rest.touch &&= touching
    let still = false
    if (rest.t >= REST.time) {
      still = rest.touch && rest.x.distanceTo(x) < REST.shift && rest.q.angleTo(q) < REST.turn
      this.rest = null
    }
    if (!still && this.t <= REST.limit) return
    this.asleep = true
    this.v.set(0, 0, 0)
    this.w.set(0, 0, 0)
  }

  /** The ground pushes back at `arm`, and rubs. */
  private bounce(arm: Vector3): void {
    const { v, w, I } = this
    _u.crossVectors(w, arm).add(v)
    if (_u.y >= 0) return
    const hard = _u.y < -BOUNCE.speed
    const push = (-(hard ? 1 + BOUNCE.restitution : 1) * _u.y) / (1 + (arm.x ** 2 + arm.z ** 2) / I)
    if (hard) w.multiplyScalar(BOUNCE.spin)
    this.shove(arm, _impulse.set(0, push, 0))

    _u.crossVectors(w, arm).add(v).setY(0)
    const slip = _u.length()
    if (slip < 1e-6) return
    _u.divideScalar(slip)
    const grip = slip / (1 + _cross.crossVectors(arm, _u).lengthSq() / I)
    this.shove(arm, _impulse.copy(_u).multiplyScalar(-Math.min(grip, FRICTION * push)))
  }

  private shove(arm: Vector3, impulse: Vector3): void {
    this.v.add(impulse)
    this.w.addScaledVector(_cross.crossVectors(arm, impulse), 1 / this.I)
  }

  kick(point: Vector3, dir: Vector3, strength = 1): void {
    _impulse
      .copy(dir)
      .normalize()
      .multiplyScalar(KICK.along * strength)
    _impulse.y += KICK.up * strength
    this.shove(_arm.subVectors(point, this.x), _impulse)
    this.w.clampLength(0, KICK.spin)
    this.wake()
  }

  private wake(): void {
    this.asleep = false
    this.rest = null
    this.t = 0
  }

  dispose(): void {
    this.root.removeFromParent()
    for (const child of this.root.children) (child as Mesh).geometry.dispose()
    this.mat.dispose()
    for (const blood of this.bleeds) blood.dispose()
    this.bleeds = []
    for (const letGo of this.pictures.splice(0)) letGo()
  }
}

/** Moves points so that their mean is the origin; tells where it was, and their mean squared distance from it. */
function moveToOrigin(points: Float32Array): { centre: Vector3; spread: number } {
  const count = points.length / 3 || 1
  const centre = new Vector3()
  for (let i = 0; i < points.length; i += 3) centre.add(_at.fromArray(points, i))
  centre.divideScalar(count)
  let spread = 0
  for (let i = 0; i < points.length; i += 3) {
    _at.fromArray(points, i).sub(centre).toArray(points, i)
    spread += _at.lengthSq()
  }
  return { centre, spread: spread / count }
}

function farthest(points: Float32Array, x: number, y: number, z: number): number {
  let best = 0
  let most = -Infinity
  for (let i = 0; i < points.length; i += 3) {
    const along = points[i]! * x + points[i + 1]! * y + points[i + 2]! * z
    if (along <= most) continue
    most = along
    best = i
  }
  return best
}

// --------------------------------------------------------------------------------------------- launch

export interface Launch {
  /** Of the shot. */
  dir: Vector3
  /** Centre of the head, and how fast it moves. */
  head: Vector3
  vHead: Vector3 | null
  k: number
  strength: number
  /** The shot went through it, not only through the head. */
  struck: boolean
  lethal: boolean
}

/** Sends it off a head. */
export function launchAccessory(
  accessory: T.LooseAccessory,
  { dir, head, vHead, k, strength, struck, lethal }: Launch,
): void {
  const { x, v, w } = accessory
  const along = dir.clone().normalize()
  const out = x.clone().sub(head)
  /** It sits where the shot came from. */
  const near = out.dot(along) < -0.04
  const force = (struck ? 1.4 : 0.9) * (1 + 0.25 * (k - 1)) * strength * (0.85 + 0.3 * Math.random())
  v.copy(along).multiplyScalar(force + (lethal && !near ? 0.6 : 0))
  out.setY(0)
  if (near && out.length() > 0) {
    // Not through the head.
    const inwards = v.dot(out.normalize())
    if (inwards < 0) v.addScaledVector(out, -1.6 * inwards)
  }
  if (vHead) v.add(vHead)
  v.y += (struck ? 1 : 0.8) * (0.7 + 0.5 * Math.random())

  const heading = _at.copy(v).setY(0)
  w.crossVectors(UP, heading.lengthSq() > 0 ? heading : along)
  if (w.lengthSq() < 1e-12) w.set(1, 0, 0)
  const askew = () => (Math.random() - 0.5) * 0.8
  w.normalize()
  w.set(w.x + askew(), w.y + askew(), w.z + askew()).normalize()
  w.multiplyScalar((struck ? 6 : 4) + 4 * Math.random())
}
