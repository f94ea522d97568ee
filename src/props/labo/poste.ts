// A field-lab workstation, and the level platform that it stands on. Its user sits on the +z side.

import type { Group } from 'three'
import { lerp } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { deckHeight } from '../../world/scene/settle'
import { addSolid } from '../../world/scene/solids'
import type { MapItem, MapWorld, Point2, Triple } from '../../world/types'
import { cylinder, plane, QUARTER, range, ring, SIDES } from '../vehicules/formes'
import { mergeModel } from '../vehicules/kit'
import { tentFloor } from './campement'
import { type BuilderOf, labBuilder, Site, tubeAlong } from './kit'
import {
  fittingMaterials,
  labelMaterial,
  labMaterial,
  labPlainMaterial,
  labSurface,
  scaffoldMaterials,
} from './matieres'
import { keyboardTexture, screenTexture } from './textures'

/** x and z on the table, and the yaw. */
type Spot = readonly [x: number, z: number, yaw?: number]

/**
 * Height of the table's upper face. Things on the table are built from y = 0 and lifted by this
 * much.
 */
const TOP = 0.76
/**
 * Footprint handed on with the model, a little larger than the 1.8 by 0.75 board.
 */
const TABLE: Point2 = [1.9, 0.85]
// biome-ignore format: even variants, then odd ones
const LAYOUTS: { laptops: Spot[]; monitor: number; mug: Spot; papers: Spot }[] = [
  { laptops: [[0.05, 0.06]], monitor: -0.5, mug: [0.32, -0.2], papers: [-0.45, 0.17, -0.25] },
  { laptops: [[-0.42, 0.06, 0.1], [0.12, 0.06, -0.12]], monitor: 0.55, mug: [-0.15, -0.24], papers: [-0.76, 0.17, 0.12] },
]
const CAPS = ['#c02020', '#2050c0', '#e0c020']
// biome-ignore format: length, x, z
const OBJECTIVES = [[0.05, 0, 0.018], [0.042, 0.017, -0.008], [0.035, -0.017, -0.008]]
/**
 * In the item's own axes, and not centred: it reaches 1.12 on the user's side, to hold the chair,
 * whose back ends at z = 0.86.
 */
const PLATFORM = { half: 1.15, front: -0.6, back: 1.12 }

/**
 * One model for each variant, shared by the workstations that have it, so a change to a cached
 * group would show on all of them.
 */
const workstationCache = new Map<number, Group>()

type Desk = BuilderOf<typeof materials>

/**
 * The parts all go into one builder, then are merged into one group. Random draws are seeded from
 * the variant, so the same number gives the same desk.
 */
export function buildWorkstation(variant = 0): Group {
  const desk = labBuilder(hashStr('poste') + variant, 1.6, materials())
  const layout = LAYOUTS[variant % 2 ? 1 : 0]
  // Builds in a frame whose origin is the spot on the table, so the small objects need not know
  // where they stand.
  const onTable = ([x, z, yaw]: Spot, build: (desk: Desk) => void) =>
    desk.within([x, TOP, z], { yaw }, () => build(desk))
  table(desk)
  // Consecutive patterns give neighbouring screens different pictures. Variant 1 has laptops 1 and
  // 2 and monitor 3, which wraps round to 0.
  for (const [k, spot] of layout.laptops.entries()) onTable(spot, () => laptop(desk, variant + k))
  onTable([layout.monitor, -0.27], () => monitor(desk, variant + 2))
  // Variants 0, 3, 6 and so on have the microscope, the others the sample case.
  if (variant % 3 === 0) onTable([0.66, 0.06], microscope)
  else onTable([0.66, 0.08], sampleCase)
  onTable(layout.papers, () => papers(desk, variant))
  onTable([-0.75, -0.17], tubeRack)
  onTable(layout.mug, mug)
  // Works in the table's frame, not a spot's, because its cords join several objects to the floor.
  // It needs the same layout as the calls above.
  wiring(desk, layout.laptops, layout.monitor)
  chair(desk)
  return mergeModel(desk.parts, 'poste de travail', { box: TABLE, seat: [0, 0.62] })
}

