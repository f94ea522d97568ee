// What the steps of a room's dressing hand to one another. Map points (x, y) are the world's (x, z).

import type { FlapDescription } from '../../effects/types'
import type { Generator } from '../../shared/random'
import type { InteriorFloor, MapItem, MapWorld, Point2 } from '../../world/types'
import type { Rag } from '../chiffons'
import type { Decor } from './decor'
import type { Edge, InnerRoom, WallSegment } from './plan'
import type { RoomStyle } from './style'

/** One room while it is dressed. */
export interface Dressing {
  world: MapWorld
  room: MapItem
  floor: InteriorFloor
  storey: string
  style: RoomStyle
  polygon: Point2[]
  /** The dressed outline, a little inside the polygon. */
  corners: Point2[]
  within: InnerRoom[]
  /** The storey's walls. */
  segments: WallSegment[]
  /** Elevation, the room's height, and the world height of the ceiling's underside. */
  e: number
  H: number
  C: number
  random: Generator
  decor: Decor
  /** Simulated cloth, hung once the room stands. */
  drapes: Rag[]
  hangLater: FlapDescription[]
}

/** A side of the room as a frame: u runs along it from its inset corner, v into the room. */
export interface WallFrame extends Edge {
  corner: Point2
  length: number
}

/** Where a wall has neither skin nor trim: abscissae, and heights above the room's floor. */
export interface WallCut {
  u0: number
  u1: number
  y0: number
  y1: number
  /** Missing for an open stretch. `dy` is the height of its storey above the room's floor. */
  opening?: { door: boolean; dy: number; item: MapItem }
}

export interface Wall extends WallFrame {
  index: number
  cuts: WallCut[]
  /** Metres of it that have a wall behind. */
  covered: number
  /** What stands or hangs against it. */
  furniture: { u: number; half: number; tall: boolean }[]
}
