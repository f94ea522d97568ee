// The dressing of rooms, their stairs and balustrades.

import type { FinalHooks } from '../../world/types'
import { balustrade, stairs } from './escalier'
import { roomDress } from './habillage'
import { windowGlass } from './matieres'

export { hangHeight } from './accrochage'

export const MANOR_PASSES: FinalHooks = { roomDress, stairs, balustrade, windowGlass }
