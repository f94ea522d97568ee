// The blood that a bullet takes with it: drops, mist and jets that fly from the wound, and the stains they leave
// on walls and floor, which dry from red to brown. A damage model calls `emit` for each shot that hits its body.

import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  Color,
  DynamicDrawUsage,
  type Group,
  type InstancedMesh,
  type Intersection,
  Matrix3,
  Matrix4,
  Mesh,
  type MeshStandardMaterial,
  type Object3D,
  Raycaster,
  Vector3,
} from 'three'
import { BeforeDrawing, Carrier, mayMove } from '../../shared/carrier'
import { clamp, lerp, TAU } from '../../shared/maths'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { UP } from '../../shared/space'
import {
  bindGpuAttribute,
  chooseMode,
  createBuffer,
  createVertexArray,
  deleteBuffer,
  deleteVertexArray,
  type GpuProgram,
  type GpuSimulation,
  hookRenderer,
  registerProgram,
  runPasses,
  writeBuffer,
} from '../../world/render/gpu'
import type * as T from '../types'
import { dropMesh, type FlyingDrop, showDrops, touch } from './blood-drops'
import { bloodMaterial } from './blood-material'
import { hasObstacles, type Obstacle, obstacle, Surroundings } from './obstacles'
import { groundHeight, groundNormal, hasGroundProvider } from './pools'
import { pickSplat, type Splat, splatAtlas } from './splats'

export const SPRAY_FACTORS = { drops: 2.4, jets: 2, back: 1.8, size: 1.3, splash: 1.45 }

const DROP_LIMIT = 3500
const STAIN_LIMIT = 1000
/** Seconds of one step of flight, and the most that a frame makes up for. */
const STEP = 1 / 120
const MOST_OWED = 0.1
const GRAVITY = 9.81
const DRAG = 35e-5
const LIFETIME = 4
/** Drying: time constant, and the age from which a stain no longer changes. */
const DRYING = 1.6
const DRY_AT = 8
/** On a map a drop looks ahead, for as long as its way is nearly straight: seconds, and metres for the quickest. */
const AHEAD = { time: 0.4, reach: 5.5 }
/** Wounds this close to one another, in metres and seconds, see the same. */
const SAME_PLACE = { apart: 0.2, time: 0.2 }
/** How often all of a body's blood may look in one frame. */
const LOOKS = 80
/** A stain's ends must lie on the face that its middle lies on, as near as this. */
const FLUSH = { from: 0.05, off: 0.012 }
/** Metres above and below the ground within which something covers it. */
const RUG = 0.1
/** Without a map, blood stays this near to the middle of the stage. */
const STAGE_RADIUS = 6

/** Stain states. */
const [GONE, DRY, DRYING_NOW] = [0, 1, 2]

const FRESH = new Color('#a10e08')
const DRIED = new Color('#3c0805')

const DROP = 0
const MIST = 1
const JET = 2

export interface BloodDrop extends FlyingDrop {
  /** Its true radius in metres. */
  r: number
  kind: number
  /** Calibre of the shot. */
  k: number
  /** Age in seconds. */
  t: number
  dead: boolean
  /** Height of the ground below. */
  g: number
  /** What it runs into if nothing bends its way, and when it looks again. */
  ahead: Obstacle | null
  look: number
  /** Where it started, until it has looked. */
  around: Surroundings | null
}

export interface SprayReport {
  drops: number
  mist: number
  jets: number
  back: number
  k: number
  /** How many found room. */
  live: number
  ms: number
}

/** Where a spray starts, whither it goes, and how wide. */
interface Nozzle {
  from: Vector3
  dir: Vector3
  e1: Vector3
  e2: Vector3
  spread: number
  k: number
  g: number
  around: Surroundings | null
}

/** What a drop lands on: the ground, a mesh that takes blood, or anything else on a map. */
type Landing = 'ground' | 'surface' | 'map'

interface Surface {
  mesh: Mesh
  box: Box3
}

interface GpuStains {
  births: WebGLBuffer
  colours: WebGLBuffer
  vao: WebGLVertexArrayObject
}

const glsl = ({ r, g, b }: Color) => `vec3(${[r, g, b].map(x => x.toFixed(6)).join(', ')})`
const DRYING_PROGRAM = /* glsl */ `
in vec2 aB;
out vec3 oCol;
uniform float uT;
void main() {
  float age = uT - aB.x;
  float f = age > ${DRY_AT.toFixed(1)} ? 1.0 : 1.0 - exp(-age / ${DRYING.toFixed(1)});
  oCol = mix(${glsl(FRESH)}, ${glsl(DRIED)}, f) * aB.y;
  gl_Position = vec4(0.0);
}`

