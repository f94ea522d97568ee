// The leader's seat to the east: a chair of dead wood crowned with antlers, on a dais between two braziers.

import { BoxGeometry, PlaneGeometry, type Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import type { Profile } from '../../shared/shapes'
import { around, boxAt, flatDisc, pin, revolveProfile, SIDES, shifted, times } from '../bric/kit'
import { displaceVertices } from '../final'
import { facing, RITUAL_LAYOUT, ritualBeam, SEAT_ANGLE, type Site, Stand, upright } from './chantier'
import { addFireEffect } from './feu'
import { antlerPair } from './ramures'

/** The top of the dais. */
const DAIS = 0.41
// biome-ignore format: place, scale, tilt
const CROWN = [[0, 1.3, 0], [-0.35, 0.9, 0.35], [0.35, 0.9, -0.35]]
// biome-ignore format: a profile
const BRAZIER: Profile = [[0.01, 0], [0.18, 0.02], [0.3, 0.14], [0.33, 0.2], [0.3, 0.2], [0.15, 0.07], [0.01, 0.06]]
const BRAZIER_FIRE = { r: 0.22, h: 1.3, n: 5, tongues: 6, sparks: 22, smoke: 2 }

/**
 * Works in the seat's own axes: across, back, up. The lower step is sunk by 0.05 and ends at 0.22,
 * where the braziers stand; the upper one runs from 0.21 to 0.41, so the two overlap.
 */
export function addSeat(site: Site): void {
  const { mats } = site
  const seat = new Stand(site, site.polar(SEAT_ANGLE, RITUAL_LAYOUT.altar), facing(SEAT_ANGLE))
  seat.place(boxAt(3.2, 0.27, 2.6, 0, 0.135), mats.planks, [0, 0.1, -0.05], { uv: [3, 2] })
  seat.place(boxAt(2.4, 0.2, 1.7, 0, DAIS - 0.1), mats.planks, [0, 0.45], { uv: 2 })
  addChair(site, seat)
  const rug = displaceVertices(new BoxGeometry(1.6, 0.05, 1.1, 4, 1, 3), v => {
    v.x *= 1 + 0.08 * Math.sin(5 * v.z)
    v.z *= 1 + 0.06 * Math.sin(4 * v.x)
  })
  // Its underside lies at 0.405, just inside the dais, so no gap shows.
  seat.place(rug, mats.fur, [0, -0.35, 0.43])
  for (const side of SIDES) addBrazier(site, seat.at(1.35 * side, -1.05, 0.22))
  seat.block(3.2, 2.6)
  const { x, y, z } = seat.at(0, 0, 2.2)
  // One light serves both braziers.
  site.world.light({ x, y, z, color: '#ff8a40', power: 2.2, kind: 'feu', prio: 4 })
}

function addChair({ R, mats }: Site, seat: Stand): void {
  for (const b of [0.3, 0.85])
    for (const side of SIDES) seat.place(upright(0.05, 0.06, 0.5, 6, DAIS), mats.deadBark, [0.35 * side, b])
  // The board spans 0.89 to 0.97, and the legs end inside it at 0.91.
  seat.place(boxAt(0.85, 0.08, 0.7, 0, DAIS + 0.52), mats.planks, [0, 0.58])
  // The posts rise towards the middle: 1.9 long at the ends, then 2.25, then 2.6, plus up to 0.15
  // by chance.
  for (let k = -2; k <= 2; k++)
    seat.place(upright(0.055, 0.065, 1.9 + 0.35 * (2 - Math.abs(k)) + 0.15 * R(), 6, 0.51), mats.deadBark, [
      0.18 * k,
      0.95,
    ])
  for (const y of [0.9, 1.6]) seat.place(pin('x', 0.04, 0.95, 0, DAIS + y), mats.deadBark, [0, 0.88])
  // The outer pairs sit 0.35 lower and lean outwards. The tilt is given before placing, so a pair
  // turns about its own root.
  for (const [a, scale, tilt] of CROWN)
    for (const tube of antlerPair(scale, R))
      seat.place(tube.rotateZ(tilt), mats.bone, [a, 0.95, 2.91 - Math.abs(a)], { y1: 1.2, dark: 0.6 })
  seat.place(new PlaneGeometry(0.7, 1.3).translate(0, DAIS + 1.05, 0), mats.cloth, [0, 0.88], { two: true })
}

/**
 * Its heights fit together: legs up to 1.15, bowl from 1.12 to 1.32, embers at 1.3 just under the
 * rim, fire from 1.28. The fire goes straight to the world, not through the site's parts.
 */
function addBrazier(site: Site, foot: Vector3): void {
  const { mats } = site
  for (const angle of times(3, k => (TAU * k) / 3))
    site.place(ritualBeam(around(angle, 0.35, 0), around(angle, 0.12, 1.15), 0.025, 0.02, 4), mats.iron, foot)
  site.place(revolveProfile(BRAZIER, 10).translate(0, 1.12, 0), mats.iron, foot)
  site.place(flatDisc(0.26, 10).translate(0, 1.3, 0), mats.embers, foot)
  addFireEffect(site.world, shifted(foot, 0, 1.28, 0), BRAZIER_FIRE, site.R)
}
