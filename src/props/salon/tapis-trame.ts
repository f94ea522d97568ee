// What the painters of the rugs and of the runner share: how wool ages, and the tables that their kernels read.

import { saturate } from '../../shared/maths'
import { glslColor, type Rgb } from '../../world/textures/tex'
import { BLACK, lerpRgb } from '../manoir-tex'
import { times } from '../meubles/solides'

/** Metres to a knot. */
export const KNOT = 0.0125
export const WARP: Rgb = [184, 170, 140]

/** How far through its repeat a motif is, 0 to 1. */
export function phase(at: number, repeat: number): number {
  return ((at + 10) % repeat) / repeat
}

/** 0 and 1 in turn. */
export function stripe(at: number, width: number): number {
  return Math.floor(at / width) % 2
}

/** Dye lots differ: bands of a darker tone. */
export function abrash(colour: Rgb, noise: number): Rgb {
  return lerpRgb(colour, lerpRgb(colour, BLACK, 0.35), 0.9 * noise)
}

/** Darkened by `shade`, worn to the warp where `wear` is above 0, and faded. */
export function aged(colour: Rgb, shade: number, wear: number, x: number, y: number): Rgb {
  let c = lerpRgb(colour, BLACK, shade + 0.03 * (y % 2))
  c = lerpRgb(c, lerpRgb(c, WARP, 0.45), 5 * wear)
  if (wear > 0.1 && (x + y) % 2) c = lerpRgb(c, [110, 98, 80], 0.35)
  return lerpRgb(c, [96, 80, 64], 0.14)
}

/** `border` is how far inside the dirty margin the knot lies. */
export function soiled(colour: Rgb, border: number, dirt: number): Rgb {
  return lerpRgb(colour, [40, 32, 24], 2.5 * saturate(border) * dirt + 0.6 * saturate(dirt - 0.7))
}

/**
 * Twelve numbers for each column, then for each row: its place, that without sign, its distance to the edge, that
 * distance's rank and the bands that it lies in, then `more`. A card's floats would put the bands' edges elsewhere.
 */
export function axisTables(
  W: number,
  D: number,
  bands: number[],
  more: (at: number, half: number) => number[],
): number[] {
  const lines = [W, D].flatMap(size => {
    const knots = Math.round(size / KNOT)
    return times(knots, i => (i / knots - 0.5) * size).map(at => ({
      at,
      half: size / 2,
      edge: size / 2 - Math.abs(at),
    }))
  })
  const ranked = [...new Set(lines.map(({ edge }) => edge))].sort((a, b) => a - b)
  return lines.flatMap(({ at, half, edge }) => {
    const flags = bands.reduce((bits, band, k) => bits | (edge < band ? 1 << k : 0), 0)
    return [at, Math.abs(at), edge, ranked.indexOf(edge), flags, ...more(at, half)]
  })
}

export function glslDyes(dyes: Record<string, Rgb>): string {
  return Object.entries(dyes)
    .map(([name, rgb]) => `const vec3 ${name} = ${glslColor(rgb)};`)
    .join('\n')
}

export const WEAVE_GLSL = /* glsl */ `
${glslDyes({ WARP })}
const float TAU = 6.28318530718;
int columnAt(int x) { return uD + 12 * x; }
int rowAt(int y) { return uD + 12 * (uTaille.x + y); }
bool band(int flags, int k) { return ((flags >> k) & 1) == 1; }
vec3 abrash(vec3 c, float noise) { return mixC(c, mixC(c, vec3(0.0), 0.35), 0.9 * noise); }
vec3 aged(vec3 c, float shade, float wear, int x, int y) {
  c = mixC(c, vec3(0.0), shade + 0.03 * float(y % 2));
  c = mixC(c, mixC(c, WARP, 0.45), 5.0 * wear);
  if (wear > 0.1 && (x + y) % 2 == 1) c = mixC(c, vec3(110.0, 98.0, 80.0), 0.35);
  return mixC(c, vec3(96.0, 80.0, 64.0), 0.14);
}
vec4 soiled(vec3 c, float border, float dirt) {
  return vec4(mixC(c, vec3(40.0, 32.0, 24.0), 2.5 * max(border, 0.0) * dirt + 0.6 * max(dirt - 0.7, 0.0)), 255.0);
}`
