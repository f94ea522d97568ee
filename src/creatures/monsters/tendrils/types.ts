// The records of one body's ligaments. Bind space is the rest pose; all else is in the world.
import type { Matrix4, Object3D, Vector3 } from 'three'
import type { SegmentName } from '../../../characters/types'
import type { Tube } from './tube'

/** A tuft of fibres on the skin. */
export interface FibreSprout {
  part: SegmentName
  t: number
  /** Round the part's axis: 0 forward, +π/2 outward. */
  th: number
  len: number
  thick: number
  /** Above 0.5 the fibres lie on the skin. */
  lie: number
  n: number
  seed: number
}

/** A stump's key, a point told anew every frame, a thing in the scene, or a fixed point. */
export type TendrilTarget = string | (() => Vector3 | null | undefined) | Object3D | Vector3

/** A cut plane will do. */
export interface StumpDescription {
  bone: string
  bi: number
  /** Centre of the section and the normal out of it, in bind space. */
  C: Vector3
  n: Vector3
  r?: number
  t: number
  key?: string
}

export interface TendrilStump extends Required<StumpDescription> {
  P: Vector3
  N: Vector3
  roots: TendrilStrand[]
  /** Above 1 its roots lengthen, thicken and rise. */
  grow: number
  growTo: number
}

/** Keeps strands out of one part of the body. */
export interface Capsule {
  bi: number
  r: number
  /** Its ends in bind space, and now. */
  a: Vector3
  b: Vector3
  A: Vector3
  B: Vector3
}

/** Where a strand grows: out of the body in bind space, or off a root. */
export type StrandOrigin =
  | { kind: 'root'; stump: TendrilStump; base: Vector3; dir: Vector3 }
  | { kind: 'branch'; stump: TendrilStump; parent: TendrilStrand; at: number; side: Vector3; angle: number }
  | { kind: 'fiber'; stump?: undefined; sprout: FibreSprout; P: Vector3; base: Vector3; dir: Vector3 }

export type TendrilStrand = StrandOrigin & {
  bi: number
  len: number
  r0: number
  /** The wave that runs along it: hertz, radians a point, phases, amplitude. */
  f: number
  k: number
  ph: number[]
  amp: number
  sag: number
  curlAx: Vector3
  curl: number
  cf: number
  /** Its springs; the tube shows them bent by reaches and by the body. */
  pos: Vector3[]
  vel: Vector3[]
  tgt: Vector3[]
  init: boolean
  tube: Tube
  rest: number[]
  reach: TendrilReach | null
  /** Its rank in that reach. */
  rj: number
}

/** A fibre that lies on the skin like a vein; its points, normals and sides are in bind space. */
export interface LyingFibre {
  bi: number
  pts: Vector3[]
  nrm: Vector3[]
  side: Vector3[]
  tube: Tube
  sprout: FibreSprout
  P: Vector3
  f: number
  ph: number
  ph2: number
  amp: number
  curl: number
}

export interface TendrilReach {
  id: string
  key: string
  stump: TendrilStump
  /** May be replaced at any time. */
  target: TendrilTarget
  /** Where the target is in this frame, if `found`. */
  goal: Vector3
  found: boolean
  maxDist: number
  speed: number
  progress: number
  grabbed: boolean
  /** The target is too far. */
  out: boolean
  active: boolean
  strands: TendrilStrand[]
  /** Seconds since it grabbed. */
  hold: number
}

export interface ReachOptions {
  maxDist?: number
  count?: number
  speed?: number
}

export interface BridgeOptions {
  thickness?: number
  strands?: number
  /** The way out of each end. */
  dirA?: TendrilTarget | null
  dirB?: TendrilTarget | null
  sag?: number
}

export interface TendrilBridge extends Required<Omit<BridgeOptions, 'strands'>> {
  id: string
  a: TendrilTarget
  b: TendrilTarget
  K: number
  tubes: Tube[]
  /** Growth, 0 to 1. */
  e: number
  dying: boolean
  ph: number[]
  /** Turns along its length. */
  twist: number
  ref: Vector3
}

/** What strands and bridges read of the body that they hang on. */
export interface TendrilHost {
  readonly agit: number
  readonly mouK: number
  readonly floor: number
  readonly capsules: Capsule[]
  skin(bone: number): Matrix4
  stump(key: string): TendrilStump | null
  resolveTarget(target: TendrilTarget | null, out: Vector3): Vector3 | null
}
