// Chapter 3, Elk Hollow. Why does nobody run? He meets each lock before its key: the village's gate, which sends
// him round by the sawmill to the breach; the graveyard's, which sends him into the hall; and with the seal from
// the deacon's house he crosses the village a second time, when its people have put their masks on.
// An id that is written out belongs to what has been moved: saved games know it.
import { type Chantier, cap } from '../chantier'
import { JO, montrer, PIKE, pages, VOZI } from '../distribution'
import { BALLES, CARTOUCHES, DONNE, ENTAME, ecrit, SECTE, TROUSSE } from '../manoir/noms'
import { gare, radioDe } from '../vehicules'
import { type Champs, CLOTURES, type Cour, dire, ligne, planter } from './cour'
import type { Famille } from './foyers'
import { CH3, CH34, CLE_DU_DIACRE, SCEAU } from './noms'
import { AXE, GRILLE_DU_DOMAINE, GRILLE_DU_VILLAGE, PLACE } from './plan'

export interface Cours extends Record<Famille, Cour> {
  grange: Cour
  presbytere: Cour
  salle: Cour
}

/** From the breach past the jeep, and after them goes Vozi. */
const PAS_D_ELI = ligne(112.5, 222.6, 107.2, 225.4, 101.8, 228.2, 96.4, 230.9, 91, 233.8, 86, 236.8)
/** Where Jo follows the stockade. */
const MUR_OUEST = { x: 97.5, y: 214 }
/** Past the lantern at which the way to the breach leaves the road. */
const SENTIER = { x: 114.6, y: 219.6 }
/** Metres above the ground at which the gates have their star. */
const ETOILE = 1.6

/** From here on the doorways are empty. */
const CLOCHE = 'The Bell'

/** Who stands in his doorway, and what he says: the first time, then again. */
const VOISINS: readonly [Famille, prenom: string, salut?: string, texte?: string[], redit?: string][] = [
  [
    'Moss',
    'Lee',
    'Belle journée, shérif.',
    [
      'Moss : Vous êtes passé par la brèche. Il fallait sonner, on ne vous aurait pas ouvert.',
      'Dada : Je cherche un garçon. Seize ans, un sweat rouge.',
      'Moss : Il est là-haut, avec M. Crane. Il a bien de la chance. La grille ? C’est le diacre qui a le sceau.',
      'Moss : La carabine, devant la grange, elle est à vous. On n’a plus de bêtes à abattre : elles ne restent pas par terre.',
    ],
    'Moss : Suivez le chemin jusqu’à la place. Le diacre, c’est derrière le clocheton.',
  ],
  [
    'Pell',
    'Marion',
    'Parlez bas, ils font la sieste.',
    [
      'Dada : La route est coupée, mais je peux faire venir un car. Pour les enfants, au moins.',
      'Pell : Pour aller où ? J’ai vécu onze ans à Portland, shérif. Une fois, j’ai eu la grippe, et personne ne l’a su.',
      'Pell : Ici, quand je me coupe, vingt maisons disent aïe.',
    ],
    'Pell : Vous avez l’air si seul. Ça doit faire un bruit terrible.',
  ],
  [
    'Holloway',
    'Leslie',
    'On ferme à midi, aujourd’hui.',
    [
      'Holloway : Des cartouches ? Tenez. Non, gardez votre argent, on ne s’en sert plus.',
      'Dada : Vous savez sur qui je risque de les tirer.',
      'Holloway : Oui. On ne vous en voudra pas.',
    ],
    'Holloway : Amos a laissé sa clé près de l’autel, à l’office. Il n’est pas revenu la chercher.',
  ],
  ['Coyle', 'Jessie'],
  ['Gagnon', 'Claude'],
  ['Libby', 'Robin'],
  ['Tibbetts', 'Pat'],
]

export function premiereVisite(lieu: Chantier, cours: Cours): void {
  arrivee(lieu)
  parLaScierie(lieu)
  voisins(lieu, cours)
  ruelles(lieu, cours)
  veilleDeFete(lieu)
  chezLeDiacre(lieu, cours)
  masques(lieu)
  parc(lieu)
}

function trouver(lieu: Chantier, objet: Champs, place: Champs): void {
  lieu.pose('item', { ...objet, ...CH34, ...place })
}

