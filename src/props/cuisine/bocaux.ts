// The pantry's shelf of preserves. In its second state jars are missing, and one has burst and run to the floor.

import { CylinderGeometry, type Group, type Material, PlaneGeometry, type Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { pick, rng } from '../../shared/random'
import { SIDES } from '../assises/formes'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
} from '../meubles/kit'
import {
  addJar,
  addJarLabel,
  bitsMaterial,
  jarGlassMaterial,
  PRESERVES,
  type Preserve,
  type Specimen,
  zincMaterial,
} from './bocal'
import { ball, lobedDisc, loftedTube, partialLathe, type Route } from './formes'
import { addBlock, poseMatrix, addSmoothPart as smooth } from './kit'
import { kitchenGlossMaterial, kitchenMaterial, oakMaterial } from './matieres'

/**
 * Builds the shelf unit with its back on z = 0 and its open front towards −z, then fills it from
 * left to right with randomly sized jars, crocks on the top board. A non-zero variant leaves gaps
 * and adds syrup on two boards and the floor, with broken glass beside it. The spill's coordinates
 * are tied to the boards' heights, and its random draws come after the shelves are filled, so they
 * do not alter the filling. A last shift along z moves everything added so far.
 */
const { cos, PI, sin } = Math

/** For each variant, by shelf: what the third jar holds. */
const SPECIMENS: Record<number, Specimen>[] = [{ 1: 'œil', 3: 'doigts' }, { 2: 'fœtus' }]
/**
 * Undersides of the boards, which are 0.025 thick, so jars stand at 0.125, 0.525 and so on. The
 * puddles at 0.1265 and 0.5265 lie 1.5 mm above the first two boards and must follow them.
 */
const SHELVES = [0.1, 0.5, 0.9, 1.3, 1.7]
/** The first labels are those of preserves; the crocks bear the rest. */
const PRESERVE_LABELS = 13

// biome-ignore format: profiles
const PROFILES = {
  burstOnShelf: [[0.001, 0], [0.042, 0.002], [0.045, 0.012], [0.045, 0.1], [0.036, 0.11], [0.035, 0.12]],
  burstOnFloor: [[0.001, 0], [0.045, 0.002], [0.05, 0.012], [0.05, 0.07]],
  lid: [[0.001, 0.004], [0.034, 0], [0.036, 0.02], [0.034, 0.024], [0.001, 0.026]],
} as const
// biome-ignore format: a route
const RUN: Route = [[0.205, 0.5, -0.303], [0.2, 0.33, -0.304], [0.195, 0.14, -0.303], [0.195, 0.127, -0.296]]

/** Its back lies on z = 0. */
export function buildJarShelf(variant: number): Group {
  const [b, oak] = [furnitureBuilder(9200 + variant, 2.1), oakMaterial()]
  for (const s of SIDES) addBlock(b, 0.04, 2.05, 0.3, 0.008, 0.68 * s, 0, -0.15, oak, { uv: [1, 5] })
  addBlock(b, 1.4, 2.05, 0.015, 0.004, 0, 0, -0.008, oak, { uv: [4, 5] })
  addBlock(b, 1.44, 0.05, 0.33, 0.01, 0, 2.05, -0.15, oak)
  // At 1.32 wide the boards fit exactly between the uprights, whose inner faces are at ±0.66.
  for (const y of SHELVES) addBlock(b, 1.32, 0.025, 0.3, 0.006, 0, y, -0.15, oak)
  fillShelves(b, variant)
  if (variant) {
    const syrup = kitchenGlossMaterial('sirop', '#6a3208', { opacity: 0.86, rough: 0.03, env: 0.9 })
    addShelfSpill(b, syrup)
    addFloorSpill(b, syrup)
    addWreckage(b)
  }
  // its collider has its middle where the item stands
  for (const { geo } of b.parts) geo.translate(0, 0, 0.15)
  // The shift must follow the last added part, or that part would stay 0.15 behind. It leaves the
  // uprights between z = −0.15 and 0.15.
  return finishFurniture(b, 'étagère à bocaux', { box: [1.4, 0.35] })
}

