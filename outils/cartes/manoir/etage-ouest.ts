// Upstairs, west and north: where the faithful sleep, and the family's rooms, which nobody has dared to change.
import type { Piece } from '../interieur'
import * as N from './noms'
import { CH4, groupe, montrer } from './noms'
import type { Manoir } from './plan'

/**
 * Each of these names crosses a threshold. One Breath is set off in the passage and concerns the
 * sisters in the dormitory; Wet Feet is set off in the dormitory and concerns the bather in the
 * passage; The Boudoir is set off there and concerns Edmund in the bedroom. Rename the scene
 * without the group and the link is gone.
 */
const SOUFFLES = 'One Breath'
const BAIN = 'Wet Feet'
const BOUDOIR = 'The Boudoir'

export function etageOuest({ haut }: Manoir): void {
  haut.service.paroi('E', [5.5, 'graffiti:0'], [9.6, 'chaise:2'], [5.5, 'bougies'])
  couloir(haut.couloirOuest)
  dortoir(haut.dortoir)
  gouvernante(haut.gouvernante)
  bain(haut.bain)
  amis(haut.amis)
  enfants(haut.enfants, haut.lingerie)
  chambre(haut.chambre)
  boudoir(haut.boudoir)
}

/**
 * Used twice, going to the dormitory and coming out of it, so it holds groups that hang on scenes
 * elsewhere: one on the masks in the east wing, one on the chest in the dormitory.
 */
function couloir(p: Piece): void {
  p.paroi('N', [5.6, 'graffiti:1'], [2.4, 'tableau:11'], [10.3, 'graffiti:2'])
  p.paroi('S', [6.3, 'tableau:16'], [15, 'tableau:7'], [15, 'console'])
  p.meubler(['tapis:2', 5, 1.3, 90], ['tapis:2', 13.4, 1.3, 90], ['bougies', 7.3, 0.5], ['table:4', 0.7, 0.7])
  // The box is a strip across the passage, 1.8 long and 2 wide, from 10 to 11.8, so that one can
  // hardly pass without hearing them breathe.
  p.dire(
    SOUFFLES,
    { ...CH4, id: 'tri-n4i6iy', montre: montrer(p, 8.5, 0, 1.1), boite: [10, 0.3, 11.8, 2.3] },
    'Dada : Ça respire, au bout du couloir. Plusieurs poitrines, un seul souffle.',
  )
  // They have come to try his mask on him, and see him at the attic door. They won't follow him off their storey.
  p.pose('monster', 6.5, 1.3, {
    ...groupe('The Fitting', N.SECTE, 'dort', N.MASQUES),
    count: 3,
    arme: 'mixte',
    rot: 90,
  })
  // Stands at 12.5 in the passage and not in the bathroom, without moving, until the pass key's
  // scene. By then she is between the player and the way he came.
  p.pose('monster', 12.5, 1.3, { ...groupe('La baigneuse', 'zombie', 'immobile', BAIN), radius: 1 })
}

/** Three of them keep watch over the sleepers' beds with their faces to the wall; the pass key lies behind their backs. */
function dortoir(p: Piece): void {
  // Six beds along the west wall and three along the east, each 1.85 from the next: 0.95, 2.8,
  // 4.65 and so on to 10.2. Leaving one out opens a gap in the row.
  for (const v of [0.95, 2.8, 4.65, 6.5, 8.35, 10.2]) p.contre('O', v, 'lit:2')
  for (const v of [2.85, 4.7, 6.55]) p.contre('E', v, 'lit:2')
  p.meubler(['paille', 5.2, 9.7, 80], ['seau:0', 2.7, 3.8], ['chaise:2', 5.7, 6.1, 120])
  p.paroi(
    'N',
    [6.9, 'graffiti:0'],
    [6.3, 'bougies'],
    [7.6, 'bougies'],
    [9.5, 'armoire:1'],
    [3.5, 'graffiti:4'],
  )
  p.meuble('bougies', 4.4, 5.4)
  p.pose('light', 4.8, 6, N.LUEUR)
  p.paroi('S', [5.4, 'graffiti:1'])
  // These two beds stand out in the room at v 4.4 and 7.9, on either side of the chest at 6.3, and
  // make a nook of it.
  p.meubler(
    ['lit:2', 5.1, 4.4, 268],
    ['lit:2', 5.1, 7.9, 272],
    ['table:4', 3.2, 10.3],
    ['candélabre', 4.9, 0.6],
  )
  p.meubler(['symbole:1', 6.9, 2.4], ['tonneau:1', 9.8, 8.4], ['seau:1', 9.8, 9.3])
  // About 4.8 from the sisters: 2.5 across and 4.1 down. Near enough to be tense, with their backs
  // turned this way.
  p.meuble('coffre', 4.4, 6.3, 270).objet(
    N.cle(
      N.PASSE,
      'Usé par quarante ans de rondes. Il ouvre le garde-manger, l’office et toutes les portes de service.',
    ),
    0.2,
  )
  // The box surrounds the chest, 2.6 to 6.2 by 4.5 to 8.1, so fetching the pass key is what tips
  // the tub over. The noise belongs to the passage, where the bather has been placed.
  p.dire(
    BAIN,
    { ...CH4, montre: montrer(p, 8.5, 11, 1.1), boite: [2.6, 4.5, 6.2, 8.1] },
    'De l’autre côté du couloir, un baquet se renverse. Puis des pieds mouillés, sur le parquet.',
  )
  p.pose('monster', 6.9, 2.2, {
    ...groupe('The Sisters', N.SECTE, 'dort', SOUFFLES),
    count: 3,
    arme: 'machette',
  })
}

