// What one bumps into besides walls: props, rocks, debris and furniture, by the shape that they have at the height of
// a body. Who places such a model adds it here.
import { Matrix4, type Object3D, Vector3 } from 'three'
import { convexHull, pointsBounds, segmentDistance } from '../geo'
import { meshesOf } from '../outdoors/placement'
import type { MapWorld, Point2 } from '../types'
import { withoutBays } from './bays'
import { deckHeight } from './settle'

/** Metres above the ground between which a body bumps into things: over what lies flat, and up to its head. */
const BODY_BAND = { low: 0.25, high: 2.1 }
/** Pieces that are no farther apart than one or two of these are one: nobody passes between them. */
const CELL = 0.2
const GRAIN = 0.05
/** An outline may leave out corners that stand out by less. */
const ROUNDED = 0.04
/** Metres that one keeps from a thing. */
const SKIN = 0.02
/** Radius in metres of a candlestick, a post or a bucket. */
const SLENDER = 0.3
/** Materials of what bends or hangs aside when one walks into it. */
const GIVES_WAY: ReadonlySet<string> = new Set([
  'final:acc:fleur-fanée',
  'final:acc:tige-sèche',
  'final:bric:brins-vent',
  'final:bric:robe-vent',
  'final:bric:rubans-vent',
  'final:bric:rubans-autel',
])

interface Solid {
  root: Object3D
  M: Matrix4
}

const _solids = new WeakMap<MapWorld, Solid[]>()
const _shapes = new WeakMap<Object3D, Vector3[]>()
const _furniture = new WeakMap<Object3D, Point2[][]>()
const _point = new Vector3()
const _upright = new Matrix4()

/** Outdoors: one will bump into each piece of this placed model where it stands, not into a circle round it all. */
export function addSolid(world: MapWorld, root: Object3D, M: Matrix4): void {
  const solids = _solids.get(world) ?? []
  _solids.set(world, solids)
  solids.push({ root, M })
}

/** Once the ground is as one walks on it: mounds bury what is low. */
export function closeSolids(world: MapWorld): void {
  const groundAt = (x: number, z: number) => Math.max(world.walkAt(x, z), deckHeight(world, x, z))
  for (const { root, M } of _solids.get(world) ?? [])
    for (const outline of bodyOutlines(root, M, groundAt)) close(world, outline)
  _solids.delete(world)
}

/** The floor under furniture is level, so that all copies of a model have one outline. */
export function closeFurniture(world: MapWorld, root: Object3D, M: Matrix4, floor: string): void {
  if (!_furniture.has(root))
    _furniture.set(
      root,
      bodyOutlines(root, _upright, () => 0),
    )
  for (const outline of _furniture.get(root)!) {
    const placed = outline.map(([x, z]): Point2 => {
      const p = _point.set(x, 0, z).applyMatrix4(M)
      return [p.x, p.z]
    })
    close(world, placed, floor)
  }
}

/** One slides past what is slender from wherever one comes: it counts as round. */
function close({ obstacles }: MapWorld, outline: readonly Point2[], floor?: string): void {
  const [x0, z0, x1, z1] = pointsBounds(outline)
  const middle: Point2 = [(x0 + x1) / 2, (z0 + z1) / 2]
  const radius = Math.max(...outline.map(([x, z]) => Math.hypot(x - middle[0], z - middle[1])))
  if (radius < SLENDER) obstacles.outline([middle], radius + SKIN, floor)
  else obstacles.outline(outline, SKIN, floor)
}

/** The outlines, as seen from above, of all that a placed model has at the height of a body. */
function bodyOutlines(
  model: Object3D,
  placement: Matrix4,
  groundAt: (x: number, z: number) => number,
): Point2[][] {
  const cells = new Map<number, Point2[]>()
  const grounds = new Map<number, number>()
  for (const point of shapeOf(model)) {
    const { x, y, z } = _point.copy(point).applyMatrix4(placement)
    const key = keyOf(Math.floor(x / CELL), Math.floor(z / CELL))
    if (!grounds.has(key)) grounds.set(key, groundAt(x, z))
    const height = y - grounds.get(key)!
    if (height < BODY_BAND.low || height > BODY_BAND.high) continue
    const cell = cells.get(key)
    if (cell) cell.push([x, z])
    else cells.set(key, [[x, z]])
  }
  return piecesOf(cells)
    .flatMap(piece => withoutBays(piece))
    .map(points => withoutSmallCorners(convexHull(points)))
}

/** Points all over a model, at most one for each `GRAIN` of space. */
function shapeOf(model: Object3D): Vector3[] {
  const known = _shapes.get(model)
  if (known) return known
  const grains = new Map<number, Vector3>()
  const put = (p: Vector3) => {
    const [i, j, k] = [p.x, p.y, p.z].map(metres => Math.round(metres / GRAIN))
    const key = (i * 4096 + j) * 4096 + k
    if (!grains.has(key)) grains.set(key, p.clone())
  }
  for (const mesh of meshesOf(model)) {
    if (GIVES_WAY.has([mesh.material].flat()[0].name)) continue
    const { index, attributes } = mesh.geometry
    const { position } = attributes
    const corners = Array.from({ length: position.count }, (_, i) =>
      new Vector3().fromBufferAttribute(position, i).applyMatrix4(mesh.matrixWorld),
    )
    for (const corner of corners) put(corner)
    const corner = (i: number) => corners[index ? index.getX(i) : i]
    for (let i = 0; i + 2 < (index?.count ?? position.count); i += 3) {
      const [a, b, c] = [corner(i), corner(i + 1), corner(i + 2)]
      const n = Math.ceil(Math.max(a.distanceTo(b), b.distanceTo(c), c.distanceTo(a)) / CELL)
      for (let u = 0; n > 1 && u <= n; u++) {
        for (let v = 0; u + v <= n; v++)
          put(
            _point
              .copy(a)
              .multiplyScalar((n - u - v) / n)
              .addScaledVector(b, u / n)
              .addScaledVector(c, v / n),
          )
      }
    }
  }
  const shape = [...grains.values()]
  _shapes.set(model, shape)
  return shape
}

/** Points of neighbouring cells belong together. */
function piecesOf(cells: Map<number, Point2[]>): Point2[][] {
  const pieces: Point2[][] = []
  for (const first of cells.keys()) {
    const piece: Point2[] = []
    const keys = [first]
    for (let key = keys.pop(); key !== undefined; key = keys.pop()) {
      const cell = cells.get(key)
      if (!cell) continue
      cells.delete(key)
      for (const point of cell) piece.push(point)
      for (const i of [-1, 0, 1]) for (const j of [-1, 0, 1]) keys.push(key + keyOf(i, j))
    }
    if (piece.length) pieces.push(piece)
  }
  return pieces
}

const keyOf = (i: number, j: number) => i * 0x100000 + j

function withoutSmallCorners(outline: readonly Point2[]): Point2[] {
  const kept = [...outline]
  // never two in a row: many small steps would wear a round thing away
  for (let i = 0; i < kept.length && kept.length > 3; i++) {
    const [before, after] = [kept.at(i - 1)!, kept[(i + 1) % kept.length]]
    if (segmentDistance(...kept[i], before, after) < ROUNDED) kept.splice(i, 1)
  }
  return kept
}
