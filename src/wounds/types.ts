// What the parts of a wounded body say to each other, and what the rest of the game may rely on.
// Only types live here. Classes carry the names of their interfaces in files of their own.
//
// Frames. Bind space: the rest pose in which the body's mesh was built. Local: the posed body, in the frame
// of its mesh. World: the scene. Metres, seconds, millilitres.
import type {
  Bone,
  BufferGeometry,
  Camera,
  CanvasTexture,
  Group,
  IUniform,
  Material,
  Matrix4,
  Mesh,
  Object3D,
  Quaternion,
  Raycaster,
  Skeleton,
  SkinnedMesh,
  Texture,
  Vector3,
} from 'three'
import type { Character, Side } from '../characters/types'

/** How much a weapon enlarges a wound. */
export type Calibre = 1 | 2 | 3 | 4
export type LimbKey = 'arm.L' | 'arm.R' | 'leg.L' | 'leg.R'
/** What can come off: a limb, or the head. */
export type CutKey = LimbKey | 'neck'
/** In the order in which they are looked for. */
export type AccessoryKind = 'mask' | 'hat' | 'glasses'
/** [u min, v min, u max, v max] */
export type UvRect = readonly [number, number, number, number]
/** Work in slices: each `next()` does one and yields. */
export type Steps<T = void> = Generator<void, T, void>

// ---------------------------------------------------------------------------------------- channels

/** One bullet channel, in bind space, so that it holds in any pose. */
export interface Hole {
  A: Vector3
  /** The exit; for a blind channel the point 0.12 m past the entry. */
  B: Vector3
  /** `CHANNEL_RADIUS` × calibre. */
  r: number
  /** At the exit; `r` when missing. */
  rOut?: number
  /** Skin indices of the bones at entry and end. */
  b1: number
  b2: number
  blind?: boolean
  /** Torn flesh between two close channels. */
  bridge?: boolean
}

/** The points p with n·p ≤ d. */
export interface HalfSpace {
  n: Vector3
  d: number
}

/** One stretch of one side of a channel's wall. */
export interface WallCell {
  /** Side, 0 to 9. */
  j: number
  /** Start, end and middle as fractions of the channel. */
  f0: number
  f1: number
  fm: number
  m: Vector3
  /** The side's corners on the entry ring and on the exit ring. */
  a0: Vector3
  a1: Vector3
  b0: Vector3
  b1: Vector3
}

/** The solid that a channel takes out of a body: ten sides round the cone, a little longer at both ends. */
export interface HolePrism {
  /** Ten sides in ring order, the far end, the near end. */
  planes: HalfSpace[]
  A: Vector3
  B: Vector3
  /** From A to B. */
  u: Vector3
  L: number
  /** Largest distance from the axis, anywhere and at either end. */
  reach: number
  reachA: number
  reachB: number
  /** Rings of ten points at the channel's true ends. */
  RA: Vector3[]
  RB: Vector3[]
  bones: [number, number]
  hole: Hole
  /** Caches of `HoleDamage` and of the prism functions. */
  cells?: WallCell[]
  wallMask?: boolean[]
  /** Whether a point of the wall lies in a bone or an organ. It is dear: asked only where the wall would be seen. */
  buried?: (p: Vector3) => boolean
  /** The bones whose flesh the channel may cut, a bit for each; those of `bones` when missing. */
  reaches?: number
  /** The bones that move the skin at each corner of the entry and of the exit, with their shares. */
  mouths?: [entry: [bone: number, share: number][][], exit: [bone: number, share: number][][]]
  /** A blind channel's end lies outside the body: it has no bottom. */
  bottomless?: boolean
  _sph?: [x: number, y: number, z: number, radius: number]
}

/** The plane along which a limb or the head came off. Each owns its `C`, by which others find it again. */
export interface CutPlane {
  /** `head` for a cut through the neck, else a limb bone. */
  bone: string
  bi: number
  /** Fraction along the bone's body part. */
  t: number
  /** Centre of the section, in bind space. */
  C: Vector3
  /** Towards the severed side. */
  n: Vector3
  d: number
  /** The bones that leave: the cut one and all below it. */
  sub: Set<number>
  /** The bones whose triangles are cut. */
  bones: Set<number>
  names: Set<string>
  /** Mean skin radius of the section. */
  r: number
  coreR: number
  /** A second point of the section, on the skin. */
  F: Vector3
  /** Cuts of the head: whether the plane applies to a triangle, by its first corner and its bone. */
  limit?: (corner: ArrayLike<number>, bone: number) => boolean
  /** Neck and legs: a triangle of hair or head gear leaves whole, one of a collar or coat tail stays; else null. */
  worn?: (geometry: BufferGeometry, a: number, b: number, c: number) => 'leaves' | 'stays' | null
  /** Healed from the start. */
  old?: boolean
}

