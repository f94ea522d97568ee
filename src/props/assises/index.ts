// Tables, chairs, desks and the piano.

import type { FinalHooks, FinalModels } from '../../world/types'
import { buildChurchPew } from './banc'
import { buildDesk } from './bureau'
import { buildChair } from './chaise'
import { buildChest } from './coffre'
import { buildConsole } from './console'
import { buildGrandPiano } from './piano'
import { buildTable } from './tables'

/**
 * Ties each furniture key to its builder. Tables and chairs take a variant, 0 when none is given,
 * wrapped by remainder: 7 gives table 1 and chair 1. The other builders receive their arguments
 * untouched.
 */
export const SEATING_MODELS: FinalModels = {
  'furniture/table': ({ variant = 0 }) => buildTable(variant % 6),
  'furniture/chaise': ({ variant = 0 }) => buildChair(variant % 3),
  'furniture/piano': buildGrandPiano,
  'furniture/coffre': buildChest,
  "furniture/banc d'église": buildChurchPew,
  'furniture/bureau': buildDesk,
  'furniture/console': buildConsole,
}

/**
 * Empty: these pieces register no hooks here.
 */
export const SEATING_PASSES: FinalHooks = {}
