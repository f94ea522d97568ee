// What belongs to everybody, or to the Ashfords: the road, the sawmill, the farm, the green, the parish, the park.
import { lerp, smoothstep } from '../../../src/shared/maths'
import { pick, rngOf } from '../../../src/shared/random'
import { polylineDistance, toBuildingLocal } from '../../../src/world/geo'
import { type Chantier, cercle, dans, jalons } from '../chantier'
import { luire } from '../lueurs'
import { CLOTURES, Cour, ligne, planter } from './cour'
import * as N from './noms'
import { AXE, ETANG, FIN, HALAGE, PLACE, RUES } from './plan'

export const SALLE = { id: 'bui-salle', w: 14, d: 22 }
export const PRESBYTERE = { id: 'bui-pike', w: 12, d: 10 }
// biome-ignore format: x, y; Main Street, the green, the road below the manor
const LAMPES = ligne(
  100.6, 211, 107.4, 187, 100.6, 168,
  82, 145, 126.2, 149, 107.4, 124,
  111.4, 88.6, 96.6, 88.6, 110.6, 95.4,
)
/** Fires from the breach to the hall, each in sight of the last: the manor shows only from the green on. */
const BRASEROS = ligne(162.6, 198, 158, 178.4, 146.6, 171.4, 128.6, 157.4, 75.4, 156.4)
/** What the cellar throws on the ground before the manor, by day too. */
const SOUPIRAIL = { color: '#ff3418', power: 2.2 }
const CHAMP = ligne(131, 203, 148, 202.5, 153, 204, 139, 209.5, 131, 210)

export function route(lieu: Chantier): void {
  lieu.pose('spawn', { id: 'spa-route11', x: 103.6, y: 229, rot: 0 })
  planter(lieu, ['panneau:0', 98.4, 223, 165], ['panneau:1', 109.6, 216.4, 190], ['totem', 98.6, 216, 170])
  planter(
    lieu,
    ['gros rocher', 95.4, 232, 40, 0.9],
    ['rocher', 112.6, 224, 200],
    ['lanterne', 113.4, 219.2, 200],
  )
}

/** The Ashfords' mill, outside the palisade: the path to the breach goes through its yard. */
export function scierie(lieu: Chantier): void {
  const mur = { kind: 'scierie', condition: 'en ruine', x: 153, y: 230, w: 16, d: 9, rot: 165 }
  new Cour(lieu, { ...mur, id: 'bui-scierie' }).garnir(
    ['tas de bois:1', 6, 6.6, 90, 1.4],
    ['tas de bois:1', 11.7, 6.3, 80, 1.4],
    ['outils:1', -4, 6.4, 20],
    ['outils:2', -6.4, 5.8],
    ['bidons:0', -10, 3],
    ['ronces', 3, 5.4],
    ['pneus', 11, 0],
  )
  lieu.pose('water', { kind: 'étang', level: ETANG.niveau, pts: cercle(ETANG.x, ETANG.y, 12, 10, 14) })
  lieu.pose('zone', { kind: 'brume', pts: cercle(ETANG.x - 4, ETANG.y - 4, 17, 14, 12) })
  planter(lieu, ['mort', 171, 219, 30], ['mort', 181, 229, 200, 0.8], ['charrette:1', 137.6, 232, 60])
  planter(
    lieu,
    ['épinette:arraché', 159.5, 208.6, 248, 0.95],
    ['lanterne', 171.4, 203, 250],
    ['autel de route', 129, 220.9, 190],
  )
}

