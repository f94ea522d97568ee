// The kit that every model of the finished look stands on: one material for each name, wet in the rain or
// swaying in the wind, shading baked into the vertices, and one mesh for each material.

import {
  BufferAttribute,
  type BufferGeometry,
  Group,
  LinearFilter,
  LinearMipmapLinearFilter,
  type Material,
  Mesh,
  MeshDepthMaterial,
  MeshDistanceMaterial,
  MeshLambertMaterial,
  type MeshLambertMaterialParameters,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  RepeatWrapping,
  RGBADepthPacking,
  type Texture,
  Vector2,
  Vector3,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { applyTrample } from '../effects/air/trample'
import { hexToRgb } from '../shared/colours'
import { saturate } from '../shared/maths'
import { addPatch, type ShaderPatch } from '../shared/patch'
import { rng } from '../shared/random'
import { lightByFace, toSoup } from '../shared/soup'
import { RAIN_UNIFORMS, RAIN_WET_NAMES, WIND_UNIFORMS } from '../world/outdoors/weather'
import { applyRetroSnap } from '../world/render/snap'
import { fbm, makeTexture, type Rgb } from '../world/textures/tex'
import { fogTex } from '../world/textures/textures'
import type { Part, ShadeOptions, TrampleKind } from './types'

export { mapWeather, RAIN_UNIFORMS, RAIN_WET_NAMES, WIND_UNIFORMS } from '../world/outdoors/weather'

export const SHADE_LIGHT_DIR: Readonly<Vector3> = new Vector3(-0.45, 0.8, -0.4).normalize()
export const BUSH_KINDS: readonly string[] = ['buisson', 'fougères', 'ronces', 'hautes herbes']

const KEPT_ATTRIBUTES = ['position', 'normal', 'uv', 'color']

const _materials = new Map<string, Material>()
const _smooth = new WeakMap<Texture, Texture>()
const _vertex = new Vector3()

// -------------------------------------------------------------------------------------------- materials

/** The page's one material of that name: whoever asks first makes it. */
export function finalMaterial<M extends Material>(name: string, make: () => M): M {
  const known = _materials.get(name)
  if (known) return known as M
  const material = make()
  material.name = name
  if (!material.userData.ps1) applyRetroSnap(material)
  if (RAIN_WET_NAMES.test(name) && 'roughness' in material) rainWetPatch(material)
  _materials.set(name, material)
  return material
}

/** The material of that name, when somebody has asked for it already. */
export function builtMaterial<M extends Material = Material>(name: string): M | undefined {
  return _materials.get(name) as M | undefined
}

/** Colours keep their hard texels; relief read from them would break into steps, so it reads this copy. */
export function bumpCopy<T extends Texture | null | undefined>(texture: T): T {
  if (!texture) return texture
  let copy = _smooth.get(texture)
  if (!copy) {
    copy = smoothCopy(texture)
    _smooth.set(texture, copy)
  }
  return copy as T
}

/** A new, filtered view of a texture's pixels, with an offset and a repeat of its own. */
export function smoothCopy(texture: Texture): Texture {
  const copy = texture.clone()
  copy.generateMipmaps = true
  copy.magFilter = LinearFilter
  copy.minFilter = LinearMipmapLinearFilter
  return copy
}

export function outdoorMatteMaterial(
  map: Texture | null,
  options: MeshLambertMaterialParameters = {},
): MeshLambertMaterial {
  const bumpMap = bumpCopy(map)
  return new MeshLambertMaterial({
    map,
    vertexColors: true,
    flatShading: true,
    bumpMap,
    bumpScale: 3.6,
    ...options,
  })
}

export function outdoorRoughMaterial(
  map: Texture | null,
  options: MeshStandardMaterialParameters = {},
): MeshStandardMaterial {
  return new MeshStandardMaterial({
    map,
    vertexColors: true,
    flatShading: true,
    roughness: 0.93,
    metalness: 0,
    bumpMap: bumpCopy(map),
    bumpScale: 7.8,
    envMapIntensity: 0,
    ...options,
  })
}

// ------------------------------------------------------------------------------------------------- rain

let _streaks: Texture | undefined

/** Only its alpha is read. */
export function rainStreakTex(): Texture {
  if (!_streaks) {
    _streaks = smoothCopy(fogTex())
    _streaks.wrapS = _streaks.wrapT = RepeatWrapping
  }
  return _streaks
}

const RAIN_VERTEX = /* glsl */ `
{
  vec4 wetP = vec4(transformed, 1.0);
  vec3 wetN = normal;
  #ifdef USE_INSTANCING
    wetP = instanceMatrix * wetP;
    wetN = mat3(instanceMatrix) * wetN;
  #endif
  vWPos = (modelMatrix * wetP).xyz;
  vWNormal = normalize(mat3(modelMatrix) * wetN);
}`

const RAIN_FRAGMENT = /* glsl */ `
float rainWet = 0.0;
if (uRain > 0.0) {
  vec3 n = normalize(vWNormal);
  float up = clamp(n.y, -1.0, 1.0);
  float u = mix(vWPos.z, vWPos.x, abs(n.z) / (abs(n.x) + abs(n.z) + 0.0001));
  float streak = smoothstep(0.5, 0.72, texture2D(tRain, vec2(0.9 * u, 0.12 * vWPos.y + 0.035 * uRainT)).a);
  float drops = smoothstep(0.86, 0.96, texture2D(tRain, vec2(3.1 * u + 0.37, 0.5 * vWPos.y + 0.22 * uRainT)).a);
  rainWet = uRain * clamp(0.35 + 0.35 * max(up, 0.0) + (0.75 * streak + drops) * (1.0 - abs(up)), 0.0, 1.0);
  diffuseColor.rgb *= 1.0 - 0.38 * rainWet;
}`

/** Rain darkens it, runs down its sides and makes it glossy. */
export function rainWetPatch<M extends Material>(material: M): M {
  const varyings = 'varying vec3 vWPos;\nvarying vec3 vWNormal;'
  const glossy = 'roughness' in material
  const after: Record<string, string> = { color_fragment: RAIN_FRAGMENT }
  if (glossy) after.roughnessmap_fragment = 'roughnessFactor = mix(roughnessFactor, 0.16, rainWet);'
  return addPatch(material, {
    name: glossy ? 'pluie' : 'pluie-mate',
    uniforms: { ...RAIN_UNIFORMS, tRain: { value: rainStreakTex() } },
    vertex: { declare: varyings, after: { begin_vertex: RAIN_VERTEX } },
    fragment: {
      declare: `${varyings}\nuniform float uRain;\nuniform float uRainT;\nuniform sampler2D tRain;`,
      after,
    },
  })
}

// ------------------------------------------------------------------------------------------------- wind

const SWAY_VERTEX = /* glsl */ `
{
  float hgt = max(0.0, transformed.y) / uSway.y;
  vec2 org = vec2(0.0);
  #ifdef USE_INSTANCING
    org = instanceMatrix[3].xz;
  #endif
  float ph = dot(org, vec2(0.21, 0.17)) + dot(transformed.xz, vec2(0.6, 0.5));
  float w = length(uWind);
  float bend = hgt * hgt * uSway.x * pow(w, 1.3) * (0.45 + 0.55 * uGust);
  float flutter = 0.5 * sin(uTime * (1.4 + 3.4 * w) + ph) + 0.25 * sin(uTime * (3.3 + 4.0 * w) + 1.7 * ph)
    + 0.12 * w * sin(11.0 * uTime + 3.1 * ph);
  vec2 dir = w > 0.001 ? uWind / w : vec2(0.0);
  vec2 push = dir * bend * (0.65 + 0.35 * flutter) + vec2(dir.y, -dir.x) * bend * 0.2 * flutter;
  vec3 offset = vec3(push.x, 0.0, push.y);
  #ifdef USE_INSTANCING
    offset = inverse(mat3(instanceMatrix)) * offset;
  #endif
  transformed += offset;
}`

function vegetationSwayPatch(amplitude: number, heightScale: number): ShaderPatch {
  const uSway = { value: new Vector2(Number(amplitude.toFixed(3)), Number(heightScale.toFixed(2))) }
  return {
    name: 'sway',
    uniforms: { ...WIND_UNIFORMS, uSway },
    vertex: {
      declare: 'uniform float uTime;\nuniform vec2 uWind;\nuniform float uGust;\nuniform vec2 uSway;',
      after: { begin_vertex: SWAY_VERTEX },
    },
  }
}

/**
 * Bends it in the wind by `amplitude` metres at `heightScale` metres above its base. Its shadow twins, which the
 * world's instances pick up, bend with it.
 */
export function swayMaterial<M extends Material>(
  material: M,
  amplitude: number,
  heightScale: number,
  trample: TrampleKind | null = null,
): M {
  const { map = null, alphaTest, side } = material as Material & { map?: Texture | null }
  const depthMat = new MeshDepthMaterial({ depthPacking: RGBADepthPacking, map, alphaTest, side })
  const distanceMat = new MeshDistanceMaterial({ map, alphaTest, side })
  const sway = vegetationSwayPatch(amplitude, heightScale)
  for (const each of [applyRetroSnap(material), depthMat, distanceMat]) {
    addPatch(applyTrample(each, trample), sway)
  }
  Object.assign(material.userData, { ps1: true, depthMat, distanceMat })
  return material
}

/** `kind` is a bush kind or a tree species; `dense` leaf masses move less than cards. */
export function foliageSway<M extends Material>(kind: string, material: M, dense = false): M {
  if (BUSH_KINDS.includes(kind)) return swayMaterial(material, 0.5, 1.2, 'buisson')
  return swayMaterial(material, dense ? 0.9 : 1.7, 10)
}

// --------------------------------------------------------------------------------------------- geometry

/** Flat normals and a colour for each corner: dark at the foot, light towards a fixed sun, never quite even. */
export function bakeVertexShade(
  geometry: BufferGeometry,
  {
    y0 = 0,
    y1 = 1,
    dark = 0.45,
    seed = 1,
    tint = [1, 1, 1],
    uvScale,
    two = false,
    keepNormals,
  }: ShadeOptions = {},
): BufferGeometry {
  const baked = toSoup(geometry)
  if (!keepNormals) lightByFace(baked)
  const { position, normal } = baked.attributes
  if (!baked.attributes.uv)
    baked.setAttribute('uv', new BufferAttribute(new Float32Array(position.count * 2), 2))
  if (uvScale != null) scaleUv(baked, typeof uvScale === 'number' ? [uvScale, uvScale] : uvScale)

  const random = rng(seed)
  const noise = fbm(seed % 997, 2, 2)
  const span = Math.max(0.001, y1 - y0)
  const colors = new Float32Array(position.count * 3)
  const [p, n] = [position.array, normal.array]
  for (let i = 0; i < colors.length; i += 3) {
    const height = saturate((p[i + 1] - y0) / span)
    const facing = n[i] * SHADE_LIGHT_DIR.x + n[i + 1] * SHADE_LIGHT_DIR.y + n[i + 2] * SHADE_LIGHT_DIR.z
    const shade =
      (0.72 + 0.38 * (two ? Math.abs(facing) : Math.max(0, facing))) *
      (dark + (1 - dark) * height ** 0.8) *
      (0.88 + 0.24 * noise(0.37 * p[i] + 0.5, 0.37 * p[i + 2] + 0.5)) *
      (0.95 + 0.1 * random())
    colors[i] = shade * tint[0]
    colors[i + 1] = shade * tint[1]
    colors[i + 2] = shade * tint[2]
  }
  return baked.setAttribute('color', new BufferAttribute(colors, 3))
}

function scaleUv({ attributes: { uv } }: BufferGeometry, [su, sv]: readonly [number, number]): void {
  for (let i = 0; i < uv.count; i++) uv.setXY(i, uv.getX(i) * su, uv.getY(i) * sv)
}

/** One mesh for each material, in the order in which they first appear, and named after it. */
export function mergeByMaterial(parts: readonly Part[], name: string): Group {
  const byMaterial = new Map<Material, BufferGeometry[]>()
  for (const { geo, mat } of parts) {
    for (const key of Object.keys(geo.attributes))
      if (!KEPT_ATTRIBUTES.includes(key)) geo.deleteAttribute(key)
    const alike = byMaterial.get(mat)
    if (alike) alike.push(geo)
    else byMaterial.set(mat, [geo])
  }
  const group = new Group()
  group.name = name
  for (const [material, geometries] of byMaterial) {
    const merged = mergeGeometries(geometries, false)
    if (!merged) throw new Error(`${name} : les pièces de « ${material.name} » ne se ressemblent pas`)
    const mesh = new Mesh(merged, material)
    mesh.name = material.name
    mesh.castShadow = true
    group.add(mesh)
  }
  return group
}

/** `move` changes each position in place. Normals stay as they were. */
export function displaceVertices<G extends BufferGeometry>(
  geometry: G,
  move: (vertex: Vector3) => unknown,
): G {
  const { position } = geometry.attributes
  const vertex = new Vector3()
  for (let i = 0; i < position.count; i++) {
    move(vertex.fromBufferAttribute(position, i))
    position.setXYZ(i, vertex.x, vertex.y, vertex.z)
  }
  return geometry
}

// --------------------------------------------------------------------------------------------- painting

/** The props' painters mix so: the factor clamped, the channels whole, as on the graphics card. */
export function mixBytes(a: readonly number[], b: readonly number[], t: number): Rgb {
  const k = saturate(t)
  return [
    Math.round(a[0] + (b[0] - a[0]) * k),
    Math.round(a[1] + (b[1] - a[1]) * k),
    Math.round(a[2] + (b[2] - a[2]) * k),
  ]
}

/** Dry-stone walls, wells, hearths. */
export function fieldStoneTex(): Texture {
  return makeTexture('pierre des champs', 64, () => {
    const [grain, moss, pits] = [fbm(301, 6, 4), fbm(302, 5, 3), fbm(303, 14, 2)]
    const [dark, light, green] = ['#4e4a44', '#8e887c', '#7a8040'].map(hexToRgb)
    return (u, v) => {
      const pit = pits(u, v)
      let tone = mixBytes(dark, light, 0.9 * grain(u, v) + 0.2 * pit)
      if (moss(u, v) > 0.66) tone = mixBytes(tone, green, 0.45)
      return pit < 0.3 ? mixBytes(tone, [30, 28, 26], 0.4) : tone
    }
  })
}

/** Drawn over the surface that it lies on; a higher `rank` over a lower. */
export function overlay(rank: number) {
  return { polygonOffset: true, polygonOffsetFactor: -rank, polygonOffsetUnits: -rank }
}
