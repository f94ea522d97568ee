// The cellar's textures that are drawn stroke by stroke: silk, straw, the gauge's dial and the boiler's plate.

import { LinearFilter, LinearMipmapLinearFilter, RepeatWrapping, type Texture } from 'three'
import type { Context2D } from '../../shared/canvas'
import { hexToRgb } from '../../shared/colours'
import { clamp } from '../../shared/maths'
import { type Generator, pick, rng } from '../../shared/random'
import { canvasTexture, type Dot, lerpRgb, scaleRgb } from '../manoir-tex'
import { drawnTexture, polar } from '../meubles/plume'
import { QUARTER, times } from '../meubles/solides'

/** The weave on the cocoon, or the veils with their holes. */
export type SilkKind = 'trame' | 'voile'

const TILE = 128
/** Whatever is drawn at all nine goes on across the tile's edges. */
const WRAPS = [-TILE, 0, TILE].flatMap(x => [-TILE, 0, TILE].map((y): Dot => [x, y]))
const STALKS = [
  '#9a8448',
  '#a89458',
  '#7a6838',
  '#6a5e44',
  '#8a7444',
  '#4e4230',
  '#b0a070',
  '#7a6438',
  '#5a4a30',
]
const LITTER = ['#6a5630', '#8a7440', '#4a3c22', '#a08850', '#5a4a2a', '#7a6438', '#3a2e18']

/**
 * The tile repeats both ways, and mipmaps keep the fine strands from shimmering at a distance.
 */
export function silkTexture(kind: SilkKind): Texture {
  const texture = canvasTexture(`cave:soie:${kind}`, TILE, TILE, kind === 'trame' ? drawWeave : drawVeil)
  texture.wrapS = texture.wrapT = RepeatWrapping
  return Object.assign(texture, {
    magFilter: LinearFilter,
    minFilter: LinearMipmapLinearFilter,
    generateMipmaps: true,
  })
}

/** Sixteen bands, each with a few stalks along it. */
export function strawTexture(): Texture {
  // Pixels are written straight into the image, and those no stalk touches stay fully transparent.
  // Each band is 16 pixels high and gets one to three stalks, later ones covering earlier ones.
  return canvasTexture('cave:brins', 256, 256, ctx => {
    const R = rng(5801)
    const image = ctx.createImageData(256, 256)
    for (let band = 0; band < 16; band++) {
      for (let left = 1 + Math.floor(3 * R()); left > 0; left--) drawStalk(image.data, 16 * band, R)
    }
    ctx.putImageData(image, 0, 0)
  })
}

export function litterTexture(): Texture {
  const texture = drawnTexture('cave:litière', TILE, TILE, pen => {
    const R = rng(5811)
    pen.fill('#1e170c')
    for (let k = 0; k < 900; k++) {
      // Drawn once before the nine copies, so a straw leaving one edge comes back in at the
      // opposite edge at the same angle and colour.
      const [x, y, angle, length, colour] = [
        TILE * R(),
        TILE * R(),
        Math.PI * R(),
        8 + 30 * R(),
        pick(R, LITTER),
      ]
      const straw = (dx: number, dy: number): Dot[] => [
        [x + dx, y + dy],
        polar(x + dx, y + dy, length, angle),
      ]
      for (const [dx, dy] of WRAPS) {
        pen.line('rgba(10,6,2,0.55)', 2.2, ...straw(dx + 0.8, dy + 0.8))
        pen.line(colour, 1.3, ...straw(dx, dy))
      }
    }
  })
  texture.wrapS = texture.wrapT = RepeatWrapping
  return texture
}

export function gaugeDialTexture(): Texture {
  return drawnTexture('cave:manomètre', 64, 64, pen => {
    // Maps a share of the scale to a point at radius `r`. Canvas angles run clockwise, so 0 sits
    // at the lower left, 0.5 at the top and 1 at the lower right, a sweep of 270 degrees.
    const onScale = (share: number, r: number) => polar(32, 32, r, (0.75 + 1.5 * share) * Math.PI)
    pen.oval('#d8ccb0', 32, 32, 31)
    // Twenty-one marks, every fifth one longer and twice as thick.
    for (let t = 0; t <= 20; t++)
      pen.line('#1a1612', t % 5 ? 1 : 2, onScale(t / 20, t % 5 ? 25 : 21), onScale(t / 20, 29))
    // The red arc from 1.95 to 2.25 pi covers shares 0.8 to 1 of the scale, so it must move if
    // onScale changes.
    pen.stroke('#b01810', 3, ctx => ctx.arc(32, 32, 27, 1.95 * Math.PI, 2.25 * Math.PI))
    pen.text('#1a1612', 'bold 7px serif', 'LBS', 32, 46)
    // The radius of -5 puts the needle's tail on the far side of the pivot.
    pen.line('#0a0806', 2, onScale(0.66, -5), onScale(0.66, 24))
    pen.oval('#2a2420', 32, 32, 3)
    // Painted last so that it yellows the marks, the needle and the face alike.
    pen.oval('rgba(80,60,30,0.25)', 32, 32, 31)
  })
}

