// The floors of the interiors, one texture a kind, and the relief of the flagstones.

import type { Texture } from 'three'
import { rng } from '../../shared/random'
import { fbm, makeTexture, type PainterFactory } from '../../world/textures/tex'
import type { FloorKind } from '../manoir/style'
import { BLACK, greyRgb, parseHexColor as hex, lerpRgb as mix } from './couleurs'
import { bumpMapOf } from './relief'

/** Metres of floor that one tile of the texture covers. */
export const FLOOR_UV_SCALE: Readonly<Record<FloorKind, number>> = {
  parquet: 1.6,
  marbre: 1.6,
  dalles: 2.4,
  moquette: 1.8,
  cuisine: 0.8,
  ciment: 1.2,
  planches: 2,
  terre: 3,
}

/** Joints between the flagstones, in texels; 64 closes the last row and column. */
const FLAG_ROWS = [0, 18, 38, 52, 64]
/**
 * Measured in the row's own shifted frame, not in x. With four rows of three stones, `row` runs
 * from 0 to 3 and `column` from 0 to 2.
 */
const FLAG_COLUMNS = [0, 22, 40, 64]

/**
 * Holds functions, not textures, so loading the module paints no floor.
 */
export const FLOOR_TEXTURES: Readonly<Record<FloorKind, () => Texture>> = {
  parquet: floor('parquet', 64, herringbone),
  marbre: floor('marbre', 64, marbleTiles),
  dalles: floor('dalles', 64, flagstones),
  moquette: floor('moquette', 64, carpet),
  cuisine: floor('cuisine', 32, kitchenTiles),
  ciment: floor('ciment', 64, cementTiles),
  planches: floor('planches', 32, boards),
  terre: floor('terre', 32, earth),
}

/**
 * Takes its joints from `flagstoneAt` and the same two tables as the colours, so the grooves fall
 * on the painted joints.
 */
export function flagstoneBumpMap(): Texture {
  return bumpMapOf(
    makeTexture('relief:dalles', 64, () => {
      const A = fbm(3123, 6, 3)
      return (u, v, x, y) => {
        const { l } = flagstoneAt(x, y)
        const e = Math.min(...FLAG_COLUMNS.map(c => Math.abs(l - c)), ...FLAG_ROWS.map(r => Math.abs(y - r)))
        // With e the distance to the nearest joint, the joint itself is 0.05, one texel away 0.7,
        // two 0.9 and three or more 1, before the noise roughens the stone.
        return greyRgb(e < 1 ? 0.05 : Math.min(1, 0.5 + 0.2 * e) * (0.8 + 0.3 * A(u, v)))
      }
    }),
  )
}

/** One brightness for each plank or stone. */
export function factorTable(seed: number, count: number, least: number, range: number): number[] {
  const g = rng(seed)
  // With draws from 0 to 1, a least of 0.75 and a range of 0.4 give factors from 0.75 to 1.15.
  return Array.from({ length: count }, () => least + range * g())
}

type Texel = ReturnType<PainterFactory>

function floor(kind: FloorKind, size: number, painter: PainterFactory): () => Texture {
  return () => makeTexture(`sol:${kind}`, size, painter)
}

function herringbone(): Texel {
  const A = fbm(3101, 4, 3)
  const B = fbm(3102, 32, 2)
  const planks = factorTable(3103, 64, 0.75, 0.4)
  const seam = [16, 10, 6]
  return (u, v, x, y) => {
    // Blocks of 8 by 8 texels alternate between two diagonals. The 64 keeps x - y positive and, as
    // a multiple of 16, leaves the seams in place. Texel (3, 2) lies in a block that doesn't rise:
    // along is 65, across is 5 and plank is 8 + 17 = 25, on no seam.
    const rising = ((x >> 3) + (y >> 3)) % 2 === 1
    const along = rising ? x + y : x - y + 64
    const across = rising ? x - y + 64 : x + y
    const plank = (along >> 3) + (rising ? 0 : 17)
    // Noise sampled at a fifth of the pace along one axis is drawn out into streaks; swapping the
    // axes turns the grain from block to block.
    const grain = rising ? B(0.2 * u, v) : B(0.2 * v, u)
    let c = mix(hex('#3a2414'), hex('#7a5030'), (0.5 * A(u, v) + 0.5 * grain) * planks[plank % 64])
    if (across % 8 === 0) c = mix(c, seam, 0.75)
    return along % 16 === 0 ? mix(c, seam, 0.6) : c
  }
}

