// Who is who: the names that the story tests, and their sheets. Spread one into an `npc` or `monster` item.
import type { MapItem } from '../../src/world/types'
import type { Chantier } from './chantier'

export const JO = { name: 'Deputy Jo Pierce', perso: 'KZV-GJVWC1' }
export const KEVIN = { name: 'Kevin Dawson', perso: 'KZV-EPLBNV' }
export const REYES = { name: 'Special Agent Dana Reyes', perso: 'KZV-48P6NM' }
export const VOZI = { name: 'Vozi Brenner', perso: 'KZV-7VB3TW' }
export const ELI = { name: 'Eli Brenner', perso: 'KZV-3E1BRN' }
export const CRANE = { name: 'Silas Crane', perso: 'KZV-S1L4SC' }
export const PIKE = { name: 'Amos Pike', perso: 'KZV-AM05PK' }
export const MARSH = { name: 'Dr. Helen Marsh', perso: 'KZV-HM45RS' }
export const MARSH_EN_COMBINAISON = { ...MARSH, perso: 'KZV-HM45HZ' }
export const LINDQVIST = { name: 'Dr. Paul Lindqvist', perso: 'KZV-PL50GE' }
export const BRODY = { name: 'Master Sgt. Brody', perso: 'KZV-BR0DY1' }

/** Jo as she walks with Dada. */
export const JO_ARMEE = {
  ...JO,
  behavior: 'parle',
  tenue: 'garde armé',
  arme: 'pistolet',
  suit: 'oui',
  combat: 'oui',
}

/** The pages of a talk or a document. */
export function pages(...textes: string[]): string {
  return textes.join('|')
}

/** Words that come by themselves when Dada walks into a box, by default a strip across his way. */
export function dire(lieu: Chantier, name: string, boite: Partial<MapItem>, ...textes: string[]): void {
  lieu.pose('trigger', { kind: 'message', name, w: 10, d: 3, ...boite, texte: pages(...textes) })
}
