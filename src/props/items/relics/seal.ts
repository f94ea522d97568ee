// The sect's iron seal: a red eight-pointed star with an ivory eye on its apex, and a square lug behind.

import type { BufferGeometry } from 'three'
import { fract, fromCentre, TAU } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  chamferedSlab,
  extrudeOutline,
  facetedReliefAt,
  ItemAtlas,
  itemPart,
  latheAlong,
  litCorner,
  METAL_PALETTES,
  quadraticPoints,
  rowBands,
  scaleRgb,
  starPoints,
  strokeLine,
  tones,
  valueNoise,
} from '../kit'
import type { Colour, InventoryItemModel, Noise, Painter } from '../types'

/**
 * Builds a round iron seal in layers along z: a rimmed disc, a faceted star on its sunken floor,
 * an almond eye with an iris on top, and a lug at the back. Most painters turn atlas fractions
 * back into positions on the part through bboxMapper, so painted rings and outlines follow the
 * geometry's own numbers. Two shared noises run through the metal: the broad one decides where
 * rust or bare metal appears, the fine one varies the tone.
 */
const REGIONS = {
  face: [0, 0, 128, 128],
  dos: [128, 0, 128, 128],
  etoile: [0, 128, 128, 128],
  oeil: [128, 128, 64, 32],
  iris: [192, 128, 32, 32],
  tranche: [128, 160, 64, 16],
  oeilChant: [192, 160, 32, 16],
  tenon: [128, 176, 64, 32],
} as const

const { fer } = METAL_PALETTES
/** The sign is drawn in 48ths of the star's radius; the eye is a little larger than on paper. */
const UNIT = 0.0296 / 48
const EYE = 1.22 * UNIT
// biome-ignore format: a drawing
const DISC: Profile = [
  [0, 0.0335], [0.0006, 0.035], [0.0072, 0.035], [0.008, 0.034], [0.008, 0.0322], [0.0064, 0.0305],
]
// biome-ignore format: a drawing
const IRIS: Profile = [
  [0, 0.0041], [0.0004, 0.0038], [0.0008, 0.0026], [0.001, 0.0012], [0.00105, 0],
]
const [LEFT, RIGHT]: Profile = [
  [-17 * EYE, 0],
  [17 * EYE, 0],
]
/**
 * The curve reaches half its control point's height, 6.25 * EYE or about 0.0047, which leaves room
 * for the iris of radius 0.0041.
 */
const UPPER_LID = [LEFT, ...quadraticPoints(LEFT, [0, 12.5 * EYE], RIGHT, 7)]
/**
 * The last point of the lower lid is LEFT again; dropping it keeps the closed outline free of a
 * doubled corner.
 */
const ALMOND = [...UPPER_LID, ...quadraticPoints(RIGHT, [0, -12.5 * EYE], LEFT, 7).slice(0, -1)]

/** A fine noise for the surface, and a broad one for where rust has come. */
type Noises = Record<'fine' | 'broad', Noise>

export function buildStarSeal(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 47)
  const noises = { fine: valueNoise(47, 8), broad: valueNoise(48, 3) }
  const disc = latheAlong(DISC, { n: 32, axe: 'z' })
  const star = facetedReliefAt(starPoints(0, 0, 48 * UNIT, 19.2 * UNIT, 8), 0.0064, 0.0052, k =>
    k % 2 ? 0.0016 : 0.0005,
  )
  const eye = extrudeOutline(ALMOND, 0.01, 0.0126, 0.0005)
  const parts = [
    itemPart(disc, { R: 'face', L: 'dos', side: 'tranche' }),
    itemPart(star, 'etoile'),
    itemPart(eye, { R: 'oeil', side: 'oeilChant' }),
    itemPart(latheAlong(IRIS, { n: 14, axe: 'z', at: [0, 0, 0.0125] }), 'iris'),
    itemPart(chamferedSlab(-0.008, 0.008, -0.008, 0.008, -0.004, 0.0002, 0.001), 'tenon'),
  ]
  atlas.paint('face', field(noises, disc), 5)
  paintStar(atlas, noises, star)
  paintEye(atlas, noises.fine, eye)
  paintBack(atlas, noises)
  return assembleItem('Star Seal', [[parts, atlas]], { vue: [-30, 0, 0] })
}

function rust(fine: Noise, u: number, v: number, k = 1): Colour {
  return tones(fer.rust, fer.rust2, k * fine(5 * u, 5 * v), 2)
}

/**
 * Works inwards from the rim by distance, and each test relies on the ones before it having
 * returned. Rust needs a damp value above 0.5 on the outer edge, 0.62 on the rim and 0.7 on the
 * floor, so it thins out towards the middle.
 */