function fillShelves(b: FurnitureBuilder, variant: number): void {
  const [{ R }, preserves] = [b, Object.keys(PRESERVES) as Preserve[]]
  // Counts jars placed, for their labels. Steps of 5 modulo 13 give 0, 5, 10, 2, 7 and so on; as 5
  // and 13 share no factor, 13 jars pass before a label repeats.
  let jars = 0
  for (const [shelf, under] of SHELVES.entries()) {
    // x is the left edge of the next place, and place counts gaps as well as jars.
    for (let x = -0.6, place = 0; x < 0.6; place++) {
      const [y, r, h] = [under + 0.025, 0.04 + 0.035 * R(), 0.1 + 0.15 * R()]
      // Stops 2 cm short of the upright's face. At x = 0.5 a radius of 0.075 would reach 0.65, so
      // the row ends there, without trying a smaller jar.
      if (x + 2 * r > 0.64) break
      // Variant 0 stops at the first test and draws no number, so the two variants consume the
      // generator differently.
      const gap = variant > 0 && R() < 0.4
      const z = -0.15 + (R() - 0.5) * 0.08
      // A gap in the third place takes its specimen away with the jar.
      const specimen = place === 2 ? SPECIMENS[variant][shelf] : undefined
      if (!gap && shelf === SHELVES.length - 1) addShelfCrock(b, x + r, y, r, h, place)
      else if (!gap) {
        // Drawn even when a specimen forces the brine, so the choice of contents does not disturb
        // the sequence.
        const drawn = pick(R, preserves)
        // a specimen floats in what one can see through
        addJar(b, x + r, y, z, r, h, specimen ? 'saumure' : drawn, (5 * jars++) % PRESERVE_LABELS, specimen)
      }
      // Gaps advance too, leaving a hole as wide as the missing jar.
      x += 2 * r + 0.02 + 0.03 * R()
    }
  }
}

function addShelfCrock(b: FurnitureBuilder, x: number, y: number, r: number, h: number, place: number): void {
  // biome-ignore format: a profile
  const crock = lathe([[0.001, 0], [1.1 * r, 0.005], [1.25 * r, 0.5 * h], [0.9 * r, h], [0.7 * r, h + 0.02], [0.001, h + 0.02]])
  smooth(b, crock.translate(x, y, -0.17), kitchenMaterial('grès', '#6a5a48', { roughness: 0.55 }))
  // Even places get a label, taken from 13 to 15: place 0 takes 15, place 2 takes 13, place 4
  // takes 14.
  if (place % 2 === 0) addJarLabel(b, x, y + 0.45 * h, -0.17, 1.22 * r, 0.3 * h, 15 - (place % 3), 0, 1.2)
}

function addShelfSpill(b: FurnitureBuilder, syrup: Material): void {
  const burst = partialLathe(PROFILES.burstOnShelf, 8, 0, 0.8 * TAU)
  // The quarter turn lays the jar on its side; 0.57 is the board's top at 0.525 plus the jar's
  // radius of 0.045.
  smooth(b, burst.applyMatrix4(poseMatrix(0.28, 0.57, -0.17, 0.4, 0, PI / 2)), jarGlassMaterial())
  // Flattens a puddle against the board's front edge. The upper one would otherwise reach about
  // −0.326 and hang in the air beyond −0.3.
  const upTo = (edge: number) => (p: Vector3) => p.setZ(Math.max(p.z, edge))
  const upper = lobedDisc(0.14, 9211, { n: 22, rough: 0.5, sx: 1.3, sz: 0.9 }).translate(0.22, 0.5265, -0.2)
  smooth(b, displaceVertices(upper, upTo(-0.3)), syrup)
  const lower = lobedDisc(0.09, 9214, { n: 18, rough: 0.5 }).translate(0.18, 0.1265, -0.25)
  smooth(b, displaceVertices(lower, upTo(-0.3)), syrup)
  addDrips(b, 0.2, 0.5265, -0.3, 5, 9212, syrup, 0.07)
  addDrips(b, 0.18, 0.125, -0.3, 4, 9213, syrup)
  // The thread of syrup links the two boards, thinning from 2.5 mm to 1.5 mm.
  smooth(
    b,
    loftedTube(RUN, t => 0.0025 * (1 - 0.4 * t), { n: 4, rad: 4 }),
    syrup,
  )
}

