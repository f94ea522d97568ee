// The sheets that the authoring tools know: those saved in this browser, together with those of the
// project's files.
import { downloadBlob } from '../shared/download'
import { hashStr } from '../shared/random'
import { normalizeSpec } from './spec'
import type { CharacterSpec } from './types'

const STORE = 'vantorel.characters.v1'
/** A store that can't be read is kept here before the next save replaces it. */
const DAMAGED = 'vantorel.characters.v1.abime'

type ProjectFolder = 'personnages' | 'players'

export interface LibraryEntry {
  spec: CharacterSpec
  /** A picture as a data URL. */
  thumb: string | null
  savedAt: string
  /** The folder of the project's file that this entry mirrors. */
  projet?: ProjectFolder
  /** Saved or imported in this browser, and not written to the project since. */
  local?: true
  /** Mark of the project's sheet that this one began as. */
  fichier?: string
}

export interface ProjectCharacter {
  spec: CharacterSpec
  file: string
  dossier: ProjectFolder
}

/** What the project has and the browser couldn't store. */
let unstored: LibraryEntry[] = []

export function listCharacters(): LibraryEntry[] {
  const entries = storedCharacters()
  for (const entry of unstored) {
    const at = entries.findIndex(({ spec }) => spec.id === entry.spec.id)
    if (at < 0) entries.push(entry)
    else if (entries[at].savedAt < entry.savedAt) entries[at] = entry
  }
  return entries
}

export function findCharacter(id: string): LibraryEntry | null {
  return listCharacters().find(entry => entry.spec.id === id) ?? null
}

/** True when stored. A new person goes first, a known one keeps his place. */
export function saveCharacter(spec: CharacterSpec, thumb: string | null): boolean {
  const entries = storedCharacters()
  const at = entries.findIndex(entry => entry.spec.id === spec.id)
  const { projet, fichier } = findCharacter(spec.id) ?? {}
  const savedAt = new Date().toISOString()
  const entry: LibraryEntry = {
    spec: structuredClone(spec),
    thumb,
    savedAt,
    local: true,
    ...(projet && { projet }),
    ...(fichier && { fichier }),
  }
  if (at < 0) entries.unshift(entry)
  else entries[at] = entry
  return store(entries)
}

export function deleteCharacter(id: string): boolean {
  const others = ({ spec }: LibraryEntry) => spec.id !== id
  unstored = unstored.filter(others)
  return store(storedCharacters().filter(others))
}

/**
 * Brings the project's sheets into the library. Returns how many; 0 when they can't be had or kept. What was saved
 * here and never reached the project stays as it is.
 */
export async function syncProjectCharacters(): Promise<number> {
  const characters = await projectCharacters()
  const entries = storedCharacters()
  for (const { spec: sheet, dossier } of characters) {
    const spec = normalizeSpec(sheet)
    const known = entries.find(entry => entry.spec.id === spec.id)
    if (known?.local) known.projet = dossier
    else {
      const savedAt = spec.updated || new Date().toISOString()
      place(entries, { spec, savedAt, projet: dossier, fichier: sheetMark(spec) })
    }
  }
  if (readStore() === undefined) unstored = entries
  else if (!characters.length || !store(entries)) return 0
  return characters.length
}

/** The project's sheet of that id, if somebody has changed it since the library's began. */
export async function changedInProject(id: string): Promise<CharacterSpec | null> {
  const theirs = (await projectCharacters()).findLast(({ spec }) => spec.id === id)?.spec
  return theirs && sheetMark(theirs) !== findCharacter(id)?.fichier ? theirs : null
}

async function projectCharacters(): Promise<ProjectCharacter[]> {
  try {
    const reply = await fetch('./api/personnages', { cache: 'no-store' })
    return reply.ok ? await reply.json() : []
  } catch {
    return []
  }
}

/** The same for sheets that say the same of a person, whenever they were saved: many files bear no date. */
export const sheetMark = (sheet: unknown): string =>
  `${hashStr(JSON.stringify({ ...normalizeSpec(sheet), created: null, updated: null }))}`

