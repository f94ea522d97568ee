// The character editor's top bar and shortcuts: who the person is, new ones, saving, importing, exporting.
import {
  changedInProject,
  downloadFile,
  findCharacter,
  importCharacters,
  parseCharacterFile,
  safeFileName,
  saveCharacter,
  sheetMark,
  writeProjectCharacter,
} from '../../characters/library'
import { randomSpec } from '../../characters/random-spec'
import { createDefaultSpec, newId, normalizeSpec } from '../../characters/spec'
import type { Character, CharacterSpec, Sex } from '../../characters/types'
import { raison } from '../client'
import { parId } from '../elements'
import type { Editeur } from './editeur'
import { reinitialisee } from './fiche'
import { NON_STOCKE, showToast } from './message'
import { exportCharacterGlb, exporterAtlas } from './modele'

const ID_VALIDE = /^[A-Z0-9_-]{3,24}$/

/** By the id of their buttons. */
const COMMANDES: Record<string, (editeur: Editeur) => unknown> = {
  'nouvel-id': nouvelId,
  homme: editeur => nouveau(editeur, 'male'),
  femme: editeur => nouveau(editeur, 'female'),
  aleatoire,
  reinitialiser: resetAll,
  annuler: editeur => editeur.voyager(-1),
  retablir: editeur => editeur.voyager(1),
  sauvegarder: saveCharacterSheet,
  'glb-anime': editeur => exportGlbDownload(editeur, true),
  'glb-fixe': editeur => exportGlbDownload(editeur, false),
  fiche: editeur => downloadFile(nomDeFichier(editeur, '.json'), JSON.stringify(editeur.state.spec, null, 2)),
  texture: editeur =>
    exporter(editeur, async personne =>
      downloadFile(nomDeFichier(editeur, '_texture.png'), await exporterAtlas(personne)),
    ),
  importer: () => parId('fichier').click(),
}

export function brancherCommandes(editeur: Editeur): void {
  for (const [id, commande] of Object.entries(COMMANDES)) {
    parId(id).onclick = () => {
      closeMenus()
      commande(editeur)
    }
  }
  const choisir = parId<HTMLInputElement>('fichier')
  choisir.onchange = () => {
    const fichier = choisir.files?.[0]
    choisir.value = ''
    if (fichier) void importCharacterFile(editeur, fichier)
  }
  document.addEventListener('click', ({ target }) => closeMenus(target as Node))
  document.addEventListener('keydown', touche => raccourci(editeur, touche))
  brancherIdentite(editeur)
}

function closeMenus(saufAutourDe: Node | null = null): void {
  for (const menu of document.querySelectorAll<HTMLDetailsElement>('details.menu')) {
    if (!menu.contains(saufAutourDe)) menu.open = false
  }
}

function raccourci(editeur: Editeur, touche: KeyboardEvent): void {
  if (!touche.ctrlKey && !touche.metaKey) return
  const lettre = touche.key.toLowerCase()
  const dansUnTexte = document.activeElement?.matches('input[type=text]')
  if (lettre === 's') void saveCharacterSheet(editeur)
  else if (dansUnTexte || (lettre !== 'z' && lettre !== 'y')) return
  else editeur.voyager(lettre === 'y' || touche.shiftKey ? 1 : -1)
  touche.preventDefault()
}

function brancherIdentite(editeur: Editeur): void {
  const { nom, id, state } = editeur
  nom.oninput = () => {
    state.spec.name = nom.value
    editeur.marquer()
    editeur.garderCopie()
  }
  nom.onblur = () => editeur.pushUndo()
  id.oninput = () => {
    const propre = id.value.toUpperCase().replace(/[^A-Z0-9_-]/g, '')
    if (propre !== id.value) id.value = propre
    state.spec.id = propre
    editeur.marquer()
  }
  id.onblur = () => {
    editeur.pushUndo()
    editeur.garderCopie()
    editeur.scheduleRebuild()
  }
}

function nouvelId(editeur: Editeur): void {
  editeur.state.spec.id = newId()
  editeur.pushUndo()
  editeur.refreshEditor()
}

function nouveau(editeur: Editeur, sexe: Sex): void {
  if (!editeur.confirmDiscard()) return
  editeur.setSpec(createDefaultSpec(sexe))
  showToast(`Nouveau personnage (${sexe === 'male' ? 'homme' : 'femme'}) — ID ${editeur.state.spec.id}`)
}

function aleatoire(editeur: Editeur): void {
  if (!editeur.confirmDiscard()) return
  const graine = Math.floor(Math.random() * 1e9)
  editeur.setSpec(randomSpec(graine))
  showToast(`Aléatoire : ${editeur.state.spec.name} (graine ${graine})`)
}

function resetAll(editeur: Editeur): void {
  const { updated } = editeur.state.spec
  editeur.state.spec = { ...reinitialisee(editeur.state.spec), updated }
  editeur.pushUndo()
  editeur.refreshEditor()
  showToast(
    'Tous les réglages sont revenus aux valeurs par défaut (nom et ID conservés). Ctrl+Z pour annuler.',
  )
}