function roder(lieu: Chantier, name: string, kind: string, behavior: string, champs: Champs): void {
  lieu.pose('monster', { name, kind, behavior, ...CH3, ...champs })
}

function arrivee(lieu: Chantier): void {
  const jeep = lieu.pose('prop', { kind: 'jeep', variant: 2, x: 107, y: 230.4, rot: 8, traces: 8 })
  lieu.pose('trigger', { ...radioDe(jeep), name: 'Radio de la route 11' })
  lieu.pose('npc', { ...JO, ...CH3, tenue: 'garde armé', arme: 'pistolet', x: 101.8, y: 225.4, rot: 150 })
  lieu.pose('npc', { ...VOZI, ...CH3, tenue: 'garde armé', arme: 'carabine', x: 105.6, y: 224.6, rot: 200 })
  for (const [i, [x, y]] of PAS_D_ELI.slice(0, -1).entries())
    lieu.pose('prop', { kind: 'traces', variant: 4, x, y, rot: cap(x, y, ...PAS_D_ELI[i + 1]) })
  dire(
    lieu,
    'Route 11',
    {
      ...CH3,
      montre: pages(
        '',
        montrer({ x: 102.2, y: 228 }, 0, 0.8),
        montrer(MUR_OUEST, 1.6),
        montrer(SENTIER, 1.2),
      ),
      kind: 'cinématique',
      x: 103.6,
      y: 229,
      w: 4,
      d: 4,
      fuite: 'Jo:97,218>82,216.5>68,217; Vozi:99,236>88,238>70,238',
    },
    'Reyes (radio) : Je fais demi-tour, shérif. Il se passe quelque chose sous le dôme. Ne m’attendez pas.',
    'Vozi : Des pieds nus, qui sortent du village. C’est Eli : il a toujours marché en dedans. Je le suis.',
    'Jo : Je longe le mur par l’ouest. Un manoir, ça a une porte de service. On se retrouve dedans.',
    'Dada : Moi, par la droite, jusqu’à la brèche. Et personne ne tire le premier.',
  )
  dire(
    lieu,
    'The Village Gate',
    { ...CH3, montre: montrer(GRILLE_DU_VILLAGE, ETOILE), x: AXE, y: 216.4, w: 7, variante: SCEAU },
    'Dada : Pas de serrure. Une étoile en creux, large comme la main.',
    'Dada : Les pieux sont taillés vers l’extérieur. Ils ne sont pas enfermés : ils sont chez eux.',
  )
  const barrage = {
    kind: 'barrage',
    name: 'South',
    ...CH34,
    montre: montrer(GRILLE_DU_VILLAGE, ETOILE),
    x: 101,
    y: 241.6,
    w: 18,
  }
  dire(lieu, 'South', barrage, 'Dada : Pas sans le petit.')
}

function parLaScierie(lieu: Chantier): void {
  dire(
    lieu,
    'The Sawmill',
    // While it still lies ahead of him.
    { ...CH3, id: 'tri-t5apyh', montre: '147,227,2.5', x: 134.5, y: 221, w: 20, rot: 90 },
    'Dada : La scierie Ashford. Fermée depuis vingt ans, et ça sent la sève fraîche.',
  )
  trouver(lieu, ENTAME, { x: 153.4, y: 222.6 })
  roder(lieu, 'Le scieur', 'zombie', 'embuscade', { x: 155.4, y: 221.6, radius: 8, coriace: 1 })
  trouver(
    lieu,
    ecrit(
      'Torn Red Robe',
      'Un pan de robe rouge, resté aux échardes de la brèche. Quelqu’un est sorti par là, et vite.',
      'Dans l’ourlet, une étiquette cousue à la main, comme pour un départ en colonie : « Eli Brenner ».',
    ),
    { x: 167.6, y: 202.6 },
  )
  dire(
    lieu,
    'The Breach',
    // Well behind him.
    { ...CH3, id: 'tri-67apoj', x: 157.8, y: 184.5, w: 18, d: 8.5, rot: 335 },
    'Rita (radio) : Harlan ? J’ai appelé les vingt numéros d’Elk Hollow. Ils ont tous décroché à la première sonnerie.',
    'Dada : Et qu’est-ce qu’ils disent ?',
    'Rita (radio) : Que tu viens de passer la palissade.',
  )
}

