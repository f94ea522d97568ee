// The camp's diesel generator on its skids, in a puddle of its own oil. Its control panel faces −z.

import type { Group } from 'three'
import { hashStr } from '../../shared/random'
import type { Triple } from '../../world/types'
import {
  block,
  cylinder,
  disc,
  plane,
  QUARTER,
  range,
  ring,
  roundedBoxShape,
  SIDES,
} from '../vehicules/formes'
import { mergeModel } from '../vehicules/kit'
import { type BuilderOf, boxProjectedUv, labBuilder, notchProfile, tubeAlong } from './kit'
import {
  fittingMaterials,
  labelMaterial,
  labMaterial,
  labPlainMaterial,
  labSurface,
  stencilMaterial,
  wornLabMaterial,
} from './matieres'
import { dialTexture, oilTexture } from './textures'

/** The housing stands left of the middle, to leave room for the jerrycan. */
const HOUSING_X = -0.14
/**
 * Centre of the can in plan, shared by jerrycan() and holder(). Both also use some absolute
 * coordinates, such as the strap's z of 0.085, which have to be moved along with it.
 */
const CAN = { x: 0.52, z: 0.04 }
const RED = '#c8261a'
/**
 * One socket with its plug and cable in each row: x is the socket's, cable is a radius, and end is
 * the x at which the cable disappears under the housing.
 */
const OUTLETS = [
  { x: -0.44, plug: 0.042, length: 0.1, cable: 0.014, end: -0.44 },
  { x: -0.3, plug: 0.04, length: 0.09, cable: 0.012, end: -0.4 },
]

/**
 * Slot names come from the keys of materials(), so a renamed key shows up as a type error where it
 * is used.
 */
type Generator = BuilderOf<typeof materials>

export function buildGenerator(): Group {
  const generator = labBuilder(hashStr('générateur'), 1.2, materials())
  // Every step places its parts at absolute coordinates and reads nothing from the others. Their
  // order only changes the part index that goes into the shading seed.
  const steps = [
    skids,
    housing,
    exhaust,
    filler,
    panel,
    outlets,
    stencils,
    vents,
    hatch,
    earthing,
    jerrycan,
    holder,
  ]
  for (const build of steps) build(generator)
  return mergeModel(
    generator.parts,
    'générateur',
    { box: [1.35, 0.9] },
    ({ alphaTest, transparent }) => !alphaTest && !transparent,
  )
}

function materials() {
  // Shared by the oil and the soot. alphaTest cuts the outline out instead of blending it, and the
  // negative polygon offset pulls the stain towards the viewer, so it wins over the surface just
  // beneath it.
  const stain = { map: oilTexture(), alphaTest: 0.5, polygonOffset: true, polygonOffsetFactor: -3 }
  return {
    ...fittingMaterials(),
    capot: wornLabMaterial('capot de groupe', '#4b5235', 0.22, 0.62, 0.2),
    patins: wornLabMaterial('patins de groupe', '#3a3d33', 0.5, 0.7, 0.3),
    jerrican: wornLabMaterial('jerrican', '#475031', 0.3, 0.55),
    tableau: labMaterial('tableau', '#1a1c1d', 0.5),
    acier: labMaterial('acier-brut', '#9a9c9a', 0.35, 0.7),
    suie: labMaterial('suie', '#0e0d0c', 1),
    cuivre: labMaterial('cuivre', '#b07040', 0.35, 0.8),
    fil: labMaterial('fil-terre', '#3d8a3a', 0.6),
    levier: labMaterial('levier-blanc', '#d8d6cc', 0.5),
    lampe: labPlainMaterial('lampe-tableau', '#ffb050'),
    huile: labSurface('huile', 0.18, stain),
    tache: labSurface('suie-tache', 1, { color: '#000000', ...stain }),
  }
}

