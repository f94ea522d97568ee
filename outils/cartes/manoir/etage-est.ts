// Crane's wing: where he writes, where Eli paints, and where those lie for whom the baptism didn't take.
import { pages } from '../distribution'
import type { Piece } from '../interieur'
import * as N from './noms'
import { CH4, groupe, montrer } from './noms'
import type { Manoir } from './plan'

/**
 * Shared by the scene among the easels and the sleeper in the passage outside, which is why it
 * stands above both rooms.
 */
const TOILES = 'The Paintings'

/**
 * Hands one room to each function, in no order that matters to the furniture. What links the rooms
 * is names: the scene in the workshop is named by the group in the room of silence and by another
 * in the west passage.
 */
export function etageEst({ haut }: Manoir): void {
  bureau(haut.bureau)
  visions(haut.visions)
  couloir(haut.couloirEst)
  infirmerie(haut.infirmerie)
  atelier(haut.atelier)
  silence(haut.silence)
  cellule(haut.cellule)
}

function bureau(p: Piece): void {
  p.paroi('O', [7, 'cheminée:1'], [4.7, 'horloge'], [9.8, 'bibliothèque:0'], [11.8, 'bibliothèque:1'])
  p.paroi('N', [3.6, 'tableau:4'], [1.1, 'bocaux:0'])
  p.paroi('S', [2.8, 'tableau:14'])
  p.meubler(
    ['tapis:0', 2.9, 7, 90],
    ['fauteuil', 2.6, 8.6, 310],
    ['globe', 4.3, 12.6],
    ['buste', 6.3, 0.7, 225],
  )
  // avec and objet both return to the desk, so the chair is placed 0.95 from it and the journal on
  // it, 0.6 off the middle and clear of whoever sits there. Moving the desk takes both along.
  p.meuble('bureau', 3.9, 2.2)
    .avec('chaise', 0, 0.95, 185)
    .objet(
      N.ecrit(
        "Crane's Journal",
        '20 octobre 1993. Elle est venue. Vingt-deux ans que je couche au-dessus de son cœur, et elle est tombée à trois milles. Elle ne m’a pas cherché.',
        'Le Cœur me garde de tout, tant qu’il est clos. Il ne s’ouvre que pour boire. Je lui donnerai le garçon, et Eli ira la chercher chez les soldats. Ma mère non plus ne venait pas quand on l’appelait.',
      ),
      0.6,
    )
  p.contre('E', 3.6, 'table:1').radio('Radio du bureau de Crane')
  p.contre('S', 2.8, 'coffre')
}

/** Eli's dreams. The three that Dada names stand along the far wall and face both doors; the last faces the wall. */
function visions(p: Piece): void {
  // The middle easel, at 4, 1.4, is the point the scene below looks at, with 1.3 around it. These
  // are separate numbers, so moving the easels means changing the look by hand.
  p.meubler(['chevalet:2', 1.9, 2.2, 130], ['chevalet:3', 4, 1.4, 140], ['chevalet:5', 6.2, 1.3, 150])
  p.meubler(['chevalet:0', 1.7, 5.6, 110], ['chevalet:1', 1.6, 8.6, 70], ['chevalet:4', 7.6, 5.6, 215])
  p.meubler(['chevalet:6', 8.4, 7.6, 290], ['chevalet:7', 8.3, 11.4, 130])
  p.meubler(
    ['candélabre', 3.2, 0.55],
    ['candélabre', 0.8, 7.2],
    ['candélabre', 9.2, 9],
    ['bougies', 5.9, 6.6],
  )
  p.meubler(['paille', 1.3, 12.2, 10], ['bidons:1', 7.9, 9.4], ['seau:1', 3.7, 6.6], ['sang:2', 5.3, 5.6])
  // One strong light for the whole row: without it the paintings that Dada describes would have to
  // be made out by candles.
  p.pose('light', 4.6, 4, { ...N.LUEUR, power: 2 })
  p.paroi('O', [4.4, 'tableau:11'], [10.4, 'tableau:15'])
  p.paroi('E', [5.6, 'tableau:13'], [12.4, 'graffiti:3'])
  p.paroi('S', [2.4, 'graffiti:5'], [7.8, 'tableau:14'])
  p.paroi('N', [2.6, 'tableau:16'], [8.6, 'canapé:1'])
  p.meubler(['tapis:0', 5, 6.6, 20], ['chaise:2', 4.6, 5.7, 170], ['bougies', 7.2, 12.9])
  p.contre('E', 5.6, 'coffre').objet({
    ...N.ecrit(
      'Painting: The Fall',
      'La coupe 9, la nuit, et la chose qui tombe. Tout y est, jusqu’au vélo couché dans le fossé.',
      'Signé « E. B., 24.X.92 ». Un an avant.',
    ),
  })
  // The box is wide, 8.1 by 5.6, so that the scene starts from either door and not just in front
  // of the canvas. It also has the night watcher in the passage depending on it.
  p.dire(
    TOILES,
    { ...CH4, id: 'tri-t69fiw', montre: montrer(p, 4, 1.4, 1.3), boite: [0.3, 2, 8.4, 7.6] },
    'Dada : Le camp. Moi. Deux cages : un sweat rouge, un blouson vert.',
    'Dada : La peinture est sèche depuis des mois.',
  )
}

