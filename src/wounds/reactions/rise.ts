// A body that was down gets back on its feet: from the pose that it lay in to the one that its owner animates, with
// its lowest part on the ground all the way. The hit reactor runs it.

import { Quaternion, Vector3 } from 'three'
import { saturate } from '../../shared/maths'
import { UP } from '../../shared/space'
import { ease } from '../measures'
import type { UnevenGround } from '../ragdoll/ragdoll-ground'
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
const FEET = ['foot.L', 'foot.R']
const TIP_CLEARANCE = 0.015
/** Toes and fingers: their bone, and the joints that lead from there to the tip. */
const TIPS = SIDES.flatMap(side => [
  [`foot.${side}`, `ankle_${side}`, `toeMid_${side}`],
  [`hand.${side}`, `wrist_${side}`, `handEnd_${side}`],
])

const _tip = new Vector3()
const _world = new Vector3()
const _q = new Quaternion()

/** How far a rise has got, and its two eased parts: unfolding, then leaving the ground. */
export function riseProgress(x: number): { x: number; w: number; u: number } {
  return { x, w: riseEase((x - 0.02) / 0.5, 4.5), u: riseEase((x - 0.42) / 0.58, 3.5) }
}

export interface RiseOptions {
  /** Seconds. */
  T: number
  /** How the character's root was turned and moved under the last shown pose. */
  turn: number
  shift: Vector3 | null
  /** In the world's frame; without it the ground is the plane that the root stands on. */
  ground: UnevenGround | null
  /** The body lay on its root's plane, as a crawler does, whatever the ground. */
  level: boolean
}

export class Rise {
  private readonly riseQ: Quaternion[]
  private readonly riseP: Vector3
  /** Arms and legs unfold ahead of the trunk. */
  private readonly weights: number[]
  private riseT = 0

  private readonly riseDur: number
  private readonly ground: UnevenGround | null
  private readonly level: boolean

  constructor(
    private readonly body: BodyPose,
    { T, turn, shift, ground, level }: RiseOptions,
  ) {
    this.riseDur = T
    this.ground = ground
    this.level = level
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
    // The world's ground gives way to the root's plane, on which the owner's pose stands at the end.
    const clearance = this.clearance((this.level ? w : 1) * (1 - u))
    position.y -= clearance < 0 ? clearance : clearance * (1 - u)
  }

  /** Between the lowest part of the body and the ground, of whose unevenness this `share` counts. */
  private clearance(share: number): number {
    const { body } = this
    const { idx, ghost, P, Q } = body
    const { J } = body.c.rig
    body.c.mesh.updateWorldMatrix(true, false)
    let least = Infinity
    // The joints of a foot lie well above its sole.
    for (const foot of FEET)
      if (foot in idx) least = Math.min(least, body.lowestSkin(foot) - share * this.groundUnder(P[idx[foot]]))
    for (const [bone, radius] of RISE_CLEARANCE) {
      const i = idx[bone]
      if (i !== undefined && !ghost.has(i))
        least = Math.min(least, P[i].y - radius - share * this.groundUnder(P[i]))
    }
    for (const [bone, from, to] of TIPS) {
      const i = idx[bone]
      if (i === undefined || ghost.has(i)) continue
      const tip = _tip.subVectors(J[to], J[from]).applyQuaternion(Q[i]).add(P[i])
      least = Math.min(least, tip.y - TIP_CLEARANCE - share * this.groundUnder(tip))
    }
    return least
  }

  /** Both in the mesh's frame. */
  private groundUnder(point: Vector3): number {
    if (!this.ground) return 0
    const at = _world.copy(point).applyMatrix4(this.body.c.mesh.matrixWorld)
    return point.y + this.ground.heightAt(at) - at.y
  }
}

/** Rises from 0 to 1 with a little unsteadiness on the way. */
function riseEase(x: number, n = 4): number {
  const s = saturate(x)
  return saturate(ease(s) + 0.045 * Math.sin(2 * Math.PI * n * s) * Math.sin(Math.PI * s))
}
