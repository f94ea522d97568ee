// Fences, and the breaches in a palisade.

import type { FinalHooks, FinalModels } from '../../world/types'

export const FENCE_MODELS: FinalModels = {}

export const FENCE_PASSES: FinalHooks = {}
