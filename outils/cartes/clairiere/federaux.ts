// Chapter 2, The Feds. Who is in charge here? Dawn, floodlights, men in yellow: it feels safe. The way goes up the
// street from one who sends him on to the next: Reyes, Marsh in the dome, and at the far fence Vozi, beside a
// post that nobody holds. Nothing attacks who doesn't go and look.
import { fromBuildingLocal } from '../../../src/world/geo'
import type { MapDocument, MapItem } from '../../../src/world/types'
import { Chantier, cap } from '../chantier'
import { BRODY, dire, JO_ARMEE, LINDQVIST, MARSH_EN_COMBINAISON, pages, REYES, VOZI } from '../distribution'
import { allumer, LANTERNE, luire } from '../lueurs'
import { gare, volantDe } from '../vehicules'
import { AXE_DU_CAMP, clairiere, METEORITE } from './base'
import { BARRIERE, CAMION_DE_MUNITIONS, monterLeCamp, POSTE_DU_FOND, poser, rue, TENTES, VERS } from './camp'

/**
 * Four names hold the chapter together. Reyes gives the pass and the file; the pass opens the
 * airlock, the file makes Vozi talk, and Vozi gives the map that Jo, the barrier by the jeep and
 * its steering wheel ask for. The report is Marsh's gift, and nothing in this chapter requires it.
 */
const LAISSEZ_PASSER = 'Federal Pass'
const DOSSIER = 'FBI File: Crane (1993)'
const RAPPORT = 'Preliminary Autopsy Report'
const CARTE = 'Map of Elk Hollow'
/** Metres from the pickup's middle back to its tool box. */
const COFFRE_A_OUTILS = 1.18

/**
 * barriere goes before laRue, because laRue calls allumer and barriere's lantern has to be in the
 * map by then. A lantern added in dome, fond or figurants would come after that call.
 */
export function federaux(): MapDocument {
  const lieu = Chantier.evenement(clairiere(), 'ext-v3ts4y--scientists-on-site', 'The Feds', 2, {
    name: 'Le camp',
    description: 'À l’aube, l’armée a posé un dôme sur la météorite.',
    lumiere: 'aube',
    meteo: 'nuageux',
    meteoForce: 70,
    vent: 15,
  })
  monterLeCamp(lieu)
  barriere(lieu)
  jetee(lieu)
  laRue(lieu)
  dome(lieu)
  fond(lieu)
  figurants(lieu)
  return lieu.map
}

/** What a text shows, so many metres above the ground. */
const point = ({ x, y }: { x: number; y: number }, haut: number) => `${x.toFixed(1)},${y.toFixed(1)},${haut}`

/** A thing that is only ever handed over. */
function cadeau(
  lieu: Chantier,
  name: string,
  kind: string,
  place: Partial<MapItem>,
  ...textes: string[]
): void {
  // si: '—' names no trigger, so the thing isn't there to be picked up; it reaches the player when
  // somebody's donne has the same name. The place is spread before texte, so a texte passed in it
  // would be overwritten by the pages.
  lieu.pose('item', { kind, name, si: '—', ...place, texte: pages(...textes) })
}

