// What monsters, civilians and the map's people say to each other, and what the engine and the game may rely on.
// Only types live here. Metres, seconds, radians. A yaw of 0 faces +z and grows towards +x.
import type { Bone, BoxGeometry, Group, Matrix4, Mesh, Object3D, Quaternion, Vector3 } from 'three'
import type { AimRig } from '../armes/aim'
import type { SlingMount } from '../armes/sling'
import type { HandFrame, HeldLongGun, SlungGun } from '../armes/types'
import type { BuildOptions, Character, CharacterBuild, CharacterSpec, Side } from '../characters/types'
import type { Generator } from '../shared/random'
import type { InteriorFloor, MapItem } from '../world/types'
import type { CutKey, LimbKey, PieceHolder, SeveredPiece, ShootMode, ShootStage } from '../wounds/types'
import type { Blows } from './blows'
import type {
  BridgeOptions,
  FibreSprout,
  LyingFibre,
  ReachOptions,
  TendrilBridge,
  TendrilReach,
  TendrilStrand,
  TendrilStump,
  TendrilTarget,
} from './monsters/tendrils/types'

export type { FibreSprout, TendrilReach, TendrilStump }

/** Anybody who can be hurt: a monster or a human. */
export interface Body {
  c: Character
  shooter: ShootMode
}

/** What creatures need of the viewport. */
export interface CreatureStage extends ShootStage {
  stage: Object3D
}
export type ShootModeClass = new (vp: ShootStage, character: () => Character | null) => ShootMode

/** The target range's wall: a box, wide along its x and thick along its z. */
export type Backstop = Mesh<BoxGeometry>

/** A row of the panels of the range. */
export interface ListLine {
  text: string
  state: string
  focus: boolean
}

// ---------------------------------------------------------------------------------- a monster's recipe

/** A limb lost long ago. */
export interface MissingLimb {
  key: LimbKey
  bone: string
  /** Along the bone from its root joint. */
  t: number
}

export interface MonsterSpec {
  spec: CharacterSpec
  missing: MissingLimb[]
  sprouts: FibreSprout[]
  seed: number
}
/** A recipe, or the seed of one. */
export type Recipe = MonsterSpec | number | string

// ------------------------------------------------------------------------------------- mind and motion

/** Somebody whom monsters may attack. */
export interface PreyEntry {
  key: string
  name: string
  /** On the ground. */
  pos: Vector3
  eye: Vector3
  /** The civilian; none for Dada. */
  h?: CivilianRecord
}

export interface Senses {
  /** The whole field of view. */
  fov: number
  sight: number
  /** This near, a target is seen whatever the gaze. */
  feel: number
}
/** True when nothing lies between two points of the world. */
export type LineTest = (from: Vector3, to: Vector3) => boolean

export type BrainState = 'idle' | 'alert' | 'chase' | 'attack' | 'grab' | 'search' | 'down'

export interface BrainContext {
  pos: Vector3
  yaw: number
  eye: Vector3
  gaze: number
  clear: LineTest
  /** Of the chosen prey, whoever it is. */
  dada: Vector3
  dadaEye: Vector3
  down?: { dead: boolean; crawl: boolean } | null
  /** Whether it is its turn to strike. */
  turn?: () => boolean
}

export interface MotionCommand {
  mode: 'idle' | 'turn' | 'walk' | 'attack' | 'down'
  to: Vector3 | null
  /** Share of the monster's own speed. */
  speed: number
  /** A yaw in the world. */
  look: number | null
  reach: number
  excite: number
  /** True on the frame in which a strike starts. */
  attack: boolean
}

