// The review notes of the open map: their pins in the scene, the form that edits one, and the list of all.
import { type Camera, Group, type Raycaster, type Scene } from 'three'
import { AVEC_PROJET, raison } from '../../client'
import { type Enfant, remplir } from '../../elements'
import { poserBoite } from '../ecran'
import type { MapNote, NoteBoardUi, NoteDraft } from '../types'
import { changerNotes, changesDesDeux, estPoint, fusionner, lireNotes, nouvelleNote } from './carnet'
import { Epingle } from './epingle'
import { formulaire, formulaireNeuf, type Gestes, panneau, passe, saisie, TOUS } from './vues'

interface Ouverte {
  draft?: NoteDraft
  /** As it was when the form opened. */
  note?: MapNote
  /** On its way to the file: a second click must not send it again. */
  envoi?: boolean
}

/** Pixels from the list to the left: the form that it opens stands beside it. */
const A_GAUCHE_DE_LA_LISTE = 344

export class NoteBoard {
  readonly group = new Group()
  readonly pins = new Map<string, Epingle>()
  mapId: string | null = null
  /** As last read or written. */
  list: MapNote[] = []
  filter = TOUS
  /** Why the notes of the open map can't be read; empty when they can. */
  panne = ''
  /** What the form holds: a new note or an old one. */
  open: Ouverte | null = null

  private readonly gestes: Gestes = {
    enregistrer: () => this.save(),
    fermer: () => this.quitter(),
    voir: () => this.open?.note && this.ui.onFly(this.open.note),
    supprimer: () => this.open?.note && this.supprimer(this.open.note),
  }

  constructor(
    scene: Scene,
    readonly ui: NoteBoardUi,
  ) {
    this.group.name = 'notes'
    scene.add(this.group)
    this.wirePopup(ui.popup)
    this.renderPanel()
  }

  get file(): string {
    return this.mapId ? `worlds/${this.mapId}.notes.json` : ''
  }

  /** Something is typed in the form that no file holds. */
  get enCours(): boolean {
    if (!this.open) return false
    const { text, status } = saisie(this.ui.popup)
    const { note } = this.open
    return (
      text !== (note?.text ?? '').trim() ||
      (note !== undefined && status !== undefined && status !== note.status)
    )
  }

  /** What is being typed stays while the same map is read again. */
  async load(mapId: string): Promise<void> {
    // Before the file is read: a form that opens meanwhile belongs to this map.
    if (mapId !== this.mapId || !this.enCours) this.close()
    this.mapId = mapId
    this.panne = ''
    // Notes are the authors': a built game holds none, and its host isn't asked for them.
    const lues = AVEC_PROJET ? await lireNotes(mapId).catch(erreur => this.sansNotes(erreur)) : []
    this.list = lues.filter(Boolean)
    this.refresh()
  }

  /** False, and said on the screen, when the file stayed as it was. */
  async mutate(change: (notes: MapNote[]) => void): Promise<boolean> {
    const { mapId } = this
    if (!mapId) return false
    try {
      const notes = await changerNotes(mapId, change)
      if (this.mapId === mapId) this.list = notes
    } catch (erreur) {
      this.ui.flash(`Note non enregistrée : ${raison(erreur)}`)
      return false
    }
    this.refresh()
    return true
  }

  /** From 1; 0 for a note that has gone. */
  number(note: MapNote): number {
    return this.list.indexOf(note) + 1 || this.list.findIndex(({ id }) => id === note.id) + 1
  }

  refresh(): void {
    for (const epingle of this.pins.values()) epingle.dispose()
    this.pins.clear()
    for (const [i, note] of this.list.entries()) {
      if (!estPoint(note.pos) || this.pins.has(note.id)) continue
      const epingle = new Epingle(note, i + 1)
      this.pins.set(note.id, epingle)
      this.group.add(epingle.obj)
    }
    this.renderPanel()
    this.ui.onChange()
  }

  update(camera: Camera): void {
    for (const epingle of this.pins.values()) {
      const { obj, note } = epingle
      obj.visible = this.ui.floorVisible(note.floor) && passe(note, this.filter)
      if (obj.visible) epingle.update(camera.position)
    }
  }

  pick(raycaster: Raycaster): MapNote | null {
    const tetes = [...this.pins.values()].filter(({ obj }) => obj.visible).map(({ head }) => head)
    const [touchee] = raycaster.intersectObjects(tetes, false)
    return this.pins.get(touchee?.object.userData.noteId)?.note ?? null
  }

  // ------------------------------------------------------------------------------------------ the form

  openNew(draft: NoteDraft, x: number, y: number): void {
    if (this.occupe()) return
    this.open = { draft }
    this.placePopup(formulaireNeuf(draft, this.file, this.gestes), x, y)
  }

  openEdit(note: MapNote, x: number, y: number): void {
    if (this.occupe()) return
    this.open = { note }
    this.placePopup(formulaire(note, this.number(note), this.ui.describe(note), this.gestes), x, y)
  }

