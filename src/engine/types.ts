// What the parts of the engine say to each other, and what the rest of the game reaches through `__player`.
// Only types live here. Classes carry the names of their interfaces in files of their own.
//
// Metres, seconds, radians. A yaw of 0 faces +z and grows towards +x.

import type {
  Box3,
  Camera,
  Group,
  InstancedMesh,
  Light,
  Line,
  Mesh,
  MeshBasicMaterial,
  Object3D,
  PerspectiveCamera,
  PointLight,
  Ray,
  SpotLight,
  Sprite,
  Vector2,
  Vector3,
  Vector4,
} from 'three'
import type { AimRig } from '../armes/aim'
import type { GRAB, SLING, Sling, SlingMount } from '../armes/sling'
import type { GunFrame, GunModel, GunPoints, GunPose, HandFrame, HandHold, Triple } from '../armes/types'
import type { Character, Side } from '../characters/types'
import type { Civilians } from '../creatures/civilians'
import type { NavGrid } from '../creatures/nav'
import type { People } from '../creatures/people'
import type {
  CivilianRecord,
  Grip,
  GripKind,
  Horde,
  Infestation,
  ListLine,
  MonsterRecord,
  PositionXZ,
  ShootModeClass,
} from '../creatures/types'
import type { SoundKit } from '../sons/son-kit'
import type { Viewport } from '../world/render/viewport'
import type { LodTile, MapDocument, MapWorld, RoomGraph } from '../world/types'
import type { Calibre, HitReactor, HitReport, ShootMode } from '../wounds/types'

export type {
  CivilianRecord,
  Civilians,
  Grip,
  GripKind,
  GunFrame,
  GunModel,
  GunPoints,
  GunPose,
  HandFrame,
  HandHold,
  Horde,
  Infestation,
  ListLine,
  MonsterRecord,
  NavGrid,
  People,
  PositionXZ,
  ShootModeClass,
  Side,
  Triple,
  Viewport,
}

// ------------------------------------------------------------------------------------ sounds and effects

export type { SoundKit }

// ------------------------------------------------------------------------------------------------- guns

/** A gun in the scene, with its flash and its laser module. Points are in the root's frame. */
export interface Gun {
  root: Group
  model: Group
  points: GunPoints
  pose: GunModel['pose']
  muzzle: Vector3
  /** Height of the muzzle. */
  bore: number
  eject: Vector3
  /** Where the laser leaves, if the gun has one. */
  laser: Vector3 | null
  flashGroup: Group
  flashK: number
  star: Sprite
  flames: Mesh<Mesh['geometry'], MeshBasicMaterial>[]
  /** Shared by all guns. */
  light: PointLight
  lightAt: Vector3
  lightDist: number
  flashFrames: number
  /** Kind of spent shell. */
  shell: string
  fire(): void
  update(step?: number): void
  world(point: Vector3, out: Vector3): Vector3
  /** Direction of the bore. */
  axis(out: Vector3): Vector3
  hull(): Vector3[]
}

export interface Pistol extends Gun {
  /** Seconds since the last shot; infinite when idle. */
  slideT: number
  cocked: boolean
}

export interface LongGun extends Gun {
  butt: Vector3
  /** Where the other hand holds it. */
  support: Vector3
  bolt?: Vector3
  eyepiece?: Vector3
  length: number
}

export interface LaserSight {
  line: Line
  dot: Sprite
  halo: Sprite
  set(from: Vector3, hit: Vector3 | null, direction: Vector3, camera: Camera, range?: number): void
  hide(): void
}

export interface ShellCasings {
  list: { group: Group; r: number; v: Vector3; spin: Vector2; rest: boolean }[]
  /** Kinds of shells that `eject` knows. */
  readonly kinds: readonly string[]
  max?: number
  ground: ((x: number, z: number, h?: number) => number) | null
  normal: ((x: number, z: number) => Vector3 | null) | null
  onBounce: ((strength: number) => void) | null
  eject(position: Vector3, velocity: Vector3, kind?: string): void
  update(step: number): void
  clear(): void
}

export interface BulletHoles {
  list: Mesh[]
  puffs: { sprite: Sprite; age: number; v: Vector3 }[]
  /** A hole in something that may move goes with it. */
  add(point: Vector3, normal: Vector3, on?: Object3D): void
  update(step: number): void
  clear(): void
}

