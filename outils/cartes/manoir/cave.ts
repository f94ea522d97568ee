// Chapter 6: what they built over. One way down, which is also the way out with three minutes on the clock: wine,
// bones, the font, the cells, a last warm room, the roots, the Heart.
import { CRANE, JO, KEVIN, pages } from '../distribution'
import type { Piece } from '../interieur'
import * as N from './noms'
import { CH6, montrer } from './noms'
import type { Manoir } from './plan'

/**
 * These names tie a scene to the monsters that depend on it, often in another room: the scene at
 * the foot of the stairs is named by the groups among the wine and the bones, and the one among
 * the bones by the group at the font. Both ends must use the same string.
 */
const DESCENTE = 'The Descent'
const OSSEMENTS = 'The Bones'
const COEUR = 'The Heart'

/**
 * Same arguments as the shared groupe, with the chapter's fields added. CH6 is spread last, so it
 * wins wherever both set a field.
 */
const groupe = (...quoi: Parameters<typeof N.groupe>) => ({ ...N.groupe(...quoi), ...CH6 })

/**
 * Goes through the rooms in the order of the way down. Positions are counted from the corner of
 * the room that places them, so a room can be moved in the plan without touching its furniture;
 * Jo's way out, further on, is the exception.
 */
export function cave({ cave }: Manoir): void {
  cave.pied.paroi('E', [1.1, 'racines:1'])
  cave.pied.meuble('bougies', 2.7, 0.5)
  cave.pied.dire(
    DESCENTE,
    { ...CH6, boite: [0.2, 0.2, 3, 2.4] },
    'Dada : Il fait chaud. Ça sent la cabane à sucre.',
  )
  vins(cave.vins)
  ossuaire(cave.ossuaire)
  baptistere(cave.baptistere, cave.vestiaire)
  geole(cave.geole, cave.cellules)
  chaufferie(cave.chaufferie, cave.soute)
  coeur(cave.coeur)
}

function vins(p: Piece): void {
  p.paroi('N', [1.6, 'casier:0'], [3.7, 'casier:1'], [5.8, 'casier:0'])
  p.paroi('E', [4, 'casier:0'], [6.1, 'casier:0'], [8.2, 'tonneau:0'], [9.3, 'tonneau:1'])
  p.paroi('O', [3.4, 'tonneau:0'], [4.4, 'tonneau:0'], [6, 'racines:1'], [8.2, 'tonneau:3'])
  p.paroi('S', [5.4, 'casier:1'], [7.5, 'casier:0'])
  // Racks stand back to back, the second turned round and 0.52 further south. With u at 4.2 and
  // 6.3 that makes four of them, in a double row across the cellar.
  for (const u of [4.2, 6.3]) p.meubler(['casier:0', u, 4.6], ['casier:0', u, 5.12, 180])
  p.meubler(
    ['racines:0', 3, 8],
    ['candélabre', 3.6, 10.3],
    ['table:4', 7.6, 0.7],
    ['tonneau:2', 5.4, 7.9, 60],
  )
  p.meuble('caisses:1', 7.4, 8).objet({ ...N.CHARGEUR, ...CH6 })
  // The fields after the spread override what groupe returns, so radius and coriace have to stay
  // below it.
  p.pose('monster', 8.6, 6.6, {
    ...groupe('Le maître d’hôtel', 'zombie', 'embuscade', DESCENTE),
    radius: 1,
    coriace: 1,
  })
}

