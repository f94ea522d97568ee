// A plain figure to shoot at while developing: the 24 bones, 15 body parts and texture regions of a real
// character, in one closed mesh, made in a blink from round sections. Tests and the looking page use it.
import {
  type BufferGeometry,
  CanvasTexture,
  Group,
  MeshLambertMaterial,
  NearestFilter,
  SkinnedMesh,
  SRGBColorSpace,
  Vector3,
} from 'three'
import { atlasLayout, PART_COLORS } from '../../characters/atlas'
import { MeshBuilder } from '../../characters/body/mesh-builder'
import { BONE_INDEX, buildSkeleton } from '../../characters/rig'
import { createDefaultSpec } from '../../characters/spec'
import type {
  AtlasRegion,
  BodyParts,
  BodySegment,
  ChainName,
  Character,
  PartKind,
  PartProfile,
  ProfileRing,
  Rig,
  SegmentName,
  SegmentPaintInfo,
  Side,
  SkinWeights,
} from '../../characters/types'
import { canvas2d } from '../../shared/canvas'
import { lerp, saturate, TAU } from '../../shared/maths'
import { rngOf } from '../../shared/random'

/**
 * Height in metres, equal to the y of `headTop`. The joints and sections are written out for it
 * and do not scale with it.
 */
const TAILLE = 1.78
/**
 * Side of the square texture in texels. The layout, the mesh builder and the canvas must all use
 * the same value, or the texture coordinates miss their regions.
 */
const ATLAS = 512

/** Joints of the left side and the middle, standing, arms a little away from the body. */
const JOINTS: Record<string, [number, number, number]> = {
  hips: [0, 0.98, 0],
  crotch: [0, 0.84, 0],
  waist: [0, 1.07, 0],
  neck: [0, 1.5, -0.015],
  headTop: [0, 1.78, 0.005],
  shoulder_L: [0.185, 1.42, -0.015],
  elbow_L: [0.288, 1.148, -0.025],
  wrist_L: [0.366, 0.914, 0.005],
  handEnd_L: [0.412, 0.738, 0.02],
  fingers_L: [0.388, 0.83, 0.012],
  hip_L: [0.092, 0.93, 0],
  knee_L: [0.1, 0.5, 0.012],
  ankle_L: [0.104, 0.085, -0.025],
  heelMid_L: [0.104, 0.045, -0.06],
  toeMid_L: [0.116, 0.032, 0.15],
  breast_L: [0.075, 1.3, 0.09],
  hair_1: [0, 1.7, -0.08],
  hair_2: [0, 1.6, -0.1],
  lock_L: [0.07, 1.66, 0.05],
}

/** Half depth and half width at a fraction of the part's length, and how far forward the middle lies. */
type Coupe = [t: number, avant: number, cote: number, c?: number]
/**
 * The recipe for one kind of part; left and right share it, and the names in it carry no side.
 */
interface Forme {
  /**
   * Name of the joint where t = 0; `a` names the one where t = 1.
   */
  de: string
  a: string
  os: string
  /**
   * Chain, position on it at t = 0, and what is added up to t = 1; a negative last number runs
   * against the part's own direction.
   */
  chaine: [ChainName, number, number]
  /**
   * Must be in rising order of t, because `coupe` takes the first section beyond t. Values outside
   * 0 to 1 reach past the joints.
   */
  coupes: Coupe[]
  /** Heights of the rounded ends in metres. */
  bouts: [number, number]
}

/**
 * Torso and pelvis both start at the waist and run in opposite directions. Each begins at t =
 * −0.05 with the same section, so that they overlap there and merge without a waistline step.
 */
