// What the families of props, effects and items add to a world. The world builder knows none of them by name:
// each family fills its rows here when its module is loaded, and until then the builder does without.

import { Group } from 'three'
import type { FinalHooks, FinalModels, WorldServices } from './types'

/**
 * Catalogue key → builder. Keys are made from map texts, so the tables inherit nothing. The names of the models'
 * materials tell what a bullet hits: see `surfaces.ts`.
 */
export const FINAL_MODELS: FinalModels = Object.create(null)

/** Hook name → function, called only when it is there. */
export const FINAL_HOOKS: FinalHooks = Object.create(null)

/** Always callable: what nobody has filled in answers with nothing. */
export const SERVICES: WorldServices = {
  preloadItemModels: async () => {},
  inventoryModelNow: () => null,
  inventoryModelAsync: async () => null,
  itemMarkerModel: () => new Group(),
  hangHeight: () => 0,
}

export function registerModels(models: FinalModels): void {
  Object.assign(FINAL_MODELS, models)
}

export function registerHooks(hooks: FinalHooks): void {
  Object.assign(FINAL_HOOKS, hooks)
}

export function registerServices(services: Partial<WorldServices>): void {
  Object.assign(SERVICES, services)
}
