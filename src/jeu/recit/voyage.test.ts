import { expect, test } from 'vitest'
import { CollisionGrid } from '../../world/scene/collision'
import { newGame } from '../etat/partie'
import type { Jeu } from '../types'
import { verifierArrivee } from './voyage'

test.each([
  ['on free ground', 5, 5, { x: 5, z: 5 }],
  ['beyond the edge', -1, 5, null],
  ['in a jeep that was not solid then', 10.6, 10, { x: expect.closeTo(11.4, 0), z: expect.closeTo(10, 1) }],
])('a game that was saved %s is taken up where one can stand', (_where, x, z, place) => {
  const obstacles = new CollisionGrid()
  obstacles.outline(
    [
      [9, 8],
      [11, 8],
      [11, 12],
      [9, 12],
    ],
    0.02,
  )
  const arrivee = { carte: 'essai', x, z, yaw: 1, floor: null }
  const jeu = { p: { ...newGame(), arrivee }, W: { size: [30, 30], obstacles } }
  verifierArrivee(jeu as unknown as Jeu)
  expect(jeu.p.arrivee).toEqual(place && { ...arrivee, ...place })
  if (place) expect(obstacles.fits(jeu.p.arrivee.x, jeu.p.arrivee.z, 0.35)).toBe(true)
})
