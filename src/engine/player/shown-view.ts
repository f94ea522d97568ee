// What a text speaks of is shown: the view turns there gently, so far that it stands beside Dada's back and above the
// text, and comes closer to what is far off. A hand that turns the view elsewhere has the last word.
import type { PerspectiveCamera } from 'three'
import { angleDelta, clamp, DEGREES, lerp, ramp, saturate } from '../../shared/maths'
import type { Engine, ShownThing, Sprung } from '../types'
import { swingView } from './pointer'
import { hold, pull } from './spring'

/** Radians from the middle of his back at which it stands beside it, and the share of half a picture at which it is in it. */
const BESIDE = { him: 0.18, edge: 0.45 }
/** Half pictures from the middle between which it lies: below is the text. */
const HEIGHT = { low: -0.1, high: 0.35 }
/** Metres above the ground of the middle of most things. */
const MIDDLE = 0.4
const STIFFNESS = 3.2
/** Fields of view, by the metres to it; and the seconds in which it comes closer. */
const LENS = { near: 55, far: 22, from: 7, to: 22, time: 1.1 }
/** A hand that was on its way as the text came turns the view for so many seconds, and then by so many radians. */
const HAND = { late: 0.35, most: 0.12 }

export class ShownView {
  private what: ShownThing | null = null
  private t = 0
  /** How far hands had turned the view. */
  private turned = 0
  private readonly yaw: Sprung = { at: 0, speed: 0 }
  private readonly pitch: Sprung = { at: 0, speed: 0 }
  private closer = 0
  private fov = LENS.near

  constructor(private readonly engine: Engine) {}

  /** Before the camera takes its place. */
  turn(step: number): void {
    const { state, vp, ground } = this.engine
    const { shown, mode } = state
    if (shown !== this.what) this.begin(shown ?? null)
    if (!shown) return
    this.t += step
    const { turned = 0 } = state
    if (this.t < HAND.late) this.turned = turned
    // Whoever aims keeps his eyes on the aim.
    if (mode === 'aim' || turned - this.turned > HAND.most) {
      state.shown = null
      return
    }
    const { camera } = vp
    const high = ground(shown.x, shown.z) + (shown.high ?? MIDDLE) - camera.position.y
    const far = Math.hypot(shown.x - camera.position.x, shown.z - camera.position.z)
    const looks = Math.asin(clamp(-camera.matrixWorld.elements[9], -1, 1))
    const half = (camera.fov * DEGREES) / 2
    const above = Math.atan2(high, far) - looks
    this.fov = lerp(LENS.near, LENS.far, saturate((far - LENS.from) / (LENS.to - LENS.from)))
    swingView(
      state,
      -approach(this.yaw, this.aside(shown), step),
      approach(this.pitch, above - clamp(above, HEIGHT.low * half, HEIGHT.high * half), step),
    )
  }

  /** Once it has it. */
  comeCloser(camera: PerspectiveCamera, step: number): void {
    this.closer = saturate(this.closer + (this.engine.state.shown ? step : -step) / LENS.time)
    if (!this.closer) return
    camera.fov = lerp(camera.fov, Math.min(camera.fov, this.fov), ramp(this.closer))
    camera.updateProjectionMatrix()
  }

  private begin(what: ShownThing | null): void {
    this.what = what
    this.t = 0
    hold(this.yaw, 0)
    hold(this.pitch, 0)
  }

  /** Radians to the left by which the view must turn. It turns about him: what is close to him moves less in the picture. */
  private aside({ x, z }: ShownThing): number {
    const { state, vp } = this.engine
    const { position } = state.dada!.root
    const [sin, cos] = [Math.sin(state.camYaw), Math.cos(state.camYaw)]
    const [dx, dz] = [position.x - vp.camera.position.x, position.z - vp.camera.position.z]
    const behind = dx * sin + dz * cos
    const left = dx * cos - dz * sin
    const apart = Math.max(0.01, Math.hypot(x - position.x, z - position.z))
    const bearing = angleDelta(state.camYaw, Math.atan2(x - position.x, z - position.z))
    const [ahead, side] = [apart * Math.cos(bearing), apart * Math.sin(bearing)]
    const him = Math.atan2(left, behind)
    const width = Math.atan(Math.tan((this.fov * DEGREES) / 2) * vp.camera.aspect)
    const edge = BESIDE.edge * width
    // What lies between him and the camera isn't beside him yet.
    const seen = ahead > 0 ? Math.atan2(side + left, ahead + behind) : Math.sign(side) * Math.PI
    const wanted =
      seen > him && him + BESIDE.him < edge
        ? clamp(seen, him + BESIDE.him, edge)
        : clamp(seen, -edge, him - BESIDE.him)
    const reach = (behind * Math.sin(wanted) - left * Math.cos(wanted)) / apart
    return angleDelta(wanted + Math.asin(clamp(reach, -1, 1)), bearing)
  }
}

/** What is made up for in this step of what is missing. */
function approach(axis: Sprung, missing: number, step: number): number {
  axis.at = missing
  pull(axis, 0, STIFFNESS, step)
  return missing - axis.at
}
