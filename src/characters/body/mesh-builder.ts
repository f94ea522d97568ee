// The one pile of skinned vertices that a whole character is emitted into, and the shapes that most of
// its pieces are made of: grids, tubes, strips.
import {
  BufferGeometry,
  Float32BufferAttribute,
  Uint16BufferAttribute,
  Uint32BufferAttribute,
  Vector3,
} from 'three'
import { PART_COLORS } from '../atlas'
import type { GridOptions, MeshBuilder as Mesh, Rect, Rgb, SkinWeights } from '../types'

/**
 * Scratch vectors for the whole module: the next call overwrites them, so their numbers must be
 * copied out at once and no reference kept.
 */
const _a = new Vector3()
const _ab = new Vector3()
const _ac = new Vector3()
const _along = new Vector3()
const _across = new Vector3()
const _normal = new Vector3()

/**
 * Growing copies just the lists named here; one that is missing would lose its contents when the
 * store doubles.
 */
const LISTS = ['pos', 'nor', 'uv', 'si', 'sw', 'col', 'idx'] as const
type Lists = Pick<Mesh, (typeof LISTS)[number]>

/** The lists of a builder, with room to spare. Places stay in double precision: later pieces are fitted to them. */
class Store {
  readonly pos: Float64Array
  readonly nor: Float32Array
  readonly uv: Float64Array
  readonly si: Uint16Array
  readonly sw: Float64Array
  readonly col: Float64Array
  readonly idx: Uint32Array

  /**
   * Room for one triangle per vertex. Whichever fills up first, vertices or indices, makes the
   * whole store double.
   */
  constructor(readonly vertices: number) {
    this.pos = new Float64Array(3 * vertices)
    this.nor = new Float32Array(3 * vertices)
    this.uv = new Float64Array(2 * vertices)
    this.si = new Uint16Array(4 * vertices)
    this.sw = new Float64Array(4 * vertices)
    this.col = new Float64Array(3 * vertices)
    this.idx = new Uint32Array(3 * vertices)
  }

  /** The same memory, as far as it is filled. */
  cut(vertices: number, corners: number): Lists {
    // Views, not copies: a later write to the store shows through them.
    return {
      pos: this.pos.subarray(0, 3 * vertices),
      nor: this.nor.subarray(0, 3 * vertices),
      uv: this.uv.subarray(0, 2 * vertices),
      si: this.si.subarray(0, 4 * vertices),
      sw: this.sw.subarray(0, 4 * vertices),
      col: this.col.subarray(0, 3 * vertices),
      idx: this.idx.subarray(0, corners),
    }
  }

  doubled(): Store {
    const larger = new Store(2 * this.vertices)
    for (const list of LISTS) larger[list].set(this[list])
    return larger
  }
}

/** Left by finished builds for the next: fresh memory is what workers that build side by side queue for. */
const spare: Store[] = []

export class MeshBuilder implements Mesh {
  /**
   * Also the number the next vertex will get; the emitters read it first to know where their own
   * vertices begin.
   */
  count = 0
  private corners = 0
  /**
   * The views last handed out, dropped at every write because their lengths would no longer fit.
   */
  private shown: Lists | null = null
  /**
   * A reused store still holds old numbers. They stay out of sight because the views end at
   * `count` and `corners`, and because `vertex` writes every one of its slots.
   */
  private store = spare.pop() ?? new Store(1024)

  constructor(readonly S: number) {}

  get pos() {
    return this.lists().pos
  }
  get nor() {
    return this.lists().nor
  }
  get uv() {
    return this.lists().uv
  }
  get si() {
    return this.lists().si
  }
  get sw() {
    return this.lists().sw
  }
  get col() {
    return this.lists().col
  }
  get idx() {
    return this.lists().idx
  }

  vertex(
    position: Vector3,
    normal: Vector3,
    at: ArrayLike<number>,
    weights: SkinWeights,
    color: Rgb = PART_COLORS.extra,
  ): number {
    this.shown = null
    const v = this.count++
    // Must come before the lists are taken from the store below, or the vertex would be written to
    // the old memory.
    if (v === this.store.vertices) this.store = this.store.doubled()
    const { pos, nor, uv, si, sw, col } = this.store
    pos[3 * v] = position.x
    pos[3 * v + 1] = position.y
    pos[3 * v + 2] = position.z
    nor[3 * v] = normal.x
    nor[3 * v + 1] = normal.y
    nor[3 * v + 2] = normal.z
    uv[2 * v] = at[0] / this.S
    uv[2 * v + 1] = at[1] / this.S
    // Weights past the fourth are dropped, as they come, without sorting. Empty slots are set to
    // zero explicitly, since reused memory may hold another character's bones.
    for (let slot = 0; slot < 4; slot++) {
      const filled = slot < weights.length
      si[4 * v + slot] = filled ? weights[slot][0] : 0
      sw[4 * v + slot] = filled ? weights[slot][1] : 0
    }
    for (let k = 0; k < 3; k++) col[3 * v + k] = color[k]
    return v
  }

