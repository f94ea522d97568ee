// Draws each frame: straight to the screen, or sharp only where Dada aims. Before play it shows the graphics card
// every material on every way, so that nothing has to be compiled while monsters come.

import {
  DepthTexture,
  HalfFloatType,
  type Material,
  type Mesh,
  type Object3D,
  type PerspectiveCamera,
  ShaderMaterial,
  type SpotLight,
  SRGBColorSpace,
  UniformsUtils,
  Vector2,
  Vector3,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { EffectComposer } from 'three/addons/postprocessing/EffectComposer.js'
import { FullScreenQuad, Pass } from 'three/addons/postprocessing/Pass.js'
import { RenderPass } from 'three/addons/postprocessing/RenderPass.js'
import { ShaderPass } from 'three/addons/postprocessing/ShaderPass.js'
import { BokehShader } from 'three/addons/shaders/BokehShader.js'
import { CopyShader } from 'three/addons/shaders/CopyShader.js'
import { bindBloomButton, renderBloom } from '../../effects/image/bloom'
import { damp } from '../../shared/maths'
import { readStoredText, writeStoredText } from '../../shared/storage'
import type { Viewport } from '../../world/render/viewport'
import type * as T from '../types'
import { tellLampsPlainly, type UniformNode } from './lamp-uniforms'
import { compileScene, type Program, waitForPrograms } from './programs'

export const DOF_APERTURE = 0.0028
export const DOF_MAX_BLUR = 0.014
/** What lies behind the focus is blurred by so much of what lies before it. */
export const DOF_FAR_SCALE = 0.12
/** Metres: in first person nothing nearer is blurred. */
export const DOF_EYE_CUT = 1.3

/** Below it, nobody sees the blur. */
const SHARP = 0.01
const NEAREST_FOCUS = 0.5
const STORED_AA = 'vantorel.aa'

const _forward = new Vector3()
const _buffer = new Vector2()

export class FocusRenderer implements T.FocusRenderer {
  amount = 0
  dist = 6
  aa = true
  hideInDepth: Object3D[] = []
  eyes = false
  readonly size = new Vector2()
  /** With the depth of field. */
  readonly composer: EffectComposer
  readonly bokeh: BokehPass
  /** Without antialiasing. */
  readonly plain: EffectComposer
  /** Programs that are being compiled. */
  enCours: Program[] = []

  constructor(readonly vp: Viewport) {
    const { renderer, scene, camera } = vp
    this.composer = newComposer(renderer)
    for (const target of [this.composer.renderTarget1, this.composer.renderTarget2]) {
      target.depthTexture = new DepthTexture(target.width, target.height)
    }
    this.bokeh = new BokehPass(camera as PerspectiveCamera, () => this.eyes)
    this.composer.addPass(new DepthScenePass(scene, camera, () => this.hideInDepth))
    this.composer.addPass(this.bokeh)
    this.composer.addPass(new ShaderPass(CopyShader))
    bindBloomButton(document.getElementById('bloom'))

    this.plain = newComposer(renderer)
    this.plain.addPass(new RenderPass(scene, camera))
    this.plain.addPass(new ShaderPass(CopyShader))
    this.aa = storedAntialiasing()
    this.resize()
    this.bindButton(document.getElementById('aa'))
  }

  resize(): void {
    const { renderer } = this.vp
    renderer.getSize(this.size)
    const { x, y } = renderer.getDrawingBufferSize(_buffer)
    this.composer.setSize(x, y)
    this.plain.setSize(x, y)
  }

  update(step: number, amount: number, point?: Vector3 | null): void {
    if (point) {
      const { camera } = this.vp
      const forward = camera.getWorldDirection(_forward)
      const depth = forward.dot(point) - forward.dot(camera.position)
      this.dist += (Math.max(NEAREST_FOCUS, depth) - this.dist) * damp(8, step)
    }
    this.amount = amount
    const { focus, aperture } = this.bokeh.uniforms
    focus.value = this.dist
    aperture.value = DOF_APERTURE * amount * Math.min(1, (6 / this.dist) ** 1.5)
  }

  render(): void {
    const { renderer, scene, camera } = this.vp
    if (this.amount >= SHARP) this.through(this.composer)
    else if (this.aa) renderer.render(scene, camera)
    else this.through(this.plain)
    renderBloom(renderer, scene, camera)
  }

  private through(composer: EffectComposer): void {
    const { x, y } = this.vp.renderer.getDrawingBufferSize(_buffer)
    const { width, height } = composer.renderTarget1
    if (width !== x || height !== y) this.resize()
    composer.render()
  }

  /** Starts compiling what the scene needs, without waiting. */
  lancer(): void {
    const { renderer, scene, camera } = this.vp
    this.enCours.push(...compileScene(renderer, scene, camera))
  }

  /** Ends when everything is compiled and was drawn once on every way. */
  async prechauffer(): Promise<void> {
    const { renderer, scene, camera } = this.vp
    const target = renderer.getRenderTarget()
    this.resize()
    this.lancer()
    const programs = this.enCours
    this.enCours = []
    await waitForPrograms(renderer, programs)

    const culled: Object3D[] = []
    const lamps: SpotLight[] = []
    scene.traverse(object => {
      if (object.frustumCulled) culled.push(object)
      const { isLight, castShadow, shadow } = object as SpotLight
      if (isLight && castShadow && shadow) lamps.push(object as SpotLight)
    })
    // Every lamp's shadows as the first frame needs them. Then one lamp of a kind shows the card whatever throws one.
    for (const { shadow } of lamps) shadow.needsUpdate = true
    renderer.setRenderTarget(null)
    renderer.render(scene, camera)
    const others = lamps.filter((lamp, i) => lamps.findIndex(({ type }) => type === lamp.type) < i)
    const live = others.filter(({ shadow }) => shadow.autoUpdate)
    for (const { shadow } of live) shadow.autoUpdate = false
    for (const lamp of lamps) lamp.shadow.needsUpdate = !others.includes(lamp)
    const { shadowMap } = renderer
    const { autoUpdate } = shadowMap
    try {
      this.showAll(culled)
      renderer.setRenderTarget(target)
      this.composer.render()
      // the stages that finish a frame
      this.render()
    } finally {
      for (const { shadow } of live) shadow.autoUpdate = true
      shadowMap.autoUpdate = autoUpdate
      renderer.setRenderTarget(target)
    }
    for (const program of (renderer.info.programs ?? []) as Program[]) {
      tellLampsPlainly(program.getUniforms() as unknown as UniformNode)
      // Kept for the page: it would go with the last body that has it, and be compiled again for the next.
      program.usedTimes++
    }
  }

  /** Every way to the screen, with what the camera doesn't see as well. Shadows stay still afterwards. */
  private showAll(culled: readonly Object3D[]): void {
    const { renderer, scene, camera } = this.vp
    const aside = new WebGLRenderTarget(64, 64, { type: HalfFloatType })
    asScreen(aside, renderer)
    camera.userData.toutVoir = true
    for (const object of culled) object.frustumCulled = false
    try {
      renderer.render(scene, camera)
      // They are the same on every way, and a lamp draws the whole map six times.
      renderer.shadowMap.autoUpdate = false
      if (!this.aa) this.plain.render()
      this.composer.render()
      renderer.setRenderTarget(aside)
      renderer.render(scene, camera)
    } finally {
      for (const object of culled) object.frustumCulled = true
      delete camera.userData.toutVoir
      aside.dispose()
    }
  }

  private bindButton(button: HTMLElement | null): void {
    if (!button) return
    const show = () => {
      button.textContent = `AA : ${this.aa ? 'oui' : 'non'}`
      button.classList.toggle('on', this.aa)
    }
    button.hidden = false
    button.addEventListener('click', () => {
      this.aa = !this.aa
      writeStoredText(STORED_AA, this.aa ? '1' : '0')
      show()
    })
    show()
  }
}

function storedAntialiasing(): boolean {
  return readStoredText(STORED_AA) !== '0'
}

/** Its size is counted in pixels of the drawing buffer, which are whole in the retro look too. */
function newComposer(renderer: WebGLRenderer): EffectComposer {
  const { x, y } = renderer.getDrawingBufferSize(_buffer)
  const composer = new EffectComposer(renderer, new WebGLRenderTarget(x, y, { type: HalfFloatType }))
  composer.setPixelRatio(1)
  shareScreenOutput(composer)
  return composer
}

/** Lets materials draw into a composer with the very programs that draw to the screen. */
export function shareScreenOutput({ renderer, renderTarget1, renderTarget2 }: EffectComposer): void {
  asScreen(renderTarget1, renderer)
  asScreen(renderTarget2, renderer)
}

function asScreen(target: WebGLRenderTarget, { outputColorSpace }: WebGLRenderer): void {
  Object.assign(target, { isXRRenderTarget: true })
  target.texture.colorSpace = outputColorSpace || SRGBColorSpace
}

/** The scene, with some transparent things kept out of the depth that the blur reads. */
class DepthScenePass extends RenderPass {
  private readonly silenced: Material[] = []

  constructor(
    scene: ConstructorParameters<typeof RenderPass>[0],
    camera: ConstructorParameters<typeof RenderPass>[1],
    private readonly hidden: () => Object3D[],
  ) {
    super(scene, camera)
  }

  override render(...args: Parameters<RenderPass['render']>): void {
    const { silenced } = this
    for (const object of this.hidden()) object.traverseVisible(this.silence)
    try {
      super.render(...args)
    } finally {
      for (const material of silenced) material.depthWrite = true
      silenced.length = 0
    }
  }

  private readonly silence = (object: Object3D) => {
    const { material } = object as Mesh
    if (Array.isArray(material)) material.forEach(this.silenceOne)
    else if (material) this.silenceOne(material)
  }
  private readonly silenceOne = (material: Material) => {
    if (!material.transparent || !material.depthWrite) return
    material.depthWrite = false
    this.silenced.push(material)
  }
}

const FACTOR = 'float factor = ( focus + viewZ );'

/** Blurs by the depth that the scene left behind, where the stock pass would draw it all a second time. */
class BokehPass extends Pass {
  readonly uniforms = {
    ...UniformsUtils.clone(BokehShader.uniforms),
    eyes: { value: 0 },
  } as Record<string, { value: unknown }>
  private readonly quad: FullScreenQuad

  constructor(
    private readonly camera: PerspectiveCamera,
    private readonly firstPerson: () => boolean,
  ) {
    super()
    const { uniforms } = this
    uniforms.focus.value = 6
    uniforms.aperture.value = 0
    uniforms.maxblur.value = DOF_MAX_BLUR
    this.quad = new FullScreenQuad(
      new ShaderMaterial({
        name: 'profondeur de champ',
        defines: { DEPTH_PACKING: 0, PERSPECTIVE_CAMERA: 1 },
        uniforms,
        vertexShader: BokehShader.vertexShader,
        fragmentShader: BokehShader.fragmentShader
          .replace('uniform float focus;', 'uniform float focus;\nuniform float eyes;')
          .replace(
            FACTOR,
            `${FACTOR}
            if (factor < 0.0) factor *= ${DOF_FAR_SCALE};
            if (-viewZ < eyes) factor = 0.0;`,
          ),
      }),
    )
  }

  override render(renderer: WebGLRenderer, write: WebGLRenderTarget, read: WebGLRenderTarget): void {
    const { uniforms, camera } = this
    uniforms.tColor.value = read.texture
    uniforms.tDepth.value = read.depthTexture
    uniforms.nearClip.value = camera.near
    uniforms.farClip.value = camera.far
    uniforms.aspect.value = camera.aspect
    uniforms.eyes.value = this.firstPerson() ? DOF_EYE_CUT : 0
    renderer.setRenderTarget(this.renderToScreen ? null : write)
    this.quad.render(renderer)
  }

  override dispose(): void {
    ;(this.quad.material as ShaderMaterial).dispose()
    this.quad.dispose()
  }
}
