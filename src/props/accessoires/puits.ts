// A stone well under a shingle roof, with its windlass, its rope and its bucket on the coping.

import {
  type BufferGeometry,
  CircleGeometry,
  CylinderGeometry,
  Float32BufferAttribute,
  type Group,
  type Material,
  Vector3,
} from 'three'
import { lerp, TAU } from '../../shared/maths'
import { type Generator, rng, uniform } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import { barkTex } from '../../world/textures/textures'
import type { Triple } from '../../world/types'
import { displaceVertices, fieldStoneTex } from '../final'
import { geodesicSphere, triangleSoup } from '../vegetation/formes'
import {
  Assembly,
  around,
  boardBetween,
  curveTube,
  hoop,
  pin,
  QUARTER,
  ribbed,
  SIDES,
  taperBetween,
  tintPart,
} from './formes'
import { accColor, accGlow, accMoss, accRope, accTextured, rustedIron, weatheredTex } from './matieres'

/**
 * Builds the well from the ground up into one Assembly and merges it by material. Shapes and tints
 * draw on one seeded random stream that is handed from step to step, so the order of the calls,
 * and of the draws inside them, decides how the well looks. `ringStone` makes the curved blocks of
 * both wall and coping. The measures below are shared between steps, so that wall, posts, rope and
 * bucket meet.
 */
const SHAFT = 0.56
/**
 * The joints between the three courses; course k fills the space from entry k to entry k + 1. The
 * last entry is also where the coping starts.
 */
const COURSES = [0, 0.27, 0.53, 0.78]
const COPING = 0.88
/**
 * Outside the coping, which ends at 0.91: the posts are 0.15 wide, so their inner faces stand at
 * 0.945.
 */
const POSTS = 1.02
const WINDLASS = 1.42
/** The roof: where its shingles begin, and how far they rise to the ridge. */
const EAVES = { y: 2.07, z: 0.8, rise: 0.52 }
/**
 * √(0.12² + 0.7²) ≈ 0.71 from the middle, halfway between the coping's edges at 0.51 and 0.91.
 */
const BUCKET = { x: 0.12, z: -0.7 }

const stone = () => accTextured('final:pierre:puits', fieldStoneTex, { roughness: 0.95 })
const planks = (name: string, seed: number, roughness = 0.95) =>
  accTextured(`final:wood:${name}`, () => weatheredTex(seed), { roughness })
const beams = () => planks('poutre-puits', 1351)
const disc = (radius: number, segments: number) => new CircleGeometry(radius, segments).rotateX(-QUARTER)

export function buildWell(): Group {
  const well = new Assembly(400)
  const random = rng(81)
  // An open cylinder inside the thickness of the wall, so that mortar shows between the stones and
  // not the daylight behind them.
  const core = new CylinderGeometry(0.83, 0.84, 0.78, 20, 1, true).translate(0, 0.39, 0)
  well.add(core, accColor('mortier', '#7a7264', { roughness: 1 }), { y1: 1 })
  for (let course = 0; course < 3; course++) layCourse(well, random, course)
  coping(well, random)
  shaft(well)
  paving(well, random)
  timbers(well)
  shingles(well, random, planks('bardeaux', 1371))
  windlass(well)
  bucket(well)
  return well.finish('puits', { r: 1 })
}

/** A stone of a ring: flat inside, bulging outside. */
function ringStone(
  random: Generator,
  inner: number,
  outer: number,
  a0: number,
  a1: number,
  y0: number,
  y1: number,
  steps = 4,
): BufferGeometry {
  const middle = (y0 + y1) / 2 + (random() - 0.5) * 0.04
  const positions: number[] = []
  const uvs: number[] = []
  const index: number[] = []
  // Must equal the number of points in `section`, since the index is reckoned from it.
  const corners = 7
  for (let i = 0; i <= steps; i++) {
    const angle = lerp(a0, a1, i / steps)
    // The two ends are drawn in by 0.012 and hardly bulge, which rounds the stone off towards its
    // joints. Only the sections between them draw a random bulge.
    const [inset, bulge] = i === 0 || i === steps ? [0.012, 0.004] : [0, 0.012 + 0.012 * random()]
    const [out, back] = [outer - inset, inner + inset]
    // biome-ignore format: (radius, height) round the stone
    const section = [
      [out, y0 + 0.008], [out + 0.6 * bulge, y0 + 0.04], [out + bulge, middle], [out + 0.6 * bulge, y1 - 0.04],
      [out, y1 - 0.008], [back, y1 - 0.008], [back, y0 + 0.008],
    ]
    section.forEach(([r, h], j) => {
      const [radius, y] = [r + (random() - 0.5) * 0.016, h + (random() - 0.5) * 0.008]
      positions.push(...around(angle, radius, y))
      uvs.push(0.8 * angle + 1.5 * (radius - inner), 2 * y + 1.5 * (radius - inner))
      // The modulo joins the last corner to the first and so closes the section.
      const [a, b] = [i * corners + j, i * corners + ((j + 1) % corners)]
      if (i < steps) index.push(a, b, a + corners, b, b + corners, a + corners)
    })
  }
  const last = steps * corners
  // Closes both ends with a fan of five triangles from corner 0. The second fan runs the other way
  // round, so that it too faces outwards.
  for (let j = 1; j + 1 < corners; j++) index.push(0, j + 1, j, last, last + j, last + j + 1)
  return triangleSoup(positions).setAttribute('uv', new Float32BufferAttribute(uvs, 2)).setIndex(index)
}