let _stainMaterial: MeshStandardMaterial | null = null

/** Gloss goes as a stain dries, which its red tells; and a thin film on the ground mirrors little sky. */
const STAIN_GLOSS: ShaderPatch = {
  name: 'tache',
  fragment: {
    after: {
      roughnessmap_fragment: /* glsl */ `
float stainWet = smoothstep(${(1.3 * DRIED.r).toFixed(3)}, ${(0.85 * FRESH.r).toFixed(3)}, vColor.r);
roughnessFactor = mix(0.95, 0.4, stainWet);`,
      emissivemap_fragment: 'wetFilmK *= stainWet;\nwetFilmAcc *= 0.3 * stainWet;',
    },
  },
}

/** One for every body's stains. */
function stainMaterial(): MeshStandardMaterial {
  _stainMaterial ??= addPatch(
    bloodMaterial({
      name: 'taches de sang',
      map: splatAtlas().map,
      bump: true,
      envMapIntensity: 0.12,
      vertexColors: true,
      alphaTest: 0.5,
      polygonOffset: true,
      polygonOffsetFactor: -2,
      polygonOffsetUnits: -2,
    }),
    STAIN_GLOSS,
  )
  return _stainMaterial
}

const { sqrt } = Math
const rad = (degrees: number) => (degrees * Math.PI) / 180

const X = new Vector3(1, 0, 0)
const DOWN = new Vector3(0, -1, 0)
const Z = new Vector3(0, 0, 1)
const _next = new Vector3()
const _hit = new Vector3()
const _normal = new Vector3()
const _heading = new Vector3()
const _along = new Vector3()
const _across = new Vector3()
const _centre = new Vector3()
const _corner = new Vector3()
const _back = new Vector3()
const _toLocal = new Matrix4()
const _normals = new Matrix3()
const _segment = new Box3()
const _box = new Box3()
const _ray = new Raycaster()
const _hits: Intersection[] = []

/** For the next wounds, of whichever body. A blast throws two thousand drops within its own frame. */
const _landed: BloodDrop[] = []
const newDrop = (): BloodDrop => ({
  p: new Vector3(),
  v: new Vector3(),
  r: 0,
  s: 0,
  kind: DROP,
  k: 1,
  t: 0,
  dead: false,
  g: 0,
  ahead: null,
  look: 0,
  around: null,
})

/** Corners of a stain, along and across. */
const CORNERS = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
] as const

export class BloodSpatter implements T.BloodSpatter {
  drops: BloodDrop[] = []
  last: SprayReport | null = null
  readonly state = new Uint8Array(STAIN_LIMIT)
  readonly born = new Float32Array(STAIN_LIMIT)
  readonly tint = new Float32Array(STAIN_LIMIT)
  readonly owner: (Object3D | null)[] = Array(STAIN_LIMIT).fill(null)
  /** The slot of the next stain; the oldest gives way. */
  next = 0
  used = 0
  serial = 0
  readonly gpu: GpuSimulation & { G: GpuStains | null; fin: number } = { mode: 'attente', G: null, fin: 0 }
  readonly dropMesh: InstancedMesh
  readonly stains: Mesh<BufferGeometry, MeshStandardMaterial>

  private clock = 0
  private owed = 0
  private readonly program: GpuProgram
  private readonly surfaces: Surface[] = []
  /** Where blood sprayed last. */
  private place: { around: Surroundings; t: number } | null = null
  /** How often it may still look in this frame. */
  private looks = 0
  /** What stains lie on that may turn or go. */
  private readonly carriers = new Map<Object3D, Carrier>()
  private readonly follower = new BeforeDrawing(() => this.follow())

  constructor(
    group: Group,
    private readonly surfacesOf: () => Object3D[] = () => [],
  ) {
    this.dropMesh = dropMesh('gerbe de sang', DROP_LIMIT)
    this.stains = hookRenderer(new Mesh(stainGeometry(), stainMaterial()))
    this.stains.name = 'taches de sang'
    this.stains.receiveShadow = true
    this.stains.frustumCulled = false
    group.add(this.dropMesh, this.stains, this.follower)
    this.program = registerProgram('sechage', DRYING_PROGRAM, ['oCol'], ['aB'])
  }

