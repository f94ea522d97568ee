// Paints textures on the graphics card: everything asked for while a world is built is drawn in one go right
// after it, read back, checked against the processor's painters and copied into the textures' canvases.
// The processor's painter defines every texture; whenever anything fails here, it paints instead.

import {
  BufferAttribute,
  BufferGeometry,
  DataTexture,
  FloatType,
  GLSL3,
  Mesh,
  NearestFilter,
  NoBlending,
  OrthographicCamera,
  RawShaderMaterial,
  RedFormat,
  type Texture,
  Vector2,
  Vector4,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { type AnyCanvas, context2d, readPixels } from '../../shared/canvas'
import { rng } from '../../shared/random'
import { keepPicture } from './kept-pictures'
import { PAINTER_MAIN, PAINTER_PRELUDE } from './painter-prelude'

/** The arguments of one `fbm`: seed, base, octaves. */
export type FbmSpec = readonly [seed: number, base: number, octaves: number]

export function fbmSpec(seed: number, base = 4, octaves = 4): FbmSpec {
  return [seed, base, octaves]
}

/** What a painter mode needs to draw one texture. */
export interface PainterJob {
  mode: string
  /** Up to 4 whole numbers. */
  i?: readonly number[]
  /** Up to 24 colours (0..255) or groups of up to 4 parameters. */
  p?: readonly (readonly number[])[]
  /** Up to 8 noises. */
  f?: readonly FbmSpec[]
  /** Numbers for the float table. */
  d?: ArrayLike<number>
  /** Up to 3 textures made by `painterInputTexture`. */
  e?: readonly Texture[]
}

/** The texture's whole picture by the processor. */
export type ReferencePainter = () => ImageData
/** The processor's bytes at some pixels, four for each. */
export type SamplePainter = (points: readonly (readonly [number, number])[]) => ArrayLike<number>

export interface PainterStats {
  textures: number
  px: number
  vidages: number
  ms: number
  msDessin: number
  msAttente: number
  msRemplir: number
  msTemoins: number
  /** By key, while comparing: how far the card's picture is from the processor's. */
  ecarts: Record<string, PainterGap>
  /** Textures that the processor had to paint after all. */
  repli: number
  /** Keys whose samples didn't agree. */
  temoinsRates: string[]
}

interface PainterGap {
  max: number
  diff: number
  loin: number
  px: number
  ou: [x: number, y: number, gpu: number[], reference: number[]] | null
}

interface Entree {
  key: string
  canvas: AnyCanvas
  texture: Texture
  w: number
  h: number
  job: PainterJob
  reference: ReferencePainter
  temoin: SamplePainter | null
  x: number
  y: number
  bruits: number[]
  donnees: number
  refuse: boolean
}

interface Atlas {
  w: number
  h: number
  entrees: Entree[]
}

const LARGEUR_TABLE = 2048
const ATLAS_W = 2048
const ATLAS_H = 1024
const TEMOINS = 32
/** Levels by which a channel may differ from the processor's. */
const TOLERANCE = 3

const _global = globalThis as { __peintre?: string; __peintGPU?: PainterStats }
const REGLAGE = _global.__peintre ?? new URLSearchParams(globalThis.location?.search ?? '').get('peintre')

const stats: PainterStats = {
  textures: 0,
  px: 0,
  vidages: 0,
  ms: 0,
  msDessin: 0,
  msAttente: 0,
  msRemplir: 0,
  msTemoins: 0,
  ecarts: {},
  repli: 0,
  temoinsRates: [],
}
_global.__peintGPU = stats

const _modes = new Map<string, { source: string; material: RawShaderMaterial | null }>()
let _peintre: Peintre | null = null
let _file: Entree[] = []

/** A mode's source defines `vec4 peindre_<mode>(int x, int y, float u, float v)`, on 0..255. */
export function registerPainterMode(name: string, source: string): void {
  if (!_modes.has(name)) _modes.set(name, { source, material: null })
}

/** Takes jobs from now on, until they are painted: call it before each map is built. */
export function installGpuPainter(renderer: WebGLRenderer | null | undefined): void {
  if (REGLAGE === 'js' || !renderer || _peintre || _modes.size === 0) return
  if (globalThis.document?.documentElement.classList.contains('porte')) return
  _peintre = creerPeintre(renderer)
}

/** True when the canvas will be painted before the next frame; false when the caller must paint it now. */
export function queuePainterJob(
  key: string,
  canvas: AnyCanvas,
  texture: Texture,
  w: number,
  h: number,
  makeJob: () => PainterJob | null | undefined,
  reference: ReferencePainter,
  sample: SamplePainter | null = null,
): boolean {
  if (!_peintre || REGLAGE === 'js') return false
  let job: PainterJob | null | undefined
  try {
    job = makeJob()
    if (!job || !_modes.has(job.mode)) return false
    compiler(_peintre, job.mode)
  } catch (erreur) {
    console.warn(`peintre GPU : repli (${key})`, erreur)
    for (const entree of job?.e ?? []) entree.dispose()
    return false
  }
  const place = { x: 0, y: 0, bruits: [], donnees: 0, refuse: false }
  _file.push({ key, canvas, texture, w, h, job, reference, temoin: sample, ...place })
  if (_file.length === 1) queueMicrotask(flushPainterJobs)
  return true
}

/** Pixels for a job to read, row 0 at the top. Never a canvas that still waits for this painter. */
export function painterInputTexture(source: AnyCanvas | ImageData): DataTexture {
  const image = 'data' in source ? source : readPixels(source)
  const texture = new DataTexture(new Uint8Array(image.data), image.width, image.height)
  texture.needsUpdate = true
  return texture
}

// ------------------------------------------------------------------------------------------ the painter

interface Peintre {
  renderer: WebGLRenderer
  triangle: Mesh<BufferGeometry, RawShaderMaterial>
  camera: OrthographicCamera
  essai: WebGLRenderTarget
  zero: DataTexture
  u: ReturnType<typeof creerUniformes>
  /** Noise grids by seed and period. */
  grilles: Map<string, Float32Array>
}

function creerPeintre(renderer: WebGLRenderer): Peintre {
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(new Float32Array([-1, -1, 0, 3, -1, 0, -1, 3, 0]), 3))
  const triangle = new Mesh(geometry, undefined as unknown as RawShaderMaterial)
  triangle.frustumCulled = false
  const zero = new DataTexture(new Uint8Array(4), 1, 1)
  zero.needsUpdate = true
  return {
    renderer,
    triangle,
    camera: new OrthographicCamera(-1, 1, 1, -1, 0, 1),
    essai: new WebGLRenderTarget(1, 1, { depthBuffer: false }),
    zero,
    u: creerUniformes(zero),
    grilles: new Map(),
  }
}

