// The middle of the house, where every way begins and ends: the Great Hall and its gallery, the rotunda, the chapel.
import { JO_ARMEE, pages } from '../distribution'
import type { Piece } from '../interieur'
import * as N from './noms'
import { CH4, CH6, groupe, montrer } from './noms'
import type { Manoir } from './plan'

/**
 * Takes the rooms as soon as `batir` has laid them. The hall is passed twice, once to be furnished
 * and once for what happens in it. Places are metres within the room, `u` from its west wall and
 * `v` from its north one: [7, 16] in the hall is x 26, y 29 on the map.
 */
export function coeurDeLaMaison({ bas, haut }: Manoir): void {
  hall(bas.hall)
  arrivees(bas.hall)
  galerie(haut.galerie)
  rotonde(bas.rotonde)
  chapelle(bas.chapelle)
  sacristie(bas.sacristie)
}

function hall(p: Piece): void {
  p.meubler(['lustre:1', 7, 13.4], ['tapis:2', 7, 16.7], ['tapis:2', 7, 12.65], ['tapis:0', 3, 9.6, 90])
  p.meubler(['statue', 4.7, 6, 180], ['statue', 9.3, 6, 180], ['fauteuil', 3, 7.6, 235])
  // `flammes.ts` gives its 1.6 to the first candélabre of the room, so the one at 4.9 has to stay
  // ahead of the one placed by the entrance further down.
  p.meubler(['candélabre', 4.9, 0.7], ['candélabre', 9.1, 0.7], ['sang:1', 2.6, 2.2, 105])
  p.paroi('O', [9.4, 'cheminée:0'], [5, 'tableau:0'], [3.2, 'tête de cerf:0'], [17.4, 'tête de cerf:0'])
  p.paroi('E', [9.6, 'console'], [9.6, 'tableau:3'], [12.4, 'horloge'], [3.2, 'tête de cerf:0'])
  // The hollow is at 5 along the east wall because the door that takes the Stag Medallion is there
  // in `plan.ts`. Move one and the other must follow, with the box of 'The Stag Door'.
  p.paroi('E', [17.5, 'tableau:1'], [5, 'creux:0'])
  p.paroi('S', [4.9, 'plante:0'], [9.1, 'plante:0'], [1.5, "banc d'église"], [12.5, 'coffre'])
  p.paroi('N', [11.6, 'graffiti:1'])
  // the one fire that is tall enough to hide a lamp that flickers
  p.pose('light', 0.75, 9.4, { kind: 'feu', color: '#ff8a3a', power: 1.8 })
  p.pose('light', 7, 11.4, { ...N.LUEUR, power: 1.6 })
  // the light on the left of who comes in
  p.meuble('candélabre', 0.5, 16.7)
  p.pose('light', 1.3, 15, { ...N.LUEUR, power: 2.2 })
  // behind the stairs
  p.pose('light', 12.6, 5, { ...N.LUEUR, power: 1.2 })
  p.contre('O', 12.4, 'table:1').radio('Radio du grand hall')
}

/**
 * The spawn lies inside the box of `seuil`, so the scene's box already holds whoever arrives.
 */
