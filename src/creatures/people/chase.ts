// The two routines that the story gives: keeping up with Dada, and running off the map.
import { Vector3 } from 'three'
import { bearing, groundDistance, pushFrom } from '../monsters/senses'
import { type NavGrid, navGridOf } from '../nav'
import type { MapNpc, NpcRoutine, PositionXZ } from '../types'
import type { People } from './people'
import { floorId, NPC_WALK, turnTowards } from './steering'

export const NPC_RUN = {
  speed: 3.3,
  /** A follower runs this far from his place, on a ring of `near` metres round Dada. */
  far: 5.5,
  near: 2.2,
  /** The speed at which the clip plays at its own rate. */
  gait: 3.2,
}
/** This near to Dada a follower stands; and this near he gives way, or he would shut him in behind a doorway. */
const WITH_DADA = 2.8
const GIVES_WAY = 0.7
/** A follower who doesn't get `pas` metres further in `t` seconds jumps to a waypoint within `loin`. */
const CATCH_UP = { pas: 0.5, t: 3, loin: 6 }
/** Metres at which a point is reached and Dada no longer sees; seconds after which that counts, and at most. */
const FLIGHT = { reached: 0.8, unseen: 14, least: 8, most: 25 }

type Routine<K> = Extract<NpcRoutine, { kind: K }>

const _slot = new Vector3()

export function chase(people: People, npc: MapNpc, routine: Routine<'follow' | 'flee'>, step: number): void {
  const [dada] = people.others()
  if (routine.kind === 'flee') flee(npc, routine, dada, step)
  else if (dada) follow(people, npc, routine.rank, dada, step)
}

function follow({ W }: People, npc: MapNpc, rank: number, dada: PositionXZ, step: number): void {
  if (groundDistance(npc, dada) < WITH_DADA) {
    turnTowards(npc, bearing(npc, dada), 3 * step)
    if (groundDistance(npc, dada) >= GIVES_WAY) return
    pushFrom(_slot.set(npc.x, 0, npc.z), dada, GIVES_WAY)
    npc.x = _slot.x
    npc.z = _slot.z
    W.obstacles?.resolve(npc, NPC_WALK.r, floorId(npc))
    return
  }
  const angle = bearing(dada, npc) + (rank - 1) * 0.7
  const radius = NPC_RUN.near + 0.3 * rank
  _slot.x = dada.x + Math.sin(angle) * radius
  _slot.z = dada.z + Math.cos(angle) * radius
  const distance = groundDistance(npc, _slot)
  if (distance < 0.4) return

  const grid = W.obstacles && navGridOf(W)
  npc.nav ??= {}
  const waypoint = grid?.vers(npc.nav, npc, _slot, floorId(npc)) ?? _slot
  stride(npc, waypoint, distance > NPC_RUN.far, step)
  if (!grid) return
  W.obstacles.resolve(npc, NPC_WALK.r, floorId(npc))
  rattraper(npc, grid, waypoint, step)
}

/** Nothing stops who runs away: the route is the map's author's. */
function flee(npc: MapNpc, routine: Routine<'flee'>, dada: PositionXZ | undefined, step: number): void {
  const t = (routine.t ?? 0) + step
  const reached = groundDistance(npc, routine.to) < FLIGHT.reached
  const last = routine.rest.length === 0
  const unseen = !dada || groundDistance(npc, dada) > FLIGHT.unseen
  routine.t = t
  if (reached && !last) {
    routine.to = routine.rest.shift()!
    // A frame of standing between two strides would show.
    npc.moving = npc.running = true
  } else if (reached || (last && unseen && t > FLIGHT.least) || t > FLIGHT.most) {
    npc.gone = true
    npc.c.root.visible = false
    if (npc.gun) npc.gun.visible = false
  } else stride(npc, routine.to, true, step)
}

function stride(npc: MapNpc, to: PositionXZ, running: boolean, step: number): void {
  turnTowards(npc, bearing(npc, to), (running ? 7 : NPC_WALK.turn) * step)
  const length = (running ? NPC_RUN.speed : npc.speed) * step
  npc.x += Math.sin(npc.yaw) * length
  npc.z += Math.cos(npc.yaw) * length
  npc.moving = true
  npc.running = running
}

/** Nobody is left behind on a corner. */
function rattraper(npc: MapNpc, grid: NavGrid, waypoint: PositionXZ, step: number): void {
  let jump = grid.coince(npc.nav!, npc, floorId(npc))
  const mark = npc.suitK
  if (!jump && mark && groundDistance(npc, mark) <= CATCH_UP.pas) {
    mark.t += step
    if (mark.t < CATCH_UP.t) return
    const distance = groundDistance(npc, waypoint)
    if (distance > CATCH_UP.pas && distance < CATCH_UP.loin && !grid.degager(waypoint, floorId(npc))) {
      jump = waypoint
      npc.nav = {}
    }
  }
  if (jump) {
    npc.x = jump.x
    npc.z = jump.z
  }
  npc.suitK = { x: npc.x, z: npc.z, t: 0 }
}
