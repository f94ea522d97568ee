// Chapter 5, Camp Overrun. What is left? The second chapter's way once more, in a storm, with every safe thing
// turned: the locked truck at the landing first, then up the street to Brody and his key at the far fence, and
// back, through what he has woken. On the road, Eli.
import type { MapDocument, MapItem, Point2 } from '../../../src/world/types'
import { Chantier, cap, cercle } from '../chantier'
import { BRODY, dire, ELI, LINDQVIST, MARSH, montrer, pages, VOZI } from '../distribution'
import { allumer, LANTERNE, luire } from '../lueurs'
import { radioDe, volantDe } from '../vehicules'
import { AXE_DU_CAMP, clairiere, METEORITE } from './base'
import { CAMION_DE_MUNITIONS, monterLeCamp, POSTE_DU_FOND, poser, rue, TENTES, VERS } from './camp'

/**
 * Three places hang on this name: the item in fond carries it, Vozi's requis and the truck's
 * plateau ask for it. They all go through the constant, so that no spelling can drift and leave
 * the truck shut for good.
 */
const CLE_DU_CAMION = 'Ammo Truck Key'
const CLE_DE_LA_CAVE = 'Cellar Key'
/** Triggers that others wait for. */
const BRODY_TROUVE = 'Brody Found'
const SUR_LA_ROUTE = 'On the Road'
/** The floodlight that still burns where the logging road begins. */
const PROJECTEUR = { x: 149.3, y: 113.7 }
/** And the one at the far post. */
const PROJECTEUR_DU_FOND: Point2 = [-22, -2.5]

/**
 * Each helper adds to the one lieu and returns nothing. The camp is built first and the chapter's
 * own things go on top of it. allumer comes last: jetee and eli both put down lanterns, and by
 * then these are in the map.
 */
export function debacle(): MapDocument {
  const lieu = Chantier.evenement(clairiere(), 'ext-v3ts4y--camp-overrun', 'Camp Overrun', 5, {
    name: 'Le camp dévasté',
    description: 'La nuit suivante. Le camp ne répond plus.',
    meteo: 'orage',
    meteoForce: 70,
    vent: 70,
  })
  monterLeCamp(lieu)
  route(lieu)
  jetee(lieu)
  laRue(lieu)
  cratere(lieu)
  fond(lieu)
  eli(lieu)
  allumer(lieu, 'lanterne', LANTERNE)
  return lieu.map
}

/**
 * place is spread last, so a caller can overrule the defaults: Lights Out passes radius 1 and gets
 * 1, The Watch gets 3, The Loaders pass none and keep 2. A count goes through the same way.
 */
function soldats(lieu: Chantier, name: string, behavior: string, place: Partial<MapItem>): void {
  lieu.pose('monster', { kind: 'zombie', tenue: 'soldat baptisé', name, behavior, radius: 2, ...place })
}

function mort(lieu: Chantier, tenue: string, place: Partial<MapItem>): void {
  lieu.pose('npc', { name: '', role: 'cadavre', tenue, pose: 'mort', ...place })
}

