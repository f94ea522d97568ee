import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { newItem, newMap } from '../../world/map-model'
import { CollisionGrid } from '../../world/scene/collision'
import { newGame } from '../etat/partie'
import type { Jeu } from '../types'
import { near } from './cibles'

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
    const jeu = {
      p: newGame(),
      map: newMap('interieur'),
      W: { obstacles, doors: [] },
      P: {
        dada: { root: { position: new Vector3(5, 0, 0.2), rotation: { y: 0 } } },
        state: { camYaw: 0 },
        world: { floor: null },
      },
      items: [newItem('item', { name: 'Key', x: 5, y: 1.5 })],
      taken: new Set(),
      triggers: [],
      locked: [],
      people: () => [],
      here: () => true,
    }
    expect(!!near(jeu as unknown as Jeu)?.item).toBe(offerte)
  },
)
