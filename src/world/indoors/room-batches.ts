// Fewer draws in a furnished house: what stands in one room and shares a material becomes one mesh. Only for
// `lots=1` in the address; `lots=comparer` makes the merged meshes beside the instances, to switch between them.
import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  type InstancedMesh,
  InstancedMesh as Instances,
  type Material,
  Matrix3,
  Matrix4,
  type Mesh,
  NormalBlending,
  type Object3D,
  type SkinnedMesh,
  Vector3,
} from 'three'
import { isUnpatched } from '../../shared/patch'
import { isEmissiveMaterial, MIRROR_THRESHOLDS } from '../../shared/reflets'
import { isOnlySnapped } from '../render/snap'
import type { RoomBatcher } from '../scene/finish'
import type { FaceRange, MapWorld, ModelInfo, PlacedInstance, RoomCell, RoomCells } from '../types'

/** How far a piece stands from a polished floor's room to stay out of its reflections, and inside its own. */
const CLEAR_OF_FLOOR = 0.35
/**
 * Sets of vertex attributes that can be merged, written as attributeSet writes them: sorted by
 * name, with the item size.
 */
const ATTRIBUTES: ReadonlySet<string> = new Set([
  'color:3,normal:3,position:3,uv:2',
  'normal:3,position:3,uv:2',
])

/**
 * One mesh of one placed model; a model with several meshes gives a piece for each.
 */
interface Piece {
  model: Object3D
  mesh: Mesh
  p: PlacedInstance
  /** Of the piece in the world. */
  M: Matrix4
}

/** A mesh to be. */
interface Lot {
  parent: Object3D
  mat: Material
  /** Render order. */
  ro: number
  /**
   * The one room that all its pieces stand in.
   */
  cell: RoomCell
  /** Shows in reflections. */
  garde: boolean
  membres: Piece[]
}

/**
 * Scratch objects shared by the functions below. Each value is good only until the next use, so
 * copy what must last.
 */
const _box = new Box3()
const _point = new Vector3()
const _normals = new Matrix3()
const _found = new Matrix4()

/**
 * `prendre` is asked about each piece and sorts those it accepts into lots; `finir` must come
 * once, after the last of them, to build the meshes and hand back what is not worth merging.
 */
export function roomBatcher(world: MapWorld, rooms: RoomCells, compare = false): RoomBatcher {
  const lots = new Map<string, Lot>()
  const polished = polishedRooms(world, rooms)
  // Answers of canMerge by parent and model, since the same question returns for each mesh and
  // placement.
  const mergeable = new Map<Object3D, Map<Object3D, boolean>>()

  // All or nothing: one tinted placement keeps the other placements of that model under that
  // parent out of the lots too.
  const canMerge = (parent: Object3D, model: Object3D): boolean => {
    let models = mergeable.get(parent)
    if (!models) mergeable.set(parent, (models = new Map()))
    let answer = models.get(model)
    if (answer === undefined) {
      const placed = world.placed.get(parent)?.get(model) ?? []
      answer = isPlainModel(model) && placed.every(p => isPlainPlacement(world, p))
      models.set(model, answer)
    }
    return answer
  }

  /** Far enough from every polished floor that the piece could be reflected in the wrong room. */
  const standsClear = ({ x, y, z }: Vector3, cell: RoomCell): boolean =>
    polished.every(room => {
      const [x0, z0, x1, z1] = room.bb
      // For a polished room from 0 to 6, a piece of its own must lie between 0.35 and 5.65, while
      // a piece of another room must lie beyond −0.35 or 6.35, or be above or below it.
      const margin = room === cell ? -CLEAR_OF_FLOOR : CLEAR_OF_FLOOR
      const within = x > x0 - margin && x < x1 + margin && z > z0 - margin && z < z1 + margin
      return room === cell ? within : !(within && y > room.y0 - 0.4 && y < room.y1)
    })

  return {
    prendre(parent, model, mesh, p) {
      const mat = mesh.material
      if (Array.isArray(mat) || (mesh as SkinnedMesh).isSkinnedMesh || hasMorphs(mesh)) return false
      const { geometry } = mesh
      const attributes = attributeSet(geometry)
      if (!isPlainMaterial(mat) || !ATTRIBUTES.has(attributes) || !canMerge(parent, model)) return false
      const M = new Matrix4().multiplyMatrices(p.m, mesh.matrixWorld)
      // A mirrored placement turns the triangles inside out, and baked into a shared mesh they
      // would face the wrong way.
      if (M.determinant() <= 0) return false
      if (!geometry.boundingBox) geometry.computeBoundingBox()
      if (!geometry.boundingSphere) geometry.computeBoundingSphere()
      _box.copy(geometry.boundingBox!).applyMatrix4(M)
      const touched = rooms.deBoite(_box, 0.04)
      // A piece that touches no room, or stands across two, belongs to no lot.
      if (touched.length !== 1) return false
      const cell = rooms.cells[touched[0]]
      const garde = isEmissiveMaterial(mat) || showsInFloor(geometry, M, _box, cell)
      // Must run before the scratch vector is used again; a piece too near the edge of a polished
      // floor stays single.
      if (garde && !standsClear(_point.setFromMatrixPosition(M), cell)) return false

      // Whatever differs here cannot share a mesh: one draw has one material, one render order and
      // one answer about reflections.
      const key = [parent.id, cell.i, mat.id, attributes, mesh.renderOrder, garde].join('|')
      let lot = lots.get(key)
      if (!lot) {
        lot = { parent, mat, ro: mesh.renderOrder, cell, garde, membres: [] }
        lots.set(key, lot)
      }
      lot.membres.push({ model, mesh, p, M })
      // True means the piece is taken and instancing must leave it. In comparison both draw it.
      return !compare
    },

    finir(fallback) {
      const merged: { mesh: InstancedMesh; membres: Piece[] }[] = []
      for (const lot of lots.values()) {
        const centre = centreOf(lot.membres)
        // The merged mesh is placed at the centre of its pieces, so that point must pass the same
        // test as they did. A lot of one saves nothing.
        if (lot.membres.length < 2 || (lot.garde && !standsClear(centre, lot.cell))) {
          // In comparison instancing already has these pieces.
          if (!compare) handBack(lot, fallback)
          continue
        }
        const mesh = mergeLot(lot, centre)
        mesh.visible = !compare
        lot.parent.add(mesh)
        world.pick.push(mesh)
        merged.push({ mesh, membres: lot.membres })
      }
      const pieces = merged.reduce((sum, { membres }) => sum + membres.length, 0)
      world.stats = { ...world.stats, lots: merged.length, lotsInstances: pieces }
      if (compare) offerComparison(world, merged)
    },
  }
}