// --------------------------------------------------------------------------------------- hit reports

export interface BleedReport {
  kind: string
  label: string
  rate: number
  out: number
  area?: number
  art?: number
  heart?: number
}

/** A ray that entered the body. */
export interface BodyReport {
  /** Name of the entry bone. */
  bone: string
  /** World. */
  point: Vector3
  /** Local, as is `normal`. */
  pointLocal: Vector3
  normal: Vector3
  /** At least one wound mark was made or queued. */
  mark: boolean
  /** Channels with an exit, and all channels. */
  through: number
  segments: number
  size: number
  knocked: AccessoryKind[]
  dead: boolean
  down: boolean
  /** None when the limbs were not judged. */
  limp: Record<LimbKey, LimbStatus> | null
  bleed: BleedReport[]
}
/** A ray that met an accessory lying about. */
export interface LooseReport {
  loose: AccessoryKind
  point: Vector3
}
/** A ray that met a severed piece, named by the bone where it came off. */
export interface PieceReport {
  piece: string
  point: Vector3
}
/** What one ray did; a ray that met nothing has none. */
export type HitReport = BodyReport | LooseReport | PieceReport

/** A hit as limbs and reactor take it: local frame, `dir` of length 1. */
export interface HitRecord {
  point?: Vector3
  dir?: Vector3
  strength?: number
}

export interface ScratchOptions {
  strength?: number
  /** Marks, metres between them, and their scale. */
  n?: number
  gap?: number
  scale?: number
  /** mL/s */
  rate?: number
  far?: number
}

// ---------------------------------------------------------------------------------------- injuries

export type LimbStatus = 'ok' | 'limp' | 'severed'
export type InjuryCause = 'fracture' | 'chair'
export type TraumaRegion = 'thorax' | 'cou' | 'visage' | 'ventre' | 'bassin' | 'membres'
export type DeathCause = TraumaRegion | 'tête' | 'décapité' | 'hémorragie' | 'cœur' | 'blessures'

/** Where a limb is severed. */
export interface SeverPoint {
  bone: string
  t: number
  /** Destroyed share of the section. */
  f?: number
  old?: boolean
}

export interface BoneSection {
  t: number
  C: Vector3
  rMax: number
  /** 96 sample points as x, y, z, and their weights. */
  p: Float32Array
  w: Float32Array
  wSum: number
}

/** What the limb judge knows of one bone, in plain numbers: a worker may prepare it. */
export interface BoneGeometry {
  bones: number[]
  sections: BoneSection[]
  core: { t: number; p: [number, number, number]; r: number }[]
}
/** By bone name, and under `neck`. */
export type LimbGeometry = Record<string, BoneGeometry>

export interface BoneInjury {
  fracture: boolean
  worst: number
  sections: { t: number; f: number }[]
}
export interface GraftRecord {
  text: string
  limp: boolean
}

export interface LimbState {
  label: string
  state: LimbStatus
  /** The bone nearest to the trunk from which the limb is useless. */
  from: string | null
  cause: InjuryCause | null
  sever: SeverPoint | null
  /** Severed by this evaluation. */
  fresh: boolean
  disabled: boolean
  severedLeg: boolean
  footGone: boolean
  text: string
  bones: Record<string, BoneInjury>
  grafted?: GraftRecord
}

export interface Death {
  cause: DeathCause
  t?: number
}

/** The limb judge's verdict. */
export interface InjuryReport {
  dead: boolean
  death: Death | null
  limbs: Record<LimbKey, LimbState>
  trauma: { pts: Partial<Record<TraumaRegion, number>>; total: number; worst: TraumaRegion | null }
  down: boolean
  neck: { sever: SeverPoint | null; fresh: boolean }
}

export interface StatusRow {
  text: string
  kind: 'dead' | 'down' | 'blood' | 'blood grave' | LimbStatus
}

