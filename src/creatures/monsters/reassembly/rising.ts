// A monster that was down gets up where it lies, pushed off the ground by its ligaments, and goes for Dada again.
import { Vector3 } from 'three'
import type { Character } from '../../../characters/types'
import { UP } from '../../../shared/space'
import type { HitReactor, LimbKey } from '../../../wounds/types'
import type { MonsterRecord } from '../../types'
import { stumpKeyOf } from '../chains'
import { isGrafted, NECK_BLOOM, setBusy, stateOf } from './state'

const AGITATION = 2.8
/** Stumps that push, how far out along their normal, and how high above the ground. */
const PROPS = { most: 4, out: 0.3, height: 0.01 }
/** A spine that points up or down by more than this lies flat. */
const FLAT = 0.7

export function startRising(m: MonsterRecord, reactor: HitReactor, T: number): void {
  standUnder(m.c, reactor, T)
  heal(m, reactor)
  for (const part of m.shooter.interior) part.rise?.()
  const { tendrils } = m
  const bare = m.stumps.filter(stump => !isGrafted(m, stump))
  tendrils.agitation = AGITATION
  letGoOfGround(m)
  stateOf(m).floor = bare.slice(0, PROPS.most).flatMap(({ key, P, N }) => {
    const ground = P.clone()
      .addScaledVector(N, PROPS.out)
      .setY(m.c.root.position.y + PROPS.height)
    return tendrils.reach(key, ground, { maxDist: 1.4, count: 3, speed: 1.6 }) ?? []
  })
  for (const stump of bare) if (stump.key === 'neck') stump.growTo = NECK_BLOOM
  setBusy(m, 'rise')
}

/** Brings the root under the lying body, facing the way in which it will come up. */
function standUnder({ root, rig }: Character, reactor: HitReactor, T: number): void {
  const { P, Q } = reactor.shownPose()
  const { hips, spine, head } = reactor.idx
  const facing = new Vector3(0, 0, 1).applyQuaternion(Q[spine])
  if (Math.abs(facing.y) >= FLAT) {
    const faceUp = facing.y > 0
    facing.subVectors(P[head], P[hips]).multiplyScalar(faceUp ? -1 : 1)
  }
  const turn = Math.hypot(facing.x, facing.z) > 1e-6 ? Math.atan2(facing.x, facing.z) : 0
  const shift = P[hips].clone().sub(rig.J.hips.clone().applyAxisAngle(UP, turn)).setY(0)
  reactor.rise({ T, turn, shift })
  root.position.add(shift.clone().applyQuaternion(root.quaternion))
  root.rotation.y += turn
  root.updateMatrixWorld(true)
}

/** Only what is gone, or hangs on a ligament, stays useless. */
function heal(m: MonsterRecord, reactor: HitReactor): void {
  const { limbs, damage, blood } = m.shooter
  limbs?.rise(damage)
  // The blood of a mortal monster stood still for good when it was killed; it would kill it again at once.
  if (blood) blood.halt = blood.dead = false
  for (const key of Object.keys(reactor.perm) as LimbKey[]) {
    const cut = reactor.cuts.some(({ bone }) => stumpKeyOf(bone) === key)
    if (!cut && !stateOf(m).grafts.some(({ slot, limp }) => limp && slot.key === key))
      delete reactor.perm[key]
  }
}

export function letGoOfGround(m: MonsterRecord): void {
  const { floor } = stateOf(m)
  while (floor.length) m.tendrils.release(floor.pop())
}

export function rose(m: MonsterRecord, dada: Character | null): void {
  const { brain } = m
  m.tendrils.agitation = 1
  letGoOfGround(m)
  stateOf(m).rising = null
  brain.revive()
  if (dada) brain.headFor(dada.root.position)
  brain.seenT = 0
  brain.cause = 'relevé'
  brain.set('chase')
  setBusy(m, null)
}
