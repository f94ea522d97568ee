// Under the roof: a long crawl through what the family put away, the hole that Crane cut so that the star could see
// its heart, and the dome. Empty on the way there.
import type { Piece } from '../interieur'
import * as N from './noms'
import { CH4, groupe, montrer } from './noms'
import type { Manoir } from './plan'

/**
 * Also dresses the attic stair, which belongs to the storey below in the plan. The three groups of
 * monsters up here hang on the scene in the dome, the far end of the way: one passes them going,
 * and meets them coming back.
 */
export function combles({ haut, toit }: Manoir): void {
  haut.montee.paroi('O', [9.9, 'bougies'])
  grenier(toit.grenier)
  mansarde(toit.mansarde)
  soupente(toit.soupente)
  breche(toit.breche)
  toit.tour.paroi('O', [1.2, 'caisses:0'], [4, 'graffiti:0'], [4, 'bougies'])
  toit.tour.paroi('O', [2.6, 'fauteuil:1'], [5.4, 'tableau:8'])
  toit.tour.meuble('candélabre', 4.95, 8.1)
  toit.palier.meuble('bougies', 1.65, 0.9)
  observatoire(toit.observatoire)
}

function grenier(p: Piece): void {
  p.paroi('O', [2.4, 'armoire:1'], [4.4, 'caisses:0'], [6.6, 'canapé:1'])
  // The order in a wall's list is free; what counts is the number, the distance along that wall.
  // Here it runs 6.4, 14.4, 5, 7.6, 1.
  p.paroi(
    'S',
    [6.4, 'caisses:0'],
    [14.4, 'tonneau:0'],
    [5, 'armoire:1'],
    [7.6, 'tonneau:1'],
    [1, 'caisses:0'],
  )
  p.meubler(['piano', 4.1, 4.9, 100], ['tapis:0', 5, 4.4, 25], ['fauteuil:1', 5.9, 5.75, 200])
  p.paroi('E', [2, 'armoire:1'], [4.2, 'horloge'])
  p.meubler(
    ['fauteuil:1', 5.2, 3.4, 130],
    ['caisses:2', 6.6, 4.6, 30],
    ['chevalet:3', 3.4, 1.2, 150],
    ['buste', 13.8, 4.2, 320],
  )
  p.meubler(['table:4', 13.6, 0.7], ['canapé:1', 13.2, 6.2, 90], ['seau:0', 7.9, 1.2], ['bougies', 16.2, 8.8])
  p.pose('light', 5.4, 1.6, { ...N.LUNE, power: 1.3 })
  // Stands deep in the crawl at u 14.9, hidden until the call from the dome, so that the same room
  // plays differently on the return.
  p.pose('monster', 14.9, 3.2, {
    ...groupe('What Was Stored', 'créature', 'embuscade', N.APPEL),
    radius: 1,
    coriace: 0,
  })
}

function mansarde(p: Piece): void {
  p.paroi('S', [1.6, 'lit:2'], [4, 'lit:2'], [6.6, 'lit:1'], [2.8, 'table:4'])
  p.paroi('E', [1.6, 'commode'], [3.6, 'graffiti:4'])
  p.paroi('O', [1.4, 'armoire:1'])
  p.paroi('S', [5.3, 'chaise:2'], [6.6, 'tableau:7'])
  p.meubler(['tapis:1', 4.6, 2.6, 85], ['bougies', 7.6, 4.2])
  // One chest, two finds, shifted to either side of its middle. ecrit takes the title first and
  // then one string for each page.
  p.contre('N', 6, 'coffre')
    .objet(N.TROUSSE, -0.25)
    .objet(
      N.ecrit(
        'Carnet d’Agnès',
        '8 février 1892. Monsieur m’a demandé mon âge et si j’avais de la famille. J’ai dit quinze ans, et non.',
        'Il a eu l’air si content. Demain je dois l’aider à la cave. Je mettrai mon tablier propre.',
      ),
      0.25,
    )
}

/** Wardrobes make a winding way of it. */
function soupente(p: Piece): void {
  // The first row blocks u 3.2 from v 3.9 to 8.5 and the second u 7 from 0.95 to 4.3. One goes
  // round the first at its north end and round the second at its south end; shifting a wardrobe
  // can close the bend or make it a straight walk.
  p.meubler(
    ['armoire:1', 3.2, 8.5, 270],
    ['armoire:1', 3.2, 7.05, 272],
    ['caisses:0', 3.3, 5.4, 80],
    ['fauteuil:1', 3.3, 3.9, 250],
  )
  p.meubler(['armoire:1', 7, 0.95, 270], ['bibliothèque:3', 7, 2.7, 270], ['fauteuil:1', 7.1, 4.3, 262])
  p.paroi('O', [1.4, 'caisses:2'], [4, 'tableau:17'])
  p.paroi('S', [5.6, 'tableau:12'], [9.4, 'tonneau:2'])
  p.meubler(['ours', 9.6, 6.4, 280], ['table:4', 5.2, 8.7], ['candélabre', 4.6, 0.6])
  p.contre('N', 3.4, 'coffre')
  // The pair lies in the lane between the two rows, which can't be avoided on the way through.
  p.pose('monster', 5.2, 5, {
    ...groupe('Under the Dust Sheets', 'zombie', 'dort', N.APPEL),
    count: 2,
    radius: 1,
  })
}

