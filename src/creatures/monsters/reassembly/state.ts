// What a monster still has and what it lacks: asked for picking up, rising, merging, and by the panel.

import type { CutPlane } from '../../../wounds/types'
import { type BodySide, SIDES } from '../../bones'
import type { MonsterRecord, ReassemblyState, TendrilStump } from '../../types'
import { isCut } from '../recoil'

/** Seconds from going down to rising, of getting up, and that a fresh graft holds it back. */
export const RISE = { delay: [6, 12], T: [2.4, 3], pause: 0.8 } as const
/** Seconds between two looks for pieces, and at its legs. */
export const LOOK_EVERY = 0.3
/** Growth of the roots on a neck without a head. */
export const NECK_BLOOM = 2.4
const GRAFT_SLOTS = ['leg.L', 'leg.R', 'neck', 'arm.L', 'arm.R']

export function stateOf(m: MonsterRecord): ReassemblyState {
  m.reasm ??= {
    grafts: [],
    pick: null,
    downAt: null,
    riseAt: null,
    rising: null,
    absorb: null,
    donor: null,
    next: Math.random() * LOOK_EVERY,
    floor: [],
    style: null,
    legCheck: 0,
  }
  return m.reasm
}

/** A grab is nobody else's to end. */
export function setBusy(m: MonsterRecord, busy: 'pickup' | 'reassemble' | 'rise' | null): void {
  if (m.busy !== 'grab') m.busy = busy
}

/** Neither picking up, nor taking, nor giving, nor holding a victim. */
export function isFree(m: MonsterRecord): boolean {
  const { pick, absorb, donor } = stateOf(m)
  return !pick && !absorb && !donor && m.busy !== 'grab'
}

/** Getting up, or turning onto its belly. */
export function isShifting({ shooter: { reactor } }: MonsterRecord): boolean {
  return reactor?.state === 'rise' || reactor?.state === 'turn'
}

export function lacks({ shooter: { reactor } }: MonsterRecord, ...bones: string[]): boolean {
  return Boolean(reactor && bones.some(bone => isCut(reactor, bone)))
}

/** A grafted leg holds whatever bullets did to the old one. */
export function legHolds(m: MonsterRecord, { side, leg }: BodySide): boolean {
  const { limbs, damage } = m.shooter
  return (
    stateOf(m).grafts.some(({ slot }) => slot.key === leg) ||
    !limbs ||
    limbs.legSound(side, damage?.prisms ?? [])
  )
}

/** One that is still being hauled in carries nobody. */
export function hasLeg({ shooter: { reactor }, reasm }: MonsterRecord, b: BodySide): boolean {
  if (reasm?.pick?.graft?.slot.key === b.leg) return false
  return !reactor || !(isCut(reactor, b.thigh) || isCut(reactor, b.shin) || isCut(reactor, b.foot))
}

export function legs(m: MonsterRecord): number {
  return SIDES.filter(b => hasLeg(m, b) && legHolds(m, b)).length
}

const arms = (m: MonsterRecord) => SIDES.filter(b => !lacks(m, b.upperarm, b.forearm)).length

export function canRise(m: MonsterRecord): boolean {
  return legs(m) > 0 && (!lacks(m, 'head') || arms(m) > 0 || stateOf(m).grafts.length > 0)
}

/** Of two that merge, the one with more takes from the other. */
export function score(m: MonsterRecord): number {
  return 2 * legs(m) + (lacks(m, 'head') ? 0 : 2) + arms(m) + 0.5 * stateOf(m).grafts.length
}

export function cutOf({ shooter }: MonsterRecord, { bone, t }: TendrilStump): CutPlane | null {
  return shooter.damage?.cuts.find(cut => cut.bone === bone && Math.abs(cut.t - t) < 0.001) ?? null
}

export function isGrafted(m: MonsterRecord, stump: TendrilStump): boolean {
  return stateOf(m).grafts.some(graft => graft.stump === stump)
}

/** The stumps that wait for a piece. */
export function slots(m: MonsterRecord): TendrilStump[] {
  const picked = stateOf(m).pick?.stump
  return m.stumps.filter(
    stump => GRAFT_SLOTS.includes(stump.key) && stump !== picked && !isGrafted(m, stump) && cutOf(m, stump),
  )
}
