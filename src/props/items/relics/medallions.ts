// The Ashfords' two medallions: a stag or a doe in relief within twelve stars, the family's name on the back.

import type { BufferGeometry } from 'three'
import { DEGREES, fromCentre } from '../../../shared/maths'
import type { Point, Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  discBands,
  extrudeOutline,
  facetedReliefAt,
  fillBox,
  fillDisc,
  fillDot,
  ItemAtlas,
  itemPart,
  latheAlong,
  rgba,
  ribbed,
  ringPoint,
  rowBands,
  starPoints,
  strokeLine,
  tones,
  tubeAlongCurve,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../types'

/**
 * Builds both medallions through one routine that takes an animal's outline, eye, optional
 * antlers, mirroring and noise seed. One placement, worked out from the drawing, scales and
 * centres it, and it then serves the relief, the antlers and the engraved details, which is what
 * keeps them aligned. Geometry comes before paint, because the painters measure the finished disc
 * and figure to turn model positions into atlas pixels. Outlines, engraving and scratches go over
 * the base coats.
 */
const REGIONS = {
  face: [0, 0, 128, 128],
  dos: [128, 0, 128, 128],
  figure: [0, 128, 96, 96],
  figureChant: [96, 128, 64, 16],
  tranche: [96, 144, 64, 16],
  etoiles: [160, 128, 32, 32],
  bois: [192, 128, 32, 16],
} as const

const [DARK, MID, LIGHT, HI, RECESS] = ['#2e3032', '#6e7072', '#a8aaa8', '#dcdcd4', '#3e3a36']
// biome-ignore format: a drawing
const DISC: Profile = [
  [0, 0.0278], [0.0005, 0.029], [0.0047, 0.029], [0.0052, 0.0281], [0.0052, 0.0266], [0.0039, 0.0251],
]
/** How far from the centre the figure may reach. */
const FIGURE_RADIUS = 0.0186
/**
 * Twelve stars 30 degrees apart, the first at 90. Their tips reach 0.0017 from a ring of 0.0222,
 * so they span 0.0205 to 0.0239, clear of the figure's 0.0186 and of the groove painted from
 * 0.0244. The angle is kept because it also turns the star's own points.
 */
const STARS = Array.from({ length: 12 }, (_, k) => {
  const angle = (90 + 30 * k) * DEGREES
  return { angle, at: ringPoint([0, 0], 0.0222, angle) }
})

// The animals are drawn facing left, in units of their own.
// biome-ignore format: a drawing
const STAG_OUTLINE: Profile = [
  [-40, 31], [-37, 35], [-31, 39], [-27, 42], [-20, 47], [-22, 40], [-19, 37], [-14, 29], [-8, 22],
  [-3, 19], [8, 18], [20, 17], [28, 15], [31, 14], [34, 12], [32, 9], [31, 4], [29, -4], [31, -14],
  [29, -24], [29, -36], [25, -37], [26, -24], [25, -14], [21, -6], [19, -14], [21, -24], [21, -36],
  [17, -37], [17.5, -24], [15.5, -13], [12, -2], [0, -4], [-10, -6], [-11, -12], [-9, -24], [-9, -36],
  [-13, -37], [-13, -24], [-15, -12], [-16, -7], [-18, -14], [-17, -24], [-18, -36], [-22, -37],
  [-21.5, -24], [-22, -13], [-24, -4], [-26, 6], [-28, 15], [-31, 23], [-35, 27], [-39, 28],
]
/** The beam, then its tines. */
// biome-ignore format: a drawing
const STAG_ANTLERS: Profile[] = [
  [[-25, 40], [-23, 54], [-15, 66], [-5, 72], [5, 73]],
  [[-24, 46], [-33, 52], [-36, 58]],
  [[-20, 60], [-26, 70], [-25, 79]],
  [[-11, 69], [-13, 79], [-9, 86]],
  [[-2, 72], [0, 81], [4, 86]],
]
// biome-ignore format: a drawing
const DOE_OUTLINE: Profile = [
  [-46, 38.5], [-44, 41.5], [-38, 45], [-33, 48], [-31, 53], [-27, 61], [-24.5, 54], [-23, 50], [-17, 57],
  [-18, 50], [-20, 46.5], [-15, 37], [-9, 27], [-3, 21], [8, 20], [20, 19], [28, 17], [31, 16], [33, 13],
  [31, 11], [30, 4], [28, -4], [30, -14], [28.5, -24], [28.5, -36], [25, -37], [25.5, -24], [24.5, -14],
  [20.5, -6], [18.5, -14], [20.5, -24], [20.5, -36], [17, -37], [17, -24], [15, -13], [11, -2], [0, -3],
  [-10, -5], [-11, -12], [-9.5, -24], [-9.5, -36], [-13, -37], [-13, -24], [-14.5, -12], [-15.5, -7],
  [-17.5, -14], [-17, -24], [-17.5, -36], [-21, -37], [-21, -24], [-21.5, -13], [-23, -3], [-24.5, 8],
  [-26.5, 18], [-30, 28], [-34, 34.5], [-40, 36], [-45, 36.5],
]
/** Shoulder, haunch and flank. */
// biome-ignore format: a drawing
const MUSCLES: Profile[] = [
  [[-18, 14], [-14, 4], [-17, -6]],
  [[22, 12], [26, 2], [22, -6]],
  [[-10, 16], [6, 15], [20, 14]],
]
// biome-ignore format: a drawing
const HOOVES: Profile = [
  [27, -35], [19, -35], [-11, -35], [-20, -35],
]

/**
 * `corps`, `oeil` and `bois` share the drawing's units, and the first line of `bois` must be the
 * beam. `seed` feeds both the atlas and the noise.
 */
interface Medallion {
  corps: Profile
  oeil: Point
  bois?: Profile[]
  miroir?: boolean
  seed: number
  vue: Triple
}

/** From the drawing to the disc. */
type Placement = (p: Point) => Point

export function buildStagMedallion(): InventoryItemModel {
  return buildMedallion('Stag Medallion', {
    corps: STAG_OUTLINE,
    oeil: [-33, 34],
    bois: STAG_ANTLERS,
    seed: 31,
    vue: [-32, 0, 0],
  })
}

/**
 * Drawn facing left like the stag, then mirrored to face right. Without `bois` the antler calls
 * yield no parts.
 */
export function buildDoeMedallion(): InventoryItemModel {
  return buildMedallion('Doe Medallion', {
    corps: DOE_OUTLINE,
    oeil: [-36, 42],
    miroir: true,
    seed: 37,
    vue: [-32, 0, 0],
  })
}

function buildMedallion(
  name: string,
  { corps, oeil, bois = [], miroir = false, seed, vue }: Medallion,
): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, seed)
  const noise = valueNoise(seed, 8)
  // The antlers count towards the fit: scaled on the body alone, the tines would reach beyond the
  // figure's radius.
  const place = placement([...corps, ...bois.flat()], miroir)
  // Mirroring reverses the direction in which an outline runs, so the points are reversed first to
  // keep it as it was. `toReversed` copies, which leaves the shared outline constant untouched.
  const outline = (miroir ? corps.toReversed() : corps).map(place)
  const disc = latheAlong(DISC, { n: 28, axe: 'z' })
  // Starts at 0.0036, below the disc's floor at 0.0039, so the relief is rooted in the disc with
  // no gap.
  const figure = extrudeOutline(outline, 0.0036, 0.0054, 0.0004)
  // The antlers are laid twice: one set moved by 3.5 and -1.5 drawing units and set lower, at
  // 0.0044, then the main one at 0.0047, which gives the stag a second antler behind the first.
  // The shift is made before placing, so it scales with the animal.
  const parts = [
    itemPart(disc, { R: 'face', L: 'dos', side: 'tranche' }),
    itemPart(figure, { R: 'figure', side: 'figureChant' }),
    ...antler(bois, ([x, y]) => place([x + 3.5, y - 1.5]), 0.0044),
    ...antler(bois, place, 0.0047),
    ...STARS.map(({ angle, at }) =>
      itemPart(
        facetedReliefAt(starPoints(...at, 0.0017, 0.0007, 5, angle), 0.0039, 0.001, 0.0002, at),
        'etoiles',
      ),
    ),
  ]
  paintFace(atlas, noise, disc, outline)
  atlas.paint(
    'figure',
    (u, v) => tones(MID, HI, 0.85 - 0.5 * u - 0.35 * v + 0.2 * noise(3 * u + 7, 3 * v), 4),
    4,
  )
  atlas.outline('figure', bboxMapper(figure), outline, LIGHT)
  engraveFigure(atlas, figure, place, oeil)
  atlas.paint('figureChant', rowBands([LIGHT, RECESS], [4]), 4)
  atlas.paint('bois', rowBands([HI, LIGHT], [6]), 4)
  atlas.paint('etoiles', discBands(0.4, 0.4, [HI, LIGHT], [0.25]), 4)
  atlas.paint('tranche', ribbed(3, DARK, rowBands([MID, LIGHT, MID], [4, 12])), 4)
  paintBack(atlas, noise)
  // Comes after `paintFace`, so the scratches also cross the dark outlines drawn there.
  atlas.rayures('face', 10, LIGHT, { alpha: 0.25, long: 0.08 })
  return assembleItem(name, [[parts, atlas]], { vue })
}

