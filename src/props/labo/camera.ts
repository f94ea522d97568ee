// The video camera that films the site from its tripod. Its lens looks along −z.

import { type BufferGeometry, type Group, RingGeometry, SphereGeometry, Vector3 } from 'three'
import { useSkyReflection } from '../../effects/air/vitre'
import { TAU } from '../../shared/maths'
import { hashStr } from '../../shared/random'
import type { Triple } from '../../world/types'
import { mergeByMaterial } from '../final'
import {
  block,
  cylinder,
  disc,
  dome,
  face,
  flatRing,
  plane,
  QUARTER,
  type Radius,
  range,
  ring,
  roundedBoxShape,
  SIDES,
  vector,
} from '../vehicules/formes'
import { type BuilderOf, labBuilder, notchProfile, orientGeometry, tubeAlong } from './kit'
import {
  fittingMaterials,
  labelMaterial,
  labMaterial,
  labPlainMaterial,
  labSurface,
  TWO_SIDED,
} from './matieres'

/** Height of the lens. */
const AXIS = 1.435
// biome-ignore format: the signs of x and y, round the hood
const HOOD_CORNERS = [[-1, 1], [1, 1], [1, -1], [-1, -1]]

/**
 * Worked out once and shared by the legs, the spreader and the power cable. The angles are -90°,
 * 30° and 150°, so leg 0 points forward along −z and the other two stand at the rear, right then
 * left. `powerCable` picks leg 1 by its index and relies on this order.
 */
const LEGS = range(3).map(k => {
  const angle = -QUARTER + (k * TAU) / 3
  const radial = (radius: number, y: number) =>
    new Vector3(radius * Math.cos(angle), y, radius * Math.sin(angle))
  const [top, foot] = [radial(0.06, 1.15), radial(0.47, 0.035)]
  // `down`, `across` and `out` are unit vectors at right angles to one another, so offsets along
  // them are true metres on a leaning leg. The clone matters, since `sub` would otherwise move the
  // foot itself.
  const down = foot.clone().sub(top).normalize()
  const across = new Vector3(-Math.sin(angle), 0, Math.cos(angle))
  // The horizontal radius is flattened onto the plane square to the leg, which shortens it, hence
  // the second normalising.
  const out = radial(1, 0).projectOnPlane(down).normalize()
  /** The share `t` of the way to the foot, then metres further down, across and out. */
  const at = (t: number, further = 0, aside = 0, off = 0) =>
    top
      .clone()
      .lerp(foot, t)
      .addScaledVector(down, further)
      .addScaledVector(across, aside)
      .addScaledVector(out, off)
  // Turns a part to the leg's own axes, where the world's would leave it upright against a
  // slanting leg.
  const lay = (geometry: BufferGeometry, point: Vector3) => orientGeometry(geometry, point, down, across)
  return { radial, at, lay, foot }
})

type Camera = BuilderOf<typeof materials>

export function buildTripodCamera(): Group {
  const camera = labBuilder(hashStr('caméra'), 1.7, materials())
  const steps = [
    legs,
    spreader,
    head,
    lens,
    hood,
    grip,
    viewfinder,
    handle,
    leftSide,
    rightSide,
    back,
    powerCable,
  ]
  // The steps share nothing but this builder and append to its parts, so they must all have run
  // before the merge below reads the list.
  for (const build of steps) build(camera)
  return mergeByMaterial(camera.parts, 'caméra')
}

/**
 * The keys are the slot names that the builders pass with each part. The slots molette,
 * caoutchouc, câble, voyant and led come from the spread fittings; a key repeated below the spread
 * would replace the fitting of that name.
 */
