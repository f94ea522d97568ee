// Laying out a house: storeys of rooms whose walls come by themselves, and all else told from the room that it is in.
// Within a room, (u, v) are metres east and south of its north-west corner; `rot` 0 faces north, 90 east.
import { clamp } from '../../src/shared/maths'
import { fromBuildingLocal, pointsBounds } from '../../src/world/geo'
import type { MapItem, Point2 } from '../../src/world/types'
import type { Chantier } from './chantier'
import { pages } from './distribution'
import { SANS_SOURCE } from './lueurs'

export type Cadre = [x0: number, y0: number, x1: number, y1: number]
/** A wall of a room. Places along it count from its west or north end. */
export type Cote = 'N' | 'E' | 'S' | 'O'
type Champs = Partial<MapItem>
type Trait = [Point2, Point2]

/** The `rot` of what stands with its back to that wall, which is also that of a door that leads out through it. */
const DOS_AU_MUR: Record<Cote, number> = { S: 0, O: 90, N: 180, E: 270 }
/** Skirting and panels stand out from a wall by this much. */
const PLINTHE = 0.05
const PORTE = 1.2
const EPSILON = 1e-3
/** The part of a reading table that lamp and books leave free for a radio, and where one stands to call. */
const POSTE = { droite: -0.36, devant: 0.14, appel: 0.65 }

/** Metres from a wall: nearer, a lamp would bleach it. */
const ECART = 1.2
const BRAISE = '#ff8a3a'
const CHANDELLE = '#ffb868'
/** What has a fire → metres before its middle at which its glow stands. */
const FOYERS = new Map(Object.entries({ cheminée: 1.5, poêle: 1, chaudière: 1.9 }))

/** Front to back, by kind or by `kind:variant`. What hangs on the wall has none. */
// biome-ignore format: a table
const PROFONDEURS = new Map(Object.entries({
  armoire: 0.56, autel: 1.3, "banc d'église": 0.73, bibliothèque: 0.45, bidons: 1.1, billot: 0.6, bocaux: 0.35,
  bougies: 0.6, bureau: 1, buste: 0.56, caisses: 1.2, 'caisses:0': 0.85, 'caisses:1': 0.6, canapé: 0.9, candélabre: 0.6, casier: 0.5,
  chaise: 0.55, chaudière: 1.9, cheminée: 0.63, 'cheminée:0': 0.93, chevalet: 1, cocon: 0.9, coffre: 0.6,
  commode: 0.52, console: 0.42, crochets: 0.9, évier: 0.6, fauteuil: 0.9, horloge: 0.36, lit: 2, 'lit:0': 2.2,
  os: 1.3, ours: 0.9, outils: 0.8, paille: 1.9, 'plan de travail': 0.64, plante: 1.2, poêle: 0.75, râtelier: 0.45,
  seau: 0.9, statue: 1.05, table: 0.9, 'table:0': 1.1, 'table:4': 0.7, 'table:5': 0.75, 'tas de bois': 2,
  tonneau: 0.9, 'bidons:0': 1.9, 'outils:1': 1,
}))

export class Etage {
  readonly pieces: Piece[] = []

  constructor(
    readonly lieu: Chantier,
    readonly id: string,
    /** Of the walls that `murer` makes. */
    readonly epaisseur = 0.15,
  ) {}

  /** `champs` are a room's: `kind`, `floorMat`, `light`, and a `height` if it isn't the storey's. */
  piece(name: string, forme: Cadre | Point2[], champs: Champs = {}): Piece {
    const pts = Array.isArray(forme[0]) ? (forme as Point2[]) : coins(forme as Cadre)
    const { height } = this.lieu.map.floors!.find(({ id }) => id === this.id)!
    const piece = new Piece(this, this.lieu.pose('room', { name, floor: this.id, height, pts, ...champs }))
    this.pieces.push(piece)
    return piece
  }

  /** Walls along every side of these rooms, one where two meet. A tall room of the storey below may be among them. */
  murer(pieces: readonly Piece[] = this.pieces): void {
    const traits = pieces.flatMap(({ pts }) => pts.map((a, i): Trait => [a, pts[(i + 1) % pts.length]]))
    for (const trait of fondre(traits)) this.mur('mur', trait)
  }

