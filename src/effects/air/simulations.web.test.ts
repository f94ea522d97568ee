/*
 * Checks that flaps, rags and embers move on the graphics card as they do on the processor. Twin
 * worlds run the same frames; one stays with the processor, the other is set to wait partway and
 * so moves to the card, and then their vertices are compared. `drawn` reads these back from
 * wherever they live. The programs must be linked beforehand, or the move would not come in the
 * expected frame. Other tests check the effect of bodies and fire, and the choice of the nearest
 * bodies.
 */
import {
  DoubleSide,
  type Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { rng } from '../../shared/random'
import type { GpuBufferAttribute } from '../../world/render/gpu'
import { initGpu } from '../../world/render/gpu'
import type { MapWorld, PushingBody } from '../../world/types'
import { advance, bareWorld, emberFire, ragGroup, readCanvas } from '../dev/essais'
import type { FlapDescription } from '../types'
import { emberSimulation, stepEmbers } from './braises'
import { flapSimulation, hangFlaps } from './rabats'
import { nearestBodies } from './simulation'
import { clothSimulation } from './tissus'

/**
 * Below MAX_STEP, so no frame is shortened.
 */
const STEP = 1 / 30
const renderer = new WebGLRenderer()
const gl = renderer.getContext() as WebGL2RenderingContext
renderer.setSize(32, 32)
initGpu(renderer)

/** What a geometry draws of an attribute, whoever wrote it. */
function drawn({ geometry }: Pick<Mesh, 'geometry'>, name = 'position'): Vector3[] {
  const attribute = geometry.attributes[name] as GpuBufferAttribute
  // The copy gives the read-back its size, and holds the right values already when the processor
  // wrote them.
  const data = Float32Array.from(attribute.array)
  if (attribute.buffer) {
    gl.bindBuffer(gl.COPY_READ_BUFFER, attribute.buffer)
    gl.getBufferSubData(gl.COPY_READ_BUFFER, 0, data)
    gl.bindBuffer(gl.COPY_READ_BUFFER, null)
  }
  // Geometries that share attributes draw their own part of them, through an index or a draw
  // range. An untouched range has an infinite count, with which slice takes everything.
  const { start, count } = geometry.drawRange
  const all = geometry.index?.array ?? Array.from({ length: attribute.count }, (_, i) => i)
  return [...all].slice(start, start + count).map(i => new Vector3().fromArray(data, 3 * i))
}

const gap = (a: Vector3[], b: Vector3[]) => Math.max(...a.map((p, i) => p.distanceTo(b[i])))

function run(world: MapWorld, from: number, to: number): void {
  // The end is excluded and the time comes from the frame number, so runs of 0 to 10 and 10 to 40
  // see the same gusts as one of 0 to 40.
  for (let frame = from; frame < to; frame++) advance(world, frame * STEP, STEP)
}

// Once the programs are linked, a waiting simulation moves to the card in its next frame.
beforeAll(async () => {
  const world = bareWorld()
  hangFlaps(world, [flap(0)])
  clothSimulation(world).ajouter(ragGroup(world, [0]))
  emberSimulation(world).ajouter(emberFire(world, new Vector3(), 1))
  // A simulation asks for the card only during a frame, so each attempt has to advance the world.
  await vi.waitFor(() => {
    advance(world, 0, STEP)
    expect([world._rabats!.mode, world._tissus!.mode, world._braises!.mode]).toEqual(['gpu', 'gpu', 'gpu'])
  }, 60_000)
})

function flap(x: number, more: Partial<FlapDescription> = {}): FlapDescription {
  return {
    top: new Vector3(x, 2, 0),
    yaw: 0,
    w: 0.6,
    h: 1.8,
    mat: new MeshBasicMaterial({ side: DoubleSide }),
    ...more,
  }
}

function withFlaps(body: PushingBody, ...descriptions: FlapDescription[]) {
  const world = bareWorld()
  const flaps = hangFlaps(world, descriptions)
  world.pushers!.push(() => [body])
  // Holds the flaps on the processor until a test sets the mode back to waiting.
  flapSimulation(world).mode = 'cpu'
  const vertices = () => {
    // Nothing is rendered here, so the matrices must be brought up to date by hand. World space
    // makes the two comparable: the processor turns joints, while the card moves vertices under
    // joints at rest.
    world.group.updateMatrixWorld()
    return flaps.flatMap(f =>
      f.meshes.flatMap(mesh => drawn(mesh).map(p => p.applyMatrix4(mesh.matrixWorld))),
    )
  }
  return { world, flaps, vertices }
}

describe('flaps', () => {
  // A positive angle swings the flap away from a body on its +z side. The last two rows lie just
  // beyond the limits: 1.3 m against 1.2, and 0.7 m aside against 0.6 / 2 + 0.32 = 0.62.
  test.each([
    ['pushes it away from its side', { x: 0, z: 0.1 }, 0.1, 0.5],
    ['drags it along', { x: 0, z: 0, vz: 3 }, -0.5, -0.1],
    ['does nothing from 1.3 m', { x: 0, z: 1.3, vz: -3 }, 0, 0],
    ['does nothing beside it', { x: 0.7, z: 0.1 }, 0, 0],
  ])('a body %s, never past its limits', (_, body, least, most) => {
    // Without wind an untouched flap stays at exactly zero, as the rows with no effect demand.
    const { world, flaps } = withFlaps(body, flap(0, { wind: 0, min: -0.5, max: 0.5 }))
    run(world, 0, 15)
    expect(flaps[0].a[0]).toBeGreaterThanOrEqual(least)
    expect(flaps[0].a[0]).toBeLessThanOrEqual(most)
  })

  test('the card takes over in mid-swing, and then moves and draws them as the processor would', () => {
    const body = { x: 0.4, z: 0.2, vx: 0.3, vz: -1.5 }
    // The pair covers a full vector with a low limit, and a turned flap that fills only half of
    // its vector.
    const make = () =>
      withFlaps(body, flap(0, { n: 4, kind: 'plastique', max: 0.4 }), flap(0.7, { yaw: 0.5, n: 2 }))
    const [cpu, gpu] = [make(), make()]
    run(cpu.world, 0, 40)
    run(gpu.world, 0, 10)
    const before = gpu.vertices()
    gpu.world._rabats!.mode = 'attente'
    run(gpu.world, 10, 40)
    expect(gpu.flaps[1].meshes[1].userData.calculGPU).toBe('rabat')
    // Guards against a card that leaves the flaps where it found them.
    expect(gap(gpu.vertices(), before)).toBeGreaterThan(0.1)
    expect(gap(gpu.vertices(), cpu.vertices())).toBeLessThan(0.005)

    const camera = new PerspectiveCamera()
    camera.position.set(0, 1, 4)
    const [a, b] = [cpu, gpu].map(({ world }) => {
      renderer.render(new Scene().add(world.group), camera)
      return readCanvas(renderer).filter(([red]) => red > 0).length
    })
    expect(a).toBeGreaterThan(40)
    expect(Math.abs(a - b)).toBeLessThan(3)
    // WebGL records its errors without throwing, so they have to be asked for.
    expect(gl.getError()).toBe(gl.NO_ERROR)
  })
})

describe('rags', () => {
  function withRags() {
    const world = bareWorld()
    const groups = [ragGroup(world, [0, 0.5]), ragGroup(world, [3], { x: 3, y: 1, z: 2 })]
    for (const group of groups) clothSimulation(world).ajouter(group)
    world._tissus!.mode = 'cpu'
    world.pushers!.push(() => [{ x: 0.1, z: 0.1, vx: 1 }])
    return { world, groups, vertices: () => groups.flatMap(({ mesh }) => drawn(mesh)) }
  }

  test('keep their length, give way to a body, and lean towards a fire', () => {
    const { world, groups } = withRags()
    run(world, 0, 30)
    // Offset 9 skips three triples of coordinates.
    const [brushed, drawnIn] = groups.map(({ P }) => new Vector3().fromArray(P, 9))
    expect(Math.hypot(brushed.x - 0.1, brushed.z - 0.1)).toBeGreaterThan(0.3)
    // The second group's fire burns at z = 2, so leaning towards it means a growing z.
    expect(drawnIn.z).toBeGreaterThan(0.3)
    expect(drawnIn.distanceTo(groups[1].list[0].T)).toBeLessThan(1.03)
  })

  test('move on the card as on the processor', () => {
    const [cpu, gpu] = [withRags(), withRags()]
    run(cpu.world, 0, 25)
    run(gpu.world, 0, 10)
    const before = gpu.vertices()
    gpu.world._tissus!.mode = 'attente'
    run(gpu.world, 10, 25)
    expect(gpu.world._tissus!.stats).toEqual({ pieces: 3, maillages: 2 })
    expect(gap(gpu.vertices(), before)).toBeGreaterThan(0.1)
    expect(gap(gpu.vertices(), cpu.vertices())).toBeLessThan(0.01)
  })
})

test('embers fly on the card as on the processor, and are born again over their own hearth', () => {
  const make = () => {
    const world = bareWorld()
    const fires = [0, 20].map(x => emberFire(world, new Vector3(x, 1, 0), 30))
    const sim = emberSimulation(world)
    // The same seed in each world gives the processor's embers the same random numbers, without
    // which the twins could not be compared.
    const random = rng(1)
    for (const fire of fires) {
      sim.ajouter(fire)
      // The processor steps a fire only as long as the card has not taken over.
      world.anims.push((_, step) => sim.actif() || stepEmbers(fire, step, random))
    }
    sim.mode = 'cpu'
    return { world, fires }
  }
  const [cpu, gpu, fresh] = [make(), make(), make()]
  run(cpu.world, 0, 45)
  run(gpu.world, 0, 5)
  gpu.world._braises!.mode = 'attente'
  run(gpu.world, 5, 45)
  expect(gpu.world._braises!.actif()).toBe(true)
  // The second fire is the telling one: embers given to the wrong hearth would turn up 20 m away.
  for (const name of ['position', 'color']) {
    expect(gap(drawn(gpu.fires[1].points, name), drawn(cpu.fires[1].points, name))).toBeLessThan(0.01)
  }

  fresh.world._braises!.mode = 'attente'
  // So short a step hardly moves the embers, which are thus seen where they are born.
  advance(fresh.world, 0, 1e-4)
  const born = drawn(fresh.fires[1].points)
  // Thirty different places show that each ember gets its own chance.
  expect(new Set(born.map(({ x }) => x)).size).toBe(30)
  for (const { x, y, z } of born) {
    expect(Math.hypot(x - 20, z)).toBeLessThan(0.401)
    expect(Math.abs(y - 1.6)).toBeLessThan(0.301)
  }
})

test('of twenty bodies the card is told the sixteen nearest the camera', () => {
  const world = bareWorld()
  world.pushers!.push(() => Array.from({ length: 20 }, (_, x) => ({ x, z: 0 })))
  // Without a camera position the order stays and the list is cut after sixteen, at x = 15.
  expect(nearestBodies(world).at(-1)!.x).toBe(15)
  world.camPos = new Vector3(30, 0, 0)
  // Seen from x = 30 the nearest is 19, and the sixteenth is 4.
  expect(nearestBodies(world).map(({ x }) => x)).toEqual(Array.from({ length: 16 }, (_, i) => 19 - i))
})
