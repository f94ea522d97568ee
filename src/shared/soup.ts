// Triangles with corners of their own, each lit by its own face: what nearly every prop is made of. As three does it, to
// the last bit, but without asking at each number what kind of attribute it belongs to: houses hold millions.
import { BufferAttribute, BufferGeometry, type TypedArray } from 'three'

const isPlain = (attribute: unknown): attribute is BufferAttribute =>
  (attribute as BufferAttribute | undefined)?.isBufferAttribute === true

/** `toNonIndexed`, where there is an index. */
export function toSoup(geometry: BufferGeometry): BufferGeometry {
  const { index, attributes, morphAttributes, groups } = geometry
  if (!index) return geometry
  const names = Object.keys(attributes)
  const simple = names.every(name => isPlain(attributes[name]))
  if (!simple || Object.keys(morphAttributes).length > 0) return geometry.toNonIndexed()
  const soup = new BufferGeometry()
  for (const { start, count, materialIndex } of groups) soup.addGroup(start, count, materialIndex)
  for (const name of names) {
    const { array, itemSize, normalized } = attributes[name] as BufferAttribute
    soup.setAttribute(name, new BufferAttribute(spread(array, index.array, itemSize), itemSize, normalized))
  }
  return soup
}

function spread(from: TypedArray, indices: TypedArray, size: number): TypedArray {
  const to = new (from.constructor as new (length: number) => TypedArray)(indices.length * size)
  for (let i = 0, k = 0; i < indices.length; i++) {
    for (let j = indices[i] * size, end = j + size; j < end; j++) to[k++] = from[j]
  }
  return to
}

/** `computeVertexNormals` of a soup. */
export function lightByFace(soup: BufferGeometry): void {
  const { position, normal } = soup.attributes
  const whole = isPlain(position) && position.array instanceof Float32Array && position.count % 3 === 0
  if (!whole || soup.index || (normal && !(isPlain(normal) && normal.array instanceof Float32Array))) {
    soup.computeVertexNormals()
    return
  }
  const p = position.array
  const fits = normal?.array.length === p.length
  const n = (fits ? normal.array : new Float32Array(p.length)) as Float32Array
  for (let i = 0; i < p.length; i += 9) {
    const [ax, ay, az] = [p[i] - p[i + 3], p[i + 1] - p[i + 4], p[i + 2] - p[i + 5]]
    const [cx, cy, cz] = [p[i + 6] - p[i + 3], p[i + 7] - p[i + 4], p[i + 8] - p[i + 5]]
    // Rounded before they are measured, as three does.
    const x = Math.fround(cy * az - cz * ay)
    const y = Math.fround(cz * ax - cx * az)
    const z = Math.fround(cx * ay - cy * ax)
    const k = 1 / (Math.sqrt(x * x + y * y + z * z) || 1)
    n[i] = n[i + 3] = n[i + 6] = x * k
    n[i + 1] = n[i + 4] = n[i + 7] = y * k
    n[i + 2] = n[i + 5] = n[i + 8] = z * k
  }
  if (fits) normal.needsUpdate = true
  else soup.setAttribute('normal', new BufferAttribute(n, 3))
}
