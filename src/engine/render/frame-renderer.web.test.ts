/*
 * Draws small pictures with real WebGL and reads their pixels back, to hold the frame renderer to
 * its focus, its colours and its compiling before play. A new viewport and FocusRenderer go into
 * the shared vp and focus before each test, and the helpers and tests work on those two. picture()
 * draws one frame and copies it from the graphics card, and softness() counts the blurred pixels
 * in it. The last two tests read no pixels: they look at the materials and at the list of compiled
 * programs.
 */
import {
  BoxGeometry,
  CubeTexture,
  DataTexture,
  DirectionalLight,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  MeshPhongMaterial,
  MeshStandardMaterial,
  PlaneGeometry,
  PointLight,
  SphereGeometry,
  SpotLight,
  Vector3,
} from 'three'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { BLOOM_SETTINGS } from '../../effects/image/bloom'
import { Viewport } from '../../world/render/viewport'
import { DOF_APERTURE, DOF_EYE_CUT, FocusRenderer } from './frame-renderer'
import type { Program } from './programs'

const SIZE = 96
let vp: Viewport
let focus: FocusRenderer

beforeEach(() => {
  // A stored '0' from an earlier test would start this one without antialiasing.
  localStorage.removeItem('vantorel.aa')
  document.body.innerHTML = '<div id="view"></div><button id="aa" hidden></button>'
  const view = document.getElementById('view')!
  view.style.cssText = `width:${SIZE}px;height:${SIZE}px`
  vp = new Viewport(view, { orbit: false })
  vp.renderer.setAnimationLoop(null)
  // readPixels below counts on one buffer pixel for each CSS pixel.
  vp.renderer.setPixelRatio(1)
  vp.renderer.setSize(SIZE, SIZE)
  vp.camera.position.set(0, 1, 0)
  vp.camera.rotation.set(0, 0, 0)
  vp.camera.updateMatrixWorld()
  // Comes last, since its constructor measures the renderer and looks up the button in the page.
  focus = new FocusRenderer(vp)
})
afterEach(() => {
  // The settings are shared by the whole module, so they are put back even when a test fails
  // halfway.
  BLOOM_SETTINGS.on = true
  vp.dispose()
})

function picture(): Uint8Array {
  focus.render()
  // Read in the same task as the drawing: the browser may empty the drawing buffer once it has
  // shown the frame.
  const gl = vp.renderer.getContext()
  const pixels = new Uint8Array(SIZE * SIZE * 4)
  gl.readPixels(0, 0, SIZE, SIZE, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
  return pixels
}
/** Pixels along the middle row that are neither the one side nor the other. */
function softness(): number {
  const pixels = picture()
  // Four bytes a pixel: 48 * 96 * 4 = 18432 is where row 48 begins. Only red is read, which is
  // enough for black and white.
  const row = (SIZE / 2) * SIZE * 4
  let soft = 0
  for (let x = 0; x < SIZE; x++) if (pixels[row + 4 * x] > 20 && pixels[row + 4 * x] < 235) soft++
  return soft
}
/** A white board before black, half as wide as the picture. */
function board(distance: number): void {
  vp.scene.clear()
  vp.scene.background = null
  // fov / 2 in radians is fov * PI / 360, and the whole view is twice this wide. As the width
  // grows with the distance, the edges stay at the same pixels and the softness of boards can be
  // compared.
  const width = distance * Math.tan((vp.camera.fov * Math.PI) / 360)
  const mesh = new Mesh(new PlaneGeometry(width, 99), new MeshBasicMaterial({ fog: false }))
  mesh.position.set(0, 1, -distance)
  vp.scene.add(mesh)
}

it('focuses on the aim point, blurs what is near more than what is far, and never his own gun', () => {
  // A step of 99 leaves nothing of the smoothing, so the focus arrives at once. The point lies off
  // the axis on purpose: only its depth along the view counts.
  const settle = (depth: number, amount = 1) => focus.update(99, amount, new Vector3(0.5, 1.2, -depth))
  settle(3)
  expect(focus.dist).toBeCloseTo(3)
  // 6 / 3 is above 1, so the factor is capped and the aperture is whole.
  expect(focus.bokeh.uniforms.aperture.value).toBeCloseTo(DOF_APERTURE)
  settle(30, 0.5)
  // 6 / 30 = 0.2, so far focus narrows the aperture.
  expect(focus.bokeh.uniforms.aperture.value).toBeCloseTo(DOF_APERTURE * 0.5 * 0.2 ** 1.5, 8)
  settle(-5)
  // A point behind the camera has depth -5 and is held at the nearest focus.
  expect(focus.dist).toBe(0.5)

  // A white board would glow.
  BLOOM_SETTINGS.on = false
  board(1)
  settle(1)
  // One mixed pixel for each edge of the board is still sharp.
  expect(softness()).toBeLessThanOrEqual(2)
  settle(6)
  const near = softness()
  expect(near).toBeGreaterThan(2)
  focus.eyes = true
  // Makes sure that the board at 1 metre lies within the cut, or the next line would prove
  // nothing.
  expect(DOF_EYE_CUT).toBeGreaterThan(1)
  expect(softness()).toBeLessThan(near)
  focus.eyes = false
  // Both boards are 5 metres from the focus at 6, but behind it the shader's factor is -5 * 0.12 =
  // -0.6, where the board at 1 metre had 5.
  board(11)
  expect(softness()).toBeLessThan(near)
})

it('shows the same colours on every way to the screen', () => {
  const colours = new Mesh(new SphereGeometry(1, 24, 16), new MeshLambertMaterial({ color: '#a64' }))
  colours.position.set(0, 1, -3)
  vp.scene.add(colours)
  const straight = picture()
  const button = document.getElementById('aa')!
  expect([button.hidden, button.textContent]).toEqual([false, 'AA : oui'])
  button.click()
  expect([button.textContent, localStorage.getItem('vantorel.aa')]).toEqual(['AA : non', '0'])
  const plain = picture()
  // Just above the 0.01 where the blur's composer takes over, with an aperture too small to change
  // the colour in the middle.
  focus.update(1, 0.011, colours.position)
  const blurred = picture()
  const middle = (SIZE / 2) * SIZE * 4 + SIZE * 2
  for (const pixels of [plain, blurred]) {
    for (let c = 0; c < 3; c++) expect(Math.abs(pixels[middle + c] - straight[middle + c])).toBeLessThan(3)
  }
  expect(new FocusRenderer(vp).aa).toBe(false)
})

it('gives flat shading back to a material that meets something round', () => {
  vp.scene.clear()
  const flat = new MeshLambertMaterial({ flatShading: true })
  const box = new Mesh(new BoxGeometry(), flat)
  // Unlit, but it mirrors something, so its look depends on its faces and its flat shading must
  // stay.
  const mirror = new MeshBasicMaterial({ envMap: new CubeTexture() })
  Object.assign(mirror, { flatShading: true })
  vp.scene.add(box, new Mesh(new BoxGeometry(), mirror))
  focus.lancer()
  expect(flat.flatShading).toBe(false)
  expect((mirror as MeshBasicMaterial & { flatShading: boolean }).flatShading).toBe(true)
  const ball = new Mesh(new SphereGeometry(), flat)
  // In view, because the fix hangs on the material's onBeforeRender, which runs only for what is
  // drawn.
  ball.position.set(0, 1, -3)
  vp.scene.add(ball)
  focus.render()
  expect(flat.flatShading).toBe(true)
})

const SAMPLERS = new Set([0x8b5e, 0x8b60, 0x8b62, 0x8dc5, 0x8dc1, 0x8dc4, 0x8b5f])
/**
 * Sums the texture units of one program. An array of samplers is reported once with its size, so
 * four shadow maps in one array add 4.
 */
function units(program: WebGLProgram): number {
  const gl = vp.renderer.getContext()
  const count = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) as number
  return Array.from({ length: count }, (_, i) => gl.getActiveUniform(program, i)!).reduce(
    (sum, { type, size }) => sum + (SAMPLERS.has(type) ? size : 0),
    0,
  )
}