/** On a platform of its own, unless it stands in a tent. */
export function dressWorkstation(world: MapWorld, item: MapItem): void {
  const site = new Site(world, item)
  const { half, front, back } = PLATFORM
  // The tent is asked first, which also works when it comes later in the map's list. Otherwise a
  // deck already in the world will do; minus infinity means that there is none. This has to come
  // before the platform's own deck is pushed.
  const floor = tentFloor(world, item.x, item.y) ?? deckHeight(world, item.x, item.y)
  if (floor > Number.NEGATIVE_INFINITY) {
    place(site, floor)
    return
  }
  // Twenty points, five across and four deep, with the edges included. On an even slope the
  // highest ground is at an edge.
  const grid = range(5).flatMap(i =>
    range(4).map((j): Point2 => [lerp(-half, half, i / 4), lerp(front, back, j / 3)]),
  )
  // With ground 0.2 * x and the item at x = 30, the highest point is at 31.15, so the platform
  // lies at 6.23 + 0.12 = 6.35.
  const height = site.highest(grid) + 0.12
  platform(site, height)
  place(site, height)
  world.decks ??= []
  world.decks.push({
    sol: 'metal',
    // Takes world coordinates and turns them into the item's axes, so the deck follows its
    // rotation. Null means that this deck is not underfoot; the edges still count as on it.
    at(x, z) {
      const along = site.along(x, z)
      return Math.abs(site.across(x, z)) <= half && along >= front && along <= back ? height : null
    },
  })
}

function place(site: Site, height: number): void {
  const { world, item } = site
  const { variant = 0 } = item
  // A missing variant counts as 0. The model is built on first use, without any height, which the
  // placement adds for each item.
  if (!workstationCache.has(variant)) workstationCache.set(variant, buildWorkstation(variant))
  const [model, placement] = [workstationCache.get(variant)!, site.placement(height)]
  world.placeModel(item, model, placement)
  // The same placement serves the picture and the obstacle, so the two cannot drift apart.
  addSolid(world, model, placement)
}

/**
 * Built straight in world coordinates, since the legs must each reach their own piece of ground.
 * That is why it is not cached like the desk.
 */
function platform(site: Site, height: number): void {
  const { parts, quad, beam, box } = labBuilder(hashStr(site.item.id), 1.2, scaffoldMaterials())
  const { half, front, back } = PLATFORM
  const corners = (y: number) =>
    [
      site.at(-half, y, front),
      site.at(half, y, front),
      site.at(half, y, back),
      site.at(-half, y, back),
    ] as const
  const [a, b, c, d] = corners(height)
  // In the order d, c, b, a the corners run anticlockwise seen from above, which makes the upper
  // side the front face.
  quad(d, c, b, a, 'plateforme')
  const frame = corners(height - 0.03)
  // The modulo closes the loop, from the last corner back to the first.
  for (const k of range(4)) beam(frame[k], frame[(k + 1) % 4], 0.04, 'ossature', 4)
  // Six legs, starting 0.1 below the ground so that no gap shows on a slope, and ending at the
  // frame.
  for (const x of [-half, 0, half])
    for (const z of [front, back])
      beam(site.onGround(x, -0.1, z), site.at(x, height - 0.03, z), 0.04, 'ossature', 4)
  // Height to climb on the chair's side, measured just beyond the edge at 1.12. Above 0.3 a step
  // is added that halves it: for a climb of 0.4 its top is 0.2 under the platform. Its base goes
  // 0.1 into the ground.
  const climb = height - site.ground(0, 1.37)
  if (climb > 0.3) {
    const [bottom, top] = [site.ground(0, 1.34) - 0.1, height - climb / 2]
    box(0.9, top - bottom, 0.3, ...site.xyz(0, (top + bottom) / 2, 1.34), 'plateforme', site.yaw)
  }
  site.raise(parts, 'plateforme du poste')
}

/**
 * The keys are the names that the parts below may use, as `Desk` takes its type from this
 * function.
 */
function materials() {
  return {
    table: labMaterial('table', '#d6d4cc', 0.7),
    tube: labMaterial('tube', '#6e7378', 0.4, 0.5),
    gris: labMaterial('plastique', '#26282b', 0.6),
    chaise: labMaterial('chaise', '#2f3a48', 0.7),
    papier: labMaterial('papier', '#ecebe4', 0.9),
    mallette: labMaterial('mallette', '#d8641e', 0.55),
    noir: labMaterial('plastique-noir', '#121315', 0.5),
    cordon: labMaterial('cordon', '#101011', 0.6),
    métal: labMaterial('metal-clair', '#a4a8ab', 0.35, 0.7),
    microscope: labMaterial('microscope', '#e4e2da', 0.45),
    portoir: labMaterial('echantillons', '#e0e4e8', 0.4),
    tasse: labMaterial('tasse', '#e8e4dc', 0.35),
    café: labMaterial('cafe', '#1e120a', 0.15),
    clavier: labSurface('clavier', 0.6, { map: keyboardTexture() }),
    led: fittingMaterials().led,
  }
}