/** A gun's place in a hand's frame. */
export interface GripRow {
  pos: Triple
  barrel: Triple
  up: Triple
}

export interface PumpCycle {
  kind: 'pump'
  delay: number
  back: number
  hold: number
  fwd: number
  /** Metres. */
  stroke: number
  after: number
  total: number
}
export interface BoltCycle {
  kind: 'bolt'
  delay: number
  t: number
  after: number
  lift: number
  throw: number
  /** Fractions of `t`. */
  phases: readonly [number, number, number, number, number]
  total: number
}

/** A row of `WEAPONS`. The pistol has neither `build` nor what belongs to long guns. */
export interface WeaponRow {
  slot: number
  name: string
  build?: () => GunModel
  flash?: number
  shell?: string
  /** Shoulder that it hangs over; that hand takes it from the back. */
  mount?: Side
  laser?: boolean
  grip?: GripRow
  support?: HandHold & { shift: number }
  bolt?: HandHold
  eye?: { at: Triple; k: number; up: number }
  scope?: { back: number; fov: number }
  anim?: { draw: number; stow: number; grab: number; laser: number; other: number }
  shoot?: (engine: Engine) => ShotResult | VolleyResult | null
  cycle?: PumpCycle | BoltCycle
  recoilT: number
  size?: Calibre
}
export type Weapons = Record<string, WeaponRow>

/** The hand frames of one long gun, in its root's frame. */
export interface LongGunHands {
  grip: HandFrame
  support: HandFrame
  bolt: HandFrame | null
}

export interface DotReport {
  kind: HitKind
  point: number[]
}
export interface ShotResult {
  hit: HitReport | null
  /** A monster's id, a human's name. */
  owner: number | string | null
  dot: DotReport | null
}
export interface VolleyResult {
  hits: (HitReport | null)[]
  dirs: Vector3[]
  touched: number
  owners: (number | string)[]
  ms: number
  dot: DotReport | null
}

// ------------------------------------------------------------------------------------------- hit resolver

/** A character that can be shot: `m` for a monster, `h` for a human. */
export interface Shootable {
  c: Character
  shooter: ShootMode
  m?: MonsterRecord
  h?: CivilianRecord
}

export type HitKind = 'monstre' | 'cible' | 'morceau' | 'accessoire' | 'mur' | 'décor' | 'sol'
export type SurfaceKind = 'bois' | 'météore' | 'eau' | 'feuillage' | 'terre' | 'gazon' | 'métal' | 'pierre'

/** The nearest thing on a ray. Point and normal are in the world. */
export interface CastHit {
  distance: number
  point: Vector3
  normal: Vector3
  kind: HitKind
  owner: Shootable | null
  /** `décor` only. */
  surface?: SurfaceKind
  object?: Object3D
}

export interface TargetsOptions {
  /** Humans first. */
  list: () => Shootable[]
  /** Null while there is none. */
  wall: () => Mesh | null
  floorR: number
  frame: () => number
  holes: BulletHoles
  world: () => WorldRuntime | null
}

export interface Targets {
  holes: BulletHoles
  onImpact: ((hit: CastHit, strength: number) => void) | null
  /** What a shot does to a body follows: before it, one can still ask whether it lives. A volley counts once. */
  onBody: ((hit: CastHit, strength: number) => void) | null
  /** On the first `leaves` metres it passes through leaves. */
  cast(ray: Ray, far?: number, leaves?: number): CastHit | null
  /** What a barrel points at. Within `back` metres behind the muzzle too, for who stands so close. */
  along(muzzle: Vector3, direction: Vector3, back?: number): CastHit | null
  fire<T>(shooter: ShootMode, size: Calibre | null | undefined, action: () => T): T
  shoot(
    origin: Vector3,
    direction: Vector3,
    options?: { strength?: number; size?: Calibre | null; back?: number },
  ): { hit: HitReport | null; owner: Shootable | null; kind: HitKind | null; point: Vector3 | null }
  volley(
    origin: Vector3,
    directions: Vector3[],
    options?: { strength?: number; size?: Calibre | null; back?: number },
  ): { hits: (HitReport | null)[]; owners: Shootable[] }
}

// --------------------------------------------------------------------------------------------- the world

