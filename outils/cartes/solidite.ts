// Walks over a whole built map, and compares what is seen there with what one bumps into. For the tests of the maps.
import { type InstancedMesh, type Material, Matrix4, type Mesh, Vector3 } from 'three'
import { polylineDistance, toBuildingLocal } from '../../src/world/geo'
import { pickItemId } from '../../src/world/models/batch'
import { colliderBounds, distanceTo } from '../../src/world/scene/collision'
import { isShown } from '../../src/world/scene/world'
import { surfaceOf } from '../../src/world/surfaces'
import type { Collider, MapItem, MapWorld, Point2, StairsRecord } from '../../src/world/types'

/** Metres between two places, and between two points of what is seen. */
const PAS = 0.1
const GRAIN = 0.08
/** Dada's radius, and that of the trunk in him, into which nothing may reach. */
const CORPS = 0.35
const TRONC = 0.15
/** From his knees to his chest, above the ground, and all that can stand in his way. */
const CORPULENCE = [0.45, 1.45]
const VISIBLE = [0.1, 2.2]
/** Metres within which he must see what stops him. */
const PORTEE = 1
/** So many places of one thing are a fault; fewer are a splinter, or a corner that he brushes. */
const TACHE = 8

/** What one goes through as one would: it bends, hangs, or is a thread. A tent's front post stands in its doorway. */
// biome-ignore format: parts of names
const CEDE = [
  ':rameaux', ':linge:', ':tige-', ':feuille-', ':fleur-', ':brins', ':racines', ':corde', ':tendeur', ':lanieres', ':combinaison-pendue',
  ':soie-', ':fils-de-soie', ':tentacules', ':palme', ':fougère', '-vent', 'ligaments', 'rabat de porte', ':mat ',
]
/** They live, grow or only help the author. */
const VIVANTS = ['monster', 'npc', 'trigger', 'bush', 'item', 'zone']
/** They hang on a wall. */
const PENDUS = ['casseroles']

export interface Ecarts {
  /** What he walks into though he sees it. */
  traverses: string[]
  /** Where he is stopped by nothing that he could see. */
  invisibles: string[]
}

type EnVue = (x: number, y: number, z: number, rayon: number) => boolean

export function ecarts(world: MapWorld): Ecarts {
  const niveaux = world.floors.length
    ? world.floors.map(({ id }) => new Niveau(world, id))
    : [new Niveau(world, null)]
  for (const niveau of niveaux) niveau.regarder()
  return {
    traverses: niveaux.flatMap(niveau => niveau.traverses()),
    invisibles: niveaux.flatMap(niveau => niveau.invisibles()),
  }
}

/** A floor, or all that is outdoors. */
class Niveau {
  private readonly nx: number
  private readonly nz: number
  /** By place: whether he can get there, the height of the ground, and whether something is to be seen. */
  private readonly debout: Uint8Array
  private readonly sols: Float32Array
  private readonly vus: Uint8Array
  /** By the name of a thing, the places where he stands in it. */
  private readonly dedans = new Map<string, Set<number>>()

  constructor(
    private readonly world: MapWorld,
    private readonly etage: string | null,
  ) {
    this.nx = Math.ceil(world.size[0] / PAS) + 1
    this.nz = Math.ceil(world.size[1] / PAS) + 1
    const places = this.nx * this.nz
    this.sols = new Float32Array(places).fill(Number.NaN)
    this.vus = new Uint8Array(places)
    this.debout = this.marcher(this.obstacles())
  }

