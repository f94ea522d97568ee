// The observatory's key: brass, with a comet cast on its ring bow and a paper tag.

import type { BufferGeometry } from 'three'
import { DEGREES } from '../../../shared/maths'
import type { Point, Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  buildKeyTag,
  discBands,
  ellipsePoints,
  extrudeOutline,
  facetedReliefAt,
  ItemAtlas,
  itemPart,
  keyShaftParts,
  latheGeometry,
  METAL_PALETTES,
  noiseRamp,
  paintBrassShaft,
  ringPoint,
  rowBands,
  type Shaft,
  starPoints,
  tones,
  tubeAlongCurve,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../types'

/**
 * tag, tagDos, tagChant, oeillet and ficelle are neither painted nor given to a part by name here.
 * buildKeyTag receives the atlas, so keep these names in step with it.
 */
const REGIONS = {
  anneau: [0, 0, 64, 64],
  tige: [64, 0, 64, 16],
  panneton: [64, 16, 32, 16],
  etoile: [96, 16, 32, 32],
  flamme: [64, 32, 32, 16],
  chant: [64, 48, 32, 16],
  tag: [0, 64, 64, 32],
  tagDos: [64, 64, 32, 16],
  tagChant: [96, 64, 32, 8],
  oeillet: [96, 72, 16, 8],
  ficelle: [112, 72, 16, 8],
} as const

const { laiton } = METAL_PALETTES
/**
 * Centre of the ring bow, used by the outline, its hole, the comet's placing and the rim test in
 * rimmedRing, so all four move together.
 */
const BOW: Point = [-0.0128, 0]
/** Where the comet's head sits on the bow. */
const COMET = 150 * DEGREES
/** Distance from the bow's centre, half width, phase of its flicker, and degrees of the ring that it covers. */
const FLAMES = [
  { distance: 0.0112, width: 0.0019, phase: 0, sweep: 118 },
  { distance: 0.0134, width: 0.0012, phase: 0.15, sweep: 96 },
  { distance: 0.0092, width: 0.0011, phase: -0.1, sweep: 82 },
]
const COLLAR: Profile = [
  [-0.0032, 0.0024],
  [0.0005, 0.0033],
  [0.0025, 0.0027],
]
const SHAFT: Shaft = {
  colliers: [[0.008, 0.0031]],
  bw: 0.0105,
  bh: 0.0102,
  encoches: [
    [0.22, 0.4, 0.0042],
    [0.62, 0.78, 0.0026],
  ],
  bout: 0.0026,
}

export function buildObservatoryKey(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 55)
  const noise = valueNoise(55, 6)
  const bow = extrudeOutline(ellipsePoints(...BOW, 0.0108, 20), -0.0015, 0.0015, 0.0005, [
    ellipsePoints(...BOW, 0.0064, 14),
  ])
  // Both faces of the bow share the anneau region. The back shows it mirrored, which goes
  // unnoticed on the rims because the ring is symmetric about its centre.
  const parts = [
    itemPart(bow, { R: 'anneau', L: 'anneau', side: 'chant' }),
    ...comet(),
    itemPart(latheGeometry(COLLAR, { flat: false }), 'tige'),
    ...keyShaftParts(0.002, 0.05, 0.0023, SHAFT),
    ...buildKeyTag(atlas, [-0.0209, -0.002], [-0.03, -0.028], -118 * DEGREES, ['Observatory'], 0.052),
  ]
  atlas.paint('anneau', rimmedRing(noise, bow), 6)
  atlas.paint('chant', rowBands([laiton.light, laiton.dark], [4]), 4)
  atlas.paint('etoile', discBands(0.4, 0.38, [laiton.hi, laiton.light, laiton.mid], [0.12, 0.4]), 4)
  atlas.paint('flamme', noiseRamp(laiton.light, laiton.hi, noise, 6, 3), 5)
  paintBrassShaft(atlas)
  return assembleItem('Observatory Key', [[parts, atlas]], { vue: [-40, 0, 12] })
}

/**
 * The star sits on the ring at 150 degrees, and the flames trail from it clockwise. Each flame
 * begins 0.12 radians, about 7 degrees, past the star's centre and then covers its own sweep, so
 * the longest ends near 150 - 7 - 118 = 25 degrees.
 */
function comet(): ItemPart[] {
  const head = ringPoint(BOW, 0.01, COMET)
  const star = starPoints(...head, 0.0078, 0.0032, 5, COMET + Math.PI / 2 + 0.35)
  // Every flame is a curve of eight points, with t running from 0 at the star to 1 at the tip. The
  // tube shrinks with 1 - 0.88t, so a width of 0.0019 ends at about 0.00023.
  const flames = FLAMES.map(({ distance, width, phase, sweep }) => {
    const path = Array.from({ length: 8 }, (_, i): Triple => {
      const t = i / 7
      // The ripple is multiplied by t, so each flame leaves the star exactly at its own distance
      // and strays by up to 0.0006 only towards the tip. The phase, times 10, sets the flames out
      // of step with one another.
      const at = ringPoint(
        BOW,
        distance + 0.0006 * t * Math.sin(8 * t + 10 * phase),
        COMET - 0.12 - t * sweep * DEGREES,
      )
      return [...at, 0.0017 + 0.0006 * (1 - t)]
    })
    return itemPart(
      tubeAlongCurve(path, [width, 0.0007], { n: 5, k: 16, plan: [0, 0, 1], effile: t => 1 - 0.88 * t }),
      'flamme',
    )
  })
  return [
    itemPart(
      facetedReliefAt(star, 0.0005, 0.0042, k => (k % 2 ? 0.0019 : 0.0013), head),
      'etoile',
    ),
    ...flames,
  ]
}

/**
 * The bounding box is read once, when the painter is made, and then serves each texel. This must
 * happen before assembleItem alters the geometry.
 */
function rimmedRing(noise: Noise, bow: BufferGeometry): Painter {
  const map = bboxMapper(bow)
  return (u, v) => {
    const d = Math.hypot(map.x(u) - BOW[0], map.y(v) - BOW[1])
    // Texels beyond 0.0099 or within 0.0072 are plain light metal. With the ring running from
    // 0.0064 to 0.0108, that leaves polished rims of 0.0008 inside and 0.0009 outside, and the
    // mottled brass between them.
    return d > 0.0099 || d < 0.0072
      ? laiton.light
      : tones(laiton.mid, laiton.light, 0.3 + 0.5 * noise(3 * u, 3 * v), 3)
  }
}
