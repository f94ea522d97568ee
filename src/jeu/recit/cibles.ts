// Chooses, on every frame, the one thing that Dada can act on, and carries it out when the player says so.

import { angleDelta } from '../../shared/maths'
import type { MapItem, Point2 } from '../../world/types'
import { translate } from '../etat/langue'
import { hasItem } from '../etat/partie'
import { C4_TUNING, detonate } from '../rencontres/c4'
import type { InteractionTarget, Jeu, MapNpc, Prompt, StoryItem } from '../types'
import { shortName } from './gens-noms'
import { INTERACTION_RADII } from './mesures'
import { nomDe } from './objets'
import { cibleDePorte, franchir } from './portes'
import { aEuLieu, battantDe, capVers, devantDada, distanceADada, fait, inTriggerBox } from './presence'
import { cibleDeSerrure, deverrouiller, utiliser } from './serrures'

const DETONATEUR = 'Detonator'
const CONTENANTS = /boîte|coffre|camion|caisse|malle|tiroir|armoire|jeep|gants|coffret|plateau|cercueil/i
/** Radians within which everything counts as straight ahead. */
const DROIT_DEVANT = 0.3
/** Radians within which he faces a companion who has nothing new to say. */
const EN_FACE = 0.6

export function near(jeu: Jeu): InteractionTarget | null {
  const { p, charged } = jeu
  if (jeu.cine || p.finale || jeu.P.life.infest.held) return null
  if (charged && distanceADada(jeu, charged.x, charged.z) >= C4_TUNING.safe && hasItem(p, DETONATEUR)) {
    return { detonate: true, prompt: utiliser(DETONATEUR) }
  }
  const boite = declencheurIci(jeu)
  if (boite && !attendSonTour(boite.trigger!)) return boite

  const item = objetProche(jeu)
  const npc = personneProche(jeu, p => !seTait(jeu, p) && devantDada(jeu, p.x, p.z))
  const personne = npc ? devant(jeu, npc.x, npc.z) : Infinity
  if (item && hasItem(p, item.requis) && !(personne < devant(jeu, item.x, item.y) && jeu.aDire(npc!))) {
    return { item, prompt: promptDObjet(jeu, item) }
  }
  const lieu = boite ?? cibleDeSerrure(jeu) ?? cibleDePorte(jeu)
  if (npc && !(lieu && devant(jeu, ...placeDe(lieu)) < personne)) return parlerA(jeu, npc)
  if (item && !npc) return { item, prompt: promptDObjet(jeu, item) }
  return lieu ?? compagnonEnFace(jeu)
}

/** One action at a time. */
export async function run(jeu: Jeu, target: InteractionTarget): Promise<void> {
  if (jeu.busy || target.prompt?.non) return
  jeu.busy = true
  try {
    const { item, door, npc, lock, trigger } = target
    if (item && !jeu.taken.has(item.id)) await jeu.prendre(item)
    else if (door) await franchir(jeu, door, target.deverrouille)
    else if (npc) await jeu.parler(npc)
    else if (lock) await deverrouiller(jeu, lock, target.cle)
    else if (target.detonate) detonate(jeu)
    else if (trigger) await jeu.declencheur(trigger)
  } catch (error) {
    console.error('action', error)
  } finally {
    jeu.busy = jeu.termine
  }
}

/** Where a way, a radio or a lock is. */
function placeDe({ trigger, lock, door }: InteractionTarget): Point2 {
  if (trigger) return [trigger.x, trigger.y]
  return lock ? [lock.x, lock.z] : door ? battantDe(door) : [Infinity, Infinity]
}

/** Lower is more in front of him. */
function devant(jeu: Jeu, x: number, z: number): number {
  return Math.max(DROIT_DEVANT, ecart(jeu, x, z)) + 0.01 * distanceADada(jeu, x, z)
}

/** Radians off the way that he faces. */
function ecart(jeu: Jeu, x: number, z: number): number {
  return Math.abs(angleDelta(jeu.P.dada.root.rotation.y, capVers(jeu, x, z)))
}

// ------------------------------------------------------------------------------------------------- triggers

/** Radios and exits give way to things and people; every other trigger comes first. */
const attendSonTour = ({ kind }: MapItem) => kind === 'sauvegarde' || kind === 'changement de carte'

