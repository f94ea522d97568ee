import { expect, it } from 'vitest'
import { EcgTrace } from './ecg'

it.each([
  [68, false, 68],
  [150, false, 150],
  [68, true, 0],
])('at %i a minute, flat %s, the heart beats %i times', (bpm, flat, beats) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 104, height: 40 })
  const trace = new EcgTrace(canvas)
  let found = 0
  for (let t = 0; t < 60 * 60; t++) if (trace.step(1 / 60, { bpm, flat, colour: '#ff0000' })) found++
  expect(Math.abs(found - beats)).toBeLessThanOrEqual(flat ? 0 : 3)
  // how high the red line reaches: the beat's peak, or the line of the dead
  const { data } = trace.ctx!.getImageData(0, 0, 104, 40)
  const rows = new Set<number>()
  for (let i = 0; i < data.length; i += 4) if (data[i] === 255) rows.add(Math.floor(i / 4 / 104))
  expect(Math.max(...rows) >= 28).toBe(true)
  expect(Math.min(...rows)).toBeLessThanOrEqual(flat ? 28 : 14)
  expect(rows.size === 1).toBe(flat)
})
