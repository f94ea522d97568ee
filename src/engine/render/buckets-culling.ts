// Of the trees, walls and grass of a map, each pass draws only what it can see: the picture, the sun's shadow, and
// the shadows of lamps. One frame needs all three choices, so each has a mesh of its own for every bucket.
import {
  Box3,
  type Camera,
  DynamicDrawUsage,
  type Frustum,
  type FrustumArray,
  type InstancedBufferAttribute,
  InstancedMesh,
  type Light,
  type Material,
  Matrix4,
  type Mesh,
  type Object3D,
  type Scene,
  Sphere,
  type SpotLight,
  type WebGLRenderer,
} from 'three'
import { farForm } from '../../world/models/far-form'
import type { MapWorld } from '../../world/types'
import type { InstanceBucket, InstanceBuckets } from '../types'
import { likeBucket, shows } from './buckets'
import { ACROSS, EyeView, LampView, OUTSIDE, type ShadowView, SunView, type View } from './buckets-views'

const LEEWAY = {
  picture: { metres: 0.5, radians: 0.04, zoom: 0.015 },
  /** There are few of them, and a choice costs as much. */
  shadows: { metres: 1, radians: 0.12, zoom: 0.05 },
}
/** Metres by which the wind may carry a crown. */
const WIND = 1
/**
 * What weighs so many triangles is drawn in a lighter form from so many metres on. Corners that lie so close to one
 * another there fall into one pixel.
 */
const LIGHTER = { triangles: 400, from: 45, cell: 0.1 }

/** Lets each pass over this scene choose for itself. Only this camera's pictures do: mirrors draw no buckets. */
export function cullInstances(
  renderer: WebGLRenderer,
  scene: Scene,
  camera: Camera,
  world: MapWorld,
  buckets: InstanceBuckets,
): void {
  const { seaux } = buckets
  const stocks = seaux.map(stockOf)
  const eye = new EyeView(LEEWAY.picture)
  /** Flames burn through it. */
  const clear = new EyeView(LEEWAY.picture)
  const shadowed = new EyeView(LEEWAY.shadows)
  const chosen = new Set<Object3D>(seaux.map(({ mesh }) => mesh))
  world.group.traverse(object => {
    if (isStill(object) && isFogged(object) && !chosen.has(object) && !object.userData.seau) {
      loseInFog(object, eye, buckets)
    }
  })
  const sun = new SunView(shadowed, _box.setFromObject(world.terrain ?? world.group).min.y)
  const lamps = new LampView()
  const picture = seaux.flatMap((bucket, i) => {
    const far = lighterMesh(buckets, bucket)
    if (!far) return new Choice(bucket, stocks[i], bucket.mesh)
    return [bucket.mesh, far].map(
      mesh =>
        new Choice(
          bucket,
          stocks[i],
          mesh,
          (x, y, z) => eye.isBeyond(LIGHTER.from, x, y, z) === (mesh === far),
        ),
    )
  })
  const viewOf = ({ mesh }: Choice) => (isFogged(mesh) ? eye : clear)
  const seenBy = picture.map(viewOf)
  const shadows = (view: ShadowView) =>
    seaux.flatMap((bucket, i) =>
      bucket.im.castShadow ? new Choice(bucket, stocks[i], shadowMesh(bucket, view)) : [],
    )
  const [bySun, byLamps] = [shadows(sun), shadows(lamps)]
  for (const { mesh } of seaux) mesh.castShadow = false
  buckets.tries = true

  let filled = -1
  const before = scene.onBeforeRender
  scene.onBeforeRender = function (...shot) {
    before.apply(this, shot)
    if (shot[2] !== camera || !buckets.actif) return
    if (camera.userData.toutVoir) {
      // what is compiled has to be drawn once, but not the whole forest
      for (const choices of [picture, bySun, byLamps]) for (const choice of choices) choice.sample()
      filled = -1
      return
    }
    const fog = scene.fog as { far?: number } | null
    const far = fog?.far ?? Infinity
    const refilled = filled !== buckets.remplis
    filled = buckets.remplis
    if (shadowed.look(camera, far) || refilled) sun.stale = true
    clear.look(camera, Infinity)
    if (!eye.look(camera, far) && !refilled) return
    for (let i = 0; i < picture.length; i++) picture[i].make(seenBy[i])
  }

  const { shadowMap } = renderer
  const draw = shadowMap.render
  let sampled = false
  const choose = (lights: Light[]) => {
    sun.served.length = lamps.served.length = 0
    if (!buckets.actif) return
    for (const light of lights) {
      // lamps that nobody walks under would keep the shadows of the samples
      if (sampled) (light as SpotLight).shadow.needsUpdate = true
      ;('isDirectionalLight' in light ? sun : lamps).take(light)
    }
    sampled = false
    if (sun.served.length && sun.stale) {
      sun.stale = false
      for (const choice of bySun) choice.make(sun)
    }
    if (lamps.served.length) for (const choice of byLamps) choice.make(lamps)
  }
  shadowMap.render = (lights, what, by) => {
    if (what === scene && (shadowMap.autoUpdate || shadowMap.needsUpdate)) {
      if (by.userData.toutVoir) sampled = true
      else choose(lights)
    }
    eye.looking = false
    draw.call(shadowMap, lights, what, by)
    eye.looking = true
  }
}

