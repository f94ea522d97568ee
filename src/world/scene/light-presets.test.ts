/*
 * Checks the fallback to night, the independence of each returned preset, and the damping of
 * reflected sky.
 */
import { Color } from 'three'
import { expect, test } from 'vitest'
import { lightPreset, skyReflectionColor } from './light-presets'

test.each([undefined, null, {}, { lumiere: 'Nuit' }, { lumiere: 'jour ' }, { lumiere: 'constructor' }])(
  'without a light that is known, it is night: %j',
  map => {
    expect(lightPreset(map)).toMatchObject({ key: 'nuit', fogK: 1 })
  },
)

test('a preset is the caller’s own, with the direction of its sun', () => {
  const day = lightPreset({ lumiere: 'jour' })
  // The row holds [0.45, 1, 0.3], of length about 1.137; 0.45 / 1.137 gives 0.396.
  expect(day.dir.map(x => Math.round(x * 1000) / 1000)).toEqual([0.396, 0.88, 0.264])
  day.hemi[2] = 99
  expect(lightPreset({ lumiere: 'jour' }).hemi[2]).toBe(1.7)
})

test.each([
  ['jour', 0.0744],
  ['nuit', 0.8],
])('wet ground mirrors the sky of %s at %f of its strength', (lumiere, factor) => {
  const sky = new Color(lightPreset({ lumiere }).sky)
  // Dividing by the sky's blue and by k = 2 leaves 1 / (1 + 30 × luminance).
  expect(skyReflectionColor({ lumiere }, 2).b / sky.b / 2).toBeCloseTo(factor, 2)
})