function route(lieu: Chantier): void {
  // Spawn and opening scene share this point. The scene's trigger measures 5 by 5 there, so the
  // player begins inside it and the first lines need no step from him.
  const depart = { x: 155.4, y: 122.2 }
  lieu.pose('spawn', { ...depart, rot: cap(depart.x, depart.y, 146, 115) })
  // Kept in a variable because the radio, the steering wheel and the view of the two road barriers
  // are taken from it. Those follow when the jeep is moved; passager, further down, is written by
  // hand and stays behind.
  const jeep = lieu.pose('prop', { kind: 'jeep', variant: 2, x: 159.6, y: 121.6, rot: 300, traces: 8 })
  lieu.pose('trigger', { ...radioDe(jeep), name: 'Radio de la jeep' })
  lieu.pose('prop', { kind: 'projecteur', ...PROJECTEUR, rot: 146 })
  lieu.pose('prop', { kind: 'projecteur', x: 145.7, y: 118.3, rot: 100, eteint: true })
  dire(
    lieu,
    'Camp Overrun',
    { id: 'tri-fw48yy6', kind: 'cinématique', ...depart, w: 5, d: 5, montre: montrer(PROJECTEUR, 2.6) },
    'Dada : Rita, j’y suis. Plus un projecteur sur deux.',
    'Rita (radio) : Ce n’est que la pluie, Harlan. Tu sens comme elle sent bon, ce soir ? On dirait… de la sève.',
    'Dada : … Rentre chez toi, Rita. Ferme à clé.',
    'Vozi : Des racines comme celles de ta cave, ça ne se coupe pas. Il te faut le camion de Brody.',
  )
  // requis splits his talk: texte and redit send the player to look for the key, avec is for one
  // who has it and points to the explosives and the jeep. VOZI is spread first, so what this
  // chapter sets wins over it.
  lieu.pose('npc', {
    ...VOZI,
    behavior: 'parle',
    tenue: 'garde armé',
    arme: 'carabine',
    suit: 'oui',
    combat: 'oui',
    x: 153,
    y: 119,
    rot: 130,
    texte: pages(
      'Vozi : Crane a envoyé les siens ici, au crépuscule. Eli marchait devant. Il avait une clé au cou.',
      'Vozi : Je lui ai appris à marcher sans bruit. Si on le trouve, tu ne fais que le mettre à terre. Le reste me regarde.',
    ),
    redit: 'Vozi : Le camion de Brody est à la jetée. La clé ne le quittait pas : trouve-le.',
    requis: CLE_DU_CAMION,
    avec: 'Vozi : Les explosifs de Brody, puis la jeep, au bout du chemin.',
  })
  // Two strips, 34 wide and 3 deep, close the road on either side of the start. They have no
  // requis, so no object found in the chapter lifts them.
  for (const [x, y, rot] of [
    [167, 111, 40],
    [145, 135, 50],
  ])
    lieu.pose('trigger', {
      kind: 'barrage',
      name: 'Elk Hollow Road',
      x,
      y,
      w: 34,
      d: 3,
      rot,
      montre: montrer(jeep, 1),
      texte: 'Dada : Pas à pied.',
    })

  // Beside the jeep, 1.6 and 2.2 m from its middle. The 30 is the jeep's 300 less 270, which sets
  // the barriers square to it; if the jeep is turned, this has to be turned by hand.
  const passager = { x: 161.2, y: 119.4, rot: 30 }
  const conditions = [
    ['C4 Charges', 'Dada : Je ne retourne pas là-bas sans les explosifs de Brody.'],
    ['Detonator', 'Dada : Des charges sans détonateur. Il est resté dans le camion.'],
    [CLE_DE_LA_CAVE, 'Dada : La clé de la cave. Eli l’avait au cou, sur le chemin, après la barrière.'],
  ]
  // One barrier for each object, on the same spot, each with its own refusal. The ids come from
  // the index: C4 Charges has tri-portiere0, Cellar Key tri-portiere2. A new order in conditions
  // would hand these ids to other objects, and saved games know things by their id.
  for (const [i, [requis, texte]] of conditions.entries())
    lieu.pose('trigger', {
      id: `tri-portiere${i}`,
      kind: 'barrage',
      name: 'Not Yet',
      ...passager,
      w: 4.8,
      d: 3.6,
      requis,
      montre: montrer(PROJECTEUR, 2.6),
      texte,
    })
  // requis is built from the same list as the barriers, so the two can't disagree. The join gives
  // 'C4 Charges + Detonator + Cellar Key'; an object whose own name held ' + ' would blur where
  // one ends and the next begins.
  lieu.pose('trigger', {
    ...volantDe(jeep),
    name: 'Retourner à Elk Hollow',
    requis: conditions.map(([objet]) => objet).join(' + '),
    fin: 5,
    chapitre: '5',
    texte: pages(
      'Vozi : Vas-y seul. Je ne le laisse pas sous la pluie.',
      'Reyes (radio) : Shérif ? Tout le village est dehors, avec des torches. Ils chantent. Dépêchez-vous.',
    ),
  })

  lieu.pose('prop', { kind: 'voiture', variant: 1, x: 133.4, y: 109.6, rot: 150, traces: 12 })
  // In the gateway, by the light of the fire. Saved games know the ids.
  mort(lieu, 'garde armé', { id: 'npc-kizg23', x: 118, y: 98.7, rot: 210 })
  const chargeur = { kind: 'munitions', name: 'Chargeur 9 mm entamé', qty: 3 }
  lieu.pose('item', { ...chargeur, id: 'ite-b1ntdh', x: 118.9, y: 98 })
  lieu.semer('prop', 'tonneau', [[115.2, 96.8, { variant: 3 }]])
  luire(lieu, { x: 116.3, y: 97.6 }, { ...LANTERNE, power: 4 })
  lieu.semer('prop', 'traces', [[116.6, 98.9, { variant: 3, rot: 290 }]])
  dire(
    lieu,
    'The Gate',
    { id: 'tri-9jqqdd', x: 120.8, y: 102, w: 16, rot: 115, montre: '118,98.7', variante: SUR_LA_ROUTE },
    'Dada : Alvarez. On lui avait dit : un satellite.',
    'Vozi : Ses douilles sont toutes du côté du camp. C’est venu de l’intérieur.',
  )
  soldats(lieu, 'The Relief', 'embuscade', { x: 101, y: 89.4 })
}

