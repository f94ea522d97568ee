// A monster that lacks something looks for it on the ground, reaches for it, and hauls it in; the piece reaches back.
import { Vector3 } from 'three'
import type * as T from '../../types'
import type { LooseLimb, MonsterRecord, PickState, Reassembly, TendrilReach, TendrilStump } from '../../types'
import { CHASE_LIMITS } from '../brain'
import { chainOf } from '../chains'
import { groundDistance } from '../senses'
import { pieceStumpKey } from '../tendrils/tendrils'
import { Graft } from './graft'
import { cutPoint, graftScore } from './graft-fit'
import { cutOf, isShifting, legs, NECK_BLOOM, RISE, setBusy, slots, stateOf } from './state'

const PICKUP = {
  /** Metres from the monster within which it looks, and from the stump that it can reach. */
  range: 1.5,
  reach: 2.6,
  /** Seconds after which a reach is given up, and that it must have held. */
  reachT: 7,
  grip: 0.35,
  /** Seconds of the pull, at least and at most. */
  pull: [1.2, 2],
  /** A piece must have lain this many seconds. */
  minAge: 1.4,
  /** One that stands this near to Dada has better things to do. */
  dada: 2,
}
const STRETCH = PICKUP.reach + 0.4
/** What a leg is worth to one with none, one or two; and a head. */
const NEED = { leg: [8, 1, 0], neck: 6 }
/** An arm that stands in for a leg is dragged. */
const ARM_AS_LEG = 0.95

type Find = Pick<LooseLimb, 'piece' | 'owner'> & { stump: TendrilStump }

const _cut = new Vector3()
const _here = new Vector3()

function fromDada({ h }: Reassembly, m: MonsterRecord): number {
  const dada = h.dada()
  return dada ? groundDistance(h.at(m, _here), dada.root.position) : Infinity
}

export function seek(r: Reassembly, m: MonsterRecord): void {
  if (isShifting(m)) return
  if (m.shooter.reactor?.dead && !r.on && !m.reprise) return
  if (r.h.standing(m) && (m.state === 'attack' || fromDada(r, m) < PICKUP.dada)) return
  const free = slots(m)
  const found = free.length ? bestFind(m, free, r.h.limbsNear(m, PICKUP.range)) : null
  if (found) startPick(r, m, found)
}

function bestFind(m: MonsterRecord, free: TendrilStump[], near: LooseLimb[]): Find | null {
  const sound = near.length ? legs(m) : 0
  let found: Find | null = null
  let best = -Infinity
  for (const { piece, owner } of near) {
    if ((piece.claim && piece.claim !== m) || piece.t < PICKUP.minAge || !piece.root.parent) continue
    const isKin = (stump: TendrilStump) => chainOf(stump.bone)!.chain === chainOf(piece.cut.bone)?.chain
    // Only one that cannot stand puts a piece where it doesn't belong while its own place is free.
    const choosy = sound > 0 && free.some(stump => isKin(stump) && graftScore(stump, piece) >= 0)
    for (const stump of free) {
      const fitness = graftScore(stump, piece)
      const far = stump.P.distanceTo(cutPoint(piece, _cut))
      if (fitness < 0 || far > PICKUP.reach - 0.2 || (choosy && !isKin(stump))) continue
      const need = stump.key === 'neck' ? NEED.neck : stump.key.startsWith('leg') ? NEED.leg[sound] : 0
      const worth = fitness + need - 2 * far
      if (worth <= best) continue
      best = worth
      found = { stump, piece, owner }
    }
  }
  return found
}

/** `hm` is a reach that holds the piece already. */
export function startPick(
  r: Reassembly,
  m: MonsterRecord,
  find: Find,
  { hm = null, wait = 0, absorb = false }: { hm?: TendrilReach | null; wait?: number; absorb?: boolean } = {},
): void {
  const { stump, piece } = find
  const start = { stage: 'reach', t: 0, pt: null, hp: null, graft: null, arrived: false } as const
  const pick: PickState = { ...find, ...start, cw: new Vector3(), hm, wait }
  const target = () => pick.graft?.cutW ?? cutPoint(piece, pick.cw)
  piece.claim = m
  if (hm) hm.target = target
  else pick.hm = m.tendrils.reach(stump.key, target, { maxDist: STRETCH, count: 5, speed: 0.75 })
  reachBack(r, pick)
  stateOf(m).pick = pick
  setBusy(m, absorb ? 'reassemble' : 'pickup')
  r.event(m, `ramasse ${piece.cut.bone}`)
}

