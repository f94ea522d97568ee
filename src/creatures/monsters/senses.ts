// What a walker sees, and how it keeps clear of walls and of others: for monsters and civilians alike.
import { Vector3 } from 'three'
import { angleDelta, DEGREES } from '../../shared/maths'
import type { Backstop, LineTest, Senses } from '../types'

type Place = { x: number; z: number }

/** `shot` and `steps`: metres at which Dada is heard. */
export const MONSTER_SENSES = {
  fov: 110 * DEGREES,
  sight: 14,
  feel: 0.9,
  shot: { pistol: 25, rifle: 32, shotgun: 35 },
  steps: { run: 5, walk: 2 },
}

/** The way round the range's wall leads this far past its end, and this far off its face; `near` counts as there. */
const DETOUR = { past: 0.7, off: 0.45, near: 0.25 }
const SEPARATION = 1.6
/** Kept between a walker and the wall's ends and faces. */
const WALL_MARGIN = { end: 0.3, face: 0.35 }
const NOBODY: readonly Place[] = []

const _from = new Vector3()
const _to = new Vector3()

/** Metres of height from which two are on different floors. */
const STOREY = 1.5

export const onOneLevel = (a: { y: number }, b: { y: number }): boolean => Math.abs(a.y - b.y) < STOREY
export const bearing = (a: Place, b: Place): number => Math.atan2(b.x - a.x, b.z - a.z)
export const groundDistance = (a: Place, b: Place): number => Math.hypot(b.x - a.x, b.z - a.z)

/** The line, which is dear, is tested last. */
export function seesTarget(
  eye: Vector3,
  gaze: number,
  target: Vector3,
  { feel, sight, fov }: Senses,
  clear: LineTest,
): boolean {
  const d = groundDistance(eye, target)
  if (d >= feel && (d > sight || Math.abs(angleDelta(gaze, bearing(eye, target))) > fov / 2)) return false
  return clear(eye, target)
}

export interface Steering {
  others?: readonly Place[]
  wall?: Backstop | null
  avoid?: number
}

/** The yaw that leads to `to`, round the wall and past the others; null for who stands there already. */
export function steerToward(
  from: Vector3,
  to: Vector3,
  { others = NOBODY, wall = null, avoid = 1.4 }: Steering = {},
): number | null {
  const aim = (wall && detour(from, to, wall)) ?? to
  const length = groundDistance(from, aim)
  if (length < 1e-6) return null
  let x = (aim.x - from.x) / length
  let z = (aim.z - from.z) / length
  for (const other of others) {
    const d = groundDistance(from, other)
    if (d < 1e-4 || d > avoid) continue
    const k = (((avoid - d) / avoid) * SEPARATION) / d
    x += (from.x - other.x) * k
    z += (from.z - other.z) * k
  }
  return Math.atan2(x, z)
}

function detour(from: Vector3, to: Vector3, wall: Backstop): Vector3 | null {
  const a = wall.worldToLocal(_from.copy(from))
  const b = wall.worldToLocal(_to.copy(to))
  if (Math.sign(a.z) === Math.sign(b.z) || Math.abs(a.z - b.z) <= 1e-6) return null
  const crossing = a.x + ((b.x - a.x) * a.z) / (a.z - b.z)
  const end = wall.geometry.parameters.width / 2 + DETOUR.past
  if (Math.abs(crossing) >= end) return null
  const side = Math.sign(crossing) || Math.sign(a.x) || 1
  // From the corner the straight way still crosses the wall's line too early: who got there walks on round it.
  const there = side * a.x > end - DETOUR.near && Math.abs(a.z) < DETOUR.off + DETOUR.near
  return wall.localToWorld(_to.set(side * end, 0, DETOUR.off * Math.sign(there ? b.z : a.z))).setY(0)
}

/** Moves `p` out of a circle on the ground. */
export function pushFrom(p: Vector3, centre: Place, radius: number): void {
  const d = groundDistance(p, centre)
  if (d >= radius) return
  if (d < 1e-4) p.x += radius
  else {
    p.x += ((p.x - centre.x) * (radius - d)) / d
    p.z += ((p.z - centre.z) * (radius - d)) / d
  }
}

/** Moves `p` out of the wall, on the side where it is. */
export function keepOffWall(p: Vector3, wall: Backstop): void {
  const { width, depth } = wall.geometry.parameters
  const local = wall.worldToLocal(_from.copy(p))
  const face = depth / 2 + WALL_MARGIN.face
  if (Math.abs(local.x) >= width / 2 + WALL_MARGIN.end || Math.abs(local.z) >= face) return
  local.z = local.z < 0 ? -face : face
  p.copy(wall.localToWorld(local)).setY(0)
}
