// What a furnished house must not have, told from the footprints of its real models. For the tests of interiors.
import { Box3 } from 'three'
import { fromBuildingLocal, polylineDistance, toBuildingLocal } from '../../src/world/geo'
import { catalogModel } from '../../src/world/models/catalog'
import type { MapItem, MapWorld, Point2 } from '../../src/world/types'

/** Free floor on either side of a door and at either end of a stair. */
const DEGAGEMENT = 1
/** Footprints are boxes round things that aren't: they may lap by this much. */
const JEU = 0.1
const PAS = 0.1

interface Emprise {
  o: MapItem
  w: number
  d: number
}

/** One line for each piece of furniture that stands in a wall, in another, or in the way. */
export function encombrements({ map, furn: tous }: MapWorld): string[] {
  // a sketch stands in at a size of its own, even for a rug
  const furn = tous.filter(({ o }) => catalogModel(o))
  return furn.flatMap((meuble, i) => {
    const points = pointsDe(meuble)
    const touche = ({ o, w, d }: Emprise) => points.some(([x, y]) => dans(o, w, d, x, y))
    const ici = map.items.filter(({ floor, toFloor }) => floor === meuble.floor || toFloor === meuble.floor)
    const murs = ici.filter(
      ({ type, pts, thickness = 0 }) =>
        type === 'wall' && points.some(([x, y]) => polylineDistance(pts!, x, y) < thickness / 2),
    )
    const voisins = furn.slice(0, i).filter(({ floor }) => floor === meuble.floor)
    const genes = [...voisins, ...ici.flatMap(o => passage(o, meuble.floor))].filter(touche)
    return [...murs, ...genes.map(({ o }) => o)].map(o => `${nom(meuble.o)} dans ${nom(o)}`)
  })
}

/** One line for each thing set on furniture that hangs over its edge. */
export function debords(world: MapWorld): string[] {
  const boite = new Box3()
  return [...world.placed.values()].flatMap(modeles =>
    [...modeles].flatMap(([modele, places]) => {
      if (!modele.userData.info?.stack) return []
      return places.flatMap(({ m, id }) => {
        const pose = world.items.get(id!)!
        const dessous = world.furn.find(
          ({ o, floor, w, d }) => floor === pose.floor && dans(o, w, d, pose.x, pose.y),
        )
        const { min, max } = boite.setFromObject(modele).applyMatrix4(m)
        const coins: Point2[] = [
          [min.x, min.z],
          [max.x, min.z],
          [max.x, max.z],
          [min.x, max.z],
        ]
        if (!dessous || coins.every(([x, y]) => dans(dessous.o, dessous.w + JEU, dessous.d + JEU, x, y)))
          return []
        return [`${nom(pose)} sur ${nom(dessous.o)}`]
      })
    }),
  )
}

function dans(o: MapItem, w: number, d: number, x: number, y: number): boolean {
  const [u, v] = toBuildingLocal(o, x, y)
  return Math.abs(u) < w / 2 && Math.abs(v) < d / 2
}

function passage(o: MapItem, etage: string): Emprise[] {
  if (o.type === 'door') return [{ o, w: o.width ?? 0.9, d: 2 * DEGAGEMENT }]
  if (o.type !== 'stairs') return []
  const [x, y] = fromBuildingLocal(o, 0, (o.floor === etage ? DEGAGEMENT : -DEGAGEMENT) / 2)
  return [{ o: { ...o, x, y }, w: o.w!, d: o.d! + DEGAGEMENT }]
}

function pointsDe({ o, w, d }: Emprise): Point2[] {
  const jalons = (cote: number) => {
    const moitie = Math.max(0.01, cote / 2 - JEU)
    const n = Math.ceil((2 * moitie) / PAS)
    return Array.from({ length: n + 1 }, (_, k) => moitie * ((2 * k) / n - 1))
  }
  return jalons(w).flatMap(u => jalons(d).map(v => fromBuildingLocal(o, u, v)))
}

function nom({ type, kind, floor, x, y }: MapItem): string {
  return type === 'wall' ? 'un mur' : `${kind} (${floor} ${x}, ${y})`
}
