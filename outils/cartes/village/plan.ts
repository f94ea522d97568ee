// The lie of Elk Hollow: a hollow inside a palisade, a green where four streets meet, the manor on its hill.
//
//                     manor
//            tomb       |      stable
//        ============ gate ============
//        |  Mill    (the end)   East  |
//        |  Lane        |       Lane  |
//        |-- hall --- green ---.  |   |
//        | graves |     |    Moss Lane|
//        | Pike   |  Main St.  barn \ |
//        '----------- gate -------- breach
//                    Route 11 -- sawmill
import { lerp, smoothstep } from '../../../src/shared/maths'
import type { Point2 } from '../../../src/world/types'
import { type Chantier, collines, pres } from '../chantier'
import { CLOTURES, ligne } from './cour'
import { SCEAU } from './noms'

/**
 * Both gates, the green, Main Street and the stage of the endings hang on this x, and terrain()
 * measures the rim of the hollow and its level middle from it. The palisade, the forests and most
 * bends of the lanes are plain numbers and would not move along.
 */
export const AXE = 104
export const PLACE = { x: AXE, y: 146 }
/** Where the endings are played: 66 m from the middle of the manor, on level and empty ground. */
export const FIN = { x: AXE, y: 94 }
export const GRILLE_DU_DOMAINE = { id: 'doo-domaine', x: AXE, y: 80 }
export const GRILLE_DU_VILLAGE = { id: 'doo-village', x: AXE, y: 214 }
export const ETANG = { x: 176, y: 226, niveau: 0.9 }

const SOL = 2
const COLLINE = 6
const TOUR_DE_PLACE = 19.5

/**
 * Its last point is the first of Main Street, just as HALAGE ends where Moss Lane begins, so each
 * pair joins without a gap.
 */
export const ROUTE_11 = ligne(100, 244, 103, 232, AXE, 222, AXE, 215)
export const HALAGE = ligne(107, 220, 120, 221, 133, 224, 146, 221, 156, 216, 166, 211, 169, 205, 165.7, 200)
/**
 * The streets reach the green on its ring, 19.5 m from PLACE: Main Street stops at y 165.5 and Elk
 * Hollow Road sets off at 126.5. Church Lane must keep its first point there, since
 * village.test.ts takes it for the turning. rond() can be called from here because function
 * declarations are hoisted; a const arrow would not be ready yet.
 */
export const RUES: readonly [name: string, width: number, pts: Point2[]][] = [
  ['Main Street', 5, ligne(AXE, 215, AXE, PLACE.y + TOUR_DE_PLACE)],
  ['Elk Hollow Road', 6, ligne(AXE, PLACE.y - TOUR_DE_PLACE, AXE, 80)],
  ['', 4, ligne(AXE, 80, AXE, 50)],
  ['', 3.5, rond(PLACE.x, PLACE.y, TOUR_DE_PLACE, 24)],
  ['Moss Lane', 3.5, ligne(165.7, 200, 159, 186, 150, 172, 137, 158, 122.6, 152)],
  ['East Lane', 3.5, ligne(150, 172, 160, 155, 162, 131, 154, 108, 144, 91, 134, 85, AXE, 85)],
  ['Church Lane', 4, ligne(84.8, 149, 76, 152, 69, 152)],
  ['Mill Lane', 3.5, ligne(73, 152, 70, 142, 62, 132, 60, 110, 63, 93, 73, 85, AXE, 85)],
  ['Sexton Lane', 3, ligne(73, 152, 71, 170, 73, 184, 80, 189.5, AXE, 189.5)],
]

export function terrain(lieu: Chantier): void {
  const bosses = collines(1891, 30)
  lieu.relief((x, y) => {
    // The rim starts 74 m off the axis and dies out southwards between y 185 and 215. The lerp
    // below fades it out again from y 80 to 50, so that it does not pile up on the hill.
    const bord = 5 * smoothstep(74, 112, Math.abs(x - AXE)) * smoothstep(215, 185, y)
    const colline = COLLINE * smoothstep(82, 42, y)
    // Zero within 20 m of the axis, so the bumps spare the main road. At FIN the other terms
    // vanish too and the ground is exactly SOL, which the stage needs.
    const uni = smoothstep(20, 44, Math.abs(x - AXE))
    // The 1.25 shortens the pond from north to south. In its middle the ground is 2 - 1.9 = 0.1,
    // below the niveau of 0.9.
    const etang = -1.9 * smoothstep(13, 5, Math.hypot(x - ETANG.x, (y - ETANG.y) * 1.25))
    const vallon = 0.9 * bosses(x, y) * uni * smoothstep(14, 30, Math.hypot(x - ETANG.x, y - ETANG.y))
    return SOL + lerp(bord, 0, smoothstep(80, 50, y)) + colline + vallon + etang
  })
}

