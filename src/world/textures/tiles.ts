// The grain of the blockout materials: small grey tiles (siding, bricks, planks …) that vertex colours tint.

import type { CanvasTexture } from 'three'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { type Generator, hashStr, rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'

/**
 * Must cover the tile by itself and take its chance from `g` alone: adding, dropping or moving a
 * draw of `g` shifts each later value and so changes the finished tile.
 */
export type TilePainter = (ctx: Context2D, w: number, h: number, g: Generator) => void

/**
 * The painter gets a generator freshly started from `seed`, so a tile doesn't depend on which
 * tiles were painted before it.
 */
export function tileCanvasTexture(w: number, h: number, seed: number, painter: TilePainter): CanvasTexture {
  const { canvas, ctx } = canvas2d(w, h)
  painter(ctx, w, h, rng(seed))
  return canvasTexture(canvas, { repeat: true })
}

/**
 * One texture a kind, shared by all who ask for it: changing its repeat or disposing of it touches
 * every material that uses it.
 */
const _tuiles = new Map<string, CanvasTexture>()

/** The tile of a material kind; a kind without a painter gets a noise of its own. */
export function tileTexture(kind: string): CanvasTexture {
  let tuile = _tuiles.get(kind)
  if (!tuile) {
    // `TILE_PAINTERS` is a constant set further down, so this may run only once the module has
    // loaded.
    const painter = TILE_PAINTERS.get(kind) ?? bruit
    // The seed comes from the name, which is why two kinds that both fall back on `bruit` still
    // differ in pattern. Wallpaper is twice as high to hold its panelling.
    tuile = tileCanvasTexture(32, kind === 'wallpaper' ? 64 : 32, hashStr(kind), painter)
    tuile.name = `tuile:${kind}`
    _tuiles.set(kind, tuile)
  }
  return tuile
}

// The order of the draws is the order in which they are written: colour, x, y, width, height.

const rgba = (r: number, g: number, b: number, a = 1) =>
  `rgba(${Math.trunc(r)}, ${Math.trunc(g)}, ${Math.trunc(b)}, ${a})`
const gris = (v: number) => rgba(v, v, v)
const noir = (a: number) => rgba(0, 0, 0, a)

function rect(ctx: Context2D, couleur: string, x: number, y: number, w: number, h: number) {
  ctx.fillStyle = couleur
  ctx.fillRect(x, y, w, h)
}

/**
 * Covers the tile with opaque pixels, so it has to come before other marks. Tones lie within half
 * of `ecart` on either side of `base`: 222 and 50 give 197 to 247. It takes one draw a pixel, 1024
 * on a 32 × 32 tile.
 */
function moucheter(ctx: Context2D, w: number, h: number, g: Generator, base: number, ecart: number) {
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) rect(ctx, gris(base + (g() - 0.5) * ecart), x, y, 1, 1)
  }
}

function croisillons(ctx: Context2D, w: number, h: number, couleur: string) {
  ctx.strokeStyle = couleur
  ctx.lineWidth = 1
  // Starts a full width to the left so that the slanting lines which enter through the left edge
  // are there too. The step of 8 divides 32, which lets the lattice meet itself where the tile
  // repeats.
  for (let r = -w; r < 2 * w; r += 8) {
    ctx.beginPath()
    ctx.moveTo(r, 0)
    ctx.lineTo(r + h, h)
    ctx.moveTo(r + h, 0)
    ctx.lineTo(r, h)
    ctx.stroke()
  }
}

const bruit: TilePainter = (ctx, w, h, g) => {
  moucheter(ctx, w, h, g, 222, 50)
  for (let i = 0; i < 6; i++) rect(ctx, noir(0.06 + 0.06 * g()), g() * w, g() * h, 3 + 6 * g(), 2 + 5 * g())
}

/**
 * Slabs as x, y, width, height on a 32 × 32 tile. What they leave bare is the joint: the first
 * ends at x 15 and its neighbour starts at 16.
 */
const DALLES = [
  [1, 1, 14, 9],
  [16, 1, 15, 13],
  [1, 11, 9, 12],
  [11, 11, 4, 4],
  [11, 16, 20, 7],
  [1, 24, 14, 7],
  [16, 24, 15, 7],
] as const

/**
 * A map, so that a kind named like an object's inherited member, `constructor` for one, finds
 * nothing and gets the noise.
 */