function materials() {
  const coating = {
    color: '#0b0e16',
    metalness: 0.7,
    envMapIntensity: 1.6,
    emissive: '#1a1030',
    emissiveIntensity: 0.6,
  }
  return {
    ...fittingMaterials(),
    corps: labMaterial('camera-corps', '#2a2b2e', 0.42, 0.25),
    sombre: labMaterial('camera', '#151618', 0.55),
    trépied: labMaterial('trepied', '#8d9195', 0.34, 0.75),
    rotule: labMaterial('rotule', '#1c1d1f', 0.48, 0.35),
    batterie: labMaterial('batterie', '#4a4d50', 0.6, 0.15),
    bonnette: labMaterial('bonnette', '#3b3d40', 1),
    gaffer: labMaterial('gaffer', '#5a5d60', 0.85),
    pareSoleil: labMaterial('pare-soleil', '#131416', 0.6, 0.1, TWO_SIDED),
    repère: labMaterial('repere', '#d8d8cf', 0.6),
    rouge: labMaterial('bouton-rouge', '#8a1810', 0.5),
    fenêtre: labMaterial('fenetre-cassette', '#0a0b0d', 0.15, 0.2),
    lcd: labPlainMaterial('lcd', '#9ad87a'),
    lentille: useSkyReflection(labSurface('lentille', 0.06, coating)),
  }
}

/**
 * The same number of sides goes to the cylinder and to the notches, so that the two agree. The
 * axis lies along z, like the lens; a knob that faces sideways has to be turned by its caller.
 */
const knurled = (radius: number, length: number, sides: number, factor: number) =>
  notchProfile(cylinder(radius, length, sides, 'z'), factor, sides)

function legs({ add, beam, cyl }: Camera): void {
  cyl(0.07, 0.06, 0.05, 6, 0, 1.16, 0, 'rotule')
  for (const { at, lay, foot } of LEGS) {
    for (const s of SIDES) {
      // Each leg is a pair of rods. The upper two run parallel, 24 mm either side of the middle,
      // down to the lock halfway; the thinner lower two close in from 17 mm to 12 mm and end 2 cm
      // short of the foot.
      beam(at(0, 0, 0.024 * s), at(0.5, 0, 0.024 * s), 0.011, 'trépied', 6)
      beam(at(0.5, 0, 0.017 * s), at(1, -0.02, 0.012 * s), 0.008, 'trépied', 6)
    }
    add(lay(block(0.075, 0.06, 0.04), at(0, 0.02)), 'rotule') // hinge
    add(lay(roundedBoxShape(0.075, 0.055, 0.042, 0.008), at(0.5)), 'rotule') // lock
    // Sits on the outer face of the lock: half the lock's 42 mm plus half the knob's 12 mm makes
    // the 27 mm outwards.
    add(lay(block(0.014, 0.05, 0.012), at(0.5, 0.012, 0, 0.027)), 'molette')
    add(lay(roundedBoxShape(0.06, 0.03, 0.034, 0.006), at(0.75)), 'rotule')
    add(lay(block(0.05, 0.05, 0.03), at(1, -0.012)), 'rotule')
    // Upright, unlike the parts laid along the leg, and 3 cm high with its centre at 1.5 cm, so
    // its underside rests at y = 0.
    cyl(0.024, 0.027, 0.03, 8, foot.x, 0.015, foot.z, 'caoutchouc')
  }
}

function spreader({ beam, put }: Camera): void {
  for (const { radial } of LEGS) {
    const [outer, inner] = [radial(0.44, 0.07), radial(0.045, 0.06)]
    const middle = outer.clone().lerp(inner, 0.5)
    // The strut looks telescopic because the thick tube covers 56% of the way in while the thin
    // one starts at 50%, which leaves them overlapping. `lerp` changes its vector, so `outer` is
    // cloned each time.
    beam(outer, outer.clone().lerp(inner, 0.56), 0.009, 'trépied')
    beam(middle, inner, 0.0065, 'trépied')
    put(cylinder(0.011, 0.024, 6), middle.x, middle.y + 0.014, middle.z, 'molette')
  }
  put(cylinder(0.045, 0.026, 8), 0, 0.06, 0, 'rotule')
}

