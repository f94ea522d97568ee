// Particle steps on the graphics card: vertex programs whose outputs land in buffers that are drawn straight
// away. Simulations (debris, stains, rain, leaves, cloth) run on the processor whenever this can't serve them.
import {
  BufferAttribute,
  type BufferGeometry,
  type InstancedBufferAttribute,
  Object3D,
  type WebGLRenderer,
} from 'three'

const VERTEX_HEAD = '#version 300 es\nprecision highp float;\nprecision highp int;\n'
const FRAGMENT =
  '#version 300 es\nprecision mediump float;\nout vec4 couleur;\nvoid main() { couleur = vec4(0.0); }\n'

export interface GpuProgram {
  cle: string
  vs: string
  /** Captured outputs, in buffer order. */
  sorties: string[]
  /** Input attributes; the place in the list is the location. */
  entrees: string[]
  /** One buffer for each output, else all of them interleaved in one. */
  separe: boolean
  prog: WebGLProgram | null
  ok: boolean
  /** Failed for good. */
  mort: boolean
  loc: Map<string, WebGLUniformLocation | null>
}

/** What a simulation keeps beside its own state; it starts with `attente`. */
export interface GpuSimulation {
  mode: 'attente' | 'gpu' | 'cpu'
}

export interface GpuAttributeSource {
  b: WebGLBuffer
  /** Floats for each vertex. */
  n: number
  /** Stride and offset in bytes. */
  pas?: number
  dec?: number
  div?: number
}

type GpuUniform = number | readonly number[] | Float32Array | { tex: WebGLTexture; unite: number }

export interface ProgramPass {
  p: GpuProgram
  vao: WebGLVertexArrayObject
  n: number
  inst?: number
  sorties: WebGLBuffer[]
  u?: Record<string, GpuUniform>
  int?: Record<string, number>
}

/** Copies w × h texels of four floats from a buffer into a texture. */
interface CopyPass {
  copie: { tex: WebGLTexture; b: WebGLBuffer; w: number; h: number }
}

export type GpuPass = ProgramPass | CopyPass

let renderer: WebGLRenderer | null = null
let gl: WebGL2RenderingContext | null = null
let par: KHR_parallel_shader_compile | null = null
let tf: WebGLTransformFeedback | null = null
let refused = false
const progs = new Map<string, GpuProgram>()

/** A key that is already known gives back its first record. */
export function registerProgram(
  cle: string,
  vs: string,
  sorties: string[],
  entrees: string[],
  separe = false,
): GpuProgram {
  const connu = progs.get(cle)
  if (connu) return connu
  const p: GpuProgram = {
    cle,
    vs,
    sorties,
    entrees,
    separe,
    prog: null,
    ok: false,
    mort: false,
    loc: new Map(),
  }
  progs.set(cle, p)
  if (gl) compile(gl, p)
  return p
}

/** The object's first render hands its renderer to this module. */
export function hookRenderer<T extends Object3D>(objet: T): T {
  const avant = objet.onBeforeRender
  const vide = avant === Object3D.prototype.onBeforeRender
  objet.onBeforeRender = function (this: Object3D, ...args) {
    initGpu(args[0])
    if (!vide) avant.apply(this, args)
  }
  return objet
}

export function initGpu(candidat: WebGLRenderer | null | undefined): boolean {
  if (gl || !candidat || refused) return gl !== null
  const contexte = candidat.getContext()
  if (typeof WebGL2RenderingContext === 'undefined' || !(contexte instanceof WebGL2RenderingContext))
    return false
  if (new URLSearchParams(location.search).get('calculGPU') === '0' || !isCapable(contexte)) {
    refused = true
    return false
  }
  renderer = candidat
  gl = contexte
  par = gl.getExtension('KHR_parallel_shader_compile')
  tf = gl.createTransformFeedback()
  for (const p of progs.values()) compile(gl, p)
  return true
}

export const gpuReady = (): boolean => gl !== null

