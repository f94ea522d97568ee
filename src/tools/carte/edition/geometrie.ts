// Where the items of a map are: what lies under the cursor, what the grid and the walls attract.
import { clamp, DEGREES, pointInPolygon } from '../../../shared/maths'
import {
  centroid,
  fromBuildingLocal,
  polylineDistance,
  rectCorners,
  toBuildingLocal,
} from '../../../world/geo'
import type { Geometry2, MapItem, Point2 } from '../../../world/types'
import { estInterieur, etat, surEtage } from '../etat'
import { typeDe } from '../mots'
import { px } from '../toile/vue'
import type { Poignee } from '../types'

/** Pixels. */
const TOLERANCE = 7
const PORTEE_POIGNEE = 8
/** Metres. */
const PORTEE_MUR = 0.8
const PLUS_PETIT_COTE = 0.5
const DU_DESSUS: Geometry2[] = ['point', 'rect', 'line', 'poly']

export const auCentimetre = (metres: number): number => Math.round(metres * 100) / 100 + 0

export const pasDAimant = (): number => (estInterieur() ? 0.25 : 1)

export function snapValue(metres: number): number {
  return auCentimetre(etat.snap ? Math.round(metres / pasDAimant()) * pasDAimant() : metres)
}

export const aimanter = (x: number, y: number): Point2 => [snapValue(x), snapValue(y)]

/** Nothing for an item that has no place on the canvas: an unknown type, a damaged position. */
export function geometrieDe({ type, x, y, pts }: MapItem): Geometry2 | null {
  const geometrie = typeDe(type)?.geom
  if (!geometrie) return null
  if (geometrie === 'point' || geometrie === 'rect') return estPoint([x, y]) ? geometrie : null
  return Array.isArray(pts) && pts.length > 0 && pts.every(estPoint) ? geometrie : null
}

const estPoint = (p: unknown): boolean => Array.isArray(p) && Number.isFinite(p[0]) && Number.isFinite(p[1])

export const estOuverture = ({ type }: MapItem): boolean => type === 'door' || type === 'window'

export const rayonDe = (item: MapItem): number => (typeDe(item.type)?.r ?? 0) * (item.scale || 1)

/** The vertices or corners of an item; a point has none. */
export function contour(item: MapItem): Point2[] {
  const geometrie = geometrieDe(item)
  if (geometrie === 'rect') return rectCorners(item)
  return geometrie === 'line' || geometrie === 'poly' ? item.pts! : []
}

/** Where an item's name and badge stand. */
export function ancre(item: MapItem): Point2 {
  const geometrie = geometrieDe(item)
  if (geometrie === 'poly') return centroid(item.pts!)
  return geometrie === 'line' ? item.pts![Math.floor(item.pts!.length / 2)] : [item.x, item.y]
}

export function hitTest(x: number, y: number): MapItem | undefined {
  const candidats = etat.map.items.filter(surEtage)
  for (const geometrie of DU_DESSUS) {
    const trouve = candidats.findLast(
      item => geometrieDe(item) === geometrie && touche(item, geometrie, x, y),
    )
    if (trouve) return trouve
  }
  return undefined
}

function touche(item: MapItem, geometrie: Geometry2, x: number, y: number): boolean {
  const t = px(TOLERANCE)
  switch (geometrie) {
    case 'point':
      return Math.hypot(x - item.x, y - item.y) <= Math.max(rayonDe(item), 1.6 * t)
    case 'rect': {
      const [u, v] = toBuildingLocal(item, x, y)
      return Math.abs(u) <= (item.w ?? 0) / 2 + t && Math.abs(v) <= (item.d ?? 0) / 2 + t
    }
    case 'line':
      return polylineDistance(item.pts!, x, y) <= Math.max((item.width || item.thickness || 0) / 2, t)
    case 'poly':
      return pointInPolygon(item.pts!, x, y)
  }
}

export function handleAt(item: MapItem, x: number, y: number): Poignee | null {
  const i = contour(item).findIndex(([u, v]) => Math.hypot(x - u, y - v) <= px(PORTEE_POIGNEE))
  if (i < 0) return null
  return geometrieDe(item) === 'rect' ? { corner: i } : { vertex: i }
}

/** Lays a door or a window onto the nearest wall in reach, and along it. */
export function snapToWall(item: MapItem): boolean {
  let mieux: Pick<MapItem, 'x' | 'y' | 'rot'> | null = null
  let portee = PORTEE_MUR
  for (const mur of etat.map.items.filter(autre => autre.type === 'wall' && surEtage(autre))) {
    const points = contour(mur)
    for (let i = 1; i < points.length; i++) {
      const [ax, ay] = points[i - 1]
      const [dx, dy] = [points[i][0] - ax, points[i][1] - ay]
      if (!dx && !dy) continue
      const t = clamp(((item.x - ax) * dx + (item.y - ay) * dy) / (dx * dx + dy * dy), 0, 1)
      const [x, y] = [ax + t * dx, ay + t * dy]
      const distance = Math.hypot(item.x - x, item.y - y)
      if (distance >= portee) continue
      portee = distance
      mieux = { x: auCentimetre(x), y: auCentimetre(y), rot: Math.round(Math.atan2(dy, dx) / DEGREES) + 0 }
    }
  }
  Object.assign(item, mieux)
  return mieux !== null
}

/** The fields that move an item. */
export function decale(item: MapItem, dx: number, dy: number): Partial<MapItem> {
  const vers = ([x, y]: Point2): Point2 => [auCentimetre(x + dx), auCentimetre(y + dy)]
  const geometrie = geometrieDe(item)
  if (!geometrie) return {}
  if (geometrie === 'line' || geometrie === 'poly') return { pts: item.pts!.map(vers) }
  const [x, y] = vers([item.x, item.y])
  return { x, y }
}

/** The fields that bring a handle to a point. A rectangle keeps its turn and the opposite corner. */
export function etire(item: MapItem, poignee: Poignee, [x, y]: Point2): Partial<MapItem> {
  if ('vertex' in poignee) {
    // The two ends of a closed wall are one corner.
    const [tx, ty] = item.pts![poignee.vertex]
    return { pts: item.pts!.map((p): Point2 => (p[0] === tx && p[1] === ty ? [x, y] : p)) }
  }
  const [ox, oy] = rectCorners(item)[(poignee.corner + 2) % 4]
  const oppose = { x: ox, y: oy, rot: item.rot }
  const [u, v] = toBuildingLocal(oppose, x, y).map(
    c => (c < 0 ? -1 : 1) * Math.max(Math.abs(c), PLUS_PETIT_COTE),
  )
  const [cx, cy] = fromBuildingLocal(oppose, u / 2, v / 2).map(auCentimetre)
  return { x: cx, y: cy, w: auCentimetre(Math.abs(u)), d: auCentimetre(Math.abs(v)) }
}
