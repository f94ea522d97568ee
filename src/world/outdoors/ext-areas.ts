// The areas of an exterior: forests and their trees, ponds, and named zones. Handlers of the exterior table.
import { BufferGeometry, Float32BufferAttribute, Mesh, ShapeUtils, Vector2 } from 'three'
import { TAU } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { centroid, pointInPolygon, pointsBounds, segmentDistance, toBuildingLocal } from '../geo'
import { materialForKind } from '../models/batch'
import { renderMode } from '../models/catalog'
import { FOREST_MIXES } from '../models/figures'
import { FINAL_HOOKS } from '../registre'
import type { Bounds, MapItem, MapWorld, Point2 } from '../types'
import { drapeCells, outlineLine } from './terrain'
import { placeTree } from './trees'

/** By kind; `autre` for any other. */
export const ZONE_COLOURS: ReadonlyMap<string, string> = new Map([
  ['marche', '#4fcf7f'],
  ['brume', '#9aa8b0'],
  ['champ', '#c8a040'],
  ['clairière', '#a0c060'],
  ['cimetière', '#a0a0c0'],
  ['campement', '#d08040'],
  ['village', '#d9a54a'],
  ['danger', '#e04030'],
  ['autre', '#d9a54a'],
])

// ----------------------------------------------------------------------------------------------- forests

export function forestHandler(world: MapWorld, item: MapItem): void {
  const outline = item.pts!
  // Density counts trees per 100 m², so this is the side of the square given to one tree: 5.8 m
  // for 3, 4.1 m for 6. A density of 0 passes `??` and is raised to 0.05, which gives 44.7 m
  // instead of a division by zero.
  const spacing = Math.sqrt(100 / Math.max(0.05, item.density ?? 3))
  const mix = FOREST_MIXES.get(item.kind ?? '') ?? FOREST_MIXES.get('mixte')!
  // Seeded by the id, so the same item draws the same numbers at each build.
  const random = rng(hashStr(item.id))
  const [minX, minZ, maxX, maxZ] = pointsBounds(outline)
  // The grid starts at the corner of the outline's box: an edit that moves `minX` or `minZ` shifts
  // the whole forest.
  for (let gz = minZ; gz < maxZ; gz += spacing) {
    for (let gx = minX; gx < maxX; gx += spacing) {
      // every draw comes before the place is judged: a new path moves no tree beside it
      const x = gx + random() * spacing
      const z = gz + random() * spacing
      const species = mix[Math.floor(random() * mix.length)]
      const scale = 0.75 + random() * 0.55
      const yaw = random() * TAU
      const tint = 0.85 + random() * 0.3
      const variant = Math.floor(random() * 3)
      if (!pointInPolygon(outline, x, z) || treeBlocked(world, x, z)) continue
      placeTree(world, item, species, x, world.heightAt(x, z) - 0.1, z, yaw, scale, tint, variant)
      // The collider grows with the tree: from 0.21 to 0.36 m for a trunk, while a `souche` starts
      // from the wider 0.4.
      world.obstacles.circle(x, z, (species === 'souche' ? 0.4 : 0.28) * scale)
    }
  }
  const [cx, cz] = centroid(outline)
  world.label(item.name ?? '', cx, world.heightAt(cx, cz) + 14, cz, { max: 160, cls: 'zone' })
}

/** True where no tree of a forest may grow: in water, against a building, on a path. */
export function treeBlocked(world: MapWorld, x: number, z: number): boolean {
  const ground = world.heightAt(x, z)
  // Ground less than 0.15 above the water level counts as wet, which keeps trees off the very
  // edge.
  if (ground < world.waterLevel + 0.15) return true
  const cell = clearings(world).get(cellKey(Math.floor(x / CELL), Math.floor(z / CELL)))
  return cell?.some(blocks => blocks(x, z, ground)) ?? false
}

