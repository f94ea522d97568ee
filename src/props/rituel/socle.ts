// The two stone drums under the fire, what stands on their ledge, and what lies round them.

import { BoxGeometry, CylinderGeometry } from 'three'
import { angleDelta, TAU } from '../../shared/maths'
import type { Point, Profile } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { jitter, lump, QUARTER, revolveProfile, SIDES, shifted, times, vec } from '../bric/kit'
import { displaceVertices } from '../final'
import { mountRitualMesh } from '../sculptures/rituel'
import { facing, RITUAL_LAYOUT, type Site, upright } from './chantier'
import { type Emblem, INNER_RING } from './emblemes'

const [LOWER, UPPER] = RITUAL_LAYOUT.plinth
const LEDGE = (LOWER[0] + UPPER[0]) / 2
/**
 * Sixty degrees apart. The pots stand halfway between, and candles that would come too near a
 * skull are left out.
 */
const SKULL_ANGLES = times(6, k => (TAU * k) / 6 + 0.26)
// biome-ignore format: a profile
const POT: Profile = [[0.01, 0], [0.12, 0.01], [0.17, 0.12], [0.15, 0.26], [0.08, 0.32], [0.09, 0.36], [0.07, 0.37]]

/** It stands on the highest ground under it. Answers the heights of its ledge and its top. */
export function addPlinth(site: Site): { ledge: number; top: number } {
  // Sixteen bearings, at the middle, halfway out and at the edge. The highest sample counts, so
  // none of the sampled ground stands above the foot.
  const base = Math.max(
    ...times(16, k => [0, 0.5, 1].map(out => site.polar((k * Math.PI) / 8, out * LOWER[0]).y)).flat(),
  )
  const ledge = base + LOWER[1]
  // Sunk by 0.35, so that ground falling away beneath shows no gap.
  addDrum(site, LOWER, base, 0.35, [0.8, 0.78, 0.75])
  addDrum(site, UPPER, ledge, 0, [0.55, 0.52, 0.5])
  site.world.obstacles.circle(site.centre.x, site.centre.z, LOWER[0] * site.scale + 0.12)
  return { ledge, top: ledge + UPPER[1] }
}

/**
 * A ring of stones round a mortar core, under a cap. The stones fill the outer 0.5 and the core
 * reaches 0.2 into them, so mortar shows in the joints. `y` is the height of the foot, and
 * `buried` goes below it.
 */
function addDrum(site: Site, [size, height]: Point, y: number, buried: number, capTint: Triple): void {
  const { R, scale, mats } = site
  const radius = size * scale
  // Stones of about 0.85: a radius of 2.8 gives 17.6 / 0.85, rounded to 21, and each is 0.79 wide
  // after the joint of 0.05.
  const count = Math.round((TAU * radius) / 0.85)
  for (const angle of times(count, k => ((k + 0.5) / count) * TAU)) {
    const [tall, phase] = [height + buried - 0.02, 40 * R()]
    // Its underside lies at minus `buried` and its top 0.02 under `height`, inside the cap.
    const stone = new BoxGeometry((TAU * radius) / count - 0.05, tall, 0.5, 2).translate(
      0,
      tall / 2 - buried,
      0,
    )
    displaceVertices(stone, v =>
      v.set(v.x * (1 + 0.03 * Math.sin(9 * v.y + phase)), v.y, v.z + 0.02 * Math.sin(7 * v.x + phase)),
    )
    const tone = 0.75 + 0.3 * R()
    // `polar` multiplies by the scale, so a length in metres is divided by it first.
    site.place(stone, mats.stone, site.polar(angle, size - 0.25 / scale).setY(y), facing(angle), {
      y1: height,
      dark: 0.6,
      tint: [tone, 0.98 * tone, 0.95 * tone],
    })
  }
  const centre = vec(site.centre).setY(y)
  site.place(upright(radius - 0.3, radius - 0.3, height + buried, 16, -buried), mats.mortar, centre)
  // From 0.055 under the drum's height to 0.015 above it, which covers the tops of the stones.
  // `dressPlinth` sets its skulls at that 0.015.
  site.place(upright(radius - 0.04, radius - 0.02, 0.07, 24, height - 0.055), mats.stone, centre, TAU * R(), {
    y1: height,
    dark: 0.8,
    uv: 3,
    tint: capTint,
  })
}

export function dressPlinth(site: Site, ledge: number, top: number): void {
  const { R, scale, mats } = site
  for (let k = 0; k < 34; k++) {
    const [angle, out] = [(TAU * k) / 34 + 0.12 * R(), LEDGE * scale + jitter(R, 0.25)]
    const [height, radius, lit] = [0.08 + 0.3 * R(), 0.025 + 0.02 * R(), R() < 0.85]
    // a skull stands there: the candle's draw is spent all the same
    if (SKULL_ANGLES.some(skull => Math.abs(angleDelta(skull, angle)) * out < 0.3)) R()
    else site.candle(site.polar(angle, out / scale).setY(ledge), height, radius, lit)
  }
  for (const angle of SKULL_ANGLES) {
    const { g, back } = mountRitualMesh('cerf', 0.7, 0.2, 0.3)
    // `back` and 0.01 more keep the skull off the wall of the upper drum.
    site.placeMesh(g, site.polar(angle, UPPER[0] + (0.01 + back) / scale).setY(ledge + 0.015), -angle)
  }
  // Five pots for six gaps: the one between the last skull and the first stays free.
  for (const angle of SKULL_ANGLES.slice(0, 5))
    site.place(revolveProfile(POT, 8), mats.clay, site.polar(angle + Math.PI / 6, LEDGE).setY(ledge), 0, {
      y1: 0.37,
      dark: 0.6,
    })
  for (let k = 0; k < 9; k++) {
    const at = site.polar(TAU * R(), UPPER[0] - 0.25).setY(top)
    site.place(lump(0.25 + 0.2 * R()).scale(1.3, 0.35, 1.1), mats.ash, at, 3 * R(), { dark: 0.7 })
  }
}

/** Bones, and three candles at each of the innermost emblems. */
export function dressFloor(site: Site, emblems: readonly Emblem[]): void {
  const { R, centre } = site
  const { lift } = RITUAL_LAYOUT
  for (let k = 0; k < 12; k++) {
    const [at, length, yaw] = [
      shifted(site.polar(TAU * R(), 3.1 + 2.2 * R()), 0, lift + 0.02, 0),
      0.18 + 0.25 * R(),
      3 * R(),
    ]
    const knuckles = SIDES.map(side => lump(0.035).translate((side * length) / 2, 0.01, 0))
    for (const piece of [new CylinderGeometry(0.018, 0.022, length, 5).rotateZ(QUARTER), ...knuckles])
      site.place(piece, site.mats.bone, at, yaw, { dark: 0.7 })
  }
  for (const { x, z, size, rot } of emblems.filter(({ ring }) => ring === INNER_RING)) {
    // Tips are counted in eighths of a turn from −z: 0, 135 and 225 degrees. The candles stand at
    // 0.92 of the size, just inside the edge.
    for (const angle of [0, 3, 5].map(tip => rot + (tip * Math.PI) / 4)) {
      const at = site.ground(
        centre.x + x + 0.92 * size * Math.sin(angle),
        centre.z + z - 0.92 * size * Math.cos(angle),
        lift,
      )
      site.candle(at, 0.1 + 0.2 * R(), 0.03)
    }
  }
}
