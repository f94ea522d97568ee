// A heap of field equipment in one of four arrangements: a strapped stack, cases beside a wooden crate, a pallet
// of drums, a sentry's chair beside the crate that holds his coffee. A crate's front is its own +z.

import type { Group } from 'three'
import { type Generator, pick, rng } from '../../shared/random'
import type { Triple } from '../../world/types'
import { cylinder, flatRing, plane, QUARTER, range, ring, SIDES } from './formes'
import { type VehicleBuilder, vehicleBuilder, vehicleMerge } from './kit'
import { materialFamily, paint, stencilDecal } from './matieres'
import { STENCIL_WHITE, stencilTextTexture } from './textures'
import { vehicleWearMaterial, type WearAmounts } from './usure'

/**
 * Builds one heap of equipment and returns it as a single merged group. The variant picks an
 * arrangement and its footprint; the arrangement adds parts to one shared heap, and the merge
 * reads them once it has returned. Lidded crates come from one routine that works in a frame of
 * its own, with y 0 at the crate's floor, so they are stacked by giving heights. The heap also
 * carries a random stream seeded from the variant, from which painted crates draw their markings
 * in the order in which they are built.
 */
const SEED = 91
const FRONT_TEXTS = ['MET-03', 'BIO-2', 'CAMP 7', 'USAMRIID', 'SAMPLES', 'FRAGILE', 'NBC KIT', 'LAB 4']
/**
 * The foot is the top of the pallet: 0.022 of runner, 0.1 of block and 0.022 of board. If the
 * pallet in drums changes, this must follow, or the drums sink or float.
 */
const DRUM = { foot: 0.144, height: 0.88, radius: 0.28 }

/** With the width and depth that it takes. */
type Arrangement = [arrange: (heap: Heap) => void, w: number, d: number]

/** For any variant that names none of the others. */
const PALLET: Arrangement = [drums, 2.2, 1.1]
/**
 * The position is the variant modulo four, so 5 gives cases. A variant such as −1 or 1.5 finds no
 * entry and falls back to the pallet.
 */
const ARRANGEMENTS: Arrangement[] = [[stack, 2.2, 1.1], [cases, 2.1, 1.1], PALLET, [post, 1.6, 0.7]]

const family = materialFamily('caisses')

interface Heap extends VehicleBuilder<keyof ReturnType<typeof materials>> {
  variant: number
  random: Generator
}

export function buildEquipmentCrates(variant = 0): Group {
  // Variants 0 and 4 share the stack but not the seed, so their markings come from different
  // streams.
  const heap = { ...vehicleBuilder(SEED, materials()), variant, random: rng(700 + variant) }
  const [arrange, ...box] = ARRANGEMENTS[variant % ARRANGEMENTS.length] ?? PALLET
  arrange(heap)
  return vehicleMerge(heap.parts, 'caisses de matériel', { box })
}

function materials() {
  const { named, plain, metal } = family
  const worn = (word: string, wear: WearAmounts, color: string, roughness: number, metalness: number) =>
    named(word, () => vehicleWearMaterial(paint(color, roughness, metalness, 0.6), wear))
  // Parts ask for these keys. The word given to the family is separate: jaune, for one, goes by
  // 'bande' there.
  return {
    olive: worn('olive', { mud: 0.12, rust: 0.2 }, '#4f5838', 0.6, 0.3),
    gris: worn('gris', { mud: 0.1, rust: 0.1, dust: 0.8, chips: 0.8 }, '#3b3f42', 0.5, 0.35),
    fût: worn('fut', { mud: 0.1, rust: 0.5, chips: 0.7 }, '#2a4a7a', 0.45, 0.3),
    alu: metal('alu', '#a7abad', 0.32, 0.9),
    métal: metal('métal', '#66686a', 0.4, 0.85),
    noir: plain('noir', '#161718', 0.7),
    jaune: plain('bande', '#d8b42a', 0.7),
    bois: plain('bois', '#8a6a42', 0.9),
    boisSombre: plain('bois-sombre', '#5f4a30', 0.92),
    corde: plain('corde', '#9a8a62', 0.95),
    émail: plain('émail', '#f0ece0', 0.35),
    café: plain('café', '#1e120a', 0.2),
    siège: plain('siège', '#c8a038', 0.95),
    sangle: plain('sangle', '#2c2a22', 0.9),
  }
}