/**
 * `ground` is handed in because the caller has already looked it up; only the test for waters uses
 * it.
 */
type Clearing = (x: number, z: number, ground: number) => boolean

const CELL = 16
/**
 * Keyed by the `blockers` object and filled at the first question, so `blockers` must be complete
 * by then: what is added to it later keeps no tree away.
 */
const _clearings = new WeakMap<MapWorld['blockers'], Map<number, Clearing[]>>()

/** Everything that keeps trees away, by the cells it touches: a big forest asks thousands of times. */
function clearings(world: MapWorld): Map<number, Clearing[]> {
  const { blockers } = world
  let cells = _clearings.get(blockers)
  if (cells) return cells
  cells = new Map()
  _clearings.set(blockers, cells)
  for (const building of blockers.buildings) {
    const hw = (building.w ?? 8) / 2 + 1.5
    const hd = (building.d ?? 6) / 2 + 1.5
    // Half the diagonal, so the box registered below holds the building at whatever angle it
    // stands. 8 × 6 m gives half sides of 5.5 and 4.5 with the margin, and a reach of 7.1.
    const reach = Math.hypot(hw, hd)
    const { x, y } = building
    register(cells, [x - reach, y - reach, x + reach, y + reach], (px, pz) => {
      const [u, v] = toBuildingLocal(building, px, pz)
      return Math.abs(u) <= hw && Math.abs(v) <= hd
    })
  }
  for (const { o } of blockers.paths) {
    // Half the width and 1 m of verge: a path 4 m wide clears 3 m to either side of its line.
    const reach = (o.width ?? 2) / 2 + 1
    for (let i = 1; i < o.pts!.length; i++) {
      const a = o.pts![i - 1]
      const b = o.pts![i]
      const [minX, minZ, maxX, maxZ] = pointsBounds([a, b])
      const bounds: Bounds = [minX - reach, minZ - reach, maxX + reach, maxZ + reach]
      register(cells, bounds, (px, pz) => segmentDistance(px, pz, a, b) < reach)
    }
  }
  for (const { o, pts, bb } of blockers.waters) {
    // Only ground lower than this is under the pond, so an island or a high bank inside the
    // outline can still bear trees.
    const surface = (o.level ?? 0) + 0.1
    register(cells, bb, (px, pz, ground) => surface > ground && pointInPolygon(pts, px, pz))
  }
  return cells
}

function register(cells: Map<number, Clearing[]>, bounds: Bounds, blocks: Clearing): void {
  // Both ends are included, and a clearing is listed in whichever cells its box touches. That is
  // why `treeBlocked` needs to read just the one cell of its point.
  const [i0, j0, i1, j1] = bounds.map(metres => Math.floor(metres / CELL))
  for (let i = i0; i <= i1; i++) {
    for (let j = j0; j <= j1; j++) {
      const cell = cells.get(cellKey(i, j))
      if (cell) cell.push(blocks)
      else cells.set(cellKey(i, j), [blocks])
    }
  }
}

function cellKey(i: number, j: number): number {
  // Distinct as long as `j` stays within half of 0x100000 on either side of 0, far beyond the
  // cells of a map measured in metres. Negative cells work too: (1, -1) gives 1048575.
  return i * 0x100000 + j
}

// ------------------------------------------------------------------------------------------------- water

const WATER_REPEAT = 4

/** A pond has a surface of its own, unless the sea already lies at that level. */
export function waterHandler(world: MapWorld, item: MapItem): void {
  const outline = item.pts!
  const level = item.level ?? 0
  const sea = world.minH < world.waterLevel
  // Two surfaces within 0.05 of each other would lie almost in one plane and flicker, so the sea
  // then serves for the pond. The label below is set either way.
  if (!sea || Math.abs(level - world.waterLevel) > 0.05) {
    const surface = new Mesh(flatSurface(outline, level), materialForKind('water'))
    surface.renderOrder = 1
    world.add(surface, item)
  }
  const [cx, cz] = centroid(outline)
  world.label(item.name ?? '', cx, level + 2, cz, { max: 100, cls: 'zone' })
}

