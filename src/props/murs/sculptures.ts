// The manor's trophies and statuary, by catalogue key.

import type { FinalHooks, FinalModels } from '../../world/types'
import { variantOf } from '../meubles/kit'
import { buildBust } from './buste'
import { buildStandingBear } from './ours'
import { buildStatue } from './statue'
import { buildTrophyHead, TROPHY_HEADS } from './trophee-ecu'

/**
 * variantOf brings whatever variant it receives, undefined included, to a valid index of
 * TROPHY_HEADS. That has to happen here, since buildTrophyHead reads its table without a check.
 */
export const SCULPTURE_MODELS: FinalModels = {
  'furniture/tête de cerf': ({ variant }) => buildTrophyHead(variantOf(variant, TROPHY_HEADS.length)),
  'furniture/buste': buildBust,
  'furniture/ours': buildStandingBear,
  'furniture/statue': buildStatue,
}

export const SCULPTURE_PASSES: FinalHooks = {}
