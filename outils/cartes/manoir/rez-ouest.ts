// The ground floor's west wing, from the family's table to the servants' side of the wall. Supper was laid for the
// night of the fall, and everybody got up at once.
import { pages } from '../distribution'
import type { Piece } from '../interieur'
import * as N from './noms'
import { CH4, groupe, montrer } from './noms'
import type { Manoir } from './plan'

/**
 * This name and the next serve twice, for a message and for the group that depends on it: supper
 * for the gardener, the scullery for the cook. The shared constants keep both spellings the same.
 */
const SOUPER = 'Supper'
const SOUILLARDE = 'The Scullery'

/**
 * The errand runs through several rooms. Mme Thibodeau, in the communs, sends him for the
 * trophies' key. It lies in the pantry, whose message concerns groups in both wings, and with the
 * key in hand he gets her box of shells. The way down has just two things in it, placed here
 * without a function of its own.
 */
export function rezOuest({ bas }: Manoir): void {
  salleAManger(bas.salleAManger)
  serre(bas.serre)
  communs(bas.communs)
  couloir(bas.couloirOuest)
  office(bas.office)
  souillarde(bas.souillarde)
  cuisine(bas.cuisine)
  gardeManger(bas.gardeManger)
  escalier(bas.service)
  bas.descente.paroi('O', [9.8, 'graffiti:3'])
  bas.descente.meuble('bougies', 2.75, 9.3)
}

/**
 * The seats add up to the twelve of Jo's line: five chairs along one side, four along the other,
 * two more standing apart, and the armchair. Add or take away one and her count is wrong.
 */
function salleAManger(p: Piece): void {
  p.meubler(['lustre:0', 4.8, 5.2], ['table:0', 4.8, 3.9, 90], ['table:0', 4.8, 6.92, 270])
  // The sine, in radians, turns each chair by its place alone, so the disorder is the same at each
  // build. At v = 3, sin(21) is about 0.84, which gives 97.5 degrees. At 6.1, sin(42.7) is about
  // -0.96, which gives 81.4.
  for (const v of [3, 3.9, 4.8, 6.1, 7.8]) p.meuble('chaise', 3.85, v, 90 + 9 * Math.sin(7 * v))
  // These face the first row, half a turn away, and swing wider, up to 14 degrees. At v = 4.7,
  // sin(23.5) is almost -1, so that chair stands at 256.
  for (const v of [3, 4.7, 6.1, 7]) p.meuble('chaise', 5.8, v, 270 + 14 * Math.sin(5 * v))
  p.meubler(['chaise:1', 6.6, 3.8, 280], ['chaise:1', 2.9, 6.9, 70], ['fauteuil', 4.8, 1.85, 180])
  p.paroi('O', [3.4, 'cheminée:1'], [0.9, 'plante:1'], [5.8, 'tableau:5'])
  p.paroi('N', [2.2, 'armoire:0'], [4.6, 'tableau:4'], [8.8, 'armoire:0'])
  p.paroi('E', [3.2, 'console'], [3.2, 'tableau:6'], [9.6, 'tableau:2'])
  p.paroi('S', [3.3, 'console'], [3.3, 'tableau:7'])
  p.dire(
    SOUPER,
    { ...CH4, id: 'tri-m4m4sv', montre: montrer(p, 4.8, 6, 0.9), boite: [6.2, 0.3, 7.6, 10.7] },
    'Jo : Douze couverts. La viande est encore rose.',
    'Dada : Ils se sont tous levés en même temps. Regarde les chaises.',
  )
}

function serre(p: Piece): void {
  // Without the pass key this is the only way to the cellar: both sides of the statue stay free.
  p.meubler(['statue', 3.5, 5.4, 120], ['plante:1', 3.4, 3.9], ['racines:0', 3.4, 5.6])
  p.meubler(['plante:0', 1, 1], ['plante:1', 0.9, 2.6], ['plante:0', 1, 9.9], ['plante:1', 2.4, 10.1])
  p.meubler(['plante:1', 0.9, 8.2], ['plante:0', 6, 10], ['plante:2', 3.3, 6.6, 60], ['seau:1', 4.9, 0.7, 30])
  p.meubler(['sang:0', 4.2, 9.2, 20], ['plante:1', 6.1, 0.9])
  p.meubler(['plante:1', 0.9, 3.7, 200], ['plante:1', 0.9, 6.85, 130])
  p.meubler(['racines:0', 1.9, 9.1], ['racines:0', 1.9, 1.9, 90])
  p.paroi('E', [5.6, 'racines:1'], [2.2, 'outils:0'])
  p.contre('E', 3.9, 'caisses:1').objet(N.ENTAME)
  p.pose('light', 3.2, 7.6, { ...N.LUNE, power: 2.2 })
  p.pose('light', 3.4, 2.4, { ...N.LUNE, power: 1.4 })
  // He lies in wait beside the blood at 4.2, 9.2. His group depends on the supper message, so the
  // dining room comes before him.
  p.pose('monster', 4.2, 9.4, {
    ...groupe('Le jardinier', 'zombie', 'embuscade', SOUPER),
    radius: 1,
    coriace: 1,
  })
}