const FORMES: Record<PartKind, Forme> = {
  head: {
    de: 'neck',
    a: 'headTop',
    os: 'head',
    chaine: ['neck', 0, 1],
    coupes: [
      [-0.12, 0.056, 0.058],
      [0.07, 0.053, 0.054, 0.004],
      [0.16, 0.07, 0.056, 0.022],
      [0.3, 0.092, 0.068, 0.014],
      [0.55, 0.099, 0.077, 0.008],
      [0.7, 0.097, 0.077, 0.002],
    ],
    bouts: [0.03, 0.084],
  },
  torso: {
    de: 'waist',
    a: 'neck',
    os: 'spine',
    chaine: ['trunk', 1, 1],
    coupes: [
      [-0.05, 0.1, 0.135],
      [0.3, 0.108, 0.142, 0.004],
      [0.62, 0.12, 0.155, 0.004],
      [0.82, 0.104, 0.165, -0.004],
      [0.95, 0.076, 0.125, -0.006],
    ],
    bouts: [0.04, 0.05],
  },
  pelvis: {
    de: 'waist',
    a: 'crotch',
    os: 'hips',
    chaine: ['trunk', 1, -1],
    coupes: [
      [-0.05, 0.1, 0.135],
      [0.4, 0.112, 0.16, -0.006],
      [0.75, 0.115, 0.168, -0.01],
    ],
    bouts: [0.04, 0.07],
  },
  upperarm: {
    de: 'shoulder',
    a: 'elbow',
    os: 'upperarm',
    chaine: ['arm', 0, 0.5],
    coupes: [
      [0, 0.056, 0.046],
      [0.35, 0.051, 0.046],
      [1, 0.04, 0.038],
    ],
    bouts: [0.036, 0.038],
  },
  forearm: {
    de: 'elbow',
    a: 'wrist',
    os: 'forearm',
    chaine: ['arm', 0.5, 0.5],
    coupes: [
      [0, 0.04, 0.039],
      [0.25, 0.044, 0.04],
      [1, 0.029, 0.025],
    ],
    bouts: [0.038, 0.025],
  },
  hand: {
    de: 'wrist',
    a: 'handEnd',
    os: 'hand',
    chaine: ['hand', 0, 1],
    coupes: [
      [0, 0.029, 0.024],
      [0.4, 0.042, 0.021],
      [0.75, 0.037, 0.018],
    ],
    bouts: [0.02, 0.045],
  },
  thigh: {
    de: 'hip',
    a: 'knee',
    os: 'thigh',
    chaine: ['leg', 0, 0.5],
    coupes: [
      [0, 0.092, 0.08],
      [0.4, 0.08, 0.073],
      [1, 0.055, 0.053],
    ],
    bouts: [0.08, 0.053],
  },
  shin: {
    de: 'knee',
    a: 'ankle',
    os: 'shin',
    chaine: ['leg', 0.5, 0.5],
    coupes: [
      [0, 0.054, 0.052],
      [0.25, 0.057, 0.053, -0.012],
      [0.85, 0.036, 0.034],
      [1, 0.037, 0.034],
    ],
    bouts: [0.05, 0.03],
  },
  foot: {
    de: 'heelMid',
    a: 'toeMid',
    os: 'foot',
    chaine: ['foot', 0, 1],
    coupes: [
      [0, 0.044, 0.036],
      [0.5, 0.04, 0.042],
      [1, 0.028, 0.044],
    ],
    bouts: [0.035, 0.05],
  },
}

/**
 * The kinds that are made twice, once for each side; with head, torso and pelvis that gives 3 + 2
 * · 6 = 15 parts.
 */
const LIMBS: PartKind[] = ['upperarm', 'forearm', 'hand', 'thigh', 'shin', 'foot']

export interface MannequinOptions {
  /** On unless asked otherwise. */
  hat?: boolean
}

/** A new figure at rest. Its geometry is its own: wounds may replace and dispose of it. */
export function makeMannequin({ hat = true }: MannequinOptions = {}): Character {
  const rig = mannequinRig()
  const { bones, byName, skeleton } = buildSkeleton(rig)
  const parts = makeParts(rig)
  // The built geometry is kept for later figures, so each one gets a copy that can be cut or
  // disposed of without harming the next.
  const geometry = bodyGeometry(parts, hat).clone()
  const map = new CanvasTexture(paintAtlas())
  map.colorSpace = SRGBColorSpace
  // Texture coordinates count down from the top of the canvas, as the atlas regions do, so the
  // image must not be turned over on upload.
  map.flipY = false
  map.generateMipmaps = false
  // Nearest texel and no mipmaps: colours of neighbouring regions do not bleed into each other.
  map.minFilter = map.magFilter = NearestFilter
  const material = new MeshLambertMaterial({ map, name: 'mannequin' })

  const mesh = new SkinnedMesh(geometry, material)
  mesh.name = 'mannequin'
  mesh.castShadow = mesh.receiveShadow = true
  // The bounds that three keeps for a skinned mesh do not follow its bones, so culling could hide
  // a posed figure that is in view.
  mesh.frustumCulled = false
  // The root bone must hang in the mesh before `bind`, which updates the world matrices below the
  // mesh and takes the inverse bind matrices from them.
  mesh.add(bones[0]!)
  mesh.bind(skeleton)
  const root = new Group().add(mesh)
  // Leaves the world matrices ready, so a ray can be cast at the figure without rendering first.
  root.updateMatrixWorld(true)

  const spec = createDefaultSpec('male')
  spec.id = 'mannequin'
  spec.name = 'Mannequin'
  // The spec counts in centimetres: 178.
  spec.body.height = TAILLE * 100
  spec.outfit.hat.type = hat ? 'fedora' : 'none'
  const vertices = geometry.attributes.position!.count
  return {
    root,
    mesh,
    glass: null,
    map,
    finishMap: null,
    skeleton,
    bones: byName,
    rig,
    spec,
    badge: '',
    stats: { triangles: geometry.index!.count / 3, vertices, bones: bones.length, texture: ATLAS },
    parts,
    opts: {},
    jiggle: null,
    interieur: null,
    dispose() {
      // Reads the geometry from the mesh at the time of the call, since a wound may have replaced
      // the first one. The copy kept in `_geometries` is not touched.
      mesh.geometry.dispose()
      material.dispose()
      map.dispose()
      skeleton.dispose()
    },
  }
}

