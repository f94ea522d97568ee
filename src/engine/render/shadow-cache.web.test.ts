/*
 * Renders a small hall on a 96 by 96 canvas and checks, by reading the pixels back, that shadows
 * drawn through the cache match shadows drawn whole. One renderer is shared by the tests, while
 * scene, lamps and cache are built anew before each. Time passes only by rendering, so the tests
 * render a number of frames until things count as still, then read the cache's counts, journal and
 * validity per lamp. The order of `lamps` matters: left, right, spot, sun, and the lists of
 * validity are read in that order.
 */
import {
  AmbientLight,
  BoxGeometry,
  DirectionalLight,
  Group,
  type Light,
  Mesh,
  MeshLambertMaterial,
  PerspectiveCamera,
  PointLight,
  Scene,
  SpotLight,
  WebGLRenderer,
} from 'three'
import { afterAll, beforeEach, expect, it } from 'vitest'
import type { MapWorld } from '../../world/types'
import type { ShadowCache } from '../types'
import { installShadowCache, SHADOW_CALM_FRAMES } from './shadow-cache'
import { assignShadowDepthMaterials } from './shadow-materials'

const SIZE = 96
const renderer = new WebGLRenderer()
renderer.setSize(SIZE, SIZE)
renderer.shadowMap.enabled = true
const drawWhole = renderer.shadowMap.render
afterAll(() => renderer.dispose())

const material = new MeshLambertMaterial()
const box = (x: number, y: number, z: number, size: [number, number, number] = [0.5, 0.5, 0.5]) => {
  const mesh = new Mesh(new BoxGeometry(...size), material)
  mesh.castShadow = mesh.receiveShadow = true
  mesh.position.set(x, y, z)
  return mesh
}

let scene: Scene
let camera: PerspectiveCamera
let cache: ShadowCache
let lamps: Light[]
let furniture: Mesh[]
let dada: Mesh

/** A hall with a lamp at each end, a spot and a sun; furniture that stands, and somebody who walks. */
beforeEach(() => {
  // The renderer outlives each test, so its own shadow pass, kept before any cache was installed,
  // is put back first.
  renderer.shadowMap.render = drawWhole
  scene = new Scene()
  const group = new Group()
  furniture = [-4, -3, -2, 2, 3, 4].map((x, i) => box(x, 0.3, (i % 3) - 1))
  group.add(box(0, -0.1, 0, [12, 0.2, 6]), ...furniture)
  const left = new PointLight(0xffffff, 8, 3.5)
  const right = new PointLight(0xffffff, 8, 3.5)
  left.position.set(-3, 2, 0)
  right.position.set(3, 2, 0)
  const spot = new SpotLight(0xffffff, 10, 3.6, 0.6)
  spot.position.set(0, 3, 0)
  const sun = new DirectionalLight(0xffffff, 0.5)
  sun.position.set(2, 6, 2)
  lamps = [left, right, spot, sun]
  for (const { shadow } of [left, right, spot, sun]) shadow.mapSize.set(256, 256)
  for (const lamp of lamps) lamp.castShadow = true
  group.add(left, right, spot)
  dada = box(0, 0.5, 0.5, [0.3, 1, 0.3])
  scene.add(group, spot.target, sun, dada, new AmbientLight(0xffffff, 0.2))
  camera = new PerspectiveCamera(60, 1, 0.1, 50)
  camera.position.set(0, 7, 4)
  camera.lookAt(0, 0, 0)
  // Comes after everything is in the scene, since it reaches only the meshes it finds there.
  assignShadowDepthMaterials(scene)
  cache = installShadowCache(renderer, scene, { group } as unknown as MapWorld, lamps)!
})

