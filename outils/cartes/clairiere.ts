// The clearing where the meteorite came down: a logging cut in wet spruce woods, at night. It came in low from
// the north-east, ploughed a furrow through the trees and lies steaming in its crater; the loggers left their
// pickup at the landing and ran. One arrives by their road, and sees the glow behind the trunks first.
import { lerp, smoothstep } from '../../src/shared/maths'
import { rngOf } from '../../src/shared/random'
import { polylineDistance } from '../../src/world/geo'
import type { MapDocument, MapItem, Point2 } from '../../src/world/types'
import { Chantier, cap, collines, dans, pres } from './chantier'

/**
 * In metres, x growing eastwards and y southwards. Relief, ground, fallen trees and stumps are all
 * laid out around this point, so moving it moves them, but not the coordinates written out by
 * hand.
 */
const METEORITE: Point2 = [37.77, 36.3]
/**
 * Runs outwards from the crater, against the direction of the fall; its first point lies about
 * 10.6 m from the meteorite, on the crater's slope.
 */
const SILLON: Point2[] = [
  [46, 29.6],
  [55, 23],
  [65, 15.6],
  [76, 8],
]
const ROUTE: Point2[] = [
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
/**
 * Centre and half-axes of the landing, the ellipse that `surPlace` measures against: at x = 94, y
 * = 66 it gives exactly 1.
 */
const PLACE = { x: 81, y: 66, rx: 13, ry: 9.5 }

/**
 * The order matters: `libre` only knows what has been posed already. The woods must stand before
 * `chute` scatters its trees, and those before `coupe` fits stumps and bushes between them.
 */
export function clairiere(): MapDocument {
  const lieu = new Chantier('exterieur', {
    id: 'ext-v3ts4y',
    name: 'Meteor',
    description:
      'Une coupe forestière au nord du Maine, la nuit où la météorite est tombée. Le pick-up des bûcherons est resté au bout du chemin.',
    size: [120, 112],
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
  return lieu.map
}

const loin = (x: number, y: number) => Math.hypot(x - METEORITE[0], y - METEORITE[1])
/** 1 at the edge of the landing, less inside. */
const surPlace = (x: number, y: number) => Math.hypot((x - PLACE.x) / PLACE.rx, (y - PLACE.y) / PLACE.ry)

function terrain(lieu: Chantier): void {
  const bosses = collines(1993, 26)
  const mottes = collines(10, 6)
  lieu.relief((x, y) => {
    // Edges given from high to low make `smoothstep` fall as its input grows: the ridge is 0 where
    // 0.8x + y passes 75 and about 4.2 m in the north-west corner. `fond` sinks the hollow that
    // holds the marsh posed in `bois`.
    const crete = 4.5 * smoothstep(75, -15, x * 0.8 + y)
    const fond = -2.6 * smoothstep(24, 6, Math.hypot(x - 106, (y - 36) * 0.8))
    return 2.4 + crete + fond + bosses(x, y) * 0.9 + mottes(x, y) * 0.22
  })
  lieu.assise([...ROUTE, [80, 65]], 5, 5)
  // Read after the road bed is laid and before the landing is flattened, so the two meet at one
  // height. Inside 0.85 the ground is level, and by 1.5 it is back to what it was.
  const niveau = lieu.hauteur(PLACE.x, PLACE.y)
  lieu.relief((x, y, h) => lerp(niveau, h, smoothstep(0.85, 1.5, surPlace(x, y))))

  // the furrow deepens towards the crater, and has thrown its earth to both sides
  lieu.relief((x, y, h) => {
    const d = polylineDistance(SILLON, x, y)
    const force = smoothstep(62, 14, loin(x, y))
    // At full force the middle sinks 1.1 − 2.5 = −1.4 m, while the banks rise about 1.1 m some 5.6
    // m out and end at 9 m. At the far end, 47.6 m from the rock, force is about 0.22, which
    // leaves a trough of 0.3 m.
    return h + force * (1.1 * smoothstep(9, 5.4, d) - 2.5 * smoothstep(5.6, 1.6, d))
  })
  // Taken before the next pass, as `relief` overwrites heights while it runs. This one height
  // levels the ground within 9 m of the rock and fades out by 24 m.
  const sol = lieu.hauteur(26, 48)
  lieu.relief((x, y, h) => {
    const r = loin(x, y)
    const uni = lerp(sol, h, smoothstep(9, 24, r))
    const ouvert = smoothstep(6.5, 3, polylineDistance(SILLON, x, y))
    // The bowl is 1.5 m deep up to 7 m from the rock, and the rim stands 1.3 m high at about 12.5
    // to 13 m. Within 3 m of the furrow's line `ouvert` is 1, which cuts the rim open there.
    return (
      uni - 1.5 * smoothstep(12, 7, r) + 1.3 * (1 - ouvert) * smoothstep(8.5, 12.5, r) * smoothstep(21, 13, r)
    )
  })

  // Later calls paint over earlier ones, so the road's gravel comes last and stays whole across
  // mud and landing. Swapping x and y in `mottes` keeps the tall grass from simply following the
  // bumps of the relief.
  lieu
    .sol('herbe_haute', (x, y) => mottes(y, x) > 0.15)
    .sol('terre', (x, y) => loin(x, y) < 17 + 4 * mottes(x, y))
    .sol('terre', pres(TRAINE, 2.4))
    .sol('boue', pres(SILLON, 4))
    .sol('boue', (x, y) => loin(x, y) < 11.5 + 3 * mottes(x, y))
    .sol('gravier', (x, y) => surPlace(x, y) < 1 + 0.2 * mottes(x, y))
    .sol('boue', (x, y) => surPlace(x, y) < 0.8 && mottes(x, y) > 0.3)
    .sol('gravier', pres(ROUTE, 2.6))
}

/** Spruce on every side; the road, the landing and the furrow stay open. */
function bois(lieu: Chantier): void {
  const foret = (name: string, kind: string, density: number, pts: Point2[]) =>
    lieu.pose('forest', { name, kind, density, pts })
  foret('', 'résineux', 5, [
    [50, 0],
    [120, 0],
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
    [120, 112],
    [0, 112],
  ])
  // Starts at y = 60.2, just south of the first wood's edge at 59.6, so the two outlines don't
  // overlap.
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
  lieu.pose('water', { kind: 'marais', level: 0.55, pts: cercle(106, 36, 10.5, 9, 14) })
  lieu.pose('zone', { name: '', kind: 'brume', pts: cercle(104, 37, 14, 13, 12) })
}

/** What the fall did: the rock, what it lost on the way, and the trees, thrown outwards all around. */
function chute(lieu: Chantier): void {
  const [x, y] = METEORITE
  lieu.pose('prop', { id: 'pro-meteor', name: 'Meteorite', kind: 'météorite', x, y, scale: 3, rot: 40 })
  lieu.semer('prop', 'fragment de météorite', [
    [50.2, 24.6, { scale: 1.6, rot: 20 }],
    [57.4, 23.4, { scale: 1, rot: 200 }],
    [66.5, 13.2, { scale: 1.3, rot: 110 }],
    [26.5, 51.2, { scale: 0.9, rot: 300 }],
  ])
  lieu.pose('path', { name: '', kind: 'sentier', width: 6, pts: SILLON })

  const g = rngOf('clairière:chablis')
  const etats = ['cassé', 'tombé', 'arraché', 'tombé', 'cassé', 'en miettes']
  for (let k = 0; k < 44; k++) {
    // One tree per spoke, shifted by at most 0.7 of the gap, so the spokes keep their order around
    // the crater. The random draws come before `libre` is asked, so a refused tree doesn't change
    // those that follow.
    const angle = (k + 0.7 * g()) * ((2 * Math.PI) / 44)
    const r = 21 + 11 * Math.sqrt(g())
    const px = x + r * Math.cos(angle)
    const py = y + r * Math.sin(angle)
    // The second draw only splits the remaining fifth: 80 % spruce, 12 % fir, 8 % birch.
    const kind = g() < 0.8 ? 'épinette' : g() < 0.6 ? 'sapin' : 'bouleau'
    const etat = r < 23.5 ? 'cassé' : etats[Math.floor(g() * etats.length)]
    // Points away from the rock, give or take 18 degrees.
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
    // 233 is the bearing from the furrow's far end to the meteorite. These are posed without
    // `libre`, which would refuse them: the one at 72.4, 17 stands inside the first wood's
    // outline.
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
    // Each step turns 2.39996 rad, about 137.5°, so stumps that follow each other land far apart.
    // The radius grows with k, from about 18.2 m to 32.9 m, and the root keeps the outer ring as
    // dense as the inner.
    const angle = k * 2.39996 + 0.5 * g()
    const r = 16 + 17 * Math.sqrt((k + 0.5) / 30)
    const [px, py] = [x + r * Math.cos(angle), y + r * Math.sin(angle)]
    const scale = 0.8 + 0.5 * g()
    if (libre(lieu, px, py, 2.2)) lieu.pose('tree', { kind: 'souche', x: px, y: py, rot: 360 * g(), scale })
  }
  // Ferns are listed twice to be drawn two times in five.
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

/**
 * Nothing here asks `libre`. The landing and the drag trail are free because `libre` kept the
 * scattered trees, stumps and bushes off them, so a prop moved elsewhere must be checked by hand.
 */
function chantierForestier(lieu: Chantier): void {
  lieu.pose('path', { name: 'Logging Road', kind: 'chemin', width: 4.5, pts: ROUTE })
  lieu.pose('path', { name: '', kind: 'sentier', width: 2.5, pts: TRAINE })
  lieu.semer('prop', 'tas de bois', [
    [75.4, 59.2, { variant: 1, scale: 1.3, rot: 62 }],
    [78.4, 57.6, { variant: 1, scale: 1.3, rot: 58 }],
    [90.6, 62.8, { variant: 1, scale: 1.2, rot: 350 }],
    [74.2, 70.8, { variant: 2, rot: 120 }],
  ])
  lieu.pose('prop', { kind: 'voiture', variant: 2, x: 84.6, y: 64.4, rot: 318, traces: 14 })
  lieu.semer('prop', 'outils', [[76.6, 72.4, { variant: 1, rot: 200 }]])
  lieu.semer('prop', 'bidons', [[88.6, 69.6, { variant: 1, rot: 30 }]])
  lieu.semer('prop', 'pneus', [[90.4, 67, { rot: 0 }]])
  lieu.semer('prop', 'caisse', [[80.2, 72.8, { variant: 0, rot: 15 }]])
  lieu.semer('prop', 'panneau', [[110.6, 93.8, { variant: 0, rot: 100 }]])
  const [depart, vers] = [
    [114, 99.2],
    [105, 95],
  ]
  // One starts on the road's line and looks along it: from 114, 99.2 to 105, 95 gives a heading of
  // 295, west-north-west.
  lieu.pose('spawn', { x: depart[0], y: depart[1], rot: cap(depart[0], depart[1], vers[0], vers[1]) })
}

/** Nothing stands nearer than `ecart`, and no way is blocked. */
function libre(lieu: Chantier, x: number, y: number, ecart: number): boolean {
  const [w, d] = lieu.map.size
  // Keeps 2 m from the map's edge and a quarter beyond the landing's outline.
  if (x < 2 || y < 2 || x > w - 2 || y > d - 2 || surPlace(x, y) < 1.25) return false
  if (pres(TRAINE, 3)(x, y) || pres(SILLON, 5.5)(x, y)) return false
  // Of the items with an outline only forests count, and being inside one is refused whatever
  // `ecart` is. Items without an outline are measured from centre to centre, regardless of their
  // scale.
  return !lieu.map.items.some(
    (o: MapItem) =>
      (o.type === 'forest' && dans(o.pts!)(x, y)) ||
      (!o.pts && o.kind !== 'météorite' && Math.hypot(o.x - x, o.y - y) < ecart),
  )
}

/**
 * The radius swells and shrinks three times a turn by up to 8 %: for the clearing's 31 m it stays
 * between about 28.5 and 33.5 m. Since x shifts the wave, outlines centred elsewhere get another
 * shape, the same on every run.
 */
function cercle(x: number, y: number, rx: number, ry: number, n: number): Point2[] {
  return Array.from({ length: n }, (_, k) => {
    const angle = (k / n) * 2 * Math.PI
    const bosse = 1 + 0.08 * Math.sin(3 * angle + x)
    return [x + rx * bosse * Math.cos(angle), y + ry * bosse * Math.sin(angle)]
  })
}
