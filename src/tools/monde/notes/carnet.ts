// The file of a map's review notes. Others write it too (the assistant, another viewer), so every change is made
// to what the file holds at that moment.
import { hashStr } from '../../../shared/random'
import type { Triple } from '../../../world/types'
import { chemin, envoyer, estRefus, lireTexte } from '../../client'
import type { MapNote, NoteDraft } from '../types'

export const NOTE_STATUSES = ['à faire', 'fait', 'abandonné'] as const
export const [A_FAIRE, FAIT, ABANDONNE] = NOTE_STATUSES

const NOTE_COLORS = new Map<string, string>([
  [A_FAIRE, '#ff5533'],
  [FAIT, '#4ab060'],
  [ABANDONNE, '#7a7a82'],
])

/** How often a change is tried while others keep writing. */
const ESSAIS = 10

/** A text of JSON holds no line break, so this finds arrays only. */
const LISTE_DE_NOMBRES = /\[\n[-+\d.e,\s]+\]/g

export const couleurDe = (status: string): string => NOTE_COLORS.get(status) ?? NOTE_COLORS.get(A_FAIRE)!

/** Fails unless the file is a list, or isn't there yet. */
export const lireNotes = async (mapId: string): Promise<MapNote[]> => notesDe(await lireFichier(mapId))

/** Answers the list as it was written. `change` runs again when somebody else has written meanwhile. */
export async function changerNotes(mapId: string, change: (notes: MapNote[]) => void): Promise<MapNote[]> {
  for (let essai = 1; ; essai++) {
    const texte = await lireFichier(mapId)
    const notes = notesDe(texte)
    change(notes)
    try {
      await envoyer('PUT', `${chemin('notes', mapId)}?lu=${hashStr(texte)}`, formatNotesJson(notes))
      return notes
    } catch (erreur) {
      if (!estRefus(erreur, 412) || essai === ESSAIS) throw erreur
    }
  }
}

const lireFichier = (mapId: string): Promise<string> =>
  lireTexte(chemin('notes', mapId)).catch(erreur => {
    if (estRefus(erreur, 404)) return '[]'
    throw erreur
  })

function notesDe(texte: string): MapNote[] {
  const notes: unknown = JSON.parse(texte)
  if (!Array.isArray(notes)) throw new Error("le fichier des notes n'est pas une liste")
  return notes
}

export function formatNotesJson(notes: readonly MapNote[]): string {
  return JSON.stringify(notes, null, 2).replace(LISTE_DE_NOMBRES, liste => liste.replace(/\s/g, ''))
}

export function nouvelleNote(draft: NoteDraft, text: string): MapNote {
  const { pos, normal, target, camera, targetType, targetName, floor } = draft
  const maintenant = new Date()
  const hasard = Math.random().toString(36).slice(2, 6).padEnd(4, '0')
  return {
    id: `n-${hasard}${maintenant.getTime().toString(36).slice(-2)}`,
    pos: arrondi(pos, 100),
    normal: arrondi(normal, 1000),
    text,
    status: A_FAIRE,
    created: maintenant.toISOString(),
    target,
    camera: { pos: arrondi(camera.pos, 100), dir: arrondi(camera.dir, 1000) },
    ...(targetType && { targetType, targetName }),
    ...(floor && { floor }),
  }
}

const RETOUCHES = ['text', 'status'] as const

/** Whether `voulue` and `actuelle` both differ from the note that they come from, in the same thing. */
export const changesDesDeux = (vue: MapNote, voulue: MapNote, actuelle: MapNote): boolean =>
  RETOUCHES.some(
    champ =>
      voulue[champ] !== vue[champ] && actuelle[champ] !== vue[champ] && actuelle[champ] !== voulue[champ],
  )

/** What this author has changed; the rest as others have left it. */
export const fusionner = (vue: MapNote, voulue: MapNote, actuelle: MapNote): Partial<MapNote> =>
  Object.fromEntries(
    RETOUCHES.map(champ => [champ, (voulue[champ] === vue[champ] ? actuelle : voulue)[champ]]),
  )

/** The file is also written by hand: a note may have lost its place, or its view. */
export const estPoint = (point: unknown): point is Triple =>
  Array.isArray(point) && point.length === 3 && point.every(Number.isFinite)

const arrondi = (point: Triple, parts: number) => point.map(n => Math.round(n * parts) / parts) as Triple
