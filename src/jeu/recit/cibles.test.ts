import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { newItem, newMap } from '../../world/map-model'
import { CollisionGrid } from '../../world/scene/collision'
import type { MapItem, WorldDoor } from '../../world/types'
import { newGame } from '../etat/partie'
import type { Jeu, LockRecord } from '../types'
import { devantUnAmi, near, unPasTropLoin } from './cibles'

interface Etat {
  obstacles?: CollisionGrid
  held?: boolean
  porte?: string[]
  doors?: Partial<WorldDoor>[]
  battants?: object[]
  mode?: string
  gens?: Partial<MapItem>[]
  locked?: object[]
  charged?: object
}

/** He stands at 5, 0.2 and looks along z. */
function lui(
  items: MapItem[],
  {
    obstacles = new CollisionGrid(),
    held = false,
    porte = [''],
    doors = [],
    battants,
    mode = 'holster',
    gens = [],
    locked = [],
    charged,
  }: Etat = {},
) {
  const jeu = {
    p: { ...newGame(), objets: porte.map(nom => ({ nom, sorte: '', texte: '' })) },
    map: newMap('interieur'),
    W: { obstacles, doors, battants },
    P: {
      dada: { root: { position: new Vector3(5, 0, 0.2), rotation: { y: 0 } } },
      state: { camYaw: 0, mode },
      world: { floor: null },
      life: { infest: { held } },
    },
    items: items.filter(({ type }) => type === 'item'),
    taken: new Set(),
    triggers: items.filter(({ type }) => type === 'trigger'),
    locked: locked as LockRecord[],
    charged,
    people: () =>
      gens.map(o => ({ o: { behavior: 'parle', texte: 'Oui ?', ...o }, x: o.x, z: o.y, routine: {} })),
    escorte: { has: () => false },
    aDire: () => false,
    chapitreOk: () => true,
    here: () => true,
  }
  return jeu as unknown as Jeu
}

const devantLui = (items: MapItem[], etat?: Etat) => near(lui(items, etat))

const cle = (x: number, y: number) => newItem('item', { name: 'Key', x, y })

test.each([
  ['in the open', [], true],
  ['behind a thin wall', [[0, 1, 10, 1, true]], false],
  ['on the wall before him', [[0, 1.4, 10, 1.4, true]], true],
  ['behind a table', [[0, 1, 10, 1, false]], true],
] as [string, [number, number, number, number, boolean][], boolean][])(
  'a thing %s is offered, or not',
  (_, murs, offerte) => {
    const obstacles = new CollisionGrid()
    for (const [ax, az, bx, bz, cache] of murs) obstacles.seg(ax, az, bx, bz, 0.05, '*', null, cache)
    expect(!!devantLui([cle(5, 1.5)], { obstacles })?.item).toBe(offerte)
  },
)

test('of two things he is offered the one that he faces, not the nearer one beside him', () => {
  const [acote, devant] = [cle(5.8, 0.4), cle(5, 1.4)]
  expect(devantLui([acote, devant])?.item).toBe(devant)
})

test('a wide door opens before its edge too, though it lies a little behind the wall', () => {
  const obstacles = new CollisionGrid()
  obstacles.seg(0, 0.6, 10, 0.6, 0.05, '*', null, true)
  const porte = (x: number) => ({
    to: 'int-b',
    building: newItem('building'),
    item: newItem('door', { width: 2.6 }),
    leaf: [x, 0.8],
    out: [0, -1],
  })
  const offerte = (x: number) => !!devantLui([], { obstacles, doors: [porte(x) as Partial<WorldDoor>] })?.door
  expect([3, 4, 5, 6, 7].map(offerte)).toEqual([false, true, true, true, false])
})

test('whoever is held has his hands full', () => {
  expect(devantLui([cle(5, 1)], { held: true })).toBeNull()
})

test.each([
  [['A'], 'sauvegarde'],
  [['b', 'A'], 'changement de carte'],
])('with %j in hand, the jeep offers its %s', (porte, kind) => {
  const jeep = { x: 5, y: 1 }
  const depart = newItem('trigger', { ...jeep, kind: 'changement de carte', requis: 'A + B' })
  const radio = newItem('trigger', { ...jeep, kind: 'sauvegarde' })
  expect(devantLui([depart, radio], { porte })?.trigger?.kind).toBe(kind)
})

