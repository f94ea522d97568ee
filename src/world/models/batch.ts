// The blockout look: simple shapes gathered into one mesh for each kind of material, and the way back from a
// ray's hit on such a mesh to the map item that drew the triangle.
import {
  BoxGeometry,
  type BufferAttribute,
  type BufferGeometry,
  Color,
  type ColorRepresentation,
  CylinderGeometry,
  DoubleSide,
  Euler,
  Float32BufferAttribute,
  BufferGeometry as Geometry,
  Group,
  type InstancedMesh,
  type Intersection,
  LinearFilter,
  LinearMipmapLinearFilter,
  type Material,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  type MeshLambertMaterialParameters,
  NearestFilter,
  type Object3D,
  Quaternion,
  type Texture,
  Vector3,
} from 'three'
import { rng } from '../../shared/random'
import { applyRetroSnap } from '../render/snap'
import { tileTexture } from '../textures/tiles'
import type { BatchBuffer, BatchOptions, FaceRange } from '../types'

/** Metres of the world for one repeat of a tile; 2 for a kind that isn't listed. */
export const TILE_METRES: ReadonlyMap<string, number> = new Map([
  ['vc', 2.5],
  ['chain', 0.5],
  ['wire', 0.5],
  ['siding', 2.4],
  ['brick', 2],
  ['stone', 2.6],
  ['logs', 1.6],
  ['boards', 2],
  ['metal', 2],
  ['shingles', 1.8],
  ['planks', 2],
  ['tiles', 1],
  ['carpet', 1.2],
  ['concrete', 3],
  ['dirt', 3],
  ['flagstone', 2],
  ['plaster', 2],
  ['wood', 1],
  ['bark', 1.5],
  ['birch', 1.5],
  ['leaves', 2],
  ['ballast', 1.5],
])

export const BUMP_SCALES: ReadonlyMap<string, number> = new Map([
  ['stone', 3],
  ['brick', 3],
  ['flagstone', 3],
  ['logs', 2],
  ['boards', 1.5],
  ['shingles', 2],
  ['bark', 2],
])

/** Translucent kinds, drawn after the rest. */
const LATE_KINDS: ReadonlySet<string> = new Set(['zone', 'glass', 'verre', 'wire'])
const DECAL = 'decal-'
/** Looks like any sketched shape, and splinters when it is shot. */
export const SKETCHED_WOOD = 'vc-wood'

const _materials = new Map<string, Material>()

/** The one material of a kind; a name without a meaning of its own is a tile of that name. */
export function materialForKind(kind: string): Material {
  let material = _materials.get(kind)
  if (!material) {
    material = applyRetroSnap(makeMaterial(kind))
    material.name = kind
    _materials.set(kind, material)
  }
  return material
}

const _a = new Vector3()
const _b = new Vector3()
const _c = new Vector3()
const _color = new Color()
const _uv = new Float64Array(6)
const _position = new Vector3()
const _turn = new Quaternion()
const _angles = new Euler()
const _scale = new Vector3()
const _local = new Matrix4()
const _whole = new Matrix4()
const _width = new Vector3()
const _height = new Vector3()
const _axis = new Vector3()
const _up = new Vector3()

const UNIT_BOX = new BoxGeometry(1, 1, 1)

/** The corners of a kind's triangles so far. Lists of single numbers would take a village's build seconds longer. */
class Corners implements BatchBuffer {
  readonly ranges: FaceRange[] = []
  count = 0
  private position = new Float32Array(3 * 384)
  private color = new Float32Array(3 * 384)
  private uv = new Float32Array(2 * 384)

  get positions(): Float32Array {
    return this.position.subarray(0, 3 * this.count)
  }
  get colors(): Float32Array {
    return this.color.subarray(0, 3 * this.count)
  }
  get uvs(): Float32Array {
    return this.uv.subarray(0, 2 * this.count)
  }

  /** Makes room for so many more. */
  expect(more: number): void {
    let room = this.uv.length / 2
    if (this.count + more <= room) return
    while (room < this.count + more) room *= 2
    const grown = (old: Float32Array, size: number) => {
      const array = new Float32Array(room * size)
      array.set(old)
      return array
    }
    this.position = grown(this.position, 3)
    this.color = grown(this.color, 3)
    this.uv = grown(this.uv, 2)
  }