function declencheurIci(jeu: Jeu): InteractionTarget | null {
  const { x, z } = jeu.P.dada.root.position
  let garde: InteractionTarget | null = null
  for (const trigger of jeu.triggers) {
    const { kind, requis, name } = trigger
    const marge = requis || kind === 'sauvegarde' ? INTERACTION_RADII.bord : 0
    if (kind === 'barrage' || !inTriggerBox(trigger, x, z, marge) || !jeu.here(trigger)) continue
    // He stands beside it: a radio, or what waits for an item.
    if (!inTriggerBox(trigger, x, z) && !devantDada(jeu, trigger.x, trigger.y)) continue
    if (kind === 'sauvegarde') {
      const radio = translate(name) || 'Radio'
      garde ??= { trigger, prompt: { texte: translate('{radio} — sauvegarder', { radio }) } }
    } else if (kind === 'fin du jeu') {
      if (jeu.rebours.on) return { trigger, auto: true }
    } else if (kind === 'changement de carte') {
      if (toutEnMain(jeu, requis))
        garde = { trigger, prompt: { texte: translate(name) || translate('Partir') } }
    } else if (!aEuLieu(jeu, trigger) && hasItem(jeu.p, requis)) {
      if (requis) return { trigger, prompt: utiliser(requis) }
      if (kind === 'message' || kind === 'cinématique') return { trigger, auto: true }
    }
  }
  return garde
}

/** A way off the map may ask for several things, "A + B". */
const toutEnMain = ({ p }: Jeu, requis = '') => requis.split('+').every(nom => hasItem(p, nom.trim()))

// ---------------------------------------------------------------------------------------------------- things

export function inBox({ contenant, description = '' }: StoryItem): boolean {
  return contenant === 'dans un contenant' || (contenant !== 'au sol' && CONTENANTS.test(description))
}

/** Of several that lie together, the one that he faces. */
function objetProche(jeu: Jeu): StoryItem | null {
  const dehors = jeu.map.kind !== 'interieur'
  let choisi: StoryItem | null = null
  let mieux = Infinity
  for (const item of jeu.items) {
    const d = distanceADada(jeu, item.x, item.y)
    if (d >= INTERACTION_RADII.contenant || jeu.taken.has(item.id) || !jeu.here(item)) continue
    if (d >= INTERACTION_RADII.item && !(dehors && inBox(item))) continue
    const score = devant(jeu, item.x, item.y)
    if (score >= mieux || !devantDada(jeu, item.x, item.y)) continue
    choisi = item
    mieux = score
  }
  return choisi
}

function promptDObjet(jeu: Jeu, item: StoryItem): Prompt {
  if (hasItem(jeu.p, item.requis)) {
    const pris = { objet: translate(nomDe(item)) }
    return {
      texte: inBox(item) ? translate('Fouiller : {objet}', pris) : translate('Ramasser : {objet}', pris),
    }
  }
  const manque = { objet: translate(item.requis) }
  const texte = inBox(item)
    ? translate('Fermé — il faut : {objet}', manque)
    : translate('Hors de portée — il faut : {objet}', manque)
  return { texte, non: true }
}

// ---------------------------------------------------------------------------------------------------- people

/** He comes along, and would only repeat himself. */
const seTait = (jeu: Jeu, p: MapNpc) => !!p.o.suit && !jeu.aDire(p)

/** Companions are always near: with nothing new to say they take the key from no door. */
function compagnonEnFace(jeu: Jeu): InteractionTarget | null {
  const npc = personneProche(
    jeu,
    p => seTait(jeu, p) && ecart(jeu, p.x, p.z) < EN_FACE && devantDada(jeu, p.x, p.z),
  )
  return npc && parlerA(jeu, npc)
}

function personneProche(jeu: Jeu, convient: (p: MapNpc) => boolean): MapNpc | null {
  if (jeu.crane && !jeu.crane.done) return null
  let proche: MapNpc | null = null
  let plusPres = INTERACTION_RADII.npc
  for (const npc of jeu.people()) {
    const { behavior, texte, redit, avec } = npc.o
    const d = distanceADada(jeu, npc.x, npc.z)
    if (d >= plusPres || behavior !== 'parle' || !(texte || redit || avec) || jeu.escorte.has(npc)) continue
    if (!convient(npc)) continue
    proche = npc
    plusPres = d
  }
  return proche
}

const parlerA = (jeu: Jeu, npc: MapNpc): InteractionTarget => ({
  npc,
  prompt: { texte: promptDePersonne(jeu, npc) },
})

function promptDePersonne(jeu: Jeu, { o, routine }: MapNpc): string {
  const qui = { nom: shortName(o) }
  if (o.soin && jeu.p.soins > 0 && !jeu.p.faits[fait(jeu, `${o.id}:soigné`)]) {
    return translate('Utiliser : First Aid Kit ({nom})', qui)
  }
  const attache = 'pose' in routine && routine.pose === 'attaché'
  return attache ? translate('Libérer : {nom}', qui) : translate('Parler : {nom}', qui)
}
