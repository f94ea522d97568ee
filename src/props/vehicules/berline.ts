// The police sedan, and the same car burnt out: down on its rims, its glass in shards, its seats bare springs.

import { BoxGeometry, CircleGeometry, type Group, IcosahedronGeometry } from 'three'
import { lerp } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import type { Profile } from '../../shared/shapes'
import type { ModelSpot, Triple } from '../../world/types'
import { displaceVertices } from '../final'
import {
  archPoints,
  cylinder,
  dome,
  face,
  fanGeometry,
  outwards,
  plane,
  QUARTER,
  range,
  ring,
  SIDES,
  sideProfileExtrusion,
  vault,
  vector,
} from './formes'
import { type VehicleBuilder, vehicleBuilder, vehicleMerge } from './kit'
import { carMaterials, carWheelMaterials, decal, paint } from './matieres'
import { carWheelParts, mountCarWheel } from './roues'
import { carPlateTexture } from './textures'
import { type CarWear, carWearMaterial } from './usure'

/**
 * Builds one car in two states from shared outlines. `buildSedan` picks a material table and a
 * list of steps, runs the steps in turn on one `car` record, and hands the collected parts to
 * `vehicleMerge`. Steps name their materials by key, so the same step yields paint on one car and
 * char on the other. The nose points to −z, x = 0 is the middle, and paired parts are repeated
 * with the sign from `SIDES`. The burnt steps draw from one shared generator, so their order
 * decides the shapes.
 */
const SEED = 51
/**
 * `front` and `rear` are the z of the axles, `r` is the radius of the wheels. The outlines cut
 * their arches from the same numbers, so moving an axle moves arch, well and wheel together.
 */
const SEDAN_DIMS = { width: 1.96, front: -1.55, rear: 1.37, r: 0.345, track: 1.64, cabin: 1.62 }
const { front: FRONT, rear: REAR, r: R } = SEDAN_DIMS
const HALF_CABIN = SEDAN_DIMS.cabin / 2
const BURNT_DROP = 0.12
/** The bevel swells nose and boot by this much; lamps, grille and bumpers stand out with it. */
const BEVEL = 0.05

// biome-ignore format: outlines of [z, y]
const PROFILES: Record<'nose' | 'boot' | 'doors' | 'dashboard', Profile> = {
  nose: [
    [-2.6, 0.3], [-2.67, 0.42], [-2.69, 0.62], [-2.62, 0.74], [-2.45, 0.8], [-1.6, 0.86], [-0.98, 0.91],
    [-0.98, 0.3], [-1.12, 0.3], ...archPoints(FRONT, R, 0.43), [-1.98, 0.3],
  ],
  boot: [
    [1.48, 0.93], [1.62, 0.98], [2.4, 0.97], [2.6, 0.9], [2.68, 0.72], [2.69, 0.46], [2.62, 0.3], [1.8, 0.3],
    ...archPoints(REAR, R, 0.43, 6, 0, Math.acos((1.48 - REAR) / 0.43)),
  ],
  doors: [
    [-1.01, 0.945], [1.51, 0.965], ...archPoints(REAR, R, 0.395, 6, Math.acos((1.51 - REAR) / 0.395)),
    [0.975, 0.265], [-1.01, 0.265],
  ],
  dashboard: [[-0.95, 0.77], [-0.95, 0.93], [-0.82, 0.965], [-0.66, 0.965], [-0.6, 0.93], [-0.6, 0.77]],
}
// biome-ignore format: corners, with x in half cabin widths
const PANES: Record<'frontDoor' | 'rearDoor' | 'windscreen' | 'rear', Triple[]> = {
  frontDoor: [[1.035, 0.93, -0.92], [1, 1.36, -0.24], [0.995, 1.36, 0.18], [1.02, 0.93, 0.18]],
  rearDoor: [[1.02, 0.93, 0.27], [0.995, 1.36, 0.27], [1, 1.36, 0.68], [1.03, 0.95, 1.36]],
  windscreen: [[-1.03, 0.92, -0.98], [1.03, 0.92, -0.98], [0.99, 1.39, -0.28], [-0.99, 1.39, -0.28]],
  rear: [[-1.02, 0.94, 1.48], [1.02, 0.94, 1.48], [0.99, 1.4, 0.7], [-0.99, 1.4, 0.7]],
}
/** Of the doors: z, the middle's height, and the length. The last one ends at the rear arch. */
const SEAMS = [
  [-0.95, 0.65, 0.55],
  [0.22, 0.65, 0.55],
  [1.35, 0.84, 0.17],
] as const
// biome-ignore format: x, z, size
const ASH_HEAPS = [[-0.5, -0.4, 1], [0.3, -0.25, 0.8], [0.55, 0.2, 0.7], [-0.2, 0.75, 0.9], [0.25, 0.8, 0.6]]
// biome-ignore format: a table
const HEADLIGHTS: ModelSpot = {
  p: [0, 0.67, -2.75 - BEVEL], dir: [0, -0.06, -1],
  heads: [[-0.66, 0.67, -2.71 - BEVEL], [0.66, 0.67, -2.71 - BEVEL]],
  color: '#fff2d8', power: 150, angle: 0.48, penumbra: 0.55, distance: 45, shadow: true,
}

