import { type Ray, Vector3 } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { angleDelta } from '../../shared/maths'
import { essaiDada, STEP } from '../dev/essai-dada'
import { essaiPage } from '../dev/essai-page'
import type { Engine } from '../types'
import { Cameras } from './cameras'
import { Controls } from './controls'

let at: ReturnType<typeof essaiPage>
let engine: Engine
let state: Engine['state']
/** Metres from him to what stands all round him, and what that is. */
let ring: number
let kind: string

beforeEach(async () => {
  at = essaiPage()
  ;({ engine, state } = await essaiDada())
  ring = 4
  kind = 'cible'
  const eye = (out = new Vector3()) => out.set(0, 1.65, 0).add(state.dada!.root.position)
  state.fp = { amount: 0, set() {}, eye }
  state.guns = { pistol: {} } as unknown as typeof state.guns
  state.target = state.dada
  Object.assign(engine.vp, { renderer: { domElement: at.canvas } })
  engine.vp.camera.aspect = 2
  Object.assign(engine, {
    panels: { refreshStatus() {}, showNote() {} },
    targets: { cast: ringed },
    cameras: new Cameras(engine),
    controls: new Controls(engine),
  })
  at.lock(true)
  film(1)
})
afterEach(() => vi.unstubAllGlobals())

function ringed({ origin, direction }: Ray) {
  const from = origin.clone().sub(state.dada!.root.position)
  const a = direction.x ** 2 + direction.z ** 2
  const b = from.x * direction.x + from.z * direction.z
  const distance = (-b + Math.sqrt(b * b - a * (from.x ** 2 + from.z ** 2 - ring ** 2))) / a
  return { distance, point: origin.clone().addScaledVector(direction, distance), kind }
}

/** The same while a text is read. */
function read(seconds: number): void {
  const { camera } = engine.vp
  state.reads = true
  for (let t = STEP / 2; t < seconds; t += STEP) {
    engine.cameras.updateCamera(STEP)
    camera.updateMatrixWorld()
  }
  state.reads = false
}

/** The frames of the engine's loop that the view goes through. Answers by how much it turned, and how far to and fro. */
function film(seconds: number): { turn: number; way: number } {
  const { cameras, controls, moves } = engine
  const seen = { turn: 0, way: 0 }
  for (let t = STEP / 2; t < seconds; t += STEP) {
    const { camYaw } = state
    state.time += STEP
    state.gait = controls.moveDada(STEP)
    moves.update(STEP)
    cameras.updateCamera(STEP)
    state.aim.copy(controls.aimPoint())
    controls.turnDada(STEP, controls.turnRate())
    seen.turn += angleDelta(camYaw, state.camYaw)
    seen.way += Math.abs(angleDelta(camYaw, state.camYaw))
  }
  return seen
}

const bearing = () => Math.atan2(state.aim.x, state.aim.z)
const controls = () => engine.controls

it.each([
  ['holster', 800],
  ['ready', 800],
  ['ready', 2400],
  ['aim', 800],
  ['aim', 2400],
] as const)(
  'in the mode %s a push turns the view by its pixels, at once, in a window %d wide',
  (mode, width) => {
    at.canvas.getBoundingClientRect = () => ({ left: 0, top: 0, width, height: 400 })
    controls().setMode(mode)
    film(2)
    // While he aims, it first goes to the edge.
    at.move({ movementX: width / 2 })
    film(1)
    const { camYaw } = state
    at.move({ movementX: 300 })
    expect(angleDelta(camYaw, state.camYaw)).toBeCloseTo(-0.96, 9)
    expect(film(3).way).toBeLessThan(1e-9)
  },
)

it('turns him and his gun after the view, and rests there', () => {
  film(1)
  const pointed = bearing()
  at.move({ movementX: -400, movementY: -60 })
  film(0.5)
  expect(angleDelta(pointed, bearing())).toBeCloseTo(1.28, 1)
  expect(angleDelta(state.rig!.yaw, state.camYaw)).toBeCloseTo(0, 1)
  expect(state.pitch, 'a little up, and only his gun rises').toBe(0)
  at.move({ movementY: -200 })
  film(1)
  const { pitch } = state
  expect(pitch).toBeGreaterThan(0.2)
  film(2)
  expect(state.pitch).toBe(pitch)
})

it('leaves the picture still while he aims, until the hand pushes past its edge', () => {
  controls().setMode('aim')
  film(1)
  at.move({ movementX: 190 })
  expect(film(1).way).toBe(0)
  const gun = bearing() - state.camYaw
  at.move({ movementX: 210 })
  film(STEP)
  expect(state.camYaw).toBeCloseTo(-0.64, 1)
  expect(bearing() - state.camYaw, 'his gun goes along').toBeCloseTo(gun, 1)
  at.move({ movementY: 400 })
  expect(state.pitch).toBeLessThan(-0.3)
  expect(film(2).way).toBe(0)
})

