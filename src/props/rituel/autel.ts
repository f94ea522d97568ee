// The stone altar to the west: a moose's skull tied to a stake, bowls, a knife, candles, two torches.

import { BoxGeometry, PlaneGeometry, type Vector3 } from 'three'
import type { Profile } from '../../shared/shapes'
import { boxAt, flatDisc, hoop, jitter, revolveProfile, SIDES, shifted } from '../bric/kit'
import { displaceVertices } from '../final'
import { mountRitualMesh } from '../sculptures/rituel'
import { ALTAR_ANGLE, facing, RITUAL_LAYOUT, ritualBeam, type Site, Stand, upright } from './chantier'
import { addFireEffect } from './feu'

/** The top of its cloth. */
const TABLE = 1.04
// biome-ignore format: a profile
const BOWL: Profile = [[0.01, 0], [0.1, 0.01], [0.15, 0.06], [0.16, 0.09], [0.14, 0.09], [0.12, 0.035], [0.01, 0.03]]
const TORCH_FIRE = { r: 0.12, h: 0.85, n: 4, tongues: 4, sparks: 12 }

/**
 * Everything is placed in one frame whose negative `b` points to the centre, so the step, the
 * candles on it and the light are on the side of the congregation's ring. The torches stand 1.9 to
 * either side and take their height from the terrain there, not from the altar's origin.
 */
export function addAltar(site: Site): void {
  const altar = new Stand(site, site.polar(ALTAR_ANGLE, RITUAL_LAYOUT.altar), facing(ALTAR_ANGLE))
  addTable(site, altar)
  addMooseSkull(site, altar)
  addVessels(site, altar)
  addAltarCandles(site, altar)
  altar.block(2.6, 1.3)
  const { x, y, z } = altar.at(0, -0.6, 1.6)
  site.world.light({ x, y, z, color: '#ffb060', power: 1.4, kind: 'bougie', prio: 4 })
  for (const side of SIDES) addTorch(site, altar.ground(1.9 * side, 0.1))
}

/**
 * The supports end at 0.85, inside the slab, which begins near 0.80. The slab's top waves by up to
 * 0.015 about 1.02; the cloth lies from 1.02 to 1.04 and so covers the wave. Its two hanging flaps
 * start at 1.03, within the thickness of the cloth on top.
 */
function addTable({ mats }: Site, altar: Stand): void {
  altar.place(boxAt(3, 0.2, 0.8, 0, 0.1), mats.stone, [0, -0.85, -0.04], { y1: 0.2, uv: [3, 1] })
  for (const side of SIDES)
    altar.place(boxAt(0.55, 0.85, 0.9, 0, 0.425), mats.stone, [0.8 * side, 0, -0.05], { y1: 0.9 })
  const top = displaceVertices(new BoxGeometry(2.5, 0.22, 1.2, 4, 1, 2), v =>
    v.setY(v.y + 0.91 + 0.015 * Math.sin(3.1 * v.x)),
  )
  altar.place(top, mats.stone, [0, 0], { y1: 1.1, dark: 0.7, uv: [2, 1] })
  const flaps = SIDES.map(side => new PlaneGeometry(0.7, 0.6).translate(0, 0.73, 0.66 * side))
  for (const cloth of [boxAt(0.7, 0.02, 1.3, 0, TABLE - 0.01), ...flaps])
    altar.place(cloth, mats.cloth, [0, 0], { two: true })
}

/**
 * The skull's mesh answers with its own `back` and `at`, and the stake and ropes are measured from
 * these. The knot is at `TABLE + at`, and the stake stands at 0.74, behind the slab's edge at 0.6.
 * Another size of skull therefore moves the lashing along with it.
 */
