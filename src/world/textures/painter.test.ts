/*
 * Runs the painter with a fake renderer on a one-pixel canvas whose reference picture is filled
 * with 7. Under "js" the job must go back to the caller with nothing compiled. Otherwise it is
 * accepted, drawing throws, and the reference must reach the canvas.
 */
import { Texture, type WebGLRenderer } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { createCanvas, readPixels } from '../../shared/canvas'

afterEach(() => {
  vi.restoreAllMocks()
  delete (globalThis as { __peintre?: string }).__peintre
})

/** A renderer that compiles and then fails to draw. */
const enPanne = () => ({
  getRenderTarget: () => null,
  setRenderTarget: vi.fn(),
  getContext: () => ({ flush() {} }),
  compile: vi.fn(),
  render() {
    throw new Error('contexte perdu')
  },
})

async function peindre(reglage: string, renderer: object) {
  ;(globalThis as { __peintre?: string }).__peintre = reglage
  // The painter reads `__peintre` once, at import, so each setting needs a fresh module.
  vi.resetModules()
  const painter = await import('./painter')
  painter.registerPainterMode('uni', 'vec4 peindre_uni(int x, int y, float u, float v) { return uP[0]; }')
  painter.installGpuPainter(renderer as unknown as WebGLRenderer)
  const canvas = createCanvas(1, 1)
  const reference = () => {
    const image = readPixels(createCanvas(1, 1))
    image.data.fill(7)
    return image
  }
  const prise = painter.queuePainterJob('k', canvas, new Texture(), 1, 1, () => ({ mode: 'uni' }), reference)
  // Queuing the job scheduled the flush as a microtask; it runs before this await resumes.
  await Promise.resolve()
  return { prise, octets: [...readPixels(canvas).data] }
}

test('with "js" the caller paints; a card that fails leaves no canvas blank', async () => {
  const renderer = enPanne()
  expect((await peindre('js', renderer)).prise).toBe(false)
  expect(renderer.compile).not.toHaveBeenCalled()

  const avertir = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await peindre('', renderer)).toEqual({ prise: true, octets: [7, 7, 7, 7] })
  expect(avertir.mock.calls[0]![0]).toMatch(/^peintre GPU : repli/)
})
