// What time has done to a mirror's silvering: the mask of its spots and tarnish, with its twin on the graphics
// card, and the dark plate that shows when the mirror doesn't reflect.

import type { Texture } from 'three'
import { saturate } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbmSpec, registerPainterMode } from '../../world/textures/painter'
import { fbm, makeTexture } from '../../world/textures/tex'
import { lerpRgb, noisesOf, roundRgb, scaleRgb } from '../manoir-tex'

/**
 * The order counts: the painter below takes these as A and B, and the shader reads the same two as
 * fbm(0, …) and fbm(1, …).
 */
const NOISES = [fbmSpec(8982, 6, 3), fbmSpec(8983, 24, 2)]

/** Red: where the silver is gone. Green: the oxidised band along the edges. Blue: haze and scratches. */
export function foxedTainTexture(w: number, h: number, arch: number): Texture {
  const spots = foxingSpots()
  // Each spot is padded to four numbers because the shader steps through the table by 4 · k and
  // reads only the first three.
  const gpu = () => ({
    mode: 'tain',
    p: [[w, h, arch]],
    i: [spots.length],
    f: NOISES,
    d: spots.flatMap(spot => [...spot, 0]),
  })
  return makeTexture(
    `textiles:tain:${w}:${h}:${arch}`,
    128,
    () => {
      const [A, B] = noisesOf(NOISES)
      return (u, v) => {
        const [x, y] = [(u - 0.5) * w, (0.5 - v) * h]
        // The nearest of the sides, the bottom and the arched top, which drops by `arch` at the
        // corners. With w = h = 1 and arch = 0.2, the top at x = 0.25 is 0.5 − 0.2 · 0.25 = 0.45.
        const edge = Math.min(w / 2 - Math.abs(x), y + h / 2, h / 2 - arch * ((2 * x) / w) ** 2 - y)
        const band = 0.012 + 0.03 * A(1.5 * u, 1.5 * v) + (y < -0.3 * h ? 0.02 : 0)
        // Full up to half a band from the edge and gone at one and a half: a band of 0.03 fades
        // between 1.5 and 4.5 cm.
        const tarnish = saturate(1 - (edge - band / 2) / band) * (0.6 + 0.4 * B(u, v))
        let lost = 0
        for (const [su, sv, radius] of spots) {
          const d = Math.hypot((u - su) * w, (v - sv) * h) / radius
          // A nearly bare core, then a step down to 0.4 that fades to 0 at the rim. Past the rim
          // the value is negative, and the maximum drops it.
          lost = Math.max(lost, d < 0.55 ? 0.95 : (0.4 * (1 - d)) / 0.45)
        }
        const haze = 0.4 * A(3 * u, 3 * v) + (Math.abs(Math.sin(40 * u + 13 * v)) < 0.012 ? 0.6 : 0)
        return roundRgb(scaleRgb([lost, tarnish, haze], 255))
      }
    },
    { repeat: false, gpu },
  )
}

/** u, v and radius in metres; over half of them crowd along an edge. */
function foxingSpots(): number[][] {
  const g = rng(8981)
  return Array.from({ length: 70 }, () => {
    const onEdge = g() < 0.55
    let [u, v] = [g(), g()]
    // −1 matches no side, so such a spot stays where it was drawn.
    const side = onEdge ? Math.floor(4 * g()) : -1
    if (side === 0) u = 0.12 * g()
    if (side === 1) u = 1 - 0.12 * g()
    if (side === 2) v = 1 - 0.15 * g()
    if (side === 3) v = 0.1 * g()
    return [u, v, 0.004 + 0.03 * g() ** 2]
  })
}

// Runs when the module loads. The name must equal `mode` above, and the formulas must change
// together with those of foxedTainTexture.
registerPainterMode(
  'tain',
  /* glsl */ `
vec4 peindre_tain(int x, int y, float u, float v) {
  vec2 taille = uP[0].xy;
  vec2 p = vec2(u - 0.5, 0.5 - v) * taille;
  float cote = 2.0 * u - 1.0;
  float bord = min(min(taille.x / 2.0 - abs(p.x), p.y + taille.y / 2.0), taille.y / 2.0 - uP[0].z * cote * cote - p.y);
  float bande = 0.012 + 0.03 * fbm(0, 1.5 * u, 1.5 * v) + (p.y < -0.3 * taille.y ? 0.02 : 0.0);
  float terni = clamp(1.0 - (bord - bande / 2.0) / bande, 0.0, 1.0) * (0.6 + 0.4 * fbm(1, u, v));
  float perdu = 0.0;
  for (int k = 0; k < uI.x; k++) {
    int i = uD + 4 * k;
    float d = length((vec2(u, v) - vec2(tab(i), tab(i + 1))) * taille) / tab(i + 2);
    perdu = max(perdu, d < 0.55 ? 0.95 : 0.4 * (1.0 - d) / 0.45);
  }
  // the distance to the nearest multiple of pi: a card's sine is too coarse for so fine a line
  float rayure = abs(fract((40.0 * u + 13.0 * v) / ${Math.PI} + 0.5) - 0.5) * ${Math.PI};
  float voile = 0.4 * fbm(0, 3.0 * u, 3.0 * v) + (rayure < ${Math.asin(0.012)} ? 0.6 : 0.0);
  return vec4(rond(255.0 * vec3(perdu, terni, voile)), 255.0);
}`,
)

export function darkGlassTexture(): Texture {
  return makeTexture('textiles:glace-sombre', 64, () => {
    const g = rng(8985)
    const spots = Array.from({ length: 40 }, () => [
      g(),
      g() < 0.5 ? 0.15 * g() : g(),
      0.01 + 0.04 * g() ** 2,
    ])
    const N = fbm(8984, 4, 2)
    return (u, v) => {
      let c = scaleRgb([58, 64, 62], 0.75 + 0.4 * N(u, v))
      if (Math.min(u, 1 - u, v, 1 - v) < 0.05 + 0.04 * N(3 * u, 3 * v)) c = lerpRgb(c, [30, 24, 18], 0.7)
      // Overlapping spots darken in turn: after two, 0.15² ≈ 2% of the glass colour is left.
      for (const [su, sv, radius] of spots)
        if (Math.hypot(u - su, v - sv) < radius) c = lerpRgb(c, [18, 15, 12], 0.85)
      return roundRgb(c)
    }
  })
}
