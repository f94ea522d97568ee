// How a severed piece is laid onto a stump that it may never have belonged to: which bone follows which, where its
// cut ends up, how well it suits, and what the result is called.
import { Matrix4, Quaternion, Vector3 } from 'three'
import { BONE_INDEX, BONES } from '../../../characters/rig'
import type { Character } from '../../../characters/types'
import type { SeveredPiece } from '../../../wounds/types'
import type { TendrilStump } from '../../types'
import { type BoneKind, boneAt, type ChainPlace, chainOf, segmentOf } from '../chains'

/** The joints of the rig between which each bone runs. */
const JOINTS: Record<BoneKind, [from: string, to: string]> = {
  upperarm: ['shoulder', 'elbow'],
  forearm: ['elbow', 'wrist'],
  hand: ['wrist', 'handEnd'],
  fingers: ['fingers', 'handEnd'],
  thigh: ['hip', 'knee'],
  shin: ['knee', 'ankle'],
  foot: ['ankle', 'toeMid'],
  head: ['neck', 'headTop'],
}
const PART_NAMES: Record<BoneKind, string> = {
  upperarm: 'bras',
  forearm: 'avant-bras',
  hand: 'main',
  fingers: 'main',
  thigh: 'jambe',
  shin: 'jambe',
  foot: 'pied',
  head: 'tête',
}
const FEMININE = ['main', 'jambe', 'tête']
/** Metres that a piece sits out from the stump's face, at least. */
const GRAFT_INSET = 0.035
/** From this gap on, the ligament is spoken of. */
const VISIBLE_GAP = 0.12

/** One bone of the piece. */
export interface GraftBone {
  i: number
  /** The monster's bone that it follows; −1 for none. */
  mi: number
  /** From its own rest frame to that bone's. */
  R0: Quaternion
  parent: number
  /** From its parent's joint; for the cut bone, from the joint of the bone that it follows. */
  off: Vector3
}

export interface GraftFit {
  /** The cut bone comes first. */
  bones: GraftBone[]
  /** The piece's cut in the monster's bind space. */
  cutM: Vector3
}

const _lever = new Vector3()

/** Negative where it doesn't fit at all. */
export function graftScore(stump: Pick<TendrilStump, 'bone'>, piece: { cut: { bone: string } }): number {
  const s = chainOf(stump.bone)
  const c = chainOf(piece.cut.bone)
  if (!s || !c || (s.chain === 'neck') !== (c.chain === 'neck')) return -1
  if (s.chain === 'leg' && c.rank < s.rank) return -1
  return (s.chain === c.chain ? 10 : 4) - 1.2 * Math.abs(c.rank - s.rank)
}

/** Where a bone starts, in bind space. */
const jointOf = ({ rig }: Character, bone: number): Vector3 => rig.J[BONES[bone].joint!]

/** From the cut bone's joint to the centre of the cut, for a bone that is turned by `turn`. */
export function cutLever({ character, cut }: SeveredPiece, turn: Quaternion, out: Vector3): Vector3 {
  return out.subVectors(cut.C, jointOf(character, cut.bi)).applyQuaternion(turn)
}

/** The centre of the piece's open end in the world, and the way out of it. */
export function cutPoint(piece: SeveredPiece, out = new Vector3(), normal?: Vector3): Vector3 {
  const { position, quaternion } = piece.bones[piece.cut.bi]!
  normal?.copy(piece.cut.n).negate().applyQuaternion(quaternion)
  return out.addVectors(position, cutLever(piece, quaternion, _lever))
}