/** Those whose floor is polished, and mirrors what stands on it. */
function polishedRooms(world: MapWorld, rooms: RoomCells): RoomCell[] {
  const owners = new Set<string>()
  world.group.traverse(object => {
    if (!(object as Mesh).isMesh || !object.userData.lustre) return
    let owner: Object3D | null = object
    // Climbs to the nearest ancestor that carries an item id; the loose `==` passes over both null
    // and undefined.
    while (owner && owner.userData.itemId == null) owner = owner.parent
    if (owner) owners.add(owner.userData.itemId)
  })
  return rooms.cells.filter(({ id }) => owners.has(id))
}

/**
 * Lights, fire, mirrors, chains and levels of detail need an object of their own, which a merged
 * piece no longer has.
 */
function isPlainModel({ userData }: Object3D): boolean {
  const info = (userData.info ?? {}) as ModelInfo
  return !(info.light || info.fire || info.mirror || info.chaine || userData.lod || userData.noPick)
}

function isPlainPlacement(world: MapWorld, { tint, id }: PlacedInstance): boolean {
  // The merged mesh has a single material and no colour for each piece, so only an untinted one
  // looks the same in it.
  return tint === 1 && (id === null || world.items.get(id)?.kind !== 'lustre')
}

function isPlainMaterial(material: Material): boolean {
  if (material.transparent || material.blending !== NormalBlending) return false
  if (material.alphaHash || material.userData.depthMat) return false
  return isUnpatched(material) || isOnlySnapped(material)
}

function hasMorphs({ morphTargetInfluences }: Mesh): boolean {
  return !!morphTargetInfluences?.some(influence => influence !== 0)
}

/**
 * Sorted, so that two geometries with the same attributes in a different order compare equal.
 */
function attributeSet({ attributes }: BufferGeometry): string {
  return Object.keys(attributes)
    .map(name => `${name}:${attributes[name].itemSize}`)
    .sort()
    .join()
}

/** Large and high enough to be seen in a polished floor; thin pieces hung on the wall are not. */
function showsInFloor(
  { boundingSphere, boundingBox }: BufferGeometry,
  M: Matrix4,
  box: Box3,
  cell: RoomCell,
) {
  const { small, flat, thin, hung } = MIRROR_THRESHOLDS
  const scale = _point.setFromMatrixColumn(M, 0).length()
  const floor = cell.y0 + 0.004
  // Reuses the scratch vector, which is possible because `scale` is already a plain number.
  const sides = boundingBox!.getSize(_point)
  const smallest = Math.min(sides.x, sides.y, sides.z) * scale
  if (boundingSphere!.radius * scale < small || box.max.y <= floor + flat) return false
  return !(smallest < thin && box.min.y > floor + hung)
}

/** In single precision, as the graphics card will have it. */
function centreOf(pieces: readonly Piece[]): Vector3 {
  const centre = new Vector3()
  for (const { M } of pieces) centre.add(_point.setFromMatrixPosition(M))
  centre.divideScalar(pieces.length)
  return centre.set(Math.fround(centre.x), Math.fround(centre.y), Math.fround(centre.z))
}

/**
 * A lot may mix several meshes, while the fallback takes one at a time, so the pieces are grouped
 * by mesh first.
 */
function handBack({ parent, membres }: Lot, fallback: Parameters<RoomBatcher['finir']>[0]): void {
  const groups = new Map<Mesh, Piece[]>()
  for (const piece of membres) {
    const group = groups.get(piece.mesh)
    if (group) group.push(piece)
    else groups.set(piece.mesh, [piece])
  }
  for (const [mesh, pieces] of groups) {
    fallback(
      parent,
      pieces[0].model,
      mesh,
      pieces.map(({ p }) => p),
    )
  }
}

