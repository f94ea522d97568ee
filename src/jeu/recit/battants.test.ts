import { Group, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import type { HingedDoor } from '../../world/types'
import type { Jeu } from '../types'
import { SwingDoors } from './battants'

/** Two doors, one above the other, at (10, 10); one walks through along z. Dada stands 4 m beyond. */
function maison() {
  const battants = [0, 3].map((y, i) => {
    const leaves = [-1, 1].map(sd => ({ pivot: new Group(), th0: 0, sd }))
    return { o: { id: `d${i}` }, floor: `f${i}`, x: 10, y, z: 10, n: [0, 1], u: [1, 0], w: 2, leaves }
  })
  const [dada, jo] = [new Vector3(10, 0, 14), new Vector3(10, 0, 20)]
  const son = { porte: vi.fn() }
  const P = { dada: { root: { position: dada } }, world: { movers: () => [dada, jo] } }
  const W = { battants: battants as unknown as HingedDoor[] }
  const portes = new SwingDoors({ W, P, son, locked: [] } as unknown as Jeu)
  /** How far both leaves of each door stand open after so many seconds: 0 to 1, below 0 towards Dada. */
  const vivre = (secondes: number) => {
    for (let t = 0; t < secondes; t += 0.05) portes.update(0.05)
    return battants.map(({ leaves }) => {
      const [gauche, droite] = leaves.map(({ pivot, sd }) => (-sd * pivot.rotation.y) / (Math.PI / 2))
      expect(droite).toBeCloseTo(gauche)
      return Math.round(100 * gauche) / 100 || 0
    })
  }
  return { portes, jo, son, vivre }
}

test('a door stands as a text shows it, however long that is read, and is then its own again', () => {
  const { portes, jo, son, vivre } = maison()
  jo.z = 11
  expect(vivre(1)).toEqual([1, 0])
  son.porte.mockClear()
  portes.montrer('10,10,1.1,fermée')
  expect(vivre(1), 'though somebody stands before it').toEqual([0, 0])
  portes.montrer('')
  portes.montrer('10,10,1.1,fermee')
  portes.montrer('14,10,1.1,ouverte')
  expect(vivre(60), 'by nothing that names no door or no state').toEqual([0, 0])
  expect(son.porte).toHaveBeenCalledTimes(1)
  jo.z = 20
  portes.montrer('10,10,ouverte')
  expect(vivre(60), 'with nobody near').toEqual([-1, 0])
  expect(son.porte).toHaveBeenCalledTimes(2)
  portes.lacher()
  expect(vivre(1)).toEqual([-1, 0])
  expect(vivre(2)).toEqual([0, 0])
})

test('it shuts on nobody: first whoever comes in after Dada gets through', () => {
  const { portes, jo, vivre } = maison()
  jo.z = 10.2
  vivre(1)
  portes.montrer('10,10,fermée')
  expect(vivre(3)).toEqual([1, 0])
  jo.z = 8.5
  expect(vivre(3)).toEqual([1, 0])
  jo.z = 11
  expect(vivre(1)).toEqual([0, 0])
})
