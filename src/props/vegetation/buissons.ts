// What grows under the trees: bushes, brambles, ferns, tall grass, and the clumps of the ground cover.
import { type BufferGeometry, type Group, PlaneGeometry, Vector3 } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { TAU } from '../../shared/maths'
import { type Generator, hashStr, rng } from '../../shared/random'
import { bakeVertexShade, mergeByMaterial } from '../final'
import type { Part } from '../types'
import { branchStrip, leafCluster, limbBetween, partsOf } from './formes'
import { barkMaterial, grassMaterial, leafCardMaterial, needleMaterial } from './matieres'

/** Pairs are a least value and what a draw may add to it. */
// biome-ignore format: a kind a row
const SHRUBS = {
  buisson: { bark: 'chêne', stems: 6, reach: [0.55, 0.45], lean: 0.6, height: 0.5, radius: 0.03, heart: 0.75, leaves: [0.7, 0.45] },
  ronces: { bark: 'mort', stems: 9, reach: [0.9, 0.7], lean: 0.9, height: 0.35, radius: 0.018, heart: 0.5, leaves: [0.55, 0.35] },
} as const

/**
 * The seed depends on the kind alone, so a kind has a single look. An unknown kind grows as a
 * 'buisson', but from the seed of its own name.
 */
export function buildBush(kind: string): Group {
  const seed = hashStr(`bush:${kind}`)
  const random = rng(seed)
  const grow = () => {
    if (kind === 'hautes herbes') return tallGrass(seed, random)
    if (kind === 'fougères') return ferns(seed, random)
    return shrub(kind === 'ronces' ? kind : 'buisson', seed, random)
  }
  return mergeByMaterial(grow(), `buisson ${kind}`)
}

/**
 * The seeds are fixed, so there is one long and one short clump, the same at each call.
 */
export function buildGrassClump(long: boolean): Group {
  const [width, height] = long ? [0.9, 0.95] : [0.6, 0.42]
  const random = rng(long ? 7 : 8)
  // Upright planes repeat after half a turn, so three of them 60 degrees apart go all the way
  // round. Each strays by up to 0.2 radians.
  const blades = [0, 1, 2].map(k =>
    upright(width, height).rotateY((k * Math.PI) / 3 + (random() - 0.5) * 0.4),
  )
  // The shade ends at the cards' own height, so it runs from 0.35 at the root to full at the tip.
  const geo = bakeVertexShade(mergeGeometries(blades), { y0: 0, y1: height, dark: 0.35, seed: 3, two: true })
  const clump = mergeByMaterial([{ geo, mat: grassMaterial(long) }], long ? 'herbe haute' : 'herbe')
  clump.userData.noPick = true
  return clump
}

/**
 * A plane is made around its centre; raised by half its height it stands on y 0, and later turns
 * pivot on its foot.
 */
function upright(width: number, height: number): BufferGeometry {
  return new PlaneGeometry(width, height).translate(0, height / 2, 0)
}

/**
 * Seven cards share one geometry. The tilt comes before the turn and the shift, so that each card
 * leans about its own foot.
 */
function tallGrass(seed: number, random: Generator): Part[] {
  const blades = Array.from({ length: 7 }, () => {
    // The distance is a plain draw, without a square root, which crowds the cards towards the
    // middle of the tuft.
    const [angle, distance, height] = [random() * TAU, random() * 0.45, 0.9 + random() * 0.6]
    return upright(0.8 + random() * 0.5, height)
      .rotateX((random() - 0.5) * 0.25)
      .rotateY(random() * Math.PI)
      .translate(Math.cos(angle) * distance, 0, Math.sin(angle) * distance)
  })
  const geo = bakeVertexShade(mergeGeometries(blades), { y0: 0, y1: 1.4, dark: 0.35, seed, two: true })
  return [{ geo, mat: grassMaterial(true) }]
}

/**
 * Eleven fronds leave one point 5 cm up. They are 0.57 radians apart and stray by less than 0.4,
 * so they keep their order around the plant and none lies on its neighbour.
 */
function ferns(seed: number, random: Generator): Part[] {
  const fronds = Array.from({ length: 11 }, (_, i) => {
    const [angle, length] = [(i / 11) * TAU + random() * 0.4, 0.9 + random() * 0.6]
    const [width, rise, roll] = [0.42 + random() * 0.15, 0.75 + random() * 0.35, (random() - 0.5) * 0.5]
    const frond = branchStrip(new Vector3(0, 0.05, 0), angle, length, width, 0.55 * length, rise, roll, 4)
    return bakeVertexShade(frond, { y0: 0, y1: 0.9, dark: 0.45, seed: seed + i, two: true })
  })
  return partsOf(fronds, needleMaterial('fougères'))
}

/**
 * Grows the stems first and notes on the way where leaves belong, then hangs one cluster on each
 * anchor. A 'buisson' ends with 7 clusters, 'ronces' with 19.
 */
function shrub(kind: keyof typeof SHRUBS, seed: number, random: Generator): Part[] {
  const shape = SHRUBS[kind]
  const stems: BufferGeometry[] = []
  const anchors: Vector3[] = []
  for (let k = 0; k < shape.stems; k++) {
    const angle = random() * TAU
    // How far the tip is from its base, seen from above: 0.33 to 0.6 m for 'buisson', 0.81 to 1.44
    // m for 'ronces'.
    const reach = (shape.reach[0] + random() * shape.reach[1]) * shape.lean
    const base = new Vector3((random() - 0.5) * 0.2, 0, (random() - 0.5) * 0.2)
    const tip = new Vector3(
      Math.cos(angle) * reach,
      shape.height + random() * 0.5,
      Math.sin(angle) * reach,
    ).add(base)
    stems.push(limbBetween(base, tip, shape.radius, 0.008, seed + k, 4))
    if (kind === 'buisson') {
      // Leaves sit just past the middle of the stem. `lerp` writes into its vector, hence the
      // clone.
      anchors.push(base.clone().lerp(tip, 0.55))
      continue
    }
    // A bramble arches over: from the tip a second, thinner piece runs half a metre on, turned by
    // 0.8 radians, and drops to 0.4 of the tip's height.
    const cane = new Vector3(
      tip.x + Math.cos(angle + 0.8) * 0.5,
      0.4 * tip.y,
      tip.z + Math.sin(angle + 0.8) * 0.5,
    )
    stems.push(limbBetween(tip, cane, 0.012, 0.005, seed + 20 + k, 3))
    anchors.push(tip, cane)
  }
  // One more cluster on the axis fills the middle, which the outward stems leave bare.
  anchors.push(new Vector3(0, shape.heart, 0))
  const leaves = anchors.map(({ x, y, z }, j) => {
    // The offsets keep the seeds apart: stems use 0 to 8, canes 20 to 28, leaves 50 and up.
    const cards = leafCluster(shape.leaves[0] + random() * shape.leaves[1], x, y, z, seed + 50 + j)
    return bakeVertexShade(cards, { y0: 0, y1: 1.2, dark: 0.4, seed: seed + j, two: true })
  })
  return [...partsOf(stems, barkMaterial(shape.bark)), ...partsOf(leaves, leafCardMaterial(kind))]
}
