// What a ray of the game meets first: a body as it is posed now, a piece of one, a hat on the ground, the backstop, or
// the world. The laser, the mouse and every shot ask here, and a shot goes from here into the body that it hits.
import { type Mesh, type Object3D, Ray, Raycaster, type SkinnedMesh, Vector3 } from 'three'
import { distanceToSegment } from '../../shared/maths'
import type { Calibre, HitReport, ShootMode } from '../../wounds/types'
import { GONE, GONE_FROM } from '../render/see-through-cut'
import type * as T from '../types'
import { SkinnedRayHit } from './skinned-ray'

/** Metres that a shot reaches. */
const REACH = 60
/** Metres round him on which he aims and shoots through leaves, which aren't in the picture there; and between two of them. */
export const LEAVES = { past: 2.5, step: 0.05 }
/** Metres from an open door's leaf within which somebody stands in it. */
const IN_LEAF = 0.3
/** What a pellet throws up, beside a bullet. */
const PELLET = 0.4

interface ShotOptions {
  strength?: number
  /** Calibre; the damage model's own when not given. */
  size?: Calibre | null
  /** Metres from the muzzle to his shoulder: what stands between them is hit too. */
  back?: number
}

export class Targets implements T.Targets {
  readonly holes: T.BulletHoles
  onImpact: T.Targets['onImpact'] = null
  onBody: T.Targets['onBody'] = null
  private readonly skins = new WeakMap<SkinnedMesh, SkinnedRayHit>()
  private readonly raycaster = new Raycaster()
  private readonly ray = new Ray()
  private readonly beyond = new Ray()
  private readonly behind = new Ray()
  /** Simple meshes of one cast, with whom they belong to. */
  private readonly meshes: Object3D[] = []
  private readonly owners: (T.Shootable | null)[] = []

  constructor(private readonly options: T.TargetsOptions) {
    this.holes = options.holes
  }

  cast(ray: Ray, far = REACH, leaves = 0): T.CastHit | null {
    let hit = this.nearest(ray, far)
    for (let gone = 0; hit && isUnseen(hit, leaves); ) {
      gone = hit.distance + LEAVES.step
      hit = this.nearest(this.beyond.copy(ray).recast(gone), far - gone)
      if (hit) hit.distance += gone
    }
    return hit
  }

  private nearest(ray: Ray, far: number): T.CastHit | null {
    const body = this.castBodies(ray, far)
    const mesh = this.castMeshes(ray, body?.distance ?? far)
    const best = mesh ?? body
    return this.castCover(ray, best?.distance ?? far, best?.owner) ?? best
  }

  /** What stands before `who`, if anybody. People walk into open doors: the leaf that he stands in covers nothing of him. */
  private castCover(ray: Ray, far: number, who?: T.Shootable | null): T.CastHit | null {
    const hit = this.castGround(ray, far)
    if (!who || !hit?.object || !this.standsIn(hit.object, who.c.root.position)) return hit
    const gone = hit.distance + LEAVES.step
    return this.castCover(this.behind.copy(ray).recast(gone), far - gone, who) && hit
  }

  private standsIn(wood: Object3D, { x, z }: Vector3): boolean {
    for (const { w, leaves } of this.options.world()?.W.battants ?? []) {
      for (const { pivot, th0 } of leaves) {
        const { position, rotation } = pivot
        if (rotation.y === th0 || wood.parent?.parent !== pivot) continue
        const width = w / leaves.length
        const [u, v] = [width * Math.cos(rotation.y), -width * Math.sin(rotation.y)]
        return distanceToSegment(x, z, position.x, position.z, position.x + u, position.z + v) < IN_LEAF
      }
    }
    return false
  }

  along(muzzle: Vector3, direction: Vector3, back = 0): T.CastHit | null {
    const { ray } = this
    if (back <= 0) return this.cast(ray.set(muzzle, direction))
    const near = this.cast(ray.set(muzzle, direction).recast(-back), back, back)
    if (near) return Object.assign(near, { distance: near.distance - back })
    return this.cast(ray.set(muzzle, direction), REACH, LEAVES.past)
  }

  /** Runs a shot with another calibre, which lasts no longer than the shot. */
  fire<R>(shooter: ShootMode, size: Calibre | null | undefined, action: () => R): R {
    const before = shooter.size
    if (size) shooter.size = size
    try {
      return action()
    } finally {
      shooter.size = before
    }
  }

  shoot(
    origin: Vector3,
    direction: Vector3,
    { strength = 1, size = null, back }: ShotOptions = {},
  ): ReturnType<T.Targets['shoot']> {
    const struck = this.along(origin, direction, back)
    const owner = struck?.owner
    if (struck?.owner) this.onBody?.(struck, strength)
    const hit = owner
      ? this.fire(owner.shooter, size, () =>
          owner.shooter.fireRay(startOf(struck, origin, direction, back), direction.clone(), strength),
        )
      : null
    if (struck && !hit) this.mark(struck, 1)
    return {
      hit,
      owner: (hit && owner) || null,
      kind: struck?.kind ?? null,
      point: struck?.point.clone() ?? null,
    }
  }