function marbleTiles(): Texel {
  const A = fbm(3111, 3, 4)
  const B = fbm(3112, 6, 3)
  return (u, v, x, y) => {
    const dark = ((x >> 5) + (y >> 5)) % 2 === 1
    let c = dark ? mix(hex('#141416'), hex('#2c2a2c'), B(u, v)) : mix(hex('#bcb8ae'), hex('#dedad0'), B(u, v))
    // Veins run where the sine crosses zero, about a twentieth of its cycle; the noise in its
    // phase bends them.
    if (Math.abs(Math.sin(18 * (u + 0.6 * v) + 9 * A(u, v))) < 0.08) {
      c = dark ? mix(c, hex('#7a7670'), 0.5) : mix(c, hex('#7a746a'), 0.45)
    }
    return x % 32 === 0 || y % 32 === 0 ? mix(c, [40, 38, 36], 0.6) : c
  }
}

/** Each row of stones is shifted against the last: `l` is the column in the row's own frame. */
function flagstoneAt(x: number, y: number): { row: number; column: number; l: number } {
  const row = FLAG_ROWS.findLastIndex(edge => edge <= y)
  // The shift wraps at 64, so a stone cut by the tile's edge goes on at the other side. At (50,
  // 40) the row is 2 and l is 76 % 64 = 12, hence column 0.
  const l = (x + 13 * row) % 64
  return { row, column: FLAG_COLUMNS.findLastIndex(edge => edge <= l), l }
}

function flagstones(): Texel {
  const A = fbm(3121, 5, 4)
  const stones = factorTable(3122, 30, 0.8, 0.35)
  return (u, v, x, y) => {
    const { row, column, l } = flagstoneAt(x, y)
    // The largest index is 5 * 3 + 2 = 17, and a step of 5 for three columns keeps two stones from
    // sharing an entry.
    const c = mix(hex('#4e4a44'), hex('#7e786e'), A(u, v) * stones[(5 * row + column) % 30])
    return FLAG_COLUMNS.includes(l) || FLAG_ROWS.includes(y) ? mix(c, [26, 24, 22], 0.7) : c
  }
}

function carpet(): Texel {
  const A = fbm(3131, 8, 3)
  return (u, v, x, y) => {
    const diamond = Math.abs((x % 32) - 16) + Math.abs((y % 32) - 16)
    let c = mix(hex('#4a1010'), hex('#6a1a16'), A(u, v))
    if (diamond > 13 && diamond < 15) c = mix(c, hex('#a0782a'), 0.7)
    else if (diamond < 5) c = mix(c, hex('#8a6a24'), 0.6)
    else if (diamond < 7) c = mix(c, hex('#1a2a3a'), 0.6)
    return (x + y) % 4 === 0 ? mix(c, BLACK, 0.08) : c
  }
}

function kitchenTiles(): Texel {
  const A = fbm(3141, 6, 3)
  const speck = rng(3142)
  return (u, v, x, y) => {
    const red = ((x >> 4) + (y >> 4)) % 2 === 1
    let c = red ? mix(hex('#8a4a2a'), hex('#a8603a'), A(u, v)) : mix(hex('#b8ae96'), hex('#d2c8b0'), A(u, v))
    if (x % 16 === 0 || y % 16 === 0) c = [70, 66, 60]
    // Draws once per texel, joints included, so the specks follow the order of painting and not
    // the position.
    return speck() < 0.006 ? mix(c, [40, 30, 24], 0.6) : c
  }
}

function cementTiles(): Texel {
  const A = fbm(3151, 6, 2)
  const green = hex('#2a4a3a')
  return (u, v, x, y) => {
    const a = (x % 32) - 16
    const b = (y % 32) - 16
    const radius = Math.sqrt(a * a + b * b)
    let c = mix(hex('#c8b890'), hex('#d8caa4'), A(u, v))
    // Eight petals: the edge swings between radius 6 and 10. On an axis the cosine term is 1, so a
    // = 9, b = 0 lies inside.
    if (radius < 6 + 4 * Math.abs(Math.cos(4 * Math.atan2(b, a)))) c = mix(c, hex('#7a3a20'), 0.8)
    if (radius < 3) c = green
    if (Math.abs(a) + Math.abs(b) > 26) c = mix(c, green, 0.7)
    return x % 32 === 0 || y % 32 === 0 ? mix(c, [60, 56, 50], 0.6) : c
  }
}

function boards(): Texel {
  const A = fbm(3161, 2, 3)
  const B = fbm(3162, 24, 2)
  return (u, v, _x, y) => {
    const c = mix(hex('#4a3424'), hex('#7a5a3c'), 0.6 * A(0.3 * u, v) + 0.5 * B(0.1 * u, v))
    return y % 8 === 0 ? mix(c, [20, 14, 10], 0.7) : c
  }
}

function earth(): Texel {
  const A = fbm(3171, 6, 4)
  return (u, v) => mix(hex('#2a2018'), hex('#4a3a2a'), A(u, v))
}
