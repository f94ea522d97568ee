import { expect, test, vi } from 'vitest'
import { newMap } from '../../world/map-model'
import type { MapItem } from '../../world/types'
import { newGame } from '../etat/partie'
import type { GameState, Jeu } from '../types'
import { declencheur } from './histoire'
import { apresOk, siOk } from './presence'

const ID = 'ext-essai'
const item = (fields: Partial<MapItem>) => ({ x: 0, y: 0, ...fields }) as MapItem

/** What is said when a trigger fires whose text may come too late, and what is remembered. */
async function declencher(champs: Partial<MapItem>, passe: Partial<GameState>) {
  const trigger = item({
    id: 't',
    type: 'trigger',
    kind: 'message',
    texte: 'À temps.',
    donne: 'Pass',
    ...champs,
  })
  const items = [
    trigger,
    item({ id: 'cloche', type: 'trigger', name: 'The Bell' }),
    item({ id: 'un', type: 'monster', name: 'The Choir' }),
    item({ id: 'deux', type: 'monster', name: 'The Choir' }),
  ]
  const jeu = {
    p: { ...newGame(), ...passe },
    map: { ...newMap('exterieur', { id: ID, size: [20, 20] }), items },
    carte: ID,
    triggers: items.filter(({ type }) => type === 'trigger'),
    P: { note: vi.fn() },
    dire: vi.fn(async () => {}),
    donner: vi.fn(),
    apresOk: (o: MapItem) => apresOk(jeu, o),
    siOk: (o: MapItem) => siOk(jeu, o),
  } as unknown as Jeu
  await declencheur(jeu, trigger)
  expect(jeu.p.faits[`${ID}:t`]).toBe(true)
  expect(jeu.donner).toHaveBeenCalledWith('Pass')
  return vi.mocked(jeu.dire).mock.calls.map(([texte]) => texte)
}

const objets = [{ nom: 'Star Seal', sorte: 'clé', texte: '' }]

test.each<[string, string, Partial<GameState>, boolean]>([
  ['nothing has happened', 'Star Seal', {}, false],
  ['it names nothing', ' ', { objets }, false],
  ['he carries the thing', 'star seal', { objets }, true],
  ['one of the group still stands', 'The Choir', { morts: { [ID]: ['un'] } }, false],
  ['the group is finished', 'The Choir', { morts: { [ID]: ['un', 'deux'] } }, true],
  ['the other trigger has fired', 'The Bell', { faits: { [`${ID}:cloche`]: true } }, true],
  ['the person was saved', 'Kevin Dawson', { sauves: ['Kevin Dawson'] }, true],
])('a text when %s', async (_, variante, passe, tard) => {
  expect(await declencher({ variante, texteVariante: 'Trop tard.' }, passe)).toEqual([
    tard ? 'Trop tard.' : 'À temps.',
  ])
  // It fires all the same when there is nothing left to say.
  expect(await declencher({ variante }, passe)).toEqual(tard ? [] : ['À temps.'])
})
