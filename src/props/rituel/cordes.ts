// The ropes from pole to pole, hung with rags and, here and there, a charm.

import {
  type BufferGeometry,
  CylinderGeometry,
  type Material,
  PlaneGeometry,
  SphereGeometry,
  type Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { pick } from '../../shared/random'
import { UP } from '../../shared/space'
import { jitter, lump, pin, SIDES, shifted, times, vec, X_AXIS } from '../bric/kit'
import { ritualBeam, type Site, upright } from './chantier'
import { antlerPair } from './ramures'

/**
 * Red, green and blue as shares of one. Linen fills three of the twelve places in the table below,
 * and grey and red two each, which makes them commoner than the other colours.
 */
const [LINEN, GREY, RED] = [
  [0.86, 0.8, 0.66],
  [0.66, 0.6, 0.5],
  [0.64, 0.2, 0.15],
]
// biome-ignore format: a table
const RAG_COLOURS = [
  LINEN, LINEN, LINEN, GREY, GREY, RED, RED,
  [0.42, 0.1, 0.08], [0.72, 0.52, 0.22], [0.62, 0.5, 0.2], [0.16, 0.14, 0.13], [0.4, 0.28, 0.18],
]
/** Metres of rope for each thing that hangs from it. */
const SPACING = 0.3
/**
 * Must name function declarations, which are hoisted; a `const` further down would not be ready
 * when this line runs. `hangCharm` also compares its pick with `feathers` by identity.
 */
const CHARMS = [boneChimes, strawDoll, hungAntlers, feathers, tinCans]

/** Built under its hook. */
type Charm = [BufferGeometry, Material][]

/** The yaw that lays +x along the way from `a` to `b`. */
export function yawAlong(a: Vector3, b: Vector3): number {
  // A turn about y carries +x towards −z, hence `a.z - b.z`. From the origin to a point at z = −1
  // this gives a quarter turn. Heights play no part.
  return Math.atan2(a.z - b.z, b.x - a.x)
}

/** `a` and `b` are on the ground; the rope is tied `hang` above them. */
export function ropeWithCharms(
  site: Site,
  a: Vector3,
  b: Vector3,
  hang: number,
  sag: number,
  density = 1,
  lengthFactor = 1,
): void {
  const { R } = site
  // A parabola under the straight line between the two knots: no drop at either end, the full
  // `sag` at s = 0.5. With 3.45 and 0.45 the middle hangs 3.0 above the line between the feet.
  const at = (s: number) => shifted(vec(a).lerp(b, s), 0, hang - 4 * sag * s * (1 - s), 0)
  for (let k = 0; k < 10; k++)
    site.place(ritualBeam(at(k / 10), at((k + 1) / 10), 0.014, 0.014, 4), site.mats.rope, undefined, 0, {
      dark: 0.8,
    })
  // Six metres of rope at density 1 make 20 things, at 0.8 they make 16. Two feet in one spot make
  // none, so the division by `count` below is never reached.
  const count = Math.round((Math.hypot(b.x - a.x, b.z - a.z) / SPACING) * density)
  for (let k = 0; k < count; k++) {
    // Each thing stays near the middle of its own share of the rope, which spreads them evenly
    // without looking measured.
    const knot = at((k + 0.5 + jitter(R, 0.4)) / count)
    if (R() < 0.1) {
      hangCharm(site, knot)
      continue
    }
    const [w, h, colour, tone] = [
      0.13 + 0.16 * R(),
      (0.35 + 0.8 * R()) * lengthFactor,
      pick(R, RAG_COLOURS),
      0.85 + 0.3 * R(),
    ]
    const ax = vec(X_AXIS).applyAxisAngle(UP, yawAlong(a, b) + jitter(R, 0.35))
    // Rags are not built here but gathered on the site, with the knot, the direction of their
    // upper edge and their own phase. Tied 2 cm above the rope's line, they hide the join.
    site.rags.push({
      T: shifted(knot, 0, 0.02, 0),
      ax,
      w,
      h,
      tint: colour.map(channel => channel * tone),
      ph: site.phase(),
    })
  }
}

/**
 * Phase and yaw are drawn once for the whole charm. With one hook height and one factor besides,
 * its pieces swing together and the threads stay tied to what they carry.
 */
function hangCharm(site: Site, hook: Vector3): void {
  const [charm, phase, yaw] = [pick(site.R, CHARMS), site.phase(), TAU * site.R()]
  for (const [shape, material] of charm(site))
    site.sway(
      site.shadeHanging(shape, material, 0.8, hook, yaw),
      hook.y,
      charm === feathers ? 0.45 : 0.3,
      phase,
    )
}

/**
 * Ends at height 0, which is the hook, and hangs down from there by `length`.
 */
function thread({ mats }: Site, length: number, x = 0): Charm[number] {
  return [upright(0.003, 0.003, length, 3, -length).translate(x, 0, 0), mats.thread]
}

function boneChimes(site: Site): Charm {
  return times(4, (k): Charm => {
    const [x, length] = [(k - 1.5) * 0.06, 0.2 + 0.35 * site.R()]
    return [
      thread(site, length, x),
      [upright(0.014, 0.014, 0.16, 5).translate(x, -length - 0.16, 0), site.mats.hungBone],
      [lump(0.022).translate(x, -length - 0.17, 0), site.mats.hungBone],
    ]
  }).flat()
}

/**
 * The thread's 0.2 meets the head, whose top is near −0.205, and the legs end near −0.74. That
 * stays within the 0.8 metres over which `hangCharm` shades a charm.
 */
function strawDoll(site: Site): Charm {
  const limbs = [
    new SphereGeometry(0.055, 6, 4).translate(0, -0.26, 0),
    upright(0.045, 0.06, 0.24, 6, -0.55),
    pin('x', 0.02, 0.3, 0, -0.36),
    ...SIDES.map(side =>
      new CylinderGeometry(0.02, 0.016, 0.2, 5).rotateZ(0.12 * side).translate(0.03 * side, -0.64, 0),
    ),
  ]
  return [
    thread(site, 0.2),
    ...allOf(limbs, site.mats.straw),
    [upright(0.062, 0.062, 0.03, 6, -0.485), site.mats.redThread],
  ]
}

/**
 * Antlers are built growing upwards, so a half turn makes them hang, with their base at the end of
 * the thread.
 */
function hungAntlers(site: Site): Charm {
  const antlers = antlerPair(0.4, site.R).map(tube => tube.rotateZ(Math.PI).translate(0, -0.15, 0))
  return [thread(site, 0.15), ...allOf(antlers, site.mats.hungBone)]
}

/**
 * Each feather hangs 3 cm lower than the one before. The turn comes after the shift, so it fans
 * them round the hook's axis.
 */
function feathers({ mats }: Site): Charm {
  return times(4, k => [
    new PlaneGeometry(0.035, 0.2).translate((k - 1.5) * 0.02, -0.12 - 0.03 * k, 0).rotateY(0.8 * k),
    mats.feather,
  ])
}

/**
 * Threads of 0.15, 0.27 and 0.39 put the cans at three heights; the lowest reaches down to −0.48.
 */
function tinCans(site: Site): Charm {
  return times(3, (k): Charm => {
    const [x, length] = [(k - 1) * 0.05, 0.15 + 0.12 * k]
    return [
      thread(site, length, x),
      [upright(0.035, 0.035, 0.09, 7).translate(x, -length - 0.09, 0), site.mats.tin],
    ]
  }).flat()
}

function allOf(shapes: BufferGeometry[], material: Material): Charm {
  return shapes.map(shape => [shape, material])
}
