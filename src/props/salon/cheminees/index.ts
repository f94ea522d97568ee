// The three fireplaces: the hall's, the drawing room's and the hunter's.

import type { Group } from 'three'
import { buildCastIronFireplace } from './fonte'
import { buildHallFireplace } from './halle'
import { buildStoneFireplace } from './moellons'

export function buildFireplace(variant: number): Group {
  return [buildHallFireplace, buildCastIronFireplace, buildStoneFireplace][variant]()
}
