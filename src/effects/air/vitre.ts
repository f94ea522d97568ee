// What metal and glass reflect: one small painted sky that follows the map's fog and moon. And the smoked
// glass of vehicles and of the camp.

import {
  Color,
  type ColorRepresentation,
  type DirectionalLight,
  EquirectangularReflectionMapping,
  Material,
  MeshStandardMaterial,
  type Scene,
  type Texture,
  Vector3,
} from 'three'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { clamp, TAU } from '../../shared/maths'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import type { Generator } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { applyRetroSnap } from '../../world/render/snap'

const SKY_TEX_WIDTH = 256
const SKY_TEX_HEIGHT = 128
/** Side of the blocks that the sky is painted in. */
const SKY_BAND = 4
const HORIZON = SKY_TEX_HEIGHT / 2
/**
 * Strength of the hemisphere light's sky colour in the smoked glass's reflection.
 */
const SKY_REFLECT_K = 2.4
/** Draws between two looks at the scene's light. */
const REFRESH_EVERY = 60

const NIGHT_SKY = new Color('#121722')
const MOONLIGHT = new Color('#d8dceb')
const MOON_DIRECTION = new Vector3(-0.45, 1, -0.4).normalize()
/**
 * `mix` is how far the sky's own colour is drawn towards `upper`.
 */
const DAY = { upper: '#ffffff', mix: 0.25, ground: '#4a4638', trees: '#1c2a1c' }
const NIGHT = { upper: '#46526e', mix: 0.32, ground: '#100f0d', trees: '#040506' }
/**
 * Painted in this order, so the solid core covers the middle of its two faint halos. Radii count
 * blocks, not pixels.
 */
const DISC_LAYERS = [
  { radius: 5, opacity: 0.12, level: 0.8 },
  { radius: 3, opacity: 0.3, level: 0.8 },
  { radius: 2, opacity: 1, level: 1.15 },
]

type Reflective = Material & { envMap: Texture | null }

/**
 * One texture serves all the registered materials, and `n` counts their draws together. A material
 * that is once in `mats` stays there.
 */
const skyReflection = {
  tex: null as Texture | null,
  /** The light that `tex` was painted for. */
  key: '',
  scene: null as Scene | null,
  n: 0,
  mats: new Set<Reflective>(),
}

const skyLightDir = new Vector3()

/** The same material, reflecting the sky of whatever scene it is drawn in. */
export function useSkyReflection<M extends Reflective>(material: M): M {
  // Painted at first use, so that a material has a reflection before any scene has been looked at.
  skyReflection.tex ??= paintSkyTexture(NIGHT_SKY, MOON_DIRECTION, MOONLIGHT, 1)
  skyReflection.mats.add(material)
  material.envMap = skyReflection.tex
  // Set on the material itself, this hides the prototype's step, which is why `beforeDraw` calls
  // that one by hand.
  material.onBeforeRender = beforeDraw
  return material
}

/** The engine hangs a step of its own on every material's prototype. */
function beforeDraw(this: Material, ...draw: Parameters<Material['onBeforeRender']>): void {
  Material.prototype.onBeforeRender.apply(this, draw)
  // The second argument of three's `onBeforeRender` is the scene.
  refreshSkyReflection(draw[1])
}

export function refreshSkyReflection(scene: Scene): void {
  // The count goes up on every call, as it stands first in the test. A change of scene is looked
  // at immediately; the same scene waits for the sixtieth draw, whichever materials those draws
  // belong to.
  if (++skyReflection.n % REFRESH_EVERY !== 0 && scene === skyReflection.scene) return
  skyReflection.scene = scene
  const sky = scene.fog?.color ?? (scene.background instanceof Color ? scene.background : null)
  const light = strongestLight(scene)
  // Points from the target towards the light, which is where the disc belongs in the sky.
  if (light) skyLightDir.subVectors(light.position, light.target.position).normalize()
  else skyLightDir.copy(MOON_DIRECTION)
  // An intensity of 0.75 gives 0.5, and anything from 1.5 up gives 1. With no light it is 0, and
  // no disc is painted.
  const strength = light ? Math.min(1, light.intensity / 1.5) : 0
  // Rounding to two decimals keeps a slowly drifting light from forcing a repaint at each look.
  const key = [
    sky?.getHexString() ?? '-',
    skyLightDir.toArray().map(v => v.toFixed(2)),
    light?.color.getHexString() ?? '-',
    strength.toFixed(2),
  ].join('|')
  if (key === skyReflection.key) return

  const old = skyReflection.tex
  skyReflection.key = key
  skyReflection.tex = paintSkyTexture(sky ?? NIGHT_SKY, skyLightDir, light?.color ?? MOONLIGHT, strength)
  // The materials are switched over before the old texture is freed, so none is left holding a
  // disposed one.
  for (const material of skyReflection.mats) material.envMap = skyReflection.tex
  old?.dispose()
}

