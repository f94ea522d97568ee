// Matte wool, leather, rubber and metal on one mesh with one material: a second texture, laid out like the atlas,
// holds for every texel what kind of surface is painted there.
import {
  type CanvasTexture,
  MeshPhongMaterial,
  type MeshPhongMaterialParameters,
  ShaderChunk,
  type Texture,
  Vector4,
} from 'three'
import { canvas2d, readPixels } from '../../shared/canvas'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { wetSheen } from '../../shared/wet'
import type { Finish, GarmentMaterial, PaintInputs, Rect } from '../types'
import { atlasTexture, bandRect, fill, padSeams, repaint } from './brush'
import { FINGERLESS_CUT, openingWedge, wedgeSpan } from './paint'
import { handTexels } from './paint-hands'

interface FinishLook {
  /** Strength and exponent of the lamps' glint. */
  spec: number
  shine: number
  /** Strength of the reflected surroundings, and how blurred they are. */
  env: number
  blur: number
  metal: 0 | 1
  /** For exported models. */
  rough: number
}

/** The order gives each finish its id. */
export const FINISH_LOOKS: Record<Finish, FinishLook> = {
  matte: { spec: 0, shine: 1, env: 0, blur: 1, metal: 0, rough: 1 },
  satin: { spec: 0.12, shine: 12, env: 0.04, blur: 0.6, metal: 0, rough: 0.6 },
  plastic: { spec: 0.45, shine: 90, env: 0.14, blur: 0.2, metal: 0, rough: 0.25 },
  rubber: { spec: 0.16, shine: 14, env: 0.03, blur: 0.55, metal: 0, rough: 0.62 },
  leather: { spec: 0.22, shine: 26, env: 0.05, blur: 0.45, metal: 0, rough: 0.5 },
  vinyl: { spec: 0.9, shine: 170, env: 0.32, blur: 0.06, metal: 0, rough: 0.08 },
  metal: { spec: 0.85, shine: 50, env: 0.6, blur: 0.3, metal: 1, rough: 0.35 },
}
export const FINISHES = Object.keys(FINISH_LOOKS) as Finish[]
const FINISH_SLOTS = 8

const isFinish = (finish: unknown): finish is Finish => FINISHES.includes(finish as Finish)

export function finishOf(material: GarmentMaterial | undefined): Finish {
  return material && material.kind !== 'skin' && isFinish(material.finish) ? material.finish : 'matte'
}

/** The grey that stands for a finish. */
export function finishGrey(finish: Finish): number {
  return 32 * FINISHES.indexOf(finish) + 16
}

// ---------------------------------------------------------------------------------------- the texture

/** Null when everything that the person wears is matte. */
export function paintFinishAtlas({
  atlas,
  body,
  extras,
  mats,
  spec,
}: Pick<PaintInputs, 'atlas' | 'body' | 'extras' | 'mats' | 'spec'>): CanvasTexture | null {
  const ofHat = isFinish(spec.outfit.hat.finish) ? spec.outfit.hat.finish : 'matte'
  const hatParts = extras
    .flatMap(job => (job.kind === 'hatParts' ? job.parts : []))
    .map(part => ({ rect: part.rect, finish: isFinish(part.finish) ? part.finish : ofHat }))
  const shines = (finish: Finish) => finish !== 'matte'
  const anyShines =
    Object.values(mats).some(material => shines(finishOf(material))) ||
    hatParts.some(part => shines(part.finish))
  if (!anyShines) return null

  const { canvas, ctx } = canvas2d(atlas.size, atlas.size)
  ctx.imageSmoothingEnabled = false
  const paint = (finish: Finish, { x, y, w, h }: Rect) => {
    const grey = finishGrey(finish)
    fill(ctx, `rgb(${grey}, ${grey}, ${grey})`, x, y, w, h)
  }
  paint('matte', { x: 0, y: 0, w: atlas.size, h: atlas.size })

  for (const info of Object.values(body.paint)) {
    for (const band of info.bands) {
      if (band.y1 <= band.y0) continue
      const rect = bandRect(info.region, band)
      const outer = mats[band.stack[0]] ?? mats.skin
      paint(finishOf(outer), rect)
      const wedge = openingWedge(info, band, outer)
      if (wedge) {
        const under = finishOf(mats[band.stack[1]])
        for (let j = 0; j < rect.h; j++) paint(under, { ...wedgeSpan(wedge, j, rect.h), y: rect.y + j, h: 1 })
      }
    }
  }
  // A hand lies on the atlas in pieces: no row of its region is where the fingers begin.
  if (mats.gloves?.style === 'fingerless') {
    const glove = finishGrey(finishOf(mats.gloves))
    for (const hand of [body.parts.hand_L, body.parts.hand_R]) {
      const { owner, at } = handTexels(hand)
      paint('matte', hand.region)
      repaint(ctx, hand.region, rgba => {
        for (let i = 0; i < owner.length; i++) {
          if (owner[i] && at[3 * i + 2] <= FINGERLESS_CUT) rgba.fill(glove, 4 * i, 4 * i + 3)
        }
      })
    }
  }
  for (const { rect, finish } of hatParts) paint(finish, rect)
  for (const job of extras) {
    if ((job.kind === 'fabric' || job.kind === 'solid') && job.mat) paint(finishOf(mats[job.mat]), job.rect)
  }
  padSeams(ctx, atlas)
  return atlasTexture(canvas, `${spec.id}_finis`, true)
}

