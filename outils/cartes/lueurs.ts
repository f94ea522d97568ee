// Light out of doors. Lanterns and pieces of the meteorite glow, but light nothing: on a night's map they are given it.
import type { Chantier } from './chantier'

export interface Lueur {
  color: string
  power: number
}

export const LANTERNE: Lueur = { color: '#ffb868', power: 2.4 }
export const BRAISE: Lueur = { color: '#ff5a28', power: 2.8 }
/** The only kind of light that shows no bulb of its own. */
export const SANS_SOURCE = 'lune par la fenêtre'
/** Metres within which one light does for two things: only so many burn at a time. */
const PARTAGE = 5

export function luire(lieu: Chantier, { x, y }: { x: number; y: number }, lueur: Lueur): void {
  lieu.pose('light', { kind: SANS_SOURCE, x, y, ...lueur })
}

/** Every prop of that kind that stands on the map by now. */
export function allumer(lieu: Chantier, kind: string, lueur: Lueur): void {
  const { items } = lieu.map
  for (const chose of items.filter(o => o.type === 'prop' && o.kind === kind)) {
    const servi = items.some(o => o.type === 'light' && Math.hypot(o.x - chose.x, o.y - chose.y) < PARTAGE)
    if (!servi) luire(lieu, chose, lueur)
  }
}
