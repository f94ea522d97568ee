/*
 * Checks that the shorter way of telling programs about lamps changes nothing in the picture. The
 * same scene is drawn twice through the same series of changes, once with three's own setters and
 * once with the replaced ones, and the images must be identical. Each run has its own renderer, so
 * the replaced setters of one can't reach the programs of the other.
 */
import {
  BoxGeometry,
  DirectionalLight,
  HemisphereLight,
  Mesh,
  MeshStandardMaterial,
  PerspectiveCamera,
  PointLight,
  Scene,
  SpotLight,
  WebGLRenderer,
} from 'three'
import { expect, it } from 'vitest'
import { tellLampsPlainly, type UniformNode } from './lamp-uniforms'
import type { Program } from './programs'

const SIZE = 64

/** A box on a floor under lamps of every kind, each of which changes in turn. */
function pictures(plainly: boolean): string[] {
  const renderer = new WebGLRenderer()
  renderer.setSize(SIZE, SIZE)
  renderer.shadowMap.enabled = true
  const scene = new Scene()
  const camera = new PerspectiveCamera(50, 1, 0.1, 50)
  camera.position.set(0, 3, 5)
  camera.lookAt(0, 0, 0)
  const material = new MeshStandardMaterial()
  const [box, floor] = [new BoxGeometry(), new BoxGeometry(8, 0.1, 8)].map(shape => new Mesh(shape, material))
  floor.position.y = -0.6
  const sun = new DirectionalLight('#fed', 0.6)
  const spot = new SpotLight('#8f8', 20, 12, 0.4, 0.3)
  const bulb = new PointLight('#f66', 9, 9)
  const sky = new HemisphereLight('#88f', '#420', 0.3)
  scene.add(box, floor, sun, spot, bulb, sky)
  sun.position.set(2, 4, 1)
  spot.position.set(-2, 4, 2)
  bulb.position.set(1.5, 1, 1.5)
  for (const mesh of [box, floor]) mesh.castShadow = mesh.receiveShadow = true
  for (const light of [sun, spot, bulb]) light.castShadow = true

  // The programs exist only after a first drawing, so it must come before their setters are
  // replaced.
  renderer.render(scene, camera)
  if (plainly)
    for (const program of renderer.info.programs as Program[])
      tellLampsPlainly(program.getUniforms() as unknown as UniformNode)
  // They add up: each picture keeps the changes before it. The first changes nothing and shows the
  // scene right after the replacement.
  const changes = [
    () => {},
    () => sun.position.set(-3, 2, 1),
    () => sky.groundColor.set('#0f0'),
    () => Object.assign(spot, { angle: 0.2, penumbra: 0.9 }).position.setX(1),
    () => Object.assign(bulb, { distance: 2.5, decay: 1 }).color.set('#00f'),
    () => Object.assign(bulb.shadow, { intensity: 0.3, radius: 6 }),
    () => Object.assign(spot.shadow, { intensity: 0.2, bias: 0.02 }),
  ]
  // The image is taken in the same task as the drawing, before the browser can empty the buffer.
  const seen = changes.map(change => {
    change()
    renderer.render(scene, camera)
    return renderer.domElement.toDataURL()
  })
  renderer.dispose()
  return seen
}

it('lights every lamp as the renderer itself would', () => {
  const wanted = pictures(false)
  // Were two pictures equal, a change would have had no visible effect, and a setter that missed
  // it would go unnoticed.
  expect(new Set(wanted).size).toBe(wanted.length)
  expect(pictures(true)).toEqual(wanted)
})
