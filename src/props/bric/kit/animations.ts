// What moves in the yards moves in the vertex stage, in the model's own space: robes, ribbons, crows, drops of blood.

import { type Material, type MeshStandardMaterial, Vector2 } from 'three'
import { flameTime, runFlameClock } from '../../../shared/horloge'
import type { ShaderPatch } from '../../../shared/patch'
import type { Triple } from '../../../world/types'
import { WIND_UNIFORMS } from '../../final'
import type { BricOptions } from './collecteur'
import { bricLitMaterial, cutOutMaterial, type Overrides, patchedBricMaterial } from './fabriques'
import type { Spot } from './formes'
import { frayedRibbonTex } from './textures-etoffes'

const WIND_DECLARATIONS = 'uniform float uTime;\nuniform vec2 uWind;\nuniform float uGust;'
const RIBBON_TINTS: readonly Readonly<Triple>[] = [
  [0.62, 0.1, 0.08],
  [0.85, 0.8, 0.68],
  [0.16, 0.14, 0.13],
]

/** Where this copy of the model stands, so that no two move alike. */
const ORIGIN = /* glsl */ `
  vec2 org = vec2(0.0);
  #ifdef USE_INSTANCING
    org = instanceMatrix[3].xz;
  #endif`

/** The wind's strength and direction in the model's frame. */
const LOCAL_WIND = /* glsl */ `${ORIGIN}
  vec2 wd = uWind;
  #ifdef USE_INSTANCING
    wd = (inverse(mat3(instanceMatrix)) * vec3(uWind.x, 0.0, uWind.y)).xz;
  #endif
  float w = length(wd);
  vec2 dir = w > 0.001 ? wd / w : vec2(1.0, 0.0);
  vec3 p = transformed;`

const TURNS = /* glsl */ `
vec2 crowTurn(vec2 p, float a) {
  return vec2(p.x * cos(a) - p.y * sin(a), p.x * sin(a) + p.y * cos(a));
}`

/** For a robe on a figure two metres tall: its skirt and its sleeves. */
export const windSwayPatch = vertexPatch(
  'tissu-vent',
  WIND_UNIFORMS,
  WIND_DECLARATIONS,
  /* glsl */ `${LOCAL_WIND}
  float hang = pow(clamp((1.6 - p.y) / 0.95, 0.0, 1.0), 1.4);
  hang += 0.4 * clamp((abs(p.x) - 0.2) / 0.45, 0.0, 1.0) * step(1.3, p.y);
  float ph = dot(org, vec2(0.37, 0.53)) + 2.3 * p.y + 1.7 * p.x;
  float f = 0.6 * sin(uTime * (1.3 + 2.0 * w) + ph) + 0.3 * sin(uTime * (3.1 + 2.6 * w) + 1.9 * ph)
    + 0.1 * sin(7.3 * uTime + 3.7 * ph);
  float k = hang * (0.025 + 0.09 * w * (0.6 + 0.4 * uGust));
  vec2 off = dir * k * (0.6 + 0.4 * f) + vec2(-dir.y, dir.x) * 0.45 * k * f;
  transformed += vec3(off.x, 0.25 * length(off), off.y);`,
)

/** Nothing moves above `pivotY`; the swing is full at `length` below it. */
export function pendulumSwayPatch(pivotY: number, length: number): ShaderPatch {
  const uPend = { value: new Vector2(Number(pivotY.toFixed(3)), Number(length.toFixed(3))) }
  return vertexPatch(
    'pendule',
    { ...WIND_UNIFORMS, uPend },
    `${WIND_DECLARATIONS}\nuniform vec2 uPend;`,
    /* glsl */ `${LOCAL_WIND}
  float hang = pow(clamp((uPend.x - p.y) / uPend.y, 0.0, 1.0), 1.3);
  float ph = dot(org, vec2(0.37, 0.53)) + 9.0 * p.x + 2.0 * p.y;
  float f = 0.6 * sin(uTime * (1.6 + 2.4 * w) + ph) + 0.3 * sin(uTime * (3.7 + 3.0 * w) + 1.7 * ph)
    + 0.1 * sin(8.3 * uTime + 2.9 * ph);
  float k = hang * (0.03 + 0.16 * w * (0.6 + 0.4 * uGust));
  vec2 off = dir * k * (0.55 + 0.45 * f) + vec2(-dir.y, dir.x) * 0.5 * k * f;
  transformed += vec3(off.x, 0.3 * length(off), off.y);`,
  )
}

