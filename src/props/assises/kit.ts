// How tables, chairs and the piano take their parts: with a tint of their own, with soft creases, and through
// a matrix, so that a whole piece can be built upright and then tipped over.

import {
  Box3,
  type BufferGeometry,
  CylinderGeometry,
  type Material,
  Matrix4,
  MeshBasicMaterial,
  PlaneGeometry,
  ShaderMaterial,
  Vector3,
} from 'three'
import { boxAt } from '../../shared/shapes'
import type { Point2, Triple } from '../../world/types'
import { bakeVertexShade, displaceVertices } from '../final'
import { scaleRgb } from '../manoir-tex'
import { type FurnitureBuilder, furnitureLathe as lathe, type PartOptions, type Place } from '../meubles/kit'
import { vec } from '../meubles/solides'
import { convexHull2d } from './contours'
import { alignToSegment, CORNERS, filletBoxGeometry, SIDES, smoothCreases } from './formes'

const { atan2, hypot, PI, sin } = Math

/** Many parts share `mat`, each with its own colour in its vertices. */
export interface TintedMaterial {
  tinted: true
  tint: Readonly<Triple>
  mat: Material
}

export type SeatingStuff = Material | TintedMaterial

export interface SeatingOptions extends PartOptions {
  /** Faces that meet at less than this angle are shaded as one surface. */
  smooth?: number
  /** A filleted box's radius, and the segments of its flat faces. */
  r?: number
  mid?: Readonly<Triple>
}

type RecordedPart = [geo: BufferGeometry, mat: SeatingStuff, opts: SeatingOptions]

export interface SeatingBuilder extends FurnitureBuilder {
  /** While it is set, parts are written down here instead of being added. */
  collect?: RecordedPart[] | null
  /** While it is set, every part goes through it. */
  mx?: Matrix4 | null
}

/** Nothing rests on a shorter edge of its outline, or with its weight nearer to an end than this share. */
const REST = { edge: 0.05, margin: 0.03 }

export function addSeatingPart(
  b: SeatingBuilder,
  geo: BufferGeometry,
  stuff: SeatingStuff,
  opts: SeatingOptions = {},
): BufferGeometry {
  if (b.collect) {
    b.collect.push([geo, stuff, opts])
    return geo
  }
  const { y0 = 0, y1 = 2, dark = 0.55, uv: uvScale, tint: own = [1, 1, 1], two, smooth } = opts
  const [mat, tint] = 'tinted' in stuff ? [stuff.mat, scaleRgb(own, stuff.tint)] : [stuff, own]
  if (b.mx) geo.applyMatrix4(b.mx)
  const part = geo.index ? geo.toNonIndexed() : geo
  if (!(mat instanceof MeshBasicMaterial || mat instanceof ShaderMaterial)) {
    bakeVertexShade(part, { y0, y1, dark, uvScale, tint, two, seed: 11 * b.parts.length + 5 })
    if (smooth) smoothCreases(part, smooth)
  }
  b.parts.push({ geo: part, mat })
  return part
}

/** Unturned, (x, y, z) is the middle of its bottom face. */
export function addFilletBox(
  b: SeatingBuilder,
  w: number,
  h: number,
  d: number,
  x: number,
  y: number,
  z: number,
  mat: SeatingStuff,
  opts: SeatingOptions = {},
): BufferGeometry {
  const { r = 0.006, seg, mid, rx = 0, ry = 0, rz = 0 } = opts
  const geo = filletBoxGeometry(w, h, d, r, seg, mid).rotateX(rx).rotateZ(rz).rotateY(ry)
  return addSeatingPart(b, geo.translate(x, y + h / 2, z), mat, opts)
}

export function addRod(
  b: SeatingBuilder,
  from: Place,
  to: Place,
  radius: number,
  mat: SeatingStuff,
  opts: SeatingOptions = {},
): BufferGeometry {
  const { r1 = radius, seg = 6 } = opts
  const length = vec(from).distanceTo(vec(to))
  const geo = new CylinderGeometry(r1, radius, length, seg)
  // an octagon shows its flats to the axes
  if (seg === 8) geo.rotateY(PI / 8)
  return addSeatingPart(b, alignToSegment(geo.translate(0, length / 2, 0), from, to), mat, opts)
}

/** What `build` adds goes through `matrix`, and is shaded where it ends up. */
export function inFrame(b: SeatingBuilder, matrix: Matrix4, build: () => void): void {
  const outer = b.mx
  b.mx = outer ? outer.clone().multiply(matrix) : matrix
  build()
  b.mx = outer ?? null
}

/** Turned about the vertical, then moved. */
export function frameAt(x: number, y: number, z: number, turn = 0): Matrix4 {
  return new Matrix4().makeRotationY(turn).setPosition(x, y, z)
}

