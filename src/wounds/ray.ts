// Where a ray goes into a body and out of it again. Shots, volleys and scratches start here.
import {
  type BufferGeometry,
  type Face,
  type Intersection,
  Matrix4,
  type Mesh,
  Quaternion,
  Ray,
  type Raycaster,
  type SkinnedMesh,
  Vector2,
  Vector3,
} from 'three'
import { BONES } from '../characters/rig'
import type { Character } from '../characters/types'
import { BLIND_DEPTH, CHANNEL_RADIUS, EXIT_FACTOR } from './measures'
import { skinnedRayProxy } from './posed'
import { boneUnskinMatrix, dominantBone } from './skin'
import type { Hole } from './types'

/** A way out this close behind the way in belongs to a thin shell, not to a body. */
const SHELL = 0.004
/** What is thinner than this inside a limb is set into it, as a brow into the face. */
const INLAID = 0.03
const CHANNELS_MAX = 3
/** Between a body and the outermost of its clothes. */
const LAYERS = 0.06

/** One stretch of a ray inside the body; without `out` the bullet stayed in it. */
export interface Channel {
  in: SkinCrossing
  out: SkinCrossing | null
}

const _turn = new Quaternion()
const _end = new Vector3()
const _unskin = new Matrix4()
const _toLocal = new Matrix4()
const _ray = new Ray()

/** Brings everything up to date that a ray test at the posed body reads. */
export function readyForRays({ root, skeleton }: Character): void {
  // Only `updateMatrixWorld` also renews the matrix by which a skinned mesh leaves its place in the world.
  root.parent?.updateWorldMatrix(true, false)
  root.updateMatrixWorld(true)
  skeleton.update()
}

/** A crossing of posed skin. Its `object` is the rigid copy that was tested; normals are in the mesh's frame. */
export type SkinCrossing = Intersection<Mesh> & { face: Face }

let _room = new Float32Array(0)

/** Memory for the points of one cast. */
function roomFor({ geometry }: SkinnedMesh): Float32Array {
  const length = geometry.attributes.position!.count * 3
  if (_room.length < length) _room = new Float32Array(Math.ceil(length * 1.2))
  return _room
}

/** All crossings of the posed skin, nearest first, those on the way out included. */
export function castAtBody(
  { ray, far }: Raycaster,
  { mesh }: { mesh: SkinnedMesh },
  posed = skinnedRayProxy(mesh, roomFor(mesh)),
): SkinCrossing[] {
  const { geometry, matrixWorld } = posed
  const { index, drawRange } = geometry
  const { origin, direction } = _ray.copy(ray).applyMatrix4(_toLocal.copy(matrixWorld).invert())
  const [ox, oy, oz] = [origin.x, origin.y, origin.z]
  const [dx, dy, dz] = [direction.x, direction.y, direction.z]
  const position = geometry.attributes.position!
  const points = position.array
  const corners = index?.array
  const end = Math.min((index ?? position).count, drawRange.start + drawRange.count)
  const hits: SkinCrossing[] = []
  for (let i = drawRange.start; i + 2 < end; i += 3) {
    const a = 3 * (corners ? corners[i]! : i)
    const b = 3 * (corners ? corners[i + 1]! : i + 1)
    const c = 3 * (corners ? corners[i + 2]! : i + 2)
    const [ax, ay, az] = [points[a]!, points[a + 1]!, points[a + 2]!]
    const [e1x, e1y, e1z] = [points[b]! - ax, points[b + 1]! - ay, points[b + 2]! - az]
    const [e2x, e2y, e2z] = [points[c]! - ax, points[c + 1]! - ay, points[c + 2]! - az]
    const px = dy * e2z - dz * e2y
    const py = dz * e2x - dx * e2z
    const pz = dx * e2y - dy * e2x
    const det = e1x * px + e1y * py + e1z * pz
    if (det === 0) continue
    const [tx, ty, tz] = [ox - ax, oy - ay, oz - az]
    const v = (tx * px + ty * py + tz * pz) / det
    if (!(v >= 0 && v <= 1)) continue
    const qx = ty * e1z - tz * e1y
    const qy = tz * e1x - tx * e1z
    const qz = tx * e1y - ty * e1x
    const w = (dx * qx + dy * qy + dz * qz) / det
    if (!(w >= 0 && v + w <= 1)) continue
    const along = (e2x * qx + e2y * qy + e2z * qz) / det
    if (along < 0) continue
    const point = new Vector3(ox + dx * along, oy + dy * along, oz + dz * along).applyMatrix4(matrixWorld)
    const distance = point.distanceTo(ray.origin)
    if (distance > far) continue
    const normal = new Vector3(e1y * e2z - e1z * e2y, e1z * e2x - e1x * e2z, e1x * e2y - e1y * e2x)
    const face = { a: a / 3, b: b / 3, c: c / 3, normal: normal.normalize(), materialIndex: 0 }
    hits.push({ distance, point, face, uv: uvAt(geometry, face, v, w), object: posed })
  }
  return hits.sort((a, b) => a.distance - b.distance)
}

function uvAt({ attributes: { uv } }: BufferGeometry, { a, b, c }: Face, v: number, w: number) {
  if (!uv) return undefined
  const u = 1 - v - w
  return new Vector2(
    u * uv.getX(a) + v * uv.getX(b) + w * uv.getX(c),
    u * uv.getY(a) + v * uv.getY(b) + w * uv.getY(c),
  )
}