  /** Notes every point of what is seen that stands in the way of a body. */
  regarder(): void {
    const { world } = this
    const autour = this.disque(TRONC)
    world.group.updateMatrixWorld(true)
    world.group.traverse(objet => {
      const mesh = objet as Mesh
      if (!mesh.isMesh || !mesh.geometry.attributes.position || mesh === world.terrain || !isShown(mesh))
        return
      const materiau = [mesh.material].flat()[0]
      if (estVoile(materiau)) return
      const cede =
        CEDE.some(part => `${materiau.name} ${mesh.name}`.includes(part)) ||
        mesh.parent?.name.startsWith('battant')
      pointsDe(mesh, this.enVue, (x, y, z, id) => {
        const place = this.placeEn(x, z)
        if (place < 0) return
        const hauteur = y - this.solEn(place)
        if (hauteur < VISIBLE[0] || hauteur > VISIBLE[1]) return
        this.vus[place] = 1
        if (cede || hauteur < CORPULENCE[0] || hauteur > CORPULENCE[1]) return
        if (!autour.some(pas => this.debout[place + pas])) return
        const item = world.items.get(id() ?? '')
        if (
          item &&
          (VIVANTS.includes(item.type) || PENDUS.includes(item.kind!) || this.estBranche(item, x, z))
        )
          return
        const nom = `${item ? nomDe(item) : mesh.name} (${materiau.name})`
        if (!this.dedans.has(nom)) this.dedans.set(nom, new Set())
        this.dedans.get(nom)!.add(place)
      })
    })
  }

  traverses(): string[] {
    return [...this.dedans]
      .filter(([, places]) => places.size >= TACHE)
      .map(
        ([nom, places]) => `${nom} : ${places.size} places, dont ${this.lieu([...places][places.size >> 1])}`,
      )
  }

  invisibles(): string[] {
    const autour = this.disque(PORTEE)
    const voisins = [1, -1, this.nx, -this.nx]
    const arrets: number[] = []
    for (const [place, debout] of this.debout.entries()) {
      if (!debout || voisins.every(pas => this.debout[place + pas]) || this.auBord(place, 1.7)) continue
      if (!autour.some(pas => this.vus[place + pas])) arrets.push(place)
    }
    const pres = (a: number, b: number) =>
      Math.hypot((a % this.nx) - (b % this.nx), Math.floor(a / this.nx) - Math.floor(b / this.nx)) * PAS <
      PORTEE
    return arrets
      .filter((place, k) => k % TACHE === 0 && arrets.filter(autre => pres(place, autre)).length >= TACHE)
      .map(place => this.lieu(place))
  }

  /** By place, whether his middle can't be there. What he vaults counts as 2. */
  private obstacles(): Uint8Array {
    const { world, etage, nx, nz } = this
    const pris = new Uint8Array(nx * nz)
    const sauts = new Set<unknown>(world.jumps?.map(({ tag }) => tag))
    const portes = new Set<Collider>(world.gates?.map(({ obs }) => obs))
    for (const obstacle of new Set([...world.obstacles.grid.values()].flat())) {
      if ('b' in obstacle || portes.has(obstacle)) continue
      if (etage && obstacle.floor !== '*' && obstacle.floor !== etage) continue
      const valeur = 'tag' in obstacle && sauts.has(obstacle.tag) ? 2 : 1
      const bords = colliderBounds(obstacle)
      const [i0, j0] = bords.slice(0, 2).map(bord => Math.max(0, Math.ceil((bord - CORPS) / PAS)))
      const i1 = Math.min(nx - 1, Math.floor((bords[2] + CORPS) / PAS))
      const j1 = Math.min(nz - 1, Math.floor((bords[3] + CORPS) / PAS))
      for (let j = j0; j <= j1; j++)
        for (let i = i0; i <= i1; i++)
          if (distanceTo(obstacle, i * PAS, j * PAS) < CORPS - 1e-6) pris[j * nx + i] |= valeur
    }
    return pris
  }

