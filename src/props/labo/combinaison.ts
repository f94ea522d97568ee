// A yellow hazmat suit on its hanger, in the three segments that it swings in. It faces +z.

import { BoxGeometry, type BufferGeometry } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { shadeFlap } from '../../effects/air/rabats'
import { rng } from '../../shared/random'
import { displaceVertices } from '../final'
import { ring, SIDES } from '../vehicules/formes'
import type { Cuboid } from '../vehicules/kit'

const [YELLOW, DARK, WIRE, VISOR] = ['#e8c61a', '#1b1b1d', '#55595c', '#151a1e']

/** `taper` narrows it towards its foot. */
type Piece = [...Cuboid, crease: number, colour?: string, taper?: number]

/**
 * Calls the piece for each side, so that a factor of `s` on x mirrors it.
 */
const pair = (piece: (side: number) => Piece) => SIDES.map(piece)

/**
 * Each segment hangs from its own origin at the top, so y goes down to about −height. Any segment
 * but 0 and 1 gets the legs and boots.
 */
function piecesOf(segment: number, height: number): Piece[] {
  if (segment === 0)
    return [
      [0.42, 0.02, 0.02, 0, -0.03, 0, 0, WIRE], // hanger
      [0.46, 0.5, 0.11, 0, -0.29, 0, 0.014, YELLOW, -0.15], // jacket
      [0.24, 0.3, 0.16, 0, -0.2, 0.12, 0.02], // hood
      [0.15, 0.1, 0.02, 0, -0.16, 0.205, 0.004, VISOR],
      ...pair(s => [0.11, 0.42, 0.1, 0.27 * s, -0.27, 0.01, 0.016]), // sleeves
    ]
  if (segment === 1)
    return [
      [0.42, height, 0.1, 0, -height / 2, 0, 0.016, YELLOW, 0.06],
      ...pair(s => [0.1, 0.22, 0.09, 0.27 * s, -0.11, 0, 0.016]),
      ...pair(s => [0.09, 0.15, 0.06, 0.27 * s, -0.29, -0.01, 0.01, DARK]), // gloves
    ]
  return [
    ...pair(s => [0.18, height - 0.12, 0.1, 0.1 * s, -(height - 0.12) / 2, 0, 0.018]),
    ...pair(s => [0.15, 0.17, 0.2, 0.1 * s, 0.08 - height, -0.04, 0.008, DARK]), // boots
  ]
}

export function hangingSuitGeometry(segment: number, height: number, seed: number): BufferGeometry {
  const random = rng(31 * seed + segment)
  const pieces: BufferGeometry[] = []
  if (segment === 0) {
    const hook = ring(0.035, 0.006, 3, 6, 1.4 * Math.PI).rotateZ(-0.2)
    pieces.push(shadeFlap(hook.translate(0, 0.03, 0), WIRE))
  }
  for (const [w, h, d, x, y, z, crease, colour = YELLOW, taper = 0] of piecesOf(segment, height)) {
    const creased = displaceVertices(new BoxGeometry(w, h, d, 2, 4, 1), v => {
      // 0 at the piece's foot and 1 at its top, which holds only while the box is still centred on
      // the origin; the translation must come after. The jacket's taper of −0.15 widens its foot
      // by 1.15, from 0.46 to 0.529 m.
      const up = v.y / h + 0.5
      // The sine lies within ±1 and the random part within ±0.5, so a crease of 0.016 moves a
      // vertex by up to 24 mm in depth.
      const fold = (Math.sin(11 * up + seed + segment) + random() - 0.5) * crease
      v.set(v.x * (1 - taper * (1 - up)) + 0.6 * fold, v.y, v.z + fold)
    })
    pieces.push(shadeFlap(creased.translate(x, y, z), colour, { dark: 0.7, seed: seed + pieces.length }))
  }
  // Merging needs the same attributes on every piece, so `uv` is dropped from all of them, the
  // hook included.
  return mergeGeometries(pieces.map(piece => piece.deleteAttribute('uv')))
}
