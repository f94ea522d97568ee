// Hay and straw: loose, baled, and in tufts.

import type { Texture } from 'three'
import { fract } from '../../../shared/maths'
import { rng } from '../../../shared/random'
import type { Point } from '../../../shared/shapes'
import { fbmSpec, registerPainterMode } from '../../../world/textures/painter'
import { makeTexture, type Noise, type Painter } from '../../../world/textures/tex'
import { lerpRgb } from '../../manoir-tex/couleurs'
import { jitter, times } from './formes'
import { CLEAR, nearestFilter, noisyTex } from './peinture'

const BALE_NOISES = [fbmSpec(2601, 4, 3), fbmSpec(2602, 32, 2)]

/**
 * The height y is taken at u0, and the slope is counted from there. The order of the five numbers
 * is part of the contract with the shader, which reads a flattened stalk as tab(i) to tab(i + 4).
 */
type Stalk = [y: number, slope: number, u0: number, length: number, tone: number]

export const hayTex = noisyTex('foin', [32, 32], [fbmSpec(2141, 3, 3)], tone => {
  // The stalks are drawn once, outside the pixel function, so that all pixels see the same ones.
  const R = rng(2142)
  const stalks = times(40, () => [R(), 0.2 + 0.6 * R()])
  return (u, v) => {
    let c = lerpRgb([150, 122, 60], [214, 188, 108], tone(u, v))
    // The band is 0.024 high and a pixel row 1/32 = 0.031, so a stalk darkens one row at most.
    // Stalks that meet darken the colour in turn.
    for (const [y, darkness] of stalks) if (Math.abs(v - y) < 0.012) c = lerpRgb(c, [110, 86, 40], darkness)
    return c
  }
})

/** A bale's side above, its cut end below. */
export const baleTex = noisyTex('botte de foin', [64, 64], BALE_NOISES, balePainter, {
  // the card's sine is too coarse for the hash
  gpu: () => ({
    mode: 'foin',
    f: BALE_NOISES,
    d: [...baleStalks(), ...times(64 * 32, i => pixelHash2(i % 64, 32 + (i >> 6)))].flat(),
  }),
})

export function strawTuftTex(): Texture {
  const painter = (): Painter => {
    const R = rng(2611)
    const straws = times<Stalk>(24, () => [
      0.06 + 0.88 * R(),
      jitter(R, 0.3),
      0.2 * R(),
      0.55 + 0.45 * R(),
      R(),
    ])
    return (u, v) => {
      // The first match wins, so earlier straws lie in front of later ones. Times 32, the height
      // of the texture, the distance is in pixels: a straw is 1.2 pixels thick, enough to leave no
      // gap along a gentle slope.
      const straw = straws.find(
        ([y, slope, u0, length]) =>
          u >= u0 && u <= u0 + length && Math.abs(v - y - slope * (u - u0)) * 32 < 0.6,
      )
      return straw ? lerpRgb([132, 108, 52], [230, 206, 132], straw[4]) : CLEAR
    }
  }
  return nearestFilter(makeTexture('brins de foin', 64, painter, { h: 32, alpha: true }))
}

function baleStalks(): Stalk[] {
  // The painter and the table for the card both call this, and the fixed seed gives them the same
  // stalks. Seventy stalks of five numbers fill the first 350 places of that table; the shader has
  // 350 written in, so a new count must be changed there too.
  const R = rng(2603)
  return times<Stalk>(70, () => [R(), jitter(R, 0.08), R(), 0.3 + 0.6 * R(), R()])
}

/**
 * Two repeatable values from 0 up to 1 for a pixel. The huge factor magnifies small errors of the
 * sine, so the shader reads these from the table instead of working them out: 2 numbers for each
 * of the 64 * 32 pixels of the cut end, placed after the stalks.
 */
function pixelHash2(x: number, y: number): Point {
  return [
    Math.abs(Math.sin(12.9898 * x + 78.233 * y) * 43758.5453) % 1,
    Math.abs(Math.sin(39.346 * x + 11.135 * y) * 24634.634) % 1,
  ]
}

function balePainter(broad: Noise, fine: Noise): Painter {
  const stalks = baleStalks()
  return (u, v, x, y) => {
    // Each half of the texture gets its own run from 0 to 1: v = 0.25 and v = 0.75 both give t =
    // 0.5.
    const t = fract(2 * v)
    if (v >= 0.5) {
      const [cut, hole] = pixelHash2(x, y)
      const end = lerpRgb([92, 78, 40], [170, 150, 84], broad(2 * u, 2 * t))
      // Pale straw ends are tested first, so a pixel that passes both tests is pale, not a dark
      // hole.
      if (cut > 0.72) return lerpRgb(end, [222, 200, 128], 0.75)
      return hole > 0.8 ? lerpRgb(end, [44, 36, 20], 0.65) : end
    }
    let c = lerpRgb([128, 112, 58], [196, 172, 96], 0.8 * broad(u, t) + 0.4 * fine(0.25 * u, t))
    if (broad(2 * u, 2 * t) > 0.62) c = lerpRgb(c, [120, 128, 60], 0.35)
    for (const [row, slope, u0, length, tone] of stalks) {
      // Distance along the stalk, wrapped so that one leaving at the right comes back at the left:
      // with u0 = 0.9, the pixel at u = 0.1 lies 0.2 along it.
      const du = (u - u0 + 1) % 1
      // Here t is scaled to the 32 rows of the half. The loop doesn't stop at a match, so later
      // stalks are laid over earlier ones, unlike in the loose tuft.
      if (du < length && Math.abs(t - row - slope * du) * 32 < 0.55)
        c = lerpRgb(c, tone > 0.5 ? [228, 206, 132] : [86, 70, 36], 0.6)
    }
    return x % 6 === 0 && fine(u, t) > 0.45 ? lerpRgb(c, [70, 58, 30], 0.35) : c
  }
}

// The same steps as `balePainter`: change both together.
registerPainterMode(
  'foin',
  /* glsl */ `
vec4 peindre_foin(int x, int y, float u, float v) {
  float t = fract(2.0 * v);
  if (y >= 32) {
    int i = uD + 350 + 2 * (64 * (y - 32) + x);
    vec3 end = mixC(vec3(92, 78, 40), vec3(170, 150, 84), fbm(0, 2.0 * u, 2.0 * t));
    if (tab(i) > 0.72) return vec4(mixC(end, vec3(222, 200, 128), 0.75), 255.0);
    return vec4(tab(i + 1) > 0.8 ? mixC(end, vec3(44, 36, 20), 0.65) : end, 255.0);
  }
  vec3 c = mixC(vec3(128, 112, 58), vec3(196, 172, 96), 0.8 * fbm(0, u, t) + 0.4 * fbm(1, 0.25 * u, t));
  if (fbm(0, 2.0 * u, 2.0 * t) > 0.62) c = mixC(c, vec3(120, 128, 60), 0.35);
  for (int i = uD; i < uD + 350; i += 5) {
    float du = fract(u - tab(i + 2) + 1.0);
    if (du < tab(i + 3) && abs(t - tab(i) - tab(i + 1) * du) * 32.0 < 0.55)
      c = mixC(c, tab(i + 4) > 0.5 ? vec3(228, 206, 132) : vec3(86, 70, 36), 0.6);
  }
  return vec4(x % 6 == 0 && fbm(1, u, t) > 0.45 ? mixC(c, vec3(70, 58, 30), 0.35) : c, 255.0);
}`,
)
