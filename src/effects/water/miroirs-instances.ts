// A forest's instanced meshes reach far beyond what a mirror can show. In the mirror, proxies stand for them that
// hold only the instances near the eye, or in the room.

import { Color, Group, InstancedBufferAttribute, InstancedMesh, type Material, Matrix4, Vector3 } from 'three'
import { isEmissiveMaterial } from '../../shared/reflets'

/** Beyond a mirror's reach: the crown of a tree, and the way that the eye may go until the next refill. */
const NEAR_INSTANCE_MARGIN = 13
const REFILL_AFTER = 6

export interface InstanceSource {
  mesh: InstancedMesh
  /** Copied even while it is hidden, as when another mesh is drawn in its place. */
  always: boolean
}

/** Of a model at scale 1. */
interface InstanceShape {
  radius: number
  top: number
  bottom: number
  thinnest: number
  glows: boolean
  transparent: boolean
}

export type InstanceTest = (place: Vector3, scale: number, shape: InstanceShape) => boolean

interface Proxy {
  mesh: InstancedMesh
  shape: InstanceShape
  /** `places`: world position and scale of each instance. */
  sources: (InstanceSource & { places: Float32Array })[]
}

const WHITE = new Color(1, 1, 1)

const _matrix = new Matrix4()
const _place = new Vector3()
const _colour = new Color()

export class NearInstances {
  readonly root = new Group()
  private readonly proxies: Proxy[]
  private readonly centre = new Vector3()
  /** What they were last filled for: a reach, or a room. */
  private filled: number | string | null = null

  constructor(sources: readonly InstanceSource[]) {
    const alike = new Map<string, InstanceSource[]>()
    for (const source of sources) {
      const { geometry, material } = source.mesh
      const key = [geometry, material]
        .flat()
        .map(({ uuid }) => uuid)
        .join()
      if (!alike.get(key)?.push(source)) alike.set(key, [source])
    }
    this.proxies = [...alike.values()].map(proxyOf)
    this.root.name = 'reflets : instances proches'
    for (const { mesh } of this.proxies) this.root.add(mesh)
  }

  update(eye: Vector3, reach: number): void {
    if (this.filled === reach && eye.distanceTo(this.centre) < REFILL_AFTER) return
    this.filled = reach
    this.centre.copy(eye)
    this.refill(({ x, z }) => Math.hypot(x - eye.x, z - eye.z) <= reach + NEAR_INSTANCE_MARGIN)
  }

  inside(room: string, test: InstanceTest): void {
    if (this.filled === room) return
    this.filled = room
    this.refill(test)
  }

  dispose(): void {
    for (const { mesh } of this.proxies) mesh.dispose()
  }

  private refill(test: InstanceTest): void {
    for (const { mesh: proxy, shape, sources } of this.proxies) {
      proxy.count = 0
      for (const { mesh, always, places } of sources) {
        if (!mesh.visible && !always) continue
        for (let i = 0; 4 * i < places.length; i++) {
          if (test(_place.fromArray(places, 4 * i), places[4 * i + 3], shape)) copyInstance(mesh, i, proxy)
        }
      }
      proxy.visible = proxy.count > 0
      proxy.instanceMatrix.needsUpdate = true
      if (proxy.instanceColor) proxy.instanceColor.needsUpdate = true
      proxy.computeBoundingSphere()
    }
  }
}

function proxyOf(sources: InstanceSource[]): Proxy {
  const { geometry, material, name, receiveShadow } = sources[0].mesh
  const room = sources.reduce((sum, { mesh }) => sum + mesh.count, 0)
  const mesh = Object.assign(new InstancedMesh(geometry, material, room), { name, receiveShadow })
  if (sources.some(source => source.mesh.instanceColor)) {
    mesh.instanceColor = new InstancedBufferAttribute(new Float32Array(3 * room), 3)
  }
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  if (!geometry.boundingSphere) geometry.computeBoundingSphere()
  const box = geometry.boundingBox!
  const first: Material = [material].flat()[0]
  const shape = {
    radius: geometry.boundingSphere!.radius,
    top: box.max.y,
    bottom: box.min.y,
    thinnest: Math.min(...box.getSize(_place)),
    glows: isEmissiveMaterial(first),
    transparent: first.transparent,
  }
  return { mesh, shape, sources: sources.map(source => ({ ...source, places: placesOf(source.mesh) })) }
}

function inWorld(mesh: InstancedMesh, i: number): Matrix4 {
  return _matrix.fromArray(mesh.instanceMatrix.array, 16 * i).premultiply(mesh.matrixWorld)
}

function placesOf(mesh: InstancedMesh): Float32Array {
  const places = new Float32Array(4 * mesh.count)
  for (let i = 0; i < mesh.count; i++) {
    const matrix = inWorld(mesh, i)
    _place.setFromMatrixPosition(matrix).toArray(places, 4 * i)
    places[4 * i + 3] = _place.setFromMatrixColumn(matrix, 0).length()
  }
  return places
}

function copyInstance(from: InstancedMesh, i: number, to: InstancedMesh): void {
  const { instanceColor } = from
  to.setMatrixAt(to.count, inWorld(from, i))
  if (to.instanceColor)
    to.setColorAt(to.count, instanceColor ? _colour.fromBufferAttribute(instanceColor, i) : WHITE)
  to.count++
}
