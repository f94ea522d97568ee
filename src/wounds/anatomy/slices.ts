// Work that is cut into slices for the frames, when it is wanted at once.
import type { Steps } from '../types'

export function runToEnd<T>(steps: Steps<T>): T {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}
