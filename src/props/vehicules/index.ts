// Cars, and what they leave on the ground.

import type { FinalHooks, FinalModels } from '../../world/types'

export const CAR_MODELS: FinalModels = {}

export const CAR_PASSES: FinalHooks = {}
