// The chains of bones that can come off a body and be put back on one.
import type { BodySegment, Character, SegmentName, Side } from '../../characters/types'
import type { CutKey } from '../../wounds/types'

export const BONE_CHAINS = {
  arm: ['upperarm', 'forearm', 'hand', 'fingers'],
  leg: ['thigh', 'shin', 'foot'],
  neck: ['head'],
} as const

export type Chain = keyof typeof BONE_CHAINS
export type BoneKind = (typeof BONE_CHAINS)[Chain][number]

export interface ChainPlace {
  chain: Chain
  rank: number
  kind: BoneKind
  side: Side | ''
}

/** Null for the trunk, and for what only hangs on it. */
export function chainOf(bone: string): ChainPlace | null {
  const [kind, side = ''] = bone.split('.') as [BoneKind, Side?]
  for (const chain of ['arm', 'leg', 'neck'] as const) {
    const rank = (BONE_CHAINS[chain] as readonly string[]).indexOf(kind)
    if (rank >= 0) return { chain, rank, kind, side }
  }
  return null
}

/** The bone at a rank of a chain; null past its end. */
export function boneAt(chain: Chain, rank: number, side: Side | ''): string | null {
  const kind = BONE_CHAINS[chain][rank]
  if (!kind) return null
  return chain === 'neck' ? kind : `${kind}.${side}`
}

/** The slot that a cut through this bone leaves empty. */
export function stumpKeyOf(bone: string): CutKey {
  if (bone === 'head') return 'neck'
  const [, side] = bone.split('.') as [string, Side]
  return `${chainOf(bone)?.chain === 'leg' ? 'leg' : 'arm'}.${side}`
}

/** The part of the body that a limb's bone, or the head's, carries. */
export function segmentOf({ parts }: Pick<Character, 'parts'>, bone: string): BodySegment | undefined {
  return parts[bone.replace('.', '_') as SegmentName]
}
