/*
 * Puts five single-tree meshes around a camera, runs the culling without a graphics card, and
 * checks which trees are left for the picture and for the sun's shadow. `stage` wires up the
 * scene, and its `frame` calls the hooks of one frame in turn. Trees are recognised by the x and z
 * in their copied matrices, so no two places in `TREES` may share both.
 */
import {
  BoxGeometry,
  DirectionalLight,
  Fog,
  Group,
  InstancedMesh,
  Matrix4,
  MeshLambertMaterial,
  PerspectiveCamera,
  Scene,
  type WebGLRenderer,
} from 'three'
import { expect, test } from 'vitest'
import type { MapWorld } from '../../world/types'
import { installInstanceBuckets } from './buckets'
import { cullInstances } from './buckets-culling'

/** The camera stands at the origin and looks along −z; the sun stands low behind it. */
const TREES: Record<string, [number, number, number]> = {
  ahead: [0, 0, -10],
  aside: [-40, 0, -10],
  behind: [0, 0, 6],
  'far behind': [0, 0, 30],
  'in the fog': [0, 0, -90],
}

function stage() {
  const scene = new Scene()
  scene.fog = new Fog(0, 1, 50)
  // A box has 36 indices, more than the 24 up to which a mesh counts as grass and gets no bucket.
  const [geometry, material] = [new BoxGeometry(1, 4, 1), new MeshLambertMaterial()]
  const trees = Object.values(TREES).map(place => {
    const tree = new InstancedMesh(geometry, material, 1)
    tree.setMatrixAt(0, new Matrix4().makeTranslation(...place))
    tree.userData.ids = ['tree']
    tree.castShadow = true
    return tree
  })
  const world = { group: new Group().add(...trees), lodTiles: [], anims: [] } as unknown as MapWorld
  const camera = new PerspectiveCamera(50, 1.5, 0.1, 1200)
  const sun = new DirectionalLight()
  sun.position.set(0, 20, 60)
  sun.castShadow = true
  Object.assign(sun.shadow.camera, { left: -25, right: 25, top: 25, bottom: -25, near: 1, far: 200 })
  sun.shadow.camera.updateProjectionMatrix()
  scene.add(world.group, camera, sun, sun.target)
  // `cullInstances` measures spheres and the lowest ground from world matrices, so these must be
  // current first.
  scene.updateMatrixWorld()

  const renderer = { shadowMap: { autoUpdate: true, render() {} } } as unknown as WebGLRenderer
  const buckets = installInstanceBuckets(world)!
  cullInstances(renderer, scene, camera, world, buckets)
  const drawn = (mesh: InstancedMesh) =>
    Array.from({ length: mesh.visible ? mesh.count : 0 }, (_, i) => {
      const [x, , z] = mesh.instanceMatrix.array.slice(16 * i + 12)
      return Object.keys(TREES).find(
        (_name, n) => Object.values(TREES)[n][0] === x && Object.values(TREES)[n][2] === z,
      )
    })
  return {
    camera,
    /** What is drawn, in the picture and in the sun's shadow. */
    frame() {
      for (const anim of world.anims) anim(0, 0)
      scene.updateMatrixWorld()
      // This updates the planes that the sun's choice reads, so it has to run before the shadow
      // pass.
      scene.onBeforeRender(renderer, scene, camera, null as never, null as never, null as never)
      renderer.shadowMap.render([sun], scene, camera)
      const casting: InstancedMesh[] = []
      scene.traverse(object => {
        const mesh = object as InstancedMesh
        const drawsShadow = mesh.isMesh && mesh.castShadow && mesh.intersectsFrustum(sun.shadow.getFrustum())
        if (drawsShadow && !mesh.userData.ids) casting.push(mesh)
      })
      return { picture: drawn(buckets.seaux[0].mesh), shadow: casting.flatMap(drawn) }
    },
  }
}

test('a picture draws the trees that it shows, and the shadows of those whose shadow falls into it', () => {
  const { camera, frame } = stage()
  // With a radius of 3.1 and ground at −2, shadows run about 15 m along −z: from 6 to −9, in front
  // of the camera, but from 30 only to 15, still behind it.
  expect(frame()).toEqual({ picture: ['ahead'], shadow: ['ahead', 'behind'] })
  camera.rotation.y = Math.PI
  expect(frame()).toEqual({ picture: ['behind', 'far behind'], shadow: ['behind', 'far behind'] })
})
