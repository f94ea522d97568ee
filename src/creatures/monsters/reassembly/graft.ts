// A severed piece on a monster's stump: hauled through the air by ligaments, then driven every frame as if it had
// always been there, until it is shot off.
import { Quaternion, Vector3 } from 'three'
import type { Side } from '../../../characters/types'
import { clamp, lerp, ramp, saturate } from '../../../shared/maths'
import type { CutKey, CutPlane, PieceHolder, SeveredPiece } from '../../../wounds/types'
import type * as T from '../../types'
import type { MonsterBody, TendrilStump, Tendrils } from '../../types'
import { type Chain, type ChainPlace, chainOf, stumpKeyOf } from '../chains'
import { cutLever, cutPoint, fitGraft, type GraftBone, graftLabel } from './graft-fit'

/** Metres between stump and piece from which the ligament sags, and from which an arm only dangles on it. */
const GAP = { long: 0.15, limp: 0.24 }
/** Metres by which the piece swings up on its way. */
const LIFT = 0.09

/** Of the piece's bones in the world, by skin index. */
interface PiecePose {
  P: Vector3[]
  Q: Quaternion[]
}

const _position = new Vector3()
const _turn = new Quaternion()
const _scale = new Vector3()
const _goal = new Vector3()

export class Graft implements T.Graft {
  readonly slot: { key: CutKey; chain: Chain; side: Side | '' }
  readonly from: ChainPlace
  readonly bones: GraftBone[]
  readonly gap: number
  readonly limp: boolean
  readonly kind: string
  readonly text: string
  /** The piece's open end in the world, and the way out of it. */
  readonly cutW = new Vector3()
  readonly cutN = new Vector3()
  /** Progress and seconds of the pull. */
  u = 0
  T = 1.5
  attached = false
  bridgeId: string | null = null
  hit?: PieceHolder['hit']
  private readonly now: PiecePose
  private readonly before: PiecePose & { dt: number }
  /** As it lay when the pull began. */
  private readonly Q0: Quaternion[]
  private readonly cut0 = new Vector3()

  constructor(
    readonly m: MonsterBody,
    readonly stump: TendrilStump,
    readonly cut: CutPlane,
    readonly piece: SeveredPiece,
    readonly pt: Tendrils | null,
    readonly own: boolean,
  ) {
    const { chain, side } = chainOf(stump.bone)!
    const { bones, cutM } = fitGraft(m.c, stump, piece)
    this.slot = { key: stumpKeyOf(stump.bone), chain, side }
    this.from = chainOf(piece.cut.bone)!
    this.bones = bones
    this.gap = cutM.distanceTo(stump.C)
    this.limp = chain === 'arm' && this.gap > GAP.limp
    this.kind = this.from.chain === chain ? 'same' : `${this.from.chain}>${chain}`
    this.text = graftLabel(this.from, chain, this.gap, own)
    const turns = () => piece.parentOf.map(() => new Quaternion())
    const pose = () => ({ P: piece.parentOf.map(() => new Vector3()), Q: turns() })
    this.now = pose()
    this.before = { ...pose(), dt: 1 / 60 }
    this.Q0 = turns()
  }

  get lost(): boolean {
    return !this.piece.root.parent || !this.m.stumps.includes(this.stump)
  }

  /** Takes hold of the piece. From here on the body counts the limb as its own. */
  begin(duration = 1.5): void {
    const { piece, cut, stump, slot, text, limp, gap } = this
    const { reactor, blood, limbs } = this.m.shooter
    this.T = duration
    this.u = 0
    piece.hold = this
    piece.drips?.stop()
    this.remember()
    for (const { i } of this.bones) this.Q0[i].copy(this.before.Q[i])
    this.cut0.copy(cutPoint(piece, this.cutW, this.cutN))

    reactor?.mend(cut)
    if (!limp) reactor?.setLimp(stump.bone, false)
    for (const { drips } of blood?.drop(({ vessel }) => vessel === cut.bone) ?? []) drips?.stop()
    if (slot.key === 'neck') stump.growTo = 1
    else limbs?.graft(slot.key, { text, limp })

    const long = gap > GAP.long
    this.bridgeId = this.m.tendrils.bridge(`greffe:${slot.key}`, stump.key, this.cutW, {
      dirB: this.cutN,
      thickness: clamp(1.15 * Math.min(stump.r, piece.cut.r), 0.022, 0.05),
      strands: long ? 5 : 4,
      sag: slot.chain === 'leg' ? 0.15 : long ? 0.55 : 0.25,
    })
  }

