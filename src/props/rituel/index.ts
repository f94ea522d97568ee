// The place where the sect baptises.

import type { FinalHooks } from '../../world/types'
import { buildRitualPlace } from './place'

export const RITUAL_PASSES: FinalHooks = { 'prop:place rituelle': buildRitualPlace }
