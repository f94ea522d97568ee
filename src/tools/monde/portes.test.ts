/*
 * Checks how one passes between an outdoor map and the interior of its house, then how items are
 * described. Both worlds are built once, as the module loads, and shared by the tests. The house
 * measures 8 × 6 m and the interior 12 × 10, which leaves the 2 m margin that `portes` counts on
 * around the walls. A passage made from one world is given to `arrivalPoint` with the other, so
 * the expected numbers depend on both layouts agreeing.
 */
import { expect, test } from 'vitest'
import { buildExterior } from '../../world/build'
import { buildInterior } from '../../world/interior'
import { newItem, newMap } from '../../world/map-model'
import { setRenderMode } from '../../world/models/catalog'
import type { MapItem } from '../../world/types'
import { arrivalPoint, cibleDePorte, enterTarget, porteProche } from './portes'
import { itemDetails } from './textes'
import type { ArrivalPoint } from './types'

// Comes before the worlds below, which are built under the current render mode.
setRenderMode('esquisse')

// A house of 8 × 6 m, turned a quarter: its front looks west, its back east.
const maison = newItem('building', { name: 'Ferme', x: 20, y: 20, w: 8, d: 6, rot: 90, interior: 'int' })
const devant = newItem('door', { name: 'Entrée', x: 17, y: 20, rot: 90, to: 'int', key: 'Clé' })
/**
 * Its `to` is empty, so `cibleDePorte` has to fall back on the building for the target.
 */
const derriere = newItem('door', { name: '', x: 23, y: 22, rot: 270, to: '' })
const sortie = newItem('door', { name: 'Entrée', x: 6, y: 8, rot: 0, to: 'extérieur', floor: 'f0' })
const service = newItem('door', { name: '', x: 8, y: 2, rot: 0, to: 'cave', floor: 'f0' })

const dehors = buildExterior({ ...newMap('exterieur'), id: 'ext', items: [maison, devant, derriere] })
const interieur = (...items: MapItem[]) =>
  buildInterior({
    ...newMap('interieur'),
    id: 'int',
    parent: 'ext',
    building: maison.id,
    size: [12, 10],
    items,
  })
const dedans = interieur(sortie, service)

/**
 * Adding 0 turns −0 into 0, which `toEqual` tells apart.
 */
const lieu = ({ x, z, dir }: ArrivalPoint) => [x, z, ...dir].map(n => Math.round(n * 100) / 100 + 0)

test.each([
  ['int', 'Entrer dans « Ferme »', dehors, maison],
  ['int', 'Entrer par « Entrée » (Ferme)', dehors, devant],
  ['ext', 'Sortir par « Entrée »', dedans, sortie],
  ['cave', 'Entrer par « la porte » → cave', dedans, service],
])('to %s: %s', (to, label, world, item) => {
  expect(enterTarget(world, item)).toMatchObject({ to, label })
})

test('a door is in reach within 2.2 m, on its own floor', () => {
  // The door is at z 8: 2.1 m away here and 2.3 m on the next line; the third point is near enough
  // but on another floor.
  expect(porteProche(dedans, 6, 5.9, 'f0')?.item).toBe(sortie)
  expect(porteProche(dedans, 6, 5.7, 'f0')).toBeNull()
  expect(porteProche(dedans, 6, 7, 'f1')).toBeNull()
})

test('one comes in by the door that one stood at, even if only its building names the interior', () => {
  const par = (x: number, z: number) => {
    const { building, door } = cibleDePorte(dehors, porteProche(dehors, x, z, null))!
    return lieu(arrivalPoint(dedans, { from: dehors.map, building, door }, null))
  }
  // From the door at (6, 8), 1.1 m towards the middle gives z 6.9.
  expect(par(16, 20)).toEqual([6, 6.9, 0, -1])
  expect(par(24, 22)).toEqual([8, 3.1, 0, 1])
})

test('a house without a door is entered from the middle of its front', () => {
  expect(lieu(arrivalPoint(interieur(), { from: dehors.map }, null))).toEqual([6, 6.9, 0, -1])
})

test('one comes out before the same door, or south of the house when there was none', () => {
  // 15.7 is the built door's own x; the 1.6 m step serves when no door matches, as below: 20 + 3 +
  // 1.6 = 24.6.
  expect(lieu(arrivalPoint(dehors, { from: dedans.map, door: sortie }, null))).toEqual([15.7, 20, -1, 0])
  expect(lieu(arrivalPoint(dehors, { from: dedans.map }, null))).toEqual([20, 24.6, 0, 1])
})

test('without a way in, one arrives on the spawn, else in the middle', () => {
  const depart = newItem('spawn', { x: 3, y: 4, rot: 90, floor: 'f0' })
  expect(lieu(arrivalPoint(interieur(depart), null, 'f0'))).toEqual([3, 4, 1, 0])
  expect(lieu(arrivalPoint(dedans, null, 'f0'))).toEqual([6, 5, 0, -1])
})

test('details leave out what an item does not say', () => {
  expect(itemDetails(devant, dehors)).toBe('🔒 clé : Clé · → int (clic)')
  expect(itemDetails(derriere, dehors)).toBe('')
  const piece = { id: 'r', type: 'room', x: 0, y: 0, floorMat: 'parquet', floor: 'f0' }
  expect(itemDetails(piece, dedans)).toBe('sol : parquet · Rez-de-chaussée')
})
