// Whether a map item exists at this moment of the story: its floor, its chapters, the trigger that must have
// fired (`si`) and the monsters that must be finished (`apres`). A name that matches nothing is never met.
import { angleDelta, clamp, DEGREES } from '../../shared/maths'
import type { MapItem, MapWorld, Point2, WorldDoor } from '../../world/types'
import type { FactKey, Jeu } from '../types'

/** Side of a trigger's box that gives none. */
export const BOX_SIDE = 2
/** Radians off the way that he faces, or off the picture's middle, within which a thing lies before him. */
const DEVANT = { lui: 1.75, image: 0.6 }
/** Metres within which he stands on it. */
const A_SES_PIEDS = 0.5
/** Metres from a door's edge to where a hand is laid on it. */
const MONTANT = 0.3
/** Metres that a thing may lie inside the wall that it hangs on. */
const DANS_LE_MUR = 0.25

export const fait = (jeu: Jeu, id: string): FactKey => `${jeu.carte}:${id}`

/** The fact of a door that stays open in every event of its map. */
export const faitDePorte = ({ map, carte }: Jeu, id: string): FactKey =>
  `${map.evenement?.base ?? carte}:porte:${id}`

export const aEuLieu = (jeu: Jeu, trigger: MapItem): boolean => !!jeu.p.faits[fait(jeu, trigger.id)]

export const nomme = (item: MapItem, nom: string) => item.name === nom || item.id === nom

export function sonEtage(jeu: Jeu, { floor }: Pick<MapItem, 'floor'>): boolean {
  return !jeu.levels || !floor || floor === jeu.P.world.floor
}

export const here = (jeu: Jeu, item: MapItem): boolean => sonEtage(jeu, item) && dansLHistoire(jeu, item)

/** On whatever floor. */
export const dansLHistoire = (jeu: Jeu, item: MapItem): boolean =>
  apresOk(jeu, item) && siOk(jeu, item) && chapitreOk(jeu, item)

export function siOk(jeu: Jeu, { si }: Pick<MapItem, 'si'>): boolean {
  if (!si) return true
  for (const trigger of jeu.triggers) if (nomme(trigger, si)) return aEuLieu(jeu, trigger)
  return false
}

/** By the text that lists them: every item is asked in every frame. */
const _chapitres = new Map<MapItem['chapitre'], number[]>()

export function chapitreOk(jeu: Jeu, { chapitre }: Pick<MapItem, 'chapitre'>): boolean {
  if (!chapitre) return true
  if (!_chapitres.has(chapitre)) _chapitres.set(chapitre, (String(chapitre).match(/\d+/g) ?? []).map(Number))
  return _chapitres.get(chapitre)!.includes(jeu.p.chapitre)
}

export function apresOk(jeu: Jeu, { apres }: Pick<MapItem, 'apres'>): boolean {
  if (!apres) return true
  const morts = jeu.p.morts[jeu.carte]
  if (!morts) return false
  let connu = false
  for (const item of jeu.map.items) {
    if (item.type !== 'monster' || !nomme(item, apres)) continue
    if (!morts.includes(item.id)) return false
    connu = true
  }
  return connu
}

/** Where a door to another map is drawn, and not where one comes out of it. */
export const battantDe = ({ leaf, x, z }: WorldDoor): Point2 => leaf ?? [x, z]

/** Of its opening, what is nearest to Dada: seen aslant, the middle of a wide one lies behind the wall. */
export function battantPres({ P }: Jeu, door: WorldDoor): Point2 {
  const { x, z } = P.dada.root.position
  const [u, v] = battantDe(door)
  const [ox, oz] = door.out
  const bord = Math.max(0, (door.item?.width ?? 0) / 2 - MONTANT)
  const k = clamp((x - u) * oz - (z - v) * ox, -bord, bord)
  return [u + k * oz, v - k * ox]
}

/** On the ground plane. */
export function distanceADada({ P }: Jeu, x: number, z: number): number {
  const { position } = P.dada.root
  return Math.hypot(x - position.x, z - position.z)
}

/** Positive when Dada is on the side of the point to which `direction` points. */
export function cote({ P }: Jeu, { x, z }: Point, direction: Point2): number {
  const { position } = P.dada.root
  return (position.x - x) * direction[0] + (position.z - z) * direction[1]
}

/** The yaw with which Dada faces the point. */
export function capVers({ P }: Jeu, x: number, z: number): number {
  const { position } = P.dada.root
  return Math.atan2(x - position.x, z - position.z)
}

/** Neither behind his back nor behind a wall or a shut door. */
export function devantDada(jeu: Jeu, x: number, z: number): boolean {
  const { dada, state, world } = jeu.P
  if (murEntre(jeu.W, dada.root.position, { x, z }, world.floor)) return false
  const cap = capVers(jeu, x, z)
  return (
    Math.abs(angleDelta(dada.root.rotation.y, cap)) < DEVANT.lui ||
    Math.abs(angleDelta(state.camYaw, cap)) < DEVANT.image ||
    distanceADada(jeu, x, z) < A_SES_PIEDS
  )
}

interface Point {
  x: number
  z: number
}

export function murEntre(
  { obstacles }: MapWorld,
  lui: Point,
  { x, z }: Point,
  etage: string | null,
): boolean {
  const loin = Math.hypot(x - lui.x, z - lui.z)
  return obstacles.cast(lui.x, lui.z, x, z, etage ?? '*') * loin < loin - DANS_LE_MUR
}

/** Of the floor that the item stands on; outdoors, of the ground there. */
export function elevationDe(
  { W, P }: Pick<Jeu, 'W' | 'P'>,
  { x, y, floor }: Pick<MapItem, 'x' | 'y' | 'floor'>,
): number {
  if (!W.floors.length) return P.world.ground(x, y)
  return W.floors.find(({ id }) => id === floor)?.elevation ?? 0
}

export function inTriggerBox(item: MapItem, x: number, z: number, margin = 0): boolean {
  const a = (item.rot ?? 0) * DEGREES
  const dx = x - item.x
  const dz = z - item.y
  return (
    Math.abs(dx * Math.cos(a) + dz * Math.sin(a)) <= (item.w ?? BOX_SIDE) / 2 + margin &&
    Math.abs(dz * Math.cos(a) - dx * Math.sin(a)) <= (item.d ?? BOX_SIDE) / 2 + margin
  )
}