/** The rest of this wing, and the one person in the house who was never baptised. */
function communs(p: Piece): void {
  p.paroi('E', [3.2, 'cheminée:2'])
  p.paroi('N', [5.6, 'sonnettes'], [5.6, 'coffre'], [2.6, 'armoire:0'], [3.9, 'horloge'])
  p.paroi('S', [1.4, 'tableau:7'])
  // Each `avec` is measured from the table and not from the piece before it: two chairs at about
  // -0.8 and one at 0.8 sit across from each other.
  p.meuble('table:2', 5.8, 3.1)
    .avec('vaisselle:0', 0.6)
    .avec('chaise:2', -0.5, -0.8, 5)
    .avec('chaise:2', 0.5, -0.85, 350)
    .avec('chaise:2', 0.3, 0.8, 170)
  p.meubler(['tapis:1', 8, 3, 90], ['fauteuil', 1.2, 4.2, 50])
  p.contre('O', 1.9, 'table:1').radio('Radio des communs')
  // `texte` is for the first talk, `redit` for a return without the key, and `avec` for when he
  // holds what `requis` names, the key in the pantry's crate. `donne` cites an item by name, so
  // that item has to be posed as well, as it is just below.
  p.pose('npc', 8.5, 3.4, {
    ...CH4,
    name: 'Mme Thibodeau',
    role: 'gouvernante',
    behavior: 'parle',
    rot: 290,
    salut: 'Essuyez vos pieds.',
    texte: pages(
      'Mme Thibodeau : Quarante ans que je tiens cette maison, shérif. On ne m’a pas baptisée : il faut bien que quelqu’un dorme.',
      'Dada : Un garçon, seize ans, en rouge.',
      'Mme Thibodeau : À la cave. Le jeune Eli en porte la clé, et il est sorti. Celle des cellules est à la chapelle, mais il vous faudra les deux médaillons.',
      'Mme Thibodeau : Le cerf est aux trophées. J’en ai caché la clé dans mon garde-manger, et ces dames du dortoir m’ont pris mon passe. Par l’escalier de service. Sans bruit.',
    ),
    redit: 'Mme Thibodeau : Mon passe, au dortoir. Puis le garde-manger. Et ne touchez pas au cuisinier.',
    requis: N.CLE_DES_TROPHEES,
    avec: pages(
      'Mme Thibodeau : Gardez le passe. Prenez ceci, aussi : c’était pour les renards.',
      'Mme Thibodeau : Les trophées, c’est l’autre aile, après le piano. Si on vous appelle d’une autre pièce, n’y allez pas. La maison fait très bien les voix.',
    ),
    donne: N.BOITE.name,
  })
  // What she gives, posed at her own place. It keeps the name from `N.BOITE`, the one that her
  // `donne` cites. Another name here would break the match.
  p.pose('item', 8.5, 3.4, { ...N.BOITE, ...CH4, qty: 6, si: N.DONNE })
}

function couloir(p: Piece): void {
  p.paroi('N', [10.2, 'graffiti:3'], [13.7, 'graffiti:2'], [4.6, 'tableau:10'])
  p.paroi('S', [11.6, 'racines:1'], [2.9, 'seau:1'])
  p.meubler(
    ['sang:1', 14.4, 1.3, 85],
    ['bougies', 11, 0.5],
    ['tonneau:0', 0.8, 0.7],
    ['table:4', 4.6, 0.52],
    ['caisses:2', 2, 1.8, 20],
  )
  // what is behind the iron door shows under it
  p.pose('light', 12.1, 0.6, { ...N.LUNE, color: '#ff4a28', power: 1.5 })
  // The view is on the north wall at 12.1, right where the red light shines at 12.1, 0.6. The box
  // ends at 11.9, just short of the door.
  p.dire(
    'The Cellar Door',
    { ...CH4, montre: montrer(p, 12.1, 0, 1.1), id: 'tri-a2dyn3', boite: [10.5, 0.3, 11.9, 2.3] },
    'Jo : La porte de fer, là. Elle est tiède… Kevin ? Kevin, c’est la police !',
    'Dada : Trois pouces d’acier. Il nous faudra la clé.',
  )
  // Tied to the pantry's message, as the recital's audience is: one event concerns both wings.
  const reveil = groupe('The Footmen', 'zombie', 'erre', N.GARDE_MANGER)
  p.pose('monster', 3.6, 1.3, { ...reveil, count: 2, radius: 2 })
}