  /** A note that is being typed gives its place to no other; the keys go back to it. */
  occupe(): boolean {
    if (!this.enCours) return false
    this.reprendre()
    this.ui.flash("Une note est en cours : l'enregistrer ou la fermer d'abord")
    return true
  }

  /** Closes the form; false when its author would rather keep what is typed in it. */
  quitter(): boolean {
    if (this.enCours && !confirm('La note en cours sera perdue. Continuer ?')) {
      this.reprendre()
      return false
    }
    this.close()
    return true
  }

  close(): void {
    this.open = null
    this.ui.popup.hidden = true
    remplir(this.ui.popup)
  }

  async save(): Promise<void> {
    if (!this.open) return
    const { draft, note } = this.open
    const { text, status } = saisie(this.ui.popup)
    if (draft) await this.ajouter(draft, text)
    else if (note) await this.modifier(note, { ...note, text, status: status ?? note.status })
  }

  renderPanel(): void {
    const { ui, file, list: notes, filter, panne } = this
    const contenu = panneau({
      file,
      notes,
      filter,
      panne,
      describe: ui.describe,
      voir: ui.onFly,
      fermer: () => (ui.panel.hidden = true),
      modifier: (note, { top }) =>
        this.openEdit(note, ui.panel.getBoundingClientRect().left - A_GAUCHE_DE_LA_LISTE, top),
      filtrer: choisi => {
        this.filter = choisi
        this.renderPanel()
      },
    })
    remplir(ui.panel, ...contenu)
  }

  private async ajouter(draft: NoteDraft, text: string): Promise<void> {
    if (!text) return this.ui.flash("Note vide : écris ce qu'il faut changer")
    const note = nouvelleNote(draft, text)
    await this.ecrire(
      notes => {
        notes.push(note)
        return note
      },
      () => `Note n° ${this.number(note)} enregistrée dans ${this.file}`,
    )
  }

  private modifier(vue: MapNote, voulue: MapNote): Promise<void> {
    const updated = new Date().toISOString()
    return this.ecrire(
      notes => {
        const note = notes.find(({ id }) => id === vue.id)
        if (note) {
          if (changesDesDeux(vue, voulue, note)) exigerAccord(note, 'La remplacer par ta version ?')
          return Object.assign(note, fusionner(vue, voulue, note), { updated })
        }
        // somebody has deleted it meanwhile: what was written here isn't lost with it
        const reprise = { ...voulue, updated }
        notes.push(reprise)
        return reprise
      },
      () => 'Note mise à jour',
    )
  }

  private supprimer(vue: MapNote): Promise<void> {
    return this.ecrire(
      notes => {
        const rang = notes.findIndex(({ id }) => id === vue.id)
        if (rang < 0) return
        const note = notes[rang]
        if (note.text !== vue.text || note.reponse !== vue.reponse) {
          exigerAccord(note, 'La supprimer quand même ?')
        }
        notes.splice(rang, 1)
      },
      () => 'Note supprimée',
    )
  }

  /** Sends the form's change, which answers the note that is left; then the form closes, unless somebody types on. */
  private async ecrire(
    change: (notes: MapNote[]) => MapNote | undefined,
    message: () => string,
  ): Promise<void> {
    const ouverte = this.open
    if (!ouverte || ouverte.envoi) return
    const envoyee = JSON.stringify(saisie(this.ui.popup))
    let note: MapNote | undefined
    ouverte.envoi = true
    const ecrite = await this.mutate(notes => {
      note = change(notes)
    })
    ouverte.envoi = false
    if (!ecrite) return
    this.ui.flash(message())
    if (this.open !== ouverte) return
    if (note && JSON.stringify(saisie(this.ui.popup)) !== envoyee) this.open = { note }
    else this.close()
  }

  private sansNotes(erreur: unknown): MapNote[] {
    this.panne = `Notes illisibles : ${raison(erreur)}`
    return []
  }

  private wirePopup(popup: HTMLElement): void {
    popup.addEventListener('keydown', touche => {
      touche.stopPropagation()
      if (touche.key === 'Escape') this.quitter()
      if (touche.key !== 'Enter' || !(touche.ctrlKey || touche.metaKey)) return
      // Or it would also press the button that was clicked last.
      touche.preventDefault()
      void this.save()
    })
  }

  private placePopup(contenu: Enfant[], x: number, y: number): void {
    const { popup } = this.ui
    remplir(popup, ...contenu)
    poserBoite(popup, x + 14, y - 20)
    this.reprendre()
  }

  private reprendre(): void {
    this.ui.popup.querySelector('textarea')!.focus()
  }
}

/** Another author has changed the note since it was opened here. */
function exigerAccord({ text, status }: MapNote, question: string): void {
  const ailleurs = `Cette note a été modifiée ailleurs entre-temps : « ${text} » (${status}).`
  if (!confirm(`${ailleurs} ${question}`)) throw new Error("celle de l'autre auteur reste")
}
