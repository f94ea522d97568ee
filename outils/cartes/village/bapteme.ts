// Chapter 6, The Heart, above ground: the same village before dawn, its gates wide open and everybody at the fire.
// Straight up Main Street is the short way and the worst; either lane goes round. On the way back it all ends on
// the road below the manor.
import type { MapDocument, MapItem } from '../../../src/world/types'
import { Chantier, cap } from '../chantier'
import { montrer, pages } from '../distribution'
import { allumer, LANTERNE } from '../lueurs'
import { BALLES, CARTOUCHES, CH6, CHARGEUR, DONNE, SECTE, TROUSSE } from '../manoir/noms'
import { gare, radioDe } from '../vehicules'
import { village } from './base'
import { type Champs, dire, planter } from './cour'
import { PRESBYTERE } from './lieux'
import { VILLAGE } from './noms'
import { AXE, FIN, GRILLE_DU_DOMAINE, GRILLE_DU_VILLAGE, PLACE } from './plan'

/**
 * Turns the village of chapter 3 into the last hour of the night: it starts from the finished map
 * of `village()`, makes an event of it, strips what was told there by day and stages the baptism
 * instead. One `Chantier` goes from step to step, and each step changes its map, which is handed
 * back at the end. The people at the fire are placed from `PLACE`, and much of the main way from
 * `AXE`.
 */
const DU_RECIT = ['item', 'npc', 'monster', 'trigger']
/** What the ring of poles and its benches take of the green. */
const RONDE = 18

export function bapteme(): MapDocument {
  const lieu = Chantier.evenement(village(), `${VILLAGE}--the-baptism`, 'The Baptism', 1, {
    description: 'La dernière heure de la nuit. Tout le village est au baptême.',
    lumiere: 'aube',
    meteo: 'nuageux',
    fog: 'légère',
    vent: 50,
  })
  // Has to go first: it takes away every item, npc, monster and trigger. Run after the others, it
  // would also take Sam, the masked people and their words.
  apresLaNuit(lieu)
  entree(lieu)
  ceremonie(lieu)
  detours(lieu)
  lieu.pose('trigger', { ...CH6, kind: 'fin du jeu', name: 'Dawn', ...FIN, w: 60, d: 4 })
  return lieu.map
}

function apresLaNuit(lieu: Chantier): void {
  // Props only, so trees and paths on the green are left alone. One that stands 10 by 14 metres
  // from the middle is 17.2 away and goes; at 12 by 14 it is 18.4 away and stays.
  const surLaPlace = ({ type, x, y }: MapItem) =>
    type === 'prop' && Math.hypot(x - PLACE.x, y - PLACE.y) < RONDE
  // `doo-pike` goes because it leads into the deacon's house, which loses its interior just below.
  lieu.retire(
    item =>
      DU_RECIT.includes(item.type) || surLaPlace(item) || item.kind === 'traces' || item.id === 'doo-pike',
  )
  // The deacon's house is itself a lived-in `maison`, so it is told by its id before the last
  // case, which would only make it worn. The Meeting Hall is an `auberge` and keeps its condition.
  for (const item of lieu.map.items) {
    if (item.id === GRILLE_DU_DOMAINE.id || item.id === GRILLE_DU_VILLAGE.id) item.ouverte = 'oui'
    else if (item.id === PRESBYTERE.id) Object.assign(item, { condition: 'brûlé', interior: null })
    else if (item.kind === 'maison' && item.condition === 'habité') item.condition = 'usé'
  }
  // moved out of the round
  planter(lieu, ['pilori', 122.6, 163.6, 130], ['cage:1', 126.6, 160.6, 40], ['cage:0', 119, 166.6, 150])
  // the way of the procession, from gate to gate
  for (const y of [208, 197, 182, 173, 120, 113, 74, 66, 58])
    planter(lieu, ['lanterne', AXE - 2.3, y, 90], ['lanterne', AXE + 2.3, y - 1, 270])
  planter(lieu, ['tonneau:3', 100.4, 218.6], ['bougies', 101.7, 193.6], ['voiture:1', 99.6, 235, 340])
  // the two lanes that go round the fire
  planter(lieu, ['lanterne', 84, 191.6, 90], ['lanterne', 73.4, 172, 0], ['lanterne', 65.6, 133, 0])
  planter(lieu, ['lanterne', 62.6, 108, 0], ['lanterne', 70.4, 90.4, 300], ['lanterne', 159.2, 132, 180])
  allumer(lieu, 'lanterne', LANTERNE)
}

