// Chapter 1, The Fall. Where is Kevin? The way is a loop: his tracks leave the logging road for the hunters' path,
// which goes round the marsh and down the furrow to the crater; the way back is the short one, over the landing,
// where Lionel lies by his truck. Until then there are only traces.
import { segmentDistance } from '../../../src/world/geo'
import type { MapDocument } from '../../../src/world/types'
import { Chantier, cap, cercle } from '../chantier'
import { dire, JO_ARMEE, pages } from '../distribution'
import { allumer, BRAISE, LANTERNE, luire } from '../lueurs'
import { coffreDe, radioDe, volantDe } from '../vehicules'
import { CABANE, clairiere, FOSSE, METEORITE, SENTIER, SILLON } from './base'

const CAMESCOPE = "Kevin's Camcorder"
const CLE = "Lionel's Truck Key"
/** Triggers that others wait for. */
const CASSETTE = 'The Tape'
const RETOUR = 'The Way Back'

export function chute(): MapDocument {
  const lieu = Chantier.evenement(clairiere(), 'ext-v3ts4y--the-fall', 'The Fall', 1, {
    name: 'Cut 9',
    description: 'La nuit du 19 octobre. Kevin Dawson n’est pas rentré.',
  })
  carrefour(lieu)
  voitureDeDale(lieu)
  marais(lieu)
  cratere(lieu)
  jetee(lieu)
  retour(lieu)
  allumer(lieu, 'lanterne', LANTERNE)
  allumer(lieu, 'fragment de météorite', BRAISE)
  return lieu.map
}

function carrefour(lieu: Chantier): void {
  const jeep = lieu.pose('prop', { kind: 'jeep', variant: 2, x: 159.6, y: 121.6, rot: 300, traces: 8 })
  lieu.pose('trigger', { ...radioDe(jeep), name: 'Radio de la jeep' })
  lieu.pose('npc', {
    ...JO_ARMEE,
    x: 153.2,
    y: 119,
    rot: 130,
    salut: 'Harlan ! Par ici.',
    texte: pages(
      'Jo : Son vélo est dans le fossé. Pas tombé : couché, avec l’antivol.',
      'Dada : Il comptait revenir.',
      'Jo : Au retour, c’est moi qui conduis.',
      'Dada : On verra.',
    ),
    redit: 'Jo : Pas une grenouille, pas une chouette. On suit ses empreintes, et on reste ensemble.',
    requis: CAMESCOPE,
    avec: 'Jo : Le chemin des bûcherons, la jetée, la route. La jeep est au bout.',
  })
  lieu.retire(({ type, x, y }) => type === 'bush' && Math.hypot(x - FOSSE.x, y - FOSSE.y) < 3)
  lieu.pose('prop', { kind: 'indice', variant: 0, ...FOSSE, rot: 40 })
  dire(
    lieu,
    'Rita',
    { kind: 'cinématique', x: 155.4, y: 122.2, w: 4, d: 4 },
    'Rita (radio) : Harlan ? Mme Dawson a rappelé. Kevin est parti filmer l’étoile filante, du côté de la coupe 9.',
    'Rita (radio) : L’agent Dale est monté voir il y a une heure. Il ne répond plus. C’est sûrement la pluie.',
    'Dada : Garde le café au chaud. On ramène tout le monde.',
  )
  lieu.pose('item', {
    kind: 'munitions',
    name: 'Chargeur 9 mm entamé',
    qty: 6,
    ...coffreDe(jeep),
    contenant: 'dans un contenant',
    description: 'Dans le coffre de la jeep.',
  })
  for (const [x, y, rot, montre] of [
    [167, 111, 40, '152.6,117,0.6'],
    [145, 135, 50, '156,119,0.8'],
  ] as const)
    lieu.pose('trigger', {
      kind: 'barrage',
      name: 'Elk Hollow Road',
      x,
      y,
      w: 34,
      d: 3,
      rot,
      montre,
      texte: 'Dada : Rien par là avant douze milles, à part la pluie.',
      redit: 'Dada : Pas à pied.',
    })
  const passager = { x: 161.2, y: 119.4, rot: 30 }
  for (const [i, [requis, texte]] of [
    [CAMESCOPE, 'Dada : On ne rentre pas sans savoir où est le petit.'],
    [CLE, 'Dada : Pas avant d’être passé à la jetée. Lionel y travaillait ce soir.'],
  ].entries())
    lieu.pose('trigger', {
      id: `tri-portiere${i}`,
      kind: 'barrage',
      name: 'Not Yet',
      ...passager,
      w: 4.8,
      d: 3.6,
      montre: '146,115,1',
      requis,
      texte,
    })
  lieu.pose('trigger', {
    ...volantDe(jeep),
    name: 'Rentrer',
    requis: `${CAMESCOPE} + ${CLE}`,
    fin: 1,
    chapitre: '1',
    texte: pages(
      'Dada : Rita, réveille Augusta. Et qui tu pourras, au-dessus d’Augusta.',
      'Rita (radio) : Ils sont déjà en route, Harlan. Ils ont appelé avant toi. Et Kevin ?',
      'Dada : Dis à sa mère qu’on cherche encore.',
      'Jo : … Tu peux conduire.',
    ),
  })
}

