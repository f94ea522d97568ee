// A root wall on the looking page, as it stands in a doorway of the cellar.
import type { Planche } from '../../shared/planche-types'
import { installGpuPainter } from '../../world/textures/painter'
import { buildRootWall } from '../rencontres/c4-racines-chair'

export default {
  racines: {
    texte: 'the wall of flesh and roots that only the C4 opens (`largeur`: metres)',
    exemple: 'largeur=2.4',
    async montrer(question, renderer) {
      installGpuPainter(renderer)
      const objet = buildRootWall(Number(question.get('largeur')) || 2.4)
      // the painter fills its canvases once this turn is over
      await Promise.resolve()
      return { objet }
    },
  },
} satisfies Planche