function skids({ box, put }: Generator): void {
  for (const s of SIDES) put(boxProjectedUv(block(1.32, 0.07, 0.06)), 0, 0.035, 0.37 * s, 'patins')
  for (const x of [-0.62, 0, 0.62]) box(0.06, 0.05, 0.8, x, 0.03, 0, 'patins')
  for (const x of [-0.42, 0.18]) {
    // a pocket for the forklift
    put(boxProjectedUv(block(0.16, 0.075, 0.86)), x, 0.04, 0, 'patins')
    // The pocket ends at z ±0.43, so its black mouth lies 0.0005 further out; in the same plane
    // the two would flicker.
    for (const s of SIDES) put(plane(0.13, 0.05, s < 0 ? '-z' : '+z'), x, 0.04, 0.4305 * s, 'noir')
  }
  // Larger than the skids, so that the puddle shows around them, and raised a little to stay clear
  // of the ground.
  put(plane(1.5, 1.05, '+y'), -0.12, 0.006, 0.02, 'huile')
}

/**
 * The box fills x −0.64 to 0.36, y 0.08 to 0.94 and z ±0.4. The panel, stencils, vents and hatch
 * are all placed against these faces by plain numbers, so resizing it means moving them too.
 */
function housing({ box, put }: Generator): void {
  put(boxProjectedUv(roundedBoxShape(1, 0.86, 0.8, 0.03), 2.2), HOUSING_X, 0.51, 0, 'capot')
  put(boxProjectedUv(roundedBoxShape(1.03, 0.035, 0.83, 0.012), 2.2), HOUSING_X, 0.952, 0, 'capot')
  box(0.12, 0.012, 0.08, HOUSING_X, 0.975, 0, 'acier')
  put(ring(0.045, 0.011), HOUSING_X, 1.025, 0, 'acier')
}

function exhaust({ cyl, put }: Generator): void {
  cyl(0.05, 0.055, 0.03, 8, -0.5, 0.985, 0.22, 'suie')
  cyl(0.035, 0.035, 0.2, 8, -0.5, 1.09, 0.22, 'suie')
  cyl(0.035, 0.035, 0.09, 8, -0.5, 1.21, 0.245, 'suie', -0.6)
  cyl(0.042, 0.042, 0.006, 8, -0.5, 1.25, 0.27, 'suie', -0.4)
  // The lid's top is at 0.952 + 0.0175 = 0.9695, just under this soot.
  put(plane(0.42, 0.34, '+y').rotateY(0.7), -0.46, 0.971, 0.2, 'tache')
}

function filler({ cyl, put }: Generator): void {
  cyl(0.04, 0.045, 0.04, 10, 0.16, 0.985, -0.24, 'acier')
  // notchProfile expects a cylinder along z, so the cap is knurled before it is stood upright. Its
  // 20 sides match the 20 sectors, so every other corner goes in from 0.052 to 0.0468.
  put(notchProfile(cylinder(0.052, 0.03, 20, 'z'), 0.9, 20).rotateX(QUARTER), 0.16, 1.018, -0.24, 'noir')
  // A quarter turn from one link to the next makes them interlock as the chain runs outwards and
  // down.
  for (const link of range(4))
    put(
      ring(0.008, 0.002, 3, 6).rotateX(QUARTER * link),
      0.21 + 0.013 * link,
      1 - 0.008 * link,
      -0.24,
      'acier',
    )
}