/**
 * Turns the table of joints into vectors and mirrors each name ending in `_L` to an `_R` at −x;
 * joints on the middle line are taken once.
 */
function mannequinRig(): Rig {
  const J: Record<string, Vector3> = {}
  for (const [nom, [x, y, z]] of Object.entries(JOINTS)) {
    J[nom] = new Vector3(x, y, z)
    if (nom.endsWith('_L')) J[nom.replace('_L', '_R')] = new Vector3(-x, y, z)
  }
  // The head is not reshaped, so both directions of its height mapping return what they get.
  const same = (f: number) => f
  const len = J.neck!.distanceTo(J.headTop!)
  return { J, k: TAILLE, H: TAILLE, sole: 0, head: { len, map: same, unmap: same } }
}

function makeParts(rig: Rig): BodyParts {
  const { regions } = atlasLayout(ATLAS)
  const parts: Partial<BodyParts> = {}
  const add = (kind: PartKind, side?: Side) => {
    // Only the hand has a region of its own for the right side; the other limbs paint left and
    // right from the same one.
    const region = regions[kind === 'hand' && side === 'R' ? 'handR' : kind]
    const part = new RoundPart(kind, side, rig, region)
    parts[part.name] = part
  }
  // This order is also the order of the list that `nearest` walks, where the earlier part wins a
  // tie.
  for (const kind of ['head', 'torso', 'pelvis'] as const) add(kind)
  for (const side of ['L', 'R'] as const) for (const kind of LIMBS) add(kind, side)
  return parts as BodyParts
}

/**
 * Scratch vector of `project` and `isNear`. Its value holds only inside one call, so nothing
 * called in between may use it.
 */
const _rel = new Vector3()

/** An oval tube with rounded ends, which answers what a character's body part answers. */
class RoundPart implements BodySegment {
  readonly name: SegmentName
  readonly bone: string
  readonly A: Vector3
  readonly B: Vector3
  /**
   * `axis`, `f` and `o` are unit vectors at right angles. The angle theta is 0 along `f` and a
   * quarter turn along `o`.
   */
  readonly axis: Vector3
  readonly f: Vector3
  readonly o: Vector3
  readonly len: number
  readonly chain: [ChainName, number, number]
  readonly profile: PartProfile
  readonly paintInfo: SegmentPaintInfo
  /**
   * From here to `map` stand fixed answers for a bare, plain part: no items or relief, and radius
   * and t pass through unchanged.
   */
  readonly radial = 16
  readonly kR = 1
  readonly kC = 1
  readonly items = []
  readonly sole = 0
  readonly subdiv = 0
  readonly uvTol = 1
  readonly breast = null
  readonly backRelief = null
  readonly shape = (_t: number, _theta: number, r: number) => r
  readonly map = (t: number) => t
  private readonly forme: Forme

