// The words stencilled on crates, drums and mailboxes: one atlas of worn paint, and the labels that show it.

import { type BufferGeometry, CylinderGeometry, PlaneGeometry, type Texture } from 'three'
import { type Context2D, canvas2d } from '../../../shared/canvas'
import { lerp } from '../../../shared/maths'
import { rng } from '../../../shared/random'
import { canvasTexture } from '../../../shared/texture'
import { fbm } from '../../../world/textures/tex'
import { remapUv } from './formes'

const [RED, BLACK, WHITE, YELLOW, CHALK] = ['#7a1610', '#1a1814', '#e4e0d0', '#e0b020', '#ece8dc']
const [WIDTH, HEIGHT, BAND] = [256, 512, 21]

/** Each word's ink, in the order of the atlas. */
// biome-ignore format: a table
const STENCIL_WORDS = {
  FRAGILE: RED, 'THIS SIDE UP': BLACK, 'ELK HOLLOW': BLACK, 'HANDLE WITH CARE': RED, 'KEEP DRY': BLACK,
  'No 14': BLACK, XXX: BLACK, 'CORN WHISKEY': BLACK, 'ELK HOLLOW DIST. CO.': BLACK, 'LOT 1891': BLACK,
  'NAILS 50 LBS': BLACK, 'SALT PORK': BLACK,
  DIESEL: WHITE, KEROSENE: WHITE, FLAMMABLE: YELLOW, WATER: WHITE, FUEL: WHITE, 'U.S.': WHITE,
  PIKE: CHALK, HARLAN: CHALK, MOSS: CHALK, CRANE: CHALK, 'R.F.D. 2': CHALK, 'No 7': CHALK,
}

export type StencilWord = keyof typeof STENCIL_WORDS

interface StencilRow {
  u1: number
  v0: number
  v1: number
  aspect: number
}

let _atlas: { tex: Texture; rows: StencilRow[]; index: Map<string, number> } | undefined

export function stencilAtlas() {
  if (_atlas) return _atlas
  const { canvas, ctx } = canvas2d(WIDTH, HEIGHT)
  ctx.textBaseline = 'middle'
  const rows = Object.entries(STENCIL_WORDS).map(([word, ink], row) => paintWord(ctx, word, ink, row))
  flake(ctx)
  const index = new Map(Object.keys(STENCIL_WORDS).map((word, row) => [word, row]))
  _atlas = { tex: canvasTexture(canvas, { filter: 'pixels', name: 'pochoirs' }), rows, index }
  return _atlas
}

/** It faces +z. */
export function stencilDecal(word: StencilWord, height: number, maxWidth = Infinity): BufferGeometry {
  const row = rowOf(word)
  const h = Math.min(height, maxWidth / row.aspect)
  return showing(row, new PlaneGeometry(h * row.aspect, h))
}

/** Round the −z side of a cylinder. */
export function stencilOnCylinder(
  word: StencilWord,
  maxHeight: number,
  radius: number,
  maxAngle: number,
): BufferGeometry {
  const row = rowOf(word)
  const h = Math.min(maxHeight, (radius * maxAngle) / row.aspect)
  const [r, angle] = [radius + 0.003, (h * row.aspect) / radius]
  return showing(row, new CylinderGeometry(r, r, h, 10, 1, true, Math.PI - angle / 2, angle))
}

function rowOf(word: StencilWord): StencilRow {
  const { rows, index } = stencilAtlas()
  return rows[index.get(word)!]
}

function showing({ u1, v0, v1 }: StencilRow, geometry: BufferGeometry): BufferGeometry {
  return remapUv(geometry, (u, v) => [u * u1, lerp(v0, v1, v)])
}

function paintWord(ctx: Context2D, word: string, ink: string, row: number): StencilRow {
  for (let size = 18; size >= 9; size--) {
    ctx.font = `bold ${size}px monospace`
    if (ctx.measureText(word).width <= 248) break
  }
  const used = Math.ceil(ctx.measureText(word).width) + 6
  ctx.fillStyle = ink
  ctx.fillText(word, 3, BAND * row + 11.5)
  return {
    u1: used / WIDTH,
    v0: 1 - ((row + 1) * BAND) / HEIGHT,
    v1: 1 - (row * BAND) / HEIGHT,
    aspect: used / BAND,
  }
}

/** One texel of paint in ten is gone, and whole patches of it. */
function flake(ctx: Context2D): void {
  const [R, patches] = [rng(2401), fbm(2402, 8, 3)]
  const image = ctx.getImageData(0, 0, WIDTH, HEIGHT)
  const loss = (i: number) =>
    0.1 + Math.max(0, patches((i % WIDTH) / WIDTH, Math.floor(i / WIDTH) / HEIGHT) - 0.55) * 2.4
  for (let i = 0; i < WIDTH * HEIGHT; i++)
    image.data[4 * i + 3] = image.data[4 * i + 3] > 90 && R() > loss(i) ? 255 : 0
  ctx.putImageData(image, 0, 0)
}
