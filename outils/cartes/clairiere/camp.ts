// The army's camp, as chapters 2 and 5 both have it: one street from the landing to the dome's airlock, tents on
// either side, a fence round the crater. Places are given along that street.
import { DEGREES } from '../../../src/shared/maths'
import { pointInPolygon } from '../../../src/world/geo'
import type { MapItem, Point2 } from '../../../src/world/types'
import type { Chantier } from '../chantier'
import { AXE_DU_CAMP, METEORITE } from './base'

/** Headings: towards the landing, the dome, and the street's two sides. */
export const VERS = {
  jetee: AXE_DU_CAMP,
  dome: AXE_DU_CAMP + 180,
  sud: AXE_DU_CAMP + 90,
  nord: AXE_DU_CAMP - 90,
}

/** `a` metres from the meteorite towards the landing, `b` to the south-west of the street's middle. */
export function rue(a: number, b: number): { x: number; y: number } {
  const [sin, cos] = [Math.sin(AXE_DU_CAMP * DEGREES), Math.cos(AXE_DU_CAMP * DEGREES)]
  return { x: METEORITE[0] + a * sin + b * cos, y: METEORITE[1] - a * cos + b * sin }
}

export function trace(...points: Point2[]): Point2[] {
  return points.map(([a, b]) => Object.values(rue(a, b)) as Point2)
}

export const TENTES = {
  commandement: [32, -9.5],
  infirmerie: [22.5, -11],
  dortoir: [29.5, 10],
  morgue: [20, 13],
} as const
/** Where the fence is open on the far side: the post that nobody holds. */
export const POSTE_DU_FOND: Point2 = [-25, 2]
/** Where the logging road goes through the company's fence. */
export const BARRIERE = { x: 115.9, y: 99.4 }
export const CAMION_DE_MUNITIONS = { ...rue(56, -7.5), rot: VERS.dome + 12 }

const ENCEINTE_SUD: Point2[] = [
  [42, 3],
  [39, 9],
  [34, 16],
  [24, 20],
  [10, 23],
  [-6, 23],
  [-19, 16],
  [-25, 4],
]
const ENCEINTE_NORD: Point2[] = [
  [-25, 0],
  [-22, -13],
  [-10, -22],
  [6, -24],
  [22, -19],
  [35, -15],
  [40, -9],
  [42, -3],
]

type Pose = [a: number, b: number, fields?: Partial<MapItem>]

export function poser(lieu: Chantier, kind: string, ...poses: Pose[]): void {
  for (const [a, b, fields] of poses) lieu.pose('prop', { kind, ...rue(a, b), ...fields })
}

/** What stands on both nights. Lamps, vehicles and people are each chapter's own. */
export function monterLeCamp(lieu: Chantier): void {
  deblayer(lieu)
  for (const pts of [ENCEINTE_SUD, ENCEINTE_NORD])
    lieu.pose('fence', { kind: 'barrière métallique', height: 2, pts: trace(...pts) })
  lieu.pose('path', { name: '', kind: 'chemin', width: 4, pts: trace([18, 0], [46, 0]) })
  for (const [a, b] of Object.values(TENTES))
    poser(lieu, 'tente militaire', [a, b, { rot: b < 0 ? VERS.sud : VERS.nord }])

  poser(lieu, 'générateur', [16.5, -9, { rot: VERS.sud + 10 }], [37.5, 6.5, { rot: VERS.dome }])
  poser(lieu, 'bidons', [15, -11.2, { variant: 0, rot: 40 }])
  poser(
    lieu,
    'caisses de matériel',
    [37.6, -5.5, { variant: 0, rot: VERS.sud }],
    [27.2, -6.2, { variant: 1, rot: VERS.sud - 15 }],
    [24.6, 7, { variant: 2, rot: VERS.nord }],
    [48.5, -7, { variant: 0, rot: 20 }],
    [50.6, -5.4, { variant: 2, rot: 75 }],
    [-20.5, 6.5, { variant: 1, rot: 300 }],
  )
  poser(
    lieu,
    'poste de travail',
    [17.5, 6.5, { variant: 1, rot: VERS.dome }],
    [32, -10.5, { variant: 2, rot: VERS.nord }],
  )
  poser(lieu, 'caméra', [13, -13, { rot: VERS.dome - 45 }], [-4, 16, { rot: VERS.nord + 14 }])
  lieu.pose('cable', { kind: 'gaine', pts: trace([16.5, -8], [17.5, -3.5], [18.5, 3], [17.8, 5.4]) })
  lieu.pose('cable', {
    kind: 'câble',
    pts: trace([15.6, -9], [12, -12], [3, -17], [-8, -17.5], [-15, -12], [-22, -2]),
  })
  lieu.pose('cable', { kind: 'tuyau', pts: trace([37, 5.5], [33, 3.2], [24, 3.4], [18, 2.4]) })
  for (const [i, [x, y]] of [
    [49, 25.8],
    [56.2, 24.6],
    [27.6, 50.2],
    [25, 28],
    [44, 53],
  ].entries())
    lieu.pose('prop', { kind: 'marqueur jaune', variant: i + 1, x, y, rot: 70 * i })

  // The sentry's chair: whichever way round the dome one comes, one looks there.
  const [a, b] = POSTE_DU_FOND
  poser(lieu, 'caisses de matériel', [a + 2, b + 2.2, { variant: 3, scale: 1.15, rot: VERS.dome - 25 }])
  lieu.semer('prop', 'caisses de matériel', [[112.4, 92.6, { variant: 0, rot: 130 }]])
}

/** The army has winched away whatever lay inside its fence, and along its street. */
function deblayer(lieu: Chantier): void {
  const dedans = trace(...[...ENCEINTE_SUD, ...ENCEINTE_NORD].map(([a, b]): Point2 => [a * 1.12, b * 1.2]))
  const gene = ({ type, kind, x, y, pts }: MapItem) => {
    if (kind === 'tronc') return true
    const mobile = ['tree', 'bush', 'rock'].includes(type) || kind === 'tas de bois'
    return (
      mobile &&
      !pts &&
      (pointInPolygon(dedans, x, y) || Math.hypot(x - CAMION_DE_MUNITIONS.x, y - CAMION_DE_MUNITIONS.y) < 7)
    )
  }
  lieu.retire(gene).retire(({ type }) => type === 'spawn')
}
