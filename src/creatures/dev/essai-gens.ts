// A flat world with nothing on it but a map's items and obstacles, for those who look at or test its people.
import { Group } from 'three'
import { CollisionGrid } from '../../world/scene/collision'
import type { MapItem, MapWorld } from '../../world/types'

/** A person of the map, unless `fields` say otherwise. */
export function essaiItem(id: string, x: number, y: number, fields: Partial<MapItem> = {}): MapItem {
  return { id, type: 'npc', x, y, ...fields }
}

export function essaiMonde(items: MapItem[] = [], size: [number, number] = [100, 100]): MapWorld {
  const world = {
    map: { items, size },
    size,
    group: new Group(),
    floors: [],
    anims: [],
    obstacles: new CollisionGrid(),
  }
  return world as unknown as MapWorld
}

/** Calls `frame` for so many seconds, or until it answers true; answers the seconds that went by. */
export function pendant(seconds: number, frame: (step: number) => unknown, step = 1 / 30): number {
  let frames = 0
  while (frames < Math.round(seconds / step)) {
    frames++
    if (frame(step) === true) break
  }
  return frames * step
}
