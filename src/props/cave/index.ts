// The living cellar under the manor.

import type { FinalHooks, FinalModels } from '../../world/types'

export const CELLAR_MODELS: FinalModels = {}

export const CELLAR_PASSES: FinalHooks = {}
