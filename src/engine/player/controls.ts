// The player's keyboard and mouse: what they press, where they point, and what that makes Dada do. The gamepad and
// touch controllers write the same state.
import { type PerspectiveCamera, Plane, Ray, Raycaster, Vector2, Vector3 } from 'three'
import { angleDelta, clamp } from '../../shared/maths'
import { CALIBRES } from '../../wounds/measures'
import { gettingReady } from '../gear/firing'
import { TARGET_DISTANCE } from '../level/range'
import { LEAVES } from '../level/targets'
import type { Controls as Api, CastHit, Engine, Gait, HeldKey, Side, WeaponMode } from '../types'
import { ORBITS } from './cameras'
import { keyName, MOVE_KEYS, SIDE_KEYS } from './keys'
import { EXPLORE, movePointer, POINTER_TURN, pointerRate } from './pointer'
import { Walking } from './walking'

/** The same by the key's place, where it writes another of the game's letters. */
const SIDE_PLACES: ReadonlyMap<string, Side> = new Map([
  ['KeyA', 'L'],
  ['KeyD', 'R'],
])
/** Raising his gun he faces the way he looks, until this share of the camera's way is left. */
const RAISED = 0.1

const AIM_FAR = 60
/** Where he aims when nothing is hit on a map, and before the mouse first moves. */
const OPEN_SKY = 40
/** The same on the range, when he has the target's line behind him. */
const PAST_TARGET = 20
const AHEAD = { far: 7, high: 1.3 }
/** Metres ahead of him of the nearest thing that he aims at from the ready. */
const AT_HIS_FEET = 0.6
/** Metres behind him from which a body still stands beside him. */
const BESIDE = 0.5
const ZOOM = { step: 1.12, min: 0.72, max: 3 }
/** The bit of `buttons` for each `button`. */
const BUTTON_BITS = [1, 4, 2, 8, 16]
const AIM_BIT = BUTTON_BITS[2]
/** Seconds from which the right button was held to aim, and not clicked. */
const AIM_HELD = 0.25
/** Seconds for which a click waits for the gun: by then those he meant have moved on. */
const PULL_KEPT = 1 / 3
const ONLY_ON_RANGE = "Sur une carte : cible, monstres et civils viendront à l'étape suivante"

export class Controls implements Api {
  private readonly walking: Walking
  private readonly raycaster = new Raycaster()
  private readonly past = new Ray()
  private readonly aimed = new Vector3()
  private readonly targetPlane = new Plane(new Vector3(0, 0, -1))
  /** By the key's place: what it writes may change until it comes up. */
  private readonly pressed = new Map<string, HeldKey>()
  private aimButton = false
  private pulledAt = 0
  /** The press of the right button that has raised the gun: when, and after how many shots. */
  private raised: { time: number; shots: number } | null = null

  constructor(private readonly engine: Engine) {
    this.walking = new Walking(engine)
    this.listen()
  }

  // ------------------------------------------------------------------------------------------- the weapon

  setMode(mode: WeaponMode): void {
    const { state, life, panels } = this.engine
    const { explore } = state
    if (mode === state.mode || (mode === 'aim' && life.dead)) return
    if (mode === 'holster' && explore.k < 0.05) {
      explore.yaw = state.camYaw
      explore.pitch = -0.18 + 0.6 * state.pitch
    }
    if (state.mode === 'holster') state.pitch = clamp(explore.pitch + 0.18, -0.8, 0.6)
    if (mode === 'aim') state.shoulder = state.side = 0
    if (mode === 'holster') state.mouse?.set(0, 0)
    // Whoever arrives with it stowed doesn't stow it before our eyes.
    if (mode === 'holster' && state.frame === 0) state.draw = 0
    if (mode !== 'aim') state.pulled = false
    state.mode = mode
    panels.refreshStatus()
  }

  selectSlot(slot: number): void {
    const { state, weapons, panels } = this.engine
    const key = Object.keys(weapons).find(k => weapons[k].slot === slot && state.guns[k])
    if (!key) {
      panels.showNote(`Emplacement ${slot} : vide`)
      return
    }
    state.want = key
    state.pulled = false
    if (state.mode === 'holster') this.setMode('ready')
    panels.refreshStatus()
  }

  // ------------------------------------------------------------------------------------------------- feet

  moveDada(step: number, rests = false): Gait {
    return this.walking.move(step, rests)
  }
  turnDada(step: number, turnRate: number | null): void {
    this.walking.turn(step, turnRate)
  }
  walkPose(gait: Gait, step: number): void {
    this.walking.pose(gait, step)
  }