/** What a monster wants; the horde makes motion of it. The game writes most of its fields. */
export interface MonsterBrain {
  state: BrainState
  /** Seconds in all. */
  time: number
  /** Where the prey was last known to be. */
  goal: Vector3 | null
  /** Seconds since the prey was seen. */
  seenT: number
  /** Seconds between noticing and setting off. */
  react: number
  /** Seconds until it may strike again. */
  cool: number
  down: { at: number; dead: boolean; crawl: boolean } | null
  cause: string | null
  /** Its prey's key. */
  prey: string
  asleep: boolean
  /** Held in place by the game: deaf until it is hit. */
  retenu: boolean
  set(state: BrainState): void
  /** The goal becomes this place. */
  headFor(place: Vector3): void
  hear(source: Vector3, radius: number, listener: Vector3, kind?: string): boolean
  hurt(source: Vector3): void
  grab(): boolean
  letGo(cooldown?: number): void
  revive(): void
  /** The first of the list is Dada. */
  choose(list: readonly PreyEntry[], context: Pick<BrainContext, 'pos' | 'eye' | 'gaze' | 'clear'>): PreyEntry
  /** The command is good until the next call. */
  update(step: number, context: BrainContext): MotionCommand
}

export interface Oscillator {
  f1: number
  f2: number
  p1: number
  p2: number
}

/** How one monster moves; the game may overwrite any of it. */
export interface MonsterStyle {
  seed: number
  /** Seconds of a breath, its amplitude, and its chance of being a gasp. */
  breath: number
  depth: number
  gasp: number
  speed: number
  /** Seconds of a stride. */
  period: number
  step: number
  knee: number
  stiff: Side
  stiffK: number
  arms: 'hang' | 'reach1' | 'reach2' | 'clutch'
  side: Side
  lift: number
  lean: number
  tilt: number
  drop: number
  list: number
  sway: number
  lurch: number
  hop: number
  /** rad/s */
  turn: number
  n: Oscillator[]
  /** Chance of a two-handed strike. */
  grab?: number
}

export type LimbStatuses = Record<LimbKey, 'ok' | 'limp' | 'gone'>
export type StrikeKind = Side | 'both' | 'bite'

export interface GaitInput {
  /** m/s and rad/s of the body in this frame. */
  speed?: number
  turn?: number
  /** Yaw of head and chest, from the body's. */
  look?: number
  reach?: number
  excite?: number
  limbs?: Partial<LimbStatuses>
  /** 0 to 1 while it gets up. */
  rise?: number | null
}

export interface GaitStep {
  /** Factor on the walking speed. */
  surge: number
  /** m/s that a strike adds. */
  lunge: number
  strike: boolean
  hopping: boolean
}

/** Its breath, its steps and its strikes. */
export interface MonsterGait {
  /** 0 to 1 while a strike runs; clearing it cancels the strike. */
  attackU: number | null
  kind: StrikeKind
  /** False while a strike runs already. */
  attack(limbs?: Partial<LimbStatuses>): boolean
  /** The answer is good until the next call. */
  pose(step: number, input?: GaitInput): GaitStep
}

/** The ligaments that hang from a body or from a severed piece. */
export interface Tendrils {
  readonly mesh: Mesh
  stumps: TendrilStump[]
  strands: TendrilStrand[]
  lies: LyingFibre[]
  readonly bridges: Map<string, TendrilBridge>
  readonly reaches: Map<string, TendrilReach>
  readonly time: number
  /** No strand goes below this height. */
  floor: number
  /** The mood that is asked for: 1 is calm, and `mou` hangs lifeless. */
  agitation: number
  mou: boolean
  /** From bind space into the world, for what hangs rigidly on a bone; as of the last update. */
  skin(bone: number): Matrix4
  /** The newest with that key. */
  stump(key: string): TendrilStump | null
  /** Sends roots of a stump to a target; without a key, those of the stump nearest to it. */
  reach(key: string, target: TendrilTarget, options?: ReachOptions): TendrilReach | null
  /** Asked again under its id, a bridge takes the new ends and keeps its growth. */
  bridge(name: string | null, a: TendrilTarget, b: TendrilTarget, options?: BridgeOptions): string
  /** A reach draws back, a bridge withers. */
  release(what: TendrilReach | string | null | undefined): boolean
  update(step: number, elapsed?: number): void
  /** At once, without withering. */
  removeBridge(id: string): void
  readonly triangles: number
  stats(): { triangles: number }
  dispose(): void
}

