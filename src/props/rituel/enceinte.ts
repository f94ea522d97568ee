// The ring of poles round the place, a lantern on each, and its two gates to the north and the south.

import { type BufferGeometry, ConeGeometry, CylinderGeometry, TorusGeometry, type Vector3 } from 'three'
import { lerp, TAU } from '../../shared/maths'
import type { Profile } from '../../shared/shapes'
import { around, jitter, pin, QUARTER, revolveProfile, SIDES, shifted, times, vec } from '../bric/kit'
import { displaceVertices } from '../final'
import { facing, RITUAL_LAYOUT, ritualBeam, type Site, upright } from './chantier'
import { ropeWithCharms, yawAlong } from './cordes'
import { antlerPair, smallSkull } from './ramures'

const { gate: GATE, perArc: PER_ARC, arch: ARCH } = RITUAL_LAYOUT
/** The lanterns' arms: their height, and how far they reach inwards. */
const ARM = { y: 2.85, reach: 0.48 }
// biome-ignore format: a profile
const LANTERN_GLASS: Profile = [[0.03, 0], [0.07, 0.05], [0.078, 0.11], [0.06, 0.18], [0.03, 0.2]]

/**
 * The arcs run from 0.3 to 2.84 and from 3.44 to 5.98 radians. The last pole of one and the first
 * of the other are the posts of a gate: west to east in the north, east to west in the south.
 */
export function addEnclosure(site: Site): void {
  const [east, west] = [0, Math.PI].map(from => addArc(site, from + GATE, from + Math.PI - GATE))
  addGate(site, west.at(-1)!, east[0])
  addGate(site, east.at(-1)!, west[0])
}

/** Answers the feet of its poles; the first and the last are gate posts. */
function addArc(site: Site, from: number, to: number): Vector3[] {
  const last = PER_ARC - 1
  // With nine poles, `k % last` is 0 for the first and the ninth, which makes those two the posts.
  // All feet must exist before the eight ropes are tied between them.
  const feet = times(PER_ARC, k => addPole(site, lerp(from, to, k / last), k % last === 0))
  for (let k = 0; k < last; k++)
    ropeWithCharms(site, feet[k], feet[k + 1], RITUAL_LAYOUT.rope, RITUAL_LAYOUT.sag)
  return feet
}

function addPole(site: Site, angle: number, post: boolean): Vector3 {
  const { R, mats } = site
  const foot = site.polar(angle, RITUAL_LAYOUT.ring + jitter(R, 0.3))
  // Posts stand upright at a fixed height, since a gate's beam must meet both. They also take no
  // draws here, so turning a pole into a post changes what is drawn later.
  const [height, lean] = post ? [ARCH, 0] : [RITUAL_LAYOUT.pole + jitter(R, 0.3), jitter(R, 0.05)]
  const [top, bottom, wobble] = [post ? 0.1 : 0.065, post ? 0.13 : 0.085, 9 * R()]
  // Reaches from 0.4 under the ground up to `height`. Its four segments give the bend below some
  // vertices to move.
  const pole = new CylinderGeometry(top, bottom, height + 0.4, 6, 4).translate(0, (height - 0.4) / 2, 0)
  // Shears along x only; the random yaw at placing is what makes the poles lean in different
  // directions.
  displaceVertices(pole, v => v.setX(v.x + 0.03 * Math.sin(0.8 * v.y + wobble) + v.y * lean))
  site.place(pole, mats.bark, foot, TAU * R(), { y1: height, dark: 0.5, uv: [1, 3] })
  if (!post && R() < 0.5)
    for (const tube of antlerPair(0.35, R))
      site.place(tube.translate(0, height - 0.05, 0), mats.bone, foot, facing(angle), {
        y1: height + 0.4,
        dark: 0.6,
      })
  site.world.obstacles.circle(foot.x, foot.z, post ? 0.16 : 0.12)

  // Minus the sine and plus the cosine point to the centre, so the lantern hangs on the inner
  // side. The reach is in plain metres and does not grow with the scale.
  const hook = shifted(foot, -ARM.reach * Math.sin(angle), ARM.y, ARM.reach * Math.cos(angle))
  site.place(ritualBeam(shifted(foot, 0, ARM.y, 0), hook, 0.018, 0.018, 4), mats.iron, undefined, 0, {
    dark: 0.7,
  })
  hangLantern(site, hook)
  return foot
}

