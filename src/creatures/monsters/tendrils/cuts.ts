// What the cuts of a body mean to its ligaments: which stumps and fibres left with a limb, and what flesh remains
// for strands to slide over.
import { Vector3 } from 'three'
import { BONE_INDEX } from '../../../characters/rig'
import type { BodySegment } from '../../../characters/types'
import { TAU } from '../../../shared/maths'
import type { CutPlane } from '../../../wounds/types'
import type { Capsule } from './types'

/** Fibres this near to a cut went with it. */
const TORN_MARGIN = 0.02
const GIRTH_SAMPLES = 8

type Section = { bone: string; bi: number; t: number }

export const sameCut = (a: Section, b: Section): boolean =>
  a.bone === b.bone && a.t.toFixed(3) === b.t.toFixed(3)

/** Whether a section lies in the part that `cut` took off. */
export function liesBeyond(cut: CutPlane, { bone, bi, t }: Section): boolean {
  return cut.sub.has(bi) && (cut.bone !== bone || cut.t < t - 1e-4)
}

export function fibreGone(cuts: readonly CutPlane[], { bi, P }: { bi: number; P: Vector3 }): boolean {
  return cuts.some(cut => cut.sub.has(bi) && (cut.bi !== bi || cut.n.dot(P) - cut.d > -TORN_MARGIN))
}

export function capsulesOf(parts: readonly BodySegment[], cuts: readonly CutPlane[]): Capsule[] {
  return parts.flatMap(part => {
    const bi = BONE_INDEX[part.bone]
    if (part.kind === 'hand' || part.kind === 'foot' || bi === undefined) return []
    if (cuts.some(cut => cut.sub.has(bi) && cut.bi !== bi)) return []
    const r = 0.9 * meanRadius(part)
    const from = part.kind === 'head' ? 0.2 : 0.06
    let to = part.kind === 'head' ? 0.8 : 0.92
    for (const cut of cuts) if (cut.bi === bi) to = Math.min(to, cut.t - (1.1 * r) / part.len)
    return to > from
      ? { bi, r, a: part.center(from), b: part.center(to), A: new Vector3(), B: new Vector3() }
      : []
  })
}

function meanRadius(part: BodySegment): number {
  const centre = part.center(0.5)
  let sum = 0
  for (let i = 0; i < GIRTH_SAMPLES; i++) sum += part.point(0.5, (TAU * i) / GIRTH_SAMPLES).distanceTo(centre)
  return sum / GIRTH_SAMPLES
}
