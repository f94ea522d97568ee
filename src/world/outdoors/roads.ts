// Roads and tracks are drawn a little above the terrain, so that no ridge pokes through them. Whoever walks,
// falls or comes to rest on one is carried by it. The path handler lays them; the exterior walks on them.
import type { Vector3 } from 'three'
import type { MapWorld, RoadSurfaces } from '../types'

/** Side of a square of the look-up grid. */
const CELL = 4
/** Stretches overlap by this much, which closes the outside of a bend. */
const BEND = 0.35

interface Stretch {
  ax: number
  az: number
  dx: number
  dz: number
  /** Squared length. */
  long: number
  first: boolean
  last: boolean
  half: number
  lift: number
  hard: boolean
}

export class Roads implements RoadSurfaces {
  private readonly cells = new Map<number, Stretch[]>()

  lay(samples: readonly Vector3[], width: number, lift: number, hard: boolean): void {
    const half = width / 2
    for (let i = 1; i < samples.length; i++) {
      const a = samples[i - 1]
      const b = samples[i]
      const [dx, dz] = [b.x - a.x, b.z - a.z]
      const long = dx * dx + dz * dz
      if (long === 0) continue
      const last = i === samples.length - 1
      const stretch = { ax: a.x, az: a.z, dx, dz, long, first: i === 1, last, half, lift, hard }
      for (let cx = cell(Math.min(a.x, b.x) - half); cx <= cell(Math.max(a.x, b.x) + half); cx++) {
        for (let cz = cell(Math.min(a.z, b.z) - half); cz <= cell(Math.max(a.z, b.z) + half); cz++) {
          const key = keyOf(cx, cz)
          const there = this.cells.get(key)
          if (there) there.push(stretch)
          else this.cells.set(key, [stretch])
        }
      }
    }
  }

  liftAt(x: number, z: number): number {
    let lift = 0
    for (const stretch of this.near(x, z)) {
      if (stretch.lift > lift && covers(stretch, x, z)) lift = stretch.lift
    }
    return lift
  }

  hardAt(x: number, z: number): boolean {
    return this.near(x, z).some(stretch => stretch.hard && covers(stretch, x, z))
  }

  private near(x: number, z: number): readonly Stretch[] {
    return this.cells.get(keyOf(cell(x), cell(z))) ?? NONE
  }
}
const NONE: readonly Stretch[] = []

/** The ground that one sees: the terrain, or the road on it. What stands outdoors stands on this. */
export function surfaceAt(world: Pick<MapWorld, 'heightAt' | 'roads'>, x: number, z: number): number {
  return world.heightAt(x, z) + (world.roads?.liftAt(x, z) ?? 0)
}

const cell = (metres: number) => Math.floor(metres / CELL)
const keyOf = (cx: number, cz: number) => cx * 0x10000 + cz

function covers({ ax, az, dx, dz, long, first, last, half }: Stretch, x: number, z: number): boolean {
  const length = Math.sqrt(long)
  const along = ((x - ax) * dx + (z - az) * dz) / length
  if (along < (first ? 0 : -BEND) || along > length + (last ? 0 : BEND)) return false
  return Math.abs((x - ax) * dz - (z - az) * dx) <= half * length
}
