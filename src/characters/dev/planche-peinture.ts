// What somebody is painted with, on the looking page.
import type { MeshLambertMaterial, Texture } from 'three'
import type { Planche } from '../../shared/planche-types'
import { buildCharacter } from '../index'
import type { CharacterSpec } from '../types'

export function peinture(fiche: (question: URLSearchParams) => Promise<CharacterSpec>): Planche {
  return {
    atlas: {
      texte: 'the painted texture of somebody: qui=<id, name, homme, femme>, atlas=<pixels>, finis=1',
      exemple: ['qui=Dada', 'qui=Reyes', 'qui=Dada&finis=1'],
      montrer: async question => {
        const debut = performance.now()
        // A missing size, 0 or something that isn't a number gives 512.
        const textureSize = Number(question.get('atlas')) || 512
        const { mesh, spec } = buildCharacter(await fiche(question), { textureSize })
        const { map } = mesh.material as MeshLambertMaterial
        // The finish map travels in the userData of the colour map and may be undefined.
        const finis: Texture | undefined = map!.userData.finishMap
        const image = question.get('finis') ? finis : map!
        // This is reached when finis is asked for and the person has no finish map; the error
        // names the person instead of handing back an empty picture.
        if (!image) throw new Error(`${spec.name} wears nothing that shines`)
        return { image, note: `${spec.name}, built in ${(performance.now() - debut).toFixed(0)} ms` }
      },
    },
  }
}
