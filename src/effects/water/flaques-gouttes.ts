// Water that leaps out of puddles, and the feet that make it leap.

import {
  BufferAttribute,
  BufferGeometry,
  DynamicDrawUsage,
  type Object3D,
  Points,
  PointsMaterial,
  Vector3,
} from 'three'
import type { Character } from '../../characters/types'
import { clamp } from '../../shared/maths'
import type { MapWorld } from '../../world/types'
import type { PuddleApi } from '../types'

/**
 * A bone's position in this list is also its index in a walker's `feet`.
 */
export const FOOT_BONES = ['foot.L', 'foot.R']
/** A foot in less water neither splashes nor gets wet. */
export const SHALLOWEST = 0.002

const GRAVITY = 9.8
/** Where dead drops wait. */
const NOWHERE = -999

/**
 * Scratch vector shared by the drops and the feet; its values hold only until the next use.
 */
const _at = new Vector3()

/** A ring of drops in one point cloud: the newest takes the place of the oldest. */
export class SplashPool {
  private readonly position: BufferAttribute
  /**
   * A drop with `life` at 0 or less is dead and is skipped by update.
   */
  private readonly drops: { speed: Vector3; life: number; floor: number }[]
  private next = 0
  private idle = true

  constructor(world: MapWorld, capacity: number, color: string, size: number, name: string) {
    this.drops = Array.from({ length: capacity }, () => ({ speed: new Vector3(), life: 0, floor: 0 }))
    const places = Float32Array.from({ length: 3 * capacity }, (_, i) => (i % 3 === 1 ? NOWHERE : 0))
    this.position = new BufferAttribute(places, 3).setUsage(DynamicDrawUsage)
    const cloud = new Points(
      new BufferGeometry().setAttribute('position', this.position),
      new PointsMaterial({ color, size, transparent: true, opacity: 0.9, depthWrite: false }),
    )
    cloud.name = name
    // The bounding sphere is computed once and doesn't follow the moving drops, so culling by it
    // could hide a visible splash.
    cloud.frustumCulled = false
    cloud.userData.noPick = true
    world.group.add(cloud)
  }

  /**
   * Takes speeds in metres per second and a life in seconds. When the ring is full, a living drop
   * is overwritten. The new place is uploaded by the next update, not here.
   */
  add(x: number, y: number, z: number, vx: number, vy: number, vz: number, life: number): void {
    const drop = this.drops[this.next]
    drop.speed.set(vx, vy, vz)
    drop.life = life
    drop.floor = y - 0.03
    this.position.setXYZ(this.next, x, y, z)
    this.next = (this.next + 1) % this.drops.length
    this.idle = false
  }

  update(step: number): void {
    if (this.idle) return
    // Assumed until a surviving drop says otherwise. The pass in which the last one dies still
    // uploads, or that drop would stay hanging in view.
    this.idle = true
    const { position, drops } = this
    for (let i = 0; i < drops.length; i++) {
      const drop = drops[i]
      if (drop.life <= 0) continue
      drop.speed.y -= GRAVITY * step
      _at.fromBufferAttribute(position, i).addScaledVector(drop.speed, step)
      drop.life = _at.y < drop.floor ? 0 : drop.life - step
      position.setXYZ(i, _at.x, drop.life > 0 ? _at.y : NOWHERE, _at.z)
      if (drop.life > 0) this.idle = false
    }
    position.needsUpdate = true
  }
}

interface Foot {
  x: number
  z: number
  down: boolean
  /** The lowest that the ankle has lately been above the ground. */
  low: number
  /** The fastest of this stride, and its way in that frame. */
  peak: number
  dx: number
  dz: number
}

/** Sees steps in the motion of the foot bones, whatever clip or gait moves them. */
export class Footfalls {
  private readonly walkers = new Map<Character, { feet: Foot[]; seen: number }>()
  private calls = 0

  constructor(
    private readonly world: MapWorld,
    private readonly puddles: PuddleApi,
  ) {}

  update(step: number, characters: readonly Character[]): void {
    // Also turns away NaN, and keeps follow from dividing by zero.
    if (!(step > 0)) return
    const { walkers } = this
    this.calls++
    for (const character of characters) {
      if (!character.bones) continue
      if (!walkers.has(character)) walkers.set(character, { feet: [], seen: 0 })
      const walker = walkers.get(character)!
      walker.seen = this.calls
      for (let side = 0; side < FOOT_BONES.length; side++) {
        const bone = character.bones[FOOT_BONES[side]]
        if (bone) walker.feet[side] = this.follow(walker.feet[side], bone, step)
      }
    }
    // Forgets characters that were not handled in this call, so the map doesn't keep them alive.
    // One that returns starts afresh with its feet down.
    for (const [character, { seen }] of walkers) if (seen !== this.calls) walkers.delete(character)
  }

  /**
   * Switches a foot between down and lifted, from its sideways speed and its height above the
   * ground. The first sighting only records a standing foot, so it counts no step.
   */
  private follow(foot: Foot | undefined, bone: Object3D, step: number): Foot {
    const { x, y, z } = bone.getWorldPosition(_at)
    const height = y - this.world.walkAt(x, z)
    if (!foot) return { x, z, down: true, low: height, peak: 0, dx: 0, dz: 0 }
    const speed = Math.hypot(x - foot.x, z - foot.z) / step
    // Follows a sinking ankle at once but rises by just 2 cm per second, so it adapts to another
    // gait without losing the ground during a stride.
    foot.low = Math.min(foot.low + 0.02 * step, height)
    const lifts = foot.down && speed > 1.3 && height > foot.low + 0.03
    // A lift needs speed and height together, so neither sliding nor raising a foot on the spot
    // starts a step. While the foot is up, each faster frame replaces the peak and its direction.
    if (lifts || (!foot.down && speed > foot.peak)) {
      foot.down = false
      foot.peak = speed
      foot.dx = x - foot.x
      foot.dz = z - foot.z
    }
    foot.x = x
    foot.z = z
    // The foot lands once it is low and has slowed to 35% of its peak, or to 0.7 m/s if that is
    // more: a peak of 4 lands below 1.4, one of 1.5 below 0.7. The position is stored first
    // because land reads it.
    if (!foot.down && height < foot.low + 0.05 && speed < Math.max(0.7, 0.35 * foot.peak)) this.land(foot)
    return foot
  }

  private land(foot: Foot): void {
    const { puddles } = this
    foot.down = true
    puddles.stats.steps++
    if (puddles.depthAt(foot.x, foot.z) <= SHALLOWEST) return
    // Strength grows with the stride's peak: 3 m/s gives 0.5, and the limits are met at 1.8 and
    // 7.8 m/s.
    puddles.splash(foot.x, foot.z, clamp(foot.peak / 6, 0.3, 1.3), foot.dx, foot.dz)
    puddles.stats.splashes++
  }
}
