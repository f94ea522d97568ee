// The gilding of picture frames, rubbed through to the red bole and the wood along their edges. One sampler gives
// its colour and its roughness and metalness; the graphics card has a twin of it.

import { type MeshStandardMaterial, NoColorSpace, type Texture } from 'three'
import { fbmSpec, type PainterJob, registerPainterMode } from '../../world/textures/painter'
import { makeTexture } from '../../world/textures/tex'
import { finalMaterial } from '../final'
import { BLACK, parseHexColor as hex, lerpRgb as mix, noisesOf } from '../manoir-tex'
import { texturedFurnitureMaterial } from '../meubles/kit'

/** `a` and `b` are the dark and the light gold; `metal` is the metalness where it is intact. */
const GILDING_TONES = {
  or: { a: '#6a4a1c', b: '#d0a852', bole: '#8a3a1c', wood: '#4a2c16', wear: 0.55, metal: 0.85 },
  'vieil-or': { a: '#3e2c12', b: '#a8823e', bole: '#5e2614', wood: '#2e1c0e', wear: 0.85, metal: 0.7 },
  ebene: { a: '#0a0808', b: '#2c2622', bole: '#3a2216', wood: '#5a3a22', wear: 0.45, metal: 0 },
}
export type GildingTone = keyof typeof GILDING_TONES

const NOISES = [fbmSpec(8301, 4, 3), fbmSpec(8302, 16, 2), fbmSpec(8303, 8, 3), fbmSpec(8304, 3, 2)]
/** Wear above which the bole shows, and the wood. */
const BOLE = 0.71
const WOOD = 0.8

export function giltMaterial(tone: GildingTone): MeshStandardMaterial {
  return finalMaterial(`final:meuble:cadre:${tone}`, () => {
    const pbr = giltPbrTexture(tone)
    const maps = { metalnessMap: pbr, roughnessMap: pbr }
    return texturedFurnitureMaterial(giltTexture(tone), {
      ...maps,
      metalness: 1,
      roughness: 1,
      envMapIntensity: 0.5,
    })
  })
}

function giltTexture(tone: GildingTone): Texture {
  const [a, b, bole, wood] = colours(tone)
  return makeTexture(
    `cadre:${tone}`,
    64,
    () => {
      const sample = gildingSampler(tone)
      return (u, v) => {
        const { worn, streak, grain, dirt } = sample(u, v)
        let c = mix(a, b, 0.25 + 0.75 * (0.65 * streak + 0.35 * grain))
        if (worn > WOOD) c = mix(wood, BLACK, 0.5 * (grain - 0.3))
        else if (worn > BOLE) c = mix(bole, a, 4 * (WOOD - worn))
        return mix(c, [18, 12, 6], 1.6 * dirt)
      }
    },
    { gpu: () => gildingJob(tone, 0) },
  )
}

/** Roughness in green, metalness in blue. */
function giltPbrTexture(tone: GildingTone): Texture {
  const { metal } = GILDING_TONES[tone]
  const texture = makeTexture(
    `cadre:${tone}:pbr`,
    64,
    () => {
      const sample = gildingSampler(tone)
      return (u, v) => {
        const { worn, streak, dirt } = sample(u, v)
        if (worn > BOLE) return [0, Math.round(255 * 0.85), 0]
        const roughness = metal > 0 ? 0.32 + 0.25 * (1 - streak) + dirt : 0.3 + 0.15 * streak
        return [0, Math.round(255 * Math.min(1, roughness)), Math.round(255 * metal)]
      }
    },
    { gpu: () => gildingJob(tone, 1) },
  )
  texture.colorSpace = NoColorSpace
  return texture
}

/** The first and last rows lie on a moulding's lip and back edge, where hands and dusters go. */
function gildingSampler(tone: GildingTone) {
  const { wear } = GILDING_TONES[tone]
  const [A, B, C, D] = noisesOf(NOISES)
  return (u: number, v: number) => {
    const edge = Math.max(0, 1 - Math.min(v, 1 - v) / 0.16)
    return {
      worn: 0.85 * C(u, 0.6 * v) + 0.32 * edge * wear + 0.15 * (wear - 0.5),
      streak: B(0.12 * u, v),
      grain: A(u, v),
      dirt: Math.max(0, D(2 * u, v) - 0.55),
    }
  }
}

function colours(tone: GildingTone) {
  const { a, b, bole, wood } = GILDING_TONES[tone]
  return [a, b, bole, wood].map(hex)
}

function gildingJob(tone: GildingTone, output: 0 | 1): PainterJob {
  const { wear, metal } = GILDING_TONES[tone]
  const numbers = [wear, metal, 0.15 * (wear - 0.5), Math.round(255 * metal)]
  return { mode: 'dorure', i: [output], p: [...colours(tone), numbers], f: NOISES }
}

registerPainterMode(
  'dorure',
  /* glsl */ `
vec4 peindre_dorure(int x, int y, float u, float v) {
  float bord = max(0.0, 1.0 - min(v, 1.0 - v) / 0.16);
  float usure = 0.85 * fbm(2, u, 0.6 * v) + 0.32 * bord * uP[4].x + uP[4].z;
  float strie = fbm(1, 0.12 * u, v);
  float grain = fbm(0, u, v);
  float crasse = max(0.0, fbm(3, 2.0 * u, v) - 0.55);
  if (uI.x == 1) {
    if (usure > ${BOLE}) return vec4(0.0, rond(255.0 * 0.85), 0.0, 255.0);
    float rugosite = uP[4].y > 0.0 ? 0.32 + 0.25 * (1.0 - strie) + crasse : 0.3 + 0.15 * strie;
    return vec4(0.0, rond(255.0 * min(1.0, rugosite)), uP[4].w, 255.0);
  }
  vec3 c = mixC(uP[0].rgb, uP[1].rgb, 0.25 + 0.75 * (0.65 * strie + 0.35 * grain));
  if (usure > ${WOOD}) c = mixC(uP[3].rgb, vec3(0.0), 0.5 * (grain - 0.3));
  else if (usure > ${BOLE}) c = mixC(uP[2].rgb, uP[0].rgb, 4.0 * (${WOOD} - usure));
  return vec4(mixC(c, vec3(18.0, 12.0, 6.0), 1.6 * crasse), 255.0);
}`,
)