function office(p: Piece): void {
  p.paroi('O', [1.4, 'armoire:0'], [3.6, 'casier:0'])
  p.paroi('E', [1.6, 'plan de travail:3'], [3.8, 'bocaux:0'])
  p.paroi('N', [5.2, 'tableau:2'])
  p.paroi('S', [5.3, 'caisses:1'], [5.3, 'bougies'], [1.6, 'sonnettes'])
  p.meuble('table:5', 4.4, 2.7, 90).objet(
    N.ecrit(
      'Livre de l’office',
      '19 octobre. Souper pour douze. Monté de la cave : deux bordeaux, un seau de sève.',
      'Descendu à la cave : un agneau, six poules, le facteur. M. Crane demande qu’on ne l’écrive plus. Je l’écris parce que le compte doit être juste. Demain, descendre un —',
    ),
    0.35,
  )
}

function souillarde(p: Piece): void {
  p.paroi('O', [1.75, 'évier'])
  p.paroi('E', [1.75, 'plan de travail:2'], [1.75, 'casseroles:0'])
  p.meubler(['seau:1', 1.3, 0.6], ['tonneau:1', 1.3, 2.95], ['bougies', 4.2, 0.5])
  // It has no words and no view, but its name matters: the cook's group in the kitchen depends on
  // it. Without this call, that group would refer to a message that is not there.
  p.dire(SOUILLARDE, { ...CH4 })
}

function cuisine(p: Piece): void {
  // Pans hang on the wall, so they can share a counter's distance, 6.9 here. The same pair comes
  // again at 3.3 on the east wall and at 2.2 on the west: move both together.
  p.paroi('N', [3.4, 'poêle'], [1.6, 'plan de travail:3'], [6.9, 'plan de travail:0'], [6.9, 'casseroles:0'])
  p.paroi('E', [1.4, 'armoire:0'], [3.3, 'plan de travail:1'], [3.3, 'casseroles:0'], [5.6, 'bocaux:1'])
  p.paroi('O', [3.8, 'évier'], [2.2, 'plan de travail:2'], [2.2, 'casseroles:0'], [5.2, 'seau:0'])
  p.paroi('S', [5.1, 'crochets:0'], [0.8, 'tonneau:0'])
  p.meuble('table:2', 5.2, 3.4).avec('casseroles:1').avec('chaise:2', -1.4, 0.2, 70).avec('vaisselle:1', 0.6)
  p.meubler(['billot', 7.6, 3.6, 80], ['sang:0', 7.2, 3.2, 140], ['caisses:1', 4.9, 0.5])
  p.paroi('S', [9.6, 'caisses:1'], [9.6, 'bougies'])
  p.meubler(['chaise:1', 4.6, 4.7, 200], ['sang:1', 4.1, 2.2, 110])
  p.pose('light', 1.3, 5, { ...N.LUNE, power: 0.7 })
  // He sleeps before the stove, which is also at 3.4. His `coriace` is 2, against the gardener's 1
  // and the 0 of the guest in the salon.
  p.pose('monster', 3.4, 1.8, {
    ...groupe('Le cuisinier', 'zombie', 'dort', SOUILLARDE),
    radius: 1,
    coriace: 2,
  })
}

function gardeManger(p: Piece): void {
  p.paroi('O', [1.1, 'bocaux:0'], [2.6, 'bocaux:1'])
  p.paroi('E', [1.9, 'crochets:0'])
  // The key that Mme Thibodeau's `requis` waits for. Both use the same constant, and without this
  // one her second talk and her gift would be out of reach.
  p.meuble('caisses:1', 2.5, 2.25).objet(
    N.cle(
      N.CLE_DES_TROPHEES,
      'Elle sent la saumure. Sur l’étiquette : « Trophées, aile est. Ne pas rendre à M. Crane. »',
    ),
  )
  p.paroi('S', [1.3, 'tonneau:0'], [3.3, 'bougies'], [2.6, 'casseroles:0'])
  // The footmen depend on this name, and in the east wing so do the recital, its audience and the
  // salon's guest. The box ends at 1.8, short of the crate at 2.25, so who comes from the north
  // side crosses it before he reaches the key.
  p.dire(
    N.GARDE_MANGER,
    { ...CH4, boite: [1.5, 0.3, 3.5, 1.8] },
    'Dada : Les sonnettes, dans les communs. Toutes à la fois.',
  )
}

function escalier(p: Piece): void {
  p.paroi('E', [1.4, 'caisses:0'], [8.6, 'graffiti:4'], [9.9, 'seau:1'], [3.1, 'outils:1'])
  p.meuble('bougies', 2.2, 8.6)
  // The view, 1, 8.2, lies inside the box itself, by the candles at 2.2, 8.6.
  p.dire(
    'The Back Stairs',
    { ...CH4, id: 'tri-l77471', montre: montrer(p, 1, 8.2, 1), boite: [0.3, 8, 4.5, 9.6] },
    'Jo : Vas-y. Je garde l’escalier. Si tu tires, je ne monte pas : je compte les coups.',
  )
}
