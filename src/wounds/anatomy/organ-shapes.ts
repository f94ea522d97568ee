// What organs are made of: coloured triangles, folded balls and tubes. The organs inside a body are built from
// these, and so is what falls out of it.
import {
  BufferGeometry,
  Color,
  Float32BufferAttribute,
  SRGBColorSpace,
  Uint16BufferAttribute,
  Vector3,
} from 'three'
import type { SkinWeights } from '../../characters/types'
import { TAU } from '../../shared/maths'
import { perpendicularUnit } from '../measures'

/** One organ in bind space, before it becomes part of a body. */
export interface Organ {
  name: string
  geo: BufferGeometry
  inside: (p: Vector3) => boolean
}
export interface BrainOrgan extends Organ {
  /** Centre and half axes. */
  C: Vector3
  R: Vector3
  /** Cubic metres. */
  vol: number
}
export interface IntestinesOrgan extends Organ {
  /** Heights of bottom and top. */
  yF: number
  yT: number
  /** Radius of the colon, and how far its columns stand from the middle. */
  Rc: number
  xc: number
}

/** A colour as a painter names it, for vertices, which hold linear light. */
export const srgbColor = (r: number, g: number, b: number): Color =>
  new Color().setRGB(r, g, b, SRGBColorSpace)

/** Gathers triangles of one colour each. */
export class TriangleSoup {
  readonly p: number[] = []
  readonly c: number[] = []

  get count(): number {
    return this.p.length / 9
  }

  tri(a: Vector3, b: Vector3, c: Vector3, { r, g, b: blue }: Color): void {
    this.p.push(a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z)
    this.c.push(r, g, blue, r, g, blue, r, g, blue)
  }

  /** Each corner hangs where `boneOf` says: wholly on the bone with that skin index, or on several. */
  build(boneOf: (p: Vector3) => number | SkinWeights): BufferGeometry {
    const corners = this.p.length / 3
    const bones = new Uint16Array(4 * corners)
    const weights = new Float32Array(4 * corners)
    const corner = new Vector3()
    for (let i = 0; i < corners; i++) {
      const hangs = boneOf(corner.fromArray(this.p, 3 * i))
      const shares: SkinWeights = typeof hangs === 'number' ? [[hangs, 1]] : hangs
      for (let e = 0; e < shares.length; e++) {
        bones[4 * i + e] = shares[e]![0]
        weights[4 * i + e] = shares[e]![1]
      }
    }
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new Float32BufferAttribute(this.p, 3))
    geometry.setAttribute('color', new Float32BufferAttribute(this.c, 3))
    geometry.setAttribute('skinIndex', new Uint16BufferAttribute(bones, 4))
    geometry.setAttribute('skinWeight', new Float32BufferAttribute(weights, 4))
    geometry.computeVertexNormals()
    geometry.computeBoundingSphere()
    return geometry
  }
}

/** Adds a ball whose unit directions are put in `place`; corners that triangles share stay one point. */
export function sphereInto(
  soup: TriangleSoup,
  sphere: BufferGeometry,
  place: (direction: Vector3) => Vector3,
  colour: (a: Vector3, b: Vector3, c: Vector3) => Color,
): void {
  const flat = sphere.index ? sphere.toNonIndexed() : sphere
  const { position } = flat.attributes
  const placed = new Map<number, Vector3>()
  const rounded = (x: number) => Math.round(x * 1e4) + 1e4
  const corner = (i: number): Vector3 => {
    const direction = new Vector3().fromBufferAttribute(position!, i).normalize()
    const key = (rounded(direction.x) * 3e4 + rounded(direction.y)) * 3e4 + rounded(direction.z)
    let point = placed.get(key)
    if (!point) {
      point = place(direction)
      placed.set(key, point)
    }
    return point
  }
  for (let i = 0; i < position!.count; i += 3) {
    const [a, b, c] = [corner(i), corner(i + 1), corner(i + 2)]
    soup.tri(a, b, c, colour(a, b, c))
  }
  flat.dispose()
  sphere.dispose()
}

export type TubeFrame = [tangent: Vector3, normal: Vector3, binormal: Vector3]

const _carried = new Vector3()

/** A frame at each point of a path, carried along it without twisting. Those in `frames` are used again. */
export function tubeFrames(points: readonly Vector3[], frames: TubeFrame[] = []): TubeFrame[] {
  const last = points.length - 1
  _carried.set(0, 0, 0)
  for (let i = 0; i <= last; i++) {
    const [tangent, normal, binormal] = (frames[i] ??= [new Vector3(), new Vector3(), new Vector3()])
    tangent.subVectors(points[Math.min(last, i + 1)]!, points[Math.max(0, i - 1)]!).normalize()
    normal.copy(perpendicularUnit(_carried, tangent, _carried))
    binormal.crossVectors(tangent, normal)
  }
  return frames
}

/** Adds a closed tube along a path. */
export function tubeInto(
  soup: TriangleSoup,
  points: readonly Vector3[],
  sides: number,
  radius: (ring: number) => number,
  colour: (ring: number, side: number) => Color,
): void {
  const rings = tubeFrames(points).map(([, normal, binormal], i) => {
    const r = radius(i)
    return Array.from({ length: sides }, (_, j) => {
      const angle = (TAU * j) / sides
      return points[i]!.clone()
        .addScaledVector(normal, r * Math.cos(angle))
        .addScaledVector(binormal, r * Math.sin(angle))
    })
  })
  const last = rings.length - 1
  for (let i = 0; i < last; i++) {
    for (let j = 0; j < sides; j++) {
      const k = (j + 1) % sides
      const [a, b, c, d] = [rings[i]![j]!, rings[i]![k]!, rings[i + 1]![k]!, rings[i + 1]![j]!]
      const shade = colour(i, j)
      soup.tri(a, b, c, shade)
      soup.tri(a, c, d, shade)
    }
  }
  for (let j = 0; j < sides; j++) {
    const k = (j + 1) % sides
    soup.tri(points[0]!, rings[0]![k]!, rings[0]![j]!, colour(0, j))
    soup.tri(points[last]!, rings[last]![j]!, rings[last]![k]!, colour(last, j))
  }
}

/** The last point towards `p` that is still inside, as the anchor is. */
export function bisectInside(p: Vector3, inside: (p: Vector3) => boolean, anchor: Vector3): Vector3 {
  if (inside(p)) return p
  const best = anchor.clone()
  const trial = new Vector3()
  let [lo, hi] = [0, 1]
  for (let n = 0; n < 12; n++) {
    const mid = (lo + hi) / 2
    if (inside(trial.lerpVectors(anchor, p, mid))) {
      best.copy(trial)
      lo = mid
    } else hi = mid
  }
  return best
}

/** The furrows of a brain: -1 deep in one, 1 on a ridge, for a unit direction. */
export function brainFolds({ x, y, z }: Vector3, phase: number): number {
  const across = Math.sin(8.7 * x + 2.3 * Math.sin(6.1 * y + phase))
  const along = Math.sin(9.3 * y + 2.1 * Math.sin(5.3 * z - phase))
  return (across * along + 0.5 * Math.sin(11.1 * z + 1.7 * Math.sin(7.7 * x + phase))) / 1.5
}
