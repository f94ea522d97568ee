// The sheriff's star: six brass points with a ball on each, a lettered disc, and a pin on the back.

import type { BufferGeometry } from 'three'
import { fromCentre, TAU } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  ballAt,
  bboxMapper,
  chamferedSlab,
  discBands,
  ellipsePoints,
  extrudeOutline,
  facetedRelief,
  fillDot,
  ItemAtlas,
  itemPart,
  latheAlong,
  METAL_PALETTES,
  rgba,
  rodBetween,
  rowBands,
  scaleRgb,
  small,
  starPoints,
  tones,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise, Painter } from '../types'

/**
 * Left, top, width and height in pixels on the 128-pixel atlas. The rectangles must not overlap,
 * or one painting would spoil another. Parts and painters find them by these names alone.
 */
const REGIONS = {
  face: [0, 0, 64, 64],
  disc: [64, 0, 64, 64],
  rim: [0, 64, 64, 16],
  edge: [0, 80, 64, 16],
  back: [0, 96, 64, 32],
  ball: [64, 64, 32, 32],
  small: [96, 64, 32, 32],
  pin: [64, 96, 32, 16],
  hinge: [96, 96, 32, 16],
} as const

const { laiton, acier } = METAL_PALETTES
/**
 * Radii in metres of the star's outline. The engraved lines in paintPoints are fractions of the
 * same two, so they follow when the star is resized.
 */
const [TIP, NOTCH] = [0.0302, 0.0158]
// biome-ignore format: a drawing
const DISC: Profile = [
  [0.0016, 0.0124], [0.0034, 0.0124], [0.0039, 0.0118], [0.0039, 0.0104], [0.0034, 0.0099],
]
// biome-ignore format: a drawing
const CATCH: Profile = [
  [0.009, -0.003], [0.0135, -0.003], [0.0135, 0.003], [0.009, 0.003], [0.009, 0.0012], [0.012, 0.0012],
  [0.012, -0.0012], [0.009, -0.0012],
]

/**
 * Positive z is the front. The parts sink a little into each other so that no gap shows: the small
 * star starts at 0.0032, under the disc's inner level of 0.0034, and ends at 0.0041, just above
 * its rim at 0.0039. The balls' centres lie 1.6 mm beyond TIP, and their ring starts at a quarter
 * turn to meet the points.
 */
export function buildSheriffsStar(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 1)
  const noise = valueNoise(11, 6)
  const body = facetedRelief(starPoints(0, 0, TIP, NOTCH, 6), 0.0034, k => (k % 2 ? 0.0014 : 0.0019))
  const parts = [
    itemPart(body, { R: 'face', L: 'back', side: 'edge' }, 'z'),
    itemPart(latheAlong(DISC, { n: 20, axe: 'z' }), { R: 'disc', side: 'rim' }),
    itemPart(extrudeOutline(starPoints(0, 0, 0.0043, 0.0018, 5), 0.0032, 0.0041, 0.0003), 'small'),
    ...ellipsePoints(0, 0, 0.0318, 6, Math.PI / 2).map(at =>
      itemPart(ballAt(0.0035, [...at, 0.0013]), 'ball'),
    ),
    itemPart(chamferedSlab(-0.0135, -0.009, -0.0032, 0.0032, -0.0028, 0, 0.0005), 'hinge'),
    itemPart(extrudeOutline(CATCH, -0.0032, 0, 0.0003), 'hinge'),
    itemPart(rodBetween([-0.0115, 0, -0.0017], [0.0118, 0.0002, -0.0019], 0.00075, 5), 'pin'),
  ]
  paintPoints(atlas, noise, body)
  paintDisc(atlas, noise)
  atlas.paint('pin', rowBands([acier.hi, acier.mid], [5]), 6)
  atlas.paint('hinge', rowBands([laiton.mid, scaleRgb(laiton.dark, 1.2)], [3]), 6)
  return assembleItem("Sheriff's Star", [[parts, atlas]], { vue: [-38, 0, 0] })
}