function gouvernante(p: Piece): void {
  p.paroi('E', [3.9, 'lit:2'], [1.2, 'armoire:1'], [3.9, 'tableau:7'])
  p.paroi('S', [3.2, 'commode'], [1.7, 'tableau:2'], [4.7, 'chaise:2'])
  p.paroi('N', [2, 'horloge'], [5.3, 'sonnettes'])
  p.meubler(['tapis:1', 3.2, 2.8], ['fauteuil', 1.1, 4.2, 55], ['plante:1', 0.8, 0.8])
  // The letter is also the player's hint for the dormitory: one can walk behind the women's backs.
  // If the sisters are given another behaviour, this text has to change too.
  p.contre('O', 2.4, 'coffre')
    .objet(N.TROUSSE, -0.25)
    .objet(
      N.ecrit(
        'Lettre jamais postée',
        'Le 12 octobre. Ma chère Odile, je rentre à Madawaska à la Toussaint, cette fois c’est dit.',
        'Les dames du dortoir prient toute la nuit, le nez au mur. On passe dans leur dos sans qu’elles bronchent, pourvu qu’on marche. Mais qui remontera les pendules, si je —',
      ),
      0.25,
    )
}

/**
 * The tub stands here, but its owner doesn't: the passage places her.
 */
function bain(p: Piece): void {
  p.meubler(
    ['tonneau:1', 0.65, 4.7],
    ['sang:2', 1.7, 4, 70],
    ['seau:0', 0.8, 3.45, 90],
    ['chaise:2', 3.3, 4.6, 310],
  )
  p.paroi('E', [2.8, 'commode'])
  p.paroi('O', [3.9, 'graffiti:3'], [1.9, 'évier'])
}

/** Kevin's first night. They were kind to him. */
function amis(p: Piece): void {
  p.paroi('S', [3, 'lit:0'], [1.3, 'table:4'])
  p.paroi('E', [2, 'armoire:1'], [4.6, 'cheminée:1'])
  p.paroi('O', [5, 'tableau:3'], [7.6, 'graffiti:4'])
  p.meubler(['tapis:0', 2.9, 4.6, 90], ['chaise:1', 2.4, 3.4, 200], ['sang:1', 1.9, 3, 5])
  // The dishes are 0.2 to one side of the middle and the note 0.35 to the other, so 0.55 lies
  // between them and the note stays easy to pick out.
  p.contre('O', 5, 'table:5')
    .avec('vaisselle:1', 0.2)
    .objet(
      N.ecrit(
        'Mot de Kevin',
        'Mercredi, je crois. Maman, ça va, ils sont gentils. J’ai eu de la tarte. Ils disent que je l’ai vue le premier et que ça fait de moi quelqu’un.',
        'Ils veulent que je boive un truc. J’ai dit demain. Si quelqu’un trouve ça : j’ai mis l’antivol, le code c’est 1977. On frappe —',
      ),
      -0.35,
    )
}

