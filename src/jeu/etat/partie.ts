// The record of a play-through, which outlives every page load, and the saves that are copies of it.
import { readStoredJson, readStoredText } from '../../shared/storage'
import type { Arrival, GameState, SaveSlot } from '../types'
import { CHAPTERS, chapterByNumber, STARTING_KITS } from './chapitres'
import { currentLocale, markForTranslation, translate } from './langue'
import { estTable, FORMAT, lirePartie, texte } from './lecture'
import { replaceDamaged, writeStoredJson } from './stockage'

export const CLE_PARTIE = 'vantorel.partie'
const CLE_SAUVEGARDES = 'vantorel.sauvegardes'

const ETOILE = markForTranslation(
  "L'étoile de shérif de Dada, en laiton : « SHERIFF — VODEZ IVADUV ». C'était celle de son père.",
)
const LIEU_AUTO = markForTranslation('Début du chapitre {n} — sauvegarde auto')

/** How the ids of automatic saves begin. */
const AUTO = 'auto-'

/** Seconds of play that are worth keeping. */
export const ENTAMEE = 5

let ecritures = true

export function newGame(): GameState {
  return {
    format: FORMAT,
    version: 1,
    creee: new Date().toISOString(),
    chapitre: 1,
    carte: CHAPTERS[0].carte,
    arrivee: null,
    armes: ['pistol'],
    munitions: { pistol: 15, shotgun: 0, rifle: 0 },
    soins: 0,
    objets: [{ nom: "Sheriff's Star", sorte: 'objet de quête', texte: ETOILE }],
    pris: {},
    morts: {},
    faits: {},
    temps: 0,
  }
}

export function gameAtChapter(n: number): GameState {
  const chapitre = chapterByNumber(n)
  const kit = STARTING_KITS[chapitre.n]
  const partie = newGame()
  partie.chapitre = chapitre.n
  partie.carte = chapitre.carte
  partie.armes = [...kit.armes]
  partie.munitions = { pistol: 0, shotgun: 0, rifle: 0, ...kit.munitions }
  partie.soins = kit.soins
  for (const [nom, sorte] of kit.objets) partie.objets.push({ nom, sorte, texte: '', carte: '' })
  for (const fait of kit.faits ?? []) partie.faits[fait] = true
  return partie
}

/** Its ending has been seen to the last: there is nothing to go on with. */
export const gameOver = ({ fin, finale }: GameState): boolean => !!fin && !finale

/** No name asks for nothing. */
export function hasItem(partie: GameState, name?: string | null): boolean {
  if (!name) return true
  const cherche = name.toLowerCase()
  return partie.objets.some(({ nom }) => nom.toLowerCase() === cherche)
}

// ------------------------------------------------------------------------------------------------- storage

/** What is stored as the current game can't be read. */
export function currentGameDamaged(): boolean {
  return readStoredText(CLE_PARTIE) !== null && !loadCurrentGame()
}

/** Something is stored as the game or as a save, and can't be read. */
export function storageDamaged(): boolean {
  return currentGameDamaged() || lireListe().abime !== null
}

/** For the rest of this page load. */
export function disableSaving(): void {
  ecritures = false
}

export function loadCurrentGame(): GameState | null {
  return lirePartie(readStoredJson(CLE_PARTIE, null))
}

export function saveCurrentGame(partie: GameState): boolean {
  if (!ecritures) return true
  partie.maj = new Date().toISOString()
  return currentGameDamaged()
    ? replaceDamaged(CLE_PARTIE, readStoredText(CLE_PARTIE)!, partie)
    : writeStoredJson(CLE_PARTIE, partie)
}

/** The saves that can be read, and the text of what can't: some of them, or a list that was cut short. */
function lireListe(): { saves: SaveSlot[]; abime: string | null } {
  const lu = readStoredJson(CLE_SAUVEGARDES, null)
  if (!Array.isArray(lu)) return { saves: [], abime: readStoredText(CLE_SAUVEGARDES) }
  const saves: SaveSlot[] = []
  const illisibles = lu.filter(slot => {
    const lisible = lireSauvegarde(slot, saves)
    if (lisible) saves.push(lisible)
    return !lisible
  })
  return { saves, abime: illisibles.length ? JSON.stringify(illisibles) : null }
}

