// What a vehicle offers, to spread into a trigger: the boxes are told from its doors, or one looks for them all round it.
import { fromBuildingLocal } from '../../src/world/geo'
import type { MapItem } from '../../src/world/types'
import type { Chantier } from './chantier'

/** Metres from a vehicle's middle to its sides, and to the edge of the driver's door where that stands open. */
const FLANC = 1
const OUVERTE = new Map([
  ['jeep', 1.8],
  ['voiture', 2.2],
])
const COFFRE = 1.9
/** What a door takes along the side. */
const PORTIERE = 1.4

/** The one of its kind that stands on the map already. */
export function gare({ map }: Chantier, kind: string, variant: number): MapItem {
  const trouves = map.items.filter(item => item.kind === kind && item.variant === variant)
  if (trouves.length !== 1) throw new Error(`${map.id} : ${trouves.length} × ${kind}:${variant}`)
  return trouves[0]
}

/** Its radio, through either door. */
export const radioDe = (vehicule: MapItem) => ({ kind: 'sauvegarde', ...boite(vehicule, FLANC) })

/** Its wheel, at the driver's door. Whoever can leave is offered that there, and the radio at the other. */
export const volantDe = (vehicule: MapItem) => ({
  kind: 'changement de carte',
  ...boite(vehicule, -FLANC / 2),
})

/** What lies behind its back seat: one reaches in from the rear. */
export function coffreDe(vehicule: MapItem): Partial<MapItem> {
  const [x, y] = fromBuildingLocal(vehicule, 0, COFFRE)
  return { x, y }
}

/** From the driver's door on its left across to `droite`. */
function boite(vehicule: MapItem, droite: number): Partial<MapItem> {
  const { kind, variant = 0, rot } = vehicule
  const fermee = kind === 'jeep' && variant % 2 === 1
  const gauche = fermee ? FLANC : OUVERTE.get(kind!)!
  const [x, y] = fromBuildingLocal(vehicule, (droite - gauche) / 2, 0)
  return { x, y, rot, w: gauche + droite, d: PORTIERE }
}
