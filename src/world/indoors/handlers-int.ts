// What builds each type of item indoors. Windows have no row: the wall they stand in draws them.
import { freeDoor, interiorExitDoor } from '../scene/doors'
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
import { addFurnishing, addInteriorZone, addRoom } from './interior-items'
import { addStairs } from './interior-stairs'
import { addWall } from './interior-walls'

export const INT: HandlerTable = {
  room: addRoom,
  wall: addWall,
  /** Its wall drew a claimed door; what is left is where it leads. */
  door(world, item) {
    if (!world.claimed.has(item.id)) freeDoor(world, item)
    else if (item.to) interiorExitDoor(world, item)
  },
  stairs: addStairs,
  furniture: addFurnishing,
  zone: addInteriorZone,
  item: itemMarker,
  monster: monsterMarker,
  npc: npcMarker,
  spawn: spawnHandler,
  trigger: triggerVolume,
  light: lightItem,
  note: noteMarker,
}
