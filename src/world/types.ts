// The records that the world exchanges: the map document as it is stored, and the place built from it.
// Everybody codes against these. Only types live here.
import type {
  Box3,
  BufferGeometry,
  Color,
  ColorRepresentation,
  Group,
  InstancedMesh,
  Material,
  Matrix4,
  Mesh,
  Object3D,
  PointLight,
  Raycaster,
  Vector3,
} from 'three'

/** Map coordinates in metres: the map's x and y are the world's x and z. */
export type Point2 = [number, number]
/** [minX, minY, maxX, maxY] */
export type Bounds = [number, number, number, number]

// ---------------------------------------------------------------------------------------- map document

export type MapKind = 'exterieur' | 'interieur'

export interface MapDocument {
  format: string
  version: number
  id: string
  kind: string
  name: string
  description: string
  items: MapItem[]
  /** Width (x) and depth (y) in metres. */
  size: [number, number]

  // exteriors
  waterLevel?: number
  fog?: string
  meteo?: string
  /** Percent, as is `vent`. */
  meteoForce?: number
  vent?: number
  /** Degrees the wind comes from: 0 north, 90 east. */
  ventDir?: number
  /** An interior has it where its windows show more than the night. */
  lumiere?: string
  terrain?: Terrain
  grounds?: string[]

  // interiors
  building?: string | null
  parent?: string | null
  cell?: number
  floors?: MapFloor[]

  /** Present when an event of the story was applied to its base map. */
  evenement?: { base: string; nom: string; ordre: number }
}

export interface Terrain {
  /** Metres between two vertices. */
  step: number
  cols: number
  rows: number
  /** cols × rows heights, row by row. */
  height: number[]
  /** (cols − 1) × (rows − 1) indices into the map's `grounds`. */
  ground: number[]
}

export interface MapFloor {
  id: string
  name: string
  elevation: number
  /** Clear height; 2.8 when missing. */
  height?: number
}

/**
 * One element of a map. Points and rectangles have `x`, `y` (a rectangle's centre), areas and lines `pts`:
 * the rest depends on the type, and a file may leave any of it out.
 */
export interface MapItem {
  id: string
  type: string
  name?: string
  description?: string
  kind?: string
  x: number
  y: number
  w?: number
  d?: number
  /** Degrees; a turn of −rot about the world's vertical. */
  rot?: number
  pts?: Point2[]
  floor?: string | null

  scale?: number
  variant?: number
  density?: number
  level?: number
  width?: number
  height?: number
  floors?: number
  roof?: string
  condition?: string
  interior?: string | null
  etat?: string
  floorMat?: string
  light?: string
  thickness?: number
  sens?: string
  key?: string
  dir?: string
  toFloor?: string | null
  color?: string
  power?: number

  qty?: number
  contenant?: string
  count?: number
  behavior?: string
  radius?: number
  role?: string
  tenue?: string
  pose?: string
  perso?: string
  arme?: string

  // the story, read by the game session
  to?: string | null
  fin?: number | null
  si?: string
  apres?: string
  requis?: string
  texte?: string
  /**
   * What its text speaks of, page by page, as "x,y" or "x,y,height": the view turns there. A door may be said to stand
   * "fermée" or "ouverte"; a page may also name who speaks.
   */
  montre?: string
  redit?: string
  avec?: string
  salut?: string
  suit?: string
  emmene?: string
  compte?: string
  combat?: string
  soin?: string
  donne?: string
  fuite?: string
  chapitre?: string
  coriace?: number | null
  acheve?: string
  duree?: number | null
  ouverte?: string

  // written by other tools
  /** Keeps a prop's own lamps and headlights off. */
  eteint?: boolean
  /** Tyre ruts behind a vehicle: their length in metres, or true for the usual one. */
  traces?: number | boolean
  intro?: unknown
  variante?: unknown
  texteVariante?: string
  decor?: string
}

/** What a piece of the world is credited to; pieces of no item have a null id. */
export type ItemOwner = Partial<Omit<MapItem, 'id'>> & { id: string | null }

/** What a model look-up needs to know of an item. */
export type ModelQuery = Partial<MapItem> & { type: string }

/** A rectangle item, or anything that stands like one. */
export interface RotatedRect {
  x: number
  y: number
  w?: number
  d?: number
  rot?: number
}