/** The bowl, the pan and tilt head, and its handle. */
function head({ beam, box, bevel, cyl, put }: Camera): void {
  put(dome(0.058, 10, 4).rotateX(Math.PI), 0, 1.21, 0, 'rotule')
  put(cylinder(0.006, 0.17, 5), 0, 1.06, 0, 'trépied')
  box(0.08, 0.014, 0.014, 0, 0.975, 0, 'molette')
  cyl(0.056, 0.06, 0.04, 12, 0, 1.23, 0, 'rotule')
  put(cylinder(0.01, 0.04, 6, 'x'), 0.06, 1.23, -0.02, 'molette')
  bevel(0.1, 0.075, 0.11, 0, 1.285, 0, 'rotule', 0.012)
  for (const s of SIDES) {
    // The quarter turn brings the knob's axis from z to x. Half of the block's 0.1 m width plus
    // half of the knob's 0.022 m gives 0.061, flush against the block.
    put(knurled(0.03, 0.022, 20, 0.9).rotateY(QUARTER), 0.061 * s, 1.285, 0, 'molette')
    put(cylinder(0.012, 0.02, 8, 'x'), 0.08 * s, 1.285, 0, 'sombre')
  }
  put(cylinder(0.014, 0.03, 8, 'z'), 0, 1.27, 0.065, 'molette')
  box(0.085, 0.016, 0.2, 0, 1.33, -0.01, 'rotule')
  box(0.07, 0.012, 0.14, 0, 1.344, -0.03, 'sombre')
  const [root, tip] = [vector([0.06, 1.285, 0.045]), vector([0.2, 1.13, 0.52])]
  put(cylinder(0.022, 0.016, 8, 'x'), 0.062, 1.285, 0.045, 'molette')
  beam(root, tip, 0.011, 'trépied', 6)
  // The rubber covers the last third of the handle and runs 12 mm past its tip, which hides the
  // end of the tube.
  beam(root.clone().lerp(tip, 2 / 3), tip.clone().sub(root).setLength(0.012).add(tip), 0.016, 'caoutchouc', 8)
}

/**
 * The barrel is a chain of cylinders going forward from the body's front face at z = −0.14, each
 * beginning where the last one ends: −0.16, −0.2, −0.245, −0.295, −0.34 and −0.375. A change to
 * one length has to shift everything in front of it, the hood included.
 */
function lens({ box, bevel, put }: Camera): void {
  const barrel = (radius: Radius, length: number, z: number) =>
    put(cylinder(radius, length, 14, 'z'), 0, AXIS, z, 'sombre')
  bevel(0.13, 0.22, 0.34, 0, 1.46, 0.03, 'corps', 0.014)
  bevel(0.1, 0.035, 0.14, 0, 1.354, 0.13, 'caoutchouc', 0.01)
  barrel(0.056, 0.02, -0.15)
  barrel(0.047, 0.04, -0.18)
  put(knurled(0.053, 0.045, 24, 0.92), 0, AXIS, -0.2225, 'caoutchouc') // zoom
  barrel(0.05, 0.05, -0.27)
  for (const z of [-0.258, -0.27, -0.282]) box(0.004, 0.004, 0.003, 0, 1.485, z, 'repère')
  put(knurled(0.057, 0.045, 24, 0.92), 0, AXIS, -0.3175, 'caoutchouc') // focus
  barrel([0.06, 0.064], 0.035, -0.3575)
  // The ring and the glass share a radius of 0.05 and 14 sides, so their edges meet. They lie half
  // a millimetre in front of the barrel's end, or they would flicker against its cap.
  put(face(new RingGeometry(0.05, 0.062, 14), '-z'), 0, AXIS, -0.3755, 'sombre')
  put(disc(0.05, 14, '-z'), 0, AXIS, -0.3755, 'lentille')
}

