// How the map's people turn, and get past each other and Dada.
import { angleDelta } from '../../shared/maths'
import { bearing } from '../monsters/senses'
import type { MapNpc, PositionXZ } from '../types'
import type { People } from './people'

export const NPC_WALK = {
  /** m/s, drawn for each; and the speed at which the clip plays at its own rate. */
  speed: [1.05, 1.4],
  gait: 1.25,
  turn: 4,
  r: 0.3,
  /** Seconds at a goal, and between two checks for being stuck. */
  pause: [3, 9],
  stuck: 2.5,
} as const

/** The lane in front of a walker in which others are in his way. */
const LANE = { length: 1.6, half: 0.8 }
const APART = { npc: 0.6, dada: 0.7 }

/** Direction and share of the speed, while they are being worked out. */
const _way = { x: 0, z: 0, speed: 1 }

/** Turns by a share of what is left to `heading`, and answers what is left then. */
export function turnTowards(npc: MapNpc, heading: number, share: number): number {
  npc.yaw += angleDelta(npc.yaw, heading) * Math.min(1, share)
  return angleDelta(npc.yaw, heading)
}

export function floorId(npc: MapNpc): string {
  return npc.floor?.id ?? '*'
}

/** One step towards a point, round whoever is in the way. */
export function walkTowards(people: People, npc: MapNpc, target: PositionXZ, step: number): void {
  const straight = bearing(npc, target)
  const fx = Math.sin(straight)
  const fz = Math.cos(straight)
  const others = people.others()
  _way.x = fx
  _way.z = fz
  _way.speed = 1
  for (const other of people.list) if (meets(npc, other) && !other.dead) giveWay(npc, other, fx, fz)
  for (const other of others) giveWay(npc, other, fx, fz)

  const left = turnTowards(npc, Math.atan2(_way.x, _way.z), NPC_WALK.turn * step)
  const stride = npc.speed * _way.speed * Math.max(0.15, Math.cos(left)) * step
  npc.x += Math.sin(npc.yaw) * stride
  npc.z += Math.cos(npc.yaw) * stride
  people.W.obstacles?.resolve(npc, NPC_WALK.r, floorId(npc))
  for (const other of people.list) if (meets(npc, other)) stepAside(npc, other, APART.npc, 0.5)
  for (const other of others) stepAside(npc, other, APART.dada, 1)
  npc.moving = true
}

/** Moves by a share of the overlap with a circle round `other`. */
export function stepAside(walker: PositionXZ, other: PositionXZ, radius: number, share: number): void {
  const dx = walker.x - other.x
  const dz = walker.z - other.z
  const distance = Math.hypot(dx, dz)
  if (distance >= radius || distance < 1e-4) return
  const k = ((radius - distance) / distance) * share
  walker.x += dx * k
  walker.z += dz * k
}

function meets(npc: MapNpc, other: MapNpc): boolean {
  return other !== npc && !other.gone && other.floor === npc.floor
}

function giveWay(npc: MapNpc, other: PositionXZ, fx: number, fz: number): void {
  const dx = other.x - npc.x
  const dz = other.z - npc.z
  const along = dx * fx + dz * fz
  const lateral = dz * fx - dx * fz
  if (along <= 0.05 || along > LANE.length || Math.abs(lateral) > LANE.half) return
  const side = lateral > 0.08 ? -1 : 1
  const w = (1 - Math.abs(lateral) / LANE.half) * (1 - along / LANE.length) * 1.6
  _way.x -= fz * side * w
  _way.z += fx * side * w
  _way.speed = Math.min(_way.speed, 0.45 + (0.55 * along) / LANE.length)
}
