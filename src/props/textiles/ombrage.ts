// Soft furniture is shaded smoothly, unlike the kit's: normals welded across seams, and light, occlusion and
// wear baked into the vertices.

import { BufferAttribute, type BufferGeometry, type Material, Vector3 } from 'three'
import { saturate } from '../../shared/maths'
import { rng } from '../../shared/random'
import { toSoup } from '../../shared/soup'
import { fbm } from '../../world/textures/tex'
import { SHADE_LIGHT_DIR } from '../final'
import type { FurnitureBuilder } from '../meubles/assemblage'

export interface TextileOptions {
  /** The shading rises from `dark` at `y0` to full at `y1`. */
  y0?: number
  y1?: number
  dark?: number
  seed?: number
  /** Lights both faces alike. */
  two?: boolean
  normals?: 'keep' | 'smooth'
  /** Faces that meet at more than this angle keep a hard edge. */
  crease?: number
  /** Texture repeats a metre, projected along the axes; 0 keeps the geometry's own. */
  uvBox?: number
  /** One factor for a vertex, or one a channel. */
  shade?: (position: Vector3, normal: Vector3) => number | readonly number[]
}

/** Vertices within the same quarter of a millimetre are one. */
const WELD = 4000

/** Shades the part whatever its material, glass too. */
export function addTextilePart(
  builder: FurnitureBuilder,
  geometry: BufferGeometry,
  material: Material,
  options: TextileOptions = {},
): BufferGeometry {
  const seed = builder.parts.length * 11 + 7
  builder.parts.push({ geo: bakeTextileShade(geometry, { seed, ...options }), mat: material })
  return geometry
}

/** Not indexed, with normal, uv and colour. An `ao` attribute darkens the colour. */
export function bakeTextileShade(geometry: BufferGeometry, options: TextileOptions = {}): BufferGeometry {
  const { y0 = 0, y1 = 1.2, dark = 0.6, seed = 1, two, normals, crease, uvBox, shade } = options
  const baked = toSoup(geometry)
  const { count } = baked.attributes.position
  if (normals === 'smooth' || !baked.hasAttribute('normal')) weldedSmoothNormals(baked, crease)
  if (uvBox) boxProjectUv(baked, uvBox)
  else if (!baked.hasAttribute('uv'))
    baked.setAttribute('uv', new BufferAttribute(new Float32Array(2 * count), 2))

  const { position, normal, ao } = baked.attributes
  const noise = fbm(seed % 997, 2, 2)
  const g = rng(seed)
  const colours = new Float32Array(3 * count)
  const [p, n] = [new Vector3(), new Vector3()]
  for (let i = 0; i < count; i++) {
    p.fromBufferAttribute(position, i)
    const light = n.fromBufferAttribute(normal, i).dot(SHADE_LIGHT_DIR)
    const value =
      (ao?.getX(i) ?? 1) *
      (0.72 + 0.38 * (two ? Math.abs(light) : Math.max(0, light))) *
      (dark + (1 - dark) * saturate((p.y - y0) / Math.max(0.001, y1 - y0)) ** 0.8) *
      (0.9 + 0.2 * noise(0.37 * p.x + 0.5, 0.37 * p.z + 0.5)) *
      (0.97 + 0.06 * g())
    const tint = shade?.(p, n) ?? 1
    for (let k = 0; k < 3; k++) colours[3 * i + k] = value * (typeof tint === 'number' ? tint : tint[k])
  }
  return baked.setAttribute('color', new BufferAttribute(colours, 3))
}

/** For a geometry without an index. Large faces weigh more. */
export function weldedSmoothNormals(geometry: BufferGeometry, crease = 1): BufferGeometry {
  const { position } = geometry.attributes
  const weighted = faceNormals(geometry)
  const units = weighted.map(normal => normal.clone().normalize())
  const facesAt = new Map<string, number[]>()
  const touching = Array.from({ length: position.count }, (_, i) => {
    const place = `${Math.round(position.getX(i) * WELD)},${Math.round(position.getY(i) * WELD)},${Math.round(position.getZ(i) * WELD)}`
    let faces = facesAt.get(place)
    if (!faces) facesAt.set(place, (faces = []))
    faces.push(Math.floor(i / 3))
    return faces
  })

  const limit = Math.cos(crease)
  const normals = new Float32Array(3 * position.count)
  const sum = new Vector3()
  for (const [i, faces] of touching.entries()) {
    const own = units[Math.floor(i / 3)]
    sum.set(0, 0, 0)
    for (const face of faces) if (units[face].dot(own) >= limit) sum.add(weighted[face])
    sum.normalize().toArray(normals, 3 * i)
  }
  return geometry.setAttribute('normal', new BufferAttribute(normals, 3))
}

/** For a geometry without an index. On a face that is as level as it is upright, the level projection wins. */
export function boxProjectUv(geometry: BufferGeometry, scale: number): void {
  const { position } = geometry.attributes
  const uv = new BufferAttribute(new Float32Array(2 * position.count), 2)
  for (const [face, normal] of faceNormals(geometry).entries()) {
    const [nx, ny, nz] = normal.toArray().map(Math.abs)
    const [u, v] = ny >= nx && ny >= nz ? [0, 2] : nx >= nz ? [2, 1] : [0, 1]
    for (let i = 3 * face; i < 3 * face + 3; i++) {
      uv.setXY(i, position.getComponent(i, u) * scale, position.getComponent(i, v) * scale)
    }
  }
  geometry.setAttribute('uv', uv)
}

/** Each as long as twice its triangle's area. */
function faceNormals({ attributes: { position } }: BufferGeometry): Vector3[] {
  const [a, c] = [new Vector3(), new Vector3()]
  return Array.from({ length: position.count / 3 }, (_, face) => {
    a.fromBufferAttribute(position, 3 * face)
    c.fromBufferAttribute(position, 3 * face + 2).sub(a)
    return new Vector3()
      .fromBufferAttribute(position, 3 * face + 1)
      .sub(a)
      .cross(c)
  })
}