// ------------------------------------------------------------------------------------- a live monster

/** A monster's body with all that hangs on it, before anybody gives it a mind. */
export interface MonsterBody extends Body, MonsterSpec {
  tendrils: Tendrils
  pieces: Map<SeveredPiece, Tendrils>
  readonly stumps: TendrilStump[]
  /** Runs between the body's update and the tendrils'. */
  onPose?: (step: number, elapsed: number) => void
  update(step: number, elapsed: number): void
  dispose(): void
}

/** A monster of the horde. */
export interface MonsterRecord extends MonsterBody {
  id: number
  brain: MonsterBrain
  style: MonsterStyle
  anim: MonsterGait
  readonly state: BrainState
  readonly down: MonsterBrain['down']
  yawRate: number
  /** Seconds to the next crawling attack. */
  grabT: number
  prey?: PreyEntry
  /** Its way through the map; only the grid writes it. */
  nav?: NavAgent
  reasm?: ReassemblyState
  busy?: 'pickup' | 'reassemble' | 'rise' | 'grab' | null
  /** Seconds until it may grab again. */
  grabCool: number
  /** Thrown back by a victim who broke free. */
  shove?: { dir: Vector3; v: number; t: number } | null

  // Written by the game.
  /** Scale of its stagger. */
  reculK?: number
  /** Not stepped at all. */
  fige?: boolean
  /** Its death is being undone: it picks up limbs even among mortals. */
  reprise?: boolean
  mapId?: string
  done?: boolean
  gone?: boolean
}

export interface MonsterLine extends ListLine {
  id: number
}

/** What the horde asks of a built map. */
export interface HordeWorld {
  vue?(a: Vector3, b: Vector3): boolean
  floorAt?(height: number): string | null
  readonly chemins?: {
    libreEntre(a: PositionXZ, b: PositionXZ, floor?: string): boolean
    vers(agent: object, position: Vector3, goal: Vector3, floor?: string): { x: number; z: number }
    coince(agent: object, position: Vector3, floor?: string): { x: number; z: number } | null
  } | null
  collide(point: Vector3, radius?: number): Vector3
  blockCamera(from: Vector3, to: Vector3): number | null
}

export interface HordeOptions {
  vp: CreatureStage
  ShootModeClass?: ShootModeClass
  /** Radius of the range's floor. */
  floorR?: number
  dada: () => Character | null
  /** Where Dada lies; null while his root tells. */
  dadaPos?: () => Vector3 | null
  wall?: () => Backstop | null
  /** What blood lands on. */
  surfaces?: () => Object3D[]
  /** Where standing civilians are. */
  avoid?: () => Vector3[]
  onAttack?: (monster: MonsterRecord, prey: PreyEntry) => void
  onDown?: (monster: MonsterRecord) => void
  /** Others whose severed pieces monsters may take. */
  donors?: () => ShootMode[]
  prey?: () => PreyEntry[]
}

// ------------------------------------------------------------------------------------------ reassembly

/** A severed piece that lies about, and whose it was. */
export interface LooseLimb {
  piece: SeveredPiece
  owner: MonsterRecord | { shooter: ShootMode }
  pos: Vector3
}

/** A limb that a monster wears, or hauls in to wear. */
export interface Graft extends PieceHolder {
  readonly piece: SeveredPiece
  readonly stump: TendrilStump
  readonly slot: { key: CutKey; chain: 'arm' | 'leg' | 'neck'; side: Side | '' }
  readonly gap: number
  readonly limp: boolean
  readonly kind: string
  readonly text: string
  /** The piece's open end in the world, and the way out of it. */
  readonly cutW: Vector3
  /** Progress of the pull. */
  u: number
  readonly lost: boolean
  /** True on the frame in which the piece arrives. */
  drive(step: number, elapsed: number): boolean
  /** The piece flies off with the motion that it had. */
  detach(kick?: Vector3 | null): void
}

