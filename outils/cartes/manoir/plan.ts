// The manor's storeys, rooms, doors and stairs. Inner walls fall between the bays of the facades, and the breach,
// the dome and the conservatory lie where one sees them from the village.
import { polygonEdgeDistance, toBuildingLocal } from '../../../src/world/geo'
import type { MapItem, Point2 } from '../../../src/world/types'
import type { Chantier } from '../chantier'
import { Etage, octogone } from '../interieur'
import * as N from './noms'

export const DEHORS = 'ext-elk-hollow'
/**
 * From the bottom up, because `batir` unpacks them by position. Each height ends just under the
 * next elevation: 0 + 5.16 leaves 0.04 m below 5.2. The Great Hall's own 9.5 is 5.2 + 4.3, so its
 * ceiling is level with that of the storey above.
 */
export const ETAGES = [
  { id: 'b1', name: 'Cave', elevation: -5, height: 4.8 },
  { id: 'f0', name: 'Rez-de-chaussée', elevation: 0, height: 5.16 },
  { id: 'f1', name: 'Étage', elevation: 5.2, height: 4.3 },
  { id: 'f2', name: 'Grenier', elevation: 9.6, height: 3.5 },
  { id: 'f3', name: 'Coupole', elevation: 13.2, height: 3.3 },
]

const MUR = 0.24
/**
 * y grows southward. The shell is 48 by 30 m, which leaves 2 m on each side of the 52 by 34 map
 * set in `index.ts`.
 */
const [OUEST, NORD, EST, SUD] = [2, 2, 50, 32]
const BAIES = { facade: 14, pignon: 8, largeur: 1.25 }
/** The front pavilion has windows of its own. */
const PAVILLON = 6.4

const DOUBLE = { kind: 'double porte', width: 2 }
const ARCHE = { kind: 'arche', width: 1.6 }
/**
 * `key` is the name of the object that opens the door, by the same constant of `noms.ts` that the
 * object carries; the chapel joins two of them with a plus.
 */
const fermee = (name: string, key: string) => ({ name, key })
/** No room has a ceiling lamp: see `flammes.ts`. */
const noire = (kind: string) => ({ kind, light: 'noire' })

/**
 * Derived from what `batir` returns, so a room added or renamed there reaches the other files'
 * types without a second list.
 */
export type Manoir = ReturnType<typeof batir>

/**
 * Rooms and doors first, storey by storey, then walls, then stairs. A flight needs the storey it
 * climbs to, so none is laid inside the four functions below.
 */
export function batir(lieu: Chantier) {
  const [b1, f0, f1, f2, f3] = ETAGES.map(({ id }) => new Etage(lieu, id, MUR))
  const bas = rezDeChaussee(f0)
  const haut = etage(f1)
  const toit = combles(f2, f3)
  const cave = sousSol(b1)
  for (const niveau of [b1, f0, f2, f3]) niveau.murer()
  // The gallery's outline runs round the open well, and walls raised on it would shut the hall off
  // from the floor above. The hall's plain rectangle takes its place here, and the well gets
  // railings instead.
  f1.murer([bas.hall, ...f1.pieces.filter(piece => piece !== haut.galerie)])

  // Foot, head, width, and the storey reached, in metres of the lower room. The head has to come
  // out on a floor: here at x 14.1, y 10.8, in the upper Cellar Stairs, 2.2 m short of their south
  // wall.
  cave.pied.escalier([1.6, 2.2], [1.6, 8.8], 2.8, f0)
  bas.hall.escalier([7, 10.5], [7, 3], 3, f1)
  bas.service.escalier([1, 9], [1, 2], 1.6, f1)
  bas.bibliotheque.escalier([6, 8.7], [6, 1.7], 1.6, f1)
  haut.montee.escalier([1.6, 9], [1.6, 3.6], 2.2, f2)
  toit.tour.escalier([3.8, 6.5], [3.8, 1.9], 1.6, f3)
  // biome-ignore format: a balustrade a line
  const rambardes: [Etage, ...Point2[]][] = [
    [f1, [21.6, 31.8], [21.6, 16], [24.45, 16]],
    [f1, [30.4, 31.8], [30.4, 16], [27.55, 16]],
    [f1, [17.6, 4], [17.6, 11.1], [15.9, 11.1]],
    [f1, [48.1, 7.7], [48.1, 14.8], [49.8, 14.8]],
    [f2, [12.9, 5.6], [12.9, 11.1], [15.3, 11.1], [15.3, 5.6]],
  ]
  // The rails leave the head of each flight open. The hall's is 3 m wide round x 26, so its two
  // rails stop at 24.45 and 27.55. The service flight arrives at y 4, and its rail runs along the
  // side and across the low end at y 11.1. These are map metres: move a flight and its rail must
  // be moved by hand.
  for (const [niveau, ...pts] of rambardes) niveau.mur('grillage', pts, 0.12)
  return { bas, haut, toit, cave }
}

