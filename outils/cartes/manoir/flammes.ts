// Which flames light the house. Only fourteen lamps burn at once, whatever walls and floors lie between, and a
// furniture's own is weak and served last: so each room has its one or two flames doubled by a lamp of the map.
// A lamp more here is one less next door: `manoir.test.ts` tells when a room goes dark for it.
import type { Piece } from '../interieur'
import type { Manoir } from './plan'

/** Model → power of the lamp at the first of that model in the room. */
type Flammes = Record<string, number>

export function aviverLesFlammes({ bas, haut, toit, cave }: Manoir): void {
  // biome-ignore format: a room a line
  const pieces: [Piece, Flammes][] = [
    [bas.hall, { candélabre: 1 }],
    [bas.rotonde, { candélabre: 0.8 }],
    [bas.salleAManger, { cheminée: 0.8 }],
    [bas.communs, { cheminée: 1, 'table:1': 0.7 }],
    [bas.office, { bougies: 0.9 }],
    [bas.couloirOuest, { bougies: 1, 'table:4': 0.8 }],
    [bas.souillarde, { bougies: 0.6 }],
    [bas.cuisine, { poêle: 1.1, bougies: 0.7 }],
    [bas.gardeManger, { bougies: 0.6 }],
    [bas.descente, { bougies: 0.7 }],
    [bas.service, { bougies: 1 }],
    [bas.couloirEst, { candélabre: 1, console: 1 }],
    [bas.trophees, { cheminée: 1.1 }],
    [bas.bibliotheque, { cheminée: 0.9, 'table:1': 1 }],
    [bas.sacristie, { 'table:4': 0.8 }],

    [haut.galerie, { bougies: 0.8 }],
    [haut.service, { bougies: 1.1 }],
    [haut.couloirOuest, { bougies: 1, console: 0.8 }],
    [haut.dortoir, { bougies: 0.8 }],
    [haut.gouvernante, { commode: 1.1 }],
    [haut.bain, { commode: 0.6 }],
    [haut.amis, { cheminée: 1.2 }],
    [haut.enfants, { bougies: 1.2 }],
    [haut.lingerie, { 'table:4': 0.5 }],
    [haut.chambre, { cheminée: 1.1 }],
    [haut.boudoir, { commode: 1 }],
    [haut.montee, { bougies: 0.7 }],
    [haut.bureau, { cheminée: 1.1, bureau: 1.1 }],
    [haut.couloirEst, { candélabre: 0.9, console: 1 }],
    [haut.infirmerie, { 'table:4': 0.7 }],
    [haut.atelier, { candélabre: 1.2 }],
    [haut.silence, { candélabre: 1.1 }],
    [haut.cellule, { bougies: 1.1 }],

    [toit.grenier, { 'table:4': 1.3, bougies: 1 }],
    [toit.mansarde, { commode: 1.2 }],
    [toit.soupente, { 'table:4': 1.1, candélabre: 1.1 }],
    [toit.tour, { candélabre: 1.2 }],
    [toit.palier, { bougies: 0.6 }],
    [toit.observatoire, { 'table:1': 1 }],

    [cave.pied, { bougies: 0.7 }],
    [cave.vins, { 'table:4': 1.1, candélabre: 1.1 }],
    [cave.ossuaire, { candélabre: 1 }],
    [cave.baptistere, { autel: 1.2, candélabre: 1 }],
    [cave.vestiaire, { candélabre: 0.8 }],
    [cave.geole, { candélabre: 1.1 }],
    [cave.chaufferie, { chaudière: 1.2, 'table:1': 1 }],
    [cave.soute, { candélabre: 0.9 }],
  ]
  for (const [piece, flammes] of pieces)
    for (const [modele, power] of Object.entries(flammes)) piece.aviver(modele, power)
}
