// The outdoor world's own rows of the registries: what grows, the meteorite, the ground, the weather.
import type { FinalHooks, FinalModels } from '../world/types'
import { fog } from './meteo/brume'
import { weather } from './meteo/temps'
import { METEORITE_MODELS } from './meteorite'
import { meteorFx } from './meteorite/lueur'
import { rims, soilRim } from './sol/bourrelets'
import { groundCover } from './sol/herbe'
import { terrainSkin } from './sol/peau'
import { border } from './sol/pourtour'
import { redness } from './sol/rougeur'
import { paintPaths } from './sol/sentiers'
import { VEGETATION_MODELS } from './vegetation'
import { bigLog } from './vegetation/tronc'
import { buildJeep } from './vehicules/jeep'
import { headlights } from './vehicules/phares'

/**
 * Gathers the outdoor builders and passes into two tables, one of models by key and one of passes
 * by hook name. Later rows replace earlier ones with the same key, so the jeep's would win over a
 * spread one.
 */
export const OUTDOOR_MODELS: FinalModels = {
  ...VEGETATION_MODELS,
  ...METEORITE_MODELS,
  'prop/jeep': ({ variant } = {}) => buildJeep(variant),
}

/**
 * The shorthand makes each imported name the hook's name, so renaming an import here changes the
 * key too.
 */
export const OUTDOOR_PASSES: FinalHooks = {
  terrainSkin,
  fog,
  groundCover,
  border,
  meteorFx,
  redness,
  weather,
  soilRim,
  rims,
  paintPaths,
  bigLog,
  headlights,
}
