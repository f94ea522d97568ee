/*
 * Feeds findFlatBand invented profiles of slope and relief, and checks which stretch of the chest
 * it picks.
 */
import { expect, it } from 'vitest'
import { findFlatBand } from './hazmat-mark'

/** A chest that is flat between two heights and slopes everywhere else. */
const flat = (from: number, to: number) => (t: number) => (t > from && t < to ? 0.1 : 0.6)

// Heights are sampled every 0.0125 and a band reaches half a step past its outer samples: flat
// samples from 0.6 to 0.8 give 0.59375 to 0.80625.
it.each<[string, (t: number) => number | null, (t: number) => number | null, number[] | null]>([
  ['under the shoulders', flat(0.595, 0.805), () => 0, [0.59375, 0.80625]],
  ['below a collar that stands out', flat(0.595, 0.805), t => (t > 0.755 ? 0.01 : 0), [0.59375, 0.75625]],
  [
    'past a stretch too short to print on',
    t => Math.min(flat(0.845, 0.87)(t), flat(0.495, 0.605)(t)),
    () => 0,
    [0.49375, 0.60625],
  ],
  ['nowhere on a chest that slopes all over', () => 0.4, () => 0, null],
  ['nowhere when nothing was measured', () => null, () => null, null],
])('the print lies %s', (_, slope, dev, heights) => {
  const band = findFlatBand({ slope, dev })
  expect(band && [band.bottom, band.top]).toEqual(heights?.map(t => expect.closeTo(t, 6)) ?? null)
})
