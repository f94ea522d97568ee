// A cultist with a machete: he runs at Dada, swings, and gets his breath. The blow lands at one instant, or not at all.
// Of several, one strikes; the others go round Dada until it is their turn.
import { turnTowards } from '../../creatures/people'
import { between } from '../../shared/random'
import type { Cultist, Jeu, MacheteSwing } from '../types'
import { dureeDu, MACHETE_SWINGS, poidsDuCoup, tempsDuClip } from './baptises-gestes'
import { arreter, CULTIST_MOVE, clear, step } from './baptises-pas'

/** Metres at which he swings and at which it hurts, and radians off his heading; seconds of pause after it. */
const CULTIST_MELEE = { reach: 1.5, hit: 1.9, cone: 0.9, damage: 22, pause: [0.5, 1.1] } as const
/** He slows down for the last metres. */
const APPROCHE = { distance: 3, vitesse: 1.8 }
/** Metres at which he goes round Dada, and radians ahead of him for which he heads. */
const RONDE = { rayon: 1.4, avance: 0.6 }
/** Seconds into a swing at which it lands, of the slower one. */
const COUP_PORTE = Math.max(...MACHETE_SWINGS.map(({ from, strike, rate }) => (strike - from) / rate))

const _ronde = { x: 0, z: 0 }

/** `d` and `b`: distance and bearing to Dada. */
export function melee(jeu: Jeu, m: Cultist, dt: number, d: number, b: number): void {
  arreter(m.p)
  if (m.cut && m.swing >= 0) frapper(jeu, m, m.cut, dt, d, b)
  else if (m.pauseT > 0) {
    m.pauseT -= dt
    turnTowards(m.p, b, 5 * dt)
  } else if (d >= CULTIST_MELEE.reach || !m.los)
    step(jeu, m, jeu.P.dada.root.position, d > APPROCHE.distance ? CULTIST_MOVE.run : APPROCHE.vitesse, dt)
  else if (jeu.P.horde.blows.take('dada', m, COUP_PORTE)) {
    m.swing = 0
    m.struck = false
    m.cut = MACHETE_SWINGS[Math.random() < MACHETE_SWINGS[0].p ? 0 : 1]
    m.drop = null
  } else tourner(jeu, m, dt, b)
}

/** Sideways, with his eyes on Dada. */
function tourner(jeu: Jeu, m: Cultist, dt: number, b: number): void {
  const { x, z } = jeu.P.dada.root.position
  const angle = b + Math.PI + RONDE.avance
  _ronde.x = x + RONDE.rayon * Math.sin(angle)
  _ronde.z = z + RONDE.rayon * Math.cos(angle)
  step(jeu, m, _ronde, CULTIST_MOVE.walk, dt, b)
}

/** A hit has broken his swing: it fades from where it was. */
export function lacherLeCoup(m: Cultist): void {
  const { cut, swing } = m
  if (!cut || swing < 0) return
  m.drop = { cut, time: tempsDuClip(cut, swing), w: poidsDuCoup(cut, swing), t: 0 }
  m.swing = -1
}

function frapper(jeu: Jeu, m: Cultist, cut: MacheteSwing, dt: number, d: number, b: number): void {
  const { hit, cone, damage, pause } = CULTIST_MELEE
  m.swing += dt
  const porte = tempsDuClip(cut, m.swing) >= cut.strike
  const ecart = turnTowards(m.p, b, (porte ? 1 : 6) * dt)
  if (porte && !m.struck) {
    m.struck = true
    siffler(jeu, m)
    if (d < hit && Math.abs(ecart) < cone && clear(jeu, m)) jeu.P.life.hurt(damage, m.p)
  }
  if (m.swing <= dureeDu(cut)) return
  m.swing = -1
  m.pauseT = between(...pause)
}

/** The blade through the air. */
function siffler({ sound }: Jeu, { p }: Cultist): void {
  const t = sound.now()
  if (t !== null) sound.from(p.c.root.position).burst(t, 'bandpass', 1800, 0.3, 0.16, 0.8)
}
