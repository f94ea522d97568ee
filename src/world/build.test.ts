/*
 * Builds small exterior maps and checks which passes ran, how high one walks and which areas are
 * listed. Before each test, recording functions go into the shared hook registry and write their
 * names into one list. The registry and the render mode outlive a test, so both are put back
 * afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { buildExterior } from './build'
import { newItem, newMap } from './map-model'
import { setRenderMode } from './models/catalog'
import { FINAL_HOOKS, registerHooks } from './registre'
import type { FinalHooks, MapDocument, MapWorld } from './types'

const PASSES = [
  'paintPaths',
  'terrainSkin',
  'rims',
  'groundCover',
  'border',
  'breaches',
  'fog',
  'weather',
  'puddles',
  'drips',
  'reflets',
]
let called: string[] = []

function map(...items: MapDocument['items']): MapDocument {
  // 11 by 11 vertices, 2 m apart, span the 20 m of the map; every height is 1, which the walking
  // heights below count on.
  const terrain = { step: 2, cols: 11, rows: 11, height: new Array(121).fill(1), ground: [] }
  return { ...newMap(), id: 'ext-essai', size: [20, 20], terrain, items }
}

beforeEach(() => {
  called = []
  // A pass that is handed something without `lights` gets a question mark, which tells a call with
  // the bare map from one with the world.
  const passes = PASSES.map(name => [
    name,
    (world: MapWorld) => called.push(`${name}${world.lights ? '' : '?'}`),
  ])
  registerHooks(Object.fromEntries(passes) as FinalHooks)
})

afterEach(() => {
  for (const name of Object.keys(FINAL_HOOKS)) delete FINAL_HOOKS[name as keyof FinalHooks]
  setRenderMode('final')
})

test('the passes of the finished look run in their order; in the blockout only fog and weather', () => {
  setRenderMode('final')
  buildExterior(map())
  expect(called).toEqual(['paintPaths?', ...PASSES.slice(1)])
  called = []
  setRenderMode('esquisse')
  buildExterior(map())
  expect(called).toEqual(['fog', 'weather'])
})

test('one walks on the highest deck, or on what the earth rims raised', () => {
  setRenderMode('final')
  registerHooks({
    rims: world => {
      world.walkAt = (x, z) => world.heightAt(x, z) + (x > 15 ? 0.5 : 0)
      world.decks = [{ at: x => (x < 10 ? 3 : null) }, { at: x => (x < 5 ? 2 : null) }]
    },
  })
  const { walkAt, ground } = buildExterior(map())
  // At x = 2 the decks offer 3 and 2, and the higher wins; at 12 there is no deck, so the earth at
  // 1 counts; at 18 the rim adds 0.5.
  expect([2, 8, 12, 18].map(x => walkAt(x, 5))).toEqual([3, 3, 1, 1.5])
  expect(ground(2, 5)).toBe(1)
})

test('areas are found again, and what keeps trees away is listed', () => {
  const pts: [number, number][] = [
    [2, 2],
    [8, 2],
    [8, 8],
  ]
  const world = buildExterior(
    map(
      newItem('water', { id: 'mare', pts, level: 1.2 }),
      newItem('zone', { id: 'trait', pts: pts.slice(0, 2) }),
      newItem('path', { id: 'route', kind: 'route', pts }),
      newItem('building', { id: 'maison', x: 15, y: 15 }),
    ),
  )
  expect(world.polyAt(7, 4)?.id).toBe('mare')
  // `trait` has two points, too few to enclose an area, so the pond stands alone.
  expect(world.polys).toHaveLength(1)
  const { buildings, paths, waters } = world.blockers
  expect([buildings[0].id, paths[0].o.id, waters[0].o.id]).toEqual(['maison', 'route', 'mare'])
})