/** True when the simulation runs on the graphics card in this step; `init` moves its state there, once. */
export function chooseMode(sim: GpuSimulation, programs: GpuProgram[], init: () => void): boolean {
  if (sim.mode === 'gpu') return true
  if (sim.mode === 'cpu' || !gl) return false
  const prets = programs.map(isReady)
  if (programs.some(p => p.mort)) {
    sim.mode = 'cpu'
    return false
  }
  if (prets.includes(false)) return false
  init()
  sim.mode = 'gpu'
  return true
}

/** Runs the passes in order, or none of them while one of their programs is not ready. */
export function runPasses(passes: GpuPass[]): boolean {
  if (!gl || !renderer) return false
  for (const passe of passes) if ('p' in passe && !isReady(passe.p)) return false
  const vao = gl.getParameter(gl.VERTEX_ARRAY_BINDING) as WebGLVertexArrayObject | null
  const tampon = gl.getParameter(gl.ARRAY_BUFFER_BINDING) as WebGLBuffer | null
  // A buffer that is captured into must not be bound anywhere else.
  gl.bindBuffer(gl.ARRAY_BUFFER, null)
  gl.enable(gl.RASTERIZER_DISCARD)
  gl.bindTransformFeedback(gl.TRANSFORM_FEEDBACK, tf)
  try {
    for (const passe of passes) {
      if ('copie' in passe) copyToTexture(gl, renderer, passe.copie)
      else capture(gl, renderer, passe)
    }
  } finally {
    gl.bindBuffer(gl.TRANSFORM_FEEDBACK_BUFFER, null)
    gl.bindTransformFeedback(gl.TRANSFORM_FEEDBACK, null)
    gl.disable(gl.RASTERIZER_DISCARD)
    restoreTextures(gl, renderer)
    gl.bindVertexArray(vao)
    gl.bindBuffer(gl.ARRAY_BUFFER, tampon)
  }
  return true
}

function capture(gl: WebGL2RenderingContext, renderer: WebGLRenderer, passe: ProgramPass): void {
  const { p, sorties } = passe
  renderer.state.useProgram(p.prog!)
  for (const nom in passe.u) {
    const lieu = uniformLocation(gl, p, nom)
    if (lieu) setUniform(gl, renderer, lieu, passe.u[nom]!)
  }
  for (const nom in passe.int) {
    const lieu = uniformLocation(gl, p, nom)
    if (lieu) gl.uniform1i(lieu, passe.int[nom]!)
  }
  gl.bindVertexArray(passe.vao)
  for (let i = 0; i < sorties.length; i++) gl.bindBufferBase(gl.TRANSFORM_FEEDBACK_BUFFER, i, sorties[i]!)
  gl.beginTransformFeedback(gl.POINTS)
  if (passe.inst === undefined) gl.drawArrays(gl.POINTS, 0, passe.n)
  else gl.drawArraysInstanced(gl.POINTS, 0, passe.n, passe.inst)
  gl.endTransformFeedback()
  for (let i = 0; i < sorties.length; i++) gl.bindBufferBase(gl.TRANSFORM_FEEDBACK_BUFFER, i, null)
}

function copyToTexture(
  gl: WebGL2RenderingContext,
  renderer: WebGLRenderer,
  { tex, b, w, h }: CopyPass['copie'],
): void {
  bindTexture(gl, renderer, 0, tex)
  unpackPlainly(gl, renderer, 4)
  gl.bindBuffer(gl.PIXEL_UNPACK_BUFFER, b)
  gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, w, h, gl.RGBA, gl.FLOAT, 0)
  gl.bindBuffer(gl.PIXEL_UNPACK_BUFFER, null)
}

