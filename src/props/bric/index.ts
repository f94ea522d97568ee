// What lies and stands in the yards of Elk Hollow.

import type { FinalHooks, FinalModels } from '../../world/types'

export const BRIC_MODELS: FinalModels = {}

export const BRIC_PASSES: FinalHooks = {}