/** What stands where it was built, and isn't chosen instance by instance. */
function isStill(object: Object3D): object is Mesh {
  const { isMesh, matrixAutoUpdate, frustumCulled } = object as Mesh
  return isMesh && !matrixAutoUpdate && frustumCulled && !('isSkinnedMesh' in object)
}

function isFogged({ material }: Mesh): boolean {
  return [material].flat().every(({ fog }: Material & { fog?: boolean }) => fog)
}

/** Leaves a mesh out of every pass while it lies behind the fog, low over the horizon. */
function loseInFog(mesh: Mesh, eye: EyeView, buckets: InstanceBuckets): void {
  const bounded = (mesh as InstancedMesh).isInstancedMesh ? (mesh as InstancedMesh) : mesh.geometry
  if (!bounded.boundingBox) bounded.computeBoundingBox()
  const box = bounded.boundingBox!.clone().applyMatrix4(mesh.matrixWorld)
  const { center, radius } = box.getBoundingSphere(new Sphere())
  mesh.intersectsFrustum = frustum =>
    !(buckets.actif && eye.loses(center, radius, box.max.y)) && frustum.intersectsObject(mesh)
}

/** The instances of one source mesh, as spheres in the world. */
interface Stock {
  part: InstanceBucket['parts'][number]
  /** x, y, z and radius of each. */
  spheres: Float32Array
  whole: Sphere
  /** Its first instance's number within the bucket. */
  first: number
}

const _sphere = new Sphere()
const _box = new Box3()
const _matrix = new Matrix4()

function stockOf({ parts }: InstanceBucket): Stock[] {
  let first = 0
  return parts.map(part => {
    const [, mesh] = part
    const { geometry, count, matrixWorld } = mesh
    if (!geometry.boundingSphere) geometry.computeBoundingSphere()
    if (!mesh.boundingSphere) mesh.computeBoundingSphere()
    const spheres = new Float32Array(4 * count)
    for (let i = 0; i < count; i++) {
      mesh.getMatrixAt(i, _matrix)
      const { center, radius } = _sphere
        .copy(geometry.boundingSphere!)
        .applyMatrix4(_matrix.premultiply(matrixWorld))
      center.toArray(spheres, 4 * i)
      spheres[4 * i + 3] = radius + WIND
    }
    const whole = mesh.boundingSphere!.clone().applyMatrix4(matrixWorld)
    whole.radius += WIND
    first += count
    return { part, spheres, whole, first: first - count }
  })
}

/** What one mesh draws of its bucket. Who stays in his place isn't sent to the graphics card again. */
class Choice {
  private readonly chosen: Int32Array

  constructor(
    private readonly bucket: InstanceBucket,
    private readonly stocks: readonly Stock[],
    readonly mesh: InstancedMesh,
    /** Whether it draws what stands at a place; without, it draws all. */
    private readonly takes?: (x: number, y: number, z: number) => boolean,
  ) {
    this.chosen = new Int32Array(bucket.n).fill(-1)
    mesh.instanceMatrix.setUsage(DynamicDrawUsage)
  }

