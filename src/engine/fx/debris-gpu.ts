// The flight of debris on the graphics card: the same steps as on the processor, over buffers that are drawn
// straight away. A burst writes its new chunks and sparks; nothing is ever read back.
import { Box3, Color, type InstancedMesh, type LineSegments, Sphere } from 'three'
import {
  bindGpuAttribute,
  createBuffer,
  createVertexArray,
  GpuBufferAttribute,
  type GpuPass,
  type GpuProgram,
  registerProgram,
  runPasses,
  writeBuffer,
} from '../../world/render/gpu'
import type { Chunk, Spark } from './debris-types'

export const EMBER = new Color('#ff7a26')
/** Time for the passes that write the last, empty state. */
const TAIL = 0.05
/**
 * Added for new sparks in place of each one's own life. With `TAIL` on top it has to cover the
 * longest life a spark can have, or the passes stop while it still flies.
 */
const SPARK_TAIL = 0.55

const glsl = (x: number) => x.toFixed(6)

/**
 * Moves a chunk by gravity, then drag, then its new velocity. The floor is the plane under it plus
 * half its height: with height 0, slope 0.5, 1 along x and a chunk 0.1 high it lies at 0.55. There
 * a fall faster than 1.2 bounces, -4 becoming 1.2 upwards with the sideways speed halved; a slower
 * or fluttering chunk comes to rest. Resting chunks still lose life, so they disappear in time
 * too.
 */
const STEP_CHUNKS = /* glsl */ `
in vec4 aS0; in vec4 aS1; in vec4 aS2;
in vec4 aA0; in vec4 aA1; in vec4 aA2; in vec4 aA3; in vec4 aA4;
uniform float uDt;
out vec4 oS0; out vec4 oS1; out vec4 oS2; out vec3 oCol;
void main() {
  vec3 p = aS0.xyz; float ang = aS0.w;
  vec3 v = aS1.xyz; float spin = aS1.w;
  float life = aS2.x; float rest = aS2.y;
  if (life > 0.0) {
    life -= uDt;
    if (rest < 0.5) {
      bool flutter = aA0.w > 0.5;
      v.y -= aA2.x * uDt;
      v *= exp(-aA2.y * uDt);
      if (flutter) {
        v.x += sin(life * 7.0 + aA2.z) * 1.2 * uDt;
        v.z += cos(life * 6.0 + aA2.z) * 1.2 * uDt;
      }
      p += v * uDt;
      ang += spin * uDt;
      float sol = aA3.x + aA3.y * (p.x - aA3.w) + aA3.z * (p.z - aA4.x) + 0.5 * aA1.y;
      if (p.y < sol) {
        p.y = sol;
        if (v.y < -1.2 && !flutter) { v *= vec3(0.5, -0.3, 0.5); spin *= 0.5; }
        else { rest = 1.0; v = vec3(0.0); }
      }
    }
  }
  oS0 = vec4(p, ang);
  oS1 = vec4(v, spin);
  oS2 = vec4(life, rest, 0.0, 0.0);
  oCol = aA1.w > 0.5
    ? vec3(${EMBER.toArray().map(glsl).join(', ')}) * clamp(life * 1.6, 0.15, 2.2)
    : aA4.yzw;
}`

/**
 * Turns axis and angle into a quaternion and writes the columns of the instance matrix, so the
 * axis must have length 1. The size shrinks over the last 0.6 of life, 0.3 giving half; at 0 the
 * matrix flattens to a point and an empty slot shows nothing.
 */
