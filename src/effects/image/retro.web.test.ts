/*
 * Draws a fixed colour ramp through the installed filter on a 96 by 64 screen and checks the
 * pixels read back from the canvas. The order at the top matters: the ramp is rendered and read
 * before the filter is installed, which gives the unfiltered reference. The tests share one
 * filter, so its pixel size, switch, brightness and intensity are put back before each of them,
 * while the look is chosen by the test itself.
 */
import { Mesh, PlaneGeometry, ShaderMaterial } from 'three'
import { beforeEach, expect, test, vi } from 'vitest'
import { hexToRgb } from '../../shared/colours'
import { readCanvas, screenHost } from '../dev/essais'
import { PresetPanel } from '../dev/panel'
import { installPostEffects } from './install'
import { POSTFX_PRESETS, RETRO_PALETTES } from './presets'
import { postfxStore } from './store'

const host = screenHost(96, 64)
const { renderer, scene } = host.vp
/**
 * Red follows x, green follows y and blue their product: a smooth image with enough shades to show
 * quantising, dither and palettes.
 */
const ramp = new ShaderMaterial({
  vertexShader: 'varying vec2 p; void main() { p = uv; gl_Position = vec4(position, 1.0); }',
  fragmentShader: 'varying vec2 p; void main() { gl_FragColor = vec4(p, p.x * p.y, 1.0); }',
})
scene.add(Object.assign(new Mesh(new PlaneGeometry(2, 2), ramp), { frustumCulled: false }))
host.focus.render()
const PLAIN = readCanvas(renderer)
const filter = installPostEffects(host, { id: 'gone' })
/**
 * Taken before `beforeEach` changes the pixel size, which would hide the default of 3.
 */
const installed = { id: filter.fx.id, k: filter.k, px: filter.px, retro: host.vp.retro }

beforeEach(() => {
  filter.pixels(1)
  filter.enable(true)
  filter.luminosite(0.5)
  filter.k = 1
})

function through(id: string): number[][] {
  filter.set(id)
  host.focus.render()
  return readCanvas(renderer)
}

test('a preset that no longer exists installs the plain look, in big pixels', () => {
  expect(installed).toEqual({ id: 'brut', k: 1, px: 3, retro: true })
})

test('every look but the plain one changes the image, and at intensity 0 none does', () => {
  const errors = vi.spyOn(console, 'error')
  const images = POSTFX_PRESETS.map(({ id }) => `${through(id)}`)
  // One distinct image for each of the table's 18 looks; a new look needs this number raised.
  expect(new Set(images).size).toBe(18)
  expect(images[0]).toBe(`${PLAIN}`)
  filter.k = 0
  for (const { id } of POSTFX_PRESETS) expect(`${through(id)}` === images[0], id).toBe(true)
  expect(errors).not.toHaveBeenCalled()
})

test('consoles and palettes keep to their colours', () => {
  expect(new Set(through('psx').map(([red]) => red)).size).toBe(32)
  for (const [id, palette] of [
    ['endesga', 'endesga32'],
    ['gameboy', 'gameboy'],
    ['db16', 'db16'],
  ] as const) {
    const used = new Set(through(id).map(String))
    const allowed = new Set(RETRO_PALETTES[palette].map(hex => `${hexToRgb(`#${hex}`)}`))
    expect([...used].filter(colour => !allowed.has(colour))).toEqual([])
    // An image of one allowed colour would pass the check above.
    expect(used.size).toBeGreaterThanOrEqual(4)
  }
})

test('switched off, a look loses its effect and its layer, but not the brightness', () => {
  // The last pixel lies in a corner, which the bulge of the tube pushes beyond the edge, where the
  // look returns black.
  expect(through('crt').at(-1)).toEqual([0, 0, 0])
  expect(filter.calque.className).toBe('postfx-calque crt')
  filter.enable(false)
  filter.luminosite(1)
  // 0.5743 is 2 to the power (0.5 − 1) × 1.6.
  expect(through('crt')[48][0] / 255).toBeCloseTo((PLAIN[48][0] / 255) ** 0.5743, 2)
  expect(filter.calque.className).toBe('postfx-calque')
})

test.each([
  [1, 1],
  [2, 0.5],
  [3, 0.33],
  [4, 0.25],
])('pixels of %d are drawn at the ratio %f, also after a resize', (px, ratio) => {
  filter.pixels(px)
  host.vp.resize()
  expect([renderer.getPixelRatio(), host.vp.retro]).toEqual([ratio, px > 1])
})

test('the panel wraps around the table, and keeps what is chosen', () => {
  const sent = vi.spyOn(postfxStore, 'versProjet').mockResolvedValue(true)
  const press = (key: string) => window.dispatchEvent(new KeyboardEvent('keydown', { key }))
  filter.set('brut')
  new PresetPanel(filter)
  // From the first look, one step back lands on the last; one forward returns to 'brut', and
  // PageDown goes on to 'psx'.
  press('[')
  expect(filter.fx.id).toBe('sepia')
  press(']')
  press('PageDown')
  filter.k = 0.75
  const panel = document.getElementById('postfx')!
  ;[...panel.querySelectorAll('button')].at(-1)!.click()
  expect(panel.textContent).toContain('Gardé : PlayStation, 75 %, pixels non — le jeu le prendra.')
  expect(panel.textContent).toContain('2. PlayStation ★')
  expect(sent).toHaveBeenCalledWith({ id: 'psx', k: 0.75, px: 1 })
  localStorage.clear()
})