  constructor(
    readonly kind: PartKind,
    readonly side: Side | undefined,
    rig: Rig,
    readonly region: AtlasRegion,
  ) {
    // The order in this constructor matters: `skinR` needs the recipe and the length, the profile
    // needs `skinR`, and `emit` needs the finished profile.
    this.forme = FORMES[kind]
    const { de, a, os, coupes, bouts, chaine } = this.forme
    this.name = (side ? `${kind}_${side}` : kind) as SegmentName
    // Joints join their side with an underscore, bones with a dot: `knee_L`, but `shin.L`.
    this.bone = side ? `${os}.${side}` : os
    this.chain = chaine
    const joint = (nom: string) => rig.J[side ? `${nom}_${side}` : nom]!
    this.A = joint(de)
    this.B = joint(a)
    this.len = this.A.distanceTo(this.B)
    this.axis = this.B.clone().sub(this.A).normalize()
    // A foot points forward itself, so its reference direction is up; forward would almost vanish
    // when the share along the axis is taken out below.
    this.f = kind === 'foot' ? new Vector3(0, 1, 0) : new Vector3(0, 0, 1)
    this.f.addScaledVector(this.axis, -this.f.dot(this.axis)).normalize()
    // Mirrored on the right side, so that a positive theta lies on the outer side of both limbs.
    this.o = new Vector3(side === 'R' ? -1 : 1, 0, 0)
    this.o
      .addScaledVector(this.axis, -this.o.dot(this.axis))
      .addScaledVector(this.f, -this.o.dot(this.f))
      .normalize()
    // The rounded ends count into the range. The head is about 0.281 m long, so it goes from −0.12
    // − 0.03 / 0.281 ≈ −0.227 to 0.7 + 0.084 / 0.281 ≈ 0.999.
    this.profile = {
      t0: coupes[0]![0] - bouts[0] / this.len,
      t1: coupes.at(-1)![0] + bouts[1] / this.len,
      rings: coupes.map(([t, , , c = 0]) => ({
        t,
        c: [c, 0],
        r: Float32Array.from({ length: 16 }, (_, k) => this.skinR(t, (k / 16) * TAU)),
      })),
    }
    this.paintInfo = this.emit()
  }

  /**
   * The torso gives 1 + t and the pelvis 1 − t on the same chain, so both have 1 at the waist and
   * the trunk runs on without a jump.
   */
  chainX(t: number): number {
    return this.chain[1] + this.chain[2] * t
  }
  axisPoint(t: number): Vector3 {
    return this.A.clone().addScaledVector(this.axis, t * this.len)
  }
  center(t: number): Vector3 {
    return this.axisPoint(t).addScaledVector(this.f, this.coupe(t).c)
  }
  /**
   * Radius of the oval in direction theta, shrunk in a rounded end like the section of a ball. The
   * torso at t = 0.62 gives 0.12 in front and 0.155 at the side; a `bout` of 0.6 scales by 0.8.
   * Beyond the tip the root is held at 0.
   */
  skinR(t: number, theta: number, _ring?: ProfileRing): number {
    const { avant, cote, bout } = this.coupe(t)
    return (
      Math.sqrt(Math.max(0, 1 - bout * bout)) / Math.hypot(Math.cos(theta) / avant, Math.sin(theta) / cote)
    )
  }
  layers() {
    return []
  }
  dress(r: number): number {
    return r
  }
  backD(): number {
    return 0
  }
  dir(theta: number): Vector3 {
    return this.f.clone().multiplyScalar(Math.cos(theta)).addScaledVector(this.o, Math.sin(theta))
  }
  /**
   * Goes the opposite way to `project`: from t, theta and the skin's radius, plus `extra` metres,
   * to a place in the figure.
   */
  point(t: number, theta: number, { extra = 0 }: { clothed?: boolean; extra?: number } = {}): Vector3 {
    return this.center(t).addScaledVector(this.dir(theta), this.skinR(t, theta) + extra)
  }
  /**
   * t is not clamped and may lie outside the part. The angle runs from −π to π with its jump at
   * the back, which `emitTriangles` has to bridge.
   */
  project(p: Vector3): { t: number; th: number; r: number } {
    _rel.copy(p).sub(this.A)
    const t = _rel.dot(this.axis) / this.len
    const avant = _rel.dot(this.f) - this.coupe(t).c
    const cote = _rel.dot(this.o)
    return { t, th: Math.atan2(cote, avant), r: Math.hypot(avant, cote) }
  }
  /**
   * Row within the region, from 0 at the tip of one end to the full height at the other; clamped,
   * so points beyond the tips stay inside the region.
   */
  tToY(t: number): number {
    const { t0, t1 } = this.profile
    return saturate((t - t0) / (t1 - t0)) * this.region.h
  }
  emit(): SegmentPaintInfo {
    const { kind: key, region, len } = this
    const { t0, t1 } = this.profile
    // One radius, halfway along and at 45°, stands for the whole girth; for the torso it gives
    // about 0.81 m.
    const circ = TAU * this.skinR(0.5, Math.PI / 4)
    const [x0, x1] = [this.chainX(t0), this.chainX(t1)]
    const tube = {
      type: 'tube' as const,
      i: 0,
      phys: (t1 - t0) * len,
      stack: ['skin'],
      x0,
      x1,
      y0: 0,
      y1: region.h,
      circ,
    }
    return {
      key,
      region,
      bands: [tube],
      tyPairs: [
        [t0, 0],
        [t1, region.h],
      ],
      len,
    }
  }

