// Props on the looking page: any model of the registry, alone or in a row, and the kinds that each family keeps
// in its own `planche-*.ts`.
import { Box3, Group, type Object3D, type WebGLRenderer } from 'three'
import type { Planche } from '../../shared/planche-types'
import { FINAL_MODELS } from '../../world/registre'
import { installGpuPainter } from '../../world/textures/painter'
import '../registres'

/** Metres between two models of a row. */
const ECART = 0.4

const familles = import.meta.glob<{ default: Planche }>('./planche-*.ts')

async function construire(renderer: WebGLRenderer, cle: string, variant: number): Promise<Object3D> {
  if (!(cle in FINAL_MODELS))
    throw new Error(`no model "${cle}", only ${Object.keys(FINAL_MODELS).join(', ')}`)
  installGpuPainter(renderer)
  const fait = FINAL_MODELS[cle]({ variant })
  // the painter fills its canvases once this turn is over
  await Promise.resolve()
  return 'group' in fait ? fait.group : fait
}

/** `cle` or `cle:variant`; a key may hold a state after a colon of its own. */
function lire(texte: string): [cle: string, variant: number] {
  const [, cle, variant = '0'] = /^(.*?)(?::(\d+))?$/.exec(texte)!
  return [cle, Number(variant)]
}

const genres: Planche = {
  modele: {
    texte: 'a model of the registry',
    exemple: 'cle=prop/tonneau&variante=1',
    async montrer(question, renderer) {
      const cle = question.get('cle') ?? 'prop/tonneau'
      return { objet: await construire(renderer, cle, Number(question.get('variante')) || 0), note: cle }
    },
  },
  rangee: {
    texte: 'models side by side',
    exemple: 'cles=prop/tonneau:0,prop/tonneau:1,prop/caisse:2&vue=grand',
    async montrer(question, renderer) {
      const objet = new Group()
      let x = 0
      for (const texte of (question.get('cles') ?? 'prop/tonneau').split(',')) {
        const place = new Group().add(await construire(renderer, ...lire(texte)))
        const { min, max } = new Box3().setFromObject(place)
        place.position.x = x - min.x
        x += max.x - min.x + ECART
        objet.add(place)
      }
      for (const place of objet.children) place.position.x -= (x - ECART) / 2
      return { objet }
    },
  },
}

for (const [fichier, charger] of Object.entries(familles)) {
  try {
    Object.assign(genres, (await charger()).default)
  } catch (erreur) {
    console.warn(`planche : ${fichier} illisible`, erreur)
  }
}

export default genres
