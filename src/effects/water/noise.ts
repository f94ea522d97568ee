// The noise that puddles and wet things share: on the processor for where water lies, in shaders for its drops.

import { lerp, ramp } from '../../shared/maths'

export type Noise = (x: number, y: number) => number

/** Value noise in 0..1. */
export function puddleNoise(seed: number): Noise {
  const at = (i: number, j: number) => {
    let h = (Math.imul(i, 374761393) + Math.imul(j, 668265263) + seed) | 0
    h = Math.imul(h ^ (h >>> 13), 1274126177)
    return ((h ^ (h >>> 16)) >>> 0) / 2 ** 32
  }
  return (x, y) => {
    const i = Math.floor(x)
    const j = Math.floor(y)
    const s = ramp(x - i)
    return lerp(lerp(at(i, j), at(i + 1, j), s), lerp(at(i, j + 1), at(i + 1, j + 1), s), ramp(y - j))
  }
}

/** A shader function of this name, from a point to 0..1. */
export const glslHash = (name: string) => /* glsl */ `
float ${name}(vec2 p) {
  vec3 q = fract(p.xyx * 0.1031);
  q += dot(q, q.yzx + 33.33);
  return fract((q.x + q.y) * q.z);
}`
