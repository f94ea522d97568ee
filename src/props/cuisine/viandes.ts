// Meat, and what cuts it: a joint, a leg of game, a skinned rabbit, sausages, the cleaver.

import {
  CatmullRomCurve3,
  CircleGeometry,
  ConeGeometry,
  CylinderGeometry,
  type Material,
  Vector3,
} from 'three'
import { fract, lerp } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import { UP } from '../../shared/space'
import type { Triple } from '../../world/types'
import { axle, SIDES } from '../assises/formes'
import { type FurnitureBuilder, FURNITURE_MATERIALS as M } from '../meubles/kit'
import {
  ball,
  ellipseRing,
  facingDisc,
  lobedDisc,
  loftedTube,
  loftRings,
  type Route,
  softEdgeBox,
} from './formes'
import { addRingLoft, type PartGroup, SMOOTH, addSmoothPart as smooth } from './kit'
import {
  boneMaterial,
  cutFaceMaterial,
  driedBloodMaterial,
  fatMaterial,
  freshBloodMaterial,
  groundEdgeMaterial,
  kitchenBrassMaterial,
  kitchenMaterial,
  roundTexturedMaterial,
  steelMaterial,
} from './matieres'
import { fleshTexture, gameTexture, peltTexture, sausageTexture, skinnedTexture } from './textures-boucherie'

/**
 * Builds meat and a cleaver out of lofted rings, tubes, balls and thin discs, and puts each piece
 * with its material into the group or builder it is given. The tables at the top hold the
 * profiles, and small functions of the angle around a ring add muscles, lumps and fat to them. The
 * joint lies along +x from its cut face, while the venison, rabbit and sausages hang down along y.
 * Overlapping pieces hide their joins inside one another, so moving one usually means moving its
 * neighbour.
 */
const { cos, max, min, PI, round, sin } = Math

// biome-ignore format: x and radius
const JOINT = [[0, 0.07], [0.03, 0.084], [0.1, 0.093], [0.17, 0.082], [0.23, 0.062], [0.28, 0.042], [0.32, 0.03]]

// biome-ignore format: height, two radii, offset along z
const LIMBS = {
  haunch: [
    [-0.54, 0.08, 0.085, 0.03], [-0.5, 0.098, 0.105, 0.04], [-0.42, 0.108, 0.115, 0.05], [-0.33, 0.1, 0.11, 0.045],
    [-0.24, 0.08, 0.09, 0.032], [-0.15, 0.06, 0.068, 0.016], [-0.08, 0.042, 0.046, 0.008],
    [-0.02, 0.034, 0.037, 0.003], [0.04, 0.03, 0.032],
  ],
  shank: [[-0.035, 0.04, 0.041], [0, 0.037, 0.039], [0.08, 0.027, 0.03], [0.18, 0.024, 0.026], [0.26, 0.022, 0.024]],
  rabbitFoot: [[-0.012, 0.012, 0.011], [0.04, 0.012, 0.013], [0.1, 0.011, 0.016, -0.006], [0.135, 0.009, 0.012, -0.012]],
  rabbit: [
    [-0.48, 0.024, 0.026], [-0.44, 0.04, 0.05, -0.006], [-0.37, 0.048, 0.06, -0.01], [-0.3, 0.042, 0.05, -0.004],
    [-0.25, 0.034, 0.04], [-0.21, 0.038, 0.04], [-0.18, 0.03, 0.03],
  ],
}
// biome-ignore format: three muscles and a hollow, as angle and swell
const MUSCLES = [[1.3, 0.28], [2.3, 0.2], [0.2, 0.12], [-1.6, -0.16]]
/**
 * One entry per loop: its turn about the vertical in radians, its drop below the hook and its
 * width.
 */
const SAUSAGE_LOOPS = [
  { angle: -0.55, length: 0.42, width: 0.11 },
  { angle: 0.15, length: 0.55, width: 0.13 },
  { angle: 0.8, length: 0.36, width: 0.1 },
]

/**
 * The colour is part of the material's name, so the deer's and the rabbit's fur never go by the
 * same one.
 */
