// The rags of a world on the graphics card: one pass moves their points, another lays the ribbons over them.

import { WIND_UNIFORMS } from '../../world/outdoors/weather'
import {
  createVertexArray,
  type GpuBufferAttribute,
  type GpuPass,
  registerProgram,
  runPasses,
} from '../../world/render/gpu'
import type { MapWorld } from '../../world/types'
import type { RagGroup } from '../types'
import {
  constantBuffer,
  growBounds,
  interleaved,
  MAX_BODIES,
  nearestBodies,
  shareAttributes,
  stateBuffers,
} from './simulation'
import { CLOTH_SETTINGS as CLOTH, hasTerrain, windNow } from './tissus-regles'

/**
 * Floats in the five vec4 inputs aT, aAx, aR, aS and aF, 20 to a strip, in the order in which
 * `parametersOf` writes them.
 */
const PARAMETERS = [4, 4, 4, 4, 4]
/**
 * Three points now and the same three a substep ago, 18 floats to a strip. `stateOf` and the
 * outputs of MOVE keep this order, so what one step writes the next can read.
 */
const STATE = [3, 3, 3, 3, 3, 3]

/**
 * GLSL takes no bare integer where a float is multiplied, so 9 must go in as 9.0000. Figures are
 * rounded to four decimals.
 */
const f = (value: number) => value.toFixed(4)

/**
 * One vertex stands for a whole strip, and its outputs are captured instead of drawn. The
 * functions repeat `airAt`, `blow`, `brush` and `tighten` of the processor's version, so a formula
 * changed here has to change there too, or rags will move differently by mode.
 */
const MOVE = registerProgram(
  'tissu-pas',
  /* glsl */ `
in vec4 aT; // top, segment length
in vec4 aAx; // the rope's axis, length
in vec4 aR; // phase, normal force, flutter, wind
in vec4 aS; // turbulence, ground, 1 by a fire, width
in vec4 aF; // the fire
in vec3 aP1, aP2, aP3, aQ1, aQ2, aQ3;
uniform float uT, uH, uWl, uGust, uSol;
uniform vec2 uWd;
uniform vec4 uA[${MAX_BODIES}], uV[${MAX_BODIES}];
uniform int uNA;
out vec3 oP1, oP2, oP3, oQ1, oQ2, oQ3;
vec3 P[4], Q[4];

vec3 airAt(float t, float ph) {
  float crest = max(0.0, sin(0.9 * t - dot(aT.xz, uWd) * ${f(CLOTH.gustLen)} + 0.05 * ph));
  float wave = 0.35 + 0.65 * crest * sqrt(crest) + 0.15 * sin(2.7 * t + ph);
  float wind = uWl * ${f(CLOTH.wind)} * (0.55 + 0.45 * uGust) * wave * aR.w;
  vec2 toFire = aF.xz - aT.xz;
  float away = length(toFire) > 0.0 ? length(toFire) : 1.0;
  float heat = aS.z * ${f(CLOTH.heat.k)} / (away + ${f(CLOTH.heat.d0)})
    * (1.0 + 0.55 * sin(7.3 * t + ph) * sin(3.1 * t + 0.7 * ph));
  vec2 level = uWd * wind + toFire / away * heat * ${f(CLOTH.heat.in)};
  vec3 swirl = vec3(
    sin(2.3 * t + ph) + 0.5 * sin(5.9 * t + 3.1 * ph),
    0.5 * sin(3.7 * t + 2.1 * ph),
    cos(1.9 * t + 1.7 * ph) + 0.5 * cos(6.7 * t + 2.3 * ph));
  return vec3(level.x, heat * ${f(CLOTH.heat.up)} * (0.6 + 0.4 * sin(5.1 * t + 1.3 * ph)), level.y)
    + swirl * ${f(CLOTH.turb)} * (0.6 + 0.4 * heat) * aS.x;
}

void blow(vec3 air) {
  for (int j = 1; j <= 3; j++) {
    float row = float(j);
    vec3 speed = (P[j] - Q[j]) * ${f(CLOTH.damp)};
    vec3 face = cross(aAx.xyz, P[j] - P[j - 1]);
    if (length(face) > 0.0) face = normalize(face);
    vec3 flow = air - speed / uH;
    float flutter = sin(uT * (9.0 + 2.3 * row) + aR.x + 1.3 * row) * aR.z
      * (0.3 + 0.35 * min(3.0, length(flow.xz))) * row / 3.0;
    vec3 acc = face * (aR.y * dot(flow, face) + flutter) + flow * ${f(CLOTH.ct)};
    acc.y -= ${f(CLOTH.g)};
    Q[j] = P[j];
    P[j] += speed + acc * uH * uH;
  }
}

void brush(vec3 body, vec2 speed) {
  if (any(greaterThan(abs(body.xz - aT.xz), vec2(aAx.w + 0.8)))) return;
  float ground = uSol > 0.5 ? body.y : aS.y;
  for (int j = 1; j <= 3; j++) {
    vec2 d = P[j].xz - body.xz;
    float l = length(d);
    if (P[j].y < ground + 0.1 || P[j].y > ground + ${f(CLOTH.body.h)} || l >= ${f(CLOTH.body.r)}) continue;
    P[j].xz += d * (${f(CLOTH.body.r)} - l) / (l > 0.0 ? l : 1.0) + speed * uH * 0.4;
  }
}

void tighten() {
  for (int j = 1; j <= 3; j++) {
    vec3 link = P[j] - P[j - 1];
    float l = max(length(link), 1e-6);
    link *= (l - aT.w) / l * (j > 1 ? 0.5 : 1.0);
    P[j] -= link;
    if (j > 1) P[j - 1] += link;
  }
}

void main() {
  P = vec3[4](aT.xyz, aP1, aP2, aP3);
  Q = vec3[4](aT.xyz, aQ1, aQ2, aQ3);
  vec3 air = airAt(uT, aR.x);
  for (int substep = 0; substep < 2; substep++) {
    blow(air);
    for (int i = 0; i < uNA; i++) brush(uA[i].xyz, uV[i].xy);
    tighten();
    tighten();
  }
  oP1 = P[1]; oP2 = P[2]; oP3 = P[3];
  oQ1 = Q[1]; oQ2 = Q[2]; oQ3 = Q[3];
}`,
  ['oP1', 'oP2', 'oP3', 'oQ1', 'oQ2', 'oQ3'],
  ['aT', 'aAx', 'aR', 'aS', 'aF', 'aP1', 'aP2', 'aP3', 'aQ1', 'aQ2', 'aQ3'],
)

