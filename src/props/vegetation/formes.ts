// The seeded shapes that trees, bushes, logs and rocks are put together from. All stand on y = 0.
import {
  BufferAttribute,
  BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  Float32BufferAttribute,
  type Group,
  IcosahedronGeometry,
  type Material,
  PlaneGeometry,
  Quaternion,
  Vector3,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { saturate, TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { UP } from '../../shared/space'
import { fbm } from '../../world/textures/tex'
import { bakeVertexShade, displaceVertices } from '../final'
import type { Part } from '../types'

const _passModels = new Map<string, Group>()

/** A small model that the world passes scatter, built once for the page. */
export function passModel(key: string, build: () => Group): Group {
  let model = _passModels.get(key)
  if (!model) {
    model = build()
    model.updateMatrixWorld(true)
    _passModels.set(key, model)
  }
  return model
}

export function partsOf(geometries: readonly BufferGeometry[], mat: Material): Part[] {
  return geometries.map(geo => ({ geo, mat }))
}

/** About −1 to 1 over space; `k` is its frequency. */
export function surfaceNoise(seed: number): (point: Vector3, k?: number) => number {
  const noise = fbm(seed % 991, 2, 3)
  return ({ x, y, z }, k = 1) => (noise(x * 0.31 * k + 0.13, z * 0.29 * k + y * 0.17 * k + 0.41) - 0.5) * 2
}

/** Not indexed: three vertices for each triangle. */
export function geodesicSphere(radius: number, level: number): BufferGeometry {
  return new IcosahedronGeometry(radius, level)
}

/** Gives each vertex the texture coordinates that `of` answers for its position. */
export function mapUv(
  geometry: BufferGeometry,
  of: (v: Vector3) => readonly [number, number],
): BufferGeometry {
  const { position } = geometry.attributes
  const uv = new Float32Array(position.count * 2)
  const vertex = new Vector3()
  for (let i = 0; i < position.count; i++) uv.set(of(vertex.fromBufferAttribute(position, i)), 2 * i)
  return geometry.setAttribute('uv', new BufferAttribute(uv, 2))
}

/** Triangles from a list of their corners' coordinates. */
export function triangleSoup(coordinates: readonly number[]): BufferGeometry {
  return new BufferGeometry().setAttribute('position', new Float32BufferAttribute(coordinates, 3))
}

/** The turn that takes what points up to point along `direction`. */
export function turnTowards(direction: Vector3): Quaternion {
  return new Quaternion().setFromUnitVectors(UP, direction.clone().normalize())
}

function leanOf(seed: number, bend: number): [number, number] {
  const random = rng(seed)
  return [(random() - 0.5) * bend, (random() - 0.5) * bend]
}

export function taperedTrunk(
  h: number,
  rBottom: number,
  rTop: number,
  seed: number,
  bend = 0.25,
  sides = 6,
  rings = 4,
): BufferGeometry {
  const [cx, cz] = leanOf(seed, bend)
  const trunk = new CylinderGeometry(rTop, rBottom, h, sides, rings).translate(0, h / 2, 0)
  displaceVertices(trunk, v => {
    const lean = (v.y / h) ** 2 * h * 0.2
    v.x += cx * lean
    v.z += cz * lean
  })
  return bakeVertexShade(trunk, { y0: 0, y1: h, dark: 0.5, seed, uvScale: [1, Math.max(1, h / 2.5)] })
}

/** The centre line of `taperedTrunk`, straight from ring to ring as the mesh is. */
export function trunkAxis(h: number, seed: number, bend: number, steps = 4): (height: number) => Vector3 {
  const [cx, cz] = leanOf(seed, bend)
  return height => {
    const at = saturate(height / h) * steps
    const ring = Math.min(steps - 1, Math.floor(at))
    const below = (ring / steps) ** 2
    const lean = (below + (((ring + 1) / steps) ** 2 - below) * (at - ring)) * h * 0.2
    return new Vector3(cx * lean, height, cz * lean)
  }
}

export function limbBetween(
  a: Vector3,
  b: Vector3,
  r0: number,
  r1: number,
  seed: number,
  sides = 5,
): BufferGeometry {
  const along = b.clone().sub(a)
  return taperedTrunk(along.length(), r0, r1, seed, 0.1, sides, 1)
    .applyQuaternion(turnTowards(along))
    .translate(a.x, a.y, a.z)
}

export function pointOnLimb(a: Vector3, b: Vector3, seed: number, fraction: number): Vector3 {
  const along = b.clone().sub(a)
  const [sx, sz] = leanOf(seed, 0.1)
  return new Vector3(sx * 0.2, 1, sz * 0.2)
    .multiplyScalar(fraction * along.length())
    .applyQuaternion(turnTowards(along))
    .add(a)
}

export function needleCone(
  radius: number,
  height: number,
  y: number,
  seed: number,
  sides = 7,
): BufferGeometry {
  const noise = surfaceNoise(seed)
  const cone = new ConeGeometry(radius, height, sides, 1).translate(0, y + height / 2, 0)
  displaceVertices(cone, v =>
    v.set(v.x + noise(v, 2) * radius * 0.12, v.y, v.z + noise(v, 3) * radius * 0.12),
  )
  return bakeVertexShade(cone, { y0: y - 0.3 * height, y1: y + height, dark: 0.3, seed, uvScale: [2, 1] })
}

/** The jagged end of broken wood. */
export function splinterRing(radius: number, y: number, seed: number, n = 5): BufferGeometry[] {
  const random = rng(seed)
  return Array.from({ length: n }, (_, k) => {
    const angle = (k / n) * TAU + random() * 0.6
    const height = 0.15 + random() * 0.45
    const splinter = new ConeGeometry(radius * (0.25 + random() * 0.2), height, 3)
      .translate(Math.cos(angle) * 0.55 * radius, y + height / 2, Math.sin(angle) * 0.55 * radius)
      .rotateY(random() * 0.5)
    return bakeVertexShade(splinter, { y0: y, y1: y + height, dark: 0.7, seed: seed + k })
  })
}

export function rootFlares(rb: number, seed: number, n = 5, reach = 1): BufferGeometry[] {
  const random = rng(seed + 7)
  return Array.from({ length: n }, (_, k) => {
    const angle = (k / n) * TAU + random() * 0.5
    const length = rb * (2.2 + random() * 1.6) * reach
    const tip = new Vector3(Math.cos(angle) * length, -0.15, Math.sin(angle) * length)
    return limbBetween(new Vector3(0, 0.9 * rb, 0), tip, 0.42 * rb, 0.12 * rb, seed + 200 + k)
  })
}

/** How far the branches over a lying trunk still stand up. */
const SAGGED = 0.6

/**
 * Lays a standing tree down along +z, the trunk first among its parts: its butt at `lift`, its top on the ground. What
 * stood below `cut` is squashed onto the break, each part on its own plane.
 */
export function toppleParts(parts: Part[], cut: number, lift: number, z0 = 0.4): Part[] {
  const trunk = parts[0].geo
  trunk.computeBoundingBox()
  const slope = lift / (trunk.boundingBox!.max.y - cut)
  for (const [k, { geo }] of parts.entries()) {
    displaceVertices(geo.translate(0, -cut, 0).rotateX(Math.PI / 2), v => {
      if (k > 0 && v.y > 0) v.y *= SAGGED
      v.y += lift - slope * Math.max(0, v.z)
    }).translate(0, 0, z0)
    if (cut > 0) displaceVertices(geo, v => v.setZ(Math.max(v.z, z0 + 1e-3 * k)))
    geo.computeVertexNormals()
  }
  return parts
}

/** Three crossed cards and a flat one; not baked. */
export function leafCluster(
  size: number,
  x: number,
  y: number,
  z: number,
  seed: number,
  flat = false,
): BufferGeometry {
  const random = rng(seed)
  const yaw = random() * Math.PI
  const cards = [0, 1, 2, 3].map(k => {
    const lying = k === 3
    const spread = flat ? (k % 2 ? 0.9 : -0.9) : 0
    return new PlaneGeometry(size, lying ? size : 0.86 * size)
      .rotateX(lying ? -Math.PI / 2 + (random() - 0.5) * 0.5 : (random() - 0.5) * 0.7 + spread)
      .rotateY(yaw + (k * Math.PI) / 3 + (random() - 0.5) * 0.3)
      .translate(
        x + (random() - 0.5) * 0.15 * size,
        y + (random() - 0.5) * 0.1 * size,
        z + (random() - 0.5) * 0.15 * size,
      )
  })
  return mergeGeometries(cards).toNonIndexed()
}

/** A bough or a frond as a ribbon that rises, droops and narrows; not baked. */
export function branchStrip(
  origin: Vector3,
  angle: number,
  length: number,
  width: number,
  droop: number,
  rise: number,
  roll: number,
  segments = 3,
): BufferGeometry {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const half = new Vector3(-sin * Math.cos(roll), Math.sin(roll), cos * Math.cos(roll)).multiplyScalar(
    width / 2,
  )
  const positions: number[] = []
  const uvs: number[] = []
  const index: number[] = []
  for (let k = 0; k <= segments; k++) {
    const r = k / segments
    const centre = new Vector3(cos * r * length, rise * r * length - droop * r * r, sin * r * length).add(
      origin,
    )
    for (const side of [-1, 1]) positions.push(...centre.clone().addScaledVector(half, side * (1 - 0.3 * r)))
    uvs.push(0, 1 - r, 1, 1 - r)
    if (k < segments) index.push(2 * k, 2 * k + 2, 2 * k + 1, 2 * k + 1, 2 * k + 2, 2 * k + 3)
  }
  return triangleSoup(positions).setAttribute('uv', new Float32BufferAttribute(uvs, 2)).setIndex(index)
}
