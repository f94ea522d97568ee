// What flaps, rags and embers share: the bodies that push them, and their move onto the graphics card.

import { BufferAttribute, type BufferGeometry } from 'three'
import { createBuffer, type GpuAttributeSource, GpuBufferAttribute } from '../../world/render/gpu'
import type { MapWorld, PushingBody } from '../../world/types'

/** A longer frame slows the simulations down, where it would blow them up. */
export const MAX_STEP = 0.05
/** Bodies that the card takes into account. */
export const MAX_BODIES = 16

const _bodies: PushingBody[] = []

/** Good until the next call. */
export function pushingBodies(world: MapWorld): PushingBody[] {
  _bodies.length = 0
  if (world.pushers) for (const bodies of world.pushers) _bodies.push(...bodies())
  return _bodies
}

/** As many as the card takes, those near the camera first. */
export function nearestBodies(world: MapWorld): PushingBody[] {
  const bodies = pushingBodies(world)
  if (bodies.length <= MAX_BODIES) return bodies
  const eye = world.camPos
  if (eye) bodies.sort((a, b) => Math.hypot(a.x - eye.x, a.z - eye.z) - Math.hypot(b.x - eye.x, b.z - eye.z))
  bodies.length = MAX_BODIES
  return bodies
}

/** Inputs of these sizes, side by side in each record of a buffer. */
export function interleaved(b: WebGLBuffer, sizes: number[], div = 0): GpuAttributeSource[] {
  const pas = 4 * sizes.reduce((sum, n) => sum + n)
  let floats = 0
  return sizes.map(n => {
    const dec = 4 * floats
    floats += n
    return { b, n, pas, dec, div }
  })
}

/** Two buffers of one state: each step reads one and writes the other. */
export function stateBuffers(state: number[]): WebGLBuffer[] {
  const data = new Float32Array(state)
  return [createBuffer(data), createBuffer(data)]
}

export function constantBuffer(constants: number[]): WebGLBuffer {
  return createBuffer(new Float32Array(constants), false)
}

/**
 * Makes geometries draw each its own range of one shared set of attributes, of which the card writes those that
 * are named (three floats each). Answers these, in that order.
 */
export function shareAttributes(geometries: BufferGeometry[], written: string[]): GpuBufferAttribute[] {
  const counts = geometries.map(g => g.attributes.position.count)
  const shared: Record<string, BufferAttribute> = {}
  for (const name of new Set([...written, ...geometries.flatMap(g => Object.keys(g.attributes))])) {
    const size = written.includes(name)
      ? 3
      : geometries.find(g => g.attributes[name])!.attributes[name].itemSize
    const data = joinAttribute(geometries, name, size)
    shared[name] = written.includes(name)
      ? new GpuBufferAttribute(createBuffer(data), size, data)
      : new BufferAttribute(data, size)
  }
  let first = 0
  geometries.forEach((geometry, i) => {
    const { index } = geometry
    geometry.dispose()
    geometry.attributes = { ...shared }
    if (index)
      geometry.setIndex(
        new BufferAttribute(
          Uint32Array.from(index.array, v => v + first),
          1,
        ),
      )
    else geometry.setDrawRange(first, counts[i])
    first += counts[i]
  })
  return written.map(name => shared[name] as GpuBufferAttribute)
}

function joinAttribute(geometries: BufferGeometry[], name: string, size: number): Float32Array {
  const data: number[] = []
  for (const { attributes } of geometries) {
    const source = attributes[name]
    for (let i = 0; i < attributes.position.count; i++) {
      for (let c = 0; c < size; c++) {
        if (source && c < source.itemSize) data.push(source.getComponent(i, c))
        else data.push(name === 'color' || (name === 'normal' && c === 1) ? 1 : 0)
      }
    }
  }
  return new Float32Array(data)
}

/** The processor no longer sees where the vertices are: the bounds must hold all that the card may do. */
export function growBounds(geometry: BufferGeometry, margin: number): void {
  geometry.computeBoundingBox()
  geometry.computeBoundingSphere()
  geometry.boundingBox!.expandByScalar(margin)
  geometry.boundingSphere!.radius += margin
}
