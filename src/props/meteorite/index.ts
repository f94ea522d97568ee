// The meteorite, what it threw up, and a fragment of it.
import type { FinalModels } from '../../world/types'
import { buildMeteoriteDebris } from './eclat'
import { buildMeteorite, buildMeteoriteFragment } from './roche'

export const METEORITE_MODELS: FinalModels = {
  'prop/météorite': buildMeteorite,
  'prop/météorite:débris': buildMeteoriteDebris,
  'prop/fragment de météorite': buildMeteoriteFragment,
}
