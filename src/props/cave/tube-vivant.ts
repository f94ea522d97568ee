// A root or a tentacle: a knotted, tapering tube whose texture coordinates tell its material how it may move.

import { CatmullRomCurve3, Color, type Material, type Vector3 } from 'three'
import { clamp, lerp, TAU } from '../../shared/maths'
import { gridIndices, indexedGeometry, toward } from '../meubles/solides'
import { type CellarBuilder, recolorVertices } from './kit'

export interface TubeOptions {
  r0?: number
  r1?: number
  sides?: number
  /** Metres between two rings. */
  step?: number
  /** The strand's number, and the metres of it that lie before this tube: a branch goes on from its parent. */
  k?: number
  d0?: number
  /** How freely a point moves, 0 to 1. */
  wf?: (distance: number, fraction: number, point: Vector3) => number
  /** Its ends' places on the colour ramp. */
  c0?: number
  c1?: number
  /** Squashes it against the floor. */
  flat?: number
  /** The depth of its knots. */
  nod?: number
  glow?: number
}

/** From raw meat to a pale tip. */
// biome-ignore format: a table
const TUBE_RAMP = [
  [0, new Color('#381310')], [0.45, new Color('#5c1d16')], [0.85, new Color('#4b3542')], [1, new Color('#b2a28c')],
] as const

/** The radius of a tube without its knots. */
export function taper(r0: number, r1: number, fraction: number): number {
  return lerp(r0, r1, fraction ** 0.75)
}

export function livingTube(
  b: CellarBuilder,
  material: Material,
  points: Vector3[],
  options: TubeOptions = {},
): void {
  const {
    r0 = 0.05,
    r1 = 0.005,
    sides = r0 > 0.04 ? 8 : 6,
    step = 0.08,
    d0 = 0,
    k = 0,
    wf = () => 0,
  } = options
  const { c0 = 0, c1 = 1, flat = 1, nod = 0.12, glow = 1.6 } = options
  const curve = new CatmullRomCurve3(points)
  const length = curve.getLength()
  const segments = Math.max(3, Math.ceil(length / step))
  const { tangents, normals, binormals } = curve.computeFrenetFrames(segments)
  const radiusAt = (t: number) =>
    Math.max(0.0025, taper(r0, r1, t) * (1 + nod * Math.sin(13 * (d0 + t * length) + 1.7 * k)))
  const [positions, uv, ramp]: number[][] = [[], [], []]
  const vertex = (at: Vector3, t: number, axis: Vector3) => {
    const distance = d0 + t * length
    positions.push(...at)
    uv.push(k + clamp(wf(distance, t, axis), 0, 0.999), distance)
    return ramp.push(lerp(c0, c1, t)) - 1
  }

  for (let i = 0; i <= segments; i++) {
    const t = i / segments
    const axis = curve.getPointAt(t)
    for (let s = 0; s < sides; s++) {
      const angle = (TAU * s) / sides
      const out = normals[i]
        .clone()
        .multiplyScalar(Math.cos(angle))
        .addScaledVector(binormals[i], Math.sin(angle))
      vertex(toward(axis, out.setY(out.y * flat), radiusAt(t)), t, axis)
    }
  }
  const tipAt = toward(points[points.length - 1], tangents[segments], 2.5 * radiusAt(1))
  const baseAt = toward(points[0], tangents[0], -radiusAt(0))
  const [tip, base] = [vertex(tipAt, 1, tipAt), vertex(baseAt, 0, baseAt)]
  const indices = gridIndices(segments + 1, sides, { wrap: true })
  for (let s = 0; s < sides; s++) {
    const next = (s + 1) % sides
    indices.push(segments * sides + s, segments * sides + next, tip, next, s, base)
  }

  const tube = b.addSmooth(indexedGeometry(positions, indices, { uv }), material, 0, 2.5, 0.7)
  recolorVertices(tube, (shade, i) => {
    const { r, g, b: blue } = rampColour(ramp[indices[i]]).multiplyScalar(shade * glow)
    return [r, g, blue]
  })
}

export function polylineLength(points: readonly Vector3[]): number {
  return points.slice(1).reduce((sum, point, i) => sum + point.distanceTo(points[i]), 0)
}

/** From `first` in steps, up to and with `last`. */
export function stations(first: number, last: number, step: number): number[] {
  const list: number[] = []
  for (let x = first; x <= last + 1e-6; x += step) list.push(x)
  return list
}

function rampColour(at: number): Color {
  let i = 1
  while (i < TUBE_RAMP.length - 1 && at > TUBE_RAMP[i][0]) i++
  const [[from, a], [to, b]] = [TUBE_RAMP[i - 1], TUBE_RAMP[i]]
  return a.clone().lerp(b, (at - from) / (to - from))
}
