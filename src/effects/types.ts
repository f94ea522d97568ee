// The records that the effects exchange with the engine, the game and the families of props.

import type {
  BufferGeometry,
  Camera,
  Color,
  ColorRepresentation,
  Group,
  IUniform,
  Light,
  Material,
  Matrix4,
  Mesh,
  Object3D,
  Points,
  Scene,
  Texture,
  Vector2,
  Vector3,
  Vector4,
  WebGLRenderer,
} from 'three'
import type { Character } from '../characters/types'
import type { GpuSimulation } from '../world/render/gpu'
import type { Viewport } from '../world/render/viewport'

declare module '../world/types' {
  interface MapWorld {
    puddles?: PuddleApi
    reflets?: ReflectionApi
    _rabats?: FlapSimulation
    _tissus?: ClothSimulation
    _braises?: EmberSimulation
  }
}

// ------------------------------------------------------------------------------------- the finished image

/** The chosen retro look. */
export interface PostfxPreset {
  id: string
  /** 0 the unfiltered image, 1 the full effect. */
  k: number
  /** Screen pixels to a retro pixel. */
  px: number
}

/** What the finishing stages need of the engine: `__player` is one. */
export interface PostfxHost {
  vp: Pick<Viewport, 'renderer' | 'scene' | 'camera' | 'container' | 'retro' | 'resize'>
  focus: {
    render(): void
    aa: boolean
    /** First person. */
    eyes: boolean
    composer?: { passes: object[] }
    /** The depth of field: `aperture` and `focus`. */
    bokeh?: { uniforms: Record<string, { value: unknown }> }
  }
  state: { shots: number; vel?: Vector3 }
  setRetro(on: boolean): void
}

/** The camcorder's network, as its file describes it. */
export interface PhotoModel {
  /** Address of the weights, from that of the model. */
  poids: string
  couches: PhotoLayer[]
  /** The layer whose twelve channels are a colour transform for each pixel. */
  affine?: string
}

export interface PhotoLayer {
  nom: string
  /** Its inputs: `entree` or an earlier layer. `b` has the size of the output. */
  a: string
  b?: string
  /** Channels in all, those taken from `a`, and those that it makes. */
  cin: number
  ca?: number
  cout: number
  /** Side of the kernel, and stride. */
  k: number
  pas: number
  /** Doubles the size of `a`. */
  haut?: boolean
  /** `residu` adds to the input colour, `aucune` leaves the sum, all else cuts off what is negative. */
  act?: string
  /** Place of its first weight, in floats. */
  w: number
}

export interface PhotoState {
  etat: 'arret' | 'chargement' | 'pret' | 'indisponible'
  raison: string
  /** Mean processor time of a frame. */
  ms: number
  /** Milliseconds that its shaders took to compile. */
  compile?: number
}

export interface FlareOptions {
  /** In the world. */
  pos?: Vector3
  dir?: Vector3
  color?: ColorRepresentation
  /** Half angle of the light's cone. */
  angle?: number
  size?: number
  /** Side of the probe, in metres. */
  r?: number
  /** The flare goes out with it. */
  light?: Light | null
  /** Takes place, direction and colour from `light` in every frame. */
  follow?: boolean
  /** The lamp's own halo, which the flares leave alone. */
  glow?: Object3D | null
}

// -------------------------------------------------------------------------------------------------- water

export interface PuddleUniforms {
  uRain: IUniform<number>
  uTime: IUniform<number>
  uFlash: IUniform<number>
  uSky: IUniform<Color>
  /** Rings of footsteps: x, z, start time, strength. */
  uSplash: IUniform<Vector4[]>
}

export interface PuddleApi {
  count: number
  mesh: Mesh<BufferGeometry, Material>
  uniforms: PuddleUniforms
  stats: { steps: number; splashes: number }
  /** Never below 0. */
  depthAt(x: number, z: number): number
  /** Height of the water, null on dry ground. */
  levelAt(x: number, z: number): number | null
  splash(x: number, z: number, strength?: number, dx?: number, dz?: number): void
  /** Once a frame: who lands a foot in the water splashes. */
  feet(step: number, characters: readonly Character[]): void
}

