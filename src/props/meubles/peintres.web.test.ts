/*
 * Compares what the graphics card paints with what the processor paints, then reads single texels
 * to find drips below a slogan and the picture that replaces a failed image. The page's setting
 * comes first, then the modules are loaded, then the painter is installed; textures asked for
 * after that leave their figures in `__peintGPU`.
 */
import { type Texture, WebGLRenderer } from 'three'
import { expect, test, vi } from 'vitest'
import { readPixels } from '../../shared/canvas'
import type { PainterStats } from '../../world/textures/painter'

const page = globalThis as { __peintre?: string; __peintGPU?: PainterStats }
page.__peintre = 'comparer'
/**
 * Static imports run before a module's own statements, so these are dynamic: the painter would
 * otherwise load before `__peintre` is set.
 */
const { installGpuPainter } = await import('../../world/textures/painter')
const tex = await import('../manoir-tex')
const { giltMaterial } = await import('../murs/dorure')
const { graffitiTexture } = await import('../murs/graffiti')
const { sigilTexture } = await import('../murs/sceau')
const { buildIronBed } = await import('../textiles/lit-de-fer')
const { dustSheetMaterial, textileVelvet } = await import('../textiles/matieres')
const { foxedTainTexture } = await import('../textiles/tain')

function alphaAt(texture: Texture, x: number, y: number): number {
  const { data, width } = readPixels(texture.image as HTMLCanvasElement)
  return data[4 * (y * width + x) + 3]
}

test('the card paints the interiors as the processor does', async () => {
  const warn = vi.spyOn(console, 'warn')
  installGpuPainter(new WebGLRenderer())
  for (const paper of Object.values(tex.WALLPAPERS)) paper()
  for (const tone of ['or', 'vieil-or', 'ebene'] as const) giltMaterial(tone)
  tex.wainscotTexture()
  tex.velvetTexture('#5a1414')
  textileVelvet('#4c130f')
  dustSheetMaterial('canapé', 7504)
  buildIronBed()
  foxedTainTexture(0.62, 0.62, 0.085)
  const sigil = sigilTexture(1, 2.2, 0.5)
  await Promise.resolve()

  const { repli, ecarts } = page.__peintGPU!
  expect([repli, warn.mock.calls, Object.keys(ecarts).length]).toEqual([0, [], 18])
  // the sigil is cut out by thresholds on noise: a texel in ten thousand may fall on the other side
  const { 'symbole:1': cutOut, ...others } = ecarts
  expect(Object.entries(others).filter(([, { max }]) => max > 3)).toEqual([])
  expect(cutOut.loin / cutOut.px).toBeLessThan(1e-4)
  expect([alphaAt(sigil, 256 + 50, 256), alphaAt(sigil, 2, 2)]).toEqual([0, 0])
  // The edge may shift by a texel or so, hence one opaque texel among four neighbours, x = 336 to
  // 339, is enough.
  expect([0, 1, 2, 3].map(k => alphaAt(sigil, 256 + 80 + k, 256))).toContain(255)
})

test('paint runs down from a slogan', () => {
  // Row 78 is 39 on the motif's grid, 11 below the second line's y of 28.
  const below = Array.from({ length: 128 }, (_, x) => alphaAt(graffitiTexture(1), x, 78))
  expect(below.some(alpha => alpha > 150)).toBe(true)
})

test('a painting without its image is painted by hand', async () => {
  // Nothing is fetched: setting `src` queues an error event, so the first reading of `skull` still
  // sees the canvas as it was before the failure.
  const src = vi.spyOn(HTMLImageElement.prototype, 'src', 'set').mockImplementation(function (
    this: HTMLImageElement,
  ) {
    queueMicrotask(() => this.dispatchEvent(new Event('error')))
  })
  const texture = tex.paintingTexture(17)
  tex.paintingTexture(17)
  const skull = () => readPixels(texture.image as HTMLCanvasElement).data[4 * (29 * 48 + 19)]
  expect(skull()).toBeLessThan(60)
  await expect.poll(skull).toBeGreaterThan(120)
  // Two calls for the same painting make one request.
  expect(src.mock.calls).toEqual([['./textures/tableaux/17.png']])
})
