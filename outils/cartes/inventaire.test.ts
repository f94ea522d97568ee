// What was modelled is shown to the player somewhere, and he is shown nothing that wasn't.
import { expect, test } from 'vitest'
import { STARTING_KITS } from '../../src/jeu/etat/chapitres'
import { DESCRIPTIONS } from '../../src/jeu/recit/descriptions'
import { resolveItem } from '../../src/props/items/names'
import '../../src/props/registres'
import { catalogKeys } from '../../src/world/models/catalog'
import { FINAL_MODELS } from '../../src/world/registre'
import { cartesDuJeu, deType } from '../recit/cartes'

/** Not in the table of models: a hook builds them on the spot. */
const SUR_PLACE = ['prop/corde à linge', 'prop/enceinte de verre', 'prop/place rituelle', 'prop/traces']
/** Marks a hole in the roof; its planks are the sketch's. */
const SANS_MODELE = ['furniture/trou rapiécé']
/** A kind of prop or furniture, without a state. */
const SORTE = /^(prop|furniture)\/[^:]+$/

const cartes = [...cartesDuJeu().values()]
const posees = new Set(
  cartes.flatMap(({ items }) => items.flatMap(catalogKeys)).filter(cle => SORTE.test(cle)),
)
const modelees = [...Object.keys(FINAL_MODELS).filter(cle => SORTE.test(cle)), ...SUR_PLACE]

test('every kind of prop and furniture stands on one of the maps', () => {
  expect(modelees.filter(cle => !posees.has(cle))).toEqual([])
})

test('no prop or furniture of the maps is left to its sketch', () => {
  expect([...posees].filter(cle => !modelees.includes(cle))).toEqual(SANS_MODELE)
})

test('everything that can be picked up has a model', () => {
  const objets = cartes.flatMap(map => deType(map, 'item'))
  expect(objets.filter(({ name, kind }) => !resolveItem(name, kind))).toEqual([])
})

test('what a chapter starts with is described, in the words of the map where it lies', () => {
  const textes = new Map(cartes.flatMap(map => deType(map, 'item')).map(({ name, texte }) => [name, texte]))
  const dits = Object.values(STARTING_KITS).flatMap(({ objets }) => objets.map(([nom]) => nom))
  expect(dits.map(nom => [nom, DESCRIPTIONS.get(nom)])).toEqual(dits.map(nom => [nom, textes.get(nom)]))
})
