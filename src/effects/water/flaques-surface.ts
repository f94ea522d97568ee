// The water of all puddles as one mesh: cut to their outline pixel by pixel, ringed by raindrops and footsteps, and
// mirroring the clouds, or the scene once the mirrors are installed.

import { BufferGeometry, Float32BufferAttribute, Mesh, MeshStandardMaterial } from 'three'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { applyRetroSnap } from '../../world/render/snap'
import type { PuddleApi, PuddleUniforms } from '../types'
import type { PuddleField } from './flaques-champ'
import { vertexX, vertexZ } from './flaques-sol'
import { glslHash } from './noise'

/** Footsteps whose rings show at once. */
export const SPLASH_SLOTS = 8

/**
 * Whole grid cells are drawn wherever a corner is wet. The depth goes along as an attribute, and
 * the fragment shader cuts the outline where its interpolated value passes 0. Returns null when no
 * cell is wet.
 */
export function buildPuddleMesh(field: PuddleField, uniforms: PuddleUniforms): PuddleApi['mesh'] | null {
  const { nx, nz, D, Y } = field
  const corners: number[] = []
  for (let v = 0; v < nx * (nz - 1); v++) {
    // The last column starts no cell: v + 1 would wrap to the next row and stretch a triangle
    // across the map.
    if (v % nx === nx - 1 || Math.max(D[v], D[v + 1], D[v + nx], D[v + nx + 1]) <= 0) continue
    // Two triangles, wound so that their front faces look up.
    corners.push(v, v + nx, v + 1, v + 1, v + nx, v + nx + 1)
  }
  if (!corners.length) return null
  const attribute = (of: (v: number) => number[], size: number) =>
    new Float32BufferAttribute(corners.flatMap(of), size)
  const geometry = new BufferGeometry()
  geometry.attributes.position = attribute(v => [vertexX(field, v), Y[v], vertexZ(field, v)], 3)
  geometry.attributes.normal = attribute(() => [0, 1, 0], 3)
  geometry.attributes.aWater = attribute(v => [D[v]], 1)

  // The environment map is turned off because the patch adds its own sky. Polygon offset draws the
  // water nearer in depth, as it lies so close above the ground that the two could flicker.
  const material = new MeshStandardMaterial({
    name: 'final:flaques',
    color: '#0f0d0a',
    roughness: 0.12,
    metalness: 0,
    envMapIntensity: 0,
    transparent: true,
    depthWrite: false,
    polygonOffset: true,
    polygonOffsetFactor: -2,
    polygonOffsetUnits: -4,
  })
  // WATER is shared by all calls, so it is spread into a new patch with this mesh's uniforms. That
  // copy is shallow: the entries are still the ones passed in.
  const mesh = new Mesh(geometry, addPatch(applyRetroSnap(material), { ...WATER, uniforms: { ...uniforms } }))
  mesh.name = 'flaques'
  mesh.renderOrder = 1
  mesh.receiveShadow = true
  mesh.userData.noPick = true
  return mesh
}

const VARYINGS = 'varying float vWater;\nvarying vec3 vWP;'

/**
 * `ring` adds its crest and slope to globals, so rings overlap by summing. rainRings visits 3 × 3
 * cells because a ring grows to 26 cm and leaves its own 40 cm cell. A slot of uSplash holds the
 * place in xy, the start time in z and the strength in w; its rings fade out over 1.8 seconds. At
 * strength 1 and age 0.5 their radii are 0.47, 0.37 and 0.27 m.
 */
