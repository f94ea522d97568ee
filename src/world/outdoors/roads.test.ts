import { BoxGeometry, Group, Mesh, MeshBasicMaterial } from 'three'
import { afterEach, expect, test } from 'vitest'
import { buildExterior } from '../build'
import { newItem } from '../map-model'
import { setRenderMode } from '../models/catalog'
import { FINAL_MODELS } from '../registre'
import type { MapDocument, MapItem } from '../types'

const path = (id: string, kind: string, z: number) =>
  ({ id, type: 'path', kind, width: 4, pts: [[4, z], [16, z]] }) as unknown as MapItem // biome-ignore format: a row

afterEach(() => {
  for (const key of Object.keys(FINAL_MODELS)) delete FINAL_MODELS[key]
})

const map = (...more: MapItem[]) =>
  ({
    format: 'vantorel-carte',
    id: 'routes',
    kind: 'exterieur',
    name: '',
    size: [20, 30],
    terrain: { step: 2, cols: 11, rows: 16, height: Array(176).fill(1), ground: Array(150).fill(0) },
    grounds: ['terre'],
    items: [path('r', 'route', 5), path('c', 'chemin', 15), path('w', 'ruisseau', 25), ...more],
  }) as unknown as MapDocument

test('one walks on a road where it is drawn, and nowhere else', () => {
  const height = (mode: 'final' | 'esquisse') => {
    setRenderMode(mode)
    const world = buildExterior(map())
    const at = (x: number, z: number) => Math.round((world.walkAt(x, z) - world.heightAt(x, z)) * 1000) / 1000
    const hard = [5, 15, 25].map(z => world.roads?.hardAt(10, z))
    // on the road, its track, the stream; beside the road, and beyond its end
    return { lifts: [at(10, 5), at(10, 15), at(10, 25), at(10, 7.1), at(3.5, 5)], hard }
  }
  expect(height('esquisse')).toEqual({ lifts: [0.08, 0.07, 0, 0, 0], hard: [true, false, false] })
  expect(height('final')).toEqual({ lifts: [0.08, 0, 0, 0, 0], hard: [true, false, false] })
})

test('what stands on a road stands on its surface', () => {
  const described = (info: object) => () => {
    const group = new Group().add(new Mesh(new BoxGeometry(1, 1, 1), new MeshBasicMaterial()))
    group.userData.info = info
    return group
  }
  FINAL_MODELS['prop/voiture'] = described({ wheels: { front: -1, rear: 1, track: 1.4 } })
  FINAL_MODELS['prop/caisses'] = described({ box: [1, 1] })
  setRenderMode('final')
  const at = (z: number) => {
    const world = buildExterior(
      map(
        newItem('prop', { x: 7, y: z, kind: 'voiture' }),
        newItem('prop', { x: 10, y: z, kind: 'caisses' }),
        newItem('prop', { x: 13, y: z, kind: 'banc' }),
        newItem('item', { x: 15, y: z }),
      ),
    )
    const props = [...world.placed.values()].flatMap(models => [...models.values()].flat())
    return [...props.map(({ m }) => m.elements[13]), world.itemMarks![0].g.position.y - 0.02].map(
      y => Math.round(y * 100) / 100,
    )
  }
  expect(at(10)).toEqual([1, 1, 1, 1])
  expect(at(5)).toEqual([1.08, 1.08, 1.08, 1.08])
})
