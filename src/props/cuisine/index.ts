// The manor's kitchen.

import type { FinalHooks, FinalModels } from '../../world/types'
import { variantOf } from '../meubles/kit'
import { buildCupboard } from './armoire'
import { buildButcherBlock } from './billot'
import { buildJarShelf } from './bocaux'
import { buildPanRack } from './casseroles'
import { buildMeatHooks } from './crochets'
import { buildRange } from './cuisiniere'
import { buildSink } from './evier'
import { buildWorktop, WORKTOP_WIDTHS } from './plan-de-travail'
import { buildPlant } from './plantes'
import { buildDishes } from './vaisselle'

/**
 * Maps each kitchen furniture name to the function that builds it. Nothing is built here: the
 * caller looks up a name and calls the entry. Entries that come in several forms first pass the
 * requested variant, with the number of forms, through a shared helper. That number has to match
 * what the builder offers; the worktop takes it from its own table of widths, so the two cannot
 * drift apart.
 */
export const KITCHEN_MODELS: FinalModels = {
  'furniture/poêle': buildRange,
  'furniture/évier': buildSink,
  'furniture/armoire': ({ variant }) => buildCupboard(variantOf(variant, 2)),
  'furniture/plante': ({ variant }) => buildPlant(variantOf(variant, 3)),
  'furniture/casseroles': ({ variant }) => buildPanRack(variantOf(variant, 2)),
  'furniture/bocaux': ({ variant }) => buildJarShelf(variantOf(variant, 2)),
  'furniture/billot': buildButcherBlock,
  'furniture/crochets': ({ variant }) => buildMeatHooks(variantOf(variant, 2)),
  'furniture/vaisselle': ({ variant }) => buildDishes(variantOf(variant, 2)),
  'furniture/plan de travail': ({ variant }) => buildWorktop(variantOf(variant, WORKTOP_WIDTHS.length)),
}

export const KITCHEN_PASSES: FinalHooks = {}
