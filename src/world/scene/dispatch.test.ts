/*
 * Runs dispatchItems on one item per type with a stub handler that records the ids it receives,
 * then checks build order, warnings and the batch's id.
 */
import { expect, test, vi } from 'vitest'
import { buildExterior } from '../build'
import { newItem, newMap } from '../map-model'
import type { HandlerTable, MapItem } from '../types'
import { dispatchItems } from './dispatch'

test('areas and lines come first, a failing item costs itself, faces are credited to their item', () => {
  const items = ['tree', 'forest', 'fence', 'building', 'item', 'furniture', 'constructor'].map(type =>
    newItem(type, { id: type }),
  )
  const world = buildExterior(newMap())
  const built: string[] = []
  const build = (_: unknown, item: MapItem) => {
    built.push(item.id)
    expect(world.batch.id).toBe(item.id)
    if (item.type === 'fence') throw new Error('sans points')
  }
  // 'constructor' gets no handler, yet this object inherits a property of that name. Only the
  // own-key check in dispatchItems keeps it from being called and warned about.
  const table: HandlerTable = Object.fromEntries(items.slice(0, 6).map(({ type }) => [type, build]))
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  dispatchItems(world, items, table)
  expect(built).toEqual(['forest', 'fence', 'building', 'furniture', 'tree', 'item'])
  expect(warn.mock.calls.map(([text]) => text)).toEqual(['Vue 3D : élément fence (fence) ignoré'])
  expect(world.batch.id).toBeNull()
  warn.mockRestore()
})