const PLACE_CHUNKS = /* glsl */ `
in vec4 aS0; in vec4 aS2; in vec4 aA0; in vec4 aA1;
out vec4 oM0; out vec4 oM1; out vec4 oM2; out vec4 oM3;
void main() {
  vec4 q = vec4(aA0.xyz * sin(0.5 * aS0.w), cos(0.5 * aS0.w));
  vec3 s = aA1.xyz * clamp(aS2.x / 0.6, 0.0, 1.0);
  vec3 d = q.xyz + q.xyz;
  vec3 xx = q.x * d; vec3 w = q.w * d;
  float yy = q.y * d.y; float yz = q.y * d.z; float zz = q.z * d.z;
  oM0 = vec4(1.0 - yy - zz, xx.y + w.z, xx.z - w.y, 0.0) * s.x;
  oM1 = vec4(xx.y - w.z, 1.0 - xx.x - zz, yz + w.x, 0.0) * s.y;
  oM2 = vec4(xx.z + w.y, yz - w.x, 1.0 - xx.x - yy, 0.0) * s.z;
  oM3 = vec4(aS0.xyz, 1.0);
}`

/**
 * A spark with no life left keeps its place and gets life -1, by which `DRAW_SPARKS` blackens it.
 * The step in which life runs out may end just below 0, so one more pass is needed.
 */
const STEP_SPARKS = /* glsl */ `
in vec4 aS0; in vec4 aS1;
uniform float uDt;
out vec4 oS0; out vec4 oS1;
void main() {
  vec3 p = aS0.xyz; vec3 v = aS1.xyz; float life = -1.0;
  if (aS0.w > 0.0) {
    life = aS0.w - uDt;
    v.y -= 6.0 * uDt;
    v *= exp(-1.5 * uDt);
    p += v * uDt;
  }
  oS0 = vec4(p, life);
  oS1 = vec4(v, aS1.w);
}`

/**
 * Writes both ends of a line: vertex 0 is the head, and vertex 1 lies 0.025 seconds of flight
 * behind it, 0.1 at a speed of 4. The lower bound on `aS1.w` prevents a division by zero.
 */
const DRAW_SPARKS = /* glsl */ `
in vec4 aS0; in vec4 aS1;
out vec3 oPos; out vec3 oCol;
void main() {
  float k = max(0.0, aS0.w / max(aS1.w, 1e-4));
  bool tete = gl_VertexID == 0;
  oPos = tete ? aS0.xyz : aS0.xyz - aS1.xyz * 0.025;
  oCol = tete ? vec3(k + 0.2, 0.75 * k * k + 0.1, 0.3 * k * k * k) : vec3(0.6 * k, 0.25 * k * k, 0.0);
  if (aS0.w < -0.5) oCol = vec3(0.0);
}`

export interface DebrisPrograms {
  all: GpuProgram[]
  stepChunks: GpuProgram
  placeChunks: GpuProgram
  stepSparks: GpuProgram
  drawSparks: GpuProgram
}

/**
 * The order of the names counts: `flyChunks` and `flySparks` list their buffers in the same order,
 * outputs and inputs alike, so a change here must be made there too.
 */
export function registerDebrisPrograms(): DebrisPrograms {
  const stepChunks = registerProgram(
    'eclats-pas',
    STEP_CHUNKS,
    ['oS0', 'oS1', 'oS2', 'oCol'],
    ['aS0', 'aS1', 'aS2', 'aA0', 'aA1', 'aA2', 'aA3', 'aA4'],
    true,
  )
  const placeChunks = registerProgram(
    'eclats-matrices',
    PLACE_CHUNKS,
    ['oM0', 'oM1', 'oM2', 'oM3'],
    ['aS0', 'aS2', 'aA0', 'aA1'],
  )
  const stepSparks = registerProgram('etincelles-pas', STEP_SPARKS, ['oS0', 'oS1'], ['aS0', 'aS1'], true)
  const drawSparks = registerProgram('etincelles', DRAW_SPARKS, ['oPos', 'oCol'], ['aS0', 'aS1'], true)
  return {
    all: [stepChunks, placeChunks, stepSparks, drawSparks],
    stepChunks,
    placeChunks,
    stepSparks,
    drawSparks,
  }
}

