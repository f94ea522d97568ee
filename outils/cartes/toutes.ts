// Every map that is made in code, by its id; an event's id begins with that of its base.

import type { MapDocument } from '../../src/world/types'
import { texte } from './chantier'
import { clairiere } from './clairiere/base'
import { chute } from './clairiere/chute'
import { ferme } from './ferme'
import { maison } from './maison'
import { manoir } from './manoir'
import { poste, posteDedans } from './poste'

export const CARTES: Readonly<Record<string, () => MapDocument>> = {
  'ext-v3ts4y': clairiere,
  'ext-v3ts4y--the-fall': chute,
  'int-ashford-manor': manoir,
  'ext-essai': ferme,
  'int-essai': maison,
  'ext-essai-poste': poste,
  'int-essai-poste': posteDedans,
}

/** What `app/jeu/worlds/<id>.json` holds. */
export function fichierDe(id: string): string {
  const map = CARTES[id]()
  return texte(map, map.evenement && CARTES[map.evenement.base]())
}
