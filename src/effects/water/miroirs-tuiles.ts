// Where a world mirrors, in tiles of a few metres, and the one height at which those near the viewer are drawn.

import { Box3, type Frustum, type Mesh, type Object3D, Triangle, Vector3, Vector4 } from 'three'
import type { MapWorld } from '../../world/types'
import { binOf } from './flaques-sol'

/** Least height of the target in pixels; in metres: around a room's box, a tile, between samples of a floor. */
export const FLOOR_MIRROR_GRID = { minH: 90, margin: 1, tile: 4, step: 0.5 }
/** A room's box begins so far under its floor. */
export const UNDER_FLOOR = 0.3
const SKIN = 0.05

export interface MirrorTile {
  box: Box3
  /** Mean height of its `n` points. */
  y: number
  n: number
  /** Of floors: the id of their room. */
  room: string
}

export interface RoomRect {
  y: number
  /** Min x, min z, max x, max z. */
  rect: Vector4
  /** All that its floor may show. */
  box: Box3
}

export interface MirrorPlane {
  y: number
  /** The nearer its tiles, the greater. */
  w: number
  tiles: MirrorTile[]
}

const _p = new Vector3()
const _weights = new Vector3()

/** From the vertices of water that `keeps` lets through. */
export function groupMirrorPlanes(
  meshes: readonly Mesh[],
  keeps?: (mesh: Mesh, vertex: number) => boolean,
): MirrorTile[] {
  const tiles = new Tiles()
  for (const mesh of meshes) {
    for (const vertex of cornersOf(mesh))
      if (keeps?.(mesh, vertex) ?? true) tiles.add(placeOf(mesh, vertex, _p))
  }
  return tiles.list()
}

/** A floor is a few large triangles: their insides are sampled too. */
export function mirrorTiles(floors: readonly Mesh[]): MirrorTile[] {
  const tiles = new Tiles()
  for (const mesh of floors) {
    const room = itemIdOf(mesh) ?? mesh.uuid
    const corners = cornersOf(mesh)
    for (let i = 0; i + 2 < corners.length; i += 3) {
      const points = corners.slice(i, i + 3).map(vertex => placeOf(mesh, vertex, new Vector3()))
      for (const point of samplesOf(points)) tiles.add(point, room)
    }
  }
  return tiles.list()
}

/** The sheet of water that lies over a whole map shows only where the ground is under it. */
export function waterMirrorTiles(world: MapWorld): MirrorTile[] {
  const { tile } = FLOOR_MIRROR_GRID
  const { waterLevel: y, map } = world
  const [w, d] = map.size
  const offsets = [0, tile / 2, tile]
  const tiles: MirrorTile[] = []
  for (let z = 0; z < d; z += tile) {
    for (let x = 0; x < w; x += tile) {
      if (!offsets.some(j => offsets.some(i => world.heightAt(Math.min(w, x + i), Math.min(d, z + j)) < y)))
        continue
      const box = new Box3(new Vector3(x, y - SKIN, z), new Vector3(x + tile, y + SKIN, z + tile))
      tiles.push({ box, y, n: 1, room: '' })
    }
  }
  return tiles
}

export function roomMirrorRect(world: MapWorld, { room, y, box }: MirrorTile): RoomRect {
  const { margin } = FLOOR_MIRROR_GRID
  const poly = world.polys.find(({ o }) => o.type === 'room' && o.id === room)
  const [x0, z0, x1, z1] = poly?.bb ?? [box.min.x - 6, box.min.z - 6, box.max.x + 6, box.max.z + 6]
  const floor = world.floors.find(({ id }) => id === (poly?.floor ?? poly?.o.floor))
  const height = poly ? (poly.o.height ?? floor?.height ?? 3) : 3.3
  return {
    y,
    rect: new Vector4(x0 - SKIN, z0 - SKIN, x1 + SKIN, z1 + SKIN),
    box: new Box3(
      new Vector3(x0 - margin, y - UNDER_FLOOR, z0 - margin),
      new Vector3(x1 + margin, y + height - SKIN, z1 + margin),
    ),
  }
}

/** Of `floors`, only the storey under the eye counts. Null when no mirror is in sight from above. */
export function pickMirrorHeight(
  tiles: readonly MirrorTile[],
  eye: Vector3,
  view: Frustum,
  reach: number,
  floors = false,
): MirrorPlane | null {
  const highest = floors ? eye.y - 0.3 : Number.POSITIVE_INFINITY
  let storey = Number.NEGATIVE_INFINITY
  if (floors)
    for (const { y, box } of tiles)
      if (y < highest && y > storey && box.distanceToPoint(eye) <= reach) storey = y
  let plane: MirrorPlane | null = null
  for (const tile of tiles) {
    if (tile.y > highest || tile.y < storey - 0.5) continue
    const away = tile.box.distanceToPoint(eye)
    if (away > reach || !view.intersectsBox(tile.box)) continue
    const weight = 1 / (away * away + 1)
    plane ??= { y: 0, w: 0, tiles: [] }
    plane.w += weight
    plane.y += ((tile.y - plane.y) * weight) / plane.w
    plane.tiles.push(tile)
  }
  return plane && eye.y > plane.y + SKIN ? plane : null
}

class Tiles {
  private readonly tiles = new Map<string, MirrorTile>()

  add(point: Vector3, room = ''): void {
    const key = `${binOf(point.x, point.z, FLOOR_MIRROR_GRID.tile)} ${room}`
    const tile = this.tiles.get(key) ?? { box: new Box3(), y: 0, n: 0, room }
    tile.box.expandByPoint(point)
    tile.y += (point.y - tile.y) / ++tile.n
    this.tiles.set(key, tile)
  }

  list(): MirrorTile[] {
    return [...this.tiles.values()].map(tile => ({ ...tile, box: tile.box.expandByScalar(SKIN) }))
  }
}

function cornersOf(mesh: Mesh): number[] {
  const { index, attributes } = mesh.geometry
  mesh.updateWorldMatrix(true, false)
  return index ? [...index.array] : Array.from({ length: attributes.position.count }, (_, i) => i)
}

function placeOf({ geometry, matrixWorld }: Mesh, vertex: number, out: Vector3): Vector3 {
  return out.fromBufferAttribute(geometry.attributes.position, vertex).applyMatrix4(matrixWorld)
}

function itemIdOf(object: Object3D | null): string | undefined {
  return object ? (object.userData.itemId ?? itemIdOf(object.parent)) : undefined
}

/** A triangle's corners and the lattice inside it; nothing of one that stands upright. */
function* samplesOf(corners: Vector3[]): Iterable<Vector3> {
  const { step } = FLOOR_MIRROR_GRID
  const flat = new Triangle(...corners.map(corner => corner.clone().setY(0)))
  if (flat.getArea() < 1e-6) return
  yield* corners
  const heights = new Vector3(...corners.map(({ y }) => y))
  const { min, max } = new Box3().setFromPoints(corners)
  for (let z = Math.ceil(min.z / step) * step; z <= max.z; z += step) {
    for (let x = Math.ceil(min.x / step) * step; x <= max.x; x += step) {
      flat.getBarycoord(_p.set(x, 0, z), _weights)
      if (Math.min(_weights.x, _weights.y, _weights.z) >= -1e-6) yield _p.setY(_weights.dot(heights))
    }
  }
}