function jetee(lieu: Chantier): void {
  lieu.pose('prop', { kind: 'camion militaire', variant: 0, ...CAMION_DE_MUNITIONS })
  lieu.pose('prop', { kind: 'jeep', variant: 0, ...rue(49, 6), rot: VERS.sud + 35, traces: 10 })
  // Spread into the four things on the truck's bed, so that one key opens the lot. A thing added
  // there without it could be taken before Brody is found.
  const plateau = { requis: CLE_DU_CAMION, contenant: 'dans un contenant' }
  lieu.pose('item', {
    kind: 'objet de quête',
    name: 'C4 Charges',
    ...rue(60.6, -7.2),
    ...plateau,
    texte:
      'Huit pains de C4. De quoi ouvrir un mur de racines, et de quoi finir le travail. On les pose, on recule de six mètres.',
  })
  lieu.pose('item', {
    kind: 'objet de quête',
    name: 'Detonator',
    ...rue(60.7, -6.2),
    ...plateau,
    texte: 'Un interrupteur sous un capot rayé. Brody a écrit dessus, au feutre : « 1 sur 1 ».',
  })
  lieu.pose('item', { kind: 'munitions', name: '12-Gauge Shells', qty: 1, ...rue(60.4, -5.4), ...plateau })
  lieu.pose('item', { kind: 'munitions', name: '9mm Ammo Box', qty: 12, ...rue(60.8, -8), ...plateau })
  // semer is given bare [x, y] pairs, while rue returns an object. Object.values lists the values
  // in the order in which the keys were set, so this holds as long as rue builds x before y. The
  // cast checks nothing when the code runs.
  lieu.semer('prop', 'lanterne', [[...(Object.values(rue(62.4, -4.4)) as [number, number]), { rot: 30 }]])
  dire(
    lieu,
    'The Truck',
    { x: 90, y: 76, w: 20, rot: 145, montre: montrer(CAMION_DE_MUNITIONS, 1.6), variante: BRODY_TROUVE },
    'Vozi : Le camion bâché, près de la lanterne. Cadenassé.',
    'Dada : « La clé ne me quitte pas. » Alors on cherche Brody.',
  )
  soldats(lieu, 'The Loaders', 'dort', { ...rue(47, 10), count: 2 })
}

