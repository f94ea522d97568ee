// The chest: oak planks under a barrel lid, bound in rusted iron and locked towards −z.

import { BoxGeometry, type BufferGeometry, CircleGeometry, type Group, Shape, TorusGeometry } from 'three'
import { boxAt } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { finishFurniture, furnitureBuilder, FURNITURE_MATERIALS as M } from '../meubles/kit'
import { vec } from '../meubles/solides'
import { alignToSegment, axle, board, CORNERS, halfSphere, SIDES } from './formes'
import { addSeatingPart as add, addFilletBox, type SeatingBuilder } from './kit'
import { corrodedIronMaterial, oakGrainMaterial } from './matieres'

/**
 * Builds a closed chest from the ground up: body, lid, iron bands, rim, corners, lock and handles.
 * The vault's constants are derived from LID, and planks, straps and rivets over the lid take
 * their places from the same circle, so they move together when its radius changes. Iron is
 * layered outwards in small fixed steps, strap on wood and rivet on strap, and those depths are
 * written out by hand. Planks draw their shades from the builder's random numbers, so the order of
 * building affects how they look.
 */
const { atan2, cos, max, PI, sin, sqrt } = Math

const LID = { base: 0.504, half: 0.283, skirt: 0.06, radius: 0.36 }
/** The vault's centre above the lid's base, and the angle above the level at which it springs. */
const CENTRE = LID.skirt - sqrt(LID.radius ** 2 - LID.half ** 2)
/**
 * With the figures above, the centre lies 0.1625 below the lid's base and the vault springs at
 * about 0.666 radians, or 38°.
 */
const SPRING = atan2(LID.skirt - CENTRE, LID.half)
/**
 * Six equal slats share what is left of the half circle, about 0.301 radians or 17° each.
 */
const SLAT_ARC = (PI - 2 * SPRING) / 6
/**
 * A slat is flat, so its width is the chord under its arc and not the arc itself: 0.72 ×
 * sin(0.151), about 0.108.
 */
const CHORD = 2 * LID.radius * sin(SLAT_ARC / 2)
/** Each slat's angle from the vertical. */
const SLATS = [-2.5, -1.5, -0.5, 0.5, 1.5, 2.5].map(k => k * SLAT_ARC)
const IRON = { dark: 0.7 }

export function buildChest(): Group {
  const b = furnitureBuilder(7650)
  addBody(b)
  addLid(b)
  for (const x of [-0.3, 0.3]) addBand(b, x)
  addRimBands(b)
  for (const [sx, sz] of CORNERS) addCornerIrons(b, sx, sz)
  addLock(b)
  for (const s of SIDES) addHandle(b, s)
  return finishFurniture(b, 'coffre', { box: [0.95, 0.6], top: LID.base + CENTRE + LID.radius })
}

function addBody(b: SeatingBuilder): void {
  // A black core fills the body, so the 0.004 left between rows (0.111 high, 0.115 apart) reads as
  // a dark joint and not as a hole.
  add(b, boxAt(0.92, 0.45, 0.52, 0, 0.27, 0), M.black())
  addPlank(b, 0.93, 0.02, 0.53, [0, 0.04, 0])
  for (let row = 0; row < 4; row++) {
    const y = 0.042 + 0.115 * row
    for (const s of SIDES) {
      // The random shift, at most 0.0015 either way, keeps the long planks from lying perfectly
      // flush. It is drawn before the three numbers addPlank takes for the shade.
      addPlank(b, 0.95, 0.111, 0.022, [0, y, s * (0.264 + 0.003 * (b.R() - 0.5))])
      // At 0.506 deep, the end planks reach ±0.253, the inner face of the long planks at 0.264 −
      // 0.011.
      addPlank(b, 0.022, 0.111, 0.506, [0.464 * s, y, 0])
    }
  }
  const foot = { r: 0.008, dark: 0.35, tint: [0.6, 0.55, 0.5] } as const
  for (const [sx, sz] of CORNERS)
    addFilletBox(b, 0.08, 0.04, 0.08, 0.425 * sx, 0, 0.225 * sz, oakGrainMaterial(), foot)
}