  /**
   * A cheap test with a ball round the middle of the part, before the dearer `distance`. For the
   * pelvis, 0.23 m long, the ball's radius is 0.115 + 0.16 = 0.275 m.
   */
  isNear(p: Vector3): boolean {
    const portee = this.len / 2 + 0.16
    return _rel.addVectors(this.A, this.B).multiplyScalar(0.5).distanceToSquared(p) < portee * portee
  }

  /** About the distance of a point from the skin in metres; negative inside. */
  distance(p: Vector3): number {
    const { t, th, r } = this.project(p)
    const { avant, cote, bout } = this.coupe(t)
    // `q` is 1 on the oval. With `bout` it makes a rounded tip, and the smaller half axis turns
    // the excess into metres: 0.186 m to the side of the torso's section at 0.62 gives q = 1.2 and
    // 0.2 · 0.12 = 0.024, less than the true 0.031. Zero falls exactly where `skinR` puts the
    // skin.
    const q = r * Math.hypot(Math.cos(th) / avant, Math.sin(th) / cote)
    return (Math.hypot(q, bout) - 1) * Math.min(avant, cote)
  }

  /** The section at `t`; `bout` goes from 0 where a rounded end begins to 1 at its tip. */
  private coupe(t: number): { avant: number; cote: number; c: number; bout: number } {
    const { coupes, bouts } = this.forme
    const [premiere, derniere] = [coupes[0]!, coupes.at(-1)!]
    // Beyond the outer sections the last one is kept, and only `bout` grows, past 1 outside the
    // tip, so that `distance` goes on rising there.
    if (t <= premiere[0] || t >= derniere[0]) {
      const bas = t <= premiere[0]
      const [t0, avant, cote, c = 0] = bas ? premiere : derniere
      return { avant, cote, c, bout: (Math.abs(t - t0) * this.len) / bouts[bas ? 0 : 1] }
    }
    // Always finds a section after the first, as t lies strictly between the ends. The torso at
    // 0.46 is halfway from 0.3 to 0.62: 0.114 deep and 0.1485 wide.
    const i = coupes.findIndex(coupe => coupe[0] > t)
    const [a, b] = [coupes[i - 1]!, coupes[i]!]
    const w = (t - a[0]) / (b[0] - a[0])
    return {
      avant: lerp(a[1], b[1], w),
      cote: lerp(a[2], b[2], w),
      c: lerp(a[3] ?? 0, b[3] ?? 0, w),
      bout: 0,
    }
  }
}

// ------------------------------------------------------------------------------------------ the mesh

/** Edge of the cells in which the skin is searched, in metres. */
const CELLULE = 0.026
/** How softly parts run into each other. */
const FONDU = 0.012

/** Made once: bareheaded, and with the hat. */
let _geometries: { nue: BufferGeometry; coiffee: BufferGeometry } | null = null

function bodyGeometry(parts: BodyParts, hat: boolean): BufferGeometry {
  // Parts come from constants, so the first figure's parts serve for all. The bare body is built
  // before the hat goes into the same builder; the other way round both would wear it.
  if (!_geometries) {
    const builder = new MeshBuilder(ATLAS)
    emitSkin(builder, Object.values(parts) as RoundPart[])
    const nue = builder.build()
    emitHat(builder, parts.head as RoundPart)
    _geometries = { nue, coiffee: builder.build() }
  }
  return hat ? _geometries.coiffee : _geometries.nue
}

/**
 * One closed skin around all parts: a vertex in every cell that the skin crosses, a quad across every grid
 * edge that it cuts. Grid corners outside the body count as positive.
 */
