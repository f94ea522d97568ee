// The record of a play-through, which outlives every page load, and the saves that are copies of it.
import { readStoredJson, readStoredText } from '../../shared/storage'
import type { Arrival, GameState, SaveSlot } from '../types'
import { CHAPTERS, chapterByNumber, STARTING_KITS } from './chapitres'
import { currentLocale, markForTranslation, translate } from './langue'
import { writeStoredJson } from './stockage'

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

/** Of this format, and with every field that the game reads in the kind that it expects. */
function estPartie(lu: unknown): lu is GameState {
  const partie = lu as GameState | null
  if (partie?.format !== FORMAT || !CHAPTERS.some(({ n }) => n === partie.chapitre)) return false
  const { carte, armes, objets, munitions, soins, temps, pris, morts, faits } = partie
  const listes = (table: unknown) => estTable(table) && Object.values(table).every(Array.isArray)
  return (
    typeof carte === 'string' &&
    [armes, objets].every(Array.isArray) &&
    objets.every(objet => typeof objet?.nom === 'string') &&
    [munitions, faits].every(estTable) &&
    [soins, temps, ...Object.values(munitions)].every(Number.isFinite) &&
    [pris, morts].every(listes)
  )
}

function estTable(lu: unknown): lu is object {
  return typeof lu === 'object' && lu !== null && !Array.isArray(lu)
}

function estSauvegarde(lu: unknown): lu is SaveSlot {
  const slot = lu as SaveSlot | null
  return estPartie(slot?.partie) && typeof slot.date === 'string'
}

/** Something is stored as the game or as a save, and can't be read. */
export function storageDamaged(): boolean {
  const liste = readStoredJson(CLE_SAUVEGARDES, null)
  const listeAbimee =
    readStoredText(CLE_SAUVEGARDES) !== null && !(Array.isArray(liste) && liste.every(estSauvegarde))
  return listeAbimee || (readStoredText(CLE_PARTIE) !== null && !loadCurrentGame())
}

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
  return Array.isArray(lu) ? lu.filter(estSauvegarde) : []
}

/** What the old list held that can't be read is not written over without a copy: a hand may still mend it. */
function ecrireSauvegardes(liste: SaveSlot[]): boolean {
  const ancien = readStoredText(CLE_SAUVEGARDES)
  const lisible = ancien === null || ancien === JSON.stringify(sauvegardes())
  return (
    (lisible || writeStoredJson(`${CLE_SAUVEGARDES}.abime`, ancien)) &&
    writeStoredJson(CLE_SAUVEGARDES, liste)
  )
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
  return ecrireSauvegardes(liste) ? slot : null
}

export function deleteSave(id: string): boolean {
  const restent = sauvegardes().filter(slot => slot.id !== id)
  return ecritures && ecrireSauvegardes(restent)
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
