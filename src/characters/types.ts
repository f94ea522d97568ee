// What the steps of a character build hand each other, and what they hand to the rest of the game.
import type {
  Bone,
  BufferGeometry,
  CanvasTexture,
  Group,
  Material,
  Object3D,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'

// ---------------------------------------------------------------------------------------- the sheet

/** "#rrggbb" */
export type Colour = string

export type Sex = 'male' | 'female'
export type Finish = 'matte' | 'satin' | 'plastic' | 'rubber' | 'leather' | 'vinyl' | 'metal'
export type Fit = 'tight' | 'normal' | 'loose'
export type Pattern =
  'solid' | 'hstripes' | 'vstripes' | 'plaid' | 'checker' | 'dots' | 'camo' | 'denim' | 'leopard'

export type HairStyle =
  | 'bald'
  | 'buzz'
  | 'short'
  | 'styled'
  | 'bob'
  | 'messy'
  | 'curly'
  | 'long'
  | 'ponytail'
  | 'bun'
  | 'mohawk'
  | 'afro'
export type Beard = 'none' | 'stubble' | 'short' | 'full' | 'chinstrap' | 'goatee'
export type Moustache = 'none' | 'thin' | 'thick' | 'handlebar' | 'horseshoe'
export type TopStyle = 'none' | 'tshirt' | 'sweater' | 'shirt' | 'turtleneck' | 'hazmat'
export type Sleeves = 'none' | 'short' | 'threeQuarter' | 'long'
export type JacketType = 'none' | 'bomber' | 'blazer' | 'vest' | 'hoodie'
export type JacketCollar = 'auto' | 'none' | CollarType
export type CollarType = 'band' | 'shirt' | 'lapel' | 'coat'
export type CoatType = 'none' | 'short' | 'mid' | 'long'
export type BottomType = 'pants' | 'jeans' | 'skirt' | 'hazmat' | 'none'
export type BottomLength = 'short' | 'bermuda' | 'threeQuarter' | 'long'
export type ShoeType = 'barefoot' | 'shoes' | 'sneakers' | 'boots' | 'tallBoots' | 'rubber'
export type GlovesType = 'none' | 'full' | 'fingerless' | 'rubber'
export type HatType = 'none' | 'cap' | 'tuque' | 'fedora' | 'beret' | 'hazmat'
export type GlassesType = 'none' | 'glasses' | 'sunglasses'
export type MaskType = 'none' | 'cult'
export type InsigneType = 'none' | 'sherif'

export interface BodySpec {
  /** 0 male to 1 female; from 0.5 on the person counts as female. */
  sex: number
  /** Standing height to the top of the head, without shoes, in centimetres. */
  height: number
  headSize: number
  neckLength: number
  torsoLength: number
  armLength: number
  legLength: number
  shoulderWidth: number
  hipWidth: number
  waist: number
  /** −1 thin to 1 heavy. */
  weight: number
  muscle: number
  belly: number
  /** Always 0 for a man. */
  chest: number
  butt: number
  armThickness: number
  legThickness: number
  skin: Colour
}

export interface FaceSpec {
  eyeColor: Colour
  age: number
  nose: number
  beard: Beard
  moustache: Moustache
  /** Empty: the colour of the hair. */
  beardColor: Colour
  lipColor: Colour
  makeup: number
}

export interface HairSpec {
  style: HairStyle
  color: Colour
  locksLeft: string
  locksRight: string
  /** Centimetres. */
  lockLength: number
  /** 0 high to 1 low. */
  lockPosition: number
}

/** What every garment cut from cloth has. */
export interface FabricSpec {
  fit: Fit
  color: Colour
  pattern: Pattern
  color2: Colour
  patternScale: number
  finish: Finish
}
export interface TopSpec extends FabricSpec {
  style: TopStyle
  sleeves: Sleeves
  tucked: boolean
  /** Printed on a hazmat suit: at most four digits, empty for an automatic one. */
  number: string
}
export interface JacketSpec extends FabricSpec {
  type: JacketType
  open: boolean
  collar: JacketCollar
}
export interface CoatSpec extends FabricSpec {
  type: CoatType
  open: boolean
}
export interface BottomSpec extends FabricSpec {
  type: BottomType
  length: BottomLength
}

export interface OutfitSpec {
  top: TopSpec
  jacket: JacketSpec
  coat: CoatSpec
  bottom: BottomSpec
  shoes: { type: ShoeType; color: Colour; color2: Colour; finish: Finish }
  gloves: { type: GlovesType; color: Colour; finish: Finish }
  hat: { type: HatType; color: Colour; color2: Colour; visor: 'front' | 'back'; finish: Finish }
  glasses: { type: GlassesType; color: Colour }
  belt: { enabled: boolean; color: Colour; finish: Finish }
  mask: { type: MaskType; color: Colour; color2: Colour; variant: number }
  /** x towards the middle of the chest, y upward, in centimetres. */
  insigne: { type: InsigneType; side: 'L' | 'R'; y: number; x: number }
}

/**
 * A character sheet: the document that a person is built from. Sheets come from files and from players:
 * after `normalizeSpec` every field is there, but an option may still hold a value that no list knows.
 * Tables that such a value indexes are `Map`s, or are asked with `Object.hasOwn`.
 */
export interface CharacterSpec {
  version: number
  id: string
  name: string
  /** ISO 8601. */
  created: string
  body: BodySpec
  face: FaceSpec
  hair: HairSpec
  /** How strongly skin and clothes are shaded, 0 to 1. */
  shading: { skin: number; clothes: number }
  outfit: OutfitSpec
  updated?: string
}

// ------------------------------------------------------------------------------ template and atlas

export type PartKind =
  'head' | 'torso' | 'pelvis' | 'upperarm' | 'forearm' | 'hand' | 'thigh' | 'shin' | 'foot'
export type Side = 'L' | 'R'
export type SegmentName =
  'head' | 'torso' | 'pelvis' | `${'upperarm' | 'forearm' | 'hand' | 'thigh' | 'shin' | 'foot'}_${Side}`

/** One outline of a body part, in template units (the male figure is 1 tall). */
export interface ProfileRing {
  /** Along the part's axis: 0 at its first joint, 1 at its second. */
  t: number
  /** Offset of the centre from the axis: forward, outward. */
  c: ArrayLike<number>
  /** 16 radii at 2πk/16, from forward towards the outer side. */
  r: ArrayLike<number>
}
export interface PartProfile {
  t0: number
  t1: number
  rings: ProfileRing[]
}

export type TemplateJoint =
  | 'neck'
  | 'headTop'
  | 'waist'
  | 'shoulder'
  | 'elbow'
  | 'wrist'
  | 'knee'
  | 'ankle'
  | 'hip'
  | 'handEnd'
  | 'toe'
  | 'heel'
  | 'hips'
  | 'crotch'
  | 'heelMid'
  | 'toeMid'

/** A figure: joints of its left side (x ≥ 0) and the outlines of its parts, top of the head at y 1. */
export interface BodyTemplate {
  joints: Record<TemplateJoint, ArrayLike<number>>
  parts: Record<PartKind, PartProfile>
}
export interface MeasuredTemplate extends BodyTemplate {
  /** Height of the reference figure, in metres. */
  height: number
}

/** The low-poly skin of one body part, in the coordinates of its segment. */
export interface PartMesh {
  /** Per vertex: t, azimuth, and radius over that of the raw template's ring there. */
  v: ArrayLike<number>
  /** Per vertex its corner: duplicates of one corner share a normal. */
  g: ArrayLike<number>
  /** Triangles, wound outward. */
  tri: ArrayLike<number>
}

export type BodyRegion = PartKind | 'handR'
export type AtlasKey =
  | BodyRegion
  | 'hair'
  | 'skirt'
  | 'hat'
  | 'hood'
  | 'collar'
  | 'hairTail'
  | 'glasses'
  | 'lining'
  | 'lens'
  | 'sole'
  | 'tails'
  | 'tailsLining'
  | 'beard'
  | 'mask'
  | 'maskStrap'
  | 'maskHorn'

/** A rectangle of the atlas in pixels, y downward. */
export interface Rect {
  x: number
  y: number
  w: number
  h: number
}
export interface AtlasRegion extends Rect {
  key: AtlasKey
  /** Columns right of `w` that repeat the region's first ones, so that the seam wraps. */
  pad: number
}
export interface Atlas {
  /** Edge in pixels. */
  size: number
  regions: Record<AtlasKey, AtlasRegion>
}

export type Rgb = readonly [number, number, number]

// -------------------------------------------------------------------------------- skeleton and rig

/** Joint positions and scale of one character, in metres, standing at the origin and facing +z. */
export interface Rig {
  /** `neck`, `shoulder_L`…; the finished build adds `fingers_*`, `breast_*`, `hair_1`, `hair_2`, `lock_*`. */
  J: Record<string, Vector3>
  /** Template units to metres. */
  k: number
  /** Height in metres, without the sole. */
  H: number
  sole: number
  head: {
    /** Length of the head axis in metres, neck not stretched. */
    len: number
    /** Template head fraction to the stretched one, and back. */
    map: (f: number) => number
    unmap: (g: number) => number
  }
}

export interface BoneDefinition {
  name: string
  parent: string | null
  /** Joint of the rig where the bone starts; none for the root. */
  joint: string | null
}

export interface BuiltSkeleton {
  bones: Bone[]
  byName: Record<string, Bone>
  skeleton: Skeleton
}

export interface SpringSettings {
  name: string
  /** Natural frequency, hertz. */
  f: number
  /** Damping ratio. */
  zeta: number
  gain: number
  /** Soft limit of the offset, metres. */
  max: number
}
export interface Jiggle {
  names: string[]
  reset(): void
  update(dt: number): void
}

// ----------------------------------------------------------------------------------------- clothes

export type ChainName = 'trunk' | 'neck' | 'arm' | 'hand' | 'leg' | 'foot'

/** The stretch of a body chain that a garment covers. */
export interface GarmentLayer {
  chain: ChainName
  from: number
  to: number
  /** Higher lies outside. */
  layer: number
  /** Id of a `GarmentMaterial`. */
  mat: string
  /** Metres. */
  thick: number
  /** Fraction by which the outermost layer widens the skin radius. */
  loose: number
  /** Looseness that grows over the last 0.3 before `to`. */
  flare?: number
  /** A belt: this share of the largest looseness under it, in place of its own. */
  cinch?: number
}

export type GarmentKind = 'skin' | 'fabric' | 'lining' | 'shoes' | 'gloves' | 'belt'
export interface GarmentMaterial {
  id: string
  kind: GarmentKind
  color: Colour
  color2?: Colour
  garment?: 'top' | 'bottom' | 'jacket' | 'coat'
  /** The garment's style or type. */
  style?: string
  pattern?: Pattern
  scale?: number
  finish?: Finish
  sleeves?: Sleeves
  open?: boolean
}
export type GarmentMaterials = Record<string, GarmentMaterial>

export interface CollarExtra {
  type: CollarType
  mat: string
}
/** Cloth that hangs free of the body: a skirt, or the tails of a coat. */
export interface SkirtExtra {
  /** Trunk coordinate of the waistband. */
  top: number
  /** Leg coordinate of the hem. */
  end: number
  fit: Fit
  mat: string
  open: boolean
  lining: string
}
export interface GarmentExtras {
  collar: CollarExtra | null
  hood: { mat: string } | null
  skirt: SkirtExtra | null
  tails: SkirtExtra | null
}
export interface Garments {
  items: GarmentLayer[]
  mats: GarmentMaterials
  extras: GarmentExtras
  /** Thickness of the shoes' soles, in metres. */
  sole: number
  shoe: ShoeType
}

export interface PatternTile {
  canvas: HTMLCanvasElement | OffscreenCanvas
  /** Length on the body that one tile spans. */
  meters: number
}

// -------------------------------------------------------------------------------------------- mesh

export type SkinWeights = ReadonlyArray<readonly [bone: number, weight: number]>

/** The one pile of vertices that every step of a build adds to, and that later steps read. */
export interface MeshBuilder {
  /** Atlas size in pixels. */
  readonly S: number
  /** The lists show what is there when they are asked for: ask again after adding. */
  readonly pos: Float64Array
  readonly nor: Float32Array
  readonly uv: Float64Array
  /** Four bone indices and four weights a vertex. */
  readonly si: Uint16Array
  readonly sw: Float64Array
  /** Tag colours: which kind of thing a vertex belongs to. */
  readonly col: Float64Array
  readonly idx: Uint32Array
  readonly count: number
  /** `uv` in atlas pixels. Returns the vertex's index. */
  vertex(position: Vector3, normal: Vector3, uv: ArrayLike<number>, weights: SkinWeights, color?: Rgb): number
  /** With `outward` the triangle is turned to face that way. */
  tri(a: number, b: number, c: number, outward?: Vector3): void
  quad(a: number, b: number, c: number, d: number, outward?: Vector3): void
  build(): BufferGeometry
}

export interface GridOptions {
  /** Rows of equal length. */
  rows: Vector3[][]
  /** The rows wrap: their last point repeats the first. */
  closed?: boolean
  rect: Rect
  weights: (row: number, column: number) => SkinWeights
  /** Away from the surface's inside. */
  outward: (row: number, column: number) => Vector3
  color?: Rgb
  /** Face inward: the inside of a shell. */
  flip?: boolean
  /**
   * The sheet may fold over itself: every cell faces the way from row to row crossed with that from column to
   * column, and `outward` is only asked where a cell has no area.
   */
  folds?: boolean
}

// ---------------------------------------------------------------------------------------- segments

export interface PaintBand {
  /** An end of the part, a stretch between two rings, or the edge of a garment. */
  type: 'cap' | 'tube' | 'step'
  /** Its first ring. */
  i: number
  /** Caps only: 0 start, 1 end. */
  end?: 0 | 1
  /** Height in metres. */
  phys: number
  /** Material ids from the outermost layer inwards; the last is always `skin`. */
  stack: string[]
  /** Chain coordinates of its edges. */
  x0: number
  x1: number
  /** First row, and the row after the last, in the region. */
  y0: number
  y1: number
  /** Mean girth in metres. */
  circ: number
}
export interface SegmentPaintInfo {
  key: PartKind
  /** Emptied on the way from a worker, and put back on the page. */
  region: AtlasRegion
  bands: PaintBand[]
  /** Position along the axis to row of the region, rising in both. */
  tyPairs: [t: number, row: number][]
  /** Length of the axis in metres. */
  len: number
}
export type BodyPaint = Partial<Record<BodyRegion, SegmentPaintInfo>>

/** A triangle of a foot in the atlas, for the painter of soles. */
export interface TexTri {
  x: number[]
  y: number[]
  /** Heights of the corners. */
  h: number[]
  /** Upward components of their normals. */
  ny: number[]
}
/** A triangle of a hand in the atlas, for the painter of hands. */
export interface HandTri {
  x: number[]
  y: number[]
  /** Coordinates in the picture of a hand. */
  o: [number, number][]
  t: number[]
  facing: number
}

/** A triangle on its way into the mesh. Neighbours share their corner objects. */
export interface WorkTriangle {
  P: [Vector3, Vector3, Vector3]
  N: [Vector3, Vector3, Vector3]
  /** Hands: coordinates in the picture of a hand. */
  O?: [number, number][]
  /** Breasts: weights of their own. */
  W?: [SkinWeights, SkinWeights, SkinWeights]
}

export interface BreastParams {
  tip: [t: number, azimuth: number]
  R: number
  Rv: number
  Rvb: number
  h: number
}
/** Keeps the pelvis under the torso's edge. Both move the point in place. */
export interface WaistFit {
  fit(p: Vector3, t: number, theta: number): void
  back(p: Vector3, allowance: number): void
}

/** Template radius to template radius, at an axis position and an azimuth. */
export type ShapeFunction = (t: number, theta: number, r: number) => number
export type SegmentShapes = Record<PartKind, ShapeFunction> & {
  backRelief: ((t: number, theta: number) => number) | null
  breast: BreastParams | null
}

export interface SegmentDefinition {
  name: SegmentName
  kind: PartKind
  side?: Side
  A: Vector3
  B: Vector3
  axisLen?: number
  map?: (t: number) => number
  unmap?: (t: number) => number
  /** Name of the bone that carries the part. */
  bone: string
  chain: [name: ChainName, at0: number, perT: number]
  /** Azimuth steps of a ring. */
  radial: number
  ringStep?: number
  extraTs?: number[]
  kR: number
  kC?: number
  items: GarmentLayer[]
  sole: number
  subdiv: number
  uvTol: number
  profile: PartProfile
  shape: ShapeFunction
  breast: BreastParams | null
  backRelief: ((t: number, theta: number) => number) | null
  region: AtlasRegion
}

/** What a build leaves on a segment beyond its definition: all that a worker has to send. */
export interface PersistedPart {
  paintInfo?: SegmentPaintInfo
  meshPositions?: Vector3[]
  texTris?: TexTri[]
  handTris?: HandTri[]
  fingerJoint?: Vector3
  breastAnchors?: { L: Vector3; R: Vector3 }
}

/**
 * One of the 15 body parts: a profile round a joint axis. Positions run from t 0 at `A` to 1 at `B`;
 * azimuth 0 is forward, +π/2 the outer side of a limb and the left of the trunk.
 */
export interface BodySegment extends SegmentDefinition, PersistedPart {
  kC: number
  map: (t: number) => number
  /** Unit vectors: along the part, forward, outward. */
  axis: Vector3
  f: Vector3
  o: Vector3
  len: number
  meshTris?: ArrayLike<number>
  /** Pelvis: the torso above it, the body's `sex`, and the fit between them. */
  waistRef?: BodySegment
  sex?: number
  fitObj?: WaistFit | null
  /** Thighs: the pelvis's fit. */
  backRef?: WaistFit | null

  chainX(t: number): number
  axisPoint(t: number): Vector3
  center(t: number, ring?: ProfileRing): Vector3
  /** Radius of the bare skin in metres, without the back relief. */
  skinR(t: number, theta: number, ring?: ProfileRing): number
  /** Garments at a chain coordinate, innermost first. */
  layers(x: number): GarmentLayer[]
  dress(r: number, layers: GarmentLayer[], x: number, theta: number): number
  backD(t: number, theta: number): number
  point(t: number, theta: number, options?: { clothed?: boolean; extra?: number }): Vector3
  dir(theta: number): Vector3
  project(p: Vector3, out?: { t: number; th: number; r: number }): { t: number; th: number; r: number }
  /** Row of the part's region; only after `emit`. */
  tToY(t: number): number
  /** Lays out the paint bands. */
  emit(minRows?: number): SegmentPaintInfo
}
export type BodyParts = Record<SegmentName, BodySegment>

// ---------------------------------------------------------------------------- clearance, loose hair

/** Height maps of the dressed upper body: three tables (trunk, neck, upper arms) of each kind. */
export interface ClearanceTables {
  R: Float32Array[]
  D: Float32Array[]
  /** Height of row 0, and the number of rows. */
  Y0: number
  NY: number
}
/** How far from the neck axis the body reaches. Angles are atan2(x, z). */
export interface RadialQuery {
  (y: number, angle: number, options?: { dy?: number; da?: number; margin?: number }): number
  /** How far a point at radius `r` must rise to be above the body; Infinity when `max` doesn't do. */
  up(y: number, angle: number, r: number, options?: { margin?: number; max?: number }): number
  /** True when a point at radius `r` is clear of the body whatever its angle. */
  beyond(y: number, r: number, margin: number): boolean
}
/** How far behind the neck axis the body reaches, at a side offset `x`. */
export type DepthQuery = (
  y: number,
  x: number,
  options?: { dy?: number; dx?: number; margin?: number },
) => number
export interface ClearanceFrame {
  /** The neck joint. */
  axis: Vector3
  back: Vector3
  side: Vector3
}
export interface Clearance extends RadialQuery, ClearanceFrame {
  backDepth: DepthQuery
  trunk: RadialQuery
  trunkBack: DepthQuery
  neck: RadialQuery
  tables: ClearanceTables
}

export interface HairLimb {
  bones: string[]
  a: Vector3
  b: Vector3
  r: number
}
/** With this the spring bones keep loose hair out of the body. */
export interface HairCollision {
  /** 7 numbers a sample: x, y, z, weight, weight on `hair.2`, lock (0 none, 1 left, 2 right), planar flag. */
  samples: Float32Array
  neck: Vector3
  back: Vector3
  side: Vector3
  radial: RadialQuery
  depth: DepthQuery
  neckRadial: RadialQuery
  limbs: HairLimb[]
  gap: number
}

// ---------------------------------------------------------------------------------------- painting

export interface HatPart {
  rect: Rect
  color: Colour
  deco?: 'seams' | 'stitch' | 'ribs'
  /** Share by which the colour is darkened; lightened when negative. */
  dark?: number
  /** In place of the hat's own. */
  finish?: Finish
}

/** What a geometry step leaves for the painters; a later job paints over an earlier one. */
export type PaintJob =
  | { kind: 'fabric'; rect: Rect; mat: string; circ: number; len: number }
  | { kind: 'solid'; rect: Rect; color?: Colour; mat?: string }
  | { kind: 'hair'; rect: Rect; color: Colour; curls?: boolean }
  | { kind: 'hatParts'; parts: HatPart[] }
  | MaskJob
export interface MaskJob {
  kind: 'mask'
  rect: Rect
  strap: Rect
  horn: Rect
  /** Which sculpt. */
  base: number
  color: Colour
  color2: Colour
  /** Triangles of the rags, as coordinates in the sculpt's texture. */
  cloth: [number, number][][]
}

export interface FaceReference {
  mode: string
  image?: CanvasImageSource | null
}

export interface PaintInputs {
  atlas: Atlas
  body: BuiltBody
  extras: PaintJob[]
  mats: GarmentMaterials
  spec: CharacterSpec
  faceRef?: FaceReference | null
  /** Empty without a hazmat suit. */
  badge: string
  geometry: BufferGeometry
}

// --------------------------------------------------------------------------------------- the build

export type DetailName = 'ps1' | 'normal' | 'high'
export interface DetailLevel {
  torso: number
  head: number
  limb: number
  hand: number
  foot: number
  ringStep: number
  hair: number
  extra: number
  subdiv: number
  /** Atlas pixels at 512. */
  uvTol: number
}

/** What the 15 segments are made from. */
export interface SegmentContext {
  spec: CharacterSpec
  prof: BodyTemplate
  rig: Rig
  garments: Garments
  atlas: Atlas
  detail: DetailLevel
}
export interface BuiltBody {
  /** In the order of the table of segments: head, torso, pelvis, left limbs, right limbs. */
  parts: BodyParts
  paint: BodyPaint
}

/**
 * What every step after the body gets, beside the body's `MeshBuilder` and the list of paint jobs:
 * `(builder, context, extras)`. The order of the steps is binding: each reads what the earlier left.
 */
export interface BuildContext {
  /** During the hair step: the sheet as it looks under a hazmat helmet. */
  spec: CharacterSpec
  rig: Rig
  detail: DetailLevel
  atlas: Atlas
  parts: BodyParts
  /** The visor's own builder. */
  glass: MeshBuilder
  /** Set after skirt, tails, collar and hood; before that there is none. */
  clearance?: Clearance
  /** Set by the hair steps, as far as the hair has them. */
  hairJoints?: HairJoints
  /** Metres. */
  hairLength?: number
}
export type BuildStep = (builder: MeshBuilder, context: BuildContext, extras: PaintJob[]) => void
export type HairJoints = Partial<Record<'hair_1' | 'hair_2' | 'lock_L' | 'lock_R', Vector3>>

export interface BadgeTicket {
  /** Three or four digits; empty without a hazmat suit. */
  text: string
  /** Gives the number back; later calls do nothing. */
  release(): void
}
/** Hands out the numbers of hazmat suits, 1 to 999. */
export interface BadgeRegistry {
  owners: Map<number, { id: string; refs: number; manual: boolean }>
  reset(): void
  of(id: string): number
  hold(number: number, id: string, manual?: boolean): number
  take(id: string, preferred: number): number
  release(number: number, id: string): void
}

export interface BuildOptions {
  /** Default `normal`. */
  detail?: DetailName
  /** Edge of the atlas: 128, 256, 512 (default) or 1024. */
  textureSize?: number
  /** Have the worker prepare what the wounds need. */
  interieur?: boolean
  /** A photograph laid over the painted face. */
  faceRef?: FaceReference | null
  /** Absent: the shared registry. Null: none. */
  badges?: BadgeRegistry | null
}

/** Prepared by the wounds' code in a worker; a character only carries it. */
export interface InteriorData {
  membres: unknown
  coques: unknown
}

/** A computed character before it becomes part of a scene: plain data and two textures. */
export interface CharacterBuild {
  spec: CharacterSpec
  rig: Rig
  parts: BodyParts
  geometry: BufferGeometry
  /** The visor's glass. */
  glass: BufferGeometry | null
  map: CanvasTexture
  /** None when every surface is matte. */
  finishMap: CanvasTexture | null
  hairJoints: HairJoints
  hairLength?: number
  hairCol: HairCollision | null
  /** Missing on a build from a worker whose hair never moves. */
  clearance?: Clearance
  interieur?: InteriorData | null
}

/** A finished build waiting for its character, with the badge that it holds. */
export interface ReservedBuild {
  F: CharacterBuild
  badge: BadgeTicket
}

export interface PinnedInsigne {
  group: Object3D
  dispose(): void
}

/** A person in a scene. Whoever built it poses it, steps its springs and disposes of it. */
export interface Character {
  root: Group
  mesh: SkinnedMesh<BufferGeometry, Material>
  glass: SkinnedMesh<BufferGeometry, Material> | null
  /** The painted atlas, and the finish of each of its texels; none when all are matte. */
  map: CanvasTexture
  finishMap: CanvasTexture | null
  skeleton: Skeleton
  bones: Record<string, Bone>
  rig: Rig
  spec: CharacterSpec
  badge: string
  stats: { triangles: number; vertices: number; bones: number; texture: number }
  parts: BodyParts
  opts: BuildOptions
  jiggle: Jiggle | null
  interieur: InteriorData | null
  /** Frees what the character owns; `root` stays with whoever put it somewhere. */
  dispose(): void
}
