import { describe, expect, test } from 'vitest'
import { gameAtChapter } from '../../../src/jeu/etat/partie'
import { ROOM_STYLES } from '../../../src/props/manoir/style'
import { INTERIOR_MODELS } from '../../../src/props/meubles'
import { etatDe, Solveur } from '../../recit/solveur'
import { encombrements } from '../encombrement'
import { manoir } from '.'

const map = manoir()
const solveur = new Solveur(new Map([[map.id, map]]))
const DELAI = 120_000

test('has every styled room, and every kind of furniture', () => {
  const noms = new Set(map.items.filter(({ type }) => type === 'room').map(({ name }) => name))
  expect(Object.keys(ROOM_STYLES).filter(nom => !noms.has(nom))).toEqual([])
  const sortes = new Set(map.items.map(({ type, kind }) => `${type}/${kind}`))
  expect(Object.keys(INTERIOR_MODELS).filter(cle => !sortes.has(cle))).toEqual([])
})

test('has no furniture in a wall, in other furniture or before a door', { timeout: DELAI }, () => {
  expect(encombrements(solveur.plan(map.id).world)).toEqual([])
})

describe('the story', { timeout: DELAI }, () => {
  test('of chapter 4 takes one who hurries through every wing, and not into the cellar', () => {
    const debut = etatDe(gameAtChapter(4))
    const { fini, actions } = solveur.bacler(debut, 'premiers')
    expect(fini).toBe(true)
    expect(actions.filter(({ sorte }) => sorte !== 'ouvrir').map(({ item }) => item.name)).toEqual([
      'Passe de la gouvernante',
      'Trophy Room Key',
      'Stag Medallion',
      'Jo in the Library',
      'Clé du grenier',
      'FBI Radio',
      'The Camp Attack',
    ])
    expect(solveur.jouer(debut).actions.filter(({ item }) => item.floor === 'b1')).toEqual([])
  })

  test('of chapter 6 needs no key of the house to free both and start the clock', () => {
    const { etat } = solveur.jouer({ ...etatDe(gameAtChapter(6)), carte: map.id })
    expect([...etat.sauves].sort()).toEqual(['Deputy Jo Pierce', 'Kevin Dawson'])
    expect(etat.rebours).toBe(true)
  })
})
