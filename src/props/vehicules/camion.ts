// The army's three-axle cargo truck, with a winch and a canvas cover on six bows. Variant 1 stands open, with its
// load showing.

import { DoubleSide, type Group, IcosahedronGeometry, ShapeGeometry, Vector3 } from 'three'
import { lerp, TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import {
  block,
  cylinder,
  disc,
  type Facing,
  fanGeometry,
  flatRing,
  outwards,
  plane,
  QUARTER,
  range,
  ring,
  SIDES,
  shapeOf,
  triangles,
  wheelArchGeometry,
} from './formes'
import { flatColorGeometry, type VehicleBuilder, vehicleBuilder, vehicleMerge } from './kit'
import { materialFamily, paint, stencilDecal } from './matieres'
import { mountWheel, TRUCK_WHEELS, truckWheelParts } from './roues'
import { stencilTextTexture, truckTreadTexture } from './textures'
import { vehicleWearMaterial } from './usure'

/**
 * Builds the truck by passing one builder through a series of functions, each of which adds the
 * parts of one area under named materials. The bed and the cover share their measurements through
 * two constants, so that the canvas starts where the sideboards end. Variant 1 alone ends the
 * cover at the last bow, lowers the tailboard and adds cargo; any other variant closes the canvas
 * and the board. When all parts are in, they are merged into one group, along with the footprint
 * and the wheel positions. The front is towards −z throughout.
 */
const SEED = 61
/**
 * Takes the first and third axles and skips the middle one, so the list has to run from front to
 * rear.
 */
const [FRONT, , REAR] = TRUCK_WHEELS.z
/**
 * The values depend on each other: middle ± length / 2 must give front and rear, here 1.775 ±
 * 2.025 = −0.25 and 3.8.
 */
const BED = { width: 2.45, length: 4.05, front: -0.25, middle: 1.775, rear: 3.8 }
/**
 * The foot is the top edge of the sideboards, 1.66 + 0.62 / 2 = 1.97. Five strips need six bows,
 * and steps is the number of straight pieces in an arch.
 */
const COVER = { foot: 1.97, rise: 1.08, front: -0.2, lastBow: 3.75, steps: 10, strips: 5, sag: 1 / 30 }
const CARGO_TEXTS = ['MET-03', 'BIO-2', 'CAMP 7']

const family = materialFamily('camion')

type Truck = VehicleBuilder<keyof ReturnType<typeof materials>>

export function buildMilitaryTruck(variant = 0): Group {
  const open = variant === 1
  const truck = vehicleBuilder(SEED, materials())
  for (const build of [chassis, bonnet, winch, cab, doors, cabin, behindCab, bed]) build(truck)
  // The canvas of an open truck stops at the last bow, at 3.75; on a shut one it goes on to the
  // tailboard at 3.8. The bows stay where they are in both cases.
  cover(truck, open ? COVER.lastBow : BED.rear)
  if (open) {
    openTail(truck)
    cargo(truck, rng(500 + variant))
  } else shutTail(truck)
  rear(truck)
  return vehicleMerge(truck.parts, 'camion militaire', {
    box: [2.6, 8],
    wheels: { front: FRONT, rear: REAR, track: 2 * TRUCK_WHEELS.x },
  })
}

/**
 * The keys are the names that parts use, and the Truck type is taken from them. The canvas is
 * drawn on both sides because its panels are single sheets, and an open truck shows them from
 * within.
 */
function materials() {
  const { named, plain, metal, tyre, glass, lenses } = family
  return {
    peinture: named('peinture', () => vehicleWearMaterial(paint('#555e3a', 0.55, 0.35, 0.8))),
    garniture: named('garniture', () =>
      vehicleWearMaterial(paint('#1f201d', 0.72, 0.3, 0.5), { dust: 0.8, chips: 0.6, rust: 0.6 }),
    ),
    métal: metal('métal', '#66686a', 0.4, 0.85),
    pneu: tyre('#7c7c7c', 0.94, truckTreadTexture(), 3),
    bâche: named('bache', () =>
      vehicleWearMaterial(paint('#5d6444', 0.97, 0, 0, { side: DoubleSide }), {
        chips: 0,
        rust: 0,
        mud: 0.5,
      }),
    ),
    sangle: plain('sangle', '#2c2a22', 0.9),
    bois: plain('plancher', '#5a4630', 0.9),
    vitre: glass(),
    habitacle: plain('habitacle', '#161616', 0.9),
    siège: plain('siège', '#2e2924', 0.75),
    caisse: plain('caisse', '#4b5436', 0.8),
    bande: plain('bande', '#d8b42a', 0.7),
    feux: lenses(),
  }
}

const stencil = (text: string, w?: number, h?: number) =>
  family.named(`pochoir:${text}`, () => stencilDecal(stencilTextTexture(text, w, h)))
/**
 * The colour goes with the geometry, which lets amber, red and white lamps share the one material
 * 'feux'.
 */
const lens = (w: number, h: number, colour: string) => flatColorGeometry(block(w, h, 0.02), colour)

function chassis(truck: Truck): void {
  const { box, put } = truck
  const { r, x } = TRUCK_WHEELS
  for (const s of SIDES) box(0.12, 0.26, 7.64, 0.46 * s, 0.92, 0.02, 'garniture')
  for (const z of [-3.2, -1.2, 0.3, 2, 3.55]) box(0.95, 0.12, 0.1, 0, 0.92, z, 'garniture')
  // Axles lie at the height of the wheel radius, so that the tyres meet the ground at y 0.
  for (const z of TRUCK_WHEELS.z) {
    put(cylinder(0.07, 1.7, 6, 'x'), 0, r, z, 'métal')
    put(new IcosahedronGeometry(0.2).scale(1, 0.8, 1), 0.1, r, z, 'métal')
    // The shaft lies ahead of its axle and rises towards the front. The front axle is left out, as
    // its shaft would point away from the rest of the truck.
    if (z !== FRONT) box(0.08, 0.08, 0.9, 0.12, 0.78, z - 0.55, 'métal', 0.35) // drive shaft
  }
  for (const s of SIDES) {
    box(0.08, 0.14, 1.55, 0.46 * s, 0.74, 2, 'métal') // springs
    box(0.08, 0.3, 0.9, 0.46 * s, 0.68, FRONT, 'métal')
  }
  // The wheels on the right and left differ in the sign of x alone.
  for (const z of TRUCK_WHEELS.z) for (const side of [x, -x]) mountWheel(truck, truckWheelParts(), side, r, z)
}

function bonnet({ add, box, bevel, put }: Truck): void {
  bevel(1.22, 0.86, 1.75, 0, 1.43, -2.75, 'peinture', 0.06)
  for (const s of SIDES)
    for (const louvre of range(4)) box(0.012, 0.06, 0.5, 0.612 * s, 1.55 - 0.1 * louvre, -2.75, 'garniture')
  box(1.1, 0.75, 0.06, 0, 1.38, -3.66, 'garniture') // grille
  // Nine bars, from x −0.5 to 0.5.
  for (let bar = -4; bar <= 4; bar++) box(0.025, 0.82, 0.03, 0.125 * bar, 1.38, -3.705, 'métal')
  for (const y of [1.08, 1.68]) box(1.15, 0.03, 0.035, 0, y, -3.706, 'métal')
  for (const s of SIDES) {
    // x0 must be the smaller on both sides, because the arch takes its width from x1 − x0.
    // Swapped, the −0.58 would be raised to the extrusion's minimum of 0.01 and leave a sliver.
    const [x0, x1] = s < 0 ? [-1.2, -0.62] : [0.62, 1.2]
    const lamp = 0.88 * s
    bevel(0.6, 0.07, 1.65, 0.9 * s, 1.3, -2.72, 'peinture', 0.025) // wing
    add(wheelArchGeometry(TRUCK_WHEELS.r, FRONT, x0, x1, 0.6, 0.66, 0.2, Math.PI - 0.2, 7), 'peinture')
    // The first radius belongs to the end towards +z, so the lamp is wider at the back than at its
    // lens.
    put(cylinder([0.14, 0.12], 0.16, 10, 'z'), lamp, 1.47, -3.42, 'métal')
    put(flatColorGeometry(cylinder(0.11, 0.02, 10, 'z'), '#efe6c8'), lamp, 1.47, -3.51, 'feux')
    for (const guard of [-0.07, 0, 0.07]) box(0.012, 0.24, 0.012, lamp + guard, 1.47, -3.53, 'métal')
    put(lens(0.1, 0.06, '#c06a10'), lamp, 1.36, -3.47, 'feux')
    put(lens(0.05, 0.03, '#d0c8a8'), 0.58 * s, 1.36, -3.64, 'feux')
  }
}

function winch({ beam, box, bevel, put }: Truck): void {
  bevel(2.35, 0.26, 0.28, 0, 0.98, -3.92, 'garniture', 0.04) // bumper
  put(cylinder(0.11, 0.62, 10, 'x'), 0, 1, -4.08, 'métal')
  for (const s of SIDES) box(0.1, 0.26, 0.24, 0.36 * s, 1, -4.07, 'garniture')
  beam([0.05, 1, -4.18], [0.05, 0.92, -4.28], 0.012, 'métal', 4)
  // An arc of 1.4π leaves the ring open, which makes it a hook.
  put(ring(0.05, 0.014, 4, 6, 1.4 * Math.PI).rotateY(QUARTER), 0.05, 0.85, -4.3, 'métal')
  for (const s of SIDES) put(ring(0.07, 0.02, 4, 8, Math.PI).rotateY(QUARTER), 0.95 * s, 0.92, -4.1, 'métal')
  put(plane(0.42, 0.1, '-z'), 0.65, 0.98, -4.065, stencil('MET-03'))
  // The bonnet's side is at 0.61, so the text floats 0.003 off it. It has to face outwards, or its
  // back would be turned to the viewer.
  for (const s of SIDES) put(plane(0.55, 0.14, outwards(s)), 0.613 * s, 1.62, -2.6, stencil('7·RCR'))
}

function cab({ box, bevel }: Truck): void {
  // Shared by the corner posts, the panes and the middle post, which must lean alike to stay in
  // one plane. A positive angle takes their tops backwards.
  const rake = 0.2
  bevel(2.25, 1, 1.55, 0, 1.75, -1.25, 'peinture', 0.05)
  for (const s of SIDES) box(0.08, 0.68, 0.08, 1.08 * s, 2.58, -1.87, 'peinture', rake)
  box(2.2, 0.06, 0.08, 0, 2.92, -1.75, 'peinture')
  for (const s of SIDES) box(1, 0.62, 0.03, 0.53 * s, 2.58, -1.85, 'vitre', rake)
  box(0.06, 0.68, 0.06, 0, 2.58, -1.85, 'peinture', rake)
  // The roll changes sign with the side, so the wipers mirror each other.
  for (const s of SIDES) box(0.5, 0.012, 0.012, 0.5 * s, 2.26, -1.93, 'garniture', 0, 0, 0.12 * s) // wipers
  bevel(2.3, 0.18, 1.5, 0, 3, -1.2, 'bâche', 0.06)
}

function doors({ beam, box, bevel, put }: Truck): void {
  for (const s of SIDES) {
    const out: Facing = outwards(s)
    box(0.03, 0.64, 0.9, 1.1 * s, 2.56, -1.15, 'vitre')
    box(0.06, 0.66, 0.06, 1.1 * s, 2.6, -0.65, 'peinture')
    for (const z of [-1.8, -0.67]) put(plane(0.008, 0.95, out), 1.128 * s, 1.75, z, 'garniture') // seams
    // Its 1.13 is the distance between the upright seams at −1.8 and −0.67, and 1.28 is about
    // where they end below.
    put(plane(1.13, 0.008, out), 1.128 * s, 1.28, -1.25, 'garniture')
    box(0.03, 0.04, 0.14, 1.14 * s, 2.08, -0.83, 'métal') // handle and hinges
    for (const y of [1.55, 2]) box(0.025, 0.09, 0.06, 1.14 * s, y, -1.8, 'métal')
    box(0.45, 0.05, 0.3, 1.2 * s, 0.95, -1.2, 'métal') // step
    box(0.04, 0.36, 0.04, 1.12 * s, 1.1, -1.33, 'métal')
    beam([1.1 * s, 2.4, -1.87], [1.45 * s, 2.5, -1.8], 0.015, 'métal', 4) // mirror
    bevel(0.08, 0.32, 0.2, 1.47 * s, 2.55, -1.8, 'garniture', 0.015)
    box(0.012, 0.27, 0.15, 1.425 * s, 2.55, -1.8, 'métal')
  }
}

function cabin({ add, box, bevel, put, within }: Truck): void {
  box(2.2, 0.75, 0.04, 0, 2.62, -0.49, 'peinture')
  box(0.9, 0.3, 0.02, 0, 2.65, -0.465, 'vitre')
  box(2, 0.22, 0.4, 0, 2.15, -1.7, 'habitacle')
  bevel(1.9, 0.14, 0.5, 0, 1.92, -0.85, 'siège', 0.03)
  bevel(1.9, 0.55, 0.12, 0, 2.25, -0.57, 'siège', 0.03, 0.15)
  // The wheel is built flat in x and y around the local origin, with the column along −z. The
  // pitch then tips everything together, so that the column runs down and forwards.
  within([-0.5, 2.3, -1.47], { pitch: -1 }, () => {
    add(ring(0.22, 0.022, 4, 12), 'garniture')
    // A spoke is moved half its length along x before it is turned, so that it starts at the hub
    // and not across it.
    for (const spoke of range(3))
      add(
        block(0.2, 0.025, 0.014)
          .translate(0.1, 0, 0)
          .rotateZ((TAU * spoke) / 3),
        'garniture',
      )
    put(cylinder([0.03, 0.035], 0.45, 6, 'z'), 0, 0, -0.22, 'garniture')
  })
  for (const x of [0.05, 0.18]) box(0.025, 0.4, 0.025, x, 1.95, -1.4, 'métal', -0.25)
}

/** Exhaust and fuel tank on the right, tool box and spare wheel on the left. */
function behindCab(truck: Truck): void {
  const { box, bevel, put } = truck
  put(cylinder(0.06, 1.9, 8), 1.2, 2.2, -0.7, 'métal')
  put(cylinder(0.085, 0.8, 8), 1.2, 2.45, -0.7, 'garniture')
  // The angles are 0, 1, 2 and 3 radians, so the bars guard the half of the silencer towards the
  // rear. Their circle of 0.09 is just outside its 0.085.
  for (const k of range(4))
    box(0.012, 0.75, 0.012, 1.2 + 0.09 * Math.cos(k), 2.45, -0.7 + 0.09 * Math.sin(k), 'métal')
  // Leans outwards from the top of the pipe, which ends at 2.2 + 0.95 = 3.15.
  put(cylinder(0.06, 0.2, 8).rotateZ(-0.6), 1.25, 3.2, -0.7, 'métal')
  bevel(0.42, 0.42, 1, 1.05, 1.15, -0.25, 'peinture', 0.08)
  put(plane(0.36, 0.09, '+x'), 1.262, 1.22, -0.25, stencil('DIESEL', 48, 12))
  bevel(0.42, 0.38, 0.9, -1.05, 1.12, -0.3, 'garniture', 0.03)
  for (const z of [-0.6, 0]) box(0.03, 0.05, 0.12, -1.27, 1.2, z, 'métal')
  // The spare goes through the same routine as the road wheels, but high up and near the left
  // side.
  mountWheel(truck, truckWheelParts(), -0.82, 1.95, -0.33)
  box(0.06, 0.9, 0.06, -0.82, 1.85, -0.1, 'métal')
}

function bed({ box, bevel }: Truck): void {
  const { width, length, middle, front } = BED
  // The floor's top is at 1.35, the height on which cargo sets its cases.
  box(width, 0.1, length, 0, 1.3, middle, 'bois')
  for (const s of SIDES) {
    bevel(0.06, 0.62, length, (width / 2) * s, 1.66, middle, 'peinture', 0.015)
    for (const stake of range(7))
      box(0.08, 0.66, 0.06, 1.245 * s, 1.66, -0.15 + (3.85 * stake) / 6, 'peinture')
    box(0.03, 0.03, length, 1.255 * s, 1.95, middle, 'métal')
  }
  // The front board alone: the rear one is added by openTail or shutTail.
  bevel(width, 0.62, 0.06, 0, 1.66, front, 'peinture', 0.015)
}

/** Point k of the cover's half ellipse, pulled towards its axis by the share `sag`. */
function arch(z: number, k: number, sag = 0): Vector3 {
  // k runs from the right edge at 0 to the left edge at 10. Point 5 is the crown, at 1.97 + 1.08 =
  // 3.05, or 3.014 with a sag of 1/30.
  const angle = (k * Math.PI) / COVER.steps
  const [x, y] = [(BED.width / 2) * Math.cos(angle), COVER.rise * Math.sin(angle)]
  return new Vector3(x * (1 - sag), COVER.foot + y * (1 - sag), z)
}

function coverEnd({ put }: Truck, z: number): void {
  // Eleven points from edge to edge; the shape closes itself along the foot. They are taken at z 0
  // because put moves the finished sheet to its place.
  const outline = range(COVER.steps + 1).map(k => arch(0, k))
  put(new ShapeGeometry(shapeOf(outline.map(({ x, y }) => [x, y]))), 0, 0, z, 'bâche')
}

function cover(truck: Truck, end: number): void {
  const { add, beam, box } = truck
  const { front, foot, lastBow, steps, strips, sag } = COVER
  for (const bow of range(strips + 1)) {
    // Spaced up to the last bow and not up to end, so a bow can stand up to 0.05 ahead of its seam
    // in the canvas of a shut truck.
    const z = lerp(front, lastBow, bow / strips)
    for (const k of range(steps)) beam(arch(z, k), arch(z, k + 1), 0.02, 'garniture', 4)
  }
  for (const k of range(steps)) {
    for (const strip of range(strips)) {
      // Gives the two neighbouring arch points at the share t of the way along a strip. Strip 2 at
      // t 0.5 lies at 2.5 / 5, halfway down the cover.
      const across = (t: number, pull = 0) =>
        [k, k + 1].map(i => arch(lerp(front, end, (strip + t) / strips), i, pull))
      // Near edge, middle and far edge of one panel. The middle alone is pulled in, so the canvas
      // dips between its supports.
      const [[a, b], [c, d], [e, f]] = [across(0), across(0.5, sag), across(1)]
      // Two triangles on either side of the sagging middle line, with the points ordered so that
      // the normals look outwards.
      add(triangles([a, b, d, a, d, c, c, d, f, c, f, e]), 'bâche')
    }
  }
  for (const s of SIDES) {
    const x = 1.26 * s
    // A skirt that hangs from the foot of the arch to 1.85, over the top of the sideboard. Both
    // sides list their points in the same order, which is right for +x; the outward direction
    // makes the fan reverse them on the left.
    add(
      fanGeometry(
        [
          [x, 1.85, front],
          [x, foot, front],
          [x, foot, end],
          [x, 1.85, end],
        ],
        [s, 0, 0],
      ),
      'bâche',
    )
    for (const loop of range(9)) box(0.02, 0.2, 0.04, 1.278 * s, 1.77, -0.05 + (3.65 * loop) / 8, 'sangle')
    beam([x, 1.85, front], [x, 1.85, end], 0.012, 'sangle', 3)
  }
  // The front is closed on both kinds of truck; the rear sheet comes from shutTail.
  coverEnd(truck, front)
}

function openTail({ box, bevel, put, within }: Truck): void {
  // The rolled-up flap is shorter than the bed is wide, since the arch is only about 1.32 across
  // at this height.
  put(cylinder(0.12, 0.56 * BED.width, 8, 'x'), 0, 2.88, 3.7, 'bâche')
  for (const s of SIDES) box(0.04, 0.4, 0.03, 0.5 * s, 2.8, 3.81, 'sangle')
  // The frame's origin is the hinge and the board hangs below it. A pitch of 0 would let it drop
  // straight down; −1.35 swings its free end out behind the truck, to about z 4.4.
  within([0, 1.33, 3.82], { pitch: -1.35 }, () => bevel(BED.width, 0.6, 0.06, 0, -0.3, 0, 'peinture', 0.015))
  for (const s of SIDES)
    for (const link of range(4))
      put(ring(0.03, 0.008, 3, 6).rotateY(QUARTER), 1.19 * s, 1.6 - 0.07 * link, 3.84 + 0.05 * link, 'métal')
}

function cargo({ box, bevel, put, within }: Truck, random: Generator): void {
  for (const i of range(9)) {
    // Three draws for each case, in this order; one more or fewer would change all the cases after
    // it. Widths run from 0.55 to 0.85, heights from 0.36 to 0.6, and the yaw stays within 0.125
    // either way.
    const [w, h, yaw] = [0.55 + 0.3 * random(), 0.36 + 0.24 * random(), 0.25 * (random() - 0.5)]
    const x = -0.75 + 0.75 * (i % 3)
    const y = 1.35 + h / 2
    // Rows lie at 3.25, 2.5 and 0.55: the last is pushed 1.2 further in, which leaves a gap in the
    // load.
    const z = 3.25 - 0.75 * Math.floor(i / 3) - (i >= 6 ? 1.2 : 0)
    within([x, y, z], { yaw }, () => {
      bevel(w, h, 0.5, 0, 0, 0, 'caisse', 0.02)
      box(w + 0.01, 0.05, 0.51, 0, 0.2 * h, 0, 'bande')
      // The first three cases form the row nearest the tail, so the texts are where they can be
      // seen. At 0.258 they clear the band, whose face is at 0.255.
      if (i < CARGO_TEXTS.length) put(plane(0.7 * w, 0.1), 0, -0.02, 0.258, stencil(CARGO_TEXTS[i], 48, 12))
    })
  }
}

function shutTail(truck: Truck): void {
  coverEnd(truck, BED.rear)
  for (const s of SIDES) {
    // Both pairs start at y 2; this one ends at 2.9, under an arch that is about 3.02 high here.
    truck.box(0.03, 0.9, 0.02, 0.27 * s, 2.45, 3.812, 'sangle')
    truck.box(0.03, 0.74, 0.02, 0.8 * s, 2.37, 3.812, 'sangle') // the cover is lower there
  }
  truck.bevel(BED.width, 0.62, 0.06, 0, 1.66, BED.rear, 'peinture', 0.015)
}

function rear({ box, bevel, put }: Truck): void {
  for (const s of SIDES) {
    box(0.22, 0.2, 0.06, 0.95 * s, 1.05, 3.85, 'garniture')
    put(lens(0.08, 0.08, '#7a0c08'), 0.99 * s, 1.11, 3.885, 'feux')
    put(lens(0.08, 0.05, '#b05a0c'), 0.9 * s, 1.11, 3.885, 'feux')
    put(flatColorGeometry(disc(0.035, 6, '+z'), '#8a1008'), 1.02 * s, 0.98, 4.025, 'feux')
    // Flaps hang behind the rear and the front wheels, as +z is backwards.
    for (const z of [REAR + 0.62, FRONT + 0.6]) box(0.4, 0.92, 0.015, 0.98 * s, 0.81, z, 'garniture') // mud flaps
  }
  bevel(2.2, 0.18, 0.2, 0, 0.98, 3.92, 'garniture', 0.03)
  put(flatRing(0.06, 0.02, 4, 8), 0, 0.9, 4.1, 'métal')
  box(0.12, 0.1, 0.2, 0, 0.9, 3.98, 'métal')
  // A plane looks along +z by default, which is the way the truck's tail faces. The bumper ends at
  // 4.02, just short of the text.
  put(plane(0.55, 0.13), 0.35, 0.98, 4.025, stencil('MET-03'))
}
