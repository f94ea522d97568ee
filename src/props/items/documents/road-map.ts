// The road map of Elk Hollow, folded like an accordion. Its cover stands ajar over somebody's marks.

import type { Context2D } from '../../../shared/canvas'
import { DEGREES, TAU } from '../../../shared/maths'
import { type Generator, lcg } from '../../../shared/random'
import type { Point } from '../../../shared/shapes'
import {
  assembleItem,
  banded,
  bentSheet,
  fillBox,
  ItemAtlas,
  itemPart,
  latheAlong,
  litTop,
  noiseRamp,
  partMatrix,
  rgba,
  scaleRgb,
  small,
  straight,
  strokeCircle,
  strokePath,
  thinSheet,
  tones,
  transformParts,
  valueNoise,
} from '../kit'
import type { Colour, InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../types'

const REGIONS = {
  dedans: [0, 0, 112, 240],
  dedans2: [112, 0, 56, 120],
  couverture: [168, 0, 56, 120],
  plis: [224, 0, 32, 64],
  plisH: [0, 240, 112, 16],
  dos: [224, 64, 32, 64],
} as const

const [PAPER, GREEN, DARK_GREEN, BLUE] = ['#ddd2b0', '#86a464', '#6a8a4e', '#5a84b0']
const [INK, PRINT, RED_INK, RED_BAND] = ['#2a2418', '#1e1a14', '#c0281c', '#b0281e']
const LEAVES = 7
/**
 * The distance in height from one leaf to the next; seven leaves put the top one at 0.0051.
 */
const LEAF_PITCH = 0.00085

export function buildElkHollowMap(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 109)
  const noise = valueNoise(109, 6)
  const parts = [...stack(), ...coverFlap()]
  printMap(atlas, 'dedans', 13, noise)
  printMap(atlas, 'dedans2', 17, noise)
  annotate(atlas)
  printCover(atlas)
  paintFolds(atlas, noise)
  return assembleItem('Map of Elk Hollow', [[parts, atlas]], { vue: [-36, 0, -10] })
}

/** No leaf lies exactly on the one below, and the folds alternate between the edges. */
function stack(): ItemPart[] {
  // The remainders stand in for chance and give the same stack each time. For e = 0 to 4 the
  // sideways steps are -2, 0, 2, -1, 1, so neighbours always differ, by offsets of at most 0.0008
  // across and 0.001 along.
  const places = Array.from(
    { length: LEAVES },
    (_, e): Triple => [(((37 * e) % 5) - 2) * 0.0004, (((23 * e) % 5) - 2) * 0.0005, LEAF_PITCH * e],
  )
  // Only the top leaf carries the map on its upper face; the others show nothing but edges and get
  // the plain fold picture.
  const leaves = places.map(([x, y, z], e) => {
    const reg = { R: e === LEAVES - 1 ? 'dedans' : 'plisH', L: 'dos', side: 'plis', top: 'plisH' }
    return thinSheet(x - 0.05, x + 0.05, y - 0.11, y + 0.11, z, reg)
  })
  // One fold fewer than leaves, each joining a leaf to the next: even ones at the right edge, odd
  // ones at the left. The radius follows LEAF_PITCH, but the height offset 0.0005525 is a fixed
  // number and has to be worked out again if the pitch changes.
  const folds = places
    .slice(0, -1)
    .map(([x, y, z], e) => fold(0.62 * LEAF_PITCH, [x + (e % 2 ? -0.05 : 0.05), y, z + 0.0005525]))
  return [...leaves, ...folds]
}

function fold(radius: number, at: Triple): ItemPart {
  return itemPart(latheAlong(straight(-0.11, 0.11, radius), { n: 6, at }), 'plis')
}

function coverFlap(): ItemPart[] {
  // out is 0 at the hinge, x = 0.05, and 1 at the free edge. Both the curl and the ripple vanish
  // at the hinge, so that edge stays straight against its fold.
  const flap = bentSheet([-0.05, 0.05, -0.11, 0.11], [6, 10], { R: 'couverture', L: 'dedans2' }, p => {
    const out = (0.05 - p.x) / 0.1
    p.z += 0.006 * out ** 2 + 0.0006 * Math.sin(30 * p.y) * out
  })
  // The flap is first moved so that its hinge lies on the axis, then turned 15 degrees and put
  // back, above the stack; turned in one step it would swing about its middle. The results are not
  // kept, so both calls count on the parts being changed in place. The free edge ends about 0.038
  // high.
  transformParts(flap, partMatrix(0, -0.05, 0))
  transformParts(flap, partMatrix(0, 0.05, 0, 0.00615, 0, 15 * DEGREES))
  return [...flap, fold(0.0008, [0.05, 0, 0.00595])]
}

