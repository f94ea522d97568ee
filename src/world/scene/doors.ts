// Doors: those that stand free in their own frame, and those in the walls of a house, which the game swings open
// unless they lead to another map. Doors of exterior buildings belong to the buildings.

import { Box3, BoxGeometry, Euler, Group, Mesh, MeshBasicMaterial, Vector3 } from 'three'
import { DEGREES } from '../../shared/maths'
import { catalogPlacement, fromBuildingLocal } from '../geo'
import { BatchBuilder as Batch } from '../models/batch'
import { catalogModel } from '../models/catalog'
import { doorLeaf, leafLook } from '../models/door-leaf'
import { FINAL_HOOKS } from '../registre'
import type {
  BatchBuilder,
  Doorway,
  HingedLeaf,
  InteriorFloor,
  MapItem,
  MapWorld,
  Point2,
  WallOpening,
} from '../types'

const FRAME = '#4a3a2a'
const FREE_HEIGHT = 2.2
/** Radians up to which a door only stands ajar. */
const AJAR = 0.5
const UNSEEN = new MeshBasicMaterial({ name: 'barreaux:métal', visible: false, transparent: true })

/** A door that no wall and no building has taken. */
export function freeDoor(world: MapWorld, item: MapItem): void {
  if (item.kind === 'grille' && !world.floors.length && FINAL_HOOKS.gate) {
    FINAL_HOOKS.gate(world, item)
    if (item.to) world.doors.push(exitRecord(item, item.floor))
    return
  }
  const base = world.baseY(item, item.x, item.y)
  const yaw = -(item.rot ?? 0) * DEGREES
  const model = catalogModel(item)
  if (model) {
    world.placeModel(item, model.root, catalogPlacement(model.entry, item.x, base, item.y, yaw))
  } else {
    const batch = world.batchOf(item)
    batch.frame(item.x, base, item.y, yaw, () => drawFreeDoor(batch, item))
  }

  if (item.to) world.doors.push(exitRecord(item, item.floor))
  world.label(item.name || (item.to ? 'Porte' : ''), item.x, base + 2.7, item.y, {
    sub: item.to ? `→ ${item.to}` : '',
    max: 30,
    floor: item.floor,
  })
}

/** A door in a house's wall that leads to another map; its wall draws it. */
export function interiorExitDoor(world: MapWorld, item: MapItem): void {
  const floor = world.floorOf(item)
  const record = exitRecord(item, floor.id)
  world.doors.push(record)
  world.label(record.name, item.x, floor.elevation + 2.4, item.y, {
    sub: `→ ${item.to}`,
    max: 14,
    cls: 'door',
    floor: floor.id,
  })
}

/**
 * The door in an opening, drawn in the frame of the wall's segment: x along it, z across. Without a world, or
 * when it leads to another map, it is drawn shut into the wall.
 */
export function doorPanel(
  batch: BatchBuilder,
  { a, b, top, item }: WallOpening,
  thickness: number,
  world?: MapWorld,
  floor?: InteriorFloor,
): void {
  const { kind, locked, color, material } = leafLook(item, true)
  const doorway = world && floor && !item.to ? doorwayIn(batch, a, b, thickness, floor) : null
  if (doorway) (world!.seuils ??= []).push(doorway)
  if (kind === 'arche') return
  const double = kind === 'double porte'
  const width = (b - a) / (double ? 2 : 1)
  const draw = (leaf: BatchBuilder) => doorLeaf(leaf, kind, width, top - 0.02, color, material, locked)

  if (!doorway || !world || !floor) {
    batch.frame(a, 0, 0, 0, () => draw(batch))
    if (double) batch.frame(b, 0, 0, Math.PI, () => draw(batch))
  } else {
    const leaves = [hingeLeaf(world, floor, batch, a, -1, item, draw)]
    if (double) leaves.push(hingeLeaf(world, floor, batch, b, 1, item, draw))
    world.battants ??= []
    world.battants.push({ ...doorway, o: item, leaves })
  }
  batch.box(b - a, 0.02, thickness + 0.04, (a + b) / 2, 0, 0, '#3a2a1e', 'wood')
}

