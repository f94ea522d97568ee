// The workshop's board of bark masks, each on its peg. The one in the middle is still wet.

import { BufferAttribute, BufferGeometry, type Group, type MeshStandardMaterial } from 'three'
import { MASK_SCULPTS } from '../../characters/data/mask-sculpts'
import { sculptTexture } from '../../characters/paint/mask-paint'
import { writePixels } from '../../shared/canvas'
import { finalMaterial } from '../final'
import { canvasTexture } from '../manoir-tex'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
  texturedFurnitureMaterial,
} from '../meubles/kit'

/** Edge of a carving's picture. */
const EDGE = 256
const BOARD = { w: 2.6, h: 1.3, bottom: 1.15 }
/** Carving, place of its eyes, and size. The first is the wet one. */
// biome-ignore format: a table
const MASKS: [sculpt: number, x: number, y: number, size: number][] = [
  [1, 0, 1.85, 1.4], [0, -0.58, 1.98, 1.1], [2, 0.58, 1.98, 1.1], [4, -1.02, 1.7, 1], [5, 1.02, 1.7, 1],
]
const WET = [1, 0.3, 0.24] as const
/** Where it drips down the board: x, top and length. */
const DRIPS = [
  [-0.1, 1.4, 0.2],
  [0.02, 1.36, 0.12],
  [0.11, 1.42, 0.25],
]

export function buildMaskBoard(): Group {
  const b = furnitureBuilder(9100, 2.4)
  const { w, h, bottom } = BOARD
  for (let k = 0; k < 4; k++) b.box(w, h / 4 - 0.01, 0.03, 0, bottom + (k * h) / 4, -0.03, M.oak())
  for (const [k, [sculpt, x, y, size]] of MASKS.entries()) {
    b.beam([x, y + 0.12 * size, 0], [x, y + 0.14 * size, -0.12], 0.012, M.iron())
    b.add(maskGeometry(sculpt, size).translate(x, y, -0.07), barkMaterial(sculpt), {
      dark: 0.9,
      tint: k ? [1, 1, 1] : WET,
    })
  }
  drips(b)
  return finishFurniture(b, 'masques sur leurs patères', { wall: true })
}

function drips(b: FurnitureBuilder): void {
  for (const [x, top, length] of DRIPS) b.box(0.022, length, 0.008, x, top - length, -0.05, M.blood())
}

/** Its eyes at the origin, looking to the room. */
function maskGeometry(sculpt: number, size: number): BufferGeometry {
  const { v, uv, tri, feat } = MASK_SCULPTS[sculpt]
  const geo = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(Float32Array.from(v), 3))
    .setAttribute(
      'uv',
      new BufferAttribute(
        Float32Array.from(uv, (c, i) => (i % 2 ? 1 - c : c)),
        2,
      ),
    )
    .setIndex([...Array.from(tri)])
  return geo.translate(0, -feat.eyeL[1], 0).scale(size, size, size).rotateY(Math.PI)
}

function barkMaterial(sculpt: number): MeshStandardMaterial {
  return finalMaterial(`final:meuble:bois-masque:${sculpt}`, () => {
    const map = canvasTexture(`masque:${sculpt}`, EDGE, EDGE, ctx => {
      const image = ctx.createImageData(EDGE, EDGE)
      image.data.set(sculptTexture(sculpt))
      writePixels(ctx, image, 0, 0)
    })
    return texturedFurnitureMaterial(map, { roughness: 0.8 })
  })
}
