// What no mirror draws: weather, grass, the mirrors themselves, and whatever is too far away.

import {
  Box3,
  type InstancedMesh,
  type Light,
  type Material,
  type Mesh,
  type Object3D,
  type Scene,
  Vector3,
} from 'three'
import type { MapWorld } from '../../world/types'
import type { InstanceSource } from './miroirs-instances'

const HIDDEN_IN_REFLECTIONS = new Set([
  'brume',
  'pluie',
  'éclaboussures',
  'flaques : gouttelettes',
  'flaques : éclaboussures',
  'feuilles au vent',
  // What lies flat on the ground: puddles show what stands above it.
  'sous-bois',
  'bourrelet de terre',
  'terre retournée',
  'ornières',
  'sol brûlé',
])
const GRASS_MATERIAL_PATTERN = /^final:grass:/
const HIDDEN_SCENE_OBJECTS = new Set(['notes'])
/** Metres that a person reaches up from where he stands. */
const TALL = 2

const _at = new Vector3()

/** Hides things for a while. */
export class Curtain {
  private readonly hidden: Object3D[] = []

  hide(object: Object3D): void {
    if (!object.visible) return
    object.visible = false
    this.hidden.push(object)
  }

  lift(): void {
    while (this.hidden.length) this.hidden.pop()!.visible = true
  }
}

/** The world's objects, sorted once by what mirrors do with them. */
export class SceneLists {
  readonly never = new Set<Object3D>()
  /** The instanced meshes that proxies stand for. */
  readonly sources: InstanceSource[] = []
  private readonly culled: { object: Object3D; box: Box3 }[] = []
  /** Where they are now decides. */
  private readonly people: Object3D[] = []
  private readonly children: number
  /** The meshes of tiles with two levels of detail: true for those of the level that is mirrored. */
  private readonly levels = new Map<Object3D, boolean>()

  constructor(
    private readonly world: MapWorld,
    private readonly surfaces: ReadonlySet<Object3D>,
    private readonly lod: boolean,
  ) {
    for (const { near, far } of world.lodTiles ?? []) {
      for (const mesh of near) this.levels.set(mesh, !lod)
      for (const mesh of far) this.levels.set(mesh, lod)
    }
    this.children = world.group.children.length
    this.sort(world.group)
  }

  stale(lod: boolean): boolean {
    return lod !== this.lod || this.children !== this.world.group.children.length
  }

  hasSourcesOf({ sources }: SceneLists): boolean {
    return (
      sources.length === this.sources.length && sources.every(({ mesh }, i) => mesh === this.sources[i].mesh)
    )
  }

  hide(curtain: Curtain, scene: Scene): void {
    for (const object of this.never) curtain.hide(object)
    for (const child of scene.children) {
      if (child.userData.noReflet || HIDDEN_SCENE_OBJECTS.has(child.name)) curtain.hide(child)
    }
  }

  hideBeyond(curtain: Curtain, eye: Vector3, reach: number): void {
    for (const { object, box } of this.culled) if (box.distanceToPoint(eye) > reach) curtain.hide(object)
    for (const object of this.people) {
      const far = _at.setFromMatrixPosition(object.matrixWorld).distanceTo(eye) > reach + TALL
      if (far && !holdsLight(object)) curtain.hide(object)
    }
  }

  private sort(object: Object3D): void {
    if (this.neverShows(object)) {
      this.never.add(object)
      return
    }
    if (object.frustumCulled && 'isInstancedMesh' in object) {
      const level = this.levels.get(object)
      this.never.add(object)
      if (level !== false)
        this.sources.push({ mesh: object as InstancedMesh, always: level || !!object.userData.seau })
    } else if (object.frustumCulled && !('isSprite' in object) && !holdsLight(object)) {
      const box = ownBox(object)
      if (!box.isEmpty() && Number.isFinite(box.max.distanceTo(box.min))) this.culled.push({ object, box })
    }
    if ('isSkinnedMesh' in object) this.people.push(object)
    for (const child of object.children) this.sort(child)
  }

  private neverShows(object: Object3D): boolean {
    return (
      object === this.world.sky ||
      object.userData.noReflet ||
      HIDDEN_IN_REFLECTIONS.has(object.name) ||
      this.surfaces.has(object) ||
      GRASS_MATERIAL_PATTERN.test(firstMaterial(object)?.name ?? '')
    )
  }
}

export function firstMaterial(object: Object3D): Material | undefined {
  const { material } = object as Mesh
  return Array.isArray(material) ? material[0] : material
}

/** Such a thing is never hidden: with one light less, every material would be compiled again. */
export function holdsLight(object: Object3D): boolean {
  return (object as Light).isLight || object.children.some(holdsLight)
}

/** In the world, without its children; empty for what has no geometry. */
export function ownBox(object: Object3D): Box3 {
  const { geometry } = object as Partial<Mesh>
  if (!geometry) return new Box3()
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  return geometry.boundingBox!.clone().applyMatrix4(object.matrixWorld)
}