/**
 * What every step receives: the builder's drawing functions plus the state of this car. The
 * material names come from the result of `materials`, so a misspelt one fails to compile.
 */
interface Sedan extends VehicleBuilder<keyof ReturnType<typeof materials>> {
  burnt: boolean
  drop: number
  random: Generator
}

/** Its sides and ends, the heights of its floor and cushion, and where the top of its back is. */
interface SeatFrame {
  x0: number
  x1: number
  z0: number
  z1: number
  floor: number
  y: number
  top: readonly [y: number, z: number]
}

/**
 * Assembles either car. Only the list in the middle differs; shell, floor, roof and wheels serve
 * both, and `roof`, `tail` and `wheels` look at `burnt` themselves.
 */
export function buildSedan(burnt: boolean): Group {
  const drop = burnt ? BURNT_DROP : 0
  const car = {
    ...vehicleBuilder(SEED, materials(burnt), { drop }),
    burnt,
    drop,
    random: rng(burnt ? 721 : 707),
  }
  // On the wreck, `roof` draws from `car.random` first, then the windscreen shards, seats,
  // partition and light bar. Moving a step, or adding a draw to one, reshapes all that follow it.
  const state = burnt
    ? [windscreenShards, controls, burntSeats, partition, ashes, nose, tail, flanks, meltedLightBar]
    : [windscreen, controls, upholstery, nose, tail, flanks, spotlight]
  for (const build of [shell, floor, roof, ...state, wheels]) build(car)
  // Only the intact car gets headlight spots; the wreck is marked `burnt` instead.
  return vehicleMerge(car.parts, burnt ? 'voiture brûlée' : 'berline', {
    box: [2, 5.4],
    wheels: { front: FRONT, rear: REAR, track: SEDAN_DIMS.track },
    ...(burnt ? { burnt } : { spots: [HEADLIGHTS] }),
  })
}

/**
 * Gives both cars the same set of names. Shared steps such as `nose` ask for `chrome` or `phare`
 * without knowing the state, so a name added to one branch is needed in the other too.
 */
