// The ritual fire pit without its flames: a ring of sooty stones, ash, charred logs and a bed of embers.
import {
  CircleGeometry,
  CylinderGeometry,
  type Group,
  type Material,
  SphereGeometry,
  type Texture,
} from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, rng, uniform } from '../../shared/random'
import { fbm, makeTexture } from '../../world/textures/tex'
import type { ModelInfo, Triple } from '../../world/types'
import { displaceVertices, fieldStoneTex } from '../final'
import { geodesicSphere } from '../vegetation/formes'
import { Assembly, around, pin, QUARTER, ribbed, stoneLump, tintPart } from './formes'
import { accColor, accGlow, accTextured, accWood, grey } from './matieres'

/**
 * Lays a fire pit into one Assembly: a ring of stones, then ash, logs and embers, merged by
 * material at the end. One seeded random stream runs through these steps in that order, so an
 * extra draw early on moves what comes later. Stones and leaning logs are shaded first and then
 * blackened by `tintPart`, according to where a face looks or how high it lies. The embers skip
 * shading, as they glow by themselves.
 */
const RING = 1.15
const ASH = 1.1
/**
 * One object for every pit: `finish` stores it by reference, so a change made through one group
 * would show in the others.
 */
const INFO: ModelInfo = {
  r: 1.3,
  fire: { y: 0.1, r: 0.7, h: 2.4 },
  light: { y: 1.2, z: 0, color: '#ff8a40', power: 3, kind: 'feu' },
}

export function buildFirePit(): Group {
  const pit = new Assembly(1300)
  const random = rng(441)
  const stone = accTextured('final:pierre:foyer', fieldStoneTex, { color: '#c4beb2', roughness: 0.95 })
  // A stone takes up about twice its size along the ring: 0.2 gives 0.4 / 1.15 ≈ 0.35 rad, before
  // the random factor. The walk stops 0.25 rad short of the full turn, to keep the last stone from
  // running far into the first.
  for (let angle = 0; angle < TAU - 0.25; )
    angle += ((2 * hearthStone(pit, random, stone, angle)) / RING) * uniform(random, 0.85, 1.05)
  ashes(pit, random)
  logs(pit, random)
  embers(pit, random)
  return pit.finish('feu rituel', INFO)
}

/** Black towards the fire and on top. Answers its size. */
function hearthStone(pit: Assembly, random: Generator, stone: Material, angle: number): number {
  const [size, distance] = [uniform(random, 0.15, 0.28), RING + uniform(random, -0.06, 0.06)]
  // Half of the stones are split rock with five to seven flat cuts, the others are rounder and
  // lumpier.
  const shape = random() < 0.5 ? { cuts: 5 + Math.floor(3 * random()), lumpy: 0.5 } : { cuts: 2, lumpy: 1.2 }
  const lump = stoneLump(random, size, { ...shape, flat: uniform(random, 0.5, 0.85) })
    .rotateY(TAU * random())
    .translate(...around(angle, distance, 0.3 * size))
  const bright = uniform(random, 0.85, 1.25)
  const tint: Triple = [bright, bright * uniform(random, 0.97, 1.03), bright * uniform(random, 0.92, 1)]
  // The seed comes from the angle, but `add` still uses up one of its running seeds.
  tintPart(
    pit.add(lump, stone, { seed: 900 + Math.round(50 * angle), dark: 0.72, y1: 0.45, tint }),
    (_, n) => {
      // How far the face looks towards the middle, from 0 to 1. The clamp is needed: a negative
      // number to the power 0.7 would be NaN.
      const facing = Math.max(0, -n.x * Math.cos(angle) - n.z * Math.sin(angle) - 0.15) / 0.85
      // An upright face square to the fire gets 0.9, which leaves factors of 0.1, 0.118 and 0.145.
      // A level top gets only 0.3 × 0.6 = 0.18.
      const soot = Math.min(0.9, 0.9 * facing ** 0.7 + 0.3 * Math.max(0, n.y - 0.4))
      return [1 - soot, 1 - 0.98 * soot, 1 - 0.95 * soot]
    },
  )
  if (random() < 0.3) {
    const small = size * uniform(random, 0.45, 0.65)
    const rider = stoneLump(random, small).translate(
      ...around(angle, distance * uniform(random, 0.95, 1.05), 0.55 * size + 0.3 * small),
    )
    tintPart(pit.add(rider, stone, { dark: 0.5, y1: 0.6 }), (_, n) => grey(1 - 0.6 * Math.max(0, n.y)))
  }
  return size
}

