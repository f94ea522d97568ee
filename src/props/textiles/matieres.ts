// The smooth-shaded materials of sofas, beds and the commode. The first call with a name decides.

import {
  DoubleSide,
  type Material,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { applyRetroSnap } from '../../world/render/snap'
import { finalMaterial } from '../final'
import { mahoganyTexture, napTex } from './etoffes'
import { linenTex } from './lin'

type Overrides = MeshStandardMaterialParameters

/** Velvet is dark seen head-on, and lights up where it turns away. */
const SHEEN: ShaderPatch = {
  name: 'textiles:velours',
  fragment: {
    before: {
      lights_physical_fragment: /* glsl */ `
diffuseColor.rgb *= 0.8 + 0.5 * pow(saturate(1.0 - abs(dot(normal, normalize(vViewPosition)))), 3.0);`,
    },
  },
}

/** Front faces only. */
export function smoothMaterial(name: string, parameters: Overrides): MeshStandardMaterial {
  // Parameters count only when the name is new. They are spread last, so a caller can replace the
  // defaults. With vertexColors on, the geometry must have a `color` attribute, or it is drawn
  // black.
  return finalMaterial(
    `final:meuble:textiles:${name}`,
    () => new MeshStandardMaterial({ vertexColors: true, envMapIntensity: 0, ...parameters }),
  )
}

/** Cloth: both faces are drawn. */
export function textileMaterial(name: string, map: Texture, overrides: Overrides = {}): MeshStandardMaterial {
  // A caller's `side` or `roughness` wins over the ones set here.
  return smoothMaterial(name, { map, roughness: 0.95, side: DoubleSide, ...overrides })
}

export function textileColorMaterial(
  name: string,
  colour: string,
  overrides: Overrides = {},
): MeshStandardMaterial {
  // The colour is not part of the name: two colours need two names, or the second gets the first's
  // material.
  return smoothMaterial(name, { color: colour, roughness: 0.6, ...overrides })
}

export function textileVelvet(colour: string): MeshStandardMaterial {
  // Here the colour is in the name, so each velvet has its own material. The sheen is applied on
  // every call, also to a material that already exists.
  return applyVelvetSheen(smoothMaterial(`velours2:${colour}`, { map: napTex(colour), roughness: 0.92 }))
}

export function textileMahogany(): MeshStandardMaterial {
  return smoothMaterial('acajou2', { map: mahoganyTexture(), roughness: 0.4 })
}

export function textileBrass(): MeshStandardMaterial {
  return textileColorMaterial('laiton', '#a8863a', { roughness: 0.32, metalness: 0.8 })
}

export function textileGilt(): MeshStandardMaterial {
  return textileColorMaterial('dorure', '#a8823a', { roughness: 0.35, metalness: 0.8 })
}

export function textileSilver(): MeshStandardMaterial {
  return textileColorMaterial('argent', '#b8b4aa', { roughness: 0.28, metalness: 0.85 })
}

export function textileGlass(colour = '#a8b8b0', opacity = 0.42): MeshStandardMaterial {
  // Without depth writes, what lies behind the glass can still be drawn after it. The name holds
  // the colour but not the opacity, which the first call for that colour settles.
  const clear = { transparent: true, opacity, depthWrite: false }
  return textileColorMaterial(`verre:${colour}`, colour, { roughness: 0.05, metalness: 0.1, ...clear })
}

export function dustSheetMaterial(name: string, seed: number): MeshStandardMaterial {
  // A hem of 4 in 256 pixels is the same share of the cloth as the default 2 in 128.
  const linen = linenTex(`drap:${name}`, {
    base: '#8a8576',
    seed,
    rings: 3,
    mildew: 22,
    w: 256,
    h: 256,
    hem: 4,
  })
  return textileMaterial(`drap:${name}`, linen, { roughness: 1 })
}

/**
 * Changes the given material and returns it, with the retro snap applied before the sheen. The
 * sheen multiplies the colour by 0.8 head-on, by about 0.86 at 60 degrees and by 1.3 at the very
 * edge, the cube keeping the light close to the outline.
 */
export function applyVelvetSheen<M extends Material>(material: M): M {
  material.userData.ps1 = true
  return addPatch(applyRetroSnap(material), SHEEN)
}
