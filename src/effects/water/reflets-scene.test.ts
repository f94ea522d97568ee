/*
 * Checks the choice by distance on a group of bare objects: lists are built once, then asked
 * twice, with a curtain lifted after each round so that the next starts with everything visible.
 */
import { Group, type Object3D, PointLight, SkinnedMesh, Sprite, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { MapWorld } from '../../world/types'
import { Curtain, SceneLists } from './reflets-scene'

test('puddles leave out people who are far away now, but never a lamp', () => {
  const at = <T extends Object3D>(object: T, name: string, x: number) => {
    object.name = name
    object.position.x = x
    return object
  }
  const guard = at(new SkinnedMesh(), 'guard with a lamp', 60)
  guard.add(new PointLight())
  const walker = at(new SkinnedMesh(), 'walker', 60)
  const group = new Group().add(
    at(new SkinnedMesh(), 'near', 5),
    at(new Sprite(), 'flame', 60),
    walker,
    guard,
  )
  const lists = new SceneLists({ group } as unknown as MapWorld, new Set(), true)
  const hidden = () => {
    // Distances are measured from world matrices, which nothing else updates here.
    group.updateMatrixWorld()
    const curtain = new Curtain()
    lists.hideBeyond(curtain, new Vector3(), 30)
    const names = group.children.filter(({ visible }) => !visible).map(({ name }) => name)
    curtain.lift()
    expect(group.children.every(({ visible }) => visible)).toBe(true)
    return names
  }
  // The limit is 30 + 2 = 32: the walker at 60 goes, while the guard's lamp keeps him.
  expect(hidden()).toEqual(['walker'])
  walker.position.x = 10
  expect(hidden()).toEqual([])
})
