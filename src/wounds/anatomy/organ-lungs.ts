// The lungs: two cones of pink sponge with dark specks, over the diaphragm and round the heart.
import { SphereGeometry, Vector3 } from 'three'
import { BONE_INDEX } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { lerp, saturate } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import type { ThoraxCavity } from './cavities'
import type { CavityMap } from './cavity-map'
import { bisectInside, type Organ, sphereInto, srgbColor, TriangleSoup } from './organ-shapes'

/** Skin, muscle and ribs over the lungs, in front and behind. */
const WALL = 0.034
const BACK_WALL = 0.045

const SPECK = srgbColor(0.55, 0.22, 0.3)
const SPONGE = srgbColor(0.86, 0.46, 0.47)

/**
 * The front wall holds as far round as the sides, then thickens evenly towards the back: at three
 * quarters of π it is 0.0395.
 */
function wall(theta: number): number {
  return WALL + (BACK_WALL - WALL) * Math.max(0, Math.abs(theta) / (Math.PI / 2) - 1)
}

/** Narrow at the top. */
const taper = (height: number) => 1 - 0.35 * Math.max(0, height) ** 2

/**
 * Stretches two balls over the chest and lets shape cut them back to the floor, heart, gap and
 * skin. The inside test repeats those limits, so a change to one must be made in the other.
 */
export function buildLungs(
  { rig }: Pick<Character, 'rig'>,
  map: CavityMap,
  rand: Generator,
  cavity?: Pick<ThoraxCavity, 'inside'> | null,
): Organ {
  const { neck, waist } = rig.J as Record<'neck' | 'waist', Vector3>
  const k = rig.H / 1.78
  const L = neck.y - waist.y
  const yT = neck.y - 0.085 * L
  const yF = waist.y + 0.37 * L
  const yB = waist.y + 0.28 * L
  const ym = (yT + yF) / 2
  const zm = map.cz(ym)
  const zf = zm + map.rTh(ym, 0) - WALL
  const zb = zm - map.rTh(ym, Math.PI) + BACK_WALL
  const w = Math.min(map.rTh(ym, Math.PI / 2), map.rTh(ym, -Math.PI / 2)) - WALL
  // Half the space between the lungs: each keeps this far from x = 0.
  const gap = 0.026 * k
  const heart = new Vector3(0.016 * k, yF + 0.045 * k, zm + 0.3 * (zf - zm))
  const heartR = 0.056 * k

  // Larger than half the room, by 12% across and in depth and 4% in height, so that the limits in
  // shape trim the ball and the lung fills its space.
  const radii = new Vector3(((w - gap) / 2) * 1.12, ((yT - yB) / 2) * 1.04, ((zf - zb) / 2) * 1.12)
  const centreOf = (sign: number) => new Vector3((sign * (w + gap)) / 2, (yT + yB) / 2, (zf + zb) / 2)
  const centres = { [-1]: centreOf(-1), 1: centreOf(1) }
  // Taken only if it holds both centres, because bisectInside needs an anchor that is itself
  // inside.
  const thorax = cavity && Object.values(centres).every(c => cavity.inside(c)) ? cavity : null

  /** Height of the diaphragm: it falls towards the back, and bulges under each lung. */
  const floorAt = (x: number, z: number, centre: Vector3) =>
    lerp(yB, yF, saturate((z - zb) / (zf - zb))) +
    0.022 * k * Math.max(0, 1 - ((x - centre.x) / radii.x) ** 2)

  // Changes p in place, and the order matters: the gap comes after the push from the heart, which
  // can send a point across the middle. The cap on height follows the clamp, and the last step
  // only draws the point towards the centre, which lies below that cap.
  const shape = (p: Vector3, sign: number, centre: Vector3) => {
    p.y = Math.max(p.y, floorAt(p.x, p.z, centre))
    const fromHeart = p.distanceTo(heart)
    if (fromHeart < heartR) {
      // At the very centre of the heart there is no direction to push along, so the point goes
      // sideways to its own lung.
      if (fromHeart > 0)
        p.sub(heart)
          .multiplyScalar(heartR / fromHeart)
          .add(heart)
      else p.x += sign * heartR
    }
    if (sign * p.x < gap) p.x = sign * gap
    map.clamp(p, wall)
    p.y = Math.min(p.y, yT)
    return thorax ? bisectInside(p, thorax.inside, centre) : p
  }

  const soup = new TriangleSoup()
  for (const sign of [-1, 1] as const) {
    const centre = centres[sign]
    sphereInto(
      soup,
      new SphereGeometry(1, 14, 10),
      u => {
        // The width is 1 up to the middle, 0.9125 halfway to the top and 0.65 at the tip.
        const t = taper(u.y)
        return shape(new Vector3(u.x * t, u.y, u.z * t).multiply(radii).add(centre), sign, centre)
      },
      (a, b, c) => {
        if (rand() < 0.12) return SPECK.clone().multiplyScalar(0.9 + 0.2 * rand())
        // Runs from 0 at the back to 1 at the front, so the rear of a lung is up to a fifth
        // darker.
        const front = saturate(((a.z + b.z + c.z) / 3 - zb) / (zf - zb))
        return SPONGE.clone().multiplyScalar((0.8 + 0.2 * front) * (0.82 + 0.26 * rand()))
      },
    )
  }

  const inside = (p: Vector3): boolean => {
    // A point at x = 0 is given to the positive side, but the gap rejects it anyway.
    const sign = p.x < 0 ? -1 : 1
    const centre = centres[sign]
    if (p.y > yT || p.y < floorAt(p.x, p.z, centre) || sign * p.x < gap) return false
    if (p.distanceTo(heart) < heartR) return false
    const y = (p.y - centre.y) / radii.y
    // Undoing the taper at this height turns the lung back into a unit ball.
    const t = taper(y)
    const [x, z] = [(p.x - centre.x) / (radii.x * t), (p.z - centre.z) / (radii.z * t)]
    if (x * x + y * y + z * z > 1) return false
    // The 0.003 of tolerance keeps points that were clamped right onto the wall from failing.
    return map.room(p) >= wall(map.theta(p)) - 0.003 && (!thorax || thorax.inside(p))
  }
  const spine = BONE_INDEX.spine!
  return { name: 'poumons', geo: soup.build(() => spine), inside }
}