export interface PickState extends Pick<LooseLimb, 'piece' | 'owner'> {
  stump: TendrilStump
  stage: 'reach' | 'pull'
  t: number
  /** The piece's own tendrils. */
  pt: Tendrils | null
  /** The piece's cut, in the world. */
  cw: Vector3
  /** From the monster to the piece, and back. */
  hm: TendrilReach | null
  hp: TendrilReach | null
  graft: Graft | null
  /** Least seconds before the pull. */
  wait: number
  arrived: boolean
}

export interface AbsorbPart {
  /** The receiver's. */
  stump: TendrilStump
  /** Where the donor is torn. */
  dKey: LimbKey | 'neck'
  bone: string
  t: number
}

export interface AbsorbState {
  D: MonsterRecord
  parts: AbsorbPart[]
  i: number
  stage: 'tendrils' | 'pick' | 'pause'
  t: number
  /** From the receiver to the donor's joint, and from the donor to the receiver. */
  hR: TendrilReach | null
  hD: TendrilReach | null
  at: (() => Vector3 | null) | null
  bridge: string
}

export interface ReassemblyState {
  grafts: Graft[]
  pick: PickState | null
  downAt: number | null
  riseAt: number | null
  rising: { at: number } | null
  absorb: AbsorbState | null
  /** Who takes its parts. */
  donor: MonsterRecord | null
  /** Seconds to the next look for pieces. */
  next: number
  /** What pushes it up from the ground. */
  floor: TendrilReach[]
  /** Its own stiff leg, while an arm stands in for a leg. */
  style: Pick<MonsterStyle, 'stiff' | 'stiffK'> | null
  legCheck: number
}

/** Two that lie close together, and when they are to merge. */
export interface Pair {
  since: number
  delay: number
  /** Time before which it is left alone. */
  done: number
}

export interface PrepareOptions {
  /** Goes ahead of the others. */
  urgent?: boolean
  /** False: only the worker's share. */
  assemble?: boolean
  /** Kept even when the reserve is full. */
  garder?: boolean
}

/** How monsters put themselves together again, and what its single steps ask of it. */
export interface Reassembly {
  readonly h: Horde
  /** Monsters are immortal. */
  on: boolean
  time: number
  readonly pairs: Map<string, Pair>
  readonly waiting: Set<MonsterRecord>
  canRise(m: MonsterRecord): boolean
  rise(m: MonsterRecord, options?: { T?: number }): boolean
  endPick(m: MonsterRecord): void
  /** The ligaments of a piece; one of a human gets them when a monster first wants it. */
  ptOf(piece: SeveredPiece, owner: LooseLimb['owner']): Tendrils | null
  event(m: MonsterRecord, text: string): void
}

