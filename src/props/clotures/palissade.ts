// One section of the village's palisade: eight logs, two rails lashed behind them, and the star.
import type { Group } from 'three'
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

export function buildPalisade(): Group {
  const materials = palisadeMaterials()
  const posts = palisadePostLayout()
  const parts = posts.flatMap(post =>
    palisadePost(materials, post.k, post.r, post.h, post.tip, postMatrix(post)),
  )
  for (const y of RAIL_HEIGHTS) {
    parts.push(...halfLogRail(materials, 2, railSeed(y), at(0, y, RAIL_Z)))
    for (const { k, x } of posts) if (k % 2 === 0) parts.push(ropeLashing(materials, k, at(x, y, LASHING_Z)))
  }
  return mergeByMaterial([...parts, ...paintMarks(materials)], 'palissade')
}
