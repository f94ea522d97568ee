// Eli's painting "The Fall" in its frame: the star coming down over the manor, the sect below, and a boy who films.

import type { BufferGeometry } from 'three'
import type { Context2D } from '../../../shared/canvas'
import { lcg } from '../../../shared/random'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  boxBetween,
  chamferedSlab,
  extrudeOutline,
  fillBox,
  fillDisc,
  fillDot,
  fillPolygon,
  ItemAtlas,
  itemPart,
  latheAlong,
  noiseRamp,
  rectPoints,
  rgba,
  rodBetween,
  rowBands,
  scaleRgb,
  small,
  starPoints,
  tones,
  tubeAlongCurve,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../types'

/**
 * Builds the framed picture as one small model whose parts all take their colours from a single
 * 256-pixel atlas, divided here into rectangles of x, y, width and height. The builder makes the
 * geometry first, the three paint steps then fill the regions, and assembleItem joins the two.
 * Inside the picture, each figure gets a pair of functions that turn fractions of the region into
 * canvas pixels, and the scene is laid from far to near. Noise and random numbers start from fixed
 * seeds.
 */
const REGIONS = {
  toile: [0, 0, 192, 144],
  cadre: [0, 144, 192, 112],
  dos: [192, 0, 64, 64],
  chant: [192, 64, 64, 16],
  feuillure: [192, 80, 64, 16],
  chassis: [192, 96, 64, 32],
  chassisChant: [192, 128, 64, 16],
  piton: [192, 144, 32, 8],
} as const

const WOOD = { dark: '#7a4e22', mid: '#b47e40', light: '#d8a660' }
/**
 * Pierces the extruded frame and also guides the dark line in paintFrame, so that line stays on
 * the real edge. The canvas and the rebate have numbers of their own and must follow any change
 * here.
 */
const OPENING = rectPoints(-0.17, -0.12, 0.17, 0.12)
/** Left, right, bottom and top of each of the stretcher's bars. */
// biome-ignore format: a drawing
const BARS: number[][] = [
  [-0.168, 0.168, 0.1, 0.118], [-0.168, 0.168, -0.118, -0.1], [-0.168, -0.15, -0.118, 0.118],
  [0.15, 0.168, -0.118, 0.118], [-0.007, 0.007, -0.118, 0.118],
]
const SCREW_EYE: Profile = [
  [0, 0.0032],
  [0.0012, 0.0032],
  [0.0014, 0.0016],
]
// biome-ignore format: a drawing
const WIRE: Triple[] = [
  [-0.159, 0.078, -0.017], [-0.08, 0.088, -0.019], [0, 0.096, -0.0195], [0.08, 0.088, -0.019],
  [0.159, 0.078, -0.017],
]

type Axis = (fraction: number) => number

export function buildPaintingTheFall(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 149)
  const noise = valueNoise(149, 8)
  const frame = extrudeOutline(rectPoints(-0.2, -0.15, 0.2, 0.15), 0, 0.022, 0.006, [OPENING])
  // A lip over the joint between canvas and frame. Its inner edge at 0.169 reaches 0.001 into the
  // opening at 0.17, while the canvas runs 0.001 under the wood to 0.171. Its front at 0.0105
  // stands just clear of the canvas at 0.0098, so no two surfaces coincide.
  const rebate = extrudeOutline(rectPoints(-0.173, -0.123, 0.173, 0.123), 0.004, 0.0105, 0.001, [
    rectPoints(-0.169, -0.119, 0.169, 0.119),
  ])
  const bar = { R: 'chassis', L: 'chassis', side: 'chassisChant' }
  const parts = [
    itemPart(frame, { R: 'cadre', L: 'chassis', side: 'chant' }),
    itemPart(rebate, 'feuillure'),
    itemPart(boxBetween(-0.171, 0.171, -0.121, 0.121, 0.004, 0.0098), {
      R: 'toile',
      L: 'dos',
      side: 'chant',
    }),
    ...BARS.map(([x0, x1, y0, y1]) => itemPart(chamferedSlab(x0, x1, y0, y1, -0.012, 0.004, 0.0015), bar)),
    ...[-0.159, 0.159].flatMap(screwEye),
    itemPart(tubeAlongCurve(WIRE, 0.0007), 'piton'),
  ]
  paintPicture(atlas, noise)
  paintFrame(atlas, noise, frame)
  paintBack(atlas, noise)
  return assembleItem('Painting: The Fall', [[parts, atlas]], { vue: [-24, 0, 0] })
}

