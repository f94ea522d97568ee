// What stands on a village's squares and in its graveyard.
import { mod } from '../../shared/maths'
import type { FinalHooks, FinalModels } from '../../world/types'
import { buildCart } from './charrette'
import { buildCultCross } from './croix'
import { fire } from './feu'
import { buildFountain } from './fontaine'
import { buildFirePit } from './foyer'
import { buildWell } from './puits'
import { buildStreetLamp } from './reverbere'
import { buildGrave } from './tombe'

/**
 * Links the key of each accessory to its builder. A variant of 1 turns the well into the fountain
 * and is passed to the cart as a flag; graves take a missing variant as 0 and fold others into
 * four kinds, so 5 builds kind 1.
 */
export const ACCESSORY_MODELS: FinalModels = {
  'prop/lampadaire': buildStreetLamp,
  'prop/puits': ({ variant }) => (variant === 1 ? buildFountain() : buildWell()),
  'prop/charrette': ({ variant }) => buildCart(variant === 1),
  'prop/croix': buildCultCross,
  'prop/feu de camp': buildFirePit,
  'prop/tombe': ({ variant = 0 }) => buildGrave(mod(variant, 4)),
}

export const ACCESSORY_HOOKS: FinalHooks = { fire }
