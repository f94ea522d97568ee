// The tent's measures, and the shape of its canvas: how it sags between the supports and wrinkles round the poles.
// The tent's door looks along −z.

import { BufferGeometry, Float32BufferAttribute, Vector3 } from 'three'
import { useSkyReflection } from '../../effects/air/vitre'
import { lerp, ramp, saturate } from '../../shared/maths'
import { fbm } from '../../world/textures/tex'
import { SHADE_LIGHT_DIR } from '../final'
import { range } from '../vehicules/formes'
import { paint } from '../vehicules/matieres'
import { labNamed, TWO_SIDED } from './matieres'
import { tentCanvasTexture } from './textures'

export const MILITARY_TENT = {
  /** Half its width and length. */
  hw: 2.8,
  hd: 3.7,
  wall: 1.95,
  ridge: 3.4,
  door: 2.2,
  /** How far the roof runs past the front, the sides and the back. */
  awning: 0.9,
  ov: 0.12,
  back: 0.1,
  win: { z: [-1.7, 1.7], w: 1.1, y0: 1, y1: 1.62 },
  rack: { x: 2.2, y: 1.8, z0: -2.3, z1: 2.1 },
  /** Where the foot of each wall is strapped down. */
  stakes: {
    side: [-3.35, -2.01, -0.67, 0.67, 2.01, 3.35],
    back: [-2.3, -0.77, 0.77, 2.3],
    front: [-2.3, -1.6, 1.6, 2.3],
  },
}
const { hw, hd, wall, ridge, door, awning, ov, back, win, stakes } = MILITARY_TENT

export const WALL_POSTS = [-hd, -hd / 2, 0, hd / 2, hd]
const SLOPE = (ridge - wall) / hw
const COS = 1 / Math.hypot(1, SLOPE)
/** Metres of canvas that its texture covers. */
const WEAVE = 1.5

const roofNoise = fbm(907, 4, 3)
const wallNoise = fbm(911, 4, 3)
const _point = new Vector3()
const _normal = new Vector3()

/** A point of a sheet, and its place on the cloth in metres. */
export type Stitch = [point: Vector3, u: number, v: number]

/** `v` runs from 0 at the eave to 1 at the ridge. */
export const tentRoofSurface = {
  /** Its front and back end, its slant length, its supports, the poles, and the `v` of the walls' top. */
  zF: -hd - awning,
  zB: hd + back,
  L: (hw + ov) / COS,
  SUP: [-hd - awning, ...WALL_POSTS],
  POLES: [-hd + 0.08, 0, hd - 0.08],
  bw: ov / (hw + ov),
  normal: (side: number) => new Vector3(side * SLOPE * COS, COS, 0),
  at(side: number, z: number, v: number): Vector3 {
    const taut = new Vector3(side * (hw + ov) * (1 - v), lerp(wall - ov * SLOPE, ridge, v), z)
    return taut.addScaledVector(tentRoofSurface.normal(side), roofSlack(side, z, saturate(v)))
  },
}

export function tentCanvasMaterial(name: string, colour: string) {
  return labNamed(name, () =>
    useSkyReflection(
      paint(colour, 0.7, 0, 0.3, { map: tentCanvasTexture(), flatShading: false, ...TWO_SIDED }),
    ),
  )
}

export const WALL_OLIVE = '#5b6340'
export const wallCanvas = () => tentCanvasMaterial('toile', WALL_OLIVE)

/** From a to b in equal steps of at most `step`. */
export function splitRange(a: number, b: number, step: number): number[] {
  const steps = Math.max(1, Math.ceil(Math.abs(b - a) / step - 1e-9))
  return range(steps + 1).map(i => lerp(a, b, i / steps))
}

/** These values in order, and enough between them that no two lie more than `step` apart. */
export function splitBreakpoints(values: readonly number[], step: number): number[] {
  const breaks = [...new Set(values.map(value => Number(value.toFixed(5))))].sort((a, b) => a - b)
  return breaks.flatMap((value, i) => (i ? splitRange(breaks[i - 1], value, step).slice(1) : value))
}