function materials(burnt: boolean) {
  const { named, plain, metal, glass } = carMaterials
  // `wear` is spread last, so it can replace the default axles, as `brûlé` does with an empty
  // list.
  const worn = (word: string, wear: CarWear, ...look: Parameters<typeof paint>) =>
    named(word, () => carWearMaterial(paint(...look), { wheels: [FRONT, REAR], ...wear }))
  const plate = (word: string, ...text: Parameters<typeof carPlateTexture>) =>
    named(`plaque:${word}`, () => decal({ map: carPlateTexture(...text), roughness: 0.5, metalness: 0.2 }))
  const brûlé = worn('brûlé', { wheels: [], burn: 1 }, '#2a2622', 0.85, 0.4, 1)
  const shared = {
    ...carWheelMaterials(),
    brûlé,
    vitre: glass({ color: '#10161c', opacity: 0.55 }),
    siège: plain('siège', '#3a3a40', 0.8),
    clignotant: plain('clignotant', '#c06a14', 0.25, 0.2),
    fond: plain('fond', '#050505', 1),
  }
  if (burnt) {
    // The wheel radius follows the drop: 0.345 − 0.12 = 0.225.
    const fire = { r: R - BURNT_DROP, mud: 0.3, rust: 0.6, dust: 0.2, chips: 0.6, burn: 1, low: 0.75 }
    return {
      ...shared,
      carrosserie: worn('carrosserie:brûlée', fire, '#23324e', 0.6, 0.3, 0.5),
      garniture: worn('garniture:brûlée', { burn: 1 }, '#121110', 0.9, 0.2, 1),
      chrome: brûlé,
      cabine: brûlé,
      habitacle: plain('habitacle:brûlé', '#0e0c0b', 0.9),
      phare: plain('phare:brûlé', '#161616', 0.15, 0.6),
      feu: plain('feu-arrière:brûlé', '#2a0806', 0.25, 0.2),
      plaque: plate('me', 'MAINE', 'SP 117', '#3a3428', '#120e0a'),
    }
  }
  // One material under two names here. On the wreck `cabine` is charred metal and `habitacle` a
  // dark plain one, so the steps must keep the names apart.
  const habitacle = plain('habitacle', '#2a2a2e', 0.9)
  // The base wear of body and trim; the trim overrides rust, chips and mud.
  const kept = { r: R, mud: 0.7, rust: 0.15, dust: 0.6, chips: 0.35 }
  return {
    ...shared,
    carrosserie: worn('carrosserie:fbi', kept, '#141a2a', 0.38, 0.35, 0.55),
    garniture: worn('garniture', { ...kept, rust: 0, chips: 0.3, mud: 0.8 }, '#16171a', 0.7, 0.2, 0.4),
    chrome: metal('chrome', '#b8bcc0', 0.18, 1, 1.4),
    cabine: habitacle,
    habitacle,
    phare: plain('phare', '#c8d0d4', 0.15, 0.6),
    feu: plain('feu-arrière', '#7a0c0a', 0.25, 0.2),
    plaque: plate('ma', 'Massachusetts', '3KC 491', '#e8e6de', '#9a1a14'),
  }
}

function shell({ add, put }: Sedan): void {
  // The nose ends at z = −0.98 and the boot starts at 1.48. The thin door skins reach from −1.01
  // to 1.51, overlapping both by 0.03, and the space between them stays hollow for the cabin.
  add(sideProfileExtrusion(PROFILES.nose, SEDAN_DIMS.width, BEVEL), 'carrosserie')
  add(sideProfileExtrusion(PROFILES.boot, SEDAN_DIMS.width, BEVEL), 'carrosserie')
  for (const s of SIDES)
    put(sideProfileExtrusion(PROFILES.doors, 0.07, 0.015), 0.945 * s, 0, 0, 'carrosserie')
  // Near-black wells behind the arches, centred on the axles.
  for (const z of [FRONT, REAR])
    for (const s of SIDES) put(vault(0.45, 0.34, 10, true), 0.76 * s, R, z, 'fond')
}

/**
 * Lays the cabin's bottom in two levels, each a thick slab with a thin lining exactly on top. The
 * front lining's surface is at 0.426 + 0.006 = 0.432, the rear one's at 0.512; `ashes` relies on
 * both heights.
 */
