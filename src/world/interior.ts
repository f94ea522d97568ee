// An interior map becomes a house that one can walk through, floor by floor. The engine and the map viewer call it
// once the models that the map needs are loaded; the viewer also looks into it from above.
import { Group } from 'three'
import { pointsBounds, toBuildingLocal } from './geo'
import { INT } from './indoors/handlers-int'
import { placeOpenings } from './indoors/interior-openings'
import { stairsGround, stairsRecord } from './indoors/interior-stairs'
import { roomBatcher } from './indoors/room-batches'
import { roomCells } from './indoors/rooms'
import { ITEM_TYPES } from './map-model'
import { BatchBuilder } from './models/batch'
import { renderMode } from './models/catalog'
import { flatSlab } from './models/flat-shapes'
import { RAIN_UNIFORMS } from './outdoors/weather'
import { FINAL_HOOKS } from './registre'
import { dispatchItems } from './scene/dispatch'
import { finishWorld } from './scene/finish'
import { settleItemMarks } from './scene/settle'
import { MapWorld } from './scene/world'
import type { MapWorld as BuiltWorld, MapDocument, MapFloor, Point2 } from './types'

const FLOOR_HEIGHT = 2.8
const GROUND_FLOOR: MapFloor = {
  id: 'f0',
  name: 'Rez-de-chaussée',
  elevation: 0,
  height: FLOOR_HEIGHT,
}
/** What is left of the walls when the viewer lowers them. */
const LOW_WALLS = 1.05
/** The ground outside reaches this far, and its top lies this much under the floor. */
const APRON = 30
const APRON_DEPTH = 0.08

/** `pieces` cuts the house into rooms, so that the game can leave out those that nobody sees. */
export function buildInterior(map: MapDocument, { pieces = false } = {}): BuiltWorld {
  const world: BuiltWorld = new MapWorld(map)
  world.parPieces = pieces
  world.size = map.size
  addFloors(world)
  for (const o of map.items) {
    const { type, pts } = o
    if ((type !== 'room' && type !== 'zone') || !pts || pts.length < 3) continue
    world.polys.push({ o, pts, bb: pointsBounds(pts), floor: world.floorOf(o).id })
  }
  world.stairs = map.items.filter(({ type }) => type === 'stairs').map(item => stairsRecord(world, item))
  placeOpenings(world)
  world.furn = []
  world.furnTop = item => furnitureTop(world, item.x, item.y, world.floorOf(item).id)
  world.ground = (x, z, state = { floor: null }) => stairsGround(world, x, z, state)

  dispatchItems(world, map.items, INT)
  // the materials are those of the exterior, where it may have rained a moment ago
  world.anims.push(() => void (RAIN_UNIFORMS.uRain.value = 0))
  layApron(world)
  if (renderMode() === 'final') FINAL_HOOKS.reflets?.(world)
  finishWorld(world, { settleItemMarks, roomCells, roomBatcher })
  return world
}

/** Shows the whole house, or cuts it open above a floor. */
export function setFloorView(world: BuiltWorld, floorId: string | null, cut: boolean): void {
  const chosen = cut ? world.floors.find(({ id }) => id === floorId) : undefined
  const hidden = new Set<string>()
  for (const { id, elevation, group } of world.floors) {
    group.visible = !chosen || elevation <= chosen.elevation + 0.01
    if (!group.visible) hidden.add(id)
  }
  for (const light of world.lights) {
    light.userData.off = hidden.has(light.userData.floor)
    light.intensity = light.userData.off ? 0 : light.userData.base
  }
}

/** Shrinks walls and doors to the height of a table, or back. */
export function setWallsLow(world: BuiltWorld, low: boolean): void {
  world.wallsLow = low
  for (const { walls, battants, elevation, height } of world.floors) {
    if (!walls) continue
    const factor = low ? Math.min(1, LOW_WALLS / height) : 1
    for (const group of [walls, battants]) {
      if (!group) continue
      group.scale.y = factor
      group.position.y = elevation * (1 - factor)
    }
  }
}

/** How the tools name a type of item. */
export function typeLabel(type: string): string {
  return Object.hasOwn(ITEM_TYPES, type) ? ITEM_TYPES[type].label : type
}

function addFloors(world: BuiltWorld): void {
  const { floors } = world.map
  world.floors = (floors?.length ? floors : [GROUND_FLOOR])
    .toSorted((a, b) => a.elevation - b.elevation)
    .map(({ id, name, elevation, height: clear }) => {
      const height = clear || FLOOR_HEIGHT
      const group = new Group()
      group.name = `étage:${id}`
      group.userData.floor = id
      world.group.add(group)
      return { id, name, elevation, height, group, batch: new BatchBuilder(), wallBatch: new BatchBuilder() }
    })
  const byId = new Map(world.floors.map(floor => [floor.id, floor]))
  const usual = world.floors.find(({ elevation }) => elevation === 0) ?? world.floors[0]
  world.floorOf = ({ floor }) => byId.get(floor ?? '') ?? usual
  world.batchOf = item => world.floorOf(item).batch
  world.parentOf = item => world.floorOf(item).group
  world.baseY = item => world.floorOf(item).elevation
}

function furnitureTop(world: BuiltWorld, x: number, z: number, floorId: string): number | null {
  const under = world.furn.find(({ o, floor, w, d }) => {
    if (floor !== floorId) return false
    const [u, v] = toBuildingLocal(o, x, z)
    return Math.abs(u) < w / 2 && Math.abs(v) < d / 2
  })
  return under ? under.top : null
}

/** The ground round the house, open where stairs lead down through it. */
function layApron(world: BuiltWorld): void {
  const floor = world.floors.reduce((a, b) => (Math.abs(b.elevation) < Math.abs(a.elevation) ? b : a))
  const top = floor.elevation - APRON_DEPTH
  const [w, d] = world.size
  const outline: Point2[] = [
    [-APRON, -APRON],
    [w + APRON, -APRON],
    [w + APRON, d + APRON],
    [-APRON, d + APRON],
  ]
  const shafts = world.stairs.filter(({ e0, e1 }) => Math.min(e0, e1) < top && Math.max(e0, e1) > top)
  const ground = flatSlab(
    outline,
    shafts.map(({ corners }) => corners),
    0.1,
  )
  floor.batch.put(ground, '#1c2218', 'dirt', 0, top, 0, 0, 0, 0, 1, 1, 1, { jitter: 0 })
}