  make(view: View): void {
    const { mesh, chosen, stocks } = this
    const { v } = this.bucket
    let count = 0
    let from = chosen.length
    let to = 0
    for (let s = 0; s < stocks.length; s++) {
      const { part, spheres, whole, first } = stocks[s]
      if (!shows(part[0], v)) continue
      const { x, y, z } = whole.center
      const side = view.side(x, y, z, whole.radius)
      if (side === OUTSIDE) continue
      for (let i = 0, k = 0; k < spheres.length; i++, k += 4) {
        if (
          side === ACROSS &&
          view.side(spheres[k], spheres[k + 1], spheres[k + 2], spheres[k + 3]) === OUTSIDE
        ) {
          continue
        }
        if (this.takes && !this.takes(spheres[k], spheres[k + 1], spheres[k + 2])) continue
        if (chosen[count] !== first + i) {
          chosen[count] = first + i
          this.take(part[1], i, count)
          if (count < from) from = count
          to = count + 1
        }
        count++
      }
    }
    mesh.count = count
    mesh.visible = count > 0
    if (to > from) this.send(from, to)
  }

  /** At least one, whichever. */
  sample(): void {
    const { mesh, chosen } = this
    if (mesh.count) return
    mesh.count = 1
    mesh.visible = true
    if (chosen[0] >= 0) return
    this.take(this.stocks[0].part[1], 0, 0)
    this.send(0, 1)
  }

  private take(from: InstancedMesh, i: number, place: number): void {
    const { instanceMatrix, instanceColor } = this.mesh
    copy(from.instanceMatrix, i, instanceMatrix, place, 16)
    if (instanceColor) copy(from.instanceColor!, i, instanceColor, place, 3)
  }

  private send(from: number, to: number): void {
    const { instanceMatrix, instanceColor } = this.mesh
    send(instanceMatrix, 16 * from, 16 * to)
    if (instanceColor) send(instanceColor, 3 * from, 3 * to)
  }
}

function copy(
  { array: source }: InstancedBufferAttribute,
  i: number,
  { array: target }: InstancedBufferAttribute,
  place: number,
  size: number,
): void {
  for (let k = 0; k < size; k++) target[place * size + k] = source[i * size + k]
}

/** An earlier choice may still be waiting for its frame. */
function send(attribute: InstancedBufferAttribute, from: number, to: number): void {
  const [waiting] = attribute.updateRanges
  if (waiting) {
    const end = Math.max(waiting.start + waiting.count, to)
    waiting.start = Math.min(waiting.start, from)
    waiting.count = end - waiting.start
  } else attribute.addUpdateRange(from, to - from)
  attribute.needsUpdate = true
}

/** Null for what is light already, and for trees, which have their own far form. */
function lighterMesh(buckets: InstanceBuckets, bucket: InstanceBucket): InstancedMesh | null {
  const { n, im, v, mesh } = bucket
  const { index, attributes } = im.geometry
  if (v !== 'fixe' || (index ?? attributes.position).count < 3 * LIGHTER.triangles) return null
  const geometry = farForm(im.geometry, LIGHTER.cell)
  if (!geometry) return null
  const far = likeBucket(new InstancedMesh(geometry, im.material, n), bucket)
  far.name = `${mesh.name}:allégé`
  far.castShadow = false
  far.intersectsFrustum = () => buckets.actif
  mesh.parent!.add(far)
  return far
}

/** Drawn for the lights of its view alone, never in a picture. */
class ShadowMesh extends InstancedMesh {
  view!: ShadowView

  override intersectsFrustum(frustum: Frustum | FrustumArray): boolean {
    return this.view.served.includes(frustum)
  }
}

function shadowMesh(bucket: InstanceBucket, view: ShadowView): InstancedMesh {
  const mesh = likeBucket(new ShadowMesh(bucket.im.geometry, bucket.im.material, bucket.n), bucket)
  mesh.name = `ombre:${bucket.mesh.name}`
  mesh.view = view
  bucket.mesh.parent!.add(mesh)
  return mesh
}
