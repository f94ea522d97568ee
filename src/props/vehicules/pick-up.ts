// An old two-tone pickup: its driver's door open, an empty gun rack behind the bench, a padlocked tool box across
// the bed.

import type { Group } from 'three'
import { useSkyReflection } from '../../effects/air/vitre'
import type { Profile } from '../../shared/shapes'
import {
  archPoints,
  cylinder,
  disc,
  fanGeometry,
  plane,
  range,
  ring,
  SIDES,
  sideProfileExtrusion,
  vault,
} from './formes'
import { type VehicleBuilder, vehicleBuilder, vehicleMerge } from './kit'
import { carMaterials, carWheelMaterials, decal, materialFamily, paint, stencilDecal } from './matieres'
import { carWheelParts, mountCarWheel } from './roues'
import { carPlateTexture, stencilTextTexture, treadPlateTexture } from './textures'
import { type CarWear, carWearMaterial } from './usure'

const SEED = 81
/**
 * The wheels stand at half the track, 0.83, which is written out again in the wheels function;
 * change both together.
 */
const PICKUP_DIMS = { width: 2, front: -1.55, rear: 1.5, r: 0.37, track: 1.66 }
const { front: FRONT, rear: REAR, r: R } = PICKUP_DIMS
/**
 * The wear that painted parts start from; materials overrides single values by name.
 */
const WEAR: CarWear = { wheels: [FRONT, REAR], r: R, rust: 1.7, chips: 1.2 }
/** The nose's bevel swells it by this much; the grille stands forward with it. */
const NOSE_BEVEL = 0.04

// biome-ignore format: an outline of [z, y]
const NOSE: Profile = [
  [-2.4, 0.42], [-2.47, 0.55], [-2.47, 0.98], [-2.38, 1.06], [-0.86, 1.1], [-0.86, 0.42],
  ...archAbove(0.42, FRONT, 0.48),
]
// biome-ignore format: an outline of [z, y]
const BED_SIDE: Profile = [
  [0.86, 0.66], [0.86, 1.3], [2.46, 1.3], [2.46, 0.66], ...archAbove(0.66, REAR, 0.5),
]
// biome-ignore format: the corners of each pane, and which way it looks
const PANES = [
  [[[-0.95, 1.11, -0.78], [0.95, 1.11, -0.78], [0.92, 1.71, -0.52], [-0.92, 1.71, -0.52]], [0, 0, -1]],
  [[[-0.85, 1.16, 0.795], [0.85, 1.16, 0.795], [0.85, 1.66, 0.795], [-0.85, 1.66, 0.795]], [0, 0, 1]],
  [[[0.975, 1.12, -0.74], [0.95, 1.7, -0.48], [0.955, 1.7, 0.64], [0.975, 1.12, 0.64]], [1, 0, 0]],
] as const

/** The part of a wheel's arch over the panel's lower edge. */
function archAbove(edge: number, axle: number, radius: number): Profile {
  // The angle at which the arch's circle, centred at wheel height, crosses the panel's lower edge.
  // For the bed, (0.66 - 0.37) / 0.5 = 0.58 gives 0.62 radian, so the arch meets the edge 0.41
  // either side of the axle. An edge further than radius from R would give NaN. NOSE and BED_SIDE
  // call this while the module loads, so it must stay a hoisted function, and R must be set above
  // them.
  const from = Math.asin((edge - R) / radius)
  return archPoints(axle, R, radius, 8, from, Math.PI - from)
}

/**
 * The names a part may use as its slot are the keys of the table below, checked by the compiler.
 */
type Pickup = VehicleBuilder<keyof ReturnType<typeof materials>>

/**
 * There are no variants. The info has neither spots nor a cabin lamp, so headlights finds nothing
 * to light on this model.
 */
export function buildPickup(): Group {
  const pickup = vehicleBuilder(SEED, materials())
  // The order decides each part's grain, as the shade is seeded by place in the list. A new part
  // disturbs the fewest others at the end.
  for (const build of [nose, grille, cab, glazing, interior, openDoor, bed, tail, toolBox, wheels])
    build(pickup)
  // This merge lets neither the glass nor the transparent lettering cast a shadow.
  return vehicleMerge(pickup.parts, 'pick-up', {
    box: [2.1, 5.1],
    wheels: { front: FRONT, rear: REAR, track: PICKUP_DIMS.track },
  })
}