/** All monsters of a page. */
export interface Horde {
  readonly vp: CreatureStage
  readonly list: MonsterRecord[]
  readonly reasm: Reassembly
  readonly blows: Blows
  /** Its `avancer` puts monsters together in spare milliseconds. */
  readonly reserve: { avancer(): void }
  floorR: number
  dada: () => Character | null
  prey: () => PreyEntry[]
  onAttack: (monster: MonsterRecord, prey: PreyEntry) => void
  onDown: (monster: MonsterRecord) => void
  wall: () => Backstop | null
  /** Both are set on a map; `collide` also puts the point on the ground. */
  world: HordeWorld | null
  collide: ((position: Vector3, radius: number) => void) | null
  immortal: boolean
  prepare(recipe: Recipe, options?: PrepareOptions): Promise<CharacterBuild | null>
  ready(recipe: Recipe): boolean
  /** Somewhere round Dada; null while the horde is full. */
  spawn(recipe?: Recipe): MonsterRecord | null
  /** A dead human gets up as a monster, in his own body; null while the horde is full. */
  adopt(
    c: Character,
    shooter: ShootMode,
    traits?: { seed?: number; sprouts?: FibreSprout[] },
  ): MonsterRecord | null
  retire(m: MonsterRecord): void
  /** Everybody, unless one is named. */
  dismember(m?: MonsterRecord): object[]
  clear(): void
  rise(m?: MonsterRecord | null): boolean
  /** The pieces that lie within reach and that no graft holds. */
  limbsNear(m: MonsterRecord, radius?: number): LooseLimb[]
  alive(): number
  downed(): MonsterRecord[]
  /** Its place on the plan: under the hips once it is down. */
  at(body: Body, out?: Vector3): Vector3
  standing(body: Body): boolean
  onOneLevel(a: Vector3, b: Vector3): boolean
  /** Whether `other` stands where `m` could walk into it. */
  inTheWay(m: MonsterRecord, other: MonsterRecord): boolean
  blocked(from: Vector3, to: Vector3, wall?: Backstop | null): boolean
  /** The map's line of sight. */
  vue(from: Vector3, to: Vector3): boolean
  /** The point to head for on the way to `to`; good until the next call. */
  toward(walker: { c: Character; nav?: NavAgent }, from: Vector3, to: Vector3, unstick?: boolean): Vector3
  /** Tells how many heard it. */
  noise(source: Vector3, radius: number, kind?: string): number
  hurt(shooter: ShootMode, source: Vector3): void
  update(step: number, elapsed: number): void
  step(
    m: MonsterRecord,
    step: number,
    elapsed: number,
    dada: Vector3,
    prey: readonly PreyEntry[],
    wall: Backstop | null,
  ): void
  /** Brings the root back under a body that crawls away from it; nothing moves on the screen. */
  recentre(body: Body): void
  keepApart(m: MonsterRecord, dada: Vector3, wall: Backstop | null): void
  lines(focus?: ShootMode | null): MonsterLine[]
}

// ------------------------------------------------------------------------------------------------ grab

export type GripKind = 'both' | 'swipe' | 'bite'
export type ReleaseReason = 'snap' | 'gone' | 'down' | 'shot' | 'struggle' | 'fall' | 'dead'

/** Where ligaments leave a monster. */
export interface GrabSource {
  kind: 'stump' | 'hand' | 'sprout' | 'mouth'
  bone: Object3D
  key?: string
  /** Both answer in the world, with a vector of their own that the next call overwrites. */
  world(): Vector3
  normal(): Vector3
}

export interface InfectionSpot {
  /** In the victim's bind space. */
  P: Vector3
  r: number
  k: number
  live: boolean
}

export interface GripLink {
  g: Grip
  s: GrabSource
  /** Hangs on one of the victim's bones. */
  anchor: Object3D
  id: string
  zone: string
  /** Growth of its bridge. */
  e: number
  in: boolean
  t: number
  h: TendrilReach | null
  f: number
  ph: number[]
  spot: InfectionSpot
}

/** One monster's hold on one victim. */
export interface Grip {
  m: MonsterRecord
  links: GripLink[]
  /** Health a second. */
  rate: number
  t: number
  kind: GripKind
  feed: boolean
  /** Links by zone. */
  used: Map<string, number>
}

/** What holds one victim. */
export interface Infestation {
  /** Oldest first. */
  readonly grips: Map<MonsterRecord, Grip>
  victim: Character | null
  /** The victim's pulse, 0 to 1; the owner writes it. */
  beat: number
  readonly dada: Character | null
  readonly held: boolean
  /** `skip` tells the bones that can take no link. */
  install(victim: Character, options?: { skip?: (bone: number) => boolean }): void
  first(): Grip | null
  /** Health a second. */
  drain(): number
  canGrab(m: MonsterRecord): boolean
  /** `feed`: the victim is dead already. */
  grab(m: MonsterRecord, options?: { kind?: GripKind; feed?: boolean }): Grip | null
  /** `monsters`: also runs the monsters' cooldowns and shoves, which only one victim of a page may do. */
  update(step: number, options?: { dead?: boolean; monsters?: boolean }): void
  /** After the victim's pose is final; `refresh` makes the ligaments end exactly on it. */
  late(step: number, refresh?: boolean): void
  release(m: MonsterRecord, why?: ReleaseReason): boolean
  /** As if nothing had ever held him. */
  clear(): void
  dispose(): void
  stats(): object
}

