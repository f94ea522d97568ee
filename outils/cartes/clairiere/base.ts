// The clearing where the meteorite came down: a logging cut in wet spruce woods, at night. It came in low from
// the north-east, ploughed a furrow through the trees and lies steaming in its crater; the loggers left their
// pickup at the landing and ran. One arrives by their road, which leaves Elk Hollow Road in the south-east, and
// sees the glow behind the trunks first. Chapters 1, 2 and 5 are events of this place.
import { lerp, smoothstep } from '../../../src/shared/maths'
import { pick, rngOf } from '../../../src/shared/random'
import { polylineDistance } from '../../../src/world/geo'
import type { MapDocument, MapItem, Point2 } from '../../../src/world/types'
import { Chantier, cap, cercle, collines, dans, jalons, pres } from '../chantier'

export const METEORITE: Point2 = [37.77, 36.3]
/** Degrees: from the meteorite to the landing, which will be the camp's street. */
export const AXE_DU_CAMP = 125
/** The furrow, from the crater outwards. */
export const SILLON: Point2[] = [
  [46, 29.6],
  [55, 23],
  [65, 15.6],
  [76, 8],
]
/** Elk Hollow Road, from the east edge to the south edge. */
export const GRAND_ROUTE: Point2[] = [
  [176, 100],
  [166, 112],
  [157, 124],
  [146, 134],
  [134, 144],
]
/** The logging road, from Elk Hollow Road up to the landing. */
export const ROUTE: Point2[] = [
  [157, 123],
  [146, 115],
  [133, 107.5],
  [120, 101],
  [108, 97.5],
  [97, 88],
  [89, 76],
  [83, 68],
]
/** Where the logs were dragged out. */
const TRAINE: Point2[] = [
  [77, 63],
  [66, 57.5],
  [57, 50],
]
/** The hunters' path: off the logging road, round the marsh, to the head of the furrow. */
export const SENTIER: Point2[] = [
  [127, 103],
  [131, 93],
  [138, 83],
  [139, 71],
  [134, 60],
  [127, 52],
  [122, 43],
  [121, 31],
  [114, 21],
  [103, 16],
  [91, 14],
  [82, 9],
  [76, 8],
]
/** The timber company's fence, in three lengths: the road goes through it, and a spruce has crushed it on the path. */
const CLOTURES: Point2[][] = [
  [
    [96, 144],
    [104, 124],
    [112, 108],
    [114.6, 102.4],
  ],
  [
    [117.2, 96.4],
    [122, 84],
    [127, 68],
    [130, 58.6],
  ],
  [
    [132.6, 55.4],
    [137, 40],
    [141, 20],
    [143, 0],
  ],
]
/** The hunters' camp, on the marsh's east shore. */
export const CABANE = { x: 127.5, y: 36.5 }
export const PLACE = { x: 81, y: 66, rx: 13, ry: 9.5 }
/** Where a bicycle can lie in sight of the start. */
export const FOSSE = { x: 153, y: 116.7 }
/** At the mouth of the hunters' path, facing whoever comes up the road. */
const ECRITEAU = { x: 125.2, y: 99.8, rot: 131 }

export function clairiere(): MapDocument {
  const lieu = new Chantier('exterieur', {
    id: 'ext-v3ts4y',
    name: 'Cut 9',
    description:
      'Une coupe forestière au nord du Maine, la nuit où la météorite est tombée. Le pick-up des bûcherons est resté au bout du chemin.',
    size: [176, 144],
    waterLevel: -2,
    fog: 'légère',
    meteo: 'pluie',
    meteoForce: 30,
    vent: 35,
    ventDir: 300,
    lumiere: 'nuit',
  })
  terrain(lieu)
  bois(lieu)
  chute(lieu)
  coupe(lieu)
  chantierForestier(lieu)
  abords(lieu)
  sentier(lieu)
  lieu.retire(({ type, x, y }) => type === 'bush' && Math.hypot(x - ECRITEAU.x, y - ECRITEAU.y) < 3.5)
  return lieu.map
}

const loin = (x: number, y: number) => Math.hypot(x - METEORITE[0], y - METEORITE[1])
/** 1 at the edge of the landing, less inside. */
const surPlace = (x: number, y: number) => Math.hypot((x - PLACE.x) / PLACE.rx, (y - PLACE.y) / PLACE.ry)