it.each([4, 2, 30])('keeps his aim where it is when he raises the gun and lowers it, %d m away', far => {
  ring = far
  at.move({ movementX: 20, movementY: -40 })
  film(1)
  const aim = state.aim.clone()
  controls().setMode('aim')
  film(1.5)
  expect(state.aim.distanceTo(aim)).toBeLessThan(0.05)
  at.move({ movementX: 170 })
  film(STEP)
  aim.copy(state.aim)
  controls().setMode('ready')
  film(2)
  expect(state.aim.distanceTo(aim)).toBeLessThan(0.05 + 0.02 * far)
  expect(state.mouse!.x, 'and has it before him').toBe(0)
  expect(film(1).way).toBe(0)
})

it.each([-0.5, 0.3])('keeps his aim on what he looked at with the gun stowed, %d up', up => {
  controls().setMode('holster')
  film(2)
  state.explore.pitch = up
  film(0.5)
  const aim = state.aim.clone()
  controls().setMode('aim')
  state.draw = 1
  film(1.5)
  expect(state.aim.distanceTo(aim), 'raised').toBeLessThan(0.1)
  controls().setMode('ready')
  film(2)
  expect(state.aim.distanceTo(aim), 'lowered').toBeLessThan(0.1)
})

it('rests once the gun is lowered, also where a wall is too close to be aimed at', () => {
  ring = 0.45
  kind = 'pierre'
  controls().setMode('aim')
  film(1.5)
  at.move({ movementX: 170 })
  film(0.5)
  controls().setMode('ready')
  expect(film(1.2).way).toBeLessThan(0.8)
  expect(film(2).way).toBeLessThan(0.01)
})

it('lets nobody turn the view while somebody talks', () => {
  const talk = (seconds: number) => {
    const { camYaw, pitch } = state
    read(seconds)
    return Math.abs(camYaw - state.camYaw) + Math.abs(pitch - state.pitch)
  }
  controls().setMode('aim')
  film(1)
  at.move({ movementX: 170 })
  film(0.5)
  controls().setMode('ready')
  expect(talk(3), 'but for what he aimed at').toBeLessThan(0.5)
  expect(film(2).way).toBeLessThan(0.01)
  at.lock(false)
  Object.assign(state, { mouseOff: false, forced: null })
  state.mouse!.set(0.8, -1)
  expect(talk(3), "a pad's stick").toBeLessThan(0.01)
})

it('moves the gun by a pixel of the picture through a scope too', () => {
  controls().setMode('aim')
  film(2)
  const way = () => {
    const { x } = state.mouse!
    at.move({ movementX: 40 })
    return state.mouse!.x - x
  }
  expect(way()).toBeCloseTo(0.1)
  state.scope = 1
  engine.vp.camera.fov = 11
  expect(way()).toBeCloseTo(0.1 / 5.76)
})

it('turns on and on for a pad, whose stick holds the pointer', () => {
  at.lock(false)
  Object.assign(state, { mouseOff: false, forced: null })
  state.mouse!.set(0.5, 0)
  film(1)
  expect(film(2).turn).toBeLessThan(-2)
})

it.each(['s', 'd'])('never swings a view that a hand on the mouse has set, walking by %s', key => {
  state.mode = 'holster'
  film(1)
  at.down(key)
  expect(film(6).way).toBe(0)
  at.up(key)
  expect(film(4).way).toBe(0)
  // A pad's view comes behind him again, but for one who faces it.
  state.captured = false
  expect(film(4).way > 1).toBe(key === 'd')
})

it('brings his gun down from the ceiling as he goes, and leaves it there while he stands', () => {
  /** By how much he aims above what lies straight ahead. */
  const raised = (seconds: number) => {
    film(seconds)
    return state.aim.y
  }
  const level = raised(1)
  state.mouse!.y = 0.6
  const stands = raised(3) - level
  at.down('w')
  const walks = raised(3) - level
  at.down('shift')
  expect([stands > 0.9, walks < 0.6 * stands, raised(3) - level < 0.1 * stands]).toEqual([true, true, true])
})

it('leaves his gun on what crawls at his feet, until he runs on', () => {
  state.mouse!.y = -0.6
  const after = (...keys: string[]) => {
    for (const key of keys) at.down(key)
    film(3)
    for (const key of keys) at.up(key)
    return state.mouse!.y
  }
  expect([after('s'), after('w'), after('s', 'Shift'), after('d', 'Shift')]).toEqual([-0.6, -0.6, -0.6, -0.6])
  expect(after('w', 'Shift')).toBeGreaterThan(-0.1)
})

