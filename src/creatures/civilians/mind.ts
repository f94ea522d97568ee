// What a human notices and decides: the monsters he has seen, and whether to stand, stare, run or cower.
import { Vector3 } from 'three'
import { DEGREES, saturate } from '../../shared/maths'
import { between } from '../../shared/random'
import { groundDistance, seesTarget } from '../monsters/senses'
import type { CivilianMind, CivilianRecord, KnownThreat, MonsterRecord } from '../types'
import type { Civilians } from './civilians'
import { fleeDir } from './flight'

const CIVILIAN_SENSES = { fov: 120 * DEGREES, sight: 15, feel: 1, every: 0.1 }

export const CIVILIAN_THRESHOLDS = {
  /** Metres within which he flees, and seconds out of sight after which he stops beyond them. */
  safe: 12,
  calm: 2,
  /** Seconds until a monster is forgotten, and until he is no longer wary. */
  memory: 10,
  reassured: 30,
  react: [0.2, 0.5],
  /** Seconds of an alert by a noise. */
  alert: [4, 8],
  /** Metres at which he is cornered when no way is good, and at which he runs again. */
  cornered: 2.2,
  free: 4,
  /** Seconds between two looks over the shoulder, and of one. */
  glance: [1.4, 3.2],
  look: 0.6,
} as const

/** Faster than this is running, which tires. */
export const JOG = 1.9
export const CIVILIAN_STAMINA = { drain: 0.07, gain: 0.12, min: 0.45 }
/** A second, at full health. */
const ESCAPE_CHANCE = 0.05

const _eye = new Vector3()
const _head = new Vector3()
const _at = new Vector3()
const _threats: KnownThreat[] = []

export function newCivilianMind(): CivilianMind {
  return {
    hp: 100,
    state: 'idle',
    t: 0,
    wary: false,
    spotted: false,
    goal: null,
    cause: null,
    react: 0,
    alertT: 0,
    calmT: 0,
    stamina: 1,
    v: 0,
    yawRate: 0,
    idleT: between(4, 10),
    idleYaw: null,
    look: 0,
    lookTo: 0,
    lookT: between(2, 5),
    glanceT: between(...CIVILIAN_THRESHOLDS.glance),
    glance: 0,
    best: null,
    near: null,
    nd: Infinity,
    aimT: 0,
    screamT: 0,
    bitten: false,
    deadT: 0,
    turnAt: null,
    twitch: 0,
    k: { alert: 0, cower: 0, held: 0, hands: 0, scream: 0 },
    jolt: { th: new Vector3(), om: new Vector3(), next: 0 },
  }
}

/** Every frame; he looks only ten times a second. */
export function watch(civ: Civilians, h: CivilianRecord, step: number): void {
  h.blindT += step
  h.seeT -= step
  if (h.seeT > 0) return
  perceive(civ, h, h.blindT)
  h.seeT = CIVILIAN_SENSES.every
  h.blindT = 0
}

function perceive(civ: Civilians, h: CivilianRecord, elapsed: number): void {
  const { list } = civ.horde
  const { matrixWorld } = h.c.bones.head
  const gaze = Math.atan2(matrixWorld.elements[8], matrixWorld.elements[10])
  _eye.setFromMatrixPosition(matrixWorld)
  for (const m of h.known.keys()) if (!list.includes(m)) h.known.delete(m)
  for (const m of list) {
    _head.setFromMatrixPosition(m.c.bones.head.matrixWorld)
    const entry = h.known.get(m)
    if (stirs(m) && seesTarget(_eye, gaze, _head, CIVILIAN_SENSES, civ.clearLine)) know(civ, h, m)
    else if (entry) {
      entry.t += elapsed
      entry.seen = false
      if (entry.t > CIVILIAN_THRESHOLDS.memory) h.known.delete(m)
    }
  }
}

/** As if he saw it now. */
export function know(civ: Civilians, h: CivilianRecord, m: MonsterRecord): void {
  const entry = h.known.get(m) ?? { m, at: new Vector3(), t: 0, seen: true, w: 1 }
  entry.t = 0
  entry.seen = true
  civ.horde.at(m, entry.at)
  h.known.set(m, entry)
}