/**
 * Looks at the scene's direct children and not deeper. Of two equally strong lights the first one
 * stays.
 */
function strongestLight(scene: Scene): DirectionalLight | null {
  let best: DirectionalLight | null = null
  for (const light of scene.children as DirectionalLight[]) {
    if (light.isDirectionalLight && light.visible && (!best || light.intensity > best.intensity)) best = light
  }
  return best
}

/** Equirectangular: the top row is straight up, the middle row the horizon. */
function paintSkyTexture(sky: Color, direction: Vector3, light: Color, strength: number): Texture {
  const { canvas, ctx } = canvas2d(SKY_TEX_WIDTH, SKY_TEX_HEIGHT)
  // The lightness of the sky colour decides between day and night, with no clock involved.
  const look = sky.getHSL({ h: 0, s: 0, l: 0 }).l > 0.35 ? DAY : NIGHT
  const upper = sky.clone().lerp(new Color(look.upper), look.mix)
  const ground = new Color(look.ground)
  for (let row = 0; row < HORIZON; row += SKY_BAND) {
    // 0 at the zenith and nearly 1 at the horizon, so the sky brightens and nears `upper` on its
    // way down. The same value counts from the horizon to the foot of the picture for the ground,
    // which darkens.
    const t = row / HORIZON
    ctx.fillStyle = atLevel(sky.clone().lerp(upper, t ** 1.6), 0.7 + 0.5 * t)
    ctx.fillRect(0, row, SKY_TEX_WIDTH, SKY_BAND)
    ctx.fillStyle = atLevel(ground, 1.1 - 0.6 * t)
    ctx.fillRect(0, HORIZON + row, SKY_TEX_WIDTH, SKY_BAND)
  }
  // A fixed seed gives the same stars and trees at each repaint, so the reflection doesn't jump
  // when the light changes. The stars draw first: by night the tree line continues from where they
  // stopped.
  const random = minimalStandard(7)
  if (look === NIGHT) paintStars(ctx, random)
  if (strength > 0.02) paintDisc(ctx, direction, light, strength)
  // Comes after the disc, so that a low moon or sun stands behind the trees.
  paintTreeLine(ctx, look.trees, random)

  const texture = canvasTexture(canvas, { filter: 'pixels', name: 'vitre : ciel' })
  texture.mapping = EquirectangularReflectionMapping
  return texture
}

/** Linear components go into the bytes as they are, which keeps the reflected night dark. */
function atLevel({ r, g, b }: Color, level: number): string {
  // A component of 1 at level 1.15 would give 293 and is cut to 255.
  return `rgb(${[r, g, b].map(c => Math.trunc(Math.min(255, c * 255 * level)))})`
}

/**
 * The Lehmer generator with modulus 2^31 - 1. The products stay below 2^53, so they are exact, and
 * a seed that isn't a multiple of the modulus never reaches 0.
 */
function minimalStandard(seed: number): Generator {
  let state = seed
  return () => (state = (state * 16807) % 2147483647) / 2147483647
}

function paintStars(ctx: Context2D, random: Generator): void {
  for (let i = 0; i < 40; i++) {
    const grey = Math.trunc(70 + 90 * random())
    const column = Math.floor((random() * SKY_TEX_WIDTH) / SKY_BAND)
    // At most row 12, while the horizon lies at row 16: the stars keep clear of it.
    const row = Math.floor((random() * SKY_TEX_HEIGHT * 0.38) / SKY_BAND)
    ctx.fillStyle = `rgb(${grey},${grey},${grey + 12})`
    ctx.fillRect(column * SKY_BAND, row * SKY_BAND, SKY_BAND, SKY_BAND)
  }
}