export function ferme(lieu: Chantier): Cour {
  const grange = new Cour(lieu, { id: 'bui-grange', kind: 'grange', x: 142, y: 191, w: 10, d: 14, rot: 240 })
  grange.garnir(
    ['botte de foin:1', -4.4, 8.8, 10],
    ['lanterne', -1.6, 9.4],
    ['outils:0', 4, 7.5],
    ['seau:1', 6.2, 6],
    ['charrette:0', -7.6, 2, 10],
    ['botte de foin:0', -6.4, 6.6, 70],
    ['brouette:1', 7, 1, 200],
  )
  lieu.pose('prop', { kind: 'voiture', variant: 2, x: 154.6, y: 192.6, rot: 20, eteint: true })
  planter(lieu, ['botte de foin:2', 158.7, 189.5, 120])
  lieu.sol('boue', dans(CHAMP))
  lieu.pose('fence', { ...CLOTURES.bois, pts: ligne(130, 212.4, 130, 202, 146, 201.6) })
  planter(lieu, ['épouvantail', 134, 205, 60], ['épouvantail', 147, 205, 40], ['potager', 139.4, 206.4, 80])
  for (const pts of [ligne(147, 164.4, 139.4, 156, 133, 153), ligne(146.4, 173, 135.4, 160.8, 130, 158.6)])
    lieu.pose('fence', { ...CLOTURES.muret, pts })
  planter(
    lieu,
    ['chêne', 142, 173, 0, 1.1],
    ['autel de route', 150.4, 166, 180],
    ['botte de foin:1', 134, 180, 30],
  )
  for (const [x, y] of ligne(173, 189, 178, 186, 168, 191.5)) planter(lieu, ['érable', x, y, 7 * x, 0.6])
  planter(lieu, ['puits:0', 151, 152, 70], ['bouleau', 154, 143], ['bouleau', 152.6, 123], ['pin', 145, 108])
  return grange
}

/** Round the green. What stands on it changes from one visit to the next. */
export function place(lieu: Chantier): void {
  for (const [x, y] of LAMPES) planter(lieu, ['lampadaire', x, y])
  for (const [x, y] of BRASEROS) planter(lieu, ['tonneau:3', x, y])
  planter(
    lieu,
    ['érable', 85, 164, 0, 1.2],
    ['banc:0', 80.6, 158, 20],
    ['pompe', 78, 146.6, 170],
    ['panneau:2', 93, 122.6, 170],
  )
  planter(
    lieu,
    ['chêne', 91, 113, 0, 1.1],
    ['érable', 116, 112.6],
    ['totem', 98.6, 82.6, 180],
    ['totem', 109.4, 82.6, 180],
  )
}

/** The meeting hall; behind it and a wall, the graves, and beyond them the deacon's house. */
export function paroisse(lieu: Chantier): { salle: Cour; presbytere: Cour } {
  const salle = new Cour(lieu, {
    ...SALLE,
    name: 'Meeting Hall',
    kind: 'auberge',
    condition: 'habité',
    x: 56,
    y: 152,
    rot: 270,
    interior: N.SALLE,
  })
  const vers = { ...N.CH34, to: N.SALLE, rot: 90 }
  lieu.pose('door', { ...N.PORTE_DE_LA_SALLE, ...vers, ...salle.en(0, SALLE.d / 2) })
  lieu.pose('door', { ...N.PORTE_DES_MORTS, ...vers, ...salle.en(0, -SALLE.d / 2) })
  salle.garnir(['croix', -5, 12.6], ['banc:0', 4.8, 11.8], ['bougies', -2.6, 12.4], ['bougies', 2.4, 12.8])

  for (const pts of [ligne(45, 145.2, 13, 146), ligne(64.5, 159, 64.5, 167.2), ligne(64.5, 172.8, 64, 214)])
    lieu.pose('fence', { ...CLOTURES.mur, pts })
  lieu.pose('door', {
    kind: 'grille',
    name: 'Grille du cimetière',
    key: N.CLE_DU_DIACRE,
    x: 64.5,
    y: 170,
    width: 4,
    rot: 270,
  })
  planter(lieu, ['boîte aux lettres:0', 68.4, 175.6, 45, 1.2])
  cimetiere(lieu)

  const presbytere = new Cour(lieu, {
    ...PRESBYTERE,
    name: "Deacon's House",
    kind: 'maison',
    condition: 'habité',
    x: 42,
    y: 199,
    rot: 180,
    interior: N.PRESBYTERE,
  })
  lieu.pose('door', {
    ...N.PORTE_DU_DIACRE,
    ...N.CH34,
    id: 'doo-pike',
    to: N.PRESBYTERE,
    ...presbytere.en(0, PRESBYTERE.d / 2),
  })
  for (const pts of [ligne(15, 186, 40, 186), ligne(44, 186, 64.3, 186)])
    lieu.pose('fence', { ...CLOTURES.haie, height: 1.7, pts })
  presbytere.garnir(
    ['lanterne', 2.4, 11],
    ['banc:0', 6.6, 8],
    ['potager', 11, 5, 90],
    ['tonneau:1', 7.4, -3],
    ['érable', 15, 8],
    ['corde à linge', 11, -3, 70],
    ['latrines', 6, -9.4],
    // behind Pike, whichever way one comes
    ['tas de bois:0', -20.8, 5, 270],
    ['tas de bois:2', -13.6, 5.6],
    ['lanterne', -11, 1.2],
  )
  new Cour(lieu, { id: 'bui-remise', kind: 'cabane', x: 58, y: 201, w: 4.5, d: 4, rot: 180 })
  return { salle, presbytere }
}

