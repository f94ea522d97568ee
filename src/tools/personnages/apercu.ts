// The character editor's stage: the edited person as he is shown, played and shot at, and the crowd around him.
import { type LineBasicMaterial, type Material, MeshLambertMaterial, SkeletonHelper } from 'three'
import { applyPose } from '../../characters/motion/anim'
import type { BuildOptions, Character, CharacterSpec } from '../../characters/types'
import { Viewport } from '../../world/render/viewport'
import { installFireDebugHook, ShootMode } from '../../wounds/shoot'
import { Crowd } from './foule/foule'
import { CLE_PREFERENCES, type EditorPrefs, lirePreferences, retenir } from './memoire'

const VISAGE_DE_REFERENCE = 'reference/orlan_face.png'
/** Radians a second. */
const ROTATION = 0.5

export interface EditorState {
  spec: CharacterSpec
  /** The sheet as last saved; null when it never was in this form. */
  savedJSON: string | null
  character: Character | null
  animTime: number
  crowd: boolean
}

export class Apercu {
  readonly prefs = lirePreferences()
  readonly vp: Viewport
  readonly foule: Crowd
  readonly tir: ShootMode
  /** The two views that no visit keeps. */
  readonly vues = { decoupage: false, squelette: false }

  private readonly couleursDesParties = new MeshLambertMaterial({ vertexColors: true })
  private matiere: Material | null = null
  private squelette: SkeletonHelper | null = null
  private visage: HTMLImageElement | null = null

  constructor(
    container: HTMLElement,
    private readonly state: EditorState,
  ) {
    this.vp = new Viewport(container)
    this.foule = new Crowd(this.vp.scene)
    this.tir = new ShootMode(this.vp, () => state.character)
    this.tir.surfaces = () => this.foule.obstacles
    installFireDebugHook(this.tir)
    this.vp.onFrame = step => this.update(step)
  }

  regler(changements: Partial<EditorPrefs>): void {
    retenir(CLE_PREFERENCES, Object.assign(this.prefs, changements))
  }

  optionsDeFabrication(): BuildOptions {
    const { detail, texSize, faceRef: mode } = this.prefs
    const faceRef = mode && mode !== 'off' && this.visage ? { mode, image: this.visage } : null
    return { detail, textureSize: Number(texSize), faceRef }
  }

  /** Takes the place of the person shown, who is disposed of. */
  montrer(personne: Character): void {
    const ancienne = this.state.character
    this.matiere = personne.mesh.material
    personne.root.rotation.y = ancienne?.root.rotation.y ?? 0
    this.vp.setCharacter(personne.root)
    ancienne?.dispose()
    this.state.character = personne
    // The demo patches the material that it finds: that must be the person's own, not the shared one.
    if (this.vues.decoupage) this.tir.sync()
    this.applyViewMode()
  }

  applyViewMode(): void {
    const personne = this.state.character
    if (!personne) return
    personne.mesh.material = this.vues.decoupage ? this.couleursDesParties : this.matiere!
    this.squelette?.removeFromParent()
    this.squelette?.dispose()
    this.squelette = this.vues.squelette ? new SkeletonHelper(personne.root) : null
    if (!this.squelette) return
    Object.assign(this.squelette.material as LineBasicMaterial, { depthTest: false, transparent: true })
    this.vp.scene.add(this.squelette)
  }

  async loadFaceReference(): Promise<HTMLImageElement> {
    if (this.visage) return this.visage
    const image = Object.assign(new Image(), { src: `./${VISAGE_DE_REFERENCE}` })
    await image.decode().catch(() => {
      throw new Error(`${VISAGE_DE_REFERENCE} introuvable`)
    })
    this.visage = image
    return image
  }

  /** A portrait for the library, as a data URL. */
  makeThumb(): string | null {
    const { vp, state } = this
    if (!state.character) return null
    const { root, bones } = state.character
    const cible = vp.controls!.target
    const [position, visee, tour] = [vp.camera.position.clone(), cible.clone(), root.rotation.y]
    const caches = [vp.refGroup, this.foule.group, this.tir.group, this.squelette].filter(o => o?.visible)
    const h = state.spec.body.height / 100
    vp.camera.position.set(0, 0.58 * h, 2.1 * h)
    vp.camera.lookAt(cible.set(0, 0.5 * h, 0))
    root.rotation.y = 0.35
    for (const objet of caches) objet!.visible = false
    applyPose(bones, 'idle', 0)
    const image = vp.snapshot(160, 220)
    for (const objet of caches) objet!.visible = true
    root.rotation.y = tour
    vp.camera.position.copy(position)
    vp.camera.lookAt(cible.copy(visee))
    return image
  }

  private update(step: number): void {
    const { state, prefs, tir } = this
    state.animTime += step
    if (state.character) {
      if (prefs.rotate) state.character.root.rotation.y += ROTATION * step
      const temps = tir.time(state.animTime)
      applyPose(state.character.bones, tir.gait(prefs.anim, temps), temps)
      tir.update(step)
      state.character.jiggle?.update(step)
    }
    if (state.crowd) this.foule.update(step)
  }
}
