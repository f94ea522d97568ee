// The small picture that a gun or an item wears: named regions, painted pixel by pixel from one seeded generator.
// The order of the painting fixes the grain, so the same thing always looks the same.

import type { CanvasTexture } from 'three'
import { type Context2D, canvas2d } from './canvas'
import { clamp } from './maths'
import { type Generator, lcg } from './random'
import type { PartMap } from './shapes'
import { canvasTexture } from './texture'

/** x, y, width, height in pixels. */
export type Region = readonly [number, number, number, number]
export type Regions = Readonly<Record<string, Region>>
/**
 * `u` and `v` run from 0 on the first pixel to 1 on the last; `px` and `py` count pixels inside
 * the region. Returns red, green and blue from 0 to 255; `paint` clamps what goes beyond.
 */
type RegionPainter = (u: number, v: number, px: number, py: number) => readonly [number, number, number]

/**
 * All regions share one canvas and one generator. `paint` replaces the pixels of a region, so it
 * comes before `draw`, `outline` and `screw`, which add on top; `uv` then finds the same pixels on
 * the finished texture.
 */
export class RegionAtlas {
  readonly W: number
  readonly H: number
  readonly canvas: HTMLCanvasElement
  readonly g: Context2D
  readonly r: Generator

  constructor(
    size: number | readonly [number, number],
    readonly regions: Regions,
    seed = 0,
  ) {
    ;[this.W, this.H] = typeof size === 'number' ? [size, size] : size
    const { canvas, ctx } = canvas2d(this.W, this.H)
    this.canvas = canvas
    this.g = ctx
    this.r = lcg(seed)
  }

  rect(name: string): Region {
    // Looks at own keys only, so a name such as `toString` is refused like any other unknown one.
    const region = Object.hasOwn(this.regions, name) ? this.regions[name] : null
    if (!region) throw new Error(`atlas : région ${name} inconnue`)
    return region
  }

  /** 0 and 1 hit the middles of the first and the last pixel. */
  uv([x, y, w, h]: Region, u: number, v: number): [number, number] {
    // v is turned over because canvas rows count downwards. With x 10, w 5 and W 100, u runs from
    // 0.105 to 0.145: staying on pixel middles keeps neighbouring regions out.
    return [(x + 0.5 + u * (w - 1)) / this.W, 1 - (y + 0.5 + v * (h - 1)) / this.H]
  }

  paint(name: string, colour: RegionPainter, noise = 0): void {
    const [x, y, w, h] = this.rect(name)
    const image = this.g.createImageData(w, h)
    for (let py = 0; py < h; py++) {
      for (let px = 0; px < w; px++) {
        // The `max` gives 0 instead of 0 / 0 in a region one pixel wide or high.
        const c = colour(px / Math.max(1, w - 1), py / Math.max(1, h - 1), px, py)
        // One draw serves all three channels, so grain changes brightness evenly: 0.75 with noise
        // 10 adds 5. Without noise the generator stands still, and adding some here shifts the
        // grain of everything painted later.
        const grain = noise > 0 ? (this.r() - 0.5) * 2 * noise : 0
        const at = (py * w + px) * 4
        for (let k = 0; k < 3; k++) image.data[at + k] = clamp(c[k] + grain, 0, 255)
        image.data[at + 3] = 255
      }
    }
    this.g.putImageData(image, x, y)
  }

  /** Draws inside a region; the two functions take its fractions to pixels. */
  draw(
    name: string,
    painter: (
      ctx: Context2D,
      x: (u: number) => number,
      y: (v: number) => number,
      w: number,
      h: number,
    ) => void,
  ): void {
    const [x, y, w, h] = this.rect(name)
    const ctx = this.g
    // Clips only ever shrink, so without `restore` the next region would be cut down to its
    // overlap with this one.
    ctx.save()
    ctx.beginPath()
    ctx.rect(x, y, w, h)
    ctx.clip()
    painter(
      ctx,
      u => x + 0.5 + u * (w - 1),
      v => y + 0.5 + v * (h - 1),
      w,
      h,
    )
    ctx.restore()
  }

  /**
   * `polygon` is in the units that `map` takes; `width` is in pixels.
   */
  outline(
    name: string,
    map: PartMap,
    polygon: readonly (readonly number[])[],
    colour: string,
    width = 1,
  ): void {
    this.draw(name, (ctx, x, y) => {
      ctx.strokeStyle = colour
      ctx.lineWidth = width
      ctx.beginPath()
      polygon.forEach(([px, py], i) => {
        if (i) ctx.lineTo(x(map.u(px)), y(map.v(py)))
        else ctx.moveTo(x(map.u(px)), y(map.v(py)))
      })
      ctx.closePath()
      ctx.stroke()
    })
  }

  screw(
    name: string,
    map: PartMap,
    x: number,
    y: number,
    radius: number,
    fill: string,
    dark: string,
    slot = true,
  ): void {
    this.draw(name, (ctx, toX, toY) => {
      const [cx, cy] = [toX(map.u(x)), toY(map.v(y))]
      // The larger dark disc goes first and leaves a rim of 0.7 pixel around the fill. `radius` is
      // in pixels, unlike `x` and `y`.
      for (const [r, colour] of [
        [radius + 0.7, dark],
        [radius, fill],
      ] as const) {
        ctx.fillStyle = colour
        ctx.beginPath()
        ctx.arc(cx, cy, r, 0, 2 * Math.PI)
        ctx.fill()
      }
      if (!slot) return
      ctx.fillStyle = dark
      ctx.fillRect(cx - radius, cy - 0.5, 2 * radius, 1)
    })
  }

  texture(): CanvasTexture {
    return canvasTexture(this.canvas, { filter: 'pixels' })
  }
}
