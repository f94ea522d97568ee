// A small farm between road and woods, to try the world on: slopes and banks, standing and running water, every
// kind of way and fence, whole and burnt buildings, broken trees, and at least one of everything that can be
// set down outdoors.
import { lerp, smoothstep } from '../../src/shared/maths'
import { interiorToExterior, polylineDistance } from '../../src/world/geo'
import type { MapDocument, Point2 } from '../../src/world/types'
import { Chantier, cap, collines, dans, pres } from './chantier'
import { MAISON } from './maison'

/**
 * Shared by the roadbed and the gravel in `terrain` and by the path in `eaux`, so moving a point
 * here shifts all three together.
 */
const ROUTE: Point2[] = [
  [0, 74],
  [30, 72],
  [65, 69.5],
  [100, 70],
]
const ALLEE: Point2[] = [
  [47.5, 70],
  [47.5, 58],
  [45.5, 49],
  [48, 41],
]
const RAIL: Point2[] = [
  [0, 93],
  [42, 90.5],
  [100, 85],
]
/**
 * Two arms with a gap for `ALLEE`: their near ends, at x 43 and 52, are both 4.5 m from its axis
 * at x 47.5. The banks reach only 3.8 m, so the axis keeps its height.
 */
const FOSSE: Point2[][] = [
  [
    [0, 65],
    [30, 63.2],
    [43, 62],
  ],
  [
    [52, 61.4],
    [65, 60.6],
    [100, 61],
  ],
]
const RUISSEAU: Point2[] = [
  [88, 0],
  [85, 12],
  [87.5, 24],
  [83, 36],
]
/**
 * `level` is the height of the water. `terrain` builds the shore and the basin from it and `eaux`
 * lays the surface at it, so both follow a change made here.
 */
const ETANG = { x: 82, y: 45, r: 7, level: 1.25 }
/**
 * Spread into both the burnt cabin and the light of its fire, which keeps the glow inside the
 * ruin.
 */
const HUTTE = { x: 84, y: 77.5 }

/**
 * Every helper works on the same `Chantier`, and the map it has gathered is what comes back.
 */
export function ferme(): MapDocument {
  const lieu = new Chantier('exterieur', {
    id: 'ext-essai',
    name: 'Test Farm',
    description: 'Carte d’essai : un peu de tout ce qui se pose dehors.',
    size: [100, 100],
    waterLevel: -0.7,
    meteo: 'nuageux',
    lumiere: 'aube',
  })
  terrain(lieu)
  eaux(lieu)
  batiments(lieu)
  clotures(lieu)
  vegetation(lieu)
  cour(lieu)
  gens(lieu)
  return lieu.map
}

/**
 * Each `relief` call gets in `h` the ground left by the earlier ones, so their order shapes the
 * result: slope, farmyard, beds of the ways, ditches, stream, then pond.
 */
function terrain(lieu: Chantier): void {
  const bosses = collines(42, 20)
  const mottes = collines(7, 5)
  // Highest in the north-west corner, 1 + 7 = 8 m before the bumps, and down to 1 m at a distance
  // of 85. As y counts 1.1 times, the slope ends sooner southwards, at about y 77.
  lieu.relief((x, y) => 1 + 7 * smoothstep(85, 0, Math.hypot(x, y * 1.1)) + 0.5 * bosses(x, y))
  // Distance from the yard's middle, scaled so that 1 falls on an ellipse reaching 27 m east and
  // west and 15 m north and south. Below 0.8 the ground is level at 2.2 m, beyond 1.5 it is
  // untouched, and at 1.15 it is halfway between.
  const cour = (x: number, y: number) => Math.hypot((x - 47) / 27, (y - 38) / 15)
  lieu.relief((x, y, h) => lerp(2.2, h, smoothstep(0.8, 1.5, cour(x, y))))
  lieu.assise(ALLEE, 3.5, 4).assise(ROUTE, 6, 4, 0.3).assise(RAIL, 3.4, 3, 0.7)
  // The bed is at `bas` up to `plat` metres from the line, then climbs to the old ground at
  // `bord`. With -1.4, 1.1 and 3.8, ground at 1 m becomes -0.2 at a distance of 2.45. `Math.min`
  // keeps a bed from raising ground that is already lower.
  const fond = (lit: Point2[], bas: number, plat: number, bord: number) =>
    lieu.relief((x, y, h) => {
      const d = polylineDistance(lit, x, y)
      return d < bord ? Math.min(h, lerp(bas, h, smoothstep(plat, bord, d))) : h
    })
  for (const lit of FOSSE) fond(lit, -1.4, 1.1, 3.8)
  // Dug relative to the ground, unlike the ditches, so the bed follows the slope: 0.6 m deep
  // within 1 m of the line, fading out at 3 m.
  lieu.relief((x, y, h) => h - 0.6 * smoothstep(3, 1, polylineDistance(RUISSEAU, x, y)))
  // The shore is level at 1.25 + 0.35 = 1.6 m up to 8 m from the centre and joins the old ground
  // at 13 m. The basin then sinks by up to 1.3 m, to 0.3 m, which leaves 0.95 m of water in the
  // middle.
  lieu.relief((x, y, h) => {
    const r = Math.hypot(x - ETANG.x, y - ETANG.y)
    const rive = lerp(ETANG.level + 0.35, h, smoothstep(ETANG.r + 1, ETANG.r + 6, r))
    return rive - 1.3 * smoothstep(ETANG.r, ETANG.r - 4, r)
  })
  // The noise in `mottes` frays the edges of the grass, earth and rock. Where it is 0, the yard's
  // earth stops at 0.62 of the ellipse, some 16.7 m east and west of the middle.
  lieu
    .sol('herbe_haute', (x, y) => y < 34 && mottes(x, y) > 0)
    .sol('terre', (x, y) => cour(x, y) < 0.62 + 0.2 * mottes(x, y))
    .sol('sable', (x, y) => Math.hypot(x - ETANG.x, y - ETANG.y) < ETANG.r + 1.5)
    .sol('boue', (x, y) => FOSSE.some(lit => pres(lit, 2.4)(x, y)))
    .sol('roche', (x, y) => Math.hypot(x - 8, y - 8) < 7 && mottes(x, y) > -0.2)
    .sol('gravier', pres(RAIL, 2.6))
    .sol('gravier', pres(ROUTE, 4.4))
    .sol('pave', dans(rectangle(26, 43, 38, 45)))
}