export interface WorldCast {
  distance: number
  point: Vector3
  normal: Vector3
  surface: SurfaceKind
  /** None for the ground. */
  object?: Object3D
}

/** A built map, as the rest of the engine reaches it. */
export interface WorldRuntime {
  W: MapWorld
  map: MapDocument
  /** Height of the surface that one walks on; `h` matters only where there are several floors. */
  ground(x: number, z: number, h?: number): number
  groundKind(x: number, z: number): 'gazon' | 'pierre' | 'terre'
  /** Ground id of the terrain; null without terrain. */
  groundName(x: number, z: number): string | null
  transparent(): Object3D[]
  spawn: { x: number; z: number; yaw: number }
  /** The current floor; null outdoors. Writing another floor's id forces it until Dada next collides. */
  floor: string | null
  /** Dada's position, which must stay the same object. */
  set follow(position: () => Vector3)
  /** Null outdoors: who needs a floor for colliders takes "*" then. */
  floorAt(height: number): string | null
  collide<P extends Vector3>(point: P, radius?: number, tag?: string | null): P
  vault(position: Vector3, velocity: Vector3, moves: VaultingMoves): string | null
  cast(ray: Ray, far?: number, past?: boolean): WorldCast | null
  /** Line of sight that every mesh blocks. */
  vue(a: Vector3, b: Vector3, margin?: number): boolean
  /** Line of sight through glass and foliage. */
  voit(a: Vector3, b: Vector3, margin?: number): boolean
  readonly chemins: NavGrid
  blockCamera(from: Vector3, to: Vector3): number | null
  placeLights(point: Vector3): void
  update(elapsed: number, step: number): void
  /** Where everything that moves stands; set by the game session. */
  movers?: () => Vector3[]
}

/** What a world asks of Dada's moves before he vaults. */
export type VaultingMoves = Pick<Moves, 'vaultTag' | 'vaultReach' | 'act' | 'crouch' | 'vault'>

export interface InstanceBucket {
  n: number
  im: InstancedMesh
  v: 'fixe' | 'près' | 'loin'
  parts: [LodTile | null, InstancedMesh][]
  mesh: InstancedMesh
}
export interface InstanceBuckets {
  actif: boolean
  seaux: InstanceBucket[]
  remplis: number
  /** Each pass draws only what it sees. */
  tries?: boolean
}
export interface FloorCulling {
  actif: boolean
  ouvertures: { box: Box3; ids: string[] }[]
  caches: number
}
export interface RoomCulling {
  actif: boolean
  pieces: RoomGraph
  objets: object[]
  stats: { vues: number; caches: number; ms: number; tout: boolean }
}
export interface ShadowCache {
  actif: boolean
  stats: { fixes: number; mobiles: number; refaites: number; copies: number; erreurs: number }
  geres: { light: Light; valide: boolean; pret: boolean }[]
  /** A list put here gets a line for each invalidation. */
  journal?: string[]
}

declare module '../world/types' {
  interface MapWorld {
    seaux?: InstanceBuckets | null
    couches?: ShadowCache | null
    etages?: FloorCulling | null
    vues?: RoomCulling | null
    /** Shadow-casting lamps that take turns, and the frames counted for it. */
    ombres?: (PointLight | SpotLight)[]
    ombresN?: number
  }
}

// ------------------------------------------------------------------------------------- Dada: moves and life

export type Gait = 'idle' | 'walk' | 'run'

export interface GestureOptions {
  from?: number
  to?: number
  at?: number
  onAt?: () => void
  yaw?: number
  /** Metres that the hips sink. */
  low?: number
  /** From the gesture's time to its clip's. */
  map?: (t: number) => number
}

/** A move under way; its other fields are the moves' own. */
export interface MoveAct {
  kind: 'jump' | 'vault' | 'dodge' | 'roll' | 'geste'
  name: string
  t: number
  /** Takes the arms off the weapon. */
  free?: boolean
}

/** What the moves need of Dada's life. */
export interface MoveLife {
  readonly dead: boolean
  /** Factor on his speed. */
  readonly slow: number
  readonly infest: Pick<Infestation, 'held'>
}