function emitSkin(builder: MeshBuilder, parts: RoundPart[]): void {
  // A soft minimum of the distances to the near parts, so that they flow together at the joints;
  // with no part near it is 1, well outside.
  const skin = (p: Vector3) => {
    const d = parts.filter(part => part.isNear(p)).map(part => part.distance(p))
    const plus = Math.min(1, ...d)
    // Taking out the smallest distance keeps the exponentials from all vanishing. One part alone
    // keeps its distance; two at 0.01 each give 0.01 − 0.012 · ln 2 ≈ 0.0017, so the skin swells
    // between them.
    return plus - FONDU * Math.log(d.reduce((somme, x) => somme + Math.exp((plus - x) / FONDU), 0) || 1)
  }
  // The box must hold the whole body with a cell to spare, since the loops below leave out the
  // outermost grid points and would leave a hole there.
  const [bas, haut] = [new Vector3(-0.52, -0.05, -0.24), new Vector3(0.52, 1.84, 0.26)]
  const n = haut.clone().sub(bas).divideScalar(CELLULE).ceil()
  const [nx, ny, nz] = [n.x + 1, n.y + 1, n.z + 1]
  const at = (i: number, j: number, k: number) => (k * ny + j) * nx + i
  const place = (i: number, j: number, k: number) => new Vector3(i, j, k).multiplyScalar(CELLULE).add(bas)
  // Each grid point is sampled once and its sign reused, so neighbouring cells agree on what is
  // inside.
  const champ = new Float32Array(nx * ny * nz)
  for (let k = 0; k < nz; k++)
    for (let j = 0; j < ny; j++) for (let i = 0; i < nx; i++) champ[at(i, j, k)] = skin(place(i, j, k))

  // One vertex for each cell, under the index of its lowest corner. Sharing it between all quads
  // that touch the cell is what closes the skin.
  const sommets = new Map<number, Vertex>()
  const vertexOf = (i: number, j: number, k: number): Vertex => {
    const cle = at(i, j, k)
    let v = sommets.get(cle)
    if (!v) {
      const p = crossingOf(champ, at, i, j, k).multiplyScalar(CELLULE).add(bas)
      v = settle(p, skin)
      sommets.set(cle, v)
    }
    return v
  }
  const triangles: [Vertex, Vertex, Vertex][] = []
  const pas = [
    [1, 0, 0],
    [0, 1, 0],
    [0, 0, 1],
  ] as const
  // Starts at 1 because the cells round an edge reach one step back, and stops early because edges
  // and cells reach one step on.
  for (let k = 1; k < nz - 1; k++)
    for (let j = 1; j < ny - 1; j++)
      for (let i = 1; i < nx - 1; i++)
        for (let a = 0; a < 3; a++) {
          const [dx, dy, dz] = pas[a]!
          const dedans = champ[at(i, j, k)]! < 0
          // The comparison with 0 binds first: the edge is passed over when both ends lie on the
          // same side.
          if (dedans === champ[at(i + dx, j + dy, k + dz)]! < 0) continue
          // The other two axes in cyclic order, so that u × v points along the edge; the winding
          // below relies on it.
          const [u, v] = [pas[(a + 1) % 3]!, pas[(a + 2) % 3]!]
          const coin = (s: number, t: number) =>
            vertexOf(i - s * u[0] - t * v[0], j - s * u[1] - t * v[1], k - s * u[2] - t * v[2])
          const q = [coin(0, 0), coin(1, 0), coin(1, 1), coin(0, 1)] as const
          // Going round by `q[1]` faces up the axis, which is outward when the lower end is
          // inside. Otherwise the order is reversed, to face down.
          const [b, d] = dedans ? [q[1], q[3]] : [q[3], q[1]]
          triangles.push([q[0], b, q[2]], [q[0], q[2], d])
        }
  emitTriangles(builder, triangles, parts)
}

/**
 * One point of the skin with its unit normal. `emitTriangles` knows it by identity, so it must not
 * be copied on the way.
 */
interface Vertex {
  p: Vector3
  n: Vector3
}

/** The mean of the points where the cell's edges leave the body, in grid units. */
function crossingOf(
  champ: Float32Array,
  at: (i: number, j: number, k: number) => number,
  i: number,
  j: number,
  k: number,
): Vector3 {
  const somme = new Vector3()
  let nombre = 0
  // The three bits of `c` choose the corner in x, y and z.
  for (let c = 0; c < 8; c++) {
    const a = [i + (c & 1), j + ((c >> 1) & 1), k + (c >> 2)] as const
    for (let axe = 0; axe < 3; axe++) {
      // Takes an edge only from its lower end, so the cell's 12 edges are each seen once.
      if ((c >> axe) & 1) continue
      const b = [...a] as [number, number, number]
      b[axe]!++
      const [fa, fb] = [champ[at(...a)]!, champ[at(...b)]!]
      if (fa < 0 === fb < 0) continue
      // Where the field would be 0 on a straight line: −0.01 and 0.03 give a quarter of the way.
      const point = new Vector3(...a).lerp(new Vector3(...b), fa / (fa - fb))
      somme.add(point)
      nombre++
    }
  }
  // `nombre` is not 0 here, because only cells beside a crossed edge are asked for.
  return somme.divideScalar(nombre)
}