function floor({ box, put }: Sedan): void {
  box(1.82, 0.17, 1.9, 0, 0.335, -0.02, 'garniture')
  box(1.8, 0.012, 1.9, 0, 0.426, -0.02, 'cabine')
  // Half of 1.16 is 0.58, the x of the half discs below, so the raised rear part just fits between
  // the wheel arches.
  box(1.16, 0.25, 0.52, 0, 0.375, 1.17, 'garniture')
  box(1.16, 0.012, 0.5, 0, 0.506, 1.17, 'cabine')
  put(vault(0.13, 1.85, 8, false).rotateY(QUARTER).scale(1, 0.85, 1), 0, 0.42, 0, 'cabine') // tunnel
  for (const s of SIDES) {
    // The cabin's side of the rear wells: a slightly larger vault over the one in `shell`, with a
    // half disc that closes it towards the middle of the car.
    put(vault(0.47, 0.33, 10, true), 0.745 * s, R, REAR, 'cabine')
    put(face(new CircleGeometry(0.47, 10, 0, Math.PI), outwards(-s)), 0.58 * s, R, REAR, 'cabine')
  }
}

/**
 * Draws one sheet of glass from corners whose x is in half cabin widths. For a side pane the sign
 * of `out` mirrors the corners: 1.035 becomes 0.838 on one side and −0.838 on the other. The
 * windscreen and rear window have no sideways part in `out`, and their corners carry their own
 * signs.
 */
function pane({ add }: Sedan, corners: Triple[], out: Triple): void {
  const half = out[0] < 0 ? -HALF_CABIN : HALF_CABIN
  const points = corners.map(([x, y, z]): Triple => [x * half, y, z])
  add(fanGeometry(points, out), 'vitre')
}

/**
 * Puts the roof panel on its posts and fills the door openings. The beams trace the edges of
 * `PANES`, so posts and panes have to be moved together.
 */
function roof(car: Sedan): void {
  const { beam, bevel, box } = car
  bevel(1.58, 0.05, 1.08, 0, 1.415, 0.21, 'carrosserie', 0.02)
  for (const s of SIDES) {
    const x = HALF_CABIN * s
    box(0.1, 0.02, 2.3, 0.865 * s, 0.935, 0.2, 'garniture') // from the panes out to the doors
    beam([1.04 * x, 0.92, -0.98], [x, 1.39, -0.28], 0.035, 'carrosserie')
    // Stands in the gap between the door panes, which runs from z = 0.18 to 0.27.
    beam([1.02 * x, 0.92, 0.22], [0.99 * x, 1.39, 0.22], 0.04, 'carrosserie')
    beam([1.03 * x, 0.94, 1.48], [x, 1.4, 0.7], 0.05, 'carrosserie')
    beam([x, 1.39, -0.28], [x, 1.4, 0.7], 0.02, 'carrosserie')
    // The shards are drawn anew for each side, so the two sides differ.
    for (const corners of car.burnt ? doorShards(car.random) : [PANES.frontDoor, PANES.rearDoor])
      pane(car, corners, [s, 0, 0])
  }
}

/**
 * Five splinters of glass left standing along the lower edge of the door windows. They start
 * between z = −0.78 and 1.22, and their tips reach 0.96 to 1.03. The x is in half cabin widths,
 * because `pane` scales it.
 */
function doorShards(random: Generator): Triple[][] {
  return range(5).map(() => {
    const [z, height, width] = [-0.78 + 2 * random(), 0.04 + 0.07 * random(), 0.05 + 0.08 * random()]
    return [
      [1.02, 0.93, z],
      [1.02, 0.93, z + width],
      [1.01, 0.92 + height, z + 0.03],
    ]
  })
}

/**
 * Six shards along the foot of the windscreen. Unlike the door shards they bypass `pane`, so their
 * x is in plain units.
 */
function windscreenShards({ add, random }: Sedan): void {
  for (let i = 0; i < 6; i++) {
    const x = -0.71 + 1.42 * random()
    const tip: Triple = [x + 0.03, 0.98 + 0.05 * random(), -0.93]
    add(fanGeometry([[x, 0.93, -0.96], [x + 0.08, 0.93, -0.96], tip], [0, 0, -1]), 'phare')
  }
}

