// The camp's materials: one for each name on the page, so what two props share is defined here.

import { DoubleSide, MeshBasicMaterial, MeshStandardMaterial, type Texture } from 'three'
import { materialFamily, paint, type Settings, stencilDecal } from '../vehicules/matieres'
import { STENCIL_WHITE, stencilTextTexture } from '../vehicules/textures'
import { labelTexture, labWearTexture } from './textures'

/**
 * For sheets without thickness, which would vanish when seen from behind.
 */
export const TWO_SIDED = { side: DoubleSide } as const

export const { named: labNamed } = materialFamily('labo')

/**
 * The name is the key, so calls that share one should ask for the same look.
 */
export function labMaterial(
  name: string,
  colour: string,
  roughness = 0.65,
  metalness = 0.1,
  more: Settings = {},
) {
  return labNamed(name, () => paint(colour, roughness, metalness, 0, more))
}

/** Unlit: lamps and screens. */
export function labPlainMaterial(name: string, color: string, map: Texture | null = null) {
  // A basic material ignores the lights, so it keeps its colour at night. With a map, the colour
  // multiplies it, hence white for screens.
  return labNamed(name, () => new MeshBasicMaterial({ color, map }))
}

/** Without the baked shade: signs, dials, glass. */
export function labSurface(name: string, roughness: number, settings: Settings) {
  // Settings are spread last, so a caller can override the roughness or bring back the
  // reflections.
  return labNamed(name, () => new MeshStandardMaterial({ roughness, envMapIntensity: 0, ...settings }))
}

export function wornLabMaterial(
  name: string,
  colour: string,
  amount: number,
  roughness = 0.6,
  metalness = 0.25,
) {
  // The prefix keeps a worn material apart from a plain one of the same name. The base is white
  // because the texture already holds the colour, and the two are multiplied.
  return labNamed(`use:${name}`, () =>
    paint('#ffffff', roughness, metalness, 0, { map: labWearTexture(name, colour, amount) }),
  )
}

export function stencilMaterial(text: string, colour = STENCIL_WHITE, w = 64, h = 16) {
  // Text and colour both belong to the key: the same words in another colour are another material.
  return labNamed(`pochoir:${text}:${colour}`, () => stencilDecal(stencilTextTexture(text, w, h, colour)))
}

export function labelMaterial(text: string, w?: number, h?: number, roughness = 0.8) {
  return labSurface(`etiquette:${text}`, roughness, { map: labelTexture(text, w, h) })
}

/** Of the dome's walkway and the workstations' platforms. */
export function scaffoldMaterials() {
  // The platform's top is a single quad, so it is drawn from both sides.
  return {
    ossature: labMaterial('ossature', '#8e959b', 0.45, 0.55),
    plateforme: labMaterial('plateforme', '#3a3e42', 0.7, 0.5, TWO_SIDED),
  }
}

/** The small parts of the machines. */
export function fittingMaterials() {
  // Also used piecemeal, as the workstation takes its `led` from here.
  return {
    noir: labMaterial('projecteur-noir', '#141516', 0.6),
    molette: labMaterial('molette', '#3a3c3f', 0.5, 0.4),
    câble: labMaterial('cable-noir', '#0d0d0e', 0.6),
    caoutchouc: labMaterial('caoutchouc', '#0e0e0f', 0.92),
    voyant: labPlainMaterial('voyant', '#ff2010'),
    led: labPlainMaterial('led-verte', '#40e060'),
  }
}
