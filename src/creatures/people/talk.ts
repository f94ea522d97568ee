// Talking and listening: with Dada when the game says so, and among those who stand together.
import { mixamoInfo } from '../../characters/motion/mixamo'
import { angleDelta, clamp, saturate } from '../../shared/maths'
import { between, pick, weightedPick } from '../../shared/random'
import { bearing, groundDistance } from '../monsters/senses'
import type { Conversation, MapNpc, PositionXZ } from '../types'
import { stillPose } from './routines'
import { turnTowards } from './steering'

const WAVE = 'mx.wave'
/** Seconds in which the gesture comes and goes; turn factor a second. */
const TALK_BLEND = { fade: 0.35, turn: 5 }
/** How far from the wall's direction somebody who leans on it turns. */
const LEAN_TURN = 0.6
const CHAT_GROUPS = {
  near: 3.2,
  max: 4,
  /** Seconds between two lines, and before the first. */
  gap: [0.4, 1.6],
  start: [0.3, 3.5],
  /** Weight of the women's own clip. */
  femW: 1.4,
} as const

/**
 * Starts a talk or redirects the one that runs. A running one keeps its weights, its clip time and
 * `yaw0`, so nothing jumps and he still finds his first heading again. A null `clip` or `to` keeps
 * the present one where there is one.
 */
export function talk(
  npc: MapNpc,
  clip: string | null = null,
  to: PositionXZ | null = null,
  speak = true,
  ambient = false,
): void {
  if (npc.dead || npc.external) return
  if (!npc.talk) {
    npc.talk = {
      clip: null,
      to: null,
      t: 3 * npc.R(),
      w: 0,
      up: 0,
      yaw0: npc.yaw,
      ambient,
      on: true,
      speak,
      until: 0,
    }
    npc.goal = null
  }
  const state = npc.talk
  // A wave must not carry on as a talking gesture, nor a chat's clip into a dialogue. This has to
  // come before the next line, which would otherwise keep the old clip.
  if (state.clip === WAVE || (state.ambient && !ambient)) state.clip = null
  state.clip = clip ?? state.clip ?? usualClip(npc)
  // Else the time limit of an earlier wave would end this talk too.
  if (clip !== WAVE) state.until = 0
  Object.assign(state, { ambient, to: to ?? state.to, on: true, speak })
}

/**
 * Only asks for the end; `listen` fades the gesture, turns him back and then drops the talk.
 */
export function quiet(npc: MapNpc): void {
  if (npc.talk) npc.talk.on = false
}

/** False when he is in no state to wave. */
export function greet(npc: MapNpc, to: PositionXZ): boolean {
  if (npc.dead || npc.external || !mayChat(npc)) return false
  talk(npc, WAVE, to)
  npc.talk!.t = 0
  // Ends the wave early enough to fade within the clip: at 4.7 s it stops at 3.76 s and is gone by
  // about 4.11 s.
  npc.talk!.until = 0.8 * (mixamoInfo(WAVE)?.dur || 4.7)
  return true
}

/** A frame of somebody who has a talk, in place of his routine. */
export function listen(npc: MapNpc, step: number): void {
  const state = npc.talk!
  const pose = stillPose(npc)
  npc.moving = npc.running = false
  state.t += step
  if (state.until && state.t >= state.until) {
    state.on = false
    state.until = 0
  }
  // A listener's gesture fades while `up` stays at 1, so he remains standing until the talk itself
  // is off.
  state.w = saturate(state.w + (state.on && state.speak ? step : -step) / TALK_BLEND.fade)
  state.up = saturate(state.up + (state.on ? step : -step) / TALK_BLEND.fade)

  let heading = npc.yaw
  if (state.on && state.to) heading = bearing(npc, state.to)
  else if (!state.on && pose) heading = state.yaw0
  // If the other is 1.5 rad off the wall's direction, he turns by 0.6 and no further.
  if (pose === 'adossé') heading = state.yaw0 + clamp(angleDelta(state.yaw0, heading), -LEAN_TURN, LEAN_TURN)
  if (pose === 'allongé') heading = npc.yaw
  const left = turnTowards(npc, heading, TALK_BLEND.turn * step)
  // The talk outlives `on` until both weights are 0 and he has nearly turned back; dropping it
  // sooner would make the pose snap.
  if (state.on || state.w > 0 || state.up > 0 || Math.abs(left) >= 0.03) return
  npc.talk = null
  npc.wait = 1 + 2 * npc.R()
}

