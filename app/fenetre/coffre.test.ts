import { existsSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { Coffre } from './coffre'

const dossier = mkdtempSync(join(tmpdir(), 'vantorel-coffre-'))
const fichier = join(dossier, 'coffre.json')
afterAll(() => rmSync(dossier, { recursive: true }))

const [PARTIE, SAUVES, OPTIONS] = ['vantorel.partie', 'vantorel.sauvegardes', 'vantorel.options']
const ecrire = (coffre: Coffre, cle: string, valeur: string | null) =>
  coffre.garder(JSON.stringify([cle, valeur]))
/** What a start puts into a browser that holds `entrees`. */
const rendu = (entrees: Record<string, string> = {}) =>
  Object.fromEntries(new Coffre(fichier).rendre(new Map(Object.entries(entrees))))

test.skipIf(!existsSync('/dev/full'))(
  'a full disk costs no save, and no old one comes back over a newer',
  () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const coffre = new Coffre(fichier)
    ecrire(coffre, PARTIE, 'chapitre 1')
    ecrire(coffre, SAUVES, 'liste 1')
    ecrire(coffre, 'autre', 'x')
    expect(rendu({ [PARTIE]: 'vieille' })).toEqual({ [PARTIE]: 'chapitre 1', [SAUVES]: 'liste 1' })

    const disquePlein = () => symlinkSync('/dev/full', `${fichier}.tmp`)
    disquePlein()
    ecrire(coffre, PARTIE, 'chapitre 2')
    expect(rendu()).toEqual({ [PARTIE]: 'chapitre 1', [SAUVES]: 'liste 1' })
    expect(rendu({ [PARTIE]: 'chapitre 2' })).toEqual({ [SAUVES]: 'liste 1' })

    // The next start, and its first write: the copy is whole again, with what the browser had.
    const suivant = new Coffre(fichier)
    suivant.rendre(new Map([[PARTIE, 'chapitre 2']]))
    ecrire(suivant, OPTIONS, 'fr')
    expect(rendu()).toEqual({ [PARTIE]: 'chapitre 2', [SAUVES]: 'liste 1', [OPTIONS]: 'fr' })
  },
)