function panel({ box, cyl, put }: Generator): void {
  // The panel's front is at z −0.408. What is mounted on it is layered outwards from there,
  // towards −z.
  box(0.5, 0.36, 0.008, -0.22, 0.68, -0.404, 'tableau')
  for (const [k, x] of [-0.42, -0.3, -0.18].entries()) {
    put(cylinder(0.036, 0.02, 12, 'z'), x, 0.79, -0.414, 'noir')
    // The bezel ends at −0.424, so the face sits just in front of it. The name includes k because
    // each dial has its own texture.
    put(disc(0.03, 12, '-z'), x, 0.79, -0.4245, labSurface(`cadran:${k}`, 0.3, { map: dialTexture(0.9 * k) }))
  }
  box(0.07, 0.03, 0.012, -0.08, 0.79, -0.41, 'noir') // hour meter
  put(plane(0.055, 0.018, '-z'), -0.08, 0.79, -0.4165, labelMaterial('04127', 24, 8, 0.5))
  for (const [k, x] of [-0.44, -0.38, -0.32].entries()) {
    // The middle lever points down and the others up, all of them leaning outwards. The cosine
    // shifts the lever's centre by half its length, about 0.015 up or down, so its foot stays at
    // 0.66.
    const tilt = k === 1 ? -2.64 : -0.5
    put(cylinder(0.011, 0.012, 6, 'z'), x, 0.66, -0.414, 'acier') // toggle
    cyl(0.004, 0.003, 0.035, 5, x, 0.66 + 0.0175 * Math.cos(tilt), -0.426, 'acier', tilt)
  }
  put(cylinder(0.03, 0.02, 10, 'z'), -0.2, 0.62, -0.418, 'noir') // selector
  box(0.012, 0.05, 0.016, -0.2, 0.62, -0.435, 'molette', 0, 0, 0.6)
  box(0.08, 0.06, 0.03, -0.06, 0.63, -0.419, 'noir') // breaker
  box(0.016, 0.03, 0.02, -0.06, 0.638, -0.442, 'levier')
  box(0.1, 0.012, 0.05, -0.22, 0.875, -0.429, 'noir')
  box(0.04, 0.016, 0.02, -0.22, 0.861, -0.424, 'lampe')
}

function outlets({ add, box, put }: Generator): void {
  for (const { x, plug, length, cable, end } of OUTLETS) {
    // Where the plug ends: −0.535 for the first outlet. The cable starts 0.01 inside it, droops to
    // the ground and comes back beneath the housing, which hides its end.
    const tip = -0.435 - length
    // biome-ignore format: a path
    const path: Triple[] = [
      [x, 0.38, tip + 0.01], [x, 0.34, tip - 0.06], [x, 0.16, tip - 0.08], [x, 0.026, tip - 0.01],
      [end, 0.02, -0.42], [end, 0.026, -0.25],
    ]
    put(cylinder(0.048, 0.035, 10, 'z'), x, 0.38, -0.4175, 'noir')
    put(cylinder(plug, length, 10, 'z'), x, 0.38, tip + length / 2, 'caoutchouc')
    put(cylinder(0.044, 0.012, 10, 'z').rotateY(0.9), x + 0.055, 0.33, -0.435, 'noir')
    add(tubeAlong(path, cable, 5), 'câble')
  }
  put(boxProjectedUv(roundedBoxShape(0.2, 0.16, 0.03, 0.008), 2.2), -0.04, 0.38, -0.415, 'capot')
  box(0.06, 0.012, 0.015, -0.04, 0.44, -0.436, 'acier')
}

/**
 * Each text floats 0.002 or 0.003 off the housing, enough to keep it from flickering against the
 * paint.
 */
function stencils({ put }: Generator): void {
  put(plane(0.26, 0.06, '-z'), 0.19, 0.82, -0.402, stencilMaterial('MEP-803A'))
  put(plane(0.26, 0.05, '-z'), 0.19, 0.75, -0.402, stencilMaterial('10 KW 60 HZ'))
  put(plane(0.28, 0.05, '-z'), 0.19, 0.57, -0.402, stencilMaterial('DANGER 120/240V', RED))
  put(plane(0.3, 0.06, '-x'), -0.643, 0.72, 0, stencilMaterial('NO SMOKING', RED))
  put(plane(0.22, 0.08), 0.16, 0.8, 0.402, stencilMaterial('U.S.', undefined, 32, 12))
  put(plane(0.3, 0.04), 0.16, 0.68, 0.402, stencilMaterial('FUEL: DIESEL / JP-8'))
  put(plane(0.3, 0.03), 0.16, 0.3, 0.402, stencilMaterial('NSN 6115-01-275-5061', undefined, 96, 12))
}

function vents(generator: Generator): void {
  generatorLouvrePanel(generator, 0.5, 0.36, [-0.26, 0.55, 0.401], 0)
  generatorLouvrePanel(generator, 0.5, 0.18, [0.361, 0.76, 0], QUARTER)
}

/**
 * Drawn facing +z about its own centre; within() places it, and a yaw of a quarter turn makes it
 * face +x.
 */