const RIPPLES = /* glsl */ `
uniform float uRain, uTime, uFlash;
uniform vec3 uSky;
uniform vec4 uSplash[${SPLASH_SLOTS}];
// the crests of all rings, those of footsteps alone, and the slope
float rippleR = 0.0, splashR = 0.0;
vec2 rippleG = vec2(0.0);
${glslHash('pHash')}

vec2 pHash2(vec2 p) {
  vec3 q = fract(p.xyx * vec3(0.1031, 0.1030, 0.0973));
  q += dot(q, q.yzx + 33.33);
  return fract((q.xx + q.yz) * q.zy);
}

float pNoise(vec2 p) {
  vec2 c = floor(p), s = smoothstep(0.0, 1.0, fract(p));
  return mix(mix(pHash(c), pHash(c + vec2(1.0, 0.0)), s.x), mix(pHash(c + vec2(0.0, 1.0)), pHash(c + 1.0), s.x), s.y);
}

float ring(vec2 d, float radius, float sharpness, float amplitude) {
  float x = (length(d) - radius) * sharpness, crest = exp(-x * x) * amplitude;
  rippleR += crest;
  rippleG += d / max(length(d), 0.001) * (-2.0 * x * crest) * 0.2 * sharpness / 30.0;
  return crest;
}

// Into each cell of 40 cm fall drops, on a clock of its own.
void rainRings(vec2 p) {
  for (int i = 0; i < 9; i++) {
    vec2 c = floor(p / 0.4) + vec2(i % 3, i / 3) - 1.0;
    float clock = uTime * (0.9 + 0.8 * pHash(c + 17.3)) + pHash(1.37 * c + 3.1);
    float drop = floor(clock), age = fract(clock), fade = (1.0 - age) * (1.0 - age);
    if (pHash(0.71 * c + 1.93 * drop) > 0.75 * uRain) continue;
    vec2 d = p - (c + 0.15 + 0.7 * pHash2(c + drop * vec2(7.31, 3.17))) * 0.4;
    ring(d, 0.26 * age, 44.0, fade);
    ring(d, 0.14 * age, 44.0, 0.5 * fade);
  }
}

void stepRings(vec2 p) {
  for (int i = 0; i < ${SPLASH_SLOTS}; i++) {
    vec4 s = uSplash[i];
    float age = uTime - s.z, left = 1.0 - age / 1.8;
    if (age < 0.0 || left < 0.0) continue;
    for (float m = 0.0; m < 3.0; m++) {
      float radius = 0.07 + max(0.0, age * (0.5 + 0.3 * s.w) - 0.1 * m);
      splashR += ring(p - s.xy, radius, 24.0, s.w * left * left * (1.0 - 0.28 * m));
    }
  }
}

// A grazing ray falls on the dark line of the trees.
vec3 cloudsAlong(vec3 ray) {
  vec2 uv = ray.xz / (max(ray.y, 0.0) + 0.12) * 1.7 + uTime * vec2(0.03, 0.017);
  float clouds = smoothstep(0.3, 0.8, 0.65 * pNoise(uv) + 0.35 * pNoise(2.7 * uv + 5.1));
  float trees = mix(0.2, 1.0, smoothstep(0.1, 0.55, ray.y));
  return uSky * (0.12 + 1.5 * clouds) * trees + vec3(0.17, 0.19, 0.24) * uFlash * (0.4 + 0.8 * clouds);
}`

/**
 * The chunks depend on their order in three's shader: the colour step runs the rings, the normal
 * step tilts by their slope, and the emissive step reads both. Wetness deepens over the first 3
 * cm, so 1.5 cm of water has an opacity of 0.715. The slope is in world space and is turned into
 * view space for the normal; the reflected ray is turned back for the clouds. The sky's share
 * grows from 0.28 seen from straight above to 1 at a grazing angle.
 */
const WATER: ShaderPatch = {
  name: 'flaques',
  vertex: {
    declare: `attribute float aWater;\n${VARYINGS}`,
    after: { begin_vertex: 'vWater = aWater;\nvWP = (modelMatrix * vec4(transformed, 1.0)).xyz;' },
  },
  fragment: {
    declare: VARYINGS + RIPPLES,
    after: {
      color_fragment: /* glsl */ `
if (vWater <= 0.0) discard;
// drenched mud along the edge
float deep = smoothstep(0.0, 0.03, vWater);
diffuseColor.rgb = mix(vec3(0.045, 0.036, 0.026), diffuseColor.rgb, deep);
diffuseColor.a *= mix(0.5, 0.93, deep);
// Rings are drawn in texels, like everything else.
vec2 waterTexel = (floor(48.0 * vWP.xz) + 0.5) / 48.0;
rainRings(waterTexel);
stepRings(waterTexel);`,
      normal_fragment_maps:
        'normal = normalize(normal - mat3(viewMatrix) * vec3(rippleG.x, 0.0, rippleG.y));',
      emissivemap_fragment: /* glsl */ `
{
  vec3 toEye = normalize(vViewPosition);
  float grazing = 1.0 - saturate(dot(normal, toEye));
  vec3 sky = cloudsAlong(reflect(-toEye, normal) * mat3(viewMatrix));
  #ifdef MIRRORED
    sky = reflet(sky, vWP, rippleG);
  #endif
  totalEmissiveRadiance += sky * (0.28 + 0.72 * grazing * grazing) * (0.55 + 0.45 * deep)
    + (uSky * 0.9 + vec3(0.012, 0.013, 0.016)) * min(rippleR, 1.2) * (0.4 + 0.6 * deep)
    + vec3(0.07, 0.075, 0.085) * min(splashR, 1.2);
}`,
    },
  },
}
