import { existsSync, mkdtempSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { Coffre } from './coffre'

vi.mock('node:fs', async original => {
  const fs = await original<typeof import('node:fs')>()
  return { ...fs, renameSync: vi.fn(fs.renameSync) }
})

const dossier = mkdtempSync(join(tmpdir(), 'vantorel-coffre-'))
const fichier = join(dossier, 'coffre.json')
beforeEach(() => rmSync(fichier, { force: true }))
afterAll(() => rmSync(dossier, { recursive: true }))

const [PARTIE, SAUVES, OPTIONS] = ['vantorel.partie', 'vantorel.sauvegardes', 'vantorel.options']
const ecrire = (coffre: Coffre, cle: string, valeur: string | null) =>
  coffre.garder(JSON.stringify([cle, valeur]))
/** What a start puts into a browser that holds `entrees`. */
const rendu = (entrees: Record<string, string> = {}) =>
  Object.fromEntries(new Coffre(fichier).rendre(new Map(Object.entries(entrees))))

const partie = (jour: number) => JSON.stringify({ maj: `2001-01-0${jour}` })
/** Saves by name, each with the day on which it was made. */
const saves = (jours: Record<string, number>) =>
  JSON.stringify(Object.entries(jours).map(([id, jour]) => ({ id, date: `2001-01-0${jour}` })))

test.each([
  ['a crash cost the browser the latest', PARTIE, partie(2), partie(1), partie(2)],
  ['a crash cost the copy the latest', PARTIE, partie(1), partie(2), undefined],
  ['each lacks a save', SAUVES, saves({ a: 1, b: 2 }), saves({ a: 1, c: 3 }), saves({ a: 1, b: 2, c: 3 })],
  ['each lacks a newer one', SAUVES, saves({ a: 4, b: 2 }), saves({ a: 1, b: 3 }), saves({ a: 4, b: 3 })],
  ['the copy is damaged', SAUVES, '[{', saves({ a: 1 }), undefined],
  ["the browser's is damaged", SAUVES, saves({ a: 1 }), '[{', saves({ a: 1 })],
  ['settings bear no date', OPTIONS, '"fr"', '"en"', '"fr"'],
])('%s', (_, cle, copie, entree, attendu) => {
  ecrire(new Coffre(fichier), cle, copie)
  expect(rendu({ [cle]: entree })[cle]).toBe(attendu)
})

test.skipIf(!existsSync('/dev/full'))(
  'a full disk costs no save, and no old one comes back over a newer',
  () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const coffre = new Coffre(fichier)
    ecrire(coffre, PARTIE, partie(2))
    ecrire(coffre, SAUVES, saves({ a: 2 }))
    ecrire(coffre, OPTIONS, '"fr"')
    ecrire(coffre, 'autre', 'x')

    const disquePlein = () => symlinkSync('/dev/full', `${fichier}.tmp`)
    disquePlein()
    ecrire(coffre, PARTIE, partie(3))
    expect(rendu()).toEqual({ [PARTIE]: partie(2), [SAUVES]: saves({ a: 2 }), [OPTIONS]: '"fr"' })
    const garde = { [PARTIE]: partie(3), [SAUVES]: saves({ b: 1 }), [OPTIONS]: '"en"' }
    expect(rendu(garde)).toEqual({ [SAUVES]: saves({ b: 1, a: 2 }) })

    // The next start, and its first write: the copy is whole again, with what the browser had.
    const suivant = new Coffre(fichier)
    suivant.rendre(new Map([[PARTIE, partie(3)]]))
    ecrire(suivant, OPTIONS, '"en"')
    expect(rendu()).toEqual({ [PARTIE]: partie(3), [SAUVES]: saves({ a: 2 }), [OPTIONS]: '"en"' })
  },
)

test('a save waits for the scanner that holds its file', () => {
  for (const code of ['EPERM', 'EBUSY'])
    vi.mocked(renameSync).mockImplementationOnce(() => {
      throw Object.assign(new Error(code), { code })
    })
  ecrire(new Coffre(fichier), PARTIE, partie(1))
  expect(rendu()).toEqual({ [PARTIE]: partie(1) })
})