/** The old graves stand in rows. The new ones are by the alley, and all of this year. */
function cimetiere(lieu: Chantier): void {
  lieu.pose('path', { kind: 'sentier', width: 2.4, pts: ligne(71, 170, 50, 170, 42, 173, 42, 191.5) })
  lieu.pose('path', { kind: 'sentier', width: 2, pts: ligne(43, 152, 39, 156, 39.5, 166, 42, 173) })
  lieu.pose('zone', { kind: 'brume', pts: cercle(41, 172, 22, 13, 12) })
  lieu.sol('terre', dans(ligne(19, 157, 63, 160, 63, 185, 19, 182)))
  const g = rngOf('village:tombes')
  const rangs = [
    [22, 35, 160],
    [21, 35, 166],
    [22, 36, 172],
    [21, 37, 178],
    [47, 61, 177],
    [48, 60, 182.6],
  ]
  for (const [ouest, est, y] of rangs)
    for (const [x] of jalons(ligne(ouest, y, est, y), 3.2))
      if (g() < 0.8)
        planter(lieu, [`tombe:${pick(g, [0, 0, 1, 2])}`, x + g() - 0.5, y + g() - 0.5, 170 + 20 * g(), 1.2])
  // in sight from the gate and from the hall's back door
  for (const x of [45.5, 48.5, 51.5, 54.5])
    planter(lieu, ['tombe:3', x, 173.3 + 0.5 * g(), 172 + 16 * g(), 1.15])
  planter(
    lieu,
    ['lanterne', 50, 173, 0],
    ['croix', 44, 167.4, 130, 1.2],
    ['brouette:0', 61.4, 164, 30],
    ['mort', 36, 183, 0, 1.2],
    ['mort', 28, 152, 80],
  )
  planter(
    lieu,
    ['sapin', 18.6, 152],
    ['sapin', 18.6, 181],
    ['bougies', 44.8, 169],
    ['lanterne', 39.6, 184.4, 90],
  )
}

