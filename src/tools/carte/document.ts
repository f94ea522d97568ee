// The life of the open map: taken onto the canvas, changed, undone, marked as saved.
import { checkFrame } from '../../world/check-map'
import type { MapDocument } from '../../world/types'
import { chemin, lire } from '../client'
import { estSaisie, parId } from '../elements'
import type { MapVersion } from '../serveur/types'
import { type Copie, oublierSaCopie, scheduleLocalCopy, suivreCopie, writeLocalCopy } from './copie-locale'
import { flashMessage } from './dialogues'
import { annoncer, estInterieur, etat, perime, requestRedraw, selection } from './etat'
import { cadrer } from './toile/vue'

const PAS_GARDES = 120
/** Milliseconds after the last key or click for which somebody counts as typing. */
const SAISIE = 15_000

let dernierGeste = Number.NEGATIVE_INFINITY

/** Called just before every change. */
export const snapshotMap = (): void => commitChange(true)

/** Without a snapshot: for an edit that goes on, and took its own when it began. */
export function commitChange(avecInstantane = true): void {
  if (avecInstantane) {
    if (!etat.undo.length) etat.avant = null
    etat.undo.push(JSON.stringify(etat.map))
    if (etat.undo.length > PAS_GARDES) {
      etat.undo.shift()
      etat.avant = null
    }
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
  const premierPas = etat.undo.length === (vers === etat.undo ? 1 : 0)
  if (premierPas && etat.avant) {
    const { lu, base, serverStamp } = etat
    // The next poll then sees whose work this leaves out, and says so.
    Object.assign(etat, etat.avant, { avant: { lu, base, serverStamp }, warnedStamp: null })
  }
  etat.map = JSON.parse(texte)
  etat.dirty = texte !== etat.savedText
  if (!etat.dirty) oublierSaCopie()
  showMap(false)
}

/** The project now holds `texte`, in a file stamped `date` and marked `lu`. What was edited since stays unsaved. */
export function markSaved(texte: string, date: number | null, lu: string): void {
  etat.savedText = texte
  etat.serverStamp = date
  etat.lu = lu
  // Another's version that he can undo to has been replaced knowingly.
  if (etat.undo.length && etat.avant) Object.assign(etat.avant, { lu, serverStamp: date })
  etat.dirty = JSON.stringify(etat.map) !== texte
  writeLocalCopy()
  annoncer('statut')
}

/** The project no longer holds the open map, though this window had saved it. */
export function markLost(): void {
  etat.savedText = null
  etat.dirty = true
  writeLocalCopy()
  annoncer('statut')
}

/** Whether somebody types in a field: the next key is meant for it, and for nothing on the canvas. */
export const saisieEnCours = (): boolean => estSaisie(document.activeElement)

/** Hears of every key and click. */
export function noterGeste(): void {
  dernierGeste = performance.now()
}

/** Whether another version would change a text under its author's fingers, though nothing may be unsaved. */
export const estOccupe = (): boolean => saisieEnCours() && performance.now() - dernierGeste < SAISIE

/**
 * Whether `carte` says something else of the item, or of the map's settings, in whose fields his cursor is: what he
 * has saved there may be nowhere else by now.
 */
export function changeSonChamp(carte: MapDocument): boolean {
  const sujet = ({ items, terrain, ...reglages }: MapDocument) =>
    JSON.stringify(items.find(({ id }) => id === etat.sel) ?? reglages)
  const dansLePanneau = saisieEnCours() && parId('panneau').contains(document.activeElement)
  return dansLePanneau && sujet(carte) !== sujet(etat.map)
}

interface Arrivee {
  date?: number | null
  recentrer?: boolean
  fileId?: string
  /** The kept version that is taken up again. */
  copie?: Copie | null
  /** Whether the project lacks this version. */
  dirty?: boolean
}

/** Another document takes the canvas, with a history of its own. */
export function prendreCarte(
  { carte, base, lu }: MapVersion,
  { date = null, recentrer = true, fileId = carte.id, copie = null, dirty = copie !== null }: Arrivee = {},
): void {
  if (etat.dirty) writeLocalCopy()
  if (fileId !== etat.fileId) {
    etat.savedAt = null
    // His field goes: the next keys must not change an item that happens to bear the same id.
    if (saisieEnCours()) etat.sel = null
  }
  etat.opening++
  etat.map = carte
  etat.fileId = fileId
  etat.dirty = dirty
  etat.savedText = dirty ? null : JSON.stringify(carte)
  etat.serverStamp = date
  etat.lu = lu
  etat.base = base
  etat.undo = []
  etat.redo = []
  etat.avant = null
  etat.draw = null
  suivreCopie(copie)
  showMap(recentrer)
}

/**
 * The open map, of which nothing is unsaved, as somebody else has saved it. Whoever draws a shape goes on with it, and
 * what was undone can be done again.
 */
export function suivreProjet(version: MapVersion, date: number): void {
  const { draw, redo, undo, lu, base, serverStamp } = etat
  const avant = (!undo.length && etat.avant) || { lu, base, serverStamp }
  prendreCarte(version, { date, recentrer: false })
  Object.assign(etat, { draw, redo, avant })
}

export function showMap(recentrer: boolean): void {
  const { floors, evenement } = etat.map
  perime.terrain = true
  etat.drag = null
  if (estInterieur() && !floors?.some(etage => etage.id === etat.floor)) etat.floor = floors?.[0]?.id ?? 'f0'
  if (recentrer) cadrer()
  if (!selection()) etat.sel = null
  if (etat.base?.id !== evenement?.base) void loadBaseMap()
  requestRedraw()
  annoncer('carte')
  writeLocalCopy()
}

/** For an event that came without its base. */
export async function loadBaseMap(): Promise<void> {
  const id = etat.map.evenement?.base
  if (!id) {
    etat.base = null
    return
  }
  const base = await lireVersion(id).catch(() => null)
  if (etat.map.evenement?.base !== id || etat.base?.id === id) return
  etat.base = base?.carte ?? null
  if (!base) flashMessage(`Carte de base « ${id} » introuvable`)
  requestRedraw()
  if (!saisieEnCours()) annoncer('panneau')
}

/** The loaded base of the open event, fetched if need be. */
export async function exigerBase(): Promise<MapDocument> {
  const id = etat.map.evenement?.base
  if (etat.base?.id !== id) await loadBaseMap()
  if (!etat.base || etat.base.id !== id) throw new Error('carte de base introuvable')
  return etat.base
}

/** With all its items, damaged ones too: saving must not drop what somebody may want to mend. */
export async function lireVersion(id: string): Promise<MapVersion> {
  const version = await lire<MapVersion>(`${chemin('cartes', id)}?edition=1`)
  checkFrame(version.carte)
  return version
}

/** Whether the open event, if it is one, was applied to the base that the project has. */
export const memeBase = ({ base }: MapVersion): boolean => JSON.stringify(base) === JSON.stringify(etat.base)

/** A map that the project hasn't seen yet. */
export const inedite = (carte: MapDocument): MapVersion => ({ carte, base: null, lu: '' })
