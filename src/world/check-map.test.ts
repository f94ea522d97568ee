/*
 * Feeds `checkMap` with damaged documents and tells apart its two answers: a broken frame throws
 * and names the field, while a broken item is dropped with a warning. The last test goes further
 * and builds what was let through, looking for NaN in the geometry.
 */
import { readFileSync } from 'node:fs'
import type { Mesh } from 'three'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { pick, rngOf } from '../shared/random'
import { buildExterior } from './build'
import { checkMap } from './check-map'
import { buildInterior } from './interior'
import { newItem, newMap } from './map-model'
import { setRenderMode } from './models/catalog'

type Tree = Record<string, unknown>

afterEach(() => void vi.restoreAllMocks())

const read = (id: string) => JSON.parse(readFileSync(`app/jeu/worlds/${id}.json`, 'utf8'))
const silence = () => vi.spyOn(console, 'warn').mockImplementation(() => {})

/**
 * Follows the dotted path to the last holder and writes there, in the map itself. Array places
 * work as keys too: `terrain.height.3` replaces the fourth height.
 */
function damaged(map: object, path: string, value: unknown): object {
  const keys = path.split('.')
  const holder = keys.slice(0, -1).reduce((node, key) => node[key] as Tree, map as Tree)
  holder[keys.at(-1)!] = value
  return map
}

describe('a map that is loaded', () => {
  it.each([
    ['exterieur', 'terrain.step', 0, 'terrain.step'],
    ['exterieur', 'terrain.rows', 1e9, 'terrain.rows'],
    ['exterieur', 'terrain', null, 'terrain'],
    ['exterieur', 'terrain.height.3', 'x', 'terrain.height'],
    ['exterieur', 'size.0', -4, 'size'],
    ['interieur', 'floors', [null], 'floors[0]'],
    ['interieur', 'floors.0.elevation', null, 'floors[0].elevation'],
  ])('%s with %s = %j is refused by the name of the field', (kind, path, value, named) => {
    expect(() => checkMap(damaged(newMap(kind, { size: [20, 20] }), path, value))).toThrow(`« ${named} »`)
  })

  it.each([
    ['path', { pts: 7 }],
    ['path', { pts: [[1, 1], null] }],
    [
      'fence',
      {
        pts: [
          [1, 1],
          [1e6, 1],
        ],
      },
    ],
    ['tree', { x: 1, y: 1, scale: 1e4 }],
    [
      'forest',
      {
        pts: [
          [0, 0],
          [9, 0],
          [9, 9],
        ],
        density: 1e308,
      },
    ],
    ['spawn', { x: 1, y: 'x' }],
  ])('loses a %s with %j, and says which', (type, fields) => {
    const warn = silence()
    const sound = newItem('rock', { x: 2, y: 2 })
    const broken = { ...newItem(type), ...fields }
    // The broken item has an id and is warned of by it; `null` has none, so its place counted from
    // one, 2, stands in. The sound rock must survive both.
    const { items } = checkMap({ ...newMap('exterieur', { size: [20, 20] }), items: [broken, null, sound] })
    expect(items).toEqual([sound])
    expect(warn.mock.calls.map(([text]) => text)).toEqual([
      expect.stringContaining(broken.id),
      expect.stringContaining('n° 2'),
    ])
  })

  it('refuses what would take minutes and gigabytes to build', () => {
    const warn = silence()
    const pts = Array.from({ length: 501 }, (_, i) => [i % 20, 5])
    const fence = { ...newItem('fence', { id: 'clo' }), pts }
    // The two fences sit on either side of the limit: 501 points are refused, and the same line
    // without its first point, 500, is kept.
    const given = {
      ...newMap('exterieur', { size: [20, 20] }),
      items: [fence, { ...fence, pts: pts.slice(1) }],
    }
    expect(checkMap(given).items).toHaveLength(1)
    expect(warn).toHaveBeenCalledWith('Carte : élément clo ignoré (501 points, 500 au plus)')
    const crowd = Array.from({ length: 10_001 }, () => newItem('rock', { x: 2, y: 2 }))
    expect(() => checkMap({ ...given, items: crowd })).toThrow('carte trop grande : 10001 éléments')
  })

  it('keeps what the editor writes: the largest map, emptied fields, things beside the plan', () => {
    // The position lies off the map but within the margin: y may reach 1024 + 256 = 1280.
    // `coriace` and `radius` are blank, so they count as missing rather than out of range, and the
    // number in `chapitre` becomes text.
    const item = { ...newItem('monster', { x: -30, y: 1100 }), coriace: null, radius: '', chapitre: 4 }
    const { items } = checkMap({ ...newMap('exterieur', { size: [1024, 1024], step: 4 }), items: [item] })
    expect(items[0]).toMatchObject({ x: -30, chapitre: '4' })
    expect(items[0]).not.toHaveProperty('radius')
  })

  it.each(['ext-essai', 'int-essai'])('%s builds without a NaN whatever is wrong with its items', id => {
    silence()
    setRenderMode('esquisse')
    const draw = rngOf(`abîmer ${id}`)
    for (let round = 0; round < 6; round++) {
      // Read afresh each round, because the damage is done in place and would otherwise pile up.
      const map = read(id)
      // About half of the items get one field overwritten, which can be `id` or `type` as well.
      // The frame stays whole, so `checkMap` has to sort out the items instead of throwing.
      for (const item of map.items)
        if (draw() < 0.5)
          item[pick(draw, Object.keys(item))] = pick(draw, [null, 'x', -1, 0, 1e9, [], {}, [[null]], true])
      const checked = checkMap(map)
      const world = checked.kind === 'interieur' ? buildInterior(checked) : buildExterior(checked)
      world.group.traverse(object => {
        // Groups and other objects without geometry yield an empty list and pass. The object's
        // name is the message shown on failure.
        const positions = (object as Mesh).geometry?.attributes.position?.array ?? []
        expect(Array.from(positions).some(Number.isNaN), object.name).toBe(false)
      })
    }
  })
})