/** Its head holds the wire's end, on a shank that stands out of the bar. */
function screwEye(x: number): ItemPart[] {
  // The half turn about x points the head out of the back. From -0.0166 it reaches -0.018, past
  // the wire's end at -0.017, and the shank bridges the gap to the bar's rear face at -0.012.
  const head = latheAlong(SCREW_EYE, { axe: 'z' }).rotateX(Math.PI).translate(x, 0.078, -0.0166)
  return [
    itemPart(head, 'piton'),
    itemPart(rodBetween([x, 0.078, -0.0166], [x, 0.078, -0.012], 0.0012), 'piton'),
  ]
}

/**
 * The order matters: the ground colours fill the region, the figures go over them, the retouching
 * then flecks sky and figures alike, and the signature comes last so that it stays unflecked.
 */
function paintPicture(atlas: ItemAtlas, noise: Noise): void {
  atlas.paint('toile', (u, v) => {
    const brush = 0.25 * noise(6 * u + 0.5 * v, 18 * v)
    // The horizon lies at 0.62 of the height. Dividing by it lets the sky run through its whole
    // ramp, while the ground climbs from 0 to 2 * 0.38 = 0.76 at the bottom edge, before the brush
    // strokes are added.
    return v < 0.62
      ? tones('#0c0a1c', '#2a2048', v / 0.62 + brush, 4)
      : tones('#141018', '#2a1e18', 2 * (v - 0.62) + brush, 3)
  })
  atlas.draw('toile', (g, X, Y, w, h) => {
    const random = lcg(151)
    // The specks are placed in raw canvas pixels and need the region's corner added; X and Y
    // already include it.
    const [left, top] = REGIONS.toile
    for (let k = 0; k < 26; k++)
      fillBox(g, '#c8c0d8', left + Math.round(random() * w), top + Math.round(random() * h * 0.45), 1, 1)
    fallingStar(g, X, Y)
    manor(g, X, Y)
    // The remainders break up the row: the places across are 0.18, 0.32, 0.42, 0.56, 0.66 and 0.8,
    // at three different depths.
    for (let i = 0; i < 6; i++) worshipper(g, X(0.18 + 0.12 * i + 0.02 * (i % 2)), Y(0.8 + 0.02 * (i % 3)))
    watcher(g, Math.round(X(0.84)), Math.round(Y(0.9)))
  })
  atlas.retouche('toile', (c, u, v) => (noise(40 * u, 40 * v) > 0.83 ? scaleRgb(c, 1.25) : null))
  atlas.ecrire('toile', 'Eli 24.X', 0.86, 0.95, {
    px: 10,
    police: 'serif',
    italique: true,
    couleur: '#b82a18',
    seuil: 0.5,
  })
}

function fallingStar(g: Context2D, X: Axis, Y: Axis): void {
  // The trail runs from (0.95, 0.04) to the star at (0.62, 0.3), growing taller, brighter and more
  // opaque. A step is about 1.6 pixels across and a box is 3 wide, so the boxes overlap and leave
  // no gaps.
  for (let s = 0; s < 40; s++) {
    const f = s / 40
    const fire = rgba([200 + 55 * f, 40 + 40 * f, 30], 0.15 + 0.6 * f)
    fillBox(
      g,
      fire,
      Math.round(X(0.95 - 0.33 * f)),
      Math.round(Y(0.04 + 0.26 * f)) - 1,
      3,
      3 + Math.round(2 * f),
    )
  }
  const [x, y] = [X(0.62), Y(0.3)]
  fillDisc(g, rgba([255, 90, 40], 0.35), x, y, 10)
  fillPolygon(g, '#ff3a1a', starPoints(x, y, 7, 2.5, 8))
  fillDot(g, '#ffe0a0', x, y)
}