function barriere(lieu: Chantier): void {
  lieu.semer('prop', 'projecteur', [[111.6, 101.6, { rot: 85 }]])
  // Alvarez stands beside the beam: in the dark one would see only his mark.
  lieu.semer('prop', 'lanterne', [[115, 94.6, { rot: 60 }]])
  // Used for the spawn, for the heading towards the barrier and for the 4 by 4 trigger of the
  // opening scene, which the player is therefore in from the start.
  const depart = { x: 122.4, y: 102.4 }
  lieu.pose('spawn', { ...depart, rot: cap(depart.x, depart.y, BARRIERE.x, BARRIERE.y) })
  // The steering wheel and the view of the Logging Road barrier are worked out from this object.
  // Where To has its place written by hand and has to be moved along with the jeep.
  const jeep = lieu.pose('prop', {
    kind: 'jeep',
    variant: 3,
    x: 127.4,
    y: 103.4,
    rot: 297,
    traces: 14,
    eteint: true,
  })
  lieu.pose('prop', { kind: 'voiture', variant: 0, x: 135.6, y: 110.6, rot: 302, eteint: true })
  // She too changes her words with the map: redit still sends the player to Reyes or Vozi, avec
  // tells him that the jeep is next.
  lieu.pose('npc', {
    ...JO_ARMEE,
    x: 120.4,
    y: 103.2,
    rot: 60,
    redit: 'Jo : La fédérale, sous la grande tente. Sinon Vozi, à la clôture du fond.',
    requis: CARTE,
    avec: 'Jo : Elk Hollow. La jeep est à la barrière, et c’est toi qui as les clés. Comme toujours.',
  })
  dire(
    lieu,
    'Dawn',
    { kind: 'cinématique', ...depart, w: 4, d: 4 },
    'Rita (radio) : Une agente Reyes te cherche, Harlan. FBI. Elle veut la cassette du petit, et elle n’a pas dit s’il vous plaît.',
    'Dada : Où ça ?',
    'Rita (radio) : Sous la grande tente, à droite, avant leur… serre.',
  )
  lieu.pose('npc', {
    name: 'Pvt. Alvarez',
    role: 'planton',
    tenue: 'garde armé',
    pose: 'garde',
    behavior: 'parle',
    x: 113.6,
    y: 95.8,
    rot: 115,
    salut: 'Halte ! … Ah, c’est vous.',
    texte: pages(
      'Alvarez : Vous pouvez passer, shérif. Ne touchez à rien de ce qui brille.',
      'Alvarez : Ni à rien de ce qui bouge.',
    ),
    redit: 'Alvarez : On nous a dit : un satellite.',
  })
  // Asks for the same map as the steering wheel, so a player who comes too early hears why he
  // can't leave. It lies 2.4 m from the jeep's middle, and its 27 is the jeep's 297 less 270,
  // which sets it square to the jeep.
  lieu.pose('trigger', {
    kind: 'barrage',
    name: 'Where To',
    x: 127.2,
    y: 105.8,
    rot: 27,
    w: 4.6,
    d: 3.2,
    montre: '113.6,97,1.6',
    requis: CARTE,
    texte: 'Dada : Pour aller où ? Quelqu’un, ici, sait qui porte des bois de cerf.',
    redit: 'Dada : D’abord savoir où ils l’ont emmené.',
  })
  lieu.pose('trigger', {
    ...volantDe(jeep),
    name: 'Partir pour Elk Hollow',
    requis: CARTE,
    fin: 2,
    chapitre: '2',
    texte: pages(
      'Reyes (radio) : Je vous suis avec la berline. Je reste sur la route : si Crane voit une plaque fédérale, il ferme tout.',
      'Jo : Je conduis ?',
      'Dada : Au retour.',
    ),
  })
  // No requis here: the road stays shut on foot even with the map in hand, and montre turns the
  // eye to the jeep instead.
  lieu.pose('trigger', {
    kind: 'barrage',
    name: 'Logging Road',
    x: 141,
    y: 112.5,
    w: 40,
    d: 3,
    rot: 120,
    montre: `${jeep.x},${jeep.y},0.9`,
    texte: 'Dada : Elk Hollow est à douze milles. La jeep ira plus vite.',
  })
}

/**
 * METEORITE is an [x, y] pair, and a pair in a template string turns into 'x,y'. `${METEORITE},3`
 * thus has the same form as what point returns, with 3 m for the height; point itself wants an
 * object with x and y.
 */
