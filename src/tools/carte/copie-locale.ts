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

/** Where a version is kept, and the text that was read or written there: another window may have put a newer one. */
interface Place {
  cle: string
  texte: string | null
}

/** An unsaved version of a map, with the project's version that it was made from. */
export interface Copie extends MapVersion, Place {
  /** Milliseconds; 0 in a copy from before copies knew their base. Its `lu` and `base` are empty too. */
  date: number
}

/** Of the open map's unsaved version. */
let place: Place | null = null
/** Ends the lock by which other windows know that this one works there. */
let liberer = () => {}
let minuterie: ReturnType<typeof setTimeout> | undefined
let echecDit = false

/** Whether the browser now holds all that the project lacks. */
export function writeLocalCopy(): boolean {
  clearTimeout(minuterie)
  const { map: carte, base, lu, dirty, fileId } = etat
  const texte = JSON.stringify({ date: Date.now(), lu, base, carte })
  const gardee = !dirty || garderCopie(texte)
  writeStoredText(ORIGINE, JSON.stringify({ fileId, copie: dirty && place?.cle }))
  writeStoredText(NON_ENREGISTREE, dirty ? carte.id : '')
  writeStoredText(COURANTE, texte)
  if (!gardee && !echecDit) {
    flashMessage(
      'Copie locale impossible (stockage du navigateur plein ou bloqué ?). Enregistre la carte pour ne rien perdre.',
    )
  }
  echecDit = !gardee
  return gardee
}

/** Only over what this window has written itself: any other unsaved version stays, and this one lies beside it. */
function garderCopie(texte: string): boolean {
  const presente = place && readStoredText(place.cle)
  if (!place || (presente !== null && presente !== place.texte))
    occuper({ cle: cleLibre(etat.fileId), texte: null })
  if (!writeStoredText(place!.cle, texte)) return false
  place!.texte = texte
  return true
}

function occuper(nouvelle: Place | null): void {
  place = nouvelle
  liberer()
  const parti = new Promise<void>(partir => {
    liberer = partir
  })
  // Browsers have no locks for a page that comes from another machine, and refuse them where cookies are blocked.
  if (place) navigator.locks?.request(place.cle, () => parti).catch(() => {})
}

/** Those that an open window works on: they are its own until it leaves them. */
async function placesOccupees(): Promise<(string | undefined)[]> {
  const verrous = await navigator.locks?.query().catch(() => null)
  return verrous?.held?.map(({ name }) => name) ?? []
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

/** Puts the map of the last visit back into the state. While another window works on it, its id is answered instead. */
export async function reprendreVisite(): Promise<string | null> {
  const { fileId, copie: cle } = Object(readStoredJson(ORIGINE, null))
  const sale = readStoredText(NON_ENREGISTREE)
  const copie = sale && typeof cle === 'string' ? copieSous(cle) : null
  const visite = copie ?? copieSous(COURANTE)
  etat.fileId = etat.map.id
  if (copie && (await placesOccupees()).includes(copie.cle)) return fileId
  if (!visite) return null
  const { carte: map, base, lu } = visite
  Object.assign(etat, { map, base, lu, dirty: sale === map.id })
  etat.fileId = typeof fileId === 'string' ? fileId : map.id
  suivreCopie(copie)
  return null
}

/** From here on the open map's unsaved version is kept in the place of `copie`, or in a place of its own. */
export const suivreCopie = (copie: Copie | null): void =>
  occuper(copie && { cle: copie.cle, texte: copie.texte })

/** The unsaved versions of a map that were left for later, newest first. */
export async function copiesLibres(id: string): Promise<Copie[]> {
  const occupees = await placesOccupees()
  return copiesDe(id).filter(({ cle }) => !occupees.includes(cle))
}

/** Those too that other windows work on. */
export const copiesDe = (id: string): Copie[] =>
  cles()
    .filter(cle => idDe(cle) === id)
    .map(copieSous)
    .filter(copie => copie !== null)
    .sort((a, b) => b.date - a.date)

/** What the open map no longer needs, since the project has it. Other versions of it stay. */
export function oublierSaCopie(): void {
  if (place) oublierCopie(place)
  occuper(null)
}

export function oublierCopie({ cle, texte }: Place): void {
  if (readStoredText(cle) === texte) writeStoredText(cle, null)
}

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
  const texte = readStoredText(cle)
  try {
    const lue = JSON.parse(texte ?? 'null')
    // A copy of old is the map alone.
    const { carte, base = null, lu = '', date = 0 } = lue?.carte ? lue : { carte: lue }
    checkFrame(carte)
    if (base) checkFrame(base)
    return { cle, texte, carte, base, lu, date }
  } catch {
    return null
  }
}
