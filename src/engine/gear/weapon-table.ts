// Dada's guns: where each lies in his hands, how fast it is drawn, fired and cycled. All of it can be tuned while
// the game runs.
import { Matrix4, type Quaternion, Vector3 } from 'three'
import { FORE_HOLD } from '../../armes/aim'
import { buildRifle } from '../../armes/carabine'
import { buildShotgun } from '../../armes/fusil'
import type * as T from '../types'
import { fireRifle, fireShotgun } from './firing'

/** The pistol in the right hand. */
export const GRIP: T.GripRow = { pos: [0.026, -0.058, 0.004], barrel: [0, -1, 0.18], up: [0, 0.18, 1] }
/** The left hand on the pistol. */
export const SUPPORT = { pos: [0.06, 0.004, -0.04] as T.Triple, rot: [-0.8, 0, 0] as T.Triple }

/** The pistol: seconds to draw and to holster, when the hand has it, and seconds from one hand to two. */
export const DRAW_TIMES = { draw: 0.7, holster: 0.6, grab: 0.4, two: 0.32 }
/** Seconds from the ready to the shoulder. */
export const SHOULDER_TIME = 0.3

/** On the way of a hand to a gun on the back: from the right shoulder, in the spine's frame. */
export const REACH = [new Vector3(0, -0.02, 0.2), new Vector3(-0.02, 0.3, 0.24)] as const

export const PUMP_CYCLE: T.PumpCycle = {
  kind: 'pump',
  delay: 0.3,
  back: 0.17,
  hold: 0.05,
  fwd: 0.16,
  stroke: 0.085,
  after: 0.08,
  total: 0.68,
}
export const BOLT_CYCLE: T.BoltCycle = {
  kind: 'bolt',
  delay: 0.32,
  t: 0.78,
  after: 0.1,
  lift: 1.05,
  throw: 0.09,
  phases: [0.18, 0.3, 0.48, 0.64, 0.76],
  total: 1.1,
}

const LONG_GRIP: T.GripRow = { pos: [0.03, -0.06, 0], barrel: [0, -1, 0.42], up: [0, 0.42, 1] }

export const WEAPONS: T.Weapons = {
  pistol: { slot: 1, name: 'pistolet', recoilT: 0.12 },
  shotgun: {
    slot: 4,
    name: 'fusil à pompe',
    build: buildShotgun,
    flash: 1.9,
    shell: '12',
    mount: 'R',
    grip: { ...LONG_GRIP },
    support: { ...FORE_HOLD, shift: -0.06 },
    eye: { at: [0, 0.092, -0.078], k: 0.85, up: 0.025 },
    anim: { draw: 0.95, stow: 0.85, grab: 0.3, laser: 0.8, other: 0.72 },
    shoot: fireShotgun,
    cycle: PUMP_CYCLE,
    recoilT: 0.32,
  },
  rifle: {
    slot: 3,
    name: 'carabine à lunette',
    build: buildRifle,
    flash: 1.5,
    shell: 'rifle',
    mount: 'L',
    laser: false,
    grip: { ...LONG_GRIP },
    support: { ...FORE_HOLD, shift: -0.04 },
    bolt: { palm: [0.7, -0.7, 0], fingers: [0, -0.2, 1], depth: 0.02, reach: 0.045 },
    scope: { back: 0.07, fov: 11 },
    anim: { draw: 1, stow: 0.9, grab: 0.3, laser: 0.8, other: 0.72 },
    shoot: fireRifle,
    cycle: BOLT_CYCLE,
    recoilT: 0.36,
    size: 4,
  },
}

const _x = new Vector3()
const _y = new Vector3()
const _z = new Vector3()
const _m = new Matrix4()

/** The turn of a gun that points along `barrel`, its top towards `up`. */
export function gunFrame({ barrel, up }: Pick<T.GripRow, 'barrel' | 'up'>, out: Quaternion): Quaternion {
  _z.fromArray(barrel).normalize()
  _y.fromArray(up)
  _y.addScaledVector(_z, -_y.dot(_z)).normalize()
  return out.setFromRotationMatrix(_m.makeBasis(_x.crossVectors(_y, _z), _y, _z))
}
