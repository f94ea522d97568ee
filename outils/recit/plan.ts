// Where one can walk on a built map, on every floor: a grid of places, cut into regions by what the story opens
// and shuts. The solver asks it what can be reached.
import '../../src/props/registres'
import { WorldGround } from '../../src/engine/level/world-ground'
import { murEntre } from '../../src/jeu/recit/presence'
import { buildExterior } from '../../src/world/build'
import { toBuildingLocal } from '../../src/world/geo'
import { buildInterior } from '../../src/world/interior'
import type { MapDocument, MapItem, MapWorld, WorldDoor } from '../../src/world/types'
import { deType, estSerrure } from './cartes'

/** Metres between two places, and the radius that must be free round one. A wall's band is wider than a step. */
const DEDANS = { pas: 0.25, corps: 0.3 }
const DEHORS = { pas: 0.5, corps: 0.33 }
const MARCHE = 0.45
const BORD = 0.5
/** Half the depth of the strip that a shut door takes. */
const SEUIL = 0.45
const VOISINS = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
] as const

export interface Lieu {
  x: number
  y: number
  z: number
  etage: string | null
  region: Region
  voisins: Lieu[]
}

/** Places that hang together, and that the same locks and barriers keep one out of. */
export interface Region {
  obstacles: readonly MapItem[]
  voisines: Set<Region>
}

export class Plan {
  readonly world: MapWorld
  private readonly sol: WorldGround
  private readonly maille: typeof DEDANS
  private readonly obstacles: MapItem[]
  /** By cell, one place for each level. */
  private readonly cases = new Map<number, Lieu[]>()
  private readonly portees = new Map<string, Set<Region>>()

  /** With `sauts`, what Dada can vault doesn't hold him. */
  constructor(
    readonly map: MapDocument,
    { sauts = false } = {},
  ) {
    const dedans = map.kind === 'interieur'
    this.world = dedans ? buildInterior(map) : buildExterior(map)
    this.sol = new WorldGround(this.world, null)
    this.maille = dedans ? DEDANS : DEHORS
    this.obstacles = map.items.filter(
      item => estSerrure(map, item) || (item.type === 'trigger' && item.kind === 'barrage'),
    )
    this.ouvrirTout(sauts)
    this.parcourir(this.entrees())
    this.decouper()
  }

  get depart(): Lieu | undefined {
    const depart = deType(this.map, 'spawn').at(-1)
    return depart && this.pres(depart.x, depart.y, depart.floor, 1)[0]
  }

  /** Where one stands after coming in by a door. */
  seuilDe({ x, z, out: [dx, dz], building, floor }: WorldDoor): Lieu | undefined {
    const recul = building ? 0 : 1.6
    return this.pres(x - recul * dx, z - recul * dz, floor, 1)[0]
  }

  /** The places of a floor within `rayon` of a point, nearest first. */
  pres(x: number, z: number, etage: string | null | undefined, rayon: number): Lieu[] {
    const { pas } = this.maille
    const distance = (lieu: Lieu) => Math.hypot(lieu.x - x, lieu.z - z)
    const lieux: Lieu[] = []
    for (let i = Math.floor((x - rayon) / pas); i <= (x + rayon) / pas; i++)
      for (let j = Math.floor((z - rayon) / pas); j <= (z + rayon) / pas; j++)
        lieux.push(...(this.cases.get(cleDe(i, j)) ?? []))
    return lieux
      .filter(lieu => distance(lieu) < rayon && (!this.sol.several || !etage || lieu.etage === etage))
      .sort((a, b) => distance(a) - distance(b))
  }

  /** The places from which Dada reaches an item within `portee`; for a trigger, that far beyond its box. */
  aPortee(item: MapItem, portee: number): Lieu[] {
    const { x, y, floor, type, w = 2, d = 2 } = item
    const devant = (lieu: Lieu) => !murEntre(this.world, lieu, { x, z: y }, lieu.etage)
    if (type !== 'trigger') return this.pres(x, y, floor, portee).filter(devant)
    const dans = (lieu: Lieu, marge: number) => dansBoite(item, lieu.x, lieu.z, marge)
    return this.pres(x, y, floor, Math.hypot(w, d) / 2 + 2 * portee).filter(
      lieu => dans(lieu, 0) || (dans(lieu, portee) && devant(lieu)),
    )
  }

  regionsDe(item: MapItem, portee: number): Set<Region> {
    const cle = `${item.id}:${portee}`
    if (!this.portees.has(cle)) this.portees.set(cle, new Set(this.aPortee(item, portee).map(l => l.region)))
    return this.portees.get(cle)!
  }

