// A tree as the map asks for it: standing, snapped, fallen, shattered or uprooted. All that falls lies along +z.
import { type BufferGeometry, CircleGeometry, type Group, type Material, Vector3 } from 'three'
import { type Generator, hashStr, rng } from '../../shared/random'
import type { ModelInfo } from '../../world/types'
import { bakeVertexShade, displaceVertices, mergeByMaterial } from '../final'
import type { Part } from '../types'
import { type StandingTree, standingTree } from './debout'
import { treeShape } from './essences'
import {
  geodesicSphere,
  limbBetween,
  partsOf,
  rootFlares,
  splinterRing,
  surfaceNoise,
  taperedTrunk,
  toppleParts,
} from './formes'
import { barkMaterial, brokenWoodMaterial, rootEarthMaterial } from './matieres'

/** A tree that is about to break; `z0` is where its fallen trunk begins. */
interface Breaking extends StandingTree {
  /**
   * Radius at the trunk's foot, from the species table; stumps, splinters, logs and roots are
   * sized in multiples of it.
   */
  rb: number
  /**
   * Every shape adds its own offset to this number, so that stump, splinters and logs do not share
   * one pattern.
   */
  seed: number
  z0: number
  random: Generator
  /**
   * The species' bark, for the wood that a break adds: stump, logs, neck and roots.
   */
  bark: Material
}

/**
 * A state that has no entry here leaves the tree standing. The order of the entries is also the
 * order of BROKEN_STATES.
 */
const BREAKS = new Map<string, { z0: number; parts: (tree: Breaking) => Part[] }>([
  ['cassé', { z0: 0.5, parts: snapped }],
  ['tombé', { z0: 0.5, parts: fallen }],
  ['arraché', { z0: 0.6, parts: uprooted }],
  ['en miettes', { z0: 1.1, parts: shattered }],
])

/** Height of a lying trunk's axis at its butt, by the butt's radius: bark and roots lift it a little. */
const ON_THE_GROUND = 1.2

export const BROKEN_STATES: readonly string[] = [...BREAKS.keys()]

/** The far form is another tree of the species, with far fewer triangles. */
export function buildTree(species: string, state = 'intact', variant = 0, far = false): Group {
  // The state and the variant are part of the seed, so a snapped spruce is not the intact one
  // broken, but another tree. The same four arguments give the same seed again.
  const seed = hashStr(`${species}:${state}:${variant}${far ? ':loin' : ''}`)
  const standing = standingTree(species, seed, far)
  const { form, rb } = treeShape(species)
  const broken = BREAKS.get(state)
  // Unknown states end here along with 'intact', and so does a stump in any state, since it has
  // nothing left to fall. These groups get no `userData.info`.
  if (!broken || form === 'stump') return mergeByMaterial(standing.parts, `arbre ${species}`)

  const { z0 } = broken
  // The break draws from a generator of its own, seeded one higher than the one that grew the
  // tree.
  const parts = broken.parts({
    ...standing,
    rb,
    seed,
    z0,
    random: rng(seed + 1),
    bark: barkMaterial(species),
  })
  // Must come after `broken.parts`: the rings are sought from `z0` on along +z, where the toppled
  // trunk lies, and not along a standing one. `parts[0]` is the trunk by the rule of StandingTree.
  const info: ModelInfo = { fut: fallenTrunkSections(standing.parts[0].geo, z0) }
  // The same measures as the root plate in `uprooted`: 3 * rb to either side, at z 0.15. For a
  // spruce, with rb 0.24, that is from -0.72 to 0.72.
  if (state === 'arraché') info.motte = [-3 * rb, 0.15, 3 * rb, 0.15, rb]
  const group = mergeByMaterial(parts, `arbre ${species} ${state}`)
  group.userData.info = info
  return group
}

/** [x, y, z, radius] of each ring of a toppled trunk, from its butt on. */
export function fallenTrunkSections(geometry: BufferGeometry, z0: number): NonNullable<ModelInfo['fut']> {
  const { position } = geometry.attributes
  const rings = new Map<number, [number, number][]>()
  for (let i = 0; i < position.count; i++) {
    // Points before the butt are left out; the millimetre keeps those that rounding put just short
    // of it.
    if (position.getZ(i) < z0 - 0.001) continue
    // Vertices of one ring differ a little in z, so they are gathered by whole centimetres: 2.296
    // and 2.304 both go under 230.
    const centimetres = Math.round(position.getZ(i) * 100)
    if (!rings.has(centimetres)) rings.set(centimetres, [])
    rings.get(centimetres)!.push([position.getX(i), position.getY(i)])
  }
  const round = (metres: number) => Number(metres.toFixed(3))
  // The map keeps the order in which the vertices came, so the rings are sorted from the butt to
  // the top.
  return [...rings]
    .sort(([a], [b]) => a - b)
    .map(([centimetres, ring]) => {
      const x = ring.reduce((sum, p) => sum + p[0], 0) / ring.length
      const y = ring.reduce((sum, p) => sum + p[1], 0) / ring.length
      // The farthest vertex from the mean point sets the radius, so the circle encloses the whole
      // ring, bumps included.
      const radius = Math.max(...ring.map(p => Math.hypot(p[0] - x, p[1] - y)))
      return [round(x), round(y), centimetres / 100, round(radius)]
    })
}

function splinters(radius: number, y: number, seed: number, n?: number): Part[] {
  return partsOf(splinterRing(radius, y, seed, n), brokenWoodMaterial())
}

