// The way out for whoever begins shut in, because something has been built round the place where his game was left.
// What the story keeps shut holds nobody for good, since he will open it, and a low fence he vaults.
import { type FloorGrid, type NavGrid, navGridOf } from '../../creatures/nav'
import type { PositionXZ } from '../../engine/types'
import { fromBuildingLocal, pointInPolygon } from '../../world/geo'
import { distanceTo } from '../../world/scene/collision'
import type { ColliderSegment, MapWorld, Point2, WorldDoor } from '../../world/types'
import type { Jeu } from '../types'
import { inTriggerBox } from './presence'

/** Metres between two places that are tried one by one. */
const PAS = 0.05
/** Fewer places that hang together are a gap between things. Of more, the walkers' grid knows whether they lead on. */
const POCHE = 1000
/** So many, and it still knows of no way: there is none. */
const ASSEZ = 40_000
/** Metres that one goes farther than to the nearest place, for one behind fewer walls. */
const DETOUR = 4
/** Metres from the map's edge, inside a house's door, and before a flight of stairs, at which one can stand. */
const BORD = 0.5
const SEUIL = 1.6
const PALIER = 0.5
const RANG = 0x10000

/** `ici` itself, or the nearest place of that floor from which one can walk on. */
export function horsDeLEnclos(jeu: Jeu, ici: PositionXZ, rayon: number, floor: string): PositionXZ {
  const sol = new Sol(jeu.W, rayon, floor)
  if (sol.mene(ici, 2 * POCHE)) return ici
  const murs = mursDe(jeu.W, floor)
  const fermes = franchissables(jeu, murs)
  const ouvrir = (off: boolean) => {
    for (const obstacle of fermes) obstacle.off = off
    sol.relever()
  }
  ouvrir(true)
  try {
    if (sol.mene(ici)) return ici
    // Neither in a door that is about to shut again nor in a barrier, which would push him out on either side.
    const barrages = jeu.triggers.filter(({ kind }) => kind === 'barrage')
    const libre = ({ x, z }: PositionXZ) =>
      fermes.every(obstacle => distanceTo(obstacle, x, z) >= rayon) &&
      !barrages.some(barrage => surLEtage(floor, barrage.floor) && inTriggerBox(barrage, x, z))
    return sol.sorties(ici, murs).find(sortie => libre(sortie) && sol.mene(sortie)) ?? ici
  } finally {
    ouvrir(false)
  }
}

/** Where one stands who comes in by a door. */
export function seuilDe({ x, z, out: [ox, oz], building }: WorldDoor): PositionXZ {
  return building ? { x, z } : { x: x - SEUIL * ox, z: z - SEUIL * oz }
}

/** The walls and fences that stand on a floor. */
function mursDe({ obstacles }: MapWorld, floor: string): ColliderSegment[] {
  const tous = new Set([...obstacles.grid.values()].flat())
  return [...tous].filter((o): o is ColliderSegment => 'tag' in o && !o.off && surLEtage(floor, o.floor))
}

/** Of these, what he will open and what he can vault. */
function franchissables({ W, locked }: Jeu, murs: ColliderSegment[]): ColliderSegment[] {
  const sauts = new Set<string | null>(W.jumps?.map(({ tag }) => tag))
  const serrures = new Set(locked.map(({ obs }) => obs))
  return murs.filter(mur => sauts.has(mur.tag) || serrures.has(mur))
}

const surLEtage = (floor: string, id?: string | null) => floor === '*' || !id || id === '*' || id === floor

/** Whether it stands between the two, its round ends included. */
function separe({ ax, az, bx, bz, half }: ColliderSegment, p: PositionXZ, q: PositionXZ): boolean {
  const [ux, uz] = [bx - ax, bz - az]
  const bout = half / (Math.hypot(ux, uz) || 1)
  const cote = (k: number) => (q.x - p.x) * (az + k * uz - p.z) > (q.z - p.z) * (ax + k * ux - p.x)
  const face = ({ x, z }: PositionXZ) => ux * (z - az) > uz * (x - ax)
  return cote(-bout) !== cote(1 + bout) && face(p) !== face(q)
}

