// What stands on many pieces of furniture: a candle, a candelabrum, a closed book.

import { CylinderGeometry } from 'three'
import { candleFlameGeometry, candleFlameMaterial } from '../../effects/air/flammes'
import { TAU } from '../../shared/maths'
import { type FurnitureBuilder, furnitureLathe, type LatheProfile } from './assemblage'
import { FURNITURE_MATERIALS as M } from './matieres'

// biome-ignore format: a profile
const CANDELABRUM_STEM: LatheProfile = [[0.07, 0], [0.07, 0.015], [0.02, 0.05], [0.015, 0.25], [0.03, 0.27], [0.012, 0.35]]

/** A lit one takes one draw, for its flame's phase. */
export function addCandle(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  h = 0.18,
  r = 0.018,
  lit = true,
): void {
  b.cyl(r, r, h, 6, x, y, z, M.wax(), { dark: 0.85 })
  b.cyl(0.002, 0.002, 0.012, 3, x, y + h, z, M.black())
  if (lit)
    b.add(candleFlameGeometry(x, y + h + 0.004, z, Math.max(0.035, 3.2 * r), b.R()), candleFlameMaterial())
}

/** Five lights: one on the stem, four on arms that leave their wider gap towards +x. */
export function addCandelabrum(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  s = 1,
  lit = true,
): void {
  b.add(furnitureLathe(CANDELABRUM_STEM).scale(s, s, s).translate(x, y, z), M.brass())
  for (let k = 0; k < 5; k++) {
    const reach = k ? 0.12 * s : 0
    const px = x + reach * Math.cos((TAU * k) / 5)
    const py = y + (k ? 0.3 : 0.36) * s
    const pz = z + reach * Math.sin((TAU * k) / 5)
    if (k) b.beam([x, y + 0.24 * s, z], [px, py, pz], 0.008 * s, M.brass())
    b.add(new CylinderGeometry(0.03 * s, 0.018 * s, 0.025 * s, 8).translate(px, py, pz), M.brass())
    addCandle(b, px, py + 0.012 * s, pz, 0.14 * s, 0.014 * s, lit)
  }
}

/** Its spine lies towards its own −x. */
export function addLyingBook(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  ry = 0,
  w = 0.16,
  t = 0.04,
  d = 0.23,
  colour = '#5a1a14',
): void {
  b.box(w, t, d, x, y, z, M.leather(colour), { ry, dark: 0.75 })
  const [px, pz] = [x + 0.006 * Math.cos(ry), z - 0.006 * Math.sin(ry)]
  b.box(w - 0.01, t - 0.012, d - 0.012, px, y + 0.006, pz, M.china(), { ry, dark: 0.9 })
}
