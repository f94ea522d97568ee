/*
 * Runs the outdoor effects on a real WebGL2 context and compares what the card computes with the
 * same work done in script. All the tests share one renderer, set up when the module loads. Most
 * build a small world, let raced step both sides by equal amounts, read the card's buffer back and
 * measure the share of differing numbers with apart. The last ones draw instead, and inspect the
 * shader program or the pixels.
 */
import {
  DirectionalLight,
  HemisphereLight,
  type InstancedMesh,
  type Material,
  Matrix4,
  type Mesh,
  PerspectiveCamera,
  Scene,
  WebGLRenderer,
} from 'three'
import { afterAll, expect, it, vi } from 'vitest'
import { RND_GLSL, rnd } from '../shared/gpu-random'
import { createBuffer, createVertexArray, initGpu, registerProgram, runPasses } from '../world/render/gpu'
import { installGpuPainter, type PainterStats } from '../world/textures/painter'
import type { MapDocument, MapWorld } from '../world/types'
import { weatheredTex } from './accessoires/matieres'
import { finished, meadow } from './dev/essai-dehors'
import type { Leaf } from './meteo/feuilles'

const STEP = 1 / 30
const renderer = new WebGLRenderer()
const gl = renderer.getContext() as WebGL2RenderingContext
initGpu(renderer)
afterAll(() => renderer.dispose())

/**
 * Binds to the copy target so as not to disturb the vertex bindings, and clears it afterwards. The
 * length is counted in floats, not bytes.
 */
function read(buffer: WebGLBuffer, floats: number): Float32Array {
  const data = new Float32Array(floats)
  gl.bindBuffer(gl.COPY_READ_BUFFER, buffer)
  gl.getBufferSubData(gl.COPY_READ_BUFFER, 0, data)
  gl.bindBuffer(gl.COPY_READ_BUFFER, null)
  return data
}

function hillside(settings: Partial<MapDocument>): MapWorld {
  const items = [
    { type: 'prop', kind: 'météorite', x: 20, y: 20 },
    { type: 'tree', kind: 'érable', x: 4, y: 10 },
  ]
  return finished(meadow([40, 40], items, settings, (x, z) => Math.sin(x / 3) + Math.cos(z / 4)))
}

/** Lets a thing move to the card, then steps it on both for two seconds. Answers its record. */
async function raced(world: MapWorld, name: string) {
  const { userData } = world.group.getObjectByName(name)!
  const advance = (t: number, step: number) => {
    for (const anim of world.anims) anim(t, step)
  }
  // Polls with a step of zero, so the switch to the card can happen without any time passing in
  // the simulation.
  await vi.waitUntil(() => {
    advance(0, 0)
    return userData.calculGPU
  }, 60_000)
  let processor: ArrayLike<number> = []
  // Sixty steps of 1/30 make two seconds. Both sides get the same time and step on each turn, and
  // only the last result from the processor is kept.
  for (let i = 1; i <= 60; i++) {
    advance(i * STEP, STEP)
    processor = userData.essai.cpu(i * STEP, STEP)
  }
  return { ...userData.essai, processor }
}

/** The share of numbers that differ by more than a centimetre. */
function apart(a: ArrayLike<number>, b: ArrayLike<number>): number {
  // The test is negated so that NaN, or a missing number in b, counts as a difference; a plain
  // "0.01 or more" would let both through. Extra numbers at the end of b are ignored.
  return Array.from(a).filter((value, i) => !(Math.abs(value - b[i]) < 0.01)).length / a.length
}

it('hashes in the shader as in the script', async () => {
  const p = registerProgram(
    'essai-hasard',
    `${RND_GLSL}out float o; void main() { o = rnd(1u, 2u, 3u); }`,
    ['o'],
    [],
  )
  const output = createBuffer(new Float32Array(1))
  await vi.waitUntil(() => runPasses([{ p, vao: createVertexArray([]), n: 1, sorties: [output] }]), 60_000)
  expect(read(output, 1)[0]).toBeCloseTo(rnd(1, 2, 3), 6)
})