/**
 * Every piece is hung with the same phase, hook height and factor; a piece with its own would
 * drift away from the lantern as it swings. The glass and the bars both run from −0.36 to −0.16
 * under the hook.
 */
function hangLantern(site: Site, hook: Vector3): void {
  const { R, mats } = site
  const [body, phase] = [R() < 0.3 ? mats.redLantern : mats.lantern, site.phase()]
  const hang = (shape: BufferGeometry, material = body) =>
    site.sway(
      site.shadeHanging(shape.rotateY(TAU * R()), material, 0.42, shifted(hook, 0, -0.02, 0)),
      hook.y,
      0.14,
      phase,
    )
  hang(new TorusGeometry(0.07, 0.007, 3, 8, Math.PI).translate(0, -0.09, 0))
  hang(new ConeGeometry(0.095, 0.06, 8).translate(0, -0.14, 0))
  hang(upright(0.03, 0.03, 0.05, 6, -0.125))
  hang(upright(0.088, 0.088, 0.075, 8, -0.4275))
  hang(revolveProfile(LANTERN_GLASS, 8).translate(0, -0.36, 0), mats.lanternGlass)
  for (let k = 0; k < 4; k++)
    hang(upright(0.005, 0.005, 0.2, 3).translate(...around(k * QUARTER + 0.4, 0.085, -0.36)))
  // Halfway up the glass: −0.36 + 0.1, less the 0.02 by which the pieces hang under the hook. It
  // is a fixed point, which the swinging does not move.
  site.lamps.push(shifted(hook, 0, -0.28, 0))
}

/**
 * Both ends of the beam are at 5.15 above their own feet, so the beam slopes with the ground. The
 * wheel swings from its middle, while the antlers and the skull there are still parts.
 */
function addGate(site: Site, left: Vector3, right: Vector3): void {
  const { R, mats } = site
  const [a, b] = [left, right].map(foot => shifted(foot, 0, ARCH - 0.45, 0))
  const [middle, yaw] = [vec(a).lerp(b, 0.5), yawAlong(a, b)]
  // The beam is 1.06 times as long as the gap and starts at `a`; moving it back by 0.03 of the gap
  // makes it stick out equally past both posts. Dropping y keeps that shift level.
  const overhang = vec(a).sub(b).setY(0).multiplyScalar(0.03)
  site.place(ritualBeam(a, vec(a).lerp(b, 1.06), 0.12, 0.11, 6), mats.deadBark, overhang)
  for (const end of [a, b])
    for (let k = 0; k < 4; k++)
      site.place(
        new TorusGeometry(0.15, 0.016, 3, 8).rotateX(QUARTER + 0.4 * k).rotateZ(0.8),
        mats.rope,
        shifted(end, 0, -0.02, 0),
        yaw,
      )
  const phase = site.phase()
  for (const shape of spikedWheel())
    site.sway(site.shadeHanging(shape, mats.wheel, 2, middle, yaw), middle.y, 0.05, phase)
  for (const tube of antlerPair(1.5, R))
    site.place(tube, mats.bone, shifted(middle, 0, 0.08, 0), yaw, { y1: 1.2, dark: 0.6 })
  for (const piece of smallSkull(1.6))
    site.place(piece.rotateX(-0.3), mats.bone, shifted(middle, 0, 0.02, 0), yaw + QUARTER, {
      y1: 0.4,
      dark: 0.6,
    })
  // Tied 0.1 under the beam and nearly taut. The factor 0.6 limits the rags to 0.69 metres, so
  // they hang well above the way through.
  ropeWithCharms(site, left, right, ARCH - 0.55, 0.05, 0.8, 0.6)
}

/** With the two cords that it hangs by. */
function spikedWheel(): BufferGeometry[] {
  // Spokes of 1.0625 pass the rim's 0.85, and what sticks out forms the spikes. The wheel's centre
  // is 1.15 down; 0.45 to the side, the rim is at −1.15 + 0.72 = −0.43, which is where the cords
  // end.
  const spokes = times(8, k => ritualBeam([0, 0, 0], [0, 1.0625, 0], 0.04, 0.025, 4).rotateZ((TAU * k) / 8))
  const wheel = [new TorusGeometry(0.85, 0.055, 4, 16), pin('z', 0.12, 0.12), ...spokes]
  return [
    ...wheel.map(shape => shape.translate(0, -1.15, 0)),
    ...SIDES.map(side => upright(0.008, 0.008, 0.43, 3).translate(0.45 * side, -0.43, 0)),
  ]
}
