// What the statue, the bust and the bear's base share: carved stone coloured by vertex, and moss.

import { BufferAttribute, type BufferGeometry, IcosahedronGeometry, Vector3 } from 'three'
import { lerp, saturate } from '../../shared/maths'
import { type FurnitureBuilder, furnitureMaterial } from '../meubles/kit'
import { projectBoxUv } from '../sculptures/format'

/** Linear factors on the stone's texture; `open` is 0 in the deepest hollow and 1 in the open. */
export type Weathering = (position: Vector3, normal: Vector3, open: number) => readonly number[]

export function mixFactors(a: readonly number[], b: readonly number[], t: number): number[] {
  return a.map((v, k) => lerp(v, b[k], saturate(t)))
}

/** A non-indexed copy with colours and uv. */
export function shadeStatueMesh(
  geometry: BufferGeometry,
  occlusion: Uint8Array,
  colour: Weathering,
): BufferGeometry {
  const { position, normal } = geometry.attributes
  const colours = new Float32Array(position.count * 3)
  const [p, n] = [new Vector3(), new Vector3()]
  for (let k = 0; k < position.count; k++) {
    colours.set(
      colour(p.fromBufferAttribute(position, k), n.fromBufferAttribute(normal, k), occlusion[k] / 255),
      3 * k,
    )
  }
  geometry.setAttribute('color', new BufferAttribute(colours, 3))
  return projectBoxUv(geometry.toNonIndexed(), 2.2)
}

export function addMoss(
  b: FurnitureBuilder,
  radius: number,
  flat: number,
  x: number,
  y: number,
  z: number,
): void {
  const tuft = new IcosahedronGeometry(radius, 0).scale(1.5, flat, 1).translate(x, y, z)
  b.add(tuft, furnitureMaterial('mousse', '#3a4a26', { roughness: 1 }))
}
