import { PerspectiveCamera, Scene, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import { newMap } from '../../world/map-model'
import type { MapItem } from '../../world/types'
import { newGame } from '../etat/partie'
import type { Fugitive, GameState, Jeu, MapNpc } from '../types'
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
    battants: { lacher: vi.fn() },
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

/** Jo runs off in the middle of a text of four pages, which Dada hears at (0, 0) with his back to her. */
async function courir(fuite: string, { z = 9, vue = false } = {}) {
  const jo = {
    o: { id: 'jo' },
    x: 0,
    z,
    c: { root: { position: new Vector3(0, 0, z) } },
  } as unknown as MapNpc
  const trigger = item({ id: 't', type: 'trigger', kind: 'cinématique', texte: 'a|b|c|d', fuite })
  const suite: unknown[] = []
  let garde = false
  const camera = new PerspectiveCamera()
  const jeu = {
    p: newGame(),
    carte: ID,
    P: {
      dada: { root: { position: new Vector3() } },
      vp: { camera, scene: new Scene() },
      world: { W: {}, voit: () => vue },
    },
    who: (nom: string) => (nom === 'Jo' ? jo : null),
    scatter: (partants: Fugitive[]) => suite.push(partants.map(({ route }) => route)),
    battants: { montrer: vi.fn(), lacher: vi.fn() },
    dire: async (_texte: string, { surPage }: NonNullable<Parameters<Jeu['dire']>[1]>) => {
      garde = !!jeu.p.faits[`${ID}:parti:jo`]
      for (let page = 0; page < 4; page++) {
        surPage!(page)
        suite.push(page)
      }
    },
  } as unknown as Jeu
  await declencheur(jeu, trigger)
  return { jo: [jo.x, jo.z], suite, garde }
}

test.each([
  [
    'after the text',
    'Jo:1,9>1,20',
    [0, 9],
    [
      0,
      1,
      2,
      3,
      [
        [
          { x: 1, z: 9 },
          { x: 1, z: 20 },
        ],
      ],
    ],
  ],
  ['with its third page', '||Jo:1,9>1,20', [1, 9], [0, 1, [[{ x: 1, z: 20 }]], 2, 3]],
  ['after it, when it is too short', '||||||Jo:1,9>1,20', [1, 9], [0, 1, 2, 3, [[{ x: 1, z: 20 }]]]],
  ['never, when nobody has the name', '||Joe:1,9>1,20', [0, 9], [0, 1, 2, 3]],
])('somebody runs off %s', async (_, fuite, jo, suite) => {
  // Before the text: a reload in its middle doesn't bring her back.
  expect(await courir(fuite)).toEqual({ jo, suite, garde: fuite.includes('Jo:') })
})

test('nobody is put into his place before the eyes of the player', async () => {
  const derriere = { z: 9 }
  const devant = { z: -9 }
  const places = [derriere, devant].map(
    async lieu => (await courir('||Jo:1,9>1,20', { ...lieu, vue: true })).jo,
  )
  expect(await Promise.all(places)).toEqual([
    [1, 9],
    [0, -9],
  ])
  expect((await courir('||Jo:1,-9>1,20', { vue: true })).jo).toEqual([0, 9])
})
