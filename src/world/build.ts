// An exterior map becomes a place that one can walk through. The engine and the map viewer call it once the
// models that the map needs are loaded.

import { pointsBounds } from './geo'
import { BatchBuilder } from './models/batch'
import { renderMode } from './models/catalog'
import { EXT } from './outdoors/handlers-ext'
import { buildSea, buildTerrainMesh, installGround } from './outdoors/terrain'
import { FINAL_HOOKS } from './registre'
import { dispatchItems } from './scene/dispatch'
import { finishWorld } from './scene/finish'
import { settleItemMarks } from './scene/settle'
import { closeSolids } from './scene/solids'
import { MapWorld } from './scene/world'
import type { MapWorld as BuiltWorld, MapDocument } from './types'

const AREAS: ReadonlySet<string> = new Set(['water', 'zone', 'forest'])

/**
 * The order carries meaning: `paintPaths` works on the map before a world exists, the ground
 * precedes the items, and the walking heights are wrapped after the items and rims have had their
 * turn. Fog and weather run in both render modes, the other passes in the final one.
 */
export function buildExterior(map: MapDocument): BuiltWorld {
  const final = renderMode() === 'final'
  if (final) FINAL_HOOKS.paintPaths?.(map)

  const world: BuiltWorld = new MapWorld(map)
  world.size = map.size
  world.waterLevel = map.waterLevel ?? 0
  world.batch = new BatchBuilder()
  world.batchOf = () => world.batch
  world.parentOf = () => world.group
  installGround(world)
  listAreas(world)

  const terrain = buildTerrainMesh(world)
  if (final) FINAL_HOOKS.terrainSkin?.(world, terrain)
  buildSea(world)
  dispatchItems(world, map.items, EXT)
  if (final) FINAL_HOOKS.rims?.(world)
  closeSolids(world)
  if (final) {
    FINAL_HOOKS.groundCover?.(world)
    FINAL_HOOKS.border?.(world)
    FINAL_HOOKS.breaches?.(world)
  }
  // Each wrapper keeps the `walkAt` it finds and calls it. Roads therefore build on what the rims
  // may have put there, and decks, coming last, can top both.
  if (world.roads) walkOnRoads(world)
  if (world.decks?.length) walkOnDecks(world)
  finishWorld(world, { settleItemMarks })

  FINAL_HOOKS.fog?.(world)
  FINAL_HOOKS.weather?.(world)
  if (final) {
    FINAL_HOOKS.puddles?.(world)
    FINAL_HOOKS.drips?.(world)
    FINAL_HOOKS.reflets?.(world)
  }
  return world
}

/** The areas under a point, and what keeps scattered trees away. */
function listAreas(world: BuiltWorld): void {
  const { items } = world.map
  for (const o of items) {
    const { pts } = o
    // An outline needs three points to enclose anything; shorter ones are left out of `polys`, and
    // so out of `waters` below.
    if (AREAS.has(o.type) && pts && pts.length >= 3) world.polys.push({ o, pts, bb: pointsBounds(pts) })
  }
  // A path is a line, so two points are enough here. `waters` holds the same records as `polys`,
  // not copies.
  world.blockers = {
    buildings: items.filter(item => item.type === 'building'),
    paths: items
      .filter(item => item.type === 'path' && (item.pts?.length ?? 0) >= 2)
      .map(o => ({ o, bb: pointsBounds(o.pts!) })),
    waters: world.polys.filter(poly => poly.o.type === 'water'),
  }
}

function walkOnRoads(world: BuiltWorld): void {
  const { walkAt, heightAt } = world
  const roads = world.roads!
  world.walkAt = (x, z) => {
    const lift = roads.liftAt(x, z)
    // The lift counts from the bare ground, not from the present walking height, so the two don't
    // add up: ground 1, lift 0.2 and a rim at 1.5 give 1.5, not 1.7.
    return lift > 0 ? Math.max(walkAt(x, z), heightAt(x, z) + lift) : walkAt(x, z)
  }
}

function walkOnDecks(world: BuiltWorld): void {
  const { walkAt } = world
  const decks = world.decks!
  world.walkAt = (x, z) => {
    let height = walkAt(x, z)
    for (const deck of decks) {
      const top = deck.at(x, z)
      // `null` means that the deck doesn't cover this point. A deck lower than the ground changes
      // nothing.
      if (top !== null && top > height) height = top
    }
    return height
  }
}
