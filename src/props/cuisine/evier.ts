// The sink: a stoneware basin of dirty dishes on a painted cabinet, a draining board, and a hand pump.

import { ExtrudeGeometry, type Group, PlaneGeometry, Shape } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { flatDisc, layFlat, SIDES } from '../assises/formes'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { addBowl, addCup, addLeftovers, addPlate, addPlateStack } from './faience'
import { ball, hoop, lobedDisc, loftedTube } from './formes'
import { addBlock, addPosed, poseMatrix, addSmoothPart as smooth } from './kit'
import {
  boneHandleMaterial,
  castIronMaterial,
  copperMaterial,
  facetedMaterial,
  kitchenBrassMaterial,
  kitchenGlossMaterial,
  kitchenTexturedMaterial,
  paintedWoodMaterial,
  teaTowelMaterial,
  wallTileMaterial,
} from './matieres'
import { drainerTexture, pumpTexture, stonewareTexture } from './textures'

/**
 * Builds the whole sink by passing one furniture builder through a row of steps, each of which
 * adds its own parts, and then has it finished as a single group. Nothing goes back from a step:
 * they agree only through the shared centre and floor of the basin, the pump's z and heights
 * written out in each. The order counts all the same, because smoothly shaded parts take their
 * shade seed from the number of parts already added, so moving a step changes the look of later
 * ones.
 */
const { abs, cos, min, PI, sin } = Math

/**
 * The basin's bottom slab ends at 0.62 + 0.05 = 0.67. The floor lies half a millimetre higher, so
 * that what stands on it does not share a plane with the glaze.
 */
const BASIN = { x: -0.33, z: -0.06, floor: 0.6705 }
const PUMP_Z = 0.235

// biome-ignore format: profiles
const PROFILES = {
  plug: [[0.001, 0], [0.024, 0], [0.026, 0.01], [0.021, 0.022], [0.001, 0.022]],
  saucepan: [
    [0.001, 0], [0.07, 0.004], [0.085, 0.03], [0.088, 0.12], [0.093, 0.128], [0.086, 0.13], [0.081, 0.12],
    [0.078, 0.03], [0.001, 0.014],
  ],
  pumpBase: [[0.001, 0.012], [0.07, 0.012], [0.07, 0.004], [0.075, 0], [0.075, 0.012], [0.05, 0.022], [0.046, 0.04]],
  barrel: [[0.046, 0], [0.05, 0.015], [0.05, 0.19], [0.058, 0.2], [0.058, 0.22], [0.052, 0.225]],
  cap: [[0.056, 0], [0.054, 0.02], [0.034, 0.04], [0.014, 0.046], [0.001, 0.047]],
  pan: [[0.001, 0], [0.07, 0.003], [0.075, 0.07], [0.078, 0.075], [0.07, 0.07], [0.068, 0.01], [0.001, 0.008]],
} as const

// biome-ignore format: routes
const ROUTES = {
  spout: [[-0.33, 1.04, 0.195], [-0.33, 1.035, 0.115], [-0.33, 1.01, 0.055], [-0.33, 0.97, 0.035]],
  lever: [[-0.33, 1.2, PUMP_Z], [-0.28, 1.18, PUMP_Z], [-0.13, 1.24, PUMP_Z], [0, 1.25, PUMP_Z]],
  panHandle: [[0.55, 0.875, 0.06], [0.56, 0.885, -0.08], [0.565, 0.89, -0.16]],
} as const
// biome-ignore format: x, z, yaw
const SUNKEN_CUTLERY = [[-0.33, -0.1, 0.5], [-0.26, -0.03, -0.8], [-0.35, 0, 1.9]]

const burnt = () => facetedMaterial('brûlé', '#140c06', 0.4)
/**
 * A function, so that the texture is asked for when a sink is built and not when the module loads.
 */
const pumpPaint = () => kitchenTexturedMaterial('pompe', pumpTexture(), { roughness: 0.55, metalness: 0.3 })

export function buildSink(): Group {
  const b = furnitureBuilder(7850)
  for (const step of [
    addCabinet,
    addBasin,
    addDrain,
    addDishwater,
    addDirtyDishes,
    addBrushAndTowel,
    addSurround,
    addPump,
    addPumpLever,
    addDrying,
  ])
    step(b)
  return finishFurniture(b, 'évier', { box: [1.3, 0.6], top: 0.8 })
}

/**
 * The carcass stops at 0.62 under the basin. Only the right half goes on, by 0.15 to 0.77, to
 * carry the draining board; the gap on the left is where the basin sits.
 */
