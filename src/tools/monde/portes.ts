// From one map to the next: where doors and buildings lead, and where one comes out on the other side.
import { DEGREES } from '../../shared/maths'
import { exteriorToInterior, interiorToExterior } from '../../world/geo'
import type { InteriorFloor, MapItem, MapWorld, Point2, WorldDoor } from '../../world/types'
import { estInterieur } from './etat'
import type { ArrivalPoint, EnterTarget, Passage } from './types'

/** What a door of an interior may say in place of its parent's id. */
const DEHORS: ReadonlySet<string> = new Set(['extérieur', 'exterieur'])
const PORTEE_PORTE = 2.2
/** Metres past the door at which one arrives. */
const PAS = { dedans: 1.1, dehors: 1.6 }
/** A building's door this near to where one leaves is that door's other side. */
const MEME_PORTE = 4
/** Metres between the edge of an interior map and its building's walls. */
const BORDURE = 2
const NORD: Point2 = [0, -1]

export function enterTarget(world: MapWorld, item?: MapItem | null): EnterTarget | null {
  if (item?.type === 'building' && item.interior) {
    const door = world.doors.find(({ building }) => building === item) ?? null
    return { to: item.interior, building: item, door, label: `Entrer dans « ${item.name || item.kind} »` }
  }
  if (item?.type !== 'door' || !item.to) return null

  const porte = world.doors.find(door => door.item === item)
  const building = porte?.building ?? null
  const cible = { building, door: porte ?? { x: item.x, z: item.y }, item }
  const nom = `« ${item.name || 'la porte'} »`
  const { parent } = world.map
  if (parent && (item.to === parent || DEHORS.has(item.to))) {
    return { ...cible, to: parent, label: `Sortir par ${nom}` }
  }
  const suite = building?.interior === item.to ? `(${building.name || building.kind})` : `→ ${item.to}`
  return { ...cible, to: item.to, label: `Entrer par ${nom} ${suite}` }
}

/** The door within reach of somebody who stands there. */
export function porteProche(world: MapWorld, x: number, z: number, floor: string | null): WorldDoor | null {
  let proche: WorldDoor | null = null
  let portee = PORTEE_PORTE
  for (const door of world.doors) {
    const distance = Math.hypot(door.x - x, door.z - z)
    if (!door.to || distance >= portee || (door.floor && floor && door.floor !== floor)) continue
    proche = door
    portee = distance
  }
  return proche
}

/** A door drawn on a building leads where the building does, even when it doesn't say so itself. */
export const cibleDePorte = (world: MapWorld, door: WorldDoor | null): EnterTarget | null => {
  const cible = door && (enterTarget(world, door.item) ?? enterTarget(world, door.building))
  return cible && { ...cible, door }
}

/** The floor nearest to the ground; the first of equals. */
export const rezDeChaussee = ({ floors }: MapWorld): InteriorFloor | undefined =>
  plusProche(floors, ({ elevation }) => Math.abs(elevation))

/** `etage` is the selected floor, for maps that say nothing better. */
export function arrivalPoint(world: MapWorld, passage: Passage | null, etage: string | null): ArrivalPoint {
  const dedans = estInterieur(world)
  const parLaPorte = passage && (dedans ? entrer(world, passage) : sortir(world, passage))
  if (parLaPorte) return parLaPorte
  if (world.spawn) {
    const { x, y, z, yaw, floor } = world.spawn
    return { x, y, z, dir: [-Math.sin(yaw), -Math.cos(yaw)], floor: floor ?? etage }
  }
  const x = world.size[0] / 2
  const z = world.size[1] * (dedans ? 0.5 : 0.85)
  return { x, y: dedans ? 0 : world.heightAt(x, z), z, dir: NORD, floor: etage }
}

function entrer(world: MapWorld, { from, building, door }: Passage): ArrivalPoint | null {
  const { map, size } = world
  const maison = building ?? from.items.find(({ id }) => id === map.building)
  if (!maison) return null
  const repere: Point2 = door
    ? exteriorToInterior(maison, ...surLaCarte(door))
    : [(maison.w ?? 0) / 2 + BORDURE, (maison.d ?? 0) + BORDURE]
  const { id: floor, elevation } = rezDeChaussee(world)!
  const portes = map.items.filter(item => item.type === 'door' && (!item.floor || item.floor === floor))
  const porte = plusProche(portes, ({ x, y }) => Math.hypot(x - repere[0], y - repere[1]))

  const [x, z] = porte ? [porte.x, porte.y] : repere
  const auCentre: Point2 = [size[0] / 2 - x, size[1] / 2 - z]
  const angle = (porte?.rot ?? 0) * DEGREES
  const [dx, dz] = porte ? [-Math.sin(angle), Math.cos(angle)] : auCentre
  const sens = dx * auCentre[0] + dz * auCentre[1] < 0 ? -1 : 1
  const dir = unitaire(dx * sens, dz * sens)
  return { x: x + dir[0] * PAS.dedans, y: elevation, z: z + dir[1] * PAS.dedans, dir, floor }
}

function sortir(world: MapWorld, { from, door }: Passage): ArrivalPoint | null {
  if (!estInterieur(from)) return null
  const maison = world.map.items.find(
    ({ type, id, interior }) => type === 'building' && (interior === from.id || id === from.building),
  )
  if (!maison) return null
  const [u, v] = door
    ? interiorToExterior(maison, ...surLaCarte(door))
    : [maison.x, maison.y + (maison.d ?? 0) / 2]
  const distance = ({ x, z }: WorldDoor) => Math.hypot(x - u, z - v)
  const portes = world.doors.filter(porte => porte.building === maison && distance(porte) < MEME_PORTE)
  const porte = plusProche(portes, distance)

  const dir = porte?.out ?? unitaire(u - maison.x, v - maison.y)
  const { x, z } = porte ?? { x: u + dir[0] * PAS.dehors, z: v + dir[1] * PAS.dehors }
  return { x, y: world.heightAt(x, z), z, dir, floor: null }
}

const surLaCarte = (door: NonNullable<Passage['door']>): Point2 => [door.x, 'z' in door ? door.z : door.y]

function unitaire(x: number, z: number): Point2 {
  const longueur = Math.hypot(x, z)
  return longueur ? [x / longueur, z / longueur] : NORD
}

function plusProche<T>(choses: readonly T[], distance: (chose: T) => number): T | undefined {
  return choses.toSorted((a, b) => distance(a) - distance(b))[0]
}
