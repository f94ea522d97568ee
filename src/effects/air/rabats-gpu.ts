// The flaps of a world on the graphics card: one pass swings them, another poses their vertices.

import type { BufferGeometry } from 'three'
import {
  createFloatTexture,
  createVertexArray,
  type GpuBufferAttribute,
  type GpuPass,
  registerProgram,
  runPasses,
} from '../../world/render/gpu'
import type { MapWorld } from '../../world/types'
import type { Flap } from '../types'
import {
  constantBuffer,
  growBounds,
  interleaved,
  MAX_BODIES,
  nearestBodies,
  shareAttributes,
  stateBuffers,
} from './simulation'

/** The angles of a flap fill one vector. */
export const FLAP_SEGMENTS = 4

/**
 * The same arithmetic as `swing` in rabats.ts, with one flap per vertex; a change to one must be
 * made in the other, or flaps would move differently once on the card. Clamped indices replace the
 * tests for the ends of the chain: for k = 0 the upper neighbour is a[0] itself, so its bending
 * term is zero.
 */
const SWING = registerProgram(
  'rabats-pas',
  /* glsl */ `
in vec4 aS, aV; // angles, speeds
in vec4 aF0; // top x, top z, segment height, segments
in vec4 aF1; // cos, sin, width, reach
in vec4 aF2; // g, bend, damp, air
in vec4 aF3; // push, drag, phase, wind
in vec4 aF4; // min, max
uniform float uT, uH;
uniform vec4 uA[${MAX_BODIES}];
uniform int uNA;
out vec4 oS, oV;

float shove(vec4 body, float depth) {
  vec2 d = body.xy - aF0.xy;
  float reach = aF1.w;
  float inside = aF1.z * 0.5 + reach - abs(d.x * aF1.x - d.y * aF1.y);
  float ahead = dot(d, aF1.yx);
  float overlap = reach + 0.05 - abs(ahead - depth);
  if (inside <= 0.0 || abs(ahead) > 1.2 || overlap <= 0.0) return 0.0;
  return (sign(ahead - depth) * overlap * aF3.x - dot(body.zw, aF1.yx) * aF3.y) * min(1.0, inside / reach);
}

void main() {
  vec4 a = aS, v = aV;
  int n = int(aF0.w + 0.5);
  float gust = aF2.w * (0.6 + 0.4 * sin(0.37 * uT + aF3.z)) * aF3.w;
  for (int substep = 0; substep < 2; substep++) {
    float depth = 0.0;
    for (int k = 0; k < n; k++) {
      float s = sin(a[k]);
      float acc = -aF2.x * s - aF2.z * v[k] + gust * sin(1.3 * uT + aF3.z + 0.8 * float(k));
      acc += aF2.y * (a[max(k - 1, 0)] - a[k] + 0.5 * (a[min(k + 1, n - 1)] - a[k]));
      for (int i = 0; i < uNA; i++) acc += shove(uA[i], depth - s * aF0.z * 0.5) / (1.0 + 0.4 * float(k));
      depth -= s * aF0.z;
      v[k] += acc * uH;
    }
    for (int k = 0; k < n; k++) {
      float free = a[k] + v[k] * uH;
      a[k] = clamp(free, aF4.x, aF4.y);
      if (a[k] != free) v[k] *= -0.15;
    }
  }
  oS = a;
  oV = v;
}`,
  ['oS', 'oV'],
  ['aS', 'aV', 'aF0', 'aF1', 'aF2', 'aF3', 'aF4'],
)

// A vertex is placed in its own segment's frame, whose joint hangs straight below the hinge.
const POSE = registerProgram(
  'rabats-plis',
  /* glsl */ `
in vec4 aP; // rest position, segment
in vec4 aN; // rest normal, flap
in float aSh;
uniform highp sampler2D uEtat;
out vec3 oPos, oNor;

vec3 turn(vec3 p, float angle) {
  float c = cos(angle), s = sin(angle);
  return vec3(p.x, p.y * c - p.z * s, p.y * s + p.z * c);
}

void main() {
  vec4 a = texelFetch(uEtat, ivec2(2 * int(aN.w + 0.5), 0), 0);
  int k = int(aP.w + 0.5);
  vec3 joint = vec3(0.0, float(k) * aSh, 0.0);
  for (int j = 0; j < k; j++) joint += turn(vec3(0.0, -aSh, 0.0), a[j]);
  oPos = joint + turn(aP.xyz, a[k]);
  oNor = turn(aN.xyz, a[k]);
}`,
  ['oPos', 'oNor'],
  ['aP', 'aN', 'aSh'],
  true,
)

/**
 * Handed over together, because a step needs both.
 */
export const FLAP_PROGRAMS = [SWING, POSE]

/** Takes the flaps over as they swing now. */
export class GpuFlaps {
  /**
   * Fixed at the move. The simulation takes it as the index of the first flap that the processor
   * still has to swing.
   */
  readonly count: number
  private readonly states: WebGLBuffer[]
  private readonly posed: GpuBufferAttribute[]
  /** By the state that they read. */
  private readonly passes: GpuPass[][]
  /**
   * The swing passes of both directions hold this very object, so a step changes its values in
   * place and rebuilds no pass.
   */
  private readonly u = { uT: 0, uH: 0, uA: new Float32Array(4 * MAX_BODIES) }
  private readonly int = { uNA: 0 }
  private current = 0