function doorwayIn(
  batch: BatchBuilder,
  a: number,
  b: number,
  thickness: number,
  { id, elevation }: InteriorFloor,
): Doorway {
  const { x, z } = new Vector3((a + b) / 2, 0, 0).applyMatrix4(batch.top)
  const n = flatDirection(batch, 0, 1)
  const u = flatDirection(batch, 1, 0)
  return { floor: id, y: elevation, x, z, n, u, w: b - a, thickness }
}

/** A leaf that turns: its pivot stands `along` metres from the origin of the frame that `walls` draws in. */
export function hingeLeaf(
  world: MapWorld,
  floor: InteriorFloor,
  walls: BatchBuilder,
  along: number,
  side: -1 | 1,
  door: MapItem,
  draw: (batch: BatchBuilder) => void,
): HingedLeaf {
  const batch = new Batch()
  batch.jitter = 0
  draw(batch)
  const leaf = batch.flush(`battant:${door.id}`, { itemId: door.id })
  if (door.kind === 'grille') leaf.add(panelOf(leaf, door))

  const pivot = new Group()
  pivot.position.set(along, 0, 0).applyMatrix4(walls.top)
  pivot.rotation.y = new Euler().setFromRotationMatrix(walls.top, 'YXZ').y + (side > 0 ? Math.PI : 0)
  pivot.userData.itemId = door.id
  pivot.add(leaf)
  if (!floor.battants) {
    floor.battants = new Group()
    floor.battants.name = 'battants'
    floor.group.add(floor.battants)
  }
  floor.battants.add(pivot)
  world.pick.push(...(leaf.children as Mesh[]))
  return { pivot, th0: pivot.rotation.y, sd: side }
}

/** Far enough for somebody to walk through. */
export function standsOpen({ pivot, th0 }: HingedLeaf): boolean {
  return Math.abs(pivot.rotation.y - th0) > AJAR
}

/** Never drawn: between bars the camera would go in and out by a hair, so it stops at them as at any leaf. */
function panelOf(bars: Group, { id }: MapItem): Mesh {
  const box = new Box3().setFromObject(bars)
  const panel = new Mesh(new BoxGeometry(...box.getSize(new Vector3()).toArray()), UNSEEN)
  panel.userData.itemId = id
  box.getCenter(panel.position)
  return panel
}

function drawFreeDoor(batch: BatchBuilder, item: MapItem): void {
  const width = item.width ?? 0.9
  for (const s of [-1, 1]) batch.box(0.12, FREE_HEIGHT, 0.16, s * (width / 2 + 0.06), 0, 0, FRAME, 'wood')
  batch.box(width + 0.24, 0.12, 0.16, 0, FREE_HEIGHT, 0, FRAME, 'wood')
  const { kind, locked, color, material } = leafLook(item, false)
  if (kind !== 'arche') {
    const double = kind === 'double porte'
    const leaf = () => doorLeaf(batch, kind, width / (double ? 2 : 1), FREE_HEIGHT, color, material, locked)
    batch.frame(-width / 2, 0, 0, 0, leaf)
    if (double) batch.frame(width / 2, 0, 0, Math.PI, leaf)
  }
  if (!item.to) return
  for (const s of [-1, 1]) batch.box(0.03, 2.3, 0.18, s * (width / 2 + 0.13), 0, 0, '#ffb040', 'glow')
}

function exitRecord(item: MapItem, floor: string | null | undefined) {
  const out = fromBuildingLocal({ x: 0, y: 0, rot: item.rot }, 0, 1)
  const name = item.name || 'Porte'
  return { item, building: null, to: item.to ?? null, x: item.x, z: item.y, out, name, floor }
}

/** A direction of the batch's frame on the ground plane of the world. */
function flatDirection(batch: BatchBuilder, x: number, z: number): Point2 {
  const direction = new Vector3(x, 0, z).transformDirection(batch.top)
  return [direction.x, direction.z]
}
