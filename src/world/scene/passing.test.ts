/*
 * Checks that one world keeps one group for passing things, and that additions to it leave the
 * counts of the upper two levels alone.
 */
import { Group, Mesh, type Object3D } from 'three'
import { expect, it } from 'vitest'
import type { MapWorld } from '../types'
import { passingThings } from './passing'

it('takes in what comes and goes without a change in the first two levels of the world', () => {
  const world = { group: new Group().add(new Mesh()) } as unknown as MapWorld
  const counted = ({ children }: Object3D) => [children.length, ...children.map(o => o.children.length)]
  const group = passingThings(world)
  // Here [2, 0, 1]: the flash will hang one level below what is counted.
  const before = counted(world.group)
  const flash = new Mesh()
  passingThings(world).add(flash)
  expect(flash.parent).toBe(group)
  expect(counted(world.group)).toEqual(before)
})
