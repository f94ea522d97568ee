// Trees, bushes and broken wood.
import type { FinalModels } from '../../world/types'
import { BUSH_KINDS } from '../final'
import { BROKEN_STATES, buildTree } from './arbres'
import { buildBush } from './buissons'
import { buildTreeDebris, buildTreeDebrisPiece, DEBRIS_PIECES } from './debris'
import { TREE_SHAPES } from './essences'

/**
 * Fills a table of model builders as the module loads, so a bad key shows up at lookup and a bad
 * shape only when its builder is called.
 */
export const VEGETATION_MODELS: FinalModels = { 'tree/débris': buildTreeDebris }

for (const [species, { form }] of TREE_SHAPES) {
  // A stump gets the plain `tree/…` key alone; other forms get that key and one with a suffix for
  // each broken state.
  for (const state of form === 'stump' ? ['intact'] : ['intact', ...BROKEN_STATES]) {
    const key = state === 'intact' ? `tree/${species}` : `tree/${species}:${state}`
    VEGETATION_MODELS[key] = ({ variant, lod }) => buildTree(species, state, variant, lod)
  }
}
for (const piece of DEBRIS_PIECES)
  VEGETATION_MODELS[`tree/débris:${piece}`] = () => buildTreeDebrisPiece(piece)
for (const kind of BUSH_KINDS) VEGETATION_MODELS[`bush/${kind}`] = () => buildBush(kind)