function placement(points: Profile, mirrored: boolean): Placement {
  const middle = (values: number[]) => (Math.min(...values) + Math.max(...values)) / 2
  const [cx, cy] = [middle(points.map(p => p[0])), middle(points.map(p => p[1]))]
  // Scales so that the farthest point lands exactly on the radius. For the stag, x runs from -40
  // to 34 and y from -37 to 86, so the centre is (-3, 24.5); the farthest point, (29, -36), is
  // about 68.4 away, and one drawing unit becomes about 0.00027. The list must hold at least two
  // distinct points, or the scale is not usable.
  const k = FIGURE_RADIUS / Math.max(...points.map(([x, y]) => Math.hypot(x - cx, y - cy)))
  return ([x, y]) => [(mirrored ? -k : k) * (x - cx), k * (y - cy)]
}

function antler(lines: Profile[], place: Placement, z: number): ItemPart[] {
  return lines.map((line, i) => {
    const points = line.map((p): Triple => [...place(p), z])
    // The points share one z, so the curve stays flat and its tangent is never parallel to this
    // direction; the wire's second radius can therefore be held upright without twisting.
    const wire = { n: 5, plan: [0, 0, 1] } as const
    // Lines must run from root to tip, since the taper follows them: the beam narrows to 65% of
    // its size, a tine to 40%.
    const tube =
      i === 0
        ? tubeAlongCurve(points, [0.00075, 0.0007], { ...wire, k: 10, effile: t => 1 - 0.35 * t })
        : tubeAlongCurve(points, [0.00055, 0.0006], { ...wire, k: 6, effile: t => 1 - 0.6 * t })
    return itemPart(tube, 'bois')
  })
}

