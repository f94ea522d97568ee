// The damage model of one character that can be hurt. It owns what wounds add to the world, and moves it on once a
// frame; shots are resolved in `shots.ts`, and what changes a body for good stands in `commands.ts`.
import {
  Group,
  type InstancedMesh,
  type IUniform,
  type Mesh,
  type Object3D,
  Raycaster,
  type SkinnedMesh,
  type Vector3,
} from 'three'
import type { Character } from '../characters/types'
import { clamp } from '../shared/maths'
import { organSteps } from './anatomy/organs'
import { buildSkeletonInterior, skeletonCavities } from './anatomy/skeleton'
import { stockSheets } from './blood/bleeding'
import { BloodPools, groundHeight, hasGroundProvider } from './blood/pools'
import { BloodSpatter } from './blood/spray'
import { BloodVolume, installPallor } from './blood/vitals'
import { stockRoom } from './cutting/buffers'
import { HoleDamage } from './cutting/holes'
import { BackstopWall } from './damage/backstop'
import * as commands from './damage/commands'
import { LimbAssessment } from './damage/limbs'
import { isSeenThrough } from './damage/seen-through'
import * as shots from './damage/shots'
import { CALIBRES } from './measures'
import { InjuredGait } from './reactions/limp'
import { HitReactor } from './reactions/reactor'
import type * as T from './types'

export { impactProbe } from './blood/impact'
export { setGroundProvider } from './blood/pools'
export { installFireDebugHook } from './damage/fire-hook'
export { CALIBRES, HitReactor }

const BLEED_SPEEDS = [1, 5, 10, 30]
/** Milliseconds a frame for what a shot left to do, and for work that can wait. */
const SHOT_BUDGET = 4
const TASK_BUDGET = 6
/** Bleeding decals that are painted in a frame, and how often each is. */
const DECAL_REDRAWS = 3
const DECAL_REDRAW_HZ = 15
/** Seconds between two looks at a bleeding body's state. */
const STATUS_EVERY = 0.25
/** A body too weak to crawl. */
const WEAK = 0.4

