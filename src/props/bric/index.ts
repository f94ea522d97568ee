// What lies and stands in the yards of Elk Hollow.

import type { Group } from 'three'
import type { FinalHooks, FinalModels, ModelBuilder } from '../../world/types'
import { buildClothesline } from '../chiffons/corde-a-linge'
import { variantOf } from '../meubles/assemblage'
import { buildWheelbarrow } from './ferme/brouette'
import { buildHayBale } from './ferme/foin'
import { buildLatrines } from './ferme/latrines'
import { buildTools } from './ferme/outils'
import { buildHandPump } from './ferme/pompe'
import { buildVegetablePatch } from './ferme/potager'
import { buildChickenCoop } from './ferme/poulailler'
import { buildWoodPile } from './ferme/tas-de-bois'
import { buildFuelDrums } from './remise/bidons'
import { buildCrate } from './remise/caisse'
import { buildTyreStack } from './remise/pneus'
import { buildBucket } from './remise/seau'
import { buildBarrel } from './remise/tonneau'
import { buildBench } from './rue/banc'
import { buildMailbox } from './rue/boite-aux-lettres'
import { buildYardChair } from './rue/chaise'
import { buildClue } from './rue/indices'
import { buildCrookLantern } from './rue/lanterne'
import { buildSignboard } from './rue/panneau'
import { buildTracks } from './rue/traces'
import { buildRoadsideShrine } from './secte/autel-de-route'
import { buildCandleCluster } from './secte/bougies'
import { buildBranchCage } from './secte/cage'
import { buildScarecrow } from './secte/epouvantail'
import { buildPillory } from './secte/pilori'
import { buildHideRack } from './secte/sechoir'
import { buildTotem } from './secte/totem'

/**
 * Links each prop name to the function that builds its model. Builders with several forms go
 * through `variants`, which wraps them so that they receive a plain number; the others are stored
 * as they are and called with whatever the caller passes. Loading the module only fills the table:
 * no geometry is built until an entry is called.
 */
export const BRIC_MODELS: FinalModels = {
  'prop/tonneau': variants(4, buildBarrel),
  'prop/caisse': variants(3, buildCrate),
  'prop/tas de bois': variants(3, buildWoodPile),
  'prop/brouette': variants(2, buildWheelbarrow),
  'prop/banc': variants(2, buildBench),
  'prop/botte de foin': variants(3, buildHayBale),
  'prop/outils': variants(3, buildTools),
  'prop/seau': variants(2, buildBucket),
  'prop/épouvantail': buildScarecrow,
  'prop/potager': buildVegetablePatch,
  'prop/latrines': buildLatrines,
  'prop/poulailler': buildChickenCoop,
  'prop/cage': variants(2, buildBranchCage),
  'prop/totem': buildTotem,
  'prop/pilori': buildPillory,
  'prop/séchoir': variants(2, buildHideRack),
  'prop/pompe': buildHandPump,
  'prop/pneus': buildTyreStack,
  'prop/bidons': variants(3, buildFuelDrums),
  'prop/panneau': variants(4, buildSignboard),
  'prop/boîte aux lettres': variants(4, buildMailbox),
  'prop/chaise': variants(2, buildYardChair),
  'prop/lanterne': buildCrookLantern,
  'prop/bougies': variants(2, buildCandleCluster),
  'prop/autel de route': buildRoadsideShrine,
  'prop/indice': variants(3, buildClue),
}

/**
 * These keys carry a colon after `prop` where the table above has a slash, so a name can't be
 * moved from one table to the other unchanged.
 */
export const BRIC_PASSES: FinalHooks = { 'prop:corde à linge': buildClothesline, 'prop:traces': buildTracks }

/**
 * Takes `variant` out of the caller's argument, lets `variantOf` fit it to `count`, and passes the
 * result on. `count` has to agree with the builder: buildWoodPile indexes a list of three
 * functions, so it is registered with 3, and an index past 2 would find nothing to call. As a
 * function declaration it is hoisted, which lets the table above use it.
 */
function variants(count: number, build: (variant: number) => Group): ModelBuilder {
  return ({ variant }) => build(variantOf(variant, count))
}
