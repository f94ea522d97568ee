// The life of the open map: taken onto the canvas, changed, undone, marked as saved.
import { checkFrame } from '../../world/check-map'
import type { MapDocument } from '../../world/types'
import { chemin, lire } from '../client'
import { oublierSaCopie, scheduleLocalCopy, writeLocalCopy } from './copie-locale'
import { flashMessage } from './dialogues'
import { annoncer, estInterieur, etat, perime, requestRedraw, selection } from './etat'
import { cadrer } from './toile/vue'

const PAS_GARDES = 120

/** Called just before every change. */
export const snapshotMap = (): void => commitChange(true)

/** Without a snapshot: for an edit that goes on, and took its own when it began. */
export function commitChange(avecInstantane = true): void {
  if (avecInstantane) {
    etat.undo.push(JSON.stringify(etat.map))
    if (etat.undo.length > PAS_GARDES) etat.undo.shift()
    etat.redo.length = 0
  }
  etat.dirty = true
  perime.terrain = true
  scheduleLocalCopy()
  requestRedraw()
  // The change itself follows this call.
  queueMicrotask(() => annoncer('statut'))
}

export const undoMap = (): void => revenir(etat.undo, etat.redo)
export const redoMap = (): void => revenir(etat.redo, etat.undo)

function revenir(depuis: string[], vers: string[]): void {
  const texte = depuis.pop()
  if (texte === undefined) return
  vers.push(JSON.stringify(etat.map))
  etat.map = JSON.parse(texte)
  etat.dirty = texte !== etat.savedText
  if (!etat.dirty) oublierSaCopie(etat.fileId)
  showMap(false)
}

/** The project now holds `texte`, stamped `date`. What was edited since it left stays unsaved. */
export function markSaved(texte: string, date: number | null): void {
  etat.savedText = texte
  etat.serverStamp = date
  etat.dirty = JSON.stringify(etat.map) !== texte
  writeLocalCopy()
  annoncer('statut')
}

interface Arrivee {
  /** Whether the project lacks this version. */
  dirty?: boolean
  date?: number | null
  recentrer?: boolean
  fileId?: string
}

/** Another document takes the canvas, with a history of its own. */
export function prendreCarte(
  carte: MapDocument,
  { dirty = false, date = null, recentrer = true, fileId = carte.id }: Arrivee = {},
): void {
  if (etat.dirty) writeLocalCopy()
  if (fileId !== etat.fileId) etat.savedAt = null
  etat.opening++
  etat.map = carte
  etat.fileId = fileId
  etat.dirty = dirty
  etat.savedText = dirty ? null : JSON.stringify(carte)
  etat.serverStamp = date
  etat.undo = []
  etat.redo = []
  etat.base = etat.draw = null
  showMap(recentrer)
}

export function showMap(recentrer: boolean): void {
  const { floors, evenement } = etat.map
  perime.terrain = true
  etat.drag = null
  if (estInterieur() && !floors?.some(etage => etage.id === etat.floor)) etat.floor = floors?.[0]?.id ?? 'f0'
  if (recentrer) cadrer()
  if (!selection()) etat.sel = null
  if (recentrer || etat.base?.id !== evenement?.base) void loadBaseMap()
  requestRedraw()
  annoncer('carte')
  writeLocalCopy()
}

export async function loadBaseMap(): Promise<void> {
  const id = etat.map.evenement?.base
  if (!id) {
    etat.base = null
    return
  }
  const base = await lireCarte(id).catch(() => null)
  if (etat.map.evenement?.base !== id) return
  etat.base = base
  if (!base) flashMessage(`Carte de base « ${id} » introuvable`)
  requestRedraw()
  annoncer('panneau')
}

/** The loaded base of the open event, fetched if need be. */
export async function exigerBase(): Promise<MapDocument> {
  const id = etat.map.evenement?.base
  if (etat.base?.id !== id) await loadBaseMap()
  if (!etat.base || etat.base.id !== id) throw new Error('carte de base introuvable')
  return etat.base
}

/** With all its items, damaged ones too: saving must not drop what somebody may want to mend. */
export async function lireCarte(id: string): Promise<MapDocument> {
  const carte = await lire(chemin('cartes', id))
  checkFrame(carte)
  return carte
}
