import { Ray, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { WorldGround } from '../../engine/level/world-ground'
import { WorldSight } from '../../engine/level/world-sight'
import { buildInterior } from '../../world/interior'
import { newMap } from '../../world/map-model'
import type { MapItem } from '../../world/types'
import { newGame } from '../etat/partie'
import { locks } from '../recit/verrous'
import type { Jeu } from '../types'
import { blowRootWall } from './c4-racines'

/** The house's wall at z = 10 with a root wall in it, as a visit to the map finds it. */
function visite(faits: Record<string, true>) {
  const map = newMap('interieur', { id: 'essai', size: [20, 20] })
  map.floors = [{ id: 'f0', name: '', elevation: 0 }]
  const mur = [
    [2, 10],
    [18, 10],
  ]
  map.items = [
    { id: 'mur', type: 'wall', kind: 'cloison', pts: mur, x: 10, y: 10, floor: 'f0' },
    { id: 'racines', type: 'door', key: 'C4 Charges', x: 10, y: 10, floor: 'f0' },
  ] as MapItem[]
  const W = buildInterior(map)
  W.group.updateMatrixWorld(true)
  const vue = new WorldSight(W, new WorldGround(W, null))
  const [lock] = locks({ map, W, carte: 'essai', p: { ...newGame(), faits } } as Jeu)
  const [devant, derriere] = [11, 9].map(z => new Vector3(10, 1.2, z))
  const arrete = () => [
    !!vue.cast(new Ray(devant, new Vector3(0, 0, -1)), 2),
    !vue.voit(devant, derriere),
    vue.blockCamera(devant, derriere) !== null,
  ]
  return { lock, arrete }
}

test('a root wall stops bullets, looks and the camera until it is blown, and never again', () => {
  const { lock, arrete } = visite({})
  expect(arrete()).toEqual([true, true, true])
  blowRootWall(lock)
  expect(arrete()).toEqual([false, false, false])
  expect(visite({ [lock.key]: true }).arrete()).toEqual([false, false, false])
})