function layCourse(well: Assembly, random: Generator, course: number): void {
  // Each course starts further round, so that the joints are less likely to stand above one
  // another.
  const start = 0.5 * random() + 0.31 * course
  for (let angle = start; start + TAU - angle >= 0.05; ) {
    // The last stone is cut to what is left of the turn: with 0.3 rad to go it gets 0.3 at most. A
    // rest below 0.05 stays open as a wider joint.
    const span = Math.min(start + TAU - angle, 0.48 + 0.32 * random())
    const block = ringStone(
      random,
      SHAFT,
      0.86,
      angle + 0.014,
      angle + span - 0.014,
      COURSES[course],
      COURSES[course + 1],
    )
    const bright = uniform(random, 0.9, 1.35)
    const tint: Triple = [bright * uniform(random, 0.95, 1.05), bright, bright * uniform(random, 0.92, 1.02)]
    // Squared, so that most stones stay fairly dry and only a few turn really green.
    const damp = random() ** 2
    const seed = 300 + 20 * course + Math.round(10 * angle)
    tintPart(well.add(block, stone(), { seed, y1: 0.9, dark: 0.68, tint }), (p, n) => {
      const dim = 0.25 + 0.5 * (1 - p.y / 0.8)
      // True for faces that look clearly towards the axis. They leave here, so no moss is reckoned
      // for the inside of the shaft.
      if (n.x * p.x + n.z * p.z < -0.3 * Math.hypot(p.x, p.z)) return [dim, dim, 1.05 * dim]
      // Moss fades out at a height of 0.45, and faces that look up get a little anywhere. With
      // damp at 1, an upright face at the ground has 0.7, which gives factors of 0.79, 0.965 and
      // 0.65.
      const green = 0.7 * damp * Math.max(0, 1 - p.y / 0.45) + (n.y > 0.5 ? 0.2 : 0)
      return [1 - 0.3 * green, 1 - 0.05 * green, 1 - 0.5 * green]
    })
    angle += span
  }
}

function coping(well: Assembly, random: Generator): void {
  for (let k = 0; k < 7; k++) {
    const angle = 0.2 + (k * TAU) / 7
    // The slabs stand out 0.05 beyond the wall on both sides, 0.51 against 0.56 and 0.91 against
    // 0.86.
    const slab = ringStone(random, 0.51, 0.91, angle + 0.008, angle + TAU / 7 - 0.008, COURSES[3], COPING)
    tintPart(well.add(slab, stone(), { seed: 360 + k, y1: 1, dark: 0.75 }), (_, n) =>
      n.y > 0.6 ? [1.12, 1.1, 1.06] : [0.92, 0.95, 0.85],
    )
  }
}

function shaft(well: Assembly): void {
  // Mirrored to turn its triangles round, so that it is seen from the inside. It lies just behind
  // the stones and shows through their joints.
  const lining = new CylinderGeometry(0.565, 0.565, 0.8, 16, 1, true).scale(-1, 1, 1).translate(0, 0.42, 0)
  well.add(lining, stone(), { dark: 0.05, y1: 1.4, tint: [0.45, 0.45, 0.45] })
  // The water lies slightly above the ground, so the well needs no hole in it. The reflection is
  // 0.005 higher still, to keep the two from flickering.
  well.raw(disc(SHAFT, 16).translate(0, 0.06, 0), accGlow('fond-puits', '#05070a'))
  well.raw(disc(0.12, 8).scale(1.6, 1, 1).translate(0.1, 0.065, -0.12), accGlow('reflet-puits', '#1a2228'))
}

