// What lies outdoors lies on something: once the models of a map stand, its things to pick up are lifted from
// the ground onto the crate, the well's rim or the deck under them.
import { type InstancedMesh, Matrix4, type Mesh, type Object3D, Sphere, Triangle, Vector3 } from 'three'
import { pickItemId } from '../models/batch'
import type { ItemMark, MapWorld } from '../types'
import { isShown } from './world'

const SUPPORTS: ReadonlySet<string> = new Set([
  'prop',
  'building',
  'tree',
  'rock',
  'bush',
  'fence',
  'wall',
  'cable',
])
/** Metres above and below the ground, or the deck, between which a support is looked for. */
const ABOVE = 1.2
const BELOW = 0.4
/** A face that is steeper holds nothing. */
const FLAT_ENOUGH = 0.6

/** The highest deck at a point; −Infinity beside them. */
export function deckHeight(world: MapWorld, x: number, z: number): number {
  let height = Number.NEGATIVE_INFINITY
  for (const deck of world.decks ?? []) height = Math.max(height, deck.at(x, z) ?? height)
  return height
}

/** A mark on its way up. */
interface Search {
  mark: ItemMark
  x: number
  z: number
  /** Ground or deck. */
  base: number
  /** The highest support so far. */
  top: number
}

/**
 * Finds what a ray from above each mark would meet first. One pass through the triangles serves all marks: a ray
 * for each would go through the whole map's triangles every time.
 */
export function settleItemMarks(world: MapWorld): void {
  const marks = world.itemMarks
  if (world.floors.length || !marks?.length) return
  const searches = marks.map((mark): Search => {
    const { x, y: z } = mark.o
    // earth that is thrown up round rocks is no support of theirs, but it would bury the thing
    const base = Math.max(mark.y, deckHeight(world, x, z), world.walkAt(x, z))
    return { mark, x, z, base, top: Number.NEGATIVE_INFINITY }
  })
  searches.sort((a, b) => a.x - b.x)

  world.group.updateMatrixWorld()
  const own = new Set<Object3D>(marks.map(({ g }) => g))
  for (const candidate of world.pick) {
    if (own.has(candidate)) continue
    candidate.traverse(object => {
      const mesh = object as Mesh
      if (mesh.isMesh && 'getX' in (mesh.geometry.attributes.position ?? {}) && isShown(mesh)) {
        searchMesh(world, mesh, searches)
      }
    })
  }

  for (const { mark, base, top } of searches) {
    const y = top > base - 0.05 ? top : base
    if (Math.abs(y - mark.y) < 0.01) continue
    mark.g.position.y = y + 0.02
    if (mark.label) mark.label.y = y + 0.9
  }
}

const _matrix = new Matrix4()
const _sphere = new Sphere()
const _normal = new Vector3()
const _triangle = new Triangle()

function searchMesh(world: MapWorld, mesh: Mesh, searches: readonly Search[]): void {
  const instances = mesh as InstancedMesh
  if (!instances.isInstancedMesh) {
    searchTriangles(world, mesh, mesh.matrixWorld, undefined, searches)
    return
  }
  if (!mesh.geometry.boundingSphere) mesh.geometry.computeBoundingSphere()
  for (let i = 0; i < instances.count; i++) {
    instances.getMatrixAt(i, _matrix)
    _matrix.premultiply(mesh.matrixWorld)
    const { center, radius } = _sphere.copy(mesh.geometry.boundingSphere!).applyMatrix4(_matrix)
    const first = firstFrom(searches, center.x - radius)
    if (searches[first]?.x <= center.x + radius) searchTriangles(world, mesh, _matrix, i, searches)
  }
}

function searchTriangles(
  world: MapWorld,
  mesh: Mesh,
  matrix: Matrix4,
  instanceId: number | undefined,
  searches: readonly Search[],
): void {
  const { a, b, c } = _triangle
  const { index, attributes } = mesh.geometry
  const count = index ? index.count : attributes.position.count
  for (let i = 0; i + 2 < count; i += 3) {
    mesh.getVertexPosition(index ? index.getX(i) : i, a).applyMatrix4(matrix)
    mesh.getVertexPosition(index ? index.getX(i + 1) : i + 1, b).applyMatrix4(matrix)
    mesh.getVertexPosition(index ? index.getX(i + 2) : i + 2, c).applyMatrix4(matrix)
    const maxX = Math.max(a.x, b.x, c.x)
    for (let k = firstFrom(searches, Math.min(a.x, b.x, c.x)); searches[k]?.x <= maxX; k++) {
      const search = searches[k]
      const y = heightIn(_triangle, search.x, search.z)
      if (y === null || y <= search.top || y > search.base + ABOVE || y < search.base - BELOW) continue
      if (_triangle.getNormal(_normal).y < FLAT_ENOUGH) continue
      const id = pickItemId({ object: mesh, instanceId, faceIndex: i / 3 })
      const type = id === null ? undefined : world.items.get(id)?.type
      if (type === undefined || SUPPORTS.has(type)) search.top = y
    }
  }
}

/** The height of a triangle over a point of the ground; null beside it. */
function heightIn({ a, b, c }: Triangle, x: number, z: number): number | null {
  const whole = (b.z - c.z) * (a.x - c.x) + (c.x - b.x) * (a.z - c.z)
  if (whole === 0) return null
  const u = ((b.z - c.z) * (x - c.x) + (c.x - b.x) * (z - c.z)) / whole
  const v = ((c.z - a.z) * (x - c.x) + (a.x - c.x) * (z - c.z)) / whole
  const w = 1 - u - v
  return u < 0 || v < 0 || w < 0 ? null : u * a.y + v * b.y + w * c.y
}

/** The first search at x or beyond; they are sorted. */
function firstFrom(searches: readonly Search[], x: number): number {
  let low = 0
  let high = searches.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (searches[middle].x < x) low = middle + 1
    else high = middle
  }
  return low
}
