// Every family of props, merged into the world builder's registries. Pages load it through `socle.ts`.

import { DRIP_PASSES } from '../effects/water/drips'
import { PUDDLE_PASSES } from '../effects/water/flaques'
import { REFLECTION_PASSES } from '../effects/water/reflets'
import { registerHooks, registerModels, registerServices } from '../world/registre'
import type { FinalHooks, FinalModels } from '../world/types'
import { ACCESSORY_HOOKS, ACCESSORY_MODELS } from './accessoires'
import { SEATING_PASSES } from './assises'
import { BUILDING_PASSES } from './batiments'
import { BRIC_MODELS, BRIC_PASSES } from './bric'
import { FENCE_MODELS, FENCE_PASSES } from './clotures'
import { KITCHEN_PASSES } from './cuisine'
import { OUTDOOR_MODELS, OUTDOOR_PASSES } from './dehors'
import { inventoryModelAsync, inventoryModelNow, itemMarkerModel, preloadItemModels } from './items'
import { CAMP_MODELS, CAMP_PASSES } from './labo'
import { hangHeight, MANOR_PASSES } from './manoir'
import { INTERIOR_MODELS, INTERIOR_PASSES } from './meubles'
import { RITUAL_PASSES } from './rituel'
import { SALON_PASSES } from './salon'
import { TEXTILE_PASSES } from './textiles'
import { CAR_MODELS, CAR_PASSES } from './vehicules'

/**
 * Spread over these seven tables are 158 distinct keys, and the test beside this module holds them
 * to that. A model added or removed means changing the count there too. As no key may repeat, the
 * order of the tables settles no clash.
 */
export const MODEL_TABLES: readonly FinalModels[] = [
  OUTDOOR_MODELS,
  INTERIOR_MODELS,
  CAMP_MODELS,
  CAR_MODELS,
  FENCE_MODELS,
  ACCESSORY_MODELS,
  BRIC_MODELS,
]

/**
 * Passes from the water effects are registered beside those of the props and come under the same
 * test: 38 keys in total, none in two tables.
 */
export const HOOK_TABLES: readonly FinalHooks[] = [
  OUTDOOR_PASSES,
  PUDDLE_PASSES,
  DRIP_PASSES,
  REFLECTION_PASSES,
  FENCE_PASSES,
  INTERIOR_PASSES,
  CAMP_PASSES,
  BUILDING_PASSES,
  CAR_PASSES,
  ACCESSORY_HOOKS,
  RITUAL_PASSES,
  BRIC_PASSES,
  MANOR_PASSES,
  TEXTILE_PASSES,
  SEATING_PASSES,
  KITCHEN_PASSES,
  SALON_PASSES,
]

// Runs while the module is being evaluated, so importing it is what fills the registries, once per
// program.
for (const table of MODEL_TABLES) registerModels(table)
for (const table of HOOK_TABLES) registerHooks(table)
// The shorthand makes each imported name the key it is registered under, so renaming one here
// renames the service.
registerServices({ preloadItemModels, inventoryModelNow, inventoryModelAsync, itemMarkerModel, hangHeight })