function addCabinet(b: FurnitureBuilder): void {
  const [paint, iron] = [paintedWoodMaterial(), castIronMaterial()]
  addBlock(b, 1.26, 0.07, 0.54, 0.01, 0, 0, 0.01, M.black())
  addBlock(b, 1.3, 0.56, 0.58, 0.012, 0, 0.06, 0.01, paint, { uv: [2, 1] })
  addBlock(b, 0.66, 0.15, 0.58, 0.01, 0.32, 0.62, 0.01, paint, { uv: [1, 0.3] })
  for (const x of [-0.33, 0.32]) {
    addBlock(b, 0.58, 0.48, 0.022, 0.006, x, 0.1, -0.285, paint)
    // Two straps reach in from the −x edge of each door and the knob sits near the +x edge, so
    // both doors open the same way.
    for (const y of [0.16, 0.5]) {
      b.box(0.319, 0.022, 0.006, x - 0.116, y, -0.3, iron)
      b.add(ball(0.006, x - 0.2436, y + 0.011, -0.304), iron)
    }
    b.add(ball(0.014, x + 0.232, 0.36, -0.302), kitchenBrassMaterial())
  }
}

function addBasin(b: FurnitureBuilder): void {
  const glaze = kitchenTexturedMaterial('grès-émaillé', stonewareTexture(), { roughness: 0.18 })
  // The bevel widens the outline by 0.006 on every side: 0.568 becomes 0.58 and 0.448 becomes
  // 0.46, which is the size of the slab below. Change one and the other must follow.
  const outline = roundedRectangle(0.568, 0.448, 0.035)
  outline.holes.push(roundedRectangle(0.51, 0.39, 0.045))
  const bevel = { bevelThickness: 0.006, bevelSize: 0.006, bevelSegments: 2 }
  const walls = layFlat(new ExtrudeGeometry(outline, { depth: 0.19, curveSegments: 6, ...bevel }))
  b.add(walls.translate(BASIN.x, 0.666, BASIN.z), glaze, { uv: [2.5, 2.5] })
  addBlock(b, 0.58, 0.05, 0.46, 0.02, BASIN.x, 0.62, BASIN.z, glaze)
}

/**
 * Corners are quadratic curves with the sharp corner as control point, so they are close to arcs
 * but not true ones. `r` must stay under half of the shorter side, or the straight edges run
 * backwards.
 */
function roundedRectangle(w: number, d: number, r: number): Shape {
  const [x, y] = [w / 2, d / 2]
  const shape = new Shape()
    .moveTo(r - x, -y)
    .lineTo(x - r, -y)
    .quadraticCurveTo(x, -y, x, r - y)
  shape
    .lineTo(x, y - r)
    .quadraticCurveTo(x, y, x - r, y)
    .lineTo(r - x, y)
    .quadraticCurveTo(-x, y, -x, y - r)
  return shape.lineTo(-x, r - y).quadraticCurveTo(-x, -y, r - x, -y)
}

function addDrain(b: FurnitureBuilder): void {
  const [brass, x, y, z] = [kitchenBrassMaterial(), -0.29, 0.671, -0.07]
  b.add(flatDisc(0.022, 10).translate(x, y, z), M.black())
  b.add(layFlat(hoop(0.025, 0.004)).translate(x, y, z), brass)
  // A bar turned by half a turn covers itself, so four bars at steps of 45° already give eight
  // spokes. At 0.04 long they just fit inside the ring, whose opening is 2 × (0.025 − 0.004) =
  // 0.042.
  for (let k = 0; k < 4; k++) b.box(0.04, 0.002, 0.004, x, y, z, brass, { ry: (k * PI) / 4 })
  const plug = lathe(PROFILES.plug, 8).rotateZ(PI / 2 - 0.2)
  b.add(plug.translate(-0.21, 0.6905, -0.11), facetedMaterial('caoutchouc', '#1a1614', 0.7))
  for (let k = 0; k < 6; k++) {
    // Every other link is turned a quarter about x. The links are about 0.0108 apart and 0.015
    // across, so neighbours reach through each other like a real chain.
    const link = hoop(0.006, 0.0015).rotateX(k % 2 ? PI / 2 : 0)
    b.add(link.translate(-0.24 - 0.009 * k, 0.6735, -0.1 + 0.006 * k), brass)
  }
}

/**
 * The water lies 0.012 above the basin's floor and the grease 0.0015 above the water, enough to
 * keep the two transparent layers from sharing a plane.
 */
function addDishwater(b: FurnitureBuilder): void {
  const water = kitchenGlossMaterial('eau-trouble', '#2a2a1e', {
    opacity: 0.72,
    rough: 0.02,
    env: 1.2,
    metal: 0.3,
  })
  const grease = kitchenGlossMaterial('graisse-flottante', '#8a8060', { opacity: 0.5, rough: 0.02, env: 0.9 })
  smooth(
    b,
    lobedDisc(0.19, 7860, { n: 30, rough: 0.45, sx: 1.12, sz: 0.82 }).translate(-0.32, 0.6825, -0.07),
    water,
  )
  for (let k = 0; k < 5; k++) {
    // Position and outline have separate seeds. The draws from `g` are taken in the order size, x,
    // z, so another draw put between them would move every slick.
    const g = rng(7861 + k)
    const slick = lobedDisc(0.012 + 0.02 * g(), 7870 + k, { n: 10, rough: 0.7 })
    smooth(b, slick.translate(-0.41 + 0.2 * g(), 0.684, -0.09 + 0.12 * g()), grease)
  }
}

