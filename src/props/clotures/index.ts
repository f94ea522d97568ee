// Fences, and the breaches in a palisade.
import type { FinalHooks, FinalModels } from '../../world/types'
import { breaches } from './breches'
import { buildCedarHedge } from './haie'
import { buildDryStoneWall } from './muret'
import { buildPalisade } from './palissade'

/**
 * Each key joins an item's type and kind, and its builder makes one section; the pass below works
 * on a whole map.
 */
export const FENCE_MODELS: FinalModels = {
  'fence/palissade': buildPalisade,
  'fence/muret de pierre': buildDryStoneWall,
  'fence/haie': buildCedarHedge,
}

export const FENCE_PASSES: FinalHooks = { breaches }
