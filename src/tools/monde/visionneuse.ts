// The 3D map viewer: opens maps, takes the reviewer through them on foot or in the air, and runs the frame.
import { Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { trample } from '../../effects/air/trample'
import { updateCharacterWetness } from '../../effects/water/wetness'
import { scheduleShadows } from '../../engine/render/shadow-plan'
import { typeLabel } from '../../world/interior'
import { catalogStats, renderMode, setRenderMode } from '../../world/models/catalog'
import { lightPreset } from '../../world/scene/light-presets'
import { raison } from '../client'
import { parId } from '../elements'
import { closeMapPicker, openMapPicker } from './choix-carte'
import { ensureWalker } from './choix-perso'
import {
  askConfirm,
  closeAsk,
  libeller,
  montrerAttente,
  montrerPorte,
  renderHelp,
  showFlash,
  titrer,
} from './ecran'
import { renderFloorsPanel, setFloor, stepFloor } from './etages'
import { estInterieur, marcheurActif, newViewerState, saveViewSettings } from './etat'
import { Etiquettes } from './etiquettes'
import { updateTooltip } from './infobulle'
import type { Walker } from './marcheur'
import { mondeDe } from './mondes'
import { arriver, marcher, orbiter, partirEnVol, poseVers, updateFly } from './navigation'
import { A_FAIRE, estPoint } from './notes/carnet'
import { NoteBoard } from './notes/tableau'
import { Plateau } from './plateau'
import { arrivalPoint, cibleDePorte, enterTarget, porteProche, rezDeChaussee } from './portes'
import { describeNoteTarget, ligneDeStatut, NOM_DU_MODE, nomDe } from './textes'
import type { EnterTarget, MapNote, Mode, NoteDraft, Passage, ViewedWorld } from './types'
import { Viseur } from './viseur'

/** Flying speed in a map that has just opened, and the pitch at which one starts to walk. */
const DEPART = { dedans: { vitesse: 3, pitch: 0.75 }, dehors: { vitesse: 8, pitch: 0.38 } }
/** The walker is put down on what the camera looks at, when it is nearer than this. */
const PORTEE_DEPOSE = 80
/** Frames between two tooltips under a still mouse, and between two status lines. */
const CADENCE = { infobulle: 12, statut: 6 }

/**
 * Given to `trample` indoors, where nobody treads anything down.
 */
const PERSONNE: readonly Character[] = []
/**
 * These two lists are emptied and refilled by `animer` at each frame, to spare new arrays; their
 * content holds for that frame only.
 */
const _marcheurs: Character[] = []
const _mobiles: Vector3[] = []

/**
 * Ties the parts of the viewer together around one mutable state, `S`, which the plateau and the
 * sight also hold. A map comes in through `openMap`, which shows the world and then places the
 * visitor; `frameLoop` afterwards moves the walker or the free camera, animates, annotates and
 * draws. Clicks lead to a note, to a question about a door, or to a new draft. The fields are
 * initialised in order, and the later ones need the earlier: state and canvas, plateau, then sight
 * and notes.
 */
export class Visionneuse {
  readonly S = newViewerState(innerWidth, innerHeight)
  readonly canvas = parId<HTMLCanvasElement>('view')
  readonly plateau = new Plateau(this.S, this.canvas)
  readonly viseur = new Viseur(this.S, this.plateau.camera)
  readonly notes: NoteBoard = new NoteBoard(this.plateau.scene, {
    popup: parId('popup'),
    panel: parId('notes'),
    // The world is read at each call, so descriptions follow a change of map.
    describe: note => describeNoteTarget(note, this.S.world),
    onFly: note => this.flyToNote(note),
    onChange: () => {
      const { list } = this.notes
      libeller('notesBtn', `Notes (${list.filter(({ status }) => status === A_FAIRE).length}/${list.length})`)
    },
    flash: showFlash,
    // Without a world, or for a floor that it doesn't have, the note counts as visible.
    floorVisible: floor => this.S.world?.floors.find(({ id }) => id === floor)?.group.visible ?? true,
  })
  private readonly etiquettes = new Etiquettes(parId('labels'))
  /** Another floor than the walker's was asked for: it shows until he moves. */
  private coupDOeil = false

  // ---------------------------------------------------------------------------------------------- maps

  /** True when it opened, false when it failed; nothing while another map is being opened. */
  async openMap(id: string, from: Passage | null = null, keepView = false): Promise<boolean | undefined> {
    const { S } = this
    // Nothing is awaited between this test and `S.busy = true`, so two calls can't both get
    // through.
    if (S.busy) return
    // Reopening the same map leaves its notes in place; only a move to another one has to ask
    // `quitter`.
    const peutQuitter = () => id === this.notes.mapId || this.notes.quitter()
    if (!peutQuitter()) return
    S.busy = true
    montrerAttente('Construction de la carte…')
    try {
      const world = await mondeDe(S, id)
      // Another note may have been begun while the map was read and built.
      if (!peutQuitter()) return
      this.montrer(world, id)
      // `keepView` serves a reopening: camera, speed and selected floor stay as they were.
      if (!keepView) this.placeArrival(world, from)
      renderFloorsPanel(S)
      renderHelp(S)
      await this.notes.load(id)
      closeMapPicker()
      const { name, items } = world.map
      const modeles = `${catalogStats().loaded} modèle(s) du catalogue`
      // Trouble with the notes matters more than the summary, and takes its place.
      showFlash(
        this.notes.panne ||
          `${name || id} : ${items.length} éléments · bâtie en ${world.buildMs} ms · ${modeles}`,
      )
      return true
    } catch (erreur) {
      console.warn('Vue 3D : carte non ouverte', erreur)
      showFlash(`Impossible d'ouvrir la carte : ${raison(erreur)}`)
      // With no earlier map to fall back on, the view would stay empty, so the choice is offered.
      if (!S.world) void this.openMapPicker()
      return false
    } finally {
      // Runs after the second `peutQuitter` refusal and after a failure too; otherwise no map
      // could be opened any more.
      S.busy = false
      montrerAttente(null)
    }
  }

  openMapPicker(): Promise<void> {
    return openMapPicker(id => this.openMap(id), this.S.world !== null)
  }

  reloadMap(): Promise<void> {
    return this.rouvrir('Carte, notes et modèles relus')
  }

  toggleRenderMode(): Promise<void> {
    // The mode changes before the reopening, since a world is built under one render mode, which
    // its `sig` records.
    const mode = setRenderMode(renderMode() === 'final' ? 'esquisse' : 'final', true)
    libeller('rendu', `Rendu : ${mode}`, mode === 'final')
    return this.rouvrir(
      mode === 'final' ? 'Rendu final (modèles faits en code)' : 'Esquisse (formes de repère)',
    )
  }

  async go(target: EnterTarget | null): Promise<void> {
    // Taken before `openMap`, which replaces `S.map` with the map arrived in.
    const from = this.S.map
    if (!target || !from) return
    closeAsk()
    // Leaving an interior, the door is the map's item, placed by x and y; leaving the outdoors, it
    // is the built door, placed by x and z. `arrivalPoint` reads either.
    const door = estInterieur(from) ? target.item : target.door
    await this.openMap(target.to, { from, building: target.building, door })
  }

  nearestDoorTarget(): EnterTarget | null {
    const { world } = this.S
    const walker = marcheurActif(this.S)
    // Only a walker has a door at hand; in flight there is none, and doors are entered by a click.
    if (!world || !walker) return null
    const { x, z } = walker.root.position
    return cibleDePorte(world, porteProche(world, x, z, walker.floor))
  }

  private async rouvrir(message: string): Promise<void> {
    // No map loaded yet means nothing to reopen.
    const { mapId } = this.notes
    // The message must not cover that of a failure.
    if (mapId && (await this.openMap(mapId, null, true)) !== false) showFlash(this.notes.panne || message)
  }

  private montrer(world: ViewedWorld, id: string): void {
    const { S, plateau } = this
    // The former world leaves the scene first, so that two maps are never drawn together.
    S.world?.group.removeFromParent()
    S.world = world
    S.map = world.map
    S.amb = lightPreset(world.map)
    plateau.scene.add(world.group)
    // This and the fog range take no argument: they work from `S`, which must already hold the new
    // world.
    plateau.applyShadows()
    plateau.updateFogRange()
    titrer(world.map, id)
  }

  private placeArrival(world: ViewedWorld, from: Passage | null): void {
    const { S } = this
    const dedans = estInterieur(world)
    // The ground floor is only a fallback, for a map entered without a passage or whose spawn
    // names no floor. With floors at −3, 0 and 3 m, the one at 0 is taken.
    const arrivee = arrivalPoint(world, from, rezDeChaussee(world)?.id ?? null)
    const { vitesse, pitch } = DEPART[dedans ? 'dedans' : 'dehors']
    S.fly.speed = vitesse
    // From as low as outdoors, the wall that he has just come through would hide him.
    if (from && estInterieur(from.from) !== dedans) S.orbit.pitch = pitch
    // Outdoors no floor is selected, which shows them all.
    S.floor.sel = dedans ? arrivee.floor : null
    S.floor.cut = true
    arriver(S, arrivee)
    // At once: a ray may be cast before the next frame.
    updateFly(S, this.plateau.camera, 0)
  }

  // -------------------------------------------------------------------------------- on foot, in the air

  /** Fails, and leaves the mode, when the walker can't be built. */
  async setMode(mode: Mode): Promise<void> {
    const { S, plateau } = this
    if (S.mode === mode) return
    if (mode === 'walk') {
      const walker = await ensureWalker(S)
      // Another call may have finished the change while the walker was being built; he must not be
      // put down twice.
      if (S.mode === mode) return
      this.deposer(walker)
    } else {
      S.walker?.root.removeFromParent()
      // The flight starts from where the camera is and looks, so the picture doesn't jump when the
      // walker goes.
      Object.assign(S.fly, poseVers(plateau.camera.position, this.regard()))
    }
    // Set once the walker stands, so a failure above leaves the mode untouched; the label, fog and
    // saved settings below depend on it.
    S.mode = mode
    libeller('mode', NOM_DU_MODE[mode], mode === 'walk')
    renderHelp(S)
    plateau.updateFogRange()
    saveViewSettings(S)
  }

  /** As `setMode` to the other one, with a failure said on the screen. */
  basculerMode(): Promise<void> {
    return this.setMode(this.S.mode === 'fly' ? 'walk' : 'fly').catch(erreur =>
      showFlash(`Personnage impossible : ${raison(erreur)}`),
    )
  }

  stepFloor(delta: number): void {
    // Without this, `updateWalk` would select the walker's own floor again at the next frame.
    this.coupDOeil = true
    stepFloor(this.S, delta)
  }

  private deposer(walker: Walker): void {
    const { S, viseur } = this
    const { world, fly, orbit } = S
    // (0, 0) is the middle of the view, whatever the mouse points at.
    const hit = viseur.pickAt(0, 0)
    // With nothing hit within 80 m, he lands at the camera's own x and z.
    const { x, z } = hit && hit.distance < PORTEE_DEPOSE ? hit.point : this.plateau.camera.position
    const voulu = viseur.itemDe(hit?.id)?.floor ?? S.floor.sel
    // The floor of the item aimed at comes first, then the selected one, then the first of the
    // map. Outdoors there is none, and the height of the ground serves instead.
    const etage = world?.floors.find(({ id }) => id === voulu) ?? world?.floors[0]
    walker.place(x, etage?.elevation ?? world?.heightAt(x, z) ?? 0, z, fly.yaw + Math.PI, etage?.id)
    this.plateau.scene.add(walker.root)
    // Keeps the heading: at yaw 0 the free camera looks along −z, and the orbiting one sits on the
    // +z side of his head, looking the same way.
    orbit.yaw = fly.yaw
    orbit.pitch = DEPART[etage ? 'dedans' : 'dehors'].pitch
    // A camera flight under way would otherwise resume on the return to the air.
    S.flight = null
  }

  private regard(): Vector3 {
    return this.plateau.camera.getWorldDirection(new Vector3())
  }

  // ---------------------------------------------------------------------------------- clicks and notes

  /** A left click; `x` and `y` run from −1 to 1, y up. */
  click(x: number, y: number): void {
    const { S, notes, viseur } = this
    // While a note is open, clicks in the scene do nothing.
    if (!S.world || notes.open) return
    if (S.placing) {
      // Ends the placing first, so one click is one try, even when it hits nothing.
      this.setPlacing(false)
      this.noteAt(x, y)
      return
    }
    // Read before `rendreLaMain` frees the pointer, since the answer depends on whether it is
    // locked.
    const curseur = viseur.curseur()
    // Notes go before items: a pin in front of a door opens the note, not the door.
    const note = notes.pick(viseur.viser(x, y))
    if (note) {
      this.rendreLaMain()
      notes.openEdit(note, ...curseur)
      return
    }
    const item = viseur.itemDe(viseur.pickAt(x, y)?.id)
    const cible = enterTarget(S.world, item)
    if (cible) {
      this.rendreLaMain()
      // `enterTarget` has already turned « extérieur » into the parent's id, so comparing ids is
      // enough.
      const verbe = cible.to === S.map?.parent ? 'Sortir' : 'Entrer'
      askConfirm(`${cible.label} ?`, verbe, () => this.go(cible), ...curseur)
    } else if (item?.type === 'building') {
      const conseil = "le créer dans l'éditeur 2D (bouton « Créer l'intérieur »)"
      showFlash(`« ${nomDe(item)} » n'a pas d'intérieur : ${conseil}`)
    }
  }

  setPlacing(on: boolean): void {
    this.S.placing = on
    this.canvas.style.cursor = on ? 'crosshair' : ''
    parId('noteBtn').classList.toggle('actif', on)
    if (on) showFlash('Cliquer dans la scène pour accrocher la note (Échap : annuler)')
  }

  noteAt(x: number, y: number): NoteDraft | null {
    const { S, viseur } = this
    if (this.notes.occupe()) return null
    const hit = viseur.pickAt(x, y)
    if (!hit) {
      showFlash('Rien à cet endroit pour accrocher une note')
      return null
    }
    const item = viseur.itemDe(hit.id)
    // Undefined outdoors, where the note gets no floor. Indoors the item's floor wins over the
    // walker's, then the selected one, then this first one.
    const premier = S.world?.floors.at(0)
    const draft: NoteDraft = {
      pos: hit.point.toArray(),
      normal: hit.normal.toArray(),
      target: item?.id ?? null,
      targetType: item ? typeLabel(item.type) : '',
      targetName: item ? nomDe(item) : '',
      floor: premier ? (item?.floor ?? marcheurActif(S)?.floor ?? S.floor.sel ?? premier.id) : null,
      camera: { pos: this.plateau.camera.position.toArray(), dir: this.regard().toArray() },
    }
    this.rendreLaMain()
    // The form opens beside the point hit, projected back to window pixels.
    this.notes.openNew(draft, ...viseur.toScreen(hit.point))
    return draft
  }

  flyToNote({ camera, floor }: MapNote): void {
    const { S } = this
    // A note may lack its view, and its points come from a file, so they are checked before the
    // camera follows them.
    if (!camera || !estPoint(camera.pos) || !estPoint(camera.dir)) return
    // Not awaited: the way to `fly` contains no wait, so it is complete before `partirEnVol`
    // starts from the pose it sets.
    void this.setMode('fly')
    if (floor && S.world?.floors.length) setFloor(S, floor, true)
    partirEnVol(S, camera)
    if (!this.notes.enCours) this.notes.close()
  }

  /** Keys and pointer leave the view, for a form or a question. */
  private rendreLaMain(): void {
    // A key released in a form may never be reported to the view, and would keep the walker or
    // camera moving.
    this.S.keys.clear()
    parId('tip').hidden = true
    if (document.pointerLockElement) document.exitPointerLock()
  }

  // --------------------------------------------------------------------------------------------- frame

  frameLoop(step: number): void {
    // The order matters: movement first, then animations and notes, which use the camera's new
    // place, and the drawing last. Without a world only the drawing is done.
    const { S, plateau } = this
    const { world } = S
    S.time += step
    S.frame++
    if (world) {
      const walker = marcheurActif(S)
      if (walker) this.updateWalk(walker, world, step)
      else updateFly(S, plateau.camera, step)
      plateau.camera.updateMatrixWorld()
      this.animer(world, walker, step)
      plateau.update()
      this.annoter(world)
    }
    plateau.render()
  }

  private updateWalk(walker: Walker, world: ViewedWorld, step: number): void {
    const { S } = this
    // The walker moves before the camera is set around him, or the view would trail by a frame.
    marcher(S, walker, world, step)
    // His first step ends the look at another floor, and the selection follows him again.
    if (walker.gait !== 'idle') this.coupDOeil = false
    const { floor } = walker
    if (floor && floor !== S.floor.sel && !this.coupDOeil) setFloor(S, floor, true)
    orbiter(S, walker, world, this.plateau.camera)
    // The blob under him shows only while real shadows are off.
    walker.blob.visible = !S.shadows
  }

  private animer(world: ViewedWorld, walker: Walker | null, step: number): void {
    const { camera, fog } = this.plateau
    // The camera's own vector, not a copy: assigned once, it stays current as the camera moves.
    world.camPos ??= camera.position
    for (const anim of world.anims) anim(this.S.time, step)

    _marcheurs.length = _mobiles.length = 0
    if (walker?.c) _marcheurs.push(walker.c)
    const dehors = !estInterieur(world)
    // Still called indoors, with an empty list, so its time goes on.
    trample.update(step, dehors ? _marcheurs : PERSONNE, { ground: world.heightAt, eye: camera.position })
    world.puddles?.feet(step, _marcheurs)
    updateCharacterWetness(step, _marcheurs, world)

    if (walker) _mobiles.push(walker.root.position)
    // The map's people count for the shadows, but not for grass, puddles or wetness, which get the
    // walker alone.
    if (world.people) for (const { c } of world.people.list) _mobiles.push(c.root.position)
    scheduleShadows(world, camera, fog.far, _mobiles)
  }

  private annoter(world: ViewedWorld): void {
    const { S, notes } = this
    const { camera } = this.plateau
    notes.update(camera)
    this.etiquettes.updateLabels(world, camera, S.floor.sel)
    montrerPorte(this.nearestDoorTarget()?.label)
    // With a locked pointer the view turns under a fixed aim, so the tooltip is redone at each
    // frame; under a still mouse, every twelfth is enough.
    if (S.mouse.moved || S.locked || S.frame % CADENCE.infobulle === 0) updateTooltip(S, this.viseur, notes)
    S.mouse.moved = false
    if (S.frame % CADENCE.statut === 0) this.updateStatus()
  }

  updateStatus(): void {
    parId('status').textContent = ligneDeStatut(this.S, this.plateau.camera.position)
  }
}
