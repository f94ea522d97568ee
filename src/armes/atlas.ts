// The guns' atlas, and their paint rules for wood and metal.

import { MeshPhongMaterial } from 'three'
import { RegionAtlas, type Regions } from '../shared/atlas'
import { hexToRgb } from '../shared/colours'
import { clamp, lerp } from '../shared/maths'
import type { Triple } from './types'

export type { Region } from '../shared/atlas'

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

export class GunAtlas extends RegionAtlas {
  constructor(
    readonly size: number,
    seed: number,
    regions: Regions,
  ) {
    super(size, regions, seed)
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
