// The floor of a room, and of the doorways that no sill crosses.

import type { Point2 } from '../../world/types'
import { FLOOR_UV_SCALE } from '../manoir-tex'
import { flatWithHoles } from './formes'
import { MANOR_MATERIALS } from './matieres'
import type { Dressing } from './types'

/** In front of the builder's slab. */
const RISE = 0.004

export function layFloor(
  { style, decor, e }: Dressing,
  outline: readonly Point2[],
  holes: readonly Point2[][] = [],
): void {
  const sheet = flatWithHoles([...outline], [...holes], e + RISE, 'up', FLOOR_UV_SCALE[style.floor])
  decor.bake(sheet, MANOR_MATERIALS.floor(style.floor), [e - 1, e + 1], 0.9, 3)
}