function materials() {
  // A family of its own: words such as "vitre" are fixed by whoever asks first, and under plain
  // "voiture" another car's glass could be handed back here.
  const { named, plain, glass } = materialFamily('voiture:pickup')
  // Later values win, so "rouge" with {} keeps a rust of 1.7 while "blanc" lowers it to 1.2 and
  // keeps the chips.
  const worn = (word: string, wear: CarWear, ...look: Parameters<typeof paint>) =>
    named(word, () => carWearMaterial(paint(...look), { ...WEAR, ...wear }))
  // The plates belong to the family that the cars share. The factor replaces the decal's usual -2;
  // a more negative one pulls the plate further forward in depth, so front and rear need a
  // material each.
  const plate = (word: string, polygonOffsetFactor: number) =>
    carMaterials.named(`plaque:${word}`, () =>
      decal({
        map: carPlateTexture('MAINE', '7183 BG', '#e8e6dc', '#1a2a5a'),
        roughness: 0.5,
        polygonOffsetFactor,
      }),
    )
  const map = treadPlateTexture()
  // Made once and entered under two names below, so both slots give the very same material.
  const chrome = worn('chrome', { rust: 0.9, chips: 0, dust: 0.6 }, '#a4a8aa', 0.25, 0.95, 1.1)
  return {
    ...carWheelMaterials(),
    rouge: worn('rouge', {}, '#6e2a20', 0.62, 0.25, 0.5),
    blanc: worn('blanc', { rust: 1.2 }, '#bdb6a2', 0.6, 0.2, 0.5),
    garniture: worn('garniture', { rust: 0.8 }, '#1a1a19', 0.75, 0.3, 1),
    chrome,
    brûlé: chrome,
    vitre: glass({ color: '#1a2024', opacity: 0.38 }),
    habitacle: plain('habitacle', '#1d1b18', 0.9),
    banquette: plain('banquette', '#4a2e1e', 0.55),
    phare: plain('phare', '#c8ccc4', 0.15, 0.6),
    clignotant: plain('clignotant', '#b0601a', 0.3),
    feu: plain('feu-arrière', '#6a0c0a', 0.3),
    fond: plain('fond', '#050505', 1),
    alu: named('alu', () =>
      useSkyReflection(paint('#d0d4d6', 0.35, 0.85, 1, { map, bumpMap: map, bumpScale: 1.5 })),
    ),
    cadenas: plain('cadenas', '#a88838', 0.35, 0.8),
    plaqueAvant: plate('me-avant', -2),
    plaqueArrière: plate('me-arrière', -4),
    lettres: named('ford', () =>
      stencilDecal(stencilTextTexture('F O R D', 64, 12, '#cfc8b4'), { roughness: 0.6 }),
    ),
  }
}

function nose({ add, bevel, put }: Pickup): void {
  add(sideProfileExtrusion(NOSE, PICKUP_DIMS.width, NOSE_BEVEL), 'rouge')
  bevel(1.66, 0.05, 1.5, 0, 1.12, -1.66, 'rouge', 0.02)
  // The dark lining of the wheel well. Its 0.5 is a little over the 0.48 cut in NOSE, so its rim
  // stays hidden behind the panel.
  for (const s of SIDES) put(vault(0.5, 0.36, 10, true), 0.78 * s, R, FRONT, 'fond')
}

function grille({ box, bevel, put, within }: Pickup): void {
  // Nothing is turned here; the frame only shifts the grille forward by the bevel. Depths inside
  // are therefore measured against the outline of NOSE, before it swells.
  within([0, 0, -NOSE_BEVEL], {}, () => {
    box(1.62, 0.34, 0.03, 0, 0.8, -2.48, 'fond')
    for (const y of [0.97, 0.63]) box(1.66, 0.04, 0.04, 0, y, -2.5, 'chrome')
    for (const s of SIDES) box(0.04, 0.34, 0.04, 0.83 * s, 0.8, -2.5, 'chrome')
    for (const y of [0.72, 0.8, 0.88]) box(0.86, 0.02, 0.02, 0, y, -2.5, 'chrome')
    for (const x of [-0.62, 0.62]) {
      put(cylinder(0.085, 0.03, 10, 'z'), x, 0.82, -2.49, 'phare')
      put(ring(0.095, 0.015), x, 0.82, -2.505, 'chrome')
      box(0.12, 0.05, 0.03, x, 0.68, -2.5, 'clignotant')
    }
  })
  // Outside the frame, so these depths are final: the bumper's face is at -2.63 and the plate 5 mm
  // before it.
  bevel(2.06, 0.16, 0.14, 0, 0.55, -2.56, 'chrome', 0.03)
  put(plane(0.3, 0.15, '-z'), 0, 0.55, -2.635, 'plaqueAvant')
}

