// The last step of both builders: shapes become meshes, placed models become instances, requests become lights.
import {
  AdditiveBlending,
  Box3,
  Color,
  FrontSide,
  type Group,
  InstancedBufferAttribute,
  InstancedMesh,
  type Material,
  Matrix4,
  type Mesh,
  type Object3D,
  type Texture,
} from 'three'
import { materialForKind } from '../models/batch'
import { renderMode } from '../models/catalog'
import { FINAL_HOOKS } from '../registre'
import type { BatchBuilder, LodTile, MapWorld, PlacedInstance, RoomCells } from '../types'
import { lightWorld } from './lights'

/** Metres; beyond it a tile shows its far trees. */
const LOD_DISTANCE = 62
const TILE = 40
/** Longest list of placements that stays in one piece. */
const WHOLE_LIST = 48

/** Merges the furniture of each room; decides which pieces are left to instancing. */
export interface RoomBatcher {
  prendre(parent: Object3D, model: Object3D, mesh: Mesh, placement: PlacedInstance): boolean
  finir(fallback: (parent: Object3D, model: Object3D, mesh: Mesh, placements: PlacedInstance[]) => void): void
}

/** Steps that stand in files of their own; rooms only indoors. */
export interface FinishSteps {
  /** From markers.ts. */
  settleItemMarks(world: MapWorld): void
  /** From rooms.ts. */
  roomCells?(world: MapWorld): RoomCells | null
  /** From lots.ts. */
  roomBatcher?(world: MapWorld, rooms: RoomCells, compare?: boolean): RoomBatcher
}

export function finishWorld(world: MapWorld, steps: FinishSteps): void {
  flushBatches(world)
  instancePlacements(world, steps)
  tintAlike(world.group)
  steps.settleItemMarks(world)
  lightWorld(world)
  if (renderMode() === 'final' && FINAL_HOOKS.windowGlass) glaze(world.group, FINAL_HOOKS.windowGlass())
  world.group.traverse(setShadowFlags)
  const drift = materialForKind('water').userData.scroll as Texture
  world.anims.push(t => drift.offset.set(0.02 * t, 0.035 * t))
}

function flushBatches(world: MapWorld): void {
  const flush = (batch: BatchBuilder, parent: Object3D): Group => {
    const shapes = batch.flush('decor')
    parent.add(shapes)
    for (const mesh of shapes.children as Mesh[]) {
      if ((mesh.material as Material).name !== 'zone') world.pick.push(mesh)
    }
    return shapes
  }
  if (!world.floors.length) flush(world.batch, world.group)
  for (const floor of world.floors) {
    flush(floor.batch, floor.group)
    floor.walls = flush(floor.wallBatch, floor.group)
    floor.walls.name = 'murs'
    for (const mesh of floor.walls.children as Mesh[]) castFromFront(mesh.material as Material)
  }
}

/**
 * Shadows are cast by the far side of things, which in a corner of two walls lies on the lit wall itself: the lamp
 * next door would draw a bright line there. Paper hangs on walls alone, so its near side may cast them.
 */
function castFromFront(material: Material): void {
  if (material.name === 'wallpaper') material.shadowSide = FrontSide
}

function instancePlacements(world: MapWorld, steps: FinishSteps): void {
  const rooms = (world.parPieces && steps.roomCells?.(world)) || null
  const lots = rooms && renderMode() === 'final' ? lotsParameter() : null
  const batcher = lots && rooms ? steps.roomBatcher?.(world, rooms, lots === 'comparer') : undefined
  const tiles: LodTile[] = (world.lodTiles = [])

  for (const [parent, models] of world.placed) {
    for (const [model, placed] of models) {
      const kept = placed.filter(placement => !placement.off)
      const far = model.userData.lod as Object3D | undefined
      const excluded = batcher && ((mesh: Mesh, p: PlacedInstance) => batcher.prendre(parent, model, mesh, p))
      for (const group of rooms ? splitByRoom(model, kept, rooms) : splitByTile(kept)) {
        if (!far || group === kept) {
          instanceModel(world, parent, model, group, excluded)
          continue
        }
        const near = instanceModel(world, parent, model, group)
        const distant = instanceModel(world, parent, far, group)
        for (const mesh of distant) mesh.visible = false
        const [x, z] = meanPosition(group)
        tiles.push({ x, z, near, far: distant, on: true })
      }
    }
  }
  batcher?.finir((parent, _model, mesh, placements) => {
    instanceMesh(world, parent, _model, mesh, placements)
  })
  if (tiles.length) world.anims.push(() => switchTiles(world, tiles))
}

/** A material with tinted instances and others would look for its program anew at every change between them. */
function tintAlike(root: Object3D): void {
  const all: InstancedMesh[] = []
  root.traverse(object => {
    if ('isInstancedMesh' in object && object.userData.ids) all.push(object as InstancedMesh)
  })
  const tinted = new Set(all.filter(mesh => mesh.instanceColor).map(mesh => mesh.material))
  for (const mesh of all) {
    if (!tinted.has(mesh.material)) continue
    mesh.instanceColor ??= new InstancedBufferAttribute(new Float32Array(3 * mesh.count).fill(1), 3)
  }
}

