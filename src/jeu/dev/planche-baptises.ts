// The baptised on the looking page, as they go for Dada.
import { Group } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { loadMixamoAll } from '../../characters/motion/mixamo'
import { essaiItem } from '../../creatures/dev/essai-gens'
import type { Planche } from '../../shared/planche-types'
import { MACHETE_SWINGS } from '../rencontres/baptises-gestes'
import { essaiGens } from './essai-gens'

export default {
  baptises: {
    texte:
      'a cultist against Dada: arme=machette|fusil, a=<metres>, coup=0|1 to start with that swing, mort=1 over a dead Dada',
    exemple: ['vue=bande&a=4&temps=0,0.3,0.6,0.9', 'vue=bande&coup=1', 'arme=fusil&a=4&vue=bande'],
    montrer: async question => {
      const [{ jeu, dada, vivre }] = await Promise.all([essaiGens(), loadMixamoAll()])
      const arme = question.get('arme') ?? 'machette'
      // The cultist stands on Dada's -x side: `a=4` puts him at x = 46, and without `a` he is 1.4
      // away.
      const o = essaiItem('planche', 50 - Number(question.get('a') ?? 1.4), 50, { arme, rot: 90 })
      await jeu.baptises.spawn({ o, mons: [], up: true })
      const [m] = jeu.baptises.list
      jeu.baptises.alarm(m)
      jeu.P.life.dead = question.has('mort')
      const coup = question.get('coup')
      // The parameter is still a string here, so `coup=0` counts as given and picks the first
      // swing.
      if (coup) Object.assign(m, { drawT: null, swing: 0, cut: MACHETE_SWINGS[Number(coup)] })
      const { root, bones } = jeu.P.dada
      // A yaw of zero faces +z, so this quarter turn makes him face -x, towards the cultist.
      root.rotation.y = -Math.PI / 2
      applyPose(bones, 'idle', 0)
      const objet = new Group().add(jeu.W.group, root)
      // The page looks at its origin; the map has its corner there.
      objet.position.sub(dada)
      objet.updateMatrixWorld()
      let maintenant = 0
      const temps = (secondes: number) => {
        // The simulation reckons in the map's coordinates, so the group goes back to the origin
        // while time passes and is shifted again afterwards.
        objet.position.set(0, 0, 0)
        objet.updateMatrixWorld()
        // `secondes` counts from the start and only the difference is lived: after 0.3, asking for
        // 0.6 runs 0.3 more. Times must therefore come in rising order.
        maintenant += vivre(secondes - maintenant)
        objet.position.sub(dada)
      }
      return { objet, seul: true, temps }
    },
  },
} satisfies Planche