function ossuaire(p: Piece): void {
  p.pose('light', 4, 3, N.LUEUR)
  p.paroi('O', [2.9, 'os'], [6.8, 'cocon:0'], [3.8, 'chaînes'])
  // right of the way, or his own back hides it
  const portant = [1.45, 4.95] as const
  // The spread needs a tuple of known length, which is what the const assertion gives; a plain
  // array of numbers would not compile here. The scene below aims at the same pair, so moving the
  // rack moves the look with it.
  p.meuble('portant', ...portant, 20)
  p.paroi('E', [1.6, 'crochets:1'], [3.8, 'graffiti:3'])
  p.paroi('S', [2.6, 'os'], [4.6, 'cocon:1'], [6.6, 'os'], [8.6, 'racines:1'])
  p.paroi('N', [5, 'os'], [6.6, 'graffiti:4'], [8.4, 'cocon:2'], [6.6, 'bougies'])
  p.meubler(
    ['statue', 5.4, 4.2, 315],
    ['bougies', 4.5, 3.4],
    ['racines:0', 8, 5.6],
    ['candélabre', 9.8, 4.9],
    ['os', 6.5, 3.6, 70],
    ['os', 5.5, 5.5, 160],
    ['sang:1', 7.6, 6.9, 80],
  )
  p.dire(
    OSSEMENTS,
    { ...CH6, montre: montrer(p, ...portant, 1.2), id: 'tri-t58xhn', boite: [0.3, 1.5, 10.2, 3] },
    'Dada : Un tablier. Une sacoche de facteur. Cent ans de gens qui avaient quitté le comté.',
  )
  // She stands inside the box of the scene above (0.3 to 10.2 by 1.5 to 3) but hangs on the
  // earlier one, from the foot of the stairs. Her ambush is therefore set before anyone reaches
  // this room.
  p.pose('monster', 8, 2.6, { ...groupe('Agnes', 'créature', 'embuscade', DESCENTE), radius: 1, coriace: 0 })
}

function baptistere(p: Piece, vestiaire: Piece): void {
  // The font is the middle of the room, and what stands round it is mirrored about 6.75: pews at
  // 3.4 and 10.1 add up to 13.5, and their turns of 135 and 225 to 360. The south-east corner is
  // left without a statue.
  p.meubler(['symbole:0', 6.75, 6.75], ['bassin de sève', 6.75, 6.75])
  p.meubler(['statue', 1.2, 1.2, 135], ['statue', 12.3, 1.2, 225], ['statue', 1.2, 12.3, 45])
  p.meubler(
    ['candélabre', 5.2, 12.8],
    ['candélabre', 8.3, 12.8],
    ["banc d'église", 3.4, 3.4, 135],
    ["banc d'église", 10.1, 3.4, 225],
  )
  p.paroi('N', [6.75, 'autel'], [3.6, 'graffiti:1'], [9.9, 'graffiti:5'])
  p.paroi('E', [3.6, 'racines:1'], [6.6, 'racines:1'])
  p.pose('monster', 6.75, 3, {
    ...groupe('The Godparents', N.SECTE, 'dort', OSSEMENTS),
    count: 3,
    arme: 'mixte',
  })

  vestiaire.paroi(
    'E',
    [1.8, 'crochets:1'],
    [4.4, "banc d'église"],
    [4.4, 'graffiti:1'],
    [6.2, 'tête de cerf:2'],
  )
  vestiaire.meuble('tapis:2', 2, 3.6)
  vestiaire.paroi('N', [1.6, 'armoire:1'])
  vestiaire.paroi('O', [1.8, 'candélabre'])
  // The two finds share one chest and are shifted a quarter either way, or they would lie on top
  // of each other.
  vestiaire
    .contre('S', 2, 'coffre')
    .objet({ ...N.CARTOUCHES, ...CH6 }, -0.25)
    .objet({ ...N.TROUSSE, ...CH6 }, 0.25)
}

/**
 * Expects four cells in a fixed order: the second is Kevin's and the third Jo's. With fewer, the
 * names taken out below would be undefined and the first call on one would throw.
 */
