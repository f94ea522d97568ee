// The ends of ligaments that stay in a victim who tore himself free: they lash, droop, and wither.
import { Color, type Object3D, Quaternion, Vector3 } from 'three'
import { LIGAMENT_COLORS } from '../../../effects/ligament'
import { ramp, TAU } from '../../../shared/maths'
import { between } from '../../../shared/random'
import { layoutTubes, rampTube, Tube, tubeMesh, writeTubes } from '../tendrils/tube'

/**
 * `most` sizes the mesh's buffers as well as the list, so the list may not outgrow it. `life` and
 * `len` are ranges to draw from.
 */
const STUB_SETTINGS = { n: 6, sides: 4, most: 24, life: [3.2, 5], len: [0.08, 0.16] } as const
const { red, mid, tip } = LIGAMENT_COLORS
const DEAD = new Color('#2a2226')
const ABOVE_GROUND = 0.003

/**
 * `f` sets the pace of the sway and `ph` shifts its three axes, so that stubs do not move in step.
 */
interface TornStub {
  anchor: Object3D
  /** In the space of the anchor's bone. */
  d: Vector3
  len: number
  r: number
  life: number
  age: number
  f: number
  ph: number[]
  tube: Tube
}

const _dir = new Vector3()
const _wave = new Vector3()
const _tubes: Tube[] = []

/**
 * Each stub bends a tube of its own, and `update` writes all of them into the one mesh.
 */
export class LigamentStubs {
  readonly mesh = tubeMesh('ligaments rompus')
  readonly list: TornStub[] = []

  constructor(scene: Object3D) {
    layoutTubes(this.mesh, new Array(STUB_SETTINGS.most).fill(STUB_SETTINGS))
    this.clear()
    scene.add(this.mesh)
  }

  /** `toward` is the way to where it was torn from, in the world. The anchor is the stub's from now on. */
  add(anchor: Object3D, toward: Vector3, thickness: number): void {
    const { n, sides, most, life, len } = STUB_SETTINGS
    // Stubs are added at the end, so the first is the oldest and makes room.
    if (this.list.length >= most) this.kill(this.list[0])
    // The anchor must hang on its bone already. The direction is kept in that bone's space, so it
    // turns with the limb.
    const toBone = anchor.parent!.getWorldQuaternion(new Quaternion()).invert()
    this.list.push({
      anchor,
      d: toward.clone().normalize().applyQuaternion(toBone).lerp(anchor.userData.n, 0.45).normalize(),
      len: between(...len),
      r: Math.max(0.003, 0.22 * thickness),
      life: between(...life),
      age: 0,
      f: between(1.6, 3),
      ph: [between(0, TAU), between(0, TAU), between(0, TAU)],
      tube: rampTube(new Tube(n, sides), red.clone().lerp(mid, between(0, 0.4)), mid, tip),
    })
  }

  /**
   * The stub must be in the list: an index of −1 would make `splice` take out the last one.
   */
  kill(stub: TornStub): void {
    stub.anchor.removeFromParent()
    this.list.splice(this.list.indexOf(stub), 1)
  }

  clear(): void {
    while (this.list.length) this.kill(this.list[0])
    this.mesh.geometry.setDrawRange(0, 0)
  }

  /** `floor` is the height of the ground under the victim. */
  update(step: number, time: number, floor = 0): void {
    _tubes.length = 0
    // Backwards, because `kill` takes entries out on the way.
    for (let i = this.list.length - 1; i >= 0; i--) {
      const stub = this.list[i]
      stub.age += step
      if (stub.age >= stub.life || !stub.anchor.parent) this.kill(stub)
      else _tubes.push(shape(stub, time, floor))
    }
    writeTubes(this.mesh, _tubes)
    this.mesh.visible = _tubes.length > 0
  }

  dispose(): void {
    this.clear()
    this.mesh.removeFromParent()
    this.mesh.geometry.dispose()
  }
}

/**
 * Lays the tube from the anchor outwards, each point one segment beyond the last.
 */
function shape({ anchor, d, len, r, life, age, f, ph, tube }: TornStub, time: number, floor: number): Tube {
  const { sin } = Math
  const last = tube.n - 1
  const spent = age / life
  // From 0.61 at the tear to about 0.08 after two seconds.
  const lash = 0.5 * (0.12 + 1.1 * Math.exp(-1.8 * age))
  const droop = 0.1 + 0.5 * ramp(age / 1.4)
  // At the end of its life 8% of the length is left: 0.16 m becomes 0.0128 m.
  const segment = (len * (1 - 0.92 * ramp((spent - 0.5) / 0.5))) / last
  const a = time * f
  // This also brings the parent's world matrix up to date, which the direction below relies on.
  anchor.getWorldPosition(tube.x[0])
  // Who dies on stairs may slide down from where he stood.
  const ground = Math.min(floor, tube.x[0].y) + ABOVE_GROUND
  _dir.copy(d).transformDirection(anchor.parent!.matrixWorld)
  tube.ref.set(1, 0, 0)
  for (let i = 0; i <= last; i++) {
    const s = i / last
    tube.r[i] = r * (1 - 0.8 * s) * (1 - 0.5 * ramp(spent)) + 0.0004
    tube.c[i].lerpColors(tube.base[i], DEAD, ramp(1.3 * spent))
    if (i === 0) continue
    _wave.set(sin(a + ph[0] + 0.9 * i), sin(1.3 * a + ph[1] + 0.7 * i), sin(0.8 * a + ph[2] + 1.1 * i))
    // The direction carries over from point to point, so the bends add up and the tip strays
    // furthest. It is normalized again before use, which keeps the segments equal unless the
    // ground stops them.
    _dir.addScaledVector(_wave, lash * (0.4 + s)).y -= droop * (0.3 + s)
    const p = tube.x[i].copy(tube.x[i - 1]).addScaledVector(_dir.normalize(), segment)
    p.y = Math.max(p.y, ground)
  }
  return tube
}
