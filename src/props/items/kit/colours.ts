// Colours, noise and the recurring paint rules of the items. Gradients are banded into a few flat tones.

import { hexToRgb } from '../../../shared/colours'
import { clamp, lerp, ramp, saturate } from '../../../shared/maths'
import { lcg } from '../../../shared/random'
import type { Colour, Noise, Painter, Rgb } from '../types'

const LATTICE = 64

export const METAL_PALETTES = {
  laiton: paletteOf({ dark: '#4e3812', mid: '#9a7a32', light: '#d8bc6a', hi: '#f4e4a4' }),
  argent: paletteOf({ dark: '#3c3e40', mid: '#86888a', light: '#c4c6c4', hi: '#eceee8' }),
  fer: paletteOf({ dark: '#141312', mid: '#2c2a28', light: '#55524c', rust: '#6a3418', rust2: '#9a5426' }),
  acier: paletteOf({ dark: '#202326', mid: '#4a4e55', light: '#8a9098', hi: '#c8ccd2' }),
  bronze: paletteOf({
    dark: '#3a2410',
    mid: '#7a5228',
    light: '#b88a4c',
    patine: '#4e8a72',
    patine2: '#78b49a',
  }),
  cuivre: paletteOf({ dark: '#5a2a12', mid: '#a65a2c', light: '#e09a62' }),
  papier: paletteOf({ vieux: '#cfc09a', clair: '#e4dcc0', ombre: '#a8976e', encre: '#2a2620' }),
  noir: hexToRgb('#16161a'),
  sang: hexToRgb('#5a0c08'),
  boue: hexToRgb('#4a3a24'),
}

/** Painters name the same few colours at every pixel. */
const _parsed = new Map<string, Rgb>()

export function hexRgb(colour: Colour): Rgb {
  if (typeof colour !== 'string') return colour
  let rgb = _parsed.get(colour)
  if (!rgb) _parsed.set(colour, (rgb = hexToRgb(colour)))
  return rgb
}

export function mixRgb(from: Colour, to: Colour, t: number): Rgb {
  const a = hexRgb(from)
  const b = hexRgb(to)
  const f = saturate(t)
  return [lerp(a[0], b[0], f), lerp(a[1], b[1], f), lerp(a[2], b[2], f)]
}

export function scaleRgb(colour: Colour, k: number): Rgb {
  const c = hexRgb(colour)
  return [c[0] * k, c[1] * k, c[2] * k]
}

/** The style text for canvas drawings. */
export function rgba(colour: Colour, alpha = 1): string {
  const channels = hexRgb(colour).map(c => Math.round(clamp(c, 0, 255)))
  return `rgba(${channels.join(',')},${alpha})`
}

function quantize(x: number, steps = 6): number {
  return saturate(Math.round(x * steps) / steps)
}

/** From `a` to `b` in `steps` flat tones. */
export function tones(a: Colour, b: Colour, x: number, steps: number): Rgb {
  return mixRgb(a, b, quantize(x, steps))
}

/** Smooth noise in [0, 1) that repeats every 64 cells. */
export function valueNoise(seed: number, frequency = 8): Noise {
  const table = Float64Array.from({ length: LATTICE * LATTICE }, lcg(seed))
  const at = (i: number, j: number) => table[(j & (LATTICE - 1)) * LATTICE + (i & (LATTICE - 1))]
  return (u, v) => {
    const i = Math.floor(u * frequency)
    const j = Math.floor(v * frequency)
    const a = ramp(u * frequency - i)
    const b = ramp(v * frequency - j)
    return lerp(lerp(at(i, j), at(i + 1, j), a), lerp(at(i, j + 1), at(i + 1, j + 1), a), b)
  }
}

export function noiseRamp(a: Colour, b: Colour, noise: Noise, frequency = 4, steps = 4) {
  return (u: number, v: number) => tones(a, b, noise(frequency * u, frequency * v), steps)
}

/** The colour of the first limit that `x` is below; the last colour beyond them all. */
export function banded(x: number, colours: readonly Colour[], limits: readonly number[]): Colour {
  let i = 0
  while (i < limits.length && x >= limits[i]) i++
  return colours[i]
}

/** Stripes from the top: each limit is the row on which the next colour starts. */
export function rowBands(colours: readonly Colour[], limits: readonly number[]): Painter {
  return (_u, _v, _col, row) => banded(row, colours, limits)
}

/** Discs around a point, the innermost first: a highlight, a socket. */
export function discBands(
  cu: number,
  cv: number,
  colours: readonly Colour[],
  radii: readonly number[],
): Painter {
  return (u, v) => banded(Math.hypot(u - cu, v - cv), colours, radii)
}

/** An edge that catches the light on the first `rows` rows, over another painter. */
export function litTop(rows: number, light: Colour, rest: Painter): Painter {
  return (u, v, col, row) => (row < rows ? light : rest(u, v, col, row))
}

/** The same along the two first rows and columns. */
export function litCorner(light: Colour, rest: Painter): Painter {
  return (u, v, col, row) => (row < 2 || col < 2 ? light : rest(u, v, col, row))
}

/** Ribs or milling: every `period`th column takes `rib`. */
export function ribbed(period: number, rib: Colour, rest: Colour | Painter): Painter {
  return (u, v, col, row) =>
    col % period === 0 ? rib : typeof rest === 'function' ? rest(u, v, col, row) : rest
}

/** A weave or a twist: every `period`th diagonal takes `thread`. */
export function woven(period: number, thread: Colour, rest: Colour): Painter {
  return (_u, _v, col, row) => ((col + row) % period === 0 ? thread : rest)
}

/** Distance to the region's border. */
export function toBorder(u: number, v: number): number {
  return Math.min(u, v, 1 - u, 1 - v)
}

function paletteOf<Name extends string>(texts: Record<Name, string>): Record<Name, Rgb> {
  const entries = Object.entries<string>(texts).map(([name, text]) => [name, hexToRgb(text)])
  return Object.fromEntries(entries)
}
