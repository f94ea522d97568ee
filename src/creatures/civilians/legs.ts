// How a human gets about: turning and running as his state asks, keeping off others, crawling when he is down.
import { Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { angleDelta, clamp, lerp } from '../../shared/maths'
import { between } from '../../shared/random'
import { recoilOf } from '../monsters/recoil'
import { bearing, keepOffWall, pushFrom } from '../monsters/senses'
import type { CivilianRecord, CivilianState, KnownThreat } from '../types'
import type { Civilians } from './civilians'
import { awayFrom } from './flight'
import { isLazy } from './lazy-shooter'
import { CIVILIAN_STAMINA, threats } from './mind'

/** m/s; `turn` in rad/s by state. */
export const CIVILIAN_SPEEDS = {
  run: [2.5, 3.1],
  limp: 0.75,
  turn: { idle: 1, alert: 1.6, flee: 5, cornered: 3, held: 3, down: 0.8, dead: 0 } as Record<
    CivilianState,
    number
  >,
} as const
/**
 * Least distances in metres between the centres of two bodies, by the kind of neighbour.
 */
const CIVILIAN_SEPARATION = { human: 0.55, monster: 0.65, dada: 0.65 }
const BODY_RADIUS = 0.3
/** Who stands this much higher or lower is on another floor. */
export const SAME_FLOOR = 1.6

/**
 * Scratch vectors shared by everyone on legs: what they hold counts only until the next call that
 * fills them.
 */
const _push = new Vector3()
const _at = new Vector3()

/**
 * One lasting entry for either leg is enough; without a reactor nobody counts as crippled.
 */
export function isCrippled({ shooter: { reactor } }: CivilianRecord): boolean {
  return reactor?.perm['leg.L'] !== undefined || reactor?.perm['leg.R'] !== undefined
}

/**
 * Null for a lazy shooter, so callers treat him as having neither a stagger nor a push.
 */
export function recoilIn({ shooter }: CivilianRecord): ReturnType<typeof recoilOf> | null {
  return isLazy(shooter) ? null : recoilOf(shooter)
}

/**
 * Turns first, then walks along the new yaw, and only then is pushed and kept apart, so that the
 * last word on the position belongs to walls and bounds.
 */
export function move(civ: Civilians, h: CivilianRecord, step: number): void {
  const { position, rotation } = h.c.root
  const recoil = recoilIn(h)
  // Before the heading is read, so that a glance chosen now starts in this same frame.
  if (h.state === 'idle' && !h.fixed) glanceAbout(h, step)
  if (recoil?.busy) h.v = 0
  const heading = recoil?.busy ? null : wantedHeading(h)
  const left = heading === null ? 0 : angleDelta(rotation.y, heading)
  // Fleeing at 5 rad/s with a step of 1/30 s, he turns by 0.17 rad at most.
  const most = CIVILIAN_SPEEDS.turn[h.state] * step
  const turn = clamp(left, -most, most)
  rotation.y = angleDelta(0, rotation.y + turn)
  // Reached, the glance is dropped until the timer picks another. A stagger drops it too, since
  // without a heading nothing is left to turn.
  if (h.state === 'idle' && Math.abs(left) < 0.02) h.idleYaw = null
  h.yawRate = step > 0 ? turn / step : 0

  const pace = h.state === 'flee' && !recoil?.busy ? fleeingSpeed(h) : 0
  // He slows while he faces the wrong way: 60° off leaves a quarter of the pace, 90° or more
  // leaves none.
  const speed = pace * Math.max(0, Math.cos(left)) ** 2 * h.shooter.cadence
  // Gains 6 m/s each second and loses 8, so that 3 m/s takes half a second to reach.
  h.v += clamp(speed - h.v, -8 * step, 6 * step)
  position.x += Math.sin(rotation.y) * h.v * step
  position.z += Math.cos(rotation.y) * h.v * step
  const push = recoil?.take(_push)
  // Whoever is held stays in the grip, whatever hits him.
  if (push && h.state !== 'held') position.add(push)
  keepApart(civ, h)
}

/** The frame of who is down: he drags himself away from what he fears, and else lies still. */
export function crawl(civ: Civilians, h: CivilianRecord, step: number): void {
  const { c, shooter } = h
  const { reactor } = shooter
  applyPose(c.bones, 'rest', 0)
  if (reactor?.state === 'crawl') {
    const feared = threats(civ, h)
    const push = recoilIn(h)?.take(_push)
    if (push) c.root.position.add(push)
    civ.horde.recentre(h)
    // The first one known, not the nearest; it mainly tells that there is something to flee.
    h.near = feared[0] ?? null
    if (h.near) {
      // Recentred, the crawler lies at the root; its yaw is in the root's frame.
      const { x, z } = awayFrom(c.root.position, feared, _at)
      const most = CIVILIAN_SPEEDS.turn.down * step
      // The way out is a yaw in the world, so the root's is taken off: 1.5 with a root at 1 makes
      // 0.5 for the crawl.
      const left = angleDelta(reactor.crawl.yaw, Math.atan2(x, z) - c.root.rotation.y)
      reactor.crawl.yaw += clamp(left, -most, most)
    } else reactor.crawl.rest = Math.max(reactor.crawl.rest, 0.2)
    bound(civ, c.root.position)
  }
  shooter.update(step)
}

function fleeingSpeed(h: CivilianRecord): number {
  // Tiredness costs up to 55%: a run of 3 m/s falls to 1.35 at no stamina. A limp stays the same.
  return isCrippled(h) ? CIVILIAN_SPEEDS.limp : h.run * lerp(CIVILIAN_STAMINA.min, 1, h.stamina)
}

/**
 * Null means keep the present yaw: nothing to look at, or a state such as down or dead that has no
 * target here.
 */
function wantedHeading(h: CivilianRecord): number | null {
  if (h.state === 'idle') return h.idleYaw
  if (h.state === 'flee') return h.best?.yaw ?? null
  const holder = h.state === 'held' ? h.infest.first()?.m.c.root.position : null
  const point = h.state === 'alert' ? h.goal : h.state === 'cornered' ? h.near?.at : holder
  return point ? bearing(h.c.root.position, point) : null
}

/** Now and then he turns; when wary, mostly to where a monster last was. */
function glanceAbout(h: CivilianRecord, step: number): void {
  h.idleT -= step
  if (h.idleT > 0) return
  // 5 to 12 s between glances, or 3 to 7.2 s when wary.
  h.idleT = between(5, 12) * (h.wary ? 0.6 : 1)
  let latest: KnownThreat | null = null
  // `t` counts the seconds since the sighting, so the smallest is the freshest.
  for (const entry of h.known.values()) if (!latest || entry.t < latest.t) latest = entry
  const { position, rotation } = h.c.root
  if (h.wary && latest && Math.random() < 0.6) h.idleYaw = bearing(position, latest.at)
  else h.idleYaw = rotation.y + (Math.random() < 0.5 ? -1 : 1) * between(0.6, 2.2)
}

/**
 * Moves `h` alone. Neighbours come first, as their push may send him into a wall; the bounds come
 * last to correct that.
 */
function keepApart(civ: Civilians, h: CivilianRecord): void {
  const { position } = h.c.root
  const dada = civ.dada()
  const wall = civ.wall()
  if (dada) giveRoom(position, dada.root.position, CIVILIAN_SEPARATION.dada)
  for (const other of civ.list) {
    if (other === h || !civ.alive(other) || other.shooter.reactor?.state !== 'up') continue
    giveRoom(position, other.c.root.position, CIVILIAN_SEPARATION.human)
  }
  for (const m of civ.horde.list) {
    if (civ.horde.standing(m)) giveRoom(position, m.c.root.position, CIVILIAN_SEPARATION.monster)
  }
  if (wall) keepOffWall(position, wall)
  bound(civ, position)
}

function giveRoom(position: Vector3, other: Vector3, radius: number): void {
  if (Math.abs(position.y - other.y) < SAME_FLOOR) pushFrom(position, other, radius)
}

/**
 * Without a collider the world is a disc around the origin, and he stays a metre inside its edge.
 */
function bound({ collide, floorR }: Civilians, position: Vector3): void {
  if (collide) collide(position, BODY_RADIUS)
  else position.clampLength(0, floorR - 1)
}