function generatorLouvrePanel(
  { box, put, within }: Generator,
  w: number,
  h: number,
  centre: Triple,
  yaw: number,
) {
  // About one slat for each 0.045 of height: 8 for the rear panel and 4 for the side one.
  const slats = Math.round(h / 0.045)
  within(centre, { yaw }, () => {
    put(plane(w, h), 0, 0, 0.002, 'noir')
    for (const s of SIDES) box(w + 0.04, 0.02, 0.012, 0, (h / 2 + 0.01) * s, 0.006, 'capot')
    for (const s of SIDES) box(0.02, h + 0.04, 0.012, (w / 2 + 0.01) * s, 0, 0.006, 'capot')
    // Slats are centred in equal shares of the height: with 8 over 0.36, they run from −0.1575 to
    // 0.1575.
    for (const slat of range(slats))
      box(w, 0.034, 0.005, 0, h * ((slat + 0.5) / slats - 0.5), 0.012, 'capot', 0, -0.75)
  })
}

/**
 * No door is cut. Thin black bars, half sunk in the left side, draw its seam, with the hinges at
 * one edge and the handle near the other.
 */
function hatch({ box, put }: Generator): void {
  for (const y of [0.18, 0.6]) box(0.006, 0.006, 0.6, -0.641, y, 0, 'noir')
  for (const z of [-0.3, 0.3]) box(0.006, 0.42, 0.006, -0.641, 0.39, z, 'noir')
  for (const y of [0.25, 0.53]) put(cylinder(0.012, 0.06, 6), -0.649, y, 0.31, 'acier')
  box(0.02, 0.016, 0.07, -0.661, 0.4, -0.25, 'acier')
  put(cylinder(0.008, 0.02, 6, 'x'), -0.648, 0.4, -0.25, 'acier')
}

function earthing({ add, box, put }: Generator): void {
  // Runs from 0.37 down to −0.05, so its foot stays buried.
  put(cylinder(0.008, 0.42, 6), 0.6, 0.16, -0.39, 'cuivre')
  box(0.03, 0.025, 0.03, 0.6, 0.31, -0.39, 'acier')
  // biome-ignore format: a path
  add(tubeAlong([[0.6, 0.31, -0.375], [0.57, 0.18, -0.35], [0.52, 0.09, -0.37], [0.46, 0.075, -0.4]], 0.005), 'fil')
}

function jerrycan({ box, cyl, put }: Generator): void {
  const { x, z } = CAN
  put(boxProjectedUv(roundedBoxShape(0.165, 0.47, 0.345, 0.022), 3), x, 0.315, z, 'jerrican')
  // Two strips tilted opposite ways form the X on each broad side.
  for (const s of SIDES)
    for (const tilt of [-0.85, 0.85]) box(0.012, 0.025, 0.46, x + 0.085 * s, 0.315, z, 'jerrican', 0, tilt)
  for (const handle of [-0.09, 0, 0.09]) {
    box(0.12, 0.022, 0.026, x, 0.57, z + handle, 'jerrican')
    for (const s of SIDES) box(0.02, 0.03, 0.026, x + 0.05 * s, 0.555, z + handle, 'jerrican')
  }
  cyl(0.026, 0.026, 0.05, 8, x, 0.55, -0.11, 'jerrican', 0.5)
  box(0.02, 0.012, 0.07, x, 0.578, -0.1, 'acier', 0, 0.5)
}

function holder({ box }: Generator): void {
  const { x, z } = CAN
  // The can's bottom, at 0.08, is level with the tray's underside, so it sits sunk into the tray.
  box(0.21, 0.015, 0.39, x, 0.0875, z, 'patins')
  for (const sx of SIDES)
    for (const sz of SIDES) box(0.018, 0.24, 0.018, x + 0.098 * sx, 0.16, z + 0.185 * sz, 'patins')
  // Passes above the handles, which end at 0.581.
  box(0.2, 0.008, 0.035, x, 0.596, 0.085, 'noir') // strap
  for (const s of SIDES) box(0.008, 0.33, 0.035, x + 0.1 * s, 0.43, 0.085, 'noir')
  box(0.012, 0.04, 0.045, 0.625, 0.48, 0.085, 'acier')
}
