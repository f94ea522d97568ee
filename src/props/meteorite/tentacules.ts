// What writhes out of the meteorite's notches and crawls over the ground. The processor and the graphics card
// shape it by the same rules.
import { BufferAttribute, BufferGeometry, Color, Matrix3, type Matrix4, Mesh, Vector3 } from 'three'
import { LIGAMENT_COLORS, ligamentMaterial } from '../../effects/ligament'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { UP } from '../../shared/space'
import {
  bindGpuAttribute,
  chooseMode,
  createBuffer,
  createVertexArray,
  type GpuSimulation,
  gpuReady,
  hookRenderer,
  type ProgramPass,
  RELIEF_GLSL,
  registerProgram,
  runPasses,
  terrainReliefTexture,
} from '../../world/render/gpu'
import type { MapWorld, ModelInfo } from '../../world/types'

const NODES = 10
const SIDES = 4
const VERTICES = NODES * SIDES
/**
 * The index of the tip, and also the number of segments: ten nodes make nine steps of len / 9.
 */
const LAST = NODES - 1
/** From root to tip, and the part of the length at which each is reached. */
const TENTACLE_COLORS = [
  [LIGAMENT_COLORS.dark, 0],
  [LIGAMENT_COLORS.red, 0.4],
  [LIGAMENT_COLORS.mid, 0.8],
  [LIGAMENT_COLORS.tip, 1],
] as const

/** Thick ones and thin ones. Pairs are a least value and what a draw may add to it. */
// biome-ignore format: a kind a row
const KINDS = [
  { count: [2, 2], spread: 0.45, len: [0.5, 1.7], r0: [0.04, 0.045], w: [0.5, 0.9], curl: [0.5, 1.3], amp: 1 },
  { count: [4, 3], spread: 0.7, len: [1.5, 1.9], r0: [0.008, 0.009], w: [1.2, 1.2], curl: [0.7, 1.4], amp: 1.7 },
] as const

type Notch = NonNullable<ModelInfo['notches']>[number]

/**
 * One tentacle's fixed traits, in world units. Those of one notch share the same `dir`, `e1` and
 * `e2` objects, so these must not be changed in place.
 */
interface Tentacle {
  base: Vector3
  /** Out of the notch, and two directions across that. */
  dir: Vector3
  e1: Vector3
  e2: Vector3
  len: number
  r0: number
  ph: number
  /** Speed of its writhing. */
  w: number
  curl: number
  amp: number
}

/**
 * The same sums as `bend` and `wrap`, so a change to one side must be made on the other. Each
 * vertex walks the centre line anew from the root to one ring beyond its own, because its tangent
 * needs both neighbours. A vertex of ring 4 stops at node 5, keeping node 3 in `before` and node 4
 * in `here`; at the tip the walk ends on the tip itself.
 */
const TENTACLE_PROGRAM = registerProgram(
  'tentacules',
  /* glsl */ `${RELIEF_GLSL}
in vec4 aB; // base, length
in vec4 aD; // direction, radius
in vec4 aE1; // across, phase
in vec4 aE2; // across, speed
in vec2 aC; // curl, amplitude
out vec3 oPos;
uniform float uT;

void main() {
  int ring = gl_VertexID / ${SIDES};
  vec3 node = aB.xyz;
  vec3 before = node;
  vec3 here = node;
  for (int q = 1; q <= min(${LAST}, ring + 1); q++) {
    float u = float(q) / ${LAST}.0;
    float c = u * aC.x;
    float s1 = sin(1.7 * aE2.w * uT + 5.0 * u + aE1.w) * 0.9 * u * aC.y;
    float s2 = cos(1.1 * aE2.w * uT + 4.0 * u + 1.3 * aE1.w) * 0.7 * u * aC.y;
    node += normalize(aD.xyz * cos(c) - vec3(0.0, 0.8 * sin(c), 0.0) + aE1.xyz * s1 + aE2.xyz * s2) * aB.w / ${LAST}.0;
    node.y = max(node.y, relief(node.xz) + 0.6 * aD.w);
    if (q == ring - 1) before = node;
    if (q == ring) here = node;
  }
  vec3 tangent = normalize(node - before);
  vec3 n1 = cross(tangent, aE2.xyz);
  n1 = dot(n1, n1) < 1e-6 ? aE1.xyz : normalize(n1);
  float angle = float(gl_VertexID % ${SIDES}) * 1.570796327;
  oPos = here + (n1 * cos(angle) + cross(tangent, n1) * sin(angle)) * aD.w * (1.0 - 0.88 * float(ring) / ${LAST}.0);
}`,
  ['oPos'],
  ['aB', 'aD', 'aE1', 'aE2', 'aC'],
)
const PROGRAMS = [TENTACLE_PROGRAM]