/** Draws a point onto the skin and finds the normal there. */
function settle(p: Vector3, skin: (p: Vector3) => number): Vertex {
  // Changes `p` itself. Two rounds step along the gradient, taken from samples 2 mm to either
  // side; the third only measures, so that the normal belongs to the final place.
  const n = new Vector3()
  const e = 0.002
  for (let tour = 0; tour < 3; tour++) {
    const d = skin(p)
    for (const axe of ['x', 'y', 'z'] as const) {
      const x = p[axe]
      p[axe] = x + e
      const plus = skin(p)
      p[axe] = x - e
      n[axe] = (plus - skin(p)) / (2 * e)
      p[axe] = x
    }
    // The floor under the slope keeps a flat spot of the field from causing a huge step, and a
    // step is at most 1 cm: a distance of 0.006 at slope 0.5 would ask for 0.012.
    const pente = Math.max(0.3, n.length())
    if (tour < 2) p.addScaledVector(n, -Math.max(-0.01, Math.min(0.01, d / pente)) / pente)
  }
  return { p, n: n.normalize() }
}

/** Vertices are shared inside a part, and doubled where the texture changes region or wraps round. */
function emitTriangles(
  builder: MeshBuilder,
  triangles: [Vertex, Vertex, Vertex][],
  parts: RoundPart[],
): void {
  // For each vertex, the builder's index under every part and side of the seam for which it was
  // written.
  const indices = new Map<Vertex, Map<string, number>>()
  // Found once per vertex, so its doubles at a seam hang on the same bones and the seam stays shut
  // in motion.
  const poids = new Map<Vertex, SkinWeights>()
  const milieu = new Vector3()
  for (const triangle of triangles) {
    milieu.set(0, 0, 0)
    for (const { p } of triangle) milieu.addScaledVector(p, 1 / 3)
    // The whole triangle belongs to the part nearest its middle, so its three corners read from
    // one region.
    const part = nearest(parts, milieu)
    const angles = triangle.map(({ p }) => part.project(p).th)
    // A triangle across the back goes on into the strip that repeats the region's first columns.
    const tourne = Math.max(...angles) - Math.min(...angles) > Math.PI
    const ids = triangle.map((v, i) => {
      // With angles 3.0 and −3.1 the second becomes 3.18, which lands at 1.007 of the region's
      // width, just past its right edge, instead of back at the left.
      const th = tourne && angles[i]! < 0 ? angles[i]! + TAU : angles[i]!
      const cle = `${part.name}${th > Math.PI}`
      let connus = indices.get(v)
      if (!connus) indices.set(v, (connus = new Map()))
      let id = connus.get(cle)
      // Compared with undefined because 0 is a valid index.
      if (id === undefined) {
        if (!poids.has(v)) poids.set(v, weightsAt(v.p, parts))
        const { region } = part
        // The front of the part lies in the middle of the region, the back at its two edges.
        const uv = [region.x + region.w * (th / TAU + 0.5), region.y + part.tToY(part.project(v.p).t)]
        id = builder.vertex(v.p, v.n, uv, poids.get(v)!, PART_COLORS[part.kind])
        connus.set(cle, id)
      }
      return id
    })
    builder.tri(ids[0]!, ids[1]!, ids[2]!)
  }
}

function nearest(parts: RoundPart[], p: Vector3): RoundPart {
  let [meilleur, moins] = [parts[0]!, Infinity]
  for (const part of parts) {
    const d = part.distance(p)
    if (d < moins) [meilleur, moins] = [part, d]
  }
  return meilleur
}

/**
 * Which part each one grows from. Weights are shared only along these links, so a hand beside the
 * thigh does not pull on it.
 */
const ATTACHES: Record<PartKind, PartKind | null> = {
  head: 'torso',
  torso: 'pelvis',
  pelvis: null,
  upperarm: 'torso',
  forearm: 'upperarm',
  hand: 'forearm',
  thigh: 'pelvis',
  shin: 'thigh',
  foot: 'shin',
}

/** Hangs mostly on the nearest part, and near a joint on its neighbour too. */
function weightsAt(p: Vector3, parts: RoundPart[]): SkinWeights {
  const part = nearest(parts, p)
  const d0 = part.distance(p)
  // True when `a` grows from `b`; two limbs must also be of the same side.
  const tient = (a: RoundPart, b: RoundPart) =>
    ATTACHES[a.kind] === b.kind && (!a.side || !b.side || a.side === b.side)
  // The nearest part weighs 1, and a neighbour fades to nothing 25 mm further away. At 10 mm
  // further it weighs 0.6² = 0.36, which makes shares of about 0.74 and 0.26. Slight ones are
  // dropped, and four is the most that a vertex can hold.
  const poids = parts
    .filter(autre => autre === part || tient(autre, part) || tient(part, autre))
    .map(autre => [autre, Math.max(0, 1 - (autre.distance(p) - d0) / 0.025) ** 2] as const)
    .filter(([, w]) => w > 0.02)
    .sort((a, b) => b[1] - a[1])
    .slice(0, 4)
  // Summed after the cut to four, so that the shares add up to 1.
  const somme = poids.reduce((s, [, w]) => s + w, 0)
  return poids.map(([autre, w]) => {
    // The outer half of the hand hangs on the finger bone instead of the hand's.
    const doigts = autre.kind === 'hand' && autre.project(p).t > 0.5
    return [BONE_INDEX[doigts ? `fingers.${autre.side}` : autre.bone]!, w / somme] as const
  })
}

