// Tables, chairs, desks and the piano.

import type { FinalHooks, FinalModels } from '../../world/types'

export const SEATING_MODELS: FinalModels = {}

export const SEATING_PASSES: FinalHooks = {}
