// Rain soaks people, and wading leaves a line on their legs; both dry slowly. The engine calls this once a frame
// with everybody who is about.

import { Color, type IUniform, type Material, Vector2, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { addPatch, patchOf, type StagePatch } from '../../shared/patch'
import { WET_FILM } from '../../shared/wet'
import type { MapWorld } from '../../world/types'
import { FOOT_BONES, SHALLOWEST } from './flaques-gouttes'
import { rainWetness, underBuilding, waterDepthAt } from './rain'
import { WET_FUNCTIONS } from './wet-glsl'

const WETNESS_SETTINGS = {
  /** Seconds to soak in full rain, to dry from it, and for the wading line to fade. */
  soak: 60,
  dryRain: 480,
  dryLine: 240,
  /** The line climbs so many metres for each metre a second, up to `maxSplash`. */
  splash: 0.1,
  maxSplash: 0.5,
  /** Factor on the time of soaking and drying. */
  speed: 1,
}

const PATCH = 'mouille'

type WetnessUniforms = {
  uWetRain: IUniform<number>
  /** Height in the mesh's own units, strength. */
  uWetLine: IUniform<Vector2>
  uWetSkin: IUniform<Color>
  uWetTime: IUniform<number>
}

interface Wetness {
  rain: number
  /** Height of the wading line above the feet, and its strength. */
  line: number
  k: number
  /** Smoothed speed. */
  v: number
  x: number
  z: number
  u: WetnessUniforms | null
}

const states = new WeakMap<Character, Wetness>()
const wetTime = { value: 0 }

const _at = new Vector3()

export function updateCharacterWetness(
  step: number,
  characters: readonly Character[],
  world: MapWorld | null,
): void {
  if (!(step > 0)) return
  wetTime.value += step
  const rain = rainWetness(world)
  for (const character of characters) {
    if (!character.mesh || !character.root) continue
    const wet = follow(character, step)
    soak(wet, world && rain > 0 && !underBuilding(world, wet.x, wet.z) ? rain : 0, step)
    wade(wet, world ? wadingDepth(character, world) : 0, step)
    // As soon as it rains, so that nothing is compiled when he steps out of a door.
    if (wet.rain > 0 || wet.k > 0 || rain > 0) wet.u ??= installCharacterWetness(character)
    if (!wet.u) continue
    wet.u.uWetRain.value = wet.rain
    wet.u.uWetLine.value.set(
      wet.line / (_at.setFromMatrixColumn(character.root.matrixWorld, 1).length() || 1),
      wet.k,
    )
  }
}

/** Characters on one material share its uniforms. */
export function installCharacterWetness({ mesh, spec }: Character): WetnessUniforms {
  const material: Material = mesh.userData.baseMaterial ?? mesh.material
  const uniforms: WetnessUniforms = {
    uWetRain: { value: 0 },
    uWetLine: { value: new Vector2() },
    uWetSkin: { value: new Color(spec?.body.skin ?? '#c89a7a') },
    uWetTime: wetTime,
  }
  addPatch(material, { name: PATCH, uniforms, vertex: BIND, fragment: SOAKED })
  addPatch(material, WET_FILM)
  return patchOf(material, PATCH)!.uniforms as WetnessUniforms
}

function follow(character: Character, step: number): Wetness {
  const { x, z } = _at.setFromMatrixPosition(character.root.matrixWorld)
  if (!states.has(character)) states.set(character, { rain: 0, line: 0, k: 0, v: 0, x, z, u: null })
  const wet = states.get(character)!
  wet.v += (Math.min(8, Math.hypot(x - wet.x, z - wet.z) / step) - wet.v) * Math.min(1, 6 * step)
  wet.x = x
  wet.z = z
  return wet
}

function soak(wet: Wetness, exposure: number, step: number): void {
  const { soak, dryRain, speed } = WETNESS_SETTINGS
  if (exposure > 0) wet.rain = Math.min(1, wet.rain + (step * speed * exposure) / soak)
  else wet.rain = Math.max(0, wet.rain - (step * speed) / dryRain)
}

function wadingDepth({ bones }: Character, world: MapWorld): number {
  if (typeof world.walkAt !== 'function') return 0
  let depth = 0
  for (const name of FOOT_BONES) {
    if (!bones?.[name]) continue
    const { x, y, z } = bones[name].getWorldPosition(_at)
    const ground = world.walkAt(x, z)
    if (y - ground < 0.3) depth = Math.max(depth, waterDepthAt(world, x, z, ground))
  }
  return depth
}

function wade(wet: Wetness, depth: number, step: number): void {
  const { splash, maxSplash, dryLine, speed } = WETNESS_SETTINGS
  if (depth > SHALLOWEST) {
    // A drying line is wet again only as high as it had faded to.
    wet.line *= wet.k
    wet.k = 1
    const goal = depth + Math.min(maxSplash, 0.03 + splash * wet.v)
    wet.line += Math.max(0, goal - wet.line) * Math.min(1, 4 * step)
  } else {
    wet.k = Math.max(0, wet.k - (step * speed) / dryLine)
    if (wet.k === 0) wet.line = 0
  }
}

// Taken before skinning, so that the wet sticks to the body as it moves.
const BIND: StagePatch = {
  declare: 'varying vec3 vWetBind;',
  after: { begin_vertex: 'vWetBind = position;' },
}

const SOAKED: StagePatch = {
  declare: /* glsl */ `
uniform float uWetRain, uWetTime;
uniform vec2 uWetLine;
uniform vec3 uWetSkin;
varying vec3 vWetBind;
${WET_FUNCTIONS}

// Below a jagged line, the wettest at the bottom; above it, specks.
float waded() {
  float y = vWetBind.y, line = uWetLine.x + (wetHash3(floor(vWetBind / 0.02)) - 0.5) * 0.03;
  float band = y < line ? saturate(uWetLine.y * (1.6 - 0.8 * y / max(uWetLine.x, 0.02))) : 0.0;
  float speck = step(y, line + 0.12) * step(0.86 + 0.6 * (y - line), wetHash3(floor(vWetBind / 0.014) + 7.0));
  return max(band, 0.8 * speck * uWetLine.y);
}

float skinLikeness(vec3 c) {
  vec3 skin = uWetSkin / max(dot(uWetSkin, vec3(1.0)), 1e-4);
  return 1.0 - smoothstep(0.03, 0.07, distance(c / max(dot(c, vec3(1.0)), 1e-4), skin));
}

bool inCells(vec2 g, vec4 cells) { return g.x >= cells.x && g.x < cells.y && g.y >= cells.z && g.y < cells.w; }
// Hair, tail and beard, in sixteenths of a character's atlas.
bool isHair(vec2 g) {
  return inCells(g, vec4(10, 14, 3, 6)) || inCells(g, vec4(6, 8, 9, 12)) || inCells(g, vec4(10, 13, 12, 14));
}`,
  after: {
    emissivemap_fragment: /* glsl */ `
{
  float up = (normal * mat3(viewMatrix)).y;
  float wet = uWetRain * (0.72 + 0.28 * max(up, 0.0));
  if (uWetLine.y > 0.0) wet = max(wet, waded());

  // Cloth drinks the water, hair even more; on skin and on what is polished it beads.
  float porous = 1.0;
  #if defined(STANDARD)
    porous = smoothstep(0.3, 0.8, roughnessFactor);
  #elif defined(USE_SPECULARMAP)
    porous = 1.0 - saturate(4.0 * specularStrength);
  #endif
  #ifdef USE_MAP
    porous *= 1.0 - 0.7 * skinLikeness(texture2D(map, vMapUv).rgb);
    if (isHair(16.0 * vMapUv)) porous = 1.35;
  #endif

  vec3 drip = vec3(0.0);
  if (uWetRain > 0.25) {
    vec2 unrolled = vec2(vWetBind.x + 0.7 * vWetBind.z, vWetBind.y);
    drip = wetDrips(unrolled, uWetTime, 0.1 + 0.5 * (uWetRain - 0.25), 0.06, 0.012, 0.04, 0.35)
      * smoothstep(0.5, 0.9, 1.0 - abs(up));
    wet = max(wet, drip.x * uWetRain);
  }

  float soaks = min(porous, 1.0);
  vec3 darker = diffuseColor.rgb * (1.0 - wet * (0.06 + 0.36 * porous));
  vec3 grey = vec3(dot(darker, vec3(0.2126, 0.7152, 0.0722)));
  diffuseColor.rgb = max(mix(grey, darker, 1.0 + 0.3 * wet * soaks), 0.0) * (1.0 - 0.3 * drip.y);
  wetFilmK = drip.z > 0.0 ? 2.2 : wet * mix(0.6, 0.28, soaks);
  wetFilmShine = drip.z > 0.0 ? 16.0 : mix(70.0, 24.0, soaks);
  #if NUM_HEMI_LIGHTS > 0
    float edge = pow(1.0 - saturate(dot(normal, normalize(vViewPosition))), 4.0);
    wetFilmAcc += hemisphereLights[0].skyColor * (edge * wet * 0.25 + 0.8 * drip.z);
  #endif
}`,
  },
}