function manor(g: Context2D, X: Axis, Y: Axis): void {
  const black = '#050406'
  // Walls go down to 0.66, a little below the horizon at 0.62, so no strip of sky shows under the
  // house.
  const wall = (u0: number, u1: number, v: number) =>
    fillBox(g, black, X(u0), Y(v), X(u1) - X(u0), Y(0.66) - Y(v))
  const roof = (u: number, half: number, ridge: number, eaves: number) =>
    fillPolygon(g, black, [
      [X(u - half), Y(eaves)],
      [X(u), Y(ridge)],
      [X(u + half), Y(eaves)],
    ])
  // The roof's eaves hang 0.01 below the top of the wall and 0.01 beyond each side, which closes
  // the joint.
  const tower = (u: number, v: number) => {
    wall(u - 0.03, u + 0.03, v + 0.06)
    roof(u, 0.04, v, v + 0.07)
  }
  wall(0.3, 0.7, 0.44)
  wall(0.22, 0.78, 0.5)
  tower(0.33, 0.3)
  tower(0.67, 0.34)
  roof(0.5, 0.22, 0.35, 0.45)
  // The roof's slope is at about 0.38 here, so roughly three pixels of this chimney show above it
  // and the rest merges with the black.
  fillBox(g, black, X(0.43), Y(0.36), 3, 8)
  fillBox(g, black, X(0.55), Y(0.37), 3, 7)
  for (let i = 0; i < 9; i++)
    fillBox(g, '#b0200e', Math.round(X(0.27 + 0.058 * i)), Math.round(Y(0.52 + 0.06 * (i % 2))), 2, 3)
  fillBox(g, '#ff6a2a', Math.round(X(0.49)), Math.round(Y(0.6)), 3, 3)
}

function worshipper(g: Context2D, x: number, y: number): void {
  const red = '#6a0c08'
  const [col, row] = [Math.round(x), Math.round(y)]
  fillPolygon(g, red, [
    [x - 3, y + 6],
    [x, y - 6],
    [x + 3, y + 6],
  ])
  fillBox(g, red, col - 1, row - 9, 2, 3)
  // One pixel wide each, at -4 and +3, which leaves the raised arms equally far from the middle of
  // the two-pixel head.
  for (const arm of [-4, 3]) fillBox(g, red, col + arm, row - 10, 1, 5)
}

/** Body, face, hair, then the camera and its red light. */
function watcher(g: Context2D, x: number, y: number): void {
  fillBox(g, '#2a3a5a', x - 4, y - 6, 8, 12)
  fillBox(g, '#c89a70', x - 2, y - 11, 5, 5)
  fillBox(g, '#4a2a14', x - 2, y - 12, 5, 2)
  fillBox(g, '#101012', x - 9, y - 9, 6, 4)
  fillBox(g, '#101012', x - 11, y - 8, 2, 2)
  fillBox(g, '#ff4020', x - 6, y - 9, 1, 1)
}

function paintFrame(atlas: ItemAtlas, noise: Noise, frame: BufferGeometry): void {
  const map = bboxMapper(frame)
  const moulding: Painter = (u, v) => {
    const [x, y] = [map.x(u), map.y(v)]
    // Distances to the frame's outer edges, in the model's measure and not in pixels: the region
    // is 192 by 112 for a frame of 0.4 by 0.3, so equal pixel distances would not give a true
    // 45-degree mitre.
    const [toSide, toTop] = [0.2 - Math.abs(x), 0.15 - Math.abs(y)]
    const mitre = Math.abs(toSide - toTop) < 0.0012
    if (mitre) return WOOD.dark
    // The nearer edge decides which rail a point belongs to, and the grain runs along that rail.
    // At (0, 0.14) the top is 0.01 away and the side 0.2, so it runs along x.
    const [along, across] = toTop < toSide ? [x, y] : [y, x]
    const grain = Math.sin(900 * across + 2 * Math.sin(60 * along + 0.5 * Math.sin(300 * across)))
    return tones(WOOD.mid, WOOD.light, 0.5 + 0.35 * grain + 0.2 * noise(3 * u, 3 * v), 4)
  }
  atlas.paint('cadre', moulding, 4)
  atlas.outline('cadre', map, OPENING, WOOD.dark, 2)
  atlas.paint('chant', rowBands([WOOD.light, WOOD.mid], [4]), 4)
  atlas.paint('feuillure', rowBands([WOOD.mid, WOOD.dark], [4]), 3)
}

function paintBack(atlas: ItemAtlas, noise: Noise): void {
  // Rings repeat about every five rows, since 2π / 1.3 is 4.8, and waver slowly along the columns.
  const pine: Painter = (_u, _v, col, row) =>
    tones('#a8844e', '#c8a46a', 0.5 + 0.4 * Math.sin(1.3 * row + 2 * Math.sin(0.2 * col)), 3)
  atlas.paint('dos', noiseRamp('#c8bca0', '#ddd2b8', noise, 6, 3), 4)
  atlas.paint('chassis', pine, 4)
  // Must follow the pine, which would otherwise cover the letters.
  atlas.lettres('chassis', 'ELI', 0.3, 0.5, small('#3a2a1a'))
  atlas.paint('chassisChant', rowBands(['#d0ae74', '#8a6a3a'], [3]), 3)
  atlas.paint('piton', rowBands(['#d8dade', '#7a7e86'], [3]), 3)
}