/** Where chunks come to rest: the ground round a burst, as a plane. */
export interface GroundPlane {
  height: number
  slopeX: number
  slopeZ: number
  x: number
  z: number
}

/** One value of a pool: its floats on the processor, and the buffers that take them. */
interface Column {
  data: Float32Array
  floats: number
  buffers: WebGLBuffer[]
}

/** Two sets of buffers: a pass reads one and writes the other. */
const twice = (data: Float32Array, floats = 4): Column => ({
  data,
  floats,
  buffers: [createBuffer(data), createBuffer(data)],
})

const FIXED = 20

/**
 * Keeps the flight in pairs of buffers: `update` runs passes that read the current set and write
 * the other, then swaps them. New debris is packed into arrays on the processor and goes up to the
 * current set. Those arrays know a slot only as it was at its start, so uploading more than the
 * new slots would throw flying debris back.
 */
export class DebrisGpu {
  private time = 0
  /**
   * On the clock of `time`: once this and `TAIL` have gone by, nothing moves and the passes are
   * skipped.
   */
  private chunksEnd = 0
  private sparksEnd = 0
  private chunkSet = 0
  private sparkSet = 0
  private readonly uniforms = { uDt: 0 }
  private readonly chunkState: Column[]
  private readonly fixed: Column
  private readonly sparkState: Column[]
  private readonly chunkPasses: GpuPass[][]
  private readonly sparkPasses: GpuPass[][]
  private readonly chunkOutputs: GpuBufferAttribute[]
  private readonly sparkOutputs: GpuBufferAttribute[]

  /** Takes over what flies already. */
  constructor(
    programs: DebrisPrograms,
    private readonly chunks: readonly Chunk[],
    private readonly sparks: readonly Spark[],
    private readonly mesh: InstancedMesh,
    lines: LineSegments,
    ground: (x: number, y: number, z: number) => number,
  ) {
    const n = chunks.length
    const [s0, s1, s2] = [0, 1, 2].map(() => new Float32Array(4 * n))
    const fixed = new Float32Array(FIXED * n)
    // `packChunk` writes through these fields, so they need their arrays before there are buffers;
    // the buffers are made once the arrays are full.
    this.chunkState = [s0, s1, s2].map(data => ({ data, floats: 4, buffers: [] }))
    this.fixed = { data: fixed, floats: FIXED, buffers: [] }
    const plane: GroundPlane = { height: 0, slopeX: 0, slopeZ: 0, x: 0, z: 0 }
    let longest = 0
    chunks.forEach((chunk, i) => {
      const { x, y, z } = chunk.p
      // Dead chunks need no floor, which spares the call. The others land on a level plane, since
      // the slopes stay 0 here.
      const height = chunk.life > 0 ? ground(x, y, z) : 0
      this.packChunk(i, Object.assign(plane, { height, x, z }))
      longest = Math.max(longest, chunk.life)
    })
    this.chunkState = [s0, s1, s2].map(data => twice(data))
    this.fixed.buffers = [createBuffer(fixed, false)]
    this.chunksEnd = Math.max(0.1, longest + TAIL)

    const m = sparks.length
    this.sparkState = [0, 1].map(() => ({ data: new Float32Array(4 * m), floats: 4, buffers: [] }))
    longest = 0
    sparks.forEach((spark, i) => {
      this.packSpark(i)
      longest = Math.max(longest, spark.life)
    })
    this.sparkState = this.sparkState.map(({ data }) => twice(data))
    this.sparksEnd = Math.max(0.1, longest + TAIL)

    const matrices = createBuffer(mesh.instanceMatrix.array)
    const colours = createBuffer(mesh.instanceColor!.array)
    const heads = createBuffer(lines.geometry.getAttribute('position').array)
    const glow = createBuffer(lines.geometry.getAttribute('color').array)
    // Has to come after the state buffers are made, because the passes hold on to them. List 0
    // reads set 0 and writes set 1, list 1 the reverse.
    this.chunkPasses = [0, 1].map(set => this.flyChunks(programs, set, matrices, colours))
    this.sparkPasses = [0, 1].map(set => this.flySparks(programs, set, heads, glow))

    // The renderer lets go of its own buffers while the mesh still names them.
    mesh.dispose()
    mesh.geometry.dispose()
    const mirror = (buffer: WebGLBuffer, size: number, array: ArrayLike<number>) =>
      new GpuBufferAttribute(buffer, size, array as Float32Array, true)
    const matrix = mirror(matrices, 16, mesh.instanceMatrix.array)
    const colour = mirror(colours, 3, mesh.instanceColor!.array)
    mesh.instanceMatrix = matrix as unknown as InstancedMesh['instanceMatrix']
    mesh.instanceColor = colour as unknown as InstancedMesh['instanceColor']
    this.chunkOutputs = [matrix, colour]
    // The positions on the processor no longer follow the sparks, so bounds worked out from them
    // could cull lines that are in view. Infinite ones always pass.
    lines.geometry.boundingSphere = new Sphere(undefined, Number.POSITIVE_INFINITY)
    lines.geometry.boundingBox = new Box3().setFromArray([-1, -1, -1, 1, 1, 1].map(s => s * Number.MAX_VALUE))
    this.sparkOutputs = [
      bindGpuAttribute(lines.geometry, 'position', heads, 3),
      bindGpuAttribute(lines.geometry, 'color', glow, 3),
    ]
    mesh.userData.calculGPU = lines.userData.calculGPU = 'impacts'
  }

