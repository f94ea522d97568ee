// What a text speaks of is shown: the view turns there gently, so far that it stands beside Dada's back and above the
// text, comes closer to what is far off, and goes back to where it was. A hand that turns it has the last word.
import { type PerspectiveCamera, Vector2 } from 'three'
import { angleDelta, clamp, DEGREES, lerp, ramp, saturate } from '../../shared/maths'
import type { Engine, EngineState, ShownThing, Sprung } from '../types'
import { EDGE_PITCH, pointerRate, steers, swingView } from './pointer'
import { hold, pull } from './spring'

/**
 * Radians from the middle of his back at which it stands beside it, and metres to his shoulder, for what is wide; the
 * share of half a picture at which it is in it, metres from the lens at which it is seen whole, and radians up or
 * down in which a small nod finds it.
 */
const BESIDE = { him: 0.26, shoulder: 0.32, edge: 0.52, lens: 1.2, nod: 0.25 }
/** Half pictures from the middle between which it lies: below is the text. */
const HEIGHT = { low: -0.1, high: 0.35 }
/** Radians by which the view looks down at most: what lies at his feet isn't worth a look from the ceiling. */
const STEEPEST = -0.72
/** Metres above the ground of the middle of most things. */
const MIDDLE = 0.4
/** How quickly the view gets there, and back. */
const STIFFNESS = { there: 2.7, back: 4.5 }
/**
 * Fields of view, by the metres to it; and the seconds in which it comes closer. What has a size of its own fills
 * `share` of the picture's height instead, as far as he leaves room beside his back.
 */
const LENS = { near: 55, far: 22, from: 4, to: 20, time: 1.1, share: 0.5, closest: 16 }
/** A hand that was on its way as the text came turns the view for so many seconds, and then by so many radians. */
const HAND = { late: 0.35, most: 0.12 }
/** Radians from where it was, at which it is back. */
const ARRIVED = 0.002

export class ShownView {
  private what: ShownThing | null = null
  private t = 0
  /** How far hands had turned the view. */
  private turned = 0
  private readonly yaw: Sprung = { at: 0, speed: 0 }
  private readonly pitch: Sprung = { at: 0, speed: 0 }
  /** Radians to the left and up by which the view has turned by itself, and must turn back. */
  private readonly away = { left: 0, up: 0 }
  /** Where the pointer lay while the text was read. */
  private readonly pointed = new Vector2()
  private closer = 0
  private fov = LENS.near

  constructor(private readonly engine: Engine) {}

  /** Before the camera takes its place. */
  turn(step: number): void {
    const { state } = this.engine
    const { away } = this
    if (state.reads && state.mouse) this.pointed.copy(state.mouse)
    if ((state.shown ?? null) !== this.what) this.begin(state.shown ?? null)
    if (!this.what && this.isSteered()) away.left = away.up = 0
    state.viewLeads = state.reads || away.left !== 0 || (state.viewLeads && steers(state) && isApart(state))
    if (!this.what && !away.left && !away.up) return
    this.t += step
    const { turned = 0 } = state
    if (this.t < HAND.late) this.turned = turned
    // Whoever aims keeps his eyes on the aim.
    if (state.mode === 'aim' || turned - this.turned > HAND.most) {
      state.shown = this.what = null
      away.left = away.up = 0
    } else if (this.what) {
      const { there } = STIFFNESS
      this.swing(
        approach(this.yaw, this.aside(this.what), there, step),
        approach(this.pitch, this.above(this.what), there, step),
      )
    } else if (Math.hypot(away.left, away.up) < ARRIVED) away.left = away.up = 0
    else {
      const { back } = STIFFNESS
      this.swing(approach(this.yaw, -away.left, back, step), approach(this.pitch, -away.up, back, step))
    }
  }

  /** Once it has it. */
  comeCloser(camera: PerspectiveCamera, step: number): void {
    this.closer = saturate(this.closer + (this.engine.state.shown ? step : -step) / LENS.time)
    if (!this.closer) return
    camera.fov = lerp(camera.fov, Math.min(camera.fov, this.fov), ramp(this.closer))
    camera.updateProjectionMatrix()
  }

