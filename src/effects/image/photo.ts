// The camcorder look, in place of the retro one: the scene is drawn small, a network makes home video of it, and
// the finish puts that on the canvas. The network's files are optional: without them it says it is unavailable.

import { type ColorSpace, DepthTexture, HalfFloatType, type Texture, WebGLRenderTarget } from 'three'
import { RenderPass } from 'three/addons/postprocessing/RenderPass.js'
import { clamp } from '../../shared/maths'
import type { PhotoState, PostfxHost } from '../types'
import { renderBloom } from './bloom'
import type { PhotoProgram, Size } from './photo-gl'
import { CamcorderFinish } from './photo-image'
import { fetchModel } from './photo-model'
import { PhotoNetwork } from './photo-network'
import { notifyPhotoState, photoState } from './photo-state'

const PHOTO_MODEL_URL = './modeles/photo.json'
const PHOTO_NET_PIXELS = 640 * 360
const PHOTO_CANVAS_PIXELS = 1920 * 1080
const PHOTO_MAX_PIXEL_RATIO = 0.75
const COMPILE = { pollMs: 50, limitMs: 60_000 }
/** Seconds. Two frames may bear one time stamp, and the blur divides by the step. */
const STEP = { first: 1 / 60, least: 0.001, most: 0.1 }

interface Stages {
  gl: WebGL2RenderingContext
  /** Empty: the programs need no vertices. */
  vertices: WebGLVertexArrayObject
  network: PhotoNetwork
  finish: CamcorderFinish
}

export class PhotoPass {
  voulu = false
  /** Called when loading has ended, well or badly, and when a frame has failed. */
  surChange: (() => void) | null = null
  /** The scene at the working size. */
  gb: WebGLRenderTarget | null = null
  stages: Stages | null = null
  readonly stats = { ms: 0, n: 0 }
  private readonly born = performance.now()
  private last = 0

  constructor(private readonly player: PostfxHost) {}

  get actif(): boolean {
    return this.voulu && photoState.etat === 'pret'
  }

  activer(on: boolean): void {
    this.voulu = on
    if (on && photoState.etat === 'arret') this.charger().catch(error => this.echec(error))
  }

  async charger(address = PHOTO_MODEL_URL): Promise<void> {
    photoState.etat = 'chargement'
    notifyPhotoState()
    const gl = this.context()
    const network = new PhotoNetwork(gl, await fetchModel(address))
    const finish = new CamcorderFinish(gl, this.player)
    const compile = await compileAll([...network.programs, ...finish.programs])
    this.liberer()
    this.stages = { gl, vertices: gl.createVertexArray(), network, finish }
    this.handBack()
    this.announce({ etat: 'pret', raison: '', compile })
  }

  /** For good. */
  echec(error: unknown): void {
    console.warn('photo :', error)
    try {
      this.liberer()
      this.handBack()
    } catch {
      // the context is lost, and the state with it
    }
    this.announce({
      etat: 'indisponible',
      raison: (error instanceof Error ? error.message : String(error)).slice(0, 200),
    })
  }

  /** The working size: about as many pixels on every screen, in multiples of 8. */
  taille(): Size {
    const { container } = this.player.vp
    const w = container.clientWidth || window.innerWidth
    const h = container.clientHeight || window.innerHeight
    const scale = Math.sqrt(PHOTO_NET_PIXELS / (w * h))
    return [Math.max(64, Math.round((w * scale) / 8) * 8), Math.max(64, Math.round((h * scale) / 8) * 8)]
  }

  toile(): void {
    const { renderer, container } = this.player.vp
    const { clientWidth: w, clientHeight: h } = container
    if (!w || !h) return
    const ratio = PHOTO_MAX_PIXEL_RATIO * Math.min(1, window.devicePixelRatio)
    renderer.setPixelRatio(Math.min(ratio, Math.sqrt(PHOTO_CANVAS_PIXELS / (w * h))))
    renderer.setSize(w, h)
    renderer.domElement.style.imageRendering = 'auto'
  }

