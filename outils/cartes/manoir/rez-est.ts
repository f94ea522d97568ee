// The ground floor's east wing: the rooms that the Ashfords showed to guests. Jo walks in with him.
import { JO, pages } from '../distribution'
import type { Piece } from '../interieur'
import * as N from './noms'
import { CH4, groupe, montrer } from './noms'
import type { Manoir } from './plan'

const PORTE_DES_TROPHEES = 'The Trophy Door'
const TROPHEES = 'The Trophies'

/**
 * Each room has its own function, but the story ties them together by name. The library's scene is
 * the condition for the cap in the trophy room, and the pantry's message in the west wing is the
 * one that the recital, its audience and the salon's guest depend on.
 */
export function rezEst({ bas }: Manoir): void {
  musique(bas.musique)
  salon(bas.salon)
  couloir(bas.couloirEst)
  trophees(bas.trophees)
  bibliotheque(bas.bibliotheque)
}

function musique(p: Piece): void {
  p.meubler(['piano', 7, 5.8, 345], ['tapis:1', 4.4, 3.7], ['candélabre', 8.6, 5.3], ['lustre:0', 5, 3.7])
  p.meubler(
    ['chaise', 3.9, 5.2, 95],
    ['chaise', 3.9, 6.1, 85],
    ['chaise', 2.8, 5.3, 92],
    ['chaise:1', 2.5, 6.3, 100],
  )
  // On a wall one number places a thing, the distance along it: for 'N' that is the room's x, for
  // 'O' its y.
  p.paroi('N', [5, 'cheminée:1'], [2, 'canapé'], [2, 'tableau:1'], [8.2, 'tableau:7'], [9.3, 'buste'])
  p.paroi('O', [6.6, 'plante:1'])
  p.meuble('fauteuil', 7.1, 1.1, 215)
  p.contre('S', 4.9, 'coffre').objet(
    N.ecrit(
      'Programme d’un récital',
      'Noël 1891. Mme Ashford au piano. Au dos, au crayon :',
      '« Je ne peux plus jouer qu’à dix-huit battements par minute. Quoi que je commence, la maison me ramène à sa mesure. Edmund trouve que je fais des progrès. »',
    ),
  )
  // The message and the sleepers below both take the pantry's name, so they depend on the same
  // event. `variante` has to spell 'The Audience' exactly as the group does. The view is aimed at
  // 6.2, 4.4, where the three are posed: move one and the other has to follow.
  p.dire(
    'The Recital',
    {
      ...CH4,
      montre: montrer(p, 6.2, 4.4, 1.2),
      id: 'tri-gn2c4u',
      boite: [0.8, 0.3, 2.2, 7.1],
      si: N.GARDE_MANGER,
      variante: 'The Audience',
    },
    'Jo : On a sonné, alors ils sont passés au salon. Ils attendent que ça commence.',
  )
  // to the right of who comes in from the hall, and looks past his own back
  p.pose('monster', 6.2, 4.4, {
    id: 'mon-0g0e9l',
    ...groupe('The Audience', 'zombie', 'dort', N.GARDE_MANGER),
    count: 3,
    radius: 2,
  })
}

/** Under the dust sheets. Seen empty on the way in. */
function salon(p: Piece): void {
  p.meubler(
    ['canapé:1', 4, 5.7, 0],
    ['fauteuil:1', 5.7, 3.9, 285],
    ['fauteuil:1', 1.6, 6.2, 40],
    ['tapis:0', 3.9, 4],
  )
  p.meubler(['table:4', 5.8, 5.6], ['fauteuil:1', 5.9, 1.2, 220])
  p.paroi('N', [1.3, 'horloge'], [5.3, 'tableau:9'])
  p.paroi('O', [1.2, 'tableau:12'], [5.8, 'tableau:2'])
  // `power` stands after the spread, so 1.8 replaces any strength that `N.LUNE` carries. Put
  // before it, the constant's own could win.
  p.pose('light', 4, 4.2, { ...N.LUNE, power: 1.8 })
  p.pose('item', 6.2, 2.6, N.ENTAME)
  // It waits in the moonlight, 0.1 from the lamp's 4, 4.2. Its tie to the pantry's message is what
  // leaves the room empty earlier on.
  p.pose('monster', 3.9, 4.2, {
    ...groupe('The Guest', 'créature', 'embuscade', N.GARDE_MANGER),
    radius: 1,
    coriace: 0,
  })
}

