// The programs that blow leaves about on the graphics card, by the rules of `feuilles.ts`. There a leaf keeps its
// tree and its colour for good.

import { RND_GLSL } from '../../shared/gpu-random'
import { RELIEF_GLSL, registerProgram } from '../../world/render/gpu'

/**
 * Twelve floats, 48 bytes a leaf, in the order in which `moveToCard` packs them. Both programs
 * read this layout, and the step's outputs repeat it.
 */
const STATE = /* glsl */ `
in vec4 aS0; // position, angle
in vec4 aS1; // age, number of starts, spin, phase
in vec4 aS2; // axis, push`

/**
 * One vertex is one leaf. It moves by the old state, then a new start overwrites all three outputs
 * if it has left the map, aged past 14 s or landed. These limits repeat those of `feuilles.ts` and
 * must change with them. `tire` hashes the leaf's number, its next start and a usage number, so no
 * random state has to be kept.
 */
export const LEAF_STEP = registerProgram(
  'feuilles-pas',
  /* glsl */ `${RND_GLSL}${RELIEF_GLSL}${STATE}
in vec4 aA; // its tree: x, z, the ground there, height
out vec4 oS0;
out vec4 oS1;
out vec4 oS2;
uniform vec4 uP; // time, step, speed, wind strength
uniform vec2 uTo;
uniform vec2 uTaille;

float tire(uint usage) { return rnd(uint(gl_VertexID), uint(aS1.y) + 1u, usage); }

void main() {
  float t = uP.x;
  float phase = aS1.w;
  float gust = 0.6 + 0.4 * sin(1.7 * t + phase);
  vec3 p = aS0.xyz;
  p.xz += (uTo * uP.z * aS2.w * gust + 1.4 * vec2(sin(2.3 * t + phase), cos(1.9 * t + phase))) * uP.y;
  p.y += (1.8 * uP.w * sin(3.1 * t + 2.0 * phase) - 0.9) * uP.y;
  oS0 = vec4(p, aS0.w + aS1.z * uP.y);
  oS1 = vec4(aS1.x + uP.y, aS1.yzw);
  oS2 = aS2;
  bool gone = any(lessThan(p.xz, vec2(-6.0))) || any(greaterThan(p.xz, uTaille + 6.0));
  if (gone || oS1.x > 14.0 || p.y < relief(clamp(p.xz, vec2(0.0), uTaille)) + 0.05) {
    oS0 = vec4(aA.x + 4.0 * (tire(1u) - 0.5), aA.z + aA.w * (0.5 + 0.4 * tire(2u)), aA.y + 4.0 * (tire(3u) - 0.5),
      6.28 * tire(7u));
    oS1 = vec4(0.0, aS1.y + 1.0, (2.0 + 6.0 * tire(8u)) * (tire(9u) < 0.5 ? -1.0 : 1.0), 10.0 * tire(10u));
    oS2 = vec4(normalize(vec3(tire(4u), tire(5u), tire(6u)) - 0.5), 0.6 + 0.7 * tire(11u));
  }
}`,
  ['oS0', 'oS1', 'oS2'],
  ['aS0', 'aS1', 'aS2', 'aA'],
)

/**
 * Turns the three unit vectors about the leaf's axis to get the matrix's columns, with the
 * position as the fourth. This holds just for an axis of length 1, which both starts ensure by
 * normalising.
 */
export const LEAF_MATRICES = registerProgram(
  'feuilles-matrices',
  /* glsl */ `${STATE}
out vec4 oM0;
out vec4 oM1;
out vec4 oM2;
out vec4 oM3;

vec4 tourne(vec3 v) {
  float c = cos(aS0.w);
  return vec4(v * c + cross(aS2.xyz, v) * sin(aS0.w) + aS2.xyz * dot(aS2.xyz, v) * (1.0 - c), 0.0);
}

void main() {
  oM0 = tourne(vec3(1.0, 0.0, 0.0));
  oM1 = tourne(vec3(0.0, 1.0, 0.0));
  oM2 = tourne(vec3(0.0, 0.0, 1.0));
  oM3 = vec4(aS0.xyz, 1.0);
}`,
  ['oM0', 'oM1', 'oM2', 'oM3'],
  ['aS0', 'aS1', 'aS2'],
)
