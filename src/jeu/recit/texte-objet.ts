// What the inventory says of a thing that was taken from a map. The tool of the English table asks the same.
import type { MapItem } from '../../world/types'

/** Its `texte`, else its description without what that says to the map's author. */
export function itemText({ texte, description = '' }: Pick<MapItem, 'texte' | 'description'>): string {
  if (texte) return texte
  return description
    .replace(/Objet requis :[^.]*\.\s*/gi, '')
    .replace(/->\s*[\w-]+/g, '')
    .trim()
}