/** A piece that was just torn off has its ligaments a frame later. */
function reachBack(r: Reassembly, pick: PickState): void {
  const { piece, owner, stump } = pick
  pick.pt = r.ptOf(piece, owner)
  pick.hp = pick.pt?.reach(pieceStumpKey(piece), stump.P, { maxDist: STRETCH, count: 4, speed: 0.6 }) ?? null
}

export function stepPick(r: Reassembly, m: MonsterRecord, pick: PickState, step: number): void {
  pick.t += step
  if (isSpoiled(r, m, pick)) {
    endPick(m)
    return
  }
  const { reactor } = m.shooter
  if (reactor?.state === 'crawl') reactor.crawl.rest = Math.max(reactor.crawl.rest, 0.25)
  if (pick.stage === 'pull') {
    if (pick.arrived) keep(r, m, pick)
    return
  }
  if (!pick.pt) reachBack(r, pick)
  const { hm, t, wait } = pick
  if ((hm ? hm.grabbed && hm.hold > PICKUP.grip : t > 1) && t > wait) startPull(r, m, pick)
}

function isSpoiled(
  r: Reassembly,
  m: MonsterRecord,
  { piece, stump, graft, stage, t, wait }: PickState,
): boolean {
  if (!piece.root.parent || !m.stumps.includes(stump) || m.busy === 'grab') return true
  if (piece.hold && piece.hold !== graft) return true
  if (stage === 'pull') return false
  return t > PICKUP.reachT + wait || (r.h.standing(m) && fromDada(r, m) < CHASE_LIMITS.attack + 0.2)
}

function startPull(r: Reassembly, m: MonsterRecord, pick: PickState): void {
  const { stump, piece, pt, owner } = pick
  const cut = cutOf(m, stump)
  if (!cut) {
    endPick(m)
    return
  }
  const graft = new Graft(m, stump, cut, piece, pt, owner === m)
  graft.hit = (_point, dir) => shotOff(r, m, graft, dir)
  graft.begin(Math.min(PICKUP.pull[1], PICKUP.pull[0] + 0.45 * stump.P.distanceTo(cutPoint(piece, _cut))))
  pick.graft = graft
  pick.stage = 'pull'
}

function keep(r: Reassembly, m: MonsterRecord, pick: PickState): void {
  const state = stateOf(m)
  const graft = pick.graft!
  pick.graft = null
  state.grafts.push(graft)
  styleFor(m)
  r.event(m, graft.text)
  endPick(m)
  if (state.riseAt !== null) state.riseAt = Math.max(state.riseAt, r.time + RISE.pause)
}

/** A piece that is on its way falls. */
export function endPick(m: MonsterRecord, kick: Vector3 | null = null): void {
  const state = stateOf(m)
  const { pick } = state
  if (!pick) return
  m.tendrils.release(pick.hm)
  pick.pt?.release(pick.hp)
  pick.graft?.detach(kick)
  if (pick.piece.claim === m) pick.piece.claim = null
  state.pick = null
  if (!state.absorb) setBusy(m, null)
}

function shotOff(r: Reassembly, m: MonsterRecord, graft: T.Graft, dir?: Vector3): void {
  const kick = new Vector3(0, 0.6, 0)
  if (dir) kick.add(dir.clone().setLength(1.4))
  if (stateOf(m).pick?.graft === graft) endPick(m, kick)
  else unGraft(m, graft, kick)
  r.event(m, `${graft.text} : arraché`)
}

export function unGraft(m: MonsterRecord, graft: T.Graft, kick: Vector3 | null = null): void {
  const state = stateOf(m)
  state.grafts = state.grafts.filter(other => other !== graft)
  graft.detach(kick)
  styleFor(m)
  if (graft.slot.chain === 'neck' && m.shooter.reactor?.state === 'up') graft.stump.growTo = NECK_BLOOM
}

function styleFor(m: MonsterRecord): void {
  const state = stateOf(m)
  const { style } = m
  const dragged = state.grafts.filter(({ kind }) => kind === 'arm>leg').at(-1)?.slot.side
  if (dragged) {
    state.style ??= { stiff: style.stiff, stiffK: style.stiffK }
    Object.assign(style, { stiff: dragged, stiffK: ARM_AS_LEG })
  } else if (state.style) {
    Object.assign(style, state.style)
    state.style = null
  }
}