function windscreen(car: Sedan): void {
  pane(car, PANES.windscreen, [0, 1, -1])
  pane(car, PANES.rear, [0, 1, 1])
  // Two wipers, lying along the lower edge of the glass.
  for (const x of [-0.35, 0.3]) car.beam([x, 0.95, -0.96], [x + 0.38, 0.97, -0.93], 0.008, 'garniture', 4)
}

/**
 * Fits dashboard, pedals and steering wheel into both cars; the wreck's version differs only
 * through its materials.
 */
function controls({ add, beam, box, put, within }: Sedan): void {
  add(sideProfileExtrusion(PROFILES.dashboard, 1.54, 0.01), 'cabine')
  box(0.42, 0.08, 0.14, -0.38, 1, -0.67, 'cabine') // the gauges' hood
  // The hood's face is at −0.67 + 0.07 = −0.6. The dial stands 0.0005 in front of it, as two
  // surfaces in one plane would flicker.
  put(plane(0.34, 0.055), -0.38, 0.985, -0.5995, 'fond')
  box(1.48, 0.06, 0.05, 0, 0.75, -0.62, 'cabine')
  box(0.24, 0.2, 0.3, 0, 0.52, -0.6, 'cabine') // console
  put(plane(0.34, 0.14), 0.4, 0.86, -0.588, 'fond') // glovebox
  const pedal = (x: number, width: number) => {
    beam([x, 0.78, -0.86], [x, 0.55, -0.79], 0.01, 'chrome', 4)
    box(width, 0.07, 0.015, x, 0.53, -0.785, 'fond', 0.4)
  }
  pedal(-0.43, 0.1)
  pedal(-0.29, 0.06)
  // Inside this frame the hub is the origin and the wheel lies flat in x and y, so ring, spokes
  // and column share one tilt.
  within([-0.38, 1.02, -0.5], { pitch: -0.5 }, () => {
    add(ring(0.18, 0.02, 4, 12), 'cabine')
    // Two spokes rise slightly to the sides and one points straight down; at 0.17 they end within
    // the rim of radius 0.18.
    for (const t of [0.5, Math.PI - 0.5, -QUARTER])
      beam([0, 0, 0], [0.17 * Math.cos(t), 0.17 * Math.sin(t), 0], 0.012, 'cabine', 4)
    // Centred at −0.15 with a length of 0.3, so the column begins at the hub and runs forwards.
    put(cylinder([0.03, 0.035], 0.3, 6, 'z'), 0, 0, -0.15, 'habitacle')
  })
  beam([-0.36, 0.95, -0.62], [-0.22, 0.93, -0.6], 0.008, 'chrome', 4)
}

function upholstery({ box, bevel }: Sedan): void {
  for (const x of [-0.38, 0.38]) {
    box(0.36, 0.12, 0.36, x, 0.48, 0.12, 'fond')
    bevel(0.5, 0.14, 0.5, x, 0.6, 0.12, 'siège', 0.03)
    bevel(0.5, 0.6, 0.12, x, 0.93, 0.42, 'siège', 0.03, 0.18)
    box(0.26, 0.15, 0.1, x, 1.28, 0.49, 'siège', 0.18)
  }
  bevel(1.14, 0.14, 0.46, 0, 0.58, 1.1, 'siège', 0.03)
  bevel(1.14, 0.44, 0.1, 0, 0.82, 1.35, 'siège', 0.03, 0.35)
  for (const s of SIDES) {
    box(0.012, 0.42, 2.3, 0.904 * s, 0.66, 0.25, 'habitacle') // door card and armrests
    box(0.06, 0.04, 0.6, 0.87 * s, 0.74, -0.25, 'siège')
    box(0.06, 0.04, 0.55, 0.87 * s, 0.74, 0.675, 'siège')
  }
  box(0.24, 0.07, 0.2, 0.12, 0.72, -0.76, 'fond') // radio
  box(0.03, 0.12, 0.02, 0.2, 0.9, -0.578, 'chrome')
}