function couloir(p: Piece): void {
  p.paroi('N', [3.4, 'tête de cerf:0'], [6.6, 'tête de cerf:3'], [10.4, 'tableau:13'], [14.6, 'tableau:15'])
  p.paroi('S', [5, 'tableau:10'], [9, 'console'], [9, 'tableau:2'])
  p.paroi('O', [1.3, 'ours'])
  p.meubler(
    ['tapis:2', 7, 1.3, 90],
    ['tapis:2', 11.2, 1.3, 90],
    ['candélabre', 1.7, 0.5],
    ['plante:1', 16.1, 0.75],
  )
  // The view goes to 0.6, 1.3, just before the bear at 1.3 on the west wall, while the box lies
  // between 7 and 8.5: he is shown from well down the corridor.
  p.dire(
    PORTE_DES_TROPHEES,
    { ...CH4, montre: montrer(p, 0.6, 1.3, 1.2), boite: [7, 0.3, 8.5, 2.3] },
    'Jo : Harlan, au bout du… Non. Il est empaillé. J’ai failli abattre un ours empaillé.',
  )
}

function trophees(p: Piece): void {
  p.paroi('N', [5, 'cheminée:2'], [2.4, 'tête de cerf:1'], [7.6, 'râtelier'], [9.1, 'ours'])
  p.paroi('O', [1.4, 'tête de cerf:0'], [2.9, 'tête de cerf:3'], [7.5, 'râtelier'])
  p.paroi('E', [2, 'tête de cerf:0'], [3.9, 'tête de cerf:2'])
  p.paroi('S', [2.4, 'tableau:0'], [7.6, 'tête de cerf:1'], [7.6, 'canapé'])
  p.meubler(['tapis:0', 5, 3], ['fauteuil', 3.3, 2.5, 50], ['fauteuil', 6, 2.4, 320], ['table:4', 2.3, 1.8])
  p.pose('light', 5, 3.6, N.LUEUR)
  p.pose('light', 7.5, 1.9, { ...N.LUEUR, power: 1.4 })
  // The stag is one half of what the chapel asks for. The doe, given in the library, is the other.
  p.meuble('coffre', 5, 4.4, 180).objet(
    N.cle(
      N.CERF,
      'Un cerf de bronze, gueule ouverte. La moitié de ce que demande la chapelle. Il irait aussi sur la porte du hall.',
    ),
  )
  p.contre('S', 2.4, 'coffre').objet(N.CARTOUCHES)
  // The view, 7.6, 0.3, is the gun rack's place on the north wall. If the rack moves, the line
  // about the missing rifle needs the new place.
  p.dire(
    TROPHEES,
    { ...CH4, montre: montrer(p, 7.6, 0.3, 1.3), id: 'tri-riqg53', boite: [0.3, 6.2, 9.7, 7.9] },
    'Jo : Il manque un fusil au râtelier. Et il y a de la lumière à côté.',
    'Dada : Le médaillon d’abord.',
  )
  // beside the lamp, on the side of who comes back from the library
  p.meuble('table:4', 6.1, 4.9).objet(
    {
      id: 'ite-e5b40h',
      ...N.CHARGEUR,
      name: 'Casquette et chargeur de Jo',
      qty: 15,
      ...CH4,
      si: N.JO_ENLEVEE,
    },
    0.13,
    -0.17,
  )
  // One find, told in two ways. The wording for `N.RADIO_DU_FBI` drops the last line, which would
  // send him to the dome for the radio.
  p.dire(
    'Her Cap',
    {
      ...CH4,
      montre: montrer(p, 6.2, 4.8, 0.8),
      id: 'tri-nsebwf',
      boite: [5.8, 0.3, 8, 8.7],
      si: N.JO_ENLEVEE,
      variante: N.RADIO_DU_FBI,
      texteVariante: 'Dada : Sa casquette. Son chargeur, plein. Elle n’a pas tiré.',
    },
    'Dada : Jo ! … Sa casquette. Son chargeur, plein. Elle n’a pas tiré.',
    'Dada : La radio du camp porterait, depuis la coupole. L’escalier de la bibliothèque.',
  )
  // The group depends on the literal 'Her Cap', the name of the message above. No constant joins
  // the two, so a rename has to be made in both places.
  p.pose('monster', 2.2, 5, {
    ...groupe('Those Who Waited', N.SECTE, 'immobile', 'Her Cap'),
    count: 2,
    arme: 'machette',
    rot: 90,
  })
}