const pelt = (colour: string) => roundTexturedMaterial(`pelage:${colour}`, peltTexture(colour), 1)

/** From its cut face on the origin along +x to the shank bone. */
export function addMeatJoint(group: PartGroup, length = 0.36): void {
  // Ring e stands at e ninths of the length, for meat and fat alike, so both skins follow the same
  // profile. The two factors flatten or widen it, and shows tells where the surface stands at full
  // height.
  const ring = (e: number, up: number, across: number, shows = (_a: number, _x: number) => true) => {
    const x = (e / 9) * length
    const r = jointRadius(x, length)
    // Where shows is false the ring shrinks to 0.8. Over the upper half that sinks the fat out of
    // sight: 0.83 × 0.8 is 0.66 of the radius in height, while the meat's lumps never take it
    // below 0.78 × 0.87, or 0.68.
    const lumps = (a: number) =>
      shows(a, x) ? 1 + 0.08 * sin(3 * a + 20 * x) + 0.05 * sin(5 * a - 31 * x) : 0.8
    const points = ellipseRing([x, 0, 0], UP, [0, 0, -1], up * r, across * r, 12, lumps)
    // Flattens the underside for lying on a table. A point at −0.78 r moves to −0.444 r, and
    // nothing ends up lower than −r / 2.
    return points.map(p => (p.y < -r / 2 ? p.setY(-r / 2 - 0.2 * (p.y + r / 2)) : p))
  }
  const meat = loftRings(
    Array.from({ length: 10 }, (_, e) => ring(e, 0.78, 1)),
    { start: true },
  )
  group.put(meat.side, roundTexturedMaterial('chair', fleshTexture(), 0.42), SMOOTH)
  group.put(meat.start!, cutFaceMaterial(), SMOOTH)
  // the fat is a second skin, which comes out of the meat in patches on top
  const patches = (a: number, x: number) => cos(a) > 0.25 && sin(4 * a + 26 * x) > -0.45
  // Only eight rings, so the fat ends at seven ninths of the length, 0.28 for the default 0.36,
  // and leaves the shank end bare.
  group.put(
    loftRings(Array.from({ length: 8 }, (_, e) => ring(e, 0.83, 1.05, patches))).side,
    fatMaterial(),
    SMOOTH,
  )
  addJointBone(group, length)
}

/**
 * Interpolates between the two rows around x. At x = 0.05 it lies 2/7 of the way from 0.084 to
 * 0.093, which gives about 0.087. The added last row keeps the table in order only if length is
 * greater than 0.32.
 */
function jointRadius(x: number, length: number): number {
  const table = [...JOINT, [length, 0.025]]
  // At x = length the last row itself matches, and there is no row after it to interpolate
  // towards. Holding the index at the last but one gives that row's radius, 0.025.
  const i = min(
    table.findLastIndex(([from]) => from <= x),
    table.length - 2,
  )
  const [[x0, r0], [x1, r1]] = table.slice(i)
  return lerp(r0, r1, (x - x0) / (x1 - x0))
}

function addJointBone(group: PartGroup, end: number): void {
  // A circle faces +z when made, so it is turned to face −x, out of the cut.
  const marrow = new CircleGeometry(0.01, 8).rotateY(-PI / 2).translate(-0.0105, 0.012, 0.004)
  // biome-ignore format: a route
  const shank: Route = [[end - 0.02, 0.002, 0], [end + 0.05, 0.004, 0], [end + 0.075, 0.006, 0]]
  group.put(axle(0.016, 0.012, 8).translate(-0.004, 0.012, 0.004), boneMaterial(), SMOOTH)
  group.put(marrow, kitchenMaterial('moelle', '#6a1a14', { roughness: 0.3 }), SMOOTH)
  // The route starts 2 cm before the end of the meat, so the bone comes out of it without a gap.
  group.put(loftedTube(shank, 0.012, { n: 4, rad: 7 }), boneMaterial(), SMOOTH)
  for (const s of SIDES) group.put(ball(0.017, end + 0.08, 0.006, 0.009 * s), boneMaterial(), SMOOTH)
}