function eaux(lieu: Chantier): void {
  const { x, y, r, level } = ETANG
  // Drawn half a metre wider than the pond. Even the middles of its 14 sides lie about 7.3 m out,
  // where the shore stands 0.35 m above the water, so the outline is hidden in the ground.
  const rive = Array.from({ length: 14 }, (_, k): Point2 => {
    const angle = (k / 14) * 2 * Math.PI
    return [x + (r + 0.5) * Math.cos(angle), y + (r + 0.5) * Math.sin(angle)]
  })
  lieu.pose('water', { name: 'Duck Pond', kind: 'étang', level, pts: rive })
  // Covers the eastern arm of the ditch only; its surface is 0.7 m above the bed.
  lieu.pose('water', { kind: 'mare', level: -0.7, pts: rectangle(52, 59, 100, 63) })
  lieu.pose('path', { kind: 'ruisseau', width: 1.6, pts: RUISSEAU })
  lieu.pose('path', { name: 'County Road', kind: 'route', width: 6, pts: ROUTE })
  lieu.pose('path', { kind: 'chemin', width: 3, pts: ALLEE })
  lieu.pose('path', {
    kind: 'sentier',
    width: 1.2,
    pts: [
      [40, 31],
      [36, 22],
      [39, 10],
    ],
  })
  lieu.pose('path', { kind: 'voie ferrée', width: 3, pts: RAIL })
}

function batiments(lieu: Chantier): void {
  // `x` and `y` come after the spread so that they win over any in `MAISON`. The house must be
  // placed before its doors, which are reckoned from the item returned.
  const maison = lieu.pose('building', { name: 'Farmhouse', ...MAISON, x: 30, y: 37 })
  // (u, v) are places in the house's interior, converted to the outdoors, so the doors follow when
  // the house moves. `rot` is passed on as it is and would not follow a turn of the house.
  const porte = (u: number, v: number, rot: number, name: string) => {
    const [x, y] = interiorToExterior(maison, u, v)
    lieu.pose('door', { name, x, y, rot, width: 1, to: MAISON.interior })
  }
  porte(10.8, 11, 0, 'Front Door')
  porte(7, 2, 180, 'Back Door')
  lieu.pose('building', {
    name: 'Barn',
    kind: 'grange',
    condition: 'abandonné',
    x: 65,
    y: 33,
    w: 14,
    d: 9,
    floors: 2,
    rot: 8,
  })
  // Placed by plain coordinates on the barn's west side and turned 90 + 8 = 98 to match its `rot`.
  // Moving or turning the barn means redoing these numbers.
  lieu.pose('door', { kind: 'double porte', x: 57.8, y: 32, rot: 98, width: 2.4 })
  lieu.pose('building', { kind: 'cabane', condition: 'brûlé', ...HUTTE, w: 6, d: 5, rot: -6 })
}