/**
 * The colour belongs in the name because FRAGILE can be white on a painted crate and is red on the
 * wooden one.
 */
const stencil = (text: string, w: number, h: number, colour = STENCIL_WHITE, name = text) =>
  family.named(`pochoir:${name}:${colour}`, () => stencilDecal(stencilTextTexture(text, w, h, colour)))

function stack(heap: Heap): void {
  crate(heap, [1, 0.5, 0.6], [0, 0, 0], 0, 'olive')
  // It starts at 0.513 because the corner guards of the crate below end at 0.5 − 0.015 + 0.0275 =
  // 0.5125.
  crate(heap, [1, 0.5, 0.6], [0.04, 0.513, 0], 0.06, 'olive')
  crate(heap, [0.7, 0.36, 0.5], [-0.05, 1.03, 0.02], -0.1, 'alu')
  // Passes over the second crate's lid and under the aluminium case, so the strap binds the two
  // olive crates alone.
  heap.box(1.03, 0.008, 0.05, 0, 1.032, 0, 'sangle')
  for (const s of SIDES) heap.box(0.008, 1.02, 0.05, 0.516 * s, 0.51, 0, 'sangle')
  heap.box(0.02, 0.07, 0.06, 0.525, 0.561, 0, 'métal')
  crate(heap, [0.9, 0.46, 0.55], [1.05, 0, 0.1], 0.25, 'gris')
}

function cases(heap: Heap): void {
  crate(heap, [0.6, 0.26, 0.42], [0, 0, 0], 0, 'alu')
  crate(heap, [0.6, 0.26, 0.42], [0.03, 0.272, 0], 0.1, 'alu')
  heap.within([0.95, 0, -0.05], { yaw: -0.12 }, () => woodenCrate(heap, [1.1, 0.7, 0.8]))
  // The wooden crate's metal corners end at 0.705 and this case's own guards reach 0.0075 below
  // its floor, so 0.72 keeps the two apart.
  crate(heap, [0.55, 0.24, 0.38], [0.9, 0.72, -0.05], 0.4, 'gris')
}

function drums(heap: Heap): void {
  const { box } = heap
  const rows = [-0.45, 0, 0.45]
  // Seven boards at a pitch of 1/6 run from z −0.5 to 0.5 and leave gaps of about 0.047.
  for (const board of range(7)) box(1.2, 0.022, 0.12, 0, 0.133, -0.5 + board / 6, 'bois')
  for (const z of rows) box(1.2, 0.022, 0.1, 0, 0.011, z, 'bois')
  for (const x of [-0.55, 0, 0.55]) for (const z of rows) box(0.1, 0.1, 0.1, x, 0.072, z, 'boisSombre')
  for (const z of [-0.25, 0.25]) for (const x of [-0.3, 0.3]) drum(heap, x, z)
  crate(heap, [0.8, 0.46, 0.6], [1.25, 0, 0.2], 0.3, 'olive')
}

/** The mug and the flask are larger than life: one tells them from a few steps away. */
function post(heap: Heap): void {
  heap.within([-0.42, 0, 0.05], { yaw: 0.15 }, () => {
    const { put } = heap
    const [w, h, d] = [0.7, 0.48, 0.46]
    crate(heap, [w, h, d], [0, 0, 0], 0, 'olive')
    // A lid's top lies 0.006 above h, and half the mug's height is 0.065, hence 0.071. The flask's
    // 0.146 is found in the same way.
    put(cylinder(0.062, 0.13, 10), 0.18, h + 0.071, 0.08, 'émail')
    // The mug is a closed cylinder that ends at h + 0.136, so the coffee has to rise above that to
    // be seen.
    put(cylinder(0.054, 0.004, 10), 0.18, h + 0.137, 0.08, 'café') // at its brim
    // The half ring is made bulging upwards; the turn sends the bulge to +x, away from the mug,
    // with its ends sunk in the wall.
    put(ring(0.04, 0.011, 4, 8, Math.PI).rotateZ(-QUARTER), 0.24, h + 0.071, 0.08, 'émail')
    put(cylinder(0.06, 0.28, 10), -0.14, h + 0.146, -0.06, 'alu')
    put(cylinder(0.045, 0.08, 10), -0.14, h + 0.326, -0.06, 'fût')
  })
  heap.within([0.45, 0, 0], { yaw: -0.2 }, () => campChair(heap))
}

