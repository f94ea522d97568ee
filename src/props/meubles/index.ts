// The catalogue of all furniture: every family's table, and the village's props that also stand indoors.

import type { Object3D } from 'three'
import type { FinalHooks, FinalModels, ModelBuilder } from '../../world/types'
import { SEATING_MODELS } from '../assises'
import { BRIC_MODELS } from '../bric'
import { CELLAR_MODELS, CELLAR_PASSES } from '../cave'
import { KITCHEN_MODELS } from '../cuisine'
import { WALL_ART_MODELS } from '../murs'
import { SCULPTURE_MODELS, SCULPTURE_PASSES } from '../murs/sculptures'
import { SALON_MODELS } from '../salon'
import { TEXTILE_MODELS } from '../textiles'
import { variantOf } from './assemblage'

/** Indoors the pile comes first, then the single crate and the broken one. */
const CRATES = [1, 0, 2]

export const FURNITURE_MODELS: FinalModels = {
  ...SEATING_MODELS,
  ...TEXTILE_MODELS,
  ...WALL_ART_MODELS,
  ...SCULPTURE_MODELS,
  ...KITCHEN_MODELS,
  ...SALON_MODELS,
  ...forward(
    'caisses',
    'caisse',
    build =>
      ({ variant }) =>
        build({ variant: CRATES[variantOf(variant, 3)] }),
  ),
  ...forward('tonneau'),
  ...forward(
    'tas de bois',
    'tas de bois',
    build =>
      ({ variant }) =>
        build({ variant: 1 + variantOf(variant, 2) }),
  ),
  ...forward('seau'),
  ...forward('outils'),
  ...forward('bidons'),
  ...forward('bougies', 'bougies', build => ask => stacked(build(ask))),
}

export const INTERIOR_MODELS: FinalModels = { ...FURNITURE_MODELS, ...CELLAR_MODELS }

export const INTERIOR_PASSES: FinalHooks = { ...SCULPTURE_PASSES, ...CELLAR_PASSES }

/** A kind of furniture that is a prop of the village. Without that prop, it keeps its sketch. */
function forward(kind: string, prop = kind, adapt = (build: ModelBuilder) => build): FinalModels {
  const build = BRIC_MODELS[`prop/${prop}`]
  return build ? { [`furniture/${kind}`]: adapt(build) } : {}
}

/** It stands on the furniture under it. */
function stacked(model: ReturnType<ModelBuilder>): Object3D {
  const { group, info = group.userData.info } = 'group' in model ? model : { group: model }
  group.userData.info = { ...info, stack: true }
  return group
}