function clotures(lieu: Chantier): void {
  const cloture = (kind: string, height: number, pts: Point2[]) => lieu.pose('fence', { kind, height, pts })
  cloture('clôture de bois', 1.1, [
    [57, 44],
    [71, 43.5],
    [71.5, 55.5],
    [56, 56.5],
    [56, 48],
  ])
  cloture('haie', 1.5, [
    [17, 51],
    [27.2, 51.4],
  ])
  cloture('haie', 1.5, [
    [29.6, 51.4],
    [41, 51],
  ])
  cloture('muret de pierre', 0.9, [
    [8, 28],
    [7, 44],
    [9, 54],
    [17, 51],
  ])
  cloture('barbelés', 1.2, [
    [74, 57.4],
    [98, 57.4],
  ])
  cloture('palissade', 2.2, [
    [56, 25],
    [62, 22.6],
    [74, 24],
  ])
  cloture('barrière métallique', 1, [
    [52, 65.6],
    [66, 64.8],
  ])
  // Stands at the middle of the gap that the two hedges leave between x 27.2 and 29.6.
  lieu.pose('door', { name: 'Garden Gate', kind: 'porte', x: 28.4, y: 51.4, width: 1.1 })
  const bord = 1.5
  // The 100 repeats the map's `size`: change both together to keep this zone 1.5 m inside every
  // edge.
  lieu.pose('zone', { kind: 'marche', pts: rectangle(bord, bord, 100 - bord, 100 - bord) })
}

function vegetation(lieu: Chantier): void {
  lieu.pose('forest', {
    name: 'North Woods',
    kind: 'mixte',
    density: 4,
    pts: [
      [15, 3],
      [80, 3],
      [78, 14],
      [60, 19],
      [44, 17],
      [24, 22],
      [12, 20],
    ],
  })
  lieu.pose('forest', {
    kind: 'bouleaux',
    density: 5,
    pts: [
      [90, 26],
      [98, 24],
      [98, 54],
      [92, 52],
    ],
  })
  lieu.semer('tree', 'épinette', [
    [50.5, 21.5, { scale: 1.1 }],
    [90, 7, { etat: 'tombé', rot: 200 }],
    [93, 14.5, { etat: 'arraché', rot: 150 }],
    [95.6, 6, { etat: 'en miettes', rot: 120 }],
  ])
  lieu.semer('tree', 'pin', [
    [10, 24.5, { scale: 1.1 }],
    [95.5, 19.5, { etat: 'cassé', rot: 100 }],
  ])
  lieu.semer('tree', 'sapin', [[79, 20.5]])
  lieu.semer('tree', 'bouleau', [[73.5, 50.5, { scale: 0.9 }]])
  lieu.semer('tree', 'érable', [[19.5, 44.5, { scale: 1.1 }]])
  lieu.semer('tree', 'chêne', [[55, 29.5]])
  lieu.semer('tree', 'mort', [[76, 74.5]])
  lieu.semer('tree', 'souche', [[52.5, 24.5, { rot: 40 }]])
  lieu.semer('bush', 'buisson', [[22.4, 41.6]])
  lieu.semer('bush', 'fougères', [
    [45, 20],
    [58, 21.4],
  ])
  lieu.semer('bush', 'ronces', [[75.6, 40]])
  lieu.semer('bush', 'hautes herbes', [
    [74.4, 46.6],
    [76, 52.6],
    [90.6, 45],
  ])
  lieu.semer('rock', 'rocher', [[48.6, 52.8, { rot: 30 }]])
  lieu.semer('rock', 'gros rocher', [[79.6, 29.4, { rot: 200 }]])
  lieu.semer('rock', 'pierres', [[88.6, 33.4]])
  lieu.semer('rock', 'falaise', [[6.5, 8.5, { rot: 320 }]])
  lieu.pose('zone', {
    name: 'Vegetable Field',
    kind: 'champ',
    pts: [
      [12, 55.5],
      [40, 55],
      [40, 59],
      [12, 60],
    ],
  })
  // Spans the whole pond, but with numbers of its own: it stays behind if `ETANG` moves.
  lieu.pose('zone', { kind: 'brume', pts: rectangle(72, 38, 92, 54) })
  lieu.pose('zone', {
    kind: 'tronc',
    pts: [
      [45, 24.2],
      [52, 26.6],
      [51.6, 27.8],
      [44.6, 25.4],
    ],
  })
}