export const TILE_PAINTERS = new Map<string, TilePainter>(
  Object.entries({
    noise: bruit,
    siding(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 225, 22)
      for (let y = 0; y < h; y += 4) {
        rect(ctx, gris(150), 0, y + 3, w, 1)
        rect(ctx, gris(245), 0, y, w, 1)
      }
    },
    brick(ctx, w, h, g) {
      rect(ctx, gris(150), 0, 0, w, h)
      for (let y = 0, rang = 0; y < h; y += 4, rang++) {
        // Odd rows start half a brick outside. The brick at −4 shows 4 pixels on the left, the one
        // at 28 shows 3 on the right: together one brick of 7 across the seam.
        for (let x = rang % 2 ? -4 : 0; x < w; x += 8) {
          const t = 190 + 50 * g()
          rect(ctx, rgba(t, 0.92 * t, 0.88 * t), x + 1, y + 1, 7, 3)
        }
      }
    },
    stone(ctx, w, h, g) {
      rect(ctx, gris(120), 0, 0, w, h)
      for (let y = 0, rang = 0; y < h; y += 6, rang++) {
        // The step is drawn after each stone's tone: 10 to 12 pixels for a stone of 9, hence
        // joints of 1 to 3.
        for (let x = rang % 2 ? -5 : 0; x < w; x += 10 + Math.floor(3 * g())) {
          const t = 170 + 60 * g()
          rect(ctx, gris(t), x + 1, y + 1, 9, 5)
          rect(ctx, gris(t + 20), x + 1, y + 1, 9, 1)
        }
      }
    },
    logs(ctx, w, h, g) {
      for (let y = 0; y < h; y += 8) {
        for (let n = 0; n < 8; n++) {
          // Half a sine wave rounds the log: about 150 at its edges, near 238 in the middle, give
          // or take 10. The dark line below then replaces the eighth row.
          rect(ctx, gris(150 + 90 * Math.sin((n * Math.PI) / 7) + 20 * (g() - 0.5)), 0, y + n, w, 1)
        }
        rect(ctx, gris(70), 0, y + 7, w, 1)
      }
    },
    boards(ctx, w, h, g) {
      for (let x = 0; x < w; x += 4) {
        rect(ctx, gris(180 + 50 * g()), x, 0, 4, h)
        rect(ctx, gris(90), x + 3, 0, 1, h)
      }
      for (let i = 0; i < 30; i++) rect(ctx, noir(0.12), g() * w, g() * h, 1, 3)
    },
    metal(ctx, w, h, g) {
      // A wave is 8 pixels long, so four fit the width and the ridges run on across the seam.
      for (let x = 0; x < w; x++) rect(ctx, gris(170 + 50 * Math.sin((x * Math.PI) / 4)), x, 0, 1, h)
      for (let i = 0; i < 25; i++) {
        rect(ctx, rgba(110, 60, 30, 0.2 + 0.3 * g()), g() * w, g() * h, 2 + 4 * g(), 2 + 6 * g())
      }
    },
    shingles(ctx, w, h, g) {
      rect(ctx, gris(80), 0, 0, w, h)
      for (let y = 0, rang = 0; y < h; y += 4, rang++) {
        for (let x = rang % 2 ? -3 : 0; x < w; x += 6) rect(ctx, gris(150 + 70 * g()), x + 1, y, 5, 3)
      }
    },
    planks(ctx, w, h, g) {
      for (let y = 0; y < h; y += 4) {
        // Drawn before the grain but painted after it, or the grain would cover the joint.
        const joint = Math.floor(g() * w)
        for (let x = 0; x < w; x++) {
          rect(ctx, gris(185 + 30 * (g() - 0.5) + 8 * Math.sin(0.7 * x + y)), x, y, 1, 3)
        }
        rect(ctx, gris(90), 0, y + 3, w, 1)
        rect(ctx, gris(90), joint, y, 1, 3)
      }
    },
    tiles(ctx, w, h, g) {
      for (let j = 0; j < 2; j++) {
        for (let i = 0; i < 2; i++) rect(ctx, gris((i + j) % 2 ? 235 : 70), i * 16, j * 16, 16, 16)
      }
      for (let i = 0; i < 120; i++) rect(ctx, noir(0.12 * g()), g() * w, g() * h, 1, 1)
      for (const k of [0, 16]) rect(ctx, gris(120), 0, k, w, 1)
      for (const k of [0, 16]) rect(ctx, gris(120), k, 0, 1, h)
    },
    carpet(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 200, 25)
      croisillons(ctx, w, h, gris(120))
    },
    concrete(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 200, 30)
      ctx.strokeStyle = gris(130)
      ctx.beginPath()
      ctx.moveTo(g() * w, 0)
      ctx.lineTo(g() * w, h / 2)
      ctx.lineTo(g() * w, h)
      ctx.stroke()
    },
    dirt(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 200, 60)
      for (let i = 0; i < 10; i++) rect(ctx, noir(0.12), g() * w, g() * h, 2 + 4 * g(), 2)
    },
    flagstone(ctx, w, h, g) {
      rect(ctx, gris(110), 0, 0, w, h)
      for (const [x, y, dw, dh] of DALLES) rect(ctx, gris(170 + 60 * g()), x, y, dw, dh)
    },
    wallpaper(ctx, w, h, g) {
      // At 64 high, the panelling takes 23 rows and the paper 41.
      const d = Math.round(0.36 * h)
      const haut = h - d
      moucheter(ctx, w, haut, g, 215, 18)
      for (let x = 0; x < w; x += 8) {
        rect(ctx, gris(185), x + 3, 0, 2, haut)
        for (let y = 2; y < haut; y += 8) {
          rect(ctx, gris(170), x + 1, y, 2, 2)
          rect(ctx, gris(170), x + 5, y + 4, 2, 2)
        }
      }
      rect(ctx, gris(120), 0, haut, w, d)
      for (let x = 0; x < w; x += 16) {
        rect(ctx, gris(150), x + 2, haut + 4, 12, d - 8)
        rect(ctx, gris(95), x + 2, haut + 4, 12, 1)
      }
      // The rails come last, over the panelling's fill: rows 41 and 42, then 62 and 63.
      rect(ctx, gris(80), 0, haut, w, 2)
      rect(ctx, gris(80), 0, h - 2, w, 2)
    },
    plaster(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 215, 16)
      for (let i = 0; i < 5; i++) {
        rect(ctx, rgba(80, 60, 40, 0.05 + 0.1 * g()), g() * w, g() * h, 4 + 8 * g(), 6 + 12 * g())
      }
    },
    wood(ctx, w, h, g) {
      for (let y = 0; y < h; y++) {
        rect(ctx, gris(170 + 25 * Math.sin(0.9 * y + g()) + 15 * (g() - 0.5)), 0, y, w, 1)
      }
    },
    asphalt(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 175, 50)
      // Rows 0 to 8 and 16 to 24 are painted, which makes two dashes a tile with gaps of 7.
      for (let y = 0; y < h; y++) if (y % 16 < 9) rect(ctx, rgba(220, 190, 90), w / 2 - 1, y, 2, 1)
    },
    path(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 205, 60)
      for (let i = 0; i < 40; i++) rect(ctx, noir(0.15), g() * w, g() * h, 1, 2)
      for (let y = 0; y < h; y++) {
        // Each rut wavers by one pixel from row to row: columns 7 to 9 here, and 22 to 24 in the
        // mirrored one.
        rect(ctx, rgba(30, 25, 15, 0.25), 7 + Math.floor(2 * g()), y, 2, 1)
        rect(ctx, rgba(30, 25, 15, 0.25), w - 9 - Math.floor(2 * g()), y, 2, 1)
      }
    },
    ballast: (ctx, w, h, g) => moucheter(ctx, w, h, g, 170, 90),
    water(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 200, 30)
      for (let i = 0; i < 14; i++) rect(ctx, rgba(255, 255, 255, 0.35), g() * w, g() * h, 3 + 4 * g(), 1)
    },
    leaves: (ctx, w, h, g) => moucheter(ctx, w, h, g, 200, 80),
    bark(ctx, w, h, g) {
      for (let x = 0; x < w; x++) rect(ctx, gris(160 + 60 * (g() - 0.5)), x, 0, 1, h)
      for (let i = 0; i < 20; i++) rect(ctx, noir(0.25), g() * w, g() * h, 1, 4 + 6 * g())
    },
    chain(ctx, w, h) {
      // No speckle here: the ground must stay transparent, for the holes between the wires are its
      // alpha.
      ctx.clearRect(0, 0, w, h)
      croisillons(ctx, w, h, '#d0d0d0')
    },
    birch(ctx, w, h, g) {
      moucheter(ctx, w, h, g, 235, 15)
      for (let i = 0; i < 24; i++) rect(ctx, gris(40 + 30 * g()), g() * w, g() * h, 2 + 4 * g(), 1)
    },
  } satisfies Record<string, TilePainter>),
)