  turnRate(): number | null {
    const { state } = this.engine
    const { forced, view, mouse, mode, modeK, captured, explore, rig, camYaw, viewLeads } = state
    if (forced || view || !mouse) return null
    // After a hand that turns the view, out of the orbit, from a talk, and to raise his gun: or he would look past his own
    // shoulder.
    const follows = explore.k > ORBITS || (mode === 'aim' ? modeK > RAISED : captured || viewLeads)
    if (follows) return (angleDelta(rig!.yaw, camYaw) * EXPLORE.turn) / POINTER_TURN.idle
    return mode === 'aim' ? null : pointerRate(state)
  }

  // -------------------------------------------------------------------------------------------------- aim

  aimPoint(): Vector3 {
    const { state, cameras, world } = this.engine
    const { forced, mouse } = state
    const out = this.aimed
    if (forced) return out.copy(forced)
    if (!mouse) return this.firstAim(out)
    const { aimCamera } = cameras
    aimCamera.updateMatrixWorld()
    this.raycaster.setFromCamera(mouse, aimCamera)
    const { ray } = this.raycaster
    const hit = this.castPastHim(ray)
    if (hit?.kind === 'monstre' || hit?.kind === 'cible') return out.copy(hit.point)
    if (hit) return this.aheadOfHim(out.copy(hit.point))
    if (world) return ray.at(OPEN_SKY, out)
    this.targetPlane.constant = state.target?.root.position.z ?? state.dist
    const far = ray.direction.z > 0.001 ? ray.distanceToPlane(this.targetPlane) : null
    if (far !== null && this.lacks(ray.at(clamp(far, 1, AIM_FAR), out)) === 0) return out
    // The target's line doesn't lie before him.
    return ray.at(PAST_TARGET, out)
  }

  /**
   * What stands between the camera and him he doesn't mean: he would turn round and fire into it. Whoever stands beside
   * him he may well mean.
   */
  private castPastHim(ray: Ray): CastHit | null {
    const { state, ground } = this.engine
    const { camYaw, dada } = state
    const { x, z } = dada!.root.position
    const { origin, direction } = ray
    const [sin, cos] = [Math.sin(camYaw), Math.cos(camYaw)]
    const forward = direction.x * sin + direction.z * cos
    const behind = (x - origin.x) * sin + (z - origin.z) * cos
    if (forward < 0.1 || behind <= 0) return this.castAim(ray)
    const level = behind / forward
    const from = Math.max(0, level - BESIDE)
    const past = this.past.copy(ray).recast(from)
    const seen = past.origin
    // It looks down at the ground behind him.
    if (seen.y < ground(seen.x, seen.z)) return this.castAim(ray)
    const hit = this.castAim(past)
    if (!hit || hit.owner || hit.distance >= level - from) return hit
    past.copy(ray).recast(level)
    return seen.y < ground(seen.x, seen.z) ? hit : this.castAim(past)
  }

  /** The camera looks down at the ground behind him too: pointing there, he would swing his gun round. */
  private aheadOfHim(aim: Vector3): Vector3 {
    const { camYaw } = this.engine.state
    const short = this.lacks(aim)
    aim.x += Math.sin(camYaw) * short
    aim.z += Math.cos(camYaw) * short
    return aim
  }

  /** Metres that a point lacks to lie ahead of him. */
  private lacks(point: Vector3): number {
    const { camYaw, dada } = this.engine.state
    const { x, z } = dada!.root.position
    const ahead = (point.x - x) * Math.sin(camYaw) + (point.z - z) * Math.cos(camYaw)
    return Math.max(0, AT_HIS_FEET - ahead)
  }

  castAim(ray: Ray, far = AIM_FAR): CastHit | null {
    return this.engine.targets.cast(ray, far, LEAVES.past)
  }

  /** Before the mouse has moved: at whoever is there, or ahead. */
  private firstAim(out: Vector3): Vector3 {
    const { state, horde } = this.engine
    const who = state.target && state.targetOn ? state.target : horde.list[0]?.c
    if (who) {
      out.setFromMatrixPosition(who.bones.spine.matrixWorld)
      out.y += 0.15
      return out
    }
    const { yaw } = state.rig!
    const { position } = state.dada!.root
    return out
      .set(Math.sin(yaw), 0, Math.cos(yaw))
      .multiplyScalar(AHEAD.far)
      .add(position)
      .setY(position.y + AHEAD.high)
  }

  // ------------------------------------------------------------------------------------------------ mouse

  setMouseFree(free: boolean): void {
    const { state, vp, panels } = this.engine
    state.mouseOff = free
    state.pulled = false
    vp.renderer.domElement.classList.toggle('mouse-off', free)
    if (!free) {
      state.forced = null
      return
    }
    state.forced = state.aim.clone()
    panels.showNote('Souris libérée : cliquez dans la vue pour reprendre')
    if (document.pointerLockElement) document.exitPointerLock()
  }

  private get locked(): boolean {
    return document.pointerLockElement === this.engine.vp.renderer.domElement
  }