/**
 * Corners are in map metres, but a door is given by a side and a distance along it, from the west
 * on N and S, from the north on O and E. It is declared on one of its two rooms: the hall's ('O',
 * 15) falls at y 28, and is the Dining Hall's door as well.
 */
function rezDeChaussee(f0: Etage) {
  const p = {
    hall: f0.piece('Great Hall', [19, 13, 33, SUD], { ...noire('hall'), height: 9.5 }),
    rotonde: f0.piece('Rotunda', octogone([20.5, NORD, 31.5, 13], 3.2), noire('salon')),
    salleAManger: f0.piece('Dining Hall', [9, 21, 19, SUD], noire('salon')),
    serre: f0.piece('Conservatory', [OUEST, 21, 9, SUD], noire('autre')),
    communs: f0.piece("Servants' Hall", [OUEST, 15.6, 12.5, 21], noire('autre')),
    office: f0.piece("Butler's Pantry", [12.5, 15.6, 19, 21], noire('débarras')),
    couloirOuest: f0.piece('Service Corridor', [OUEST, 13, 19, 15.6], noire('couloir')),
    souillarde: f0.piece('Scullery', [7, 9.5, 12.5, 13], noire('cuisine')),
    cuisine: f0.piece('Kitchen', [OUEST, NORD, 12.5, 9.5], noire('cuisine')),
    gardeManger: f0.piece('Larder', [OUEST, 9.5, 7, 13], noire('cuisine')),
    descente: f0.piece('Cellar Stairs', [12.5, NORD, 15.7, 13], noire('chapelle')),
    service: f0.piece('Service Stairwell', [15.7, NORD, 20.5, 13], noire('couloir')),
    musique: f0.piece('Music Room', [33, 24.6, 43, SUD], noire('salon')),
    salon: f0.piece('Drawing Room', [43, 24.6, EST, SUD], noire('salon')),
    couloirEst: f0.piece('East Corridor', [33, 22, EST, 24.6], noire('couloir')),
    trophees: f0.piece('Trophy Room', [33, 13, 43, 22], noire('salon')),
    bibliotheque: f0.piece('Library', [43, 6, EST, 22], noire('bureau')),
    chapelle: f0.piece('Chapel of the Star', [31.5, NORD, 43, 13], noire('chapelle')),
    sacristie: f0.piece('Vestry', [43, NORD, EST, 6], noire('chapelle')),
  }
  // Shared by the front door and the conservatory's, so that neither lets anyone out before the
  // scene at the altar.
  const sortie = { to: DEHORS, fin: 4, si: N.ATTAQUE }
  p.hall.porte('S', 7, { ...DOUBLE, width: 2.6, name: 'Manor Front Door', ...sortie })
  p.serre.porte('O', 5.4, { name: 'Porte de la serre', ...sortie })
  p.hall.porte('O', 15, DOUBLE)
  p.hall.porte('E', 15, DOUBLE)
  p.hall.porte('N', 7, { ...ARCHE, width: 2.6 })
  p.hall.porte('O', 1.3, fermee('Porte de service', N.PASSE))
  p.hall.porte('E', 5, fermee('Porte au cerf', N.CERF))
  p.rotonde.porte('O', 5.5, fermee('Porte de service', N.PASSE))
  p.rotonde.porte('E', 5.5, { ...DOUBLE, ...fermee('Porte de la chapelle', `${N.CERF} + ${N.BICHE}`) })
  p.salleAManger.porte('O', 8, DOUBLE)
  p.salleAManger.porte('N', 6.8, fermee('Porte de l’office', N.PASSE))
  // From the ground floor, the one way into the servants' rooms that needs no pass: it falls at x
  // 5.5, on the conservatory. A lock here would put the pass, which is upstairs by the service
  // stairs, behind itself.
  p.communs.porte('S', 3.5)
  p.communs.porte('N', 8.5)
  p.office.porte('N', 3.3)
  p.souillarde.porte('S', 2.7)
  p.souillarde.porte('N', 2.7, ARCHE)
  p.gardeManger.porte('N', 2.5, fermee('Porte du garde-manger', N.PASSE))
  // The cellar has no other way down, so this key alone keeps chapter 4 out of it, as the tests
  // expect.
  p.descente.porte('S', 1.6, { kind: 'porte blindée', ...fermee('Porte de la cave', N.CLE_DE_LA_CAVE) })
  p.service.porte('S', 1.8)
  p.musique.porte('E', 3.4, DOUBLE)
  p.salon.porte('N', 3.5)
  // The east side is a loop: music room, drawing room, corridor, then this room, which opens on
  // the library and, with the Stag Medallion, back into the hall.
  p.trophees.porte('S', 5, fermee('Salle des trophées', N.CLE_DES_TROPHEES))
  p.trophees.porte('E', 6.5, { width: 1.4 })
  p.chapelle.porte('E', 2)
  return p
}

