// The antlers and the small skull that crown the ritual place's poles, gates, banners and seat.

import { type BufferGeometry, CylinderGeometry } from 'three'
import type { Generator } from '../../shared/random'
import { jitter, lump, QUARTER, SIDES, shifted, times } from '../bric/kit'
import { ritualBeam } from './chantier'

// biome-ignore format: a path
const BEAM = [[0.04, 0, 0], [0.2, 0.12, 0.06], [0.34, 0.3, 0.14], [0.42, 0.5, 0.12], [0.46, 0.68, 0.02], [0.44, 0.82, -0.08]]
// biome-ignore format: the beam's point, and the way from there
const TINES = [[1, 0, 0.16, -0.2], [2, 0.03, 0.2, -0.18], [3, 0.06, 0.22, -0.12], [4, 0.04, 0.18, -0.1], [3, 0.1, 0.08, 0.06]]

export function antlerPair(scale: number, R: Generator): BufferGeometry[] {
  return SIDES.flatMap(side => {
    const points = BEAM.map(([x, y, z], k) => [side * x * (k ? 1 + jitter(R, 0.1) : 1), y, z])
    const beam = times(5, k => ritualBeam(points[k], points[k + 1], 0.04 - 0.005 * k, 0.035 - 0.005 * k))
    const tines = TINES.map(([k, dx, dy, dz]) =>
      ritualBeam(points[k], shifted(points[k], side * dx, dy * (0.8 + 0.4 * R()), dz), 0.022, 0.008),
    )
    return [...beam, ...tines].map(tube => tube.scale(scale, scale, scale))
  })
}

/** The cranium and the muzzle; it looks along −z. */
export function smallSkull(scale: number): BufferGeometry[] {
  return [
    lump(0.1).scale(0.95, 0.8, 1).translate(0, 0.08, 0.03),
    new CylinderGeometry(0.035, 0.07, 0.24, 5).rotateX(QUARTER - 0.25).translate(0, 0.05, -0.14),
  ].map(piece => piece.scale(scale, scale, scale))
}
