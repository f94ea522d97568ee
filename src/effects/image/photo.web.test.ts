/*
 * Runs the camcorder pass on a real WebGL 2 context with networks small enough to work out by
 * hand. One host, one pass and one red wall serve the whole suite, so the state is set back before
 * each test and mocks are undone after it. `film` loads a network, switches the look on and draws
 * a frame; the tests then read the canvas or single texels of the finish's targets. The last ones
 * call the layer checks, the size calculation and the camera helpers directly, without drawing.
 */
import { Color, Mesh, MeshBasicMaterial, PerspectiveCamera, PlaneGeometry } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { IDENTITY_LAYER, modelAddress, readCanvas, screenHost } from '../dev/essais'
import type { PhotoLayer } from '../types'
import { installPostEffects } from './install'
import { PhotoPass } from './photo'
import type { PhotoTarget } from './photo-gl'
import { PreviousCamera, Shake } from './photo-hand'
import { planLayers } from './photo-model'
import { photoState } from './photo-state'

const host = screenHost(64, 48)
const { renderer, scene } = host.vp
const gl = renderer.getContext() as WebGL2RenderingContext
const filter = installPostEffects(host, { id: 'vision', k: 1, px: 1 })
const pass = filter.passePhoto
const wall = new Mesh(new PlaneGeometry(50, 50), new MeshBasicMaterial())
// Seven units before the camera: the distance that the focus test expects.
scene.add(wall.translateZ(-7))
// Replaces the method on this instance alone. The size in the failure message further down, 64×48,
// comes from here.
pass.taille = () => [64, 48]

// `photoState` is one object for the whole module, so the outcome of one test would otherwise
// reach the next.
beforeEach(() => {
  Object.assign(photoState, { etat: 'arret', raison: '' })
  wall.material.color.set('#c04020')
  wall.visible = true
  scene.background = new Color(0)
})
// Above all for the clock: with performance.now() still frozen, the wait for the shaders could not
// time out.
afterEach(() => void vi.restoreAllMocks())

async function film(
  couches: PhotoLayer[] = [IDENTITY_LAYER],
  weights?: number[],
  affine?: string,
): Promise<void> {
  // Loading is awaited before the look is switched on: the state is then `pret`, and `activer`
  // starts a load only from `arret`.
  await pass.charger(modelAddress({ couches, affine }, weights))
  filter.photo(true)
  host.focus.render()
}

/** The mean colour of the middle row's middle. */
function middle(): number[] {
  const { drawingBufferWidth: w, drawingBufferHeight: h } = gl
  // On a buffer of 48 × 36 these are pixels 876 to 899, the middle half of row 18, away from the
  // edges.
  const row = readCanvas(renderer).slice((h >> 1) * w + w / 4, (h >> 1) * w + (3 * w) / 4)
  return [0, 1, 2].map(c => row.reduce((sum, pixel) => sum + pixel[c], 0) / row.length)
}

function texel({ framebuffer }: PhotoTarget): number[] {
  const floats = new Float32Array(4)
  gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer)
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.FLOAT, floats)
  // The framebuffer was bound without the renderer's knowledge, so it must forget what it believed
  // to be bound.
  renderer.resetState()
  return [...floats]
}

/** Weights of one tap on one input group: from channel to channel, by this factor. */
const tap = (...links: [from: number, to: number, k: number][]) =>
  Array.from({ length: 16 }, (_, i) => links.find(([from, to]) => i === 4 * from + to)?.[2] ?? 0)

test('with a network it replaces the retro look; without a step between two frames it still draws', async () => {
  await film()
  expect([photoState.etat, filter.calque.hidden, renderer.getPixelRatio()]).toEqual(['pret', true, 0.75])
  // Both frames now bear the same time, a step of 0 that `rendre` raises to 0.001 s.
  vi.spyOn(performance, 'now').mockReturnValue(5000)
  host.focus.render()
  host.focus.render()
  const [r, g, b] = middle()
  // The wall's channels are 192, 64 and 32. The margins stay well below their differences of 128
  // and 32, as the finish may alter the colours.
  expect(r).toBeGreaterThan(g + 70)
  expect(g).toBeGreaterThan(b + 10)
  // The sample count goes from 4 to 0, which makes the pass build its targets anew.
  host.focus.aa = false
  host.focus.render()
  expect([pass.gb!.samples, gl.getError()]).toEqual([0, gl.NO_ERROR])
  filter.photo(false)
  host.focus.render()
  expect([filter.calque.hidden, renderer.getPixelRatio()]).toEqual([false, 1])
  // The wall is red, so more green than red shows that the retro look drew the frame.
  expect(middle()[1]).toBeGreaterThan(middle()[0])
})

test('strides, doubling, skip connections and several groups carry the right channels', async () => {
  const down = { nom: 'bas', a: 'entree', cin: 4, cout: 8, k: 3, pas: 2, w: 0 }
  // A 3 × 3 kernel whose only weights are on tap 4, the centre.
  const centre = (weights: number[]) =>
    Array.from({ length: 9 }, (_, t) => (t === 4 ? weights : tap())).flat()
  // Two output groups of 9 · 16 + 4 = 148 floats each. The first gives zeros; the second puts the
  // red in channel 5 and its negative in channel 6, which max(acc, 0) cuts to 0. The next layer's
  // weights thus start at 296.
  const first = [...centre(tap()), 0, 0, 0, 0, ...centre(tap([0, 1, 1], [0, 2, -1])), 0, 0, 0, 0]
  const up = {
    nom: 'haut',
    a: 'bas',
    b: 'entree',
    cin: 16,
    ca: 8,
    cout: 3,
    k: 1,
    pas: 1,
    haut: true,
    w: first.length,
  }
  // Red from the bias, green from the red, not lessened by what was cut off; blue from the normal's z.
  const second = [...tap(), ...tap([1, 1, 1], [2, 1, 1]), 0.25, 0, 0, 0, ...tap(), ...tap([2, 2, 0.5])]
  // The second layer's 68 floats are 32 on `bas`, 4 of bias and 32 on `entree`. Green is channel 5
  // plus channel 6, 0.753 + 0; had the negative survived, they would cancel out.
  await film([down, up], [...first, ...second])
  const image = texel(pass.stages!.finish.hist[0])
  for (const [c, value] of [0.25, 0xc0 / 255, 0.5].entries()) expect(image[c]).toBeCloseTo(value, 2)
})

