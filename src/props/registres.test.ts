/*
 * Fails when a key stands in two tables, or when a table gains or loses an entry without its
 * count.
 */
import { expect, it } from 'vitest'
import { HOOK_TABLES, MODEL_TABLES } from './registres'

it.each([
  ['models', MODEL_TABLES, 158],
  ['hooks', HOOK_TABLES, 38],
])('has all its %s, none in two tables', (_, tables, count) => {
  const keys = tables.flatMap(table => Object.keys(table))
  expect(keys.filter((key, i) => keys.indexOf(key) !== i)).toEqual([])
  expect(keys).toHaveLength(count)
})
