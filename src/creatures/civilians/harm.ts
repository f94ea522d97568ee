// What a monster's strike does to a human: a scratch or a bite, a hold, and in the end his death.
import { type Bone, Quaternion, Vector3 } from 'three'
import { between } from '../../shared/random'
import { GRAB_CHANCE } from '../monsters/infestation'
import { bearing, groundDistance } from '../monsters/senses'
import type { CivilianRecord, Grip, GripKind, MonsterRecord, ReleaseReason } from '../types'
import type { Civilians } from './civilians'
import { isLazy } from './lazy-shooter'
import { know } from './mind'

/** Health that an attack takes, of Dada as of anybody. */
export const ATTACK_DAMAGE = { swipe: [6, 10], bite: [10, 15], crawl: [4, 7], grab: [3, 5] } as const
/** Seconds from the death of somebody bitten until he rises. */
const CONTAMINATION = { delay: [20, 40] } as const

/** Where marks land: bone, share of the way to its child, weight, and the weight's factor for a bite. */
const WOUND_BONES: readonly (readonly [string, number, number, number])[] = [
  ['spine', 0.6, 1.3, 0.4],
  ['head', 0.1, 0.8, 2.5],
  ...['L', 'R'].flatMap(side => [
    [`upperarm.${side}`, 0.3, 1, 1.4] as const,
    [`forearm.${side}`, 0.5, 1, 0.8] as const,
    [`thigh.${side}`, 0.4, 0.5, 0.3] as const,
    [`shin.${side}`, 0.5, 0.35, 0.3] as const,
  ]),
]
const TEETH = { strength: 0.45, n: 2, gap: 0.035, scale: 0.5, rate: 2 }
const NAILS = { strength: 0.35, n: 3, gap: 0.024, scale: 0.4, rate: 1.2 }

type Strike = GripKind | 'crawl'

/** Answers "prise" when the strike took hold. */
export function attacked(civ: Civilians, m: MonsterRecord, h: CivilianRecord): Strike | 'prise' | null {
  if (!civ.alive(h)) return null
  h.bitten = true
  const kind = strikeOf(m)
  const tries = kind !== 'crawl' && h.shooter.reactor?.state === 'up' && Math.random() < GRAB_CHANCE[kind]
  const grabbed = tries && h.infest.grab(m, { kind }) !== null
  if (!(grabbed && kind === 'both')) wound(civ, h, m, kind)
  know(civ, h, m)
  const [least, most] = ATTACK_DAMAGE[kind === 'both' ? (grabbed ? 'grab' : 'swipe') : kind]
  hurt(civ, h, between(least, most), m)
  if (grabbed && civ.alive(h)) civ.set(h, 'held')
  civ.event(h, `${grabbed ? 'agrippé' : kind === 'bite' ? 'mordu' : 'griffé'} par #${m.id}`)
  civ.scream(h)
  civ.alarm(m, h)
  return grabbed ? 'prise' : kind
}

/** A hold on demand, from the console: the monster is brought within reach. */
export function forceGrab(civ: Civilians, h: CivilianRecord, m: MonsterRecord, kind: GripKind): Grip | null {
  const victim = h.c.root
  const { position, rotation } = m.c.root
  if (groundDistance(position, victim.position) > 1.05 && civ.horde.standing(m)) {
    const side = bearing(victim.position, position)
    position.set(0.82 * Math.sin(side), 0, 0.82 * Math.cos(side)).add(victim.position)
    rotation.y = bearing(position, victim.position)
  }
  m.grabCool = 0
  m.brain.prey = h.key
  const grip = h.infest.grab(m, { kind })
  if (!grip) return null
  h.bitten = true
  know(civ, h, m)
  civ.set(h, 'held')
  return grip
}

export function hurt(civ: Civilians, h: CivilianRecord, amount: number, m: MonsterRecord | null): void {
  if (!civ.alive(h) || !(amount > 0)) return
  h.hp = Math.max(0, h.hp - amount)
  if (h.hp === 0) die(civ, h, m)
}

export function die(civ: Civilians, h: CivilianRecord, killer: MonsterRecord | null): void {
  h.hp = 0
  letGo(h, 'dead')
  if (!isLazy(h.shooter) && h.shooter.reactor?.dead === false) throwDown(h, killer)
  civ.set(h, 'dead')
  h.deadT = h.twitch = 0
  h.turnAt = h.bitten && !h.target ? between(...CONTAMINATION.delay) : null
  civ.event(h, 'mort')
}

export function letGo({ infest }: CivilianRecord, reason: ReleaseReason): void {
  for (const m of infest.grips.keys()) infest.release(m, reason)
}

/** Whether a bone has come off or lies on a cut: nothing lands on it then. */
export function isLost({ c, shooter: { reactor } }: CivilianRecord, index: number): boolean {
  const { name } = c.skeleton.bones[index]
  return !!reactor && (reactor.ghost.has(index) || reactor.cuts.some(cut => cut.bone === name))
}

function strikeOf({ brain, anim: { kind } }: MonsterRecord): Strike {
  if (brain.state === 'down') return 'crawl'
  return kind === 'both' || kind === 'bite' ? kind : 'swipe'
}

/** Marks the part that is nearest to the teeth or the hand, more or less. */
function wound(civ: Civilians, h: CivilianRecord, m: MonsterRecord, kind: Strike): void {
  const bite = kind === 'bite'
  const arm = m.anim.kind === 'L' || m.anim.kind === 'R' ? m.anim.kind : Math.random() < 0.5 ? 'L' : 'R'
  const source = (m.c.bones[bite ? 'head' : `hand.${arm}`] ?? m.c.bones.head).getWorldPosition(new Vector3())
  let target: Vector3 | null = null
  let best = 0
  for (const [name, along, weight, biteFactor] of WOUND_BONES) {
    const bone = h.c.bones[name]
    if (!bone || isLost(h, h.c.skeleton.bones.indexOf(bone))) continue
    const point = pointAlong(bone, along)
    const score =
      ((bite ? weight * biteFactor : weight) / (0.25 + point.distanceTo(source))) * between(0.7, 1.3)
    if (score <= best) continue
    best = score
    target = point
  }
  if (!target) return
  const dir = target.clone().sub(source)
  if (dir.lengthSq() < 1e-8) h.c.root.getWorldDirection(dir).negate()
  dir.normalize()
  civ.arm(h).scratch(target.addScaledVector(dir, -0.6), dir, bite ? TEETH : NAILS)
}

function pointAlong(bone: Bone, share: number): Vector3 {
  const point = bone.getWorldPosition(new Vector3())
  const child = bone.children.find(object => (object as Bone).isBone)
  return child ? point.lerp(child.getWorldPosition(new Vector3()), share) : point
}

/** Away from his killer, else over backwards. */
function throwDown({ c: { root, bones }, shooter }: CivilianRecord, killer: MonsterRecord | null): void {
  root.updateMatrixWorld(true)
  const dir = new Vector3()
  if (killer) dir.subVectors(root.position, killer.c.root.position).setY(0)
  dir.applyQuaternion(root.getWorldQuaternion(new Quaternion()).invert())
  if (dir.lengthSq() < 1e-8) dir.set(0, 0, -1)
  const point = bones.spine.getWorldPosition(new Vector3())
  point.y += 0.25
  shooter.reactor!.kill({ point: root.worldToLocal(point), dir: dir.normalize(), strength: 0.6, head: 0.3 })
  shooter.limbs?.bleedOut('blessures')
}
