// Loops of gut that hang out of a belly torn wide open: they swing with the body, drape over its legs, lie on the
// ground, and get back in only the way they came. Rides on the intestines inside.

import {
  BufferAttribute,
  BufferGeometry,
  type Color,
  Matrix4,
  Mesh,
  MeshPhongMaterial,
  type Object3D,
  Vector3,
} from 'three'
import { BONE_INDEX } from '../../characters/rig'
import type { Character, Side } from '../../characters/types'
import { clamp, lerp, ramp, saturate, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { UP } from '../../shared/space'
import { bloodFilm } from '../blood/blood-film'
import { groundHeight } from '../blood/pools'
import { prismContains } from '../cutting/prism'
import { skinToWorld } from '../cutting/skin'
import type { HoleDamage, HolePrism } from '../types'
import type { CavityMap } from './cavity-map'
import { type IntestinesOrgan, srgbColor, type TubeFrame, tubeFrames } from './organ-shapes'

const GUT_RADIUS = 0.0125
const LINK = 0.03
/** Metres of each loop, for a body of 1.78 m. */
const LOOP_LENGTHS = [0.85, 0.5, 0.65]
/** Where each loop hangs in the opening and how wide apart its ends are, in radii of the opening. */
const LOOP_HEIGHTS = [0, 0.35, -0.3]
const LOOP_WIDTHS = [0.45, 0.2, 0.6]
/** Square metres of opening from which guts come out, and for each loop beyond two. */
const SPILL_AREA = 0.0036
const LOOP_AREA = 0.002

const STEP = 1 / 240
const MAX_STEPS = 24
const PASSES = 6
const GRAVITY = 9.81
/** m/s */
const TOP_SPEED = 3
const DAMPING = 0.998
/** Particles two apart stay this far from one another. */
const BEND_MIN = 1.4 * LINK
const BEND_MAX = 1.93 * LINK
const BEND_STIFFNESS = 0.05

/** A body that moves this much in a frame wakes them. */
const WAKE = 0.0015
const CHECK_EVERY = 0.25
const CHECK_TOLERANCE = 0.005
/** Seconds of calm from which the swing dies down, until when, and after which they sleep. */
const CALM_FROM = 0.4
const CALM_TO = 1.6
const SLEEP_AFTER = 2.2

const CELL = 0.01
const SIDES = 6
/** Metres that one tile of the blood on them covers. */
const FILM = 0.2

/** A patch of belly just under the skin. */
interface BellyCell {
  p: Vector3
  /** Outward. */
  n: Vector3
  /** Square metres of skin. */
  w: number
}
interface BellyGrid {
  columns: number
  rows: number
  /** Row by row; null where the belly turns to the side. */
  cells: (BellyCell | null)[]
}

export interface BellyOpening {
  area: number
  /** Bind space. */
  O: Vector3
  N: Vector3
  rho: number
}
interface Zone extends BellyOpening {
  bone: number
}

/** A segment that moves with a bone: in bind space, and in the world a frame ago, now, and in this substep. */
interface Moving {
  bone: number
  bind: [Vector3, Vector3]
  w0: [Vector3, Vector3]
  w1: [Vector3, Vector3]
  w: [Vector3, Vector3]
  /** Where it was when the loops last moved. */
  rest: [Vector3, Vector3]
  /** Its places in the world are known. */
  placed: boolean
}
interface LegCapsule extends Moving {
  radius: number
  /** Shot off, or all but a stump of it. */
  gone: boolean
}
/** A rope of particles between two anchors inside the belly. */
interface Loop extends Moving {
  n: number
  /** World positions, now and a substep ago. */
  P: Float64Array
  Q: Float64Array
  zone: Zone
  col: Color[]
  /** Two for each particle but the last. */
  rings: Vector3[]
  frames: TubeFrame[]
}

const _p = new Vector3()
const _q = new Vector3()
const _away = new Vector3()
const _axis = new Vector3()

const pair = (): [Vector3, Vector3] => [new Vector3(), new Vector3()]
const moving = (bone: number, a: Vector3, b: Vector3): Moving => ({
  bone,
  bind: [a, b],
  w0: pair(),
  w1: pair(),
  w: pair(),
  rest: pair(),
  placed: false,
})

export class GutSpill {
  readonly k: number
  readonly belly: BellyGrid
  readonly legs: LegCapsule[]
  readonly mesh: Mesh<BufferGeometry, MeshPhongMaterial>
  zones: Zone[] = []
  loops: Loop[] = []
  /** Of the last opening that was measured. */
  area = 0
  asleep = false
  /** Height of the ground below the hips. */
  sol = 0
  /** Whose amputations tell which legs are left to lie on. */
  private damage: Partial<Pick<HoleDamage, 'cuts'>> = {}
  private acc = 0
  private calmT = 0
  private damping = DAMPING
  private snapshot: Float64Array | null = null
  private quiet = 0
  private sinceCheck = 0
  /** Rings that the geometry has room for. */
  private cap = 0
  /** By skin index: into the world, and back. */
  private readonly M = new Map(
    [BONE_INDEX.hips!, BONE_INDEX.spine!].map(bone => [bone, { out: new Matrix4(), back: new Matrix4() }]),
  )

  constructor(
    readonly c: Character,
    readonly F: CavityMap,
    boneOf: ArrayLike<number>,
    { yF, yT, xc, Rc }: IntestinesOrgan,
    private readonly rng: Generator,
  ) {
    this.k = c.rig.H / 1.78
    this.belly = bellyGrid(F, yF - 0.015, yT + 0.03, xc + Rc + 0.02)
    this.legs = legCapsules(c, boneOf)
    this.mesh = new Mesh(new BufferGeometry(), spilledGutMaterial())
    this.mesh.name = 'intestins sortis'
    this.mesh.frustumCulled = false
    this.mesh.matrixAutoUpdate = false
    this.mesh.castShadow = true
    this.mesh.receiveShadow = true
    this.mesh.visible = false
  }

  // -------------------------------------------------------------------------------------------- wounds

  /** The largest opening in the belly. */
  measure({ prisms }: Pick<HoleDamage, 'prisms'>): BellyOpening | { area: 0 } {
    const { columns, cells } = this.belly
    const through = prisms.filter(({ bones }) => bones.some(bone => this.M.has(bone)))
    const open = cells.map(cell => cell !== null && through.some(prism => opens(prism, cell.p)))
    let best: BellyCell[] = []
    let area = 0
    for (let start = 0; start < cells.length; start++) {
      if (!open[start]) continue
      open[start] = false
      const region = [start]
      for (const i of region) {
        const column = i % columns
        const around = [i - columns, i + columns]
        if (column > 0) around.push(i - 1)
        if (column < columns - 1) around.push(i + 1)
        for (const next of around) {
          if (!open[next]) continue
          open[next] = false
          region.push(next)
        }
      }
      const torn = region.map(i => cells[i]!)
      const size = torn.reduce((sum, { w }) => sum + w, 0)
      if (size <= area) continue
      area = size
      best = torn
    }
    if (!best.length) return { area: 0 }
    const O = new Vector3()
    const N = new Vector3()
    for (const { p, n, w } of best) {
      O.addScaledVector(p, w / area)
      N.addScaledVector(n, w)
    }
    return { area, O, N: N.normalize(), rho: Math.sqrt(area / Math.PI) }
  }

  onDamage(damage: Pick<HoleDamage, 'prisms'> & Partial<Pick<HoleDamage, 'cuts'>>): void {
    this.damage = damage
    this.wake()
    const opening = this.measure(damage)
    this.area = opening.area
    if (!('O' in opening) || opening.area < SPILL_AREA) return
    let zone = this.zones.find(({ O, rho }) => O.distanceTo(opening.O) < rho + opening.rho)
    if (zone) Object.assign(zone, opening)
    else {
      zone = { ...opening, bone: this.F.bone(opening.O) }
      this.zones.push(zone)
    }
    // A hair more, since 0.0056 less 0.0036 is just short of 0.002.
    const wanted = Math.min(3, 2 + Math.floor((opening.area - SPILL_AREA) / LOOP_AREA + 1e-9))
    if (this.loops.length >= wanted) return
    this.c.root.updateMatrixWorld(true)
    while (this.loops.length < wanted) this.addLoop(zone, this.loops.length)
  }

  /** Starts as a coil that bulges out of the opening. */
  addLoop(zone: Zone, i: number): void {
    const { O, N, rho, bone } = zone
    const side = UP.clone().cross(N).normalize()
    const along = N.clone().cross(side)
    const n = Math.max(8, Math.round((LOOP_LENGTHS[i]! * this.k) / LINK))
    const centre = O.clone()
      .addScaledVector(N, -0.05)
      .addScaledVector(along, rho * LOOP_HEIGHTS[i]!)
    const half = rho * LOOP_WIDTHS[i]!
    const A = centre.clone().addScaledVector(side, half)
    const B = centre.clone().addScaledVector(side, -half)
    const coil = Math.min(0.55 * rho, 0.022)
    const turns = Math.min(10, (0.5 * n * LINK) / (TAU * coil * 0.64))

    const toWorld = skinToWorld(this.c, bone)
    const P = new Float64Array(3 * n)
    for (let j = 0; j < n; j++) {
      const s = j / (n - 1)
      const bulge = Math.sin(Math.PI * s)
      const angle = TAU * turns * s
      _p.lerpVectors(A, B, s)
        .addScaledVector(N, 0.075 * bulge)
        .addScaledVector(side, Math.cos(angle) * coil * bulge)
        .addScaledVector(along, Math.sin(angle) * coil * bulge)
        .applyMatrix4(toWorld)
        .toArray(P, 3 * j)
    }
    this.loops.push({
      ...moving(bone, A, B),
      n,
      P,
      Q: P.slice(),
      zone,
      col: Array.from({ length: n }, () =>
        srgbColor(0.92, 0.58, 0.57).multiplyScalar(0.85 + 0.2 * this.rng()),
      ),
      rings: Array.from({ length: 2 * n - 1 }, () => new Vector3()),
      frames: [],
    })
    this.mesh.visible = true
    this.wake()
  }

  // -------------------------------------------------------------------------------------------- frames

  update(dt: number, parent: Object3D | null): void {
    if (parent && this.mesh.parent !== parent) parent.add(this.mesh)
    if (!this.loops.length) return
    this.followBody()
    if (this.loops.some(hasMoved) || this.legs.some(hasMoved)) this.wake()
    else this.calmT += dt
    if (this.asleep) return
    this.loops.forEach(noteRest)
    this.legs.forEach(noteRest)

    this.damping = DAMPING * (1 - ramp((this.calmT - CALM_FROM) / (CALM_TO - CALM_FROM)))
    this.acc += clamp(dt, 0, 0.1)
    let steps = Math.floor(this.acc / STEP + 1e-9)
    if (steps > MAX_STEPS) {
      steps = MAX_STEPS
      this.acc = 0
    } else this.acc = Math.max(0, this.acc - steps * STEP)
    for (let i = 0; i < steps; i++) this.step((i + 1) / steps)
    this.draw(parent)
    this.settle(dt)
    if (this.calmT > SLEEP_AFTER) this.asleep = true
  }

  private followBody(): void {
    const { c, M } = this
    c.root.updateMatrixWorld(true)
    for (const [bone, { out, back }] of M) back.copy(skinToWorld(c, bone, out)).invert()
    const { hips } = c.bones
    if (hips) {
      _p.setFromMatrixPosition(hips.matrixWorld)
      this.sol = groundHeight(_p.x, _p.z, _p.y)
    }
    for (const loop of this.loops) follow(loop, M.get(loop.bone)!.out)
    const { cuts = [] } = this.damage
    for (const leg of this.legs) {
      const gone = cuts.some(({ sub, bi, t }) => sub.has(leg.bone) && (bi !== leg.bone || t < 0.5))
      if (gone !== leg.gone) this.wake()
      leg.gone = gone
      if (!gone) follow(leg, skinToWorld(c, leg.bone, _leg))
    }
  }

  wake(): void {
    this.asleep = false
    this.calmT = this.quiet = this.sinceCheck = 0
    this.snapshot = null
  }

  /** Sleeps once no particle has moved for two looks in a row. */
  settle(dt: number): void {
    this.sinceCheck += dt
    if (this.snapshot && this.sinceCheck < CHECK_EVERY) return
    this.sinceCheck = 0
    const now = Float64Array.from(this.loops.flatMap(({ P }) => [...P]))
    const before = this.snapshot
    let far = before?.length === now.length ? 0 : Infinity
    if (before && far === 0)
      for (let i = 0; i < now.length; i += 3)
        far = Math.max(
          far,
          Math.hypot(now[i]! - before[i]!, now[i + 1]! - before[i + 1]!, now[i + 2]! - before[i + 2]!),
        )
    this.snapshot = now
    this.quiet = far < CHECK_TOLERANCE ? this.quiet + 1 : 0
    if (this.quiet >= 2) this.asleep = true
  }

  /** One substep; `fraction` of the way from the last frame's body to this one's. */
  step(fraction: number): void {
    for (const loop of this.loops) between(loop, fraction)
    for (const leg of this.legs) between(leg, fraction)
    for (const loop of this.loops) {
      const { P, Q, n } = loop
      for (let i = 3; i < 3 * (n - 1); i += 3) {
        _p.fromArray(P, i)
        _away.fromArray(Q, i)
        _away
          .subVectors(_p, _away)
          .multiplyScalar(this.damping)
          .clampLength(0, TOP_SPEED * STEP)
        put(Q, i, _p)
        _p.add(_away)
        _p.y -= GRAVITY * STEP * STEP
        put(P, i, _p)
      }
      this.pin(loop)
    }
    for (let pass = 1; pass <= PASSES; pass++) {
      for (const loop of this.loops) this.links(loop)
      this.collide(pass === PASSES)
    }
    for (const loop of this.loops) this.links(loop)
    this.selfCollide()
    for (const loop of this.loops) this.pin(loop)
  }

  pin({ P, Q, n, w: [first, last] }: Loop): void {
    put(P, 0, first)
    put(Q, 0, first)
    put(P, 3 * (n - 1), last)
    put(Q, 3 * (n - 1), last)
  }

  links({ P, n }: Loop): void {
    for (let i = 0; i + 1 < n; i++) hold(P, n, i, i + 1, LINK, LINK, 1)
    for (let i = 0; i + 2 < n; i++) hold(P, n, i, i + 2, BEND_MIN, BEND_MAX, BEND_STIFFNESS)
  }

  /** Keeps them out of the body, the legs and the ground. */
  collide(friction: boolean): void {
    for (const { P, Q, n } of this.loops) {
      for (let i = 3; i < 3 * (n - 1); i += 3) {
        _p.fromArray(P, i)
        let touched = this.pushOut(_p)
        for (const leg of this.legs) touched = (!leg.gone && pushOffLeg(_p, leg)) || touched
        if (_p.y < this.sol + GUT_RADIUS) {
          _p.y = this.sol + GUT_RADIUS
          if (friction) {
            Q[i] = lerp(Q[i]!, _p.x, 0.4)
            Q[i + 2] = lerp(Q[i + 2]!, _p.z, 0.4)
          }
        }
        put(P, i, _p)
        if (!friction || !touched) continue
        Q[i] = lerp(Q[i]!, _p.x, 0.08)
        Q[i + 1] = lerp(Q[i + 1]!, _p.y, 0.08)
        Q[i + 2] = lerp(Q[i + 2]!, _p.z, 0.08)
      }
    }
  }

  /** Out of the belly: sideways through the nearest opening when that is closer than the wall. */
  private pushOut(p: Vector3): boolean {
    const { F, M, zones } = this
    let frame = M.get(BONE_INDEX.hips!)!
    _q.copy(p).applyMatrix4(frame.back)
    if (F.bone(_q) === BONE_INDEX.spine) {
      frame = M.get(BONE_INDEX.spine!)!
      _q.copy(p).applyMatrix4(frame.back)
    }
    if (_q.y <= F.y0 + 0.01 || _q.y >= F.y1) return false
    const cz = F.cz(_q.y)
    const depth = Math.sqrt(_q.x ** 2 + (_q.z - cz) ** 2)
    const wall = F.rTh(_q.y, Math.atan2(_q.x, _q.z - cz)) + GUT_RADIUS
    if (depth >= wall) return false

    let excess = Infinity
    for (const { O, N, rho } of zones) {
      _away.subVectors(_q, O)
      const out = _away.dot(N)
      if (out < -0.09) continue
      const lateral = _away.addScaledVector(N, -out).length()
      const beyond = lateral - Math.max(0.005, rho - GUT_RADIUS / 2)
      if (beyond >= excess) continue
      excess = beyond
      _axis.copy(_away).divideScalar(lateral || 1)
    }
    if (excess <= 0) return false
    if (excess < wall - depth) _q.addScaledVector(_axis, -excess)
    else if (depth > 1e-6) {
      _q.x *= wall / depth
      _q.z = cz + (_q.z - cz) * (wall / depth)
    } else _q.z = cz + wall
    p.copy(_q).applyMatrix4(frame.out)
    return true
  }

  selfCollide(): void {
    const { loops } = this
    const least = 2 * GUT_RADIUS * 0.95
    for (const [a, A] of loops.entries()) {
      for (let b = a; b < loops.length; b++) {
        const B = loops[b]!
        for (let i = 1; i < A.n - 1; i++)
          for (let j = a === b ? i + 3 : 1; j < B.n - 1; j++) keepApart(A.P, 3 * i, B.P, 3 * j, least)
      }
    }
  }

  // ------------------------------------------------------------------------------------------- drawing

  draw(parent: Object3D | null): void {
    const { mesh, loops } = this
    const total = loops.reduce((sum, { rings }) => sum + rings.length, 0)
    if (total !== this.cap) {
      mesh.geometry.dispose()
      mesh.geometry = tubes(loops, total)
      this.cap = total
    }
    const { position, normal } = mesh.geometry.attributes
    let vertex = 0
    for (const loop of loops) {
      placeRings(loop)
      tubeFrames(loop.rings, loop.frames)
      for (let ring = 0; ring < loop.rings.length; ring++) {
        const [, across, beside] = loop.frames[ring]!
        for (let side = 0; side < SIDES; side++) {
          const angle = (TAU * side) / SIDES
          _away.copy(across).multiplyScalar(Math.cos(angle)).addScaledVector(beside, Math.sin(angle))
          _p.copy(loop.rings[ring]!).addScaledVector(_away, GUT_RADIUS)
          normal!.setXYZ(vertex, _away.x, _away.y, _away.z)
          position!.setXYZ(vertex++, _p.x, _p.y, _p.z)
        }
      }
    }
    position!.needsUpdate = true
    normal!.needsUpdate = true
    if (parent) mesh.matrix.copy(parent.matrixWorld).invert()
    mesh.matrixWorldNeedsUpdate = true
  }

  // ------------------------------------------------------------------------------------------ lifetime

  reset(): void {
    this.loops = []
    this.zones = []
    this.area = this.acc = this.cap = 0
    // The body may be far away by the time that it is opened again.
    for (const leg of this.legs) leg.placed = false
    this.mesh.visible = false
    this.wake()
  }

  dispose(): void {
    this.mesh.removeFromParent()
    this.mesh.geometry.dispose()
  }
}

const _leg = new Matrix4()

function follow(it: Moving, toWorld: Matrix4): void {
  for (const end of [0, 1] as const) {
    const now = it.w1[end]
    it.w0[end].copy(now)
    now.copy(it.bind[end]).applyMatrix4(toWorld)
    if (!it.placed) it.w0[end].copy(now)
  }
  it.placed = true
}

const hasMoved = ({ w1, rest }: Moving) =>
  w1[0].distanceTo(rest[0]) > WAKE || w1[1].distanceTo(rest[1]) > WAKE

function noteRest({ w1, rest }: Moving): void {
  rest[0].copy(w1[0])
  rest[1].copy(w1[1])
}

function between({ w, w0, w1 }: Moving, fraction: number): void {
  w[0].lerpVectors(w0[0], w1[0], fraction)
  w[1].lerpVectors(w0[1], w1[1], fraction)
}

function put(list: Float64Array, i: number, { x, y, z }: Vector3): void {
  list[i] = x
  list[i + 1] = y
  list[i + 2] = z
}

/** Keeps two particles of a rope between `min` and `max` apart; its ends don't give way. */
function hold(P: Float64Array, n: number, i: number, j: number, min: number, max: number, k: number): void {
  const [a, b] = [3 * i, 3 * j]
  const dx = P[b]! - P[a]!
  const dy = P[b + 1]! - P[a + 1]!
  const dz = P[b + 2]! - P[a + 2]!
  const apart = Math.sqrt(dx * dx + dy * dy + dz * dz)
  const wanted = clamp(apart, min, max)
  const wa = i === 0 ? 0 : 1
  const wb = j === n - 1 ? 0 : 1
  if (apart === wanted || apart < 1e-9 || !(wa + wb)) return
  const by = (((apart - wanted) / apart) * k) / (wa + wb)
  P[a]! += dx * by * wa
  P[a + 1]! += dy * by * wa
  P[a + 2]! += dz * by * wa
  P[b]! -= dx * by * wb
  P[b + 1]! -= dy * by * wb
  P[b + 2]! -= dz * by * wb
}

function keepApart(A: Float64Array, a: number, B: Float64Array, b: number, least: number): void {
  const dx = B[b]! - A[a]!
  const dy = B[b + 1]! - A[a + 1]!
  const dz = B[b + 2]! - A[a + 2]!
  const d2 = dx * dx + dy * dy + dz * dz
  if (d2 >= least * least || d2 < 1e-18) return
  const apart = Math.sqrt(d2)
  const by = (0.25 * (least - apart)) / apart
  A[a]! -= dx * by
  A[a + 1]! -= dy * by
  A[a + 2]! -= dz * by
  B[b]! += dx * by
  B[b + 1]! += dy * by
  B[b + 2]! += dz * by
}

function pushOffLeg(p: Vector3, { w: [a, b], radius }: LegCapsule): boolean {
  _axis.subVectors(b, a)
  const t = saturate(_away.subVectors(p, a).dot(_axis) / (_axis.lengthSq() || 1))
  _away.addScaledVector(_axis, -t)
  const apart = _away.length()
  const least = radius + GUT_RADIUS
  if (apart >= least || apart < 1e-9) return false
  p.addScaledVector(_away, least / apart - 1)
  return true
}

/** A ring at every particle, and one between every two, on a curve through them all. */
function placeRings({ P, n, rings }: Loop): void {
  const at = (i: number) => 3 * clamp(i, 0, n - 1)
  for (let i = 0; i < n; i++) {
    rings[2 * i]!.fromArray(P, 3 * i)
    if (i === n - 1) break
    const [a, b, c, d] = [at(i - 1), at(i), at(i + 1), at(i + 2)]
    const middle = (k: number) => (9 * (P[b + k]! + P[c + k]!) - P[a + k]! - P[d + k]!) / 16
    rings[2 * i + 1]!.set(middle(0), middle(1), middle(2))
  }
}

/** Room for all rings, with their triangles and colours. */
function tubes(loops: Loop[], total: number): BufferGeometry {
  const colours = new Float32Array(total * SIDES * 3)
  const uvs = new Float32Array(total * SIDES * 2)
  const index: number[] = []
  let ring = 0
  for (const [loop, { rings, col }] of loops.entries()) {
    for (let r = 0; r < rings.length; r++, ring++) {
      for (let j = 0; j < SIDES; j++) {
        const a = ring * SIDES + j
        const b = ring * SIDES + ((j + 1) % SIDES)
        const shade = j % 2 ? 0.95 : 1.05
        const { r: red, g, b: blue } = col[Math.floor(r / 2)]!
        colours.set([red * shade, g * shade, blue * shade], 3 * a)
        // There and back around the tube, so that the map has no seam.
        const across = (Math.min(j, SIDES - j) * TAU * GUT_RADIUS) / SIDES
        uvs.set([across / FILM + 0.37 * loop, (r * LINK) / 2 / FILM], 2 * a)
        if (r + 1 < rings.length) index.push(a, b, b + SIDES, a, b + SIDES, a + SIDES)
      }
    }
  }
  const geometry = new BufferGeometry()
  const room = () => new BufferAttribute(new Float32Array(total * SIDES * 3), 3)
  geometry.setAttribute('position', room())
  geometry.setAttribute('normal', room())
  geometry.setAttribute('color', new BufferAttribute(colours, 3))
  geometry.setAttribute('uv', new BufferAttribute(uvs, 2))
  geometry.setIndex(index)
  return geometry
}

// ---------------------------------------------------------------------------------------- what stays whole

function opens(prism: HolePrism, p: Vector3): boolean {
  const { A, u, L, reach } = prism
  _away.subVectors(p, A)
  const along = clamp(_away.dot(u), 0, L)
  if (_away.addScaledVector(u, -along).lengthSq() >= reach * reach) return false
  return prismContains(prism, p.x, p.y, p.z)
}

function bellyGrid(map: CavityMap, y0: number, y1: number, half: number): BellyGrid {
  const reach = Math.ceil(half / CELL)
  const columns = 2 * reach + 1
  const rows = Math.ceil((y1 - y0) / CELL) + 1
  const cells = Array.from({ length: columns * rows }, (_, i): BellyCell | null => {
    const x = ((i % columns) - reach) * CELL
    const y = y0 + Math.floor(i / columns) * CELL
    const z = map.front(x, y)
    const n = new Vector3(x, 0, z - map.cz(y)).normalize()
    if (n.z < 0.3) return null
    return { p: new Vector3(x, y, z).addScaledVector(n, -0.004), n, w: CELL ** 2 / Math.max(0.35, n.z) }
  })
  return { columns, rows, cells }
}

/** Thighs and shins, as thick as three quarters of their skin is. */
function legCapsules({ rig: { J }, mesh }: Character, boneOf: ArrayLike<number>): LegCapsule[] {
  const { position } = mesh.geometry.attributes
  const segment = (bone: number, a: Vector3, b: Vector3): LegCapsule => {
    const axis = b.clone().sub(a)
    const distances: number[] = []
    for (let i = 0; i < position!.count; i++) {
      if (boneOf[i] !== bone) continue
      _p.fromBufferAttribute(position!, i).sub(a)
      const t = _p.dot(axis) / axis.lengthSq()
      if (t > 0.1 && t < 0.9) distances.push(_p.addScaledVector(axis, -t).length())
    }
    distances.sort((x, y) => x - y)
    const radius = distances[Math.floor(0.75 * distances.length)] ?? 0.06
    return { ...moving(bone, a.clone(), b.clone()), radius, gone: false }
  }
  return (['L', 'R'] as Side[]).flatMap(side => [
    segment(BONE_INDEX[`thigh.${side}`]!, J[`hip_${side}`]!, J[`knee_${side}`]!),
    segment(BONE_INDEX[`shin.${side}`]!, J[`knee_${side}`]!, J[`ankle_${side}`]!),
  ])
}

let _material: MeshPhongMaterial | null = null

/** One for the guts of every body. */
export const spilledGutMaterial = (): MeshPhongMaterial =>
  (_material ??= new MeshPhongMaterial({
    name: 'intestins sortis',
    map: bloodFilm(),
    vertexColors: true,
    flatShading: true,
    shininess: 70,
    specular: '#8a6060',
  }))
