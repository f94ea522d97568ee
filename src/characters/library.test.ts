// The library over a browser's storage that refuses, and a project that answers.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDefaultSpec } from './spec'
import type { CharacterSpec } from './types'

/**
 * Starts from a new default man on each call, so two sheets differ in little but id and name.
 */
const personne = (id: string, name = id): CharacterSpec => ({ ...createDefaultSpec('male'), id, name })

/** The project's sheets, by id. */
let projet: Map<string, CharacterSpec>
/** Characters that the storage takes; none at all where it is blocked. */
let place: number
/**
 * Null as long as nothing has been saved, which is what a real storage answers for an unknown key.
 */
let stocke: string | null

beforeEach(() => {
  // The library keeps in a module variable what it couldn't store. Without the reset, one test's
  // people would turn up in the next.
  vi.resetModules()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  projet = new Map([personne('KZV-1'), personne('KZV-2')].map(spec => [spec.id, spec]))
  place = Infinity
  stocke = null
  vi.stubGlobal('localStorage', {
    getItem() {
      // No room at all stands for a blocked storage, where even reading throws; a full one can
      // still be read.
      if (!place) throw new Error('SecurityError')
      return stocke
    },
    setItem(_cle: string, texte: string) {
      // The length of the new text alone is compared, as it replaces the old. A shorter text
      // therefore fits into a full storage.
      if (texte.length > place) throw new Error('QuotaExceededError')
      stocke = texte
    },
  })
  vi.stubGlobal('fetch', async (_adresse: string, { method, body }: RequestInit) => {
    // The library's read passes no method, so anything but a PUT gets the whole list.
    if (method !== 'PUT')
      return Response.json([...projet.values()].map(spec => ({ spec, dossier: 'personnages' })))
    // Parsing the body makes a copy, as a real server would have, so the project's sheet shares
    // nothing with the test's.
    const spec = JSON.parse(body as string)
    projet.set(spec.id, spec)
    return Response.json({ file: `personnages/${spec.id}.json` })
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

// Each row gives a name, the room before the first sync, and what happens after it.
test.each([
  ['blocked', 0, () => {}],
  [
    'full',
    Infinity,
    () => {
      // Leaves exactly the room in use: the same text still fits, one character more doesn't.
      place = stocke!.length
    },
  ],
])("with a storage that is %s, only the project's people can be saved", async (_, libre, remplir) => {
  const bibliotheque = await import('./library')
  const { findCharacter, listCharacters, saveCharacter, writeProjectCharacter } = bibliotheque
  const noms = () => listCharacters().map(({ spec }) => spec.name)
  place = libre
  // Counts 2 in both cases: with blocked storage the sheets are held in memory instead.
  expect(await bibliotheque.syncProjectCharacters()).toBe(2)
  remplir()
  expect(noms()).toEqual(['KZV-1', 'KZV-2'])

  // The first round moves Ada into memory, as the longer name doesn't fit. The second finds her
  // there already and must replace her, not add another.
  for (const name of ['Ada la première', 'Ada la toute première']) {
    const ada = { ...personne('KZV-1', name), updated: new Date().toISOString() }
    expect(saveCharacter(ada, null)).toBe(false)
    expect(findCharacter('KZV-1')?.projet).toBe('personnages')
    // The refused save left the library's mark alone, so it still matches the project's sheet.
    expect(await bibliotheque.changedInProject('KZV-1')).toBeNull()
    await writeProjectCharacter(ada)
    expect(noms()).toEqual([name, 'KZV-2'])
  }
  expect(saveCharacter(personne('BEA'), null)).toBe(false)
  expect(bibliotheque.importCharacters([personne('BEA')])).toBe(0)
  expect(noms()).toHaveLength(2)
  // Has to take her out of memory as well as out of the store, or the list would bring her back.
  bibliotheque.deleteCharacter('KZV-1')
  expect(noms()).toEqual(['KZV-2'])
})

test('what the project has replaces an older one that the browser keeps, also when there is no room for it', async () => {
  // A new visit to the page: what was in memory is gone, while `stocke` stays.
  const visite = () => {
    vi.resetModules()
    return import('./library')
  }
  // The second sheet is a day younger and has the longer name, which is what keeps it out of the
  // full storage.
  const [avant, apres] = ['Ada', 'Ada la toute première'].map((name, i) => ({
    ...personne('KZV-1', name),
    updated: `2026-01-0${i + 1}`,
  }))
  let bibliotheque = await visite()
  const noms = () => bibliotheque.listCharacters().map(({ spec }) => spec.name)
  await bibliotheque.syncProjectCharacters()
  expect(bibliotheque.saveCharacter(avant, null)).toBe(true)
  place = stocke!.length
  expect(bibliotheque.saveCharacter(apres, null)).toBe(false)
  await bibliotheque.writeProjectCharacter(apres)
  // The newer sheet is in memory and covers the stored one. The write also shortened the stored
  // entry by its `local` mark, so that this change did fit.
  expect([noms()[0], await bibliotheque.changedInProject('KZV-1')]).toEqual([apres.name, null])

  bibliotheque = await visite()
  // After the reload just the older sheet is left, and its mark differs from the project's.
  expect([noms()[0], await bibliotheque.changedInProject('KZV-1')]).toEqual([avant.name, apres])
  place = Infinity
  // The stored entry is no longer marked as local, so with room again the project's sheet may
  // replace it.
  await bibliotheque.syncProjectCharacters()
  expect(noms()[0]).toBe(apres.name)
})

test('what is saved while the project answers for an earlier save is still to be written', async () => {
  const { listCharacters, saveCharacter, syncProjectCharacters, writeProjectCharacter } = await import(
    './library'
  )
  await syncProjectCharacters()
  const [avant, apres] = [1, 2].map(i => ({ ...personne('KZV-1', `Ada ${i}`), updated: `2026-01-0${i}` }))
  saveCharacter(avant, null)
  // Not awaited: the second save has to happen while this write is still under way.
  const ecriture = writeProjectCharacter(avant)
  saveCharacter(apres, null)
  await ecriture
  // The project has Ada 1 now. The sync would bring her back if the answer to the first write had
  // cleared the mark of the second save.
  await syncProjectCharacters()
  expect(listCharacters()[0].spec.name).toBe('Ada 2')
})