  /** Several rays at once; all that meet one body go into it together. */
  volley(
    origin: Vector3,
    directions: Vector3[],
    { strength = 1, size = null, back }: ShotOptions = {},
  ): ReturnType<T.Targets['volley']> {
    const hits: (HitReport | null)[] = directions.map(() => null)
    const struck = new Map<ShootMode, { owner: T.Shootable; first: T.CastHit; pellets: number[] }>()
    directions.forEach((direction, i) => {
      const hit = this.along(origin, direction, back)
      if (!hit) return
      if (!hit.owner) {
        this.mark(hit, PELLET)
        return
      }
      const group = struck.get(hit.owner.shooter)
      if (group) group.pellets.push(i)
      else struck.set(hit.owner.shooter, { owner: hit.owner, first: hit, pellets: [i] })
    })
    const owners: T.Shootable[] = []
    for (const [shooter, { owner, first, pellets }] of struck) {
      this.onBody?.(first, strength * Math.sqrt(pellets.length))
      const inBody = pellets.map(i => directions[i].clone())
      const from = startOf(first, origin, inBody[0], back)
      const reports = this.fire(shooter, size, () => shooter.fireRays(from, inBody, strength))
      pellets.forEach((i, k) => {
        hits[i] = reports[k] ?? null
      })
      if (reports.some(report => report)) owners.push(owner)
    }
    return { hits, owners }
  }

  /** A hole where something solid was hit, and what flies off it. */
  private mark(hit: T.CastHit, strength: number): void {
    if (hit.owner) return
    if (hit.surface !== 'feuillage' && hit.surface !== 'eau')
      this.holes.add(hit.point, hit.normal, hit.object)
    if (hit.surface) this.onImpact?.(hit, strength)
  }

  private castBodies(ray: Ray, far: number): T.CastHit | null {
    const frame = this.options.frame()
    let best: T.CastHit | null = null
    this.meshes.length = this.owners.length = 0
    const test = (mesh: SkinnedMesh, kind: T.HitKind, owner: T.Shootable) => {
      const hit = this.skinOf(mesh).hit(mesh, ray, best?.distance ?? far, frame)
      if (hit) best = { ...hit, kind, owner }
    }
    for (const owner of this.options.list()) {
      test(owner.c.mesh, owner.m ? 'monstre' : 'cible', owner)
      for (const { root, body } of owner.shooter.pieces) {
        if (!body) continue
        if (this.skinOf(body).frame !== frame) root.updateMatrixWorld(true)
        test(body, 'morceau', owner)
      }
      for (const { mesh } of owner.shooter.loose) {
        this.meshes.push(mesh)
        this.owners.push(owner)
      }
    }
    return best
  }

  /** Loose accessories, as the list of bodies left them, and the backstop. */
  private castMeshes(ray: Ray, far: number): T.CastHit | null {
    const wall = this.options.wall()
    if (wall?.visible) {
      this.meshes.push(wall)
      this.owners.push(null)
    }
    if (!this.meshes.length) return null
    for (const mesh of this.meshes) mesh.updateWorldMatrix(true, false)
    this.raycaster.ray.copy(ray)
    this.raycaster.far = far
    const [hit] = this.raycaster.intersectObjects(this.meshes, false)
    if (!hit?.face || hit.distance >= far) return null
    const owner = this.owners[this.meshes.indexOf(hit.object)]
    const normal = hit.face.normal.clone().transformDirection(hit.object.matrixWorld)
    return { distance: hit.distance, point: hit.point, normal, kind: owner ? 'accessoire' : 'mur', owner }
  }

  private castGround(ray: Ray, far: number): T.CastHit | null {
    const world = this.options.world()
    if (world) {
      const hit = world.cast(ray, far)
      return hit && hit.distance < far ? { ...hit, kind: 'décor', owner: null } : null
    }
    const { origin, direction } = ray
    if (direction.y >= -1e-6) return null
    const distance = -origin.y / direction.y
    if (distance <= 0 || distance >= far) return null
    const point = new Vector3().copy(direction).multiplyScalar(distance).add(origin)
    if (Math.hypot(point.x, point.z) >= this.options.floorR) return null
    return { distance, point, normal: new Vector3(0, 1, 0), kind: 'sol', owner: null }
  }

  private skinOf(mesh: SkinnedMesh): SkinnedRayHit {
    let skin = this.skins.get(mesh)
    if (!skin) this.skins.set(mesh, (skin = new SkinnedRayHit()))
    return skin
  }
}

/** Left out of the picture, it stops nothing that he aims at: leaves round him, and an open door beside the lens. */
function isUnseen({ surface, distance, object }: T.CastHit, leaves: number): boolean {
  if (surface === 'feuillage') return distance < leaves
  const faded = (object as Mesh | undefined)?.geometry.attributes[GONE]
  return !!faded && faded.array[0] > GONE_FROM
}

/** A muzzle that reaches into a body, or behind it, would miss it: then the bullet comes from his shoulder. */
function startOf({ distance }: T.CastHit, muzzle: Vector3, direction: Vector3, back = 0): Vector3 {
  return muzzle.clone().addScaledVector(direction, distance < 0 ? -back : 0)
}