  /** Everywhere that he can stand, from where he comes in. */
  private marcher(pris: Uint8Array): Uint8Array {
    const atteints = new Uint8Array(pris.length)
    const file: number[] = []
    const entrer = (place: number) => {
      if (place < 0 || atteints[place] || pris[place] === 1 || this.auBord(place)) return
      if (this.surUnAutreEtage(place)) return
      atteints[place] = 1
      file.push(place)
    }
    for (const [x, z] of this.entrees()) entrer(this.placeEn(x, z))
    for (let place = file.pop(); place !== undefined; place = file.pop())
      for (const pas of [1, -1, this.nx, -this.nx]) entrer(place + pas)
    return atteints.map((atteint, place) => (pris[place] ? 0 : atteint))
  }

  private entrees(): Point2[] {
    const { spawn, doors, stairs } = this.world
    const ici = ({ floor }: { floor?: string | null }) => !this.etage || floor === this.etage
    return [
      ...(spawn && ici(spawn) ? [[spawn.x, spawn.z] as Point2] : []),
      ...doors
        .filter(porte => porte.to && ici(porte))
        .map(({ x, z, out, building }): Point2 => {
          const recul = building ? 0 : 1.6
          return [x - recul * out[0], z - recul * out[1]]
        }),
      ...stairs.flatMap(escalier => this.paliers(escalier)),
    ]
  }

  /** Before the foot of the stairs on their own floor, and beyond their head on the other. */
  private paliers({ x, y, d, rot, from, to }: StairsRecord): Point2[] {
    const [c, s] = [Math.cos((rot * Math.PI) / 180), Math.sin((rot * Math.PI) / 180)]
    const loin = d / 2 + 0.7
    return [
      ...(from === this.etage ? [[x - s * loin, y + c * loin] as Point2] : []),
      ...(to === this.etage ? [[x + s * loin, y - c * loin] as Point2] : []),
    ]
  }

  private solEn(place: number): number {
    if (Number.isNaN(this.sols[place]))
      this.sols[place] = this.sol((place % this.nx) * PAS, Math.floor(place / this.nx) * PAS)
    return this.sols[place]
  }

  private sol(x: number, z: number): number {
    const { world, etage } = this
    if (!etage) return world.walkAt(x, z)
    for (const escalier of world.stairs) {
      if (escalier.from !== etage && escalier.to !== etage) continue
      const { w, d, e0, e1 } = escalier
      const [u, v] = toBuildingLocal(escalier, x, z)
      if (Math.abs(u) <= w / 2 && Math.abs(v) <= d / 2) return e0 + (e1 - e0) * (0.5 - v / d)
    }
    return world.floors.find(({ id }) => id === etage)!.elevation
  }

  /** False for what is too high or too low to reach a body, however the ground lies within `rayon`. */
  private readonly enVue: EnVue = (x, y, z, rayon) => {
    const place = this.placeEn(x, z)
    if (place < 0) return rayon > 1
    const hauteur = y - this.solEn(place)
    return hauteur < VISIBLE[1] + 1.5 * rayon && hauteur > -1.5 * rayon
  }

  private placeEn(x: number, z: number): number {
    const [i, j] = [Math.round(x / PAS), Math.round(z / PAS)]
    return i < 0 || j < 0 || i >= this.nx || j >= this.nz ? -1 : j * this.nx + i
  }

  /** Of a tree on the ground only the trunk is in one's way. */
  private estBranche({ id }: MapItem, x: number, z: number): boolean {
    const fut = this.world.futs?.find(tronc => tronc.id === id)
    const axe = fut?.pts.map((p): Point2 => [p.x, p.z])
    return !!axe && polylineDistance(axe, x, z) > 0.3
  }

  /** Halfway up the stairs one comes to the other floor's walls. */
  private surUnAutreEtage(place: number): boolean {
    const sol = this.solEn(place)
    const ecart = ({ elevation }: { elevation: number }) => Math.abs(elevation - sol)
    const ici = this.world.floors.find(({ id }) => id === this.etage)
    return !!ici && this.world.floors.some(floor => ecart(floor) < ecart(ici))
  }

