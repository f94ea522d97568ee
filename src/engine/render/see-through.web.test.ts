/*
 * Renders small scenes with a real WebGL renderer and measures, from the pixels read back, how
 * much of the white background shows past red geometry. Most cases install an effect on a bare
 * world object, run the callbacks that it put into `world.anims`, and then draw, because the
 * callbacks bring the uniforms up to the camera's new place. Others set the uniforms by hand. Two
 * cases also hold the picture against the same rule worked out in numbers by `isLeftOut` and
 * `cutShare`, so that shader and arithmetic cannot drift apart.
 */
import {
  BufferAttribute,
  Color,
  DoubleSide,
  Group,
  InstancedMesh,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  SphereGeometry,
  Vector3,
  WebGLRenderer,
} from 'three'
import { afterAll, expect, it } from 'vitest'
import { buildCharacter } from '../../characters'
import { randomSpec } from '../../characters/random-spec'
import type { MapWorld } from '../../world/types'
import {
  fadeMeteorite,
  fadeOpenLeaves,
  firstPersonHead,
  hideAtLens,
  installOcclusionDither,
  maskLayers,
  occlusionUniforms,
  patchOcclusion,
  WholeBody,
} from './see-through'
import { cutShare, GONE, GONE_FROM, growthOf, isLeftOut, OCCLUSION_CONE } from './see-through-cut'

/**
 * Even, like the sides passed to `open`, so that the square's corner falls on a whole pixel: (64 −
 * 8) / 2 = 28.
 */
const SIZE = 64
const renderer = new WebGLRenderer()
renderer.setSize(SIZE, SIZE)
afterAll(() => renderer.dispose())

