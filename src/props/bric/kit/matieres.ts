// What the village's props are made of. Footsteps and the rain know these materials by their names.

import {
  DoubleSide,
  type Material,
  MeshBasicMaterial,
  type MeshBasicMaterialParameters,
  MeshStandardMaterial,
  MultiplyBlending,
  type Texture,
} from 'three'
import { useSkyReflection } from '../../../effects/air/vitre'
import { addPatch, type ShaderPatch } from '../../../shared/patch'
import { barkTex, brokenWoodTex, churnTex } from '../../../world/textures/textures'
import { fieldStoneTex, finalMaterial, overlay } from '../../final'
import { ringsAtlas } from './atlas-cernes'
import { boardAtlas } from './atlas-planches'
import { bottleLabelTex } from './enseignes'
import {
  bricCardMaterial,
  bricColorMaterial,
  bricLiquidMaterial,
  bricLitMaterial,
  bricMatte,
  bricSurface,
  bricTexturedMaterial,
  bricUnlitMaterial,
  type Overrides,
} from './fabriques'
import { nearestFilter } from './peinture'
import { stencilAtlas } from './pochoirs'
import { juteTex } from './textures-etoffes'
import { baleTex, hayTex, strawTuftTex } from './textures-foin'
import { axeHeadTex, drumTex, embersTex, hexWireTex, rustTex, steelTex, zincTex } from './textures-metal'
import { fleshTex, handleTex, hideTex, oldBoneTex, soakedBloodTex } from './textures-vivant'

export const WORN_PLANK = 'final:wood:planche-usee'

/** It only darkens what lies under it. */
const STAIN = { transparent: true, depthWrite: false, blending: MultiplyBlending, premultipliedAlpha: true }
/** Fog has covered that already: a stain takes no fog's colour, but goes with its own. */
const FADES_IN_FOG: ShaderPatch = {
  name: 'tache',
  fragment: {
    before: { fog_fragment: 'vec3 stain = gl_FragColor.rgb;' },
    after: {
      fog_fragment: `
#ifdef USE_FOG
  gl_FragColor = vec4(stain, gl_FragColor.a * (1.0 - fogFactor));
#endif`,
    },
  },
}

const stainMaterial = (look: MeshBasicMaterialParameters) =>
  addPatch(new MeshBasicMaterial({ ...look, ...STAIN }), FADES_IN_FOG)

export const BRIC_MATERIALS = {
  plank: () => bricSurface(WORN_PLANK, () => boardAtlas('gris')),
  oak: () => bricSurface('final:wood:chene', () => boardAtlas('chene')),
  boards: () => bricSurface('final:wood:caisse', boardAtlas),
  bark: () => bricSurface('final:bark:bric', () => barkTex('pin')),
  dead: () => bricSurface('final:bark:bric-mort', () => barkTex('mort')),
  cut: () => bricSurface('final:wood:bric-coupe', brokenWoodTex),
  rings: () => bricSurface('final:wood:cernes', ringsAtlas),
  handle: () => bricSurface('final:wood:manche', handleTex),

  rust: () =>
    bricSurface('final:bric:rouille', rustTex, { roughness: 0.8, metalness: 0.3, side: DoubleSide }),
  zinc: () => bricSurface('final:bric:zinc', zincTex, { roughness: 0.45, metalness: 0.55, side: DoubleSide }),
  iron: () => bricColorMaterial('fer', '#2e2c2a', { roughness: 0.55, metalness: 0.5 }),
  nail: () => bricColorMaterial('clou', '#2a2622', { roughness: 0.5, metalness: 0.6 }),
  corner: () => bricColorMaterial('coin-fer', '#4a3e34', { roughness: 0.7, metalness: 0.45 }),
  steel: () =>
    polished('acier', steelTex, { roughness: 0.36, metalness: 0.75, envMapIntensity: 0.9, side: DoubleSide }),
  axe: () => polished('fer-hache', axeHeadTex, { roughness: 0.5, metalness: 0.4, envMapIntensity: 0.7 }),

  hay: () => bricSurface('final:bric:foin', hayTex),
  straw: () => bricSurface('final:bric:paille', hayTex, { side: DoubleSide }),
  bale: () => bricSurface('final:bric:botte', baleTex),
  soil: () => bricSurface('final:bric:terre', churnTex, { alphaTest: 0.5 }),
  stone: () => bricSurface('final:pierre:bric', fieldStoneTex),
  hide: () => bricSurface('final:bric:peau', hideTex, { side: DoubleSide }),
  jute: () => bricSurface('final:bric:jute', juteTex),
  meat: () => bricSurface('final:bric:chair', fleshTex, { roughness: 0.4 }),
  bone: () => bricColorMaterial('os', '#d2c6a6', { roughness: 0.6 }),
  rope: () => bricColorMaterial('corde', '#8a7a56', { roughness: 1, side: DoubleSide }),
  red: () => bricColorMaterial('robe-rouge', '#6a1210', { roughness: 0.95, side: DoubleSide }),
  wax: () => bricColorMaterial('cire', '#f4efe4', { roughness: 0.62 }),
  dark: () => bricMatte('sombre', '#16120e'),

  blood: () => bricColorMaterial('sang', '#2a0404', { roughness: 0.12 }),
  water: () => bricLiquidMaterial('eau-noire', '#26302e'),
  wine: () => bricLiquidMaterial('vin', '#2e0907'),
  bloodPool: () => bricLiquidMaterial('sang', '#3a0606', 0.06),

  flame: () => bricUnlitMaterial('flamme', '#ffb048'),
  glow: () => bricUnlitMaterial('lueur', '#ffd27a'),
  embers: () => finalMaterial('final:bric:braises-tex', () => new MeshBasicMaterial({ map: embersTex() })),

  stencil: () =>
    finalMaterial('final:bric:pochoirs', () =>
      bricLitMaterial({ map: stencilAtlas().tex, alphaTest: 0.5, roughness: 0.9, ...overlay(2) }),
    ),
  label: () =>
    finalMaterial('final:bric:etiquette', () => bricLitMaterial({ map: bottleLabelTex(), roughness: 0.9 })),
  glass: (color = '#1e3a22') =>
    finalMaterial(`final:bric:verre:${color}`, () =>
      useSkyReflection(bricLitMaterial({ color, flatShading: true, roughness: 0.1, envMapIntensity: 1.6 })),
    ),
} satisfies Record<string, () => Material>

