// The farmhouse of the test farm from inside, to try interiors on: a kitchen, a parlour and a hall, and under the
// roof a landing and two low bedrooms. Straight stairs, a winder by the stove, a ladder to the hatch; doors that
// swing, lead out, are bricked with wallpaper or gone; a partition that the wet brought down.
import type { MapDocument, Point2 } from '../../src/world/types'
import { Chantier } from './chantier'
import { coins, Etage } from './interieur'

/** As the building stands on the farm's map. */
export const MAISON = {
  id: 'bui-essai1',
  kind: 'maison',
  condition: 'habité',
  roof: 'pignon',
  w: 12,
  d: 9,
  rot: 0,
  floors: 2,
  interior: 'int-essai',
}

/**
 * These ids declare the floors, bind an Etage to its storey, and are what the stairs name as
 * toFloor; all of these have to agree.
 */
const BAS = 'f0'
const HAUT = 'f1'

// Outer walls run round (2, 2) to (14, 11): an interior keeps two metres free on every side.
const [OUEST, NORD, EST, SUD] = [2, 2, 14, 11]
/**
 * The north-west corner is added once more at the end, so that the wall drawn along these points
 * closes on (2, 2). Both storeys use this path, which keeps the outer walls one above the other.
 */
const POURTOUR: Point2[] = [...coins([OUEST, NORD, EST, SUD]), [OUEST, NORD]]

/**
 * Builds a new Chantier on each call, lets one function per storey put its things into it, and
 * hands back the map they filled. The size follows from the walls: 14 + 2 by 11 + 2 gives 16 by
 * 13.
 */
export function maison(): MapDocument {
  const lieu = new Chantier('interieur', {
    id: MAISON.interior,
    name: 'Test Farmhouse',
    description: 'Carte d’essai : l’intérieur de la ferme.',
    building: MAISON.id,
    parent: 'ext-essai',
    size: [16, 13],
    floors: [
      { id: BAS, name: 'Rez-de-chaussée', elevation: 0, height: 2.6 },
      { id: HAUT, name: 'Sous le toit', elevation: 2.8, height: 2.2 },
    ],
  })
  rezDeChaussee(lieu)
  sousLeToit(lieu)
  return lieu.map
}

function rezDeChaussee(lieu: Chantier): void {
  // Coordinates stay those of the whole map; the Etage supplies the floor. The three rooms tile
  // the footprint without overlap: 12 × 4, 7 × 5 and 5 × 5 make 108 square metres, the same as 12
  // × 9.
  const ici = new Etage(lieu, BAS)
  ici.piece('Kitchen', [OUEST, NORD, EST, 6], { kind: 'cuisine', floorMat: 'carrelage', light: 'éclairée' })
  ici.piece('Parlor', [OUEST, 6, 9, SUD], { kind: 'salon', floorMat: 'plancher', light: 'pénombre' })
  ici.piece('Hall', [9, 6, EST, SUD], { kind: 'hall', floorMat: 'pierre', light: 'pénombre' })
  ici.mur('mur porteur', POURTOUR, 0.25)
  ici.mur('cloison', [
    [OUEST, 6],
    [EST, 6],
  ])
  ici.mur('cloison', [
    [9, 6],
    [9, SUD],
  ])

  const dehors = 'ext-essai'
  ici.pose('door', 'porte', 10.8, SUD, 0, { name: 'Front Door', width: 1, to: dehors })
  // The key's name must match the item lying on the kitchen table below, or nothing here would fit
  // this lock.
  ici.pose('door', 'porte verrouillée', 7, NORD, 180, { name: 'Back Door', key: 'Barn Key', to: dehors })
  // Inner doors have to sit on a partition: y = 6 for those turned 0, x = 9 for the one turned 90.
  // Moving a wall means moving its openings too.
  ici.pose('door', 'porte', 10.3, 6, 0)
  ici.pose('door', 'double porte', 9, 9.4, 90, { width: 1.5 })
  ici.pose('door', 'arche', 4.6, 6, 0, { width: 1.3 })
  ici.pose('window', 'fenêtre', 9.6, NORD, 0, { width: 1.2 })
  ici.pose('window', 'fenêtre', 12.2, NORD, 0)
  ici.pose('window', 'fenêtre', 5.4, SUD, 0, { width: 1.4 })
  ici.pose('window', 'fenêtre barricadée', OUEST, 6.8, 90, { width: 0.9 })
  ici.pose('window', 'lucarne', EST, 10.4, 90, { width: 0.6 })

  // Taken from its middle, this flight covers x 12.8 to 13.8 and y 6.15 to 9.75. The railing
  // upstairs is drawn round just that rectangle, so the two move together.
  ici.pose('stairs', 'escalier', 13.3, 7.95, 0, { w: 1, d: 3.6, toFloor: HAUT })
  // At the same spot on the floor above lies the Nursery, so this second way up comes out in a
  // bedroom and not on the landing.
  ici.pose('stairs', 'escalier en colimaçon', 4.25, 2.9, 270, { w: 1.4, d: 1.5, toFloor: HAUT })

  ici.pose('furniture', 'table', 7.4, 4.3, 0)
  ici.pose('furniture', 'chaise', 7, 3.55, 175)
  ici.pose('furniture', 'chaise', 7.8, 5.05, 10)
  ici.pose('furniture', 'chaise', 8.7, 4.2, 250)
  ici.pose('furniture', 'évier', 9.6, 2.45, 180)
  ici.pose('furniture', 'plan de travail', 10.8, 2.5, 180)
  ici.pose('furniture', 'poêle', 13.4, 3.3, 270)
  ici.pose('furniture', 'armoire', 12.6, 5.55, 0)
  ici.pose('furniture', 'cheminée', 2.5, 8.9, 90)
  ici.pose('furniture', 'canapé', 6.3, 8.9, 270)
  ici.pose('furniture', 'fauteuil', 4.2, 10.2, 30)
  ici.pose('furniture', 'tapis', 4.6, 8.9, 90)
  ici.pose('furniture', 'piano', 6.8, 6.5, 180)
  ici.pose('furniture', 'bibliothèque', 8, 10.7, 0)
  ici.pose('furniture', 'commode', 8.6, 7.5, 270)
  ici.pose('furniture', 'console', 9.35, 7.2, 90)
  ici.pose('furniture', 'horloge', 11.7, 6.35, 180)

  ici.pose('light', 'ampoule', 7.4, 4.3, 0, { power: 1.5 })
  ici.pose('light', 'lampe', 8.6, 7.5, 0, { power: 1.2 })
  ici.pose('light', 'ampoule', 11, 9, 0, { power: 1 })
  ici.pose('item', 'clé', 7.6, 4.3, 0, { name: 'Barn Key' })
  ici.pose('npc', '', 11.2, 4.2, 200, { name: 'Farmer’s Wife', role: 'fermière', pose: 'debout' })
  ici.pose('note', '', 6, 10.2, 0, { name: 'Salon', description: 'La cheminée tire-t-elle ?' })
  // The start is 0.8 m inside the front door, on the same x of 10.8.
  ici.pose('spawn', '', 10.8, 10.2, 0)
}