  /** Gates are obstacles of the story here, not of the ground. */
  private ouvrirTout(sauts: boolean): void {
    const { gates = [], jumps = [], obstacles } = this.world
    for (const { obs } of gates) if (obs) obs.off = true
    if (!sauts) return
    const franchis = new Set<unknown>(jumps.map(({ tag }) => tag))
    for (const liste of obstacles.grid.values())
      for (const obstacle of liste) if ('tag' in obstacle && franchis.has(obstacle.tag)) obstacle.off = true
  }

  private entrees(): Lieu[] {
    const points = [
      ...deType(this.map, 'spawn').map(({ x, y, floor }) => ({ x, z: y, floor })),
      ...this.world.doors
        .filter(({ to }) => to)
        .map(({ x, z, out, building, floor }) =>
          building ? { x, z, floor } : { x: x - 1.6 * out[0], z: z - 1.6 * out[1], floor },
        ),
    ]
    return points.flatMap(({ x, z, floor }) => {
      const hauteur = this.world.floors.find(({ id }) => id === floor)?.elevation ?? 0
      const y = this.sol.height(x, z, hauteur)
      return this.lieuEn(Math.round(x / this.maille.pas), Math.round(z / this.maille.pas), y) ?? []
    })
  }

  private parcourir(entrees: Lieu[]): void {
    const { pas } = this.maille
    const vus = new Set(entrees)
    for (const lieu of vus) {
      for (const [di, dj] of VOISINS) {
        const voisin = this.lieuEn(Math.round(lieu.x / pas) + di, Math.round(lieu.z / pas) + dj, lieu.y)
        if (!voisin) continue
        lieu.voisins.push(voisin)
        vus.add(voisin)
      }
    }
  }

  /** The place of a cell that somebody at height `depuis` steps onto. */
  private lieuEn(i: number, j: number, depuis: number): Lieu | null {
    const { pas, corps } = this.maille
    const [x, z] = [i * pas, j * pas]
    const [largeur, profondeur] = this.world.size
    if (x < BORD || z < BORD || x > largeur - BORD || z > profondeur - BORD) return null
    const y = this.sol.height(x, z, depuis)
    if (this.sol.several && Math.abs(y - depuis) > MARCHE) return null
    const niveaux = this.cases.get(cleDe(i, j)) ?? []
    const connu = niveaux.find(lieu => Math.abs(lieu.y - y) < 0.01)
    if (connu) return connu
    const etage = this.sol.floorAt(y)
    const pousse = this.world.obstacles.resolve({ x, z }, corps, etage ?? '*')
    if (pousse.x !== x || pousse.z !== z) return null
    const lieu = { x, y, z, etage, region: AUCUNE, voisins: [] }
    this.cases.set(cleDe(i, j), [...niveaux, lieu])
    return lieu
  }

  private decouper(): void {
    const lieux = [...this.cases.values()].flat()
    const retenus = new Map(lieux.map(lieu => [lieu, this.obstacles.filter(o => this.retient(o, lieu))]))
    for (const premier of lieux) {
      if (premier.region !== AUCUNE) continue
      const obstacles = retenus.get(premier)!
      premier.region = { obstacles, voisines: new Set() }
      const file = [premier]
      for (const lieu of file) {
        for (const voisin of lieu.voisins) {
          if (voisin.region !== AUCUNE || !pareils(retenus.get(voisin)!, obstacles)) continue
          voisin.region = premier.region
          file.push(voisin)
        }
      }
    }
    for (const { region, voisins } of lieux)
      for (const voisin of voisins) if (voisin.region !== region) region.voisines.add(voisin.region)
  }

  private retient(obstacle: MapItem, { x, z, etage }: Lieu): boolean {
    if (this.sol.several && obstacle.floor && obstacle.floor !== etage) return false
    if (obstacle.type === 'trigger') return dansBoite(obstacle, x, z, 0)
    const largeur = obstacle.width ?? (obstacle.kind === 'grille' ? 4 : 0.9)
    return dansBoite({ ...obstacle, w: largeur, d: 2 * SEUIL }, x, z, 0)
  }
}

const AUCUNE: Region = { obstacles: [], voisines: new Set() }

function dansBoite(boite: MapItem, x: number, z: number, marge: number): boolean {
  const [u, v] = toBuildingLocal(boite, x, z)
  return Math.abs(u) <= (boite.w ?? 2) / 2 + marge && Math.abs(v) <= (boite.d ?? 2) / 2 + marge
}

function pareils(a: readonly MapItem[], b: readonly MapItem[]): boolean {
  return a.length === b.length && a.every((item, i) => item === b[i])
}

function cleDe(i: number, j: number): number {
  return i * 65536 + j
}