/**
 * Breaks the trunk at `cut`: what is centred below stays on a new stump, and the rest is toppled
 * from that height. A spruce with trunkH 6.6 breaks between about 2.1 and 3.1 m; short trunks
 * break no lower than 0.9.
 */
function snapped({ parts, trunkH, crownR, rb, seed, z0, random, bark }: Breaking): Part[] {
  const cut = Math.max(0.9, trunkH * (0.32 + random() * 0.15))
  // The crown keeps the fallen trunk off the ground: 0.32 * 2.1 + 0.24, or 0.91 m, for a spruce.
  const lift = 0.32 * crownR + rb
  const stays = ({ geo }: Part, i: number) => {
    geo.computeBoundingBox()
    // The trunk, at index 0, falls whole, as a fresh stump takes its place. Another part stays if
    // the middle of its height is below the cut. The box is computed first because three leaves it
    // null until then.
    return i > 0 && (geo.boundingBox!.min.y + geo.boundingBox!.max.y) / 2 < cut
  }
  const standing = parts.filter(stays)
  const falling = parts.filter(part => !standing.includes(part))
  const butt = splinters(0.8 * rb, 0, seed + 3, 4)
  // The quarter turn sends +y to -z, so these splinters point back from the butt towards the
  // stump.
  for (const { geo } of butt) geo.rotateX(-Math.PI / 2).translate(0, lift, z0)
  return [
    { geo: taperedTrunk(cut, rb, 0.85 * rb, seed + 1, 0.05), mat: bark },
    ...splinters(0.85 * rb, cut, seed + 2),
    ...standing,
    ...toppleParts(falling, cut, lift, z0),
    ...butt,
  ]
}

function fallen({ parts, rb, seed, z0, bark }: Breaking): Part[] {
  return [
    { geo: taperedTrunk(0.35, rb, 0.9 * rb, seed + 1, 0.02), mat: bark },
    ...splinters(0.9 * rb, 0.35, seed + 2),
    ...toppleParts(parts, 0, ON_THE_GROUND * rb, z0),
  ]
}

/**
 * The tree lies from z 1.1 on, and two loose logs fill the gap before it, one on each side. The
 * draws follow a fixed order, so one more in the middle would change what comes after it.
 */
function shattered({ parts, rb, seed, z0, random, bark }: Breaking): Part[] {
  const logs = [-1, 1].map((side, k) => {
    const length = 1.1 + random() * 1.3
    const x = side * (0.5 + random() * 0.7)
    const z = 0.35 + random() * 0.5
    return taperedTrunk(length, 0.95 * rb, 0.85 * rb, seed + 60 + k, 0.02)
      .translate(0, -length / 2, 0)
      .rotateZ(Math.PI / 2)
      .rotateY((random() - 0.5) * 0.7)
      .translate(x, 0.9 * rb, z)
  })
  return [
    ...toppleParts(parts, 0, ON_THE_GROUND * rb, z0),
    ...partsOf(logs, bark),
    ...splinters(1.4 * rb, 0.02, seed + 80, 7),
  ]
}

function uprooted({ parts, crownR, rb, seed, z0, bark }: Breaking): Part[] {
  const noise = surfaceNoise(seed + 9)
  // the crown holds the trunk up: the plate reaches from the ground to over its butt
  const lift = 0.3 * crownR + rb
  // The plate's half height and the height of the roots' centre. For an oak, with rb 0.4 and
  // crownR 5, lift is 1.9, half is 1.35 and heart is 1.9. Before the noise the plate's top is then
  // at 2.62, above the butt's 2.3.
  const [half, heart] = [Math.max(3 * rb, lift / 2 + rb), Math.max(2.8 * rb, lift)]
  // The noise comes before the scaling, so the lumps are flattened with the ball into a plate. It
  // is then sunk by 0.2 * rb to leave no gap at the ground.
  const plate = displaceVertices(geodesicSphere(3 * rb, 1), v => v.multiplyScalar(1 + 0.35 * noise(v, 2.5)))
    .scale(1, half / (3 * rb), 0.3)
    .translate(0, half - 0.2 * rb, 0.15)
  // Turned like the splinters of a snapped butt: the flares, made for an upright trunk, now face
  // -z, away from the crown.
  const roots = rootFlares(rb, seed, 7, 1.5).map(root => root.rotateX(-Math.PI / 2).translate(0, heart, -0.1))
  // Bridges the space between the plate and the trunk, and runs 0.1 past `z0` to overlap the butt.
  const neck = limbBetween(
    new Vector3(0, lift, -0.1 - 0.7 * rb),
    new Vector3(0, lift, z0 + 0.1),
    1.15 * rb,
    0.98 * rb,
    seed + 8,
  )
  // A flat disc on the side away from the trunk, 3 cm up so that it does not flicker against level
  // ground.
  const hole = new CircleGeometry(3.4 * rb, 7).rotateX(-Math.PI / 2).translate(0, 0.03, -2.5 * rb)
  const mat = rootEarthMaterial()
  return [
    ...toppleParts(parts, 0, lift, z0),
    { geo: bakeVertexShade(plate, { y0: 0, y1: 6 * rb, dark: 0.5, seed }), mat },
    ...partsOf([neck, ...roots], bark),
    { geo: bakeVertexShade(hole, { dark: 0.2, seed }), mat },
  ]
}
