import { BoxGeometry, ConeGeometry, Group, Mesh, MeshLambertMaterial } from 'three'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { newItem, newMap } from '../../world/map-model'
import { FINAL_MODELS, registerModels } from '../../world/registre'
import { retroSnapUniform } from '../../world/render/snap'
import type { MapDocument } from '../../world/types'
import { CullingCheck, type Difference, readMap, viewsOf } from '../dev/planche-caches'

/** Hairline cracks between wall pieces show a pixel column of what stands behind. */
const CRACK = 20

let check: CullingCheck
beforeEach(() => retroSnapUniform.value.set(0, 0))
afterEach(() => check.dispose())

function walk(map: MapDocument, views: number): Difference[] {
  check = new CullingCheck(map)
  const places = viewsOf(check.world, views, 7)
  // the first pictures are drawn whole
  for (let i = 0; i < 7; i++) check.draw(places[0], true)
  return places.map(view => check.compare(view))
}
const sum = (found: Difference[], k: 0 | 1) => found.reduce((total, { draws }) => total + draws[k], 0)

it('leaves out of a house only what nobody sees, with the shadows of all', async () => {
  const found = walk(await readMap('int-essai'), 12)
  expect(found.filter(({ pixels }) => pixels > CRACK)).toEqual([])
  expect(sum(found, 0)).toBeLessThan(0.85 * sum(found, 1))
})

it('draws a forest in few strokes, near and far trees where they belong', () => {
  const bark = new MeshLambertMaterial({ color: '#654', name: 'bark' })
  const needles = new MeshLambertMaterial({ color: '#253', name: 'needles' })
  const tree = ({ lod = false }) => {
    const trunk = new Mesh(new BoxGeometry(0.4, 3, 0.4), bark)
    const crown = new Mesh(new ConeGeometry(1.6, 5, lod ? 3 : 9), needles)
    trunk.position.y = 1.5
    crown.position.y = 5
    return new Group().add(trunk, crown)
  }
  registerModels({ 'tree/épinette': tree })
  try {
    const trees = Array.from({ length: 400 }, (_, i) => {
      const [x, y] = [5 + 10 * (i % 20), 5 + 10 * Math.floor(i / 20)]
      return newItem('tree', { id: `a${i}`, kind: 'épinette', x, y, scale: 0.8 + (i % 5) / 10 })
    })
    const found = walk({ ...newMap('exterieur', { size: [200, 200] }), lumiere: 'jour', items: trees }, 12)
    const { seaux, lodTiles } = check.world.W
    expect(lodTiles!.length).toBeGreaterThan(10)
    expect(seaux!.remplis).toBeGreaterThan(2)
    expect(found.filter(({ pixels }) => pixels > 0)).toEqual([])
    expect(sum(found, 0)).toBeLessThan(0.5 * sum(found, 1))
  } finally {
    delete FINAL_MODELS['tree/épinette']
  }
})
