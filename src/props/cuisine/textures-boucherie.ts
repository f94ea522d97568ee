// The butcher's corner: the block's end grain, meat, fat and fur, and blood soaked in and run down.

import type { Texture } from 'three'
import { rng } from '../../shared/random'
import { fbmSpec, registerPainterMode } from '../../world/textures/painter'
import type { Noise, Painter } from '../../world/textures/tex'
import { Brush, canvasTexture, lerpRgb as mix, parseHexColor, wander } from '../manoir-tex'
import { kitchenTexture, texelHash } from './textures'

const { abs, cos, hypot, round, sin } = Math

/**
 * Shared by the processor's painter and the card's, which must read the same noise to agree.
 */
const END_GRAIN_NOISE = fbmSpec(9301, 4, 3)

/** Where the knife has bitten, in texture coordinates. */
function endGrainNicks() {
  // The four draws keep their order in the array, so the fixed seed gives the same nicks each
  // time. Angles stay within 1.2 radians either way, and half lengths run from 0.03 to 0.15.
  const g = rng(9302)
  return Array.from({ length: 70 }, () => {
    const [p, q, angle, half] = [g(), g(), (g() - 0.5) * 2.4, 0.03 + 0.12 * g()]
    return { p, q, c: cos(angle), s: sin(angle), half }
  })
}

/** Four blocks by four, glued, hollowed in the middle and nicked all over. */
export function endGrainTexture(): Texture {
  const nicks = endGrainNicks()
  const paint =
    (A: Noise): Painter =>
    (u, v, x, y) => {
      // Rings centred on texel (5, 10) of each 16-texel block, so all four by four blocks share a
      // heart. The noise pushes the phase about and keeps them from being true circles.
      const ring = sin(1.6 * hypot((x % 16) - 5, (y % 16) - 10) + 3 * A(u, v))
      let tone = mix([118, 84, 50], [158, 120, 78], 0.5 + 0.25 * ring + 0.6 * (A(u, v) - 0.5))
      if (x % 16 === 0 || y % 16 === 0) tone = mix(tone, [60, 40, 24], 0.5)
      // Darkest in the middle, with a weight of 1.6 × 0.35 = 0.56, fading to 0 at a distance of
      // 0.35.
      tone = mix(tone, [70, 44, 26], 1.6 * (0.35 - hypot(u - 0.5, v - 0.5)))
      // Turns the offset into the nick's own axes: first the distance along the cut, then the
      // distance across it. A half width of 0.006 is about 0.4 of a texel at size 64.
      const nicked = nicks.some(
        ({ p, q, c, s, half }) =>
          abs((u - p) * c + (v - q) * s) < half && abs((v - q) * c - (u - p) * s) < 0.006,
      )
      return nicked ? mix(tone, [40, 24, 14], 0.6) : tone
    }
  // The same drawing for the card. Each nick is padded from five numbers to eight because the
  // shader steps through the table by 8, and `i` tells it how many nicks to read.
  const gpu = () => ({
    mode: 'billot',
    i: [nicks.length],
    f: [END_GRAIN_NOISE],
    d: nicks.flatMap(({ p, q, c, s, half }) => [p, q, c, s, half, 0, 0, 0]),
  })
  return kitchenTexture('bois-de-bout', 64, [END_GRAIN_NOISE], paint, { gpu })
}

// Repeats `endGrainTexture`'s painter step for step, so a change of colour or constant there must
// be made here too. Returning at the first nick found matches `some`, since a texel is darkened
// once however many nicks cross it. The mode's name must equal the one in `gpu`.
registerPainterMode(
  'billot',
  /* glsl */ `
vec4 peindre_billot(int x, int y, float u, float v) {
  float a = fbm(0, u, v);
  float cerne = sin(1.6 * length(vec2(x % 16 - 5, y % 16 - 10)) + 3.0 * a);
  vec3 c = mixC(vec3(118.0, 84.0, 50.0), vec3(158.0, 120.0, 78.0), 0.5 + 0.25 * cerne + 0.6 * (a - 0.5));
  if (x % 16 == 0 || y % 16 == 0) c = mixC(c, vec3(60.0, 40.0, 24.0), 0.5);
  c = mixC(c, vec3(70.0, 44.0, 26.0), 1.6 * (0.35 - length(vec2(u, v) - 0.5)));
  for (int k = 0; k < uI.x; k++) {
    int i = uD + 8 * k;
    vec2 d = vec2(u - tab(i), v - tab(i + 1));
    vec2 fil = vec2(tab(i + 2), tab(i + 3));
    if (abs(dot(d, fil)) < tab(i + 4) && abs(d.y * fil.x - d.x * fil.y) < 0.006)
      return vec4(mixC(c, vec3(40.0, 24.0, 14.0), 0.6), 255.0);
  }
  return vec4(c, 255.0);
}`,
)

