// What goes to the trash with a map: its events, and the interiors that no other map leads into. The server moves
// them, and the map manager names them before.
import type { MapListEntry } from './types'

export function suiteDe(id: string, liste: readonly MapListEntry[]): MapListEntry[] {
  const moments = liste.filter(e => e.base === id)
  const dedans = liste.find(e => e.id === id)?.interiors ?? []
  let interieurs = liste.filter(e => dedans.includes(e.id))
  // One that stays keeps those that it leads into itself.
  for (let avant = -1; avant !== interieurs.length; ) {
    avant = interieurs.length
    const partent = new Set([id, ...[...moments, ...interieurs].map(e => e.id)])
    const restent = liste.filter(e => !partent.has(e.id))
    interieurs = interieurs.filter(v => !restent.some(e => e.interiors.includes(v.id)))
  }
  return [...interieurs, ...moments]
}