function bibliotheque(p: Piece): void {
  // The cases stand 1.95 apart: 1.2, 3.15, 5.1, 7.05, 9. Two steps more would give 12.9, right
  // beside the door that the scene shows at 13.5.
  p.paroi(
    'O',
    [1.2, 'bibliothèque:0'],
    [3.15, 'bibliothèque:0'],
    [5.1, 'bibliothèque:1'],
    [7.05, 'bibliothèque:0'],
    // none beside the door, which must be seen to shut and to open
    [9, 'bibliothèque:0'],
  )
  p.paroi('N', [1.9, 'bibliothèque:0'], [3.85, 'bibliothèque:0'])
  p.paroi('S', [3.6, 'cheminée:1'], [6, 'bibliothèque:2'])
  p.paroi('E', [11.1, 'bibliothèque:0'])
  p.meubler(
    ['globe', 5.7, 13.2],
    ['fauteuil', 4.7, 14.1, 215],
    ['tapis:1', 3.3, 12.6, 90],
    ['candélabre', 4.7, 6.3],
  )
  p.pose('light', 2.8, 4.2, N.LUEUR)
  // left of who comes in by the door, or his own back hides what lies on it
  p.meuble('table:1', 2, 10.2, 270).avec('chaise', 0, 0.85, 190).avec('coussin', -0.36, 0.1)
  p.meuble('table:1', 2.8, 4.6, 90)
    .avec('chaise:1', 0.2, 1.2, 160)
    .objet(
      N.ecrit(
        'Ashford Family Journal (1891)',
        '3 novembre 1891. Elle bat. Je l’ai couverte d’une cave, et la cave d’une maison. La nuit, elle dit deux mots ; j’en ai fait le nom du domaine.',
        '9 février. La sève d’érable ne lui suffit plus. Quand elle a faim, elle s’ouvre comme une fleur, et l’on voit le rouge. Un tisonnier, à cet instant, l’a fait hurler. Je ne recommencerai pas. J’ai fait descendre la petite Agnès.',
      ),
      -0.5,
    )
  // One view as a string, used plain or with a state added. The five views keep pace with the five
  // lines spoken: the door shut for the bolt, Jo, the door for the voice, the door open once the
  // bolt has slid, and Jo as she goes. A new line needs its own view, or those after it slip.
  const porte = montrer(p, 0, 13.5, 1.1)
  // `donne` lists two names parted by '; ', and both are posed below under the same constants. In
  // `fuite` four bars leave the first four pages empty, so Jo's run falls on the fifth. Its points
  // are written out and not reckoned from `p`: if the room moves, they stay behind.
  p.dire(
    N.JO_ENLEVEE,
    {
      ...CH4,
      montre: pages(`${porte},fermée`, JO.name, porte, `${porte},ouverte`, JO.name),
      id: 'tri-yhkr4xq',
      kind: 'cinématique',
      boite: [0, 7.6, 7, 10.1],
      donne: `${N.BICHE}; ${N.CLE_DE_L_OBSERVATOIRE}`,
      fuite: '||||Jo:45.6,20.8>44,19.5>41.5,19.5>38,20.4>38,23.3>35,23.3',
    },
    'Dada : J’ai poussé le verrou derrière nous. Cinq minutes de paix.',
    'Jo : Regarde, sous la lampe : la biche, et une clé avec une lune. Posées là comme pour nous. Tiens.',
    'Une voix : Madame l’adjointe ? C’est Kevin. J’ai froid. Je suis juste derrière la porte.',
    'Dada : Jo. Le verrou vient de s’ouvrir tout seul. Jo, il est à la cave, ce n’est pas…',
    'Jo : Et si c’est lui ? J’arrive, Kevin !',
  )
  // Spread into both keys, so that the two depend on one and the same condition.
  const donne = { si: N.DONNE }
  p.pose('item', 3.2, 10, {
    ...N.cle(
      N.BICHE,
      'Une biche de bronze, les yeux clos. L’autre moitié. Elle est encore chaude de la main de Jo.',
    ),
    ...donne,
  })
  p.pose('item', 3.2, 10.4, {
    ...N.cle(
      N.CLE_DE_L_OBSERVATOIRE,
      'Elle ouvre l’aile de Crane, à l’étage, et la coupole, au bout du grenier.',
    ),
    ...donne,
  })
}