function sousLeToit(lieu: Chantier): void {
  const ici = new Etage(lieu, HAUT)
  ici.piece('Landing', [9, NORD, EST, SUD], { kind: 'grenier', floorMat: 'plancher', light: 'noire' })
  ici.piece('Bedroom', [OUEST, 6.5, 9, SUD], { kind: 'chambre', floorMat: 'tapis', light: 'pénombre' })
  ici.piece('Nursery', [OUEST, NORD, 9, 6.5], { kind: 'chambre', floorMat: 'plancher', light: 'pénombre' })
  ici.mur('mur porteur', POURTOUR, 0.25)
  ici.mur('cloison', [
    [9, 3.4],
    [9, SUD],
  ])
  // This piece shares the point (9, 3.4) with the standing partition, so together they run the
  // whole depth from 2 to 11 with no gap in the line.
  ici.mur('mur effondré', [
    [9, NORD],
    [9, 3.4],
  ])
  ici.mur('cloison', [
    [OUEST, 6.5],
    [9, 6.5],
  ])
  // It guards the west and south sides of the stairwell and leaves the north end open, where one
  // steps off.
  ici.mur('grillage', [
    [12.72, 6.2],
    [12.72, 9.83],
    [EST, 9.83],
  ])

  ici.pose('door', 'porte', 9, 9, 90)
  ici.pose('door', 'porte', 9, 4.6, 90, { sens: 'inverse' })
  ici.pose('door', 'porte secrète', 5.6, 6.5, 0, { width: 0.8 })
  ici.pose('window', 'vitre brisée', EST, 4.4, 90)
  ici.pose('window', 'fenêtre', 5.2, SUD, 0)
  ici.pose('window', 'fenêtre', OUEST, 4.6, 90)
  // Unlike the two flights below it has no toFloor, since no third storey is declared.
  ici.pose('stairs', 'échelle', 10.2, 2.6, 0, { w: 0.6, d: 0.7 })

  ici.pose('furniture', 'lit', 3.2, 8.4, 270)
  ici.pose('furniture', 'commode', 7.4, 10.6, 0)
  ici.pose('furniture', 'armoire', 7.6, 6.95, 180)
  ici.pose('furniture', 'lit', 7.2, 3.2, 0)
  ici.pose('furniture', 'coffre', 2.5, 5.9, 90)
  ici.pose('furniture', 'caisses', 12.9, 2.6, 180)
  ici.pose('furniture', 'coffre', 10, 10.6, 0)

  ici.pose('light', 'ampoule', 11, 5.4, 0, { power: 0.8 })
  ici.pose('light', 'bougie', 7.4, 10.6, 0, { color: '#ffb060', power: 1 })
  // This kind shows no bulb, so it can hang in mid-air: 0.9 m in from the west window, at the same
  // y of 4.6.
  ici.pose('light', 'lune par la fenêtre', 2.9, 4.6, 0, { color: '#9fb4e0', power: 1 })
  ici.pose('monster', 'rôdeur', 10.8, 8.4, 0, { name: 'Attic', radius: 0 })
  ici.pose('trigger', 'son', 11, 7, 0, { w: 2, d: 1 })
  // A zone is an outline and has no single x and y, so it goes through the Chantier directly and
  // must name its floor itself.
  lieu.pose('zone', { kind: 'danger', floor: HAUT, pts: coins([9.4, 2.4, 12.4, 5.4]) })
}