test('an affine layer transforms the colours', async () => {
  // `aucune` keeps negative outputs; otherwise the -1 in the last row would be cut to 0. The
  // stride of 4 makes the transforms 16 × 12, to be blended up to 64 × 48.
  const layer = { nom: 'm', a: 'entree', cin: 4, cout: 12, k: 1, pas: 4, act: 'aucune', w: 0 }
  const rows = [
    [0, 0, 1, 0],
    [0, 0, 0, 0.5],
    [-1, 0, 0, 1],
  ]
  // All taps are zero, so each group's bias is its matrix row at every texel. Red becomes the old
  // blue, green a constant 0.5, and blue 1 minus the old red.
  await film(
    [layer],
    rows.flatMap(bias => [...tap(), ...bias]),
    'm',
  )
  const image = texel(pass.stages!.finish.hist[0])
  for (const [c, value] of [0x20 / 255, 0.5, 1 - 0xc0 / 255].entries()) expect(image[c]).toBeCloseTo(value, 2)
})

test.each([
  { wall: '#ffffff', exposure: 0.8, focus: 7 },
  { wall: null, exposure: 1.45, focus: 60 },
])('before $wall it exposes by $exposure and focuses at $focus m', async expected => {
  // Without the wall only the black background is left, so every pixel counts as sky.
  wall.visible = !!expected.wall
  wall.material.color.set(expected.wall ?? 0)
  await film()
  const [exposure, , focus] = texel(pass.stages!.finish.etat[0])
  expect(exposure).toBeCloseTo(expected.exposure, 3)
  expect(focus).toBeCloseTo(expected.focus, 1)
})

test('without its files, or when a frame fails, it says why and leaves the frame to the retro look', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // planLayers accepts this stride, so loading succeeds. It is `allocate`, in the first frame,
  // that finds 32 × 24 where the image needs 64 × 48.
  await film([{ ...IDENTITY_LAYER, pas: 2 }])
  expect(photoState).toMatchObject({ etat: 'indisponible', raison: 'couche sortie : taille 64×48 attendue' })
  expect(middle()[1]).toBeGreaterThan(middle()[0])

  // After a failure the state stays `indisponible`, and `activer` would not load again.
  photoState.etat = 'arret'
  const heard: string[] = []
  window.addEventListener('vantorel-photo', () => heard.push(photoState.etat))
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('', { status: 404 }))
  // `surChange` isn't called for `chargement`, so the promise resolves only once loading has
  // ended.
  await new Promise<void>(resolve => Object.assign(pass, { surChange: resolve }).activer(true))
  expect(heard).toEqual(['chargement', 'indisponible'])
  expect(photoState.raison).toBe('modèle absent (./modeles/photo.json)')
})

test.each([
  { k: '1; discard' },
  { k: 1.5 },
  { pas: 0 },
  { cin: 6 },
  { cin: 12 },
  { w: 1 },
  { a: 'nulle part' },
  { nom: 'entree' },
])('a layer with %j is refused', wrong => {
  // The unchanged layer passes with exactly 36 floats, so each refusal below is due to the one
  // altered field. Even `w: 1` is too much, as the weights would then end at 37.
  expect(planLayers({ poids: '', couches: [IDENTITY_LAYER] }, 36)).toHaveLength(1)
  expect(() =>
    planLayers({ poids: '', couches: [{ ...IDENTITY_LAYER, ...wrong } as PhotoLayer] }, 36),
  ).toThrow('couche')
})

// The first view is scaled by 1/3, the second by 4.8: both then have 230400 pixels.
test.each([
  [1920, 1080, 640, 360],
  [100, 100, 480, 480],
])('a view of %d × %d works at %d × %d', (clientWidth, clientHeight, ...size) => {
  const vp = { ...host.vp, container: { clientWidth, clientHeight } as HTMLElement }
  // A new pass, because `taille` is replaced on the shared one.
  expect(new PhotoPass({ ...host, vp }).taille()).toEqual(size)
})

// The moves add up, but each is judged against the previous call: 2 units or 0.9 radians pass as
// movement, 3 units or 1 radian are a cut. The first call has nothing to compare with and counts
// as a cut.
test('shots kick the camera, and a jump or a sharp turn is a cut', () => {
  expect(new Shake(3).secousses(0.1, 0, { shots: 5 }).kick).toBeCloseTo(1.5 * Math.exp(-0.7))
  const camera = new PerspectiveCamera()
  const previous = new PreviousCamera()
  const moves = [
    () => {},
    () => camera.translateX(2),
    () => camera.translateX(3),
    () => camera.rotateY(0.9),
    () => camera.rotateY(1),
  ]
  const cuts = moves.map(move => {
    move()
    return previous.matrices(camera).coupe
  })
  expect(cuts).toEqual([true, false, true, false, true])
})
