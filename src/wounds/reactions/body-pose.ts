// The poses that a hit reactor keeps of its body: what the animation wants, what the hits make of it, and the last
// two that were shown, from which corpses and severed pieces take their motion.
import { type Bone, Quaternion, Vector3 } from 'three'
import { BONES } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { hullOf } from '../ragdoll/ragdoll-layout'
import type { ShownPose } from '../types'

const _up = new Vector3()
const _back = new Quaternion()

export class BodyPose {
  readonly list: Bone[]
  readonly idx: Record<string, number> = {}
  readonly parent: number[]
  /** The animated pose: local, and in the mesh's frame, now and in the last frame. */
  qa: Quaternion[]
  pa: Vector3[]
  QA: Quaternion[]
  PA: Vector3[]
  PAprev: Vector3[]
  hasPrev = false
  lastStep = 1 / 60
  /** After the trunk's reaction. */
  P: Vector3[]
  Q: Quaternion[]
  /** Local, as last shown and before that. */
  qs: Quaternion[]
  ps: Vector3[]
  qsp: Quaternion[]
  psp: Vector3[]
  shownDt = 1 / 60
  shownN = 0
  /** Bones below a cut. */
  ghost = new Set<number>()

  /** The bones' own local places and rotations. */
  private readonly places: Vector3[]
  private readonly turns: Quaternion[]

  constructor(readonly c: Character) {
    this.list = c.skeleton.bones
    this.list.forEach((bone, i) => {
      this.idx[bone.name] = i
    })
    this.parent = this.list.map(bone => this.list.indexOf(bone.parent as Bone))
    this.places = this.list.map(bone => bone.position)
    this.turns = this.list.map(bone => bone.quaternion)
    const rotations = () => this.list.map(() => new Quaternion())
    const points = () => this.list.map(() => new Vector3())
    ;[this.qa, this.QA, this.Q, this.qs, this.qsp] = Array.from({ length: 5 }, rotations)
    ;[this.pa, this.PA, this.PAprev, this.P, this.ps, this.psp] = Array.from({ length: 6 }, points)
  }

  shownPose(): ShownPose {
    if (!this.shownN) this.saveShown(0)
    const pose = (p: Vector3[], q: Quaternion[]) => {
      const P = p.map(() => new Vector3())
      const Q = q.map(() => new Quaternion())
      this.fk(p, q, P, Q)
      return { P, Q }
    }
    const now = pose(this.ps, this.qs)
    const before = this.shownN > 1 ? pose(this.psp, this.qsp) : now
    return { ...now, Pp: before.P, Qp: before.Q, dt: this.shownDt }
  }

  /** From local places and rotations to the mesh's frame. */
  fk(p: Vector3[], q: Quaternion[], P: Vector3[], Q: Quaternion[]): void {
    for (let i = 0; i < p.length; i++) {
      const parent = this.parent[i]
      if (parent < 0) {
        P[i].copy(p[i])
        Q[i].copy(q[i])
      } else {
        P[i].copy(p[i]).applyQuaternion(Q[parent]).add(P[parent])
        Q[i].copy(Q[parent]).multiply(q[i])
      }
    }
  }

  /** Finds `P` and `Q` from the bones as they are. */
  fkBones(): void {
    this.fk(this.places, this.turns, this.P, this.Q)
  }

  /** Height of the lowest skin of a bone, in the pose `P`, `Q`. */
  lowestSkin(bone: string): number {
    const i = this.idx[bone]
    if (i === undefined || this.ghost.has(i)) return Infinity
    const up = _up.set(0, 1, 0).applyQuaternion(_back.copy(this.Q[i]).invert())
    let lowest = Infinity
    for (const point of hullOf(this.c, bone)) lowest = Math.min(lowest, point.dot(up))
    return this.P[i].y + lowest - this.c.rig.J[BONES[i].joint!].dot(up)
  }

  /** Takes the bones as the animation left them. */
  protected capture(): void {
    for (let i = 0; i < this.list.length; i++) {
      this.qa[i].copy(this.turns[i])
      this.pa[i].copy(this.places[i])
    }
    this.fk(this.pa, this.qa, this.PA, this.QA)
  }

  /** Before a fall: from then on the owner lays a corpse's pose under the body. */
  protected keepPose(): void {
    if (!this.shownN) this.saveShown(0)
    if (!this.hasPrev) this.capture()
  }

  /** Gives the bones back what the animation last made of them. */
  protected restorePose(): void {
    for (let i = 0; i < this.list.length; i++) {
      this.turns[i].copy(this.qa[i])
      this.places[i].copy(this.pa[i])
    }
  }

  protected endFrame(dt: number): void {
    for (const i of this.ghost) this.list[i].quaternion.identity()
    this.saveShown(dt)
  }

  protected saveShown(dt: number): void {
    ;[this.qs, this.qsp] = [this.qsp, this.qs]
    ;[this.ps, this.psp] = [this.psp, this.ps]
    this.list.forEach((bone, i) => {
      this.qs[i].copy(bone.quaternion)
      this.ps[i].copy(bone.position)
    })
    if (dt > 0) this.shownDt = dt
    this.shownN++
  }
}
