// What the bones of one body are measured with while its skeleton is laid out.
import { Vector3 } from 'three'
import type { SegmentName, Side } from '../../characters/types'
import { type BoneTube, boneTube, type TubeRing } from './bone-tube'
import { type BodyShells, distanceToSkin, type SkinDepthMap, type SkinMaps } from './skin-depth'

/** To the body's left, up and forward. */
export const X = new Vector3(1, 0, 0)
export const Y = new Vector3(0, 1, 0)
export const Z = new Vector3(0, 0, 1)
const BACK = new Vector3(0, 0, -1)
const RIGHT = new Vector3(-1, 0, 0)

export const SIDES: readonly (readonly [side: Side, sign: 1 | -1])[] = [
  ['L', 1],
  ['R', -1],
]

/** A bone skeleton under construction. */
export class Layout {
  readonly tubes: BoneTube[] = []

  constructor(
    /** The rig's joints. */
    readonly J: Record<string, Vector3>,
    readonly shells: BodyShells,
    /** Against a man of 1.78 m: the body, and the strength of its bones. */
    readonly s: number,
    readonly k: number,
  ) {}

  maps(...parts: SegmentName[]): SkinDepthMap[] {
    return parts.flatMap(part => this.shells[part] ?? [])
  }

  add(bone: string, rings: TubeRing[], options: Partial<BoneTube>): BoneTube {
    const tube = boneTube(bone, rings, options)
    this.tubes.push(tube)
    return tube
  }
}

/** `p` and so far along each direction. */
export function moved(p: Vector3, ...steps: (readonly [dir: Vector3, far: number])[]): Vector3 {
  const q = p.clone()
  for (const [dir, far] of steps) q.addScaledVector(dir, far)
  return q
}

export function mix(p: Vector3, q: Vector3, t: number): Vector3 {
  return p.clone().lerp(q, t)
}

export function times(sizes: readonly number[], k: number): number[] {
  return sizes.map(size => size * k)
}

/** Heights or depths at which the skin lies in front of a point and behind it, and how far it is to the side. */
export const frontOf = (maps: SkinMaps, p: Vector3) => p.z + distanceToSkin(maps, p, Z)
export const backOf = (maps: SkinMaps, p: Vector3) => p.z - distanceToSkin(maps, p, BACK)
export const besides = (maps: SkinMaps, p: Vector3) =>
  Math.min(distanceToSkin(maps, p, X), distanceToSkin(maps, p, RIGHT))