function setUniform(
  gl: WebGL2RenderingContext,
  renderer: WebGLRenderer,
  lieu: WebGLUniformLocation,
  valeur: GpuUniform,
): void {
  if (typeof valeur === 'number') gl.uniform1f(lieu, valeur)
  else if ('tex' in valeur) {
    bindTexture(gl, renderer, valeur.unite, valeur.tex)
    gl.uniform1i(lieu, valeur.unite)
  } else if (valeur instanceof Float32Array) gl.uniform4fv(lieu, valeur)
  else if (valeur.length === 2) gl.uniform2f(lieu, valeur[0]!, valeur[1]!)
  else if (valeur.length === 3) gl.uniform3f(lieu, valeur[0]!, valeur[1]!, valeur[2]!)
  else gl.uniform4f(lieu, valeur[0]!, valeur[1]!, valeur[2]!, valeur[3]!)
}

function uniformLocation(
  gl: WebGL2RenderingContext,
  p: GpuProgram,
  nom: string,
): WebGLUniformLocation | null {
  let lieu = p.loc.get(nom)
  if (lieu === undefined) {
    lieu = gl.getUniformLocation(p.prog!, nom)
    p.loc.set(nom, lieu)
  }
  return lieu
}

/** What each texture unit held before this module touched it; empty between two calls. */
const precedentes = new Map<number, WebGLTexture | null>()

// Units are made current through the renderer, which remembers the active one; what is bound there is put
// back exactly, so that its record of bound textures stays true.
function bindTexture(
  gl: WebGL2RenderingContext,
  renderer: WebGLRenderer,
  unite: number,
  tex: WebGLTexture,
): void {
  renderer.state.activeTexture(gl.TEXTURE0 + unite)
  if (!precedentes.has(unite)) precedentes.set(unite, gl.getParameter(gl.TEXTURE_BINDING_2D))
  gl.bindTexture(gl.TEXTURE_2D, tex)
}

function restoreTextures(gl: WebGL2RenderingContext, renderer: WebGLRenderer): void {
  for (const [unite, tex] of precedentes) {
    renderer.state.activeTexture(gl.TEXTURE0 + unite)
    gl.bindTexture(gl.TEXTURE_2D, tex)
  }
  precedentes.clear()
}

function unpackPlainly(gl: WebGL2RenderingContext, renderer: WebGLRenderer, alignement: number): void {
  renderer.state.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false)
  renderer.state.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false)
  renderer.state.pixelStorei(gl.UNPACK_ALIGNMENT, alignement)
}

/** `written` by the card, else by the processor through `writeBuffer`. */
export function createBuffer(data: ArrayBufferView, written = true): WebGLBuffer {
  const { gl } = context()
  const b = gl.createBuffer()
  withArrayBuffer(gl, b, () =>
    gl.bufferData(gl.ARRAY_BUFFER, data, written ? gl.DYNAMIC_COPY : gl.DYNAMIC_DRAW),
  )
  return b
}

/** Offsets and count in floats. */
export function writeBuffer(
  b: WebGLBuffer,
  data: Float32Array,
  destination = 0,
  source = 0,
  count = data.length - source,
): void {
  // A count of 0 would mean "all the rest" to the graphics context.
  if (count <= 0) return
  const { gl } = context()
  withArrayBuffer(gl, b, () => gl.bufferSubData(gl.ARRAY_BUFFER, 4 * destination, data, source, count))
}

function withArrayBuffer(gl: WebGL2RenderingContext, b: WebGLBuffer, faire: () => void): void {
  gl.bindBuffer(gl.ARRAY_BUFFER, b)
  faire()
  gl.bindBuffer(gl.ARRAY_BUFFER, null)
}

/** For simulations that end before the page does. */
export function deleteBuffer(b: WebGLBuffer): void {
  gl?.deleteBuffer(b)
}

export function deleteVertexArray(vao: WebGLVertexArrayObject): void {
  gl?.deleteVertexArray(vao)
}

