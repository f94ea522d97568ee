// Which flames light the house. Only fourteen lamps burn at once, those of the camera's own room first; a furniture's
// own is weak, and from next door served last: so each room has its one or two flames doubled by a lamp of the map.
// A lamp more here is one less next door: `manoir.test.ts` tells when a room goes dark for it.
import type { Piece } from '../interieur'
import type { Manoir } from './plan'

/** Model → power of the lamp at the first of that model in the room. */
type Flammes = Record<string, number>

export function aviverLesFlammes({ bas, haut, toit, cave }: Manoir): void {
  // biome-ignore format: a room a line
  const pieces: [Piece, Flammes][] = [
    [bas.hall, { candélabre: 1.6 }],
    [bas.rotonde, { candélabre: 1 }],
    [bas.salleAManger, { cheminée: 1.1 }],
    [bas.communs, { cheminée: 1, 'table:1': 0.7 }],
    [bas.office, { bougies: 1.3 }],
    [bas.couloirOuest, { bougies: 1, 'table:4': 0.8 }],
    [bas.souillarde, { bougies: 0.6 }],
    [bas.cuisine, { poêle: 1.6, bougies: 1.1 }],
    [bas.gardeManger, { bougies: 0.6 }],
    [bas.descente, { bougies: 1.3 }],
    [bas.service, { bougies: 1.6 }],
    [bas.couloirEst, { candélabre: 1.3, console: 1.3 }],
    [bas.trophees, { cheminée: 1.1 }],
    [bas.bibliotheque, { cheminée: 0.9, 'table:1': 1 }],
    [bas.sacristie, { 'table:4': 0.8 }],

    [haut.galerie, { bougies: 1.4 }],
    [haut.service, { bougies: 1.1 }],
    [haut.couloirOuest, { bougies: 1.6, console: 0.8 }],
    [haut.dortoir, { bougies: 1 }],
    [haut.gouvernante, { commode: 1.6 }],
    [haut.bain, { commode: 0.6 }],
    [haut.amis, { cheminée: 1.2 }],
    [haut.enfants, { bougies: 1.2 }],
    [haut.lingerie, { 'table:4': 0.5 }],
    [haut.chambre, { cheminée: 1.1 }],
    [haut.boudoir, { commode: 1.6 }],
    [haut.montee, { bougies: 1.4 }],
    [haut.bureau, { cheminée: 1.1, bureau: 1.1 }],
    [haut.couloirEst, { candélabre: 1.2, console: 1.2 }],
    [haut.infirmerie, { 'table:4': 1.1 }],
    [haut.atelier, { candélabre: 1.6 }],
    [haut.silence, { candélabre: 1.9 }],
    [haut.cellule, { bougies: 1.1 }],

    [toit.grenier, { 'table:4': 1.8, bougies: 1.5 }],
    [toit.mansarde, { commode: 1.5 }],
    [toit.soupente, { 'table:4': 1.4, candélabre: 1.4 }],
    [toit.tour, { candélabre: 1.7 }],
    [toit.palier, { bougies: 0.6 }],
    [toit.observatoire, { 'table:1': 1 }],

    [cave.pied, { bougies: 1.4 }],
    [cave.vins, { 'table:4': 1.7, candélabre: 1.7 }],
    [cave.ossuaire, { candélabre: 1.3 }],
    [cave.baptistere, { autel: 2, candélabre: 1.7 }],
    [cave.vestiaire, { candélabre: 0.8 }],
    [cave.geole, { candélabre: 1.5 }],
    [cave.chaufferie, { chaudière: 1.5, 'table:1': 1.2 }],
    [cave.soute, { candélabre: 1.6 }],
  ]
  for (const [piece, flammes] of pieces)
    for (const [modele, power] of Object.entries(flammes)) piece.aviver(modele, power)
}
