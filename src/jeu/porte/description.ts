// Which door the next page will show, told from the map's door and from its names; and the note that carries it
// across the page load.
import { clamp } from '../../shared/maths'
import type { MapDocument, WorldDoor } from '../../world/types'
import type { DoorDescription } from '../types'

type Sorte = DoorDescription['sorte']

/** In the session's storage; the head of the game's page reads it too. */
const CLE = 'vantorel.porte'
/**
 * A note is taken only while its age is under 20,000 ms; at exactly 20,000 it is dropped.
 */
const VALIDITE_MS = 20_000

const DOOR_COLOURS = ['#3a2418', '#2a3428', '#5a1a14', '#2a2a30']
const SIDING_COLOURS = ['#c8c2b0', '#b9b4a2', '#a8b0a0', '#c4b8a0', '#9aa4a8']
/**
 * `bois` is left out because its colour comes from `DOOR_COLOURS` by hash; the type demands a
 * colour here for every other sort.
 */
const COULEURS: Readonly<Record<Exclude<Sorte, 'bois'>, string>> = {
  manoir: '#2a1a12',
  service: '#2a1e16',
  double: '#3a2014',
  planches: '#4a3a2a',
  cave: '#3a2a1c',
  blindee: '#4a4a52',
  grille: '#1a1b1c',
  tente: '#6a6448',
}

export function describeDoor({ item, building, name, to }: WorldDoor, map: MapDocument): DoorDescription {
  const kind = item?.kind ?? 'porte'
  const dedans = map.kind === 'interieur'
  const texte = [item?.name, name, building?.name, dedans ? map.name : ''].map(mot => mot ?? '').join(' ')
  // Names are searched only when the door has no building. A building without a kind gives '',
  // which ends as a `bois` or `double` door unless the kind of door or a name decides first.
  const maison = building ? (building.kind ?? '') : maisonSupposee(`${map.id} ${texte}`, kind)
  const h = hashText31(building?.id ?? map.building ?? map.id)
  const sorte = sorteDe(kind, texte, maison)
  const mur = murDe(sorte, maison, dedans)
  const murs = {
    pierre: maison === 'manoir' ? '#8a8478' : '#6e6a62',
    papier: maison === 'manoir' ? '#4a2422' : '#5a5038',
    planches: '#5a4a38',
    toile: '#6a6448',
    clin: maison === 'auberge' ? '#b8ae96' : SIDING_COLOURS[h % SIDING_COLOURS.length],
  }
  // `||` lets an empty item name give way to the door's own name. `vers` becomes null because
  // `JSON.stringify` would drop an undefined field.
  return {
    sorte,
    couleur: sorte === 'bois' ? DOOR_COLOURS[h % DOOR_COLOURS.length] : COULEURS[sorte],
    largeur: largeurDe(sorte, item?.width),
    mur,
    murC: murs[mur],
    dedans,
    allumee: !dedans && maison === 'auberge',
    nom: item?.name || name || '',
    vers: to ?? null,
  }
}

export function storeDoorHandOff(description: DoorDescription): void {
  try {
    sessionStorage.setItem(CLE, JSON.stringify({ ...description, t: Date.now() }))
  } catch {
    // The next page then shows its usual loading screen.
  }
}

/** The door that the last page left by, once. */
export function takeDoorHandOff(): DoorDescription | null {
  try {
    const texte = sessionStorage.getItem(CLE)
    // Removed before it is parsed, so that a broken or expired note can't come back on a later
    // page.
    sessionStorage.removeItem(CLE)
    // With no note this parses to null; the age is then NaN, the comparison is false and null is
    // returned.
    const description = JSON.parse(texte ?? 'null')
    return Date.now() - description?.t < VALIDITE_MS ? description : null
  } catch {
    return null
  }
}

function maisonSupposee(texte: string, kind: string): string {
  if (/ashford|manor|manoir/i.test(texte)) return 'manoir'
  return kind === 'double porte' ? 'auberge' : 'maison'
}

/**
 * The order decides: a cellar in the manor is `cave`, since the names are tested before the
 * building, and a gate stays `grille` wherever it stands.
 */
function sorteDe(kind: string, texte: string, maison: string): Sorte {
  if (kind.includes('grille')) return 'grille'
  if (kind === 'porte blindée') return 'blindee'
  if (/\btent|tente\b/i.test(`${texte} ${maison}`)) return 'tente'
  if (/cellar|basement|crypt|cave\b/i.test(texte)) return 'cave'
  const double = kind === 'double porte'
  if (maison === 'manoir') return double || /front|main|entrée/i.test(texte) ? 'manoir' : 'service'
  if (double || maison === 'auberge') return 'double'
  return maison === 'cabane' || maison === 'grange' ? 'planches' : 'bois'
}

function murDe(sorte: Sorte, maison: string, dedans: boolean): DoorDescription['mur'] {
  if (sorte === 'tente') return 'toile'
  if (dedans) return sorte === 'cave' ? 'pierre' : 'papier'
  if (maison === 'manoir' || sorte === 'grille' || sorte === 'cave') return 'pierre'
  return sorte === 'planches' ? 'planches' : 'clin'
}

/**
 * A gate keeps its given width without bounds. The others are held to what their sort allows: a
 * `double` of 1.5 becomes 2, a `bois` of 2 becomes 1.3.
 */
function largeurDe(sorte: Sorte, width: number | undefined): number {
  if (sorte === 'grille') return width ?? 4
  if (sorte === 'manoir') return clamp(width ?? 2.6, 2.4, 3)
  if (sorte === 'double') return Math.max(2, width ?? 2.2)
  return clamp(width ?? (sorte === 'service' ? 1.1 : 0.95), 0.9, 1.3)
}

/**
 * `>>> 0` keeps the sum a whole number from 0 to 2^32 - 1, so `%` gives a valid index. "ab" gives
 * 97 * 31 + 98 = 3105: door colour 3105 % 4 = 1, siding colour 3105 % 5 = 0.
 */
function hashText31(texte: string): number {
  let h = 0
  for (const signe of texte) h = (Math.imul(h, 31) + signe.charCodeAt(0)) >>> 0
  return h
}
