// What builds each type of item outdoors. Types of the house have no row here, and are left out.

import { freeDoor } from '../scene/doors'
import {
  itemMarker,
  lightItem,
  monsterMarker,
  noteMarker,
  npcMarker,
  spawnHandler,
  triggerVolume,
} from '../scene/markers'
import type { HandlerTable } from '../types'
import { addBuilding } from './buildings'
import { forestHandler, waterHandler, zoneHandler } from './ext-areas'
import { cableHandler, fenceHandler, pathHandler } from './ext-lines'
import { bushHandler, propHandler, rockHandler } from './ext-points'
import { treeHandler } from './trees'

export const EXT: HandlerTable = {
  forest: forestHandler,
  water: waterHandler,
  zone: zoneHandler,
  path: pathHandler,
  cable: cableHandler,
  fence: fenceHandler,
  building: addBuilding,
  tree: treeHandler,
  bush: bushHandler,
  rock: rockHandler,
  prop: propHandler,
  /** A door in a building's wall came with the building. */
  door(world, item) {
    if (!world.claimed.has(item.id)) freeDoor(world, item)
  },
  item: itemMarker,
  monster: monsterMarker,
  npc: npcMarker,
  spawn: spawnHandler,
  trigger: triggerVolume,
  light: lightItem,
  note: noteMarker,
}