it.each<[string, x: number, z: number, high?: number]>([
  ['behind his back', -0.5, 12],
  ['behind him', 0.3, -6],
  ['to his left', 5, 0],
  ['at his feet', -1.2, 0.8],
  ['far off', 3, 25],
  ['under the roof', 1, 5, 4],
])('shows what a text speaks of beside him and above the text: %s', (_where, x, z, high) => {
  for (const mode of ['holster', 'ready'] as const) {
    controls().setMode(mode)
    film(2)
    const before = [state.camYaw, state.pitch, state.explore.pitch]
    state.shown = { x, z, high }
    read(4)
    const { camera } = engine.vp
    const seen = new Vector3(x, high ?? 0.4, z).project(camera)
    const him = new Vector3(0, 1.2, 0).project(camera)
    expect([seen.z < 1, Math.abs(seen.x) < 0.7], mode).toEqual([true, true])
    expect(Math.abs(seen.x - him.x), mode).toBeGreaterThan(0.15)
    expect(seen.y, mode).toBeGreaterThan(-0.25)
    expect(seen.y, mode).toBeLessThan(0.7)
    state.shown = null
    film(3)
    const turned = [state.camYaw, state.pitch, state.explore.pitch].map((at, i) => angleDelta(before[i], at))
    expect(Math.max(...turned.map(Math.abs)), `${mode}, afterwards`).toBeLessThan(0.01)
  }
})

describe('after a text, his gun drawn and no mouse captured', () => {
  const behind = { x: -3, z: -3 }
  /** He has turned to what was spoken of. Answers where the view was before. */
  const readOf = (shown: typeof behind | null, pointed = 0) => {
    at.lock(false)
    Object.assign(state, { mouseOff: false, forced: null })
    state.mouse!.set(0, 0)
    film(2)
    const { camYaw } = state
    state.mouse!.x = pointed
    state.shown = shown
    read(4)
    state.rig!.yaw = Math.atan2(behind.x, behind.z)
    state.shown = null
    return camYaw
  }

  it.each([
    ['of a thing', behind, 0],
    ['with somebody', null, 0],
    ['of a thing, a free mouse lying aside', behind, 0.14],
  ])('%s, the view comes back, and he after it', (_, shown, pointed) => {
    const before = readOf(shown, pointed)
    film(3)
    // A mouse that lies aside turns him all the time.
    const turned = -2.2 * 3 * Math.max(0, (pointed - 0.06) / 0.8)
    expect(angleDelta(before + turned, state.camYaw)).toBeCloseTo(0, 2)
    expect(Math.abs(angleDelta(state.rig!.yaw, state.camYaw))).toBeLessThan(0.05)
  })

  it.each([0, 0.3, 0.6])('whoever steers has the last word, %d s later', seconds => {
    for (const side of [-1, 1]) {
      readOf(behind)
      film(seconds)
      state.mouse!.x = 0.86 * side
      const { turn, way } = film(0.5)
      expect([turn, way]).toEqual([expect.closeTo(-1.1 * side, 1), expect.closeTo(1.1, 1)])
      state.mouse!.x = 0
      expect(film(3).way).toBeLessThan(0.01)
    }
  })
})

it('shows the whole of what is wide beside him, and comes closer to what is small', () => {
  controls().setMode('holster')
  film(2)
  state.shown = { x: -0.3, z: 6, high: 0.9, size: 4 }
  read(4)
  const { camera } = engine.vp
  const across = (x: number, y: number, z: number) => new Vector3(x, y, z).project(camera).x
  const him = across(0, 1.2, 0)
  const edges = [-2.3, 1.7].map(x => across(x, 0.9, 6))
  expect(Math.max(...edges.map(Math.abs))).toBeLessThan(1)
  expect(Math.min(...edges.map(x => Math.sign(edges[0] - him) * (x - him)))).toBeGreaterThan(0.1)
  const { fov } = camera
  state.shown = { x: -0.3, z: 6, high: 0.9, size: 1 }
  read(4)
  expect(camera.fov).toBeLessThan(0.6 * fov)
})

it('stays where it is for what it has in the picture, between him and the lens', () => {
  controls().setMode('holster')
  film(2)
  const { camYaw } = state
  state.shown = { x: -0.9, z: -0.3, high: 1.2 }
  read(3)
  expect(state.camYaw).toBe(camYaw)
  state.shown.x = -0.1
  read(3)
  expect(Math.abs(angleDelta(camYaw, state.camYaw)), 'on his back').toBeGreaterThan(0.5)
})

it('leaves the last word to a hand on the mouse, and an aim alone', () => {
  controls().setMode('holster')
  film(2)
  const behind = { x: 0, z: -6 }
  state.shown = behind
  at.move({ movementX: 90 })
  read(0.5)
  expect(state.shown, 'the hand was on its way').toBe(behind)
  at.move({ movementX: -90 })
  const { camYaw } = state
  read(2)
  expect([state.shown, state.camYaw]).toEqual([null, camYaw])
  controls().setMode('aim')
  film(1)
  const aimed = state.camYaw
  state.shown = { x: 0, z: -6 }
  read(2)
  expect(state.camYaw).toBe(aimed)
})