export interface Moves {
  crouch: boolean
  act: MoveAct | null
  /** Height above the ground. */
  y: number
  vy: number
  /** The arms' share of the weapon pose. */
  aimK: number
  camK: number
  ready: boolean
  readonly able: boolean
  readonly suspended: boolean
  readonly speed: number
  readonly vaultTag: string | null
  readonly vaultReach: number | null
  /** True when the moves took the key. */
  key(event: KeyboardEvent): boolean
  /** A key went up; without an event, all keys did. */
  letGo(event?: KeyboardEvent): void
  toggleCrouch(): boolean
  jump(): boolean
  vault(
    height: number,
    dx: number,
    dz: number,
    distance: number,
    tag: string,
    top?: number,
    gap?: number,
  ): boolean
  dodge(side: Side): boolean
  roll(): boolean
  gesture(clip: string, options?: GestureOptions): boolean
  cancel(): void
  /** True when the moves set the velocity. */
  drive(velocity: Vector3, wanted: Vector3, run: boolean, step: number): boolean
  update(step: number): void
  pose(gait: Gait, step: number, base: () => void): void
  arms(step: number): void
  camera(cameras: PerspectiveCamera[]): void
}

export interface LifeOptions {
  vp: Viewport
  horde: Horde
  dada: () => Character | null
  viewLocked?: () => boolean
  dropGun?: () => Object3D | null
  onDeath?: () => void
  ground?: (x: number, z: number) => number
}

/** A monster or a person: Dada flinches and falls away from its body. */
export interface Attacker {
  c: Character
}

export interface Life extends MoveLife {
  max: number
  hp: number
  dead: boolean
  invincible: boolean
  /** Seconds left without damage. */
  safe: number
  infest: Infestation
  /** Camera shake; others may raise it. */
  shakeK: number
  reactor: HitReactor | null
  readonly level: { key: 'fine' | 'caution' | 'danger' | 'dead'; fr: string }
  /** Taps that break a grab. */
  readonly need: number
  /** The dead man's hips on the ground; null while he lives. */
  at(): Vector3 | null
  setInvincible(on: boolean): void
  /** What is flashed on the screen. */
  attack(monster: MonsterRecord): string | null
  /** Health taken. */
  hurt(amount: number, source?: Attacker | null): number
  set(value: unknown): void
  heal(): void
  struggle(side?: Side | null): boolean
  grab(monster?: MonsterRecord, kind?: GripKind): Grip | null
  flinch(source?: Attacker | null): void
  die(source?: Attacker | null): void
  restart(): void
  update(step: number): void
  camera(camera: PerspectiveCamera, step: number): void
  pose(step: number): void
  hud(): void
  stats(): object
}

export interface FlashlightOptions {
  vp: Viewport
  state: EngineState
  weapons: Weapons
  life: Life
  moves: Moves
  sound?: SoundKit | null
  note?: (text: string) => void
  ground?: (x: number, z: number) => number
}

export interface Flashlight {
  on: boolean
  /** 0 on the chest to 1 in the hand. */
  s: number
  grip: 'pick' | 'fore'
  lit: boolean
  root: Group
  light: SpotLight
  cone: Mesh
  glow: Sprite
  readonly long: boolean
  readonly shouldered: boolean
  toggle(): boolean
  wantHand(): boolean
  /** True while a long gun must wait for the lamp. */
  blocks(draw: number): boolean
  arms(step: number): void
  update(step: number, camera: Camera): void
  setLit(on: boolean): void
  /** What stays out of the depth passes. */
  hide(firstPerson: boolean): Object3D[]
  stats(): object
}

// --------------------------------------------------------------------------------- what is left on the ground

export interface ImpactDebris {
  readonly fx: Object3D[]
  burst(point: Vector3, normal: Vector3, surface?: string, strength?: number): void
  update(step: number): void
  clear(): void
}

export interface Footprints {
  readonly fx: Object3D[]
  update(step: number, gait: Gait): void
  clear(): void
}

// ------------------------------------------------------------------------------------------------ the image

/** Lets Dada's head fade out of his own sight. */
export interface FirstPersonHead {
  readonly amount: number
  set(amount: number): void
  /** The point between his eyes, in the world. */
  eye(out?: Vector3): Vector3
}