/** In the xy plane, its edge on y = 0 and its blade along +x. */
export function addCleaver(group: PartGroup): void {
  group.put(softEdgeBox(0.2, 0.088, 0.006, 0.002).translate(0.1, 0.044, 0), steelMaterial())
  group.put(boxAt(0.2, 0.014, 0.003, 0.1, 0.006, 0), groundEdgeMaterial())
  // The blade is 6 mm thick, so its faces are at 3 mm, and the disc sits 0.2 mm in front to avoid
  // flickering against the steel. The rivets below clear the 24 mm handle in the same way.
  putOnBothFaces(group, 0.007, [0.172, 0.068, 0.0032], M.black())
  group.put(boxAt(0.018, 0.034, 0.012, -0.009, 0.062, 0), steelMaterial())
  group.put(softEdgeBox(0.13, 0.03, 0.024, 0.009).translate(-0.083, 0.062, 0), M.wood())
  for (const x of [-0.04, -0.08, -0.12])
    putOnBothFaces(group, 0.0045, [x, 0.062, 0.0122], kitchenBrassMaterial())
  putBloodStain(group, 0.018, [0.05, 0.02, 0.0032], 9375)
  putBloodStain(group, 0.012, [0.12, 0.03, 0.0032], 9382)
}

/** A rivet or a hole, at z and at −z. */
export function putOnBothFaces(group: PartGroup, radius: number, [x, y, z]: Triple, mat: Material): void {
  // Expects a positive z, which s mirrors to the other face while also turning the disc outwards.
  for (const s of SIDES) group.put(facingDisc(radius, 8, s).translate(x, y, s * z), mat)
}

/** On both faces of a blade. */
export function putBloodStain(group: PartGroup, radius: number, [x, y, z]: Triple, seed: number): void {
  for (const s of SIDES) {
    // The side is added to the seed, so the two faces get different outlines. Seeds of
    // neighbouring stains should therefore differ by more than 2.
    const stain = lobedDisc(radius, seed + s, { n: 12, rough: 0.8, sx: 1.4 }).rotateX((s * PI) / 2)
    // Raised half a millimetre above the z it is given, on top of the caller's own clearance.
    group.put(stain.translate(x, y, s * (z + 5e-4)), driedBloodMaterial())
  }
}

/** Hung by the hock, hoof up. */
export function addVenisonLeg(group: PartGroup): void {
  // Swells the ring around each angle in MUSCLES. Cubing makes the bulges narrow, and max keeps
  // the far side untouched. At 1.3 the first muscle adds 0.28 and its neighbours a little more,
  // for a factor of about 1.32.
  const muscles = (a: number) =>
    MUSCLES.reduce((sum, [at, swell]) => sum + swell * max(0, cos(a - at)) ** 3, 1)
  const horn = kitchenMaterial('sabot', '#1a1612', { roughness: 0.3 })
  const meat = roundTexturedMaterial('gibier', gameTexture(), 0.38)
  addRingLoft(group, 0, 0, LIMBS.haunch, meat, {
    n: 10,
    f: muscles,
    capBottom: true,
    capMat: cutFaceMaterial(),
  })
  // Starts at −0.035, below the haunch's top ring at 0.04, so fur and meat overlap instead of
  // meeting at an open edge.
  addRingLoft(group, 0, 0, LIMBS.shank, pelt('#6a5a48'), { f: a => 1 + 0.06 * sin(7 * a) })
  // Two narrow cones side by side make the cloven hoof.
  for (const s of SIDES)
    group.put(
      new ConeGeometry(0.016, 0.07, 6).scale(1, 1, 1.3).translate(0.011 * s, 0.295, 0.002),
      horn,
      SMOOTH,
    )
  for (const s of SIDES)
    group.put(new ConeGeometry(0.006, 0.02, 4).rotateX(-2.4).translate(0.012 * s, 0.22, 0.025), horn, SMOOTH)
  group.put(new CylinderGeometry(0.018, 0.018, 0.006, 8).translate(0, -0.523, 0.015), boneMaterial(), SMOOTH)
}

