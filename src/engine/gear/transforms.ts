// Places with a turn, relative to one another: a hand in the world, a lamp in a hand, a gun's fore-end.
import { Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { HandFrame } from '../types'

/** A hand's place, and where its elbow points. */
export interface ArmFrame extends HandFrame {
  pole: Vector3
}

const AHEAD = new Vector3(0, 0, 1)
const _m = new Matrix4()
const _x = new Vector3()
const _y = new Vector3()
const _z = new Vector3()
const _p = new Vector3()
const _q = new Quaternion()
const _scale = new Vector3()

export const newFrame = (): HandFrame => ({ pos: new Vector3(), quat: new Quaternion() })
export const newArmFrame = (): ArmFrame => ({ ...newFrame(), pole: new Vector3() })

/** Frame `b`, given in frame `a`, seen from where `a` is given. `out` may be one of them. */
export function compose<F extends HandFrame>(a: HandFrame, b: HandFrame, out: F): F {
  _p.copy(b.pos).applyQuaternion(a.quat).add(a.pos)
  _q.copy(a.quat).multiply(b.quat)
  out.pos.copy(_p)
  out.quat.copy(_q)
  return out
}

/** As the object's matrix stands. */
export function worldFrame<F extends HandFrame>({ matrixWorld }: Object3D, out: F): F {
  matrixWorld.decompose(out.pos, out.quat, _scale)
  return out
}

/** Turned so that +z lies along `direction` and +y as near as can be to `up`. */
export function look(direction: Vector3, up: Vector3, out: Quaternion): Quaternion {
  _z.copy(direction).normalize()
  _y.copy(up).addScaledVector(_z, -up.dot(_z))
  if (_y.lengthSq() < 1e-8) _y.copy(AHEAD).addScaledVector(_z, -AHEAD.dot(_z))
  _x.crossVectors(_y.normalize(), _z)
  return out.setFromRotationMatrix(_m.makeBasis(_x, _y, _z))
}

/** Moves `from` the share `t` of the way to `to`. */
export function approach(from: ArmFrame, to: ArmFrame, t: number): ArmFrame {
  from.pos.lerp(to.pos, t)
  from.quat.slerp(to.quat, t)
  from.pole.lerp(to.pole, t)
  return from
}