function couloir(p: Piece): void {
  p.paroi('N', [9, 'tableau:9'], [13.5, 'tableau:4'], [2.2, 'graffiti:2'])
  p.paroi('S', [5, 'console'], [5, 'tableau:8'], [9.6, "banc d'église"])
  p.meubler(['sang:1', 3.6, 1.4, 260], ['tapis:2', 12.6, 1.2, 90], ['candélabre', 16.3, 0.6])
  // Asleep at the far end, u 15.2, and tied to the paintings: what is seen in one room changes the
  // walk back through this one.
  p.pose('monster', 15.2, 1.3, {
    ...groupe('La veilleuse de nuit', 'rôdeur', 'dort', TOILES),
    radius: 1,
    coriace: 1,
  })
}

/** Dana Reyes never mentions him. */
function infirmerie(p: Piece): void {
  // Beds every two metres. The table at 7.6 and the bucket at 5.6 further down fall exactly
  // halfway between them, so the spacing can't be changed alone.
  for (const u of [4.6, 6.6, 8.6]) p.contre('N', u, 'lit:1')
  p.paroi('S', [1.4, 'lit:1'], [3.5, 'lit:2'], [5.8, 'plan de travail:3'])
  p.paroi('O', [2.6, 'bocaux:1'])
  p.paroi('E', [3.9, 'évier'])
  p.paroi('N', [7.6, 'table:4'], [5.6, 'seau:1'], [6.6, 'graffiti:4'])
  p.meubler(['sang:0', 4.6, 3.2], ['chaise:2', 2.45, 6.1, 10])
  p.pose('light', 3, 4, { ...N.LUNE, power: 0.6 })
  // The kit that Daniel begs for can be found in his own room, so nobody who arrives without one
  // is stuck.
  p.pose('item', 4.6, 5.9, N.TROUSSE)
  // His gift lies at the very spot where he crouches, 7.4, 3, but under a condition, si, so that
  // it isn't there for the taking beforehand. The quantity comes after the spread and replaces the
  // box's usual one with 6.
  p.pose('item', 7.4, 3, { ...N.BOITE, ...CH4, qty: 6, si: N.DONNE })
  // He tells the way to the attic key in texte, redit and avec alike, so the player learns it
  // whether or not he gives up a kit. A change of route has to be made in all three. The name in
  // donne is read from BOITE, the same constant as the item laid down above.
  p.pose('npc', 7.4, 3, {
    ...CH4,
    name: 'Frère Daniel',
    role: 'novice',
    behavior: 'parle',
    pose: 'accroupi',
    rot: 270,
    soin: 'oui',
    salut: 'Ne tirez pas. Je suis tout seul, là-dedans.',
    texte: pages(
      'Daniel : J’ai tout recraché, alors ils m’ont ouvert le bras pour la verser dedans. Vous n’auriez pas une trousse ?',
      'Daniel : Ma sœur m’a fait passer une radio. Je l’ai cachée dans la coupole. La clé du grenier est à côté, chez les masques.',
    ),
    redit: 'Daniel : La clé, chez les masques. Le grenier, à l’autre bout de l’étage.',
    avec: pages(
      'Daniel : Merci. Prenez ça, je n’ai jamais su m’en servir. Ma sœur m’a aussi fait passer une radio : elle est dans la coupole.',
      'Dada : Votre sœur porte des souliers de ville dans la boue ?',
      'Daniel : C’est Dana. Ne lui dites pas que j’y ai cru. La clé du grenier est à côté, chez les masques ; l’escalier, à l’autre bout de l’étage.',
    ),
    donne: N.BOITE.name,
  })
}