/** Crown and brim of a felt hat, closed underneath inside the head: radius, and height above the neck. */
const CHAPEAU: [rayon: number, hauteur: number][] = [
  [0, 0.296],
  [0.05, 0.3],
  [0.084, 0.285],
  [0.097, 0.215],
  [0.148, 0.207],
  [0.149, 0.203],
  [0.07, 0.209],
  [0, 0.209],
]

/**
 * Turns the outline round the head's axis in 20 steps and hangs all of it on the head bone, so the
 * hat moves rigidly with it.
 */
function emitHat(builder: MeshBuilder, head: RoundPart): void {
  const { hat } = atlasLayout(ATLAS).regions
  const cotes = 20
  const weights: SkinWeights = [[BONE_INDEX.head!, 1]]
  const point = (i: number, s: number) => {
    // The height counts along the axis from the neck. The outline is 1.12 times as long from front
    // to back as its radius.
    const [r, h] = CHAPEAU[i]!
    const a = (s / cotes) * TAU
    return head.A.clone()
      .addScaledVector(head.axis, h)
      .addScaledVector(head.f, 0.006 + Math.cos(a) * r * 1.12)
      .addScaledVector(head.o, Math.sin(a) * r)
  }
  const normale = new Vector3()
  for (let i = 0; i < CHAPEAU.length - 1; i++) {
    for (let s = 0; s < cotes; s++) {
      // Corners are written anew for every quad, so each keeps its own flat normal.
      const coins = [point(i, s), point(i + 1, s), point(i + 1, s + 1), point(i, s + 1)]
      // Both diagonals are edges of the quad even at the two points where a side has no length.
      normale.copy(coins[2]!).sub(coins[0]!).cross(coins[3]!.clone().sub(coins[1]!)).normalize()
      // Half a texel in from the region's border, so that edges do not read the neighbouring
      // region.
      const uv = (di: number, ds: number) => [
        hat.x + 0.5 + ((hat.w - 1) * (s + ds)) / cotes,
        hat.y + 0.5 + ((hat.h - 1) * (i + di)) / (CHAPEAU.length - 1),
      ]
      const ids = [uv(0, 0), uv(1, 0), uv(1, 1), uv(0, 1)].map((t, k) =>
        builder.vertex(coins[k]!, normale, t, weights, PART_COLORS.extra),
      )
      // In the first and last ring the outline has radius 0, and two corners of the quad meet. The
      // triangle without an area is left out there, and the other closes the tip.
      if (i > 0) builder.tri(ids[0]!, ids[2]!, ids[3]!)
      if (i < CHAPEAU.length - 2) builder.tri(ids[0]!, ids[1]!, ids[2]!)
    }
  }
}

// --------------------------------------------------------------------------------------- the texture

const COULEURS: [regions: string[], couleur: string][] = [
  [['head', 'hand', 'handR'], '#c48d68'],
  [['torso', 'upperarm', 'forearm'], '#7d8a72'],
  [['pelvis', 'thigh', 'shin'], '#4a5063'],
  [['foot'], '#3a2c22'],
  [['hat'], '#5b4330'],
]

/** Plain cloth and skin with a little grain, so that one sees what moves with the body. */
function paintAtlas(): HTMLCanvasElement {
  const { canvas, ctx } = canvas2d(ATLAS, ATLAS)
  const { regions } = atlasLayout(ATLAS)
  const g = rngOf('mannequin')
  for (const [cles, couleur] of COULEURS) {
    for (const cle of cles) {
      const { x, y, w, h, pad } = regions[cle as keyof typeof regions]
      ctx.fillStyle = couleur
      // The colour goes on over the strip beside the region, where triangles across the back take
      // their texels.
      ctx.fillRect(x, y, w + pad, h)
      // As many dots as 12 % of the region's texels, half of them darkening and half lightening on
      // average; some fall on the same place.
      for (let i = 0; i < w * h * 0.12; i++) {
        ctx.fillStyle = g() < 0.5 ? '#0000001c' : '#ffffff14'
        ctx.fillRect(x + Math.floor(g() * w), y + Math.floor(g() * h), 1, 1)
      }
    }
  }
  return canvas
}
