// The hall runner, knot by knot: octagons down a red field between zigzag borders, worn along its middle.

import type { Texture } from 'three'
import { saturate } from '../../shared/maths'
import { fbmSpec, registerPainterMode } from '../../world/textures/painter'
import { fbm, makeTexture, type Painter, type Rgb } from '../../world/textures/tex'
import { lerpRgb } from '../manoir-tex'
import {
  abrash,
  aged,
  axisTables,
  glslDyes,
  KNOT,
  phase,
  soiled,
  stripe,
  WARP,
  WEAVE_GLSL,
} from './tapis-trame'

/**
 * Colours the runner one knot at a time, 80 across by 320 along. The work is written twice:
 * paintRunner gives a knot's colour in TypeScript, and the GLSL kernel registered at the end does
 * the same from the tables and noises that runnerTexture hands over. Both measure the distance to
 * the nearest edge, pick a border band or the octagon field by it, then wear and soil the colour.
 * A threshold changed on one side has to be changed on the other.
 */
export const RUNNER = { W: 1, D: 4 }
const { W, D } = RUNNER
// biome-ignore format: a table
const DYES = { RED: [112, 24, 18], INDIGO: [28, 40, 70], IVORY: [210, 194, 156], GOLD: [190, 136, 60], DARK: [28, 18, 14] } satisfies Record<string, Rgb>
const { RED, INDIGO, IVORY, GOLD, DARK } = DYES
/**
 * The kernel asks for these by position: bit 1 is the outer 12 mm, bit 0 the kilim end, bits 2 to
 * 4 the border. A new order would shift the meaning of its `band` calls.
 */
const BANDS = [0.035, 0.012, 0.04, 0.14, 0.15]
const NOISES = [fbmSpec(8031, 6, 3), fbmSpec(8033, 4, 4), fbmSpec(8035, 10, 2), fbmSpec(8037, 2, 3)]

export function runnerTexture(): Texture {
  // Seven values, zeros included, join the five of axisTables to make the stride of twelve that
  // columnAt and rowAt count on. Adding 10 keeps stripe off negative places, where its remainder
  // could be -1.
  const motifs = (at: number) => [
    stripe(at + 10, 0.025),
    phase(at, 0.1),
    stripe(Math.abs(at), 0.05),
    phase(at, 0.62) - 0.5,
    0,
    0,
    0,
  ]
  const gpu = () => ({ mode: 'passage', f: NOISES, d: axisTables(W, D, BANDS, motifs) })
  return makeTexture('tapis persan:2', 0, paintRunner, {
    w: Math.round(W / KNOT),
    h: Math.round(D / KNOT),
    repeat: false,
    gpu,
  })
}

function paintRunner(): Painter {
  const [tone, wear, dirt, lots] = NOISES.map(spec => fbm(...spec))
  return (u, v, x, y) => {
    const [X, Z] = [(u - 0.5) * W, (v - 0.5) * D]
    const [dx, dz] = [W / 2 - Math.abs(X), D / 2 - Math.abs(Z)]
    // The border follows the nearer edge, so it turns along a diagonal at the corners. A tie goes
    // to Z, as it does in the kernel.
    const [edge, along] = dz < dx ? [dz, X] : [dx, Z]
    let c: Rgb
    if (dz < 0.012) c = WARP
    else if (dz < 0.035) c = stripe(Math.abs(X), 0.05) ? IVORY : lerpRgb(IVORY, RED, 0.3)
    else if (dx < 0.012) c = lerpRgb(INDIGO, DARK, 0.5)
    else if (edge < 0.04) c = stripe(along + 10, 0.025) ? RED : INDIGO
    else if (edge < 0.14) c = zigzag(Math.abs(2 * phase(along, 0.1) - 1), (edge - 0.04) / 0.1)
    else if (edge < 0.15) c = DARK
    else c = octagons(Math.abs(X) / 0.28, Math.abs(phase(Z, 0.62) - 0.5), x + y) ?? abrash(RED, lots(0.5, v))
    // On the middle line the noise must pass 0.34 / 0.65, about 0.52, before the warp shows; from
    // 25 cm outwards it must pass about 0.98.
    const trodden = 0.65 * wear(u, v) + 0.3 * saturate(1 - Math.abs(X) / 0.25)
    return soiled(aged(c, 0.25 * (tone(u, v) - 0.5), trodden - 0.64, x, y), 0.16 - edge, dirt(u, v))
  }
}