  add({ x, y, z }: Vector3, r: number, g: number, b: number, u: number, v: number): void {
    const { position, color, uv } = this
    const at = 3 * this.count
    position[at] = x
    position[at + 1] = y
    position[at + 2] = z
    color[at] = r
    color[at + 1] = g
    color[at + 2] = b
    uv[2 * this.count] = u
    uv[2 * this.count + 1] = v
    this.count++
  }
}

export class BatchBuilder {
  readonly buf = new Map<string, Corners>()
  readonly stack = [new Matrix4()]
  /** The map item that what is drawn now belongs to. */
  id: string | null = null
  jitter = 0.06
  private readonly random = rng(1)

  get top(): Matrix4 {
    return this.stack[this.stack.length - 1]
  }

  /** Runs `body` in a frame moved, turned (`ry` about the vertical, `rot` about x and z) and scaled. */
  frame(
    x: number,
    y: number,
    z: number,
    ry: number | undefined,
    body: () => void,
    scale = 1,
    rot: [number, number] | null = null,
  ): void {
    const local = transform(x, y, z, rot?.[0] ?? 0, ry ?? 0, rot?.[1] ?? 0, scale, scale, scale)
    this.stack.push(new Matrix4().multiplyMatrices(this.top, local))
    try {
      body()
    } finally {
      this.stack.pop()
    }
  }

  /** Adds every triangle of a geometry; the geometry stays as it is. */
  geo(
    geometry: BufferGeometry,
    color: ColorRepresentation = '#888',
    kind = 'vc',
    opts: BatchOptions = {},
  ): this {
    const factor = 1 + (this.random() - 0.5) * 2 * (opts.jitter ?? this.jitter)
    const matrix = opts.matrix ? _whole.multiplyMatrices(this.top, opts.matrix) : this.top
    const { r, g, b } = _color.set(color).multiplyScalar(factor)
    const { position, color: own, uv } = geometry.attributes as Record<string, BufferAttribute | undefined>
    const keptUv = opts.uv === 'keep' ? uv : undefined
    const turned = opts.uv === 'turned' ? 1 : 0
    const repeat = TILE_METRES.get(tileKind(kind)) ?? 2
    const buffer = this.bufferOf(kind)
    const begin = buffer.count / 3
    const { index } = geometry
    const count = index ? index.count : position!.count
    buffer.expect(count)

    for (let i = 0; i + 2 < count; i += 3) {
      const ia = index ? index.getX(i) : i
      const ib = index ? index.getX(i + 1) : i + 1
      const ic = index ? index.getX(i + 2) : i + 2
      _a.fromBufferAttribute(position!, ia).applyMatrix4(matrix)
      _b.fromBufferAttribute(position!, ib).applyMatrix4(matrix)
      _c.fromBufferAttribute(position!, ic).applyMatrix4(matrix)
      if (!keptUv) project(repeat)
      for (let n = 0; n < 3; n++) {
        const k = n === 0 ? ia : n === 1 ? ib : ic
        buffer.add(
          n === 0 ? _a : n === 1 ? _b : _c,
          own ? r * own.getX(k) : r,
          own ? g * own.getY(k) : g,
          own ? b * own.getZ(k) : b,
          keptUv ? keptUv.getX(k) : _uv[2 * n + turned],
          keptUv ? keptUv.getY(k) : _uv[2 * n + 1 - turned],
        )
      }
    }
    this.credit(buffer.ranges, begin, buffer.count / 3)
    return this
  }

  /** A box that stands on (x, y, z). */
  box(
    w: number,
    h: number,
    d: number,
    x: number,
    y: number,
    z: number,
    color?: ColorRepresentation,
    kind?: string,
    ry = 0,
    opts?: BatchOptions,
  ): this {
    const matrix = transform(x, y + h / 2, z, 0, ry, 0, w, h, d)
    return this.geo(UNIT_BOX, color, kind, { ...opts, matrix })
  }

  /** A cylinder or cone that stands on (x, y, z). */
  cyl(
    radiusTop: number,
    radiusBottom: number,
    h: number,
    segments = 6,
    x = 0,
    y = 0,
    z = 0,
    color?: ColorRepresentation,
    kind?: string,
    opts?: BatchOptions,
  ): this {
    const matrix = transform(x, y + h / 2, z, 0, 0, 0, 1, 1, 1)
    const geometry = new CylinderGeometry(radiusTop, radiusBottom, h, segments, 1)
    return this.geo(geometry, color, kind, { ...opts, matrix })
  }