function printMap(atlas: ItemAtlas, region: string, seed: number, noise: Noise): void {
  const woods = valueNoise(seed, 5)
  // Woodland is wherever the seeded noise passes 0.55, with a darker heart above 0.66. Seeds 13
  // and 17 thus give the two sheets different country, while the shared noise adds the mottling of
  // the paper.
  const land: Painter = (u, v) =>
    scaleRgb(
      banded(woods(2.2 * u, 1.1 * v), [PAPER, GREEN, DARK_GREEN], [0.55, 0.66]),
      noise(8 * u, 8 * v) > 0.8 ? 0.94 : 1,
    )
  // Builds a line from the top edge to the bottom in equal steps of v, with u as a function of v,
  // so it can wander sideways but never turn back.
  const winding = (steps: number, u: (v: number) => number) =>
    Array.from({ length: steps + 1 }, (_, k): Point => [u(k / steps), k / steps])
  const river = winding(12, v => 0.15 + 0.12 * Math.sin(6 * v + seed))
  const road = winding(14, v => 0.55 + 0.25 * Math.sin(3.2 * v + 0.5 * seed))
  // The trails and then the houses draw from this one generator, so adding a trail would also move
  // the whole hamlet.
  const random = lcg(seed)
  atlas.paint(region, land, 3)
  atlas.trait(region, BLUE, 2, ...river)
  // The road is drawn twice along the same points: 3 pixels of red, then 1 of yellow, which leaves
  // a red border on each side.
  atlas.trait(region, '#a83a2a', 3, ...road)
  atlas.trait(region, '#e8c850', 1, ...road)
  for (let k = 0; k < 6; k++) atlas.trait(region, '#3a3428', 1, ...trail(random))
  atlas.draw(region, (g, X, Y) => {
    for (let house = 0; house < 14; house++) {
      const [x, y] = [X(0.5 + 0.3 * (random() - 0.5)), Y(0.55 + 0.12 * (random() - 0.5))]
      fillBox(g, PRINT, Math.round(x), Math.round(y), 2, 2)
    }
    // The creases go on last, because worn folds cut through everything printed. They divide the
    // sheet into four columns and three rows.
    const crease = rgba([255, 250, 235], 0.7)
    const [left, top, w, h] = atlas.rect(region)
    for (const u of [0.25, 0.5, 0.75]) fillBox(g, crease, Math.round(X(u)), top, 1, h)
    for (const v of [0.33, 0.66]) fillBox(g, crease, left, Math.round(Y(v)), w, 1)
  })
}

function trail(random: Generator): Point[] {
  // A random walk of five points. Each step starts from the last one and goes at most 0.2 across
  // and 0.1 down or up, so a trail bends without leaping over the map.
  const points: Point[] = [[random(), random()]]
  for (let k = 0; k < 4; k++)
    points.push([points[k][0] + 0.4 * (random() - 0.5), points[k][1] + 0.2 * (random() - 0.5)])
  return points
}

/** The hamlet, the manor, and in red the breach in the palisade. */
function annotate(atlas: ItemAtlas): void {
  atlas.draw('dedans', (g, X, Y) => {
    // The dashes stay set on the context until they are cleared; without the second call the red
    // ring would be dashed too. The circle shares its centre, 0.5, 0.55, with the houses that
    // printMap scatters.
    g.setLineDash([2, 2])
    strokeCircle(g, INK, 1, X(0.5), Y(0.55), 26, 30)
    g.setLineDash([])
    const [x, y] = [Math.round(X(0.48)), Math.round(Y(0.16))]
    fillBox(g, INK, x, y, 8, 6)
    fillBox(g, INK, x + 2, y - 3, 4, 3)
    g.beginPath()
    // The arc stops 0.4 radians short of a full turn, so the ring stays open like one drawn by
    // hand. The cross further on falls inside it, and the arrow's point, at 0.82, 0.6, touches its
    // lower right.
    g.ellipse(X(0.78), Y(0.56), 9, 8, 0.3, 0.3, TAU - 0.1)
    strokePath(g, RED_INK, 2)
  })
  atlas.trait('dedans', RED_INK, 2, [0.94, 0.72], [0.82, 0.6])
  atlas.trait('dedans', RED_INK, 2, [0.86, 0.6], [0.82, 0.6], [0.82, 0.64])
  atlas.trait('dedans', RED_INK, 1, [0.74, 0.53], [0.8, 0.58])
  atlas.trait('dedans', RED_INK, 1, [0.8, 0.53], [0.74, 0.58])
  atlas.lettres('dedans', 'ELK HOLLOW', 0.5, 0.45, small(PRINT))
  atlas.lettres('dedans', 'ASHFORD', 0.52, 0.11, small(PRINT))
  atlas.lettres('dedans', 'MANOR', 0.52, 0.135, small(PRINT))
  atlas.ecrire('dedans', 'breach', 0.7, 0.77, {
    px: 13,
    police: 'serif',
    italique: true,
    couleur: RED_INK,
    seuil: 0.5,
  })
  atlas.lettres('dedans', 'RT 11', 0.7, 0.93, small('#8a2a1a'))
}

