// What the map's people do when left to themselves: stand, walk a fence, go in and out of the dome, cross the camp.
import { pick, uniform } from '../../shared/random'
import type { MapItem } from '../../world/types'
import { bearing, groundDistance } from '../monsters/senses'
import { navGridOf } from '../nav'
import type { Airlock, MapNpc, NpcRoutine, PositionXZ } from '../types'
import { beSprayed, claimAirlock, leaveAirlock, startSpraying } from './airlock'
import { chase } from './chase'
import type { People } from './people'
import { floorId, NPC_WALK, turnTowards, walkTowards } from './steering'

const ARRIVED = 0.5
/** Who gets less far between two checks gives his goal up. */
const HEADWAY = 0.6
/** Seats and tables keep walkers this far off at most. */
const SETTLE = 1.5
/** A wanderer prefers places this far off, and stops within a square round them. */
const STROLL = { min: 3, max: 22, scatter: 1.5 }
const AIRLOCK_ROUND = ['out', 'mid', 'in', 'mid'] as const

export function routineFor({ pose, description }: MapItem, sas: Airlock | null): NpcRoutine {
  if (pose === 'patrouille') return { kind: 'patrol' }
  if (pose === 'marche' && sas && /sas/i.test(description ?? '')) return { kind: 'sas' }
  if (pose === 'marche' || pose === 'porte') return { kind: 'wander' }
  return { kind: 'still', pose: pose || 'debout' }
}

/** The pose that somebody keeps; null for those who walk. */
export function stillPose({ routine, post }: MapNpc): string | null {
  if (routine.kind !== 'still') return null
  return post ? 'debout' : routine.pose
}

export function startPatrol({ fences }: People, npc: MapNpc): void {
  const path = fences[0]?.pts
  if (!path) {
    npc.routine = { kind: 'still', pose: 'garde' }
    return
  }
  const distances = path.map(point => groundDistance(npc, point))
  npc.path = path
  npc.k = distances.indexOf(Math.min(...distances))
  npc.dir = Math.cos(npc.yaw) > 0 ? 1 : -1
  npc.goal = path[npc.k]
}

export function think(people: People, npc: MapNpc, step: number): void {
  const { routine } = npc
  if (routine.kind === 'hostile') return
  npc.moving = npc.running = false
  if (routine.kind !== 'still') npc.post = undefined
  if (routine.kind === 'follow' || routine.kind === 'flee') chase(people, npc, routine, step)
  else if (routine.kind !== 'still') goRound(people, npc, step)
  else if (npc.post) backToPost(people, npc, npc.post, step)
}

/** After a fright: to his seat, his wall or his table, and turned as he was. */
function backToPost(people: People, npc: MapNpc, post: NonNullable<MapNpc['post']>, step: number): void {
  if (npc.wait > 0) {
    npc.wait -= step
    return
  }
  if (groundDistance(npc, post) > ARRIVED) {
    const grid = people.W.obstacles && navGridOf(people.W)
    walkTowards(people, npc, grid?.vers((npc.nav ??= {}), npc, post, floorId(npc)) ?? post, step)
    if (!isStuck(npc, step)) return
    // Nobody sits or leans where there is nothing to sit or lean on.
    if (groundDistance(npc, post) > SETTLE) {
      npc.routine = { kind: 'still', pose: 'debout' }
      people.leaveGroups([npc])
    } else Object.assign(npc, post)
    npc.post = undefined
    return
  }
  // The last step is into the seat itself, which pushes walkers out.
  const share = Math.min(1, 4 * step)
  npc.x += (post.x - npc.x) * share
  npc.z += (post.z - npc.z) * share
  if (Math.abs(turnTowards(npc, post.yaw, share)) < 0.02) npc.post = undefined
}

function goRound(people: People, npc: MapNpc, step: number): void {
  const { sas } = people
  const patrols = npc.routine.kind === 'patrol'
  leaveAirlock(sas, npc)
  if (npc.wait > 0) {
    npc.wait -= step
    beSprayed(sas, npc, step)
    return
  }
  npc.goal ??= nextGoal(people, npc)
  const { goal } = npc
  if (!goal) return

  const queue = sas && !patrols && !npc.deconned ? claimAirlock(sas, npc, goal) : null
  if (sas && queue && groundDistance(npc, queue) < 0.3) {
    npc.wait = 0.4
    turnTowards(npc, bearing(npc, sas.mid), 3 * step)
    return
  }
  if (sas && startSpraying(sas, npc)) return
  if (!queue && groundDistance(npc, goal) < ARRIVED) {
    npc.goal = null
    npc.wait = patrols ? 0 : uniform(npc.R, ...NPC_WALK.pause)
    return
  }
  walkTowards(people, npc, queue ?? goal, step)
  giveUpWhenStuck(people, npc, step)
}

function giveUpWhenStuck(people: People, npc: MapNpc, step: number): void {
  const { kind } = npc.routine
  const queueing = kind === 'sas' && npc.goal === people.sas?.mid
  if (!isStuck(npc, step) || queueing) return
  npc.goal = null
  if (kind !== 'patrol') return
  npc.dir = -npc.dir!
  npc.goal = nextGoal(people, npc)
}

/** Looks every few seconds how far he has got since the last time. */
function isStuck(npc: MapNpc, step: number): boolean {
  npc.stuckT += step
  if (npc.stuckT < NPC_WALK.stuck) return false
  const stuck = groundDistance(npc, npc.last) < HEADWAY
  npc.last = { x: npc.x, z: npc.z }
  npc.stuckT = 0
  return stuck
}

function nextGoal({ sas, spots }: People, npc: MapNpc): PositionXZ | null {
  if (npc.routine.kind === 'patrol') return nextPost(npc)
  if (npc.routine.kind === 'sas' && sas) {
    npc.seq ??= groundDistance(npc, sas.in) < groundDistance(npc, sas.out) ? 2 : 0
    npc.seq = (npc.seq + 1) % AIRLOCK_ROUND.length
    return sas[AIRLOCK_ROUND[npc.seq]]
  }
  if (!spots.length) return null
  const fair = spots.filter(spot => {
    const distance = groundDistance(npc, spot)
    return distance > STROLL.min && distance < STROLL.max
  })
  const { x, z } = pick(npc.R, fair.length ? fair : spots)
  return { x: x + (npc.R() - 0.5) * STROLL.scatter, z: z + (npc.R() - 0.5) * STROLL.scatter }
}

function nextPost(npc: MapNpc): PositionXZ {
  const { path = [], k = 0, dir = 1 } = npc
  const atEnd = !path[k + dir]
  if (atEnd) npc.wait = 1.5 + 2 * npc.R()
  npc.dir = atEnd ? -dir : dir
  npc.k = k + npc.dir
  return path[npc.k]
}
