// Chooses, on every frame, the one thing that Dada can act on, and carries it out when the player says so.

import { angleDelta } from '../../shared/maths'
import type { MapItem, Point2 } from '../../world/types'
import { translate } from '../etat/langue'
import { hasItem } from '../etat/partie'
import { pagesDe, replique } from '../interface/pages'
import { C4_TUNING, detonate } from '../rencontres/c4'
import type { GameState, InteractionTarget, Jeu, MapNpc, Prompt, StoryItem } from '../types'
import { shortName } from './gens-noms'
import { INTERACTION_RADII } from './mesures'
import { nomDe } from './objets'
import { cibleDePorte, franchir } from './portes'
import {
  aEuLieu,
  battantPres,
  capVers,
  devantDada,
  distanceADada,
  fait,
  inTriggerBox,
  sonEtage,
} from './presence'
import { cibleDeSerrure, deverrouiller, utiliser } from './serrures'

const DETONATEUR = 'Detonator'
const CONTENANTS = /boîte|coffre|camion|caisse|malle|tiroir|armoire|jeep|gants|coffret|plateau|cercueil/i
/** Radians within which everything counts as straight ahead. */
const DROIT_DEVANT = 0.3
/** Metres. */
const UN_PAS = 1
/** Radians within which he faces a companion who has nothing new to say. */
const EN_FACE = 0.6

export function near(jeu: Jeu): InteractionTarget | null {
  const { p, charged } = jeu
  if (jeu.cine || p.finale || jeu.P.life.infest.held) return null
  if (charged && distanceADada(jeu, charged.x, charged.z) >= C4_TUNING.safe && hasItem(p, DETONATEUR)) {
    return { detonate: true, prompt: utiliser(DETONATEUR) }
  }
  const boite = declencheurPasse(jeu) ?? declencheurIci(jeu)
  if (boite && !attendSonTour(boite.trigger!)) return boite

  const item = objetProche(jeu)
  const npc = aQuiParler(jeu, p => !seTait(jeu, p))
  const personne = npc ? devant(jeu, npc.x, npc.z) : Infinity
  if (item && hasItem(p, item.requis) && !(personne < devant(jeu, item.x, item.y) && jeu.aDire(npc!))) {
    return { item, prompt: promptDObjet(jeu, item) }
  }
  const lieu = boite ?? cibleDeSerrure(jeu) ?? cibleDePorte(jeu)
  if (npc && !(lieu && devant(jeu, ...placeDe(jeu, lieu)) < personne)) return parlerA(jeu, npc)
  if (item && !npc) return { item, prompt: promptDObjet(jeu, item) }
  return lieu ?? departFerme(jeu) ?? compagnonEnFace(jeu)
}

/** With the gun stowed: E draws it on no friend, from one step too far away or once too often after a talk. */
export function devantUnAmi(jeu: Jeu): boolean {
  if (jeu.P.state.mode !== 'holster') return false
  const suiveur = (p: MapNpc) => seTait(jeu, p) || jeu.escorte.has(p)
  return !!personneProche(jeu, p => !suiveur(p) || enFace(jeu, p), INTERACTION_RADII.ami)
}

/** With the gun drawn: E doesn't put it away one step beyond his reach, nor before a door that opens by itself, or never. */
export function unPasTropLoin(jeu: Jeu): boolean {
  const { p, P, W, charged, triggers, locked } = jeu
  if (P.state.mode === 'holster') return false
  // He is still too near to fire it.
  if (charged && hasItem(p, DETONATEUR)) return true
  const face = (x: number, z: number) => ecart(jeu, x, z) < EN_FACE
  const versPorte = (x: number, z: number, portee = INTERACTION_RADII.door) =>
    face(x, z) && distanceADada(jeu, x, z) < portee + UN_PAS && devantDada(jeu, x, z)
  const item = objetProche(jeu, UN_PAS)
  const npc = aQuiParler(jeu, qui => !seTait(jeu, qui), UN_PAS)
  return (
    (!!item && face(item.x, item.y)) ||
    (!!npc && face(npc.x, npc.z)) ||
    triggers.some(o => attendE(jeu, o) && aPortee(jeu, o, UN_PAS) && face(o.x, o.y)) ||
    locked.some(({ open, d, x, z, reach }) => !open && sonEtage(jeu, d) && versPorte(x, z, reach)) ||
    W.doors.some(door => sonEtage(jeu, door) && versPorte(...battantPres(jeu, door))) ||
    !!W.battants?.some(({ o, x, z }) => sonEtage(jeu, o) && versPorte(x, z, INTERACTION_RADII.door - UN_PAS))
  )
}

