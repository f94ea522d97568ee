/*
 * Draws small halls of mirrors with a real WebGL renderer, then checks what a reflection shows,
 * how often it is drawn and what a failed one leaves behind. `hall` builds a fresh world each
 * time, and with it a new mirror schedule, while the renderer and the snap uniform are shared by
 * the tests. A frame runs the world's animations before it renders, for they decide which mirrors
 * are due.
 */
import {
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three'
import { afterAll, afterEach, expect, test } from 'vitest'
import { canvas2d } from '../../shared/canvas'
import { buildInterior } from '../../world/interior'
import { retroSnapUniform } from '../../world/render/snap'
import { salleDEssai } from '../dev/salle-essai'
import { mirror } from './miroir'

const [W, H] = [320, 180]
const renderer = new WebGLRenderer()
renderer.setSize(W, H, false)

afterEach(() => void retroSnapUniform.value.set(0, 0))
afterAll(() => renderer.dispose())

/** Mirrors facing +z at these places, seen from (4, 1.5, 4); behind the camera a wall, red left of x = 6.5, then green. */
function hall(...places: [x: number, z: number][]) {
  const world = buildInterior({ ...salleDEssai(), items: [] })
  const camera = new PerspectiveCamera(60, W / H, 0.1, 100)
  camera.position.set(4, 1.5, 4)
  // The same vector, not a copy: a mirror draws only for the camera whose position is this very
  // object.
  world.camPos = camera.position
  const scene = new Scene().add(world.group)
  const walls = ['#ff0000', '#00ff00'].map((color, k) => {
    const wall = new Mesh(new PlaneGeometry(10, 10).rotateY(Math.PI), new MeshBasicMaterial({ color }))
    scene.add(wall)
    wall.position.set(1.5 + 10 * k, 1.5, 5)
    return wall
  })
  const item = { id: 'm', type: 'furniture', x: 0, y: 0, floor: 'f0' }
  const glasses = places.map(([x, z]) =>
    mirror(world, item, { pos: [x, 1.5, z], size: [1, 1], normal: [0, 0, 1] }, new Matrix4()),
  )
  const frame = (through = camera) => {
    for (const anim of world.anims) anim(0, 0.016)
    renderer.render(scene, through)
  }
  return { world, camera, scene, walls, glasses, frame }
}

test('a mirror off the middle of the screen shows each thing on its own side', () => {
  const { frame, glasses } = hall([5, 2])
  frame()
  const { ctx } = canvas2d(W, H)
  ctx.drawImage(renderer.domElement, 0, 0)
  // the seam at x = 6.5 shows in the middle of the glass, 78 pixels right of the screen's
  const colourAt = (x: number) =>
    [...ctx.getImageData(x, H / 2, 1, 1).data.subarray(0, 2)].map(level => level > 90)
  // 12 pixels to either side of the seam. Its image lies 5 m ahead and 2.5 m to the right, and the
  // focal length is 156 pixels: 2.5 / 5 * 156 = 78.
  expect([colourAt(W / 2 + 66), colourAt(W / 2 + 90)]).toEqual([
    [true, false],
    [false, true],
  ])
  // With its margin the glass fills about 84 by 82 pixels; enlarged to 256 by 247 and rounded to
  // sixteens, that is 256 by 240.
  const { width, height } = glasses[0].getRenderTarget()
  expect([Math.max(width, height), width % 16, height % 16]).toEqual([256, 0, 0])
})

test('what a mirror shows is drawn with the programs of the screen', () => {
  hall([5, 2]).frame()
  const linear = renderer.info.programs!.filter(({ cacheKey }) => cacheKey.includes('highp,srgb-linear'))
  expect(linear.length).toBe(0)
})

test('the nearest draws every frame, the next every fourth, none from afar, from behind or for another camera', () => {
  const { frame, camera, walls, glasses } = hall([3, -1], [4, 2], [5, -7], [4, 4.5])
  const drawn = glasses.map(() => 0)
  // If it were culled from a narrowed view, its callback would not run and that reflection would
  // go uncounted.
  walls[0].frustumCulled = false
  walls[0].onBeforeRender = () => {
    const k = glasses.findIndex(glass => glass.getRenderTarget() === renderer.getRenderTarget())
    if (k >= 0) drawn[k]++
  }
  for (let k = 0; k < 8; k++) frame()
  // A clone has a position vector of its own, so the nearest mirror, though due, stays at 8.
  frame(camera.clone())
  // The first ranks second: (frame + 1) % 4 is 0 in frames 3 and 7. The last, only 0.5 m away, is
  // hidden and takes no rank.
  expect(drawn).toEqual([2, 8, 0, 0])
  expect(glasses.map(({ visible }) => visible)).toEqual([true, true, false, false])
})

test('a reflection that fails leaves everything as it was', () => {
  const { frame, world, walls, glasses } = hall([4, 2])
  const upstairs = world.floors[1].group
  retroSnapUniform.value.set(160, 90)
  walls[0].onBeforeRender = () => {
    if (!renderer.getRenderTarget()) return
    throw new Error(`upstairs ${upstairs.visible}, snap ${retroSnapUniform.value.x}`)
  }
  // While it reflects, the snap is half the target's width: 256 / 2.
  expect(() => frame()).toThrow('upstairs false, snap 128')
  expect([glasses[0].visible, upstairs.visible, renderer.shadowMap.autoUpdate]).toEqual([true, true, true])
  expect([renderer.getRenderTarget(), retroSnapUniform.value.x]).toEqual([null, 160])
})
