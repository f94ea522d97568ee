// Every family of props, merged into the world builder's registries. Pages load it through `socle.ts`.

import { registerHooks, registerModels } from '../world/registre'
import type { FinalHooks, FinalModels } from '../world/types'
import { ACCESSORY_HOOKS, ACCESSORY_MODELS } from './accessoires'
import { SEATING_PASSES } from './assises'
import { BUILDING_PASSES } from './batiments'
import { BRIC_MODELS, BRIC_PASSES } from './bric'
import { FENCE_MODELS, FENCE_PASSES } from './clotures'
import { KITCHEN_PASSES } from './cuisine'
import { CAMP_MODELS, CAMP_PASSES } from './labo'
import { MANOR_PASSES } from './manoir'
import { INTERIOR_MODELS, INTERIOR_PASSES } from './meubles'
import { RITUAL_PASSES } from './rituel'
import { SALON_PASSES } from './salon'
import { CAR_MODELS, CAR_PASSES } from './vehicules'

const OUTDOOR_MODELS: FinalModels = {}

const OUTDOOR_PASSES: FinalHooks = {}

export const MODEL_TABLES: readonly FinalModels[] = [
  OUTDOOR_MODELS,
  INTERIOR_MODELS,
  CAMP_MODELS,
  CAR_MODELS,
  FENCE_MODELS,
  ACCESSORY_MODELS,
  BRIC_MODELS,
]

export const HOOK_TABLES: readonly FinalHooks[] = [
  OUTDOOR_PASSES,
  FENCE_PASSES,
  INTERIOR_PASSES,
  CAMP_PASSES,
  BUILDING_PASSES,
  CAR_PASSES,
  ACCESSORY_HOOKS,
  RITUAL_PASSES,
  BRIC_PASSES,
  MANOR_PASSES,
  SEATING_PASSES,
  KITCHEN_PASSES,
  SALON_PASSES,
]

for (const table of MODEL_TABLES) registerModels(table)
for (const table of HOOK_TABLES) registerHooks(table)