  put(
    geometry: BufferGeometry,
    color?: ColorRepresentation,
    kind?: string,
    x = 0,
    y = 0,
    z = 0,
    rx = 0,
    ry = 0,
    rz = 0,
    sx = 1,
    sy = sx,
    sz = sx,
    opts?: BatchOptions,
  ): this {
    return this.geo(geometry, color, kind, { ...opts, matrix: transform(x, y, z, rx, ry, rz, sx, sy, sz) })
  }

  /** A square-ended bar from a to b. */
  beam(a: Vector3, b: Vector3, w: number, h: number, color?: ColorRepresentation, kind?: string): this {
    _axis.subVectors(b, a)
    const length = _axis.length()
    if (length < 0.0001) return this
    _axis.divideScalar(length)
    if (Math.abs(_axis.y) > 0.99) _up.set(1, 0, 0)
    else _up.set(0, 1, 0)
    _width.crossVectors(_up, _axis).normalize()
    _height.crossVectors(_axis, _width)
    _position.copy(a).addScaledVector(_axis, length / 2)
    _local
      .makeBasis(_width, _height, _axis)
      .scale(_scale.set(w, h, length))
      .setPosition(_position)
    return this.geo(UNIT_BOX, color, kind, { matrix: _local })
  }

  /** One mesh for each kind that was used, and an empty builder. */
  flush(name = 'batch', extra: Record<string, unknown> = {}): Group {
    const group = new Group()
    group.name = name
    for (const [kind, buffer] of this.buf) {
      if (buffer.count === 0) continue
      const geometry = new Geometry()
      geometry.setAttribute('position', new Float32BufferAttribute(buffer.positions, 3))
      geometry.setAttribute('uv', new Float32BufferAttribute(buffer.uvs, 2))
      geometry.setAttribute('color', new Float32BufferAttribute(buffer.colors, 3))
      geometry.computeVertexNormals()
      geometry.computeBoundingSphere()
      const mesh = new Mesh(geometry, materialForKind(kind))
      mesh.name = `${name}:${kind}`
      mesh.userData = { ranges: buffer.ranges, ...extra }
      if (LATE_KINDS.has(kind)) mesh.renderOrder = 2
      group.add(mesh)
    }
    this.buf.clear()
    return group
  }

  private bufferOf(kind: string): Corners {
    let buffer = this.buf.get(kind)
    if (!buffer) {
      buffer = new Corners()
      this.buf.set(kind, buffer)
    }
    return buffer
  }

  private credit(ranges: FaceRange[], begin: number, end: number): void {
    if (this.id === null || end === begin) return
    const last = ranges[ranges.length - 1]
    if (last && last[2] === this.id && last[1] === begin) last[1] = end
    else ranges.push([begin, end, this.id])
  }
}

/** The map item under a ray's hit, or null. */
export function pickItemId(
  hit: Pick<Intersection, 'object'> & { instanceId?: number; faceIndex?: number | null },
): string | null {
  const { object, faceIndex } = hit
  if ((object as InstancedMesh).isInstancedMesh && object.userData.ids) {
    return object.userData.ids[hit.instanceId ?? -1] ?? null
  }
  const ranges = object.userData.ranges as FaceRange[] | undefined
  if (ranges?.length && faceIndex != null) {
    const id = idOfFace(ranges, faceIndex)
    if (id !== null) return id
  }
  for (let o: Object3D | null = object; o; o = o.parent) {
    if (o.userData.itemId != null) return o.userData.itemId
  }
  return null
}

function idOfFace(ranges: FaceRange[], face: number): string | null {
  let low = 0
  let high = ranges.length - 1
  while (low <= high) {
    const middle = (low + high) >> 1
    const [first, end, id] = ranges[middle]
    if (face < first) high = middle - 1
    else if (face >= end) low = middle + 1
    else return id
  }
  return null
}