/** The ways on to a floor and off it. */
function* entrees({ map, doors, stairs }: MapWorld, floor: string): Iterable<PositionXZ> {
  for (const { type, x, y, floor: id } of map.items)
    if (type === 'spawn' && surLEtage(floor, id)) yield { x, z: y }
  for (const door of doors) if (door.to && surLEtage(floor, door.floor)) yield seuilDe(door)
  for (const flight of stairs) {
    const bout = flight.d / 2 + PALIER
    for (const [etage, v] of [
      [flight.from, bout],
      [flight.to, -bout],
    ] as const) {
      const [x, z] = fromBuildingLocal(flight, 0, v)
      if (etage && surLEtage(floor, etage)) yield { x, z }
    }
  }
}

/** A floor as somebody of this radius walks on it. */
class Sol {
  private readonly nav: NavGrid
  private readonly grille: FloorGrid
  /** The regions of the walkers' grid from which a way leads off the floor. */
  private readonly issues = new Set<number>()

  constructor(
    private readonly W: MapWorld,
    private readonly rayon: number,
    private readonly floor: string,
  ) {
    this.nav = navGridOf(W)
    this.grille = this.nav.grille(floor)
    this.relever()
  }

  /** Again whenever something was opened or shut. */
  relever(): void {
    const { W, nav, grille, issues } = this
    nav.sync(grille)
    if (grille.sale) nav.composantes(grille)
    issues.clear()
    for (const { x, z } of entrees(W, this.floor)) {
      const point = nav.proche(grille, Math.round(x / nav.c), Math.round(z / nav.c))
      if (point >= 0) issues.add(grille.comp[point])
    }
  }

  /** Whether one can walk from there to a way off the floor. On a map without any, nobody can tell. */
  mene({ x, z }: PositionXZ, assez = ASSEZ): boolean {
    const { nav, grille, issues } = this
    if (!issues.size) return true
    const vus = new Set([0])
    const file: Point2[] = [[0, 0]]
    let places = 0
    for (let ici = file.pop(); ici && places < assez; ici = file.pop()) {
      const [i, j] = ici
      const [px, pz] = [x + PAS * i, z + PAS * j]
      if (!this.tient(px, pz)) continue
      const region = grille.comp[Math.round(pz / nav.c) * nav.nx + Math.round(px / nav.c)]
      if (++places > POCHE && issues.has(region)) return true
      for (const [a, b] of [
        [i + 1, j],
        [i - 1, j],
        [i, j + 1],
        [i, j - 1],
      ]) {
        const cle = a * RANG + b
        if (vus.has(cle)) continue
        vus.add(cle)
        file.push([a, b])
      }
    }
    return false
  }

  /** The points of the walkers' grid to try: behind the fewest walls first, and of these the nearest. */
  sorties(ici: PositionXZ, murs: ColliderSegment[]): PositionXZ[] {
    const { W, nav, grille, issues } = this
    // Of a flight of stairs, one half or the other belongs to the next floor.
    const surDesMarches = (x: number, z: number) =>
      W.stairs.some(({ corners }) => pointInPolygon(corners, x, z))
    const points: (PositionXZ & { loin: number })[] = []
    let limite = Infinity
    for (let k = 0; k < grille.comp.length; k++) {
      if (!issues.has(grille.comp[k])) continue
      const x = nav.c * (k % nav.nx)
      const z = nav.c * Math.floor(k / nav.nx)
      const loin = Math.sqrt((x - ici.x) ** 2 + (z - ici.z) ** 2)
      if (loin > limite || surDesMarches(x, z)) continue
      limite = Math.min(limite, loin + DETOUR)
      points.push({ x, z, loin })
    }
    const proches = murs.filter(mur => distanceTo(mur, ici.x, ici.z) < limite)
    return points
      .filter(({ x, z, loin }) => loin < limite && this.tient(x, z))
      .map(point => ({ ...point, entre: proches.filter(mur => separe(mur, ici, point)).length }))
      .sort((a, b) => a.entre - b.entre || a.loin - b.loin)
  }

  private tient(x: number, z: number): boolean {
    const [largeur, profondeur] = this.W.size
    const dedans = x >= BORD && z >= BORD && x <= largeur - BORD && z <= profondeur - BORD
    return dedans && this.W.obstacles.fits(x, z, this.rayon, this.floor)
  }
}
