// The manor's kitchen.

import type { FinalHooks, FinalModels } from '../../world/types'

export const KITCHEN_MODELS: FinalModels = {}

export const KITCHEN_PASSES: FinalHooks = {}