function hood({ beam, quad }: Camera): void {
  const inner = HOOD_CORNERS.map(([x, y]): Triple => [0.07 * x, AXIS + 0.055 * y, -0.375])
  const outer = HOOD_CORNERS.map(([x, y]): Triple => [0.092 * x, AXIS + 0.072 * y, -0.465])
  // The corners go round in order and the modulo joins the last to the first. These are single
  // sheets, seen from inside as well, so their material has to be two-sided.
  for (const k of range(4)) quad(inner[k], inner[(k + 1) % 4], outer[(k + 1) % 4], outer[k], 'pareSoleil')
  for (const k of range(4)) beam(outer[k], outer[(k + 1) % 4], 0.004, 'pareSoleil', 4)
}

function grip({ add, box, bevel, put }: Camera): void {
  bevel(0.05, 0.088, 0.13, 0.078, 1.431, -0.26, 'sombre', 0.016)
  box(0.022, 0.008, 0.045, 0.078, 1.479, -0.275, 'molette')
  put(cylinder(0.008, 0.008, 8, 'x'), 0.104, 1.447, -0.225, 'rouge')
  box(0.006, 0.075, 0.11, 0.107, 1.431, -0.262, 'caoutchouc')
  // biome-ignore format: a path
  add(tubeAlong([[0.078, 1.405, -0.195], [0.088, 1.38, -0.17], [0.07, 1.39, -0.13]], 0.004), 'câble')
}

function viewfinder({ box, bevel, put }: Camera): void {
  box(0.05, 0.022, 0.03, -0.075, 1.581, -0.08, 'corps')
  bevel(0.058, 0.068, 0.15, -0.11, 1.604, -0.055, 'corps', 0.012)
  // The tube runs back to z = 0.1, exactly where the eyecup, 35 mm long and centred at 0.1175,
  // begins.
  put(cylinder(0.028, 0.08, 10, 'z'), -0.11, 1.6, 0.06, 'sombre')
  put(knurled(0.031, 0.015, 20, 0.92), -0.11, 1.6, 0.04, 'caoutchouc')
  put(cylinder([0.036, 0.03], 0.035, 10, 'z'), -0.11, 1.6, 0.1175, 'caoutchouc')
  box(0.02, 0.01, 0.004, -0.11, 1.628, -0.1325, 'voyant')
}

/** With the microphone on it. */
function handle({ add, box, bevel, put }: Camera): void {
  // The two posts span from the body's top at 1.57 to 1.615, a millimetre into the underside of
  // the bar at 1.614, so no gap shows.
  for (const z of [-0.09, 0.14]) box(0.026, 0.045, 0.03, 0.005, 1.5925, z, 'corps')
  bevel(0.032, 0.028, 0.28, 0.005, 1.628, 0.025, 'sombre', 0.008)
  box(0.03, 0.034, 0.03, 0.035, 1.635, -0.095, 'sombre')
  put(cylinder(0.011, 0.2, 8, 'z'), 0.04, 1.65, -0.18, 'batterie')
  put(ring(0.014, 0.004, 4, 8), 0.04, 1.65, -0.1, 'sombre')
  put(cylinder(0.021, 0.11, 8, 'z'), 0.04, 1.65, -0.31, 'bonnette')
  // Centred on the front end of the foam cylinder and of the same radius, so that it rounds off
  // the tip.
  put(new SphereGeometry(0.021, 8, 4), 0.04, 1.65, -0.365, 'bonnette')
  // biome-ignore format: a path
  add(tubeAlong([[0.04, 1.65, -0.075], [0.05, 1.67, 0], [0.076, 1.6, 0.12], [0.08, 1.5, 0.17]], 0.004), 'câble')
}

