// Whole floors that nobody can see are left out: one sees from floor to floor by stairs, high rooms, gratings and
// windows only.
import {
  Box3,
  type Camera,
  Frustum,
  type Light,
  Matrix4,
  type Object3D,
  type Scene,
  type SkinnedMesh,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { Refill } from '../../shared/refill'
import { pointsBounds } from '../../world/geo'
import { buildRoomPortals } from '../../world/indoors/rooms'
import type { Bounds, InteriorFloor, MapWorld } from '../../world/types'
import type { FloorCulling } from '../types'
import { type Culler, cullDraws } from './culling'

type Opening = FloorCulling['ouvertures'][number]

/** What one sees through windows, as if it were one more floor. */
const OUTSIDE = 'dehors'
const SLAB = 0.03

const _frustum = new Frustum()
const _view = new Matrix4()
const _eye = new Vector3()
const _box = new Box3()

/** `current` answers the floor that Dada is on. Null in houses with one floor. */
export function installFloorCulling(
  renderer: WebGLRenderer,
  scene: Scene,
  camera: Camera,
  world: MapWorld,
  current: () => string | null,
): FloorCulling | null {
  if (world.floors.length < 2) return null
  const floors = world.floors.toSorted((a, b) => a.elevation - b.elevation)
  const ouvertures = openingsBetween(floors, world)
  /** The ground round the house belongs to this one. */
  const atGround = floors.reduce((a, b) => (Math.abs(b.elevation) < Math.abs(a.elevation) ? b : a))
  const storeys = floors.map((floor, i) => new Storey(floor, floors[i + 1]?.elevation ?? Infinity))
  const reached = new Set<string>()
  const queue: { id: string; by: Box3 | null }[] = []
  const hidden = new Refill<Object3D>()
  const isReached = (id: string) => reached.has(id)

  const reach = (id: string, by: Box3 | null) => {
    if (reached.has(id)) return
    reached.add(id)
    queue.push({ id, by })
  }
  const culling: FloorCulling & Culler = {
    actif: true,
    miroirs: false,
    ouvertures,
    caches: 0,
    choisir() {
      camera.updateWorldMatrix(true, false)
      _eye.setFromMatrixPosition(camera.matrixWorld)
      _frustum.setFromProjectionMatrix(
        _view.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse),
      )
      const far = (scene.fog as { far?: number } | null)?.far ?? Infinity
      reached.clear()
      queue.length = 0
      reach((floors.findLast(({ elevation }) => elevation <= _eye.y + 0.1) ?? floors[0]).id, null)
      const mine = current()
      if (mine) reach(mine, null)
      for (const { id, by } of queue) {
        if (id === OUTSIDE) reach(atGround.id, null)
        for (const { box, ids } of ouvertures) {
          if (!ids.includes(id) || ids.every(isReached)) continue
          if (by && id !== OUTSIDE && !box.intersectsBox(by)) continue
          if (box.distanceToPoint(_eye) > far || !_frustum.intersectsBox(box)) continue
          for (const other of ids) reach(other, box)
        }
      }
      culling.caches = 0
      for (const storey of storeys) {
        const { id, group } = storey.floor
        if (reached.has(id) || !group.visible || storey.lit) continue
        culling.caches++
        for (const object of storey.within) if (object.visible) hidden.add(object)
      }
      return hidden.done().length > 0
    },
    cacher() {
      for (const object of hidden.list) object.visible = false
    },
    montrer() {
      for (const object of hidden.list) object.visible = true
    },
  }
  cullDraws(renderer, scene, camera, culling)
  return culling
}

/** What can be hidden of a floor, looked up again when something is put there or taken away. */
class Storey {
  private children = -1
  private holdsLight = false
  private readonly hideable: Object3D[] = []

  /** `top`: where the next floor begins. */
  constructor(
    readonly floor: InteriorFloor,
    private readonly top: number,
  ) {}

  /** Without its lamps, the rest of the house would go dark. */
  get lit(): boolean {
    this.refresh()
    return this.holdsLight
  }

  /** Not its slab, which is a ceiling from below, nor a chimney that comes up through the next floor. */
  get within(): readonly Object3D[] {
    this.refresh()
    return this.hideable
  }

  private refresh(): void {
    const { group } = this.floor
    if (this.children === group.children.length) return
    this.children = group.children.length
    this.holdsLight = false
    this.hideable.length = 0
    group.traverse(object => {
      this.holdsLight ||= !!(object as Light).isLight
    })
    for (const child of group.children) this.gather(child)
  }

  private gather(object: Object3D): void {
    const { min, max } = _box.setFromObject(object)
    if (min.y > this.floor.elevation - SLAB && max.y < this.top + SLAB && !walks(object)) {
      this.hideable.push(object)
    } else for (const child of object.children) this.gather(child)
  }
}

function walks(object: Object3D): boolean {
  return !!(object as SkinnedMesh).isSkinnedMesh || object.children.some(walks)
}

function openingsBetween(floors: InteriorFloor[], world: MapWorld): Opening[] {
  const openings: Opening[] = []
  const between = (a: number, b: number) =>
    floors.filter(({ elevation }) => elevation > a - 0.05 && elevation < b + 0.05).map(({ id }) => id)
  const open = ([x0, z0, x1, z1]: Bounds, margin: number, low: number, high: number, joined: string[]) => {
    const ids = [...new Set(joined)]
    if (ids.length < 2) return
    const box = new Box3(
      new Vector3(x0 - margin, low, z0 - margin),
      new Vector3(x1 + margin, high, z1 + margin),
    )
    openings.push({ box, ids })
  }

  for (const { corners, e0, e1, from, to } of world.stairs) {
    const low = Math.min(e0, e1)
    const high = Math.max(e0, e1)
    const ends = to === null ? [from] : [from, to]
    open(pointsBounds(corners), 0.5, low - 0.3, high + 2.5, [...ends, ...between(low, high)])
  }
  for (const { o, bb, floor: id } of world.polys) {
    const floor = floors.find(f => f.id === (o.floor ?? id ?? 'f0'))
    const height = o.height || floor?.height || 0
    if (o.type !== 'room' || !floor || height <= floor.height + 0.2) continue
    const top = floor.elevation + height
    open(bb, 0.5, floor.elevation - 0.3, top + 0.3, between(floor.elevation, top))
  }
  const rooms = buildRoomPortals(world)
  for (const { a, box } of rooms?.dehors ?? []) {
    openings.push({ box, ids: [rooms!.cells[a].floor, OUTSIDE] })
  }
  for (const item of world.map.items) {
    if (item.type !== 'wall' || item.kind !== 'grillage' || (item.pts?.length ?? 0) < 2) continue
    const floor = world.floorOf(item)
    const below = floors[floors.indexOf(floor) - 1]
    if (!below) continue
    open(pointsBounds(item.pts!), 3, below.elevation - 0.3, floor.elevation + 1.6, [floor.id, below.id])
  }
  return openings
}
