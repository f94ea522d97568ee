import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { CollisionGrid } from '../../world/scene/collision'
import { newGame } from '../etat/partie'
import type { Jeu, LockRecord } from '../types'
import { cibleDeSerrure } from './serrures'

interface Lui {
  x?: number
  z?: number
  /** Degrees from the way to the door's wall: of his body, and of the picture. */
  corps?: number
  image?: number
  cle?: string
  charge?: boolean
}

test.each<[string, Lui, boolean]>([
  ['goes up to it', {}, true],
  ['comes aslant', { x: 0.8, corps: -45 }, true],
  ['comes from the other side', { z: -1, corps: 180 }, true],
  ['stands before it and looks at it', { corps: 90, image: 10 }, true],
  ['goes through the door round its corner', { x: 1.2, corps: 80 }, false],
  ['walks past it with its key', { corps: 90, cle: 'Pass' }, true],
  ['turns away from it, with a charge on it', { corps: 90, charge: true }, true],
])('who %s hears of the locked door, or not', (_, lui, entend) => {
  const { x = 0, z = 1, corps = 0, image = corps, cle = '', charge } = lui
  const cap = (degres: number) => Math.PI + (degres * Math.PI) / 180
  const porte = { d: { id: 'p' }, key: 'essai:porte:p', x: 0, z: 0, keys: ['Pass'], n: [0, 1], charge }
  const jeu = {
    p: { ...newGame(), objets: [{ nom: cle, sorte: '', texte: '' }] },
    W: { obstacles: new CollisionGrid() },
    P: {
      dada: { root: { position: new Vector3(x, 0, z), rotation: { y: cap(corps) } } },
      state: { camYaw: cap(image) },
      world: { floor: null },
    },
    locked: [porte as unknown as LockRecord],
  }
  expect(!!cibleDeSerrure(jeu as unknown as Jeu)).toBe(entend)
})
