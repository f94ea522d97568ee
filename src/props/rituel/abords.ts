// What stands outside the ring: four banners, the congregation's benches, and the wood for the fire.

import { type BufferGeometry, CircleGeometry, CylinderGeometry, PlaneGeometry, type Vector3 } from 'three'
import { hangFlaps } from '../../effects/air/rabats'
import type { FlapDescription } from '../../effects/types'
import { TAU } from '../../shared/maths'
import { boxAt, cutOutMaterial, flatDisc, jitter, pin, QUARTER, remapUv, SIDES, sleeve } from '../bric/kit'
import { ALTAR_ANGLE, facing, RITUAL_LAYOUT, SEAT_ANGLE, type Site, Stand, upright } from './chantier'
import { antlerPair } from './ramures'
import { bannerTex } from './textures'

/**
 * Metres. `out` grows with the item's scale, since it goes through `polar`; the others stay fixed.
 * The hinge at 5.9 less the cloth's 3.5 leaves the hem 2.4 above the mast's foot.
 */
const BANNER = { out: 13.4, hinge: 5.9, w: 1.05, h: 3.5 }
/** On the east side; the west mirrors them. */
const BENCH_ANGLES = [0.62, 0.95, 1.28, 1.86, 2.19, 2.52]
const PILE = { angle: 2.02, out: 17.4 }

/**
 * Puts a pair of masts behind the altar and another behind the seat. The masts become still parts
 * of the site, while the cloths are handed over as flap descriptions, because the wind moves them.
 */
export function addBanners(site: Site): void {
  const { R, mats, world } = site
  const mat = cutOutMaterial(bannerTex(), { vertexColors: false, roughness: 0.92 })
  // Each pair stands 0.2 radians to either side of its angle, which at scale 1 and 13.4 metres out
  // leaves about 5.3 metres between the masts.
  const flaps = [ALTAR_ANGLE, SEAT_ANGLE]
    .flatMap(angle => [angle - 0.2, angle + 0.2])
    .map((angle): FlapDescription => {
      const mast = new Stand(site, site.polar(angle, BANNER.out), facing(angle))
      // Starts 0.4 under the ground so that no gap shows on a slope: 6.6 long from −0.4 gives a
      // top at 6.2, where the iron point begins.
      mast.place(upright(0.075, 0.095, 6.6, 6, -0.4), mats.bark, [0, 0], { y1: 6.2, uv: [1, 4] })
      mast.place(pin('x', 0.04, 1.25, 0, 5.95), mats.deadBark, [0, 0.1])
      mast.place(upright(0, 0.07, 0.4, 4, 6.2), mats.iron)
      for (const tube of antlerPair(0.6, R))
        mast.place(tube.translate(0, 6, 0), mats.bone, [0, 0.05], { y1: 6.8 })
      world.obstacles.circle(mast.origin.x, mast.origin.z, 0.12)
      const { hinge, w, h } = BANNER
      return {
        top: mast.at(0, 0.1, hinge),
        yaw: mast.yaw,
        w,
        h,
        n: 4,
        mat,
        geo: bannerSegment,
        kind: 'toile',
        wind: 1.6,
        shadow: true,
        name: 'bannière',
        min: -0.9,
        max: 0.9,
      }
    })
  hangFlaps(world, flaps)
}

/**
 * One strip of the cloth, hung from its upper edge. The strip is 4 mm too long so that it overlaps
 * its neighbours instead of showing a slit. Its share of the picture is counted from the top: with
 * four strips, index 0 takes v from 1 down to 0.75 and index 3 from 0.25 down to 0.
 */
function bannerSegment(index: number, count: number, height: number): BufferGeometry {
  const cloth = new PlaneGeometry(BANNER.w, height + 0.004).translate(0, -height / 2, 0)
  return remapUv(cloth, (u, v) => [u, 1 - (index + 1 - v) / count])
}

/**
 * Twelve benches: each of the six angles, then its mirror. `TAU - angle` keeps the cosine and
 * flips the sine, so 0.62 and 5.66 share their z and have opposite x, before jitter. The angles
 * leave free the gates and the way between the seat's banners.
 */
export function addBenches(site: Site): void {
  const { R } = site
  for (const angle of [...BENCH_ANGLES, ...BENCH_ANGLES.map(angle => TAU - angle)]) {
    const bench = new Stand(
      site,
      site.polar(angle, RITUAL_LAYOUT.bench + jitter(R, 0.4)),
      facing(angle) + jitter(R, 0.12),
    )
    const length = 2.3 + 0.5 * R()
    const build = R() < 0.6 ? logBench : plankBench
    build(site, bench, length)
    bench.block(length, 0.5)
  }
}