/** The first trace: a cruiser with its lights on and nobody in it. */
function voitureDeDale(lieu: Chantier): void {
  lieu.pose('prop', { kind: 'voiture', variant: 0, x: 130.2, y: 107.6, rot: 350, traces: 12 })
  dire(
    lieu,
    "Dale's Cruiser",
    { x: 137, y: 110, w: 16, rot: 120, montre: '129.7,105,0.7', variante: RETOUR },
    'Jo : C’est la voiture de Dale. Les phares sont allumés.',
    'Dada : Et lui ne laisse jamais une lampe brûler.',
  )
  lieu.pose('item', {
    kind: 'document',
    name: "Trooper Dale's Notebook",
    x: 127.6,
    y: 102.6,
    texte: pages(
      '19 oct., 23 h 10. Coupe 9. Traces de baskets, pointure 42, vers le sentier des chasseurs.',
      '23 h 25. Un chevreuil sur le chemin, patte arrachée. Je l’ai abattu. 23 h 31. Il s’est relevé. Je l’ai abattu encore. Il faut insister, et ne pas le laisser ramasser ses —',
    ),
  })
  lieu.pose('trigger', {
    kind: 'barrage',
    name: "Kevin's Tracks",
    x: 115.9,
    y: 99.4,
    w: 9,
    d: 1.6,
    rot: 113,
    montre: '128.3,101.4,0.8',
    requis: CAMESCOPE,
    texte: pages(
      'Jo : Plus une empreinte sur le chemin, Harlan. Il a pris à droite, par le sentier des chasseurs.',
      'Dada : Alors nous aussi.',
    ),
    redit: 'Jo : Le sentier, Harlan. Juste devant la voiture de Dale.',
  })
}