  /** True on the frame in which the piece arrives. */
  drive(step: number, elapsed: number): boolean {
    const { piece, now, pt } = this
    const wasAttached = this.attached
    this.target(now.P, now.Q)
    if (!wasAttached) this.pull(step)
    // A frame without time would leave a piece that is shot off without its motion.
    if (step > 0) {
      this.remember()
      this.before.dt = step
    }
    for (const { i } of this.bones) {
      piece.bones[i]!.position.copy(now.P[i])
      piece.bones[i]!.quaternion.copy(now.Q[i])
    }
    piece.root.updateMatrixWorld(true)
    cutPoint(piece, this.cutW, this.cutN)
    if (this.attached && this.limp) this.writhe(step, elapsed)
    if (pt) {
      pt.floor = this.m.tendrils.floor
      pt.update(step, elapsed)
    }
    return this.attached && !wasAttached
  }

  /** The pose in which the piece follows the monster's bones. */
  target(P: Vector3[], Q: Quaternion[]): void {
    const { skeleton } = this.m.c
    const [root] = this.bones
    for (const { i, mi, R0, parent, off } of this.bones) {
      if (mi < 0) Q[i].copy(Q[parent])
      else {
        skeleton.bones[mi].matrixWorld.decompose(_position, _turn, _scale)
        Q[i].multiplyQuaternions(_turn, R0)
      }
      if (i === root.i) P[i].copy(off).applyQuaternion(_turn).add(_position)
    }
    this.hang(P, Q)
  }

  /** Every bone from its parent. */
  private hang(P: Vector3[], Q: Quaternion[]): void {
    for (let k = 1; k < this.bones.length; k++) {
      const { i, parent, off } = this.bones[k]
      P[i].copy(off).applyQuaternion(Q[parent]).add(P[parent])
    }
  }

  /** In three jerks: dragged first, then turned, and lifted last. */
  private pull(step: number): void {
    const { piece, cut0 } = this
    const { P, Q } = this.now
    const root = this.bones[0].i
    const u = (this.u = Math.min(1, this.u + step / this.T))
    const way = saturate(u + 0.035 * Math.sin(6 * Math.PI * u) * Math.sin(Math.PI * u))
    const across = ramp(way) ** 1.25
    cutLever(piece, Q[root], _goal).add(P[root])
    _goal.set(
      lerp(cut0.x, _goal.x, across),
      lerp(cut0.y, _goal.y, ramp((way - 0.35) / 0.65)) + LIFT * Math.sin(Math.PI * way),
      lerp(cut0.z, _goal.z, across),
    )
    for (const { i } of this.bones) Q[i].copy(_turn.copy(this.Q0[i]).slerp(Q[i], ramp((way - 0.25) / 0.75)))
    P[root].subVectors(_goal, cutLever(piece, Q[root], _position))
    this.hang(P, Q)
    this.attached = u === 1
  }

  private remember(): void {
    for (const { i } of this.bones) {
      this.before.P[i].copy(this.piece.bones[i]!.position)
      this.before.Q[i].copy(this.piece.bones[i]!.quaternion)
    }
  }

  /** An arm at the end of a long ligament never hangs still. */
  private writhe(step: number, elapsed: number): void {
    const { key } = this.slot
    const chain = key === 'neck' ? undefined : this.m.shooter.reactor?.chains[key]
    if (!chain?.init) return
    const phase = this.m.seed % 97
    for (let i = 1; i < chain.v.length; i++) {
      const a = (step * 2.4 * i) / chain.v.length
      chain.v[i].x += a * Math.sin(1.7 * elapsed + phase + i)
      chain.v[i].y += 0.6 * a * Math.sin(2.3 * elapsed + phase)
      chain.v[i].z += a * Math.cos(1.3 * elapsed + 0.7 * phase + 2 * i)
    }
  }

  /** The piece flies off with the motion that it had. */
  detach(kick: Vector3 | null = null): void {
    const { m, piece, stump, slot } = this
    const { reactor, limbs } = m.shooter
    m.tendrils.release(this.bridgeId)
    if (m.stumps.includes(stump)) {
      reactor?.unmend(this.cut)
      reactor?.setLimp(stump.bone)
    }
    if (slot.key !== 'neck') limbs?.graft(slot.key, null)
    if (piece.hold !== this) return
    if (piece.root.parent) piece.release(kick, this.before)
    else piece.hold = null
  }
}