  // ------------------------------------------------------------------------------------------- spray

  /** World space; a bullet that stays in the body has no `exit`. */
  emit({ exit, entry, dir, k = 1 }: Parameters<T.BloodSpatter['emit']>[0]): SprayReport {
    const start = performance.now()
    const before = this.drops.length
    const o = dir.clone().normalize()
    const e1 = o
      .clone()
      .cross(Math.abs(o.y) >= 0.9 ? X : UP)
      .normalize()
    const e2 = o.clone().cross(e1)
    const s = k - 1
    const { drops, jets } = SPRAY_FACTORS
    const report: SprayReport = { drops: 0, mist: 0, jets: 0, back: 0, k, live: 0, ms: 0 }

    if (exit) {
      const from = exit.clone().addScaledVector(o, 0.012)
      const g = groundHeight(from.x, from.z, from.y)
      const nozzle = { from, dir: o, e1, e2, spread: 0.012 * k, k, g, around: this.around(from) }
      report.drops = Math.round(drops * k * (25 + 15 * Math.random()))
      for (let n = report.drops; n > 0; n--) {
        const angle = Math.random() < 0.12 ? 25 + 25 * Math.random() : (20 + 1.5 * s) * sqrt(Math.random())
        this.spawn(
          nozzle,
          DROP,
          angle,
          5 + 9 * Math.random(),
          (4e-4 + 0.0012 * Math.random() ** 2) * (1 + 0.2 * s),
        )
      }
      report.mist = Math.round(drops * k * (12 + 8 * Math.random()))
      for (let n = report.mist; n > 0; n--)
        this.spawn(
          nozzle,
          MIST,
          30 * sqrt(Math.random()),
          6 + 8 * Math.random(),
          6e-5 + 14e-5 * Math.random(),
        )
      report.jets = Math.round(jets * (k < 2 ? 1 : k < 4 ? 2 : 3))
      nozzle.spread /= 2
      for (let n = report.jets; n > 0; n--)
        this.spawn(nozzle, JET, 5 * sqrt(Math.random()), 6.5 + 2.5 * Math.random(), 0.003 * (1 + 0.3 * s))
    }
    if (entry) {
      const from = entry.clone().addScaledVector(o, -0.012)
      const g = groundHeight(from.x, from.z, from.y)
      const back = o.clone().negate()
      const nozzle = { from, dir: back, e1, e2, spread: 0.006 * k, k, g, around: this.around(from) }
      report.back = Math.round(SPRAY_FACTORS.back * (5 + 5 * Math.random()) * (1 + 0.6 * s))
      for (let n = report.back; n > 0; n--) {
        const r = (6e-4 + 8e-4 * Math.random()) * (1 + 0.15 * s)
        this.spawn(nozzle, DROP, 35 * sqrt(Math.random()), 2 + 3 * Math.random(), r)
      }
    }
    report.live = this.drops.length - before
    report.ms = Math.round((performance.now() - start) * 100) / 100
    this.last = report
    return report
  }

  /** `angle` off the nozzle's direction, in degrees. */
  private spawn(
    { from, dir, e1, e2, spread, k, g, around }: Nozzle,
    kind: number,
    angle: number,
    speed: number,
    r: number,
  ): void {
    if (this.drops.length >= DROP_LIMIT) return
    const phi = TAU * Math.random()
    const wide = Math.sin(rad(angle))
    const drop = _landed.pop() ?? newDrop()
    drop.v
      .copy(dir)
      .multiplyScalar(Math.cos(rad(angle)))
      .addScaledVector(e1, Math.cos(phi) * wide)
      .addScaledVector(e2, Math.sin(phi) * wide)
      .multiplyScalar(speed)
    const side = TAU * Math.random()
    const off = spread * sqrt(Math.random())
    drop.p
      .copy(from)
      .addScaledVector(e1, Math.cos(side) * off)
      .addScaledVector(e2, Math.sin(side) * off)
    drop.r = r
    drop.s = kind === JET ? 3 * r : kind === MIST ? 0.002 : 3.5 * r + 0.0015
    drop.kind = kind
    drop.k = k
    drop.g = g
    drop.t = drop.look = 0
    drop.dead = false
    drop.ahead = null
    drop.around = around
    this.drops.push(drop)
  }

