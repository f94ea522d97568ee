// From afar a candle or a painted skull is a few pixels, and no lighter for its thousands of triangles: the same shape
// with its near corners drawn together.
import { BufferAttribute, BufferGeometry, Vector3 } from 'three'

const _corner = new Vector3()
/** Cells along an axis, and corners, that a key has room for. */
const ROOM = 2 ** 16

/** `cell`: metres within which corners become one. Null when too little would be left out to be worth it. */
export function farForm(geometry: BufferGeometry, cell: number, share = 0.4): BufferGeometry | null {
  const { index, attributes } = geometry
  const { position } = attributes
  const count = index?.count ?? position.count

  const cells = new Map<number, number>()
  const sums: number[] = []
  const cellOf = new Uint32Array(position.count)
  for (let i = 0; i < position.count; i++) {
    const { x, y, z } = _corner.fromBufferAttribute(position, i)
    const key = keyOf(Math.round(x / cell), Math.round(y / cell), Math.round(z / cell))
    let n = cells.get(key)
    if (n === undefined) {
      cells.set(key, (n = cells.size))
      sums.push(0, 0, 0, 0)
    }
    cellOf[i] = n
    sums[4 * n] += x
    sums[4 * n + 1] += y
    sums[4 * n + 2] += z
    sums[4 * n + 3]++
  }

  const kept: number[] = []
  const met = new Set<number>()
  for (let i = 0; i + 2 < count; i += 3) {
    const corners = [i, i + 1, i + 2].map(k => index?.getX(k) ?? k)
    const [a, b, c] = corners.map(k => cellOf[k])
    if (a === b || b === c || a === c) continue
    // the back of a thin board has the same corners, the other way round
    const first = Math.min(a, b, c)
    const key = first === a ? keyOf(a, b, c) : first === b ? keyOf(b, c, a) : keyOf(c, a, b)
    if (met.has(key)) continue
    met.add(key)
    kept.push(...corners)
  }
  if (!kept.length || kept.length > share * count) return null

  const far = new BufferGeometry()
  for (const [name, attribute] of Object.entries(attributes)) {
    if (name === 'normal') continue
    const { itemSize } = attribute
    const values = new Float32Array(kept.length * itemSize)
    kept.forEach((k, i) => {
      for (let c = 0; c < itemSize; c++) {
        const n = 4 * cellOf[k]
        values[i * itemSize + c] =
          name === 'position' ? sums[n + c] / sums[n + 3] : attribute.getComponent(k, c)
      }
    })
    far.setAttribute(name, new BufferAttribute(values, itemSize))
  }
  // flat ones, or a faceted material would need another program for it
  if (attributes.normal) far.computeVertexNormals()
  return far
}

function keyOf(a: number, b: number, c: number): number {
  return (a * ROOM + b) * ROOM + c
}