/**
 * `tooth` falls from 1 to 0 and climbs back within each repeat, while `t` goes from 0 outside to 1
 * inside. At 0.5 and 0.5 both tests hold, and the indigo line wins by coming first.
 */
function zigzag(tooth: number, t: number): Rgb {
  if (Math.abs(tooth + t - 1) < 0.12) return INDIGO
  return Math.abs(tooth - t) < 0.22 ? RED : IVORY
}

/** `h` across and `g` along, from an octagon's middle. */
function octagons(h: number, g: number, diagonal: number): Rgb | null {
  // The third term cuts the corners. With h 0.5 and g 0.2 the three are 0.5, 0.28 and 0.56, so o
  // is 0.56 and the knot is indigo.
  const o = Math.max(h, 1.4 * g, 0.72 * (h + 1.4 * g))
  if (o >= 1) {
    if (g > 0.44 && 0.28 * h < 0.12) return GOLD
    return Math.abs(h - 0.9) < 0.1 && g < 0.1 ? IVORY : null
  }
  if (o > 0.86) return diagonal % 4 < 2 ? GOLD : IVORY
  if (o >= 0.55) return o > 0.78 ? DARK : INDIGO
  if (o > 0.45) return IVORY
  return h + 1.4 * g < 0.3 ? GOLD : RED
}

registerPainterMode(
  'passage',
  /* glsl */ `
${WEAVE_GLSL}
${glslDyes(DYES)}
vec3 zigzag(float tooth, float t) { return abs(tooth + t - 1.0) < 0.12 ? INDIGO : abs(tooth - t) < 0.22 ? RED : IVORY; }
vec3 octagons(float h, float g, int diagonal, vec3 ground) {
  float o = max(max(h, 1.4 * g), 0.72 * (h + 1.4 * g));
  if (o >= 1.0) return g > 0.44 && 0.28 * h < 0.12 ? GOLD : abs(h - 0.9) < 0.1 && g < 0.1 ? IVORY : ground;
  if (o > 0.86) return diagonal % 4 < 2 ? GOLD : IVORY;
  if (o >= 0.55) return o > 0.78 ? DARK : INDIGO;
  return o > 0.45 ? IVORY : h + 1.4 * g < 0.3 ? GOLD : RED;
}
vec4 peindre_passage(int x, int y, float u, float v) {
  int column = columnAt(x), row = rowAt(y), sides = int(tab(column + 4)), ends = int(tab(row + 4));
  int along = tab(row + 3) < tab(column + 3) ? column : row;
  float edge = min(tab(column + 2), tab(row + 2)), aside = tab(column + 1);
  vec3 c;
  if (band(ends, 1)) c = WARP;
  else if (band(ends, 0)) c = tab(column + 7) > 0.5 ? IVORY : mixC(IVORY, RED, 0.3);
  else if (band(sides, 1)) c = mixC(INDIGO, DARK, 0.5);
  else if (band(ends | sides, 2)) c = tab(along + 5) > 0.5 ? RED : INDIGO;
  else if (band(ends | sides, 3)) c = zigzag(abs(2.0 * tab(along + 6) - 1.0), (edge - 0.04) / 0.1);
  else if (band(ends | sides, 4)) c = DARK;
  else c = octagons(aside / 0.28, abs(tab(row + 8)), x + y, abrash(RED, fbm(3, 0.5, v)));
  float trodden = 0.65 * fbm(1, u, v) + 0.3 * max(1.0 - aside / 0.25, 0.0);
  return soiled(aged(c, 0.25 * (fbm(0, u, v) - 0.5), trodden - 0.64, x, y), 0.16 - edge, fbm(2, u, v));
}`,
)
