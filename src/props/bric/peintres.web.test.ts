/*
 * Paints a set of textures with the GPU painter in its comparing mode and checks the gaps it
 * records against the processor's result. The mode is set on the global object before the painter
 * is loaded, and the painter is installed before the first texture is asked for. The statistics
 * are read last, after a turn of the microtask queue.
 */
import { WebGLRenderer } from 'three'
import { expect, test, vi } from 'vitest'
import type { PainterStats } from '../../world/textures/painter'

const page = globalThis as { __peintre?: string; __peintGPU?: PainterStats }
page.__peintre = 'comparer'
/**
 * Loaded dynamically, because static imports would run before the mode above is set.
 */
const { installGpuPainter } = await import('../../world/textures/painter')
const { rng } = await import('../../shared/random')
const { weatheredTex } = await import('../accessoires/matieres')
const { layOutEmblems } = await import('../rituel/emblemes')
const { ritualGroundTex } = await import('../rituel/sol-peint')
const kit = await import('./kit')

test('the card paints the village as the processor does', async () => {
  const warn = vi.spyOn(console, 'warn')
  installGpuPainter(new WebGLRenderer())
  for (const kind of ['caisse', 'gris', 'chene'] as const) kit.boardAtlas(kind)
  kit.ringsAtlas()
  kit.baleTex()
  kit.drumTex('#2a4a7a')
  weatheredTex(1301)
  ritualGroundTex('sol', 11.5, layOutEmblems(1, rng(1)), 4321)
  await Promise.resolve()

  const { repli, ecarts } = page.__peintGPU!
  // No fallback, no warning, and eight textures compared: three boards, the rings, the bale, the
  // drum, the weathered wood and the ground.
  expect([repli, warn.mock.calls, Object.keys(ecarts).length]).toEqual([0, [], 8])
  expect(Object.entries(ecarts).filter(([, { max }]) => max > 3)).toEqual([])
})
