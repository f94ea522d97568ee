// Draws mirrors in the midst of a frame: borrows the renderer and the scene, and gives them back as they were.

import {
  Color,
  ColorManagement,
  type HemisphereLight,
  type Scene,
  SRGBColorSpace,
  Vector2,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from 'three'
import { retroSnapUniform } from '../../world/render/snap'
import type { ReflectionStats, ReflectionUniforms } from '../types'
import { programSortOrder, REFLECTION_SETTINGS, type ReflectionTarget } from './miroirs'

/**
 * Construction already changes the renderer and the scene, so each stage needs its `restore`, or
 * the rest of the frame goes on without background, shadow updates or its own clear colour.
 * Between the two, `draw` may run for several targets.
 */
export class MirrorStage {
  private readonly target: WebGLRenderTarget | null
  private readonly saved
  /**
   * A copy, because `draw` writes into the shared vector itself.
   */
  private readonly snap = new Vector2().copy(retroSnapUniform.value)
  /** That of the frame, so that the mirrors use the frame's own programs. */
  private readonly colorSpace: string
  /**
   * Fog wins over a plain background colour. With neither, the surfaces keep the sky colour they
   * had.
   */
  private readonly sky: Color | null
  /**
   * `ground` is the light's own colour object, not a copy: `lightFromBelow` swaps it for another
   * and never writes to it.
   */
  private readonly lights: { light: HemisphereLight; intensity: number; ground: Color }[] = []

  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly scene: Scene,
  ) {
    const { shadowMap } = renderer
    const { background } = scene
    const target = (this.target = renderer.getRenderTarget())
    if (!target) this.colorSpace = renderer.outputColorSpace
    else
      this.colorSpace =
        'isXRRenderTarget' in target ? target.texture.colorSpace : ColorManagement.workingColorSpace
    this.sky = scene.fog?.color ?? (background instanceof Color ? background : null)
    this.saved = {
      background,
      autoClear: renderer.autoClear,
      shadows: shadowMap.autoUpdate,
      shadowsDue: shadowMap.needsUpdate,
      matrices: scene.matrixWorldAutoUpdate,
      clear: renderer.getClearColor(new Color()),
      alpha: renderer.getClearAlpha(),
    }
    renderer.autoClear = true
    // Mirrors reuse the frame's shadow maps and world matrices, which must therefore be up to date
    // before a draw. A shadow update still due is saved, and falls to the frame after `restore`.
    shadowMap.autoUpdate = shadowMap.needsUpdate = scene.matrixWorldAutoUpdate = false
    // What stays transparent is sky.
    scene.background = null
    renderer.setClearColor(0, 0)
  }

  /** A floor sees the undersides of things, which would be black. */
  lightFromBelow(): void {
    // Looks only at the scene's direct children. Call it once per stage: a second call would dim
    // the lights again and save the dimmed values as the ones to restore.
    for (const light of this.scene.children as HemisphereLight[]) {
      if (!light.isHemisphereLight) continue
      this.lights.push({ light, intensity: light.intensity, ground: light.groundColor })
      light.intensity *= REFLECTION_SETTINGS.sol.fill
      light.groundColor = light.color
    }
    this.renderer.setOpaqueSort(programSortOrder(this.renderer))
  }

  /** Draws a readied target, and hands its image to the surfaces that these uniforms serve. */
  draw(
    target: ReflectionTarget,
    sets: readonly ReflectionUniforms[],
    reach: number,
    stats: ReflectionStats,
  ): void {
    const { renderer } = this
    const { width, height } = target.viewport
    const { render: counts, autoReset } = renderer.info
    // Without automatic reset the counters run on, so what stood there is taken off first: 40
    // before and 55 after add 15.
    if (!autoReset) {
      stats.calls -= counts.calls
      stats.tris -= counts.triangles
    }
    target.texture.colorSpace = this.colorSpace
    if (this.snap.x > 0) retroSnapUniform.value.set(width / 2, height / 2)
    // Stairs may be of the floor's material, and nothing may read the target that it draws into.
    for (const { tRefl } of sets) tRefl.value = null
    renderer.setRenderTarget(target)
    // Clearing obeys the depth mask, and a material drawn earlier in the frame may have left it
    // off; old depths would then stay in the target.
    renderer.state.buffers.depth.setMask(true)
    renderer.render(this.scene, target.cam)

    stats.calls += counts.calls
    stats.tris += counts.triangles
    stats.y.push(Math.round(target.y * 1000) / 1000)
    stats.size = [target.width, target.height, width, height]
    // Only now, when the target is no longer being drawn into, may the surfaces read it.
    for (const uniforms of sets) this.show(target, uniforms, reach)
  }

  restore(): void {
    const { renderer, scene, saved } = this
    renderer.setRenderTarget(this.target)
    renderer.autoClear = saved.autoClear
    renderer.shadowMap.autoUpdate = saved.shadows
    renderer.shadowMap.needsUpdate = saved.shadowsDue
    scene.matrixWorldAutoUpdate = saved.matrices
    retroSnapUniform.value.copy(this.snap)
    scene.background = saved.background
    renderer.setClearColor(saved.clear, saved.alpha)
    // Null means three's default order; the renderer offers no way to read a sort that was set
    // before.
    renderer.setOpaqueSort(null)
    for (const { light, intensity, ground } of this.lights) {
      light.intensity = intensity
      light.groundColor = ground
    }
  }

  /**
   * The texture is shared, but matrix, box and texel are copied, so they hold only for this draw
   * and must be handed over again after the next.
   */
  private show(target: ReflectionTarget, uniforms: ReflectionUniforms, reach: number): void {
    uniforms.tRefl.value = target.texture
    uniforms.uReflMat.value.copy(target.mat)
    uniforms.uReflBox.value.copy(target.box)
    uniforms.uReflTexel.value.copy(target.texel)
    uniforms.uReflY.value = target.y
    uniforms.uReflK.value = 1
    uniforms.uReflFar.value = reach
    uniforms.uReflSRGB.value = this.colorSpace === SRGBColorSpace ? 1 : 0
    if (this.sky) uniforms.uReflSky.value.copy(this.sky)
  }
}
