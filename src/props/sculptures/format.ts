// Reads the stored meshes' bytes; what the decoders of all families share.

import { BufferAttribute, BufferGeometry } from 'three'
import type { EmbeddedMesh, EmbeddedShape } from './types'

export function base64Bytes(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let k = 0; k < bytes.length; k++) bytes[k] = binary.charCodeAt(k)
  return bytes
}

export const base64Int16 = (text: string) => new Int16Array(base64Bytes(text).buffer)
export const base64Uint16 = (text: string) => new Uint16Array(base64Bytes(text).buffer)
export const metresOf = (millimetres: Int16Array) => Float32Array.from(millimetres, mm => mm / 1000)
export const linearOf = (byte: number) => (byte / 255) ** 2.2

/** Decodes each key of `table` on its first use and keeps the result for the page. An unknown key throws. */
export function decodedOnce<Stored, Decoded>(
  table: Readonly<Record<string, Stored>>,
  decode: (stored: Stored) => Decoded,
): (key: string) => Decoded {
  const cache = new Map<string, Decoded>()
  return key => {
    if (!Object.hasOwn(table, key)) throw new Error(`maillage inconnu : ${key}`)
    if (!cache.has(key)) cache.set(key, decode(table[key]))
    return cache.get(key)!
  }
}

/** Indexed, in metres, with smooth normals. */
export function shapeGeometry(mesh: EmbeddedShape, big = false): BufferGeometry {
  const index = big ? new Uint32Array(base64Bytes(mesh.i).buffer) : base64Uint16(mesh.i)
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(metresOf(base64Int16(mesh.v)), 3))
  geometry.setIndex(new BufferAttribute(index, 1))
  geometry.computeVertexNormals()
  return geometry
}

/** The shape with its occlusion baked into its colours: a fully hidden vertex keeps 30 % of its own. */
export function embeddedGeometry(mesh: EmbeddedMesh): BufferGeometry {
  const ao = base64Bytes(mesh.ao)
  const colours = Float32Array.from(
    base64Bytes(mesh.c),
    (byte, k) => linearOf(byte) * (0.3 + 0.7 * (ao[Math.floor(k / 3)] / 255) ** 0.75),
  )
  return shapeGeometry(mesh).setAttribute('color', new BufferAttribute(colours, 3))
}

/** A decoder of `table` that hands out copies, scaled about the origin. */
export function embeddedDecoder(table: Readonly<Record<string, EmbeddedMesh>>) {
  const decoded = decodedOnce(table, embeddedGeometry)
  return (key: string, scale = 1): BufferGeometry => {
    const copy = decoded(key).clone()
    return scale === 1 ? copy : copy.scale(scale, scale, scale)
  }
}

/** Gives a non-indexed geometry texture coordinates: each triangle is projected along its normal's main axis. */
export function projectBoxUv(geometry: BufferGeometry, scale: number): BufferGeometry {
  const p = geometry.attributes.position.array
  const uv = new Float32Array((p.length / 3) * 2)
  for (let t = 0; t < p.length; t += 9) {
    const [ax, ay, az] = [p[t + 3] - p[t], p[t + 4] - p[t + 1], p[t + 5] - p[t + 2]]
    const [bx, by, bz] = [p[t + 6] - p[t], p[t + 7] - p[t + 1], p[t + 8] - p[t + 2]]
    const [nx, ny, nz] = [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx].map(Math.abs)
    const [u, v] = nx >= ny && nx >= nz ? [2, 1] : ny >= nz ? [0, 2] : [0, 1]
    for (let corner = t / 3; corner < t / 3 + 3; corner++) {
      uv[2 * corner] = p[3 * corner + u] * scale
      uv[2 * corner + 1] = p[3 * corner + v] * scale
    }
  }
  return geometry.setAttribute('uv', new BufferAttribute(uv, 2))
}