function screen(pattern: number) {
  // Brings any whole number to 0, 1 or 2, negative ones included, so there are at most three
  // screen materials.
  const index = Math.abs(pattern) % 3
  return labPlainMaterial(`écran${index}`, '#ffffff', screenTexture(index))
}

function table({ box }: Desk): void {
  // The board fills 0.72 to 0.76, and the legs end exactly at its underside.
  box(1.8, 0.04, 0.75, 0, TOP - 0.02, 0, 'table')
  for (const x of [-0.82, 0.82]) {
    for (const z of [-0.3, 0.3]) box(0.04, 0.72, 0.04, x, 0.36, z, 'tube')
    box(0.03, 0.03, 0.62, x, 0.12, 0, 'tube')
  }
}

function laptop({ bevel, put, within }: Desk, pattern: number): void {
  bevel(0.33, 0.036, 0.26, 0, 0.018, 0, 'noir', 0.006)
  // Keys and touchpad float 0.0005 and 0.001 above the base, whose top is at 0.036. In the same
  // plane they would flicker.
  put(plane(0.28, 0.11, '+y'), 0, 0.0365, -0.035, 'clavier')
  put(plane(0.07, 0.045, '+y'), 0, 0.037, 0.075, 'gris')
  for (const s of SIDES) put(cylinder(0.008, 0.05, 6, 'x'), 0.1 * s, 0.036, -0.128, 'gris')
  // The frame's origin is the hinge, so the pitch swings the lid about its lower edge and leans it
  // away from the user.
  within([0, 0.036, -0.128], { pitch: -0.25 }, () => {
    bevel(0.33, 0.235, 0.014, 0, 0.1175, 0, 'noir', 0.005)
    put(plane(0.27, 0.19), 0, 0.122, 0.0075, screen(pattern))
  })
}

function monitor({ box, bevel, put }: Desk, pattern: number): void {
  bevel(0.24, 0.018, 0.18, 0, 0.009, 0, 'noir', 0.006)
  box(0.05, 0.12, 0.03, 0, 0.075, -0.02, 'noir')
  bevel(0.6, 0.4, 0.05, 0, 0.32, -0.035, 'gris', 0.01)
  // The panel's front is at -0.035 + 0.025 = -0.01, and the picture lies 0.0025 before it.
  put(plane(0.54, 0.33), 0, 0.325, -0.0075, screen(pattern))
  box(0.014, 0.006, 0.004, 0.24, 0.135, -0.008, 'led')
}

function microscope({ box, bevel, cyl, put }: Desk): void {
  bevel(0.16, 0.035, 0.22, 0, 0.0175, 0, 'microscope', 0.012)
  bevel(0.06, 0.26, 0.07, 0, 0.16, -0.075, 'microscope', 0.012)
  box(0.12, 0.012, 0.11, 0, 0.12, 0, 'noir') // stage
  cyl(0.02, 0.024, 0.02, 8, 0, 0.045, 0.01, 'métal') // lamp
  cyl(0.035, 0.03, 0.03, 8, 0, 0.21, 0, 'métal') // nosepiece
  // Each hangs down from 0.19, whatever its length. The longest ends at 0.14, clear of the stage,
  // whose top is at 0.126.
  for (const [length, x, z] of OBJECTIVES) put(cylinder(0.008, length, 6), x, 0.19 - length / 2, z, 'métal')
  box(0.06, 0.05, 0.1, 0, 0.26, -0.03, 'microscope')
  for (const s of SIDES) cyl(0.012, 0.012, 0.07, 6, 0.018 * s, 0.3, 0.025, 'noir', 0.8) // eyepieces
  for (const s of SIDES) {
    put(cylinder(0.025, 0.014, 10, 'x'), 0.04 * s, 0.09, -0.075, 'noir')
    put(cylinder(0.015, 0.012, 8, 'x'), 0.05 * s, 0.09, -0.075, 'métal')
  }
}

function sampleCase({ box, bevel, put }: Desk): void {
  bevel(0.44, 0.105, 0.32, 0, 0.0525, 0, 'mallette', 0.02)
  bevel(0.445, 0.042, 0.325, 0, 0.128, 0, 'mallette', 0.016)
  // A dark strip that fills the seam between the body, which ends at 0.105, and the lid, which
  // starts at 0.107.
  box(0.43, 0.008, 0.31, 0, 0.108, 0, 'noir')
  for (const x of [-0.12, 0, 0.12]) box(0.03, 0.012, 0.3, x, 0.152, 0, 'mallette')
  for (const s of SIDES) {
    box(0.05, 0.05, 0.016, 0.15 * s, 0.1, 0.165, 'noir') // latch
    box(0.04, 0.026, 0.01, 0.15 * s, 0.125, 0.173, 'noir')
  }
  for (const s of SIDES) box(0.025, 0.035, 0.03, 0.06 * s, 0.105, 0.17, 'mallette') // handle
  box(0.13, 0.018, 0.02, 0, 0.088, 0.19, 'noir')
  put(cylinder(0.014, 0.008, 8, 'z'), -0.19, 0.06, 0.162, 'noir') // valve
  put(plane(0.1, 0.025), 0.1, 0.05, 0.1605, labelMaterial('SAMPLES'))
}