  echantillons(): number {
    return this.player.focus.aa ? 4 : 0
  }

  liberer(): void {
    this.gb?.dispose()
    this.gb = null
    this.stages?.network.free()
    this.stages?.finish.free()
  }

  rendre(): void {
    const { stats, stages } = this
    if (!stages) throw new Error('réseau non chargé')
    const { renderer, scene, camera } = this.player.vp
    const { gl, vertices, network, finish } = stages
    const start = performance.now()
    const step = stats.n ? clamp((start - this.last) / 1000, STEP.least, STEP.most) : STEP.first
    this.last = start
    const gb = this.ressources(stages)
    this.drawScene(gb)

    // A reset leaves tests, blending and culling off, and every channel written.
    renderer.resetState()
    gl.bindVertexArray(vertices)
    const depth = this.onCard(gb.depthTexture!)
    const image = network.run(this.onCard(gb.texture), depth, camera.projectionMatrixInverse)
    finish.draw(image, depth, step, (start - this.born) / 1000)
    this.handBack()
    renderBloom(renderer, scene, camera)

    stats.n++
    stats.ms += (performance.now() - start - stats.ms) * 0.05
    photoState.ms = Math.round(stats.ms * 100) / 100
  }

  private context(): WebGL2RenderingContext {
    const gl = this.player.vp.renderer.getContext()
    if (!(gl instanceof WebGL2RenderingContext)) throw new Error('contexte graphique de version 2 absent')
    if (!gl.getExtension('EXT_color_buffer_float'))
      throw new Error('rendu en flottants impossible (EXT_color_buffer_float)')
    return gl
  }

  private ressources({ network, finish }: Stages): WebGLRenderTarget {
    const size = this.taille()
    const [w, h] = size
    const samples = this.echantillons()
    if (this.gb?.width === w && this.gb.height === h && this.gb.samples === samples) return this.gb
    this.liberer()
    network.allocate(size)
    finish.allocate(size)
    this.handBack()
    const colorSpace = this.player.vp.renderer.outputColorSpace as ColorSpace
    const gb = new WebGLRenderTarget(w, h, {
      type: HalfFloatType,
      samples,
      colorSpace,
      depthTexture: new DepthTexture(w, h),
    })
    // So flagged, it is tone mapped and encoded like the screen, by the same programs.
    this.gb = Object.assign(gb, { isXRRenderTarget: true })
    return gb
  }

  /** The engine's own scene pass knows what must stay out of the depth. */
  private drawScene(gb: WebGLRenderTarget): void {
    const { renderer, scene, camera } = this.player.vp
    const first = this.player.focus.composer?.passes[0]
    if (first instanceof RenderPass) first.render(renderer, gb, gb, 0, false)
    else {
      renderer.setRenderTarget(gb)
      renderer.clear()
      renderer.render(scene, camera)
    }
  }

  private onCard(texture: Texture): WebGLTexture {
    return (this.player.vp.renderer.properties.get(texture) as { __webglTexture: WebGLTexture })
      .__webglTexture
  }

  /** The renderer forgets what it believed to be bound. */
  private handBack(): void {
    const { renderer } = this.player.vp
    this.stages?.gl.bindVertexArray(null)
    renderer.resetState()
    renderer.setRenderTarget(null)
  }

  private announce(state: Partial<PhotoState>): void {
    Object.assign(photoState, state)
    notifyPhotoState()
    this.surChange?.()
  }
}

/** Answers the milliseconds that it waited. */
async function compileAll(programs: PhotoProgram[]): Promise<number> {
  const start = performance.now()
  while (!programs.every(program => program.compiled)) {
    if (performance.now() - start > COMPILE.limitMs) throw new Error('shaders trop longs à compiler')
    await new Promise(resolve => setTimeout(resolve, COMPILE.pollMs))
  }
  const waited = Math.round(performance.now() - start)
  for (const program of programs) program.finish()
  return waited
}
