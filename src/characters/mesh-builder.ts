// The one pile of skinned vertices that a whole character is emitted into, and the shapes that most of
// its pieces are made of: grids, tubes, strips.
import { BufferGeometry, Float32BufferAttribute, Uint16BufferAttribute, Vector3 } from 'three'
import { PART_COLORS } from './atlas'
import type { GridOptions, MeshBuilder as Mesh, Rect, Rgb, SkinWeights } from './types'

/**
 * Working vectors shared by all calls, to spare an allocation per triangle and vertex. Their
 * values last until the next use; `vertex` copies the numbers out, so `_normal` may be passed to
 * it.
 */
const _ab = new Vector3()
const _ac = new Vector3()
const _along = new Vector3()
const _across = new Vector3()
const _normal = new Vector3()

/**
 * Parallel lists with one stretch per vertex: vertex i has three numbers from 3i in `pos`, `nor`
 * and `col`, two from 2i in `uv` and four from 4i in `si` and `sw`. They must grow together, or
 * later vertices read their neighbours' values.
 */
export class MeshBuilder implements Mesh {
  readonly pos: number[] = []
  readonly nor: number[] = []
  readonly uv: number[] = []
  readonly si: number[] = []
  readonly sw: number[] = []
  readonly col: number[] = []
  readonly idx: number[] = []
  count = 0

  constructor(readonly S: number) {}

  vertex(
    position: Vector3,
    normal: Vector3,
    uv: ArrayLike<number>,
    weights: SkinWeights,
    color: Rgb = PART_COLORS.extra,
  ): number {
    this.pos.push(position.x, position.y, position.z)
    this.nor.push(normal.x, normal.y, normal.z)
    // Texture coordinates come in texels: 256 in an atlas of 512 is stored as 0.5.
    this.uv.push(uv[0] / this.S, uv[1] / this.S)
    for (let slot = 0; slot < 4; slot++) {
      // The skin takes exactly four pairs. Missing ones become bone 0 with weight 0, which moves
      // nothing, and those after the fourth are dropped.
      const pair = weights[slot]
      this.si.push(pair ? pair[0] : 0)
      this.sw.push(pair ? pair[1] : 0)
    }
    this.col.push(color[0], color[1], color[2])
    // Returns the new vertex's number, the one that `tri` and `quad` want.
    return this.count++
  }

  tri(a: number, b: number, c: number, outward?: Vector3): void {
    if (outward) {
      const { pos } = this
      const [ax, ay, az] = [pos[3 * a], pos[3 * a + 1], pos[3 * a + 2]]
      _ab.set(pos[3 * b] - ax, pos[3 * b + 1] - ay, pos[3 * b + 2] - az)
      _ac.set(pos[3 * c] - ax, pos[3 * c + 1] - ay, pos[3 * c + 2] - az)
      // The cross product is the side the triangle faces. For (0,0,0), (1,0,0), (0,1,0) it points
      // to +z; with `outward` at -z the product is negative, and b and c change places. A triangle
      // without area gives 0 and keeps its order.
      if (_ab.cross(_ac).dot(outward) < 0) {
        this.idx.push(a, c, b)
        return
      }
    }
    this.idx.push(a, b, c)
  }

  /**
   * The corners go round the edge. The cut runs from a to c, and each half is turned outward by
   * itself.
   */
  quad(a: number, b: number, c: number, d: number, outward?: Vector3): void {
    this.tri(a, b, c, outward)
    this.tri(a, c, d, outward)
  }

  /** The geometry so far. The lists stay readable. */
  build(): BufferGeometry {
    // The attributes copy the lists into typed arrays, so vertices added afterwards don't reach a
    // geometry already built.
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new Float32BufferAttribute(this.pos, 3))
    geometry.setAttribute('normal', new Float32BufferAttribute(this.nor, 3))
    geometry.setAttribute('uv', new Float32BufferAttribute(this.uv, 2))
    geometry.setAttribute('skinIndex', new Uint16BufferAttribute(this.si, 4))
    geometry.setAttribute('skinWeight', new Float32BufferAttribute(this.sw, 4))
    geometry.setAttribute('color', new Float32BufferAttribute(this.col, 3))
    geometry.setIndex(this.idx)
    geometry.computeBoundingBox()
    geometry.computeBoundingSphere()
    return geometry
  }
}