function jetee(lieu: Chantier): void {
  // where the road lets one look down the street
  dire(
    lieu,
    'The Dome',
    { x: 93, y: 82, w: 16, rot: 145, montre: `${METEORITE},3` },
    'Jo : Six heures. Il leur a fallu six heures pour bâtir tout ça.',
    'Dada : Ou bien ils l’avaient déjà dans les camions.',
  )
  // On the way, and on the pickup's tailgate.
  poser(lieu, 'projecteur', [60, 3, { rot: VERS.dome + 45 }])
  lieu.pose('prop', { kind: 'camion militaire', variant: 1, ...CAMION_DE_MUNITIONS })
  lieu.pose('prop', { kind: 'camion militaire', variant: 0, ...rue(50, 8), rot: VERS.dome - 8, traces: 12 })
  lieu.pose('npc', {
    ...BRODY,
    behavior: 'parle',
    ...rue(51.5, -2.8),
    rot: VERS.nord,
    salut: 'Pas sur mes caisses, shérif.',
    texte: pages(
      'Brody : Quarante-deux caisses à l’arrivée, quarante-deux ce matin. Trente et un hommes à l’arrivée…',
      'Dada : Et ce matin ?',
      'Brody : Je compte les caisses. Tenez, celle-ci est en trop.',
    ),
    donne: '9mm Ammo Box',
    redit:
      'Brody : Ce camion-là, personne n’y touche. Il y a de quoi refaire le cratère. La clé ne me quitte pas.',
  })
  // Brody's donne finds this by its name, and the amount he gives, 6, is set here and not with
  // him. It is posed directly because cadeau would also write a texte.
  lieu.pose('item', { kind: 'munitions', name: '9mm Ammo Box', qty: 6, si: '—', ...rue(51, -4) })
  // In the tool box across the pickup's bed. Saved games know the ids.
  const pickup = gare(lieu, 'voiture', 2)
  const coffre = { requis: "Lionel's Truck Key", contenant: 'dans un contenant' }
  // Turns a place on the pickup into map coordinates: cote is the step sideways, COFFRE_A_OUTILS
  // the one back. With -0.2 and 0.2 the gun and the shells lie 0.4 m apart in the box. Both go
  // along if the pickup is parked or turned otherwise, and both get the lock from coffre.
  const dedans = (id: string, cote: number) => {
    const [x, y] = fromBuildingLocal(pickup, cote, COFFRE_A_OUTILS)
    return { id, x, y, ...coffre }
  }
  lieu.pose('item', { kind: 'arme', name: 'Remington 870 Shotgun', ...dedans('ite-lh10og', -0.2) })
  lieu.pose('item', { kind: 'munitions', name: '12-Gauge Shells', qty: 2, ...dedans('ite-9rmrli', 0.2) })
  dire(
    lieu,
    "Lionel's Truck",
    // As far as the truck, so that nobody opens it before. Saved games know the id.
    { id: 'tri-ojvder', x: 84.8, y: 68.6, w: 20, d: 12, rot: 145, montre: '85.4,65.3,1.5' },
    'Jo : Ils ont laissé le pick-up. Le coffre à outils est toujours cadenassé.',
    'Dada : Lionel y rangeait son 870.',
  )
}

