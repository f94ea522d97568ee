// Pulling the trigger: whether the gun fires, where its bullets go, and who hears it.

import { Vector3 } from 'three'
import { MONSTER_SENSES } from '../../creatures/monsters/senses'
import { UP } from '../../shared/space'
import type { HitReport } from '../../wounds/types'
import { splash } from '../fx/bullet-holes'
import type { CastHit, DotReport, Engine, Shootable, ShotResult, VolleyResult } from '../types'
import { throwShell } from './cycles'

/** Least seconds between two shots of the pistol held with both hands. */
export const TWO_HAND_GAP = 0.25
/** The pistol in one hand: slower, wilder. */
export const ONE_HAND = { gap: 0.42, recoilT: 0.26, kick: 1.7, spread: 0.022 }
/**
 * The spread is a slope, not an angle: before the volley is centred, a pellet ten units out lies
 * at most 0.44 off the bore.
 */
export const BUCKSHOT = { pellets: 7, spread: 0.044, strength: 0.45, size: 2 } as const
const RIFLE_STRENGTH = 1.4

/**
 * Scratch vectors: aside overwrites both, so nothing that must outlive a call to it may stay in
 * them.
 */
const _u = new Vector3()
const _v = new Vector3()
const _direction = new Vector3()

/** The shot's result; null when the gun stays silent. */
export function pullTrigger(engine: Engine): ShotResult | VolleyResult | null {
  const { state, life, moves, weapons } = engine
  // A swap silences the gun at once: want differs from weapon until handleWeapon has brought draw
  // down to 0, so the old gun cannot fire on its way home.
  const ready =
    !life.dead &&
    !moves.suspended &&
    state.mode !== 'holster' &&
    state.draw >= 1 &&
    !state.lowered &&
    state.want === state.weapon &&
    state.frame > 0
  if (!ready) return null
  // A gun without its own shoot falls to firePistol. Null can still come back from here, while the
  // pistol's gap or a long gun's cycle is running.
  return (weapons[state.weapon].shoot ?? firePistol)(engine)
}

/** It is on its way into his hands, or he works its action: a click now means the shot that comes then. */
export function gettingReady({ state, life, moves }: Engine): boolean {
  const { mode, draw, want, weapon, pumpT, lowered } = state
  if (life.dead || mode === 'holster') return false
  return draw < 1 || lowered > 0 || want !== weapon || Number.isFinite(pumpT) || moves.suspended
}

export function firePistol(engine: Engine): ShotResult | null {
  const { state, sound, shells, shooter } = engine
  const { pistol, bore } = state
  // The second hand comes on gradually in handlePistol; until it is halfway there, the shot counts
  // as one-handed and needs 0.42 seconds since the last.
  const oneHand = state.two < 0.5
  if (!pistol || state.time - state.lastShot < (oneHand ? ONE_HAND.gap : TWO_HAND_GAP)) return null
  // Only after the gap test: this sets lastShot to the present time, and a test made afterwards
  // would find a gap of 0 and refuse every shot.
  const dot = remember(engine, 'pistol', oneHand)
  pistol.fire()
  sound.shot()
  throwShell(shells, pistol, _v.set(-2.2 - Math.random(), 1.8 + Math.random(), -0.6))
  // Worked on as a copy, so that the one-handed stray does not bend the bore itself. With both
  // hands the bullet goes straight down the bore.
  _direction.copy(bore.dir)
  if (oneHand) {
    const [x, y] = inDisc(ONE_HAND.spread)
    aside(bore.dir, x, y, _direction)
  }
  return bullet(engine, 'pistol', _direction, dot, 1, shooter.size)
}

export function fireRifle(engine: Engine): ShotResult | null {
  const { state, weapons, sound } = engine
  const key = state.weapon
  // No gap in seconds here: the action sets the pace, since a finite pumpT means that it is still
  // being worked.
  if (cycling(engine)) return null
  const dot = remember(engine, key, false)
  startCycle(engine)
  state.guns[key].fire()
  sound.rifle()
  return bullet(engine, 'rifle', state.bore.dir, dot, RIFLE_STRENGTH, weapons[key].size)
}

export function fireShotgun(engine: Engine): VolleyResult | null {
  const { state, targets, sound, panels } = engine
  if (cycling(engine)) return null
  const dot = remember(engine, state.weapon, false)
  startCycle(engine)
  state.guns[state.weapon].fire()
  sound.blast()
  const dirs = buckshotDirections(state.bore.dir)
  const { strength, size } = BUCKSHOT
  // The time taken covers the volley and its splashes, not the alarm. blastMs keeps it whole; the
  // result rounds it to tenths, so 3.27 becomes 3.3.
  const start = performance.now()
  const { origin, back } = state.bore
  const { hits, owners } = targets.volley(origin, dirs, { strength, size, back })
  for (const hit of hits) bleed(engine, hit)
  state.blastMs = performance.now() - start
  // Once for the whole volley, so seven pellets make one noise.
  spreadAlarm(engine, 'shotgun', owners)
  panels.refreshStatus()
  return {
    hits,
    dirs,
    touched: hits.filter(hit => hit).length,
    owners: owners.map(owner => nameOf(owner) ?? 'cible'),
    ms: Math.round(state.blastMs * 10) / 10,
    dot,
  }
}

