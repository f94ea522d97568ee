// Two monsters that lie together make one that can stand: the stronger tears from the weaker what it lacks.
import { Vector3 } from 'three'
import { BONE_INDEX } from '../../../characters/rig'
import { clamp } from '../../../shared/maths'
import { between } from '../../../shared/random'
import { pointOn } from '../../../wounds/cutting/skin'
import type { CutKey } from '../../../wounds/types'
import type { AbsorbPart, AbsorbState, Body, MonsterRecord, Reassembly, TendrilStump } from '../../types'
import { boneAt, chainOf, segmentOf } from '../chains'
import { groundDistance } from '../senses'
import { endPick, startPick } from './pickup'
import { canRise, isFree, isShifting, legs, RISE, score, setBusy, slots, stateOf } from './state'
import { tearLimb } from './tear'

export const ABSORB = {
  range: 2,
  /** Seconds that a pair lies together first. */
  delay: [5, 10],
  /** Seconds of tendrils for the first part and for each further one; at most; and of rest after the last. */
  tendrils: 1.8,
  next: 1,
  most: 5,
  pause: 1.2,
  parts: 3,
  every: 0.5,
  /** Seconds until a pair is tried again, after it gave parts and after it had none to give. */
  again: { found: 8, none: 20 },
} as const
/**
 * Order in which a receiver's stumps are served: legs first, then the neck, then arms.
 */
const URGENCY = ['leg', 'neck', 'arm']

const _a = new Vector3()
const _b = new Vector3()

/**
 * A point 45% of the way from spine to head, read from the world matrices as they stand. It
 * overwrites `_b`.
 */
function bodyCentre({ c: { bones } }: Body, out = new Vector3()): Vector3 {
  return out
    .setFromMatrixPosition(bones.spine.matrixWorld)
    .lerp(_b.setFromMatrixPosition(bones.head.matrixWorld), 0.45)
}
/**
 * Measures anew on each call, so that a ligament can follow a body that moves. The closure owns
 * its vector, and each call overwrites the last result.
 */
function centreOf(m: Body): () => Vector3 {
  const centre = new Vector3()
  return () => bodyCentre(m, centre)
}

/** `forced` skips every delay. */
export function pairUp(r: Reassembly, forced: boolean): void {
  const { h, pairs, waiting, time } = r
  const lies = (m: MonsterRecord) => m.state === 'down' && m.shooter.reactor && !isShifting(m) && isFree(m)
  const lying = h.list.filter(lies)
  const seen = new Set<string>()
  waiting.clear()
  for (const [i, a] of lying.entries())
    for (const b of lying.slice(i + 1)) {
      // Both are tested again, since a merge earlier in this loop may have made either of them
      // busy.
      if (!lies(a) || !lies(b) || groundDistance(h.at(a, _a), h.at(b, _b)) > ABSORB.range) continue
      // Two that can both rise by themselves have no need of each other.
      if (!h.onOneLevel(a.c.root.position, b.c.root.position) || (canRise(a) && canRise(b))) continue
      // The smaller id comes first, so 7 and 3 give `3:7` whichever is met first.
      const key = `${Math.min(a.id, b.id)}:${Math.max(a.id, b.id)}`
      // The delay is drawn once, when the pair is first seen. Seen at 40 with a delay of 7, it is
      // tried from 47 on; the next try is then held back to 55 if parts were found, or to 67 if
      // not.
      const pair = pairs.get(key) ?? { since: time, delay: between(...ABSORB.delay), done: 0 }
      pairs.set(key, pair)
      seen.add(key)
      if (!forced && time < pair.done) continue
      if (!forced && time - pair.since < pair.delay) waiting.add(a).add(b)
      else pair.done = time + (merge(r, a, b) ? ABSORB.again.found : ABSORB.again.none)
    }
  // A pair that failed the tests this time loses its record, and its wait starts from the
  // beginning if it qualifies again.
  for (const key of pairs.keys()) if (!seen.has(key)) pairs.delete(key)
}

function merge(r: Reassembly, a: MonsterRecord, b: MonsterRecord): boolean {
  // The higher score receives, and `a` does on a tie. If the other has nothing that it can use,
  // the roles are swapped.
  const [strong, weak] = score(b) > score(a) ? [b, a] : [a, b]
  return startAbsorb(r, strong, weak) || startAbsorb(r, weak, strong)
}

function needs(receiver: MonsterRecord, donor: MonsterRecord): AbsorbPart[] {
  const urgency = ({ bone }: TendrilStump) => URGENCY.indexOf(chainOf(bone)!.chain)
  const lame = legs(receiver) === 0
  const parts: AbsorbPart[] = []
  for (const stump of slots(receiver).sort((a, b) => urgency(a) - urgency(b))) {
    const { chain, side, rank } = chainOf(stump.bone)!
    // The same limb is asked for first, then its twin on the other side: `arm.L` tries `arm.L`,
    // then `arm.R`.
    const wanted = chain === 'neck' ? ['neck'] : [stump.key, `${chain}.${side === 'L' ? 'R' : 'L'}`]
    // A receiver without a single leg takes arms for legs as a last choice.
    if (chain === 'leg' && lame) wanted.push('arm.L', 'arm.R')
    // The donor must still have the limb whole, and no limb is promised to two stumps.
    const dKey = (wanted as CutKey[]).find(
      key => !donor.tendrils.stump(key) && !parts.some(p => p.dKey === key),
    )
    if (!dKey) continue
    const [itsChain, itsSide = ''] = dKey.split('.') as [typeof chain, typeof side?]
    const bone = boneAt(itsChain, Math.min(2, rank), itsSide)!
    // The donor is cut at about the height of the receiver's own stump, kept off the ends of the
    // bone: a `t` of 0.95 becomes 0.85. A neck keeps its value.
    parts.push({ stump, dKey, bone, t: chain === 'neck' ? stump.t : clamp(stump.t, 0.12, 0.85) })
  }
  // Cut short after the sort, so the most urgent stumps are the ones served.
  return parts.slice(0, ABSORB.parts)
}

