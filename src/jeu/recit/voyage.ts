// Every way off a map: to another one, to the next chapter, to a save, to the chapter's start, to the title.
// Each stores the record and loads the page anew; when storage refuses, Dada stays where he is.

import { CHAPTERS, chapterByNumber } from '../etat/chapitres'
import { translate } from '../etat/langue'
import { formatPlayTime, gameAtChapter, saveCurrentGame, writeAutoSave } from '../etat/partie'
import { leaveFor, loadPage, showLoading } from '../interface/chargement'
import { bouton, dualLabel } from '../interface/libelles'
import { beginDoorTransition } from '../porte/porte-anim'
import type { Arrival, GameState, Jeu, SaveSlot } from '../types'
import { horsDeLEnclos } from './enclos'

/** Dada's radius. */
const CARRURE = 0.35

/** A base map's id stands for the event of it on which the chapter plays. */
export function carteDe({ p }: Jeu, map: string): string {
  const { carte } = chapterByNumber(p.chapitre)
  return carte.startsWith(`${map}--`) ? carte : map
}

/** Stores the record with this destination. From then on nothing of the map may change it. */
function quitter(jeu: Jeu, carte: string, arrivee: Arrival | null): boolean {
  const partie = { ...jeu.p, carte, arrivee }
  if (!saveCurrentGame(partie)) {
    jeu.passage = null
    jeu.P.note(
      translate('Impossible de continuer : la partie ne peut pas être enregistrée (stockage plein ?)'),
    )
    return false
  }
  Object.assign(jeu.p, partie)
  jeu.pret = false
  return true
}

export function aller(jeu: Jeu, map: string, arrival: Arrival | null): boolean {
  if (!quitter(jeu, jeu.carteDe(map), arrival)) return false
  const query = `carte=${encodeURIComponent(jeu.p.carte)}`
  if (jeu.passage) beginDoorTransition(jeu.passage)
  else showLoading()
  jeu.son.partir(() => loadPage(query))
  return true
}

/** Leaves with another record in place of the session's. */
function allerAvec(jeu: Jeu, partie: GameState, map: string, arrival: Arrival | null): boolean {
  const avant = jeu.p
  jeu.p = partie
  if (jeu.aller(map, arrival)) return true
  jeu.p = avant
  return false
}

export function charger(jeu: Jeu, { partie }: SaveSlot): boolean {
  return allerAvec(jeu, structuredClone(partie), partie.carte, partie.arrivee)
}

/** Back to the record as it was under the chapter's card. */
export function recommencer(jeu: Jeu): boolean {
  const { chapitre, debutChapitre, creee } = jeu.p
  const partie = structuredClone(debutChapitre ?? { ...gameAtChapter(chapitre), creee })
  partie.debutChapitre = debutChapitre
  partie.annonce = true
  return allerAvec(jeu, partie, chapterByNumber(partie.chapitre).carte, null)
}

/** Where Dada stands, as an arrival. */
export function positionDe({ P }: Jeu): Arrival {
  const { x, z } = P.dada.root.position
  return { x, z, yaw: P.state.rig!.yaw, floor: P.world.floor }
}

/**
 * A place beyond the map's edge is none: Dada then stands at the map's start. In a thing, which may not have stood there
 * or not have been solid when the game was saved, he stands beside it; and outside of what now shuts him in.
 */
export function verifierArrivee(jeu: Jeu): void {
  const { p, W } = jeu
  const { arrivee } = p
  if (arrivee?.x === undefined || arrivee.z === undefined) return
  const { x, z, floor } = arrivee
  const [largeur, profondeur] = W.size
  if (x < 0 || z < 0 || x > largeur || z > profondeur) {
    p.arrivee = null
    return
  }
  const ici = { x, z }
  const etage = floor ?? W.spawn?.floor ?? '*'
  W.obstacles.free(ici, CARRURE, etage)
  p.arrivee = { ...arrivee, ...horsDeLEnclos(jeu, ici, CARRURE, etage) }
}

export function auTitre(jeu: Jeu): void {
  const { carte } = jeu
  const ici = { ...positionDe(jeu), carte }
  if (!jeu.levels) delete ici.floor
  if (quitter(jeu, carte, ici)) leaveFor('titre')
}

export async function finChapitre(
  jeu: Jeu,
  n: number,
  map?: string | null,
  arrival: Arrival | null = null,
): Promise<void> {
  const temps = formatPlayTime(jeu.p.temps)
  const sous = dualLabel(
    jeu.tactile
      ? translate("Temps de jeu : {temps} — touche l'écran pour continuer", { temps })
      : translate('Temps de jeu : {temps} — E pour continuer', { temps }),
    translate('Temps de jeu : {temps} — {a} pour continuer', { temps, a: bouton('a') }),
  )
  await jeu.ui.chapitre(translate('Fin du chapitre {n}', { n }), chapterByNumber(n).nom, sous)
  const suivant = CHAPTERS.find(row => row.n === n + 1)
  if (!suivant) {
    jeu.passage = null
    return
  }
  const { p } = jeu
  const { chapitre } = p
  p.chapitre = suivant.n
  p.annonce = true
  const carte = jeu.carteDe(map || suivant.carte)
  const auto = writeAutoSave({ ...p, carte }, arrival ?? {})
  if (auto) {
    p.sauvegarde = auto.id
    jeu.P.note(translate('Sauvegarde automatique'))
  }
  // The loading screen would cover a note at once.
  else await jeu.ui.texte(translate('Sauvegarde automatique impossible (stockage plein ?)'))
  if (jeu.aller(carte, arrival)) return
  p.chapitre = chapitre
  delete p.annonce
}
