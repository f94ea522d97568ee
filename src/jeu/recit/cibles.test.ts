import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { newItem, newMap } from '../../world/map-model'
import { CollisionGrid } from '../../world/scene/collision'
import type { MapItem } from '../../world/types'
import { newGame } from '../etat/partie'
import type { Jeu } from '../types'
import { near } from './cibles'

/** He stands at 5, 0.2 and looks along z. */
function devantLui(items: MapItem[], { obstacles = new CollisionGrid(), held = false, porte = [''] } = {}) {
  const jeu = {
    p: { ...newGame(), objets: porte.map(nom => ({ nom, sorte: '', texte: '' })) },
    map: newMap('interieur'),
    W: { obstacles, doors: [] },
    P: {
      dada: { root: { position: new Vector3(5, 0, 0.2), rotation: { y: 0 } } },
      state: { camYaw: 0 },
      world: { floor: null },
      life: { infest: { held } },
    },
    items: items.filter(({ type }) => type === 'item'),
    taken: new Set(),
    triggers: items.filter(({ type }) => type === 'trigger'),
    locked: [],
    people: () => [],
    here: () => true,
  }
  return near(jeu as unknown as Jeu)
}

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
