// Runs in the browser, where the atlases can be painted: the two items that the game loads from files, as binary glTF.

import { type BufferGeometry, Mesh, type MeshLambertMaterial, MeshStandardMaterial, Scene } from 'three'
import { GLTFExporter } from 'three/addons/exporters/GLTFExporter.js'
import type { InventoryItemModel } from '../../src/props/items/types'
import { chargesC4 } from './c4'
import { detonateur } from './detonateur'

export async function fichiers(): Promise<Record<string, Blob>> {
  return { 'c4-charges.glb': await exporter(chargesC4()), 'detonator.glb': await exporter(detonateur()) }
}

async function exporter(modele: InventoryItemModel): Promise<Blob> {
  const { geometry, material, name } = modele.children[0] as Mesh<BufferGeometry, MeshLambertMaterial>
  const mesh = new Mesh(geometry, new MeshStandardMaterial({ map: material.map, name }))
  const scene = new Scene().add(mesh)
  scene.name = mesh.name = name
  scene.userData.vue = modele.userData.vue!.toArray()
  return new Blob([(await new GLTFExporter().parseAsync(scene, { binary: true })) as ArrayBuffer])
}