function paving(well: Assembly, random: Generator): void {
  for (let k = 0; k < 14; k++) {
    const [angle, distance] = [(TAU * k) / 14 + 0.1 * random(), uniform(random, 1.11, 1.23)]
    // Minus the angle turns the flag's x side outwards from the well, give or take 0.15 rad.
    const flag = boxAt(uniform(random, 0.3, 0.42), 0.05, uniform(random, 0.26, 0.36))
      .rotateY(uniform(random, -0.15, 0.15) - angle)
      .translate(...around(angle, distance, 0.015))
    // The answer is not used: this relies on `displaceVertices` changing the geometry that it is
    // given.
    displaceVertices(flag, v => v.setY(v.y + uniform(random, -0.006, 0.006)))
    well.add(flag, stone(), { dark: 0.85, y1: 0.5 })
  }
  for (let k = 0; k < 16; k++) {
    const tuft = geodesicSphere(uniform(random, 0.03, 0.07), 0).scale(1.6, 0.5, 1.2)
    well.add(
      tuft.translate(...around(TAU * random(), uniform(random, 0.88, 0.96), uniform(random, 0.02, 0.07))),
      accMoss(),
    )
  }
}

function timbers(well: Assembly): void {
  const wood = beams()
  const [frame, roof] = [{ y1: 2.6 }, { y1: 2.8 }]
  for (const x of [-POSTS, POSTS]) {
    well.add(boxAt(0.26, 0.16, 0.26, x, 0.08), stone(), frame)
    // From 0.16, the top of the footing, up to 2.46, where the ridge beam rests on it.
    well.add(boxAt(0.15, 2.3, 0.15, x, 1.31), wood, { ...frame, uv: [1, 3] })
    well.add(boxAt(0.11, 0.13, 1.42, x, 2), wood, { ...frame, uv: [2, 1] })
    for (const side of SIDES) {
      well.add(boardBetween([x, 1.62, 0], [x, 1.94, side * 0.42], 0.08, 0.08), wood, frame)
      // Longer than the beam is wide, 0.16 against 0.11, so that both ends of the bolt stick out.
      well.add(pin('x', 0.012, 0.16, x, 2, side * 0.3), rustedIron(), frame)
    }
  }
  well.add(boxAt(2.42, 0.13, 0.13, 0, 2.525), wood, { ...roof, uv: [3, 1] })
  for (const side of SIDES) {
    well.add(boxAt(2.42, 0.08, 0.1, 0, 2.105, side * 0.64), wood, roof)
    // The rafters repeat the measures of EAVES as plain numbers, 2.07 + 0.52 = 2.59. Change both,
    // or the shingles leave their rafters.
    for (const x of [-1.18, -0.6, 0, 0.6, 1.18])
      well.add(boardBetween([x, 2.07, side * 0.8], [x, 2.59, 0], 0.07, 0.09), wood, roof)
  }
}

function shingles(well: Assembly, random: Generator, wood: Material): void {
  const slope = Math.hypot(EAVES.rise, EAVES.z)
  const pitch = Math.atan2(EAVES.rise, EAVES.z)
  // A seventh of the slope, about 0.136, plus 0.09 that slips under the next row.
  const length = slope / 7 + 0.09
  for (const side of SIDES) {
    // `up` runs along the slope to the ridge and `out` stands square to it, away from the roof.
    const up = new Vector3(0, Math.sin(pitch), -side * Math.cos(pitch))
    const out = new Vector3(0, Math.cos(pitch), side * Math.sin(pitch))
    for (let row = 0; row < 7; row++) {
      for (let x = -1.32 + 0.08 * random(); x < 1.3; ) {
        const width = uniform(random, 0.14, 0.24)
        // The box starts at its own foot, so that the tilt turns it about its lower edge. The
        // small random tilt helps to keep overlapping shingles out of one plane.
        const shingle = boxAt(length, 0.015, width - 0.01, length / 2).rotateZ(
          pitch + uniform(random, -0.025, 0.025),
        )
        // Rafters reach 0.045 out from their middle line and a shingle is 0.0075 thick on either
        // side of its own. At 0.057 it just clears the wood, even with the random 0.004 taken off.
        const foot = new Vector3(x + width / 2, EAVES.y, side * EAVES.z)
          .addScaledVector(up, (slope * row) / 7)
          .addScaledVector(out, 0.057 + uniform(random, -0.004, 0.004))
        const [bright, green] = [uniform(random, 0.72, 1.12), random() < 0.25 ? 0.12 : 0]
        const tint: Triple = [bright * (1 - green), bright * (1 + 0.3 * green), bright * (1 - 1.5 * green)]
        well.add(shingle.rotateY(side * QUARTER).translate(...foot.toArray()), wood, {
          y1: 2.8,
          dark: 0.7,
          uv: [1.5, 0.6],
          tint,
        })
        x += width
      }
    }
  }
  well.add(boardBetween([-1.34, 2.67, 0], [1.34, 2.67, 0], 0.16, 0.035), wood, { y1: 2.8 })
}

