// Monsters don't stay dead. This belongs to the horde and runs after it: it lets them pick up what they lost, merge
// with a neighbour, and rise again.

import { Vector3 } from 'three'
import { between } from '../../../shared/random'
import type { CutKey, HitReactor, SeveredPiece } from '../../../wounds/types'
import { SIDE, SIDES } from '../../bones'
import type * as T from '../../types'
import type { Horde, LooseLimb, MonsterRecord, Pair, Tendrils } from '../../types'
import { type ChainPlace, chainOf } from '../chains'
import { updateLoosePiece } from '../monster'
import { rounded } from '../recipe'
import { pieceTendrils } from '../tendrils/tendrils'
import { ABSORB, endAbsorb, pairUp, stepAbsorb } from './absorb'
import { endPick, seek, stepPick, unGraft } from './pickup'
import { letGoOfGround, rose, startRising } from './rising'
import {
  canRise,
  cutOf,
  hasLeg,
  isFree,
  isShifting,
  LOOK_EVERY,
  lacks,
  legHolds,
  legs,
  RISE,
  score,
  slots,
  stateOf,
} from './state'
import { dismember, type TornLimb, tearLimb } from './tear'

const CHAIN_NAMES = { arm: 'bras', leg: 'jambe', neck: 'tête' }
const SIDE_LETTERS = { L: ' G', R: ' D', '': '' }
const LOG_LENGTH = 60
/** Share of a rise after which its ligaments leave the ground. */
const OFF_THE_GROUND = 0.65
const DOWNWARDS = new Vector3(0, -1, 0)
/** Of one whose legs don't carry it any more. */
const COLLAPSE = { strength: 0.5 }

const slotName = ({ chain, side }: ChainPlace) => CHAIN_NAMES[chain] + SIDE_LETTERS[side]

export class Reassembly implements T.Reassembly {
  /** Monsters are immortal. */
  on = true
  time = 0
  /** Ligaments that grew on pieces of people. */
  readonly extra = new Map<SeveredPiece, Tendrils>()
  readonly pairs = new Map<string, Pair>()
  /** Those who wait to merge don't rise meanwhile. */
  readonly waiting = new Set<MonsterRecord>()
  /** The next pairing skips every delay. */
  force = false
  readonly log: { t: number; id: number; text: string }[] = []
  /** Cost of the last frame. */
  ms = 0
  private poseMs = 0
  private absorbT = 0

  readonly canRise = canRise
  readonly legs = legs
  readonly score = score
  readonly slots = slots
  readonly cutOf = cutOf

  constructor(readonly h: Horde) {}

  add(m: MonsterRecord): void {
    stateOf(m)
    m.onPose = (step, elapsed) => this.pose(m, step, elapsed)
    if (m.shooter.blood) m.shooter.blood.undead = this.on
  }

  /** Of one that leaves the world: what it took from others falls to the ground. */
  remove(m: MonsterRecord): void {
    const state = stateOf(m)
    endAbsorb(this, state.donor ?? m, false)
    endPick(m)
    for (const graft of state.grafts.splice(0)) graft.detach()
    this.waiting.delete(m)
  }

  setImmortal(on: boolean): void {
    this.on = on
    for (const { shooter } of this.h.list) if (shooter.blood) shooter.blood.undead = on
  }

  clear(): void {
    for (const m of this.h.list) this.remove(m)
    for (const tendrils of this.extra.values()) tendrils.dispose()
    this.extra.clear()
    this.pairs.clear()
  }

  // ------------------------------------------------------------------------------------------- frames

  update(step: number, elapsed: number): void {
    const start = performance.now()
    const { list } = this.h
    this.time += step
    for (const m of list) this.step(m, step)
    this.absorbT -= step
    if (this.absorbT <= 0 || this.force) this.pairUp()
    for (const m of list) if (m.reasm?.absorb) stepAbsorb(this, m, m.reasm.absorb, step)
    for (const [piece, tendrils] of this.extra) {
      if (!piece.root.parent) {
        tendrils.dispose()
        this.extra.delete(piece)
      } else if (!piece.hold) updateLoosePiece(piece, tendrils, step, elapsed)
    }
    this.ms = performance.now() - start + this.poseMs
    this.poseMs = 0
  }

  private pose(m: MonsterRecord, step: number, elapsed: number): void {
    const start = performance.now()
    const { grafts, pick } = stateOf(m)
    for (const graft of grafts) if (!graft.lost) graft.drive(step, elapsed)
    if (pick?.graft && !pick.graft.lost && pick.graft.drive(step, elapsed)) pick.arrived = true
    this.poseMs += performance.now() - start
  }

  private step(m: MonsterRecord, step: number): void {
    const { reactor } = m.shooter
    if (!reactor) return
    const state = stateOf(m)
    for (const graft of state.grafts) if (graft.lost) unGraft(m, graft)
    if (state.pick) stepPick(this, m, state.pick, step)
    // However it has lost them, and even while it gets up.
    if (!hasLeg(m, SIDE.L) && !hasLeg(m, SIDE.R)) reactor.fall(COLLAPSE)
    if (reactor.state === 'rise') {
      if (reactor.riseK.x > OFF_THE_GROUND) letGoOfGround(m)
      return
    }
    if (state.rising) {
      rose(m, this.h.dada())
      this.event(m, 'debout')
    }

    const down = m.state === 'down'
    state.legCheck -= step
    if (state.legCheck <= 0) {
      state.legCheck = LOOK_EVERY
      if (!down && reactor.state === 'up') checkLegs(m, reactor)
    }
    state.downAt = down ? (state.downAt ?? this.time) : null
    state.riseAt = down ? (state.riseAt ?? this.time + between(...RISE.delay)) : null
    state.next -= step
    if (state.next <= 0) {
      state.next = LOOK_EVERY
      if (isFree(m)) seek(this, m)
    }
    const due = this.on && state.riseAt !== null && this.time >= state.riseAt
    if (due && liesQuiet(reactor) && isFree(m) && !this.waiting.has(m) && canRise(m)) this.rise(m)
  }