  private lockChanged(): void {
    const { state } = this.engine
    state.captured = this.locked
    if (this.locked) {
      state.mouse ??= new Vector2()
      if (state.mouseOff) this.setMouseFree(false)
    } else if (!state.mouseOff && state.dada) this.setMouseFree(true)
  }

  private pointerDown(event: PointerEvent): void {
    const { state, sound, arms, vp } = this.engine
    sound.unlock()
    if (state.mouseOff || !this.locked) {
      event.preventDefault()
      const first = !state.lockAsked
      state.lockAsked = true
      // Some browsers answer with a promise, and refuse right after Escape.
      // A press that a pad or a finger stands behind wants no mouse.
      if (event.isTrusted || first || state.mouseOff)
        Promise.resolve(vp.renderer.domElement.requestPointerLock?.()).catch(() => {})
      if (state.mouseOff) {
        this.setMouseFree(false)
        return
      }
      if (first) return
    }
    if (event.button === 2) this.setMode(state.mode === 'aim' ? 'ready' : 'aim')
    else if (event.button === 0 && !arms.pullTrigger()) {
      state.pulled = gettingReady(this.engine)
      this.pulledAt = state.time
    }
  }

  letPulledGo(): void {
    const { state, life, vp } = this.engine
    state.pulled &&= state.time - this.pulledAt < PULL_KEPT
    if (!state.pulled || gettingReady(this.engine)) return
    state.pulled = false
    if (life.dead) return
    // Pressed again, for all who stand before the engine: by now it may point at a friend.
    const click = { button: 0, buttons: 1, pointerType: 'mouse', cancelable: true }
    vp.renderer.domElement.dispatchEvent(new PointerEvent('pointerdown', click))
  }

  /**
   * Of several buttons, browsers announce only the first that goes down and the last that comes up. Every other is a
   * mere move that names it: here it gets a press of its own, for all who stand before the engine too.
   */
  private followButtons(event: PointerEvent): void {
    if (!event.isTrusted || event.pointerType !== 'mouse') return
    const { state, vp } = this.engine
    const { buttons, button, type, target } = event
    const aims = (buttons & AIM_BIT) > 0
    if (aims !== this.aimButton) {
      this.aimButton = aims
      if (aims) this.raised = state.mode === 'aim' ? null : { time: state.time, shots: state.shots }
      else this.lowerAfterHold()
    }
    const pressed = type === 'pointermove' && (buttons & BUTTON_BITS[button]) > 0
    if (pressed && target === vp.renderer.domElement)
      target.dispatchEvent(new PointerEvent('pointerdown', event))
  }

  /** A short click leaves the gun up. */
  private lowerAfterHold(): void {
    const { state } = this.engine
    const { raised } = this
    this.raised = null
    if (!raised || state.mode !== 'aim') return
    if (state.time - raised.time >= AIM_HELD || state.shots > raised.shots) this.setMode('ready')
  }

  private pointerMove(event: PointerEvent): void {
    const { state, life, vp } = this.engine
    if (state.mouseOff) return
    const { movementX, movementY } = event
    const box = vp.renderer.domElement.getBoundingClientRect()
    state.mouse ??= new Vector2()
    if (this.locked || (state.mode === 'holster' && !life.dead)) {
      const [x, y] = [box.width / 2, box.height / 2]
      const push = this.magnified()
      // A pixel turns the view by the same angle in every window.
      const past = { x: x * EXPLORE.sens, y: y * EXPLORE.sens }
      movePointer(state, (movementX / x) * push, (-movementY / y) * push, past)
    } else {
      state.mouse.x = ((event.clientX - box.left) / box.width) * 2 - 1
      state.mouse.y = 1 - ((event.clientY - box.top) / box.height) * 2
    }
    state.forced = null
  }

  /** Through a scope a pixel of the hand stays a pixel of the picture. */
  private magnified(): number {
    const { state, vp, cameras } = this.engine
    if (!state.scope) return 1
    const half = ({ fov }: PerspectiveCamera) => Math.tan((fov * Math.PI) / 360)
    return half(vp.camera) / half(cameras.aimCamera)
  }

  private wheel(event: WheelEvent): void {
    event.preventDefault()
    const { state, world, range } = this.engine
    // While he runs, Shift makes it scroll sideways.
    const way = Math.sign(event.deltaY || (event.shiftKey ? event.deltaX : 0))
    if (!way) return
    if (world) state.camZoom = clamp((state.camZoom ?? 1) * ZOOM.step ** way, ZOOM.min, ZOOM.max)
    else range.setDistance(state.dist + way * TARGET_DISTANCE.step)
  }

  // ------------------------------------------------------------------------------------------------- keys

