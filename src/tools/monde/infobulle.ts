// The tooltip that says what lies under the cursor: a note's pin, an item of the map, or its water.
import { typeLabel } from '../../world/interior'
import type { MapWorld } from '../../world/types'
import { el, parId, remplir } from '../elements'
import { poserBoite } from './ecran'
import type { NoteBoard } from './notes/tableau'
import { describeNoteTarget, itemDetails, nomDe } from './textes'
import type { ViewerState } from './types'
import type { Viseur } from './viseur'

/** There are so many of these that they only speak when somebody has named or described them. */
const QUIET_TOOLTIP_TYPES: ReadonlySet<string> = new Set([
  'wall',
  'window',
  'tree',
  'bush',
  'rock',
  'fence',
  'path',
  'light',
])

interface Bulle {
  titre: string
  genre: string
  texte?: string
  details?: string
}

export function updateTooltip(S: ViewerState, viseur: Viseur, notes: NoteBoard): void {
  const boite = parId('tip')
  // A click that hasn't moved doesn't count as a drag, so the tooltip stays until the mouse really
  // pulls.
  const occupe = S.drag?.moved || S.flight || notes.open || !parId('ask').hidden
  // The tests on state come first, so no ray is cast while something else has the reviewer's
  // attention. The result may be `false` as well as null; both hide the box.
  const bulle = S.world && !occupe && (S.mouse.over || S.locked) && sousLeCurseur(S.world, viseur, notes)
  boite.hidden = !bulle
  if (!bulle) return
  const { titre, genre, texte, details } = bulle
  remplir(
    boite,
    el('div', 'rangee', el('b', '', titre), el('span', 'etiquette', genre)),
    texte && el('p', '', texte),
    details && el('p', 'aide', details),
  )
  const [x, y] = viseur.curseur()
  poserBoite(boite, x + 16, y + 18)
}

/**
 * Notes come before the map: a pin hides whatever item lies behind it. Null means that there is
 * nothing to say.
 */
function sousLeCurseur(world: MapWorld, viseur: Viseur, notes: NoteBoard): Bulle | null {
  const [x, y] = viseur.cursorNdc()
  const note = notes.pick(viseur.viser(x, y))
  if (note) {
    const details = `clic : modifier · ${describeNoteTarget(note, world)}`
    return { titre: `Note n° ${notes.number(note)}`, genre: note.status, texte: note.text, details }
  }

  const hit = viseur.pickAt(x, y)
  // `pickAt` has to run first, since the distance of its hit is handed to `softHit`. What
  // `softHit` finds takes precedence; the object that was picked is the fallback.
  const item = viseur.itemDe(world.softHit(viseur.raycaster, hit?.distance)) ?? viseur.itemDe(hit?.id)
  // Water belongs to no item and is known by the mark on its mesh. Anything else without an item
  // gets no tooltip.
  if (!item) return hit?.object.userData.water ? { titre: 'Eau', genre: 'niveau de la carte' } : null
  const { type, name, kind, description } = item
  // A quiet item ends the search: nothing behind a plain wall is looked for.
  if (QUIET_TOOLTIP_TYPES.has(type) && !name && !description) return null
  // The kind is added for named items; one without a name shows the label of its type alone.
  const genre = typeLabel(type) + (kind && name ? ` · ${kind}` : '')
  return { titre: nomDe(item), genre, texte: description, details: itemDetails(item, world) }
}