/** Hung by its hind feet. Feet and head have kept their fur. */
export function addSkinnedRabbit(group: PartGroup): void {
  const [flesh, fur] = [roundTexturedMaterial('écorché', skinnedTexture(), 0.35), pelt('#7a6650')]
  for (const s of SIDES) {
    // biome-ignore format: a route
    const leg: Route = [[0.008 * s, 0, 0], [0.03 * s, -0.05, 0.008], [0.055 * s, -0.1, 0.012], [0.045 * s, -0.15, 0.004], [0.022 * s, -0.2, 0]]
    addRingLoft(group, 0.008 * s, 0, LIMBS.rabbitFoot, fur, { n: 6 })
    // The radius grows from 0.01 at the foot to 0.036 at the thigh, and the sine fills out the
    // middle, to 0.033 halfway.
    group.put(
      loftedTube(leg, t => 0.01 + 0.026 * t + 0.01 * sin(PI * t), { n: 10, rad: 7 }),
      flesh,
      SMOOTH,
    )
  }
  // The body's top ring is at −0.18 and the hind legs run down to −0.2, so their ends are buried
  // in the flesh.
  addRingLoft(group, 0, 0, LIMBS.rabbit, flesh, { n: 9, f: a => 1 + 0.06 * sin(2 * a) })
  for (const s of SIDES) {
    // biome-ignore format: a route
    const foreleg: Route = [[0.025 * s, -0.41, -0.02], [0.03 * s, -0.48, -0.04], [0.028 * s, -0.56, -0.05]]
    group.put(loftedTube(foreleg, 0.008, { n: 4 }), flesh, SMOOTH)
    group.put(ball(0.011, 0.028 * s, -0.575, -0.05, [1, 1.8, 1]), fur, SMOOTH)
  }
  // The rabbit hangs head down, so the head is below the neck ring at −0.48 and the ears reach
  // lower still.
  group.put(ball(0.03, 0, -0.53, 0.005, [1, 1.7, 1.05]), fur, SMOOTH)
  for (const s of SIDES) {
    group.put(ball(0.016, 0.016 * s, -0.6, 0.03, [0.6, 4.2, 1.3]), fur, SMOOTH)
    group.put(
      ball(0.0055, 0.022 * s, -0.52, -0.016),
      kitchenMaterial('œil-mort', '#0e0a08', { roughness: 0.1 }),
      SMOOTH,
    )
  }
  group.put(ball(0.006, 0, -0.59, -0.012, [1, 1.6, 1]), freshBloodMaterial(), SMOOTH)
}

export function addSausageLoops(b: FurnitureBuilder, hook: Vector3, wire: number): void {
  for (const [j, { angle, length: l, width: w }] of SAUSAGE_LOOPS.entries()) {
    // biome-ignore format: an outline
    const outline = [[-0.006, 0], [-0.45 * w, -0.3 * l], [-0.55 * w, -0.68 * l], [0, -l], [0.55 * w, -0.68 * l], [0.45 * w, -0.3 * l], [0.006, 0]]
    // The outline is flat, turned about the vertical by the loop's angle, then moved to the hook.
    // A shift of 3 mm in z between loops keeps their wires from coinciding, and adding to a new
    // vector leaves the caller's hook unchanged.
    const curve = new CatmullRomCurve3(
      outline.map(([x, y]) =>
        new Vector3(cos(angle) * x, y + wire + 0.004, sin(angle) * x + 0.003 * (j - 1)).add(hook),
      ),
    )
    // Links of about 11 cm, and at least three on a short loop.
    const links = max(3, round(curve.getLength() / 0.11))
    // The fraction restarts at every link, so the tube narrows to 0.22 of its girth at each
    // boundary and reaches 0.017 in mid-link. The power of 0.3 keeps links plump and the pinch
    // short.
    const girth = (t: number) => 0.017 * (0.22 + 0.78 * sin(PI * fract(t * links)) ** 0.3)
    // Six sections per link put one exactly on every pinch. A number that is not a multiple of
    // links would miss some of them.
    smooth(
      b,
      loftedTube(curve, girth, { n: 6 * links, rad: 7, caps: false }),
      roundTexturedMaterial('saucisse', sausageTexture(), 0.32),
    )
  }
}