test.each<[Partial<MapItem>, string, boolean, boolean]>([
  [{ x: 5, y: 1.9 }, 'holster', true, true],
  [{ x: 5, y: 2.6 }, 'holster', false, true],
  [{ x: 5, y: 2.8 }, 'holster', false, false],
  [{ x: 5, y: -1.5 }, 'holster', false, false],
  [{ x: 5, y: 1.9, texte: '' }, 'holster', false, false],
  [{ x: 6.5, y: 1, suit: 'oui' }, 'holster', false, false],
  [{ x: 5, y: 1.9 }, 'ready', true, false],
  [{ x: 5, y: 1.9 }, 'aim', false, false],
])('somebody like %j, gun %s: E talks %s, and else draws no gun %s', (o, mode, parle, retenu) => {
  const jeu = lui([], { mode, gens: [o] })
  expect([!!near(jeu)?.npc, devantUnAmi(jeu)]).toEqual([parle, retenu])
})

const radio = (y: number) => newItem('trigger', { x: 5, y, kind: 'sauvegarde' })
const maison = (z: number) => ({ to: null, building: newItem('building'), leaf: [5, z], out: [0, -1] })
const grille = { keys: ['Key'], d: {}, x: 5, z: 4, n: [0, -1], reach: 2.9 }

test.each<[string, MapItem[], Etat, boolean]>([
  ['one step from a thing', [cle(5, 2.5)], {}, true],
  ['two steps from it', [cle(5, 3.2)], {}, false],
  ['with his side to it', [cle(7, 0.7)], {}, false],
  ['with his back to it', [cle(5, -2)], {}, false],
  ['one step from a radio', [radio(3)], {}, true],
  ['one step from a gate', [], { locked: [grille] }, true],
  ['one step from an open gate', [], { locked: [{ ...grille, open: true }] }, false],
  ['one step from somebody', [], { gens: [{ x: 5, y: 2.5 }] }, true],
  ['before a door that opens by itself', [], { battants: [{ o: {}, x: 5, z: 2 }] }, true],
  ['two steps from it', [], { battants: [{ o: {}, x: 5, z: 2.7 }] }, false],
  ['before a house that nobody enters', [], { doors: [maison(1.5) as Partial<WorldDoor>] }, true],
  ['too near to the charge', [], { charged: { x: 5, z: 5 }, porte: ['Detonator'] }, true],
  ['in the open', [], {}, false],
])('%s, his gun drawn: E leaves it so, or puts it away', (_, items, etat, garde) => {
  const jeu = lui(items, { ...etat, mode: 'ready' })
  expect([near(jeu), unPasTropLoin(jeu)]).toEqual([null, garde])
  jeu.P.state.mode = 'holster'
  expect(unPasTropLoin(jeu), 'it still draws it').toBe(false)
})

test('at the jeep he reads why he can’t leave yet: beside the radio, and alone where only the way out is', () => {
  const barrage = { kind: 'barrage', x: 8, y: 3 }
  const depart = newItem('trigger', {
    kind: 'changement de carte',
    name: 'Rentrer',
    x: 5,
    y: 1,
    requis: 'A + B',
  })
  const autour = [
    depart,
    newItem('trigger', { ...barrage, x: 90, requis: 'B', texte: 'Dada : Loin.' }),
    newItem('trigger', { ...barrage, requis: 'A', texte: 'Dada : Pas sans A.' }),
    newItem('trigger', { ...barrage, requis: 'B', texte: 'Dada : Pas sans B.' }),
  ]
  const radio = newItem('trigger', { kind: 'sauvegarde', name: 'Radio', x: 5, y: 1 })
  const lignes = (porte: string[], ...aussi: MapItem[]) => {
    const { texte, sous, non } = devantLui([...aussi, ...autour], { porte })!.prompt!
    return [texte, sous, !!non]
  }
  expect(lignes([''], radio)).toEqual(['Radio — sauvegarder', 'Rentrer — Pas sans A.', false])
  expect(lignes(['a'], radio)).toEqual(['Radio — sauvegarder', 'Rentrer — Pas sans B.', false])
  expect(lignes(['a'])).toEqual(['Rentrer — Pas sans B.', undefined, true])
  expect(lignes(['a', 'b'], radio)).toEqual(['Rentrer', undefined, false])
})
