// Coats and skirts on the looking page: the same person caught in the middle of several moves.
import { Group } from 'three'
import { clone } from 'three/addons/utils/SkeletonUtils.js'
import type { Planche } from '../../shared/planche-types'
import { buildCharacter } from '../index'
import { applyPose } from '../motion/anim'
import { isMixamo, loadMixamo } from '../motion/mixamo'
import type { CharacterSpec } from '../types'
import { aligner } from './planche-personnes'

/**
 * Each entry is a clip, an "@" and the moment in seconds; an entry without a moment is taken at 0.
 */
const POSES = 'idle@0,mx.walk@0,mx.run@0.25,mx.crouch@0,mx.sneak@0.1,mx.pickup@0.9'

export function habits(fiche: (question: URLSearchParams) => Promise<CharacterSpec>): Planche {
  return {
    pans: {
      texte:
        'coat tails and skirts over moving legs: qui=<name>, manteau or jupe=<length>, coupe=<fit>, ferme=1, poses=<clip@seconds>, tours=<degrees>, a row for each turn',
      exemple: [
        'qui=Dada&vue=grand&hauteur=0&taille=1500x1000',
        'qui=femme&jupe=long&vue=grand&hauteur=0&taille=1500x1000',
      ],
      // The person is built once. Each pose is set on the same bones and then kept by copying the
      // whole figure.
      montrer: async question => {
        const spec = await fiche(question)
        const { coat, bottom } = spec.outfit
        const [manteau, jupe, coupe] = ['manteau', 'jupe', 'coupe'].map(cle => question.get(cle))
        if (manteau) Object.assign(coat, { type: manteau })
        if (jupe) Object.assign(bottom, { type: 'skirt', length: jupe })
        // The fit goes to the skirt when a skirt length is asked for, otherwise to the coat.
        if (coupe) Object.assign(jupe ? bottom : coat, { fit: coupe })
        if (question.get('ferme')) coat.open = false
        const poses = (question.get('poses') || POSES).split(',').map(pose => pose.split('@'))
        // Mixamo clips are loaded here, ahead of the loop that poses the bones, because applyPose
        // is called without waiting for anything.
        for (const [clip] of poses) if (isMixamo(clip)) await loadMixamo(clip)
        const { root, bones } = buildCharacter(spec)
        const etagere = new Group()
        // Row 0 is the lowest, so the list is reversed to read from top to bottom. By default 160
        // stands on the ground and 25 at 2 * 1.95 = 3.9.
        const tours = (question.get('tours') || '25,90,160').split(',').reverse()
        for (const [rang, degres] of tours.entries()) {
          const copies = poses.map(([clip, instant]) => {
            applyPose(bones, clip, Number(instant) || 0)
            // The clone from SkeletonUtils gives the copy bones of its own. With Object3D.clone
            // the copies would stay bound to the first skeleton, and all would end up in the last
            // pose.
            const copie = clone(root)
            copie.rotation.y = (Number(degres) * Math.PI) / 180
            return copie
          })
          etagere.add(aligner(copies, 1.15).translateY(1.95 * rang))
        }
        return { objet: etagere, seul: true }
      },
    },
  }
}