function addMooseSkull(site: Site, altar: Stand): void {
  const { mats } = site
  const { g, back, at } = mountRitualMesh('elan', 1, 0.3, 0.7)
  const [knot, stake] = [TABLE + at, [0, 0.74]]
  site.placeMesh(g, altar.at(0, 0.69 - back, TABLE), altar.yaw, mats.mooseSkull)
  // Starts 0.1 under the ground and ends at `knot + 0.08`, where the point takes over with the
  // same radius of 0.045.
  altar.place(upright(0.045, 0.06, knot + 0.18, 6, -0.1), mats.deadBark, stake)
  altar.place(upright(0, 0.045, 0.09, 6, knot + 0.08), mats.deadBark, stake)
  for (const side of SIDES)
    altar.place(
      ritualBeam([0, knot + 0.02, 0.69], [0.11 * side, knot + 0.03, 0.63], 0.012, 0.012, 4),
      mats.rope,
    )
  for (let k = 0; k < 3; k++)
    altar.place(
      hoop(0.06, 0.012, 0, 3, 8)
        .rotateX((k - 1) * 0.25)
        .translate(0, knot - 0.02 + 0.035 * k, 0),
      mats.rope,
      stake,
    )
  // A second obstacle for what stands behind the slab: it runs from 0.665 to 1.215 at the back,
  // where the altar's own block ends at 0.65.
  altar.block(1.3, 0.55, 0, 0.94)
}

/**
 * The larger bowl's rim is at 1.04 + 0.09 × 1.2 = 1.148, so the disc at 1.135 lies just under it.
 * Blade and handle are turned after being set off from one origin, which keeps them in line.
 */
function addVessels({ mats }: Site, altar: Stand): void {
  altar.place(revolveProfile(BOWL, 8).translate(0, TABLE, 0), mats.wood, [-0.6, -0.15])
  altar.place(revolveProfile(BOWL, 8).scale(1.3, 1.2, 1.3).translate(0, TABLE, 0), mats.stone, [0.6, -0.1])
  altar.place(flatDisc(0.17, 8).translate(0, 1.135, 0), mats.blood, [0.6, -0.1])
  altar.place(boxAt(0.3, 0.008, 0.035, 0, 1.045).rotateY(0.3), mats.blade, [0.05, -0.35])
  altar.place(boxAt(0.12, 0.025, 0.03, -0.2, 1.05).rotateY(0.3), mats.deadBark, [0.05, -0.35])
}

/** On the slab beside the skull, on the step, and on the ground before it. */
function addAltarCandles(site: Site, altar: Stand): void {
  const { R } = site
  for (let k = 0; k < 22; k++) {
    // Drawn before the test, so that a candle left out for the skull's sake still uses these two
    // numbers. Its height, radius and tint are not drawn, so another limit than 0.45 changes all
    // the candles after it.
    const [a, b] = [jitter(R, 2.3), 0.15 + 0.4 * R()]
    if (Math.abs(a) >= 0.45) site.candle(altar.at(a, b, 1.03), 0.08 + 0.32 * R(), 0.025 + 0.015 * R())
  }
  for (let k = 0; k < 14; k++)
    site.candle(altar.at(jitter(R, 2.8), -0.85 + jitter(R, 0.4), 0.16), 0.08 + 0.25 * R(), 0.03)
  // Lifted by the painted disc's height, because the terrain itself lies under the disc here.
  for (let k = 0; k < 10; k++)
    site.candle(altar.ground(jitter(R, 3.4), -1.4 - 0.6 * R(), RITUAL_LAYOUT.lift), 0.1 + 0.3 * R())
}

/**
 * The head runs from 1.98 to 2.26 and the fire starts at 2.22, inside it, so no gap shows between
 * them.
 */
function addTorch(site: Site, foot: Vector3): void {
  site.place(upright(0.04, 0.05, 2.1, 6), site.mats.bark, foot)
  site.place(upright(0.085, 0.06, 0.28, 6, 1.98), site.mats.tar, foot)
  addFireEffect(site.world, shifted(foot, 0, 2.22, 0), TORCH_FIRE, site.R)
  site.world.obstacles.circle(foot.x, foot.z, 0.1)
}