function breche(p: Piece): void {
  p.meubler(
    ['trou rapiécé', 4.8, 8.4],
    ['seau:0', 2.2, 6.2],
    ['seau:0', 7.3, 10.6],
    ['seau:1', 6.9, 5.9],
    ['tonneau:3', 2.2, 11],
  )
  p.meubler(
    ['bougies', 4, 5.4],
    ['bougies', 5.6, 11.4],
    ['chaise', 4.8, 12.6],
    ['tas de bois:0', 7.9, 1.6, 200],
  )
  p.paroi('N', [4.8, 'outils:1'])
  p.paroi('O', [8.4, 'racines:1'], [14.4, 'caisses:0'], [12, 'graffiti:1'])
  p.paroi('E', [8.4, 'graffiti:5'], [4.4, 'racines:1'])
  p.paroi('S', [4.4, 'cocon:2'], [7.2, 'bougies'])
  // The moonlight falls at exactly the spot of the hole, 4.8, 8.4, and is the strongest light up
  // here. Move one and the other must follow.
  p.pose('light', 4.8, 8.4, { ...N.LUNE, power: 3 })
  // what sleeps at the far end is seen from the door
  p.pose('light', 4.4, 15.2, { ...N.LUEUR, power: 1.6 })
  p.dire(
    'The Rain',
    { ...CH4, montre: montrer(p, 4.8, 9.5, 1.6), boite: [0.3, 3.4, 9.2, 5] },
    'Dada : Scié de l’intérieur. Ils ont ouvert le toit pour qu’elle voie la cave.',
    'Dada : Et là-bas, contre le mur… ça dort. Laissons-le dormir.',
  )
  // It bursts out at v 2.6, between the north wall and the strip where the scene above is set off,
  // and not at the lit cocoon on the south wall that Dada warns of. Anyone coming back with an eye
  // on the cocoon has it ahead of him, near the door.
  p.pose('monster', 3, 2.6, {
    ...groupe('La chose du cocon', 'rôdeur', 'surgit', N.APPEL),
    radius: 3,
    coriace: 1,
  })
}

function observatoire(p: Piece): void {
  p.meubler(
    ['télescope', 4.2, 3.7, 320],
    ['globe', 6.4, 1.9],
    ['chaise', 5.3, 4.7, 310],
    ['candélabre', 1.7, 6.3],
  )
  p.paroi('N', [4.2, 'bibliothèque:3'])
  p.meubler(['symbole:1', 4.2, 4], ['chevalet:0', 2, 2, 135])
  p.contre('O', 4.2, 'table:1').radio('Radio de la coupole')
  // The way down is the worst of the house: a rest before it.
  p.pose('item', 2.7, 6, N.TROUSSE)
  p.pose('light', 5.8, 4, { ...N.LUNE, power: 1.3 })
  // Written out as an object because it needs a kind of its own. The name comes from the shared
  // constants, so that whatever else speaks of this radio can use the same string.
  p.contre('E', 4.2, 'coffre').objet({
    ...CH4,
    kind: 'objet de quête',
    name: N.RADIO_DU_FBI,
    texte:
      'Une radio fédérale, dans une chaussette de laine. Sur un bout de sparadrap : « Canal 4. N’importe quelle heure. D. »',
  })
  // The box, 6 to 8.2 by 2.2 to 6.2, lies in front of the chest on the east wall at 4.2, so
  // whoever goes for the radio walks into the call. Its name is what the attic's three groups wait
  // for; changing it here alone would cut them off.
  p.dire(
    N.APPEL,
    { ...CH4, montre: montrer(p, 8, 4.2, 0.5), kind: 'cinématique', boite: [6, 2.2, 8.2, 6.2] },
    'Reyes (radio) : … Danny ? Danny, réponds. Ici le camp. Quelqu’un, n’importe qui.',
    'Dada : Ici Dada. Ils ont pris mon adjointe.',
    'Reyes (radio) : Alors il vous faut la clé des cellules. Elle est dans l’autel. Prenez cette radio et rappelez-moi de la chapelle.',
    'Reyes (radio) : Faites vite. La roche s’est mise à battre, et il y a des gens avec des bougies tout le long de la clôture.',
  )
}
