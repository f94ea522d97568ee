/*
 * Checks glow and flares by drawing small scenes and reading back pixels, the sources' figures and
 * the shared glare list. One host, scene and camera serve all the tests, so each test fills the
 * scene itself and the clean-up empties it and restores the switches. Flare tests draw several
 * frames, because a probe's answer reaches the lamp only in an update after the card has finished.
 * Expected strengths follow from distance, size and range, with the lamps shining straight at the
 * camera.
 */
import { Color, Mesh, MeshBasicMaterial, PlaneGeometry, SpotLight, Vector2, Vector3 } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { readCanvas, screenHost } from '../dev/essais'
import { BLOOM_SETTINGS, bindBloomButton, bloomPasses, renderBloom } from './bloom'
import { addFlareSource, FLARE_SETTINGS, flareGlare, updateFlares } from './flares'

const SIDE = 64
/**
 * The callback uses names that the next line declares, so it mustn't run before that line has.
 */
const { vp, focus } = screenHost(SIDE, SIDE, () => renderBloom(renderer, scene, camera))
const { renderer, scene, camera } = vp

afterEach(() => {
  scene.clear()
  // The registry is global and would carry this test's lamps into the next one.
  FLARE_SETTINGS.list.clear()
  FLARE_SETTINGS.on = BLOOM_SETTINGS.on = true
  vi.restoreAllMocks()
})

/** A tenth of a second each: visibility then follows the card's answer at once. */
async function frames(n = 4): Promise<void> {
  for (let i = 0; i < n; i++) {
    focus.render()
    readCanvas(renderer)
    await new Promise(resolve => setTimeout(resolve, 100))
  }
}

/**
 * The probe grows with the distance, 0.2 at 2 m and 4 at 40 m, so it covers about the same part of
 * the screen.
 */
const lampAt = (z: number) =>
  addFlareSource(scene, { pos: new Vector3(0, 0, z), dir: new Vector3(0, 0, 1), r: -z / 10 })
const redAt = (x: number, y: number) => readCanvas(renderer)[y * SIDE + x][0]

function card(color: string, side: number): Mesh {
  const mesh = new Mesh(new PlaneGeometry(side, side), new MeshBasicMaterial({ color }))
  scene.add(mesh.translateZ(-1))
  return mesh
}

test('a lamp dazzles by its distance, and not from behind a wall', async () => {
  const [near, far, beyond] = [-2, -40, -46].map(lampAt)
  await frames()
  expect(near.k).toBeCloseTo(0.9956, 4)
  expect(near.dazzle).toBeCloseTo(1.25, 4)
  // Without its distance term only the fade towards 45 m is left: 13/18 of the way from 27 m,
  // smoothed to 0.811, leaves 0.189.
  expect(far.dazzle / (5 / 42)).toBeCloseTo(0.189, 3)
  expect(beyond.k).toBe(0)
  expect(flareGlare).toEqual([near, far])
  expect(redAt(32, 32)).toBe(255)

  // At 1 m the card stands before every lamp; visibility then falls to exactly 0, since a step
  // this long closes the whole gap.
  card('#000', 1)
  await frames()
  expect([near.k, flareGlare.length, redAt(32, 32)]).toEqual([0, 0, 0])
})

test('nine lamps give 64 ghosts, also without bloom', async () => {
  BLOOM_SETTINGS.on = false
  for (let i = 0; i < 9; i++) lampAt(-2 - i)
  await frames()
  expect(FLARE_SETTINGS.stats).toEqual({ sources: 9, visible: 9, quads: 64 })
  expect(redAt(32, 32)).toBe(255)
})

test('switched off, flares ask the card nothing', async () => {
  FLARE_SETTINGS.on = false
  // Clears the camera that an earlier test left in the registry; otherwise the first draw would
  // still ask.
  updateFlares(renderer, scene, camera)
  const asked = vi.spyOn(renderer.getContext() as WebGL2RenderingContext, 'beginQuery')
  lampAt(-2)
  await frames(2)
  expect(asked).not.toHaveBeenCalled()
})

test('a flagged spot light flares while it burns, and is forgotten 601 updates after it left', async () => {
  const spot = new SpotLight()
  spot.position.set(0, 0, -2)
  spot.userData.flare = { size: 0.5, r: 0.2 }
  scene.add(spot)
  // One frame more than usual: the first update only registers the light, so its probe is first
  // drawn in the second frame.
  await frames(5)
  expect(flareGlare[0].dazzle).toBeCloseTo(0.625, 3)
  spot.intensity = 0
  await frames(1)
  expect(flareGlare).toEqual([])
  spot.removeFromParent()
  // The count reaches 600, which is still allowed; the next update passes the limit and removes
  // the probe too.
  for (let i = 0; i < 600; i++) updateFlares(renderer, scene, camera)
  expect(FLARE_SETTINGS.list.size).toBe(1)
  updateFlares(renderer, scene, camera)
  expect([FLARE_SETTINGS.list.size, scene.children.length]).toEqual([0, 0])
})

test('only what is bright bleeds, until the button turns it off', () => {
  const besideCard = (color: string) => {
    scene.clear()
    card(color, 0.3)
    focus.render()
    return redAt(43, 32)
  }
  // Zero here also shows that the pixel lies off the card, so what white gives there is bleed.
  expect(besideCard('#c0c0c0')).toBe(0)
  expect(besideCard('#ffffff')).toBeGreaterThan(20)
  const button = Object.assign(document.createElement('button'), { hidden: true })
  bindBloomButton(button)
  button.click()
  expect([button.hidden, button.textContent, besideCard('#ffffff')]).toEqual([false, 'Bloom : non', 0])
  expect([renderer.autoClear, renderer.info.autoReset]).toEqual([true, true])
})

test('the levels follow the canvas, and dazzles add up to a veil', () => {
  const passes = bloomPasses(renderer)
  // Odd sizes show the rounding: each level is half the one before, rounded up, as 641, 321, 161,
  // 81.
  renderer.setSize(641, 361)
  focus.render()
  vp.resize()
  expect(passes.levels.map(({ width, height }) => `${width}×${height}`)).toEqual([
    '321×181',
    '161×91',
    '81×46',
  ])
  expect(passes.uniforms.uVeil.value).toBe(0)
  flareGlare.push(
    ...['red', 'blue'].map(name => ({ ndc: new Vector2(), dazzle: 0.5, color: new Color(name) })),
  )
  expect(passes.setGlareUniforms(64, 64)).toBeCloseTo(0.593, 3)
  expect(passes.uniforms.uVeilC.value.r).toBeCloseTo(1)
})