function creerUniformes(zero: Texture) {
  return {
    uD: { value: 0 },
    uOrig: { value: new Vector2() },
    uTaille: { value: new Vector2() },
    uI: { value: new Vector4() },
    uP: { value: new Float32Array(24 * 4) },
    uF: { value: new Int32Array(8 * 4) },
    uTab: { value: zero },
    uE0: { value: zero },
    uE1: { value: zero },
    uE2: { value: zero },
  }
}

/** Started with a mode's first job, so that the driver compiles while the world is being built. */
function compiler(peintre: Peintre, nom: string): void {
  const mode = _modes.get(nom)!
  if (mode.material) return
  const { renderer, triangle, camera } = peintre
  const material = new RawShaderMaterial({
    name: `peintre:${nom}`,
    glslVersion: GLSL3,
    uniforms: peintre.u,
    vertexShader: 'in vec3 position;\nvoid main() { gl_Position = vec4(position, 1.0); }',
    fragmentShader: `${PAINTER_PRELUDE}\n${mode.source}\n${PAINTER_MAIN(nom)}`,
    depthTest: false,
    depthWrite: false,
    blending: NoBlending,
    toneMapped: false,
  })
  const avant = renderer.getRenderTarget()
  try {
    triangle.material = material
    renderer.setRenderTarget(peintre.essai)
    renderer.compile(triangle, camera)
    renderer.getContext().flush()
    mode.material = material
  } finally {
    renderer.setRenderTarget(avant)
  }
}

function flushPainterJobs(): void {
  if (_file.length === 0) return
  const debut = performance.now()
  const entrees = _file
  _file = []
  try {
    paintAtlases(_peintre!, entrees)
  } catch (erreur) {
    console.warn('peintre GPU : repli', erreur)
    for (const entree of entrees) remplir(entree, entree.reference())
    stats.repli += entrees.length
  } finally {
    for (const { job } of entrees) for (const texture of job.e ?? []) texture.dispose()
    stats.vidages++
    stats.ms += performance.now() - debut
    releaseGpuPainter()
  }
}

function releaseGpuPainter(): void {
  if (!_peintre) return
  for (const mode of _modes.values()) {
    mode.material?.dispose()
    mode.material = null
  }
  _peintre.triangle.geometry.dispose()
  _peintre.essai.dispose()
  _peintre.zero.dispose()
  _peintre = null
}