export interface FocusRenderer {
  vp: Viewport
  /** Depth of field, 0 to 1. */
  amount: number
  dist: number
  aa: boolean
  /** Their transparent materials write no depth. */
  hideInDepth: Object3D[]
  /** First person: nothing near is blurred. */
  eyes: boolean
  composer: { passes: object[] }
  bokeh: { uniforms: Record<string, { value: unknown }> }
  resize(): void
  update(step: number, amount: number, point?: Vector3 | null): void
  render(): void
  lancer(): void
  prechauffer(): Promise<void>
}

// ------------------------------------------------------------------------------------------------ the state

export type WeaponMode = 'ready' | 'aim' | 'holster'
export type HeldKey = 'w' | 'a' | 's' | 'd' | 'shift'

/** What follows something else without a jerk (`spring.ts`). */
export interface Sprung {
  at: number
  speed: number
}

/** How Dada's legs stand to his body. */
export interface Heading {
  backward: boolean
  /** Turn of the hips. */
  hips: Sprung
  /** What is left of the way, for the feet to go aside. */
  feet: Sprung
  /** Engine time when it was last followed. */
  time: number
}

/** What stands between the camera and Dada is thinned by these. */
export interface OcclusionUniforms {
  /** The camera, and the cone's radius at the chest. */
  uOccA: { value: Vector4 }
  /** The chest, and the strength. */
  uOccB: { value: Vector4 }
  /** The wall behind Dada while the camera is in it: a normal towards him, and how far along it the room begins. */
  uOccC: { value: Vector4 }
  /** The same of the next wall, in a corner. */
  uOccD: { value: Vector4 }
  /** Both for the house itself, which stays where a thing is left out. */
  house: readonly [Vector4, Vector4]
  /**
   * Metres round the camera in which it goes, the strength, and half the width of the way to Dada on which it goes too: of
   * crowns, and of low plants.
   */
  crowns: Vector3
  plants: Vector3
  /** The same for people, who may stand where the camera is; on the way to Dada they stay. */
  bodies: Vector3
}

/**
 * `high`: metres above the ground or the floor, when it doesn't stand there. `size`: metres across, if it matters. `cast`:
 * who has a part in what happens there, and is seen even before it.
 */
export interface ShownThing extends PositionXZ {
  high?: number
  size?: number
  cast?: readonly Character[]
}

/** The one record that every part of the engine reads and writes. */
export interface EngineState {
  dada: Character | null
  target: Character | null
  /** Its `yaw` is Dada's. */
  rig: AimRig | null
  pistol: Pistol | null
  /** Of the target from the centre. */
  dist: number
  wall: boolean
  /** Of the target's sheet. */
  seed: number
  time: number
  /** Seconds on the clock by which he stands: it goes on while somebody talks. */
  breath: number
  frame: number
  /** −1 to 1, y up; null until the pointer first moves. */
  mouse: Vector2 | null
  /** Replaces the mouse's aim point. */
  forced: Vector3 | null
  /** A camera that scripts set. */
  view: { pos: Vector3; look: Vector3 } | null
  /** A text is read. */
  reads?: boolean
  /** Who talks with him; the camera shows both. */
  talk?: Character | null
  /** What a text speaks of: the view turns there. */
  shown?: ShownThing | null
  /** Radians by which hands have turned the view so far. */
  turned?: number
  /** From a text on, until his body has come after it, the view leads. Else it follows him, or a captured mouse. */
  viewLeads?: boolean
  aim: Vector3
  /** How far his gun is lowered for a talk, 0 to 1. */
  lowered: number
  /** Muzzle and barrel of the gun in hand; `back`: metres from there to his shoulder. */
  bore: { origin: Vector3; dir: Vector3; back: number }
  dot: CastHit | null
  camYaw: number
  pitch: number
  lastShot: number
  /** Since the last shot; infinite before it. */
  kickT: number
  shots: number
  /** `look`: time of the last look by hand. */
  explore: { k: number; yaw: number; pitch: number; look?: number }
  keys: Set<HeldKey>
  vel: Vector3
  gaitT: number
  mode: WeaponMode
  /** 0 aiming to 1 ready. */
  modeK: number
  holster: Group | null
  /** 0 stowed to 1 raised. */
  draw: number
  two: number
  /** The last shot was fired with one hand. */
  kickOne: boolean
  retro: boolean
  shoulder: -1 | 0 | 1
  side: number
  fp: FirstPersonHead | null
  fpK: number
  /** He is left out of the picture: the camera would look into him. */
  unseen: boolean
  scope: number
  weapon: string
  want: string
  guns: Record<string, Gun>
  sling: Sling | null
  mounts: Record<string, SlingMount>
  hands: Record<string, LongGunHands>
  /** Shouldering of a long gun. */
  sh: number
  /** Since the cycle's start; infinite when none runs. */
  pumpT: number
  pumpStep: number
  pumpK: number
  bolt: { reach: number; lift: number; throw: number }
  kickGun: string
  blastMs: number
  note: ReturnType<typeof setTimeout> | null
  targetOn: boolean
  focus: ShootMode | null
  attacks: number
  hitT: ReturnType<typeof setTimeout> | null
  /** Half the edge of the key light's shadow box. */
  lightHalf: number
  monKey: string
  civKey: string