function addLid(b: SeatingBuilder): void {
  for (const s of SIDES) {
    addPlank(b, 0.96, LID.skirt, 0.022, [0, LID.base, 0.272 * s])
    const end = vault(LID.half, LID.radius, 0.022).translate(0.469 * s, LID.base, 0)
    add(b, end, oakGrainMaterial(), { tint: [0.85, 0.82, 0.78], dark: 0.5 })
  }
  // A slightly smaller black vault backs the slats, so the 0.004 taken off each one's width shows
  // as a dark line.
  add(b, vault(0.96 * LID.half, 0.95 * LID.radius, 0.91).translate(0, 0.506, 0), M.black())
  // Slats 0.022 thick are centred at 0.349, which brings their outer faces to the lid's radius of
  // 0.36.
  for (const t of SLATS) addPlank(b, 0.96, 0.022, CHORD - 0.004, onVault(0, 0.349, t), t)
}

/** The lid's section, `length` long along x. */
function vault(half: number, radius: number, length: number): BufferGeometry {
  // The section is drawn facing along z, and the quarter turn then lays its length along x. For
  // the full-sized lid the arc starts exactly at the top of the skirt, because SPRING comes from
  // the same half-width and radius.
  const section = new Shape().moveTo(-half, 0).lineTo(half, 0).lineTo(half, LID.skirt)
  return board(section.absarc(0, CENTRE, radius, SPRING, PI - SPRING), length, 0, 8).rotateY(PI / 2)
}

/**
 * The angle is measured from the vertical and grows towards +z, the same sense as rotateX, so one
 * value both places a slat and tilts it.
 */
function onVault(x: number, radius: number, angle: number): Triple {
  return [x, LID.base + CENTRE + radius * cos(angle), radius * sin(angle)]
}

function addBand(b: SeatingBuilder, x: number): void {
  for (const s of SIDES) {
    addStrap(b, 0.045, 0.448, 0.004, [x, 0.27, 0.277 * s])
    for (let i = 0; i < 4; i++) addRivet(b, [x, 0.09 + 0.11 * i, 0.279 * s], [0, 0, s])
    addStrap(b, 0.045, 0.06, 0.004, [x, 0.534, 0.285 * s])
    addRivet(b, [x, 0.534, 0.287 * s], [0, 0, s])
  }
  for (const t of SLATS) {
    // The strap's centre at 0.362 rests its 0.004 thickness on the wood at 0.36. The extra 0.002
    // of width makes up for the larger radius, so neighbouring pieces meet.
    addStrap(b, 0.045, 0.004, CHORD + 0.002, onVault(x, 0.362, t), t)
    addRivet(b, onVault(x, 0.364, t), [0, cos(t), sin(t)])
  }
  add(b, axle(0.008, 0.07, 8).translate(x, 0.502, 0.287), corrodedIronMaterial(), { smooth: 0.9 })
}

function addRimBands(b: SeatingBuilder): void {
  for (const s of SIDES) {
    addStrap(b, 0.966, 0.022, 0.004, [0, 0.515, 0.287 * s])
    for (const x of [-0.42, -0.15, 0.15, 0.42]) addRivet(b, [x, 0.515, 0.289 * s], [0, 0, s])
  }
  // The end straps are 0.578 deep to reach ±0.289, the outer faces of the long ones, which closes
  // the band at the corners.
  for (const s of SIDES) addStrap(b, 0.004, 0.022, 0.578, [0.485 * s, 0.515, 0])
}

function addCornerIrons(b: SeatingBuilder, sx: number, sz: number): void {
  for (const y of [0.095, 0.44]) {
    addStrap(b, 0.075, 0.1, 0.004, [0.4375 * sx, y, 0.278 * sz])
    addStrap(b, 0.004, 0.1, 0.075, [0.478 * sx, y, 0.2375 * sz])
    addRivet(b, [0.435 * sx, y, 0.28 * sz], [0, 0, sz])
    addRivet(b, [0.48 * sx, y, 0.235 * sz], [sx, 0, 0])
  }
  addStrap(b, 0.07, 0.07, 0.004, [0.445 * sx, 0.544, 0.2875 * sz])
  addStrap(b, 0.004, 0.07, 0.07, [0.4855 * sx, 0.544, 0.253 * sz])
}