function ashes(pit: Assembly, random: Generator): void {
  const ash = accTextured('final:acc:cendres', ashTex, { roughness: 1 })
  // The ash rises from 0.015 at its rim to 0.045 in the middle. The ragged edge comes afterwards
  // and moves points only sideways, so these heights stay.
  const dome = displaceVertices(new CircleGeometry(ASH, 24).rotateX(-QUARTER), v =>
    v.setY(0.015 + 0.03 * (1 - v.length() / ASH)),
  )
  pit.add(
    ribbed(dome, angle => 1 + 0.08 * Math.sin(5 * angle) + 0.05 * Math.sin(11 * angle)),
    ash,
    { dark: 0.9, y1: 0.2 },
  )
  for (let i = 0; i < 10; i++) {
    // Only the upper half of a sphere, so its flat side lies on the ground at height 0.
    const drift = new SphereGeometry(uniform(random, 0.1, 0.18), 6, 3, 0, TAU, 0, QUARTER).scale(1.2, 0.35, 1)
    pit.add(drift.translate(...around(TAU * random(), RING + uniform(random, -0.125, 0.125), 0)), ash, {
      dark: 0.9,
      y1: 0.2,
    })
  }
  for (let i = 0; i < 16; i++) {
    const coal = stoneLump(random, uniform(random, 0.03, 0.06), { flat: 0.6 })
    pit.add(
      coal.translate(...around(TAU * random(), uniform(random, 0.3, 1.1), 0.03)),
      accColor('charbon', '#141210', { roughness: 0.9 }),
    )
  }
}

function logs(pit: Assembly, random: Generator): void {
  for (let k = 0; k < 9; k++) {
    const angle = (TAU * k) / 9
    // Lifted by half its length first, so that it leans about its thicker lower end and not about
    // its middle.
    const log = new CylinderGeometry(0.07, 0.09, 1.7, 6).translate(0, 0.85, 0).rotateX(0.55).rotateY(angle)
    tintPart(
      pit.add(log.translate(...around(angle, 0.45, 0.05)), accWood(), { dark: 0.25, y1: 1.6 }),
      ({ y }) => {
        // Strongest at the ground, where red keeps 0.235 and the others 0.15, and gone from a
        // height of 0.9 upwards.
        const char = 0.85 * Math.max(0, 1 - y / 0.9)
        return [1 - 0.9 * char, 1 - char, 1 - char]
      },
    )
  }
  for (let k = 0; k < 4; k++) {
    const angle = TAU * random()
    pit.add(
      pin('x', 0.1, 1.2)
        .rotateY(angle)
        .translate(...around(angle, 1.75, 0.1)),
      accWood(),
    )
  }
}

function embers(pit: Assembly, random: Generator): void {
  // Only 0.005 above the top of the ash: any lower and the middle of the bed would sink into it.
  const bed = new CircleGeometry(0.62, 14).rotateX(-QUARTER).translate(0, 0.05, 0)
  pit.raw(
    ribbed(bed, angle => 1 + 0.15 * Math.sin(4 * angle + 1) + 0.1 * Math.sin(9 * angle)),
    accGlow('braises', '#ff5a18'),
  )
  for (let i = 0; i < 18; i++) {
    const coal = geodesicSphere(uniform(random, 0.06, 0.11), 0)
    pit.raw(coal.translate(...around(TAU * random(), 0.7 * random(), 0.09)), accGlow('braise', '#ff8a30'))
  }
}

function ashTex(): Texture {
  return makeTexture('cendres', 32, () => {
    const flakes = fbm(1601, 10, 3)
    return (u, v) => {
      const value = 70 + 90 * flakes(u, v)
      return [value, 0.97 * value, 0.94 * value]
    }
  })
}
