// The rooms of a house with their floors and ceiling lights, its furniture, and the zones marked on its floors.
import type { Matrix4, Object3D } from 'three'
import { DEGREES } from '../../shared/maths'
import { catalogPlacement, centroid, placementMatrix, pointInPolygon } from '../geo'
import { catalogModel, renderMode } from '../models/catalog'
import { addFurniture } from '../models/figures-props'
import { FLOOR_SLAB, flatSheet, flatSlab } from '../models/flat-shapes'
import { cachedSketch } from '../models/sketch'
import { ZONE_COLOURS } from '../outdoors/ext-areas'
import { outlineLine } from '../outdoors/terrain'
import { FINAL_HOOKS, SERVICES } from '../registre'
import { closeFurniture } from '../scene/solids'
import type { InteriorFloor, MapItem, MapWorld, ModelInfo, ModelLight } from '../types'
import { ceilingOver } from './rooms'

/**
 * Also the fallback in addRoom, for a room whose `floorMat` is missing or not in the table.
 */
const PLANKS: readonly [string, string] = ['planks', '#8a6a4a']

/** Room field `floorMat` → material kind and colour. */
export const ROOM_FLOORS: ReadonlyMap<string, readonly [string, string]> = new Map<
  string,
  readonly [string, string]
>([
  ['plancher', PLANKS],
  ['carrelage', ['tiles', '#c8c4bc']],
  ['tapis', ['carpet', '#7a2e2a']],
  ['béton', ['concrete', '#8a8a86']],
  ['terre battue', ['dirt', '#6a5236']],
  ['pierre', ['flagstone', '#8a8478']],
])

/** How far a chandelier may come down: people still pass under it. */
const LOWERED = 1.1
/** Room field `light` → power of its ceiling light. */
export const ROOM_LIGHTS: ReadonlyMap<string, number> = new Map([
  ['éclairée', 1.6],
  ['pénombre', 0.6],
  ['noire', 0],
])
/**
 * Used when the room's `light` is missing or unknown. A room marked `noire` is found in the table
 * with 0, so it does not fall back to this.
 */
const DIM = 0.6

/**
 * Matches anywhere in the room's name and in either case, so "Ancienne chaufferie" counts too.
 */
const BOILER_ROOM = /boiler|chaufferie/i
/** Rooms lower than this get the bookcases and the fireplace made for them. */
const LOW_ROOM = 4.2

/**
 * Puts the floor slab into the storey's batch, then registers the ceiling light and the label.
 * `world.stairs` must be filled before this runs, because the slab is cut once, here, round the
 * stairwells.
 */
export function addRoom(world: MapWorld, item: MapItem): void {
  const floor = world.floorOf(item)
  const { elevation, height, id, batch } = floor
  const pts = item.pts!
  // A stairwell is cut only from the room that holds the centre of the stairs, on the storey named
  // by `holeFloor`. Stairs that go up open the floor they reach, stairs that go down the one they
  // start from.
  const wells = world.stairs.filter(({ holeFloor, x, y }) => holeFloor === id && pointInPolygon(pts, x, y))
  const slab = flatSlab(
    pts,
    wells.map(({ corners }) => corners),
    FLOOR_SLAB,
  )
  const [material, color] = ROOM_FLOORS.get(item.floorMat ?? '') ?? PLANKS
  batch.put(slab, color, material, 0, elevation)

  const [x, z] = centroid(pts)
  const power = ROOM_LIGHTS.get(item.light ?? '') ?? DIM
  // Zero means a dark room, which registers no light at all.
  if (power) {
    // The lamp hangs 0.35 under the ceiling: at elevation 0 with a height of 2.8 it sits at 2.45.
    // An item height of 0 counts as unset, hence `||`.
    const y = elevation + (item.height || height) - 0.35
    world.light({ x, y, z, color: '#ffe2b8', power, kind: 'pièce', prio: 2, floor: id, room: true })
  }
  if (renderMode() === 'final') {
    FINAL_HOOKS.roomDress?.(world, item, floor)
    if (BOILER_ROOM.test(item.name ?? '')) FINAL_HOOKS.pipework?.(world, item, floor)
  }
  // Without a name the kind becomes the title, so it is left out of the subtitle rather than shown
  // twice.
  const sub = item.name ? (item.kind ?? '') : ''
  world.label(item.name || item.kind || '', x, elevation + 1.7, z, { sub, max: 30, cls: 'room', floor: id })
}

/** What a piece of furniture takes up: its usable top is `h` above the floor. */
interface Footprint {
  w: number
  d: number
  /**
   * When missing, addFurnishing reckons with 0.8.
   */
  h?: number
}

/**
 * Chooses a catalogue model or else a sketch, places it, and works out a footprint from it. That
 * footprint then decides what is recorded in `world.furn`, what is closed to walkers and how high
 * the label floats.
 */
