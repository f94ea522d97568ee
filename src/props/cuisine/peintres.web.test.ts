/*
 * Paints two textures with the painter in its comparison mode, then checks the differences it
 * recorded between card and processor.
 */
import { WebGLRenderer } from 'three'
import { expect, test } from 'vitest'
import type { PainterStats } from '../../world/textures/painter'

const page = globalThis as { __peintre?: string; __peintGPU?: PainterStats }
// Set before the dynamic imports, since a static import would run ahead of this line.
page.__peintre = 'comparer'
const { installGpuPainter } = await import('../../world/textures/painter')
const { deskBlotterTexture } = await import('../assises/textures')
const { endGrainTexture } = await import('./textures-boucherie')

test("the card paints the butcher's block and the desk's blotter as the processor does", async () => {
  installGpuPainter(new WebGLRenderer())
  endGrainTexture()
  deskBlotterTexture('#1e3a26')
  await Promise.resolve()
  const { repli, ecarts } = page.__peintGPU!
  // `repli` must be 0, with exactly two entries.
  expect([repli, Object.values(ecarts).map(({ max }) => max <= 3)]).toEqual([0, [true, true]])
})
