// What one sits on and sleeps in, and the commode with its mirror.

import type { FinalHooks, FinalModels } from '../../world/types'
import { variantOf } from '../meubles/kit'
import { buildFourPoster } from './baldaquin'
import { buildSofa } from './canape'
import { buildCommode } from './commode'
import { buildLaidCushion } from './coussin'
import { buildArmchair } from './fauteuil'
import { buildCampBed } from './lit-de-camp'
import { buildIronBed } from './lit-de-fer'
import { mirror } from './miroir'
import { buildClothesRail } from './portant'

/**
 * The position is the variant number, since variantOf picks an index below BEDS.length. Index 1 is
 * the iron bed and 2 the camp bed, as their cloth names lit#1 and lit#2 also have it, so changing
 * the order here changes which bed a placed variant shows.
 */
const BEDS = [buildFourPoster, buildIronBed, buildCampBed]

export const TEXTILE_MODELS: FinalModels = {
  'furniture/canapé': ({ variant }) => buildSofa(variantOf(variant, 2)),
  'furniture/fauteuil': ({ variant }) => buildArmchair(variantOf(variant, 2)),
  'furniture/lit': ({ variant }) => BEDS[variantOf(variant, BEDS.length)](),
  'furniture/commode': buildCommode,
  'furniture/portant': buildClothesRail,
  'furniture/coussin': buildLaidCushion,
}

export const TEXTILE_PASSES: FinalHooks = { mirror }
