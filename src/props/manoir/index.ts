// The dressing of rooms.

import type { FinalHooks } from '../../world/types'

export const MANOR_PASSES: FinalHooks = {}
