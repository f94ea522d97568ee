// People and their parts on the looking page.
import { MeshLambertMaterial, Skeleton, SkinnedMesh } from 'three'
import { canvas2d } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { applyPose } from '../motion/anim'
import { isMixamo, loadMixamo } from '../motion/mixamo'
import { atlasTexture } from '../paint/brush'
import type { BuiltBody, Garments } from '../types'
import { essaiCorps, essaiOs } from './essai-corps'
import { chapeaux } from './planche-chapeaux'
import { cheveux } from './planche-cheveux'
import { habits } from './planche-habits'
import { masques } from './planche-masques'
import { monstres } from './planche-monstre'
import { peinture } from './planche-peinture'
import { fiche, personnes } from './planche-personnes'

/** Bends where bodies tear: degrees about x, y and z. */
const PLIS: Record<string, [number, number, number]> = {
  'upperarm.L': [-20, 0, 25],
  'forearm.L': [-100, 0, 0],
  'hand.L': [0, 0, 40],
  'upperarm.R': [-80, 0, -10],
  'forearm.R': [-60, 0, 0],
  'hand.R': [-40, 0, 0],
  'fingers.R': [0, 0, -50],
  'thigh.L': [-80, 0, 0],
  'shin.L': [95, 0, 0],
  'thigh.R': [20, 0, -12],
  'shin.R': [30, 0, 0],
  'foot.R': [25, 0, 0],
  spine: [18, 20, 0],
  head: [20, 30, 8],
}

/** Every band of the atlas in the flat colour of what lies outermost there. */
function aplats({ paint }: BuiltBody, { mats }: Garments, taille: number): HTMLCanvasElement {
  // The canvas has to be as large as the atlas, because the regions are given in its texels.
  const { canvas, ctx } = canvas2d(taille, taille)
  for (const info of Object.values(paint)) {
    const { x, y, w, pad } = info.region
    for (const bande of info.bands) {
      // The first name in a band's stack is the one on the outside; those under it don't show.
      ctx.fillStyle = mats[bande.stack[0]].color
      // Bands count their rows from the top of their region: rows 0 to 10 of a region at y = 64
      // fill 64 to 74. The padding at the right is painted along, so that sampling just past the
      // edge meets the same colour.
      ctx.fillRect(x, y + bande.y0, w + pad, bande.y1 - bande.y0)
    }
  }
  return canvas
}

/**
 * Where two of these share a key, the later one wins.
 */
export default {
  ...personnes,
  ...peinture(fiche),
  ...chapeaux(fiche),
  ...cheveux(fiche),
  ...habits(fiche),
  ...masques(fiche),
  ...monstres,
  corps: {
    texte:
      'a body without hair, in flat colours: qui=<id, name, homme, femme>, habits=1, pose=<clip> or plis',
    exemple: [
      'qui=Dada',
      'qui=Reyes',
      'qui=Dada&pose=plis',
      'qui=Dada&pose=walk&vue=bande',
      'qui=Dada&habits=1',
    ],
    montrer: async question => {
      const spec = await fiche(question)
      // Any text counts as yes, even habits=0. The undressing must come before `essaiCorps`, which
      // works out the garments from this outfit.
      if (!question.get('habits')) {
        const { top, jacket, coat, bottom, shoes, gloves, belt } = spec.outfit
        top.style = 'none'
        jacket.type = 'none'
        coat.type = 'none'
        bottom.type = 'none'
        shoes.type = 'barefoot'
        gloves.type = 'none'
        belt.enabled = false
      }
      const debut = performance.now()
      const body = essaiCorps(spec)
      const duree = performance.now() - debut
      const { atlas, garments, gb } = body

      const material = new MeshLambertMaterial()
      const vue = question.get('couleur')
      // couleur=pieces goes before habits and shows the colours that the builder stored with the
      // vertices. Without either, the whole body takes the skin's colour.
      if (vue === 'pieces') material.vertexColors = true
      else if (question.get('habits')) {
        material.map = atlasTexture(aplats(body, garments, atlas.size), 'aplats')
      } else material.color.set(spec.body.skin)

      const { bones, byName } = essaiOs(body)
      const mesh = new SkinnedMesh(gb.build(), material)
      mesh.castShadow = true
      mesh.receiveShadow = true
      // The bounds aren't worked out again as the bones move, so culling by them could make the
      // body vanish while a limb is still in view.
      mesh.frustumCulled = false
      mesh.add(bones[0])
      // A new Skeleton takes its inverse matrices from where the bones are in the world at that
      // moment. The bones must therefore hang on the mesh, be up to date and still be at rest;
      // binding after a pose would make that pose the undeformed one.
      mesh.updateMatrixWorld(true)
      mesh.bind(new Skeleton(bones))

      const pose = question.get('pose') ?? 'rest'
      if (isMixamo(pose)) await loadMixamo(pose)
      const poser = (t: number) => {
        // The folds start from the rest pose, and the loop then replaces the rotation of each bone
        // listed in PLIS. It is a fixed pose and takes no notice of `t`.
        applyPose(byName, pose === 'plis' ? 'rest' : pose, t)
        if (pose !== 'plis') return
        for (const [os, angles] of Object.entries(PLIS)) {
          // Three.js wants radians: -80 degrees become about -1.4.
          const [x, y, z] = angles.map(a => (a * Math.PI) / 180)
          byName[os].rotation.set(x, y, z)
        }
      }
      poser(Number(question.get('instant')) || 0)
      // Three indices make one triangle.
      const triangles = gb.idx.length / 3
      return {
        objet: mesh,
        seul: true,
        temps: pose === 'plis' || pose === 'rest' ? undefined : poser,
        note: `${spec.name}: ${triangles} triangles, body built in ${duree.toFixed(1)} ms`,
      }
    },
  },
} satisfies Planche
