// Which doors and windows sit in which walls of a house. Found before anything is built, so that walls know their
// gaps and a door is never built twice.
import { clamp } from '../../shared/maths'
import { segmentDistance } from '../geo'
import type { InteriorFloor, MapItem, MapWorld, Point2, WallOpening } from '../types'

export const WALL_THICKNESS = 0.15
/** An item this far from a wall's face still belongs to it. */
const REACH = 0.35
/** What a wall keeps at both ends of a segment. */
const EDGE = 0.02

export function placeOpenings(world: MapWorld): void {
  world.openings = new Map()
  const walls = world.map.items.filter(({ type, pts }) => type === 'wall' && (pts?.length ?? 0) >= 2)
  for (const item of world.map.items) {
    if (item.type !== 'door' && item.type !== 'window') continue
    const floor = world.floorOf(item)
    const place = nearestSegment(
      item,
      walls.filter(wall => world.floorOf(wall) === floor),
    )
    if (!place) continue
    const { wall, k } = place
    const opening = openingAt(item, wall.pts![k], wall.pts![k + 1], k, floor)
    const list = world.openings.get(wall.id)
    if (list) list.push(opening)
    else world.openings.set(wall.id, [opening])
    world.claimed.add(item.id)
  }
}

function nearestSegment({ x, y }: MapItem, walls: readonly MapItem[]): { wall: MapItem; k: number } | null {
  let found: { wall: MapItem; k: number } | null = null
  let nearest = Number.POSITIVE_INFINITY
  for (const wall of walls) {
    const reach = (wall.thickness || WALL_THICKNESS) / 2 + REACH
    const pts = wall.pts!
    for (let k = 0; k + 1 < pts.length; k++) {
      const distance = segmentDistance(x, y, pts[k], pts[k + 1])
      if (distance >= reach || distance >= nearest) continue
      nearest = distance
      found = { wall, k }
    }
  }
  return found
}

function openingAt(item: MapItem, p: Point2, q: Point2, k: number, { height }: InteriorFloor): WallOpening {
  const door = item.type === 'door'
  const length = Math.hypot(q[0] - p[0], q[1] - p[1]) || 1e-9
  const s = ((item.x - p[0]) * (q[0] - p[0]) + (item.y - p[1]) * (q[1] - p[1])) / length
  const half = (item.width || (door ? 0.9 : 1)) / 2
  const a = clamp(s - half, EDGE, length - EDGE)
  const b = clamp(s + half, EDGE, length - EDGE)
  if (door) return { k, a, b, item, door, top: Math.min(2.1, height - 0.25) }
  return { k, a, b, item, door, top: Math.min(2, height - 0.3), sill: item.kind === 'lucarne' ? 1.3 : 0.9 }
}
