// The great iron bowl on the plinth, and the cone of logs that burns in it.

import { type BufferGeometry, ConeGeometry, CylinderGeometry, Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import type { Profile } from '../../shared/shapes'
import {
  around,
  boxAt,
  flatDisc,
  hoop,
  jitter,
  lump,
  type PartOptions,
  placeMatrix,
  QUARTER,
  revolveProfile,
  shifted,
  times,
  vec,
} from '../bric/kit'
import { RITUAL_LAYOUT, ritualBeam, type Site, upright } from './chantier'

// biome-ignore format: a profile
const SHELL: Profile = [
  [0.01, 0], [0.9, 0.02], [1.5, 0.12], [1.95, 0.32], [2.22, 0.55], [2.34, 0.72], [2.42, 0.76], [2.42, 0.84], [2.3, 0.86],
]
// biome-ignore format: a profile
const INSIDE: Profile = [[2.3, 0.86], [2.2, 0.76], [2.02, 0.56], [1.7, 0.34], [1, 0.17], [0.01, 0.14]]

/** Answers the middle of its rim. */
export function addFireBowl(site: Site, plinthTop: number): Vector3 {
  // The ironwork is measured up from this point, the logs and embers from the rim above it, so the
  // layout's depth keeps the fire and the bowl in step.
  const bottom = vec(site.centre).setY(plinthTop + RITUAL_LAYOUT.foot)
  const rim = shifted(bottom, 0, RITUAL_LAYOUT.depth, 0)
  addIronwork(site, bottom)
  addLogs(site, rim)
  addEmbers(site, rim)
  return rim
}

function addIronwork(site: Site, bottom: Vector3): void {
  const { scale, mats } = site
  const iron = (shape: BufferGeometry, options?: PartOptions) =>
    site.place(shape, mats.iron, bottom, 0, options)
  // Only the radii are scaled; heights stay as written. At a scale of 1.5 the widest radius, 2.42,
  // becomes 3.63 while its height is still 0.84. This is why the parts below multiply radii by
  // `scale` but not heights.
  const turn = (profile: Profile) => revolveProfile(profile, 18).scale(scale, 1, scale)
  iron(turn(SHELL), { y1: 0.78, dark: 0.45 })
  // A separate shape because it takes another material. Its profile starts at [2.3, 0.86], where
  // the shell's ends, so the rim has no gap.
  site.place(turn(INSIDE), mats.hotIron, bottom, 0, { y1: 0.78, dark: 0.5 })
  iron(upright(0.75 * scale, scale, 0.33, 12, -0.305), { y0: -0.3, y1: 0 })
  for (const angle of times(4, k => (k + 0.5) * QUARTER)) {
    iron(ritualBeam(around(angle, 1.85 * scale, -0.28), around(angle, 1.35 * scale, 0.14), 0.09, 0.07))
    iron(
      lump(0.13)
        .scale(1.3, 0.5, 1.3)
        .translate(...around(angle, 1.85 * scale, -0.25)),
    )
  }
  // At height 0.47 the shell's radius is about 2.13, so blocks at 2.12 are partly sunk in it.
  for (let k = 0; k < 36; k++) iron(boxAt(0.06, 0.06, 0.04, ...around((TAU * k) / 36, 2.12 * scale, 0.47)))
  iron(hoop(2.18 * scale, 0.03, 0.42, 4, 36))
  for (let k = 0; k < 16; k++) {
    const [angle, length] = [(TAU * k) / 16, k % 2 ? 0.42 : 0.7]
    // Moves the cone's base to the origin, so that the tilt turns it about its foot on the rim and
    // not about its middle.
    const spike = new ConeGeometry(0.06, length, 4).translate(0, length / 2, 0)
    iron(spike.applyMatrix4(placeMatrix(0, -angle, -0.28, ...around(angle, 2.36 * scale, 0.84))), {
      y1: 1.48,
      dark: 0.5,
    })
  }
}

/** Built round the middle of the rim. */
function addLogs(site: Site, rim: Vector3): void {
  const { R, scale, mats } = site
  const apex = new Vector3(jitter(R, 0.3), RITUAL_LAYOUT.logs, jitter(R, 0.3))
  // `R` is one shared stream: an added or removed draw changes the logs and embers that follow.
  for (let k = 0; k < 18; k++) {
    const foot = around((TAU * k) / 18 + 0.2 * R(), (1.2 + 0.55 * R()) * scale, -0.45)
    // Logs 2, 7, 12 and 17 stop at 62% of the way, like burnt stumps. The others reach 97% to
    // 109%, so their heads cross around the apex.
    const head = shifted(
      vec(foot).lerp(apex, k % 5 === 2 ? 0.62 : 0.97 + 0.12 * R()),
      jitter(R, 0.3),
      0,
      jitter(R, 0.3),
    )
    site.place(ritualBeam(foot, head, 0.13 + 0.06 * R(), 0.1 + 0.03 * R(), 6), mats.burntLog, rim, 0, {
      y1: 3,
      dark: 0.35,
    })
  }
  for (let k = 0; k < 7; k++) {
    const log = new CylinderGeometry(0.14, 0.15, 1.45 * RITUAL_LAYOUT.bowl * scale, 6)
      .rotateZ(QUARTER)
      .rotateY(Math.PI * R())
    site.place(log, mats.burntLog, shifted(rim, jitter(R, 0.6), 0.05 * k - 0.32, jitter(R, 0.6)), 0, {
      dark: 0.3,
    })
  }
}

function addEmbers(site: Site, rim: Vector3): void {
  const { R, mats } = site
  const radius = RITUAL_LAYOUT.bowl * site.scale
  site.place(flatDisc(0.9 * radius, 16), mats.embers, shifted(rim, 0, -0.2, 0))
  for (let k = 0; k < 46; k++) {
    // The square root spreads the embers evenly over the area: a draw of 0.25 lands at half the
    // radius, which encloses a quarter of the disc. Without it they would crowd the middle.
    const [x, , z] = around(TAU * R(), Math.sqrt(R()) * 0.85 * radius, 0)
    site.place(
      lump(0.07 + 0.08 * R()),
      k % 3 ? mats.embers : mats.brightEmber,
      shifted(rim, x, 0.12 * R() - 0.16, z),
    )
  }
}