function paintDisc(ctx: Context2D, { x, y, z }: Vector3, light: Color, strength: number): void {
  const longitude = Math.atan2(z, x) / TAU + 0.5
  // Rounding can leave a unit vector's y a hair above 1, where asin returns NaN. A y of 1 lands on
  // row 0, a y of 0 on row 16, the horizon.
  const latitude = Math.asin(clamp(y, -1, 1)) / Math.PI + 0.5
  const column = Math.round((longitude * SKY_TEX_WIDTH) / SKY_BAND)
  const row = Math.round(((1 - latitude) * SKY_TEX_HEIGHT) / SKY_BAND)
  for (const { radius, opacity, level } of DISC_LAYERS) {
    ctx.fillStyle = atLevel(light, level * Math.min(1, 0.4 + strength))
    ctx.globalAlpha = opacity
    for (let j = -radius; j <= radius; j++) {
      for (let i = -radius; i <= radius; i++) {
        // The extra 1 rounds off the shape: with radius 2 the limit is 5, which keeps the block at
        // (2, 1) and drops the corner at (2, 2).
        if (i * i + j * j > radius * radius + 1) continue
        // The left and right edges of the picture meet, so a disc that crosses one is continued at
        // the other; copies that fall outside the canvas leave no mark.
        for (const wrap of [-SKY_TEX_WIDTH, 0, SKY_TEX_WIDTH]) {
          ctx.fillRect((column + i) * SKY_BAND + wrap, (row + j) * SKY_BAND, SKY_BAND, SKY_BAND)
        }
      }
    }
  }
  // Otherwise the tree line would inherit the last layer's opacity.
  ctx.globalAlpha = 1
}

function paintTreeLine(ctx: Context2D, colour: string, random: Generator): void {
  ctx.fillStyle = colour
  for (let x = 0; x < SKY_TEX_WIDTH; x += SKY_BAND) {
    // Two to four blocks, and two more in the first half of each 24 pixels, which makes clumps.
    // The rectangle reaches one block below the horizon and hides its straight edge.
    const height = SKY_BAND * Math.floor(2 + 3 * random() + (x % 24 < 12 ? 2 : 0))
    ctx.fillRect(x, HORIZON - height, SKY_BAND, height + SKY_BAND)
  }
}

export interface SmokedGlassOptions {
  color?: ColorRepresentation
  opacity?: number
  roughness?: number
  envMapIntensity?: number
}

/** Tinted glass that mirrors the sky, and lets less through the more it is seen from the side. */
export function smokedGlassMaterial({
  color = '#141a20',
  opacity = 0.42,
  roughness = 0.08,
  envMapIntensity = 2,
}: SmokedGlassOptions = {}): MeshStandardMaterial {
  // Panes don't write depth, so one doesn't blot out another drawn after it. Premultiplied alpha
  // belongs with SMOKE, which divides its colour by the coverage beforehand; changing one without
  // the other would alter the brightness.
  const material = new MeshStandardMaterial({
    color,
    opacity,
    roughness,
    envMapIntensity,
    metalness: 0,
    vertexColors: true,
    flatShading: true,
    transparent: true,
    depthWrite: false,
    premultipliedAlpha: true,
  })
  material.userData.ps1 = true
  return addPatch(useSkyReflection(applyRetroSnap(material)), SMOKE)
}

/**
 * Runs just before three writes the colour out. A slanting view passes through more glass: at
 * opacity 0.42 the coverage is about 0.44 face on and 0.69 when `facing` is 0.5. The floor of 0.03
 * keeps the exponent finite. Dividing by the coverage cancels the later multiplication by alpha,
 * so reflections keep their strength on nearly clear glass.
 */
const SMOKE: ShaderPatch = {
  name: 'vitre-fumée',
  uniforms: { uSkyK: { value: SKY_REFLECT_K } },
  fragment: {
    declare: 'uniform float uSkyK;',
    before: {
      opaque_fragment: /* glsl */ `
{
  float facing = clamp(abs(dot(normal, geometryViewDir)), 0.03, 1.0);
  float fresnel = 0.04 + 0.96 * pow(1.0 - facing, 5.0);
  float covered = 1.0 - pow(max(1.0 - diffuseColor.a, 0.0), 1.0 / facing) * (1.0 - fresnel);
  vec3 sky = vec3(0.0);
  #if NUM_HEMI_LIGHTS > 0
    for (int i = 0; i < NUM_HEMI_LIGHTS; i++) sky += hemisphereLights[i].skyColor;
  #endif
  float upwards = (vec4(reflect(-geometryViewDir, normal), 0.0) * viewMatrix).y;
  vec3 mirrored = totalSpecular + sky * RECIPROCAL_PI * uSkyK * fresnel * smoothstep(-0.05, 0.35, upwards);
  outgoingLight = (totalDiffuse * diffuseColor.a + mirrored + totalEmissiveRadiance) / max(covered, 0.02);
  diffuseColor.a = covered;
}`,
    },
  },
}
