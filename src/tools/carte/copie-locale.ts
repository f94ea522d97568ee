// The browser's copy of the open map, and of every map left with unsaved changes: a reload loses nothing. A copy
// knows what it was made from, or taking it up again would undo what came in meanwhile.
import { readStoredJson, readStoredText, writeStoredText } from '../../shared/storage'
import { checkFrame } from '../../world/check-map'
import type { MapVersion } from '../serveur/types'
import { flashMessage } from './dialogues'
import { etat } from './etat'

const COURANTE = 'vantorel.carte.courante'
const NON_ENREGISTREE = `${COURANTE}.dirty`
/** Which file of the project the open map came from, and where its unsaved version lies. */
const ORIGINE = 'vantorel.carte.origine'
const DELAI = 400

/** An unsaved version of a map, with the project's version that it was made from. */
export interface Copie extends MapVersion {
  cle: string
  /** Milliseconds; 0 in a copy from before copies knew their base. Its `lu` and `base` are empty too. */
  date: number
}

/** Where the unsaved version of the open map is kept, and what this window last wrote there. */
let place: { cle: string; texte: string | null } | null = null
let minuterie: ReturnType<typeof setTimeout> | undefined
let echecDit = false

/** Whether the browser now holds all that the project lacks. */
export function writeLocalCopy(): boolean {
  clearTimeout(minuterie)
  const { map, dirty, fileId } = etat
  const gardee = !dirty || garderCopie()
  writeStoredText(ORIGINE, JSON.stringify({ fileId, copie: dirty && place?.cle }))
  writeStoredText(NON_ENREGISTREE, dirty ? map.id : '')
  writeStoredText(COURANTE, JSON.stringify(map))
  if (!gardee && !echecDit) {
    flashMessage(
      'Copie locale impossible (stockage du navigateur plein ?). Enregistre la carte pour ne rien perdre.',
    )
  }
  echecDit = !gardee
  return gardee
}

/** Only over what this window has written itself: any other unsaved version stays, and this one lies beside it. */
function garderCopie(): boolean {
  const { map: carte, base, lu, fileId } = etat
  const presente = place && readStoredText(place.cle)
  if (!place || (presente !== null && presente !== place.texte))
    place = { cle: cleLibre(fileId), texte: null }
  const texte = JSON.stringify({ date: Date.now(), lu, base, carte })
  if (!writeStoredText(place.cle, texte)) return false
  place.texte = texte
  return true
}

function cleLibre(id: string): string {
  let cle = cleDe(id)
  for (let marque = Date.now(); cle === NON_ENREGISTREE || readStoredText(cle) !== null; marque++)
    cle = `${cleDe(id)}~${marque.toString(36)}`
  return cle
}

export function scheduleLocalCopy(): void {
  clearTimeout(minuterie)
  minuterie = setTimeout(writeLocalCopy, DELAI)
}

/** Puts the map of the last visit back into the state. */
export function reprendreVisite(): void {
  const { fileId, copie: cle } = Object(readStoredJson(ORIGINE, null))
  const sale = readStoredText(NON_ENREGISTREE)
  const copie = sale && typeof cle === 'string' ? copieSous(cle) : null
  const visite = copie ?? copieSous(COURANTE)
  etat.fileId = etat.map.id
  if (!visite) return
  const { carte: map, base, lu } = visite
  Object.assign(etat, { map, base, lu, dirty: sale === map.id })
  etat.fileId = typeof fileId === 'string' ? fileId : map.id
  suivreCopie(copie)
}

/** From here on the open map's unsaved version is kept in the place of `copie`, or in a place of its own. */
export function suivreCopie(copie: Copie | null): void {
  place = copie && { cle: copie.cle, texte: readStoredText(copie.cle) }
}

/** The unsaved versions of a map, newest first: this window's, other windows', and those that were left for later. */
export const copiesDe = (id: string): Copie[] =>
  cles()
    .filter(cle => idDe(cle) === id)
    .map(copieSous)
    .filter(copie => copie !== null)
    .sort((a, b) => b.date - a.date)

/** What the open map no longer needs, since the project has it. Other versions of it stay. */
export function oublierSaCopie(): void {
  if (place && readStoredText(place.cle) === place.texte) oublierCopie(place.cle)
  place = null
}

export const oublierCopie = (cle: string): boolean => writeStoredText(cle, null)

export const idsDesCopies = (): string[] => [...new Set(cles().map(idDe))]

const cleDe = (id: string): string => `${COURANTE}.${id}`

/** No id has a tilde. */
const idDe = (cle: string): string => cle.slice(cleDe('').length).split('~')[0]

function cles(): string[] {
  try {
    return Object.keys(localStorage).filter(cle => cle.startsWith(cleDe('')) && cle !== NON_ENREGISTREE)
  } catch {
    return []
  }
}

/** Damaged ones count as nothing there. */
function copieSous(cle: string): Copie | null {
  const lue = Object(readStoredJson(cle, null))
  // The map alone: the open one, or a copy of old.
  const { carte, base = null, lu = '', date = 0 } = lue.carte ? lue : { carte: lue }
  try {
    checkFrame(carte)
    if (base) checkFrame(base)
    return { cle, carte, base, lu, date }
  } catch {
    return null
  }
}
