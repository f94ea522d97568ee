// The terrain seen from above: one pixel a cell, shaded, flooded and ruled with contour lines.
import { hexToRgb } from '../../../shared/colours'
import { clamp, lerp } from '../../../shared/maths'
import { GROUND_KINDS } from '../../../world/map-model'
import type { Terrain } from '../../../world/types'

/**
 * Indexed by the codes held in `terrain.ground`.
 */
const SOLS = GROUND_KINDS.map(sol => hexToRgb(sol.color))
const EAU = [30, 70, 110]

export function terrainHeightAt(terrain: Terrain | undefined, x: number, y: number): number {
  if (!terrain) return 0
  const { step, cols, rows, height } = terrain
  // In cells, not metres. Positions off the map take the height of the nearest edge.
  const u = clamp(x / step, 0, cols - 1)
  const v = clamp(y / step, 0, rows - 1)
  // Stops one short of the last column, so that `i + 1` exists. With 5 columns, u = 4 gives c = 3
  // and a fraction of 1, which is exactly the last height. The grid needs at least two columns and
  // two rows.
  const c = Math.min(Math.floor(u), cols - 2)
  const r = Math.min(Math.floor(v), rows - 2)
  const i = r * cols + c
  return lerp(
    lerp(height[i], height[i + 1], u - c),
    lerp(height[i + cols], height[i + cols + 1], u - c),
    v - r,
  )
}

/** RGBA, (cols − 1) × (rows − 1) pixels. The light comes from the top left. */
export function paintTerrainImage(terrain: Terrain, niveauDEau: number, courbes: boolean) {
  const { step, cols, rows, height, ground } = terrain
  // Filled with 255 for the alpha channel; the loop writes only red, green and blue.
  const pixels = new Uint8ClampedArray((cols - 1) * (rows - 1) * 4).fill(255)
  for (let r = 0; r < rows - 1; r++) {
    for (let c = 0; c < cols - 1; c++) {
      const i = r * cols + c
      const h00 = height[i]
      const h10 = height[i + 1]
      const h01 = height[i + cols]
      const h11 = height[i + cols + 1]
      const sx = (h10 + h11 - h00 - h01) / (2 * step)
      const sy = (h01 + h11 - h00 - h10) / (2 * step)
      const ombre = clamp(1 + (-0.7 * sx - 0.7 * sy) * 0.9, 0.45, 1.5)
      const fond = niveauDEau - (h00 + h10 + h01 + h11) / 4
      // The slightest flooding tints by 0.35, a depth of 1 m by 0.5. At 0.85 the tint stops, so
      // the bottom still shows through.
      const noye = fond > 0 ? clamp(fond / 2, 0.35, 0.85) : 0
      const trait = courbes ? courbe(h00, h10, h01) : 1
      // Cells run one fewer to the row than heights, so `i` can't serve here.
      const cellule = r * (cols - 1) + c
      const sol = SOLS[ground[cellule]] ?? SOLS[0]
      for (let k = 0; k < 3; k++) pixels[cellule * 4 + k] = lerp(sol[k] * ombre, EAU[k], noye) * trait
    }
  }
  return pixels
}

/** A line every metre, a darker one every five. */
function courbe(h00: number, h10: number, h01: number): number {
  const palier = Math.floor(h00)
  if (Math.floor(h10) === palier && Math.floor(h01) === palier) return 1
  // The highest corner names the line crossed: from 4.8 to 5.1 it is the 5 m line, drawn darker;
  // from 3.9 to 4.1 it is an ordinary one.
  return Math.floor(Math.max(h00, h10, h01)) % 5 === 0 ? 0.55 : 0.78
}
