// Dressing the open air: a yard is told from its house, in the metres of who stands on the porch's side of it.
// `u` runs along the front, `v` from the middle of the house towards the street; a `tour` of 0 faces the street.
import { lerp, mod, smoothstep } from '../../../src/shared/maths'
import { fromBuildingLocal, toBuildingLocal } from '../../../src/world/geo'
import { ITEM_TYPES } from '../../../src/world/map-model'
import type { MapItem, Point2 } from '../../../src/world/types'
import { type Chantier, dans } from '../chantier'
import { pages } from '../distribution'

/** A prop as `kind` or `kind:variant`, a tree as `kind` or `kind:state`, a bush or a rock. */
export type Chose = [modele: string, u: number, v: number, tour?: number, scale?: number]
export type Champs = Partial<MapItem>

export const CLOTURES = {
  bois: { kind: 'clôture de bois', height: 1.05 },
  muret: { kind: 'muret de pierre', height: 0.85 },
  haie: { kind: 'haie', height: 1.3 },
  fil: { kind: 'barbelés', height: 1.3 },
  mur: { kind: 'muret de pierre', height: 1.9 },
}
export type Cloture = keyof typeof CLOTURES

const PORTILLON = 1.3
const TALUS = 4
const TYPE_DE = new Map(
  ['prop', 'tree', 'bush', 'rock'].flatMap(type =>
    ITEM_TYPES[type].fields.find(({ key }) => key === 'kind')!.options!.map(kind => [kind, type] as const),
  ),
)

/** In the map's own coordinates; `tour` is a `rot`. */
export function planter(lieu: Chantier, ...choses: Chose[]): void {
  for (const [modele, x, y, rot = 0, scale = 1] of choses) {
    const [kind, forme] = modele.split(':')
    const type = TYPE_DE.get(kind)
    if (!type) throw new Error(`modèle inconnu : ${modele}`)
    const variante = type === 'tree' ? { etat: forme } : { variant: Number(forme) }
    // No car has run here for a year.
    const phares = kind === 'voiture' && { eteint: true }
    lieu.pose(type, { kind, x, y, rot, scale, ...(forme && variante), ...phares })
  }
}

/** Words said on walking into a box. */
export function dire(lieu: Chantier, name: string, boite: Champs, ...textes: string[]): void {
  lieu.pose('trigger', { kind: 'message', name, w: 10, d: 3, ...boite, texte: pages(...textes) })
}

/** A line from its coordinates in a row: x, y, x, y … */
export function ligne(...nombres: number[]): Point2[] {
  return Array.from({ length: nombres.length / 2 }, (_, i) => [nombres[2 * i], nombres[2 * i + 1]])
}

export class Cour {
  readonly maison: MapItem

  /** Builds the house, on levelled ground. */
  constructor(
    readonly lieu: Chantier,
    champs: Champs,
  ) {
    const maison = lieu.pose('building', { w: 8, d: 7, ...champs })
    const niveau = lieu.hauteur(maison.x, maison.y)
    lieu.relief((x, y, h) => {
      const [u, v] = toBuildingLocal(maison, x, y)
      const dehors = Math.max(Math.abs(u) - maison.w! / 2, Math.abs(v) - maison.d! / 2)
      return lerp(niveau, h, smoothstep(2, 2 + TALUS, dehors))
    })
    this.maison = maison
  }

  en(u: number, v: number): { x: number; y: number } {
    const [x, y] = fromBuildingLocal(this.maison, u, v)
    return { x, y }
  }

  /** A fence round the plot, open towards the street, and the path that feet have worn from there to the porch. */
  enclore(cloture: Cloture, demi = 8, fond = 12, devant = 9): this {
    const tour = ligne(
      -PORTILLON,
      devant,
      -demi,
      devant,
      -demi,
      -fond,
      demi,
      -fond,
      demi,
      devant,
      PORTILLON,
      devant,
    )
    this.lieu.pose('fence', { ...CLOTURES[cloture], pts: this.trace(tour) })
    const pts = this.trace(ligne(0, this.maison.d! / 2 + 2, 0, devant + 2.5))
    this.lieu.pose('path', { kind: 'sentier', width: 1.8, pts })
    if (this.maison.condition !== 'abandonné')
      this.lieu.sol(
        'terre',
        dans(this.trace(ligne(1 - demi, 0, demi - 1, 0, demi - 1, devant, 1 - demi, devant))),
      )
    return this
  }

  garnir(...choses: Chose[]): this {
    for (const [modele, u, v, tour = 0, scale] of choses) {
      const { x, y } = this.en(u, v)
      planter(this.lieu, [modele, x, y, mod(this.maison.rot! + 180 + tour, 360), scale])
    }
    return this
  }

  private trace(pts: Point2[]): Point2[] {
    return pts.map(([u, v]) => fromBuildingLocal(this.maison, u, v))
  }
}