function addDirtyDishes(b: FurnitureBuilder): void {
  // Four plates of radius 0.11 answer 0.6705 + 4 × 0.012 + 0.15 × 0.11 = 0.735.
  const top = addPlateStack(b, -0.48, BASIN.floor, -0.135, 4, 0.11, 1, 7880, 0.05)
  addLeftovers(b, poseMatrix(-0.48, top - 0.012, -0.135), 0.05, 7881)
  const leaning = poseMatrix(-0.46, 0.7705, 0.07, -0.15, -1.1, 0.05)
  addPlate(b, leaning, 0.11, 6)
  // `multiply` changes `leaning` itself, so the plate has to be added first. The shift of 0.012 is
  // along the plate's own axis, which keeps the food on its face however it leans.
  addLeftovers(b, leaning.multiply(poseMatrix(0, 0.012, 0)), 0.04, 7882, '#4a2a14')
  // The pan is built upright about the middle of its base. One matrix then rolls it by 1.15, about
  // 66°, and turns it, so the burnt layer and the handles tip along with it.
  addPosed(b, poseMatrix(-0.18, 0.7555, 0.01, 2.3, 0, 1.15), pan => {
    pan.put(lathe(PROFILES.saucepan, 12), castIronMaterial())
    pan.put(flatDisc(0.076, 12).translate(0, 0.03, 0), burnt())
    for (const s of SIDES)
      pan.put(
        hoop(0.016, 0.005)
          .rotateY(PI / 2)
          .translate(0.095 * s, 0.1, 0),
        castIronMaterial(),
      )
  })
  addCup(b, poseMatrix(-0.13, 0.7055, -0.18, 2.6, 0.2, 1.3), 0.038, 0.06, [0.6, 0.75, 1])
  addCup(b, poseMatrix(-0.27, BASIN.floor, -0.21, 0.6), 0.036, 0.058)
  // The surface is 0.04 above the cup's base, under its rim at 0.058, and its radius of 0.03 fits
  // within the inner wall there.
  b.add(flatDisc(0.03, 8).translate(-0.27, 0.7105, -0.21), facetedMaterial('café', '#1a0e06', 0.1))
  for (const [x, z, ry] of SUNKEN_CUTLERY) {
    b.box(0.012, 0.004, 0.13, x, 0.6725, z, M.iron(), { ry })
    // (sin ry, cos ry) is the direction of the piece's length after its turn. The handle's middle
    // lies 0.08 along it and its near end at 0.05, inside the metal that reaches 0.065.
    b.box(0.016, 0.008, 0.06, x + 0.08 * sin(ry), 0.6725, z + 0.08 * cos(ry), boneHandleMaterial(), { ry })
  }
}

function addBrushAndTowel(b: FurnitureBuilder): void {
  b.box(0.05, 0.02, 0.14, -0.57, 0.862, 0.06, M.pine(), { ry: 0.2 })
  b.box(0.044, 0.018, 0.12, -0.57, 0.846, 0.06, facetedMaterial('chiendent', '#8a7444', 1), { ry: 0.2 })
  const fold = 0.018
  // The sheet is bent over the rim along its y. The strip within π × 0.018 / 2 ≈ 0.028 of the
  // middle wraps a half circle without stretching; beyond it `hang` is the length left over. The
  // +y end falls in front by up to 0.152, the other by only 0.55 of that. The ripple fades to
  // nothing at the fold, so the parts stay joined.
  const towel = displaceVertices(new PlaneGeometry(0.2, 0.36, 4, 10), p => {
    const [hang, s] = [abs(p.y) - (PI * fold) / 2, Math.sign(p.y)]
    const wave = 0.005 * sin(25 * p.x + 7 * hang) * min(1, 6 * hang)
    if (hang < 0) p.set(p.x, fold * cos(p.y / fold), -fold * sin(p.y / fold))
    else p.set(p.x + 0.01 * sin(9 * hang), s > 0 ? -hang : -0.55 * hang, -s * (0.022 + wave))
  })
  b.add(towel.translate(-0.21, 0.854, -0.278), teaTowelMaterial(), { two: true, tint: [0.62, 0.58, 0.5] })
}

