// After a shot with a long gun: Dada works the pump or the bolt, the spent shell flies out, and only then the gun
// fires again.
import { Quaternion, Vector3 } from 'three'
import { ramp as ease } from '../../shared/maths'
import type { BoltCycle, Engine, Gun, PumpCycle, ShellCasings } from '../types'

const IDLE = Number.POSITIVE_INFINITY

const _port = new Vector3()
const _throw = new Vector3()
const _turn = new Quaternion()

/** Moves the running cycle on. It breaks off when the gun leaves the hands. */
export function stepCycle(engine: Engine, step: number): void {
  const { state, weapons } = engine
  if (!Number.isFinite(state.pumpT)) return
  state.pumpT += step
  const { cycle } = weapons[state.kickGun]
  if (!cycle || state.kickGun !== state.weapon || state.draw < 1) {
    resetCycle(engine)
    return
  }
  const t = state.pumpT - cycle.delay
  if (cycle.kind === 'pump') pump(engine, cycle, t)
  else bolt(engine, cycle, t / cycle.t)
  if (state.pumpT > cycle.total + cycle.after) resetCycle(engine)
}

/** Ends a running cycle; its shell leaves now if it hasn't yet. */
export function resetCycle(engine: Engine): void {
  const { state } = engine
  if (Number.isFinite(state.pumpT) && state.pumpStep < 2) ejectShell(engine)
  state.pumpT = IDLE
  state.pumpK = 0
  state.pumpStep = 3
  state.bolt.reach = state.bolt.lift = state.bolt.throw = 0
}

function pump(engine: Engine, { back, hold, fwd }: PumpCycle, t: number): void {
  const { state, sound } = engine
  if (state.pumpStep === 0 && t >= 0) {
    state.pumpStep = 1
    sound.pump()
  }
  if (state.pumpStep === 1 && t >= back) {
    state.pumpStep = 2
    ejectShell(engine)
  }
  if (state.pumpStep === 2 && t >= back + hold + fwd) {
    state.pumpStep = 3
    sound.pump(false)
  }
  state.pumpK = t < back ? ease(t / back) : t < back + hold ? 1 : 1 - ease((t - back - hold) / fwd)
}

/** `u` runs from 0 to 1 over the whole action: up, back, forward, down. */
function bolt(engine: Engine, { phases: [lift, back, out, home, down] }: BoltCycle, u: number): void {
  const { state, sound } = engine
  if (state.pumpStep === 0 && u >= lift) {
    state.pumpStep = 1
    sound.bolt('open')
  }
  if (state.pumpStep === 1 && u >= out) {
    state.pumpStep = 2
    ejectShell(engine)
    sound.bolt('back')
  }
  if (state.pumpStep === 2 && u >= home) {
    state.pumpStep = 3
    sound.bolt('close')
  }
  const span = (a: number, b: number) => ease((u - a) / (b - a))
  state.bolt.reach = u < down ? span(0, lift) : 1 - span(down, 1)
  state.bolt.lift = u < home ? span(lift, back) : 1 - span(home, down)
  state.bolt.throw = u < out ? span(back, out) : 1 - span(out, home)
}

/** Pumps and bolts stand where their cycle says. */
export function poseGunCycles({ state, weapons }: Engine): void {
  for (const key in state.guns) {
    const { cycle } = weapons[key]
    if (!cycle) continue
    const k = state.kickGun === key ? 1 : 0
    if (cycle.kind === 'pump') state.guns[key].pose({ pump: k * cycle.stroke * state.pumpK })
    else {
      const { lift, throw: back } = state.bolt
      state.guns[key].pose({ lift: k * cycle.lift * lift, back: k * cycle.throw * back })
    }
  }
}

function ejectShell({ state, shells }: Engine): void {
  const gun = state.guns[state.kickGun]
  if (gun) throwShell(shells, gun, _throw.set(-1.8 - Math.random(), 1.6 + 0.8 * Math.random(), -0.3))
}

/** Out of the ejection port; `velocity` is in the gun's frame. */
export function throwShell(shells: ShellCasings, gun: Gun, velocity: Vector3): void {
  velocity.applyQuaternion(gun.root.getWorldQuaternion(_turn))
  shells.eject(gun.world(gun.eject, _port), velocity, gun.shell)
}
