// What stands in for the managers of higher floors until they exist: nothing sounds or glows.

import type * as T from './types'

export class SoundKit implements T.SoundKit {
  readonly ctx = null
  unlock(): void {}
  shot(): void {}
  blast(): void {}
  rifle(): void {}
  pump(): void {}
  bolt(): void {}
  clink(): void {}
  burst(): void {}
}
