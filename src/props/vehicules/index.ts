// Cars, and what they leave on the ground.

import type { Group } from 'three'
import type { FinalHooks, FinalModels } from '../../world/types'
import { buildSedan } from './berline'
import { buildPickup } from './pick-up'
import { scorch, tireTracks } from './sol'

/** 1 is the burnt sedan, 2 the pickup, any other the sedan. */
export function buildCar(variant = 0): Group {
  return variant === 2 ? buildPickup() : buildSedan(variant === 1)
}

export const CAR_MODELS: FinalModels = { 'prop/voiture': ({ variant } = {}) => buildCar(variant) }

export const CAR_PASSES: FinalHooks = { tireTracks, scorch }
