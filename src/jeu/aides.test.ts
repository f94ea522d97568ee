import type { Mesh } from 'three'
import { expect, test } from 'vitest'
import { buildExterior } from '../world/build'
import { newItem, newMap } from '../world/map-model'
import { estUneAide, estUneNappe } from './aides'

test("of a named zone, nothing is left over a player's ground", () => {
  const pts: [number, number][] = [
    [10, 10],
    [30, 10],
    [30, 30],
    [10, 30],
  ]
  const zone = newItem('zone', { id: 'zon-a', kind: 'clairière', pts })
  const { group } = buildExterior({ ...newMap('exterieur', { size: [40, 40] }), items: [zone] })
  const dessinees: string[] = []
  group.traverse(object => {
    if ((object.userData.itemId === zone.id && estUneAide(zone)) || estUneNappe(object))
      object.visible = false
    else if ((object as Mesh).isMesh) dessinees.push(object.name)
  })
  expect(dessinees.filter(nom => nom.includes('zone'))).toEqual([])
  expect(group.getObjectByName('decor:zone')?.visible).toBe(false)
})
