/*
 * Renders real characters and blood pools with WebGL and judges them by the colour of single
 * pixels. The tests share one tiny renderer, released after the last of them. `colourAt` frames a
 * spot from a given side and reads it back; the tests compare such readings before and after a
 * change, or inside and outside a pool.
 */
import {
  Group,
  HemisphereLight,
  type Object3D,
  OrthographicCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { afterAll, expect, it } from 'vitest'
import { buildCharacter } from '../../characters/index'
import { createDefaultSpec } from '../../characters/spec'
import { BloodPools } from './pools'
import { installPallor } from './vitals'

const renderer = new WebGLRenderer()
renderer.setSize(8, 8, false)

afterAll(() => {
  renderer.dispose()
  renderer.forceContextLoss()
})

/** The colour of one spot under a white sky, seen from `side`. */
function colourAt(thing: Object3D, spot: Vector3, side: Vector3): number[] {
  // Eight millimetres across eight pixels: the pixel read below lies at the spot itself.
  const camera = new OrthographicCamera(-0.004, 0.004, 0.004, -0.004)
  camera.position.copy(spot).add(side)
  camera.lookAt(spot)
  renderer.render(new Scene().add(thing, new HemisphereLight('white', 'white', 3)), camera)
  const gl = renderer.getContext()
  const pixel = new Uint8Array(4)
  // Must follow the render directly, as the drawing buffer isn't kept once the browser has shown
  // it.
  gl.readPixels(4, 4, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
  return [...pixel.subarray(0, 3)]
}

it('a face goes pale, and a coat of nearly its colour does not', () => {
  const spec = createDefaultSpec('male')
  spec.body.skin = '#bd8d70'
  Object.assign(spec.outfit.coat, { type: 'short', color: '#856a4a', pattern: 'solid' })
  const character = buildCharacter(spec)
  const { root, parts } = character
  const pallor = installPallor(character)
  const look = () => [
    colourAt(root, parts.head.center(0.68), new Vector3(0, 0, 1)),
    colourAt(root, parts.torso.center(0.5).setX(0.06), new Vector3(0, 0, -1)),
  ]
  const [face, coat] = look()
  pallor.value = 1
  const [paleFace, sameCoat] = look()
  expect(paleFace![2]! - face![2]!).toBeGreaterThan(15)
  // Guards the comparison below: two readings of the black background would be equal too.
  expect(coat![0]).toBeGreaterThan(50)
  expect(sameCoat).toEqual(coat)
  character.dispose()
})

it('a pool stays red under a bright sky, and ends near its radius', () => {
  const group = new Group()
  const pools = new BloodPools(group)
  pools.pour(0, 0, 1000)
  pools.update(10)
  const { r } = pools.pools[0]!
  const above = new Vector3(0, 1, 0.5)
  const [red, green, blue] = colourAt(group, new Vector3(0.6 * r, 0, 0), above)
  expect(red).toBeGreaterThan(40)
  expect(Math.max(green!, blue!)).toBeLessThan(0.25 * red!)
  // Pure black is the empty background, so the pool has ended here.
  expect(colourAt(group, new Vector3(1.1 * r, 0, 0), above)).toEqual([0, 0, 0])
  pools.dispose()
})
