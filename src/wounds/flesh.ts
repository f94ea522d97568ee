// Builds the flesh that a wound lays bare: triangles in the colours of meat and bone, each vertex hanging on
// one bone. Channel walls and stump caps are made of it.
import { BufferAttribute, BufferGeometry, type Vector3 } from 'three'

export type Colour = readonly [number, number, number]

export class FleshBuilder {
  private position: Float32Array
  private normal: Float32Array
  private color: Float32Array
  private bone: Uint16Array
  private n = 0

  /** Grows by itself when `triangles` was too low. */
  constructor(triangles = 64) {
    this.position = new Float32Array(triangles * 9)
    this.normal = new Float32Array(triangles * 9)
    this.color = new Float32Array(triangles * 9)
    this.bone = new Uint16Array(triangles * 3)
  }

  vertex(p: Vector3, normal: Vector3, colour: Colour, bone: number, bright = 1): void {
    if (this.n === this.bone.length) this.grow()
    const at = this.n * 3
    this.position[at] = p.x
    this.position[at + 1] = p.y
    this.position[at + 2] = p.z
    this.normal[at] = normal.x
    this.normal[at + 1] = normal.y
    this.normal[at + 2] = normal.z
    for (let i = 0; i < 3; i++) this.color[at + i] = colour[i]! * bright
    this.bone[this.n++] = bone
  }

  build(): BufferGeometry {
    return FleshBuilder.join([this])
  }

  /** One geometry of several; they may be joined again with others. */
  static join(all: FleshBuilder[]): BufferGeometry {
    const n = all.reduce((sum, flesh) => sum + flesh.n, 0)
    const geometry = new BufferGeometry()
    for (const name of ['position', 'normal', 'color'] as const) {
      const out = new Float32Array(n * 3)
      let at = 0
      for (const flesh of all) {
        out.set(flesh[name].subarray(0, flesh.n * 3), at)
        at += flesh.n * 3
      }
      geometry.setAttribute(name, new BufferAttribute(out, 3))
    }
    const skinIndex = new Uint16Array(n * 4)
    const skinWeight = new Float32Array(n * 4)
    let at = 0
    for (const flesh of all)
      for (let i = 0; i < flesh.n; i++, at += 4) {
        skinIndex[at] = flesh.bone[i]!
        skinWeight[at] = 1
      }
    geometry.setAttribute('skinIndex', new BufferAttribute(skinIndex, 4))
    geometry.setAttribute('skinWeight', new BufferAttribute(skinWeight, 4))
    geometry.computeBoundingSphere()
    return geometry
  }

  private grow(): void {
    const larger = <A extends Float32Array | Uint16Array>(old: A): A => {
      const grown = new (old.constructor as new (n: number) => A)(Math.max(9, old.length * 2))
      grown.set(old)
      return grown
    }
    this.position = larger(this.position)
    this.normal = larger(this.normal)
    this.color = larger(this.color)
    this.bone = larger(this.bone)
  }
}