export interface ReflectionUniforms {
  tRefl: IUniform<Texture | null>
  /** From a world point, mirrored about the plane, to the target. */
  uReflMat: IUniform<Matrix4>
  uReflY: IUniform<number>
  /** 1 while the mirror has an image. */
  uReflK: IUniform<number>
  uReflFar: IUniform<number>
  uReflT: IUniform<number>
  uReflSky: IUniform<Color>
  /** The used part of the target. */
  uReflBox: IUniform<Vector2>
  uReflSRGB: IUniform<number>
  uReflTexel: IUniform<Vector2>
  /** The room whose floor mirrors: min x, min z, max x, max z. */
  uReflRect: IUniform<Vector4>
  /** A floor's darkening, and the gain of what it reflects. */
  uReflSol: IUniform<Vector2>
}

export interface ReflectionStats {
  frames: number
  ms: number
  calls: number
  tris: number
  mirrors: number
  y: number[]
  /** Width and height of the last target, then of its used part. */
  size: number[]
  sol: { room: string; cut: number; actors: number } | null
}

export interface ReflectionApi {
  stats: ReflectionStats
  /** The world has moved on since the last pass. */
  due: boolean
  uniforms: Record<'puddles' | 'water' | 'floors', ReflectionUniforms>
  /** Runs `before` ahead of the mirrors of each frame, and what it returns after them. */
  during(before: () => (() => void) | undefined): void
  pass(renderer: WebGLRenderer, scene: Scene, camera: Camera): void
  alive(scene: Scene): boolean
}

// ---------------------------------------------------------------------------------- flaps, rags and embers

export interface FlapPreset {
  g: number
  bend: number
  damp: number
  air: number
  push: number
  drag: number
}

export interface FlapDescription {
  /** Middle of the hinge, in the world. */
  top: Vector3
  /** The width runs along the flap's own x. */
  yaw: number
  w: number
  h: number
  /** Segments: 3, at most 4. */
  n?: number
  mat: Material
  /** One segment, hanging from y = 0 down to −`height`. */
  geo?: (index: number, count: number, height: number) => BufferGeometry
  name?: string
  shadow?: boolean
  order?: number
  /** `plastique`, `toile` or `combinaison`. */
  kind?: string
  /** Metres beyond its edges at which a body acts. */
  reach?: number
  wind?: number
  /** Limits of each segment's angle. */
  min?: number
  max?: number
}

export interface Flap extends FlapDescription {
  n: number
  reach: number
  wind: number
  min: number
  max: number
  preset: FlapPreset
  root: Group
  joints: Group[]
  meshes: Mesh[]
  /** Height of a segment. */
  sh: number
  /** Angles of the segments from the vertical, and their speeds; positive swings the foot towards −z. */
  a: number[]
  v: number[]
  ph: number
  cos: number
  sin: number
}

export interface FlapSimulation extends GpuSimulation {
  items: Flap[]
  ajouter(flaps: Flap[]): void
  /** The card's buffers, once it has them. */
  essai(): { etat: WebGLBuffer; position: WebGLBuffer; normal: WebGLBuffer } | null
}

export interface RagStrip {
  /** Its point on the rope. */
  T: Vector3
  /** Unit axis of the rope. */
  ax: Vector3
  w: number
  h: number
  /** Length of a segment. */
  sh: number
  ph: number
}

export interface RagGroup {
  list: RagStrip[]
  /** All the strips, not indexed, 18 vertices each. */
  mesh: Mesh
  /** The four points of each strip, now and one substep ago. */
  P: Float32Array
  Q: Float32Array
  /** Factors of the air's normal force, flutter, wind and turbulence. */
  cn: number
  fl: number
  wk: number
  tk: number
  fire?: { x: number; y: number; z: number } | null
  /** Where bodies stand in a world without terrain. */
  ground: number
  cpu(elapsed: number, step: number): void
}

export interface ClothSimulation extends GpuSimulation {
  groupes: RagGroup[]
  stats: { pieces: number; maillages: number }
  ajouter(group: RagGroup): void
  tampons(): { etat: WebGLBuffer; position: WebGLBuffer } | null
}

export interface Ember {
  /** Age. */
  t: number
  life: number
  p: Vector3
  v: Vector3
}

export interface EmberFire {
  /** One point for each ember, with position and colour. */
  points: Points
  life: Ember[]
  /** Centre and radius of the hearth, height of the flames. */
  base: Vector3
  r: number
  h: number
}

export interface EmberSimulation extends GpuSimulation {
  feux: EmberFire[]
  /** While false, each fire's owner moves its embers. */
  actif(): boolean
  ajouter(fire: EmberFire): void
}
