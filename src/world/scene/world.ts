// A built map: everything drawn, and the lists by which the rest of the game walks on it, bumps into it,
// points at it and lights it. A builder makes it and installs its ground queries; item handlers fill it.

import {
  type Face,
  Group,
  type InstancedMesh,
  type Intersection,
  Matrix3,
  Matrix4,
  type Mesh,
  type Object3D,
  type PointLight,
  type Raycaster,
  Vector3,
} from 'three'
import { DEGREES } from '../../shared/maths'
import { inBounds, pointInPolygon } from '../geo'
import { pickItemId } from '../models/batch'
import { catalogModel } from '../models/catalog'
import type {
  BatchBuilder,
  MapWorld as BuiltWorld,
  FrameCallback,
  FurnitureTop,
  InteriorFloor,
  ItemOwner,
  LabelOptions,
  LightRequest,
  MapDocument,
  MapItem,
  PlacedInstance,
  StairsRecord,
  Tint,
  WallOpening,
  WorldDoor,
  WorldHit,
  WorldLabel,
  WorldPoly,
  WorldSpawn,
} from '../types'
import { CollisionGrid } from './collision'

/** Which area wins where several lie under a point. */
const POLY_RANKS: ReadonlyMap<string, number> = new Map([
  ['room', 0],
  ['water', 1],
  ['zone', 2],
  ['forest', 3],
])

const _world = new Matrix4()
const _instance = new Matrix4()
const _normals = new Matrix3()

export class MapWorld implements BuiltWorld {
  stats: Record<string, unknown> = {}
  readonly map: MapDocument
  readonly kind: string
  readonly group = new Group()
  readonly items: Map<string, MapItem>
  pick: Object3D[] = []
  soft: Object3D[] = []
  labels: WorldLabel[] = []
  anims: FrameCallback[] = []
  lightReqs: LightRequest[] = []
  lights: PointLight[] = []
  obstacles = new CollisionGrid()
  doors: WorldDoor[] = []
  polys: WorldPoly[] = []
  placed = new Map<Object3D, Map<Object3D, PlacedInstance[]>>()
  stairs: StairsRecord[] = []
  floors: InteriorFloor[] = []
  claimed = new Set<string>()
  spawn: WorldSpawn | null = null

  // installed by the builder of this kind of map
  declare size: [number, number]
  declare batchOf: BuiltWorld['batchOf']
  declare parentOf: BuiltWorld['parentOf']
  declare baseY: BuiltWorld['baseY']
  declare ground: BuiltWorld['ground']
  declare heightAt: BuiltWorld['heightAt']
  declare walkAt: BuiltWorld['walkAt']
  declare normalAt: BuiltWorld['normalAt']
  declare rayGround: BuiltWorld['rayGround']
  declare batch: BatchBuilder
  declare waterLevel: number
  declare terrain: Mesh
  declare minH: number
  declare blockers: BuiltWorld['blockers']
  declare parPieces: boolean
  declare floorOf: BuiltWorld['floorOf']
  declare openings: Map<string, WallOpening[]>
  declare furn: FurnitureTop[]
  declare furnTop: BuiltWorld['furnTop']

  constructor(map: MapDocument) {
    this.map = map
    this.kind = map.kind
    this.group.name = `monde:${map.id}`
    this.items = new Map(map.items.map(item => [item.id, item]))
  }

  /** Null, and no label, when the text is empty. */
  label(text: string, x: number, y: number, z: number, options: LabelOptions = {}): WorldLabel | null {
    if (!text) return null
    const label: WorldLabel = { text, x, y, z, max: 60, ...options }
    this.labels.push(label)
    return label
  }

  add<T extends Object3D>(object: T, item: ItemOwner, pickable = true): T {
    object.userData.itemId = item.id
    this.parentOf(item as MapItem).add(object)
    if (pickable) this.pick.push(object)
    return object
  }

