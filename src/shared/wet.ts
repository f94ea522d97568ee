// What is wet shines: blood, flesh, tendrils, a visor in the rain. A film of water lies over the material's
// own light: one hard glint for each lamp, and the sky along the edges.

import {
  BufferAttribute,
  BufferGeometry,
  type IUniform,
  type Material,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
} from 'three'
import { addPatch, patchOf, type Shader, type ShaderPatch } from './patch'

export interface WetOptions extends MeshStandardMaterialParameters {
  /** The map doubles as bump map: what is painted thick stands out. */
  bump?: boolean
}

/** A standard lit material that is always wet. */
export function wetMaterial({ bump, ...options }: WetOptions = {}): MeshStandardMaterial {
  const material = new MeshStandardMaterial({ roughness: 0.2, ...options })
  if (bump && options.map) material.bumpMap = options.map
  return wetSheen(material, 1)
}

/** Lets a lit material look wet, in place; it stays dry until `setWetness` says otherwise. */
export function wetSheen<M extends Material>(material: M, wetness = 0): M {
  addPatch(material, WET_FILM)
  addPatch(material, { name: 'humide', uniforms: { uHumide: { value: wetness } }, fragment: HUMIDE })
  return material
}

/** 0 dry, 1 dripping. Does nothing on a material that has no wet sheen. */
export function setWetness(material: Material, wetness: number): void {
  const u: IUniform<number> | undefined = patchOf(material, 'humide')?.uniforms?.uHumide
  if (u) u.value = wetness
}

const HUMIDE = {
  declare: 'uniform float uHumide;',
  after: {
    emissivemap_fragment: /* glsl */ `
if (uHumide > 0.0) {
  wetFilmK = max(wetFilmK, 0.55 * uHumide);
  wetFilmShine = 90.0;
  #if NUM_HEMI_LIGHTS > 0
    float bordHumide = 1.0 - saturate(dot(normal, normalize(vViewPosition)));
    wetFilmAcc += hemisphereLights[0].skyColor * (0.2 * uHumide * pow(bordHumide, 4.0));
  #endif
}`,
  },
}

/**
 * The film itself, for every patch that wets a material: it sets `wetFilmK` (strength) and `wetFilmShine`
 * (exponent) after `emissivemap_fragment`, and may add light of its own to `wetFilmAcc`.
 * Works on Lambert, Phong, physical and toon lighting; leaves every other shader as it is.
 */
export const WET_FILM: ShaderPatch = { name: 'film', rewrite: patchWetFilm }

const MODELES: Record<string, [suffixe: string, struct: string]> = {
  lambert: ['Lambert', 'LambertMaterial'],
  phong: ['BlinnPhong', 'BlinnPhongMaterial'],
  physical: ['Physical', 'PhysicalMaterial'],
  toon: ['Toon', 'ToonMaterial'],
}

function patchWetFilm(shader: Shader): void {
  const trouve = /#include <lights_(lambert|phong|physical|toon)_pars_fragment>/.exec(shader.fragmentShader)
  if (!trouve) return
  const [suffixe, struct] = MODELES[trouve[1]!]!
  shader.fragmentShader = shader.fragmentShader
    .replace('#include <common>', () => `#include <common>\n${FILM_ETAT}`)
    .replace(trouve[0], () => `${trouve[0]}\n${filmDirect(suffixe, struct)}`)
    .replace('#include <opaque_fragment>', () => 'outgoingLight += wetFilmAcc;\n#include <opaque_fragment>')
}

const FILM_ETAT = /* glsl */ `
vec3 wetFilmAcc = vec3(0.0);
float wetFilmK = 0.0;
float wetFilmShine = 60.0;`

const filmDirect = (suffixe: string, struct: string) => /* glsl */ `
float wetBlinn(vec3 L, vec3 V, vec3 N, float shine) {
  vec3 H = normalize(L + V);
  float F = 0.25 + 0.75 * pow(1.0 - saturate(dot(V, H)), 5.0);
  return F * 0.25 * RECIPROCAL_PI * (0.5 * shine + 1.0) * pow(saturate(dot(N, H)), shine);
}
void RE_Direct_Film(const in IncidentLight directLight, const in vec3 geometryPosition,
  const in vec3 geometryNormal, const in vec3 geometryViewDir, const in vec3 geometryClearcoatNormal,
  const in ${struct} material, inout ReflectedLight reflectedLight) {
  RE_Direct_${suffixe}(directLight, geometryPosition, geometryNormal, geometryViewDir,
    geometryClearcoatNormal, material, reflectedLight);
  if (wetFilmK > 0.0) {
    wetFilmAcc += saturate(dot(geometryNormal, directLight.direction)) * directLight.color
      * wetBlinn(directLight.direction, geometryViewDir, geometryNormal, wetFilmShine) * wetFilmK;
  }
}
#undef RE_Direct
#define RE_Direct RE_Direct_Film`

/**
 * A puddle of unit radius, flat on the ground at the origin, facing up; its users scale it by (r, 1, r).
 * `thickness` in metres lifts the middle above the rim. The normals lean out along the rim, where a liquid
 * rounds off and catches the light.
 */
export function liquidDisc(thickness = 0, segments = 20): BufferGeometry {
  const rings: [radius: number, height: number, lean: number][] = [
    [0.9, thickness, 0],
    [1, 0, 0.5],
  ]
  const position = [0, thickness, 0]
  const normal = [0, 1, 0]
  const uv = [0.5, 0.5]
  const index: number[] = []
  for (const [radius, height, lean] of rings) {
    for (let i = 0; i < segments; i++) {
      const a = (i / segments) * Math.PI * 2
      const [x, z] = [Math.cos(a), Math.sin(a)]
      const r = radius * contour(a)
      position.push(x * r, height, z * r)
      normal.push(x * Math.sin(lean), Math.cos(lean), z * Math.sin(lean))
      uv.push(0.5 + x * r * 0.5, 0.5 - z * r * 0.5)
    }
  }
  for (let i = 0; i < segments; i++) {
    const a = 1 + i
    const b = 1 + ((i + 1) % segments)
    index.push(0, b, a, a, b, b + segments, a, b + segments, a + segments)
  }
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(position), 3))
  geometry.setAttribute('normal', new BufferAttribute(new Float32Array(normal), 3))
  geometry.setAttribute('uv', new BufferAttribute(new Float32Array(uv), 2))
  geometry.setIndex(index)
  return geometry
}

/** No puddle is quite round. */
function contour(a: number): number {
  return 0.94 + 0.035 * Math.sin(3 * a + 0.8) + 0.025 * Math.sin(5 * a + 2.3)
}