  /** A wall by hand; of kind `grillage` it is a balustrade. */
  mur(kind: string, pts: Point2[], thickness = this.epaisseur): MapItem {
    return this.lieu.pose('wall', { kind, pts, thickness, floor: this.id })
  }

  /** Anything, in the map's own coordinates. */
  pose(type: string, kind: string, x: number, y: number, rot: number, champs: Champs = {}): MapItem {
    return this.lieu.pose(type, { ...(kind && { kind }), x, y, rot, floor: this.id, ...champs })
  }
}

export class Piece {
  readonly pts: Point2[]
  readonly cadre: Cadre
  /** From west to east, and from north to south. */
  readonly w: number
  readonly d: number
  private readonly meubles: MapItem[] = []

  constructor(
    readonly etage: Etage,
    readonly item: MapItem,
  ) {
    this.pts = item.pts!
    this.cadre = pointsBounds(this.pts) as Cadre
    this.w = this.cadre[2] - this.cadre[0]
    this.d = this.cadre[3] - this.cadre[1]
  }

  /** A place in the room, to spread into an item. */
  en(u: number, v: number): { x: number; y: number; floor: string } {
    return { x: this.cadre[0] + u, y: this.cadre[1] + v, floor: this.etage.id }
  }

  pose(type: string, u: number, v: number, champs: Champs = {}): MapItem {
    return this.etage.lieu.pose(type, { ...this.en(u, v), ...champs })
  }

  porte(cote: Cote, a: number, champs: Champs = {}): MapItem {
    return this.pose('door', ...this.auMur(cote, a, 0), { width: PORTE, rot: DOS_AU_MUR[cote], ...champs })
  }

  fenetre(cote: Cote, a: number, champs: Champs = {}): MapItem {
    return this.pose('window', ...this.auMur(cote, a, 0), { rot: DOS_AU_MUR[cote], ...champs })
  }

  /** A straight flight on the line from its foot to its head. */
  escalier([u0, v0]: Point2, [u1, v1]: Point2, w: number, vers: Etage): MapItem {
    const rot = (Math.atan2(u1 - u0, v0 - v1) * 180) / Math.PI
    const d = Math.hypot(u1 - u0, v1 - v0)
    return this.pose('stairs', (u0 + u1) / 2, (v0 + v1) / 2, { w, d, rot, toFloor: vers.id })
  }

  /** `modele` is a kind of furniture, or `kind:variant`. */
  meuble(modele: string, u: number, v: number, rot = 0): Meuble {
    const [kind, variante = 0] = modele.split(':')
    const item = this.pose('furniture', u, v, { kind, variant: Number(variante), rot })
    this.meubles.push(item)
    return new Meuble(this, item)
  }

  /** A lamp of the map, and no source of its own, at the flame of the room's first `modele`. */
  aviver(modele: string, power: number): MapItem {
    const flamme = this.meubles.find(({ kind, variant }) => [kind, `${kind}:${variant}`].includes(modele))
    if (!flamme) throw new Error(`${this.item.name} : pas de « ${modele} »`)
    const foyer = FOYERS.get(modele)
    const [x, y] = fromBuildingLocal(flamme, 0, -(foyer ?? 0))
    const loinDuMur = (a: number, cote: number) => {
      const ecart = Math.min(ECART, cote / 2)
      return clamp(a, ecart, cote - ecart)
    }
    const [u, v] = [loinDuMur(x - this.cadre[0], this.w), loinDuMur(y - this.cadre[1], this.d)]
    return this.pose('light', u, v, { kind: SANS_SOURCE, color: foyer ? BRAISE : CHANDELLE, power })
  }

  /** With its back to a wall, or hung on it; a bed with its head. */
  contre(cote: Cote, a: number, modele: string): Meuble {
    const [kind, variante = 0] = modele.split(':')
    const profondeur = PROFONDEURS.get(`${kind}:${variante}`) ?? PROFONDEURS.get(kind)
    const recul = this.etage.epaisseur / 2 + (profondeur ? profondeur / 2 + PLINTHE : 0.02)
    const rot = (DOS_AU_MUR[cote] + (kind === 'lit' ? 180 : 0)) % 360
    return this.meuble(modele, ...this.auMur(cote, a, recul), rot)
  }