function spanOf(x: number, supports: readonly number[]): [from: number, width: number] | null {
  const k = supports.findIndex((from, i) => x >= from && x <= supports[i + 1])
  return k < 0 ? null : [supports[k], supports[k + 1] - supports[k]]
}

/** 0 at each support and outside them, 1 halfway between two. */
function bumpBetween(x: number, supports: readonly number[]): number {
  const span = spanOf(x, supports)
  return span ? Math.sin((Math.PI * (x - span[0])) / span[1]) : 0
}

/** The strength of folds at a distance from where the cloth is held: none there, then dying away. */
const fan = (distance: number, fade: number, start: number, rise: number) =>
  Math.exp(-distance / fade) * ramp((distance - start) / rise)

function roofSlack(side: number, z: number, v: number): number {
  const { L, SUP, POLES, zF, zB } = tentRoofSurface
  const up = v * L
  const sag = Math.max(0, bumpBetween(z, SUP))
  const bay = spanOf(z, SUP)?.[1] ?? 1
  let slack = -0.075 * sag * (bay / 1.85) * (1 - v) ** 1.6
  slack -= 0.075 * sag ** 1.2 * Math.sin(Math.PI * Math.min(1, v / 0.92)) ** 0.8
  for (const support of SUP) {
    const [d, angle] = [Math.hypot(z - support, up), Math.atan2(z - support, up + 0.04)]
    if (d < 2)
      slack +=
        0.032 * Math.sin(6 * angle + 2.1 * support + side) * fan(d, 0.65, 0.06, 0.3) * Math.cos(angle) ** 2
  }
  for (const pole of POLES) {
    const [d, angle] = [Math.hypot(z - pole, L - up), Math.atan2(z - pole, L - up + 0.04)]
    if (d < 1.5) slack += 0.02 * Math.sin(6 * angle + pole + side) * fan(d, 0.5, 0.05, 0.25)
  }
  slack -= 0.035 * Math.sin(Math.PI * v) * (Math.exp((zF - z) / 0.22) + Math.exp((z - zB) / 0.22))
  slack += (roofNoise(0.09 * z + (side > 0 ? 0.5 : 0), 0.11 * up) - 0.5) * 0.026
  return slack * ramp((1 - v) / 0.06)
}

/** How far a side wall stands out at (z, y); `top` is its height there. */
export function sideWrinkle(side: number, z: number, y: number, top: number): number {
  const pleat = Math.sin(11.5 * z + 2 * side + 2.4 * wallNoise(0.07 * z + 0.3, 0.2 + 0.1 * side))
  let out = 0.024 * pleat * (0.45 + 0.55 * wallNoise(0.11 * z, 0.6 + 0.2 * side)) * ramp((1 - y / top) / 0.3)
  out += 0.03 * bumpBetween(z, WALL_POSTS) * Math.sin((Math.PI * y) / top)
  for (const post of WALL_POSTS) {
    const [d, angle] = [Math.hypot(z - post, top - y), Math.atan2(z - post, top - y + 0.03)]
    if (d < 1.4) out += 0.018 * Math.sin(6 * angle + 1.3 * post + side) * fan(d, 0.45, 0.05, 0.2)
  }
  out += 0.025 * bumpBetween(z, [-hd, ...stakes.side, hd]) * ramp((0.35 - y) / 0.35)
  const beside = Math.min(...win.z.map(middle => Math.max(0, Math.abs(z - middle) - win.w / 2)))
  const toWindow = Math.hypot(beside, Math.max(0, win.y0 - y, y - win.y1))
  return Math.max(
    -0.03,
    out * ramp((hd - Math.abs(z)) / 0.25) * ramp((top - y) / 0.12) * ramp(toWindow / 0.18),
  )
}

