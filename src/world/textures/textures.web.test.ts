/*
 * Runs the painter on a real WebGL renderer and compares its textures with those the processor
 * computes. The tests share one page, one renderer and one set of statistics, and their order
 * matters: jobs are queued after an install, painted once the awaited promise lets them run, and
 * the last test needs a painter that has already finished.
 */
import { type Texture, WebGLRenderer } from 'three'
import { expect, test, vi } from 'vitest'
import { canvas2d, readPixels } from '../../shared/canvas'
import type { PainterStats } from './painter'

const page = globalThis as { __peintre?: string; __peintGPU?: PainterStats }
page.__peintre = 'comparer'
/**
 * Loaded dynamically because static imports would be evaluated before the flag above is set.
 */
const { installGpuPainter, queuePainterJob, registerPainterMode } = await import('./painter')
const t = await import('./textures')
const { makeTexture } = await import('./tex')

const renderer = new WebGLRenderer()
const stats = page.__peintGPU!

test('the card paints every named texture as the processor does', async () => {
  const avertir = vi.spyOn(console, 'warn')
  installGpuPainter(renderer)
  const especes = [...t.BARK_TONES.keys(), ...t.LEAF_TONES.keys(), 'inconnue']
  const toutes: (Texture | false)[] = [
    ...especes.flatMap(e => [t.barkTex(e), t.leafTex(e), t.leafCardTex(e), t.needleTex(e)]),
    ...[...t.SOLS, 'lave'].map(t.groundTex),
    ...[0, 0.4, 1].map(t.cloudTex),
    ...[t.grassTex(true), t.grassTex(), t.haloTex(), t.fogTex(), t.smokeTex(), t.churnTex()],
    ...[t.meteorTex(), t.meteorGlow(), t.treelineTex(), t.brokenWoodTex()],
  ]
  // Species listed in both maps return the same cached texture twice, so distinct names are
  // counted, not calls.
  const noms = new Set(toutes.map(x => (x as Texture).name))
  await Promise.resolve()

  expect(stats.textures).toBe(noms.size)
  expect(stats.repli).toBe(0)
  expect(avertir).not.toHaveBeenCalled()
  expect(Object.keys(stats.ecarts)).toHaveLength(noms.size)
  const mauvaises = Object.entries(stats.ecarts).filter(([, e]) => e.max > 3)
  expect(mauvaises).toEqual([])
  expect(renderer.getRenderTarget()).toBeNull()

  const halo = readPixels(t.haloTex().image as HTMLCanvasElement).data
  // Pixel (32, 32) lies at u = v = 0.5, the exact centre, where the glow is full; the corner
  // checked next is wholly transparent.
  expect([...halo.slice((32 * 64 + 32) * 4, (32 * 64 + 33) * 4)]).toEqual([255, 210, 100, 255])
  expect(halo[3]).toBe(0)
  // Both covers round to 0.4 and so share one key.
  expect(t.cloudTex(0.42)).toBe(t.cloudTex(0.38))
})

test('one wrong sample of 32 passes; two give the reference for the whole flush', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  registerPainterMode(
    'uni',
    'vec4 peindre_uni(int x, int y, float u, float v) { return vec4(1, 2, 4, 255); }',
  )
  const rouge = (texture: Texture) => readPixels(texture.image as HTMLCanvasElement).data[0]
  // The samples of a texture of 32 × 1 pixels fall on each of them once.
  const essayer = async (faux: number) => {
    const mode = `faux${faux}`
    registerPainterMode(
      mode,
      `vec4 peindre_${mode}(int x, int y, float u, float v) { return vec4(x < ${faux} ? 200 : 90, 90, 90, 255); }`,
    )
    installGpuPainter(renderer)
    const fausse = makeTexture(mode, 32, () => () => [90, 90, 90], { h: 1, gpu: () => ({ mode }) })
    // The card paints blue 4 where the reference says 3. That is close enough to pass, and it
    // shows which of the two painted the neighbour.
    const voisine = makeTexture(`uni${faux}`, 64, () => () => [1, 2, 3], { gpu: () => ({ mode: 'uni' }) })
    // The counter runs on through all the tests, so only its increase is compared.
    const repli = stats.repli
    await Promise.resolve()
    return {
      rouge: rouge(fausse),
      bleu: readPixels(voisine.image as HTMLCanvasElement).data[2],
      repli: stats.repli - repli,
    }
  }
  expect(await essayer(1)).toEqual({ rouge: 200, bleu: 4, repli: 0 })
  expect(await essayer(2)).toEqual({ rouge: 90, bleu: 3, repli: 2 })
})

test('once it has painted, the painter declines until it is installed again', () => {
  const { canvas } = canvas2d(1, 1)
  const image = () => readPixels(canvas)
  // Relies on the flushes of the earlier tests; no install comes between them and this call.
  expect(queuePainterJob('tard', canvas, t.haloTex(), 1, 1, () => ({ mode: 'voile' }), image)).toBe(false)
})