function paintFace(atlas: ItemAtlas, noise: Noise, disc: BufferGeometry, outline: Profile): void {
  const map = bboxMapper(disc)
  const face: Painter = (u, v) => {
    // Goes back from atlas to model coordinates so that the bands can use the radii of `DISC`: the
    // rim's flat top from 0.0266 to 0.0281, its inner slope down to 0.0251. The doubled angle puts
    // two highlights around the rim.
    const [x, y] = [map.x(u), map.y(v)]
    const d = Math.hypot(x, y)
    if (d > 0.0281) return LIGHT
    if (d > 0.0266) return tones(LIGHT, HI, 0.5 + 0.5 * Math.sin(2 * Math.atan2(y, x) + 1), 2)
    if (d > 0.0244) return d > 0.0251 ? MID : RECESS
    return tones(RECESS, MID, 0.25 + 0.55 * noise(4 * u, 4 * v), 4)
  }
  atlas.paint('face', face, 5)
  atlas.draw('face', (g, X, Y) => {
    // The reverse way, from model position to region fraction to canvas pixel. The 3-pixel line is
    // centred on the outline, so its outer half shows around the figure as a shadow.
    const pixel = ([x, y]: Point): Point => [X(map.u(x)), Y(map.v(y))]
    g.lineJoin = 'round'
    strokeLine(g, rgba('#141414', 0.55), 3, outline.map(pixel), true)
    for (const { at } of STARS) fillDisc(g, rgba('#141414', 0.5), ...pixel(at), 3.2)
  })
}

/**
 * `eye` is in drawing units and must go through the same `place` as the outline. The map is taken
 * from the figure's own bounds, not the disc's, because the figure has its own region.
 */
function engraveFigure(atlas: ItemAtlas, figure: BufferGeometry, place: Placement, eye: Point): void {
  const map = bboxMapper(figure)
  atlas.draw('figure', (g, X, Y) => {
    const pixel = (p: Point): Point => {
      const [x, y] = place(p)
      return [X(map.u(x)), Y(map.v(y))]
    }
    fillDot(g, DARK, ...pixel(eye))
    for (const line of MUSCLES) strokeLine(g, DARK, 1, line.map(pixel))
    // Rounding puts the 4 by 2 box on whole pixels, which keeps so small a mark sharp.
    for (const [x, y] of HOOVES.map(pixel)) fillBox(g, DARK, Math.round(x) - 2, Math.round(y) - 1, 4, 2)
  })
}

function paintBack(atlas: ItemAtlas, noise: Noise): void {
  const couleur = '#1a1a1a'
  const back: Painter = (u, v) => {
    const r = fromCentre(u, v)
    if (r > 0.96) return LIGHT
    // Only the narrow ring from 0.9 to 0.93 is dark; between it and the pale rim the ordinary
    // mottled metal returns. The offset of 3 in the noise keeps the back from copying the face.
    return r > 0.9 && r < 0.93 ? RECESS : tones(RECESS, MID, 0.35 + 0.5 * noise(3 * u + 3, 3 * v), 4)
  }
  atlas.paint('dos', back, 5)
  atlas.arc('dos', 'ASHFORD', 0.5, 0.5, 40, 0, { couleur, pas: 0.22 })
  atlas.lettres('dos', '1891', 0.5, 0.52, { couleur, ech: 2 })
  // A faint light copy, 0.015 of the region higher, or about 2 pixels of 128, laid over the dark
  // date to make it look cut in.
  atlas.lettres('dos', '1891', 0.5, 0.505, { couleur: LIGHT, ech: 2, alpha: 0.35 })
  atlas.trait('dos', couleur, 1, [0.36, 0.66], [0.64, 0.66])
  atlas.trait('dos', couleur, 1, [0.48, 0.7], [0.52, 0.7])
  atlas.rayures('dos', 18, LIGHT, { alpha: 0.3, long: 0.12 })
}