/** One action at a time. */
export async function run(jeu: Jeu, target: InteractionTarget): Promise<void> {
  if (jeu.busy) return
  if (target.prompt?.non) {
    // While he aims the prompt doesn't say it.
    if (jeu.P.state.mode === 'aim') jeu.P.note(target.prompt.texte)
    return
  }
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
function placeDe(jeu: Jeu, { trigger, lock, door }: InteractionTarget): Point2 {
  if (trigger) return [trigger.x, trigger.y]
  return lock ? [lock.x, lock.z] : door ? battantPres(jeu, door) : [Infinity, Infinity]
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
  let garde: InteractionTarget | null = null
  for (const trigger of jeu.triggers) {
    const { kind, requis, name } = trigger
    if (kind === 'barrage' || !aPortee(jeu, trigger)) continue
    if (kind === 'sauvegarde') {
      const texte = translate('{radio} — sauvegarder', { radio: translate(name) || 'Radio' })
      garde ??= { trigger, prompt: { texte, sous: departFerme(jeu, trigger)?.prompt?.texte } }
    } else if (kind === 'fin du jeu') {
      if (jeu.rebours.on) return { trigger, auto: true }
    } else if (kind === 'changement de carte') {
      if (!manquant(jeu.p, requis))
        garde = { trigger, prompt: { texte: translate(name) || translate('Partir') } }
    } else if (!aEuLieu(jeu, trigger) && hasItem(jeu.p, requis)) {
      if (requis) return { trigger, prompt: utiliser(requis) }
      if (kind === 'message' || kind === 'cinématique') return { trigger, auto: true }
    }
  }
  return garde
}

/** A roll or a jump carries him through one that fires by itself: it does so once he is free. */
export function noterPassage(jeu: Jeu): void {
  const ici = declencheurIci(jeu)
  if (ici?.auto && ici.trigger !== jeu.target?.trigger) jeu.passe = ici
}

function declencheurPasse(jeu: Jeu): InteractionTarget | null {
  const trigger = jeu.passe?.trigger
  return trigger && !aEuLieu(jeu, trigger) && jeu.here(trigger) ? jeu.passe! : null
}

/** Dada may use it, or reads why not. */
const attendE = (jeu: Jeu, trigger: MapItem) =>
  attendSonTour(trigger) ||
  (!!trigger.requis && trigger.kind !== 'barrage' && !aEuLieu(jeu, trigger) && hasItem(jeu.p, trigger.requis))

/** `plus`: metres beyond his reach. */
function aPortee(jeu: Jeu, trigger: MapItem, plus = 0): boolean {
  const { x, z } = jeu.P.dada.root.position
  const marge = plus + (trigger.requis || trigger.kind === 'sauvegarde' ? INTERACTION_RADII.bord : 0)
  if (!inTriggerBox(trigger, x, z, marge) || !jeu.here(trigger)) return false
  // He stands beside it: a radio, or what waits for an item.
  return inTriggerBox(trigger, x, z) || devantDada(jeu, trigger.x, trigger.y)
}

/** A way off the map may ask for several things, "A + B". */
const manquant = (p: GameState, requis = '') =>
  requis
    .split('+')
    .map(nom => nom.trim())
    .find(nom => !hasItem(p, nom))

/** The way off the map where he stands, or at this radio, that still waits for something: it says why he stays. */
function departFerme(jeu: Jeu, radio?: MapItem): InteractionTarget | null {
  const ici = (depart: MapItem) =>
    radio
      ? inTriggerBox(radio, depart.x, depart.y, INTERACTION_RADII.bord) && jeu.here(depart)
      : aPortee(jeu, depart)
  for (const trigger of jeu.triggers) {
    if (trigger.kind !== 'changement de carte' || !ici(trigger)) continue
    const raison = raisonDeRester(jeu, trigger)
    const depart = translate(trigger.name) || translate('Partir')
    if (raison) return { trigger, prompt: { texte: `${depart} — ${raison}`, non: true } }
  }
  return null
}

/** In the words of the nearest barrier that waits for the same thing. */
function raisonDeRester({ p, triggers }: Jeu, { x, y, requis }: MapItem): string | undefined {
  const manque = manquant(p, requis)
  const loin = (autre: MapItem) => Math.hypot(autre.x - x, autre.y - y)
  const [barriere] = triggers
    .filter(({ kind, requis }) => manque && kind === 'barrage' && requis === manque)
    .sort((a, b) => loin(a) - loin(b))
  const [page] = pagesDe(translate(barriere?.texte) ?? '')
  return page && replique(page).texte
}

// ---------------------------------------------------------------------------------------------------- things

export function inBox({ contenant, description = '' }: StoryItem): boolean {
  return contenant === 'dans un contenant' || (contenant !== 'au sol' && CONTENANTS.test(description))
}

/** Of several that lie together, the one that he faces. */
function objetProche(jeu: Jeu, plus = 0): StoryItem | null {
  const dehors = jeu.map.kind !== 'interieur'
  let choisi: StoryItem | null = null
  let mieux = Infinity
  for (const item of jeu.items) {
    const d = distanceADada(jeu, item.x, item.y) - plus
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

const enFace = (jeu: Jeu, { x, z }: MapNpc) => ecart(jeu, x, z) < EN_FACE

/** Companions are always near: with nothing new to say they take the key from no door. */
function compagnonEnFace(jeu: Jeu): InteractionTarget | null {
  const npc = aQuiParler(jeu, p => seTait(jeu, p) && enFace(jeu, p))
  return npc && parlerA(jeu, npc)
}

/** Nobody while he aims: the prompt would cover the gun. */
function aQuiParler(jeu: Jeu, convient: (p: MapNpc) => boolean, plus = 0): MapNpc | null {
  if (jeu.P.state.mode === 'aim') return null
  return personneProche(jeu, p => !jeu.escorte.has(p) && convient(p), INTERACTION_RADII.npc + plus)
}

/** Somebody before him who has words for him. */
function personneProche(jeu: Jeu, convient: (p: MapNpc) => boolean, portee: number): MapNpc | null {
  if (jeu.crane && !jeu.crane.done) return null
  let proche: MapNpc | null = null
  let plusPres = portee
  for (const npc of jeu.people()) {
    const { behavior, texte, redit, avec } = npc.o
    const d = distanceADada(jeu, npc.x, npc.z)
    if (d >= plusPres || behavior !== 'parle' || !(texte || redit || avec)) continue
    if (!convient(npc) || !devantDada(jeu, npc.x, npc.z)) continue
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
