// The record of a play-through, which outlives every page load, and the saves that are copies of it.
import type { Arrival, GameState, SaveSlot } from '../types'
import { CHAPTERS, chapterByNumber, STARTING_KITS } from './chapitres'
import { currentLocale, markForTranslation, translate } from './langue'
import { readStoredJson, writeStoredJson } from './stockage'

const FORMAT = 'vantorel-partie'
const CLE_PARTIE = 'vantorel.partie'
const CLE_SAUVEGARDES = 'vantorel.sauvegardes'

const ETOILE = markForTranslation(
  "L'étoile de shérif de Dada, en laiton : « SHERIFF — VODEZ IVADUV ». C'était celle de son père.",
)
const LIEU_AUTO = markForTranslation('Début du chapitre {n} — sauvegarde auto')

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

/** No name asks for nothing. */
export function hasItem(partie: GameState, name?: string | null): boolean {
  if (!name) return true
  const cherche = name.toLowerCase()
  return partie.objets.some(({ nom }) => nom.toLowerCase() === cherche)
}

// ------------------------------------------------------------------------------------------------- storage

const estPartie = (lu: unknown): lu is GameState => (lu as GameState | null)?.format === FORMAT

/** For the rest of this page load. */
export function disableSaving(): void {
  ecritures = false
}

export function loadCurrentGame(): GameState | null {
  const lu = readStoredJson(CLE_PARTIE, null)
  return estPartie(lu) ? lu : null
}

export function saveCurrentGame(partie: GameState): boolean {
  if (!ecritures) return true
  partie.maj = new Date().toISOString()
  return writeStoredJson(CLE_PARTIE, partie)
}

function sauvegardes(): SaveSlot[] {
  const lu = readStoredJson(CLE_SAUVEGARDES, [])
  return Array.isArray(lu) ? lu.filter(slot => estPartie(slot?.partie) && typeof slot.date === 'string') : []
}

/** Newest first. */
export function listSaves(): SaveSlot[] {
  return sauvegardes().sort((a, b) => (a.date < b.date ? 1 : a.date > b.date ? -1 : 0))
}

/** Over the slot with this id, or in a new one. Null when nothing was written. */
export function writeSave(
  state: GameState,
  lieu: string,
  position: Arrival,
  id: string | null = null,
): SaveSlot | null {
  if (!ecritures) return null
  const { chapitre, carte, temps } = state
  const slot: SaveSlot = {
    id: id ?? `s-${Date.now().toString(36)}`,
    date: new Date().toISOString(),
    chapitre,
    carte,
    lieu,
    temps,
    partie: { ...structuredClone(state), arrivee: { ...position, carte } },
  }
  const liste = sauvegardes()
  const place = liste.findIndex(autre => autre.id === slot.id)
  liste[place < 0 ? liste.length : place] = slot
  return writeStoredJson(CLE_SAUVEGARDES, liste) ? slot : null
}

export function deleteSave(id: string): boolean {
  const restent = sauvegardes().filter(slot => slot.id !== id)
  return ecritures && writeStoredJson(CLE_SAUVEGARDES, restent)
}

// -------------------------------------------------------------------------------------------------- labels

/** The place of the save at a chapter's start, as it is stored. */
export const autoSaveLabel = (n: number) => LIEU_AUTO.replace('{n}', String(n))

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
