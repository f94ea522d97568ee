// The way that a walker takes over a plan: across the open, clear of walls, and round what would hurt him.
import { pointInPolygon } from '../../src/shared/maths'
import type { MapItem } from '../../src/world/types'
import { deType } from '../recit/cartes'
import type { Lieu, Plan, Region } from '../recit/plan'
import { type Etat, laissePasser } from '../recit/solveur'
import type { Point } from './types'

/** What a metre counts for: along an obstacle, where Dada's body doesn't quite fit, in burning mist. */
const COUTS = { bord: 1.6, etroit: 8, brume: 25, accroc: 15 }
/** Metres round a place that must be free to pass at ease, and at all; round a snag that he avoids from then on. */
const RAYONS = { aise: 0.6, corps: 0.36, accroc: 0.9 }

export const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.z - b.z)

export class Itineraire {
  private readonly couts = new Map<Lieu, number>()
  private readonly dangers: MapItem[]

  constructor(readonly plan: Plan) {
    this.dangers = deType(plan.map, 'zone').filter(({ kind, pts }) => kind === 'danger' && pts)
  }

  /** The place on which somebody stands, or the nearest. */
  sous(ou: Point, etat: Etat): Lieu | undefined {
    const { plan } = this
    const sien = (lieu: Lieu) =>
      (plan.world.floors.length < 2 || Math.abs(lieu.y - ou.y) < 1) && this.ouverte(lieu.region, etat)
    const degage = ({ x, z, etage }: Lieu) => plan.world.obstacles.cast(ou.x, ou.z, x, z, etage ?? '*') >= 1
    const proches = plan.pres(ou.x, ou.z, null, 2).filter(sien)
    return proches.find(degage) ?? proches[0] ?? plan.pres(ou.x, ou.z, null, 20).find(sien)
  }

  ouverte({ obstacles }: Region, etat: Etat): boolean {
    return obstacles.every(obstacle => laissePasser(obstacle, this.plan.map, etat))
  }

  /** He was stuck here. */
  eviter(ou: Point, etage: string | null): void {
    for (const lieu of this.plan.pres(ou.x, ou.z, etage, RAYONS.accroc))
      this.couts.set(lieu, this.cout(lieu) + COUTS.accroc)
  }

  /** To the nearest of `buts`. */
  chercher(depart: Lieu, buts: { has(lieu: Lieu): boolean }, etat: Etat): Lieu[] | null {
    const venus = new Map<Lieu, { de: Lieu | null; cout: number }>([[depart, { de: null, cout: 0 }]])
    const ouvertes = new Map<Region, boolean>()
    const passe = ({ region }: Lieu) => {
      if (!ouvertes.has(region)) ouvertes.set(region, this.ouverte(region, etat))
      return ouvertes.get(region)
    }
    // A bucket for every decimetre of cost: no step is shorter.
    const seaux: Lieu[][] = [[depart]]
    const seauDe = (cout: number) => Math.floor(cout * 10)
    for (let n = 0; n < seaux.length; n++) {
      for (const lieu of seaux[n] ?? []) {
        const { cout } = venus.get(lieu)!
        if (seauDe(cout) !== n) continue
        if (buts.has(lieu)) return remonter(lieu, venus)
        for (const voisin of autour(lieu)) {
          const total = cout + distance(lieu, voisin) * this.cout(voisin)
          if (total >= (venus.get(voisin)?.cout ?? Infinity) || !passe(voisin)) continue
          const ancien = venus.get(voisin)?.cout
          venus.set(voisin, { de: lieu, cout: total })
          if (ancien === undefined || seauDe(ancien) !== seauDe(total))
            (seaux[seauDe(total)] ??= []).push(voisin)
        }
      }
    }
    return null
  }

  private cout(lieu: Lieu): number {
    let cout = this.couts.get(lieu)
    if (cout === undefined) this.couts.set(lieu, (cout = this.mesurer(lieu)))
    return cout
  }

  private mesurer({ x, z, etage, voisins }: Lieu): number {
    const { world } = this.plan
    const gene = (rayon: number) => {
      const pousse = world.obstacles.resolve({ x, z }, rayon, etage ?? '*')
      return pousse.x !== x || pousse.z !== z
    }
    if (this.dangers.some(({ pts }) => pointInPolygon(pts!, x, z))) return COUTS.brume
    if (gene(RAYONS.aise)) return gene(RAYONS.corps) ? COUTS.etroit : COUTS.bord
    // The edge of a flight of stairs is no obstacle.
    return voisins.length < 4 ? COUTS.etroit : 1
  }
}

/** Its four neighbours, and the places across a corner that both ways round it lead to. */
function autour(lieu: Lieu): Lieu[] {
  const { voisins } = lieu
  const tous = [...voisins]
  for (let a = 0; a < voisins.length; a++)
    for (let b = a + 1; b < voisins.length; b++)
      for (const coin of voisins[a].voisins)
        if (coin !== lieu && coin.region === lieu.region && voisins[b].voisins.includes(coin)) tous.push(coin)
  return tous
}

function remonter(bout: Lieu, venus: Map<Lieu, { de: Lieu | null }>): Lieu[] {
  const chemin: Lieu[] = []
  for (let lieu: Lieu | null = bout; lieu; lieu = venus.get(lieu)!.de) chemin.push(lieu)
  return chemin.reverse()
}
