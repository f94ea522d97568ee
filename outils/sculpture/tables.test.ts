/*
 * Models one skull and one trophy afresh and compares each field with the stored mesh, so
 * generator and data must agree.
 */
import { expect, test } from 'vitest'
import { RITUAL_MESHES } from '../../src/props/sculptures/data/rituel'
import { TROPHY_MESHES } from '../../src/props/sculptures/data/trophees'
import { TABLES } from './tables'

test('the same clay gives the stored bytes', () => {
  expect(TABLES.rituel.maillages.cerf()).toEqual(RITUAL_MESHES.cerf)
  expect(TABLES.trophees.maillages.sanglier()).toEqual(TROPHY_MESHES.sanglier)
})
