// What stands in the salons and the hall.

import type { FinalHooks, FinalModels } from '../../world/types'

export const SALON_MODELS: FinalModels = {}

export const SALON_PASSES: FinalHooks = {}