/** The same for the front (`end` −1) and the back. */
export function endWrinkle(end: number, x: number, y: number, top: number): number {
  const pleat = Math.sin(11 * x + end + 2.4 * wallNoise(0.08 * x + 0.6, 0.4 + 0.2 * end))
  let out = 0.022 * pleat * (0.45 + 0.55 * wallNoise(0.12 * x + 0.2, 0.8)) * ramp((1 - y / top) / 0.25)
  out +=
    0.024 *
    Math.sin(7 * Math.atan2(x, ridge - y + 0.04) + end) *
    fan(Math.hypot(x, ridge - y), 0.8, 0.06, 0.3)
  for (const corner of [-hw, hw]) {
    const angle = Math.atan2(x - corner, wall - y + 0.03)
    out += 0.016 * Math.sin(6 * angle) * fan(Math.hypot(x - corner, wall - y), 0.4, 0.05, 0.2)
  }
  const held = end > 0 ? stakes.back : stakes.front.toSpliced(2, 0, -door / 2, door / 2)
  out += 0.022 * bumpBetween(x, [-hw, ...held, hw]) * ramp((0.35 - y) / 0.35)
  out *= ramp((hw - Math.abs(x)) / 0.25) * ramp((top - y) / 0.12)
  if (end < 0) out *= ramp(Math.hypot(Math.max(0, Math.abs(x) - door / 2), Math.max(0, y - wall)) / 0.18)
  return Math.max(-0.03, out)
}

/** Smooth cloth over a grid, looking `outward`, shaded, with mud at its foot. `skip` cuts cells out of it. */
export function tentSheetGeometry(
  rows: readonly Stitch[][],
  outward: Vector3,
  seed: number,
  skip: (row: number, column: number) => boolean = () => false,
): BufferGeometry {
  const columns = rows[0].length
  const index = range(rows.length - 1).flatMap(row =>
    range(columns - 1).flatMap(column => {
      const p = row * columns + column
      return skip(row, column) ? [] : [p, p + 1, p + columns, p + 1, p + columns + 1, p + columns]
    }),
  )
  const positions = rows.flat().flatMap(([point]) => point.toArray())
  const uvs = rows.flat().flatMap(([, u, v]) => [u / WEAVE, v / WEAVE])
  const sheet = new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(positions, 3))
    .setAttribute('uv', new Float32BufferAttribute(uvs, 2))
  sheet.setIndex(index).computeVertexNormals()
  const { normal } = sheet.attributes
  const facing = range(normal.count).reduce(
    (sum, i) => sum + _normal.fromBufferAttribute(normal, i).dot(outward),
    0,
  )
  if (facing < 0) sheet.setIndex(index.reverse()).computeVertexNormals()
  return shadeSheet(sheet.toNonIndexed(), seed)
}

function shadeSheet(sheet: BufferGeometry, seed: number): BufferGeometry {
  const { position, normal } = sheet.attributes
  const noise = fbm(seed % 997, 2, 3)
  const colours = new Float32BufferAttribute(3 * position.count, 3)
  for (let i = 0; i < position.count; i++) {
    const { x, y, z } = _point.fromBufferAttribute(position, i)
    const shade =
      (0.74 + 0.34 * Math.max(0, _normal.fromBufferAttribute(normal, i).dot(SHADE_LIGHT_DIR))) *
      (0.6 + 0.4 * saturate(y / 2.4) ** 0.7) *
      (0.88 + 0.24 * noise(0.09 * x + 0.05 * z + 0.5, 0.11 * y + 0.07 * z))
    const mud = ramp((0.34 - y) / 0.3) * (0.55 + 0.45 * noise(0.4 * x + 0.4 * z, 0.3))
    colours.setXYZ(i, shade * (1 - 0.22 * mud), shade * (1 - 0.32 * mud), shade * (1 - 0.48 * mud))
  }
  return sheet.setAttribute('color', colours)
}
