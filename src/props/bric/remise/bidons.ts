// Fuel: three dented drums, one of them leaking; or three jerricans, olive or red.

import { type BufferGeometry, CylinderGeometry, type Group } from 'three'
import { angleDelta, TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import type { Profile } from '../../../shared/shapes'
import { displaceVertices } from '../../final'
import {
  addSplash,
  addWetGround,
  bricLiquidMaterial,
  bricParts,
  type Collector,
  finishBricModel,
  hoop,
  BRIC_MATERIALS as M,
  ON_GROUND,
  paintedSteelMaterial,
  placeMatrix,
  plankGeometry,
  poolGeometry,
  QUARTER,
  RAW,
  remapUv,
  revolveProfile,
  SIDES,
  type StencilWord,
  type SubAssembly,
  stencilDecal,
  stencilOnCylinder,
  subAssembly,
  times,
  tubeGeometry,
} from '../kit'

// biome-ignore format: a profile
const DRUM: Profile = [
  [0, 0], [0.28, 0], [0.296, 0.006], [0.3, 0.018], [0.286, 0.03], [0.286, 0.27], [0.298, 0.285], [0.298, 0.3],
  [0.286, 0.315], [0.286, 0.57], [0.298, 0.585], [0.298, 0.6], [0.286, 0.615], [0.286, 0.85], [0.3, 0.862],
  [0.296, 0.874], [0.28, 0.88], [0.27, 0.868], [0, 0.868],
]
/**
 * DRUMS and JERRICANS set the place on the ground, the turn about the vertical, and the word to be
 * stencilled.
 */
const DRUMS = [
  { x: 0, z: 0, paint: '#2a4a7a', lying: false, turn: 0.2, word: 'DIESEL' },
  { x: 0.62, z: 0.1, paint: '#7a2a1c', lying: false, turn: -0.5, word: 'FLAMMABLE' },
  { x: -0.2, z: 0.75, paint: '#4a5230', lying: true, turn: 0.05, word: 'KEROSENE' },
] as const
const JERRICANS = [
  { x: 0, z: 0, turn: 0.1, lying: false, word: 'FUEL' },
  { x: 0.38, z: 0.05, turn: -0.2, lying: false, word: 'WATER' },
  { x: 0.1, z: 0.48, turn: 1.2, lying: true, word: 'U.S.' },
] as const
/**
 * Indexed by variant - 1.
 */
const JERRICAN_PAINTS = ['#4e5428', '#a8281a']
// biome-ignore format: x, z, radius
const DROPS = [[1.3, 0.6, 0.06], [1.2, 1.3, 0.045]]
// biome-ignore format: a path
const CAN_HANDLE = [[0, 0.47, -0.03], [0, 0.515, -0.02], [0, 0.515, 0.02], [0, 0.47, 0.03]]

/**
 * Variant 0 gives the drums, 1 the olive jerricans and 2 the red ones; the paint table has no
 * entry beyond that.
 */
export function buildFuelDrums(variant: number): Group {
  const parts = bricParts(4900 + variant)
  if (variant) return buildJerricans(parts, JERRICAN_PAINTS[variant - 1])
  for (const { x, z, paint, lying, turn, word } of DRUMS) {
    const place = placeMatrix(0, turn, 0, x, 0, z)
    // Multiplied on the right, so the drum is laid down before it is turned and moved. The shift
    // by 0.44, half its height, centres it, and 0.298 lifts its axis by the radius of its ribs so
    // that it rests on them.
    if (lying) place.multiply(placeMatrix(0, 0, QUARTER, 0.44, 0.298, 0))
    // Dents come from the shared generator, so the three drums are dented differently.
    const { body, caps } = drumGeometry(parts.R)
    parts.add(body.applyMatrix4(place), paintedSteelMaterial(paint), { y1: 0.9 })
    for (const cap of caps) parts.add(cap.applyMatrix4(place), M.iron())
    // The word is wrapped at radius 0.289, just outside the wall at 0.286, and takes the same
    // placing as the body.
    parts.add(stencilOnCylinder(word, 0.1, 0.289, 1.3).translate(0, 0.45, 0).applyMatrix4(place), M.stencil())
  }
  // The pool and the wet ground share these options, the centre and the seed, so that their
  // outlines match; the wet patch has larger radii and shows as a border.
  const [oil, leak] = [bricLiquidMaterial('huile', '#16120c', 0.03), { lobes: 0.45, h: 0.004, rot: -0.2 }]
  parts.add(poolGeometry(0.55, 0.92, 0.62, 0.4, 4911, leak), oil, RAW)
  addWetGround(parts, 0.55, 0.92, 0.76, 0.52, 4911, leak)
  // The seed comes from x, which gives the two drops different shapes: 5050 and 5040.
  for (const drop of DROPS)
    addSplash(parts, drop, 4920 + Math.round(100 * drop[0]), oil, { n: 10, dark: 0.5 })
  return finishBricModel(parts, 'fûts', { r: 0.7 })
}

function drumGeometry(R: Generator, dents = 2): { body: BufferGeometry; caps: BufferGeometry[] } {
  // Angle, height and depth of each blow. Heights run from 0.15 to 0.75, clear of both ends, and
  // depths from 0.02 to 0.045.
  const blows = times(dents, () => [TAU * R(), 0.15 + 0.6 * R(), 0.02 + 0.025 * R()])
  const body = displaceVertices(
    remapUv(revolveProfile(DRUM, 22), (u, v) => [2 * u, v]),
    v => {
      const [r, angle] = [Math.hypot(v.x, v.z), Math.atan2(v.z, v.x)]
      // Spares the middle of the lids. At the axis r is 0 and the division below would fail; the
      // bung and the vent stand at about 0.175, over this flat part.
      if (r < 0.2) return
      // A blow fades with distance both round the drum and up it: 0.1 above its centre, about 37%
      // of its depth is left. Blows that overlap add up.
      const depth = blows.reduce(
        (sum, [at, y, deep]) =>
          sum + deep * Math.exp(-(angleDelta(at, angle) ** 2) / 0.05 - (v.y - y) ** 2 / 0.01),
        0,
      )
      // Moves the point towards the axis by the depth and keeps its height: 0.286 with a depth of
      // 0.03 becomes 0.256.
      v.set(v.x * (1 - depth / r), v.y, v.z * (1 - depth / r))
    },
  )
  // The caps are made apart from the body because they take another material. They still need the
  // drum's placing, which the caller applies.
  const bung = new CylinderGeometry(0.038, 0.04, 0.02, 8).translate(0.17, 0.875, 0.04)
  const vent = new CylinderGeometry(0.02, 0.022, 0.016, 6).translate(-0.17, 0.874, -0.05)
  return { body, caps: [bung, vent, hoop(0.2, 0.006, 0.869, 3, 18)] }
}

function buildJerricans(parts: Collector, paint: string): Group {
  // One sub-assembly serves the three cans: it is filled about the origin, then put in place,
  // before the next begins.
  const can = subAssembly(parts)
  for (const { x, z, turn, lying, word } of JERRICANS) {
    addJerrican(can, word, paint)
    // The origin is at the can's foot, so a can on its side spans about 0.17 below and above it.
    // The matrix leaves y at 0 and relies on ON_GROUND for the height.
    can.put(placeMatrix(0, turn, lying ? QUARTER : 0, x, 0, z), ON_GROUND)
  }
  return finishBricModel(parts, 'jerricans', { r: 0.35 })
}

function addJerrican(can: SubAssembly, word: StencilWord, paint: string): void {
  const steel = paintedSteelMaterial(paint, 0.6, 0.3)
  // The plank's long side is turned upright, and 0.235, half of 0.47, brings its foot to the
  // ground.
  can.add(plankGeometry(0.47, 0.34, 0.165, 0.022).rotateZ(QUARTER).translate(0, 0.235, 0), steel, { y1: 0.5 })
  for (const face of SIDES) {
    // Two ribs leaning opposite ways make the cross on a face. They follow the diagonal of a 0.26
    // by 0.39 rectangle, 0.03 short of its full length, and are partly sunk into the body.
    for (const way of SIDES)
      can.add(
        plankGeometry(Math.hypot(0.26, 0.39) - 0.03, 0.022, 0.012, 0.004)
          .rotateZ(way * Math.atan2(0.39, 0.26))
          .translate(0, 0.235, 0.0855 * face),
        steel,
      )
    for (const y of [0.03, 0.44]) can.box(0.29, 0.012, 0.006, 0, y, 0.0835 * face, steel)
  }
  for (const side of SIDES) can.box(0.008, 0.45, 0.177, 0.17 * side, 0.235, 0, steel)
  // Three handles side by side, from one path moved along x.
  for (const x of [-0.06, 0, 0.06]) can.add(tubeGeometry(CAN_HANDLE, 0.009, 5).translate(x, 0, 0), steel)
  can.cyl(0.025, 0.028, 0.04, 8, 0.11, 0.49, 0, steel)
  can.box(0.07, 0.012, 0.03, 0.11, 0.52, 0, M.iron(), { rz: 0.3 })
  // Turned to face -z and set at 0.0925, just beyond the ribs, which reach 0.0855 + 0.006 =
  // 0.0915, so they don't cover the word.
  can.add(stencilDecal(word, 0.07, 0.2).rotateY(Math.PI).translate(0, 0.3384, -0.0925), M.stencil())
}