/** The monsters that he fears now. The list is good until the next call. */
export function threats(civ: Civilians, h: CivilianRecord): KnownThreat[] {
  _threats.length = 0
  for (const entry of h.known.values()) {
    if (!stirs(entry.m)) continue
    if (entry.seen) civ.horde.at(entry.m, entry.at)
    entry.w = entry.m.shooter.reactor!.down ? 0.5 : 1
    _threats.push(entry)
  }
  return _threats
}

export function think(civ: Civilians, h: CivilianRecord, step: number): void {
  const feared = threats(civ, h)
  let sighting = false
  civ.at(h, _at)
  h.near = null
  h.nd = Infinity
  for (const threat of feared) {
    const distance = groundDistance(_at, threat.at)
    sighting ||= threat.seen
    if (distance >= h.nd) continue
    h.near = threat
    h.nd = distance
  }
  h.calmT = sighting ? 0 : h.calmT + step
  const runs = h.state === 'flee' && h.v > JOG
  h.stamina = saturate(h.stamina + (runs ? -CIVILIAN_STAMINA.drain : CIVILIAN_STAMINA.gain) * step)

  if (h.infest.held) civ.set(h, 'held')
  else if (h.state === 'held') {
    civ.set(h, h.near ? 'flee' : 'alert')
    h.spotted = true
  }
  decide(civ, h, sighting, step)
  if (h.state !== 'flee' && h.state !== 'cornered') return
  h.best = fleeDir(civ, h, _at, feared, h.best ?? { yaw: 0, score: 0 })
  weighWayOut(civ, h, h.best.score)
}

function decide(civ: Civilians, h: CivilianRecord, sighting: boolean, step: number): void {
  const { safe, calm, reassured } = CIVILIAN_THRESHOLDS
  const { near } = h
  switch (h.state) {
    case 'idle':
      if (near && sighting) noticed(civ, h, near)
      else if (!near && h.calmT > reassured) h.wary = false
      break
    case 'alert':
      if (near && sighting && !h.spotted) noticed(civ, h, near)
      if (near && sighting) face(h, near.at)
      if (h.spotted && h.t > h.react && h.nd < safe) civ.set(h, 'flee')
      else if (h.spotted ? !near : h.t > h.alertT) calmDown(civ, h, h.wary || h.spotted)
      break
    case 'flee':
      if (!near || (h.nd > safe && h.calmT > calm)) calmDown(civ, h, true)
      break
    case 'cornered':
      if (!near) civ.set(h, 'alert')
      break
    case 'held':
      struggle(civ, h, step)
      civ.scream(h)
  }
}

function weighWayOut(civ: Civilians, h: CivilianRecord, score: number): void {
  const { cornered, free } = CIVILIAN_THRESHOLDS
  if (h.state === 'cornered') {
    if (h.t > 0.8 && (score > 0.8 || h.nd > free)) civ.set(h, 'flee')
  } else if (h.nd < cornered && score < 0) {
    civ.set(h, 'cornered')
    civ.event(h, 'acculé')
  }
}

/** Who was alert already keeps his time in that state, and so runs the sooner. */
function noticed(civ: Civilians, h: CivilianRecord, threat: KnownThreat): void {
  civ.set(h, 'alert')
  h.spotted = h.wary = true
  face(h, threat.at)
  h.cause = 'monstre'
  h.react = between(...CIVILIAN_THRESHOLDS.react) * (h.nd < 2.5 ? 0.3 : 1)
  civ.event(h, `voit #${threat.m.id}`)
}

export function face(h: CivilianRecord, point: Vector3): void {
  h.goal ??= new Vector3()
  h.goal.copy(point).setY(0)
}

function calmDown(civ: Civilians, h: CivilianRecord, wary: boolean): void {
  civ.set(h, 'idle')
  h.wary = wary
  h.spotted = false
}

function struggle(civ: Civilians, h: CivilianRecord, step: number): void {
  const grip = h.infest.first()
  if (!grip || Math.random() >= ESCAPE_CHANCE * (h.hp / 100) * step) return
  h.infest.release(grip.m, 'struggle')
  civ.event(h, `se dégage de #${grip.m.id}`)
}

function stirs({ shooter: { reactor } }: MonsterRecord): boolean {
  return !!reactor && !reactor.dead
}
