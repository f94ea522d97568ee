// How much higher a picture must hang to clear the dado rail and the kitchen's counters. The world builder asks.

import { DEGREES, mod, pointInPolygon } from '../../shared/maths'
import type { HangInfo, MapItem, MapWorld, Point2 } from '../../world/types'
import { itemsOn, measure, roomsOn, signedArea, storeyOf } from './plan'
import { MANOR_DIMENSIONS, roomStyle } from './style'

/** Furniture kind → height of its back, and its half width by variant. */
const COUNTER_HEIGHTS = new Map<string | undefined, { height: number; halves: number[] }>([
  ['plan de travail', { height: 1.37, halves: [1, 0.8, 0.7, 0.6] }],
  ['évier', { height: 1.37, halves: [0.65] }],
])
/** Bare wall that is left above a rail, above a counter and under the cornice. */
const MARGIN = { rail: 0.08, counter: 0.1, cornice: 0.15 }

export function hangHeight(world: MapWorld, item: MapItem, { bottom, top, half = 0.6 }: HangInfo): number {
  const floor = world.floors.find(({ id }) => id === storeyOf(item))
  if (!floor) return 0
  const [room] = roomsOn(world, floor.id)
    .filter(({ pts }) => pointInPolygon(pts, item.x, item.y))
    .sort((a, b) => Math.abs(signedArea(a.pts)) - Math.abs(signedArea(b.pts)))
  if (!room) return 0

  const { wains } = roomStyle(room, floor)
  const overRail = wains && wains !== 'plein' ? wains + MANOR_DIMENSIONS.rail + MARGIN.rail : 0
  const needed = Math.max(overRail, overCounters(itemsOn(world, 'furniture', floor.id), item, half))
  const headroom = (room.height || floor.height) - MANOR_DIMENSIONS.cornice - MARGIN.cornice - top
  return Math.max(0, Math.min(needed - bottom, headroom))
}

function overCounters(furniture: MapItem[], item: MapItem, half: number): number {
  const angle = (item.rot ?? 0) * DEGREES
  const lateral: Point2 = [Math.cos(angle), Math.sin(angle)]
  const facing: Point2 = [Math.sin(angle), -Math.cos(angle)]
  let needed = 0
  for (const { kind, variant, x, y } of furniture) {
    const counter = COUNTER_HEIGHTS.get(kind)
    if (!counter) continue
    const ahead = measure([item.x, item.y], [x, y], facing)
    const aside = Math.abs(measure([item.x, item.y], [x, y], lateral))
    const reach = counter.halves[mod(Math.floor(variant ?? 0), counter.halves.length)] + half
    if (ahead > -0.1 && ahead < 0.9 && aside < reach)
      needed = Math.max(needed, counter.height + MARGIN.counter)
  }
  return needed
}
