// A pillow in its cotton case, piped, and trimmed with a frill for the best bed.

import type { BufferGeometry } from 'three'
import type { FurnitureBuilder } from '../meubles/assemblage'
import { cottonTexture, ruffleTexture } from './etoffes'
import { pillowShape, polylineTube, ruffleStrip } from './formes'
import { textileMaterial } from './matieres'
import { addTextilePart } from './ombrage'

/** Its bottom rests at (x, y, z). */
export function addPillow(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  w: number,
  d: number,
  h: number,
  { hex = '#e0d8c8', seed = 1, lace = false, rx = 0, ry = 0, dent = 0.28 } = {},
): void {
  const { top, bottom, seam } = pillowShape(w, d, h, { seed, dent })
  // Changes the geometry in place, turning it about its own origin before moving it. Shading is
  // baked afterwards, so the ramp's heights count from y.
  const placed = (geo: BufferGeometry) => geo.rotateX(rx).rotateY(ry).translate(x, y, z)
  const cotton = textileMaterial(`taie:${hex}`, cottonTexture(hex), { roughness: 0.9 })
  const ramp = { y0: y - 0.2, y1: y + h }
  // This y1 replaces the ramp's. With h = 0.15, a point at y + h gets (0.35 / 0.65) ** 0.8 = 0.61
  // of the way from 0.75 to 1, about 0.9.
  for (const half of [top, bottom])
    addTextilePart(b, placed(half), cotton, { ...ramp, y1: y + h + 0.3, dark: 0.75, uvBox: 3 })
  addTextilePart(b, placed(polylineTube(seam, 0.005, 4, true)), cotton, { ...ramp, dark: 0.7 })
  if (!lace) return
  const frill = textileMaterial('volant', ruffleTexture(), { alphaTest: 0.5, roughness: 0.9 })
  // Coming last, the frill leaves the shading seeds of the halves and piping alone: each follows
  // from the number of parts before it.
  addTextilePart(b, placed(ruffleStrip(seam, 0.05, 0.01)), frill, {
    ...ramp,
    dark: 0.8,
    normals: 'smooth',
    two: true,
  })
}