function marais(lieu: Chantier): void {
  // Lionel marked the path for the night's hunt: where it leaves the road, and at the gap in the fence.
  lieu.semer('prop', 'lanterne', [
    [126.2, 99.2, { rot: 20 }],
    [137, 70.8, { rot: 90 }],
    [130.9, 60.2, { rot: 150 }],
  ])
  // Kevin's sneakers, all the way; where the deer was shot, what got up again went on before them.
  const pas = [...SENTIER.slice(0, -1), ...SILLON.toReversed()]
  for (const [i, [x, y]] of pas.slice(0, -1).entries())
    lieu.pose('prop', { kind: 'traces', variant: 0, x, y, rot: cap(x, y, ...pas[i + 1]) })
  lieu.semer('prop', 'traces', [
    [138, 73.2, { variant: 2, rot: 350 }],
    [138.2, 68.4, { variant: 1, rot: 334 }],
    [135.4, 62.4, { variant: 1, rot: 325 }],
    [CABANE.x - 6.6, CABANE.y - 4.6, { variant: 3 }],
  ])
  lieu.semer('prop', 'indice', [[129.8, 59.2, { variant: 1, rot: 288 }]])
  dire(
    lieu,
    'The Deer',
    { id: 'tri-qg5ndg', x: 138.4, y: 73.5, w: 6, d: 4.6, montre: '138.5,73.1,0.1' },
    'Jo : Quatre douilles, une mare de sang… et pas de chevreuil.',
    'Dada : Les traces repartent. Sur trois pattes, puis sur cinq.',
  )
  dire(
    lieu,
    'The Fence',
    // While the wire still lies ahead.
    { id: 'tri-51gf41', x: 133.6, y: 59.4, w: 7, rot: 155, montre: '129.8,59.2,1.1' },
    'Jo : De la laine rouge sur les barbelés. C’est son sweat.',
    'Jo : À seize ans, moi aussi je serais venue. Pas toi ?',
    'Dada : À seize ans, j’avais un père shérif.',
  )
  const { x, y } = CABANE
  // the dog was tied to the lantern's post, and lay towards the path
  const poteau = { x: x - 3.4, y: y + 1.6 }
  lieu.pose('prop', { kind: 'lanterne', ...poteau, rot: 270 })
  lieu.pose('prop', { kind: 'indice', variant: 2, ...poteau, rot: 166 })
  lieu.pose('item', { kind: 'soin', name: 'First Aid Kit', x: x - 2.8, y: y + 0.4 })
  lieu.pose('item', { kind: 'munitions', name: '9mm Ammo Box', qty: 4, x: x - 2.6, y: y - 1.4 })
  lieu.pose('item', {
    kind: 'autre',
    name: '.30-30 Casing',
    x: x - 5.6,
    y: y - 4.4,
    texte:
      'Une douille de carabine à levier, encore tiède. Lionel Roy est le seul du comté à tirer ce calibre. Il y en a six autres dans la boue, toutes au même endroit : il n’a pas reculé d’un pas, et il n’a pas manqué.',
  })
  dire(
    lieu,
    'The Lead',
    { id: 'tri-il1fiv', x: 121.6, y: 40, w: 14, montre: '124.1,38.1' },
    'Jo : La laisse du chien de Lionel. Le collier est encore bouclé.',
    'Dada : Un chien ne sort pas d’un collier bouclé.',
    'Jo : Pas entier.',
  )
  // where one first looks down the furrow, to the rock
  dire(
    lieu,
    'The Glow',
    { id: 'tri-nz9fc7', x: 72, y: 10.9, w: 24, rot: 55, montre: `${METEORITE},2` },
    'Jo : Cette lueur… Ça ne fume pas comme un feu. Ça respire.',
  )
}

function cratere(lieu: Chantier): void {
  const [x, y] = METEORITE
  lieu.pose('zone', { name: 'Vapeurs du cratère', kind: 'danger', pts: cercle(x, y, 8, 8, 16) })
  dire(
    lieu,
    'The Crater',
    {
      kind: 'cinématique',
      x: 53,
      y: 24.5,
      w: 26,
      rot: 55,
      montre: `${METEORITE}||42.5,49.5`,
      variante: CAMESCOPE,
    },
    'Dada : Kevin ! … Kevin Dawson !',
    'Jo : Reste sur le bord, Harlan. Les flaques bouillent, là-dessous.',
    'Jo : Là, de l’autre côté. Une petite lumière rouge.',
  )
  // beyond the rock, but not behind it: one sees its lamp from the furrow, and comes there past the vapours
  const bord = { x: 42.5, y: 49.5 }
  lieu.pose('item', {
    id: 'ite-gzifju',
    kind: 'objet de quête',
    name: CAMESCOPE,
    ...bord,
    texte: pages(
      'Le caméscope de Kevin. Il tournait encore.',
      'Sur la bande, 23 h 48 : la roche, de tout près. Kevin rit. Derrière lui, des bois de cerf se lèvent entre les troncs, trop haut pour des cerfs. Une voix d’homme, douce : « Tu l’as vue le premier. Viens, on t’attendait. »',
    ),
  })
  dire(
    lieu,
    CASSETTE,
    {
      id: 'tri-7twc5m',
      kind: 'cinématique',
      ...bord,
      w: 5,
      d: 5,
      // the lantern at which the logs' trail begins
      montre: pages('', '', '', '62.4,52.2,1.4'),
      requis: CAMESCOPE,
    },
    'Sur le petit écran, Kevin rit devant la roche. Derrière lui, des bois de cerf se lèvent entre les troncs.',
    'Jo : Recule un peu. Là… Ce sont des masques ?',
    'Dada : Cinq hommes, et lui au milieu. Il marche. Il est vivant.',
    'Jo : Le chemin des bûcherons est plus court. On passe par la jetée, on appelle du monde.',
  )
}

/**
 * The landing. Lionel ran for his truck and lies beside it, before a lantern; his keys fell on the way. He gets up
 * as Dada takes them, in the picture and out of reach; or before whoever walks up to him.
 */
