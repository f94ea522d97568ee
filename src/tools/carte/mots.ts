// The editor's words: counts in French, and the ids that it makes of names.
import { ITEM_TYPES } from '../../world/map-model'
import type { ItemTypeInfo } from '../../world/types'

/** Only the first word takes the plural. */
export function countWord(n: number, mots: string): string {
  return `${n} ${n > 1 ? mots.replace(/^\S+/, mot => (/[sxz]$/.test(mot) ? mot : `${mot}s`)) : mots}`
}

export const typeDe = (type: string): ItemTypeInfo | undefined =>
  Object.hasOwn(ITEM_TYPES, type) ? ITEM_TYPES[type] : undefined

export const libelleDe = (type: string): string => typeDe(type)?.label ?? type

const ICONES = new Map([
  ['interieur', '🏠'],
  ['abimee', '⚠'],
])

export const icone = (kind: string): string => ICONES.get(kind) ?? '🗺️'

/** In the order in which the keys first occur. */
export function grouper<T>(choses: readonly T[], cleDe: (chose: T) => string): [string, T[]][] {
  const groupes = new Map<string, T[]>()
  for (const chose of choses) {
    const cle = cleDe(chose)
    if (!groupes.get(cle)?.push(chose)) groupes.set(cle, [chose])
  }
  return [...groupes]
}

/** Letters that an id may have, and that it takes of a name at most: an event's id holds its map's. */
const PLUS_LONG_ID = 80
const TIGE = 40

const sansAccents = (texte: string): string => texte.normalize('NFD').replace(/[\u0300-\u036f]/g, '')

export function slugify(nom: string): string {
  return (
    sansAccents(nom)
      .replace(/[^\w-]+/g, '-')
      .replace(/^-+|-+$/g, '')
      .toLowerCase() || 'carte'
  )
}

/** `tire` is the id that the new map drew: it lends its six random characters. */
export function idDeCarte(nom: string, tire: string): string {
  const tige = sansAccents(nom).toLowerCase().replace(/\W+/g, '-').replace(/^-|-$/g, '')
  return `${tige.slice(0, TIGE) || tire}-${tire.slice(-6)}`
}

export function idDEvenement(base: string, nom: string, estPris: (id: string) => boolean): string {
  const tige = slugify(nom)
  const place = Math.max(1, Math.min(TIGE, PLUS_LONG_ID - base.length - 2))
  let id = `${base}--${tige.slice(0, place)}`
  for (let n = 2; estPris(id); n++) id = `${base}--${tige.slice(0, Math.max(1, place - 4))}-${n}`
  return id
}

export const idDeCopie = (id: string): string =>
  `${id.replace(/-copie-\w+$/, '').slice(0, PLUS_LONG_ID - '-copie-abcd'.length)}-copie-${marqueDuMoment()}`

export const marqueDuMoment = (): string => Date.now().toString(36).slice(-4)
