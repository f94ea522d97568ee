// Puts a gun together: each face of a part takes its piece of the atlas, parts that move together become one
// mesh, and what moves hangs in a group at its pivot.

import { BufferGeometry, Float32BufferAttribute, Group, type Material, Mesh, Vector3 } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import type { Point } from '../shared/shapes'
import type { GunAtlas, Region } from './atlas'

/** The atlas region of each side of a part; what is not named looks like its neighbour. */
interface Faces {
  side?: string
  /** Right and left. */
  R?: string
  L?: string
  top?: string
  bot?: string
  front?: string
  back?: string
  /** Front and back. */
  end?: string
}
/** A bare name covers every side. */
export type Part = readonly [BufferGeometry, string | Faces]

type Side = 'R' | 'L' | 'top' | 'bot' | 'front' | 'back'

const FALLBACKS: Record<Side, readonly (keyof Faces)[]> = {
  R: ['R'],
  L: ['L'],
  top: ['top'],
  bot: ['bot', 'top'],
  front: ['front', 'end'],
  back: ['back', 'end'],
}

function regionName(faces: string | Faces, side: Side): string {
  if (typeof faces === 'string') return faces
  const key = FALLBACKS[side].find(k => faces[k])
  return (key ? faces[key] : faces.side) ?? ''
}

const _a = new Vector3()
const _b = new Vector3()
const _c = new Vector3()
const _n = new Vector3()

function sideOf(normal: Vector3): Side {
  const [x, y, z] = [Math.abs(normal.x), Math.abs(normal.y), Math.abs(normal.z)]
  if (z >= x && z >= y) return normal.z > 0 ? 'R' : 'L'
  if (y >= x) return normal.y > 0 ? 'top' : 'bot'
  return normal.x > 0 ? 'front' : 'back'
}

/** A part with nothing but positions and its place in the atlas, three vertices to a triangle. */
function dressed([part, faces]: Part, atlas: GunAtlas): BufferGeometry {
  const flat = part.index ? part.toNonIndexed() : part
  const position = flat.attributes.position
  flat.computeBoundingBox()
  const { min, max } = flat.boundingBox!
  const size = _n
    .clone()
    .subVectors(max, min)
    .max(new Vector3(1e-6, 1e-6, 1e-6))
  const uv = new Float32Array(position.count * 2)
  const regions = new Map<Side, Region>()
  for (let i = 0; i < position.count; i += 3) {
    _a.fromBufferAttribute(position, i)
    _b.fromBufferAttribute(position, i + 1).sub(_a)
    _c.fromBufferAttribute(position, i + 2).sub(_a)
    const side = sideOf(_n.crossVectors(_b, _c))
    let region = regions.get(side)
    if (!region) regions.set(side, (region = atlas.rect(regionName(faces, side))))
    for (let k = i; k < i + 3; k++) {
      const x = (position.getX(k) - min.x) / size.x
      const z = (position.getZ(k) - min.z) / size.z
      const down = (max.y - position.getY(k)) / size.y
      const [u, v] =
        side === 'R' || side === 'L' ? [x, down] : side === 'top' || side === 'bot' ? [x, z] : [z, down]
      uv.set(atlas.uv(region, u, v), 2 * k)
    }
  }
  const out = new BufferGeometry()
  out.setAttribute('position', position)
  out.setAttribute('uv', new Float32BufferAttribute(uv, 2))
  return out
}

/** Places of the drawing in the gun's own frame, which starts at the grip. */
export class Assembly {
  private readonly material: Material

  constructor(
    readonly atlas: GunAtlas,
    private readonly grip: Point,
  ) {
    this.material = atlas.material()
  }

  point(x: number, y: number, z = 0): Vector3 {
    // Adding 0 turns a −0 into 0.
    return new Vector3(0 - z, y - this.grip[1], x - this.grip[0])
  }

  mesh(name: string, parts: readonly Part[], pivot?: Vector3): Mesh {
    const merged = mergeGeometries(parts.map(part => dressed(part, this.atlas)))
    if (!merged) throw new Error(`armes : les pièces de « ${name} » ne s'assemblent pas`)
    merged.translate(-this.grip[0], -this.grip[1], 0).rotateY(-Math.PI / 2)
    if (pivot) merged.translate(-pivot.x, -pivot.y, -pivot.z)
    merged.computeVertexNormals()
    const mesh = new Mesh(merged, this.material)
    mesh.name = name
    mesh.castShadow = mesh.receiveShadow = true
    return mesh
  }

  /** A group that moves from where it rests. */
  moving(name: string, mesh: string, parts: readonly Part[], pivot = new Vector3()): MovingPart {
    const group = new Group()
    group.name = name
    group.position.copy(pivot)
    group.add(this.mesh(mesh, parts, pivot))
    return { group, rest: pivot.clone() }
  }
}

export interface MovingPart {
  group: Group
  rest: Vector3
}

/** Draws a part back along the bore. */
export function drawBack({ group, rest }: MovingPart, metres: number): void {
  group.position.z = rest.z - metres
}
