// Light and shade painted into skin and cloth: the hollows and bulges of the body underneath, and what hangs
// over it. The game's own light is coarse; this is what gives a person volume at forty pixels.
import type { Context2D } from '../../shared/canvas'
import { fract, lerp } from '../../shared/maths'
import type { PartKind, Rect, SegmentPaintInfo } from '../types'
import { repaint, rowToT } from './brush'
import { bodyRelief, RELIEF_GAINS, skinRelief } from './relief'

const LIMB_GAIN = 1.2

/**
 * What the relief leaves out on bare trunks and feet: position along the part and away from its middle line,
 * how far it reaches along and across, how light or dark it is. Each lies on both sides.
 */
const ANATOMY: Partial<Record<PartKind, readonly (readonly [number, number, number, number, number])[]>> = {
  torso: [
    // Breastbone, under the chest muscles, ribs, navel, the line down the belly.
    [0.62, 0, 0.14, 0.012, -0.14],
    [0.52, 0.1, 0.03, 0.06, -0.16],
    [0.66, 0.1, 0.07, 0.05, 0.1],
    [0.54, 0.115, 0.012, 0.012, -0.35],
    [0.4, 0.13, 0.03, 0.04, -0.07],
    [0.3, 0, 0.2, 0.01, -0.1],
    [0.06, 0, 0.02, 0.012, -0.5],
    // Collarbones; spine and shoulder blades.
    [0.93, 0.08, 0.02, 0.06, 0.14],
    [0.88, 0.07, 0.02, 0.06, -0.12],
    [0.45, 0.5, 0.4, 0.014, -0.2],
    [0.6, 0.4, 0.03, 0.05, -0.12],
    [0.74, 0.4, 0.08, 0.05, 0.08],
  ],
  foot: [
    // Ankle bones, sinews, toenails.
    [0.12, 0.2, 0.05, 0.04, 0.14],
    [0.62, 0.05, 0.14, 0.012, 0.1],
    [0.97, 0.1, 0.025, 0.03, 0.16],
  ],
}
const MARKS = new Map(
  Object.entries(ANATOMY).map(([key, rows]) => [
    key,
    rows.map(([at, aside, along, across, light]) => ({ at, aside, along, across, light })),
  ]),
)
const NO_MARKS: never[] = []
/** Between the toes, from the big one outwards: fractions of the way round from the middle of the instep. */
const TOES = [-0.085, 0, 0.075, 0.135]

function betweenToes(t: number, u: number): boolean {
  return t > 0.85 && t < 0.97 && TOES.some(toe => Math.abs(u - 0.5 - toe) < 0.008)
}

function anatomy(key: PartKind, t: number, u: number): number {
  let v = 0
  const off = Math.abs(u - 0.5)
  for (const { at, aside, along, across, light } of MARKS.get(key) ?? NO_MARKS) {
    const d = ((t - at) / along) ** 2 + ((off - aside) / across) ** 2
    if (d < 6) v += light * Math.exp(-d)
  }
  if (key === 'foot' && betweenToes(t, u)) v -= 0.6
  return v
}

/** How deep shadow and how bright light can get, and the colour that shadow leans to. */
const SKIN = { dark: 0.5, bright: 0.3, lean: [0.14, 0, -0.04] }
const CLOTH = { dark: 0.45, bright: 0.35, lean: [-0.04, 0, 0.08] }

/** The light of one band. The relief is softer than the texels: it is looked up on a coarser lattice. */
interface Lattice {
  key: PartKind
  sex: number
  skin: boolean
  gain: number
  /** Texels across the band, and from one knot to the next. */
  w: number
  step: number
  columns: number
}

let _knots = new Float32Array(0)

/** `strength` is the sheet's shading of skin or clothes; only the band's rectangle is touched. */
export function shadeBand(
  ctx: Context2D,
  info: SegmentPaintInfo,
  rect: Rect,
  strength: number,
  sex: number,
  skin: boolean,
): void {
  const { key, region } = info
  const { w, h } = rect
  if (strength <= 0 || h < 1) return
  const gain = strength * (key in RELIEF_GAINS ? RELIEF_GAINS[key as keyof typeof RELIEF_GAINS] : LIMB_GAIN)
  const step = Math.max(1, Math.round(region.w / 64))
  const columns = Math.ceil(w / step) + 1
  const lattice = { key, sex, skin, gain, w, step, columns }

  // The knots are counted from the top of the region, so that all bands of a part share them.
  const top = rect.y - region.y
  const first = Math.floor(top / step)
  const rows = Math.ceil((top + h) / step) - first + 1
  if (_knots.length < rows * columns) _knots = new Float32Array(2 * rows * columns)
  for (let j = 0; j < rows; j++) lightKnots(lattice, j, rowToT(info, (first + j) * step))
  repaint(ctx, rect, rgba => {
    for (let r = 0; r < h; r++) shadeRow(lattice, (top + r + 0.5) / step - first, rgba, r)
  })
}

function lightKnots({ key, sex, skin, gain, w, step, columns }: Lattice, row: number, t: number): void {
  const { dark, bright } = skin ? SKIN : CLOTH
  for (let i = 0; i < columns; i++) {
    const u = (i * step) / w
    const relief = skin ? skinRelief(key, sex, t, u) + anatomy(key, t, u) : bodyRelief(key, sex, t, u)
    const v = (relief - 1) * gain
    _knots[row * columns + i] = v < 0 ? -dark * Math.tanh(-v / dark) : bright * Math.tanh(v / bright)
  }
}

/** Row `r` of the band's texels lies at `y` among the rows of knots. */
function shadeRow({ skin, w, step, columns }: Lattice, y: number, rgba: Uint8ClampedArray, r: number): void {
  const { lean } = skin ? SKIN : CLOTH
  const j = Math.floor(y) * columns
  const fy = fract(y)
  for (let c = 0; c < w; c++) {
    const x = (c + 0.5) / step
    const i = j + Math.floor(x)
    const above = lerp(_knots[i], _knots[i + 1], fract(x))
    const below = lerp(_knots[i + columns], _knots[i + columns + 1], fract(x))
    const v = lerp(above, below, fy)
    const shadow = v < 0 ? -v : 0
    const at = 4 * (r * w + c)
    for (let k = 0; k < 3; k++) rgba[at + k] *= 1 + v + lean[k] * shadow
  }
}
