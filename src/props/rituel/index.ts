// The place where the sect baptises.

import type { FinalHooks } from '../../world/types'

export const RITUAL_PASSES: FinalHooks = {}