/** Folding, of canvas. Whoever sits in it looks along −z. */
function campChair({ beam, box }: Heap): void {
  const half = 0.27
  for (const x of [-half, half]) {
    beam([x, 0, -0.24], [x, 0.46, 0.22], 0.016, 'métal', 5)
    beam([x, 0, 0.24], [x, 0.46, -0.22], 0.016, 'métal', 5)
    beam([x, 0.4, 0.2], [x, 1, 0.32], 0.018, 'métal', 5)
    beam([x, 0.46, -0.22], [x, 0.66, -0.22], 0.014, 'métal', 5)
    box(0.055, 0.025, 0.5, x, 0.67, 0.01, 'bois')
  }
  box(2 * half, 0.025, 0.46, 0, 0.46, 0, 'siège')
  // The tilt follows the back posts, which go 0.12 back over a rise of 0.6, an angle of about 0.2.
  box(2 * half + 0.03, 0.4, 0.025, 0, 0.78, 0.285, 'siège', 0.2)
}

function drum({ put }: Heap, x: number, z: number): void {
  const { foot, height, radius } = DRUM
  const middle = foot + height / 2
  put(cylinder(radius, height, 12), x, middle, z, 'fût')
  for (const hoop of [0.33, 0.66]) put(flatRing(0.283, 0.012, 3, 12), x, foot + hoop * height, z, 'fût')
  put(flatRing(0.27, 0.016, 3, 12), x, foot + height, z, 'métal')
  // This 1.029 and the band's 0.848 are not derived from DRUM. They suit a drum whose top is at
  // 0.144 + 0.88 = 1.024 and must be moved with it.
  put(cylinder(0.03, 0.02, 6), x + 0.15, 1.029, z + 0.08, 'métal')
  put(cylinder(0.285, 0.07, 12), x, 0.848, z, 'jaune')
  // Pushed out past the wall first, then turned about the drum's axis, so that the label looks
  // away from the middle of the pallet. At x 0.3, z 0.25 the angle is about 0.88.
  const warning = plane(0.16, 0.12).translate(0, 0, 0.286).rotateY(Math.atan2(x, z))
  put(warning, x, middle, z, stencil('◆ HAZ', 24, 18, '#e8901a'))
}

function crate(heap: Heap, size: Triple, origin: Triple, yaw: number, shell: 'olive' | 'gris' | 'alu'): void {
  const { box, bevel } = heap
  const [w, h, d] = size
  // A crate 0.26 high gets a lid of 0.062; the limit of 0.12 is reached at a height of 0.5.
  const lid = Math.min(0.12, 0.24 * h)
  const body = h - lid
  heap.within(origin, { yaw }, () => {
    bevel(w, body, d, 0, body / 2, 0, shell, 0.025)
    bevel(w + 0.012, lid, d + 0.012, 0, body + lid / 2 + 0.006, 0, shell, 0.022)
    // The dark seam is wider than the body but narrower than the lid, so it shows as a thin line
    // under the lid's edge.
    box(w + 0.004, 0.012, d + 0.004, 0, body + 0.004, 0, 'noir')
    if (shell === 'alu')
      for (const rib of [0.3, 0.65]) box(w + 0.014, 0.025, d + 0.014, 0, rib * body, 0, shell)
    else
      for (const sx of SIDES)
        for (const sz of SIDES)
          box(0.05, 0.92 * body, 0.016, 0.3 * w * sx, 0.48 * body, (d / 2 + 0.006) * sz, shell)
    ironwork(heap, size, body)
    // An aluminium case draws no random numbers, so changing a shell to or from it alters the
    // markings of the crates built later.
    if (shell !== 'alu') markings(heap, size, body)
  })
}

