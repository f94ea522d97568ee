// The ground cover: clumps of grass by the thousand, thick along paths and at the edge of the wood, and none
// where something lies or stands.
import { Euler, Matrix4, Quaternion, Vector3 } from 'three'
import { clamp, distanceToSegment } from '../../shared/maths'
import { type Generator, rngOf } from '../../shared/random'
import { inBounds, shownPlaces } from '../../world/geo'
import { fbm } from '../../world/textures/tex'
import type { MapDocument, MapItem, MapWorld } from '../../world/types'
import { buildGrassClump } from '../vegetation/buissons'
import { passModel } from '../vegetation/formes'
import { reddened, redness } from './rougeur'
import { groundKind, groundPaths, meteorites, pathDistance } from './terrain'

/** Clumps on a square metre, before the budget thins them. */
const DENSITIES: ReadonlyMap<string, number> = new Map([
  ['herbe', 1.7],
  ['herbe_haute', 2.6],
  ['gravier', 0.3],
  ['sable', 0.3],
])

/** Metres round a prop in which nothing grows. */
const CLEARINGS: ReadonlyMap<string, number> = new Map([
  ['place rituelle', 15.5],
  ['poste de travail', 1.5],
  ['caisses de matériel', 1.7],
  ['générateur', 1.2],
  ['projecteur', 0.9],
  ['jeep', 2.4],
  ['camion militaire', 4.2],
  ['tente militaire', 7],
  ['caméra', 0.6],
])

/** Metres round a glass enclosure in which many boots have kept the grass thin and short. */
const TRODDEN = 21
const BUCKET = 3
/** Half the width of a clump at its foot. */
const STEM = 0.05
/** Metres round what lies on the ground for Dada to take, or for a text to show; the latter lies below `low`. */
const SEEN = { item: 0.6, shown: 3, low: 1 }

type Field = (x: number, z: number) => number

/** A cell in which grass grows; `x` and `z` are its corner. */
interface Patch {
  x: number
  z: number
  weight: number
  longChance: number
}

const _position = new Vector3()
const _angles = new Euler()
const _turn = new Quaternion()
const _scale = new Vector3()

export function groundCover(world: MapWorld): void {
  const { map } = world
  const { step } = map.terrain!
  const budget = Math.round(clamp(2.2 * map.size[0] * map.size[1], 8000, 30000))
  const random = rngOf(`${map.id}:herbe`)
  const treeDistance = treeDistances(map)
  const patches = grassyCells(map, treeDistance)
  const share = Math.min(
    1,
    budget /
      Math.max(
        1,
        patches.reduce((sum, { weight }) => sum + weight, 0),
      ),
  )
  const isCovered = coveredGround(world)
  const isTaken = takenGround(world)
  const enclosures = map.items.filter(o => o.type === 'prop' && o.kind === 'enceinte de verre')

  let placed = 0
  for (const patch of patches) {
    const expected = patch.weight * share
    let clumps = Math.floor(expected) + (random() < expected % 1 ? 1 : 0)
    for (; clumps > 0 && placed < budget; clumps--) {
      const [x, z] = [patch.x + random() * step, patch.z + random() * step]
      if (treeDistance(x, z) < 0.45 || isCovered(x, z)) continue
      const trodden = enclosures.some(o => Math.hypot(o.x - x, o.y - z) < TRODDEN)
      if (trodden && random() < 0.6) continue
      plant(world, x, z, !trodden && random() < patch.longChance, random, isTaken(x, z))
      placed++
    }
  }
  world.stats = { ...world.stats, herbe: placed }
}

/** To the nearest tree of the buckets around, 9 at most. */
function treeDistances({ items }: MapDocument): Field {
  const buckets = new Map<number, MapItem[]>()
  const keyOf = (i: number, j: number) => i * 65536 + j
  for (const tree of items) {
    if (tree.type !== 'tree') continue
    const key = keyOf(Math.floor(tree.x / BUCKET), Math.floor(tree.y / BUCKET))
    if (!buckets.has(key)) buckets.set(key, [])
    buckets.get(key)!.push(tree)
  }
  return (x, z) => {
    let nearest = 9
    for (let k = 0; k < 9; k++) {
      const trees = buckets.get(
        keyOf(Math.floor(x / BUCKET) + (k % 3) - 1, Math.floor(z / BUCKET) + Math.floor(k / 3) - 1),
      )
      if (trees) for (const tree of trees) nearest = Math.min(nearest, Math.hypot(tree.x - x, tree.y - z))
    }
    return nearest
  }
}

