// What stands on a village's squares and in its graveyard.

import type { FinalHooks, FinalModels } from '../../world/types'

export const ACCESSORY_MODELS: FinalModels = {}

export const ACCESSORY_HOOKS: FinalHooks = {}
