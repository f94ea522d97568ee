// Candlelight: the brass chandelier, the chain that goes on from it to the ceiling, and the candelabrum on its stand.

import {
  type BufferGeometry,
  type Group,
  type Matrix4,
  OctahedronGeometry,
  TorusGeometry,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import type { Profile } from '../../shared/shapes'
import { ceilingOver } from '../../world/indoors/rooms'
import type { ChainInfo, MapItem, MapWorld } from '../../world/types'
import { bakeVertexShade, mergeByMaterial } from '../final'
import {
  addCandelabrum,
  addCandle,
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { hoop, QUARTER, times } from '../meubles/solides'
import { addTurned } from './kit'

const CHAIN_LINK_PITCH = 0.08
/**
 * Also the index at which `chaineLustre` goes on, so that the quarter turns keep alternating
 * across the join.
 */
const OWN_LINKS = 6
// biome-ignore format: profiles
const PROFILES = {
  stem: [[0.02, 0], [0.08, 0.05], [0.05, 0.25], [0.03, 0.5], [0.06, 0.56]],
  stand: [[0.18, 0], [0.18, 0.04], [0.05, 0.1], [0.03, 1.3], [0.06, 1.35], [0.02, 1.4]],
} satisfies Record<string, Profile>

export function buildChandelier(variant: number): Group {
  const b = furnitureBuilder(8300 + variant)
  // Centres run from 3.85 to 4.25, and the next would be 3.85 + 6 * 0.08 = 4.33, the `chaine.y`
  // given below. Change the start, pitch or count and that figure must follow.
  for (let k = 0; k < OWN_LINKS; k++)
    b.add(chainLinkGeometry(k, 3.85 + CHAIN_LINK_PITCH * k), M.iron(), { y0: 3.3, y1: 5.1 })
  addTurned(b, PROFILES.stem, 10, [0, 3.3, 0], M.brass(), { y0: 3, y1: 3.9 })
  tier(b, 0.75, 3.35, 12)
  tier(b, 0.45, 3.65, 8)
  return finishFurniture(b, 'lustre', {
    flat: true,
    light: { y: 3.5, color: '#ffc070', power: variant ? 3.2 : 2.2, kind: 'bougie', prio: 3 },
    chaine: { y: 4.33, k: OWN_LINKS },
  })
}

export function buildCandelabrumStand(): Group {
  const b = furnitureBuilder(8350)
  // The profile is 1.4 tall, which is where the candelabrum is set down.
  addTurned(b, PROFILES.stand, 10, [0, 0, 0], M.iron())
  addCandelabrum(b, 0, 1.4, 0, 1.5)
  return finishFurniture(b, 'candélabre', {
    r: 0.2,
    light: { y: 1.95, color: '#ffb060', power: 1, kind: 'bougie' },
  })
}

/** Adds the links that a chandelier lacks to reach the ceiling of its room. */
export function chaineLustre(world: MapWorld, item: MapItem, chaine: ChainInfo, placement: Matrix4): void {
  const ceiling = ceilingOver(world, item) - 0.17
  // Only the hanging point goes through the placement. The links are then built upright in world
  // coordinates, so the chain stays vertical however the chandelier is turned.
  const { x, y, z } = new Vector3(0, chaine.y, 0).applyMatrix4(placement)
  // Rounding down leaves a gap rather than piercing the ceiling: with `ceiling` at 5 and y at
  // 4.33, 0.65 / 0.08 gives 8 links. Less than one pitch of room gives none.
  const links = times(Math.floor((ceiling - 0.02 - y) / CHAIN_LINK_PITCH), seed => {
    const link = chainLinkGeometry(chaine.k + seed, y + CHAIN_LINK_PITCH * seed).translate(x, 0, z)
    return { geo: bakeVertexShade(link, { y0: y - 3, y1: ceiling, dark: 0.6, seed }), mat: M.iron() }
  })
  // Iterates over a copy, since adding a mesh to another parent would take it out of `children`
  // during the loop.
  for (const mesh of [...mergeByMaterial(links, 'chaîne du lustre').children]) {
    mesh.userData.noPick = true
    world.add(mesh, item, false)
  }
}

/**
 * Odd links get a quarter turn, as in a real chain. The result is centred on x = z = 0, and the
 * caller moves it sideways if needed.
 */
function chainLinkGeometry(k: number, y: number): BufferGeometry {
  return new TorusGeometry(0.03, 0.007, 3, 6).rotateY((k % 2) * QUARTER).translate(0, y, 0)
}

function tier(b: FurnitureBuilder, radius: number, y: number, arms: number): void {
  b.add(hoop(radius, 0.02, 4, 24, [0, y, 0]), M.brass())
  for (let i = 0; i < arms; i++) {
    const [x, z] = [radius * Math.cos((TAU * i) / arms), radius * Math.sin((TAU * i) / arms)]
    // Arms of both tiers spring from the same point at 3.45, so those of the lower ring (3.35)
    // slope down and those of the upper (3.65) climb.
    b.beam([0, 3.45, 0], [x, y, z], 0.008, M.brass())
    b.cyl(0.03, 0.02, 0.025, 6, x, y, z, M.brass())
    // The last argument is false for i = 3 and 8, so two candles of twelve differ, and one of
    // eight.
    addCandle(b, x, y + 0.02, z, 0.12, 0.013, i % 5 !== 3)
    b.add(
      new OctahedronGeometry(0.025).scale(0.6, 1.4, 0.6).translate(1.02 * x, y - 0.05, 1.02 * z),
      M.glass(),
    )
  }
}