it('compiles everything before play, within the 16 textures that players have', async () => {
  const { scene, renderer, camera } = vp
  const pattern = new DataTexture(new Uint8Array(4).fill(255), 1, 1)
  pattern.needsUpdate = true
  for (let i = 0; i < 4; i++) scene.add(Object.assign(new PointLight(), { castShadow: true }))
  scene.add(Object.assign(new DirectionalLight(), { castShadow: true }))
  scene.add(Object.assign(new SpotLight(), { castShadow: true, map: pattern }))
  const kinds = [
    new MeshStandardMaterial({ normalMap: pattern }),
    new MeshPhongMaterial({ bumpMap: pattern, specularMap: pattern }),
    new MeshLambertMaterial({ transparent: true, side: 2 }),
    new MeshBasicMaterial(),
  ]
  // one out of sight, one hidden: they come later
  const things = kinds.map((material, i) => {
    const mesh = new Mesh(new BoxGeometry(), material)
    mesh.position.set(i - 1.5, 1, i === 1 ? 20 : -4)
    mesh.castShadow = mesh.receiveShadow = true
    scene.add(mesh)
    return mesh
  })
  things[2].visible = false
  // prechauffer() starts the compiling again itself; programs already under way stay in enCours
  // and are waited for too.
  focus.lancer()
  await focus.prechauffer()
  // A copy, because the renderer goes on changing its own list.
  const before = [...(renderer.info.programs ?? [])]
  expect(focus.enCours).toEqual([])
  expect(camera.userData.toutVoir).toBeUndefined()
  expect(things[1].frustumCulled).toBe(true)

  things[2].visible = true
  things[1].position.z = -4
  // A material that no preparation saw: it must be made like the others at its first drawing to
  // find its program ready.
  const late = new Mesh(new BoxGeometry(), new MeshLambertMaterial({ color: 'red', flatShading: true }))
  late.position.set(0, 2, -4)
  late.castShadow = true
  scene.add(late)
  // Goes straight to the screen, through the blur twice, and back.
  for (const amount of [0, 1, 0.5, 0]) {
    focus.update(0.1, amount, late.position)
    focus.render()
  }
  expect(
    renderer.info.programs?.filter(program => !before.includes(program)).map(({ name }) => name),
  ).toEqual([])
  const most = Math.max(...before.map(program => units((program as Program).program as WebGLProgram)))
  // Guards the count itself: were no sampler recognised, the limit below would hold for nothing.
  expect(most).toBeGreaterThan(10)
  expect(most).toBeLessThanOrEqual(16)
})