  // written while running
  lightAt?: Vector3
  gait?: Gait
  heading?: Heading
  bobK?: number
  /** Zoom of the ready camera; 1 when absent. */
  camZoom?: number
  mouseOff?: boolean
  lockAsked?: boolean
  /** The browser has given the mouse to the game. */
  captured?: boolean
  /** A click that came too soon goes off once the gun is ready. */
  pulled?: boolean
  torch?: Flashlight
  people?: People
  bystanders?: Bystanders
  impacts?: ImpactDebris
  footprints?: Footprints
  worldFx?: Object3D[]
  /** What is left out of the picture before him. */
  thinning?: OcclusionUniforms
  /** Analog input of the controllers; replaces the keys. */
  manche?: { f: number; l: number } | null
}

// ------------------------------------------------------------------------------------------------ the whole

/** The player's hands on keyboard and mouse, and Dada's feet (`controls.ts`). */
export interface Controls {
  setMode(mode: WeaponMode): void
  selectSlot(slot: number): void
  setMouseFree(free: boolean): void
  /** The movement step. With `rests` he comes to a stand, whatever is pressed. */
  moveDada(step: number, rests?: boolean): Gait
  /** Turns Dada's body while no raised weapon turns it. */
  turnDada(step: number, turnRate: number | null): void
  walkPose(gait: Gait, step: number): void
  /** A point of its own, not the state's `aim`. */
  aimPoint(): Vector3
  /** Factor of this frame, −1 to 1 and a little beyond; null where the gun's aim turns the body. */
  turnRate(): number | null
  castAim(ray: Ray, far?: number): CastHit | null
  /** At the end of a frame: lets a click go that waited for the gun. */
  letPulledGo(): void
}

/** `cameras.ts` */
export interface Bystanders {
  update(step: number): void
  /** Whether he stands before the lens, and is left out of the picture. */
  hides(c: Character): boolean
}

export interface Cameras {
  /** Copy of the viewport's camera through which the mouse aims. */
  aimCamera: PerspectiveCamera
  updateCamera(step: number): void
  /** Once the camera has its place: the walls that it is in. */
  leaveOutWalls(): void
  chooseShoulder(): void
}

/** Draw, hold, fire and cycle the guns (`weapons.ts`). */
export interface WeaponHandling {
  pullTrigger(): ShotResult | VolleyResult | null
  handleWeapon(step: number, kick: number, turnRate: number | null): void
  stepCycle(step: number): void
  /** Ends a running cycle; its shell leaves now if it hasn't yet. */
  resetCycle(): void
  poseGunCycles(): void
  recoilKick(): number
  gunInHand(): boolean
  placeGun(key: string, inHand: boolean, blend?: number, hand?: Side): void
  fitHolster(dada: Character, pistol: Pistol): Group
  longGunHands(key: string): LongGunHands
}

/** Status line, notes, attack flash, retro look (`panels.ts`). */
export interface Panels {
  showNote(text: string): void
  addNote(text: string): void
  flashAttack(text?: string | null): void
  refreshStatus(): void
  setRetro(on: boolean): void
}