function grassyCells(map: MapDocument, treeDistance: Field): Patch[] {
  const { step, cols, rows, ground } = map.terrain!
  const noise = fbm(201, 4, 3)
  const paths = groundPaths(map)
  const impacts = meteorites(map)
  const nearPath = (x: number, z: number) =>
    paths.some(
      ({ pts, half, bounds }) => inBounds(bounds, x, z, half + 3) && pathDistance(pts, x, z) < half + 2.2,
    )

  const patches: Patch[] = []
  for (let row = 0; row < rows - 1; row++) {
    for (let column = 0; column < cols - 1; column++) {
      const kind = groundKind(map, ground[row * (cols - 1) + column])
      let density = DENSITIES.get(kind) ?? 0
      if (!density) continue
      const [x, z] = [(column + 0.5) * step, (row + 0.5) * step]
      const fromTree = treeDistance(x, z)
      let lush = (fromTree > 1.2 && fromTree < 5.5) || nearPath(x, z)
      for (const impact of impacts) {
        const distance =
          Math.hypot(x - impact.x, z - impact.z) / impact.scale + (noise(x / 9, z / 9) - 0.5) * 0.8
        if (distance >= 6.5) continue
        lush = true
        density = distance < 3.3 ? 0 : Math.max(density, 1.9) * Math.min(1, (distance - 3.3) / 1.4)
        // one meteorite's ring of grass doesn't grow in another's crater
        if (!density) break
      }
      if (!density) continue
      const weight = density * step * step * (0.45 + 1.1 * noise(x / 70, z / 70)) * (lush ? 1.6 : 1)
      const longChance = kind === 'herbe_haute' ? 0.75 : lush ? 0.55 : 0.15
      patches.push({ x: column * step, z: row * step, weight, longChance })
    }
  }
  return patches
}

/** Under a log, a low fence, a prop or a porch. */
function coveredGround({ map, jumps = [], decks = [] }: MapWorld): (x: number, z: number) => boolean {
  const clearings = map.items
    .filter(o => o.type === 'prop' && CLEARINGS.has(o.kind ?? ''))
    .map(o => ({ x: o.x, z: o.y, r: CLEARINGS.get(o.kind!)! * (o.scale || 1) }))
  return (x, z) =>
    jumps.some(({ ax, az, bx, bz, r }) => distanceToSegment(x, z, ax, az, bx, bz) < 0.9 * r) ||
    clearings.some(clearing => Math.hypot(clearing.x - x, clearing.z - z) < clearing.r) ||
    decks.some(deck => (deck.clear ? deck.clear(x, z) : deck.at(x, z) !== null))
}

/** Under asphalt, within what stands there, or before what is to be seen. */
function takenGround({ obstacles, roads, map }: MapWorld): (x: number, z: number) => boolean {
  const pushed = { x: 0, z: 0 }
  const seen = map.items.flatMap(({ type, x, y, montre }) =>
    type === 'item'
      ? { x, z: y, r: SEEN.item }
      : shownPlaces(montre).flatMap(place =>
          place && (place.high ?? 0) < SEEN.low ? { x: place.x, z: place.z, r: SEEN.shown } : [],
        ),
  )
  return (x, z) => {
    if (roads?.hardAt(x, z) || seen.some(place => Math.hypot(place.x - x, place.z - z) < place.r)) return true
    pushed.x = x
    pushed.z = z
    obstacles.resolve(pushed, STEM)
    return pushed.x !== x || pushed.z !== z
  }
}

/** Where the ground is `taken`, the clump is drawn all the same, so that all others stay where they are. */
function plant(
  world: MapWorld,
  x: number,
  z: number,
  long: boolean,
  random: Generator,
  taken: boolean,
): void {
  const size = 0.75 + random() * 0.6
  _position.set(x, world.heightAt(x, z) - 0.03, z)
  _turn.setFromEuler(_angles.set((random() - 0.5) * 0.15, random() * 6.28, (random() - 0.5) * 0.15))
  _scale.set(size, size * (0.8 + random() * 0.5), size)
  const tint = reddened(0.72 + random() * 0.45, redness(world)(x, z), 0.55)
  if (taken) return
  const clump = passModel(long ? 'herbe:long' : 'herbe:court', () => buildGrassClump(long))
  world.placeModel({ id: null }, clump, new Matrix4().compose(_position, _turn, _scale), tint)
}