  private around(from: Vector3): Surroundings | null {
    if (!hasObstacles()) return null
    const { place, clock } = this
    if (!place || place.t < clock - SAME_PLACE.time || place.around.from.distanceTo(from) > SAME_PLACE.apart)
      this.place = { around: new Surroundings(from.clone(), AHEAD.reach), t: clock }
    return this.place!.around
  }

  // ------------------------------------------------------------------------------------------ flight

  update(step: number): void {
    this.clock += step
    if (this.drops.length) {
      this.looks = LOOKS
      this.prepSurfaces()
      this.owed = Math.min(MOST_OWED, this.owed + step)
      for (; this.owed >= STEP; this.owed -= STEP) for (const drop of this.drops) this.step(drop, STEP)
      let flying = 0
      for (const drop of this.drops)
        if (drop.dead) _landed.push(drop)
        else this.drops[flying++] = drop
      this.drops.length = flying
      this.drawDrops()
    } else this.owed = 0
    this.dry()
  }

  private prepSurfaces(): void {
    let count = 0
    for (const mesh of this.surfacesOf()) {
      if (!isMesh(mesh)) continue
      mesh.updateWorldMatrix(true, false)
      if (!mesh.geometry.boundingBox) mesh.geometry.computeBoundingBox()
      const surface = (this.surfaces[count++] ??= { mesh, box: new Box3() })
      surface.mesh = mesh
      surface.box.copy(mesh.geometry.boundingBox!).applyMatrix4(mesh.matrixWorld).expandByScalar(0.002)
    }
    this.surfaces.length = count
  }

  private step(drop: BloodDrop, h: number): void {
    if (drop.dead || !this.lookAhead(drop, h)) return
    const { p, v, r } = drop
    v.multiplyScalar(1 - Math.min(0.9, (DRAG / r) * v.length() * h))
    v.y -= GRAVITY * h
    const length = v.length() * h
    const q = _next.copy(p).addScaledVector(v, h)

    let nearest = length
    let landed = false
    let on: Object3D | null = null
    let kind: Landing = 'ground'
    const mapped = hasGroundProvider()
    if (mapped && q.y <= drop.g) drop.g = groundHeight(q.x, q.z, p.y + 0.3)
    if (q.y <= drop.g && (mapped || p.y >= drop.g - 0.0001)) {
      const share = Math.min(1, Math.max(0, p.y - drop.g) / Math.max(1e-6, p.y - q.y))
      _hit.lerpVectors(p, q, share)
      if (mapped || _hit.x ** 2 + _hit.z ** 2 < STAGE_RADIUS ** 2) {
        landed = true
        nearest = share * length
        _normal.copy(UP)
      }
    }
    if (this.surfaces.length && length > 1e-6) {
      _segment.makeEmpty().expandByPoint(p).expandByPoint(q)
      _ray.ray.origin.copy(p)
      _ray.ray.direction.copy(v).normalize()
      for (const { mesh, box } of this.surfaces) {
        if (!box.intersectsBox(_segment)) continue
        _ray.far = nearest
        _hits.length = 0
        const hit = _ray.intersectObject(mesh, false, _hits)[0]
        if (!hit?.face) continue
        landed = true
        nearest = hit.distance
        on = mesh
        kind = 'surface'
        _hit.copy(hit.point)
        _normal.copy(hit.face.normal).applyNormalMatrix(_normals.getNormalMatrix(mesh.matrixWorld))
        // A sheet with two sides may be hit from behind.
        if (_normal.dot(v) > 0) _normal.negate()
      }
    }
    const { ahead } = drop
    if (ahead) {
      const [before, after] = [heightOver(ahead, p), heightOver(ahead, q)]
      const share = before > 0 ? before / (before - after) : 0
      if (after <= 0 && share * length < nearest) {
        landed = true
        kind = 'map'
        on = ahead.object ?? null
        _hit.lerpVectors(p, q, share)
        _normal.copy(ahead.normal)
      }
    }
    if (landed) {
      if (mapped && kind === 'ground') on = this.findFloor(drop)
      this.splat(drop, _hit, _normal, on, kind)
      drop.dead = true
      return
    }
    p.copy(q)
    drop.t += h
    drop.dead = p.y < drop.g - 1 || drop.t > LIFETIME
  }

