// The pieces of a room's dressing or of a staircase, gathered until they become fixed decor of the world.

import type { BufferGeometry, Material, Mesh } from 'three'
import type { MapItem, MapWorld } from '../../world/types'
import { bakeVertexShade, mergeByMaterial } from '../final'
import type { Part } from '../types'

/** Heights between which the baked shading rises from dark to full. */
export type Ramp = readonly [y0: number, y1: number]

export class Decor {
  readonly parts: Part[] = []

  /** Without a seed, its place in the list is its seed. */
  bake(geo: BufferGeometry, mat: Material, [y0, y1]: Ramp, dark?: number, seed = this.parts.length): void {
    this.parts.push({ geo: bakeVertexShade(geo, { y0, y1, dark, seed }), mat })
  }

  /** For what is unlit, or has colours of its own. */
  keep(geo: BufferGeometry, mat: Material): void {
    this.parts.push({ geo: geo.index ? geo.toNonIndexed() : geo, mat })
  }

  /**
   * One mesh a material; the floor's polish goes onto its mesh, where the reflections look for it. What stands `free`
   * casts shadows and stops bullets; dressing lies on walls and floors that do both.
   */
  install(world: MapWorld, item: MapItem, name: string, free: boolean): void {
    for (const mesh of [...mergeByMaterial(this.parts, name).children] as Mesh<BufferGeometry, Material>[]) {
      const { lustre } = mesh.material.userData
      mesh.receiveShadow = true
      mesh.castShadow = free
      mesh.userData.fixe = true
      mesh.userData.ajoure = free
      if (lustre) mesh.userData.lustre = lustre
      world.add(mesh, item, free)
    }
  }
}
