// Where what comes and goes hangs in the world: muzzle flashes, falling rocks, dust. Mirrors and culling study the whole
// map again when the number of things in its first two levels changes.
import { Group } from 'three'
import type { MapWorld } from '../types'

const _groups = new WeakMap<MapWorld, Group>()

export function passingThings(world: MapWorld): Group {
  let group = _groups.get(world)
  if (!group) {
    group = new Group()
    group.name = 'de passage'
    world.group.add(new Group().add(group))
    _groups.set(world, group)
  }
  return group
}
