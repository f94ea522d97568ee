/*
 * Checks that the furniture catalogue keeps its size and order, and that everything in it can be
 * built. The second test wraps each builder in a spy, registers them, then furnishes one large
 * room and looks at the console and at the spies' results.
 */
import { expect, test, vi } from 'vitest'
import { buildInterior } from '../../world/interior'
import { setRenderMode } from '../../world/models/catalog'
import { registerHooks, registerModels } from '../../world/registre'
import { salleDEssai } from '../dev/salle-essai'
import { SALON_PASSES } from '../salon'
import { INTERIOR_MODELS, INTERIOR_PASSES } from '.'

/** The kinds that have more than one. */
// biome-ignore format: a table
const VARIANTS: Record<string, number> = {
  table: 6, chaise: 3, canapé: 2, fauteuil: 2, lit: 3, chevalet: 8, tableau: 18, graffiti: 6, symbole: 2,
  'tête de cerf': 4, armoire: 2, plante: 3, casseroles: 2, bocaux: 2, crochets: 2, vaisselle: 2, 'plan de travail': 4,
  cheminée: 3, bibliothèque: 4, tapis: 3, lustre: 2, sang: 3, caisses: 3, tonneau: 4, 'tas de bois': 2, seau: 2,
  outils: 3, bidons: 2, casier: 2, cocon: 3, racines: 2, creux: 2,
}
const KEYS = Object.keys(INTERIOR_MODELS)

test('the catalogue holds 64 kinds, from the table to the roots', () => {
  expect([KEYS.length, KEYS[0], KEYS.at(-1)]).toEqual([64, 'furniture/table', 'furniture/racines'])
})

test('a room with every kind in every variant builds without a warning', () => {
  const builders = Object.fromEntries(KEYS.map(key => [key, vi.fn(INTERIOR_MODELS[key])]))
  registerModels(builders)
  registerHooks({ ...INTERIOR_PASSES, ...SALON_PASSES })
  setRenderMode('final')
  // A kind missing from the table above counts as one variant. Twelve stand in a row, 4 apart:
  // item 13 is at (7, 7). A twelfth row still fits at y = 47 in a room of 50, a thirteenth would
  // not.
  const objets = KEYS.map(key => key.replace('furniture/', ''))
    .flatMap(kind => Array.from({ length: VARIANTS[kind] ?? 1 }, (_, variant) => ({ kind, variant })))
    .map((item, i) => ({ ...item, x: 3 + 4 * (i % 12), y: 3 + 4 * Math.floor(i / 12) }))
  const [warn, error] = [vi.spyOn(console, 'warn'), vi.spyOn(console, 'error')]

  buildInterior(salleDEssai({ taille: [50, 50], hauteur: 5.2, objets }))

  expect([...warn.mock.calls, ...error.mock.calls]).toEqual([])
  // One result for each object, so a builder that threw, was skipped or ran twice fails the test
  // even if the console stayed quiet.
  const built = Object.values(builders).flatMap(({ mock }) => mock.results)
  expect(built.map(({ type }) => type)).toEqual(objets.map(() => 'return'))
})
