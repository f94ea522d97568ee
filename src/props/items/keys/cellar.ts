// The cellar's key: heavy forged iron, nothing on it quite straight, stained with blood.

import type { BufferGeometry } from 'three'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  ItemAtlas,
  ironShaft,
  itemPart,
  jitteredKeyShaft,
  jitterVertices,
  latheGeometry,
  litCorner,
  litTop,
  METAL_PALETTES,
  polarPoints,
  type Shaft,
  tones,
  tubeAlongCurve,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise, Painter, Triple } from '../types'

/**
 * Each entry is x, y, width and height within the 128 atlas. Each name has its own paint call in
 * paintIron, and boucle and col are also the names handed to itemPart, so a rename has to reach
 * all of those places.
 */
const REGIONS = {
  tige: [64, 0, 64, 16],
  panneton: [64, 16, 64, 32],
  col: [0, 32, 64, 16],
  boucle: [0, 48, 64, 32],
} as const

const { fer } = METAL_PALETTES
// biome-ignore format: a drawing
const COLLAR: Profile = [
  [-0.0075, 0.0038], [-0.004, 0.0058], [0.0005, 0.0056], [0.003, 0.0047],
]
const SHAFT: Shaft = {
  colliers: [
    [0.013, 0.0062],
    [0.07, 0.0054],
  ],
  bw: 0.024,
  bh: 0.025,
  ep: 0.0066,
  encoches: [
    [0.12, 0.28, 0.0085],
    [0.42, 0.56, 0.014],
    [0.7, 0.84, 0.0065],
  ],
  bout: 0.004,
}
/**
 * Positions and radii are relative to the named region rather than in model units, so resizing a
 * region in REGIONS moves and scales its stains too.
 */
const BLOOD = [
  { region: 'tige', u: 0.4, v: 0.5, radius: 0.06 },
  { region: 'tige', u: 0.62, v: 0.35, radius: 0.035 },
  { region: 'panneton', u: 0.3, v: 0.6, radius: 0.12 },
  { region: 'boucle', u: 0.7, v: 0.3, radius: 0.09 },
  { region: 'col', u: 0.5, v: 0.6, radius: 0.1 },
]

export function buildCellarKey(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 66)
  const parts = [
    itemPart(jitterVertices(forgedLoop(), 0.00025, 3), 'boucle'),
    itemPart(jitterVertices(latheGeometry(COLLAR, { flat: false }), 0.0002, 4), 'col'),
    ...jitteredKeyShaft(0.0025, 0.101, 0.0046, SHAFT, 0.00028),
  ]
  paintIron(atlas, valueNoise(66, 7))
  return assembleItem('Cellar Key', [[parts, atlas]], { vue: [-38, 0, 16] })
}

/**
 * The path starts as a unit circle whose radius wobbles by up to 4 % with the index k, then is
 * scaled to half axes of 0.0205 and 0.0168 about x = -0.026. The sine in z moves points at most
 * 0.0004 out of the plane, so the loop does not lie quite flat.
 */
function forgedLoop(): BufferGeometry {
  const path = polarPoints(0, 0, 11, (_, k) => 1 + 0.04 * Math.sin(2.3 * k)).map(
    ([x, y], k): Triple => [-0.026 + 0.0205 * x, 0.0168 * y, 0.0004 * Math.sin(1.7 * k)],
  )
  return tubeAlongCurve(path, [0.0034, 0.0029], { n: 6, k: 30, ferme: true, plan: [0, 0, 1] })
}

function paintIron(atlas: ItemAtlas, noise: Noise): void {
  // A higher f packs more noise into a region. A noise value of 0.5 gives a tone of 0.2 + 0.35 =
  // 0.55.
  const iron =
    (f: number): Painter =>
    (u, v) =>
      tones(fer.dark, fer.light, 0.2 + 0.7 * noise(f * u, f * v), 4)
  atlas.paint('boucle', iron(5), 6)
  atlas.paint('col', litTop(3, fer.light, iron(3)), 6)
  atlas.paint('tige', ironShaft(1.3, iron(6)), 6)
  atlas.paint('panneton', litCorner(fer.light, iron(3)), 6)
  // Blood goes on after the iron, which would otherwise cover it. Each stain is two spots, the
  // brighter one second and at 0.45 of the radius: on panneton, 0.054 inside 0.12.
  for (const { region, u, v, radius } of BLOOD) {
    atlas.tache(region, u, v, radius, '#4a0604', { alpha: 0.95, n: 6 })
    atlas.tache(region, u, v, 0.45 * radius, '#9a1610', { alpha: 0.9, n: 3 })
  }
  atlas.rayures('tige', 6, fer.light, { alpha: 0.6, long: 0.2 })
}
