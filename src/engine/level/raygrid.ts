// Rays against a built map, many in every frame: only what stands in the cells that a ray crosses is tested,
// nearest first. Large meshes have cells of their own, down to the triangle, and so have the copies of one model.
import {
  BackSide,
  type BufferGeometry,
  DoubleSide,
  type InstancedMesh,
  type Intersection,
  Matrix4,
  Mesh,
  type Raycaster,
  type SkinnedMesh,
  Sphere,
  Vector3,
} from 'three'
import { clamp } from '../../shared/maths'

const CELL = 4
const TRIANGLE_CELL = 2
/** Of a model, however fine it is; it has about so many triangles a cell. */
const FINE_CELL = { least: 0.25, triangles: 8 }
/** Meshes with more triangles than this get cells of their own. */
const MANY_TRIANGLES = 24
/** Rays after which a model is worth its cells: most of a map's never are. */
const GRID_AFTER = 8
/** Radius in metres from which a mesh is tested by every ray. */
const GIANT = 60
const CELLS_MAX = 4096
const FAR_MAX = 100_000
/** A triangle seen exactly from its edge is not met. */
const FLAT = 1e-12
/** Metres by which triangles are widened on their cells, against rounding at the borders. */
const PAD = 1e-4

export interface RayGrid {
  list: Mesh[]
  /** Meshes in cells, those that move, and those too large for cells. */
  stats: { fixes: number; mobiles: number; toujours: number }
  /** The nearest hit with a face between the raycaster's `near` and `far`. */
  premier(raycaster: Raycaster): Intersection | null
}

/** Appends at most one hit. */
type RayTest = (raycaster: Raycaster, hits: Intersection[]) => void

interface Entry {
  mesh: Mesh
  test: RayTest
  /** The last query that tested it. */
  round: number
}

/** Meshes are found where they stand now; only those whose matrix updates by itself may move later. */
export function buildRayGrid(list: Mesh[]): RayGrid {
  const cells = new Map<number, Entry[]>()
  /** Tested by every ray: what moves, and giants. */
  const always: Entry[] = []
  const stats = { fixes: 0, mobiles: 0, toujours: 0 }
  const sphere = new Sphere()

  for (const mesh of list) {
    const entry: Entry = { mesh, test: (raycaster, hits) => mesh.raycast(raycaster, hits), round: 0 }
    if (mesh.matrixAutoUpdate || !mesh.geometry || !placedSphere(mesh, sphere)) {
      always.push(entry)
      stats.mobiles++
      continue
    }
    if (isRepeated(mesh)) entry.test = instanceGrid(mesh)
    else if (wantsTriangleGrid(mesh)) entry.test = sharedTriangleGrid(mesh)
    if (sphere.radius > GIANT) {
      always.push(entry)
      stats.toujours++
      continue
    }
    stats.fixes++
    const { center, radius } = sphere
    register(cells, CELL, center.x - radius, center.z - radius, center.x + radius, center.z + radius, entry)
  }

  const hits: Intersection[] = []
  let best: Intersection | null = null
  let round = 0
  let caster: Raycaster

  const test = (entry: Entry) => {
    if (entry.round === round) return
    entry.round = round
    const { mesh } = entry
    if (!mesh.layers.test(caster.layers)) return
    entry.test(caster, hits)
    for (const hit of hits) {
      // NaN metres are no hit: who looks on behind it would never get past.
      if (!hit.face || !(hit.distance >= caster.near && hit.distance <= caster.far)) continue
      if (hit.distance === best?.distance) continue
      best = hit
      // The next needn't look any farther.
      caster.far = hit.distance
    }
    hits.length = 0
  }
  const visit = (i: number, j: number, entered: number): boolean => {
    if (best && entered > best.distance) return true
    const cell = cells.get(keyOf(i, j))
    if (cell) for (const entry of cell) test(entry)
    return false
  }

  return {
    list,
    stats,
    premier(raycaster) {
      const { far } = raycaster
      caster = raycaster
      best = null
      round++
      for (const entry of always) test(entry)
      const { origin, direction } = raycaster.ray
      gridWalk(origin.x, origin.z, direction.x, direction.z, 0, Math.min(raycaster.far, FAR_MAX), CELL, visit)
      raycaster.far = far
      return best
    },
  }
}

