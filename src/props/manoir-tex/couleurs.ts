// The colour arithmetic of every interior painter: bytes, and mixes that stay whole numbers.

import { hexToRgb } from '../../shared/colours'
import { clamp } from '../../shared/maths'
import type { Rgb } from '../../world/textures/tex'
import { mixBytes } from '../final'

export const BLACK: Readonly<Rgb> = [0, 0, 0]

/** "#rrggbb" → bytes. */
export const parseHexColor: (text: string) => Rgb = hexToRgb

/** `t` is clamped, and every channel goes to the nearest whole number: `mixC` on the graphics card. */
export const lerpRgb = mixBytes

/** Times one factor, or one a channel; not rounded. */
export function scaleRgb(c: readonly number[], k: number | readonly number[]): Rgb {
  return typeof k === 'number' ? [c[0] * k, c[1] * k, c[2] * k] : [c[0] * k[0], c[1] * k[1], c[2] * k[2]]
}

/** To the nearest bytes, halves upward. */
export function roundRgb(c: readonly number[]): Rgb {
  return [byte(c[0]), byte(c[1]), byte(c[2])]
}

/** A height of 0..1 as a texel of a bump map. */
export function greyRgb(height: number): Rgb {
  const level = byte(255 * height)
  return [level, level, level]
}

function byte(value: number): number {
  return clamp(Math.round(value), 0, 255)
}
