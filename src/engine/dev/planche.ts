// The engine on the looking page.
import type { Planche } from '../../shared/planche-types'
import caches from './planche-caches'

export default { ...caches } satisfies Planche
