// What the display settings do: full screen, and the retro filter's pixels, dither and brightness.

import { installPostEffects, type PostEffects } from '../../effects/image/install'
import { DEFAULT_POSTFX, postfxStore } from '../../effects/image/store'
import type { PlayerApi } from '../../engine/types'
import { inDesktopApp, inMobileApp, pixelScale, readOptions } from '../etat/options'

export function setFullscreen(on: boolean): void {
  if (inMobileApp) return
  // The desktop host listens to the console.
  if (inDesktopApp) console.log(on ? 'vantorel:plein-ecran' : 'vantorel:fenetre')
  else if (on && !document.fullscreenElement) document.documentElement.requestFullscreen?.().catch(() => {})
  else if (!on && document.fullscreenElement) document.exitFullscreen().catch(() => {})
}

/** When the game starts. Between two maps the window stays as the player has made it with F11. */
export function restoreWindow(): void {
  const depart = !document.referrer
  if (inDesktopApp && depart && !readOptions().pleinEcran) setFullscreen(false)
}

/** The chosen retro look, as the settings want it. */
export async function poserFiltre(player: PlayerApi): Promise<PostEffects> {
  const preset = (await postfxStore.choisi()) ?? DEFAULT_POSTFX
  const filter = installPostEffects(player, preset)
  applyDisplayOptions(filter, preset)
  return filter
}

/** Now, and after every change. */
export function applyDisplayOptions(filter: PostEffects, preset?: { px?: number } | null): void {
  let options = readOptions()
  const appliquer = () => {
    filter.photo(false)
    filter.pixels(options.pixels && !filter.photoActive() ? pixelScale(preset?.px) : 1)
    if (filter.on !== options.tramage) filter.enable(options.tramage)
    filter.luminosite(options.luminosite)
  }
  appliquer()
  filter.passePhoto.surChange = appliquer
  addEventListener('vantorel-options', ({ detail }) => {
    options = detail ?? readOptions()
    appliquer()
  })
}