function laRue(lieu: Chantier): void {
  // The same five stands as in chapter 2, but three are dark: the one at (40, 3.8) and the far
  // post's still burn. PROJECTEUR_DU_FOND is a pair along and across the street and can be spread
  // here or into rue; PROJECTEUR is an object in map coordinates and can't.
  poser(
    lieu,
    'projecteur',
    [40, 3.8, { rot: VERS.sud + 20 }],
    [20, -4, { rot: VERS.nord, eteint: true }],
    [2, 17.5, { rot: VERS.nord - 6, eteint: true }],
    [-12, -14, { rot: VERS.sud - 40, eteint: true }],
    [...PROJECTEUR_DU_FOND, { rot: VERS.sud + 10 }],
  )
  poser(lieu, 'tonneau', [34.5, -3.6, { variant: 3 }])
  poser(lieu, 'caisse', [25, 2.6, { variant: 2, rot: 20 }], [39, -1.8, { variant: 2, rot: 200 }])
  poser(lieu, 'croix', [42.6, -4.4, { rot: VERS.jetee }])
  mort(lieu, 'combinaison', { ...rue(36, 1.8), rot: 20 })
  mort(lieu, 'blouse', { ...rue(26.6, -3), rot: 250 })

  // Tents are pairs in street coordinates, so offsets are added before rue turns them into x and
  // y. The radio takes the point itself, the register lies 1.7 along and 1.6 across from it.
  const [a, b] = TENTES.commandement
  lieu.pose('trigger', {
    kind: 'sauvegarde',
    name: 'Radio de la tente',
    ...rue(a, b),
    w: 2,
    d: 1.4,
    rot: VERS.sud,
  })
  luire(lieu, rue(a, b + 1), { color: '#ffc880', power: 3 })
  lieu.pose('item', {
    kind: 'document',
    name: 'Registre du sergent Brody',
    ...rue(a + 1.7, b + 1.6),
    texte: pages(
      '20 oct. Caisses : 42. Hommes : 30.',
      '19 h. Caisses : 42. Hommes : 24. 21 h. Caisses : 41. Hommes : 37. Ce n’est pas possible. Recompté : 37.',
      'Je prends la clé du camion et je vais tenir le poste du fond moi-même. Personne ne m’avait dit qu’il était —',
    ),
  })

  const [ai, bi] = TENTES.infirmerie
  luire(lieu, rue(ai, bi), { color: '#ffc880', power: 1.5 })
  // Seat and sitter are two separate things with the same numbers, ai - 1, bi - 0.6 and VERS.sud.
  // Change one alone and Marsh no longer sits on her crate. Lindqvist's seat works the same way.
  siege(lieu, ai - 1, bi - 0.6, VERS.sud)
  // avec has no requis beside it; soin goes with it, and her text asks for a kit, of which two lie
  // in the dormitory tent. Rifle Rounds in donne must match the name of the item posed just below,
  // whose si: '—' keeps it for handing over.
  lieu.pose('npc', {
    ...MARSH,
    behavior: 'parle',
    pose: 'assis',
    soin: 'oui',
    ...rue(ai - 1, bi - 0.6),
    rot: VERS.sud,
    salut: 'N’approchez pas trop.',
    texte: pages(
      'Marsh : Je l’ai eu, mon échantillon. Quatre grammes. Elle a crié par la bouche de tous les sacs.',
      'Marsh : Ce n’est qu’une coupure. Je crois. Vous auriez une trousse ?',
    ),
    redit: 'Marsh : Quatre grammes…',
    avec: pages(
      'Marsh : Merci. Écoutez : la roche et ce qu’ils ont sous le manoir, c’est un seul animal. Tuez le cœur, elle meurt aussi.',
      'Marsh : Il ne se laisse blesser que lorsqu’il s’ouvre. Tenez, c’était au caporal. Il n’a plus de mains à lui.',
    ),
    donne: 'Rifle Rounds',
  })
  lieu.pose('item', { kind: 'munitions', name: 'Rifle Rounds', qty: 1, si: '—', ...rue(ai, bi) })
  lieu.pose('item', {
    kind: 'soin',
    name: 'First Aid Kit',
    qty: 2,
    ...rue(TENTES.dortoir[0] + 1, TENTES.dortoir[1] + 1.4),
  })
  soldats(lieu, 'Lights Out', 'dort', { ...rue(TENTES.dortoir[0] - 0.8, TENTES.dortoir[1]), radius: 1 })
  // Waits for Brody Found, so the way out to the far post passes the morgue undisturbed by them
  // and the way back does not.
  lieu.pose('monster', {
    kind: 'créature',
    name: 'The Bags',
    behavior: 'surgit',
    count: 2,
    radius: 2,
    si: BRODY_TROUVE,
    ...rue(TENTES.morgue[0], TENTES.morgue[1] - 5),
  })
}

