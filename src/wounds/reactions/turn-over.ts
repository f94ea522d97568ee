// A fallen body rolls onto its belly, to crawl: from the pose that it lay in to the crawler's. The trunk rolls along
// the ground, and the limbs that it rolls over are swept aside. The hit reactor runs it.
import { Quaternion, Vector3 } from 'three'
import { angleDelta, clamp, lerp } from '../../shared/maths'
import { ease } from '../measures'
import type { BodyPose } from './body-pose'
import { type ChainGeometry, lyingRadii } from './chains'

const TURN_DURATION = 1.2
/** The hips rise by this much at most, half-way. */
const TURN_LIFT = 0.12
/** Flesh around the joint of a shoulder. */
const SHOULDER = 0.03
/** How fast a limb is swept round over the ground, in radians a second. */
const SWEEP_SPEED = 7
/** Over this last share of the turn, the limbs are left to the crawler. */
const LET_GO = 0.2

const _q = new Quaternion()
const _arc = new Quaternion()
const _dir = new Vector3()
const _to = new Vector3()

export class TurnOver {
  private t = 0
  private readonly q: Quaternion[]
  private readonly p: Vector3
  /** Height of the trunk's lowest skin as it lay. */
  private readonly lay: number
  /** For each bone of a limb: the height that its end keeps, at first and at last, and its bearing from above. */
  private readonly limbs: {
    bi: number
    dir: Vector3
    len: number
    from: number
    to: number
    bearing: number
  }[]

  /** From the bones as they are. */
  constructor(
    private readonly body: BodyPose,
    chains: ChainGeometry[],
  ) {
    this.q = body.list.map(bone => bone.quaternion.clone())
    this.p = body.list[body.idx.hips].position.clone()
    this.lay = this.lowestOfTrunk()
    this.limbs = chains.flatMap(geo =>
      geo.ib.map((bi, k) => {
        const [dir, len, to] = [geo.dirs[k], geo.len[k], lyingRadii(geo)[k]]
        const { x, y, z } = _dir.copy(dir).applyQuaternion(body.Q[bi])
        return { bi, dir, len, from: Math.min(to, body.P[bi].y + y * len), to, bearing: Math.atan2(x, z) }
      }),
    )
  }

  get done(): boolean {
    return this.t >= TURN_DURATION
  }

  /** The bones hold the crawler's pose. */
  update(step: number): void {
    const { list, idx } = this.body
    this.t += step
    const i = Math.min(1, this.t / TURN_DURATION)
    const a = ease(i)
    const lies = lerp(this.lay, this.lowestOfTrunk(), a)
    list.forEach((bone, k) => {
      bone.quaternion.copy(_q.copy(this.q[k]).slerp(bone.quaternion, a))
    })
    const { position } = list[idx.hips]
    position.lerpVectors(this.p, position, a)
    position.y += clamp(lies - this.lowestOfTrunk(), 0, TURN_LIFT * Math.sin(Math.PI * i))
    this.sweepLimbs(a, ease((1 - i) / LET_GO), step)
  }

  private lowestOfTrunk(): number {
    const { body } = this
    body.fkBones()
    const shoulder = Math.min(body.P[body.idx['upperarm.L']].y, body.P[body.idx['upperarm.R']].y) - SHOULDER
    return Math.min(shoulder, body.lowestSkin('hips'), body.lowestSkin('spine'), body.lowestSkin('head'))
  }

  /** Raises each bone that would point into the ground until it lies on it. */
  private sweepLimbs(a: number, weight: number, step: number): void {
    const { list, parent, P, Q } = this.body
    this.body.fkBones()
    for (const limb of this.limbs) {
      const { bi } = limb
      const above = parent[bi]
      P[bi].copy(list[bi].position).applyQuaternion(Q[above]).add(P[above])
      Q[bi].multiplyQuaternions(Q[above], list[bi].quaternion)
      _dir.copy(limb.dir).applyQuaternion(Q[bi])
      const y = clamp((lerp(limb.from, limb.to, a) - P[bi].y) / limb.len, _dir.y, 1)
      const out = Math.sqrt(Math.max(0, 1 - y * y))
      // A bone that passes straight under its joint changes its bearing at once: on the ground it must go round.
      const most = (SWEEP_SPEED * step) / Math.max(out, 0.1)
      limb.bearing += clamp(angleDelta(limb.bearing, Math.atan2(_dir.x, _dir.z)), -most, most)
      _to.set(out * Math.sin(limb.bearing), y, out * Math.cos(limb.bearing))
      Q[bi].premultiply(_q.identity().slerp(_arc.setFromUnitVectors(_dir, _to), weight))
      list[bi].quaternion.copy(Q[above]).invert().multiply(Q[bi])
    }
  }
}