/**
 * The mapper turns u and v back into metres on the star, so it must be given the same geometry
 * that wears 'face'.
 */
function paintPoints(atlas: ItemAtlas, noise: Noise, body: BufferGeometry): void {
  const map = bboxMapper(body)
  const face: Painter = (u, v) => {
    const [x, y] = [map.x(u), map.y(v)]
    const d = Math.hypot(x, y)
    // Angle from straight up, in sixths of a turn: whole numbers are the ridges to the points,
    // halves the notches. At 90° offRidge is 0, at 75° it is 0.5, at 60° it is 1. Where atan2
    // jumps, turn is 1.5 or -4.5, and both give 1, so no seam shows.
    const turn = (Math.atan2(y, x) - Math.PI / 2) / (TAU / 6)
    const offRidge = 2 * Math.abs(turn - Math.round(turn))
    // A dark ring on both sides of the disc's edge, at 0.0124. It is tested before the ridges, so
    // their bright lines begin only outside it.
    if (d > 0.0118 && d < 0.0138) return scaleRgb(laiton.dark, 1.1)
    if (offRidge < 0.07 && d > 0.013) return laiton.hi
    return tones(laiton.mid, laiton.light, 0.55 + 0.35 * (1 - offRidge) - 0.25 * noise(u, v), 5)
  }
  atlas.paint('face', face, 6)
  // Lines and scratches come after the paint, which fills the whole region and would cover them.
  atlas.outline('face', map, starPoints(0, 0, TIP * 0.8, NOTCH * 0.83, 6), rgba(scaleRgb(laiton.dark, 0.9)))
  atlas.outline('face', map, starPoints(0, 0, TIP * 0.71, NOTCH * 0.76, 6), rgba(laiton.hi, 0.55))
  atlas.rayures('face', 14, laiton.hi, { alpha: 0.35, long: 0.15 })
  atlas.rayures('face', 8, laiton.dark, { alpha: 0.4, long: 0.1 })
  atlas.paint('edge', rowBands([laiton.light, laiton.mid, laiton.dark], [3, 13]), 6)
  atlas.paint('back', (u, v) => tones(laiton.dark, laiton.mid, 0.4 + 0.4 * noise(2 * u, 2 * v), 4), 8)
  atlas.paint(
    'ball',
    discBands(0.38, 0.36, [laiton.hi, laiton.light, laiton.mid, laiton.dark], [0.12, 0.35, 0.55]),
    5,
  )
}

function paintDisc(atlas: ItemAtlas, noise: Noise): void {
  const ink = '#3a2a0c'
  const disc: Painter = (u, v) => {
    const r = fromCentre(u, v)
    // Brightest at 0.9 and darker to both sides: the tone is 1 there, 0.36 at 0.82 and 0.2 at 1.
    // The next line puts a thin dark groove inside this band, from 0.78 to 0.82.
    if (r > 0.82) return tones(laiton.light, laiton.hi, 1 - 8 * Math.abs(r - 0.9), 3)
    return r > 0.78 ? laiton.dark : tones(laiton.mid, laiton.light, 0.35 + 0.3 * noise(3 * u, 3 * v), 4)
  }
  atlas.paint('small', discBands(0.4, 0.4, [laiton.hi, laiton.light], [0.25]), 4)
  atlas.paint('disc', disc, 6)
  atlas.arc('disc', 'SHERIFF', 0.5, 0.5, 18.5, 0, { pas: 0.27, couleur: laiton.dark })
  atlas.arc('disc', 'VODEZ IVADUV', 0.5, 0.5, 19.5, Math.PI, small(ink, { pas: 0.205, bas: true }))
  atlas.draw('disc', (g, X, Y) => {
    for (const u of [0.14, 0.86]) fillDot(g, ink, X(u), Y(0.56))
  })
  atlas.paint('rim', rowBands([laiton.light, laiton.mid, laiton.dark], [5, 10]), 6)
}
