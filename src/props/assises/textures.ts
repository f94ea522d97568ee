// The painted surfaces of tables and what lies on them: leather, grain, linen, food, lace and rust.

import type { Texture } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbmSpec, registerPainterMode } from '../../world/textures/painter'
import { fbm, makeTexture, type Painter, type Rgb } from '../../world/textures/tex'
import { BLACK, lerpRgb as mix, parseHexColor } from '../manoir-tex'

const { abs, atan2, cos, hypot, max, min, PI, sin } = Math

/**
 * Also written into the shader below, where the array turns into the text 196,156,72 between the
 * brackets of vec3.
 */
const GILT: Rgb = [196, 156, 72]
/**
 * Both painters of the blotter use this one setting, the shader as its noise number 0, so that
 * they paint the same leather.
 */
const BLOTTER_NOISE = fbmSpec(9221, 5, 3)
const LACE_RINGS = [0.18, 0.42, 0.66, 0.86]

/** Worn pale along its rim, and scuffed. */
export function leatherTexture(colour: string): Texture {
  return makeTexture(`assises:cuir:${colour}`, 32, () => {
    const [hide, A, B] = [parseHexColor(colour), fbm(9201, 4, 3), fbm(9202, 12, 2)]
    return (u, v) => {
      let c = mix(mix(hide, BLACK, 0.4), mix(hide, [255, 230, 200], 0.12), 0.8 * A(u, v) + 0.4 * B(u, v))
      // The weight is 0.55 at the very edge and falls to 0 at a distance of 0.1. Further in it
      // goes below zero, so the look of the middle depends on how mix treats such weights; the
      // same habit recurs in several painters here.
      c = mix(c, [244, 236, 224], 0.55 * (1 - min(u, v, 1 - u, 1 - v) / 0.1))
      if (B(1.7 * u, 0.4 * v) > 0.68) c = mix(c, [236, 226, 210], 0.35)
      return A(3 * u, 3 * v) < 0.3 ? mix(c, BLACK, 0.25) : c
    }
  })
}

/** The first seed that is asked for a colour paints it. */
export function woodGrainTexture(colour: string, seed: number): Texture {
  return makeTexture(`assises:fil:${colour}`, 64, () => {
    const [wood, A, B] = [parseHexColor(colour), fbm(seed, 2, 3), fbm(seed + 1, 6, 2)]
    return (u, v) => {
      // The sine passes through nine half turns across u, giving nine bands, and the noise bends
      // them. The fourth power removes the sign and narrows the bright part: a sine of 0.7 leaves
      // only 0.24. Sampling v more slowly draws the grain out along v.
      const ring = sin(PI * (9 * u + 0.9 * B(u, 0.3 * v) + 0.7 * A(0.5 * u, 0.5 * v))) ** 4
      const light = 0.35 + 0.3 * ring + 0.35 * A(u, v) + 0.15 * B(3 * u, 0.2 * v)
      return mix(mix(wood, BLACK, 0.3), mix(wood, [255, 214, 168], 0.16), light)
    }
  })
}

export function pageEdgeTexture(): Texture {
  return makeTexture('assises:tranche', 32, () => {
    const N = fbm(9211, 3, 3)
    return (u, v, _x, y) => {
      // Odd and even pixel rows differ in brightness, which reads as separate leaves. The next
      // line darkens the outer fifth at both ends of v, by up to 0.24.
      const leaf = (y % 2 ? 1 : 0.84) * (0.9 + 0.12 * N(u, v))
      return mix([120, 104, 78], [216, 206, 182], leaf - 1.2 * max(0, 0.2 - min(v, 1 - v)))
    }
  })
}

