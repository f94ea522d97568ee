/*
 * Runs blood spatters on a real WebGL context and reads their colour buffer back to measure how
 * fast a stain dries. The first spatter has to reach its gpu mode before a fresh stain is timed. A
 * second one then joins the same group, and counts of created and deleted buffers show whether its
 * disposal brings the total back to where it stood.
 */
import { Group, PerspectiveCamera, Scene, Vector3, WebGLRenderer } from 'three'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import '../../world/render/canvas-readback'
import { setGroundProvider } from './pools'
import { BloodSpatter } from './spray'

let renderer: WebGLRenderer

beforeEach(() => {
  renderer = new WebGLRenderer()
  renderer.setSize(64, 64, false)
  setGroundProvider(() => 0)
})

afterEach(() => {
  setGroundProvider(null)
  vi.restoreAllMocks()
  renderer.dispose()
  renderer.forceContextLoss()
})

it('stains dry on the graphics card as on the processor, and leave nothing there when the body goes', async () => {
  const gl = renderer.getContext() as WebGL2RenderingContext
  const scene = new Scene()
  const group = new Group()
  scene.add(group)
  const camera = new PerspectiveCamera(60, 1, 0.1, 20)
  camera.position.set(0, 3, 3)
  camera.lookAt(0, 0, 0)

  const [made, deleted] = [new Set<WebGLBuffer>(), new Set<WebGLBuffer>()]
  const { createBuffer, deleteBuffer } = gl
  vi.spyOn(gl, 'createBuffer').mockImplementation(() => {
    const buffer = createBuffer.call(gl)
    made.add(buffer)
    return buffer
  })
  vi.spyOn(gl, 'deleteBuffer').mockImplementation(buffer => {
    if (buffer) deleted.add(buffer)
    deleteBuffer.call(gl, buffer)
  })

  const spray = () => {
    const spatter = new BloodSpatter(group)
    spatter.emit({ entry: new Vector3(0, 1, 0), exit: new Vector3(0, 1, -0.2), dir: new Vector3(0, 0, -1) })
    return spatter
  }
  const spatter = spray()
  for (let i = 0; i < 600 && spatter.gpu.mode !== 'gpu'; i++) {
    spatter.update(1 / 60)
    renderer.render(scene, camera)
    // Yielding a frame lets asynchronous browser work finish between steps; the cap of 600 turns
    // an endless wait into a failed expectation.
    await new Promise(requestAnimationFrame)
  }
  expect(spatter.gpu.mode).toBe('gpu')
  // Read before the emission: once next moves on, slot holds a stain at most one step old.
  const slot = spatter.next
  spatter.emit({ entry: new Vector3(0, 1, 0), exit: null, dir: new Vector3(0, 0, -1) })
  while (spatter.next === slot) spatter.update(1 / 60)

  const redness = () => {
    renderer.render(scene, camera)
    const colours = new Float32Array(12 * spatter.used)
    gl.bindBuffer(gl.ARRAY_BUFFER, spatter.gpu.G!.colours)
    gl.getBufferSubData(gl.ARRAY_BUFFER, 0, colours)
    gl.bindBuffer(gl.ARRAY_BUFFER, null)
    return colours[12 * slot]! / spatter.tint[slot]!
  }
  const fresh = redness()
  // These 96 steps are 1.6 s, where an exponential with that time constant has covered 1 − 1/e =
  // 0.632 of its fall. After 480 more, 9.6 s in all, only e^-6 or about 0.25 % is left, so dried
  // can stand for the end value within the 0.005 that two digits allow.
  for (let i = 0; i < 96; i++) spatter.update(1 / 60)
  const half = redness()
  for (let i = 0; i < 480; i++) spatter.update(1 / 60)
  const dried = redness()
  expect(fresh).toBeGreaterThan(3 * dried)
  expect((fresh - half) / (fresh - dried)).toBeCloseTo(1 - Math.exp(-1), 2)
  expect(gl.getError()).toBe(gl.NO_ERROR)

  // What is shared was made with the first body: a second one must give back all that it takes.
  const before = made.size - deleted.size
  const second = spray()
  for (let i = 0; i < 120 && second.gpu.mode !== 'gpu'; i++) {
    second.update(1 / 60)
    renderer.render(scene, camera)
  }
  expect(second.gpu.mode).toBe('gpu')
  renderer.render(scene, camera)
  // Without this growth, the equality after dispose would also hold for a spatter that had taken
  // no buffers.
  expect(made.size - deleted.size).toBeGreaterThan(before)
  second.dispose()
  renderer.render(scene, camera)
  expect(made.size - deleted.size).toBe(before)
  expect(group.children).toHaveLength(3)
  expect(gl.getError()).toBe(gl.NO_ERROR)
})
