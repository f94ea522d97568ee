// The sect's cross: dead wood crowned with antlers, its sign on a board, stones and cold candles at its foot.

import { type BufferGeometry, CylinderGeometry, type Group, type Texture, TorusGeometry } from 'three'
import { lerp, TAU } from '../../shared/maths'
import { type Generator, rng, uniform } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import { fbm, makeTexture } from '../../world/textures/tex'
import type { Triple } from '../../world/types'
import { decodeAccessoryMesh } from '../sculptures/accessoires'
import { Assembly, around, facingQuad, pin, QUARTER, SIDES, stoneLump, taperBetween } from './formes'
import {
  accColor,
  accRope,
  accStone,
  accTextured,
  accWood,
  grey,
  rustedIron,
  weatheredPlank,
} from './matieres'
import { paintedSign } from './signe'

const CROSSING = 2.25
const SHADE = { y1: 3.2 }
// biome-ignore format: x and y of each
const SIGN_NAILS = [[-0.2, 1.72], [0.2, 1.73], [-0.19, 1.27], [0.2, 1.28]]
// biome-ignore format: where on its beam each grows, how far out and how far up
const TINES = [[0.35, 0.05, 0.25], [0.65, 0.12, 0.22], [1, 0.08, 0.2]]

export function buildCultCross(): Group {
  const cross = new Assembly(800)
  cross.add(boxAt(0.2, 3, 0.18, 0, 1.5), accWood(), { ...SHADE, uv: [1, 3] })
  cross.add(boxAt(1.5, 0.18, 0.16, 0, CROSSING, 0.02), accWood(), { ...SHADE, uv: [2, 1] })
  // Five turns of rope, each tipped 0.3 further than the last, then all turned by 45 degrees so
  // that the lashing runs slantwise over the joint.
  for (let k = 0; k < 5; k++) {
    cross.add(
      loop(0.13, 0.015, 0.3 * k)
        .rotateZ(Math.PI / 4)
        .translate(0, CROSSING, 0),
      accRope(),
      SHADE,
    )
  }
  antlers(cross)
  sign(cross)
  // Only the offerings are random, and the fixed seed puts them in the same place at each build.
  offerings(cross, rng(331))
  return cross.finish('croix de la secte', { r: 0.4 })
}

function loop(radius: number, tube: number, tilt: number): BufferGeometry {
  // A quarter turn lays the ring level around the post; `tilt` tips it from there.
  return new TorusGeometry(radius, tube, 3, 8).rotateX(QUARTER + tilt)
}

function antlers(cross: Assembly): void {
  const sculpted = decodeAccessoryMesh('ramure')
  // Without the sculpted mesh, antlers of plain rods take its place and the function ends, so
  // nails and rope belong to the sculpted pair alone.
  if (!sculpted) {
    cross.addAll(accColor('ramure', '#c8b896', { roughness: 0.6 }), { y1: 3.8 }, ...SIDES.flatMap(rodAntler))
    return
  }
  cross.raw(sculpted, accTextured('final:acc:os-ramure', boneTex, { flatShading: false, roughness: 0.55 }))
  for (const side of SIDES) cross.add(pin('z', 0.008, 0.06, side * 0.03, 2.92, -0.12), rustedIron(), SHADE)
  for (let k = 0; k < 3; k++)
    cross.add(loop(0.11, 0.013, 0.2 * k).translate(0, 2.84 + 0.035 * k, -0.01), accRope(), SHADE)
}

function rodAntler(side: number): BufferGeometry[] {
  // Runs along one beam, from 0.04 beside the post's top at height 3 to 0.38 out at 3.55. `side`
  // mirrors it.
  const along = (t: number): Triple => [side * lerp(0.04, 0.38, t), lerp(3, 3.55, t), -0.05 * t]
  // A tine starts on the beam and leans outwards. The first on the right goes from (0.159, 3.19)
  // to (0.209, 3.44); the last, with t = 1, grows from the beam's tip.
  const tines = TINES.map(([t, out, up]) => {
    const [x, y, z] = along(t)
    return taperBetween([x, y, z], [x + side * out, y + up, z + 0.04], 0.022, 0.012, 5)
  })
  return [taperBetween(along(0), along(1), 0.035, 0.025, 5), ...tines]
}

function sign(cross: Assembly): void {
  // The board is 0.025 thick, so its back touches the post's face at z = -0.09 and its front is at
  // -0.115.
  const board = boxAt(0.5, 0.54, 0.025).rotateZ(0.04).translate(0, 1.5, -0.1025)
  cross.add(board, weatheredPlank(0), { ...SHADE, tint: [0.95, 0.92, 0.88] })
  for (const [x, y] of SIGN_NAILS) cross.add(pin('z', 0.009, 0.012, x, y, -0.118), rustedIron(), SHADE)
  // 1.5 mm before the board, since two faces in one plane would flicker.
  cross.raw(facingQuad(0.49, 0.53).rotateZ(-0.04).translate(0, 1.5, -0.1165), paintedSign())
}

function offerings(cross: Assembly, random: Generator): void {
  for (let k = 0; k < 9; k++) {
    const stone = stoneLump(random, uniform(random, 0.12, 0.2))
    // The first seven stones lie around the foot; the last two are set at 0.23, on top of the
    // heap.
    cross.add(
      stone.translate(...around(TAU * random(), uniform(random, 0.2, 0.5), k < 7 ? 0.08 : 0.23)),
      accStone(),
    )
  }
  for (let k = 0; k < 3; k++) {
    const candle = new CylinderGeometry(0.03, 0.03, uniform(random, 0.08, 0.2), 6)
    // 0.06 is the candle's middle: the shortest begins at 0.02, while the longest goes 4 cm into
    // the ground, so tops are between 0.10 and 0.16.
    cross.add(
      candle.translate(...around(TAU * random(), 0.45, 0.06)),
      accColor('cire', '#d8d0b8', { roughness: 0.5 }),
    )
  }
}

function boneTex(): Texture {
  return makeTexture('os et bois de cerf', 32, () => {
    // Both noises are made once for the texture; the function returned is what runs for each
    // pixel.
    const [clouds, pearls] = [fbm(1521, 8, 3), fbm(1522, 22, 2)]
    // Clouds move the grey around 190, and pearls above 0.72 add 30: clouds of 0.75 give 205, or
    // 235 on a pearl.
    return (u, v) => grey(190 + 60 * (clouds(u, v) - 0.5) + (pearls(u, v) > 0.72 ? 30 : 0))
  })
}
