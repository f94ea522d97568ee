// The flying things of an impact, as the processor and the graphics card both know them.
import type { Color, Vector3 } from 'three'

export type Range = readonly [number, number]

export interface DebrisSurface {
  /** Chunks of a full bullet. */
  n: number
  colors: readonly Color[]
  size: Range
  speed: Range
  /** How much of the throw goes upwards. */
  up: number
  g: number
  drag: number
  /** Thin. */
  flat?: boolean
  /** Sails down sideways. */
  flutter?: boolean
  embers?: boolean
  sparks?: number
  dust?: { n: number; colour: Color; size: number; life: number }
}

export interface Chunk {
  /** Seconds left; 0 when free. */
  life: number
  p: Vector3
  v: Vector3
  /** Size along each axis. */
  s: Vector3
  axis: Vector3
  ang: number
  spin: number
  rest: boolean
  ember: boolean
  K: DebrisSurface
  /** Still in the picture of the processor. */
  shown: boolean
}

export interface Spark {
  life: number
  max: number
  p: Vector3
  v: Vector3
  shown: boolean
}
