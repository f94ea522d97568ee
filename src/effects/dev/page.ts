// `postfx.html`: the engine on a map, under a panel on which the game's default look is tried out and kept.

import '../../socle'
import type { PlayerApi } from '../../engine/types'
import type { MapWorld } from '../../world/types'
import { installPostEffects } from '../image/install'
import { POSTFX_PRESETS } from '../image/presets'
import { DEFAULT_POSTFX, postfxStore } from '../image/store'
import { PresetPanel } from './panel'

const DEFAULT_MAP = 'ext-v3ts4y--the-fall'
const STORY_TYPES = new Set(['trigger', 'monster', 'spawn', 'note'])
const VISIBLE_ZONES = new Set(['tronc', 'brume', 'marche'])

const address = new URL(location.href)
// The address gets its `carte` before startEngine() imports the engine. A map already named there
// is kept, and replaceState swaps the address without a reload or a new history entry.
if (!address.searchParams.has('carte')) {
  address.searchParams.set('carte', DEFAULT_MAP)
  history.replaceState(null, '', address)
}
document.body.classList.add('postfx')

const player = await startEngine()
hideStoryMarkers(player.world!.W)
const R = installPostEffects(player, (await postfxStore.choisi()) ?? DEFAULT_POSTFX)
const panel = new PresetPanel(R)
Object.assign(globalThis, {
  __postfx: { R, EFFETS: POSTFX_PRESETS, cycle: (d: number) => panel.cycle(d), draw: () => panel.draw() },
})

/** With the elements of its own page, so that these are written once. */
async function startEngine(): Promise<PlayerApi> {
  const page = new DOMParser().parseFromString(await (await fetch('./player.html')).text(), 'text/html')
  // The player's elements must be in the document before the import below, because a module's
  // top-level code runs as soon as it is imported. Scripts directly under its body are left out.
  document.body.prepend(...page.querySelectorAll('body > :not(script)'))
  await import('../../engine/main')
  const player = globalThis.__player!
  // The engine sets these two in its own time, so this looks again every 150 ms until both exist.
  // There is no time limit.
  while (!player.world || !player.focus) await new Promise(resolve => setTimeout(resolve, 150))
  return player
}

function hideStoryMarkers({ group, items }: MapWorld): void {
  group.traverse(object => {
    // An object whose id leads to no item falls back to empty strings, matches neither test and
    // stays visible.
    const { type = '', kind = '' } = items.get(object.userData.itemId) ?? {}
    if (STORY_TYPES.has(type) || (type === 'zone' && !VISIBLE_ZONES.has(kind))) object.visible = false
  })
}
