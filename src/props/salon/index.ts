// What stands in the salons and the hall.

import type { FinalHooks, FinalModels } from '../../world/types'
import { variantOf } from '../meubles/kit'
import { buildStarAltar } from './autel'
import { buildBookcase } from './bibliotheque'
import { buildFireplace } from './cheminees'
import { buildHollows } from './creux'
import { buildGlobe } from './globe'
import { buildLongcaseClock } from './horloge'
import { buildTelescope } from './lunette'
import { buildCandelabrumStand, buildChandelier, chaineLustre } from './lustre'
import { buildRadio } from './radio'
import { buildGunRack } from './ratelier'
import { buildBloodDecal } from './sang'
import { buildBellBoard } from './sonnettes'
import { buildTabernacle } from './tabernacle'
import { buildRug } from './tapis'

/**
 * Ties the names of the salon's furniture to the functions that build it. An entry with several
 * forms unpacks the variant and passes it through variantOf with a number of its own before
 * building; the rest hand their builder over directly. The keys are plain strings, accents
 * included, so a lookup has to spell them exactly so.
 */
export const SALON_MODELS: FinalModels = {
  'furniture/cheminée': ({ variant }) => buildFireplace(variantOf(variant, 3)),
  'furniture/bibliothèque': ({ variant }) => buildBookcase(variantOf(variant, 4)),
  'furniture/autel': buildStarAltar,
  'furniture/télescope': buildTelescope,
  'furniture/tapis': ({ variant }) => buildRug(variantOf(variant, 3)),
  'furniture/lustre': ({ variant }) => buildChandelier(variantOf(variant, 2)),
  'furniture/candélabre': buildCandelabrumStand,
  'furniture/horloge': buildLongcaseClock,
  'furniture/râtelier': buildGunRack,
  'furniture/globe': buildGlobe,
  'furniture/sang': ({ variant }) => buildBloodDecal(variantOf(variant, 3)),
  'furniture/radio': buildRadio,
  'furniture/sonnettes': buildBellBoard,
  'furniture/creux': ({ variant }) => buildHollows(variantOf(variant, 2)),
  'furniture/tabernacle': buildTabernacle,
}

/**
 * The shorthand makes the function's name the key as well, so renaming it in its own module also
 * renames the hook.
 */
export const SALON_PASSES: FinalHooks = { chaineLustre }
