// A body that was down gets back on its feet: from the pose that it lay in to the one that its owner animates, with
// its lowest part on the ground all the way. The hit reactor runs it.
import { Quaternion, Vector3 } from 'three'
import { saturate } from '../../shared/maths'
import { ease } from '../measures'
import type { BodyPose } from './body-pose'

const SIDES = ['L', 'R'] as const
/** Metres that a rising body keeps between these bones and the ground. */
const RISE_CLEARANCE: [bone: string, radius: number][] = [
  ['hips', 0.09],
  ['spine', 0.1],
  ['head', 0.06],
  ...SIDES.flatMap((side): [string, number][] => [
    [`shin.${side}`, 0.05],
    [`foot.${side}`, 0.04],
    [`forearm.${side}`, 0.04],
    [`hand.${side}`, 0.03],
  ]),
]
const TIP_CLEARANCE = 0.015
/** Toes and fingers: their bone, and the joints that lead from there to the tip. */
const TIPS = SIDES.flatMap(side => [
  [`foot.${side}`, `ankle_${side}`, `toeMid_${side}`],
  [`hand.${side}`, `wrist_${side}`, `handEnd_${side}`],
])

const UP = new Vector3(0, 1, 0)
const _tip = new Vector3()
const _q = new Quaternion()

/** How far a rise has got, and its two eased parts: unfolding, then leaving the ground. */
export function riseProgress(x: number): { x: number; w: number; u: number } {
  return { x, w: riseEase((x - 0.02) / 0.5, 4.5), u: riseEase((x - 0.42) / 0.58, 3.5) }
}

export class Rise {
  private readonly riseQ: Quaternion[]
  private readonly riseP: Vector3
  /** Arms and legs unfold ahead of the trunk. */
  private readonly weights: number[]
  private riseT = 0

  /** From the last shown pose, under which the character's root was moved by `shift` and turned by `turn`. */
  constructor(
    private readonly body: BodyPose,
    private readonly riseDur: number,
    turn: number,
    shift: Vector3 | null,
  ) {
    const { hips } = body.idx
    this.riseQ = body.qs.map(q => q.clone())
    this.riseP = body.ps[hips].clone()
    if (shift) this.riseP.sub(shift)
    _q.setFromAxisAngle(UP, -turn)
    this.riseP.applyQuaternion(_q)
    this.riseQ[hips].premultiply(_q)
    this.weights = body.list.map(({ name }) =>
      /^(upperarm|forearm|hand|fingers)/.test(name) ? 1.8 : /^(thigh|shin|foot)/.test(name) ? 1.3 : 1,
    )
  }

  /** From 0 to 1. */
  get x(): number {
    return this.riseT < this.riseDur ? this.riseT / this.riseDur : 1
  }

  update(step: number): void {
    const { body, riseP } = this
    this.riseT += step
    const { w, u } = riseProgress(this.x)
    body.list.forEach((bone, i) => {
      bone.quaternion.copy(_q.copy(this.riseQ[i]).slerp(bone.quaternion, Math.min(1, w * this.weights[i])))
    })
    const { position } = body.list[body.idx.hips]
    const height = riseP.y + (position.y - riseP.y) * w * w
    position.lerpVectors(riseP, position, w).setY(height)
    body.fkBones()
    const clearance = this.clearance()
    position.y -= clearance < 0 ? clearance : clearance * (1 - u)
  }

  /** Between the lowest part of the body and the ground. */
  private clearance(): number {
    const { body } = this
    const { idx, ghost, P, Q } = body
    const { J } = body.c.rig
    // The joints of a foot lie well above its sole.
    let least = Math.min(body.lowestSkin('foot.L'), body.lowestSkin('foot.R'))
    for (const [bone, radius] of RISE_CLEARANCE)
      if (bone in idx && !ghost.has(idx[bone])) least = Math.min(least, P[idx[bone]].y - radius)
    for (const [bone, from, to] of TIPS) {
      const i = idx[bone]
      if (i === undefined || ghost.has(i)) continue
      least = Math.min(
        least,
        _tip.subVectors(J[to], J[from]).applyQuaternion(Q[i]).y + P[i].y - TIP_CLEARANCE,
      )
    }
    return least
  }
}

/** Rises from 0 to 1 with a little unsteadiness on the way. */
function riseEase(x: number, n = 4): number {
  const s = saturate(x)
  return saturate(ease(s) + 0.045 * Math.sin(2 * Math.PI * n * s) * Math.sin(Math.PI * s))
}
