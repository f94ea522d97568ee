// The skeleton on the looking page: alone, in a translucent body, and through a channel.
import { Group, Mesh, MeshLambertMaterial, SphereGeometry, type Vector3 } from 'three'
import { applyPose } from '../characters/anim'
import type { Character } from '../characters/types'
import type { Genre } from '../shared/planche-types'
import { HoleDamage } from './holes'
import { corpsDe, voilerPeau } from './planche-tirs'
import { canaux } from './planche-trous'
import { buildSkeletonInterior, skeletonCavities } from './skeleton'
import type { InteriorPart, Steps } from './types'

/**
 * Drives the steps in one go, without giving way to the page in between. What they yield is
 * dropped and only the returned value is handed on, so steps that never finish would hang here.
 */
function jusquAuBout<T>(steps: Steps<T>): T {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

/** Ellipsoids where the organs will lie. */
function creux(character: Character): Group {
  const { skull, thorax, belly } = skeletonCavities(character)
  // Position and scale do the shaping: a unit sphere with `radii` as scale reaches exactly that
  // far from `center` along each axis.
  const boule = (center: Vector3, radii: Vector3, color: string) => {
    const mesh = new Mesh(
      new SphereGeometry(1, 16, 12),
      new MeshLambertMaterial({ color, transparent: true, opacity: 0.6, depthWrite: false }),
    )
    mesh.position.copy(center)
    mesh.scale.copy(radii)
    return mesh
  }
  const [gauche, droit] = thorax.lungs
  return new Group().add(
    boule(skull.center, skull.radii, '#e0a0a8'),
    boule(gauche.center, gauche.radii, '#d06050'),
    boule(droit.center, droit.radii, '#d06050'),
    boule(belly.center, belly.radii, '#c0a040'),
  )
}

export const squelette: Genre = {
  texte:
    'the bones of a body: corps, peau=<0 to 1> shows the skin over them, tirs as above cut both, creux=1 shows the cavities, anim=<clip>',
  exemple: [
    'corps=Dada',
    'corps=Dada&peau=0.35',
    'corps=Dada&creux=1',
    'corps=Dada&tirs=thigh.L+c3&peau=1&vers=0.1,0.75,0&distance=0.6',
  ],
  montrer: async question => {
    const character = await corpsDe(question)
    const debut = performance.now()
    // The build hands back a list, of which the first interior is taken; its mesh is relied upon
    // from here on.
    const [os] = jusquAuBout(buildSkeletonInterior(character)) as [InteriorPart]
    const duree = performance.now() - debut
    const objet = new Group().add(character.root, os.mesh!)

    voilerPeau(character, Number(question.get('peau') ?? 0))
    // Both skin and bones are cut by these channels, which are traced before any clip has moved
    // the body.
    const trous = canaux(character, question.get('tirs'))
    // Without shots no damage is set up at all, and the meshes stay as they were built.
    if (trous.length) {
      const damage = new HoleDamage(character, objet)
      // The interior has to be registered before `prepare`, and the holes come last.
      damage.addInterior(os)
      damage.prepare()
      damage.addMany(trous)
    }
    if (question.get('creux')) objet.add(creux(character))
    return {
      objet,
      seul: true,
      // The clip is applied anew for each time asked, and the world matrices are then brought up
      // to date by force; without a clip only the matrices are refreshed.
      temps: t => {
        const clip = question.get('anim')
        if (clip) applyPose(character.bones, clip, t)
        character.root.updateMatrixWorld(true)
      },
      note: `${os.mesh!.userData.triangles} triangles of bone · ${Math.round(duree)} ms`,
    }
  },
}
