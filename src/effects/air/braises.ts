// Embers that rise from fires and drift with the wind. The graphics card moves those of all fires at once;
// while it can't, each fire's owner calls `stepEmbers`.

import { AdditiveBlending, Box3, PointsMaterial, type PointsMaterialParameters, Sphere, Vector3 } from 'three'
import { RND_GLSL } from '../../shared/gpu-random'
import { TAU } from '../../shared/maths'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import type { Generator } from '../../shared/random'
import { WIND_UNIFORMS } from '../../world/outdoors/weather'
import {
  chooseMode,
  createVertexArray,
  type GpuBufferAttribute,
  type GpuPass,
  hookRenderer,
  registerProgram,
  runPasses,
} from '../../world/render/gpu'
import type { MapWorld } from '../../world/types'
import type { Ember, EmberFire, EmberSimulation } from '../types'
import { constantBuffer, interleaved, MAX_STEP, shareAttributes, stateBuffers } from './simulation'

/**
 * Floats per attribute in one ember's record: position with age, velocity with life, then the
 * rekindling count. The constructor flattens embers, and RISE writes its outputs, in this same
 * order of nine.
 */
const STATE = [4, 4, 1]

/** The card draws no point smaller than a pixel: from afar, all of a fire's sparks would add up to white. */
const PART_OF_PIXEL: ShaderPatch = {
  name: 'part-de-pixel',
  vertex: {
    declare: 'varying float vPart;',
    after: { logdepthbuf_vertex: 'vPart = min(1.0, gl_PointSize * gl_PointSize);' },
  },
  fragment: {
    declare: 'varying float vPart;',
    after: { color_fragment: 'diffuseColor.a *= vPart;' },
  },
}

export function emberMaterial(parameters: PointsMaterialParameters): PointsMaterial {
  // Fog would blend each spark towards the fog's colour, and additive blending would then add that
  // colour to the image. The caller's parameters are spread last, so they win over these.
  const glowing = { transparent: true, blending: AdditiveBlending, depthWrite: false, fog: false }
  return addPatch(new PointsMaterial({ ...glowing, ...parameters }), PART_OF_PIXEL)
}

/**
 * One simulation per world, kept on the world itself, so that every fire joins the same list and
 * the animation is registered once.
 */
export function emberSimulation(world: MapWorld): EmberSimulation {
  if (world._braises) return world._braises
  let gpu: GpuEmbers | null = null
  const sim: EmberSimulation = {
    mode: 'attente',
    feux: [],
    actif: () => sim.mode === 'gpu',
    ajouter(fire) {
      sim.feux.push(fire)
      hookRenderer(fire.points)
    },
  }
  const moveToCard = () => {
    // The buffers are filled from the fires listed at this moment; one pushed later has no place
    // in them.
    gpu = new GpuEmbers(sim.feux)
  }
  world.anims.push((_elapsed, step) => {
    // An empty list stops here, before the buffers are built from it.
    if (step > 0 && sim.feux.length && chooseMode(sim, PROGRAMS, moveToCard))
      gpu?.step(Math.min(step, MAX_STEP))
  })
  world._braises = sim
  return sim
}

/** One fire's step on the processor, down to its points; `random` is the fire's own generator. */
export function stepEmbers(fire: EmberFire, step: number, random: Generator): void {
  const dt = Math.min(step, MAX_STEP)
  // Written this way round, the test also turns away NaN, which would otherwise stay in the
  // positions for good.
  if (!(dt > 0)) return
  const { position, color } = fire.points.geometry.attributes
  const wind = WIND_UNIFORMS.uWind.value
  for (let i = 0; i < fire.life.length; i++) {
    const ember = fire.life[i]
    const { p, v } = ember
    ember.t += dt
    // Comes before the motion, so a reborn ember already moves and glows in this step.
    if (ember.t > ember.life) rekindle(ember, fire, random)
    v.y *= 1 - 0.25 * dt
    // Wind and sway shift the position without entering the velocity, so they don't build up. The
    // index sets neighbours out of phase, and the wind's y blows along z.
    p.x += (v.x + 2.4 * wind.x + 0.6 * Math.sin(5 * ember.t + i)) * dt
    p.y += v.y * dt
    p.z += (v.z + 2.4 * wind.y + 0.6 * Math.cos(4 * ember.t + i)) * dt
    const glow = Math.max(0, 1 - ember.t / ember.life) ** 1.3
    position.setXYZ(i, p.x, p.y, p.z)
    // Green fades faster than red, so embers redden as they die: at half life glow is about 0.41,
    // giving 0.41, 0.23 and 0.07.
    color.setXYZ(i, glow, glow * (0.45 + 0.3 * glow), 0.18 * glow)
  }
  position.needsUpdate = color.needsUpdate = true
}

/**
 * Draws seven numbers in the order that RISE numbers them; reordering them changes what a seeded
 * generator yields.
 */