export type Geometry2 = 'poly' | 'line' | 'rect' | 'point'

export interface FieldDescriptor {
  key: string
  label: string
  type: 'text' | 'textarea' | 'select' | 'number' | 'color' | 'floor' | 'interior'
  options?: readonly string[]
  step?: number
  min?: number
}

export interface ItemTypeInfo {
  label: string
  geom: Geometry2
  maps: readonly MapKind[]
  fill?: string
  stroke?: string
  dash?: readonly [number, number]
  icon?: string
  /** Pick radius in the 2D editor, metres. */
  r?: number
  fields: readonly FieldDescriptor[]
  def: Readonly<Partial<MapItem>>
}

// ---------------------------------------------------------------------------------------------- models

/**
 * What a code-built model says about itself, in its group's `userData.info`. Lengths in model metres; a
 * prop's are scaled with the item.
 */
export interface ModelInfo {
  /** About its radius. What has one, or a `box`, is solid: one bumps into its shape. */
  r?: number
  /** Sits in a rim of churned earth. */
  rim?: boolean
  /** [width, depth] of the footprint. */
  box?: [number, number]
  /** Walls [x1, z1, x2, z2]; they stop the camera too, unless `low`. */
  segs?: [number, number, number, number][]
  low?: boolean
  /** Axles along z, and the distance between left and right wheels. */
  wheels?: { front: number; rear: number; track: number }
  light?: ModelLight
  spots?: ModelSpot[]
  lamps?: ModelLamp[]
  scatter?: ScatterSpec
  glow?: { y: number; size: number }
  notches?: { p: Triple; n: Triple; r: number }[]
  burnt?: boolean
  fire?: { y: number; r?: number; h?: number; [more: string]: unknown }
  /** Nodes [x, y, z, radius] of a trunk on the ground. */
  fut?: [number, number, number, number][]
  /** Root plate [x1, z1, x2, z2, radius]. */
  motte?: [number, number, number, number, number]

  // furniture
  /** Stands on the furniture under it. */
  stack?: boolean
  /** Height of the usable top. */
  top?: number
  flat?: boolean
  wall?: boolean
  hang?: HangInfo
  mirror?: MirrorInfo
  chaine?: ChainInfo
  seat?: unknown
}

export type Triple = [number, number, number]

/** The height and the number of the next link above a hanging model's own chain. */
export interface ChainInfo {
  y: number
  k: number
}

/** A wall-hung model's lowest and highest point above its base, and its half width. */
export interface HangInfo {
  bottom: number
  top: number
  half?: number
}

/** The glass of a model: its centre, its size, where it looks (−z when not given) and the rise of its arched top. */
export interface MirrorInfo {
  pos: Triple
  size: [number, number]
  normal?: Triple
  arch?: number
}

export interface ModelLight {
  y: number
  z?: number
  color: string
  power: number
  kind?: string
  prio?: number
  shadow?: boolean
}

export interface ModelSpot {
  p: Triple
  dir: Triple
  color: string
  power: number
  angle: number
  penumbra: number
  distance: number
  shadow?: boolean
  heads?: Triple[]
}

/** A floodlight's lamp: it casts no shadow. */
export type ModelLamp = Omit<ModelSpot, 'shadow'>

export interface ScatterSpec {
  /** Catalogue key. */
  key: string
  n: number
  r0: number
  r1: number
  size?: [number, number]
}

export interface CatalogEntry {
  key: string
  scale: number
  offset: Triple
  rotY: number
  /** Section length of a fence. */
  length?: number
  floors?: number
  file?: string | null
  source?: string
  [field: string]: unknown
}

/** The model to draw for an item; its origin is the centre of its footprint at its lowest point. */
export interface CatalogModel {
  root: Object3D
  size: Vector3
  entry: CatalogEntry
  /** Made in code, with the finished look. */
  final?: boolean
}

export interface ModelCatalogue {
  models: Record<string, Partial<CatalogEntry>>
  format?: string
  version?: number
  description?: string
}

export interface BuiltModel {
  group: Object3D
  info: ModelInfo
  size: Vector3
}