/** The block's sides, dark with blood towards the top. */
export function slatTexture(): Texture {
  return kitchenTexture('lattes', 32, [fbmSpec(9311, 4, 3)], A => (u, v, x) => {
    // Slats are four texels wide and alternate in tone: `x & 4` is 0 for texels 0 to 3, which are
    // dimmed to 0.85, and set for 4 to 7. The first texel of each slat is then darkened as the
    // gap.
    const c = mix([100, 70, 42], [140, 104, 66], A(0.4 * u, v) * (x & 4 ? 1 : 0.85))
    return mix(mix(c, [50, 32, 20], x % 4 ? 0 : 0.5), [52, 20, 14], 0.9 * (0.4 - v))
  })
}

export function fleshTexture(): Texture {
  return kitchenTexture('chair', 32, [fbmSpec(9341, 4, 3), fbmSpec(9342, 16, 1)], (A, B) => (u, v) => {
    const c = mix([86, 16, 18], [146, 36, 34], 0.6 * A(u, v) + 0.4 * B(0.3 * u, v))
    return A(2 * u + 0.3, 2 * v) > 0.72 ? mix(c, [190, 170, 168], 0.35) : c
  })
}

export function gameTexture(): Texture {
  return kitchenTexture('gibier', 32, [fbmSpec(9343, 4, 3), fbmSpec(9344, 16, 2)], (A, B) => (u, v) => {
    const c = mix([62, 12, 14], [112, 30, 28], 0.7 * A(u, v) + 0.3 * B(u, 0.2 * v))
    // Keeps only a thin band where the noise crosses its middle value, which draws winding sinews
    // and not patches.
    return abs(B(0.5 * u, v) - 0.5) < 0.03 ? mix(c, [170, 150, 150], 0.45) : c
  })
}

export function fatTexture(): Texture {
  return kitchenTexture(
    'gras',
    32,
    [fbmSpec(9351, 4, 3), fbmSpec(9352, 8, 2)],
    (A, B) => (u, v) =>
      mix(mix([190, 160, 112], [226, 204, 160], A(u, v)), [170, 70, 60], (B(u, v) - 0.6) * 1.6),
  )
}

export function peltTexture(colour: string): Texture {
  const coat = parseHexColor(colour)
  // The colour is part of the name, so two coats never share one texture.
  return kitchenTexture(`pelage:${colour}`, 32, [fbmSpec(9401, 8, 2)], A => (u, v, x) => {
    // The phase moves 1.7 × 1.3 = 2.21 radians a texel, so a hair repeats about every 2.8 texels,
    // and the noise bends the rows.
    const hair = 0.5 + 0.5 * sin((1.7 * x + 9 * A(u, v)) * 1.3)
    return mix(
      mix(coat, [20, 16, 12], 0.45),
      mix(coat, [220, 200, 170], 0.25),
      0.7 * hair + 0.3 * A(2 * u, v),
    )
  })
}

export function skinnedTexture(): Texture {
  return kitchenTexture('écorché', 32, [fbmSpec(9411, 4, 3), fbmSpec(9412, 2, 1)], (A, B) => (u, v) => {
    const c = mix([78, 16, 26], [128, 40, 48], A(u, v))
    // 25 radians across the width make about eight pale streaks, 25 / π, and the noise makes them
    // wander.
    return abs(sin(25 * u + 6 * B(u, v))) > 0.96 ? mix(c, [196, 176, 180], 0.4) : c
  })
}

