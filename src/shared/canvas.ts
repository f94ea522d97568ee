// Where everything painted gets its canvas: on the page, in a worker, and in Node, where a stand-in
// keeps the pixels that are put into it and records the other calls.

import { TAU } from './maths'

export type AnyCanvas = HTMLCanvasElement | OffscreenCanvas
export type Context2D = CanvasRenderingContext2D

/** A canvas of w × h pixels, empty and transparent. */
export function createCanvas(w: number, h: number): HTMLCanvasElement {
  if (typeof document !== 'undefined') {
    const canvas = document.createElement('canvas')
    canvas.width = w
    canvas.height = h
    return canvas
  }
  if (typeof OffscreenCanvas !== 'undefined') return new OffscreenCanvas(w, h) as unknown as HTMLCanvasElement
  return new RecordingCanvas(w, h) as unknown as HTMLCanvasElement
}

/** Its 2D context, kept in main memory since painters read their pixels back. */
export function context2d(canvas: AnyCanvas): Context2D {
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('canvas : contexte 2D refusé')
  return context as Context2D
}

/** Both at once. */
export function canvas2d(w: number, h: number): { canvas: HTMLCanvasElement; ctx: Context2D } {
  const canvas = createCanvas(w, h)
  return { canvas, ctx: context2d(canvas) }
}

/** A copy of a canvas's pixels, row 0 at the top. */
export function readPixels(canvas: AnyCanvas): ImageData {
  return context2d(canvas).getImageData(0, 0, canvas.width, canvas.height)
}

/**
 * Puts pixels on a canvas and frees them: `image` is empty afterwards. Left to the collector they wait for a
 * full collection, and those who paint many would bring one on every few pictures.
 */
export function writePixels(ctx: Context2D, image: ImageData, x: number, y: number): void {
  ctx.putImageData(image, x, y)
  ;(image.data.buffer as { transfer?(length: number): unknown }).transfer?.(0)
}

export function fillRect(ctx: Context2D, colour: string, x: number, y: number, w: number, h: number): void {
  ctx.fillStyle = colour
  ctx.fillRect(x, y, w, h)
}

export function fillDisc(ctx: Context2D, colour: string, x: number, y: number, radius: number): void {
  ctx.fillStyle = colour
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, TAU)
  ctx.fill()
}

type RecordedCall = [name: string, ...args: unknown[]]

/** Node's stand-in: `putImageData` and `getImageData` work, all else is written down in `calls`. */
class RecordingCanvas {
  readonly calls: RecordedCall[] = []
  private pixels: Uint8ClampedArray
  private context: object | null = null

  constructor(
    private w: number,
    private h: number,
  ) {
    this.pixels = new Uint8ClampedArray(w * h * 4)
  }

  get width() {
    return this.w
  }
  set width(w: number) {
    this.resize(w, this.h)
  }
  get height() {
    return this.h
  }
  set height(h: number) {
    this.resize(this.w, h)
  }

  getContext(kind: string): object | null {
    if (kind !== '2d') return null
    this.context ??= this.makeContext()
    return this.context
  }

  private resize(w: number, h: number) {
    this.w = w
    this.h = h
    this.pixels = new Uint8ClampedArray(w * h * 4)
  }

  private makeContext(): object {
    const own: Record<string, unknown> = {
      canvas: this,
      createImageData: (w: number, h: number) => imageOf(w, h),
      getImageData: (x: number, y: number, w: number, h: number) => {
        const image = imageOf(w, h)
        this.copy(this.pixels, this.w, this.h, x, y, image.data, w, h, 0, 0, w, h)
        return image
      },
      putImageData: (image: ImageData, x: number, y: number) => {
        this.calls.push(['putImageData', image, x, y])
        const { data, width, height } = image
        this.copy(data, width, height, 0, 0, this.pixels, this.w, this.h, x, y, width, height)
      },
      measureText: (text: string) => ({ width: text.length * 6 }),
    }
    return new Proxy(own, {
      get: (target, name) => {
        if (typeof name === 'symbol' || name in target) return target[name as string]
        return (...args: unknown[]) => {
          this.calls.push([name, ...args])
          return { addColorStop() {}, setTransform() {} }
        }
      },
      set: (target, name, value) => {
        this.calls.push([`${String(name)}=`, value])
        target[name as string] = value
        return true
      },
    })
  }

  private copy(
    from: ArrayLike<number>,
    fromW: number,
    fromH: number,
    sx: number,
    sy: number,
    to: Uint8ClampedArray,
    toW: number,
    toH: number,
    dx: number,
    dy: number,
    w: number,
    h: number,
  ) {
    for (let y = 0; y < h; y++) {
      for (let x = 0; x < w; x++) {
        const inside =
          sx + x >= 0 && sy + y >= 0 && sx + x < fromW && sy + y < fromH && dx + x >= 0 && dy + y >= 0
        if (!inside || dx + x >= toW || dy + y >= toH) continue
        const a = ((sy + y) * fromW + sx + x) * 4
        const b = ((dy + y) * toW + dx + x) * 4
        for (let k = 0; k < 4; k++) to[b + k] = from[a + k]!
      }
    }
  }
}

function imageOf(width: number, height: number): ImageData {
  if (typeof ImageData !== 'undefined') return new ImageData(width, height)
  const data = new Uint8ClampedArray(width * height * 4)
  return { width, height, data, colorSpace: 'srgb' } as unknown as ImageData
}