export interface LimbAssessment {
  readonly geo: LimbGeometry
  last: InjuryReport | null
  geoSteps(): Steps
  reset(): void
  evaluate(damage: Pick<HoleDamage, 'holes' | 'prisms'> | null): InjuryReport
  tear(key: CutKey, bone: string, t: number): void
  amputate(key: LimbKey, bone: string, t: number): void
  graft(key: LimbKey, record: GraftRecord | null): void
  rise(damage: HoleDamage | null): void
  legSound(side: Side, prisms: HolePrism[]): boolean
  bleedOut(cause?: DeathCause): void
  rows(report?: InjuryReport | null, note?: string): StatusRow[]
  lines(report?: InjuryReport | null): string[]
}

// --------------------------------------------------------------------------------- damage to meshes

/** By triangle of one source geometry: absent not computed, null kept whole, else the triangles that replace it. */
export type CutCache = (Float32Array | null | undefined)[]

/** A mesh inside the body that channels and cut planes cut with it: skeleton, brain, lungs, guts. */
export interface InteriorPart {
  name?: string
  mesh?: SkinnedMesh | null
  /** A point in bind space. */
  inside?: (p: Vector3) => boolean
  /** The prism that this part is cut by; none leaves it whole. */
  cutPrisms?: (prism: HolePrism) => HolePrism | null
  /** False: amputations cut the part, channels don't. */
  cut?: boolean
  onDamage?: (damage: HoleDamage) => void
  update?: (step: number) => void
  /** The body gets up: what lies on the ground stays there. */
  rise?: () => void
  reset?: () => void
  dispose?: () => void
}
/** Makes interior parts at once, or slice by slice. */
export type InteriorBuilder = (character: Character) => InteriorPart[] | Steps<InteriorPart[]>

export interface InteriorEntry {
  part: InteriorPart
  src: BufferGeometry | null
  cache: CutCache
  cutSrc: BufferGeometry | null
  map?: WeakMap<HolePrism, HolePrism | null>
}

/** The channels and cuts of one body, and every mesh that shows them. */
export interface HoleDamage {
  c: Character
  /** The body's geometry before any damage; never changed. */
  src: BufferGeometry
  holes: Hole[]
  /** One for each hole, in the same order. */
  prisms: HolePrism[]
  /** What the last change added or removed; null: everything counts as changed. */
  changed: HolePrism[] | null
  dropped: boolean
  walls: SkinnedMesh
  /** The skin from behind, seen through holes. */
  lining: SkinnedMesh
  interiors: InteriorEntry[]
  cuts: CutPlane[]
  removed: UvRect[]
  deferInteriors: boolean
  pending: HolePrism[] | null
  pendingAll: boolean
  add(hole: Hole, limit?: number): void
  addMany(holes: Hole[], limit?: number): void
  rebuild(): void
  addInterior(part: InteriorPart): void
  flushInteriors(): boolean
  wallStep(): boolean
  addCut(cut: CutPlane): void
  removeRegions(rects: UvRect[], bone?: number): void
  /** Null when nothing changes. */
  cut(
    geometry: BufferGeometry,
    cache?: CutCache | null,
    prisms?: HolePrism[],
    changed?: HolePrism[] | null,
    dropped?: boolean,
  ): BufferGeometry | null
  prepare(): void
  removedFraction(bone: number, A: Vector3, B: Vector3, radius: number, t: number, samples?: number): number
  dispose(): void
}

/** What a mesh that lies on a body keeps in its `userData`: its uncut geometry, and the cache of its cuts. */
export interface AttachedData {
  src?: BufferGeometry
  cutCache?: CutCache
  /** Impact rings: the accessory they were made on. */
  on?: AccessoryKind | null
}

// ------------------------------------------------------------------------------------------ motion

/** The last two poses that were shown, by skin index, with the time between them. */
export interface ShownPose {
  P: Vector3[]
  Q: Quaternion[]
  Pp: Vector3[]
  Qp: Quaternion[]
  dt: number
}

/** Euler XYZ ranges in radians. */
export interface JointLimits {
  x: readonly [number, number]
  y: readonly [number, number]
  z: readonly [number, number]
}
export type LimitsOf = (bone: string) => JointLimits | null

/** Where a corpse or a piece ends. */
export interface RagdollCut {
  bone: string
  C: Vector3
  F: Vector3
  r: number
  piece?: boolean
}