/** False when the mesh has no finite bounds. */
function placedSphere(mesh: Mesh, out: Sphere): boolean {
  mesh.updateWorldMatrix(true, false)
  const instances = mesh as InstancedMesh
  if (instances.isInstancedMesh) {
    if (!instances.boundingSphere) instances.computeBoundingSphere()
    out.copy(instances.boundingSphere!)
  } else {
    if (!mesh.geometry.boundingSphere) mesh.geometry.computeBoundingSphere()
    out.copy(mesh.geometry.boundingSphere!)
  }
  out.applyMatrix4(mesh.matrixWorld)
  return Number.isFinite(out.radius + out.center.x + out.center.z)
}

function wantsTriangleGrid(mesh: Mesh): boolean {
  if ((mesh as SkinnedMesh).isSkinnedMesh || mesh.morphTargetInfluences?.length) return false
  return cornerCount(mesh.geometry) / 3 > MANY_TRIANGLES
}

/** A room's batch is a mesh of one instance that stands where it is. */
function isRepeated(mesh: Mesh): mesh is InstancedMesh {
  return (mesh as InstancedMesh).isInstancedMesh && !mesh.userData.lot
}

const _triangleGrids = new WeakMap<Mesh, RayTest>()

/** The camera's grid and the bullets' hold the same ground and walls. */
function sharedTriangleGrid(mesh: Mesh): RayTest {
  if (!_triangleGrids.has(mesh)) _triangleGrids.set(mesh, triangleGrid(mesh))
  return _triangleGrids.get(mesh)!
}

function cornerCount({ index, attributes }: BufferGeometry): number {
  return (index ?? attributes.position).count
}

const _inverse = new Matrix4()
const _origin = new Vector3()
const _direction = new Vector3()
const _a = new Vector3()
const _b = new Vector3()
const _c = new Vector3()

/**
 * One static mesh, cut into cells on its own ground plane. The ray is carried into the mesh's frame without making
 * its direction a unit again, so that distances along it stay those of the world.
 */
export function triangleGrid(mesh: Mesh, size = TRIANGLE_CELL): RayTest {
  const { geometry } = mesh
  const { index, attributes, groups, drawRange } = geometry
  const count = Math.floor(cornerCount(geometry) / 3)
  const corners = new Float32Array(count * 9)
  const stamps = new Uint32Array(count)
  const cells = new Map<number, number[]>()
  const corner = (face: number, k: number) => (index ? index.getX(face * 3 + k) : face * 3 + k)

  const first = Math.ceil(drawRange.start / 3)
  const end = Math.min(count, Math.floor((drawRange.start + drawRange.count) / 3))
  for (let face = first; face < end; face++) {
    for (let k = 0; k < 3; k++) {
      _a.fromBufferAttribute(attributes.position, corner(face, k)).toArray(corners, face * 9 + k * 3)
    }
    const [ax, , az, bx, , bz, cx, , cz] = corners.subarray(face * 9, face * 9 + 9)
    register(
      cells,
      size,
      Math.min(ax, bx, cx) - PAD,
      Math.min(az, bz, cz) - PAD,
      Math.max(ax, bx, cx) + PAD,
      Math.max(az, bz, cz) + PAD,
      face,
    )
  }

  /** Several materials share the triangles out by groups. */
  const materialIndexOf = (face: number): number => {
    if (!Array.isArray(mesh.material)) return 0
    const group = groups.find(({ start, count }) => face * 3 >= start && face * 3 < start + count)
    return group?.materialIndex ?? 0
  }
  const sideOf = (face: number): number => {
    const { material } = mesh
    return (Array.isArray(material) ? material[materialIndexOf(face)] : material)?.side ?? DoubleSide
  }

  let round = 0
  let best = 0
  let bestFace = -1
  let near = 0
  const visit = (i: number, j: number, entered: number): boolean => {
    if (entered > best) return true
    const cell = cells.get(keyOf(i, j))
    if (!cell) return false
    for (const face of cell) {
      if (stamps[face] === round) continue
      stamps[face] = round
      const at = face * 9
      const t = crossing(corners, at, at + 3, at + 6, _origin, _direction, sideOf(face))
      if (t < near || t > best || (t === best && bestFace >= 0)) continue
      best = t
      bestFace = face
    }
    return false
  }

  return (raycaster, hits) => {
    const { origin, direction } = raycaster.ray
    _inverse.copy(mesh.matrixWorld).invert()
    _origin.copy(origin).applyMatrix4(_inverse)
    rotateAndScale(_direction.copy(direction), _inverse)
    round++
    near = raycaster.near
    best = Math.min(raycaster.far, FAR_MAX)
    bestFace = -1
    gridWalk(_origin.x, _origin.z, _direction.x, _direction.z, 0, best, size, visit)
    if (bestFace < 0) return
    _a.fromArray(corners, bestFace * 9)
    _b.fromArray(corners, bestFace * 9 + 3).sub(_a)
    _c.fromArray(corners, bestFace * 9 + 6).sub(_a)
    hits.push({
      distance: best,
      point: new Vector3().copy(direction).multiplyScalar(best).add(origin),
      object: mesh,
      face: {
        a: corner(bestFace, 0),
        b: corner(bestFace, 1),
        c: corner(bestFace, 2),
        normal: new Vector3().crossVectors(_b, _c).normalize(),
        materialIndex: materialIndexOf(bestFace),
      },
      faceIndex: bestFace,
    })
  }
}