function addLock(b: SeatingBuilder): void {
  const [iron, black] = [corrodedIronMaterial(), M.black()]
  addFilletBox(b, 0.11, 0.12, 0.008, 0, 0.36, -0.279, iron)
  for (const y of [0.37, 0.47]) for (const s of SIDES) addRivet(b, [0.045 * s, y, -0.283], [0, 0, -1])
  // A circle faces +z and would be seen from behind here, so it is turned round. It sits 0.0005 in
  // front of the plate, whose face is at −0.283, to keep the two from flickering.
  add(b, new CircleGeometry(0.0075, 8).rotateY(PI).translate(0, 0.405, -0.2835), black)
  add(b, boxAt(0.006, 0.016, 0.002, 0, 0.394, -0.2835), black)
  // the hasp, down over its staple
  addFilletBox(b, 0.034, 0.11, 0.006, 0, 0.43, -0.29, iron, { r: 0.003 })
  add(b, boxAt(0.012, 0.022, 0.002, 0, 0.452, -0.2935), black)
  add(b, new TorusGeometry(0.007, 0.0022, 4, 8).translate(0, 0.452, -0.295), iron)
  add(b, axle(0.007, 0.042, 8).translate(0, 0.539, -0.291), iron, { smooth: 0.9 })
}

function addHandle(b: SeatingBuilder, s: number): void {
  for (const z of [-0.08, 0.08]) {
    addStrap(b, 0.004, 0.05, 0.03, [0.478 * s, 0.355, z])
    addRivet(b, [0.48 * s, 0.345, z], [s, 0, 0])
  }
  // The half ring starts as an arch: the first turn hangs it down, the second sets its ends at z =
  // ±0.08 over the two straps, and the last swings its bottom outwards by about 0.012. The turns
  // cannot be swapped.
  const bail = new TorusGeometry(0.08, 0.007, 5, 12, PI)
    .rotateZ(PI)
    .rotateY(PI / 2)
    .rotateZ(0.15 * s)
  add(b, bail.translate(0.489 * s, 0.37, 0), corrodedIronMaterial(), { smooth: 0.9 })
}

/** Each has a shade of its own, and its grain along it. It stands on `at`; tilted, that is its centre. */
function addPlank(b: SeatingBuilder, w: number, h: number, d: number, [x, y, z]: Triple, tilt = 0): void {
  const geo = new BoxGeometry(w, h, d)
  const { uv } = geo.attributes
  // Swapping u and v turns the grain by a quarter, so that it runs along the plank.
  for (let i = 0; i < uv.count; i++) uv.setXY(i, uv.getY(i), uv.getX(i))
  const k = 0.62 + 0.28 * b.R()
  const tint: Triple = [k, k * (0.95 + 0.05 * b.R()), k * (0.88 + 0.08 * b.R())]
  // A tilt of exactly 0 counts as untilted and lifts the plank by half its height. SLATS works
  // because its half steps never give 0; a slat at the very top would sit 0.011 too high.
  geo.rotateX(tilt).translate(x, tilt ? y : y + h / 2, z)
  add(b, geo, oakGrainMaterial(), { tint, dark: 0.5, uv: [0.6, 1.5 * max(w, d)] })
}

/**
 * Unlike a plank, a strap is centred on `at` whether tilted or not.
 */
function addStrap(b: SeatingBuilder, w: number, h: number, d: number, at: Triple, tilt = 0): void {
  add(b, new BoxGeometry(w, h, d).rotateX(tilt).translate(...at), corrodedIronMaterial(), IRON)
}

function addRivet(b: SeatingBuilder, at: Triple, facing: Triple): void {
  const head = alignToSegment(halfSphere('upper', 0.0055, 5, 2), at, vec(at).add(vec(facing)))
  add(b, head, corrodedIronMaterial(), { ...IRON, smooth: 1 })
}