  /** What one walks on lies under rugs and boards, and faces another way on a slope: what is seen there is stained. */
  private findFloor({ g, kind }: BloodDrop): Object3D | null {
    _corner.copy(_hit).setY(_hit.y + RUG)
    const floor = kind !== MIST && this.looks-- > 0 ? obstacle(_corner, DOWN, 2 * RUG) : null
    if (floor) _hit.copy(floor.point)
    _normal.copy(floor?.normal ?? groundNormal(_hit.x, _hit.z, g))
    return floor?.object ?? null
  }

  /** False when it must wait for the next frame to look. */
  private lookAhead(drop: BloodDrop, h: number): boolean {
    if (!hasObstacles()) return true
    drop.look -= h
    if (drop.look > 0) return true
    const { p, v, around, kind } = drop
    _next.copy(v).multiplyScalar(AHEAD.time)
    _next.y -= (GRAVITY / 2) * AHEAD.time ** 2
    const far = _next.length()
    _next.divideScalar(far)
    if (around) {
      if (!around.knows(_next) && this.looks-- <= 0) return false
      drop.ahead = around.towards(_next)
      drop.around = null
      // Not all of them look again in one frame; mist doesn't get that far.
      drop.look = kind === MIST ? Infinity : AHEAD.time * (0.7 + 0.3 * Math.random())
    } else if (this.looks-- > 0) {
      drop.look = AHEAD.time
      drop.ahead = obstacle(p, _next, far)
    }
    return true
  }

  private drawDrops(): void {
    showDrops(this.dropMesh, this.drops, 0.4, 4)
  }

  // ------------------------------------------------------------------------------------------ stains

  /** A drop that lands flat leaves a round stain, a grazing one a long one with a tail. */
  private splat(drop: BloodDrop, point: Vector3, n: Vector3, on: Object3D | null, landing: Landing): void {
    const { kind, k, r, v } = drop
    if (kind === MIST && Math.random() >= 0.3) return
    const speed = v.length()
    _heading.copy(v).normalize()
    const c = _heading.dot(n)
    const e = 1 / clamp(Math.abs(c), 0.12, 1)
    const u = _along.copy(_heading).addScaledVector(n, -c)
    if (u.lengthSq() < 1e-8) {
      const axis = Math.abs(n.x) >= 0.9 ? Z : X
      u.copy(axis).addScaledVector(n, -axis.dot(n))
    }
    u.normalize()

    let cell: Splat
    let width: number
    let most: number
    if (kind === JET) {
      cell = pickSplat('splash')
      width = SPRAY_FACTORS.splash * (0.07 + 0.05 * Math.random()) * (1 + 0.6 * (k - 1))
      most = 2.2
    } else if (kind === MIST) {
      cell = pickSplat('mist')
      width = 0.025 + 0.025 * Math.random()
      most = 2.5
    } else {
      const { drops, size } = SPRAY_FACTORS
      const diameter = 2 * r * (2.5 + 0.22 * speed) * drops * size
      cell = pickSplat(e < 1.12 ? 'round' : 'dir')
      if (e < 1.12) u.applyAxisAngle(n, TAU * Math.random())
      width = diameter / (2 * cell.rc)
      most = 7
    }
    const length = width * Math.min(most, e)
    const shift = (0.5 - cell.cu) * length
    const scale =
      landing === 'map'
        ? this.fitOnMap(point, n, u, length, shift)
        : this.fit(landing === 'surface' ? (on as Mesh) : null, point, n, u, width, length, shift)
    if (scale) this.addStain(point, n, u, width * scale, length * scale, shift * scale, cell, on)
  }

  /** The same on a map, where a mesh may be a whole room: both ends must lie on the face that was hit. */
  private fitOnMap(point: Vector3, n: Vector3, u: Vector3, length: number, shift: number): number {
    _back.copy(n).negate()
    for (const scale of [1, 0.5, 0.25]) {
      const fits = [-1, 1].every(end => {
        if (this.looks-- <= 0) return false
        _corner.copy(point).addScaledVector(u, (shift + (end * length) / 2) * scale)
        const under = obstacle(_centre.copy(_corner).addScaledVector(n, FLUSH.from), _back, 2 * FLUSH.from)
        return under && Math.abs(_centre.subVectors(under.point, _corner).dot(n)) < FLUSH.off
      })
      if (fits) return scale
    }
    return 0
  }