/** Pellets spread evenly: their middle lies on the bore. */
export function buckshotDirections(bore: Vector3): Vector3[] {
  const { pellets, spread } = BUCKSHOT
  const points = Array.from({ length: pellets }, () => inDisc(spread))
  // Random points rarely balance, so their mean is taken off each one: if the seven x values add
  // up to 0.07, every pellet moves by 0.01. A pellet may thus end somewhat beyond the spread.
  const middle = (k: 0 | 1) => points.reduce((sum, point) => sum + point[k], 0) / pellets
  const [x, y] = [middle(0), middle(1)]
  // Each pellet needs its own vector: a shared one would leave the whole list pointing the last
  // pellet's way.
  return points.map(point => aside(bore, point[0] - x, point[1] - y, new Vector3()))
}

/** How hard the gun kicks in this frame: up within a fifth of its recoil, then back to rest. */
export function recoilKick({ state, weapons }: Engine): number {
  const oneHand = state.kickOne && state.kickGun === 'pistol'
  // kickGun, not the weapon now in hand, sets the length, so a kick runs out with the gun that
  // began it.
  const a = state.kickT / (oneHand ? ONE_HAND.recoilT : weapons[state.kickGun].recoilT)
  // One-handed, with recoilT 0.26: at 0.026 seconds a is 0.1 and the kick 0.5; at 0.052 it peaks
  // at 1; at 0.156 a is 0.6 and the kick 0.25. The return gives these times 1.7.
  const kick = a < 0.2 ? a / 0.2 : a < 1 ? (1 - (a - 0.2) / 0.8) ** 2 : 0
  return oneHand ? kick * ONE_HAND.kick : kick
}

// ------------------------------------------------------------------------------------------------ one shot

const cycling = ({ state }: Engine) => Number.isFinite(state.pumpT)

function startCycle({ state }: Engine): void {
  state.pumpT = 0
  state.pumpStep = 0
}

/** Writes the shot down; answers what the laser lay on. */
function remember({ state }: Engine, gun: string, oneHand: boolean): DotReport | null {
  state.lastShot = state.time
  state.kickT = 0
  state.kickOne = oneHand
  state.kickGun = gun
  state.shots++
  return dotReport(state.dot)
}

/**
 * The point becomes plain numbers, so the report keeps its place when the dot moves on.
 */
const dotReport = (dot: CastHit | null): DotReport | null =>
  dot && { kind: dot.kind, point: dot.point.toArray() }

function bullet(
  engine: Engine,
  gun: ShotSound,
  direction: Vector3,
  dot: DotReport | null,
  strength: number,
  size: Engine['shooter']['size'] | undefined,
): ShotResult {
  const { state, targets, panels } = engine
  const { origin, back } = state.bore
  const { hit, owner } = targets.shoot(origin, direction, { strength, size, back })
  bleed(engine, hit)
  spreadAlarm(engine, gun, owner ? [owner] : [])
  panels.refreshStatus()
  return { hit, owner: (owner && nameOf(owner)) ?? null, dot }
}

function bleed({ vp, holes, state }: Engine, hit: HitReport | null): void {
  // A miss, or a hit that names no bone, leaves no splash.
  if (hit && 'bone' in hit) splash(vp.scene, holes, hit.point, state.bore)
}

const nameOf = ({ m, h }: Shootable) => m?.id ?? h?.name

/** Across the bore by x and y. */
function aside(bore: Vector3, x: number, y: number, out: Vector3): Vector3 {
  _u.crossVectors(bore, UP)
  // A bore parallel to UP has no cross product with it; without this fallback both axes would be
  // zero and the stray would vanish.
  if (_u.lengthSq() < 1e-10) _u.set(1, 0, 0)
  _u.normalize()
  _v.crossVectors(_u, bore)
  return out.copy(bore).addScaledVector(_u, x).addScaledVector(_v, y).normalize()
}

function inDisc(radius: number): [number, number] {
  const angle = 2 * Math.PI * Math.random()
  // The root makes the points even over the area: a draw of 0.25 gives half the radius, and that
  // inner disc holds just a quarter of the area. Without it they would crowd the middle.
  const r = radius * Math.sqrt(Math.random())
  return [r * Math.cos(angle), r * Math.sin(angle)]
}

type ShotSound = keyof typeof MONSTER_SENSES.shot

/** Everybody hears it, those who were hit most of all. */
function spreadAlarm(engine: Engine, gun: ShotSound, hit: Shootable[]): void {
  const { state, horde, civ } = engine
  const { position } = state.dada!.root
  const radius = MONSTER_SENSES.shot[gun]
  horde.noise(position, radius, 'coup de feu')
  civ.noise(position, radius, 'coup de feu')
  for (const { m, h, shooter } of hit) {
    if (m) horde.hurt(shooter, position)
    if (h) civ.shot(h, position)
  }
  // Of several hit by one volley, the first takes the focus; a miss leaves it where it was.
  if (hit.length) focusOn(engine, hit[0].shooter)
}

/** Its wounds are the ones that the screen tells of. */
function focusOn({ state, shooter, civ, horde }: Engine, focused: Engine['shooter']): void {
  state.focus = focused
  shooter.setEnabled(shooter === focused)
  // A human with a target is passed over: his shooter stays as it is, focused or not.
  for (const human of civ.list) if (!human.target) human.shooter.setEnabled(human.shooter === focused)
  for (const monster of horde.list) monster.shooter.setEnabled(monster.shooter === focused)
}