  tri(a: number, b: number, c: number, outward?: Vector3): void {
    this.shown = null
    // Both numbers are multiples of three, so one check makes room for all three corners.
    if (this.corners === this.store.idx.length) this.store = this.store.doubled()
    const { pos, idx } = this.store
    let turned = false
    // Swapping two corners reverses the winding when it points against `outward`. This reads
    // positions from the store, so the three vertices must have been added before. A triangle
    // without area gives 0 and keeps its order.
    if (outward) {
      _a.fromArray(pos, 3 * a)
      _ab.fromArray(pos, 3 * b).sub(_a)
      _ac.fromArray(pos, 3 * c).sub(_a)
      turned = _ab.cross(_ac).dot(outward) < 0
    }
    idx[this.corners++] = a
    idx[this.corners++] = turned ? c : b
    idx[this.corners++] = turned ? b : c
  }

  quad(a: number, b: number, c: number, d: number, outward?: Vector3): void {
    // Split along the line from a to c; each half is turned on its own.
    this.tri(a, b, c, outward)
    this.tri(a, c, d, outward)
  }

  /** The geometry so far. The lists stay readable. */
  build(): BufferGeometry {
    const geometry = new BufferGeometry()
    // These attribute classes copy what they are given into arrays of their own type, so the
    // geometry outlives the builder's memory.
    geometry.setAttribute('position', new Float32BufferAttribute(this.pos, 3))
    geometry.setAttribute('normal', new Float32BufferAttribute(this.nor, 3))
    geometry.setAttribute('uv', new Float32BufferAttribute(this.uv, 2))
    geometry.setAttribute('skinIndex', new Uint16BufferAttribute(this.si, 4))
    geometry.setAttribute('skinWeight', new Float32BufferAttribute(this.sw, 4))
    geometry.setAttribute('color', new Float32BufferAttribute(this.col, 3))
    // At 65,535 vertices the highest index is 65,534, which still fits in 16 bits and keeps clear
    // of 0xffff, the value WebGL 2 reads as a primitive restart.
    const Index = this.count <= 0xffff ? Uint16BufferAttribute : Uint32BufferAttribute
    geometry.setIndex(new Index(this.idx, 1))
    geometry.computeBoundingBox()
    geometry.computeBoundingSphere()
    return geometry
  }

  /** Hands its lists to the next builder: nobody may read or add to them afterwards. */
  dispose(): void {
    // Call it once per builder: a store pushed twice would go to two builders at the same time.
    spare.push(this.store)
  }

  private lists(): Lists {
    this.shown ??= this.store.cut(this.count, this.corners)
    return this.shown
  }
}

/** Shares `total` rows of the atlas in proportion to the weights, none getting less than `minimum`. */
export function allocateBands(weights: number[], total: number, minimum = 2): { y0: number; y1: number }[] {
  const fixed = weights.map(() => false)
  let scale = 1
  // Raising one band to the minimum leaves less for the others, which may then fall below it too,
  // hence several rounds. Weights 1, 4, 5 over 20 rows with a minimum of 3: the first would get 2
  // and is fixed at 3, the others share 17, and the bands end at 3, 11 and 20.
  for (let round = 0; round < 4; round++) {
    let free = 0
    let floor = 0
    weights.forEach((w, i) => {
      if (fixed[i]) floor += minimum
      else free += w
    })
    scale = free === 0 ? 0 : (total - floor) / free
    let changed = false
    weights.forEach((w, i) => {
      if (!fixed[i] && w * scale < minimum) {
        fixed[i] = true
        changed = true
      }
    })
    if (!changed) break
  }
  let sum = 0
  let y0 = 0
  return weights.map((w, i) => {
    sum += fixed[i] ? minimum : w * scale
    // Rounds the running sum rather than each share, so errors don't add up. A band gets at least
    // one row, and the last ends exactly at the total.
    const y1 = i === weights.length - 1 ? total : Math.max(y0 + 1, Math.round(sum))
    const band = { y0, y1 }
    y0 = y1
    return band
  })
}

