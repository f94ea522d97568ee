// The character editor's one sheet, and the person built from it. Every change of the sheet comes through here.
import { buildCharacter } from '../../characters'
import { findCharacter, sheetMark } from '../../characters/library'
import { normalizeSpec } from '../../characters/spec'
import type { Character, CharacterSpec } from '../../characters/types'
import { readStoredText } from '../../shared/storage'
import { raison } from '../client'
import { parId } from '../elements'
import { Apercu, type EditorState } from './apercu'
import { modifier, UndoHistory } from './fiche'
import { CLE_COPIE, CLE_ORIGINE, lireCopie, retenir } from './memoire'
import { showToast } from './message'
import type { Panneau } from './panneau'

/** Milliseconds of quiet before the working copy is stored. */
const DELAI_COPIE = 300

export class Editeur {
  readonly state: EditorState
  readonly apercu: Apercu
  readonly nom = parId<HTMLInputElement>('nom')
  readonly id = parId<HTMLInputElement>('identifiant')
  /** Set by the page, since the panel needs the editor first. */
  panneau!: Panneau

  /** Mark of the sheet that the edited one began as, on an earlier visit perhaps. */
  origine: string

  private historique = new UndoHistory()
  private imageAttendue = 0
  private copieAttendue = 0
  /** As this window left it. */
  private copie: string | null = null
  /** Whether no other window was open then: it could write over that. */
  private seul = true

  constructor() {
    const spec = lireCopie()
    this.origine = readStoredText(CLE_ORIGINE) ?? sheetMark(spec)
    const gardee = findCharacter(spec.id)
    // Read like the working copy, or the order of the fields alone would make the two differ.
    const savedJSON = gardee && JSON.stringify(normalizeSpec(gardee.spec))
    this.state = { spec, savedJSON, character: null, animTime: 0, crowd: false }
    this.apercu = new Apercu(parId('vue'), this.state)
    // Never let go: by these locks the windows count each other. Where cookies are blocked, there are none.
    navigator.locks?.request(CLE_COPIE, { mode: 'shared' }, () => new Promise(() => {})).catch(() => {})
  }

  get unsaved(): boolean {
    return JSON.stringify(this.state.spec) !== this.state.savedJSON
  }

  confirmDiscard(): boolean {
    return !this.unsaved || confirm('Les modifications non sauvegardées seront perdues. Continuer ?')
  }

  setSpec(fiche: unknown, { saved = false } = {}): void {
    this.state.spec = normalizeSpec(fiche)
    this.origine = sheetMark(fiche)
    this.state.savedJSON = saved ? JSON.stringify(this.state.spec) : null
    this.historique = new UndoHistory()
    this.pushUndo()
    this.refreshEditor(true)
  }

  /** `fiche`, as the edited sheet was a moment ago, is kept now. */
  noterSauvegarde(fiche: CharacterSpec): void {
    if (fiche.id !== this.state.spec.id) return
    this.state.savedJSON = JSON.stringify(fiche)
    this.origine = sheetMark(fiche)
    this.marquer()
    this.garderCopie()
  }

  /** The project's sheets have come. An untouched one follows its file; an edited one counts as unsaved beside it. */
  projetLu(): void {
    const gardee = findCharacter(this.state.spec.id)
    const savedJSON = gardee && JSON.stringify(normalizeSpec(gardee.spec))
    if (savedJSON !== this.state.savedJSON) {
      if (gardee && !this.unsaved) this.setSpec(gardee.spec, { saved: true })
      else {
        this.state.savedJSON = savedJSON
        this.marquer()
      }
    }
    this.rafraichirBibliotheque()
  }

  applyChange(path: string, valeur: unknown, commit: boolean): void {
    modifier(this.state.spec, path, valeur, commit)
    if (path === '@action' && valeur === 'hazmat') {
      showToast('Tenue hazmat : combinaison, pantalon, gants, bottes et casque (Ctrl+Z pour annuler).')
    }
    if (commit) this.pushUndo()
    this.refreshEditor()
  }

  pushUndo(): void {
    this.historique.push(this.state.spec)
    this.montrerHistorique()
  }

  /** Undo (−1) or redo (1). */
  voyager(sens: -1 | 1): void {
    const spec = this.historique.aller(sens)
    if (!spec) return
    // The stamp of the last save is no edit: with an older one, undoing back to the saved sheet would stay unsaved.
    const { updated } = this.state.spec
    this.state.spec = updated ? { ...spec, updated } : spec
    this.refreshEditor()
    this.montrerHistorique()
  }

  refreshEditor(maintenant = false): void {
    const { spec } = this.state
    this.panneau.refresh()
    if (document.activeElement !== this.nom) this.nom.value = spec.name
    if (document.activeElement !== this.id) this.id.value = spec.id
    this.marquer()
    if (maintenant) this.rebuild()
    else this.scheduleRebuild()
    clearTimeout(this.copieAttendue)
    this.copieAttendue = window.setTimeout(() => this.garderCopie(), DELAI_COPIE)
  }

  marquer(): void {
    parId('non-sauvegarde').hidden = !this.unsaved
  }

  garderCopie(): void {
    clearTimeout(this.copieAttendue)
    this.copie = JSON.stringify(this.state.spec)
    retenir(CLE_COPIE, this.copie)
    retenir(CLE_ORIGINE, this.origine)
    navigator.locks?.query().then(
      ({ held = [] }) => {
        this.seul = held.filter(({ name }) => name === CLE_COPIE).length < 2
      },
      () => {},
    )
  }

  /** Whether the next visit finds this sheet again: all windows keep theirs in one place, and the last one stands there. */
  peutPartir(): boolean {
    if (!this.unsaved) return true
    if (!this.seul) return false
    if (this.copie !== null && readStoredText(CLE_COPIE) !== this.copie) return false
    this.garderCopie()
    return readStoredText(CLE_COPIE) === this.copie
  }

  /** Draws the library's page again, if it is the one shown. */
  rafraichirBibliotheque(): void {
    if (this.panneau.onglet() === 'library') this.panneau.showTab('library')
  }

  scheduleRebuild(): void {
    this.imageAttendue ||= requestAnimationFrame(() => this.rebuild())
  }

  rebuild(): void {
    cancelAnimationFrame(this.imageAttendue)
    this.imageAttendue = 0
    const debut = performance.now()
    let personne: Character
    try {
      personne = buildCharacter(this.state.spec, this.apercu.optionsDeFabrication())
    } catch (erreur) {
      console.error('Génération du personnage', erreur)
      showToast(`Erreur de génération : ${raison(erreur)}`, true)
      return
    }
    this.apercu.montrer(personne)
    const numero = document.querySelector<HTMLInputElement>('input[data-path="outfit.top.number"]')
    if (numero) numero.placeholder = personne.badge ? `auto (${personne.badge})` : 'auto'
    const { triangles, vertices, bones, texture } = personne.stats
    const duree = (performance.now() - debut).toFixed(0)
    parId('mesures').textContent =
      `${triangles} triangles · ${vertices} sommets · ${bones} os\n` +
      `texture ${texture} px · taille ${personne.spec.body.height} cm · généré en ${duree} ms`
  }

  private montrerHistorique(): void {
    parId<HTMLButtonElement>('annuler').disabled = !this.historique.peutAnnuler
    parId<HTMLButtonElement>('retablir').disabled = !this.historique.peutRetablir
  }
}
