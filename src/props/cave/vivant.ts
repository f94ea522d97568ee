// Materials that live: they crawl, breathe, drip and glow with one heartbeat, all of it on the graphics card.

import { type MeshStandardMaterial, Vector4 } from 'three'
import { runFlameClock } from '../../shared/horloge'
import { addPatch } from '../../shared/patch'
import { addShadowTwins } from '../meubles/ombres'
import { cellarNoiseTexture, cellarStandard, mirroring, namedCellarMaterial } from './base'
import { CELLAR_MOTIONS, livingShaderParts } from './vivant-glsl'

export interface LivingOptions {
  move?: keyof typeof CELLAR_MOTIONS
  /** Up to three, in metres. */
  amp?: readonly number[]
  /** The emission's factor between beats, and what a beat adds. */
  beat?: readonly [base: number, gain: number]
  /** How much clots dim it, 0 to 1. */
  sap?: number
  shadows?: boolean
}

/** Shares of a tendril's amplitude: sideways, away from what it lies on, upward. */
const LIVING_AMPLITUDES = { sol: [1, 0.7, 0], mur: [1, 0.75, 0.12], tentacule: [0, 0, 0] }

export function livingMaterial(
  name: string,
  make: () => MeshStandardMaterial,
  { move = 'rien', amp = [], beat = [1, 0], sap = 0, shadows = true }: LivingOptions = {},
): MeshStandardMaterial {
  return namedCellarMaterial(name, () => {
    const { tete, sommet, normale, bouge, couleur, lueur } = livingShaderParts
    const declare = `${tete}\n${sommet}`
    const uniforms = {
      uLiveT: runFlameClock(),
      uVif: { value: new Vector4(CELLAR_MOTIONS[move], ...beat, sap) },
      uVifA: { value: new Vector4(amp[0] ?? 0, amp[1] ?? 0, amp[2] ?? 0, sap > 0 ? 1 : 0) },
    }
    const material = addPatch(make(), {
      name: 'cave-vivant',
      uniforms: { ...uniforms, tNoise: { value: cellarNoiseTexture() } },
      vertex: { declare, after: { beginnormal_vertex: normale, begin_vertex: bouge } },
      fragment: {
        declare: `${tete}\nuniform sampler2D tNoise;`,
        after: { color_fragment: couleur, emissivemap_fragment: lueur },
      },
    })
    if (move !== 'rien' && shadows)
      addShadowTwins(material, {
        name: 'cave-ombre',
        uniforms,
        vertex: { declare, after: { begin_vertex: bouge } },
      })
    return material
  })
}

export function tendrilMaterial(
  name: string,
  move: keyof typeof LIVING_AMPLITUDES,
  amplitude = 0,
): MeshStandardMaterial {
  return livingMaterial(
    name,
    () => cellarStandard({ emissive: '#4a0704', roughness: 0.38, flatShading: false, ...mirroring(0.5) }),
    { beat: [0.3, 1], move, amp: LIVING_AMPLITUDES[move].map(share => share * amplitude) },
  )
}