function terrain(lieu: Chantier): void {
  const bosses = collines(1993, 26)
  const mottes = collines(10, 6)
  lieu.relief((x, y) => {
    const crete = 4.5 * smoothstep(75, -15, x * 0.8 + y)
    const fond = -2.6 * smoothstep(24, 6, Math.hypot(x - 106, (y - 36) * 0.8))
    const butte = 3.2 * smoothstep(30, 6, Math.hypot(x - 150, y - 72))
    return 2.4 + crete + fond + butte + bosses(x, y) * 0.9 + mottes(x, y) * 0.22
  })
  lieu.assise([...ROUTE, [80, 65]], 5, 5).assise(GRAND_ROUTE, 8, 5)
  const replat = lieu.hauteur(CABANE.x, CABANE.y)
  lieu.relief((x, y, h) => lerp(replat, h, smoothstep(4.5, 8, Math.hypot(x - CABANE.x, y - CABANE.y))))
  const niveau = lieu.hauteur(PLACE.x, PLACE.y)
  lieu.relief((x, y, h) => lerp(niveau, h, smoothstep(0.85, 1.5, surPlace(x, y))))

  // the furrow deepens towards the crater, and has thrown its earth to both sides
  lieu.relief((x, y, h) => {
    const d = polylineDistance(SILLON, x, y)
    const force = smoothstep(62, 14, loin(x, y))
    return h + force * (1.1 * smoothstep(9, 5.4, d) - 2.5 * smoothstep(5.6, 1.6, d))
  })
  const sol = lieu.hauteur(26, 48)
  lieu.relief((x, y, h) => {
    const r = loin(x, y)
    // towards the landing the ground is level and the rim low: a camp will fit there
    const traine = polylineDistance([METEORITE, TRAINE[0]], x, y)
    const uni = lerp(
      sol,
      h,
      smoothstep(9, 24, r) * Math.max(smoothstep(15, 24, traine), smoothstep(34, 50, r)),
    )
    const ouvert = Math.max(smoothstep(6.5, 3, polylineDistance(SILLON, x, y)), smoothstep(13, 4, traine))
    return (
      uni - 1.1 * smoothstep(12, 7, r) + 1.3 * (1 - ouvert) * smoothstep(8.5, 12.5, r) * smoothstep(21, 13, r)
    )
  })

  lieu
    .sol('herbe_haute', (x, y) => mottes(y, x) > 0.15)
    .sol('terre', (x, y) => loin(x, y) < 17 + 4 * mottes(x, y))
    .sol('terre', (x, y) => pres([METEORITE, ...TRAINE.toReversed()], 6 + 3 * mottes(x, y))(x, y))
    .sol('boue', pres(SILLON, 4))
    .sol('boue', (x, y) => loin(x, y) < 11.5 + 3 * mottes(x, y))
    .sol('gravier', (x, y) => surPlace(x, y) < 1 + 0.2 * mottes(x, y))
    .sol('boue', (x, y) => surPlace(x, y) < 0.8 && mottes(x, y) > 0.3)
    // no grass on the hunters' path, nor before its sign: one sees where it goes; nor in the ditch where one starts
    .sol('terre', pres(SENTIER, 2.2))
    .sol('terre', (x, y) => Math.hypot(x - FOSSE.x, y - FOSSE.y) < 2.8)
    .sol('terre', pres(SENTIER.slice(0, 2), 4))
    .sol('gravier', pres(ROUTE, 2.6))
    .sol('gravier', pres(GRAND_ROUTE, 5.5))
    .sol('boue', (x, y) => pres(SENTIER, 1.6)(x, y) && mottes(x, y) > 0.1)
}

