// The meeting hall. Coats and a radio in the vestibule; in the nave, the first masks, at prayer with their backs to
// the door. The key lies on the altar before them: the side aisles and the two back rooms make a loop round it.
import type { MapDocument } from '../../../src/world/types'
import { Chantier } from '../chantier'
import { Etage, type Piece } from '../interieur'
import { ENTAME, ecrit, LUEUR, LUNE, montrer, SECTE, TROUSSE } from '../manoir/noms'
import { SALLE } from './lieux'
import * as N from './noms'

const SEUIL = 'The Vestibule'
const BAIES = [1.5, 4.2, 6.9, 9.6]

/**
 * Built in the same order as the deacon's house: rooms, walls, openings, then furniture. The three
 * strips from south to north are vestibule, nave and back rooms, so whoever comes in by the street
 * has to cross the nave to reach the rest.
 */
export function salle(): MapDocument {
  const lieu = new Chantier('interieur', {
    id: N.SALLE,
    name: 'Meeting Hall',
    description: 'La salle des fêtes de la scierie, devenue l’église de l’Étoile du matin.',
    building: SALLE.id,
    parent: N.VILLAGE,
    lumiere: N.LUMIERE,
    size: [SALLE.w + 4, SALLE.d + 4],
    floors: [{ id: 'f0', name: 'Rez-de-chaussée', elevation: 0, height: 4.6 }],
  })
  const f0 = new Etage(lieu, 'f0', 0.2)
  const entree = f0.piece('Vestibule', [2, 20, 16, 24], { kind: 'couloir' })
  const nef = f0.piece('Nave', [2, 6.5, 16, 20], { kind: 'grenier', light: 'éclairée' })
  const atelier = f0.piece('Robing Room', [2, 2, 11.5, 6.5], { kind: 'couloir' })
  const cuve = f0.piece('Baptistery', [11.5, 2, 16, 6.5], { kind: 'chapelle' })
  f0.murer()
  entree.porte('S', 7, { ...N.PORTE_DE_LA_SALLE, to: N.VILLAGE })
  // Unlike the deacon's front door, this one keeps its key on the inside too. The key lies in the
  // nave, so the way out to the graveyard opens only to one who has been up to the altar.
  atelier.porte('N', 7, { ...N.PORTE_DES_MORTS, to: N.VILLAGE })
  nef.porte('S', 7, { kind: 'double porte', width: 2 })
  // At 1.6 and 12.4 these open into the robing room and the baptistery, and the door at 2.6 joins
  // those two, which closes the loop.
  nef.porte('N', 1.6)
  nef.porte('N', 12.4)
  atelier.porte('E', 2.6)
  for (const cote of ['O', 'E'] as const) {
    // The windows come at 2.5, 5.2, 7.9 and 10.6 on both sides; the second of each row is boarded
    // up.
    for (const a of BAIES) nef.fenetre(cote, a + 1, { kind: a === 4.2 ? 'fenêtre barricadée' : 'fenêtre' })
    entree.fenetre(cote, 2)
  }
  vestibule(entree)
  office(nef)
  vestiaire(atelier)
  baptistere(cuve)
  return lieu.map
}

function vestibule(p: Piece): void {
  p.pose('spawn', 7, 2.8)
  // Nothing stands near 7, where the double door to the nave is. Bench and picture share 3.8 so
  // that one hangs over the other.
  p.paroi(
    'N',
    [1.4, 'armoire:1'],
    [3.8, "banc d'église"],
    [3.8, 'tableau:7'],
    [9.4, 'graffiti:3'],
    [12.8, 'poêle'],
  )
  p.paroi('S', [3, 'seau:0'], [4.6, 'candélabre'], [12.6, 'tas de bois:0'])
  p.meubler(['tapis:2', 7, 2, 90], ['chaise:2', 11.6, 1.6, 70])
  // Called once the candelabrum is in the room; the other rooms keep to that order as well.
  p.aviver('candélabre', 1.8)
  p.contre('N', 10.8, 'table:1').radio('Radio de la salle')
  p.contre('S', 10, 'commode')
    .avec('bougies', 0.35)
    .objet(
      ecrit(
        'Hymn of the Star',
        '« Descends, ô Mère, descends, nous avons gardé ta place. Un seul sang, un seul sommeil, et plus jamais la nuit tout seul. »',
        'Au bas, à l’encre rouge : « Ne chantez pas le dernier couplet. Ils ferment les yeux pour prier, mais ils entendent tout. Passez le long des murs. A. P. »',
      ),
      -0.2,
    )
  // It points at the wall near the graffiti at 9.4, which is what the line speaks of.
  p.dire(
    SEUIL,
    { ...N.CH3, montre: montrer(p, 9, 0, 1.5, 2.2) },
    'Dada : Des mains rouges sur le mur. Et derrière la porte, ça ne reprend jamais son souffle.',
  )
}