function lireSauvegarde(lu: unknown, avant: readonly SaveSlot[]): SaveSlot | null {
  const partie = estTable(lu) ? lirePartie(lu.partie) : null
  if (!estTable(lu) || !partie) return null
  const { chapitre, carte, temps } = partie
  const date = texte(lu.date) ?? partie.maj ?? ''
  const id = idLibre(texte(lu.id) || 's', avant)
  return {
    id,
    date,
    chapitre,
    carte,
    lieu: texte(lu.lieu) ?? '',
    temps,
    partie: { ...partie, sauvegarde: id },
  }
}

/** Two saves with one id would be written over, and deleted, together. */
function idLibre(id: string, saves: readonly SaveSlot[]): string {
  return saves.some(slot => slot.id === id) ? idLibre(`${id}~`, saves) : id
}

function ecrireListe(liste: SaveSlot[], abime: string | null): boolean {
  return abime === null
    ? writeStoredJson(CLE_SAUVEGARDES, liste)
    : replaceDamaged(CLE_SAUVEGARDES, abime, liste)
}

/** Newest first. */
export function listSaves(): SaveSlot[] {
  return lireListe().saves.sort((a, b) => (a.date < b.date ? 1 : a.date > b.date ? -1 : 0))
}

/**
 * Where a game goes on after a death. Neither another play-through's saves count, nor later ones that it has left behind
 * by going back to an older.
 */
export function lastSave({ creee, sauvegarde }: GameState): SaveSlot | null {
  const siennes = listSaves().filter(({ partie }) => partie.creee === creee)
  return siennes.find(({ id }) => id === sauvegarde) ?? siennes[0] ?? null
}

/** What would be lost if another game took the place of this one. */
export function hasUnsaved(partie: GameState): boolean {
  const temps = lastSave(partie)?.temps ?? 0
  return !gameOver(partie) && Math.abs(partie.temps - temps) > ENTAMEE
}

/** Over the slot with this id, or in a new one. Null when nothing was written. */
export function writeSave(
  state: GameState,
  lieu: string,
  position: Arrival,
  id: string | null = null,
): SaveSlot | null {
  // What the player saves by hand is his: no automatic save may find it under its own id.
  const sien = id?.startsWith(AUTO) ? null : id
  return ecrireSauvegarde(state, lieu, position, sien ?? `s-${Date.now().toString(36)}`, id)
}

/** At the start of a chapter, over the one that this play-through made there before. */
export function writeAutoSave(state: GameState, position: Arrival): SaveSlot | null {
  const id = `${AUTO}ch${state.chapitre}-${state.creee}`
  return ecrireSauvegarde(state, LIEU_AUTO.replace('{n}', String(state.chapitre)), position, id, id)
}

function ecrireSauvegarde(
  state: GameState,
  lieu: string,
  position: Arrival,
  id: string,
  remplace: string | null,
): SaveSlot | null {
  if (!ecritures) return null
  const { chapitre, carte, temps } = state
  const { saves, abime } = lireListe()
  const place = saves.findIndex(autre => autre.id === remplace)
  const slot: SaveSlot = {
    id: id === remplace ? id : idLibre(id, saves),
    date: new Date().toISOString(),
    chapitre,
    carte,
    lieu,
    temps,
    partie: { ...structuredClone(state), arrivee: { ...position, carte } },
  }
  saves[place < 0 ? saves.length : place] = slot
  return ecrireListe(saves, abime) ? slot : null
}

export function deleteSave(id: string): boolean {
  const { saves, abime } = lireListe()
  const restent = saves.filter(slot => slot.id !== id)
  return ecritures && ecrireListe(restent, abime)
}

// -------------------------------------------------------------------------------------------------- labels

export function saveLabel({ lieu = '' }: Partial<SaveSlot>): string {
  const n = /^Début du chapitre (\d+) — sauvegarde auto$/.exec(lieu)?.[1]
  return n ? translate(LIEU_AUTO, { n }) : translate(lieu)
}

/** The two lines of a save's card in a list. */
export function saveLines(slot: SaveSlot): [title: string, detail: string] {
  const date = new Date(slot.date).toLocaleString(currentLocale(), { dateStyle: 'short', timeStyle: 'short' })
  return [
    `${chapterByNumber(slot.chapitre).nom} — ${saveLabel(slot)}`,
    `${date} · ${formatPlayTime(slot.temps)}`,
  ]
}

export function formatPlayTime(seconds: number): string {
  const deux = (n: number) => String(Math.floor(n)).padStart(2, '0')
  return `${Math.floor(seconds / 3600)}:${deux((seconds % 3600) / 60)}:${deux(seconds % 60)}`
}
