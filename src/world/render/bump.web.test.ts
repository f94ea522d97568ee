/*
 * Renders a board to a float target with and without a bump map and compares one pixel's red,
 * which must stay the same when the map is perfectly flat.
 */
import {
  DataTexture,
  DirectionalLight,
  FloatType,
  Mesh,
  MeshLambertMaterial,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { expect, it } from 'vitest'
import { applyRetroSnap } from './snap'

it('keeps the normal of a surface whose relief has no direction', () => {
  const renderer = new WebGLRenderer()
  const target = new WebGLRenderTarget(8, 8, { type: FloatType })
  const scene = new Scene()
  const light = new DirectionalLight()
  light.position.set(1, 0, 0)
  // The board looks at the camera, and its normals to the side.
  const board = new PlaneGeometry(2, 2)
  for (let i = 0; i < 4; i++) board.attributes.normal.setXYZ(i, 1, 0, 0)
  // A single texel has the same height everywhere, so the relief has no slope.
  const smooth = new DataTexture(new Uint8Array(4).fill(255), 1, 1)
  smooth.needsUpdate = true
  const camera = new OrthographicCamera()
  camera.position.z = 1
  const red = (relief: { bumpMap?: DataTexture }) => {
    const mesh = new Mesh(board, applyRetroSnap(new MeshLambertMaterial(relief)))
    scene.clear().add(light, mesh)
    renderer.setRenderTarget(target)
    renderer.render(scene, camera)
    const pixels = new Float32Array(8 * 8 * 4)
    renderer.readRenderTargetPixels(target, 0, 0, 8, 8, pixels)
    // Pixel 27 is column 3 of row 3, near the middle, at four floats a pixel.
    return pixels[4 * 27]
  }
  const plain = red({})
  // Two black boards would also match, so the plain one must be visibly lit.
  expect(plain).toBeGreaterThan(0.2)
  expect(red({ bumpMap: smooth })).toBeCloseTo(plain, 4)
  renderer.dispose()
})
