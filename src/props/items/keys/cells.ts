// The cells' keys: three long rusty ones and a brass plate on a jailer's ring.

import { DEGREES } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  banded,
  ellipsePoints,
  extrudeOutline,
  ItemAtlas,
  ironShaft,
  itemPart,
  jitteredKeyShaft,
  jitterVertices,
  litCorner,
  litTop,
  METAL_PALETTES,
  type Notch,
  noiseRamp,
  partMatrix,
  ringPoint,
  rowBands,
  scaleRgb,
  small,
  tones,
  torusPart,
  transformParts,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter } from '../types'

const REGIONS = {
  anneau: [0, 0, 128, 16],
  bow: [0, 16, 64, 48],
  bowDos: [64, 16, 64, 48],
  tige: [128, 0, 128, 16],
  panneton: [128, 16, 64, 48],
  chant: [192, 16, 64, 16],
  plaque: [0, 64, 64, 48],
  plaqueDos: [64, 64, 64, 48],
  laiton: [128, 64, 64, 16],
} as const

const { fer, laiton } = METAL_PALETTES
/**
 * Shared by the ring's torus and by hungKey, which puts each key's origin on this circle, so keys
 * follow when the ring is resized.
 */
const RING_RADIUS = 0.036

interface CellKey {
  /**
   * The x at which the shaft ends, measured from the key's origin on the ring. The shaft itself
   * starts at 0.021, so a length of 0.112 leaves 0.091 of shaft.
   */
  length: number
  encoches: Notch[]
  /** Degrees around the ring, and how far above its plane. */
  angle: number
  height: number
}

// biome-ignore format: a table
const KEYS: CellKey[] = [
  { length: 0.112, angle: -24, height: 0.0042, encoches: [[0.15, 0.32, 0.007], [0.5, 0.6, 0.011], [0.75, 0.9, 0.005]] },
  { length: 0.102, angle: 10, height: 0, encoches: [[0.1, 0.22, 0.009], [0.38, 0.62, 0.005], [0.78, 0.9, 0.012]] },
  { length: 0.118, angle: 44, height: -0.0042, encoches: [[0.2, 0.42, 0.012], [0.62, 0.76, 0.007]] },
]

export function buildCellKey(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 77)
  const noise = valueNoise(77, 7)
  const parts = [
    itemPart(jitterVertices(torusPart(RING_RADIUS, 0.0028, 30, 6), 0.0002, 5), 'anneau'),
    ...KEYS.flatMap((key, k) => hungKey(key, k + 1)),
    ...plate(),
  ]
  paintIron(atlas, noise)
  paintPlate(atlas, noise)
  return assembleItem('Cell Key', [[parts, atlas]], { vue: [-40, 0, 0] })
}

/**
 * The key is modelled along +x with its origin where the ring passes through. The hole runs from x
 * = -0.003 to 0.0146, so the ring's wire, 0.0028 thick on either side of the origin, clears the
 * edge by only 0.0002. The bow ends at 0.0216 and the shaft starts at 0.021, which makes them
 * overlap instead of leaving a gap.
 */
function hungKey({ length, encoches, angle, height }: CellKey, seed: number): ItemPart[] {
  const hole = ellipsePoints(0.0058, 0, 0.0088, 14, 0, 0.0064)
  const bow = extrudeOutline(ellipsePoints(0.0058, 0, 0.0158, 18, 0, 0.0126), -0.0022, 0.0022, 0.0007, [hole])
  const colliers: Profile = [
    [0.0268, 0.0049],
    [length - 0.026, 0.0045],
  ]
  const parts = [
    itemPart(jitterVertices(bow, 0.0002, seed), { R: 'bow', L: 'bowDos', side: 'chant' }),
    ...jitteredKeyShaft(
      0.021,
      length,
      0.0037,
      { colliers, bw: 0.02, bh: 0.019, ep: 0.0052, encoches, bout: 0.0035 },
      0.00022,
    ),
  ]
  const turn = angle * DEGREES
  // The last argument tilts the key about the y axis in proportion to its height. At height 0.0042
  // the tilt is 0.0252 radians, which brings the far end of the first key down by about 0.0026,
  // back towards the ring's plane. A negative height tilts the other way, and the key at height 0
  // stays level.
  return transformParts(
    parts,
    partMatrix(turn, ...ringPoint([0, 0], RING_RADIUS, turn), height, 0, 6 * height),
  )
}

function plate(): ItemPart[] {
  // The keys hang between -24 and 44 degrees, so 228 puts the plate on the other side of the ring.
  const turn = 228 * DEGREES
  const oval = extrudeOutline(ellipsePoints(0.016, 0, 0.0155, 18, 0, 0.0105), -0.0008, 0.0008, 0.0003, [
    ellipsePoints(0.0022, 0, 0.0028, 8),
  ])
  return transformParts(
    [itemPart(oval, { R: 'plaque', L: 'plaqueDos', side: 'laiton' })],
    partMatrix(turn, ...ringPoint([0, 0], 0.0338, turn), -0.0026),
  )
}

function paintIron(atlas: ItemAtlas, noise: Noise): void {
  // Rust is decided by a second noise sample, three times finer and offset by 5, so its patches do
  // not follow the tone of the iron. Only values above 0.62 rust, and more strongly the further
  // above: 0.8 gives 3 * 0.18 = 0.54. Elsewhere the iron tone applies.
  const rusty =
    (f: number, shift = 0): Painter =>
    (u, v) => {
      const [x, y] = [f * (u + shift), f * v]
      const rust = noise(3 * x + 5, 3 * y) - 0.62
      return rust > 0
        ? tones(fer.rust, fer.rust2, 3 * rust, 2)
        : tones(fer.dark, fer.light, 0.2 + 0.7 * noise(x, y), 4)
    }
  atlas.paint('anneau', litTop(3, fer.light, rusty(8)), 6)
  atlas.paint('bow', rusty(3), 6)
  // The shift of 1 samples x from 3 to 6 where the front samples 0 to 3.
  atlas.paint('bowDos', rusty(3, 1), 6)
  atlas.paint('chant', litTop(4, scaleRgb(fer.light, 1.2), rusty(6)), 5)
  atlas.paint('tige', ironShaft(1.3, rusty(8)), 6)
  atlas.paint('panneton', litCorner(fer.light, rusty(3)), 6)
}

function paintPlate(atlas: ItemAtlas, noise: Noise): void {
  const brass = noiseRamp(laiton.mid, laiton.light, noise, 3, 3)
  // The plate is turned by 228 degrees, which would leave its lettering upside down. A half turn
  // brings it to a slope of 48 degrees.
  const rot = Math.PI
  atlas.paint(
    'plaque',
    (u, v) =>
      banded(2 * Math.hypot(1.1 * (u - 0.5), v - 0.5), [brass(u, v), laiton.dark, laiton.light], [0.8, 0.88]),
    5,
  )
  // The bright copy goes first and 0.02 lower or higher in v, about one texel of the region's 48.
  // The dark copy then covers all but a thin lit edge, so swapping these two calls would hide the
  // dark letters' relief.
  atlas.lettres('plaque', 'CELLS', 0.44, 0.52, { couleur: laiton.hi, rot })
  atlas.lettres('plaque', 'CELLS', 0.44, 0.5, { couleur: laiton.dark, rot })
  atlas.lettres('plaque', 'NO 4', 0.44, 0.26, small(laiton.dark, { rot }))
  atlas.paint('plaqueDos', noiseRamp(laiton.dark, laiton.mid, noise, 4, 3), 5)
  atlas.paint('laiton', rowBands([laiton.light, laiton.mid], [4]), 4)
}
