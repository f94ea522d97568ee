// The review notes of the open map: their pins in the scene, the form that edits one, and the list of all.
import { type Camera, Group, type Raycaster, type Scene } from 'three'
import { AVEC_PROJET, raison } from '../../client'
import { type Enfant, remplir } from '../../elements'
import { poserBoite } from '../ecran'
import type { MapNote, NoteBoardUi, NoteDraft } from '../types'
import { changerNotes, estPoint, lireNotes, nouvelleNote } from './carnet'
import { Epingle } from './epingle'
import { formulaire, formulaireNeuf, type Gestes, panneau, passe, saisie, TOUS } from './vues'

/** Pixels between the list's edit button and the form that it opens. */
const A_GAUCHE_DE_LA_LISTE = 340

export class NoteBoard {
  readonly group = new Group()
  readonly pins = new Map<string, Epingle>()
  mapId: string | null = null
  /** As last read or written. */
  list: MapNote[] = []
  filter = TOUS
  /** What the form holds: a new note or an old one. */
  open: { draft?: NoteDraft; note?: MapNote } | null = null
  /** A change is on its way: a second click must not send it again. */
  private envoi = false

  private readonly gestes: Gestes = {
    enregistrer: () => this.save(),
    fermer: () => this.close(),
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

  /** The form stays open while the same map is read again. */
  async load(mapId: string): Promise<void> {
    const autre = mapId !== this.mapId
    this.mapId = mapId
    // Notes are the authors': a built game holds none, and its host isn't asked for them.
    const lues = AVEC_PROJET ? await lireNotes(mapId).catch(() => []) : []
    this.list = lues.filter(Boolean)
    if (autre || !this.enCours) this.close()
    this.refresh()
  }

  /** False, and said on the screen, when the file stayed as it was. */
  async mutate(change: (notes: MapNote[]) => void): Promise<boolean> {
    const { mapId } = this
    if (!mapId || this.envoi) return false
    this.envoi = true
    try {
      const notes = await changerNotes(mapId, change)
      if (this.mapId === mapId) this.list = notes
    } catch (erreur) {
      this.ui.flash(`Note non enregistrée : ${raison(erreur)}`)
      return false
    } finally {
      this.envoi = false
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
    this.open = { draft }
    this.placePopup(formulaireNeuf(draft, this.file, this.gestes), x, y)
  }

  openEdit(note: MapNote, x: number, y: number): void {
    this.open = { note }
    this.placePopup(formulaire(note, this.number(note), this.ui.describe(note), this.gestes), x, y)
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
    else if (note) await this.modifier(note, text, status ?? note.status)
  }

  renderPanel(): void {
    const { ui, file, list: notes, filter } = this
    const contenu = panneau({
      file,
      notes,
      filter,
      describe: ui.describe,
      voir: ui.onFly,
      fermer: () => (ui.panel.hidden = true),
      modifier: (note, { left, top }) => this.openEdit(note, left - A_GAUCHE_DE_LA_LISTE, top),
      filtrer: choisi => {
        this.filter = choisi
        this.renderPanel()
      },
    })
    remplir(ui.panel, ...contenu)
  }

  private async ajouter(draft: NoteDraft, text: string): Promise<void> {
    if (!text) return this.ui.flash("Note vide : écris ce qu'il faut changer")
    if (!(await this.mutate(notes => notes.push(nouvelleNote(draft, text))))) return
    this.conclure(`Note n° ${this.list.length} enregistrée dans ${this.file}`)
  }

  private async modifier(ouverte: MapNote, text: string, status: string): Promise<void> {
    const ecrite = await this.mutate(notes => {
      const change = { text, status, updated: new Date().toISOString() }
      const note = notes.find(({ id }) => id === ouverte.id)
      if (note) Object.assign(note, change)
      // somebody has deleted it meanwhile: what was written here isn't lost with it
      else notes.push({ ...ouverte, ...change })
    })
    if (ecrite) this.conclure('Note mise à jour')
  }

  private async supprimer({ id }: MapNote): Promise<void> {
    const ecrite = await this.mutate(notes => {
      const rang = notes.findIndex(note => note.id === id)
      if (rang >= 0) notes.splice(rang, 1)
    })
    if (ecrite) this.conclure('Note supprimée')
  }

  private conclure(message: string): void {
    this.close()
    this.ui.flash(message)
  }

  private wirePopup(popup: HTMLElement): void {
    popup.addEventListener('keydown', touche => {
      touche.stopPropagation()
      if (touche.key === 'Escape') this.close()
      else if (touche.key === 'Enter' && (touche.ctrlKey || touche.metaKey)) void this.save()
    })
  }

  private placePopup(contenu: Enfant[], x: number, y: number): void {
    const { popup } = this.ui
    remplir(popup, ...contenu)
    poserBoite(popup, x + 14, y - 20)
    popup.querySelector('textarea')!.focus()
  }
}