function cab({ beam, box, bevel }: Pickup): void {
  box(1.94, 0.06, 1.6, 0, 0.44, -0.05, 'garniture') // floor
  bevel(1.98, 0.66, 0.06, 0, 0.77, 0.76, 'rouge', 0.02) // back wall
  bevel(1.92, 0.66, 0.06, 0, 1.43, 0.76, 'blanc', 0.02)
  // A whole panel on this side only. The driver's side has just a sill and a rear post, and
  // openDoor hangs the rest.
  bevel(0.06, 0.66, 1.62, 0.97, 0.77, -0.05, 'rouge', 0.02) // passenger's side
  box(0.07, 0.12, 1.62, -0.965, 0.5, -0.05, 'rouge') // driver's sill and post
  box(0.06, 0.66, 0.12, -0.97, 0.77, 0.7, 'rouge')
  box(1.9, 0.44, 0.06, 0, 0.85, -0.82, 'habitacle')
  bevel(1.92, 0.07, 1.22, 0, 1.78, 0.1, 'blanc', 0.03)
  // The front post leans back from z = -0.8 to -0.5, and the roof rail starts where it ends. All
  // three stop at 1.74, just under the roof at 1.745.
  for (const s of SIDES) {
    beam([0.96 * s, 1.1, -0.8], [0.93 * s, 1.74, -0.5], 0.035, 'blanc')
    beam([0.96 * s, 1.1, 0.71], [0.94 * s, 1.74, 0.68], 0.045, 'blanc')
    beam([0.94 * s, 1.74, -0.5], [0.94 * s, 1.74, 0.68], 0.02, 'blanc')
  }
}

function glazing({ add, beam, box }: Pickup): void {
  // Windscreen, back window and passenger's window. The back wall is solid, so its pane lies 5 mm
  // behind the painted face; the driver's pane is in his door.
  for (const [corners, out] of PANES) add(fanGeometry(corners, out), 'vitre')
  for (const z of [-0.2, 0.15]) box(0.03, 0.05, 0.02, 1.01, 0.95, z, 'fond')
  box(0.03, 0.03, 0.12, 1.015, 1, 0.45, 'chrome') // the passenger's handle
  for (const x of [-0.4, 0.4]) beam([x, 1.13, -0.76], [x + 0.36, 1.14, -0.74], 0.008, 'garniture', 4)
}

function interior({ add, beam, box, bevel, put, within }: Pickup): void {
  // Two rows of two hooks. They start at z = 0.74, inside the back wall, whose inner face is at
  // 0.73, so no gap shows; a second short piece turns the tip up.
  for (const y of [1.35, 1.55]) {
    for (const x of [-0.5, 0.5]) {
      // a hook of the gun rack
      beam([x, y, 0.74], [x, y, 0.66], 0.012, 'garniture', 4)
      beam([x, y, 0.66], [x, y + 0.06, 0.65], 0.012, 'garniture', 4)
    }
  }
  bevel(1.8, 0.16, 0.55, 0, 0.62, 0.35, 'banquette', 0.04)
  bevel(1.8, 0.62, 0.14, 0, 1, 0.64, 'banquette', 0.04, 0.12)
  // Three slits in the backrest, each 0.25 further right, 0.1 lower and 0.3 radian more tilted
  // than the last.
  for (const tear of range(3))
    put(plane(0.2, 0.008, '-z').rotateZ(0.3 * tear), -0.3 + 0.25 * tear, 1.1 - 0.1 * tear, 0.565, 'habitacle')
  // The origin is the steering wheel's hub. The column runs 0.445 along local -z, which the pitch
  // brings to about z = -0.79, the inner face of the bulkhead.
  within([-0.42, 1.18, -0.45], { pitch: -0.7 }, () => {
    add(ring(0.21, 0.014, 4, 14), 'habitacle')
    for (const t of [0.5, Math.PI - 0.5]) // spokes
      beam([0, 0, 0], [0.2 * Math.cos(t), 0.2 * Math.sin(t), 0], 0.012, 'habitacle', 4)
    put(cylinder([0.03, 0.035], 0.45, 6, 'z'), 0, 0, -0.22, 'habitacle')
  })
  beam([-0.3, 1.08, -0.55], [-0.12, 0.98, -0.5], 0.01, 'chrome', 4)
  box(1.6, 0.14, 0.2, 0, 1.12, -0.63, 'habitacle')
  // The dials face the driver, 5 mm clear of the dashboard's rear face at -0.53.
  for (const x of [-0.52, -0.32]) put(disc(0.05, 8, '+z'), x, 1.14, -0.525, 'phare')
}

