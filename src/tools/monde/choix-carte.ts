// The list of the project's maps, from which one is opened.
import { AVEC_PROJET, lire } from '../client'
import { bouton, type Enfant, el, parId, remplir } from '../elements'
import type { MapListEntry } from '../serveur/types'

/**
 * Fills the `picker` box twice over: first a loading line, then one button per map, or a sentence
 * in their place when the list can't be had or is empty. A click on a map passes its id to the
 * caller's `ouvrir` and leaves the box as it is, so closing it falls to that callback.
 */
const ICONES = new Map([
  ['interieur', '🏠'],
  ['evenement', '⚡'],
  ['abimee', '⚠'],
])

export async function openMapPicker(ouvrir: (id: string) => unknown, fermable: boolean): Promise<void> {
  const boite = parId('picker')
  const montrer = (...contenu: Enfant[]) => {
    const fermer = fermable && bouton('×', closeMapPicker, { title: 'Fermer' })
    remplir(boite, el('div', 'tete', el('h2', '', 'Cartes du monde'), fermer), ...contenu)
  }
  montrer(el('p', 'aide', 'Chargement…'))
  boite.hidden = false

  // Closing the box during this wait holds: what arrives is filled in, but `hidden` isn't touched
  // again.
  const cartes = await listerCartes()
  if (!cartes) {
    return montrer(
      el('p', '', 'Serveur de cartes absent : le lancer avec ', el('code', '', 'npm run dev'), '.'),
    )
  }
  montrer(
    el('p', 'aide', 'Fichiers de worlds/ (éditeur 2D : ', el('a', { href: 'carte.html' }, 'carte.html'), ')'),
    cartes.length
      ? el('div', 'cartes', ...cartes.map(carte => ligne(carte, ouvrir)))
      : el('p', '', "Aucune carte : en créer une dans l'éditeur 2D."),
  )
}

export function closeMapPicker(): void {
  parId('picker').hidden = true
}

/** The host of a built game gives maps by their id, but no list of them: it isn't asked. */
async function listerCartes(): Promise<MapListEntry[] | null> {
  // Without a project this is `false`, and after a failed read `null`; both end as `null`, which
  // the caller keeps apart from an empty list.
  const cartes = AVEC_PROJET && (await lire<MapListEntry[]>('cartes').catch(() => null))
  return Array.isArray(cartes) ? cartes : null
}

function ligne(
  { id, kind, name, updated, defaut }: MapListEntry,
  ouvrir: (id: string) => unknown,
): HTMLElement {
  return el(
    'button',
    { type: 'button', onclick: () => void ouvrir(id) },
    el('span', '', ICONES.get(kind) ?? '🗺️'),
    el('b', '', name || id),
    el('span', 'aide', defaut ?? `${id} · ${new Date(updated).toLocaleDateString('fr-CA')}`),
  )
}