/** Grass that nobody has cut, and mud where the carts turn. */
export function sols(lieu: Chantier): void {
  const mottes = collines(212, 7)
  const loin = (x: number, y: number) => Math.hypot(x - PLACE.x, y - PLACE.y)
  // Swapping x and y gives the grass another pattern than the mud, from the same bumps. The lower
  // threshold outside y 80 to 214 lets more of it grow there.
  lieu.sol('herbe_haute', (x, y) => mottes(y, x) > (y < 80 || y > 214 ? 0.1 : 0.42) && loin(x, y) > 24)
  for (const [, width, pts] of RUES)
    lieu.sol('boue', (x, y) => pres(pts, width / 2 + 1.6)(x, y) && mottes(x, y) > 0.15)
  lieu
    .sol('terre', (x, y) => loin(x, y) < 16 + 8 * mottes(x, y))
    .sol('boue', (x, y) => loin(x, y) < 7 + 6 * mottes(x, y))
    .sol('terre', pres(ROUTE_11, 5))
    .sol('terre', pres(HALAGE, 2.2))
    .sol('terre', (x, y) => Math.hypot(x - FIN.x, y - FIN.y - 5) < 11 + 3 * mottes(x, y))
    .sol('boue', (x, y) => Math.hypot(x - ETANG.x, (y - ETANG.y) * 1.25) < 12)
    .sol('boue', (x, y) => Math.hypot(x - 153, y - 186) < 7 + 3 * mottes(x, y))
}

export function rues(lieu: Chantier): void {
  lieu.pose('path', { name: 'Route 11', kind: 'route', width: 6.5, pts: ROUTE_11 })
  lieu.pose('path', { kind: 'chemin', width: 3.2, pts: HALAGE })
  for (const [name, width, pts] of RUES) lieu.pose('path', { name, kind: 'chemin', width, pts })
}

/** The Ashfords' two gates, the wall of their park, and the palisade that the church has added. */
export function enceinte(lieu: Chantier): void {
  const palissade = (pts: Point2[], description = '') =>
    lieu.pose('fence', { kind: 'palissade', height: 3.2, pts, description })
  palissade(ligne(50, 80, 30, 88, 16, 112, 13, 146, 15, 186, 28, 210, 64, 214, 101.2, 214))
  // The breach is the 6.8 m between this end and the start of the next stretch; HALAGE passes
  // through its middle at (165.7, 200).
  palissade(ligne(106.8, 214, 140, 212, 163, 202), 'Une épinette y a ouvert une brèche.')
  palissade(ligne(168.5, 198, 189, 183, 195, 160, 194, 122, 180, 92, 158, 80))
  // It shares the corners (50, 80) and (158, 80) with the palisade, which closes the ring round
  // the village. The 5.6 m left open about AXE take the gate.
  const mur = ligne(101.2, 80, 50, 80, 48, 3, 160, 3, 158, 80, 106.8, 80)
  lieu.pose('fence', { ...CLOTURES.mur, height: 2.2, pts: mur })
  const grille = { kind: 'grille', width: 4, key: SCEAU }
  lieu.pose('door', { ...grille, ...GRILLE_DU_DOMAINE, name: 'Grille du domaine' })
  lieu.pose('door', { ...grille, ...GRILLE_DU_VILLAGE, name: 'Grille du village' })
  for (const pts of [ligne(64, 214, 62, 244), ligne(189, 183, 196, 204, 197, 244)])
    lieu.pose('fence', { ...CLOTURES.fil, height: 1.8, pts })
}

export function bois(lieu: Chantier): void {
  // The first two outlines follow the palisade about 3 m outside it, so they have to move with it.
  const foret = (kind: string, density: number, pts: Point2[]) => lieu.pose('forest', { kind, density, pts })
  foret(
    'résineux',
    3,
    ligne(0, 0, 45, 0, 47, 78, 28, 85, 13, 111, 10, 146, 12, 187, 26, 213, 61, 217, 60, 244, 0, 244),
  )
  foret(
    'résineux',
    3,
    ligne(163, 0, 208, 0, 208, 244, 198, 244, 192, 184, 198, 160, 197, 121, 182, 89, 161, 78),
  )
  foret('résineux', 5.5, ligne(64, 218, 92, 218, 94, 230, 92, 244, 64, 244))
  foret('mixte', 5.5, ligne(115, 224, 134, 228, 138, 240, 196, 240, 196, 244, 110, 244))
  foret('résineux', 5, ligne(116, 216.5, 141, 214.5, 158, 207, 158, 212, 134, 221, 116, 219))
  foret('bouleaux', 4, ligne(174, 198, 189, 187, 194, 205, 195, 239, 187, 236, 186, 216, 173, 212))
  foret('arbres morts', 2.2, ligne(52, 6, 76, 6, 68, 30, 66, 46, 53, 48))
  foret('feuillus', 1.8, ligne(134, 6, 157, 6, 156, 44, 136, 40))
  // what has grown up between the yards
  foret('feuillus', 2.5, ligne(130, 165, 137, 166, 139, 178, 130, 186))
  foret(
    'bouleaux',
    3,
    ligne(150, 146, 150.5, 128, 143, 116, 139, 108, 137, 91, 141, 93, 150, 109, 157, 130, 156, 147),
  )
  foret('mixte', 3, ligne(64, 112, 66, 96, 71, 92, 71, 109))
  foret('résineux', 3.5, ligne(75, 160, 79, 162, 78.5, 184, 75.5, 181))
  foret('résineux', 4, ligne(182, 112, 178, 96, 190, 120, 192, 160, 187, 176, 187.5, 140))
  foret('mixte', 2.5, ligne(20, 112, 32, 91, 39, 88, 37, 112, 30, 115))
}

function rond(x: number, y: number, rayon: number, n: number): Point2[] {
  // n + 1 points, so that the last falls on the first and the ring closes. Angle 0 points south:
  // with n = 24, k = 0 gives (104, 165.5) and k = 12 gives (104, 126.5), where the two main
  // streets arrive.
  return Array.from({ length: n + 1 }, (_, k) => {
    const angle = (k / n) * 2 * Math.PI
    return [x + rayon * Math.sin(angle), y + rayon * Math.cos(angle)]
  })
}