/** Spruce on every side; the road, the landing and the furrow stay open. */
function bois(lieu: Chantier): void {
  const foret = (name: string, kind: string, density: number, pts: Point2[]) =>
    lieu.pose('forest', { name, kind, density, pts })
  foret('', 'résineux', 5, [
    [50, 0],
    [120, 0],
    [120, 26],
    [112, 24],
    [98, 27],
    [93, 37],
    [99, 47],
    [114, 48],
    [120, 50],
    [120, 59.6],
    [99.5, 59.6],
    [93, 55],
    [82, 52],
    [74, 44],
    [71.5, 31],
    [65, 18],
    [53, 8],
  ])
  foret('', 'mixte', 4.5, [
    [0, 61.6],
    [11, 60.4],
    [23, 68.5],
    [38, 71],
    [52, 68.5],
    [62, 66],
    [69, 75],
    [80, 80],
    [90, 92],
    [103, 102],
    [120, 106],
    [120, 144],
    [0, 144],
  ])
  foret('', 'résineux', 5, [
    [120, 60.2],
    [120, 96],
    [109, 92.5],
    [100, 84],
    [96, 74],
    [96, 63],
    [99.5, 60.2],
  ])
  foret('', 'résineux', 5, [
    [0, 12],
    [4.5, 14],
    [6, 24],
    [3.5, 36],
    [5.5, 49],
    [10, 60],
    [0, 61.2],
  ])
  foret('', 'résineux', 5, [
    [0, 0],
    [48, 0],
    [42, 2.5],
    [29, 3],
    [17, 8],
    [8, 14],
    [0, 10],
  ])
  foret('', 'résineux', 6, [
    [120.5, 0],
    [176, 0],
    [176, 91],
    [161, 108],
    [154, 115.5],
    [147, 111],
    [136, 102],
    // Well back from the road: two fights take place here, and the camera would stand in the branches.
    [130, 93],
    [120.5, 92],
    [120.5, 48],
    [131, 45],
    [135, 37],
    [131, 29],
    [120.5, 26],
  ])
  foret('', 'mixte', 5, [
    [120.5, 106.5],
    [132, 112],
    [144, 119.5],
    [149, 124],
    [141, 131],
    [126, 144],
    [120.5, 144],
  ])
  foret('', 'résineux', 6, [
    [176, 109],
    [176, 144],
    [143, 144],
    [151, 137.5],
    [163, 127],
  ])
  lieu.pose('water', { kind: 'marais', level: 0.55, pts: cercle(106, 36, 10.5, 9, 14) })
  lieu.pose('zone', { name: '', kind: 'brume', pts: cercle(104, 37, 14, 13, 12) })
}

/** What the fall did: the rock, what it lost on the way, and the trees, thrown outwards all around. */
function chute(lieu: Chantier): void {
  const [x, y] = METEORITE
  lieu.pose('prop', { id: 'pro-meteor', name: 'Meteorite', kind: 'météorite', x, y, scale: 3, rot: 200 })
  lieu.semer('prop', 'fragment de météorite', [
    [50.2, 24.6, { scale: 1.6, rot: 20 }],
    [57.4, 23.4, { scale: 1, rot: 200 }],
    [66.5, 13.2, { scale: 1.3, rot: 110 }],
    [26.5, 51.2, { scale: 0.9, rot: 300 }],
  ])
  // what it shed over the woods lies along the hunters' path, each piece in sight of the last
  lieu.semer('prop', 'fragment de météorite', [
    [134.2, 84.6, { scale: 0.8, rot: 60 }],
    [120.8, 26.4, { scale: 0.9, rot: 170 }],
    [110.4, 16.4, { scale: 1.1, rot: 250 }],
    [95.6, 17.4, { scale: 1.2, rot: 20 }],
    [83.4, 7, { scale: 1.4, rot: 130 }],
  ])
  lieu.pose('path', { name: '', kind: 'sentier', width: 6, pts: SILLON })

  const g = rngOf('clairière:chablis')
  const etats = ['cassé', 'tombé', 'arraché', 'tombé', 'cassé', 'en miettes']
  for (let k = 0; k < 44; k++) {
    const angle = (k + 0.7 * g()) * ((2 * Math.PI) / 44)
    const r = 21 + 11 * Math.sqrt(g())
    const px = x + r * Math.cos(angle)
    const py = y + r * Math.sin(angle)
    const kind = g() < 0.8 ? 'épinette' : g() < 0.6 ? 'sapin' : 'bouleau'
    const etat = r < 23.5 ? 'cassé' : etats[Math.floor(g() * etats.length)]
    const rot = cap(x, y, px, py) + Math.round((g() - 0.5) * 36)
    const scale = 0.75 + 0.4 * g()
    if (libre(lieu, px, py, 4.5)) lieu.pose('tree', { kind, etat, x: px, y: py, rot, scale })
  }
  // along the furrow the crowns are gone, and all point the way it went
  for (const [px, py, etat] of [
    [59, 12.6, 'cassé'],
    [63.8, 22.6, 'arraché'],
    [70.2, 4.2, 'cassé'],
    [72.4, 17, 'cassé'],
    [79.6, 12.4, 'tombé'],
  ] as const) {
    lieu.pose('tree', { kind: 'épinette', etat, x: px, y: py, rot: 233, scale: 1.05 })
  }
  // burnt poles that stood against the heat
  lieu.semer('tree', 'mort', [
    [19.4, 33.2, { scale: 0.8, rot: 0 }],
    [24.6, 22.4, { scale: 1, rot: 80 }],
    [33.8, 17.6, { scale: 0.65, rot: 190 }],
    [55.6, 41.8, { scale: 0.9, rot: 40 }],
    [43.4, 55.2, { scale: 0.75, rot: 270 }],
  ])
  lieu.semer('rock', 'rocher', [
    [24.2, 40.6, { scale: 0.9, rot: 30 }],
    [29.4, 24, { scale: 1.2, rot: 110 }],
    [47.8, 47.6, { scale: 0.8, rot: 250 }],
    [36.2, 53.6, { scale: 0.7, rot: 70 }],
    [53.4, 31.2, { scale: 1, rot: 200 }],
  ])
  lieu.semer('rock', 'pierres', [
    [27.6, 30.8, { rot: 15 }],
    [44.6, 51.4, { rot: 130 }],
    [51.2, 37.6, { rot: 240 }],
    [33.4, 21.2, { rot: 320 }],
  ])
}

