// What a frame asks of the graphics card and of the script where each chapter begins, with the default look.
import type { Banc, Mesure } from '../../shared/banc'
import { imageEtRenduNu } from './lieux.bench'
import { charge, Visite } from './visite-banc'

/** Draws of a frame at each start, before the forests were culled. */
const TRACES = [609, 1042, 1262, 549, 1119, 1354]

export default {
  ou: 'page',
  async mesurer() {
    const mesures: Mesure[] = []
    for (const [i, traces] of TRACES.entries()) {
      const visite = await Visite.ouvrir(`chapitre=${i + 1}`)
      await visite.seCalmer()
      const siennes = [...charge(visite, traces), ...imageEtRenduNu(visite)]
      mesures.push(...siennes.map(mesure => ({ ...mesure, nom: `chapter ${i + 1}: ${mesure.nom}` })))
      visite.fermer()
    }
    return mesures
  },
} satisfies Banc