  private listen(): void {
    const { vp } = this.engine
    const canvas = vp.renderer.domElement
    addEventListener('keydown', event => this.keyDown(event))
    addEventListener('keyup', event => this.keyUp(event))
    addEventListener('blur', () => this.dropAll())
    document.addEventListener('pointerlockchange', () => this.lockChanged())
    for (const type of ['pointerdown', 'pointermove', 'pointerup'] as const)
      addEventListener(type, event => this.followButtons(event), true)
    canvas.addEventListener('pointerdown', event => this.pointerDown(event))
    canvas.addEventListener('pointermove', event => this.pointerMove(event))
    canvas.addEventListener('contextmenu', event => event.preventDefault())
    // The buttons under the thumb turn the browser's pages.
    canvas.addEventListener('mouseup', event => event.button > 2 && event.preventDefault())
    canvas.addEventListener('wheel', event => this.wheel(event), { passive: false })
  }

  private keyDown(event: KeyboardEvent): void {
    const { state, moves } = this.engine
    const key = keyName(event)
    if (this.struggles(event, key)) return
    if (!state.target) return
    if (moves.key(event)) return
    if (event.ctrlKey || event.metaKey) return
    if (event.altKey) {
      // Beside the keys of a dodge lie those of the browser's menu and of its first page.
      if (!/^f\d/.test(key)) event.preventDefault()
      return
    }
    const held = MOVE_KEYS.get(key)
    if (held) {
      event.preventDefault()
      state.keys.add(held)
      if (event.code) this.pressed.set(event.code, held)
      return
    }
    if (key === 'backspace') event.preventDefault()
    if (key === '+' || key === '=') this.engine.range.setDistance(state.dist + TARGET_DISTANCE.step)
    else if (key === '-' || key === '_') this.engine.range.setDistance(state.dist - TARGET_DISTANCE.step)
    else if (!event.repeat) this.press(key)
  }

  private press(key: string): void {
    const { state, world, panels, range, shooter } = this.engine
    switch (key) {
      case 'escape':
        if (!state.mouseOff) this.setMouseFree(true)
        break
      case 'e':
        this.setMode(state.mode === 'holster' ? 'ready' : 'holster')
        break
      case 'f':
        this.switchTorch()
        break
      case '1':
      case '2':
      case '3':
      case '4':
        this.selectSlot(Number(key))
        break
      case 'x':
        shooter.setSize(CALIBRES[(CALIBRES.indexOf(shooter.size) + 1) % CALIBRES.length])
        panels.refreshStatus()
        break
      case 'p':
        panels.setRetro(!state.retro)
        break
      case 'backspace':
        this.cleanUp()
        break
      case 'h':
        if (world) document.querySelector('.help')?.classList.toggle('faded')
        else range.spawnHuman()
        break
      case 'r':
      case 'n':
      case 'm':
        if (world) panels.showNote(ONLY_ON_RANGE)
        else if (key === 'n') range.spawnMonster()
        else if (key === 'm') range.setWall(!state.wall)
        else {
          range.newTarget()
          range.showTarget(true)
        }
    }
  }

  private switchTorch(): void {
    const { state, panels } = this.engine
    const on = state.torch?.toggle()
    // At the shoulder the lamp says itself that it must wait.
    if (!on || !state.torch?.shouldered) panels.showNote(on ? 'Lampe : allumée' : 'Lampe : éteinte')
    panels.refreshStatus()
  }

  private keyUp(event: KeyboardEvent): void {
    this.engine.moves.letGo(event)
    const held = this.pressed.get(event.code) ?? MOVE_KEYS.get(keyName(event))
    this.pressed.delete(event.code)
    // Another key may still stand for the same.
    if (held && ![...this.pressed.values()].includes(held)) this.engine.state.keys.delete(held)
  }

  private dropAll(): void {
    const { state, moves } = this.engine
    moves.letGo()
    state.keys.clear()
    this.pressed.clear()
    if (!state.mouseOff && state.dada) this.setMouseFree(true)
  }

  /** Held by a monster, the keys to either side tear at it and no longer walk. */
  private struggles(event: KeyboardEvent, key: string): boolean {
    const { state, life } = this.engine
    if (!state.target || life.dead || !life.infest.held || event.ctrlKey || event.metaKey) return false
    const side = SIDE_KEYS.get(key) ?? SIDE_PLACES.get(event.code)
    if (!side) return false
    event.preventDefault()
    const held = MOVE_KEYS.get(key)
    if (held) state.keys.delete(held)
    if (!event.repeat) life.struggle(side)
    return true
  }

  private cleanUp(): void {
    const { state, civ, shooter, holes, shells } = this.engine
    shooter.clearMarks()
    if (civ.target) civ.heal(civ.target)
    holes.clear()
    shells.clear()
    state.impacts?.clear()
    state.footprints?.clear()
  }
}
