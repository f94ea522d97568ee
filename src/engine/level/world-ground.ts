// Where one stands on a built map: heights, floors, and what one bumps into. In a house with several floors the height
// of who asks decides on which of them he is.
import type { Vector3 } from 'three'
import { clamp, DEGREES } from '../../shared/maths'
import { inBounds, pointInPolygon } from '../../world/geo'
import { ASIDE } from '../../world/scene/collision'
import type { InteriorFloor, MapWorld, StairsRecord } from '../../world/types'

/** A surface this much higher is stepped onto. */
const STEP_UP = 0.45
/** Metres that nobody may come closer to the map's edge. */
const EDGE = 0.5
/** Metres. Who is farther than this from his last place was put there. */
const LONGEST_PUSH = 2
const BODY_RADIUS = 0.35

const SOILS: ReadonlyMap<string, 'gazon' | 'pierre'> = new Map([
  ['herbe', 'gazon'],
  ['herbe_haute', 'gazon'],
  ['roche', 'pierre'],
  ['gravier', 'pierre'],
  ['pave', 'pierre'],
])
const USUAL_GROUND = 'herbe'

/** Stairs with the turn of their rectangle worked out. */
interface Flight {
  stairs: StairsRecord
  cos: number
  sin: number
}

export class WorldGround {
  private readonly last = { x: 0, z: 0, floor: '' }
  /** Dada's position, once somebody follows him. */
  followed: (() => Vector3) | null = null
  /** Interiors with more than one floor. */
  readonly several: boolean
  private stored: string | null
  /** A floor set from outside holds until Dada next collides. */
  private forced = false
  private readonly flights: Flight[]

  constructor(
    private readonly world: MapWorld,
    start: string | null,
  ) {
    const { floors, stairs } = world
    this.several = world.kind === 'interieur' && floors.length > 1
    const usual = floors.find(({ elevation }) => Math.abs(elevation) < 0.01) ?? floors[0]
    this.stored = (this.floorById(start) ?? usual)?.id ?? null
    this.flights = stairs.map(flight => ({
      stairs: flight,
      cos: Math.cos(flight.rot * DEGREES),
      sin: Math.sin(flight.rot * DEGREES),
    }))
  }

  get floor(): string | null {
    if (!this.several || !this.followed || this.forced) return this.stored
    return this.nearestFloor(this.followed().y).id
  }
  set floor(id: string | null) {
    if (!this.floorById(id)) return
    this.stored = id
    this.forced = true
  }

  floorAt(height: number): string | null {
    return this.several ? this.nearestFloor(height).id : this.stored
  }

  /** The highest surface that one standing at `reference` can step on. */
  height(x: number, z: number, reference?: number): number {
    const { world } = this
    if (!this.several) return world.walkAt?.(x, z) ?? world.heightAt?.(x, z) ?? this.elevation
    const limit = (reference ?? this.ownHeight()) + STEP_UP + 1e-6
    let best = -Infinity
    let lowest = Infinity
    const consider = (height: number) => {
      if (height <= limit) best = Math.max(best, height)
      lowest = Math.min(lowest, height)
    }
    for (const flight of this.flights) {
      const height = heightOn(flight, x, z)
      if (height !== null) consider(height)
    }
    for (const { o, pts, bb, floor: id } of world.polys) {
      if (o.type !== 'room' || !inBounds(bb, x, z) || !pointInPolygon(pts, x, z)) continue
      const floor = this.floorById(id)
      if (floor && !this.isHole(floor.id, x, z)) consider(floor.elevation)
    }
    if (best > -Infinity) return best
    return lowest < Infinity ? lowest : this.elevation
  }