const frames = (n: number) => {
  for (let i = 0; i < n; i++) renderer.render(scene, camera)
}
const picture = () => {
  // Drawing and reading stay in one go: the browser may clear the canvas's buffer once it has
  // shown the frame.
  renderer.render(scene, camera)
  const gl = renderer.getContext()
  const pixels = new Uint8Array(SIZE * SIZE * 4)
  gl.readPixels(0, 0, SIZE, SIZE, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
  return { pixels, draws: renderer.info.render.calls }
}
/** Drawn by the cache, and whole; how many pixels differ, and what each took. */
const compare = () => {
  const layered = picture()
  cache.actif = false
  const whole = picture()
  cache.actif = true
  return {
    different: whole.pixels.filter((value, i) => value !== layered.pixels[i]).length,
    draws: [layered.draws, whole.draws],
  }
}
const valid = () => cache.geres.map(({ valide }) => valide)

it('gives the picture of shadows drawn whole, in fewer draws', () => {
  const lit = picture().pixels
  for (const lamp of lamps) lamp.castShadow = false
  // Without shadows more than 500 of the 36,864 channel values must change; otherwise a difference
  // of 0 further down would prove nothing.
  expect(picture().pixels.filter((value, i) => value !== lit[i]).length).toBeGreaterThan(500)
  for (const lamp of lamps) lamp.castShadow = true

  // The two pictures above were frames too, hence the 2 taken off.
  frames(SHADOW_CALM_FRAMES - 2)
  // all of it comes to stand still at once, while the lamps still wait for their turns
  for (let i = 0; i < lamps.length + 2; i++) expect(compare().different).toBe(0)
  // The floor and six pieces of furniture stand, which makes 7; the walker is the 1 that moves.
  expect(cache.stats).toMatchObject({ fixes: 7, mobiles: 1, erreurs: 0 })
  expect(valid()).toEqual([true, true, true, true])
  // These places bring him under the left lamp, the spot and the right lamp in turn.
  for (const x of [-3, 0.2, 2.6]) {
    dada.position.x = x
    const { different, draws } = compare()
    expect(different).toBe(0)
    expect(draws[0]).toBeLessThan(0.6 * draws[1])
  }
  expect(renderer.getContext().getError()).toBe(0)
})

it('draws anew only for the lamps that a change reaches, one in a frame', () => {
  // One lamp is drawn anew in a frame, so after the calm each of the four needs a frame for its
  // turn.
  frames(SHADOW_CALM_FRAMES + lamps.length)
  expect(valid()).toEqual([true, true, true, true])
  cache.journal = []
  const built = cache.stats.refaites
  // At x = -4 this piece is about 2.2 from the left lamp, within its 3.5, but some 7 from the
  // right one and outside the spot's cone.
  furniture[0].position.z += 0.2
  frames(1)
  // the left lamp and the sun saw it: the lamp has its turn
  expect(valid()).toEqual([true, true, true, false])
  expect(cache.stats).toMatchObject({ fixes: 6, mobiles: 2, refaites: built + 1 })
  expect(cache.journal).toEqual(['Mesh < '])
  frames(1)
  expect(valid()).toEqual([true, true, true, true])
  expect(compare().different).toBe(0)

  // Left standing long enough, the moved piece counts among the fixed again.
  frames(SHADOW_CALM_FRAMES)
  expect(cache.stats).toMatchObject({ fixes: 7, mobiles: 1 })

  furniture[5].removeFromParent()
  frames(3)
  expect(cache.stats.fixes).toBe(6)
  expect(compare().different).toBe(0)

  lamps[1].position.x -= 0.5
  frames(1)
  expect(cache.journal.at(-1)).toBe('lumière déplacée PointLight')
  expect(compare().different).toBe(0)
})

it('follows a shadow map of another size, and leaves alone lamps that ask for nothing', () => {
  frames(SHADOW_CALM_FRAMES + lamps.length)
  const { shadow } = lamps[3] as DirectionalLight
  shadow.mapSize.set(128, 128)
  expect(compare().different).toBe(0)

  for (const lamp of lamps) (lamp as SpotLight).shadow.autoUpdate = false
  frames(1)
  const { copies } = cache.stats
  ;(lamps[2] as SpotLight).shadow.needsUpdate = true
  frames(3)
  expect(cache.stats.copies).toBe(copies + 1)
  expect((lamps[2] as SpotLight).shadow.needsUpdate).toBe(false)
})