export function boilerPlateTexture(): Texture {
  return drawnTexture('cave:plaque-chaudière', 64, 32, pen => {
    pen.oval('#7a5a22', 32, 16, 31, 15)
    pen.ring('#c8a050', 2, 32, 16, 28, 12)
    pen.text('#e0c070', 'bold 7px serif', 'HARGREAVES', 32, 14)
    pen.text('#e0c070', '6px serif', 'BOLTON 1897', 32, 22)
  })
}

function drawWeave(ctx: Context2D): void {
  const R = rng(5701)
  // The first set lies within 0.35 radians of level; the second, sparser one stands nearly upright
  // and crosses it.
  for (let k = 0; k < 95; k++) {
    const [y, angle, length, x] = [TILE * R(), 0.7 * (R() - 0.5), 40 + 90 * R(), TILE * R()]
    drawStrand(ctx, R, [x, y], polar(x, y, length, angle), 0.12 + 0.4 * R(), R() < 0.12 ? 1.5 : 0.75)
  }
  for (let k = 0; k < 25; k++) {
    const [x, y, angle] = [TILE * R(), TILE * R(), QUARTER + 1.2 * (R() - 0.5)]
    drawStrand(ctx, R, [x, y], polar(x, y, 20 + 50 * R(), angle), 0.2 + 0.3 * R(), 0.7)
  }
}

function drawVeil(ctx: Context2D): void {
  const R = rng(5702)
  const holes = times(5, () => [TILE * R(), TILE * R(), 10 + 18 * R()])
  // Callers pass the middle of a strand, so only strands centred on a hole are dropped; the ends
  // of others may still reach in and fray its edge.
  const inHole = ([x, y]: Dot) => holes.some(([hx, hy, r]) => Math.hypot(x - hx, y - hy) < r)
  for (let k = 0; k < 150; k++) {
    const [x, y, angle, length] = [TILE * R(), TILE * R(), QUARTER + 0.9 * (R() - 0.5), 30 + 100 * R()]
    // Skipping comes before the draws for opacity and width, so changing the holes also alters the
    // strands that follow. The 150 is a number of attempts, not of strands.
    if (inHole(polar(x, y, length / 2, angle))) continue
    drawStrand(ctx, R, [x, y], polar(x, y, length, angle), 0.2 + 0.55 * R(), R() < 0.12 ? 1.5 : 0.75)
  }
  for (let k = 0; k < 90; k++) {
    const [x, y, angle, length] = [TILE * R(), TILE * R(), 1.4 * (R() - 0.5), 10 + 40 * R()]
    if (inHole(polar(x, y, length / 2, angle))) continue
    drawStrand(ctx, R, [x, y], polar(x, y, length, angle), 0.15 + 0.4 * R(), 0.6)
  }
}

function drawStrand(
  ctx: Context2D,
  R: Generator,
  [x0, y0]: Dot,
  [x1, y1]: Dot,
  alpha: number,
  width: number,
): void {
  ctx.strokeStyle = `rgba(232,226,214,${alpha})`
  ctx.lineWidth = width
  for (const [dx, dy] of WRAPS) {
    ctx.beginPath()
    // The control point strays up to 4 pixels each way from the middle, which bends the strand by
    // at most 2.
    ctx.moveTo(x0 + dx, y0 + dy)
    ctx.quadraticCurveTo(
      (x0 + x1) / 2 + dx + 8 * (R() - 0.5),
      (y0 + y1) / 2 + dy + 8 * (R() - 0.5),
      x1 + dx,
      y1 + dy,
    )
    ctx.stroke()
  }
}

/**
 * Draws one stalk column by column inside the 16 rows that start at `bandTop`. It is 3 to 6 pixels
 * thick, begins in the first 50 columns and stops at column 197 or later.
 */
function drawStalk(bytes: Uint8ClampedArray, bandTop: number, R: Generator): void {
  const colour = hexToRgb(pick(R, STALKS))
  const [thin, first, end] = [3 + Math.floor(2.2 * R()), Math.floor(50 * R()), 256 - Math.floor(60 * R())]
  const [top, slope, spacing] = [bandTop + 2 + 10 * R(), 0.04 * (R() - 0.5), 30 + 40 * R()]
  const width = thin + (R() < 0.25 ? 1 : 0)
  const node = lerpRgb(colour, [60, 45, 25], 0.45)
  for (let x = first; x < end; x++) {
    const ragged = x >= end - 9 || x < first + 4
    for (let row = 0; row < width; row++) {
      // Near both ends row 1 is left out and about a third of the other pixels are dropped at
      // random, so the stalk looks split.
      if (ragged && (row === 1 || R() < 0.3)) continue
      // The clamp keeps a sloping stalk out of the next band: with bandTop 32, top 43, a drift of
      // 4 and row 4, the pixel would land on 51 and is held at 47.
      const y = clamp(Math.round(top + slope * (x - first + 1)) + row, bandTop, bandTop + 15)
      // Dark outer rows and a bright second one make the flat strip look round.
      const light = row === 0 || row === width - 1 ? 0.7 : row === 1 ? 1.18 : 1
      // A node, two columns wide, recurs every 30 to 70 pixels, starting at the stalk's first
      // column. The index is that of an RGBA image 256 pixels wide.
      bytes.set([...((x - first) % spacing < 2 ? node : scaleRgb(colour, light)), 255], 4 * (256 * y + x))
    }
  }
}
