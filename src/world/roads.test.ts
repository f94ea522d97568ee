/*
 * Builds a flat map with a road, a track and a stream, once in each render mode, and compares the
 * walking height with the ground below it. The mode is set before building.
 */
import { expect, test } from 'vitest'
import { buildExterior } from './build'
import { setRenderMode } from './catalog'
import type { MapDocument, MapItem } from './types'

/**
 * Runs from x = 4 to 16 and reaches 2 m to either side of `z`. The road at 5 thus ends at z = 7,
 * which puts the probes at z = 7.1 and x = 3.5 just off it.
 */
const path = (id: string, kind: string, z: number) =>
  ({ id, type: 'path', kind, width: 4, pts: [[4, z], [16, z]] }) as unknown as MapItem // biome-ignore format: a row

const map = () =>
  ({
    format: 'vantorel-carte',
    id: 'routes',
    kind: 'exterieur',
    name: '',
    size: [20, 30],
    terrain: { step: 2, cols: 11, rows: 16, height: Array(176).fill(1), ground: Array(150).fill(0) },
    grounds: ['terre'],
    items: [path('r', 'route', 5), path('c', 'chemin', 15), path('w', 'ruisseau', 25)],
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
