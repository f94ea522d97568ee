// A person as files for other programs: a binary glTF model with his clips, and his painted atlas.
import { MeshStandardMaterial, type Texture } from 'three'
import { GLTFExporter } from 'three/addons/exporters/GLTFExporter.js'
import { buildCharacter } from '../../characters'
import { applyPose, bakeClips } from '../../characters/motion/anim'
import { loadMixamoAll, MIXAMO_EXPORT } from '../../characters/motion/mixamo'
import { metalRoughnessMap } from '../../characters/paint/finish'
import type { Character } from '../../characters/types'

export const GLB_CLIPS = ['idle', 'idle2', 'walk', 'run', ...MIXAMO_EXPORT]

export async function exportCharacterGlb(personne: Character, { animations = true } = {}): Promise<Blob> {
  if (animations) await loadMixamoAll()
  return avecSonDouble(personne, async ({ root, mesh, skeleton, bones, jiggle, spec, map, finishMap }) => {
    applyPose(bones, 'rest', 0)
    skeleton.pose()
    const clips = animations ? bakeClips(bones, GLB_CLIPS, { jiggle }) : []
    const fini = finishMap && metalRoughnessMap(finishMap)
    const matiere = new MeshStandardMaterial({
      name: mesh.material.name,
      map,
      roughness: 1,
      metalness: fini ? 1 : 0,
      roughnessMap: fini,
      metalnessMap: fini,
    })
    mesh.material = matiere
    mesh.geometry.deleteAttribute('color')
    root.userData = { vantorel: { id: spec.id, name: spec.name, version: spec.version } }
    try {
      const options = { binary: true, onlyVisible: true, animations: clips }
      const octets = await new GLTFExporter().parseAsync(root, options)
      return new Blob([octets as ArrayBuffer], { type: 'model/gltf-binary' })
    } finally {
      matiere.dispose()
      fini?.dispose()
    }
  })
}

export const exporterAtlas = (personne: Character): Promise<Blob> =>
  avecSonDouble(personne, ({ map }) => enPng(map))

/**
 * Exports are made from a fresh build: the person on the stage may be wounded, wear a reference face or the colours
 * of his parts, and goes on moving while the writer works.
 */
async function avecSonDouble<T>(personne: Character, action: (double: Character) => Promise<T>): Promise<T> {
  const double = buildCharacter(personne.spec, { ...personne.opts, faceRef: null })
  try {
    // What the graphics card paints reaches its canvas only once this task has ended.
    await new Promise(suite => setTimeout(suite))
    return await action(double)
  } finally {
    double.dispose()
  }
}

function enPng(texture: Texture): Promise<Blob> {
  return new Promise((tenu, rompu) => {
    const toile = texture.image as HTMLCanvasElement
    toile.toBlob(png => (png ? tenu(png) : rompu(new Error('image vide'))), 'image/png')
  })
}