function remplir(entree: Entree, image: ImageData): void {
  context2d(entree.canvas).putImageData(image, 0, 0)
  entree.texture.needsUpdate = true
  keepPicture(entree.key, image)
}

function paintAtlases(peintre: Peintre, entrees: Entree[]): void {
  const { renderer, u, zero } = peintre
  const table = tableDe(peintre, entrees)
  const atlas = ranger(entrees)
  const cible = renderer.getRenderTarget()
  const { autoClear } = renderer
  renderer.autoClear = false
  try {
    u.uTab.value = table
    for (const a of atlas) {
      const octets = dessiner(peintre, a)
      if (!checkSamples(a, octets))
        throw new Error('les témoins ne concordent pas avec le peintre de référence')
      const debut = performance.now()
      for (const entree of a.entrees) recopier(entree, octets, a.w)
      stats.msRemplir += performance.now() - debut
    }
  } finally {
    renderer.setRenderTarget(cible)
    renderer.autoClear = autoClear
    u.uTab.value = u.uE0.value = u.uE1.value = u.uE2.value = zero
    table.dispose()
  }
}

/** Every noise grid and list of numbers of the flush, end to end. Equal noises share their grids. */
function tableDe(peintre: Peintre, entrees: Entree[]): DataTexture {
  const morceaux: ArrayLike<number>[] = []
  const debuts = new Map<string, number>()
  let total = 0
  const ajouter = (nombres: ArrayLike<number>) => {
    morceaux.push(nombres)
    total += nombres.length
  }
  for (const entree of entrees) {
    for (const [seed, base, octaves] of entree.job.f ?? []) {
      const cle = `${seed} ${base} ${octaves}`
      let debut = debuts.get(cle)
      if (debut === undefined) {
        debuts.set(cle, (debut = total))
        for (let k = 0; k < octaves; k++) ajouter(grille(peintre, seed + 101 * k, base * 2 ** k))
      }
      entree.bruits.push(debut, base, octaves, 0)
    }
    const { d } = entree.job
    if (d?.length) {
      entree.donnees = total
      ajouter(d)
    }
  }
  const rows = Math.max(1, Math.ceil(total / LARGEUR_TABLE))
  const data = new Float32Array(rows * LARGEUR_TABLE)
  let k = 0
  for (const morceau of morceaux) {
    data.set(morceau, k)
    k += morceau.length
  }
  const table = new DataTexture(data, LARGEUR_TABLE, rows, RedFormat, FloatType)
  table.needsUpdate = true
  return table
}

function grille(peintre: Peintre, seed: number, period: number): Float32Array {
  const cle = `${seed} ${period}`
  let valeurs = peintre.grilles.get(cle)
  if (!valeurs) {
    const g = rng(seed)
    valeurs = new Float32Array(period * period)
    for (let i = 0; i < valeurs.length; i++) valeurs[i] = g()
    peintre.grilles.set(cle, valeurs)
  }
  return valeurs
}

/** Shelves of falling height; in each atlas, jobs of one mode end up side by side. */
function ranger(entrees: Entree[]): Atlas[] {
  const atlas: Atlas[] = []
  let a: Atlas | null = null
  let [x, y, etagere] = [0, 0, 0]
  for (const entree of [...entrees].sort((p, q) => q.h - p.h || q.w - p.w)) {
    if (!a || x + entree.w > ATLAS_W) {
      y += etagere
      x = etagere = 0
    }
    if (!a || y + entree.h > ATLAS_H) {
      a = { w: 0, h: 0, entrees: [] }
      atlas.push(a)
      x = y = etagere = 0
    }
    entree.x = x
    entree.y = y
    a.entrees.push(entree)
    x += entree.w
    etagere = Math.max(etagere, entree.h)
    a.w = Math.max(a.w, x)
    a.h = Math.max(a.h, y + entree.h)
  }
  for (const { entrees: siennes } of atlas) {
    siennes.sort((p, q) => (p.job.mode < q.job.mode ? -1 : p.job.mode > q.job.mode ? 1 : 0))
  }
  return atlas
}