function arrivees(p: Piece): void {
  p.pose('spawn', 7, 17.5)
  p.pose('npc', 5.8, 15, {
    ...JO_ARMEE,
    ...CH4,
    rot: 150,
    salut: 'Tu en as mis, du temps.',
    texte: pages(
      'Jo : Un feu dans chaque cheminée, et pas un manteau dans l’entrée.',
      'Jo : Monte si tu veux. Moi, je tiens le rez-de-chaussée : je veux savoir où est la porte.',
    ),
    redit:
      'Jo : Deux coups dans le mur, et ça recommence. Va voir la vieille dame, à gauche : elle a des clés.',
    requis: N.CERF,
    avec: 'Jo : Voilà le cerf. Pour la biche, il y a de la lumière à côté.',
  })
  // Nearly the full width of the hall and 4.7 m of its south end. Two scenes share it, and `CH4`
  // or `CH6` keeps them to their own chapter. Without the cast the array would widen to `number[]`
  // and lose its length of four.
  const seuil = { kind: 'cinématique', boite: [0.3, 14, 13.7, 18.7] as [number, number, number, number] }
  p.dire(
    'Under the Floor',
    { ...seuil, ...CH4, montre: montrer(p, 0, 15, 1.1) },
    'Jo : Je suis entrée par la buanderie. Harlan, tu entends ça ? Sous le plancher.',
    'Dada : Une chaudière.',
    'Jo : Une chaudière, ça n’a pas de pouls.',
    'Dada : Kevin est dans cette maison. Il y a de la lumière à gauche : on commence par là.',
  )
  p.dire(
    'Back in the House',
    { ...seuil, ...CH6, montre: montrer(p, 0, 15, 1.1), id: 'tri-retour6' },
    'Dada : La cave. Aile ouest, au fond du couloir de service.',
    'Dada : J’arrive, Jo.',
  )
  p.dire(
    'The Stag Door',
    {
      ...CH4,
      id: 'tri-7d47go',
      montre: montrer(p, 13.9, 5, 2.6),
      boite: [10.4, 3.2, 13, 6.8],
      variante: N.CERF,
    },
    'Dada : Pas de serrure. Un creux rond, avec des bois de cerf.',
  )
  // A metre and a half from the spawn, yet never met on the first arrival: `groupe` makes him wait
  // for the scene at the altar. What comes after the spread adds to the group's name, kind,
  // behaviour, trigger and chapter.
  p.pose('monster', 7, 16, {
    ...groupe('Le portier', 'zombie', 'immobile', N.ATTAQUE),
    coriace: 1,
    radius: 2,
  })
  // Slow, in the widest room of the house, when he has next to nothing left to fire.
  p.pose('monster', 7, 13, { ...groupe('The Household', 'zombie', 'erre', N.ATTAQUE), count: 3, radius: 3 })
  // past the stairs, which hide them from who comes out of the rotunda
  p.dire(
    'Seen to the Door',
    {
      ...CH4,
      montre: montrer(p, 7, 13, 1.2),
      id: 'tri-ppbh1a',
      boite: [0.3, 8, 13.7, 9.4],
      si: N.ATTAQUE,
      variante: 'The Household',
    },
    'Dada : Toute la maisonnée, pour me raccompagner. Ils sont lents : garde tes balles, Harlan.',
  )
}

/**
 * The gallery has the hall's measures but no floor in the middle: from `u` 2.6 to 11.4, south of
 * `v` 3, a thing would hang over the hall. Hence carpets at 1.35 and 12.65, and the lamp at `v`
 * 2.2.
 */
function galerie(p: Piece): void {
  p.paroi('N', [3.8, 'tableau:6'], [10.2, 'tableau:4'], [12.6, 'buste'], [10.2, 'console'])
  p.paroi('O', [6, 'tableau:12'], [10.5, 'tableau:17'], [17.6, 'chaise'])
  p.paroi('E', [8.4, 'tableau:8'], [13, 'tableau:11'])
  p.meubler(['tapis:2', 1.35, 7], ['tapis:2', 1.35, 11.2], ['tapis:2', 12.65, 7], ['tapis:2', 12.65, 11.2])
  p.meubler(['chaise', 12.3, 16.4, 265], ['bougies', 13.3, 17])
  p.meubler(['bougies', 5.3, 0.5], ['bougies', 8.7, 0.5])
  p.pose('light', 7, 2.2, { ...N.LUEUR, power: 2.2 })
  p.meuble('coffre', 12.7, 18.4).objet(N.ENTAME)
}

/**
 * The room is 11 m across, so 5.5 is its centre and also the middle of its east and west doors.
 * The busts and plants stand well in from the corners, since the outline is an octagon.
 */
function rotonde(p: Piece): void {
  p.meubler(['symbole:1', 5.5, 5.5], ['statue', 5.5, 5.5, 180], ['bougies', 4.9, 6.6], ['bougies', 6.3, 6.5])
  p.meubler(['buste', 2, 2, 135], ['buste', 9, 2, 225], ['plante:1', 2.3, 8.7], ['plante:2', 8.7, 8.7])
  p.pose('light', 5.5, 7.1, N.LUEUR)
  p.meubler(['candélabre', 10.3, 3.8], ['bougies', 10.3, 7.2])
  p.paroi('E', [5.5, 'creux:1'])
  p.paroi('N', [4.4, 'tableau:8'], [6.6, 'tableau:13'])
  // The box is centred on `v` 5.5 like the chapel door and ends just before the wall at 11, so the
  // riddle comes to one who walks up to the door.
  p.dire(
    'The Chapel Door',
    { ...CH4, montre: montrer(p, 10.9, 5.5, 2.5), boite: [8.2, 3.6, 10.7, 7.4] },
    'Dada : « Le cerf et la biche viendront boire ensemble. » Deux creux dans le bois.',
    'Dada : Et quelqu’un chante, derrière.',
  )
  p.pose('monster', 5.5, 2.4, {
    ...groupe('Le sacristain', 'rôdeur', 'dort', N.APPEL),
    radius: 1,
    coriace: 0,
  })
}

