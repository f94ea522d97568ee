// What is told of a human: his line in the range's panel, and his figures for the console.
import type { CivilianRecord, CivilianState, MonsterRecord } from '../types'
import type { Civilians } from './civilians'
import { isCrippled } from './legs'
import { contaminationOf, FIRST_SIGNS } from './turning'

const CIVILIAN_STATE_LABELS: Record<CivilianState, string> = {
  idle: 'attend',
  alert: 'alerté',
  flee: 'fuit',
  cornered: 'acculé',
  held: 'agrippé',
  down: 'à terre',
  dead: 'mort',
}

/**
 * The dead show contamination only past the first signs: 8 s into a wait of 20 is 0.4 and shows, 6
 * s is 0.3 and does not. For the living, health is rounded up, so 0.2 reads as 1 and not as 0.
 */
export function lineOf(civ: Civilians, h: CivilianRecord): string {
  const line = `${h.name} : ${labelOf(h)}`
  if (h.state === 'dead') return contaminationOf(civ, h) > FIRST_SIGNS ? `${line} · contaminé` : line
  return h.hp < 100 ? `${line} · ${Math.ceil(h.hp)} PV` : line
}

/**
 * Plain values only: monsters become their ids, and a distance of Infinity, when nobody is near,
 * becomes null.
 */
export function statsOf(h: CivilianRecord) {
  const { name, state, wary, spotted, known, c } = h
  return {
    name,
    on: h.on(),
    state,
    wary,
    spotted,
    hp: rounded(h.hp, 1),
    reactor: h.shooter.reactor?.state ?? null,
    seen: [...known.values()].filter(entry => entry.seen).map(entry => entry.m.id),
    known: numbers(known.keys()),
    near: h.near?.m.id ?? null,
    nd: rounded(h.nd),
    v: rounded(h.v),
    stamina: rounded(h.stamina),
    held: numbers(h.infest.grips.keys()),
    score: rounded(h.best?.score),
    pos: c.root.position.toArray().map(metres => rounded(metres)),
    yaw: rounded(c.root.rotation.y),
    turnAt: rounded(h.turnAt, 1),
    deadT: rounded(h.deadT, 1),
  }
}

/**
 * Special cases come before the table, which serves whatever falls through, such as somebody down
 * who does not crawl.
 */
function labelOf(h: CivilianRecord): string {
  const { state } = h
  // `near` is what `crawl` found to fear in its last frame, so it tells dragging away from lying
  // still.
  if (state === 'down' && h.shooter.reactor?.state === 'crawl')
    return h.near ? 'rampe, fuit' : 'à terre (rampe)'
  if (state === 'idle' && h.wary) return 'aux aguets'
  if (state === 'flee' && isCrippled(h)) return 'fuit en boitant'
  // Names every holder: with grips by 3 and 7 it reads "agrippé par #3, #7".
  if (state === 'held')
    return `${CIVILIAN_STATE_LABELS.held} par #${numbers(h.infest.grips.keys()).join(', #')}`
  return CIVILIAN_STATE_LABELS[state]
}

function numbers(monsters: Iterable<MonsterRecord>): number[] {
  return Array.from(monsters, m => m.id)
}

/**
 * Null, undefined, NaN and infinities all give null, while 0 stays 0. The text of `toFixed` is
 * turned back into a number: 1.239 gives 1.24.
 */
function rounded(x: number | null | undefined, decimals = 2): number | null {
  return x != null && Number.isFinite(x) ? Number(x.toFixed(decimals)) : null
}
