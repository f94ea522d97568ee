// The terrain's skin: the map's four commonest grounds blended into each other, scorched round a meteorite,
// with puddles on earth and mud when it rains.
import {
  BufferAttribute,
  type BufferGeometry,
  type Mesh,
  MeshLambertMaterial,
  ShaderChunk,
  Vector4,
} from 'three'
import { addPatch, type Shader } from '../../shared/patch'
import { isRaining, mapWeather } from '../../world/outdoors/weather'
import { applyRetroSnap } from '../../world/render/snap'
import { skyReflectionColor } from '../../world/scene/light-presets'
import { fbm } from '../../world/textures/tex'
import { fogTex, groundTex } from '../../world/textures/textures'
import type { MapDocument, MapWorld, Terrain } from '../../world/types'
import { bumpCopy } from '../final'
import { cellIndex, EARTH_KINDS, GROUND_REPEAT, groundKind, meteorites } from './terrain'

export const TERRAIN_MATERIAL = 'final:terrain'

/**
 * The order of `slots` ties the steps together: component k of a vertex's `splat` weighs texture k
 * of the material, so both must get the same list. `scorch` writes the colours that the material's
 * `vertexColors` reads.
 */
export function terrainSkin(world: MapWorld, mesh: Mesh): void {
  const { map } = world
  const slots = commonestGrounds(map.terrain!)
  world.terrainSlots = slots.map(index => groundKind(map, index))
  weighGrounds(mesh.geometry, map.terrain!, slots)
  scorch(mesh.geometry, map)
  mesh.material = terrainMaterial(map, world.terrainSlots)
}

/**
 * Sorted by frequency, ties in order of appearance, and padded to four. Cells 2, 2, 2, 5 give [2,
 * 5, 2, 2]; the repeats get no weight, since `indexOf` stops at the first.
 */
function commonestGrounds({ ground }: Terrain): number[] {
  const counts = new Map<number, number>()
  for (const index of ground) counts.set(index, (counts.get(index) ?? 0) + 1)
  const sorted = [...counts].sort((a, b) => b[1] - a[1]).map(([index]) => index)
  return [0, 1, 2, 3].map(slot => sorted[slot] ?? sorted[0] ?? 0)
}

/** Each of the four cells round a vertex gives a quarter to its ground. */
function weighGrounds(geometry: BufferGeometry, terrain: Terrain, slots: readonly number[]): void {
  const { position, uv } = geometry.attributes
  const splat = new Float32Array(position.count * 4)
  for (let v = 0; v < position.count; v++) {
    const [x, z] = [position.getX(v), position.getZ(v)]
    const [i, j] = [Math.round(x / terrain.step), Math.round(z / terrain.step)]
    for (let k = 0; k < 4; k++) {
      const ground = terrain.ground[cellIndex(terrain, i - (k & 1), j - (k >> 1))]
      // A ground outside the four counts as slot 0, so the quarters still add up to 1. Three cells
      // of slot 0 and one of slot 2 give (0.75, 0, 0.25, 0).
      splat[4 * v + Math.max(0, slots.indexOf(ground))] += 0.25
    }
    uv.setXY(v, x / GROUND_REPEAT, z / GROUND_REPEAT)
  }
  geometry.setAttribute('splat', new BufferAttribute(splat, 4))
}

function scorch(geometry: BufferGeometry, map: MapDocument): void {
  const { position, shade } = geometry.attributes
  const colors = shade ? Float32Array.from(shade.array) : new Float32Array(position.count * 3).fill(1)
  const noise = fbm(77, 3, 3)
  for (const impact of meteorites(map)) {
    for (let v = 0; v < position.count; v++) {
      const [x, z] = [position.getX(v), position.getZ(v)]
      const radii = Math.hypot(x - impact.x, z - impact.z) / impact.radius
      // Noise between 0 and 1 moves the edge by up to 0.15 radii, hence 2.4 + 0.15 for this cheap
      // first test.
      if (radii > 2.55) continue
      const d = radii + (noise(x / 40, z / 40) - 0.5) * 0.3
      // Beyond 2.4 the base of the fractional power below would be negative and the colour NaN.
      if (d >= 2.4) continue
      const burn = (1 - d / 2.4) ** 0.85
      // At d = 1.2, `burn` is 0.555 and `core` 0.984, so red is multiplied by about 1.31, green by
      // 0.66 and blue by 0.61. Overlapping impacts multiply.
      const core = d < 1.25 ? 1 - 0.4 * (1 - d / 1.25) : 1
      colors[3 * v] *= (1 + 0.6 * burn) * core
      colors[3 * v + 1] *= (1 - 0.6 * burn) * core
      colors[3 * v + 2] *= (1 - 0.68 * burn) * core
    }
  }
  geometry.setAttribute('color', new BufferAttribute(colors, 3))
}

