import { type Ray, Vector3 } from 'three'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { angleDelta } from '../../shared/maths'
import { essaiDada, STEP } from '../dev/essai-dada'
import { essaiPage } from '../dev/essai-page'
import type { Engine } from '../types'
import { Cameras } from './cameras'
import { Controls } from './controls'

let at: ReturnType<typeof essaiPage>
let engine: Engine
let state: Engine['state']
/** Metres from him to what stands all round him. */
let ring: number

beforeEach(async () => {
  at = essaiPage()
  ;({ engine, state } = await essaiDada())
  ring = 4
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
  return { distance, point: origin.clone().addScaledVector(direction, distance), kind: 'cible' }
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
    cameras.holdPointer()
    state.aim.copy(controls.aimPoint())
    controls.turnDada(STEP, state.mode === 'aim' ? null : controls.turnRate())
    seen.turn += angleDelta(camYaw, state.camYaw)
    seen.way += Math.abs(angleDelta(camYaw, state.camYaw))
  }
  return seen
}

const bearing = () => Math.atan2(state.aim.x, state.aim.z)

it.each([4, 1.5, 30])('turns to what a captured mouse points at, %d m away, and rests there', far => {
  ring = far
  // somebody
  state.dot = { owner: {} } as typeof state.dot
  at.move({ movementX: -250 })
  film(STEP)
  const pointed = bearing()
  const { turn, way } = film(4)
  expect(turn).toBeGreaterThan(0.2)
  expect(way - turn, 'back again').toBeLessThan(0.01)
  expect(bearing(), 'the gun still points there').toBeCloseTo(pointed, 1)
  expect(Math.abs(state.rig!.yaw - pointed)).toBeLessThan(0.15)
  expect(film(2).way).toBeLessThan(0.01)
})

it('turns by the same for the same push, whatever scenery the pointer lies on', () => {
  const turns = [2, 5, 40].map(far => {
    ring = far
    at.move({ movementX: -200 })
    film(3)
    at.move({ movementX: 200 })
    return film(3).turn
  })
  expect(Math.max(...turns) - Math.min(...turns)).toBeLessThan(0.03)
})

it('turns by all that the hand pushes past the edge, and looks up in the same way', () => {
  at.move({ movementX: 400 + 300 })
  expect(state.mouse!.x).toBe(1)
  const { turn } = film(4)
  expect(turn).toBeLessThan(-1.4)
  expect(film(2).way).toBeLessThan(0.01)
  at.move({ movementY: -200 })
  film(2)
  const { pitch } = state
  expect(pitch).toBeGreaterThan(0.1)
  film(2)
  expect(state.pitch).toBeCloseTo(pitch, 3)
})

it('leaves the picture still while he aims, until the pointer pushes against its edge', () => {
  controls().setMode('aim')
  film(1)
  at.move({ movementX: 390 })
  expect(film(1).way).toBe(0)
  at.move({ movementX: 200, movementY: 400 })
  expect(film(1).turn).toBeCloseTo(-0.62, 1)
  expect(state.pitch).toBeLessThan(-0.3)
  expect(film(2).way).toBeLessThan(0.001)
  expect(state.mouse!.x).toBe(1)
})

it('keeps his aim where it is when he raises the gun', () => {
  at.move({ movementX: 20, movementY: -40 })
  film(1)
  const { x, y, z } = state.aim
  controls().setMode('aim')
  film(1.5)
  expect(state.aim.distanceTo(new Vector3(x, y, z))).toBeLessThan(0.05)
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

const controls = () => engine.controls
