// The browser's copy of the open map, and of every map left with unsaved changes: a reload loses nothing.
import { checkFrame } from '../../world/check-map'
import type { MapDocument } from '../../world/types'
import { raison } from '../client'
import { flashMessage } from './dialogues'
import { etat } from './etat'

const COURANTE = 'vantorel.carte.courante'
const NON_ENREGISTREE = `${COURANTE}.dirty`
/** Which file of the project the open map came from, and that file's stamp. */
const ORIGINE = 'vantorel.carte.origine'
const DELAI = 400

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
    if (dirty && cleDe(fileId) !== NON_ENREGISTREE) localStorage.setItem(cleDe(fileId), texte)
    echecDit = false
  } catch (erreur) {
    if (!dirty || echecDit) return
    echecDit = true
    flashMessage(`Copie locale impossible : ${raison(erreur)}. Enregistre la carte pour ne rien perdre.`)
  }
}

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

export const copieDe = (id: string): MapDocument | null => carteSous(cleDe(id))

export const oublierCopie = (id: string): void => void essayer(() => localStorage.removeItem(cleDe(id)))

export function idsDesCopies(): string[] {
  const cles = essayer(() => Object.keys(localStorage)) ?? []
  return cles
    .filter(cle => cle.startsWith(cleDe('')) && cle !== NON_ENREGISTREE)
    .map(cle => cle.slice(cleDe('').length))
}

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
