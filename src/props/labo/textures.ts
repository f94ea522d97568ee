// The camp's small pictures: screens, labels, dials, a lamp's reflector, oil, worn paint, tent canvas.

import type { Texture } from 'three'
import { type Context2D, canvas2d, fillDisc, fillRect } from '../../shared/canvas'
import { hexToRgb } from '../../shared/colours'
import { mod } from '../../shared/maths'
import { type Generator, hashStr, rng } from '../../shared/random'
import { canvasTexture as textureOf } from '../../shared/texture'
import { fbm, mixTones } from '../../world/textures/tex'
import { type CanvasPainter, canvasTexture } from '../manoir-tex/cache'
import { range } from '../vehicules/formes'
import { fitFont, write } from '../vehicules/textures'

const RUST = [104, 52, 24]
const BARE_METAL = [148, 146, 138]
const TILE = 64
// biome-ignore format: u, v, radius
const OIL_BLOBS = [[0.32, 0.55, 0.26], [0.62, 0.42, 0.2], [0.8, 0.7, 0.1], [0.15, 0.3, 0.09]]

const _tiles = new Map<string, Texture>()

/** The key is all that counts: the first call fixes size and picture. */
export function cachedCanvasTexture(key: string, w: number, h: number, painter: CanvasPainter): Texture {
  return canvasTexture(`labo:${key}`, w, h, painter)
}

/** Repeats, with mipmaps. */
function tile(key: string, painter: (ctx: Context2D) => void): Texture {
  let texture = _tiles.get(key)
  if (!texture) {
    const { canvas, ctx } = canvas2d(TILE, TILE)
    painter(ctx)
    _tiles.set(key, (texture = textureOf(canvas, { repeat: true, name: `labo:${key}` })))
  }
  return texture
}

/** Row by row; opaque unless `pixel` gives an alpha. */
function paintPixels(ctx: Context2D, pixel: (x: number, y: number) => number[]): void {
  const { width, height } = ctx.canvas
  const image = ctx.createImageData(width, height)
  for (let i = 0; i < width * height; i++) {
    const [r, g, b, a = 255] = pixel(i % width, Math.floor(i / width))
    image.data.set([r, g, b, a], 4 * i)
  }
  ctx.putImageData(image, 0, 0)
}

export function screenTexture(index: number): Texture {
  return cachedCanvasTexture(`écran:${index}`, 32, 24, ctx => {
    const random = rng(91 + index)
    const kind = index % 3
    fillRect(ctx, ['#0a1a2c', '#0c1e14', '#151520'][kind], 0, 0, 32, 24)
    if (kind === 1) {
      ctx.strokeStyle = '#3cf07a'
      ctx.beginPath()
      for (const x of range(32)) ctx.lineTo(x, 12 + 5 * Math.sin(0.5 * x + index) * random())
      ctx.stroke()
    } else {
      for (const line of range(7)) {
        const ink = random() < 0.3 ? '#ff8a3a' : kind ? '#a0a8ff' : '#5ad0ff'
        fillRect(ctx, ink, 2 + Math.floor(4 * random()), 2 + 3 * line, Math.floor(22 * random()) + 4, 1)
      }
    }
    fillRect(ctx, '#ffffff33', 0, 0, 32, 2)
  })
}

export function keyboardTexture(): Texture {
  return cachedCanvasTexture('clavier', 32, 12, ctx => {
    fillRect(ctx, '#060606', 0, 0, 32, 12)
    for (let x = 1; x < 31; x += 3) fillRect(ctx, '#2a2c30', x, 1, 1, 1)
    for (const row of [1, 2, 3, 4])
      for (let x = row % 2; x < 31; x += 2) fillRect(ctx, '#3a3c40', x, 1 + 2 * row, 1, 1)
    fillRect(ctx, '#3a3c40', 10, 11, 12, 1)
    fillRect(ctx, '#c01818', 16, 7, 1, 1)
  })
}

export function labelTexture(text: string, w = 48, h = 12): Texture {
  return cachedCanvasTexture(`étiquette:${text}`, w, h, ctx => {
    fillRect(ctx, '#e8e6dc', 0, 0, w, h)
    fitFont(ctx, text, w - 4, h - 3, 'monospace')
    ctx.textBaseline = 'middle'
    write(ctx, '#141414', text, w / 2, h / 2 + 1)
  })
}

/** `value` turns the needle, in radians. */
export function dialTexture(value: number): Texture {
  return cachedCanvasTexture(`cadran:${value}`, 16, 16, ctx => {
    const dot = (colour: string, radius: number, angle: number) =>
      fillRect(
        ctx,
        colour,
        8 + Math.round(radius * Math.cos(angle)),
        8 + Math.round(radius * Math.sin(angle)),
        1,
        1,
      )
    fillRect(ctx, '#101010', 0, 0, 16, 16)
    fillDisc(ctx, '#e8e4d8', 8, 8, 7)
    for (const tick of range(7)) dot('#111', 5.5, Math.PI * (0.8 + 0.233 * tick))
    fillRect(ctx, '#c01818', 9, 6, 2, 1)
    fillRect(ctx, '#c01818', 11, 5, 1, 1)
    for (const k of range(5)) dot('#d01a1a', k, value - 1.1)
  })
}