function voisins(lieu: Chantier, cours: Cours): void {
  for (const [famille, prenom, salut, texte, redit] of VOISINS) {
    const cour = cours[famille]
    const seuil = { ...cour.en(0, cour.maison.d! / 2 + 1.5), rot: (cour.maison.rot! + 180) % 360 }
    const parole = texte && { behavior: 'parle', salut, texte: pages(...texte), redit }
    const cadeau = famille === 'Holloway' && { donne: CARTOUCHES.name }
    lieu.pose('npc', { ...CH3, name: `${prenom} ${famille}`, ...seuil, ...parole, ...cadeau })
    // a gift is the first thing of its name on the map
    if (cadeau) trouver(lieu, CARTOUCHES, { ...seuil, si: DONNE })
  }
}

/** What he finds who looks into the yards. */
function ruelles(lieu: Chantier, cours: Cours): void {
  const { grange, Harlan, Hobbs, Cyr, Dunning, Cole, Roy } = cours
  // In the straw that has spilled towards the breach.
  const carabine = { x: 159.4, y: 190.8 }
  trouver(lieu, { kind: 'arme', name: 'Remington 700 Scoped Rifle', id: 'ite-ubajpc' }, carabine)
  trouver(lieu, BALLES, grange.en(-0.2, 11.8))
  const pickup = gare(lieu, 'voiture', 2)
  lieu.pose('trigger', { ...radioDe(pickup), ...CH34, name: 'Radio de la grange' })
  dire(
    lieu,
    'The Barn',
    // In the breach.
    { ...CH3, id: 'tri-grange', montre: montrer(pickup, 1), x: 163.8, y: 196, w: 24, rot: 335 },
    'Dada : Une C.B. qui grésille dans le pick-up.',
  )
  dire(
    lieu,
    'The Rifle',
    // Where he looks down on it, before he can take it.
    { ...CH3, id: 'tri-lsz3oq', montre: montrer(carabine, 0.1, 1.2), ...carabine, w: 4.6, d: 4.6 },
    'Dada : Une carabine dans la paille, posée là comme un râteau.',
  )
  dire(
    lieu,
    'Harlan',
    // From before its gate, either way: beside it one looks past the house.
    { ...CH34, id: 'tri-b9yugk', montre: montrer(Harlan.en(0, 4.5), 2), ...Harlan.en(1, 10.5), w: 5, d: 16 },
    'Dada : « Harlan ». Ma mère est née derrière ces planches.',
    'Dada : Elle m’a donné le nom. Jamais l’adresse.',
  )
  trouver(lieu, TROUSSE, Harlan.en(4, 7))
  trouver(lieu, ENTAME, Hobbs.en(4.4, 6.6))
  trouver(lieu, ENTAME, Cyr.en(2.6, -6))
  roder(lieu, 'What Cyr Caught', 'créature', 'surgit', { ...Cyr.en(-0.6, -10), radius: 6, coriace: 0 })
  trouver(
    lieu,
    ecrit(
      'Liste de Mme Dunning',
      '20 octobre. Les manteaux. Les papiers. Le sirop de Sam. Partir avant la cloche, par le chemin du moulin : ils ne gardent que la grand-rue.',
      'Ne pas oublier de fermer le gaz. Ne pas oublier de. C’est drôle, je ne sais plus pourquoi nous voulions partir. Défaire les valises.',
    ),
    Dunning.en(2.2, 8),
  )
  trouver(lieu, ENTAME, Roy.en(2.6, 7.6))
  lieu.pose('path', {
    kind: 'sentier',
    width: 1.8,
    pts: [
      [69, 141],
      [52, 141],
      [39, 140],
      [38.5, 130],
    ],
  })
  dire(
    lieu,
    'The Cole House',
    // Where the house lies ahead.
    { ...CH3, id: 'tri-9dg4ic', montre: montrer(Cole.en(-7, 9.6)), x: 43.5, y: 140.8, w: 8, rot: 90 },
    'Dada : Les jerricans sont restés sur place. La porte a été clouée du dehors.',
  )
  // across the door
  const planches = [Cole.en(-0.8, 4), Cole.en(0.8, 4)].map(({ x, y }): [number, number] => [x, y])
  lieu.pose('fence', { ...CLOTURES.bois, height: 1.8, pts: planches })
  trouver(lieu, TROUSSE, Cole.en(5.4, 1.4))
  lieu.pose('monster', {
    ...CH34,
    name: 'Mary Ann Cole',
    behavior: 'embuscade',
    ...Cole.en(5.8, -0.6),
    radius: 8,
    coriace: 1,
  })
}