function laRue(lieu: Chantier): void {
  // All five burn here. Chapter 5 writes the same five places again and darkens three, so a stand
  // moved in one chapter has to be moved in the other to stay the same stand.
  poser(
    lieu,
    'projecteur',
    [40, 3.8, { rot: VERS.dome + 8 }],
    [20, -4, { rot: VERS.dome - 12 }],
    [2, 17.5, { rot: VERS.nord - 6 }],
    [-12, -14, { rot: VERS.sud - 40 }],
    [-22, -2.5, { rot: VERS.sud + 10 }],
  )
  // Beside the command tent's door: its gable lies in its own shade.
  lieu.semer('prop', 'lanterne', [[68.8, 51.2, { rot: 20 }]])
  allumer(lieu, 'lanterne', LANTERNE)
  // A pair in street coordinates, first along, then across. Sums are done on these before rue
  // makes x and y of them: Reyes at b + 6 stands six metres across from the radio, whichever way
  // the street runs on the map.
  const [a, b] = TENTES.commandement
  lieu.pose('trigger', {
    kind: 'sauvegarde',
    name: 'Radio du poste de commandement',
    ...rue(a, b),
    w: 2,
    d: 1.4,
    rot: VERS.sud,
  })
  // Without the camcorder she says texte; with it, avec, and donne hands over two things at once.
  // The names are parted by '; ', so neither may hold a semicolon. Both are posed just below with
  // cadeau, and a gift with no item of its name would leave the player stuck at the airlock or
  // with Vozi.
  lieu.pose('npc', {
    ...REYES,
    behavior: 'parle',
    ...rue(a + 1.2, b + 6),
    rot: VERS.jetee + 20,
    salut: 'Shérif Dada ? Par ici.',
    texte: pages(
      'Reyes : Dana Reyes, FBI. Non, ce n’est pas moi qui commande. Personne ne commande : il y a trois ministères et une seule cafetière.',
      'Reyes : Vous avez une cassette.',
    ),
    requis: "Kevin's Camcorder",
    intro: 'oui',
    avec: pages(
      'Reyes : … Arrêtez là. Cette voix. C’est Silas Crane.',
      'Dada : Vous le connaissez bien.',
      'Reyes : Je connais son dossier. Gardez-le. Et ceci vous ouvre le dôme : demandez au Dr Marsh ce qu’elle a trouvé dans votre agent Dale.',
      'Reyes : Ensuite, montrez le dossier au garde-chasse. Il est à la clôture du fond, derrière le dôme, et il refuse de me parler.',
    ),
    donne: `${LAISSEZ_PASSER}; ${DOSSIER}`,
  })
  cadeau(
    lieu,
    LAISSEZ_PASSER,
    'objet de quête',
    rue(a + 1, b),
    'Laissez-passer de visiteur, zone de confinement. Valable le 20 octobre 1993 seulement. Quelqu’un a été optimiste.',
  )
  cadeau(
    lieu,
    DOSSIER,
    'document',
    rue(a - 1, b),
    'CRANE, Silas. Né en 1932. Arrive à pied à Elk Hollow en 1971. Fonde l’Église de l’Étoile du Matin. Aucune plainte en vingt-deux ans. Aucun départ non plus.',
    'Derniers entrés : BRENNER, Eli, 1992. REYES, Daniel, 1989 — ce nom est rayé au stylo, plusieurs fois.',
  )

  // no dawn gets through the canvas
  for (const [long, large] of [TENTES.infirmerie, TENTES.morgue, TENTES.dortoir])
    luire(lieu, rue(long, large), { color: '#fff0d8', power: 2 })

  const [ai, bi] = TENTES.infirmerie
  lieu.pose('item', { kind: 'soin', name: 'First Aid Kit', ...rue(ai + 0.8, bi + 0.5) })
  const [am, bm] = TENTES.morgue
  lieu.pose('npc', {
    name: '',
    role: 'cadavre',
    tenue: 'civil',
    pose: 'mort',
    ...rue(am - 1.2, bm + 0.6),
    rot: VERS.sud,
  })
  lieu.pose('item', {
    kind: 'document',
    name: 'Consigne de la morgue',
    ...rue(am + 1, bm - 0.5),
    texte:
      '20 oct., 5 h. Ranger chaque morceau dans un sac SÉPARÉ. Sacs à deux mètres les uns des autres. Si un sac a bougé, ne pas le remettre à sa place : noter de combien. Les brûler ne sert à rien, les disperser un peu. Ils finissent par se lasser, vers la troisième fois. — H. M.',
  })
}