  /** Chunks that a burst has just put into these slots. */
  addChunks(first: number, count: number, plane: GroundPlane): void {
    const size = this.chunks.length
    for (let k = 0; k < count; k++) {
      const slot = (first + k) % size
      this.packChunk(slot, plane)
      this.chunksEnd = Math.max(this.chunksEnd, this.time + this.chunks[slot].life + TAIL)
    }
    // The other set needs nothing, since the next pass overwrites all of it.
    for (const column of this.chunkState) write(column, this.chunkSet, first, count, size)
    write(this.fixed, 0, first, count, size)
  }

  addSparks(first: number, count: number): void {
    const size = this.sparks.length
    for (let k = 0; k < count; k++) this.packSpark((first + k) % size)
    for (const column of this.sparkState) write(column, this.sparkSet, first, count, size)
    this.sparksEnd = Math.max(this.sparksEnd, this.time + SPARK_TAIL)
  }

  update(step: number): void {
    this.time += step
    this.uniforms.uDt = step
    if (this.time <= this.chunksEnd + TAIL && runPasses(this.chunkPasses[this.chunkSet])) {
      this.chunkSet = 1 - this.chunkSet
      for (const output of this.chunkOutputs) output.needsUpdate = true
    }
    if (this.time <= this.sparksEnd + TAIL && runPasses(this.sparkPasses[this.sparkSet])) {
      this.sparkSet = 1 - this.sparkSet
      for (const output of this.sparkOutputs) output.needsUpdate = true
    }
  }

  clear(): void {
    // The life of chunks is in their third column, that of sparks in their first. Both sets are
    // emptied, so no old life is left in either.
    for (const { data, buffers } of [this.chunkState[2], this.sparkState[0]]) {
      data.fill(0)
      for (const buffer of buffers) writeBuffer(buffer, data)
    }
    // The passes still run for `TAIL` after this: at a step of 1/60 the emptied state reaches the
    // matrices and the line colours before they stop.
    this.chunksEnd = this.sparksEnd = this.time
  }