/** The green, with the wood brought in for a fire that isn't lit yet. */
function veilleDeFete(lieu: Chantier): void {
  const { x, y } = PLACE
  planter(
    lieu,
    ['tas de bois:1', x, y, 20, 2.2],
    ['tas de bois:1', x + 3.6, y + 2.4, 100, 1.4],
    // tall enough to show over the village's gate
    ['croix', x - 0.4, y - 4.6, 150, 4.6],
  )
  planter(
    lieu,
    ['charrette:0', x + 8, y - 5, 300],
    ['bidons:0', x - 4.6, y + 2.6, 200],
    ['tonneau:3', x - 4.2, y + 6.6],
    ['outils:1', x + 6.4, y + 6.6, 30],
  )
  planter(
    lieu,
    ['banc:1', x - 10, y - 7, 120],
    ['banc:1', x - 9.2, y - 8.4, 126],
    ['banc:1', x - 11.4, y + 4, 80],
    ['tas de bois:2', x + 3, y + 8.4],
  )
  planter(
    lieu,
    ['totem', x - 6, y + 11, 30],
    ['totem', x + 12, y + 3, 110],
    ['totem', x + 2, y - 12.4, 190],
    ['brouette:1', x - 5, y - 8, 60],
  )
  // in sight of who comes up Moss Lane
  planter(lieu, ['pilori', 117.3, 156.1, 100], ['cage:1', 117.4, 153.4, 70], ['cage:0', 116.4, 159, 130])
  dire(
    lieu,
    'The Green',
    {
      ...CH3,
      montre: pages('117.4,155.4,0.9', montrer(PLACE, 1.2, 4.5), '65.4,152,9'),
      x: 128,
      y: 154.4,
      w: 22,
      rot: 110,
      variante: CLE_DU_DIACRE,
    },
    'Dada : Un pilori, deux cages.',
    'Dada : Et du bois pour toute une nuit.',
    'Dada : Ça chante, de l’autre côté de la place. Sous le clocheton.',
  )
  dire(
    lieu,
    'The Graveyard Gate',
    {
      ...CH3,
      id: 'tri-aiaerd',
      montre: '68.4,175.6,1.1',
      x: 69.5,
      y: 172.2,
      w: 9,
      d: 17.5,
      variante: CLE_DU_DIACRE,
    },
    'Dada : « Pike », sur la boîte aux lettres. Il habite derrière ses morts, et il ferme à clé.',
  )
}

function chezLeDiacre(lieu: Chantier, { presbytere, salle }: Cours): void {
  dire(
    lieu,
    'The Graves',
    { ...CH3, id: 'tri-ihzaan', montre: '50,173.5', x: 48.8, y: 170, w: 21.4, d: 10 },
    'Dada : Quatre tombes fraîches. La terre a été poussée par en dessous.',
  )
  roder(lieu, 'Ezra', 'zombie', 'embuscade', { x: 43.6, y: 176, radius: 10 })
  roder(lieu, 'Obadiah', 'créature', 'surgit', { x: 36, y: 175.2, radius: 7, coriace: 0 })
  const rentrent = VOISINS.map(([famille]) => {
    const { x, y } = lieu.map.items.find(({ type, name }) => type === 'npc' && name!.endsWith(famille))!
    return `${famille}:${x},${y}`
  })
  dire(
    lieu,
    CLOCHE,
    { ...CH3, montre: montrer(salle.en(0, 9.4), 9), x: 42, y: 189, w: 12, fuite: rentrent.join('; ') },
    'Au village, la cloche sonne trois coups. Vingt portes se ferment, d’un seul bruit.',
    'Dada : Fini, les politesses.',
  )
  const remise = presbytere.en(-12.4, 3.4)
  lieu.pose('npc', { ...PIKE, ...CH34, pose: 'mort', ...remise, rot: 335 })
  dire(
    lieu,
    'Amos Pike',
    // A text covers who lies at his feet; farther west the porch hides him.
    { ...CH34, id: 'tri-poii0h', montre: montrer(remise, 0.3, 2), x: 55.4, y: remise.y, w: 12, d: 13 },
    'Dada : Amos Pike. Il fendait son bois. On lui a fermé les yeux, après.',
    'Dada : Il reste mort, lui. Il n’avait pas bu.',
  )
}