/** A sheet of points, spread over its region from the centre of the first texel to that of the last. */
export function emitGrid(builder: Mesh, options: GridOptions): void {
  const { rows, closed = false, rect, weights, outward, color, flip = false, folds = false } = options
  const last = rows.length - 1
  const columns = rows[0]?.length ?? 0
  // Worked out once, for the normals and again for the winding, and cloned because `outward` may
  // hand back the same vector each time.
  const sides = rows.map((row, d) =>
    row.map((_, f) => (flip ? outward(d, f).clone().negate() : outward(d, f).clone())),
  )
  const first = builder.count
  rows.forEach((row, d) => {
    row.forEach((point, f) => {
      // In a closed grid the last column repeats the first, so the neighbours across the seam lie
      // one further in. With 7 columns, columns 0 and 6 both use 5 and 1 and get the same normal.
      const before = f > 0 ? f - 1 : closed ? columns - 2 : f
      const after = f < columns - 1 ? f + 1 : closed ? 1 : f
      _along.subVectors(row[after], row[before])
      _across.subVectors(rows[Math.min(last, d + 1)][f], rows[Math.max(0, d - 1)][f])
      _normal.crossVectors(_along, _across)
      // Where a row shrinks to a point, as at a tube's pole, the cross product vanishes and the
      // given direction takes its place.
      if (_normal.lengthSq() < 1e-12) _normal.copy(sides[d][f])
      else if (folds ? !flip : _normal.dot(sides[d][f]) < 0) _normal.negate()
      _normal.normalize()
      // Half a texel in from either edge: with x 10 and w 30, 7 columns run from 10.5 to 39.5 and
      // column 3 is at 25. The `max` avoids 0 / 0 for a single column.
      const x = rect.x + 0.5 + (f / Math.max(1, columns - 1)) * (rect.w - 1)
      const y = rect.y + 0.5 + (d / Math.max(1, last)) * (rect.h - 1)
      builder.vertex(point, _normal, [x, y], weights(d, f), color)
    })
  })
  for (let d = 0; d < last; d++) {
    for (let f = 0; f < columns - 1; f++) {
      const a = first + d * columns + f
      const [b, c, e] = [a + 1, a + columns + 1, a + columns]
      // A sheet that folds can't be turned by an outward direction, so the order of its rows and
      // columns settles the winding, matching the normals above.
      if (!folds) builder.quad(a, b, c, e, sides[d][f])
      else if (flip) builder.quad(a, b, c, e)
      else builder.quad(a, e, c, b)
    }
  }
}

/** A tube along a line of points, closed by a low cone at either end. */
export function emitTube(
  builder: Mesh,
  points: Vector3[],
  radii: number[],
  segments: number,
  rect: Rect,
  weights: (point: number) => SkinWeights,
  color?: Rgb,
): void {
  const end = points.length - 1
  const tangents = points.map((_, i) =>
    new Vector3().subVectors(points[Math.min(end, i + 1)], points[Math.max(0, i - 1)]).normalize(),
  )
  const pole = (point: Vector3) => Array.from({ length: segments + 1 }, () => point)

  const rows = [pole(points[0].clone().addScaledVector(tangents[0], -0.5 * radii[0]))]
  // Any direction not along the first tangent will do to start the ring; a steep tube takes x,
  // others y.
  const carried = Math.abs(tangents[0].y) > 0.9 ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0)
  points.forEach((point, i) => {
    // Takes out the part along the tangent and carries the rest on to the next ring, changing
    // `carried` in place. Starting afresh at each point could twist the tube.
    const a = carried.addScaledVector(tangents[i], -carried.dot(tangents[i])).normalize()
    const b = new Vector3().crossVectors(tangents[i], a)
    rows.push(
      Array.from({ length: segments + 1 }, (_, k) => {
        // The remainder makes the last point of a ring exactly equal to the first, with no
        // rounding gap.
        const angle = (2 * Math.PI * (k % segments)) / segments
        return point
          .clone()
          .addScaledVector(a, radii[i] * Math.cos(angle))
          .addScaledVector(b, radii[i] * Math.sin(angle))
      }),
    )
  })
  rows.push(pole(points[end].clone().addScaledVector(tangents[end], 0.5 * radii[end])))

  // The poles add a row at each end: for 4 points, rows 0 to 5 belong to points 0, 0, 1, 2, 3, 3.
  const pointOf = (row: number) => Math.min(end, Math.max(0, row - 1))
  emitGrid(builder, {
    rows,
    closed: true,
    rect,
    color,
    weights: row => weights(pointOf(row)),
    outward: (row, column) => {
      const out = new Vector3().subVectors(rows[row][column], points[pointOf(row)])
      // A ring of radius 0 lies on its point and has no outward direction, so the tube's own
      // direction serves.
      if (out.length() >= 1e-5) return out
      return row === 0 ? out.copy(tangents[0]).negate() : out.copy(tangents[end])
    },
  })
}

/** Joins two rows of points; the strip takes its colour from the bottom row of its region. */
export function emitStrip(
  builder: Mesh,
  rowA: Vector3[],
  rowB: Vector3[],
  rect: Rect,
  weights: (point: number) => SkinWeights,
  normal: Vector3 | ((point: number) => Vector3),
  color?: Rgb,
): void {
  // Both rows need the same number of points, since normals and weights are shared by position in
  // the row.
  const n = rowA.length
  const normals = rowA.map((_, i) => (typeof normal === 'function' ? normal(i) : normal).clone().normalize())
  const first = builder.count
  for (const row of [rowA, rowB]) {
    row.forEach((point, i) => {
      const x = rect.x + 0.5 + (i / Math.max(1, n - 1)) * (rect.w - 1)
      builder.vertex(point, normals[i], [x, rect.y + rect.h - 0.5], weights(i), color)
    })
  }
  for (let i = 0; i < n - 1; i++) {
    builder.quad(first + i, first + i + 1, first + n + i + 1, first + n + i, normals[i])
  }
}