export interface Ragdoll {
  c: Character
  /** Particle name to index. */
  key: Record<string, number>
  x: Vector3[]
  v: Vector3[]
  /** Rest position of every bone's joint, in bind space. */
  head: Vector3[]
  floorY: number
  t: number
  asleep: boolean
  kill(death: { dir?: Vector3; strength?: number; head?: number }): void
  push(velocity: Vector3, spin?: number): void
  kick(hit: HitRecord): void
  wake(): void
  update(step: number): void
  apply(bones: Bone[]): void
  applyWorld(objects: (Object3D | undefined)[], order: number[], parentOf: number[]): void
  rootHead(out: Vector3): Vector3
  debug(): object
}

export interface Crawler {
  /** The hips on the ground, in the body's frame. */
  pos: Vector3
  yaw: number
  speed: number
  vigor: number
  /** Seconds left without crawling. */
  rest: number
  hands: Record<Side, { planted: Vector3; from: Vector3; prev: number; stop: Vector3 | null }>
  start(hips: Vector3, heading: Vector3): void
  pose(bones: Record<string, Bone>, step: number, arms: Record<Side, boolean>): void
}

export interface LimbChain {
  x: Vector3[]
  xp: Vector3[]
  v: Vector3[]
  tgt: Vector3[]
  tgtPrev: Vector3[]
  pinPrev: Vector3
  t: number
  modes: ('limp' | 'semi' | 'loose')[]
  init: boolean
}

export interface QueuedHit {
  bone: string
  point: Vector3
  dir: Vector3
  strength: number
  /** A bullet, a pellet of a volley, or something else. */
  bullet: boolean | 'plomb'
}

/** Lets a body stagger; the monsters bring it. */
export interface StaggerDriver {
  readonly busy?: boolean
  step(reactor: HitReactor, dt: number): void
  stop(): void
  take?(out: Vector3): Vector3
}

export type ReactorState = 'up' | 'fall' | 'dead' | 'turn' | 'crawl' | 'rise'

/** How a body answers to hits. Positions and directions are local. */
export interface HitReactor {
  c: Character
  state: ReactorState
  readonly dead: boolean
  readonly down: boolean
  readonly arms: Record<Side, boolean>
  readonly active: boolean
  /** Whether it is staggering. */
  readonly busy: boolean
  readonly riseK: { x: number; w: number; u: number }
  idx: Record<string, number>
  /** Bones hidden below a cut. */
  ghost: Set<number>
  /** By limb, the index of its first bone that stays limp. */
  perm: Partial<Record<LimbKey, number>>
  cuts: RagdollCut[]
  corpse: Ragdoll | null
  crawl: Crawler
  chains: Partial<Record<LimbKey, LimbChain>>
  queue: QueuedHit[]
  killQ: (HitRecord & { head?: number; dead?: boolean; soft?: boolean }) | null
  lastHit: { bone: string; region: string; point: Vector3; dir: Vector3 } | null
  recul: StaggerDriver | null
  /** 0 to 1, from the blood. */
  vigor: number
  /** Local positions by bone: shown, shown before, animated; and their places in the mesh's frame. */
  ps: Vector3[]
  psp: Vector3[]
  pa: Vector3[]
  PA: Vector3[]
  PAprev: Vector3[]
  P: Vector3[]
  hit(hit: {
    bone: string
    point: Vector3
    dir: Vector3
    strength?: number
    bullet?: boolean | 'plomb'
  }): void
  kill(death: HitRecord & { head?: number; soft?: boolean }): void
  fall(hit: HitRecord): void
  expire(): void
  rise(options?: { T?: number; turn?: number; shift?: Vector3 | null }): void
  /** Who moves the character's root by this much, in its own frame, says so here: the body stays where it is. */
  shift(dx: number, dz: number): void
  revive(): void
  setLimp(bone: string, on?: boolean): boolean
  sever(cut: CutPlane): void
  mend(cut: CutPlane): void
  unmend(cut: CutPlane): void
  shownPose(): ShownPose
  update(step: number, holds?: boolean): void
  debug(): object
}

export interface InjuredGait {
  pick(clip: string, perm: Partial<Record<LimbKey, number>>, time: number): string
  apply(bones: Record<string, Bone>, step: number): void
}

// ------------------------------------------------------------------------------------------- blood

export interface BleedPart {
  /** mL/s at full pressure, when fresh. */
  rate: number
  tau: number
  floor: number
  /** Share that leaves the body. */
  ext: number
  artery?: boolean
}

