// Four sawn log ends in one picture, from fresh to grey.

import type { Texture } from 'three'
import { angleDelta, fract, TAU } from '../../../shared/maths'
import { rng } from '../../../shared/random'
import { fbmSpec, registerPainterMode } from '../../../world/textures/painter'
import { fbm, makeTexture, type Painter } from '../../../world/textures/tex'
import { lerpRgb } from '../../manoir-tex/couleurs'
import { jitter, times } from './formes'

/**
 * Paints a square of 128 pixels split into four quarters of 64, one log end in each. ringEndParams
 * draws the shape of every end from a fixed seed, and both painters work from it: ringsPainter
 * reads the objects, while the shader reads the same values flattened into a table. makeTexture is
 * given both.
 */
const NOISE = fbmSpec(2302, 8, 2)
/** An end's radius, in units of two pixels. */
const RADIUS = 14.5

export function ringsAtlas(): Texture {
  // Nine numbers per end, the stride the shader uses. An end has one to three cracks, so the
  // angles are padded with zeros to three and the count before them says how many to read.
  const packed = () =>
    ringEndParams().flatMap(({ px, py, n, grey, heart, checks }) => [
      px,
      py,
      n,
      grey,
      heart,
      checks.length,
      ...times(3, k => checks[k] ?? 0),
    ])
  return makeTexture('cernes', 128, ringsPainter, {
    gpu: () => ({ mode: 'cernes', f: [NOISE], d: packed() }),
  })
}

/** The pith's offset, the number of rings, the angles of the cracks, the heartwood's part of the radius. */
function ringEndParams() {
  // A fresh generator on each call gives both painters identical ends. The order of the properties
  // below is the order of the draws.
  const R = rng(2301)
  return [0, 0.1, 0.22, 0.34].map(grey => ({
    px: jitter(R, 5),
    py: jitter(R, 5),
    n: 7 + 7 * R(),
    grey,
    checks: times(1 + Math.floor(3 * R()), () => TAU * R()),
    heart: 0.4 + 0.3 * R(),
  }))
}

function ringsPainter(): Painter {
  const [ends, noise] = [ringEndParams(), fbm(...NOISE)]
  return (u, v, x, y) => {
    // The quarter is picked by column, then row: pixel (70, 10) belongs to end 1, with lx = (6 -
    // 31.5) / 2 = -12.75.
    const { px, py, n, grey, checks, heart } = ends[(x >> 6) + 2 * (y >> 6)]
    const [lx, ly] = [((x % 64) - 31.5) / 2, ((y % 64) - 31.5) / 2]
    // Measured from the middle of the quarter, for the bark and rim; `d` below is measured from
    // the off-centre pith, for rings and heartwood.
    const edge = Math.hypot(lx, ly) / RADIUS
    if (edge > 0.93) return lerpRgb([34, 26, 20], [70, 52, 36], noise(u, v))
    const [d, angle, tone] = [
      Math.hypot(lx - px, ly - py) / RADIUS,
      Math.atan2(ly - py, lx - px),
      noise(2 * u, 2 * v),
    ]
    let c =
      d < heart
        ? lerpRgb([142, 98, 58], [172, 124, 78], tone)
        : lerpRgb([192, 158, 110], [214, 182, 132], tone)
    // The dark part takes 22% of each ring, and the noise shifts it by up to 0.4 of a ring.
    if (fract(d * n + (noise(u, v) - 0.5) * 0.8) < 0.22) c = lerpRgb(c, [108, 72, 42], 0.55)
    if (edge > 0.86) c = lerpRgb(c, [120, 88, 56], 0.5)
    if (d < 0.07) c = [70, 46, 28]
    // Angle times distance is a length, so a crack narrows only by the last factor, from the pith
    // outwards.
    for (const check of checks)
      if (d > 0.12 && Math.abs(angleDelta(check, angle)) * d * RADIUS < 0.7 * (1 - 0.6 * d))
        c = lerpRgb(c, [26, 20, 14], 0.85)
    // Greying comes last to cover rings and cracks alike; the bark has already returned.
    return lerpRgb(c, [118, 114, 104], grey)
  }
}

// The same steps as `ringsPainter`: change both together.
registerPainterMode(
  'cernes',
  /* glsl */ `
vec4 peindre_cernes(int x, int y, float u, float v) {
  const float PI = 3.14159265359;
  int b = uD + 9 * (x / 64 + 2 * (y / 64));
  vec2 l = (vec2(x % 64, y % 64) - 31.5) / 2.0, p = l - vec2(tab(b), tab(b + 1));
  float edge = length(l) / 14.5, d = length(p) / 14.5, noise = fbm(0, u, v), tone = fbm(0, 2.0 * u, 2.0 * v);
  if (edge > 0.93) return vec4(mixC(vec3(34, 26, 20), vec3(70, 52, 36), noise), 255.0);
  vec3 c = d < tab(b + 4)
    ? mixC(vec3(142, 98, 58), vec3(172, 124, 78), tone)
    : mixC(vec3(192, 158, 110), vec3(214, 182, 132), tone);
  if (fract(d * tab(b + 2) + (noise - 0.5) * 0.8) < 0.22) c = mixC(c, vec3(108, 72, 42), 0.55);
  if (edge > 0.86) c = mixC(c, vec3(120, 88, 56), 0.5);
  if (d < 0.07) c = vec3(70, 46, 28);
  for (int k = 0; k < int(tab(b + 5)); k++) {
    float apart = abs(mod(atan(p.y, p.x) - tab(b + 6 + k) + 3.0 * PI, 2.0 * PI) - PI);
    if (d > 0.12 && apart * d * 14.5 < 0.7 * (1.0 - 0.6 * d)) c = mixC(c, vec3(26, 20, 14), 0.85);
  }
  return vec4(mixC(c, vec3(118, 114, 104), tab(b + 3)), 255.0);
}`,
)
