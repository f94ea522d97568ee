// Every ray against the built map: what a shot hits, who sees whom, and what stands between Dada and his camera.
import { type Material, type Mesh, type Object3D, type Ray, Raycaster, Vector3 } from 'three'
import { renderMode } from '../../world/models/catalog'
import { standsOpen } from '../../world/scene/doors'
import { hitNormal } from '../../world/scene/world'
import { surfaceOf } from '../../world/surfaces'
import type { HingedLeaf, MapWorld } from '../../world/types'
import type { SurfaceKind, WorldCast } from '../types'
import { buildRayGrid, type RayGrid } from './raygrid'
import type { WorldGround } from './world-ground'

/** From somebody's eyes down to the floor that he stands on, about. */
const EYES = 1.2
/** What a look passes through at most. */
const PANES_MAX = 6
const PANE = 0.02
/** Two points closer than this see each other. */
const SAME = 0.001
/** Panelling stands this far in front of a room's walls, and rays don't meet it: holes would lie behind it. */
const DRESSING = 0.023

const _from = new Vector3()
const _way = new Vector3()

export class WorldSight {
  private readonly raycaster = new Raycaster()
  private readonly pickables: Mesh[]
  private all: RayGrid | null = null
  private solid: RayGrid | null = null
  /** By their pivots. */
  private readonly leaves: ReadonlyMap<Object3D | null | undefined, HingedLeaf>

  constructor(
    private readonly world: MapWorld,
    private readonly ground: WorldGround,
  ) {
    this.pickables = (world.pick as Mesh[]).filter(({ isMesh, visible }) => isMesh && visible)
    this.leaves = new Map(
      (world.battants ?? []).flatMap(({ leaves }) => leaves).map(leaf => [leaf.pivot, leaf]),
    )
  }

  /** `past`: through the leaves of open doors, which fade before the camera. */
  cast(ray: Ray, far = 80, past = false): WorldCast | null {
    // some things only stop the camera, and are never drawn
    this.all ??= buildRayGrid(this.pickables.filter(mesh => [mesh.material].flat()[0].visible))
    const mesh = this.nearest(this.all, ray.origin, ray.direction, far, past)
    const soil = this.world.rayGround?.(ray.origin, ray.direction, mesh?.distance ?? far)
    if (soil && soil.distance < (mesh?.distance ?? Infinity)) {
      const { distance, point, normal } = soil
      return { distance, point, normal, surface: this.ground.kindAt(point.x, point.z) }
    }
    if (!mesh) return null
    const normal = hitNormal(mesh as typeof mesh & { face: NonNullable<typeof mesh.face> })
    if (isDressedWall(mesh.object as Mesh)) mesh.point.addScaledVector(normal, DRESSING)
    const { distance, point, object } = mesh
    return { distance, point, normal, surface: meshSurface(object as Mesh), object }
  }

  /** Blocked by every mesh, and by the colliders that a camera can't pass. */
  vue(a: Vector3, b: Vector3, margin = 0.25): boolean {
    const floor = this.ground.floorAt(a.y - EYES)
    const together = floor === this.ground.floorAt(b.y - EYES)
    if (together && this.world.obstacles.cast(a.x, a.z, b.x, b.z, floor ?? '*') < 1) return false
    const length = a.distanceTo(b)
    if (length < SAME) return true
    const { ray } = this.raycaster
    ray.origin.copy(a)
    ray.direction.subVectors(b, a).divideScalar(length)
    const hit = this.cast(ray, length)
    return !hit || hit.distance > length - margin
  }

  /** Through glass and foliage. */
  voit(a: Vector3, b: Vector3, margin = 0.1): boolean {
    const length = a.distanceTo(b)
    if (length < SAME) return true
    const way = _way.subVectors(b, a).divideScalar(length)
    const solid = this.solidGrid()
    let travelled = 0
    for (let pane = 0; pane < PANES_MAX && travelled < length - margin; pane++) {
      const hit = this.nearest(solid, _from.copy(a).addScaledVector(way, travelled), way, length - travelled)
      if (!hit) break
      travelled += hit.distance
      if (isOpaque(hit.object as Mesh, hit.face!.materialIndex)) {
        if (travelled <= length - margin) return false
        break
      }
      travelled += PANE
    }
    const soil = this.world.rayGround?.(a, way, length)
    return !soil || soil.distance >= length - margin
  }

  /** Metres from `from` at which the camera must stop. The leaves of open doors fade before it. */
  blockCamera(from: Vector3, to: Vector3): number | null {
    const length = from.distanceTo(to)
    if (length < SAME) return null
    const way = _way.subVectors(to, from).divideScalar(length)
    const mesh = this.nearest(this.solidGrid(), from, way, length, true)
    const soil = this.world.rayGround?.(from, way, mesh?.distance ?? length)
    return soil?.distance ?? mesh?.distance ?? null
  }

  /** Balusters would shake the camera, which keeps clear of the steps themselves by their slope. */
  private solidGrid(): RayGrid {
    this.solid ??= buildRayGrid(
      this.pickables.filter(mesh => meshSurface(mesh) !== 'feuillage' && !mesh.userData.ajoure),
    )
    return this.solid
  }

  private nearest(grid: RayGrid, origin: Vector3, direction: Vector3, far: number, past = false) {
    const { raycaster, leaves } = this
    raycaster.ray.set(origin, direction)
    raycaster.near = 0
    raycaster.far = far
    for (;;) {
      const hit = grid.premier(raycaster)
      const leaf = past && leaves.get(hit?.object.parent?.parent)
      if (!hit || !leaf || !standsOpen(leaf)) return hit
      raycaster.near = hit.distance + PANE
    }
  }
}

function isDressedWall({ material }: Mesh): boolean {
  return !Array.isArray(material) && material.name === 'wallpaper' && renderMode() === 'final'
}

export function meshSurface({ material }: Mesh): SurfaceKind {
  return surfaceOf([material].flat()[0]?.name)
}

function isOpaque({ material }: Mesh, index: number): boolean {
  const { transparent, alphaTest }: Material = Array.isArray(material)
    ? (material[index] ?? material[0])
    : material
  return !transparent || alphaTest > 0
}

type Drawn = Object3D & {
  isPoints?: boolean
  isLine?: boolean
  isSprite?: boolean
  material?: Material | Material[]
}

/** What the passes that read depth must leave out. */
export function seeThroughObjects({ group }: MapWorld): Object3D[] {
  const found: Object3D[] = []
  group.traverse(object => {
    if (object !== group && isSeeThrough(object)) found.push(object)
  })
  return found
}

function isSeeThrough(object: Drawn): boolean {
  if (object.isPoints || object.isLine || object.isSprite) return true
  if (object.name === 'brume' || object.name === 'ciel') return true
  const material = object.material && [object.material].flat()[0]
  return !!material && material.transparent && !(material.alphaTest > 0)
}
