// The shapes of the accessories, and how their parts are shaded. Models face −z.
import {
  type BufferGeometry,
  CatmullRomCurve3,
  CylinderGeometry,
  type Group,
  LatheGeometry,
  type Material,
  Matrix4,
  PlaneGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { boxAt, type Profile } from '../../shared/shapes'
import { UP } from '../../shared/space'
import type { ModelInfo, Triple } from '../../world/types'
import { bakeVertexShade, displaceVertices, mergeByMaterial } from '../final'
import type { Part, ShadeOptions } from '../types'
import { geodesicSphere, triangleSoup, turnTowards } from '../vegetation/formes'

export const QUARTER = Math.PI / 2
export const SIDES = [-1, 1] as const

export type PartOptions = Omit<ShadeOptions, 'uvScale'> & { uv?: ShadeOptions['uvScale'] }
export type Tinting = (position: Vector3, normal: Vector3) => Readonly<Triple>

export function shadedPart(
  geometry: BufferGeometry,
  mat: Material,
  { uv, ...options }: PartOptions = {},
): Part {
  return { geo: bakeVertexShade(geometry, { y1: 2, dark: 0.55, uvScale: uv, ...options }), mat }
}

/** Multiplies each vertex's baked colour by what `tinting` answers for it. */
export function tintPart(part: Part, tinting: Tinting): Part {
  const { position, normal, color } = part.geo.attributes
  const [p, n] = [new Vector3(), new Vector3()]
  for (let i = 0; i < position.count; i++) {
    const factors = tinting(p.fromBufferAttribute(position, i), n.fromBufferAttribute(normal, i))
    for (let k = 0; k < 3; k++) color.array[3 * i + k] *= factors[k]
  }
  return part
}

/** The parts of one model while it is built. Those without a seed of their own take the next of a running one. */
export class Assembly {
  readonly parts: Part[] = []

  constructor(private seed = 1) {}

  add(geometry: BufferGeometry, mat: Material, options: PartOptions = {}): Part {
    const part = shadedPart(geometry, mat, { seed: this.seed++, ...options })
    this.parts.push(part)
    return part
  }

  /** Several of one material, shaded alike. */
  addAll(mat: Material, options: PartOptions, ...geometries: BufferGeometry[]): Part[] {
    return geometries.map(geometry => this.add(geometry, mat, options))
  }

  /** Unshaded: glass, glow, water, paint. */
  raw(geometry: BufferGeometry, mat: Material): void {
    this.parts.push({ geo: geometry.index ? geometry.toNonIndexed() : geometry, mat })
  }

  finish(name: string, info: ModelInfo): Group {
    const group = mergeByMaterial(this.parts, name)
    group.userData.info = info
    return group
  }
}

/** A cylinder that lies along an axis: a nail, a bolt, a log. */
export function pin(
  axis: 'x' | 'z',
  radius: number,
  length: number,
  x = 0,
  y = 0,
  z = 0,
  sides = 6,
): BufferGeometry {
  const cylinder = new CylinderGeometry(radius, radius, length, sides)
  return (axis === 'x' ? cylinder.rotateZ(QUARTER) : cylinder.rotateX(QUARTER)).translate(x, y, z)
}

/** A ring that lies flat round the vertical. */
export function hoop(radius: number, tube: number, y: number, tubeSides = 4, segments = 16): BufferGeometry {
  return new TorusGeometry(radius, tube, tubeSides, segments).rotateX(QUARTER).translate(0, y, 0)
}

/** A quad that is read from −z. */
export function facingQuad(w: number, h: number): BufferGeometry {
  return new PlaneGeometry(w, h).rotateY(Math.PI)
}

/** The place at an angle and a distance from the vertical. */
export function around(angle: number, distance: number, y: number): Triple {
  return [Math.cos(angle) * distance, y, Math.sin(angle) * distance]
}

/** Turns (radius, height) points about the vertical. */
export function revolveProfile(points: Profile, segments = 16): BufferGeometry {
  return new LatheGeometry(
    points.map(([radius, y]) => new Vector2(radius, y)),
    segments,
  )
}

export function taperBetween(
  a: Triple,
  b: Triple,
  radiusA: number,
  radiusB = radiusA,
  sides = 6,
): BufferGeometry {
  const along = new Vector3(...b).sub(new Vector3(...a))
  return new CylinderGeometry(radiusB, radiusA, along.length(), sides)
    .translate(0, along.length() / 2, 0)
    .applyQuaternion(turnTowards(along))
    .translate(...a)
}

export function boardBetween(a: Triple, b: Triple, width: number, height: number, up = UP): BufferGeometry {
  const along = new Vector3(...b).sub(new Vector3(...a))
  const length = along.length()
  const across = along.normalize().clone().cross(up).normalize()
  const basis = new Matrix4().makeBasis(along, across.clone().cross(along), across)
  return boxAt(length, height, width, length / 2)
    .applyMatrix4(basis)
    .translate(...a)
}

/** A closed tube along a smooth curve; its radius may change along it. */
export function curveTube(
  points: readonly Triple[],
  radius: number | ((u: number) => number),
  sides = 6,
  segments = 0,
): BufferGeometry {
  const curve = new CatmullRomCurve3(
    points.map(point => new Vector3(...point)),
    false,
    'centripetal',
  )
  const stations = segments || Math.max(4, 3 * points.length)
  const { normals, binormals } = curve.computeFrenetFrames(stations)
  const positions: number[] = []
  const index: number[] = []
  const [ring, start] = [sides + 1, (stations + 1) * (sides + 1)]
  for (let i = 0; i <= stations; i++) {
    const centre = curve.getPointAt(i / stations)
    const r = typeof radius === 'number' ? radius : radius(i / stations)
    for (let j = 0; j <= sides; j++) {
      const [angle, v] = [(j / sides) * TAU, i * ring + j]
      positions.push(
        ...centre
          .clone()
          .addScaledVector(normals[i], r * Math.cos(angle))
          .addScaledVector(binormals[i], r * Math.sin(angle)),
      )
      if (j === sides) continue
      if (i === 0) index.push(start, v + 1, v)
      if (i === stations) index.push(start + 1, v, v + 1)
      else index.push(v, v + 1, v + ring, v + 1, v + ring + 1, v + ring)
    }
  }
  return triangleSoup([...positions, ...points[0], ...points.at(-1)!]).setIndex(index)
}

export interface LumpOptions {
  /** Its height as a part of its width. */
  flat?: number
  /** Flat faces, as of split stone. */
  cuts?: number
  detail?: number
  lumpy?: number
}

export function stoneLump(random: Generator, size: number, options: LumpOptions = {}): BufferGeometry {
  const { flat = 0.6 + 0.3 * random(), cuts = 4, detail = 1, lumpy = 1 } = options
  const [p0, p1, p2] = [10 * random(), 10 * random(), 10 * random()]
  const scale = new Vector3(1 + (random() - 0.5) * 0.6, flat, 1 + (random() - 0.5) * 0.6).multiplyScalar(size)
  const planes = Array.from({ length: cuts }, () => ({
    normal: new Vector3(random() - 0.5, (random() - 0.3) * 0.8, random() - 0.5).normalize(),
    offset: 0.62 + 0.3 * random(),
  }))
  return displaceVertices(geodesicSphere(1, detail), v => {
    const { x, y, z } = v.normalize()
    const swell =
      0.16 * Math.sin(3.1 * x + p0) * Math.sin(2.7 * y + p1) +
      0.09 * Math.sin(5.3 * z + p2 + 2 * x) +
      0.05 * Math.sin(9 * x + 7 * z + p1)
    let radius = 1 + lumpy * swell
    for (const { normal, offset } of planes)
      if (v.dot(normal) * radius > offset) radius = offset / v.dot(normal)
    v.multiplyScalar(radius).multiply(scale)
  })
}

/** Widens or narrows a shape round the vertical by a factor for each angle: flutes, staves, folds, a ragged edge. */
export function ribbed(geometry: BufferGeometry, factor: (angle: number) => number): BufferGeometry {
  return displaceVertices(geometry, v => {
    const k = factor(Math.atan2(v.z, v.x))
    v.set(v.x * k, v.y, v.z * k)
  })
}
