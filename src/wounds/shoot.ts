// The damage model of one character. It resolves rays against the posed body and says what they met;
// the body itself stays whole.
import { Group, type IUniform, type Mesh, Raycaster, Vector2, type Vector3 } from 'three'
import type { Character } from '../characters/types'
import { CALIBRES } from './measures'
import { boneOfHit, castAtBody, channelsAlong, isWayIn, readyForRays, toLocalDirection } from './ray'
import type * as T from './types'

export { CALIBRES }

const BLEED_SPEEDS = [1, 5, 10, 30]
const TASK_BUDGET = 6

export class ShootMode implements T.ShootMode {
  enabled = false
  size: T.Calibre = 1
  group = new Group()
  marks: T.ShootMode['marks'] = []
  bleeds: T.WoundDecal[] = []
  damage: T.HoleDamage | null = null
  interior: T.InteriorPart[] = []
  tasks: (() => void)[] = []
  urgent: (() => void)[] = []
  char: Character | null = null
  reactor: T.HitReactor | null = null
  limbs: T.LimbAssessment | null = null
  blood: T.BloodVolume | null = null
  pieces: T.SeveredPiece[] = []
  loose: T.LooseAccessory[] = []
  kit: T.AccessoryKit | null = null
  caps: T.ShootMode['caps'] = []
  drips: T.DripEmitter[] = []
  pools: T.BloodPools | null = null
  bleedSpeed = 5
  pallor: IUniform<number> = { value: 0 }
  cadence = 1
  wall: T.BackstopWall | null = null
  surfaces: () => Mesh[] = () => []
  spatter: T.BloodSpatter | null = null
  lastSever: T.ShootMode['lastSever'] = null
  status: HTMLElement
  raycaster = new Raycaster()
  batch: T.Volley | null = null
  amputations: T.Amputation[] = []
  gaits: T.InjuredGait | null = null
  disposed = false

  private clockT: number | null = null
  private warped = 0
  private readonly onDown = (event: PointerEvent) => this.onPointerDown(event)

  constructor(
    readonly vp: T.ShootStage,
    public getCharacter: () => Character | null,
  ) {
    this.group.name = 'impacts'
    vp.scene.add(this.group)
    this.status = document.createElement('div')
    this.status.className = 'limb-status'
    this.status.hidden = true
    vp.container.append(this.status)
    vp.container.addEventListener('pointerdown', this.onDown, true)
  }

  fireRay(origin: Vector3, dir: Vector3, _strength = 1): T.HitReport | null {
    this.sync()
    const character = this.char
    if (!character) return null
    readyForRays(character)
    this.raycaster.set(origin, dir.clone().normalize())
    const local = toLocalDirection(character, this.raycaster.ray.direction)
    const hits = castAtBody(this.raycaster, character)
    const entry = hits.find(hit => isWayIn(hit, local))
    if (!entry) return null
    const channels = channelsAlong(hits, local)
    return {
      bone: character.skeleton.bones[boneOfHit(character, entry)]!.name,
      point: entry.point.clone(),
      pointLocal: character.mesh.worldToLocal(entry.point.clone()),
      normal: entry.face!.normal.clone(),
      mark: false,
      through: channels.filter(c => c.out).length,
      segments: channels.length,
      size: this.size,
      knocked: [],
      dead: this.reactor?.dead ?? false,
      down: this.reactor?.down ?? false,
      limp: null,
      bleed: [],
    }
  }

  fireRays(origin: Vector3, dirs: Vector3[], strength = 1): (T.HitReport | null)[] {
    return dirs.map(dir => this.fireRay(origin, dir, strength))
  }

  fireNDC(point: { x: number; y: number }, strength = 1): T.HitReport | null {
    this.raycaster.setFromCamera(new Vector2(point.x, point.y), this.vp.camera)
    const { origin, direction } = this.raycaster.ray
    return this.fireRay(origin.clone(), direction.clone(), strength)
  }

