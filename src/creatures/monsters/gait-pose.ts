// The working pose of a monster's gait: Euler angles by bone, to be set and blended before they reach a skeleton.

import { lerp, smoothstep } from '../../shared/maths'
import { SIDES } from '../bones'

export type Triple = [x: number, y: number, z: number]

export const GAIT_BONES = [
  'hips',
  'spine',
  'head',
  ...SIDES.flatMap(b => [b.upperarm, b.forearm, b.hand, b.fingers, b.thigh, b.shin, b.foot]),
]

export class GaitPose {
  readonly r: Record<string, Triple> = Object.fromEntries(GAIT_BONES.map(bone => [bone, [0, 0, 0]]))
  /** Metres by which the hips and each shoulder are lifted. */
  hy = 0
  readonly sh = { L: 0, R: 0 }
  /** 0 on the ground to 1 in the air. */
  air = 0

  clear(): this {
    for (const bone of GAIT_BONES) this.r[bone].fill(0)
    this.hy = this.air = this.sh.L = this.sh.R = 0
    return this
  }

  set(bone: string, x: number, y = 0, z = 0): void {
    const r = this.r[bone]
    r[0] = x
    r[1] = y
    r[2] = z
  }

  blendBone(bone: string, k: number, x: number, y = 0, z = 0): void {
    if (k <= 0) return
    const r = this.r[bone]
    this.set(bone, lerp(r[0], x, k), lerp(r[1], y, k), lerp(r[2], z, k))
  }

  blendPose(to: GaitPose, k: number): this {
    if (k <= 0) return this
    for (const bone of GAIT_BONES) {
      const r = to.r[bone]
      this.blendBone(bone, k, r[0], r[1], r[2])
    }
    this.hy = lerp(this.hy, to.hy, k)
    this.air = lerp(this.air, to.air, k)
    this.sh.L = lerp(this.sh.L, to.sh.L, k)
    this.sh.R = lerp(this.sh.R, to.sh.R, k)
    return this
  }
}

/** Half a sine wave between `a` and `b`. */
export function bump(a: number, b: number, x: number): number {
  return x <= a || x >= b ? 0 : Math.sin((Math.PI * (x - a)) / (b - a))
}

export type Keys = readonly (readonly [x: number, value: number])[]

export function keyCurve(keys: Keys, x: number): number {
  let i = 1
  while (i < keys.length - 1 && keys[i][0] < x) i++
  return lerp(keys[i - 1][1], keys[i][1], smoothstep(keys[i - 1][0], keys[i][0], x))
}