export const oldBoneMaterial = () => bricSurface('final:bric:os-vieux', oldBoneTex, { roughness: 0.6 })
export const brassMaterial = () => bricColorMaterial('laiton', '#9a7a3a', { roughness: 0.35, metalness: 0.7 })
export const driedBloodMaterial = () => bricLiquidMaterial('sang-seche', '#2c0a07', 0.45)
/** Churned earth without the holes of `soil`. */
export const solidEarthMaterial = () => bricSurface('final:bric:terre-pleine', churnTex)
export const strawCardMaterial = () => bricCardMaterial('final:bric:brins', strawTuftTex())
export const dryGrassMaterial = () => bricCardMaterial('final:bric:herbe-seche', strawTuftTex())

export function paintedSteelMaterial(colour: string, roughness = 0.55, metalness = 0.35): Material {
  return bricSurface(`final:bric:fut:${colour}`, () => drumTex(colour), { roughness, metalness })
}

/** Blended: cut out, its wires would be a flicker of dots from a few steps away. */
export function hexWireMaterial(): Material {
  return finalMaterial('final:bric:grillage-hex', () =>
    bricLitMaterial({
      color: '#b4b6b0',
      alphaMap: hexWireTex(),
      vertexColors: false,
      transparent: true,
      depthWrite: false,
      forceSinglePass: true,
      side: DoubleSide,
      roughness: 0.5,
      metalness: 0.5,
    }),
  )
}

export function soakedBloodMaterial(kind: 0 | 1 = 0): Material {
  return finalMaterial(`final:bric:sang-imbibe-${kind}`, () =>
    stainMaterial({ map: nearestFilter(soakedBloodTex(kind)), ...overlay(3) }),
  )
}

export function wetGroundMaterial(): Material {
  return finalMaterial('final:bric:sol-humide', () => stainMaterial({ vertexColors: true, ...overlay(1) }))
}

export function lanternGlassMaterial(): Material {
  const settings = {
    color: '#d8d0b8',
    transparent: true,
    opacity: 0.32,
    roughness: 0.08,
    envMapIntensity: 1.4,
    // the flame behind it is too small to be seen from one lantern to the next
    emissive: '#ff8a2a',
    emissiveIntensity: 1.8,
    depthWrite: false,
  }
  return finalMaterial('final:bric:verre-lanterne', () =>
    useSkyReflection(new MeshStandardMaterial(settings)),
  )
}

function polished(name: string, map: () => Texture, overrides: Overrides): Material {
  return finalMaterial(`final:bric:${name}`, () => useSkyReflection(bricTexturedMaterial(map(), overrides)))
}