/** A crate at the height of a seat, for somebody who sits there. */
function siege(lieu: Chantier, a: number, b: number, rot: number): void {
  poser(lieu, 'caisse', [a, b, { variant: 0, scale: 0.8, rot }])
}

/** The rock has turned, and the dome with it: its airlock no longer faces the street, nor the last ending's camera. */
function cratere(lieu: Chantier): void {
  const [x, y] = METEORITE
  lieu.pose('prop', { kind: 'enceinte de verre', name: '', x, y, rot: AXE_DU_CAMP + 70 })
  lieu.pose('zone', { name: 'Vapeurs du cratère', kind: 'danger', pts: cercle(x, y, 8, 8, 16) })
  poser(
    lieu,
    'fragment de météorite',
    [13.5, 4.5, { scale: 1.4, rot: 40 }],
    [1.5, 14.5, { scale: 1.1, rot: 160 }],
    [14.5, -4.5, { scale: 0.8, rot: 290 }],
  )
  poser(lieu, 'totem', [12.5, 8.5, { rot: VERS.jetee + 30 }], [12, -9.8, { rot: VERS.jetee - 30 }])
  // Across both ways round the rock, which hides the far post from the street. Saved games know the id.
  dire(
    lieu,
    'The Dome',
    {
      id: 'tri-tek0pb',
      ...rue(4, 0),
      w: 48,
      rot: AXE_DU_CAMP,
      montre: montrer(rue(...PROJECTEUR_DU_FOND), 2.7),
      variante: BRODY_TROUVE,
    },
    'Vozi : Le sas était en face, ce matin.',
    'Dada : Elle s’est retournée. Comme dans un lit.',
    'Vozi : Il reste un projecteur allumé, derrière. Au poste du fond.',
  )
  siege(lieu, 9.6, 15, VERS.jetee - 20)
  lieu.pose('npc', {
    ...LINDQVIST,
    behavior: 'parle',
    pose: 'assis',
    ...rue(9.6, 15),
    rot: VERS.jetee - 20,
    salut: 'Chut. Elle dort.',
    texte: pages(
      'Lindqvist : Ils ne m’ont rien fait. J’ai ouvert le sas, alors ils ne m’ont rien fait.',
      'Dada : Trente hommes, docteur.',
      'Lindqvist : Ils sont tous là. Ils n’ont jamais été aussi là.',
    ),
    redit: 'Lindqvist : Trente-sept degrés.',
  })
  soldats(lieu, 'The Watch', 'dort', { ...rue(-3, 17), count: 2, radius: 3 })
  lieu.pose('item', { kind: 'munitions', name: 'Chargeur 9 mm entamé', qty: 3, ...rue(-5.2, 15.2) })
}

