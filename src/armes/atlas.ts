// The small picture that a gun wears: named regions, painted pixel by pixel from one seeded generator.
// The order of the painting fixes the grain, so the same gun always looks the same.

import { type CanvasTexture, MeshPhongMaterial } from 'three'
import { type Context2D, canvas2d } from '../shared/canvas'
import { hexToRgb } from '../shared/colours'
import { clamp, lerp } from '../shared/maths'
import { type Generator, lcg } from '../shared/random'
import type { PartMap } from '../shared/shapes'
import { canvasTexture } from '../shared/texture'
import type { Triple } from './types'

/** x, y, width, height in pixels. */
export type Region = readonly [number, number, number, number]
/** Channels of 0 to 255; sums and products may leave that range until they are painted. */
export type Colour = Triple
/** A pixel's colour: by its place in the region as fractions, and in pixels. */
export type Painter = (u: number, v: number, px: number, py: number) => Colour

export function times([r, g, b]: Colour, k: number): Colour {
  return [r * k, g * k, b * k]
}

export function mix(a: Colour, b: Colour, t: number): Colour {
  return [lerp(a[0], b[0], t), lerp(a[1], b[1], t), lerp(a[2], b[2], t)]
}

export class GunAtlas {
  readonly canvas: HTMLCanvasElement
  private readonly ctx: Context2D
  private readonly random: Generator

  constructor(
    readonly size: number,
    seed: number,
    private readonly regions: Readonly<Record<string, Region>>,
  ) {
    const { canvas, ctx } = canvas2d(size, size)
    this.canvas = canvas
    this.ctx = ctx
    this.random = lcg(seed)
  }

  rect(name: string): Region {
    const region = Object.hasOwn(this.regions, name) ? this.regions[name] : null
    if (!region) throw new Error(`atlas : région ${name} inconnue`)
    return region
  }

  /** 0 and 1 hit the middles of the first and the last pixel. */
  uv([x, y, w, h]: Region, u: number, v: number): [number, number] {
    return [(x + 0.5 + u * (w - 1)) / this.size, 1 - (y + 0.5 + v * (h - 1)) / this.size]
  }

  paint(name: string, colour: Painter, noise = 0): void {
    const [x, y, w, h] = this.rect(name)
    const image = this.ctx.createImageData(w, h)
    for (let py = 0; py < h; py++) {
      for (let px = 0; px < w; px++) {
        const c = colour(px / Math.max(1, w - 1), py / Math.max(1, h - 1), px, py)
        const grain = noise > 0 ? (this.random() - 0.5) * 2 * noise : 0
        const at = (py * w + px) * 4
        for (let k = 0; k < 3; k++) image.data[at + k] = clamp(c[k] + grain, 0, 255)
        image.data[at + 3] = 255
      }
    }
    this.ctx.putImageData(image, x, y)
  }

  /** Draws inside a region; the two functions take its fractions to pixels. */
  draw(
    name: string,
    painter: (ctx: Context2D, x: (u: number) => number, y: (v: number) => number) => void,
  ): void {
    const [x, y, w, h] = this.rect(name)
    const { ctx } = this
    ctx.save()
    ctx.beginPath()
    ctx.rect(x, y, w, h)
    ctx.clip()
    painter(
      ctx,
      u => x + 0.5 + u * (w - 1),
      v => y + 0.5 + v * (h - 1),
    )
    ctx.restore()
  }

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

  material(): MeshPhongMaterial {
    return new MeshPhongMaterial({
      map: this.texture(),
      flatShading: true,
      specular: '#20242c',
      shininess: 28,
    })
  }
}

// ------------------------------------------------------------------------------------------- wood and metal

const WOOD = {
  dark: hexToRgb('#341a0b'),
  mid: hexToRgb('#55301a'),
  light: hexToRgb('#7a4626'),
  oil: hexToRgb('#1f0e06'),
}

export { WOOD }

/** Grain that runs along u; `k` packs it closer, `s` is another plank. */
export function grain(u: number, v: number, k = 1, s = 0): Colour {
  const { sin, PI } = Math
  const g = sin(2 * PI * (15 * k * v + 0.7 * sin(2.6 * u + s) + 0.12 * sin(13 * u + 3 * v + s)))
  const wave = sin(2 * PI * (2.3 * k * v + 0.45 * sin(1.7 * u + 1.3 * s) + 0.37 * s))
  const a = 0.52 + 0.2 * wave + 0.1 * g + 0.05 * sin(47 * u + 5 * v + s)
  return mix(WOOD.dark, WOOD.light, clamp(Math.round(a * 6) / 6, 0, 1))
}

/** Diamonds cut for a better hold. */
export function checkering(px: number, py: number, a: Colour, b: Colour): Colour {
  return (px + py) % 3 === 0 || (px - py + 300) % 3 === 0 ? b : a
}

/** Growth rings of a sawn end. */
export function rings(u: number, v: number): Colour {
  return mix(WOOD.dark, WOOD.mid, 0.5 + 0.5 * Math.sin(40 * Math.hypot(u - 0.5, v - 0.7)))
}

/** The muzzle: a hole, its bright crown, the barrel around. */
export function muzzle(hole: number, crown: number, dark: Colour, bright: Colour, around: Colour): Painter {
  return (u, v) => {
    const d = Math.hypot(u - 0.5, v - 0.5)
    return d < hole ? dark : d < crown ? bright : around
  }
}

/** Row `row` of a barrel lies higher: light from above runs along the first ones. */
export function polished(steel: Colour, bands: readonly (readonly [last: number, k: number])[]): Painter {
  return (_u, _v, _px, py) => times(steel, bands.find(([last]) => py <= last)?.[1] ?? 1)
}
