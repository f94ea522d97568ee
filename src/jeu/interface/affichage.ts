// What the display settings do to the retro filter: its pixels, dither and brightness.

import { installPostEffects, type PostEffects } from '../../effects/image/install'
import { DEFAULT_POSTFX, postfxStore } from '../../effects/image/store'
import type { PlayerApi } from '../../engine/types'
import { pixelScale, readOptions } from '../etat/options'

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