/** Tooled leather: pale where the hands rest, with two gilt fillets and hatched corners. */
export function deskBlotterTexture(colour: string): Texture {
  // Parsed outside the painter because the shader's settings need the same colour.
  const hide = parseHexColor(colour)
  const painter = (): Painter => {
    const N = fbm(...BLOTTER_NOISE)
    return (u, v, x, y) => {
      let c = mix(mix(hide, BLACK, 0.35), mix(hide, [255, 230, 200], 0.15), 0.9 * N(u, v))
      c = mix(c, mix(hide, [150, 130, 100], 0.4), 1.4 * (0.3 - hypot(u - 0.5, 1.6 * (v - 0.4))))
      // Distances in pixels to the nearest sides. 127 is the texture size of 128 less one, here
      // and in the shader, so all of them change together.
      const [ex, ey] = [min(x, 127 - x), min(y, 127 - y)]
      const edge = min(ex, ey)
      if (edge === 3 || edge === 6) return mix(c, GILT, 0.85)
      // In each corner this leaves the square of pixels 7 to 11 from both sides, just inside the
      // inner fillet, with every third diagonal gilded.
      return edge > 6 && max(ex, ey) < 12 && (ex + ey) % 3 === 0 ? mix(c, GILT, 0.7) : c
    }
  }
  const gpu = () => ({ mode: 'sousmain', p: [hide], f: [BLOTTER_NOISE] })
  return makeTexture(`assises:sous-main:${colour}`, 128, painter, { repeat: false, gpu })
}

// The shader twin of the painter above; a change to one has to be made in the other. It has no
// early return after the fillets, but the hatching needs bord above 6, so a fillet pixel is never
// gilded twice.
registerPainterMode(
  'sousmain',
  /* glsl */ `
vec4 peindre_sousmain(int x, int y, float u, float v) {
  vec3 cuir = uP[0].rgb;
  vec3 dorure = vec3(${GILT});
  vec3 c = mixC(mixC(cuir, vec3(0.0), 0.35), mixC(cuir, vec3(255.0, 230.0, 200.0), 0.15), 0.9 * fbm(0, u, v));
  c = mixC(c, mixC(cuir, vec3(150.0, 130.0, 100.0), 0.4), 1.4 * (0.3 - length(vec2(u - 0.5, 1.6 * (v - 0.4)))));
  int ex = min(x, 127 - x);
  int ey = min(y, 127 - y);
  int bord = min(ex, ey);
  if (bord == 3 || bord == 6) c = mixC(c, dorure, 0.85);
  if (bord > 6 && max(ex, ey) < 12 && (ex + ey) % 3 == 0) c = mixC(c, dorure, 0.7);
  return vec4(c, 255.0);
}`,
)

/** Linen with four stains: wine leaves a darker ring, grease a pale spot. */
export function tableclothTexture(): Texture {
  return makeTexture('assises:nappe', 64, () => {
    // The stains come from a seeded generator, so they are the same each time. Reordering the
    // fields below would hand the numbers to other properties and move every stain.
    const [A, B, g] = [fbm(9301, 6, 3), fbm(9302, 3, 2), rng(9303)]
    const stains = Array.from({ length: 4 }, () => ({
      cu: g(),
      cv: g(),
      radius: 0.02 + 0.035 * g(),
      wine: g() < 0.5,
    }))
    return (u, v, x, y) => {
      let c = mix([194, 186, 164], [228, 222, 204], 0.8 * A(u, v) + 0.1 * ((x + y) % 2))
      c = mix(c, [150, 140, 116], 1.6 * (B(u, v) - 0.55))
      for (const { cu, cv, radius, wine } of stains) {
        // Distance in units of the stain's radius. With a radius of 0.04, a point 0.034 away gives
        // 0.85: in a wine stain that is the dark outer ring at 0.45, in a grease stain a plain
        // 0.2.
        const q = hypot(u - cu, v - cv) / radius
        if (q < 1) c = mix(c, wine ? [128, 70, 72] : [180, 164, 128], wine && q > 0.75 ? 0.45 : 0.2)
      }
      return c
    }
  })
}

export function roastSkinTexture(): Texture {
  return makeTexture('assises:peau-rôtie', 32, () => {
    const [A, B] = [fbm(9311, 4, 3), fbm(9312, 10, 2)]
    return (u, v) => {
      const c = mix([86, 42, 18], [184, 118, 56], 0.8 * A(u, v) + 0.35 * B(u, v))
      return B(1.3 * u, v) > 0.72 ? mix(c, [50, 24, 10], 0.5) : c
    }
  })
}

