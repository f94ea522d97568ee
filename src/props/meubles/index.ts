// The catalogue of all furniture.

import type { FinalHooks, FinalModels } from '../../world/types'

export const INTERIOR_MODELS: FinalModels = {}

export const INTERIOR_PASSES: FinalHooks = {}