/**
 * Replaces `upholstery` on the wreck: two front frames with headrest wires on their upper edge,
 * and one wide frame for the rear bench on the higher floor.
 */
function burntSeats(car: Sedan): void {
  for (const x of [-0.38, 0.38]) {
    burntSeatFrame(car, {
      x0: x - 0.24,
      x1: x + 0.24,
      z0: -0.12,
      z1: 0.36,
      floor: 0.42,
      y: 0.6,
      top: [1.16, 0.52],
    })
    for (const s of SIDES) car.beam([x + 0.08 * s, 1.16, 0.52], [x + 0.08 * s, 1.27, 0.54], 0.008, 'brûlé', 4)
    car.beam([x - 0.1, 1.27, 0.54], [x + 0.1, 1.27, 0.54], 0.01, 'brûlé', 4)
  }
  burntSeatFrame(car, { x0: -0.56, x1: 0.56, z0: 0.9, z1: 1.32, floor: 0.5, y: 0.64, top: [1, 1.3] })
}

/**
 * Welds a bare seat together from rods: floor rails, legs, the cushion's rectangle, then the back.
 * `top` holds y and z only, so it is spread behind an x to make a point.
 */
function burntSeatFrame(car: Sedan, { x0, x1, z0, z1, floor, y, top }: SeatFrame): void {
  const rod = (a: Triple, b: Triple, radius = 0.013) => car.beam(a, b, radius, 'brûlé', 4)
  for (const x of [x0 + 0.05, x1 - 0.05]) {
    rod([x, floor + 0.01, z0], [x, floor + 0.01, z1], 0.012)
    for (const z of [z0 + 0.04, z1 - 0.04]) rod([x, floor + 0.01, z], [x, y, z], 0.011)
  }
  for (const z of [z0, z1]) rod([x0, y, z], [x1, y, z])
  for (const x of [x0, x1]) {
    rod([x, y, z0], [x, y, z1])
    rod([x, y + 0.02, z1], [x, ...top])
  }
  rod([x0, ...top], [x1, ...top])
  // About one spring for every 0.12 of width, and at least three: a front seat of 0.48 gets 4, the
  // bench of 1.12 gets 9.
  const springs = Math.max(3, Math.round((x1 - x0) / 0.12))
  for (const i of range(springs)) {
    // The half step centres each spring in its share of the width, so none falls on a side rod.
    const x = lerp(x0, x1, (i + 0.5) / springs)
    spring(car, [x, y, z0], [x, y, z1], 0.03 + 0.02 * car.random())
    // The negative sag lifts the middle of the back's springs instead of letting them hang.
    spring(car, [x, y + 0.02, z1], [x, ...top], -0.02)
  }
}

/**
 * Draws a zigzag wire from `a` to `b` as six short beams through seven points. The first and last
 * have neither swing nor sag, so the wire meets the rods. Between them the points swing by 0.035
 * to alternate sides, and the sag is deepest at the middle: with 0.04, point 3 lies 0.035 aside
 * and 0.04 down.
 */
function spring({ beam }: Sedan, a: Triple, b: Triple, sag: number): void {
  const bends = range(7).map(k => {
    const swing = k % 6 === 0 ? 0 : k % 2 ? 0.035 : -0.035
    return vector(a)
      .lerp(vector(b), k / 6)
      .add(vector([swing, -sag * Math.sin((Math.PI * k) / 6), 0]))
  })
  for (const k of range(6)) beam(bends[k], bends[k + 1], 0.005, 'brûlé', 3)
}

