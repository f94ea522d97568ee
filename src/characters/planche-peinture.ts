// The painted atlas on the looking page: as a picture, and on a body without hair or hat.
import { Group, MeshLambertMaterial, Skeleton, SkinnedMesh, Vector3 } from 'three'
import type { Planche } from '../shared/planche-types'
import { applyPose } from './anim'
import { essaiCorps } from './essai-corps'
import { finishMaterial, paintFinishAtlas } from './finish'
import { isMixamo, loadMixamo } from './mixamo'
import { paintAtlas } from './paint'
import { BONES, buildSkeleton } from './rig'
import type { CharacterSpec } from './types'

/**
 * Builds the body and paints both atlases. The time returned covers the painting alone, as the
 * clock starts after the geometry is built.
 */
function habiller(spec: CharacterSpec, question: URLSearchParams) {
  const taille = Number(question.get('atlas')) || 512
  const corps = essaiCorps(spec, taille)
  const geometry = corps.gb.build()
  const { atlas, garments } = corps
  const debut = performance.now()
  // No hat or helmet is built here, so there are no extra paint jobs. Only a hazmat top carries a
  // badge: its own number, or 721 if it has none.
  const entrees = {
    atlas,
    body: corps,
    extras: [],
    mats: garments.mats,
    spec,
    badge: spec.outfit.top.style === 'hazmat' ? spec.outfit.top.number || '721' : '',
    geometry,
  }
  const carte = paintAtlas(entrees)
  const finis = paintFinishAtlas(entrees)
  return { corps, geometry, carte, finis, duree: performance.now() - debut }
}

export function peinture(fiche: (question: URLSearchParams) => Promise<CharacterSpec>): Planche {
  return {
    atlas: {
      texte: 'the painted texture of somebody: qui=<id, name, homme, femme>, finis=1',
      exemple: ['qui=Dada', 'qui=Reyes', 'qui=Dada&finis=1'],
      montrer: async question => {
        const { carte, finis, duree } = habiller(await fiche(question), question)
        // Any text after `finis=` selects the finish atlas, even `0`. If there is no finish atlas,
        // the picture is an empty canvas.
        const image = question.get('finis') ? finis : carte
        return { image: image?.image ?? document.createElement('canvas'), note: `${duree.toFixed(1)} ms` }
      },
    },
    peint: {
      texte:
        'painted bodies without hair and hats: qui=<ids, names, homme, femme>, ecart=<metres>, nu=1, pose=<clip>',
      exemple: ['qui=Dada', 'qui=Reyes&vue=jeu', 'qui=Dada,Reyes,Dawson,Pike&ecart=0.4&zoom=4&visee=0.93'],
      montrer: async question => {
        const noms = (question.get('qui') || 'Dada').split(',')
        const ecart = Number(question.get('ecart')) || 1
        const pose = question.get('pose') ?? 'rest'
        // The clip has to be loaded before `poser`, which applies it without waiting.
        if (isMixamo(pose)) await loadMixamo(pose)
        const groupe = new Group()
        let duree = 0
        for (const [i, nom] of noms.entries()) {
          const spec = await fiche(new URLSearchParams({ qui: nom }))
          // Undressing comes before `poser`, because the body is built and painted from the outfit
          // in the sheet.
          if (question.get('nu')) deshabiller(spec)
          const debout = poser(spec, question, pose)
          // The row is centred on zero: four people at 0.4 stand at -0.6, -0.2, 0.2 and 0.6.
          debout.mesh.position.x = (i - (noms.length - 1) / 2) * ecart
          groupe.add(debout.mesh)
          duree += debout.duree
        }
        return { objet: groupe, seul: true, note: `painted in ${duree.toFixed(0)} ms` }
      },
    },
  }
}

/**
 * Writes into the sheet it is given, so the caller needs one that nobody else still uses.
 */
function deshabiller({ outfit }: CharacterSpec): void {
  const { top, jacket, coat, bottom, shoes, gloves, belt } = outfit
  top.style = 'none'
  jacket.type = 'none'
  coat.type = 'none'
  bottom.type = 'none'
  shoes.type = 'barefoot'
  gloves.type = 'none'
  belt.enabled = false
}

function poser(spec: CharacterSpec, question: URLSearchParams, pose: string) {
  const { corps, geometry, carte, finis, duree } = habiller(spec, question)
  const { rig, parts } = corps
  // These joints come from the built parts, so they can be set only once `habiller` has run.
  // Without breast anchors the joint lies at the origin.
  for (const side of ['L', 'R'] as const) {
    rig.J[`fingers_${side}`] = parts[`hand_${side}`].fingerJoint!
    rig.J[`breast_${side}`] = parts.torso.breastAnchors?.[side] ?? new Vector3()
  }
  // Any other joint that a bone names and the rig lacks gets a point in the head; `??=` leaves the
  // existing ones alone. After this each named joint has a place for `buildSkeleton`.
  for (const { joint } of BONES) if (joint) rig.J[joint] ??= parts.head.center(0.6)
  const { bones, byName } = buildSkeleton(rig)
  const material = finis ? finishMaterial(carte, finis) : new MeshLambertMaterial({ map: carte })
  const mesh = new SkinnedMesh(geometry, material)
  // A pose can carry limbs outside the bounds of the resting body, and culling by those would make
  // the mesh vanish at the picture's edge.
  mesh.frustumCulled = false
  mesh.add(bones[0])
  // `Skeleton` takes its inverse matrices from the bones' world matrices, so these must be current
  // and still at rest. Posing before the bind would make the posed bones count as the rest
  // position.
  mesh.updateMatrixWorld(true)
  mesh.bind(new Skeleton(bones))
  applyPose(byName, pose, Number(question.get('instant')) || 0)
  return { mesh, duree }
}