/** The cut as the loggers left it: stumps, young growth along the wood's edge, one great log across the way. */
function coupe(lieu: Chantier): void {
  const g = rngOf('clairière:souches')
  const [x, y] = METEORITE
  for (let k = 0; k < 30; k++) {
    const angle = k * 2.39996 + 0.5 * g()
    const r = 16 + 17 * Math.sqrt((k + 0.5) / 30)
    const [px, py] = [x + r * Math.cos(angle), y + r * Math.sin(angle)]
    const scale = 0.8 + 0.5 * g()
    if (libre(lieu, px, py, 2.2)) lieu.pose('tree', { kind: 'souche', x: px, y: py, rot: 360 * g(), scale })
  }
  const lisiere = ['fougères', 'fougères', 'ronces', 'hautes herbes', 'buisson']
  for (let k = 0; k < 56; k++) {
    const angle = k * 2.39996 + 1
    const r = 26 + 9 * g()
    const [px, py] = [x + r * Math.cos(angle), y + r * Math.sin(angle)]
    const kind = lisiere[Math.floor(g() * lisiere.length)]
    const scale = 0.8 + 0.6 * g()
    if (libre(lieu, px, py, 1.3)) lieu.pose('bush', { kind, x: px, y: py, scale })
  }
  lieu.pose('zone', {
    name: '',
    kind: 'tronc',
    pts: [
      [58.6, 59.4],
      [68.8, 53.4],
      [69.5, 54.6],
      [59.3, 60.6],
    ],
  })
  lieu.pose('zone', { name: 'The Clearing', kind: 'clairière', pts: cercle(x, y, 31, 31, 20) })
}

function chantierForestier(lieu: Chantier): void {
  lieu.pose('path', { name: 'Logging Road', kind: 'chemin', width: 4.5, pts: ROUTE })
  lieu.pose('path', { name: '', kind: 'sentier', width: 2.5, pts: TRAINE })
  lieu.semer('prop', 'tas de bois', [
    [75.4, 59.2, { variant: 1, scale: 1.3, rot: 62 }],
    [78.4, 57.6, { variant: 1, scale: 1.3, rot: 58 }],
    [90.6, 62.8, { variant: 1, scale: 1.2, rot: 350 }],
    [74.2, 70.8, { variant: 2, rot: 120 }],
  ])
  lieu.pose('prop', { id: 'pro-pickup', kind: 'voiture', variant: 2, x: 84.6, y: 64.4, rot: 318, traces: 14 })
  lieu.semer('prop', 'outils', [[76.6, 72.4, { variant: 1, rot: 200 }]])
  lieu.semer('prop', 'bidons', [[88.6, 69.6, { variant: 1, rot: 30 }]])
  lieu.semer('prop', 'pneus', [[90.4, 67, { rot: 0 }]])
  lieu.semer('prop', 'caisse', [[80.2, 72.8, { variant: 0, rot: 15 }]])
}

