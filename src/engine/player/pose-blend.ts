// Leads from one way of moving into the next without a jump: what sets the old pose apart from the new one fades
// while the new one already plays. Feet on the ground don't slide over it, they step.
import { type Bone, Quaternion, Vector3 } from 'three'
import { solveLeg } from '../../characters/motion/leg-solver'
import type { Side } from '../../characters/types'
import { ramp as ease, saturate } from '../../shared/maths'
import { ankle } from './gait'

type Bones = Record<string, Bone>
type Turns = Record<string, Quaternion>

/**
 * `feet`: how the feet get there. In the `air` they follow the bones; `step` lets both go at once; to `stand`
 * one steps after the other.
 */
export type Footing = 'air' | 'step' | 'stand'

/** How high a foot steps for the way that it has to go, and at most. */
const LIFT = { slope: 0.3, most: 0.07, least: 0.04 }
/** Parts of the blend in which the first and the second foot step. */
const FIRST = [0, 0.6]
const SECOND = [0.4, 1]
const BOTH = [0, 1]

const SIDES: readonly Side[] = ['L', 'R']

export class PoseBlend {
  /** Orientations of the bones in the last frame; null before the first. */
  last: Turns | null = null
  private readonly hips = new Vector3()
  private readonly feet = { L: new Vector3(), R: new Vector3() }

  private t = 0
  private duration = 0
  private footing: Footing = 'air'
  private fresh = false
  private readonly offTurns: Turns = {}
  private readonly offHips = new Vector3()
  private readonly offFeet = { L: new Vector3(), R: new Vector3() }
  private first: Side = 'L'

  /** The pose that comes next belongs to something else. */
  start(duration: number, footing: Footing): void {
    if (!this.last) return
    this.t = 0
    this.duration = duration
    this.footing = footing
    this.fresh = true
  }

  /** Blends the new pose that the bones have, and remembers the outcome. */
  apply(bones: Bones, step: number): void {
    if (this.duration > 0) this.blend(bones, step)
    this.last ??= {}
    for (const name in bones) (this.last[name] ??= new Quaternion()).copy(bones[name].quaternion)
    this.hips.copy(bones.hips.position)
    for (const side of SIDES) ankle(bones, side, this.feet[side])
  }

  private blend(bones: Bones, step: number): void {
    if (this.fresh) this.compare(bones)
    this.t += step
    const t = this.t / this.duration
    if (t >= 1) {
      this.duration = 0
      return
    }
    const grounded = this.footing !== 'air'
    if (grounded) for (const side of SIDES) this.placeFoot(bones, side, t)
    const left = 1 - ease(t)
    for (const name in bones) {
      const off = this.offTurns[name]
      if (off) bones[name].quaternion.premultiply(_q.identity().slerp(off, left))
    }
    bones.hips.position.addScaledVector(this.offHips, left)
    if (grounded) for (const side of SIDES) solveLeg(bones, side, _feet[side])
  }

  private compare(bones: Bones): void {
    this.fresh = false
    for (const name in bones) {
      const off = (this.offTurns[name] ??= new Quaternion())
      off.copy(this.last![name]).multiply(_q.copy(bones[name].quaternion).invert())
    }
    this.offHips.subVectors(this.hips, bones.hips.position)
    for (const side of SIDES) {
      this.offFeet[side].subVectors(this.feet[side], ankle(bones, side, _foot))
    }
    this.first = this.feet.L.y > this.feet.R.y ? 'L' : 'R'
  }

  private placeFoot(bones: Bones, side: Side, t: number): void {
    const [from, to] = this.footing !== 'stand' ? BOTH : side === this.first ? FIRST : SECOND
    const k = saturate((t - from) / (to - from))
    const off = this.offFeet[side]
    const way = Math.hypot(off.x, off.z)
    const foot = ankle(bones, side, _feet[side]).addScaledVector(off, 1 - ease(k))
    if (way > LIFT.least) foot.y += Math.min(LIFT.most, LIFT.slope * way) * Math.sin(Math.PI * k)
  }
}

const _q = new Quaternion()
const _foot = new Vector3()
const _feet = { L: new Vector3(), R: new Vector3() }