// One instance for each strip.
const RIBBONS = registerProgram(
  'tissu-quads',
  /* glsl */ `
in vec4 aT, aAx, aS;
in vec3 aP1, aP2, aP3;
out vec3 oPos;

void main() {
  int corner = gl_VertexID % 6;
  int row = gl_VertexID / 6 + (corner == 2 || corner > 3 ? 1 : 0);
  float side = corner == 1 || corner == 2 || corner == 4 ? 0.5 : -0.5;
  vec3 p = row == 0 ? aT.xyz : row == 1 ? aP1 : row == 2 ? aP2 : aP3;
  oPos = p + vec3(aAx.x, 0.0, aAx.z) * side * aS.w * (1.0 - 0.04 * float(row));
}`,
  ['oPos'],
  ['aT', 'aAx', 'aS', 'aP1', 'aP2', 'aP3'],
)

export const RAG_PROGRAMS = [MOVE, RIBBONS]

/** Takes the rags over as they hang now. */
export class GpuRags {
  /**
   * Counted once, at construction; groups hung later are not among them.
   */
  readonly strips: number
  /**
   * Two buffers that swap roles: a step reads one and writes the other.
   */
  private readonly states: WebGLBuffer[]
  private readonly position: GpuBufferAttribute
  /** By the state that they read. */
  private readonly passes: GpuPass[][]
  /**
   * The passes hold this very object, so `step` changes its values in place; a fresh object would
   * never reach them. Bodies take four floats apiece to match the shader's vec4 arrays, though the
   * last of `uA` and the last two of `uV` stay unused.
   */
  private readonly u = {
    uT: 0,
    uH: 0,
    uWl: 0,
    uGust: 0,
    uSol: 0,
    uWd: [1, 0],
    uA: new Float32Array(4 * MAX_BODIES),
    uV: new Float32Array(4 * MAX_BODIES),
  }
  /**
   * Kept apart from the floats because WebGL sets an int uniform by a different call.
   */
  private readonly int = { uNA: 0 }
  /**
   * The state that the next step reads, which is also the newest one.
   */
  private current = 0