function printCover(atlas: ItemAtlas): void {
  // From the top: a red band to 0.14, the landscape to 0.58, bare paper to 0.93, and red again.
  // The lettering is coloured for the band it lies on, so moving a limit can leave pale words on
  // pale paper.
  atlas.paint(
    'couverture',
    (u, v) => (v < 0.14 || v > 0.93 ? RED_BAND : v < 0.58 ? landscape(u, v) : PAPER),
    4,
  )
  atlas.lettres('couverture', 'ROAD MAP', 0.5, 0.07, { couleur: '#f4ecd8' })
  atlas.draw('couverture', (g, X, Y) => {
    // Six pines from u = 0.08 to 0.93, their feet at 0.56, just above the landscape's lower edge.
    for (let k = 0; k < 6; k++) pine(g, Math.round(X(0.08 + 0.17 * k)), Math.round(Y(0.56)))
  })
  atlas.lettres('couverture', 'ELK HOLLOW', 0.5, 0.66, small(INK))
  atlas.lettres('couverture', '& VICINITY', 0.5, 0.72, small(INK))
  atlas.lettres('couverture', 'COUNTY RDS', 0.5, 0.8, small('#5a4e3a'))
  atlas.lettres('couverture', '25c', 0.5, 0.965, small('#f4ecd8'))
}

function landscape(u: number, v: number): Colour {
  // Two sines make the ridge, which stays between 0.33 and 0.51. That is always below the sky's
  // top at 0.14, so the division on the next line cannot meet zero.
  const horizon = 0.42 - 0.06 * Math.sin(7 * u) - 0.03 * Math.sin(17 * u + 2)
  if (v < horizon) return tones('#e8d8a8', '#7aa0c8', 1 - (v - 0.14) / (horizon - 0.14), 3)
  // Dark cells repeat every third step along diagonals to suggest trees; the first 0.03 below the
  // ridge stays plain, so its outline reads clearly.
  return (Math.floor(14 * u) + Math.floor(40 * v)) % 3 === 0 && v > horizon + 0.03 ? '#2a4a2a' : '#4a6a3a'
}

function pine(g: Context2D, x: number, y: number): void {
  fillBox(g, '#1e2a1a', x, y - 9, 2, 10)
  fillBox(g, '#1e2a1a', x - 2, y - 5, 6, 3)
  fillBox(g, '#1e2a1a', x - 1, y - 8, 4, 3)
}

function paintFolds(atlas: ItemAtlas, noise: Noise): void {
  const soiled = noiseRamp(PAPER, '#c8bc98', noise, 4, 2)
  // A dark mark comes every third column and shifts by one every eight rows, so the folded edges
  // look like separate layers and not like ruled stripes.
  atlas.paint(
    'plis',
    litTop(2, '#f0e8d0', (_u, _v, col, row) => ((col + Math.floor(row / 8)) % 3 ? PAPER : '#a89c78')),
    3,
  )
  atlas.paint('plisH', (u, v) => (noise(5 * u, 5 * v) > 0.6 ? GREEN : PAPER), 3)
  // Only the lower half is soiled; the upper half stays plain under the lines of print, which run
  // from 0.1 to 0.45.
  atlas.paint('dos', (u, v) => (v < 0.5 ? PAPER : soiled(u, v)), 3)
  atlas.lignes('dos', {
    u0: 0.15,
    u1: 0.85,
    v0: 0.1,
    v1: 0.45,
    pas: 0.05,
    couleur: '#4a4234',
    alpha: 0.6,
    main: false,
  })
}
