// The trophy room's key: brass, its bow a pair of antlers on a small stag's head, with a paper tag.

import { DEGREES } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  buildKeyTag,
  extrudeOutline,
  facetedReliefAt,
  ItemAtlas,
  itemPart,
  keyShaftParts,
  latheAlong,
  latheGeometry,
  METAL_PALETTES,
  noiseRamp,
  paintBrassShaft,
  type Shaft,
  tones,
  tubeAlongCurve,
  valueNoise,
} from '../kit'
import type { Colour, InventoryItemModel, ItemPart, Triple } from '../types'

/**
 * Both antlers and their knobs share bois, and the collar shares tige with the shaft. The tag,
 * tagDos, tagChant, oeillet and ficelle regions get no paint call here: buildKeyTag is handed the
 * atlas instead.
 */
const REGIONS = {
  bois: [0, 0, 64, 32],
  tige: [64, 0, 64, 16],
  panneton: [64, 16, 32, 16],
  boss: [96, 16, 32, 16],
  tag: [0, 32, 64, 32],
  tagDos: [64, 32, 32, 16],
  tagChant: [96, 32, 32, 8],
  oeillet: [96, 40, 16, 8],
  ficelle: [112, 40, 16, 8],
} as const

const { laiton } = METAL_PALETTES
// biome-ignore format: a drawing
const BEAM: Profile = [
  [-0.0055, 0.003], [-0.0095, 0.0105], [-0.017, 0.0148], [-0.027, 0.0142], [-0.0345, 0.0088],
  [-0.037, 0.0036],
]
// biome-ignore format: a drawing
const TINES: Profile[] = [
  [[-0.0085, 0.0095], [-0.0075, 0.0168], [-0.0105, 0.0212]],
  [[-0.0135, 0.0132], [-0.0158, 0.0202], [-0.0215, 0.0236]],
  [[-0.022, 0.0148], [-0.0262, 0.0212], [-0.0322, 0.0222]],
  [[-0.0302, 0.0125], [-0.0362, 0.0158], [-0.0412, 0.0138]],
]
// biome-ignore format: a drawing
const KNOB: Profile = [
  [-0.0013, 0.0002], [-0.0007, 0.0017], [0.0007, 0.0017], [0.0013, 0.0002],
]
/** Ears towards −x, muzzle towards the shaft. */
// biome-ignore format: a drawing
const HEAD: Profile = [
  [-0.0095, 0.0042], [-0.0078, 0.0072], [-0.0062, 0.0046], [-0.002, 0.0034], [0.0012, 0.0016],
  [0.0012, -0.0016], [-0.002, -0.0034], [-0.0062, -0.0046], [-0.0078, -0.0072], [-0.0095, -0.0042],
]
// biome-ignore format: a drawing
const COLLAR: Profile = [
  [-0.0005, 0.0022], [0.0012, 0.0032], [0.0032, 0.0032], [0.0045, 0.0026],
]
const SHAFT: Shaft = {
  colliers: [
    [0.007, 0.0034],
    [0.013, 0.0031],
  ],
  bw: 0.011,
  bh: 0.011,
  ep: 0.0032,
  encoches: [
    [0.18, 0.34, 0.0035],
    [0.55, 0.72, 0.0058],
  ],
  bout: 0.0028,
}

export function buildTrophyRoomKey(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 44)
  // flatMap also passes an index and the array, which antler ignores. A second parameter added to
  // antler would silently receive 0 and 1. HEAD is used twice, for a faceted relief and for a flat
  // slab behind it, and both take the boss region.
  const parts = [
    ...[1, -1].flatMap(antler),
    itemPart(facetedReliefAt(HEAD, -0.0016, 0.0042, 0.0026, [-0.004, 0]), 'boss'),
    itemPart(extrudeOutline(HEAD, -0.0016, 0.001, 0.0003), 'boss'),
    itemPart(latheGeometry(COLLAR, { flat: false }), 'tige'),
    ...keyShaftParts(0, 0.053, 0.0025, SHAFT),
    ...buildKeyTag(atlas, [-0.023, 0], [-0.038, -0.032], -128 * DEGREES, ['Trophy', 'Room'], 0.05, 0.026),
  ]
  atlas.paint('bois', noiseRamp(laiton.mid, laiton.light, valueNoise(44, 6), 5, 4), 6)
  // Needs the base coat first, since painting bois afterwards would cover it.
  atlas.rayures('bois', 10, laiton.hi, { long: 0.12 })
  paintBrassShaft(atlas)
  atlas.paint('boss', stagsFace, 4)
  return assembleItem('Trophy Room Key', [[parts, atlas]], { vue: [-40, 0, 14] })
}

/**
 * The side, 1 or -1, mirrors the points before the tubes are made. Negating y on finished geometry
 * would reverse the winding of its triangles and so turn their normals inwards.
 */
function antler(side: number): ItemPart[] {
  const path = (line: Profile) => line.map(([x, y]): Triple => [x, side * y, 0])
  const plan: Triple = [0, 0, 1]
  // The beam thins steadily to 60 % of its size. The tines follow 1 - 0.72t², so they are still at
  // 82 % halfway and then narrow quickly to 28 %, which gives them a pointed look. The knob, at x
  // = -0.0372 and 0.0032 from the axis, covers the end of the beam near (-0.037, 0.0036).
  return [
    tubeAlongCurve(path(BEAM), [0.0019, 0.0015], { n: 6, k: 16, plan, effile: t => 1 - 0.4 * t }),
    ...TINES.map(tine =>
      tubeAlongCurve(path(tine), [0.0013, 0.0011], { n: 5, k: 7, plan, effile: t => 1 - 0.72 * t * t }),
    ),
    latheAlong(KNOB, { n: 6, axe: 'z', at: [-0.0372, side * 0.0032, 0] }),
  ].map(geometry => itemPart(geometry, 'bois'))
}

/**
 * On the front, u runs from the ears at 0 to the muzzle at 1. Folding v about the middle lets one
 * test draw both eyes, centred at v = 0.3 and 0.7. The muzzle is the dark patch beyond u = 0.85
 * with v between 0.38 and 0.62. Elsewhere the tone falls from 1 at the ears to 0.2 at the nose.
 */
function stagsFace(u: number, v: number): Colour {
  const aside = Math.abs(v - 0.5)
  const [eye, muzzle] = [Math.hypot(u - 0.45, aside - 0.2) < 0.07, u > 0.85 && aside < 0.12]
  return eye || muzzle ? laiton.dark : tones(laiton.mid, laiton.hi, 1 - 0.8 * u, 3)
}