function switchTiles(world: MapWorld, tiles: readonly LodTile[]): void {
  const eye = world.sky?.position ?? world.camPos
  if (!eye) return
  for (const tile of tiles) {
    const on = (tile.x - eye.x) ** 2 + (tile.z - eye.z) ** 2 < LOD_DISTANCE ** 2
    if (on === tile.on) continue
    tile.on = on
    for (const mesh of tile.near) mesh.visible = on
    for (const mesh of tile.far) mesh.visible = !on
  }
}

/** A short list comes back as it is. */
function splitByTile(placed: PlacedInstance[]): PlacedInstance[][] {
  if (placed.length <= WHOLE_LIST) return [placed]
  return groupBy(
    placed,
    ({ m }) => `${Math.floor(m.elements[12] / TILE)},${Math.floor(m.elements[14] / TILE)}`,
  )
}

/** By the rooms that each piece touches. */
function splitByRoom(model: Object3D, placed: PlacedInstance[], rooms: RoomCells): PlacedInstance[][] {
  const bounds = new Box3().setFromObject(model)
  if (bounds.isEmpty()) return [placed]
  const box = new Box3()
  return groupBy(placed, ({ m }) => rooms.deBoite(box.copy(bounds).applyMatrix4(m), 0.04).join())
}

function groupBy(
  placed: readonly PlacedInstance[],
  keyOf: (p: PlacedInstance) => string,
): PlacedInstance[][] {
  const groups = new Map<string, PlacedInstance[]>()
  for (const placement of placed) {
    const key = keyOf(placement)
    const group = groups.get(key)
    if (group) group.push(placement)
    else groups.set(key, [placement])
  }
  return [...groups.values()]
}

/** One instanced mesh for each mesh of the model. */
function instanceModel(
  world: MapWorld,
  parent: Object3D,
  model: Object3D,
  placements: readonly PlacedInstance[],
  excluded?: (mesh: Mesh, placement: PlacedInstance) => boolean,
): InstancedMesh[] {
  model.updateMatrixWorld(true)
  const made: InstancedMesh[] = []
  model.traverse(object => {
    const mesh = object as Mesh
    if (!mesh.isMesh) return
    const mine = excluded ? placements.filter(placement => !excluded(mesh, placement)) : placements
    if (mine.length) made.push(instanceMesh(world, parent, model, mesh, mine))
  })
  return made
}

const _matrix = new Matrix4()
const _tint = new Color()

function instanceMesh(
  world: MapWorld,
  parent: Object3D,
  model: Object3D,
  mesh: Mesh,
  placements: readonly PlacedInstance[],
): InstancedMesh {
  const instances = new InstancedMesh(mesh.geometry, mesh.material, placements.length)
  instances.name = `${model.name || 'modèle'}:${mesh.name}`
  instances.renderOrder = mesh.renderOrder
  const tinted = placements.some(({ tint }) => tint !== 1)
  placements.forEach(({ m, tint }, i) => {
    instances.setMatrixAt(i, _matrix.multiplyMatrices(m, mesh.matrixWorld))
    if (!tinted) return
    if (typeof tint === 'number') _tint.setRGB(tint, tint, tint)
    else _tint.setRGB(...tint)
    instances.setColorAt(i, _tint)
  })
  instances.userData.ids = placements.map(({ id }) => id)
  instances.userData.ajoure = mesh.userData.ajoure
  instances.userData.loose = mesh.userData.loose
  instances.computeBoundingSphere()
  const { depthMat, distanceMat } = [mesh.material].flat()[0].userData
  if (depthMat) instances.customDepthMaterial = depthMat
  if (distanceMat) instances.customDistanceMaterial = distanceMat
  parent.add(instances)
  if (!model.userData.noPick) world.pick.push(instances)
  return instances
}

function meanPosition(placements: readonly PlacedInstance[]): [number, number] {
  let x = 0
  let z = 0
  for (const { m } of placements) {
    x += m.elements[12]
    z += m.elements[14]
  }
  return [x / placements.length, z / placements.length]
}

function glaze(group: Object3D, glass: Material): void {
  group.traverse(object => {
    const mesh = object as Mesh
    if (mesh.isMesh && (mesh.material as Material).name === 'glass') mesh.material = glass
  })
}

type AnyMaterial = Material & {
  isMeshBasicMaterial?: boolean
  isPointsMaterial?: boolean
  isLineBasicMaterial?: boolean
}

function setShadowFlags(object: Object3D): void {
  const mesh = object as Mesh
  if (!mesh.isMesh) return
  const material = [mesh.material].flat()[0] as AnyMaterial
  const unlit = material.isMeshBasicMaterial || material.isPointsMaterial || material.isLineBasicMaterial
  if (unlit || material.blending === AdditiveBlending) return
  // what receives shadows already was told by its builder whether it throws one
  const casts = mesh.castShadow || !mesh.receiveShadow
  mesh.receiveShadow = true
  mesh.castShadow = casts && (!material.transparent || material.alphaTest > 0)
}

/** `lots` in the address: "1" merges the furniture of each room, "comparer" does so beside the instances. */
function lotsParameter(): string | null {
  const asked = new URLSearchParams(globalThis.location?.search ?? '').get('lots')
  return asked === '1' || asked === 'comparer' ? asked : null
}
