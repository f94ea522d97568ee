// What the map offers to those who walk on it: lines to patrol, places to go to, and the dome's airlock.
import { DEGREES } from '../../shared/maths'
import type { InteriorFloor, MapItem, MapWorld, Point2 } from '../../world/types'
import type { Airlock, PositionXZ } from '../types'

/** A patrol keeps this far inside its fence. */
const PATROL_INSET = 1.3
/** From the dome's centre to the middle of a side, and from there along the airlock. */
const DOME_WALL = 11.5 * Math.cos(Math.PI / 8)
const AIRLOCK = { out: 6.4, mid: 1.8, in: -2.6 }
/** Things worth walking to, and how far in front of them one stops. */
const SPOT_DISTANCES = new Map([
  ['poste de travail', 1.8],
  ['caisses de matériel', 1.8],
  ['tente militaire', 4.6],
  ['générateur', 1.8],
  ['caméra', 1.8],
  ['projecteur', 1.8],
])

export interface Site {
  center: PositionXZ
  /** Longest first. */
  fences: { id: string; pts: PositionXZ[]; len: number }[]
  sas: Airlock | null
  spots: PositionXZ[]
}

export function surveySite(world: MapWorld): Site {
  const { items } = world.map
  const props = items.filter(item => item.type === 'prop')
  const dome = props.find(item => item.kind === 'enceinte de verre')
  const [width, depth] = world.size ?? [0, 0]
  const center = dome ? { x: dome.x, z: dome.y } : { x: width / 2, z: depth / 2 }

  const fences = items
    .filter(item => item.type === 'fence' && (item.pts?.length ?? 0) >= 2)
    .map(({ id, pts }) => ({ id, pts: insetFence(pts!, center, PATROL_INSET), len: lengthOf(pts!) }))
    .sort((a, b) => b.len - a.len)

  const built = (world as { sas?: Airlock }).sas
  if (built && world.obstacles) fitInnerPoint(built, world)
  const sas = built ?? (dome ? airlockOf(dome) : null)

  const spots = props.flatMap(({ kind, x, y }) => {
    const distance = SPOT_DISTANCES.get(kind ?? '')
    return distance ? insetFence([[x, y]], center, distance) : []
  })
  if (sas) spots.push(sas.out)
  return { center, fences, sas, spots }
}

/** The first floor when the item names none that exists; null outdoors. */
export function floorOf({ floors }: MapWorld, item: MapItem): InteriorFloor | null {
  return floors.find(floor => floor.id === item.floor) ?? floors[0] ?? null
}

/** Each point moved towards the centre. */
function insetFence(points: Point2[], center: PositionXZ, distance: number): PositionXZ[] {
  return points.map(([x, z]) => {
    const k = distance / (Math.hypot(center.x - x, center.z - z) || 1)
    return { x: x + (center.x - x) * k, z: z + (center.z - z) * k }
  })
}

function lengthOf(points: Point2[]): number {
  return points.slice(1).reduce((sum, [x, z], i) => sum + Math.hypot(x - points[i][0], z - points[i][1]), 0)
}

/** Of a dome that is only sketched. */
function airlockOf({ x, y, rot = 0 }: MapItem): Airlock {
  const dir = { x: Math.sin(rot * DEGREES), z: -Math.cos(rot * DEGREES) }
  const at = (along: number) => ({ x: x + dir.x * (DOME_WALL + along), z: y + dir.z * (DOME_WALL + along) })
  return { out: at(AIRLOCK.out), mid: at(AIRLOCK.mid), in: at(AIRLOCK.in), dir, spraying: 0 }
}

/** The inner end stops short of whatever stands in the dome. */
function fitInnerPoint({ mid, dir, in: inner }: Airlock, { obstacles }: MapWorld): void {
  const side = Math.sign((inner.x - mid.x) * dir.x + (inner.z - mid.z) * dir.z) || -1
  const at = (along: number) => ({ x: mid.x + dir.x * side * along, z: mid.z + dir.z * side * along })
  let free = 1.5
  for (; free < 8; free += 0.25) {
    const probe = at(free + 0.25)
    const pushed = obstacles.resolve({ ...probe }, 0.35)
    if (Math.hypot(pushed.x - probe.x, pushed.z - probe.z) >= 0.02) break
  }
  Object.assign(inner, at(Math.max(2.6, free - 0.5)))
}