// ------------------------------------------------------------------------------- ways through the map

/** A place on the plan. */
export interface PositionXZ {
  x: number
  z: number
}

/** One walker's way. It starts empty, and only the grid writes it; times in seconds of the page's clock. */
export interface NavAgent {
  /** Where and when it last counted as moving. */
  p0?: PositionXZ
  t0?: number
  fl?: string
  pts?: PositionXZ[] | null
  i?: number
  /** The route ends short of the goal. */
  partiel?: boolean
  /** The goal that the route was made for, and when to look at it again. */
  but?: PositionXZ
  t?: number
}

// ------------------------------------------------------------------------------------------- civilians

export type CivilianState = 'idle' | 'alert' | 'flee' | 'cornered' | 'held' | 'down' | 'dead'
export type NoiseKind = 'bruit' | 'attaque' | 'cri' | 'coup de feu' | 'touché'

/** A monster that a human knows about. */
export interface KnownThreat {
  m: MonsterRecord
  /** Where it was last seen, and how many seconds ago. */
  at: Vector3
  t: number
  seen: boolean
  /** How much it is feared: less while it is down. */
  w: number
}

export interface CivilianMind {
  hp: number
  state: CivilianState
  /** Seconds in this state. */
  t: number
  /** Has seen a monster and isn't reassured yet. */
  wary: boolean
  /** The alert comes from a monster seen, not from a noise. */
  spotted: boolean
  goal: Vector3 | null
  cause: NoiseKind | 'monstre' | null
  /** Seconds before it flees, that an alert by a noise lasts, and since a monster was in sight. */
  react: number
  alertT: number
  calmT: number
  stamina: number
  v: number
  yawRate: number
  idleT: number
  idleYaw: number | null
  /** Turn of the head, where it is going, and seconds until it goes elsewhere. */
  look: number
  lookTo: number
  lookT: number
  /** Seconds to the next look over the shoulder, and left of this one. */
  glanceT: number
  glance: number
  /** The best way out. */
  best: { yaw: number; score: number } | null
  near: KnownThreat | null
  nd: number
  /** Seconds of raised hands left, and before it may scream again. */
  aimT: number
  screamT: number
  bitten: boolean
  /** Seconds dead, at which it rises, and to the next twitch. */
  deadT: number
  turnAt: number | null
  twitch: number
  /** Weights of the pose's layers. */
  k: Record<'alert' | 'cower' | 'held' | 'hands' | 'scream', number>
  /** The spring that shakes who is held: angles, their speeds, seconds to the next kick. */
  jolt: { th: Vector3; om: Vector3; next: number }
}

/** A human who can be hurt: the range's target, a civilian of the sandbox, or one of the map's people. */
export interface CivilianRecord extends CivilianMind, Body {
  key: string
  name: string
  target: boolean
  /** Shown, and taking part. */
  on: () => boolean
  infest: Infestation
  known: Map<MonsterRecord, KnownThreat>
  /** Top speed. */
  run: number
  animT: number
  /** Seconds to the next perception, and since the last. */
  seeT: number
  blindT: number
  seed?: number
  /** Never turns by itself. */
  fixed?: boolean
  npc?: MapNpc
  /** Deaf to all but being shot. */
  guard?: boolean
  /** Set by the game: an enemy whom it moves itself; a friend. */
  hostile?: boolean
  ami?: boolean
  prey?: PreyEntry
  /** Lengths of thigh and shin. */
  legs?: [number, number]
}

export interface CiviliansOptions {
  vp: CreatureStage
  horde: Horde
  ShootModeClass: ShootModeClass
  /** Radius of the range's floor. */
  floorR?: number
  build?: BuildOptions
  dada: () => Character | null
  wall?: () => Backstop | null
  surfaces?: () => Object3D[]
}

// ------------------------------------------------------------------------------------ the map's people