interface Copy {
  mesh: Mesh
  test: RayTest
  /** How many rays it has been tested by. */
  asked: number
}

/** One for each geometry: a forest's tiles repeat the same trees. */
const _copies = new WeakMap<BufferGeometry, Copy>()

function copyOf(geometry: BufferGeometry): Copy {
  let copy = _copies.get(geometry)
  if (!copy) {
    const mesh = new Mesh(geometry)
    copy = { mesh, test: (raycaster, hits) => mesh.raycast(raycaster, hits), asked: 0 }
    _copies.set(geometry, copy)
  }
  return copy
}

function fineCell(geometry: BufferGeometry): number {
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  const { x, z } = geometry.boundingBox!.getSize(_a)
  const { least, triangles } = FINE_CELL
  return clamp(Math.sqrt((triangles * 3 * x * z) / cornerCount(geometry)), least, TRIANGLE_CELL)
}

const _instance = new Matrix4()
const _sphere = new Sphere()
const _whole = new Sphere()
const _from = new Vector3()
const _way = new Vector3()

/** The copies of one model, in cells by where each stands. Those that have gone since are sorted out again. */
function instanceGrid(instances: InstancedMesh): RayTest {
  const { geometry, instanceMatrix } = instances
  let cells = new Map<number, number[]>()
  let stamps = new Uint32Array(0)
  /** Centre and radius of each, and at the end of all together. */
  let spheres = new Float64Array(0)
  let version = -1
  let round = 0
  let caster: Raycaster
  let found: Intersection[]
  const copy = copyOf(geometry)

  const place = () => {
    version = instanceMatrix.version
    cells = new Map()
    stamps = new Uint32Array(instances.count)
    spheres = new Float64Array(4 * (instances.count + 1))
    const keep = ({ center, radius }: Sphere, i: number) => {
      center.toArray(spheres, 4 * i)
      spheres[4 * i + 3] = radius
    }
    if (!geometry.boundingSphere) geometry.computeBoundingSphere()
    _whole.makeEmpty()
    for (let i = 0; i < instances.count; i++) {
      instances.getMatrixAt(i, _instance)
      const { center, radius } = _sphere.copy(geometry.boundingSphere!).applyMatrix4(_instance)
      if (!radius) continue
      keep(_sphere, i)
      _whole.union(_sphere)
      register(cells, CELL, center.x - radius, center.z - radius, center.x + radius, center.z + radius, i)
    }
    keep(_whole, instances.count)
  }
  const visit = (i: number, j: number): boolean => {
    const cell = cells.get(keyOf(i, j))
    if (!cell) return false
    for (const index of cell) {
      if (stamps[index] === round) continue
      stamps[index] = round
      if (passes(spheres, 4 * index, _from, _way)) continue
      const { mesh } = copy
      instances.getMatrixAt(index, _instance)
      mesh.matrixWorld.multiplyMatrices(instances.matrixWorld, _instance)
      mesh.material = instances.material
      if (++copy.asked === GRID_AFTER && wantsTriangleGrid(mesh))
        copy.test = triangleGrid(mesh, fineCell(geometry))
      const first = found.length
      copy.test(caster, found)
      for (let k = first; k < found.length; k++) {
        found[k].object = instances
        found[k].instanceId = index
      }
    }
    return false
  }

  return (raycaster, hits) => {
    if (version !== instanceMatrix.version || stamps.length !== instances.count) place()
    caster = raycaster
    found = hits
    round++
    _inverse.copy(instances.matrixWorld).invert()
    _from.copy(raycaster.ray.origin).applyMatrix4(_inverse)
    rotateAndScale(_way.copy(raycaster.ray.direction), _inverse)
    if (passes(spheres, 4 * instances.count, _from, _way)) return
    gridWalk(_from.x, _from.z, _way.x, _way.z, 0, Math.min(raycaster.far, FAR_MAX), CELL, visit)
  }
}