export interface ModelOptions {
  /** Whole number; each builder takes it modulo its own number of variants. */
  variant?: number
  /** The far, cheaper model of a tree. */
  lod?: boolean
}

export type ModelBuilder = (options: ModelOptions) => Object3D | { group: Object3D; info?: ModelInfo }
/** Catalogue key (`prop/jeep`, `tree/pin:tombé`) → builder. */
export type FinalModels = Record<string, ModelBuilder>

// --------------------------------------------------------------------------------------- built world

export interface PlacedInstance {
  m: Matrix4
  /** Null for pieces that belong to no item. */
  id: string | null
  tint: Tint
  /** Drops the instance before the world is finished. */
  off?: boolean
}

/** A brightness, or one factor a channel. */
export type Tint = number | Triple

export interface LabelOptions {
  /** Metres beyond which it is hidden; 60 when not given. */
  max?: number
  cls?: string
  sub?: string
  floor?: string | null
}

/** A label on the screen. Its texts come from map files: show them as text, never as markup. */
export interface WorldLabel extends LabelOptions {
  text: string
  x: number
  y: number
  z: number
  max: number
}

export interface LightRequest {
  x: number
  y: number
  z: number
  color: ColorRepresentation
  power: number
  kind?: string
  /** 1 when not given; rooms 2, light items 3. */
  prio?: number
  floor?: string | null
  room?: boolean
  shadow?: boolean
}

export interface WorldPoly {
  o: MapItem
  pts: Point2[]
  bb: Bounds
  floor?: string
}

export interface WorldHit {
  point: Vector3
  normal: Vector3
  id: string | null
  object: Object3D
  distance: number
  terrain?: boolean
}

/** A low obstacle that Dada can vault. */
export interface JumpEdge {
  ax: number
  az: number
  bx: number
  bz: number
  /** Half thickness. */
  r: number
  /** Height of its top above the ground. */
  top: number
  /** Tag of its colliders. */
  tag: string
}

export interface FallenTrunk {
  id: string
  pts: { x: number; y: number; z: number; r: number }[]
  obs: ColliderSegment[]
  tag: string | null
}

export interface FenceSection {
  o: MapItem
  kind: string
  k: number
  p: Vector3
  q: Vector3
  h: number
  rec: PlacedInstance
  size: Vector3
}

/** The near and far trees of one 40 m tile. */
export interface LodTile {
  x: number
  z: number
  near: InstancedMesh[]
  far: InstancedMesh[]
  /** True while the near meshes show. */
  on: boolean
}

export interface WorldSpawn {
  x: number
  y: number
  z: number
  yaw: number
  floor: string | null
}

/** The roads and tracks that are drawn above the terrain. */
export interface RoadSurfaces {
  /** `hard` ones take no footprints. */
  lay(samples: readonly Vector3[], width: number, lift: number, hard: boolean): void
  /** Metres above the terrain; 0 beside them. */
  liftAt(x: number, z: number): number
  hardAt(x: number, z: number): boolean
}

/** A raised floor that one can walk on. */
export interface Deck {
  /** Height of the surface, or null beside it. */
  at(x: number, z: number): number | null
  /** Surface for the footsteps; `bois` when not given. */
  sol?: string
  /** Where nothing may grow; `at` decides when not given. */
  clear?(x: number, z: number): boolean | null
  /** Ground mist lies over it too. */
  brume?: boolean
}

/** Keeps the rain off what lies under it. */
export interface Roof {
  /** A circle round it. */
  x: number
  z: number
  r: number
  /** Its height, or null beside it. */
  at(x: number, z: number): number | null
}

/** The marker of something to pick up. */
export interface ItemMark {
  g: Group
  o: MapItem
  y: number
  label: WorldLabel | null
}

/** A door to another map or room. */
export interface WorldDoor {
  item: MapItem | null
  /** Set when the door leads into this building from outside. */
  building: MapItem | null
  to: string | null
  x: number
  z: number
  /** Middle of the leaf, when `x` and `z` are where one stands who comes out. */
  leaf?: Point2
  out: Point2
  name: string
  floor?: string | null
}

export interface HingedLeaf {
  pivot: Object3D
  /** Yaw of the pivot when shut. */
  th0: number
  /** −1 when hinged at the start of the opening, 1 at its end. */
  sd: number
}