/** They sleep standing until he comes: any others that wait for a trigger would come running from afar. */
function masques(lieu: Chantier): void {
  const guet = (name: string, x: number, y: number, vers: [number, number], champs: Champs) =>
    roder(lieu, name, SECTE, 'dort', { si: CLOCHE, x, y, rot: cap(x, y, ...vers), radius: 9, ...champs })
  guet('The Mourners', 54, 167.4, [42, 174], { count: 2, arme: 'machette', perso: 'KZV-BAP01R', radius: 8 })
  // The other two of the four graves: they wait on the path that he came by.
  roder(lieu, 'The Other Two', 'zombie', 'surgit', { si: CLOCHE, x: 43, y: 176.5, count: 2, radius: 5 })
  // Beside the fire, and clear of the cross for who comes from the hall.
  guet('The Woodcutters', PLACE.x - 6.5, PLACE.y + 4.3, [70, 156], {
    id: 'mon-a4bwpv',
    count: 3,
    arme: 'mixte',
    perso: 'KZV-BAP04D',
  })
  // By the Lowells' hedge, where they are put while he comes along Church Lane, and then show from the green on. Nearer
  // to the estate gate nobody could be put unseen: all of the road lies before him.
  guet('The Porters', AXE - 8, 102, [AXE, 140], {
    id: 'mon-pbcecj',
    count: 2,
    arme: 'mixte',
    perso: 'KZV-BAP02W',
    radius: 8,
  })
  // One on either way north, and neither can be outwalked. The porters don't hear what is fired at the second.
  roder(lieu, 'Le meunier', 'rôdeur', 'surgit', { si: CLOCHE, x: 60.5, y: 112, radius: 6, coriace: 1 })
  roder(lieu, 'Le sonneur', 'rôdeur', 'surgit', {
    id: 'mon-bnn250',
    si: CLOCHE,
    x: AXE - 1,
    y: 117,
    radius: 7,
    coriace: 1,
  })
  dire(
    lieu,
    'The Masks',
    {
      ...CH3,
      id: 'tri-v2gvoj',
      montre: '97.5,150.3,1.7,2.2|108,86,3,8',
      si: CLOCHE,
      x: 83,
      y: 150,
      w: 3,
      d: 24,
      variante: 'The Woodcutters',
    },
    'Dada : Des bois de cerf, sur la place. Et dessous, les vestes de tout à l’heure.',
    'Dada : La grille est au nord, près des réverbères, dans la brume. Tout droit, ou par la ruelle du moulin.',
  )
}

function parc(lieu: Chantier): void {
  dire(
    lieu,
    'The Estate Gate',
    {
      ...CH3,
      montre: pages(montrer(GRILLE_DU_DOMAINE, ETOILE), montrer({ x: 115, y: 45 }, 1.5, 8)),
      x: AXE,
      y: 83,
      w: 9,
      d: 4,
    },
    'Dada : La même étoile en creux.',
    'Dada : Et là-haut, les soupiraux sont rouges.',
  )
  dire(
    lieu,
    'The Park',
    { ...CH3, x: AXE, y: 76, w: 14 },
    'Jo (radio) : Harlan, je suis dedans. Fais vite, et ne traîne pas dans le parc : quelque chose y court.',
    'Dada : Un chien ?',
    'Jo (radio) : Ça a dû.',
  )
  roder(lieu, 'Le palefrenier', 'rôdeur', 'surgit', { si: 'The Park', x: 110, y: 58, radius: 8, coriace: 1 })
  trouver(lieu, ENTAME, { x: 140, y: 62.4 })
  trouver(
    lieu,
    ecrit(
      'Ashford Epitaph',
      'Une plaque de bronze, dévissée du tombeau. « Edmund Ashford, 1838–1902. Il vit l’étoile, et il attendit. »',
      'Dessous, gravé au clou, le métal encore brillant : « Elle est venue. »',
    ),
    { x: 69.6, y: 62 },
  )
}