function etage(f1: Etage) {
  // biome-ignore format: round three sides of the hall
  const fer: Point2[] = [[19, 13], [33, 13], [33, SUD], [30.4, SUD], [30.4, 16], [21.6, 16], [21.6, SUD], [19, SUD]]
  const p = {
    galerie: f1.piece('Gallery', fer, noire('salon')),
    chambre: f1.piece('Master Bedroom', [20.5, NORD, 29.4, 13], noire('chambre')),
    boudoir: f1.piece("Margaret's Boudoir", [29.4, NORD, 33, 13], noire('chambre')),
    enfants: f1.piece('Nursery', [9, 24.5, 19, SUD], noire('chambre')),
    lingerie: f1.piece('Linen Room', [9, 21, 13, 24.5], noire('débarras')),
    service: f1.piece('Service Stairwell', [15.7, NORD, 20.5, 13], noire('couloir')),
    couloirOuest: f1.piece('West Landing', [OUEST, 13, 19, 15.6], noire('couloir')),
    dortoir: f1.piece('Dormitory of the Faithful', [OUEST, NORD, 12.5, 13], noire('chambre')),
    gouvernante: f1.piece("Housekeeper's Room", [OUEST, 15.6, 9, 21], noire('chambre')),
    bain: f1.piece('Bathroom', [9, 15.6, 13, 21], noire('salle de bain')),
    amis: f1.piece('Guest Room', [13, 15.6, 19, 24.5], noire('chambre')),
    montee: f1.piece('Attic Stairs', [12.5, NORD, 15.7, 13], noire('grenier')),
    bureau: f1.piece("Crane's Study", [43, NORD, EST, 15.6], noire('bureau')),
    visions: f1.piece('Hall of Visions', [33, NORD, 43, 15.6], noire('salon')),
    couloirEst: f1.piece('East Landing', [33, 15.6, EST, 18.2], noire('couloir')),
    infirmerie: f1.piece('Infirmary', [33, 18.2, 43, 25], noire('laboratoire')),
    atelier: f1.piece('Mask Workshop', [33, 25, 43, SUD], noire('couloir')),
    silence: f1.piece('Quiet Room', [43, 25, EST, SUD], noire('couloir')),
    cellule: f1.piece("Crane's Bedroom", [43, 18.2, EST, 25], noire('chambre')),
  }
  p.galerie.porte('N', 7, DOUBLE)
  p.galerie.porte('O', 1.3, fermee('Porte de service', N.PASSE))
  p.galerie.porte('O', 15)
  // Without this key the east wing is entered by the library stairs, which come up in Crane's
  // Study.
  p.galerie.porte('E', 3.9, fermee('Aile de M. Crane', N.CLE_DE_L_OBSERVATOIRE))
  p.chambre.porte('E', 3)
  p.enfants.porte('N', 2)
  p.service.porte('S', 1.8)
  p.montee.porte('S', 1.6, fermee('Porte du grenier', N.CLE_DU_GRENIER))
  p.dortoir.porte('S', 8.5)
  p.gouvernante.porte('N', 3.5)
  p.bain.porte('N', 2)
  p.amis.porte('N', 1.6)
  p.visions.porte('E', 2.8)
  p.visions.porte('S', 5, DOUBLE)
  // A ring starts here: landing, infirmary, workshop, Quiet Room, Crane's Bedroom, and back to the
  // landing.
  p.infirmerie.porte('N', 2)
  p.infirmerie.porte('S', 8.2)
  p.silence.porte('O', 3.5, { kind: 'porte blindée' })
  p.cellule.porte('S', 2, { kind: 'porte blindée' })
  p.cellule.porte('N', 3.5)
  return p
}