/** An opening in a house's wall that leads from room to room, with a door or without. */
export interface Doorway {
  floor: string
  y: number
  x: number
  z: number
  /** Across the wall, and along it. */
  n: Point2
  u: Point2
  w: number
  /** The wall's. */
  thickness: number
}

/** A door in an interior wall that can be swung open. */
export interface HingedDoor extends Doorway {
  o: MapItem
  leaves: HingedLeaf[]
}

export interface WorldGate {
  o: MapItem
  leaves: HingedLeaf[]
  obs: ColliderSegment
}

/** A door that opens only from the side that `dedans` points to. */
export interface SwingDoor {
  id: string
  name: string
  pivot: Object3D
  th0: number
  x: number
  z: number
  n: Point2
  dedans: Point2
  obs: ColliderSegment
}

/** A body that pushes cloth and rags aside. */
export interface PushingBody {
  x: number
  z: number
  vx?: number
  vz?: number
}

// ------------------------------------------------------------------------------------------- interiors

export interface InteriorFloor {
  id: string
  name: string
  elevation: number
  height: number
  group: Group
  /** Everything but the walls. */
  batch: BatchBuilder
  /** The walls with what stands in them. */
  wallBatch: BatchBuilder
  /** The flushed walls, once the world is finished. */
  walls?: Group
  /** The hinged leaves, scaled with the walls. The doors themselves are the world's `battants`. */
  battants?: Group
}

export interface StairsRecord {
  o: MapItem
  id: string
  x: number
  y: number
  w: number
  d: number
  rot: number
  /** Elevation at its foot (local +z) and at its other end (local −z). */
  e0: number
  e1: number
  from: string
  to: string | null
  corners: Point2[]
  /** The floor whose slab gets a hole. */
  holeFloor: string | null
  /** Steps. */
  n: number
}

/** A door or window in segment `k` of a wall, from `a` to `b` metres along it. */
export interface WallOpening {
  k: number
  a: number
  b: number
  item: MapItem
  door: boolean
  top: number
  sill?: number
}

export interface FurnitureTop {
  o: MapItem
  floor: string
  w: number
  d: number
  top: number
}

/** Where somebody is in a house; each walker keeps its own across calls of `ground`. */
export interface WalkerState {
  floor: string | null
  on?: StairsRecord | null
  /** Progress along the stairs. */
  t?: number
}

export interface RoomCell {
  i: number
  id: string
  nom: string
  floor: string
  pts: Point2[]
  bb: Bounds
  y0: number
  y1: number
}

export interface RoomPortal {
  a: number
  b: number
  /** Eight corners. */
  pts: Vector3[]
  box: Box3
  /** Null when nothing can close it. */
  ouvert: (() => boolean) | null
  sorte: 'porte' | 'fenêtre' | 'jour' | 'passage' | 'escalier' | 'recouvrement'
}

export interface RoomCells {
  cells: RoomCell[]
  dePoint(x: number, y: number, z: number, margin?: number): number[]
  deBoite(box: Box3, margin?: number): number[]
}

export interface RoomGraph extends RoomCells {
  portails: RoomPortal[]
  /** Windows, doors and gaps that lead out of the rooms: their `b` is −1. */
  dehors: RoomPortal[]
  escaliers: { box: Box3; cells: number[] }[]
}

// --------------------------------------------------------------------------------- batches, colliders

export interface BatchOptions {
  matrix?: Matrix4
  jitter?: number
  /** Keeps the geometry's own texture coordinates, or turns the tile by a quarter. */
  uv?: 'keep' | 'turned'
}

/** [first triangle, end triangle, item id] */
export type FaceRange = [number, number, string]

export interface BatchBuffer {
  readonly positions: Float32Array
  readonly colors: Float32Array
  readonly uvs: Float32Array
  readonly ranges: FaceRange[]
}