  private packChunk(slot: number, plane: GroundPlane): void {
    const { p, v, s, axis, ang, spin, life, rest, ember, K } = this.chunks[slot]
    const [s0, s1, s2] = this.chunkState
    s0.data.set([p.x, p.y, p.z, ang], 4 * slot)
    s1.data.set([v.x, v.y, v.z, spin], 4 * slot)
    s2.data.set([life, rest ? 1 : 0, 0, 0], 4 * slot)
    // The colour comes from the mesh's own array, so it has to be there before the chunk is
    // packed.
    const colours = this.mesh.instanceColor!.array
    const at = FIXED * slot
    this.fixed.data.set([axis.x, axis.y, axis.z, K.flutter ? 1 : 0, s.x, s.y, s.z, ember ? 1 : 0], at)
    // The slot number serves as the phase of the flutter, so neighbours don't sway in step.
    this.fixed.data.set([K.g, K.drag, slot, 0, plane.height, plane.slopeX, plane.slopeZ, plane.x], at + 8)
    this.fixed.data.set([plane.z, colours[3 * slot], colours[3 * slot + 1], colours[3 * slot + 2]], at + 16)
  }

  private packSpark(slot: number): void {
    const { p, v, life, max } = this.sparks[slot]
    const [s0, s1] = this.sparkState
    s0.data.set([p.x, p.y, p.z, life > 0 ? life : -1], 4 * slot)
    s1.data.set([v.x, v.y, v.z, max], 4 * slot)
  }

  private flyChunks(
    { stepChunks, placeChunks }: DebrisPrograms,
    from: number,
    matrices: WebGLBuffer,
    colours: WebGLBuffer,
  ): GpuPass[] {
    const to = 1 - from
    const n = this.chunks.length
    const state = (set: number) => this.chunkState.map(({ buffers }) => ({ b: buffers[set], n: 4 }))
    // One buffer read at five offsets, with 80 bytes from slot to slot: `aA3` starts at byte 48,
    // which is float 12.
    const fixed = [0, 1, 2, 3, 4].map(i => ({ b: this.fixed.buffers[0], n: 4, pas: 4 * FIXED, dec: 16 * i }))
    // Places come from the state just written, so their pass has to follow the step, or chunks
    // would be drawn a step behind.
    const [s0, , s2] = state(to)
    return [
      {
        p: stepChunks,
        vao: createVertexArray([...state(from), ...fixed]),
        n,
        sorties: [...this.chunkState.map(({ buffers }) => buffers[to]), colours],
        u: this.uniforms,
      },
      {
        p: placeChunks,
        vao: createVertexArray([s0, s2, fixed[0], fixed[1]]),
        n,
        sorties: [matrices],
      },
    ]
  }

  private flySparks(
    { stepSparks, drawSparks }: DebrisPrograms,
    from: number,
    heads: WebGLBuffer,
    glow: WebGLBuffer,
  ): GpuPass[] {
    const to = 1 - from
    const n = this.sparks.length
    // With a divisor of 0 each vertex is a spark of its own, as the step needs; with 1 both
    // vertices of a line read the same spark.
    const state = (set: number, div = 0) =>
      this.sparkState.map(({ buffers }) => ({ b: buffers[set], n: 4, div }))
    return [
      {
        p: stepSparks,
        vao: createVertexArray(state(from)),
        n,
        sorties: this.sparkState.map(({ buffers }) => buffers[to]),
        u: this.uniforms,
      },
      { p: drawSparks, vao: createVertexArray(state(to, 1)), n: 2, inst: n, sorties: [heads, glow] },
    ]
  }
}

/** Consecutive slots of a ring go up in one piece, or in two where the ring closes. */
function write(
  { data, floats, buffers }: Column,
  set: number,
  first: number,
  count: number,
  size: number,
): void {
  // With 100 slots, 5 items from slot 98 on make a head of 2, and the other 3 go to slots 0 to 2.
  const head = Math.min(count, size - first)
  writeBuffer(buffers[set], data, first * floats, first * floats, head * floats)
  writeBuffer(buffers[set], data, 0, 0, (count - head) * floats)
}