function field({ fine, broad }: Noises, disc: BufferGeometry): Painter {
  const map = bboxMapper(disc)
  return (u, v) => {
    const [x, y] = [map.x(u), map.y(v)]
    const [d, angle, damp] = [Math.hypot(x, y), Math.atan2(y, x), broad(u, v)]
    if (d > 0.034) return damp > 0.5 ? rust(fine, u, v, 1.3) : scaleRgb(fer.light, 1.2)
    if (d > 0.0322 && damp > 0.62) return rust(fine, u, v)
    if (d > 0.0322) return tones(fer.mid, scaleRgb(fer.light, 1.5), 0.5 + 0.5 * Math.sin(2 * angle + 1), 2)
    if (d > 0.0298) return d > 0.0305 ? fer.mid : fer.dark
    if (damp > 0.7 && d > 0.024) return rust(fine, u, v)
    // A ring of 36 dashes at radius 44 * UNIT, about 0.027. The sine passes 0.1 for a little under
    // half of each 10 degrees, so the gaps are slightly longer than the dashes.
    const dash = Math.abs(d - 44 * UNIT) < 0.0005 && Math.sin(36 * angle) > 0.1
    return dash ? scaleRgb(fer.light, 1.6) : tones(fer.dark, fer.mid, 0.3 + 0.5 * fine(3 * u, 3 * v), 3)
  }
}

function paintStar(atlas: ItemAtlas, { fine, broad }: Noises, star: BufferGeometry): void {
  const map = bboxMapper(star)
  const lacquer: Painter = (u, v) => {
    // With x before y, the angle is measured from straight up. The result is 1 on the rays at
    // every 45 degrees and 0 halfway between; at 10 degrees it is 2 * |0.222 - 0.5| = 0.56. The
    // lacquer is worn to metal close to 0.
    const toTip = 2 * Math.abs(fract(Math.atan2(map.x(u), map.y(v)) / (TAU / 8)) - 0.5)
    if (toTip < 0.07) return scaleRgb(fer.light, 1.4)
    if (broad(2 * u + 1, 2 * v) > 0.74) return tones(fer.mid, fer.light, fine(6 * u, 6 * v), 2)
    return tones('#5a0c08', '#a8180e', 0.35 + 0.35 * fine(3 * u, 3 * v) + 0.3 * toTip, 4)
  }
  atlas.paint('etoile', lacquer, 5)
  // The same star at 30/48 of its size: 30 to 12 is the ratio of 48 to 19.2.
  atlas.outline('etoile', map, starPoints(0, 0, 30 * UNIT, 12 * UNIT, 8), '#1a0302')
}

function paintEye(atlas: ItemAtlas, fine: Noise, eye: BufferGeometry): void {
  const map = bboxMapper(eye)
  const iris: Painter = (u, v) => {
    // The glint is tested first because its centre lies within the pupil, which would otherwise
    // cover it.
    if (Math.hypot(u - 0.62, v - 0.36) < 0.1) return '#f0e8e0'
    const r = fromCentre(u, v)
    return r < 0.42 ? '#060101' : r > 0.9 ? '#3a0604' : tones('#6a0c08', '#b0160e', 1 - r, 3)
  }
  atlas.paint('oeil', (u, v) => tones('#b8ac94', '#e0d6c0', 0.6 - 0.6 * v + 0.3 * fine(5 * u, 3 * v), 3), 4)
  atlas.outline('oeil', map, ALMOND, '#1a0503', 2)
  // A second stroke along the upper lid, one pixel lower, makes that lid heavier than the outline
  // just drawn.
  atlas.draw('oeil', (g, X, Y) =>
    strokeLine(
      g,
      '#1a0503',
      2,
      UPPER_LID.map(([x, y]) => [X(map.u(x)), Y(map.v(y)) + 1]),
    ),
  )
  atlas.paint('oeilChant', rowBands(['#8a8070', fer.dark], [4]), 4)
  atlas.paint('iris', iris)
}

function paintBack(atlas: ItemAtlas, { fine, broad }: Noises): void {
  const edge = rowBands([scaleRgb(fer.light, 1.3), fer.mid], [4])
  const back: Painter = (u, v) => {
    // The offset reads another patch of the broad noise, so the back does not rust in the same
    // places as the face.
    const damp = broad(u + 2, v)
    if (fromCentre(u, v) > 0.95) return damp > 0.45 ? rust(fine, u, v, 1.3) : fer.light
    return damp > 0.72 ? rust(fine, u, v) : tones(fer.dark, fer.mid, 0.3 + 0.6 * fine(3 * u, 3 * v), 3)
  }
  atlas.paint(
    'tranche',
    (u, v, col, row) => (broad(3 * u, v) > 0.6 ? rust(fine, u, v, 1.3) : edge(u, v, col, row)),
    4,
  )
  atlas.paint('dos', back, 5)
  atlas.paint(
    'tenon',
    litCorner(fer.light, (u, v) => (broad(u, v + 3) > 0.65 ? rust(fine, u, v) : fer.mid)),
    5,
  )
}