/** One bleeding wound. */
export interface BleedSource {
  kind: string
  label: string
  parts: BleedPart[]
  /** Share of heart damage. */
  pump: number
  bone: number
  boneName: string
  /** Bind space. */
  P: Vector3
  /** Where the blood leaves the body now, in the world; nothing once the body was replaced. */
  at: () => Vector3 | null
  vessel?: string | null
  area?: number
  art?: number
  region?: string
  cavity?: number
  heart?: number
  t: number
  now: number
  out: number
  lost: number
  /** Outflow that drips and pools have not taken yet. */
  pending: number
  rate0: number
  out0: number
  drips?: DripEmitter
}
/** What `addSource` takes: one part may stand in place of the list. */
export type BleedInput = Partial<Omit<BleedSource, 'parts'>> & {
  parts?: (Partial<BleedPart> & { rate: number })[]
  rate?: number
  tau?: number
  floor?: number
  ext?: number
}

export interface BloodVolume {
  volume: number
  mass: number
  sources: BleedSource[]
  lost: number
  t: number
  pump: number
  isch: number
  down: boolean
  faint: boolean
  dead: boolean
  halt: boolean
  /** Bleeding doesn't kill it. */
  undead: boolean
  readonly fraction: number
  readonly rate: number
  readonly pressure: number
  readonly level: number
  readonly stage: string
  readonly cadence: number
  readonly vigor: number
  readonly pallor: number
  readonly text: string
  addSource(record: BleedInput): BleedSource | null
  drop(test: (source: BleedSource) => boolean): BleedSource[]
  stop(): void
  reset(): void
  update(step: number): void
  debug(): object
}

export interface BloodPool {
  x: number
  z: number
  r: number
  target: number
  ml: number
  mesh: Mesh
}
export interface BloodPools {
  group: Group
  pools: BloodPool[]
  total: number
  readonly ml: number
  add(x: number, z: number, radius?: number, near?: number, ground?: number): void
  pour(x: number, z: number, ml: number, ground?: number): void
  update(step: number): void
  dispose(): void
}

export interface DripOptions {
  duration?: number
  rate?: number
  pulse?: number
  dir?: () => Vector3 | null
  max?: number
  flow?: () => number
  ref?: number
}
export interface DripEmitter {
  readonly done: boolean
  readonly live: boolean
  carry(ml: number): void
  stop(): void
  update(step: number): void
  dispose(): void
}

export interface BloodSpatter {
  last: object | null
  emit(shot: { exit: Vector3 | null; entry: Vector3 | null; dir: Vector3; k?: number }): object
  update(step: number): void
  removeOn(mesh: Object3D): void
  clear(): void
  info(): object
  dispose(): void
}

// ---------------------------------------------------------------------- marks, pieces, accessories

export interface WoundDecal {
  mesh: SkinnedMesh | null
  tex: CanvasTexture
  mat: Material
  t: number
  done: boolean
  /** The accessory that it lies on. */
  on: AccessoryKind | null
  /** Seconds since its last redraw. */
  wait: number
  update(step: number, redraw?: boolean): void
  dispose(): void
}

/** Who carries a severed piece. */
export interface PieceHolder {
  hit?(point: Vector3, dir: Vector3, strength: number): void
}

export interface SeveredPiece {
  /** Whose it was. */
  readonly character: Character
  cut: CutPlane
  root: Group
  /** Skin indices of its bones, parents first. */
  order: number[]
  parentOf: number[]
  bones: (Bone | undefined)[]
  skeleton: Skeleton
  meshes: SkinnedMesh[]
  body: SkinnedMesh | null
  sim: Ragdoll
  hold: PieceHolder | null
  claim?: unknown
  t: number
  drips: DripEmitter | null
  update(step: number): void
  kick(point: Vector3, dir: Vector3, strength?: number): void
  release(push?: Vector3 | null, pose?: Pick<ShownPose, 'P' | 'Q' | 'dt'> | null): void
  dispose(): void
}

export interface LooseAccessory {
  kind: AccessoryKind
  root: Group
  mesh: Mesh
  x: Vector3
  q: Quaternion
  v: Vector3
  w: Vector3
  asleep: boolean
  /** Bleeding decals that came off with it. */
  bleeds: WoundDecal[]
  /** Adds what lay on it, posed by the matrices with which it was made. */
  attach(geometry: BufferGeometry, material: Material, bones: Matrix4[]): Mesh
  update(step: number): void
  kick(point: Vector3, dir: Vector3, strength?: number): void
  dispose(): void
}

/** Texture rectangles of what a character wears on its head. */
export interface AccessoryKit {
  c: Character
  head: number
  hair: UvRect[]
  rects: Record<AccessoryKind, UvRect[]>
}

