// What stops blood and flesh in the air on a map. The engine tells, as it tells where the ground is; the target range has
// nothing of the kind.
import { type Object3D, Ray, Vector3 } from 'three'

export interface Obstacle {
  distance: number
  point: Vector3
  /** Towards where the ray came from. */
  normal: Vector3
  surface?: string
  /** None for the ground. */
  object?: Object3D | null
}
export type ObstacleFinder = (ray: Ray, far: number) => Obstacle | null

/** What they fly through. */
const LEAVES = 'feuillage'
/** Steps of each part of a direction: what lies within six degrees is looked at once. */
const FINE = 10

/** Hats and limbs: m/s below which they stay where they are, half their width, and what a wall gives back. */
const SLOW = 0.2
const BULK = 0.12
const BOUNCE = 0.25
const STEEP = 0.6

let _find: ObstacleFinder | null = null

/** For the whole page. */
export function setObstacleFinder(find: ObstacleFinder | null): void {
  _find = find
}

export const hasObstacles = (): boolean => _find !== null

const _ray = new Ray()

/** The nearest thing within `far` metres; `dir` has length 1. */
export function obstacle(from: Vector3, dir: Vector3, far: number): Obstacle | null {
  const found = _find?.(_ray.set(from, dir), far)
  if (!found || found.surface === LEAVES) return null
  // A sheet with two sides may be hit from behind.
  const normal = found.normal.clone()
  if (normal.dot(dir) > 0) normal.negate()
  return { ...found, normal }
}

const _way = new Vector3()

/**
 * Throws back what flies into a wall within `step` seconds: `at` and its own speed say where it is going, `speeds` are
 * those of all its parts. Floors are another matter.
 */
export function throwBack(at: Vector3, speed: Vector3, speeds: readonly Vector3[], step: number): void {
  const quick = speed.length()
  if (!_find || quick < SLOW) return
  const wall = obstacle(at, _way.copy(speed).divideScalar(quick), quick * step + BULK)
  if (!wall || Math.abs(wall.normal.y) > STEEP) return
  for (const v of speeds) {
    const into = v.dot(wall.normal)
    if (into < 0) v.addScaledVector(wall.normal, -(1 + BOUNCE) * into)
  }
}

/** The nearest thing between two places that isn't ground. */
export function wallBetween(from: Vector3, to: Vector3): Obstacle | null {
  if (!_find) return null
  const far = _way.subVectors(to, from).length()
  const wall = obstacle(from, _way.divideScalar(far), far)
  return wall && Math.abs(wall.normal.y) < STEEP ? wall : null
}

/** What stands round one point. A blast sends hundreds of drops from a wound, and only a few dozen ways are looked at. */
export class Surroundings {
  private readonly seen = new Map<number, Obstacle | null>()

  constructor(
    readonly from: Vector3,
    private readonly far: number,
  ) {}

  knows(dir: Vector3): boolean {
    return this.seen.has(cellOf(dir))
  }

  towards(dir: Vector3): Obstacle | null {
    const cell = cellOf(dir)
    let found = this.seen.get(cell)
    if (found === undefined) this.seen.set(cell, (found = obstacle(this.from, dir, this.far)))
    return found
  }
}

function cellOf({ x, y, z }: Vector3): number {
  const part = (a: number) => Math.round(a * FINE) + FINE
  return (part(x) * 32 + part(y)) * 32 + part(z)
}
