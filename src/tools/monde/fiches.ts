// Who the walker can be: Dada, somebody of the character library, a stranger, or the sheet in a file.
import { listCharacters, parseCharacterFile } from '../../characters/library'
import type { CharacterSpec } from '../../characters/types'
import type { CharacterChoice } from './types'

const DEFAULT_PLAYER_SHEET = './players/Dada_KZV-HRNWS3.json'

/**
 * The module system keeps what it has loaded, so the first call pays for the download and later
 * ones get the same module.
 */
export const loadCharacterModules = () => import('./gens')

export function characterChoices(): (CharacterChoice & { id: string; label: string })[] {
  return [
    { id: 'dada', label: 'Dada (défaut)' },
    ...listCharacters().map(({ spec }) => ({
      id: `lib:${spec.id}`,
      label: `${spec.name || 'Sans nom'} · ${spec.id}`,
      spec,
    })),
    { id: 'random', label: 'Aléatoire' },
  ]
}

/**
 * A ready `spec` wins over the id, and 'random' over a file. Whatever is left, an empty choice or
 * the id 'dada' included, reads the file if there is one and Dada's sheet otherwise.
 */
export async function loadWalkerSheet(choice: CharacterChoice = {}): Promise<CharacterSpec> {
  const { normalizeSpec, randomSpec } = await loadCharacterModules()
  if (choice.spec) return normalizeSpec(choice.spec)
  // The clock is the seed, so a later call draws from another one.
  if (choice.id === 'random') return randomSpec(Date.now())
  const [fiche] = await parseCharacterFile(choice.file ?? (await ficheDeDada()))
  // A file that parses to an empty list ends here.
  if (!fiche) throw new Error('aucune fiche dans ce fichier')
  return normalizeSpec(fiche)
}

async function ficheDeDada(): Promise<Response> {
  const reponse = await fetch(DEFAULT_PLAYER_SHEET)
  if (!reponse.ok) throw new Error('la fiche de Dada est introuvable')
  return reponse
}