/** Shares `total` rows of the atlas in proportion to the weights, none getting less than `minimum`. */
export function allocateBands(weights: number[], total: number, minimum = 2): { y0: number; y1: number }[] {
  const fixed = weights.map(() => false)
  let scale = 1
  // Raising small shares to the minimum leaves less for the rest, which may push others under it,
  // so the sharing is repeated. Weights 1, 1 and 98 over 20 rows: the first scale is 0.2, both
  // ones are fixed at 2, and the last gets the other 16.
  for (let round = 0; round < 4; round++) {
    let free = 0
    let floor = 0
    weights.forEach((w, i) => {
      if (fixed[i]) floor += minimum
      else free += w
    })
    // With everything fixed there is no weight left to divide by.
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
    // The running sum is rounded, not each share, so errors don't add up: three equal weights over
    // 10 rows end at 3, 7 and 10. The last band ends at the total whatever the rounding did.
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
  // Cloned because `outward` may hand back the same vector each time. `flip` turns the sheet's
  // face to the other side.
  const sides = rows.map((row, d) =>
    row.map((_, f) => (flip ? outward(d, f).clone().negate() : outward(d, f).clone())),
  )
  const first = builder.count
  rows.forEach((row, d) => {
    row.forEach((point, f) => {
      // In a closed grid the last column repeats the first at the other edge of the texture. Both
      // look past the seam to the same two neighbours, and so get the same normal and no visible
      // edge.
      const before = f > 0 ? f - 1 : closed ? columns - 2 : f
      const after = f < columns - 1 ? f + 1 : closed ? 1 : f
      _along.subVectors(row[after], row[before])
      _across.subVectors(rows[Math.min(last, d + 1)][f], rows[Math.max(0, d - 1)][f])
      _normal.crossVectors(_along, _across)
      // Where neighbours coincide, as at the tip of a tube, there is no direction to compute and
      // the outward one stands in.
      if (_normal.lengthSq() < 1e-12) _normal.copy(sides[d][f])
      else if (folds ? !flip : _normal.dot(sides[d][f]) < 0) _normal.negate()
      _normal.normalize()
      // A region at x = 10 and 8 wide runs from 10.5 to 17.5. The maximum avoids 0 / 0 for a
      // single column.
      const x = rect.x + 0.5 + (f / Math.max(1, columns - 1)) * (rect.w - 1)
      const y = rect.y + 0.5 + (d / Math.max(1, last)) * (rect.h - 1)
      builder.vertex(point, _normal, [x, y], weights(d, f), color)
    })
  })
  for (let d = 0; d < last; d++) {
    for (let f = 0; f < columns - 1; f++) {
      const a = first + d * columns + f
      // The corners go round the cell: with 5 columns, row 1 and column 2 give 7, 8, 13 and 12.
      // With folds the winding has to agree with the sign chosen for the normals above, hence the
      // reversed order when not flipped.
      const [b, c, e] = [a + 1, a + columns + 1, a + columns]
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
  // A full row of the same point, so that the tip has as many columns as the rings and fits into
  // the grid.
  const pole = (point: Vector3) => Array.from({ length: segments + 1 }, () => point)

  const rows = [pole(points[0].clone().addScaledVector(tangents[0], -0.5 * radii[0]))]
  // Any start will do that isn't nearly parallel to the tube, since the part along the tube is
  // taken away next and hardly anything would remain.
  const carried = Math.abs(tangents[0].y) > 0.9 ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0)
  points.forEach((point, i) => {
    // Changed in place on purpose: each ring starts from the direction of the one before,
    // straightened against the new tangent. Choosing it afresh for each ring could twist the tube.
    const a = carried.addScaledVector(tangents[i], -carried.dot(tangents[i])).normalize()
    const b = new Vector3().crossVectors(tangents[i], a)
    rows.push(
      Array.from({ length: segments + 1 }, (_, k) => {
        // The remainder brings the last column back to angle 0, so it meets the first exactly and
        // not just within rounding.
        const angle = (2 * Math.PI * (k % segments)) / segments
        return point
          .clone()
          .addScaledVector(a, radii[i] * Math.cos(angle))
          .addScaledVector(b, radii[i] * Math.sin(angle))
      }),
    )
  })
  rows.push(pole(points[end].clone().addScaledVector(tangents[end], 0.5 * radii[end])))

  // The rows have a tip at either end that the points don't: for 4 points, rows 0 to 5 belong to
  // points 0, 0, 1, 2, 3 and 3.
  const pointOf = (row: number) => Math.min(end, Math.max(0, row - 1))
  emitGrid(builder, {
    rows,
    closed: true,
    rect,
    color,
    weights: row => weights(pointOf(row)),
    outward: (row, column) => {
      const out = new Vector3().subVectors(rows[row][column], points[pointOf(row)])
      // A radius of zero leaves no direction away from the centre; the tube's own direction
      // replaces it, backwards for the first row.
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
  const n = rowA.length
  // Cloned before normalizing, so the caller's vector keeps its length. These normals are taken as
  // given, not worked out from the points.
  const normals = rowA.map((_, i) => (typeof normal === 'function' ? normal(i) : normal).clone().normalize())
  const first = builder.count
  // Both rows must have the same number of points: the quads below expect the second to begin n
  // vertices after the first.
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
