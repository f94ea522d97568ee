// The last stage of a frame: draws the canvas again through the chosen look and the player's brightness, and
// lays scan lines or a mask over it where the look wants them.

import { NearestFilter, type ShaderMaterial, type Texture, Vector2, Vector3, type WebGLRenderer } from 'three'
import { hexToRgb } from '../../shared/colours'
import { lookShader, PALETTE_SLOTS, POSTFX_PRESETS, RETRO_PALETTES, type RetroLook } from './presets'
import { drawScreen, FrameCopy, MIN_SIDE, screenMaterial } from './screen'

/**
 * `render` compares looks by identity, so `fx` must hold an entry of the table, not a copy.
 */
const PLAIN = POSTFX_PRESETS[0]
const LAYER = 'postfx-calque'

const scanLines = (opacity: number) =>
  `repeating-linear-gradient(to bottom, rgb(0 0 0 / ${opacity}) 0 1px, transparent 1px 3px)`

// These are drawn by the page, in its pixels: they are finer than the canvas.
const LAYER_STYLE = /* css */ `
.${LAYER} { position: fixed; inset: 0; z-index: 4; pointer-events: none; overflow: hidden; }
.${LAYER}.crt {
  background:
    repeating-linear-gradient(to right,
      rgb(255 40 40 / 0.07) 0 1px, rgb(40 255 40 / 0.07) 1px 2px, rgb(60 60 255 / 0.07) 2px 3px),
    ${scanLines(0.32)};
}
.${LAYER}.crt::after {
  content: ""; position: absolute; inset: 0; border-radius: 3.5% / 5%;
  box-shadow: 0 0 0 60px #000, inset 0 0 90px rgb(0 0 0 / 0.75);
}
.${LAYER}.lignes { background: ${scanLines(0.14)}; }
.${LAYER}.jumelles {
  background: ${scanLines(0.25)}, radial-gradient(circle, transparent 41vmin, rgb(0 0 0 / 0.6) 44vmin, #000 46vmin);
}`

const _size = new Vector2()

export class RetroFilter {
  /** 0 the unfiltered image, 1 the full effect. */
  k = 1
  /** Screen pixels to a retro pixel. */
  px = 3
  /** False draws every look as the plain one. */
  on = true
  fx = PLAIN
  readonly calque = addLayer()
  /**
   * One object shared by the materials of the looks: a value written here reaches whichever of
   * them is drawn next, including those built earlier.
   */
  readonly uniforms = {
    tSrc: { value: null as Texture | null },
    uRes: { value: new Vector2() },
    uTime: { value: 0 },
    uK: { value: 1 },
    uGamma: { value: 1 },
    uPal: { value: Array.from({ length: PALETTE_SLOTS }, () => new Vector3()) },
    uPalN: { value: 0 },
  }
  private readonly mats = new Map<RetroLook, ShaderMaterial>()
  /**
   * Nearest sampling keeps the big pixels hard-edged when a look reads between two of them.
   */
  private readonly src = new FrameCopy(NearestFilter)
  private readonly born = performance.now()

  set(id: string): RetroLook {
    const { uPal, uPalN } = this.uniforms
    const { pal, css } = (this.fx = POSTFX_PRESETS.find(look => look.id === id) ?? PLAIN)
    const palette = pal ? RETRO_PALETTES[pal] : []
    // Bytes become 0 to 1, the range in which the shader compares colours: 'ff' gives 1.
    for (const [i, hex] of palette.entries()) uPal.value[i].fromArray(hexToRgb(`#${hex}`)).divideScalar(255)
    uPalN.value = palette.length
    this.calque.className = this.on && css ? `${LAYER} ${css}` : LAYER
    return this.fx
  }

  enable(on: boolean): void {
    this.on = on
    // Setting the same look again brings the layer's class in line with `on`.
    this.set(this.fx.id)
  }

  /** 0 to 1; a half leaves the image as it is. */
  luminosite(v: number): void {
    // Used as an exponent, so a value below 1 brightens: v = 1 gives 2 to the power −0.8, about
    // 0.57, v = 0 gives about 1.74, and 0.5 gives 1. NaN or an infinity counts as neutral.
    this.uniforms.uGamma.value = Number.isFinite(v) ? 2 ** ((0.5 - v) * 1.6) : 1
  }

  render(renderer: WebGLRenderer): void {
    const { tSrc, uRes, uTime, uK, uGamma } = this.uniforms
    const look = this.on ? this.fx : PLAIN
    // The plain look at neutral brightness would draw the same image again, so the copy and the
    // pass are spared.
    if (look === PLAIN && Math.abs(uGamma.value - 1) < 0.001) return
    const { x: w, y: h } = renderer.getDrawingBufferSize(_size)
    if (w < MIN_SIDE || h < MIN_SIDE) return
    const target = renderer.getRenderTarget()
    const { autoClear, info } = renderer
    const { autoReset } = info
    // The pass goes through the renderer like a scene. With `autoReset` on, its single quad would
    // replace the frame's counts of draw calls and triangles.
    renderer.autoClear = info.autoReset = false
    try {
      // Copy first: the pass writes to the canvas that it reads. `take` also binds the canvas,
      // which is why the caller's target was noted before.
      tSrc.value = this.src.take(renderer, w, h)
      uRes.value.set(w, h)
      uTime.value = (performance.now() - this.born) / 1000
      uK.value = this.k
      drawScreen(renderer, this.materialOf(look), null)
    } finally {
      renderer.setRenderTarget(target)
      renderer.autoClear = autoClear
      info.autoReset = autoReset
    }
  }

  private materialOf(look: RetroLook): ShaderMaterial {
    // Built on first use and kept, so a look that is never drawn costs no shader.
    if (!this.mats.has(look))
      this.mats.set(look, screenMaterial(`rétro : ${look.id}`, this.uniforms, lookShader(look)))
    return this.mats.get(look)!
  }
}

function addLayer(): HTMLElement {
  if (!document.getElementById('postfx-css')) {
    document.head.append(
      Object.assign(document.createElement('style'), { id: 'postfx-css', textContent: LAYER_STYLE }),
    )
  }
  return document.body.appendChild(Object.assign(document.createElement('div'), { className: LAYER }))
}