export function createFloatTexture(
  data: Float32Array,
  width: number,
  height: number,
  channels: 1 | 2 | 4 = 1,
): WebGLTexture {
  const { gl, renderer } = context()
  const [interne, format] = {
    1: [gl.R32F, gl.RED],
    2: [gl.RG32F, gl.RG],
    4: [gl.RGBA32F, gl.RGBA],
  }[channels] as [number, number]
  const tex = gl.createTexture()
  bindTexture(gl, renderer, 0, tex)
  unpackPlainly(gl, renderer, 1)
  gl.texImage2D(gl.TEXTURE_2D, 0, interne, width, height, 0, format, gl.FLOAT, data)
  for (const filtre of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
    gl.texParameteri(gl.TEXTURE_2D, filtre, gl.NEAREST)
  for (const bord of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T])
    gl.texParameteri(gl.TEXTURE_2D, bord, gl.CLAMP_TO_EDGE)
  restoreTextures(gl, renderer)
  return tex
}

/** One descriptor for each input location; an empty entry leaves its location unset. */
export function createVertexArray(
  sources: (GpuAttributeSource | null | undefined)[],
): WebGLVertexArrayObject {
  const { gl } = context()
  const avant = gl.getParameter(gl.VERTEX_ARRAY_BINDING) as WebGLVertexArrayObject | null
  const vao = gl.createVertexArray()
  gl.bindVertexArray(vao)
  sources.forEach((s, lieu) => {
    if (!s) return
    gl.bindBuffer(gl.ARRAY_BUFFER, s.b)
    gl.enableVertexAttribArray(lieu)
    gl.vertexAttribPointer(lieu, s.n, gl.FLOAT, false, s.pas ?? 0, s.dec ?? 0)
    gl.vertexAttribDivisor(lieu, s.div ?? 0)
  })
  gl.bindVertexArray(avant)
  gl.bindBuffer(gl.ARRAY_BUFFER, null)
  return vao
}

/**
 * An attribute that is drawn from a buffer the card writes. Everything that reads it on the processor
 * (bounds, picking) sees the mirror array as it was in the beginning. It keeps its buffer for life.
 */
export class GpuBufferAttribute extends BufferAttribute {
  readonly isGLBufferAttribute = true
  readonly isInstancedBufferAttribute?: true
  readonly meshPerAttribute?: number
  readonly type = 0x1406 // FLOAT
  readonly elementSize = 4

  constructor(
    readonly buffer: WebGLBuffer,
    itemSize: number,
    mirror: Float32Array,
    instanced = false,
  ) {
    super(mirror, itemSize)
    if (instanced) {
      this.isInstancedBufferAttribute = true
      this.meshPerAttribute = 1
    }
  }

  override addUpdateRange(): void {}
  override clearUpdateRanges(): void {}
  override clone(): this {
    return this
  }
}

/** Draws the named attribute of a geometry from `buffer`; `margin` is how far the card may move things. */
export function bindGpuAttribute(
  geometry: BufferGeometry,
  name: string,
  buffer: WebGLBuffer,
  itemSize: number,
  margin = 0,
): GpuBufferAttribute {
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  if (!geometry.boundingSphere) geometry.computeBoundingSphere()
  geometry.boundingBox!.expandByScalar(margin)
  geometry.boundingSphere!.radius += margin

  const ancien = geometry.getAttribute(name) as BufferAttribute | InstancedBufferAttribute
  // Disposing frees the buffers of all attributes, and those written by the card are still in use.
  const gardes = Object.entries(geometry.attributes).filter(([, a]) => a instanceof GpuBufferAttribute)
  for (const [cle] of gardes) geometry.deleteAttribute(cle)
  geometry.dispose()
  for (const [cle, a] of gardes) geometry.setAttribute(cle, a)

  const nouveau = new GpuBufferAttribute(
    buffer,
    itemSize,
    ancien.array as Float32Array,
    'isInstancedBufferAttribute' in ancien && ancien.isInstancedBufferAttribute === true,
  )
  geometry.setAttribute(name, nouveau)
  return nouveau
}

export interface TerrainRelief {
  tex: WebGLTexture
  /** Grid spacing in metres, columns, rows. */
  g: [number, number, number]
}

interface WorldWithRelief {
  map: { terrain?: { step: number; cols: number; rows: number; height?: ArrayLike<number> } | null }
  _reliefGPU?: TerrainRelief | null
}