export type NpcRoutine =
  | { kind: 'still'; pose: string }
  | { kind: 'patrol' | 'sas' | 'wander' | 'hostile' }
  /** `rank` is the place among the followers. */
  | { kind: 'follow'; rank: number }
  | { kind: 'flee'; to: PositionXZ; rest: PositionXZ[]; t?: number }

/** The way into the glass dome, where everybody is sprayed. */
export interface Airlock {
  out: PositionXZ
  mid: PositionXZ
  in: PositionXZ
  /** Its axis. */
  dir: PositionXZ
  /** The dome's jets run while this is above 0. */
  spraying: number
  owner?: MapNpc | null
}

export interface TalkState {
  clip: string | null
  to: PositionXZ | null
  /** The clip's time, and the gesture's weight. */
  t: number
  w: number
  /** How far somebody who works near the ground has stood up. */
  up: number
  /** The heading before the talk. */
  yaw0: number
  /** Chat among themselves, which a dialogue may interrupt. */
  ambient: boolean
  on: boolean
  speak: boolean
  /** Clip time at which it ends by itself; 0 for never. */
  until: number
}

export interface Conversation {
  members: MapNpc[]
  cx: number
  cz: number
  speaker: MapNpc | null
  last: MapNpc | null
  /** Its clock; when the line ends, and when the next begins. */
  t: number
  until: number
  next: number
}

export interface LyingLayout {
  back: boolean
  /** Height of the hips of the standing body. */
  hip: number
}
/** With the angles of arms, legs and head. */
export interface CorpseLayout extends LyingLayout {
  a: number[]
  l: number[]
  h: number[]
}

export interface HeldGun extends HeldLongGun, SlungGun {
  name: string
  bore: number
}

/** One of the map's people. */
export interface MapNpc extends PositionXZ {
  o: MapItem
  c: Character
  /** Null outdoors. */
  floor: InteriorFloor | null
  parent: Object3D
  yaw: number
  speed: number
  R: Generator
  female: boolean
  animT: number
  gaitT: number
  moving: boolean
  running: boolean
  routine: NpcRoutine
  goal: PositionXZ | null
  /** Where he kept his pose before a fright drove him off, until he is back. */
  post?: PositionXZ & { yaw: number }
  /** Seconds of pause left. */
  wait: number
  /** Seconds since it stood at `last`. */
  stuckT: number
  last: PositionXZ

  /** Placed dead by the map. */
  dead?: CorpseLayout
  laid?: boolean
  pool?: Mesh
  lie?: LyingLayout
  lieTurn?: number

  gunName?: string
  blade?: Group
  holster?: Group
  /** The long gun's root. */
  gun?: Object3D | null
  long?: HeldGun
  mount?: SlingMount
  slung?: boolean
  /** While it holds the long gun at the ready. */
  rig?: AimRig | null
  hands?: Record<'grip' | 'support', HandFrame>
  crate?: Mesh
  armRest?: Quaternion[]
  stake?: Group
  ropes?: Group | null

  talk?: TalkState | null
  conv?: Conversation | null
  /** The civilians' manager moves it; `ext` once that was noticed. */
  external?: boolean
  ext?: boolean
  /** Hidden, and not updated. */
  gone?: boolean

  /** Patrol: its line, the point it walks to, and the direction along it. */
  path?: PositionXZ[]
  k?: number
  dir?: number
  /** Airlock: place in the round; seconds of spraying, and spent; the heading before. */
  seq?: number
  decon?: number
  deconT?: number
  deconYaw?: number
  /** Sprayed already on this passage. */
  deconned?: boolean
  nav?: NavAgent
  /** Follower: where it last got on, and the seconds since. */
  suitK?: PositionXZ & { t: number }

  // Written by the game.
  aimAt?: Vector3 | null
  /** Recoil, 0 to 1. */
  kick?: number
  /** Metres above its pose's height. */
  lift?: number
  /** Runs over its own pose. */
  overlay?: ((bones: Record<string, Bone>, npc: MapNpc, step: number) => void) | null
  /** Runs when it is posed. */
  after?: (step: number) => void
}