it.each(['pluie', 'neige'])('moves %s on the card as on the processor', async meteo => {
  const { processor, tampon } = await raced(hillside({ meteo, meteoForce: 10, vent: 60 }), meteo)
  // a drop that grazes the ground may land a step apart
  expect(apart(processor, read(tampon, processor.length))).toBeLessThan(0.005)
})

it('moves tentacles on the card as on the processor', async () => {
  const { processor, tampon } = await raced(hillside({}), 'tentacules')
  // Here tampon is a function, called after the last step, while the rain and leaves give the
  // buffer directly.
  expect(apart(processor, read(tampon(), processor.length))).toBe(0)
})

it('moves leaves on the card as on the processor, until they start again', async () => {
  const world = hillside({ vent: 50 })
  const { L, tampon } = await raced(world, 'feuilles au vent')
  const matrices = read(tampon, 16 * L.length)
  // Keeps the leaves that flew through the whole two seconds. One that started again has a lower
  // age and is left out of the comparison.
  const flying = (L as Leaf[]).flatMap((leaf, i) => (leaf.age > 1.99 ? [i] : []))
  const mesh = world.group.getObjectByName('feuilles au vent') as InstancedMesh
  expect(flying.length).toBeGreaterThan(50)
  for (const i of flying)
    expect(apart(mesh.getMatrixAt(i, new Matrix4()).elements, matrices.subarray(16 * i))).toBe(0)
})

it('draws the terrain with nine samplers', () => {
  const { terrain } = hillside({ meteo: 'pluie' })
  // The camera stays at its default place, where the terrain could be culled, and then its program
  // would never be compiled.
  terrain.frustumCulled = false
  renderer.render(new Scene().add(terrain as Mesh, new HemisphereLight()), new PerspectiveCamera())
  const { program } = (
    renderer.properties.get(terrain.material as Material) as { currentProgram: { program: WebGLProgram } }
  ).currentProgram
  const uniforms = Array.from(
    { length: gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) },
    (_, i) => gl.getActiveUniform(program, i)!,
  )
  // Only active uniforms are listed, so a sampler that the shader declares but does not use is not
  // counted.
  expect(uniforms.filter(({ type }) => type === gl.SAMPLER_2D)).toHaveLength(9)
})

it('paints planks on the card as the processor would', async () => {
  const stats = (globalThis as { __peintGPU?: PainterStats }).__peintGPU!
  installGpuPainter(renderer)
  weatheredTex(1301)
  // Waits for either counter, so that falling back to the processor fails on the next line instead
  // of running out of time.
  await vi.waitUntil(() => stats.textures + stats.repli > 0, 60_000)
  expect(stats).toMatchObject({ textures: 1, repli: 0, temoinsRates: [] })
})

it('moves the shadow of a treetop with the wind', () => {
  const world = finished(meadow([40, 40], [{ type: 'tree', kind: 'chêne', x: 20, y: 20 }], { vent: 100 }))
  const crown = world.group.children.find(({ name }) => name === 'arbre chêne:final:card:chêne')!
  const sun = new DirectionalLight()
  sun.castShadow = true
  sun.position.set(0, 20, 20)
  sun.target.position.set(20, 0, 20)
  // under the crown, so that only its shadow is seen
  const camera = new PerspectiveCamera(120)
  camera.position.set(26, 2, 20)
  camera.lookAt(26, 0, 20)
  // The shadow camera's box, 24 wide and high, is centred on the line from the sun to the tree.
  Object.assign(sun.shadow.camera, { left: -12, right: 12, top: 12, bottom: -12 })
  const scene = new Scene().add(world.terrain, crown, sun, sun.target)
  renderer.shadowMap.enabled = true
  renderer.setSize(48, 48, false)
  // Sets the time with a step of zero, then reads the pixels straight after drawing, before the
  // browser can clear the canvas.
  const ground = (t: number) => {
    for (const anim of world.anims) anim(t, 0)
    renderer.render(scene, camera)
    const pixels = new Uint8Array(48 * 48 * 4)
    gl.readPixels(0, 0, 48, 48, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    return pixels
  }
  const first = ground(1)
  // The same moment must give the same image, otherwise the change measured below could come from
  // something other than the wind.
  expect(apart(first, ground(1))).toBe(0)
  expect(apart(first, ground(1.6))).toBeGreaterThan(0.05)
})
