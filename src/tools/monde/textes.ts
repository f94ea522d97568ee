// What the viewer says of items, of notes and of where one is. Plain texts: the page shows them as such.
import type { Vector3 } from 'three'
import { typeLabel } from '../../world/interior'
import type { MapItem, MapWorld } from '../../world/types'
import { marcheurActif } from './etat'
import type { MapNote, Mode, ViewerState } from './types'

export const NOM_DU_MODE: Record<Mode, string> = { fly: 'Vue libre', walk: 'Avec personnage' }
const ALLURES = { idle: 'attente', walk: 'marche', run: 'course' }

/**
 * What `enumerer` accepts: falsy parts vanish, so a rule can list a field without testing it
 * first.
 */
type Morceau = string | false | null | undefined

/** A part whose field the map leaves out is dropped. */
const avec = (valeur: unknown, texte: string): Morceau => valeur != null && valeur !== '' && texte

/**
 * Parts by item type, in the order shown. A type without an entry gives no parts, and
 * `itemDetails` then says the floor at most. Since `avec` drops null and empty values but not 0,
 * water at level 0 still reads « niveau 0 m ».
 */
const DETAILS = new Map<string, (o: MapItem, world: MapWorld) => Morceau[]>([
  [
    'building',
    o => [
      `${o.floors ?? 1} étage(s)`,
      avec(o.roof, `toit ${o.roof}`),
      o.condition,
      o.interior ? 'clic : entrer' : "pas d'intérieur",
    ],
  ],
  ['door', o => [avec(o.key, `🔒 clé : ${o.key}`), avec(o.to, `→ ${o.to} (clic)`)]],
  ['item', o => [`quantité ${o.qty ?? 1}`]],
  ['monster', o => [`${o.count ?? 1}`, o.behavior, `rayon ${o.radius ?? 0} m`]],
  ['npc', o => [o.role, o.behavior]],
  ['stairs', (o, world) => [`${o.dir ?? ''} vers ${nomEtage(world, o.toFloor) ?? '—'}`.trim()]],
  ['room', o => [avec(o.floorMat, `sol : ${o.floorMat}`), o.light, avec(o.height, `${o.height} m`)]],
  ['wall', o => [avec(o.thickness, `épaisseur ${o.thickness} m`)]],
  ['forest', o => [avec(o.density, `densité ${o.density} arbres / 100 m²`)]],
  ['water', o => [avec(o.level, `niveau ${o.level} m`)]],
  ['path', o => [avec(o.width, `largeur ${o.width} m`)]],
  ['fence', o => [avec(o.height, `hauteur ${o.height} m`)]],
  ['light', o => [avec(o.power, `intensité ${o.power}`)]],
])

const enumerer = (...morceaux: Morceau[]): string => morceaux.filter(Boolean).join(' · ')

/**
 * Undefined for no world, no floor or an unknown id; callers drop it or put something in its
 * place.
 */
const nomEtage = (world: MapWorld | null, etage?: string | null): string | undefined =>
  world?.floors.find(({ id }) => id === etage)?.name

export const nomDe = ({ name, kind, type }: MapItem): string => name || kind || typeLabel(type)

export function itemDetails(item: MapItem, world: MapWorld): string {
  // False on a map without floors, so nothing is said; an id that no floor bears is shown as it
  // stands.
  const etage = world.floors.length > 0 && (nomEtage(world, item.floor) ?? item.floor)
  return enumerer(...(DETAILS.get(item.type)?.(item, world) ?? []), etage)
}

export function describeNoteTarget(note: MapNote, world: MapWorld | null): string {
  const item = world?.items.get(note.target ?? '')
  // When the item is no longer in the world, the name and type kept in the note stand in; a note
  // without a name was pinned on the ground.
  const disparu = note.targetName ? `${note.targetName} (${note.targetType})` : 'sol'
  const cible = item ? `${nomDe(item)} (${typeLabel(item.type).toLowerCase()})` : disparu
  return enumerer(cible, nomEtage(world, note.floor))
}

export function ligneDeStatut(S: ViewerState, oeil: Vector3): string {
  const walker = marcheurActif(S)
  // On foot the walker's place counts, not the camera's. The map's y is the world's z, and the
  // world's y is the height: (3, 1.5, 4) reads « x 3.0 · y 4.0 · alt. 1.5 m ».
  const { x, y, z } = walker?.root.position ?? oeil
  // One decimal below 10 m/s: 8 gives « 8.0 », 12 gives « 12 ».
  const { speed } = S.fly
  return enumerer(
    NOM_DU_MODE[S.mode],
    `x ${x.toFixed(1)}`,
    `y ${z.toFixed(1)}`,
    `alt. ${y.toFixed(1)} m`,
    nomEtage(S.world, walker ? walker.floor : S.floor.sel),
    walker ? enumerer(walker.name, ALLURES[walker.gait]) : `vitesse ${speed.toFixed(speed < 10 ? 1 : 0)} m/s`,
  )
}