  /** How small a stain must be to stay on its mesh; 0 when it can't. */
  private fit(
    mesh: Mesh | null,
    point: Vector3,
    n: Vector3,
    u: Vector3,
    width: number,
    length: number,
    shift: number,
  ): number {
    if (!mesh) return 1
    _toLocal.copy(mesh.matrixWorld).invert()
    _box.copy(mesh.geometry.boundingBox!).expandByScalar(0.004)
    _across.crossVectors(n, u)
    for (const scale of [1, 0.7, 0.49, 0.343]) {
      const fits = CORNERS.every(([a, b]) => {
        _corner.copy(point).addScaledVector(u, (shift + (a * length) / 2) * scale)
        _corner.addScaledVector(_across, (b * width * scale) / 2).applyMatrix4(_toLocal)
        return _box.containsPoint(_corner)
      })
      if (fits) return scale
    }
    return 0
  }

  private addStain(
    point: Vector3,
    n: Vector3,
    u: Vector3,
    width: number,
    length: number,
    shift: number,
    { u0, v0, du, dv }: Splat,
    owner: Object3D | null,
  ): void {
    const slot = this.next
    this.next = (slot + 1) % STAIN_LIMIT
    this.used = Math.max(this.used, slot + 1)
    // Each lies a hair above its neighbours, so that they don't flicker.
    const lift = 8e-4 + (this.serial++ % 48) * 3e-5
    _centre.copy(point).addScaledVector(u, shift).addScaledVector(n, lift)
    _across.crossVectors(n, u)

    const { position, normal, uv } = this.attributes
    const mirrored = Math.random() < 0.5 ? -1 : 1
    CORNERS.forEach(([a, b], corner) => {
      const i = 4 * slot + corner
      _corner.copy(_centre).addScaledVector(u, (a * length) / 2)
      _corner.addScaledVector(_across, (b * width) / 2)
      position.setXYZ(i, _corner.x, _corner.y, _corner.z)
      normal.setXYZ(i, n.x, n.y, n.z)
      uv.setXY(i, u0 + ((a + 1) / 2) * du, v0 + ((1 + mirrored * b) / 2) * dv)
    })
    for (const attribute of [position, normal, uv]) touch(attribute, 4 * slot, 4)

    this.state[slot] = DRYING_NOW
    this.born[slot] = this.clock
    this.tint[slot] = 0.85 + 0.3 * Math.random()
    this.owner[slot] = owner
    if (owner && mayMove(owner) && !this.carriers.has(owner)) this.carriers.set(owner, new Carrier(owner))
    const { gpu } = this
    if (gpu.G) {
      writeBuffer(gpu.G.births, this.birthsOf(slot, 1), 8 * slot)
      gpu.fin = this.clock + DRY_AT + 0.1
    } else this.paint(slot, 0)
    this.stains.geometry.setDrawRange(0, 6 * this.used)
  }

  private get attributes(): Record<'position' | 'normal' | 'uv' | 'color', BufferAttribute> {
    return this.stains.geometry.attributes as Record<'position' | 'normal' | 'uv' | 'color', BufferAttribute>
  }

  private paint(slot: number, dryness: number): void {
    const { color } = this.attributes
    const tint = this.tint[slot]!
    const of = (channel: 'r' | 'g' | 'b') => lerp(FRESH[channel], DRIED[channel], dryness) * tint
    const [r, g, b] = [of('r'), of('g'), of('b')]
    for (let i = 4 * slot; i < 4 * slot + 4; i++) color.setXYZ(i, r, g, b)
    touch(color, 4 * slot, 4)
  }

  private dry(): void {
    const { gpu, used, clock } = this
    if (used && chooseMode(gpu, [this.program], () => this.monterGPU())) {
      const { G, fin } = gpu
      if (!G || clock > fin) return
      const pass = { p: this.program, vao: G.vao, n: 4 * used, sorties: [G.colours], u: { uT: clock } }
      if (runPasses([pass])) this.attributes.color.needsUpdate = true
      return
    }
    for (let slot = 0; slot < used; slot++) {
      if (this.state[slot] !== DRYING_NOW) continue
      const age = clock - this.born[slot]!
      if (age > DRY_AT) this.state[slot] = DRY
      this.paint(slot, age > DRY_AT ? 1 : 1 - Math.exp(-age / DRYING))
    }
  }

  /** The card takes over the colours. */
  private monterGPU(): void {
    const births = createBuffer(this.birthsOf(0, STAIN_LIMIT), false)
    const colours = createBuffer(this.attributes.color.array as Float32Array)
    this.gpu.G = { births, colours, vao: createVertexArray([{ b: births, n: 2 }]) }
    bindGpuAttribute(this.stains.geometry, 'color', colours, 3)
    this.stains.userData.calculGPU = 'séchage'
    this.gpu.fin = this.clock + DRY_AT + 0.1
  }

