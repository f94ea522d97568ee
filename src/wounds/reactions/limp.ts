// A body with a useless leg limps: walking clips give way to the limping one, mirrored for the right leg.
import { type Bone, Quaternion, Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { smoothstep } from '../../shared/maths'
import type * as T from '../types'

const LIMP_CLIPS = new Set(['walk', 'run', 'walk_sad', 'walk_text', 'mx.walk', 'mx.run', 'mx.sneak'])
const FADE = 0.5

interface Choice {
  name: string
  mirror: boolean
}

export class InjuredGait implements T.InjuredGait {
  now: Choice | null = null
  prev: Choice | null = null
  /** Since the choice last changed. */
  t = 0
  time = 0
  picked = false

  private readonly shown = new Map<string, { q: Quaternion; p: Vector3 }>()

  /** The clip to play in place of `clip`; `perm` tells which limbs are useless. */
  pick(clip: string, perm: Partial<Record<T.LimbKey, number>>, time: number): string {
    const limps = LIMP_CLIPS.has(clip) && (perm['leg.L'] !== undefined || perm['leg.R'] !== undefined)
    const name = limps ? 'walk_injured' : clip
    const mirror = limps && perm['leg.L'] === undefined
    if (this.now?.name !== name || this.now.mirror !== mirror) {
      this.prev = this.now
      this.now = { name, mirror }
      this.t = 0
    }
    this.time = time
    this.picked = true
    return name
  }

  /** Mirrors and blends the pose that the owner took from the picked clip. */
  apply(bones: Record<string, Bone>, step: number): void {
    if (!this.picked || !this.now) return
    this.picked = false
    if (this.now.mirror) mirrorPose(bones)
    if (!this.prev || this.t >= FADE) return
    for (const name in bones) {
      const kept = this.shown.get(name) ?? { q: new Quaternion(), p: new Vector3() }
      kept.q.copy(bones[name].quaternion)
      kept.p.copy(bones[name].position)
      this.shown.set(name, kept)
    }
    applyPose(bones, this.prev.name, this.time)
    if (this.prev.mirror) mirrorPose(bones)
    const s = smoothstep(0, FADE, this.t)
    for (const name in bones) {
      const { q, p } = this.shown.get(name)!
      bones[name].quaternion.slerp(q, s)
      bones[name].position.lerp(p, s)
    }
    this.t += Math.max(0, step)
  }
}

const _kept = new Quaternion()

function mirrorPose(bones: Record<string, Bone>): void {
  const reflect = (q: Quaternion) => q.set(q.x, -q.y, -q.z, q.w)
  for (const name in bones) {
    if (name.endsWith('.R')) continue
    const { quaternion } = bones[name]
    const twin = name.endsWith('.L') ? bones[`${name.slice(0, -1)}R`] : undefined
    if (twin) {
      _kept.copy(quaternion)
      quaternion.copy(reflect(twin.quaternion))
      twin.quaternion.copy(reflect(_kept))
    } else reflect(quaternion)
  }
}