  constructor(flaps: Flap[]) {
    const { u, int } = this
    const n = (this.count = flaps.length)
    // Eight floats a flap, angles then speeds, taken from the processor's present state so that
    // the swing goes on without a jump. In the texture this makes two texels: the angles of flap 3
    // are at texel 6.
    this.states = stateBuffers(flaps.flatMap(({ a, v }) => [...padded(a), ...padded(v)]))
    const parameters = interleaved(constantBuffer(flaps.flatMap(parametersOf)), [4, 4, 4, 4, 4])
    // Read before the geometries are shared below: afterwards each one's attributes hold the
    // vertices of all flaps. The order, flap by flap and segment by segment, is also that of the
    // shared buffers which the pose pass fills.
    const rest = createVertexArray(interleaved(constantBuffer(flaps.flatMap(restVertices)), [4, 4, 1]))
    const tex = createFloatTexture(new Float32Array(8 * n), 2 * n, 1, 4)
    this.posed = shareAttributes(flaps.flatMap(handOver), ['position', 'normal'])
    const sorties = this.posed.map(({ buffer }) => buffer)
    this.passes = this.states.map((from, side) => {
      const to = this.states[1 - side]
      const vao = createVertexArray([...interleaved(from, [4, 4]), ...parameters])
      // The order matters: the new state is written, copied into the texture, and only then read
      // by the pose. Posing before the copy would draw the flaps one step late.
      return [
        { p: SWING, vao, n, sorties: [to], u, int },
        { copie: { tex, b: to, w: 2 * n, h: 1 } },
        { p: POSE, vao: rest, n: this.posed[0].count, sorties, u: { uEtat: { tex, unite: 0 } } },
      ]
    })
  }

  step(world: MapWorld, elapsed: number, dt: number): void {
    const { u } = this
    const bodies = nearestBodies(world)
    for (let i = 0; i < bodies.length; i++) {
      const { x, z, vx = 0, vz = 0 } = bodies[i]
      // nearestBodies answers at most MAX_BODIES, so this stays within the array. Entries left
      // from a fuller frame do no harm, as the shader stops at uNA.
      u.uA[4 * i] = x
      u.uA[4 * i + 1] = z
      u.uA[4 * i + 2] = vx
      u.uA[4 * i + 3] = vz
    }
    this.int.uNA = bodies.length
    u.uT = elapsed
    // The shader takes two substeps of this length.
    u.uH = dt / 2
    // Without a run the roles stay as they are, and the next step reads the same state again.
    if (!runPasses(this.passes[this.current])) return
    this.current = 1 - this.current
    for (const attribute of this.posed) attribute.needsUpdate = true
  }

  buffers() {
    return { etat: this.states[this.current], position: this.posed[0].buffer, normal: this.posed[1].buffer }
  }
}

/**
 * A flap of two segments, [0.1, 0.2], becomes [0.1, 0.2, 0, 0]. The shader loops stop at the real
 * count and leave the zeros alone.
 */
const padded = (values: number[]) => Array.from({ length: FLAP_SEGMENTS }, (_, k) => values[k] ?? 0)

/**
 * The order is that of aF0 to aF4 in the swing program. Two zeros complete the fifth vector, for
 * 20 floats a flap.
 */
function parametersOf({ top, sh, n, cos, sin, w, reach, preset, ph, wind, min, max }: Flap): number[] {
  const { g, bend, damp, air, push, drag } = preset
  return [top.x, top.z, sh, n, cos, sin, w, reach, g, bend, damp, air, push, drag, ph, wind, min, max, 0, 0]
}

/**
 * Nine floats a vertex, read as 4, 4 and 1. flatMap supplies the flap's index as the second
 * argument.
 */
function restVertices({ meshes, sh }: Flap, flap: number): number[] {
  return meshes.flatMap(({ geometry }, segment) => {
    const { position: p, normal: n } = geometry.attributes
    return Array.from({ length: p.count }, (_, i) => {
      const normal = n ? [n.getX(i), n.getY(i), n.getZ(i)] : [0, 1, 0]
      return [p.getX(i), p.getY(i), p.getZ(i), segment, ...normal, flap, sh]
    }).flat()
  })
}

/** The joints go back to rest. Each segment gets a geometry of its own: a prop may have given one to several. */
function handOver({ joints, meshes, h }: Flap): BufferGeometry[] {
  // The posed vertices already contain the swing, so an angle left here would turn them twice. The
  // joints keep their offsets of -sh, which the pose makes up for by starting at k * sh: at rest,
  // segment 2 gets 2sh - sh - sh = 0.
  for (const joint of joints) joint.rotation.x = 0
  return meshes.map(mesh => {
    mesh.geometry.dispose()
    mesh.geometry = mesh.geometry.clone()
    mesh.userData.calculGPU = 'rabat'
    // Measured while the geometry still has only its own vertices, before shareAttributes gives it
    // everyone's.
    growBounds(mesh.geometry, h)
    return mesh.geometry
  })
}
