// Zidozaz Uvere, the Ashfords' manor: all of chapter 4, and the cellar of chapter 6. What did they build over?
//
// Four turns round the Great Hall, each ending at a door that opens back onto it:
//   west    dining hall, conservatory, servants' hall; up to the dormitory for the pass key; the larder
//   east    music room, trophy room, the library where Jo is lost
//   above   Crane's study, Eli's paintings, the infirmary; through the attic to the radio in the observatory
//   north   the chapel, whose door was the first that he saw
import type { MapDocument } from '../../../src/world/types'
import { Chantier } from '../chantier'
import { cave } from './cave'
import { combles } from './combles'
import { etageEst } from './etage-est'
import { etageOuest } from './etage-ouest'
import { aviverLesFlammes } from './flammes'
import { coeurDeLaMaison } from './hall'
import { batir, DEHORS, ETAGES, percerLesFenetres } from './plan'
import { rezEst } from './rez-est'
import { rezOuest } from './rez-ouest'

export function manoir(): MapDocument {
  const lieu = new Chantier('interieur', {
    id: 'int-ashford-manor',
    name: 'Zidozaz Uvere',
    description: 'Le manoir des Ashford, bâti en 1891 sur ce qu’Edmund avait trouvé.',
    building: 'bui-ashford',
    parent: DEHORS,
    size: [52, 34],
    floors: ETAGES,
  })
  const maison = batir(lieu)
  for (const partie of [coeurDeLaMaison, rezOuest, rezEst, etageOuest, etageEst, combles, cave])
    partie(maison)
  aviverLesFlammes(maison)
  percerLesFenetres(maison)
  return lieu.map
}