/** Writes a sheet back to its file in the project, and returns that file's name. */
export async function writeProjectCharacter(spec: CharacterSpec): Promise<string> {
  const reply = await fetch(`./api/personnages/${encodeURIComponent(spec.id)}`, {
    method: 'PUT',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(spec),
  })
  if (!reply.ok) throw new Error(await reply.text())
  noteWritten(spec)
  return (await reply.json()).file
}

/** The project has this sheet now: the library's is the same, or an older one where the browser couldn't store it. */
function noteWritten(spec: CharacterSpec): void {
  const known = findCharacter(spec.id)
  if (!known) return
  const { local, ...before } = known
  const fichier = sheetMark(spec)
  // Saved again while the project answered, it waits for a write of its own.
  const later = local && (known.spec.updated ?? '') > (spec.updated ?? '')
  const entry = later
    ? { ...known, fichier }
    : { ...before, spec: structuredClone(spec), savedAt: new Date().toISOString(), fichier }
  const entries = storedCharacters()
  place(entries, entry)
  if (store(entries) || later) return
  place(unstored, entry)
  // The older one stays in the store, and follows the project again once there is room.
  if (local) {
    place(entries, before)
    store(entries)
  }
}

/** Returns how many sheets are now in the library: 0 when they couldn't be stored. */
export function importCharacters(sheets: unknown[]): number {
  const entries = storedCharacters()
  for (const sheet of sheets) {
    place(entries, { spec: normalizeSpec(sheet), savedAt: new Date().toISOString(), local: true })
  }
  return store(entries) ? sheets.length : 0
}

/** Offers text or a blob as a download. */
export function downloadFile(name: string, data: Blob | string, type = 'application/json'): void {
  downloadBlob(typeof data === 'string' ? new Blob([data], { type }) : data, name, 2000)
}

/** The stem of a file name: "Émile Côté" gives "Emile_Cote". */
export function safeFileName(name: string): string {
  return (name || 'personnage')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^A-Za-z0-9_-]+/g, '_')
    .slice(0, 40)
}

/** The sheets in a file: an export of the library, a list, or one sheet. */
export async function parseCharacterFile(file: { text(): Promise<string> }): Promise<unknown[]> {
  const content = JSON.parse(await file.text())
  const sheets = Array.isArray(content)
    ? content.map(element => element?.spec ?? element)
    : Array.isArray(content?.characters)
      ? content.characters
      : [content]
  if (!sheets.every(isSheet)) throw new Error('Format de fichier non reconnu')
  return sheets
}

const isSheet = (value?: Partial<CharacterSpec> | null): boolean => Boolean(value?.body || value?.outfit)

/** Replaces the entry with the same id, keeping its picture, or goes last. */
function place(entries: LibraryEntry[], entry: Omit<LibraryEntry, 'thumb'>): void {
  const at = entries.findIndex(known => known.spec.id === entry.spec.id)
  const { spec, ...rest } = entry
  const placed = { spec, thumb: entries[at]?.thumb ?? null, ...rest }
  if (at < 0) entries.push(placed)
  else entries[at] = placed
}

/** Every entry that has a sheet with an id; none when the store is empty or damaged. */
function storedCharacters(): LibraryEntry[] {
  const entries = readStore()
  return Array.isArray(entries) ? entries.filter(entry => entry?.spec?.id) : []
}

/** What is stored: null when that is damaged, undefined where storage is blocked. */
function readStore(): unknown {
  let text: string | null
  try {
    text = localStorage.getItem(STORE)
  } catch {
    return undefined
  }
  try {
    return JSON.parse(text ?? '[]')
  } catch {
    return null
  }
}

function store(entries: LibraryEntry[]): boolean {
  try {
    if (!Array.isArray(readStore())) {
      const damaged = localStorage.getItem(STORE)
      if (damaged) localStorage.setItem(DAMAGED, damaged)
    }
    localStorage.setItem(STORE, JSON.stringify(entries))
    return true
  } catch (error) {
    console.warn('Sauvegarde impossible', error)
    return false
  }
}
