// Chairs: the dining room's in mahogany and red velvet, the same knocked over, and the kitchen's in pine.

import { BoxGeometry, type Group, type Material, OctahedronGeometry, Shape } from 'three'
import { boxAt } from '../../shared/shapes'
import {
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
  turnedPost,
} from '../meubles/kit'
import { board, cushionGeometry, SIDES } from './formes'
import { addSeatingPart as add, addFilletBox, addRod, addTipped, frameAt, type SeatingBuilder } from './kit'
import { mahoganyGrainMaterial, seatingVelvetMaterial } from './matieres'

/**
 * Builds one of three chairs, chosen by number, by adding parts to a builder that is closed into a
 * group at the end. The upholstered chair is put together upright, facing −z: sides first, then
 * seat, then back. The fallen one hands that same routine to the tipping helper, so a change to
 * the frame shows in both. The upholstered back's posts, rail, pad and crest share one sloping
 * line and must keep the same rake.
 */
const { atan2, PI } = Math

/**
 * The posts go 0.075 back over a rise of 0.73, about 0.102 radians. The figures repeat the upper
 * rod's ends in addSide, so moving those means changing this and depthAt too.
 */
const RAKE = atan2(0.075, 0.73)

// biome-ignore format: profiles
const PROFILES = {
  leg: [
    [0, 0], [0.017, 0], [0.021, 0.012], [0.02, 0.03], [0.015, 0.1], [0.023, 0.19], [0.016, 0.26], [0.024, 0.3],
    [0.02, 0.33], [0, 0.33],
  ],
  finial: [[0.02, 0], [0.024, 0.01], [0.012, 0.028], [0.02, 0.046], [0.012, 0.068], [0, 0.074]],
  boss: [[0.022, 0], [0.018, 0.006], [0.008, 0.01], [0, 0.011]],
} as const

/**
 * Any variant other than 0 and 2 gives the fallen chair, whose box is 1.2 deep because its height
 * then lies along the floor.
 */
export function buildChair(variant: number): Group {
  const b = furnitureBuilder(7200 + variant)
  const upholstered = () => addChairFrame(b, mahoganyGrainMaterial(), seatingVelvetMaterial('#5a1414'))
  const standing = variant === 0 || variant === 2
  if (variant === 2) addPineChair(b)
  else if (standing) upholstered()
  else addTipped(b, frameAt(0, 0, 0, 0.25), [0.04, 0.48], upholstered)
  return finishFurniture(b, 'chaise', { box: [0.5, standing ? 0.5 : 1.2] })
}

function addPineChair(b: SeatingBuilder): void {
  const pine = M.pine()
  for (const x of [-0.2, 0.2]) {
    b.add(turnedPost(0.45, 0.025).translate(x, 0, -0.18), pine)
    b.box(0.045, 0.95, 0.045, x, 0, 0.2, pine, { rx: 0.08 })
  }
  b.box(0.46, 0.05, 0.46, 0, 0.43, 0, pine)
  // Each slat sits 0.12 higher and 0.01 further back than the last, a slope of 0.083, which
  // matches the 0.08 tilt of the posts.
  for (let i = 0; i < 3; i++) b.box(0.4, 0.06, 0.03, 0, 0.6 + 0.12 * i, 0.23 + 0.01 * i, pine, { rx: 0.08 })
}

function addChairFrame(b: SeatingBuilder, wood: Material, cushion: Material): void {
  for (const s of SIDES) addSide(b, s, wood)
  addSeat(b, wood, cushion)
  addBack(b, wood, cushion)
}

function addSide(b: SeatingBuilder, s: number, wood: Material): void {
  const [outer, inner] = [0.205 * s, 0.2 * s]
  add(b, lathe(PROFILES.leg, 8).translate(outer, 0, -0.195), wood)
  add(b, boxAt(0.042, 0.1, 0.042, outer, 0.38, -0.195), wood)
  addRod(b, [inner, 0, 0.25], [inner, 0.43, 0.2], 0.021, wood, { r1: 0.022, seg: 8 })
  addRod(b, [inner, 0.43, 0.2], [outer, 1.16, 0.275], 0.022, wood, { r1: 0.018, seg: 8 })
  add(b, boxAt(0.022, 0.075, 0.37, outer, 0.3925, 0), wood)
  // The stretcher ends on the sloping back leg: at height 0.13 that leg stands at 0.25 − 0.05 ×
  // 0.13 / 0.43, or about 0.235.
  addRod(b, [outer, 0.13, -0.195], [inner, 0.13, 0.235], 0.011, wood)
  add(b, lathe(PROFILES.finial, 8).translate(outer, 1.16, 0.275), wood)
}

function addSeat(b: SeatingBuilder, wood: Material, cushion: Material): void {
  for (const s of SIDES) add(b, boxAt(0.37, 0.075, 0.024, 0, 0.3925, 0.2 * s), wood)
  addRod(b, [-0.205, 0.13, 0.02], [0.205, 0.13, 0.02], 0.01, wood)
  addFilletBox(b, 0.46, 0.022, 0.44, 0, 0.408, -0.005, wood, { r: 0.008 })
  add(b, cushionGeometry(0.44, 0.05, 0.42, 0.032, 0.016).translate(0, 0.455, -0.01), cushion, { smooth: 0.9 })
  const nail = (x: number, z: number) =>
    add(b, new OctahedronGeometry(0.0055).scale(1, 0.6, 1).translate(x, 0.44, z), M.brass())
  for (let i = 0; i < 9; i++) nail(-0.2 + 0.05 * i, -0.226)
  for (const s of SIDES) for (const z of [-0.12, 0, 0.12]) nail(0.226 * s, z)
}

function addBack(b: SeatingBuilder, wood: Material, cushion: Material): void {
  const depthAt = (h: number) => 0.2 + (0.075 * (h - 0.43)) / 0.73
  add(b, new BoxGeometry(0.37, 0.045, 0.028).rotateX(RAKE).translate(0, 0.575, depthAt(0.575)), wood)
  // The pad is made lying flat, so a quarter turn back stands it up with its top towards the
  // sitter, and RAKE then leans it. It must be turned before it is moved, since rotateX works
  // about the origin.
  const pad = cushionGeometry(0.34, 0.035, 0.4, 0.024, 0.01).rotateX(RAKE - PI / 2)
  add(b, pad.translate(0, 0.81, depthAt(0.81) - 0.004), cushion, { smooth: 0.9 })
  const crest = new Shape().moveTo(-0.205, 0).lineTo(0.205, 0).lineTo(0.232, 0.07)
  crest.quadraticCurveTo(0.2, 0.1, 0.12, 0.094).quadraticCurveTo(0.05, 0.1, 0, 0.135)
  crest.quadraticCurveTo(-0.05, 0.1, -0.12, 0.094).quadraticCurveTo(-0.2, 0.1, -0.232, 0.07)
  add(b, board(crest, 0.02, 0.006, 4).rotateX(RAKE).translate(0, 1.02, depthAt(1.06)), wood, { smooth: 0.5 })
  const boss = lathe(PROFILES.boss).rotateX(RAKE - PI / 2)
  add(b, boss.translate(0, 1.1, depthAt(1.1) - 0.016), wood, { smooth: 0.8 })
}