/** Those who stand near each other, turned to their middle. */
export function groups(list: readonly MapNpc[]): Conversation[] {
  const loose = new Set(list.filter(isSociable))
  const convs: Conversation[] = []
  // A set's loop skips entries deleted on the way, so whoever has joined a group founds no other.
  for (const founder of loose) {
    loose.delete(founder)
    const members = [founder]
    // The list grows while it is walked, so nearness chains: of three people at 0, 3 and 6 m, the
    // last joins through the second.
    for (const member of members) {
      for (const other of loose) {
        if (members.length >= CHAT_GROUPS.max) break
        if (other.floor !== founder.floor || groundDistance(member, other) > CHAT_GROUPS.near) continue
        loose.delete(other)
        members.push(other)
      }
    }
    if (members.length > 1) convs.push(gather(members))
  }
  return convs
}

export function chat(conv: Conversation, step: number): void {
  conv.t += step
  const { speaker, t } = conv
  // A line also ends early when its speaker is no longer present, for instance because a dialogue
  // has claimed him.
  if (speaker ? isPresent(speaker) && t < conv.until : t < conv.next) return
  const present = conv.members.filter(isPresent)
  const centre = { x: conv.cx, z: conv.cz }
  if (speaker) {
    conv.speaker = null
    conv.next = t + between(...CHAT_GROUPS.gap)
    for (const member of present) talk(member, null, centre, false, true)
  } else if (present.length < 2) conv.next = t + 1
  else speakUp(conv, present, centre)
}

/**
 * Needs at least two present, so that somebody remains once the last speaker is left out.
 */
function speakUp(conv: Conversation, present: MapNpc[], centre: PositionXZ): void {
  const speaker = pick(
    Math.random,
    present.filter(member => member !== conv.last),
  )
  const clips: [string, number][] = [
    ['mx.talk', 1],
    ['mx.talk_2', 1],
  ]
  if (speaker.female) clips.push(['mx.talk_f', CHAT_GROUPS.femW])
  const clip = weightedPick(Math.random, clips)
  conv.speaker = conv.last = speaker
  // The line stops one fade before its clip does: 4 s gives 3.65 s.
  conv.until = conv.t + Math.max(1, (mixamoInfo(clip)?.dur || 4) - TALK_BLEND.fade)
  talk(speaker, clip, centre, true, true)
  // `talk` keeps the old clip time, so the new line is set to its start afterwards.
  speaker.talk!.t = 0
  for (const member of present) if (member !== speaker) talk(member, null, speaker, false, true)
}

function gather(members: MapNpc[]): Conversation {
  const x = members.reduce((sum, member) => sum + member.x, 0) / members.length
  const z = members.reduce((sum, member) => sum + member.z, 0) / members.length
  const next = between(...CHAT_GROUPS.start)
  const conv = { members, cx: x, cz: z, speaker: null, last: null, t: 0, until: 0, next }
  for (const member of members) {
    member.conv = conv
    if (stillPose(member) !== 'adossé') member.yaw = bearing(member, { x, z })
  }
  return conv
}

function isSociable(npc: MapNpc): boolean {
  const pose = stillPose(npc)
  return (
    (pose === 'debout' || pose === 'adossé') && npc.o.tenue !== 'garde armé' && npc.o.behavior !== 'hostile'
  )
}

/**
 * Ambient chat may be interrupted, a dialogue may not.
 */
function mayChat(npc: MapNpc): boolean {
  return !npc.dead && !npc.external && !npc.gone && (!npc.talk || npc.talk.ambient)
}

/** Not on his way back from a fright. */
function isPresent(npc: MapNpc): boolean {
  return mayChat(npc) && !npc.post
}

function usualClip({ female, R }: MapNpc): string {
  if (female) return 'mx.talk_f'
  return R() < 0.5 ? 'mx.talk' : 'mx.talk_2'
}
