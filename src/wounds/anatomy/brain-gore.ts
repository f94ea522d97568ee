// What a bullet throws out of a head, and what runs out of it once it lies still. Rides on the brain inside.

import {
  type BufferGeometry,
  Color,
  Float32BufferAttribute,
  Group,
  IcosahedronGeometry,
  InstancedMesh,
  type IUniform,
  Matrix4,
  Mesh,
  MeshPhongMaterial,
  type Object3D,
  Quaternion,
  Vector3,
  type Vector4,
} from 'three'
import { BONE_INDEX } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { clamp, saturate, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { UP } from '../../shared/space'
import { liquidDisc, wetSheen } from '../../shared/wet'
import { bloodFilm } from '../blood/blood-film'
import { poolMaterial } from '../blood/blood-material'
import { hasObstacles, type Obstacle, Surroundings } from '../blood/obstacles'
import { groundHeight, groundNormal, hasGroundProvider, slopeAt } from '../blood/pools'
import { acrossAxis } from '../cutting/prism'
import { skinToWorld } from '../cutting/skin'
import type { CutPlane, Hole, HoleDamage, HolePrism } from '../types'
import type { BrainMaterial } from './organ-material'
import { type BrainOrgan, brainFolds, sphereInto, srgbColor, TriangleSoup } from './organ-shapes'

/**
 * Physics runs in fixed steps, so the result depends little on the frame rate. Twelve of them make
 * 0.1 s, the longest frame that `update` accepts.
 */
const STEP = 1 / 120
const MAX_STEPS = 12
const GRAVITY = 9.81
/**
 * These are also the capacities of the instanced meshes, so the lists must not outgrow them.
 */
const CHUNK_LIMIT = 60
const DROP_LIMIT = 120
const BLOB_LIMIT = 12
/** Fragments that one shot or volley may throw. */
const EVENT_BUDGET = 20
/** Metres of channel; less only grazes the brain. */
const GRAZE = 0.005
/** About where a bullet of calibre 1 leaves. */
const EXIT_RADIUS = 0.0193
/** A head rests when it lies this low and slow, for so many seconds. */
const REST_HEIGHT = 0.35
const REST_SPEED = 0.06
const REST_TIME = 0.5
/** An opening of this radius lets nearly everything out. */
const WIDE_OPEN = 0.085
/** Seconds between blobs, and after the last until all has come to rest. */
const BLOB_EVERY = 0.3
const SETTLING = 6
/**
 * Before the random factor of 0.6 to 1.4, so drops measure from 2.1 to 4.9 mm.
 */
const DROP_RADIUS = 0.0035
/** What is thrown out comes down within so many metres. */
const THROW = 3
/** The pool lies a hair above the ground. */
const POOL_LIFT = 0.0015

interface Particle {
  /** World, as is everything below. */
  p: Vector3
  /**
   * Metres per second.
   */
  v: Vector3
  q: Quaternion
  axis: Vector3
  /** rad/s */
  spin: number
  r: number
  sleep: boolean
  /**
   * Brightness that multiplies the material's colour, from 0.85 to 1.1.
   */
  col: number
  /** Height of the ground that it falls to. */
  g: number
  /** What stands in its way; on a map it looks once it flies. */
  wall: Obstacle | null
  /**
   * Asked once, in the first step of the fall, then let go; the particles of one jet share it.
   */
  around: Surroundings | null
}
interface Blob {
  p: Vector3
  /**
   * Where it was one step ago. A blob stores no velocity: the distance from here to `p` is its
   * motion, so moving either one changes its speed.
   */
  prev: Vector3
  r: number
  /** Still in the opening. */
  held: boolean
  q: Quaternion
  col: number
}
/** All that opens the brain: the area of every hole, and where the widest one is, in bind space. */
interface Opening {
  area: number
  O: Vector3
  /**
   * Unit direction out of the head, whichever end of the channel this is.
   */
  N: Vector3
  r: number
}
interface Ooze {
  /** Share of the brain that comes out, and in how many blobs. */
  F: number
  /**
   * Lowered to `born` when the flow has to stop early.
   */
  N: number
  /**
   * Seconds since it began, and how many blobs have come out so far.
   */
  t: number
  born: number
  /**
   * Mean radius, chosen so that N balls hold the share F of the brain's volume.
   */
  r: number
  /** World; `up` is which way the ground faces there. */
  pool: Vector3 | null
  up: Vector3
  /** The body got up and left it there. */
  left: boolean
  /** What is left shrinks towards this point of bind space. */
  D: Vector3
}
/** The stream that one particle belongs to. */
interface Jet {
  /** 1 out of the exit, -1 back out of the entry. */
  sense: 1 | -1
  /**
   * Half angle in radians, and speed in metres per second before the random factor.
   */
  cone: number
  speed: number
  origin: Vector3
  around: Surroundings | null
  /**
   * Width across the channel over which the starting points are scattered, half of it to either
   * side.
   */
  spread: number
}

/**
 * Scratch objects shared by all instances. `_brain`, `_mouth` and `_outward` carry values from one
 * method to the next within a frame, while `_v` is overwritten by helpers such as `part` and must
 * not hold anything across a call.
 */
const _head = new Matrix4()
const _place = new Matrix4()
const _turn = new Quaternion()
const _size = new Vector3()
const _tint = new Color()
const _brain = new Vector3()
const _mouth = new Vector3()
const _outward = new Vector3()
const _v = new Vector3()

/**
 * Takes a head from shot to rest. `onDamage` measures each new channel, throws particles through
 * `spray` and adds to the `opening`. `update` then waits until the head lies still, starts the
 * ooze, lets blobs out one by one and advances everything in fixed steps before drawing. Particles
 * and blobs live in world space, the opening in bind space, so the head's current matrix links the
 * two. The `drain` uniform tells the brain's material how much has left.
 */
export class BrainGore {
  readonly group = new Group()
  chunks: Particle[] = []
  drops: Particle[] = []
  blobs: Blob[] = []
  opening: Opening | null = null
  ooze: Ooze | null = null
  readonly drain: IUniform<Vector4>
  private readonly shown: Record<'chunks' | 'drops' | 'blobs', InstancedMesh>
  private readonly pool: Mesh
  /**
   * Holes are known by object identity, since a damage record may be handed over again with its
   * old prisms.
   */
  private seen = new WeakSet<Hole>()
  /** Whose amputations tell whether the head is still on its body. */
  private damage: Partial<Pick<HoleDamage, 'cuts'>> = {}
  private budget = 0
  /** Seconds at rest, and where the brain was last. */
  private still = 0
  private last: Vector3 | null = null
  /**
   * Time not yet simulated, carried over to the next frame.
   */
  private acc = 0
  /**
   * Ground height below the brain, used for blobs until the pool has a place.
   */
  private sol = 0

  constructor(
    readonly c: Character,
    readonly brain: BrainOrgan,
    material: BrainMaterial,
    private readonly rng: Generator,
  ) {
    // The material's own uniform object, so its vector is changed in place and not replaced.
    this.drain = material.userData.drain
    const { chunk, drop, blob, cervelle, gouttes, disc, flaque } = kit()
    this.shown = {
      chunks: instances('éclats de cervelle', chunk, cervelle, CHUNK_LIMIT),
      drops: instances('gouttes de sang', drop, gouttes, DROP_LIMIT),
      blobs: instances('cervelle au sol', blob, cervelle, BLOB_LIMIT),
    }
    this.pool = new Mesh(disc, flaque)
    this.pool.name = 'flaque'
    this.pool.receiveShadow = true
    this.group.name = 'cervelle'
    // `draw` writes this matrix itself; with automatic updates three would overwrite it from
    // position, rotation and scale.
    this.group.matrixAutoUpdate = false
    this.group.add(...Object.values(this.shown), this.pool)
    // Needs the meshes and the drain, so it comes last.
    this.reset()
  }

  get active(): boolean {
    // Sleeping particles count too, so this stays true after all has come to rest, until `reset`.
    return this.chunks.length > 0 || this.drops.length > 0 || this.opening !== null
  }

  attach(parent: Object3D | null): void {
    if (parent && this.group.parent !== parent) parent.add(this.group)
  }

  // -------------------------------------------------------------------------------------------- shots

  /** Metres of a channel that lie inside the brain. */
  cross({ hole: { A, B, r, rOut = r } }: HolePrism): number {
    const { C, R } = this.brain
    let inside = 0
    // Samples the middles of 32 equal pieces. A channel of 0.2 m has pieces of 6.25 mm, so there a
    // single hit already exceeds `GRAZE`.
    for (let i = 0; i < 32; i++) {
      const f = (i + 0.5) / 32
      const radius = r + (rOut - r) * f
      _v.lerpVectors(A, B, f).sub(C)
      // Widening the half axes by the channel's radius counts a channel whose edge touches the
      // brain though its axis passes outside. Inside then simply means within the unit sphere.
      _v.set(_v.x / (R.x + radius), _v.y / (R.y + radius), _v.z / (R.z + radius))
      if (_v.lengthSq() <= 1) inside++
    }
    return (inside / 32) * A.distanceTo(B)
  }

  onDamage(
    damage: Pick<HoleDamage, 'prisms'> & Partial<Pick<HoleDamage, 'cuts'>>,
    parent: Object3D | null,
  ): void {
    // Kept by reference, so cuts added to the same record later are noticed by `update`.
    this.damage = damage
    this.attach(parent)
    // One allowance for all prisms of this call; earlier ones in the list take theirs first.
    this.budget = EVENT_BUDGET
    let head: Matrix4 | null = null
    for (const prism of damage.prisms) {
      const { hole, bones } = prism
      if (this.seen.has(hole)) continue
      // Marked before the tests below, so a rejected hole isn't measured again either.
      this.seen.add(hole)
      if (hole.bridge || !bones.includes(BONE_INDEX.head!)) continue
      const length = this.cross(prism)
      if (length <= GRAZE) continue
      // Worked out at most once a call, and only if some channel really reaches the brain.
      head ??= this.headNow()
      this.spray(hole, length, head)
      this.open(hole)
    }
  }

  private headNow(): Matrix4 {
    // The bones must have their present world matrices before the head's bind-to-world matrix is
    // taken from them.
    this.c.root.updateMatrixWorld(true)
    return skinToWorld(this.c, BONE_INDEX.head!, _head)
  }

  private open({ A, B, r, rOut = r, blind }: Hole): void {
    // A blind channel has no exit: it opens at its entry, with the entry's radius and the
    // direction turned back.
    const radius = blind ? r : rOut
    const area = (this.opening?.area ?? 0) + Math.PI * radius * radius
    // A narrower hole adds its area but leaves the outlet where it is; an equally wide one takes
    // the outlet over.
    if (this.opening && radius < this.opening.r) {
      this.opening.area = area
      return
    }
    const N = B.clone()
      .sub(A)
      .normalize()
      .multiplyScalar(blind ? -1 : 1)
    this.opening = { area, O: (blind ? A : B).clone(), N, r: radius }
  }

  /** Throws out what one channel took from the brain, and blood with it. */
  spray({ A, B, r, rOut = r, blind }: Hole, length: number, head: Matrix4): void {
    const { rng, brain, chunks, drops } = this
    const wide = blind ? r : rOut
    // Size relative to a calibre 1 exit.
    const a = wide / EXIT_RADIUS
    // Reaches 1 once the channel spans about 77 % of the brain's length, as 1 / 1.3 = 0.77.
    const deep = saturate((length / (2 * brain.R.z)) * 1.3)
    // With a = 1, a full passage wants 8 fragments; a shallow one is held at 0.35, making 2.8,
    // which the lower limit raises to 5.
    const wanted = clamp((4 + 4 * a) * Math.max(0.35, deep), 5, EVENT_BUDGET)
    const count = Math.min(this.budget, Math.round(wanted))
    if (count <= 0) return
    this.budget -= count
    const volume = Math.min(0.5 * brain.vol, Math.PI * wide * wide * length)
    // The radius of a ball holding one fragment's part of the channel's volume, then reduced for
    // small calibres. For a = 1, 0.15 m of channel and 8 fragments, the ball has 17 mm and the
    // factor 0.55 × 1.15 leaves about 11 mm.
    const size = Math.min(1, 0.4 + 0.15 * a) * 1.15 * Math.cbrt((3 * volume) / (4 * Math.PI * count))

    const entry = A.clone().applyMatrix4(head)
    const exit = B.clone().applyMatrix4(head)
    const forward = exit.clone().sub(entry).normalize()
    // With `beside` this spans the plane across the channel, in which fragments are scattered.
    const across = acrossAxis(forward)
    const beside = forward.clone().cross(across)
    const spread = (width: number) => (rng() - 0.5) * width
    // One height for the whole spray; `fall` asks again where a particle lands, if there is a
    // ground provider.
    const ground = groundHeight(entry.x, entry.z, entry.y)

    const launch = (list: Particle[], limit: number, radius: number, jet: Jet) => {
      const azimuth = TAU * rng()
      // The square root spreads directions evenly over the cone's cross-section; without it they
      // would crowd around the axis.
      const tilt = Math.tan(jet.cone) * Math.sqrt(rng())
      const v = forward
        .clone()
        .multiplyScalar(jet.sense)
        .addScaledVector(across, tilt * Math.cos(azimuth))
        .addScaledVector(beside, tilt * Math.sin(azimuth))
        .normalize()
      // A slight lift, added after normalising, so that the fragments fly in an arc.
      v.y += 0.15
      const p = jet.origin
        .clone()
        .addScaledVector(across, spread(jet.spread))
        .addScaledVector(beside, spread(jet.spread))
      const axis = new Vector3(spread(2), spread(2), spread(2)).normalize()
      list.push({
        p,
        v: v.multiplyScalar(jet.speed * (0.6 + 0.7 * rng())),
        q: new Quaternion().setFromAxisAngle(axis, TAU * rng()),
        axis,
        spin: spread(30),
        r: radius * (0.6 + 0.8 * rng()),
        sleep: false,
        col: 0.85 + 0.25 * rng(),
        g: ground,
        wall: null,
        around: jet.around,
      })
      // The oldest lie at the front and give way to the new ones.
      if (list.length > limit) list.splice(0, list.length - limit)
    }

    const around = (from: Vector3) => (hasObstacles() ? new Surroundings(from, THROW) : null)
    // Both jets are prepared once, so that their particles share a single search for obstacles
    // each.
    const back = { sense: -1, origin: entry, spread: r, around: around(entry) } as const
    const on = { sense: 1, origin: exit, spread: wide, around: around(exit) } as const
    // A fifth of the chunks, on average, come back out of the entry, slower and in a wider cone.
    // For a = 1 that is 1.1 m/s against 2.6 m/s forward.
    for (let i = 0; i < count; i++) {
      const jet: Jet =
        blind || rng() < 0.2
          ? { ...back, cone: 0.7, speed: 0.8 + 0.3 * a }
          : { ...on, cone: 0.35 + 0.06 * a, speed: 2 + 0.6 * a }
      launch(chunks, CHUNK_LIMIT, size, jet)
    }
    for (let i = 0; i < 2 * count; i++) {
      const jet: Jet =
        blind || rng() < 0.25
          ? { ...back, cone: 0.6, speed: 1.2 + 0.6 * a }
          : { ...on, cone: 0.6, speed: 2.5 + 0.6 * a }
      launch(drops, DROP_LIMIT, DROP_RADIUS, jet)
    }
    this.draw()
  }

  // ------------------------------------------------------------------------------------------- frames

  update(dt: number, parent: Object3D | null): void {
    this.attach(parent)
    if (!this.active) return
    const head = this.headNow()
    // A matrix with NaN or infinity would spread into positions that persist from frame to frame.
    if (!head.elements.every(Number.isFinite)) return
    const step = clamp(dt, 0, 0.1)
    _brain.copy(this.brain.C).applyMatrix4(head)
    this.sol = groundHeight(_brain.x, _brain.z, _brain.y)
    // Before the watch for rest, so that a head cut off in the meantime can't begin to run out.
    if (this.damage.cuts?.some(isBeheading)) this.loseHead()
    // When this starts the ooze, the next line already lets the first blob out in the same frame.
    if (this.opening && !this.ooze) this.watchForRest(step)
    if (this.ooze) this.runOut(this.ooze, step, head)
    if (this.settled()) return

    this.acc += step
    // The tiny addition keeps a rounding error from losing a step: a frame of 1/60 s should give
    // 2, not 1.99… cut down to 1.
    let steps = Math.floor(this.acc / STEP + 1e-9)
    if (steps > MAX_STEPS) {
      // Time beyond the limit is dropped, not caught up later.
      steps = MAX_STEPS
      this.acc = 0
    } else this.acc = Math.max(0, this.acc - steps * STEP)
    for (let i = 0; i < steps; i++) this.step(STEP, head)
    this.draw()
  }

  /** The body's bone stays where the head was: nothing more runs out there, and what hung from it falls. */
  private loseHead(): void {
    const { ooze, blobs } = this
    // Without an opening the watch for rest isn't reached any more; particles in flight go on
    // falling.
    if (!ooze) this.opening = null
    else {
      // No blob is due from here on, while those already out keep moving.
      ooze.N = ooze.born
      for (const blob of blobs) blob.held = false
    }
  }

  /** The body gets up: what ran out of it stays where it lies. */
  letGo(): void {
    const { ooze, blobs } = this
    // The rest has to be earned anew, from a new position.
    this.still = 0
    this.last = null
    // If nothing has run out yet, the opening stays and may still flow where the body next lies
    // still.
    if (!ooze) return
    ooze.N = ooze.born
    // From now on the skull no longer pushes the blobs away, wherever the head goes.
    ooze.left = true
    for (const blob of blobs) blob.held = false
  }

  private watchForRest(dt: number): void {
    // The first call only records a position, and a frame without duration can't give a speed.
    if (this.last && dt > 0) {
      const resting = _brain.y - this.sol < REST_HEIGHT && _brain.distanceTo(this.last) / dt < REST_SPEED
      // One frame too high or too fast starts the count again.
      this.still = resting ? this.still + dt : 0
    }
    this.last = (this.last ?? new Vector3()).copy(_brain)
    if (this.still >= REST_TIME) this.startOoze()
  }

  private settled(): boolean {
    const { chunks, drops, ooze } = this
    // Blobs have no sleep flag, so time decides for them: with 5 blobs the simulation runs for 0.3
    // × 5 + 6 = 7.5 s after the flow begins.
    if (ooze && (ooze.born < ooze.N || ooze.t <= BLOB_EVERY * ooze.N + SETTLING)) return false
    return chunks.every(({ sleep }) => sleep) && drops.every(({ sleep }) => sleep)
  }

  startOoze(): void {
    const { opening, brain } = this
    if (!opening) return
    // The radius of one hole with the area of all together, against `WIDE_OPEN`. One exit of
    // 0.0193 m gives 0.227; two of them give √2 times that, 0.321.
    const F = clamp(Math.sqrt(opening.area / Math.PI) / WIDE_OPEN, 0.15, 0.92)
    // From 4 blobs at the smallest share to 10 at the largest.
    const N = clamp(Math.round(3 + 8 * F), 3, BLOB_LIMIT)
    const r = Math.cbrt((3 * brain.vol * F) / (4 * Math.PI * N))
    // Six tenths of the way from the brain's centre to the widest hole.
    const D = brain.C.clone().lerp(opening.O, 0.6)
    this.ooze = { F, N, r, t: 0, born: 0, pool: null, up: UP, left: false, D }
  }

  private runOut(ooze: Ooze, dt: number, head: Matrix4): void {
    const { F, N, D } = ooze
    ooze.t += dt
    if (ooze.born >= N) return
    // A long frame may owe several blobs. The loop ends because `spawnBlob` raises `born`, which
    // needs an opening; `loseHead` therefore removes the opening only while there is no ooze.
    while (ooze.born < N && ooze.t >= ooze.born * BLOB_EVERY) this.spawnBlob(head)
    // Grows by F / N with each blob, so the brain shrinks in step with what has come out.
    this.drain.value.set(D.x, D.y, D.z, Math.min(0.97, (F * ooze.born) / N))
  }

  spawnBlob(head: Matrix4): void {
    const { ooze, opening, rng, blobs } = this
    if (!ooze || !opening) return
    this.findMouth(opening, head)
    const r = ooze.r * (0.8 + 0.4 * rng())
    // Begins a little inside the hole and is then drawn out to just beyond it.
    const p = _mouth.clone().addScaledVector(_outward, -0.4 * r)
    // Only the newest hangs in the opening; its predecessors are released to slide.
    for (const blob of blobs) blob.held = false
    // Its `prev` lies 3 mm further in, which sets it moving outwards in the first step.
    blobs.push({
      p,
      prev: p.clone().addScaledVector(_outward, -0.003),
      r,
      held: true,
      // About the vertical, so that it flattens downwards.
      q: new Quaternion().setFromAxisAngle(UP, TAU * rng()),
      col: 0.9 + 0.2 * rng(),
    })
    ooze.born++
    // The first blob fixes the pool's place and slope, and later ones don't move them even if the
    // head does.
    if (ooze.pool) return
    const { x, y, z } = _mouth
    const ground = groundHeight(x, z, y)
    ooze.pool = new Vector3(x, ground + POOL_LIFT, z)
    ooze.up = groundNormal(x, z, ground).clone()
    this.pool.quaternion.copy(slopeAt(x, z, ground))
  }

  private findMouth({ O, N }: Opening, head: Matrix4): void {
    _mouth.copy(O).applyMatrix4(head)
    // Turned only, not shifted, and of unit length again.
    _outward.copy(N).transformDirection(head)
  }

  step(h: number, head: Matrix4): void {
    for (const chunk of this.chunks) if (!chunk.sleep) this.fall(chunk, h, false)
    for (const drop of this.drops) if (!drop.sleep) this.fall(drop, h, true)
    if (!this.opening || !this.blobs.length) return
    // `slide` reads the mouth and the brain's centre from the scratch vectors, so they must be set
    // just before it.
    this.findMouth(this.opening, head)
    _brain.copy(this.brain.C).applyMatrix4(head)
    this.slide(h)
  }

  private fall(it: Particle, h: number, drop: boolean): void {
    const { p, v, r } = it
    if (it.around) {
      // The search waits until here, when the particle has its own direction of flight.
      it.wall = it.around.towards(_v.copy(v).normalize())
      it.around = null
    }
    v.y -= GRAVITY * h
    p.addScaledVector(v, h)
    if (it.wall) stopAt(it.wall, it)
    it.q.premultiply(_turn.setFromAxisAngle(it.axis, it.spin * h))
    const above = drop ? r : 0.8 * r
    if (p.y > it.g + above) return
    // It may have flown off the edge of what it started over.
    if (hasGroundProvider()) it.g = groundHeight(p.x, p.z, p.y + 0.3)
    // Asked twice on purpose: if the ground found here lies lower, the particle falls on.
    if (p.y > it.g + above) return
    p.y = it.g + above
    // A chunk rebounds with a quarter of its speed, so 2 m/s down becomes 0.5 m/s up; a drop
    // sticks.
    if (v.y < 0) v.y *= drop ? 0 : -0.25
    v.x *= drop ? 0.3 : 0.5
    v.z *= drop ? 0.3 : 0.5
    it.spin *= 0.6
    // 0.04 is the square of 0.2 m/s: a faster chunk bounces on, while a drop sleeps at its first
    // contact.
    if (!drop && v.lengthSq() >= 0.04) return
    it.sleep = true
    // Heights that suit the flattened shapes `draw` gives to sleepers. The random part keeps
    // overlapping drops out of one common plane.
    p.y = it.g + (drop ? 0.0012 + 0.0004 * this.rng() : 0.42 * r)
    // Turned about the vertical alone, or the flattening would tilt the shape out of the ground.
    it.q.setFromAxisAngle(UP, TAU * this.rng())
  }

  /** The blobs hang together as a soft chain, slide down the skull and come to lie on the ground. */
  private slide(h: number): void {
    const { blobs } = this
    const left = this.ooze?.left
    // Distance from the brain's centre to the mouth, taken as the radius of a ball that the blobs
    // slide around.
    const skull = Math.max(0.05, _mouth.distanceTo(_brain))
    for (const { p, prev } of blobs) {
      // The last step's motion, slightly damped and limited to 2 m/s, which is 16.7 mm in a step
      // of 1/120 s.
      _v.subVectors(p, prev)
        .multiplyScalar(0.985)
        .clampLength(0, 2 * h)
      prev.copy(p)
      p.add(_v)
      p.y -= GRAVITY * h * h
    }
    // Correcting one distance disturbs others, so the corrections are repeated to approach a
    // common solution.
    for (let pass = 0; pass < 4; pass++) {
      for (let i = 1; i < blobs.length; i++) {
        const [a, b] = [blobs[i - 1]!, blobs[i]!]
        const rest = 0.75 * (a.r + b.r)
        const apart = a.p.distanceTo(b.p)
        // Each end moves by a quarter of the excess, closing half the gap. Two blobs of 20 mm rest
        // at 30 mm; at 40 mm apart they come to 35 mm.
        if (apart > rest) part(a.p, b.p, apart, -0.25 * (apart - rest))
      }
      for (const [i, blob] of blobs.entries()) {
        const { p, prev, r, held } = blob
        // Halfway to a point just outside the hole in each pass, so the blob follows a moving head
        // softly.
        if (held) p.lerp(_v.copy(_mouth).addScaledVector(_outward, 0.3 * r), 0.5)
        for (let k = i + 1; k < blobs.length; k++) {
          const other = blobs[k]!
          const least = 0.8 * (r + other.r)
          const apart = p.distanceTo(other.p)
          // Here the whole overlap is removed at once, half by each: blobs of 20 mm that are 28 mm
          // apart move out to 32 mm.
          if (apart < least) part(p, other.p, apart, 0.5 * (least - apart))
        }
        const away = p.distanceTo(_brain)
        const least = skull + 0.3 * r
        // Pushed out along the line from the centre; the held blob is exempt because it sits in
        // the hole, and a blob at the very centre has no direction.
        if (!held && !left && away < least && away > 1e-6)
          p.sub(_brain)
            .multiplyScalar(least / away)
            .add(_brain)
        // The ground comes last for each blob, after the pushes of the chain and the skull.
        const rest = this.groundUnder(p) + 0.5 * r
        if (p.y >= rest) continue
        p.y = rest
        // Friction: drawing `prev` closer takes 60 % of the sideways speed, and four passes on the
        // ground leave under 3 %.
        prev.x += 0.6 * (p.x - prev.x)
        prev.z += 0.6 * (p.z - prev.z)
      }
    }
  }

  /** What ran out lies on the slope that it ran onto, wherever the head is by now. */
  private groundUnder({ x, z }: Vector3): number {
    const { ooze, sol } = this
    if (!ooze?.pool) return sol
    const { pool, up } = ooze
    // Height of the tilted plane through the pool's origin. With up.x / up.y = −0.3, a point 1 m
    // further along x lies 0.3 m higher.
    return pool.y - POOL_LIFT - (up.x * (x - pool.x) + up.z * (z - pool.z)) / up.y
  }

  // ------------------------------------------------------------------------------------------ drawing

  draw(): void {
    const { chunks, drops, blobs, shown, group } = this
    // Sleepers are pressed flat and wide; in flight they keep their round scale.
    show(shown.chunks, chunks, ({ r, sleep }) =>
      sleep ? _size.set(1.3 * r, 0.45 * r, 1.3 * r) : _size.setScalar(r),
    )
    show(shown.drops, drops, ({ r, sleep }) =>
      sleep ? _size.set(2.4 * r, 0.12 * r, 2.4 * r) : _size.setScalar(r),
    )
    show(shown.blobs, blobs, ({ p, r }) => {
      // How far the centre is above the ground, in radii. At 0.5 the blob is half as high and 1.41
      // times as wide, which keeps its volume.
      const f = clamp((p.y - this.groundUnder(p)) / r, 0.5, 1)
      return _size.set(r / Math.sqrt(f), r * f, r / Math.sqrt(f))
    })
    this.drawPool()
    // Cancels the parent's transform, so that instances placed in world coordinates appear there.
    if (group.parent) group.matrix.copy(group.parent.matrixWorld).invert()
    group.matrixWorldNeedsUpdate = true
  }

  private drawPool(): void {
    const { pool, ooze, blobs } = this
    pool.visible = Boolean(ooze?.pool)
    if (!ooze?.pool) return
    // Spreads towards a final radius that depends on the share: 0.15 m for F = 0.227, with 63 % of
    // it reached after 2.5 s. The lower bound avoids a scale of zero.
    const radius = Math.max(0.001, (0.1 + 0.22 * ooze.F) * (1 - Math.exp(-ooze.t / 2.5)))
    pool.scale.set(radius, 1, radius)
    pool.position.copy(ooze.pool)
    if (!blobs.length) return
    const mean = _v.set(0, 0, 0)
    for (const { p } of blobs) mean.addScaledVector(p, 1 / blobs.length)
    // Halfway between where the flow began and the middle of the blobs, then set back onto the
    // slope.
    pool.position.x = (ooze.pool.x + mean.x) / 2
    pool.position.z = (ooze.pool.z + mean.z) / 2
    pool.position.y = this.groundUnder(pool.position) + POOL_LIFT
  }

  // ----------------------------------------------------------------------------------------- lifetime

  reset(): void {
    this.chunks = []
    this.drops = []
    this.blobs = []
    this.opening = null
    this.ooze = null
    this.still = this.acc = 0
    this.last = null
    // Holes already dealt with count as new again after this.
    this.seen = new WeakSet()
    this.damage = {}
    this.drain.value.set(0, 0, 0, 0)
    // Brings the instance counts to zero and hides the pool.
    this.draw()
  }

  dispose(): void {
    // Frees only the instance buffers; geometries and materials belong to the shared kit and may
    // serve other heads.
    for (const mesh of Object.values(this.shown)) mesh.dispose()
    this.group.clear()
    this.group.removeFromParent()
  }
}

const isBeheading = ({ bone }: CutPlane) => bone === 'head'

/** It strikes a wall and drops down along it. */
function stopAt({ point, normal }: Obstacle, { p, v, r }: Particle): void {
  // How far the ball reaches behind the wall's plane: with a radius of 10 mm and its centre 4 mm
  // in front, 6 mm.
  const inside = normal.dot(point) + r - normal.dot(p)
  const into = v.dot(normal)
  // One that is already moving away is left alone, or it would lose speed again in each step near
  // the wall.
  if (inside <= 0 || into >= 0) return
  p.addScaledVector(normal, inside)
  v.addScaledVector(normal, -into).multiplyScalar(0.3)
}

/** Moves two points by this much each, away from one another. */
function part(a: Vector3, b: Vector3, apart: number, by: number): void {
  // Points that coincide have no direction to part in. A negative `by` draws them together
  // instead.
  if (apart < 1e-9) return
  _v.subVectors(b, a).multiplyScalar(by / apart)
  a.sub(_v)
  b.add(_v)
}

function show<T extends { p: Vector3; q: Quaternion; col: number }>(
  mesh: InstancedMesh,
  list: T[],
  size: (it: T) => Vector3,
): void {
  // `size` may return the same scratch vector for each item, as it is used up before the next
  // call.
  for (const [i, it] of list.entries()) {
    mesh.setMatrixAt(i, _place.compose(it.p, it.q, size(it)))
    mesh.setColorAt(i, _tint.setScalar(it.col))
  }
  mesh.count = list.length
  // Nothing is drawn at a count of zero, so there is nothing to upload.
  if (!list.length) return
  mesh.instanceMatrix.needsUpdate = true
  mesh.instanceColor!.needsUpdate = true
}

function instances(name: string, geometry: BufferGeometry, material: MeshPhongMaterial, limit: number) {
  const mesh = new InstancedMesh(geometry, material, limit)
  mesh.name = name
  // Instances fly far from where the group began, so culling by a stale bounding sphere could hide
  // them.
  mesh.frustumCulled = false
  mesh.castShadow = true
  mesh.receiveShadow = true
  // With colours from the start, its shader doesn't change at the first shot.
  for (let i = 0; i < limit; i++) mesh.setColorAt(i, _tint.setScalar(1))
  mesh.count = 0
  return mesh
}

// ---------------------------------------------------------------------------------------- shared things

function makeKit() {
  return {
    chunk: foldedBall(0, 0.3, 2.1),
    blob: foldedBall(1, 0.12, 0.4),
    drop: new IcosahedronGeometry(1, 0) as BufferGeometry,
    disc: liquidDisc(0.002, 12),
    cervelle: wetSheen(
      new MeshPhongMaterial({
        name: 'cervelle',
        map: bloodFilm(),
        vertexColors: true,
        flatShading: true,
        shininess: 45,
        specular: '#5a4040',
      }),
      0.5,
    ),
    gouttes: new MeshPhongMaterial({
      name: 'gouttes',
      color: '#6e0906',
      flatShading: true,
      shininess: 60,
      specular: '#553030',
    }),
    flaque: poolMaterial('flaque', '#3c0403'),
  }
}

/**
 * Built on first use and then shared by all instances, which is why none of them may dispose of
 * it.
 */
let _kit: ReturnType<typeof makeKit> | null = null
const kit = () => (_kit ??= makeKit())

/** A ball with the furrows of a brain, dark in them and pale on the ridges. */
function foldedBall(level: number, depth: number, phase: number): BufferGeometry {
  const soup = new TriangleSoup()
  const furrow = srgbColor(0.5, 0.34, 0.36)
  const ridge = srgbColor(0.86, 0.68, 0.68)
  const fold = (p: Vector3) => brainFolds(_v.copy(p).normalize(), phase)
  // Folds push the surface out or in along its direction. The colour follows the mean fold of a
  // triangle's corners: −1 gives the furrow's colour, 0 the middle and 1 the ridge's.
  sphereInto(
    soup,
    new IcosahedronGeometry(1, level),
    direction => direction.clone().multiplyScalar(1 + depth * fold(direction)),
    (a, b, c) => furrow.clone().lerp(ridge, saturate(0.5 + (fold(a) + fold(b) + fold(c)) / 6)),
  )
  const geometry = soup.build(() => 0)
  // These balls are placed by instance matrices and not by bones, so the skinning data goes.
  geometry.deleteAttribute('skinIndex')
  geometry.deleteAttribute('skinWeight')
  const { position } = geometry.attributes
  // Texture coordinates come straight from the position, with y mixed into both so that no axis is
  // left without variation.
  const uvs = Array.from({ length: position!.count }, (_, i) => {
    const [x, y, z] = [position!.getX(i), position!.getY(i), position!.getZ(i)]
    return [0.3 * x + 0.2 * y, 0.3 * z - 0.2 * y]
  })
  geometry.setAttribute('uv', new Float32BufferAttribute(uvs.flat(), 2))
  return geometry
}