  onPointerDown(event: PointerEvent): void {
    const modified = event.ctrlKey || event.metaKey || event.shiftKey || event.altKey
    if (!this.enabled || event.button !== 0 || modified) return
    const { left, top, width, height } = this.vp.renderer.domElement.getBoundingClientRect()
    const x = ((event.clientX - left) / width) * 2 - 1
    const y = 1 - ((event.clientY - top) / height) * 2
    if (!this.fireNDC({ x, y })) return
    event.stopPropagation()
    event.preventDefault()
  }

  scratch(
    origin: Vector3,
    dir: Vector3,
    { far = 1.5 }: T.ScratchOptions = {},
  ): { bone: string; point: Vector3 } | null {
    this.sync()
    if (!this.char) return null
    readyForRays(this.char)
    this.raycaster.set(origin, dir.clone().normalize())
    this.raycaster.far = far
    const [hit] = this.raycaster.intersectObject(this.char.mesh, false)
    this.raycaster.far = Infinity
    if (!hit) return null
    return { bone: this.char.skeleton.bones[boneOfHit(this.char, hit)]!.name, point: hit.point.clone() }
  }

  sync(): void {
    while (this.syncStep());
  }

  /** True while there is more to build for a new character. */
  syncStep(): boolean {
    const character = this.getCharacter()
    if (character === this.char) return false
    this.clearMarks()
    this.amputations = []
    this.disposeInterior()
    this.char = character
    return false
  }

  update(_step: number): void {
    this.sync()
    this.runTasks()
  }

  defer(task: () => void): void {
    this.tasks.push(task)
  }
  deferNow(task: () => void): void {
    this.urgent.push(task)
  }

  /** All urgent tasks; in a frame without any, normal ones until the budget in milliseconds is spent. */
  runTasks(budget = TASK_BUDGET): void {
    const debut = performance.now()
    if (this.urgent.length) {
      while (this.urgent.length) this.urgent.shift()!()
      return
    }
    while (this.tasks.length) {
      this.tasks.shift()!()
      if (performance.now() - debut > budget) return
    }
  }

  clearMarks(): void {
    this.tasks.length = this.urgent.length = 0
    this.pallor.value = 0
    this.cadence = 1
  }

  // Nothing below can be hurt for good while there is neither `damage` nor `reactor`.
  applyLimbs(_hit: T.HitRecord): T.InjuryReport | null {
    return null
  }
  severAt(_key: T.CutKey, _sever: T.SeverPoint, _hit: T.HitRecord | null): void {}
  amputate(_key: T.LimbKey, _at: { bone: string; t: number }): T.CutPlane | null {
    return null
  }
  addHoles(_holes: T.Hole[]): void {}
  closeHoles(_holes: T.Hole[]): void {}
  showLimbs(): void {}
  setWall(_on: boolean): void {}
  bleed(_seconds: number): object | null {
    return null
  }

  setEnabled(on: boolean): void {
    this.enabled = Boolean(on)
    this.vp.container.classList.toggle('shooting', this.enabled)
    this.showLimbs()
  }

  setSize(calibre: number | string): void {
    this.size = CALIBRES.find(c => c === Number(calibre)) ?? 1
  }

  setBleedSpeed(speed: number | string): void {
    this.bleedSpeed = BLEED_SPEEDS.find(s => s === Number(speed)) ?? 5
  }

  time(seconds: number): number {
    if (this.clockT === null || seconds < this.clockT) this.warped = seconds
    else this.warped += (seconds - this.clockT) * this.cadence
    this.clockT = seconds
    return this.warped
  }

  gait(clip: string, _time = 0): string {
    return clip
  }

  disposeInterior(): void {
    for (const part of this.interior) {
      part.mesh?.removeFromParent()
      part.dispose?.()
    }
    this.interior = []
  }

  dispose(): void {
    if (this.disposed) return
    this.disposed = true
    this.amputations = []
    this.clearMarks()
    this.disposeInterior()
    this.group.removeFromParent()
    this.status.remove()
    this.vp.container.removeEventListener('pointerdown', this.onDown, true)
    this.char = null
    this.getCharacter = () => null
  }
}