/** False when the donor has nothing to give. */
function startAbsorb(r: Reassembly, m: MonsterRecord, D: MonsterRecord): boolean {
  const parts = needs(m, D)
  if (!parts.length) return false
  const bundle = { thickness: 0.05, strands: 6, sag: 0.35 }
  const bridge = m.tendrils.bridge(`rassemble:${D.id}`, centreOf(m), centreOf(D), bundle)
  stateOf(m).absorb = { D, parts, i: 0, stage: 'tendrils', t: 0, hR: null, hD: null, at: null, bridge }
  // The link back to the receiver and both busy marks stay until `endAbsorb` takes them away.
  stateOf(D).donor = m
  setBusy(m, 'reassemble')
  setBusy(D, 'reassemble')
  r.event(m, `se rassemble avec #${D.id} : ${parts.map(({ bone }) => bone).join(', ')}`)
  return true
}

/**
 * Each part goes through `tendrils` and, if a limb came off, `pick`; after the last comes `pause`.
 * In the pause `i` is past the end and `part` is undefined, hence the guard before its stump is
 * looked up.
 */
export function stepAbsorb(r: Reassembly, m: MonsterRecord, absorb: AbsorbState, step: number): void {
  const part: AbsorbPart | undefined = absorb.parts[absorb.i]
  absorb.t += step
  const parted = !r.h.list.includes(absorb.D) || m.state !== 'down' || m.busy === 'grab'
  if (parted || (part && !m.stumps.includes(part.stump))) endAbsorb(r, m, false)
  else if (absorb.stage === 'tendrils') wrench(r, m, absorb, part)
  else if (absorb.stage === 'pick') {
    // The pick clears itself from the state when it is over, and that is the signal for the next
    // part.
    if (!stateOf(m).pick) nextPart(absorb)
  } else if (absorb.t > ABSORB.pause) endAbsorb(r, m, true)
}

/** Ligaments take hold of the donor's joint, and tear. */
function wrench(r: Reassembly, m: MonsterRecord, absorb: AbsorbState, part: AbsorbPart): void {
  const { D } = absorb
  // Runs once for each part, because `nextPart` empties `at`. The donor's own ligament `hD` is
  // made if it has a stump, and then kept for all parts.
  if (!absorb.at) {
    absorb.at = pointOn(D.c, BONE_INDEX[part.bone], segmentOf(D.c, part.bone)!.center(part.t), () => true)
    absorb.hR = m.tendrils.reach(part.stump.key, absorb.at, { maxDist: 3.2, count: 5, speed: 0.6 })
    if (D.stumps.length)
      absorb.hD ??= D.tendrils.reach(D.stumps[0].key, centreOf(m), { maxDist: 3, count: 3, speed: 0.5 })
  }
  const { hR, t, i } = absorb
  // The first part waits at least 1.8 s, later ones 1 s. A ligament that hasn't grabbed yet
  // extends this to 5 s at most: a grip at 1.2 s tears at 1.8, one at 3 s tears at 3.
  if (t < (i === 0 ? ABSORB.tendrils : ABSORB.next) || (hR && !hR.grabbed && t < ABSORB.most)) return

  const way = bodyCentre(m).sub(absorb.at()!).setY(0).setLength(0.6)
  // A shot may have taken the limb since it was chosen.
  const piece = D.tendrils.stump(part.dKey) ? null : tearLimb(D, part.dKey, part, way)
  // The handle leaves the state here, as it goes either to the pick or to `release` below;
  // `endAbsorb` would otherwise release it as well.
  absorb.hR = null
  if (piece) {
    startPick(r, m, { stump: part.stump, piece, owner: D }, { hm: hR, wait: 0.9, absorb: true })
    r.event(D, `perd ${part.bone}`)
    absorb.stage = 'pick'
  } else {
    m.tendrils.release(hR)
    nextPart(absorb)
  }
}

function nextPart(absorb: AbsorbState): void {
  absorb.i++
  // The waits in `wrench` and the final pause are counted from here.
  absorb.t = 0
  absorb.at = null
  absorb.stage = absorb.i < absorb.parts.length ? 'tendrils' : 'pause'
}

export function endAbsorb(r: Reassembly, m: MonsterRecord, success: boolean): void {
  const state = stateOf(m)
  // A second call finds nothing and does nothing.
  if (!state.absorb) return
  const { D, bridge, hR, hD } = state.absorb
  m.tendrils.release(bridge)
  m.tendrils.release(hR)
  D.tendrils.release(hD)
  endPick(m)
  state.absorb = null
  Object.assign(stateOf(D), { donor: null, riseAt: r.time + between(...RISE.delay) })
  setBusy(m, null)
  setBusy(D, null)
  // Comes after both are free again. The receiver rises only if all its parts were gone through
  // and it now can; the donor just gets a new time for its own attempt.
  if (success && canRise(m)) r.rise(m)
}
