// Light and shade painted into skin and cloth: the hollows and bulges of the body underneath, and what hangs
// over it. The game's own light is coarse; this is what gives a person volume at forty pixels.
import type { Context2D } from '../shared/canvas'
import { repaint, rowToT } from './brush'
import { bodyRelief, RELIEF_GAINS, skinRelief } from './relief'
import type { Rect, SegmentPaintInfo } from './types'

const LIMB_GAIN = 1.2

/** How deep shadow and how bright light can get, and the colour that shadow leans to. */
const SKIN = { dark: 0.5, bright: 0.3, lean: [0.14, 0, -0.04] }
const CLOTH = { dark: 0.45, bright: 0.35, lean: [-0.04, 0, 0.08] }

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
  const { dark, bright, lean } = skin ? SKIN : CLOTH
  const relief = skin ? skinRelief : bodyRelief

  // The relief is softer than the texels: it is looked up on a lattice that all bands of a part share.
  const step = Math.max(1, Math.round(region.w / 64))
  const columns = Math.ceil(w / step) + 1
  const first = Math.floor((rect.y - region.y) / step)
  const rows = Math.ceil((rect.y - region.y + h) / step) - first + 1
  const lattice = new Float32Array(rows * columns)
  for (let j = 0; j < rows; j++) {
    const t = rowToT(info, (first + j) * step)
    for (let i = 0; i < columns; i++) {
      const v = (relief(key, sex, t, (i * step) / w) - 1) * gain
      lattice[j * columns + i] = v < 0 ? -dark * Math.tanh(-v / dark) : bright * Math.tanh(v / bright)
    }
  }

  repaint(ctx, rect, rgba => {
    for (let r = 0; r < h; r++) {
      const y = (rect.y - region.y + r + 0.5) / step - first
      const j = Math.floor(y) * columns
      const fy = y - Math.floor(y)
      for (let c = 0; c < w; c++) {
        const x = (c + 0.5) / step
        const i = j + Math.floor(x)
        const fx = x - Math.floor(x)
        const above = lattice[i] + (lattice[i + 1] - lattice[i]) * fx
        const below = lattice[i + columns] + (lattice[i + columns + 1] - lattice[i + columns]) * fx
        const v = above + (below - above) * fy
        const shadow = v < 0 ? -v : 0
        const at = 4 * (r * w + c)
        for (let k = 0; k < 3; k++) rgba[at + k] *= 1 + v + lean[k] * shadow
      }
    }
  })
}