/** For exported models: roughness in green, metal in blue. */
export function metalRoughnessMap(finishMap: Texture): CanvasTexture {
  const source = finishMap.image as HTMLCanvasElement
  const image = readPixels(source)
  const { data } = image
  for (let i = 0; i < data.length; i += 4) {
    const { rough, metal } = FINISH_LOOKS[FINISHES[Math.min(6, data[i] >> 5)]]
    data.set([255, Math.round(255 * rough), 255 * metal, 255], i)
  }
  const { canvas, ctx } = canvas2d(source.width, source.height)
  ctx.putImageData(image, 0, 0)
  const texture = atlasTexture(canvas, finishMap.name.replace(/_finis$/, '_metal_rugosite'), true)
  texture.flipY = finishMap.flipY
  return texture
}

// --------------------------------------------------------------------------------------- the material

const slots = Array.from({ length: FINISH_SLOTS }, (_, i) => FINISH_LOOKS[FINISHES[i] ?? 'matte'])

/** Shared by everybody: a change shows on every character at once. */
export const FINISH_UNIFORMS = {
  uFini: { value: slots.map(({ spec, shine, env, metal }) => new Vector4(spec, shine, env, metal)) },
  uFiniBlur: { value: slots.map(({ blur }) => blur) },
}

const FINISH_PATCH: ShaderPatch = {
  name: 'fini',
  uniforms: FINISH_UNIFORMS,
  fragment: {
    declare: /* glsl */ `
uniform vec4 uFini[${FINISH_SLOTS}];
uniform float uFiniBlur[${FINISH_SLOTS}];`,
    after: {
      specularmap_fragment: /* glsl */ `
int fini = 0;
#ifdef USE_SPECULARMAP
  fini = min(${FINISH_SLOTS - 1}, int(texelSpecular.r * 7.96875));
#endif
vec4 finiLook = uFini[fini];
specularStrength = finiLook.x;`,
      // A metal glints in its own colour and scatters little.
      lights_phong_fragment: /* glsl */ `
vec3 finiBase = diffuseColor.rgb;
material.specularColor = mix(specular, finiBase, finiLook.w);
material.specularShininess = finiLook.y;
material.diffuseColor = finiBase * (1.0 - 0.8 * finiLook.w);`,
      envmap_fragment: /* glsl */ `
#ifdef USE_ENVMAP
  if (finiLook.z > 0.0) {
    vec3 finiView = isOrthographic
      ? normalize(-vec3(viewMatrix[0][2], viewMatrix[1][2], viewMatrix[2][2]))
      : normalize(vWorldPosition - cameraPosition);
    vec3 finiNormal = normalize((vec4(normal, 0.0) * viewMatrix).xyz);
    vec3 finiRay = envMapRotation * reflect(finiView, finiNormal);
    #ifdef ENVMAP_TYPE_PMREM
      vec3 finiSky = textureLod(envMap, finiRay, roughnessToMip(uFiniBlur[fini])).rgb;
    #else
      vec3 finiSky = textureCube(envMap, finiRay).rgb;
    #endif
    float finiEdge = pow(1.0 - saturate(dot(-finiView, finiNormal)), 5.0);
    outgoingLight += finiSky * mix(vec3(1.0), finiBase, finiLook.w) * finiLook.z
      * mix(0.12 + 0.88 * finiEdge, 1.0, finiLook.w);
  }
#endif`,
    },
  },
  // The surroundings show in the reflection above, and light nothing.
  rewrite: shader => {
    shader.fragmentShader = shader.fragmentShader.replace(
      '#include <lights_fragment_maps>',
      () => LIGHTS_WITHOUT_SKY,
    )
  },
}

const SKY_LIGHT = 'irradiance += getIBLIrradiance( geometryNormal );'
const LIGHTS_WITHOUT_SKY = ShaderChunk.lights_fragment_maps.replace(SKY_LIGHT, '')

/** The body's material when something on it shines. */
export function finishMaterial(
  map: Texture,
  finishMap: Texture,
  settings: MeshPhongMaterialParameters = {},
): MeshPhongMaterial {
  const material = new MeshPhongMaterial({
    map,
    specular: 0xffffff,
    shininess: 30,
    specularMap: finishMap,
    // Keeps three from mixing in a reflection of its own.
    reflectivity: 0,
    ...settings,
  })
  // Whoever only has the atlas, such as the painter of a hat that was shot off, finds the finish by it.
  material.userData.finishMap = finishMap
  map.userData.finishMap = finishMap
  return wetSheen(addPatch(material, FINISH_PATCH))
}