/** The cassette's door. */
function leftSide({ box, put }: Camera): void {
  box(0.005, 0.13, 0.2, -0.067, 1.47, 0.05, 'corps')
  for (const y of [1.404, 1.536]) box(0.006, 0.004, 0.2, -0.067, y, 0.05, 'sombre')
  for (const z of [-0.05, 0.15]) box(0.006, 0.13, 0.004, -0.067, 1.47, z, 'sombre')
  // The layers on this side stand a fraction of a millimetre apart, or they would flicker: the
  // door's face is at x = −0.0695, the window at −0.0698 and its label at −0.0703. The lower label
  // misses the door and sits just off the body, whose side is at −0.065.
  put(plane(0.08, 0.035, '-x'), -0.0698, 1.48, 0.03, 'fenêtre')
  put(plane(0.058, 0.016, '-x'), -0.0703, 1.48, 0.03, labelMaterial('TAPE 07', 32, 9))
  box(0.008, 0.016, 0.026, -0.0705, 1.42, 0.125, 'molette')
  put(plane(0.07, 0.016, '-x'), -0.0656, 1.38, 0.12, labelMaterial('USAMRIID 0447', 64, 12))
}

/** Display, buttons and jacks. */
function rightSide({ box, put }: Camera): void {
  box(0.004, 0.032, 0.062, 0.0645, 1.52, 0.1, 'sombre')
  // Half a millimetre clear of the dark panel, whose face is at 0.0645 + 0.002 = 0.0665.
  put(plane(0.05, 0.022, '+x'), 0.067, 1.52, 0.1, 'lcd')
  for (const button of range(4)) box(0.01, 0.012, 0.008, 0.069, 1.435, -0.02 + 0.03 * button, 'molette')
  for (const z of [0, 0.04]) put(cylinder(0.009, 0.012, 8, 'x'), 0.071, 1.39, z, 'molette')
  put(cylinder(0.011, 0.014, 8, 'x'), 0.071, 1.5, 0.17, 'sombre')
  put(cylinder(0.012, 0.014, 8, 'x'), 0.071, 1.39, 0.17, 'sombre')
}

/** The tally lamps and the battery. */
function back({ box, bevel, put }: Camera): void {
  box(0.022, 0.01, 0.005, 0.04, 1.55, -0.1425, 'voyant')
  box(0.02, 0.01, 0.004, -0.035, 1.555, 0.2015, 'voyant')
  put(cylinder(0.016, 0.01, 10, 'z'), -0.045, 1.41, -0.145, 'molette')
  // Plate, battery and label are stacked backwards from the body's rear face at z = 0.2: the plate
  // ends at 0.212, the battery at 0.282, and the label floats at 0.2825.
  box(0.12, 0.17, 0.012, 0, 1.455, 0.206, 'sombre')
  bevel(0.11, 0.14, 0.07, 0, 1.445, 0.247, 'batterie', 0.01)
  put(plane(0.08, 0.022), 0, 1.47, 0.2825, labelMaterial('14.4V NiCd'))
  for (const x of [-0.02, 0, 0.02]) box(0.008, 0.004, 0.006, x, 1.516, 0.26, 'led')
}

/** Taped down the right rear leg, to a coil on the ground. */
function powerCable({ add, put }: Camera): void {
  const { at, lay } = LEGS[1]
  // A point on the cable beside the leg: 12 mm outwards and 28 mm lower at the full share. The
  // tapes use half of it, which centres them between leg and cable so that they wrap both.
  const beside = (t: number, share = 1) => at(t, 0, 0, 0.012 * share).add(vector([0, -0.028 * share, 0]))
  // biome-ignore format: a path
  add(tubeAlong([
    [0.08, 1.39, 0.17], [0.11, 1.33, 0.21], [0.1, 1.16, 0.16], ...[0.18, 0.45, 0.72, 0.95].map(t => beside(t)),
    [0.44, 0.012, 0.3], [0.47, 0.012, 0.42], [0.44, 0.014, 0.5],
  ], 0.006, 5), 'câble')
  for (const t of [0.3, 0.6, 0.85]) add(lay(block(0.075, 0.035, 0.07), beside(t, 0.5)), 'gaffer')
  put(flatRing(0.1, 0.006, 4, 16), 0.36, 0.012, 0.5, 'câble')
  // Lies on the first loop: 12 mm higher, twice the cable's radius of 6 mm.
  put(flatRing(0.088, 0.006, 4, 16), 0.365, 0.024, 0.495, 'câble')
}
