// Dresses one room of a house: its floor, its ceiling, each of its walls, and the cloth that hangs in it.
// The world builder calls it before any wall, door or piece of furniture stands.

import { hangFlaps } from '../../effects/air/rabats'
import { pointInPolygon } from '../../shared/maths'
import { type Generator, hashStr, xorshift } from '../../shared/random'
import type { InteriorFloor, MapItem, MapWorld } from '../../world/types'
import { hangRags } from '../chiffons'
import { Decor } from './decor'
import { surveyWall } from './decoupes'
import { MANOR_MATERIALS } from './matieres'
import { dressWall } from './parois'
import { addCeiling } from './plafond'
import { cleanPolygon, insetCorners, roomEdges, roomsWithin, wallSegments } from './plan'
import { layFloor } from './sol'
import { MANOR_DIMENSIONS, roomStyle } from './style'
import type { Dressing } from './types'

const SHORTEST_WALL = 0.3
/** Heavy velvet in still air. */
const DRAPE_AIR = { wind: 0.04, turb: 0.12, cn: 3, flutter: 0.3 }

export function roomDress(world: MapWorld, room: MapItem, floor: InteriorFloor): void {
  const polygon = cleanPolygon(room.pts ?? [])
  if (polygon.length < 3) return
  const storey = room.floor ?? floor.id
  const segments = wallSegments(world, storey)
  const edges = roomEdges(polygon, segments)
  const corners = insetCorners(edges)
  const within = roomsWithin(world, storey, floor, polygon)
  const style = roomStyle(room, floor)
  const e = floor.elevation
  const H = room.height || floor.height
  // biome-ignore format: a record
  const dressing: Dressing = {
    world, room, floor, storey, style, polygon, corners, within, segments, e, H, C: e + H - MANOR_DIMENSIONS.slab,
    random: roomRandom(room.id), decor: new Decor(), drapes: [], hangLater: [],
  }

  const wells = world.stairs.filter(
    ({ holeFloor, x, y }) => holeFloor === floor.id && pointInPolygon(polygon, x, y),
  )
  layFloor(dressing, corners, [...wells.map(well => well.corners), ...within.map(({ outline }) => outline)])
  addCeiling(dressing)
  for (const [index, edge] of edges.entries()) {
    const [corner, next] = [corners[index], corners[(index + 1) % corners.length]]
    const length = Math.hypot(next[0] - corner[0], next[1] - corner[1])
    if (length >= SHORTEST_WALL) dressWall(dressing, surveyWall(dressing, { ...edge, corner, length }, index))
  }

  const { decor, drapes, hangLater } = dressing
  decor.install(world, room, `habillage:${room.name || room.kind}`, false)
  if (style.drape)
    hangRags(world, room, drapes, MANOR_MATERIALS.drape(style.drape), null, { ...DRAPE_AIR, ground: e })
  if (hangLater.length) hangFlaps(world, hangLater)
}

/** The ceiling draws from it first, then wall after wall. */
export function roomRandom(text: string): Generator {
  return xorshift(hashStr(text))
}