  /** A pad, a finger or a free mouse turns the view; not one that lies aside since before the text was over. */
  private isSteered(): boolean {
    const { state } = this.engine
    const { mouse } = state
    if (!steers(state) || mouse!.equals(this.pointed)) return false
    return pointerRate(state) !== 0 || Math.abs(mouse!.y) > EDGE_PITCH.edge
  }

  private begin(what: ShownThing | null): void {
    this.what = what
    this.t = 0
    hold(this.yaw, 0)
    hold(this.pitch, 0)
  }

  private swing(left: number, up: number): void {
    const { state } = this.engine
    const pitch = () => (state.mode === 'holster' ? state.explore.pitch : state.pitch)
    const before = pitch()
    swingView(state, -left, up)
    this.away.left += left
    this.away.up += pitch() - before
  }

  /** Radians by which the view must rise. */
  private above({ x, z, high = MIDDLE, size = 0 }: ShownThing): number {
    const { camera } = this.engine.vp
    const { position, matrixWorld, fov } = camera
    const far = Math.hypot(x - position.x, z - position.z)
    const looks = Math.asin(clamp(-matrixWorld.elements[9], -1, 1))
    const seen = Math.atan2(this.engine.ground(x, z) + high - position.y, far) - looks
    const half = (fov * DEGREES) / 2
    // What lies on the ground reaches below its middle, where the text would hide it.
    const least = Math.min(HEIGHT.low * half + size / (4 * far), HEIGHT.high * half)
    const up = seen - clamp(seen, least, HEIGHT.high * half)
    return Math.max(up, Math.min(0, STEEPEST - looks))
  }

  /** The field of view for it; `room` is how far from the picture's middle it must stand, in radians. */
  private lens({ x, z, high = MIDDLE, size }: ShownThing, room: number): number {
    const { position, aspect } = this.engine.vp.camera
    const far = Math.hypot(x - position.x, z - position.z)
    if (!size) return lerp(LENS.near, LENS.far, saturate((far - LENS.from) / (LENS.to - LENS.from)))
    const apart = Math.hypot(far, this.engine.ground(x, z) + high - position.y)
    const whole = size / (2 * LENS.share * apart)
    const beside = Math.tan(Math.min(1, room / BESIDE.edge)) / aspect
    return clamp((2 * Math.atan(Math.max(whole, beside))) / DEGREES, LENS.closest, LENS.near)
  }

  /** Radians to the left by which the view must turn. It turns about him: what is close to him moves less in the picture. */
  private aside(what: ShownThing): number {
    const { x, z } = what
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
    const half = what.size && Math.atan2(what.size / 2, apart + behind)
    const clear = Math.max(BESIDE.him, half ? half + Math.atan2(BESIDE.shoulder, behind) : 0)
    this.fov = this.lens(what, clear - Math.abs(him))
    const width = Math.atan(Math.tan((this.fov * DEGREES) / 2) * vp.camera.aspect)
    const edge = BESIDE.edge * width
    const angle = Math.atan2(side + left, ahead + behind)
    const besideHim = Math.abs(angle) < edge && Math.abs(angle - him) > clear
    const seenThere = ahead + behind > BESIDE.lens && Math.abs(this.above(what)) < BESIDE.nod
    // What lies between him and the camera isn't beside him yet, unless one sees it there.
    if (ahead <= 0 && besideHim && seenThere) return 0
    const seen = ahead > 0 ? angle : Math.sign(side) * Math.PI
    const wanted =
      seen > him && him + clear < edge ? clamp(seen, him + clear, edge) : clamp(seen, -edge, him - clear)
    const reach = (behind * Math.sin(wanted) - left * Math.cos(wanted)) / apart
    return angleDelta(wanted + Math.asin(clamp(reach, -1, 1)), bearing)
  }
}

const isApart = ({ rig, camYaw }: EngineState) => Math.abs(angleDelta(rig!.yaw, camYaw)) > ARRIVED

/** What is made up for in this step of what is missing. */
function approach(axis: Sprung, missing: number, stiffness: number, step: number): number {
  axis.at = missing
  pull(axis, 0, stiffness, step)
  return missing - axis.at
}
