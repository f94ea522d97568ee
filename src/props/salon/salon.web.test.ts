/*
 * Draws models with WebGL and reads the pixels back, to test what exists only once shaders have
 * run. The painter is first told to compare its work with the processor's, and the modules that
 * use it are loaded after that. The other tests set the shared clock to a given second, render a
 * single row of pixels and read position or brightness from it.
 */
import {
  AmbientLight,
  FloatType,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { expect, test } from 'vitest'
import { flameTime } from '../../shared/horloge'
import { copyPatches } from '../../shared/patch'
import type { PainterStats } from '../../world/textures/painter'

const page = globalThis as { __peintre?: string; __peintGPU?: PainterStats }
// Static imports would run before this assignment, so the painter and the models are imported
// dynamically below it.
page.__peintre = 'comparer'
const { installGpuPainter } = await import('../../world/textures/painter')
const { SALON_MODELS } = await import('.')
const { CELLAR_MATERIALS, COCOON_MATERIALS } = await import('../cave/matieres')

const renderer = new WebGLRenderer()

/** The red of 400 pixels across 0.4 m at that height, at that second. */
function scan(object: Object3D, y: number, second: number): number[] {
  const camera = new OrthographicCamera(-0.2, 0.2, y + 0.001, y - 0.001, -1, 1)
  // A float target keeps values above 1, without which a glow of 2.95 would be cut off. The 1600
  // numbers are four channels for 400 pixels.
  const [target, pixels] = [new WebGLRenderTarget(400, 1, { type: FloatType }), new Float32Array(1600)]
  flameTime.value = second
  renderer.setRenderTarget(target)
  renderer.render(new Scene().add(object, new AmbientLight()), camera)
  renderer.readRenderTargetPixels(target, 0, 0, 400, 1, pixels)
  return [...pixels].filter((_, i) => i % 4 === 0)
}

test('the card paints rugs, blood and flesh as the processor does', async () => {
  installGpuPainter(renderer)
  for (const kind of ['tapis', 'sang'])
    for (const variant of [0, 1, 2]) SALON_MODELS[`furniture/${kind}`]({ variant })
  COCOON_MATERIALS.flesh()
  // The await lets pending microtasks run before the figures are read.
  await Promise.resolve()
  const { repli, ecarts } = page.__peintGPU!
  expect([repli, Object.keys(ecarts).filter(key => /^(tapis|sang|cave:chair)/.test(key)).length]).toEqual([
    0, 11,
  ])
  expect(Object.entries(ecarts).filter(([, { max }]) => max > 3)).toEqual([])
})

test("the pendulum's bob stands 54 mm aside after half a second", () => {
  const bob = (SALON_MODELS['furniture/horloge']({}) as Object3D).getObjectByName(
    'final:meuble:balancier-laiton',
  ) as Mesh
  // Halfway between the first and last lit pixels, measured from the centre of the row. A pixel is
  // 1 mm, so light from 250 to 258 gives 54.5 mm. The reversal changes the row itself, but by then
  // its first end has been found.
  const middle = (row: number[]) =>
    (row.findIndex(Boolean) + 399 - row.reverse().findIndex(Boolean)) / 2 - 199.5
  expect(Math.abs(middle(scan(bob, 0.97, 1)))).toBeLessThan(1)
  expect(Math.abs(middle(scan(bob, 0.97, 0.5)) - 54.4)).toBeLessThan(1)
})

test('the Heart glows 0.35 between beats and 2.95 at one', () => {
  // With black colour and white emission the red that is read is the factor of the glow itself.
  const white = copyPatches(
    CELLAR_MATERIALS.heart(),
    new MeshStandardMaterial({ color: '#000', emissive: '#fff' }),
  )
  const glow = [0, 0.5333, 2, 10 / 3].map(second =>
    scan(new Mesh(new PlaneGeometry(), white), 0, second)[200].toFixed(2),
  )
  expect(glow).toEqual(['2.95', '1.91', '0.35', '2.95'])
})