/** Where the county's road meets the company's: a mailbox, two signs, and the fence. */
function abords(lieu: Chantier): void {
  lieu.pose('path', { name: 'Elk Hollow Road', kind: 'route', width: 6.5, pts: GRAND_ROUTE })
  for (const pts of CLOTURES) lieu.pose('fence', { kind: 'barbelés', height: 1.9, pts })
  lieu.semer('prop', 'panneau', [
    [149.6, 137, { variant: 0, rot: 50 }],
    [119.4, 96.2, { variant: 1, rot: 115 }],
  ])
  lieu.semer('prop', 'boîte aux lettres', [[154.6, 117.6, { variant: 1, rot: 125 }]])
  lieu.semer('rock', 'gros rocher', [
    [149.4, 122.4, { scale: 0.8, rot: 40 }],
    [139.6, 106.4, { scale: 0.7, rot: 190 }],
  ])
  const g = rngOf('clairière:fossés')
  for (const [x, y] of jalons(ROUTE.slice(0, -2), 4.5).slice(2)) {
    const cote = g() < 0.5 ? -1 : 1
    const ecart = 3.4 + 1.4 * g()
    const kind = pick(g, ['fougères', 'fougères', 'hautes herbes', 'ronces', 'buisson'])
    const [px, py] = [x - 0.5 * cote * ecart, y + 0.87 * cote * ecart]
    if (!pres(SENTIER, 2)(px, py)) lieu.pose('bush', { kind, x: px, y: py, scale: 0.9 + 0.5 * g() })
  }
  lieu.pose('spawn', { id: 'spa-route', x: 155.4, y: 122.2, rot: cap(155.4, 122.2, 146, 115) })
}

/** Narrow between boulders and young growth, then wide at the marsh, where the hunters have their camp. */
function sentier(lieu: Chantier): void {
  lieu.pose('path', { name: "Hunters' Path", kind: 'sentier', width: 3.4, pts: SENTIER })
  lieu.pose('prop', { kind: 'panneau', variant: 3, ...ECRITEAU })
  lieu.pose('tree', { kind: 'épinette', etat: 'arraché', x: 135.4, y: 55, rot: 320, scale: 0.9 })
  lieu.semer('rock', 'gros rocher', [
    [142.4, 78.6, { scale: 1.5, rot: 20 }],
    [134.6, 75.2, { scale: 1.2, rot: 140 }],
    [142.8, 70.4, { scale: 1.1, rot: 250 }],
    [104.6, 11.6, { scale: 1, rot: 80 }],
  ])
  const g = rngOf('clairière:sentier')
  for (const [x, y] of jalons(SENTIER.slice(1, -2), 3.5)) {
    const angle = g() * 2 * Math.PI
    const [px, py] = [x + 3.4 * Math.cos(angle), y + 3.4 * Math.sin(angle)]
    const kind = pick(g, ['fougères', 'fougères', 'buisson', 'ronces'])
    if (!pres(SENTIER, 2.4)(px, py)) lieu.pose('bush', { kind, x: px, y: py, scale: 0.9 + 0.6 * g() })
  }
  lieu.semer('tree', 'mort', [
    [112.4, 29.6, { scale: 0.9, rot: 10 }],
    [99.2, 33, { scale: 1.1, rot: 150 }],
    [108.6, 44.4, { scale: 0.7, rot: 260 }],
  ])
  const { x, y } = CABANE
  const cabane = { kind: 'cabane', condition: 'abandonné', roof: 'appentis', w: 4.5, d: 3.5, rot: 90 }
  lieu.pose('building', { ...cabane, name: "Hunters' Camp", x: x + 1.5, y })
  lieu.semer('prop', 'séchoir', [[x - 2.4, y + 5.2, { variant: 0, rot: 70 }]])
  lieu.semer('prop', 'tas de bois', [[x + 1.6, y - 3.6, { variant: 0, rot: 0 }]])
  lieu.semer('prop', 'banc', [[x - 2.2, y - 2.6, { variant: 1, rot: 250 }]])
  lieu.semer('prop', 'seau', [[x - 1.2, y + 2.4, { variant: 1 }]])
}

/** Nothing stands nearer than `ecart`, and no way is blocked. */
function libre(lieu: Chantier, x: number, y: number, ecart: number): boolean {
  const [w, d] = lieu.map.size
  if (x < 2 || y < 2 || x > w - 2 || y > d - 2 || surPlace(x, y) < 1.25) return false
  if (pres(TRAINE, 3)(x, y) || pres(SILLON, 5.5)(x, y)) return false
  return !lieu.map.items.some(
    (o: MapItem) =>
      (o.type === 'forest' && dans(o.pts!)(x, y)) ||
      (!o.pts && o.kind !== 'météorite' && Math.hypot(o.x - x, o.y - y) < ecart),
  )
}