  private birthsOf(from: number, slots: number): Float32Array {
    return Float32Array.from({ length: 8 * slots }, (_, i) => {
      const slot = from + Math.floor(i / 8)
      return (i % 2 ? this.tint : this.born)[slot]!
    })
  }

  /** Stains on a door turn with it, and go when it goes. */
  private follow(): void {
    for (const [owner, carrier] of this.carriers) {
      if (carrier.gone) this.removeOn(owner)
      else if (carrier.moved()) this.carry(owner, carrier.by)
    }
  }

  private carry(owner: Object3D, by: Matrix4): void {
    const { position, normal } = this.attributes
    for (let slot = 0; slot < this.used; slot++) {
      if (this.owner[slot] !== owner) continue
      for (let i = 4 * slot; i < 4 * slot + 4; i++) {
        _corner.fromBufferAttribute(position, i).applyMatrix4(by)
        position.setXYZ(i, _corner.x, _corner.y, _corner.z)
        _corner.fromBufferAttribute(normal, i).transformDirection(by)
        normal.setXYZ(i, _corner.x, _corner.y, _corner.z)
      }
      touch(position, 4 * slot, 4)
      touch(normal, 4 * slot, 4)
    }
  }

  // ---------------------------------------------------------------------------------------- clearing

  /** Cleans one surface. */
  removeOn(mesh: Object3D): void {
    const { position } = this.attributes
    let changed = false
    for (let slot = 0; slot < this.used; slot++) {
      if (this.owner[slot] !== mesh) continue
      position.array.fill(0, 12 * slot, 12 * slot + 12)
      this.owner[slot] = null
      this.state[slot] = GONE
      changed = true
    }
    if (changed) touch(position, 0, position.count)
    this.carriers.delete(mesh)
  }

  clear(): void {
    const { position } = this.attributes
    this.drops = []
    this.dropMesh.count = 0
    if (this.used) {
      position.array.fill(0)
      touch(position, 0, position.count)
    }
    this.state.fill(GONE)
    this.owner.fill(null)
    this.carriers.clear()
    this.next = this.used = 0
    this.stains.geometry.setDrawRange(0, 0)
  }

  info(): { drops: number; stains: number; on: Record<string, number>; last: SprayReport | null } {
    const on: Record<string, number> = {}
    let stains = 0
    for (let slot = 0; slot < this.used; slot++) {
      if (this.state[slot] === GONE) continue
      const owner = this.owner[slot]
      const name = owner ? owner.name || 'décor' : 'sol'
      on[name] = (on[name] ?? 0) + 1
      stains++
    }
    return { drops: this.drops.length, stains, on, last: this.last }
  }

  /** Frees what belongs to this body; shapes and materials serve the next one. */
  dispose(): void {
    this.clear()
    this.follower.removeFromParent()
    this.dropMesh.removeFromParent()
    this.dropMesh.dispose()
    this.stains.removeFromParent()
    this.stains.geometry.dispose()
    const { G } = this.gpu
    if (!G) return
    deleteVertexArray(G.vao)
    deleteBuffer(G.births)
    deleteBuffer(G.colours)
    this.gpu.G = null
    this.gpu.mode = 'cpu'
  }
}

const heightOver = ({ point, normal }: Obstacle, p: Vector3) => normal.dot(p) - normal.dot(point)

const isMesh = (object: Object3D): object is Mesh => 'isMesh' in object

function stainGeometry(): BufferGeometry {
  const geometry = new BufferGeometry()
  const vertices = 4 * STAIN_LIMIT
  for (const [name, size] of [
    ['position', 3],
    ['normal', 3],
    ['uv', 2],
    ['color', 3],
  ] as const) {
    const attribute = new BufferAttribute(new Float32Array(size * vertices), size)
    geometry.setAttribute(name, attribute.setUsage(DynamicDrawUsage))
  }
  const quad = [0, 1, 2, 0, 2, 3]
  const index = Uint16Array.from({ length: 6 * STAIN_LIMIT }, (_, i) => 4 * Math.floor(i / 6) + quad[i % 6]!)
  geometry.setIndex(new BufferAttribute(index, 1))
  geometry.setDrawRange(0, 0)
  return geometry
}