  /** Pushes a point out of what stands on its floor, keeps it on the map and puts it on the ground. */
  collide<P extends Vector3>(point: P, radius = BODY_RADIUS, tag: string | null = null): P {
    const { world } = this
    const mine = !this.followed || this.followed() === point
    const reference = this.forced && mine ? (this.floorById(this.stored)?.elevation ?? point.y) : point.y
    const floor = this.floorAt(reference) ?? '*'
    world.obstacles.resolve(point, radius, floor, tag)
    if (this.followed?.() === point) this.keepPlace(point, radius, floor, tag)
    const [width, depth] = world.size
    point.x = clamp(point.x, EDGE, width - EDGE)
    point.z = clamp(point.z, EDGE, depth - EDGE)
    point.y = this.height(point.x, point.z, reference)
    if (mine) this.forced = false
    return point
  }

  /**
   * Dada goes nowhere that he has no room, nor through a wall that furniture pushes him at: he stays where he was.
   * So whatever he runs into, the way that he came by is open. Who was put somewhere gets a place to walk on from.
   */
  private keepPlace(point: Vector3, radius: number, floor: string, tag: string | null): void {
    const { last } = this
    const { obstacles, kind } = this.world
    const isPut = !last.floor || Math.hypot(point.x - last.x, point.z - last.z) > LONGEST_PUSH
    if (isPut) obstacles.free(point, radius, floor, tag)
    else {
      const sameFloor = floor === last.floor
      const through =
        sameFloor && kind === 'interieur' && obstacles.cast(last.x, last.z, point.x, point.z, floor) < 1
      const squeezed = !through && !obstacles.fits(point.x, point.z, radius, floor, tag)
      if (through || (squeezed && sameFloor && obstacles.fits(last.x, last.z, radius, floor, tag))) {
        point.x = last.x
        point.z = last.z
      } else if (squeezed) obstacles.free(point, radius, floor, tag, ASIDE)
    }
    last.x = point.x
    last.z = point.z
    last.floor = floor
  }

  /** Ground id of the terrain; null without terrain. */
  nameAt(x: number, z: number): string | null {
    const { terrain, grounds } = this.world.map
    if (!terrain) return null
    const { step, rows, cols, ground } = terrain
    const row = clamp(Math.floor(z / step), 0, rows - 2)
    const column = clamp(Math.floor(x / step), 0, cols - 2)
    return grounds?.[ground[row * (cols - 1) + column]] ?? USUAL_GROUND
  }

  kindAt(x: number, z: number): 'gazon' | 'pierre' | 'terre' {
    const name = this.nameAt(x, z)
    return name === null ? 'pierre' : (SOILS.get(name) ?? 'terre')
  }

  /** Of the current floor. */
  private get elevation(): number {
    return this.floorById(this.floor)?.elevation ?? 0
  }

  private ownHeight(): number {
    return this.forced || !this.followed ? this.elevation : this.followed().y
  }

  private floorById(id: string | null | undefined): InteriorFloor | undefined {
    if (id == null) return undefined
    for (const floor of this.world.floors) if (floor.id === id) return floor
    return undefined
  }

  private nearestFloor(height: number): InteriorFloor {
    let best = this.world.floors[0]
    for (const floor of this.world.floors) {
      if (Math.abs(floor.elevation - height) < Math.abs(best.elevation - height)) best = floor
    }
    return best
  }

  /** Stairs leave a hole in the slab that they lead through. */
  private isHole(floor: string, x: number, z: number): boolean {
    for (const flight of this.flights) {
      if (flight.stairs.holeFloor === floor && heightOn(flight, x, z) !== null) return true
    }
    return false
  }
}

/** Null beside the stairs. */
function heightOn({ stairs, cos, sin }: Flight, x: number, z: number): number | null {
  const dx = x - stairs.x
  const dz = z - stairs.y
  const along = dz * cos - dx * sin
  if (Math.abs(dx * cos + dz * sin) > stairs.w / 2 || Math.abs(along) > stairs.d / 2) return null
  return stairs.e0 + (stairs.e1 - stairs.e0) * (0.5 - along / stairs.d)
}