  /** Within a body's width and a bit of the map's edge, where its own wall is. */
  private auBord(place: number, marge = 1.5): boolean {
    const [i, j] = [place % this.nx, Math.floor(place / this.nx)]
    return Math.min(i, j, this.nx - 1 - i, this.nz - 1 - j) * PAS < marge
  }

  private disque(rayon: number): number[] {
    const n = Math.floor(rayon / PAS + 1e-6)
    const cote = Array.from({ length: 2 * n + 1 }, (_, k) => k - n)
    return cote
      .flatMap(i => cote.map(j => [i, j]))
      .filter(([i, j]) => Math.hypot(i, j) * PAS <= rayon + 1e-6)
      .map(([i, j]) => j * this.nx + i)
  }

  private lieu(place: number): string {
    const [x, z] = [place % this.nx, Math.floor(place / this.nx)].map(n => (n * PAS).toFixed(1))
    return `${this.etage ? `${this.etage} ` : ''}${x}, ${z}`
  }
}

const nomDe = ({ type, kind, id }: MapItem) => `${type}/${kind} ${id}`

/** Leaves, glass, light and water. */
function estVoile({ name, transparent, alphaTest }: Material): boolean {
  return (transparent && !alphaTest) || surfaceOf(name) === 'feuillage'
}

const _copie = new Matrix4()
const _coin = new Vector3()

/** Points all over a mesh and its copies, no farther from each other than `GRAIN`. */
function pointsDe(
  mesh: Mesh,
  enVue: EnVue,
  noter: (x: number, y: number, z: number, id: () => string | null) => void,
): void {
  const { index, attributes } = mesh.geometry
  const { count } = attributes.position
  const copies = (mesh as InstancedMesh).isInstancedMesh ? (mesh as InstancedMesh) : null
  const p = new Float64Array(3 * count)
  for (let copie = 0; copie < (copies?.count ?? 1); copie++) {
    _copie.copy(mesh.matrixWorld)
    if (copies) {
      const place = new Matrix4()
      copies.getMatrixAt(copie, place)
      _copie.multiply(place)
    }
    for (let i = 0; i < count; i++)
      _coin
        .fromBufferAttribute(attributes.position, i)
        .applyMatrix4(_copie)
        .toArray(p, 3 * i)
    for (let face = 0; face < (index?.count ?? count) / 3; face++) {
      const coins = [0, 1, 2].map(k => 3 * (index ? index.getX(3 * face + k) : 3 * face + k))
      const id = () => pickItemId({ object: mesh, instanceId: copie, faceIndex: face })
      pointsDuTriangle(p, coins, enVue, (x, y, z) => noter(x, y, z, id))
    }
  }
}

/** In rows from the corner opposite the triangle's shortest side. */
function pointsDuTriangle(
  p: Float64Array,
  coins: readonly number[],
  enVue: EnVue,
  noter: (x: number, y: number, z: number) => void,
): void {
  const cote = (k: number) => {
    const [a, b] = [coins[(k + 1) % 3], coins[(k + 2) % 3]]
    return Math.hypot(p[b] - p[a], p[b + 1] - p[a + 1], p[b + 2] - p[a + 2])
  }
  const cotes = [cote(0), cote(1), cote(2)]
  const court = Math.min(...cotes)
  const k = cotes.indexOf(court)
  const [a, b, c] = [coins[k], coins[(k + 1) % 3], coins[(k + 2) % 3]]
  const long = Math.max(...cotes)
  if (!enVue(p[a], p[a + 1], p[a + 2], long)) return
  const rangs = Math.ceil(long / GRAIN) || 1
  for (let rang = 0; rang <= rangs; rang++) {
    const t = rang / rangs
    const n = Math.ceil((t * court) / GRAIN) || 1
    for (let j = 0; j <= n; j++) {
      const [u, v] = [t * (1 - j / n), (t * j) / n]
      const au = (axe: number) => (1 - t) * p[a + axe] + u * p[b + axe] + v * p[c + axe]
      noter(au(0), au(1), au(2))
    }
  }
}