export function sausageTexture(): Texture {
  return kitchenTexture('saucisse', 16, [fbmSpec(9421, 4, 2)], A => (u, v, x, y) => {
    const c = mix([78, 30, 20], [120, 52, 34], A(u, v))
    // Hashed from the texel's position, so each fleck of fat is a single texel and falls in the
    // same place every time.
    return texelHash(13 * x + 7 * y) > 0.85 ? mix(c, [210, 190, 160], 0.6) : c
  })
}

/** Blots with dark rims, specks and streaks. */
export function soakedBloodTexture(): Texture {
  return canvasTexture('cuisine:sang-imbibé', 64, 64, (ctx, w, h) => {
    // All the draws come from one seeded generator, so adding or moving a stroke changes every
    // later one.
    const [brush, g] = [new Brush(ctx, w, h), rng(9321)]
    for (let patch = 0; patch < 14; patch++) {
      const [x, y, size] = [14 + 36 * g(), 14 + 36 * g(), 3 + 9 * g()]
      for (let blot = 0; blot < 6; blot++) {
        const [bx, by, r] = [
          x + (g() - 0.5) * 1.4 * size,
          y + (g() - 0.5) * 1.4 * size,
          size * (0.4 + 0.5 * g()),
        ]
        const [fill, turn] = [blood(40 + 30 * g(), 0.35 + 0.3 * g()), 3 * g()]
        brush.oval(fill, bx, by, 1.3 * r, r, turn)
        // Each rim is drawn straight after its blot, so later blots cover parts of earlier rims
        // and the stains look layered.
        brush.ring('rgba(20,2,1,0.45)', 1, bx, by, 1.3 * r, r, turn)
      }
    }
    for (let k = 0; k < 40; k++)
      brush.rect(blood(50, 0.4 + 0.4 * g()), 64 * g(), 64 * g(), 1 + 1.5 * g(), 1 + 1.5 * g())
    for (let k = 0; k < 10; k++) brush.rect('rgba(30,2,1,0.35)', 64 * g(), 10 + 30 * g(), 1, 8 + 20 * g())
  })
}

export function bloodRunsTexture(): Texture {
  return canvasTexture('cuisine:coulures-sang', 64, 64, (ctx, w, h) => {
    const [brush, g] = [new Brush(ctx, w, h), rng(9331)]
    brush.rect(blood(40, 0.75), 0, 0, w, 3)
    for (let k = 0; k < 9; k++) {
      // The longest run ends at 58 and its drop hangs at most 1.3 × 3.5 = 4.55 lower, so it still
      // fits the 64 pixels.
      const [x, length, half] = [4 + 56 * g(), 8 + 50 * g(), 1 + 2.5 * g()]
      const fill = blood(40 + 30 * g(), 0.55 + 0.35 * g())
      // A run narrows to half its width by the end, where the oval closes it with a heavier drop.
      brush.polygon(fill, [x - half, 0], [x + half, 0], [x + half / 2, length], [x - half / 2, length])
      brush.oval(fill, x, length, 0.9 * half, 1.3 * half)
    }
  })
}

/** Muscles and their marbling, in a rim of fat. */
export function cutFaceTexture(): Texture {
  return canvasTexture('cuisine:coupe', 64, 64, (ctx, w, h) => {
    const [brush, g] = [new Brush(ctx, w, h), rng(9361)]
    // The fat fills the canvas and the meat is laid over it, leaving a rim of 5 pixels at the
    // sides and bottom and 7 at the top. The muscles and then the marbling must follow, or the
    // meat would cover them.
    brush.oval('#e0d0a8', 32, 32, 32)
    brush.oval('#9a2224', 32, 33, 27, 26)
    for (let k = 0; k < 7; k++)
      brush.oval(
        k % 2 ? '#b23430' : '#7e1a1c',
        14 + 36 * g(),
        14 + 36 * g(),
        6 + 9 * g(),
        4 + 7 * g(),
        3 * g(),
      )
    for (let k = 0; k < 26; k++)
      brush.line('rgba(236,220,196,0.85)', 1, ...wander(g, [8 + 48 * g(), 8 + 48 * g()], 3, 8))
  })
}

function blood(red: number, alpha: number): string {
  return `rgba(${round(red)},4,2,${alpha})`
}
