// The army's field camp round the meteorite.

import type { FinalHooks, FinalModels } from '../../world/types'

export const CAMP_MODELS: FinalModels = {}

export const CAMP_PASSES: FinalHooks = {}