async function saveCharacterSheet(editeur: Editeur): Promise<void> {
  const { state } = editeur
  const { spec } = state
  spec.name = editeur.nom.value = spec.name.trim()
  if (!peutSauvegarder(editeur)) return
  spec.updated = new Date().toISOString()
  editeur.marquer()
  // The author goes on with his while the project answers.
  const fiche = structuredClone(spec)
  const message = `Sauvegardé : ${fiche.name} (${fiche.id})`
  const gardee = saveCharacter(fiche, editeur.apercu.makeThumb())
  const duProjet = findCharacter(fiche.id)?.projet
  if (gardee) {
    editeur.noterSauvegarde(fiche)
    showToast(message)
  } else if (!duProjet) showToast(`Échec de la sauvegarde (${NON_STOCKE}).`, true)
  if (duProjet && (await peutEcrire(fiche, gardee))) {
    await writeProjectCharacter(fiche).then(
      fichier => {
        if (!gardee) editeur.noterSauvegarde(fiche)
        showToast(`${message} · projet : ${fichier}`)
      },
      erreur => showToast(`Fichier du projet non écrit : ${raison(erreur)}`, true),
    )
  }
  editeur.rafraichirBibliotheque()
}

/** Asks before it replaces a colleague's newer file. `gardee`: the browser has this one. */
async function peutEcrire({ id, name }: CharacterSpec, gardee: boolean): Promise<boolean> {
  const autre = await changedInProject(id)
  if (!autre) return true
  const quand = autre.updated ? `, le ${new Date(autre.updated).toLocaleString('fr-CA')}` : ''
  const question = `Le fichier de « ${autre.name || name} » a changé dans le projet depuis que tu l'as chargé${quand}. Le remplacer par ta version ? L'autre sera gardé dans worlds/corbeille/personnages/.`
  if (confirm(question)) return true
  const ou = gardee ? 'Sauvegardé dans ce navigateur seulement' : 'Pas sauvegardé'
  showToast(`${ou} : le fichier du projet reste celui de l’autre auteur.`, !gardee)
  return false
}

function peutSauvegarder({ state: { spec }, origine, nom, id }: Editeur): boolean {
  const refuser = (champ: HTMLElement, texte: string) => {
    showToast(texte, true)
    champ.focus()
    return false
  }
  if (!spec.name) return refuser(nom, 'Donne un nom au personnage avant de sauvegarder.')
  if (!ID_VALIDE.test(spec.id))
    return refuser(id, 'ID invalide : 3 à 24 caractères (lettres, chiffres, - ou _).')
  const autre = findCharacter(spec.id)?.spec
  if (!autre) return true
  if (autre.name !== spec.name)
    return confirm(`L'ID ${spec.id} appartient déjà à « ${autre.name} ». Le remplacer par « ${spec.name} » ?`)
  // Another window has saved it since, or a colleague's file came in while this sheet was being edited.
  if ([origine, sheetMark(spec)].includes(sheetMark(autre))) return true
  return confirm(
    `Une autre version de « ${spec.name} » a été sauvegardée entre-temps. La remplacer par la tienne ?`,
  )
}

async function importCharacterFile(editeur: Editeur, fichier: File): Promise<void> {
  try {
    const fiches = await parseCharacterFile(fichier)
    if (fiches.length === 1) {
      if (!editeur.confirmDiscard()) return
      editeur.setSpec(fiches[0])
      showToast(`Importé : ${editeur.state.spec.name} (${editeur.state.spec.id}) — pense à sauvegarder`)
      return
    }
    const retenues = sansEcraser(fiches.map(normalizeSpec))
    if (importCharacters(retenues) < retenues.length) throw new Error(NON_STOCKE)
    showToast(`${retenues.length} personnages ajoutés à la bibliothèque`)
    editeur.panneau.showTab('library')
  } catch (erreur) {
    showToast(`Import impossible : ${raison(erreur)}`, true)
  }
}

/** Without those of whom the library holds another version, unless their author gives it up. */
function sansEcraser(fiches: CharacterSpec[]): CharacterSpec[] {
  const nouvelles = fiches.filter(fiche => {
    const gardee = findCharacter(fiche.id)
    return !gardee || JSON.stringify(normalizeSpec(gardee.spec)) === JSON.stringify(fiche)
  })
  if (nouvelles.length === fiches.length) return fiches
  const noms = fiches.filter(fiche => !nouvelles.includes(fiche)).map(({ name, id }) => name || id)
  const question = `La bibliothèque a une autre version de ${noms.join(', ')}. La remplacer par celle du fichier ? (Annuler : n'ajouter que les autres.)`
  return confirm(question) ? fiches : nouvelles
}

const nomDeFichier = ({ state: { spec } }: Editeur, fin: string) =>
  `${safeFileName(spec.name)}_${spec.id}${fin}`

function exportGlbDownload(editeur: Editeur, animations: boolean): Promise<void> {
  return exporter(editeur, async personne => {
    const nom = nomDeFichier(editeur, '.glb')
    const modele = await exportCharacterGlb(personne, { animations })
    downloadFile(nom, modele)
    showToast(`Exporté : ${nom} (${(modele.size / 1024).toFixed(0)} Ko)`)
  })
}

async function exporter({ state }: Editeur, ecrire: (personne: Character) => Promise<void>): Promise<void> {
  if (!state.character) return
  try {
    // Typing a name rebuilds nobody: the sheet is newer than the person on the stage.
    await ecrire({ ...state.character, spec: state.spec })
  } catch (erreur) {
    console.error('Export du personnage', erreur)
    showToast(`Export impossible : ${raison(erreur)}`, true)
  }
}
