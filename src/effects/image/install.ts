// Puts the finishing stages into the engine's frame: the retro filter, or the camcorder look in its place.
// The game session, the title screen and the page of presets call it once.

import type { PostfxHost, PostfxPreset } from '../types'
import { PhotoPass } from './photo'
import { RetroFilter } from './retro'
import { checkedPreset } from './store'

/** The pixel size that the viewport's own retro ratio stands for. */
const VIEWPORT_PIXELS = 3

export function installPostEffects(
  player: PostfxHost,
  preset: Partial<PostfxPreset> | null = null,
): PostEffects {
  const effects = new PostEffects(player)
  const chosen = checkedPreset(preset)
  if (chosen) {
    effects.set(chosen.id)
    effects.k = chosen.k
    effects.pixels(chosen.px)
  }
  return effects
}

export type { PostEffects }

class PostEffects extends RetroFilter {
  readonly passePhoto: PhotoPass
  private sizedForPhoto = false

  constructor(private readonly player: PostfxHost) {
    super()
    const { vp, focus } = player
    this.passePhoto = new PhotoPass(player)
    const resize = vp.resize.bind(vp)
    vp.resize = () => {
      resize()
      this.sizeCanvas()
    }
    const render = focus.render.bind(focus)
    focus.render = () => {
      const filmed = this.film()
      if (this.calque.hidden !== filmed) this.calque.hidden = filmed
      if (filmed) return
      if (this.sizedForPhoto) vp.resize()
      render()
      this.render(vp.renderer)
    }
  }

  /** 1 leaves the retro look. */
  pixels(n: number): void {
    const { player } = this
    this.px = n
    if (player.vp.retro !== n > 1) player.setRetro(n > 1)
    player.vp.resize()
  }

  photo(on: boolean): void {
    this.passePhoto.activer(on)
  }

  photoActive(): boolean {
    return this.passePhoto.actif
  }

  /** True when the camcorder drew the frame. */
  private film(): boolean {
    if (!this.photoActive()) return false
    try {
      if (!this.sizedForPhoto) this.player.vp.resize()
      this.passePhoto.rendre()
      return true
    } catch (error) {
      this.passePhoto.echec(error)
      return false
    }
  }

  private sizeCanvas(): void {
    const { renderer, container, retro } = this.player.vp
    const { clientWidth: w, clientHeight: h } = container
    this.sizedForPhoto = this.photoActive()
    renderer.domElement.style.imageRendering = retro ? 'pixelated' : 'auto'
    if (this.sizedForPhoto) this.passePhoto.toile()
    else if (retro && this.px > 1 && this.px !== VIEWPORT_PIXELS && w && h) {
      renderer.setPixelRatio(1 / this.px)
      renderer.setSize(w, h)
    }
  }
}