/** The cage behind the front seats, its wires bent by the heat. */
function partition({ beam, random }: Sedan): void {
  const [half, z] = [0.8, 0.6]
  const rail = (y: number) => beam([-half, y, z], [half, y, z], 0.014, 'brûlé', 4)
  rail(0.62)
  rail(1.3)
  for (const s of SIDES) beam([half * s, 0.42, z], [half * s, 1.3, z], 0.014, 'brûlé', 4)
  rail(0.96)
  // Counting from 1 to 14 of 15 keeps the wires off the posts at both ends.
  for (let k = 1; k <= 14; k++) {
    // From −0.018 to 0.042, so the wires bulge more often to the rear than to the front.
    const [x, bend] = [lerp(-half, half, k / 15), 0.06 * (random() - 0.3)]
    const knee: Triple = [x + 0.3 * bend, 0.96, z + bend]
    // The ends stop 0.01 short of the rail centres, which is inside rails of radius 0.014.
    beam([x, 0.63, z], knee, 0.005, 'brûlé', 3)
    beam(knee, [x, 1.29, z], 0.005, 'brûlé', 3)
  }
}

/**
 * Litters the wreck with flattened heaps of ash and pools of plastic. Both materials are made
 * here, since no other step uses them.
 */
function ashes({ put }: Sedan): void {
  const ash = carMaterials.plain('cendre', '#5c5852', 1)
  const plastic = carMaterials.plain('plastique-fondu', '#0a0908', 0.25)
  // Each heap is centred on the floor's surface, so its lower half is hidden. The turn comes from
  // x and takes nothing from `car.random`.
  for (const [x, z, size] of ASH_HEAPS)
    put(new IcosahedronGeometry(0.09 * size).scale(1.6, 0.28, 1.2).rotateY(7 * x), x, 0.432, z, ash)
  put(cylinder([0.12, 0.132], 0.01, 8), 0.35, 0.437, -0.55, plastic)
  put(cylinder([0.08, 0.088], 0.01, 8), -0.34, 0.437, 0.05, plastic)
  put(cylinder([0.1, 0.12], 0.012, 8), 0.1, 0.512, 1, plastic)
  for (const s of SIDES)
    for (const z of [-0.45, 0.65]) put(plane(0.2, 0.12, outwards(-s)), 0.908 * s, 0.66, z, 'fond')
}

function nose({ box, bevel, within }: Sedan): void {
  // Coordinates inside are written against the outline, which ends at −2.69; the shift carries
  // them out with the bevel.
  within([0, 0, -BEVEL], {}, () => {
    box(0.86, 0.17, 0.03, 0, 0.67, -2.695, 'fond')
    for (const y of [0.62, 0.67, 0.72]) box(0.84, 0.012, 0.02, 0, y, -2.71, 'chrome')
    for (const y of [0.765, 0.575]) box(0.92, 0.02, 0.03, 0, y, -2.71, 'chrome')
    for (const s of SIDES) {
      // `HEADLIGHTS` repeats this x and y for its heads, so a moved lamp needs both changed.
      box(0.42, 0.13, 0.03, 0.66 * s, 0.67, -2.68, 'phare')
      // A larger plate behind the lamp, of which a rim of 0.01 shows all round.
      box(0.44, 0.15, 0.02, 0.66 * s, 0.67, -2.665, 'chrome')
      box(0.13, 0.13, 0.12, 0.92 * s, 0.67, -2.59, 'clignotant')
    }
    bevel(1.92, 0.2, 0.18, 0, 0.42, -2.65, 'garniture', 0.04)
    box(1.86, 0.03, 0.02, 0, 0.47, -2.74, 'chrome')
  })
}

function tail({ beam, box, bevel, put, within, burnt, drop }: Sedan): void {
  // The same shift as in `nose`, the other way.
  within([0, 0, BEVEL], {}, () => {
    for (const s of SIDES) box(0.7, 0.12, 0.03, 0.55 * s, 0.78, 2.68, 'feu')
    box(0.36, 0.12, 0.03, 0, 0.78, 2.68, burnt ? 'phare' : 'chrome')
    bevel(1.92, 0.2, 0.18, 0, 0.42, 2.65, 'garniture', 0.04)
    box(0.05, 0.05, 0.02, 0, 0.68, 2.69, 'chrome')
    put(plane(0.3, 0.15), 0, 0.58 - drop, 2.695, 'plaque')
  })
  // The aerial is outside the shifted frame and stands only on the intact car.
  if (!burnt) beam([0.62, 0.97, 2.25], [0.66, 1.85, 2.3], 0.004, 'chrome', 3)
}