function rekindle(ember: Ember, { base, r, h }: EmberFire, random: Generator): void {
  ember.t = 0
  ember.life = 2 + 2.8 * random()
  const angle = TAU * random()
  // Uniform in distance rather than in area, so embers start denser towards the middle.
  const out = 0.8 * r * random()
  ember.p.set(Math.cos(angle) * out, 0.3 + 0.3 * h * random(), Math.sin(angle) * out).add(base)
  ember.v.set((random() - 0.5) * 1.2, h * (0.3 + 0.45 * random()), (random() - 0.5) * 1.2)
}

/**
 * The same step as `stepEmbers`, whose constants must stay equal to these. Vertex, rekindling
 * count and draw number pick each random value, so no generator state is stored and each rebirth
 * differs.
 */
const RISE = registerProgram(
  'braises-pas',
  /* glsl */ `
in vec4 aS0; // position, age
in vec4 aS1; // velocity, life
in float aN; // times rekindled
in vec4 aF; // the hearth and its radius
in vec2 aG; // height of the flames, place among its fire's embers
uniform float uDt;
uniform vec2 uVent;
out vec4 oS0, oS1;
out float oN;

${RND_GLSL}
float draw(uint n) {
  return rnd(uint(gl_VertexID), uint(oN), n);
}

void main() {
  vec3 p = aS0.xyz, v = aS1.xyz;
  float age = aS0.w + uDt, life = aS1.w, h = aG.x;
  oN = aN;
  if (age > life) {
    oN += 1.0;
    age = 0.0;
    life = 2.0 + 2.8 * draw(1u);
    float angle = 6.2831853 * draw(2u), away = 0.8 * aF.w * draw(3u);
    p = aF.xyz + vec3(cos(angle) * away, 0.3 + 0.3 * h * draw(4u), sin(angle) * away);
    v = vec3((draw(5u) - 0.5) * 1.2, h * (0.3 + 0.45 * draw(6u)), (draw(7u) - 0.5) * 1.2);
  }
  v.y *= 1.0 - 0.25 * uDt;
  vec2 drift = 2.4 * uVent + 0.6 * vec2(sin(5.0 * age + aG.y), cos(4.0 * age + aG.y));
  oS0 = vec4(p + (v + vec3(drift.x, 0.0, drift.y)) * uDt, age);
  oS1 = vec4(v, life);
}`,
  ['oS0', 'oS1', 'oN'],
  ['aS0', 'aS1', 'aN', 'aF', 'aG'],
)

const SHOW = registerProgram(
  'braises',
  /* glsl */ `
in vec4 aS0, aS1;
out vec3 oPos, oCol;

void main() {
  float glow = pow(max(0.0, 1.0 - aS0.w / aS1.w), 1.3);
  oPos = aS0.xyz;
  oCol = glow * vec3(1.0, 0.45 + 0.3 * glow, 0.18);
}`,
  ['oPos', 'oCol'],
  ['aS0', 'aS1'],
  true,
)

const PROGRAMS = [RISE, SHOW]

/** Takes the embers over in mid-flight. */
class GpuEmbers {
  private readonly drawn: GpuBufferAttribute[]
  /** By the state that they read. */
  private readonly passes: GpuPass[][]
  /**
   * Both passes hold this very object, so `step` changes it in place.
   */
  private readonly u = { uDt: 0, uVent: [0, 0] }
  /**
   * Index of the state holding the latest embers.
   */
  private current = 0

  constructor(fires: EmberFire[]) {
    const states = stateBuffers(fires.flatMap(f => f.life.flatMap(e => [...e.p, e.t, ...e.v, e.life, 0])))
    // Repeated for each ember, in the order of the states, so that one vertex index fits both
    // buffers.
    const hearths = constantBuffer(fires.flatMap(f => f.life.flatMap((_, i) => [...f.base, f.r, f.h, i])))
    const geometries = fires.map(({ points }) => {
      points.userData.calculGPU = 'escarbilles'
      // Positions now change only on the card, so bounds computed here would go stale and culling
      // could hide a visible fire.
      points.geometry.boundingSphere = new Sphere(new Vector3(), Number.POSITIVE_INFINITY)
      points.geometry.boundingBox = points.geometry.boundingSphere.getBoundingBox(new Box3())
      return points.geometry
    })
    this.drawn = shareAttributes(geometries, ['position', 'color'])
    const n = this.drawn[0].count
    // Each side reads one state and writes the other, as a buffer can't be both source and target
    // of a pass.
    this.passes = states.map((from, side) => {
      const to = states[1 - side]
      const old = createVertexArray([...interleaved(from, STATE), ...interleaved(hearths, [4, 2])])
      // Reads the state just written, so RISE must run first. The slice drops the count, which
      // SHOW doesn't take.
      const risen = createVertexArray(interleaved(to, STATE).slice(0, 2))
      return [
        { p: RISE, vao: old, n, sorties: [to], u: this.u },
        { p: SHOW, vao: risen, n, sorties: this.drawn.map(({ buffer }) => buffer) },
      ]
    })
  }

  step(dt: number): void {
    this.u.uDt = dt
    WIND_UNIFORMS.uWind.value.toArray(this.u.uVent)
    // When the passes don't run, the index stays, and the next step starts from the same state.
    if (!runPasses(this.passes[this.current])) return
    this.current = 1 - this.current
    for (const attribute of this.drawn) attribute.needsUpdate = true
  }
}
