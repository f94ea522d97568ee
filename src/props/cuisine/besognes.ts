// The work that was left on a counter: bread, butchery, soup and coffee, and the pantry's small things.

import { BoxGeometry, ConeGeometry, IcosahedronGeometry, type Material, type Matrix4 } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import { ellipsoid, flatDisc, layFlat, SIDES } from '../assises/formes'
import { displaceVertices } from '../final'
import {
  addCandle,
  beamBetween,
  type FurnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { addBowl, addJug } from './faience'
import { ball, hoop, lobedDisc, loftedTube, type Route, rippled, softEdgeBox } from './formes'
import { addBlock, addPosed, poseMatrix, SMOOTH, addSmoothPart as smooth } from './kit'
import {
  castIronMaterial,
  copperMaterial,
  facetedMaterial,
  freshBloodMaterial,
  kitchenBrassMaterial,
  kitchenMaterial,
  kitchenTexturedMaterial,
  roundTexturedMaterial,
  steelMaterial,
} from './matieres'
import { crustTexture, stonewareTexture, teaTowelTexture } from './textures'
import { addCleaver, addMeatJoint } from './viandes'

const { cos, PI, sin, sqrt } = Math

/**
 * Height of the surface that everything here stands on. Many heights below are written out as this
 * value plus a thickness, such as 0.928 for the top of the bread board, and have to move with it.
 */
export const WORKTOP = 0.9

/**
 * The stretch is applied to a round ball. Its middle value flattens the vegetable, and must stay
 * near the 0.85 that addVegetables uses to set the lower ones down.
 */
const VEGETABLES = {
  oignon: { colour: '#8a5a2a', stretch: [1, 0.92, 1] },
  navet: { colour: '#c8b8c0', stretch: [1, 0.85, 1] },
  patate: { colour: '#7a6040', stretch: [1.35, 0.85, 1] },
} as const

// biome-ignore format: profiles
const PROFILES = {
  pot: [[0.001, 0], [0.12, 0.004], [0.13, 0.03], [0.132, 0.17], [0.138, 0.178], [0.128, 0.18], [0.124, 0.17], [0.001, 0.014]],
  potLid: [[0.136, 0], [0.13, 0.012], [0.08, 0.035], [0.02, 0.045], [0.018, 0.06], [0.03, 0.07], [0.001, 0.072]],
  ladle: [[0.001, 0], [0.045, 0.005], [0.05, 0.03], [0.001, 0.02]],
  hopper: [[0.001, 0], [0.06, 0], [0.065, 0.02], [0.04, 0.05], [0.012, 0.06], [0.001, 0.06]],
  mortar: [[0.001, 0], [0.07, 0], [0.085, 0.05], [0.08, 0.1], [0.07, 0.1], [0.055, 0.03], [0.001, 0.025]],
} as const
// biome-ignore format: a route
const LADLE_HANDLE: Route = [[-0.06, 0.93, -0.16], [0.08, 0.912, -0.2], [0.2, 0.907, -0.22]]

/**
 * A function, so the material is asked for when something is built and not when the module loads.
 */
const flour = () => facetedMaterial('farine', '#d8d0bc', 1)

export function addBaking(b: FurnitureBuilder): void {
  const [{ R }, crust] = [b, kitchenTexturedMaterial('miettes', crustTexture(), { roughness: 0.8 })]
  // The board is 0.028 thick, so the loaf and the knife are posed at 0.928, on its upper face.
  addBlock(b, 0.46, 0.028, 0.3, 0.01, -0.5, WORKTOP, -0.04, M.oak(), { ry: 0.08 })
  addLoaf(b, poseMatrix(-0.55, 0.928, -0.05, 0.3))
  addKnife(b, poseMatrix(-0.36, 0.928, -0.08, 1.9), 0.26)
  // The crumbs draw from the builder's own generator, so their number affects whatever draws from
  // it later. They fall in a patch of 0.16 by 0.12 on the board.
  for (let k = 0; k < 6; k++) {
    const crumb = new IcosahedronGeometry(0.008 + 0.006 * R()).scale(1, 0.5, 1)
    b.add(crumb.translate(-0.42 + 0.16 * R(), 0.93, -0.12 + 0.12 * R()), crust, { tint: [2, 1.6, 1.1] })
  }
  addCrock(b, 0.62, WORKTOP, 0.14, 0.09, 0.22, true)
  addBowl(b, poseMatrix(0.2, WORKTOP, 0.02, 0.4), 0.13, 0.08, [0.9, 0.82, 0.68])
  // These lie 0.012 above the worktop, inside the bowl just added at the same place. Their scatter
  // of 0.07 stays well within its radius of 0.13.
  addVegetables(b, 0.2, 0.912, 0.02, 7, 9611)
  // the rolling pin
  b.beam([-0.1, 0.925, -0.2], [0.26, 0.925, -0.24], 0.025, M.pine())
  // The two thin handles carry on the line of the roller at both ends, so moving the pin means
  // changing all three beams together.
  b.beam([-0.1, 0.925, -0.2], [-0.17, 0.925, -0.192], 0.012, M.pine())
  b.beam([0.26, 0.925, -0.24], [0.33, 0.925, -0.248], 0.012, M.pine())
  // Raised 1.5 mm so that it does not share a plane with the worktop and flicker.
  const spilt = lobedDisc(0.16, 9612, { n: 24, rough: 0.5, sx: 1.5 }).translate(0.05, 0.9015, -0.16)
  smooth(b, spilt, kitchenMaterial('farine-renversée', '#d4ccb8', { roughness: 1 }))
}

export function addButchery(b: FurnitureBuilder): void {
  addBlock(b, 0.42, 0.03, 0.28, 0.01, -0.35, WORKTOP, -0.02, M.pine(), { ry: -0.1 })
  addPosed(b, poseMatrix(-0.3, 0.934, -0.02, 2.6, -PI / 2), addCleaver)
  // The stain lies 1 mm above the board, whose top is at 0.93, and under the joint, which is posed
  // at the same x. Moving the joint means moving the stain.
  smooth(
    b,
    lobedDisc(0.07, 9621, { n: 16, rough: 0.6, sx: 1.4 }).translate(-0.42, 0.931, 0.02),
    freshBloodMaterial(),
  )
  addPosed(b, poseMatrix(-0.42, 0.976, 0, 0.4), addMeatJoint)
  addJug(b, poseMatrix(0.55, WORKTOP, 0.16, 2.6), 0.065, 0.22, [0.85, 0.8, 0.7])
  // A step of 0.024 for bowls 0.06 high nests them, and the changing yaw with a slight tilt keeps
  // the pile from looking turned on a lathe.
  for (let k = 0; k < 3; k++)
    addBowl(b, poseMatrix(0.22, WORKTOP + 0.024 * k, 0.1, 0.9 * k, 0.03), 0.08, 0.06, [1, 0.96, 0.9])
  addVegetables(b, 0.12, WORKTOP, -0.16, 5, 9622, 'navet')
}

export function addSoupAndCoffee(b: FurnitureBuilder): void {
  const iron = castIronMaterial()
  // Everything put in here is in the pot's own frame, with its foot at zero. The lid goes to
  // 0.178, the height at which the rim is widest.
  addPosed(b, poseMatrix(-0.3, WORKTOP, 0.08), pot => {
    pot.put(lathe(PROFILES.pot, 14), copperMaterial(), SMOOTH)
    pot.put(lathe(PROFILES.potLid, 14).translate(0, 0.178, 0), copperMaterial(), SMOOTH)
    for (const s of SIDES)
      pot.put(
        layFlat(hoop(0.024, 0.006, PI))
          .rotateY((-s * PI) / 2)
          .translate(0.135 * s, 0.14, 0),
        iron,
      )
  })
  // Placed in the builder's space and not the pot's, because the ladle lies on the counter. The
  // handle leaves the bowl near its rim and comes down to 0.907, which is the worktop plus its own
  // radius of 0.007.
  b.add(loftedTube(LADLE_HANDLE, 0.007, { n: 4 }), iron)
  b.add(lathe(PROFILES.ladle, 8).translate(-0.1, WORKTOP, -0.15), iron)
  addCoffeeGrinder(b, 0.25, iron)
  b.cyl(0.05, 0.05, 0.16, 10, 0.5, WORKTOP, 0.16, facetedMaterial('tôle-rouge', '#6a1a12', 0.4, 0.4))
  // The lid starts where the tin ends, at 0.9 + 0.16, and is 2 mm wider so that it shows as a
  // separate piece.
  b.cyl(0.052, 0.052, 0.03, 10, 0.5, 1.06, 0.16, facetedMaterial('tôle-or', '#8a6a2a', 0.35, 0.6))
  addVegetables(b, 0.42, WORKTOP, -0.12, 4, 9631, 'patate')
}

/**
 * Only x can be chosen, since the depth of 0.12 is written into each part. The parts stack up from
 * the worktop: a block up to 1.02, the hopper to 1.08, then the crank just above it.
 */
function addCoffeeGrinder(b: FurnitureBuilder, x: number, iron: Material): void {
  addBlock(b, 0.13, 0.12, 0.13, 0.008, x, WORKTOP, 0.12, M.oak())
  b.add(lathe(PROFILES.hopper).translate(x, 1.02, 0.12), iron)
  b.beam([x, 1.085, 0.12], [x, 1.1, 0.2], 0.005, iron)
  b.beam([x, 1.1, 0.2], [x, 1.14, 0.2], 0.012, M.wood())
  // The front of the block is at 0.12 − 0.065 = 0.055, so this brass piece is half sunk into it
  // and stands out by about 6 mm.
  addBlock(b, 0.06, 0.025, 0.012, 0.003, x, 0.93, 0.054, kitchenBrassMaterial())
}

export function addPantryThings(b: FurnitureBuilder): void {
  const marble = kitchenMaterial('marbre-mortier', '#8a867a', { roughness: 0.5 })
  const towel = kitchenTexturedMaterial('torchon-plié', teaTowelTexture(), { roughness: 0.95 })
  smooth(b, lathe(PROFILES.mortar, 12).translate(-0.3, WORKTOP, 0.1), marble)
  // The pestle starts at 0.95, a little above the mortar's inner floor at 0.925, and leans out to
  // 1.1, which is 0.1 above the rim.
  b.beam([-0.3, 0.95, 0.1], [-0.24, 1.1, 0.16], 0.016, marble, { r1: 0.012 })
  addCrock(b, 0, WORKTOP, 0.15, 0.065, 0.14)
  addChamberstick(b, 0.32, 0.12)
  addBlock(b, 0.24, 0.03, 0.16, 0.012, 0.25, WORKTOP, -0.14, towel, { ry: 0.25, tint: [0.62, 0.58, 0.5] })
  addBowl(b, poseMatrix(-0.02, WORKTOP, -0.12, 0.3), 0.08, 0.05, [0.85, 0.75, 0.6])
  for (let k = 0; k < 4; k++) {
    // Turned while still at the origin, so each egg tips about its own centre. After the move the
    // same turn would swing it away from the bowl.
    const egg = ball(0.022, 0, 0, 0, [0.8, 1.05, 0.8]).rotateZ(1.2 + k)
    // Three eggs lie round the middle of the bowl at angles of 0, 1.6 and 3.2, and the fourth sits
    // 0.02 higher.
    egg.translate(-0.02 + 0.035 * cos(1.6 * k), k < 3 ? 0.935 : 0.955, -0.12 + 0.035 * sin(1.6 * k))
    smooth(b, egg, kitchenMaterial('œuf', '#d8c8a8'))
  }
}

function addChamberstick(b: FurnitureBuilder, x: number, z: number): void {
  const brass = kitchenBrassMaterial()
  b.cyl(0.045, 0.05, 0.012, 10, x, WORKTOP, z, brass)
  b.cyl(0.016, 0.016, 0.03, 8, x, 0.912, z, brass)
  // The socket ends at 0.942, so a candle starting at 0.94 sits 2 mm inside it and no gap shows.
  addCandle(b, x, 0.94, z, 0.07, 0.013, false)
  b.add(hoop(0.02, 0.004, PI).translate(x + 0.05, 0.906, z), brass)
}

function addLoaf(b: FurnitureBuilder, matrix: Matrix4): void {
  const loaf = displaceVertices(ellipsoid(0.15, 0.062, 0.095, 12, 8), p => {
    // Pressing the lower half to a fifth leaves the underside at about −0.012. The later shift of
    // 0.012 then sets the loaf on the origin of its matrix.
    if (p.y < 0) p.y *= 0.2
    // Only the upper crust is rippled, by up to 4 mm along its length, so the flattened base stays
    // even.
    if (p.y > 0.03) p.y += 0.004 * sin(60 * p.x)
  })
  const crust = roundTexturedMaterial('croûte-pain', crustTexture(), 0.8)
  smooth(b, loaf.translate(0, 0.012, 0).applyMatrix4(matrix), crust, { tint: [2.2, 1.7, 1.2] })
  // The floury cuts lie at 0.074, the height of the crown after the shift, 0.062 + 0.012. They are
  // moved in the loaf's frame before the matrix, so they follow it.
  for (const x of [-0.06, 0, 0.06])
    b.add(
      new BoxGeometry(0.012, 0.004, 0.11).rotateY(0.6).translate(x, 0.074, 0).applyMatrix4(matrix),
      flour(),
    )
}

/** Its blade points to −z. */
function addKnife(b: FurnitureBuilder, matrix: Matrix4, length = 0.2): void {
  addPosed(b, matrix, knife => {
    // Blade and handle both scale with the length and meet near z = 0, with a small overlap that
    // hides the joint. For 0.26 the blade is 0.156 long and the handle 0.109.
    knife.put(boxAt(0.024, 0.003, 0.6 * length, 0, 0.0015, -0.3 * length), steelMaterial())
    knife.put(softEdgeBox(0.022, 0.016, 0.42 * length, 0.006).translate(0, 0.008, 0.2 * length), M.wood())
  })
}

/** The last of them lie on the others. */
function addVegetables(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  count: number,
  seed: number,
  kind: keyof typeof VEGETABLES = 'oignon',
): void {
  // A generator of its own makes a heap depend only on its seed, and leaves the builder's draws as
  // they were.
  const [g, { colour, stretch }] = [rng(seed), VEGETABLES[kind]]
  for (let k = 0; k < count; k++) {
    // The square root spreads the vegetables evenly over the disc of 0.07. Without it they would
    // crowd in the middle.
    const [a, out, r] = [TAU * g(), 0.07 * sqrt(g()), 0.026 + 0.01 * g()]
    // The lower ones have their centre at 0.85 of their radius and the later ones at 1.95, which
    // lifts them onto the rest. Of seven, those with k = 5 and 6 lie on top, as 0.6 · 7 = 4.2 lets
    // only these and none below 5 through.
    const pose = poseMatrix(
      x + out * cos(a),
      y + r * (k > 0.6 * count ? 1.95 : 0.85),
      z + out * sin(a),
      TAU * g(),
    )
    // Adding k shifts the ripple, so no two bulbs in a heap have the same bumps.
    const bulb = rippled(ball(r, 0, 0, 0, stretch), 0.08, p => sin(150 * p.x + 90 * p.z + k))
    smooth(b, bulb.applyMatrix4(pose), kitchenMaterial(`légume:${kind}`, colour))
    // Only onions get a dry stalk. The cone reaches 3 mm below r, close to the flattened top of
    // the bulb, and shares its pose.
    if (kind === 'oignon')
      smooth(
        b,
        new ConeGeometry(0.006, 0.03, 4).translate(0, r + 0.012, 0).applyMatrix4(pose),
        facetedMaterial('tige', '#6a5a30'),
      )
  }
}

/** Glazed, with flour in it. */
function addCrock(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  r: number,
  h: number,
  spoon = false,
): void {
  // biome-ignore format: a profile
  const body = lathe([
    [0.001, 0], [0.85 * r, 0], [r, 0.2 * h], [0.98 * r, 0.8 * h], [0.9 * r, h], [0.82 * r, h], [0.86 * r, 0.75 * h],
    [0.001, 0.7 * h],
  ], 12)
  // The profile passed in closes at 0.7 of the height, so the crock is not hollow down to its
  // foot. All sizes here are fractions of r and h, and the pose alone places it on the counter.
  addPosed(b, poseMatrix(x, y, z), crock => {
    crock.put(body, roundTexturedMaterial('grès-émaillé-pot', stonewareTexture(), 0.3), {
      ...SMOOTH,
      tint: [0.95, 0.88, 0.72],
    })
    crock.put(
      layFlat(hoop(0.99 * r, 0.003)).translate(0, 0.82 * h, 0),
      kitchenMaterial('filet-brun', '#5a3418', { roughness: 0.3 }),
      SMOOTH,
    )
    crock.put(flatDisc(0.8 * r, 12).translate(0, 0.72 * h, 0), flour())
    if (!spoon) return
    // The handle starts at 0.6 of the height, below the flour, so it looks stuck into it. For h =
    // 0.22 it runs from 0.132 to 0.38.
    crock.put(beamBetween([0, 0.6 * h, 0], [0.05, h + 0.16, 0.03], 0.007), M.pine())
    crock.put(ball(0.022, -0.005, 0.66 * h, 0, [1, 0.4, 1.4]), M.pine())
  })
}