/** The heights of an exterior for `RELIEF_GLSL`; made once for each world. */
export function terrainReliefTexture(world: object): TerrainRelief | null {
  const w = world as WorldWithRelief
  if (w._reliefGPU !== undefined) return w._reliefGPU
  const terrain = w.map.terrain
  if (!gl || !terrain?.height) {
    w._reliefGPU = null
    return null
  }
  const { step, cols, rows, height } = terrain
  const hauteurs = Float32Array.from({ length: cols * rows }, (_, i) => height[i] ?? 0)
  w._reliefGPU = { tex: createFloatTexture(hauteurs, cols, rows), g: [step, cols, rows] }
  return w._reliefGPU
}

/** The ground under a point of the map, on the same triangles as the terrain mesh. */
export const RELIEF_GLSL = /* glsl */ `
uniform highp sampler2D uRel;
uniform vec3 uRelG;
float hauteur(int i, int j) {
  ivec2 n = ivec2(uRelG.yz) - 1;
  return texelFetch(uRel, clamp(ivec2(i, j), ivec2(0), n), 0).r;
}
float relief(vec2 p) {
  vec2 f = clamp(p / uRelG.x, vec2(0.0), uRelG.yz - 1.0001);
  ivec2 k = ivec2(floor(f));
  vec2 t = f - vec2(k);
  float a = hauteur(k.x, k.y);
  float b = hauteur(k.x + 1, k.y);
  float c = hauteur(k.x, k.y + 1);
  float d = hauteur(k.x + 1, k.y + 1);
  return t.x + t.y <= 1.0
    ? a + (b - a) * t.x + (c - a) * t.y
    : d + (c - d) * (1.0 - t.x) + (b - d) * (1.0 - t.y);
}
`

function context(): { gl: WebGL2RenderingContext; renderer: WebGLRenderer } {
  if (!gl || !renderer) throw new Error('calcul-gpu : aucun contexte graphique')
  return { gl, renderer }
}

function isCapable(gl: WebGL2RenderingContext): boolean {
  const max = (cle: number) => gl.getParameter(cle) as number
  return (
    max(gl.MAX_TRANSFORM_FEEDBACK_SEPARATE_ATTRIBS) >= 4 &&
    max(gl.MAX_TRANSFORM_FEEDBACK_INTERLEAVED_COMPONENTS) >= 24 &&
    max(gl.MAX_VERTEX_ATTRIBS) >= 12 &&
    max(gl.MAX_VERTEX_TEXTURE_IMAGE_UNITS) >= 1
  )
}

/** Only asks for the link: the driver works on it while frames go on. */
function compile(gl: WebGL2RenderingContext, p: GpuProgram): void {
  const prog = gl.createProgram()
  for (const [genre, source] of [
    [gl.VERTEX_SHADER, VERTEX_HEAD + p.vs],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(genre)!
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(prog, shader)
  }
  p.entrees.forEach((nom, lieu) => {
    gl.bindAttribLocation(prog, lieu, nom)
  })
  gl.transformFeedbackVaryings(prog, p.sorties, p.separe ? gl.SEPARATE_ATTRIBS : gl.INTERLEAVED_ATTRIBS)
  gl.linkProgram(prog)
  p.prog = prog
}

function isReady(p: GpuProgram): boolean {
  if (p.ok) return true
  if (!gl || !p.prog || p.mort) return false
  if (par && !gl.getProgramParameter(p.prog, par.COMPLETION_STATUS_KHR)) return false
  if (gl.getProgramParameter(p.prog, gl.LINK_STATUS)) {
    p.ok = true
    return true
  }
  const sommet = gl
    .getAttachedShaders(p.prog)
    ?.find(s => gl!.getShaderParameter(s, gl!.SHADER_TYPE) === gl!.VERTEX_SHADER)
  console.error(
    `calcul-gpu « ${p.cle} » :`,
    (sommet && gl.getShaderInfoLog(sommet)) || gl.getProgramInfoLog(p.prog),
  )
  p.mort = true
  return false
}
