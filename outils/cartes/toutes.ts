// Every map that is made in code, by its id; an event's id begins with that of its base.

import type { MapDocument } from '../../src/world/types'
import { texte } from './chantier'
import { clairiere } from './clairiere/base'
import { chute } from './clairiere/chute'
import { debacle } from './clairiere/debacle'
import { federaux } from './clairiere/federaux'
import { ferme } from './ferme'
import { maison } from './maison'
import { manoir } from './manoir'
import { poste, posteDedans } from './poste'
import { bapteme } from './village/bapteme'
import { village } from './village/base'
import { presbytere } from './village/presbytere'
import { salle } from './village/salle'

/**
 * Each entry is the function that makes a map, so nothing is built until one is called.
 * `fichierDe` looks an id up here, builds that map and turns it into text, with its base beside it
 * when it is an event.
 */
export const CARTES: Readonly<Record<string, () => MapDocument>> = {
  'ext-v3ts4y': clairiere,
  'ext-v3ts4y--the-fall': chute,
  'ext-v3ts4y--scientists-on-site': federaux,
  'ext-v3ts4y--camp-overrun': debacle,
  'ext-elk-hollow': village,
  'ext-elk-hollow--the-baptism': bapteme,
  'int-meeting-hall': salle,
  'int-deacons-house': presbytere,
  'int-ashford-manor': manoir,
  'ext-essai': ferme,
  'int-essai': maison,
  'ext-essai-poste': poste,
  'int-essai-poste': posteDedans,
}

/** What `app/jeu/worlds/<id>.json` holds. */
export function fichierDe(id: string): string {
  // An id that is not in the table throws here. The base is built afresh: the baptism has already
  // called `village()` for itself and changed what it got.
  const map = CARTES[id]()
  return texte(map, map.evenement && CARTES[map.evenement.base]())
}
