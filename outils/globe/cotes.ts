// The coasts of the library's globe: public-domain coastlines, cut where a mapmaker would, and thinned to few points.
import { readFileSync } from 'node:fs'
import { pointInPolygon } from '../../src/shared/maths'

type Lieu = readonly [longitude: number, latitude: number]
type Anneau = Lieu[]
/** How many points it keeps, a place inside it, and the necks at which it is cut from its neighbours. */
type Terre = readonly [points: number, dedans: Lieu, ...coupes: (readonly [Lieu, Lieu])[]]

interface Topologie {
  transform: { scale: Lieu; translate: Lieu }
  arcs: Lieu[][]
  objects: { land: { geometries: { arcs: number[][][] }[] } }
}

// biome-ignore format: a table
const [PANAMA, SUEZ, BOSPHORE, DARDANELLES] = [
  [[-77.9, 7.2], [-77.35, 8.67]], [[32.4, 29.85], [32.2, 31.26]], [[28.99, 41.3], [29.24, 41.22]], [[26.04, 40.62], [26.17, 39.46]],
] as const
// biome-ignore format: a table
const TERRES: Record<string, Terre> = {
  amn: [99, [-100, 45], PANAMA], grl: [18, [-40, 72]], baf: [11, [-70, 68]], nfl: [6, [-56, 48.7]], cub: [7, [-79, 22]],
  his: [5, [-71, 19]], ams: [48, [-60, -10], PANAMA], eur: [235, [90, 50], SUEZ, DARDANELLES], afr: [83, [20, 5], SUEZ],
  mad: [11, [47, -19]], aus: [41, [134, -25]], tas: [5, [146.5, -42]], bor: [12, [114, 0]], sum: [10, [102, -1]],
  jav: [7, [110, -7.4]], png: [15, [141, -5]], phi: [10, [121, 16.5]], jap: [16, [138.5, 36]], hok: [8, [143, 43.4]],
  gbr: [22, [-1.5, 52.5]], irl: [9, [-8, 53]], isl: [9, [-19, 65]], srl: [5, [80.7, 7.5]], nzn: [8, [176, -39]], nzs: [10, [170, -44.5]],
}
// biome-ignore format: an outline
const CASPIENNE = [47, 44.8, 49.5, 46.5, 53, 47, 53, 45, 51, 44.5, 52, 42, 53, 40.5, 54, 37.5, 50, 37, 49, 38.5, 49.5, 40.5, 48, 42, 47.5, 43.5]

/** Flat lists of longitudes and latitudes. */
export function tracerLeGlobe(): { terres: Record<string, number[]>; mers: Record<string, number[]> } {
  const anneaux = lireLesCotes()
  const autour = (lieu: Lieu, parmi: Anneau[]) => parmi.find(anneau => pointInPolygon(anneau, ...lieu))!
  const terres = Object.entries(TERRES).map(([cle, [points, dedans, ...coupes]]) => {
    const cote = coupes.reduce(
      (anneau, coupe) => autour(dedans, couper(anneau, coupe)),
      autour(dedans, anneaux),
    )
    return [cle, simplifier(cote, points)]
  })
  const [noire] = couper(autour([90, 50], anneaux), BOSPHORE).sort((a, b) => a.length - b.length)
  return { terres: Object.fromEntries(terres), mers: { noire: simplifier(noire, 22), caspienne: CASPIENNE } }
}

function lireLesCotes(): Anneau[] {
  const { transform, arcs, objects }: Topologie = JSON.parse(
    readFileSync('node_modules/world-atlas/land-110m.json', 'utf8'),
  )
  const lignes = arcs.map(pas => {
    let [x, y] = [0, 0]
    return pas.map(
      ([dx, dy]): Lieu => [
        (x += dx) * transform.scale[0] + transform.translate[0],
        (y += dy) * transform.scale[1] + transform.translate[1],
      ],
    )
  })
  return objects.land.geometries.flatMap(({ arcs: polygones }) =>
    polygones.map(([bord]) => {
      const anneau = bord.flatMap(i => (i < 0 ? [...lignes[~i]].reverse() : lignes[i]).slice(1))
      // Siberia's tip lies beyond the map's edge
      const deborde = anneau.some(([x]) => x > 170)
      return anneau.map(([x, y]): Lieu => [deborde && x < -160 ? 179.9 : Math.min(x, 179.9), y])
    }),
  )
}

function couper(anneau: Anneau, bouts: readonly [Lieu, Lieu]): Anneau[] {
  const [i, j] = bouts
    .map(([x, y]) => rangDuMoindre(anneau.map(p => Math.hypot(p[0] - x, p[1] - y))))
    .sort((a, b) => a - b)
  return [anneau.slice(i, j + 1), [...anneau.slice(j), ...anneau.slice(0, i + 1)]]
}

/** Drops, one by one, the point that spans the smallest triangle; far north a degree of longitude counts less. */
function simplifier(anneau: Anneau, points: number): number[] {
  const reste = [...anneau]
  const aire = ([x, y]: Lieu, i: number) => {
    const [a, b] = [reste.at(i - 1)!, reste[(i + 1) % reste.length]]
    return Math.abs((a[0] - x) * (b[1] - y) - (b[0] - x) * (a[1] - y)) * Math.cos((y * Math.PI) / 180)
  }
  while (reste.length > points) reste.splice(rangDuMoindre(reste.map(aire)), 1)
  return reste.flat().map(degres => Math.round(10 * degres) / 10 + 0)
}

function rangDuMoindre(valeurs: number[]): number {
  return valeurs.indexOf(Math.min(...valeurs))
}
