// The crowd's records. The ground is (x, z) in metres; a heading h looks along (sin h, cos h).
import type { Bone, Mesh, Quaternion, Vector3 } from 'three'
import type { GAIT_SPEEDS } from '../../../characters/motion/anim'
import type { Character } from '../../../characters/types'
import type { Generator } from '../../../shared/random'

export interface Point {
  x: number
  z: number
}
export interface Place extends Point {
  h: number
}
export type Gait = keyof typeof GAIT_SPEEDS
export interface Pose {
  name: string
  t: number
}

export interface CrowdAgent extends Point {
  i: number
  c: Character
  bones: Bone[]
  /** The pose that is faded from, bone by bone. */
  rotations: Quaternion[]
  positions: Vector3[]

  heading: number
  vx: number
  vz: number
  wantX: number
  wantZ: number
  speed: number
  /** His own factor on every gait's speed. */
  jit: number
  /** Metres by which he keeps to one side of his route. */
  lane: number
  /** A portal's index. */
  goal: number
  best: number
  stallT: number
  stand: boolean
  standT: number
  deflX: number
  deflZ: number
  deflT: number
  rate: number

  state: 'walk' | 'idle' | 'shoved'
  gait: Gait
  /** Walking back to his place in a group. */
  ret: boolean
  group: CrowdGroup | null
  spot: Place | null
  idleH: number
  idleName: 'idle' | 'idle2'
  cool: number
  shove: { t: number; side: 'L' | 'R'; walking: boolean; from: CrowdAgent['state'] } | null
  pushX: number
  pushZ: number

  fade: number
  fadeDir: -1 | 0 | 1
  pose: Pose
  prev: Pose | null
  /** How far the cross-fade from `prev` has come, 0 to 1. */
  fadeT: number
  fadeDur: number
  talkName: string | null
  talkEnd: number
  phone: Mesh | null

  /** When his wave began; −1 without one. */
  waveT: number
  waveCool: number
  waveDue: { t: number; who: CrowdAgent } | null
  /** A passer-by, or the centre. */
  look: Point | null
  lookW: number
  lookAng: number
}

export interface CrowdGroup {
  members: CrowdAgent[]
  cx: number
  cz: number
  speaker: CrowdAgent | null
  until: number
  next: number
  last: CrowdAgent | null
}

export interface ObstacleBox extends Point {
  hx: number
  hz: number
  angle: number
  cos: number
  sin: number
  h: number
  /** Half its diagonal. */
  r: number
}

export type CrowdEvent = { t: number; who: number } & (
  | { ev: 'wave'; to: number | 'player'; reply: boolean }
  | { ev: 'talk'; clip: string }
  | { ev: 'shove'; by: number; side: 'L' | 'R'; walking: boolean }
  | { ev: 'respawn' }
)

/** What the crowd's rules read and write. */
export interface Foule {
  agents: CrowdAgent[]
  groups: CrowdGroup[]
  boxes: ObstacleBox[]
  portals: Point[]
  t: number
  events: CrowdEvent[]
  rng: Generator
  lastWave: number
  waveClock: number
  /** By pair: until when the two count as having met. */
  met: Map<string, number>
  pairs: Map<string, { careless: boolean; until: number }>
  /** By pair: until when neither shoves the other. */
  pairCool: Map<string, number>
}