/** The mansard leans in by 1.6 m. */
function combles(f2: Etage, f3: Etage) {
  // Two storeys in one object, since the dome belongs with the attic that leads to it. The stairs,
  // their landing and the observatory door line up on x 44.3: 40.5 + 3.8 for the flight, 40.1 +
  // 4.2 for the door.
  const p = {
    grenier: f2.piece('West Attic', [3.6, 3.6, 20.5, 13], noire('grenier')),
    mansarde: f2.piece("Maids' Garret", [3.6, 13, 12.5, 19], noire('grenier')),
    soupente: f2.piece('Lumber Attic', [20.5, 3.6, 31, 13], noire('grenier')),
    breche: f2.piece('Breached Attic', [31, 3.6, 40.5, 20.4], noire('grenier')),
    tour: f2.piece('Observatory Stair', [40.5, 11.7, 46, 20.4], noire('grenier')),
    palier: f3.piece('Observatory Stair', [43.3, 11.7, 45.3, 18.4], noire('grenier')),
    observatoire: f3.piece('Observatory', octogone([40.1, 3.3, 48.5, 11.7], 2.4), noire('bureau')),
  }
  p.mansarde.porte('N', 3)
  p.soupente.porte('O', 7.5)
  p.soupente.porte('E', 2, ARCHE)
  p.tour.porte('O', 7.5)
  p.observatoire.porte('S', 4.2, fermee('Porte de l’observatoire', N.CLE_DE_L_OBSERVATOIRE))
  const lucarne = { kind: 'lucarne', width: 0.9 }
  // Dormers are placed by hand, as `percerLesFenetres` goes through `bas` and `haut` alone.
  for (const a of [1.1, 6.4, 15.2]) p.grenier.fenetre('N', a, lucarne)
  for (const a of [2, 5.5]) p.soupente.fenetre('N', a, lucarne)
  p.mansarde.fenetre('O', 4, lucarne)
  return p
}

/**
 * `cellules` is an array where the other entries are single rooms: a loop over `cave` must allow
 * for it.
 */
function sousSol(b1: Etage) {
  const dallee = { ...noire('cave'), floorMat: 'pierre' }
  const battue = { ...noire('cave'), floorMat: 'terre battue' }
  const p = {
    pied: b1.piece('Cellar Stairs', [12.5, NORD, 15.7, 13], dallee),
    vins: b1.piece('Wine Cellar', [OUEST, NORD, 12.5, 13], dallee),
    ossuaire: b1.piece('Ossuary', [OUEST, 13, 12.5, 22], battue),
    baptistere: b1.piece('Baptistery', [12.5, 13, 26, 26.5], dallee),
    vestiaire: b1.piece('Robing Room', [26, 19, 30, 26.5], dallee),
    geole: b1.piece('Cell Passage', [17, 26.5, 37, 29], dallee),
    cellules: [19, 23.5, 28, 32.5].map(x => b1.piece('Cell', [x, 29, x + 4.5, 33], battue)),
    chaufferie: b1.piece('Boiler Room', [30, 19, 43, 26.5], dallee),
    soute: b1.piece('Coal Store', [43, 19, 49, 26.5], battue),
    coeur: b1.piece('Heart Chamber', [26, NORD, 43, 19], battue),
  }
  // The arch spans 0.45 to 1.85, just short of the foot of the stairs at 2.2.
  p.pied.porte('O', 1.15, { ...ARCHE, width: 1.4 })
  p.vins.porte('S', 2.2)
  p.baptistere.porte('O', 6.75, { ...ARCHE, width: 2 })
  p.baptistere.porte('E', 10)
  p.baptistere.porte('S', 6.75, { kind: 'porte blindée' })
  // Each cell is 4.5 m wide, so 2.25 is the middle of its front. The two in the middle share one
  // key; the first and the last spread an empty object, and so have no lock.
  for (const [i, cellule] of p.cellules.entries()) {
    const serrure = i === 1 || i === 2 ? fermee('Grille de la cellule', N.CLE_DES_CELLULES) : {}
    cellule.porte('N', 2.25, { kind: 'grille', width: 1.4, ...serrure })
  }
  p.chaufferie.porte('S', 4.5, { kind: 'porte blindée' })
  p.chaufferie.porte('E', 5.5, ARCHE)
  // The Heart Chamber's one door. A second would open a way round the C4, and to the rounds that
  // the tests want kept behind it.
  p.chaufferie.porte('N', 4.5, { width: 2.4, ...fermee('Root Wall', N.C4) })
  return p
}