function chapelle(p: Piece): void {
  p.paroi('E', [5.5, 'autel'], [5.5, 'tabernacle'])
  p.pose('light', 9.6, 5.5, { ...N.LUEUR, power: 2.2 })
  p.meubler(['tapis:2', 2.3, 5.5, 90], ['symbole:1', 8, 5.5, 90], ['sang:2', 9.3, 5.9, 40])
  p.meubler(['candélabre', 10.6, 3.6], ['candélabre', 10.6, 7.4], ['statue', 10.5, 9.8, 300])
  // Benches in three rows, 2.4 m on either side of `v` 5.5, which leaves the aisle free from the
  // door to the altar. The last one on the south side is knocked askew by 12 degrees.
  for (const u of [2.2, 4, 5.8])
    p.meubler(["banc d'église", u, 3.1, 90], ["banc d'église", u, 7.9, u === 5.8 ? 102 : 90])
  p.paroi('S', [3, 'tableau:16'], [6, 'graffiti:5'], [8.2, 'tableau:14'], [8.2, 'bougies'])
  p.paroi('N', [4.8, 'graffiti:0'], [8.2, 'tableau:4'], [8.2, 'bougies'])
  p.pose('monster', 8, 5.5, {
    ...groupe('The Vigil', N.SECTE, 'dort', N.APPEL),
    count: 3,
    arme: 'mixte',
    rot: 90,
  })
  // A strip right across the chapel, crossed before the box of the next scene, which starts at `u`
  // 8.2. The variant drops the last line, as one who carries the radio can't wish for it.
  p.dire(
    'The Altar',
    {
      ...CH4,
      montre: montrer(p, 11.2, 5.5, 2),
      boite: [6.8, 0.3, 7.6, 10.7],
      variante: N.RADIO_DU_FBI,
      texteVariante:
        'Dada : Un tabernacle de fer, sans serrure. Et un fil d’antenne qui monte vers la coupole.',
    },
    'Dada : Un tabernacle de fer, sans serrure. Et un fil d’antenne qui monte vers la coupole.',
    'Dada : Avec une vraie radio, d’ici, j’aurais le camp.',
  )
  // The scene bears the name that others wait for: the group at the front door, the Household, and
  // both ways out in `plan.ts` have it as their `si`. Rename it through the constant, or they
  // would wait for nothing.
  p.dire(
    N.ATTAQUE,
    {
      ...CH4,
      montre: montrer(p, 11.2, 5.5, 1.5),
      kind: 'cinématique',
      boite: [8.2, 4, 10.2, 7],
      requis: N.RADIO_DU_FBI,
      donne: N.CLE_DES_CELLULES,
    },
    'Dada : Reyes, je suis à l’autel. La dalle glisse… J’ai la clé des cellules. Reyes ?',
    'Brody (radio) : Ici Brody. Elle est partie vers le dôme. Il est ouvert, shérif. De l’intérieur.',
    'Brody (radio) : J’avais trente-deux hommes. J’en compte trente-deux. Ils sont tous debout et aucun ne me répond.',
    'Brody (radio) : C’est le fils Brenner qui les mène, une grosse clé au cou. Il y a du C4 dans mon camion. Vingt-quatre pains. Je les ai recomptés, je…',
    'Dada : Brody ? … Sergent ?',
    'Dada : La grande porte. Tiens bon, Jo. Je reviens avec de quoi ouvrir.',
  )
  // `DONNE` keeps the key from being found here by itself; the scene above hands it over through
  // `donne`, under the same constant.
  p.pose('item', 9.4, 5.5, {
    ...N.cle(N.CLE_DES_CELLULES, 'Une clé de fer, poisseuse de sève. Quatre cellules, une seule clé.'),
    si: N.DONNE,
  })
}

/**
 * A dead end behind the chapel, whose own door asks for both medallions: the kit and the rounds in
 * this chest are out of reach until then.
 */
function sacristie(p: Piece): void {
  p.paroi('N', [3.6, 'armoire:1'], [1.2, 'graffiti:3'])
  p.paroi('S', [3, 'crochets:1'], [5.4, 'bocaux:0'])
  p.meuble('table:4', 6.1, 0.9)
  p.contre('E', 2.1, 'coffre').objet(N.TROUSSE, -0.2).objet(N.ENTAME, 0.25)
}