/** Latches, handles and corner guards. */
function ironwork({ box, put }: Heap, [w, h, d]: Triple, body: number): void {
  for (const s of SIDES) {
    box(0.07, 0.07, 0.015, 0.3 * w * s, body - 0.02, d / 2 + 0.014, 'métal')
    box(0.05, 0.1, 0.02, 0.3 * w * s, body + 0.02, d / 2 + 0.024, 'métal', 0.18)
  }
  for (const s of SIDES) {
    for (const z of [-0.08, 0.08]) box(0.016, 0.05, 0.03, (w / 2 + 0.01) * s, 0.7 * body, z, 'métal')
    put(cylinder(0.011, 0.2, 5, 'z'), (w / 2 + 0.03) * s, 0.7 * body, 0, 'noir')
  }
  // Set in by 0.015 with a half size of 0.0275, the guards stand 0.0125 proud of the sides and
  // top.
  for (const sx of SIDES)
    for (const sz of SIDES)
      for (const y of [0.02, h - 0.015])
        box(0.055, 0.055, 0.055, (w / 2 - 0.015) * sx, y, (d / 2 - 0.015) * sz, 'métal')
}

function markings({ box, put, random, variant }: Heap, [w, h, d]: Triple, body: number): void {
  if (random() < 0.6) box(w + 0.016, 0.045, d + 0.016, 0, 0.25 * body, 0, 'jaune')
  const front = stencil(pick(random, FRONT_TEXTS), 48, 12)
  // At 0.017 the text clears the battens, which reach 0.014 in front of the body, and the yellow
  // band, which reaches 0.008.
  put(plane(0.55 * w, Math.min(0.12, 0.28 * body)), 0, 0.55 * body, d / 2 + 0.017, front)
  const stock = stencil(`NSN 81${30 + variant}`, 48, 10, STENCIL_WHITE, `N${variant}`)
  put(plane(0.35 * w, 0.07, '+y'), 0.22 * w, h + 0.013, 0, stock)
}

function woodenCrate({ box, put }: Heap, [w, h, d]: Triple): void {
  box(w - 0.06, h - 0.06, d - 0.06, 0, h / 2, 0, 'boisSombre')
  // A height of 0.7 gives five rows at a pitch of 0.136, with boards of 0.118 and gaps of 0.018
  // through which the dark core shows.
  const rows = Math.max(3, Math.round(h / 0.14))
  const pitch = (h - 0.02) / rows
  for (const row of range(rows)) {
    const y = 0.01 + pitch * (row + 0.5)
    for (const s of SIDES) {
      box(w, pitch - 0.018, 0.02, 0, y, (d / 2 - 0.01) * s, 'bois')
      box(0.02, pitch - 0.018, d - 0.04, (w / 2 - 0.01) * s, y, 0, 'bois')
    }
  }
  for (const slat of range(4)) box(w, 0.02, d / 4 - 0.015, 0, h - 0.01, (d * (slat - 1.5)) / 4, 'bois')
  for (const sx of SIDES) {
    for (const sz of SIDES) {
      const [x, z] = [(w / 2 - 0.02) * sx, (d / 2 - 0.02) * sz]
      box(0.07, h, 0.07, x, h / 2, z, 'bois')
      for (const y of [0.015, h - 0.01]) box(0.09, 0.03, 0.09, x, y, z, 'métal')
    }
  }
  for (const s of SIDES) {
    // Turned over so that the rope hangs down, then set in the plane of the crate's side.
    const handle = ring(0.06, 0.012, 4, 8, Math.PI).rotateZ(Math.PI).rotateY(QUARTER)
    put(handle, (w / 2 + 0.02) * s, 0.72 * h, 0, 'corde')
  }
  put(plane(0.6 * w, 0.08), 0, 0.62 * h, d / 2 + 0.006, stencil('THIS SIDE UP', 64, 12, '#1d1d1d'))
  put(plane(0.45 * w, 0.07), 0, 0.36 * h, d / 2 + 0.006, stencil('FRAGILE', 48, 12, '#a01a10'))
}