/** What `build` would stand upright falls towards +z, and is then placed. `pivot` is its centre of mass, z and y. */
export function addTipped(b: SeatingBuilder, placement: Matrix4, pivot: Point2, build: () => void): void {
  const recorded: RecordedPart[] = []
  b.collect = recorded
  build()
  b.collect = null
  inFrame(b, placement.multiply(layOnSideMatrix(recorded, [1, 0], pivot)), () => {
    for (const entry of recorded) addSeatingPart(b, ...entry)
  })
}

/** Lays the parts on the side of their outline (z, y) that best faces `direction` and can bear `pivot`. */
function layOnSideMatrix(entries: readonly RecordedPart[], direction: Point2, pivot: Point2): Matrix4 {
  const hull = convexHull2d(
    entries.flatMap(
      ([
        {
          attributes: { position },
        },
      ]) => Array.from({ length: position.count }, (_, i): Point2 => [position.getZ(i), position.getY(i)]),
    ),
  )
  let best = { score: -Infinity, angle: 0 }
  for (const [i, p] of hull.entries()) {
    const q = hull[(i + 1) % hull.length]
    const [ez, ey] = [q[0] - p[0], q[1] - p[1]]
    const length = hypot(ez, ey)
    const t = ((pivot[0] - p[0]) * ez + (pivot[1] - p[1]) * ey) / length ** 2
    if (length < REST.edge || t < REST.margin || t > 1 - REST.margin) continue
    const score = (ey * direction[0] - ez * direction[1]) / length
    if (score > best.score) best = { score, angle: atan2(ey, ez) }
  }
  const turn = new Matrix4().makeRotationX(best.angle)
  const bounds = new Box3().setFromPoints(hull.map(([z, y]) => new Vector3(0, y, z).applyMatrix4(turn)))
  return turn.setPosition(0, -bounds.min.y, -(bounds.min.z + bounds.max.z) / 2)
}

/** Top, aprons and four turned legs, each with its glue block; `castors` is the material of their cups. */
export function addTableFrame(
  b: SeatingBuilder,
  w: number,
  d: number,
  h: number,
  mat: Material,
  legRadius = 0.045,
  castors?: Material,
): void {
  const [legX, legZ] = [w / 2 - 0.1, d / 2 - 0.1]
  const apron = { r: 0.005, dark: 0.45 }
  addFilletBox(b, w, 0.06, d, 0, h - 0.06, 0, mat, { r: 0.014, seg: 2, uv: [3, 1] })
  for (const s of SIDES) addFilletBox(b, w - 0.2, 0.1, 0.024, 0, h - 0.16, s * legZ, mat, apron)
  for (const s of SIDES) addFilletBox(b, 0.024, 0.1, d - 0.2, s * legX, h - 0.16, 0, mat, apron)
  for (const [sx, sz] of CORNERS) {
    const [x, z] = [sx * legX, sz * legZ]
    addSeatingPart(b, turnedLegProfile(h - 0.06, legRadius).translate(x, castors ? 0.003 : 0, z), mat, {
      smooth: 0.9,
    })
    if (castors) addSeatingPart(b, castorCup(legRadius).translate(x, 0, z), castors, { smooth: 0.4 })
    addSeatingPart(b, boxAt(0.06, 0.035, 0.06, x - sx * 0.055, h - 0.0775, z - sz * 0.055), mat, {
      dark: 0.4,
    })
  }
}

function turnedLegProfile(h: number, r: number): BufferGeometry {
  // biome-ignore format: a profile
  return lathe([
    [0, 0], [0.85 * r, 0], [0.95 * r, 0.008], [1.1 * r, 0.03], [0.6 * r, 0.25 * h], [1.2 * r, 0.45 * h],
    [0.6 * r, 0.65 * h], [0.9 * r, 0.9 * h], [1.2 * r, h], [0, h],
  ], 8)
}

/** It hangs from y = 0 and faces +z; its folds deepen towards the hem. One draw. */
export function clothDropGeometry(b: SeatingBuilder, width: number, drop: number): BufferGeometry {
  const phase = 6 * b.R()
  return displaceVertices(new PlaneGeometry(width, drop, Math.ceil(8 * width), 3), p => {
    const t = (drop / 2 - p.y) / drop
    p.z = (0.008 * sin(21 * p.x + phase) + 0.006 * sin(7.3 * p.x + 2 * phase)) * t + 0.03 * t * t
  }).translate(0, -drop / 2, 0)
}

function castorCup(r: number): BufferGeometry {
  // biome-ignore format: a profile
  return lathe([[0, 0], [1.06 * r, 0], [1.12 * r, 0.006], [1.12 * r, 0.03], [1.18 * r, 0.034], [1.08 * r, 0.04], [0, 0.04]], 8)
}