  /** A whole wall's furniture: [place along it, model]. */
  paroi(cote: Cote, ...meubles: [a: number, modele: string][]): void {
    for (const [a, modele] of meubles) this.contre(cote, a, modele)
  }

  /** What stands free: [model, u, v, rot]. */
  meubler(...meubles: [modele: string, u: number, v: number, rot?: number][]): void {
    for (const meuble of meubles) this.meuble(...meuble)
  }

  /** Words said on setting foot in the room, or in the `boite` of it (in u and v). Without words, only a fact. */
  dire(name: string, { boite, ...champs }: Champs & { boite?: Cadre }, ...textes: string[]): MapItem {
    const [u0, v0, u1, v1] = boite ?? [0.3, 0.3, this.w - 0.3, this.d - 0.3]
    const texte = textes.length ? { texte: pages(...textes) } : {}
    const taille = { w: u1 - u0, d: v1 - v0 }
    return this.pose('trigger', (u0 + u1) / 2, (v0 + v1) / 2, { name, ...taille, ...texte, ...champs })
  }

  private auMur(cote: Cote, a: number, recul: number): Point2 {
    if (cote === 'N' || cote === 'S') return [a, cote === 'N' ? recul : this.d - recul]
    return [cote === 'O' ? recul : this.w - recul, a]
  }
}

/** A piece of furniture, for what lies on it or stands round it: `droite` and `devant` are metres as it faces. */
export class Meuble {
  constructor(
    private readonly piece: Piece,
    readonly item: MapItem,
  ) {}

  /** A thing to take. */
  objet(champs: Champs, droite = 0, devant = 0): this {
    this.piece.pose('item', ...this.aupres(droite, devant), champs)
    return this
  }

  /** Other furniture, on it or beside it, turned by `tour` against it. */
  avec(modele: string, droite = 0, devant = 0, tour = 0): this {
    this.piece.meuble(modele, ...this.aupres(droite, devant), ((this.item.rot ?? 0) + tour + 360) % 360)
    return this
  }

  /** A radio on this reading table, where the game is saved under that name. */
  radio(name: string): this {
    const champs = { kind: 'sauvegarde', name, w: 1, d: 1, rot: this.item.rot }
    this.piece.pose('trigger', ...this.aupres(POSTE.droite, POSTE.appel), champs)
    return this.avec('radio', POSTE.droite, POSTE.devant)
  }

  private aupres(droite: number, devant: number): Point2 {
    const [x, y] = fromBuildingLocal(this.item, droite, -devant)
    return [x - this.piece.cadre[0], y - this.piece.cadre[1]]
  }
}

export function coins([x0, y0, x1, y1]: Cadre): Point2[] {
  return [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ]
}

/** A rectangle with its corners cut off by `pan`. */
export function octogone([x0, y0, x1, y1]: Cadre, pan: number): Point2[] {
  // biome-ignore format: clockwise
  return [
    [x0 + pan, y0], [x1 - pan, y0], [x1, y0 + pan], [x1, y1 - pan],
    [x1 - pan, y1], [x0 + pan, y1], [x0, y1 - pan], [x0, y0 + pan],
  ]
}

/** Strokes that lie on one line and touch become one. */
function fondre(traits: readonly Trait[]): Trait[] {
  let fondus: Trait[] = []
  for (let trait of traits) {
    fondus = fondus.filter(autre => {
      const reuni = reunir(trait, autre)
      if (reuni) trait = reuni
      return !reuni
    })
    fondus.push(trait)
  }
  return fondus
}

function reunir([a, b]: Trait, [c, d]: Trait): Trait | null {
  const longueur = Math.hypot(b[0] - a[0], b[1] - a[1])
  const [ux, uy] = [(b[0] - a[0]) / longueur, (b[1] - a[1]) / longueur]
  const long = ([x, y]: Point2) => (x - a[0]) * ux + (y - a[1]) * uy
  const ecart = ([x, y]: Point2) => Math.abs((x - a[0]) * uy - (y - a[1]) * ux)
  if (ecart(c) > EPSILON || ecart(d) > EPSILON) return null
  if (Math.max(long(c), long(d)) < -EPSILON || Math.min(long(c), long(d)) > longueur + EPSILON) return null
  const bouts = [a, b, c, d].sort((p, q) => long(p) - long(q))
  return [bouts[0], bouts[3]]
}