/**
 * Scratch shared by every tentacle: `bend` fills `_nodes` and `wrap` reads them before the next
 * tentacle overwrites them.
 */
const _nodes = Array.from({ length: NODES }, () => new Vector3())
const _way = new Vector3()
const _n1 = new Vector3()
const _n2 = new Vector3()

/** Adds them to the world; answers their update, which takes the world's time. */
export function meteorTentacles(
  world: MapWorld,
  notches: readonly Notch[],
  placement: Matrix4,
  scale: number,
  seed: number,
): (t: number) => void {
  // One generator serves all notches in turn, so an added or moved draw changes every tentacle
  // after it.
  const random = rng(seed)
  const tentacles = notches.flatMap(notch => sprout(notch, placement, scale, random))
  const mesh = hookRenderer(new Mesh(tubes(tentacles.length), ligamentMaterial()))
  const position = mesh.geometry.attributes.position as BufferAttribute
  const simulation: GpuSimulation = { mode: 'attente' }
  const passes: ProgramPass[] = []

  // Writes through the attribute taken above, and hands back its array for `essai`.
  const onProcessor = (t: number) => {
    for (let i = 0; i < tentacles.length; i++) {
      bend(world, tentacles[i], t)
      wrap(tentacles[i], position, i * VERTICES)
    }
    position.needsUpdate = true
    return position.array
  }
  // The output buffer starts from the processor's last positions, so `onProcessor` must have run
  // before.
  const toCard = () => {
    const pass = cardPass(world, tentacles, createBuffer(position.array))
    bindGpuAttribute(mesh.geometry, 'position', pass.sorties[0], 3, 4 * scale)
    mesh.userData.calculGPU = 'tentacules'
    passes.push(pass)
  }

  // Gives the mesh a shape before its first update.
  onProcessor(0)
  mesh.name = 'tentacules'
  // Bounds worked out once from the vertices would not follow the writhing, and the mesh could
  // vanish while in view.
  mesh.frustumCulled = false
  mesh.userData.noPick = true
  mesh.userData.essai = { cpu: onProcessor, tampon: () => passes[0]?.sorties[0] }
  world.group.add(mesh)

  return t => {
    // Without a relief texture the shader could not keep the tentacles above ground, so the
    // processor takes over. This must come before `chooseMode`, since `cardPass` counts on the
    // texture being there.
    if (simulation.mode === 'attente' && gpuReady() && !terrainReliefTexture(world)) simulation.mode = 'cpu'
    if (chooseMode(simulation, PROGRAMS, toCard)) {
      passes[0].u!.uT = t
      runPasses(passes)
      mesh.geometry.attributes.position.needsUpdate = true
    } else onProcessor(t)
  }
}

function sprout({ p, n, r }: Notch, placement: Matrix4, scale: number, random: Generator): Tentacle[] {
  const mouth = new Vector3(...p).applyMatrix4(placement)
  // The normal matrix keeps the direction square to the notch's surface even under an uneven
  // scale.
  const dir = new Vector3(...n).applyNormalMatrix(new Matrix3().getNormalMatrix(placement))
  const e1 = dir.clone().cross(UP).normalize()
  const e2 = e1.clone().cross(dir)
  // The count is rounded down: [2, 2] gives 2 or 3 thick tentacles and [4, 3] gives 4 to 6 thin
  // ones.
  const draw = ([least, more]: readonly [number, number]) => least + random() * more
  return KINDS.flatMap(kind =>
    Array.from({ length: Math.floor(draw(kind.count)) }, () => {
      // The square root spreads the roots evenly over the disc. A draw of 0.25 gives half the
      // radius, which holds a quarter of the area; without it they would crowd the centre.
      const [angle, spread] = [random() * TAU, kind.spread * r * scale * Math.sqrt(random())]
      return {
        base: mouth
          .clone()
          .addScaledVector(e1, Math.cos(angle) * spread)
          .addScaledVector(e2, Math.sin(angle) * spread),
        dir,
        e1,
        e2,
        len: draw(kind.len) * scale * 0.55,
        r0: draw(kind.r0) * scale,
        ph: random() * 10,
        w: draw(kind.w),
        curl: draw(kind.curl),
        amp: kind.amp,
      }
    }),
  )
}

/**
 * Finds the first stop at or beyond `u` and blends from the one before. Ring 4 has u = 0.444, so
 * it lies 0.11 of the way from red to mid. The least index of 1 gives u = 0 a stop before it.
 */
function colorAt(u: number): Color {
  const next = Math.max(
    1,
    TENTACLE_COLORS.findIndex(([, at]) => u <= at),
  )
  const [[from, u0], [to, u1]] = [TENTACLE_COLORS[next - 1], TENTACLE_COLORS[next]]
  return new Color(from).lerp(to, (u - u0) / (u1 - u0))
}