/** An outline filled at one height, facing up. */
function flatSurface(outline: readonly Point2[], y: number): BufferGeometry {
  // The second coordinate of these vectors is z, so the areas below are measured on the ground
  // plane.
  const contour = outline.map(([x, z]) => new Vector2(x, z))
  const index = ShapeUtils.triangulateShape(contour, []).flatMap(([a, b, c]) => {
    // Seen as (x, z), a triangle with a negative signed area has its normal towards +y. (0,0),
    // (0,1), (1,0) has -0.5 and is kept; a positive one has two corners swapped, or it would be
    // culled from above.
    const up = ShapeUtils.area([contour[a], contour[b], contour[c]]) < 0
    return up ? [a, b, c] : [a, c, b]
  })
  // An outline of fewer than three points ends here, before an empty mesh is made.
  if (!index.length) throw new Error('contour sans surface')
  const geometry = new BufferGeometry()
  const positions = outline.flatMap(([x, z]) => [x, y, z])
  // Taken from the place in the world, not from the outline, so the pattern keeps its size in a
  // pond of any shape.
  const uvs = outline.flatMap(([x, z]) => [x / WATER_REPEAT, z / WATER_REPEAT])
  geometry.setAttribute('position', new Float32BufferAttribute(positions, 3))
  geometry.setAttribute(
    'normal',
    new Float32BufferAttribute(
      outline.flatMap(() => [0, 1, 0]),
      3,
    ),
  )
  geometry.setAttribute('uv', new Float32BufferAttribute(uvs, 2))
  geometry.setIndex(index)
  return geometry
}

// ------------------------------------------------------------------------------------------------- zones

export function zoneHandler(world: MapWorld, item: MapItem): void {
  const outline = item.pts!
  // An empty kind becomes `autre` as well. An unknown kind keeps its name for the label and only
  // borrows the colour of `autre`.
  const kind = item.kind || 'autre'
  const final = renderMode() === 'final'
  const colour = ZONE_COLOURS.get(kind) ?? ZONE_COLOURS.get('autre')!
  const drawOutline = (color: string) => world.add(outlineLine(world, outline, 0.15, color), item, false)

  if (kind === 'marche') {
    outline.forEach(([ax, az], i) => {
      // The modulo joins the last point to the first, which closes the wall round the zone.
      const [bx, bz] = outline[(i + 1) % outline.length]
      world.obstacles.seg(ax, az, bx, bz, 0.15)
    })
    // The colliders above stand in both looks; the line is drawn only in the sketch, and this kind
    // gets no label.
    if (!final) drawOutline(colour)
    return
  }

  const [cx, cz] = centroid(outline)
  const ground = world.heightAt(cx, cz)
  if (kind === 'tronc') {
    // The hook takes over the whole item, label included. Without it the final look falls back on
    // the sketch's outline.
    if (final && FINAL_HOOKS.bigLog) {
      FINAL_HOOKS.bigLog(world, item)
      return
    }
    drawOutline('#7a5a3a')
    world.label(item.name || 'tronc', cx, ground + 1.5, cz, { max: 40, cls: 'zone' })
    return
  }

  // In the final look `brume` is left with nothing but its label.
  if (!(final && kind === 'brume')) {
    const patch = drapeCells(world, outline, 0.1)
    if (patch) {
      // no item's: one points through a zone at the ground
      const batch = world.batchOf(item)
      // The batch is shared with what is drawn after this, so its id has to be put back once the
      // patch is in.
      const { id } = batch
      batch.id = null
      batch.geo(patch, colour, 'zone')
      batch.id = id
    }
    drawOutline(colour)
  }
  world.label(item.name || kind, cx, ground + 3, cz, { max: 90, cls: 'zone' })
}
