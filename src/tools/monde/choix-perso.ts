// The toolbar's choice of who walks, and the walker's making when he is first needed.
import { raison } from '../client'
import { parId, remplirChoix } from '../elements'
import { montrerAttente, showFlash } from './ecran'
import { characterChoices, loadWalkerSheet } from './fiches'
import { Walker } from './marcheur'
import type { CharacterChoice, ViewerState } from './types'

const FICHIER = 'file'

/** All who ask while he is being built wait for the same one. */
export function ensureWalker(S: ViewerState): Promise<Walker> {
  if (S.walker?.c) return Promise.resolve(S.walker)
  if (S.walkerReady) return S.walkerReady
  montrerAttente('Chargement du personnage…')
  S.walker ??= new Walker()
  S.walkerReady = S.walker.setCharacter(choixCourant(S)).finally(() => {
    montrerAttente(null)
    S.walkerReady = null
  })
  return S.walkerReady
}

export function brancherChoixPerso(S: ViewerState): void {
  const liste = parId<HTMLSelectElement>('perso')
  const selecteur = parId<HTMLInputElement>('persoFile')
  liste.onchange = () => {
    // The keys go back to the walker.
    liste.blur()
    if (liste.value === FICHIER) selecteur.click()
    else if (!liste.value.startsWith(`${FICHIER}:`)) void choisir(S, liste.value)
  }
  selecteur.oncancel = () => fillCharacterSelect(S)
  selecteur.onchange = () => {
    const fichier = selecteur.files?.[0]
    selecteur.value = ''
    if (fichier) void porterFichier(S, fichier)
    else fillCharacterSelect(S)
  }
  fillCharacterSelect(S)
}

function fillCharacterSelect({ perso, persoFile }: ViewerState): void {
  const options = characterChoices().map(({ id, label }) => [id, label] as const)
  const choisi = options.some(([id]) => id === perso) ? perso : 'dada'
  const porte = persoFile && ([`${FICHIER}:${persoFile.name}`, persoFile.name] as const)
  options.push([FICHIER, 'Fichier…'])
  if (porte) options.push(porte)
  remplirChoix(parId('perso'), options, porte?.[0] ?? choisi)
}

function choixCourant({ perso, persoFile }: ViewerState): CharacterChoice | undefined {
  return persoFile ? { file: persoFile } : characterChoices().find(({ id }) => id === perso)
}

async function choisir(S: ViewerState, id: string): Promise<void> {
  S.perso = id
  S.persoFile = null
  fillCharacterSelect(S)
  if (!S.walker?.c) return
  try {
    const { name } = await S.walker.setCharacter(choixCourant(S))
    showFlash(`Personnage : ${name}`)
  } catch (erreur) {
    showFlash(`Fiche illisible : ${raison(erreur)}`)
  }
}

/** A file is only remembered once it has been read: a bad one would keep the walk from ever starting. */
async function porterFichier(S: ViewerState, file: File): Promise<void> {
  try {
    await (S.walker?.c ? S.walker.setCharacter({ file }) : loadWalkerSheet({ file }))
    S.persoFile = file
    showFlash(`Personnage : ${file.name}`)
  } catch (erreur) {
    showFlash(`Fiche illisible : ${raison(erreur)}`)
  }
  fillCharacterSelect(S)
}