/** Whether a ray, whose direction may have any length, goes past a sphere. */
function passes(spheres: Float64Array, at: number, from: Vector3, way: Vector3): boolean {
  const x = spheres[at] - from.x
  const y = spheres[at + 1] - from.y
  const z = spheres[at + 2] - from.z
  const along = Math.max(0, x * way.x + y * way.y + z * way.z)
  return x * x + y * y + z * z - (along * along) / way.lengthSq() > spheres[at + 3] ** 2
}

/** A direction by the turning part of a matrix, its length left as it comes out. */
function rotateAndScale(v: Vector3, { elements: e }: Matrix4): void {
  const { x, y, z } = v
  v.set(e[0] * x + e[4] * y + e[8] * z, e[1] * x + e[5] * y + e[9] * z, e[2] * x + e[6] * y + e[10] * z)
}

/**
 * How far along a ray a triangle is met, in lengths of the direction; −1 when it isn't, or is turned away while its
 * material shows one side only. The corners are offsets into `p`.
 */
export function crossing(
  p: ArrayLike<number>,
  a: number,
  b: number,
  c: number,
  { x: ox, y: oy, z: oz }: Vector3,
  { x: dx, y: dy, z: dz }: Vector3,
  side: number,
): number {
  const ax = p[a]
  const ay = p[a + 1]
  const az = p[a + 2]
  const e1x = p[b] - ax
  const e1y = p[b + 1] - ay
  const e1z = p[b + 2] - az
  const e2x = p[c] - ax
  const e2y = p[c + 1] - ay
  const e2z = p[c + 2] - az
  const px = dy * e2z - dz * e2y
  const py = dz * e2x - dx * e2z
  const pz = dx * e2y - dy * e2x
  const det = e1x * px + e1y * py + e1z * pz
  // positive for a triangle that faces the ray
  const facing = side === DoubleSide ? Math.abs(det) : side === BackSide ? -det : det
  if (facing <= FLAT) return -1
  const tx = ox - ax
  const ty = oy - ay
  const tz = oz - az
  const u = (tx * px + ty * py + tz * pz) / det
  if (u < 0 || u > 1) return -1
  const qx = ty * e1z - tz * e1y
  const qy = tz * e1x - tx * e1z
  const qz = tx * e1y - ty * e1x
  const v = (dx * qx + dy * qy + dz * qz) / det
  if (v < 0 || u + v > 1) return -1
  const t = (e2x * qx + e2y * qy + e2z * qz) / det
  return t >= 0 ? t : -1
}

/**
 * Calls `visit` for each cell of the ground plane that a ray crosses, nearest first, with the distance at which it
 * enters; `visit` answers true to stop. (dx, dz) is the flat part of the ray's direction.
 */
export function gridWalk(
  x0: number,
  z0: number,
  dx: number,
  dz: number,
  t0: number,
  t1: number,
  cell: number,
  visit: (i: number, j: number, entered: number) => boolean,
): void {
  const x = x0 + dx * t0
  const z = z0 + dz * t0
  let i = Math.floor(x / cell)
  let j = Math.floor(z / cell)
  const stepX = Math.sign(dx)
  const stepZ = Math.sign(dz)
  const spanX = dx ? cell / Math.abs(dx) : Infinity
  const spanZ = dz ? cell / Math.abs(dz) : Infinity
  let nextX = dx ? t0 + ((i + (dx > 0 ? 1 : 0)) * cell - x) / dx : Infinity
  let nextZ = dz ? t0 + ((j + (dz > 0 ? 1 : 0)) * cell - z) / dz : Infinity
  let entered = t0
  for (let n = 0; n < CELLS_MAX && entered <= t1; n++) {
    if (visit(i, j, entered)) return
    if (nextX < nextZ) {
      entered = nextX
      nextX += spanX
      i += stepX
    } else {
      entered = nextZ
      nextZ += spanZ
      j += stepZ
    }
    if (entered === Infinity) return
  }
}

function keyOf(i: number, j: number): number {
  return i * 65536 + j
}

function register<T>(
  cells: Map<number, T[]>,
  size: number,
  x0: number,
  z0: number,
  x1: number,
  z1: number,
  what: T,
): void {
  for (let i = Math.floor(x0 / size); i <= Math.floor(x1 / size); i++) {
    for (let j = Math.floor(z0 / size); j <= Math.floor(z1 / size); j++) {
      const cell = cells.get(keyOf(i, j))
      if (cell) cell.push(what)
      else cells.set(keyOf(i, j), [what])
    }
  }
}
