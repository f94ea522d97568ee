// Small tiles of cloth that repeat over a garment at their size in life.
import { type Context2D, canvas2d } from '../../shared/canvas'
import { mixColor, shadeColor } from '../../shared/colours'
import { clamp } from '../../shared/maths'
import { type Generator, rngOf } from '../../shared/random'
import type { Colour, PatternTile } from '../types'
import { fill } from './brush'

/**
 * One kind of cloth. `w` and `h` are the pixels of its tile, and `paint` adds the pattern to a
 * ground that `patternTile` has already filled.
 */
interface Weave {
  w: number
  h: number
  /** Length on the body that one tile spans. */
  meters: number
  /**
   * `random` is made from the tile's key, so a weave must take all its chance from it to come out
   * the same each time.
   */
  paint(ctx: Context2D, c1: Colour, c2: Colour, random: Generator): void
}

/** Each is painted over a ground of the first colour. */
const WEAVES = new Map<string, Weave>([
  ['hstripes', { w: 4, h: 8, meters: 0.05, paint: (ctx, _, c2) => fill(ctx, c2, 0, 4, 4, 4) }],
  ['vstripes', { w: 8, h: 4, meters: 0.05, paint: (ctx, _, c2) => fill(ctx, c2, 4, 0, 4, 4) }],
  [
    'plaid',
    {
      w: 16,
      h: 16,
      meters: 0.14,
      // Order matters: the crossing goes over both half-tone bands, and the thin dark lines go
      // last, so they run across the bands. Texel (5, 12) lies in the upright band but shows the
      // line.
      paint(ctx, c1, c2) {
        const half = mixColor(c1, c2, 0.55)
        fill(ctx, half, 0, 4, 16, 4)
        fill(ctx, half, 4, 0, 4, 16)
        fill(ctx, c2, 4, 4, 4, 4)
        const line = shadeColor(c1, -0.35)
        fill(ctx, line, 0, 12, 16, 1)
        fill(ctx, line, 12, 0, 1, 16)
      },
    },
  ],
  [
    'checker',
    {
      w: 8,
      h: 8,
      meters: 0.08,
      paint(ctx, _, c2) {
        // Two opposite quarters are filled and the other two stay ground, which repeats as a full
        // chequerboard.
        fill(ctx, c2, 0, 0, 4, 4)
        fill(ctx, c2, 4, 4, 4, 4)
      },
    },
  ],
  [
    'dots',
    {
      w: 8,
      h: 8,
      meters: 0.05,
      paint(ctx, _, c2) {
        // The second dot sits half a tile further both ways, so the rows are staggered when the
        // tile repeats.
        fill(ctx, c2, 1, 1, 2, 2)
        fill(ctx, c2, 5, 5, 2, 2)
      },
    },
  ],
  [
    'camo',
    {
      w: 32,
      h: 32,
      meters: 0.35,
      paint(ctx, c1, c2, random) {
        const colours = [c1, c2, mixColor(c1, c2, 0.5), shadeColor(c1, -0.4)]
        // Cuts 0 to 1 into four equal steps: 0.6 gives index 2. The clamp keeps a value of 1,
        // which would give 4, on the last colour.
        const colour = (v: number) => colours[clamp(Math.floor(v * 4), 0, 3)]
        ctx.drawImage(noiseCanvas(32, random, colour, 4), 0, 0)
      },
    },
  ],
  [
    'leopard',
    {
      w: 24,
      h: 24,
      meters: 0.2,
      paint(ctx, c1, c2, random) {
        for (let spot = 0; spot < 7; spot++) {
          const x = Math.floor(24 * random())
          const y = Math.floor(24 * random())
          // A wide block and a taller, narrower one make a blot without corners; the short bar
          // inside it is nearer the ground colour. Later spots may cover earlier ones.
          fill(ctx, c2, x, y, 4, 3)
          fill(ctx, c2, x + 1, y - 1, 2, 5)
          fill(ctx, mixColor(c1, c2, 0.4), x + 1, y + 1, 2, 1)
        }
      },
    },
  ],
  [
    'denim',
    {
      w: 16,
      h: 16,
      meters: 0.08,
      paint(ctx, c1, c2, random) {
        const thread = mixColor(c1, c2, 0.22)
        const worn = shadeColor(c1, -0.12)
        for (let y = 0; y < 16; y++) {
          for (let x = 0; x < 16; x++) {
            // Every fourth diagonal is thread. As 16 is a multiple of 4, the diagonals run on from
            // tile to tile. About 12% of the other texels are flecked, half of them darker and
            // half with thread.
            if ((x + y) % 4 === 0) fill(ctx, thread, x, y, 1, 1)
            else if (random() < 0.12) fill(ctx, random() < 0.5 ? worn : thread, x, y, 1, 1)
          }
        }
      },
    },
  ],
  [
    'hair',
    {
      w: 16,
      h: 16,
      meters: 0.06,
      paint(ctx, c1, _, random) {
        for (let x = 0; x < 16; x++) {
          // Three columns in ten are dark from top to bottom, and two in ten get a light streak.
          // The streak starts at row 7 at the latest, so its 8 rows end within the tile.
          const r = random()
          if (r < 0.3) fill(ctx, shadeColor(c1, -0.3), x, 0, 1, 16)
          else if (r > 0.8) fill(ctx, shadeColor(c1, 0.18), x, Math.floor(8 * random()), 1, 8)
        }
      },
    },
  ],
  ['rib', { w: 4, h: 1, meters: 0.012, paint: (ctx, c1) => fill(ctx, shadeColor(c1, -0.2), 2, 0, 1, 1) }],
])
const SOLID: Weave = { w: 1, h: 1, meters: 1, paint() {} }