export function projectorGlassTexture(): Texture {
  return cachedCanvasTexture('verre-projecteur', 32, 24, ctx =>
    paintPixels(ctx, (x, y) => {
      const [u, v] = [(x - 15.5) / 16, (y - 11.5) / 12]
      const facet = Math.floor((Math.atan2(v, u) + Math.PI) / (Math.PI / 6)) % 2
      const bulb = Math.abs(v) < 0.12 && Math.abs(u) < 0.62
      const light = bulb ? 255 : 255 - 120 * Math.hypot(0.9 * u, v) - 14 * facet
      return [light + 4, light, light - 18]
    }),
  )
}

export function oilTexture(): Texture {
  return cachedCanvasTexture('huile', 64, 48, ctx => {
    const [edge, sheen, random] = [fbm(5151, 4, 4), fbm(5153, 8, 3), rng(5155)]
    const drops = range(9).map(() => [0.1 + 0.8 * random(), 0.1 + 0.8 * random(), 0.02 + 0.03 * random()])
    const blobs = [...OIL_BLOBS, ...drops]
    paintPixels(ctx, (x, y) => {
      const [u, v] = [x / 64, y / 48]
      const spread = 0.75 + 0.5 * edge(u, v)
      const wet = blobs.some(
        ([cu, cv, radius]) => Math.hypot(u - cu, 0.75 * (v - cv)) < 0.95 * radius * spread,
      )
      const grey = 10 + 16 * sheen(u, v)
      return [grey + 6, grey + 3, grey, wet ? 255 : 0]
    })
  })
}

/** Paint that rusts from below, the more with `amount`. */
export function labWearTexture(name: string, colour: string, amount = 0.2): Texture {
  return tile(`use:${name}`, ctx => {
    const seed = hashStr(name)
    const [fading, corrosion, random] = [fbm((seed % 900) + 7, 4, 4), fbm((seed % 900) + 31, 3, 4), rng(seed)]
    const fresh = hexToRgb(colour)
    paintPixels(ctx, (x, y) => {
      const faded = fading(x / TILE, y / TILE)
      const light = 0.82 + 0.4 * (faded - 0.5) + 0.05 * (random() - 0.5)
      const eaten = corrosion(x / TILE, y / TILE) + (0.08 * amount * y) / TILE - (1 - 0.55 * amount)
      const paint = fresh.map(c => c * light)
      const rust = RUST.map(c => c * (0.8 + 0.4 * faded))
      return eaten > 0 ? mixTones(paint, rust, Math.min(1, eaten / 0.08)) : paint
    })
    scuff(ctx, random, amount)
  })
}

function scuff(ctx: Context2D, random: Generator, amount: number): void {
  const dab = (tone: number[], opacity: number, x: number, y: number, w = 1) =>
    fillRect(ctx, `rgba(${tone},${opacity})`, mod(Math.floor(x), TILE), mod(Math.floor(y), TILE), w, 1)
  for (let scratch = 0; scratch < 9; scratch++) {
    const [x, y, angle] = [TILE * random(), TILE * random(), Math.PI * random()]
    const [length, opacity] = [4 + 12 * random(), 0.25 + 0.25 * random()]
    for (let k = 0; k < length; k++)
      dab(BARE_METAL, opacity, x + k * Math.cos(angle), y + 0.5 * k * Math.sin(angle))
  }
  for (let speck = 0; speck < 24; speck++) {
    const [x, y] = [TILE * random(), TILE * random()]
    dab(BARE_METAL, 0.3 + 0.35 * random(), x, y, random() < 0.3 ? 2 : 1)
  }
  for (let run = 0; run < Math.round(10 * amount); run++) {
    const [x, y, length] = [TILE * random(), TILE * random(), 3 + 10 * random()]
    for (let k = 0; k < length; k++) dab(RUST, 0.45, x, y + k)
  }
}

/** Grey weave with a stitched seam down one side, and the marks of old drips. */
export function tentCanvasTexture(): Texture {
  return tile('toile', ctx => {
    const [random, blotches] = [rng(4242), fbm(4243, 4, 3)]
    paintPixels(ctx, (x, y) => {
      let grey =
        198 + (blotches(x / TILE, y / TILE) - 0.5) * 40 + ((x + y) % 2 ? 4 : -4) + (random() - 0.5) * 8
      if (x < 5) grey -= 14
      if ((x === 1 || x === 4) && y % 3 !== 2) grey -= 26
      return [grey, grey, 0.98 * grey]
    })
    for (const stain of range(5)) {
      const [x, y, length] = [7 + Math.floor(54 * random()), Math.floor(TILE * random()), 10 + 30 * random()]
      const colour = `rgba(30,28,18,${0.05 + 0.05 * random()})`
      for (let i = 0; i < length; i++)
        fillRect(
          ctx,
          colour,
          x + Math.round(0.6 * Math.sin(0.3 * i + stain)),
          (y + i) % TILE,
          i % 5 ? 1 : 2,
          1,
        )
    }
  })
}