function windlass(well: Assembly): void {
  well.add(
    pin('x', 0.085, 2.26, 0, WINDLASS, 0, 8),
    accTextured('final:wood:rondin-puits', () => barkTex('mort')),
  )
  // Down from the axle, then outwards. The wooden grip sits on the second piece, at the same
  // height and depth.
  const crank = [
    taperBetween([1.15, WINDLASS, 0], [1.15, 1.1, -0.06], 0.016),
    taperBetween([1.15, 1.1, -0.06], [1.32, 1.1, -0.06], 0.014),
  ]
  well.addAll(rustedIron(), {}, ...SIDES.map(side => pin('x', 0.025, 0.08, side * 1.12, WINDLASS)), ...crank)
  well.add(pin('x', 0.024, 0.13, 1.25, 1.1, -0.06), beams())

  // 21 turns: across the log, and back over themselves
  const coil = Array.from({ length: 221 }, (_, k): Triple => {
    const t = k / 220
    // The first layer lies on the log: its radius of 0.085 plus half the rope, 0.0125, is about
    // 0.098. The second lies a rope's thickness further out and runs back from x = 0.26, where the
    // first one ends.
    const [x, radius] =
      t <= 0.55 ? [lerp(-0.3, 0.26, t / 0.55), 0.098] : [lerp(0.26, -0.14, (t - 0.55) / 0.45), 0.124]
    return [x, WINDLASS + radius * Math.cos(21 * TAU * t), radius * Math.sin(21 * TAU * t)]
  })
  const end: Triple[] = [
    [0.3, 1.322, 0],
    [0.26, 1.12, -0.12],
    [0.18, 1.2, -0.45],
    [0.12, 1.12, -0.66],
  ]
  // 280 stations give about 13 for each turn of the coil. Left out, the count would be three for
  // each point, 663 in all.
  well.addAll(accRope(1), {}, curveTube(coil, 0.0125, 4, 280), curveTube(end, 0.011, 4, 16))
}

function bucket(well: Assembly): void {
  const { x, z } = BUCKET
  // The ribs are made before the shift, because `ribbed` measures its angles about the vertical
  // through the origin. Half the height of 0.27 then sets the bucket on the coping.
  const staved = (shape: BufferGeometry) =>
    ribbed(shape, angle => 1 + 0.03 * Math.abs(Math.sin(7 * angle))).translate(x, COPING + 0.135, z)
  const staves = (brim = 0.15) => new CylinderGeometry(brim, 0.125, 0.27, 14, 1, true)
  // open, with an inside that meets the brim: a lid would hide the water
  const inside = staves(0.15 / 0.92).scale(-0.92, 1, 0.92)
  well.addAll(planks('seau', 1381, 0.9), { y1: 1.3 }, staved(staves()), staved(inside))
  well.raw(disc(0.137, 14).translate(x, 1.12, z), accGlow('eau-seau', '#0c1012'))
  // Half a circle from one side of the brim to the other. Its radius of 0.155 leaves the ends just
  // outside the brim.
  const bail = Array.from({ length: 11 }, (_, k): Triple => {
    const angle = (k / 10) * Math.PI
    return [x + 0.155 * Math.cos(angle), 1.13 + 0.14 * Math.sin(angle), z]
  })
  // Each hoop widens with the staves and keeps about 0.005 outside them, enough to clear their
  // bulges of 3%.
  const hoops = [0.05, 0.22].map(h => hoop(0.13 + 0.09 * h, 0.008, COPING + h, 3, 14).translate(x, 0, z))
  well.addAll(rustedIron(), {}, ...hoops, curveTube(bail, 0.006, 4))
}