function makeMaterial(kind: string): Material {
  switch (kind) {
    case 'glow':
      return new MeshBasicMaterial({ vertexColors: true })
    case 'glowfog':
      return new MeshBasicMaterial({ vertexColors: true, fog: false })
    case 'glass':
      return new MeshLambertMaterial({ color: '#8fb4c8', opacity: 0.28, ...TRANSLUCENT })
    case 'verre':
      return new MeshLambertMaterial({ color: '#6e8784', opacity: 0.58, ...TRANSLUCENT })
    case 'water':
      return waterMaterial()
    case 'zone':
      return new MeshBasicMaterial({
        vertexColors: true,
        transparent: true,
        opacity: 0.1,
        depthWrite: false,
        polygonOffset: true,
        polygonOffsetFactor: -4,
        polygonOffsetUnits: -8,
      })
    case 'trigger':
      return new MeshBasicMaterial({ color: '#d94aa0', opacity: 0.16, ...TRANSLUCENT })
    case 'wire':
      return new MeshLambertMaterial({
        map: wireTexture(),
        vertexColors: true,
        side: DoubleSide,
        alphaTest: 0.5,
      })
  }
  const map = tileTexture(tileKind(kind))
  if (kind.startsWith(DECAL)) {
    return new MeshLambertMaterial({
      map,
      vertexColors: true,
      polygonOffset: true,
      polygonOffsetFactor: -2,
      polygonOffsetUnits: -4,
    })
  }
  // a room's dressing lies millimetres in front of its wallpaper, and snapped corners move by more than that
  const behind = kind === 'wallpaper' ? { polygonOffset: true, polygonOffsetFactor: 2 } : {}
  return new MeshLambertMaterial({
    map,
    vertexColors: true,
    flatShading: true,
    ...bumpOf(kind, map),
    ...behind,
  })
}

const TRANSLUCENT = { transparent: true, depthWrite: false, side: DoubleSide }

/** Without mipmaps: averaged, the thin wires would fall under the alpha test and vanish a few metres away. */
function wireTexture(): Texture {
  const map = tileTexture('chain').clone()
  map.minFilter = NearestFilter
  map.generateMipmaps = false
  return map
}

/** Its own copy of the texture: the finished world lets it drift. */
function waterMaterial(): Material {
  const map = tileTexture('water').clone()
  const material = new MeshLambertMaterial({ color: '#3d5868', opacity: 0.82, map, ...TRANSLUCENT })
  material.userData.scroll = map
  return material
}

function bumpOf(kind: string, map: Texture): MeshLambertMaterialParameters {
  const bumpScale = BUMP_SCALES.get(kind)
  if (bumpScale === undefined) return {}
  const bumpMap = map.clone()
  bumpMap.magFilter = LinearFilter
  bumpMap.minFilter = LinearMipmapLinearFilter
  return { bumpMap, bumpScale }
}

function tileKind(kind: string): string {
  if (kind === SKETCHED_WOOD) return 'vc'
  return kind.startsWith(DECAL) ? kind.slice(DECAL.length) : kind
}

/** A shared matrix: read it before the next call. */
function transform(
  x: number,
  y: number,
  z: number,
  rx: number,
  ry: number,
  rz: number,
  sx: number,
  sy: number,
  sz: number,
): Matrix4 {
  _turn.setFromEuler(_angles.set(rx, ry, rz, 'YXZ'))
  return _local.compose(_position.set(x, y, z), _turn, _scale.set(sx, sy, sz))
}

/** Texture coordinates of the triangle in _a, _b, _c, seen along its normal's largest component, into _uv. */
function project(repeat: number): void {
  const cbx = _c.x - _b.x
  const cby = _c.y - _b.y
  const cbz = _c.z - _b.z
  const abx = _a.x - _b.x
  const aby = _a.y - _b.y
  const abz = _a.z - _b.z
  const nx = Math.abs(cby * abz - cbz * aby)
  const ny = Math.abs(cbz * abx - cbx * abz)
  const nz = Math.abs(cbx * aby - cby * abx)
  const flat = ny >= nx && ny >= nz
  const sideways = !flat && nx >= nz
  unwrap(0, _a, repeat, flat, sideways)
  unwrap(2, _b, repeat, flat, sideways)
  unwrap(4, _c, repeat, flat, sideways)
}

function unwrap(at: number, { x, y, z }: Vector3, repeat: number, flat: boolean, sideways: boolean): void {
  _uv[at] = (sideways ? z : x) / repeat
  _uv[at + 1] = (flat ? z : y) / repeat
}