/**
 * Tiles are kept by key and shared, so painting on a returned canvas would change it for everyone
 * who asks for that cloth.
 */
const tiles = new Map<string, PatternTile>()

/** The tile of a pattern; an unknown name gives plain cloth. */
export function patternTile(pattern: string, color: Colour, color2: Colour, scale = 1): PatternTile {
  const key = [pattern, color, color2, scale].join('|')
  let tile = tiles.get(key)
  if (!tile) {
    const weave = WEAVES.get(pattern) ?? SOLID
    const canvas = makeCanvas(weave.w, weave.h, (ctx, w, h) => {
      fill(ctx, color, 0, 0, w, h)
      weave.paint(ctx, color, color2, rngOf(key))
    })
    // `scale` stretches the length that the tile spans, not its pixels: `hstripes` at scale 2
    // keeps its 8 rows but covers 0.1 instead of 0.05.
    tile = { canvas, meters: weave.meters * scale }
    tiles.set(key, tile)
  }
  return tile
}

/** A canvas with something painted on it, without smoothing. */
export function makeCanvas(
  width: number,
  height: number,
  paint: (ctx: Context2D, width: number, height: number) => void,
): HTMLCanvasElement {
  const { canvas, ctx } = canvas2d(width, height)
  ctx.imageSmoothingEnabled = false
  paint(ctx, width, height)
  return canvas
}

/** A square of soft noise that repeats without a seam, one colour a pixel. */
export function noiseCanvas(
  size: number,
  random: Generator,
  colour: (value: number) => Colour,
  cell: number,
): HTMLCanvasElement {
  // `cell` must divide `size`: 32 by 4 gives a grid of 8 by 8 random values.
  const side = size / cell
  const values = Array.from({ length: side * side }, random)
  // Wrapping the indices is what closes the seam: at pixel 31 with cells of 4, grid column 7 is
  // blended with column 8, which reads column 0.
  const at = (x: number, y: number) => values[(y % side) * side + (x % side)]
  return makeCanvas(size, size, ctx => {
    for (let y = 0; y < size; y++) {
      for (let x = 0; x < size; x++) {
        const i = Math.floor(x / cell)
        const j = Math.floor(y / cell)
        const u = x / cell - i
        const v = y / cell - j
        // Blends along x on the grid rows above and below, then between those two along y, so a
        // result never leaves the range of its four corners.
        const above = at(i, j) * (1 - u) + at(i + 1, j) * u
        const below = at(i, j + 1) * (1 - u) + at(i + 1, j + 1) * u
        fill(ctx, colour(above * (1 - v) + below * v), x, y, 1, 1)
      }
    }
  })
}