  constructor(groups: RagGroup[]) {
    const { u, int } = this
    const n = (this.strips = groups.reduce((sum, { list }) => sum + list.length, 0))
    // State and parameters are both flattened group by group, then strip by strip, so the same
    // index means the same strip in both.
    this.states = stateBuffers(groups.flatMap(stateOf))
    const parameters = constantBuffer(groups.flatMap(parametersOf))
    const geometries = groups.map(({ mesh, list }) => {
      mesh.userData.calculGPU = 'tissu'
      // The points will now move without the processor seeing them, so the bounds get room for the
      // longest strip swung out, plus a body's push. The 0 covers a group without strips.
      growBounds(mesh.geometry, Math.max(0, ...list.map(({ h }) => h)) + CLOTH.body.r)
      return mesh.geometry
    })
    this.position = shareAttributes(geometries, ['position'])[0]
    // For the ribbons these advance once per instance, so the 18 vertices of a strip read the same
    // values. The hole skips aR, which that program doesn't take.
    const [aT, aAx, , aS] = interleaved(parameters, PARAMETERS, 1)
    // A pass may not capture into a buffer that it is reading, hence one pair of passes for each
    // direction.
    this.passes = this.states.map((from, side) => {
      const to = this.states[1 - side]
      const strips = createVertexArray([...interleaved(parameters, PARAMETERS), ...interleaved(from, STATE)])
      // Reads `to`, the points that MOVE has just written, so the ribbons don't lag a step behind.
      // The slice keeps the three present points and drops the earlier ones.
      const moved = createVertexArray([aT, aAx, aS, ...interleaved(to, STATE, 1).slice(0, CLOTH.n)])
      return [
        { p: MOVE, vao: strips, n, sorties: [to], u, int },
        { p: RIBBONS, vao: moved, n: 6 * CLOTH.n, inst: n, sorties: [this.position.buffer] },
      ]
    })
  }

  /**
   * Needs a `dt` above 0, since the shader divides by half of it; the caller sees to that and caps
   * it.
   */
  step(world: MapWorld, elapsed: number, dt: number): void {
    const { u } = this
    const bodies = nearestBodies(world)
    u.uSol = hasTerrain(world) ? 1 : 0
    for (let i = 0; i < bodies.length; i++) {
      const { x, z, vx = 0, vz = 0 } = bodies[i]
      u.uA[4 * i] = x
      // The shader cannot ask the map for its height, so the ground under the body is looked up
      // here. Without terrain the 0 goes unread: `uSol` sends the shader to the strip's own
      // ground.
      u.uA[4 * i + 1] = u.uSol ? world.heightAt(x, z) : 0
      u.uA[4 * i + 2] = z
      u.uV[4 * i] = vx
      u.uV[4 * i + 1] = vz
    }
    // Slots past this count keep old bodies, and the shader's loop stops before them.
    this.int.uNA = bodies.length
    const { strength, direction } = windNow()
    direction.toArray(u.uWd)
    u.uWl = strength
    u.uGust = WIND_UNIFORMS.uGust.value
    u.uT = elapsed
    // MOVE runs two substeps, so a `dt` of 0.02 gives 0.01 to each.
    u.uH = dt / 2
    // If the passes didn't run, the states must not swap: the other buffer holds no newer points.
    if (!runPasses(this.passes[this.current])) return
    this.current = 1 - this.current
    this.position.needsUpdate = true
  }

  buffers() {
    return { etat: this.states[this.current], position: this.position.buffer }
  }
}

/** The free points of each strip, now and a substep ago. */
function stateOf({ list, P, Q }: RagGroup): number[] {
  // Twelve floats: the top and three free points. Strip 1 fills 12 to 23, and its free points
  // begin at 15.
  const floats = 3 * (CLOTH.n + 1)
  return list.flatMap((_, s) => [P, Q].flatMap(points => [...points.slice(s * floats + 3, (s + 1) * floats)]))
}

/**
 * Values of the group are repeated for each of its strips, which lets a single draw move strips of
 * different groups.
 */
function parametersOf({ list, cn, fl, wk, tk, ground, fire }: RagGroup): number[] {
  // Without a fire the flag in aS is 0 and cancels the heat, so this position has no effect.
  const hearth = fire ? [fire.x, fire.y, fire.z, 0] : [0, 0, 0, 0]
  return list.flatMap(({ T, sh, ax, h, ph, w }) =>
    [[...T, sh], [...ax, h], [ph, cn, fl, wk], [tk, ground, fire ? 1 : 0, w], hearth].flat(),
  )
}
