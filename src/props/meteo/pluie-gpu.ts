// The programs that move rain and snow on the graphics card, by the rules of `pluie.ts`.

import { RND_GLSL } from '../../shared/gpu-random'
import { registerProgram } from '../../world/render/gpu'
import { EDGE } from './assise'

/** Where it comes down, as `LandingGrid` answers it. */
const LANDING_GLSL = /* glsl */ `
uniform highp sampler2D uBase;
uniform vec4 uGrille; // origin x, z, spacing
uniform vec2 uGrille2; // columns, rows

float noeud(ivec2 k) { return texelFetch(uBase, k, 0).r; }
float assise(vec2 p) {
  vec2 f = clamp((p - uGrille.xy) / uGrille.z, vec2(0.0), uGrille2 - 1.001);
  ivec2 k = ivec2(f);
  vec2 t = fract(f);
  vec4 h = vec4(noeud(k), noeud(k + ivec2(1, 0)), noeud(k + ivec2(0, 1)), noeud(k + 1));
  vec2 haut = max(h.xy, h.zw);
  vec2 bas = min(h.xy, h.zw);
  if (max(haut.x, haut.y) - min(bas.x, bas.y) > ${EDGE.toFixed(1)}) t = step(0.5, t);
  return mix(mix(h.x, h.y, t.x), mix(h.z, h.w, t.x), t.y);
}
`

/** `aS`: the drop and the number of its landings. `aI`: where and when it last splashed. */
export const RAIN_STEP = registerProgram(
  'pluie-pas',
  /* glsl */ `${RND_GLSL}${LANDING_GLSL}
in vec4 aS;
in vec4 aI;
out vec4 oS;
out vec4 oI;
uniform vec4 uBox; // origin x, z, size x, z
uniform vec4 uP; // top, fall speed, step, time
uniform vec2 uV;
uniform vec3 uCam;
uniform int uNeige;

void main() {
  vec3 p = aS.xyz;
  float n = aS.w;
  float k = float(gl_VertexID);
  oI = aI;
  p.y -= uP.y * uP.z;
  p.xz += uV * uP.z;
  if (uNeige == 1) {
    // cards compute the sine of a large angle badly
    vec2 angles = mod(vec2(1.3 * uP.w + k, 1.1 * uP.w + 0.7 * k), 6.283185307);
    p.xz += 0.3 * vec2(sin(angles.x), cos(angles.y)) * uP.z;
  }
  float sol = assise(p.xz);
  if (p.y < sol - 0.2) {
    n += 1.0;
    if (uNeige == 0 && rnd(uint(gl_VertexID), uint(n), 7u) < 0.6 && distance(p.xz, uCam.xz) < 30.0) {
      oI = vec4(p.x, sol, p.z, uP.w);
    }
    p.y += uP.x;
    p.xz = uBox.xy + mod(p.xz - uBox.xy + 4.0 * uBox.zw, uBox.zw);
  }
  oS = vec4(p, n);
}`,
  ['oS', 'oI'],
  ['aS', 'aI'],
)

export const DRAW_MODES = { streaks: 0, flakes: 1, splashes: 2 } as const

/** One instance for each drop. Nothing shows under what it fell on: a roof has a room below. */
export const RAIN_DRAW = registerProgram(
  'pluie',
  /* glsl */ `${RND_GLSL}${LANDING_GLSL}
in vec4 aS;
in vec4 aI;
out vec3 oPos;
uniform vec4 uP; // streak length, wind strength, time
uniform vec4 uV; // drift x, z, wind direction x, z
uniform int uMode;

vec3 gouttelette() {
  uint k = uint(gl_InstanceID);
  uint n = uint(aS.w);
  uint j = 5u * uint(gl_VertexID);
  float age = uP.z - aI.w;
  if (age < 0.0 || age >= 0.25 + 0.2 * rnd(k, n, j + 1u)) return vec3(0.0, -999.0, 0.0);
  float angle = 6.283185307 * rnd(k, n, j + 2u);
  vec2 jet = (0.5 + 0.9 * rnd(k, n, j + 3u)) * vec2(cos(angle), sin(angle)) + uV.zw * uP.y;
  vec3 vitesse = vec3(jet.x, 1.1 + 1.2 * rnd(k, n, j + 4u), jet.y);
  vec3 p = aI.xyz + vitesse * age + vec3(0.0, 0.02 - 4.9 * age * age, 0.0);
  return p.y < assise(p.xz) ? vec3(0.0, -999.0, 0.0) : p;
}

void main() {
  if (uMode == ${DRAW_MODES.splashes}) {
    oPos = gouttelette();
    return;
  }
  oPos = aS.xyz + float(gl_VertexID) * vec3(-uV.x * 0.04, uP.x, -uV.y * 0.04);
  oPos.y = max(oPos.y, assise(oPos.xz));
}`,
  ['oPos'],
  ['aS', 'aI'],
)
