/*
 * Checks the blank maps and items that the editor starts from, and that the tables behind them
 * agree with each other. newMap and newItem are called with and without overrides; ITEM_TYPES and
 * TOOLS are then walked in full, so a new entry is covered without a new test.
 */
import { expect, test } from 'vitest'
import { ITEM_TYPES, newItem, newMap, TOOLS } from './map-model'

test('a new exterior has its grid, all flat and all of the first ground', () => {
  const { size, terrain, grounds } = newMap()
  expect(size).toEqual([256, 256])
  // Heights sit on the corners of the grid and grounds on its cells: 256 / 2 gives 128 cells a
  // side and 129 corners.
  expect([terrain?.step, terrain?.cols, terrain?.rows]).toEqual([2, 129, 129])
  expect(terrain?.height).toHaveLength(129 * 129)
  expect(terrain?.ground).toHaveLength(128 * 128)
  expect(grounds).toHaveLength(9)
  const other = newMap('exterieur', { size: [200, 240] }).terrain
  expect([other?.cols, other?.rows]).toEqual([101, 121])
})

test('a new interior has one floor and says nothing of terrain', () => {
  const map = newMap('interieur', { parent: 'ext-000000' })
  expect(map).toMatchObject({ kind: 'interieur', name: 'Nouvel intérieur', size: [30, 20], cell: 0.5 })
  expect(map.floors).toEqual([{ id: 'f0', name: 'Rez-de-chaussée', elevation: 0, height: 2.8 }])
  expect(map.parent).toBe('ext-000000')
  expect(map.terrain).toBeUndefined()
})

test('a new item has its type’s defaults, then what is asked', () => {
  const tree = newItem('tree', { x: 3, y: 4, scale: 2 })
  expect(tree).toMatchObject({ kind: 'épinette', etat: 'intact', scale: 2, x: 3, y: 4, name: '' })
  expect(tree.id).toMatch(/^tre-[0-9a-z]{6}$/)
  expect(newItem('spawn').name).toBe('Départ')
  expect(newItem('spawn', { name: 'Nord' }).name).toBe('Nord')
  // 'constructor' is a name that plain objects inherit, so a lookup that isn't limited to own keys
  // would find a function here instead of no type.
  expect(newItem('constructor')).toEqual({
    id: expect.any(String),
    type: 'constructor',
    name: '',
    description: '',
  })
})

test('every default is one that the editor offers, and every tool places what its map may hold', () => {
  for (const [type, { fields, def }] of Object.entries(ITEM_TYPES)) {
    for (const field of fields) {
      // Fields that aren't a choice, or that have no default, have nothing to compare.
      if (field.type !== 'select' || !Object.hasOwn(def, field.key)) continue
      expect(field.options, `${type}.${field.key}`).toContain((def as Record<string, unknown>)[field.key])
    }
  }
  for (const kind of ['exterieur', 'interieur'] as const) {
    // Tools without a type place nothing and are passed over.
    for (const [, , type] of TOOLS[kind]) if (type) expect(ITEM_TYPES[type].maps, type).toContain(kind)
  }
})
