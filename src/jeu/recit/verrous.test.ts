/*
 * Runs `locks` on an outdoor map with a single gate and checks two results for each row: how many
 * locks come back, and whether the gate already stands open, with its obstacle off and its leaf
 * turned.
 */
import { Group } from 'three'
import { expect, test } from 'vitest'
import { newMap } from '../../world/map-model'
import type { MapItem, WorldGate } from '../../world/types'
import { newGame } from '../etat/partie'
import type { Jeu } from '../types'
import { locks } from './verrous'

test.each([
  ['with a key', { key: 'Star Seal' }, 1, false],
  ['without a key', {}, 0, true],
  ['with no key by its name', { key: 'Aucune' }, 0, true],
  ['to another map', { to: 'ext-essai' }, 0, false],
])('a gate %s', (_, champs, serrures, ouverte) => {
  // With `th0` at 0, any turn of the leaf shows as a rotation other than 0.
  const leaf = { pivot: new Group(), th0: 0, sd: 1 }
  const gate = { o: { id: 'g', type: 'door', x: 5, y: 5, ...champs } as MapItem, leaves: [leaf], obs: {} }
  const map = newMap('exterieur', { id: 'essai', size: [20, 20] })
  const jeu = { map, W: { gates: [gate as unknown as WorldGate] }, carte: 'essai', p: newGame() }
  expect(locks(jeu as unknown as Jeu)).toHaveLength(serrures)
  expect([!!(gate.obs as { off?: boolean }).off, leaf.pivot.rotation.y !== 0]).toEqual([ouverte, ouverte])
})