export function ribbonMaterial(name: string, pivotY: number, length: number): Material {
  return patchedBricMaterial(
    name,
    () => cutOutMaterial(frayedRibbonTex()),
    pendulumSwayPatch(pivotY, length),
    'final:bric:rubans',
  )
}

/** Red, bone white and black in turn. */
export function ribbonShade(index: number): BricOptions {
  return { two: true, dark: 0.75, tint: RIBBON_TINTS[index % 3] }
}

/** A vertex's u says whose it is: 0 the body's, 1 the head's, 2 the left wing's, 3 the right wing's. */
export function crowPatch(head: Spot, leftShoulder: Spot, rightShoulder: Spot): ShaderPatch {
  return vertexPatch(
    'corbeau',
    { uCrowT: flameTime },
    `uniform float uCrowT;${TURNS}`,
    /* glsl */ `${ORIGIN}
  float ph = fract(sin(dot(org, vec2(12.9898, 78.233))) * 43758.5453) * 50.0;
  float t = uCrowT + ph;
  float wc = fract(t / 9.0 + 0.13 * ph);
  float burst = smoothstep(0.0, 0.015, wc) * (1.0 - smoothstep(0.1, 0.13, wc));
  float flap = burst * (0.75 + 0.65 * sin(24.0 * t));
  vec2 headings = fract(sin(91.17 * (floor(0.55 * t) + vec2(0.0, 1.0)) + ph) * 43758.5) - 0.5;
  float yaw = 2.2 * mix(headings.x, headings.y, smoothstep(0.8, 0.93, fract(0.55 * t)));
  float pc = fract(0.21 * t);
  float peck = step(0.4, fract(sin(37.7 * floor(0.21 * t) + ph) * 9187.3))
    * (smoothstep(0.0, 0.035, pc) - smoothstep(0.05, 0.1, pc)
      + 0.8 * (smoothstep(0.1, 0.13, pc) - smoothstep(0.14, 0.18, pc)));
  if (uv.x < 0.5) {
    transformed.z -= 0.006 * peck;
  } else if (uv.x < 1.5) {
    vec3 q = transformed - ${glslPoint(head)};
    q.zx = crowTurn(q.zx, yaw);
    q.yz = crowTurn(q.yz, -1.15 * peck);
    transformed = q + ${glslPoint(head)} - vec3(0.0, 0.012, 0.015) * peck;
  } else {
    float side = uv.x < 2.5 ? -1.0 : 1.0;
    vec3 shoulder = side < 0.0 ? ${glslPoint(leftShoulder)} : ${glslPoint(rightShoulder)};
    vec3 q = transformed - shoulder;
    q.xy = crowTurn(q.xy, side * flap);
    q.zx = crowTurn(q.zx, 0.55 * side * flap);
    transformed = q + shoulder;
  }
  transformed.y += 0.014 * burst * abs(sin(24.0 * t));`,
  )
}

/** A drop swells at its tip, falls, and is gone at `groundY`. A vertex's u is its phase, its v its tip. */
export function dripPatch(tips: readonly Spot[], groundY: number): ShaderPatch {
  const declare = `uniform float uDropT;\nconst vec3 DRIP_TIPS[${tips.length}] = vec3[](${tips.map(glslPoint).join(', ')});`
  return vertexPatch(
    'gouttes',
    { uDropT: flameTime },
    declare,
    /* glsl */ `${ORIGIN}
  vec3 tip = DRIP_TIPS[int(uv.y + 0.5)];
  float c = fract(uDropT / 1.7 + uv.x + dot(org, vec2(0.13, 0.29)));
  float tt = max(0.0, c - 0.62) * 1.7;
  float fall = 4.9 * tt * tt;
  float size = fall > tip.y - (${groundY.toFixed(4)}) ? 0.0 : mix(0.35, 1.0, min(1.0, c / 0.62));
  vec3 d = (transformed - tip) * size;
  d.y = d.y * (1.0 + min(2.5 * tt, 0.8)) - fall;
  transformed = tip + d;`,
  )
}

/** For a material that reads `flameTime`: starts that clock. */
export function clockedMaterial(settings: Overrides): MeshStandardMaterial {
  runFlameClock()
  return bricLitMaterial(settings)
}

export function vertexPatch(
  name: string,
  uniforms: ShaderPatch['uniforms'],
  declare: string,
  code: string,
): ShaderPatch {
  return { name, uniforms, vertex: { declare, after: { begin_vertex: `{${code}\n}` } } }
}

function glslPoint(spot: Spot): string {
  return `vec3(${[...spot].map(value => value.toFixed(4)).join(', ')})`
}