function entree(lieu: Chantier): void {
  // `gare` throws unless exactly one jeep of variant 2 is still on the map after the clearing. An
  // even variant counts as having its door open: 1.8 m on that side and 1 m on the other make a
  // box 2.8 wide, its middle 0.4 towards the driver.
  lieu.pose('trigger', { ...radioDe(gare(lieu, 'jeep', 2)), ...CH6, name: 'Radio de l’entrée du village' })
  // Centred on the very spot of the `spa-route11` spawn.
  dire(
    lieu,
    'Before Dawn',
    { ...CH6, montre: montrer(GRILLE_DU_VILLAGE, 1.6), kind: 'cinématique', x: 103.6, y: 229, w: 4, d: 4 },
    'Rita (radio) : Harlan, l’ambulance est partie de Presque Isle. Elle sera là au jour. Je leur dis combien de civières ?',
    'Dada : Dis-leur qu’on sortira sur nos jambes.',
    'Dada : La grille est grande ouverte. Je suis invité.',
  )
  // `kind` here replaces the `message` that `dire` starts from; the depth, not given, stays at 3.
  dire(
    lieu,
    'South',
    { ...CH6, montre: montrer(GRILLE_DU_VILLAGE, 1.6), kind: 'barrage', x: 101, y: 241.6, w: 18 },
    'Dada : Pas sans eux.',
  )
  const poteau = { ...CH6, x: 102, y: 192.6 }
  lieu.pose('npc', {
    ...poteau,
    name: 'Sam Dunning',
    pose: 'attaché',
    behavior: 'parle',
    rot: 150,
    texte: pages(
      'Sam : J’ai tout recraché. Ils disent que ça prendra la prochaine fois.',
      'Sam : Ils regardent tous le feu. Prenez la ruelle, à gauche, et restez derrière les maisons. Tenez, c’était à mon père.',
      'Dada : Descends la route jusqu’aux gyrophares. Ne te retourne pas, même si c’est ta mère.',
    ),
    donne: CARTOUCHES.name,
    fuite: '104,205; 104,222; 101,238',
  })
  // Lies at Sam's own post, and he gives it by its name: change the two together.
  lieu.pose('item', { ...CARTOUCHES, ...poteau, si: DONNE })
}

function masques(lieu: Chantier, name: string, x: number, y: number, champs: Champs): void {
  // Faces the fire from wherever they stand. `champs` is spread last, so a `rot`, `behavior`,
  // `radius` or `arme` given by the caller wins over these.
  const rot = cap(x, y, PLACE.x, PLACE.y)
  lieu.pose('monster', {
    ...CH6,
    name,
    kind: SECTE,
    behavior: 'dort',
    arme: 'machette',
    radius: 9,
    x,
    y,
    rot,
    ...champs,
  })
}

function ceremonie(lieu: Chantier): void {
  const { x, y } = PLACE
  lieu.pose('prop', { id: 'pro-bapteme', kind: 'place rituelle', x, y })
  // All three groups stand within 8 metres of the middle, on ground that `apresLaNuit` has cleared
  // of props.
  masques(lieu, 'The Choir', x + 2.5, y + 7, { count: 3, perso: 'KZV-BAP03N' })
  masques(lieu, 'The Godparents', x - 5.6, y + 3.6, { count: 2, arme: 'mixte', perso: 'KZV-BAP01R' })
  masques(lieu, 'The Elders', x + 4, y - 6.4, { count: 3, arme: 'mixte' })
  lieu.pose('npc', {
    ...CH6,
    name: 'Private Ames',
    tenue: 'garde armé',
    pose: 'mort',
    x: x - 7,
    y: y - 2.6,
    rot: 40,
  })
  lieu.pose('item', { ...BALLES, ...CH6, qty: 2, x: x - 6, y: y - 3.8 })
  dire(
    lieu,
    'The Hymn',
    { ...CH6, montre: montrer(PLACE, 2), x: AXE, y: 183, w: 70 },
    '« Descends, ô Mère, descends, nous avons gardé ta place… » Cent voix, et un seul souffle.',
    'Dada : Ni Jo, ni le petit, ni Crane. Ce n’est que l’antichambre.',
  )
}

function detours(lieu: Chantier): void {
  // Away from the fire, the defaults no longer fit: this one walks instead of sleeping, and the
  // two groups below are given their own `rot` rather than a heading to the green.
  masques(lieu, 'The Lamplighter', 62, 122, { behavior: 'patrouille', radius: 8 })
  masques(lieu, 'The Beaters', 160, 140, { count: 2, arme: 'mixte', rot: 190 })
  masques(lieu, 'The Ushers', AXE + 3, 62, { count: 2, arme: 'mixte', rot: 180, perso: 'KZV-BAP02W' })
  lieu.pose('monster', {
    ...CH6,
    name: 'What the Font Gave',
    kind: 'rôdeur',
    behavior: 'surgit',
    x: 66,
    y: 88,
    radius: 6,
    coriace: 0,
  })
  lieu.pose('item', { ...TROUSSE, ...CH6, x: 71, y: 153.4 })
  lieu.pose('item', { ...CHARGEUR, ...CH6, x: 151.6, y: 169 })
  dire(
    lieu,
    'The Open Gate',
    { ...CH6, montre: montrer({ x: AXE, y: 46 }, 2), x: AXE, y: 78, w: 10 },
    'Dada : Cinquante pas du perron à la route. Il faudra les faire en courant.',
  )
}