function jetee(lieu: Chantier): void {
  lieu.semer('prop', 'lanterne', [
    [78, 60, { rot: 140 }],
    [82.3, 67.2, { rot: 220 }],
    [62.4, 52.2, { rot: 300 }],
    [51.8, 51.4, { rot: 300 }],
    [96.4, 82, { rot: 330 }],
  ])
  luire(lieu, { x: 81.8, y: 66.8 }, { ...LANTERNE, power: 5 })
  const cles = { x: 76.6, y: 61.1 }
  // Saved games know his id, and the key's.
  lieu.pose('monster', {
    id: 'mon-w6747t',
    kind: 'zombie',
    name: 'Lionel',
    behavior: 'embuscade',
    x: 80.6,
    y: 65.4,
    radius: 12,
    coriace: 1,
  })
  lieu.pose('item', {
    id: 'ite-cehdgi',
    kind: 'clé',
    name: CLE,
    ...cles,
    texte:
      'Les clés du pick-up de Lionel Roy. La petite, en laiton, est celle du coffre à outils. Il attendra le jour.',
  })
  dire(
    lieu,
    'The Landing',
    { x: 72.5, y: 61, w: 22, rot: 115, montre: '81.5,65.2', variante: CLE },
    'Jo : C’est le pick-up de Lionel. Et par terre… Oh, non.',
    'Dada : Il me faut ses clés. Surveille les arbres.',
  )
  lieu.pose('trigger', {
    kind: 'barrage',
    name: "Lionel's Keys",
    x: 113.6,
    y: 98.6,
    w: 9,
    d: 1.6,
    rot: 113,
    montre: '104,94.5,0.6',
    requis: CLE,
    texte: 'Dada : Je ne laisse pas les clés de Lionel dans la boue.',
    redit: 'Dada : Les clés de Lionel, d’abord. Près des grumes, sous la lanterne.',
  })
  const froid = [
    'Jo : Il était froid, Harlan. J’ai vu sa gorge. Il était froid et il s’est levé.',
    'Dada : Il m’a vendu mon premier chien.',
  ]
  // Of two only one speaks: whoever shot first has yet to find the keys, and is shown them.
  const abattu = { w: 40, d: 40, apres: 'Lionel', variante: CLE }
  const texteVariante = pages(...froid, 'Dada : À la jeep. Ne cours que si je cours.')
  dire(lieu, 'Lionel Down', { x: 82, y: 66, ...abattu, texteVariante })
  dire(
    lieu,
    'Lionel Down',
    { x: 82, y: 66.5, ...abattu, montre: pages('', '', `${cles.x},${cles.y}`) },
    ...froid,
    'Dada : Ses clés sont tombées près des grumes, sous la lanterne. Et puis la jeep.',
  )
}

/** The road that was empty on the way up. */
function retour(lieu: Chantier): void {
  // before his headlights, as one sees them from the gate; what lights the hood leaves his front dark
  const dale = { x: 127.6, y: 104.1 }
  luire(lieu, { x: 129, y: 105.5 }, { color: '#fff0d0', power: 5 })
  lieu.retire(({ type, x, y }) => type === 'bush' && segmentDistance(x, y, [113, 100.5], [124, 105]) < 2.6)
  dire(
    lieu,
    RETOUR,
    // in the gate, through which he must come
    {
      id: 'tri-hck3nd',
      x: 116.2,
      y: 99.6,
      w: 9,
      rot: 113,
      montre: `${dale.x},${dale.y},1.2`,
      si: 'The Landing',
    },
    'Jo : Quelqu’un est debout dans les phares. C’est… Dale ? Dale !',
  )
  lieu.pose('monster', {
    id: 'mon-s8qnj4',
    kind: 'zombie',
    name: 'Trooper Dale',
    behavior: 'immobile',
    // there before anybody speaks of him: a dark shape between his headlights
    si: 'The Landing',
    ...dale,
    radius: 3,
    rot: cap(dale.x, dale.y, 116, 99),
  })
  lieu.pose('monster', {
    kind: 'créature',
    name: 'What the Deer Left',
    behavior: 'surgit',
    si: RETOUR,
    x: 143,
    y: 116.4,
    radius: 4,
  })
  lieu.pose('item', {
    kind: 'munitions',
    name: 'Chargeur 9 mm entamé',
    qty: 3,
    x: 131.4,
    y: 106.2,
    si: RETOUR,
  })
}