export function addFurnishing(world: MapWorld, item: MapItem): void {
  const floor = world.floorOf(item)
  const { elevation, id } = floor
  // Negated because the plan's y becomes the world's z, which reverses the sense of a turn about
  // the vertical.
  const yaw = -(item.rot ?? 0) * DEGREES
  const model = catalogModel(forLowRooms(forFurniture(world, item), floor))
  const info = model?.root.userData.info as ModelInfo | undefined
  // Only models marked `stack` may stand on other furniture; where `furnTop` gives null they stand
  // on the floor.
  let base = (info?.stack ? world.furnTop(item) : null) ?? elevation
  if (info?.hang && renderMode() === 'final') base += SERVICES.hangHeight(world, item, info.hang)
  // a chandelier's own chain may be longer than its room is high
  if (info?.chaine) {
    // Lowers the piece by what its chain overshoots, within limits: 0.4 too long lowers it by 0.4,
    // 1.5 too long by only 1.1, and a chain that fits leaves it where it is.
    const tooLong = base + info.chaine.y + FLOOR_SLAB - ceilingOver(world, item)
    base -= Math.min(Math.max(0, tooLong), LOWERED)
  }

  let footprint: Footprint | null
  let root: Object3D
  let placement: Matrix4
  if (model) {
    root = model.root
    placement = catalogPlacement(model.entry, item.x, base, item.y, yaw)
    world.placeModel(item, root, placement)
    if (info?.fire) FINAL_HOOKS.fire?.(world, item, info, placement)
    if (info?.mirror) FINAL_HOOKS.mirror?.(world, item, info.mirror, placement)
    if (info?.chaine) FINAL_HOOKS.chaineLustre?.(world, item, info.chaine, placement)
    const { x: w, y: h, z: d } = model.size
    const { scale } = model.entry
    footprint = { w: w * scale, d: d * scale, h: h * scale }
  } else {
    const kind = item.kind ?? ''
    const sketch = cachedSketch(`furniture/${kind}`, batch => addFurniture(batch, kind))
    root = sketch.group
    placement = placementMatrix(item.x, elevation, item.y, yaw)
    world.placeModel(item, root, placement)
    const { w, d, h } = sketch.info
    // A sketch without a width or a depth gives no footprint, so it is neither recorded nor closed
    // to walkers.
    footprint = w && d ? { w, d, h } : null
  }
  if (info && footprint) {
    // The model's own `box` and `top` win over its measured size, for pieces whose outline says
    // little about the room they take.
    const [w, d] = info.box ?? [footprint.w, footprint.d]
    footprint = { w, d, h: info.top ?? footprint.h }
    if (info.light) lightFurniture(world, item, info.light, base, yaw, id)
  }
  const height = footprint?.h ?? 0.8
  // Rugs and the like, pieces on a wall and things stacked on others take no floor space: they get
  // no record and no collider.
  if (footprint && !info?.flat && !info?.wall && !info?.stack) {
    const { w, d } = footprint
    world.furn.push({ o: item, floor: id, w, d, top: elevation + height })
    closeFurniture(world, root, placement, id)
  }
  if (item.name) {
    // At least 1.2 above the floor, otherwise 0.4 above the top: a cupboard 2 high has its label
    // at 2.4.
    const y = elevation + Math.max(1.2, height + 0.4)
    world.label(item.name, item.x, y, item.y, { max: 12, floor: id })
  }
}

export function addInteriorZone(world: MapWorld, item: MapItem): void {
  const { elevation, batch, id } = world.floorOf(item)
  const pts = item.pts!
  const color = ZONE_COLOURS.get(item.kind ?? '') ?? ZONE_COLOURS.get('autre')!
  // Clears the current id, so that the sheet does not go under that of an item drawn before it.
  batch.id = null
  // Raised slightly above the floor's elevation, since two surfaces at one height would flicker.
  batch.put(flatSheet(pts), color, 'zone', 0, elevation + 0.03)
  world.add(outlineLine(world, pts, 0.04, color, true, elevation), item, false)
  const [x, z] = centroid(pts)
  world.label(item.name || item.kind || '', x, elevation + 0.6, z, { max: 20, cls: 'zone', floor: id })
}

/** Candles that stand on a dresser or a crate are few, and close together. */
function forFurniture(world: MapWorld, item: MapItem): MapItem {
  // A copy is returned, so the item of the map keeps its own variant.
  return item.kind === 'bougies' && world.furnTop(item) !== null ? { ...item, variant: 1 } : item
}

/**
 * Swaps variants in final rendering only: bookcases 0 and 1 become 2 and 3, a fireplace without a
 * variant gets 1. Variants chosen beyond those stay as they are, and the map's item is not
 * changed.
 */
function forLowRooms(item: MapItem, { height }: InteriorFloor): MapItem {
  if (renderMode() !== 'final' || height >= LOW_ROOM) return item
  const { kind, variant } = item
  if (kind === 'bibliothèque' && (variant ?? 0) < 2) return { ...item, variant: (variant ?? 0) + 2 }
  if (kind === 'cheminée' && !variant) return { ...item, variant: 1 }
  return item
}

/**
 * Turns the lamp's forward offset `z` with the furniture. With `rot` 90 the yaw is −90°, so an
 * offset of 0.2 moves the light 0.2 towards −x. Heights count from `base`, so a lamp on a table
 * shines from there.
 */
function lightFurniture(
  world: MapWorld,
  item: MapItem,
  { y, z = 0, color, power, kind, prio = 1 }: ModelLight,
  base: number,
  yaw: number,
  floor: string,
): void {
  world.light({
    x: item.x + Math.sin(yaw) * z,
    y: base + y,
    z: item.y + Math.cos(yaw) * z,
    color,
    power,
    kind,
    prio,
    floor,
    room: true,
  })
}
