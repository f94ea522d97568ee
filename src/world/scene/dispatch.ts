// Builds the items of a map, each with the handler of its type: the ground's areas first, then lines, then what
// stands on them. An item that fails costs itself, never the map. Called by both builders.
import { ITEM_TYPES } from '../map-model'
import { catalogModel, renderMode } from '../models/catalog'
import { FINAL_HOOKS } from '../registre'
import type { Geometry2, HandlerTable, MapItem, MapWorld } from '../types'

const RANKS: Readonly<Record<Geometry2, number>> = { poly: 0, line: 1, rect: 2, point: 3 }
/** After the rooms, walls and stairs it stands among, before the doors and what lies on it. */
const FURNITURE_RANK = 2.5
/** What stands on furniture finds it there. */
const STACKED_RANK = 2.6
/** Tents and platforms, before what stands on their floors. */
const FLOOR_RANK = 2.9
const UNKNOWN_RANK = 9

export function dispatchItems(world: MapWorld, items: readonly MapItem[], table: HandlerTable): void {
  const ranked = items.map(item => ({ item, rank: rankOf(item) })).sort((a, b) => a.rank - b.rank)
  for (const { item } of ranked) {
    if (!Object.hasOwn(table, item.type)) continue
    const batch = world.batchOf(item)
    batch.id = item.id
    try {
      table[item.type](world, item)
    } catch (error) {
      console.warn(`Vue 3D : élément ${item.id} (${item.type}) ignoré`, error)
    }
    batch.id = null
  }
}

function rankOf(item: MapItem): number {
  const { type } = item
  if (type === 'furniture')
    return catalogModel(item)?.root.userData.info?.stack ? STACKED_RANK : FURNITURE_RANK
  if (type === 'prop' && renderMode() === 'final' && FINAL_HOOKS[`prop:${item.kind}`]) return FLOOR_RANK
  return Object.hasOwn(ITEM_TYPES, type) ? RANKS[ITEM_TYPES[type].geom] : UNKNOWN_RANK
}
