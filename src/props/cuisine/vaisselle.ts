// Dishes that stand on other furniture: washed, or left for weeks with bones and mould on them.

import { type Group, IcosahedronGeometry, type Matrix4 } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { SIDES } from '../assises/formes'
import { type FurnitureBuilder, finishFurniture, furnitureBuilder } from '../meubles/kit'
import { addBowl, addCup, addCutlery, addLeftovers, addPlate, addPlateStack } from './faience'
import { ball, loftedTube, radialSurface, rippled } from './formes'
import { poseMatrix, addSmoothPart as smooth } from './kit'
import { boneMaterial, kitchenGlossMaterial, kitchenMaterial, roundTexturedMaterial } from './matieres'
import { crustTexture } from './textures'

/**
 * Lays out a small set of dishes around one stack of plates and, for a non-zero variant, covers it
 * with old food, bones and mould. Every helper adds its parts to the same furniture builder, which
 * finishFurniture turns into the group at the end. The bowl and cup places are shared between the
 * dishes and the filth, so moving an entry moves its contents too.
 */
const { cos, sin, sqrt } = Math

// biome-ignore format: x, z, yaw
const PLACES = {
  bowls: [[0.12, -0.05, 0.3], [0.15, 0.1, 1.2]],
  cups: [[-0.02, 0.15, 2.4], [0.04, -0.16, -0.6]],
}

/**
 * The variant is both an offset to the seeds and a switch: 0 gives the clean set, anything else
 * the dirty one. The stack has to come first, because the height it returns is where the filth is
 * laid.
 */
export function buildDishes(variant: number): Group {
  const b = furnitureBuilder(9500 + variant, 0.3)
  const top = addPlateStack(b, -0.12, 0, 0, 6, 0.11, variant ? 6 : 2, 9502 + variant, 0.01)
  for (const [x, z, yaw] of PLACES.bowls) addBowl(b, poseMatrix(x, 0, z, yaw), 0.07, 0.055, [1, 0.97, 0.92])
  for (const [x, z, yaw] of PLACES.cups) {
    addPlate(b, poseMatrix(x, 0, z, yaw), 0.06, 1, false, true)
    // Same pose as its saucer but 12 mm higher, so the cup stands on the saucer and not through
    // it.
    addCup(b, poseMatrix(x, 0.012, z, yaw), 0.036, 0.055)
  }
  addCutlery(b, poseMatrix(0.27, 0, -0.02, -0.2), 'fourchette')
  addCutlery(b, poseMatrix(0.3, 0, -0.02, 0.1), 'couteau')
  addCutlery(b, poseMatrix(0.33, 0, -0.02, -0.3), 'cuiller')
  if (variant) addFilth(b, top)
  return finishFurniture(b, 'vaisselle', { stack: true, box: [0.6, 0.4] })
}

/** `top` is that of the stack of plates. */
function addFilth(b: FurnitureBuilder, top: number): void {
  addLeftovers(b, poseMatrix(-0.12, top - 0.012, 0), 0.06, 9510)
  addBone(b, poseMatrix(-0.09, top - 0.008, 0.03, 0.7))
  addBone(b, poseMatrix(-0.16, top - 0.006, -0.03, 2.1), 0.05)
  addMould(b, poseMatrix(-0.15, top - 0.01, 0.02), 0.05, 9511)
  // Highest where out is 0, at 0.026, and down to 0.018 where it is 1, give or take a ripple of 2
  // mm. It is worked out around the origin, before the crust is moved to its bowl.
  const driedSoup = (x: number, z: number, out: number) =>
    0.018 + 0.008 * (1 - out) + 0.002 * sin(120 * x + 90 * z)
  for (const [i, [x, z]] of PLACES.bowls.entries()) {
    const crust = radialSurface(0.052, 2, 10, driedSoup, 9512 + i, 0.2)
    smooth(b, crust.translate(x, 0, z), roundTexturedMaterial('croûte', crustTexture(), 0.3))
    // Index 0 is skipped, so only the second bowl grows mould.
    if (i) addMould(b, poseMatrix(x, 0.022, z), 0.035, 9514)
  }
  for (const [x, z] of PLACES.cups) {
    const dregs = radialSurface(0.026, 2, 8, (_x, _z, out) => 0.024 + 0.004 * (1 - out), 9516, 0.2)
    smooth(b, dregs.translate(x, 0, z), kitchenGlossMaterial('marc', '#1a0e06', { rough: 0.15, env: 0.4 }))
  }
}

function addBone(b: FurnitureBuilder, matrix: Matrix4, length = 0.07): void {
  // biome-ignore format: a route
  const shaft = loftedTube([[-length / 2, 0.008, 0], [0, 0.01, 0.004], [length / 2, 0.008, 0]], 0.005, { n: 4, rad: 5 })
  // One knob for each end, centred on the end of the shaft, so a different length moves them along
  // with it.
  const knobs = SIDES.map(s => ball(0.009, (s * length) / 2, 0.009, 0, [1, 0.8, 1.2]))
  for (const geo of [shaft, ...knobs]) smooth(b, geo.applyMatrix4(matrix), boneMaterial())
}

function addMould(b: FurnitureBuilder, matrix: Matrix4, r: number, seed: number): void {
  const g = rng(seed)
  const white = kitchenMaterial('moisissure-blanche', '#c8c8b0', { roughness: 1 })
  const green = kitchenMaterial('moisissure', '#7a8a5a', { roughness: 1 })
  for (let k = 0; k < 7; k++) {
    // The generator is drawn three times per tuft, for size, angle and distance. Changing that
    // order or number reshapes the whole patch.
    const tuft = new IcosahedronGeometry(r * (0.18 + 0.22 * g()), 1).scale(1, 0.55, 1)
    // The square root spreads the tufts evenly over the disc, where a plain draw would crowd them
    // at the centre. Centres stay within 0.8 r.
    const [a, out] = [TAU * g(), sqrt(g()) * 0.8 * r]
    // The ripple is applied while the tuft is still centred, with k shifting its phase so that no
    // two tufts match. The next line uses tuft itself, so these calls have to change that geometry
    // in place.
    rippled(tuft, 0.2, p => sin(900 * p.x + 700 * p.z + k)).translate(out * cos(a), 0.05 * r, out * sin(a))
    smooth(b, tuft.applyMatrix4(matrix), k % 3 ? green : white)
  }
}