function geole(p: Piece, cellules: readonly Piece[]): void {
  p.paroi('N', [6.5, 'graffiti:2'], [11, 'racines:1'], [14.6, 'chaînes'])
  // so close to the wall that one runs past them
  p.meubler(['candélabre', 8.9, 0.33, 180], ['candélabre', 13.2, 0.33, 180])
  p.paroi('O', [1.25, 'chaise:2'])
  p.meuble('sang:1', 16, 1.3, 90)
  for (const [i, cellule] of cellules.entries()) {
    cellule.paroi('S', [2.25, 'chaînes'])
    // Index 1 is Kevin's cell, the one that gets the other bucket. The graffiti alternate between
    // 3 and 4, and the straw turns 8 degrees more from cell to cell: 0, 8, 16, 24.
    cellule.meuble(i === 1 ? 'seau:1' : 'seau:0', 3.65, 3.1)
    cellule.paroi('E', [2, `graffiti:${i % 2 ? 4 : 3}`])
    cellule.meubler(['paille', 0.95, 2.7, 8 * i], ['bougies', 3.9, 0.7])
  }
  const [premiere, deKevin, deJo, derniere] = cellules
  premiere.meuble('os', 2.1, 2.8)
  // Kevin has been brought a churn of sap every day, and a chair for who waits to see him drink; Jo fought
  deKevin.paroi('S', [1.2, 'graffiti:0'])
  deKevin.paroi('O', [1, 'chaise:2'])
  deJo.meuble('sang:1', 2.3, 1.9, 10)
  derniere.meuble('racines:0', 2.4, 2.4)
  derniere.pose('item', 3.3, 1.7, { ...N.BALLES, ...CH6 })
  // The candles are put down in the loop above, so this pass comes after it, when there are
  // candles in the cells to act on.
  for (const cellule of cellules) cellule.aviver('bougies', 0.8)
  // What both prisoners share. It is spread after KEVIN and JO, so behaviour and pose from here
  // replace any they bring along.
  const captif = { ...CH6, behavior: 'parle', pose: 'attaché', compte: 'oui' }
  deKevin.pose('npc', 2.25, 2.9, {
    ...KEVIN,
    ...captif,
    emmene: 'oui',
    texte: pages(
      'Kevin : J’ai rien bu, shérif. Je disais toujours « demain ».',
      'Dada : Tu as bien fait. Reste derrière moi, et ne filme rien.',
      'Kevin : Ma mère est fâchée ?',
      'Dada : Très. Tu vas voir comme c’est bon.',
    ),
  })
  // Needs the cell key: texte is the talk that asks for it, avec the one that follows once the
  // irons can be opened. The points in fuite are far outside a cell where Jo stands at 2.25, 2.9,
  // so they are not counted from the cell's corner like the rest. If the cells move, they have to
  // be worked out again by hand.
  deJo.pose('npc', 2.25, 2.9, {
    ...JO,
    ...captif,
    si: N.JO_ENLEVEE,
    texte: 'Jo : Les fers, Harlan. C’est la même clé que la grille.',
    requis: N.CLE_DES_CELLULES,
    avec: pages(
      'Jo : Ce n’était pas Kevin.',
      'Dada : Non. Tiens, ta casquette.',
      'Jo : Je l’entendais parler à cette chose, derrière les racines. Elle s’ouvre quand elle a soif : c’est là qu’on peut lui faire mal.',
      'Dada : Monte faire chauffer la jeep. Tu conduis.',
    ),
    fuite: '30.25,27.75; 19.25,27.75; 19.25,24.5; 14.5,20.5; 11,19.75',
  })
  // Two rooms are at work here: the look is counted from Kevin's cell, at the u where he is
  // chained, while the box that sets it off is counted from the passage.
  p.dire(
    'The Cells',
    { ...CH6, id: 'tri-a3q8id', montre: montrer(deKevin, 2.25, 0, 1.2), boite: [5.9, 0.3, 7.4, 2.2] },
    'Kevin : Il y a quelqu’un ? J’ai pas soif ! J’ai dit demain !',
  )
}

function chaufferie(p: Piece, soute: Piece): void {
  p.paroi('N', [9.8, 'chaudière'], [2.4, 'racines:1'], [6.6, 'racines:1'])
  p.paroi('S', [8, 'outils:1'], [10.2, 'bidons:0'], [1.2, 'tonneau:0'])
  // The loose roots at u 4.5 fill the middle between those on the north wall at 2.4 and 6.6. The
  // scene below looks at that same u, so the spoken line about a door points at the tangle.
  p.meubler(['racines:0', 4.5, 1.2], ['chaise:2', 8.8, 4, 20], ['seau:1', 12.2, 2.6])
  p.contre('O', 3.4, 'table:1').radio('Radio de la chaufferie')
  p.contre('O', 5.2, 'caisses:1').objet({ ...N.BOITE, ...CH6 })
  p.dire(
    'The Roots',
    { ...CH6, montre: montrer(p, 4.5, 0, 1.4), boite: [2, 4.6, 7, 7.2] },
    'Dada : Il y avait une porte, là, avant les racines. Une charge ici, le reste pour ce qu’il y a derrière, quand Crane sera à terre pour de bon.',
  )
  soute.paroi('N', [1.6, 'tas de bois:0'], [4.2, 'tas de bois:1'])
  soute.paroi('E', [3, 'caisses:0'], [5.6, 'bidons:1'])
  soute.paroi('O', [3.2, 'bidons:1'])
  soute.meubler(['candélabre', 2.2, 6.8], ['billot', 3.4, 3.3, 25], ['outils:0', 5.4, 6.9, 320])
  soute
    .contre('S', 3.6, 'coffre')
    .objet({ ...N.TROUSSE, ...CH6 }, -0.25)
    .objet({ ...N.CARTOUCHES, ...CH6 }, 0.25)
}