/** Last of all: a window in each bay that no door, stair or furniture takes. The sect has boarded up some rooms. */
export function percerLesFenetres({ bas, haut }: Manoir): void {
  const condamnees = [haut.silence, haut.dortoir, bas.chapelle, bas.descente]
  for (const piece of [...Object.values(bas), ...Object.values(haut)]) {
    const { etage, pts } = piece
    // Read afresh for each room, with the doors, stairs and furniture laid so far: a piece placed
    // after this call could end up before a window. The windows added meanwhile don't count, as
    // `gene` passes over them.
    const ici = etage.lieu.map.items.filter(({ floor }) => floor === etage.id)
    const kind = condamnees.includes(piece) ? 'fenêtre barricadée' : 'fenêtre'
    for (const [x, y, rot] of baies()) {
      const [dx, dy] = rot % 180 ? [0, 0.9] : [0.9, 0]
      // Both points, 0.9 m either side of the bay's centre, must lie on this room's outline. The
      // bay at x 20.86 reaches from 19.96 to 21.76, across the inner wall at 20.5, so neither
      // neighbour gets a window there.
      const dansLeMur = [-1, 1].every(s => polygonEdgeDistance(pts, x + s * dx, y + s * dy) < 0.01)
      if (dansLeMur && !ici.some(item => gene(item, x, y)))
        etage.pose('window', kind, x, y, rot, { width: BAIES.largeur })
    }
  }
}

/**
 * Bays are cut evenly and taken at their middle: along the facade the first is at 2 + 48 × 0.5 /
 * 14, about 3.71, and the next follow every 3.43 m. `rot` is 180 on the north side, 0 on the
 * south, 90 west and 270 east; the caller also reads from it which way the wall runs.
 */
function baies(): [x: number, y: number, rot: number][] {
  const milieux = (de: number, a: number, n: number) =>
    Array.from({ length: n }, (_, j) => de + ((a - de) * (j + 0.5)) / n)
  const facade = milieux(OUEST, EST, BAIES.facade)
  const centre = (OUEST + EST) / 2
  // The four bays nearest the middle, from 20.86 to 31.14, are dropped from the front and two put
  // in their place, at 22.4 and 29.6, clear of the front door at 26.
  const avant = [...facade.filter(x => Math.abs(x - centre) > PAVILLON), centre - 3.6, centre + 3.6]
  const pignon = milieux(NORD, SUD, BAIES.pignon)
  return [
    ...facade.map((x): [number, number, number] => [x, NORD, 180]),
    ...avant.map((x): [number, number, number] => [x, SUD, 0]),
    ...[OUEST, EST].flatMap(x => pignon.map((y): [number, number, number] => [x, y, x === EST ? 270 : 90])),
  ]
}

/** What may stand under a window. */
const BAS = new Set([
  'chaise',
  'coffre',
  'fauteuil',
  'canapé',
  'plante',
  'seau',
  'table',
  'bougies',
  'sang',
  'tapis',
])

/**
 * True if the item takes the bay at this point. Distances are from the item's centre, whatever its
 * size, which is why the wide cheminée asks for 2.1 m instead of 1.5.
 */
function gene(item: MapItem, x: number, y: number): boolean {
  if (item.type === 'stairs') {
    // Measured along the flight's own axes, since it is long and may be turned: half its size,
    // plus a margin of 0.5 m at the sides and 0.8 at the ends.
    const [u, v] = toBuildingLocal(item, x, y)
    return Math.abs(u) < item.w! / 2 + 0.5 && Math.abs(v) < item.d! / 2 + 0.8
  }
  // Doors skip the list of low furniture and count whatever their kind; lamps, people and windows
  // never do.
  if (item.type !== 'door' && (item.type !== 'furniture' || BAS.has(item.kind!))) return false
  return Math.hypot(item.x - x, item.y - y) < (item.kind === 'cheminée' ? 2.1 : 1.5)
}