/**
 * The flattened log has a half-height of 0.2 × 0.55 = 0.11 and its middle at 0.44, so its top is
 * at 0.55. The board reaches 0.555, just enough to show above the bark.
 */
function logBench({ mats }: Site, bench: Stand, length: number): void {
  bench.place(pin('x', 0.2, length, 0, 0, 0, 7).scale(1, 0.55, 1).translate(0, 0.44, 0), mats.bark)
  bench.place(boxAt(length - 0.04, 0.02, 0.3, 0, 0.545), mats.wood)
  for (const side of SIDES)
    bench.place(upright(0.17, 0.2, 0.36, 7), mats.bark, [side * (length / 2 - 0.35), 0])
}

/**
 * The legs lean apart towards the ground. At this tilt they span about −0.01 to 0.45 in height, so
 * they bite into the plank, whose underside is at 0.43, and into the soil.
 */
function plankBench({ mats }: Site, bench: Stand, length: number): void {
  bench.place(boxAt(length, 0.06, 0.34, 0, 0.46), mats.wood)
  for (const end of SIDES)
    for (const side of SIDES)
      bench.place(
        boxAt(0.06, 0.48, 0.06)
          .rotateX(-0.25 * side)
          .translate(0, 0.22, 0),
        mats.wood,
        [end * (length / 2 - 0.25), 0.08 * side],
      )
}

export function addWoodPile(site: Site): void {
  const pile = new Stand(site, site.polar(PILE.angle, PILE.out), facing(PILE.angle) + QUARTER)
  // Six rows of thirteen logs. Odd rows shift by 0.11, about half the 0.23 between neighbours, so
  // that each lies over the hollows of the row below.
  for (let row = 0; row < 6; row++)
    for (let k = 0; k < 13; k++) stackLog(site, pile, -1.45 + 0.23 * k + 0.11 * (row % 2), 0.1 + 0.2 * row)
  for (const side of SIDES) pile.place(upright(0.05, 0.06, 1.5, 6), site.mats.bark, [1.6 * side, 0])
  pile.block(3.3, 1.2)
  addChoppingBlock(site, pile.ground(1.2, -1.4))
}

/**
 * Draws the log's measures, its bark and the tints of its two ends from the site's generator.
 * Adding or dropping a draw changes each log that follows, and the parts built after the pile.
 */
function stackLog({ R, mats }: Site, pile: Stand, a: number, y: number): void {
  const [size, length, b] = [0.09 + 0.03 * R(), 0.95 + 0.1 * R(), jitter(R, 0.06)]
  const radius = size * (0.9 + 0.2 * R())
  pile.place(
    sleeve(radius, radius, length, 7).rotateX(QUARTER).translate(0, y, 0),
    R() < 0.5 ? mats.bark : mats.deadBark,
    [a, b],
    { y1: 1.3, dark: 0.45 },
  )
  // Both discs are built at the front end; a half turn about the vertical axis carries the first
  // to the back and makes it face outwards.
  for (const turn of [Math.PI, 0]) {
    const end = new CircleGeometry(0.96 * radius, 7)
      .rotateZ(3 * R())
      .translate(0, y, length / 2)
      .rotateY(turn)
    pile.place(end, mats.wood, [a, b], { tint: [0.8 + 0.3 * R(), 0.75 + 0.25 * R(), 0.7 + 0.2 * R()] })
  }
}

/**
 * Haft and blade share the tilt of −0.9 and the yaw of 0.4, so they must change together. The
 * haft's lower end comes out at a height of about 0.5, on top of the block. The chips are each set
 * on the terrain where they fall.
 */
function addChoppingBlock(site: Site, foot: Vector3): void {
  const { R, mats } = site
  site.place(upright(0.34, 0.38, 0.5, 8), mats.bark, foot, 3 * R())
  site.place(flatDisc(0.33, 8).translate(0, 0.505, 0), mats.wood, foot)
  site.place(
    new CylinderGeometry(0.02, 0.025, 0.8, 5).rotateZ(-0.9).translate(0.28, 0.75, 0),
    mats.deadBark,
    foot,
    0.4,
  )
  site.place(boxAt(0.06, 0.16, 0.02).rotateZ(-0.9).translate(0, 0.53, 0), mats.blade, foot, 0.4)
  for (let k = 0; k < 7; k++)
    site.place(
      pin('x', 0.07, 0.45, 0, 0, 0, 3),
      mats.wood,
      site.ground(foot.x + jitter(R, 1.6), foot.z + jitter(R, 1.6), 0.05),
      3 * R(),
    )
  site.world.obstacles.circle(foot.x, foot.z, 0.38)
}
