// A plain iron key with a pierced four-lobed bow: any key that has no model of its own.

import type { BufferGeometry } from 'three'
import type { Point, Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  ellipsePoints,
  extrudeOutline,
  ItemAtlas,
  ironShaft,
  itemPart,
  jitteredKeyShaft,
  latheGeometry,
  litCorner,
  litTop,
  METAL_PALETTES,
  polarPoints,
  rgba,
  ribbed,
  rowBands,
  type Shaft,
  scaleRgb,
  tones,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise, Painter } from '../types'

const REGIONS = {
  bow: [0, 0, 64, 64],
  bowDos: [64, 0, 64, 64],
  chant: [0, 64, 64, 16],
  tige: [64, 64, 64, 16],
  panneton: [0, 80, 64, 32],
  col: [64, 80, 64, 16],
} as const

const { fer } = METAL_PALETTES
const CENTRE: Point = [-0.0145, 0]
/**
 * Lobes reach 0.0135 at 0, 90, 180 and 270 degrees, and the waists between them drop to 0.78 of
 * that, about 0.0105. The exponent below 1 widens the lobes and sharpens the notches: a cosine of
 * 0.5 becomes 0.66. Math.abs is required, because a negative base with a fractional exponent gives
 * NaN.
 */
const QUATREFOIL = polarPoints(
  ...CENTRE,
  40,
  angle => 0.0135 * (0.78 + 0.22 * Math.abs(Math.cos(2 * angle)) ** 0.6),
)
// biome-ignore format: a drawing
const COLLAR: Profile = [
  [-0.0027, 0.0026], [-0.002, 0.0036], [0.0015, 0.0036], [0.0035, 0.0027],
]
const SHAFT: Shaft = {
  colliers: [
    [0.01, 0.0036],
    [0.016, 0.0032],
  ],
  ep: 0.0032,
  encoches: [
    [0.15, 0.3, 0.004],
    [0.45, 0.55, 0.0068],
    [0.72, 0.86, 0.0036],
  ],
}

export function buildGenericKey(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 99)
  // The four-point ellipse is not an outline: its points are the centres of the outer holes. These
  // reach 0.0074 + 0.0021 = 0.0095 from the middle, inside the waist's 0.0105, and leave 0.0025 of
  // iron before the central hole.
  const holes = [
    ellipsePoints(...CENTRE, 0.0028, 8),
    ...ellipsePoints(...CENTRE, 0.0074, 4).map(at => ellipsePoints(...at, 0.0021, 8)),
  ]
  const bow = extrudeOutline(QUATREFOIL, -0.0017, 0.0017, 0.0005, holes)
  // The collar hides the joint. The bow's lobe ends at x = -0.001 and the shaft starts at 0.003,
  // and the collar spans -0.0027 to 0.0035 over both.
  const parts = [
    itemPart(bow, { R: 'bow', L: 'bowDos', side: 'chant' }),
    itemPart(latheGeometry(COLLAR, { flat: false }), 'col'),
    ...jitteredKeyShaft(0.003, 0.058, 0.0026, SHAFT, 0.00015),
  ]
  paintIron(atlas, valueNoise(99, 6), bow)
  return assembleItem('Clé', [[parts, atlas]], { vue: [-40, 0, 14] })
}

function paintIron(atlas: ItemAtlas, noise: Noise, bow: BufferGeometry): void {
  // The rust test ignores f, so patches fall at the same u and v in each region that uses this
  // painter, while f varies only the grey tones around them.
  const iron =
    (f: number): Painter =>
    (u, v) =>
      noise(11 * u + 3, 11 * v) > 0.7
        ? fer.rust
        : tones(fer.mid, fer.light, 0.2 + 0.7 * noise(f * u, f * v), 4)
  const shine = scaleRgb(fer.light, 1.4)
  atlas.paint('bow', iron(4), 6)
  // Drawn after the bow's iron so that the lit edge stays on top, and before assembly, while the
  // box still matches QUATREFOIL's coordinates.
  atlas.outline('bow', bboxMapper(bow), QUATREFOIL, rgba(shine))
  atlas.paint('bowDos', iron(5), 6)
  atlas.paint('chant', rowBands([scaleRgb(fer.light, 1.3), fer.mid], [4]), 4)
  atlas.paint('tige', ironShaft(1.4, iron(6)), 6)
  atlas.paint('panneton', litCorner(scaleRgb(fer.light, 1.2), iron(3)), 6)
  atlas.paint('col', litTop(4, shine, ribbed(4, fer.dark, fer.mid)), 5)
}
