// What hangs on the manor's walls, or is painted on them and on its floors.

import type { FinalModels } from '../../world/types'
import { EASEL_COUNT, PAINTING_COUNT } from '../manoir-tex'
import { variantOf } from '../meubles/kit'
import { buildEasel } from './chevalet'
import { buildGraffiti, GRAFFITI_COUNT } from './graffiti'
import { buildMaskBoard } from './masques'
import { buildPegs } from './pateres'
import { buildSymbol, SIGIL_COUNT } from './sceau'
import { buildTableau } from './tableau'

/**
 * Pairs furniture names with the functions that build them. Four entries pass the requested
 * variant through `variantOf` together with the number of pictures there are, and the index it
 * gives picks the picture. The masks and the pegs take no parameters, so a variant changes nothing
 * there.
 */
export const WALL_ART_MODELS: FinalModels = {
  'furniture/chevalet': ({ variant }) => buildEasel(variantOf(variant, EASEL_COUNT, 3)),
  'furniture/tableau': ({ variant }) => buildTableau(variantOf(variant, PAINTING_COUNT)),
  'furniture/graffiti': ({ variant }) => buildGraffiti(variantOf(variant, GRAFFITI_COUNT)),
  'furniture/symbole': ({ variant }) => buildSymbol(variantOf(variant, SIGIL_COUNT)),
  'furniture/masques': buildMaskBoard,
  'furniture/patères': buildPegs,
}
