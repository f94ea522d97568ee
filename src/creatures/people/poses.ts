// Puts one of the map's people where his routine has him, and poses him: a clip, and over it what he does and holds.
import { Quaternion, Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { mixamoInfo } from '../../characters/motion/mixamo'
import { angleDelta, clamp, ramp } from '../../shared/maths'
import { type Bones, SIDES, rotateBoneByEuler as turn } from '../bones'
import { bearing } from '../monsters/senses'
import type { MapNpc } from '../types'
import { MACHETE_HOLD } from './belongings'
import { NPC_RUN } from './chase'
import { afterPose, readyPose } from './guns'
import { corpse, hipHeight, placeLying } from './lying'
import type { People } from './people'
import { stillPose } from './routines'
import { NPC_WALK } from './steering'

export const ARM_BONES = SIDES.flatMap(({ upperarm, forearm, hand }) => [upperarm, forearm, hand])
/** Against a wall: the body's tilt, the metres that the hips sink, the bend of the legs. */
const LEAN_POSE = { tilt: 0.04, drop: 0.16, thigh: 0.6, shin: 0.25 }
/** Of his speed. */
const LEAST_STEP = 0.2
/** Height of the hips of who sits on the ground, tall or short. */
const SEAT = 0.14

/** Who works near the ground stands up for a talk, and stays up while the other speaks. */
const LOW: readonly (string | null)[] = ['accroupi', 'penché']

const _kept: Quaternion[] = []
const _hips = new Vector3()

/** A step of 0 puts him there at once; else steps and slopes are smoothed. */
export function place(people: People, npc: MapNpc, step: number): void {
  const pose = npc.moving ? null : stillPose(npc)
  if (pose === 'allongé') npc.lie ??= { back: true, hip: hipHeight(npc) }
  const lying = npc.dead ?? (pose === 'allongé' && npc.lie)
  if (lying) {
    placeLying(people, npc, lying)
    return
  }
  const { position, rotation } = npc.c.root
  if (npc.moving) takeSteps(npc, npc.x - position.x, npc.z - position.z, step)
  const height = people.groundAt(npc.x, npc.z, npc) + (npc.lift ?? 0)
  const share = step > 0 ? Math.min(1, 14 * step) : 1
  position.set(npc.x, position.y + (height - position.y) * share, npc.z)
  rotation.set(pose === 'adossé' ? -LEAN_POSE.tilt : 0, npc.yaw, 0, 'YXZ')
}

/**
 * His feet keep to the ground that he has covered, however he was slowed or pushed; backwards when he backs away.
 * Who is stopped doesn't freeze in mid-stride.
 */
function takeSteps(npc: MapNpc, dx: number, dz: number, step: number): void {
  const way = Math.max(Math.hypot(dx, dz), LEAST_STEP * npc.speed * step)
  const backs = dx * Math.sin(npc.yaw) + dz * Math.cos(npc.yaw) < -0.5 * way
  npc.gaitT += (backs ? -way : way) / (npc.running ? NPC_RUN.gait : NPC_WALK.gait)
}

export function pose(people: People, npc: MapNpc, step: number): void {
  const { c, talk } = npc
  const { bones } = c
  const kept = npc.moving ? null : stillPose(npc)
  const speaking = talk?.w ?? 0
  npc.animT += step
  baseClip(bones, npc, kept)
  if (talk && !npc.moving) {
    if (LOW.includes(kept)) blendTo(npc, 'idle', npc.animT, talk.up, true)
    if (talk.clip && kept !== 'assis' && kept !== 'allongé' && mixamoInfo(talk.clip))
      blendTo(npc, talk.clip, talk.t, speaking)
  }
  if (kept === 'allongé') lie(bones, npc)
  else if (kept === 'assis') sit(bones)
  else if (kept === 'attaché') tied(bones, npc)
  else if (kept === 'adossé') leanPose(bones, speaking)
  if (npc.dead) {
    applyPose(bones, 'rest', 0)
    corpse(bones, npc.dead)
  }
  if (npc.decon) spreadArms(bones)
  readyPose(people, npc, step)
  if (npc.holster && !npc.dead && speaking <= 0.5) handOnHolster(bones)
  if (npc.crate) carry(bones, npc)
  if (npc.blade) bones['fingers.R'].rotation.set(0, 0, MACHETE_HOLD.fist)
  npc.overlay?.(bones, npc, step)
  afterPose(npc, step)
  c.root.updateMatrixWorld()
  c.jiggle?.update(step)
}

function baseClip(bones: Bones, npc: MapNpc, kept: string | null): void {
  const bending = kept === 'penché' && mixamoInfo('mx.pickup')
  if (npc.moving) applyPose(bones, npc.running ? 'run' : 'walk', npc.gaitT)
  else if (kept === 'accroupi') applyPose(bones, 'mx.crouch', npc.animT)
  else if (bending) applyPose(bones, 'mx.pickup', bending.dur * (0.42 + 0.05 * Math.sin(0.9 * npc.animT)))
  else applyPose(bones, 'idle', npc.animT)
}

/** As far as `share`, from the pose that he has. The hips stay where they are, unless he `rises`. */
function blendTo({ c }: MapNpc, clip: string, t: number, share: number, rises = false): void {
  if (share <= 0) return
  const all = c.skeleton.bones
  for (let i = 0; i < all.length; i++) {
    _kept[i] ??= new Quaternion()
    _kept[i].copy(all[i].quaternion)
  }
  _hips.copy(c.bones.hips.position)
  applyPose(c.bones, clip, t)
  for (let i = 0; i < all.length; i++) all[i].quaternion.slerp(_kept[i], 1 - ramp(share))
  c.bones.hips.position.lerp(_hips, rises ? 1 - ramp(share) : 1)
}

/** The folded arms open as he speaks. */
function leanPose(bones: Bones, speaking: number): void {
  for (const { s, thigh, shin, foot } of SIDES) {
    turn(bones[thigh], -LEAN_POSE.thigh, 0, 0.06 * s)
    turn(bones[shin], LEAN_POSE.shin)
    turn(bones[foot], 0.3)
  }
  bones.hips.position.y -= LEAN_POSE.drop
  turn(bones.head, 0.14)
  turn(bones.spine, 0.04)
  const c = 1 - 0.85 * speaking
  // The upper arms twist inwards, so that the forearms lie across the chest, one before the other.
  turn(bones['upperarm.L'], -0.5 * c, -1.2 * c, -0.3 * c)
  turn(bones['forearm.L'], -1.55 * c, 0.35 * c)
  turn(bones['upperarm.R'], -0.6 * c, 1.2 * c, 0.38 * c)
  turn(bones['forearm.R'], -1.3 * c, -0.35 * c)
}

function sit(bones: Bones): void {
  for (const { thigh, shin, upperarm, forearm } of SIDES) {
    turn(bones[thigh], -1.5)
    turn(bones[shin], 1.45)
    turn(bones[upperarm], -0.35)
    turn(bones[forearm], -1)
  }
  bones.hips.position.y -= 0.42
}

/** One knee up, a hand on the wound; only the head turns to who speaks. */
function lie(bones: Bones, npc: MapNpc): void {
  applyPose(bones, 'rest', 0)
  turn(bones['thigh.L'], -0.55, 0, 0.1)
  turn(bones['shin.L'], 1)
  turn(bones['thigh.R'], -0.08, 0, -0.12)
  turn(bones['shin.R'], 0.12)
  turn(bones['upperarm.L'], 0, 0, -0.75)
  turn(bones['forearm.L'], -0.6, -0.8)
  turn(bones['upperarm.R'], 0.05, 0, -0.3)
  turn(bones['forearm.R'], -0.25)
  turn(bones.spine, 0.025 * Math.sin(1.9 * npc.animT))
  const to = npc.talk?.on && npc.talk.to
  const wanted = to ? clamp(-0.6 * angleDelta(npc.yaw, bearing(npc, to)), -1.1, 1.1) : 0.5
  const now = npc.lieTurn ?? wanted
  npc.lieTurn = now + 0.08 * (wanted - now)
  turn(bones.head, -0.25, npc.lieTurn)
}

/** On the ground against the stake, the hands behind it. */
function tied(bones: Bones, npc: MapNpc): void {
  const { animT } = npc
  applyPose(bones, 'rest', 0)
  for (const { s, thigh, shin, upperarm, forearm } of SIDES) {
    turn(bones[thigh], -1.7, 0, 0.12 * s)
    turn(bones[shin], 0.25)
    turn(bones[upperarm], 0.85, -1.4 * s, 0)
    turn(bones[forearm], -1.2, 0.5 * s)
  }
  turn(bones.spine, -0.12)
  turn(bones.head, 0.45 + 0.04 * Math.sin(0.7 * animT), 0.1 * Math.sin(0.3 * animT))
  bones.hips.position.y -= hipHeight(npc) - SEAT
}

/** Under the airlock's jets. */
function spreadArms(bones: Bones): void {
  for (const { s, upperarm, forearm } of SIDES) {
    turn(bones[upperarm], -0.2, 0, 1.05 * s)
    turn(bones[forearm], -0.3)
  }
}

function handOnHolster(bones: Bones): void {
  turn(bones['upperarm.R'], 0.95, 0, -0.25)
  turn(bones['forearm.R'], -1.6)
  turn(bones['upperarm.L'], 0.2, 0, -0.2)
  turn(bones['forearm.L'], -1)
}

function carry(bones: Bones, { crate, armRest }: MapNpc): void {
  for (let i = 0; i < ARM_BONES.length; i++) bones[ARM_BONES[i]].quaternion.copy(armRest![i])
  for (const { s, upperarm, forearm } of SIDES) {
    turn(bones[upperarm], -0.75, 0, -0.15 * s)
    turn(bones[forearm], -0.75)
  }
  crate!.position.set(0, 1.27, 0.38)
}
