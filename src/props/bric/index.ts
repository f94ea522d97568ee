// What lies and stands in the yards of Elk Hollow.

import type { Group } from 'three'
import type { FinalHooks, FinalModels, ModelBuilder } from '../../world/types'
import { buildClothesline } from '../chiffons/corde-a-linge'
import { variantOf } from '../meubles/assemblage'
import { buildRoadsideShrine } from './autel-de-route'
import { buildBench } from './banc'
import { buildFuelDrums } from './bidons'
import { buildMailbox } from './boite-aux-lettres'
import { buildCandleCluster } from './bougies'
import { buildWheelbarrow } from './brouette'
import { buildBranchCage } from './cage'
import { buildCrate } from './caisse'
import { buildYardChair } from './chaise'
import { buildScarecrow } from './epouvantail'
import { buildHayBale } from './foin'
import { buildCrookLantern } from './lanterne'
import { buildLatrines } from './latrines'
import { buildTools } from './outils'
import { buildSignboard } from './panneau'
import { buildPillory } from './pilori'
import { buildTyreStack } from './pneus'
import { buildHandPump } from './pompe'
import { buildVegetablePatch } from './potager'
import { buildChickenCoop } from './poulailler'
import { buildBucket } from './seau'
import { buildHideRack } from './sechoir'
import { buildWoodPile } from './tas-de-bois'
import { buildBarrel } from './tonneau'
import { buildTotem } from './totem'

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
  'prop/bidons': variants(2, buildFuelDrums),
  'prop/panneau': variants(3, buildSignboard),
  'prop/boîte aux lettres': variants(4, buildMailbox),
  'prop/chaise': variants(2, buildYardChair),
  'prop/lanterne': buildCrookLantern,
  'prop/bougies': buildCandleCluster,
  'prop/autel de route': buildRoadsideShrine,
}

export const BRIC_PASSES: FinalHooks = { 'prop:corde à linge': buildClothesline }

function variants(count: number, build: (variant: number) => Group): ModelBuilder {
  return ({ variant }) => build(variantOf(variant, count))
}
