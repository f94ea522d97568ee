// Buildings as one sees them from outside, and the estate's gate.

import type { FinalHooks } from '../../world/types'

export const BUILDING_PASSES: FinalHooks = {}