function addDrips(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  count: number,
  seed: number,
  mat: Material,
  longest = 0.05,
): void {
  // Its own seeded generator keeps the drips independent of the builder's draws.
  const g = rng(seed)
  for (let k = 0; k < count; k++) {
    // Lengths run from 0.4 to 1.4 times longest, so 0.07 gives 0.028 to 0.098.
    const [at, length, w] = [x + (g() - 0.5) * 0.12, longest * (0.4 + g()), 0.006 + 0.008 * g()]
    smooth(b, new PlaneGeometry(w, length, 1, 2).rotateY(PI).translate(at, y - length / 2, z - 0.0015), mat)
    // The bead's half-height is 1.26 w and its centre lies 0.6 w below the strip, so it overlaps
    // the strip's end.
    smooth(b, ball(0.7 * w, at, y - length - 0.6 * w, z - 0.002, [1, 1.8, 0.8]), mat)
  }
}

function addFloorSpill(b: FurnitureBuilder, syrup: Material): void {
  smooth(
    b,
    lobedDisc(0.36, 9215, { n: 36, rough: 0.6, sx: 1.35, sz: 0.75, lobes: 4 }).translate(0.15, 0.003, -0.58),
    syrup,
  )
  smooth(
    b,
    lobedDisc(0.3, 9216, { n: 30, rough: 0.5, sx: 1.3, sz: 0.65, lobes: 4 }).translate(0.15, 0.0045, -0.57),
    syrup,
  )
  for (let k = 0; k < 9; k++) {
    // Splashes scatter over an ellipse, wide in x and narrow in z: out = 0.5 at angle 0 lands at x
    // = 0.8.
    const [a, out] = [TAU * b.R(), 0.42 + 0.25 * b.R()]
    const splash = lobedDisc(0.01 + 0.025 * b.R(), 9220 + k, { n: 10, rough: 0.6 })
    smooth(b, splash.translate(0.15 + 1.3 * out * cos(a), 0.003, -0.58 + 0.6 * out * sin(a)), syrup)
  }
}

/** Glass, apricots and the lid; and two jars that somebody set down. */
function addWreckage(b: FurnitureBuilder): void {
  const [{ R }, glass] = [b, jarGlassMaterial()]
  const burst = partialLathe(PROFILES.burstOnFloor, 8, 0, 0.55 * TAU)
  smooth(b, burst.applyMatrix4(poseMatrix(0.32, 0.045, -0.62, 2.2, 0, PI / 2)), glass)
  for (let k = 0; k < 12; k++) {
    const start = TAU * R()
    const shard = new CylinderGeometry(0.05, 0.05, 0.02 + 0.04 * R(), 3, 1, true, start, 0.4 + 0.5 * R())
    shard.rotateX(3 * R()).rotateY(3 * R())
    // Must follow the rotations, because the lowest point depends on how the shard is turned. With
    // a lowest y of −0.03 the lift is 0.034, which leaves the shard resting at 0.004.
    shard.computeBoundingBox()
    const lying = 0.004 - shard.boundingBox!.min.y
    smooth(b, shard.translate((R() - 0.3) * 0.8, lying, -0.45 - 0.4 * R()), glass)
  }
  const apricot = bitsMaterial('abricots', PRESERVES.abricots.bits[0])
  for (let k = 0; k < 6; k++)
    smooth(b, ball(0.02, 0.05 + 0.4 * R(), 0.016, -0.5 - 0.2 * R(), [1, 0.85, 1]), apricot)
  b.add(lathe(PROFILES.lid).rotateX(1.4).translate(-0.12, 0.034, -0.78), zincMaterial())
  // Placed before the final shift, so z = −0.4 ends up at −0.25; the two jars turn their labels
  // opposite ways.
  addJar(b, -0.48, 0, -0.4, 0.055, 0.2, 'cornichons', 0, undefined, 0.3)
  addJar(b, -0.36, 0, -0.5, 0.05, 0.16, 'confiture', 9, undefined, -0.2)
}