export function breadCrustTexture(): Texture {
  return makeTexture('assises:croûte', 64, () => {
    const [A, B] = [fbm(9321, 3, 3), fbm(9322, 8, 2)]
    return (u, v) => {
      let c = mix(
        [104, 60, 26],
        [182, 126, 64],
        0.6 * A(u, v) + 0.15 * B(u, v) + 0.35 - 0.6 * max(0, v - 0.6),
      )
      // Either the sine or the cosine is near zero at u = 0, 0.25, 0.5 and 0.75, so four pale cuts
      // run up from v = 0.55, each about 0.011 wide to either side.
      const scored = v > 0.55 && min(abs(sin(TAU * u)), abs(cos(TAU * u))) < 0.07
      if (scored) c = mix(c, [214, 186, 132], 0.6)
      return B(2 * u, 2 * v) > 0.74 ? mix(c, [214, 200, 176], 0.18) : c
    }
  })
}

export function porkRindTexture(): Texture {
  return makeTexture('assises:couenne', 32, () => {
    const [A, B] = [fbm(9361, 4, 3), fbm(9362, 9, 2)]
    return (u, v) => {
      const c = mix([92, 40, 22], [164, 92, 56], 0.8 * A(u, v) + 0.3 * B(u, v))
      return B(u, v) > 0.68 ? mix(c, [210, 180, 150], 0.3) : c
    }
  })
}

/** From the middle: marrow, bone, marbled meat, rind. */
export function hamSliceTexture(): Texture {
  const painter = (): Painter => {
    const N = fbm(9331, 6, 3)
    return (u, v) => {
      // 0 in the middle and 1 halfway along each side, so the corners go past 1 and are rind. The
      // rind's weight grows from 0 at 0.82 to 0.52 at 0.95.
      const out = 2 * hypot(u - 0.5, v - 0.5)
      if (out < 0.16) return out < 0.09 ? [120, 70, 50] : [220, 206, 176]
      if (out > 0.82) return mix([206, 186, 160], [176, 120, 90], 4 * (out - 0.82))
      const c = mix([150, 60, 52], [196, 104, 92], N(u, v))
      return N(2 * u, 2 * v) > 0.68 ? mix(c, [226, 206, 186], 0.6) : c
    }
  }
  return makeTexture('assises:tranche-jambon', 32, painter, { repeat: false })
}

export function spruceSoundboardTexture(): Texture {
  const painter = (): Painter => {
    const N = fbm(9341, 3, 3)
    return (u, v, x) => {
      const c = mix([150, 104, 50], [214, 170, 104], 0.7 * N(u, v) + (x % 3 ? 0.1 : -0.18))
      // The bridge slants across the board, from u = 0.2 at v = 0 to u = 0.7 at v = 1.
      const onBridge = abs(u - (0.2 + 0.5 * v)) < 0.018
      return onBridge ? mix(c, [70, 40, 20], 0.85) : c
    }
  }
  return makeTexture('assises:épicéa', 64, painter, { repeat: false })
}

export function corrodedIronTexture(): Texture {
  return makeTexture('assises:fer-rouillé', 32, () => {
    const [A, B] = [fbm(9371, 4, 3), fbm(9372, 9, 2)]
    return (u, v) => {
      // Rust begins where the noise passes 0.55; at 0.75 it already has a weight of 0.52.
      const c = mix(mix([30, 28, 26], [66, 62, 58], A(u, v)), [116, 56, 24], 2.6 * (B(u, v) - 0.55))
      return A(3 * u, 3 * v) > 0.72 ? mix(c, [96, 92, 86], 0.4) : c
    }
  })
}

export function laceDoilyTexture(): Texture {
  const painter: Painter = (u, v) => {
    // The radius is 1 at the middle of each side. The angle jumps at half a turn, but 12, 18 and
    // 36 are whole numbers, so the spokes, scallops and net meet there without a seam.
    const [r, a] = [hypot(2 * u - 1, 2 * v - 1), atan2(2 * v - 1, 2 * u - 1)]
    const ring = LACE_RINGS.some(radius => abs(r - radius) < 0.035)
    const spoke = abs(sin(12 * a)) < 0.16 && r > 0.2
    const net = sin(60 * r) * sin(36 * a) > 0.35
    // The scalloped rim has 18 lobes between 0.82 and 0.98, and nothing outside it is thread, so
    // the corners of the square are fully transparent.
    const thread = r <= 0.9 + 0.08 * cos(18 * a) && (ring || spoke || net || r < 0.1)
    return [232, 226, 212, thread ? 255 : 0]
  }
  return makeTexture('assises:dentelle', 64, () => painter, { repeat: false, alpha: true })
}
