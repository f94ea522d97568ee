// Every ligament is drawn as a tube along a few points. Many tubes share one mesh, whose vertices lie in the world.
import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DynamicDrawUsage,
  Mesh,
  type MeshStandardMaterial,
  Sphere,
  Vector3,
} from 'three'
import { ligamentMaterial } from '../../../effects/ligament'
import { TAU } from '../../../shared/maths'
import { UP } from '../../../shared/space'

/** Share of a ramp at which its middle colour lies. */
const RAMP_MIDDLE = 0.6

const _tangent = new Vector3()
const _across = new Vector3()
const _side = new Vector3()

export const points = (n: number): Vector3[] => Array.from({ length: n }, () => new Vector3())

export class Tube {
  readonly x: Vector3[]
  readonly r: number[]
  readonly c: Color[]
  /** The colours of its ramp, to which a pulse returns. */
  base: Color[] = []
  /** Across its first point; kept from frame to frame, so that the tube doesn't spin. */
  readonly ref = new Vector3(1, 0, 0)
  readonly tris: number

  constructor(
    readonly n: number,
    readonly sides: number,
  ) {
    this.x = points(n)
    this.r = new Array(n).fill(0)
    this.c = Array.from({ length: n }, () => new Color())
    this.tris = (n - 1) * sides * 2
  }
}

/** Only the very tip is pale. `a0` starts the ramp part of the way along. */
export function rampTube(tube: Tube, base: Color, mid: Color, tip: Color, a0 = 0): Tube {
  tube.c.forEach((colour, i) => {
    const u = a0 + ((1 - a0) * i) / (tube.n - 1)
    if (u < RAMP_MIDDLE) colour.lerpColors(base, mid, u / RAMP_MIDDLE)
    else colour.lerpColors(mid, tip, ((u - RAMP_MIDDLE) / (1 - RAMP_MIDDLE)) ** 1.8)
  })
  tube.base = tube.c.map(colour => colour.clone())
  return tube
}

/** From the point before to the point after; up where they coincide. */
export function tangentAt(line: Vector3[], i: number, out: Vector3): Vector3 {
  out.subVectors(line[Math.min(line.length - 1, i + 1)], line[Math.max(0, i - 1)])
  return out.lengthSq() < 1e-14 ? out.copy(UP) : out.normalize()
}

/** Makes `v` a unit vector across the tangent, turning it as little as can be. */
export function transport(v: Vector3, tangent: Vector3): Vector3 {
  v.addScaledVector(tangent, -v.dot(tangent))
  if (v.lengthSq() < 1e-8) {
    if (Math.abs(tangent.y) < 0.9) v.set(tangent.z, 0, -tangent.x)
    else v.set(0, -tangent.z, tangent.y)
  }
  return v.normalize()
}

export function bezier(a: Vector3, b: Vector3, c: Vector3, d: Vector3, t: number, out: Vector3): Vector3 {
  const s = 1 - t
  return out
    .copy(a)
    .multiplyScalar(s * s * s)
    .addScaledVector(b, 3 * s * s * t)
    .addScaledVector(c, 3 * s * t * t)
    .addScaledVector(d, t * t * t)
}

// ------------------------------------------------------------------------------------------ the mesh

export type TubeMesh = Mesh<BufferGeometry, MeshStandardMaterial>

/** Its parent must lie at the world's origin. */
export function tubeMesh(name: string): TubeMesh {
  const mesh = new Mesh(new BufferGeometry(), ligamentMaterial())
  mesh.name = name
  mesh.frustumCulled = false
  mesh.matrixAutoUpdate = false
  mesh.receiveShadow = true
  mesh.geometry.boundingSphere = new Sphere(new Vector3(), Infinity)
  layoutTubes(mesh, [])
  return mesh
}

/** New buffers, with room for tubes of these sizes. */
export function layoutTubes({ geometry }: TubeMesh, tubes: readonly Pick<Tube, 'n' | 'sides'>[]): void {
  const index: number[] = []
  let first = 0
  for (const { n, sides } of tubes) {
    for (let ring = first; ring < first + (n - 1) * sides; ring += sides)
      for (let s = 0; s < sides; s++) {
        const v = ring + s
        const next = ring + ((s + 1) % sides)
        index.push(v, next, next + sides, v, next + sides, v + sides)
      }
    first += n * sides
  }
  geometry.dispose()
  geometry.setIndex(index)
  for (const name of ['position', 'color']) {
    const values = new Float32Array(Math.max(3, 3 * first))
    geometry.setAttribute(name, new BufferAttribute(values, 3).setUsage(DynamicDrawUsage))
  }
  geometry.setDrawRange(0, index.length)
}

/** Rewrites the vertices in place; only these tubes are drawn. */
export function writeTubes({ geometry }: TubeMesh, tubes: readonly Tube[]): void {
  const { position, color } = geometry.attributes
  let at = 0
  let triangles = 0
  for (const tube of tubes) {
    at = writeTube(tube, position.array as Float32Array, color.array as Float32Array, at)
    triangles += tube.tris
  }
  geometry.setDrawRange(0, 3 * triangles)
  if (triangles) position.needsUpdate = color.needsUpdate = true
}

function writeTube(
  { n, sides, x, r, c, ref }: Tube,
  xyz: Float32Array,
  rgb: Float32Array,
  from: number,
): number {
  let at = from
  _across.copy(ref)
  for (let i = 0; i < n; i++) {
    _side.crossVectors(tangentAt(x, i, _tangent), transport(_across, _tangent))
    if (i === 0) ref.copy(_across)
    for (let s = 0; s < sides; s++, at += 3) {
      const a = r[i] * Math.cos((TAU * s) / sides)
      const b = r[i] * Math.sin((TAU * s) / sides)
      xyz[at] = x[i].x + _across.x * a + _side.x * b
      xyz[at + 1] = x[i].y + _across.y * a + _side.y * b
      xyz[at + 2] = x[i].z + _across.z * a + _side.z * b
      rgb[at] = c[i].r
      rgb[at + 1] = c[i].g
      rgb[at + 2] = c[i].b
    }
  }
  return at
}