export function fitGraft(monster: Character, stump: TendrilStump, piece: SeveredPiece): GraftFit {
  const { character: source, cut } = piece
  const slot = chainOf(stump.bone)!
  const from = chainOf(cut.bone)!
  const bones = mapBones(monster, slot, piece, from)
  const [root] = bones
  const cutM = new Vector3()
  /** Brings the piece's point `S` onto the monster's point `M`. */
  const anchor = (S: Vector3, M: Vector3) => {
    root.off.subVectors(jointOf(source, root.i), S).applyQuaternion(root.R0)
    root.off.add(M).sub(jointOf(monster, root.mi))
    cutM.subVectors(cut.C, S).applyQuaternion(root.R0).add(M)
  }

  const next = bones.find(({ parent, mi }) => parent === root.i && mi >= 0)
  if (next) anchor(jointOf(source, next.i), jointOf(monster, next.mi))
  else {
    const t = Math.min(0.95, root.mi === stump.bi ? Math.max(cut.t, stump.t + 0.03) : cut.t)
    anchor(cut.C, segmentOf(monster, BONES[root.mi].name)?.center(t) ?? jointOf(monster, root.mi))
  }

  // A piece that would end inside the stump sits on its face; a leg must keep its length.
  if (slot.chain !== 'leg' && cutM.clone().sub(stump.C).dot(stump.n) < GRAFT_INSET) {
    root.mi = stump.bi
    root.R0 = turnBetween(frame(cut.n, from), frame(stump.n, slot))
    anchor(cut.C, stump.C.clone().addScaledVector(stump.n, GRAFT_INSET))
  }
  return { bones, cutM }
}

/** A piece that is longer than the missing part of an arm moves down the chain. */
function mapBones(monster: Character, slot: ChainPlace, piece: SeveredPiece, from: ChainPlace): GraftBone[] {
  const { character: source, order, parentOf } = piece
  const shift = slot.chain === 'arm' ? Math.max(0, slot.rank - from.rank) : 0
  return order.map(i => {
    const place = chainOf(BONES[i].name)
    const followed = place?.chain === from.chain ? boneAt(slot.chain, place.rank + shift, slot.side) : null
    const parent = parentOf[i]
    const off = jointOf(source, i).clone().sub(jointOf(source, parent))
    if (!place || !followed) return { i, mi: -1, R0: new Quaternion(), parent, off }
    const R0 = turnBetween(restFrame(source, place), restFrame(monster, chainOf(followed)!))
    return { i, mi: BONE_INDEX[followed], R0, parent, off }
  })
}

function restFrame({ rig: { J } }: Character, place: ChainPlace): Matrix4 {
  const [from, to] = JOINTS[place.kind].map(joint => J[place.side ? `${joint}_${place.side}` : joint])
  return frame(to.clone().sub(from), place)
}

/** Round its axis a foot is told by its sole, a hand by its palm, any other bone by its front. */
function frame(axis: Vector3, { kind, side }: ChainPlace): Matrix4 {
  const reference = new Vector3(0, 0, 1)
  if (kind === 'foot') reference.set(0, -1, 0)
  else if (kind === 'hand' || kind === 'fingers') reference.set(side === 'R' ? 1 : -1, 0, 0)
  const x = axis.clone().normalize()
  const z = x.clone().cross(reference).normalize()
  return new Matrix4().makeBasis(x, z.clone().cross(x), z)
}

function turnBetween(from: Matrix4, to: Matrix4): Quaternion {
  return new Quaternion().setFromRotationMatrix(to.multiply(from.transpose()))
}

export function graftLabel(from: ChainPlace, slot: ChainPlace['chain'], gap: number, own: boolean): string {
  if (slot === 'neck') return own ? 'tête recollée' : 'tête greffée'
  const word = PART_NAMES[from.kind]
  const e = FEMININE.includes(word) ? 'e' : ''
  if (from.chain === 'arm' && slot === 'leg')
    return `${word} greffé${e} comme ${word === 'main' ? 'pied' : 'jambe'}`
  if (from.chain === 'leg' && slot === 'arm')
    return `${word} greffé${e} comme ${word === 'pied' ? 'main' : 'bras'}`
  return gap > VISIBLE_GAP
    ? `${word} au bout d'un ligament (${Math.round(100 * gap)} cm)`
    : `${word} recollé${e}`
}