/** A world direction in the frame of the body's mesh. */
export function toLocalDirection({ mesh }: Character, dir: Vector3, out = new Vector3()): Vector3 {
  return out.copy(dir).applyQuaternion(mesh.getWorldQuaternion(_turn).invert())
}

/** Whether the ray goes in here; `dir` in the frame of the body's mesh. */
export const isWayIn = (hit: SkinCrossing, dir: Vector3): boolean => hit.face.normal.dot(dir) < 0

/**
 * Cuts a ray into at most three stretches inside the body. Limbs that lie against each other get one each.
 * Clothes, hair and hat lie around a limb in layers of their own: they are part of its stretch.
 */
export function channelsAlong(hits: SkinCrossing[], dir: Vector3): Channel[] {
  const open: SkinCrossing[] = []
  const pairs: Stretch[] = []
  for (const hit of hits) {
    if (isWayIn(hit, dir)) {
      open.push(hit)
      continue
    }
    // A shoulder goes in as an arm and comes out as a chest.
    const own = open.findLastIndex(entry => limbOf(entry) === limbOf(hit))
    const entry = open.splice(own < 0 ? open.length - 1 : own, 1)[0]
    const last = pairs.at(-1)
    if (entry) pairs.push({ in: entry, out: hit })
    else if (last && hit.distance < last.out.distance + LAYERS && limbOf(hit) === limbOf(last.out))
      last.out = hit
  }
  pairs.sort((a, b) => a.in.distance - b.in.distance)

  const channels: Channel[] = joinShells(fillClothes(pairs)).filter(pair => thickness(pair) > SHELL)
  for (const entry of open.reverse()) {
    // Its way out is gone, by an older hole, or it never had one, as a hat's brim.
    const next = channels.find(({ in: { distance } }) => distance > entry.distance)
    const around = channels.some(
      ({ in: a, out }) => out && a.distance < entry.distance && entry.distance < out.distance,
    )
    if (next && next.in.distance < entry.distance + LAYERS) next.in = entry
    else if (!around) channels.push({ in: entry, out: null })
  }
  channels.sort((a, b) => a.in.distance - b.in.distance)
  const first = hits.find(hit => isWayIn(hit, dir))
  if (!channels.length && first) channels.push({ in: first, out: null })
  return channels.slice(0, CHANNELS_MAX)
}

type Stretch = Channel & { out: SkinCrossing }
const thickness = ({ in: a, out: b }: Stretch): number => b.distance - a.distance

/** What lies inside a wide garment takes its place, and what is set into flesh belongs to the flesh. */
function fillClothes(pairs: Stretch[]): Stretch[] {
  const gone = new Set<Stretch>()
  for (const outer of pairs) {
    if (gone.has(outer)) continue
    const within = pairs.filter(
      pair =>
        pair !== outer &&
        pair.in.distance >= outer.in.distance &&
        pair.out.distance <= outer.out.distance &&
        (!limbOf(pair.in).startsWith('arm') || limbOf(pair.in) === limbOf(outer.in)),
    )
    const limbs = within.filter(pair => thickness(pair) > INLAID)
    const [first, last] = [limbs[0], limbs.at(-1)]
    const loose =
      first &&
      last &&
      (first !== last ||
        first.in.distance > outer.in.distance + LAYERS ||
        last.out.distance < outer.out.distance - LAYERS)
    for (const pair of within) if (!loose || !limbs.includes(pair)) gone.add(pair)
    if (!loose) continue
    first.in = outer.in
    if (outer.out.distance < last.out.distance + LAYERS) last.out = outer.out
    gone.add(outer)
  }
  return pairs.filter(pair => !gone.has(pair))
}

/** Hair, a hat or a collar close before or behind a limb. */
function joinShells(pairs: Stretch[]): Stretch[] {
  const joined: Stretch[] = []
  for (const pair of pairs) {
    const last = joined.at(-1)
    const touches =
      last && limbOf(last.out) === limbOf(pair.in) && pair.in.distance < last.out.distance + LAYERS
    if (touches && Math.min(thickness(last), thickness(pair)) < INLAID / 2) {
      if (pair.out.distance > last.out.distance) last.out = pair.out
    } else joined.push(pair)
  }
  return joined
}

/** An arm that lies against the body isn't a coat, and two legs are two. Trunk and head are the same. */
function limbOf(hit: SkinCrossing): string {
  const [, arm, leg, side] =
    /^(?:(upperarm|forearm|hand|fingers)|(thigh|shin|foot))(.*)/.exec(BONES[boneOfHit(hit)]!.name) ?? []
  return arm ? `arm${side}` : leg ? `leg${side}` : ''
}

/** The bone that holds the skin where a ray crossed it. */
export function boneOfHit({ face: { a, b, c }, object }: SkinCrossing): number {
  return dominantBone(object.geometry, [a, b, c])
}

/** A channel as the body keeps it: carried back into bind space. `dir` in the frame of the body's mesh. */
export function holeOf(character: Character, channel: Channel, dir: Vector3, calibre: number): Hole {
  const { mesh } = character
  const b1 = boneOfHit(channel.in)
  const b2 = channel.out ? boneOfHit(channel.out) : b1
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