function dessiner(peintre: Peintre, atlas: Atlas): Uint8Array {
  const { renderer, triangle, camera } = peintre
  const debut = performance.now()
  const cible = new WebGLRenderTarget(atlas.w, atlas.h, {
    depthBuffer: false,
    minFilter: NearestFilter,
    magFilter: NearestFilter,
    generateMipmaps: false,
  })
  cible.scissorTest = true
  try {
    for (const entree of atlas.entrees) {
      const material = _modes.get(entree.job.mode)!.material!
      regler(peintre, entree)
      material.uniformsNeedUpdate = true
      triangle.material = material
      cible.viewport.set(entree.x, entree.y, entree.w, entree.h)
      cible.scissor.copy(cible.viewport)
      renderer.setRenderTarget(cible)
      renderer.render(triangle, camera)
      entree.refuse = !utilisable(renderer, material)
    }
    const lecture = performance.now()
    stats.msDessin += lecture - debut
    const octets = new Uint8Array(atlas.w * atlas.h * 4)
    renderer.readRenderTargetPixels(cible, 0, 0, atlas.w, atlas.h, octets)
    stats.msAttente += performance.now() - lecture
    return octets
  } finally {
    cible.dispose()
  }
}

function regler({ u, zero }: Peintre, { job, x, y, w, h, donnees, bruits }: Entree): void {
  u.uOrig.value.set(x, y)
  u.uTaille.value.set(w, h)
  u.uD.value = donnees
  const [a = 0, b = 0, c = 0, d = 0] = job.i ?? []
  u.uI.value.set(a, b, c, d)
  for (const [k, p] of (job.p ?? []).entries()) {
    for (let n = 0; n < 4; n++) u.uP.value[k * 4 + n] = p[n] ?? 0
  }
  u.uF.value.set(bruits)
  const [e0, e1, e2] = (job.e ?? []) as DataTexture[]
  u.uE0.value = e0 ?? zero
  u.uE1.value = e1 ?? zero
  u.uE2.value = e2 ?? zero
}

/** The renderer notes it when a program that was linked can't run. */
function utilisable(renderer: WebGLRenderer, material: RawShaderMaterial): boolean {
  const { currentProgram } = renderer.properties.get(material) as {
    currentProgram?: { diagnostics?: { runnable: boolean } }
  }
  return currentProgram?.diagnostics?.runnable !== false
}

function recopier(entree: Entree, octets: Uint8Array, largeur: number): void {
  const { x, y, w, h } = entree
  if (entree.refuse) {
    remplir(entree, entree.reference())
    stats.repli++
    return
  }
  const image = context2d(entree.canvas).createImageData(w, h)
  for (let r = 0; r < h; r++) {
    const debut = ((y + r) * largeur + x) * 4
    image.data.set(octets.subarray(debut, debut + w * 4), r * w * 4)
  }
  if (REGLAGE === 'comparer') stats.ecarts[entree.key] = compareWithReference(entree, image)
  remplir(entree, image)
  stats.textures++
  stats.px += w * h
}

/** Looks at 32 pixels of each mode's smallest texture; one may miss, since a step can fall between two roundings. */
function checkSamples(atlas: Atlas, octets: Uint8Array): boolean {
  const debut = performance.now()
  const plusPetites = new Map<string, Entree>()
  for (const entree of atlas.entrees) {
    const autre = plusPetites.get(entree.job.mode)
    if (entree.temoin && !entree.refuse && (!autre || entree.w * entree.h < autre.w * autre.h)) {
      plusPetites.set(entree.job.mode, entree)
    }
  }
  let bon = true
  for (const { key, x, y, w, h, temoin } of plusPetites.values()) {
    const points = Array.from({ length: TEMOINS }, (_, k) => [(37 * k + 11) % w, (53 * k + 7) % h] as const)
    const attendus = temoin!(points)
    const rates = points.filter(([px, py], k) => {
      const ici = ((y + py) * atlas.w + x + px) * 4
      return [0, 1, 2, 3].some(n => Math.abs(octets[ici + n]! - attendus[k * 4 + n]!) > TOLERANCE)
    })
    if (rates.length > 1) {
      stats.temoinsRates.push(key)
      bon = false
    }
  }
  stats.msTemoins += performance.now() - debut
  return bon
}

function compareWithReference({ w, h, reference }: Entree, image: ImageData): PainterGap {
  const attendue = reference().data
  const ecart: PainterGap = { max: 0, diff: 0, loin: 0, px: w * h, ou: null }
  for (let k = 0; k < attendue.length; k += 4) {
    let plus = 0
    for (let n = k; n < k + 4; n++) plus = Math.max(plus, Math.abs(image.data[n]! - attendue[n]!))
    if (plus > 0) ecart.diff++
    if (plus > TOLERANCE) ecart.loin++
    if (plus > ecart.max) {
      const i = k / 4
      ecart.max = plus
      ecart.ou = [i % w, Math.floor(i / w), [...image.data.slice(k, k + 4)], [...attendue.slice(k, k + 4)]]
    }
  }
  return ecart
}