function enfants(p: Piece, lingerie: Piece): void {
  p.paroi('N', [4.6, 'lit:2'], [6.4, 'lit:2'], [8.6, 'armoire:1'], [5.5, 'tableau:12'])
  p.paroi('O', [4.6, 'commode'], [2.6, 'tableau:6'])
  p.paroi('E', [5.8, 'bibliothèque:3'])
  p.meubler(['tapis:1', 5, 4.8], ['ours', 1, 6.6, 60], ['bougies', 5, 4.9], ['fauteuil:1', 7.6, 6.5, 320])
  // Three chairs turned towards the candles at 5, 4.9, from the west, north and south. The scene
  // below looks at that very point, closely, with just 0.15 around it.
  p.meubler(['chaise:2', 4.1, 4.8, 90], ['chaise:2', 4.9, 4, 180], ['chaise:2', 5, 5.8, 0])
  p.meuble('table:4', 5.5, 0.5)
  p.paroi('S', [3.3, 'coffre'], [5.4, 'chevalet:2'])
  p.dire(
    'The Nursery',
    { ...CH4, montre: montrer(p, 5, 4.9, 0.15), id: 'tri-ye9rcg', boite: [5.6, 0.3, 7.6, 7.2] },
    'Dada : Pas un enfant ici depuis quatre-vingts ans. Et les bougies sont de ce soir.',
  )

  lingerie.paroi('O', [1.4, 'armoire:1'])
  lingerie.paroi('E', [1.6, 'crochets:1'])
  lingerie.contre('N', 2, 'coffre').objet(N.ENTAME).avec('table:4', 0.9, 0.05)
}

function chambre(p: Piece): void {
  p.paroi('N', [5.5, 'lit:0'], [3.9, 'table:4'], [0.9, 'plante:0'])
  p.paroi('O', [5.5, 'cheminée:1'], [2.4, 'tableau:0'], [9, 'armoire:1'])
  p.paroi('E', [6.6, 'commode'], [9, 'tableau:1'], [9, 'canapé:1'])
  p.paroi('S', [2.6, 'tableau:17'], [2.6, 'console'], [7.7, 'horloge'])
  p.paroi('N', [7.1, 'table:4'], [8.2, 'racines:1'])
  p.meubler(['sang:1', 5.9, 4.4, 10], ['chaise:1', 7.2, 6.2, 250], ['buste', 0.6, 3.6, 90])
  p.meubler(
    ['tapis:0', 4.6, 5.4],
    ['fauteuil', 2.5, 4, 235],
    ['fauteuil:1', 2.6, 7.1, 305],
    ['racines:0', 5.5, 1.6],
  )
  // At the foot of the bed, on the same u of 5.5, and turned round to open towards the room.
  p.meuble('coffre', 5.5, 2.8, 180)
  p.pose('light', 4, 1.8, N.LUEUR)
  // He stands still at 7.6, in full view of whoever crosses to the boudoir, and depends on the
  // scene in there. He is met on the way out, when there is no other way to go.
  p.pose('monster', 5.5, 7.6, {
    ...groupe('Edmund Ashford', 'zombie', 'immobile', BOUDOIR),
    radius: 1,
    coriace: 1,
  })
}

/** A dead end with something worth having in it. */
function boudoir(p: Piece): void {
  p.paroi('E', [1.6, 'armoire:1'], [5.4, 'canapé'], [5.4, 'tableau:9'], [8.4, 'tableau:5'])
  p.paroi('S', [1.8, 'commode'])
  p.meubler(['tapis:2', 1.5, 5.8], ['chaise:1', 2.4, 8.6, 20], ['candélabre', 0.5, 0.6])
  // The letter is shifted 0.25 on the lid; its talk of Edmund in the next room tells the reader
  // what he has just walked past.
  p.contre('O', 8.2, 'coffre').objet(
    N.ecrit(
      'Dernière lettre de Margaret',
      '2 mai 1902. Edmund, nous t’avons enterré mardi. Je te prie de ne plus monter.',
      'Je t’entends dans la chambre, à côté, qui cherches tes pantoufles. J’ai pris les balles de ta carabine. Je sais maintenant qu’une fois ne suffit pas.',
    ),
    0.25,
  )
  // A scene without a line or a look. It exists for its name, which Edmund waits for, and its box
  // covers the floor round the chest, 0.3 to 3.3 by 7 to 10.7. It may seem empty, but without it
  // nothing would set him off.
  p.dire(BOUDOIR, { ...CH4, boite: [0.3, 7, 3.3, 10.7] })
}