function fond(lieu: Chantier): void {
  // Brody, his key, the shells and the trigger are offsets from the post and move with it. The
  // Sentry is not: its 8 and 14 are map coordinates.
  const [a, b] = POSTE_DU_FOND
  // In the floodlight, across the view of who comes round either side of the dome. Saved games know the id.
  lieu.pose('npc', { ...BRODY, id: 'npc-p2gsgf', pose: 'mort', ...rue(a + 3.2, b - 0.8), rot: VERS.sud })
  lieu.pose('item', {
    kind: 'clé',
    name: CLE_DU_CAMION,
    ...rue(a + 3, b + 1.2),
    texte: 'La clé du camion de munitions. Elle ne l’a pas quitté.',
  })
  lieu.pose('item', { kind: 'munitions', name: '12-Gauge Shells', qty: 1, ...rue(a + 5.6, b + 2.4) })
  // The chapter turns here. The key lies 0.6 and 2.2 from the trigger's middle, within its half
  // sides of 4.8 and 3.5, so whoever fetches it sets this off. The Sentry, The Bags, Eli and the
  // lines that name him wait for it through si.
  dire(
    lieu,
    BRODY_TROUVE,
    {
      id: 'tri-9z3e5z',
      ...rue(a + 3.6, b - 1),
      w: 9.6,
      d: 7,
      rot: AXE_DU_CAMP,
      montre: montrer(rue(a + 3.2, b - 0.8)),
    },
    'Dada : Il a tenu le poste.',
    'Vozi : Il a tenu la brèche, oui. Et maintenant plus personne ne la tient. Prends sa clé, vite.',
  )
  lieu.pose('monster', {
    kind: 'rôdeur',
    name: 'The Sentry',
    behavior: 'surgit',
    radius: 8,
    si: BRODY_TROUVE,
    x: 8,
    y: 14,
  })
}

/**
 * A chain of names: Brody Found lets in On the Road and Eli, then Eli's name in apres lets in the
 * key and the last talk. That key is one of the three objects the steering wheel asks for, so the
 * chapter can't end without meeting him.
 */
function eli(lieu: Chantier): void {
  dire(
    lieu,
    SUR_LA_ROUTE,
    {
      id: 'tri-nfu02g',
      x: 119,
      y: 100.7,
      w: 18,
      d: 4,
      rot: 113,
      montre: '126.6,104.4,1.2',
      si: BRODY_TROUVE,
      variante: ELI.name,
    },
    'Vozi : Eli.',
    'Vozi : Eli, c’est papa. Rentre, tu vas prendre froid.',
    'Dada : Vozi, recule.',
  )
  // He stands there already when his father names him, and comes at them a few steps later. Saved games know the id.
  lieu.pose('monster', {
    ...ELI,
    id: 'mon-88n4f5',
    kind: 'zombie',
    behavior: 'surgit',
    si: BRODY_TROUVE,
    coriace: 2,
    acheve: VOZI.name,
    x: 126.6,
    y: 104.4,
    rot: 295,
  })
  lieu.semer('prop', 'lanterne', [[127, 107.6, { rot: 30 }]])
  luire(lieu, { x: 126.6, y: 106.4 }, { ...LANTERNE, power: 7 })
  // Its place is 0.6 and 0.6 from where Eli first stands, and After Eli repeats it in montre by
  // hand: move the key and that view must be moved too.
  lieu.pose('item', {
    kind: 'clé',
    name: CLE_DE_LA_CAVE,
    apres: ELI.name,
    x: 126,
    y: 103.8,
    texte:
      'La clé de la cave du manoir, au bout d’un lacet de botte. Le nœud est celui que Vozi apprend aux enfants.',
  })
  // So wide because a fight drifts: 22 m each way from (124, 103) takes in the gateway and the
  // road around it, and the player will most likely be inside already when Eli's end releases it.
  dire(
    lieu,
    'After Eli',
    { x: 124, y: 103, w: 44, d: 44, montre: '126,103.8', apres: ELI.name },
    'Vozi : Il m’a regardé. Juste avant. Tu l’as vu ? Il m’a regardé.',
    'Dada : Je l’ai vu.',
    'Vozi : Sa clé est tombée sur le chemin. Prends-la. Finis ça.',
  )
}
