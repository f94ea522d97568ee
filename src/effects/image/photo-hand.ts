// The hand that holds the camcorder: it breathes, bobs with each step and jumps at a shot. And where the camera
// looked one frame ago.

import { type Camera, Matrix4, Vector3 } from 'three'

/** A camera that jumped so many metres, or turned this far (a cosine), has cut to another shot. */
const CUT = { distance: 2.5, facing: 0.6 }

const _viewProjection = new Matrix4()
const _position = new Vector3()
const _direction = new Vector3()

export class PreviousCamera {
  /** From this frame's device coordinates to those of the frame before. */
  readonly repro = new Matrix4()
  coupe = true
  private ok = false
  private readonly vp = new Matrix4()
  private readonly pos = new Vector3()
  private readonly dir = new Vector3()

  /** Once a frame. */
  matrices(camera: Camera): this {
    camera.getWorldPosition(_position)
    camera.getWorldDirection(_direction)
    _viewProjection.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse)
    this.coupe =
      !this.ok || _position.distanceTo(this.pos) > CUT.distance || _direction.dot(this.dir) < CUT.facing
    this.repro.copy(this.coupe ? _viewProjection : this.vp)
    this.repro.multiply(camera.matrixWorld).multiply(camera.projectionMatrixInverse)
    this.vp.copy(_viewProjection)
    this.pos.copy(_position)
    this.dir.copy(_direction)
    this.ok = true
    return this
  }
}

export class Shake {
  /** What is left of the recoil. */
  kick = 0
  /** Shift in screens, and its change since the frame before; roll. */
  x = 0
  y = 0
  vx = 0
  vy = 0
  r = 0
  /** Steps walked. */
  private pas = 0

  /** `tirs`: the shots fired before the camcorder ran. */
  constructor(private tirs: number) {}

  secousses(step: number, t: number, { shots, vel }: { shots: number; vel?: Vector3 }): this {
    const { sin, cos, PI } = Math
    if (shots > this.tirs) this.kick = Math.min(1.5, this.kick + 0.8 * (shots - this.tirs))
    this.tirs = shots
    const kick = (this.kick *= Math.exp(-7 * step))
    const speed = vel ? Math.hypot(vel.x, vel.z) : 0
    const walk = Math.min(1, speed / 3)
    this.pas += step * (1.6 + 0.55 * speed)
    const stride = sin(PI * this.pas)
    const x = 0.0021 * wobble(t, 0.73, 1.71, 3.07) + 0.0032 * walk * stride + 0.006 * kick * sin(41 * t)
    const y =
      0.0024 * wobble(t, 0.61, 1.37, 2.71) + 0.0042 * walk * Math.abs(stride) + 0.009 * kick * cos(37 * t)
    this.r =
      0.0024 * wobble(t, 0.47, 1.13, 2.29) +
      0.002 * walk * sin((PI * this.pas) / 2) +
      0.004 * kick * sin(29 * t)
    this.vx = x - this.x
    this.vy = y - this.y
    this.x = x
    this.y = y
    return this
  }
}

function wobble(t: number, f1: number, f2: number, f3: number): number {
  return 0.5 * Math.sin(f1 * t) + 0.3 * Math.sin(f2 * t + 1.3) + 0.2 * Math.sin(f3 * t + 4.1)
}