/**
 * Copies the vertices of each piece, moved to its place, into one geometry without an index.
 * Positions are relative to `centre`, where the mesh then stands, which keeps the numbers small
 * and precise.
 */
function mergeLot({ mat, ro, garde, membres }: Lot, centre: Vector3): InstancedMesh {
  const counts = membres.map(({ mesh: { geometry } }) => vertexCount(geometry))
  const total = counts.reduce((sum, count) => sum + count, 0)
  const merged = new BufferGeometry()
  // The first piece can speak for all, since the attribute set is part of the lot's key.
  for (const [name, { itemSize }] of Object.entries(membres[0].mesh.geometry.attributes)) {
    const array = new Float32Array(total * itemSize)
    let first = 0
    membres.forEach(({ mesh: { geometry }, M }, i) => {
      const source = geometry.attributes[name] as BufferAttribute
      // A view into the shared array: the transforms below change this piece's vertices and no
      // others.
      const out = new BufferAttribute(array.subarray(first, first + counts[i] * itemSize), itemSize)
      first += counts[i] * itemSize
      for (let v = 0; v < counts[i]; v++) {
        const from = geometry.index ? geometry.index.getX(v) : v
        for (let c = 0; c < itemSize; c++) out.setComponent(v, c, source.getComponent(from, c))
      }
      // Keeps the turn and scale of the piece but replaces its translation by the offset from the
      // centre.
      if (name === 'position') out.applyMatrix4(_found.copy(M).setPosition(offsetFrom(centre, M)))
      // The normal matrix keeps normals upright on surfaces stretched unevenly, such as a chair
      // made twice as high.
      if (name === 'normal') out.applyNormalMatrix(_normals.getNormalMatrix(M))
    })
    merged.setAttribute(name, new BufferAttribute(array, itemSize))
  }

  const ranges: FaceRange[] = []
  let triangle = 0
  membres.forEach(({ p }, i) => {
    // Two boxes of 36 vertices give the ranges 0 to 12 and 12 to 24. A piece without an id gets no
    // range, but its triangles still count, or later ids would shift.
    const end = triangle + counts[i] / 3
    if (p.id !== null) ranges.push([triangle, end, p.id])
    triangle = end
  })

  // An instanced mesh with a single instance, left at the identity; the position of the mesh does
  // the placing.
  const mesh = new Instances(merged, mat, 1)
  mesh.setMatrixAt(0, new Matrix4())
  mesh.name = `decor:lot:${mat.name || 'matériau'}`
  mesh.position.copy(centre)
  mesh.renderOrder = ro
  mesh.userData = { ranges, lot: membres.length, fixe: true, ...(garde ? {} : { noReflet: true }) }
  mesh.computeBoundingSphere()
  return mesh
}

/**
 * With an index this is the number of corners drawn, not of stored vertices, because mergeLot
 * writes each corner out.
 */
function vertexCount({ index, attributes }: BufferGeometry): number {
  return index ? index.count : attributes.position.count
}

function offsetFrom(centre: Vector3, M: Matrix4): Vector3 {
  return _point.setFromMatrixPosition(M).sub(centre)
}

/** Finds the instance of every merged piece, so that either the ones or the others can be shown. */
function offerComparison(world: MapWorld, merged: { mesh: InstancedMesh; membres: Piece[] }[]): void {
  const places: { instances: InstancedMesh; index: number; M: Matrix4 }[] = []
  for (const { membres } of merged) {
    for (const { mesh, p, M } of membres) {
      // Instance matrices are stored in single precision, so the piece's own must be rounded alike
      // for the exact comparison below.
      const single = new Matrix4().fromArray(M.elements.map(Math.fround))
      for (const floor of world.floors) {
        for (const object of floor.group.children) {
          const instances = object as InstancedMesh
          const ids = instances.userData.ids as (string | null)[] | undefined
          if (!ids || instances.geometry !== mesh.geometry || instances.material !== mesh.material) continue
          // The id alone is not enough, as several pieces may have none; the matrix tells them
          // apart.
          const index = ids.findIndex((id, i) => {
            if (id !== p.id) return false
            instances.getMatrixAt(i, _found)
            return _found.equals(single)
          })
          if (index >= 0) places.push({ instances, index, M })
        }
      }
    }
  }
  world.lotsEssai = merged
  world.lotsPlaces = places.length
  // A scale of zero makes an instance vanish without changing the count or the order of the
  // others.
  const nothing = new Matrix4().makeScale(0, 0, 0)
  // Switched on, it shows the merged meshes and collapses the instances found above; switched off,
  // it hides the meshes and gives each instance its matrix back.
  world.lotsBascule = on => {
    for (const { mesh } of merged) mesh.visible = on
    for (const { instances, index, M } of places) {
      instances.setMatrixAt(index, on ? nothing : M)
      instances.instanceMatrix.needsUpdate = true
    }
  }
}
