// The butcher's block: end grain soaked with blood, a cleaver driven into it, a joint, and the knives.

import { type Group, IcosahedronGeometry, type Material, PlaneGeometry } from 'three'
import { axle, CORNERS, layFlat, SIDES } from '../assises/formes'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { lobedDisc } from './formes'
import { addBlock, addPosed, poseMatrix, addSmoothPart as smooth } from './kit'
import {
  castIronMaterial,
  fatMaterial,
  freshBloodMaterial,
  kitchenDecalMaterial,
  kitchenTexturedMaterial,
} from './matieres'
import { bloodRunsTexture, endGrainTexture, slatTexture, soakedBloodTexture } from './textures-boucherie'
import { addCleaver, addMeatJoint } from './viandes'

/**
 * Assembles the block from the floor up in one furniture builder: stand, body and end-grain slab,
 * then the blood decals, then the cleaver, joint, scraps and knives. Pieces are placed in final
 * coordinates with the floor at y = 0, so the parts depend on each other's heights. The stains and
 * the cleaver's slit lie in thin layers above the slab, and finishFurniture closes the build.
 */
const { floor, PI } = Math

/**
 * Sum of the stack: legs 0.62, body 0.28, slab 0.02. The stains, joint and scraps use literal
 * heights near 0.92, so they must be moved along with it.
 */
const TOP = 0.92
const CLEAVER = { x: -0.17, z: -0.05, yaw: 0.55 }

export function buildButcherBlock(): Group {
  const b = furnitureBuilder(9300)
  addStand(b, M.pine())
  addBlock(
    b,
    0.8,
    0.28,
    0.6,
    0.016,
    0,
    0.62,
    0,
    kitchenTexturedMaterial('lattes', slatTexture(), { roughness: 0.8 }),
    { uv: [3, 1] },
  )
  addBlock(
    b,
    0.8,
    0.02,
    0.6,
    0.008,
    0,
    0.9,
    0,
    kitchenTexturedMaterial('bois-de-bout', endGrainTexture(), { roughness: 0.85 }),
  )
  // Bolt heads 6 mm long centred at x = ±0.402 straddle the side face at 0.4 and stand 5 mm proud.
  for (const [sx, sz] of CORNERS)
    b.add(axle(0.014, 0.006, 6).translate(0.402 * sx, 0.76, 0.18 * sz), castIronMaterial())
  addBlood(b)
  addWork(b)
  addBlock(b, 0.12, 0.2, 0.1, 0.01, 0.3, TOP, 0.2, M.wood(), { rx: 0.25 })
  for (let k = 0; k < 4; k++)
    addBlock(b, 0.018, 0.09, 0.024, 0.006, 0.26 + 0.027 * k, 1.11, 0.18, M.black(), { rx: 0.25 })
  return finishFurniture(b, 'billot', { box: [0.8, 0.6], top: TOP })
}

function addStand(b: FurnitureBuilder, pine: Material): void {
  for (const [sx, sz] of CORNERS)
    addBlock(b, 0.09, 0.62, 0.09, 0.012, 0.31 * sx, 0, 0.21 * sz, pine, { uv: [1, 3] })
  for (const s of SIDES) addBlock(b, 0.56, 0.05, 0.03, 0.006, 0, 0.12, 0.21 * s, pine)
  for (const s of SIDES) addBlock(b, 0.03, 0.05, 0.36, 0.006, 0.31 * s, 0.12, 0, pine)
  // Planks 0.12 wide at a pitch of 0.135 leave 15 mm gaps; they rest at 0.17, the rails' upper
  // edge (0.12 + 0.05).
  for (let k = 0; k < 4; k++) addBlock(b, 0.12, 0.02, 0.4, 0.004, -0.2 + 0.135 * k, 0.17, 0, pine)
}

/** Soaked in, run down two sides, pooled, and dripped on the floor. */
function addBlood(b: FurnitureBuilder): void {
  const soaked = kitchenDecalMaterial('sang-imbibé', soakedBloodTexture(), '#ffffff', { roughness: 0.7 })
  const runs = kitchenDecalMaterial('coulures-sang', bloodRunsTexture(), '#ffffff', { roughness: 0.55 })
  const fresh = freshBloodMaterial()
  smooth(b, layFlat(new PlaneGeometry(0.74, 0.54)).translate(0.02, 0.9208, 0), soaked)
  // A plane faces +z, so it is turned round to face −z and set 1.5 mm off the side at −0.3, which
  // keeps the two surfaces from flickering.
  smooth(b, new PlaneGeometry(0.6, 0.28).rotateY(PI).translate(0.05, 0.78, -0.3015), runs)
  smooth(b, new PlaneGeometry(0.4, 0.28).rotateY(PI / 2).translate(0.4015, 0.78, 0.02), runs)
  smooth(
    b,
    lobedDisc(0.11, 9381, { n: 24, rough: 0.6, sx: 1.4, sz: 0.8 }).translate(0.12, 0.9215, 0.04),
    fresh,
  )
  smooth(b, lobedDisc(0.03, 9382, { n: 12, rough: 0.6 }).translate(0.3, 0.9215, -0.25), fresh)
  for (let k = 0; k < 6; k++) {
    const drop = lobedDisc(0.012 + 0.012 * (k % 3), 9383 + k, { n: 10, rough: 0.6 })
    smooth(b, drop.translate(0.05 + 0.1 * (k % 3), 0.002, -0.36 - 0.06 * floor(k / 2)), fresh)
  }
}

function addWork(b: FurnitureBuilder): void {
  const { x, z, yaw } = CLEAVER
  addPosed(b, poseMatrix(x, TOP - 0.03, z, yaw, 0, -0.1), addCleaver)
  // The slit is shifted along x before the yaw, so it swings about the cleaver's own point. Its
  // 0.9212 lies between the soaked stain (0.9208) and the fresh pools (0.9215).
  b.add(
    layFlat(new PlaneGeometry(0.21, 0.009)).translate(0.1, 0, 0).rotateY(yaw).translate(x, 0.9212, z),
    M.black(),
  )
  addPosed(b, poseMatrix(0.02, 0.966, -0.06, -2.4), addMeatJoint)
  for (let k = 0; k < 4; k++) {
    const scrap = new IcosahedronGeometry(0.018 + 0.004 * k, 1).scale(1.5, 0.5, 1)
    smooth(b, scrap.translate(-0.25 + 0.05 * k, 0.926, 0.17 + 0.04 * (k % 2)), fatMaterial())
  }
}