/** Everything of their mesh but where its vertices are. */
function tubes(count: number): BufferGeometry {
  const ringColors = Array.from({ length: NODES }, (_, ring) => colorAt(ring / LAST))
  const colors = new Float32Array(count * VERTICES * 3)
  const index: number[] = []
  for (let v = 0; v < count * VERTICES; v++) {
    const ring = Math.floor(v / SIDES) % NODES
    // The next corner round the same ring, the last one wrapping to the first: vertex 7 is
    // followed by 4.
    const next = v - (v % SIDES) + ((v + 1) % SIDES)
    ringColors[ring].toArray(colors, 3 * v)
    // The last ring starts no faces, else the tip would be joined to the root of the next
    // tentacle.
    if (ring < LAST) index.push(v, v + SIDES, next, next, v + SIDES, next + SIDES)
  }
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array(colors.length), 3))
    .setAttribute('color', new BufferAttribute(colors, 3))
    .setIndex(index)
}

/** Its centre line into `_nodes`: it curls down as it grows, sways, and never goes under the ground. */
function bend(
  { heightAt }: MapWorld,
  { base, dir, e1, e2, len, r0, ph, w, curl, amp }: Tentacle,
  t: number,
): void {
  _nodes[0].copy(base)
  for (let q = 1; q < NODES; q++) {
    // Sway is multiplied by `u`, so the root holds still and the tip moves most. With a curl of
    // 1.8 the tip's heading has cos = −0.23 along `dir` and −0.78 in height: it turns down and
    // slightly back.
    const u = q / LAST
    _way
      .copy(dir)
      .multiplyScalar(Math.cos(u * curl))
      .addScaledVector(e1, Math.sin(1.7 * w * t + 5 * u + ph) * 0.9 * u * amp)
      .addScaledVector(e2, Math.cos(1.1 * w * t + 4 * u + 1.3 * ph) * 0.7 * u * amp)
    _way.y -= 0.8 * Math.sin(u * curl)
    const node = _nodes[q].copy(_nodes[q - 1]).addScaledVector(_way.normalize(), len / LAST)
    // The next node starts from the lifted one, so the rest creeps along the ground. Near the root
    // the radius exceeds 0.6 of `r0` and the tube sinks in a little; nearer the tip it is thinner
    // and lies clear.
    node.y = Math.max(node.y, heightAt(node.x, node.z) + 0.6 * r0)
  }
}

/** A ring of vertices round each of `_nodes`. */
function wrap({ e1, e2, r0 }: Tentacle, position: BufferAttribute, first: number): void {
  for (let i = 0; i < NODES; i++) {
    const tangent = _way.subVectors(_nodes[Math.min(LAST, i + 1)], _nodes[Math.max(0, i - 1)]).normalize()
    // A tangent along `e2` gives no cross product to build on, so `e1` stands in.
    if (_n1.crossVectors(tangent, e2).lengthSq() < 1e-6) _n1.copy(e1)
    _n2.crossVectors(tangent, _n1.normalize())
    // Tapers to 12% of `r0` at the tip.
    const radius = r0 * (1 - (0.88 * i) / LAST)
    for (let j = 0; j < SIDES; j++) {
      // Corners go +n1, +n2, −n1, −n2, the order that the faces and the shader's angles expect.
      // `_way` held the tangent until here, so `_n2` has to be ready before this loop.
      const { x, y, z } = _way.copy(_nodes[i]).addScaledVector(j % 2 ? _n2 : _n1, j < 2 ? radius : -radius)
      position.setXYZ(first + i * SIDES + j, x, y, z)
    }
  }
}

function cardPass(world: MapWorld, tentacles: readonly Tentacle[], output: WebGLBuffer): ProgramPass {
  // Eighteen numbers a tentacle, in the order of the shader's inputs: four groups of four, then
  // curl and amplitude. That is 72 bytes, with the groups starting at 0, 16, 32, 48 and 64.
  const records = tentacles.flatMap(o => [
    ...o.base,
    o.len,
    ...o.dir,
    o.r0,
    ...o.e1,
    o.ph,
    ...o.e2,
    o.w,
    o.curl,
    o.amp,
  ])
  const b = createBuffer(new Float32Array(records))
  const vao = createVertexArray([4, 4, 4, 4, 2].map((n, k) => ({ b, n, pas: 72, dec: 16 * k, div: 1 })))
  const { tex, g } = terrainReliefTexture(world)!
  const u = { uT: 0, uRel: { tex, unite: 0 }, uRelG: g }
  return { p: TENTACLE_PROGRAM, vao, n: VERTICES, inst: tentacles.length, sorties: [output], u }
}
