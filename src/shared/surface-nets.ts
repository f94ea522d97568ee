// Turns a signed distance field into a closed mesh: the cellar's bones at run time, the sculptures in `outils/`.

import { BufferGeometry, Float32BufferAttribute } from 'three'

type Triple = readonly [number, number, number]
/** Negative inside; exactly 0 counts as outside. */
export type DistanceField = (x: number, y: number, z: number) => number

/** The ends of a cell's twelve edges. A corner's bit 0 is +x, bit 1 +y, bit 2 +z. */
const EDGES = [0, 1, 2, 3, 4, 5, 6, 7, 0, 2, 1, 3, 4, 6, 5, 7, 0, 4, 1, 5, 2, 6, 3, 7]

interface Grid {
  min: Triple
  cell: Triple
  /** Samples along each axis, and the step in `values` from one to the next. */
  count: number[]
  stride: number[]
  values: Float64Array
}

/** Positions and indices only. The mesh is open where the surface reaches the outermost samples. */
export function surfaceNets(
  field: DistanceField,
  min: Triple,
  max: Triple,
  cell: number | Triple,
): BufferGeometry {
  const grid = sample(field, min, max, typeof cell === 'number' ? [cell, cell, cell] : cell)
  const { positions, vertexOf } = cellVertices(grid)
  const index: number[] = []
  for (let axis = 0; axis < 3; axis++) addQuads(grid, vertexOf, axis, index)
  return new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(positions, 3))
    .setIndex(index)
}

function sample(field: DistanceField, min: Triple, max: Triple, cell: Triple): Grid {
  const count = cell.map((size, axis) => Math.ceil((max[axis] - min[axis]) / size) + 1)
  const [nx, ny, nz] = count
  const values = new Float64Array(nx * ny * nz)
  for (let k = 0, at = 0; k < nz; k++) {
    for (let j = 0; j < ny; j++) {
      for (let i = 0; i < nx; i++) {
        values[at++] = field(min[0] + i * cell[0], min[1] + j * cell[1], min[2] + k * cell[2])
      }
    }
  }
  return { min, cell, count, stride: [1, nx, nx * ny], values }
}

/** One vertex in each cell that the surface crosses, at the mean of its crossings. */
function cellVertices({ min, cell, count: [nx, ny, nz], values }: Grid) {
  const corners = Array.from({ length: 8 }, (_, c) => (c & 1) + ((c >> 1) & 1) * nx + (c >> 2) * nx * ny)
  const positions: number[] = []
  const vertexOf = new Int32Array(values.length).fill(-1)
  for (let k = 0; k < nz - 1; k++) {
    for (let j = 0; j < ny - 1; j++) {
      for (let i = 0; i < nx - 1; i++) {
        const at = i + nx * (j + ny * k)
        let inside = 0
        for (let c = 0; c < 8; c++) if (values[at + corners[c]] < 0) inside++
        if (inside === 0 || inside === 8) continue
        const [x, y, z] = meanCrossing(values, at, corners)
        vertexOf[at] = positions.length / 3
        positions.push(min[0] + (i + x) * cell[0], min[1] + (j + y) * cell[1], min[2] + (k + z) * cell[2])
      }
    }
  }
  return { positions, vertexOf }
}

function meanCrossing(values: Float64Array, at: number, corners: number[]): number[] {
  const sum = [0, 0, 0]
  let crossings = 0
  for (let e = 0; e < EDGES.length; e += 2) {
    const a = EDGES[e]
    const va = values[at + corners[a]]
    const vb = values[at + corners[EDGES[e + 1]]]
    if (va < 0 === vb < 0) continue
    for (let axis = 0; axis < 3; axis++) sum[axis] += axis === e >> 3 ? va / (va - vb) : (a >> axis) & 1
    crossings++
  }
  return sum.map(s => s / crossings)
}

/** A quad round every edge along `axis` that the surface crosses. */
function addQuads(
  { count, stride, values }: Grid,
  vertexOf: Int32Array,
  axis: number,
  index: number[],
): void {
  const [along, u, v] = [stride[axis], stride[(axis + 1) % 3], stride[(axis + 2) % 3]]
  const [i0, j0, k0] = [0, 1, 2].map(a => (a === axis ? 0 : 1))
  const [nx, ny, nz] = count
  for (let k = k0; k < nz - 1; k++) {
    for (let j = j0; j < ny - 1; j++) {
      for (let i = i0; i < nx - 1; i++) {
        const at = i + nx * (j + ny * k)
        const inside = values[at] < 0
        if (inside === values[at + along] < 0) continue
        const [a, b, c, d] = [vertexOf[at - u - v], vertexOf[at - v], vertexOf[at], vertexOf[at - u]]
        if (inside) index.push(a, b, c, a, c, d)
        else index.push(a, c, b, a, d, c)
      }
    }
  }
}