function atelier(p: Piece): void {
  p.paroi('O', [1.2, 'tête de cerf:0'], [3.3, 'masques'], [5.8, 'tas de bois:1'])
  p.paroi('N', [2, 'crochets:1'], [4.4, 'crochets:1'], [6.3, 'outils:2'])
  p.meubler(['tapis:1', 3.4, 3.6, 100], ['sang:2', 6.2, 4.4])
  p.paroi('E', [1.5, 'tête de cerf:3'], [5.4, 'tête de cerf:2'])
  p.paroi('S', [3.5, 'plan de travail:1'], [6.7, 'bidons:1'], [9.2, 'tonneau:1'])
  p.meubler(
    ['billot', 5.6, 3.9, 15],
    ['os', 0.95, 2.9],
    ['candélabre', 2.2, 4.1],
    ['chaise:2', 3.6, 2.7, 200],
  )
  // The key lies at 3.2, 3.9, well inside the box of the scene that follows (1.4 to 5 by 2 to
  // 5.8). One can't reach it without setting off the masks, and with them the groups that wait for
  // that name.
  p.meuble('caisses:1', 3.2, 3.9, 10).objet(
    N.cle(
      N.CLE_DU_GRENIER,
      'Un chiffon rouge est noué à l’anneau. « Grenier : palier ouest, près de l’escalier de service. »',
    ),
  )
  // The look goes to the masks on the west wall at 3.3, not to the key, so that Dada finds his own
  // name while his hands are on the crates.
  p.dire(
    N.MASQUES,
    { ...CH4, montre: montrer(p, 0.2, 3.3, 1.5), boite: [1.4, 2, 5, 5.8] },
    'Dada : Chaque masque a un nom, à l’intérieur. Celui-ci n’est pas sec. « Harlan. »',
  )
}

/** Where they are put who came back wrong. They stir when the key is taken. */
function silence(p: Piece): void {
  p.paroi('E', [2, 'chaînes'], [5.2, 'chaînes'], [3.6, 'graffiti:4'])
  p.paroi('N', [4.8, 'chaînes'])
  p.paroi('O', [5.6, 'graffiti:3'])
  p.meubler(
    ['paille', 5.7, 2, 80],
    ['paille', 5.6, 5.4, 100],
    ['sang:0', 3.4, 4],
    ['seau:1', 1, 6.2],
    ['table:3', 2.9, 5.7, 20],
  )
  p.meubler(['candélabre', 6.4, 0.55])
  p.pose('item', 6.2, 3.7, N.ENTAME)
  // They wander within 2 of the middle of the room rather than sleep, and hang on the scene of the
  // masks next door.
  p.pose('monster', 4, 3.5, {
    ...groupe('The Unquiet', 'zombie', 'erre', N.MASQUES),
    count: 2,
    radius: 2,
    coriace: 0,
  })
}

/** A great bed, never slept in, and straw on the floor, where one hears it best. */
function cellule(p: Piece): void {
  p.paroi('E', [2.6, 'lit:0'], [4.3, 'candélabre'])
  p.paroi('O', [1.6, 'armoire:1'], [4, 'tableau:1'], [4, 'bougies'])
  p.paroi('S', [5.2, 'commode'])
  // The symbol lies almost under the straw, 0.3 across and 0.1 up from it, and so marks the bed on
  // the floor and not the one by the wall.
  p.meubler(['paille', 2.2, 3.6, 95], ['symbole:1', 2.5, 3.5])
  p.contre('N', 5.8, 'coffre').objet(N.ENTAME)
}