function papers({ box }: Desk, variant: number): void {
  const random = rng(300 + variant)
  for (const sheet of range(4)) {
    // Up to 0.04 of yaw and 0.004 of shift either way, enough to make the stack look handled. The
    // seed depends on the variant alone.
    const [yaw, x, z] = [0.08, 0.008, 0.008].map(spread => spread * (random() - 0.5))
    // Sheets are 0.002 thick and rise by as much, so they touch without overlapping.
    box(0.21, 0.002, 0.297, x, 0.001 + 0.002 * sheet, z, 'papier', yaw)
  }
}

function tubeRack({ bevel, put }: Desk): void {
  const caps = CAPS.map((colour, i) => labMaterial(`bouchon-${i}`, colour, 0.5))
  bevel(0.2, 0.06, 0.14, 0, 0.03, 0, 'portoir', 0.008)
  // The caps start at 0.057, slightly sunk into the block, whose top is at 0.06. Taking i + j
  // modulo 3 runs the colours in diagonals.
  for (const i of range(4))
    for (const j of range(3))
      put(cylinder(0.009, 0.03, 6), -0.06 + 0.04 * i, 0.072, -0.04 + 0.04 * j, caps[(i + j) % 3])
}

function mug({ cyl, put }: Desk): void {
  cyl(0.04, 0.037, 0.095, 10, 0, 0.0475, 0, 'tasse')
  // the cup is solid, so the coffee lies at its brim
  cyl(0.035, 0.035, 0.002, 10, 0, 0.095, 0, 'café')
  // Half a ring, turned a quarter so that it bulges towards +x and both its ends meet the cup's
  // wall.
  put(ring(0.025, 0.006, 4, 8, Math.PI).rotateZ(-QUARTER), 0.04, 0.05, 0, 'tasse')
}

/** Every cord runs over the table's back edge, and down to the power strip. */
function wiring({ add, box }: Desk, laptops: Spot[], m: number): void {
  // Four outlets, 0.08 apart from x = -0.12. Laptops take them from 0 upwards and the monitor has
  // number 3, so there is room for three laptops.
  const socket = (i: number): Triple => [-0.12 + 0.08 * i, 0.075, -0.1]
  const cord = (...points: Triple[]) => add(tubeAlong(points, 0.004), 'cordon')
  box(0.35, 0.05, 0.07, 0, 0.03, -0.1, 'gris')
  for (const i of range(4)) box(0.03, 0.03, 0.035, socket(i)[0], 0.06, -0.1, 'noir')
  for (const [i, [middle, depth, yaw = 0]] of laptops.entries()) {
    // The plug is on the laptop's left side, half its width of 0.33 from the middle, and turns
    // with its yaw. A laptop at 0.05, 0.06 without yaw gives x = -0.115 and z = 0.02.
    const [x, z] = [middle - 0.165 * Math.cos(yaw), depth + 0.165 * Math.sin(yaw) - 0.04]
    // biome-ignore format: a path
    cord(
      [x, 0.772, z], [x - 0.04, 0.764, z - 0.02], [x - 0.05, 0.764, -0.3], [x - 0.05, TOP, -0.385],
      [x - 0.04, 0.64, -0.4], [0.5 * x, 0.3, -0.33], socket(i),
    )
  }
  // biome-ignore format: a path
  cord([m, 0.84, -0.31], [m, 0.764, -0.34], [m, TOP, -0.385], [0.9 * m, 0.56, -0.4], [0.4 * m, 0.25, -0.3], socket(3))
}

/**
 * Centred on z = 0.62, the seat given to `mergeModel`; move both together. The rear legs run up to
 * 0.87 to carry the backrest, while the front ones stop inside the seat.
 */
function chair({ box }: Desk): void {
  box(0.44, 0.04, 0.42, 0, 0.46, 0.62, 'chaise')
  box(0.44, 0.36, 0.04, 0, 0.7, 0.84, 'chaise')
  for (const x of [-0.2, 0.2]) {
    box(0.03, 0.47, 0.03, x, 0.23, 0.44, 'tube')
    box(0.03, 0.87, 0.03, x, 0.435, 0.82, 'tube')
  }
}
