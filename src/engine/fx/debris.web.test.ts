/*
 * Checks the debris with a real WebGL context, since the flight on the card can only be judged by
 * reading its buffers back. The first test runs two scenes side by side with the same random
 * numbers, one held on the processor and one handed to the card, and compares matrices, colours
 * and spark lines after equal steps. The other two stay on the processor: one counts what each
 * surface throws, the other checks on which storey chips come to lie.
 */
import {
  type InstancedMesh,
  type LineSegments,
  Matrix4,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { afterAll, expect, test, vi } from 'vitest'
import { rng } from '../../shared/random'
import { gpuReady } from '../../world/render/gpu'
import { ImpactDebris } from './debris'

/** A slope that ends far from it in a plain. */
const ground = (x: number, z: number) => (x < -20 ? 1 : 1 + 0.2 * x - 0.1 * z)
const STEP = 1 / 60

const renderer = new WebGLRenderer()
renderer.setSize(16, 16, false)
const gl = renderer.getContext() as WebGL2RenderingContext
// Gives the context back, as a browser allows only a limited number of them.
afterAll(() => {
  renderer.dispose()
  renderer.forceContextLoss()
})

/** Throws the same bursts every time. */
function scene() {
  const scene = new Scene()
  const debris = new ImpactDebris(scene, ground)
  const mesh = scene.getObjectByName("éclats d'impact") as InstancedMesh
  const lines = scene.getObjectByName('flammèches') as LineSegments
  return { scene, debris, mesh, lines }
}

function bursts(debris: ImpactDebris, x: number): void {
  // A fresh generator with the same seed for each call, so both scenes draw the same numbers in
  // the same order. It must be restored, or later tests would go on with it.
  const random = vi.spyOn(Math, 'random').mockImplementation(rng(7))
  // The last name is unknown and falls back to earth. Together these throw 57 chunks.
  for (const surface of ['terre', 'bois', 'pierre', 'météore', 'métal', 'feuillage', 'inconnue']) {
    debris.burst(new Vector3(x, ground(x, 1) + 0.4, 1), new Vector3(0.2, 1, 0), surface, 1)
  }
  random.mockRestore()
}

const inMemory = (attribute: { array: ArrayLike<number> }) => Array.from(attribute.array)

function onCard(attribute: unknown): number[] {
  const { buffer, array } = attribute as { buffer: WebGLBuffer; array: Float32Array }
  const out = new Float32Array(array.length)
  // This binding point is meant for copying, so the read does not disturb the bindings used for
  // drawing.
  gl.bindBuffer(gl.COPY_READ_BUFFER, buffer)
  gl.getBufferSubData(gl.COPY_READ_BUFFER, 0, out)
  gl.bindBuffer(gl.COPY_READ_BUFFER, null)
  return [...out]
}

const worst = (a: number[], b: number[]) => a.reduce((most, x, i) => Math.max(most, Math.abs(x - b[i])), 0)
/**
 * Counts the matrices whose first column is not all zero; a chunk that is free or has shrunk away
 * has scale 0. The first filter leaves one entry per matrix, so `k` is the number of the matrix.
 */
const drawn = (matrices: number[]) =>
  matrices.filter((_, i) => i % 16 === 0).filter((_, k) => matrices.slice(16 * k, 16 * k + 3).some(Boolean))
    .length

test('debris flies on the graphics card as it does on the processor, and clears at once', async () => {
  const here = scene()
  here.debris.update(STEP)
  expect(here.debris.gpu.mode).toBe('attente')

  const there = scene()
  // flies already when the card takes over
  for (const { debris } of [here, there]) {
    // Far out on the plain, away from the second bursts on the slope.
    bursts(debris, -50)
    debris.update(STEP)
  }
  renderer.render(there.scene, new PerspectiveCamera())
  expect(gpuReady()).toBe(true)
  // Holds this scene on the processor, as the measure for the other.
  here.debris.gpu.mode = 'cpu'
  await vi.waitFor(() => {
    // Not zero, because `update` would return before it asks for the mode; yet so short that the
    // two scenes stay comparable however often this is tried.
    there.debris.update(1e-9)
    expect(there.debris.gpu.mode).toBe('gpu')
  }, 60_000)
  for (const { debris } of [here, there]) bursts(debris, 2)

  // The frames add up: 6, 36 and 126, or 0.1, 0.6 and 2.1 seconds.
  for (const frames of [6, 30, 90]) {
    for (let i = 0; i < frames; i++) for (const { debris } of [here, there]) debris.update(STEP)
    const matrices = onCard(there.mesh.instanceMatrix)
    expect(drawn(matrices)).toBe(drawn(inMemory(here.mesh.instanceMatrix)))
    expect(worst(matrices, inMemory(here.mesh.instanceMatrix))).toBeLessThan(2e-3)
    expect(worst(onCard(there.mesh.instanceColor), inMemory(here.mesh.instanceColor!))).toBeLessThan(1e-3)
    for (const name of ['position', 'color']) {
      const [a, b] = [there, here].map(({ lines }) => lines.geometry.getAttribute(name))
      // Sparks live at most 0.5 s, so they are compared only in the first round. Later all their
      // colours must be black, and their positions no longer matter.
      if (frames === 6) expect(worst(onCard(a), inMemory(b))).toBeLessThan(1e-3)
      else if (name === 'color') expect(Math.max(...onCard(a), ...inMemory(b))).toBe(0)
    }
  }
  renderer.render(there.scene, new PerspectiveCamera())
  expect(gl.getError()).toBe(0)

  for (const { debris } of [here, there]) debris.clear()
  expect(drawn(onCard(there.mesh.instanceMatrix))).toBe(0)
  expect(drawn(inMemory(here.mesh.instanceMatrix))).toBe(0)
})

test('each surface throws its own', () => {
  // Stone at 0.4 rounds 2.8 up to 3 chunks and 4.8 up to 5 sparks. Metal has no dust, so its one
  // sprite is the flash; earth has two puffs and no flash.
  const cases: [string, number, number, number, number][] = [
    // surface, strength, chunks, sparks, dust and flash
    ['terre', 1, 12, 0, 2],
    ['métal', 1, 0, 26, 1],
    ['pierre', 0.4, 3, 5, 2],
    ['ailleurs', 1, 12, 0, 2],
  ]
  for (const [surface, strength, chunks, sparks, sprites] of cases) {
    const { debris, mesh, lines } = scene()
    debris.gpu.mode = 'cpu'
    debris.burst(new Vector3(0, 2, 0), new Vector3(0, 1, 0), surface, strength)
    expect(debris.fx.filter(o => o !== lines && o.visible)).toHaveLength(sprites)
    // Shorter than the shortest life of a spark, so none has gone out yet.
    debris.update(0.01)
    expect(drawn(inMemory(mesh.instanceMatrix))).toBe(chunks)
    // Each spark has six colour numbers, and the first is the red of its head.
    const heads = inMemory(lines.geometry.getAttribute('color')).filter((red, i) => i % 6 === 0 && red > 0)
    expect(heads).toHaveLength(sparks)
  }
})

test('chips come down on the floor below them, whoever walks on another', () => {
  // A floor at 3 m over one at 0, with a step up of 0.45 allowed. Asked from 2.9 it would answer
  // 3; asked 0.4 lower, 2.5 + 0.45 stays under 3 and it answers 0.
  const storeys = (_x: number, _z: number, height: number) => (height + 0.45 >= 3 ? 3 : 0)
  const scene = new Scene()
  const debris = new ImpactDebris(scene, storeys)
  const mesh = scene.getObjectByName("éclats d'impact") as InstancedMesh
  const [ceiling, upstairs] = [new Vector3(0, 2.9, 0), new Vector3(50, 3, 0)]
  debris.burst(ceiling, new Vector3(0, -1, 0), 'bois')
  debris.burst(upstairs, new Vector3(0, 1, 0), 'bois')
  // Two seconds, while wood chips live for at least three, so all are still there.
  for (let i = 0; i < 2 / STEP; i++) debris.update(STEP)
  const place = new Matrix4()
  // Two bursts of 11 chips, in the first 22 slots.
  for (let i = 0; i < 22; i++) {
    mesh.getMatrixAt(i, place)
    const [x, y] = [place.elements[12], place.elements[13]]
    // No chip flies far enough in two seconds to cross x = 25, so its x tells which burst it came
    // from.
    expect(Math.abs(y - (x < 25 ? 0 : 3))).toBeLessThan(0.1)
  }
})
