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

/** The others whom the story names, and what their trade makes them wear. `Chantier.pose` gives them their sheets. */
export const FICHES: ReadonlyMap<string | undefined, string> = new Map([
  ['Lionel', 'KZV-L10NRY'],
  // Elk Hollow
  ['Lee Moss', 'KZV-M0SSL3'],
  ['Marion Pell', 'KZV-P3LLMA'],
  ['Leslie Holloway', 'KZV-H0LL0W'],
  ['Jessie Coyle', 'KZV-C0YL3J'],
  ['Claude Gagnon', 'KZV-GAGN0N'],
  ['Robin Libby', 'KZV-L1BBYR'],
  ['Pat Tibbetts', 'KZV-T1BB3T'],
  ['Sam Dunning', 'KZV-SM0DNG'],
  ['Mary Ann Cole', 'KZV-MACOL3'],
  ['Ezra', 'KZV-3ZRA00'],
  ['Obadiah', 'KZV-0BAD1A'],
  ['Le scieur', 'KZV-SC1EUR'],
  ['Le meunier', 'KZV-MEUN1R'],
  ['Le sonneur', 'KZV-S0NNRS'],
  ['Le palefrenier', 'KZV-PALFRN'],
  // the manor
  ['Mme Thibodeau', 'KZV-TH1B0D'],
  ['Frère Daniel', 'KZV-DN1RYS'],
  ['Edmund Ashford', 'KZV-ASHF0R'],
  ['Agnes', 'KZV-AGN3S0'],
  ['Le portier', 'KZV-P0RT1R'],
  ['Le jardinier', 'KZV-JARD1N'],
  ['Le cuisinier', 'KZV-CU1S1N'],
  ['Le maître d’hôtel', 'KZV-MTRH0T'],
  ['The Footmen', 'KZV-VALETP'],
  ['Le sacristain', 'KZV-SACR1S'],
  ['La veilleuse de nuit', 'KZV-VE1LLS'],
])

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

/** `montre`, what a text speaks of: a place, metres above its ground, and metres across for what is small or wide. */
export function montrer({ x, y }: { x: number; y: number }, haut = 0.4, large?: number): string {
  return [x, y, haut, large ?? []]
    .flat()
    .map(n => Number(n.toFixed(2)))
    .join(',')
}

/** Words that come by themselves when Dada walks into a box, by default a strip across his way. */
export function dire(lieu: Chantier, name: string, boite: Partial<MapItem>, ...textes: string[]): void {
  lieu.pose('trigger', { kind: 'message', name, w: 10, d: 3, ...boite, texte: pages(...textes) })
}