function cour(lieu: Chantier): void {
  lieu.semer('prop', 'puits', [[45, 33]])
  lieu.semer('prop', 'seau', [[46.6, 33.6]])
  lieu.semer('prop', 'tas de bois', [[22, 36, { rot: 90 }]])
  lieu.semer('prop', 'charrette', [[54.4, 38.4, { rot: 200 }]])
  lieu.semer('prop', 'voiture', [[42.4, 46.4, { rot: 25, traces: 10 }]])
  lieu.semer('prop', 'banc', [[28, 42.6, { rot: 180 }]])
  lieu.semer('prop', 'tonneau', [[57.4, 36.8]])
  lieu.semer('prop', 'caisse', [[56, 27.4, { rot: 12 }]])
  lieu.semer('prop', 'brouette', [[24.4, 48.6, { rot: 70 }]])
  lieu.semer('prop', 'potager', [[20.6, 47.4]])
  lieu.semer('prop', 'botte de foin', [
    [60, 40.4, { rot: 8 }],
    [62, 40.8, { rot: 30 }],
  ])
  lieu.semer('prop', 'outils', [[21.6, 39.4, { rot: 90 }]])
  lieu.semer('prop', 'épouvantail', [[26, 57.2, { rot: 170 }]])
  lieu.semer('prop', 'corde à linge', [[32, 28.6]])
  lieu.semer('prop', 'latrines', [[20, 29.4, { rot: 180 }]])
  lieu.semer('prop', 'poulailler', [[40.6, 26.4, { rot: 200 }]])
  lieu.semer('prop', 'pneus', [[73.6, 36]])
  lieu.semer('prop', 'bidons', [[74, 33.4]])
  lieu.semer('prop', 'feu de camp', [[50.5, 34.6]])
  lieu.semer('prop', 'chaise', [[49, 36.4, { rot: 60 }]])
  lieu.semer('prop', 'boîte aux lettres', [[44.8, 66.4, { rot: 180 }]])
  lieu.semer('prop', 'lampadaire', [[50.4, 66, { rot: 180 }]])
  lieu.semer('prop', 'panneau', [[18, 69, { rot: 270 }]])
  lieu.semer('prop', 'lanterne', [[45, 57]])
  lieu.semer('prop', 'croix', [[13.4, 33.4, { rot: 180 }]])
  lieu.semer('prop', 'tombe', [
    [12, 35.4, { variant: 0, rot: 0 }],
    [14.6, 35.4, { variant: 1, rot: 0 }],
  ])
  lieu.semer('prop', 'bougies', [[13.3, 36]])
  // Must enclose the cross, both graves and the candles set just above.
  lieu.pose('zone', { name: 'Family Plot', kind: 'cimetière', pts: rectangle(10.4, 32, 16.4, 38.4) })
  // Its first point is the foot of the lamp post, so the two have to move together.
  lieu.pose('cable', {
    kind: 'câble',
    pts: [
      [50.4, 66],
      [41, 54],
      [36, 41.5],
    ],
  })
  lieu.pose('cable', {
    kind: 'tuyau',
    pts: [
      [45, 34],
      [41, 36],
      [36.4, 37],
    ],
  })
}

function gens(lieu: Chantier): void {
  lieu.pose('spawn', { x: 7, y: 73, rot: cap(7, 73, 30, 72) })
  // Turned towards the camp fire, whose coordinates are repeated here as the target.
  lieu.pose('npc', { name: 'Farmhand', x: 51.6, y: 36.6, rot: cap(51.6, 36.6, 50.5, 34.6) })
  // The radius of 4 m stays within the North Woods and takes in the end of the footpath at (39,
  // 10).
  lieu.pose('monster', { name: 'Woods', kind: 'zombie', count: 3, radius: 4, x: 38, y: 8, behavior: 'erre' })
  lieu.pose('item', { name: 'Barn Key', kind: 'clé', x: 28.4, y: 42.6 })
  // Same spot as the crate in `cour`; move one with the other.
  lieu.pose('item', { name: 'Rifle Ammo', kind: 'munitions', qty: 10, x: 56, y: 27.4 })
  lieu.pose('light', { kind: 'ampoule', x: 37.2, y: 42.2, power: 1.5 })
  lieu.pose('light', { kind: 'feu', color: '#ff9a50', ...HUTTE, power: 1.5 })
  lieu.pose('note', { name: 'Grange', description: 'Le toit penche-t-il assez ?', x: 66, y: 41 })
  // The box runs from x 45.5 to 49.5, wider than the 3 m drive that it straddles, between the two
  // arms of the ditch.
  lieu.pose('trigger', {
    name: 'Culvert',
    kind: 'message',
    texte: 'Le ruisseau passe sous l’allée.',
    x: 47.5,
    y: 61.5,
    w: 4,
    d: 2,
  })
}

/**
 * Takes two opposite corners, not a size: `rectangle(52, 59, 100, 63)` is 48 m by 4. The first
 * corner isn't repeated at the end.
 */
function rectangle(x0: number, y0: number, x1: number, y1: number): Point2[] {
  return [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ]
}
