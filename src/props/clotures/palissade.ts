// One section of the village's palisade: eight logs, two rails lashed behind them, and the star.
import type { Group } from 'three'
import type { ModelOptions } from '../../world/types'
import { mergeByMaterial } from '../final'
import {
  at,
  halfLogRail,
  LASHING_Z,
  paintMarks,
  palisadeMaterials,
  palisadePost,
  palisadePostLayout,
  postMatrix,
  RAIL_HEIGHTS,
  RAIL_Z,
  railSeed,
  ropeLashing,
} from './pieux'

/** From afar, without its lashings. */
export function buildPalisade({ lod = false }: ModelOptions = {}): Group {
  const materials = palisadeMaterials()
  const posts = palisadePostLayout()
  const parts = posts.flatMap(post =>
    palisadePost(materials, post.k, post.r, post.h, post.tip, postMatrix(post), { far: lod }),
  )
  for (const y of RAIL_HEIGHTS) {
    parts.push(...halfLogRail(materials, 2, railSeed(y), at(0, y, RAIL_Z), { face: !lod }))
    if (lod) continue
    for (const { k, x } of posts) if (k % 2 === 0) parts.push(ropeLashing(materials, k, at(x, y, LASHING_Z)))
  }
  return mergeByMaterial([...parts, ...paintMarks(materials)], 'palissade')
}