function office(p: Piece): void {
  p.meuble('autel', 7, 1.5, 180)
  p.pose('light', 6.4, 2.8, { ...LUEUR, power: 1.4 })
  // in front of the lamp
  p.meuble('table:4', 4.2, 1.6, 160).objet(
    {
      kind: 'clé',
      name: N.CLE_DU_DIACRE,
      texte:
        'La clé d’Amos Pike, rendue devant tout le monde. Elle ouvre sa maison, et le cimetière qui y mène.',
    },
    0.08,
    0.17,
  )
  p.meubler(['candélabre', 3.3, 0.7], ['candélabre', 9.6, 0.8], ['symbole:1', 7, 4.2], ['lustre:0', 7, 8.6])
  p.meubler(
    ['tapis:2', 7, 7.6],
    ['tapis:2', 7, 11.2],
    ['bougies', 5.3, 2.6],
    ['bougies', 8.8, 2.5],
    ['sang:1', 10.8, 2.2, 50],
  )
  // The benches stand 2.7 m to either side of the middle at 7, which leaves the aisle with its
  // carpets free and a passage along each wall. One bench is pushed 8 degrees askew.
  for (const v of [6.4, 8.3, 10.2])
    p.meubler(["banc d'église", 4.3, v], ["banc d'église", 9.7, v, v === 8.3 ? 352 : 0])
  p.paroi('N', [7, 'tête de cerf:0'], [4.8, 'graffiti:0'], [10.4, 'graffiti:5'])
  p.meuble('piano', 3.4, 12.2, 90)
  p.paroi('S', [4.6, 'tableau:4'], [10.4, 'graffiti:1'])
  // Halfway between the windows at 5.2 and 7.9.
  p.contre('E', 6.55, 'coffre')
  // One light for each side aisle, in line with the two back doors.
  for (const u of [1.6, 12.4]) p.pose('light', u, 8, { ...LUNE, color: '#b9c0c8' })
  // They are asleep, some 9 m from the door but little more than 4 m from the table with the key.
  // The hymn in the vestibule warns of them and advises keeping to the walls.
  p.pose('monster', 7.6, 4.2, {
    ...N.CH3,
    name: 'The Morning Office',
    kind: SECTE,
    behavior: 'dort',
    count: 3,
    arme: 'machette',
    perso: 'KZV-BAP03N',
    rot: 20,
  })
}

/** Where the masks wait for their faces. */
function vestiaire(p: Piece): void {
  p.paroi('N', [1.5, "banc d'église"], [1.5, 'tableau:10'], [3.5, 'armoire:1'], [5, 'candélabre'])
  p.paroi('S', [3.2, 'tête de cerf:0'], [4.4, 'tête de cerf:0'], [6.2, 'graffiti:2'], [7.4, 'caisses:1'])
  // on the wall that every door faces
  p.paroi('O', [2.3, 'patères'])
  p.meubler(['tapis:2', 4.6, 2.4, 90], ['chaise:2', 3.6, 1.5, 20])
  // saved games know the id
  p.contre('O', 2.4, 'table:2')
    .avec('bougies', -0.6)
    .objet({ ...ENTAME, id: 'ite-g1k0ks' }, 0.4)
  p.aviver('bougies', 1)
  p.dire(
    'The Robing Room',
    // Past its doors: from the doorway one sees only half of the pegs. Saved games know the id.
    { ...N.CH3, montre: montrer(p, 0.1, 2.3, 1.6, 2), id: 'tri-7o03oj', boite: [0.3, 0.3, 9.2, 3.2] },
    'Dada : Un crochet par famille, avec le nom dessous. Celui de Pike a été gratté.',
  )
}

function baptistere(p: Piece): void {
  p.meubler(['tonneau:1', 3, 1.1, 200], ['sang:2', 2.6, 1.9, 20], ['bougies', 4, 2], ['seau:1', 0.7, 0.7])
  p.paroi('E', [1.2, 'racines:1'])
  p.paroi('N', [1.6, 'graffiti:0'])
  p.meuble('racines:0', 3.1, 1.3)
  p.aviver('bougies', 0.6)
  // The door from the nave is in this wall too, at 14.4 on the map and so 2.9 in this room; the
  // chest of drawers keeps well to the left of it.
  p.contre('S', 1, 'commode')
    .objet(TROUSSE, 0.18)
    .objet(
      ecrit(
        'The Rite of Baptism',
        '« Trois gorgées de sève, puis la tête dessous jusqu’à ce qu’il cesse de se débattre. S’il se relève et dit nous, qu’on l’habille. S’il se relève et ne dit rien, qu’on l’enterre profond. »',
        'Ajouté le 20 octobre, d’une autre main : « Le garçon a vu la Mère le premier. Lui, je le ferai moi-même, à la source. S. C. »',
      ),
      -0.18,
    )
}