/** Ledges, the draining board falling towards the basin, tiles. */
function addSurround(b: FurnitureBuilder): void {
  const drainer = kitchenTexturedMaterial('égouttoir', drainerTexture(), { roughness: 0.75 })
  addBlock(b, 0.64, 0.25, 0.12, 0.01, BASIN.x, 0.62, PUMP_Z, M.oak())
  addBlock(b, 0.66, 0.045, 0.12, 0.01, 0.325, 0.77, PUMP_Z, M.oak())
  // The positive roll lifts the +x end, so the board drops about 0.66 × 0.025 = 0.0165 on its way
  // to the basin.
  addBlock(b, 0.66, 0.035, 0.47, 0.01, 0.325, 0.775, -0.06, drainer, { uv: [1, 3], rz: 0.025 })
  addBlock(b, 1.3, 0.5, 0.01, 0.002, 0, 0.865, 0.295, wallTileMaterial())
}

/**
 * The parts are stacked by their profiles: the base starts on the ledge at 0.87 and is 0.04 high,
 * so the barrel starts at 0.91; that is 0.225 high, so the cap starts at 1.135. A changed profile
 * height shifts everything above it.
 */
function addPump(b: FurnitureBuilder): void {
  const [paint, x, z] = [pumpPaint(), BASIN.x, PUMP_Z]
  b.add(lathe(PROFILES.pumpBase, 12).translate(x, 0.87, z), paint)
  for (let k = 0; k < 4; k++) {
    const a = (TAU * k) / 4 + 0.6
    b.cyl(0.008, 0.008, 0.008, 6, x + 0.06 * cos(a), 0.882, z + 0.06 * sin(a), M.iron())
  }
  b.add(lathe(PROFILES.barrel, 12).translate(x, 0.91, z), paint, { uv: [1, 2] })
  b.add(lathe(PROFILES.cap, 12).translate(x, 1.135, z), paint)
  b.add(
    loftedTube(ROUTES.spout, t => 0.026 - 0.006 * t, { n: 8, rad: 8 }),
    paint,
  )
  b.add(layFlat(hoop(0.02, 0.005)).translate(x, 0.97, 0.035), paint)
  // Turned over to face down, and just below the tube's end at 0.97 so that it covers the painted
  // cap.
  b.add(flatDisc(0.017, 8).rotateX(PI).translate(x, 0.968, 0.035), M.black())
}

function addPumpLever(b: FurnitureBuilder): void {
  const [paint, iron, z] = [pumpPaint(), castIronMaterial(), PUMP_Z]
  for (const s of SIDES) b.box(0.008, 0.07, 0.03, -0.28 + 0.012 * s, 1.13, z, paint)
  // The pin goes through (−0.28, 1.18), which is also a point of the lever's route. Move both
  // together, or the lever leaves its pivot.
  b.cyl(0.004, 0.004, 0.04, 6, -0.28, 1.18, z, iron, { rx: PI / 2 })
  b.add(
    loftedTube(ROUTES.lever, t => 0.011 - 0.003 * t, { n: 10 }),
    paint,
  )
  b.add(ball(0.018, 0.01, 1.25, z, [1.3, 1, 1]), paint)
  b.cyl(0.006, 0.006, 0.06, 6, BASIN.x, 1.15, z, iron)
  for (const s of SIDES) b.box(0.03, 0.008, 0.004, -0.325, 1.19, z + 0.008 * s, iron)
  const water = kitchenGlossMaterial('eau-claire', '#5a6460', { opacity: 0.6, rough: 0.02, env: 1 })
  // Two drops under the mouth, the upper one stretched more. They are added smooth because a ball
  // this small has only five sides.
  smooth(b, ball(0.0055, -0.318, 0.958, 0.035, [1, 1.5, 1]), water)
  smooth(b, ball(0.0055, -0.318, 0.81, 0.035, [1, 1.2, 1]), water)
}

function addDrying(b: FurnitureBuilder): void {
  for (let k = 0; k < 3; k++)
    addBowl(b, poseMatrix(0.42, 0.812 + 0.022 * k, 0.12, 0.7 * k, 0.03), 0.07, 0.055, [1, 0.96, 0.9])
  addLeftovers(b, poseMatrix(0.42, 0.878, 0.12), 0.03, 7890, '#5a3a18')
  for (const [k, decor] of [0, 3, 7].entries())
    addPlate(b, poseMatrix(0.12 + 0.07 * k, 0.918, 0.2, PI, 1.25), 0.11, decor)
  b.add(lathe(PROFILES.pan, 12).translate(0.55, 0.81, 0.13), copperMaterial())
  b.add(flatDisc(0.066, 12).translate(0.55, 0.822, 0.13), burnt())
  b.add(loftedTube(ROUTES.panHandle, 0.007, { n: 4 }), castIronMaterial())
  addBlock(b, 0.07, 0.025, 0.045, 0.008, -0.13, 0.87, 0.24, facetedMaterial('savon', '#b8a878', 0.4))
}