/** Gathers simple shapes and makes one mesh for each material kind. Boxes and cylinders stand on their y. */
export interface BatchBuilder {
  readonly buf: Map<string, BatchBuffer>
  readonly stack: Matrix4[]
  readonly top: Matrix4
  /** The item that what is drawn now belongs to. */
  id: string | null
  jitter: number
  frame(
    x: number,
    y: number,
    z: number,
    ry: number,
    body: () => void,
    scale?: number,
    rot?: [number, number] | null,
  ): void
  geo(geometry: BufferGeometry, color?: ColorRepresentation, kind?: string, opts?: BatchOptions): this
  box(
    w: number,
    h: number,
    d: number,
    x: number,
    y: number,
    z: number,
    color?: ColorRepresentation,
    kind?: string,
    ry?: number,
    opts?: BatchOptions,
  ): this
  cyl(
    radiusTop: number,
    radiusBottom: number,
    h: number,
    segments: number | undefined,
    x: number,
    y: number,
    z: number,
    color?: ColorRepresentation,
    kind?: string,
    opts?: BatchOptions,
  ): this
  put(
    geometry: BufferGeometry,
    color: ColorRepresentation,
    kind: string,
    x?: number,
    y?: number,
    z?: number,
    rx?: number,
    ry?: number,
    rz?: number,
    sx?: number,
    sy?: number,
    sz?: number,
    opts?: BatchOptions,
  ): this
  beam(a: Vector3, b: Vector3, w: number, h: number, color: ColorRepresentation, kind?: string): this
  flush(name?: string, extra?: Record<string, unknown>): Group
}

/** A capsule on the ground plane; its owner may switch it `off`. */
export interface ColliderSegment {
  s: true
  ax: number
  az: number
  bx: number
  bz: number
  half: number
  floor: string
  tag: string | null
  cam: boolean
  off?: boolean
}

export interface ColliderCircle {
  s: false
  x: number
  z: number
  r: number
  floor: string
  off?: boolean
}

/** The inside of a solid rectangle; `c` and `s` are the cosine and sine of its angle. */
export interface ColliderBox {
  b: true
  x: number
  z: number
  c: number
  s: number
  hw: number
  hd: number
  floor: string
  off?: boolean
}

/** What a thing takes up, without dents: nobody's middle stays inside. It lies within `r` of (x, z). */
export interface ColliderOutline {
  pts: readonly Point2[]
  half: number
  x: number
  z: number
  r: number
  floor: string
  off?: boolean
}

export type Collider = ColliderSegment | ColliderCircle | ColliderBox | ColliderOutline

export interface CollisionGrid {
  /** 4 m cells by "i,j"; a collider stands in every cell that its bounding box touches. */
  readonly grid: Map<string, Collider[]>
  /** Records put in so far. */
  readonly count: number
  seg(
    ax: number,
    az: number,
    bx: number,
    bz: number,
    half?: number,
    floor?: string,
    tag?: string | null,
    cam?: boolean,
  ): ColliderSegment
  rect(
    x: number,
    z: number,
    w: number,
    d: number,
    angle: number,
    floor?: string,
    half?: number,
    cam?: boolean,
    solid?: boolean,
  ): void
  circle(x: number, z: number, r: number, floor?: string): void
  outline(pts: readonly Point2[], half?: number, floor?: string): void
  fits(x: number, z: number, r: number, floor?: string, ignored?: string | null): boolean
  free(p: { x: number; z: number }, r: number, floor?: string, ignored?: string | null, far?: number): boolean
  resolve<P extends { x: number; z: number }>(p: P, r: number, floor?: string, ignored?: string | null): P
  cast(ax: number, az: number, bx: number, bz: number, floor?: string): number
}

// ----------------------------------------------------------------------------------------------- world

/** Per-frame callback: seconds since the start, and the step. */
export type FrameCallback = (elapsed: number, step: number) => void

/**
 * The built form of a map document.
 *
 * Members of higher floors (`puddles`, `reflets`, `sas`, `people` …) are declared by the room that writes
 * them: `declare module '../world/types' { interface MapWorld { puddles?: PuddleApi } }`.
 */
export interface MapWorld {
  map: MapDocument
  kind: string
  group: Group
  items: Map<string, MapItem>
  /** What ray picking tests. */
  pick: Object3D[]
  /** The volumes of triggers, tested only by `softHit`. */
  soft: Object3D[]
  labels: WorldLabel[]
  /** The owner calls each once a frame, in order. */
  anims: FrameCallback[]
  lightReqs: LightRequest[]
  lights: PointLight[]
  obstacles: CollisionGrid
  doors: WorldDoor[]
  polys: WorldPoly[]
  placed: Map<Object3D, Map<Object3D, PlacedInstance[]>>
  stairs: StairsRecord[]
  /** Empty outdoors. */
  floors: InteriorFloor[]
  /** Doors and windows that a wall or building has built already. */
  claimed: Set<string>
  spawn: WorldSpawn | null

