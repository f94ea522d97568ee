// The browser's copy of the open map, and of every map left with unsaved changes: a reload loses nothing.
import { checkFrame } from '../../world/check-map'
import type { MapDocument } from '../../world/types'
import { flashMessage } from './dialogues'
import { etat } from './etat'

const COURANTE = 'vantorel.carte.courante'
const NON_ENREGISTREE = `${COURANTE}.dirty`
/** Which file of the project the open map came from, and that file's stamp. */
const ORIGINE = 'vantorel.carte.origine'
const DELAI = 400

/** Where this window keeps the unsaved version of a file, and what it last wrote there. */
const places = new Map<string, { cle: string; texte: string }>()

let minuterie: ReturnType<typeof setTimeout> | undefined
let echecDit = false

export function writeLocalCopy(): void {
  clearTimeout(minuterie)
  const { map, dirty, fileId, serverStamp } = etat
  const texte = JSON.stringify(map)
  try {
    localStorage.setItem(COURANTE, texte)
    localStorage.setItem(NON_ENREGISTREE, dirty ? map.id : '')
    localStorage.setItem(ORIGINE, JSON.stringify({ fileId, serverStamp }))
    if (dirty && cleDe(fileId) !== NON_ENREGISTREE) garderCopie(fileId, texte)
    echecDit = false
  } catch {
    if (!dirty || echecDit) return
    echecDit = true
    flashMessage(
      'Copie locale impossible (stockage du navigateur plein ?). Enregistre la carte pour ne rien perdre.',
    )
  }
}

/** Another window may have left its own unsaved version of the same file: that one stays, and this one lies beside it. */
function garderCopie(id: string, texte: string): void {
  const { cle, texte: avant } = places.get(id) ?? { cle: cleQuiTient(id, texte), texte }
  const presente = localStorage.getItem(cle)
  const libre = presente === null || presente === avant
  const place = libre ? cle : `${cleDe(id)}~${Date.now().toString(36)}`
  localStorage.setItem(place, texte)
  places.set(id, { cle: place, texte })
}

/** After a reload, this window's own copy is the one that says the same. */
const cleQuiTient = (id: string, texte: string): string =>
  Object.keys(localStorage).find(cle => cle.startsWith(cleDe(id)) && localStorage.getItem(cle) === texte) ??
  cleDe(id)

export function scheduleLocalCopy(): void {
  clearTimeout(minuterie)
  minuterie = setTimeout(writeLocalCopy, DELAI)
}

/** Puts the map of the last visit back into the state. */
export function reprendreVisite(): void {
  const carte = carteSous(COURANTE)
  etat.map = carte ?? etat.map
  etat.fileId = etat.map.id
  if (!carte) return
  etat.dirty = essayer(() => localStorage.getItem(NON_ENREGISTREE)) === carte.id
  const origine = essayer(() => JSON.parse(localStorage.getItem(ORIGINE) ?? ''))
  if (typeof origine?.fileId === 'string') etat.fileId = origine.fileId
  if (etat.dirty && typeof origine?.serverStamp === 'number') etat.serverStamp = origine.serverStamp
}

export const copieDe = (id: string): MapDocument | null => carteSous(placeDe(id))

/** What another window keeps of the same file isn't touched. */
export function oublierSaCopie(id: string): void {
  if (places.has(id)) oublierCopie(id)
}

export function oublierCopie(id: string): void {
  essayer(() => localStorage.removeItem(placeDe(id)))
  places.delete(id)
}

/** Without those that this window keeps beside another one's: their map offers them. */
export function idsDesCopies(): string[] {
  const cles = essayer(() => Object.keys(localStorage)) ?? []
  const aCote = [...places].filter(([id, { cle }]) => cle !== cleDe(id)).map(([, { cle }]) => cle)
  return cles
    .filter(cle => cle.startsWith(cleDe('')) && cle !== NON_ENREGISTREE && !aCote.includes(cle))
    .map(cle => cle.slice(cleDe('').length))
}

const placeDe = (id: string): string => places.get(id)?.cle ?? cleDe(id)

const cleDe = (id: string): string => `${COURANTE}.${id}`

function carteSous(cle: string): MapDocument | null {
  return essayer(() => {
    const carte: unknown = JSON.parse(localStorage.getItem(cle) ?? '')
    checkFrame(carte)
    return carte
  })
}

/** Storage may be refused, and what it holds may be damaged: both count as nothing there. */
function essayer<T>(lecture: () => T): T | null {
  try {
    return lecture()
  } catch {
    return null
  }
}