/** What lies inside a body, from the bones outwards. */
const INTERIORS: T.InteriorBuilder[] = [buildSkeletonInterior, organSteps]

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
  readonly pools = new BloodPools(this.group)
  bleedSpeed = 5
  pallor: IUniform<number> = { value: 0 }
  cadence = 1
  readonly wall = new BackstopWall(this.group)
  surfaces: () => Object3D[] = () => []
  readonly spatter = new BloodSpatter(this.group, () => [
    ...(this.wall.on ? [this.wall.mesh] : []),
    ...this.surfaces(),
  ])
  lastSever: T.ShootMode['lastSever'] = null
  status: HTMLElement
  raycaster = new Raycaster()
  batch: T.Volley | null = null
  amputations: T.Amputation[] = []
  gaits: T.InjuredGait | null = null
  disposed = false

  /** A shot fell since the last frame. */
  private justShot = false
  /** What the last shot takes off. */
  private severing: (() => void)[] = []
  /** Insides that the graphics card doesn't have yet. */
  private readonly unseen = new Set<Object3D>()
  private clockT: number | null = null
  private warped = 0
  private statusT = 0
  private stateKey = ''
  private bleedTurn = 0
  private pendingSync: T.Steps | null = null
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

  // -------------------------------------------------------------------------------------------- shots

  fireRay(origin: Vector3, dir: Vector3, strength = 1): T.HitReport | null {
    return shots.fireRay(this, origin, dir, strength)
  }
  fireRays(origin: Vector3, dirs: Vector3[], strength = 1): (T.HitReport | null)[] {
    return shots.fireRays(this, origin, dirs, strength)
  }
  fireNDC(point: { x: number; y: number }, strength = 1): T.HitReport | null {
    return shots.fireNDC(this, point, strength)
  }
  scratch(
    origin: Vector3,
    dir: Vector3,
    options?: T.ScratchOptions,
  ): { bone: string; point: Vector3 } | null {
    return shots.scratch(this, origin, dir, options)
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

  // ------------------------------------------------------------------------------------- lasting state

  applyLimbs(hit: T.HitRecord, shot = false): T.InjuryReport | null {
    this.severNow()
    return commands.applyLimbs(this, hit, shot)
  }
  severAt(key: T.CutKey, sever: T.SeverPoint, hit: T.HitRecord | null): void {
    this.severNow()
    commands.severAt(this, key, sever, hit)
  }
  severSoon(key: T.CutKey, sever: T.SeverPoint, hit: T.HitRecord): void {
    this.justShot = true
    this.severing.push(() => commands.severAt(this, key, sever, hit))
  }
  /** Fits walls for as long as a frame has time; true when all stand. */
  private wallUp(): boolean {
    const start = performance.now()
    while (this.damage?.wallStep()) if (performance.now() - start > SHOT_BUDGET) return false
    return true
  }
  private severNow(): void {
    for (const sever of this.severing.splice(0)) sever()
  }
  amputate(key: T.LimbKey, at: { bone: string; t: number }): T.CutPlane | null {
    this.severNow()
    return commands.amputate(this, key, at)
  }
  addHoles(holes: T.Hole[]): void {
    commands.addHoles(this, holes)
    // This frame is still to be drawn: the new channels have walls in it.
    this.horsCouche()
  }
  closeHoles(holes: T.Hole[]): void {
    this.severNow()
    commands.closeHoles(this, holes)
  }
  clearMarks(): void {
    this.severing.length = 0
    commands.clearMarks(this)
  }

  // --------------------------------------------------------------------------------- another character

  sync(): void {
    this.severNow()
    this.catchUp()
  }

  private catchUp(): void {
    const pending = this.pendingSync
    this.pendingSync = null
    if (pending) for (const _ of pending);
    if (this.getCharacter() !== this.char) for (const _ of this.syncSteps());
  }

  /** True while there is more to build for a new character. */
  syncStep(): boolean {
    if (!this.pendingSync && this.getCharacter() === this.char) return false
    this.pendingSync ??= this.syncSteps()
    const { done } = this.pendingSync.next()
    this.horsCouche()
    if (!done) return true
    this.pendingSync = null
    return false
  }

  private *syncSteps(): T.Steps {
    const character = this.getCharacter()
    this.amputations = []
    this.clearMarks()
    this.damage?.dispose()
    this.disposeInterior()
    this.char = character
    this.reactor = character && this.newReactor(character)
    this.limbs = character && new LimbAssessment(character, skeletonCavities)
    this.blood = character && new BloodVolume(character.spec)
    this.pallor = character ? installPallor(character) : { value: 0 }
    this.gaits = null
    this.damage = character && this.newDamage(character)
    if (!character) return
    yield
    yield* this.limbs!.geoSteps()
    for (const build of INTERIORS) {
      yield
      const built = build(character)
      const parts = Array.isArray(built) ? built : yield* built
      for (const part of parts) {
        if (part.mesh) this.hold(part.mesh)
        // Healing between two steps makes a new one.
        this.damage!.addInterior(part)
        this.interior.push(part)
      }
    }
    this.damage!.prepare()
    while (stockRoom() || stockSheets()) yield
  }

  /**
   * The graphics card gets the insides one in a frame, by a drawing of nothing. Otherwise the first wound would wait
   * until it has them all.
   */
  private hold(mesh: SkinnedMesh): void {
    const { unseen } = this
    const { onBeforeRender, onAfterRender } = mesh
    this.group.add(mesh)
    unseen.add(mesh)
    mesh.onBeforeRender = (_renderer, _scene, _camera, { drawRange }) => void (drawRange.count = 0)
    mesh.onAfterRender = (_renderer, _scene, _camera, { drawRange }) => {
      drawRange.count = Infinity
      unseen.delete(mesh)
      Object.assign(mesh, { onBeforeRender, onAfterRender })
      // Somebody who is only prepared for a wound isn't updated before he has one.
      if (this.whole) leaveOut(mesh, true)
    }
  }

  private newReactor(character: Character): HitReactor {
    const reactor = new HitReactor(character)
    // Without a map, the ground is where the character stands.
    reactor.groundAt = (x, z, near) =>
      hasGroundProvider() ? groundHeight(x, z, near) : character.root.position.y
    return reactor
  }

  newDamage(character: Character): T.HoleDamage {
    const damage = new HoleDamage(character, this.group)
    damage.deferInteriors = true
    return damage
  }

  // ------------------------------------------------------------------------------------------- frames

  update(step: number): void {
    this.catchUp()
    const losing = this.severing.length > 0
    // Shot, cut and drawing fall into one frame: what else there is to do begins with the next.
    if (this.justShot) this.justShot = false
    else if (!this.severing.length) this.runTasks()
    // A limb takes its share of walls and bones along: those come first, and then it comes off.
    else if (this.wallUp() && !this.damage?.flushInteriors()) this.severNow()
    if (this.char) this.gaits?.apply(this.char.bones, step)
    this.stepBlood(step * this.bleedSpeed)
    this.applyBlood(step)
    // A body that loses a limb falls without it, and from the frame after: both take their time.
    this.reactor?.update(step, losing)
    // Blood leaves a wound where this frame's pose has it.
    if (this.drips.length) this.char?.root.updateMatrixWorld(true)
    for (const part of this.interior) part.update?.(step)
    this.updateDecals(step)
    for (const piece of this.pieces) piece.update(step)
    for (const accessory of this.loose) accessory.update(step)
    this.updateDrips(step)
    this.pools.update(step)
    this.spatter.update(step)
    this.wall.update(this.vp.camera)
    this.horsCouche()
    this.refreshStatus(step)
  }

  defer(task: () => void): void {
    this.tasks.push(task)
  }
  deferNow(task: () => void): void {
    this.justShot ||= !this.urgent.length
    this.urgent.push(task)
  }

  /** Urgent tasks, or in a frame without any, normal ones: at least one, until the milliseconds are spent. */
  runTasks(): void {
    const start = performance.now()
    const [tasks, budget] = this.urgent.length ? [this.urgent, SHOT_BUDGET] : [this.tasks, TASK_BUDGET]
    while (tasks.length) {
      tasks.shift()!()
      if (performance.now() - start > budget) return
    }
  }

  private updateDrips(step: number): void {
    const { drips } = this
    for (let i = drips.length - 1; i >= 0; i--) {
      drips[i]!.update(step)
      if (drips[i]!.done) drips.splice(i, 1)[0]!.dispose()
    }
  }

  /** Blood runs on all decals, but only a few are painted in a frame. */
  private updateDecals(step: number): void {
    this.bleedTurn++
    let running = 0
    for (const { done } of this.bleeds) if (!done) running++
    const turns = Math.ceil(running / DECAL_REDRAWS)
    let turn = this.bleedTurn
    let budget = DECAL_REDRAWS
    for (const decal of this.bleeds) {
      if (decal.done) continue
      decal.wait += step
      const due = turn++ % turns === 0 && decal.wait >= 1 / DECAL_REDRAW_HZ
      const redraw = decal.t === 0 || (budget > 0 && due)
      if (redraw) {
        budget--
        decal.wait = 0
      }
      decal.update(step, redraw)
    }
  }

  /** Takes what has nothing to draw out of every pass, and the insides of a body that is whole or seen through. */
  horsCouche(): void {
    const { whole, char } = this
    const [next] = this.unseen
    const thinned = !whole && char !== null && isSeenThrough(char)
    for (const child of this.group.children) {
      if (!isDrawn(child)) continue
      const hidden = (whole ? child !== next : thinned) && this.isInside(child)
      leaveOut(child, isEmpty(child) || hidden)
    }
  }

  private get whole(): boolean {
    const { damage, amputations, caps, reactor } = this
    return !damage?.prisms.length && !amputations.length && !caps.length && !reactor?.cuts.length
  }

  private isInside(child: Object3D): boolean {
    for (const { mesh } of this.interior) if (mesh === child) return true
    return child === this.damage?.lining
  }

  // -------------------------------------------------------------------------------------------- blood

  /** Moves the blood's clock on; what runs out drips, or goes straight to the ground. */
  private stepBlood(seconds: number, carry = true): void {
    const { blood, reactor, pools } = this
    if (!blood?.sources.length || !(seconds > 0)) return
    if (reactor?.dead && !blood.dead) blood.stop()
    blood.update(seconds)
    for (const source of blood.sources) {
      if (!(source.pending > 0)) continue
      if (carry && source.drips && this.drips.includes(source.drips)) source.drips.carry(source.pending)
      else {
        const from = source.at()
        if (from) pools.pour(from.x, from.z, source.pending, groundHeight(from.x, from.z, from.y))
      }
      source.pending = 0
    }
  }

  /** What the loss does to the body. */
  private applyBlood(step: number, smooth = true): void {
    const { blood, reactor } = this
    if (!blood || !reactor) return
    this.pallor.value = blood.lost > 0 ? blood.pallor : 0
    this.cadence = blood.cadence
    if (reactor.dead) return
    if (blood.dead) {
      this.limbs?.bleedOut(blood.pump < 0.5 ? 'cœur' : 'hémorragie')
      reactor.expire()
      this.showLimbs()
      return
    }
    if (blood.down && reactor.state === 'up') reactor.fall({ strength: 0.4 })
    const change = blood.vigor - reactor.vigor
    const most = blood.faint || !smooth ? Infinity : 0.5 * step
    reactor.vigor += clamp(change, -most, most)
  }

  bleed(seconds: number): object | null {
    this.sync()
    const { blood } = this
    for (let left = seconds; left > 0 && blood?.sources.length && !blood.dead; left--) {
      this.stepBlood(Math.min(1, left), false)
      this.applyBlood(1, false)
    }
    this.showLimbs()
    return blood?.debug() ?? null
  }

  time(seconds: number): number {
    if (this.clockT === null || seconds < this.clockT) this.warped = seconds
    else this.warped += (seconds - this.clockT) * this.cadence
    this.clockT = seconds
    return this.warped
  }

  gait(clip: string, time = 0): string {
    const { reactor } = this
    if (!reactor || reactor.dead || reactor.down) return clip
    this.gaits ??= new InjuredGait()
    return this.gaits.pick(clip, reactor.perm, time)
  }

  // ------------------------------------------------------------------------------------------ overlay

  private refreshStatus(step: number): void {
    const { reactor, blood } = this
    const key = reactor
      ? [reactor.state, reactor.arms.L, reactor.arms.R, blood?.level, reactor.vigor <= WEAK].join()
      : ''
    this.statusT += step
    const bleeding = this.enabled && blood?.sources.length && this.statusT > STATUS_EVERY
    if (key === this.stateKey && !bleeding) return
    this.stateKey = key
    this.statusT = 0
    this.showLimbs()
  }

  showLimbs(): void {
    const { limbs, blood, damage, reactor, status } = this
    const report = limbs?.last ?? null
    const down = Boolean(report?.down || reactor?.down)
    const rows = (report && limbs?.rows({ ...report, down }, this.crawlText())) || []
    if (rows.length && blood?.sources.length) {
      const kind = blood.level >= 3 ? 'blood grave' : 'blood'
      rows.splice(-Object.keys(report!.limbs).length, 0, { text: blood.text, kind })
    }
    status.hidden = !(this.enabled && rows.length && damage?.holes.length)
    if (status.hidden) return
    status.replaceChildren(
      ...rows.map(({ text, kind }) => {
        const row = document.createElement('div')
        row.className = kind
        row.textContent = text
        return row
      }),
    )
  }

  private crawlText(): string {
    const { reactor, blood } = this
    if (!reactor) return ''
    if (reactor.state !== 'crawl') return reactor.down && blood?.faint ? 'inconscient' : ''
    if (blood?.faint) return 'inconscient'
    if (!reactor.arms.L && !reactor.arms.R) return 'ne peut plus ramper'
    if (reactor.vigor <= WEAK) return 'trop faible pour ramper'
    return blood && blood.level >= 2 ? 'rampe, affaibli' : 'rampe'
  }

  // ----------------------------------------------------------------------------------------- settings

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

  setWall(on: boolean): void {
    const { wall, spatter, vp } = this
    if (wall.on === Boolean(on)) return
    if (wall.on) spatter.removeOn(wall.mesh)
    wall.set(on, vp.camera, this.char ?? this.getCharacter())
  }

  // ----------------------------------------------------------------------------------------- disposal

  disposeInterior(): void {
    for (const part of this.interior) {
      part.mesh?.removeFromParent()
      part.dispose?.()
    }
    this.interior = []
    this.unseen.clear()
  }

  dispose(): void {
    if (this.disposed) return
    this.disposed = true
    this.pendingSync = null
    this.amputations = []
    this.clearMarks()
    this.damage?.dispose()
    this.damage = null
    this.disposeInterior()
    this.wall.dispose()
    this.spatter.dispose()
    this.group.removeFromParent()
    this.status.remove()
    this.vp.container.removeEventListener('pointerdown', this.onDown, true)
    this.char = this.reactor = this.limbs = this.blood = this.kit = null
    this.getCharacter = () => null
  }
}

type Drawn = Mesh & Partial<Pick<InstancedMesh, 'isInstancedMesh'>>

const isDrawn = (child: Object3D): child is Drawn =>
  'isMesh' in child || 'isPoints' in child || 'isLine' in child

function leaveOut({ userData, layers }: Object3D, out: boolean): void {
  if (out === Boolean(userData.horsCouche)) return
  userData.horsCouche = out
  if (out) {
    userData.calque = layers.mask
    layers.mask = 0
  } else layers.mask = userData.calque ?? 1
}

function isEmpty({ isInstancedMesh, count, geometry }: Drawn): boolean {
  if (isInstancedMesh) return count <= 0
  const { index, attributes, drawRange } = geometry
  return Math.min(drawRange.count, (index ?? attributes.position)?.count ?? 0) <= 0
}