function dome(lieu: Chantier): void {
  const [x, y] = METEORITE
  // Beside the airlock's mouth: he is seen when he speaks.
  const garde = rue(15.1, -2.3)
  // The dome has the street's own axis as rot, and so has the barrier in its mouth at rue(13.5,
  // 0). Turning the glass alone would leave the barrier standing away from the door.
  lieu.pose('prop', { kind: 'enceinte de verre', name: '', x, y, rot: AXE_DU_CAMP })
  // The words are the guard's, so montre looks at garde, 1.5 m up, and not at the door. The guard
  // is posed from the same object, which keeps speaker and view together.
  lieu.pose('trigger', {
    kind: 'barrage',
    name: 'Airlock',
    ...rue(13.5, 0),
    w: 4,
    d: 4.5,
    rot: AXE_DU_CAMP,
    montre: point(garde, 1.5),
    requis: LAISSEZ_PASSER,
    texte: pages(
      'Garde : Pas sans laissez-passer, shérif.',
      'Dada : C’est mon comté.',
      'Garde : Pas sous le verre.',
    ),
    redit: 'Garde : Voyez l’agente Reyes.',
  })
  lieu.pose('npc', {
    name: '',
    role: 'factionnaire',
    tenue: 'garde armé',
    pose: 'garde',
    // Saved games know the id.
    id: 'npc-l4tcuh',
    ...garde,
    rot: VERS.jetee,
  })
  // No requis: Marsh gives the report to whoever talks to her. Reaching her takes the pass all the
  // same, as she stands at 8.7 along the street and the barrier lies further out, at 13.5.
  lieu.pose('npc', {
    ...MARSH_EN_COMBINAISON,
    behavior: 'parle',
    ...rue(8.7, 4.2),
    rot: VERS.jetee - 30,
    salut: 'Respirez par le nez.',
    texte: pages(
      'Marsh : Votre agent Dale avait deux foies. Le second était celui d’un chevreuil. Il fonctionnait.',
      'Dada : C’est une maladie ?',
      'Marsh : Une maladie veut quelque chose pour elle. Ceci veut seulement que tout soit… ensemble.',
      'Marsh : Prenez le rapport. Moi, il me faut juste un échantillon. Un tout petit.',
    ),
    donne: RAPPORT,
    redit:
      'Marsh : Posez la main sur le sol. Trois secondes et un tiers. Elle appelle, et quelque chose, au nord, lui répond.',
  })
  cadeau(
    lieu,
    RAPPORT,
    'document',
    rue(7, 5),
    'Sujet 1, homme, 34 ans. Décédé à 23 h 40, à 0 h 15 et à 0 h 22. Des filaments relient tout ce qui a été séparé.',
    'Il se relève deux ou trois fois, puis la réserve s’épuise. Sans jambes, il rampe ; sans bras, il ne saisit pas. S’il vous tient, secouez-vous : les fils cassent tant qu’ils sont jeunes. — E. Marsh',
  )
  lieu.pose('npc', {
    ...LINDQVIST,
    behavior: 'parle',
    pose: 'penché',
    ...rue(5.4, -7.9),
    rot: VERS.sud + 30,
    texte: pages(
      'Lindqvist : Elle est à trente-sept degrés. Depuis minuit. Trente-sept, shérif.',
      'Lindqvist : Ils parlent de la faire sauter. On ne fait pas sauter la première visite qu’on reçoit.',
    ),
    redit: 'Lindqvist : Il lui manque un morceau, là. Pas une cassure : une place.',
  })
}

