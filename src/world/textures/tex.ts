// The kit in which every texture of the world is painted: a painter gives the colour of one pixel, seeds fix its
// noises, and a key names the result for the life of the page.

import { type CanvasTexture, Color, type ColorRepresentation } from 'three'
import { canvas2d } from '../../shared/canvas'
import { hexToRgb } from '../../shared/colours'
import { rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { keepPicture, restorePicture } from './kept-pictures'
import { type PainterJob, queuePainterJob } from './painter'

/** Red, green, blue on 0..255, neither whole nor in range by need. */
export type Rgb = [number, number, number]
export type Rgba = [number, number, number, number]

/** Colour of the pixel in column x and row y (row 0 at the top); u and v are its place in 0..1. */
export type Painter = (u: number, v: number, x: number, y: number) => Rgb | Rgba
/** Called afresh whenever pixels are computed, to prepare noises and lists of shapes. */
export type PainterFactory = () => Painter

export interface TextureOptions {
  repeat?: boolean
  alpha?: boolean
  w?: number
  h?: number
  /** The same picture as a job for the graphics card. */
  gpu?: () => PainterJob | null | undefined
}

const _textures = new Map<string, CanvasTexture>()

/** The texture of that key; the first call decides its size, options and pixels. */
export function makeTexture(
  key: string,
  size: number,
  factory: PainterFactory,
  options: TextureOptions = {},
): CanvasTexture {
  const connue = _textures.get(key)
  if (connue) return connue

  const { repeat = true, alpha = false, w = size, h = size, gpu } = options
  const { canvas, ctx } = canvas2d(w, h)
  const peindre = (image: ImageData) => {
    const painter = factory()
    for (let y = 0, k = 0; y < h; y++) {
      for (let x = 0; x < w; x++, k += 4) poser(image.data, k, painter(x / w, y / h, x, y), alpha)
    }
    return image
  }
  const reference = () => peindre(ctx.createImageData(w, h))
  const temoin = (points: readonly (readonly [number, number])[]) => {
    const painter = factory()
    const octets = new Uint8ClampedArray(points.length * 4)
    for (const [i, [x, y]] of points.entries()) poser(octets, i * 4, painter(x / w, y / h, x, y), alpha)
    return octets
  }

  const texture = canvasTexture(canvas, { name: key, repeat })

  if (
    !restorePicture(key, ctx) &&
    (!gpu || !queuePainterJob(key, canvas, texture, w, h, gpu, reference, temoin))
  ) {
    const image = reference()
    ctx.putImageData(image, 0, 0)
    keepPicture(key, image)
  }
  _textures.set(key, texture)
  return texture
}

/** Clamped bytes round halves to the even neighbour, and store 0 for what is no number. */
function poser(octets: Uint8ClampedArray, k: number, couleur: Rgb | Rgba, alpha: boolean): void {
  octets[k] = couleur[0]
  octets[k + 1] = couleur[1]
  octets[k + 2] = couleur[2]
  octets[k + 3] = alpha ? (couleur[3] ?? 255) : 255
}

export type Noise = (x: number, y: number) => number

/** Smoothed value noise that repeats after `period` in both directions. */
export function noise2(seed: number, period: number): Noise {
  const g = rng(seed)
  const grid = new Float64Array(period * period)
  for (let i = 0; i < grid.length; i++) grid[i] = g()
  return (x, y) => {
    const i = Math.floor(x)
    const j = Math.floor(y)
    const fx = x - i
    const fy = y - j
    const sx = fx * fx * (3 - 2 * fx)
    const sy = fy * fy * (3 - 2 * fy)
    const i0 = enrouler(i, period)
    const i1 = i0 + 1 === period ? 0 : i0 + 1
    const j0 = enrouler(j, period) * period
    const j1 = j0 + period === grid.length ? 0 : j0 + period
    return (
      (grid[j0 + i0]! * (1 - sx) + grid[j0 + i1]! * sx) * (1 - sy) +
      (grid[j1 + i0]! * (1 - sx) + grid[j1 + i1]! * sx) * sy
    )
  }
}

function enrouler(i: number, period: number): number {
  const r = (i | 0) % period
  return r < 0 ? r + period : r
}

/** Octaves of `noise2` summed; tiles over u and v in 0..1. */
export function fbm(seed: number, base = 4, octaves = 4): Noise {
  const noises: Noise[] = []
  let total = 0
  for (let k = 0; k < octaves; k++) {
    noises.push(noise2(seed + 101 * k, base * 2 ** k))
    total += 0.5 ** (k + 1)
  }
  return (u, v) => {
    let sum = 0
    let weight = 0.5
    let f = base
    for (const noise of noises) {
      sum += noise(u * f, v * f) * weight
      weight /= 2
      f *= 2
    }
    return sum / total
  }
}

/** A number in [0, 1) for a pair of whole numbers. */
export function cellHash(x: number, z: number): number {
  let n = (x * 374761393 + z * 668265263) | 0
  n ^= 1540483477
  n = Math.imul(n ^ (n >>> 13), 1274126177)
  return ((n ^ (n >>> 16)) >>> 0) / 4294967296
}

/** Between two colours, neither rounded nor clamped. */
export function mixTones(a: readonly number[], b: readonly number[], t: number): Rgb {
  return [a[0]! + (b[0]! - a[0]!) * t, a[1]! + (b[1]! - a[1]!) * t, a[2]! + (b[2]! - a[2]!) * t]
}

/** A colour as GLSL text, on 0..255. */
export function glslColor(colour: string | readonly number[]): string {
  const [r, g, b] = typeof colour === 'string' ? hexToRgb(colour) : colour
  return `vec3(${r!.toFixed(1)}, ${g!.toFixed(1)}, ${b!.toFixed(1)})`
}

/** A weathered tone: mixed towards another one by `amount`, then darkened or lightened by the factor `k`. */
export function shadedColor(
  colour: ColorRepresentation,
  k: number,
  towards: ColorRepresentation | null = null,
  amount = 0,
): Color {
  const shaded = new Color(colour)
  if (towards !== null) shaded.lerp(new Color(towards), amount)
  return shaded.multiplyScalar(k)
}
