/*
 * Builds a small interior with one wall and a root wall in its doorway, then probes it without a
 * renderer. `visite` goes through the same steps as a visit, from map to interior to lock, and
 * hands back the lock with a probe of bullets, looks and camera. The other tests take the lock's
 * `pivot` and check its shape with rays, and its hidden faces by calling the draw callbacks by
 * hand.
 */
import { Box3, type Mesh, PerspectiveCamera, Ray, Raycaster, Vector3 } from 'three'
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
  // Nothing renders here, so the world matrices that the rays rely on must be brought up to date
  // by hand.
  W.group.updateMatrixWorld(true)
  const vue = new WorldSight(W, new WorldGround(W, null))
  const [lock] = locks({ map, W, carte: 'essai', p: { ...newGame(), faits } } as Jeu)
  const [devant, derriere] = [11, 9].map(z => new Vector3(10, 1.2, z))
  // True means stopped in all three: a hit within 2 m, no view from one side to the other, a
  // camera held back.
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
  // A second visit, built afresh with the lock's key among the facts, must find the way open
  // without another blast.
  expect(visite({ [lock.key]: true }).arrete()).toEqual([false, false, false])
})

test('its flesh fills the doorway for both rooms, and stands out no farther than Dada keeps away from it', () => {
  const { pivot } = visite({}).lock
  pivot!.updateMatrixWorld(true)
  for (const cote of [1, -1])
    for (let x = 9.57; x < 10.44; x += 0.06)
      for (let y = 0.03; y < 2.1; y += 0.06) {
        const regard = new Raycaster(new Vector3(x, y, 10 + cote), new Vector3(0, 0, -cote))
        const loin = regard.intersectObject(pivot!)[0]?.distance
        // The ray starts 1 m from the wall's middle, so the surface must lie less than 0.35 m out
        // of it, on this side. A ray that hits nothing gives undefined, which fails both
        // comparisons.
        expect(loin > 0.65 && loin < 1, `${x}, ${y}: ${loin}`).toBe(true)
      }
})

test('a camera sees the face of its own room, and none before it when it has backed into the wall', () => {
  const { pivot } = visite({}).lock
  pivot!.updateMatrixWorld(true)
  const camera = new PerspectiveCamera()
  /** The sides of the wall on which something is drawn. */
  const vus = (z: number) => {
    camera.position.set(10, 1.6, z)
    camera.updateMatrixWorld()
    const cotes = new Set<number>()
    pivot!.traverse(part => {
      const { isMesh, geometry } = part as Mesh
      if (!isMesh) return
      // The callbacks read just the camera's matrix and the geometry's draw range; the rest can be
      // null.
      const dessin = [null, null, camera, geometry, null, null] as unknown
      part.onBeforeRender(...(dessin as Parameters<Mesh['onBeforeRender']>))
      if (geometry.drawRange.count)
        cotes.add(Math.sign(new Box3().setFromObject(part).getCenter(new Vector3()).z - 10))
      part.onAfterRender(...(dessin as Parameters<Mesh['onAfterRender']>))
      expect(geometry.drawRange.count, 'the other face shares it').toBe(Infinity)
    })
    return [...cotes]
  }
  // At 10.1 and 9.9 the camera is inside the flesh, and still the far room's face must stay
  // undrawn.
  expect([11, 10.1, 9.9, 9].map(vus)).toEqual([[1], [1], [-1], [-1]])
})