  label(text: string, x: number, y: number, z: number, options?: LabelOptions): WorldLabel | null
  add<T extends Object3D>(object: T, item: ItemOwner, pickable?: boolean): T
  placeModel(item: ItemOwner, model: Object3D, matrix: Matrix4, tint?: Tint): PlacedInstance
  marker(item: MapItem, fallback: Object3D, scale?: number): Group
  light(request: LightRequest): void
  polyAt(x: number, z: number, floor?: string | null): MapItem | null
  raycast(raycaster: Raycaster, floor?: string | null): WorldHit | null
  softHit(raycaster: Raycaster, maxDistance?: number): string | null

  // set by both builders
  size: [number, number]
  batchOf(item: Partial<MapItem>): BatchBuilder
  parentOf(item: Partial<MapItem>): Object3D
  /** Height that an item stands on. */
  baseY(item: MapItem, x?: number, z?: number): number
  /** Height under a walker; indoors it follows stairs and keeps the walker's floor in `state`. */
  ground(x: number, z: number, state?: WalkerState): number

  // outdoors only: a world with `floors` lacks them
  heightAt(x: number, z: number): number
  /** The terrain with earth rims, roads and decks. */
  walkAt(x: number, z: number): number
  normalAt(x: number, z: number): Vector3
  rayGround(origin: Vector3, direction: Vector3, max?: number): WorldHit | null
  batch: BatchBuilder
  waterLevel: number
  terrain: Mesh
  minH: number
  blockers: { buildings: MapItem[]; paths: { o: MapItem; bb: Bounds }[]; waters: WorldPoly[] }

  // indoors only
  /** Built for the game, with room cells. */
  parPieces: boolean
  floorOf(item: Partial<MapItem>): InteriorFloor
  /** By wall id. */
  openings: Map<string, WallOpening[]>
  furn: FurnitureTop[]
  furnTop(item: MapItem): number | null
  battants?: HingedDoor[]
  seuils?: Doorway[]
  wallsLow?: boolean

  // attached while items are built
  jumps?: JumpEdge[]
  futs?: FallenTrunk[]
  sections?: FenceSection[]
  decks?: Deck[]
  roofs?: Roof[]
  roads?: RoadSurfaces
  itemMarks?: ItemMark[]
  gates?: WorldGate[]
  portesSens?: SwingDoor[]
  pushers?: (() => PushingBody[])[]

  // attached when the world is finished
  lodTiles?: LodTile[]
  reserveLumieres?: PointLight[]
  emprunterLumiere?(color: ColorRepresentation, range: number, decay: number): PointLight
  /** Set once the meteorite is dead: its tentacles lie still, and this is the share of its glow that shows. */
  lueurMeteorite?: number
  /** Kept at the camera. */
  sky?: Object3D
  /** The camera's position, kept by the owner. */
  camPos?: Vector3
  /** While the camera is in a wall: where one looks from there into the room. */
  lookout?: Vector3
  /** Ground kinds of the terrain skin's four slots. */
  terrainSlots?: string[]
  /** Counts for inspection; the passes add theirs. */
  stats: Record<string, unknown>
  _rims?: SoilRim[]
  _red?: (x: number, z: number) => number
  _reliefGPU?: unknown
  lotsPlaces?: number
  lotsBascule?(on: boolean): void
  lotsEssai?: unknown
}

/** [x, z, radius, footprint profile, top height] */
export type SoilRim = [number, number, number, number[] | null, number | null]

// ------------------------------------------------------------------------------ handlers, hooks, services

export type ItemHandler = (world: MapWorld, item: MapItem) => void
/** Item type → handler. Asked with `Object.hasOwn`: types come from map files. */
export type HandlerTable = Readonly<Record<string, ItemHandler>>

/** A door on a building's wall, in the building's frame, with the wall's outward normal. */
export interface BuildingDoorSpot {
  item?: MapItem
  lx: number
  lz: number
  nx: number
  nz: number
  width: number
}