/** The target range, and the lights that follow the action (`range.ts`). */
export interface TargetRange {
  newTarget(seed?: number): Character
  placeTarget(): void
  setDistance(metres: number): void
  showTarget(on: boolean): void
  setWall(on: boolean): void
  fitLights(): void
  /** Each frame: fits the lights again when somebody left them. */
  refitLights(): void
  spawnMonster(seed?: number): MonsterRecord | null
  clearMonsters(): void
  setImmortal(on: boolean): void
  spawnHuman(seed?: number): CivilianRecord | null
  clearHumans(): void
  setContamination(on: boolean): void
  refreshMonsterList(forced?: boolean): void
  refreshHumanList(forced?: boolean): void
}

/**
 * Every part of the engine, put together in `main.ts`. Parts take it whole and read a member when they need
 * it: while one is being made, those after it are still missing.
 */
export interface Engine {
  vp: Viewport
  state: EngineState
  /** The target's damage model. */
  shooter: ShootMode
  world: WorldRuntime | null
  horde: Horde
  civ: Civilians
  targets: Targets
  holes: BulletHoles
  shells: ShellCasings
  laser: LaserSight
  sound: SoundKit
  life: Life
  moves: Moves
  controls: Controls
  cameras: Cameras
  arms: WeaponHandling
  weapons: Weapons
  panels: Panels
  range: TargetRange
  focus: FocusRenderer
  /** The world's; 0 on the range. */
  ground(x: number, z: number, h?: number): number
}

// ------------------------------------------------------------------------------------------------- __player

export interface ShoulderCamera {
  pos: Vector3
  look: Vector3
  sway: Vector3
  fov: number
}

export interface PlayerApi {
  readonly dada: Character | null
  readonly world: WorldRuntime | null
  note(text: string): void
  readonly target: Character | null
  readonly monsters: MonsterRecord[]
  horde: Horde
  targets: Targets
  spawnMonster(seed?: number): MonsterRecord | null
  readonly humans: CivilianRecord[]
  civ: Civilians
  spawnHuman(seed?: number): CivilianRecord | null
  clearHumans(): void
  setContamination(on: boolean): void
  get health(): number
  set health(value: unknown)
  grab(monster?: MonsterRecord, kind?: GripKind): Grip | null
  hurt(amount: number): number
  life: Life
  clearMonsters(): void
  setImmortal(on: boolean): void
  showTarget(on: boolean): void
  shooter: ShootMode
  state: EngineState
  vp: Viewport
  CAM: ShoulderCamera
  focus: FocusRenderer
  sound: SoundKit
  setMode(mode: WeaponMode): void
  setRetro(on: boolean): void
  LONG: typeof import('../armes/aim').LONG
  SLING: typeof SLING
  GRAB: typeof GRAB
  REACH: readonly [Vector3, Vector3]
  moves: Moves
  warmUp(compile?: () => Promise<unknown>): Promise<void>
  readonly torch: Flashlight | undefined
  aimAt(x: number, y: number, z: number): void
  fire(): ShotResult | VolleyResult | null
  weapon(slot: number): void
  arms(): { weapon: string; want: string; draw: number; sh: number; pump: number; mode: WeaponMode }
  dot(): DotReport | null
  /** Without a position, the camera follows Dada again. */
  view(pos?: ArrayLike<number> | null, look?: ArrayLike<number>): void
  /** One frame while a text is open: nothing moves but the camera. */
  talkFrame(step: number): void
  spawn(seed?: number): Character
  distance(metres: number): void
  tune(options?: {
    grip?: Partial<GripRow>
    support?: { pos?: Triple; rot?: Triple }
    curl?: Partial<Record<Side, number>>
  }): { GRIP: GripRow; SUPPORT: { pos: Triple; rot: Triple }; curl: Record<Side, number> }
  tuneLong(
    key?: string,
    options?: { grip?: Partial<GripRow>; support?: Partial<HandHold & { shift: number }> },
  ): Pick<WeaponRow, 'grip' | 'support'>
  addLongGun(key: string, row: WeaponRow): Promise<LongGun>
  WEAPONS: Weapons
}

declare global {
  /** The engine, for the session, the shell, the controllers and the creatures. */
  var __player: PlayerApi | undefined
  /** Set by the loading screen: the engine waits for it before its warm-up. */
  var __attenteRendu: (() => unknown) | undefined
  /** Waited for before the map's building blocks the page. */
  var __attenteBatir: (() => unknown) | undefined
  /** Set by the loading screen when it runs the warm-up itself. */
  var __chauffeAuJeu: boolean | undefined
}