  private pairUp(): void {
    if (this.on) pairUp(this, this.force)
    this.absorbT = ABSORB.every
    this.force = false
  }

  // ----------------------------------------------------------------------------------------- commands

  /** False for one that stands, or is on its way. */
  rise(m: MonsterRecord, { T = between(...RISE.T) }: { T?: number } = {}): boolean {
    const { reactor } = m.shooter
    if (!reactor || reactor.state === 'up' || isShifting(m)) return false
    startRising(m, reactor, T)
    Object.assign(stateOf(m), { rising: { at: this.time }, downAt: null, riseAt: null })
    this.event(m, 'se relève')
    return true
  }

  endPick(m: MonsterRecord): void {
    endPick(m)
  }

  tear(m: MonsterRecord, key: CutKey, bone: string, t: number, way?: Vector3): SeveredPiece | null {
    return tearLimb(m, key, { bone, t }, way)
  }

  /** Everybody, unless one is named. */
  dismember(m?: MonsterRecord): TornLimb[] {
    return (m ? [m] : this.h.list).flatMap(dismember)
  }

  /** Everything that would happen in a while happens now; tells who takes what from whom. */
  reassemble(): { id: number; from: number; parts: string[] }[] {
    const { list } = this.h
    for (const state of list.map(stateOf)) {
      state.next = 0
      if (state.riseAt !== null) state.riseAt = this.time
    }
    this.force = true
    this.pairUp()
    return list.flatMap(({ id, reasm }) =>
      reasm?.absorb ? { id, from: reasm.absorb.D.id, parts: reasm.absorb.parts.map(({ bone }) => bone) } : [],
    )
  }

  /** The ligaments of a piece; one of a human gets them when a monster first wants it. */
  ptOf(piece: SeveredPiece, owner: LooseLimb['owner']): Tendrils | null {
    if ('pieces' in owner) return owner.pieces.get(piece) ?? null
    let tendrils = this.extra.get(piece)
    if (!tendrils) {
      tendrils = pieceTendrils(piece, { seed: 7 + this.extra.size, floor: piece.sim.floorY })
      this.h.vp.stage.add(tendrils.mesh)
      this.extra.set(piece, tendrils)
    }
    return tendrils
  }

  // -------------------------------------------------------------------------------------------- texts

  event({ id }: MonsterRecord, text: string): void {
    if (this.log.push({ t: rounded(this.time, 2), id, text }) > LOG_LENGTH) this.log.shift()
  }

  status({ reasm, shooter: { reactor } }: MonsterRecord): string | null {
    if (!reasm || !reactor) return null
    if (reactor.state === 'rise') return 'se relève'
    if (reasm.absorb) return `se rassemble (prend à #${reasm.absorb.D.id})`
    if (reasm.donor) return `dépecé par #${reasm.donor.id}`
    return reasm.pick ? 'ramasse un membre' : null
  }

  describe(m: MonsterRecord): { grafts: string[]; missing: string[] } {
    return {
      grafts: stateOf(m).grafts.map(({ text, slot }) => text + SIDE_LETTERS[slot.side]),
      missing: slots(m).map(({ bone }) => slotName(chainOf(bone)!)),
    }
  }

  debug(m: MonsterRecord) {
    const { riseAt, pick, grafts, absorb, donor } = stateOf(m)
    return {
      id: m.id,
      state: m.state,
      reactor: m.shooter.reactor?.state ?? null,
      busy: m.busy ?? null,
      status: this.status(m),
      canRise: canRise(m),
      legs: legs(m),
      riseIn: riseAt === null ? null : rounded(riseAt - this.time, 2),
      pick: pick && {
        bone: pick.piece.cut.bone,
        stage: pick.stage,
        t: rounded(pick.t, 2),
        u: rounded(pick.graft?.u ?? 0, 2),
      },
      grafts: grafts.map(({ slot, piece, kind, gap, limp, text }) => ({
        key: slot.key,
        from: piece.cut.bone,
        kind,
        gap: rounded(gap, 3),
        limp,
        text,
      })),
      absorb: absorb && {
        from: absorb.D.id,
        stage: absorb.stage,
        i: absorb.i,
        parts: absorb.parts.map(({ bone }) => bone),
      },
      donor: donor?.id ?? null,
      slots: slots(m).map(({ key, bone }) => `${key}@${bone}`),
    }
  }
}

function liesQuiet({ state, corpse }: HitReactor): boolean {
  return state === 'crawl' || state === 'dead' || (state === 'fall' && Boolean(corpse?.asleep))
}

/** Rising heals much, but a leg that bullets have nearly cut through gives way under the weight. */
function checkLegs(m: MonsterRecord, reactor: HitReactor): void {
  if (SIDES.every(b => lacks(m, b.thigh, b.shin) || legHolds(m, b))) return
  m.shooter.applyLimbs({ dir: DOWNWARDS, strength: 0.3 })
  if (reactor.state === 'up' && legs(m) === 0) reactor.fall(COLLAPSE)
}
