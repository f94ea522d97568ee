// Where a ray goes into a body and out of it again. Shots, volleys and scratches start here.
import { DoubleSide, type Intersection, Matrix4, type Mesh, Quaternion, type Raycaster, Vector3 } from 'three'
import type { Character } from '../characters/types'
import { BLIND_DEPTH, CHANNEL_RADIUS, EXIT_FACTOR } from './measures'
import { boneUnskinMatrix, dominantBone } from './skin'
import type { Hole } from './types'

/** A way out this close behind the way in belongs to a thin shell, not to a body. */
const SHELL = 0.004
const CHANNELS_MAX = 3

/** One stretch of a ray inside the body; without `out` the bullet stayed in it. */
export interface Channel {
  in: Intersection
  out: Intersection | null
}

const _turn = new Quaternion()
const _end = new Vector3()
const _unskin = new Matrix4()

/** Brings everything up to date that a ray test at the posed body reads. */
export function readyForRays({ root, mesh, skeleton }: Character): void {
  // Only `updateMatrixWorld` also renews the matrix by which a skinned mesh leaves its place in the world.
  root.parent?.updateWorldMatrix(true, false)
  root.updateMatrixWorld(true)
  skeleton.update()
  mesh.computeBoundingSphere()
}

/** All crossings of the posed skin, nearest first, those on the way out included. */
export function castAtBody(
  raycaster: Raycaster,
  character: Character,
  target: Mesh = character.mesh,
): Intersection[] {
  const materials = [target.material].flat()
  const sides = materials.map(m => m.side)
  for (const m of materials) m.side = DoubleSide
  try {
    return raycaster.intersectObject(target, false)
  } finally {
    materials.forEach((m, i) => {
      m.side = sides[i]!
    })
  }
}

/** A world direction in the frame of the body's mesh. */
export function toLocalDirection({ mesh }: Character, dir: Vector3, out = new Vector3()): Vector3 {
  return out.copy(dir).applyQuaternion(mesh.getWorldQuaternion(_turn).invert())
}

/** Whether the ray goes in here; `dir` in the frame of the body's mesh. */
export const isWayIn = (hit: Intersection, dir: Vector3): boolean => hit.face!.normal.dot(dir) < 0

/** Cuts a ray into at most three stretches inside the body. */
export function channelsAlong(hits: Intersection[], dir: Vector3): Channel[] {
  const channels: Channel[] = []
  let entry: Intersection | null = null
  for (const hit of hits) {
    if (!entry) {
      if (isWayIn(hit, dir)) entry = hit
    } else if (!isWayIn(hit, dir) && hit.distance > entry.distance + SHELL) {
      channels.push({ in: entry, out: hit })
      entry = null
      if (channels.length === CHANNELS_MAX) return channels
    }
  }
  if (entry) channels.push({ in: entry, out: null })
  return channels
}

/** The bone that holds the skin where a ray crossed it. */
export function boneOfHit(character: Character, hit: Intersection): number {
  const { a, b, c } = hit.face!
  return dominantBone(character.mesh.geometry, [a, b, c])
}

/** A channel as the body keeps it: carried back into bind space. `dir` in the frame of the body's mesh. */
export function holeOf(character: Character, channel: Channel, dir: Vector3, calibre: number): Hole {
  const { mesh } = character
  const b1 = boneOfHit(character, channel.in)
  const b2 = channel.out ? boneOfHit(character, channel.out) : b1
  const A = mesh.worldToLocal(channel.in.point.clone())
  const B = channel.out
    ? mesh.worldToLocal(_end.copy(channel.out.point)).clone()
    : A.clone().addScaledVector(dir, BLIND_DEPTH)
  const r = CHANNEL_RADIUS * calibre
  return {
    A: A.applyMatrix4(boneUnskinMatrix(character, b1, _unskin)),
    B: B.applyMatrix4(boneUnskinMatrix(character, b2, _unskin)),
    r,
    rOut: channel.out ? r * EXIT_FACTOR : r,
    b1,
    b2,
    blind: !channel.out,
  }
}
