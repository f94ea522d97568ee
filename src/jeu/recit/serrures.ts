// Dada before a lock: what it asks for, the keys that he puts in place, and the door's swing. Keys are never used up.

import { angleDelta, ramp } from '../../shared/maths'
import { translate } from '../etat/langue'
import { hasItem, saveCurrentGame } from '../etat/partie'
import { C4_TUNING, plantCharge } from '../rencontres/c4'
import { hasC4Key } from '../rencontres/c4-racines'
import type { InteractionTarget, Jeu, LockRecord, Prompt } from '../types'
import { agir, GESTE_DE_PORTE } from './gestes'
import { INTERACTION_RADII, LOCK_SWING } from './mesures'
import { cote, devantDada, distanceADada, sonEtage } from './presence'
import { tourner } from './verrous'

/** A gate takes this many times as long as a door. */
const LOURDEUR = 2.2
/** Radians off the way through a door within which he goes up to it, or looks at it. */
const VERS_ELLE = 0.9

export const nomDePorte = (name?: string) => translate(name) || translate('Porte')

export function utiliser(...objets: string[]): Prompt {
  return { texte: translate('Utiliser : {objet}', { objet: enumerer(objets) }) }
}

const enumerer = (cles: string[]) => cles.map(cle => translate(cle)).join(' + ')

const posee = (jeu: Jeu, lock: LockRecord, cle: string) => !!jeu.p.faits[`${lock.key}:${cle}`]

export function cibleDeSerrure(jeu: Jeu): InteractionTarget | null {
  for (const lock of jeu.locked) {
    if (lock.open || !sonEtage(jeu, lock.d) || !devantDada(jeu, lock.x, lock.z)) continue
    if (distanceADada(jeu, lock.x, lock.z) > (lock.reach ?? INTERACTION_RADII.door)) continue
    const cible = proposer(jeu, lock)
    if (!cible.prompt?.non || lock.charge || vaVersElle(jeu, lock)) return cible
  }
  return null
}

/** Said round a corner, its refusal would be taken for that of the open door before him. */
function vaVersElle(jeu: Jeu, lock: LockRecord): boolean {
  const { dada, state } = jeu.P
  const [x, z] = lock.n
  const cap = cote(jeu, lock, lock.n) > 0 ? Math.atan2(-x, -z) : Math.atan2(x, z)
  const vers = (yaw: number) => Math.abs(angleDelta(yaw, cap)) < VERS_ELLE
  return vers(dada.root.rotation.y) || vers(state.camYaw)
}

function proposer(jeu: Jeu, lock: LockRecord): InteractionTarget {
  const porte = nomDePorte(lock.d.name)
  if (lock.charge) {
    return {
      prompt: { texte: translate('Charge posée : éloigne-toi ({m} m)', { m: C4_TUNING.safe }), non: true },
    }
  }
  if (lock.sens) {
    if (cote(jeu, lock, lock.sens) > 0)
      return { lock, prompt: { texte: translate('Ouvrir : {porte}', { porte }) } }
    return {
      prompt: { texte: translate("{porte} — elle ne s'ouvre que de l'intérieur", { porte }), non: true },
    }
  }
  const restent = lock.keys.filter(cle => !posee(jeu, lock, cle))
  const cle = restent.find(nom => hasItem(jeu.p, nom))
  if (cle && lock.keys.length > 1)
    return { lock, cle: restent.length > 1 ? cle : undefined, prompt: utiliser(cle) }
  const manquent = restent.filter(nom => !hasItem(jeu.p, nom))
  if (!manquent.length) return { lock, prompt: utiliser(...lock.keys) }
  const texte = translate('{porte} — fermée à clé (il faut : {cles})', { porte, cles: enumerer(manquent) })
  return { lock, prompt: { texte, non: true } }
}

export async function deverrouiller(jeu: Jeu, lock: LockRecord, cle?: string): Promise<void> {
  if (cle) return jeu.poserCle(lock, cle)
  if (!lock.keys.every(nom => hasItem(jeu.p, nom) || posee(jeu, lock, nom))) return
  if (hasC4Key(lock)) plantCharge(jeu, lock)
  else await jeu.ouvrir(lock)
}

export function ouvrir(jeu: Jeu, lock: LockRecord): Promise<void> {
  lock.dir = Math.sign(cote(jeu, lock, lock.n)) || 1
  return agir(jeu, GESTE_DE_PORTE, lock.x, lock.z, () => {
    lock.open = true
    lock.swing = 0
    if (lock.obs) lock.obs.off = true
    jeu.p.faits[lock.key] = true
    saveCurrentGame(jeu.p)
    jeu.P.note(translate('{porte} : ouverte', { porte: nomDePorte(lock.d.name) }))
  })
}

export function poserCle(jeu: Jeu, lock: LockRecord, cle: string): Promise<void> {
  return agir(jeu, GESTE_DE_PORTE, lock.x, lock.z, () => {
    jeu.p.faits[`${lock.key}:${cle}`] = true
    saveCurrentGame(jeu.p)
    jeu.P.note(translate('{objet} : en place. La porte reste fermée.', { objet: translate(cle) }))
  })
}

/** Turns the leaves of what has just been opened. */
export function pivoter(jeu: Jeu, step: number): void {
  for (const lock of jeu.locked) {
    if (lock.swing === undefined || lock.swing >= 1) continue
    lock.swing = Math.min(1, lock.swing + step / (LOCK_SWING.swing * (lock.gate ? LOURDEUR : 1)))
    tourner(lock, lock.dir ?? 1, ramp(lock.swing))
  }
}