  /** One more copy of a shared model, drawn in the order of the calls. */
  placeModel(item: ItemOwner, model: Object3D, matrix: Matrix4, tint: Tint = 1): PlacedInstance {
    const parent = this.parentOf(item as MapItem)
    let models = this.placed.get(parent)
    if (!models) this.placed.set(parent, (models = new Map()))
    let instances = models.get(model)
    if (!instances) models.set(model, (instances = []))
    const instance: PlacedInstance = { m: matrix, id: item.id, tint }
    instances.push(instance)
    return instance
  }

  /** A group of the item's own with its catalogue model, or with the fallback as it is. */
  marker(item: MapItem, fallback: Object3D, scale = 1): Group {
    const marker = new Group()
    const model = catalogModel(item)
    if (!model) return marker.add(fallback.clone())
    const { root, entry } = model
    const copy = new Group().add(root.clone())
    copy.scale.setScalar(entry.scale * scale)
    copy.rotation.y = entry.rotY * DEGREES
    copy.position.set(...entry.offset)
    return marker.add(copy)
  }

  light(request: LightRequest): void {
    this.lightReqs.push(request)
  }

  /** The room, water, zone or forest at a point, in this order. */
  polyAt(x: number, z: number, floor: string | null = null): MapItem | null {
    let best: MapItem | null = null
    let bestRank = Number.POSITIVE_INFINITY
    for (const poly of this.polys) {
      if (floor && poly.floor && poly.floor !== floor) continue
      const rank = POLY_RANKS.get(poly.o.type) ?? POLY_RANKS.size
      if (rank >= bestRank || !inBounds(poly.bb, x, z) || !pointInPolygon(poly.pts, x, z)) continue
      best = poly.o
      bestRank = rank
    }
    return best
  }

  /** What a ray meets first, of what shows and of the ground. */
  raycast(raycaster: Raycaster, floor: string | null = null): WorldHit | null {
    const object = raycaster.intersectObjects(this.pick.filter(isShown), true).find(isSolidHit)
    let hit: WorldHit | null = object
      ? {
          point: object.point.clone(),
          normal: hitNormal(object),
          id: pickItemId(object),
          object: object.object,
          distance: object.distance,
        }
      : null
    const { origin, direction } = raycaster.ray
    const ground = this.rayGround?.(origin, direction, hit?.distance ?? raycaster.far)
    if (ground && (!hit || ground.distance < hit.distance)) hit = ground
    if (hit && hit.id === null) hit.id = this.polyAt(hit.point.x, hit.point.z, floor)?.id ?? null
    return hit
  }

  /** The trigger that a ray meets, when nothing stands before it. */
  softHit(raycaster: Raycaster, maxDistance = Number.POSITIVE_INFINITY): string | null {
    const [hit] = raycaster.intersectObjects(this.soft.filter(isShown), false)
    return hit && hit.distance < maxDistance ? (hit.object.userData.itemId ?? null) : null
  }
}

/** True when neither the object nor anything above it is hidden. */
export function isShown(object: Object3D): boolean {
  for (let o: Object3D | null = object; o; o = o.parent) if (!o.visible) return false
  return true
}

/** In world space, the instance's own turn included; straight up when the hit has no face. */
export function hitNormal(hit: {
  face?: Pick<Face, 'normal'> | null
  object: Object3D
  instanceId?: number
}): Vector3 {
  if (!hit.face) return new Vector3(0, 1, 0)
  _world.copy(hit.object.matrixWorld)
  if (hit.instanceId !== undefined && (hit.object as InstancedMesh).isInstancedMesh) {
    ;(hit.object as InstancedMesh).getMatrixAt(hit.instanceId, _instance)
    _world.multiply(_instance)
  }
  return hit.face.normal.clone().applyNormalMatrix(_normals.getNormalMatrix(_world)).normalize()
}

function isSolidHit({ object }: Intersection): boolean {
  const kind = object as Object3D & { isSprite?: boolean; isLine?: boolean }
  return !kind.isSprite && !kind.isLine && isShown(object)
}