export function domaine(lieu: Chantier): void {
  const manoir = { id: 'bui-ashford', name: 'Ashford Manor', kind: 'manoir', w: 48, d: 30, floors: 3, rot: 0 }
  lieu.pose('building', { ...manoir, x: AXE, y: 28, interior: N.MANOIR })
  const entree = { to: N.MANOIR, fin: 3 }
  lieu.pose('door', {
    ...entree,
    name: 'Manor Front Door',
    kind: 'double porte',
    width: 2.6,
    key: N.SCEAU,
    x: AXE,
    y: 44,
  })
  for (const x of [AXE - 11, AXE + 11]) luire(lieu, { x, y: 45.2 }, SOUPIRAIL)
  lieu.pose('door', { to: N.MANOIR, name: 'Porte de la serre', width: 1.2, x: 80, y: 37.4, rot: 90 })

  const tombeau = new Cour(lieu, {
    id: 'bui-tombeau',
    name: 'Ashford Tomb',
    kind: 'chapelle',
    x: 64,
    y: 62,
    w: 6,
    d: 8,
    rot: 270,
  })
  lieu.pose('door', { name: 'Ashford Tomb', ...tombeau.en(0, 4), rot: 90 })
  // its graves lie beyond the level ground that a house has
  terrasse(lieu, 64, 62, 10.5)
  tombeau.garnir(
    ['tombe:1', -6, 3],
    ['tombe:0', -8.4, 2.6],
    ['tombe:2', 6.4, 3],
    ['sapin', -6, -4],
    ['sapin', 6, -4],
    ['bougies', 1.2, 5.6],
  )
  new Cour(lieu, {
    id: 'bui-ecurie',
    name: 'Ashford Stable',
    kind: 'grange',
    condition: 'abandonné',
    x: 146,
    y: 60,
    w: 16,
    d: 7,
    rot: 90,
  }).garnir(
    ['charrette:0', -4, 8, 70],
    ['botte de foin:1', 9.6, 3],
    ['botte de foin:2', 5, 5.6],
    ['pompe', 1, 7.6],
    ['lanterne', 3, 5],
  )
  lieu.pose('path', { kind: 'sentier', width: 2, pts: ligne(69.5, 62, 86, 66, AXE, 64, 124, 66, 140, 62) })
  lieu.pose('path', { kind: 'sentier', width: 1.8, pts: ligne(77.5, 31.5, 72, 31, 71, 44, 86, 52, AXE, 53) })
  // the slope would fill half of the basin
  terrasse(lieu, 117, 57, 4.6)
  planter(
    lieu,
    ['puits:1', 117, 57, 200],
    ['banc:0', 123, 55, 250],
    ['lampadaire', 99, 52],
    ['lampadaire', 109, 52],
  )
  for (const x of [94, 114])
    planter(lieu, ['mort', x, 74, 3 * x, 1.3], ['mort', x + (x - AXE) * 0.7, 70, x, 1.1])
  for (const pts of [ligne(98, 57, 84, 57, 84, 62), ligne(126, 50, 132, 50, 132, 60), ligne(76, 70, 76, 77)])
    lieu.pose('fence', { ...CLOTURES.haie, height: 1.6, pts })
}

/** Levels the ground on a slope as far as `r`, and eases it into what lies round it. */
function terrasse(lieu: Chantier, cx: number, cy: number, r: number): void {
  const niveau = lieu.hauteur(cx, cy)
  lieu.relief((x, y, h) => lerp(niveau, h, smoothstep(r, r + 5, Math.hypot(x - cx, y - cy))))
}

/** Weeds come up where no foot and no scythe goes: along the fences and the verges. */
export function friches(lieu: Chantier): void {
  const g = rngOf('village:friches')
  const items = [...lieu.map.items]
  const libre = (x: number, y: number) =>
    Math.hypot(x - FIN.x, y - FIN.y - 6) > 14 &&
    Math.hypot(x - PLACE.x, y - PLACE.y) > 22 &&
    items.every(o => {
      if (o.type === 'path') return polylineDistance(o.pts!, x, y) > o.width! / 2 + 0.9
      if (o.type !== 'building') return o.pts || Math.hypot(o.x - x, o.y - y) > 2.2
      const [u, v] = toBuildingLocal(o, x, y)
      return Math.abs(u) > o.w! / 2 + 1 || Math.abs(v) > o.d! / 2 + 3.5
    })
  const lisieres = [
    HALAGE,
    HALAGE,
    ...RUES.map(([, , pts]) => pts),
    ...items.filter(o => o.height! > 1.8 && o.pts).map(o => o.pts!),
  ]
  for (const [cx, cy] of lisieres.flatMap(pts => jalons(pts, 5))) {
    const [x, y, scale] = [cx + 7 * (g() - 0.5), cy + 7 * (g() - 0.5), 0.8 + 0.6 * g()]
    const kind = pick(g, ['hautes herbes', 'hautes herbes', 'fougères', 'ronces', 'buisson'])
    if (y > 6 && libre(x, y)) planter(lieu, [kind, x, y, 0, scale])
  }
}

/** Bare ground under what can be taken and round what stands: grass would hide it. */
export function degager(lieu: Chantier): void {
  const choses = lieu.map.items.filter(({ type }) => type === 'item' || type === 'prop')
  lieu.sol('terre', (x, y) =>
    choses.some(o => Math.hypot(o.x - x, o.y - y) < (o.type === 'item' ? 2.8 : 1.5)),
  )
}