/**
 * Dresses both sides with trim, door seams, handles and mirrors. The seams are dark strips laid on
 * the skin, since the doors are one piece.
 */
function flanks({ beam, box, bevel, put }: Sedan): void {
  for (const s of SIDES) {
    box(0.02, 0.05, 2.18, 0.99 * s, 0.6, -0.09, 'garniture') // rubbing strip, from arch to arch
    box(0.02, 0.01, 2.17, 1.002 * s, 0.618, -0.09, 'chrome')
    for (const [z, y, h] of SEAMS) put(plane(0.008, h, outwards(s)), 0.986 * s, y, z, 'fond')
    for (const z of [-0.12, 0.98]) box(0.025, 0.035, 0.13, 0.992 * s, 0.81, z, 'chrome')
    // Starts at the foot of the windscreen's post, which uses the same factor of 1.04, and ends in
    // the mirror's housing.
    beam([1.04 * HALF_CABIN * s, 1, -0.85], [1.1 * s, 1, -0.8], 0.015, 'garniture') // mirror
    bevel(0.06, 0.12, 0.17, 1.12 * s, 1.02, -0.8, 'garniture', 0.015)
  }
  // On the +x side alone, hence outside the loop.
  box(0.01, 0.12, 0.12, 0.984, 0.83, 1.75, 'garniture') // fuel flap
}

/**
 * Sits at −x, the side of the steering wheel.
 */
function spotlight({ box, put }: Sedan): void {
  put(cylinder([0.06, 0.07], 0.11, 8, 'z'), -0.94, 1.1, -0.9, 'chrome')
  box(0.04, 0.02, 0.2, -0.86, 1.08, -0.82, 'chrome') // its arm, from the windscreen's post
}

/**
 * Sags a plain box into a molten bar and sets four slumped lenses on it, then adds a scorched
 * stripe to each side of the body.
 */
function meltedLightBar({ put, random }: Sedan): void {
  // Used for the bar and for the lenses, so that each lens sinks with the spot below it: at x =
  // −0.45 by about 0.036.
  const sag = (x: number) => 0.05 * Math.abs(Math.sin(4 * x + 1))
  // Six segments along x give the sag vertices to bend; with one, only the ends would move. The
  // upper face drops further towards both ends.
  const bar = displaceVertices(new BoxGeometry(1.25, 0.1, 0.28, 6, 1, 2), v => {
    v.y -= sag(v.x) + (v.y > 0 ? 0.03 * Math.abs(v.x) : 0)
  })
  put(bar, 0, 1.48, 0.1, 'brûlé')
  for (const x of [-0.45, -0.15, 0.2, 0.48])
    put(dome(0.09, 6, 3).scale(1.2, 0.45 + 0.4 * random(), 0.9), x, 1.515 - sag(x), 0.1, 'feu')
  const stripe = carMaterials.named('bande', () => decal({ color: '#8a6a1c', roughness: 0.7 }))
  for (const s of SIDES) put(plane(0.5, 0.08, outwards(s)), 0.986 * s, 0.52, 0.4, stripe)
}

/**
 * Mounts the four wheels at x = ±0.82, half the track given to `vehicleMerge`. The intact hub sits
 * at the wheel's radius; the wreck's is written as 0.2 plus the drop, 0.32, and its wheels are
 * built `bare`.
 */
function wheels(car: Sedan): void {
  const y = car.burnt ? 0.2 + car.drop : R
  for (const z of [FRONT, REAR])
    for (const s of SIDES) mountCarWheel(car, carWheelParts(R, 0.24, { bare: car.burnt }), 0.82 * s, y, z)
}