export interface BuildingCondition {
  /** Colour factor. */
  k: number
  /** Chance that a window is lit, and that it is boarded. */
  lit: number
  boarded: number
  ruin?: boolean
  burnt?: boolean
}

export interface BuildingHookOptions {
  w: number
  d: number
  floors: number
  /** Height of the walls. */
  H: number
  doors: BuildingDoorSpot[]
  cond: BuildingCondition
  r: () => number
  wallC: Color
  roofC: Color
}

export interface BuildingHook {
  /** Answers the height of its top above the frame; false for a kind that it doesn't draw. */
  (batch: BatchBuilder, world: MapWorld, item: MapItem, options: BuildingHookOptions): number | false
  kinds?: readonly string[]
  handles(item: MapItem): boolean
}

type WorldPass = (world: MapWorld) => void
type ItemPass = (world: MapWorld, item: MapItem) => void
type ModelPass = (world: MapWorld, item: MapItem, info: ModelInfo, placement: Matrix4, scale: number) => void
type PlacedPass = (world: MapWorld, item: MapItem, info: ModelInfo, placement: Matrix4) => void
type RoomPass = (world: MapWorld, room: MapItem, floor: InteriorFloor) => void

/** What the families add to a world while it is built. Each is called only when it is there. */
export interface FinalHooks {
  // over the whole world
  paintPaths?(map: MapDocument): void
  terrainSkin?(world: MapWorld, terrain: Mesh): void
  rims?: WorldPass
  groundCover?: WorldPass
  border?: WorldPass
  breaches?: WorldPass
  fog?: WorldPass
  weather?: WorldPass
  puddles?: WorldPass
  drips?: WorldPass
  reflets?: WorldPass
  windowGlass?(): Material

  // asked by handlers
  soilRim?(
    world: MapWorld,
    x: number,
    z: number,
    radius: number,
    profile?: number[] | null,
    topY?: number | null,
  ): void
  redness?(world: MapWorld): (x: number, z: number) => number
  building?: BuildingHook

  // instead of an item's sketch
  bigLog?: ItemPass
  gate?: ItemPass
  cable?: ItemPass
  balustrade?: ItemPass
  figure?(item: MapItem): Object3D
  stairs?(world: MapWorld, item: MapItem, stairs: StairsRecord): void
  roomDress?: RoomPass
  pipework?: RoomPass

  // when a placed model's info asks for it
  meteorFx?: ModelPass
  headlights?: ModelPass
  lamps?: ModelPass
  tireTracks?: PlacedPass
  scorch?: PlacedPass
  fire?: PlacedPass
  mirror?(world: MapWorld, item: MapItem, mirror: MirrorInfo, placement: Matrix4): void
  chaineLustre?(world: MapWorld, item: MapItem, chaine: ChainInfo, placement: Matrix4): void

  [prop: `prop:${string}`]: ItemPass | undefined
  [fence: `fence:${string}`]:
    | ((world: MapWorld, item: MapItem, points: Vector3[], height: number) => void)
    | undefined
}

/** What the world asks of higher floors; each has an empty default. */
export interface WorldServices {
  /** Loads the model files of the map's pick-ups; never fails. */
  preloadItemModels(items: readonly MapItem[]): Promise<void>
  inventoryModelNow(name: string, kind: string): Object3D | null
  inventoryModelAsync(name: string, kind: string): Promise<Object3D | null>
  itemMarkerModel(model: Object3D): Group
  /** Metres to raise a wall-hung model. */
  hangHeight(world: MapWorld, item: MapItem, hang: HangInfo): number
}

// ---------------------------------------------------------------------------------------------- lights

export interface LightPreset {
  key: string
  /** Background, and fog outdoors. */
  sky: string
  /** Outdoor fog runs from 10 to 75 metres times this. */
  fogK: number
  /** [sky colour, ground colour, intensity] */
  hemi: [string, string, number]
  /** [colour, intensity, direction towards the light] */
  sun: [string, number, Triple]
  disc: ['soleil' | 'lune' | null, string]
  stars: number
  cloud: string
  mist: string
  /** Factor on ambient and key light indoors. */
  inside: number
  /** `sun`'s direction with length 1. */
  dir: Triple
}
