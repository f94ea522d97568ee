/*
 * Runs `releaseShaders` on a false clock and renderer, where destroying a program costs 10 ms and
 * each requested frame tries to draw.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Viewport } from '../../world/render/viewport'
import { releaseShaders } from './liberer'

afterEach(() => vi.unstubAllGlobals())

test('a slow graphics card gives the shaders back over several frames, in which nothing is drawn', async () => {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const drawn = vi.fn()
  let frames = 0
  const vp = { frame: drawn, renderer: { render: drawn } } as unknown as Viewport
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => {
    frames++
    vp.frame()
    vp.renderer.render({} as never, {} as never)
    frame()
  })
  const programs = Array.from({ length: 20 }, () => ({ destroy: vi.fn(() => (now += 10)) }))
  Object.assign(vp.renderer, { info: { programs }, getContext: () => ({ getError: () => 0 }) })

  await releaseShaders({ vp })
  expect(programs.map(({ destroy }) => destroy.mock.calls.length)).toEqual(programs.map(() => 1))
  // Four programs reach the 40 ms limit, so 20 make 5 waits, the last one after the last program.
  // The drawing calls land on the empty functions put in their place.
  expect([frames, drawn.mock.calls.length]).toEqual([5, 0])
  await releaseShaders(undefined)
})
