/*
 * Traces the coasts anew and fails when the stored data differ by one coordinate.
 */
import { expect, test } from 'vitest'
import { GLOBE_INLAND_SEAS, GLOBE_OUTLINES } from '../../src/props/salon/data/cotes'
import { tracerLeGlobe } from './cotes'

test('the same coastlines give the stored outlines', () => {
  expect(tracerLeGlobe()).toEqual({ terres: GLOBE_OUTLINES, mers: GLOBE_INLAND_SEAS })
})