/** Share of the pixels of a square in the middle that show the white background. */
function open(scene: Scene, camera: PerspectiveCamera, side = 8): number {
  // Reading has to follow in the same task: by default WebGL doesn't keep the drawing buffer once
  // the browser has shown it.
  renderer.render(scene, camera)
  const gl = renderer.getContext()
  const pixels = new Uint8Array(side * side * 4)
  const from = (SIZE - side) / 2
  gl.readPixels(from, from, side, side, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
  let count = 0
  // Pure red also passes the first test, so it is blue that tells the background from the
  // geometry.
  for (let i = 0; i < pixels.length; i += 4) if (pixels[i] > 250 && pixels[i + 2] > 250) count++
  return count / side ** 2
}

it('thins out what hides Dada, and nothing else', () => {
  const scene = new Scene()
  scene.background = new Color('white')
  const group = new Group()
  scene.add(group)
  const world = { group, floors: [], anims: [] } as unknown as MapWorld
  const camera = new PerspectiveCamera(50, 1, 0.1, 50)
  camera.position.set(0, 1.25, 4)
  const dada = new Vector3()
  let strength = 1
  // The target and the strength are handed over as functions, so the test can change `strength`
  // later without installing anew.
  installOcclusionDither(
    world,
    camera,
    () => dada,
    () => strength,
  )
  const step = () => {
    for (const anim of world.anims) anim(0, 0.01)
  }
  const geometry = new PlaneGeometry(6, 6)
  const red = (more = {}) => new MeshBasicMaterial({ color: 'red', ...more })
  const wallAt = (z: number, material = red()) => {
    // Walls of earlier calls stay in the group, but hidden; otherwise they would cover the
    // background behind the new one.
    for (const before of group.children) before.visible = false
    const wall = new Mesh(geometry, material)
    wall.position.set(0, 1.25, z)
    group.add(wall)
    step()
    return open(scene, camera)
  }
  // built after the installation, and thinned from its first picture on
  expect(wallAt(2)).toBeCloseTo(11 / 16, 5)
  // At 0.3 the wall is still before him, but too close to be thinned; at −1 it is behind him.
  expect(wallAt(0.3)).toBe(0)
  expect(wallAt(-1)).toBe(0)
  expect(wallAt(2, red({ transparent: true }))).toBe(0)
  strength = 0
  expect(wallAt(2)).toBe(0)
  strength = 1

  // far from the axis it stays whole
  expect(wallAt(2)).toBeGreaterThan(0)
  // Only the camera turns. The wall is still in the way, but the middle of the picture now meets
  // it well beside the line to him.
  camera.rotation.y = 0.4
  expect(open(scene, camera)).toBe(0)
  camera.rotation.y = 0

  group.children.at(-1)!.visible = false
  // The mesh itself stays at the origin and only the instance matrix puts the plane at z = 2, so
  // the share comes out right only if that matrix counts.
  const trees = new InstancedMesh(geometry, red(), 1)
  trees.setMatrixAt(0, new Matrix4().makeTranslation(0, 1.25, 2))
  group.add(trees)
  step()
  expect(open(scene, camera)).toBeCloseTo(11 / 16, 5)

  // a tent's flap lies on him as he comes out
  trees.visible = false
  const flap = new Mesh(geometry, red())
  flap.position.set(0, 1.25, 0.3)
  // A plain wall at this same place stayed whole above; with this mark it goes altogether.
  flap.userData.loose = true
  group.add(flap)
  step()
  expect(open(scene, camera)).toBe(1)
})

it('leaves out the wall that the camera is in, and nothing of his room nor of its floor', () => {
  const scene = new Scene()
  scene.background = new Color('white')
  const uniforms = occlusionUniforms()
  uniforms.uOccB.value.set(0, OCCLUSION_CONE.chest, 0, 0)
  const board = new Mesh(new PlaneGeometry(6, 6), new MeshBasicMaterial({ color: 'red', side: DoubleSide }))
  patchOcclusion(board.material, uniforms)
  scene.add(board)
  const camera = new PerspectiveCamera(50, 1, 0.1, 50)
  const { uOccC, uOccD } = uniforms
  const from = (z: number, y = 1.25, aside = 0) => {
    camera.position.set(0, 1.25, 2.5)
    const { value: eye } = uniforms.uOccA
    // The eye in the uniforms is normally where the camera is. With `aside` they differ, as when
    // another camera draws the scene, and then nothing may be left out.
    eye.set(0, 1.25, 2.5 + aside, 0)
    camera.lookAt(board.position.set(0, y, z))
    // At height 0 the board is laid flat and stands for a floor.
    board.rotation.x = y ? 0 : -Math.PI / 2
    // Either plane is enough to leave the board out. The answer in numbers is then compared with
    // what the shader drew.
    const left = [uOccC, uOccD].some(({ value }) =>
      isLeftOut(board.position, value, eye, uniforms.uOccB.value),
    )
    expect(open(scene, camera)).toBe(Number(left && !aside))
    return left
  }
  expect(from(2)).toBe(false)
  // His room begins at z = 1, and in a corner at x = −1.
  uOccC.value.set(0, 0, -1, -1)
  // The plane looks towards −z with −1 as its limit: at z = 2 the value −2 is below it, so the
  // board is outside his room; at 0.5 the value −0.5 is above it, inside. The flat board at z = 2
  // stays as well.
  expect([from(2), from(0.5), from(2, 0)]).toEqual([true, false, false])
  // A mirror's camera.
  from(2, 1.25, 1)
  uOccD.value.set(1, 0, 0, -1)
  expect(from(0.5)).toBe(false)
  // The board's x of 0 is now below the limit of 1, so this second plane leaves it out even at z =
  // 0.5, where the first one keeps it.
  uOccD.value.w = 1
  // Far before the lens is no wall behind him.
  expect([from(0.5), from(-1)]).toEqual([true, false])
  // The house's own walls stay where a thing is left out.
  uOccD.value.w = -1
  // Also puts camera and board back at z = 2 for the wallpaper below.
  expect(from(2)).toBe(true)
  // Differs from the board's first material only in its name, which is what makes it a wall of the
  // house.
  const wallpaper = new MeshBasicMaterial({
    color: 'red',
    side: DoubleSide,
    name: 'final:manoir:mur:rayures',
  })
  patchOcclusion(wallpaper, uniforms)
  board.material = wallpaper
  renderer.render(scene, camera)
  expect(open(scene, camera)).toBe(0)
  // Such a wall goes by the planes in `house`: with the same plane copied there it disappears too.
  uniforms.house[0].copy(uOccC.value)
  expect(open(scene, camera)).toBe(1)
})

it('lets go of pixel after pixel in one order', () => {
  const scene = new Scene()
  scene.background = new Color('white')
  const geometry = new PlaneGeometry(9, 9)
  // One value for each of the plane's four corners. They are kept equal, so every pixel gets the
  // same share.
  const gone = geometry.setAttribute(GONE, new BufferAttribute(new Float32Array(4), 1)).attributes[GONE]
  const leaf = new Mesh(geometry, new MeshBasicMaterial({ color: 'red' }))
  patchOcclusion(leaf.material, occlusionUniforms())
  scene.add(leaf)
  const camera = new PerspectiveCamera()
  camera.position.z = 1
  const gl = renderer.getContext()
  const pixels = new Uint8Array(4 * 4 * 4)
  const order = Array<number>(16).fill(0)
  for (let share = 1; share <= 16; share++) {
    // Three quarters of the way into each sixteenth, so that rounding can't tip a pixel at the
    // edge of a step.
    gone.array.fill(GONE_FROM + (share - 0.25) / 16)
    // The array is changed in place, which three.js doesn't notice by itself.
    gone.needsUpdate = true
    renderer.render(scene, camera)
    gl.readPixels(0, 0, 4, 4, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    // Counts the shares at which a pixel is still red. Pixel 0 ends at 0, gone at the first share;
    // pixel 12 ends at 15, gone only at the last.
    for (const i of order.keys()) if (pixels[4 * i + 2] < 250) order[i]++
  }
  expect(order).toEqual([0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5])
})

it('lets somebody go with all that he has on him, and nobody else who wears the same', () => {
  const scene = new Scene()
  scene.background = new Color('white')
  const camera = new PerspectiveCamera()
  camera.position.z = 3
  // All of them stand before Dada.
  const uniforms = occlusionUniforms()
  uniforms.uOccA.value.set(0, 0, 3, 0.8)
  uniforms.uOccB.value.set(0, 0, -9, 1)
  const cloth = new MeshBasicMaterial({ color: 'red' })
  const glass = new MeshBasicMaterial({ color: 'red', transparent: true })
  const thing = (material = cloth) =>
    Object.assign(new Mesh(new PlaneGeometry(9, 9), material), { castShadow: true })
  const [coat, glasses, gun, post, another] = [thing(), thing(glass), thing(), thing(), thing()]
  const all = [coat, glasses, gun, post, another]
  scene.add(...all)
  patchOcclusion(cloth, uniforms)
  let holds = true
  // The parts come from a function, since what he holds can change; `search` asks for them again.
  const he = new WholeBody(() => [coat, glasses, holds ? gun : null], uniforms)
  // Shares the cloth with him and is never faded, which shows that fading doesn't go through the
  // material alone.
  new WholeBody(() => [another], uniforms)
  // All planes lie at the same place, so each is shown alone. The pair is how much it covers and
  // whether it casts a shadow.
  const shown = () =>
    all.map(one => {
      for (const each of all) each.visible = each === one
      return [1 - open(scene, camera), Number(one.castShadow)]
    })
  const [whole, gone, thinned] = [
    [1, 1],
    [0, 0],
    [0, 1],
  ]
  // Only the post belongs to nobody, so only it is cut for standing in the way; its shadow stays.
  expect(shown()).toEqual([whole, whole, whole, thinned, whole])
  he.fade(1)
  expect(shown()).toEqual([gone, gone, gone, thinned, whole])
  holds = false
  he.search()
  // The gun that he let go of is whole again and casts its shadow, while the rest of him stays
  // gone.
  expect(shown()).toEqual([gone, gone, whole, thinned, whole])
  he.fade(0)
  expect(shown()).toEqual([whole, whole, whole, thinned, whole])
})

it('fades an open leaf beside the lens, and no other door', () => {
  const scene = new Scene()
  scene.background = new Color('white')
  const group = new Group()
  scene.add(group)
  const wood = new MeshBasicMaterial({ color: 'red', side: DoubleSide })
  const doors = [0, 8].map(x => {
    const pivot = new Group()
    // Moves the leaf's edge onto the pivot, so that turning the pivot swings it like a hinge.
    pivot.position.x = x
    pivot.add(new Mesh(new PlaneGeometry(1.2, 2).translate(0.6, 1, 0), wood))
    group.add(pivot)
    return { y: 0, w: 1.2, leaves: [{ pivot, th0: 0, sd: 1 }] }
  })
  const world = { group, floors: [], anims: [], battants: doors } as unknown as MapWorld
  const camera = new PerspectiveCamera(50, 16 / 9, 0.1, 50)
  const dada = new Vector3(0, 0, -9)
  installOcclusionDither(
    world,
    camera,
    () => dada,
    () => 1,
  )
  fadeOpenLeaves(world, camera, () => dada)
  /** Share of the picture without a leaf, from so far to the side of the hinge and before it. */
  const past = (turn: number, x: number, z: number) => {
    for (const { leaves } of doors) leaves[0].pivot.rotation.y = turn
    camera.position.set(x, 1, z)
    // Half a second of frames, enough for a gradual fade to settle. Nothing is drawn in between,
    // so the matrices have to be updated by hand.
    for (let i = 0; i < 30; i++) {
      scene.updateMatrixWorld()
      camera.updateMatrixWorld()
      for (const anim of world.anims) anim(0, 1 / 60)
    }
    return open(scene, camera, SIZE)
  }
  expect(past(0, 0.6, 1), 'shut').toBeLessThan(0.5)
  expect(past(Math.PI / 2, 0.5, 0.3), 'open').toBe(1)
  expect(past(Math.PI / 2, 0.5, 2.5), 'farther away').toBeLessThan(1)
  expect(past(0, 0.6, 1), 'shut again').toBeLessThan(0.5)
  // Farther away it fades when it stands before him.
  dada.set(0.6, 0, -1)
  // Turned by 45° the leaf reaches from the hinge to about (0.85, −0.85). The way to him along x =
  // 0.6 crosses it at z = −0.6, before his −1.
  expect(past(Math.PI / 4, 0.6, 2.5), 'before him').toBe(1)
  dada.x = -2
  // The way to x = −2 passes the hinge on the other side, so the leaf stays.
  expect(past(Math.PI / 4, 0.6, 2.5), 'beside the way to him').toBeLessThan(1)
})

it('leaves out the meteorite while the camera is among its bulges, and looks away from it', () => {
  const scene = new Scene()
  scene.background = new Color('white')
  const rock = new MeshBasicMaterial({ name: 'final:meteor', color: 'red', side: DoubleSide })
  const group = new Group().add(new Mesh(new SphereGeometry(2.8), rock))
  scene.add(group)
  const map = { items: [{ type: 'prop', kind: 'météorite', x: 0, y: 0 }] }
  const world = { group, floors: [], anims: [], map } as unknown as MapWorld
  const camera = new PerspectiveCamera(50, 1, 0.1, 50)
  patchOcclusion(rock, occlusionUniforms())
  fadeMeteorite(world, camera)
  const shows = (x: number, to: number) => {
    camera.position.set(x, 0, 0)
    camera.lookAt(to, 0, 0)
    // The fade needs time here too, in both directions: the last call checks that it returns after
    // the rock was shown.
    for (let i = 0; i < 30; i++) for (const anim of world.anims) anim(0, 1 / 60)
    return open(scene, camera) === 0
  }
  // With a radius of 2.8, x = 2 is inside and 5 outside. From inside, the rock goes only when the
  // camera looks outwards; towards its middle it stays.
  expect([shows(2, 9), shows(2, -9), shows(5, -9), shows(2, 9)]).toEqual([false, true, true, false])
})

it('takes away all that grows before him, as wide as the picture, and grass only on the way to him', () => {
  const scene = new Scene()
  scene.background = new Color('white')
  const group = new Group()
  scene.add(group)
  const world = { group, floors: [], anims: [] } as unknown as MapWorld
  const camera = new PerspectiveCamera(50, 1, 0.1, 50)
  const dada = new Vector3()
  const uniforms = installOcclusionDither(
    world,
    camera,
    () => dada,
    () => 1,
  )
  const { uOccA, uOccB } = uniforms
  /** What is left of the background, and by how much the sum in numbers is off. */
  const behind = (name: string, z: number, turn: number, from = 3) => {
    for (const before of group.children) before.visible = false
    const leaves = new Mesh(new PlaneGeometry(9, 9), new MeshBasicMaterial({ color: 'red', name }))
    leaves.position.set(0, 1.25, z)
    group.add(leaves)
    camera.position.set(0, 1.25, from)
    camera.rotation.y = turn
    for (const anim of world.anims) anim(0, 0.01)
    const seen = open(scene, camera, 4)
    // Where the middle of the picture meets the plane. From 3 to z = 1 with a turn of 0.4 that is
    // x = −0.42 · 2 ≈ −0.85.
    const at = { x: -Math.tan(turn) * (from - z), y: 1.25, z }
    const cut = cutShare(at, uOccA.value, uOccB.value, uniforms[growthOf(name)!])
    // One of the 16 pixels read is 0.0625, so the tolerance doesn't let even a single pixel
    // differ.
    expect(Math.abs(seen - cut), `${name} ${z} ${turn}`).toBeLessThan(0.04)
    return seen
  }
  for (const z of [2.5, 1, 0]) {
    for (const turn of [0, 0.4]) expect(behind('final:needles:sapin', z, turn)).toBe(1)
  }
  expect(behind('final:needles:sapin', -1.5, 0)).toBe(0)
  // From far away the forest beside the way to him stays.
  expect(behind('final:needles:sapin', 1, 0, 10)).toBe(1)
  expect(behind('final:needles:sapin', 8, 0.4, 10)).toBe(1)
  // With the same turn as at z = 8, the point is now about 2.5 beside the axis instead of 0.85,
  // and the tree stays.
  expect(behind('final:needles:sapin', 4, 0.4, 10)).toBe(0)
  expect(behind('final:grass:long', 1, 0)).toBe(1)
  expect(behind('final:grass:long', 1, 0.5)).toBe(0)
  expect(behind('final:grass:long', -1, 0)).toBe(0)
  expect([behind('final:haie:rameaux', 1, 0), behind('final:haie:rameaux', 1, 0.5)]).toEqual([1, 0])
})

it('lets his head fade from his own sight, and hides him whole behind a scope', () => {
  const spec = randomSpec(7)
  // Fixes the one trait that the checks on `dada.glass` need, whatever the seed brings.
  spec.outfit.glasses.type = 'glasses'
  const dada = buildCharacter(spec, { detail: 'normal', textureSize: 256 })
  const head = firstPersonHead(dada)
  const scene = new Scene()
  scene.background = new Color('white')
  scene.add(dada.root)
  dada.root.position.set(3, 0, -2)
  // He was moved after he was built and nothing has been drawn yet, so the world matrices are
  // still the old ones.
  scene.updateMatrixWorld(true)

  const eye = head.eye()
  const top = dada.bones.head.getWorldPosition(new Vector3())
  expect(eye.y - top.y).toBeGreaterThan(0.02)
  expect(eye.y - top.y).toBeLessThan(0.2)
  expect(eye.z - top.z).toBeGreaterThan(0.02)
  expect(eye.x).toBeCloseTo(3, 2)

  // From about 3 m, 4° shows some 0.2 m, and the 16 pixels read about 5 cm of it: nothing but his
  // head counts.
  const camera = new PerspectiveCamera(4, 1, 0.1, 50)
  camera.position.set(3, eye.y, 1)
  const seen = (amount: number) => {
    head.set(amount)
    return open(scene, camera, 16)
  }
  expect(seen(0)).toBe(0)
  expect(dada.glass?.visible ?? true).toBe(true)
  expect(seen(1)).toBe(1)
  expect(dada.glass?.visible ?? false).toBe(false)
  const half = seen(0.5)
  expect(half).toBeGreaterThan(0.3)
  expect(half).toBeLessThan(0.8)
  // his chest stays
  camera.position.y -= 0.5
  expect(seen(1)).toBe(0)

  // With the lens in his coat he isn't there at all; from his own eyes it depends on where he looks.
  const world = { group: new Group(), floors: [], anims: [] } as unknown as MapWorld
  // With a strength of 0 nothing is thinned for hiding him, so what changes below comes from
  // `hideAtLens`.
  const uniforms = installOcclusionDither(
    world,
    camera,
    () => dada.root.position,
    () => 0,
  )
  const from = (x: number, y: number, z: number) => {
    camera.position.set(x, y, z)
    camera.lookAt(3, 1, -2)
    for (const anim of world.anims) anim(0, 0.01)
    return open(scene, camera, 64)
  }
  camera.fov = 90
  camera.updateProjectionMatrix()
  const before = [from(3, 1.2, -1.4), from(3.6, 1.5, -2), from(3, 1.2, -1.8)]
  expect(Math.max(...before)).toBeLessThan(0.9)
  let himself: boolean | null = null
  hideAtLens(dada.root, world, uniforms, () => himself)
  // Null leaves it to the distance: 0.6 m before or beside him changes nothing, 0.2 m hides him
  // whole.
  expect([from(3, 1.2, -1.4), from(3.6, 1.5, -2), from(3, 1.2, -1.8)]).toEqual([before[0], before[1], 1])
  himself = true
  // True keeps him even at 0.2 m, and false, below, hides him even at 0.6 m.
  expect(from(3, 1.2, -1.8)).toBe(before[2])
  himself = false
  expect(from(3, 1.2, -1.4)).toBe(1)
  himself = null
  from(3, 1.2, 1)
  Object.assign(camera, { fov: 4 }).updateProjectionMatrix()

  const { mesh } = dada
  // Layers 0 and 2, a mask unlike the default, so that a mere reset would be noticed.
  mesh.layers.mask = 5
  maskLayers(dada.root, true)
  // Masking twice must not take the masked state for the one to go back to: a single release has
  // to bring back 5.
  maskLayers(dada.root, true)
  expect(open(scene, camera)).toBe(1)
  maskLayers(dada.root, false)
  expect(mesh.layers.mask).toBe(5)
})