export interface BackstopWall {
  on: boolean
  mesh: Mesh
  set(on: boolean, viewpoint: { position: Vector3 }, character: Character | null): void
  update(viewpoint: { position: Vector3 }): void
  dispose(): void
}

// ------------------------------------------------------------------------------------ damage model

/** What a damage model needs of the stage it stands on; a `Viewport` has it. */
export interface ShootStage {
  scene: Object3D
  container: HTMLElement
  camera: Camera
  renderer: { domElement: HTMLElement; initTexture?(texture: Texture): void }
}

export interface Amputation {
  key: LimbKey
  bone: string
  t: number
}

/** One volley of pellets while it is fired. */
export interface Volley {
  /** The body as it stood when the first pellet came. */
  proxy: Mesh
  holes: Hole[]
  shots: Required<HitRecord>[]
  off: Set<AccessoryKind>
  head: boolean
  dir: Vector3 | null
  wasDead: boolean
}

/** The damage model of one character that can be hurt; its owner updates it and disposes of it. */
export interface ShootMode {
  readonly vp: ShootStage
  getCharacter: () => Character | null
  /** Pointer firing and status overlay. */
  enabled: boolean
  /** Calibre of the next shot. */
  size: Calibre
  /** Holds every mesh that wounds add. */
  group: Group
  /** Impact rings and bleeding decals, oldest first. */
  marks: SkinnedMesh[]
  bleeds: WoundDecal[]
  damage: HoleDamage | null
  interior: InteriorPart[]
  tasks: (() => void)[]
  urgent: (() => void)[]
  /** The character that the state was built for. */
  char: Character | null
  reactor: HitReactor | null
  limbs: LimbAssessment | null
  blood: BloodVolume | null
  pieces: SeveredPiece[]
  loose: LooseAccessory[]
  kit: AccessoryKit | null
  caps: SkinnedMesh[]
  drips: DripEmitter[]
  pools: BloodPools | null
  /** Blood seconds in a second. */
  bleedSpeed: number
  pallor: IUniform<number>
  /** Tempo of walk and clips. */
  cadence: number
  wall: BackstopWall | null
  /** More meshes that blood lands on. */
  surfaces: () => Object3D[]
  spatter: BloodSpatter | null
  lastSever: { key: CutKey; bone: string; t: number; ms: number } | null
  status: HTMLElement
  raycaster: Raycaster
  batch: Volley | null
  /** Old amputations, which healing leaves in place. */
  amputations: Amputation[]
  gaits: InjuredGait | null
  disposed: boolean

  // Shots: world space.
  fireRay(origin: Vector3, dir: Vector3, strength?: number): HitReport | null
  fireRays(origin: Vector3, dirs: Vector3[], strength?: number): (HitReport | null)[]
  fireNDC(point: { x: number; y: number }, strength?: number): HitReport | null
  scratch(origin: Vector3, dir: Vector3, options?: ScratchOptions): { bone: string; point: Vector3 } | null
  onPointerDown(event: PointerEvent): void

  // Life: a new character from the getter starts a rebuild, whole or one step for each call.
  sync(): void
  syncStep(): boolean
  update(step: number): void
  disposeInterior(): void
  dispose(): void

  /** Work for later frames, a few milliseconds in each; and what a shot leaves to do, which comes first. */
  defer(task: () => void): void
  deferNow(task: () => void): void
  newDamage(character: Character): HoleDamage

  // Lasting state.
  clearMarks(): void
  /** What a `shot` takes off comes off in the next frames. */
  applyLimbs(hit: HitRecord, shot?: boolean): InjuryReport | null
  severAt(key: CutKey, sever: SeverPoint, hit: HitRecord | null): void
  severSoon(key: CutKey, sever: SeverPoint, hit: HitRecord): void
  amputate(key: LimbKey, at: { bone: string; t: number }): CutPlane | null
  addHoles(holes: Hole[]): void
  closeHoles(holes: Hole[]): void

  setEnabled(on: boolean): void
  setSize(calibre: number | string): void
  setBleedSpeed(speed: number | string): void
  setWall(on: boolean): void
  showLimbs(): void
  /** Runs the blood clock forward by this many seconds. */
  bleed(seconds: number): object | null
  /** The body's own clock, slowed by loss of blood. */
  time(seconds: number): number
  /** The clip that an injured body plays in place of this one. */
  gait(clip: string, time?: number): string
}
