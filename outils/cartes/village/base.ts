// Elk Hollow by grey daylight: chapter 3, and what is left of it while he is in the manor. Chapter 6 is an event of it.
import type { MapDocument } from '../../../src/world/types'
import { Chantier } from '../chantier'
import { allumer, LANTERNE, luire } from '../lueurs'
import { foyers } from './foyers'
import { degager, domaine, ferme, friches, paroisse, place, route, scierie } from './lieux'
import { LUMIERE, VILLAGE } from './noms'
import { AXE, bois, enceinte, GRILLE_DU_DOMAINE, GRILLE_DU_VILLAGE, rues, sols, terrain } from './plan'
import { premiereVisite } from './visite'

/** Where lanterns hang on gateposts, and beside the doors of the Meeting Hall and the manor. */
const SEUILS = [
  { x: AXE, y: GRILLE_DU_VILLAGE.y + 1.5 },
  { x: AXE, y: GRILLE_DU_DOMAINE.y + 1.5 },
  { x: 66, y: 170 },
  { x: 68.8, y: 152 },
  { x: AXE, y: 45.5 },
]

export function village(): MapDocument {
  const lieu = new Chantier('exterieur', {
    id: VILLAGE,
    name: 'Elk Hollow',
    description: 'Vingt maisons derrière une palissade, sous le manoir des Ashford.',
    size: [208, 244],
    waterLevel: -2,
    fog: 'légère',
    meteo: 'pluie',
    meteoForce: 20,
    vent: 40,
    ventDir: 320,
    lumiere: LUMIERE,
  })
  for (const partie of [terrain, sols, rues, enceinte, bois, route, scierie, place, domaine]) partie(lieu)
  const cours = { ...foyers(lieu), ...paroisse(lieu), grange: ferme(lieu) }
  premiereVisite(lieu, cours)
  friches(lieu)
  degager(lieu)
  for (const seuil of SEUILS) luire(lieu, seuil, LANTERNE)
  allumer(lieu, 'lanterne', LANTERNE)
  return lieu.map
}