const VARYINGS = 'varying vec4 vSplat;\nvarying vec2 vGround;'

// Slot 0 is the material's own map and bump map: two more samplers would leave too few for the shadows.
const SAMPLERS = /* glsl */ `
#define tG0 map
#define tB0 bumpMap
uniform sampler2D tG1, tG2, tG3, tB1, tB2, tB3, tNoise;
uniform float uWet;
uniform vec3 uSkyRefl;
uniform vec4 uDirt;
#define blend4(a, b, c, d, at, w) (mat4(texture2D(a, at), texture2D(b, at), texture2D(c, at), texture2D(d, at)) * (w))
#define groundBump(at) blend4(tB0, tB1, tB2, tB3, at, vSplat)`

/**
 * Noise frays the borders, but not where one ground has the full weight. Weights of 0.75 and 0.25
 * with `ragged` at -0.5 both lose 0.1375 and become about 0.84 and 0.16 once normalised. `wetMask`
 * is declared outside the `if` because the emissive step reads it later, rain or not.
 */
const BLEND = /* glsl */ `
float ragged = texture2D(tNoise, vGround * 0.11).a - 0.5;
float strongest = max(max(vSplat.x, vSplat.y), max(vSplat.z, vSplat.w));
vec4 weights = max(vSplat + ragged * 0.55 * (1.0 - strongest) * 2.0, 0.0);
weights /= max(0.0001, dot(weights, vec4(1.0)));
diffuseColor *= blend4(tG0, tG1, tG2, tG3, vGround, weights);
float wetMask = 0.0;
if (uWet > 0.0) {
  float pud = 0.7 * texture2D(tNoise, vGround * 0.05 + vec2(0.31, 0.17)).a + 0.3 * texture2D(tNoise, vGround * 0.13).a;
  wetMask = smoothstep(0.62 - 0.3 * uWet, 0.7 - 0.3 * uWet, pud) * dot(weights, uDirt);
  diffuseColor.rgb *= (1.0 - 0.2 * uWet) * mix(1.0, 0.34, wetMask);
}`

/**
 * Three expands its includes after this hook, so the bump chunk is edited here and put in place of
 * its include. Its reads of `bumpMap` then blend all four reliefs by the unfrayed `vSplat`.
 */
function blendMaps(shader: Shader): void {
  const bump = ShaderChunk.bumpmap_pars_fragment.replace(/texture2D\(\s*bumpMap,/g, 'groundBump(')
  shader.fragmentShader = shader.fragmentShader
    .replace('#include <map_fragment>', BLEND)
    .replace('#include <bumpmap_pars_fragment>', bump)
}

function terrainMaterial(map: MapDocument, kinds: readonly string[]): MeshLambertMaterial {
  const grounds = kinds.map(kind => groundTex(kind))
  const weather = mapWeather(map)
  // Both `map` and `bumpMap` must be set: three declares these samplers only then, and `tG0` and
  // `tB0` are aliases for them.
  const material = new MeshLambertMaterial({
    name: TERRAIN_MATERIAL,
    vertexColors: true,
    map: grounds[0],
    bumpMap: bumpCopy(grounds[0]),
    bumpScale: 4.8,
  })
  const others = [1, 2, 3].flatMap(slot => [
    [`tG${slot}`, { value: grounds[slot] }],
    [`tB${slot}`, { value: bumpCopy(grounds[slot]) }],
  ])
  // The lightest rain already wets by 0.35, full force by 1. `uDirt` holds a 1 for each slot of
  // earth, which keeps puddles off the other grounds.
  return addPatch(applyRetroSnap(material), {
    name: 'sol',
    uniforms: {
      ...Object.fromEntries(others),
      tNoise: { value: bumpCopy(fogTex()) },
      uWet: { value: isRaining(weather) ? 0.35 + 0.65 * weather.force : 0 },
      uSkyRefl: { value: skyReflectionColor(map, 2.2) },
      uDirt: { value: new Vector4().fromArray(kinds.map(kind => Number(EARTH_KINDS.has(kind)))) },
    },
    vertex: {
      declare: `attribute vec4 splat;\n${VARYINGS}`,
      after: { uv_vertex: `vSplat = splat;\nvGround = position.xz / ${GROUND_REPEAT};` },
    },
    fragment: {
      declare: `${VARYINGS}${SAMPLERS}`,
      after: { emissivemap_fragment: 'totalEmissiveRadiance += uSkyRefl * wetMask;' },
    },
    rewrite: blendMaps,
  })
}