/** The first two cocoons hatch. The floor stays free all round: he must be able to sidestep the lashes. */
function coeur(p: Piece): void {
  // The middle of the room, from which the boss, the look and the countdown box are measured.
  // Lights and furniture have fixed numbers and would not follow if it changed.
  const [u, v] = [8.5, 8.5]
  p.meuble('fragment', u, v)
  // Crane in black before a lit wall, and next to nothing on Dada's back: the Heart burns brightest
  p.pose('light', u, 2.4, { ...N.LUEUR, power: 2.8 })
  // Takes over the fields of LUNE but not its colour or strength: both are set after the spread,
  // which leaves the shared constant untouched.
  p.pose('light', u, 13, { ...N.LUNE, color: '#ff5a38', power: 0.6 })
  // what crawls out of the cocoons must be seen coming
  for (const cote of [-5, 5]) p.pose('light', u + cote, 7.5, { ...N.LUEUR, power: 1.5 })
  // The cocoon at 6 leads the west list and its twin at 6 the east list. Since the first two are
  // the ones that hatch, no other cocoon may be placed before them; the two side lights at 3.5 and
  // 13.5 are there for this pair.
  p.paroi('O', [6, 'cocon:0'], [2.4, 'racines:1'], [10, 'racines:1'], [14, 'racines:1'])
  p.paroi('E', [6, 'cocon:1'], [2.4, 'racines:1'], [10, 'racines:1'], [13.4, 'cocon:2'])
  p.paroi(
    'N',
    [8.5, 'graffiti:0'],
    [5.6, 'racines:1'],
    [11.4, 'racines:1'],
    [2.4, 'cocon:2'],
    [14.6, 'cocon:0'],
  )
  p.paroi('S', [5, 'racines:1'], [12, 'racines:1'])
  p.meubler(
    ['racines:0', 3, 12.6],
    ['racines:0', 13.6, 3.6],
    ['os', 1.1, 1.2],
    ['os', 15.8, 15.8],
    ['sang:1', 8.6, 14],
  )
  p.meubler(
    ['candélabre', 7, 0.8],
    ['candélabre', 10, 0.8],
    ['candélabre', 0.8, 16.2],
    ['candélabre', 16.2, 8.2],
  )
  // Six hits end it. These can't be had before the fight, so who comes with empty guns has four rounds for each.
  p.pose('item', 1.6, 15.6, { ...N.BOITE, ...CH6 })
  // Both boxes, at v 15.6 and 15, lie inside the scene's strip from 13.6 to 15.8. Reaching for
  // them is enough to start it.
  p.pose('item', 15.4, 15, { ...N.BOITE, ...CH6 })
  p.dire(
    COEUR,
    { ...CH6, montre: montrer(p, u, v, 1.5), kind: 'cinématique', boite: [0.2, 13.6, 16.8, 15.8] },
    'Crane : Doucement, shérif. Elle vient de s’endormir.',
    'Dada : Silas Crane, vous êtes en état d’arrestation.',
    'Crane : Vingt maisons, et plus personne qui pleure seul la nuit. Qu’avez-vous donné à ce comté, vous, qui vaille cela ?',
    'Dada : Je les ramène chez eux.',
  )
  // Stands 3.4 north of the Heart, at v 5.1, and waits for the scene named COEUR. The kind is
  // written after the spreads so that it replaces any in CRANE.
  p.pose('monster', u, v - 3.4, { ...CRANE, ...CH6, kind: 'boss', si: COEUR })
  // Asks for two things, the charges in hand and Crane dealt with; apres reads the name from the
  // same CRANE that was placed above, so they can't drift apart. The box is 7 by 7 round the
  // Heart, from 5 to 12 both ways. The look goes to p.d, the south wall, towards the way out, and
  // 180 seconds are the three minutes Dada speaks of.
  p.dire(
    'Charges',
    {
      ...CH6,
      montre: montrer(p, u, p.d, 1.2),
      kind: 'compte à rebours',
      boite: [u - 3.5, v - 3.5, u + 3.5, v + 3.5],
      requis: N.C4,
      apres: CRANE.name,
      duree: 180,
    },
    'Dada : Trois minutes. L’escalier, la grande porte, la route.',
  )
}