function openDoor({ beam, box, bevel, put, within }: Pickup): void {
  // The hinge is at the front edge, at ground height so that y keeps its meaning. About 60 degrees
  // outwards takes the free edge, 1.4 away, to x = -2.18.
  within([-0.97, 0, -0.74], { yaw: -1.05 }, () => {
    bevel(0.06, 0.58, 1.4, 0, 0.8, 0.7, 'rouge', 0.02)
    box(0.03, 0.54, 0.04, 0, 1.39, 1.35, 'blanc')
    box(0.03, 0.04, 1.32, 0, 1.66, 0.7, 'blanc')
    box(0.015, 0.5, 1.28, 0, 1.38, 0.7, 'vitre')
    box(0.02, 0.5, 1.3, 0.035, 0.78, 0.7, 'habitacle')
    box(0.03, 0.03, 0.12, -0.04, 1, 1.15, 'chrome')
  })
  // The mirrors are fixed to the cab, outside the door's frame, so the driver's does not swing
  // with his door.
  for (const s of SIDES) {
    beam([0.95 * s, 1.15, -0.71], [1.2 * s, 1.35, -0.76], 0.012, 'chrome') // mirror
    put(cylinder(0.08, 0.025, 10, 'z'), 1.22 * s, 1.4, -0.76, 'chrome')
  }
  beam([0.95, 1.76, 0.66], [0.98, 2.96, 0.64], 0.006, 'garniture', 3) // aerial
}

function bed({ box, bevel, put }: Pickup): void {
  for (const s of SIDES) {
    // The outline is extruded about x = 0 to the panel's thickness, then moved out to its side.
    put(sideProfileExtrusion(BED_SIDE, 0.07, 0.015), 0.965 * s, 0, 0, 'rouge')
    box(0.11, 0.03, 1.6, 0.95 * s, 1.31, 1.66, 'blanc')
    put(vault(0.51, 0.34, 10, true), 0.76 * s, R, REAR, 'fond')
    // The wheel house inside the bed: its top, at 0.94, rises through the floor, which ends at
    // 0.76.
    put(vault(0.52, 0.32, 10, false), 0.74 * s, 0.42, REAR, 'rouge')
  }
  bevel(1.94, 0.64, 0.06, 0, 0.98, 0.86, 'rouge', 0.015)
  box(1.88, 0.04, 1.6, 0, 0.74, 1.66, 'garniture')
  for (const s of SIDES) box(0.1, 0.2, 1.85, 0.45 * s, 0.63, 1.62, 'garniture') // frame, from the cab to the bumper
  // Six ribs from x = -0.75 to 0.75, standing on the floor's surface at 0.76.
  for (const rib of range(6)) box(0.04, 0.02, 1.55, -0.75 + 0.3 * rib, 0.77, 1.66, 'rouge')
}

function tail({ box, bevel, put }: Pickup): void {
  bevel(1.96, 0.64, 0.07, 0, 0.98, 2.46, 'rouge', 0.02)
  put(plane(0.9, 0.14), 0, 1.12, 2.5, 'lettres')
  for (const s of SIDES) {
    // The lamp reaches 2.52 and its chrome backing only 2.505. The backing is 1 cm larger all
    // round, so it shows as a rim.
    box(0.1, 0.22, 0.03, 0.86 * s, 1.08, 2.505, 'feu')
    box(0.12, 0.24, 0.02, 0.86 * s, 1.08, 2.495, 'chrome')
  }
  bevel(2.04, 0.14, 0.16, 0, 0.55, 2.56, 'chrome', 0.03)
  put(plane(0.3, 0.15), 0, 0.78, 2.5, 'plaqueArrière')
}

function toolBox({ box, bevel, put }: Pickup): void {
  // Its underside, at 1.32, sinks 5 mm into the bed's rails, whose tops are at 1.325, so the box
  // rests on both sides.
  bevel(1.98, 0.42, 0.5, 0, 1.53, 1.18, 'alu', 0.02)
  bevel(1.089, 0.05, 0.275, 0, 1.3, 1.18, 'alu', 0.02)
  // Two lids, each from 0.015 to 0.975 off the centre, which leaves a 3 cm gap between them. Each
  // has two hinges along the rear edge; the latch and the padlock face the cab.
  for (const s of SIDES) bevel(0.96, 0.04, 0.52, 0.495 * s, 1.76, 1.18, 'alu', 0.01)
  for (const x of [-0.7, -0.25, 0.25, 0.7]) box(0.08, 0.025, 0.03, x, 1.74, 1.43 + 0.012, 'chrome')
  box(0.06, 0.08, 0.02, 0.3, 1.68, 0.918, 'chrome')
  box(0.05, 0.05, 0.025, 0.3, 1.61, 0.9, 'cadenas')
  put(ring(0.018, 0.005, 3, 8, Math.PI), 0.3, 1.64, 0.9, 'chrome')
}

function wheels(pickup: Pickup): void {
  // Parts are made afresh for each wheel, because placing a geometry moves it for good. R is both
  // the tyre's radius and the height of its centre.
  for (const z of [FRONT, REAR])
    for (const s of SIDES) mountCarWheel(pickup, carWheelParts(R, 0.25, { cap: 'grand' }), 0.83 * s, R, z)
}