function fond(lieu: Chantier): void {
  const [a, b] = POSTE_DU_FOND
  // The file sorts his answers. Without it he sends the player back up the street to Reyes; with
  // it he tells of his son and gives the map, which is what the way out asks for. So this stop can
  // be made twice, but counts once Reyes has seen the cassette.
  lieu.pose('npc', {
    ...VOZI,
    behavior: 'parle',
    pose: 'accroupi',
    ...rue(a + 5, b + 1),
    rot: VERS.dome,
    texte: pages(
      'Vozi : Cinq hommes pieds nus et un gamin en baskets. Ils sont partis par là.',
      'Dada : Vers où, Vozi ?',
      'Vozi : Je ne suis que les bêtes. Demande à la fédérale, elle a des papiers sur tout le monde.',
    ),
    redit: 'Vozi : Demande à la fédérale.',
    requis: DOSSIER,
    intro: 'oui',
    avec: pages(
      'Dada : Ton garçon est dans ce dossier.',
      'Vozi : … Un an. Il peignait des choses, et un matin il est monté là-haut leur demander ce qu’elles voulaient dire.',
      'Vozi : Elk Hollow. La route est barrée, mais leur palissade a une brèche, au sud-est. Je te la marque. On prend ta jeep.',
    ),
    donne: CARTE,
  })
  poser(lieu, 'traces', [a + 6.4, b - 0.6, { rot: VERS.dome }], [a - 0.6, b - 0.6, { rot: VERS.dome }])
  cadeau(
    lieu,
    CARTE,
    'objet de quête',
    rue(a + 6, b + 2),
    'Une carte routière. Vozi y a tracé la palissade d’Elk Hollow, une croix sur la brèche du sud-est, et au nord un carré : le manoir.',
  )
  // variante names the monster posed below, and texteVariante is what is said in its case: Jo then
  // no longer asks where the sentry is. The name is written out in both places and has to stay the
  // same.
  dire(
    lieu,
    'The Empty Post',
    {
      // From either side of the dome one is near enough to tell a chair. Saved games know the id.
      id: 'tri-8mz8x9',
      ...rue(a + 3, b + 0.8),
      w: 6.5,
      d: 6.5,
      rot: AXE_DU_CAMP,
      montre: point(rue(a + 2, b + 2.2), 0.5),
      variante: 'The Sentry',
      texteVariante: pages(
        'Jo : Une chaise, un café encore chaud.',
        'Dada : Brody ne compte que les caisses.',
      ),
    },
    'Jo : Une chaise, un café encore chaud. Où est la sentinelle ?',
    'Dada : Brody ne compte que les caisses.',
  )
  // Beyond the fence, for who goes and looks.
  lieu.pose('monster', {
    kind: 'zombie',
    name: 'The Sentry',
    behavior: 'embuscade',
    tenue: 'soldat baptisé',
    coriace: 1,
    radius: 1,
    x: 9,
    y: 9,
  })
  // 1 and 1.4 m from The Sentry, so whoever reaches for it comes close to the ambush. Both stand
  // in map coordinates and would not follow POSTE_DU_FOND.
  lieu.pose('item', { kind: 'munitions', name: 'Chargeur 9 mm entamé', qty: 3, x: 8, y: 7.6 })
  lieu.pose('monster', {
    kind: 'créature',
    name: "Lionel's Dog",
    behavior: 'embuscade',
    radius: 1,
    x: 125.6,
    y: 42.6,
  })
  // Nearly six metres from the dog, 0.9 one way and 5.7 the other: here too the find lies near
  // something that waits.
  lieu.pose('item', { kind: 'munitions', name: 'Chargeur 9 mm entamé', qty: 3, x: 124.7, y: 36.9 })
}

/** Those who have work to do, and nothing to say. */
function figurants(lieu: Chantier): void {
  // He stays out of the table below because the others have no description.
  const description = 'Va et vient par le sas.'
  lieu.pose('npc', {
    name: '',
    role: 'technicien',
    tenue: 'combinaison',
    pose: 'marche',
    description,
    ...rue(21, 1),
  })
  // a and b are street coordinates, turned into x and y in the loop. rot is optional and stands
  // last, so that a row can simply end without it.
  const gens: [role: string, tenue: string, pose: string, a: number, b: number, rot?: number][] = [
    ['préleveur', 'combinaison', 'accroupi', -1, 8.8, VERS.nord],
    ['laborantine', 'blouse', 'debout', 26, 4.2, VERS.jetee],
    ['biologiste', 'blouse', 'debout', 27.3, 4.4, VERS.dome],
    ['manutentionnaire', 'garde armé', 'porte', 45, -2],
    ['rondier', 'garde armé', 'patrouille', 0, -19],
  ]
  // A row without rot gets 0, as the porter and the patrol do. None of them is given a behavior or
  // a texte here, and the empty name leaves the role to tell them apart.
  for (const [role, tenue, pose, a, b, rot = 0] of gens)
    lieu.pose('npc', { name: '', role, tenue, pose, ...rue(a, b), rot })
}
