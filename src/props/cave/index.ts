// The living cellar under the manor.

import type { FinalHooks, FinalModels } from '../../world/types'
import { variantOf } from '../meubles/kit'
import { buildSapBasin } from './bassin'
import { buildWineRack } from './casier'
import { buildChains } from './chaines'
import { buildBoiler } from './chaudiere'
import { buildCocoon } from './cocon'
import { buildHeartFragment } from './coeur'
import { buildBonePile } from './ossements'
import { buildStrawBed } from './paille'
import { buildRoots } from './racines'
import { pipework } from './tuyauterie'

/**
 * Maps the name of each piece of cellar furniture to the function that builds it. Most builders
 * are listed as they are and get the caller's whole argument. The rack, the cocoon and the roots
 * sit behind arrows, which pass on just the number that variantOf draws from the requested
 * variant.
 */
export const CELLAR_MODELS: FinalModels = {
  'furniture/casier': ({ variant }) => buildWineRack(variantOf(variant, 2)),
  'furniture/chaudière': buildBoiler,
  'furniture/fragment': buildHeartFragment,
  'furniture/bassin de sève': buildSapBasin,
  'furniture/cocon': ({ variant }) => buildCocoon(variantOf(variant, 3)),
  'furniture/chaînes': buildChains,
  'furniture/paille': buildStrawBed,
  'furniture/os': buildBonePile,
  'furniture/racines': ({ variant }) => buildRoots(variantOf(variant, 2)),
}

/**
 * The pipes belong to no entry of the table above, so they are handed over as a pass.
 */
export const CELLAR_PASSES: FinalHooks = { pipework }
