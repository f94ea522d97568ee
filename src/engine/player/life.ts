// Dada's life: what monsters take of it, how he tears himself free, how he dies, and how he stands up again.

import { type Bone, type Material, type Mesh, type Object3D, Quaternion, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { ATTACK_DAMAGE } from '../../creatures/civilians/harm'
import { GRAB_CHANCE, Infestation } from '../../creatures/monsters/infestation'
import { clamp, damp, lerp } from '../../shared/maths'
import { between } from '../../shared/random'
import { HitReactor } from '../../wounds/reactions/reactor'
import { type Bounce, either, type Fall, fly, land } from '../fx/falling'
import { CONDITION_LEVELS, ConditionPanel, DEAD_LEVEL } from '../hud/condition'
import { maskLayers } from '../render/see-through'
import type * as T from '../types'

/** Taps that free him at full health and at none; how many are forgotten a second; one on the same side again. */
export const STRUGGLE_TAPS = { min: 6, max: 10, decay: 1.1, same: 0.5 }
export const HELD_SLOW = 0.32
export const RESTART_SAFE_TIME = 2
export const RESTART_CLEAR_RADIUS = 5
/** How far off monsters stand then, and how near the range's edge they may. */
const RESTART_DISTANCE = { least: 5, more: 1.5, edge: 1.5 }

const JOLT_SPRING = { w: 16, zeta: 0.3 }
const TREMOR = 0.012
/** Share of a jolt that each part of the body takes. */
const JOLTED: [bone: string, share: number][] = [
  ['spine', 1],
  ['head', 0.6],
  ['upperarm.L', 0.25],
  ['upperarm.R', 0.25],
]

/** A monster farther than `reach` comes as near as `near` to hold him. */
const GRAB = { reach: 1.05, near: 0.82 }
const DEATH_CAMERA = { radius: 2.1, height: 3.3, turn: 0.1, rate: 1.3, ahead: 3 }
/** Between the death camera and a ceiling, or a wall. */
const CAMERA_GAP = 0.25
const GUN_BOUNCE: Bounce = { up: 0.25, along: 0.5, spin: 0.4, still: 0.35 }
const GUN_GAP = 0.002

const _a = new Vector3()
const _b = new Vector3()
const _hips = new Vector3()
const _q = new Quaternion()
const _r = new Quaternion()

type Attack = keyof typeof GRAB_CHANCE

interface DroppedGun extends Fall {
  gun: Object3D
  /** Its solid points, in its own frame. */
  hull: Vector3[]
}

export class Life implements T.Life {
  readonly vp: T.Viewport
  readonly horde: T.Horde
  readonly dada: () => Character | null
  readonly viewLocked: () => boolean
  readonly dropGun: () => Object3D | null
  readonly onDeath: () => void
  readonly ground: (x: number, z: number, near?: number) => number

  max = 100
  hp = 100
  dead = false
  invincible = false
  safe = 0
  infest: T.Infestation
  time = 0
  taps = 0
  lastSide: T.Side | null = null
  /** 1 at each heartbeat, and at each hit. */
  beatK = 0
  flashK = 0
  shakeK = 0
  /** Angles of the upper body and their speeds; seconds until whoever holds him pulls again. */
  readonly jolt = { th: new Vector3(), om: new Vector3(), next: 0 }
  deathT = 0
  reactor: HitReactor | null = null
  drop: DroppedGun | null = null
  cam: { a: number; pos: Vector3; look: Vector3 } | null = null
  /** Seconds until those who feed on him move him again. */
  twitch = 0
  readonly panel: ConditionPanel
  private readonly lying = new Vector3()

  constructor({
    vp,
    horde,
    dada,
    viewLocked = () => false,
    dropGun = () => null,
    onDeath = () => {},
    ground = () => 0,
  }: T.LifeOptions) {
    this.vp = vp
    this.horde = horde
    this.dada = dada
    this.viewLocked = viewLocked
    this.dropGun = dropGun
    this.onDeath = onDeath
    this.ground = ground
    this.infest = new Infestation({ scene: vp.stage, horde })
    this.panel = new ConditionPanel(this)
    this.hud()
  }

  // ------------------------------------------------------------------------------------------- his state

  get level(): T.Life['level'] {
    if (this.dead) return DEAD_LEVEL
    const share = this.hp / this.max
    return CONDITION_LEVELS.find(({ above }) => share > above)!
  }
  get slow(): number {
    if (this.dead) return 0
    return this.infest.held ? HELD_SLOW : 1
  }
  get need(): number {
    const { min, max } = STRUGGLE_TAPS
    return Math.round(lerp(max, min, this.hp / this.max))
  }

  at(): Vector3 | null {
    const dada = this.dada()
    if (!this.dead || !dada) return null
    const { x, y, z } = this.lying.setFromMatrixPosition(dada.bones.hips.matrixWorld)
    // Down a flight of stairs he may end a storey below where he died.
    return this.lying.setY(this.ground(x, z, y))
  }

  setInvincible(on: boolean): void {
    this.invincible = on
    this.panel.showInvincible(on)
  }

  // --------------------------------------------------------------------------------------- what is done to him

  attack(monster: T.MonsterRecord): string | null {
    if (this.dead) {
      this.infest.grab(monster, { kind: 'both', feed: true })
      return null
    }
    if (monster.brain.state === 'down') {
      this.hurt(between(...ATTACK_DAMAGE.crawl), monster)
      return 'Griffé !'
    }
    const now = monster.anim?.kind
    const kind: Attack = now === 'both' || now === 'bite' ? now : 'swipe'
    const grabbed = Math.random() < GRAB_CHANCE[kind] && this.infest.grab(monster, { kind }) !== null
    const harm = kind === 'both' ? (grabbed ? 'grab' : 'swipe') : kind
    const [least, most] = ATTACK_DAMAGE[harm]
    this.hurt(between(least, most), monster)
    if (grabbed) return kind === 'bite' ? 'Mordu, agrippé !' : 'Agrippé !'
    return kind === 'bite' ? 'Mordu !' : 'Griffé !'
  }

  hurt(amount: number, source: T.Attacker | null = null): number {
    if (this.dead || !(amount > 0)) return 0
    this.flashK = 1
    this.shakeK = Math.max(this.shakeK, 0.8)
    this.flinch(source)
    if (this.invincible || this.safe > 0) return 0
    return this.take(amount, source)
  }

  set(value: unknown): void {
    if (this.dead) return
    this.hp = clamp(Number(value) || 0, 0, this.max)
    if (this.hp <= 0) this.die()
    this.hud()
  }

  heal(): void {
    this.set(this.max)
  }

  private take(amount: number, source: T.Attacker | null): number {
    const taken = Math.min(this.hp, amount)
    this.hp -= taken
    if (this.hp <= 0) this.die(source)
    this.hud()
    return taken
  }

  flinch(source: T.Attacker | null = null): void {
    const dada = this.dada()
    if (!dada) return
    let from = 0
    if (source?.c) {
      const way = _a.subVectors(source.c.root.position, dada.root.position)
      from = Math.atan2(way.x, way.z) - dada.root.rotation.y
    }
    this.jolt.om.add(_a.set(-3 * Math.cos(from), either(1), -2.5 * Math.sin(from)))
  }

  /** True when he is free. */
  struggle(side: T.Side | null = null): boolean {
    const { infest, jolt } = this
    if (this.dead || !infest.held) return false
    this.taps += side && side === this.lastSide ? STRUGGLE_TAPS.same : 1
    this.lastSide = side
    const s = side === 'L' ? 1 : side === 'R' ? -1 : Math.sign(either(1))
    jolt.om.add(_a.set(either(1.5), s * between(1.5, 3), -s * between(0.5, 1.5)))
    this.shakeK = Math.max(this.shakeK, 0.3)
    if (this.taps < this.need) return false
    this.taps = 0
    const grip = infest.first()
    if (grip) infest.release(grip.m, 'struggle')
    return true
  }

  grab(monster: T.MonsterRecord | undefined = this.horde.list[0], kind: T.GripKind = 'both'): T.Grip | null {
    const dada = this.dada()
    if (!dada || !monster) return null
    const here = dada.root.position
    const away = _a.subVectors(monster.c.root.position, here).setY(0)
    const far = away.length()
    if (far > GRAB.reach && this.horde.standing(monster)) {
      this.put(monster, Math.atan2(away.x, away.z), GRAB.near)
    }
    monster.grabCool = 0
    return this.infest.grab(monster, { kind, feed: this.dead })
  }

  /** Stands a monster on the ground that far from Dada, facing him. */
  private put({ c }: T.MonsterRecord, bearing: number, far: number): void {
    const { x, y, z } = this.dada()!.root.position
    const { position, rotation } = c.root
    position.set(x + far * Math.sin(bearing), y, z + far * Math.cos(bearing))
    const { world } = this.horde
    if (world) world.collide(position)
    else position.y = 0
    rotation.y = Math.atan2(x - position.x, z - position.z)
    c.root.updateMatrixWorld()
  }

  // -------------------------------------------------------------------------------------------- each frame

  update(step: number): void {
    const dada = this.dada()
    if (!dada) return
    const { infest } = this
    if (infest.dada !== dada) infest.install(dada)
    this.time += step
    this.safe = Math.max(0, this.safe - step)
    infest.update(step, { dead: this.dead })
    if (!this.dead && !this.invincible && this.safe <= 0) {
      const drained = infest.drain() * step
      if (drained > 0) this.take(drained, infest.first()?.m ?? null)
    }
    if (infest.held && !this.dead) this.taps = Math.max(0, this.taps - STRUGGLE_TAPS.decay * step)
    else {
      this.taps = 0
      this.lastSide = null
    }

    if (this.panel.beat(step, this)) this.beatK = 1
    this.beatK *= Math.exp(-7 * step)
    this.flashK *= Math.exp(-3.5 * step)
    this.shakeK *= Math.exp(-6 * step)
    infest.beat = this.beatK
    if (this.dead) this.deathT += step
    this.fall(step)
    this.hud()
  }

  /** After Dada's own pose. */
  pose(step: number): void {
    const dada = this.dada()
    if (!dada) return
    if (this.reactor) this.poseCorpse(dada, this.reactor, step)
    else this.poseJolted(dada, step)
    this.infest.late(step)
  }

  private poseCorpse({ root }: Character, reactor: HitReactor, step: number): void {
    const anchor = this.infest.held ? this.infest.first()?.links[0]?.anchor : null
    if (anchor) {
      this.twitch -= step
      if (this.twitch <= 0) {
        this.twitch = between(0.7, 1.8)
        const point = root.worldToLocal(anchor.getWorldPosition(_a))
        const dir = _b.set(either(1), 0.6, either(1)).normalize()
        reactor.hit({ bone: boneOf(anchor), point, dir, strength: 0.12 })
      }
    }
    reactor.update(step)
    root.updateMatrixWorld()
  }

  private poseJolted({ root, bones }: Character, step: number): void {
    const { jolt, infest, time } = this
    const { th, om } = jolt
    const { held } = infest
    if (held) {
      jolt.next -= step
      if (jolt.next <= 0) {
        jolt.next = between(0.25, 0.75) / Math.sqrt(Math.max(1, infest.grips.size))
        om.add(_a.set(between(0.8, 2.4) * Math.sign(either(1)), either(1.6), either(1.6)))
      }
    }
    const { w, zeta } = JOLT_SPRING
    const dt = Math.min(step, 1 / 30)
    om.addScaledVector(th, -w * w * dt).multiplyScalar(Math.max(0, 1 - 2 * zeta * w * dt))
    th.addScaledVector(om, dt)
    const turn = _a.copy(th)
    if (held) {
      const tremor = _b.set(Math.sin(31 * time), Math.sin(27 * time + 1), Math.sin(23 * time + 2))
      turn.addScaledVector(tremor, TREMOR)
    }
    if (Math.abs(turn.x) + Math.abs(turn.y) + Math.abs(turn.z) <= 1e-4) return
    const angle = turn.length()
    turn.divideScalar(angle)
    for (const [bone, share] of JOLTED) {
      bones[bone].quaternion.multiply(_q.setFromAxisAngle(turn, angle * share))
    }
    root.updateMatrixWorld()
  }

  camera(camera: T.Viewport['camera'], step: number): void {
    const dada = this.dada()
    if (!dada || this.viewLocked()) return
    if (this.dead) this.orbitCorpse(dada, camera, step)
    const held = this.infest.held && !this.dead
    const k = this.shakeK + (held ? 0.3 + 0.3 * this.beatK : 0)
    if (k <= 0.002) return
    const t = this.time
    const { position } = camera
    position.x += 0.006 * k * Math.sin(41 * t)
    position.y += 0.006 * k * Math.sin(37 * t + 1)
    position.z += 0.006 * k * Math.sin(43 * t + 2)
    camera.rotateX(0.007 * k * Math.sin(29 * t + 0.5))
    camera.rotateY(0.007 * k * Math.sin(33 * t + 1.5))
    camera.rotateZ(0.012 * k * Math.sin(19 * t + 2.5))
  }

  private orbitCorpse({ bones }: Character, camera: T.Viewport['camera'], step: number): void {
    const { radius, height, turn, rate, ahead } = DEATH_CAMERA
    const hips = _hips.setFromMatrixPosition(bones.hips.matrixWorld)
    this.cam ??= {
      a: Math.atan2(camera.position.x - hips.x, camera.position.z - hips.z),
      pos: camera.position.clone(),
      look: new Vector3(0, 0, -ahead).applyQuaternion(camera.quaternion).add(camera.position),
    }
    const { a, pos, look } = this.cam
    const angle = a + turn * this.deathT
    const goal = _a.set(
      hips.x + radius * Math.sin(angle),
      this.at()!.y + height,
      hips.z + radius * Math.cos(angle),
    )
    const k = damp(rate, step)
    pos.lerp(this.before(hips, goal), k)
    camera.position.copy(this.before(hips, _a.copy(pos)))
    camera.lookAt(look.lerp(hips, k))
  }

  /** Draws the camera in before a wall, a ceiling or a slope, seen from his body. */
  private before(body: Vector3, camera: Vector3): Vector3 {
    const blocked = this.horde.world?.blockCamera(body, camera) ?? null
    if (blocked === null) return camera
    return camera
      .sub(body)
      .setLength(Math.max(CAMERA_GAP, blocked - CAMERA_GAP))
      .add(body)
  }

  // -------------------------------------------------------------------------------------- death, and after it

  die(source: T.Attacker | null = null): void {
    const dada = this.dada()
    if (this.dead || !dada) return
    this.dead = true
    this.hp = this.deathT = this.taps = 0
    this.cam = null

    const { root, bones, mesh } = dada
    root.updateMatrixWorld()
    const dir = _a.set(0, 0, 0)
    if (source?.c) dir.subVectors(root.position, source.c.root.position).setY(0)
    if (dir.length() < 1e-3) dir.set(0, 0, -1)
    else dir.applyQuaternion(_q.copy(root.quaternion).invert())
    const point = root.worldToLocal(bones.spine.getWorldPosition(new Vector3()))
    point.y += 0.25
    this.reactor = new HitReactor(dada)
    if (this.horde.world) this.reactor.groundAt = this.ground
    this.reactor.kill({ point, dir: dir.normalize().clone(), strength: 0.7, head: 0.3 })

    // Through his scope nothing of him is seen: what falls from his hand would stay so.
    maskLayers(mesh, false)
    const gun = this.dropGun()
    if (gun) this.letFall(gun, root)
    this.onDeath()
    this.hud()
  }

  private letFall(gun: Object3D, { quaternion }: Object3D): void {
    const hull = solidPoints(gun)
    this.vp.stage.attach(gun)
    const v = new Vector3(0, 0, 0.6).applyQuaternion(quaternion)
    v.add(_a.set(either(0.4), 0.8, either(0.4)))
    this.drop = { gun, hull, v, spin: new Vector3(either(6), either(3), either(6)), rest: false }
  }

  /** The gun that slipped from his hand. */
  fall(step: number): void {
    const { drop, vp } = this
    if (!drop) return
    const { gun, hull, rest } = drop
    if (gun.parent !== vp.stage) {
      this.drop = null
      return
    }
    const { position, quaternion } = gun
    if (rest) {
      // Onto its side.
      const side = _a.set(1, 0, 0).applyQuaternion(quaternion)
      _q.setFromUnitVectors(side, _b.set(0, side.y < 0 ? -1 : 1, 0))
      quaternion.premultiply(_r.identity().slerp(_q, Math.min(1, 6 * step)))
    } else fly(gun, drop, step)
    let lowest = Infinity
    for (const point of hull) lowest = Math.min(lowest, _a.copy(point).applyQuaternion(quaternion).y)
    const floor = this.ground(position.x, position.z) + GUN_GAP
    land(gun, drop, floor - position.y - lowest, GUN_BOUNCE)
  }

  restart(): void {
    this.infest.clear()
    this.dead = false
    this.hp = this.max
    this.reactor = this.cam = this.drop = null
    this.taps = this.deathT = 0
    this.safe = RESTART_SAFE_TIME
    this.jolt.th.set(0, 0, 0)
    this.jolt.om.set(0, 0, 0)
    const dada = this.dada()
    if (dada) this.clearMonsters(dada.root.position)
    this.hud()
  }

  /** Whoever stood over him is some steps off. */
  private clearMonsters(here: Vector3): void {
    const { horde } = this
    const { least, more, edge } = RESTART_DISTANCE
    for (const monster of horde.list) {
      if (!horde.standing(monster)) continue
      const way = _a.subVectors(monster.c.root.position, here).setY(0)
      const far = way.length()
      if (far > RESTART_CLEAR_RADIUS) continue
      const bearing = far < 0.05 ? either(Math.PI) : Math.atan2(way.x, way.z)
      const toEdge = horde.floorR - edge - Math.hypot(here.x, here.z)
      const room = horde.world ? Infinity : Math.max(GRAB.reach, toEdge)
      this.put(monster, bearing, Math.min(least + more * Math.random(), room))
      monster.brain.set('alert')
      monster.brain.goal = here.clone().setY(0)
      monster.brain.cool = 1
      monster.grabCool = 2
    }
  }

  hud(): void {
    this.panel.draw(this)
  }

  stats(): object {
    const { hp, dead, invincible, infest, taps, need, reactor } = this
    const rounded = (x: number) => Number(x.toFixed(2))
    return {
      hp: rounded(hp),
      level: this.level.key,
      dead,
      invincible,
      held: infest.held,
      taps: rounded(taps),
      need,
      drain: rounded(infest.drain()),
      reactor: reactor?.state ?? null,
      ...infest.stats(),
    }
  }
}

function boneOf(anchor: Object3D): string {
  let o: Object3D | null = anchor
  while (o && !(o as Bone).isBone) o = o.parent
  return o?.name ?? 'spine'
}

/** What of a gun can lie on the ground: its flash and its glow can't. */
function solidPoints(gun: Object3D): Vector3[] {
  const found: Vector3[] = []
  gun.updateWorldMatrix(true, true)
  const toGun = gun.matrixWorld.clone().invert()
  gun.traverseVisible(o => {
    const { isMesh, geometry, material } = o as Mesh
    if (!isMesh || [material].flat().some((m: Material) => m.transparent)) return
    const place = toGun.clone().multiply(o.matrixWorld)
    const { position } = geometry.attributes
    for (let i = 0; i < position.count; i++) {
      found.push(new Vector3().fromBufferAttribute(position, i).applyMatrix4(place))
    }
  })
  return found
}
