// A room's ceiling: the slab, open over stairs and roof breaches, and what frames those openings.

import { pointInPolygon } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import { centroid, pointsBounds } from '../../world/geo'
import type { Bounds, MapItem } from '../../world/types'
import { addPatchedHole, addRoofBreach, BREACH_RADIUS } from './breche'
import { addDome } from './coupole'
import { circlePoints, flatWithHoles } from './formes'
import { MANOR_MATERIALS as M } from './matieres'
import { itemsOn, roomsOn } from './plan'
import { addCeilingStructure } from './poutres'
import type { Dressing } from './types'

/** Metres of ceiling that one tile of its texture covers. */
const TILE = 2.5
const WELL_FRAME = { thickness: 0.14, height: 0.2 }

export function addCeiling(dressing: Dressing): void {
  const { world, floor, storey, style, within, corners, decor, e, H, C } = dressing
  if (style.ceil === 'coupole') {
    addDome(dressing)
    return
  }
  if (isGallery(dressing)) return

  const upstairs = world.floors.find(other => other !== floor && Math.abs(other.elevation - e - H) < 0.6)
  const wells = world.stairs
    .filter(({ holeFloor }) => holeFloor === upstairs?.id)
    .filter(({ x, y, corners }) => [[x, y], ...corners].some(([px, py]) => isUnder(dressing, px, py)))
    .map(stairs => stairs.corners)
  const rooms = within.filter(({ top }) => top >= H).map(({ outline }) => outline)
  const breaches = style.breach ? holeMarkers(dressing, storey) : []
  const holes = [...wells, ...rooms, ...breaches.map(({ x, y }) => circlePoints(x, y, BREACH_RADIUS, 24))]
  const material = style.ceil === 'verrière' ? M.glass() : style.ceil === 'cave' ? M.stone() : M.plaster()
  decor.bake(flatWithHoles(corners, holes, C, 'down', TILE), material, [e, C], 0.85, 5)

  addCeilingStructure(dressing, [...wells, ...rooms].map(pointsBounds))
  for (const well of wells) frameStairwell(dressing, pointsBounds(well))
  for (const { x, y } of breaches) addRoofBreach(dressing, x, y)
  if (upstairs) for (const { x, y } of holeMarkers(dressing, upstairs.id)) addPatchedHole(dressing, x, y)
}

/** It lies inside a taller room below, which draws the one ceiling of both. */
function isGallery({ world, polygon, e, H }: Dressing): boolean {
  const [x, y] = centroid(polygon)
  return world.floors.some(
    ({ id, elevation, height }) =>
      elevation < e - 0.5 &&
      roomsOn(world, id).some(
        hall => Math.abs(elevation + (hall.height || height) - e - H) < 0.3 && pointInPolygon(hall.pts, x, y),
      ),
  )
}

function holeMarkers(dressing: Dressing, storey: string): MapItem[] {
  return itemsOn(dressing.world, 'furniture', storey).filter(
    ({ kind, x, y }) => kind === 'trou rapiécé' && isUnder(dressing, x, y),
  )
}

/** Under this ceiling, and not under that of a room inside this one. */
function isUnder({ polygon, within, H }: Dressing, x: number, y: number): boolean {
  return (
    pointInPolygon(polygon, x, y) &&
    !within.some(({ outline, top }) => top >= H && pointInPolygon(outline, x, y))
  )
}

function frameStairwell({ decor, e, C }: Dressing, [x0, z0, x1, z1]: Bounds): void {
  const { thickness: t, height } = WELL_FRAME
  const y = C - 0.09
  const boards = [
    ...[z0 - t / 2, z1 + t / 2].map(z => boxAt(x1 - x0 + 2 * t, height, t, (x0 + x1) / 2, y, z)),
    ...[x0 - t / 2, x1 + t / 2].map(x => boxAt(t, height, z1 - z0, x, y, (z0 + z1) / 2)),
  ]
  for (const board of boards) decor.bake(board, M.trim('#2a180e'), [e, C], 0.5, 17)
}
