// Builds the flesh that a wound lays bare: triangles in the colours of meat and bone, moved by bones. Channel
// walls and stump caps are made of it.
import type { BufferGeometry, Vector3 } from 'three'
import { blankGeometry, smallArray } from './buffers'
import { sphereOf } from './polygon'
import type { SkinShare } from './skin-shares'

export type Colour = readonly [number, number, number]

const ATTRIBUTES = [
  { name: 'position', size: 3, ctor: Float32Array, normalized: false },
  { name: 'normal', size: 3, ctor: Float32Array, normalized: false },
  { name: 'color', size: 3, ctor: Float32Array, normalized: false },
  { name: 'skinIndex', size: 4, ctor: Uint16Array, normalized: false },
  { name: 'skinWeight', size: 4, ctor: Float32Array, normalized: false },
] as const

export class FleshBuilder {
  private position: Float32Array
  private normal: Float32Array
  private color: Float32Array
  private skinIndex: Uint16Array
  private skinWeight: Float32Array
  private n = 0

  /** Grows by itself when `triangles` was too low. */
  constructor(triangles = 64) {
    this.position = smallArray(Float32Array, triangles * 9)
    this.normal = smallArray(Float32Array, triangles * 9)
    this.color = smallArray(Float32Array, triangles * 9)
    this.skinIndex = smallArray(Uint16Array, triangles * 12)
    this.skinWeight = smallArray(Float32Array, triangles * 12)
  }

  /** `hangs`: one bone that holds all of it, or the shares of several. */
  vertex(p: Vector3, normal: Vector3, colour: Colour, hangs: number | SkinShare[], bright = 1): void {
    if (this.n * 3 === this.position.length) this.grow()
    const at = this.n * 3
    this.position[at] = p.x
    this.position[at + 1] = p.y
    this.position[at + 2] = p.z
    this.normal[at] = normal.x
    this.normal[at + 1] = normal.y
    this.normal[at + 2] = normal.z
    for (let i = 0; i < 3; i++) this.color[at + i] = colour[i]! * bright
    const skin = this.n++ * 4
    if (typeof hangs === 'number') {
      this.skinIndex[skin] = hangs
      this.skinWeight[skin] = 1
    } else
      for (let e = 0; e < hangs.length; e++) {
        this.skinIndex[skin + e] = hangs[e]![0]
        this.skinWeight[skin + e] = hangs[e]![1]
      }
  }

  build(): BufferGeometry {
    return FleshBuilder.join([this])
  }

  /** One geometry of several; they may be joined again with others. */
  static join(all: FleshBuilder[]): BufferGeometry {
    const n = all.reduce((sum, flesh) => sum + flesh.n, 0)
    const geometry = blankGeometry(ATTRIBUTES, n)
    for (const { name, size } of ATTRIBUTES) {
      const { array } = geometry.attributes[name]!
      let at = 0
      for (const flesh of all) {
        array.set(flesh[name].subarray(0, flesh.n * size), at)
        at += flesh.n * size
      }
    }
    sphereOf(geometry)
    return geometry
  }

  private grow(): void {
    const larger = <A extends Float32Array | Uint16Array>(old: A): A => {
      const grown = smallArray(old.constructor as typeof Float32Array, old.length * 2) as A
      grown.set(old)
      return grown
    }
    this.position = larger(this.position)
    this.normal = larger(this.normal)
    this.color = larger(this.color)
    this.skinIndex = larger(this.skinIndex)
    this.skinWeight = larger(this.skinWeight)
  }
}
