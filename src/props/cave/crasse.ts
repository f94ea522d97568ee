// Rust, its streaks, soot and dust on the cellar's iron and brick, without a painted texture.

import { type MeshStandardMaterial, Vector4 } from 'three'
import { addPatch } from '../../shared/patch'
import type { Triple } from '../../world/types'
import { cellarNoiseTexture, namedCellarMaterial } from './base'

export interface GrimeOptions {
  rust?: number
  streak?: number
  dust?: number
  /** Blackens within `sootR` of `sootC`, in the model's frame. */
  soot?: number
  sootC?: Triple
  sootR?: number
}

const VARYINGS = 'varying vec3 vCrasseP;\nvarying vec3 vCrasseN;'

/**
 * `crasse` is declared outside the braces so that the roughness and metalness snippets, which run
 * later, can read it. Noise is projected along the face's dominant axis, so no uv is needed.
 * Streaks vary quickly sideways and slowly in height, and fade out on level faces. Rust and dust
 * are multiplied by the vertex shade, so the material must have vertex colours.
 */
const GRIME = /* glsl */ `
float crasse;
{
  vec3 P = vCrasseP, N = normalize(vCrasseN), a = abs(N);
  vec3 k1 = texture2D(tNoise, 0.8 * (a.x > a.y && a.x > a.z ? P.zy : a.y > a.z ? P.xz : P.xy)).rgb;
  float h = a.x > a.z ? P.z : P.x;
  float streak = smoothstep(0.6, 0.82, texture2D(tNoise, vec2(5.3 * h + 0.37, 0.07 * P.y)).g)
    * smoothstep(0.52, 0.68, texture2D(tNoise, vec2(0.45 * h + 0.11, 0.22 * P.y + 0.3)).b)
    * (1.0 - smoothstep(0.6, 0.95, a.y));
  float rust = clamp(uCrasse.x * smoothstep(0.55, 0.75, k1.r) * (0.6 + 0.4 * k1.g) + uCrasse.y * streak, 0.0, 1.0);
  float shade = (vColor.r + vColor.g + vColor.b) / 3.0;
  diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.13, 0.05, 0.02) * (0.6 + 0.6 * k1.g) * shade, rust);
  float fromFire = length((P - uCrasse2.xyz) * vec3(1.0, 0.6, 1.0));
  float soot = uCrasse.z * (1.0 - smoothstep(0.0, uCrasse.w, fromFire)) * (0.65 + 0.35 * k1.b);
  diffuseColor.rgb *= 1.0 - 0.88 * clamp(soot, 0.0, 1.0);
  float dust = uCrasse2.w * smoothstep(0.5, 0.95, N.y) * k1.b;
  diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.15, 0.14, 0.13) * shade, dust);
  crasse = max(rust, dust);
}`

/**
 * With the defaults there is rust, streaks and dust but no soot. `sootR` must be above 0, since it
 * is the upper edge of a smoothstep that starts at 0. Height counts for 0.6 in the soot's
 * distance, so a radius of 1 reaches about 1.67 straight up.
 */
export function grimeMaterial(
  name: string,
  make: () => MeshStandardMaterial,
  { rust = 0.5, streak = 0.6, soot = 0, sootC = [0, 0, 0], sootR = 1, dust = 0.4 }: GrimeOptions = {},
): MeshStandardMaterial {
  return namedCellarMaterial(name, () =>
    addPatch(make(), {
      name: 'cave-crasse',
      uniforms: {
        uCrasse: { value: new Vector4(rust, streak, soot, sootR) },
        uCrasse2: { value: new Vector4(...sootC, dust) },
        tNoise: { value: cellarNoiseTexture() },
      },
      vertex: { declare: VARYINGS, after: { begin_vertex: 'vCrasseP = position;\nvCrasseN = normal;' } },
      fragment: {
        declare: `${VARYINGS}\nuniform vec4 uCrasse;\nuniform vec4 uCrasse2;\nuniform sampler2D tNoise;`,
        after: {
          color_fragment: GRIME,
          roughnessmap_fragment: 'roughnessFactor = mix(roughnessFactor, 0.92, crasse);',
          metalnessmap_fragment: 'metalnessFactor = mix(metalnessFactor, 0.08, crasse);',
        },
      },
    }),
  )
}
